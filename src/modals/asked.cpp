#include "modals/asked.h"

#include <deque>
#include <ranges>
#include <thread>

#include "servers/navigation.h"
#include "settings/settings.h"
#include "store/screen.h"
#include "ui/fields.h"
#include "ui/frame.h"

namespace {

struct Opened {
    unsigned dialog = 0;
    int page = 0;
};

struct Asked {
    Pkt request;
    Scr screen = Scr::Loading;
    std::vector<Opened> dialogs; // those on hold first
    long long gid = 0, cid = 0;
    unsigned typed = 0;
    bool withdrawn = false;
    bool byHand = qv_byUser(); // and not by a painter, who lacked something
};

std::map<std::string, std::deque<Asked>> g_waiting; // by the request's type, the oldest first
// The last one is being answered, empty for what nobody asked. A handler may wait for a file dialog, and other packets
// come in meanwhile.
std::vector<std::optional<Asked>> g_answering;

const Asked* answered() { return g_answering.empty() || !g_answering.back() ? nullptr : &*g_answering.back(); }

int pageOf(const ModalState& dialog) { return dialog.kind == Mo::Settings ? g_settingsTab : dialog.tab; }

// The service need not say a word about these when all is well. Plugins keep their own accounts.
bool goesUnanswered(const std::string& type) {
    static const std::set<std::string> types = {
        "ping",         "hello",       "sack",        "typing",       "ack",          "presence",
        "crash_report", "msg_send",    "msg_edit",    "msg_delete",   "react",        "pin",
        "file_get",     "gif_get",     "logout",      "upload_chunk", "call_decline", "upload_abort",
        "voice_leave",  "voice_state", "stream_stop", "history",      "notice_seen",  "guild_order"};
    return types.contains(type) || type.starts_with("pl_");
}

// Answers that are no "ok", and the requests that they belong to.
const std::map<std::string, std::string>& ownAnswers() {
    static const std::map<std::string, std::string> table = {{"report_ok", "report"},
                                                             {"totp_setup", "totp_begin"},
                                                             {"totp_on", "totp_enable"},
                                                             {"totp_off", "totp_disable"},
                                                             {"ad", "ad_start"},
                                                             {"ad_done", "ad_finish"},
                                                             {"ad_captcha", "ad_finish"},
                                                             {"invite", "invite_create"},
                                                             {"action_code", "action_code"},
                                                             {"export_data", "export_get"},
                                                             {"audit", "audit_get"},
                                                             {"bans", "bans_get"},
                                                             {"invites", "invites_get"},
                                                             {"reports_mine", "reports_mine"},
                                                             {"voice_ok", "voice_join"},
                                                             {"need_2fa", "login"},
                                                             {"captcha", "captcha_new"},
                                                             {"uname", "username_check"},
                                                             {"upload_ready", "upload_begin"},
                                                             {"pins", "pins_get"},
                                                             {"search", "msg_search"},
                                                             {"gifs", "gif_search"},
                                                             {"profile", "profile_get"},
                                                             {"invite_info", "invite_info"}};
    return table;
}

// Each way in has the same answer.
std::string signInUnderWay() {
    for (const char* type : {"resume", "login", "login2fa", "register", "verify_email"})
        if (auto waiting = g_waiting.find(type); waiting != g_waiting.end() && !waiting->second.empty()) return type;
    return "";
}

std::string requestOf(const Pkt& answer) {
    if (answer.type == "auth_ok" || answer.type == "need_verify") return signInUnderWay();
    if (answer.type == "error") return answer.g("ctx");
    if (answer.type == "ok") { // a second word about what had an answer of its own
        const std::string type = answer.g("ctx");
        auto its = [&](const auto& own) { return own.second == type; };
        return std::ranges::any_of(ownAnswers(), its) ? "" : type;
    }
    if (answer.type == "code_sent") {
        const std::string ctx = answer.g("ctx");
        return ctx == "verify" ? "resend_code" : ctx == "reset" ? "pw_reset_begin" : ctx;
    }
    auto own = ownAnswers().find(answer.type);
    return own == ownAnswers().end() ? "" : own->second;
}

ModalState* living(unsigned id) {
    if (g_mo.id == id && g_mo.kind != Mo::None) return &g_mo;
    auto held = std::ranges::find(g_moStack, id, &ModalState::id);
    return held == g_moStack.end() ? nullptr : &*held;
}

} // namespace

void noteRequest(const Pkt& p) {
    if (goesUnanswered(p.type)) return; // first: the pings of the network thread may come before all else
    static const auto interface = std::this_thread::get_id();
    if (std::this_thread::get_id() != interface) return;
    Asked asked{p, g_scr, {}, g_selGuild, g_selChan, g_lettersTyped};
    for (const ModalState& held : g_moStack) asked.dialogs.push_back({held.id, pageOf(held)});
    if (g_mo.kind != Mo::None) asked.dialogs.push_back({g_mo.id, pageOf(g_mo)});
    g_waiting[p.type].push_back(std::move(asked));
}

void forgetRequests() { g_waiting.clear(); }

void withdraw(const char* type) {
    for (Asked& asked : g_waiting[type]) asked.withdrawn = true;
}

Answering::Answering(const Pkt& answer) {
    const std::string type = requestOf(answer);
    std::optional<Asked>& asked = g_answering.emplace_back();
    auto waiting = g_waiting.find(type);
    if (waiting != g_waiting.end() && !waiting->second.empty()) {
        asked = std::move(waiting->second.front());
        waiting->second.pop_front();
    } else if (goesUnanswered(type)) { // these are sent from the channel
        asked = Asked{.request = Pkt{type, {}}, .screen = g_scr, .gid = g_selGuild, .cid = g_selChan};
    }
}

Answering::~Answering() { g_answering.pop_back(); }

const Pkt& request() {
    static const Pkt none;
    return answered() ? answered()->request : none;
}

bool askedAgain() {
    auto waiting = g_waiting.find(request().type);
    return waiting != g_waiting.end() && !waiting->second.empty();
}

ModalState* asker() {
    if (!answered()) return g_mo.kind == Mo::None ? nullptr : &g_mo;
    for (const Opened& opened : answered()->dialogs | std::views::reverse)
        if (ModalState* dialog = living(opened.dialog)) return dialog;
    return nullptr;
}

void closeAsker(Mo kind) {
    ModalState* dialog = asker();
    if (!dialog || dialog->kind != kind) return;
    if (dialog == &g_mo) closeModal();
    else g_moStack.erase(g_moStack.begin() + (dialog - g_moStack.data()));
}

bool isWithdrawn() { return answered() && answered()->withdrawn; }

bool screenStands() { return !answered() || answered()->screen == g_scr; }

bool pageStands() {
    if (!answered()) return true;
    const ModalState* dialog = asker();
    if (!dialog) return false;
    auto same = [dialog](const Opened& o) { return o.dialog == dialog->id && o.page == pageOf(*dialog); };
    return !isWithdrawn() && std::ranges::any_of(answered()->dialogs, same);
}

bool askedHere() {
    const Asked* asked = answered();
    if (!asked) return true;
    if (asked->withdrawn || !screenStands()) return false;
    if (ModalState* dialog = asker()) return dialog == &g_mo && pageStands();
    if (!asked->dialogs.empty()) return false; // it was left before the answer came
    return g_mo.kind == Mo::None && asked->gid == g_selGuild && asked->cid == g_selChan;
}

bool typedSince() { return answered() && answered()->typed != g_lettersTyped; }

bool stillWaits() { return askedHere() && !typedSince(); }
bool wasWished() { return answered() && answered()->byHand && stillWaits(); }
