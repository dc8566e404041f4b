// Badges: the seal that tells how the service classifies a server, and the tiles a person has earned.
// Called by whatever names a server or a person. UI thread, inside a frame; sizes are device pixels.
#pragma once
#include "platform/platform.h"
#include "ui/icons.h"

extern const wchar_t* const SERVER_BADGE_NAMES[4]; // index: Guild.badge, which must be clamped

struct BadgeDef {
    unsigned mask = 0; // bit of User.badges
    const wchar_t* name = L"";
    Ic icon = Ic::None; // none: the Quor+ mark
    COLORREF colour = 0;
};
extern const BadgeDef USER_BADGES[3];

void drawServerBadge(int kind, int x, int y, int size, bool tip); // `kind`: Guild.badge; `tip`: with a tooltip
void badgeTile(const BadgeDef& def, int x, int y, int size);

// Every badge a person shows, in a row, each with its tooltip.
void drawUserBadges(long long uid, int x, int y, int size);

struct Guild;
// Draws the picture of a server, or the initials of its name, in the usual font and colours or in those given.
void drawGuildIcon(const Guild& g, int x, int y, int size, float radius);
void drawGuildIcon(const Guild& g, int x, int y, int size, float radius, HFONT font, COLORREF ground, COLORREF letters);
