// The player of a voice message. The audio engine plays; this side decodes and draws the waveform.
// Called by attachments (drawing), the download code (voicePlay when a wanted file is complete).
// UI thread.
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/platform.h"

struct Att;

struct VoiceClip {
    std::vector<float> bars; // 44, from 0.08 to 1
    int ms = 0;
    bool ok = false; // the file held at least one sample
};
extern std::map<std::string, VoiceClip> g_clips;
extern std::set<std::string> g_rawWanted; // files whose bytes are not to be decoded as pictures
extern std::string g_voicePlayWhenReady;  // plays as soon as it is downloaded
extern unsigned g_clipUsed;               // tick of the last voicePlay

// Null while the file is downloaded or decoded: each frame that asks decodes for a few milliseconds.
VoiceClip* clipFor(const std::string& fid);

// Below 0: start, or pause and go on. 0 to 1: play from that part of the clip.
void voicePlay(const std::string& fid, float pos);
void voicePause();                             // also what was about to play
void voiceStop();                              // and forgets it: its player is out of reach
void voiceGone(const std::vector<Att>& files); // with their message

void drawVoiceAtt(const Att& att, RECT r);
