// A desktop portal with one answer to all file dialogs. Like GNOME it reports that the last input was IDLE_MS ago.
#pragma once
#include <gio/gio.h>

#include <csignal>
#include <spawn.h>
#include <sys/wait.h>

#include <atomic>
#include <string>
#include <thread>

#include "platform/support.h"

// Starts its own D-Bus bus and a thread that plays the portal on it. A call for a file dialog
// arrives in `called`, which records it in `asked`, replies with a request path and then sends the
// outcome as a signal. The constructor waits until the portal's name is owned, so a client can use
// `address` right away.
class Portal {
public:
    // The first three are sent as the response code of the portal's signal, so their values 0, 1
    // and 2 must stay.
    enum Outcome { CHOSEN, CANCELLED, NOT_SHOWN, GONE }; // GONE: it ends while the dialog is open
    static constexpr guint64 IDLE_MS = 1000;
    // An open dialog blocks the portal's only thread: GetIdletime gets no reply meanwhile, and the
    // destructor would wait as well, so this must be cleared before.
    std::atomic<bool> waits = false; // while true, the dialog stays open
    // `answer`: the address of a file
    explicit Portal(const char* answer, Outcome outcome = CHOSEN) : answer(answer), outcome(outcome) {
        const std::string door = "--address=" + address;
        const char* words[] = {"dbus-daemon", "--session", "--nofork", "--nosyslog", door.c_str(), nullptr};
        EXPECT_EQ(posix_spawnp(&bus, words[0], nullptr, nullptr, const_cast<char**>(words), environ), 0);
        thread = std::thread([this] { work(); });
        while (!open) g_usleep(1000);
    }
    ~Portal() {
        ends = true;
        // With GONE the thread may have ended by itself, but it must still be joined.
        thread.join();
        kill(bus, SIGTERM);
        waitpid(bus, nullptr, 0);
    }
    std::string asked; // valid after the answer

private:
    static constexpr const char* CALLS = R"(<node><interface name='org.freedesktop.portal.FileChooser'>
        <method name='OpenFile'><arg type='s' direction='in'/><arg type='s' direction='in'/>
            <arg type='a{sv}' direction='in'/><arg type='o' direction='out'/></method>
        <method name='SaveFile'><arg type='s' direction='in'/><arg type='s' direction='in'/>
            <arg type='a{sv}' direction='in'/><arg type='o' direction='out'/></method></interface>
        <interface name='org.gnome.Mutter.IdleMonitor'>
        <method name='GetIdletime'><arg type='t' direction='out'/></method></interface></node>)";

    static void called(GDBusConnection* to, const char* sender, const char*, const char*, const char* method,
                       GVariant* given, GDBusMethodInvocation* call, gpointer self) {
        constexpr const char* REQUEST = "/org/freedesktop/portal/desktop/request/1";
        if (std::string_view(method) == "GetIdletime")
            return g_dbus_method_invocation_return_value(call, g_variant_new("(t)", IDLE_MS));
        Portal& portal = *static_cast<Portal*>(self);
        char* text = g_variant_print(given, FALSE);
        // The method's name directly followed by the printed arguments, as in OpenFile('...',
        // ...). There is no lock, so a test must not read it while a call is being handled.
        portal.asked = std::string(method) + text;
        g_free(text);
        // The client needs this path to recognise the Response signal, so the reply goes out
        // before it.
        g_dbus_method_invocation_return_value(call, g_variant_new("(o)", REQUEST));
        // The loop in `work` ends and gives up the names, so the client sees the portal vanish
        // instead of getting a Response.
        if (portal.outcome == GONE) {
            portal.ends = true;
            return;
        }
        while (portal.waits) g_usleep(1000);
        GVariantBuilder results;
        g_variant_builder_init(&results, G_VARIANT_TYPE_VARDICT);
        const char* addresses[] = {portal.answer, nullptr};
        // Without an answer the results stay an empty dictionary.
        if (portal.answer) g_variant_builder_add(&results, "{sv}", "uris", g_variant_new_strv(addresses, -1));
        g_dbus_connection_emit_signal(to, sender, REQUEST, "org.freedesktop.portal.Request", "Response",
                                      g_variant_new("(ua{sv})", unsigned(portal.outcome), &results), nullptr);
    }
    void work() {
        GMainContext* turns = g_main_context_new();
        // Makes GDBus call back on this thread, which runs the context in the loop below.
        g_main_context_push_thread_default(turns);
        GDBusNodeInfo* calls = g_dbus_node_info_new_for_xml(CALLS, nullptr);
        const auto flags = GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
        GDBusConnection* connection = nullptr;
        while (!connection) // until the bus has started
            connection = g_dbus_connection_new_for_address_sync(address.c_str(), flags, nullptr, nullptr, nullptr);
        static const GDBusInterfaceVTable answers = {called};
        g_dbus_connection_register_object(connection, "/org/freedesktop/portal/desktop", calls->interfaces[0], &answers,
                                          this, nullptr, nullptr);
        g_dbus_connection_register_object(connection, "/org/gnome/Mutter/IdleMonitor/Core", calls->interfaces[1],
                                          &answers, this, nullptr, nullptr);
        const guint gnome =
            g_bus_own_name_on_connection(connection, "org.gnome.Mutter.IdleMonitor", G_BUS_NAME_OWNER_FLAGS_NONE,
                                         nullptr, nullptr, nullptr, nullptr); // before the name that is waited for
        // The plus sign turns the lambda into the plain function pointer that GDBus takes.
        const auto have =
            +[](GDBusConnection*, const char*, gpointer self) { static_cast<Portal*>(self)->open = true; };
        const guint name = g_bus_own_name_on_connection(connection, "org.freedesktop.portal.Desktop",
                                                        G_BUS_NAME_OWNER_FLAGS_NONE, have, nullptr, this, nullptr);
        // Polled every millisecond, because the destructor only sets `ends` and doesn't wake the
        // context.
        while (!ends)
            if (!g_main_context_iteration(turns, FALSE)) g_usleep(1000);
        for (const guint owned : {gnome, name}) g_bus_unown_name(owned);
        g_object_unref(connection);
        g_dbus_node_info_unref(calls);
        g_main_context_pop_thread_default(turns);
        g_main_context_unref(turns);
    }

    Folder folder;
    const char* answer;
    const Outcome outcome;
    pid_t bus = 0;
    std::atomic<bool> open = false, ends = false;
    std::thread thread;

public:
    // Must be declared after `folder`, which its initialiser uses: members are initialised in the
    // order of their declaration.
    const std::string address = "unix:path=" + (folder / "bus");
};
