// The dialogs: cards over the dimmed window. The stack (g_mo, openModal, closeModal) is in stack.h.
// Called by the frame painter while g_mo has a kind, and a second time for the dialog held under a question.
// UI thread, inside a frame.
#pragma once
#include <string>

#include "platform/platform.h"

void paintModal();          // reads only g_mo
void clickBesideModal();    // a slip of the hand: it closes only what holds nothing of the user's
void closeRound(RECT area); // the close button of a dialog, in the top right corner of its area

// A select box for a channel's category, 0 for none. The pick comes in a later frame and writes to `category` only
// while the same dialog is open: `category` must be a field of g_mo.
void categoryPicker(RECT r, long long gid, long long& category);

void copyInviteLink(const std::string& code); // to the clipboard, with a notice

// Fills the text field of the dialog that opens, so that typing replaces it.
void suggestText(const std::wstring& text);

// The file that the image viewer fetches again in full size; the download code hands it over in Dl::full.
extern std::string g_lightboxRefetch;
