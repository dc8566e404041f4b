#include "ui/control.h"

#include "platform/reading.h"
#include "ui/draw.h"
#include "ui/fields.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/window.h"

std::wstring controlText(HWND control) {
    std::wstring text(GetWindowTextLengthW(control), 0);
    GetWindowTextW(control, text.data(), (int)text.size() + 1);
    return text;
}

// Returns the upper left corner of a character. A rich edit control writes it to a POINTL, any other returns it packed.
static POINT cornerOf(HWND control, size_t place, bool rich) {
    POINTL corner;
    if (rich) {
        SendMessageW(control, EM_POSFROMCHAR, (WPARAM)&corner, (LPARAM)place);
        return corner;
    }
    LRESULT at = SendMessageW(control, EM_POSFROMCHAR, place, 0);
    return {GET_X_LPARAM(at), GET_Y_LPARAM(at)};
}

// Returns the range of visible characters. Asking for the positions of others would make the control lay them out.
static std::pair<size_t, size_t> shownPart(HWND control, int lines) {
    LRESULT first = SendMessageW(control, EM_GETFIRSTVISIBLELINE, 0, 0);
    LRESULT end = SendMessageW(control, EM_LINEINDEX, first + lines, 0);
    // `end` is -1 if the text has fewer lines.
    return {SendMessageW(control, EM_LINEINDEX, first, 0), end < 0 ? GetWindowTextLengthW(control) : end};
}

void paintControlEmoji(HWND control, const std::function<COLORREF(int)>& backAt, bool rich) {
    HFONT font = (HFONT)SendMessageW(control, WM_GETFONT, 0, 0);
    int height = lineHeight(font), size = height - 2, caretWidth = std::max(1, height / 16);
    RECT client;
    GetClientRect(control, &client);
    auto [from, to] = shownPart(control, client.bottom / height + 2); // 2: lines that are cut at the edges
    std::wstring text = controlText(control);
    if (!hasEmoji(text.substr(from, to - from))) return;
    std::vector<qv::Sign> signs(text.size() + 1);
    if (!qv::readsPlainly(text)) signs = qv::signsOf(text, rich); // the rich control contains code
    HDC dc = GetDC(control);
    if (!dc) return;
    HGDIOBJ before = SelectObject(dc, font);
    DWORD selStart = 0, selEnd = 0;
    SendMessageW(control, EM_GETSEL, (WPARAM)&selStart, (LPARAM)&selEnd);
    bool showsSelection = GetFocus() == control || GetWindowLongPtrW(control, GWL_STYLE) & ES_NOHIDESEL;
    {
        Gdiplus::Graphics graphics(dc);
        for (size_t i = from, n = 0; i < to; i += std::max<size_t>(n, 1)) {
            n = emojiLen(text, i);
            if (!n) continue;
            auto [x, y] = cornerOf(control, i, rich);
            SIZE extent{};
            GetTextExtentPoint32W(dc, text.c_str() + i, (int)n, &extent);
            if (signs[i].level % 2) x -= extent.cx; // written from right to left: x is its right edge
            if (x + extent.cx <= 0 || x >= client.right || y + height <= 0 || y >= client.bottom) continue;
            bool selected = showsSelection && i >= selStart && i < selEnd;
            Gdiplus::SolidBrush cell(argb(255, selected ? SELECTED_TEXT : backAt(int(i))));
            // The caret may be in front of the emoji: its pixels are left out.
            graphics.FillRectangle(&cell, x + caretWidth, y, extent.cx - caretWidth, height);
            if (Gdiplus::Bitmap* picture = emojiBitmap(text.substr(i, n), size))
                graphics.DrawImage(picture, x + (extent.cx - size) / 2, y + (height - size) / 2);
        }
    }
    SelectObject(dc, before);
    ReleaseDC(control, dc);
}

// ---- boxes of popups ----

// Returns the invisible control behind a popup's text box. While the text is the same, it keeps caret and selection.
static HWND fieldFor(HWND popup, const std::wstring& text) {
    static HWND field = nullptr, served = nullptr;
    constexpr intptr_t ID = FIELD_ID - 1; // another window may have got the handle of a field that was destroyed
    const bool exists = IsWindow(field) && GetParent(field) == g_hwnd && GetWindowLongPtrW(field, GWLP_ID) == ID;
    if (!exists) field = CreateWindowExW(0, L"EDIT", L"", WS_CHILD, 0, 0, 0, 0, g_hwnd, HMENU(ID), {}, {});
    if (std::exchange(served, popup) == popup && controlText(field) == text) return field;
    SetWindowTextW(field, text.c_str());
    SendMessageW(field, EM_SETSEL, text.size(), LPARAM(text.size()));
    return field;
}

bool writeInBox(HWND popup, std::wstring& text, UINT msg, WPARAM key, int limit) {
    HWND field = fieldFor(popup, text);
    SendMessageW(field, EM_SETLIMITTEXT, limit, 0);
    SendMessageW(field, msg, key, 0);
    return std::exchange(text, controlText(field)) != text;
}

void drawInBox(HWND popup, const std::wstring& text, RECT r, bool hasCaret) {
    DWORD from = DWORD(text.size()), to = from;
    if (hasCaret) SendMessageW(fieldFor(popup, text), EM_GETSEL, WPARAM(&from), LPARAM(&to));
    const bool leftward = !qv::readsPlainly(text) && qv::signsOf(text)[0].leftward; // it ends at the left
    auto placeOf = [&](size_t letter) {
        const int width = letter ? textSize(F[FONT_SMALL], text.substr(0, letter)) : 0;
        return leftward ? textSize(F[FONT_SMALL], text) - width : width;
    };
    Clip inside(r);
    const auto [left, right] = std::minmax({placeOf(from), placeOf(to)});
    r.left -= std::max<int>(0, placeOf(to) + px(8) - (r.right - r.left)); // the caret stays in view
    fillRect({r.left + left, r.top + px(9), r.left + right, r.bottom - px(9)}, soft(C.nav, C.accent, 0.5f));
    const int gap = leftward ? px(3) : 0; // otherwise the caret would cover the last letter
    if (!text.empty())
        txt(text, {r.left + gap, r.top, r.right, r.bottom}, F[FONT_SMALL], C.text, DT_VCENTER | DT_SINGLELINE);
    if (hasCaret) searchCaret(r, placeOf(to));
}

// ---- the menu of a field ----

std::vector<MenuItem> editRows(HWND field, bool secret) {
    DWORD from = 0, to = 0;
    SendMessageW(field, EM_GETSEL, WPARAM(&from), LPARAM(&to));
    const bool composer = field == g_f[FIELD_COMPOSER].hwnd, canCopy = from != to && !secret;
    auto send = [field](UINT msg) { return [=] { SendMessageW(field, msg, 0, 0); }; };
    std::vector<MenuItem> rows;
    if (SendMessageW(field, EM_CANUNDO, 0, 0)) rows.push_back(MI(L"Undo", Ic::Reply, send(EM_UNDO)));
    if (canCopy) rows.push_back(MI(L"Cut", Ic::Pencil, send(WM_CUT)));
    if (canCopy) rows.push_back(MI(L"Copy", Ic::Copy, send(WM_COPY)));
    if (composer || IsClipboardFormatAvailable(CF_UNICODETEXT)) // the composer also takes a picture
        rows.push_back(MI(L"Paste", Ic::Paperclip, send(WM_PASTE)));
    if (canCopy && composer)
        rows.push_back(MI(L"Delete", Ic::Trash2, [field] { SendMessageW(field, EM_REPLACESEL, TRUE, LPARAM(L"")); }));
    if (GetWindowTextLengthW(field))
        rows.push_back(MI(L"Select all", Ic::Check, [field] {
            SendMessageW(field, EM_SETSEL, 0, -1);
            SetFocus(field);
        }));
    return rows;
}
