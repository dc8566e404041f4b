// The message list in a frame: it does not move when things change around the reader, jumps find their message, and its
// regions take the mouse in the right order.
#include "messages/view/list.h"

#include <deque>
#include <random>
#include <set>

#include "app/shell.h"
#include "base/text.h"
#include "messages/view/jumps.h"
#include "messages/view/menu.h"
#include "messages/view/richtext.h"
#include "messages/view/select.h"
#include "messages/view/toolbar.h"
#include "modals/asked.h"
#include "packets/support.h"
#include "store/permissions.h"
#include "store/screen.h"
#include "ui/canvas.h"
#include "ui/drag.h"
#include "ui/ui.h"
#include "ui/writing.h"

namespace {

// Draws the list into a canvas, without a window, and notes the texts drawn. A test changes the
// store with receive(), calls paint() and compares positions.
struct List : Store {
    static constexpr long long CID = 10;
    RECT area{0, 50, 700, 550};
    Canvas canvas{700, 600};
    std::map<std::wstring, RECT> seen; // texts that the last frame drew inside the list
    int drawn(const std::wstring& text) const { return int(std::count(order.begin(), order.end(), text)); }
    std::vector<std::wstring> order;

    void SetUp() override {
        Store::SetUp();
        g_reducedMotion = true;
        // These globals keep what an earlier test left: regions, scroll position, hovered row,
        // flash and pending jump.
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
        // Drops the packets of the setup, so that the first sent() of a test returns its own.
        sent();
    }
    void TearDown() override {
        g_reducedMotion = false;
        g_mainCtx = {};
        rtFontsReset();
        Store::TearDown();
    }

    // Without a time the id sets it: message 41 is from 1790000041000, one second after message
    // 40. So numbered messages are close enough in time to stand under one author's name.
    static Rec message(int mid, const std::string& content, int uid = 2, long long ts = 0) {
        return {{"cid", "10"},
                {"mid", std::to_string(mid)},
                {"uid", std::to_string(uid)},
                {"ts", std::to_string(ts ? ts : 1790000000000LL + mid * 1000LL)},
                {"content", content}};
    }
    // Receives a page of messages "m<id>"; every third one is higher than the others.
    static void page(int from, int to, bool more) {
        // The first record describes the page, the messages follow in ascending order.
        std::vector<Rec> records{{{"cid", "10"}, {"more", more ? "1" : "0"}}};
        for (int mid = from; mid <= to; mid++) records.push_back(numbered(mid));
        receive("history", std::move(records));
    }
    static Rec numbered(int mid) {
        return message(mid, "m" + std::to_string(mid) + (mid % 3 ? "" : "\n# more\nof it"));
    }
    void paint() {
        seen.clear();
        order.clear();
        // Texts that lie wholly outside the list are left out; one that is cut by its edge still
        // counts as seen.
        g_textTap = [this](const std::wstring& text, const RECT& r) {
            if (r.bottom <= area.top || r.top >= area.bottom) return;
            seen[text] = r;
            order.push_back(text);
        };
        // paintMessages() adds its regions, so those of the last frame must go first.
        g_mainCtx.hits.clear();
        g_scrollAreas.clear();
        paintMessages(area, CID);
        g_textTap = {};
    }
    void scrollTo(float offset) {
        // Sets the position and its target together, so no animation is left to run. The offset
        // counts from the end: 0 shows the newest loaded message, larger values show older ones.
        g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = offset;
        paint();
    }
    int y(const std::wstring& text) { return seen.count(text) ? int(seen[text].top) : -1; }
    void click(int x, int yy) {
        int i = hitIndexAt({x, yy});
        ASSERT_GE(i, 0);
        // A copy, because the action may change the list of regions while it runs.
        auto action = g_mainCtx.hits[size_t(i)].click;
        if (action) action.run(g_mainCtx.hits[size_t(i)].rect);
    }
};

// A channel with a long history. The service answers only when the test calls answer().
struct LongHistory : List {
    std::set<int> there; // ids of the service's messages
    std::deque<std::string> asked;

    void SetUp() override {
        List::SetUp();
        forgetRequests();
        g_net.sent = noteRequest;
    }
    void TearDown() override {
        g_net.sent = {};
        List::TearDown();
    }
    // Answers the oldest request for a page. Returns its `before`.
    std::optional<std::string> answer() {
        // sent() hands over each packet once, so requests wait in `asked` until their turn;
        // several may be pending.
        for (const Pkt& p : sent())
            if (p.type == "history") asked.push_back(p.g("before"));
        if (asked.empty()) return {};
        const std::string before = asked.front();
        asked.pop_front();
        // A page ends just before the asked id, whether or not that message still exists; an empty
        // id means the newest page. With messages 1 to 400, 151 yields 101 to 150.
        auto at = before.empty() ? there.end() : there.lower_bound(std::stoi(before));
        std::vector<Rec> page;
        while (at != there.begin() && page.size() < 50) page.push_back(numbered(*--at));
        // The page was collected backwards from its newest message. The header is added last, so
        // reversing puts it first and the ids in ascending order.
        page.push_back({{"cid", "10"}, {"more", at == there.begin() ? "0" : "1"}});
        std::ranges::reverse(page);
        receive("history", std::move(page));
        return before;
    }
    void settle() {
        // Drawing can ask for further pages, so drawing and answering take turns until nothing is
        // asked any more. Then the scroll goes straight to its target, as no animation runs here.
        do paint();
        while (answer());
        scrollTo(g_scrollTo[SCROLL_MESSAGES]);
    }
    void open() {
        loadNewest(CID);
        settle();
    }
    void write(int mid) {
        there.insert(there.end(), mid);
        receive("msg", {numbered(mid)});
    }
    void remove(int mid) {
        there.erase(mid);
        receive("msg_del", {{{"cid", "10"}, {"mid", std::to_string(mid)}}});
    }
    void reconnect() {
        sent(); // pending requests never arrive
        asked.clear();
        forgetRequests();
        // `last` tells the client the newest id, from which it can see that messages are missing.
        // There must be at least one message, since rbegin() of an empty set cannot be read.
        receive("ready", {{{"k", "g"}, {"gid", "5"}, {"name", "Harbour"}},
                          {{"k", "c"},
                           {"cid", "10"},
                           {"gid", "5"},
                           {"name", "general"},
                           {"type", "text"},
                           {"last", std::to_string(*there.rbegin())}}});
    }
    std::vector<int> shown() const {
        std::vector<int> all;
        // The heading "more" also begins with m, so a digit must follow. The ids stay in the order
        // of drawing, with duplicates.
        for (const std::wstring& text : order)
            if (text.size() > 1 && text[0] == 'm' && iswdigit(wint_t(text[1])))
                all.push_back(std::stoi(text.substr(1)));
        return all;
    }
};

} // namespace

TEST_F(List, TheReaderStaysAtTheSameLine) {
    page(101, 160, true);
    paint();
    ASSERT_TRUE(seen.count(L"m160"));
    receive("msg", {message(161, "m161")});
    paint();
    EXPECT_TRUE(seen.count(L"m161")) << "at the bottom the new message shows";
    scrollTo(2);
    for (const int mid : {162, 163}) receive("msg", {numbered(mid)});
    paint();
    EXPECT_TRUE(seen.count(L"m163")) << "a touchpad may stop just above the end";

    // From here on the reader is above the end. Whatever grows or shrinks below the line changes
    // its distance from the end, so the scroll has to make up for it.
    scrollTo(600);
    const auto isMessage = [](const std::wstring& text) {
        return text.size() > 2 && text[0] == 'm' && iswdigit(text[1]);
    };
    // The first message from the middle of the drawn texts on, so that there are rows on both
    // sides of it.
    const std::wstring line = *std::find_if(order.begin() + std::ssize(order) / 2, order.end(), isMessage);
    const int before = y(line);
    // Looks at two frames, because a correction could come too late or be undone by the next one.
    auto stays = [&](const char* what) {
        paint();
        EXPECT_EQ(y(line), before) << what;
        paint();
        EXPECT_EQ(y(line), before) << what << ", a frame later";
    };
    ASSERT_GT(before, 0) << U(line);
    receive("msg", {message(164, "a new one\nof two lines")});
    page(41, 100, true);
    stays("a new message and an older page between two frames");
    Rec changed = message(158, "m158 grew\n## by\nsome\nlines");
    changed["rx"] = "\U0001F44D\x1F"
                    "3";
    receive("msg_update", {changed});
    stays("an edit and a reaction below the view");
    // Two ids before the line: this row lies above it and has to grow upwards.
    changed = numbered(std::stoi(line.substr(1)) - 2);
    changed["rx"] = "\U0001F44D\x1F"
                    "3";
    receive("msg_update", {changed});
    stays("a first reaction above the line");
    receive("msg_del", {{{"cid", "10"}, {"mid", "157"}}});
    stays("a deletion below the view");
    area.bottom -= 60; // the composer grows, or the row of a reply appears
    stays("a lower list");
    area.bottom += 60;
    stays("a higher one");
    scrollTo(0);
    area.bottom -= 60;
    paint();
    EXPECT_TRUE(seen.count(L"of two lines")) << "at the end of the list, its end stays in view";
}

TEST_F(List, NewMessagesAreAnnouncedWhenTheEndIsOutOfView) {
    page(101, 160, false);
    paint();
    scrollTo(100);
    EXPECT_FALSE(seen.count(L"Jump to present"));
    receive("msg", {message(161, "m161")});
    paint();
    EXPECT_TRUE(seen.count(L"Jump to present"));
}

TEST_F(List, FreeingMemoryMovesNothingInView) {
    page(101, 160, true);
    page(41, 100, true);
    for (float offset : {1500.0f, 0.0f}) {
        scrollTo(offset);
        paint();
        const std::wstring line = order[order.size() / 2];
        const int before = y(line);
        const size_t loaded = g_chan[CID].msgs.size();
        // Drops earlier requests, so that the check below sees those after the cleanup.
        sent();
        Sleep(2);
        memoryCleanup(true);
        EXPECT_LT(g_chan[CID].msgs.size(), loaded);
        for (int i = 0; i < 2; i++, paint()) EXPECT_EQ(y(line), before);
        EXPECT_TRUE(sent().empty()) << "dropped messages are not requested again immediately";
        // Brings back what was dropped for the next round. The newest messages are the ones kept:
        // if 70 are left, these are 91 to 160, and the page is 41 to 90.
        page(41, 160 - int(g_chan[CID].msgs.size()), true);
    }
}

TEST_F(List, OnlyPicturesInViewAreDrawn) {
    Rec photos = message(1, "look");
    // '|' stands for \x1F until the next line, since the 9 after it would be read as part of the
    // escape. Three pictures, 300 pixels high, are more than the 500 of the view hold.
    for (const char* fid : {"above", "half", "whole"}) photos["att"] += fid + std::string("|p.gif|9|1|400|300|0|\x1E");
    std::ranges::replace(photos["att"], '|', '\x1F');
    receive("history", {{{"cid", "10"}}, photos});
    paint();
    EXPECT_EQ(g_dl.count("above"), 0u) << "an animated picture would cause frames though it is out of view";
    EXPECT_EQ(g_dl.count("half") + g_dl.count("whole"), 2u);
}

// Otherwise they would count as read, also on the user's phone.
TEST_F(List, NewestMessagesLoadedBelowTheViewAreNotSeenYet) {
    page(1, 60, false);
    // Message 60 is now the last one loaded, with newer ones marked as missing. The page 51 to 100
    // overlaps it and closes the gap.
    g_chan[CID].missingFrom = 61;
    scrollTo(0);
    page(51, 100, true);
    // Loading alone must not count, neither before the next frame nor in it, as the new rows lie
    // below the view.
    EXPECT_FALSE(showsNewest(CID));
    paint();
    EXPECT_FALSE(seen.count(L"m100"));
    EXPECT_FALSE(showsNewest(CID));
    scrollTo(0);
    EXPECT_TRUE(showsNewest(CID));
}

TEST_F(List, AChannelThatIsNotLoadedYetHasNoMessageInView) {
    page(1, 60, false);
    g_chan[CID].missingFrom = 61;
    scrollTo(0);
    EXPECT_NE(messageInView(CID), 0);
    g_chan.clear(); // signed out
    paint();
    EXPECT_EQ(messageInView(CID), 0) << "a new connection would jump back to it";
}

TEST_F(LongHistory, ANewConnectionDoesNotMoveTheView) {
    for (int mid = 1; mid <= 160; mid++) there.insert(mid);
    open();
    scrollTo(1500);
    const std::wstring line = L"m" + std::to_wstring(shown()[shown().size() / 2]);
    const int before = y(line);
    while (there.size() < 400) there.insert(int(there.size()) + 1); // while there is no connection
    reconnect();
    // The position is checked in the frames between the answers too, since a page that moved the
    // view for just one frame would be seen as a jump.
    do {
        paint();
        EXPECT_EQ(y(line), before) << U(line);
    } while (answer());
    write(401);
    EXPECT_TRUE(hasUnread(CID)) << "the user has not seen it";
    showPresent();
    settle();
    EXPECT_TRUE(seen.count(L"m401"));
}

TEST_F(LongHistory, LoadedMessagesStayUntilTheNewPageArrives) {
    for (int mid = 1; mid <= 400; mid++) there.insert(mid);
    area.top = -4000; // the view shows more rows than a page has
    open();
    ASSERT_GT(shown().size(), 60u);
    for (const float offset : {0.0f, 300.0f}) {
        scrollTo(offset);
        const std::vector<int> before = shown();
        const std::wstring line = L"m" + std::to_wstring(before[before.size() / 2]);
        const int at = y(line);
        // After a new connection the pages, of up to 50 messages here, come one by one. Replacing
        // the rows by the first of them would leave part of this high view empty.
        reconnect();
        do {
            paint();
            EXPECT_EQ(shown(), before);
            EXPECT_EQ(y(line), at) << U(line);
        } while (answer());
    }
    scrollTo(0);
    for (int mid = 401; mid <= 403; mid++) there.insert(mid);
    reconnect();
    settle();
    EXPECT_EQ(shown().back(), 403) << "at the end of the list, new messages show";

    jumpTo(CID, 100);
    settle();
    const std::vector<int> before = shown();
    showPresent(); // and no answer comes
    paint();
    EXPECT_EQ(shown(), before);
}

TEST_F(LongHistory, ASlowJumpIsCancelledWhenTheUserGoesOn) {
    for (int mid = 1; mid <= 2000; mid++) there.insert(mid);
    open();
    const std::function<void()> acts[] = {[&] { scrollTo(200); }, [] { wroteByHand(); }};
    for (const auto& act : acts) {
        scrollTo(0);
        jumpTo(CID, 100);
        // The request stays unanswered. The hint may take a while to appear, so this draws for up
        // to two seconds, 200 times 10 milliseconds.
        for (int i = 0; i < 200 && !seen.count(L"Loading..."); i++, Sleep(10)) paint();
        EXPECT_TRUE(seen.count(L"Loading..."));
        act();
        paint();
        const std::vector<int> before = shown();
        // Now the late answer to the jump arrives, and it must not move the view any more.
        settle();
        EXPECT_EQ(shown(), before);
        EXPECT_FALSE(seen.count(L"Loading..."));
    }
}

TEST_F(List, RequestsOlderPagesAlsoAfterATimeout) {
    page(101, 160, true);
    paint();
    EXPECT_TRUE(sent().empty());
    // Far beyond the height of the list, so the view ends at its oldest message.
    scrollTo(100000);
    std::vector<Pkt> asked = sent();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].g("before"), "101");
    // The first request is still pending, so another frame must not repeat it.
    paint();
    EXPECT_TRUE(sent().empty());
    g_chan[CID].askedAt -= 5000; // there was no answer
    paint();
    EXPECT_EQ(sent().size(), 1u);
}

TEST_F(LongHistory, ARefusedPageIsRequestedAgainAfterAWhile) {
    g_channels[CID].perms = Perm::ReadHistory;
    for (int mid = 1; mid <= 160; mid++) there.insert(mid);
    loadNewest(CID);
    // The same refusal meets the newest page first and then, once that is loaded, the page before
    // it.
    for (const char* page : {"the first", "an older one"}) {
        SCOPED_TRACE(page);
        paint();
        ASSERT_EQ(sent().size(), 1u);
        receive("error", {{{"ctx", "history"}, {"msg", "Slow down."}}});
        scrollTo(100000);
        // No request may follow at once, and a refused page must not be taken for the beginning of
        // the channel.
        EXPECT_TRUE(sent().empty());
        EXPECT_FALSE(seen.count(L"This is the start of the #general channel."));
        g_chan[CID].askedAt -= 5000;
        paint();
        EXPECT_TRUE(answer());
        scrollTo(100000);
    }
    do scrollTo(100000);
    while (answer());
    paint();
    EXPECT_TRUE(seen.count(L"m1"));
}

TEST_F(LongHistory, AJumpShowsAMessageFarBackImmediately) {
    for (int mid = 1; mid <= 60000; mid++) there.insert(mid);
    open();
    jumpTo(CID, 150);
    paint();
    // The page before 151 ends with message 150 itself, so one answer is enough to show it,
    // however far back it is.
    EXPECT_EQ(answer(), "151");
    paint();
    EXPECT_EQ(g_flashMid, 150);
    EXPECT_TRUE(seen.count(L"m150"));
    settle();
    // Right after the first answer 150 was the last message of its page; the ones after it are
    // needed to bring it to the middle.
    EXPECT_NEAR(y(L"m150"), (area.top + area.bottom) / 2, 60) << "with the next ones below it";

    there.erase(30000);
    jumpTo(CID, 30000);
    settle();
    ASSERT_EQ(g_toasts.size(), 1u);
    EXPECT_EQ(g_toasts[0].title, L"Message not found");
    EXPECT_NEAR(y(L"m150"), (area.top + area.bottom) / 2, 60) << "the view has not moved";

    g_toasts.clear();
    jumpTo(CID, 40000);
    paint();
    // A refusal says nothing about whether the message exists, so it gets a title of its own.
    receive("error", {{{"ctx", "history"}, {"msg", "Slow down."}}});
    settle();
    ASSERT_EQ(g_toasts.size(), 1u);
    EXPECT_EQ(g_toasts[0].title, L"Something went wrong");

    click(350, area.bottom - 28); // "Jump to present"
    settle();
    EXPECT_TRUE(seen.count(L"m60000"));
    jumpTo(CID, 20000);
    paint();
    showPresent(); // as sending a message does
    settle();
    EXPECT_TRUE(seen.count(L"m60000")) << "the later request counts";
    jumpTo(CID, 20000);
    paint();
    // Drawing another channel drops the pending jump, so its answer must not move the view.
    paintMessages(area, 11);
    settle();
    EXPECT_TRUE(seen.count(L"m60000")) << "the user closed the channel and returns";
}

TEST_F(LongHistory, ANewPageBelowDoesNotMoveTheView) {
    for (int mid = 1; mid <= 2000; mid++) there.insert(mid);
    open();
    jumpTo(CID, 1000);
    settle();
    for (int page = 0; page < 3; page++) {
        for (int wheel = 0; wheel < 3; wheel++) scrollTo(0); // rows get their real height when they are drawn
        const int last = shown().back();
        const std::wstring line = L"m" + std::to_wstring(last);
        const int before = y(line);
        // Sets the offset without drawing, so the answer arrives while the view is at the end. The
        // new rows go below the last one, which must keep its place.
        g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = 0; // the wheel keeps turning
        ASSERT_TRUE(answer());
        paint();
        EXPECT_NEAR(y(line), before, 1) << U(line);
        settle();
    }
}

TEST_F(LongHistory, NewMessagesShowAfterAJumpToTheNewestOne) {
    for (int mid = 1; mid <= 400; mid++) there.insert(mid);
    open();
    // The jump to 400 brings the view to the end by another way than scrolling, and the client
    // must notice that nothing is missing below.
    for (const int mid : {100, 400}) {
        jumpTo(CID, mid);
        settle();
    }
    for (const int mid : {401, 402}) write(mid);
    paint();
    EXPECT_TRUE(seen.count(L"m402"));
}

// Whatever happens in any order: the messages on the screen are consecutive, and each one shows once.
TEST_F(LongHistory, TheViewNeverHasGapsOrDuplicates) {
    // A fixed seed gives the same random numbers in each run, so a failure can be repeated.
    std::mt19937 random(40);
    auto upTo = [&](int n) { return int(random() % unsigned(n)); };
    int newest = 0;
    // Ids grow by 1 to 9, and about once in 60 times by 400000.
    auto next = [&] { return newest += upTo(60) ? 1 + upTo(9) : 400000; }; // sometimes nobody writes for days
    while (there.size() < 2500) there.insert(next());
    open();
    // Picks a random point in the range of ids and takes the message at or before it. With 5, 9
    // and 400009, a point of 200000 gives 9. The first id is never above the point, so prev() has
    // something to return.
    auto any = [&] { return *std::prev(there.upper_bound(*there.begin() + upTo(newest))); };
    for (int step = 0; step < 500; step++) {
        std::string what;
        switch (upTo(12)) {
        case 0: what = "jump", jumpTo(CID, any()); break;
        case 1: what = "jump to nothing", jumpTo(CID, 1 + upTo(newest)); break;
        case 2: what = "present", showPresent(); break;
        case 3: what = "deletion", remove(any()); break;
        case 4: what = "message", write(next()); break;
        case 5:
            what = "new connection";
            // 0, 40 or 80 new messages and a deletion, none of which is announced to the client by
            // a packet of its own.
            for (int i = upTo(3) * 40; i > 0; i--) there.insert(next());
            there.erase(any());
            reconnect();
            break;
        case 6:
        case 7: what = "up", scrollTo(g_scrollTo[SCROLL_MESSAGES] + float(upTo(1500))); break;
        case 8: what = "down", scrollTo(std::max(0.0f, g_scrollTo[SCROLL_MESSAGES] - float(upTo(1500)))); break;
        default: what = "page", answer(); break;
        }
        // About one step in four waits for all answers, the others may leave requests pending, so
        // that later steps overlap with them.
        if (!upTo(4)) settle();
        else paint();
        if (chanStateOf(CID).renewBefore) continue; // the old rows stay until the new page arrives
        const std::vector<int> ids = shown();
        if (ids.empty()) continue;
        // An id that the service does not have yields end(), so `left` is 0 and the check fails.
        // `left` also keeps equal() from reading past the end. The rows must match the service's
        // ids one after the other from there on.
        auto first = there.find(ids.front());
        const size_t left = size_t(std::distance(first, there.end()));
        ASSERT_TRUE(left >= ids.size() && std::equal(ids.begin(), ids.end(), first)) << step << ": " << what;
    }
    settle();
    // At most 400 rounds, so that a client that makes no progress fails instead of hanging.
    for (int i = 0; i < 400 && chanStateOf(CID).missingFrom; i++) { // scrolling down leads to the newest message
        scrollTo(0);
        settle();
    }
    scrollTo(0);
    ASSERT_FALSE(shown().empty());
    EXPECT_EQ(shown().back(), *there.rbegin());
}

TEST_F(List, AJumpArrivesAlsoIfRowsAreHigherThanEstimated) {
    std::vector<Rec> records{{{"cid", "10"}, {"more", "0"}}};
    for (int mid = 1; mid <= 120; mid++) {
        std::string letters;
        // From 0 to 180 words of narrow or wide letters, so the number of letters is a poor guide
        // to a row's height. Message 28 has none of them, as 28 % 7 is 0.
        for (int i = 0; i < mid % 7 * 30; i++) letters += mid % 2 ? "ill " : "WWWW ";
        records.push_back(message(mid, "m" + std::to_string(mid) + "\n" + letters));
    }
    receive("history", std::move(records));
    paint();
    jumpTo(CID, 28);
    paint();
    for (int frame = 0; frame < 200; frame++) { // the scroll animation
        float& at = g_scroll[SCROLL_MESSAGES];
        float left = g_scrollTo[SCROLL_MESSAGES] - at;
        // Covers a tenth of the way per frame and lands when less than half a pixel is left. The
        // target is read anew each time, as drawing may correct it once real heights are known.
        at = std::abs(left) < 0.5f ? g_scrollTo[SCROLL_MESSAGES] : at + left * 0.1f;
        paint();
    }
    EXPECT_NEAR(y(L"m28"), (area.top + area.bottom) / 2, 60);
    scrollTo(g_scrollTo[SCROLL_MESSAGES] + 100); // the reader scrolls on and is not moved back
    EXPECT_NEAR(y(L"m28"), (area.top + area.bottom) / 2 + 100, 60);
}

TEST_F(List, AuthorsAreNamedAtTheBeginningOfTheirMessages) {
    const long long T = 1790000000000;
    Rec answer = message(2, "b", 2, T + 1);
    answer["reply"] = "1";
    Rec plugin = message(2, "b", 2, T + 1), system = message(2, "b", 0, T + 1);
    plugin["pli"] = "9";
    plugin["pl"] = "tovi";
    system["kind"] = "1";
    // `names` counts the author's name in the entire frame, the first message's included: 1 means
    // that the second one gets no name of its own. Seven minutes are 420000 milliseconds and still
    // belong together; one more does not.
    const struct {
        const char* what;
        Rec second;
        int names;
    } cases[] = {
        {"seven minutes later", message(2, "b", 2, T + 420000), 1},
        {"a moment later than that", message(2, "b", 2, T + 420001), 2},
        {"a reply", answer, 2},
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

TEST_F(List, SelectedTextIsCopiedAsItReads) {
    std::string wrapped = "one";
    // Long enough to wrap; the line breaks of the layout must not get into the copied text.
    for (int i = 0; i < 80; i++) wrapped += " word" + std::to_string(i * i);
    receive("history", {{{"cid", "10"}, {"more", "0"}},
                        message(1, wrapped),
                        message(2, "- a ||hidden|| point"),
                        message(3, "**last** one\n\n```\na\n\n\nb\n```\n@tovi_k: # x")});
    g_users[2].name = "tovi_k";
    g_users[2].display = "Tovi Kern"; // another user may be called tovi
    paint();
    ASSERT_EQ(g_tboxesPrev.size(), 3u);
    const RECT first = g_tboxesPrev.front().r, last = g_tboxesPrev.back().r;
    const POINT ends[2] = {{first.left, first.top + 1}, {last.right - 1, last.bottom - 1}};
    auto selected = [&](int from) {
        // A new session makes the next selDrag() begin a selection instead of extending the last
        // one.
        g_dragSession++;
        selDrag(ends[from].x, ends[from].y);
        selDrag(ends[1 - from].x, ends[1 - from].y);
        return U(selText());
    };
    // Styles and code fences are gone, but the empty lines inside the code stay, and the mention
    // has the account name.
    const std::string rest = " point\nlast one\n\na\n\n\nb\n@tovi_k: # x";
    EXPECT_EQ(selected(0), wrapped + "\n\u2022 a " + rest);
    EXPECT_EQ(selected(1), selected(0)) << "also from the end to the beginning";
    // A spoiler is copied once it is revealed; until then the two spaces around it remain.
    g_revealed.insert(spoilerKey(2, 0));
    EXPECT_EQ(selected(0), wrapped + "\n\u2022 a hidden" + rest);
    g_revealed.clear();
    selClear();
}

TEST_F(List, ADoubleClickSelectsAWord) {
    receive("history", {{{"cid", "10"}, {"more", "0"}},
                        message(1, "so wo**nder**ful, yes"),
                        message(2, "\u0E07\u0E48\u0E32\u0E22\u0E21\u0E32\u0E01")});
    paint();
    // Clicks just inside a letter of a piece, counted from 0. The bold part splits the first text
    // into "so wo", "nder" and "ful, yes", so letter 5 of the last piece is the y.
    auto wordAt = [](size_t message, size_t piece, int letter) {
        const TBox& box = g_tboxesPrev[message];
        const RtPiece& p = box.layout->pieces[piece];
        selWord(box.x + p.x + pieceCharX(p, letter) + 1, box.y + p.y + 3);
        return selText();
    };
    EXPECT_EQ(wordAt(0, 0, 4), L"wonderful");
    EXPECT_EQ(wordAt(0, 2, 2), L"wonderful");
    EXPECT_EQ(wordAt(0, 2, 5), L"yes");
    EXPECT_EQ(wordAt(1, 0, 5), L"\u0E21\u0E32\u0E01") << "Thai has no spaces between words";
    selClear();
}

TEST_F(List, RightToLeftTextStaysInOrderAcrossStyles) {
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
    // A paragraph that begins in Hebrew runs from right to left, so what is read later has a
    // smaller x.
    EXPECT_GT(hebrew[one], hebrew[two]);
    EXPECT_GT(hebrew[two], hebrew[three]);
    EXPECT_GT(hebrew[three], hebrew[L"x"]);
    EXPECT_GT(english[L"y"], english[L"x"]);
    EXPECT_GT(english[L"x"], english[three]);
    EXPECT_GT(places(2)[L"joined"], places(2)[one]) << "a system line is an English sentence";

    const TBox& box = g_tboxesPrev.front(); // reading and selecting begin at the right end
    const RtPiece& first = box.layout->pieces[0];
    int right = box.x + first.x + first.w, y = box.y + first.y + 2;
    g_dragSession++;
    selDrag(right + 1, y);
    // pieceCharX() measures from the beginning of the text, which is the right edge here, so two
    // letters end this far to the left.
    selDrag(right - pieceCharX(first, 2), y);
    EXPECT_EQ(selText(), one.substr(0, 2));
    selClear();
}

TEST_F(List, ALineWithoutLettersBeginsLikeTheOneBefore) {
    // `right` says whether the last line begins at the right. Links, mentions and code do not
    // decide the direction there; in the last case the line hello has turned it back.
    const struct {
        const wchar_t* text;
        bool right;
    } CASES[] = {
        {L"看这里\nhttps://a.example/1", false},
        {L"\u00AF\\_(ツ)_/\u00AF @tovi\n@tovi", false},
        {L"שלום\nhttps://a.example/1", true},
        {L"- שלום\n- `x`", true},
        {L"שלום\nhello\n`x`", false},
    };
    for (const auto& c : CASES) {
        const RtPiece last = rtLayout(c.text, 500, false)->pieces.back();
        EXPECT_EQ(last.leftward, c.right) << U(c.text);
        EXPECT_EQ(last.x > 250, c.right) << U(c.text);
    }
}

TEST_F(List, ALinkWithWordsOfBothDirectionsIsOneButton) {
    receive(
        "history",
        {{{"cid", "10"}, {"more", "0"}},
         message(
             1,
             U(L"\u05D0\u05D1 https://example.org/\u05D2\u05D3\u05D4/\u05D5\u05D6/page \u05D7\u05D8 `\u05D0 = b`"))});
    paint();
    const TBox& box = g_tboxesPrev.front();
    // The Hebrew inside the address splits it into several pieces. All of them must lead to the
    // same region, and the pieces outside the link to another one.
    std::map<int, std::set<int>> buttons; // by link
    for (const RtPiece& p : box.layout->pieces)
        buttons[p.link].insert(hitIndexAt({box.x + p.x + p.w / 2, box.y + p.y + p.h / 2}));
    EXPECT_EQ(buttons[0].size(), 1u);
    EXPECT_EQ(buttons[-1].size(), 1u);
    EXPECT_NE(buttons[0], buttons[-1]);
}

TEST_F(List, AWordInSeveralStylesStaysOnOneLine) {
    const std::wstring text =
        L"It is un**believ**able (https://a.example/b), `code`s, ~~old~~*new*: **e**\U0001F44D @tovi!";
    for (int width = 20; width < 500; width += 3) {
        const std::vector<RtPiece> pieces = rtLayout(text, width, false)->pieces;
        for (size_t i = 0; i < pieces.size(); i++) {
            const RtPiece& p = pieces[i];
            // Spaces at the end of a line may hang over the edge, so the width is measured up to
            // the last other character.
            const size_t solid = p.text.find_last_not_of(L' ') + 1;
            const int end = p.x + pieceCharX(p, int(solid));
            EXPECT_TRUE(end <= width + 1 || width <= 30) << U(p.text); // 1: rounded up; 30: narrower than an emoji
            if (width < 200 || !i || p.x > pieces[i - 1].x) continue;  // 200: each word fits into a line
            EXPECT_EQ(pieces[i - 1].text.back(), L' ') << U(p.text) << " was torn off at " << width;
        }
    }
    const std::wstring longLink =
        L"Read (https://a.example/a-long-address-that-fits-on-a-line-without-its-bracket), ok";
    for (int width = 100; width < 800; width++) {
        const std::vector<RtPiece> pieces = rtLayout(longLink, width, false)->pieces;
        for (size_t i = 1; i < pieces.size(); i++)
            EXPECT_FALSE(pieces[i - 1].text.ends_with(L'(') && pieces[i].x <= pieces[i - 1].x) << width;
    }
}

TEST_F(List, IndentedCodeLinesUpInAllScripts) {
    for (const wchar_t* word : {L"\uAC00", L"\u3042", L"\u0E01"}) {
        const std::wstring text = std::wstring(L"```\n    a\n    ") + word + L"\n```";
        const std::vector<RtPiece> pieces = rtLayout(text, 300, false)->pieces;
        EXPECT_EQ(pieces.back().text, word);
        // Both lines are indented by four spaces, so the word must begin where letter 4 of the
        // first line stands.
        EXPECT_NEAR(pieces.back().x, pieces[0].x + pieceCharX(pieces[0], 4), 1) << U(word); // 1: rounded
    }
}

TEST_F(List, LongWordsOfAllScriptsWrapBetweenWholeLetters) {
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
            EXPECT_NE(p.text[0], accent) << "an accent was separated from its letter";
            whole += p.text;
        }
        EXPECT_EQ(whole, word);
    }
}

// The pointer rests above the list, then below it, while pages arrive.
TEST_F(LongHistory, SelectingContinuesBeyondTheEdge) {
    for (int mid = 1; mid <= 160; mid++) there.insert(mid);
    open();
    const RECT begin = g_tboxesPrev[g_tboxesPrev.size() - 4].r; // m157, selected from its end
    auto hold = [&](int y, int until) {
        selDrag(y < area.top ? area.left : area.right, y);
        do {
            scrollTo(g_scrollTo[SCROLL_MESSAGES]);
            // Cleared before each frame, so afterwards it tells whether this one still wants to
            // move.
            g_animating = false;
            paint();
        } while (answer() || (g_animating && g_selB.mid > until));
        return U(selText());
    };
    auto lines = [](int from, int to) {
        std::string all;
        for (int mid = from; mid <= to; mid++)
            all += (mid > from ? "\nm" : "m") + std::to_string(mid) + (mid % 3 ? "" : "\nmore\nof it");
        return all;
    };
    g_dragSession++;
    selDrag(begin.right, begin.bottom - 1);
    const std::string marked = hold(area.top - 1, 139); // m139 may be partly selected: slow frames scroll more
    EXPECT_TRUE(marked.ends_with(lines(140, 157))) << marked;
    // Takes the drag away, so the selection is not extended during the reconnection; it is resumed
    // below.
    const DragState drag = std::exchange(g_drag, {});
    reconnect();
    settle();
    EXPECT_EQ(U(selText()), marked) << "also text out of view";
    g_drag = drag;
    // No id is as low as 0, so this stops when the list has no further to scroll.
    EXPECT_EQ(hold(area.top - 1, 0), lines(1, 157));
    // From the end of 157 the selection now goes the other way, so 157 itself drops out.
    EXPECT_EQ(hold(area.bottom, 0), lines(158, 160));
    g_drag = {};
    selClear();
}

TEST_F(List, AFewEmojiAreLarge) {
    auto height = [&](int count, const char* more) {
        std::string text;
        // The thumb and its skin tone are two code points but count as one emoji.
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

TEST_F(List, ActionsThatTheServiceWouldRefuseAreNotOffered) {
    receive("sync", {{{"k", "c"}, {"cid", "10"}, {"type", "dm"}, {"peer", "2"}}});
    receive("history", {{{"cid", "10"}, {"more", "0"}}, message(1, "hello")});
    const auto offers = [&](const std::wstring& label) {
        std::wstring all;
        g_textTap = [&](const std::wstring& text, const RECT&) { all += text + L'\n'; };
        const Overlay& menu = *g_overlays.back();
        menu.paint({0, 0, menu.w, menu.h});
        g_textTap = {};
        return all.find(label) != std::wstring::npos;
    };
    g_mainCtx.mouseInside = true;
    for (const bool known : {true, false}) {
        if (!known) {
            g_users.erase(2);
            g_profiles[2].refusal = "This account doesn't exist any more.";
        }
        g_hbMid = 0;
        // The first frame gives the place of the row, the second one reacts to the pointer there.
        paint();
        g_mainCtx.mouse = {300, y(L"hello") + 5};
        paint();
        // A tool is a clickable region whose upper left corner lies in the toolbar.
        const auto isTool = [](const Hit& h) { return h.click && PtInRect(&g_hbRect, {h.rect.left, h.rect.top}); };
        EXPECT_EQ(std::ranges::count_if(g_mainCtx.hits, isTool), known ? 7 : 2) << "always: Reply, More";
        g_mainCtx.hits[size_t(hitIndexAt(g_mainCtx.mouse))].second.run({});
        EXPECT_TRUE(offers(L"Reply"));
        EXPECT_EQ(offers(L"Add reaction"), known);
        EXPECT_EQ(offers(L"Pin message"), known);
        closeOverlays(OV_MENU);
    }
    g_profiles.clear();
}

TEST_F(List, TheToolbarLiesOverEverythingElse) {
    page(1, 40, false);
    receive("msg", {message(41, "||hidden|| https://example.org/a")});
    g_mainCtx.mouseInside = true;
    paint();
    for (const Hit& h : g_mainCtx.hits)
        EXPECT_TRUE(h.rect.top >= area.top && h.rect.bottom <= area.bottom) << "no region reaches beyond the list";

    RECT link = seen[L"https://example.org/a"];
    click(link.left + 3, link.top + 3);
    EXPECT_EQ(g_mo.kind, Mo::Confirm) << "a link wins over the text around it";
    g_mo = {};

    // There is no room for the toolbar above the first row, so it extends down over the next one.
    scrollTo(500);
    // A larger offset moves the rows down by the same amount. If m20 is at 90, the offset becomes
    // 463 and the row goes up by 37 to 53.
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

TEST_F(List, TheToolbarCoversNeitherItsOwnTextNorTheOneAbove) {
    const std::wstring texts[] = {
        L"\u05E9\u05DC\u05D5\u05DD", L" \u05DB\u05DF", L"hello", L"\u05DC\u05D0", L"and so", L"\u05D0\u05D1"};
    std::vector<Rec> records{{{"cid", "10"}, {"more", "0"}}};
    for (int i = 0; i < 6; i++) records.push_back(message(i + 1, U(texts[i]), i < 5 ? 2 : 3));
    records[2]["content"] = "@ines" + records[2]["content"];
    receive("history", std::move(records));
    paint();
    g_mainCtx.mouseInside = true;
    for (size_t i = 1; i < std::size(texts); i++) {
        g_mainCtx.mouse = {20, y(texts[i]) + 5};
        paint();
        ASSERT_EQ(g_hbMid, int(i) + 1);
        for (const std::wstring& text : {texts[i - 1], texts[i]}) {
            const RECT r = seen[text];
            EXPECT_FALSE(PtInRect(&g_hbRect, {(r.left + r.right) / 2, (r.top + r.bottom) / 2})) << U(text) << i;
        }
    }
}

TEST_F(List, LinksAndFileNamesCannotReverseTheirLetters) {
    const std::wstring link = L"https://\u202E@evil.example/elpmaxe.knab",
                       honest = L"https://[U+202E]@evil.example/elpmaxe.knab";
    EXPECT_EQ(rtLayout(link, 2000, false)->pieces.at(0).text, honest);
    openLink(link);
    // What comes before the @ in this address is user information; the host is evil.example.
    EXPECT_LT(g_mo.body.find(L"\n\nevil.example\n\n"), g_mo.body.find(honest)) << "the real address comes first";
    EXPECT_NE(g_mo.body.find(honest), std::wstring::npos);
    Msg m = makeMsg({{"att", U(L"f\x1Fphoto\u202Egnp.exe\x1F") + "9\x1F"
                                                                 "0\x1F"
                                                                 "0\x1F"
                                                                 "0\x1F"
                                                                 "0"}});
    EXPECT_EQ(m.att.at(0).wname, L"photo[U+202E]gnp.exe");
}

TEST_F(List, AnEndlessWordTakesLinearTime) {
    auto cost = [](size_t letters) {
        std::wstring word;
        for (size_t i = 0; i < letters; i++) word += wchar_t(L'a' + (i * i + i / 7 + letters) % 26);
        clock_t began = clock();
        rtLayout(word, 300, false);
        return clock() - began;
    };
    clock_t few = cost(3000);
    // Ten times the letters should take about ten times as long; a factor of 30 leaves room for
    // uneven timing.
    EXPECT_LT(cost(30000), 30 * few); // it would be a hundred times as much if each line measured all the rest
}
