// Sound devices through SDL, which asks for samples or brings them on a thread of its own.
#include "platform/internal.h"
#include "platform/soundserver.h"

namespace {

// Notices when a microphone's sound comes late. Sound that comes after a pause has waited, and more may be waiting: the
// sound server keeps it for a program that stands still, or stood still itself.
class Pace {
public:
    void restart() {
        last = evenSince = clock();
        late = heard = 0;
        first = true;
    }

    // Call for each `ms` milliseconds of sound. Returns false if they have waited too long.
    bool isInTime(double ms) {
        const double now = clock(), since = now - std::exchange(last, now);
        late = std::max(late + since - ms, 0.0);
        if (since > EVEN_MS) measureFrom(now); // after a pause, counts from its end
        heard += ms;
        const double took = now - evenSince, ahead = heard - took; // only late sound comes faster than speech
        // For how long some of this sound has waited. The first sound may take long.
        const double waited = std::max(ahead, std::exchange(first, false) ? 0 : since);
        if (waited >= limit) return giveUp(now);
        if (took >= EVEN_MS) {
            if (ahead < took) late = 0; // it comes about as fast as it is spoken, so no more is waiting
            measureFrom(now);
        }
        if (waited > limit / 2) nearlyTooLongAt = now;
        if (now - nearlyTooLongAt < STEADY_MS) return true;
        // The sound comes evenly, so a shorter wait is enough to show that something is wrong.
        limit = std::max(limit / 2, SHORTEST_MS);
        nearlyTooLongAt = now;
        return true;
    }

    DWORD delay() const { return DWORD(late); } // for how many milliseconds the newest sound has waited

private:
    // EVEN: the shortest time over which the pace is measured. SHORTEST, LONGEST: bounds of `limit`.
    static constexpr double EVEN_MS = 100, STEADY_MS = 2000, SHORTEST_MS = 200, LONGEST_MS = 800;

    static double clock() {
        timespec t;
        clock_gettime(CLOCK_BOOTTIME, &t); // this clock also counts while the computer sleeps
        return double(t.tv_sec) * 1e3 + double(t.tv_nsec) / 1e6;
    }
    void measureFrom(double now) {
        evenSince = now;
        heard = 0;
    }
    bool giveUp(double now) {
        // If that happens again soon, this device may always bring so much at a time, so more is allowed.
        if (now - tooLongAt < STEADY_MS) limit = std::min(limit * 2, LONGEST_MS);
        tooLongAt = nearlyTooLongAt = now;
        return false;
    }

    double last = clock(), late = 0, evenSince = last, heard = 0; // heard: milliseconds of sound since evenSince
    bool first = true;
    double limit = SHORTEST_MS, tooLongAt = 0, nearlyTooLongAt = 0; // limit: for how long sound may have waited
};

} // namespace

struct QvWave {
    qv::SoundChoice choice;
    std::string name; // SDL's name for it, empty for the default device
    std::string best; // the name that should be open; that device may have refused
    bool chosen = false, muted = false;
    DWORD checkedAt = GetTickCount();
    SDL_AudioSpec wanted = {};
    SDL_AudioDeviceID device = 0;
    bool capture = false;
    HANDLE event = nullptr; // signalled once for each finished buffer
    std::mutex mx;          // guards the rest
    std::deque<WAVEHDR*> queue;
    size_t pos = 0; // in the first buffer of the queue
    std::function<void()> writeMore;
    Pace pace;
    bool isLate = false; // what it brings was said long ago; until the device is opened again
};

// --- Open devices -----------------------------------------------------------------------------------------------

// Three of our threads open devices, and SDL changes its list of them without a lock.
namespace {
struct Table {
    std::mutex mx;
    std::condition_variable closed;
    std::vector<QvWave*> open;
};
} // namespace

static Table& table() {
    static Table& only = *new Table;
    return only;
}

static bool onServer() {
    const char* driver = SDL_GetCurrentAudioDriver();
    return driver && !strcmp(driver, "pulseaudio");
}

static std::atomic<Uint32> g_unplugged{0}; // a bit for each device, because one may end before `device` is set

// One event watch for all devices: if SDL 2 is a layer over SDL 3, removing one also removes others.
static int noteUnplugged(void*, SDL_Event* e) {
    if (e->type == SDL_AUDIODEVICEREMOVED) g_unplugged |= 1u << e->adevice.which % 32;
    return 1;
}

// SDL goes on calling back for a device that has ended. Over SDL 3 the device's status does not show that, and nothing
// shows that the server of the default loudspeakers has gone.
static bool hasEnded(const QvWave* d) {
    return (g_unplugged & 1u << d->device % 32) || SDL_GetAudioDeviceStatus(d->device) == SDL_AUDIO_STOPPED ||
           (onServer() && !qv::soundServerRuns());
}

// connect and disconnect need the table's lock. connect fails for a device that was unplugged.
static bool connect(QvWave* d) {
    SDL_AudioSpec obtained;
    const char* name = d->name.empty() ? nullptr : d->name.c_str();
    d->device = SDL_OpenAudioDevice(name, d->capture, &d->wanted, &obtained, 0);
    if (!d->device) return false;
    d->pace.restart();
    // Starts the device, which SDL opens paused. This must happen immediately, because SDL 2.30 discards the sound of a
    // paused microphone, and may go on discarding it forever.
    SDL_PauseAudioDevice(d->device, 0);
    table().open.push_back(d);
    return true;
}

static void disconnect(QvWave* d) {
    SDL_CloseAudioDevice(d->device); // waits for a running callback
    g_unplugged &= ~(1u << d->device % 32);
    std::erase(table().open, d);
}

// Opens the device again. The sound that was waiting is dropped with the old connection.
static void reopen(QvWave* d) {
    std::lock_guard lock(table().mx);
    disconnect(d);
    d->isLate = false;
    connect(d);
}

// --- The queue --------------------------------------------------------------------------------------------------

// The flag is set last, because the owner reads it without a lock.
static void finish(WAVEHDR* h) { __atomic_fetch_or(&h->dwFlags, DWORD(WHDR_DONE), __ATOMIC_RELEASE); }

// Copies between the device's stream and the queued buffers until either ends. Returns the number of bytes.
static size_t transfer(QvWave* d, uint8_t* stream, size_t length) {
    size_t moved = 0;
    while (moved < length && !d->queue.empty()) {
        WAVEHDR* h = d->queue.front();
        char* at = h->lpData + d->pos;
        const size_t n = std::min(h->dwBufferLength - d->pos, length - moved);
        if (n && d->capture) memcpy(at, stream + moved, n);
        else if (n) memcpy(stream + moved, at, n);
        moved += n;
        d->pos += n;
        if (d->pos < h->dwBufferLength) break;
        if (d->capture) {
            h->dwBytesRecorded = h->dwBufferLength;
            h->spokenAt = GetTickCount() - d->pace.delay();
        }
        d->queue.pop_front();
        d->pos = 0;
        finish(h);
        SetEvent(d->event);
    }
    return moved;
}

static void handBack(QvWave* d) {
    for (WAVEHDR* h : d->queue) {
        h->dwBytesRecorded = 0;
        finish(h);
    }
    d->queue.clear();
    d->pos = 0;
    SetEvent(d->event);
}

static void record(void* data, Uint8* stream, int length) { // length: in bytes, two for each sample
    QvWave* d = static_cast<QvWave*>(data);
    std::lock_guard lock(d->mx);
    d->isLate = d->isLate || !d->pace.isInTime(length * 1e3 / (d->wanted.freq * d->wanted.channels * 2));
    if (d->isLate) return handBack(d);   // queueSound() then opens the device again
    transfer(d, stream, size_t(length)); // sound without a buffer is lost
}

static void play(void* data, Uint8* stream, int length) {
    QvWave* d = static_cast<QvWave*>(data);
    std::unique_lock lock(d->mx);
    size_t moved = transfer(d, stream, size_t(length));
    while (moved < size_t(length) && d->writeMore) {
        lock.unlock(); // writeMore() queues sound, which needs the lock
        d->writeMore();
        lock.lock();
        if (d->queue.empty()) break;
        moved += transfer(d, stream + moved, size_t(length) - moved);
    }
    memset(stream + moved, 0, size_t(length) - moved);
}

bool qv::queueSound(QvWave* d, WAVEHDR* h) {
    if (hasEnded(d)) return false;
    std::unique_lock lock(d->mx);
    if (d->isLate) {
        lock.unlock(); // a running callback needs the lock
        reopen(d);
        lock.lock();
    }
    h->dwFlags &= ~WHDR_DONE;
    if (d->capture) h->dwBytesRecorded = 0;
    d->queue.push_back(h);
    return true;
}

void qv::playFrom(QvWave* d, std::function<void()> writeMore) {
    std::lock_guard lock(d->mx);
    d->writeMore = std::move(writeMore);
}

// --- The sound server and its devices ---------------------------------------------------------------------------

static bool followsServer() { return onServer() && qv::soundServerRuns(); }

std::atomic<bool> qv::soundServerHasRun = false;

// SDL meets the sound server only when SDL's audio starts. If the server has restarted since, SDL's numbers stand for
// other devices, and a server that came later is never found. So SDL's audio is restarted when a device is needed and
// none is open. Not earlier: without a server, SDL would look for devices ten times a second from then on.
static void followNewServer(std::unique_lock<std::mutex>& lock) {
    // SDL notices new devices itself. A needless restart is a risk: if the server dies meanwhile, SDL ends the program.
    if (followsServer()) return;
    auto& open = table().open;
    // Devices that ended with the server are soon closed by their threads.
    table().closed.wait_for(lock, std::chrono::milliseconds(500), [&] { return std::ranges::none_of(open, hasEnded); });
    if (!open.empty()) return;
    SDL_AudioQuit();
    qv::connectToSoundServer(); // goes on in the background while SDL starts
    // If the server is only away for a moment, we must not take its sound card: without it, it would have no devices.
    SDL_AudioInit(qv::soundServerHasRun ? "pulseaudio" : nullptr);
    SDL_DelEventWatch(noteUnplugged, nullptr); // the one of the last time
    SDL_AddEventWatch(noteUnplugged, nullptr);
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE); // SDL 2 as a layer over SDL 3 has just switched it off
    if (onServer() && !qv::soundServerRuns()) qv::connectToSoundServer(); // SDL has started the server
    if (onServer()) qv::soundServerHasRun = true;
}

static std::vector<std::string> namesOfLibrary(bool capture) {
    std::vector<std::string> names(size_t(std::max(SDL_GetNumAudioDevices(capture), 0)));
    for (size_t i = 0; i < names.size(); i++)
        if (const char* name = SDL_GetAudioDeviceName(int(i), capture)) names[i] = name;
    return names;
}

size_t qv::soundDeviceNumber(std::wstring_view name) {
    const size_t at = name.rfind(L" (");
    if (at == name.npos || !name.ends_with(L')') || name.size() == at + 3) return name.npos; // " ()" has no number
    return name.find_first_not_of(L"0123456789", at + 2) == name.size() - 1 ? at : name.npos;
}

// SDL's numbers also count unplugged devices: the only headset may be called "Headset (2)". A number that is higher
// than the number of such devices is replaced by a free one.
static std::vector<std::wstring> namesToShow(const std::vector<std::string>& ofLibrary) {
    std::vector<std::wstring> names;
    for (const std::string& name : ofLibrary) names.push_back(qv::wide(name));
    const auto plain = [](const std::wstring& name) { return name.substr(0, qv::soundDeviceNumber(name)); };
    for (std::wstring& name : names) {
        const std::wstring first = plain(name);
        const long number = name == first ? 1 : wcstol(name.c_str() + first.size() + 2, nullptr, 10);
        if (number <= std::ranges::count(names, first, plain)) continue;
        name = first;
        for (int n = 2; std::ranges::count(names, name) > 1; n++) name = first + L" (" + std::to_wstring(n) + L")";
    }
    return names;
}

std::vector<std::wstring> qv::soundDeviceNames(bool capture) {
    std::unique_lock lock(table().mx);
    followNewServer(lock);
    const std::vector<std::string> names = namesOfLibrary(capture);
    SDL_TLSCleanup(); // frees what SDL keeps for this thread; our threads come and go
    return namesToShow(names);
}

namespace {
struct Wanted {
    std::vector<std::string> names; // the best one first
    bool chosen = false;            // the first one is the user's choice
};
} // namespace

// The default loudspeaker is opened without a name, so that the server moves our sound when the default changes. A
// microphone has a name: if it is unplugged, the server would move us to what the loudspeakers play.
static Wanted wantedNow(bool capture, const qv::SoundChoice& choice) {
    const std::vector<std::string> names = namesOfLibrary(capture);
    Wanted wanted;
    const size_t chosen = size_t(choice(namesToShow(names))); // -1, for no choice, becomes a huge number
    wanted.chosen = chosen < names.size();
    if (wanted.chosen) wanted.names.push_back(names[chosen]);
    if (!capture || !onServer()) wanted.names.emplace_back(); // no name: the default device
    else if (const int standard = qv::defaultMicrophone(names); standard >= 0)
        wanted.names.push_back(names[size_t(standard)]);
    return wanted;
}

static void connectToBest(QvWave* d) {
    const Wanted wanted = wantedNow(d->capture, d->choice);
    for (const std::string& name : wanted.names) {
        d->name = name;
        if (connect(d)) break;
    }
    if (!d->device) return;
    d->best = wanted.names[0];
    d->chosen = wanted.chosen && d->name == d->best;
}

QvWave* qv::openSoundDevice(bool capture, SoundChoice choice, HANDLE event) {
    QvWave* d = new QvWave;
    d->capture = capture;
    d->choice = std::move(choice);
    d->event = event;
    d->wanted.freq = 48000;
    d->wanted.format = AUDIO_S16LSB;
    d->wanted.channels = 1;
    d->wanted.samples = 480; // 10 ms, so that no frame of voice waits for the rest of a period
    d->wanted.callback = capture ? record : play;
    d->wanted.userdata = d;
    {
        std::unique_lock lock(table().mx);
        followNewServer(lock);
        connectToBest(d);
    }
    if (!d->device) {
        SDL_TLSCleanup();
        delete d;
        return nullptr;
    }
    // The thread that opens a microphone also processes its sound. It gets a high priority, if the system allows that,
    // since all listeners would wait for it on a busy machine. SDL's own thread, which plays, has one anyway.
    if (capture) SDL_SetThreadPriority(SDL_THREAD_PRIORITY_HIGH);
    return d;
}

bool qv::isChosenSoundDevice(const QvWave* d) { return d->chosen; }

bool qv::isSoundDeviceMuted(const QvWave* d) { return d->muted; }

bool qv::isBestSoundDevice(QvWave* d) {
    constexpr DWORD EVERY_MS = 500; // between two looks; meanwhile the device counts as the best
    if (GetTickCount() - d->checkedAt < EVERY_MS) return true;
    std::unique_lock lock(table().mx, std::try_to_lock);
    if (!lock) return true; // another device is being opened, which takes longer than our buffers last
    d->checkedAt = GetTickCount();
    const Wanted wanted = wantedNow(d->capture, d->choice);
    d->muted = d->capture && onServer() && qv::microphoneIsMuted(namesOfLibrary(true), d->name);
    return !wanted.names.empty() && wanted.names[0] == d->best;
}

bool qv::soundDevicesMayCome() {
    std::lock_guard lock(table().mx);
    return soundServerHasRun;
}

void qv::closeSoundDevice(QvWave* d) {
    {
        std::lock_guard lock(table().mx);
        disconnect(d);
    }
    table().closed.notify_all();
    SDL_TLSCleanup();
    delete d;
}
