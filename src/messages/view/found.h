// Messages as cards in a popup: the pinned ones, and the results of a search. A click jumps to the message.
// Called by the painters of these two popups. UI thread, inside a popup's frame.
#pragma once
#include <vector>

#include "platform/platform.h"
#include "store/messages.h"

struct Overlay;

struct FoundList {
    long long cid = 0;     // the channel that the popup is about
    bool spoilers = false; // shows texts that contain a spoiler; if false, only a remark
    COLORREF hover = 0;    // background of the hovered card
};

// Paints the cards in this part of the popup, scrolled by the popup's offset. Returns the height of all cards.
int paintFound(Overlay* ov, RECT area, std::vector<Msg>& messages, const FoundList& list);
