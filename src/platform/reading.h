// Which way a text is read and where it may be cut, for those who place its pieces one by one: rich text, texts with
// emoji. Any thread.
// Most texts are letters read to the right with blanks between the words, and need none of it: see readsPlainly.
#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace qv {

// Of a character; the one after the last stands for the text's end.
struct Sign {
    uint8_t level = 0;     // odd: read from right to left. Pieces keep to one level and are shown in shownOrder
    bool leftward = false; // its paragraph begins at the right
    bool letter = true;    // a whole letter begins here; its vowels and tones belong to it
    bool breaks = false;   // a line may begin here
    bool joined = false;   // written in one stroke with the letter before it
};

bool readsPlainly(const std::wstring& text);
std::vector<Sign> signsOf(const std::wstring& text, bool code = false); // each line of code begins at the left

// From where to where a word reaches, or the letter that belongs to none.
std::pair<size_t, size_t> wordAround(const std::wstring& paragraph, size_t at);

// Names sorted by these keys stand as the user's language has them.
std::string sortKey(std::wstring name);

// Which piece comes first, second, ... from the left, by the levels of the pieces of a line.
std::vector<size_t> shownOrder(const std::vector<uint8_t>& levels);

// The text in a form that keeps its direction when it is measured and drawn alone.
std::wstring directed(const std::wstring& text, uint8_t level);

} // namespace qv
