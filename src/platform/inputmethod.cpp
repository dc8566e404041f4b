#include "platform/inputmethod.h"

#include <ibus.h>

#include <future>

#include "platform/internal.h"

// How long a key waits for a method that hangs; later keys don't wait. Some read a dictionary at their first key.
constexpr int PATIENCE_MS = 800;

static GMainContext* g_thread = nullptr;
static GMainContext* g_xThread = nullptr; // where the X library may wait for ever for a method of X's protocol
static std::atomic<bool> g_overX = false; // such a method is connected

static void run(GMainContext* thread, std::function<void()> task, guint delay = 0) { // ms
    if (!thread) return;
    const auto call = [](gpointer given) -> gboolean {
        (*static_cast<std::function<void()>*>(given))();
        return G_SOURCE_REMOVE;
    };
    const auto end = [](gpointer given) { delete static_cast<std::function<void()>*>(given); };
    // g_main_context_invoke might run the task on this thread, which would wait for the method.
    GSource* source = delay ? g_timeout_source_new(delay) : g_idle_source_new();
    g_source_set_priority(source, G_PRIORITY_DEFAULT);
    g_source_set_callback(source, call, new std::function(std::move(task)), end);
    g_source_attach(source, thread);
    g_source_unref(source);
}

static void work(GMainContext* thread) {
    g_main_context_push_thread_default(thread);
    for (;;) g_main_context_iteration(thread, TRUE);
}

// ---- in the method's thread ----

static IBusInputContext* g_input = nullptr;
static thread_local int g_round = 0;

void qv_postSaid(QvSaid said) {
    said.round = g_round;
    PostMessageW(nullptr, QV_METHOD_SAID, 0, reinterpret_cast<LPARAM>(new QvSaid(std::move(said))));
}

// Returns the lines' thickness. A clause that the next key changes has a background colour, or two lines.
static std::string linesBelow(IBusText* text) {
    std::string lines(ibus_text_get_length(text), 0);
    IBusAttrList* all = ibus_text_get_attributes(text);
    for (guint i = 0; IBusAttribute* a = all ? ibus_attr_list_get(all, i) : nullptr; i++) {
        const guint own = a->type == IBUS_ATTR_TYPE_UNDERLINE ? std::min(a->value, 2u) : 0; // 2: two lines
        const char line = a->type == IBUS_ATTR_TYPE_BACKGROUND ? 2 : char(own);
        for (size_t at = a->start_index; at < std::min<size_t>(a->end_index, lines.size()); at++)
            lines[at] = std::max(lines[at], line);
    }
    // All of it is marked: a thin line is enough, and hides nothing of the letters.
    if (lines.find_first_not_of(lines[0]) == lines.npos) lines.clear();
    return lines;
}

static IBusText* g_word = nullptr; // kept, because the method may hide and show it
static guint g_caret = 0;          // the caret's place in it

static void sayWord(IBusText* text, bool visible) {
    if (!visible || !text) return qv_postSaid({.what = QvSaid::word});
    qv_postSaid({.what = QvSaid::word, .utf8 = ibus_text_get_text(text), .lines = linesBelow(text), .caret = g_caret});
}

static void update(IBusInputContext*, IBusText* word, guint caret, gboolean visible) {
    g_set_object(&g_word, word);
    g_caret = caret;
    sayWord(word, visible);
}
static void show(IBusInputContext*) { sayWord(g_word, true); }
static void hide(IBusInputContext*) { sayWord(g_word, false); }
static void commit(IBusInputContext*, IBusText* text) {
    qv_postSaid({.what = QvSaid::text, .utf8 = ibus_text_get_text(text)});
}
static void forward(IBusInputContext*, guint symbol, guint code, guint state) {
    qv_postSaid({.what = QvSaid::key, .pressed = {symbol, code, state, !(state & IBUS_RELEASE_MASK)}});
}

static void madeContext(GObject* bus, GAsyncResult* result, gpointer) {
    g_clear_object(&g_input);
    g_input = ibus_bus_create_input_context_async_finish(IBUS_BUS(bus), result, nullptr);
    if (!g_input) return;
    ibus_input_context_set_capabilities(g_input, IBUS_CAP_PREEDIT_TEXT | IBUS_CAP_FOCUS);
    g_signal_connect(g_input, "commit-text", G_CALLBACK(commit), nullptr);
    g_signal_connect(g_input, "update-preedit-text", G_CALLBACK(update), nullptr);
    g_signal_connect(g_input, "show-preedit-text", G_CALLBACK(show), nullptr);
    g_signal_connect(g_input, "hide-preedit-text", G_CALLBACK(hide), nullptr);
    g_signal_connect(g_input, "forward-key-event", G_CALLBACK(forward), nullptr);
    qv_postSaid({.what = QvSaid::came});
}

static void connected(IBusBus* bus) {
    ibus_bus_create_input_context_async(bus, "quorvel", -1, nullptr, madeContext, nullptr);
}

static void disconnected(IBusBus*) {
    g_clear_object(&g_input);
    if (!g_overX) qv_postSaid({.what = QvSaid::went});
}

static void connect() {
    ibus_init();
    IBusBus* bus = ibus_bus_new_async();
    g_signal_connect(bus, "connected", G_CALLBACK(connected), nullptr);
    g_signal_connect(bus, "disconnected", G_CALLBACK(disconnected), nullptr);
    if (ibus_bus_is_connected(bus)) connected(bus);
}

void qv_haveXMethod(bool there) {
    g_overX = there;
    qv_postSaid({.what = there ? QvSaid::came : QvSaid::went});
}

static void connectOverX() {
    g_xThread = g_main_context_new();
    std::thread(work, g_xThread).detach();
    run(g_xThread, [thread = g_xThread] { qv_findXMethod(thread); });
}

static void answered(GObject* input, GAsyncResult* result, gpointer) {
    GError* error = nullptr;
    const bool kept = ibus_input_context_process_key_event_async_finish(IBUS_INPUT_CONTEXT(input), result, &error);
    const bool late = g_error_matches(error, G_IO_ERROR, G_IO_ERROR_TIMED_OUT);
    qv_postSaid({.what = QvSaid::answer, .kept = kept, .late = late});
    g_clear_error(&error);
}

static void askOverX(const QvMethodKey& key) {
    constexpr guint LOST_MS = 3000;
    if (!key.down) return; // these methods only hear of presses
    auto kept = std::make_shared<std::promise<bool>>();
    const std::shared_future<bool> answer = kept->get_future();
    run(g_xThread, [=] { kept->set_value(qv_pressForXMethod(key)); });
    const auto isLate = [answer](int patience) {
        return answer.wait_for(std::chrono::milliseconds(patience)) != std::future_status::ready;
    };
    const bool late = isLate(PATIENCE_MS);
    qv_postSaid({.what = QvSaid::answer, .kept = !late && answer.get(), .late = late});
    if (!late) return;
    // The method has ended, or it and the X library wait for each other: a new thread connects to it or its successor.
    const auto leaveIt = [isLate] {
        if (isLate(0)) connectOverX();
    };
    run(g_thread, leaveIt, LOST_MS);
}

static void ask(const QvMethodKey& key) {
    if (g_overX) return askOverX(key);
    // X reports the Super key as Mod4; ibus also has a flag of its own for it.
    const uint32_t state = key.state | (key.state & IBUS_MOD4_MASK ? IBUS_SUPER_MASK : 0);
    if (!g_input) {
        if (key.down) qv_postSaid({.what = QvSaid::answer});
        return;
    }
    ibus_input_context_process_key_event_async(g_input, key.symbol, key.code,
                                               key.down ? state : state | IBUS_RELEASE_MASK, PATIENCE_MS, nullptr,
                                               key.down ? answered : nullptr, nullptr);
}

// What the method still says about its last word must be told apart. So it gets the release of a key that nobody has
// pressed: its answer comes after all that.
static void begin(int round, bool reads) {
    if (g_overX)
        return run(g_xThread, [=] {
            qv_beginXMethod(reads);
            g_round = round;
            qv_postSaid({.what = QvSaid::began});
        });
    if (!g_input) return;
    const auto began = [](GObject* input, GAsyncResult* result, gpointer number) {
        GError* error = nullptr;
        ibus_input_context_process_key_event_async_finish(IBUS_INPUT_CONTEXT(input), result, &error);
        if (!error) g_round = GPOINTER_TO_INT(number);
        if (!error) qv_postSaid({.what = QvSaid::began});
        g_clear_error(&error);
    };
    ibus_input_context_reset(g_input);
    ibus_input_context_process_key_event_async(g_input, IBUS_KEY_VoidSymbol, 0, IBUS_RELEASE_MASK, G_MAXINT, nullptr,
                                               began, GINT_TO_POINTER(round));
    if (reads) ibus_input_context_focus_in(g_input);
    else ibus_input_context_focus_out(g_input);
}

// ---- called by the UI thread ----

void qv_startMethod() {
    if (g_thread) return;
    g_thread = g_main_context_new();
    std::thread(work, g_thread).detach();
    run(g_thread, connect);
    if (!qv_wantsXMethod()) return;
    // For a moment, xmethod.cpp changes the locale of all threads that have none of their own.
    uselocale(newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr));
    run(g_thread, connectOverX);
}

void qv_sendToMethod(const QvMethodKey& key) {
    run(g_thread, [key] { ask(key); });
}

void qv_beginMethod(int round, bool reads) {
    run(g_thread, [=] { begin(round, reads); });
}

void qv_placeMethod(int x, int y, int height) {
    run(g_thread, [=] {
        if (g_overX) run(g_xThread, [=] { qv_placeXMethod(x, y + height); });
        else if (g_input) ibus_input_context_set_cursor_location(g_input, x, y, 1, height);
    });
}
