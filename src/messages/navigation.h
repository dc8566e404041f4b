// Moving between servers and channels, and asking for what a newly shown one needs.
// Called by everything that jumps somewhere. The selection changes only through these functions. UI thread.
#pragma once
#include <map>

extern long long g_voiceChat;                     // the voice channel whose chat is shown in place of its room
extern unsigned g_contentTick;                    // ptick() when the content changed; new pages slide in from then on
int entranceShift();                              // by how many pixels the content is still below its place
extern std::map<long long, long long> g_lastChan; // server -> text channel last selected in it

void selectGuild(long long gid);   // opens its usualChannel()
void selectChannel(long long cid); // joins a voice channel; a category is ignored
void goHome();                     // the home view with no conversation selected
void openVoiceChat(long long cid); // shows the text chat of a voice channel without joining it

void openDm(long long uid, bool call);                 // `call`: also calls the person
void closeDm(long long cid);                           // hides it until somebody writes there
void answerMessageRequest(long long cid, bool accept); // a declined one disappears

long long firstChannel(long long gid); // first text channel, 0 for none
long long usualChannel(long long gid); // the one last selected there, else the first

// Messages older than `before`, 0 for the newest page. One request per channel in 5 s.
void requestHistory(long long cid, long long before);
