// What every dialog is made of, and the painter of each kind.
// Called by paintModal, and the files of this folder.
// UI thread, inside a frame. A button's action may close the dialog: use nothing of g_mo after the buttons.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "modals/stack.h"
#include "net/packet.h"
#include "platform/platform.h"
#include "ui/action.h"
#include "ui/widgets.h"

// The column in which a dialog draws itself downwards: every piece below moves y, and where y ends gives the card's
// height in the next frame.
struct DialogColumn {
    int x = 0, y = 0, w = 0;
};

// ---- pieces ----

void dialogTitle(DialogColumn& col, const std::wstring& title);
void dialogText(DialogColumn& col, const std::wstring& text); // wrapped
void dialogField(DialogColumn& col, const wchar_t* label, int slot, std::function<void()> onEnter, int height = 42);
void dialogError(DialogColumn& col, const std::wstring& text = g_mo.msg); // nothing when it is empty
void dialogRefuse(const wchar_t* problem);                                // what the fields lack, on the error line

// Choices side by side, as many rows as they need.
void dialogChoices(DialogColumn& col, const std::vector<std::wstring>& labels, int chosen,
                   std::function<void(int)> choose);

struct DialogButton {
    std::wstring label; // empty: no such button
    Action action;
    BtnKind kind = BtnKind::Accent;
    bool enabled = true;
};
// The row at the card's foot. `other` stands left of the main button.
void dialogButtons(DialogColumn& col, const DialogButton& main, const DialogButton& other = {});

// Connected, and no request of this dialog on its way. Buttons that send ask for it, and so does Enter.
bool dialogMaySend();

// Clears the error line, sets g_mo.loading and sends.
void dialogSend(const Pkt& p);

// ---- one painter for each kind ----

void addServerDialog(DialogColumn& col); // two pages: create, join
void createChannelDialog(DialogColumn& col);
void inviteDialog(DialogColumn& col);
void confirmDialog(DialogColumn& col);
void totpDialog(DialogColumn& col);
void recoveryCodesDialog(DialogColumn& col);
void verifyServerDialog(DialogColumn& col); // the network thread waits for one of its buttons
void termsDialog(DialogColumn& col);
void statusDialog(DialogColumn& col);
void imageViewer(RECT window); // without a card
void shareDialog(DialogColumn& col);
void moderationDialog(DialogColumn& col); // with the ban appeal
void adDialog(DialogColumn& col);
void updateDialog(DialogColumn& col);
void reportDialog(DialogColumn& col);
