// Rich text on the screen: markup laid out for a width, and drawn with its regions (links, mentions, spoilers).
// Called by the message list, which keeps the layout in the message, and the preview in the settings.
// UI thread.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "store/markup.h"
#include "platform/platform.h"

// One piece of text at its place, relative to the layout.
struct RtPiece {
    int x = 0, y = 0, w = 0, h = 0;
    std::wstring text;
    uint32_t flags = 0; // RtFlag
    int spoiler = -1;
    int link = -1;    // index into RtLayout.links
    long long id = 0; // mentioned user or referenced channel
    int asc = 0;      // emoji: the ascent that puts it on the line
    int newLines = 0; // before this piece; a wrapped line is none
    enum : uint8_t { Before = 1, After = 2 };
    uint8_t joined = 0;    // its first or last letter is written in one stroke with the next piece's
    uint8_t level = 0;     // odd: read from its right end, as Arabic and Hebrew are
    bool leftward = false; // its paragraph begins at the right
};

// Never changed once made, so a selection or a frame may keep it while the message gets another.
struct RtLayout {
    std::vector<RtPiece> pieces; // in reading order
    std::vector<RECT> panels;    // behind code blocks
    std::vector<RECT> bars;      // beside quotes
    std::vector<std::wstring> links;
    int height = 0;
};

// `jumbo` draws emoji large, for messages of nothing but a few of them.
std::shared_ptr<RtLayout> rtLayout(const std::wstring& text, int width, bool jumbo);

// mid: the message, for its spoilers and the selection; -1 outside the list. gid: the server of a mention's card.
void rtDraw(const RtLayout& layout, int x, int y, long long mid, COLORREF colour, long long gid);

int pieceCharX(const RtPiece& piece, int n);   // where the first n characters end, from the end where reading begins
std::wstring pieceAlone(const RtPiece& piece); // its text as it has to be drawn, with its direction and its joints

// Fonts by style bits. After rtFontsReset, for a new scale, every layout is void.
HFONT rtFont(uint32_t flags);
void rtFontsReset();

// Revealed spoilers of texts and attachments; they stay revealed while the program runs.
extern std::set<long long> g_revealed;
long long spoilerKey(long long mid, int spoiler);
long long attSpoilerKey(long long mid, int index);
void hideSpoilers(long long mid); // those of its text: another one stands there now

// Asks "Leaving Quorvel" first. Opens only http and https addresses.
void openLink(const std::wstring& target);
