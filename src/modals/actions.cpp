#include "modals/actions.h"

#include "modals/stack.h"
#include "net/session.h"
#include "store/caches.h"
#include "store/records.h"
#include "ui/ui.h"

bool onlineOrToast() {
    if (g_net.answers()) return true;
    if (!g_net.hold) g_net.retryNow(); // hold: the user distrusts the server. Else the network may be back
    toast(L"Not sent", RECONNECTING, AMBER, Ic::Info, 4500);
    return false;
}

bool sendOrToast(const Pkt& p) {
    const bool online = onlineOrToast();
    if (online) g_net.send(p);
    return online;
}

void confirmRequest(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                    const Pkt& request) {
    confirmBox(title, text, button, danger, false, [request] {
        if (sendOrToast(request)) closeModal();
    });
}

// ---- dialogs with their state filled in ----

void openUserSettings() { openModal(Mo::Settings); }

void openOwnProfile() {
    g_settingsTab = PAGE_PROFILE;
    openUserSettings();
}

void openFullProfile(long long uid, long long gid) {
    openModal(Mo::Profile);
    g_mo.uid = uid;
    g_mo.target = gid;
    if (uid != g_me.id && !profileOf(uid).loaded) askProfile(uid, gid);
}

void openCreateChannel(long long gid, int kind, long long parent) {
    openModal(Mo::CreateChannel);
    g_mo.target = gid;
    g_mo.newKind = kind;
    g_mo.newParent = parent;
}

void openReport(const std::string& kind, long long id, long long uid, const std::wstring& title,
                const std::wstring& subject) {
    std::wstring t = title, s = subject; // copies, because they may belong to the dialog that goes on hold
    openSubModal(Mo::Report);
    g_mo.reportKind = kind;
    g_mo.target = id;
    g_mo.uid = uid;
    g_mo.title = t;
    g_mo.reportSubject = s;
}

void openModeration(long long gid, long long uid, int action) {
    openSubModal(Mo::Moderation); // the list of members comes back afterwards
    g_mo.target = gid;
    g_mo.uid = uid;
    g_mo.action = action;
    g_mo.seconds = action == ModAction::Mute ? 3600 : 0; // suggests one hour
    g_focusField = FIELD_DIALOG;
}
