// The page "Sounds": which groups of sounds are played and how loud, and replacing them with own sounds.
#include "settings/user/pages.h"

#include "base/diskwork.h"
#include "modals/filedialog.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/customsounds.h"

namespace {

// Builds rows that switch, set the volume of and play groups of sounds, and rows that replace
// single sounds with WAV files. Both kinds start from playableRow(), whose button leads to play().
// Switches and volumes change g_prefs directly, while a replacement goes from the file dialog to
// useSound(), which does the slow work through onFarDisk() and then plays the sound or shows an
// error.
struct Named {
    int sound;
    const wchar_t* name;
    const wchar_t* text = L"";
};

// Each group with the sound that its play button plays.
const Named GROUPS[] = {{CHIME_MESSAGE, L"Messages", L"And friend requests."},
                        {CHIME_RING, L"Ringing", L"Someone calls you."},
                        {CHIME_JOINED, L"Your calls", L"You join or leave."},
                        {CHIME_OTHER_JOINED, L"People in a call", L"Others join or leave."},
                        {CHIME_MUTED, L"Mute and deafen", L"On and off again."},
                        {CHIME_SHARE_ON, L"Screen share", L"Yours starts or stops."},
                        {CHIME_VIEWER_JOINED, L"Viewers", L"Of your screen share."}};

// Needs one entry for each sound: a surplus entry doesn't compile, but a forgotten one leaves a
// null name at the end. The order only decides the order of the rows, as each entry carries its
// own sound.
const Named SOUNDS[CHIME_COUNT] = {{CHIME_MESSAGE, L"New message"},
                                   {CHIME_RING, L"Incoming call"},
                                   {CHIME_JOINED, L"You joined"},
                                   {CHIME_LEFT, L"You left"},
                                   {CHIME_OTHER_JOINED, L"Someone joined"},
                                   {CHIME_OTHER_LEFT, L"Someone left"},
                                   {CHIME_MUTED, L"Muted"},
                                   {CHIME_UNMUTED, L"Unmuted"},
                                   {CHIME_DEAFENED, L"Deafened"},
                                   {CHIME_UNDEAFENED, L"Undeafened"},
                                   {CHIME_SHARE_ON, L"Share started"},
                                   {CHIME_SHARE_OFF, L"Share stopped"},
                                   {CHIME_VIEWER_JOINED, L"Viewer joined"},
                                   {CHIME_VIEWER_LEFT, L"Viewer left"}};

void play(int sound) {
    g_audio.startPlayback();
    g_audio.chime(sound, true);
    if (!g_myVoice && !g_ringCid) g_audio.stopWhenIdle = true; // no call needs the speakers afterwards
}

Row playableRow(int sound, const std::wstring& title, const std::wstring& text) {
    Row row(title, text);
    // The painter and the click handler run after this function has returned, so they hold copies
    // of the number. The radius 17 is half of the width 34, which makes the button round.
    row.lead = {px(34), [sound](RECT r) {
                    fillR(r, 17 * g_dpi, soft(cardColour(), C.accent, 0.16f + 0.16f * hovT(r)));
                    icon(Ic::Play, r.left + 10 * g_dpi, r.top + 9.5f * g_dpi, 15 * g_dpi, ink(C.accent));
                    hit(r, [sound] { play(sound); });
                    tip(r, L"Play");
                }};
    return row;
}

Row groupRow(const Named& sample) {
    // The group's index picks its volume in sfxv and its bit in sfx: index 2 gives bit 4, and each
    // flip of the switch inverts that bit and leaves the other groups alone.
    int index = chimeGroup(sample.sound), bit = 1 << index;
    Row row = playableRow(sample.sound, sample.name, sample.text);
    return withVolume(row, g_prefs.sfxv[index], 1).withSwitch(g_prefs.sfx & bit, [bit] {
        g_prefs.sfx ^= bit;
        prefChanged();
    });
}

// ---- my own sounds ----

void useSound(int sound, const std::wstring& path) {
    // onFarDisk() passes on only a bool, so the exact result travels in this shared object. Both
    // lambdas hold a copy of the pointer, which keeps it alive after useSound() has returned.
    const auto result = std::make_shared<CustomSfx::Result>();
    const auto choose = [=] { return (*result = g_csfx.choose(sound, path)) == CustomSfx::SAVED; };
    onFarDisk(choose, [=](bool saved) {
        if (saved) play(sound);
        else if (*result == CustomSfx::UNREADABLE) toastErr(L"That sound couldn't be opened.");
        else toastErr(L"That sound couldn't be saved. Is the disk full?");
        repaint();
    });
}

Row ownSoundRow(const Named& one) {
    int sound = one.sound;
    // An empty name means that the built-in sound is in use; then there is nothing to reset and
    // the row has only "Choose...".
    std::wstring file = g_csfx.name(sound);
    Row row = playableRow(sound, one.name, file.empty() ? L"Built-in" : file);
    if (!file.empty())
        row.withButton(L"Reset", BtnKind::Subtle, [sound] { g_csfx.reset(sound); }).textColour = C.textDim;
    return row.withButton(L"Choose...", BtnKind::Neutral, [sound] {
        // The filter is pairs of label and pattern, each ended by a null character. The literal's
        // own terminator adds the second null that ends the list.
        chooseFile(L"Sounds\0*.wav\0", [sound](const std::wstring& path) { useSound(sound, path); });
    });
}

} // namespace

void soundsPage(PageColumn& col) {
    group(col, L"",
          {prefSwitch(L"Play sounds", L"Voices in a call are heard either way.", &Prefs::sounds),
           volumeRow(L"Volume", L"Of all the sounds below.", g_prefs.sfxvol, 1)});
    std::vector<Row> groups, own;
    for (const Named& sample : GROUPS) groups.push_back(groupRow(sample));
    group(col, L"Which ones play", groups);

    pageHeading(col, L"Your own sounds");
    // The hint moves up by 6 to sit close under its heading; the 28 added afterwards make room for
    // its line of 18 and a gap before the rows.
    col.y -= px(6);
    pageHint(col, L"Uncompressed 16-bit WAV files of up to ten seconds.", px(18));
    col.y += px(28);
    for (const Named& one : SOUNDS) own.push_back(ownSoundRow(one));
    group(col, L"", own);
}
