// Shared by the tests of records: empty records, with me (id 1, "moss") signed in and nothing selected.
#pragma once
#include <gtest/gtest.h>

#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "base/diskwork.h"
#include "messages/call/room.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "messages/view/chat.h"
#include "messages/view/jumps.h"
#include "messages/view/list.h"
#include "messages/view/select.h"
#include "messages/view/toolbar.h"
#include "messages/view/voiceplayer.h"
#include "modals/invitelink.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/presence.h"
#include "platform/internal.h"
#include "servers/home.h"
#include "servers/sidebar.h"
#include "store/account.h"
#include "store/caches.h"
#include "store/clock.h"
#include "store/messages.h"
#include "store/order.h"
#include "store/people.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/decoder.h"
#include "ui/drag.h"
#include "ui/overlay.h"
#include "ui/toasts.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/calls.h"

struct Store : testing::Test {
    void SetUp() override {
        forgetEarlierTests();
        g_me.id = 1;
        g_me.name = "moss";
        g_me.status = "dnd"; // so notices are silent
        g_scr = Scr::Main;
        g_recordsOutdated = false;
        g_net.sent = noteRequest;
        g_net.state = NET_UP; // no network thread runs, so what is sent stays in the queues
        sent();
    }
    void TearDown() override {
        g_net.state = NET_DOWN;
        g_net.sent = {};
        g_scr = Scr::Loading;
        closeOverlays(~0); // notices are windows
        g_toasts.clear();
        g_desk.clear();
    }

    // Leaves the client as it starts, whatever earlier tests have done: each test must succeed alone and in any order.
    // Signing out forgets what belongs to an account. The rest stays for the next account, but not for the next test.
    static void forgetEarlierTests() {
        g_me = {}; // without an account, its drafts are not kept for its next sign-in
        signedOut({}, true);
        finishDiskWork(); // the next test has another home folder
        deliverDiskWork();
        forgetRequests();
        g_requests.clear();
        g_dl.clear();
        g_gifs.clear();
        g_clips.clear();
        g_rawWanted.clear();
        forgetTime();
        g_prefs = {};
        g_mt = {};
        g_upd = {};
        g_gifsOn = g_gifKlipy = g_tosNeed = false;
        g_away = qvs().keyboardAway = false;
        qvs().inputAt = 0; // no input is being handled
        g_reducedMotion = false;
        g_wroteAt = g_typedAt = 0;
        passTime(60'000);
        passKeyTime(60'000);
        g_mainCtx = {};
        g_drag = {};
        g_closedAnchor = {-1, -1, -1, -1}; // no popup has just closed: some tests open theirs at an empty place
        g_paintAt = 1;                     // as at the start
        g_selOn = false;
        g_editBegan.clear();
        g_hbMid = g_flashMid = g_jumpMid = 0;
        g_scrollAreas.clear();
        for (int i = 0; i < SCROLL_COUNT; i++) g_scroll[i] = g_scrollTo[i] = 0;
        g_friendTab = 0;
        g_voiceChat = 0;
        g_hideChannels = false;
        g_showMembers = true;
        g_collapsed.clear();
        g_guildOrder.clear();
        g_lastChan.clear();
        g_newSince.clear();
        g_pendingInvite.clear();
        g_focusField = -1;
    }

    // Hands over one packet as the main window does, then waits until pictures are decoded and files written.
    static void receive(const char* type, std::vector<Rec> records = {}) {
        Pkt p{type, std::move(records)};
        noteMessage({});
        onPacket(p);
        finishDiskWork();
        deliverDiskWork();
        for (const auto& [fid, dl] : g_dl)
            for (; dl.decodingJob; Sleep(1)) deliverPictures();
    }

    // Somebody writes a message; in a server's channel it mentions me if `forMe` is true.
    static void writes(long long cid, bool forMe = false, long long mid = 0) {
        static long long newest = 1000000;
        Msg m;
        m.mid = mid ? mid : ++newest;
        m.uid = 2;
        m.mentionsMe = forMe;
        messageArrived(m, cid);
    }

    // Returns what the client has sent since the last call; bulk packets come last.
    static std::vector<Pkt> sent() {
        std::vector<Pkt> packets;
        for (auto* queue : {&g_net.normalQ, &g_net.bulkQ}) {
            for (const std::string& frame : *queue) EXPECT_TRUE(decode(frame.substr(4), packets.emplace_back()));
            queue->clear();
        }
        return packets;
    }

    // The same as text, one packet per line: "type key=value ... | key=value", without random nonces.
    static std::string heard(const std::set<std::string>& ignored = {}) {
        std::string all;
        for (const Pkt& p : sent()) {
            if (ignored.contains(p.type)) continue;
            all += (all.empty() ? "" : "\n") + p.type;
            for (const Rec& record : p.records) {
                if (&record != &p.records[0]) all += " |";
                for (const auto& [key, value] : record)
                    if (key != "nonce") all += " " + key + "=" + value;
            }
        }
        return all;
    }
};
