// Long names beside tags and badges: the name is shortened. QV_TOUR=1 also saves pictures in build/shots.
#include "app/main_window.h"

#include "base/text.h"
#include "messages/navigation.h"
#include "people/card.h"
#include "servers/home.h"
#include "ui/testwindow.h"

struct Names : MainWindow {};

TEST_F(Names, AreShortenedBesideARoleTag) {
    const std::string LONG_NAME = "Maximiliane von der Heydenreich-Lindemann";
    LONG at = 400;
    // Twelve capital W make a very wide tag, so the name has to give way even more than beside the
    // first one.
    for (const char* tag : {"Skipper", "WWWWWWWWWWWW"}) {
        receive("ready",
                {{{"k", "u"}, {"uid", "2"}, {"name", "max"}, {"display", LONG_NAME}, {"status", "online"}},
                 {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "2"}, {"crown", "1"}, {"boosted", "1"}},
                 {{"k", "r"}, {"rid", "70"}, {"gid", "7"}, {"name", "Crew"}, {"tag", tag}, {"icon", "3"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "1"}},
                 {{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"roles", "70"}},
                 {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}},
                 {{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "Lounge"}, {"type", "voice"}},
                 {{"k", "v"}, {"uid", "2"}, {"cid", "6"}, {"stream", "1"}}});
        selectChannel(5);
        receive("history", {{{"cid", "5"}}, {{"cid", "5"}, {"mid", "9"}, {"uid", "2"}, {"content", "hello"}}});
        frame();
        const RECT list{g_W - 264, 0, g_W, g_H};
        // The tag is looked up first, because the search for LIVE depends on it: it starts 20
        // pixels above the tag, so a badge in a higher row isn't taken for this one. With a tag at
        // y = 200, the search covers y = 180 and below.
        auto mark = find(tag, list), live = find("LIVE", {list.left, mark ? mark->top - 20 : 0, list.right, g_H});
        ASSERT_TRUE(mark && live) << tag;
        EXPECT_TRUE(mark->right <= live->left || mark->top >= live->bottom) << tag;
        // The width of the tag's full text. A shortened tag would be narrower than this, in the
        // list and on the card alike.
        const int whole = textSize(F[FONT_TINY], W(tag));
        EXPECT_GE(mark->right - mark->left, whole) << tag;

        at += 50; // another place each time: a second click on the same place closes the card
        openProfileCard(2, 7, {at, 300, at + 20, 320});
        frame();
        ASSERT_FALSE(g_overlays.empty());
        RECT card;
        // The card is a window of its own, and GetWindowRect gives its place on the screen.
        // Subtracting the screen position of the main window's client origin turns it into the
        // coordinates that find uses.
        GetWindowRect(g_overlays.back()->hwnd, &card);
        POINT origin{};
        ClientToScreen(g_hwnd, &origin);
        OffsetRect(&card, -origin.x, -origin.y);
        mark = find(tag, card);
        ASSERT_TRUE(mark) << tag;
        EXPECT_LT(mark->right, card.right - px(8));
        EXPECT_GE(mark->right - mark->left, whole) << tag;
        for (int i : {0, 1, 2}) {
            theme(i);
            if (getenv("QV_TOUR")) picture("names_" + std::string(tag, 3) + std::to_string(i));
        }
        closeOverlays(~0);
    }
}

TEST_F(Names, TheCardOfAMemberWithManyRolesFitsTheScreen) {
    std::vector<Rec> records{{{"k", "u"}, {"uid", "2"}, {"name", "max"}, {"display", "Max"}},
                             {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}}};
    std::string all;
    // Ids and positions both run from 100 to 169, and the member's list becomes "100,101,...,169".
    // So Watch 169 has the highest position and Watch 100 the lowest, which the checks below rely
    // on.
    for (int i = 0; i < 70; i++) {
        const std::string rid = std::to_string(100 + i);
        records.push_back({{"k", "r"}, {"rid", rid}, {"gid", "7"}, {"name", "Watch " + rid}, {"pos", rid}});
        all += (i ? "," : "") + rid;
    }
    records.push_back({{"k", "m"}, {"gid", "7"}, {"uid", "2"}, {"roles", all}});
    receive("ready", records);
    receive("profile", {{{"uid", "2"}, {"name", "max"}}});
    openProfileCard(2, 7, {400, 300, 420, 320});
    for (int i = 0; i < 3; i++) frame();
    ASSERT_FALSE(g_overlays.empty());
    const RECT work = workArea({400, 300});
    EXPECT_LE(g_overlays.back()->h, work.bottom - work.top);
    // The role with the highest position has to be on the card and the one with the lowest is left
    // out, so the order decides what is dropped when the height is limited.
    EXPECT_TRUE(shows("Watch 169"));
    EXPECT_TRUE(shows("+"));
    EXPECT_FALSE(shows("Watch 100"));

    std::string bio;
    for (int i = 0; i < 90; i++) bio += "Line " + std::to_string(i) + "\n";
    receive("profile", {{{"uid", "2"}, {"name", "max"}, {"bio", bio}}});
    for (int i = 0; i < 3; i++) frame();
    const Overlay& card = *g_overlays.back();
    const auto box = find("Message @max");
    ASSERT_TRUE(box);
    EXPECT_LE(card.h, work.bottom - work.top);
    // With 90 lines of text the limit on the height mustn't cut off the lower end: the message box
    // still has to end above the card's bottom edge.
    EXPECT_LT(box->bottom, originOf(card.hwnd).y + card.h);
}

TEST_F(Names, ShowInFullInALaptopWindow) {
    const std::string friends[] = {"Maximilian Vogt", "Sophie-Marie Lang"};
    receive("ready", {{{"k", "u"}, {"uid", "2"}, {"display", friends[0]}, {"status", "online"}},
                      {{"k", "u"}, {"uid", "3"}, {"display", friends[1]}, {"status", "online"}},
                      {{"k", "f"}, {"uid", "2"}, {"state", "friend"}},
                      {{"k", "f"}, {"uid", "3"}, {"state", "friend"}},
                      {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}, {"owner", "1"}},
                      {{"k", "m"}, {"gid", "7"}, {"uid", "1"}},
                      {{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "Lounge"}, {"type", "voice"}}});
    // The search begins at x = 360, so the same name further left doesn't count. A name that isn't
    // found gives false, and the check fails without reading an empty result.
    auto isWhole = [this](const std::string& name, int font) {
        const auto r = find(name, {360, 0, g_W, g_H});
        return r && r->right - r->left >= textSize(F[font], W(name));
    };
    resize(1366, 768);
    goHome();
    g_friendTab = FriendPage::Online;
    frame();
    for (const std::string& name : friends) EXPECT_TRUE(isWhole(name, FONT_BODY_STRONG)) << name;
    resize(940, 640);
    // In the narrow window the channel's name has to fit into the title, and at 1366 pixels the
    // longer "Chat in Lounge" does, too.
    openVoiceChat(6);
    frame();
    EXPECT_TRUE(isWhole("Lounge", FONT_TITLE));
    resize(1366, 768);
    EXPECT_TRUE(isWhole("Chat in Lounge", FONT_TITLE));
}
