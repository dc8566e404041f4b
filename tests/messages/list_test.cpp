// The message list in a frame: it keeps still while things change around the reader, finds what a jump asks for, and
// its regions take the mouse in the right order.
#include "messages/view/list.h"

#include "app/shell.h"
#include "base/text.h"
#include "messages/view/menu.h"
#include "messages/view/richtext.h"
#include "messages/view/select.h"
#include "messages/view/toolbar.h"
#include "packets/support.h"
#include "servers/permissions.h"
#include "store/screen.h"
#include "ui/canvas.h"
#include "ui/drag.h"
#include "ui/ui.h"

namespace {

struct List : Store {
    static constexpr long long CID = 10;
    const RECT area{0, 50, 700, 550};
    Canvas canvas{700, 600};
    std::map<std::wstring, RECT> seen; // what the last frame drew inside the list
    int drawn(const std::wstring& text) const { return int(std::count(order.begin(), order.end(), text)); }
    std::vector<std::wstring> order;

    void SetUp() override {
        Store::SetUp();
        g_reducedMotion = true;
        g_mainCtx = {};
        g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = 0;
        g_newSince.clear();
        g_hbMid = g_flashMid = g_jumpMid = 0;
        receive("sync", {{{"k", "u"}, {"uid", "2"}, {"name", "tovi"}},
                         {{"k", "u"}, {"uid", "3"}, {"name", "ines"}},
                         {{"k", "g"}, {"gid", "5"}, {"name", "Harbour"}, {"owner", "1"}},
                         {{"k", "c"},
                          {"cid", "10"},
                          {"gid", "5"},
                          {"name", "general"},
                          {"type", "text"},
                          {"perms", std::to_string(Perm::AddReactions)}}});
        g_selChan = CID;
        sent();
    }
    void TearDown() override {
        g_reducedMotion = false;
        g_mainCtx = {};
        rtFontsReset();
        Store::TearDown();
    }

    static Rec message(int mid, const std::string& content, int uid = 2, long long ts = 0) {
        return {{"cid", "10"},
                {"mid", std::to_string(mid)},
                {"uid", std::to_string(uid)},
                {"ts", std::to_string(ts ? ts : 1790000000000LL + mid * 1000)},
                {"content", content}};
    }
    // Lines "m<id>", each third of them higher than the others.
    static void page(int from, int to, bool more) {
        std::vector<Rec> records{{{"cid", "10"}, {"more", more ? "1" : "0"}}};
        for (int mid = from; mid <= to; mid++)
            records.push_back(message(mid, "m" + std::to_string(mid) + (mid % 3 ? "" : "\n# more\nof it")));
        receive("history", std::move(records));
    }
    void paint() {
        seen.clear();
        order.clear();
        g_textTap = [this](const std::wstring& text, const RECT& r) {
            if (r.bottom <= area.top || r.top >= area.bottom) return;
            seen[text] = r;
            order.push_back(text);
        };
        g_mainCtx.hits.clear();
        g_scrollAreas.clear();
        paintMessages(area, CID);
        g_textTap = {};
    }
    void scrollTo(float offset) {
        g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = offset;
        paint();
    }
    int y(const std::wstring& text) { return seen.count(text) ? int(seen[text].top) : -1; }
    void click(int x, int yy) {
        int i = hitIndexAt({x, yy});
        ASSERT_GE(i, 0);
        auto action = g_mainCtx.hits[size_t(i)].click;
        if (action) action.run(g_mainCtx.hits[size_t(i)].rect);
    }
};

} // namespace

TEST_F(List, TheReaderStaysOnTheSameLine) {
    page(101, 160, true);
    paint();
    ASSERT_TRUE(seen.count(L"m160"));
    receive("msg", {message(161, "m161")});
    paint();
    EXPECT_TRUE(seen.count(L"m161")) << "at the bottom the new message shows";

    scrollTo(600);
    const std::wstring line = order[order.size() / 2];
    const int before = y(line);
    auto stays = [&](const char* what) {
        paint();
        EXPECT_EQ(y(line), before) << what;
        paint();
        EXPECT_EQ(y(line), before) << what << ", a frame later";
    };
    ASSERT_GT(before, 0) << U(line);
    receive("msg", {message(162, "a new one\nof two lines")});
    page(41, 100, true);
    stays("a new message and an older page between two frames");
    Rec changed = message(158, "m158 grew\n## by\nsome\nlines");
    changed["rx"] = "\U0001F44D\x1F"
                    "3";
    receive("msg_update", {changed});
    stays("an edit and a reaction below the view");
    receive("msg_del", {{{"cid", "10"}, {"mid", "157"}}});
    stays("a deletion below the view");
}

TEST_F(List, TidyingMovesNothingThatShows) {
    page(101, 160, true);
    page(41, 100, true);
    for (float offset : {1500.0f, 0.0f}) {
        scrollTo(offset);
        paint();
        const std::wstring line = order[order.size() / 2];
        const int before = y(line);
        const size_t loaded = g_chan[CID].msgs.size();
        sent();
        Sleep(2);
        memoryCleanup(true);
        EXPECT_LT(g_chan[CID].msgs.size(), loaded);
        for (int i = 0; i < 2; i++, paint()) EXPECT_EQ(y(line), before);
        EXPECT_TRUE(sent().empty()) << "what was dropped is not wanted at once";
        page(41, 160 - int(g_chan[CID].msgs.size()), true);
    }
}

TEST_F(List, ANewConnectionBringsTheReaderBack) {
    page(101, 160, true);
    page(41, 100, true);
    paint();
    g_scr = Scr::Main;
    scrollTo(3000);
    const std::wstring line = order[order.size() / 2];
    receive("ready", {{{"k", "g"}, {"gid", "5"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "10"}, {"gid", "5"}, {"name", "general"}, {"type", "text"}}});
    paint();
    page(106, 165, true);
    for (int i = 0; i < 3; i++) paint();
    page(46, 105, true);
    for (int i = 0; i < 3; i++) paint();
    scrollTo(g_scrollTo[SCROLL_MESSAGES]);
    EXPECT_NEAR(y(line), (area.top + area.bottom) / 2, 80) << U(line);
    g_scr = Scr::Loading;
}

TEST_F(List, AsksForOlderPagesAlsoAfterARefusal) {
    page(101, 160, true);
    paint();
    EXPECT_TRUE(sent().empty());
    scrollTo(100000);
    std::vector<Pkt> asked = sent();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].g("before"), "101");
    paint();
    EXPECT_TRUE(sent().empty());
    g_chan[CID].askedAt -= 5000; // there was no answer
    paint();
    EXPECT_EQ(sent().size(), 1u);
}

TEST_F(List, AJumpLoadsPagesUntilTheMessageIsThere) {
    page(301, 360, true);
    paint();
    jumpTo(CID, 150);
    for (int oldest = 301; oldest > 121; oldest -= 60) {
        paint();
        paint();
        std::vector<Pkt> asked = sent();
        ASSERT_EQ(asked.size(), 1u) << "one page at a time";
        EXPECT_EQ(asked[0].g("before"), std::to_string(oldest));
        page(oldest - 60, oldest - 1, true);
    }
    paint();
    EXPECT_EQ(g_flashMid, 150);
    scrollTo(g_scrollTo[SCROLL_MESSAGES]);
    ASSERT_TRUE(seen.count(L"m150"));
    EXPECT_NEAR(y(L"m150"), (area.top + area.bottom) / 2, 60);

    jumpTo(CID, 7);
    paint();
    page(8, 120, false); // the last page, and it is not in it
    for (int i = 0; i < 3; i++) paint();
    ASSERT_EQ(g_toasts.size(), 1u);
    EXPECT_EQ(g_toasts[0].title, L"Message not found");
}

TEST_F(List, AJumpArrivesThoughWhatItPassesIsHigherThanItSeemed) {
    std::vector<Rec> records{{{"cid", "10"}, {"more", "0"}}};
    for (int mid = 1; mid <= 120; mid++) {
        std::string letters;
        for (int i = 0; i < mid % 7 * 30; i++) letters += mid % 2 ? "ill " : "WWWW ";
        records.push_back(message(mid, "m" + std::to_string(mid) + "\n" + letters));
    }
    receive("history", std::move(records));
    paint();
    jumpTo(CID, 28);
    paint();
    for (int frame = 0; frame < 200; frame++) { // as the offsets glide
        float& at = g_scroll[SCROLL_MESSAGES];
        float left = g_scrollTo[SCROLL_MESSAGES] - at;
        at = std::abs(left) < 0.5f ? g_scrollTo[SCROLL_MESSAGES] : at + left * 0.1f;
        paint();
    }
    EXPECT_NEAR(y(L"m28"), (area.top + area.bottom) / 2, 60);
    scrollTo(g_scrollTo[SCROLL_MESSAGES] + 100); // the reader moves on and is not taken back
    EXPECT_NEAR(y(L"m28"), (area.top + area.bottom) / 2 + 100, 60);
}

TEST_F(List, PeopleAreNamedWhereTheirMessagesBegin) {
    const long long T = 1790000000000;
    Rec answer = message(2, "b", 2, T + 1);
    answer["reply"] = "1";
    Rec plugin = message(2, "b", 2, T + 1), system = message(2, "b", 0, T + 1);
    plugin["pli"] = "9";
    plugin["pl"] = "tovi";
    system["kind"] = "1";
    const struct {
        const char* what;
        Rec second;
        int names;
    } cases[] = {
        {"seven minutes later", message(2, "b", 2, T + 420000), 1},
        {"a moment after that", message(2, "b", 2, T + 420001), 2},
        {"an answer", answer, 2},
        {"a plugin", plugin, 2},
        {"a system line", system, 1},
    };
    for (const auto& c : cases) {
        g_chan.clear();
        receive("history", {{{"cid", "10"}, {"more", "0"}}, message(1, "a", 2, T), c.second});
        paint();
        EXPECT_EQ(drawn(L"tovi"), c.names) << c.what;
        if (c.second.count("kind")) {
            receive("msg", {message(3, "c", 2, T + 2)});
            paint();
            EXPECT_EQ(drawn(L"tovi"), 2) << "the first message after a system line";
        }
    }
}

TEST_F(List, WhatIsSelectedIsCopiedAsItReads) {
    std::string wrapped = "one";
    for (int i = 0; i < 80; i++) wrapped += " word" + std::to_string(i * i);
    receive("history", {{{"cid", "10"}, {"more", "0"}},
                        message(1, wrapped),
                        message(2, "- a ||hidden|| point"),
                        message(3, "**last** one")});
    paint();
    ASSERT_EQ(g_tboxesPrev.size(), 3u);
    const RECT first = g_tboxesPrev.front().r, last = g_tboxesPrev.back().r;
    const POINT ends[2] = {{first.left, first.top + 1}, {last.right - 1, last.bottom - 1}};
    auto selected = [&](int from) {
        g_dragSession++;
        selDrag(ends[from].x, ends[from].y);
        selDrag(ends[1 - from].x, ends[1 - from].y);
        return U(selText());
    };
    EXPECT_EQ(selected(0), wrapped + "\n\u2022 a  point\nlast one");
    EXPECT_EQ(selected(1), selected(0)) << "also from the end to the beginning";
    g_revealed.insert(spoilerKey(2, 0));
    EXPECT_EQ(selected(0), wrapped + "\n\u2022 a hidden point\nlast one");
    g_revealed.clear();
    selClear();
}

TEST_F(List, TextReadFromTheRightStaysInOrderAcrossStyles) {
    const std::wstring one = L"\u05D0\u05D1\u05D2", two = L"\u05D3\u05D4", three = L"\u05D5\u05D6";
    const std::string styled = U(one) + " **" + U(two) + "** " + U(three);
    Rec arrival = message(3, U(one) + " joined");
    arrival["kind"] = "1";
    receive("history", {{{"cid", "10"}, {"more", "0"}},
                        message(1, styled + " `x` *y*"),
                        message(2, "in English " + styled + " `x` *y*"),
                        arrival});
    paint();
    auto places = [](int i) {
        std::map<std::wstring, int> x;
        for (const RtPiece& p : g_chan[CID].msgs[size_t(i)].layout->pieces) x[W(trim(U(p.text)))] = p.x;
        return x;
    };
    auto hebrew = places(0), english = places(1);
    EXPECT_GT(hebrew[one], hebrew[two]);
    EXPECT_GT(hebrew[two], hebrew[three]);
    EXPECT_GT(hebrew[three], hebrew[L"x"]);
    EXPECT_GT(english[L"y"], english[L"x"]);
    EXPECT_GT(english[L"x"], english[three]);
    EXPECT_GT(places(2)[L"joined"], places(2)[one]) << "a system line is an English sentence";

    const TBox& box = g_tboxesPrev.front(); // the right end is where reading and selecting begin
    const RtPiece& first = box.layout->pieces[0];
    int right = box.x + first.x + first.w, y = box.y + first.y + 2;
    g_dragSession++;
    selDrag(right + 1, y);
    selDrag(right - pieceCharX(first, 2), y);
    EXPECT_EQ(selText(), one.substr(0, 2));
    selClear();
}

TEST_F(List, AnAddressWithWordsOfBothDirectionsIsOneButton) {
    receive(
        "history",
        {{{"cid", "10"}, {"more", "0"}},
         message(
             1,
             U(L"\u05D0\u05D1 https://example.org/\u05D2\u05D3\u05D4/\u05D5\u05D6/page \u05D7\u05D8 `\u05D0 = b`"))});
    paint();
    const TBox& box = g_tboxesPrev.front();
    std::map<int, std::set<int>> buttons; // by the link
    for (const RtPiece& p : box.layout->pieces)
        buttons[p.link].insert(hitIndexAt({box.x + p.x + p.w / 2, box.y + p.y + p.h / 2}));
    EXPECT_EQ(buttons[0].size(), 1u);
    EXPECT_EQ(buttons[-1].size(), 1u);
    EXPECT_NE(buttons[0], buttons[-1]);
}

TEST_F(List, LongWordsOfAllScriptsStayInTheirLinesWithWholeLetters) {
    auto many = [](const std::wstring& part) {
        std::wstring all;
        for (int i = 0; i < 150; i++) all += part;
        return all;
    };
    const wchar_t accent = 0x301;
    for (const std::wstring& word : {many(L"a"), many(L"\u05E9"), many(L"\u0645"), many(std::wstring(L"e") + accent),
                                     many(L"b") + L"\U0001F44D" + many(L"c")}) {
        auto layout = rtLayout(word, 300, false);
        std::wstring whole;
        for (const RtPiece& p : layout->pieces) {
            EXPECT_LE(p.x + p.w, 300) << U(p.text);
            EXPECT_NE(p.text[0], accent) << "torn from its letter";
            whole += p.text;
        }
        EXPECT_EQ(whole, word);
    }
}

TEST_F(List, AFewEmojiAreLarge) {
    auto height = [&](int count, const char* more) {
        std::string text;
        for (int i = 0; i < count; i++) text += "\U0001F44D\U0001F3FD ";
        g_chan.clear();
        receive("history", {{{"cid", "10"}, {"more", "0"}}, message(1, text + more)});
        paint();
        return g_chan[CID].msgs[0].layout->pieces[0].h;
    };
    EXPECT_EQ(height(27, ""), 44);
    EXPECT_EQ(height(28, ""), 22);
    EXPECT_EQ(height(1, "a"), 22);
}

TEST_F(List, NothingIsPinnedWithoutAConnection) {
    g_net.state = NET_DOWN;
    setPinned(1, true);
    ASSERT_EQ(g_toasts.size(), 1u);
    EXPECT_EQ(g_toasts[0].title, L"Not sent");
    EXPECT_TRUE(sent().empty());
}

TEST_F(List, TheToolbarLiesOverEverythingElse) {
    page(1, 40, false);
    receive("msg", {message(41, "||hidden|| https://example.org/a")});
    g_mainCtx.mouseInside = true;
    paint();
    for (const Hit& h : g_mainCtx.hits)
        EXPECT_TRUE(h.rect.top >= area.top && h.rect.bottom <= area.bottom) << "regions end with the list";

    RECT link = seen[L"https://example.org/a"];
    click(link.left + 3, link.top + 3);
    EXPECT_EQ(g_mo.kind, Mo::Confirm) << "a link wins over the text around it";
    g_mo = {};

    // There is no room for the toolbar above the first row: it reaches down over the next one.
    scrollTo(500);
    scrollTo(500 + area.top + 3 - float(y(L"m20")));
    ASSERT_EQ(y(L"m20"), area.top + 3);
    g_mainCtx.mouse = {300, area.top + 4};
    paint();
    ASSERT_EQ(g_hbMid, 20);
    g_mainCtx.mouse = {g_hbRect.left + 20, g_hbRect.bottom - 6};
    ASSERT_GT(g_mainCtx.mouse.y, y(L"m21"));
    paint();
    EXPECT_EQ(g_hbMid, 20) << "the row stays hovered";
    sent();
    click(g_mainCtx.mouse.x, g_mainCtx.mouse.y);
    std::vector<Pkt> packets = sent();
    ASSERT_EQ(packets.size(), 1u);
    EXPECT_EQ(packets[0].type + packets[0].g("mid"), "react20");
}

TEST_F(List, LinksAndFileNamesCannotTurnTheirLettersAround) {
    const std::wstring link = L"https://\u202E@evil.example/elpmaxe.knab",
                       honest = L"https://[U+202E]@evil.example/elpmaxe.knab";
    EXPECT_EQ(rtLayout(link, 2000, false)->pieces.at(0).text, honest);
    openLink(link);
    EXPECT_LT(g_mo.body.find(L"\n\nevil.example\n\n"), g_mo.body.find(honest)) << "where it leads comes first";
    EXPECT_NE(g_mo.body.find(honest), std::wstring::npos);
    Msg m = makeMsg({{"att", U(L"f\x1Fphoto\u202Egnp.exe\x1F") + "9\x1F"
                                                                 "0\x1F"
                                                                 "0\x1F"
                                                                 "0\x1F"
                                                                 "0"}});
    EXPECT_EQ(m.att.at(0).wname, L"photo[U+202E]gnp.exe");
}

TEST_F(List, AnEndlessWordTakesTimeInProportion) {
    auto cost = [](size_t letters) {
        std::wstring word;
        for (size_t i = 0; i < letters; i++) word += wchar_t(L'a' + (i * i + i / 7 + letters) % 26);
        clock_t began = clock();
        rtLayout(word, 300, false);
        return clock() - began;
    };
    clock_t few = cost(3000);
    EXPECT_LT(cost(30000), 30 * few); // a hundred times as much when each line measures the rest
}
