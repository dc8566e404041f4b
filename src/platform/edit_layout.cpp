// Where the edit control's characters are: layout, geometry, scrolling, painting.
// All lines are as high as the font, so that an emoji or a letter from another font doesn't move the others. The text
// has a margin of one pixel on the left and on the right.
#include <span>

#include "platform/edit_internal.h"
#include "platform/reading.h"

qv::Font* editFont(QvWnd* w) { return qv::measured(w->font ? static_cast<qv::Font*>(w->font) : qv::defaultFont()); }

static int clientWidth(const QvWnd* w) { return w->rect.right - w->rect.left; }
static int clientHeight(const QvWnd* w) { return w->rect.bottom - w->rect.top; }

// --- Layout -----------------------------------------------------------------------------------------------------

static void shape(EditParagraph& p, const Edit& e, const qv::Font* font) {
    const std::wstring shown =
        e.password ? std::wstring(p.text.size(), e.passwordChar) : qv_cleanText(p.text.data(), p.text.size(), true);
    const std::string bytes = qv::utf8(shown);
    p.bytes = qv::byteOffsets(shown.data(), shown.size());
    p.layout.reset(pango_layout_new(qv_fontContext()));
    PangoLayout* l = p.layout.get();
    pango_layout_set_font_description(l, font->desc);
    pango_layout_set_single_paragraph_mode(l, e.code); // a paragraph of code is always one line
    if (e.code) {
        pango_layout_set_auto_dir(l, FALSE); // a line that begins with Hebrew keeps its indentation on the left
        editApplyRuns(p);
    } else if (e.multiLine) {
        pango_layout_set_width(l, e.wrapWidth * PANGO_SCALE);
        pango_layout_set_wrap(l, PANGO_WRAP_WORD_CHAR);
        pango_layout_set_attributes(l, qv_noHyphens());
    }
    pango_layout_set_text(l, bytes.data(), int(bytes.size()));

    pango_layout_get_pixel_size(l, &p.width, nullptr);
    p.lines.clear();
    PangoLayoutIter* it = pango_layout_get_iter(l);
    do {
        PangoRectangle extents;
        pango_layout_iter_get_line_extents(it, nullptr, &extents);
        const int byte = pango_layout_iter_get_line_readonly(it)->start_index;
        const auto start = std::lower_bound(p.bytes.begin(), p.bytes.end(), byte) - p.bytes.begin();
        p.lines.push_back({int(start), extents.x});
    } while (pango_layout_iter_next_line(it));
    pango_layout_iter_free(it);
}

static std::vector<EditParagraph> split(const std::wstring& text) {
    std::vector<EditParagraph> out;
    for (size_t from = 0;;) {
        size_t end = from;
        while (end < text.size() && text[end] != L'\r' && text[end] != L'\n') end++;
        EditParagraph& p = out.emplace_back();
        p.text = text.substr(from, end - from);
        p.start = int(from);
        if (end == text.size()) return out;
        from = end + (text.compare(end, 2, L"\r\n") == 0 ? 2 : 1);
    }
}

// The texts are the same, but the paragraph may have moved, so its `start` and `firstLine` are not copied.
static void reuse(EditParagraph& to, EditParagraph& from) {
    to.layout = std::move(from.layout);
    to.bytes = std::move(from.bytes);
    to.lines = std::move(from.lines);
    to.width = from.width;
    to.runs = std::move(from.runs);
    to.runsNumber = from.runsNumber;
}

// Returns the paragraphs. What the text, the font or the width has changed is laid out first.
static std::vector<EditParagraph>& laidOut(QvWnd* w) {
    Edit& e = *w->edit;
    const qv::Font* font = editFont(w);
    const int width = !e.multiLine || e.code ? 0 : clientWidth(w) < 4 ? 1 : clientWidth(w) - 2; // 0: no wrapping
    const bool sameShape = e.wrapWidth == width && e.fontNumber == font->number;
    if (sameShape && !e.dirty) return e.paragraphs;
    std::vector<EditParagraph> old = std::move(e.paragraphs);
    if (!sameShape) old.clear();
    e.wrapWidth = width;
    e.fontNumber = font->number;
    e.dirty = false;

    // The paragraphs before and after the changed part keep their layout.
    std::vector<EditParagraph>& now = e.paragraphs = split(e.text);
    const size_t common = std::min(old.size(), now.size());
    size_t head = 0, tail = 0;
    while (head < common && old[head].text == now[head].text) {
        reuse(now[head], old[head]);
        head++;
    }
    while (tail < common - head && old[old.size() - 1 - tail].text == now[now.size() - 1 - tail].text) {
        reuse(now[now.size() - 1 - tail], old[old.size() - 1 - tail]);
        tail++;
    }
    int line = 0;
    for (EditParagraph& p : now) {
        if (p.lines.empty() && e.code) p.lines.push_back({0, 0}); // shaped() does the rest
        else if (p.lines.empty()) shape(p, e, font);
        p.firstLine = line;
        line += int(p.lines.size());
    }
    return now;
}

// Returns the paragraph with its layout. That of code is only made here, when it is needed or its colours have changed:
// a long program shows few of its lines.
static EditParagraph& shaped(QvWnd* w, EditParagraph& p) {
    const Edit& e = *w->edit;
    if (!e.code || (p.layout && p.runsNumber == e.runsNumber)) return p;
    p.runsNumber = e.runsNumber;
    std::vector<EditRun> runs = editRunsOf(e, p);
    if (p.layout && runs == p.runs) return p;
    p.runs = std::move(runs);
    shape(p, e, editFont(w));
    return p;
}

// --- Geometry ---------------------------------------------------------------------------------------------------

// Returns the last element whose field is not above the value, or the first one if all are.
template <class List, class Field>
static auto& lastUpTo(List& list, Field field, int value) {
    auto it = std::upper_bound(list.begin(), list.end(), value, [=](int v, const auto& x) { return v < x.*field; });
    return it == list.begin() ? *it : *--it;
}

static EditParagraph& paragraphOf(QvWnd* w, int index) { return lastUpTo(laidOut(w), &EditParagraph::start, index); }

// Returns the place of an index in its paragraph; in the line break, that is the paragraph's end.
static int within(const EditParagraph& p, int index) { return std::clamp(index - p.start, 0, int(p.text.size())); }

static int lineEndOf(const EditParagraph& p, size_t line) {
    return line + 1 < p.lines.size() ? p.lines[line + 1].start : int(p.text.size());
}

int editLineCount(QvWnd* w) {
    const EditParagraph& last = laidOut(w).back();
    return last.firstLine + int(last.lines.size());
}

static int lineIn(const EditParagraph& p, int at) {
    return int(&lastUpTo(p.lines, &EditParagraph::Line::start, at) - p.lines.data());
}

int editLineOf(QvWnd* w, int index) {
    const EditParagraph& p = paragraphOf(w, index);
    return p.firstLine + lineIn(p, within(p, index));
}

EditLine editLine(QvWnd* w, int line) {
    const EditParagraph& p = lastUpTo(laidOut(w), &EditParagraph::firstLine, line);
    const size_t k = size_t(std::clamp(line - p.firstLine, 0, int(p.lines.size()) - 1));
    return {p.start + p.lines[k].start, p.start + lineEndOf(p, k), k + 1 < p.lines.size()};
}

EditPlace editPlaceOf(QvWnd* w, int index) {
    const EditParagraph& p = shaped(w, paragraphOf(w, index));
    const int at = within(p, index);
    PangoRectangle caret;
    pango_layout_get_cursor_pos(p.layout.get(), p.bytes[size_t(at)], &caret, nullptr);
    return {double(caret.x) / PANGO_SCALE, (p.firstLine + lineIn(p, at)) * editFont(w)->height};
}

int editIndexAt(QvWnd* w, double x, double y) {
    const int line = std::clamp(int(std::floor(y / editFont(w)->height)), 0, editLineCount(w) - 1);
    const EditParagraph& p = shaped(w, lastUpTo(laidOut(w), &EditParagraph::firstLine, line));
    const int k = line - p.firstLine;
    int byte = 0, trailing = 0;
    pango_layout_line_x_to_index(pango_layout_get_line_readonly(p.layout.get(), k),
                                 int(x * PANGO_SCALE) - p.lines[size_t(k)].x, &byte, &trailing);
    const auto at = std::lower_bound(p.bytes.begin(), p.bytes.end(), byte) - p.bytes.begin();
    return p.start + within(p, p.start + int(at) + trailing);
}

int editIndexAtPoint(QvWnd* w, int x, int y) {
    const POINT scroll = editScroll(w);
    return editIndexAt(w, x - 1 + scroll.x, y + scroll.y);
}

int editStep(QvWnd* w, int index, int by) {
    const EditParagraph& p = shaped(w, paragraphOf(w, index));
    const int last = int(p.text.size());
    int at = within(p, index) + by, count = 0;
    // Steps over the line break before the paragraph, or the one after it.
    if (at < 0) return p.start ? paragraphOf(w, p.start - 1).start + int(paragraphOf(w, p.start - 1).text.size()) : 0;
    if (at > last) return &p == &laidOut(w).back() ? w->edit->length() : (&p + 1)->start;
    const PangoLogAttr* attrs = pango_layout_get_log_attrs_readonly(p.layout.get(), &count);
    while (at > 0 && at < last && !attrs[at].is_cursor_position) at += by;
    return p.start + at;
}

int editStepSideways(QvWnd* w, int index, int by) {
    const EditParagraph& p = shaped(w, paragraphOf(w, index));
    int byte = 0, trailing = 0;
    pango_layout_move_cursor_visually(p.layout.get(), TRUE, p.bytes[size_t(within(p, index))], 0, by, &byte, &trailing);
    if (byte < 0) return editStep(w, p.start, -1); // out of the paragraph
    if (byte == G_MAXINT) return editStep(w, p.start + int(p.text.size()), 1);
    return p.start + int(std::lower_bound(p.bytes.begin(), p.bytes.end(), byte) - p.bytes.begin()) + trailing;
}

bool editReadLeftward(QvWnd* w, int index) {
    const EditParagraph& p = shaped(w, paragraphOf(w, index));
    PangoLayoutLine* line = pango_layout_get_line_readonly(p.layout.get(), lineIn(p, within(p, index)));
    return pango_layout_line_get_resolved_direction(line) == PANGO_DIRECTION_RTL;
}

EditWord editWordAt(QvWnd* w, int index) {
    const EditParagraph& p = shaped(w, paragraphOf(w, index));
    const int at = within(p, index);
    if (w->edit->password) return {at == 0, at == int(p.text.size())};
    int count = 0;
    return qv_wordAt(p.text, pango_layout_get_log_attrs_readonly(p.layout.get(), &count), at);
}

std::pair<int, int> editWordAround(QvWnd* w, int index) {
    const EditParagraph& p = paragraphOf(w, index);
    if (w->edit->password) return {0, w->edit->length()};
    const auto [from, to] = qv::wordAround(p.text, size_t(within(p, index)));
    return {p.start + int(from), p.start + int(to)};
}

int editBackspace(QvWnd* w, int index) {
    const EditParagraph& p = shaped(w, paragraphOf(w, index));
    const int at = within(p, index);
    int count = 0;
    const PangoLogAttr* attrs = pango_layout_get_log_attrs_readonly(p.layout.get(), &count);
    const bool tag = at && uint32_t(p.text[size_t(at) - 1]) >> 8 == 0xE00; // the flag of England ends with these
    return at && !tag && attrs[at].backspace_deletes_character ? index - 1 : editStep(w, index, -1);
}

// --- Scrolling --------------------------------------------------------------------------------------------------

// The room for the scroll bars beside the caret, after the longest line of code and below the last one.
static int codeMargin(QvWnd* w) { return w->edit->code ? editFont(w)->height : 0; }

POINT editScrollRange(QvWnd* w) {
    POINT most = {0, editLineCount(w) * editFont(w)->height + codeMargin(w) - clientHeight(w)};
    if (w->edit->code) {
        // Letters of code have one width, so the line with the most letters is the longest, laid out or not.
        std::vector<EditParagraph>& all = laidOut(w);
        shaped(w, *std::ranges::max_element(all, {}, [](const EditParagraph& p) { return p.text.size(); }));
        most.x = std::ranges::max_element(all, {}, &EditParagraph::width)->width + 2 * codeMargin(w) - clientWidth(w);
    }
    return {std::max(most.x, 0), std::max(most.y, 0)};
}

static void scrollToCaret(QvWnd* w) {
    Edit& e = *w->edit;
    const int width = clientWidth(w), height = clientHeight(w), lineHeight = editFont(w)->height;
    const EditPlace at = editPlaceOf(w, e.caret);
    LONG &x = e.scroll.x, &y = e.scroll.y;
    if (e.multiLine) {
        const int margin = codeMargin(w), bottom = at.y + lineHeight + margin;
        const POINT most = editScrollRange(w);
        y = std::clamp(std::min(std::max(y, bottom - height), at.y), 0, most.y);
        if (at.x < x) x = int(at.x) - width / 4; // shows some of the text before the caret, too
        else if (at.x - x > width - 2 * margin) x = int(at.x) - width + 2 * margin;
        x = std::clamp(x, 0, most.x);
        return;
    }
    PangoRectangle all;
    pango_layout_get_extents(e.paragraphs[0].layout.get(), nullptr, &all);
    if (at.x < x) x = std::max(0, int(at.x) - (width - 2) / 4);
    else if (at.x - x > width - 4) x = int(at.x) - width + 4; // 4: the margins, and a caret of two pixels
    if (all.width < (width - 2) * PANGO_SCALE) x = 0;         // all of it fits
    y = 0;
}

POINT& editScroll(QvWnd* w) {
    if (std::exchange(w->edit->revealCaret, false)) scrollToCaret(w);
    return w->edit->scroll;
}

// --- Painting ---------------------------------------------------------------------------------------------------

static void paintCue(QvWnd* w, HDC dc, COLORREF back) {
    const Edit& e = *w->edit;
    qv::Font* font = editFont(w);
    PangoLayout* l = qv::layoutFor(dc->cr, font);
    pango_layout_set_width(l, std::max(1, clientWidth(w) - 2) * PANGO_SCALE);
    if (!e.multiLine) pango_layout_set_ellipsize(l, PANGO_ELLIPSIZE_END);
    const std::string text = qv::utf8(e.cue);
    pango_layout_set_text(l, text.data(), int(text.size()));
    const auto half = [](int a, int b) { return (a + b) / 2; };
    const COLORREF c = dc->textColor,
                   soft = RGB(half(GetRValue(back), GetRValue(c)), half(GetGValue(back), GetGValue(c)),
                              half(GetBValue(back), GetBValue(c)));
    qv_showLayout(dc->cr, l, 1, 0, soft, font->underline, font);
}

// Returns where a part of the text is in the window, as far as it is in the lines from first to last.
static std::vector<RECT> areasOf(QvWnd* w, int start, int end, int first, int last) {
    const Edit& e = *w->edit;
    const int height = editFont(w)->height;
    std::vector<RECT> out;
    for (int n = std::max(first, editLineOf(w, start)); n <= std::min(last, editLineOf(w, end)); n++) {
        const EditParagraph& p = shaped(w, lastUpTo(laidOut(w), &EditParagraph::firstLine, n));
        const size_t k = size_t(n - p.firstLine);
        const int from = std::max(within(p, start), p.lines[k].start);
        const int to = std::min(within(p, end), lineEndOf(p, k));
        if (from >= to) continue;
        int *ranges = nullptr, count = 0; // several if directions of writing mix
        pango_layout_line_get_x_ranges(pango_layout_get_line_readonly(p.layout.get(), int(k)), p.bytes[size_t(from)],
                                       p.bytes[size_t(to)], &ranges, &count);
        const int top = n * height - e.scroll.y;
        for (int i = 0; i < count; i++)
            out.push_back({1 - e.scroll.x + PANGO_PIXELS(ranges[2 * i]), top,
                           1 - e.scroll.x + PANGO_PIXELS(ranges[2 * i + 1]), top + height});
        g_free(ranges);
    }
    return out;
}

// Draws the text that shows. With a selection it is drawn twice: outside of it as usual, and inside in white on blue.
static void paintText(QvWnd* w, HDC dc) {
    const Edit& e = *w->edit;
    const qv::Font* font = editFont(w);
    const int first = e.scroll.y / font->height, last = (e.scroll.y + clientHeight(w)) / font->height;
    const std::span shown(&lastUpTo(laidOut(w), &EditParagraph::firstLine, first),
                          &lastUpTo(laidOut(w), &EditParagraph::firstLine, last) + 1);
    const int x = 1 - e.scroll.x;
    const auto topOf = [&](const EditParagraph& p) { return p.firstLine * font->height - e.scroll.y; };
    for (EditParagraph& p : shown)
        editPaintBacks(dc->cr, shaped(w, p), x, {0, topOf(p), clientWidth(w), topOf(p) + font->height});
    const auto show = [&](COLORREF c, bool withRuns) {
        for (const EditParagraph& p : shown) {
            if (withRuns && !p.runs.empty()) editPaintRuns(dc->cr, p, x, topOf(p), c, font);
            else qv_showLayout(dc->cr, p.layout.get(), x, topOf(p), c, font->underline, font);
        }
    };
    std::vector<RECT> selected;
    if (e.anchor != e.caret && (e.focused || e.noHideSel)) selected = areasOf(w, e.selStart(), e.selEnd(), first, last);
    if (selected.empty()) return show(dc->textColor, true);

    const auto clipTo = [&](bool inside) {
        for (const RECT& r : selected) cairo_rectangle(dc->cr, r.left, r.top, r.right - r.left, r.bottom - r.top);
        if (!inside) cairo_rectangle(dc->cr, 0, 0, clientWidth(w), clientHeight(w));
        cairo_set_fill_rule(dc->cr, inside ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
        cairo_clip(dc->cr);
    };
    cairo_save(dc->cr);
    clipTo(false);
    show(dc->textColor, true);
    cairo_restore(dc->cr);
    cairo_save(dc->cr);
    clipTo(true);
    qv_source(dc->cr, SELECTED_TEXT);
    cairo_paint(dc->cr);
    show(RGB(255, 255, 255), false);
    cairo_restore(dc->cr);
}

// Draws a line below the input method's unfinished word, a thick one below what the next key will change.
static void paintWord(QvWnd* w, HDC dc) {
    const int size = int(w->edit->word.size()), start = w->edit->caret - size;
    const int thin = std::max(1, editFont(w)->height / 16);
    for (int i = 0; i < size; i++)
        for (RECT r : areasOf(w, start + i, start + i + 1, 0, INT_MAX)) {
            r.top = r.bottom - thin * qv_lineBelow(size_t(i));
            qv::Brush colour(dc->textColor);
            FillRect(dc, &r, &colour);
        }
}

void editPaint(QvWnd* w) {
    const POINT scroll = editScroll(w);
    laidOut(w);
    PAINTSTRUCT ps;
    HDC dc = BeginPaint(w, &ps);
    SetTextColor(dc, RGB(0, 0, 0));
    SetBkColor(dc, RGB(255, 255, 255));
    HBRUSH brush = nullptr; // the parent chooses the colours, and returns a brush for the background
    if (qv_alive(w->parent))
        brush =
            reinterpret_cast<HBRUSH>(SendMessageW(w->parent, w->edit->readOnly ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT,
                                                  reinterpret_cast<WPARAM>(dc), reinterpret_cast<LPARAM>(w)));
    const Edit& e = *w->edit;
    const qv::Font* font = editFont(w);
    if (e.textColour) SetTextColor(dc, *e.textColour);
    const COLORREF back = e.customBg ? e.bgColour : dc->bkColor;
    qv::Brush plain(back);
    FillRect(dc, &ps.rcPaint, e.customBg || !brush ? &plain : brush);

    if (!e.text.empty()) {
        paintText(w, dc);
        paintWord(w, dc);
    } else if (!e.cue.empty() && (!e.focused || e.cueWhenFocused)) {
        paintCue(w, dc, back);
    }

    if (e.focused) {
        const size_t after = e.word.size() - std::min(qv_caretInWord(), e.word.size()); // e.caret is behind the word
        const EditPlace at = editPlaceOf(w, std::max(e.caret - int(after), 0));
        const int x = int(std::floor(1 - scroll.x + at.x)), y = at.y - scroll.y;
        const RECT caret = {x, y, x + std::max(1, int(std::lround(font->height / 16.0))), y + font->height};
        qv::Brush colour(dc->textColor);
        if (e.caretOn && !e.readOnly) FillRect(dc, &caret, &colour);
        qv_tellCaret(w, caret);
    }
    editPaintBars(w, dc);
    EndPaint(w, &ps);
}
