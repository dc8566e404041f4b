// The player of voice messages: decodes them, draws the waveform, and has the sound engine play.
// Called by attachments (drawing) and downloads (voicePlay when a wanted file is complete). UI thread.
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/platform.h"

struct Att;

struct VoiceClip {
    std::vector<float> bars; // heights of the waveform's 44 bars, from 0.08 to 1
    int ms = 0;
    bool ok = false; // false if the file has no sound
};
extern std::map<std::string, VoiceClip> g_clips;
extern std::set<std::string> g_rawWanted; // files that must not be decoded as pictures
extern std::string g_voicePlayWhenReady;  // file to play as soon as it is downloaded
extern unsigned g_clipUsed;               // tick of the last voicePlay

// Null while the file is being loaded or decoded. Each call decodes for a few milliseconds.
VoiceClip* clipFor(const std::string& fid);

// `pos` from 0 to 1: plays from there. Below 0: starts, pauses or continues.
void voicePlay(const std::string& fid, float pos);
void decodeAwaited(); // before each frame: decodes the clip that is to be played, also if its message is out of view
void voicePause();    // also cancels a file that was about to play
void voiceStop();     // pauses and unloads the clip; called when its player can't be reached
void voiceGone(const std::vector<Att>& files); // called when the message of these files is deleted

void drawVoiceAtt(const Att& att, RECT r);
