// The picture of the screen that is kept behind an open dialog, so that the dialog stays quick over a busy screen. Also
// the picture of a dialog that was just closed, which fades out.
// Called by the frame painter, the dialogs, and all that changes something behind a dialog. UI thread only.
#pragma once
#include "platform/platform.h"

struct Backdrop {
    bool shown = false;           // this frame shows the picture instead of painting the screen
    unsigned dialog = 0;          // ModalState::id of the dialog in front of it
    COLORREF theme = 0;           // C.panel when the picture was taken
    double at = 0, changedAt = 0; // preciseMs() of the picture, and of the first change after it
    int region = -1;              // index of the hit region beside the dialog, with no hand pointer; -1 for none
    unsigned closedAt = 0;        // tick at which the dialog that fades out was closed; 0 for none

    bool isOld() const { return changedAt > at; }
};
extern Backdrop g_backdrop;

bool showBackdrop();    // paints the picture; false if the screen must be painted instead, for a new picture
void keepBackdrop();    // takes the picture: all that this frame has painted so far
void restoreBackdrop(); // paints the picture over all that the frame has painted since
void backdropChanged(); // something behind the dialog has changed: renews the picture when the user pauses
void keepClosing();     // takes a picture of the window with the open dialog, to fade out over the next frames
void paintClosing(HDC dc);
void forgetBackdrops(); // frees both pictures; under an open dialog the next frame takes a new one
