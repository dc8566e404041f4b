// The program around the screens: start, main window procedure, fonts, brushes, and the edit controls behind the text
// fields. Called only by the platform layer's entry point and the files of app/. Screens use roof.h. UI thread only.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "platform/platform.h"
#include "ui/drag.h"

// Reads the value of --server into `host` and `port`.
void applyServerArg(const std::string& value, std::string& host, int& port);

// When the program is started a second time, the new process hands its invite code to the running client and ends as
// soon as that answers that its window is shown.
constexpr DWORD INVITE_TAG = 0x1A71; // dwData of the WM_COPYDATA with the invite code
constexpr LRESULT WINDOW_SHOWN = 0xC0DE;

LRESULT CALLBACK WndProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp);
UINT dpiOf(HWND wnd);

// The parts of WndProc.
std::optional<LRESULT> onInput(HWND wnd, UINT msg, WPARAM wp, LPARAM lp); // mouse and keys; empty if not handled
bool isUnmeantKey(const MSG& m); // called for each message before it is dispatched; true: ignore it, see enter.cpp

// What receives the next key.
struct KeyTarget {
    const void* popup = nullptr;
    HWND field = nullptr;
    unsigned dialog = 0;
    long long channel = 0;
    long long thing = 0; // the message that is being edited, or the role
    bool operator==(const KeyTarget&) const = default;
};
KeyTarget keyTarget();
void openedByLink();      // a link has opened the client: the user may be typing into another program
void broughtToFront();    // called when the window becomes active, perhaps because of that link
void passKeyTime(int ms); // for tests: sets the clock of all this forward

bool sharedKey(int vk);                 // keys that mean the same with and without a focused text field; true: handled
void giveFocus();                       // to the field g_focusField, once it is shown
bool finishDrag(const DragState& drag); // carries out a drop; false: the row is still in its place
void onHotkey(int id, int vk);
void onTimer(unsigned id);                   // WM_TIMER
void onPackets(bool nextSlice = false);      // WM_QV_PACKETS
void onConnection();                         // WM_QV_CONNECTION
void onTray(HWND wnd, UINT mouseMsg);        // WM_QV_TRAY
void onNotice(unsigned code, LPARAM detail); // WM_QV_NOTICE

// Carries out what follows from the last events, see settle.cpp. Called after each packet, once a second, and at the
// start of each frame (`frameFollows`). What depends on what the frame shows is decided after it, in onPaint().
void settle(bool frameFollows = false);
bool settleDialog(); // its part for g_mo, whose drafts follow their records; false if the subject of g_mo is gone
void reviewLive();   // its part for all that records, plays or rings

void quit(HWND wnd); // ends the program; asks first if that would lose something, and then only the answer ends it

extern bool g_exiting;      // the window is about to be destroyed
extern UINT g_wmShowMe;     // the message with which a second start asks for our window
extern POINT g_fsLastMouse; // over a full-screen share

// Tray and memory
void trayAdd();
extern bool g_inTray; // the user has closed the window, but not ended the program
extern NOTIFYICONDATAW g_nid;
extern HICON g_icon, g_iconSm;
void memoryHousekeeping(unsigned now); // once a second

// Fonts and colours of the window
extern std::map<COLORREF, std::unique_ptr<QvGdi>> g_brushes;
void makeFonts();
HBRUSH brushFor(COLORREF colour);

// Text fields: the controls behind ui/fields.h
extern WNDPROC g_editBase;
void createFields(HWND main);
void setFieldFonts();
void applyFields(HWND main);              // after each frame: shows the fields that it has placed, hides the others
void focusNext(int slot, bool backwards); // from this field to the next one, for Tab
LRESULT CALLBACK EditProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp);
