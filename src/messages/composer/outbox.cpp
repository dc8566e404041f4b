#include "messages/composer/outbox.h"

#include <ranges>
#include <set>

#include "app/roof.h"
#include "base/sleep.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/view/menu.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "servers/permissions.h"
#include "servers/presence.h"
#include "store/messages.h"
#include "store/pages.h"
#include "ui/ui.h"

std::deque<Text> g_outbox;
static bool g_between = false; // two connections: what leaves before "ready" would overtake what was lost

typedef std::deque<Text>::iterator Place;

// ---- leaving ----

long long nowMs() {
    static const long long started = time(nullptr) * 1000LL - steadyMs();
    return started + steadyMs();
}

// A plugin may take its time with it, and nobody can tell whether it has been carried out.
bool isCommand(const Text& t) { return !t.editing && t.content.size() > 1 && t.content[0] == '/'; }

bool isDone(const Text& t) { return t.taken && (t.editing || isCommand(t)); }

static bool isTooOld(const Text& t) {
    constexpr long long OLD_MS = 120'000;
    return nowMs() - t.nonce > OLD_MS;
}

void post(Text text) {
    static long long last = 0;
    text.sent = true;
    text.nonce = last = std::max(nowMs(), last + 1);
    if (text.cid < 0) text.cid = conversationFor(-text.cid); // it may have its number since
    text.after = newestIn(text.cid);
    g_outbox.push_back(std::move(text));
    if (!g_net.answers() && !g_net.hold) g_net.retryNow(); // the network may be back long before the pause ends
    workOutbox();
    saveUnfinished();
}

static void enter(Text& t, decltype(Text::stage) stage) {
    t.stage = stage;
    t.since = GetTickCount();
}

static void leave(Text& t) {
    static unsigned last = 0;
    t.turn = ++last;
    t.taken = false, t.reworded = 0; // an answer on an earlier connection says nothing about this time
    enter(t, Text::LEFT);
    if (t.edit) t.content = *std::exchange(t.edit, {});
    if (t.editing) return g_net.send(Pkt("msg_edit").s("mid", t.editing).s("content", t.content));
    Pkt p = Pkt("msg_send").s("cid", t.cid).s("content", t.content);
    if (!t.fids.empty()) p.s("files", t.fids);
    p.s("nonce", t.nonce);
    if (t.replyTo) p.s("reply", t.replyTo);
    g_net.send(p);
}

static void askForPage(long long cid) {
    constexpr unsigned PAUSE_MS = 5000;
    const unsigned askedAt = chanStateOf(cid).askedAt;
    if (!askedAt || GetTickCount() - askedAt >= PAUSE_MS) requestHistory(cid, 0);
}

static Place giveBack(Place t, Returned why) {
    Text text = std::move(*t);
    t = g_outbox.erase(t);
    returnToDrafts(std::move(text), why);
    return t;
}

// The change that waited for its message leaves next.
static Place wasPosted(Place t, long long mid) {
    messageCame(*t, mid);
    if (!t->edit || *t->edit == t->content) return g_outbox.erase(t);
    *t = {.cid = t->cid, .content = *t->edit, .editing = mid, .before = t->content, .sent = true, .nonce = t->nonce};
    return t + 1;
}

void workOutbox() {
    constexpr unsigned PATIENCE_MS = 30'000, DOUBT_MS = 2000;
    if (!g_net.answers() || g_between) { // a silent line has time
        for (Text& t : g_outbox) t.since = GetTickCount();
        return;
    }
    std::set<long long> behind; // one that is missing: what was written later waits for it
    for (auto t = g_outbox.begin(); t != g_outbox.end();) {
        const bool missing = t->stage == Text::MISSING, waits = t->stage == Text::WAITS && !behind.contains(t->cid);
        const bool refused = t->refused && !missing;
        const bool unanswered =
            t->stage != Text::WAITS && int(g_net.answeredUpTo() - t->since) >= int(refused ? DOUBT_MS : PATIENCE_MS);
        if (!g_channels.count(t->cid)) {
            t = isDone(*t) ? g_outbox.erase(t) : giveBack(t, Returned::Silently);
        } else if (waits && (isTooOld(*t) || (t->edit == "" && t->files.empty()))) { // or emptied since
            t = giveBack(t, t->editing && t->turn ? Returned::Perhaps : Returned::NotSent);
        } else if (unanswered) { // some services say nothing of what they have carried out
            const bool done = !missing && !refused && (t->taken || t->editing || isCommand(*t));
            t->nonce = 0; // too old to leave: its change is a draft, as what came may be another message
            t = done ? wasPosted(t, t->reworded) : giveBack(t, refused ? Returned::Refused : Returned::Perhaps);
        } else {
            const bool begins = t->cid < 0; // with the first page comes the conversation's number
            if (waits && !begins) leave(*t);
            if (missing) behind.insert(t->cid);
            if (missing || begins) askForPage(t->cid);
            ++t;
        }
    }
    std::ranges::stable_sort(g_outbox, {}, [](const Text& t) { return t.turn - 1; }); // 0 is last
    if (std::ranges::count(g_outbox, Text::MISSING, &Text::stage) == 0) tellReturned();
}

void outboxLostConnection() { g_between = true; }

void outboxConnected() {
    if (!std::exchange(g_between, false)) return; // a second "ready" on one line
    std::erase_if(g_outbox, isDone);
    for (Text& t : g_outbox)
        if (t.stage != Text::WAITS) enter(t, t.editing ? Text::WAITS : Text::MISSING);
}

// ---- what became of it ----

bool isMine(const Msg& m) { return m.uid == g_me.id && !m.kind; }

static bool isSame(const Text& t, const Msg& m) {
    std::string fids;
    for (const Att& att : m.att) fids += (fids.empty() ? "" : ",") + att.fid;
    return t.content == m.content && t.fids == fids;
}

// What is still kept of its channel came after this message of mine, and can't be the same one.
static Place letGo(Place t, long long mid) {
    const long long cid = t->cid;
    t = wasPosted(t, mid);
    for (Text& other : g_outbox)
        if (other.cid == cid && !other.taken) other.after = std::max(other.after, mid);
    return t;
}

static Place firstLeft(const std::function<bool(const Text&)>& fits) {
    return std::ranges::find_if(g_outbox, [&](const Text& t) { return t.stage != Text::WAITS && fits(t); });
}

static Place lastOf(const std::function<bool(const Text&)>& fits) {
    const auto last = std::find_if(g_outbox.rbegin(), g_outbox.rend(), fits);
    return last == g_outbox.rend() ? g_outbox.end() : std::prev(last.base());
}

// The last text before that one that may have been refused in its place: it has only a message in other words, or is a
// command, which need not show.
static Place doubtBefore(Place later) {
    while (later != g_outbox.begin()) {
        const Text& t = *--later;
        const bool open = t.stage == Text::LEFT && !t.refused && !isDone(t);
        if (open && (t.reworded || isCommand(t))) return later;
    }
    return g_outbox.end();
}

static void giveBackBefore(Place later, Returned why) {
    const Place earlier = doubtBefore(later);
    if (earlier != g_outbox.end()) giveBack(earlier, why);
}

// A service may tidy what it posts, and reads in order. But perhaps I wrote this one elsewhere, and mine is on its way.
void sawPosted(const Msg& msg) {
    if (!isMine(msg)) return;
    const auto ofChannel = [&](const Text& t) { return t.cid == msg.cid && !t.editing; };
    auto posted = firstLeft([&](const Text& t) { return ofChannel(t) && isSame(t, msg) && !t.refused; });
    if (posted == g_outbox.end()) posted = firstLeft([&](const Text& t) { return ofChannel(t) && isSame(t, msg); });
    if (posted != g_outbox.end()) {
        if (posted->replyTo && !msg.reply) tellNoReply();
        const bool refused = posted->refused;
        const Place next = letGo(posted, msg.mid);
        if (refused) giveBackBefore(next, Returned::Refused);
        return;
    }
    const auto perhaps = firstLeft([&](const Text& t) {
        return ofChannel(t) && t.stage == Text::LEFT && !t.reworded && !t.refused && !isCommand(t);
    });
    const auto refused = lastOf([&](const Text& t) { return ofChannel(t) && t.refused; });
    if (perhaps != g_outbox.end()) perhaps->taken = true, perhaps->reworded = msg.mid;
    else if (refused == g_outbox.end()) wroteElsewhere();
    if (refused != g_outbox.end()) giveBackBefore(refused, Returned::Perhaps); // nobody can tell which: both come back
}

void sawChanged(const Msg& msg, bool otherWords) {
    const auto edit = firstLeft([&](const Text& t) { return t.editing == msg.mid && t.content == msg.content; });
    const auto perhaps = firstLeft([&](const Text& t) { return t.editing == msg.mid && !t.reworded; });
    if (edit != g_outbox.end()) {
        g_outbox.erase(edit);
    } else if (otherWords && perhaps != g_outbox.end()) { // or I wrote them elsewhere, and mine may still be refused
        perhaps->reworded = msg.mid;
        perhaps->nonce = 0; // on another line it would undo them
    }
}

void sawPage(long long cid) {
    const ChanState& chan = chanStateOf(cid);
    const std::vector<Msg>& msgs = chan.msgs;
    if (chan.end) return; // it would stand among the newest
    const Channel& c = channelOf(cid);
    const bool tells = c.kind == CH_DM || canIn(cid, Perm::ReadHistory);
    for (auto t = g_outbox.begin(); t != g_outbox.end();) {
        if (t->cid != cid || t->stage != Text::MISSING) {
            ++t;
            continue;
        }
        const auto isLater = [&](const Msg& m) { return isMine(m) && m.mid > t->after; };
        const auto posted = std::ranges::find_if(msgs, [&](const Msg& m) {
            return t->editing ? m.mid == t->editing && m.content == t->content : isLater(m) && isSame(*t, m);
        });
        if (posted != msgs.end()) {
            t = letGo(t, posted->mid);
            continue;
        }
        // It may stand there in other words, or further up, or have been deleted on another device.
        const bool reaches = !chan.more || (!msgs.empty() && msgs.front().mid <= t->after);
        const bool readWhatIsGone = c.ack > t->after && std::ranges::count(msgs, c.ack, &Msg::mid) == 0;
        const auto isUnchanged = [&](const Msg& m) { return m.mid == t->editing && m.content == t->before; };
        if (t->editing ? std::ranges::none_of(msgs, isUnchanged)
                       : !tells || !reaches || readWhatIsGone || t->refused || isCommand(*t) ||
                             std::ranges::any_of(msgs, isLater)) {
            t = giveBack(t, Returned::Perhaps);
        } else {
            t++->stage = Text::WAITS;
        }
    }
    workOutbox();
}

void sawNoPage(long long cid) {
    const bool begins = cid < 0;
    if (cid == g_selChan) g_editsLast = false; // nothing comes
    for (auto t = g_outbox.begin(); t != g_outbox.end();)
        t = t->cid == cid && (begins || t->stage == Text::MISSING)
                ? giveBack(t, begins ? Returned::Refused : Returned::Perhaps)
                : t + 1;
}

bool sawAnswer(const std::string& ctx, bool ok, const Pkt& asked) {
    const std::string& type = asked.type.empty() ? ctx : asked.type;
    const bool command = ctx == "command", edit = type == "msg_edit";
    if (!command && !edit && type != "msg_send") return false;
    const auto fits = [=](const Text& t) {
        return t.stage == Text::LEFT && !t.refused && !t.editing == !edit && (isCommand(t) || !command);
    };
    if (ok) {
        const Place done = firstLeft([=](const Text& t) { return fits(t) && !t.taken && isCommand(t) == command; });
        if (done != g_outbox.end()) done->taken = true;
        return false;
    }
    // The oldest for which no message may stand, else the newest: the service answers in order.
    Place found =
        firstLeft([&](const Text& t) { return fits(t) && isCommand(t) == command && !isDone(t) && !t.reworded; });
    if (found == g_outbox.end()) found = lastOf(fits);
    if (found == g_outbox.end()) return false;
    if (!edit && !command && doubtBefore(found) != g_outbox.end()) {
        found->refused = true;
        found->since = GetTickCount();
        return false;
    }
    if (const long long to = found->replyTo; to && !findMsg(to) && coversMessage(chanStateOf(found->cid), to)) {
        found->replyTo = 0;
        leave(*found);
        tellNoReply();
        return true;
    }
    giveBack(found, Returned::Refused);
    const Place other = firstLeft([&](const Text& t) { return edit && fits(t) && t.reworded && !isDone(t); });
    if (other != g_outbox.end()) giveBack(other, Returned::Refused); // nobody can tell which: both come back
    repaint();
    return false;
}

bool waitsInOutbox(long long cid) { return std::ranges::count(g_outbox, cid, &Text::cid) > 0; }
