// Actions that menus, cards and rows share: opening dialogs with their fields filled in, conversations, roles. Called
// by any screen. UI thread.
#pragma once
#include <map>
#include <string>

struct Pkt;

inline const wchar_t* const RECONNECTING = L"You're offline. Quorvel is reconnecting.";

// True if the session is up. Otherwise a notice says "Not sent", with that sentence.
bool onlineOrToast();
bool sendOrToast(const Pkt& p); // true: it was sent
// Asks the user, and after "yes" sends the request and closes. Without a connection the question stays open.
void confirmRequest(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                    const Pkt& request);

void openUserSettings();
void openOwnProfile();                               // the settings page with it
void openFullProfile(long long uid, long long gid);  // gid 0: outside any server
void openServerSettings(long long gid, int tab = 0); // `tab`: a ServerPage
void openChannelSettings(long long cid);
void openCreateChannel(long long gid, int kind, long long parent); // kind 0 text, 2 voice, 4 category
void openReport(const std::string& kind, long long id, long long uid, const std::wstring& title,
                const std::wstring& subject);
void openModeration(long long gid, long long uid, int action); // ModAction

extern std::map<long long, std::wstring> g_cardTexts; // by user: the text in the message box of that person's card

// A conversation that I begin is shown immediately. Until the service gives it an id, its id is minus its partner's.
// requestHistory asks for the real one. No other request may name a conversation without a real id.
void openDm(long long uid, bool call);
void closeDm(long long cid);
long long conversationWith(long long uid); // 0 for none
long long conversationFor(long long uid);  // begins one if there is none
long long lastingId(long long cid);        // an id that stays the same when a conversation gets its real one
void answerMessageRequest(long long cid, bool accept); // a declined one disappears

void changeRole(long long gid, long long uid, long long rid, bool on); // gives or takes it
