// A block as a short sentence, in which its operands stand as boxes: Send [Hi {mention}!] to this channel.
// Comes in here: the layout of blocks, and lists that name an event. UI thread only.
// Built anew whenever it is asked for.
#pragma once
#include "plugins/program/model/document.h"

std::wstring plEventLabel(const PlNode& node); // the sentence as one line of text
