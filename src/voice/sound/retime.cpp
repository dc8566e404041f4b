#include "voice/sound/retime.h"

#include <algorithm>
#include <cmath>

namespace sound {

static const int SEAM = FRAME - LONGEST_PERIOD; // length of the crossfade in samples

Period periodOf(const Samples& frame, int longest) {
    const int16_t* at = frame.data();
    constexpr float LONGER_IS_BETTER = 0.03f / LONGEST_PERIOD; // if equally alike: fewer cuts are needed
    auto worth = [](Period period) { return period.likeness + LONGER_IS_BETTER * float(period.samples); };
    Period best;
    for (int period = SHORTEST_PERIOD; period <= std::min(longest, LONGEST_PERIOD); period += 2) {
        float both = 0, first = 1, second = 1; // not 0, by which silence would be divided
        for (int i = 0; i < SEAM; i += 4) {    // every fourth sample is enough for the pitch
            const float a = at[i], b = at[i + period];
            both += a * b;
            first += a * a;
            second += b * b;
        }
        const Period tried{period, both / std::sqrt(first * second)};
        if (worth(tried) > worth(best)) best = tried;
    }
    return best;
}

// Jumps from position `from` to position `to`, with a crossfade.
static void leap(Samples& frame, int from, int to) {
    Samples out(frame.begin(), frame.begin() + from);
    for (int i = 0; i < SEAM; i++) out.push_back(int16_t((frame[from + i] * (SEAM - i) + frame[to + i] * i) / SEAM));
    out.insert(out.end(), frame.begin() + to + SEAM, frame.end());
    frame.swap(out);
}

void shorten(Samples& frame, int period) { leap(frame, 0, period); }
void lengthen(Samples& frame, int period) { leap(frame, period, 0); }

} // namespace sound
