// The text input control: its state, its messages, and how keys, characters and the clipboard change the text.
#include <cwctype>

#include "platform/clipboard.h"
#include "platform/edit_internal.h"
#include "platform/reading.h"

static constexpr UINT_PTR blinkTimer = 0xCAFE, dragTimer = 0xD4A6;
static constexpr UINT blinkMs = 530, dragMs = 60;

// --- Small steps ------------------------------------------------------------------------------------------------

static void repaint(QvWnd* w) { InvalidateRect(w, nullptr, FALSE); }

static void showCaret(QvWnd* w) {
    w->edit->caretOn = true;
    w->edit->revealCaret = true;
    if (w->edit->focused) SetTimer(w, blinkTimer, blinkMs, nullptr); // it stays visible while the user types
    repaint(w);
}

// Tells the parent. A rich control reports changes of its text only if EM_SETEVENTMASK has asked for that.
static void notify(QvWnd* w, UINT code) {
    if (code == EN_CHANGE && w->edit->rich && !(w->edit->eventMask & ENM_CHANGE)) return;
    if (qv_alive(w->parent))
        SendMessageW(w->parent, WM_COMMAND, WPARAM(code) << 16 | WORD(w->id), reinterpret_cast<LPARAM>(w));
}

static void changed(QvWnd* w) {
    w->edit->dirty = true;
    showCaret(w);
    notify(w, EN_CHANGE);
}

// Returns the nearest place in the text that is not inside a line break.
static int placeFor(const Edit& e, int64_t index) {
    const int i = int(std::clamp<int64_t>(index, 0, e.length()));
    return i > 0 && i < e.length() && e.text[size_t(i)] == L'\n' && e.text[size_t(i) - 1] == L'\r' ? i - 1 : i;
}

// Cuts the text to that length, or a little less, so that no letter loses its accents and no line break is divided.
// A line break counts as one, although it has two characters.
static void cutTo(std::wstring& text, int length) {
    size_t n = 0;
    for (; n < text.size() && (length > 0 || text[n] == L'\n'); n++) length -= text[n] != L'\n';
    if (text.size() == n) return;
    const std::string bytes = qv::utf8(text);
    std::vector<PangoLogAttr> attrs(text.size() + 1);
    pango_get_log_attrs(bytes.data(), int(bytes.size()), -1, pango_language_get_default(), attrs.data(),
                        int(attrs.size()));
    while (n && !attrs[n].is_cursor_position) n--;
    text.resize(n);
}

// Returns the text with the control's own line breaks; in a single line each becomes a blank.
static std::wstring normalize(const Edit& e, const std::wstring& text) {
    std::wstring out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); i++) {
        if (text[i] != L'\r' && text[i] != L'\n') {
            out += text[i];
            continue;
        }
        if (text[i] == L'\r' && i + 1 < text.size() && text[i + 1] == L'\n') i++;
        out += !e.multiLine ? L" " : e.rich ? L"\r" : L"\r\n";
    }
    return out;
}

static std::wstring textOf(LPARAM lParam) { return lParam ? reinterpret_cast<const wchar_t*>(lParam) : L""; }

// Copies as many characters as fit, and returns their number, without the NUL.
static LRESULT copyOut(const std::wstring& text, LPARAM to, int64_t capacity) {
    if (capacity < 1 || !to) return 0;
    qv::copyText(reinterpret_cast<wchar_t*>(to), size_t(capacity), text);
    return LRESULT(std::min(text.size(), size_t(capacity) - 1));
}

// --- Undo -------------------------------------------------------------------------------------------------------

// Returns how many characters two texts have in common at their start, and of the rest at their end.
static std::pair<size_t, size_t> commonEnds(const std::wstring& a, const std::wstring& b) {
    const auto common = ptrdiff_t(std::min(a.size(), b.size()));
    const ptrdiff_t before = std::mismatch(a.begin(), a.begin() + common, b.begin()).first - a.begin();
    return {before, std::mismatch(a.rbegin(), a.rbegin() + (common - before), b.rbegin()).first - a.rbegin()};
}

// Adds the present text as the newest step. Of the step before it, only what differs is kept (see Edit::Step).
static void pushStep(std::deque<Edit::Step>& steps, const Edit& e) {
    if (!steps.empty()) {
        Edit::Step& last = steps.back();
        std::tie(last.before, last.after) = commonEnds(last.text, e.text);
        last.text = last.text.substr(last.before, last.text.size() - last.before - last.after);
    }
    steps.push_back({e.text, 0, 0, e.caret, e.code ? std::vector<EditRun>() : e.runs});
    while (steps.size() > e.undoLimit) steps.pop_front();
}

// Takes the newest step out, and makes the one before it a whole text again.
static Edit::Step popStep(std::deque<Edit::Step>& steps) {
    Edit::Step step = std::move(steps.back());
    steps.pop_back();
    if (!steps.empty()) {
        Edit::Step& older = steps.back();
        older.text = step.text.substr(0, older.before) + older.text + step.text.substr(step.text.size() - older.after);
        older.before = older.after = 0;
    }
    return step;
}

// True if what is written begins another undo step: with a new word, in place of a selection, or after 20 characters.
static bool beginsStep(const Edit& e, const std::wstring& written) {
    constexpr size_t MOST = 20;
    const size_t at = size_t(e.selStart());
    if (!e.word.empty()) return false; // the input method only changes the letters of a word
    if (e.anchor != e.caret || e.text.size() >= e.undo.back().text.size() + MOST) return true;
    return at && !written.empty() && iswspace(wint_t(e.text[at - 1])) && !iswspace(wint_t(written[0]));
}

// Call before a change: the text becomes an undo step, unless the change belongs to the last step.
static void pushUndo(Edit& e, Edit::Typing typing, const std::wstring& written) {
    const Edit::Typing before = std::exchange(e.typing, typing);
    if (!e.undo.empty() && e.undo.back().text == e.text) return; // it is that step already
    if (typing == Edit::Typing::none || typing != before || e.undo.empty() ||
        (typing == Edit::Typing::writing && beginsStep(e, written)))
        pushStep(e.undo, e);
}

static void moveRuns(Edit& e, const std::wstring& to) { // call before `to` becomes the text
    const auto [before, after] = commonEnds(e.text, to);
    editMoveRuns(e, int(before), int(e.text.size() - before - after), int(to.size() - before - after));
}

// Undoes or redoes a step. The present text becomes the step that leads back.
static bool takeStep(QvWnd* w, std::deque<Edit::Step>& from, std::deque<Edit::Step>& back) {
    Edit& e = *w->edit;
    if (from.empty()) return false;
    pushStep(back, e);
    Edit::Step step = popStep(from);
    moveRuns(e, step.text);
    if (!e.code) e.runs = std::move(step.runs);
    e.text = std::move(step.text);
    e.anchor = e.caret = std::min(step.caret, e.length());
    e.typing = Edit::Typing::none;
    changed(w);
    return true;
}

// --- Changing the text ------------------------------------------------------------------------------------------

// Returns false if a part of the text had no room.
static bool replaceSel(QvWnd* w, const std::wstring& with, Edit::Typing typing = Edit::Typing::none,
                       bool undoable = true) {
    Edit& e = *w->edit;
    const int start = e.selStart(), count = e.selEnd() - start;
    std::wstring text = normalize(e, with);
    if (e.numbersOnly) {
        for (wchar_t& c : text) c = qv::asciiOf(c);
        std::erase_if(text, [](wchar_t c) { return c < L'0' || c > L'9'; });
    }
    const size_t given = text.size();
    if (const int room = e.limit - (e.length() - count); int(given) > room) {
        const auto from = e.text.begin(), begin = from + start, end = begin + count;
        cutTo(text, room + int(std::count(from, begin, L'\n') + std::count(end, e.text.end(), L'\n')));
    }
    const bool allFits = text.size() == given;
    if (text.empty() && !count) return allFits;
    if (undoable) pushUndo(e, typing, text);
    e.redo.clear();
    editMoveRuns(e, start, count, int(text.size()));
    e.text.replace(size_t(start), size_t(count), text);
    e.anchor = e.caret = start + int(text.size());
    changed(w);
    return allFits;
}

static void setText(QvWnd* w, const std::wstring& text) {
    Edit& e = *w->edit;
    e.text = normalize(e, text);
    // The limit is for the user's input. A text from the client may be longer, unless it is huge.
    if (e.length() > std::max(e.limit, 100000)) cutTo(e.text, e.limit);
    e.anchor = e.caret = 0;
    e.scroll = {};
    e.undo.clear();
    e.redo.clear();
    editSetRuns(w, {});
    e.dirty = true;
    e.revealCaret = !e.multiLine; // Arabic begins at the right
    repaint(w);
    notify(w, EN_CHANGE);
}

static void copySel(QvWnd* w) {
    const Edit& e = *w->edit;
    if (e.password || e.anchor == e.caret) return;
    std::wstring text = e.text.substr(size_t(e.selStart()), size_t(e.selEnd() - e.selStart()));
    if (e.rich) std::ranges::replace(text, L'\r', L'\n'); // other programs expect LF alone
    else std::erase(text, L'\r');
    qv_copy(qv::utf8(text));
}

static void cut(QvWnd* w) {
    if (w->edit->readOnly) return;
    copySel(w);
    replaceSel(w, L"");
}

static void paste(QvWnd* w) {
    if (w->edit->readOnly) return;
    const std::optional<std::string> copied = qv_clipboardText();
    if (!copied) return notify(w, EN_NOTPASTED);
    std::wstring text = qv::wide(*copied);
    if (!w->edit->multiLine) { // the line break of a copied line would become an invisible blank
        constexpr const wchar_t* ENDS = L"\r\n\v\f\x85\x2028\x2029";
        const size_t begin = std::min(text.find_first_not_of(ENDS), text.size());
        text = text.substr(begin, text.find_last_not_of(ENDS) + 1 - begin);
    }
    if (!text.empty() && !replaceSel(w, text)) notify(w, EN_MAXTEXT);
}

// --- Taking a letter back ---------------------------------------------------------------------------------------

static auto typingState(Edit& e) { return std::tie(e.text, e.anchor, e.caret, e.runs, e.typing, e.undo, e.redo); }

EditSnapshot editSnapshot(QvWnd* w) { return typingState(*w->edit); }

void editRestore(QvWnd* w, const EditSnapshot& snapshot) {
    Edit& e = *w->edit;
    moveRuns(e, std::get<0>(snapshot));
    typingState(e) = snapshot;
    changed(w);
}

// --- Moving -----------------------------------------------------------------------------------------------------

static void moveCaret(QvWnd* w, int index, bool extend) {
    Edit& e = *w->edit;
    e.caret = placeFor(e, index);
    if (!extend) e.anchor = e.caret;
    e.typing = Edit::Typing::none;
    showCaret(w);
}

static int wordLeft(QvWnd* w, int i) {
    do i = editStep(w, i, -1);
    while (i > 0 && !editWordAt(w, i).begins);
    return i;
}

static int wordRight(QvWnd* w, int i) {
    do i = editStep(w, i, 1);
    while (i < w->edit->length() && !editWordAt(w, i).begins);
    return i;
}

static void selectWord(QvWnd* w, int at) {
    std::tie(w->edit->anchor, w->edit->caret) = editWordAround(w, at);
    repaint(w);
}

static void selectLine(QvWnd* w, int at) { // between two line breaks, however it wraps
    const std::wstring& text = w->edit->text;
    w->edit->anchor = int(text.substr(0, size_t(at)).find_last_of(L"\r\n")) + 1;
    w->edit->caret = int(std::min(text.find(L'\r', size_t(at)), text.size()));
    repaint(w);
}

// Returns the place that is a number of lines below the caret, or above if negative.
static int linesAway(QvWnd* w, int lines) {
    const EditPlace at = editPlaceOf(w, w->edit->caret);
    const int height = editFont(w)->height, y = at.y + lines * height;
    return y < 0 ? 0 : editIndexAt(w, at.x, y + height / 2);
}

// Returns the right or the left end of the selection.
static int selectionSide(QvWnd* w, bool right) {
    const int start = w->edit->selStart(), end = w->edit->selEnd();
    const EditPlace first = editPlaceOf(w, start), last = editPlaceOf(w, end);
    const bool leftward = first.y == last.y ? last.x < first.x : editReadLeftward(w, start);
    return right == leftward ? start : end;
}

static int pageOf(QvWnd* w) { // in lines; one that shows now stays in sight
    const int shown = (w->rect.bottom - w->rect.top) / editFont(w)->height;
    return shown < 3 ? 1 : shown - 1;
}

static int lineEnd(QvWnd* w) {
    const EditLine line = editLine(w, editLineOf(w, w->edit->caret));
    return line.wrapped ? editStep(w, line.end, -1) : line.end; // a wrapped line's very end is the next one's start
}

// --- Keys and characters ----------------------------------------------------------------------------------------

static bool moveKey(QvWnd* w, int key, bool shift, bool control) {
    const Edit& e = *w->edit;
    const bool inWholeText = !e.multiLine || control, right = key == VK_RIGHT;
    int to = 0;
    switch (key) {
    case VK_LEFT:
    case VK_RIGHT:
        if (!shift && e.anchor != e.caret) to = selectionSide(w, right);
        else if (!control) to = editStepSideways(w, e.caret, right ? 1 : -1);
        else to = right != editReadLeftward(w, e.caret) ? wordRight(w, e.caret) : wordLeft(w, e.caret);
        break;
    case VK_UP: to = e.multiLine ? linesAway(w, -1) : 0; break;
    case VK_DOWN: to = e.multiLine ? linesAway(w, 1) : e.length(); break;
    case VK_PRIOR: to = e.multiLine ? linesAway(w, -pageOf(w)) : 0; break;
    case VK_NEXT: to = e.multiLine ? linesAway(w, pageOf(w)) : e.length(); break;
    case VK_HOME: to = inWholeText ? 0 : editLine(w, editLineOf(w, e.caret)).start; break;
    case VK_END: to = inWholeText ? e.length() : lineEnd(w); break;
    default: return false;
    }
    moveCaret(w, to, shift);
    return true;
}

static Edit::Typing erasing(const Edit& e, bool word) { // a word or the selection is an undo step of its own
    return word || e.anchor != e.caret ? Edit::Typing::none : Edit::Typing::erasing;
}

static void deleteKey(QvWnd* w, bool shift, bool control) {
    Edit& e = *w->edit;
    if (e.readOnly) return;
    if (shift && e.anchor != e.caret) return cut(w);
    const Edit::Typing typing = erasing(e, control);
    if (e.anchor == e.caret) e.anchor = control ? wordRight(w, e.caret) : editStep(w, e.caret, 1);
    replaceSel(w, L"", typing);
}

static void keyDown(QvWnd* w, int key) {
    Edit& e = *w->edit;
    const bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
    if (moveKey(w, key, shift, control)) return;
    if (key == VK_DELETE) return deleteKey(w, shift, control);
    if (key == VK_INSERT && control) return copySel(w);
    if (key == VK_INSERT && shift) return paste(w);
    if (!control) return;
    switch (key) {
    case 'A':
        e.anchor = 0;
        e.caret = e.length();
        repaint(w);
        break;
    case 'C': copySel(w); break;
    case 'V': paste(w); break;
    case 'X': cut(w); break;
    case 'Y': takeStep(w, e.redo, e.undo); break;
    case 'Z':
        if (shift) takeStep(w, e.redo, e.undo);
        else takeStep(w, e.undo, e.redo);
        break;
    }
}

static void backspace(QvWnd* w) {
    Edit& e = *w->edit;
    const bool control = GetKeyState(VK_CONTROL) < 0;
    const Edit::Typing typing = erasing(e, control);
    if (e.anchor == e.caret) e.anchor = control ? wordLeft(w, e.caret) : editBackspace(w, e.caret);
    replaceSel(w, L"", typing);
}

static bool isChineseOrJapanese(wchar_t c) { return c >= 0x2E80 && !qv::readsPlainly({c}); } // Korean reads plainly

// Writes the input method's unfinished word before the caret, in place of its earlier form.
static void showWord(QvWnd* w, const std::wstring& word) {
    Edit& e = *w->edit;
    const int start = e.caret - int(e.word.size());
    const bool there = e.anchor == e.caret && start >= 0 && e.text.compare(size_t(start), e.word.size(), e.word) == 0;
    if (!there) e.word.clear(); // the client has changed the text or moved the caret: what is there stays
    if (e.readOnly || (e.word.empty() && word.empty())) return;
    if (!e.word.empty()) e.anchor = start;
    const int from = e.selStart();
    // Chinese and Japanese have no blanks between words, so each word of the method is an undo step.
    if (e.word.empty() && from && isChineseOrJapanese(e.text[size_t(from) - 1])) e.typing = Edit::Typing::none;
    replaceSel(w, word, Edit::Typing::writing);
    if (!w->edit) return; // the parent has destroyed the control when it was told of the change
    e.word = e.text.substr(size_t(from), size_t(std::max(e.caret - from, 0)));
}

// Some keyboards, such as the Vietnamese one, type the accent after its letter. Returns the letter with the accent, or
// 0 if there is no such character.
static wchar_t accented(const QvWnd* w, wchar_t accent) {
    const Edit& e = *w->edit;
    if (w->style & ES_PASSWORD || e.anchor != e.caret || !e.caret) return 0; // a password stays as it was typed
    if (!g_unichar_combining_class(gunichar(accent))) return 0;
    char* whole = g_utf8_normalize(qv::utf8({e.text[size_t(e.caret) - 1], accent}).c_str(), -1, G_NORMALIZE_NFC);
    const std::wstring letter = qv::wide(whole ? whole : "");
    g_free(whole);
    return letter.size() == 1 ? letter[0] : 0;
}

static void charIn(QvWnd* w, wchar_t c) {
    Edit& e = *w->edit;
    if (e.readOnly) return;
    if (const wchar_t letter = accented(w, c)) {
        e.word = e.text[size_t(e.caret) - 1];
        showWord(w, {letter});
        if (w->edit) w->edit->word.clear();
        return;
    }
    if (c == L'\r') {
        if (e.multiLine) replaceSel(w, L"\r");
    } else if (c == L'\b') {
        backspace(w);
    } else if (c == L'\t' ? e.rich && e.multiLine : uint32_t(c) >= 32 && c != 127) {
        const bool isNumber = e.numbersOnly; // such as a code, which is complete when the field is full
        if (!replaceSel(w, std::wstring(1, c), Edit::Typing::writing) && !isNumber) notify(w, EN_MAXTEXT);
    }
}

// --- Messages ---------------------------------------------------------------------------------------------------

void qv_editCreated(QvWnd* w) {
    Edit* e = w->edit = new Edit;
    e->multiLine = w->style & ES_MULTILINE;
    e->password = w->style & ES_PASSWORD;
    e->readOnly = w->style & ES_READONLY;
    e->numbersOnly = w->style & ES_NUMBER;
    e->noHideSel = w->style & ES_NOHIDESEL;
    e->rich = _wcsicmp(w->className.c_str(), L"EDIT") != 0;
    e->code = e->rich && e->multiLine && w->style & ES_AUTOHSCROLL;
    e->text = w->text = normalize(*e, w->text);
    w->dblClk = 1;
}

static void focus(QvWnd* w, bool on) {
    Edit& e = *w->edit;
    e.focused = on;
    e.caretOn = true;
    if (on) SetTimer(w, blinkTimer, blinkMs, nullptr);
    else KillTimer(w, blinkTimer);
    if (!on && (e.dragging || e.heldBar != Edit::Bar::none)) { // a drag ends here, not when the button is released
        e.dragging = false;
        e.heldBar = Edit::Bar::none;
        if (GetCapture() == w) ReleaseCapture();
    }
    repaint(w);
    notify(w, on ? EN_SETFOCUS : EN_KILLFOCUS);
}

static LRESULT wheel(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam) {
    const bool sideways = msg == WM_MOUSEHWHEEL || (w->edit->code && wParam & MK_SHIFT);
    const auto axis = sideways ? &POINT::x : &POINT::y;
    const int most = w->edit->multiLine ? editScrollRange(w).*axis : 0;
    if (!most) return DefWindowProcW(w, msg, wParam, lParam);
    static int rest = 0; // 120ths of a pixel: a finger turns the wheel in small steps. A notch is three lines
    const int way = GET_WHEEL_DELTA_WPARAM(wParam) * 3 * editFont(w)->height + rest, by = way / 120;
    rest = way % 120;
    LONG& at = editScroll(w).*axis;
    at = std::clamp(msg == WM_MOUSEHWHEEL ? at + by : at - by, 0, most); // a positive turn is right, or up
    repaint(w);
    return 0;
}

static LRESULT onMouse(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam) {
    Edit& e = *w->edit;
    const int x = GET_X_LPARAM(lParam), y = GET_Y_LPARAM(lParam);
    if (editBarMouse(w, msg, {x, y})) return 0;
    if (msg == WM_LBUTTONDOWN) {
        if (GetFocus() != w) SetFocus(w);
        if (!w->edit) return 0; // the window that lost the focus may have destroyed the control
        if (qvs().held.clicks > 2) {
            selectLine(w, editIndexAtPoint(w, x, y));
            return 0;
        }
        moveCaret(w, editIndexAtPoint(w, x, y), wParam & MK_SHIFT);
        e.dragging = true;
        SetCapture(w);
    } else if (msg == WM_LBUTTONDBLCLK) {
        selectWord(w, editIndexAtPoint(w, x, y));
    } else if (msg == WM_LBUTTONUP) {
        if (std::exchange(e.dragging, false)) ReleaseCapture();
    } else if (e.dragging && wParam & MK_LBUTTON) {
        e.draggedTo = lParam;
        SetTimer(w, dragTimer, dragMs, nullptr);
        const int at = editIndexAtPoint(w, x, y), top = e.scroll.y;
        if (at != e.caret) moveCaret(w, at, true);
        if (e.code && editScroll(w).y != top) SendMessageW(w, WM_VSCROLL, 0, 0); // for its owner, see edit_code.h
    }
    return 0;
}

// Repeats the last movement while the pointer rests outside the control, so the text scrolls on. Not below a dialog.
static void dragOn(QvWnd* w) {
    const LPARAM to = w->edit->draggedTo;
    RECT client;
    GetClientRect(w, &client);
    const bool held = w->edit->dragging && GetCapture() == w && GetAsyncKeyState(VK_LBUTTON) < 0;
    if (held && qvs().dialog.owner != qv_top(w) && !PtInRect(&client, {GET_X_LPARAM(to), GET_Y_LPARAM(to)}))
        SendMessageW(w, WM_MOUSEMOVE, MK_LBUTTON, to);
    else KillTimer(w, dragTimer);
}

static void setCursor(QvWnd* w) {
    POINT at;
    const bool bar = w->edit->code && GetCursorPos(&at) && ScreenToClient(w, &at) && editOverBar(w, at);
    SetCursor(LoadCursorW(nullptr, bar ? IDC_ARROW : IDC_IBEAM));
}

static void setSelection(QvWnd* w, int start, int64_t end) {
    Edit& e = *w->edit;
    e.caret = placeFor(e, end < 0 ? e.length() : end);
    e.anchor = placeFor(e, start);
    showCaret(w);
}

// Messages about the selection and lines. An index of -1 means the caret; but as the start of a selection it means
// that nothing is selected, and as its end the text's end.
static std::optional<LRESULT> onSelection(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam) {
    Edit& e = *w->edit;
    const auto index = [&](LPARAM i) { return int(i) < 0 ? e.caret : int(i); };
    auto* range = reinterpret_cast<CHARRANGE*>(lParam);
    switch (msg) {
    case EM_GETSEL:
        if (wParam) *reinterpret_cast<DWORD*>(wParam) = DWORD(e.selStart());
        if (lParam) *reinterpret_cast<DWORD*>(lParam) = DWORD(e.selEnd());
        return MAKELPARAM(std::min(e.selStart(), 0xFFFF), std::min(e.selEnd(), 0xFFFF));
    case EM_SETSEL:
        e.typing = Edit::Typing::none;
        if (int(wParam) == -1) {
            e.anchor = e.caret;
            showCaret(w);
        } else {
            setSelection(w, int(wParam), int(lParam));
        }
        return 0;
    case EM_EXGETSEL: *range = {e.selStart(), e.selEnd()}; return 0;
    case EM_EXSETSEL:
        e.typing = Edit::Typing::none;
        setSelection(w, range->cpMin, range->cpMax);
        if (range->cpMin < 0) e.anchor = e.caret;
        return e.selEnd();
    case EM_GETLINECOUNT: return editLineCount(w);
    case EM_EXLINEFROMCHAR: return editLineOf(w, index(lParam));
    case EM_LINEINDEX: {
        const int line = int(wParam) < 0 ? editLineOf(w, e.caret) : int(wParam);
        return line < editLineCount(w) ? editLine(w, line).start : -1;
    }
    case EM_LINELENGTH: {
        const EditLine line = editLine(w, editLineOf(w, index(LPARAM(wParam))));
        return line.end - line.start;
    }
    case EM_GETFIRSTVISIBLELINE: return editScroll(w).y / editFont(w)->height;
    case EM_POSFROMCHAR: {
        const POINT scroll = editScroll(w);
        const EditPlace at = editPlaceOf(w, e.rich ? int(lParam) : int(wParam));
        const POINT p = {int(std::lround(1 - scroll.x + at.x)), at.y - scroll.y}; // 1: the margin
        if (!e.rich) return MAKELPARAM(p.x, p.y);
        if (wParam) *reinterpret_cast<POINTL*>(wParam) = p;
        return 0;
    }
    case EM_GETSCROLLPOS: *reinterpret_cast<POINT*>(lParam) = editScroll(w); return 1;
    }
    return {};
}

static LRESULT findText(const Edit& e, FINDTEXTEXW* find) {
    if (!find || !find->lpstrText) return -1;
    const auto lower = [](std::wstring text) {
        for (wchar_t& c : text) c = wchar_t(towlower(wint_t(c)));
        return text;
    };
    const size_t at = lower(e.text).find(lower(find->lpstrText), size_t(std::max(find->chrg.cpMin, 0)));
    if (at == std::wstring::npos) return -1;
    find->chrgText = {LONG(at), LONG(at + wcslen(find->lpstrText))};
    return LRESULT(at);
}

static std::optional<LRESULT> onText(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam) {
    Edit& e = *w->edit;
    switch (msg) {
    case WM_SETTEXT: setText(w, textOf(lParam)); return 1;
    case WM_GETTEXT: return copyOut(e.text, lParam, int64_t(wParam));
    case WM_GETTEXTLENGTH: return e.length();
    case EM_REPLACESEL: replaceSel(w, textOf(lParam), Edit::Typing::none, wParam != 0); return 0;
    case EM_FINDTEXTEXW: return findText(e, reinterpret_cast<FINDTEXTEXW*>(lParam));
    case EM_CANUNDO: return !e.undo.empty();
    case EM_UNDO: return takeStep(w, e.undo, e.redo);
    case EM_EMPTYUNDOBUFFER:
        e.undo.clear();
        e.redo.clear();
        return 0;
    case WM_CUT: cut(w); return 0;
    case WM_COPY: copySel(w); return 0;
    case WM_PASTE: paste(w); return 0;
    case WM_CLEAR:
        if (!e.readOnly) replaceSel(w, L"");
        return 0;
    }
    return {};
}

static std::optional<LRESULT> onSetting(QvWnd* w, UINT msg, WPARAM wParam, LPARAM lParam) {
    Edit& e = *w->edit;
    switch (msg) {
    case WM_SETFONT:
        w->font = reinterpret_cast<HFONT>(wParam);
        if (lParam) repaint(w);
        return 0;
    case WM_GETFONT: return reinterpret_cast<LRESULT>(w->font);
    case EM_SETLIMITTEXT:
    case EM_EXLIMITTEXT: {
        const int64_t limit = msg == EM_SETLIMITTEXT ? int64_t(wParam) : lParam;
        e.limit = limit < 1 ? 0x7FFFFFFE : int(std::min<int64_t>(limit, 0x7FFFFFFE)); // 0: no limit
        return 0;
    }
    case EM_SETPASSWORDCHAR:
        e.password = wParam != 0;
        if (wParam) e.passwordChar = wchar_t(wParam);
        e.wrapWidth = -1; // so that all paragraphs are laid out again
        repaint(w);
        return 0;
    case EM_SETCUEBANNER:
        e.cue = textOf(lParam);
        e.cueWhenFocused = wParam != 0;
        repaint(w);
        return 1;
    case EM_GETCUEBANNER:
        if (!wParam || lParam < 1) return 0;
        copyOut(e.cue, LPARAM(wParam), lParam);
        return 1;
    case EM_SETEVENTMASK: return std::exchange(e.eventMask, DWORD(lParam));
    case EM_SETUNDOLIMIT: return LRESULT(e.undoLimit = wParam);
    case EM_SETTEXTMODE: return 0;
    }
    return {};
}

LRESULT qv_editProc(HWND w, UINT msg, WPARAM wParam, LPARAM lParam) {
    if (!w->edit) return DefWindowProcW(w, msg, wParam, lParam);
    switch (msg) {
    case WM_DESTROY:
        KillTimer(w, blinkTimer);
        delete std::exchange(w->edit, nullptr);
        return 0;
    case WM_SIZE: w->edit->revealCaret = true; return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS: focus(w, msg == WM_SETFOCUS); return 0;
    case WM_ERASEBKGND: return 1;
    case WM_PAINT: editPaint(w); return 0;
    case WM_SETCURSOR: setCursor(w); return 1;
    case WM_KEYDOWN: keyDown(w, int(wParam)); return 0;
    case WM_CHAR: charIn(w, wchar_t(wParam)); return 0;
    case QV_SHOW_WORD: showWord(w, qv_word()); return 0;
    case WM_TIMER:
        if (wParam == dragTimer) dragOn(w);
        if (wParam != blinkTimer) return 0;
        // It blinks only while the keyboard is here, so that the user sees which program gets the keys.
        if (const bool on = !w->edit->caretOn && GetForegroundWindow(); std::exchange(w->edit->caretOn, on) != on)
            repaint(w);
        return 0;
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK: return onMouse(w, msg, wParam, lParam);
    case WM_MOUSEWHEEL:
    case WM_MOUSEHWHEEL: return wheel(w, msg, wParam, lParam);
    }
    if (auto result = onText(w, msg, wParam, lParam)) return *result;
    if (auto result = onSelection(w, msg, wParam, lParam)) return *result;
    if (auto result = onSetting(w, msg, wParam, lParam)) return *result;
    return DefWindowProcW(w, msg, wParam, lParam);
}
