// The sound engine with its threads, between two files in place of a sound card.
#include <netinet/in.h>
#include <sys/resource.h>
#include <unistd.h>

#include "app/shell.h"
#include "auth/screens.h"
#include "base/sleep.h"
#include "base/text.h"
#include "driver/driver.h"
#include "messages/call/ring.h"
#include "messages/composer/drafts.h"
#include "messages/composer/recorder.h"
#include "net/outside.h"
#include "packets/support.h"
#include "platform/fulldisk.h"
#include "platform/internal.h"
#include "platform/support.h"
#include "store/account.h"
#include "store/clock.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "voice/audio.h"
#include "voice/customsounds.h"
#include "voice/hearing.h"
#include "voice/recorder.h"
#include "voice/share.h"
#include "voice/sound/codec.h"
#include "voice/sound/gate.h"
#include "voice/sound/wav.h"

namespace {

// The test's own microphone and the simulated other user hum different notes, so noteIn can tell
// whose voice is in a recording.
const int MINE = 400, THEIRS = 700; // hertz

// Writes the lowest byte first and recurses for the rest: little(8000, 4) gives the bytes 40 1F 00
// 00 in hexadecimal, as 8000 is 0x1F40.
std::string little(size_t value, int bytes) { return bytes ? char(value) + little(value >> 8, bytes - 1) : ""; }

// Builds a header of 56 bytes followed by the data. The LIST chunk in front has 3 bytes and one of
// padding, which a reader must skip to find the format. The RIFF size, byte rate and block size
// stay 0, so a reader that relies on them fails.
std::string wav(const std::string& data, size_t rate, size_t channels = 1, size_t bits = 16, size_t kind = 1) {
    return "RIFF" + little(0, 4) + "WAVELIST" + little(3, 4) + little(0, 4) + "fmt " + little(16, 4) + little(kind, 2) +
           little(channels, 2) + little(rate, 4) + little(0, 6) + little(bits, 2) + "data" + little(data.size(), 4) +
           data;
}

// Runs the engine inside the test process, with the files "in" and "out" as its sound card. Tests
// play the service: receive() delivers its packets and sent() returns what the client has told it.
// The engine's state is global, so the constructor and destructor must reset whatever a test
// changes. The folder is declared first because the variables point into it.
struct Engine : Store {
    Folder folder;
    Variable home{"HOME", folder.path.c_str()}, driver{"SDL_AUDIODRIVER", "disk"};
    Variable in{"SDL_DISKAUDIOFILEIN", (folder / "in").c_str()}, out{"SDL_DISKAUDIOFILE", (folder / "out").c_str()};

    Engine() {
        folder.write("in", hum(MINE, 120));
        g_prefs = {};
        g_sleepCheckedAt = steadyMs(); // the time of earlier tests must not count as a sleep of the computer
        pauseCall(); // a new connection: joins that earlier tests have left unanswered are forgotten
        returnToCall();
    }
    ~Engine() override {
        localVoiceCleanup(false);
        // The threads use the files and globals that are taken away next, so they must have ended
        // before SDL is shut down and the folder goes.
        EXPECT_TRUE(eventually(soundThreadsEnd));
        SDL_AudioQuit();
        for (int chime = 0; chime < CHIME_COUNT; chime++) g_csfx.reset(chime);
        g_audio.gains.clear();
        g_audio.localMute.clear();
        g_prefs = {};
    }

    static void letIn(long long cid, const char* speak = "1", std::vector<Rec> records = {}) {
        records.insert(records.begin(), Rec{{"cid", std::to_string(cid)}, {"speak", speak}});
        receive("voice_ok", records);
    }
    // Sends the request only. Until letIn() follows, the join is unanswered, which many tests
    // below depend on.
    static void asks(long long cid) {
        g_channels[cid].kind = CH_VOICE;
        joinVoice(cid, true);
    }
    static void joins(const char* speak = "1", std::vector<Rec> records = {}) {
        asks(70);
        letIn(70, speak, records);
    }

    // Returns the packets that are sent during the microphone's next few frames.
    static std::vector<Pkt> voiceSent() {
        // The level is in decibels and the microphone's thread overwrites it with each frame, so
        // the marker 1 disappears when a frame has been handled. This needs a running capture even
        // where no packet is expected; with a closed microphone the wait itself fails.
        auto frames = [](int count) {
            while (count--) {
                g_audio.level = 1;
                EXPECT_TRUE(eventually([] { return g_audio.level != 1; }));
            }
            std::lock_guard lock(g_net.sendMx);
            return std::exchange(g_net.voiceQ, {});
        };
        g_audio.followPrefs();
        frames(2); // one may have been pending
        std::vector<Pkt> packets;
        // The packet begins after the first four bytes of a queued frame.
        for (const std::string& frame : frames(3)) decode(frame.substr(4), packets.emplace_back());
        return packets;
    }

    bool somebodyHumsUntil(const std::function<bool()>& done) {
        g_audio.followPrefs();
        // Only the first 20 ms of the note are sent, over and over. At 700 Hz they hold exactly 14
        // periods, so the repeated frames join into an unbroken tone.
        const std::string note = hum(THEIRS, 1);
        sound::Encoder encoder;
        return eventually([&] {
            // Sends as user 2 as many frames as real time requires: one second after the fixture
            // began, 50 are due. The number is kept between calls, so a later call first catches
            // up and never reuses a sequence number.
            for (; sequence < (GetTickCount() - began) / 20; sequence++)
                g_audio.onVoiceSeq(2, sequence, encoder.encode({(const int16_t*)note.data(), sound::FRAME}, 48));
            return done();
        });
    }
    bool hearsOther(double amplitude) {
        return somebodyHumsUntil([&] {
            const sound::Samples played = lastPlayed(folder / "out", 100);
            // Accepts a deviation of a fifth: 2000 means 1600 to 2400. For 0 there is no tolerance
            // at all, and an empty recording does not pass as silence.
            return !played.empty() && std::abs(noteIn(played, THEIRS) - amplitude) <= amplitude / 5;
        });
    }
    const DWORD began = GetTickCount();
    uint32_t sequence = 0;

    // Plays the sound and returns its samples without the silent ones.
    sound::Samples sounds(int chime, bool force = false) {
        g_audio.startPlayback();
        g_audio.chime(chime, force);
        // Lets the output close by itself once the sound has been played, which is the sign that
        // the file is complete.
        g_audio.stopWhenIdle = true;
        EXPECT_TRUE(eventually([] { return !g_audio.playing; }));
        EXPECT_TRUE(eventually(soundThreadsEnd)); // the device closes its file last
        sound::Samples played = lastPlayed(folder / "out", 60000);
        // Samples inside a tone that happen to be zero go as well, so lengths can be compared only
        // roughly.
        std::erase(played, 0);
        return played;
    }
};

} // namespace

TEST_F(Engine, NoFrameIsSentUnlessTheMicrophoneIsOpen) {
    g_audio.startCapture(false);
    EXPECT_TRUE(voiceSent().empty()) << "during a microphone test";
    // The hum has an amplitude of 8000, so its effective value is 5657. Relative to 32768 that is
    // -15.3 dB.
    EXPECT_TRUE(eventually([] { return std::abs(g_audio.level + 15.3) < 0.5; }));

    joins();
    const std::vector<Pkt> frames = voiceSent();
    ASSERT_GE(frames.size(), 2u) << "the call takes over the microphone";
    EXPECT_EQ(toI(frames[1].g("q")), toI(frames[0].g("q")) + 1);
    EXPECT_TRUE(g_audio.speaking(g_me.id));
    g_audio.startCapture(false);
    EXPECT_FALSE(voiceSent().empty()) << "a microphone test in a call";

    // Each entry must silence an open microphone on its own.
    const std::pair<const char*, void (*)()> reasons[] = {
        {"muted", toggleMute},
        {"deafened", toggleDeaf},
        {"push to talk", [] { g_prefs.ptt = true; }},
        {"listen only", [] { joins("0"); }},
        {"a voice message is recorded", [] { startVoiceMessage(5); }},
        {"muted by the server, and told so again",
         [] {
             const Rec muted{{"k", "v"}, {"uid", "1"}, {"cid", "70"}, {"smute", "1"}};
             receive("vs", {muted});
             // The mute now arrives with the answer to a join instead of as an event; it must hold
             // in both cases.
             joins("1", {muted});
         }},
    };
    for (auto [reason, bringAbout] : reasons) {
        bringAbout();
        EXPECT_TRUE(voiceSent().empty()) << reason;
        EXPECT_FALSE(g_audio.speaking(g_me.id)) << reason;
        // Undoes the reason and joins again, so that the next one also starts with a voice that is
        // being sent. Otherwise an earlier reason could hide that a later one has no effect.
        finishVoiceMessage(false);
        g_prefs = {};
        g_voice.clear();
        joins();
    }

    leaveVoice();
    EXPECT_FALSE(g_audio.capturing);
}

TEST_F(Engine, JoiningACallWhileRecordingSendsMyVoice) {
    // The recording already holds the microphone; the call has to take it over.
    startVoiceMessage(5);
    joins();
    EXPECT_FALSE(voiceSent().empty());
}

// The right to speak changes with the channel, with moderators and when a mute expires.
TEST_F(Engine, VoiceIsSentOnlyWithTheRightToSpeakAndChangesAreReported) {
    auto inChannel = [](long long perms) {
        const Rec room{{"k", "c"}, {"cid", "70"}, {"gid", "7"}, {"type", "voice"}, {"perms", std::to_string(perms)}};
        return [=] { receive("sync", {room}); };
    };
    // The mute is given as the time when it ends, in seconds; 0 means none.
    auto inServer = [](long long mutedUntil) {
        const Rec me{{"k", "m"}, {"gid", "7"}, {"uid", "1"}, {"mu", std::to_string(mutedUntil)}};
        return [=] { receive("sync", {me}); };
    };
    auto byModerator = [](const char* muted) {
        return [=] { receive("vs", {{{"k", "v"}, {"uid", "1"}, {"cid", "70"}, {"smute", muted}}}); };
    };
    // The steps build on each other. When the mute ends, for example, the voice stays off because
    // the right to speak was taken one step before.
    const struct {
        const char* what;
        std::function<void()> happens;
        bool heard;
    } steps[] = {{"may only listen", [] { joins("0"); }, false},
                 {"given the right", inChannel(Perm::Speak), true},
                 {"muted in the server", inServer(serviceNow() + 600), false},
                 {"the right is taken", inChannel(Perm::Connect), false},
                 {"the mute ends", inServer(0), false},
                 {"given the right again", inChannel(Perm::Speak), true},
                 {"voice-muted", byModerator("1"), false},
                 {"no longer voice-muted", byModerator("0"), true},
                 {"muted in the server for two seconds", [&] { inServer(serviceNow() + 2)(); }, false}};
    inChannel(Perm::Connect)();
    bool heard = true; // users who join expect to be heard
    for (const auto& step : steps) {
        g_toasts.clear();
        step.happens();
        EXPECT_EQ(!voiceSent().empty(), step.heard) << step.what;
        EXPECT_EQ(microphoneIsOff(), !step.heard) << step.what;
        // A notice is due exactly when being heard changes. The first step goes from true to false
        // and needs one; "the right is taken" goes from false to false and must stay quiet.
        EXPECT_EQ(!g_toasts.empty(), step.heard != std::exchange(heard, step.heard)) << step.what;
    }
    // No packet announces the end of the last mute. The client has to notice by itself that the
    // two seconds are over.
    EXPECT_TRUE(eventually([] { return reviewLive(), g_voiceSpeak.load(); }));
}

TEST_F(Engine, SleepEndsTheCallAndOffersToJoinAgain) {
    joins();
    ASSERT_FALSE(voiceSent().empty());
    sent();
    // Moving the last check back by 121 seconds looks like a computer that was asleep. It is
    // repeated because each check may renew the time, and neither thread may send voice before
    // reviewLive() ends the call.
    for (int i = 0; i < 3; i++, Sleep(25)) g_sleepCheckedAt -= 121'000; // the microphone's thread wakes first
    EXPECT_TRUE(voiceSent().empty());
    reviewLive();
    EXPECT_FALSE(g_myVoice || g_audio.capturing);
    std::vector<Pkt> told = sent();
    ASSERT_EQ(told.size(), 1u);
    EXPECT_EQ(told[0].type, "voice_leave");

    ASSERT_EQ(g_mo.button, L"Join");
    // Calls a copy, because the dialog that owns the function is closed while it runs.
    std::function<void()>(g_mo.onConfirm)();
    EXPECT_EQ(g_mo.kind, Mo::None);
    letIn(70);
    EXPECT_FALSE(voiceSent().empty());
}

// Otherwise the recording would continue with what is said in the room the next morning.
TEST_F(Engine, SleepEndsARecordingAndKeepsItAsADraft) {
    startVoiceMessage(70);
    // The microphone's thread appends to the packets, so even their count is read under the lock.
    auto said = [] {
        std::lock_guard lock(g_vrec.mutex);
        return g_vrec.packets.size();
    };
    ASSERT_TRUE(eventually([&] { return said() > 30; }));
    g_sleepCheckedAt -= 121'000; // the microphone's thread wakes first
    const size_t before = said();
    Sleep(100);
    // One frame may have been on its way when the sleep was noticed.
    EXPECT_LE(said(), before + 1);
    reviewLive();
    EXPECT_FALSE(g_vrecActive || g_vrec.running);
    ASSERT_EQ(unsentRecords().size(), 1u);
    EXPECT_EQ(rg(unsentRecords()[0], "cid"), "70");
    unsentSignedOut();
}

TEST_F(Engine, ACallRingsOnlyWhileItsCallerWaits) {
    auto talks = [](long long uid, long long cid, long long since = 0) { // `since`: seconds ago
        const std::string joined = std::to_string((serviceNow() - since) * 1000);
        return Rec{{"k", "v"}, {"uid", std::to_string(uid)}, {"cid", std::to_string(cid)}, {"jt", joined}};
    };
    // The other person's id is a tenth of the conversation's: 20 is with user 2, 30 with user 3.
    auto conversation = [](long long cid, const char* request = "0") {
        const std::string peer = std::to_string(cid / 10);
        return Rec{{"k", "c"}, {"cid", std::to_string(cid)}, {"type", "dm"}, {"peer", peer}, {"req", request}};
    };
    // Imitates a lost connection: the call is paused, then the new connection brings a full set of
    // records. Only `inCalls` tells who is still waiting; no ring packets are repeated.
    auto blink = [&](std::vector<Rec> inCalls) {
        inCalls.insert(inCalls.end(), {conversation(20), conversation(30), conversation(40)});
        return [=] {
            pauseCall();
            receive("ready", inCalls);
        };
    };
    // `rings` is the conversation that must ring afterwards, or 0 for none. Both 20 and 30 are
    // waiting at the start, and the later one, 30, rings.
    const struct {
        const char* what;
        std::function<void()> happens;
        long long rings;
    } cases[] = {{"both wait", [] {}, 30},
                 {"the second gives up",
                  [] {
                      receive("ring_end", {{{"cid", "30"}}});
                  },
                  20},
                 {"the second is declined", [] { declineCall(30); }, 20},
                 {"the first gives up",
                  [] {
                      receive("ring_end", {{{"cid", "20"}}});
                  },
                  30},
                 {"the second is answered on the phone", [&] { receive("vs", {talks(1, 30)}); }, 20},
                 {"another call, without a report that the phone hung up",
                  [&] {
                      receive("vs", {talks(1, 30)});
                      // The new ring shows that the earlier answer on the phone is over, although
                      // nothing has said so.
                      receive("ring", {talks(3, 30)});
                  },
                  30},
                 {"the second is answered", [] { answerCall(30); }, 20},
                 {"the second is answered from another call, and then not",
                  [] {
                      joins();
                      answerCall(30);
                      EXPECT_EQ(g_ringCid, 20) << "the other call rings above the question";
                      closeModal();
                      reviewLive();
                  },
                  30},
                 {"the second is a stranger", [&] { receive("sync", {conversation(30, "1")}); }, 20},
                 {"the second is blocked",
                  [] {
                      receive("sync", {{{"k", "f"}, {"uid", "3"}, {"state", "blocked"}}});
                  },
                  20},
                 {"a lost connection", blink({talks(2, 20), talks(3, 30)}), 30},
                 {"the second gave up meanwhile", blink({talks(2, 20)}), 20},
                 {"a third has called meanwhile", blink({talks(2, 20), talks(4, 40)}), 40},
                 {"a third has called meanwhile, and the phone has answered",
                  blink({talks(2, 20), talks(4, 40), talks(1, 40)}), 20},
                 {"a third has called meanwhile, and the service still has me in an earlier call",
                  blink({talks(4, 40), talks(1, 40, 60)}), 40},
                 {"the computer has slept",
                  [] {
                      g_sleepCheckedAt -= 121'000;
                      reviewLive();
                  },
                  0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        g_voice.clear();
        g_friends.clear();
        receive("sync", {conversation(20), conversation(30)});
        for (long long uid : {2, 3}) {
            const Rec call = talks(uid, uid * 10);
            // The first packet puts the caller into the conversation's call, the second makes it
            // ring. User 3 comes last.
            receive("vs", {call});
            receive("ring", {call});
        }
        EXPECT_EQ(g_ringCid, 30);
        c.happens();
        EXPECT_EQ(g_ringCid, c.rings);
        closeRing();
        leaveVoice();
    }
}

// A process looks up only once whether there is such a setting, so each case runs in its own process.
TEST_F(Engine, DoNotDisturbShowsACallOnlyInTheWindow) {
    if (!std::filesystem::exists("/usr/share/glib-2.0/schemas/org.gnome.desktop.notifications.gschema.xml"))
        GTEST_SKIP() << "GNOME's settings are not installed";
    // The child starts the test binary anew instead of forking a process that already has threads.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    Variable desktop{"XDG_CURRENT_DESKTOP", "GNOME"}, kept{"GSETTINGS_BACKEND", "keyfile"};
    Variable settings{"XDG_CONFIG_HOME", folder.path.c_str()};
    std::filesystem::create_directories(folder / "glib-2.0/settings");
    for (const bool disturb : {true, false}) {
        const std::string banners = disturb ? "true" : "false";
        folder.write("glib-2.0/settings/keyfile", "[org/gnome/desktop/notifications]\nshow-banners=" + banners + "\n");
        const auto rings = [&] {
            showRing(80, 2);
            // The window must show the call in both cases; a desktop notification may exist only
            // if banners are on.
            const bool right = g_ringCid == 80 && g_desk.empty() != disturb;
            // _exit runs no destructors, so the child has to remove its folder itself.
            std::filesystem::remove_all(folder.path);
            _exit(right ? 0 : 1);
        };
        EXPECT_EXIT(rings(), testing::ExitedWithCode(0), "") << banners;
    }
}

TEST_F(Engine, WatchingContinuesAfterALostConnectionUnlessTheShareEnded) {
    const Rec room{{"k", "c"}, {"cid", "70"}, {"type", "voice"}},
        shares{{"k", "v"}, {"uid", "2"}, {"cid", "70"}, {"stream", "1"}};
    // In the first round the other user still shares after the reconnect, in the second the share
    // has ended meanwhile.
    for (const std::vector<Rec>& inRoom : {std::vector<Rec>{shares}, {}}) {
        joins("1", {shares});
        watchStream(2);
        pauseCall();
        std::vector<Rec> all = inRoom;
        all.push_back(room);
        receive("ready", all);
        // Drops everything sent so far, so that the check below sees only what follows the answer
        // to the rejoin.
        sent();
        letIn(70, "1", inRoom);
        EXPECT_EQ(g_watching, inRoom.empty() ? 0 : 2);
        ASSERT_FALSE(sent().empty()) << "the service has forgotten what I watch";
        leaveVoice();
    }
    stopScreenDecoder();
}

TEST_F(Engine, SwitchingRoomsEndsMyShareAndWatching) {
    joins();
    // Only the flag is set; no screen is captured.
    g_streaming = true;
    watchStream(2);
    joins();
    EXPECT_TRUE(g_streaming && g_watching) << "the service let me into the same room again";
    asks(80);
    letIn(80);
    EXPECT_FALSE(g_streaming);
    EXPECT_EQ(stagedStream(), 0);
    stopScreenDecoder();
}

TEST_F(Engine, HangingUpCancelsPendingJoins) {
    joins();
    for (int i = 0; i < 3; i++) asks(80); // the answer is slow
    letIn(80);
    leaveVoice();
    asks(80);
    for (int i = 0; i < 2; i++) {
        letIn(80); // the service lets me in, and then out again
        EXPECT_FALSE(g_myVoice || g_audio.capturing);
    }
    letIn(80);
    EXPECT_EQ(g_myVoice, 80);
    leaveVoice();
    letIn(80);
    EXPECT_FALSE(g_myVoice || g_audio.capturing) << "no join was requested";
}

TEST_F(Engine, ADeclinedCallEnds) {
    const Rec hers{{"k", "v"}, {"uid", "2"}, {"cid", "20"}};
    auto call = [](std::vector<Rec> records) {
        g_channels[20].kind = CH_DM;
        g_channels[20].peer = 2;
        joinVoice(20, true);
        letIn(20, "1", std::move(records));
    };
    // The packet names the user who declined, not the conversation.
    auto decline = [] { receive("call_declined", {{{"uid", "2"}}}); };
    call({hers});
    EXPECT_FALSE(aloneInCall());
    decline(); // on her phone, while she talks to me here
    EXPECT_EQ(g_myVoice, 20);
    leaveVoice();
    // Her entry has to go, or she would still count as being in the second call.
    g_voice.clear();
    call({});
    EXPECT_TRUE(aloneInCall());
    decline();
    EXPECT_EQ(g_myVoice, 0);

    call({hers});
    receive("sync", {{{"k", "f"}, {"uid", "2"}, {"state", "blocked"}}});
    EXPECT_EQ(g_myVoice, 0);
    sent();
    // Joining an empty conversation calls the other person, so for a blocked one no request may
    // leave the client.
    joinVoice(20, true);
    EXPECT_TRUE(sent().empty()) << "it would ring for her until I leave";
    joins();
    sent();
    joinVoice(20, false);
    EXPECT_TRUE(sent().empty() && g_myVoice && g_mo.kind == Mo::None) << "nor does it end another call";
    g_friends[9] = "blocked";
    openDm(9, true);
    EXPECT_TRUE(std::ranges::any_of(sent(), [](const Pkt& p) { return p.type == "dm_open" && p.g("call") == "0"; }))
        << "no call will ask for the new conversation";
}

TEST_F(Engine, AnotherRoomOpensOnlyAfterConfirmingToLeaveTheCall) {
    joins();
    g_selChan = 70;
    g_channels[80].kind = CH_VOICE;
    sent();
    // Choosing a room during a call only opens a question. Neither the selection nor the service
    // may notice anything before it is confirmed.
    selectChannel(80);
    EXPECT_EQ(g_selChan, 70);
    EXPECT_TRUE(sent().empty());
    std::function<void()>(g_mo.onConfirm)();
    EXPECT_EQ(g_selChan, 80);
    EXPECT_EQ(sent().at(0).g("cid"), "80");
}

TEST_F(Engine, TheLastChosenRoomCountsAlsoIfItIsTheCurrentOne) {
    joins();
    asks(80); // the answer is slow
    asks(70);
    letIn(80);
    reviewLive();
    EXPECT_TRUE(g_myVoice == 70 && !g_audio.capturing) << "those in the other room would hear me";
    letIn(70);
    EXPECT_TRUE(g_myVoice == 70 && g_audio.capturing);

    // In each round the service lets me into 80 and then refuses the last choice. If 90 is
    // refused, the client leaves 80 and rejoins 70, which is still shown. If 70 itself is refused,
    // there is nothing to return to, so it only leaves.
    const std::pair<long long, std::string> fullRooms[] = {{90, "voice_leave voice_join "}, {70, "voice_leave "}};
    for (const auto& [room, told] : fullRooms) {
        asks(80);
        asks(room);
        letIn(80);
        sent();
        receive("error", {{{"ctx", "voice_join"}, {"msg", "Full."}}});
        std::string said;
        for (const Pkt& p : sent()) said += p.type + " ";
        EXPECT_EQ(said, told) << "the service has me in a room that the window does not show";
        if (room == 90) letIn(70);
    }
    EXPECT_EQ(g_myVoice, 0);
}

TEST_F(Engine, NoCallBeginsDuringMaintenance) {
    asks(90);
    // Drops the request for 90. The only packet allowed afterwards is the one that takes me out of
    // the room again when the late answer arrives.
    sent();
    goScreen(Scr::Maintenance);
    receive("ring", {{{"cid", "80"}, {"uid", "2"}}});
    joinVoice(80, true); // as by a dialog that was still open
    goScreen(Scr::Main);
    letIn(90); // late
    EXPECT_TRUE(!g_myVoice && !g_ringCid && !g_audio.capturing && !g_audio.playing);
    const std::vector<Pkt> told = sent();
    ASSERT_EQ(told.size(), 1u);
    EXPECT_EQ(told[0].type, "voice_leave");
}

TEST_F(Engine, RingingContinuesAfterMyCallEndsAndAfterAFailedAnswer) {
    joins();
    showRing(80, 2);
    receive("voice_kicked", {{{"cid", "70"}, {"why", "alone"}}});
    // The call and the ringing share one output, so the end of the call must not close it.
    EXPECT_TRUE(g_audio.playing && !g_audio.stopWhenIdle) << "the call would ring in silence";

    g_net.state = NET_DOWN;
    // Without a connection the answer cannot be sent, so the call must keep ringing and can be
    // answered later.
    answerCall(80);
    EXPECT_EQ(g_ringCid, 80);
    g_net.state = NET_UP;
    closeRing();
    EXPECT_TRUE(eventually([] { return !g_audio.playing; }));
}

TEST_F(Engine, MutingWhileJoiningCounts) {
    asks(70);
    onHotkey(100, 0);
    letIn(70, "1", {{{"k", "v"}, {"uid", "1"}, {"cid", "70"}, {"mute", "0"}}});
    const Pkt told = sent().back();
    EXPECT_EQ(told.type + told.g("mute"), "voice_state1");
}

// After a reconnect, the new records and the window decide whether the call continues.
TEST_F(Engine, AfterAReconnectACallContinuesOnlyIfItIsStillMineAndVisible) {
    // Joins the ids without a gap, so "70" means exactly one request; two would give "7070".
    // Reading also empties the list of sent packets.
    auto roomsAskedFor = [] {
        std::string rooms;
        for (const Pkt& p : sent())
            if (p.type == "voice_join") rooms += p.g("cid");
        return rooms;
    };
    const std::vector<Rec> all{{{"k", "u"}, {"uid", "1"}, {"name", "moss"}},
                               {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                               {{"k", "c"}, {"cid", "70"}, {"gid", "7"}, {"type", "voice"}},
                               {{"k", "c"}, {"cid", "80"}, {"gid", "7"}, {"type", "voice"}}};
    auto mine = [](int second) {
        const std::string joined = std::to_string(1767225800000 + second * 1000LL);
        return Rec{{"k", "v"}, {"uid", "1"}, {"cid", "70"}, {"jt", joined}};
    };
    auto with = [&](const Rec& record) {
        std::vector<Rec> records = all;
        records.push_back(record);
        return records;
    };
    Rec banned = all[1];
    banned["locked"] = "1";
    // The client asks to rejoin on the new connection, then loses that one as well. It cannot know
    // whether the service let it in, so an entry from second 6 may be its own. One from second 65
    // is too late for that and must be the phone's.
    auto loseTheAnswer = [&] {
        receive("ready", all);
        pauseCall();
        sent();
    };
    const struct {
        const char* what;
        std::function<void()> meanwhile; // between the new connection and its records
        std::vector<Rec> records;
        const char* asksFor;
    } cases[] = {
        {"as before", [] {}, all, "70"},
        {"the service has not noticed", [] {}, with(mine(5)), "70"},
        {"lost again before the answer", loseTheAnswer, all, "70"},
        {"lost again with the answer", loseTheAnswer, with(mine(6)), "70"},
        {"the same, but the call continues on the phone", loseTheAnswer, with(mine(65)), ""},
        {"the call continues on the phone", [] {}, with(mine(6)), ""},
        {"the room is gone", [] {}, {all[0], all[1]}, ""},
        {"banned", [] {}, with(banned), ""},
        {"hung up", leaveVoice, all, ""},
        {"hung up, and another room was chosen; the service has not noticed",
         [&] {
             leaveVoice();
             asks(80);
         },
         with(mine(5)), "80"},
        {"another room was chosen", [] { asks(80); }, all, "80"},
        {"new terms cover it", [] { g_tosNeed = true; }, all, ""},
    };
    for (const auto& c : cases) {
        joins("1", {mine(5)});
        ASSERT_TRUE(g_audio.capturing) << c.what;
        pauseCall();
        EXPECT_FALSE(g_audio.capturing) << c.what;
        // A pause closes the microphone but remembers the room, which is what makes returning
        // possible.
        EXPECT_EQ(g_myVoice, 70) << c.what;
        sent();
        c.meanwhile();
        receive("ready", c.records);
        EXPECT_EQ(roomsAskedFor(), c.asksFor) << c.what;
        // The call is kept if it was asked for again, or if it only waits until the new terms are
        // accepted.
        EXPECT_EQ(g_myVoice != 0, *c.asksFor || g_tosNeed) << c.what;
        if (std::exchange(g_tosNeed, false)) {
            closeModal(); // accepted
            reviewLive();
            EXPECT_EQ(roomsAskedFor(), "70");
        }
        // Hangs up and goes through one more reconnect, so that no room or pending request reaches
        // the next case.
        leaveVoice();
        pauseCall();
        receive("ready", all);
    }

    joins("1", {mine(5)});
    pauseCall();
    sent();
    g_tosNeed = true;
    receive("ready", all);
    g_tosNeed = false;
    // The call was waiting for the terms to be closed. An entry with a new time shows that it now
    // runs elsewhere, so closing them must not ask for it.
    receive("vs", {mine(6)}); // the phone takes the call over while the terms are read
    closeModal();
    reviewLive();
    EXPECT_EQ(roomsAskedFor(), "");
    EXPECT_EQ(g_myVoice, 0);
}

// The phone takes the call while this device has no connection.
TEST_F(Engine, ACallTakenOverDuringAnOutageIsNotTakenBack) {
    Clock clock;
    const Rec room{{"k", "c"}, {"cid", "70"}, {"type", "voice"}};
    joins("1", {{{"k", "v"}, {"uid", "1"}, {"cid", "70"}, {"jt", "1767225800000"}}});
    pauseCall();
    clock.skip(30);
    // Two pauses in a row, but no request to rejoin was sent between them. The entry that is ten
    // seconds newer can therefore not come from this device.
    pauseCall(); // the new connection
    receive("ready", {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}},
                      room,
                      {{"k", "v"}, {"uid", "1"}, {"cid", "70"}, {"jt", "1767225810000"}}});
    EXPECT_EQ(g_myVoice, 0);
}

TEST_F(Engine, ARefusalThatNamesNoRequestEndsOnlyACallThatIsNotAnsweredEither) {
    for (const bool answered : {true, false}) {
        Clock clock;
        joins();
        pauseCall();
        receive("ready",
                {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}}, {{"k", "c"}, {"cid", "70"}, {"type", "voice"}}});
        receive("error", {{{"msg", "Slow down."}}}); // perhaps about something else
        // The refusal may concern some other request, so it cannot end the call at once. Only if
        // the join is still unanswered after the wait is it taken as refused.
        EXPECT_EQ(g_myVoice, 70);
        if (answered) letIn(70);
        clock.skip(11);
        for (int second = 0; second < 2; second++) reviewCall();
        EXPECT_EQ(g_myVoice, answered ? 70 : 0);
    }
}

TEST_F(Engine, AConnectionLostWhileSwitchingRoomsRejoinsTheNewRoom) {
    joins("1", {{{"k", "v"}, {"uid", "1"}, {"cid", "70"}, {"jt", "1767225800000"}}});
    asks(80);
    asks(90);
    // Puts me into 80 on the service's side, while 90 is the room chosen last. The entry for 80
    // below comes from this device's own request and must not be mistaken for the phone.
    letIn(80); // late
    pauseCall();
    EXPECT_EQ(g_myVoice, 90);
    sent();
    receive("ready", {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}},
                      {{"k", "c"}, {"cid", "80"}, {"type", "voice"}},
                      {{"k", "c"}, {"cid", "90"}, {"type", "voice"}},
                      {{"k", "v"}, {"uid", "1"}, {"cid", "80"}, {"jt", "1767225801000"}}});
    EXPECT_EQ(g_myVoice, 90) << "no other device has taken the call";
    const std::vector<Pkt> told = sent();
    EXPECT_TRUE(std::ranges::any_of(told, [](const Pkt& p) { return p.type == "voice_join" && p.g("cid") == "90"; }));
}

TEST_F(Engine, ARoomThatNeverAnsweredIsNotJoinedAfterALostConnection) {
    // A missing answer speaks against the room only if the connection itself works; then the call
    // falls back to 70. If the connection stalls or is silent, the room is not to blame and 80
    // stays the one to rejoin.
    enum Connection { ANSWERS, STALLS, SILENT };
    for (const Connection connection : {ANSWERS, STALLS, SILENT}) {
        Clock clock;
        joins();
        asks(80);
        g_net.answeredPing = connection == STALLS ? GetTickCount() : 0;
        g_net.silent = connection == SILENT;
        clock.skip(11);
        reviewLive();
        pauseCall();
        EXPECT_EQ(g_myVoice, connection == ANSWERS ? 70 : 80) << connection;
        g_net.answeredPing = 0;
        g_net.silent = false;
        leaveVoice();
        returnToCall();
    }
}

TEST_F(Engine, AJoinRefusedByMaintenanceIsNotPending) {
    asks(90);
    receive("error", {{{"ctx", "maint"}, {"msg", "Back soon."}}}); // names no request
    receive("ready", {{{"k", "u"}, {"uid", "1"}, {"name", "moss"}}});
    asks(90);
    // This single answer must be enough. If the refused request still counted as pending, the
    // answer would be taken for that one and ignored.
    letIn(90);
    EXPECT_EQ(g_myVoice, 90);
}

TEST_F(Engine, ABanEndsOnlyTheCallInItsServer) {
    const Rec harbour{{"k", "g"}, {"gid", "7"}, {"locked", "1"}}, moor{{"k", "g"}, {"gid", "8"}, {"locked", "1"}};
    joins();
    g_channels[70].gid = 7;
    // Server 8 is not the one of the room, so its ban must leave the call alone. The next one
    // concerns server 7 and ends the share as well.
    receive("sync", {moor});
    EXPECT_TRUE(g_audio.capturing);
    g_streaming = true;
    receive("sync", {harbour});
    EXPECT_FALSE(g_myVoice || g_audio.capturing || g_streaming);
}

TEST_F(Engine, ItsThreadsHaveHighPriorityWhereAllowed) {
    bool allowed = false;
    // On Linux this changes only the calling thread, so the attempt runs in a short-lived one and
    // leaves the test's own priority as it is.
    std::thread([&] { allowed = setpriority(PRIO_PROCESS, 0, -10) == 0; }).join();
    if (!allowed) GTEST_SKIP();
    joins();
    EXPECT_TRUE(eventually([] {
        int first = 0;
        for (auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
            std::string name;
            std::getline(std::ifstream(task.path() / "comm"), name);
            const bool ours = name == "microphone" || name.starts_with("SDLAudioP"); // SDL's playback thread
            first += ours && getpriority(PRIO_PROCESS, id_t(toI(task.path().filename()))) < 0;
        }
        // Exactly two threads must qualify: the one for the microphone and SDL's playback.
        return first == 2;
    }));
}

TEST_F(Engine, AVoicePlaysAtItsVolumeAlsoRightAfterAMessageSound) {
    g_audio.startPlayback();
    g_audio.chime(CHIME_MESSAGE, false);
    // The output is about to close after the message sound. Joining must cancel that, or the voice
    // would be cut off.
    g_audio.stopWhenIdle = true;
    joins();
    ASSERT_TRUE(hearsOther(8000));
    EXPECT_TRUE(g_audio.speaking(2));

    // The playback thread reads these tables, so they are changed only under the engine's lock.
    auto change = [](auto what) {
        std::lock_guard lock(g_audio.m);
        what();
    };
    change([] { g_audio.gains[2] = 0.5f; });
    g_prefs.outvol = 0.5f;
    // Both volumes apply: 8000 × 0.5 × 0.5 = 2000.
    EXPECT_TRUE(hearsOther(2000));
    change([] { g_audio.localMute.insert(2); });
    EXPECT_TRUE(hearsOther(0));
    change([] { g_audio.localMute.clear(); });
    // The output is set up again, and the volumes must survive that.
    g_audio.deviceChosen(false);
    EXPECT_TRUE(hearsOther(2000));
    toggleDeaf();
    EXPECT_TRUE(hearsOther(0));

    leaveVoice();
    EXPECT_TRUE(somebodyHumsUntil([] { return !g_audio.playing; })) << "late frames do not keep the output open";
    EXPECT_FALSE(g_audio.speaking(2));
}

TEST(Udp, StartsNothingWithoutAnAddressOrAKey) {
    const int service = socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK, 0);
    sockaddr_storage address{};
    (sockaddr_in&)address = {AF_INET, 0, {htonl(INADDR_LOOPBACK)}};
    socklen_t length = sizeof(sockaddr_in);
    ASSERT_EQ(bind(service, (sockaddr*)&address, length) + getsockname(service, (sockaddr*)&address, &length), 0);

    UdpVoice udp;
    const std::string key(64, 'a');
    udp.start(address, 0, "01", key); // length 0: connected by WebSocket, without UDP
    EXPECT_FALSE(udp.send(0, "frame"));
    // A key of one byte is too short, so this start must do nothing either.
    udp.start(address, length, "02", "aa");
    EXPECT_FALSE(udp.send(0, "frame"));
    udp.start(address, length, "03", key);
    char token = 0;
    EXPECT_TRUE(eventually([&] { return recv(service, &token, 1, 0) == 1; }));
    // The three starts carry different tokens. Had one of the first two sent anything, its token
    // would have arrived before this 3.
    EXPECT_EQ(token, 3);
    EXPECT_FALSE(udp.send(0, "frame")) << "no answer yet";
    close(service);
}

TEST_F(Engine, SoundsFollowTheirSettings) {
    // Lets the disk driver wait only 1 ms between writes, so sounds play faster than in real time.
    Variable quickly("SDL_DISKAUDIODELAY", "1");
    std::set<sound::Samples> all;
    for (int chime = 0; chime < CHIME_COUNT; chime++) {
        // The set keeps equal recordings only once, so its size at the end shows whether all
        // chimes differ.
        const sound::Samples played = *all.insert(sounds(chime)).first;
        EXPECT_LT(played.size(), size_t(600 * sound::MS)) << chime;
        EXPECT_GT(sound::levelOf(played), -35) << chime;
    }
    EXPECT_EQ(all.size(), size_t(CHIME_COUNT));

    const float usual = sound::levelOf(sounds(CHIME_MESSAGE));
    // Clears bit 4 of the seven, so 127 becomes 111: the message sound is off and the others stay
    // on. The volume at index 4 belongs to the same sound.
    g_prefs.sfx = 127 - 0x10;
    g_prefs.sfxv[4] = 0.5f;
    g_audio.chime(CHIME_RING, false); // while nothing plays: it must not be heard later
    EXPECT_TRUE(sounds(CHIME_MESSAGE).empty());
    EXPECT_FALSE(sounds(CHIME_MUTED).empty());
    g_prefs.sounds = false;
    EXPECT_TRUE(sounds(CHIME_MUTED).empty());
    // A forced sound ignores both switches but keeps its volume; half the amplitude is 6 dB less.
    EXPECT_NEAR(sound::levelOf(sounds(CHIME_MESSAGE, true)), usual - 6, 0.3);
}

TEST_F(Engine, ACustomSoundIsSavedAndPlayedUntilItIsReset) {
    Variable quickly("SDL_DISKAUDIODELAY", "1");
    folder.write("Bell.wav", wav(hum(THEIRS, 1, 44100), 44100));
    folder.write("text.wav", "RIFF but no sound");
    ASSERT_EQ(g_csfx.choose(CHIME_RING, W(folder / "Bell.wav")), CustomSfx::SAVED);
    // The empty name gives the folder itself, which is no readable file either.
    for (const char* wrong : {"text.wav", "missing.wav", ""})
        EXPECT_EQ(g_csfx.choose(CHIME_RING, W(folder / wrong)), CustomSfx::UNREADABLE) << wrong;
    {
        FullDisk disk(100);
        EXPECT_EQ(g_csfx.choose(CHIME_RING, W(folder / "Bell.wav")), CustomSfx::NOT_SAVED);
    }

    // A new object knows only what was stored, as after a restart. The failed choices above must
    // have left the first sound intact.
    CustomSfx nextRun;
    EXPECT_EQ(nextRun.name(CHIME_RING), L"Bell.wav");
    EXPECT_NEAR(noteIn(*nextRun.samples(CHIME_RING), THEIRS), 8000, 80);
    // The one second of sound, recorded at 44100 Hz, must last one second at the engine's rate
    // too. The tolerance covers the zero samples that sounds() removes.
    EXPECT_NEAR(double(sounds(CHIME_RING).size()), sound::RATE, 500);

    g_csfx.reset(CHIME_RING);
    EXPECT_EQ(CustomSfx().name(CHIME_RING), L"");
    EXPECT_LT(sounds(CHIME_RING).size(), size_t(600 * sound::MS));
}

TEST(Wav, IsMixedDownAndFilteredOrRefused) {
    std::string leftOnly;
    const std::string note = hum(1000, 1, 8000);
    // Puts a silent right sample after each left one. Mixing takes the mean, so the note keeps
    // half its strength: (8000 + 0) / 2 = 4000.
    for (size_t i = 0; i < note.size(); i += 2) leftOnly += note.substr(i, 2) + little(0, 2);
    const std::string file = wav(leftOnly, 8000, 2);
    EXPECT_NEAR(noteIn(sound::readWav(file, 1), 1000), 4000, 40);
    // At 48000 samples a second, 40 kHz would fold to 48 - 40 = 8 kHz, so it has to be filtered
    // out before the rate is reduced.
    EXPECT_LT(sound::levelOf(sound::readWav(wav(hum(40000, 1, 96000), 96000), 1)), -55)
        << "a tone of 40 kHz must not become one of 8 kHz";

    // The first is one sample longer than the limit of one second. The others have 8 bits, another
    // kind of coding, no rate, no channels and no data.
    for (const std::string& wrong : {wav(note + "..", 8000), wav(note, 8000, 1, 8), wav(note, 8000, 1, 16, 3),
                                     wav(note, 0), wav(note, 8000, 0), wav("", 8000)})
        EXPECT_TRUE(sound::readWav(wrong, 1).empty());
    // Covers the header of 56 bytes and the first 8 bytes of sound, once cut off at each place and
    // once with that byte overwritten.
    for (size_t at = 0; at < 64; at++) { // the sanitizers watch
        // The data chunk still claims 32000 bytes while only 144 follow, so the reader must not
        // trust the stated size.
        std::string broken = file.substr(0, 200);
        sound::readWav(broken.substr(0, at), 1);
        broken[at] = char(0xFF);
        sound::readWav(broken, 1);
    }
}
