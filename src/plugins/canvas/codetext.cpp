#include "plugins/canvas/codetext.h"

#include <functional>

#include "plugins/canvas/codebox.h"
#include "ui/window.h"

// ---- the text ----

LRESULT plCodeSend(UINT msg, WPARAM wp, LPARAM lp) { return SendMessageW(g_plCodeWnd, msg, wp, lp); }

CHARRANGE plCodeSelection() {
    CHARRANGE range;
    plCodeSend(EM_EXGETSEL, 0, (LPARAM)&range);
    return range;
}

PlCodeText::PlCodeText() : text(plCodeGet()) {
    const CHARRANGE selection = plCodeSelection();
    from = selection.cpMin;
    to = selection.cpMax;
}

int PlCodeText::lineStart(int place) const {
    while (place > 0 && at(place - 1) != L'\r') place--;
    return place;
}

int PlCodeText::lineEnd(int place) const { return int(std::min(text.find(L'\r', size_t(place)), text.size())); }

int PlCodeText::afterBlanks(int place) const {
    while (at(place) == L' ') place++;
    return place;
}

// The limit is there to stop a huge paste. It never cuts what the maker itself writes into the box.
void plCodeMakeRoom(size_t length) {
    constexpr size_t MOST_CHARACTERS = 92160, ROOM_TO_TYPE = 4096;
    plCodeSend(EM_EXLIMITTEXT, 0, LPARAM(std::max(MOST_CHARACTERS, length + ROOM_TO_TYPE)));
}

void plCodeSelect(int from, int to) {
    CHARRANGE selection{from, to};
    plCodeSend(EM_EXSETSEL, 0, (LPARAM)&selection);
}

void plCodeReplace(int from, int to, const std::wstring& by) {
    plCodeMakeRoom(size_t(GetWindowTextLengthW(g_plCodeWnd)) + by.size());
    plCodeSelect(from, to);
    plCodeSend(EM_REPLACESEL, TRUE, (LPARAM)by.c_str());
}

namespace {

const std::wstring LEVEL = L"    ";

void putCaret(int place) { plCodeSelect(place, place); }

// ---- whole lines ----

struct Lines {
    int start, end;
};

// A selection that ends at the very start of a line does not touch it.
Lines touchedLines(const PlCodeText& code) {
    const bool endsWithBreak = code.to > code.from && code.at(code.to - 1) == L'\r';
    return {code.lineStart(code.from), code.lineEnd(code.to - endsWithBreak)};
}

using LineChange = std::function<void(std::wstring& line)>;

std::wstring changedLines(const PlCodeText& code, const LineChange& change) {
    const Lines lines = touchedLines(code);
    std::wstring out;
    for (int start = lines.start; start <= lines.end; start = code.lineEnd(start) + 1) {
        std::wstring line = code.part(start, code.lineEnd(start));
        change(line);
        out += start == lines.start ? line : L'\r' + line;
    }
    return out;
}

// Changes the touched lines in the box, while changedLines() only returns them.
void plCodeLines(const PlCodeText& code, const LineChange& change) {
    const auto [start, end] = touchedLines(code);
    const std::wstring now = changedLines(code, change);
    if (now == code.part(start, end)) return;
    plCodeReplace(start, end, now);
    const int newEnd = start + int(now.size());
    if (code.from == code.to) putCaret(std::max(code.from + newEnd - end, start)); // before the same letter
    else plCodeSelect(start, newEnd);
}

void indent(std::wstring& line) {
    if (!line.empty()) line.insert(0, LEVEL);
}

void outdent(std::wstring& line) { line.erase(0, std::min(line.find_first_not_of(L' '), LEVEL.size())); }

void toggleNotes(const PlCodeText& code) {
    bool allNotes = true;
    changedLines(code, [&](std::wstring& line) { // only reads them
        const size_t first = line.find_first_not_of(L' ');
        allNotes &= first == line.npos || line[first] == L'#';
    });
    plCodeLines(code, [&](std::wstring& line) {
        const size_t first = line.find_first_not_of(L' ');
        if (first == line.npos) return;
        if (allNotes) line.erase(first, line[first + 1] == L' ' ? 2 : 1); // also the space behind the #
        else line.insert(first, L"# ");
    });
}

void duplicateLines(const PlCodeText& code) {
    const auto [start, end] = touchedLines(code);
    plCodeReplace(end, end, L'\r' + code.part(start, end));
}

void tab(const PlCodeText& code) {
    if (held(VK_SHIFT)) plCodeLines(code, outdent);
    else if (code.from != code.to) plCodeLines(code, indent);
    else plCodeReplace(code.from, code.to, LEVEL);
}

// Keeps the indentation. After a { it grows by one level, and a } that follows gets a line of its own.
void breakLine(const PlCodeText& code) {
    const int start = code.lineStart(code.from), next = code.afterBlanks(code.to);
    const int depth = std::min(code.indentAt(start), code.from - start); // spaces behind the caret move down, too
    const std::wstring sameLevel = L'\r' + std::wstring(size_t(depth), L' '), deeper = sameLevel + LEVEL;
    int last = code.from - 1;
    while (code.at(last) == L' ') last--;
    if (code.at(last) != L'{') return plCodeReplace(code.from, code.to, sameLevel);
    if (code.at(next) != L'}') return plCodeReplace(code.from, code.to, deeper);
    plCodeReplace(code.from, next, deeper + sameLevel);
    putCaret(code.from + int(deeper.size()));
}

// ---- pairs ----

wchar_t closerOf(wchar_t c) { return c == L'"' ? L'"' : c == L'(' ? L')' : c == L'{' ? L'}' : 0; }

bool isEscaped(const PlCodeText& code, int place) {
    int backslashes = 0;
    while (code.at(place - 1 - backslashes) == L'\\') backslashes++;
    return backslashes % 2;
}

bool insideString(const PlCodeText& code) {
    bool inside = false;
    for (int i = code.lineStart(code.from); i < code.from; i++) inside ^= code.at(i) == L'"' && !isEscaped(code, i);
    return inside;
}

// For Backspace between a pair that has nothing inside. Ctrl+Backspace is left to the control.
bool erasePair(const PlCodeText& code) {
    const wchar_t closer = closerOf(code.at(code.from - 1));
    if (held(VK_CONTROL) || !closer || code.at(code.from) != closer || isEscaped(code, code.from - 1)) return false;
    plCodeReplace(code.from - 1, code.from + 1, L"");
    return true;
}

// A closing character that already follows the caret is not typed a second time.
bool stepOver(const PlCodeText& code, wchar_t c) {
    if (c == L'(' || c == L'{' || code.at(code.from) != c || isEscaped(code, code.from)) return false;
    putCaret(code.from + 1);
    return true;
}

// If only spaces precede the caret, a typed } replaces one level of them.
bool closeLevel(const PlCodeText& code) {
    const int start = code.lineStart(code.from), back = code.from - int(LEVEL.size());
    if (back < start || code.afterBlanks(start) < code.from) return false;
    plCodeReplace(back, code.from, L"}");
    return true;
}

bool openPair(const PlCodeText& code, wchar_t c) {
    const wchar_t next = code.at(code.from);
    const bool nothingFollows = !next || std::wstring_view(L"\r ),}").find(next) != std::wstring_view::npos;
    if (!closerOf(c) || !nothingFollows || (c == L'"' && insideString(code))) return false;
    plCodeReplace(code.from, code.from, {c, closerOf(c)});
    putCaret(code.from + 1);
    return true;
}

} // namespace

bool plCodeEditKey(unsigned vk) {
    const bool control = held(VK_CONTROL);
    if (vk == VK_TAB) tab({});
    else if (vk == VK_RETURN && !control) breakLine({});
    else if (vk == 'D' && control) duplicateLines({});
    else return false;
    return true;
}

bool plCodeEditChar(wchar_t c) {
    if (c == L'\t' || c == L'\r' || c == L'\n') return true; // handled by plCodeEditKey
    if (c == CHAR_CTRL_SLASH) {
        toggleNotes({});
        return true;
    }
    if (std::wstring_view(L"\b\"(){}").find(c) == std::wstring_view::npos) return false;
    const PlCodeText code;
    if (code.from != code.to) return false;
    if (c == L'\b') return erasePair(code);
    return stepOver(code, c) || (c == L'}' && closeLevel(code)) || openPair(code, c);
}
