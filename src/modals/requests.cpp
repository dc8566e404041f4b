#include "modals/requests.h"

#include <array>
#include <map>
#include <ranges>
#include <set>
#include <thread>

#include "base/text.h"
#include "modals/asked.h"
#include "modals/requests_table.h"
#include "net/session.h"
#include "store/records.h"

std::deque<Request> g_requests;

namespace {

// ---- which answer belongs to which request ----

const RequestRow& rowOf(const std::string& type) {
    static constexpr RequestRow usual;
    const RequestRow* row = std::ranges::find(REQUESTS, type, &RequestRow::type);
    return row == std::end(REQUESTS) ? usual : *row;
}

bool isLookUp(const std::string& type) { return rowOf(type).traits & LOOKS_UP; }

bool isAnsweredBy(const std::string& type, const std::string& answer) {
    return std::ranges::count(splitOn(std::string(rowOf(type).answers), ' '), answer) > 0;
}

bool isAnswerTo(const Pkt& request, const Pkt& answer) {
    const std::string ctx = answer.g("ctx"), type = request.type;
    if (answer.type == "ok" || answer.type == "error") {
        if (ctx == "command") return type == "msg_send" && request.g("content").starts_with('/');
        if (ctx == "upload") return type == "upload_begin" || type == "upload_chunk";
        const long long peer = type == "dm_open" ? channelOf(toI(answer.g("cid"))).peer : 0;
        if (peer && peer != toI(request.g("uid"))) return false; // the answer is for a conversation with somebody else
        const bool codeFirst = type == "change_email" && request.g("confirm").empty(); // answered by "code_sent"
        const bool mayBeOk = isSilent(type) || (isAnsweredBy(type, "ok") && !codeFirst);
        return type == ctx && (answer.type == "error" || mayBeOk);
    }
    if (answer.type == "code_sent") // "ctx" says what the code is for
        return type == (ctx == "verify"  ? "resend_code"
                        : ctx == "reset" ? "pw_reset_begin"
                                         : ctx) &&
               request.g("confirm").empty();
    if (!isAnsweredBy(type, answer.type)) return false;
    if (answer.type == "msg") return toI(answer.g("uid")) == g_me.id && request.g("cid") == answer.g("cid");
    if (answer.type == "msg_update") // with another text it tells of somebody's reaction or the like
        return request.g("mid") == answer.g("mid") && request.g("content") == answer.g("content");
    return true;
}

// True unless the answer names another channel, user or the like than the request. An answer may name nothing.
bool nameTheSame(const Pkt& request, const Pkt& answer) {
    auto differs = [&](const char* key) {
        const std::string asked = request.g(key), told = answer.g(key);
        return !asked.empty() && !told.empty() && asked != told;
    };
    return std::ranges::none_of(
        std::array{"cid", "gid", "uid", "mid", "fid", "key", "url", "q", "username", "iid", "content"}, differs);
}

// ---- the queue ----

constexpr int PATIENCE_MS = 10'000; // after this time an answer hardly ever comes

unsigned g_number = 0; // of the newest request
unsigned g_last = 0;   // of the last one that needs an answer; after a repetition: of the one that was sent

// The last request of each type, also when it has been answered.
struct LastOfType {
    size_t content = 0; // hash of the request, which may hold a password; 0 if it isn't the user's
    unsigned number = 0, at = 0;
};
std::map<std::string, LastOfType> g_lastOfType;

// Time in which the answer is only delayed behind other packets doesn't count.
bool hasWaited(const Request& r, int ms) { return int(g_net.answeredUpTo() - r.at) >= ms; }

// True if the records show that the request was carried out. Only a call then still needs the answer, to begin.
bool showsAsDone(const Request& r) {
    const Pkt& request = r.sent;
    const long long uid = toI(request.g("uid"));
    return (r.shows && r.shows()) ||
           (request.type == "dm_open" && request.g("call") == "0" && conversationWith(uid) > 0) ||
           (request.type == "stream_start" && voiceOf(g_me.id).stream) ||
           (request.type == "stream_watch" && request.g("on") == "0"); // stops watching
}

// True if the records show the change by now, or hardly ever will. A record that comes before the answer may tell of
// somebody else's change. While the connection is silent, both may still come. If it is lost, the records of the next
// "ready" tell what became of the change. A lost status is sent again.
bool isCaughtUp(const Request& change) {
    const bool mayCome = g_net.silent || change.stage == Request::LOST || !hasWaited(change, PATIENCE_MS);
    const bool givenUp = !mayCome && change.sent.type != "presence";
    return givenUp || (change.recordsChanged && change.stage == Request::DONE);
}

// True while a record may still come that shows what the user's request did. The service sends it shortly before the
// "ok" or after it, and the user waits for it as much as for the answer.
bool awaitsRecord(const Request& r) {
    constexpr int SOON_MS = 1000; // after the "ok": a later record may tell of somebody else's change
    const bool changesOne = !isSilent(r.sent.type) && !rowOf(r.sent.type).traits; // exactly one record
    const bool waits = (r.stage == Request::WAITING && !hasWaited(r, PATIENCE_MS)) ||
                       (r.stage == Request::DONE && !hasWaited(r, SOON_MS));
    return r.byHand && changesOne && waits && !r.recordCame;
}

// True if the request can leave the queue: no packet needs it any more.
bool isOver(const Request& r) {
    constexpr int LONGEST_MS = 600'000; // until then a busy service may still answer
    if (r.readRecords) return false;
    const bool forgotten = hasWaited(r, LONGEST_MS);
    switch (r.stage) {
    case Request::WAITING: return showsAsDone(r);
    case Request::LATE:
    case Request::ABANDONED: return forgotten || showsAsDone(r);
    case Request::SIGNED_IN: return false;
    case Request::DONE: return forgotten || !(r.wish.done || awaitsRecord(r));
    case Request::LOST: return !r.wish.done;
    }
    return true;
}

// Returns the oldest request to which this can be the answer. The conditions in `rank` count more than its age.
std::deque<Request>::iterator oldestMatching(const Pkt& answer) {
    auto best = g_requests.end();
    std::tuple<bool, bool, bool> highest;
    for (auto r = g_requests.begin(); r != g_requests.end(); ++r) {
        const bool answered = r->stage == Request::LOST || (r->stage == Request::DONE && !isSilent(r->sent.type));
        if (answered || !isAnswerTo(r->sent, answer)) continue;
        const bool stillSignedIn = r->stage != Request::ABANDONED, sameIds = nameTheSame(r->sent, answer);
        // With `readRecords`, an answer to an older change must not end a newer one, or the next would undo it.
        const bool stillExpected = r->isOpen() || r->readRecords || rowOf(r->sent.type).traits & IN_ORDER;
        const std::tuple rank(stillSignedIn, sameIds, stillExpected);
        if (best == g_requests.end() || rank > highest) {
            best = r;
            highest = rank;
        }
    }
    return best;
}

// Returns the request that a nameless refusal is most likely for: the newest, preferably a change, and one of the user.
// Never a page of messages. Nor a call, which would end because of something else: joinMayBeRefused() ends it if the
// service doesn't let me in.
std::deque<Request>::iterator newestOpen() {
    auto best = g_requests.end();
    std::pair<bool, bool> highest;
    for (auto r = g_requests.begin(); r != g_requests.end(); ++r) {
        const std::string& type = r->sent.type;
        const bool signsIn = type == "resume" || r->stage == Request::SIGNED_IN; // its refusal always names it
        if (!r->isOpen() || signsIn || type == "history" || type == "voice_join") continue;
        const bool isChange = !isLookUp(type);
        if (const std::pair rank(isChange, r->byHand); rank >= highest) {
            best = r;
            highest = rank;
        }
    }
    // Of several changes of a setting the oldest, as answers come in order.
    const bool isSetting = best != g_requests.end() && best->readRecords;
    return isSetting ? oldestMatching(Pkt("error").s("ctx", best->sent.type)) : best;
}

// Returns the request that this packet answers, or the end if there is none.
std::deque<Request>::iterator askedFor(const Pkt& answer) {
    return isNameless(answer) ? newestOpen() : oldestMatching(answer);
}

// True if the request may change this record: it names the same ids, and no others.
bool mayChange(const Pkt& request, const Rec& record) {
    static const std::map<std::string, std::set<std::string>> idsOf = {
        {"c", {"cid"}}, {"f", {"uid"}}, {"g", {"gid"}}, {"m", {"gid", "uid"}}, {"r", {"rid"}}};
    const auto ids = idsOf.find(rg(record, "k")); // channel, friend, server, member or role
    return ids != idsOf.end() && std::ranges::all_of(std::array{"cid", "gid", "rid", "uid"}, [&](const char* id) {
               return request.g(id) == (ids->second.contains(id) ? rg(record, id) : "");
           });
}

// Returns the user's request whose effect these records show, or the end if they tell of anything else.
std::deque<Request>::iterator shownBy(const Pkt& news) {
    if (news.type != "sync" && news.type != "remove") return g_requests.end();
    return std::ranges::find_if(g_requests, [&](const Request& r) {
        if (!awaitsRecord(r)) return false;
        auto changed = [&](const Rec& record) { return mayChange(r.sent, record); };
        auto person = [](const Rec& record) { return rg(record, "k") == "u"; }; // comes together with a new friend
        return std::ranges::any_of(news.records, changed) &&
               std::ranges::all_of(news.records, [&](const Rec& record) { return changed(record) || person(record); });
    });
}

size_t contentOf(const Pkt& p) { return std::hash<std::string>()(encode(p)); }

// Names what a request changes. Of several requests for the same thing only the last one counts.
std::string thingOf(const Pkt& request) {
    const bool friendship = request.type.starts_with("friend_") || request.type == "block"; // friend_remove unblocks
    std::string thing = friendship ? "friendship" : request.type;
    for (const char* id : {"gid", "uid", "cid", "mid", "rid", "iid", "emoji", "username", "code"})
        thing += ' ' + request.g(id);
    return thing;
}

std::deque<Request>::iterator numbered(unsigned number) {
    return std::ranges::find(g_requests, number, &Request::number);
}

const auto UI_THREAD = std::this_thread::get_id(); // globals are initialised on it

} // namespace

bool isNameless(const Pkt& answer) {
    // These are no types either, but say what they are about.
    static const std::set<std::string> others = {"command", "upload", "maint", "update", "pl_storage_busy"};
    const std::string ctx = answer.g("ctx");
    return answer.type == "error" && !others.contains(ctx) && !isSilent(ctx) && !g_lastOfType.contains(ctx);
}

bool isSilent(const std::string& type) { return rowOf(type).answers.empty(); }

bool Request::isOpen() const {
    return stage == SIGNED_IN || ((stage == WAITING || stage == ABANDONED) && !hasWaited(*this, PATIENCE_MS));
}

// ---- sending ----

void noteRequest(const Pkt& p) {
    if (std::this_thread::get_id() != UI_THREAD) return; // pings and crash reports: nothing waits for them
    for (Request& r : g_requests)
        if (r.wish.done && thingOf(r.sent) == thingOf(p)) r.wish = {}; // the user wants something else now
    const bool chunk = p.type == "upload_chunk";                       // don't keep a copy of its data
    Request request{.sent = chunk ? Pkt(p.type).s("fid", p.g("fid")) : p,
                    .number = ++g_number,
                    .at = GetTickCount(),
                    .stage = isSilent(p.type) ? Request::DONE : Request::WAITING,
                    .byHand = qv_byUser() || awaitedByUser(), // also if it is sent by the answer to the user's request
                    .origin = originFor(p),
                    .wish = wishOf(p)};
    if (request.stage == Request::WAITING) {
        g_lastOfType[p.type] = {qv_byUser() ? contentOf(p) : 0, g_number, request.at};
        g_last = g_number;
    }
    g_requests.push_back(std::move(request));
}

bool isRepeated(const Pkt& p) {
    constexpr unsigned DOUBLE_CLICK = 450; // ms
    if (!qv_byUser() || isSilent(p.type) || !g_lastOfType.contains(p.type)) return false;
    if (rowOf(p.type).traits & EACH_COUNTS) return false;
    const LastOfType& last = g_lastOfType[p.type];
    const auto request = numbered(last.number);
    const bool open = request != g_requests.end() && request->isOpen();
    const bool twice = GetTickCount() - last.at < DOUBLE_CLICK && !isLookUp(p.type);
    if (!(twice || open) || contentOf(p) != last.content) return false;
    g_last = last.number;              // the dialog then waits for the answer to that request
    if (request != g_requests.end()) { // the answer belongs to the place of the last click
        request->origin = originFor(p);
        request->withdrawn = false;
    }
    return true;
}

Awaited& Awaited::operator=(bool waits) {
    request = waits ? g_last : 0;
    return *this;
}

Awaited::operator bool() const {
    const auto awaited = numbered(request);
    return awaited != g_requests.end() && awaited->isOpen();
}

bool Awaited::inVain() const {
    const auto awaited = numbered(request);
    return awaited != g_requests.end() && awaited->stage == Request::LATE;
}

Request* lastSent(const std::string& type) {
    const auto last = numbered(g_last);
    return last == g_requests.end() || last->sent.type != type ? nullptr : &*last;
}

void whenDone(std::function<void()> say) {
    const auto last = numbered(g_last);
    if (last != g_requests.end()) last->done = std::move(say);
}

void withdraw(const char* type) {
    for (Request& r : g_requests) r.withdrawn |= r.sent.type == type;
}

// ---- settings that are sent as a whole ----

Pkt latest(const Pkt& stored) {
    for (const Request& r : g_requests | std::views::reverse)
        if (r.readRecords && thingOf(r.sent) == thingOf(stored)) return r.sent;
    return stored;
}

void sendWhole(Stored stored, const Pkt& changed) {
    const Pkt now = stored();
    const bool same = latest(now).records == changed.records;
    const unsigned before = g_number;
    g_net.send(changed);
    // Not sent: it repeats the last one, or there is no connection. The next connection sends only a status.
    if (g_number == before) {
        if (changed.type != "presence") return; // the status
        g_requests.push_back({.sent = changed, .number = ++g_number, .at = GetTickCount(), .stage = Request::LOST});
    }
    Request& change = g_requests.back();
    change.readRecords = std::move(stored);
    change.lastRead = now;
    change.recordsChanged = same;
}

void forgetChanges() {
    for (Request& r : g_requests)
        if (r.stage != Request::WAITING && r.stage != Request::LATE) r.readRecords = {};
        else if (r.readRecords) r.lastRead = r.readRecords(); // sent on the new connection: its record will come later
}

// ---- answers ----

std::optional<Request> takeAnswered(Pkt& answer, bool textWaits) {
    if (answer.type == "ready") // or they would take answers of the new session
        std::erase_if(g_requests, [](const Request& r) { return r.stage == Request::ABANDONED; });
    const bool nameless = isNameless(answer);
    const auto found = askedFor(answer);
    if (found == g_requests.end()) {
        if (nameless && textWaits) answer.s("ctx", "msg_send");
        const auto shown = shownBy(answer);
        if (shown == g_requests.end()) return {};
        shown->recordCame = true;
        return *shown;
    }
    const Request request = *found;
    if (answer.type == "auth_ok") {
        found->stage = Request::SIGNED_IN;
    } else if (answer.type == "ok") { // kept, because the record that it changes may come later
        found->stage = Request::DONE;
        found->at = GetTickCount();
        found->wish = {};
    } else {
        g_requests.erase(found);
    }
    if (request.readRecords) // the records of earlier changes have come by now, or never will
        for (Request& r : g_requests)
            if (r.number < request.number && thingOf(r.sent) == thingOf(request.sent)) r.readRecords = {};
    if (isSilent(request.sent.type)) return {}; // nobody waits for this answer
    if (nameless) answer.s("ctx", request.sent.type);
    return request;
}

bool refuses(const Pkt& answer, const char* type) {
    const auto asked = answer.type == "error" ? askedFor(answer) : g_requests.end();
    return asked != g_requests.end() && asked->sent.type == type;
}

// ---- requests without an answer ----

// When the records of a thing change, its oldest change counts as recorded, whatever the service has made of it.
bool settleRequests() {
    std::set<std::string> changed;
    bool ended = false;
    for (Request& r : g_requests) {
        if (!r.readRecords) continue;
        const Pkt now = r.readRecords();
        const bool news = now.records != std::exchange(r.lastRead, now).records;
        if (news && !r.recordsChanged) r.recordsChanged = changed.insert(thingOf(r.sent)).second;
        if (isCaughtUp(r)) {
            r.readRecords = {};
            ended = true;
        }
    }
    std::erase_if(g_requests, isOver);
    return ended;
}

bool markLateRequests() {
    bool news = false;
    for (Request& r : g_requests)
        if (r.stage == Request::WAITING && hasWaited(r, PATIENCE_MS)) {
            r.stage = Request::LATE;
            news = true;
        }
    return news;
}

void forgetRequests() {
    for (Request& r : g_requests) r.stage = Request::LOST;
    std::erase_if(g_requests, isOver);
    for (auto& [type, request] : g_lastOfType)
        request.content = 0; // from now on, the same request is no impatient click
}

void abandonRequests() {
    std::erase_if(g_requests, [](const Request& r) { return r.stage == Request::DONE || r.stage == Request::LOST; });
    for (Request& r : g_requests) {
        r.withdrawn = true;
        r.readRecords = {};
        r.wish = {};
        // Not sign-ins: what seems to answer one may be for the next sign-in, and must not be ignored.
        if (!isAnswerTo(r.sent, Pkt("ready"))) r.stage = Request::ABANDONED;
    }
    for (auto& [type, request] : g_lastOfType) request.content = 0;
}

void ageRequests(unsigned ms) {
    for (Request& r : g_requests) r.at -= ms;
    for (auto& [type, request] : g_lastOfType) request.at -= ms;
}
