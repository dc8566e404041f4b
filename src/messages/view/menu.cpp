#include "messages/view/menu.h"

#include "base/text.h"
#include "messages/composer/send.h"
#include "messages/view/list.h"
#include "messages/view/previews.h"
#include "messages/view/reactions.h"
#include "messages/view/select.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/card.h"
#include "store/chanrefs.h"
#include "store/messages.h"
#include "store/prefs.h"
#include "ui/press.h"
#include "ui/ui.h"

Msg* findMsg(long long mid) {
    for (auto& [cid, chan] : g_chan)
        for (Msg& msg : chan.msgs)
            if (msg.mid == mid) return &msg;
    return nullptr;
}

static std::set<long long> g_toPin; // messages that the user has asked to pin

void setPinned(long long mid, bool on) {
    if (sendOrToast(Pkt("pin").s("mid", mid).s("on", on ? 1 : 0)) && on) g_toPin.insert(mid);
}

void pinned(long long mid) {
    if (g_toPin.erase(mid)) toast(L"Message pinned", L"", GREEN, Ic::Pin, 2000);
}

void pinRefused() { g_toPin.clear(); }

static void sendDelete(long long mid) {
    clickOnce(); // the second request would be refused
    if (onlineOrToast()) g_net.send(Pkt("msg_delete").s("mid", mid));
}

void deleteMsg(long long mid) {
    if (GetKeyState(VK_SHIFT) & 0x8000) return sendDelete(mid);
    confirmBox(L"Delete message?",
               L"This removes it and its files for everyone. Tip: hold Shift to delete without asking.", L"Delete",
               true, false, [mid] {
                   sendDelete(mid);
                   closeModal();
               });
    g_mo.msgPreview = mid;
}

void editMessage(long long mid) {
    if (const Msg* msg = findMsg(mid)) startEdit(mid, msg->content);
}

namespace {

void pickReaction(long long mid) {
    POINT p;
    GetCursorPos(&p);
    openEmojiPicker(mid, {p.x, p.y, p.x + 1, p.y + 1});
}

void reportMessage(const Msg& msg) {
    std::wstring text = msg.text.empty() ? W(msg.content) : msg.text;
    if (text.size() > 300) text = text.substr(0, 300) + L"...";
    std::wstring summary = isolated(wname(msg.uid)) + L": " + isolated(text);
    size_t files = msg.att.size();
    if (files) summary += L"  [" + std::to_wstring(files) + (files == 1 ? L" file]" : L" files]");
    openReport("message", msg.mid, msg.uid, L"Report a message", summary);
}

void saveRows(std::vector<MenuItem>& rows, const Msg& msg) {
    for (const Att& att : msg.att) {
        std::wstring name = att.wname.size() > 24 ? att.wname.substr(0, 24) + L"..." : att.wname;
        rows.push_back(MI(L"Save " + isolated(name), Ic::Download, [att] { saveAttachment(att); }));
    }
}

} // namespace

void messageMenu(const Msg& msg, const ListRights& rights) {
    long long mid = msg.mid;
    bool normal = msg.kind == 0, mine = msg.uid == g_me.id && normal;
    std::vector<MenuItem> rows;
    if (normal) rows.push_back(MI(L"Reply", Ic::Reply, [mid] { startReply(mid); }));
    if (g_selOn && !selText().empty()) rows.push_back(MI(L"Copy selection", Ic::Copy, [] { selCopy(); }));
    if (!msg.content.empty())
        rows.push_back(MI(L"Copy text", Ic::Copy, [text = chanTokensToNames(W(msg.content))] { copyAndSay(text); }));
    if (rights.mayReact) rows.push_back(MI(L"Add reaction", Ic::Smile, [mid] { pickReaction(mid); }));
    if (mine && rights.mayWrite) rows.push_back(MI(L"Edit message", Ic::Pencil, [mid] { editMessage(mid); }));
    if (rights.mayPin)
        rows.push_back(
            MI(msg.pin ? L"Unpin message" : L"Pin message", Ic::Pin, [mid, on = !msg.pin] { setPinned(mid, on); }));
    saveRows(rows, msg);

    bool mayDelete = mine || rights.mayManage, mayReport = !mine && normal && msg.uid;
    if (mayDelete || mayReport) rows.push_back(menuSeparator());
    if (mayDelete)
        rows.push_back(MI(
            L"Delete message", Ic::Trash2, [mid] { deleteMsg(mid); }, true));
    if (mayReport)
        rows.push_back(MI(
            L"Report message", Ic::Flag, [msg] { reportMessage(msg); }, true));
    if (g_prefs.dev) {
        rows.push_back(menuSeparator());
        copyIdItem(rows, L"message", mid);
        copyIdItem(rows, L"author", msg.uid);
    }
    POINT at;
    GetCursorPos(&at);
    openMenu(std::move(rows), at);
}
