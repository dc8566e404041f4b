// Two devices with one account. Messages are written, read on either device, deleted, or missed without a connection.
// The unread marks must always be those that a user expects. A message is read once it was on the screen while the user
// could see it.
// QUOR_READING_MINUTES=30 plays for that long with random seeds; QUOR_READING_START=N repeats the one that failed.
#include "app/main_window.h"
#include "base/text.h"
#include "messages/composer/outbox.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "messages/view/list.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "people/presence.h"
#include "platform/support.h"
#include "store/permissions.h"
#include "store/prefs.h"

#include <random>
#include <ranges>

namespace {

struct Said {
    bool mine = false, forMe = false;
    bool heard = false; // received by itself, or with the newest page after a time without a connection
    bool told = false;  // known from the channel's record, which names the newest message
    bool late = false;  // for me, but received after I had read newer ones: it was never on the screen
};

struct Room {
    std::map<long long, Said> said;
    long long read = 0;  // last message read, as a user would say
    long long phone = 0; // last message read on the phone
    long long acked = 0; // last message read, as the service knows
    bool direct = false;

    long long newest() const { return said.empty() ? 0 : said.rbegin()->first; }
    std::vector<Said> above(long long mark) const {
        std::vector<Said> found;
        for (auto& [mid, m] : said)
            if (mid > mark && !m.mine) found.push_back(m);
        return found;
    }
    int late() const {
        return int(std::ranges::count_if(said, [](const auto& entry) { return entry.second.late; }));
    }
    int count() const {
        const auto isForMe = [this](const Said& m) { return m.heard ? m.forMe : m.told && direct; };
        return late() + int(std::ranges::count_if(above(read), isForMe));
    }
    void sees(long long mid, bool onPhone) {
        if (onPhone && mid <= read) return;
        read = std::max(read, mid);
        if (onPhone) phone = mid;
        for (auto& [_, m] : said) m.late = false;
    }
};

struct Reading : MainWindow {
    Reading() { lookedAt = true; }

    std::map<long long, Room> rooms{{10, {}}, {11, {}}, {20, {.direct = true}}};
    std::set<long long> missed;
    std::mt19937 random;
    long long newest = 100, joined = 0;
    bool connected = true;
    bool isSlow = false;    // the service answers late and in another order, repeats packets and refuses pages
    std::vector<Pkt> asked; // requests for pages without an answer yet
    int answered = 0;       // pages that were sent for channels other than the open one
    std::string story;

    long long any(long long below) { return (long long)(random() % (unsigned long long)below); }
    Room& anyRoom(long long& cid) { return rooms.at(cid = std::array{10, 11, 20}[size_t(any(3))]); }
    static std::string s(long long n) { return std::to_string(n); }

    static Rec record(long long cid, const Room& room) {
        return {{"k", "c"},
                {"cid", s(cid)},
                {"gid", room.direct ? "0" : "5"},
                {"peer", "2"},
                {"name", "room" + s(cid)},
                {"type", room.direct ? "dm" : "text"},
                {"perms", s(Perm::ReadHistory)},
                {"ack", s(room.acked)},
                {"last", s(room.newest())}};
    }
    Rec message(long long cid, long long mid) {
        const Said& m = rooms[cid].said[mid];
        const bool mention = m.forMe && !rooms[cid].direct;
        return {{"cid", s(cid)},
                {"mid", s(mid)},
                {"uid", m.mine ? "1" : "2"},
                {"ts", s(mid * 1000)},
                {"content", text(mid) + (mention ? " @moss" : "")}};
    }
    static std::string text(long long mid) { return "no. " + s(mid) + ","; }
    void ready() {
        std::vector<Rec> all{{{"k", "u"}, {"uid", "1"}, {"name", "moss"}},
                             {{"k", "u"}, {"uid", "2"}, {"name", "tovi"}},
                             {{"k", "g"}, {"gid", "5"}, {"name", "Harbour"}, {"owner", "1"}},
                             {{"k", "m"}, {"gid", "5"}, {"uid", "1"}, {"joined", s(joined)}}};
        for (auto& [cid, room] : rooms) {
            all.push_back(record(cid, room));
            if (room.said.empty() || room.said.rbegin()->second.heard) continue;
            for (auto& [_, m] : room.said) m.told = false;
            room.said.rbegin()->second.told = true;
            missed.insert(room.newest());
        }
        forgetRequests(); // requests of the last connection are never answered
        asked.clear();
        receive("ready", all);
    }
    // Handles the client's packets like the service. Returns false if there is nothing more to answer for now.
    bool serve() {
        for (const Pkt& p : sent()) {
            if (!connected || !rooms.contains(toI(p.g("cid")))) continue;
            Room& room = rooms[toI(p.g("cid"))];
            if (p.type == "ack") room.acked = std::max(room.acked, toI(p.g("mid")));
            if (p.type == "history") asked.push_back(p);
        }
        if (!connected || asked.empty() || (isSlow && any(3) == 0)) return false;
        const auto next = asked.begin() + (isSlow ? any((long long)asked.size()) : 0);
        const Pkt p = *next;
        const bool refuses = isSlow && next == asked.begin() && !p.g("before").empty() && any(8) == 0;
        asked.erase(next);
        if (refuses) receive("error", {{{"ctx", "history"}, {"msg", "Not now."}}});
        else answer(toI(p.g("cid")), toI(p.g("before")));
        return true;
    }
    void answer(long long cid, long long before) {
        constexpr size_t MOST = 5; // fewer than were missed
        answered += cid != g_selChan;
        Room& room = rooms[cid];
        std::vector<Rec> page;
        for (auto& [mid, m] : room.said | std::views::reverse) {
            if (before && mid >= before) continue;
            if (page.size() == MOST) break;
            page.push_back(message(cid, mid));
            m.late |= !m.heard && m.forMe && !room.direct && mid > room.phone && mid <= room.read;
            m.heard = true;
        }
        const bool more = !page.empty() && page.back()["mid"] != s(room.said.begin()->first);
        page.push_back({{"cid", s(cid)}, {"more", more ? "1" : "0"}});
        std::ranges::reverse(page);
        receive("history", page);
    }
    // A slow service may send it twice.
    void tell(const char* type, const Rec& record) {
        receive(type, {record});
        if (isSlow && any(4) == 0) receive(type, {record});
    }
    void look() {
        do {
            frame();
            reviewMissed();
        } while (serve());
        Room& room = rooms[g_selChan];
        long long newest = 0; // without a connection only received messages can be seen
        for (auto& [mid, m] : room.said)
            if (connected || m.heard) newest = mid;
        const bool there = !g_away && !qvs().keyboardAway && g_mo.kind == Mo::None;
        const auto isNewestPage = [](const Pkt& p) { return toI(p.g("cid")) == g_selChan && p.g("before").empty(); };
        if (there && std::ranges::none_of(asked, isNewestPage) && shows(text(newest))) room.sees(newest, false);
    }

    void act() {
        long long cid = 0;
        Room& room = anyRoom(cid);
        switch (any(12)) {
        case 0:
        case 1:
        case 2:
        case 3: { // another user writes, or I do on the phone
            Said& m = room.said[++newest];
            m = {.mine = any(5) == 0, .forMe = room.direct || any(3) == 0, .heard = connected};
            if (m.mine) room.sees(room.acked = newest, true);
            story += m.mine ? " I write in " : m.forMe ? " for me in " : " plain in ";
            if (connected) tell("msg", message(cid, newest));
            break;
        }
        case 4: // the phone reads
            if (room.said.empty()) return;
            story += " phone reads ";
            room.acked = std::max(room.acked, std::next(room.said.begin(), any((long long)room.said.size()))->first);
            room.sees(room.acked, true);
            if (connected) tell("sync", record(cid, room));
            break;
        case 5: // the author deletes the newest message
            if (!connected || room.said.empty() || missed.contains(room.newest())) return;
            story += " deleted in ";
            tell("msg_del", {{"cid", s(cid)}, {"mid", s(room.newest())}});
            room.said.erase(room.newest());
            break;
        case 6:
            story += " open ";
            g_selGuild = room.direct ? 0 : 5;
            selectChannel(cid);
            break;
        case 7:
            story += g_away ? " back, not " : " away, not ";
            g_away = !g_away;
            break;
        case 8:
            story += connected ? " connection lost, not " : " connection back, not ";
            connected = !connected;
            g_net.state = connected ? NET_UP : NET_DOWN;
            if (connected) ready();
            break;
        case 9:
            story += " a dialog, not ";
            if (g_mo.kind != Mo::None) closeAllModals();
            else if (any(2)) openUserSettings();
            else openModal(Mo::Status);
            break;
        case 10:
            if (!chanStateOf(g_selChan).loaded) return; // there is nothing to scroll
            story += g_scroll[SCROLL_MESSAGES] > 0 ? " down, not " : " up, not ";
            g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = g_scroll[SCROLL_MESSAGES] > 0 ? 0 : 100;
            break;
        case 11:
            story += qvs().keyboardAway ? " unlocked, not " : " locked, not ";
            qvs().keyboardAway = !qvs().keyboardAway;
            break;
        }
        story += s(cid) + ";";
    }

    void begin() {
        g_prefs.sounds = false;
        rooms = {{10, {}}, {11, {}}, {20, {.direct = true}}};
        newest = 100;
        joined = 0;
        for (auto& [cid, room] : rooms) {
            for (int i = 0; i < 40; i++) room.said[++newest] = {.heard = true}; // more than the window shows
            room.read = room.phone = room.acked = newest;
        }
        connected = true;
        g_away = qvs().keyboardAway = false;
        g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = 0;
        g_net.state = NET_UP;
        story.clear();
        missed.clear();
        forgetMissed();
        g_scr = Scr::Loading;
        closeAllModals();
        forgetAllUnread();
        g_chan.clear();
    }
    void live(unsigned start) {
        begin();
        random.seed(start);
        isSlow = start % 2 == 0;
        for (int i = 0; i < 5; i++) { // since yesterday evening
            long long cid = 0;
            Room& room = anyRoom(cid);
            room.said[++newest] = {.forMe = room.direct || any(2)};
        }
        ready();
        for (int i = 0; i < 60 && !HasFailure(); i++) {
            act();
            look();
            for (auto& [cid, room] : rooms) {
                if (!connected) break; // what has happened meanwhile can't be known yet
                const std::vector<Said> unread = room.above(room.read);
                EXPECT_EQ(hasUnread(cid), !unread.empty() || room.late()) << cid;
                EXPECT_EQ(countForMe(cid), room.count()) << cid;
                EXPECT_EQ(room.above(room.acked).size(), unread.size()) << cid << ": the phone learns of it";
            }
        }
        if (HasFailure()) ADD_FAILURE() << "QUOR_READING_START=" << start << story;
    }
};

} // namespace

TEST_F(Reading, UnreadMarksAreRightOnBothDevices) {
    g_prefs.notify = false; // a notice would show the text, too
    const char *minutes = getenv("QUOR_READING_MINUTES"), *first = getenv("QUOR_READING_START");
    const unsigned from = first ? unsigned(atoi(first)) : 1;
    const DWORD until = GetTickCount() + (minutes ? DWORD(atoi(minutes)) * 60000 : 0);
    for (unsigned start = from; !HasFailure() && (start < from + (first ? 1 : 10) || GetTickCount() < until); start++)
        live(start);
    g_away = qvs().keyboardAway = false;
}

TEST_F(Reading, MessagesMissedWithoutAConnectionShareOneNotice) {
    g_prefs.notify = true;
    begin();
    g_selGuild = 5;
    g_selChan = 10;
    for (const long long mid : {221, 222}) rooms[11].said[newest = mid] = {.forMe = true};
    for (int i = 0; i < 12; i++) rooms[11].said[++newest] = {}; // more than one page
    ready();
    g_me.status = "online";
    look();
    EXPECT_EQ(countForMe(11), 2) << "since yesterday evening";
    EXPECT_TRUE(g_desk.empty()) << "a start is quiet";
    rooms[20].said[++newest] = {};
    rooms[11].said[++newest] = {.forMe = true};
    const long long told = newest;
    for (int i = 0; i < 12; i++) rooms[11].said[++newest] = {}; // no notice for these
    ready();
    g_me.status = "online";
    look();
    ASSERT_EQ(g_desk.size(), 1u);
    EXPECT_NE(g_desk[0].body.find(W(text(told))), std::wstring::npos) << U(g_desk[0].body);
    EXPECT_NE(g_desk[0].context.find(L"1 more"), std::wstring::npos) << U(g_desk[0].context);
    EXPECT_TRUE(g_desk[0].holds());
    ready();
    look();
    EXPECT_EQ(g_desk.size(), 1u);
}

TEST_F(Reading, AMissedMentionFurtherUpIsAnnouncedAlsoIfTheChannelIsRead) {
    g_prefs.notify = true;
    begin();
    g_selGuild = 5;
    g_selChan = 10;
    rooms[10].said[newest = 221] = {.forMe = true};
    for (int i = 0; i < 40; i++) rooms[10].said[++newest] = {}; // more than the window shows
    ready();
    g_me.status = "online";
    post({.cid = 10, .content = text(newest + 1)}); // I write before I have seen everything
    rooms[10].said[++newest] = {.mine = true};
    receive("msg", {message(10, newest)});
    look();
    EXPECT_EQ(g_selChan, 10);
    EXPECT_FALSE(hasUnread(10));
    ASSERT_EQ(g_desk.size(), 1u);
    EXPECT_EQ(g_desk[0].mid, 221);
    EXPECT_TRUE(g_desk[0].holds());
}

TEST_F(Reading, MentionsSinceJoiningCountInAChannelThatWasNeverOpened) {
    begin();
    rooms[11].acked = 0;
    rooms[11].said[++newest] = {.forMe = true};
    joined = ++newest;
    rooms[11].said[++newest] = {.forMe = true};
    for (int i = 0; i < 12; i++) rooms[11].said[++newest] = {}; // more than one page
    ready();
    look();
    EXPECT_EQ(countForMe(11), 1);
}

TEST_F(Reading, ManyUnopenedChannelsDoNotHideAMention) {
    begin();
    g_selGuild = 5;
    g_selChan = 10;
    rooms[11].said[++newest] = {.forMe = true};
    for (int i = 0; i < 40; i++) rooms[11].said[++newest] = {};
    for (long long cid = 30; cid < 90; cid++)
        for (int i = 0; i < 30; i++) rooms[cid].said[++newest] = {};
    ready();
    look();
    EXPECT_EQ(countForMe(11), 1);
    EXPECT_LT(answered, 50);

    rooms[30].said[++newest] = {.forMe = true}; // while there is no connection
    answered = 0;
    ready();
    look();
    EXPECT_EQ(countForMe(30), 1);
    EXPECT_LT(answered, 5) << "the others have been looked through";

    for (long long cid = 30; cid < 90; cid++) { // closed before its first page arrives
        selectChannel(cid);
        selectChannel(10);
    }
    look();
    for (long long cid = 30; cid < 90; cid++) EXPECT_TRUE(hasUnread(cid)) << cid;
}

TEST_F(Reading, AChannelBecomesReadBeforeAllMissedPagesArrive) {
    begin();
    const long long mention = ++newest;
    rooms[11].said[mention] = {.forMe = true};
    for (int i = 0; i < 12; i++) rooms[11].said[++newest] = {};
    ready();
    selectChannel(11);
    while (!chanStateOf(11).loaded) serve(); // one page
    frame();
    EXPECT_FALSE(hasUnread(11));
    selectChannel(10);
    serve();
    EXPECT_EQ(rooms[11].acked, newest);
    look();
    EXPECT_EQ(countForMe(11), 1) << "it was never on the screen";
    selectChannel(11);
    look();
    EXPECT_FALSE(hasUnread(11));
    EXPECT_EQ(g_newSince[11], mention - 1) << "nothing else shows where it is";
}
