// The popups of the chat page: pinned messages, the search with its filters and results, emoji and GIFs.
#include "messages/view/pins.h"
#include "messages/view/search.h"

#include "base/text.h"
#include "messages/composer/emojipanel.h"
#include "messages/composer/gifpanel.h"
#include "messages/view/jumps.h"
#include "packets/support.h"
#include "store/account.h"
#include "ui/stage.h"

namespace {

// Drives the pins, search, emoji and GIF popups through real windows and checks what they draw,
// send and store. A helper paints the front popup once and records each drawn text with its
// rectangle, and both the checks and the clicks look texts up there, so a test can only click what
// is visible. Server answers are fed in with receive(), and requests are read back with sent().
// The popups keep their state in globals, which the fixture sets or clears around each test.
struct Popups : Store {
    std::unique_ptr<Stage> stage;
    std::vector<std::pair<std::wstring, RECT>> texts; // of the popup's last frame

    Popups() {
        stage = std::make_unique<Stage>(1000, 700);
        g_reducedMotion = true;
    }
    ~Popups() override {
        closeOverlays(OV_ANCHORED);
        stage.reset();
        g_reducedMotion = false;
        g_jumpCid = g_jumpMid = 0;
        g_searchCid = g_pinsCid = 0;
    }
    void SetUp() override {
        Store::SetUp();
        g_channels[5].name = "dev";
        g_channels[6].name = "random";
        g_selChan = 5;
        g_closedAnchor = {}; // no click has just closed a popup
    }

    Overlay* popup() const { return g_overlays.empty() ? nullptr : g_overlays.back(); }
    // Needs an open popup. UpdateWindow paints before it returns, so texts is complete afterwards.
    // The tap captures this and is removed at once, so no later frame can add to the list.
    void paint() {
        texts.clear();
        g_textTap = [this](const std::wstring& text, const RECT& r) { texts.push_back({text, r}); };
        InvalidateRect(popup()->hwnd, nullptr, FALSE);
        UpdateWindow(popup()->hwnd);
        g_textTap = {};
    }
    // Matches part of a text and returns the first hit. The pointer leads into texts, so the next
    // paint(), and with it the next find() or shows(), makes it invalid.
    const RECT* find(const std::wstring& text) {
        paint();
        for (auto& [shown, r] : texts)
            if (shown.find(text) != std::wstring::npos) return &r;
        return nullptr;
    }
    bool shows(const std::wstring& text) { return find(text); }
    // Hits a point 2 pixels inside the text's top left corner. The window handle is taken before
    // the press, because popup() is null once the press has closed the last popup. A failed ASSERT
    // leaves only this helper, and the test goes on.
    void click(const std::wstring& text) {
        const RECT* r = find(text);
        ASSERT_TRUE(r) << U(text);
        LPARAM at = MAKELPARAM(r->left + 2, r->top + 2);
        HWND wnd = popup()->hwnd;
        passTime(500);
        SendMessageW(wnd, WM_LBUTTONDOWN, 0, at);
        SendMessageW(wnd, WM_LBUTTONUP, 0, at);
    }
    static Rec message(const char* mid, const std::string& text, const char* cid = "5") {
        return {{"mid", mid}, {"uid", "1"}, {"cid", cid}, {"ts", "1700000000000"}, {"content", text}};
    }
};

} // namespace

TEST_F(Popups, PinsAreListedAndAClickJumpsThere) {
    RECT button{500, 10, 538, 48};
    openPins(5, button);
    EXPECT_EQ(sent().at(0).type, "pins_get");
    EXPECT_TRUE(shows(L"Pinned in #dev"));
    // The first record names the channel and the others are its messages. This answer is for
    // channel 6 while the pins of 5 are open, so it must not count as loaded.
    receive("pins", {{{"cid", "6"}}, message("9", "of another channel")});
    EXPECT_FALSE(g_pinsLoaded);
    // A header without messages is an empty list, not a missing answer.
    receive("pins", {{{"cid", "5"}}});
    EXPECT_TRUE(shows(L"No pinned messages yet"));
    receive("error", {{{"ctx", "pins_get"}, {"msg", "Slow down."}}});
    EXPECT_TRUE(shows(L"Slow down.") && !shows(L"No pinned messages yet"));
    g_pinsRefusal.clear();
    // One pin for each preview rule: a channel mention becomes its name within a very long text, a
    // spoiler is replaced by a note, and bold marks vanish.
    receive("pins", {{{"cid", "5"}},
                     message("9", "see <#6> " + std::string(400, 'x')),
                     message("8", "it was ||him||"),
                     message("7", "**8:00** coffee")});
    EXPECT_TRUE(shows(L"#random"));
    EXPECT_TRUE(shows(L"(contains a spoiler)"));
    EXPECT_FALSE(shows(L"him"));
    EXPECT_TRUE(shows(L"8:00"));
    EXPECT_FALSE(shows(L"**"));
    click(L"contains a spoiler");
    EXPECT_FALSE(popup());
    EXPECT_EQ(std::pair(g_jumpCid, g_jumpMid), std::pair(5LL, 8LL));

    // The click on the pin has just closed a popup, so this is reset to make the next openPins()
    // count as a first click.
    g_closedAnchor = {};
    openPins(5, button);
    EXPECT_TRUE(popup());
    openPins(5, button); // the second click closes the popup
    EXPECT_FALSE(popup());
}

TEST_F(Popups, ManyPinsScrollToTheirEndAndNoFurther) {
    openPins(5, {500, 10, 538, 48});
    std::vector<Rec> records = {{{"cid", "5"}}};
    for (int i = 1; i <= 50; i++)
        records.push_back(message(std::to_string(i).c_str(), "pin " + std::to_string(i) + "."));
    receive("pins", records);
    paint();
    EXPECT_EQ(popup()->h, 460);
    EXPECT_FALSE(shows(L"pin 50."));
    // The wheel delta sits in the high word. 200 notches are far more than 50 pins need, so the
    // list must stop by itself.
    for (int i = 0; i < 200; i++) SendMessageW(popup()->hwnd, WM_MOUSEWHEEL, WPARAM(-120) << 16, 0);
    const RECT* last = find(L"pin 50.");
    ASSERT_TRUE(last);
    // At a height of 460 the last pin has to end below 420; scrolling past the end would lift it
    // higher.
    EXPECT_GT(last->bottom, popup()->h - 40);
}

TEST_F(Popups, SearchOffersFiltersThenResults) {
    stage->frame([] { searchBox({700, 10, 980, 48}, 5); });
    msgSearch(5);
    EXPECT_TRUE(sent().empty());
    fset(FIELD_MESSAGE_SEARCH, L"soup");
    click(L"from:");
    EXPECT_EQ(fstr(FIELD_MESSAGE_SEARCH), "soup from:");
    click(L"\"words\"");
    EXPECT_EQ(fstr(FIELD_MESSAGE_SEARCH), "soup from: \"\"");
    DWORD caret = 0;
    SendMessageW(g_f[FIELD_MESSAGE_SEARCH].hwnd, EM_GETSEL, WPARAM(&caret), 0);
    // The caret belongs between the new quotes: position 12 in a text of 13 characters.
    EXPECT_EQ(caret, strlen("soup from: \""));
    ASSERT_TRUE(popup());

    msgSearch(5);
    std::vector<Pkt> asked = sent();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].g("q"), "soup from: \"\"");
    EXPECT_TRUE(shows(L"Searching..."));
    // This answers "soup", but the field has changed since, so the result must be dropped.
    receive("search", {{{"cid", "5"}, {"q", "soup"}}, message("9", "an old answer")});
    EXPECT_FALSE(g_searchLoaded);
    // One message with more set gives "1+ results". It lies in channel 6 although the search began
    // in 5, so the jump must use the message's own channel.
    receive("search", {{{"cid", "5"}, {"q", "soup from: \"\""}, {"more", "1"}}, message("9", "carrot soup", "6")});
    EXPECT_TRUE(shows(L"1+ results"));
    EXPECT_TRUE(shows(L"#random  "));
    click(L"carrot soup");
    EXPECT_FALSE(popup());
    EXPECT_EQ(std::pair(g_jumpCid, g_jumpMid), std::pair(6LL, 9LL));
}

TEST_F(Popups, EmojiAndGifsShareAPopupAndEachSearchIsSentOnce) {
    g_channels[5].perms = 0x3CFC01;
    g_gifsOn = true;
    g_gifResults.clear();
    RECT button{500, 600, 534, 634};
    openEmojiPanel(button, {}, L"Emoji");
    click(L"GIF");
    EXPECT_TRUE(shows(L"Search GIPHY"));
    std::vector<Pkt> asked = sent();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].g("q"), "");

    for (char c : {'c', 'a', 't'}) {
        overlayChar(wchar_t(c));
        gifQueryTick();
    }
    // sent() hands each packet out once, so the empty query read above is gone, and the three
    // letters have not sent anything yet.
    EXPECT_TRUE(sent().empty());
    // Moves the pending time back instead of waiting. The first paint may then send the query, and
    // the second must not repeat it.
    g_gifPendingAt -= 1000;
    paint();
    paint();
    asked = sent();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].g("q"), "cat");
    // A late answer to the empty query must not fill the list for "cat".
    receive("gifs", {{{"q", ""}, {"prev", "https://g/1"}, {"url", "https://g/1"}}});
    EXPECT_TRUE(g_gifResults.empty());
    receive("gifs", {{{"q", "cat"}, {"prev", "https://g/2"}, {"url", "https://g/2"}}});
    EXPECT_EQ(g_gifResults.size(), 1u);

    click(L"Emoji");
    EXPECT_TRUE(shows(L"Find an emoji"));
    openEmojiPanel(button, {}, L"Emoji"); // the second click closes the popup
    EXPECT_FALSE(popup());
    std::string picked;
    openEmojiPanel(
        {500, 600, 501, 601}, [&](const std::string& emoji) { picked = emoji; }, L"Add reaction");
    EXPECT_FALSE(shows(L"GIF"));
    for (char c : std::string("anchor")) overlayChar(wchar_t(c));
    overlayKey(VK_RETURN);
    EXPECT_EQ(picked, "\u2693");
    EXPECT_FALSE(popup());
}
