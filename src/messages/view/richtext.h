// Rich text: lays out a text with markup for a width, and draws it with its links, mentions and spoilers.
// Called by the message list, which keeps the layout in the message, and by the preview in the settings. UI thread.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "store/markup.h"
#include "platform/platform.h"

// A piece of text that is drawn as a whole. Its place is relative to the layout.
struct RtPiece {
    int x = 0, y = 0, w = 0, h = 0;
    std::wstring text;
    uint32_t flags = 0; // RtFlag
    int spoiler = -1;
    int link = -1;    // index into RtLayout.links
    long long id = 0; // mentioned user or referenced channel
    int asc = 0;      // of an emoji: its height above the baseline
    int newLines = 0; // line breaks of the text before this piece, not those of wrapped lines
    enum : uint8_t { Before = 1, After = 2 };
    uint8_t joined = 0;    // sides on which a letter is written in one stroke with that of the neighbouring piece
    uint8_t level = 0;     // odd: read from right to left, as Arabic and Hebrew
    bool leftward = false; // its paragraph begins at the right
};

// Never changed after it was made, so a selection or a frame may keep it while the message gets a new one.
struct RtLayout {
    std::vector<RtPiece> pieces; // in reading order
    std::vector<RECT> panels;    // behind code blocks
    std::vector<RECT> bars;      // beside quotes
    std::vector<std::wstring> links;
    int height = 0;
};

// `jumbo`: large emoji, for messages that consist of a few of them.
std::shared_ptr<RtLayout> rtLayout(const std::wstring& text, int width, bool jumbo);

// `mid`: the message, for its spoilers and the selection; below 0 outside the message list. `gid`: its server, or 0.
void rtDraw(const RtLayout& layout, int x, int y, long long mid, COLORREF colour, long long gid);

int pieceCharX(const RtPiece& piece, int n);   // width of the first n characters
std::wstring pieceAlone(const RtPiece& piece); // the text for drawing, with marks that keep its direction and joints

// Fonts by style bits. rtFontsReset is for a new scale: all layouts have to be made again.
HFONT rtFont(uint32_t flags);
void rtFontsReset();

// Revealed spoilers of texts and attachments; they stay revealed while the program runs.
extern std::set<long long> g_revealed;
long long spoilerKey(long long mid, int spoiler);
long long attSpoilerKey(long long mid, int index);
void hideSpoilers(long long mid); // called when the message has got another text

// Asks before it opens the address in the browser. Does nothing for other addresses than http and https.
void openLink(const std::wstring& target);
