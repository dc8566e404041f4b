// Every global of the client, with its start value: the one place that shows the whole state.
//
// Plain values come first: they are ready before any code runs and nothing destroys them.
// The objects after them are constructed from top to bottom and destroyed at exit from bottom to top. So what others
// stand on is declared above them: the connection outlives everything that may still hold a packet, records outlive
// pictures and dialogs whose callbacks look into them, and the lists of what was painted last go first.
// The shutdown has joined every thread by then; an object that owns a running thread must never reach its destructor.
#include "app/actions.h"
#include "app/countries.h"
#include "app/drag.h"
#include "app/legal.h"
#include "app/modal.h"
#include "app/notices.h"
#include "app/paint.h"
#include "app/prefs.h"
#include "app/screen.h"
#include "app/session.h"
#include "app/shell.h"
#include "auth/captcha.h"
#include "auth/screens.h"
#include "messages/composer/complete.h"
#include "messages/composer/emojipanel.h"
#include "messages/composer/format.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/kept.h"
#include "messages/composer/pending.h"
#include "messages/composer/recorder.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/view/chat.h"
#include "messages/view/list.h"
#include "messages/view/pins.h"
#include "messages/view/richtext.h"
#include "messages/view/search.h"
#include "messages/view/select.h"
#include "messages/view/toolbar.h"
#include "messages/view/voiceplayer.h"
#include "modals/ad.h"
#include "modals/modal.h"
#include "net/account.h"
#include "net/caches.h"
#include "net/messages.h"
#include "net/records.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/home.h"
#include "servers/navigation.h"
#include "servers/order.h"
#include "servers/sidebar.h"
#include "settings/settings.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

// ---- plain values: the window and its frame ----

HWND g_hwnd = nullptr;
int g_W = 0, g_H = 0;
float g_dpi = 1;
Colours C;
HFONT F[FONT_COUNT] = {};
HDC g_dc = nullptr;
Gdiplus::Graphics* g_g = nullptr;
float g_frameDt = 16;
unsigned g_paintAt = 1;
unsigned g_pressedAt = 0;
bool g_hoverBlocked = false;
bool g_animating = false;
bool g_reducedMotion = false;
std::atomic<bool> g_wantFrames{false};
HANDLE g_frameEvt = nullptr;
float g_scroll[SCROLL_COUNT] = {}, g_scrollTo[SCROLL_COUNT] = {};
int g_focusField = -1;
bool g_fieldsHidden = false;
RECT g_fieldClip;
RECT g_tipRect, g_tipPendingRect;
bool g_tipInstant = false;
unsigned g_unsavedBlink = 0;

RECT g_pendingAnchor, g_closedAnchor;
unsigned g_closedAt = 0;
bool g_overlayDesktop = false;
RECT g_inlineTipRect;

// ---- plain values: the shell ----

bool g_exiting = false, g_quitting = false;
UINT g_wmShowMe = 0;
HDC g_backDC = nullptr;
HBITMAP g_backBmp = nullptr;
int g_backW = 0, g_backH = 0;
WNDPROC g_editBase = nullptr;
HICON g_icon = nullptr, g_iconSm = nullptr;
bool g_inTray = false;
NOTIFYICONDATAW g_nid;

Scr g_scr = Scr::Loading;
unsigned g_scrTick = 0;
int g_regCountry = -1;
int g_shareSafeNote = 0;
bool g_autoIdled = false;
int g_bindRec = -1;
bool g_capturePtt = false;
bool g_bindOk[4] = {true, true, true, true};
DragState g_drag;
int g_dragSession = 0;
long long g_ringCid = 0, g_ringFrom = 0;
unsigned g_ringTick = 0;

int g_backdropHit = -1;
bool g_streamFs = false;
unsigned g_fsMoveAt = 0;
POINT g_fsLastMouse{-1, -1};
double g_lastInputAt = 0;
bool g_bgOk = false, g_bgUse = false;
HDC g_bgDC = nullptr;
int g_bgW = 0, g_bgH = 0;
int g_bgKind = -1;
unsigned g_bgOpen = 0;
COLORREF g_bgTheme = 0;
double g_bgAt = 0, g_bgDirtyAt = 0;
HDC g_snapDC = nullptr;
HBITMAP g_snapBmp = nullptr;
int g_snapW = 0, g_snapH = 0;
unsigned g_snapAt = 0;

// ---- plain values: the service and the start screens ----

bool g_syncing = false;
unsigned g_recordsRev = 0;
bool g_gifsOn = false, g_gifKlipy = false, g_tosNeed = false;
bool g_busy = false;
unsigned char g_forgotStage = 0;
int g_unameOk = 0;
bool g_regAge = false, g_regTos = false, g_mailOn = false;

// ---- plain values: servers and messages ----

long long g_selGuild = 0, g_selChan = 0, g_voiceChat = 0;
unsigned g_contentTick = 0;
int g_friendTab = 0;
bool g_hideChannels = false;
bool g_showMembers = true;

long long g_jumpCid = 0, g_jumpMid = 0;
unsigned g_jumpStarted = 0;
long long g_flashMid = 0;
unsigned g_flashAt = 0;
long long g_hbMid = 0;
RECT g_hbRect;
bool g_hbShown = false, g_hbShift = false, g_hbTimer = false;
long long g_pinsCid = 0, g_searchCid = 0;
bool g_pinsLoaded = false, g_searchLoaded = false, g_searchMore = false;
bool g_selOn = false;
long long g_selCid = 0;
SelPos g_selA, g_selB;
int g_selSession = -1;
HDC g_measureDC = nullptr;
unsigned g_clipUsed = 0;

long long g_replyTo = 0, g_editing = 0;
bool g_fmtBubble = false;
bool g_gifLoading = false;
unsigned g_gifPendingAt = 0;
bool g_vrecActive = false;
bool g_givingBack = false;
long long g_vrecCid = 0;

// ---- plain values: voice and settings ----

long long g_myVoice = 0, g_quietJoin = 0, g_watching = 0;
uint32_t g_voiceJoinedAt = 0, g_micFailAt = 0;
bool g_voiceSpeak = true, g_voiceCanStream = true;
bool g_streaming = false, g_stageFull = false, g_streamDirect = false;
int g_viewers = 0;
std::atomic<bool> g_selfBig{false}, g_framePosted{false};
bool g_shareWorker = false;
HANDLE g_workerOut = nullptr;
std::atomic<unsigned long long> g_workerBacklog{0};
std::atomic<int> g_workerQd{-1};

int g_settingsTab = 0;
bool g_settingsMsgBad = false, g_revealPrivate = false;
uint32_t g_myRepAsked = 0;

// ---- objects, in their order ----

Net g_net;
std::wstring g_bodyFace = L"Segoe UI", g_headFace = L"Segoe UI";
UiCtx g_mainCtx;
UiCtx* g_ctx = &g_mainCtx;
std::vector<ScrollArea> g_scrollAreas;
std::wstring g_tipText;
std::wstring g_inlineTip;
EditSlot g_f[FIELD_COUNT];
std::vector<int> g_tab;
std::map<COLORREF, std::unique_ptr<QvGdi>> g_brushes;

std::string g_token;
std::string g_ticket;
std::wstring g_formInfo;
std::string g_verifyEmail, g_forgotEmail, g_emailPending;
std::wstring g_formErr;

Me g_me;
std::map<long long, User> g_users;
std::map<long long, Guild> g_guilds;
std::map<long long, Role> g_roles;
std::map<long long, Channel> g_channels;
std::map<long long, std::map<long long, Member>> g_members;
std::map<long long, std::string> g_friends;
std::map<long long, ChanState> g_chan;
std::map<long long, VoiceState> g_voice;
std::map<long long, Profile> g_profiles;
std::set<long long> g_unread;
std::map<long long, int> g_mentions;
std::map<long long, std::map<long long, uint32_t>> g_typing;
std::map<long long, long long> g_activity;
std::set<long long> g_collapsed;
std::set<long long> g_revealed;
std::map<long long, long long> g_lastChan;
std::map<long long, std::vector<Rec>> g_plCmds;
std::set<long long> g_plCmdsReq;
std::set<long long> g_dmProfileAsked;

Prefs g_prefs;
std::deque<Toast> g_toasts;
std::map<uint32_t, HFONT> g_rtFonts;
std::map<long long, std::string> g_pendingDm;
std::wstring g_lxa = L"The ads inside the client are shown by the operator of the service. They are chosen without a "
                     L"profile of you, and nothing that you write is used for them.";
std::wstring g_lxw = L"Some ads open as a page in your browser. What that page stores and learns is the matter of its "
                     L"own provider, whose privacy policy applies there.";

Audio g_audio;
UdpVoice g_udpv;
Caster g_capture;
ShareHost g_caster;
std::unique_ptr<Gdiplus::Bitmap> g_selfPreview;

std::vector<PendingFile> g_pending;
UploadJob g_up;
std::vector<SmallUpload> g_small;
CropState g_crop;
std::set<std::string> g_rawWanted;
std::map<std::string, Dl> g_dl;
std::string g_lightboxRefetch;

std::vector<Overlay*> g_overlays;
std::mutex g_ovFrM;
std::vector<HWND> g_ovFr;
std::wstring g_tipShown, g_tipPending;
ModalState g_mo;
std::vector<ModalState> g_moStack;
std::vector<Rec> g_myReports, g_myNotices;
std::wstring g_settingsMsg;
std::map<std::string, Draft> g_drafts;

std::map<std::pair<std::wstring, int>, std::unique_ptr<Gdiplus::Bitmap>> g_emojiCache;
std::map<std::string, EmojiEntry> g_emojiPack;
std::map<std::string, std::unique_ptr<Gdiplus::Bitmap>> g_emojiArt;
std::map<Gdiplus::Bitmap*, AnimInfo> g_anim;
std::deque<std::string> g_recentEmoji;
std::map<std::string, InvInfo> g_invites;
std::vector<GifItem> g_gifResults;
std::string g_gifQuery, g_gifPendingQ;
std::wstring g_gifErr;
std::map<std::string, GifImg> g_gifs;

std::vector<std::function<void()>> g_late;
std::map<long long, uint32_t> g_msgBorn;
AcState g_ac;
std::deque<DeskToast> g_desk;
std::vector<Msg> g_pins;
std::string g_searchQ;
std::vector<Msg> g_searchRes;
std::wstring g_unameMsg;
std::string g_unameAsked;
MaintState g_mt;
std::vector<long long> g_guildOrder;
std::vector<DragSlot> g_roleSlots, g_sideSlots, g_guildSlots;
std::map<long long, long long> g_newSince;
CaptchaPic g_cap;
AdWeb g_adWeb;
AdState g_ad;
UpdState g_upd;
VoiceRec g_vrec;
std::string g_voicePlayWhenReady;
std::map<std::string, VoiceClip> g_clips;
std::string g_pendingInvite;
std::function<void(const std::wstring& text, const RECT& r)> g_textTap;
std::vector<TBox> g_tboxes, g_tboxesPrev;
