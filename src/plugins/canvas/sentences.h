// A block as a short sentence, in which its operands stand as boxes: Send [Hi {mention}!] to this channel.
// Called by the layout of blocks, and lists that name an event. UI thread only.
// Built anew whenever it is asked for.
#pragma once
#include "plugins/program/model/document.h"

// PlSeg::kind. All but words and notes are boxes.
enum : int { PL_SEG_WORD, PL_SEG_TEXT, PL_SEG_SETTING, PL_SEG_NAME, PL_SEG_NUMBER, PL_SEG_NOTE, PL_SEG_LIST };

struct PlSeg {
    std::wstring text;
    int kind = PL_SEG_WORD;
    int field = -1; // slot of the inspector's box that edits it; -1: a click does nothing special
};

std::vector<PlSeg> plSegs(const PlNode& node); // none for a loose stack and for what is unknown

std::wstring plSegText(const PlSeg& box); // cut short
int plSegW(const PlSeg& seg);             // in pixels

std::wstring plEventLabel(const PlNode& node); // the sentence as one line of text
std::wstring plOneLine(const std::string& text);
