#include "messages/composer/send.h"

#include <chrono>

#include "base/text.h"
#include "messages/composer/complete.h"
#include "messages/composer/emojis.h"
#include "messages/composer/format.h"
#include "messages/composer/kept.h"
#include "messages/composer/upload.h"
#include "messages/view/list.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "store/chanrefs.h"
#include "store/messages.h"
#include "ui/ui.h"

long long g_replyTo = 0, g_editing = 0;
bool g_editsLast = false;

static const size_t MOST_BYTES = 8000; // 2000 characters of four bytes

static void showNewest() {
    showPresent();
    g_scroll[SCROLL_MESSAGES] = 0;
}

// A command that a plugin of this server has announced. The service answers it with "ok" or "error", not with my text.
static bool isCommand(long long cid, const std::string& content) {
    if (content.size() < 2 || content[0] != '/') return false;
    std::string name = content.substr(1, content.find_first_of(" \n") - 1);
    auto commands = g_plCmds.find(channelOf(cid).gid);
    if (commands == g_plCmds.end()) return false;
    return std::any_of(commands->second.begin(), commands->second.end(),
                       [&](const Rec& r) { return rg(r, "name") == name; });
}

static void sendNew(long long cid, const std::string& content, long long replyTo) {
    using namespace std::chrono;
    long long now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    Pkt p = Pkt("msg_send").s("cid", cid).s("content", content).s("nonce", now);
    if (replyTo) p.s("reply", replyTo);
    g_net.send(p);
    KeptText kept;
    kept.cid = cid;
    kept.content = content;
    kept.replyTo = replyTo;
    kept.command = isCommand(cid, content);
    keepText(std::move(kept));
}

void startReply(long long mid) {
    if (g_editing) parkComposer(); // what is being rewritten is no answer
    g_editsLast = false;
    g_replyTo = mid;
    g_focusField = FIELD_COMPOSER;
    repaint();
}

void startEdit(const Msg& msg) {
    if (g_editing != msg.mid) {
        parkComposer(); // a draft, or another edit
        g_editing = msg.mid;
        fset(FIELD_COMPOSER, chanTokensToNames(W(msg.content)));
    }
    g_focusField = FIELD_COMPOSER;
    SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_SETSEL, 0x7FFFFFFF, 0x7FFFFFFF);
    repaint();
}

void editLastOwn() {
    const ChanState& chan = chanStateOf(g_selChan);
    if (!chan.loaded || chan.end) {
        if (!g_editsLast) parkComposer();
        g_editsLast = true;
        return showPresent();
    }
    const bool waited = std::exchange(g_editsLast, false);
    auto mine =
        std::find_if(chan.msgs.rbegin(), chan.msgs.rend(), [](const Msg& m) { return m.uid == g_me.id && !m.kind; });
    if (mine == chan.msgs.rend()) return;
    const HWND field = g_f[FIELD_COMPOSER].hwnd;
    const std::wstring typed = waited ? ftext(FIELD_COMPOSER) : L"";
    DWORD caret = 0, end = 0;
    SendMessageW(field, EM_GETSEL, 0, LPARAM(&caret));
    if (!typed.empty()) fset(FIELD_COMPOSER, L"");
    startEdit(*mine);
    if (typed.empty()) return;
    SendMessageW(field, EM_REPLACESEL, TRUE, LPARAM(typed.c_str()));
    SendMessageW(field, EM_GETSEL, 0, LPARAM(&end));
    end -= DWORD(typed.size()) - caret;
    SendMessageW(field, EM_SETSEL, end, end);
}

// What the edit had moved aside is back before the next key. A second click on "Send" is not meant for that.
static void endEdit() {
    clickOnce();
    g_editing = 0;
    g_editsLast = false;
    fset(FIELD_COMPOSER, L"");
    keptGiveBack(g_selChan, true);
}

void cancelReplyOrEdit() {
    g_replyTo = 0;
    if (g_editing || g_editsLast) endEdit();
    repaint();
}

static void sendEdit(const std::string& content) {
    KeptText kept;
    kept.cid = g_selChan;
    kept.content = content;
    kept.editing = g_editing;
    g_net.send(Pkt("msg_edit").s("mid", kept.editing).s("content", content));
    keepText(std::move(kept));
    endEdit();
    repaint();
}

void sendComposer() {
    g_newSince.erase(g_selChan);
    std::string content = replaceShortCodes(trim(fstr(FIELD_COMPOSER)));
    g_ac.rows.clear();
    g_fmtBubble = false;
    if (!g_selChan || g_editsLast) return;
    const Channel& channel = channelOf(g_selChan);
    if (channel.kind != CH_DM) content = U(chanNamesToTokens(channel.gid, W(content)));
    if (!onlineOrToast()) return;
    if (content.size() > MOST_BYTES) {
        toast(L"Message too long", L"Messages can be up to 2000 characters.", AMBER, Ic::Info, 4500);
        return;
    }
    if (g_editing) return sendEdit(content);
    if (!g_pending.empty()) {
        if (g_up.active) return;
        startUpload(g_selChan, content, g_replyTo);
    } else {
        if (content.empty()) return;
        sendNew(g_selChan, content, g_replyTo);
    }
    fset(FIELD_COMPOSER, L"");
    g_replyTo = 0;
    showNewest();
}

void sendMessageText(long long cid, const std::string& text) {
    if (!cid || text.empty()) return;
    sendNew(cid, text, 0);
    showNewest();
}
