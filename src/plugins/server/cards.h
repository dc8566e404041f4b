// How a plugin is shown wherever it appears: its picture, the head of its card, what it can do; and the chip.
// Called by the Plugins tab and the maker.
// UI thread, inside a frame.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"
#include "plugins/program/model/document.h"
#include "ui/action.h"

// The uploaded picture `img` once it has arrived, else row `iconIndex` of PL_ICONS. A radius below 0 gives a circle.
void plDrawPic(int x, int y, int size, int iconIndex, const std::string& img, float radius);

// Picture (the record's "icon" and "img"), name and subtitle; 44 high.
void plCard(int x, int y, int width, const Rec& plugin, const std::wstring& name, const std::wstring& subtitle);

void chip(RECT r, const std::wstring& label, bool selected, Action onClick = {});

// `caps` is the service's comma list. Icon colour 0 is the accent. Returns the y below the list.
int plDrawCaps(int x, int y, int width, const std::string& caps, const std::vector<PlSet>& settings,
               COLORREF iconColour = 0);
