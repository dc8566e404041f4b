// Measures and draws text. Most texts were in the frame before: each thread keeps their sizes, layouts and pixels.
#include "platform/internal.h"
#include "platform/kept.h"

#include <cmath>

// --- Laying out -------------------------------------------------------------------------------------------------

std::wstring qv_cleanText(const wchar_t* text, size_t count, bool singleLine) {
    std::wstring s(text, count);
    for (wchar_t& c : s) {
        if (singleLine && (c == 0x2028 || c == 0x2029)) c = L' '; // these break lines, too
        if (uint32_t(c) >= 0x20 || c == L'\t') continue;
        if (singleLine || (c != L'\r' && c != L'\n')) c = L' ';
        else if (c == L'\r') c = 0x200B; // has no width, but is still a character
    }
    return s;
}

namespace {
struct SharedLayout {
    PangoLayout* layout = pango_layout_new(qv_fontContext());
    const void* holds = nullptr; // the kept text that was laid out last: drawing it needs no new layout
    ~SharedLayout() { g_object_unref(layout); }
};
} // namespace

// No hyphens, because an address that is broken over two lines must not get one.
PangoAttrList* qv_noHyphens() {
    static PangoAttrList* const list = [] {
        PangoAttrList* l = pango_attr_list_new();
        pango_attr_list_insert(l, pango_attr_insert_hyphens_new(FALSE));
        return l;
    }();
    return list;
}

PangoLayout* qv::layoutFor(cairo_t*, Font* f) {
    SharedLayout& shared = qv_perThread<SharedLayout>();
    shared.holds = nullptr;
    PangoLayout* l = shared.layout;
    pango_layout_set_font_description(l, (f ? f : defaultFont())->desc);
    pango_layout_set_width(l, -1);
    pango_layout_set_height(l, -1);
    pango_layout_set_wrap(l, PANGO_WRAP_WORD_CHAR);
    pango_layout_set_ellipsize(l, PANGO_ELLIPSIZE_NONE);
    pango_layout_set_alignment(l, PANGO_ALIGN_LEFT);
    pango_layout_set_single_paragraph_mode(l, FALSE);
    pango_layout_set_attributes(l, qv_noHyphens());
    pango_layout_set_tabs(l, nullptr);
    return l;
}

namespace {

qv::Font* fontOf(HDC dc) { return qv::measured(dc && dc->font ? dc->font : qv::defaultFont()); }

void setText(PangoLayout* l, const std::wstring& text) {
    std::string bytes = qv::utf8(text);
    pango_layout_set_text(l, bytes.data(), int(bytes.size()));
}

// --- Sizes ------------------------------------------------------------------------------------------------------

// A text with its font and layout. The key for looking it up is a view, so that nothing is copied.
struct TextView {
    uint32_t font;  // qv::Font::number: another font may get the same address
    int width = -1; // maximum width of a line; -1: any
    int lines = 0;  // the last line, which ends with an ellipsis if there is more; 0: all lines
    UINT format = DT_SINGLELINE | DT_NOPREFIX; // perhaps also DT_WORDBREAK, DT_CENTER, DT_RIGHT
    std::wstring_view text;
    bool operator==(const TextView&) const = default;
};
struct TextKey { // has a copy of the text, to which its view refers
    explicit TextKey(const TextView& v) : view(v), text(v.text) { view.text = text; }
    TextKey(const TextKey& k) : TextKey(k.view) {}
    operator const TextView&() const { return view; }
    TextView view;
    std::wstring text;
};
struct TextHash {
    using is_transparent = void;
    size_t operator()(const TextView& v) const {
        return std::hash<std::wstring_view>()(v.text) ^ size_t(v.font) * 31 ^ size_t(v.width) << 20 ^
               size_t(v.format) << 40;
    }
};
struct TextEqual {
    using is_transparent = void;
    bool operator()(const TextView& a, const TextView& b) const { return a == b; }
};
template <typename T>
using TextMap = std::unordered_map<TextKey, T, TextHash, TextEqual>;

struct KeptSize {
    SIZE size;
    size_t bytes = 0;
};
struct Sizes : QvKept<TextMap<KeptSize>> {
    Sizes() : QvKept(10000, SIZE_MAX) {}
};

SIZE measure(qv::Font* font, const wchar_t* text, int count) {
    if (count <= 0) return {0, font->height};
    Sizes& all = qv_perThread<Sizes>();
    TextView key{.font = font->number, .text = {text, size_t(count)}};
    if (const KeptSize* known = all.find(key)) return known->size;
    PangoLayout* l = qv::layoutFor(nullptr, font);
    setText(l, qv_cleanText(text, size_t(count), true));
    PangoRectangle logical;
    pango_layout_get_extents(l, nullptr, &logical);
    return all.add(key).size = {int(std::ceil(logical.width / double(PANGO_SCALE))), font->height};
}

// --- Laid-out texts ---------------------------------------------------------------------------------------------

struct LaidText {
    int width = 0, height = 0; // in pixels
    int exactWidth = 0;        // in pango units
    int lines = 1;
    size_t bytes = 0;
    bool drawn = false; // it has been drawn, so `picture` or `layout` exists
    QvTextPicture picture;
    PangoLayout* layout = nullptr; // kept instead of a picture if that would be large
    ~LaidText() {
        if (layout) g_object_unref(layout);
    }
};

struct LaidTexts : QvKept<TextMap<LaidText>> {
    LaidTexts() : QvKept(3000, 12 << 20) {}
};
constexpr size_t kMaxPicture = 1 << 19;

std::wstring withoutPrefixes(std::wstring_view text) { // "&File" becomes "File", and "&&" becomes "&"
    std::wstring s;
    for (size_t i = 0; i < text.size(); i++) {
        if (text[i] == L'&' && ++i == text.size()) break;
        s += text[i];
    }
    return s;
}

PangoLayout* layOut(qv::Font* font, const TextView& t) {
    PangoLayout* l = qv::layoutFor(nullptr, font);
    std::wstring text = t.format & DT_NOPREFIX ? std::wstring(t.text) : withoutPrefixes(t.text);
    setText(l, qv_cleanText(text.data(), text.size(), t.format & DT_SINGLELINE));
    if (t.width > 0) pango_layout_set_width(l, t.width * PANGO_SCALE);
    if (t.lines) {
        pango_layout_set_ellipsize(l, PANGO_ELLIPSIZE_END);
        if (t.format & DT_WORDBREAK) pango_layout_set_height(l, t.lines * font->height * PANGO_SCALE);
        else pango_layout_set_single_paragraph_mode(l, TRUE);
    }
    pango_layout_set_alignment(l, t.format & DT_CENTER  ? PANGO_ALIGN_CENTER
                                  : t.format & DT_RIGHT ? PANGO_ALIGN_RIGHT
                                                        : PANGO_ALIGN_LEFT);
    return l;
}

LaidText& laidText(qv::Font* font, const TextView& t) {
    LaidTexts& all = qv_perThread<LaidTexts>();
    if (LaidText* known = all.find(t)) return *known;
    PangoLayout* l = layOut(font, t);
    LaidText& laid = all.add(t);
    PangoRectangle logical;
    pango_layout_get_extents(l, nullptr, &logical);
    laid.exactWidth = logical.width;
    pango_extents_to_pixels(nullptr, &logical);
    laid.width = logical.width;
    laid.height = logical.height;
    laid.lines = pango_layout_get_line_count(l);
    qv_perThread<SharedLayout>().holds = &laid;
    return laid;
}

// Returns the picture of a text that has been measured; null if it would be large: then the layout is kept.
const QvTextPicture* pictureOf(qv::Font* font, const TextView& t, LaidText& laid) {
    if (laid.drawn) return laid.layout ? nullptr : &laid.picture;
    laid.drawn = true;
    const SharedLayout& last = qv_perThread<SharedLayout>();
    PangoLayout* l = last.holds == &laid ? last.layout : layOut(font, t);
    if (size_t(laid.width) * size_t(laid.height) > kMaxPicture) {
        laid.layout = pango_layout_copy(l);
        return nullptr;
    }
    // A single line is where its font puts it, even if some characters come from other fonts.
    laid.picture.make(l, font->underline, nullptr, t.format & DT_SINGLELINE ? font : nullptr);
    const RECT& r = laid.picture.r;
    size_t pixels = size_t(r.right - r.left) * size_t(r.bottom - r.top);
    // In bytes: the mask takes one for each pixel, the colours four.
    qv_perThread<LaidTexts>().grew(laid, pixels * (laid.picture.colours ? 5 : 1));
    return &laid.picture;
}

void drawLaid(HDC dc, qv::Font* font, const TextView& t, LaidText& laid, int x, int y, const RECT* clip) {
    const QvTextPicture* picture = qv_wholePixels(dc->cr) ? pictureOf(font, t, laid) : nullptr;
    if (picture && clip) { // mostly the text is inside, and clipping costs as much as drawing
        const RECT& r = picture->r;
        if (x + r.left >= clip->left && y + r.top >= clip->top && x + r.right <= clip->right &&
            y + r.bottom <= clip->bottom)
            clip = nullptr;
    }
    if (clip) {
        cairo_save(dc->cr);
        cairo_rectangle(dc->cr, clip->left, clip->top, clip->right - clip->left, clip->bottom - clip->top);
        cairo_clip(dc->cr);
    }
    if (picture) picture->draw(dc->cr, x, y, dc->textColor);
    else qv_showLayout(dc->cr, laid.layout ? laid.layout : layOut(font, t), x, y, dc->textColor, font->underline);
    if (clip) cairo_restore(dc->cr);
}

void fillBackground(HDC dc, RECT r, const RECT* clip) {
    if (dc->bkMode != OPAQUE || (clip && !IntersectRect(&r, &r, clip))) return;
    qv_source(dc->cr, dc->bkColor);
    cairo_rectangle(dc->cr, r.left, r.top, r.right - r.left, r.bottom - r.top);
    cairo_fill(dc->cr);
}

} // namespace

void qv_forgetFont(qv::Font* font) {
    auto ofFont = [&](const auto& entry) { return entry.first.view.font == font->number; };
    qv_perThread<LaidTexts>().eraseIf(ofFont);
    qv_perThread<Sizes>().eraseIf(ofFont);
}

// --- The calls --------------------------------------------------------------------------------------------------

BOOL GetTextExtentPoint32W(HDC dc, const wchar_t* text, int count, SIZE* out) {
    *out = measure(fontOf(dc), text, count);
    return TRUE;
}

namespace {

struct CharEdge { // in pango units. x: where the character begins. A negative width: it goes to the left
    int x = 0, width = 0;
};

// One for each byte of the text. Asking pango for each character of a long message would take a fifth of a second.
std::vector<CharEdge> charEdges(PangoLayout* l) {
    const char* text = pango_layout_get_text(l);
    std::vector<CharEdge> edges(strlen(text) + 1);
    std::vector<int> widths;
    for (GSList* line = pango_layout_get_lines_readonly(l); line; line = line->next) {
        int x = 0;
        for (GSList* r = static_cast<PangoLayoutLine*>(line->data)->runs; r; r = r->next) {
            auto* run = static_cast<PangoGlyphItem*>(r->data);
            const PangoItem* item = run->item;
            const char* p = text + item->offset;
            widths.resize(size_t(item->num_chars));
            pango_glyph_string_get_logical_widths(run->glyphs, p, item->length, item->analysis.level, widths.data());
            int runWidth = pango_glyph_string_get_width(run->glyphs);
            bool leftwards = item->analysis.level % 2;
            int at = leftwards ? x + runWidth : x;
            for (int w : widths) {
                if (leftwards) w = -w;
                edges[size_t(p - text)] = {at, w};
                at += w;
                p = g_utf8_next_char(p);
            }
            x += runWidth;
        }
    }
    // Each part of a letter with marks begins where the whole does, and so does each byte of a character.
    int count;
    const PangoLogAttr* attrs = pango_layout_get_log_attrs_readonly(l, &count);
    CharEdge last;
    for (const char* p = text; *p; attrs++) {
        CharEdge& edge = edges[size_t(p - text)];
        if (p > text && !attrs->is_cursor_position) edge = {last.x, last.width + edge.width};
        last = edge;
        for (const char* next = g_utf8_next_char(p); p < next; p++) edges[size_t(p - text)] = last;
    }
    edges.back() = {last.x + last.width, 0};
    return edges;
}

} // namespace

BOOL GetTextExtentExPointW(HDC dc, const wchar_t* text, int count, int maxExtent, int* fit, int* dx, SIZE* out) {
    qv::Font* font = fontOf(dc);
    if (fit) *fit = 0;
    if (out) *out = measure(font, text, count);
    if (count <= 0 || (!fit && !dx)) return TRUE;
    PangoLayout* l = qv::layoutFor(nullptr, font);
    setText(l, qv_cleanText(text, size_t(count), true));
    std::vector<CharEdge> edges = charEdges(l);
    std::vector<int> offsets = qv::byteOffsets(text, size_t(count));
    // Two halves of a surrogate pair count as two characters, but together have fewer bytes: hence the limit.
    auto edge = [&](int i) { return edges[std::min(size_t(offsets[size_t(i)]), edges.size() - 1)]; };
    for (int i = 0; i < count; i++) { // an extent reaches to the start of the next character
        int extent = i + 1 < count ? edge(i + 1).x / PANGO_SCALE
                                   : int(std::ceil((edge(i).x + edge(i).width) / double(PANGO_SCALE)));
        if (dx) dx[i] = extent;
        if (fit && extent <= maxExtent) *fit = i + 1;
    }
    return TRUE;
}

BOOL TextOutW(HDC dc, int x, int y, const wchar_t* text, int count) {
    if (!dc || count <= 0) return TRUE;
    qv::Font* font = fontOf(dc);
    if (dc->bkMode == OPAQUE) {
        SIZE size = measure(font, text, count);
        fillBackground(dc, {x, y, x + size.cx, y + size.cy}, nullptr);
    }
    TextView t{.font = font->number, .text = {text, size_t(count)}};
    drawLaid(dc, font, t, laidText(font, t), x, y, nullptr);
    return TRUE;
}

int DrawTextW(HDC dc, const wchar_t* text, int count, RECT* r, UINT format) {
    if (!r) return 0;
    if (count < 0) count = int(wcslen(text));
    qv::Font* font = fontOf(dc);
    int w = std::min(r->right - r->left, 1 << 20), h = r->bottom - r->top; // more would overflow pango's units
    bool single = format & DT_SINGLELINE, measureOnly = format & DT_CALCRECT;
    bool wrap = (format & DT_WORDBREAK) && !single;
    bool cut = !measureOnly && (format & (DT_END_ELLIPSIS | DT_WORD_ELLIPSIS)) && w > 0;

    // First without an ellipsis: mostly the text fits, and then the layout is the same for measuring and drawing.
    TextView t{.font = font->number, .format = format & (DT_SINGLELINE | DT_NOPREFIX), .text = {text, size_t(count)}};
    // Pango aligns the lines of a text that wraps; a single line is placed below.
    if (wrap) t.format |= DT_WORDBREAK | (format & (format & DT_CENTER ? DT_CENTER : DT_RIGHT));
    if (wrap && w > 0) t.width = w;
    LaidText* laid = &laidText(font, t);
    // Pango's lines are a little closer than the font's height: a text that was measured to fit is not cut.
    int lines = wrap ? std::max(1, int((long long)(h)*laid->lines / std::max(laid->height, 1))) : 1;
    if (cut && (laid->lines > lines || (!wrap && laid->exactWidth > w * PANGO_SCALE))) {
        t.width = w;
        t.lines = lines;
        laid = &laidText(font, t);
    }

    int textW = laid->width;
    int textH = single ? font->height : count ? laid->height : std::max(laid->height, font->height);
    if (measureOnly) {
        r->right = r->left + (wrap && w > 0 ? std::min(textW, w) : textW);
        r->bottom = r->top + textH;
        return textH;
    }
    if (!dc) return textH;

    double x = r->left, y = r->top;
    if (!wrap && (format & DT_CENTER)) x += (w - textW) * 0.5;
    else if (!wrap && (format & DT_RIGHT)) x = r->right - textW;
    if (single && (format & DT_VCENTER)) y += (h - textH) * 0.5;
    else if (single && (format & DT_BOTTOM)) y = r->bottom - textH;
    int left = int(std::lround(x)), top = int(std::lround(y));

    const RECT* clip = format & DT_NOCLIP ? nullptr : r;
    fillBackground(dc, {left, top, left + textW, top + textH}, clip);
    drawLaid(dc, font, t, *laid, left, top, clip);
    return textH;
}
