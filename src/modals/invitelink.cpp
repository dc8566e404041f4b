#include "modals/invitelink.h"

#include "app/roof.h"
#include "base/text.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/caches.h"
#include "store/screen.h"
#include "ui/ui.h"

std::string g_pendingInvite;
bool g_inviteDue = false;

std::string inviteLink(const std::string& code) { return std::string("https://") + SERVICE_WEB + "/invite/" + code; }

std::string inviteCode(const std::string& argument) {
    constexpr size_t SHORTEST = 4, LONGEST = 32;
    std::string lower = lowerAscii(argument);
    bool link = lower.starts_with("quorvel://") || lower.find(std::string(SERVICE_WEB) + "/") != std::string::npos;
    if (!link) return "";
    size_t begin = lower.find("invite/");
    if (begin != std::string::npos) begin += 7; // behind "invite/"
    else if ((begin = lower.find("/i/")) != std::string::npos) begin += 3;
    else return "";
    size_t end = begin;
    while (end < lower.size() && end - begin < LONGEST && isalnum((unsigned char)lower[end])) end++;
    return end - begin < SHORTEST ? "" : argument.substr(begin, end - begin);
}

void askAboutInvite(const std::string& code) {
    const unsigned FRESH_MS = 60000, ANSWER_MS = 10000;
    InvInfo& info = g_invites[code];
    const unsigned pause = info.state == 2 ? FRESH_MS : info.state == 1 ? ANSWER_MS : 0; // answered; requested; new
    if (g_net.state != NET_UP || (pause && GetTickCount() - info.at <= pause)) return;
    info.state = std::max(info.state, 1); // an old answer is shown until the new one comes
    info.at = GetTickCount();
    g_net.send(Pkt("invite_info").s("code", code));
}

// True if the user would have to start again what is open now, or would miss that an update is required.
static bool isBusy() {
    constexpr Mo KINDS[] = {Mo::Confirm, Mo::TwoFactor, Mo::Ad};
    const ModalState* update = findModal(Mo::Update);
    return holdsWork() || (update && update->required) || std::ranges::any_of(KINDS, findModal);
}

// Waits while the user is busy with an open dialog, or while the answer to the previous link is missing.
void tryPendingInvite() {
    if (g_pendingInvite.empty() || g_scr != Scr::Main || g_net.state != NET_UP) return;
    const bool byPreviousLink = g_mo.kind == Mo::AddServer && !g_mo.code.empty() && fstr(FIELD_DIALOG) == g_mo.code;
    if (byPreviousLink ? bool(g_mo.loading) : isBusy()) return;
    std::string code = std::exchange(g_pendingInvite, {});
    if (!byPreviousLink) openModal(Mo::AddServer);
    g_mo.tab = TAB_JOIN;
    g_mo.msg.clear();
    g_mo.code = inviteLink(code);
    fset(FIELD_DIALOG, W(g_mo.code));
    g_focusField = FIELD_DIALOG;
    askAboutInvite(code);
    restoreWindow();
    repaint();
}

void copyInviteLink(const std::string& code) {
    copyToClipboard(g_hwnd, W(inviteLink(code)));
    toast(L"Invite link copied", L"", C.textMuted, Ic::Copy, 1500);
}
