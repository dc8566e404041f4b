// The sound engine: microphone, loudspeakers, interface sounds, and voice by UDP. Its mechanisms are in sound/.
// Calls start and stop it, everyone plays chimes, the session hands over what others say.
// Functions: UI thread, except those marked. A change of the preferences reaches the threads with savePrefs.
#pragma once
#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include <sys/socket.h>

#include "voice/soundthread.h"

namespace sound {
class Mixer;
class UdpRoute;
} // namespace sound

struct QvWave;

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
    CHIME_VIEWER_LEFT = 13,
    CHIME_COUNT
};

// Sounds are switched and turned up in groups: the bit in the preference `sfx`, the index into `sfxv`.
enum ChimeGroup {
    CHIMES_MY_VOICE = 0,
    CHIMES_OTHERS = 1,
    CHIMES_MUTE = 2,
    CHIMES_RING = 3,
    CHIMES_MESSAGES = 4,
    CHIMES_SHARE = 5,
    CHIMES_VIEWERS = 6,
    CHIME_GROUP_COUNT
};
ChimeGroup chimeGroup(int sound);

// lParam of NOTICE_NO_MICROPHONE and NOTICE_NO_SPEAKERS
enum DeviceTrouble {
    DEVICE_MISSING = 0,
    DEVICE_MISSING_FOR_CLIP = 1, // someone has pressed play, and hears nothing
    DEVICE_REPLACED = 2,         // the chosen one is not there, and the default one has taken over
    DEVICE_ENDED_RECORDING = 3,  // it was unplugged during a voice message
    DEVICE_MUTED = 4,            // in the system's sound settings, or by a key of the computer
    DEVICE_BACK = 5,             // what was told before is over
};

struct Audio {
    Audio();
    ~Audio(); // after stopCapture and stopPlayback, when the sound threads have ended

    // Nobody waits for a device: what is stopped takes and gives no sound from then on, and closes in its own time.
    void startCapture(bool call); // false: a microphone test. A call takes over a test that runs
    void stopCapture();
    void startPlayback();
    void stopPlayback();
    void deviceChosen(bool input);     // `indev` or `outdev` has changed: what runs moves there, a call tries again
    void clearSpeakers();              // forgets everyone whose voice is still to be played
    void chime(int sound, bool force); // as the sound settings allow; `force` skips their switches. Needs playback
    bool speaking(long long uid);      // heard within the last quarter second; for my own id, sent
    bool turnedOff(long long uid);     // muted for me, or his volume is 0 %

    // Network and UDP thread: one frame of someone's voice. They never block.
    void onVoiceSeq(long long uid, uint32_t seq, const std::string& frame);
    void onVoice(long long uid, const std::string& frame, const std::string& codec);

    std::atomic<float> level{-90.0f};  // microphone, in dB; also while muted and in a test
    std::atomic<bool> talking{false};  // my voice is being sent
    std::atomic<bool> unheard{false};  // the system has muted the microphone that is open
    std::atomic<bool> forVoice{false}; // the microphone feeds a call; not while the connection is lost
    DeviceTurns capturing;             // ends by itself when there is no microphone, and none can come
    DeviceTurns playing;
    std::atomic<bool> stopWhenIdle{false}; // playback ends once nothing is left to play; startPlayback clears it

    // What the two threads know of the preferences.
    struct {
        std::atomic<float> insens, invol, outvol, vmvol;
        std::atomic<bool> ptt, mute, deaf;
        std::atomic<int> pttkey, vkbps;
    } prefs;
    void followPrefs(); // from now on

    std::mutex m;                     // guards the rest
    std::set<long long> localMute;    // whom I muted for myself
    std::map<long long, float> gains; // 0 to 2, 1 when absent
    std::vector<int16_t> clipPcm;     // the loaded voice message, 48 kHz mono
    size_t clipPos = 0;
    bool clipPlaying = false;
    std::string clipId; // its file id
    const std::unique_ptr<sound::Mixer> mixer;
    double mixedAt = 0; // preciseMs() of the last block
};
extern Audio g_audio;

extern std::atomic<uint32_t> g_micFailAt; // tick at which no microphone could be opened, 0 when one was since

// Asks the sound server, which takes a moment. One that hangs gives those that were there before. UI thread.
std::vector<std::wstring> audioDeviceNames(bool input);

// Any thread. A name is one that `indev` or `outdev` holds; its number among the others is -1 for the default one.
int audioDeviceAmong(const std::vector<std::wstring>& names, const std::string& name);
QvWave* openAudioDevice(bool input, const std::string& chosen, void* event); // mono, 48 kHz; see qv::openSoundDevice

// Voice by encrypted datagrams. Until the service has answered one, and when it no longer does, voice travels inside
// the session; while that is in doubt, it goes both ways.
class UdpVoice {
public:
    UdpVoice();
    ~UdpVoice();

    // Ends a running transport first. Without an address, or with a malformed token or key, nothing starts.
    void start(const sockaddr_storage& address, socklen_t length, const std::string& tokenHex,
               const std::string& keyHex);
    void stop();

    bool send(uint32_t seq, const std::string& frame); // any thread; false: it has to go through the session, too
    bool carries();                                    // any thread; whether send would succeed now

private:
    void run();
    int greet();
    void receive();

    std::atomic<bool> running{false};
    std::thread thread;
    std::mutex m; // guards the two below; the thread may use the socket without it
    int socket = -1;
    std::unique_ptr<sound::UdpRoute> route;
};
extern UdpVoice g_udpv;
