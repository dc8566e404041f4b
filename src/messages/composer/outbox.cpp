#include "messages/composer/outbox.h"

#include <chrono>
#include <ranges>
#include <set>

#include "app/roof.h"
#include "base/text.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/view/menu.h"
#include "modals/asked.h"
#include "net/session.h"
#include "servers/navigation.h"
#include "servers/permissions.h"
#include "store/messages.h"
#include "store/pages.h"
#include "ui/ui.h"

std::deque<Text> g_outbox;
static bool g_between = false; // two connections: what leaves before "ready" would overtake what was lost

// ---- what is posted ----

static std::wstring withoutBlanks(const std::string& text) {
    std::wstring letters = W(text);
    std::erase_if(letters, [](wchar_t c) { return c <= L' '; });
    return letters;
}

static bool sameWords(const std::string& sent, const std::string& posted) {
    const auto same = [](wchar_t mine, wchar_t theirs) {
        return mine == theirs || (iswalnum(wint_t(mine)) && wcschr(L"*#\x2022\x2588", theirs));
    };
    return std::ranges::equal(withoutBlanks(sent), withoutBlanks(posted), same);
}

bool isPosted(const Pkt& request, const Msg& msg) {
    if (msg.uid != g_me.id || msg.kind || !sameWords(request.g("content"), msg.content)) return false;
    if (request.type == "msg_edit") return toI(request.g("mid")) == msg.mid;
    std::string files;
    for (const Att& att : msg.att) files += (files.empty() ? "" : ",") + att.fid;
    return files == request.g("files");
}

// ---- leaving ----

static long long nowMs() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

static Pkt requestFor(const Text& t) {
    if (t.editing) return Pkt("msg_edit").s("mid", t.editing).s("content", t.content);
    Pkt p = Pkt("msg_send").s("cid", t.cid).s("content", t.content);
    if (!t.fids.empty()) p.s("files", t.fids);
    p.s("nonce", t.nonce);
    if (t.replyTo) p.s("reply", t.replyTo);
    return p;
}

// A plugin may take its time with it, and nobody can tell whether it has been carried out.
static bool isCommand(const Text& t) { return !t.editing && t.content.size() > 1 && t.content[0] == '/'; }

static bool isTooOld(const Text& t) {
    constexpr long long OLD_MS = 120'000;
    return nowMs() - t.nonce > OLD_MS;
}

void post(Text text) {
    static long long last = 0;
    text.nonce = last = std::max(nowMs(), last + 1);
    text.after = newestIn(text.cid);
    text.stage = Text::WAITS;
    g_outbox.push_back(std::move(text));
    workOutbox();
    saveUnfinished();
}

static void miss(Text& t) {
    t.stage = Text::MISSING;
    t.missingSince = GetTickCount();
}

static void leave(Text& t) {
    t.again |= t.leftAt != 0;
    t.stage = Text::LEFT;
    t.leftAt = GetTickCount();
    g_net.send(requestFor(t));
}

static void askForPage(long long cid) {
    constexpr unsigned PAUSE_MS = 5000;
    const unsigned askedAt = chanStateOf(cid).askedAt;
    if (!askedAt || GetTickCount() - askedAt >= PAUSE_MS) requestHistory(cid, 0);
}

typedef std::deque<Text>::iterator Place;

static Place giveBack(Place t, Returned why) {
    returnToDrafts(std::move(*t), why);
    return g_outbox.erase(t);
}

void workOutbox() {
    constexpr unsigned PATIENCE_MS = 10'000, IN_VAIN_MS = 60'000;
    if (!g_net.answers() || g_between) { // a silent line has time, and no page comes by it
        for (Text& t : g_outbox) t.missingSince = GetTickCount();
        return;
    }
    std::set<long long> behind; // one that is missing: what was written later waits for it
    for (auto t = g_outbox.begin(); t != g_outbox.end();) {
        const bool gone = !g_channels.count(t->cid), waits = t->stage == Text::WAITS && !behind.contains(t->cid);
        const bool unanswered = t->stage == Text::LEFT && GetTickCount() - t->leftAt >= PATIENCE_MS;
        if (unanswered && !isCommand(*t)) miss(*t);
        const bool missing = t->stage == Text::MISSING;
        if (gone) {
            t = giveBack(t, Returned::Silently);
        } else if (waits && isTooOld(*t)) {
            t = giveBack(t, Returned::NotSent);
        } else if (missing && GetTickCount() - t->missingSince >= IN_VAIN_MS) { // no page comes
            t = giveBack(t, Returned::Perhaps);
        } else {
            if (waits) leave(*t);
            if (missing) behind.insert(t->cid);
            if (missing) askForPage(t->cid);
            ++t;
        }
    }
    if (std::ranges::count(g_outbox, Text::MISSING, &Text::stage) == 0) tellReturned();
}

void outboxLostConnection() { g_between = true; }

void outboxConnected() {
    g_between = false;
    for (Text& t : g_outbox) {
        if (t.stage != Text::WAITS) miss(t);
        t.again = false;
    }
}

// ---- what became of it ----

// What is still kept came after this message of mine, and can't be the same one.
static Place done(Place t, const Msg& msg) {
    const long long cid = t->cid, edited = t->editing;
    t = g_outbox.erase(t);
    for (Text& other : g_outbox)
        if (other.cid == cid && !edited) other.after = std::max(other.after, msg.mid);
    if (!edited) draftsCameAfter(cid, msg.mid);
    return t;
}

static bool answers(const Msg& msg, bool edit) {
    const auto posted = std::ranges::find_if(g_outbox, [&](const Text& t) {
        return (t.leftAt || t.stage == Text::MISSING) && t.cid == msg.cid && !t.editing == !edit &&
               isPosted(requestFor(t), msg);
    });
    if (posted == g_outbox.end()) return false;
    done(posted, msg);
    return true;
}

void sawPosted(const Msg& msg) {
    if (!answers(msg, false)) draftWasPosted(msg);
}

void sawChanged(const Msg& msg) { answers(msg, true); }

static bool isAnswer(const Text& t, const Msg& m) {
    if (t.editing) return isPosted(requestFor(t), m);
    if (m.mid <= t.after) return false;
    if (!isCommand(t) || m.via.empty()) return isPosted(requestFor(t), m);
    return toI(m.via) == g_me.id && t.content.find(m.via.substr(m.via.find('|') + 1)) == 1;
}

// It has arrived, but its user may have deleted it on another device: he has read there what is no more, or one that
// left after it is there.
static bool mayBeDeleted(Place t, const std::vector<Msg>& msgs) {
    const long long read = channelOf(t->cid).ack;
    if (t->editing) return false;
    if (read > t->after && std::ranges::count(msgs, read, &Msg::mid) == 0) return true;
    return std::any_of(t + 1, g_outbox.end(), [&](const Text& later) {
        return later.cid == t->cid && !later.editing && later.stage == Text::MISSING &&
               std::ranges::any_of(msgs, [&](const Msg& m) { return isAnswer(later, m); });
    });
}

void sawPage(long long cid) {
    const ChanState& chan = chanStateOf(cid);
    const auto& msgs = chan.msgs;
    if (chan.end) return; // it would stand among the newest
    const bool tells = channelOf(cid).kind == CH_DM || canIn(cid, Perm::ReadHistory);
    for (auto t = g_outbox.begin(); t != g_outbox.end();) {
        if (t->cid != cid || t->stage != Text::MISSING || (t->leftAt && !askedSince(t->leftAt))) {
            ++t;
            continue;
        }
        const auto rewritesIt = [&](const Text& later) { return t->editing && later.editing == t->editing; };
        if (std::any_of(t + 1, g_outbox.end(), rewritesIt)) { // and may be there already
            t = g_outbox.erase(t);
            continue;
        }
        const auto answer = std::ranges::find_if(msgs, [&](const Msg& m) { return isAnswer(*t, m); });
        if (answer != msgs.end()) {
            t = done(t, *answer);
            continue;
        }
        // So much was written meanwhile that it may stand on an older page.
        if (!t->editing && chan.more && !msgs.empty() && msgs.front().mid > t->after)
            return requestHistory(cid, msgs.front().mid);
        // It may have arrived, and been rewritten on another device.
        const bool rewritten = std::ranges::any_of(msgs, [&](const Msg& m) {
            return (t->editing ? m.mid == t->editing : m.mid > t->after) && m.uid == g_me.id && !m.kind && m.edited;
        });
        const bool unknown = !tells || isCommand(*t) || t->again || rewritten || mayBeDeleted(t, msgs) ||
                             (t->editing && !coversMessage(chan, t->editing));
        if (unknown || isTooOld(*t)) {
            t = giveBack(t, unknown ? Returned::Perhaps : Returned::NotSent);
        } else {
            t->stage = Text::WAITS;
            ++t;
        }
    }
    for (const Msg& m : std::vector(msgs)) // what has come back may have reached the service late
        if (m.uid == g_me.id) draftWasPosted(m);
    settleUnsure(cid);
    workOutbox();
}

// That proves nothing. It is asked for once more.
void sawNoPage(long long cid) {
    constexpr int ENOUGH = 2;
    for (auto t = g_outbox.begin(); t != g_outbox.end();) {
        const bool enough = t->cid == cid && t->stage == Text::MISSING && ++t->vain >= ENOUGH;
        t = enough ? giveBack(t, Returned::Perhaps) : t + 1;
    }
}

bool sawAnswer(const std::string& ctx, bool ok, const Pkt& asked) {
    const std::string &type = asked.type.empty() ? ctx : asked.type, content = asked.g("content");
    const bool command = ctx == "command", edit = type == "msg_edit";
    if (!command && !edit && type != "msg_send") return false;
    if (ok && !command) return false; // the message itself is the answer
    const auto left = [&](auto fits) {
        return std::ranges::find_if(
            g_outbox, [&](const Text& t) { return t.stage == Text::LEFT && !t.editing == !edit && fits(t); });
    };
    auto found = std::ranges::find(g_outbox, toI(asked.g("nonce")), &Text::nonce);
    if (found == g_outbox.end()) found = left([&](const Text& t) { return !content.empty() && t.content == content; });
    if (found == g_outbox.end()) found = left([&](const Text& t) { return isCommand(t) == command; });
    if (found == g_outbox.end()) return false;
    if (const long long to = found->replyTo; !ok && to && !findMsg(to) && coversMessage(chanStateOf(found->cid), to)) {
        found->replyTo = 0;
        found->leftAt = 0;
        leave(*found);
        tellNoReply();
        return true;
    }
    if (!ok) returnToDrafts(std::move(*found), Returned::Refused);
    g_outbox.erase(found);
    repaint();
    return false;
}

bool waitsInOutbox(long long cid) { return std::ranges::count(g_outbox, cid, &Text::cid) > 0; }
