// Sound devices, on the desktop library's drivers that play into a file, record from one, or do neither.
#include "support.h"

#include "platform/audio_feed.h"
#include "platform/internal.h"

using std::string;

namespace {
struct Audio : testing::Test {
    Folder folder;
    Variable played{"SDL_DISKAUDIOFILE", (folder / "out").c_str()},
        heard{"SDL_DISKAUDIOFILEIN", (folder / "in").c_str()}, driver{"SDL_AUDIODRIVER", "dummy"};
    HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    WAVEFORMATEX format;

    ~Audio() {
        SDL_AudioQuit();
        CloseHandle(event);
    }
    WAVEHDR header(string& data) const {
        WAVEHDR h;
        h.lpData = data.data();
        h.dwBufferLength = DWORD(data.size());
        return h;
    }
    bool wait(const WAVEHDR& h) const {
        for (int i = 0; i < 50; i++) {
            if (__atomic_load_n(&h.dwFlags, __ATOMIC_ACQUIRE) & WHDR_DONE) return true;
            WaitForSingleObject(event, 100);
        }
        return false;
    }
};

string noise(size_t size, unsigned seed) {
    string out(size, 0);
    for (char& c : out) {
        seed = seed * 1103515245 + 12345;
        c = char(1 + (seed >> 16 & 0x3F));
    }
    return out;
}
} // namespace

TEST_F(Audio, PlaysEverySampleInOrder) {
    driver.set("disk");
    HWAVEOUT d = nullptr;
    ASSERT_EQ(waveOutOpen(&d, WAVE_MAPPER, &format, DWORD_PTR(event), 0, CALLBACK_EVENT), MMSYSERR_NOERROR);
    string data[] = {noise(1000, 1), "", noise(9600, 2), noise(6, 3)}; // shorter and longer than a device's buffer
    WAVEHDR headers[4];
    for (int i = 0; i < 4; i++) {
        headers[i] = header(data[i]);
        EXPECT_EQ(waveOutPrepareHeader(d, &headers[i], sizeof(WAVEHDR)), MMSYSERR_NOERROR);
    }
    for (WAVEHDR& h : headers) waveOutWrite(d, &h, sizeof h);
    for (WAVEHDR& h : headers) EXPECT_TRUE(wait(h));
    waveOutClose(d);
    const string file = folder.read("out");
    EXPECT_NE(file.find(data[0]), string::npos);
    EXPECT_NE(file.find(data[2] + data[3]), string::npos);
    EXPECT_EQ(file.find_last_not_of('\0') + 1, file.find(data[3]) + 6); // silence after the last
}

TEST_F(Audio, MoreIsAskedForOnlyWhenNothingIsLeftAndPlaysWithoutAGap) {
    driver.set("disk");
    HWAVEOUT d = nullptr;
    ASSERT_EQ(waveOutOpen(&d, WAVE_MAPPER, &format, 0, 0, CALLBACK_EVENT), MMSYSERR_NOERROR);
    const string all = noise(7000, 5);
    string data;
    WAVEHDR h;
    size_t at = 0;
    bool waited = false;
    qv::playFrom(d, [&] {
        waited |= at && !(h.dwFlags & WHDR_DONE);
        data = all.substr(at, 700); // no device's buffer is a multiple of that
        if (data.empty()) {
            SetEvent(event);
            return;
        }
        at += data.size();
        h = header(data);
        waveOutWrite(d, &h, sizeof h);
    });
    EXPECT_EQ(WaitForSingleObject(event, 5000), WAIT_OBJECT_0);
    waveOutClose(d);
    EXPECT_FALSE(waited);
    const string file = folder.read("out");
    ASSERT_NE(file.find(all), string::npos);
    EXPECT_EQ(file.find_last_not_of('\0') + 1, file.find(all) + all.size());
}

TEST_F(Audio, RecordsIntoTheBuffersInOrder) {
    const string sound = noise(1 << 20, 4);
    folder.write("in", sound);
    driver.set("disk");
    HWAVEIN d = nullptr;
    ASSERT_EQ(waveInOpen(&d, waveInGetNumDevs(), &format, DWORD_PTR(event), 0, CALLBACK_EVENT), MMSYSERR_NOERROR);
    string data[4];
    WAVEHDR headers[4];
    for (int i = 0; i < 4; i++) {
        data[i].resize(1920);
        headers[i] = header(data[i]);
        waveInAddBuffer(d, &headers[i], sizeof(WAVEHDR));
    }
    Sleep(50);
    EXPECT_FALSE(__atomic_load_n(&headers[0].dwFlags, __ATOMIC_ACQUIRE) & WHDR_DONE); // not before the start
    waveInStart(d);
    for (WAVEHDR& h : headers) {
        EXPECT_TRUE(wait(h));
        EXPECT_EQ(h.dwBytesRecorded, 1920u);
    }
    EXPECT_NE(sound.find(data[0] + data[1] + data[2] + data[3]), string::npos);

    waveInStop(d);
    for (WAVEHDR& h : headers) waveInAddBuffer(d, &h, sizeof h);
    ResetEvent(event);
    waveInReset(d);
    for (WAVEHDR& h : headers) {
        EXPECT_TRUE(h.dwFlags & WHDR_DONE);
        EXPECT_EQ(h.dwBytesRecorded, 0u);
    }
    EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_OBJECT_0);
    waveInClose(d);
}

TEST_F(Audio, OpeningAndClosingNeverHangs) {
    format.nSamplesPerSec = 192000; // short buffers, since closing waits for two of them
    // As in a call: one thread records while another plays, and both come and go.
    const auto rounds = [&](bool capture, int count) {
        HANDLE done = CreateEventW(nullptr, FALSE, FALSE, nullptr);
        string data(512, 'x');
        for (int i = 0; i < count; i++) {
            QvWave* d = nullptr;
            WAVEHDR h = header(data);
            if (capture) {
                ASSERT_EQ(waveInOpen(&d, WAVE_MAPPER, &format, DWORD_PTR(done), 0, CALLBACK_EVENT), MMSYSERR_NOERROR);
                waveInAddBuffer(d, &h, sizeof h);
                waveInStart(d);
            } else {
                ASSERT_EQ(waveOutOpen(&d, WAVE_MAPPER, &format, DWORD_PTR(done), 0, CALLBACK_EVENT), MMSYSERR_NOERROR);
                waveOutWrite(d, &h, sizeof h);
            }
            if (i % 2) { EXPECT_EQ(WaitForSingleObject(done, 5000), WAIT_OBJECT_0); }
            capture ? waveInClose(d) : waveOutClose(d);
        }
        CloseHandle(done);
    };
    std::thread microphone([&] { rounds(true, 100); });
    rounds(false, 100);
    microphone.join();
}

TEST_F(Audio, DeviceNames) {
    WAVEOUTCAPSW caps;
    ASSERT_GT(waveOutGetNumDevs(), 0u);
    EXPECT_EQ(waveOutGetDevCapsW(0, &caps, sizeof caps), MMSYSERR_NOERROR);
    EXPECT_EQ(qv::utf8(caps.szPname), string(SDL_GetAudioDeviceName(0, 0)).substr(0, 31));
    EXPECT_EQ(caps.wChannels, 2);
    EXPECT_EQ(waveOutGetDevCapsW(waveOutGetNumDevs(), &caps, sizeof caps), MMSYSERR_BADDEVICEID);
    EXPECT_EQ(waveOutWrite(nullptr, nullptr, 0), MMSYSERR_BADDEVICEID);
}

TEST_F(Audio, TheServerIsMetAnewUnlessADeviceIsOpen) {
    HWAVEOUT d = nullptr;
    driver.set("none");
    EXPECT_EQ(waveOutGetNumDevs(), 0u);
    EXPECT_EQ(waveOutOpen(&d, WAVE_MAPPER, &format, 0, 0, 0), MMSYSERR_BADDEVICEID);
    driver.set("dummy");
    ASSERT_EQ(waveOutOpen(&d, WAVE_MAPPER, &format, DWORD_PTR(event), 0, 0), MMSYSERR_NOERROR);
    driver.set("none");
    EXPECT_GT(waveOutGetNumDevs(), 0u);
    string data(960, 'x');
    WAVEHDR h = header(data);
    EXPECT_EQ(waveOutWrite(d, &h, sizeof h), MMSYSERR_NOERROR);
    EXPECT_TRUE(wait(h));
    waveOutClose(d);
    EXPECT_EQ(waveOutGetNumDevs(), 0u);
}
