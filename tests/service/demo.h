// The demonstration: what people said (demo_talk.cpp), the places and people around it (demo.cpp), what years have left
// behind (demo_past.cpp) and what people do while somebody looks (demo_life.cpp). Under the service's lock.
#pragma once
#include "requests.h"

namespace standin {

struct Line {
    int gap; // minutes after the line before
    const char *who, *text;
    // Words that add to it: "👍=mira,ines" a reaction, "re=2" a reply to the line two before, "pin", "edited",
    // "spoiler", "pic=SEA,1600x900,harbour.jpg", "file=notes.txt,1200" (bytes), "voice=7" (seconds), "gif=0"
    const char* also = "";
};

struct Talk {
    const char *server, *channel; // without a server: a direct conversation of mira with that person
    int ago;                      // minutes since the last line
    int unread;                   // lines that mira has not read
    std::vector<Line> lines;
};

const std::vector<Talk>& talks();
const std::vector<const char*>& smallTalk(); // fills the older pages of the history

Id put(World& w, Channel& c, Message m); // where its time belongs; returns its id
void addYears(Service& s, Server& harbour, Channel& general);
void bringToLife(Service& s); // people answer, and talk in the voice room

} // namespace standin
