// The sound engine: microphone, playback, interface sounds, and voice over UDP. Its codec and mixer are in sound/.
// Called by calls, the player of voice messages, the session, and everything that plays an interface sound. UI thread,
// except where noted.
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
    CHIME_JOINED = 0,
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

// Each group of sounds has a switch and a volume in the settings: a bit of the preference `sfx`, and a place in `sfxv`.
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

// lParam of NOTICE_NO_MICROPHONE and NOTICE_NO_SPEAKERS.
enum DeviceTrouble {
    DEVICE_MISSING = 0,
    DEVICE_MISSING_FOR_CLIP = 1, // the user has pressed play but hears nothing
    DEVICE_REPLACED = 2,         // the chosen device is missing, and the default one is used instead
    DEVICE_ENDED_RECORDING = 3,  // unplugged while recording a voice message
    DEVICE_MUTED = 4,            // muted in the system's settings, or by a key of the computer
    DEVICE_BACK = 5,             // the trouble that was reported before is over
};

struct Audio {
    Audio();
    ~Audio(); // after stopCapture and stopPlayback, when the sound threads have ended

    // These don't block. A stopped device neither records nor plays from then on, even if it takes long to close.
    void startCapture(bool call); // `call` false: a microphone test. A call takes over a running test
    void stopCapture();
    void startPlayback();
    void stopPlayback();
    void deviceChosen(bool input);      // switches to the device that `indev` or `outdev` names now
    void clearSpeakers();               // drops all voice that has not been played yet
    void chime(int sound, bool force);  // `force` ignores the switches in the settings. Only while playback runs
    bool speaking(long long uid);       // heard within the last quarter second; for myself: being sent
    bool isSilencedByMe(long long uid); // muted by me, or volume set to 0 %

    // Receive one frame of a person's voice. Called by the network and UDP threads; they never block.
    void onVoiceSeq(long long uid, uint32_t seq, const std::string& frame);
    void onVoice(long long uid, const std::string& frame, const std::string& codec);

    std::atomic<float> level{-90.0f};       // of the microphone, in dB; also while muted and in a test
    std::atomic<bool> talking{false};       // my voice is being sent
    std::atomic<bool> mutedBySystem{false}; // the microphone, in the system's settings
    std::atomic<bool> forVoice{false};      // the microphone is open for a call; false while the connection is lost
    DeviceTurns capturing;                  // ends by itself if there is no microphone and none can appear
    DeviceTurns playing;
    std::atomic<bool> stopWhenIdle{false}; // end playback when there is nothing left to play; cleared by startPlayback

    // Copies of the preferences for the sound threads.
    struct {
        std::atomic<float> insens, invol, outvol, vmvol;
        std::atomic<bool> ptt, mute, deaf;
        std::atomic<int> pttkey, vkbps;
    } prefs;
    void followPrefs(); // copies the preferences now, and from then on whenever they are saved

    std::mutex m;                     // guards everything below
    std::set<long long> localMute;    // people that I have muted for myself
    std::map<long long, float> gains; // volume of each person from 0 to 2; 1 if missing
    std::vector<int16_t> clipPcm;     // the loaded voice message, 48 kHz mono
    size_t clipPos = 0;
    bool clipPlaying = false;
    std::string clipId; // its file id
    const std::unique_ptr<sound::Mixer> mixer;
    double mixedAt = 0; // preciseMs() when the last block was mixed
};
extern Audio g_audio;

extern std::atomic<uint32_t> g_micFailAt; // tick of the last failure to open a microphone; 0 after a success

// Asks the sound server, which takes a moment. If the server hangs, returns the previous list. UI thread.
std::vector<std::wstring> audioDeviceNames(bool input);

// Any thread. Finds the device that `indev` or `outdev` names; -1 if that is the default device, or missing.
int audioDeviceAmong(const std::vector<std::wstring>& names, const std::string& name);
QvWave* openAudioDevice(bool input, const std::string& chosen, void* event); // mono, 48 kHz; see qv::openSoundDevice

// Sends and receives voice as encrypted datagrams. Until the service has answered one, and when it no longer answers,
// voice is sent through the session instead; while an answer is late, both ways.
class UdpVoice {
public:
    UdpVoice();
    ~UdpVoice();

    // Stops a running transport first. Does nothing else without an address, or if the token or key is malformed.
    void start(const sockaddr_storage& address, socklen_t length, const std::string& tokenHex,
               const std::string& keyHex);
    void stop();

    bool send(uint32_t seq, const std::string& frame); // any thread; false: the caller must send it through the session
    bool carries();                                    // any thread; whether send() would return true now

private:
    void run();
    int greet();
    void receive();

    std::atomic<bool> running{false};
    std::thread thread;
    std::mutex m; // guards socket and route; the thread may use the socket without it
    int socket = -1;
    std::unique_ptr<sound::UdpRoute> route;
};
extern UdpVoice g_udpv;
