// Shared by the tests of records: empty records, with me (id 1, "moss") signed in and nothing selected.
#pragma once
#include <gtest/gtest.h>

#include "app/packets/dispatcher.h"
#include "base/diskwork.h"
#include "messages/composer/send.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/caches.h"
#include "store/messages.h"
#include "store/people.h"
#include "store/screen.h"
#include "store/unread.h"
#include "ui/decoder.h"
#include "ui/overlay.h"
#include "ui/toasts.h"
#include "voice/calls.h"

struct Store : testing::Test {
    void SetUp() override {
        peopleChanged();
        g_users.clear();
        g_guilds.clear();
        g_roles.clear();
        g_channels.clear();
        g_members.clear();
        g_friends.clear();
        g_voice.clear();
        g_chan.clear();
        forgetAllUnread();
        g_activity.clear();
        g_typing.clear();
        g_me = {};
        g_me.id = 1;
        g_me.name = "moss";
        g_me.status = "dnd"; // so notices are silent
        g_mo = {};
        g_moStack.clear();
        g_scr = Scr::Main;
        g_recordsOutdated = false;
        g_selGuild = g_selChan = g_myVoice = g_editing = g_replyTo = 0;
        g_toasts.clear();
        g_dl.clear();
        g_small.clear();
        g_requests.clear();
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

    // Hands over one packet as the main window does, then waits until pictures are decoded and files written.
    static void receive(const char* type, std::vector<Rec> records = {}) {
        Pkt p{type, std::move(records)};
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
