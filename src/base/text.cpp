/*
 * Converts and cleans text, takes lists of ids apart, and reads and writes whole files. The lists
 * depend on toI(), which returns 0 for what isn't a number: csvToIds() drops such pieces, and
 * withId() works on what remains. No function keeps any state between calls.
 */
#include "base/text.h"

#include <algorithm>
#include <cstdlib>

#include "platform/newfile.h"
#include "platform/platform.h"
#include "platform/reading.h"

std::wstring W(const std::string& utf8) { return qv::wide(utf8); }
std::string U(const std::wstring& text) { return qv::utf8(text); }

long long toI(const std::string& s) {
    constexpr long long LARGEST = 1LL << 62;
    const long long n = strtoll(s.c_str(), nullptr, 10); // the nearest number if it has more than 64 bits
    // More than 2^62 in either direction counts as no number: 99999999999999999999 becomes the
    // largest long long above, and 0 here.
    return n > LARGEST || n < -LARGEST ? 0 : n;
}

std::wstring withMarksShown(const std::wstring& text) {
    std::wstring shown;
    for (wchar_t c : text) {
        bool mark =
            c == 0x061C || c == 0x200E || c == 0x200F || (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
        wchar_t name[12] = {c};
        if (mark) swprintf(name, std::size(name), L"[U+%04X]", unsigned(c));
        shown += name;
    }
    return shown;
}

std::string tidyName(const std::string& utf8) {
    // In UTF-8 the marks begin with these bytes. Most names don't contain them, and need no conversion.
    if (utf8.find("\xE2\x80") == std::string::npos && utf8.find("\xE2\x81") == std::string::npos) return utf8;
    std::wstring name = W(utf8);
    // The bytes searched for above also begin ordinary punctuation such as dashes, so the exact
    // ranges decide here. U+200E and U+200F stay.
    std::erase_if(name, [](wchar_t c) { return (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069); });
    return U(name);
}

std::wstring isolated(const std::wstring& name) {
    constexpr wchar_t LEFT_TO_RIGHT = 0x200E, ISOLATE = 0x2068, END_ISOLATE = 0x2069;
    // The first mark is for a name at the beginning: it would give its own direction to the whole sentence.
    return qv::readsPlainly(name) ? name : std::wstring{LEFT_TO_RIGHT, ISOLATE} + name + END_ISOLATE;
}

bool isInvisible(wchar_t c) {
    const auto in = [c](wchar_t from, wchar_t to) { return c >= from && c <= to; };
    return c <= L' ' || c == 0xA0 || in(0x2000, 0x200F) || in(0x2028, 0x202F) || in(0x205F, 0x206F) || c == 0x3000 ||
           c == 0xFEFF;
}

std::string trim(const std::string& s) {
    const char* blanks = " \t\r\n";
    size_t begin = s.find_first_not_of(blanks);
    // Text of invisible characters alone, such as U+3000, becomes empty too, though they stay at
    // the ends of other text. The conversion is skipped if the first byte that isn't blank is
    // ASCII.
    if (begin == std::string::npos || (s[begin] & 0x80 && std::ranges::all_of(W(s), isInvisible))) return "";
    return s.substr(begin, s.find_last_not_of(blanks) - begin + 1);
}

std::string lowerAscii(std::string s) {
    for (char& c : s)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return s;
}

std::vector<std::string> splitOn(const std::string& text, char ch) {
    std::vector<std::string> pieces;
    if (text.empty()) return pieces;
    size_t begin = 0;
    for (size_t end; (end = text.find(ch, begin)) != std::string::npos; begin = end + 1)
        pieces.push_back(text.substr(begin, end - begin));
    // The piece after the last separator may be empty: "a,,b" gives 3 pieces and "a," gives 2.
    pieces.push_back(text.substr(begin));
    return pieces;
}

std::vector<long long> csvToIds(const std::string& s) {
    std::vector<long long> ids;
    for (const std::string& piece : splitOn(s, ','))
        if (long long id = toI(piece)) ids.push_back(id);
    return ids;
}

std::string withId(const std::string& csv, long long id, bool in) {
    std::vector<long long> listed = csvToIds(csv);
    // The set sorts the ids and drops duplicates: 7,3,7 with 5 added becomes 3, 5, 7.
    std::set<long long> ids(listed.begin(), listed.end());
    if (in) ids.insert(id);
    else ids.erase(id);
    return idsToCsv(ids);
}

bool readFile(const std::wstring& path, std::string& out) {
    FILE* file = _wfopen(path.c_str(), L"rb");
    // loadSecret() looks at errno after this, so nothing may change it before the return.
    if (!file) return false;
    std::string data;
    char block[4096];
    while (size_t n = fread(block, 1, sizeof block, file)) data.append(block, n);
    bool complete = !ferror(file);
    fclose(file);
    // After a failed read `out` keeps its old value, on which lastTip() relies.
    if (complete) out = std::move(data);
    return complete;
}

bool writeFile(const std::wstring& path, const std::string& data) {
    qv::NewFile file(path);
    return file.write(data) && file.finish();
}

std::wstring appDir() {
    const std::wstring dir = qv::wide(qv::dataDir()) + L"\\Quorvel";
    // Changes nothing if the folder is already there.
    CreateDirectoryW(dir.c_str(), nullptr);
    return dir;
}
