#include "voice/oggopus.h"

#include <opus/opus.h>

#include "ui/anim.h"

static const size_t MOST_SAMPLES = 28'800'000; // ten minutes; a tiny file can claim to last for hours
static const int LONGEST_PACKET = 5760;        // samples, 120 ms

OggOpus::OggOpus(std::string bytes) : file(std::move(bytes)) {
    int error = 0;
    decoder = opus_decoder_create(48000, 1, &error);
    ended = !decoder;
}

OggOpus::~OggOpus() {
    if (decoder) opus_decoder_destroy(decoder);
}

bool OggOpus::decode(double ms) {
    for (double end = preciseMs() + ms; !ended && preciseMs() < end;) {
        if (sizes < sizesEnd) takeSegment();
        else if (!openPage()) finish();
    }
    return ended;
}

// A page begins with 27 bytes, the last of which is the number of segments. Their sizes follow, then the segments.
bool OggOpus::openPage() {
    const size_t header = 27;
    if (at + header > file.size() || file.compare(at, 4, "OggS")) return false;
    sizes = at + header;
    sizesEnd = at = sizes + (unsigned char)file[sizes - 1];
    return at <= file.size();
}

// A packet ends with the first segment of less than 255 bytes, which may be in the next page.
void OggOpus::takeSegment() {
    const size_t full = 255, size = (unsigned char)file[sizes++];
    if (at + size > file.size()) { // the file is cut off; keep what was decoded so far
        ended = true;
        return;
    }
    packet.append(file, at, size);
    at += size;
    if (size == full) return;
    takePacket();
    packet.clear();
    packets++;
}

// Packets of another codec or with several streams (surround sound) would be decoded into loud noise.
static bool isOneOpusStream(const std::string& head) {
    const size_t CHANNELS = 9, MAPPING = 18, STREAMS = 19;
    if (head.size() <= MAPPING || !head.starts_with("OpusHead") || head[CHANNELS] < 1 || head[CHANNELS] > 2)
        return false;
    return head[MAPPING] == 0 || (head.size() > STREAMS && head[STREAMS] == 1);
}

// The first packet describes the stream, the second one contains tags. Empty ones are skipped, or the decoder would
// fill in sound as for a lost packet.
void OggOpus::takePacket() {
    const auto* bytes = reinterpret_cast<const unsigned char*>(packet.data());
    if (packets == 0) {
        if (!isOneOpusStream(packet)) return finish();
        preSkip = bytes[10] | bytes[11] << 8;
    }
    if (packets < 2 || packet.empty()) return;
    int16_t sound[LONGEST_PACKET];
    int n = opus_decode(decoder, bytes, opus_int32(packet.size()), sound, LONGEST_PACKET, 0);
    if (n > 0) samples.insert(samples.end(), sound, sound + std::min(size_t(n), MOST_SAMPLES - samples.size()));
    if (samples.size() == MOST_SAMPLES) finish();
}

void OggOpus::finish() {
    ended = true;
    if (preSkip < samples.size()) samples.erase(samples.begin(), samples.begin() + long(preSkip));
}
