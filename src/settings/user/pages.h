// The thirteen pages of the user settings, and what they share besides their look.
// The window paints the chosen page; the pages call the rest for their requests.
// UI thread.
#pragma once
#include <string>

#include "net/packet.h"
#include "settings/user/rows.h"
#include "store/changes.h"
#include "ui/action.h"

void accountPage(PageColumn& col);
void profilePage(PageColumn& col);
void securityPage(PageColumn& col);
void privacyPage(PageColumn& col);
void appearancePage(PageColumn& col);
void voicePage(PageColumn& col);
void soundsPage(PageColumn& col);
void notificationsPage(PageColumn& col);
void keybindsPage(PageColumn& col);
void gameModePage(PageColumn& col);
void plusPage(PageColumn& col);
void advancedPage(PageColumn& col);
void aboutPage(PageColumn& col);

void showPage(int page); // unless the present one has unsaved changes

// What a page holds while it shows, and gives up when it is left.
struct ModalState;
void leaveAccountPage();
void leaveProfilePage(ModalState& settings);
void stopMicrophoneTest();

// ---- requests ----

bool connected();
Action whileConnected(Action action);                      // none while offline
void sendChange(const Pkt& p);                             // empties the status line; the answer is my record
void sendChange(const Stored& stored, const Pkt& changed); // of a setting that goes as a whole

// A form waits for its answer, which comes on the status line.
bool formMaySend();
void formSend(const Pkt& p);
const wchar_t* codeLabel(); // null: no code is asked for. Another device may have switched that on or off
void formRefuse(const wchar_t* problem, int slot); // the field that lacks something gets the focus

// A question that takes the password, and if `withCode` the code of an account with two-factor sign-in, and sends both.
// The answer closes it.
void askAndSend(const wchar_t* title, const wchar_t* text, const wchar_t* button, bool danger, bool withCode,
                const char* request);

void coloursChanged(); // a preference of theme or accent: shows and saves it

// ---- keys ----

std::wstring keyLabel(int vk);
// Key caps that can be clicked.
Row& withKeys(Row& row, int width, const std::wstring& label, bool recording, Action record);
