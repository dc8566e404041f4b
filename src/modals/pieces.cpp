#include "app/modal.h"
#include "modals/dialogs.h"
#include "net/session.h"
#include "ui/ui.h"

void dialogTitle(DialogColumn& col, const std::wstring& title) {
    int w = col.w - (g_mo.kind == Mo::VerifyServer ? 0 : px(44));
    int h = std::min(measureTextH(title, F[10], w), px(60));
    txt(title, {col.x, col.y, col.x + w, col.y + h + px(2)}, F[10], C.text, DT_WORDBREAK | DT_END_ELLIPSIS);
    if (g_mo.kind != Mo::VerifyServer && !(g_mo.kind == Mo::Terms && g_mo.variant == 2)) {
        int x = col.x + col.w - px(32);
        iconButton({x, col.y - px(2), x + px(32), col.y + px(30)}, Ic::X, tryCloseModal, false, 0, L"Close (Esc)", 16);
    }
    col.y += h + px(12);
}

void dialogText(DialogColumn& col, const std::wstring& text) {
    int h = measureTextH(text, F[0], col.w);
    txt(text, {col.x, col.y, col.x + col.w, col.y + h + px(2)}, F[0], C.textDim, DT_WORDBREAK);
    col.y += h + px(16);
}

void dialogField(DialogColumn& col, const wchar_t* label, int slot, std::function<void()> onEnter, int height) {
    if (label && *label) {
        txt(label, {col.x, col.y, col.x + col.w, col.y + px(18)}, F[4], C.textDim);
        col.y += px(24);
    }
    field(slot, {col.x, col.y, col.x + col.w, col.y + px(float(height))}, std::move(onEnter));
    col.y += px(float(height)) + px(16);
}

void dialogError(DialogColumn& col) {
    if (g_mo.msg.empty()) return;
    int h = measureTextH(g_mo.msg, F[3], col.w);
    txt(g_mo.msg, {col.x, col.y, col.x + col.w, col.y + h + px(2)}, F[3], RED, DT_WORDBREAK);
    col.y += h + px(14);
}

void dialogChoices(DialogColumn& col, const std::vector<std::wstring>& labels, int chosen,
                   std::function<void(int)> choose) {
    int x = col.x, h = px(36);
    for (int i = 0; i < int(labels.size()); i++) {
        int w = std::min(textSize(F[4], labels[size_t(i)]) + px(28), col.w);
        if (x > col.x && x + w > col.x + col.w) {
            x = col.x;
            col.y += h + px(8);
        }
        RECT r{x, col.y, x + w, col.y + h};
        bool on = i == chosen;
        fillR(r, 10 * g_dpi, on ? soft(C.panel, C.accent, 0.22f) : mix(C.nav, C.raised, hovT(r)));
        strokeR(r, 10 * g_dpi, on ? C.accent : C.border);
        txt(labels[size_t(i)], r, F[4], on ? C.text : C.textDim, TEXT_CENTRE | DT_END_ELLIPSIS);
        hit(r, [choose, i] {
            choose(i);
            repaint();
        });
        x += w + px(8);
    }
    col.y += h + px(16);
}

void dialogButtons(DialogColumn& col, const DialogButton& main, const DialogButton& other) {
    int right = col.x + col.w, h = px(42);
    col.y += px(4);
    auto place = [&](const DialogButton& b) {
        if (b.label.empty()) return;
        int w = std::max(px(104), textSize(F[4], b.label) + px(40));
        button({right - w, col.y, right, col.y + h}, b.label, b.kind, b.action, Ic::None, b.enabled);
        right -= w + px(10);
    };
    place(main);
    place(other);
    col.y += h;
}

bool dialogMaySend() { return g_net.state == NET_UP && !g_mo.loading; }

void dialogSend(const Pkt& p) {
    g_mo.msg.clear();
    g_mo.loading = true;
    g_net.send(p);
    repaint();
}
