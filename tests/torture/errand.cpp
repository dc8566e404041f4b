/*
 * Plays a user's task against the service again and again, and loses the connection one frame
 * later each time. `run` counts up the frame for each kind of loss, and `attempt` plays one loss
 * from a new account to the final checks. Between the steps `settle` pumps packets, disk work and
 * painting by way of `exchange`, which relies on `flush` to know that the service has caught up.
 * `greeted` is the number of the connection that the window was last told about, so a differing
 * `g_net.connects` means a new one.
 */
#include "torture/errand.h"

#include "app/roof.h"
#include "app/shell.h"
#include "auth/screens.h"
#include "base/diskwork.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/upload.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "modals/ad.h"
#include "modals/asked.h"
#include "modals/unanswered.h"
#include "plugins/canvas/state.h"
#include "plugins/server/state.h"
#include "store/account.h"
#include "store/prefs.h"
#include "store/screen.h"

static std::atomic<long long> g_probeBack; // number of the last probe that the service has returned

void Torture::SetUp() {
    MainWindow::SetUp();
    g_prefs.keep = g_prefs.sounds = g_prefs.notify = false;
    g_net.state = NET_DOWN;
    g_net.host = "127.0.0.1";
    g_net.port = service.port();
    g_net.storeFp(service.fingerprint());
    writeFile(appDir() + L"/route.txt", std::to_string(service.port()));
    // The reply to a probe must not get into the incoming packets: `exchange` would count it as
    // news, and `settle` would never end.
    g_net.filter = [](Pkt& p) {
        if (p.type != "probe") return packetFilter(p);
        g_probeBack = toI(p.g("n"));
        return true;
    };
    greeted = g_net.connects;
    g_net.repeats = isRepeated;
    g_net.sent = noteRequest;
    g_net.start();
    settle();
}

void Torture::TearDown() {
    g_net.stop();
    g_net.sent = {};
    g_net.repeats = {};
    forgetRequests();
    signedOut(L"");
    plReset();
    stopFramePump();
    int connects = g_net.connects; // the window remembers which connection it has handled
    std::destroy_at(&g_net);       // a session can start only once
    std::construct_at(&g_net)->connects = connects;
    MainWindow::TearDown();
}

// ---- the main loop ----

static auto patience() {
    return [began = GetTickCount()] {
        Sleep(1);
        return GetTickCount() - began < 60000;
    };
}

// The probe's number must come back. The count runs on through all tests, so an old reply can't be
// mistaken: while 7 is awaited, the reply to 6 leaves the numbers unequal. A lost or replaced
// connection ends the wait, too.
bool Torture::flush() {
    static long long probes = 0;
    const auto patient = patience();
    g_net.sendBulk(Pkt("probe").s("n", ++probes));
    while (g_net.state == NET_UP && g_net.connects == greeted && g_probeBack != probes)
        if (!patient()) throw std::runtime_error("the service is silent");
    return g_probeBack == probes;
}

// Waits until all that was sent is answered, or there is a new connection. Returns true if there was news.
bool Torture::exchange() {
    const bool answered = flush();
    bool news = false;
    for (Pkt& p : g_net.takeIncoming()) {
        onPacket(p);
        news = true;
    }
    if (answered) return news;

    if (g_net.state != NET_UP) { // usual: otherwise the session would wait for a second before it connects again
        onConnection();
        frame();
    }
    const auto patient = patience();
    while (g_net.state != NET_UP || g_net.connects == greeted) {
        if (g_net.state == NET_DOWN) g_net.retryNow();
        if (!patient()) throw std::runtime_error("the client doesn't come back");
    }
    greeted = g_net.connects;
    onConnection();
    // A new connection is news in itself, because `onConnection` may have sent requests whose
    // answers `settle` must still collect.
    return true;
}

static bool readsAFile() { return g_up.active && (g_up.reading || isComing(g_up.text.files[g_up.index])); }

// A frame may send requests, so the loop ends only when the exchange after it brings nothing. An
// upload that still reads its file sends no packets meanwhile, hence the second condition.
void Torture::settle() {
    for (bool news = exchange(); news || readsAFile(); news = exchange()) {
        deliverDiskWork();
        while (exchange()) {}
        frame(); // painters request what they lack
    }
}

// ---- the user ----

void Torture::write(int slot, const std::string& text) {
    fill(slot, text);
    typed[slot] = text;
}

void Torture::submit(const std::string& button) {
    click(button);
    settle();
    typed.clear();
}

bool Torture::inDoubt() { return shows(U(ANSWER_LOST)); }

void Torture::newAccount() {
    g_net.send(Pkt("logout"));
    signedOut(L"");
    plReset();
    g_toasts.clear();
    typed.clear();
    name = "mira" + std::to_string(++accounts);
    friendsName = "tovi" + std::to_string(accounts);
    me = service.addUser(name);
    mate = service.addUser(friendsName);
    gid = service.addServer("Harbour", me);
    cid = service.channel("general", gid);
    service.join(gid, mate);
    g_token = service.token(me);
    sendResume();
    settle();
}

// Returns for example "a form; the GIFs; ", or an empty text if nothing waits. `attempt` asks
// after `settle`, when no more answers are coming, so whatever still waits would wait forever.
std::string Torture::waiting() {
    const bool pluginsTab = g_mo.kind == Mo::ServerSettings && g_plv.gid;
    const std::pair<const char*, bool> flags[] = {
        {"the start screen", g_scr == Scr::Loading},
        {"a form", g_busy},
        {"the dialog", g_mo.loading || outcomeUnknown()},
        {"a dialog on hold", std::ranges::any_of(g_moStack, &ModalState::loading)},
        {"the ad", g_ad.claiming},
        {"the history", g_scr == Scr::Main && g_selChan && !chanStateOf(g_selChan).loaded},
        {"the pins", g_pinsCid && !g_pinsLoaded},
        {"the search", g_searchCid && !g_searchLoaded},
        {"the GIFs", g_gifLoading},
        {"an upload", g_up.active || !g_small.empty()},
        {"the Plugins tab", pluginsTab && (!g_plv.loaded || g_plv.libLoading || g_plv.storageBusy)},
        {"the maker", g_ped.saving || g_ped.testing || (g_mo.kind == Mo::PluginMaker && !g_plMineLoaded)},
    };
    std::string all;
    for (auto [what, waits] : flags)
        if (waits) all += std::string(what) + "; ";
    return all;
}

// ---- losing the connection ----

bool Torture::attempt(const Errand& errand, Cut cut, int at) {
    // Indexed by `Cut`, so the order must be that of the enum.
    const char* const CUTS[] = {"after the service's frame ", "without an answer to frame ", "in place of frame "};
    SCOPED_TRACE(std::string("cut ") + CUTS[cut] + std::to_string(at));
    newAccount();
    errand.prepare();
    settle();
    frame();
    EXPECT_FALSE(errand.done()) << "before it was begun";

    // Requests that `prepare` sent, such as a first save, must not count against the presses
    // below.
    service.forget();
    if (cut == AFTER_ANSWER) service.dropAfter(at);
    else service.dropAtRequest(at, cut == CARRIED_OUT);
    errand.act();
    settle();
    // If the drop was still pending, the errand was over before frame `at`, and `run` can stop
    // counting.
    const bool wasCut = !service.callOffDrop();
    settle(); // the lost frame may have been a keep-alive
    EXPECT_EQ(waiting(), "");

    size_t pressed = 1;
    if (wasCut && !errand.request.empty() && !errand.done()) {
        for (const auto& [slot, text] : typed) EXPECT_EQ(fstr(slot), text) << "box " << slot;
        errand.act();
        pressed++;
        settle();
        EXPECT_EQ(waiting(), "");
    }
    EXPECT_TRUE(errand.done()) << "pressed " << pressed << " times; " << U(g_mo.msg + g_formErr);
    // After one press the service may hear the request once, after two presses twice. A client
    // that repeats a request by itself after a lost answer makes it 2 against 1 and fails.
    if (!errand.request.empty()) { EXPECT_LE(service.heard(errand.request).size(), pressed); }
    if (HasFailure()) picture(std::string("torture-") + testing::UnitTest::GetInstance()->current_test_info()->name());
    return wasCut && !HasFailure();
}

void Torture::run(const Errand& errand) {
    for (Cut cut : {CARRIED_OUT, NEVER_ARRIVES, AFTER_ANSWER}) {
        // If an errand takes three frames, attempts 1 to 3 are cut and the fourth runs through
        // undisturbed, which ends the loop with `at` at 4. If `at` stays 1, no loss was tested at
        // all.
        int at = 1;
        while (attempt(errand, cut, at)) at++;
        if (HasFailure()) return;
        EXPECT_GT(at, 1) << "nothing was cut";
    }
}
