// A block as a short sentence, with its operands in boxes: Send [Hi {mention}!] to this channel.
// Called by the layout of blocks, and lists that name an event. UI thread only.
// Nothing is kept: each call builds the sentence again.
#pragma once
#include "plugins/program/model/document.h"

// PlSeg::kind. All but words and notes are boxes.
enum : int { PL_SEG_WORD, PL_SEG_TEXT, PL_SEG_SETTING, PL_SEG_NAME, PL_SEG_NUMBER, PL_SEG_NOTE, PL_SEG_LIST };

struct PlSeg {
    std::wstring text;
    int kind = PL_SEG_WORD;
    int field = -1; // slot of the text box in the inspector that edits it; -1: none
};

std::vector<PlSeg> plSegs(const PlNode& node); // none for a loose stack or an unknown kind

std::wstring plSegText(const PlSeg& box); // its text, shortened
int plSegW(const PlSeg& seg);             // in pixels

std::wstring plEventLabel(const PlNode& node); // the sentence as one line of text
std::wstring plOneLine(const std::string& text);
