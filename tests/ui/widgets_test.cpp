/*
 * Paints widgets with the real drawing code into a picture of 800 by 600 and operates them without
 * real mouse input. A frame collects the regions that take the mouse in g_ctx->hits and the drawn
 * strings through g_textTap; press then finds a region by point or by text and runs its action
 * directly. Nothing is repainted after a press, so a test has to call frame again before it can
 * see a widget's new state. Scroll positions, drafts and the crop dialog are globals that outlive
 * a test, so tests set the ones they rely on.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <numeric>

#include "app/shell.h"
#include "platform/pictures.h"
#include "store/prefs.h"
#include "ui/canvas.h"
#include "ui/drag.h"
#include "ui/ui.h"
#include "voice/media.h"

namespace {

// Frames painted into a picture, and a mouse that finds things by their text.
struct Widgets : testing::Test {
    Widgets() : canvas(800, 600) {
        applyTheme();
        makeFonts();
        g_W = 800;
        g_H = 600;
        g_textTap = [this](const std::wstring& text, const RECT& r) { texts.push_back({text, r}); };
    }
    ~Widgets() override {
        // The hook holds a pointer to this fixture, and the recorded regions hold callbacks that
        // refer to locals of the finished test, so neither may stay behind.
        g_textTap = {};
        g_mainCtx = {};
        g_scrollAreas.clear();
    }

    void frame(const std::function<void()>& paint) {
        texts.clear();
        g_scrollAreas.clear();
        beginFrame();
        paint();
        endFrame();
    }
    bool shows(const std::wstring& text) const {
        return std::any_of(texts.begin(), texts.end(), [&](const auto& t) { return t.first == text; });
    }
    void press(int x, int y) { // press and release
        int index = hitIndexAt({x, y});
        ASSERT_GE(index, 0) << "nothing takes the mouse at " << x << "," << y;
        // A copy, so that the callback stays alive while it runs, even if it changes the list of
        // regions.
        Hit region = g_ctx->hits[index];
        // A new number tells drag callbacks that this is a new grip and not the continuation of
        // the last one.
        g_dragSession++;
        if (region.drag) region.drag(x, y);
        else if (region.click) region.click.run(region.rect);
    }
    // The whole string has to match, and the first one drawn wins. The press goes to the middle of
    // the text's rectangle and so reaches the widget around it. A failure ends only this function,
    // not the test.
    void press(const std::wstring& text) {
        for (auto& [shown, r] : texts)
            if (shown == text) return press((r.left + r.right) / 2, (r.top + r.bottom) / 2);
        FAIL() << "not on the screen: " << U(text);
    }
    static std::string U(const std::wstring& text) { return qv::utf8(text); }

    Canvas canvas;
    std::vector<std::pair<std::wstring, RECT>> texts;
};

} // namespace

// ---- text ----

TEST_F(Widgets, TextIsCutOnlyWhenItIsTooLong) {
    const std::wstring text = L"Launch \U0001F680 at noon";
    int width = textSize(F[FONT_BODY], text);
    auto inkRight = [&](int room) { // the last column with ink
        // Wipes what the previous call has drawn, over the whole width, so that ink beyond the
        // room is noticed as well.
        fillRect({0, 0, 800, 40}, WHITE);
        txt(text, {0, 0, room, 40}, F[FONT_BODY], BLACK);
        Gdiplus::Bitmap picture(canvas.bitmap, nullptr);
        int last = 0;
        for (int x = 0; x < 800; x++)
            for (int y = 0; y < 40; y++) {
                Gdiplus::Color c;
                picture.GetPixel(x, y, &c);
                // Faint edges of smoothed letters are lighter than this and don't count as ink.
                if (c.GetR() < 200) last = x;
            }
        return last;
    };
    EXPECT_EQ(inkRight(width), inkRight(700)) << "it fits into the room that was measured for it";
    EXPECT_LE(inkRight(width - 30), width - 30);
    // The cut text must also use its room: less than 30 pixels may stay empty at the end.
    EXPECT_GT(inkRight(width - 30), width - 60);
}

TEST_F(Widgets, ParagraphsFillTheHeightThatWasMeasured) {
    std::wstring text = L"\U0001F680 ";
    for (int i = 0; i < 40; i++) text += L"jumping pages ";
    text += L"\n\nMy end";
    int height = textHeight(text, F[FONT_BODY], 200);
    txt(text, {0, 0, 200, 600}, F[FONT_BODY], BLACK, DT_WORDBREAK);
    // Ink in the last measured line and none below it: the height is neither too large nor too
    // small, although the text has wrapped lines, an empty line and an emoji.
    EXPECT_GT(canvas.others({0, height - lineHeight(F[FONT_BODY]), 200, height}, WHITE), 0);
    EXPECT_EQ(canvas.others({0, height, 200, 600}, WHITE), 0);
}

TEST_F(Widgets, TextLeavesNoClipBehind) {
    // The room is only 10 pixels wide, so the text has to be clipped. If that clip stayed in
    // force, the two shapes further down would not appear.
    txt(L"\U0001F680 up", {10, 10, 20, 20}, F[FONT_BODY], RED);
    fillRect({300, 300, 310, 310}, GREEN);
    fillCircle(400, 400, 5, GREEN);
    EXPECT_EQ(canvas.at(305, 305), GREEN);
    EXPECT_EQ(canvas.at(400, 400), GREEN);
}

// Measuring again for each removed letter would take many seconds.
TEST_F(Widgets, LongTextWithEmojiIsCutQuickly) {
    std::wstring text = L"\U0001F680";
    for (int i = 0; text.size() < 4000; i++) text += L" word" + std::to_wstring(i);
    clock_t start = clock(); // CPU time of this program, however busy the machine is
    txt(text, {0, 0, 300, 30}, F[FONT_BODY], BLACK);
    // The same text once more with wrapping, since cutting one line and breaking into many both
    // have to measure it.
    txt(text, {0, 100, 300, 500}, F[FONT_BODY], BLACK, DT_WORDBREAK);
    EXPECT_LT(clock() - start, 2 * CLOCKS_PER_SEC);
}

// ---- buttons and switches ----

TEST_F(Widgets, OnlyAnEnabledButtonTakesTheClick) {
    std::string log;
    frame([&] {
        // Painted first, so it lies beneath the others and shows which of them let a click
        // through.
        hit({0, 0, 800, 600}, [&] { log += "beneath "; });
        button({10, 10, 130, 46}, L"Save", BtnKind::Accent, [&] { log += "saved "; });
        button(
            {10, 60, 130, 96}, L"Wait", BtnKind::Accent, [&] { log += "too early "; }, Ic::None, false);
        checkbox({10, 110, 200, 130}, true, L"Fixed", {});
        toggle({10, 140, 300, 170}, false, [&] { log += "switched "; });
    });
    press(L"Save");
    press(L"Wait");
    press(L"Fixed"); // does nothing, but nothing beneath it gets the click either
    press(20, 150);  // the whole row of a switch takes the click
    // The disabled button lets the click through to the surface beneath, while the checkbox
    // without an action swallows it and leaves no word.
    EXPECT_EQ(log, "saved beneath switched ");
}

TEST_F(Widgets, SlidersReportWhereTheyArePressed) {
    float value = -1;
    auto report = [&](float v) { value = v; };
    frame([&] { slider({100, 10, 300, 40}, 0.5f, report); });
    press(150, 20);
    // The track runs from 100 to 300, so (150 - 100) / 200 = 0.25.
    EXPECT_FLOAT_EQ(value, 0.25f);
    auto drag = g_ctx->hits[0].drag;
    // Positions beyond the ends count as the ends, and the height of the mouse plays no part.
    drag(-1000, 20);
    EXPECT_EQ(value, 0);
    drag(1000, 900);
    EXPECT_EQ(value, 1);
    // A track one pixel wide and a value far outside 0 to 1: the press must still report a plain
    // 0.
    frame([&] { slider({100, 10, 101, 40}, 7, report); });
    press(100, 20);
    EXPECT_EQ(value, 0);
}

TEST_F(Widgets, SegmentsFillTheirTrack) {
    const std::vector<std::wstring> labels = {L"Everyone", L"Friends", L"Nobody"};
    int chosen = -1;
    for (int width : {401, 150}) { // more room than the labels need, and less
        frame([&] { segmented({0, 0, width, 40}, labels, 0, [&](int i) { chosen = i; }); });
        ASSERT_EQ(g_ctx->hits.size(), 3u);
        EXPECT_EQ(g_ctx->hits[0].rect.left, 4);
        // Rounding the widths of the segments may cost up to 2 pixels at the right end.
        EXPECT_NEAR(g_ctx->hits[2].rect.right, width - 4, 2);
        // Neighbours share an edge, so no click can fall between them.
        for (int i = 0; i < 2; i++) EXPECT_EQ(g_ctx->hits[i].rect.right, g_ctx->hits[i + 1].rect.left);
        press(L"Nobody");
        EXPECT_EQ(chosen, 2);
    }
}

// ---- scrolling ----

TEST_F(Widgets, ScrollbarsFollowTheMouse) {
    auto area = [] {
        scrollArea({0, 0, 200, 250}, SCROLL_FRIENDS, 750); // 1000 pixels of content
        drawScrollbars(true);
    };
    // Both are set: g_scroll is where the list stands, g_scrollTo where it is heading.
    g_scroll[SCROLL_FRIENDS] = g_scrollTo[SCROLL_FRIENDS] = 0;
    frame(area);
    auto drag = g_ctx->hits.at(0).drag; // track 4 to 246, thumb 60 high
    g_dragSession++;
    drag(195, 10); // holds the thumb where it is
    EXPECT_EQ(g_scroll[SCROLL_FRIENDS], 0);
    // The thumb can travel 242 - 60 = 182 pixels, so 91 is half the way and gives half of 750.
    drag(195, 10 + 91);
    EXPECT_NEAR(g_scroll[SCROLL_FRIENDS], 375, 3);
    g_dragSession++;
    // With its middle at 125 the thumb begins at 95, which is 91 below the start of the track:
    // half the way again.
    drag(195, 125); // beside the thumb: its middle comes here
    EXPECT_NEAR(g_scroll[SCROLL_FRIENDS], 375, 3);
    drag(195, 9000);
    EXPECT_EQ(g_scrollTo[SCROLL_FRIENDS], 750);

    frame([] {
        scrollArea({0, 0, 200, 250}, SCROLL_FRIENDS, -30); // everything fits
        drawScrollbars(true);
    });
    // A negative range counts as 0: the old position is given up, and no bar is left that could
    // take the mouse.
    EXPECT_EQ(g_scroll[SCROLL_FRIENDS], 0);
    EXPECT_TRUE(g_ctx->hits.empty());
}

// Thirty rows of 40 in a view of 200, scrolled so that the tenth is the first one fully in view.
TEST_F(Widgets, AListKeepsItsScrollPositionWhenRowsChange) {
    const std::vector<long long> ids = [] {
        std::vector<long long> all(30);
        std::iota(all.begin(), all.end(), 1);
        return all;
    }();
    const auto show = [](long long list, const std::vector<ListRow>& rows, long long chosen, bool writes = false) {
        // keepRows comes before scrollArea, in the order position first, then limit. The limit is
        // the end of the last row minus the view, for thirty rows 1200 - 200 = 1000.
        keepRows(SCROLL_FRIENDS, list, 200, rows, chosen, writes);
        scrollArea({0, 0, 200, 200}, SCROLL_FRIENDS, rows.back().top + rows.back().height - 200);
    };
    const auto moved = [&](long long id, size_t to) { // to the `to`th position; 0 removes it
        std::vector<long long> all = ids;
        std::erase(all, id);
        // The position counts in the list without the row, so 1 puts it in front and 30 at the
        // very end.
        if (to) all.insert(all.begin() + ptrdiff_t(to) - 1, id);
        return evenRows(all, 0, 40);
    };
    const auto grown = [&](long long id) {
        std::vector<ListRow> rows = evenRows(ids, 0, 40);
        // The row gets 25 pixels taller and pushes all rows below it down by as much.
        for (ListRow& row : rows) {
            row.top += row.id > id ? 25 : 0;
            row.height += row.id == id ? 25 : 0;
        }
        return rows;
    };
    // At 350 the rows in view begin with half of row 9; row 10 at 360 is the first whole one, and
    // it should stay where the reader sees it. Removing row 3 lifts it by 40, hence 310; putting a
    // row from below on top lowers it by 40, hence 390. If row 10 itself moves, row 11 takes its
    // part: moved to the end, it lets row 11 rise from 400 to 360, hence 310.
    const struct {
        const char* what;
        std::vector<ListRow> rows;
        long long chosen;
        float at;
        bool writes = false;
    } cases[] = {
        {"a row above is removed", moved(3, 0), 1, 310},
        {"a row above grows", grown(3), 1, 375},
        {"a row in view grows", grown(11), 1, 350},
        {"a row above moves to the top", moved(9, 1), 1, 350},
        {"the uppermost visible row moves to the top", moved(10, 1), 1, 350},
        {"the second visible row moves to the top", moved(11, 1), 1, 390},
        {"the uppermost visible row moves to the end", moved(10, 30), 1, 310},
        {"a row from below moves to the top", moved(29, 1), 1, 390},
        {"the user moves the chosen row to the top", moved(12, 1), 12, 0, true},
        {"another row is chosen, far away", evenRows(ids, 0, 40), 25, 860},
        {"another row is chosen, half in view", evenRows(ids, 0, 40), 9, 320},
        {"somebody else moves the chosen row to the top", moved(12, 1), 12, 390},
    };
    for (const auto& c : cases) {
        // Each case gets its own list number, so it starts as a list not shown before. Where row
        // 12 is the chosen one, it is so from the start; otherwise the change of choice would
        // scroll and hide the effect of the move.
        const long long list = &c - cases + 1, before = c.chosen == 12 ? 12 : 1;
        frame([&] { show(list, evenRows(ids, 0, 40), before); });
        // A chosen row out of view is brought to the middle: row 12 begins at 440, less half the
        // view is 340. In the same way row 25 at 960 leads to 860.
        EXPECT_EQ(g_scroll[SCROLL_FRIENDS], before == 12 ? 340 : 0) << c.what << ": another list begins at its top";
        g_scroll[SCROLL_FRIENDS] = g_scrollTo[SCROLL_FRIENDS] = 350;
        // A frame with unchanged rows at the new position, so that the next frame differs from it
        // only by the change under test.
        frame([&] { show(list, evenRows(ids, 0, 40), before); });
        frame([&] { show(list, c.rows, c.chosen, c.writes); });
        EXPECT_EQ(g_scroll[SCROLL_FRIENDS], c.at) << c.what;
        EXPECT_EQ(g_scrollTo[SCROLL_FRIENDS], c.at) << c.what;
    }
    frame([&] { show(1, evenRows(ids, 0, 40), 1); });
    // Two columns: a row that comes or goes moves the others to the next column, and back.
    const auto grid = [&](bool with3) {
        std::vector<long long> all = ids;
        if (!with3) std::erase(all, 3);
        std::vector<ListRow> rows;
        // Goes down the first column and then the second, so the tops start again at 0 in the
        // middle of the list and are not in rising order.
        for (size_t column : {0, 1})
            for (size_t i = column; i < all.size(); i += 2) rows.push_back({all[i], int(i / 2) * 40, 40});
        return rows;
    };
    frame([&] { show(2, grid(true), 1); });
    g_scroll[SCROLL_FRIENDS] = g_scrollTo[SCROLL_FRIENDS] = 160;
    // Row 3 goes and comes back four times, and the last frame has it again. Even a small drift
    // per change would add up here.
    for (int i = 0; i < 9; i++) frame([&] { show(2, grid(i % 2 == 0), 1); });
    EXPECT_EQ(g_scroll[SCROLL_FRIENDS], 160);
    frame([&] { show(1, evenRows(ids, 0, 40), 1); });
    showDropped(SCROLL_FRIENDS, 3); // the service refuses the new order, and the reader has scrolled on
    g_scroll[SCROLL_FRIENDS] = g_scrollTo[SCROLL_FRIENDS] = 700;
    frame([&] { show(1, grown(1), 1); });
    // Only the 25 pixels by which row 1 has grown are added; the view must not jump back to the
    // dropped row.
    EXPECT_EQ(g_scroll[SCROLL_FRIENDS], 725);
    frame([&] { show(1, evenRows(ids, 0, 40), 0, true); });
    g_scroll[SCROLL_FRIENDS] = g_scrollTo[SCROLL_FRIENDS] = 350;
    frame([&] { show(1, evenRows(ids, 0, 40), 0, true); });
    showDropped(SCROLL_FRIENDS, 12);
    frame([&] { show(1, moved(12, 1), 0, true); });
    EXPECT_EQ(g_scroll[SCROLL_FRIENDS], 0) << "also while none is chosen";
    frame([&] { show(1, evenRows(ids, 0, 40), 1); });
    scrollToRow(SCROLL_FRIENDS, 99); // has just been created, and its record hasn't arrived yet
    // The wish to see row 99 has to survive this frame, in which the row doesn't exist yet.
    frame([&] { show(1, evenRows(ids, 0, 40), 1); });
    std::vector<long long> more = ids;
    more.push_back(99);
    frame([&] { show(1, evenRows(more, 0, 40), 1); });
    // Row 99 is the 31st and ends at 1240, so the list stands at its lower limit, 1040.
    EXPECT_EQ(g_scroll[SCROLL_FRIENDS], 31 * 40 - 200);
}

TEST_F(Widgets, MessagesScrollFromTheirEnd) {
    g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = 0;
    frame([] {
        scrollArea({0, 0, 200, 250}, SCROLL_MESSAGES, 750);
        drawScrollbars(true);
    });
    press(195, 5);
    // Here 0 is the newest message at the bottom and the value grows upwards, so the top of the
    // track gives the maximum, where another list would give 0.
    EXPECT_EQ(g_scroll[SCROLL_MESSAGES], 750) << "the top of the track is the oldest message";
}

// ---- unsaved changes ----

TEST_F(Widgets, UnsavedChangesAreSavedOrDiscarded) {
    std::string log;
    bool dirty = false;
    auto bar = [&] {
        draft(
            "a", [&] { return dirty; }, [&] { log += "save "; },
            [&] {
                log += "discard ";
                dirty = false;
            });
        // A draft without changes stands beside the changed one; neither button may run its
        // actions, or "wrong" would be in the log.
        draft(
            "clean", [] { return false; }, [&] { log += "wrong "; }, [&] { log += "wrong "; });
        unsavedBar({0, 0, 800, 600}, 20, 700);
    };
    frame(bar);
    // While nothing is changed the bar neither draws nor takes the mouse.
    EXPECT_TRUE(texts.empty() && g_ctx->hits.empty());
    dirty = true;
    frame(bar);
    EXPECT_TRUE(shows(L"Do you want to save or discard the changes?"));
    press(L"Save");
    // Save only starts the saving. The draft stays until its own test says that it is clean, which
    // nothing here has caused yet.
    EXPECT_TRUE(draftDirty("a")) << "until the service has answered";
    press(L"Discard");
    EXPECT_FALSE(draftDirty("a"));
    EXPECT_EQ(log, "save discard ");

    // A draft that stays dirty after Discard no longer keeps the bar; one that closes the dialog removes all drafts.
    draft(
        "stubborn", [] { return true; }, [] { g_drafts.clear(); }, {});
    frame([] { unsavedBar({0, 0, 800, 600}, 20, 700); });
    // Save is the last text that the bar draws. It is pressed below without a new frame, so the
    // button has to look up the drafts at the time of the press to find "closing".
    auto save = texts.back();
    press(L"Discard");
    EXPECT_FALSE(g_drafts.count("stubborn"));
    draft(
        "closing", [] { return true; }, [] { g_drafts.clear(); }, {});
    press(save.first);
    // The save action empties the list of drafts while the bar is working through it, and the bar
    // has to cope with that.
    EXPECT_TRUE(g_drafts.empty());
}

// ---- colours ----

TEST_F(Widgets, ColoursArePickedAsRgb) {
    // -1 stands for no colour of one's own, which the editor shows as Off.
    int colour = -1;
    auto editor = [&] { colourEditor(0, 0, 300, colour, [&](int c) { colour = c; }); };
    frame(editor);
    EXPECT_TRUE(shows(L"Off"));
    ASSERT_EQ(g_ctx->hits.size(), 3u + 4u) << "three sliders, and as many quick picks as have room";
    press(180, 110);
    EXPECT_EQ(colour, 0xff5d5d);
    // The label and the sliders show the colour of the last paint, so the picked one needs a new
    // frame.
    frame(editor);
    EXPECT_TRUE(shows(L"#FF5D5D"));
    auto lightness = g_ctx->hits[3].drag;
    lightness(9999, 0);
    EXPECT_NEAR(rgbToHsl(colour).l, 0.92, 0.01) << "never white, which has no hue";
    colour = 0x808080;
    frame(editor);
    // Halfway between 174 and the editor's right edge at 300, so the hue becomes 0.5.
    g_ctx->hits[1].drag(174 + 63, 0);
    EXPECT_NEAR(rgbToHsl(colour).h, 0.5, 0.02) << "a grey gets a little colour with its hue";
}

// ---- cropping ----

static std::string pictureFile(int w, int h, bool noise) {
    Gdiplus::Bitmap picture(w, h);
    // Starts from a fixed number, so the noise is the same in each run. Noise hardly compresses,
    // which makes the PNG large; the plain picture has just two colours, one for each half.
    unsigned random = 1;
    for (int y = 0; y < h; y++)
        for (int x = 0; x < w; x++)
            picture.SetPixel(x, y,
                             noise ? Gdiplus::Color(random = random * 1664525 + 1013904223)
                                   : Gdiplus::Color(255, x < w / 2 ? 255 : 0, 0, 200));
    return qv::encodePng(picture);
}

TEST_F(Widgets, PicturesAreCroppedToTheirUse) {
    // A small avatar keeps its size, but an icon is enlarged to at least 16. The tall picture is
    // cut to a square of 300 and reduced to 256. The banner keeps 15 to 4, so 2000 by 900 is first
    // cut in height and then reduced to 1500 by 400.
    const struct {
        int mode, w, h;
        bool noise;
        int outW, outH;
        const char* format;
    } cases[] = {{CROP_AVATAR, 100, 100, false, 100, 100, "\x89PNG"},
                 {CROP_ICON, 10, 10, false, 16, 16, "\x89PNG"},
                 {CROP_AVATAR, 300, 900, false, 256, 256, "\x89PNG"},
                 {CROP_AVATAR, 400, 400, true, 256, 256, "\xFF\xD8"}, // as PNG it would be too large
                 {CROP_BANNER, 2000, 900, false, 1500, 400, "\xFF\xD8"}};
    for (const auto& c : cases) {
        std::string bytes;
        openCropper(pictureFile(c.w, c.h, c.noise), c.mode, L"Picture", [&](const std::string& b) { bytes = b; });
        ASSERT_TRUE(g_crop.open);
        frame(paintCropDialog);
        press(L"Apply");
        EXPECT_FALSE(g_crop.open);
        // Compares only the first bytes, by which PNG and JPEG files are recognised.
        EXPECT_EQ(bytes.substr(0, strlen(c.format)), c.format);
        std::unique_ptr<Gdiplus::Bitmap> result(bitmapFromBytes(bytes));
        ASSERT_TRUE(result);
        EXPECT_EQ((int)result->GetWidth(), c.outW);
        EXPECT_EQ((int)result->GetHeight(), c.outH);
    }
}

TEST_F(Widgets, ACroppedPictureAlwaysFillsTheFrame) {
    openCropper(pictureFile(1000, 500, false), CROP_AVATAR, L"Picture", {});
    frame(paintCropDialog);
    const Hit* box = nullptr;
    // The first region that can be dragged is the picture itself; later ones are left alone.
    for (const Hit& region : g_ctx->hits)
        if (region.drag && !box) box = &region;
    ASSERT_TRUE(box);
    g_mainCtx.mouseDown = true;
    auto drag = box->drag;
    // The first call takes hold of the picture, the second one pulls it.
    drag(400, 300);
    drag(-9000, -9000);
    // The square frame shows 500 of the 1000 pixels across, so its centre can go from 0.25 to
    // 0.75, and pulling the picture to the left moves it to the right end. In height the picture
    // just fills the frame, which leaves 0.5 as the only place.
    EXPECT_FLOAT_EQ(g_crop.centreX, 0.75f);
    EXPECT_FLOAT_EQ(g_crop.centreY, 0.5f);
    g_crop.zoom = 7;
    cropClamp();
    EXPECT_EQ(g_crop.zoom, 5);
    press(L"Cancel");
    EXPECT_FALSE(g_crop.image);
    // The copied callback outlives the dialog and is called after the picture is gone.
    drag(0, 0); // a drag that was still going on
}
