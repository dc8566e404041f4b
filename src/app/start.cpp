// The start and the end of the program. A process is one of three things: the worker of a screen share, a second start
// that hands over to the running client and ends, or the client itself.
#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "app/unfinished.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "messages/composer/attached.h"
#include "messages/view/richtext.h"
#include "modals/invitelink.h"
#include "modals/requests.h"
#include "net/session.h"
#include "people/gamemode.h"
#include "people/presence.h"
#include "platform/caret.h"
#include "platform/instance.h"
#include "store/account.h"
#include "store/caches.h"
#include "store/countries.h"
#include "store/prefs.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/decoder.h"
#include "ui/press.h"
#include "ui/ui.h"
#include "ui/witness.h"
#include "ui/writing.h"
#include "voice/audio.h"
#include "voice/recorder.h"
#include "voice/share.h"
#include "voice/worker.h"

// ---- what earlier runs left behind ----

// Files that a self-update leaves. This version makes none: it only opens the download page.
static void removeOldExecutables() {
    const std::wstring program = qv::wide(qv::program()), old = program + L".old";
    DeleteFileW((program + L".new").c_str());
    // If it can't be deleted yet, a thread tries again for a minute.
    if (!DeleteFileW(old.c_str()) && GetLastError() != ERROR_FILE_NOT_FOUND) std::thread(updateCleanup, old).detach();
}

// ---- one client for each user ----

constexpr DWORD HANG_MS = 20000; // after this time without an answer the running client counts as hanging

// Asks whether to close the client that runs on another screen. True if it has ended: then this process has the lock.
static bool closeThere(HWND running, HANDLE lock, const std::wstring& screen) {
    const std::wstring there = L"Quorvel is open on your other screen, " + screen + L".";
    const auto say = [&](const wchar_t* more, UINT buttons) {
        fprintf(stderr, "%s\n", U(there).c_str());
        return MessageBoxW(nullptr, (there + more).c_str(), L"Quorvel", buttons);
    };
    if (say(L"\n\nClose it there and continue here?", MB_YESNO) != IDYES) return false;
    SendMessageTimeoutW(running, WM_CLOSE, QV_CLOSE_QUITS, 0, SMTO_ABORTIFHUNG, 3000, nullptr);
    if (WaitForSingleObject(lock, HANG_MS) != WAIT_TIMEOUT) return true;
    say(L"\n\nIt didn't close. It may be asking there about something that isn't saved or sent.", MB_OK);
    return false;
}

// Hands the invite to the running client and makes it show its window. Returns true if this process shall end, also
// because that client hangs. False: that client has ended instead, and this process has the lock.
static bool handOver(HANDLE lock, bool byLink) {
    constexpr DWORD ASK_AGAIN_MS = 250;
    for (DWORD began = GetTickCount(); GetTickCount() - began <= HANG_MS;) {
        // While the running client starts or ends, its window can't be found.
        if (HWND running = FindWindowW(QV_MAIN_CLASS, nullptr)) {
            if (const std::wstring screen = qv_otherScreen(); !screen.empty())
                return !closeThere(running, lock, screen);
            DWORD_PTR answer = 0;
            if (byLink) {
                COPYDATASTRUCT data{INVITE_TAG, (DWORD)g_pendingInvite.size(), g_pendingInvite.data()};
                SendMessageTimeoutW(running, WM_COPYDATA, 0, (LPARAM)&data, SMTO_ABORTIFHUNG, 3000, &answer);
            }
            SendMessageTimeoutW(running, g_wmShowMe, 0, 0, SMTO_ABORTIFHUNG, 3000, &answer);
            if (answer == WINDOW_SHOWN) return true; // otherwise it has just ended, without handling the invite
        }
        if (WaitForSingleObject(lock, ASK_AGAIN_MS) == WAIT_OBJECT_0) return false;
    }
    return true;
}

// ---- fonts and icons ----

// Replaces the usual fonts by these, if they are installed.
static void chooseFaces() {
    if (qv::hasFont(L"Figtree")) g_bodyFace = L"Figtree";
    for (const wchar_t* face : {L"Bricolage Grotesque", L"Segoe UI Variable Display"}) {
        if (!qv::hasFont(face)) continue;
        g_headFace = face;
        break;
    }
}

static HICON drawIcon() {
    constexpr float SIDE = 64, RING = 0.48f * SIDE, EDGE = (SIDE - RING) / 2;
    Gdiplus::Bitmap picture((int)SIDE, (int)SIDE, Gdiplus::PixelFormat32bppARGB);
    Gdiplus::Graphics graphics(&picture);
    graphics.SetSmoothingMode(Gdiplus::SmoothingModeAntiAlias);
    graphics.Clear(argb(0, 0));
    Gdiplus::GraphicsPath tile;
    roundPath(tile, 0, 0, SIDE, SIDE, 0.28f * SIDE);
    Gdiplus::SolidBrush accent(argb(255, ACCENTS[g_prefs.accent].dark));
    graphics.FillPath(&accent, &tile);
    Gdiplus::Pen white(argb(255, WHITE), 0.13f * SIDE);
    graphics.DrawEllipse(&white, EDGE, EDGE, RING, RING);
    HICON icon = nullptr;
    picture.GetHICON(&icon);
    return icon;
}

// ---- the window ----

static void registerClasses() {
    WNDCLASSEXW popup;
    popup.lpfnWndProc = OverlayProc;
    popup.lpszClassName = L"QuorvelOverlay";
    RegisterClassExW(&popup);
    qv_drawnBox = overlayBox;
    qv_ignoresKey = isTypingIgnored;

    WNDCLASSEXW main;
    main.style = CS_DBLCLKS;
    main.lpfnWndProc = WndProc;
    main.hIcon = g_icon;
    main.lpszClassName = QV_MAIN_CLASS;
    RegisterClassExW(&main);
}

static bool openWindow() {
    float scale = dpiOf(nullptr) / 96.0f;
    HWND wnd =
        CreateWindowExW(0, QV_MAIN_CLASS, L"Quorvel", WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN, CW_USEDEFAULT,
                        CW_USEDEFAULT, (int)(1320 * scale), (int)(940 * scale), nullptr, nullptr, nullptr, nullptr);
    if (!wnd) return false;
    ShowWindow(wnd, SW_SHOW);
    if (g_dpi < scale) ShowWindow(wnd, SW_SHOWMAXIMIZED); // else large text would be painted smaller
    UpdateWindow(wnd);
    return true;
}

// ---- the end ----

// Ends all threads: a global object that is destroyed while a thread uses it would hang or abort the exit. Threads that
// hand work to others end before those. Some may hang in a sound server or a disk: these end with the process.
static void shutDown() {
    g_audio.stopCapture(); // first: nobody may hear me while a hanging thread is waited for
    g_caster.stop();
    g_vrec.stop();
    if (g_me.id) standIn(""); // others would see "idle" or the Game Mode status until the next start
    finishPrefs();
    finishSignIn();
    stopFramePump();
    g_udpv.stop();
    g_audio.stopPlayback();
    g_net.stop();
    stopPictures();
    stopScreenDecoder();

    dropStreams();
    dropDownloads(); // with their unfinished files
    g_dl.clear();
    g_pending.clear();
    rtFontsReset();

    const bool written = finishDiskWork(), silent = soundThreadsEnd();
    if (!written || !silent) ExitProcess(0);
}

static int runClient(const std::vector<std::string>& args, bool byLink) {
    initTls();
    loadPrefs();
    at_quick_exit(+[] { // runs if the connection to the display is lost
        finishUnfinished();
        finishPrefs();
        finishSignIn();
        finishDiskWork();
    });
    applyTheme();
    chooseFaces();
    readMotionSetting();
    startWitness();
    g_regCountry = localCountry();
    for (size_t i = 1; i + 1 < args.size(); i++)
        if (args[i] == "--server") applyServerArg(args[i + 1], g_net.host, g_net.port);
    gameMaskChanged();

    g_icon = g_iconSm = drawIcon();
    registerClasses();
    if (!openWindow()) {
        fputs("Quorvel can't open its window: it needs X11 or Xwayland, and found neither.\n", stderr);
        return 1;
    }
    if (byLink) openedByLink();
    g_scrTick = ptick();
    g_net.filter = packetFilter;
    g_net.repeats = isRepeated;
    g_net.sent = noteRequest;
    g_net.start();
    onDisk([] {
        qv::clearOldTempDirs();
        return true;
    });
    for (HFONT font : F) lineHeight(font); // loads the fonts while the client connects, so that no frame waits for one
    for (MSG msg; GetMessageW(&msg, nullptr, 0, 0);) {
        TranslateMessage(&msg);
        if (isUnmeantKey(msg)) continue;
        noteMessage(msg);
        DispatchMessageW(&msg);
    }
    shutDown();
    return 0;
}

int runProgram(const std::vector<std::string>& args) {
    runWorkerMode(args); // the worker of a screen share never returns from here

    removeOldExecutables();
    g_wmShowMe = RegisterWindowMessageW(L"Quorvel.ShowYourWindow");
    bool byLink = false;
    for (size_t i = 1; i < args.size(); i++) {
        byLink |= args[i].find("://") != std::string::npos;
        if (std::string code = inviteCode(args[i]); !code.empty()) g_pendingInvite = code;
    }

    HANDLE lock = CreateMutexW(nullptr, TRUE, L"Quorvel.SingleInstance");
    bool ends = GetLastError() == ERROR_ALREADY_EXISTS && handOver(lock, byLink);
    int status = ends ? 0 : runClient(args, byLink);
    if (lock) CloseHandle(lock); // another start may be waiting for the end of this one
    return status;
}
