// Two devices and one account: whatever is written, read here or there, deleted, or missed while there was no line, the
// marks are those that a reasonable user expects. Read is what stood on the screen, before somebody who could see it.
//   QUOR_READING_MINUTES=30  so long, with new random orders; QUOR_READING_START=N repeats the one that failed
#include "app/main_window.h"
#include "base/text.h"
#include "messages/notices.h"
#include "messages/view/list.h"
#include "modals/asked.h"
#include "platform/support.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "servers/permissions.h"
#include "servers/presence.h"
#include "store/prefs.h"

#include <random>
#include <ranges>

namespace {

struct Said {
    bool mine = false, forMe = false;
    bool heard = false; // by itself, or with the newest page after a time without a line
    bool told = false;  // by the channel's record, which names the newest
};

struct Room {
    std::map<long long, Said> said;
    long long read = 0;  // as anybody would see it
    long long acked = 0; // what the service knows
    bool direct = false;

    long long newest() const { return said.empty() ? 0 : said.rbegin()->first; }
    std::vector<Said> above(long long mark) const {
        std::vector<Said> found;
        for (auto& [mid, m] : said)
            if (mid > mark && !m.mine) found.push_back(m);
        return found;
    }
    std::vector<Said> unread() const { return above(read); }
    int count() const {
        return int(
            std::ranges::count_if(unread(), [&](const Said& m) { return m.heard ? m.forMe : m.told && direct; }));
    }
};

struct Reading : MainWindow {
    Reading() { lookedAt = true; }

    std::map<long long, Room> rooms{{10, {}}, {11, {}}, {20, {.direct = true}}};
    std::set<long long> missed;
    std::mt19937 random;
    long long newest = 100;
    bool line = true;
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
                {"content", text(mid) + (mention ? " @moss" : "")}};
    }
    static std::string text(long long mid) { return "no. " + s(mid) + ","; }
    void ready() {
        std::vector<Rec> all{{{"k", "u"}, {"uid", "1"}, {"name", "moss"}},
                             {{"k", "u"}, {"uid", "2"}, {"name", "tovi"}},
                             {{"k", "g"}, {"gid", "5"}, {"name", "Harbour"}, {"owner", "1"}}};
        for (auto& [cid, room] : rooms) {
            all.push_back(record(cid, room));
            if (room.said.empty() || room.said.rbegin()->second.heard) continue;
            room.said.rbegin()->second.told = true;
            missed.insert(room.newest());
        }
        forgetRequests(); // nobody answers those of the last line
        receive("ready", all);
    }
    // What the service does with what the client has sent.
    bool serve() {
        bool answered = false;
        for (const Pkt& p : sent()) {
            const long long cid = toI(p.g("cid"));
            if (!line || !rooms.contains(cid)) continue;
            if (p.type == "ack") rooms[cid].acked = std::max(rooms[cid].acked, toI(p.g("mid")));
            if (p.type != "history") continue;
            constexpr size_t MOST = 5; // fewer than were missed
            const long long before = toI(p.g("before"));
            std::vector<Rec> page;
            for (auto& [mid, m] : rooms[cid].said | std::views::reverse) {
                if (before && mid >= before) continue;
                if (page.size() == MOST) break;
                page.push_back(message(cid, mid));
                m.heard = true;
            }
            const bool more = !page.empty() && page.back()["mid"] != s(rooms[cid].said.begin()->first);
            page.push_back({{"cid", s(cid)}, {"more", more ? "1" : "0"}});
            std::ranges::reverse(page);
            receive("history", page);
            answered = true;
        }
        return answered;
    }
    void look() {
        do frame(), reviewMissed();
        while (serve());
        Room& room = rooms[g_selChan];
        long long newest = 0; // without a line only what had arrived can be seen
        for (auto& [mid, m] : room.said)
            if (line || m.heard) newest = mid;
        const bool there = !g_away && !qvs().keyboardAway && g_mo.kind == Mo::None;
        if (there && shows(text(newest))) room.read = std::max(room.read, newest);
    }

    void act() {
        long long cid = 0;
        Room& room = anyRoom(cid);
        switch (any(12)) {
        case 0:
        case 1:
        case 2:
        case 3: { // somebody writes, or I do on the phone
            Said& m = room.said[++newest];
            m = {.mine = any(5) == 0, .forMe = room.direct || any(3) == 0, .heard = line};
            if (m.mine) room.read = room.acked = newest;
            story += m.mine ? " I write in " : m.forMe ? " for me in " : " plain in ";
            if (line) receive("msg", {message(cid, newest)});
            break;
        }
        case 4: // the phone reads
            if (room.said.empty()) return;
            story += " phone reads ";
            room.acked = std::max(room.acked, std::next(room.said.begin(), any((long long)room.said.size()))->first);
            room.read = std::max(room.read, room.acked);
            if (line) receive("sync", {record(cid, room)});
            break;
        case 5: // somebody takes back what he has just written
            if (!line || room.said.empty() || missed.contains(room.newest())) return;
            story += " deleted in ";
            receive("msg_del", {{{"cid", s(cid)}, {"mid", s(room.newest())}}});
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
            story += line ? " line lost, not " : " line back, not ";
            line = !line;
            g_net.state = line ? NET_UP : NET_DOWN;
            if (line) ready();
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
        for (auto& [cid, room] : rooms) {
            for (int i = 0; i < 40; i++) room.said[++newest] = {.heard = true}; // more than the window shows
            room.read = room.acked = newest;
        }
        line = true;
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
                if (!line) break; // what has happened meanwhile can't be known yet
                EXPECT_EQ(hasUnread(cid), !room.unread().empty()) << cid;
                EXPECT_EQ(countForMe(cid), room.count()) << cid;
                EXPECT_EQ(room.above(room.acked).size(), room.unread().size()) << cid << ": the phone learns of it";
            }
        }
        if (HasFailure()) ADD_FAILURE() << "QUOR_READING_START=" << start << story;
    }
};

} // namespace

TEST_F(Reading, MarksAreRightWhoeverReadsWhere) {
    g_prefs.notify = false; // a notice shows the text, too
    const char *minutes = getenv("QUOR_READING_MINUTES"), *first = getenv("QUOR_READING_START");
    const unsigned from = first ? unsigned(atoi(first)) : 1;
    const DWORD until = GetTickCount() + (minutes ? DWORD(atoi(minutes)) * 60000 : 0);
    for (unsigned start = from; !HasFailure() && (start < from + (first ? 1 : 5) || GetTickCount() < until); start++)
        live(start);
    g_away = qvs().keyboardAway = false;
}

TEST_F(Reading, WhatCameWithoutALineIsToldInOneNotice) {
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
    for (int i = 0; i < 12; i++) rooms[11].said[++newest] = {}; // nobody is told of these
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

TEST_F(Reading, AMentionFurtherUpInTheOpenChannelIsToldThoughTheNewestAreRead) {
    g_prefs.notify = true;
    begin();
    g_selGuild = 5;
    g_selChan = 10;
    rooms[10].said[newest = 221] = {.forMe = true};
    for (int i = 0; i < 40; i++) rooms[10].said[++newest] = {}; // more than the window shows
    ready();
    g_me.status = "online";
    rooms[10].said[++newest] = {.mine = true}; // it had waited for a line
    receive("msg", {message(10, newest)});
    look();
    EXPECT_EQ(g_selChan, 10);
    EXPECT_FALSE(hasUnread(10));
    ASSERT_EQ(g_desk.size(), 1u);
    EXPECT_EQ(g_desk[0].mid, 221);
    EXPECT_TRUE(g_desk[0].holds());
}
