// Actions that menus, cards and rows share: sending a request after a click, and opening dialogs with their fields
// filled in. Called by any screen. UI thread.
#pragma once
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
void openOwnProfile();                                             // the page of the user settings on which I edit it
void openFullProfile(long long uid, long long gid);                // gid 0: outside any server
void openCreateChannel(long long gid, int kind, long long parent); // `kind`: CH_TEXT and so on; `parent`: category or 0
// `kind`: "account", "message" or "server", with that `id`. `uid`: the reported person, 0 for a server.
void openReport(const std::string& kind, long long id, long long uid, const std::wstring& title,
                const std::wstring& subject);
void openModeration(long long gid, long long uid, int action); // `action`: a ModAction, such as Ban
