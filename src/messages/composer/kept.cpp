#include "messages/composer/kept.h"

#include <deque>
#include <optional>

#include "base/text.h"
#include "messages/composer/recorder.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/view/menu.h"
#include "modals/stack.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "store/chanrefs.h"
#include "store/pages.h"
#include "ui/people.h"
#include "ui/ui.h"

bool g_givingBack = false;
unsigned g_typedAt = 0;

static std::deque<KeptText> g_kept; // in the order of sending, which is the order of the answers
static long long g_writesTo = 0;    // the channel for which the composer holds its text
static long long g_begunAfter = 0;  // the newest message there before that text

// Of accounts that are signed out, by their id.
struct Unsent {
    std::deque<KeptText> texts;
    std::map<long long, std::wstring> cards;
};
static std::map<long long, Unsent> g_absent;

static long long newestIn(long long cid) {
    const auto& msgs = chanStateOf(cid).msgs;
    return std::max(channelOf(cid).last, msgs.empty() ? 0 : msgs.back().mid);
}

void keepText(KeptText text) {
    text.after = newestIn(text.cid);
    g_kept.push_back(std::move(text));
}

void keptSignedOut() {
    uploadGiveBack();
    parkComposer();
    g_writesTo = 0;
    while (!g_pendingDm.empty()) returnFirstTexts(g_pendingDm.begin()->first);
    Unsent mine{std::exchange(g_kept, {}), std::exchange(g_cardTexts, {})};
    if (g_me.id && !(mine.texts.empty() && mine.cards.empty())) g_absent[g_me.id] = std::move(mine);
}

// What would be lost without the composer.
static std::optional<KeptText> begun() {
    KeptText k{.cid = g_writesTo, .content = fstr(FIELD_COMPOSER), .replyTo = g_replyTo};
    k.editing = g_editsLast ? MY_LAST : g_editing;
    k.after = g_begunAfter;
    k.files = g_pending;
    k.back = true;
    const Msg* old = k.editing ? findMsg(k.editing) : nullptr;
    const bool unchanged = old && k.files.empty() && k.content == U(chanTokensToNames(W(old->content)));
    if (!k.cid || unchanged || (k.content.empty() && k.files.empty() && !k.replyTo)) return {};
    return k;
}

void parkComposer() {
    if (std::optional<KeptText> k = begun()) g_kept.push_front(std::move(*k));
    g_replyTo = g_editing = 0;
    g_editsLast = false;
    g_pending.clear();
    if (!ftext(FIELD_COMPOSER).empty()) fset(FIELD_COMPOSER, L"");
}

void composerFollows() {
    if (g_writesTo == g_selChan) return;
    if (g_mo.kind == Mo::None) closeOverlays(OV_ANCHORED); // what a GIF, a search or a menu was for is out of sight
    leaveVoiceMessage();
    parkComposer();
    g_writesTo = g_selChan;
    g_begunAfter = newestIn(g_writesTo);
    keptGiveBack(g_writesTo, true);
}

// What is still kept, or stands in the composer, came after this message of mine, and can't be the same one.
static void notBefore(long long cid, long long mid) {
    if (cid == g_writesTo) g_begunAfter = std::max(g_begunAfter, mid);
    for (KeptText& k : g_kept)
        if (k.cid == cid) k.after = std::max(k.after, mid);
}

// The oldest text that still waits for its answer.
template <class Fits>
static std::deque<KeptText>::iterator waiting(Fits fits) {
    return std::find_if(g_kept.begin(), g_kept.end(), [&](const KeptText& k) { return !k.back && !k.lost && fits(k); });
}

static std::string withoutBlanks(std::string text) {
    std::erase_if(text, [](unsigned char c) { return c <= ' '; });
    return text;
}

// The service may have tidied what I sent, or hidden a word of it. What I wrote elsewhere meanwhile is another text.
static bool alike(const std::string& sent, const std::string& posted) {
    const std::string a = withoutBlanks(sent), b = withoutBlanks(posted);
    const auto begin = std::mismatch(a.begin(), a.end(), b.begin(), b.end()).first - a.begin();
    const auto end = std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first - a.rbegin();
    return size_t(2 * (begin + end)) >= std::max(a.size(), b.size());
}

// It was given back after a refusal that named nothing, and has been posted all the same.
static bool wasRefusedInError(const Msg& msg) {
    const auto returned = std::ranges::find_if(g_kept, [&](const KeptText& k) {
        return k.back && k.cid == msg.cid && !k.editing && k.files.empty() && k.content == msg.content;
    });
    if (returned != g_kept.end()) return g_kept.erase(returned), true;
    const bool stands = msg.cid == g_writesTo && !g_editing && g_pending.empty() &&
                        ftext(FIELD_COMPOSER) == chanTokensToNames(W(msg.content));
    if (stands) fset(FIELD_COMPOSER, L"");
    return stands;
}

void keptArrived(const Msg& msg) {
    if (msg.kind) return; // "pinned a message" is mine, too, and answers nothing
    auto mine = [&](const KeptText& k) { return !k.command && k.cid == msg.cid && !k.editing; };
    // The same text sent from elsewhere may come in between: an equal one is the better match.
    auto found = waiting([&](const KeptText& k) { return mine(k) && k.content == msg.content; });
    if (found == g_kept.end() && wasRefusedInError(msg)) return;
    if (found == g_kept.end())
        found = waiting([&](const KeptText& k) { return mine(k) && alike(k.content, msg.content); });
    if (found == g_kept.end()) return;
    g_kept.erase(found);
    notBefore(msg.cid, msg.mid);
}

void keptUpdated(const Msg& msg, bool newText) {
    auto mine = [&](const KeptText& k) { return k.editing && k.editing == msg.mid; };
    auto found = waiting([&](const KeptText& k) { return mine(k) && k.content == msg.content; });
    if (found == g_kept.end() && newText) found = waiting(mine); // the service may have changed what I sent
    if (found != g_kept.end()) g_kept.erase(found);
}

void keptAnswered(const std::string& ctx, bool ok, const Pkt& request) {
    const std::string &type = request.type.empty() ? ctx : request.type, sent = request.g("content");
    bool command = ctx == "command", edit = type == "msg_edit";
    if (!command && !edit && type != "msg_send") return;
    if (ok && !command) return; // the message itself is the answer
    auto found = waiting([&](const KeptText& k) { return !sent.empty() && k.content == sent && !k.editing == !edit; });
    if (found == g_kept.end())
        found = waiting([&](const KeptText& k) { return k.command == command && !k.editing == !edit; });
    if (found == g_kept.end() && command) // sent before the server's commands were known here
        found = waiting([](const KeptText& k) { return !k.editing && k.content.starts_with('/'); });
    if (found == g_kept.end()) return;
    if (ok) g_kept.erase(found);
    else found->back = true;
    repaint();
}

void keptDeleted(long long mid) {
    if (!mid) return;
    if (mid == g_editing) parkComposer();
    for (KeptText& k : g_kept) {
        k.deleted |= k.editing == mid;
        if (k.replyTo == mid) k.replyTo = 0;
    }
}

void keptConnectionLost() {
    if (auto mine = g_absent.extract(g_me.id)) {
        g_kept = std::move(mine.mapped().texts);
        g_cardTexts = std::move(mine.mapped().cards);
    }
    for (KeptText& k : g_kept)
        if (!k.back) k.lost = true;
}

static bool isAnswer(const Msg& m, const KeptText& k) {
    if (k.editing) return m.mid == k.editing && withoutBlanks(m.content) == withoutBlanks(k.content);
    if (m.mid <= k.after) return false;
    if (!k.command) return m.uid == g_me.id && !m.kind && alike(k.content, m.content) && m.att.size() >= k.files.size();
    return !m.via.empty() && toI(m.via) == g_me.id && k.content.find(m.via.substr(m.via.find('|') + 1)) == 1;
}

// Written down a moment before it was sent, perhaps without its last letters.
static bool wasSent(const KeptText& k, const Msg& m) {
    if (k.editing) return isAnswer(m, k);
    return m.mid > k.after && m.uid == g_me.id && !m.kind && m.att.size() >= k.files.size() &&
           withoutBlanks(U(chanTokensToNames(W(m.content)))).starts_with(withoutBlanks(k.content));
}

// The writer may have gone to another channel long ago.
static void tellNotSent(long long cid) {
    if (cid == g_selChan) return;
    const Channel& c = channelOf(cid);
    std::wstring place = c.kind == CH_DM ? isolated(wname(c.peer)) + L"'s conversation" : L"#" + isolated(W(c.name));
    toast(L"Not sent", L"Your message waits in " + place + L".", AMBER, Ic::Info, 4500);
}

void keptHistory(long long cid) {
    if (g_editsLast && cid == g_selChan) editLastOwn();
    const ChanState& chan = chanStateOf(cid);
    const auto& msgs = chan.msgs;
    if (chan.end) return; // it would stand among the newest
    // So much was written meanwhile that this one may stand on an older page.
    auto unclear = [&](const KeptText& k) {
        return !k.editing && chan.more && !msgs.empty() && msgs.front().mid > k.after;
    };
    // What is only alike may be another text that I sent.
    auto anothers = [&](const Msg& m, const KeptText& k) {
        return m.content != k.content && std::ranges::any_of(g_kept, [&](const KeptText& other) {
                   return other.lost && other.cid == cid && other.content == m.content;
               });
    };
    for (auto k = g_kept.begin(); k != g_kept.end();) {
        auto tells = [&](const Msg& m) { return wasSent(*k, m) && !anothers(m, *k); };
        auto sentBefore = [&](const KeptText& other) {
            return other.lost && other.cid == cid && other.content == k->content;
        };
        const bool sent = std::ranges::count_if(msgs, tells) > std::ranges::count_if(g_kept, sentBefore);
        k = k->unsure && k->cid == cid && sent ? g_kept.erase(k) : k + 1;
    }
    for (KeptText& k : g_kept) k.unsure &= k.cid != cid;
    for (auto k = g_kept.begin(); k != g_kept.end();) {
        if (!k->lost || k->cid != cid) {
            ++k;
            continue;
        }
        auto answer =
            std::find_if(msgs.begin(), msgs.end(), [&](const Msg& m) { return isAnswer(m, *k) && !anothers(m, *k); });
        if (answer != msgs.end()) {
            bool edit = k->editing != 0;
            k = g_kept.erase(k);
            if (!edit) notBefore(cid, answer->mid);
        } else if (unclear(*k)) {
            return requestHistory(cid, msgs.front().mid);
        } else {
            k->lost = false;
            k->back = true;
            ++k;
            tellNotSent(cid);
        }
    }
}

bool keptWaits(long long cid) {
    return std::ranges::any_of(g_kept, [=](const KeptText& k) { return k.cid == cid && !k.back; });
}

void keptAskHistory() {
    for (const KeptText& k : g_kept)
        if (k.lost && g_channels.count(k.cid)) requestHistory(k.cid, 0);
}

// It goes into no other channel's composer, where the next Enter would send it to people for whom it was not meant.
// And it stays kept: a channel that was only hidden may come back.
void keptOfferStranded() {
    const size_t SHOWN = 160; // characters
    std::wstring text, why;
    for (KeptText& k : g_kept) {
        const bool gone = k.cid && !g_channels.count(k.cid);
        if (k.offered || !(k.back || k.lost) || !(gone || k.deleted) || trim(k.content).empty()) continue;
        k.offered = true;
        why = gone ? L"The channel isn't available any more." : L"The message was deleted.";
        text += (text.empty() ? L"" : L"\n") + chanTokensToNames(W(k.content));
    }
    if (text.empty()) return;
    std::wstring beginning = text.size() > SHOWN ? text.substr(0, SHOWN) + L"..." : text;
    std::ranges::replace(beginning, L'\n', L' ');
    confirmBox(L"Not sent", why + L" You had written:\n\n" + beginning, L"Copy text", false, false, [text] {
        copyAndSay(text);
        closeModal();
    });
}

// An edit of a message that is not loaded again yet is still one.
static bool canStillEdit(const KeptText& k) {
    const ChanState& chan = chanStateOf(k.cid);
    return k.editing && (findMsg(k.editing) || !coversMessage(chan, k.editing));
}

void keptGiveBack(long long cid, bool atOnce) {
    const unsigned PAUSE_MS = 1000;
    if (g_editing || g_editsLast || g_replyTo || !g_pending.empty() || g_vrecActive || !ftext(FIELD_COMPOSER).empty())
        return;
    const bool uploads = g_up.active && g_up.cid == cid; // its bar has the place of the files
    auto found = std::ranges::find_if(g_kept, [=](const KeptText& k) {
        return k.back && !k.deleted && k.cid == cid && (k.files.empty() || !uploads);
    });
    if (found == g_kept.end()) return;
    const bool asksMessages = found->unsure || (found->editing && found->editing != MY_LAST);
    if (asksMessages && !chanStateOf(cid).loaded) return; // they are on their way
    if (!atOnce && GetTickCount() - g_typedAt < PAUSE_MS) {
        g_animating = true;
        return;
    }
    KeptText k = std::move(*found);
    g_kept.erase(found);
    g_givingBack = true;
    fset(FIELD_COMPOSER, chanTokensToNames(W(k.content)));
    g_givingBack = false;
    SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_SETSEL, 0x7FFFFFFF, 0x7FFFFFFF); // whoever types on does so at its end
    for (PendingFile& f : k.files)
        if (f.size || isComing(f) || lookAtFile(f)) g_pending.push_back(std::move(f));
    if (canStillEdit(k)) g_editing = k.editing;
    else g_replyTo = k.replyTo;
    g_begunAfter = k.after;
    if (k.editing == MY_LAST) {
        g_editing = 0;
        g_editsLast = true;
        editLastOwn();
    }
    repaint();
}

// ---- for the next run ----

static Rec recordOf(const KeptText& k) {
    Rec r{{"k", "text"}, {"content", k.content}, {"back", k.back ? "1" : ""}, {"command", k.command ? "1" : ""}};
    for (auto [key, id] : {std::pair("cid", k.cid), {"reply", k.replyTo}, {"editing", k.editing}, {"after", k.after}})
        r[key] = std::to_string(id);
    int number = 0;
    for (const PendingFile& f : k.files) {
        if (isComing(f)) continue;
        if (f.spoiler) r["spoiler" + std::to_string(number)] = "1";
        r["file" + std::to_string(number++)] = U(f.path);
    }
    return r;
}

static KeptText textOf(const Rec& r) {
    KeptText k{.cid = toI(rg(r, "cid")), .content = rg(r, "content"), .replyTo = toI(rg(r, "reply"))};
    k.editing = toI(rg(r, "editing"));
    k.after = toI(rg(r, "after"));
    k.command = rg(r, "command") == "1";
    k.back = k.unsure = rg(r, "back") == "1";
    k.lost = !k.back;
    for (size_t i = 0; i < PENDING_MAX; i++) {
        const std::string number = std::to_string(i), path = rg(r, ("file" + number).c_str());
        if (path.empty()) break;
        PendingFile f;
        f.path = W(path);
        f.spoiler = rg(r, ("spoiler" + number).c_str()) == "1";
        k.files.push_back(std::move(f));
    }
    return k;
}

std::vector<Rec> keptRecords() {
    static long long uploadAfter = 0; // the newest message before the upload
    std::vector<Rec> all;
    if (std::optional<KeptText> k = begun()) all.push_back(recordOf(*k));
    else g_begunAfter = newestIn(g_writesTo);
    for (const KeptText& k : g_kept)
        if (!k.offered) all.push_back(recordOf(k));
    if (!g_up.active) {
        uploadAfter = newestIn(g_writesTo);
    } else {
        KeptText k{.cid = g_up.cid, .content = g_up.content, .replyTo = g_up.replyTo, .after = uploadAfter};
        k.files = g_up.files;
        k.back = true;
        all.push_back(recordOf(k));
    }
    std::map<long long, std::string> cards; // as returnFirstTexts() joins them
    for (const auto& [uid, text] : g_pendingDm) cards[uid] += text + " ";
    for (const auto& [uid, text] : g_cardTexts) cards[uid] += U(text);
    for (const auto& [uid, text] : cards)
        if (!text.empty()) all.push_back({{"k", "card"}, {"uid", std::to_string(uid)}, {"content", text}});
    return all;
}

void keptFromRecords(const std::vector<Rec>& records) {
    for (const Rec& r : records) {
        if (rg(r, "k") == "text") g_kept.push_back(textOf(r));
        if (rg(r, "k") == "card") g_cardTexts.emplace(toI(rg(r, "uid")), W(rg(r, "content")));
    }
    for (const auto& [cid, chan] : g_chan)
        if (chan.loaded) keptHistory(cid);
    keptAskHistory();
    repaint();
}
