// A person's popover card, and their banner. Called by whatever shows a person. UI thread.
// `anchor`: the clicked control, in screen coordinates. A second click on it closes the card.
#pragma once
#include "platform/platform.h"

void openProfileCard(long long uid, long long gid, RECT anchor); // gid 0: outside any server

constexpr int BANNER_COUNT = 12;
extern const COLORREF BANNERS[BANNER_COUNT]; // index: Profile.banner, which must be clamped

// Paints a person's banner: the picture, else the own colour, else BANNERS[preset]. `radius`: of the upper corners.
void drawBanner(long long uid, RECT r, int preset, float radius = 0);

// Cards are rectangular windows with a round border: the banner's corners outside of it get the card's colour again.
void roundBanner(int w); // width of the card
