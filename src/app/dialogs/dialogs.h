// Paints the open dialog: a card over the dimmed window, or a page that fills it. modals/stack.h opens and closes
// dialogs. Called by the frame painter on the UI thread, and once more for a dialog on hold below a question.
#pragma once
#include <string>

#include "modals/pieces.h"

void paintModal(); // paints g_mo

// Id of the file that the image viewer is downloading again in full size. The picture comes in Dl::full.
extern std::string g_lightboxRefetch;

// ---- each kind of dialog ----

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
