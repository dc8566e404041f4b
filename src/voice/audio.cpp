// Common parts of recording (capture.cpp) and playback (playback.cpp).
#include "voice/audio.h"

#include "base/text.h"
#include "platform/platform.h"
#include "store/prefs.h"
#include "store/records.h"
#include "voice/sound/mixer.h"

Audio g_audio;
UdpVoice g_udpv; // below g_audio, because it is destroyed first, and its thread uses that
std::atomic<uint32_t> g_micFailAt = 0;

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
    prefs.mute = g_prefs.mute || g_prefs.deaf; // deafening also mutes
    prefs.deaf = g_prefs.deaf;
}

bool Audio::speaking(long long uid) {
    if (uid == g_me.id) return talking;
    std::lock_guard lock(m);
    return mixer->speaking(uid);
}

bool Audio::isSilencedByMe(long long uid) {
    std::lock_guard lock(m);
    const auto gain = gains.find(uid);
    return localMute.count(uid) || (gain != gains.end() && gain->second < 0.005f); // shown as 0 %
}

// In a call, also tries the new device if none is open because the old one was missing.
void Audio::deviceChosen(bool input) {
    const bool call = forVoice;
    if (input && (capturing || call)) {
        stopCapture();
        startCapture(call);
    } else if (!input && (playing || call)) {
        const bool untilIdle = stopWhenIdle;
        playing.end(); // not stopPlayback, which would end a voice message
        startPlayback();
        stopWhenIdle = untilIdle; // startPlayback has cleared it
    }
}

std::vector<std::wstring> audioDeviceNames(bool input) {
    using Names = std::vector<std::wstring>;
    static Names known[2];
    const auto names = std::make_shared<Names>();
    const auto asked = runOnSoundThread([=] { *names = qv::soundDeviceNames(input); });
    if (asked.wait_for(std::chrono::seconds(1)) == std::future_status::ready) known[input] = *names;
    return known[input];
}

int audioDeviceAmong(const std::vector<std::wstring>& names, const std::string& name) {
    const std::string wanted = trim(name); // saved names lose spaces at the end
    if (wanted.empty()) return -1;
    constexpr size_t CUT = 31; // older versions saved only this many characters
    for (size_t length : {std::wstring::npos, CUT})
        for (size_t i = 0; i < names.size(); i++)
            if (trim(U(names[i].substr(0, length))) == wanted) return int(i);
    // The second of two equal headsets is "Headset (2)", but just "Headset" while the first one is unplugged.
    const size_t number = qv::soundDeviceNumber(W(wanted));
    return number == std::wstring::npos ? -1 : audioDeviceAmong(names, U(W(wanted).substr(0, number)));
}

QvWave* openAudioDevice(bool input, const std::string& chosen, void* event) {
    const auto choice = [chosen](const std::vector<std::wstring>& names) { return audioDeviceAmong(names, chosen); };
    return qv::openSoundDevice(input, choice, event);
}
