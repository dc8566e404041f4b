// The shell's machinery: entry, main window procedure, fonts, brushes, and the edit controls behind the text fields.
// Only the platform layer's entry point and the shell's own files come in. UI thread only.
// Screens need none of this: see ui/, modal.h, screen.h and session.h.
#pragma once
#include <map>
#include <memory>
#include <string>

#include "platform/platform.h"

// The command line. inviteCode gives an empty text for an argument that is no invite link.
std::string inviteCode(const std::string& argument);
void applyServerArg(const std::string& value, std::string& host, int& port);

LRESULT CALLBACK WndProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp);
void onTimer(unsigned id);                       // WM_TIMER of the main window
void onHandover(UINT msg, WPARAM wp, LPARAM lp); // the messages 0x8001 to 0x8008
UINT dpiOf(HWND wnd);

extern bool g_exiting;  // the window is going away
extern bool g_quitting; // the user asked to quit, not to hide
extern UINT g_wmShowMe; // a second instance asks for our window
extern HDC g_backDC;
extern HBITMAP g_backBmp;
extern int g_backW, g_backH;
extern POINT g_fsLastMouse;

// Fonts and colours of the window
extern std::wstring g_bodyFace, g_headFace;
extern std::map<COLORREF, std::unique_ptr<QvGdi>> g_brushes;
void makeFonts();
HBRUSH brushFor(COLORREF colour);

// Text fields: the control's side of ui/fields.h
extern WNDPROC g_editBase;
void createFields(HWND main);
void setFieldFonts();
void rtFontsReset();
void applyFields(HWND main); // after each frame: shows what was placed, hides the rest
void focusNext(int slot, bool backwards);
void paintFieldEmoji(HWND control, int slot);
LRESULT CALLBACK EditProc(HWND wnd, UINT msg, WPARAM wp, LPARAM lp);
