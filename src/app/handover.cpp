// Handles what other threads hand over to the main window (packets, connection changes, notices), and the tray icon.
#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "app/unfinished.h"
#include "base/diskwork.h"
#include "auth/screens.h"
#include "messages/composer/recorder.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "net/session.h"
#include "platform/keyboard.h"
#include "people/gamemode.h"
#include "store/account.h"
#include "store/prefs.h"
#include "store/screen.h"
#include "ui/decoder.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"
#include "voice/worker.h"

// Handles packets for a few milliseconds at a time, so that keys and frames never wait for a whole burst.
void onPackets(bool nextSlice) {
    const double SLICE_MS = 6;
    static std::deque<Pkt> waiting;
    static bool nextSlicePosted = false; // only one message at a time: keys wait behind it
    if (nextSlice) nextSlicePosted = false;
    if (waiting.empty()) waiting = g_net.takeIncoming(); // not earlier: a full queue there slows the service down
    if (waiting.empty()) return;
    for (double end = preciseMs() + SLICE_MS; !waiting.empty() && preciseMs() < end;) {
        Pkt p = std::move(waiting.front());
        waiting.pop_front();
        onPacket(p);
    }
    backdropChanged();
    if (waiting.empty()) waiting = g_net.takeIncoming();
    if (waiting.empty() || !g_hwnd || std::exchange(nextSlicePosted, true)) return;
    UpdateWindow(g_hwnd); // otherwise no frame would be painted before the next slice
    PostMessageW(g_hwnd, WM_QV_PACKETS, TRUE, 0);
}

// ---- the connection ----

static void greet() {
    g_net.send(Pkt("hello"));
    if (sendResume()) {
        if (g_scr != Scr::Main && g_scr != Scr::Maintenance) goScreen(Scr::Loading);
    } else if (g_scr == Scr::Main) { // the service has given no token to resume the session with
        signedOut(L"The connection was lost. Please sign in again.");
    } else if (g_scr == Scr::Loading) {
        goScreen(Scr::SignIn); // any other form stays, because the user may be filling it in
    }
}

void onConnection() {
    static int greetedConnection = 0; // the number of the connection that has got its "hello"
    const int connection = g_net.state == NET_UP ? g_net.connects.load() : 0; // 0: there is none
    if (!connection || connection != greetedConnection) { // also after a loss so short that nobody saw another state
        if (g_net.state != NET_CONNECTING) pauseCall();   // not again for each attempt to connect
        stopWaiting();
    }
    if (connection && std::exchange(greetedConnection, connection) != connection) greet();
    backdropChanged(); // the connection banner is visible behind a dialog
    repaint();
}

// ---- notices of worker threads ----

static void shareEnded(unsigned outcome) {
    bool reported = sendCrashReport();
    if (!g_streaming) return;
    stopStream();
    if (outcome == WORKER_REARRANGED) {
        toast(L"Screen share stopped", L"Your monitors have changed. Share again to choose a screen.", AMBER,
              Ic::Monitor, 8000);
    } else if (outcome == WORKER_NOT_STARTED) {
        toast(L"Screen share couldn't start", L"Quorvel couldn't start its screen share process.", RED, Ic::Monitor,
              6000);
    } else {
        toast(L"Screen share stopped",
              std::wstring(L"Screen share keeps failing on this PC.") +
                  (reported ? L" A crash report was sent so it can be fixed." : L""),
              RED, Ic::Monitor, 8000);
    }
}

// Returns a condition that holds until the next notice about the same device.
static std::function<bool()> untilNextNotice(unsigned notice) {
    static std::map<unsigned, int> last;
    const int number = ++last[notice];
    return [=] { return last[notice] == number; };
}

static void tellMicrophoneTrouble(DeviceTrouble trouble) {
    const auto holds = untilNextNotice(NOTICE_NO_MICROPHONE);
    if (trouble == DEVICE_BACK) return; // the notice that it is missing disappears
    if (trouble == DEVICE_REPLACED) {
        toast(L"Microphone disconnected", L"Your default microphone has taken over.", AMBER, Ic::Mic, 6000, holds);
    } else if (trouble == DEVICE_ENDED_RECORDING) {
        toast(L"Microphone disconnected", L"You can still send what you recorded.", AMBER, Ic::MicOff, 6000);
    } else if (trouble == DEVICE_MUTED) {
        if (g_audio.forVoice && !g_audio.prefs.mute)
            toast(L"Your microphone is muted", L"Nobody can hear you. Check your sound settings.", AMBER, Ic::MicOff,
                  6000, [] { return g_audio.mutedBySystem.load(); });
        repaint();
    } else {
        g_micFailAt = GetTickCount();
        toast(L"No microphone found", L"You can still listen. Check your sound settings.", AMBER, Ic::MicOff, 6000,
              holds);
    }
}

// Says nothing if only the sound of a notice can't be played.
static void tellSpeakerTrouble(DeviceTrouble trouble) {
    const bool listening = g_myVoice || g_mo.kind == Mo::Settings;
    const auto holds = untilNextNotice(NOTICE_NO_SPEAKERS);
    if (trouble == DEVICE_BACK) return; // the notice that it is missing disappears
    if (trouble == DEVICE_REPLACED)
        toast(L"Speakers disconnected", L"Your default speakers have taken over.", AMBER, Ic::Volume1, 6000, holds);
    else if (listening)
        toast(L"No speakers found", L"Check your sound settings, then rejoin.", AMBER, Ic::Volume1, 6000, holds);
    else if (trouble == DEVICE_MISSING_FOR_CLIP)
        toast(L"No speakers found", L"Check your sound settings, then press play again.", AMBER, Ic::Volume1, 6000,
              holds);
}

// Sends a recording that is too long if the user is looking at the window. Otherwise makes a draft of it, because the
// user may have forgotten the microphone. Returns the text of the notice.
static const wchar_t* endLongRecording() {
    if (appActive() && !qv::keyboardIsTaken())
        return finishVoiceMessage(true) ? L"Your voice message was sent." : L"Your voice message was not sent.";
    leaveVoiceMessage();
    return L"";
}

void onNotice(unsigned code, LPARAM detail) {
    switch (code) {
    case NOTICE_NO_MICROPHONE: tellMicrophoneTrouble(DeviceTrouble(detail)); break;
    case NOTICE_NO_SPEAKERS: tellSpeakerTrouble(DeviceTrouble(detail)); break;
    case NOTICE_REPAINT:
        g_framePosted = false;
        repaint();
        break;
    case NOTICE_PICTURES:
        deliverPictures();
        invalidateCards();
        backdropChanged();
        break;
    case NOTICE_UNFINISHED: takeUnfinished(); break;
    case NOTICE_DISK: deliverDiskWork(); break;
    case NOTICE_RECORDER_NO_MICROPHONE:
        finishVoiceMessage(false);
        toast(L"No microphone found", L"Plug in a microphone to record voice messages.", AMBER, Ic::MicOff, 5000);
        repaint();
        break;
    case NOTICE_RECORDER_LIMIT:
        if (!g_vrecActive) break; // it has been sent or discarded meanwhile
        toast(L"5 minute limit reached", endLongRecording(), C.accent, Ic::Mic, 3000);
        break;
    case NOTICE_SHARE_WORKER: shareEnded(unsigned(detail)); break;
    }
}

// ---- the tray icon: for desktops where src/platform can show one, so far none ----

static void trayMenu(HWND wnd) {
    enum { OPEN = 1, GAME = 2, MUTE = 3, LEAVE = 4, QUIT = 9 };
    auto checked = [](bool on) { return on ? MF_CHECKED : MF_STRING; };
    HMENU menu = CreatePopupMenu();
    AppendMenuW(menu, MF_STRING, OPEN, L"Open Quorvel");
    AppendMenuW(menu, checked(g_prefs.game), GAME, L"Game Mode");
    if (g_myVoice) {
        AppendMenuW(menu, checked(g_prefs.mute), MUTE, L"Mute microphone");
        AppendMenuW(menu, MF_STRING, LEAVE, L"Leave voice");
    }
    AppendMenuW(menu, MF_SEPARATOR, 0, nullptr);
    AppendMenuW(menu, MF_STRING, QUIT, L"Quit Quorvel");
    POINT at;
    GetCursorPos(&at);
    int chosen = TrackPopupMenu(menu, TPM_RETURNCMD | TPM_NONOTIFY | TPM_RIGHTBUTTON, at.x, at.y, 0, wnd, nullptr);
    DestroyMenu(menu);
    switch (chosen) {
    case OPEN: restoreWindow(); break;
    case GAME: setGameMode(!g_prefs.game); break;
    case MUTE: toggleMute(); break;
    case LEAVE: leaveVoice(); break;
    case QUIT: quit(wnd); break;
    }
}

void onTray(HWND wnd, UINT mouseMsg) {
    if (mouseMsg == WM_LBUTTONUP || mouseMsg == WM_LBUTTONDBLCLK) restoreWindow();
    if (mouseMsg != WM_RBUTTONUP) return;
    SetForegroundWindow(wnd); // otherwise the menu would stay open when the user clicks elsewhere
    trayMenu(wnd);
}
