// Devices of a real sound server, which are plugged in and out, while the server may hang.
#include "platform/pulse.h"

#include "platform/internal.h"

namespace {
struct Pulse : testing::Test {
    SoundServer server;
    std::string plugged;

    Pulse() { plug(true); }
    ~Pulse() override { SDL_AudioQuit(); } // before the server ends

    void plug(bool in) {
        if (in)
            plugged = server.load("module-remap-source master=desk.monitor source_name=headset "
                                  "source_properties=device.description=Headset");
        else server.unload(plugged);
        for (int tries = 0; tries < 100 && (listed() >= 0) != in; tries++) Sleep(100); // a busy machine takes longer
    }
    static int listed() {
        const std::vector<std::wstring> names = qv::soundDeviceNames(true);
        const auto found = std::ranges::find(names, L"Headset");
        return found == names.end() ? -1 : int(found - names.begin());
    }
};

QvWave* microphone(int number, HANDLE event) {
    return qv::openSoundDevice(
        true, [=](const std::vector<std::wstring>&) { return number; }, event);
}

struct Recording {
    static constexpr int BUFFERS = 6;
    HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    QvWave* const device;
    WAVEHDR headers[BUFFERS];
    char samples[BUFFERS][1920];

    explicit Recording(int number) : device(microphone(number, event)) {
        if (!device) throw std::runtime_error("the microphone can't be opened");
        for (int i = 0; i < BUFFERS; i++) {
            headers[i].lpData = samples[i];
            headers[i].dwBufferLength = sizeof samples[i];
            qv::queueSound(device, &headers[i]);
        }
    }
    ~Recording() {
        qv::closeSoundDevice(device);
        CloseHandle(event);
    }
    // Returns the ms of sound that were recorded within `ms`.
    int hears(int ms) {
        int heard = 0;
        for (const DWORD from = GetTickCount(); GetTickCount() - from < DWORD(ms); WaitForSingleObject(event, 10))
            for (WAVEHDR& h : headers) {
                if (!(__atomic_load_n(&h.dwFlags, __ATOMIC_ACQUIRE) & WHDR_DONE)) continue;
                heard += int(h.dwBytesRecorded) / 96;
                EXPECT_TRUE(qv::queueSound(device, &h));
            }
        return heard;
    }
};

// Blocks a thread of this process while this object exists.
class HeldUp {
public:
    explicit HeldUp(const std::string& name) {
        signal(SIGUSR1, [](int) {
            for (held = 2; held;) usleep(1000);
        });
        held = 1;
        for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
            std::string found;
            if (std::ifstream(task.path() / "comm") >> found; found == name)
                tgkill(getpid(), std::stoi(task.path().filename()), SIGUSR1);
        }
        for (int tries = 0; held < 2 && tries < 1000; tries++) usleep(1000);
        EXPECT_EQ(held, 2) << "no thread " << name;
    }
    ~HeldUp() { held = 0; }
    HeldUp(const HeldUp&) = delete;

private:
    static inline std::atomic<int> held;
};
} // namespace

TEST_F(Pulse, AHeadsetPluggedInAgainKeepsItsName) {
    EXPECT_GE(listed(), 0);
    plug(false);
    plug(true);
    EXPECT_GE(listed(), 0) << "it was plugged in again while idle";
    {
        Recording recording(listed());
        EXPECT_GT(recording.hears(300), 0);
        plug(false);
        plug(true);
    }
    EXPECT_GE(listed(), 0) << "it was plugged in again while in use";
    EXPECT_GT(Recording(listed()).hears(300), 0);
}

TEST_F(Pulse, SoundFromAHangingServerIsNotRecordedLate) {
    Recording recording(listed());
    EXPECT_GT(recording.hears(500), 200);
    for (int halt : {300, 300, 500, 900, 1700, 3000}) { // many short halts must not change how a long one is handled
        recording.hears(60);
        server.standsStill(true);
        std::jthread later([&] { // recording may wait for the server
            Sleep(DWORD(halt));
            server.standsStill(false);
        });
        recording.hears(halt);
    }
    const int heard = recording.hears(1000);
    EXPECT_GT(heard, 300);
    EXPECT_LT(heard, 2000); // one second, and what a slow device may deliver together
}

TEST_F(Pulse, TheClientSurvivesAServerThatHangsForHalfAMinute) {
    plug(false); // the change starts the thread that listens for more
    {
        HeldUp library("PulseHotplug");
        server.tell("set-sink-volume desk 50%");
        server.standsStill(true);
    }             // now the thread handles that event, and queries a server that hangs
    Sleep(32000); // that query times out after half a minute
    server.standsStill(false);
    plug(true);
    EXPECT_GE(listed(), 0);
}

TEST_F(Pulse, TheComputersOutputIsNotUsedAsAMicrophone) {
    server.tell("set-default-source desk.monitor");
    {
        Recording recording(-1); // the headset, the only one there is
        EXPECT_GT(recording.hears(300), 0);
        plug(false);
        const auto goesOn = [&] {
            SDL_PumpEvents(); // like the client's loop: the end of a device may arrive with the events
            return qv::queueSound(recording.device, &recording.headers[0]);
        };
        for (int tries = 0; goesOn() && tries < 100; tries++) Sleep(100);
        EXPECT_FALSE(goesOn()) << "the recording continues from another source";
    }
    EXPECT_FALSE(microphone(-1, nullptr));
}
