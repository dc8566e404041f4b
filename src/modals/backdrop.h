// What lies behind a dialog: the kept picture of the screen, and that of a dialog which was just closed.
// Called by the frame painter and the dialogs, and whoever changes something behind a dialog. UI thread only.
// Keeping the picture is what lets a dialog stay quick over a busy screen.
#pragma once
#include "platform/platform.h"

struct Backdrop {
    bool shown = false;           // this frame has the picture in place of the screen
    unsigned dialog = 0;          // the one under which it was taken: ModalState::id
    COLORREF theme = 0;           // C.panel at that time
    double at = 0, changedAt = 0; // preciseMs() of the picture, and of the first change after it
    int region = -1;              // hit region around the open dialog, -1 none
    unsigned closedAt = 0;        // GetTickCount(), of the dialog that fades out; 0 none

    bool isOld() const { return changedAt > at; }
};
extern Backdrop g_backdrop;

bool showBackdrop();    // false: the screen has to be painted
void keepBackdrop();    // what this frame has painted so far
void restoreBackdrop(); // over what it has painted since
void backdropChanged(); // the picture is renewed once the user's hand rests
void keepClosing();     // the open dialog as it looks now; it fades out over the next frames
void paintClosing(HDC dc);
void forgetBackdrops(); // both pictures; under an open dialog the next frame takes one anew
