// The composer in the real main window, without a service: a server with two channels and three people.
#pragma once
#include <opus/opus.h>

#include "app/main_window.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "driver/driver.h"
#include "messages/composer/complete.h"
#include "messages/composer/drafts.h"
#include "messages/composer/recorder.h"
#include "messages/composer/upload.h"
#include "store/pages.h"
#include "voice/media.h"

struct Composer : MainWindow {
    void SetUp() override {
        firstSize = {1200, 800};
        MainWindow::SetUp();
        g_me.display = g_me.name;
        g_guilds[7].name = "Harbour";
        g_selGuild = 7;
        for (auto [cid, name] : {std::pair(5, "dev"), std::pair(6, "random")}) {
            g_channels[cid].gid = 7;
            g_channels[cid].name = name;
            g_channels[cid].perms = 0x3CFE01;
            g_chan[cid].loaded = true;
        }
        for (auto [uid, name] : {std::pair(1, "moss"), std::pair(2, "alba"), std::pair(3, "alma")}) {
            g_users[uid].name = g_users[uid].display = name;
            g_users[uid].status = "online";
            g_members[7][uid] = {};
        }
        selectChannel(5);
        frame();
        sent();
    }
    void TearDown() override {
        g_vrecActive = false;
        g_typedAt = 0;
        g_voiceChat = 0;
        g_pending.clear();
        g_up = {};
        g_me.id = 0; // drafts of this test must not be saved
        unsentSignedOut();
        g_plCmds.clear();
        g_plCmdsReq.clear();
        MainWindow::TearDown();
    }

    static void loseConnection() { g_recordsOutdated = true; }
    static void connect() {
        g_recordsOutdated = false;
        uploadResume();
    }
    static HWND control() { return g_f[FIELD_COMPOSER].hwnd; }
    static std::string text() { return fstr(FIELD_COMPOSER); }
    void pause() {
        g_typedAt -= 60000;
        frame();
    }
    static std::string notSent() { // what the row above the composer shows
        long long first = 0;
        return U(whatWaits(g_selChan, first));
    }
    static std::string resumed() { // puts that text into the composer, as a click on the row does
        long long first = 0;
        whatWaits(g_selChan, first);
        resumeInstead(first);
        return first ? text() : "";
    }
    // Types directly into the composer, without a frame afterwards: faster than the window paints.
    static void type(const std::string& text) {
        for (wchar_t c : W(text)) SendMessageW(control(), WM_CHAR, WPARAM(c), 1);
    }
    static void key(int vk) {
        SendMessageW(control(), WM_KEYDOWN, WPARAM(vk), 1);
        if (vk == VK_RETURN || vk == VK_BACK) SendMessageW(control(), WM_CHAR, WPARAM(vk), 1);
        SendMessageW(control(), WM_KEYUP, WPARAM(vk), 1);
    }
    static std::vector<Pkt> sent(const std::string& type) {
        std::vector<Pkt> packets = Store::sent();
        std::erase_if(packets, [&](const Pkt& p) { return p.type != type; });
        g_net.queuedBytes = 0; // as if they had been sent
        return packets;
    }
    using Store::sent;
    // Waits for packets of this type, and meanwhile handles results of the disk and of the picture decoder.
    static std::vector<Pkt> soon(const std::string& type) {
        std::vector<Pkt> packets;
        EXPECT_TRUE(eventually([&] {
            deliverDiskWork();
            deliverPictures();
            return !(packets = sent(type)).empty();
        })) << type;
        return packets;
    }
    // Imitates a restart of the client, which restores its drafts. Meanwhile `posted` has appeared in the channel.
    static void nextRun(long long cid, const std::string& posted) {
        const std::vector<Rec> records = unsentRecords();
        g_me.id = 0;
        unsentSignedOut();
        g_me.id = 1;
        g_selChan = 0;
        Msg mine;
        mine.mid = newestIn(cid) + 1;
        mine.uid = 1;
        mine.content = posted;
        g_chan[cid].msgs.push_back(mine);
        unsentFromRecords(records);
    }
    static std::string chosen() { return g_ac.rows.empty() ? "" : U(g_ac.rows.at(size_t(g_ac.sel)).label); }

    // Returns packets of encoded silence, 20 ms each.
    static std::vector<std::string> frames(int count) {
        OpusEncoder* encoder = opus_encoder_create(48000, 1, OPUS_APPLICATION_VOIP, nullptr);
        std::vector<std::string> out;
        const short silence[960] = {};
        unsigned char data[1500];
        for (int i = 0; i < count; i++)
            out.emplace_back(reinterpret_cast<char*>(data),
                             size_t(opus_encode(encoder, silence, 960, data, sizeof data)));
        opus_encoder_destroy(encoder);
        return out;
    }
};
