#include "voice/sound/wav.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sound {

static uint32_t little(std::string_view bytes, size_t at, size_t size) {
    uint32_t value = 0;
    for (size_t i = 0; i < size && at + i < bytes.size(); i++) value |= uint32_t((unsigned char)bytes[at + i]) << 8 * i;
    return value;
}

// Returns the contents of a chunk, up to the end of the file: programs that write to a pipe state too large a size.
static std::string_view chunk(std::string_view file, std::string_view name) {
    for (size_t at = 12; at + 8 <= file.size();) {
        const size_t size = little(file, at + 4, 4);
        if (file.substr(at, 4) == name) return file.substr(at + 8, size);
        at += 8 + size + size % 2; // 8: its name and size; the length is padded to an even one
    }
    return {};
}

static std::vector<float> mono(std::string_view data, size_t channels) {
    std::vector<float> out(data.size() / 2 / channels);
    for (size_t i = 0; i < out.size() * channels; i++)
        out[i / channels] += int16_t(little(data, 2 * i, 2)) / float(channels);
    return out;
}

// The resampling filter is a sinc under a raised cosine. One half is stored: WAVES half-waves of FINE steps each.
static const int WAVES = 8, FINE = 256;

static std::vector<float> lowPass() {
    std::vector<float> weights{1};
    for (int i = 1; i <= WAVES * FINE; i++) {
        const float x = std::numbers::pi_v<float> * float(i) / FINE;
        weights.push_back(std::sin(x) / x * (1 + std::cos(x / WAVES)) / 2);
    }
    return weights;
}

static Samples resampled(const std::vector<float>& in, uint32_t rate) {
    const std::vector<float> weights = lowPass();
    const double stride = double(rate) / RATE, width = std::max(1.0, stride); // filters out what 48 kHz can't hold
    Samples out(in.size() * RATE / rate);
    for (size_t i = 0; i < out.size(); i++) {
        const double middle = double(i) * stride;
        const size_t from = size_t(std::max(0.0, std::ceil(middle - WAVES * width)));
        const size_t to = std::min(in.size() - 1, size_t(middle + WAVES * width));
        float sum = 0;
        for (size_t k = from; k <= to; k++) sum += in[k] * weights[size_t(std::abs(double(k) - middle) / width * FINE)];
        out[i] = limited(std::round(sum / float(width)));
    }
    return out;
}

Samples readWav(std::string_view file, int longestSeconds) {
    constexpr uint32_t PCM = 1, EXTENSIBLE = 0xFFFE; // EXTENSIBLE: the real kind is at byte 24
    if (file.size() < 12 || !file.starts_with("RIFF") || file.substr(8, 4) != "WAVE") return {};
    const std::string_view format = chunk(file, "fmt "), data = chunk(file, "data");
    const uint32_t kind = little(format, little(format, 0, 2) == EXTENSIBLE ? 24 : 0, 2);
    const uint32_t channels = little(format, 2, 2), rate = little(format, 4, 4), bits = little(format, 14, 2);
    if (kind != PCM || bits != 16 || channels < 1 || channels > 8 || rate < 4000 || rate > 192000) return {};
    if (data.size() / 2 / channels > size_t(longestSeconds) * rate) return {};
    return resampled(mono(data, channels), rate);
}

} // namespace sound
