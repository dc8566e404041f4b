// The interface sounds: their melodies, and whether the settings allow them.
#include "store/prefs.h"
#include "voice/audio.h"
#include "voice/customsounds.h"
#include "voice/sound/mixer.h"
#include "voice/sound/tones.h"

namespace {

enum Note { D4 = -7, G4 = -2, A4 = 0, B4 = 2, D5 = 5, E5 = 7, G5 = 10, A5 = 12, B5 = 14, D6 = 17 }; // semitones from A4

// Switching on rises, switching off falls. Sounds for what others do are softer.
const struct {
    ChimeGroup group;
    sound::Tune tune;
} CHIMES[CHIME_COUNT] = {
    {CHIMES_MY_VOICE, {{G4, D5, G5}, 85, 300, 0.30f}}, // CHIME_JOINED
    {CHIMES_MY_VOICE, {{G5, D5, G4}, 85, 300, 0.30f}}, // CHIME_LEFT
    {CHIMES_OTHERS, {{B4, E5}, 95, 260, 0.24f}},       // CHIME_OTHER_JOINED
    {CHIMES_OTHERS, {{E5, B4}, 95, 260, 0.24f}},       // CHIME_OTHER_LEFT
    {CHIMES_MUTE, {{D5, A4}, 60, 130, 0.28f}},         // CHIME_MUTED
    {CHIMES_MUTE, {{A4, D5}, 60, 130, 0.28f}},         // CHIME_UNMUTED
    {CHIMES_RING, {{G5, D6, B5}, 130, 330, 0.36f}},    // CHIME_RING
    {CHIMES_MESSAGES, {{A5, D6}, 70, 240, 0.22f}},     // CHIME_MESSAGE
    {CHIMES_MUTE, {{D5, A4, D4}, 60, 150, 0.28f}},     // CHIME_DEAFENED
    {CHIMES_MUTE, {{D4, A4, D5}, 60, 150, 0.28f}},     // CHIME_UNDEAFENED
    {CHIMES_SHARE, {{D5, E5, A5}, 70, 240, 0.26f}},    // CHIME_SHARE_ON
    {CHIMES_SHARE, {{A5, E5, D5}, 70, 240, 0.26f}},    // CHIME_SHARE_OFF
    {CHIMES_VIEWERS, {{G5, B5}, 55, 150, 0.16f}},      // CHIME_VIEWER_JOINED
    {CHIMES_VIEWERS, {{B5, G5}, 55, 150, 0.16f}},      // CHIME_VIEWER_LEFT
};

std::shared_ptr<const sound::Samples> samplesOf(int chime) {
    static std::shared_ptr<const sound::Samples> builtIn[CHIME_COUNT];
    if (auto own = g_csfx.samples(chime)) return own;
    if (!builtIn[chime]) builtIn[chime] = std::make_shared<sound::Samples>(sound::synthesise(CHIMES[chime].tune));
    return builtIn[chime];
}

} // namespace

ChimeGroup chimeGroup(int sound) { return CHIMES[sound].group; }

void Audio::chime(int sound, bool force) {
    if (sound < 0 || sound >= CHIME_COUNT) return;
    const ChimeGroup group = chimeGroup(sound);
    if (!force && !(g_prefs.sounds && g_prefs.sfx >> group & 1)) return;
    auto samples = samplesOf(sound);
    std::lock_guard lock(m);
    if (playing) mixer->play(std::move(samples), g_prefs.sfxvol * g_prefs.sfxv[group]); // or it would be heard later
}
