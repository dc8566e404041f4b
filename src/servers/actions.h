// Actions that menus, cards and rows share: opening dialogs with their fields filled in, conversations, roles. Called
// by any screen. UI thread.
#pragma once
#include <map>
#include <string>

struct Pkt;

inline const wchar_t* const RECONNECTING = L"You're offline. Quorvel is reconnecting.";

// True if the session is up. Otherwise a notice says "Not sent", with the sentence above.
bool onlineOrToast();
bool sendOrToast(const Pkt& p); // the same, and sends the packet if the session is up
// Opens a dialog whose `button` sends the request and closes it. Without a connection it stays open. `danger`: in red.
void confirmRequest(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                    const Pkt& request);

void openUserSettings();
void openOwnProfile();                               // the page of the user settings on which I edit it
void openFullProfile(long long uid, long long gid);  // gid 0: outside any server
void openServerSettings(long long gid, int tab = 0); // `tab`: a ServerPage
void openChannelSettings(long long cid);
void openCreateChannel(long long gid, int kind, long long parent); // `kind`: CH_TEXT and so on; `parent`: category or 0
// `kind`: "account", "message" or "server", with that `id`. `uid`: the reported person, 0 for a server.
void openReport(const std::string& kind, long long id, long long uid, const std::wstring& title,
                const std::wstring& subject);
void openModeration(long long gid, long long uid, int action); // `action`: a ModAction, such as Ban

extern std::map<long long, std::wstring> g_cardTexts; // by user: the text in the message box of that person's card

// A conversation that I begin is shown immediately. Until the service gives it an id, its id is minus its partner's.
// requestHistory asks for the real one. No other request may name a conversation without a real id.
void openDm(long long uid, bool call);     // `call`: also calls the person
void closeDm(long long cid);               // hides it until somebody writes there
long long conversationWith(long long uid); // 0 for none
long long conversationFor(long long uid);  // begins one if there is none
long long lastingId(long long cid);        // an id that stays the same when a conversation gets its real one
void answerMessageRequest(long long cid, bool accept); // a declined one disappears

void changeRole(long long gid, long long uid, long long rid, bool on); // gives or takes it
