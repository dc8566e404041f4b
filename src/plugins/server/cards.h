// Paints what plugins look like everywhere: the picture, the head of a card, the list of what it can do; and chips.
// Called by the Plugins tab and the maker. UI thread, inside a frame.
#pragma once
#include <string>
#include <vector>

#include "net/packet.h"
#include "platform/platform.h"
#include "plugins/program/model/document.h"
#include "ui/action.h"

// Paints the uploaded picture `img`, or icon `iconIndex` if there is none yet. A negative radius gives a circle.
void plDrawPic(int x, int y, int size, int iconIndex, const std::string& img, float radius);

// Picture (the record's "icon" and "img"), name and subtitle; 44 high.
void plCard(int x, int y, int width, const Rec& plugin, const std::wstring& name, const std::wstring& subtitle);

void chip(RECT r, const std::wstring& label, bool selected, Action onClick = {});

// Lists what a plugin can do: `caps`, separated by commas. Icon colour 0 is the accent. Returns the y below the list.
int plDrawCaps(int x, int y, int width, const std::string& caps, const std::vector<PlSet>& settings,
               COLORREF iconColour = 0);
