#include "store/faces.h"

#include <algorithm>

#include "store/letters.h"

// Returns the position after the row of equal signs that begins at `at`.
static size_t endOfRow(std::wstring_view text, size_t at) {
    return std::min(text.find_first_not_of(text[at], at), text.size());
}

// True for the same sign twice, and for two that mirror each other.
static bool areEyes(wchar_t left, wchar_t right) {
    const wchar_t both[] = {left, right, 0};
    return !isBlank(left) && !isWord(left) && (left == right || std::wcsstr(L"><＞＜≧≦´｀´`", both));
}

// ---- these return where the drawing at `at` ends, or 0 ----

// The mouth in ^_^, ・__・, >_<, -*-, m(_ _)m and _(:3」∠)_
static size_t mouth(std::wstring_view text, size_t at) {
    const size_t end = text.substr(at).starts_with(L"__") ? at + 2 : at + 1;
    if (end >= text.size()) return 0;
    if (text[end] == L')' || text.substr(at).starts_with(L"_(:")) return end;
    return at > 0 && text[at - 1] != text[at] && areEyes(text[at - 1], text[end]) ? end : 0;
}

// True if a face follows its left cheek: ^^*, ´･ω･`*, ≧▽≦ or _*
static bool followsCheek(std::wstring_view text, size_t at) {
    constexpr wchar_t SHOWN_AS_EMOJI = 0xFE0F;
    const auto sign = [&](size_t p) { return p < text.size() ? text[p] : L' '; };
    const wchar_t left = sign(at), mouth = sign(at + 1), right = sign(at + 2);
    if (left == L'_') return mouth == L'*';
    if (left == L'´' && mouth > 0x7F) return true; // this mouth may have several signs
    // isLetter() is true for ﾟ, too. Emoji lie beyond 0xFFFF.
    const bool isEye = left == L'^' || left == L'ﾟ' || (left > 0x7F && left < 0x10000 && !isLetter(left));
    if (!isEye || isBlank(mouth)) return false;
    if (left == mouth) return (left == L'^' || left == L'＾') && !isBlank(right); // the mouth is missing
    return areEyes(left, right) && left != L'’' && mouth != SHOWN_AS_EMOJI;
}

// The left cheek in (*≧▽≦), or the whole face if it has both: *^^*, *´･ω･`* and *_*
static size_t cheeks(std::wstring_view text, size_t at) {
    constexpr size_t LONGEST = 9;
    if (text[at] != L'*' || !followsCheek(text, at + 1)) return 0;
    const size_t end = text.find_first_of(L"*) \t\n\v\f\r", at + 1);
    return end < at + LONGEST && text[end] == L'*' ? end + 1 : at + 1;
}

// True if only punctuation stands between `at` and the next blank.
static bool endsWord(std::wstring_view text, size_t at) {
    const size_t next = text.find_first_not_of(L".,;:!?)'\"…’”»，、。！？）", at);
    return next == text.npos || isBlank(text[next]);
}

// A row of signs that opens nothing: a line such as "Name: ____", or the end of a word, as in "s***!", "김**, 이**",
// "char** names" and "5 €*, 10 €**".
static size_t row(std::wstring_view text, size_t at) {
    const size_t end = endOfRow(text, at), length = end - at;
    const bool afterLetter =
        at > 0 && (isLetter(text[at - 1]) || std::wcschr(L"%)$£€¥₩₽₹₺₴₫₪°™®", text[at - 1]));
    const bool last = endsWord(text, end);
    if (text.substr(at, length) == L"****" && !afterLetter && last) return 0; // two asterisks in italics
    if (length > 3) return end;
    if (afterLetter && text[at] == L'*' && end < text.size() && std::wcschr(L",，、", text[end])) return end;
    return last && (afterLetter || length == 3) ? end : 0;
}

size_t lengthOfDrawing(std::wstring_view text, size_t at) {
    if (text[at] != L'*' && text[at] != L'_') return 0;
    const size_t end = std::max({mouth(text, at), cheeks(text, at), row(text, at)});
    return end ? end - at : 0;
}

bool isEye(std::wstring_view text, size_t at) {
    const size_t open = text.substr(0, at).find_last_of(L"(`\n"), close = text.find_first_of(L")`\n", at + 1);
    return open != text.npos && close != text.npos && text[open] == L'(' && text[close] == L')' &&
           text.substr(open, close - open).find(L'´') != text.npos;
}
