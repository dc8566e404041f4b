#include "messages/composer/kept.h"

#include <deque>

#include "app/text.h"
#include "messages/chanrefs.h"
#include "messages/composer/recorder.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/view/menu.h"
#include "net/messages.h"
#include "ui/ui.h"

static std::deque<KeptText> g_kept; // in the order of sending, which is the order of the answers

void keepText(KeptText text) { g_kept.push_back(std::move(text)); }

void forgetKept() { g_kept.clear(); }

// The oldest text that still waits for its answer.
template <class Fits>
static std::deque<KeptText>::iterator waiting(Fits fits) {
    return std::find_if(g_kept.begin(), g_kept.end(), [&](const KeptText& k) { return !k.back && !k.lost && fits(k); });
}

void keptArrived(const Msg& msg, bool update) {
    auto mine = [&](const KeptText& k) {
        return !k.command && k.cid == msg.cid && (update ? k.editing == msg.mid : !k.editing);
    };
    // The same text sent from elsewhere may come in between: an equal one is the better match.
    auto found = waiting([&](const KeptText& k) { return mine(k) && k.content == msg.content; });
    if (found == g_kept.end()) found = waiting(mine);
    if (found != g_kept.end()) g_kept.erase(found);
}

void keptAnswered(const std::string& ctx, bool ok) {
    bool command = ctx == "command", edit = ctx == "msg_edit";
    if (!command && !edit && ctx != "msg_send") return;
    if (ok && !command) return; // the message itself is the answer
    auto found = waiting([&](const KeptText& k) { return k.command == command && (k.editing != 0) == edit; });
    if (found == g_kept.end()) return;
    if (ok)
        g_kept.erase(found);
    else
        found->back = true;
    repaint();
}

void keptConnectionLost() {
    for (KeptText& k : g_kept)
        if (!k.back) k.lost = true;
}

static bool arrivedAfterAll(const KeptText& k) {
    for (const Msg& m : chanStateOf(k.cid).msgs) {
        if (k.command ? !m.via.empty() && toI(m.via) == g_me.id && k.content.find(m.via.substr(m.via.find('|') + 1)) == 1
                      : m.uid == g_me.id && m.content == k.content && (!k.editing || k.editing == m.mid))
            return true;
    }
    return false;
}

void keptHistory(long long cid) {
    for (auto k = g_kept.begin(); k != g_kept.end();) {
        if (!k->lost || k->cid != cid) {
            ++k;
        } else if (arrivedAfterAll(*k)) {
            k = g_kept.erase(k);
        } else {
            k->lost = false;
            k->back = true;
            ++k;
        }
    }
}

void keptGiveBack(long long cid) {
    if (g_editing || g_replyTo || !g_pending.empty() || g_up.active || g_vrecActive || !ftext(FIELD_COMPOSER).empty())
        return;
    auto found = std::find_if(g_kept.begin(), g_kept.end(), [cid](const KeptText& k) { return k.back && k.cid == cid; });
    if (found == g_kept.end()) return;
    KeptText k = std::move(*found);
    g_kept.erase(found);
    fset(FIELD_COMPOSER, chanTokensToNames(W(k.content)));
    g_pending = std::move(k.files);
    if (k.editing && findMsg(k.editing))
        g_editing = k.editing;
    else
        g_replyTo = k.replyTo;
    repaint();
}
