// Sound devices over the desktop library, which asks for samples or brings them on a thread of its own.
#include "platform/internal.h"
#include "platform/soundserver.h"

namespace {

// A microphone's sound comes as it is spoken. What comes after a pause has waited on its way, and much more may wait
// there: the sound server keeps it for a program that stands still, and has it when it stood still itself.
class Pace {
public:
    void beginAnew() {
        last = evenSince = clock();
        late = heard = 0;
        first = true;
    }

    // Takes note of so many milliseconds of sound. False: they have waited too long.
    bool keeps(double ms) {
        const double now = clock(), since = now - std::exchange(last, now);
        late = std::max(late + since - ms, 0.0);
        if (since > EVEN_MS) measureFrom(now);
        heard += ms;
        const double took = now - evenSince, ahead = heard - took; // only what has waited comes faster than speech
        const double strain = std::max(ahead, std::exchange(first, false) ? 0 : since); // some devices start slowly
        if (strain >= pause) return halted(now);
        if (took >= EVEN_MS) {
            if (ahead < took) late = 0;
            measureFrom(now);
        }
        if (strain > pause / 2) strainedAt = now;
        if (now - strainedAt < STEADY_MS) return true;
        pause = std::max(pause / 2, SHORTEST_MS);
        strainedAt = now;
        return true;
    }

    DWORD delay() const { return DWORD(late); } // for how many milliseconds the newest sound has waited

private:
    static constexpr double EVEN_MS = 100, STEADY_MS = 2000, SHORTEST_MS = 200, LONGEST_MS = 800;

    static double clock() {
        timespec t;
        clock_gettime(CLOCK_BOOTTIME, &t); // which goes on while the machine is suspended
        return double(t.tv_sec) * 1e3 + double(t.tv_nsec) / 1e6;
    }
    void measureFrom(double now) {
        evenSince = now;
        heard = 0;
    }
    bool halted(double now) {
        if (now - haltedAt < STEADY_MS) pause = std::min(pause * 2, LONGEST_MS); // this device may always bring so much
        haltedAt = strainedAt = now;
        return false;
    }

    double last = clock(), late = 0, evenSince = last, heard = 0;
    bool first = true;
    double pause = SHORTEST_MS, haltedAt = 0, strainedAt = 0;
};

} // namespace

struct QvWave {
    qv::SoundChoice choice;
    std::string name; // as the library knows it, empty for the default device
    std::string best; // what was to be opened; it may have refused
    bool chosen = false, muted = false;
    DWORD lookedAt = GetTickCount();
    SDL_AudioSpec wanted = {};
    SDL_AudioDeviceID device = 0;
    bool capture = false;
    HANDLE event = nullptr; // signalled once for each finished buffer
    std::mutex mx;          // guards the rest
    std::deque<WAVEHDR*> queue;
    size_t pos = 0; // in the first buffer of the queue
    std::function<void()> writeMore;
    Pace pace;
    bool behind = false; // what comes was said long ago, until the device is opened anew
};

// --- Open devices -----------------------------------------------------------------------------------------------

// Three of our threads open devices, and the library changes its table of them without a lock.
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

static std::atomic<Uint32> g_unplugged{0}; // a bit for each device; it may end before its number is known

// One watch for all: a layer over the library's successor forgets others with each that goes.
static int noteUnplugged(void*, SDL_Event* e) {
    if (e->type == SDL_AUDIODEVICEREMOVED) g_unplugged |= 1u << e->adevice.which % 32;
    return 1;
}

// The library goes on calling for a device that has ended, with silence. Where it is a layer over its successor, its
// status does not tell, and nothing tells that the default loudspeakers' server has gone.
static bool hasEnded(const QvWave* d) {
    return (g_unplugged & 1u << d->device % 32) || SDL_GetAudioDeviceStatus(d->device) == SDL_AUDIO_STOPPED ||
           (onServer() && !qv::soundServerStays());
}

// These two want the table's lock. One that was unplugged is no longer found by its name.
static bool connect(QvWave* d) {
    SDL_AudioSpec obtained;
    const char* name = d->name.empty() ? nullptr : d->name.c_str();
    d->device = SDL_OpenAudioDevice(name, d->capture, &d->wanted, &obtained, 0);
    if (d->device) table().open.push_back(d);
    return d->device;
}

static void disconnect(QvWave* d) {
    SDL_CloseAudioDevice(d->device); // waits for a running callback
    g_unplugged &= ~(1u << d->device % 32);
    std::erase(table().open, d);
}

// What waits on its way to us goes with the old connection.
static void connectAnew(QvWave* d) {
    std::lock_guard lock(table().mx);
    disconnect(d);
    d->behind = false;
    if (!connect(d)) return;
    d->pace.beginAnew();
    SDL_PauseAudioDevice(d->device, 0);
}

// --- The queue --------------------------------------------------------------------------------------------------

// The owner may look at the flag without a lock, so it comes last.
static void finish(WAVEHDR* h) { __atomic_fetch_or(&h->dwFlags, DWORD(WHDR_DONE), __ATOMIC_RELEASE); }

// Copies between the device's stream and the queued buffers until one of them ends; the bytes moved.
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
        if (d->capture) h->dwBytesRecorded = 0;
        finish(h);
    }
    d->queue.clear();
    d->pos = 0;
    SetEvent(d->event);
}

static void record(void* data, Uint8* stream, int length) {
    QvWave* d = static_cast<QvWave*>(data);
    std::lock_guard lock(d->mx);
    d->behind = d->behind || !d->pace.keeps(length * 1e3 / (d->wanted.freq * d->wanted.channels * 2));
    if (d->behind) return handBack(d);   // whoever queues them again connects the device anew
    transfer(d, stream, size_t(length)); // what finds no buffer is lost
}

static void play(void* data, Uint8* stream, int length) {
    QvWave* d = static_cast<QvWave*>(data);
    std::unique_lock lock(d->mx);
    size_t moved = transfer(d, stream, size_t(length));
    while (moved < size_t(length) && d->writeMore) {
        lock.unlock(); // writing wants it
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
    if (d->behind) {
        lock.unlock(); // the callback wants it before it ends
        connectAnew(d);
        lock.lock();
    }
    h->dwFlags &= ~WHDR_DONE;
    if (d->capture) h->dwBytesRecorded = 0;
    d->queue.push_back(h);
    return true;
}

void qv::startRecording(QvWave* d) {
    {
        std::lock_guard lock(d->mx);
        d->pace.beginAnew();
    }
    SDL_PauseAudioDevice(d->device, 0);
}

void qv::stopRecording(QvWave* d) {
    SDL_PauseAudioDevice(d->device, 1);
    std::lock_guard lock(d->mx);
    handBack(d);
}

void qv::playFrom(QvWave* d, std::function<void()> writeMore) {
    std::lock_guard lock(d->mx);
    d->writeMore = std::move(writeMore);
}

// --- The sound server and its devices ---------------------------------------------------------------------------

static bool followsServer() { return onServer() && qv::soundServerStays(); }

static bool g_served = false; // there has been a server, so one will come back

// The library numbers the devices of the server that it met when it started. When the server has started again the
// numbers stand for others, and one that came later is never found. So the library starts anew for whoever wants sound
// while no device is open. Not before: without a server it looks for new devices ten times a second from then on.
static void meetServer(std::unique_lock<std::mutex>& lock) {
    if (followsServer()) return; // the library hears of what comes; and it aborts when a server dies as they meet
    auto& open = table().open;
    // What ended with the server is closed by its thread as soon as that looks.
    table().closed.wait_for(lock, std::chrono::milliseconds(500), [&] { return std::ranges::none_of(open, hasEnded); });
    if (!open.empty()) return;
    SDL_AudioQuit();
    qv::meetSoundServer(); // meanwhile
    // One that is away for a moment must not find its sound card taken by us: without it there are no devices.
    SDL_AudioInit(g_served ? "pulseaudio" : nullptr);
    SDL_DelEventWatch(noteUnplugged, nullptr);
    SDL_AddEventWatch(noteUnplugged, nullptr);
    SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE); // a layer over the library's successor has just switched it off
    if (onServer() && !qv::soundServerStays()) qv::meetSoundServer(); // the library has started it
    g_served |= onServer();
}

static std::vector<std::string> namesOfLibrary(bool capture) {
    std::vector<std::string> names(size_t(std::max(SDL_GetNumAudioDevices(capture), 0)));
    for (size_t i = 0; i < names.size(); i++)
        if (const char* name = SDL_GetAudioDeviceName(int(i), capture)) names[i] = name;
    return names;
}

size_t qv::soundDeviceNumber(std::wstring_view name) {
    const size_t at = name.rfind(L" (");
    if (at == name.npos || !name.ends_with(L')') || name.size() == at + 3) return name.npos;
    return name.find_first_not_of(L"0123456789", at + 2) == name.size() - 1 ? at : name.npos;
}

// The library counts a device that was unplugged, too, when the next one of its name comes: the only headset may be
// "Headset (2)". Whoever has a number that is too high gets a free one.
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
    meetServer(lock);
    const std::vector<std::string> names = namesOfLibrary(capture);
    SDL_TLSCleanup(); // what the library keeps for each thread it was called on; ours come and go
    return namesToShow(names);
}

namespace {
struct Wanted {
    std::vector<std::string> names; // the best one first
    bool chosen = false;            // it is the chosen one
};
} // namespace

// The default loudspeaker has no name: the server moves us along with it. A microphone needs one, or we would be moved
// to what the loudspeakers play when it is unplugged.
static Wanted wantedNow(bool capture, const qv::SoundChoice& choice) {
    const std::vector<std::string> names = namesOfLibrary(capture);
    Wanted wanted;
    const size_t chosen = size_t(choice(namesToShow(names)));
    wanted.chosen = chosen < names.size();
    if (wanted.chosen) wanted.names.push_back(names[chosen]);
    if (!capture || !onServer()) wanted.names.emplace_back();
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
    d->wanted.samples = 480; // 10 ms: no frame of voice waits for the rest of a period
    d->wanted.callback = capture ? record : play;
    d->wanted.userdata = d;
    {
        std::unique_lock lock(table().mx);
        meetServer(lock);
        connectToBest(d);
    }
    if (!d->device) {
        SDL_TLSCleanup();
        delete d;
        return nullptr;
    }
    // Who opens a microphone also takes its sound, and on a busy machine must not wait its turn: those who listen
    // would. The library asks the system, then the desktop's service for this; where both refuse, nothing changes. Its
    // own thread, which plays, goes first anyway.
    if (capture) SDL_SetThreadPriority(SDL_THREAD_PRIORITY_HIGH);
    else SDL_PauseAudioDevice(d->device, 0);
    return d;
}

bool qv::isChosenSoundDevice(const QvWave* d) { return d->chosen; }

bool qv::isSoundDeviceMuted(const QvWave* d) { return d->muted; }

bool qv::isBestSoundDevice(QvWave* d) {
    constexpr DWORD EVERY_MS = 500;
    if (GetTickCount() - d->lookedAt < EVERY_MS) return true;
    std::unique_lock lock(table().mx, std::try_to_lock);
    if (!lock) return true; // another one is being opened, which takes longer than our buffers last
    d->lookedAt = GetTickCount();
    const Wanted wanted = wantedNow(d->capture, d->choice);
    d->muted = d->capture && onServer() && qv::microphoneIsMuted(namesOfLibrary(true), d->name);
    return !wanted.names.empty() && wanted.names[0] == d->best;
}

bool qv::soundDevicesMayCome() {
    std::lock_guard lock(table().mx);
    return g_served;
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
