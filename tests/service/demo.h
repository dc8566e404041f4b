// The demonstration: conversations (demo_talk.cpp), people, servers and channels (demo.cpp), remains of earlier years
// (demo_past.cpp), and people who answer while the program runs (demo_life.cpp). Called under the service's lock.
#pragma once
#include "requests.h"

namespace standin {

struct Line {
    int gap; // minutes since the previous line
    const char *who, *text;
    // What belongs to the line: "👍=mira,ines" a reaction, "re=2" a reply to the line two before, "pin", "edited",
    // "spoiler", "pic=SEA,1600x900,harbour.jpg", "file=notes.txt,1200" (bytes), "voice=7" (seconds), "gif=0"
    const char* also = "";
};

struct Talk {
    const char *server, *channel; // no server: a direct conversation between mira and the person named in `channel`
    int ago;                      // minutes since the last line
    int unread;                   // number of lines that mira has not read
    std::vector<Line> lines;
};

const std::vector<Talk>& talks();
const std::vector<const char*>& smallTalk(); // texts for the older pages of the history

Id put(World& w, Channel& c, Message m); // sorts it in by its time; returns its id
void addYears(Service& s, Server& harbour, Channel& general);
void bringToLife(Service& s); // people answer, and talk in the voice channel

} // namespace standin
