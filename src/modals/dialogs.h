// The parts that dialogs are made of, and the painter of each kind of dialog.
// Called by paintModal and the files of this folder, on the UI thread while a frame is painted.
// A button's action may close the dialog, so painters must not read g_mo after the buttons.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "modals/stack.h"
#include "net/packet.h"
#include "platform/platform.h"
#include "ui/action.h"
#include "ui/widgets.h"

// The column in which a dialog paints its parts from top to bottom. Each function below moves y down; its last value
// gives the height of the card in the next frame.
struct DialogColumn {
    int x = 0, y = 0, w = 0;
};

// ---- parts ----

void dialogTitle(DialogColumn& col, const std::wstring& title);
void dialogText(DialogColumn& col, const std::wstring& text); // wrapped
void dialogField(DialogColumn& col, const wchar_t* label, int slot, std::function<void()> onEnter, int height = 42);
void dialogError(DialogColumn& col, const std::wstring& text = g_mo.msg); // takes no room if the text is empty
void dialogRefuse(const wchar_t* problem); // shows on the error line what is wrong with the fields

// Choices side by side, in as many rows as they need.
void dialogChoices(DialogColumn& col, const std::vector<std::wstring>& labels, int chosen,
                   std::function<void(int)> choose);

struct DialogButton {
    std::wstring label; // empty: no such button
    Action action;
    BtnKind kind = BtnKind::Accent;
    bool enabled = true;
};
// The row at the bottom of the card. `other` is left of the main button.
void dialogButtons(DialogColumn& col, const DialogButton& main, const DialogButton& other = {});

// True if the client is connected and no answer is pending. Check it before dialogSend, and to enable buttons.
bool dialogMaySend();

void dialogSend(const Pkt& p); // also clears the error line and sets g_mo.loading

// ---- the painters ----

void addServerDialog(DialogColumn& col); // with two pages: create, join
void createChannelDialog(DialogColumn& col);
void inviteDialog(DialogColumn& col);
void confirmDialog(DialogColumn& col);
void totpDialog(DialogColumn& col);
void recoveryCodesDialog(DialogColumn& col);
void verifyServerDialog(DialogColumn& col); // the network thread waits until one of its buttons is clicked
void termsDialog(DialogColumn& col);
void statusDialog(DialogColumn& col);
void imageViewer(RECT window); // fills the window, without a card
void shareDialog(DialogColumn& col);
void moderationDialog(DialogColumn& col); // bans, kicks, mutes and ban appeals
void adDialog(DialogColumn& col);
void updateDialog(DialogColumn& col);
void reportDialog(DialogColumn& col);
