// Actions in a chat hit what the user meant: links, selected words, buttons that appear by hovering, and typed letters.
#include "messages/composer.h"

#include "messages/call/ring.h"
#include "messages/composer/gifpanel.h"
#include "messages/view/pins.h"
#include "messages/view/reactions.h"
#include "messages/view/search.h"
#include "messages/view/select.h"
#include "messages/view/toolbar.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "people/card.h"
#include "platform/clipboard.h"
#include "store/account.h"
#include "ui/drag.h"
#include "ui/writing.h"

namespace {

// Two people share server 7, whose text channel 5 is open in a window of 1200 by 800. The tests
// act through mouse and keys, then look at the drawn texts, the fields and the packets sent.
struct ChatActions : MainWindow {
    // Counts the messages and is the id of the last one, so the third say() of a test makes
    // message 3.
    int said = 0;

    void SetUp() override {
        firstSize = {1200, 800};
        MainWindow::SetUp();
        receive("sync", {{{"k", "u"}, {"uid", "2"}, {"name", "tovi"}, {"display", "Tovi"}},
                         {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}},
                         {{"k", "g"}, {"gid", "8"}, {"name", "Quay"}, {"owner", "1"}},
                         {{"k", "m"}, {"gid", "7"}, {"uid", "1"}},
                         {{"k", "m"}, {"gid", "7"}, {"uid", "2"}},
                         {{"k", "c"},
                          {"cid", "5"},
                          {"gid", "7"},
                          {"name", "general"},
                          {"type", "text"},
                          {"perms", std::to_string(0x3CFE01)}}});
        // No history arrives during this setup, so the channel is marked as loaded by hand before
        // it is selected.
        g_chan[5].loaded = true;
        g_selGuild = 7;
        selectChannel(5);
        g_mainCtx.mouseInside = true;
    }
    void TearDown() override {
        // Selection, drag and the texts of cards are globals and would otherwise reach into the
        // next test.
        selClear();
        g_drag = {};
        g_closedAnchor = {};
        g_cardTexts.clear();
        MainWindow::TearDown();
    }
    void say(const std::string& text, Rec more = {}) {
        // insert() keeps the keys that `more` already has, so a test may replace the author or the
        // text. The time is assigned afterwards and follows the counter: message 3 gets
        // 1790000000003.
        more.insert({{"cid", "5"}, {"uid", "2"}, {"content", text}, {"mid", std::to_string(++said)}});
        more["ts"] = std::to_string(1790000000000 + said);
        receive("msg", {more});
        frame();
    }
    static Rec file(std::initializer_list<std::string> fields) {
        std::string all;
        // A separator goes in front of a field as soon as the joined text is not empty, so there
        // is none at the end. The first field must not be empty, or the second one would get no
        // separator.
        for (const std::string& field : fields) all += (all.empty() ? "" : "\x1F") + field;
        return {{"att", all}};
    }
    void rest() {
        // Puts the last input far into the past, so the next frame finds a resting pointer without
        // a real wait.
        g_lastInputAt = 0;
        frame();
    }
    static std::string composer() { return fstr(FIELD_COMPOSER); }
    // Returns how many controls the message's buttons cover, and how many buttons there are.
    static std::pair<int, int> underButtons() {
        int hidden = 0, buttons = 0;
        bool above = false;
        // The regions are walked in their order in the list. The one without a click that equals
        // g_hbRect is the toolbar's own ground: clickable regions before it that it overlaps are
        // covered by it, those after it are its buttons.
        for (const Hit& h : g_mainCtx.hits) {
            RECT common;
            if (!h.click) above |= EqualRect(&h.rect, &g_hbRect);
            else if (IntersectRect(&common, &h.rect, &g_hbRect)) (above ? buttons : hidden)++;
        }
        return {hidden, buttons};
    }
};

const std::string ADDRESS = "https://example.org/" + std::string(30, 'x'),
                  WORDS = "and so it goes on and on until the line has come to its very end, where another one begins";

} // namespace

// Points at three places of each text, near its left end, in its middle and near its right end, at
// two window widths. Buttons that appear must belong to that text's message and hide no clickable
// region.
TEST_F(ChatActions, MessageButtonsCoverNothingAndNeverAppearUnderThePointer) {
    say("hello");
    say(ADDRESS + "1");
    say("short");
    for (int i = 2; i < 5; i++) say(ADDRESS + std::to_string(i));
    say(WORDS + " " + ADDRESS + "5");
    say("an answer", {{"reply", "1"}, {"ru", "2"}, {"rt", WORDS}});
    say("", file({"f", "photo.png", "9", "1", "600", "60", "0"}));
    say(WORDS);
    say("", file({"g", "notes.txt", "9", "0", "0", "0", "0"}));
    // The literal is split because 2 is a hexadecimal digit, which would be read as part of the
    // escape \x1F.
    say(WORDS, {{"rx", "\U0001F44D\x1F"
                       "2"}});
    say(WORDS);
    for (int width : {1200, 940}) {
        resize(width, 800);
        // A copy, since the loop draws further frames, and these fill g_tboxesPrev anew.
        std::vector<TBox> whole = g_tboxesPrev;
        std::erase_if(whole, [](const TBox& text) { return text.r.top < 70; }); // the message list begins there
        for (const TBox& text : whole)
            for (int x : {text.r.left + 5, (text.r.left + text.r.right) / 2, int(text.r.right) - 10}) {
                const POINT at{x, text.r.top + 8};
                // Leaves the list first, because buttons that are already shown stay while the
                // pointer moves towards them, and a fresh arrival is to be tested.
                move({20, 790});
                move(at);
                rest();
                // At the right end the buttons may have no other place than under the pointer.
                ASSERT_TRUE(g_hbMid == text.mid || x == text.r.right - 10) << text.mid << ", " << width << ", " << x;
                if (!g_hbMid) continue;
                const auto [hidden, buttons] = underButtons();
                EXPECT_EQ(hidden, 0) << "message " << text.mid << ", " << width << ", " << x;
                EXPECT_GT(buttons, 0);
                EXPECT_FALSE(PtInRect(&g_hbRect, at));
            }
        picture("message-buttons-" + std::to_string(width));
    }
}

TEST_F(ChatActions, MessageButtonsStayWhileThePointerMovesToThem) {
    // Short and long messages take turns: 1 and 3 are "yes", 2 and 4 are long, so the row above
    // the last one has free space beside its text.
    for (int i = 0; i < 4; i++) say(i % 2 ? WORDS + " " + WORDS.substr(0, 60) : "yes");
    const POINT begin{g_tboxesPrev.back().r.left + 5, g_tboxesPrev.back().r.top + 8};
    move(begin);
    rest();
    ASSERT_EQ(g_hbMid, 4);
    ASSERT_LT(g_hbRect.bottom, begin.y);
    const POINT flame{g_hbRect.left + 20, middle(g_hbRect).y};
    // Ten equal steps on a straight line, the last one exactly on the button. At that height the
    // pointer is level with message 3, which must not take over the buttons.
    for (int i = 1; i <= 10; i++)
        move({begin.x + (flame.x - begin.x) * i / 10, begin.y + (flame.y - begin.y) * i / 10});
    EXPECT_EQ(g_hbMid, 4);
    move({begin.x, flame.y}); // now the pointer is on the row above
    rest();
    EXPECT_EQ(g_hbMid, 3);
}

TEST_F(ChatActions, MessageButtonsDoNotCoverPlayWhileAVoiceMessageLoads) {
    say(WORDS + " " + ADDRESS);
    say("", file({"f", "voice-message.ogg", "9", "0", "0", "0", "0"}));
    for (int width : {1200, 1000, 940}) {
        resize(width, 800);
        const RECT time = find("0:00").value_or(RECT{});
        const int left = g_tboxesPrev.back().r.left + 11;
        // The play button has no text to find, so its square of 36 pixels is reckoned from the
        // left edge of the last text box and the top of the time.
        const RECT play{left, time.top + 11, left + 36, time.top + 47};
        for (int x = left + 60; x < time.right + 100; x += 40)
            for (int y : {5, 30, 50}) {
                move({20, 790});
                move({x, time.top + y});
                rest();
                RECT common;
                ASSERT_FALSE(IntersectRect(&common, &play, &g_hbRect)) << width << ", " << x << ", " << y;
            }
    }
}

TEST_F(ChatActions, APressedButtonActsOnItsMessageWhenTheListMoves) {
    for (int i = 0; i < 4; i++) say(WORDS);
    move({g_tboxesPrev[2].r.left + 5, g_tboxesPrev[2].r.top + 8});
    rest();
    ASSERT_EQ(g_hbMid, 3);
    const POINT flame{g_hbRect.left + 20, middle(g_hbRect).y};
    sent();
    press(flame);
    // Three more messages move the rows under the held button. The release comes at the same
    // point, so the action must remember the message it was pressed on.
    for (int i = 0; i < 3; i++) say(WORDS);
    release(flame);
    const std::vector<Pkt> packets = sent();
    ASSERT_EQ(packets.size(), 1u);
    EXPECT_EQ(packets[0].type + packets[0].g("mid"), "react3");
}

TEST_F(ChatActions, AReactionShowsImmediatelyAndIsRemovedWhenRefused) {
    const std::string thumb = "\U0001F44D";
    // Keeps the search for a count inside the chat, as digits may be drawn elsewhere in the window
    // too.
    const RECT chat{300, 0, 900, 740};
    say("hello");
    say("there", {{"rx", thumb + "\x1F"
                                 "2,3"}});
    auto count = [&](const char* n) { return bool(find(n, chat)); };
    react(1, thumb);
    frame();
    ASSERT_TRUE(count("1"));
    click(middle(*find("1", chat)));
    EXPECT_FALSE(count("1")) << "the second click removes the reaction";
    react(2, thumb);
    frame();
    EXPECT_TRUE(count("3"));
    std::string asked;
    for (const Pkt& p : sent()) asked += p.g("mid") + p.g("on") + " ";
    // Message id and state run together: 1 on, 1 off, 2 on.
    EXPECT_EQ(asked, "11 10 21 ");
    // One refusal for each of the three requests; message 2 falls back from 3 to the 2 reactions
    // that it came with.
    for (int i = 0; i < 3; i++) receive("error", {{{"ctx", "react"}, {"msg", "You can't do that here."}}});
    frame();
    EXPECT_TRUE(count("2"));
}

TEST_F(ChatActions, ALinkCanBeOpenedAndSelectedAndHasItsMessagesMenu) {
    say("see https://example.org/a/long/way and ask @tovi or ||not||");
    const RECT link = *find("https://example.org/a/long/way"), name = *find("@Tovi");
    for (POINT at : {middle(link), middle(name), POINT{name.right + 40, middle(name).y}}) {
        rightClick(at);
        EXPECT_TRUE(find("Copy text")) << at.x;
        key(VK_ESCAPE);
    }
    const POINT begin{link.left + 1, middle(link).y};
    // From the first to the last letter of the link. A drag selects, so releasing on the link must
    // not ask to open it.
    drag(begin, {link.right - 1, begin.y});
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_EQ(selText(), L"https://example.org/a/long/way");
    rightClick(begin);
    click("Copy selection");
    EXPECT_EQ(qv_clipboardText(), "https://example.org/a/long/way");
    drag(begin, {begin.x + 5, begin.y + 3});
    EXPECT_EQ(g_mo.kind, Mo::Confirm) << "a slip of a few pixels is still a click";
}

TEST_F(ChatActions, TypedTextReturnsToTheComposer) {
    say("hello there");
    const POINT word = middle(*find("hello there")), author = middle(*find("Tovi", {0, 0, 700, 800}));
    auto card = [&] {
        // The card is opened from the same place several times, so the mark left by its last
        // closing is cleared first.
        g_closedAnchor = {};
        click(author);
    };
    auto box = [&] { return middle(find("Message @tovi").value_or(RECT{})); };
    const struct {
        const char* what;
        std::function<void()> act;
    } acts[] = {
        {"a selected word",
         [&] { SendMessageW(g_hwnd, WM_LBUTTONDBLCLK, 0, MAKELPARAM(word.x, word.y)), release(word); }},
        {"selected words",
         [&] {
             drag({word.x - 20, word.y}, {word.x + 20, word.y});
         }},
        {"a card's box that was left", [&] { card(), click(box()), key(VK_ESCAPE), key(VK_ESCAPE); }},
        {"a search", [&] { fill(FIELD_MESSAGE_SEARCH, "boat"), click(word); }},
        {"results that were closed",
         [&] {
             fill(FIELD_MESSAGE_SEARCH, "boat");
             key(VK_RETURN);
             key(VK_ESCAPE);
             g_closedAnchor = {};
         }},
    };
    qv_copy("pasted");
    // Each act runs twice from an empty composer, once before typing and once before pasting.
    // Return comes before the letters to show that it sends nothing and that they still reach the
    // composer.
    for (const auto& [what, act] : acts) {
        act();
        key(VK_RETURN);
        type("abc");
        EXPECT_EQ(composer(), "abc") << what;
        closeOverlays(OV_ANCHORED);
        fset(FIELD_COMPOSER, L"");
        act();
        key('V', CTRL);
        EXPECT_EQ(composer(), "pasted") << what;
        key(VK_TAB);
        type(".");
        EXPECT_EQ(composer(), "pasted.") << "Tab leaves the focus in the composer";
        closeOverlays(OV_ANCHORED);
        fset(FIELD_COMPOSER, L"");
    }
    for (const Pkt& p : sent()) EXPECT_NE(p.type, "msg_send");

    card();
    click(POINT{box().x, box().y - 50}); // where the box was before the profile arrived
    key('V', CTRL);
    EXPECT_TRUE(find("pasted")) << "into the card";
    EXPECT_EQ(composer(), "");
}

// ---- where the next letters go, and what a click closes ----

TEST_F(Composer, KeysTypedIntoACardDoNotReachTheComposer) {
    type("a draft");
    openProfileCard(2, 7, {100, 100, 120, 120});
    receive("profile", {{{"uid", "2"}, {"name", "alba"}}});
    frame();
    click("Message @alba");
    type("psst");
    SendMessageW(g_hwnd, WM_KEYDOWN, VK_TAB, 1);
    // The card's box has no window of its own: the main window holds the focus while letters go
    // into the card, also after Tab.
    EXPECT_EQ(GetFocus(), g_hwnd);
    // Return leads to the conversation with alba, so the draft must be back when channel 5 is
    // selected again.
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    EXPECT_EQ(text(), ""); // the composer of the new conversation
    selectChannel(5);
    EXPECT_EQ(text(), "a draft");
}

TEST_F(Composer, AFieldHiddenByACallGetsTheKeyboardBack) {
    openModal(Mo::Status);
    frame();
    ASSERT_EQ(GetFocus(), g_f[FIELD_DIALOG].hwnd);
    showRing(20, 2);
    frame();
    // Makes sure that the call really hid the field; otherwise the check of the focus would prove
    // nothing.
    ASSERT_FALSE(g_f[FIELD_DIALOG].shown);
    closeRing();
    frame();
    EXPECT_EQ(GetFocus(), g_f[FIELD_DIALOG].hwnd);
}

TEST_F(Composer, TypingContinuesAfterAClickOnNothing) {
    type("a");
    click("# dev"); // the heading of the channel
    type("b");
    EXPECT_EQ(ftext(FIELD_COMPOSER), L"ab");
}

TEST_F(Composer, TheSecondHalfOfADoubleClickLeavesTheDialogOpen) {
    // The height of the button is not known, so the pointer goes down the rail in steps of 20
    // pixels until its name shows.
    POINT plus{42, 0}; // in the server rail
    while (!shows("Add a server") && plus.y < g_H) move({plus.x, plus.y += 20});
    doubleClick(plus, [] {});
    EXPECT_EQ(g_mo.kind, Mo::AddServer);
    click(plus); // beside the dialog
    EXPECT_EQ(g_mo.kind, Mo::None);

    doubleClick({5, 5}, [] { receive("invite", {{{"code", "abc"}}}); }); // opened by the answer to the first click
    EXPECT_EQ(g_mo.kind, Mo::Invite);
}

TEST_F(Composer, TakesNoKeysBetweenTheOpeningOfADialogAndItsFirstFrame) {
    type("draft");
    openModal(Mo::Image);
    MainWindow::type("x");
    EXPECT_EQ(text(), "draft");
    MainWindow::key(VK_ESCAPE);
    openModal(Mo::Image);
    MainWindow::key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    MainWindow::key(VK_ESCAPE);
    // This dialog has a field, so early letters must arrive there and not in the draft.
    openModal(Mo::Status);
    MainWindow::type("away");
    EXPECT_EQ(fstr(FIELD_DIALOG), "away");
    EXPECT_EQ(text(), "draft");
}

TEST_F(Composer, PanelsOfAChannelCloseWithIt) {
    const std::pair<const char*, std::function<void()>> panels[] = {
        {"GIFs",
         [] {
             openGifPanel({300, 700, 340, 740}, 5);
         }},
        {"search", [] { msgSearch(5); }},
        {"pins",
         [] {
             openPins(5, {700, 20, 740, 60});
         }},
    };
    for (const auto& [name, open] : panels) {
        g_closedAnchor = {};
        open();
        frame();
        ASSERT_EQ(g_overlays.size(), 1u) << name;
        selectChannel(6); // as by a click on a notice
        EXPECT_TRUE(g_overlays.empty()) << name;
        selectChannel(5);
    }
}

TEST_F(Composer, AClickOnTheMagnifierFocusesTheSearch) {
    const RECT box = g_f[FIELD_MESSAGE_SEARCH].editRect;
    // The magnifier is outside the edit control, 16 pixels beyond its right edge, so the click
    // does not hit the control itself.
    click(POINT{box.right + 16, (box.top + box.bottom) / 2});
    MainWindow::type("ab");
    EXPECT_EQ(fstr(FIELD_MESSAGE_SEARCH), "ab");
    EXPECT_EQ(text(), "");
}

TEST_F(ChatActions, TextAfterCtrlFIsSearchedForAndNotPosted) {
    say("hello");
    const POINT author = middle(*find("Tovi", {0, 0, 700, 800}));
    const std::pair<const char*, std::function<void()>> places[] = {
        {"the composer", [] { SetFocus(g_f[FIELD_COMPOSER].hwnd); }},
        {"the search", [] { SetFocus(g_f[FIELD_MESSAGE_SEARCH].hwnd); }},
        {"no field", [] { SetFocus(g_hwnd); }},
        {"a card's box", [&] { g_closedAnchor = {}, click(author), click("Message @tovi"); }},
    };
    for (const auto& [place, go] : places) {
        go();
        key('F', CTRL);
        type("boat");
        key(VK_RETURN);
        const Pkt asked = sent().back();
        EXPECT_EQ(asked.type + " " + asked.g("q"), "msg_search boat") << place;
        closeOverlays(OV_ANCHORED);
    }
    openModal(Mo::Status);
    key('F', CTRL);
    type("away");
    EXPECT_EQ(fstr(FIELD_DIALOG), "away") << "a dialog keeps the keyboard";
}

TEST_F(ChatActions, TheWheelScrollsALongTextAndOtherwiseTheMessages) {
    for (int i = 0; i < 60; i++) say("line");
    HWND field = g_f[FIELD_COMPOSER].hwnd;
    auto turn = [&](int notches) {
        // The wheel message goes to the composer's window while the pointer is over the messages;
        // its position must be in screen coordinates.
        const RECT list = toScreen({600, 400, 600, 400});
        SendMessageW(field, WM_MOUSEWHEEL, MAKEWPARAM(0, notches * 120), MAKELPARAM(list.left, list.top));
        return SendMessageW(field, EM_GETFIRSTVISIBLELINE, 0, 0);
    };
    for (int lines : {1, 8, 21}) {
        // The composer shows eight lines, and a notch moves three. With 21 lines, 13 are hidden:
        // nine notches down stop at 13, and two up lead to 7. With one or eight lines nothing is
        // hidden, so the messages scroll instead.
        const int hidden = std::max(lines - 8, 0);
        g_scrollTo[SCROLL_MESSAGES] = 0;
        fset(FIELD_COMPOSER, std::wstring(size_t(lines - 1), L'\n'));
        frame();
        EXPECT_EQ(turn(-9), hidden) << lines;
        EXPECT_EQ(turn(2), std::max(hidden - 6, 0)) << lines;
        EXPECT_EQ(g_scrollTo[SCROLL_MESSAGES] > 0, !hidden) << lines;
    }
}

TEST_F(ChatActions, FieldsInPopupsSupportTheUsualKeys) {
    auto edits = [this] {
        frame();
        type("boat");
        // The keys build on each other: sea replaces the selected boat, t goes in before its a,
        // and Home, Delete and S turn seta into Seta.
        key('A', CTRL);
        type("sea");
        key(VK_LEFT);
        type("t");
        key(VK_HOME);
        key(VK_DELETE);
        type("S");
        return shows("Seta");
    };
    g_gifsOn = true;
    openGifPanel({500, 600, 534, 634}, 5);
    EXPECT_TRUE(edits());
    key(VK_ESCAPE);
    openProfileCard(2, 7, {100, 100, 120, 120});
    frame();
    click("Message @tovi");
    EXPECT_TRUE(edits());
    EXPECT_EQ(composer(), "");
}
