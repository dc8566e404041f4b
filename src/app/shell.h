// The shell's machinery: entry, main window procedure, fonts, brushes, and the edit controls behind the text fields.
// Called only by the platform layer's entry point and the shell's own files. UI thread only.
// Screens need none of this: what they may ask is in roof.h.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "platform/platform.h"
#include "ui/drag.h"

// The command line
void applyServerArg(const std::string& value, std::string& host, int& port);

// What a second start says to the running client, and the answer that lets it end.
constexpr DWORD INVITE_TAG = 0x1A71; // of the WM_COPYDATA that brings an invite code
constexpr LRESULT WINDOW_SHOWN = 0xC0DE;

LRESULT CALLBACK WndProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp);
UINT dpiOf(HWND wnd);

// The parts of WndProc.
std::optional<LRESULT> onInput(HWND wnd, UINT msg, WPARAM wp, LPARAM lp); // mouse and keys; empty: not taken
bool strayKey(const MSG& m); // asked before each message is handed out: a key that is nobody's

// Where the next key goes. A change that the user has not made is told to that judge. `expected`: he has asked for
// something, and waits with his hands still.
struct Listener {
    const void* popup = nullptr;
    HWND field = nullptr;
    unsigned dialog = 0;
    long long channel = 0;
    long long thing = 0; // the message that is being edited, or the role
    bool operator==(const Listener&) const = default;
};
Listener listener();
void keyboardMoved(bool expected);
void calledByLink(); // a web page can open one by itself, while its reader types into another program
void broughtToFront();
extern unsigned g_keyboardMovedAt; // GetTickCount()

bool sharedKey(int vk); // keys that mean the same whether or not a text field has the focus; true: taken
void giveFocus();       // to the field that waits for it, once it shows
bool finishDrag(const DragState& drag); // what a drop means; false: the row lies where it was, as drawn
void onHotkey(int id, int vk);
void onTimer(unsigned id);                   // WM_TIMER
void onPackets(bool nextSlice = false);      // WM_QV_PACKETS
void onConnection();                         // WM_QV_CONNECTION
void onTray(HWND wnd, UINT mouseMsg);        // WM_QV_TRAY
void onNotice(unsigned code, LPARAM detail); // WM_QV_NOTICE

void quit(HWND wnd); // the program, unless there is an unsaved plugin: the answer about that ends it, or nothing does

extern bool g_exiting;  // the window is going away
extern UINT g_wmShowMe; // a second instance asks for our window
extern POINT g_fsLastMouse;

// Tray and memory
void trayAdd();
extern bool g_inTray;
extern NOTIFYICONDATAW g_nid;
extern HICON g_icon, g_iconSm;
void memoryHousekeeping(unsigned now); // once a second

// Fonts and colours of the window
extern std::map<COLORREF, std::unique_ptr<QvGdi>> g_brushes;
void makeFonts();
HBRUSH brushFor(COLORREF colour);

// Text fields: the control's side of ui/fields.h
extern WNDPROC g_editBase;
void createFields(HWND main);
void setFieldFonts();
void applyFields(HWND main); // after each frame: shows what was placed, hides the rest
void focusNext(int slot, bool backwards);
LRESULT CALLBACK EditProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp);
