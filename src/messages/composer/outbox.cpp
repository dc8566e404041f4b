#include "messages/composer/outbox.h"

#include <ranges>
#include <set>

#include "app/roof.h"
#include "base/sleep.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/navigation.h"
#include "messages/view/menu.h"
#include "net/session.h"
#include "people/presence.h"
#include "store/messages.h"
#include "store/pages.h"
#include "store/permissions.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ui.h"

std::deque<Text> g_outbox;
typedef std::deque<Text>::iterator Place;

constexpr int ANSWER_MS = 30'000; // after this time, no answer comes any more

long long nowMs() {
    static const long long started = time(nullptr) * 1000LL - steadyMs();
    return started + steadyMs();
}

bool isMine(const Msg& m) { return m.uid == g_me.id && !m.kind; }
bool isCommand(const Text& t) { return !t.editing && t.content.size() > 1 && t.content[0] == '/'; }
bool isDone(const Text& t) { return t.state == Text::ACCEPTED && (t.editing || isCommand(t)); }
bool isAnswered(const Text& t) { return t.state == Text::ACCEPTED || t.maybePostedAs; }
bool waitsInOutbox(long long cid) { return std::ranges::count(g_outbox, cid, &Text::cid) > 0; }

// True if the text was sent on this connection and not refused.
static bool isUnderway(const Text& t) { return !t.inDoubt && (t.state == Text::SENT || t.state == Text::ACCEPTED); }

// ---- from state to state ----

void post(Text text) {
    static long long last = 0;
    text.nonce = last = std::max(nowMs(), last + 1);
    if (text.cid < 0) text.cid = conversationFor(-text.cid); // the conversation may have got its real id meanwhile
    text.newestBefore = newestIn(text.cid);
    g_outbox.push_back(std::move(text));
    if (!g_net.answers() && !g_net.hold) g_net.retryNow(); // rather than wait for the next attempt
    workOutbox();
    saveUnfinished();
}

static void send(Text& t) {
    static unsigned last = 0;
    t.sendOrder = ++last;
    t.state = Text::SENT;
    t.since = GetTickCount();
    t.maybePostedAs = 0; // if there was such a message, it has been deleted since
    if (t.newContent) t.content = *std::exchange(t.newContent, {});
    if (t.editing) return g_net.send(Pkt("msg_edit").s("mid", t.editing).s("content", t.content));
    Pkt p = Pkt("msg_send").s("cid", t.cid).s("content", t.content);
    if (!t.fids.empty()) p.s("files", t.fids);
    p.s("nonce", t.nonce);
    if (t.replyTo) p.s("reply", t.replyTo);
    g_net.send(p);
}

static Place giveBack(Place t, Returned why) {
    Text text = std::move(*t);
    t = g_outbox.erase(t);
    returnToDrafts(std::move(text), why);
    return t;
}

// The text was posted. If the user has changed it meanwhile, the new words become an edit of its message.
static Place wasPosted(Place t, long long mid) {
    redirectEdits(*t, mid);
    if (!t->newContent || *t->newContent == t->content) return g_outbox.erase(t);
    const bool needsUser = t->needsUser;
    *t = {.cid = t->cid, .content = *t->newContent, .editing = mid, .oldContent = t->content, .nonce = t->nonce};
    t->needsUser = needsUser;
    return t + 1;
}

static void askForPage(long long cid) {
    constexpr unsigned PAUSE_MS = 5000;
    const unsigned askedAt = chanStateOf(cid).askedAt;
    if (!askedAt || GetTickCount() - askedAt >= PAUSE_MS) requestHistory(cid, 0);
}

static bool hasWaited(const Text& t, int ms) { return int(g_net.answeredUpTo() - t.since) >= ms; }

// ---- what is due: each of these may send, return or forget a text, and returns the place of the next one ----

static Place sendQueued(Place t) {
    constexpr int OLD_MS = 120'000;
    const bool tooOld = t->needsUser || nowMs() - t->nonce > OLD_MS;
    const bool emptied = t->newContent == "" && t->files.empty();
    // An edit that was sent before the connection was lost may have been saved.
    if (tooOld || emptied) return giveBack(t, t->editing && t->sendOrder ? Returned::Perhaps : Returned::NotSent);
    if (t->cid > 0) send(*t);
    else askForPage(t->cid); // this request also asks for the real id of a new conversation
    return t + 1;
}

static Place awaitAnswer(Place t) {
    constexpr int DOUBT_MS = 2000;
    if (t->state == Text::MAYBE_REFUSED) return hasWaited(*t, DOUBT_MS) ? giveBack(t, Returned::Refused) : t + 1;
    if (!hasWaited(*t, ANSWER_MS)) return t + 1;
    const bool needsAnswer = !t->editing && !isCommand(*t); // some services say nothing about edits and commands
    if (t->state == Text::SENT && needsAnswer) return giveBack(t, Returned::Perhaps);
    t->needsUser = true; // for `newContent`: maybePostedAs may be another message
    return wasPosted(t, t->maybePostedAs);
}

// `held`: channels with an earlier text in doubt. Later texts there wait until that is settled.
static Place advance(Place t, std::set<long long>& held) {
    if (!g_channels.count(t->cid)) return isDone(*t) ? g_outbox.erase(t) : giveBack(t, Returned::Silently);
    if (t->inDoubt) {
        if (hasWaited(*t, ANSWER_MS)) return giveBack(t, Returned::Perhaps);
        held.insert(t->cid);
        askForPage(t->cid);
        return t + 1;
    }
    if (t->state != Text::QUEUED) return awaitAnswer(t);
    return held.contains(t->cid) ? t + 1 : sendQueued(t);
}

void workOutbox() {
    if (!g_net.answers() || g_recordsOutdated) { // while the connection is silent, timeouts stand still
        for (Text& t : g_outbox) t.since = GetTickCount();
        return;
    }
    std::set<long long> held;
    for (auto t = g_outbox.begin(); t != g_outbox.end();) t = advance(t, held);
    std::ranges::stable_sort(g_outbox, {}, [](const Text& t) { return std::pair(t.sendOrder == 0, t.sendOrder); });
    if (std::ranges::count(g_outbox, true, &Text::inDoubt) == 0) tellReturned();
}

void outboxConnected() {
    std::erase_if(g_outbox, isDone);
    for (Text& t : g_outbox) {
        if (t.state == Text::QUEUED) continue;
        t.since = GetTickCount();
        t.inDoubt = !t.editing;
        if (t.editing) t.state = Text::QUEUED;
    }
}

// ---- what the service says ----

static Place firstSent(const std::function<bool(const Text&)>& fits) {
    return std::ranges::find_if(g_outbox, [&](const Text& t) { return t.state != Text::QUEUED && fits(t); });
}

static Place lastOf(const std::function<bool(const Text&)>& fits) {
    const auto last = std::find_if(g_outbox.rbegin(), g_outbox.rend(), fits);
    return last == g_outbox.rend() ? g_outbox.end() : std::prev(last.base());
}

static bool isSame(const Text& t, const Msg& m) {
    std::string fids;
    for (const Att& att : m.att) fids += (fids.empty() ? "" : ",") + att.fid;
    return t.content == m.content && t.fids == fids;
}

// The text was posted as this message. Other texts in its channel weren't yet, so their messages will be newer.
static Place confirmPosted(Place t, long long mid) {
    const long long cid = t->cid;
    t = wasPosted(t, mid);
    for (Text& other : g_outbox)
        if (other.cid == cid && !isAnswered(other)) other.newestBefore = std::max(other.newestBefore, mid);
    return t;
}

// Returns the last text before `later` that may be the refused one instead: no message proves that it was posted.
static Place doubtBefore(Place later) {
    while (later != g_outbox.begin()) {
        const Text& t = *--later;
        if (isUnderway(t) && !isDone(t) && (t.maybePostedAs || isCommand(t))) return later;
    }
    return g_outbox.end();
}

static void giveBackBefore(Place later, Returned why) {
    const Place earlier = doubtBefore(later);
    if (earlier != g_outbox.end()) giveBack(earlier, why);
}

void sawPosted(const Msg& msg) {
    if (!isMine(msg)) return;
    const auto ofChannel = [&](const Text& t) { return t.cid == msg.cid && !t.editing; };
    const auto isRefused = [&](const Text& t) { return ofChannel(t) && t.state == Text::MAYBE_REFUSED; };
    auto posted = firstSent([&](const Text& t) { return ofChannel(t) && isSame(t, msg) && !isRefused(t); });
    if (posted == g_outbox.end()) posted = firstSent([&](const Text& t) { return isRefused(t) && isSame(t, msg); });
    if (posted != g_outbox.end()) {
        if (posted->replyTo && !msg.reply) tellNoReply();
        const bool otherRefused = isRefused(*posted);
        const Place next = confirmPosted(posted, msg.mid);
        if (otherRefused) giveBackBefore(next, Returned::Refused);
        return;
    }
    // Other words: the service may have changed the oldest text, or the user has written on another device.
    const auto maybeChanged =
        firstSent([&](const Text& t) { return ofChannel(t) && isUnderway(t) && !t.maybePostedAs && !isCommand(t); });
    const auto refused = lastOf(isRefused);
    if (maybeChanged != g_outbox.end()) {
        maybeChanged->state = Text::ACCEPTED;
        maybeChanged->maybePostedAs = msg.mid;
    } else if (refused == g_outbox.end()) {
        wroteElsewhere();
    }
    if (refused != g_outbox.end()) giveBackBefore(refused, Returned::Perhaps); // unclear which was refused: both return
}

void sawChanged(const Msg& msg, bool otherWords) {
    const auto saved = firstSent([&](const Text& t) { return t.editing == msg.mid && t.content == msg.content; });
    if (saved != g_outbox.end()) {
        g_outbox.erase(saved);
        return;
    }
    const auto maybeChanged = firstSent([&](const Text& t) { return t.editing == msg.mid && !t.maybePostedAs; });
    if (!otherWords || maybeChanged == g_outbox.end()) return;
    maybeChanged->maybePostedAs = msg.mid; // or the words come from another device, and the edit may still be refused
    maybeChanged->needsUser = true;        // sent again on a new connection, the edit would undo the other words
}

// Finds out from the newest messages, which `chan` has, whether the text was posted before the connection was lost.
static Place endDoubt(Place t, const ChanState& chan) {
    const std::vector<Msg>& msgs = chan.msgs;
    const Channel& c = channelOf(t->cid);
    const auto isNewer = [&](const Msg& m) { return isMine(m) && m.mid > t->newestBefore; };
    const auto found = std::ranges::find_if(
        msgs, [&](const Msg& m) { return t->editing ? m.mid == t->editing : isNewer(m) && isSame(*t, m); });
    if (found != msgs.end() && found->content == t->content) return confirmPosted(t, found->mid);
    // The text may have been posted in other words or further up, or deleted on another device since.
    const bool mayRead = c.kind == CH_DM || canIn(t->cid, Perm::ReadHistory);
    const bool reachesBack = !chan.more || (!msgs.empty() && msgs.front().mid <= t->newestBefore);
    const bool lastReadIsGone = c.ack > t->newestBefore && std::ranges::count(msgs, c.ack, &Msg::mid) == 0;
    const bool unclear = t->editing ? found == msgs.end() || found->content != t->oldContent
                                    : !mayRead || !reachesBack || lastReadIsGone || t->state == Text::MAYBE_REFUSED ||
                                          isCommand(*t) || std::ranges::any_of(msgs, isNewer);
    if (unclear) return giveBack(t, Returned::Perhaps);
    t->state = Text::QUEUED;
    t->inDoubt = false;
    return t + 1;
}

void sawPage(long long cid) {
    const ChanState& chan = chanStateOf(cid);
    if (chan.missingFrom) return; // the newest messages are not loaded
    for (auto t = g_outbox.begin(); t != g_outbox.end();) t = t->cid == cid && t->inDoubt ? endDoubt(t, chan) : t + 1;
    workOutbox();
}

void sawNoPage(long long cid) {
    if (cid == g_selChan) g_editsLast = false; // the message to edit won't come
    const bool isNewConversation = cid < 0;
    const Returned why = isNewConversation ? Returned::Refused : Returned::Perhaps;
    for (auto t = g_outbox.begin(); t != g_outbox.end();)
        t = t->cid == cid && (isNewConversation || t->inDoubt) ? giveBack(t, why) : t + 1;
}

bool sawAnswer(const std::string& ctx, bool ok, const Pkt& asked) {
    const std::string& type = asked.type.empty() ? ctx : asked.type;  // `asked` is empty if the request is unknown
    const bool command = ctx == "command", edit = type == "msg_edit"; // "command": a text with "/"
    if (!command && !edit && type != "msg_send") return false;
    // `isMeant`: what the answer names. `fits`: also a command, because a refusal may call that "msg_send".
    const auto fits = [=](const Text& t) { return isUnderway(t) && !t.editing == !edit && (isCommand(t) || !command); };
    const auto isMeant = [=](const Text& t) { return fits(t) && isCommand(t) == command && !isDone(t); };
    if (ok) {
        const Place accepted = firstSent([=](const Text& t) { return isMeant(t) && t.state == Text::SENT; });
        if (accepted != g_outbox.end()) accepted->state = Text::ACCEPTED;
        return false;
    }
    // The service answers in order: the refused text is the oldest without a message, or else the newest.
    Place refused = firstSent([=](const Text& t) { return isMeant(t) && !t.maybePostedAs; });
    if (refused == g_outbox.end()) refused = lastOf(fits);
    if (refused == g_outbox.end()) return false;
    if (!edit && !command && doubtBefore(refused) != g_outbox.end()) { // the next message tells which one was refused
        refused->state = Text::MAYBE_REFUSED;
        refused->since = GetTickCount();
        return false;
    }
    // If the message that it replies to was deleted, sends the text again as an ordinary message.
    if (const long long to = refused->replyTo; to && !findMsg(to) && coversMessage(chanStateOf(refused->cid), to)) {
        refused->replyTo = 0;
        send(*refused);
        tellNoReply();
        return true;
    }
    giveBack(refused, Returned::Refused);
    const Place other = firstSent([=](const Text& t) { return edit && isMeant(t) && t.maybePostedAs; });
    if (other != g_outbox.end()) giveBack(other, Returned::Refused); // unclear which was refused: both return
    repaint();
    return false;
}

// True if a text of mine waits for its answer, though its request may be gone from the queue: a message that I wrote on
// another device was taken for the answer.
bool isTextUnanswered() {
    return std::ranges::any_of(g_outbox, [](const Text& t) {
        constexpr unsigned PATIENCE_MS = 10'000;
        constexpr unsigned SOON_MS = 2000; // later, that message is probably this text, changed by the service
        const bool awaitsAnswer = t.state != Text::QUEUED && !t.inDoubt && !isDone(t);
        return awaitsAnswer && GetTickCount() - t.since < (t.maybePostedAs ? SOON_MS : PATIENCE_MS);
    });
}
