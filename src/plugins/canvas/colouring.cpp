/*
 * Cuts the text of the code box into coloured spans and turns these into runs for the edit
 * control. One pass goes from left to right: plCodeSpans() skips blanks, tokenAt() picks the kind
 * of token by its first character, and words are then looked up in the sets below. The pass
 * carries only its position and whether a token begins its line, and nothing is kept between
 * calls. Positions count characters of the given text, and a CR counts as one.
 */
#include "plugins/canvas/colouring.h"

#include <cwctype>
#include <unordered_set>

#include "plugins/program/model/names.h"
#include "ui/ink.h"
#include "ui/theme.h"

namespace {

using Words = std::unordered_set<std::wstring_view>;

// Asked before KEYWORDS, so a word that is in both, such as "join", gets the colour of a top word.
const Words TOP_WORDS = {L"on",    L"setting",  L"function", L"command", L"message", L"join",
                         L"leave", L"reaction", L"every",    L"channel", L"roles",   L"text"};

// clang-format off
const Words KEYWORDS = {
    L"if", L"else", L"send", L"reply", L"delete", L"react", L"role", L"wait", L"repeat", L"while", L"break", L"call",
    L"stop", L"save", L"load", L"erase", L"add", L"and", L"or", L"not", L"cooldown", L"shared", L"number", L"abs",
    L"floor", L"ceil", L"pow", L"sqrt", L"pick", L"title", L"has", L"chance", L"named", L"to", L"from", L"into",
    L"in", L"is", L"empty", L"contains", L"startswith", L"endswith", L"random", L"times", L"seconds", L"second",
    L"minutes", L"minute", L"hours", L"hour", L"days", L"day", L"clear", L"toggle", L"remove", L"upper", L"lower",
    L"length", L"trim", L"word", L"replace", L"join", L"min", L"max", L"round", L"for", L"each", L"between", L"list",
    L"split", L"reverse", L"find", L"count", L"sub"};
// clang-format on

bool isDigit(wchar_t c) { return c >= L'0' && c <= L'9'; }
// Which letters beyond ASCII count depends on the C locale, through iswalpha().
bool isLetter(wchar_t c) { return c == L'_' || iswalpha(wint_t(c)); }

// Compares narrow with wide characters one by one, which needs no conversion as long as the names
// are ASCII.
bool isFillIn(std::wstring_view word) {
    return std::ranges::any_of(PL_BUILTINS, [&](std::string_view name) { return std::ranges::equal(name, word); });
}

// A word behind a dot is a method, except in "user.name" and "set.KEY". "text" is a top word only if it begins a line.
PlSpan::Kind kindOfWord(std::wstring_view before, std::wstring_view word, bool beginsLine) {
    // Has to come before the lookups: in "x.length" the word is a member, although "length" is
    // also a keyword.
    if (before.ends_with(L'.') && word != L"name" && !before.ends_with(L"set.")) return PlSpan::Member;
    if (TOP_WORDS.contains(word) && (beginsLine || word != L"text")) return PlSpan::TopWord;
    if (KEYWORDS.contains(word)) return PlSpan::Keyword;
    return isFillIn(word) ? PlSpan::FillIn : PlSpan::Plain;
}

// A string ends at the end of its line, so that a quote which was just typed doesn't colour all lines below it.
size_t stringLength(std::wstring_view text) {
    // Starts behind the opening quote. For "a\"b" the backslash at 2 skips the quote at 3, the
    // quote at 5 closes, and the length is 6.
    for (size_t i = 1; i < text.size(); i++) {
        if (text[i] == L'\r') return i;
        if (text[i] == L'"' || text[i] == L'”') return i + 1;
        // A backslash at the end of a line must not skip the CR, or the string would run on into
        // the next line.
        if (text[i] == L'\\' && !text.substr(i + 1).starts_with(L'\r')) i++;
    }
    return text.size();
}

// Needs a place inside the text, because it reads the first character there. Each branch returns
// at least one character, which keeps the loop in plCodeSpans() moving.
PlSpan tokenAt(std::wstring_view text, size_t at, bool beginsLine) {
    const std::wstring_view rest = text.substr(at);
    auto span = [&](size_t length, PlSpan::Kind kind) { return PlSpan{int(at), int(at + length), kind}; };
    auto runOf = [&](auto belongs) { return size_t(std::ranges::find_if_not(rest, belongs) - rest.begin()); };
    const wchar_t first = rest[0];
    if (first == L'"' || first == L'“' || first == L'”') return span(stringLength(rest), PlSpan::String);
    if (first == L'#' || rest.starts_with(L"//"))
        return span(runOf([](wchar_t c) { return c != L'\r' && c != L'\n'; }), PlSpan::Comment);
    if (isDigit(first)) return span(runOf([](wchar_t c) { return isDigit(c) || c == L'.'; }), PlSpan::Number);
    if (!isLetter(first)) return span(1, PlSpan::Plain);
    const size_t length = runOf([](wchar_t c) { return isLetter(c) || isDigit(c); });
    return span(length, kindOfWord(text.substr(0, at), rest.substr(0, length), beginsLine));
}

// Includes the line break, so that the colour reaches the right edge.
EditRun markOfLine(std::wstring_view text, int line) {
    size_t start = 0;
    for (size_t end; line > 1 && (end = text.find(L'\r', start)) != text.npos; line--) start = end + 1;
    const size_t end = std::min(text.find(L'\r', start), text.size());
    return {.start = int(start), .end = int(end + 1), .colour = {}, .back = plErrorLineColour()};
}

} // namespace

std::vector<PlSpan> plCodeSpans(std::wstring_view text) {
    std::vector<PlSpan> spans;
    bool beginsLine = true;
    for (size_t at = 0; at < text.size();) {
        if (wcschr(L" \u00A0\u3000\r\n", text[at])) {
            // Uses |= so that the spaces of an indentation don't undo what the line break before
            // them has set.
            beginsLine |= text[at++] < L' '; // only the line breaks are below the space
            continue;
        }
        // The flag is cleared by plain tokens too: in "} text" the word no longer begins the line.
        const PlSpan token = tokenAt(text, at, std::exchange(beginsLine, false));
        if (token.kind != PlSpan::Plain) spans.push_back(token);
        at = size_t(token.end);
    }
    return spans;
}

COLORREF plSpanColour(PlSpan::Kind kind) {
    switch (kind) {
    case PlSpan::String: return ink(fromRgb(0x5FB86E));
    case PlSpan::Number: return ink(fromRgb(0xE09A3E));
    case PlSpan::Comment: return C.textMuted;
    case PlSpan::Member: return ink(fromRgb(0xE86A8F));
    case PlSpan::TopWord: return ink(C.accentHover);
    case PlSpan::Keyword: return ink(fromRgb(0xC678DD));
    case PlSpan::FillIn: return ink(fromRgb(0x4FA6E8));
    default: return C.text;
    }
}

COLORREF plErrorLineColour() { return soft(C.nav, RED, 0.22f); }

std::vector<EditRun> plCodeRuns(std::wstring_view text, int errorLine) {
    std::vector<EditRun> runs;
    // This run overlaps those of the tokens on its line, but sets only the background, which they
    // leave empty. With 0 there is no error to mark.
    if (errorLine > 0) runs.push_back(markOfLine(text, errorLine));
    for (auto [start, end, kind] : plCodeSpans(text))
        runs.push_back({start, end, plSpanColour(kind), kind == PlSpan::TopWord || kind == PlSpan::Keyword, {}});
    return runs;
}
