// The colours of an edit control's text. When a paragraph is laid out, its runs become pango attributes.
#include "platform/edit_internal.h"

void editSetColours(HWND w, COLORREF text, COLORREF back) {
    if (!qv_alive(w) || !w->edit) return;
    Edit& e = *w->edit;
    if (e.textColour == text && e.customBg && e.bgColour == back) return;
    e.textColour = text;
    e.bgColour = back;
    e.customBg = true;
    InvalidateRect(w, nullptr, FALSE);
}

void editSetRuns(HWND w, std::vector<EditRun> runs) {
    if (!qv_alive(w) || !w->edit || runs == w->edit->runs) return;
    w->edit->runs = std::move(runs);
    w->edit->runsNumber++;
    InvalidateRect(w, nullptr, FALSE);
}

std::vector<EditRun> editRuns(HWND w) { return qv_alive(w) && w->edit ? w->edit->runs : std::vector<EditRun>(); }

// What is typed inside a run belongs to it; what is typed at either end does not.
void editMoveRuns(Edit& e, int at, int removed, int added) {
    for (EditRun& run : e.runs) {
        if (run.start >= at) run.start = std::max(run.start - removed, at) + added;
        if (run.end > at) run.end = run.end > at + removed ? run.end - removed + added : at;
    }
    std::erase_if(e.runs, [](const EditRun& run) { return run.start >= run.end; });
    e.runsNumber++;
}

std::vector<EditRun> editRunsOf(const Edit& e, const EditParagraph& p) {
    const int withBreak = int(p.text.size()) + 1;
    std::vector<EditRun> own;
    for (const EditRun& run : e.runs) {
        const int start = std::max(run.start - p.start, 0), end = std::min(run.end - p.start, withBreak);
        if (start < end) own.push_back({start, end, run.colour, run.bold, run.back});
    }
    return own;
}

void editApplyRuns(const EditParagraph& p) {
    PangoAttrList* list = pango_attr_list_new();
    for (const EditRun& run : p.runs) {
        const auto add = [&](PangoAttribute* attribute) {
            attribute->start_index = guint(p.bytes[size_t(run.start)]);
            attribute->end_index = guint(p.bytes[std::min(size_t(run.end), p.text.size())]);
            pango_attr_list_change(list, attribute);
        };
        const auto addColour = [&](auto make, COLORREF c) { // 257: from 8 bits to 16
            add(make(guint16(GetRValue(c) * 257), guint16(GetGValue(c) * 257), guint16(GetBValue(c) * 257)));
        };
        if (run.colour) addColour(pango_attr_foreground_new, *run.colour);
        if (run.back) addColour(pango_attr_background_new, *run.back);
        if (run.bold) add(pango_attr_weight_new(PANGO_WEIGHT_BOLD));
    }
    // Without this, an indentation takes the font of the next word, which may have narrower blanks.
    const size_t indentation = std::min(p.text.find_first_not_of(L" \t"), p.text.size());
    if (indentation && size_t(p.bytes.back()) > p.text.size()) { // not only ASCII
        PangoAttribute* ownFont = pango_attr_fallback_new(FALSE);
        ownFont->end_index = guint(p.bytes[indentation]);
        pango_attr_list_change(list, ownFont);
    }
    pango_layout_set_attributes(p.layout.get(), list);
    pango_attr_list_unref(list);
}

// --- Painting ---------------------------------------------------------------------------------------------------

namespace {
struct Stretch { // of a line, in pixels from its left end
    int left, right;
    std::optional<COLORREF> colour;
};
} // namespace

// Divides the paragraph's line by its text colours or its back colours, as `type` says.
static std::vector<Stretch> stretchesOf(const EditParagraph& p, PangoAttrType type) {
    std::vector<Stretch> out;
    int x = 0;
    for (GSList* l = pango_layout_get_line_readonly(p.layout.get(), 0)->runs; l; l = l->next) {
        const auto* run = static_cast<PangoGlyphItem*>(l->data);
        Stretch s = {PANGO_PIXELS(x), 0, {}};
        x += pango_glyph_string_get_width(run->glyphs);
        s.right = PANGO_PIXELS(x);
        for (GSList* a = run->item->analysis.extra_attrs; a; a = a->next) {
            if (static_cast<PangoAttribute*>(a->data)->klass->type != type) continue;
            const PangoColor& c = static_cast<PangoAttrColor*>(a->data)->color;
            s.colour = RGB(c.red >> 8, c.green >> 8, c.blue >> 8);
        }
        if (!out.empty() && out.back().colour == s.colour) out.back().right = s.right;
        else out.push_back(s);
    }
    return out;
}

void editPaintBacks(cairo_t* cr, const EditParagraph& p, int x, const RECT& line) {
    if (std::ranges::none_of(p.runs, [](const EditRun& run) { return run.back.has_value(); })) return;
    std::vector<Stretch> backs = stretchesOf(p, PANGO_ATTR_BACKGROUND);
    const int end = backs.empty() ? 0 : backs.back().right;
    for (const EditRun& run : p.runs) // one that covers the line break fills the line
        if (run.end > int(p.text.size())) backs.push_back({end, std::max(end, line.right - x), run.back});
    for (const Stretch& s : backs) {
        if (!s.colour) continue;
        qv_source(cr, *s.colour);
        cairo_rectangle(cr, x + s.left, line.top, s.right - s.left, line.bottom - line.top);
        cairo_fill(cr);
    }
}

// Draws the line's letters into one picture, and shows that strip by strip in the strips' colours. The outer strips are
// wider, because letters may reach beyond their place.
void editPaintRuns(cairo_t* cr, const EditParagraph& p, int x, int y, COLORREF plain, const qv::Font* font) {
    double l, t, r, b;
    cairo_clip_extents(cr, &l, &t, &r, &b);
    const RECT limit = {int(l) - x, int(t) - y, int(r) - x, int(b) - y};
    QvTextPicture picture;
    picture.make(p.layout.get(), false, &limit, font);
    const RECT& ink = picture.r;
    const std::vector<Stretch> stretches = stretchesOf(p, PANGO_ATTR_FOREGROUND);
    for (const Stretch& s : stretches) {
        const int left = &s == &stretches.front() ? ink.left : std::max(s.left, ink.left);
        const int right = &s == &stretches.back() ? ink.right : std::min(s.right, ink.right);
        if (left >= right) continue;
        cairo_save(cr);
        cairo_rectangle(cr, x + left, y + ink.top, right - left, ink.bottom - ink.top);
        cairo_clip(cr);
        picture.draw(cr, x, y, s.colour.value_or(plain));
        cairo_restore(cr);
    }
}
