// Messages as cards in a popup: the pinned ones, and those that a search has found. A click jumps to the message.
// Called by the painters of these two popups.
// UI thread, inside a popup's frame.
#pragma once
#include <vector>

#include "platform/platform.h"
#include "store/messages.h"

struct Overlay;

struct FoundList {
    long long cid = 0;     // the channel that the popup is about
    bool spoilers = false; // a text that holds one is shown all the same
    COLORREF hover = 0;
};

// Paints them in the part of the popup that is theirs, scrolled by the popup's own offset. Gives their whole height.
int paintFound(Overlay* ov, RECT area, std::vector<Msg>& messages, const FoundList& list);
