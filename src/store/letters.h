// Kinds of characters, for code that looks for markup and references in a text. Any thread.
#pragma once
#include <cwchar>
#include <cwctype>

// These two know only ASCII: they return false for all other characters.
inline bool isBlank(wchar_t c) { return c == L' ' || (c >= L'\t' && c <= L'\r'); }
inline bool isWord(wchar_t c) {
    return (c >= L'0' && c <= L'9') || (c >= L'a' && c <= L'z') || (c >= L'A' && c <= L'Z');
}

// True for letters and digits of all scripts, and for what belongs to a letter, such as accents and the tones of Thai.
inline bool isLetter(wchar_t c) {
    return iswalnum(wint_t(c)) || (c > 0x7F && c < 0x2000 && !wcwidth(c)); // 0x2000: invisible marks follow
}
