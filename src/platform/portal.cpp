// Calls to the desktop over its message bus. Its portal shows the file dialog, and keeps it above our window. Newer
// programs that show file dialogs ask the portal, too, but don't name our window. GNOME tells when the user last
// touched anything, and whether notices may show.
#include <gio/gio.h>

#include <sstream>

#include "platform/chooser.h"
#include "platform/internal.h"
#include "platform/keyboard.h"

using std::string;

namespace {

template <class T>
using Held = std::unique_ptr<T, void (*)(T*)>;
constexpr auto release = [](auto* object) { g_object_unref(object); };

// Returns null if there is no bus: just asking for one would start it.
Held<GDBusConnection> toBus() {
    const char* run = getenv("XDG_RUNTIME_DIR");
    const bool there = getenv("DBUS_SESSION_BUS_ADDRESS") || (run && access((string(run) + "/bus").c_str(), F_OK) == 0);
    const Held<char> address(there ? g_dbus_address_get_for_bus_sync(G_BUS_TYPE_SESSION, nullptr, nullptr) : nullptr,
                             [](char* text) { g_free(text); });
    constexpr auto flags = GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
    return {address ? g_dbus_connection_new_for_address_sync(address.get(), flags, nullptr, nullptr, nullptr) : nullptr,
            release};
}

GVariant* optionsOf(const QvQuestion& q) {
    GVariantBuilder options;
    g_variant_builder_init(&options, G_VARIANT_TYPE_VARDICT);
    const auto add = [&](const char* name, GVariant* value) { g_variant_builder_add(&options, "{sv}", name, value); };
    add("multiple", g_variant_new_boolean(q.several));
    if (!q.filters.empty()) {
        GVariantBuilder filters;
        g_variant_builder_init(&filters, G_VARIANT_TYPE("a(sa(us))"));
        for (const auto& [name, patterns] : q.filters) {
            GVariantBuilder its;
            g_variant_builder_init(&its, G_VARIANT_TYPE("a(us)")); // 0 and a pattern for names
            std::istringstream words(patterns);
            for (string pattern; words >> pattern;) g_variant_builder_add(&its, "(us)", 0u, pattern.c_str());
            g_variant_builder_add(&filters, "(sa(us))", name.c_str(), &its);
        }
        add("filters", g_variant_builder_end(&filters));
    }
    if (q.save) {
        const size_t name = q.path.rfind('/') + 1;
        add("current_folder", g_variant_new_bytestring(q.path.substr(0, name).c_str()));
        add("current_name", g_variant_new_string(q.path.c_str() + name));
    }
    return g_variant_builder_end(&options);
}

struct Response {
    bool came = false, failed = false;
    string paths;
};

void onResponse(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* said, void* to) {
    Response& response = *static_cast<Response*>(to);
    unsigned outcome = 0; // 1: cancelled; 2: anything else, also if the desktop can't start its dialogs
    g_variant_get_child(said, 0, "u", &outcome);
    response.failed = outcome > 1;
    GVariant* results = g_variant_get_child_value(said, 1);
    const char** addresses = nullptr;
    if (g_variant_lookup(results, "uris", "^a&s", &addresses))
        for (const char** address = addresses; *address; address++)
            if (char* path = g_filename_from_uri(*address, nullptr, nullptr)) {
                response.paths += (response.paths.empty() ? "" : "\n") + string(path);
                g_free(path);
            }
    g_free(addresses);
    g_variant_unref(results);
    response.came = true;
}

void onOwner(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant* said, void* to) {
    const char* before = nullptr;
    g_variant_get_child(said, 1, "&s", &before);
    if (*before) static_cast<Response*>(to)->came = true; // the portal has ended, and will not answer
}

std::atomic<ULONGLONG> g_silentUntil{0}; // tick until which the portal is not asked again

} // namespace

bool qv_portalAnswers() { return GetTickCount64() >= g_silentUntil; }

std::optional<string> qv_askPortal(const QvQuestion& q, const std::atomic<bool>& wanted) {
    constexpr const char *NAME = "org.freedesktop.portal.Desktop", *PLACE = "/org/freedesktop/portal/desktop";
    constexpr int PATIENCE_MS = 5000;     // for the portal to accept the request
    constexpr ULONGLONG PAUSE_MS = 60000; // until the portal is asked again
    constexpr ULONGLONG START_MS = 1500;  // a dialog that fails later has been open and was closed
    const Held<GDBusConnection> bus = toBus();
    if (!bus) return {};
    const Held<GMainContext> turns(g_main_context_new(), g_main_context_unref);
    g_main_context_push_thread_default(turns.get());
    Response response;
    const guint heard =
        g_dbus_connection_signal_subscribe(bus.get(), NAME, "org.freedesktop.portal.Request", "Response", nullptr,
                                           nullptr, G_DBUS_SIGNAL_FLAGS_NONE, onResponse, &response, nullptr);
    const guint owner = g_dbus_connection_signal_subscribe(bus.get(), "org.freedesktop.DBus", "org.freedesktop.DBus",
                                                           "NameOwnerChanged", "/org/freedesktop/DBus", NAME,
                                                           G_DBUS_SIGNAL_FLAGS_NONE, onOwner, &response, nullptr);
    char over[32] = "";
    if (q.owner) snprintf(over, sizeof over, "x11:%lx", q.owner);
    GVariant* request = g_dbus_connection_call_sync(bus.get(), NAME, PLACE, "org.freedesktop.portal.FileChooser",
                                                    q.save ? "SaveFile" : "OpenFile",
                                                    g_variant_new("(ss@a{sv})", over, q.title.c_str(), optionsOf(q)),
                                                    nullptr, G_DBUS_CALL_FLAGS_NONE, PATIENCE_MS, nullptr, nullptr);
    const bool open = request;
    if (request) g_variant_unref(request);
    const ULONGLONG since = GetTickCount64();
    while (open && !response.came && wanted && !g_dbus_connection_is_closed(bus.get()))
        if (!g_main_context_iteration(turns.get(), FALSE)) Sleep(20);
    const bool neverShown = response.failed && GetTickCount64() - since < START_MS;
    // `wanted` is false if no dialog has appeared and the user has given up waiting for it.
    g_silentUntil = open && wanted ? 0 : GetTickCount64() + PAUSE_MS;
    for (const guint signal : {heard, owner}) g_dbus_connection_signal_unsubscribe(bus.get(), signal);
    g_dbus_connection_close_sync(bus.get(), nullptr, nullptr); // closes a dialog that is still open
    while (g_main_context_iteration(turns.get(), FALSE)) {}
    g_main_context_pop_thread_default(turns.get());
    return open && !neverShown ? std::optional(response.paths) : std::nullopt;
}

static bool onGnome() {
    const char* desktop = getenv("XDG_CURRENT_DESKTOP"); // such as "ubuntu:GNOME"
    return desktop && strstr(desktop, "GNOME");
}

namespace {
std::atomic<bool> g_asksGnome{false}, g_gnomeTold{false};
std::atomic<DWORD> g_touchedAt{0}; // tick of the user's last input; valid if g_gnomeTold
} // namespace

static void askGnome() {
    constexpr const char* NAME = "org.gnome.Mutter.IdleMonitor";
    constexpr int PATIENCE_MS = 5000;
    // Never destroyed, because this thread may outlive main().
    static const auto& bus = *new Held<GDBusConnection>(toBus());
    GVariant* answer = nullptr;
    if (bus)
        answer = g_dbus_connection_call_sync(bus.get(), NAME, "/org/gnome/Mutter/IdleMonitor/Core", NAME, "GetIdletime",
                                             nullptr, G_VARIANT_TYPE("(t)"), G_DBUS_CALL_FLAGS_NO_AUTO_START,
                                             PATIENCE_MS, nullptr, nullptr);
    if (answer) {
        guint64 ms = 0;
        g_variant_get(answer, "(t)", &ms);
        g_variant_unref(answer);
        g_touchedAt = GetTickCount() - DWORD(ms);
        g_gnomeTold = true;
    }
    g_asksGnome = false;
}

// The bus may be slow, so this returns the last answer of GNOME and asks again on another thread.
unsigned qv_untouchedOnGnome() {
    constexpr DWORD PAUSE_MS = 10000; // between two requests
    static DWORD askedAt = GetTickCount() - PAUSE_MS;
    if (GetTickCount() - askedAt >= PAUSE_MS && onGnome() && !g_asksGnome.exchange(true)) {
        askedAt = GetTickCount();
        std::thread(askGnome).detach();
    }
    const DWORD touchedAt = g_touchedAt; // read before the time now, which must not be the earlier one
    return g_gnomeTold ? GetTickCount() - touchedAt : ~0u;
}

bool qv::wantsQuiet() {
    constexpr const char *NAME = "org.gnome.desktop.notifications", *SHOWS = "show-banners";
    static GSettings* const notices = []() -> GSettings* {
        GSettingsSchemaSource* all = onGnome() ? g_settings_schema_source_get_default() : nullptr;
        GSettingsSchema* its = all ? g_settings_schema_source_lookup(all, NAME, TRUE) : nullptr;
        // glib ends a program that asks for a setting which this desktop doesn't have.
        return its && g_settings_schema_has_key(its, SHOWS) ? g_settings_new_full(its, nullptr, nullptr) : nullptr;
    }();
    return notices && !g_settings_get_boolean(notices, SHOWS);
}
