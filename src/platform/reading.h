// The direction in which a text is read, and where it may be broken, for code that draws a text in pieces: rich text,
// and texts with emoji. Any thread.
// Most texts are read from left to right, with blanks between the words, and need none of this: see readsPlainly.
#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace qv {

// What is known about a character. signsOf returns one more than there are characters, for the end of the text.
struct Sign {
    uint8_t level = 0;     // odd: read from right to left. Each piece must have one level, see shownOrder
    bool leftward = false; // its paragraph begins at the right
    bool letter = true;    // a whole letter begins here; its vowels and tones belong to it
    bool breaks = false;   // a line may begin here
    bool joined = false;   // written in one stroke with the letter before it
};

bool readsPlainly(const std::wstring& text);

// Each line of code begins at the left. `together`: a line without letters, such as a link, begins like the one before.
std::vector<Sign> signsOf(const std::wstring& text, bool code = false, bool together = false);

// Returns the start and end of the word there, or of the letter if it belongs to no word.
std::pair<size_t, size_t> wordAround(const std::wstring& paragraph, size_t at);

// Returns the letter there with its accents, or the whole emoji.
std::wstring letterAt(const std::wstring& text, size_t at);

// Returns the text as it is searched: in lower case and without accents, which many people don't type.
std::wstring searched(std::wstring text);

// Returns the ASCII character for a digit of any script, and for a wide character of Japanese keyboards; otherwise `c`.
wchar_t asciiOf(wchar_t c);

locale_t userLanguage(); // its alphabet: the order of the letters, and their capitals

// Returns a key for sorting: names are sorted by their keys as is usual in the user's language.
std::string sortKey(std::wstring name);

// Returns the pieces of a line from left to right, given their levels.
std::vector<size_t> shownOrder(const std::vector<uint8_t>& levels);

// Returns the text in a form that keeps its direction when it is measured and drawn alone.
std::wstring directed(const std::wstring& text, uint8_t level);

} // namespace qv
