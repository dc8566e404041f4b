#include "modals/pieces.h"

#include "base/text.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "store/order.h"
#include "store/records.h"
#include "ui/focus.h"
#include "ui/ink.h"
#include "ui/ui.h"

void dialogTitle(DialogColumn& col, const std::wstring& title) {
    int w = col.w - (g_mo.kind == Mo::VerifyServer ? 0 : px(44)); // leaves room for the close button
    int line = lineHeight(F[FONT_TITLE]), h = std::min(measureTextH(title, F[FONT_TITLE], w), 2 * line);
    // Half a line more than needed, because a last line that just fits would be cut off.
    txt(title, {col.x, col.y, col.x + w, col.y + h + line / 2}, F[FONT_TITLE], C.text, DT_WORDBREAK | DT_END_ELLIPSIS);
    if (!g_mo.mustAnswer()) {
        int x = col.x + col.w - px(32);
        iconButton({x, col.y - px(2), x + px(32), col.y + px(30)}, Ic::X, tryCloseModal, false, 0, L"Close (Esc)", 16);
    }
    col.y += h + px(16);
}

void dialogText(DialogColumn& col, const std::wstring& text) {
    int h = measureTextH(text, F[FONT_BODY], col.w), most = std::max(px(120), g_H - px(320)), shown = std::min(h, most);
    RECT r{col.x, col.y, col.x + col.w, col.y + shown + px(2)};
    col.y += shown + px(16);
    if (shown == h) return txt(text, r, F[FONT_BODY], C.textDim, DT_WORDBREAK);
    // A long text is scrolled, so that the buttons below it stay in the window.
    scrollArea({r.left, r.top, r.right + px(20), r.bottom}, SCROLL_DIALOG, h - shown);
    Clip clip(r);
    int top = r.top - int(g_scroll[SCROLL_DIALOG]);
    txt(text, {r.left, top, r.right, top + h + px(2)}, F[FONT_BODY], C.textDim, DT_WORDBREAK);
}

void dialogField(DialogColumn& col, const wchar_t* label, int slot, std::function<void()> onEnter, int height) {
    if (label && *label) {
        txt(label, {col.x, col.y, col.x + col.w, col.y + px(18)}, F[FONT_LABEL], C.textDim);
        col.y += px(24);
    }
    field(slot, {col.x, col.y, col.x + col.w, col.y + px(float(height))}, std::move(onEnter));
    col.y += px(float(height)) + px(16);
}

void dialogError(DialogColumn& col, const std::wstring& text) {
    if (text.empty()) return;
    int h = measureTextH(text, F[FONT_SMALL], col.w);
    txt(text, {col.x, col.y, col.x + col.w, col.y + h + px(2)}, F[FONT_SMALL], ink(RED), DT_WORDBREAK);
    col.y += h + px(14);
}

void dialogRefuse(const wchar_t* problem) {
    g_mo.msg = problem;
    if (GetFocus() == g_hwnd && !g_tab.empty()) g_focusField = g_tab.back(); // the click on the button took the focus
    repaint();
}

void dialogChoices(DialogColumn& col, const std::vector<std::wstring>& labels, int chosen,
                   std::function<void(int)> choose) {
    int x = col.x, h = px(36);
    for (int i = 0; i < int(labels.size()); i++) {
        int w = std::min(textSize(F[FONT_LABEL], labels[size_t(i)]) + px(28), col.w);
        if (x > col.x && x + w > col.x + col.w) {
            x = col.x;
            col.y += h + px(8);
        }
        RECT r{x, col.y, x + w, col.y + h};
        bool on = i == chosen;
        fillR(r, 10 * g_dpi, on ? soft(C.panel, C.accent, 0.22f) : mix(C.nav, C.raised, hovT(r)));
        strokeR(r, 10 * g_dpi, on ? C.accent : C.border);
        txt(labels[size_t(i)], r, F[FONT_LABEL], on ? C.text : C.textDim, TEXT_CENTRE | DT_END_ELLIPSIS);
        hit(r, about(labels[size_t(i)], [choose, i] {
                choose(i);
                g_mo.touched = true;
                if (!g_tab.empty()) refocus(g_tab[0]);
            }));
        x += w + px(8);
    }
    col.y += h + px(16);
}

void dialogButtons(DialogColumn& col, const DialogButton& main, const DialogButton& other) {
    const int LEAST_W = 104, GAP = 10;
    int right = col.x + col.w, h = px(42);
    col.y += px(4);
    auto place = [&](const DialogButton& b, int most) {
        if (b.label.empty()) return;
        int w = std::min(std::max(px(LEAST_W), textSize(F[FONT_LABEL], b.label) + px(40)), most);
        button({right - w, col.y, right, col.y + h}, b.label, b.kind, b.action, Ic::None, b.enabled);
        right -= w + px(GAP);
    };
    place(main, col.w - (other.label.empty() ? 0 : px(LEAST_W + GAP))); // a label with a name in it may be long
    place(other, right - col.x);
    col.y += h;
}

bool dialogMaySend() { return g_net.answers() && !g_mo.loading && !outcomeUnknown(); }

void dialogSend(const Pkt& p) {
    forgetOutcome();
    g_mo.msg.clear();
    g_net.send(p);
    g_mo.loading = true;
    repaint();
}

void suggestText(const std::wstring& text) {
    fset(FIELD_DIALOG, text);
    SendMessageW(g_f[FIELD_DIALOG].hwnd, EM_SETSEL, 0, -1);
}

void categoryPicker(RECT r, long long gid, long long& category) {
    std::wstring label = category ? W(channelOf(category).name) : L"No category";
    long long* field = &category;
    auto choose = [field, dialog = g_mo.id](long long id) {
        if (g_mo.id == dialog) *field = id;
        if (g_mo.kind == Mo::CreateChannel) g_focusField = FIELD_DIALOG; // the list had the keyboard
    };
    selectBox(r, label, [gid, choose, current = category](const RECT& r) {
        std::vector<DdItem> items{{.label = L"No category", .action = [choose] { choose(0); }}};
        int selected = 0;
        for (long long cid : orderedChannels(gid)) {
            if (channelOf(cid).kind != CH_CATEGORY) continue;
            if (cid == current) selected = int(items.size());
            items.push_back({.label = W(channelOf(cid).name), .action = [choose, cid] { choose(cid); }});
        }
        openDropdown(std::move(items), r, r.right - r.left, false, selected);
    });
}

void closeRound(RECT area) {
    int left = area.right - px(68), top = area.top + px(24);
    RECT r{left, top, left + px(40), top + px(40)};
    float h = hovT(r);
    fillR(r, 20 * g_dpi, mix(C.panel, C.raised, h));
    strokeR(r, 20 * g_dpi, mix(C.border, C.textMuted, h));
    icon(Ic::X, left + 12 * g_dpi, top + 12 * g_dpi, 16 * g_dpi, mix(C.textDim, C.text, h));
    hit(r, tryCloseModal);
    tip(r, L"Close (Esc)");
}
