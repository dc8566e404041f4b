#include "messages/composer/send.h"

#include "base/text.h"
#include "messages/composer/complete.h"
#include "messages/composer/content.h"
#include "messages/composer/format.h"
#include "messages/composer/drafts.h"
#include "messages/composer/upload.h"
#include "messages/view/list.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "store/messages.h"
#include "ui/ui.h"

long long g_replyTo = 0, g_editing = 0;
bool g_editsLast = false;
std::string g_editBegan;

static const size_t MOST_BYTES = 8000; // 2000 characters of four bytes

static void showNewest() {
    showPresent();
    g_scroll[SCROLL_MESSAGES] = 0;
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
        showContent(W(msg.content));
        g_editBegan = composerContent();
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
    giveDraftBack(g_selChan, true);
}

void cancelReplyOrEdit() {
    g_replyTo = 0;
    if (g_editing || g_editsLast) endEdit();
    repaint();
}

static void sendEdit(const std::string& content) {
    post({.cid = g_selChan, .content = content, .editing = g_editing});
    endEdit();
    repaint();
}

void sendComposer() {
    g_newSince.erase(g_selChan);
    g_ac.rows.clear();
    g_fmtBubble = false;
    if (!g_selChan || g_editsLast) return;
    const std::string content = contentToSend(channelOf(g_selChan).gid);
    if (!onlineOrToast()) return;
    if (content.size() > MOST_BYTES) {
        toast(L"Message too long", L"Messages can be up to 2000 characters.", AMBER, Ic::Info, 4500);
        return;
    }
    if (g_editing && composerContent() == g_editBegan) return cancelReplyOrEdit(); // it may be another one by now
    if (g_editing) return sendEdit(content);
    if (content.empty() && g_pending.empty()) return;
    if (!g_pending.empty() && uploadRuns()) return;
    Text text{.cid = g_selChan, .content = content, .replyTo = g_replyTo, .files = std::exchange(g_pending, {})};
    fset(FIELD_COMPOSER, L"");
    g_replyTo = 0;
    text.files.empty() ? post(std::move(text)) : startUpload(std::move(text));
    showNewest();
}

void sendMessageText(long long cid, const std::string& text) {
    if (!cid || text.empty()) return;
    post({.cid = cid, .content = text});
    if (cid == g_selChan) showNewest();
}
