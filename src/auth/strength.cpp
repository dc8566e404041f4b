// The strength meter below a new password.
#include "auth/password.h"
#include "ui/ink.h"
#include "ui/ui.h"

// Lights `score` of the four segments, 0 to 4. With its 3 gaps of 6 the bar is 110 narrower than
// `w`, so it ends 6 before the level's name: at a scale of 1 and w = 400, it ends at 290 and the
// name begins at 296.
static void strengthBar(int x, int y, int w, int score, COLORREF colour) {
    constexpr unsigned long long LIT = 0x7be04c1d95a2f638; // see rectKey
    const int gap = px(6), h = px(5), segment = (w - px(128)) / 4;
    for (int i = 0; i < 4; i++) {
        int left = x + i * (segment + gap);
        // The key comes from the segment's own rectangle, so each one grows separately when the
        // score changes.
        float lit = animTo(rectKey({left, y, left + segment, y + h}) ^ LIT, i < score, 200);
        fillRF(left, y, segment, h, 2.5f * g_dpi, mix(C.raised, C.border, 0.5f));
        if (lit > 0.01f) fillRF(left, y, segment * lit, h, 2.5f * g_dpi, colour);
    }
}

void strengthMeter(int x, int y, int w, const std::string& password, const std::string& username,
                   const std::string& email) {
    const struct {
        const wchar_t* name;
        COLORREF colour;
    } LEVELS[] = {{L"Too weak", RED}, {L"Weak", RED}, {L"Okay", AMBER}, {L"Good", C.accent}, {L"Strong", GREEN}};
    PwCheck check = pwStrength(password, username, email);
    // The score must be 0 to 4, one for each entry of LEVELS.
    const auto& level = LEVELS[check.score];
    bool typed = !password.empty();
    strengthBar(x, y + px(6), w, typed ? check.score : 0, level.colour);
    if (typed) txt(level.name, {x + w - px(104), y, x + w, y + px(18)}, F[FONT_LABEL], ink(level.colour), TEXT_RIGHT);

    const struct {
        const wchar_t* text;
        bool met;
        bool advice = false;
    } LINES[] = {{L"8+ characters", check.len8},
                 {L"3 of: a-z, A-Z, 0-9, symbol", check.threeKinds},
                 {L"Not common or your name", check.notCommon},
                 {L"12+ for extra safety", password.size() >= 12, true}};
    for (int i = 0; i < 4; i++) {
        const auto& line = LINES[i];
        // Fills two columns row by row: i = 3 goes to the right column, 40 below the top.
        int left = x + i % 2 * (w / 2), top = y + px(i < 2 ? 20 : 40);
        // Advice that isn't met stays as muted as before typing, while an unmet requirement gets
        // textDim.
        COLORREF colour = typed && line.met ? ink(GREEN) : typed && !line.advice ? C.textDim : C.textMuted;
        if (typed && line.met) icon(Ic::Check, left, top + 2 * g_dpi, 13 * g_dpi, colour);
        else fillCircle(left + 6.5f * g_dpi, top + 8.5f * g_dpi, 2.5f * g_dpi, colour);
        txt(line.text, {left + px(18), top, x + (i % 2 + 1) * (w / 2), top + px(18)}, F[FONT_CAPTION], colour);
    }
}
