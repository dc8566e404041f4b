// Small things that the session owes the service: how far I have read, an invite that was opened before the sign-in, a
// crash report.
#include "app/actions.h"
#include "app/modal.h"
#include "app/screen.h"
#include "app/session.h"
#include "app/text.h"
#include "messages/view/list.h"
#include "net/messages.h"
#include "net/session.h"
#include "ui/fields.h"
#include "ui/window.h"

void ackChannel(long long cid, bool markNew) {
    auto found = g_channels.find(cid);
    if (found == g_channels.end()) return;
    Channel& channel = found->second;
    if (channel.kind != CH_TEXT && channel.kind != CH_DM) return;
    const std::vector<Msg>& loaded = chanStateOf(cid).msgs;
    long long newest = std::max(channel.last, loaded.empty() ? 0 : loaded.back().mid);
    if (channel.ack >= newest) return;
    if (markNew) g_newSince[cid] = channel.ack;
    channel.ack = channel.last = newest;
    g_net.send(Pkt{"ack", {}}.s("cid", cid).s("mid", newest));
}

// Waits for a quiet moment: a dialog that is open may hold unsaved changes.
void tryPendingInvite() {
    if (g_pendingInvite.empty() || g_scr != Scr::Main || g_net.state != NET_UP || g_mo.kind != Mo::None) return;
    std::string code = std::exchange(g_pendingInvite, {});
    openModal(Mo::AddServer);
    g_mo.variant = 1;
    fset(FIELD_DIALOG, W(std::string("https://") + SERVICE_WEB + "/invite/" + code));
    g_focusField = FIELD_DIALOG;
    g_net.send(Pkt{"invite_info", {}}.s("code", code));
    restoreWindow();
    repaint();
}

bool sendCrashReport() {
    constexpr size_t LONGEST = 500;
    std::wstring path = appDir() + L"\\crash.txt";
    std::string text;
    if (g_net.state != NET_UP || !readFile(path, text) || text.empty()) return false;
    g_net.send(Pkt{"crash_report", {}}.s("text", text.substr(0, LONGEST)));
    DeleteFileW(path.c_str());
    return true;
}
