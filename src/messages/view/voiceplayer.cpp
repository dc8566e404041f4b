/*
 * Turns downloaded voice files into samples and a waveform, hands the samples to the sound engine,
 * and draws the player. clipFor() and voicePlay() both ask for a missing download and feed the
 * single slot g_decoding, which decodeOn() works off bit by bit over many frames. A finished file
 * leaves its waveform in g_clips; its samples go to g_audio only if it is to be played. The clip
 * fields of g_audio are read and written under g_audio.m. Drawing reads the position back through
 * progressOf().
 */
#include "messages/view/voiceplayer.h"

#include "messages/view/previews.h"
#include "store/caches.h"
#include "store/prefs.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/oggopus.h"

unsigned g_clipUsed = 0;
std::set<std::string> g_rawWanted;
std::string g_voicePlayWhenReady;
std::map<std::string, VoiceClip> g_clips;

namespace {

// clipOf() gives each clip this many bars, even one without sound, and waveform() relies on it
// when it indexes them.
const int BARS = 44;

// ---- decoding: one file at a time, for a few milliseconds in each frame ----

struct Decoding {
    std::string fid;
    // Null while nothing is being decoded; clipFor() and decodeOn() test this to see if the slot
    // is free.
    std::unique_ptr<OggOpus> sound;
    bool play = false; // play it when it is decoded; otherwise only the waveform is needed
    float from = -1;   // position, see voicePlay
};
Decoding g_decoding;

// Computes the waveform: for each bar the root mean square of its samples, relative to the loudest bar.
VoiceClip clipOf(const std::vector<short>& samples) {
    VoiceClip clip;
    clip.ok = !samples.empty();
    // 48 samples make a millisecond, so 96000 samples give 2000 ms.
    clip.ms = int(samples.size() / 48); // at 48 kHz
    clip.bars.resize(BARS);
    if (!clip.ok) return clip;
    // 48000 samples give 1090 for each bar; the last 40 fall into no bar. With fewer than 44
    // samples each bar gets one until they run out, and the rest stay 0.
    size_t length = std::max<size_t>(samples.size() / BARS, 1);
    // Starts at 1 rather than 0, so that pure silence doesn't lead to a division by zero below.
    float loudest = 1;
    for (size_t i = 0; i < clip.bars.size(); i++) {
        size_t from = std::min(i * length, samples.size()), to = std::min(from + length, samples.size());
        long long squares = 0;
        // A product is at most 32768 * 32768 = 2^30, which fits an int; only the sum needs more.
        for (size_t k = from; k < to; k++) squares += samples[k] * samples[k];
        clip.bars[i] = to > from ? float(sqrt(double(squares) / double(to - from))) : 0;
        loudest = std::max(loudest, clip.bars[i]);
    }
    for (float& bar : clip.bars) bar = std::clamp(bar / loudest, 0.08f, 1.0f);
    return clip;
}

// Continues or pauses the loaded clip, or plays it from `pos`. False: this clip isn't loaded.
bool playLoaded(const std::string& fid, float pos) {
    bool playing;
    {
        std::lock_guard lock(g_audio.m);
        // An empty clipId means that nothing is loaded, so an empty fid must not match it.
        if (g_audio.clipId.empty() || g_audio.clipId != fid) return false;
        size_t length = g_audio.clipPcm.size();
        // At 0.5, a clip of 480000 samples goes on from sample 240000. 1 gives the very end, never
        // beyond it.
        if (pos >= 0) g_audio.clipPos = std::min(length, size_t(double(length) * pos));
        // A given position always plays; a negative one switches between playing and paused.
        playing = g_audio.clipPlaying = pos >= 0 || !g_audio.clipPlaying;
    }
    if (playing) {
        g_audio.startPlayback();
        if (!g_ringCid && !g_myVoice) g_audio.stopWhenIdle = true; // a call keeps playback running
    }
    repaint();
    return true;
}

// Gives the samples to the sound engine, paused at the start.
void load(const std::string& fid, std::vector<short>& samples) {
    // Without samples the clip that was loaded before stays as it is.
    if (samples.empty()) return;
    std::lock_guard lock(g_audio.m);
    // Avoids a copy. The caller is left with the samples of the former clip, so it must be done
    // with its own.
    g_audio.clipPcm.swap(samples);
    g_audio.clipPos = 0;
    g_audio.clipPlaying = false;
    g_audio.clipId = fid;
}

// Decodes for a few milliseconds, but only once in a frame, even if several players ask.
void decodeOn() {
    constexpr double WORK = 3, WORK_AWAITED = 6, REST = 5; // ms
    static double restsUntil = 0;
    // The rest makes further calls in the same frame return here, so ten visible players cost no
    // more than one.
    if (!g_decoding.sound || preciseMs() < restsUntil) return;
    bool done = g_decoding.sound->decode(g_decoding.play ? WORK_AWAITED : WORK);
    restsUntil = preciseMs() + REST;
    if (!done) return;
    // Empties the slot first, so the next file can start.
    Decoding d = std::exchange(g_decoding, {});
    // Must come before load(), which swaps the samples away. A file without sound is stored too,
    // with ok false, so it isn't decoded again and again.
    if (!g_clips.count(d.fid)) g_clips[d.fid] = clipOf(d.sound->samples);
    if (d.play) {
        load(d.fid, d.sound->samples);
        // load() has left the clip paused, so a `from` of -1 switches it to playing.
        playLoaded(d.fid, d.from);
    }
    repaint();
}

// Covers both stages of waiting after a click: the download, then the decoding.
bool awaited(const std::string& fid) {
    return g_voicePlayWhenReady == fid || (g_decoding.play && g_decoding.fid == fid);
}

} // namespace

VoiceClip* clipFor(const std::string& fid) {
    if (auto dl = g_dl.find(fid); dl != g_dl.end()) dl->second.lastUse = GetTickCount();
    auto clip = g_clips.find(fid);
    if (clip != g_clips.end()) return &clip->second;
    if (dlOf(fid).state == DL_NONE) {
        // Marked before the request, so that the finished download isn't taken for a picture.
        g_rawWanted.insert(fid);
        requestPreview(fid, true);
    }
    if (dlOf(fid).state != DL_READY) return nullptr;
    // If another file holds the slot, this one waits; its player asks again when it is next drawn.
    if (!g_decoding.sound) g_decoding = {fid, std::make_unique<OggOpus>(dlOf(fid).bytes)};
    decodeOn();
    // Looked up again because decodeOn() may just have finished this clip, or worked on a
    // different one.
    clip = g_clips.find(fid);
    return clip == g_clips.end() ? nullptr : &clip->second;
}

void decodeAwaited() {
    if (g_decoding.play) decodeOn();
    g_animating |= g_decoding.play; // in the next frame it goes on
}

void voicePlay(const std::string& fid, float pos) {
    g_clipUsed = GetTickCount();
    g_voicePlayWhenReady.clear(); // only the last click counts
    // Drops a decoding that was to be played. One that only makes a waveform may go on.
    if (g_decoding.play) g_decoding = {};
    if (playLoaded(fid, pos)) return;

    const Dl& dl = dlOf(fid);
    if (dl.state == DL_READY && !dl.bytes.empty()) {
        // Takes the slot even from a file that is decoded for its waveform. That one starts over
        // when its player asks again.
        g_decoding = {fid, std::make_unique<OggOpus>(dl.bytes), true, pos};
        decodeAwaited();
    } else {
        g_voicePlayWhenReady = fid;
        g_rawWanted.insert(fid);
        // A download that is already running is left alone; the mark above is enough to have it
        // played.
        if (dl.state != DL_LOADING) startDownload(fid);
    }
    repaint();
}

void voicePause() {
    g_voicePlayWhenReady.clear();
    // The decoding itself is kept, and from now on only yields the waveform.
    g_decoding.play = false;
    std::lock_guard lock(g_audio.m);
    g_audio.clipPlaying = false;
}

void voiceStop() {
    // Takes and releases the lock itself, so it has to come before the lock below.
    voicePause();
    g_decoding = {};
    std::lock_guard lock(g_audio.m);
    g_audio.clipId.clear();
    std::vector<int16_t>().swap(g_audio.clipPcm); // frees the memory, unlike clear()
    g_audio.clipPos = 0;
}

// ---- the player ----

namespace {

struct Progress {
    bool playing = false;
    float part = 0; // position in the clip, from 0 to 1
};

Progress progressOf(const std::string& fid) {
    std::lock_guard lock(g_audio.m);
    // The default result, paused at 0, stands for each file that isn't loaded. The test for empty
    // samples also prevents a division by zero.
    if (g_audio.clipId != fid || g_audio.clipPcm.empty()) return {};
    return {g_audio.clipPlaying, float(g_audio.clipPos) / float(g_audio.clipPcm.size())};
}

void playButton(const std::string& fid, RECT r, const VoiceClip* clip, bool broken, bool playing) {
    float half = (r.right - r.left) / 2.0f;
    fillCircle(r.left + half, r.top + half, half, mix(C.accent, WHITE, 0.12f * hovT(r)));
    const auto play = [fid] {
        // A second click while waiting is ignored, because voicePlay() would throw away what is
        // decoded so far and start again.
        if (!awaited(fid)) voicePlay(fid, -1);
    };
    // Also while the clip is loading, because otherwise the toolbar could open over the button.
    if (!broken) hit(r, about(fid, play));
    if (!broken && (!clip || awaited(fid))) return typingDots(r.left + px(8), r.top + px(18), WHITE);
    icon(playing ? Ic::Pause : Ic::Play, r.left + (playing ? 10 : 11) * g_dpi, r.top + 10 * g_dpi, 16 * g_dpi, WHITE);
    if (!broken) tip(r, playing ? L"Pause" : L"Play");
}

bool g_volumeTurned = false; // to be saved when the user releases the slider

void volumeSlider(RECT r) {
    icon(Ic::Volume2, r.left - 21 * g_dpi, r.top + 5 * g_dpi, 16 * g_dpi, C.textMuted);
    // The preference is twice the slider's value: 0.5 in the middle means 1, shown as 100%.
    slider(r, g_prefs.vmvol / 2, [](float value) {
        g_prefs.vmvol = value * 2;
        g_audio.followPrefs();
        g_volumeTurned = true;
    });
    // Saves once after the release instead of at each movement. The exchange clears the flag, so
    // other players in the frame don't save again.
    if (!g_ctx->mouseDown && std::exchange(g_volumeTurned, false)) savePrefs();
    tip(r, L"Volume " + std::to_wstring(int(g_prefs.vmvol * 100 + 0.5f)) + L"%");
}

void waveform(const std::string& fid, RECT r, const VoiceClip* clip, const Progress& now) {
    float pitch = float(r.right - r.left) / BARS, height = float(r.bottom - r.top);
    if (pitch <= 0) return;
    // In a space 440 wide the pitch is 10, each bar is 6 wide, and 2 stay free on either side.
    int width = std::max(int(0.6f * pitch), 1);
    COLORREF heard = C.light ? C.accent : C.accentHover, ahead = mix(C.textMuted, C.nav, 0.25f);
    for (int i = 0; i < BARS; i++) {
        float value = clip ? clip->bars[size_t(i)] : sinf(0.9f * i) * 0.2f + 0.25f; // a regular wave while it loads
        float h = std::max(value * height, 3 * g_dpi);
        int left = int(r.left + (i + 0.2f) * pitch), top = r.top + int((height - h) / 2);
        // A bar counts as heard once its middle is reached: at 0.5 these are the first 22 of 44,
        // at 0 none.
        bool past = now.part >= (i + 0.5f) / BARS;
        fillR({left, top, left + width, top + int(h)}, 1.5f * g_dpi, past ? heard : ahead);
    }
    if (!clip) return;
    hit(r, about(fid, [fid](const RECT& r) {
            voicePlay(fid, std::clamp(float(g_mainCtx.mouse.x - r.left) / (r.right - r.left), 0.0f, 1.0f));
        }));
    tip(r, L"Click to jump");
}

} // namespace

// A clip that is loaded but paused isn't stopped.
void voiceGone(const std::vector<Att>& files) {
    for (const Att& att : files)
        if (awaited(att.fid) || progressOf(att.fid).playing) voiceStop();
}

void drawVoiceAtt(const Att& att, RECT r) {
    const VoiceClip* clip = clipFor(att.fid);
    // Broken means decoded without any sound, or, while there is no clip, a failed download.
    bool broken = clip ? !clip->ok : dlOf(att.fid).state == DL_FAILED;
    if (broken) clip = nullptr;
    // Read after clipFor(), which may finish the decoding and start the clip.
    Progress now = progressOf(att.fid);
    fillR(r, 14 * g_dpi, C.nav);
    strokeR(r, 14 * g_dpi, C.alt);

    int x = r.left + px(11), y = r.top + px(11), middle = (r.top + r.bottom) / 2;
    playButton(att.fid, {x, y, x + px(36), y + px(36)}, clip, broken, now.playing);

    // From here x moves left from the right edge: download button, volume, time. The waveform gets
    // what remains.
    x = r.right - px(42);
    iconButton({x, middle - px(15), x + px(30), middle + px(15)}, Ic::Download,
               about(att.fid, [att] { saveAttachment(att); }), false, 0, L"Download", 16);
    x -= px(70);
    volumeSlider({x, middle - px(13), x + px(62), middle + px(13)});
    x -= px(26);

    std::wstring time = broken ? L"Can't play" : fmtClock(0);
    // An untouched clip shows its whole length, a started one its position: 10000 ms at 0.25 gives
    // 2500 ms.
    if (clip) time = fmtClock(now.playing || now.part > 0 ? int(float(clip->ms) * now.part) : clip->ms);
    int timeWidth = std::max(px(48), textSize(F[FONT_LABEL], time));
    txt(time, {x - px(2) - timeWidth, r.top, x - px(2), r.bottom}, F[FONT_LABEL], now.playing ? C.text : C.textDim,
        TEXT_RIGHT);
    waveform(att.fid, {r.left + px(58), r.top + px(12), x - px(8) - timeWidth, r.top + px(46)}, clip, now);
    // Asks for further frames, so that the bars and the time keep up with the sound.
    if (now.playing) g_animating = true;
}
