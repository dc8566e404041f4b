// The pages of the user settings, and how they send their requests.
// Called by window.cpp, which paints the chosen page, and by the pages. UI thread.
#pragma once
#include <string>

#include "modals/requests.h"
#include "net/packet.h"
#include "settings/user/rows.h"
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

void followProfile(); // before each frame of that page: begins its draft, or adapts it to my record

void showPage(int page); // not if the current one has unsaved changes

// Called when a page is left, and when the settings close.
struct ModalState;
void leaveAccountPage();
void leaveProfilePage(ModalState& settings);
void stopMicrophoneTest();

// ---- requests ----

bool connected();                                          // the service answers
Action whileConnected(Action action);                      // returns no action while offline
void sendChange(const Pkt& p);                             // also clears the status line, where errors appear
void sendChange(const Stored& stored, const Pkt& changed); // the same with sendWhole (modals/requests.h)

// A form can't be sent again before its answer has arrived. That appears on the status line.
bool formMaySend(); // false while offline or waiting
void formSend(const Pkt& p);
const wchar_t* codeLabel();                        // of the field for a two-factor code; null if none is needed
void formRefuse(const wchar_t* problem, int slot); // says what is wrong, and puts the focus into that field

// Opens a dialog that asks for the password, and sends it with `request`. If `withCode`, also asks for the code of an
// account that uses two-factor sign-in. The answer closes the dialog.
void askAndSend(const wchar_t* title, const wchar_t* text, const wchar_t* button, bool danger, bool withCode,
                const char* request);

void coloursChanged(); // applies and saves the preferences for theme and accent

// ---- keys ----

std::wstring keyLabel(int vk);
// Adds a box that shows keys. A click on it starts or cancels recording.
Row& withKeys(Row& row, int width, const std::wstring& label, bool recording, Action record);
