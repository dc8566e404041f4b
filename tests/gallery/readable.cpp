/*
 * Records the texts and icons drawn during a frame, together with the colour behind them, and
 * lists those with too little contrast. A Reader hooks itself into the drawing code for as long as
 * it lives; a hook samples the pixels at once, while the surface being drawn on is still at hand.
 * There is one global pointer to the active Reader, so two must not overlap.
 */
#include "gallery/readable.h"

#include <cairo.h>

#include <map>
#include <set>

#include "base/text.h"
#include "ui/ink.h"
#include "ui/ui.h"

static Reader* g_reader = nullptr;

// Finds the colour of most pixels in a rectangle. Returns false if it shows a picture or is invisible.
static bool groundOf(const RECT& r, COLORREF& ground) {
    const QvDC& dc = *g_dc;
    // Cairo may hold back drawing; without the flush the bytes read below could be out of date.
    cairo_surface_flush(dc.surface);
    const unsigned char* pixels = cairo_image_surface_get_data(dc.surface);
    const int stride = cairo_image_surface_get_stride(dc.surface);
    const int w = cairo_image_surface_get_width(dc.surface), h = cairo_image_surface_get_height(dc.surface);
    constexpr int ACROSS = 9, DOWN = 5;
    std::map<COLORREF, int> counts;
    for (int i = 0; i < ACROSS * DOWN; i++) {
        // Samples the centres of a 9 by 5 grid. In a box 90 wide they lie at 5, 15 and so on up to
        // 85, so the edges are left out.
        const int x = r.left + (r.right - r.left) * (2 * (i % ACROSS) + 1) / (2 * ACROSS);
        const int y = r.top + (r.bottom - r.top) * (2 * (i / ACROSS) + 1) / (2 * DOWN);
        const int px = x + dc.originX, py = y + dc.originY;
        // The clip is asked in drawing coordinates, the bounds in those of the surface, hence the
        // two pairs.
        if (px < 0 || py < 0 || px >= w || py >= h || !cairo_in_clip(dc.cr, x, y)) continue;
        const unsigned char* p = pixels + py * stride + 4 * px;
        counts[RGB(p[2], p[1], p[0])]++;
    }
    auto most = std::ranges::max_element(counts, {}, &std::pair<const COLORREF, int>::second);
    // At least 22 of the 45 samples must agree. Skipped points count against it, so a text that is
    // mostly clipped is left out too.
    if (most == counts.end() || most->second < ACROSS * DOWN / 2) return false;
    ground = most->first;
    return true;
}

static void note(const std::wstring& text, const RECT& r, COLORREF colour, bool large) {
    COLORREF ground;
    if (groundOf(r, ground)) g_reader->all.push_back({text, r, colour, ground, large});
}

Reader::Reader() {
    g_reader = this;
    g_textTap = [](const std::wstring& text, const RECT& r) {
        // Font sizes are in real pixels, so the limits grow with the scale: 24 becomes 36 at 1.5.
        const int size = g_dc->font->pixelSize;
        const bool large = size >= 24 * g_dpi || (size >= 18.6f * g_dpi && g_dc->font->weight >= 700);
        if (!text.empty() && text.find_first_not_of(L' ') != text.npos) note(text, r, g_dc->textColor, large);
    };
    g_signTap = [](const RECT& r, COLORREF colour) { note(L"", r, colour, true); };
}

Reader::~Reader() {
    g_textTap = nullptr;
    g_signTap = nullptr;
    g_reader = nullptr;
}

const Written* Reader::find(const std::wstring& text) const {
    const Written* found = nullptr;
    // Goes on after a match, so the last one wins. The pointer leads into the vector and is valid
    // only until another entry is added.
    for (const Written& each : all)
        if (each.text == text) found = &each;
    return found;
}

// True for prescribed colours: labels on filled buttons, counts and avatars; hints, and placeholders of empty boxes.
static bool isGiven(const Written& each) {
    const int r = GetRValue(each.ground), g = GetGValue(each.ground), b = GetBValue(each.ground);
    constexpr int STRONG = 64; // a tint is weaker
    // For example, a ground of (61, 139, 255) has a spread of 194 and counts as filled; (40, 44,
    // 52) has 12 and does not.
    const bool filled = std::max({r, g, b}) - std::min({r, g, b}) > STRONG;
    return filled || each.colour == C.textMuted || each.colour == mix(each.ground, C.text, 0.5f);
}

std::string tooWeak(const std::vector<Written>& page) {
    // The set drops repeated lines and sorts the rest, so the report does not depend on the
    // drawing order.
    std::set<std::string> lines;
    for (const Written& each : page) {
        const float has = contrast(each.colour, each.ground);
        // A contrast of 3.5 passes for a heading but not for body text. The comparison uses the
        // exact value, so 4.46 is reported although it is printed as 4.5.
        if (has >= (each.large ? 3 : 4.5f) || isGiven(each)) continue;
        char line[300];
        snprintf(line, sizeof line, "%.1f:1 #%06x on #%06x: %s\n", has, toRgb(each.colour), toRgb(each.ground),
                 each.text.empty() ? "a sign" : U(each.text).substr(0, 60).c_str());
        lines.insert(line);
    }
    std::string all;
    for (const std::string& line : lines) all += line;
    return all;
}
