// What the microphone's side (capture.cpp) and the loudspeakers' side (playback.cpp) of the engine share.
#include "voice/audio.h"

#include "base/text.h"
#include "platform/platform.h"
#include "store/prefs.h"
#include "store/records.h"
#include "voice/sound/mixer.h"

uint32_t g_micFailAt = 0;

Audio::Audio() : mixer(std::make_unique<sound::Mixer>()) {}
Audio::~Audio() = default;

void Audio::followPrefs() {
    g_onPrefsChanged = [] { g_audio.followPrefs(); };
    prefs.insens = g_prefs.insens;
    prefs.invol = g_prefs.invol;
    prefs.outvol = g_prefs.outvol;
    prefs.vmvol = g_prefs.vmvol;
    prefs.ptt = g_prefs.ptt;
    prefs.pttkey = g_prefs.pttkey;
    prefs.vkbps = g_prefs.vkbps;
    prefs.mute = g_prefs.mute || g_prefs.deaf;
    prefs.deaf = g_prefs.deaf;
}

bool Audio::speaking(long long uid) {
    if (uid == g_me.id) return talking;
    std::lock_guard lock(m);
    return mixer->speaking(uid);
}

void Audio::deviceChosen(bool input) {
    const bool call = forVoice;
    if (input && (capturing || call)) {
        stopCapture();
        startCapture(call);
    } else if (!input && (playing || call)) {
        const bool untilIdle = stopWhenIdle;
        playing = false; // not stopPlayback: a voice message goes on
        if (outThread.joinable()) outThread.join();
        startPlayback();
        stopWhenIdle = untilIdle;
    }
}

std::vector<std::wstring> audioDeviceNames(bool input) {
    std::vector<std::wstring> names;
    const int count = int(input ? waveInGetNumDevs() : waveOutGetNumDevs());
    for (int i = 0; i < count; i++) {
        WAVEINCAPSW in{};
        WAVEOUTCAPSW out{};
        if (input) waveInGetDevCapsW(UINT_PTR(i), &in, sizeof in);
        else waveOutGetDevCapsW(UINT_PTR(i), &out, sizeof out);
        names.push_back(input ? in.szPname : out.szPname);
    }
    return names;
}

int audioDeviceId(bool input) {
    const std::string wanted = trim(input ? g_prefs.indev : g_prefs.outdev);
    if (wanted.empty()) return -1;
    const std::vector<std::wstring> names = audioDeviceNames(input);
    for (size_t i = 0; i < names.size(); i++)
        if (trim(U(names[i])) == wanted) return int(i); // a cut name may end with a blank, which the file does not keep
    return -1;
}
