// Microphones and loudspeakers are plugged in and out, the default devices change and the sound server hangs, before,
// during and between calls, in random order. Each microphone hums a note of its own, the other people in the call hum
// another note, and a film plays. These rules must hold: only the chosen microphone is sent, or another one after a
// notice, and never what the computer plays. Some seconds after the last change, the chosen microphone and speakers are
// in use if they are plugged in.
// QUOR_SOUND_MINUTES=20 plays for that long, each time with another seed; QUOR_SOUND_START=7 begins with seed 7.
#include <random>

#include "app/main_window.h"
#include "base/text.h"
#include "driver/driver.h"
#include "platform/internal.h"
#include "platform/pulse.h"
#include "store/prefs.h"
#include "voice/audio.h"
#include "voice/hearing.h"
#include "voice/sound/codec.h"

namespace {

const int FILM = 1900, VOICES = 1500; // hertz; whole numbers of waves fit into a frame
const double LOUD = 4000;             // the first frame from a new device still contains a little of the old one

struct Device {
    const char *name, *label;
    int note = 0;             // hertz; 0 for loudspeakers
    std::string plugged = ""; // its module in the sound server
};

struct Devices : MainWindow {
    SoundServer server;
    Device microphones[3] = {{"mic1", "Headset", 400}, {"mic2", "Webcam", 700}, {"mic3", "Table", 1000}};
    Device speakers[3] = {{"out1", "Headset"}, {"out2", "Television"}, {"out3", "Boxes"}};
    std::mt19937 dice;
    std::string story;
    std::jthread halt;
    int heard = 0; // frames of voice, in all runs

    void SetUp() override {
        MainWindow::SetUp();
        plays("desk", FILM);
        for (const Device& d : microphones) { // each microphone is in a room of its own
            server.load("module-null-sink norewinds=1 rate=48000 sink_name=" + room(d));
            plays(room(d), d.note);
        }
        server.tell("set-default-sink desk");
        g_prefs.sounds = g_prefs.notify = false;
        g_prefs.insens = -100;
        g_channels[70].kind = CH_VOICE;
    }
    void TearDown() override {
        localVoiceCleanup(false);
        EXPECT_TRUE(eventually(soundThreadsEnd));
        SDL_AudioQuit(); // while there is a server
        g_prefs = {};
        MainWindow::TearDown();
    }

    static std::string room(const Device& d) { return std::string("room-") + d.name; }
    void plays(const std::string& sink, int note) const {
        server.load("module-sine sink=" + sink + " frequency=" + std::to_string(note));
    }
    int roll(int sides) { return int(dice() % unsigned(sides)); }

    // ---- what the service receives ----

    sound::Decoder decoder;
    std::set<LPARAM> told[2]; // DeviceTrouble that was reported, of the speakers and of the microphone
    int notices = 0;
    int rightFrames = 0; // in a row

    const Device* chosen(bool input) {
        const std::string& label = input ? g_prefs.indev : g_prefs.outdev;
        for (const Device& d : input ? microphones : speakers)
            if (d.label == label) return &d;
        return nullptr;
    }

    void takeNotices() {
        PostMessageW(g_hwnd, WM_APP, 0, 0);
        for (MSG msg; GetMessageW(&msg, nullptr, 0, 0) && msg.message != WM_APP;) {
            if (msg.message == WM_QV_NOTICE &&
                (msg.wParam == NOTICE_NO_MICROPHONE || msg.wParam == NOTICE_NO_SPEAKERS)) {
                told[msg.wParam == NOTICE_NO_MICROPHONE].insert(msg.lParam);
                notices++;
            }
            if (msg.message != WM_TIMER) DispatchMessageW(&msg);
        }
    }

    // Checks the frames sent since the last call. Returns the note of the last one, 0 for none.
    int listen() {
        std::deque<std::string> frames;
        {
            std::lock_guard lock(g_net.sendMx);
            frames.swap(g_net.voiceQ);
        }
        const int before = notices;
        takeNotices(); // notices are posted before the first frame of their microphone
        int last = 0;
        for (const std::string& frame : frames) {
            Pkt p;
            if (!decode(frame.substr(4), p)) continue;
            heard++;
            const sound::Samples samples = decoder.decode({p.g("d")});
            std::map<double, int> notes{{LOUD, 0}}; // a gap contains a little of all notes
            for (const int each : {FILM, VOICES, microphones[0].note, microphones[1].note, microphones[2].note})
                notes[noteIn(samples, each)] = each;
            last = notes.rbegin()->second;
            EXPECT_TRUE(last != FILM && last != VOICES) << "the others hear what the computer plays";
            const Device* mine = chosen(true);
            const bool right = last && (!mine || last == mine->note);
            EXPECT_TRUE(!last || right || told[true].count(DEVICE_REPLACED))
                << "another microphone is used, and no notice says so";
            rightFrames = right ? rightFrames + 1 : 0;
        }
        if (!frames.empty() && rightFrames > 25 && notices == before)
            told[true].clear(); // the next replacement must be reported again
        return last;
    }

    // The others in the call hum all the time.
    uint32_t sequence = 0;
    DWORD began = GetTickCount();
    sound::Encoder encoder;
    const std::string note = hum(VOICES, 1);

    int live(int ms) {
        int last = 0;
        for (const DWORD from = GetTickCount(); GetTickCount() - from < DWORD(ms) && !HasFailure(); Sleep(5)) {
            for (; sequence < (GetTickCount() - began) / 20; sequence++)
                g_audio.onVoiceSeq(2, sequence, encoder.encode({(const int16_t*)note.data(), sound::FRAME}, 48));
            if (const int now = listen()) last = now;
        }
        return last;
    }

    // ---- what the user hears ----

    bool playsVoices(const std::string& sink) {
        const std::string file = folder / "heard";
        const std::string command = "timeout 2 parec --latency-msec=20 --raw --format=s16le --rate=48000 --channels=1 "
                                    "--device=" +
                                    sink + ".monitor >" + file;
        std::atomic<bool> done = false;
        std::jthread recorder([&] {
            (void)!system(command.c_str());
            done = true;
        });
        while (!done) {
            live(20);
            Sleep(1);
        }
        return noteIn(lastPlayed(file, 1000, 1), VOICES) >
               LOUD / 8; // with the gaps of a busy machine; on other devices it is 0
    }
    Folder folder;

    // ---- some seconds later ----

    void check() {
        if (halt.joinable()) halt.join();
        if (!g_myVoice) return;
        live(3000);
        const Device* mine = chosen(true);
        const bool any = std::ranges::any_of(microphones, [](const Device& d) { return !d.plugged.empty(); });
        int now = live(300);
        for (int more = 0; any && !now && more < 10; more++) now = live(300); // a busy machine opens devices slowly
        if (mine && !mine->plugged.empty()) {
            EXPECT_EQ(now, mine->note) << "not the chosen microphone";
        } else if (any) {
            EXPECT_TRUE(now) << "no microphone, though there is one";
        } else {
            EXPECT_TRUE(told[true].count(DEVICE_MISSING)) << "there is no microphone, and no notice says so";
        }

        const Device* loud = chosen(false);
        if (loud && !loud->plugged.empty()) {
            EXPECT_TRUE(playsVoices(loud->name)) << "not the chosen loudspeaker";
        } else if (loud) {
            EXPECT_TRUE(told[false].count(DEVICE_REPLACED)) << "other speakers are used, and no notice says so";
        }
    }

    // ---- what happens ----

    void plug(Device& d) {
        const std::string label = std::string("device.description=") + d.label;
        if (!d.plugged.empty()) server.unload(std::exchange(d.plugged, ""));
        else if (d.note)
            d.plugged = server.load("module-remap-source master=" + room(d) + ".monitor source_name=" + d.name +
                                    " source_properties=" + label);
        else
            d.plugged = server.load("module-null-sink norewinds=1 sink_name=" + std::string(d.name) +
                                    " sink_properties=" + label);
    }
    void join() {
        if (g_myVoice) return;
        told[true].clear();
        if (!g_audio.playing) told[false].clear(); // otherwise the speakers are still those of the last call
        rightFrames = 0;
        joinVoice(70, true);
        receive("voice_ok", {{{"cid", "70"}, {"speak", "1"}}});
    }
    void hangUp() { leaveVoice(); }
    void choose(bool input) {
        listen();
        const int i = roll(4);
        std::string& device = input ? g_prefs.indev : g_prefs.outdev;
        device = i == 3 ? "" : input ? microphones[i].label : speakers[i].label;
        told[input].clear();
        rightFrames = 0;
        g_audio.deviceChosen(input);
        std::lock_guard lock(g_net.sendMx);
        g_net.voiceQ.clear(); // the last frames of the old device
    }
    void standStill() {
        if (halt.joinable()) halt.join();
        server.standsStill(true);
        halt = std::jthread([this, ms = DWORD(roll(1500))] {
            Sleep(ms);
            server.standsStill(false);
        });
    }

    void play(unsigned start) {
        SCOPED_TRACE("QUOR_SOUND_START=" + std::to_string(start));
        dice.seed(start);
        story.clear();
        hangUp();
        g_prefs.indev = g_prefs.outdev = "";
        for (Device* all : {microphones, speakers})
            for (int i = 0; i < 3; i++)
                if (!all[i].plugged.empty()) plug(all[i]);
        for (int i = 0; i < 20 && !HasFailure(); i++) {
            const int what = roll(10), which = roll(3);
            const auto step = [&](const std::string& name) { story += name + "\n"; };
            if (what >= 2 && halt.joinable()) halt.join(); // pactl would wait for it
            if (what == 0) {
                step("the server stands still");
                standStill();
            } else if (what == 1) {
                step(g_myVoice ? "hang up" : "join");
                if (g_myVoice) hangUp();
                else join();
            } else if (what < 5) {
                step((microphones[which].plugged.empty() ? "plug in the microphone " : "unplug the microphone ") +
                     std::string(microphones[which].label));
                plug(microphones[which]);
            } else if (what < 7) {
                step((speakers[which].plugged.empty() ? "plug in the speakers " : "unplug the speakers ") +
                     std::string(speakers[which].label));
                plug(speakers[which]);
            } else if (what == 7) {
                choose(true);
                step("choose the microphone " + g_prefs.indev);
            } else if (what == 8) {
                choose(false);
                step("choose the speakers " + g_prefs.outdev);
            } else if (roll(2)) {
                step("the default source is the film");
                server.tell("set-default-source desk.monitor");
            } else if (!microphones[which].plugged.empty()) {
                step("another default source");
                server.tell(std::string("set-default-source ") + microphones[which].name);
            }
            live(roll(4) ? roll(100) : roll(1000));
            if (i % 7 == 6) {
                step("rest");
                check();
            }
        }
        join();
        check();
        if (HasFailure()) ADD_FAILURE() << story;
    }
};

} // namespace

TEST_F(Devices, CallsUseTheChosenMicrophoneAndSpeakers) {
    const char *minutes = getenv("QUOR_SOUND_MINUTES"), *start = getenv("QUOR_SOUND_START");
    const double until = preciseMs() + (minutes ? atof(minutes) * 60000 : 20000);
    unsigned life = start ? unsigned(atol(start)) : minutes ? std::random_device()() : 1;
    do play(life++);
    while (preciseMs() < until && !HasFailure());
    EXPECT_GT(heard, 0);
}
