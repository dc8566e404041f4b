// Sound devices, with SDL's drivers that play into a file, record from one, or do neither.
#include "support.h"

#include "platform/internal.h"
#include "platform/played.h"

using std::string;

namespace {
// Each test chooses SDL's driver through the variable, starting from "dummy". The disk driver
// plays into "out" and records from "in" in the test's own folder.
struct Audio : testing::Test {
    Folder folder;
    Variable played{"SDL_DISKAUDIOFILE", (folder / "out").c_str()},
        heard{"SDL_DISKAUDIOFILEIN", (folder / "in").c_str()}, driver{"SDL_AUDIODRIVER", "dummy"};
    HANDLE event = CreateEventW(nullptr, FALSE, FALSE, nullptr);

    ~Audio() {
        // The body of a destructor runs before the members are destroyed, so SDL stops while the
        // folder and the variables still exist.
        SDL_AudioQuit();
        CloseHandle(event);
    }
    // The callback ignores the names it is offered and picks the device by number.
    QvWave* open(bool capture, HANDLE done, int number = -1) const {
        return qv::openSoundDevice(
            capture, [=](const std::vector<std::wstring>&) { return number; }, done);
    }
    // The header only points into the string, which must therefore stay alive and unchanged until
    // the buffer is done.
    WAVEHDR header(string& data) const {
        WAVEHDR h;
        h.lpData = data.data();
        h.dwBufferLength = DWORD(data.size());
        return h;
    }
    // Waits up to 50 times 100 ms. One signal of an auto-reset event may stand for several
    // finished buffers, so the flag decides and the event only shortens the wait. The flag is read
    // atomically because another thread sets it.
    bool wait(const WAVEHDR& h) const {
        for (int i = 0; i < 50; i++) {
            if (__atomic_load_n(&h.dwFlags, __ATOMIC_ACQUIRE) & WHDR_DONE) return true;
            WaitForSingleObject(event, 100);
        }
        return false;
    }
};

// Yields bytes from 1 to 64, never 0, so sound can be told from silence in a file. The same seed
// gives the same bytes.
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
    QvWave* d = open(false, event);
    ASSERT_TRUE(d);
    // The empty buffer must be reported as done like the others.
    string data[] = {noise(1000, 1), "", noise(9600, 2), noise(6, 3)}; // shorter and longer than a device's buffer
    WAVEHDR headers[4];
    for (int i = 0; i < 4; i++) headers[i] = header(data[i]);
    for (WAVEHDR& h : headers) EXPECT_TRUE(qv::queueSound(d, &h));
    for (WAVEHDR& h : headers) EXPECT_TRUE(wait(h));
    qv::closeSoundDevice(d);
    const string file = asMono(folder.read("out"));
    EXPECT_NE(file.find(data[0]), string::npos);
    // Searching for both joined together shows that no silence lies between them.
    EXPECT_NE(file.find(data[2] + data[3]), string::npos);
    EXPECT_EQ(file.find_last_not_of('\0') + 1, file.find(data[3]) + 6); // silence after the last
}

TEST_F(Audio, MoreSoundIsRequestedInTimeAndPlaysWithoutAGap) {
    driver.set("disk");
    QvWave* d = open(false, nullptr);
    ASSERT_TRUE(d);
    const string all = noise(7000, 5);
    string data;
    WAVEHDR h;
    size_t at = 0;
    bool waited = false;
    // Sends 7000 bytes in ten pieces of 700; the eleventh call finds nothing left and signals the
    // end. The string and the header are reused, so each call needs the previous buffer to be
    // done, which `waited` records.
    qv::playFrom(d, [&] {
        waited |= at && !(h.dwFlags & WHDR_DONE);
        data = all.substr(at, 700); // no device's buffer is a multiple of that
        if (data.empty()) {
            SetEvent(event);
            return;
        }
        at += data.size();
        h = header(data);
        qv::queueSound(d, &h);
    });
    EXPECT_EQ(WaitForSingleObject(event, 5000), WAIT_OBJECT_0);
    // The callback uses local variables, so the device is closed before `waited` is read and
    // before they go out of scope.
    qv::closeSoundDevice(d);
    EXPECT_FALSE(waited);
    const string file = asMono(folder.read("out"));
    ASSERT_NE(file.find(all), string::npos);
    EXPECT_EQ(file.find_last_not_of('\0') + 1, file.find(all) + all.size());
}

TEST_F(Audio, RecordsIntoTheBuffersInOrder) {
    const string sound = noise(1 << 20, 4);
    folder.write("in", sound);
    driver.set("disk");
    // One past the last index, so the number matches no listed name; a device must open all the
    // same.
    QvWave* d = open(true, event, int(qv::soundDeviceNames(true).size()));
    ASSERT_TRUE(d);
    Sleep(50); // what is heard meanwhile is lost
    string data[4];
    WAVEHDR headers[4];
    for (int i = 0; i < 4; i++) {
        data[i].resize(1920);
        headers[i] = header(data[i]);
        qv::queueSound(d, &headers[i]);
    }
    for (WAVEHDR& h : headers) {
        EXPECT_TRUE(wait(h));
        EXPECT_EQ(h.dwBytesRecorded, 1920u);
    }
    qv::closeSoundDevice(d);
    // The four buffers must form one unbroken piece of the input. It doesn't start at 0, because
    // recording began before the first buffer was queued.
    const size_t from = sound.find(data[0] + data[1] + data[2] + data[3]);
    EXPECT_NE(from, string::npos);
    EXPECT_GT(from, 0u);
}

TEST_F(Audio, OpeningAndClosingNeverHangs) {
    // As in a call: one thread records while another plays, and both open and close their devices.
    const auto rounds = [&](bool capture, int count) {
        HANDLE done = CreateEventW(nullptr, FALSE, FALSE, nullptr);
        string data(512, 'x');
        for (int i = 0; i < count; i++) {
            QvWave* d = open(capture, done);
            ASSERT_TRUE(d);
            WAVEHDR h = header(data);
            EXPECT_TRUE(qv::queueSound(d, &h));
            // Odd rounds wait until the buffer is done; even rounds close at once, while it may
            // still be queued.
            if (i % 2) { EXPECT_EQ(WaitForSingleObject(done, 5000), WAIT_OBJECT_0); }
            qv::closeSoundDevice(d);
        }
        CloseHandle(done);
    };
    std::thread microphone([&] { rounds(true, 100); });
    rounds(false, 100);
    microphone.join();
}

TEST_F(Audio, DevicesHaveTheNamesOfTheDriver) {
    const std::vector<std::wstring> names = qv::soundDeviceNames(false);
    ASSERT_FALSE(names.empty());
    EXPECT_EQ(qv::utf8(names[0]), SDL_GetAudioDeviceName(0, 0));
    EXPECT_EQ(SDL_EventState(SDL_SYSWMEVENT, SDL_QUERY), SDL_ENABLE) << "events about keys and focus are disabled";
}

TEST_F(Audio, TheDriverIsReopenedUnlessADeviceIsOpen) {
    driver.set("none");
    EXPECT_TRUE(qv::soundDeviceNames(false).empty());
    EXPECT_FALSE(open(false, nullptr));
    driver.set("dummy");
    QvWave* d = open(false, event);
    ASSERT_TRUE(d);
    driver.set("none");
    // The new driver name has no effect while a device is open: the old driver still lists its
    // devices and finishes the buffer. Only after closing does the list become empty.
    EXPECT_FALSE(qv::soundDeviceNames(false).empty());
    string data(960, 'x');
    WAVEHDR h = header(data);
    EXPECT_TRUE(qv::queueSound(d, &h));
    EXPECT_TRUE(wait(h));
    qv::closeSoundDevice(d);
    EXPECT_TRUE(qv::soundDeviceNames(false).empty());
}
