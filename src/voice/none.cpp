// This build has no calls and no screen sharing: whoever asks for them gets silence, an empty room or "no".
#include "voice/audio.h"

void Audio::startCapture(bool) {}
void Audio::stopCapture() {}
void Audio::clearSpeakers() {}
void Audio::chime(int, bool) {}
bool Audio::speaking(long long) { return false; }
void Audio::onVoiceSeq(long long, uint32_t, const std::string&) {}
void Audio::onVoice(long long, const std::string&, const std::string&) {}

void UdpVoice::start(const sockaddr_storage&, socklen_t, const std::string&, const std::string&) {}
void UdpVoice::stop() {}
