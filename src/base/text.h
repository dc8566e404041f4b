// Conversions of text and numbers, and reading files: the one place where text from outside becomes a value.
// Called by everyone, from any thread.
// Protocol, files and ids are UTF-8 in std::string; what is shown or typed is std::wstring.
#pragma once
#include <set>
#include <string>
#include <vector>

std::wstring W(const std::string& utf8);
std::string U(const std::wstring& text);

// Decimal text to a number; 0 for anything that is none or does not fit.
long long toI(const std::string& s);

std::string trim(const std::string& s); // without blanks, tabs and line ends around it
std::string lowerAscii(std::string s);  // A to Z only, independent of the locale

// With "[U+202E]" in the place of each mark that turns the direction of writing: a link or a name reads as what it is.
std::wstring withMarksShown(const std::wstring& text);

// A name from outside, without what would turn the words around it.
std::string tidyName(const std::string& utf8);
// For a sentence: its words keep their order, whichever way the name is read.
std::wstring isolated(const std::wstring& name);

std::vector<std::string> splitOn(const std::string& text, char ch); // keeps empty pieces; none for an empty text

// Comma-separated ids. Reading keeps order and duplicates, and leaves out 0 and what is no number.
std::vector<long long> csvToIds(const std::string& s);
template <class Ids> // any container of ids, in its order
std::string idsToCsv(const Ids& ids) {
    std::string s;
    for (long long id : ids) s += (s.empty() ? "" : ",") + std::to_string(id);
    return s;
}
std::string withId(const std::string& csv, long long id, bool in); // as a set with this id, or without it

// False when the file cannot be opened or read to its end; then `out` is untouched.
bool readFile(const std::wstring& path, std::string& out);

// Replaces a file only when every byte is safely on disk; on failure the old content stays.
bool writeFile(const std::wstring& path, const std::string& data);

// The per-user data folder, without a separator at its end. Creates it.
std::wstring appDir();
