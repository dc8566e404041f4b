// Packets that must not wait for the UI thread: voice, screen frames and answers that measure the connection.
#include <climits>

#include "app/packets/dispatcher.h"
#include "base/text.h"
#include "net/session.h"
#include "platform/platform.h"
#include "settings/signout.h"
#include "voice/audio.h"
#include "voice/share.h"

static int number(const Pkt& p, const char* key) { return int(std::clamp<long long>(toI(p.g(key)), INT_MIN, INT_MAX)); }

static void voiceFrame(const Pkt& p) {
    std::string sequence = p.g("q"), codec = p.g("c"); // "o": Opus
    if (!sequence.empty() && codec == "o") g_audio.onVoiceSeq(toI(p.g("u")), uint32_t(toI(sequence)), p.g("d"));
    else g_audio.onVoice(toI(p.g("u")), p.g("d"), codec);
}

static void screenFrame(Pkt& p) {
    std::string data;
    if (!p.records.empty())
        if (auto d = p.records[0].find("d"); d != p.records[0].end()) data = std::move(d->second);
    if (g_net.svAckOn) { // acknowledges all bytes that have come so far
        long long total = g_net.svRecvBytes += (long long)data.size();
        g_net.send(Pkt{"sack", {}}.s("n", total));
    }
    queueScreenFrame(
        {toI(p.g("u")), std::move(data), number(p, "w"), number(p, "h"), number(p, "n"), p.g("c"), p.g("k") == "1"});
}

static void roundTrip(const std::string& sentAt) {
    if (sentAt.empty()) return;
    g_caster.ponged(DWORD(toI(sentAt)));
    const DWORD sentTick = DWORD(toI(sentAt)), ms = GetTickCount() - sentTick;
    // Ignores times that lie in the future, for which `ms` is huge, or more than a minute ago.
    if (ms < 60000) {
        g_net.pingMs = int(ms);
        g_net.answeredPing = sentTick;
    }
}

bool packetFilter(Pkt& p) {
    if (p.type == "va") voiceFrame(p);
    else if (p.type == "sv") screenFrame(p);
    else if (p.type == "sack") g_net.svAcked((unsigned long long)toI(p.g("n")));
    else if (p.type == "pong" && p.g("t") != RECEIPT) roundTrip(p.g("t"));
    else if (p.type == "stream_rate") g_caster.kbps = number(p, "kbps");
    else if (p.type == "stream_key") g_caster.keyWanted = true;
    else return p.type == "stream_codec"; // it can only ask for JPEG, which every frame is
    return true;
}
