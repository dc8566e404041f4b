#include "plugins/canvas/codebox.h"

#include <optional>

#include "base/text.h"
#include "modals/stack.h"
#include "platform/edit_code.h"
#include "plugins/canvas/codetext.h"
#include "plugins/canvas/history.h"
#include "plugins/canvas/selection.h"
#include "plugins/canvas/snippets.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/kinds.h"
#include "plugins/plugins.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/text/language.h"
#include "store/prefs.h"
#include "ui/control.h"
#include "ui/ui.h"

static constexpr unsigned CHECK_AFTER_MS = 300;

// Text and document when code mode began. An unfinished block ("call ?") gives a text that does not compile.
static struct {
    std::wstring text;
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
} g_initial;

static std::optional<std::wstring> g_lastCompiled; // the text that was compiled last, with success or not

static std::string asCode(std::wstring text) {
    std::ranges::replace(text, L'\r', L'\n');
    return U(text);
}

static std::wstring asBoxText(const std::string& code) {
    std::wstring text = W(code);
    std::ranges::replace(text, L'\n', L'\r');
    return text;
}

std::wstring plCodeGet() { return g_plCodeWnd ? controlText(g_plCodeWnd) : L""; }

bool plTextUnsaved() { return g_ped.codeMode && g_plCodeWnd && plCodeGet() != g_ped.savedText; }

bool plCodeEdited() { return g_ped.codeMode && g_plCodeWnd && plCodeGet() != g_initial.text; }

// ---- from the text to the document ----

// The text contains no places on the canvas: an event gets the place that its index had when code mode began.
static void takeDocument(std::vector<PlSet> settings, std::vector<PlNode> handlers) {
    for (size_t i = 0; i < std::min(handlers.size(), g_initial.handlers.size()); i++)
        if (const PlNode& old = g_initial.handlers[i]; !gv(old, "x").empty())
            for (const char* key : {"x", "y"}) handlers[i].args[key] = gv(old, key);
    g_ped.settings = std::move(settings);
    g_ped.handlers = std::move(handlers);
    if (!plAt(g_ped.selPath)) g_ped.selPath.clear();
    g_ped.lastField = -1; // the path may lead to another block now
    g_ped.changes++;
    g_ped.testLit.clear();
    g_ped.folded.clear();
    SetTimer(g_hwnd, TIMER_PLUGIN_CHECK, CHECK_AFTER_MS, nullptr);

    // If only lines have moved, the document is the same and not checked again. But the error is on another line now.
    const PlNode* faulty = g_ped.checkErr.empty() ? nullptr : plAt(g_ped.errPath);
    g_ped.checkErrLine = faulty ? int(toI(gv(*faulty, "__line"))) : 0;
}

void plCodeChanged() {
    if (!g_plCodeWnd || !g_ped.codeMode) return;
    std::wstring text = plCodeGet();
    if (std::exchange(g_lastCompiled, text) == text) return plColorize(true); // text pasted over itself has no colours
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
    g_ped.codeErr.clear();
    g_ped.codeErrLine = 0;
    if (plCompile(asCode(text), settings, handlers, g_ped.codeErr, g_ped.codeErrLine))
        takeDocument(std::move(settings), std::move(handlers));
    else if (text == g_initial.text && (g_ped.handlers != g_initial.handlers || g_ped.settings != g_initial.settings))
        takeDocument(g_initial.settings, g_initial.handlers); // all edits were undone
    else g_ped.changes++;                                     // so that plDirty() compares the text again
    repaint();
}

// ---- notes ----

static std::wstring linesOf(const std::vector<PlNote>& notes) {
    constexpr size_t MOST_NAMED = 12;
    std::vector<int> lines;
    for (const PlNote& note : notes) lines.insert(lines.end(), note.lines.begin(), note.lines.end());
    std::ranges::sort(lines);
    std::wstring names = lines.size() == 1 ? L"line " : L"lines ";
    for (size_t i = 0; i < std::min(lines.size(), MOST_NAMED); i++)
        names += (i ? L", " : L"") + std::to_wstring(lines[i]);
    return lines.size() > MOST_NAMED ? names + L"…" : names;
}

void plConfirmLosingNotes(const wchar_t* button, const std::wstring& earlierText, std::function<void()> then) {
    auto textsOf = [](const std::vector<PlNote>& notes) {
        std::vector<std::string> texts;
        for (const PlNote& note : notes) texts.push_back(note.text);
        return texts;
    };
    // Text that was not edited has been printed from the blocks, and has only notes that they can hold.
    const std::vector<PlNote> notes = plLostNotes(plCodeEdited() ? asCode(plCodeGet()) : "");
    if (notes.empty() || textsOf(notes) == textsOf(plLostNotes(asCode(earlierText)))) return then();
    confirmBox(L"Leave some notes out?",
               L"The notes on " + linesOf(notes) +
                   L" won't be kept. Plugins can't have notes above a setting, for example, or after the last event.",
               button, false, false, [plugin = g_plResets, then = std::move(then)] {
                   closeModal();
                   if (plugin == g_plResets) then();
               });
}

// ---- between blocks and code ----

static void rememberMode(bool code) {
    g_ped.codeMode = g_prefs.plcode = code;
    savePrefs();
    if (g_ped.panel > PL_PANEL_TEST) g_ped.panel = PL_PANEL_EDIT; // the later panels exist only in one of the modes
    repaint();
}

static void showCode() {
    plSnapshot();
    rememberMode(true);
    plCodeEnsure();
    if (!g_plCodeWnd) return;
    const std::wstring text = asBoxText(plToText(g_ped.settings, g_ped.handlers));
    plCodeMakeRoom(text.size());
    SetWindowTextW(g_plCodeWnd, text.c_str());
    plCodeSend(EM_EMPTYUNDOBUFFER);
    g_initial = {plCodeGet(), g_ped.settings, g_ped.handlers};
    g_ped.savedText = g_initial.text;
    g_ped.sentText.clear(); // a pending save has an older text, or none
    g_lastCompiled.reset();
    plCodeChanged();
    plColorize(true);
    plCodeFocus();
}

static void showBlocks() {
    // Without an edit the old blocks return: from the text, two notes that follow each other would return as one.
    if (g_plCodeWnd && !plCodeEdited()) takeDocument(g_initial.settings, g_initial.handlers);
    g_ped.codeErr.clear();
    g_ped.codeErrLine = 0;
    rememberMode(false);
    g_ped.dirtyAt = -1; // perhaps only the text differed from what is saved
    plSnapshot();       // everything that was typed is one undo step
    plDeselect();
    plLoadSettingBoxes();
    SetFocus(g_hwnd);
    SetTimer(g_hwnd, TIMER_PLUGIN_CHECK, CHECK_AFTER_MS, nullptr); // a text that did not compile was never checked
}

void plSetMode(bool code) {
    if (code == g_ped.codeMode) return;
    if (code) return showCode();
    plCodeChanged();
    if (!g_ped.codeErr.empty() && plCodeEdited()) // without an edit the old blocks return
        return toastErr(L"The code has a problem on line " + std::to_wstring(g_ped.codeErrLine) +
                        L" - fix it to switch to blocks.");
    plConfirmLosingNotes(L"Switch without them", L"", showBlocks); // no earlier text: always asks
}

// ---- the caret ----

void plCodeFocus() { SetFocus(g_plCodeWnd ? g_plCodeWnd : g_hwnd); }

PlCaret plCodeCaret() {
    if (!g_plCodeWnd) return {};
    const int place = plCodeSelection().cpMax, line = int(plCodeSend(EM_EXLINEFROMCHAR, 0, place));
    return {line + 1, place - int(plCodeSend(EM_LINEINDEX, line)) + 1};
}

void plCodeShowLine(int line) {
    if (!g_plCodeWnd) return;
    const int start = int(plCodeSend(EM_LINEINDEX, std::clamp(line, 1, int(plCodeSend(EM_GETLINECOUNT))) - 1));
    plCodeSelect(start, start + int(plCodeSend(EM_LINELENGTH, start)));
    plCodeFocus();
    repaint();
}

void plCodeFind() {
    if (!g_plCodeWnd) return;
    repaint();
    const std::wstring wanted = ftext(FIELD_CODE_FIND);
    if (wanted.empty()) {
        g_focusField = FIELD_CODE_FIND;
        return;
    }
    for (LONG from : {plCodeSelection().cpMax, LONG(0)}) {  // from the caret to the end, then from the top
        FINDTEXTEXW search{{from, -1}, wanted.c_str(), {}}; // -1: up to the end
        if (plCodeSend(EM_FINDTEXTEXW, FR_DOWN, (LPARAM)&search) >= 0)
            return plCodeSelect(search.chrgText.cpMin, search.chrgText.cpMax);
    }
    toast(L"Not found", wanted, C.textMuted, Ic::Search, 1500);
}

// ---- snippets ----

// Returns the place for a popup. If the caret is scrolled out of view, that is at the edge of the box.
static RECT belowCaret() {
    POINTL caret;
    plCodeSend(EM_POSFROMCHAR, (WPARAM)&caret, plCodeSelection().cpMax);
    RECT box;
    GetClientRect(g_plCodeWnd, &box);
    POINT at{std::max<LONG>(std::min<LONG>(caret.x, box.right - px(40)), 0),
             std::clamp<LONG>(caret.y, 0, box.bottom) + px(20)};
    ClientToScreen(g_plCodeWnd, &at);
    ScreenToClient(g_hwnd, &at);
    return {at.x, at.y, at.x + px(360), at.y + 1};
}

void plCodeSnippets() {
    constexpr size_t MOST_SHOWN = 26;
    if (!g_plCodeWnd || !g_ped.codeMode) return;
    std::vector<DdItem> rows;
    for (const PlSnip& snippet : PL_SNIPS) {
        const std::wstring code = W(snippet.code);
        rows.push_back({.label = snippet.label,
                        .right = code.substr(0, std::min(code.find(L'\n'), MOST_SHOWN)),
                        .colour = plCatColor(snippet.category),
                        .action = [code = snippet.code] { plCodeInsert(code); }});
    }
    openDropdown(std::move(rows), belowCaret(), px(380), true, -1);
}

static void afterInserting() {
    plCodeFocus();
    plCodeChanged();
}

void plCodeInsert(const std::string& snippet) {
    if (!g_plCodeWnd) return;
    const PlCodeText code;
    const int lineEnd = code.lineEnd(code.from);
    const bool onBlankLine = code.afterBlanks(code.lineStart(code.from)) == lineEnd;
    const std::wstring newLine = L'\r' + std::wstring(size_t(code.indentAt(code.from)), L' ');

    std::wstring text;
    std::optional<int> body; // end of the first line that has only spaces, where the user will type
    for (const std::string& line : splitOn(snippet, '\n')) {
        text += (text.empty() && onBlankLine ? L"" : newLine) + W(line);
        if (!body && !line.empty() && trim(line).empty()) body = int(text.size());
    }
    const int from = onBlankLine ? code.from : lineEnd;
    plCodeReplace(from, onBlankLine ? code.to : lineEnd, text);
    if (body) plCodeSelect(from + *body, from + *body);
    afterInserting();
}

void plCodeAppend(const std::string& more) {
    if (!g_plCodeWnd) return;
    const std::wstring text = plCodeGet();
    const wchar_t* gap = text.empty() || text.ends_with(L"\r\r") ? L"" : text.ends_with(L'\r') ? L"\r" : L"\r\r";
    plCodeReplace(int(text.size()), int(text.size()), gap + asBoxText(more));
    afterInserting();
}

// ---- tidying ----

static void tidyUp() {
    const PlCodeText code;
    std::wstring tidy = asBoxText(plToText(g_ped.settings, g_ped.handlers));
    if (!code.text.ends_with(L'\r')) tidy.pop_back(); // the text may end without a line break
    if (tidy == code.text) return toast(L"Already tidy", L"", C.textMuted, Ic::Check, 1400);

    const LRESULT line = plCodeSend(EM_EXLINEFROMCHAR, 0, code.from);
    plCodeReplace(0, code.length(), tidy);
    const int start = std::max(int(plCodeSend(EM_LINEINDEX, line)), 0);
    plCodeSelect(start, start);
    plCodeChanged();
    toast(L"Tidied up", L"Ctrl+Z brings the old layout back.", GREEN, Ic::Check, 2000);
}

void plCodeTidy() {
    if (!g_plCodeWnd) return;
    plCodeFocus();
    plCodeChanged();
    if (!g_ped.codeErr.empty())
        return toast(L"Fix the problem first", L"Line " + std::to_wstring(g_ped.codeErrLine) + L": " + W(g_ped.codeErr),
                     AMBER, Ic::Info, 3200);
    plConfirmLosingNotes(L"Tidy without them", L"", tidyUp); // no earlier text: always asks
}

bool plCodeToolKey(unsigned vk) {
    if (vk == VK_F3) plCodeFind();
    else if (vk == 'F' && held(VK_CONTROL) && held(VK_SHIFT)) plCodeTidy();
    else if (vk == 'F' && held(VK_CONTROL)) g_focusField = FIELD_CODE_FIND;
    else if ((vk == 'K' || vk == VK_SPACE) && held(VK_CONTROL)) plCodeSnippets();
    else return false;
    return true;
}
