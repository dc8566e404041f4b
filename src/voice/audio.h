// The sound engine: microphone, loudspeakers, interface sounds, and voice by UDP.
// Comes in here: calls start and stop it, everyone plays chimes, the session hands over what others say.
// Functions: UI thread, except those marked.
#pragma once
#include <atomic>
#include <cstdint>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include <sys/socket.h>

enum Chime {
    CHIME_JOINED = 0, // I joined voice
    CHIME_LEFT = 1,
    CHIME_OTHER_JOINED = 2,
    CHIME_OTHER_LEFT = 3,
    CHIME_MUTED = 4,
    CHIME_UNMUTED = 5,
    CHIME_RING = 6,
    CHIME_MESSAGE = 7,
    CHIME_DEAFENED = 8,
    CHIME_UNDEAFENED = 9,
    CHIME_SHARE_ON = 10,
    CHIME_SHARE_OFF = 11,
    CHIME_VIEWER_JOINED = 12,
    CHIME_VIEWER_LEFT = 13
};

struct Audio {
    void startCapture(bool call); // false: a microphone test. A call takes over a test that runs
    void stopCapture();
    void startPlayback();
    void stopPlayback();
    void clearSpeakers();              // forgets everyone whose voice is still to be played
    void chime(int sound, bool force); // as the sound settings allow; `force` skips their switches
    bool speaking(long long uid);      // heard within the last quarter second; for my own id, sent

    // Network and UDP thread: one frame of someone's voice. They never block.
    void onVoiceSeq(long long uid, uint32_t seq, const std::string& frame);
    void onVoice(long long uid, const std::string& frame, const std::string& codec);

    std::atomic<float> level{-90.0f};  // microphone, in dB
    std::atomic<bool> talking{false};  // my voice is being sent
    std::atomic<bool> forVoice{false}; // the microphone feeds a call
    std::atomic<bool> capturing{false};
    std::atomic<bool> playing{false};
    std::atomic<bool> stopWhenIdle{false}; // playback ends once nothing is left to play; startPlayback clears it
    std::thread micThread, outThread;

    std::mutex m;                     // guards the rest
    std::set<long long> localMute;    // whom I muted for myself
    std::map<long long, float> gains; // 0 to 2, 1 when absent
    std::vector<int16_t> clipPcm;     // the loaded voice message, 48 kHz mono
    size_t clipPos = 0;
    bool clipPlaying = false;
    std::string clipId; // its file id
};
extern Audio g_audio;

extern uint32_t g_micFailAt; // tick at which no microphone could be opened, 0 for never

// Voice by encrypted datagrams. While it is not running, voice travels inside the session.
struct UdpVoice {
    void start(const sockaddr_storage& address, socklen_t length, const std::string& tokenHex,
               const std::string& keyHex); // ends a running transport first
    void stop();
};
extern UdpVoice g_udpv;

int audioDeviceId(bool input); // the device of the settings, -1 for the default one
