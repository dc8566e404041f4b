#include "platform/soundserver.h"

#include <dlfcn.h>
#include <pulse/pulseaudio.h>

#include "platform/audio.h"
#include "platform/internal.h"

// SDL reads the server's answer even if there is none, as when the server has stood still for half a minute, and the
// names of the default devices even if the server has no device. This function replaces libpulse's of the same name for
// SDL, and gives it empty names instead.
extern "C" pa_operation* pa_context_get_server_info(pa_context* context, pa_server_info_cb_t hear, void* data) {
    static const auto ask = reinterpret_cast<decltype(&pa_context_get_server_info)>(dlsym(RTLD_NEXT, __func__));
    const auto answer = [](pa_context* from, const pa_server_info* info, void* to) {
        pa_server_info whole = info ? *info : pa_server_info{};
        for (const char** name : {&whole.default_sink_name, &whole.default_source_name})
            if (!*name) *name = "";
        reinterpret_cast<pa_server_info_cb_t>(to)(from, &whole, nullptr);
    };
    return ask(context, data ? hear : answer, data ? data : reinterpret_cast<void*>(hear)); // SDL and we pass no data
}

// Keeps SDL 3 from moving a recording to a new default source, which may be what the loudspeakers play.
extern "C" int pa_stream_connect_record(pa_stream* stream, const char* device, const pa_buffer_attr* buffer,
                                        pa_stream_flags_t flags) {
    static const auto connect = reinterpret_cast<decltype(&pa_stream_connect_record)>(dlsym(RTLD_NEXT, __func__));
    return connect(stream, device, buffer, pa_stream_flags_t(flags | PA_STREAM_DONT_MOVE));
}

// SDL's thread for a new microphone first discards the sound that has already arrived. If there is some, SDL 2.30 may
// never stop. So the first call on each thread answers that there is none.
extern "C" size_t pa_stream_readable_size(const pa_stream* stream) {
    static const auto ask = reinterpret_cast<decltype(&pa_stream_readable_size)>(dlsym(RTLD_NEXT, __func__));
    thread_local bool asked = false;
    return std::exchange(asked, true) ? ask(stream) : 0;
}

namespace {

struct Source {
    std::string name, description;
    long sameNameBefore; // number of earlier ones with the same description: SDL tells them apart by a number
    bool muted;
};

// Use it only with the loop's lock (Lock below); callbacks have it already.
struct Server {
    pa_threaded_mainloop* loop = pa_threaded_mainloop_new();
    pa_context* context = nullptr;
    bool known = false;
    std::string defaultSource;
    std::vector<Source> microphones, coming; // microphones: the default one first. coming: not complete yet
};

Server& server() {
    static Server& only = *new Server;
    return only;
}

class Lock {
public:
    Lock() { pa_threaded_mainloop_lock(server().loop); }
    ~Lock() { pa_threaded_mainloop_unlock(server().loop); }
    Lock(const Lock&) = delete;
};

void release(pa_operation* asked) {
    if (asked) pa_operation_unref(asked);
}

void takeDefault(pa_context*, const pa_server_info* info, void*) {
    const char* own = getenv("PULSE_SOURCE"); // the user's choice for this program
    const char* name = own ? own : info ? info->default_source_name : nullptr;
    server().defaultSource = name ? name : "";
}

// Each loudspeaker has a source, too, with all that it plays; those are left out.
void takeSource(pa_context*, const pa_source_info* source, int end, void*) {
    Server& s = server();
    if (!end) {
        if (source->monitor_of_sink != PA_INVALID_INDEX) return;
        const long before = std::ranges::count(s.coming, source->description, &Source::description);
        const bool muted = source->mute || pa_cvolume_is_muted(&source->volume);
        s.coming.push_back({source->name, source->description, before, muted});
        return;
    }
    std::ranges::stable_partition(s.coming, [&](const Source& each) { return each.name == s.defaultSource; });
    s.microphones = std::exchange(s.coming, {});
    s.known = true;
    pa_threaded_mainloop_signal(s.loop, 0);
}

void ask(pa_context* context) {
    release(pa_context_get_server_info(context, takeDefault, nullptr));
    release(pa_context_get_source_info_list(context, takeSource, nullptr));
}

void onState(pa_context* context, void*) {
    if (pa_context_get_state(context) == PA_CONTEXT_READY) {
        const auto news = pa_subscription_mask_t(PA_SUBSCRIPTION_MASK_SOURCE | PA_SUBSCRIPTION_MASK_SERVER);
        release(pa_context_subscribe(context, news, nullptr, nullptr));
        ask(context);
    }
    pa_threaded_mainloop_signal(server().loop, 0); // defaultMicrophone() may wait, and must not if there is no server
}

bool describes(const std::string& description, const std::string& name) {
    const std::wstring whole = qv::wide(name); // SDL may have added a number, as in "Name (2)"
    return name == description || qv::utf8(whole.substr(0, qv::soundDeviceNumber(whole))) == description;
}

int placeOf(const Source& source, const std::vector<std::string>& names) { // -1: SDL doesn't know it
    long before = source.sameNameBefore;
    for (size_t i = 0; i < names.size(); i++)
        if (describes(source.description, names[i]) && !before--) return int(i);
    return -1;
}

bool connected() { return server().context && PA_CONTEXT_IS_GOOD(pa_context_get_state(server().context)); }

} // namespace

void qv::connectToSoundServer() {
    Server& s = server();
    if (!s.context) pa_threaded_mainloop_start(s.loop);
    Lock lock;
    if (s.context) {
        pa_context_set_state_callback(s.context, nullptr, nullptr);
        pa_context_disconnect(s.context);
        pa_context_unref(s.context);
    }
    s.known = false;
    s.coming.clear();
    s.context = pa_context_new(pa_threaded_mainloop_get_api(s.loop), "Quorvel");
    pa_context_set_state_callback(s.context, onState, nullptr);
    const auto onNews = [](pa_context* context, pa_subscription_event_type_t, uint32_t, void*) { ask(context); };
    pa_context_set_subscribe_callback(s.context, onNews, nullptr);
    pa_context_connect(s.context, nullptr, PA_CONTEXT_NOAUTOSPAWN, nullptr);
}

bool qv::soundServerRuns() {
    Lock lock;
    return connected();
}

int qv::defaultMicrophone(const std::vector<std::string>& names) {
    Server& s = server();
    Lock lock;
    while (!s.known && connected()) pa_threaded_mainloop_wait(s.loop);
    for (const Source& source : s.microphones)
        if (const int place = placeOf(source, names); place >= 0) return place;
    return -1;
}

bool qv::microphoneIsMuted(const std::vector<std::string>& names, const std::string& name) {
    Lock lock;
    return std::ranges::any_of(server().microphones, [&](const Source& source) {
        const int place = placeOf(source, names);
        return source.muted && place >= 0 && names[size_t(place)] == name;
    });
}
