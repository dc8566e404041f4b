// The parts that dialogs are made of. Called by the painters of dialogs, on the UI thread while a frame is painted.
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

void closeRound(RECT area); // paints a dialog's close button in the top right corner of `area`

// Paints a select box for a channel's category, 0 for none. The user's choice is written to `category` in a later
// frame, if the same dialog is still open. So `category` must be a field of g_mo.
void categoryPicker(RECT r, long long gid, long long& category);

// Fills the text field of a dialog or page that opens, and selects the text, so that typing replaces it.
void suggestText(const std::wstring& text);
