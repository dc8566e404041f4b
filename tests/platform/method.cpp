/*
 * Plays the ibus daemon for a client under test. The constructor starts a private D-Bus bus and a
 * thread that connects to it, registers the ibus objects and writes the bus address where clients
 * look for it. Calls are queued by `called` and answered in `work`; key presses go on to `press`,
 * which extends the word or ends it, and signals carry the text back. Tests steer this through the
 * atomics of `Method`, and `heard` is shared under a mutex. The destructor stops the thread before
 * it releases what the thread uses.
 */
#include "method.h"

#include <csignal>
#include <ibus.h>
#include <spawn.h>
#include <sys/wait.h>

#include <thread>

#include "platform/internal.h"
#include "platform/support.h"

// GDBus checks incoming calls against this. `work` takes the interfaces by index, so their order
// matters: the first belongs to the ibus object, the second to CONTEXT.
constexpr const char* CALLS = R"(<node>
<interface name='org.freedesktop.IBus'>
  <method name='CreateInputContext'><arg type='s' direction='in'/><arg type='o' direction='out'/></method>
</interface>
<interface name='org.freedesktop.IBus.InputContext'>
  <method name='ProcessKeyEvent'>
    <arg type='u' direction='in'/><arg type='u' direction='in'/><arg type='u' direction='in'/>
    <arg type='b' direction='out'/>
  </method>
  <method name='SetCursorLocation'>
    <arg type='i' direction='in'/><arg type='i' direction='in'/><arg type='i' direction='in'/>
    <arg type='i' direction='in'/>
  </method>
  <method name='SetCapabilities'><arg type='u' direction='in'/></method>
  <method name='FocusIn'/><method name='FocusOut'/><method name='Reset'/>
</interface></node>)";
constexpr const char* CONTEXT = "/org/freedesktop/IBus/InputContext_1";

struct Method::Inside {
    Method& outside;
    Folder folder;
    const std::string address = "unix:path=" + (folder / "bus");
    const std::filesystem::path door = ibus_get_socket_path(); // where programs read the address
    pid_t bus = 0;
    GMainContext* turns = g_main_context_new();
    GDBusNodeInfo* calls = g_dbus_node_info_new_for_xml(CALLS, nullptr);
    GDBusConnection* connection = nullptr;
    std::string word, heard;
    std::mutex mx;
    std::vector<GDBusMethodInvocation*> waiting;
    std::atomic<bool> ends = false;
    std::thread thread;

    void tell(const char* signal, GVariant* what) {
        g_dbus_connection_emit_signal(connection, nullptr, CONTEXT, IBUS_INTERFACE_INPUT_CONTEXT, signal, what,
                                      nullptr);
    }
    GVariant* text(const std::string& letters) {
        std::string utf8;
        // For 'A' (0x41) the last byte becomes 0xA1, and EF BC A1 is the fullwidth A, U+FF21.
        for (char c : letters)
            if (outside.wide) utf8 += {'\xEF', '\xBC', char(c + 0x60)};
            else utf8 += c;
        gpointer made = g_object_ref_sink(ibus_text_new_from_string(utf8.c_str()));
        GVariant* sent = ibus_serializable_serialize(IBUS_SERIALIZABLE(made));
        g_object_unref(made);
        return sent;
    }
    void show() {
        // Limited to the length, or the unsigned difference would wrap: 5 letters with 2 behind
        // the caret give 3, with 9 behind it 0.
        const guint caret = guint(word.size()) - std::min(guint(word.size()), outside.behind.load());
        tell("UpdatePreeditText", g_variant_new("(vub)", text(word), caret, !word.empty()));
    }
    void finish() {
        if (word.empty()) return;
        // The word is emptied as it is sent, so the `show` that follows hides the preedit text.
        tell("CommitText", g_variant_new("(v)", text(std::exchange(word, {}))));
        show();
    }
    bool press(guint symbol, guint code, guint state) {
        {
            std::lock_guard lock(mx);
            heard += symbol < 0x80 ? char(symbol) : '.';
        }
        if (symbol >= 'a' && symbol <= 'z' && !(state & IBUS_CONTROL_MASK)) {
            word += char(symbol - 'a' + 'A');
            show();
            return true;
        }
        // False leaves the key to the client. With a word, the key ends it: it is forwarded after
        // the commit, so that the text is sent first, or swallowed if `wide` is set.
        if (word.empty()) return false;
        finish();
        if (!outside.wide) tell("ForwardKeyEvent", g_variant_new("(uuu)", symbol, code, state));
        return true;
    }
    void answer(GDBusMethodInvocation* call) {
        const std::string name = g_dbus_method_invocation_get_method_name(call);
        GVariant* given = g_dbus_method_invocation_get_parameters(call);
        GVariant* result = nullptr;
        if (name == "CreateInputContext") result = g_variant_new("(o)", CONTEXT);
        if (name == "Reset") finish();
        if (name.starts_with("Focus")) outside.reads = name == "FocusIn";
        if (name == "SetCursorLocation") {
            int x, y, width, height;
            g_variant_get(given, "(iiii)", &x, &y, &width, &height);
            outside.caretX = x;
        }
        if (name == "ProcessKeyEvent") {
            guint symbol, code, state;
            g_variant_get(given, "(uuu)", &symbol, &code, &state);
            // A release is answered with false and doesn't reach `press`, so it is neither heard
            // nor able to end a word.
            result = g_variant_new("(b)", !(state & IBUS_RELEASE_MASK) && press(symbol, code, state));
        }
        g_dbus_method_invocation_return_value(call, result);
    }
    static void called(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant*,
                       GDBusMethodInvocation* call, gpointer self) {
        // Only queued here: `work` answers it later on the same thread, so the list needs no lock
        // and `hangs` can hold the reply back.
        static_cast<Inside*>(self)->waiting.push_back(call);
    }

    void work() {
        // GDBus calls back in the context that is the thread's default at registration, so this
        // must come first.
        g_main_context_push_thread_default(turns);
        ibus_init();
        const auto flags = GDBusConnectionFlags(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
        while (!connection && !ends) // until the bus has started
            connection = g_dbus_connection_new_for_address_sync(address.c_str(), flags, nullptr, nullptr, nullptr);
        static const GDBusInterfaceVTable answers = {called};
        for (int i = 0; i < 2; i++)
            g_dbus_connection_register_object(connection, i ? CONTEXT : IBUS_PATH_IBUS, calls->interfaces[i], &answers,
                                              this, nullptr, nullptr);
        g_bus_own_name_on_connection(connection, IBUS_SERVICE_IBUS, G_BUS_NAME_OWNER_FLAGS_NONE, nullptr, nullptr,
                                     nullptr, nullptr);
        std::filesystem::create_directories(door.parent_path());
        // Written after the objects are registered, so that a program that is led to the bus by
        // this file finds them there.
        std::ofstream(door) << "IBUS_ADDRESS=" << address << "\nIBUS_DAEMON_PID=" << getpid() << "\n";
        while (!ends) {
            g_main_context_iteration(turns, TRUE);
            while (outside.hangs && !ends) g_usleep(1000);
            for (GDBusMethodInvocation* call : std::exchange(waiting, {})) answer(call);
        }
    }
};

Method::Method() : inside(new Inside{*this}) {
    const std::string door = "--address=" + inside->address;
    const char* words[] = {"dbus-daemon", "--session", "--nofork", "--nosyslog", door.c_str(), nullptr};
    EXPECT_EQ(posix_spawnp(&inside->bus, words[0], nullptr, nullptr, const_cast<char**>(words), environ), 0);
    inside->thread = std::thread([this] { inside->work(); });
}

Method::~Method() {
    // Set before the wakeup, or the thread could wake, find it false and block in its next
    // iteration.
    inside->ends = true;
    g_main_context_wakeup(inside->turns);
    inside->thread.join();
    g_clear_object(&inside->connection);
    // With process id 0, kill would signal this whole process group.
    if (inside->bus > 0) {
        kill(inside->bus, SIGTERM);
        waitpid(inside->bus, nullptr, 0);
    }
    g_dbus_node_info_unref(inside->calls);
    g_main_context_unref(inside->turns);
    delete inside;
}

std::string Method::heard() {
    std::lock_guard lock(inside->mx);
    return inside->heard;
}
