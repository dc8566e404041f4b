// Sound devices: buffers of 16-bit samples are queued, a device fills or plays them and signals an event for each.
// The microphone, playback and voice-message threads come in.
// A queued header belongs to the device until its WHDR_DONE flag is set.
#pragma once
#include "platform/types.h"

enum : MMRESULT { MMSYSERR_NOERROR = 0, MMSYSERR_BADDEVICEID = 2 };
enum : UINT { WAVE_MAPPER = 0xFFFFFFFF }; // the default device
enum : DWORD { WHDR_DONE = 1, WHDR_PREPARED = 2, CALLBACK_EVENT = 0x50000, WAVE_FORMAT_PCM = 1 };

struct WAVEHDR {
    char* lpData = nullptr;
    DWORD dwBufferLength = 0, dwBytesRecorded = 0;
    DWORD_PTR dwUser = 0;
    DWORD dwFlags = 0, dwLoops = 0;
    WAVEHDR* lpNext = nullptr;
    DWORD_PTR reserved = 0;
};
struct WAVEFORMATEX {
    WORD wFormatTag = WAVE_FORMAT_PCM, nChannels = 1;
    DWORD nSamplesPerSec = 48000, nAvgBytesPerSec = 96000;
    WORD nBlockAlign = 2, wBitsPerSample = 16, cbSize = 0;
};
struct WAVEINCAPSW {
    WORD wMid, wPid;
    UINT vDriverVersion;
    wchar_t szPname[32];
    DWORD dwFormats;
    WORD wChannels, wReserved1;
};
struct WAVEOUTCAPSW {
    WORD wMid, wPid;
    UINT vDriverVersion;
    wchar_t szPname[32];
    DWORD dwFormats;
    WORD wChannels, wReserved1;
    DWORD dwSupport;
};

UINT waveInGetNumDevs();
UINT waveOutGetNumDevs();
MMRESULT waveInGetDevCapsW(UINT_PTR index, WAVEINCAPSW* caps, UINT size);
MMRESULT waveOutGetDevCapsW(UINT_PTR index, WAVEOUTCAPSW* caps, UINT size);
// The callback is always an event handle. A capture device waits for waveInStart, a playback device runs at once.
MMRESULT waveInOpen(HWAVEIN* out, UINT index, const WAVEFORMATEX* f, DWORD_PTR callback, DWORD_PTR instance,
                    DWORD flags);
MMRESULT waveOutOpen(HWAVEOUT* out, UINT index, const WAVEFORMATEX* f, DWORD_PTR callback, DWORD_PTR instance,
                     DWORD flags);
MMRESULT waveInPrepareHeader(HWAVEIN d, WAVEHDR* h, UINT size);
MMRESULT waveOutPrepareHeader(HWAVEOUT d, WAVEHDR* h, UINT size);
MMRESULT waveInUnprepareHeader(HWAVEIN d, WAVEHDR* h, UINT size);
MMRESULT waveOutUnprepareHeader(HWAVEOUT d, WAVEHDR* h, UINT size);
MMRESULT waveInAddBuffer(HWAVEIN d, WAVEHDR* h, UINT size);
MMRESULT waveOutWrite(HWAVEOUT d, WAVEHDR* h, UINT size);
MMRESULT waveInStart(HWAVEIN d);
MMRESULT waveInStop(HWAVEIN d);
MMRESULT waveInReset(HWAVEIN d); // hands every queued buffer back, empty
MMRESULT waveOutReset(HWAVEOUT d);
MMRESULT waveOutSetVolume(HWAVEOUT d, DWORD volume);
MMRESULT waveInClose(HWAVEIN d);
MMRESULT waveOutClose(HWAVEOUT d);
