// A user of the main window who types for one thing after the other. Each new text consists of a letter of its own, so
// each packet shows what it was meant for: a text goes there, or nowhere.
#pragma once
#include <random>

#include "app/shell.h"
#include "base/text.h"
#include "driver/driver.h"
#include "modals/asked.h"
#include "store/records.h"
#include "torture/errand.h"
#include "ui/press.h"
#include "ui/writing.h"
#include "voice/audio.h"

struct Typist : Torture {
    std::mt19937 dice;
    std::string story;

    // What one letter was meant for: these requests; a message also only in that channel.
    struct Meant {
        std::set<std::string> requests;
        long long channel = 0;
    };
    std::map<wchar_t, Meant> writings;

    // The test never waits for real time: the times that the client remembers are moved back instead. What really
    // passes, as on a busy machine, is added.
    double now = 0, clock = preciseMs();
    std::deque<std::pair<double, Pkt>> pending;
    int lateness = 0;

    void SetUp() override {
        Torture::SetUp();
        g_net.sent = [this, hand = std::this_thread::get_id()](const Pkt& p) {
            noteRequest(p);
            if (std::this_thread::get_id() == hand) read(p);
        };
    }

    void TearDown() override {
        g_audio.stopPlayback(); // a call may have rung
        EXPECT_TRUE(eventually(soundThreadsEnd));
        Torture::TearDown();
    }

    int roll(int sides) { return int(dice() % unsigned(sides)); }

    // ---- the rule ----

    void read(const Pkt& p) {
        for (const Rec& fields : p.records)
            for (const auto& [key, value] : fields)
                for (wchar_t c : W(value)) {
                    auto writing = writings.find(c);
                    if (writing == writings.end()) continue;
                    const Meant& meant = writing->second;
                    const bool there = meant.requests.contains(p.type) &&
                                       (p.type != "msg_send" || lastingId(toI(p.g("cid"))) == meant.channel);
                    if (there) continue;
                    ADD_FAILURE() << p.type << " has in \"" << key << "\" what was typed for "
                                  << *meant.requests.begin() << ", in " << p.g("cid") << " and not in "
                                  << meant.channel;
                    writings.erase(writing);
                }
    }

    // Begins a new text for whatever has the keyboard focus. Returns its letter.
    wchar_t begin(std::set<std::string> requests) {
        const wchar_t c = wchar_t(0x4E00 + writings.size());
        writings[c] = {std::move(requests), lastingId(g_selChan)};
        return c;
    }

    // ---- time passes ----

    void pass(int ms) {
        const double before = std::exchange(clock, preciseMs());
        now += ms + clock - before;
        passTime(ms);
        passKeyTime(ms);
        for (unsigned* at : {&g_wroteAt, &g_closedAt}) *at -= unsigned(ms);
        flush();
        for (Pkt& p : g_net.takeIncoming())
            pending.emplace_back(std::max(pending.empty() ? 0 : pending.back().first, now + lateness), std::move(p));
        noteMessage({});
        for (; !pending.empty() && pending.front().first <= now; pending.pop_front()) onPacket(pending.front().second);
        look();
    }
    void look() {
        InvalidateRect(g_hwnd, nullptr, FALSE);
        UpdateWindow(g_hwnd);
    }
    void waitForAll() {
        do pass(100);
        while (!pending.empty());
    }

    // ---- keyboard and mouse ----

    static void hand(UINT message, int key) { handle(GetFocus() ? GetFocus() : g_hwnd, message, WPARAM(key)); }
    void letter(wchar_t c) {
        hand(WM_KEYDOWN, 'A');
        hand(WM_CHAR, c);
    }
    void enter() {
        hand(WM_KEYDOWN, VK_RETURN);
        hand(WM_CHAR, VK_RETURN);
        look();
    }
};
