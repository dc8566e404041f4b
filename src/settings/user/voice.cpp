// The page "Voice & video": devices and volumes, the microphone test, voice activity or push to talk, and screen share.
#include "settings/user/pages.h"

#include "base/text.h"
#include "settings/shortcuts.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"

namespace {

// ---- devices ----

const wchar_t* const DEFAULT_DEVICE = L"System default";

// Returns a reference, so that the same choice between input and output serves reading and
// writing. An empty name stands for the system's default device.
std::string& devicePref(bool input) { return input ? g_prefs.indev : g_prefs.outdev; }

void chooseDevice(bool input, const std::string& name) {
    if (devicePref(input) == name) return;
    // deviceChosen() is told only the direction, not the name, so the preference is set before the
    // call.
    devicePref(input) = name;
    if (input) g_micFailAt = 0; // the warning was about the other device
    g_audio.deviceChosen(input);
    prefChanged();
}

void offerDevices(bool input, RECT anchor) {
    std::vector<DdItem> items{{DEFAULT_DEVICE}};
    items[0].action = [input] { chooseDevice(input, ""); };
    int w = anchor.right - anchor.left;
    const std::vector<std::wstring> names = audioDeviceNames(input);
    for (const std::wstring& name : names) {
        // The list may become wider than its anchor. It keeps the right edge and grows to the
        // left, but stops px(16) from the window's left edge: with an anchor from 600 to 800 and a
        // widest entry of 308, it starts at 492.
        w = std::max(w, textSize(F[FONT_LABEL], name) + px(48)); // names often differ only at the end
        items.push_back({name});
        // Copies the name, because the vector of names is gone by the time an entry is clicked.
        items.back().action = [input, name] { chooseDevice(input, U(name)); };
    }
    w = std::min<int>(w, anchor.right - px(16));
    anchor.left = anchor.right - w;
    // The default entry comes first, so positions among the names shift by one: the name at 1 is
    // entry 2, and -1 for no match becomes entry 0.
    openDropdown(std::move(items), anchor, w, false, audioDeviceAmong(names, devicePref(input)) + 1); // 0: default
}

Row deviceRow(bool input, const wchar_t* title, const wchar_t* text) {
    const std::string& name = devicePref(input);
    // Shows the saved name without looking whether that device is present now.
    return Row(title, text).withSelect(name.empty() ? DEFAULT_DEVICE : W(name), [input](RECT anchor) {
        offerDevices(input, anchor);
    });
}

// ---- the level of the microphone ----

const float QUIETEST = -80; // dB at the left end of the bar

// Maps decibels to a place on the bar: -80 gives 0, -40 gives 0.5 and 0 gives 1. Values beyond the
// ends are clamped. sensitivityRow() holds the inverse, so change both together.
float shareOf(float decibels) { return std::clamp(1 - decibels / QUIETEST, 0.0f, 1.0f); }

// A call captures too, with forVoice set; only a capture without it counts as a test.
bool testing() { return g_audio.capturing && !g_audio.forVoice; }

void flipTest() {
    if (testing()) return stopMicrophoneTest();
    // Cleared before the new attempt, so that a failure it reports isn't wiped out.
    g_micFailAt = 0;
    g_audio.startCapture(false);
}

// Paints the level of the microphone: green if others would hear it, else amber. The mark shows the sensitivity.
void paintLevel(RECT r) {
    constexpr unsigned long long LEVEL = 0x4c0de5a1b7f3962d; // key of the animation
    float level = animTo(LEVEL, g_audio.capturing ? shareOf(g_audio.level) : 0, 260);
    // With push to talk there is no threshold: the mark is 0, and the key alone decides between
    // green and amber.
    float mark = g_prefs.ptt ? 0 : shareOf(g_prefs.insens);
    bool open = !g_prefs.ptt || GetAsyncKeyState(g_prefs.pttkey) < 0; // negative: the key is down
    int w = r.right - r.left, count = w / px(9);
    for (int i = 0; i < count; i++) {
        float at = (i + 0.5f) / count;
        // Spreads the segments so that the last one ends at the right edge: with w = 455 and a
        // scale of 1 there are 50, and the last starts at 450 and is 5 wide.
        int x = r.left + i * (w - px(5)) / (count - 1);
        // Segments above the level stay dim. With a level of 0.7 and a mark of 0.5, those below
        // 0.5 are amber and those from 0.5 to 0.7 green.
        COLORREF colour = at > level ? mix(cardColour(), C.border, 0.9f) : open && at >= mark ? GREEN : AMBER;
        fillR({x, r.top + px(4), x + px(5), r.bottom - px(4)}, 2.5f * g_dpi, colour);
    }
    if (int x = r.left + int(mark * (w - px(3))); !g_prefs.ptt) fillR({x, r.top, x + px(3), r.bottom}, g_dpi, C.text);
    // Keeps frames coming while the microphone runs, since the level changes without any input
    // from the user.
    if (g_audio.capturing) g_animating = true;
}

Row testRow() {
    Row row(L"Microphone test", g_myVoice   ? L"You're in a call: the bar shows your microphone."
                                : testing() ? L"Say something. Green is what others would hear."
                                            : L"See whether your microphone picks you up.");
    if (g_audio.mutedBySystem) row.withWarning(L"Your system has muted this microphone. Check its sound settings.");
    if (g_micFailAt) row.withWarning(L"No microphone could be opened. Plug one in, or pick another.");
    // No button during a call: testing() is false then, so flipTest() would start a second capture
    // instead of stopping one.
    if (!g_myVoice)
        row.withButton(testing() ? L"Stop" : L"Test", testing() ? BtnKind::Neutral : BtnKind::Accent, flipTest, true,
                       testing() ? Ic::Square : Ic::Mic);
    return row.withBelow(px(28), paintLevel);
}

// ---- voice activity or push to talk ----

void chooseMode(int mode) {
    g_prefs.ptt = mode == 1; // the second segment
    // The row that records a key disappears with voice activity, so a recording must not stay
    // active behind it.
    g_capturePtt = false;
    prefChanged();
}

Row modeRow() {
    return Row(L"Input mode", g_prefs.ptt ? L"You're heard while you hold a key." : L"You're heard when you speak.")
        .withSegments({L"Voice activity", L"Push to talk"}, g_prefs.ptt, chooseMode);
}

Row sensitivityRow() {
    return Row(L"Sensitivity", L"Anything quieter than the mark isn't sent.")
        .withSlider(shareOf(g_prefs.insens), std::to_wstring(lroundf(g_prefs.insens)) + L" dB", [](float share) {
            // Turns the slider's share back into whole decibels: 0.5 becomes -40, and 0.33 becomes
            // -53.6 and is rounded to -54.
            g_prefs.insens = roundf(QUIETEST * (1 - share));
            prefChanged();
        });
}

Row keyRow() {
    Row row(L"Push-to-talk key", g_capturePtt ? L"Esc cancels." : L"Works while Quorvel is in front.");
    return withKeys(row, controlWidth(), keyLabel(g_prefs.pttkey), g_capturePtt, [] { g_capturePtt = !g_capturePtt; });
}

// ---- quality ----

Row bitRateRow() {
    const int LEAST = 24, MOST = 96, STEP = 8; // kbit/s
    return Row(L"Voice quality", L"Higher needs a better connection.")
        .withSlider(float(g_prefs.vkbps - LEAST) / (MOST - LEAST), std::to_wstring(g_prefs.vkbps) + L" kbps",
                    [](float share) {
                        // Snaps to steps of 8 from 24 to 96: a share of 0.5 is 4.5 steps, rounded
                        // to 5, which gives 64.
                        g_prefs.vkbps = LEAST + STEP * int(lroundf(share * (MOST - LEAST) / STEP));
                        prefChanged();
                    });
}

Row segmentsRow(const wchar_t* title, const wchar_t* text, int Prefs::*pref, std::vector<int> values,
                const wchar_t* unit) {
    std::vector<std::wstring> labels;
    for (int value : values) labels.push_back(std::to_wstring(value) + unit);
    // A saved value that isn't offered gives an index one past the last, so it matches no segment:
    // 720 among 480, 720 and 1080 gives 1, but 900 gives 3.
    int chosen = int(std::ranges::find(values, g_prefs.*pref) - values.begin());
    return Row(title, text).withSegments(labels, chosen, [pref, values](int i) {
        g_prefs.*pref = values[i];
        prefChanged();
    });
}

} // namespace

void stopMicrophoneTest() {
    // Also called when the settings are covered or left, so the capture of a running call must be
    // left alone.
    if (testing()) g_audio.stopCapture();
}

void voicePage(PageColumn& col) {
    group(col, L"Microphone",
          {deviceRow(true, L"Input device", L"For calls and voice messages."),
           volumeRow(L"Input volume", L"How loud you are to others.", g_prefs.invol, 2), testRow(), modeRow(),
           g_prefs.ptt ? keyRow() : sensitivityRow(), bitRateRow()});
    group(col, L"Speakers",
          {deviceRow(false, L"Output device", L"For everything Quorvel plays."),
           volumeRow(L"Output volume", L"How loud others are in a call.", g_prefs.outvol, 2),
           volumeRow(L"Voice messages", L"How loud they are played.", g_prefs.vmvol, 2)});
    group(col, L"Screen share",
          {segmentsRow(L"Resolution", L"Your next share starts with this.", &Prefs::res, {480, 720, 1080}, L"p"),
           segmentsRow(L"Frames per second", L"More is smoother, fewer is lighter.", &Prefs::fps, {5, 10, 15, 30, 60},
                       L"")});
}
