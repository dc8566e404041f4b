// The timers of the main window: for what happens later, repeatedly, or after a pause in typing.
#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "base/text.h"
#include "messages/call/ring.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/upload.h"
#include "messages/navigation.h"
#include "messages/notices.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "net/session.h"
#include "net/trust.h"
#include "people/presence.h"
#include "plugins/plugins.h"
#include "settings/signout.h"
#include "store/account.h"
#include "store/clock.h"
#include "store/messages.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/audio.h"
#include "voice/calls.h"

static void stopTimer(unsigned id) { KillTimer(g_hwnd, id); }

// Shows "idle" after a while. Not without a connection: the next sign-in restores the status that the service knows.
static void automaticIdle() {
    if (g_scr != Scr::Main || g_net.state != NET_UP) return;
    LASTINPUTINFO last{sizeof last, 0};
    GetLastInputInfo(&last);
    userAway(GetTickCount() - last.dwTime);
}

static void expireTyping() {
    bool anyone = false;
    for (auto& [cid, people] : g_typing) {
        std::erase_if(people, [](const auto& person) { return (int32_t)(person.second - GetTickCount()) < 0; });
        anyone |= !people.empty();
    }
    if (!anyone) stopTimer(TIMER_TYPING);
    repaint();
}

static void askForUserName() {
    std::string name = nameIn(FIELD_REG_NAME);
    if (name.size() >= 2) g_net.send(Pkt{"username_check", {}}.s("username", name));
}

// ---- once a second ----

static void plusChanged(bool active) {
    applyTheme(); // custom colours belong to Quor+
    themeChanged();
    if (active || !g_me.plusUntil) return; // 0: it was another account's
    toast(L"Quor+ has ended", L"Your colours are back to normal. Watch 2 ads in Settings > Quor+ to get it again.",
          VIOLET, Ic::Gem, 9000);
}

static void watchPlus() {
    static bool wasActive = false;
    static long long warnedOf = 0; // the end that a notice has announced
    long long left = g_me.plusUntil - serviceNow();
    bool active = left > 0;
    if (g_scr == Scr::Main && active != wasActive) {
        wasActive = active;
        plusChanged(active);
    }
    if (!active || left > 3600 || warnedOf == g_me.plusUntil) return;
    warnedOf = g_me.plusUntil;
    toast(L"Quor+ ends in " + std::to_wstring((left + 59) / 60) + L" minutes",
          L"Watch 2 ads in Settings > Quor+ to add another 24 hours.", AMBER, Ic::Gem, 12000);
    if (g_prefs.notify && GetForegroundWindow() != g_hwnd) FlashWindow(g_hwnd, TRUE);
}

// True if a remaining time is visible or will be announced: then a frame is needed every second.
static bool countsDown() {
    if (g_mt.phase == MAINT_PLANNED) return true;
    bool running = std::max<long long>(g_me.plusUntil, g_me.adNext) + 1 >= serviceNow(); // and one frame after the end
    bool plusPage = running && g_mo.kind == Mo::Settings && g_settingsTab == PAGE_PLUS;
    return plusPage || guildOf(g_selGuild).locked || memberOf(g_selGuild, g_me.id).mu > 0;
}

// Asks again for the first page of the open channel if it has not arrived. requestHistory limits how often.
static void askForMissingHistory() {
    const ChanState& chan = chanStateOf(g_selChan);
    if (g_net.state == NET_UP && chan.loading && !chan.loaded && chan.shownAt == g_paintAt)
        requestHistory(g_selChan, 0);
}

static void everySecond() {
    static bool started = false;
    if (!std::exchange(started, true)) trimMemory(); // frees what only the start needed
    watchPlus();
    static std::string nameInTitle;
    if (std::exchange(nameInTitle, g_me.display) != g_me.display) // a new name, or none after a sign-out
        SetWindowTextW(g_hwnd, W("Quorvel" + (nameInTitle.empty() ? nameInTitle : " - " + nameInTitle)).c_str());
    if (calendarTurned()) {
        invalidateCards();
        backdropChanged();
        repaint();
    }
    if (countsDown() || (g_mo.kind != Mo::None && g_backdrop.isOld())) repaint();
    stopWaitingInVain();
    askForMissingHistory();
    if (g_away) automaticIdle(); // so the user counts as present from the first key or movement
    settle();                    // texts wait no longer, the screen may have been unlocked
    saveWaitingPrefs();
    saveUnfinished();
    if (takePrefsFailure()) toastErr(L"Your settings couldn't be saved. Is the disk full?");
    if (takeSignInFailure()) toastErr(L"Your sign-in couldn't be stored. Is the disk full?");
    if (takePinFailure()) toastErr(L"The server's fingerprint couldn't be saved. Is the disk full?");
    reviewFlash();
    reviewMissed();
    memoryHousekeeping(GetTickCount());
}

// ---- popups ----

static void blinkCarets() {
    for (Overlay* o : g_overlays)
        if ((o->kind & OV_PICKER || o->takesText) && o->onChar) InvalidateRect(o->hwnd, nullptr, FALSE);
}

// True if others speak in my call than before, or if its duration in seconds has changed.
static bool callDisplayChanged() {
    std::pair now(roomMembers(g_myVoice), (GetTickCount() - g_voiceJoinedAt) / 1000);
    std::erase_if(now.first, [](long long uid) { return !g_audio.speaking(uid); });
    static decltype(now) shown;
    return std::exchange(shown, now) != now;
}

void onTimer(unsigned id) {
    switch (id) {
    case TIMER_IDLE: automaticIdle(); break;
    case TIMER_TYPING: expireTyping(); break;
    case TIMER_VOICE: // for the rings around speakers, and the picture of a caller
        if (!g_myVoice && !g_ringCid) stopTimer(id);
        else if (g_ringCid || callDisplayChanged()) repaint();
        break;
    case TIMER_UPLOAD: uploadPump(); break;
    case TIMER_TOOLTIP: showTooltip(); break;
    case TIMER_RING: repeatRingSound(); break;
    case TIMER_USERNAME:
        stopTimer(id);
        askForUserName();
        break;
    case TIMER_DESK: layoutDeskToasts(); break;
    case TIMER_GIF:
        stopTimer(id);
        g_gifPendingAt = 0;
        gifQueryTick();
        break;
    case TIMER_SECOND: everySecond(); break;
    case TIMER_CARET: blinkCarets(); break;
    case TIMER_PLUGIN_CHECK:
        stopTimer(id);
        plSendCheck();
        break;
    case TIMER_PLUGIN_CODE:
        stopTimer(id);
        plCodeChanged();
        break;
    case TIMER_SIGN_OUT:
        stopTimer(id);
        signedOutEverywhere();
        break;
    case TIMER_TOASTS: layoutToasts(); break;
    default: // a timer of frameIn()
        stopTimer(id);
        repaint();
        break;
    }
}
