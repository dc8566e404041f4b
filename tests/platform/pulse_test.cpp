// Sound devices of a real sound server, which come, go and stand still.
#include "support.h"

#include <csignal>
#include <spawn.h>
#include <sys/wait.h>

#include "platform/audio_names.h"
#include "platform/internal.h"

namespace {
struct Pulse : testing::Test {
    Folder folder;
    const std::string socket = folder / "native"; // as on a desktop
    Variable server{"PULSE_SERVER", ("unix:" + socket).c_str()}, driver{"SDL_AUDIODRIVER", "pulseaudio"};
    pid_t pid = 0;

    Pulse() {
        const std::string door = "module-native-protocol-unix auth-anonymous=1 socket=" + socket;
        const char* words[] = {"pulseaudio",
                               "-n",
                               "--exit-idle-time=-1",
                               "--log-level=0",
                               "--use-pid-file=no",
                               "-L",
                               "module-null-sink sink_name=desk rate=48000 norewinds=1",
                               "-L",
                               door.c_str(),
                               nullptr};
        EXPECT_EQ(posix_spawnp(&pid, words[0], nullptr, nullptr, const_cast<char**>(words), environ), 0);
        for (int i = 0; i < 1000 && !std::filesystem::exists(socket); i++) Sleep(10);
        plug(true);
    }
    ~Pulse() {
        SDL_AudioQuit(); // while there is a server
        kill(pid, SIGKILL);
        waitpid(pid, nullptr, 0);
    }

    void plug(bool in) const {
        const char* what = in ? "pactl load-module module-remap-source master=desk.monitor source_name=headset "
                                "source_properties=device.description=Headset >/dev/null"
                              : "pactl unload-module module-remap-source";
        EXPECT_EQ(system(what), 0);
        Sleep(200); // the library hears of it, as a rule
    }
    static int headset() {
        for (int tries = 0; tries < 100; tries++) { // a busy machine takes its time
            const std::vector<std::wstring> names = qv::soundDeviceNames(true);
            const auto found = std::ranges::find(names, L"Headset");
            if (found != names.end()) return int(found - names.begin());
            Sleep(100);
        }
        return -1;
    }
};

struct Recording {
    static constexpr int BUFFERS = 6;
    HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    HWAVEIN device = nullptr;
    WAVEHDR headers[BUFFERS];
    char samples[BUFFERS][1920];

    explicit Recording(int index) {
        WAVEFORMATEX format;
        EXPECT_EQ(waveInOpen(&device, UINT(index), &format, DWORD_PTR(event), 0, CALLBACK_EVENT), MMSYSERR_NOERROR);
        for (int i = 0; i < BUFFERS; i++) {
            headers[i].lpData = samples[i];
            headers[i].dwBufferLength = sizeof samples[i];
            waveInAddBuffer(device, &headers[i], sizeof(WAVEHDR));
        }
        waveInStart(device);
    }
    ~Recording() {
        waveInClose(device);
        CloseHandle(event);
    }
    // The milliseconds of sound that came in so many.
    int hears(int ms) {
        int heard = 0;
        for (const DWORD from = GetTickCount(); GetTickCount() - from < DWORD(ms); WaitForSingleObject(event, 10))
            for (WAVEHDR& h : headers) {
                if (!(__atomic_load_n(&h.dwFlags, __ATOMIC_ACQUIRE) & WHDR_DONE)) continue;
                heard += int(h.dwBytesRecorded) / 96;
                EXPECT_EQ(waveInAddBuffer(device, &h, sizeof h), MMSYSERR_NOERROR);
            }
        return heard;
    }
};
} // namespace

TEST_F(Pulse, AHeadsetThatIsPluggedInAgainHasItsNameAgain) {
    EXPECT_GE(headset(), 0);
    plug(false);
    plug(true);
    EXPECT_GE(headset(), 0) << "it lay idle";
    {
        Recording recording(headset());
        EXPECT_GT(recording.hears(300), 0);
        plug(false);
        plug(true);
    }
    EXPECT_GE(headset(), 0) << "it was in use";
    EXPECT_GT(Recording(headset()).hears(300), 0);
}

TEST_F(Pulse, WhatWaitedWhileTheServerStoodStillIsNotRecorded) {
    Recording recording(headset());
    EXPECT_GT(recording.hears(500), 200);
    for (int halt : {300, 300, 500, 900, 1700, 3000}) { // no number of short ones makes a long one usual
        recording.hears(60);
        kill(pid, SIGSTOP);
        std::jthread later([&] { Sleep(DWORD(halt)), kill(pid, SIGCONT); }); // recording may wait for the server
        recording.hears(halt);
    }
    const int heard = recording.hears(1000);
    EXPECT_GT(heard, 300);
    EXPECT_LT(heard, 2000); // a second's, and what a slow device may bring at once
}
