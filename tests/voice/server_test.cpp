// The engine with a real sound server, which may hang or mute the microphone.
#include "base/sleep.h"
#include "driver/driver.h"
#include "messages/composer/recorder.h"
#include "packets/support.h"
#include "platform/internal.h"
#include "platform/pulse.h"
#include "store/account.h"
#include "store/prefs.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/recorder.h"
#include "voice/sound/gate.h"

namespace {

struct Served : Store {
    SoundServer server;

    Served() {
        // The tone played into the sink comes back through its monitor as a microphone, so the
        // engine hears a steady 400 Hz without any hardware.
        server.load("module-sine sink=desk frequency=400");
        server.load("module-remap-source master=desk.monitor source_name=headset");
        g_prefs = {};
        g_sleepCheckedAt = steadyMs(); // the time of earlier tests must not count as a sleep of the computer
    }
    void SetUp() override {
        Store::SetUp();
        g_channels[70].kind = CH_VOICE;
        joins();
    }
    // `server` is a member and outlives this body, so the sound threads can still finish their
    // calls to it. They must be gone before SDL's audio is closed.
    ~Served() override {
        localVoiceCleanup(false);
        EXPECT_TRUE(eventually(soundThreadsEnd));
        SDL_AudioQuit(); // before the server ends
        g_prefs = {};
    }

    // The reply to the join is fed in by hand. Also called in the middle of a test, to start a
    // second call.
    static void joins() {
        joinVoice(70, true);
        receive("voice_ok", {{{"cid", "70"}, {"speak", "1"}}});
    }
    static bool heard() {
        return eventually([] { return bool(g_audio.talking); });
    }
};

} // namespace

TEST_F(Served, AHangingSoundServerBlocksNeitherHangingUpNorTheWindow) {
    ASSERT_TRUE(heard());
    constexpr DWORD HANGS = 15000;
    server.standsStill(true);
    std::atomic<bool> goesOn = false;
    std::jthread end([&] {
        // Resumes the server after 15 seconds even if the test's thread is stuck, so that a
        // blocked window fails the time check below and doesn't hang the test. The unsigned
        // difference survives a wrap of the tick count.
        for (const DWORD from = GetTickCount(); !goesOn && GetTickCount() - from < HANGS;) Sleep(10);
        server.standsStill(false);
    });
    const DWORD from = GetTickCount();
    leaveVoice();
    EXPECT_FALSE(g_audio.capturing || g_audio.talking);
    // Shows that a sound thread really is stuck; otherwise the quick return of leaveVoice() would
    // prove nothing.
    EXPECT_FALSE(soundThreadsEnd()) << "the server hangs";
    audioDeviceNames(true);
    joins();
    EXPECT_LT(GetTickCount() - from, HANGS) << "the window was blocked";
    EXPECT_FALSE(g_audio.talking);
    goesOn = true;
    EXPECT_TRUE(heard()) << "in the next call";
}

TEST_F(Served, AMicrophoneMutedByTheSystemIsReportedWhileItIsMuted) {
    ASSERT_TRUE(heard());
    // A source can be silenced by its mute switch or by a volume of zero, and both must be
    // noticed. Each round undoes its change, since the next begins by expecting no mute.
    for (const auto& [off, on] : {std::pair{"set-source-mute headset 1", "set-source-mute headset 0"},
                                  {"set-source-volume headset 0", "set-source-volume headset 60%"}}) {
        EXPECT_FALSE(g_audio.mutedBySystem);
        server.tell(off);
        EXPECT_TRUE(eventually([] { return bool(g_audio.mutedBySystem); })) << off;
        server.tell(on);
        EXPECT_TRUE(eventually([] { return !g_audio.mutedBySystem; })) << on;
    }
    // The recorder keeps a flag of its own, apart from that of the call which is still running.
    startVoiceMessage(70);
    EXPECT_FALSE(g_vrec.muted);
    server.tell("set-source-mute headset 1");
    EXPECT_TRUE(eventually([] { return bool(g_vrec.muted); })) << "a voice message";
    server.tell("set-source-mute headset 0");
    EXPECT_TRUE(eventually([] { return !g_vrec.muted; }));
    finishVoiceMessage(false);

    server.tell("set-sink-mute desk 1"); // a muted output must not count as a muted microphone
    // A wait of 600 ms spans at least one check, which come 500 ms apart.
    Sleep(600);                          // the engine checks twice a second
    EXPECT_FALSE(g_audio.mutedBySystem);
}
