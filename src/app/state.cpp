// The global objects whose order matters. Every other global is defined in its owner's file.
//
// They are constructed from top to bottom and destroyed at exit from bottom to top. So each stands below those that it
// uses: the connection outlives everything that may still hold a packet, and objects that keep callbacks or pictures
// are destroyed before what these refer to. By then shutDown() has ended all threads.
#include "app/shell.h"
#include "auth/captcha.h"
#include "messages/composer/attached.h"
#include "messages/composer/recorder.h"
#include "messages/composer/upload.h"
#include "modals/ad.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/caches.h"
#include "store/messages.h"
#include "ui/anim.h"
#include "ui/crop.h"
#include "ui/draw.h"
#include "ui/fields.h"
#include "ui/frame.h"
#include "ui/overlay.h"
#include "ui/settings_kit.h"
#include "ui/text.h"
#include "voice/audio.h"
#include "voice/share.h"

Net g_net;
UiCtx g_mainCtx;
UiCtx* g_ctx = &g_mainCtx;
EditSlot g_f[FIELD_COUNT];
std::map<COLORREF, std::unique_ptr<QvGdi>> g_brushes;
std::map<long long, ChanState> g_chan;
Audio g_audio;
UdpVoice g_udpv;
ShareHost g_caster;
std::vector<PendingFile> g_pending;
UploadJob g_up;
std::vector<SmallUpload> g_small;
CropState g_crop;
std::map<std::string, Dl> g_dl;
std::vector<Overlay*> g_overlays;
std::mutex g_ovFrM;
std::vector<HWND> g_ovFr;
ModalState g_mo;
std::vector<ModalState> g_moStack;
std::map<std::string, Draft> g_drafts;
std::map<std::pair<std::wstring, int>, std::unique_ptr<Gdiplus::Bitmap>> g_emojiCache;
std::map<Gdiplus::Bitmap*, AnimInfo> g_anim;
std::map<std::string, GifImg> g_gifs;
std::vector<std::function<void()>> g_late;
CaptchaPic g_cap;
AdState g_ad;
VoiceRec g_vrec;
