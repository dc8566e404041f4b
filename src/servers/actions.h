// What menus, cards and rows have in common: opening settings and dialogs with their state filled in, conversations,
// roles. Called by any screen.
// UI thread.
#pragma once
#include <map>
#include <string>

struct Pkt;

inline const wchar_t* const RECONNECTING = L"You're offline. Quorvel is reconnecting.";

// Toasts "Not sent" with that sentence when the session is down. True: the request may go out.
bool onlineOrToast();
bool sendOrToast(const Pkt& p); // true: it has gone out
// Asks, and on "yes" sends the request and closes. Offline the question stays open.
void confirmRequest(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                    const Pkt& request);

void openUserSettings();
void openOwnProfile();                               // the page on which I edit it
void openFullProfile(long long uid, long long gid);  // gid 0: outside any server
void openServerSettings(long long gid, int tab = 0); // asks for the audit log when that page opens
void openChannelSettings(long long cid);
void openCreateChannel(long long gid, int kind, long long parent); // kind 0 text, 2 voice, 4 category
void openReport(const std::string& kind, long long id, long long uid, const std::wstring& title,
                const std::wstring& subject);
void openModeration(long long gid, long long uid, int action); // ModAction

extern std::map<long long, std::wstring> g_cardTexts; // what stands in the message box of a person's card

// A conversation that I begin shows at once: it stands in g_channels under its partner's number, below 0, until the
// service gives it one. requestHistory asks for that; nothing else that names such a number leaves.
void openDm(long long uid, bool call);
void closeDm(long long cid);
long long conversationWith(long long uid);             // 0 for none
long long conversationFor(long long uid);              // begins it if there is none
long long lastingId(long long cid);                    // of a channel; of a conversation also once it has its number
void answerMessageRequest(long long cid, bool accept); // a refused one disappears

void changeRole(long long gid, long long uid, long long rid, bool on); // gives or takes it
