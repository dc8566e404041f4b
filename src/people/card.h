// What opens when somebody clicks on a person: their popover card, or their context menu, within the user's rights.
// Called by whatever shows a person. UI thread. gid 0: outside any server.
#pragma once
#include <string>
#include <vector>

#include "ui/menu.h"

// `anchor`: the clicked control, in screen coordinates. A second click on it closes the card.
void openProfileCard(long long uid, long long gid, RECT anchor);
// The composer's text was sent. A card that was opened by the other hand, just before Enter, gets what is typed next.
void cardFollowsSending();
void showProfile(long long uid, long long gid); // the same, at the pointer
void memberMenu(long long gid, long long uid);  // at the pointer

// In developer mode appends "Copy ... ID".
void copyIdItem(std::vector<MenuItem>& rows, const std::wstring& what, long long id);

constexpr int BANNER_COUNT = 12;
extern const COLORREF BANNERS[BANNER_COUNT]; // index: Profile.banner, which must be clamped

// Paints a person's banner: the picture, else the own colour, else BANNERS[preset]. `radius`: of the upper corners.
void drawBanner(long long uid, RECT r, int preset, float radius = 0);

// Cards are rectangular windows with a round border: the banner's corners outside of it get the card's colour again.
void roundBanner(int w); // width of the card
