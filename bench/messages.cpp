// Reading messages: whole frames of the main window while the user scrolls through 10,000 loaded messages, the first
// frame of a channel, and the memory for messages. A screen with 120 frames per second leaves 8.3 ms for each.
#include "app/packets/dispatcher.h"
#include "app/paint.h"
#include "app/shell.h"
#include "messages/navigation.h"
#include "messages/view/list.h"
#include "net/session.h"
#include "store/caches.h"
#include "store/messages.h"
#include "store/screen.h"
#include "ui/canvas.h"
#include "ui/ui.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <numeric>

namespace {

constexpr int W0 = 1320, H0 = 840, PEOPLE = 40, PICTURES = 100, MANY = 10000, CHANNELS = 20;
constexpr long long SERVER = 7, LONG_ONE = 100;

std::string text(long long number) { return std::to_string(number); }

// The texts differ in length and markup, from one word to a code block, since their layouts cost
// different amounts. message() picks them by index, so adding or moving one changes the whole mix,
// and new times can't be compared with earlier ones.
const std::string TEXTS[] = {
    "Morning all",
    "The boat leaves at **nine**, not at ten. Who brings the *second* rope?",
    "I read the whole report last night, and apart from the part about the winter storage there is nothing in it that "
    "we "
    "have not talked about since spring. Perhaps somebody who was there can say what was decided about the crane, the "
    "old pump and the two boats behind the shed; I would rather not ask a third time.",
    "@person7 see <#101> or https://example.org/harbour/plan?page=12 before you start",
    "```cpp\nfor (const Boat& boat : harbour) {\n    if (!boat.moored) warn(boat.name, wind.speed());\n}\n```\nstill "
    "fails",
    "> Is the tide in?\nNot before noon \U0001F30A",
    "## Saturday\n- paint the hull\n- `make install` on the new machine\n- ||cake|| for Tovi",
    "\U0001F602\U0001F44D",
    "yes",
    "__Careful__ with the ~~old~~ new winch: it *pulls* harder than it looks, and \\*never\\* without gloves",
};

// A message as the service sends it: pictures and reactions are lists, each in one field.
Rec message(long long cid, int i) {
    // Ids stay unique across channels while a channel has at most 100,000 messages: the first in
    // channel 100 is 10,000,001. Three messages in a row have the same author, and authors run
    // from 2 to PEOPLE, so none is by the user, whose id is 1.
    long long mid = cid * 100000 + i + 1, uid = 2 + i / 3 % (PEOPLE - 1);
    // Messages are 90 seconds apart. Ten in a row use ten different texts, in the order 0, 7, 4,
    // 1, 8, 5, 2, 9, 6, 3; the next ten shift each index by one.
    Rec m{{"mid", text(mid)},
          {"cid", text(cid)},
          {"uid", text(uid)},
          {"ts", text(1790000000000LL + i * 90000LL)},
          {"content", TEXTS[size_t(i * 7 + i / 10) % std::size(TEXTS)]}};
    // Every tenth message stays without a number, so that short texts also appear alone: 70 is
    // just the two emoji, and 80 is "yes".
    if (i % 10) m["content"] += " " + text(i * 7919); // so that hardly any two are the same
    // The first such message is 4, so the one it answers, three before it, is in the page. The
    // author named in "ru" is never the author of the reply.
    if (i % 9 == 4) {
        m["reply"] = text(mid - 3);
        m["ru"] = text(uid == 2 ? 3 : 2);
        m["rc"] = TEXTS[size_t(i) % std::size(TEXTS)];
    }
    // \x1E separates the reactions, and \x1F separates an emoji from the ids of its people. The
    // literals are split because \x takes in every hexadecimal digit that follows: without the
    // gap, the 2 of "2,3,5,8" would become part of the \x1F.
    if (i % 4 == 1)
        m["rx"] = "\U0001F44D\x1F"
                  "2,3,5,8\x1E\U0001F525\x1F"
                  "1,4\x1E\u2764\uFE0F\x1F"
                  "9";
    // One message in eight has a picture. The names match those that fill() puts into g_dl, and
    // they repeat after 800 messages: 3 and 803 both show picture0.
    if (i % 8 == 3)
        m["att"] = "picture" + text(i / 8 % PICTURES) +
                   "\x1Fharbour.jpg\x1F"
                   "400000\x1F"
                   "1\x1F"
                   "1600\x1F" +
                   text(700 + i % 5 * 300) +
                   "\x1F"
                   "0";
    // This never replaces a picture from above: these numbers leave 4 when divided by 8, not 3.
    if (i % 40 == 20)
        m["att"] = "file" + text(i) +
                   "\x1Fminutes.pdf\x1F"
                   "81234\x1F"
                   "0\x1F"
                   "0\x1F"
                   "0\x1F"
                   "0";
    return m;
}

// Stands in for the network: the packet goes through the same dispatcher, but at once and on the
// calling thread, so the data is there when this returns.
void receive(const char* type, std::vector<Rec> records) {
    Pkt p{type, std::move(records)};
    onPacket(p);
}

void load(long long cid, int count) {
    // The first record describes the page, and the messages follow with the oldest first.
    std::vector<Rec> page{{{"cid", text(cid)}, {"more", "0"}}};
    for (int i = 0; i < count; i++) page.push_back(message(cid, i));
    receive("history", std::move(page));
}

std::shared_ptr<Gdiplus::Bitmap> picture(int number) {
    // The five heights run from 448 to 1,216 pixels, so pictures have different shapes. The 40
    // stripes below are 26 pixels wide, 1,040 together, which covers the whole width.
    auto made = std::make_shared<Gdiplus::Bitmap>(1024, 448 + number % 5 * 192);
    Gdiplus::Graphics g(made.get());
    for (int i = 0; i < 40; i++) {
        Gdiplus::SolidBrush brush(Gdiplus::Color(255, BYTE(i * 6), BYTE(number * 4), BYTE(250 - i * 5)));
        g.FillRectangle(&brush, Gdiplus::REAL(i * 26), 0.0f, 26.0f, float(made->GetHeight()));
    }
    return made;
}

void fill() {
    resetData();
    g_me = {};
    g_me.id = 1;
    g_me.name = g_me.display = "moss";
    g_scr = Scr::Main;
    g_net.state = NET_UP; // without a network thread: what is sent stays in the queue
    std::vector<Rec> all;
    for (int uid = 1; uid <= PEOPLE; uid++)
        all.push_back({{"k", "u"},
                       {"uid", text(uid)},
                       {"name", "person" + text(uid)},
                       {"display", "Person " + text(uid)},
                       {"status", "online"}});
    all.push_back({{"k", "g"}, {"gid", text(SERVER)}, {"name", "Harbour"}, {"owner", "1"}});
    for (int i = 0; i < CHANNELS; i++)
        all.push_back({{"k", "c"},
                       {"cid", text(LONG_ONE + i)},
                       {"gid", text(SERVER)},
                       {"perms", "3996801"},
                       {"pos", text(i)},
                       {"type", "text"},
                       {"name", "channel-" + text(i)}});
    for (int uid = 1; uid <= PEOPLE; uid++)
        all.push_back({{"k", "m"}, {"gid", text(SERVER)}, {"uid", text(uid)}, {"roles", ""}});
    receive("sync", std::move(all));
    for (int i = 0; i < PICTURES; i++) {
        // The pictures are entered as already loaded, so that painting finds them without a
        // download.
        Dl& dl = g_dl["picture" + text(i)];
        dl.state = DL_READY;
        dl.image = picture(i);
    }
    g_selGuild = SERVER;
    g_selChan = LONG_ONE;
}

struct Client : Canvas {
    Client() : Canvas(W0, H0) {
        g_W = W0;
        g_H = H0;
        applyTheme();
        makeFonts();
        fill();
        g_mainCtx.mouse = {700, 400}; // the pointer is over the messages
        g_mainCtx.mouseInside = true;
    }
    // The store is global and would outlive the canvas, so the messages and pictures are dropped
    // here.
    ~Client() { resetData(); }
};

// Processor time of this thread, so that other programs don't count.
double workMs() {
    timespec t{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &t);
    return double(t.tv_sec) * 1e3 + double(t.tv_nsec) / 1e6;
}

// Times of steps that are repeated many times. Only the best time of each step counts: slower ones were disturbed.
struct Steps {
    // The starting value is larger than any real time, so the first measurement replaces it. A
    // step that never ran would keep it and spoil mean() and longest(); the benchmarks therefore
    // need at least as many iterations as steps.
    explicit Steps(size_t count) : best(count, 1e9) {}
    // A step that took 3.1, 2.0 and 2.4 ms counts as 2.0.
    void took(size_t step, double ms) { best[step] = std::min(best[step], ms); }
    double longest() const { return *std::max_element(best.begin(), best.end()); }
    double mean() const { return std::accumulate(best.begin(), best.end(), 0.0) / double(best.size()); }
    std::vector<double> best;
};

// Drops cached layouts and scaled pictures, so that the next frame has to make them again.
void forget(long long cid) {
    for (Msg& m : g_chan[cid].msgs) m.layout.reset();
    // A new change number makes scaled copies of the old state outdated, while the picture itself
    // stays loaded.
    for (auto& [fid, dl] : g_dl)
        if (dl.image) dl.image->changes++;
}

// Scrolls up by this number of pixels in each frame: 60 is a fast turn of the wheel, 800 fills the view with new rows.
void scrolling(benchmark::State& state) {
    constexpr size_t FRAMES = 400;
    Client client;
    load(LONG_ONE, MANY);
    Steps frames(FRAMES);
    size_t n = 0;
    for (auto _ : state) {
        // Each pass of 400 frames starts again at position 0 with nothing cached, so frame 17 does
        // the same work in all ten passes and its best time means something. The first view is
        // painted while the clock is paused; with 0 pixels, the measured frames therefore only
        // repeat a view that has been laid out.
        if (n % FRAMES == 0) {
            state.PauseTiming();
            forget(LONG_ONE);
            g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = 0;
            paintAll(client.dc);
            state.ResumeTiming();
        }
        double began = workMs();
        // Moves the target and gives the position the same value, so that the frame shows the new
        // place at once, without an animation.
        g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] += float(state.range(0));
        paintAll(client.dc);
        frames.took(n++ % FRAMES, workMs() - began);
    }
    state.counters["mean ms"] = frames.mean();
    state.counters["longest ms"] = frames.longest();
}
BENCHMARK(scrolling)->ArgName("pixels")->Arg(0)->Arg(60)->Arg(800)->Iterations(4000)->Unit(benchmark::kMicrosecond);

// From a click on a channel to its first finished frame.
void opening(benchmark::State& state) {
    Client client;
    for (int i = 0; i < CHANNELS; i++) load(LONG_ONE + i, 200);
    // Does the work of the very first frame here, so that it isn't charged to a channel.
    paintAll(client.dc);
    Steps channels(CHANNELS);
    size_t n = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // Counting up first makes channel 1 the first to open, because fill() has already selected
        // channel 0. The selected channel is thus never opened again, and 200 iterations open each
        // of the 20 ten times.
        size_t i = ++n % CHANNELS;
        forget(LONG_ONE + (long long)i);
        state.ResumeTiming();
        double began = workMs();
        selectChannel(LONG_ONE + (long long)i);
        paintAll(client.dc);
        channels.took(i, workMs() - began);
    }
    state.counters["mean ms"] = channels.mean();
    state.counters["longest ms"] = channels.longest();
}
BENCHMARK(opening)->Iterations(200)->Unit(benchmark::kMillisecond);

double usedMB() {
    auto info = mallinfo2();
    // Blocks inside the heap plus large ones that malloc maps separately; counting only the first
    // would miss big buffers.
    return double(info.uordblks + info.hblkhd) / (1 << 20);
}

void memory(benchmark::State& state) {
    Client client;
    // Painted before the first reading, so that what any frame needs isn't counted as memory for
    // messages.
    paintAll(client.dc);
    for (auto _ : state) {
        double before = usedMB();
        load(LONG_ONE, MANY);
        state.counters["MB loaded"] = usedMB() - before;
        // `!at` makes the first round run even if the height isn't known yet. The height is read
        // again in each round, and the next position starts from the target as painting left it.
        // The loop ends when less than two window heights, 1,680 pixels, remain.
        for (float at = 0; at < g_chan[LONG_ONE].height - 2 * H0 || !at; at = g_scrollTo[SCROLL_MESSAGES] + 800) {
            g_scroll[SCROLL_MESSAGES] = g_scrollTo[SCROLL_MESSAGES] = at;
            paintAll(client.dc);
        }
        // Also counted from before the loading, so this includes "MB loaded".
        state.counters["MB read to the top"] = usedMB() - before;
    }
}
// A second iteration would begin with the messages already loaded, and its differences would say
// nothing.
BENCHMARK(memory)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

BENCHMARK_MAIN();
