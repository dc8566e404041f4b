/*
 * Creates fonts, measures texts and draws them into small bitmaps, then compares the sizes with
 * pango's own layout and the pixels with the expected places. The helpers below reduce each
 * measurement to a plain number or a rectangle at the origin, and check on the way that the
 * different ways to ask for a height agree. Fonts are selected into a device context, and another
 * is selected before they are deleted. Measured and drawn texts are cached beyond a single call,
 * so several tests repeat a request after changing the colour, the font or the clip.
 */
#include "platform/internal.h"
#include "drawing.h"
#include "ui/ink.h"

namespace {

HFONT font(int height, int weight = 400, const wchar_t* face = L"Segoe UI") {
    return CreateFontW(height, weight, face);
}
// A font's handle is a pointer to its qv::Font. The tests read the fields from what qv::measured
// returns, not from the handle itself.
qv::Font* of(HFONT f) { return qv::measured(static_cast<qv::Font*>(f)); }

int width(HFONT f, const std::wstring& text) {
    HDC dc = qv_screenDC();
    HGDIOBJ before = SelectObject(dc, f);
    SIZE s;
    GetTextExtentPoint32W(dc, text.c_str(), int(text.size()), &s);
    // Puts the earlier font back, so that the caller may delete its own as soon as this returns.
    SelectObject(dc, before);
    EXPECT_EQ(s.cy, of(f)->height);
    return s.cx;
}

// The rectangle starts at (5, 7), not at the origin, so code that mixes up a width with a right
// edge gives a wrong result. For a width of 100 it goes in as 5 to 105, and the offsets are taken
// off again at the end.
RECT measured(const std::wstring& text, int w, UINT format) {
    RECT r{5, 7, 5 + w, 8};
    int height = DrawTextW(nullptr, text.c_str(), -1, &r, format | DT_CALCRECT);
    EXPECT_EQ(height, r.bottom - 7);
    return {0, 0, r.right - 5, r.bottom - 7};
}

} // namespace

TEST(Fonts, HaveTheRequestedSizeAndWeight) {
    struct {
        // A negative height is the size of the letters themselves, so -15 gives 15. A positive one
        // includes the line's extra space, so 20 gives 16; 0 gives 12. The weight is kept as
        // asked, except that 0 becomes 400, and is limited to 100 to 1000 only for pango.
        int height, weight, size, kept, drawn;
    } cases[] = {{-15, 400, 15, 400, 400}, {20, 0, 16, 400, 400}, {0, 50, 12, 50, 100}, {1, 1200, 1, 1200, 1000}};
    for (const auto& c : cases) {
        HFONT f = font(c.height, c.weight);
        EXPECT_EQ(of(f)->pixelSize, c.size);
        EXPECT_EQ(of(f)->weight, c.kept);
        EXPECT_EQ(pango_font_description_get_weight(of(f)->desc), c.drawn);
        DeleteObject(f);
    }
}

// The fonts that the client asks for are replaced by those that Debian has.
TEST(Fonts, MissingFamiliesAreReplaced) {
    struct {
        const wchar_t *asked, *drawn;
    } cases[] = {{L"Segoe UI", L"Inter"}, {L"Segoe UI Variable Display", L"Inter"}, {L"Consolas", L"DejaVu Sans Mono"}};
    const std::wstring text = L"Which family draws this? 0123456789";
    for (const auto& c : cases) {
        // The third font proves that the text tells families apart. Without it, the test would
        // also pass if every name led to the same fallback.
        HFONT asked = font(-40, 400, c.asked), drawn = font(-40, 400, c.drawn), other = font(-40, 400, L"DejaVu Serif");
        EXPECT_EQ(width(asked, text), width(drawn, text));
        EXPECT_NE(width(asked, text), width(other, text));
        for (HFONT f : {asked, drawn, other}) DeleteObject(f);
    }
    // Every weight of the interface has a font file of its own, wider than the lighter one.
    for (int weight = 400, before = 0; weight <= 800; weight += 100) {
        // Five weights from 400 to 800, each of which must be strictly wider than the one before.
        // Two weights drawn from the same file would have equal widths and fail.
        HFONT f = font(-40, weight);
        EXPECT_GT(width(f, L"millimetre"), before);
        before = width(f, L"millimetre");
        DeleteObject(f);
    }
    EXPECT_FALSE(qv::hasFont(L"No Such Face"));
    // Names are compared without regard to capitals, as on Windows.
    EXPECT_TRUE(qv::hasFont(L"inter"));
}

// Some fonts have arrows for "->" and a multiplication sign for the x between digits.
TEST(Fonts, ShowTheSignsThatWereTyped) {
    HFONT f = font(-15);
    const auto glyphs = [&](const std::string& text) {
        PangoLayout* l = qv::layoutFor(nullptr, of(f));
        pango_layout_set_text(l, text.c_str(), -1);
        // Looks at the first run of the first line only, which is enough for short texts in one
        // script and one font.
        const auto* run = static_cast<PangoGlyphItem*>(pango_layout_get_line_readonly(l, 0)->runs->data);
        std::vector<PangoGlyph> all;
        for (int i = 0; i < run->glyphs->num_glyphs; i++) all.push_back(run->glyphs->glyphs[i].glyph);
        return all;
    };
    for (const std::string text : {"p->next", "0x1F", "1920x1080"}) {
        std::vector<PangoGlyph> alone;
        // A character laid out alone can't be joined with a neighbour. If the whole text has the
        // same glyphs in the same order, nothing was replaced; their distances don't matter here.
        for (char c : text) alone.push_back(glyphs({c}).at(0));
        EXPECT_EQ(glyphs(text), alone) << text;
    }
    DeleteObject(f);
}

TEST(DrawnText, IsMeasuredAsPangoLaysItOut) {
    HFONT f = font(-15);
    // The carriage return and the line feed each count as one space.
    EXPECT_EQ(width(f, L"a\r\nb"), width(f, L"a  b"));
    EXPECT_EQ(width(f, L""), 0);
    SIZE size;
    int fit = -1, edges[3];
    HDC dc = qv_screenDC();
    HGDIOBJ before = SelectObject(dc, f);
    // No character fits into a width of 0, yet the edges are filled in for the whole text, and the
    // last one equals its full width.
    GetTextExtentExPointW(dc, L"abc", 3, 0, &fit, edges, &size);
    EXPECT_EQ(fit, 0);
    EXPECT_EQ(edges[2], size.cx);
    EXPECT_LT(edges[0], edges[1]);
    // The limit is exactly the right edge of the second character, which still counts as fitting.
    // The outputs that aren't needed may be null.
    GetTextExtentExPointW(dc, L"abc", 3, edges[1], &fit, nullptr, nullptr);
    EXPECT_EQ(fit, 2);
    // Right to left, accents, emoji: the same positions as in pango for each character.
    std::wstring mixed = L"ab \u05E9\u05DC\u05D5\u05DD e\u0301x\U0001F600 AVA";
    int n = int(mixed.size());
    // Pango counts in bytes of UTF-8 and the caller in wide characters, so offsets translates from
    // one to the other.
    std::vector<int> all(size_t(n), 0), offsets = qv::byteOffsets(mixed.data(), mixed.size());
    GetTextExtentExPointW(dc, mixed.data(), n, 0, nullptr, all.data(), nullptr);
    PangoLayout* l = qv::layoutFor(nullptr, of(f));
    pango_layout_set_text(l, qv::utf8(mixed).c_str(), -1);
    // The edge of each character is where pango puts the next one. The last character has no next
    // one and is left out.
    for (int i = 0; i + 1 < n; i++) {
        PangoRectangle next;
        pango_layout_index_to_pos(l, offsets[size_t(i) + 1], &next);
        EXPECT_EQ(all[size_t(i)], next.x / PANGO_SCALE) << i;
    }
    // Emoji as UTF-16 pairs, although wchar_t has room for a whole character here. The result
    // counts array elements, so it is 5 and not 3.
    const std::wstring pairs = {L'a', wchar_t(0xD83D), wchar_t(0xDE00), wchar_t(0xD83D), wchar_t(0xDE00)};
    GetTextExtentExPointW(dc, pairs.data(), 5, 1000, &fit, nullptr, nullptr);
    EXPECT_EQ(fit, 5);
    SelectObject(dc, before);

    // More texts than the cache keeps, and a new font in the memory of a deleted one: sizes stay right.
    int wide = width(f, L"text 7");
    for (int i = 0; i < 20500; i++) width(f, std::to_wstring(i));
    EXPECT_EQ(width(f, L"text 7"), wide);
    DeleteObject(f);
    // Each of these fonts is larger than the deleted one of 15 pixels. A width remembered for the
    // old font at the same address would equal wide and fail the comparison.
    for (int size = 20; size < 40; size++) {
        HFONT other = font(-size);
        EXPECT_GT(width(other, L"text 7"), wide);
        DeleteObject(other);
    }
}

TEST(DrawnText, IsMeasuredWithPrefixesLineBreaksAndWrapping) {
    // With DT_NOPREFIX every ampersand is drawn, so this gives the width of exactly the text that
    // should appear.
    auto plain = [](const wchar_t* t) { return measured(t, 0, DT_SINGLELINE | DT_NOPREFIX).right; };
    struct {
        const wchar_t *text, *drawn;
    } prefixes[] = {{L"Save &As", L"Save As"}, {L"R&&D", L"R&D"}, {L"end&", L"end"}};
    for (const auto& p : prefixes) EXPECT_EQ(measured(p.text, 0, DT_SINGLELINE).right, plain(p.drawn));
    // Makes sure that an extra ampersand changes the width at all; otherwise the comparisons above
    // would prove nothing.
    EXPECT_NE(plain(L"R&&D"), plain(L"R&D"));

    int line = of(qv::defaultFont())->height;
    EXPECT_NEAR(measured(L"one\r\ntwo", 0, 0).bottom, 2 * line, 2);
    EXPECT_EQ(measured(L"one\r\ntwo", 0, DT_SINGLELINE).bottom, line);
    RECT wide{0, 0, 500, 500};
    EXPECT_NEAR(DrawTextW(nullptr, L"one\r\ntwo", -1, &wide, DT_END_ELLIPSIS), line, 1); // cut off, not wrapped
    // An empty text is still one line high.
    EXPECT_EQ(measured(L"", 0, 0).bottom, line);
    std::wstring longText = L"several words that need more than one line";
    EXPECT_LE(measured(longText, 100, DT_WORDBREAK).right, 100);
    EXPECT_GT(measured(longText, 100, DT_WORDBREAK).bottom, 2 * line);
    // Measuring without word breaks reports the full width, even beyond the rectangle: the
    // ellipsis shortens only what is drawn.
    EXPECT_GT(measured(longText, 100, DT_END_ELLIPSIS).right, 100);
    EXPECT_EQ(DrawTextW(nullptr, L"x", -1, nullptr, 0), 0);
}

TEST(DrawnText, HasTheRequestedPosition) {
    Canvas c(200, 60);
    std::wstring text = L"HxH";
    int w = measured(text, 0, DT_SINGLELINE).right;
    struct {
        UINT format;
        int left, top;
    } places[] = {{DT_SINGLELINE, 10, 5},
                  {DT_SINGLELINE | DT_RIGHT | DT_BOTTOM, 190 - w, 55 - 19}, // the default font is 19 high
                  {DT_SINGLELINE | DT_CENTER | DT_VCENTER, 100 - w / 2, 30 - 9},
                  {DT_WORDBREAK | DT_RIGHT, 190 - w, 5}};
    // The expected places above are worked out for this height, so with another one the rest would
    // be meaningless.
    ASSERT_EQ(of(qv::defaultFont())->height, 19);
    for (const auto& p : places) {
        c.clear(RGB(255, 255, 255));
        RECT r{10, 5, 190, 55};
        DrawTextW(c.dc, text.c_str(), -1, &r, p.format);
        RECT ink = c.ink(0xFFFFFFFF);
        EXPECT_NEAR(ink.left, p.left + 1, 1) << p.format;
        EXPECT_NEAR(ink.top, p.top + 4, 1) << p.format; // an H begins four pixels below the line's top
    }
    // Too long: an ellipsis within the rectangle, in one line and in several.
    std::wstring tooLong(300, L'W');
    for (UINT format : {UINT(DT_SINGLELINE), UINT(DT_WORDBREAK)}) {
        c.clear(RGB(255, 255, 255));
        RECT r{10, 5, 100, 45};
        // DT_NOCLIP matters: with clipping, letters beyond the rectangle would be cut off unseen,
        // and the test couldn't tell that from a proper ellipsis.
        DrawTextW(c.dc, tooLong.c_str(), -1, &r, format | DT_END_ELLIPSIS | DT_NOCLIP);
        EXPECT_LE(c.ink(0xFFFFFFFF).right, 100);
        EXPECT_LE(c.ink(0xFFFFFFFF).bottom, 45);
        // The line must also use the space it has, not stop after a few letters.
        EXPECT_GT(c.ink(0xFFFFFFFF).right, 70);
    }
    // A text that was measured to fit is not cut, whatever the font's size.
    for (int size = 10; size < 20; size++) {
        HFONT f = font(-size);
        SelectObject(c.dc, f);
        auto draw = [&](UINT more) {
            RECT r{10, 0, 130, 0};
            DrawTextW(c.dc, L"words on two lines or three", -1, &r, DT_WORDBREAK | DT_CALCRECT);
            c.clear(RGB(255, 255, 255));
            // Measuring may have narrowed the rectangle to the longest line. Drawing gets the
            // original width back, with the height exactly as measured.
            r.right = 130;
            DrawTextW(c.dc, L"words on two lines or three", -1, &r, DT_WORDBREAK | more);
            return c.copy();
        };
        EXPECT_EQ(draw(DT_END_ELLIPSIS), draw(0)) << size;
        SelectObject(c.dc, qv::defaultFont());
        DeleteObject(f);
    }
    // No character of a name may start a second line.
    c.clear(RGB(255, 255, 255));
    // These two characters separate lines and paragraphs in Unicode, and pango would start a new
    // line at them.
    TextOutW(c.dc, 10, 5, L"H\u2028H\u2029H", 5);
    EXPECT_LE(c.ink(0xFFFFFFFF).bottom, 5 + 19);
    // An opaque background is as large as the text.
    c.clear(RGB(255, 255, 255));
    SetBkMode(c.dc, OPAQUE);
    SetBkColor(c.dc, RGB(0, 0, 255));
    TextOutW(c.dc, 20, 10, L"Hy", 2);
    RECT ink = c.ink(0xFFFFFFFF);
    // The background begins at the given position itself, without the small gap before the H, and
    // ends at 10 + 19 = 29.
    EXPECT_EQ(ink.left, 20);
    EXPECT_EQ(ink.bottom, 29);
}

// A cached text looks as when it was drawn first: again, elsewhere, in another colour, and cut by a clip.
TEST(DrawnText, CachedTextsLookTheSame) {
    Canvas c(300, 40);
    HFONT f = font(-17, 600);
    SelectObject(c.dc, f);
    auto draw = [&](int x) {
        std::fill(c.pixels, c.pixels + 300 * 40, 0xFFFFFFFF);
        RECT r{x, 5, x + 200, 35};
        DrawTextW(c.dc, L"Gr\u00FC\u00DFe \U0001F600 minimum", -1, &r, DT_SINGLELINE | DT_VCENTER);
        return c.copy();
    };
    auto first = draw(20);
    SetTextColor(c.dc, RGB(200, 0, 0));
    // The red text at another place also comes between the two equal drawings, so a cache that
    // kept its colour or position would show in the next check.
    EXPECT_NE(draw(60), first);
    SetTextColor(c.dc, 0);
    EXPECT_EQ(draw(20), first);
    // Drops what is cached for the font, so the text is drawn from the beginning and must give the
    // same pixels as the cached one.
    qv_forgetFont(of(f));
    EXPECT_EQ(draw(20), first);
    // Only columns 0 to 79 may change now. Inside, the cached text must be the same to the pixel;
    // outside, the white must stay.
    IntersectClipRect(c.dc, 0, 0, 80, 40);
    auto cut = draw(20);
    for (int y = 0; y < 40; y++)
        for (int x = 0; x < 300; x++)
            ASSERT_EQ(cut[size_t(y * 300 + x)], x < 80 ? first[size_t(y * 300 + x)] : 0xFFFFFFFF);
    SelectObject(c.dc, qv::defaultFont());
    DeleteObject(f);
}

TEST(DrawnText, MayBeLongerThanAnySurface) {
    Canvas c(300, 100);
    std::wstring lines;
    // About 3000 times 19 pixels, or 57000, which is more than the 32767 that a cairo image
    // surface can have.
    for (int i = 0; i < 3000; i++) lines += L"line " + std::to_wstring(i) + L"\n";
    // Once from the top and once from the middle: at 20000 the first visible line is about number
    // 1050. Both times the text must reach the canvas's lower edge.
    for (int scrolled : {0, 20000}) {
        c.clear(RGB(255, 255, 255));
        RECT r{0, -scrolled, 300, 60000};
        EXPECT_GT(DrawTextW(c.dc, lines.c_str(), -1, &r, DT_WORDBREAK | DT_NOPREFIX), 50000);
        EXPECT_GT(c.ink(0xFFFFFFFF).bottom, 90);
    }
}

TEST(DrawnText, MayBeDrawnByManyThreads) {
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; t++)
        threads.emplace_back([t] {
            // Each thread has its own canvas and fonts, so what they share is behind the calls.
            // The few sizes, weights and texts repeat between threads, which makes them ask for
            // the same things at the same time.
            Canvas c(200, 30);
            for (int i = 0; i < 20; i++) {
                HFONT f = font(-12 - i % 4, 400 + t % 3 * 100);
                SelectObject(c.dc, f);
                std::wstring text = L"thread " + std::to_wstring(i % 5);
                SIZE s;
                GetTextExtentPoint32W(c.dc, text.c_str(), int(text.size()), &s);
                TextOutW(c.dc, 0, 0, text.c_str(), int(text.size()));
                // One pixel more than the measured width is allowed for the soft edge of the last
                // letter.
                EXPECT_LE(c.ink().right, s.cx + 1);
                // Back to transparent, which ink() takes as background, so that the next round
                // finds only its own text.
                std::fill(c.pixels, c.pixels + 200 * 30, 0);
                SelectObject(c.dc, qv::defaultFont());
                DeleteObject(f);
            }
        });
    for (std::thread& t : threads) t.join();
}
