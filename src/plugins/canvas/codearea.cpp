// Paints the border and the line numbers of the code box, sets its colours, and shows or hides its control.
#include "plugins/canvas/codebox.h"
#include "plugins/canvas/codetext.h"
#include "plugins/canvas/colouring.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/codeview.h"
#include "plugins/plugins.h"
#include "ui/ui.h"
#include "ui/witness.h"

namespace {

constexpr int GUTTER_W = 46;

bool g_plCodeWant = false; // the control is to be visible after this frame
RECT g_plCodeRc;

// All that the colours depend on.
struct Coloured {
    std::wstring text;
    int errorLine = 0;
    COLORREF ink = 0, back = 0, accent = 0;
    bool operator==(const Coloured&) const = default;
} g_coloured;

// During an incoming call the frame is darkened. The control lies above the frame, so its own colour is darkened here.
COLORREF boxBack() { return mix(C.nav, g_fieldCover.shade, g_fieldCover.alpha / 255.0f); }

struct ShownLine {
    int number; // from 1
    int start, top;
};

std::vector<ShownLine> shownLines(POINT scroll) {
    const int height = lineHeight(F[FONT_MONO]), count = int(plCodeSend(EM_GETLINECOUNT));
    std::vector<ShownLine> lines;
    for (int i = scroll.y / height; i < count && i * height - scroll.y < g_plCodeRc.bottom - g_plCodeRc.top; i++)
        lines.push_back({i + 1, int(plCodeSend(EM_LINEINDEX, i)), g_plCodeRc.top + i * height - scroll.y});
    return lines;
}

int problemLine() {
    if (!g_ped.codeErr.empty()) return g_ped.codeErrLine;
    return g_ped.checked && !g_ped.checkErr.empty() ? g_ped.checkErrLine : 0;
}

void paintNumbers(RECT gutter, const std::vector<ShownLine>& lines, int caretLine) {
    fillRect({gutter.right, gutter.top, gutter.right + 1, gutter.bottom}, C.alt);
    Clip clip(gutter);
    const int height = lineHeight(F[FONT_MONO]);
    for (const ShownLine& line : lines) {
        const RECT row{gutter.left + px(4), line.top, gutter.right - px(2), line.top + height};
        COLORREF colour = line.number == caretLine ? C.textDim : mix(C.textMuted, C.nav, 0.35f);
        if (line.number == problemLine()) fillR(row, 4 * g_dpi, soft(C.nav, colour = RED, 0.3f));
        txt(std::to_wstring(line.number), {gutter.left, row.top, gutter.right - px(8), row.bottom}, F[FONT_MONO],
            colour, TEXT_RIGHT);
    }
}

// Paints the text in place of the control, which is hidden because it would cover a dialog.
void paintText(const std::vector<ShownLine>& lines, POINT scroll) {
    Clip clip(g_plCodeRc);
    const PlCodeText code;
    for (const ShownLine& line : lines)
        plDrawCodeLine(code.part(line.start, code.lineEnd(line.start)), g_plCodeRc.left + 1 - scroll.x, line.top);
}

void showBox() {
    RECT now;
    GetWindowRect(g_plCodeWnd, &now);
    const RECT &r = g_plCodeRc, wanted = toScreen(r);
    const bool appears = !IsWindowVisible(g_plCodeWnd);
    if (appears || !EqualRect(&now, &wanted)) {
        SetWindowPos(g_plCodeWnd, HWND_TOP, r.left, r.top, r.right - r.left, r.bottom - r.top,
                     SWP_SHOWWINDOW | SWP_NOACTIVATE);
        g_animating |= !EqualRect(&now, &wanted); // its text may have scrolled: the line numbers are painted again
    }
    if (appears && GetFocus() == g_hwnd) plCodeFocus(); // after the guide, a dialog or a call the user can go on typing
}

void hideBox() {
    if (GetFocus() == g_plCodeWnd) SetFocus(g_hwnd);
    if (IsWindowVisible(g_plCodeWnd)) ShowWindow(g_plCodeWnd, SW_HIDE);
}

} // namespace

void plColorize(bool full) {
    editSetColours(g_plCodeWnd, C.text, boxBack());
    Coloured now{plCodeGet(), g_ped.codeErrLine, C.text, C.nav, C.accentHover};
    if (!full && now == g_coloured) return;
    g_coloured = std::move(now);
    editSetRuns(g_plCodeWnd, plCodeRuns(g_coloured.text, g_coloured.errorLine));
}

COLORREF plCodeBackAt(int place) {
    const bool onErrorLine = plCodeSend(EM_EXLINEFROMCHAR, 0, place) + 1 == g_coloured.errorLine;
    return onErrorLine ? plErrorLineColour() : boxBack();
}

void plPaintCodeArea(RECT area) {
    plCodeEnsure();
    const bool focused = g_plCodeWnd && GetFocus() == g_plCodeWnd;
    fillR(area, 10 * g_dpi, C.nav);
    strokeR(area, 10 * g_dpi, focused ? C.accent : C.alt);
    if (!g_plCodeWnd) return;
    hit(area, plCodeFocus)->text = true;

    const int widest = textSize(F[FONT_MONO], std::to_wstring(plCodeSend(EM_GETLINECOUNT)));
    const RECT gutter{area.left, area.top + px(6), area.left + std::max(px(GUTTER_W), widest + px(16)),
                      area.bottom - px(6)};
    g_plCodeRc = {gutter.right + px(6), gutter.top, area.right - px(4), gutter.bottom};
    RECT common;
    const bool covered = g_fieldsHidden || IntersectRect(&common, &area, &g_fieldCover.panel); // by a dialog or a call
    g_plCodeWant = !covered;

    POINT scroll;
    plCodeSend(EM_GETSCROLLPOS, 0, (LPARAM)&scroll);
    const std::vector<ShownLine> lines = shownLines(scroll);
    paintNumbers(gutter, lines, focused ? plCodeCaret().line : 0);
    if (covered) return paintText(lines, scroll);
    plColorize(false);
    tellControl(g_plCodeWnd, g_plCodeRc);
}

void plCodeApply() {
    if (!g_plCodeWnd) return;
    if (std::exchange(g_plCodeWant, false)) showBox();
    else hideBox();
}
