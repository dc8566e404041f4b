/*
 * Collects each text as it is drawn and, after a frame, writes the state of all windows to one
 * file. startWitness() sets the file name and hooks into the drawing of text; while the name is
 * empty, the rest does nothing. Lines gather in g_lines during painting, and tellFrame() stores
 * them for the painted window, so the others keep their last texts without being repainted.
 */
#include "ui/witness.h"

#include <cstdio>
#include <cstdlib>

#include "base/text.h"
#include "platform/newfile.h"
#include "ui/anim.h"
#include "ui/control.h"
#include "ui/fields.h"
#include "ui/overlay.h"
#include "ui/press.h"
#include "ui/text.h"
#include "ui/window.h"

static std::string g_file;
static std::map<const UiCtx*, std::string> g_lastFrames; // the texts of each window
static std::string g_lines;                              // of the frame that is being painted

static std::string line(const char* kind, const RECT& r, std::wstring text, POINT origin = {}) {
    // A line break in a text would otherwise begin a false line in the file.
    for (wchar_t& c : text)
        if (c < L' ') c = L' ';
    char place[100];
    snprintf(place, sizeof place, "%s %d %d %d %d ", kind, int(r.left + origin.x), int(r.top + origin.y),
             int(r.right + origin.x), int(r.bottom + origin.y));
    return place + U(text) + "\n";
}

void startWitness() {
    const char* file = getenv("QUOR_TEXTS");
    if (!file || !*file) return;
    g_file = file;
    g_textTap = [](const std::wstring& text, const RECT& r) { g_lines += line("text", r, text, cornerOf(*g_ctx)); };
}

void tellControl(HWND control, const RECT& r) {
    if (!g_file.empty()) g_lines += line(GetFocus() == control ? "focus" : "field", r, controlText(control));
}

// In all windows, because a change in one of them may refuse presses in the others.
static std::string deafControls() {
    std::string all;
    auto look = [&all](const UiCtx& ctx) {
        for (const Hit& h : ctx.hits)
            if (!IsRectEmpty(&h.rect) && (h.click || h.second) && missesPress(ctx, h))
                all += line("deaf", h.rect, L"", cornerOf(ctx));
    };
    look(g_mainCtx);
    for (const Overlay* o : g_overlays) look(o->ctx);
    return all;
}

void tellSoon() {
    if (!g_file.empty()) startAnim();
}

void tellFrame() {
    if (g_file.empty()) return;
    static unsigned frames = 0;
    const std::string deaf = deafControls();
    if (!deaf.empty()) { // paints until they accept presses
        if (g_ctx == &g_mainCtx) g_animating = true;
        else startAnim();
    }
    if (g_ctx == &g_mainCtx && g_animating) g_lines.insert(0, "moving " + std::to_string(++frames) + "\n");
    // Leaves g_lines empty for the next frame, whichever window that belongs to.
    g_lastFrames[g_ctx] = std::exchange(g_lines, {});
    std::string all = g_lastFrames[&g_mainCtx];
    for (const EditSlot& f : g_f) {
        if (!f.placed) continue;
        std::wstring text = ftext(int(&f - g_f));
        // One dot per UTF-16 unit: the length stays visible, the password doesn't.
        if (f.password && !f.revealed) text.assign(text.size(), L'\x25CF');
        all += line(GetFocus() == f.hwnd ? "focus" : "field", f.editRect, text);
    }
    for (const Overlay* o : g_overlays) all += g_lastFrames[&o->ctx];
    all += deaf;
    // Forgets closed popups. The keys are addresses, so a later popup at the same address could
    // otherwise inherit old texts.
    std::erase_if(g_lastFrames, [](const auto& window) {
        return window.first != &g_mainCtx &&
               std::none_of(g_overlays.begin(), g_overlays.end(), [&](Overlay* o) { return &o->ctx == window.first; });
    });

    // The file is replaced as a whole: readers never see half a frame.
    qv::NewFile file(W(g_file));
    if (file.write(all)) file.takePlace();
}
