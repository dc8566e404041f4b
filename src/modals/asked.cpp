#include "modals/asked.h"

#include <array>
#include <deque>
#include <ranges>
#include <thread>

#include "base/text.h"
#include "messages/composer/outbox.h"
#include "modals/undone.h"
#include "modals/requests.h"
#include "net/session.h"
#include "servers/actions.h"
#include "servers/navigation.h"
#include "settings/settings.h"
#include "store/messages.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/fields.h"
#include "ui/frame.h"
#include "ui/press.h"
#include "voice/share.h"

namespace {

constexpr unsigned PATIENCE_MS = 10'000; // an answer that has not come by then hardly ever does

struct Opened {
    unsigned dialog = 0;
    int page = 0;
};

struct Asked {
    Pkt request;
    unsigned number = 0, at = 0;
    bool byHand = false; // and not by a frame or a packet
    Scr screen = Scr::Loading;
    std::vector<Opened> dialogs; // those on hold first
    long long gid = 0, cid = 0;
    unsigned typed = 0;
    bool withdrawn = false;
    bool lapsed = false;   // and that has been noticed
    bool accepted = false; // a sign-in: the records are still to come
    bool left = false;     // by somebody who has signed out since
    bool shown = false;    // the record that it changes has come
    std::function<void()> done;

    bool isOpen() const { return accepted || (!lapsed && int(g_net.answeredUpTo() - at) < int(PATIENCE_MS)); }
};

std::deque<Asked> g_waiting; // the oldest first
unsigned g_refusedAt = 0;    // when a hand's request last was
unsigned g_last = 0;         // the number of the last request, or of the one that it would have repeated

// The last one of each type, also when it has been answered.
struct Made {
    size_t what = 0; // not the request itself: it may hold a password. 0 when no hand has made it
    unsigned number = 0, at = 0;
};
std::map<std::string, Made> g_made;

std::optional<Asked> g_answered; // while its answer is handled; empty for what nobody asked
std::optional<Asked> g_done;     // the user's last request that got an "ok" before the record that it changes
unsigned g_doneAt = 0;           // when that "ok" came

int pageOf(const ModalState& dialog) { return dialog.kind == Mo::Settings ? g_settingsTab : dialog.tab; }

// ---- the protocol: which answer is for which request ----

const RequestRow& rowOf(const std::string& type) {
    static constexpr RequestRow usual;
    const RequestRow* row = std::ranges::find(REQUESTS, type, &RequestRow::type);
    return row == std::end(REQUESTS) ? usual : *row;
}

bool isSilent(const std::string& type) { return rowOf(type).answers.empty(); }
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
        if (peer && peer != toI(request.g("uid"))) return false; // it is for another one that I have begun
        const bool codeFirst = type == "change_email" && request.g("confirm").empty();
        return type == ctx && (answer.type == "error" || (isAnsweredBy(type, "ok") && !codeFirst));
    }
    if (answer.type == "code_sent")
        return type == (ctx == "verify"  ? "resend_code"
                        : ctx == "reset" ? "pw_reset_begin"
                                         : ctx) &&
               request.g("confirm").empty();
    if (!isAnsweredBy(type, answer.type)) return false;
    if (answer.type == "msg") return toI(answer.g("uid")) == g_me.id && request.g("cid") == answer.g("cid");
    if (answer.type == "msg_update") // another one may tell of a reaction
        return request.g("mid") == answer.g("mid") && request.g("content") == answer.g("content");
    return true;
}

bool nameTheSame(const Pkt& request, const Pkt& answer) {
    auto differs = [&](const char* key) {
        const std::string asked = request.g(key), told = answer.g(key);
        return !asked.empty() && !told.empty() && asked != told;
    };
    return std::ranges::none_of(
        std::array{"cid", "gid", "uid", "mid", "fid", "key", "url", "q", "username", "iid", "content"}, differs);
}

// The service has a name of its own for what it refuses, or none.
bool isNameless(const Pkt& answer) {
    static const std::set<std::string> others = {"command", "upload", "maint", "update", "pl_storage_busy"};
    const std::string ctx = answer.g("ctx");
    return answer.type == "error" && !others.contains(ctx) && !isSilent(ctx) && !g_made.contains(ctx);
}

std::deque<Asked>::iterator askedFor(const Pkt& answer) {
    auto best = g_waiting.end();
    auto take = [&, most = -1](auto asked, int rank) mutable {
        if (rank > most) best = asked, most = rank;
    };
    if (isNameless(answer)) { // the newest, and what a hand wants to change before all that runs by itself
        for (auto asked = g_waiting.end(); asked != g_waiting.begin();) {
            const std::string& type = (--asked)->request.type;
            const bool session = type == "resume" || asked->accepted; // it ends only by its own name
            if (asked->isOpen() && type != "history" && !session) take(asked, 2 * !isLookUp(type) + asked->byHand);
        }
    } else {
        for (auto asked = g_waiting.begin(); asked != g_waiting.end(); ++asked)
            if (isAnswerTo(asked->request, answer))
                take(asked, 4 * !asked->left + 2 * nameTheSame(asked->request, answer) + asked->isOpen());
    }
    return best;
}

// True if the request may change this record: it names the same ids.
bool mayChange(const Pkt& request, const Rec& record) {
    static const std::map<std::string, std::set<std::string>> idsOf = {
        {"c", {"cid"}}, {"f", {"uid"}}, {"g", {"gid"}}, {"m", {"gid", "uid"}}, {"r", {"rid"}}};
    const auto ids = idsOf.find(rg(record, "k"));
    return ids != idsOf.end() && std::ranges::all_of(std::array{"cid", "gid", "rid", "uid"}, [&](const char* id) {
               return request.g(id) == (ids->second.contains(id) ? rg(record, id) : "");
           });
}

// Returns the user's request whose effect these records show, or null if they tell of anything else. The service sends
// them shortly before the "ok" or after it, and the user waits for them as for the answer itself.
Asked* shownBy(const Pkt& news) {
    constexpr unsigned SOON_MS = 1000; // a later record may be somebody else's doing
    if (GetTickCount() - g_doneAt > SOON_MS) g_done.reset();
    if (news.type != "sync" && news.type != "remove") return nullptr;
    auto shows = [&](const Asked& asked) {
        if (!asked.byHand || asked.left || asked.shown || !asked.isOpen()) return false;
        if (rowOf(asked.request.type).traits) return false; // changes none of these, or several
        auto changed = [&](const Rec& r) { return mayChange(asked.request, r); };
        auto person = [](const Rec& r) { return rg(r, "k") == "u"; }; // comes along with a friend
        return std::ranges::any_of(news.records, changed) &&
               std::ranges::all_of(news.records, [&](const Rec& r) { return changed(r) || person(r); });
    };
    if (g_done && shows(*g_done)) return &*g_done;
    const auto found = std::ranges::find_if(g_waiting, shows);
    return found == g_waiting.end() ? nullptr : &*found;
}

// What the service need not say, since it shows.
bool showsAsDone(const Pkt& request) {
    const long long uid = toI(request.g("uid"));
    return (request.type == "dm_open" && request.g("call") == "0" && conversationWith(uid) > 0) ||
           (request.type == "stream_start" && voiceOf(g_me.id).stream) ||
           (request.type == "stream_watch" && (request.g("on") == "0" || framesCome(uid)));
}

ModalState* living(unsigned id) {
    if (g_mo.id == id && g_mo.kind != Mo::None) return &g_mo;
    auto held = std::ranges::find(g_moStack, id, &ModalState::id);
    return held == g_moStack.end() ? nullptr : &*held;
}

} // namespace

// ---- requests ----

static const auto UI_THREAD = std::this_thread::get_id(); // which also begins the program

static size_t contentOf(const Pkt& p) { return std::hash<std::string>()(encode(p)); }

// Where the user is now.
static void noteAsker(Asked& asked) {
    asked.screen = g_scr;
    asked.gid = g_selGuild;
    asked.cid = lastingId(g_selChan);
    asked.typed = g_lettersTyped;
    asked.withdrawn = false;
    asked.dialogs.clear();
    if (asked.request.type.starts_with("msg_")) return; // a text may leave later, once its files are there
    for (const ModalState& held : g_moStack) asked.dialogs.push_back({held.id, pageOf(held)});
    if (g_mo.kind != Mo::None) asked.dialogs.push_back({g_mo.id, pageOf(g_mo)});
}

void noteRequest(const Pkt& p) {
    if (std::this_thread::get_id() != UI_THREAD) return; // a ping, for which nobody waits
    noteWish(p);
    if (isSilent(p.type)) return;
    static unsigned number = 0;
    const bool chunk = p.type == "upload_chunk"; // its data need not be kept
    Asked asked{chunk ? Pkt(p.type).s("fid", p.g("fid")) : p, g_last = ++number, GetTickCount(),
                qv_byUser() || wasWished()}; // what the answer to his request asks for is his wish, too
    noteAsker(asked);
    g_made[p.type] = {qv_byUser() ? contentOf(p) : 0, number, asked.at};
    g_waiting.push_back(std::move(asked));
}

static bool isOpen(unsigned number) {
    auto asked = std::ranges::find(g_waiting, number, &Asked::number);
    return asked != g_waiting.end() && asked->isOpen();
}

bool isRepeated(const Pkt& p) {
    constexpr unsigned DOUBLE_CLICK = 450; // ms
    if (!qv_byUser() || isSilent(p.type) || !g_made.contains(p.type)) return false;
    if (rowOf(p.type).traits & EACH_COUNTS) return false;
    const Made& last = g_made[p.type];
    const bool twice = GetTickCount() - last.at < DOUBLE_CLICK && !isLookUp(p.type);
    if (!(twice || isOpen(last.number)) || contentOf(p) != last.what) return false;
    g_last = last.number;
    const auto waiting = std::ranges::find(g_waiting, last.number, &Asked::number);
    if (waiting != g_waiting.end()) noteAsker(*waiting); // the answer acts where it is asked for now
    return true;
}

Awaited& Awaited::operator=(bool waits) {
    request = waits ? g_last : 0;
    return *this;
}

Awaited::operator bool() const { return request && isOpen(request); }

bool Awaited::inVain() const {
    return request && !isOpen(request) && std::ranges::count(g_waiting, request, &Asked::number);
}

void whenDone(std::function<void()> say) {
    const auto asked = std::ranges::find(g_waiting, g_last, &Asked::number);
    if (asked != g_waiting.end()) asked->done = std::move(say);
}

void forgetRequests() {
    g_waiting.clear();
    g_done.reset();
    for (auto& [type, made] : g_made) made.what = 0; // they may be made again
}

void withdraw(const char* type) {
    for (Asked& asked : g_waiting) asked.withdrawn |= asked.request.type == type;
}

void withdrawAll() {
    g_done.reset();
    for (Asked& asked : g_waiting) {
        asked.withdrawn = true;
        asked.left = !isAnswerTo(asked.request, Pkt("ready")); // the next sign-in may have the answer to the last
    }
    for (auto& [type, made] : g_made) made.what = 0;
}

void settleRequests() {
    std::erase_if(g_waiting, [](const Asked& asked) { return showsAsDone(asked.request); });
}

bool requestsLapsed() {
    constexpr unsigned FORGOTTEN_MS = 60'000;
    std::erase_if(g_waiting,
                  [](const Asked& a) { return a.lapsed && !a.accepted && GetTickCount() - a.at >= FORGOTTEN_MS; });
    bool news = false;
    for (Asked& asked : g_waiting)
        if (!asked.isOpen()) news |= !std::exchange(asked.lapsed, true);
    return news;
}

void ageRequests(unsigned ms) {
    for (Asked& asked : g_waiting) asked.at -= ms;
    for (auto& [type, made] : g_made) made.at -= ms;
}

// ---- answers ----

Answering::Answering(Pkt& answer) {
    auto found = askedFor(answer);
    // What I wrote elsewhere may have passed for the answer to a text that is still on its way.
    const auto isNew = [](const Text& t) {
        constexpr unsigned SOON_MS = 2000; // it may as well be the message itself, tidied
        const bool awaitsAnswer = t.state != Text::QUEUED && !t.inDoubt && !isDone(t);
        return awaitsAnswer && GetTickCount() - t.since < (t.maybePostedAs ? SOON_MS : PATIENCE_MS);
    };
    if (found == g_waiting.end() && isNameless(answer) && std::ranges::any_of(g_outbox, isNew))
        answer.s("ctx", "msg_send");
    if (found != g_waiting.end()) {
        g_answered = *found;
        if (answer.type == "auth_ok") found->accepted = true;
        else g_waiting.erase(found);
        if (answer.type == "ok" && g_answered->byHand && !g_answered->shown)
            g_done = g_answered, g_doneAt = GetTickCount();
        if (answer.type == "error" && g_answered->byHand) {
            g_refusedAt = GetTickCount();
            clickOnce();
        }
        if (isNameless(answer)) answer.s("ctx", request().type);
    } else if (Asked* asked = shownBy(answer)) {
        asked->shown = true;
        g_answered = *asked;
    } else if (const std::string ctx = answer.g("ctx"); isSilent(ctx) || ctx == "command" || ctx.starts_with("msg_")) {
        // It acts in the channel.
        g_answered = Asked{.request = Pkt{ctx, {}}, .screen = g_scr, .gid = g_selGuild, .cid = lastingId(g_selChan)};
    }
    if (answer.type == "ready") std::erase_if(g_waiting, [](const Asked& a) { return a.left; }); // never answered
}

bool refuses(const Pkt& answer, const char* request) {
    const auto asked = answer.type == "error" ? askedFor(answer) : g_waiting.end();
    return asked != g_waiting.end() && asked->request.type == request;
}

Answering::~Answering() { g_answered.reset(); }

const Pkt& request() {
    static const Pkt none;
    return g_answered ? g_answered->request : none;
}

static ModalState* dialogOf(const Asked& asked) {
    for (const Opened& opened : asked.dialogs | std::views::reverse)
        if (ModalState* dialog = living(opened.dialog)) return dialog;
    return nullptr;
}

static bool pageStands(const Asked& asked) {
    const ModalState* dialog = dialogOf(asked);
    if (!dialog) return false;
    auto same = [dialog](const Opened& o) { return o.dialog == dialog->id && o.page == pageOf(*dialog); };
    return !asked.withdrawn && std::ranges::any_of(asked.dialogs, same);
}

ModalState* asker() {
    if (!g_answered) return g_mo.kind == Mo::None ? nullptr : &g_mo;
    return dialogOf(*g_answered);
}

void closeAsker(Mo kind) {
    ModalState* dialog = asker();
    if (!dialog || dialog->kind != kind || !pageStands()) return;
    if (dialog == &g_mo) closeModal();
    else g_moStack.erase(g_moStack.begin() + (dialog - g_moStack.data()));
}

void sayDone() {
    if (g_answered && g_answered->done) g_answered->done();
}

bool askerHasLeft() { return g_answered && g_answered->left; }

bool isWithdrawn() { return g_answered && g_answered->withdrawn; }

bool cameLate() { return g_answered && !g_answered->isOpen(); }

bool screenStands() { return !g_answered || g_answered->screen == g_scr; }

bool pageStands() { return !g_answered || pageStands(*g_answered); }

bool askedHere() {
    if (!g_answered) return true;
    if (isWithdrawn() || !screenStands()) return false;
    if (ModalState* dialog = asker()) return dialog == &g_mo && pageStands();
    if (!g_answered->dialogs.empty()) return false; // it was left before the answer came
    return g_mo.kind == Mo::None && g_answered->gid == g_selGuild && g_answered->cid == lastingId(g_selChan);
}

bool refusedSince(unsigned tick) { return g_refusedAt && int(g_refusedAt - tick) >= 0; }

bool typedSince() { return g_answered && g_answered->typed != g_lettersTyped; }

bool stillWaits() { return askedHere() && !typedSince(); }
bool wasWished() { return g_answered && g_answered->byHand && stillWaits(); }

// ---- other answers ----

std::function<bool()> placeNow() {
    Asked now;
    noteAsker(now);
    return [now] {
        if (now.screen != g_scr) return false;
        return now.dialogs.empty() ? now.cid == lastingId(g_selChan) : pageStands(now);
    };
}
