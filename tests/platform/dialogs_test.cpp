// Features of the desktop: choosing files, opening links, the clipboard, installed files.
// Small scripts replace the desktop's programs; each writes down its arguments.
#include "driver/driver.h"
#include "portal.h"
#include "support.h"
#include "windows.h"

#include "platform/clipboard.h"
#include "platform/internal.h"
#include "platform/shell.h"

using std::string;
using std::wstring;

namespace {
// PATH holds nothing but the temporary folder, so a program is found only if the test has written
// it there. The folder must stay declared before path, because members are initialised in this
// order and path takes the folder's name.
struct Desktop : testing::Test {
    Folder folder;
    Variable path{"PATH", folder.path.c_str()};

    // The redirection belongs to printf alone, so the script's own output still goes to the caller
    // as the dialog's answer. Each run overwrites "said". Scripts must name outside programs in
    // full, such as /bin/sleep, because their PATH is the test's folder too.
    void program(const string& name, const string& script) {
        folder.write(name, "#!/bin/sh\nprintf '%s\\n' \"$@\" >" + folder / "said\n" + script + "\n", 0755);
    }
    // Returns the arguments of the last program, one per line; waits for a program that runs in the background.
    string said() {
        // Gives up after 500 waits of 10 ms, about five seconds, and then returns an empty string.
        for (int i = 0; i < 500 && folder.read("said").empty(); i++) Sleep(10);
        string text = folder.read("said");
        // Without this, the next call would return the old arguments at once instead of waiting
        // for the next program.
        std::filesystem::remove(folder / "said");
        return text;
    }
};

// The request points into the fixture's own buffer, so an answer can be read there after the call.
// A test may lower nMaxFile to make the buffer seem smaller, but must not raise it above 100.
struct Chooser : Desktop {
    wchar_t buffer[100] = {};
    OPENFILENAMEW ofn;

    Chooser() {
        ofn.lpstrFile = buffer;
        ofn.nMaxFile = 100;
    }
    // Takes a fixed number of characters, because an answer with several files contains zeros at
    // which an ordinary string comparison would stop.
    wstring chosen(size_t count) const { return wstring(buffer, count); }
};
} // namespace

TEST_F(Chooser, ReturnsTheChosenFile) {
    program("zenity", "printf '/Users/tovi/a.png\\n'");
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    // The path has 17 characters; the other two are the zero that ends it and the zero that ends
    // the list.
    EXPECT_EQ(chosen(19), wstring(L"/Users/tovi/a.png\0", 19));
    // The name starts after "/Users/tovi/", which has 12 characters.
    EXPECT_EQ(ofn.nFileOffset, 12);
    EXPECT_EQ(said(), "--file-selection\n--title=Open\n");
}

TEST_F(Chooser, ReturnsSeveralFilesWithTheirCommonFolder) {
    program("zenity", "printf '/Users/tovi/a.png\\n/Users/tovi/b.txt\\n'");
    ofn.Flags = OFN_ALLOWMULTISELECT;
    // The answer needs 12 characters for the folder, 6 for each of the two names, each with its
    // zero, and one more zero for the end of the list: 25. With 24 the call must fail and leave an
    // empty string rather than part of a list.
    ofn.nMaxFile = 24;
    EXPECT_FALSE(GetOpenFileNameW(&ofn));
    EXPECT_EQ(buffer[0], 0);
    ofn.nMaxFile = 25;
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    EXPECT_EQ(chosen(25), wstring(L"/Users/tovi\0a.png\0b.txt\0", 25));
    // With several files this is the position of the first name, just after the zero that ends the
    // folder.
    EXPECT_EQ(ofn.nFileOffset, 12);

    // Recent files may be in any folder.
    program("zenity", "printf '/home/u/a/x\\n/home/u/ab/y\\n'");
    // The paths share the letters "/home/u/a", but the common folder must end at a slash, so it is
    // "/home/u" and the names keep their subfolders. That makes 8 + 4 + 5 + 1 = 18 characters.
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    EXPECT_EQ(chosen(18), wstring(L"/home/u\0a/x\0ab/y\0", 18));
    // Here only the root is shared. It keeps its slash, while the names after it have none at the
    // front.
    program("zenity", "printf '/a/x\\n/b\\n'");
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    EXPECT_EQ(chosen(9), wstring(L"/\0a/x\0b\0", 9));
}

TEST_F(Chooser, AProposedNameCannotChangeTheCommand) {
    // A line break may be part of a file's name. A save dialog has one answer, so it must not be
    // split there, even with the flag for several files set below.
    program("zenity", "printf '/tmp/new\\nline.txt\\n'");
    wcscpy(buffer, L"D:\\tmp\\--x\"$(id).txt");
    ofn.lpstrTitle = L"A \"title\\";
    ofn.Flags = OFN_ALLOWMULTISELECT;
    EXPECT_TRUE(GetSaveFileNameW(&ofn));
    EXPECT_STREQ(buffer, L"/tmp/new\nline.txt");
    const string asked = said();
    // Quotes and the backslash at the title's end arrive unchanged, each argument on its own line,
    // so no shell has interpreted them. The name is joined to "--filename=" and can't be taken for
    // an option despite its dashes.
    EXPECT_TRUE(asked.starts_with("--file-selection\n--title=A \"title\\\n--save\n--confirm-overwrite\n--filename="));
    EXPECT_TRUE(asked.ends_with("--x\"$(id).txt\n")) << asked;

    // With zenity gone, the same request has to go to kdialog, which has other options.
    std::filesystem::remove(folder / "zenity");
    program("kdialog", "echo /tmp/a");
    // Names with a dot at the beginning are hidden, and some characters have a meaning for shells and desktops.
    wcscpy(buffer, L"../\n...--x");
    // Without a title, the dialog gets the default one, "Save". Of the name proposed above only
    // "--x" is left: the folder part, the line break and the dots are dropped.
    ofn.lpstrTitle = nullptr;
    EXPECT_TRUE(GetSaveFileNameW(&ofn));
    EXPECT_EQ(said(), "--title=Save\n--getsavefilename\n/tmp/--x\n"); // in the folder of the last saved file
}

TEST_F(Chooser, ShowsTheUsersOwnFiles) {
    // The two folders differ, so the test can tell which is used. The dialog must start in HOME,
    // and the program must see the same HOME, which it proves by printing it in its answer.
    Variable own("QUORVEL_HOME", "/srv/demo"), home("HOME", "/home/tovi");
    program("kdialog", "echo \"$HOME/a\"");
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    EXPECT_EQ(said(), "--title=Open\n--getopenfilename\n/home/tovi/\n");
    EXPECT_STREQ(buffer, L"/home/tovi/a");
}

TEST_F(Chooser, BlocksInputToItsOwnerWindow) {
    Window main;
    ofn.hwndOwner = main.w;
    const auto button = [&](Uint32 type) {
        SDL_Event e = {};
        e.button = {.type = type, .windowID = main.w->sdlId, .button = SDL_BUTTON_LEFT};
        SDL_PushEvent(&e);
    };
    button(SDL_MOUSEBUTTONDOWN); // opens the dialog
    ASSERT_TRUE(runUntil([&] { return main.count(WM_LBUTTONDOWN); }));
    // These events are still in the queue when the dialog opens. The first release belongs to the
    // press that opened it and must arrive, or the window would think the button is still held;
    // the second press and release must not.
    for (Uint32 type : {SDL_MOUSEBUTTONUP, SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) button(type);
    SDL_Event key = {};
    key.key = {.type = SDL_KEYDOWN, .windowID = main.w->sdlId, .keysym = {.sym = SDLK_ESCAPE}};
    SDL_PushEvent(&key);
    // Unlike Escape, Shift has to be noted even now, because the click after the dialog must carry
    // MK_SHIFT.
    key.key.keysym = {.scancode = SDL_SCANCODE_LSHIFT, .sym = SDLK_LSHIFT, .mod = KMOD_LSHIFT}; // and stays down
    SDL_PushEvent(&key);
    program("zenity", "echo /tmp/a");
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    EXPECT_TRUE(said().ends_with("--attach=" + std::to_string(qv_x11Window(main.w)) + "\n"));
    // Blocked input leaves no message to wait for, so a message of the test's own shows that the
    // window is handling its queue again.
    PostMessageW(main.w, WM_APP, 0, 0);
    ASSERT_TRUE(runUntil([&] { return main.count(WM_APP); }));
    // One of each: the press before the dialog, its release, and the one key that may pass. The
    // second click and Escape have left no trace.
    EXPECT_EQ(main.count(WM_LBUTTONDOWN), 1);
    EXPECT_EQ(main.count(WM_LBUTTONUP), 1);
    EXPECT_EQ(main.count(WM_KEYDOWN), 1);
    button(SDL_MOUSEBUTTONDOWN);
    ASSERT_TRUE(runUntil([&] { return main.count(WM_LBUTTONDOWN) == 2; }));
    EXPECT_EQ(main.last(WM_LBUTTONDOWN)->wParam, WPARAM(MK_LBUTTON | MK_SHIFT));
}

TEST_F(Chooser, OtherWindowsKeepWorkingMeanwhile) {
    Window main;
    Window notice({.style = WS_POPUP | WS_VISIBLE, .parent = main.w});
    // A click in the popup creates the file that the script waits for, so the dialog can only end
    // with an answer if this window still gets input while its parent is blocked.
    notice.answer = [&](const MSG& m) -> std::optional<LRESULT> {
        if (m.message == WM_LBUTTONDOWN) folder.write("go", "");
        return {};
    };
    main.answer = [&](const MSG& m) -> std::optional<LRESULT> {
        if (m.message != WM_TIMER) return {};
        // SDL_PushEvent copies the event, so one variable can serve for the close request and then
        // for both clicks.
        SDL_Event e = {};
        e.window = {.type = SDL_WINDOWEVENT, .windowID = main.w->sdlId, .event = SDL_WINDOWEVENT_CLOSE};
        SDL_PushEvent(&e);
        for (const HWND w : {main.w, notice.w}) {
            e.button = {.type = SDL_MOUSEBUTTONDOWN, .windowID = w->sdlId, .button = SDL_BUTTON_LEFT};
            SDL_PushEvent(&e);
        }
        return 0;
    };
    // The call below returns only when the dialog has ended, so the input for the time in between
    // must come from a timer that runs during it.
    SetTimer(main.w, 1, 5, nullptr);
    // The loop ends by itself after 3000 rounds of 10 ms, about 30 seconds. A popup that gets no
    // input then makes the test fail instead of hang.
    program("zenity", "for i in $(/usr/bin/seq 3000); do [ -e " + folder / "go" +
                          " ] && echo /tmp/a && exit; /bin/sleep 0.01; done");
    ofn.hwndOwner = main.w;
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    EXPECT_EQ(main.count(WM_LBUTTONDOWN) + main.count(WM_CLOSE), 0);
}

TEST_F(Chooser, ThePortalsDialogBelongsToTheWindow) {
    Window main;
    ofn.hwndOwner = main.w;
    ofn.lpstrFilter = L"Pictures\0*.png;*.gif\0All files\0*.*\0";
    char over[32];
    // The portal expects the X11 window's number in hexadecimal after "x11:", whereas zenity's
    // --attach above takes it in decimal.
    snprintf(over, sizeof over, "x11:%lx", qv_x11Window(main.w));
    Variable bus("DBUS_SESSION_BUS_ADDRESS", nullptr), programs("PATH", "/usr/bin:/bin");
    {
        Portal portal("file:///home/tovi/my%20boat.png");
        bus.set(portal.address.c_str());
        EXPECT_TRUE(GetOpenFileNameW(&ofn));
        EXPECT_STREQ(buffer, L"/home/tovi/my boat.png");
        // Patterns of the portal distinguish capitals, so "*.png" becomes "*.[pP][nN][gG]" to find
        // PNG files too. "*.*" becomes "*", because it also has to match names without a dot.
        EXPECT_EQ(portal.asked,
                  "OpenFile('" + string(over) +
                      "', 'Open', {'multiple': <false>, 'filters': <[('Pictures', [(uint32 0, '*.[pP][nN][gG]'), "
                      "(0, '*.[gG][iI][fF]')]), ('All files', [(0, '*')])]>})");
        wcscpy(buffer, L"tide.txt");
        EXPECT_TRUE(GetSaveFileNameW(&ofn));
        EXPECT_NE(portal.asked.find("'current_name': <'tide.txt'>"), string::npos) << portal.asked;
    }
    program("zenity", "echo /tmp/a");
    // NOT_SHOWN must come last: it is the only outcome that runs zenity, and the file it writes
    // would spoil the check that the others leave "said" empty.
    for (const auto outcome : {Portal::CANCELLED, Portal::GONE, Portal::NOT_SHOWN}) {
        programs.set("/usr/bin:/bin");
        Portal portal(nullptr, outcome);
        bus.set(portal.address.c_str());
        // The system's folders are on the path only while the portal starts. From here on, the
        // test's zenity is the only dialog program that can be found.
        programs.set(folder.path.c_str());
        const bool asksAgain = outcome == Portal::NOT_SHOWN; // otherwise no second dialog opens
        EXPECT_EQ(GetOpenFileNameW(&ofn), asksAgain) << outcome;
        EXPECT_EQ(folder.read("said").empty(), !asksAgain) << outcome;
    }
}

// GTK's portal gives the same answer for a dialog closed by its title bar as others for one that can't be shown.
TEST_F(Chooser, AClosedDialogIsNotFollowedByAnother) {
    Window main;
    ofn.hwndOwner = main.w;
    path.set("/usr/bin:/bin");
    Portal portal(nullptr, Portal::NOT_SHOWN);
    path.set(folder.path.c_str());
    // Holds back the portal's answer until the window below has come to the front, as a real
    // dialog stays open until the user closes it.
    portal.waits = true;
    // Stands for the desktop's dialog. It is made modal for the main window below, as the portal's
    // own dialog would be.
    Window dialog;
    dialog.answer = [&](const MSG& m) -> std::optional<LRESULT> {
        // Not when the desktop gives the keyboard to the new window, which may take until the client asks the portal.
        const bool toFront = m.message == WM_ACTIVATE && m.wParam == WA_ACTIVE && qvs().dialog.seen;
        if (toFront) portal.waits = false; // the user closes it
        return {};
    };
    SetForegroundWindow(main.w);
    // The main window must be in front first, so that the dialog's activation is a change that
    // happens during the call.
    ASSERT_TRUE(runUntil([&] { return GetForegroundWindow() == main.w; }));
    SDL_SetWindowModalFor(dialog.w->sdlWindow, main.w->sdlWindow);
    Variable bus("DBUS_SESSION_BUS_ADDRESS", portal.address.c_str());
    program("zenity", "echo /tmp/a");
    EXPECT_FALSE(GetOpenFileNameW(&ofn));
    // Reads the file directly, because said() would wait five seconds for a program that must not
    // run.
    EXPECT_EQ(folder.read("said"), "");
}

TEST_F(Chooser, ThePortalIsUsedAgainAfterAnAbandonedDialogIfThereIsNoProgram) {
    Window main;
    ofn.hwndOwner = main.w;
    path.set("/usr/bin:/bin");
    Portal portal("file:///tmp/a");
    // The folder is empty, so the portal is the only way to show a dialog.
    path.set(folder.path.c_str());
    portal.waits = true;
    main.answer = [&](const MSG& m) -> std::optional<LRESULT> {
        if (m.message != WM_TIMER) return {};
        SDL_Event e = {};
        e.key = {.type = SDL_KEYDOWN, .windowID = main.w->sdlId, .keysym = {.sym = SDLK_ESCAPE}};
        SDL_PushEvent(&e);
        // Sets both times back by ten seconds, as if the dialog had been asked for and the window
        // had had the keyboard that long, so that Escape gives the dialog up without a real wait.
        qvs().dialog.since = main.w->gotFocusAt = GetTickCount() - 10000;
        return 0;
    };
    SetTimer(main.w, 1, 5, nullptr);
    Variable bus("DBUS_SESSION_BUS_ADDRESS", portal.address.c_str());
    EXPECT_FALSE(GetOpenFileNameW(&ofn));
    // Another tick would give up the second dialog as well.
    KillTimer(main.w, 1);
    portal.waits = false;
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    EXPECT_STREQ(buffer, L"/tmp/a");
}

TEST(Gnome, ReportsTheTimeSinceTheLastInput) {
    Portal gnome(nullptr);
    // The variable is a list separated by colons, and GNOME need not be its first entry.
    Variable bus("DBUS_SESSION_BUS_ADDRESS", gnome.address.c_str()), desktop("XDG_CURRENT_DESKTOP", "ubuntu:GNOME");
    EXPECT_EQ(qv_untouchedOnGnome(), ~0u) << "the first call doesn't wait for the answer";
    EXPECT_TRUE(eventually([] { return qv_untouchedOnGnome() != ~0u; }));
    EXPECT_GE(qv_untouchedOnGnome(), Portal::IDLE_MS);
    // The time goes on growing after the portal's answer, so the upper limit leaves a minute for a
    // slow machine.
    EXPECT_LT(qv_untouchedOnGnome(), Portal::IDLE_MS + 60000);
}

// As if the desktop showed the dialog on the screen of another session.
TEST_F(Chooser, AnInvisibleDialogAllowsTypingAndCanBeCancelled) {
    Window main;
    ofn.hwndOwner = main.w;
    // With exec, the sleep takes the place of the shell, so ending the program leaves no child
    // running.
    program("zenity", "exec /bin/sleep 60");
    main.answer = [&](const MSG& m) -> std::optional<LRESULT> {
        if (m.message == WM_TIMER) {
            SDL_Event e = {};
            e.text = {.type = SDL_TEXTINPUT, .windowID = QV_NO_KEY, .text = "a"};
            qv_pushEvent(e);
        } else if (m.message == WM_CHAR) {
            // Escape is sent only once a character has arrived, which proves that typing works
            // before the dialog is cancelled.
            SDL_Event e = {};
            e.key = {.type = SDL_KEYDOWN, .windowID = main.w->sdlId, .keysym = {.sym = SDLK_ESCAPE}};
            SDL_PushEvent(&e);
            qvs().dialog.since = main.w->gotFocusAt = GetTickCount() - 10000;
        }
        return {};
    };
    SetTimer(main.w, 1, 5, nullptr);
    const DWORD before = GetTickCount();
    EXPECT_FALSE(GetOpenFileNameW(&ofn));
    // Half the time that the program would sleep, so the call can't have returned because the
    // program ended by itself.
    EXPECT_LT(GetTickCount() - before, 30000u);
    EXPECT_GE(main.count(WM_CHAR), 1);
    // The Escape that cancels the dialog is used up by it and must not reach the window.
    EXPECT_EQ(main.count(WM_KEYDOWN), 0);
}

// The microphone's thread checks the push-to-talk key, and its release in another program's window can't be seen.
TEST_F(Chooser, KeysAreReleasedWhileTheDialogIsOpen) {
    Window main;
    ASSERT_TRUE(bringKeyboard(main));
    const auto key = [&](Uint32 type) {
        SDL_Event e = {};
        e.key = {.type = type, .windowID = main.w->sdlId, .keysym = {.sym = 'v'}};
        SDL_PushEvent(&e);
    };
    key(SDL_KEYDOWN);
    ASSERT_TRUE(runUntil([&] { return GetAsyncKeyState('V') < 0; }));
    program("zenity", "until [ -e " + folder / "looked" + " ]; do /bin/sleep 0.01; done; echo /tmp/a");
    // Starts as a negative number, which means "held", so the test fails if the thread never
    // stores its result.
    SHORT meanwhile = -1;
    // said() returns once the dialog's program has started, and the program ends only after
    // "looked" exists. The key is therefore read while the dialog is open.
    std::thread microphone([&] {
        said();
        meanwhile = GetAsyncKeyState('V');
        folder.write("looked", "");
    });
    EXPECT_TRUE(GetOpenFileNameW(&ofn));
    EXPECT_EQ(GetAsyncKeyState('V'), 0);
    // The result may be read only after the join, because the other thread writes it without a
    // lock.
    microphone.join();
    EXPECT_EQ(meanwhile, 0);
    key(SDL_KEYDOWN); // still held: it repeats
    EXPECT_TRUE(runUntil([&] { return GetAsyncKeyState('V') < 0; }));
    key(SDL_KEYUP);
    EXPECT_TRUE(runUntil([&] { return !GetAsyncKeyState('V'); }));
}

TEST_F(Chooser, ALogOutDoesNotWaitForIt) {
    Window main({.cls = QV_MAIN_CLASS});
    ofn.hwndOwner = main.w;
    program("zenity", "exec /bin/sleep 60");
    SDL_Event signal = {};
    signal.type = SDL_QUIT;
    // Already in the queue when the dialog opens, so it is handled during the call. Unlike a close
    // request for the blocked owner window, it must get through as WM_CLOSE.
    SDL_PushEvent(&signal);
    const DWORD before = GetTickCount();
    EXPECT_FALSE(GetOpenFileNameW(&ofn));
    EXPECT_LT(GetTickCount() - before, 30000u);
    EXPECT_EQ(main.count(WM_CLOSE), 1);
}

TEST_F(Chooser, CancellingKeepsTheProposedName) {
    // The exit code decides: what the program printed doesn't count if it failed.
    program("zenity", "echo /tmp/a; exit 1");
    wcscpy(buffer, L"keep");
    EXPECT_FALSE(GetSaveFileNameW(&ofn));
    EXPECT_STREQ(buffer, L"keep");
}

TEST_F(Desktop, OpensAddressesAndFilesWithAProgramOfTheDesktop) {
    const struct {
        const wchar_t* target;
        const char* arrives;
    } cases[] = {
        {L"https://quorvel.example/a\\b?c=1&d;e", "https://quorvel.example/a\\b?c=1&d;e\n"},
        {L"mailto:a@b.c", "mailto:a@b.c\n"},
        {L"\\home\\tovi\\a b.png", "/home/tovi/a b.png\n"},
    };
    EXPECT_EQ(ShellExecuteW(nullptr, L"open", cases[0].target, nullptr, nullptr, 1), 0); // there is no such program
    program("open", "");
    // Results above 32 mean success, as on Windows.
    EXPECT_GT(ShellExecuteW(nullptr, L"open", L"https://a.b", nullptr, nullptr, 1), 32);
    EXPECT_EQ(said(), "https://a.b\n");
    program("xdg-open", "");
    for (const auto& c : cases) {
        EXPECT_GT(ShellExecuteW(nullptr, L"edit", c.target, nullptr, nullptr, 1), 32);
        EXPECT_EQ(said(), c.arrives);
    }
    Window main;
    program("xdg-open", "exit 3"); // there is no browser
    // Success means only that the program was started. Its exit code comes later, so the failure
    // is reported to the window by a message.
    EXPECT_GT(ShellExecuteW(main.w, L"open", L"https://a.b", nullptr, nullptr, 1), 32);
    EXPECT_TRUE(runUntil([&] { return main.count(QV_NOT_OPENED); }));
    // Programs exist by now, so the 0 is due to the target: one that starts with a dash would be
    // read as an option. The cast gives the null pointer the type of the other elements, without
    // which the list's type can't be deduced.
    for (const wchar_t* bad : {L"--help", L"-x://y", L"", static_cast<const wchar_t*>(nullptr)})
        EXPECT_EQ(ShellExecuteW(nullptr, L"open", bad, nullptr, nullptr, 1), 0);
}

TEST(Clipboard, ReturnsTheCopiedText) {
    Variable driver("SDL_VIDEODRIVER", "dummy"); // unless the window tests have already opened a screen
    ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_VIDEO), 0);
    SDL_SetClipboardText("");
    EXPECT_EQ(qv_clipboardText(), "");
    EXPECT_FALSE(IsClipboardFormatAvailable(CF_UNICODETEXT));
    qv_copy("h\u00E9llo");
    EXPECT_TRUE(IsClipboardFormatAvailable(CF_UNICODETEXT));
    EXPECT_EQ(qv_clipboardText(), "h\u00E9llo");
    // SDL counts the users of a subsystem, so this only undoes the call above and leaves a screen
    // opened by other tests alone.
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

TEST(Resources, AreReadCompletely) {
    EXPECT_EQ(qv::installedFile("applogo"), "");
    // In the last of the folders, so that a real file beside the program is found first.
    const std::filesystem::path last = qv::exeDir() + "/../Resources";
    std::filesystem::create_directory(last);
    // The temporary stream is closed at the end of this statement, so the whole file is on disk
    // before it is read.
    std::ofstream(last / "applogo.png") << string(200000, 'x');
    string expected;
    // Repeats the search with plain streams: the first place that has a file with content wins.
    for (const char* place : {"/applogo.png", "/../share/quorvel/applogo.png", "/../Resources/applogo.png"}) {
        std::ifstream in(qv::exeDir() + place, std::ios::binary);
        if (!expected.empty() || !in) continue;
        expected.assign(std::istreambuf_iterator<char>(in), {});
    }
    const string found = qv::installedFile("applogo.png");
    std::filesystem::remove_all(last);
    EXPECT_EQ(found, expected);
}
