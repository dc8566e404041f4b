// Converts text and numbers, and reads and writes whole files. Any thread.
// Protocol, files and ids are UTF-8 in std::string; what is shown or typed is std::wstring.
#pragma once
#include <set>
#include <string>
#include <vector>

std::wstring W(const std::string& utf8);
std::string U(const std::wstring& text);

// Converts decimal text to a number. Returns 0 if it is no number or beyond 2^62, positive or negative: then sums and
// differences of ids and times from packets can't overflow.
long long toI(const std::string& s);

std::string trim(const std::string& s); // without blanks and line ends around it; "" if all of it is invisible
bool isInvisible(wchar_t c);            // blanks of all scripts, and marks without a width
std::string lowerAscii(std::string s);  // A to Z only, independent of the locale

// Shows each mark that changes the direction of writing as "[U+202E]", so that a link can't look like another one.
std::wstring withMarksShown(const std::wstring& text);

// Removes from a name the marks that would change the direction of the text around it.
std::string tidyName(const std::string& utf8);
// For a name in a sentence: the other words keep their order, even after a name that is written from right to left.
std::wstring isolated(const std::wstring& name);

std::vector<std::string> splitOn(const std::string& text, char ch); // keeps empty pieces; an empty text has none

// Comma-separated ids. csvToIds keeps order and duplicates, and leaves out 0 and what is no number.
std::vector<long long> csvToIds(const std::string& s);
template <class Ids> // any container of ids, in its order
std::string idsToCsv(const Ids& ids) {
    std::string s;
    for (long long id : ids) s += (s.empty() ? "" : ",") + std::to_string(id);
    return s;
}
std::string withId(const std::string& csv, long long id, bool in); // adds or removes the id; sorts them

// Returns false if the file can't be opened or read to its end; then `out` is unchanged.
bool readFile(const std::wstring& path, std::string& out);

// Replaces the file only when every byte is safely on the disk; on failure the old content stays.
bool writeFile(const std::wstring& path, const std::string& data);

// Returns the user's data folder, without a separator at its end. Creates it if necessary.
std::wstring appDir();
