#include "messages/composer/send.h"

#include "base/text.h"
#include "messages/composer/complete.h"
#include "messages/composer/content.h"
#include "messages/composer/drafts.h"
#include "messages/composer/format.h"
#include "messages/composer/upload.h"
#include "messages/view/jumps.h"
#include "messages/view/list.h"
#include "messages/view/menu.h"
#include "modals/actions.h"
#include "people/card.h"
#include "store/clock.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "store/plain.h"
#include "store/screen.h"
#include "ui/press.h"
#include "ui/ui.h"

long long g_replyTo = 0, g_editing = 0;
bool g_editsLast = false;
std::string g_editBegan;

static const size_t MOST_BYTES = 8000; // 2000 characters of up to four bytes

static void jumpToEnd() {
    showPresent();
    g_scroll[SCROLL_MESSAGES] = 0; // immediately, without gliding there
}

void startReply(long long mid) {
    if (g_editing || g_editsLast) parkComposer(); // an edit can't become a reply
    g_replyTo = mid;
    g_focusField = FIELD_COMPOSER;
    repaint();
}

static void showEdited(const std::string& content) {
    showContent(W(content));
    g_editBegan = content;
    SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_SETSEL, 0x7FFFFFFF, 0x7FFFFFFF); // caret at the end
}

// Returns my last pending edit of this message, or null if there is none or the message has got other words since.
static const Text* pendingEdit(long long id) {
    const Text* last = nullptr;
    for (const Text& t : g_outbox)
        if (t.editing == id && !t.maybePostedAs) last = &t;
    return last;
}

void startEdit(long long id, std::string content) {
    if (const Text* change = pendingEdit(id)) content = change->content;
    if (g_editing != id) {
        parkComposer(); // keeps a begun text or another edit
        g_editing = id;
        if (!resumeText(id)) showEdited(content);
    }
    g_focusField = FIELD_COMPOSER;
    repaint();
}

// Returns what I have sent last in this channel if it isn't posted yet. Later texts have lower ids. While files are
// uploaded, later messages may have been posted.
static const Text* lastPending() {
    const auto isLater = [](const Msg& m) { return isMine(m) && m.mid > g_up.text.newestBefore; };
    const bool uploads = g_up.active && g_up.text.cid == g_selChan;
    const Text* last = uploads && std::ranges::none_of(chanStateOf(g_selChan).msgs, isLater) ? &g_up.text : nullptr;
    for (const Text& t : g_outbox)
        if (t.cid == g_selChan && !t.editing && !t.maybePostedAs && !isCommand(t) && (!last || t.id < last->id))
            last = &t;
    return last;
}

void editLastOwn() {
    const ChanState& chan = chanStateOf(g_selChan);
    if (const Text* last = lastPending()) return startEdit(last->id, last->newContent.value_or(last->content));
    if (!g_editsLast && resumeLastSent()) return;
    if (!chan.loaded || chan.missingFrom) {
        if (!g_editsLast) parkComposer();
        g_editsLast = true;
        return showPresent();
    }
    const bool waited = std::exchange(g_editsLast, false);
    auto mine = std::find_if(chan.msgs.rbegin(), chan.msgs.rend(), isMine);
    if (mine == chan.msgs.rend()) return;
    // What was typed while the message was loading goes into the edit, and the caret keeps its place in it.
    const HWND field = g_f[FIELD_COMPOSER].hwnd;
    const std::wstring typed = waited ? ftext(FIELD_COMPOSER) : L"";
    DWORD caret = 0, end = 0;
    SendMessageW(field, EM_GETSEL, 0, LPARAM(&caret));
    if (!typed.empty()) fset(FIELD_COMPOSER, L"");
    const int next = g_focusField;
    startEdit(mine->mid, mine->content);
    if (waited) g_focusField = next; // the user may have gone to another field meanwhile
    if (typed.empty()) return;
    SendMessageW(field, EM_REPLACESEL, TRUE, LPARAM(typed.c_str()));
    SendMessageW(field, EM_GETSEL, 0, LPARAM(&end));
    end -= DWORD(typed.size()) - caret;
    SendMessageW(field, EM_SETSEL, end, end);
}

// Ends the edit and immediately gives back the interrupted text. The second press of a double click would send that, or
// cancel its reply.
static void endEdit() {
    clickOnce();
    g_editing = 0;
    g_editsLast = false;
    fset(FIELD_COMPOSER, L"");
    giveDraftBack(g_selChan, Moment::EditEnd);
}

void cancelReplyOrEdit() {
    g_replyTo = 0;
    if (g_editing || g_editsLast) endEdit();
    repaint();
}

static Text* pendingText(long long id) {
    const auto text = std::ranges::find(g_outbox, id, &Text::id);
    return text != g_outbox.end() ? &*text : g_up.active && g_up.text.id == id ? &g_up.text : nullptr;
}

static void sendEdit(const std::string& content) {
    if (Text* text = pendingText(g_editing)) { // not posted yet
        text->newContent = content;
        text->isGif = false;
    } else {
        post({.cid = g_selChan, .content = content, .editing = g_editing, .oldContent = g_editBegan});
    }
    endEdit();
    cardFollowsSending();
    repaint();
}

// If the user has already changed the text, sendComposer() has a dialog ask which words to keep.
void editedMeanwhile(const Msg& msg) {
    const bool changed = msg.mid == g_editing && msg.content != g_editBegan && !pendingEdit(msg.mid);
    if (changed && composerContent() == g_editBegan) showEdited(msg.content);
}

bool isSlow(const Channel& c) { return c.slow > 0 && c.kind != CH_DM && !moderates(c, Perm::ManageMessages); }

// True if slow mode doesn't allow a message yet; then the user is told.
static bool mustPause(long long cid) {
    const Channel& c = channelOf(cid);
    long long last = 0;
    for (const Msg& m : chanStateOf(cid).msgs)
        if (m.uid == g_me.id && !m.kind) last = m.ts / 1000;
    const long long seconds = last + c.slow - serviceNow();
    if (!isSlow(c) || seconds <= 0) return false;
    const std::wstring wait = seconds <= 60 ? L"in " + std::to_wstring(seconds) + L" s" : fmtLeft(seconds);
    toast(L"Slowmode is on", L"You can send this " + wait + L".", AMBER, Ic::Clock, 3000);
    return true;
}

void sendComposer() {
    g_newSince.erase(g_selChan); // the "NEW" line disappears
    g_ac.rows.clear();
    g_fmtBubble = false;
    if (g_editsLast) return editLastOwn(); // requests the newest page again, or begins the edit
    if (!g_selChan) return;
    const std::string content = contentToSend(channelOf(g_selChan).gid);
    if (!g_editing && content.empty() && g_pending.empty()) return;
    if (content.size() > MOST_BYTES) {
        toast(L"Message too long", L"Messages can be up to 2000 characters.", AMBER, Ic::Info, 4500);
        return;
    }
    if (g_editing && composerContent() == g_editBegan) return cancelReplyOrEdit(); // nothing was changed
    const Msg* now = pendingEdit(g_editing) ? nullptr : findMsg(g_editing);
    if (now && !g_editBegan.empty() && now->content != g_editBegan) {
        askToReplace(content);
        endEdit();
        return repaint();
    }
    if (g_editing) return sendEdit(content);
    if (!g_pending.empty() && (uploadRuns() || !onlineOrToast())) return;
    if (mustPause(g_selChan)) return;
    Text text{.cid = g_selChan, .content = content, .replyTo = g_replyTo, .files = std::exchange(g_pending, {})};
    fset(FIELD_COMPOSER, L"");
    g_replyTo = 0;
    if (text.files.empty()) post(std::move(text));
    else startUpload(std::move(text));
    cardFollowsSending();
    jumpToEnd();
}

void sendMessageText(long long cid, const std::string& text, bool gif) {
    if (!cid || text.empty()) return;
    const bool answers = gif && cid == g_selChan;
    post({.cid = cid, .content = text, .replyTo = answers ? std::exchange(g_replyTo, 0) : 0, .isGif = gif});
    if (cid == g_selChan) jumpToEnd();
}
