// Paints the open dialog: a card over the dimmed window, or a page that fills it. stack.h opens and closes dialogs.
// Called by the frame painter on the UI thread, and once more for a dialog on hold below a question.
#pragma once
#include <string>

#include "platform/platform.h"

void paintModal();          // paints g_mo
void clickBesideModal();    // closes the dialog unless something would be lost, as the click may be a mistake
void closeRound(RECT area); // paints a dialog's close button in the top right corner of `area`

// Paints a select box for a channel's category, 0 for none. The user's choice is written to `category` in a later
// frame, if the same dialog is still open. So `category` must be a field of g_mo.
void categoryPicker(RECT r, long long gid, long long& category);

void copyInviteLink(const std::string& code); // to the clipboard, with a notice

// Fills the text field of a dialog or page that opens, and selects the text, so that typing replaces it.
void suggestText(const std::wstring& text);

// Id of the file that the image viewer is downloading again in full size. The picture comes in Dl::full.
extern std::string g_lightboxRefetch;
