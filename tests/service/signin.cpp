// Greeting, captcha, registration, signing in, and the first packet with all records.
#include "requests.h"

#include <openssl/rand.h>

#include <algorithm>

namespace standin {

std::string randomText(int length, const char* letters) {
    std::string text, all = letters;
    unsigned char byte;
    while (length-- > 0 && RAND_bytes(&byte, 1) == 1) text += all[byte % all.size()];
    return text;
}

// Nothing is really mailed: the code goes to the mailbox under the lowercased address, where a
// newer one replaces it, and to say. Callers must store the returned code, since that copy is the
// one compared later.
std::string sendCode(Service& s, const std::string& address, const std::string& why) {
    std::string code = randomText(6, "0123456789");
    s.mailbox[lower(address)] = code;
    s.say("E-mail to " + address + " (" + why + "): " + code);
    s.changed.notify_all();
    return code;
}

// ---- greeting and captcha ----

static void hello(Request& r) {
    r.s.send(r.from, packet("hello_ok")
                         .s("mail", r.s.mail ? "1" : "0")
                         .s("gifs", r.s.gifs ? "1" : "0")
                         .s("sack", r.s.screenAcks ? "1" : "0")
                         .s("cc", "US"));
}

static void ping(Request& r) { r.s.send(r.from, packet("pong").s("t", r.text("t"))); }

void newCaptcha(Request& r) {
    r.from.captchaId = randomText(8);
    r.from.captcha = randomText(5, "ACDEFHJKLMNPRTUVWXY34679");
    r.s.say("Captcha " + r.from.captchaId + ": " + r.from.captcha);
}

static void captchaNew(Request& r) {
    newCaptcha(r);
    r.s.send(r.from, packet("captcha").s("id", r.from.captchaId).s("img", captchaPicture(r.from.captcha)));
}

// Each captcha is valid for one attempt, right or wrong.
static void checkCaptcha(Request& r) {
    // The test for an empty captcha matters: once one is used up, an empty answer would otherwise
    // match it.
    bool right = !r.from.captcha.empty() && r.text("cap_id") == r.from.captchaId &&
                 lower(r.text("cap")) == lower(r.from.captcha);
    // Cleared before the refusal, because the throw would skip it. With captchas turned off, any
    // answer passes.
    r.from.captcha.clear();
    if (!right && r.s.captchas) throw Refusal{"Those aren't the characters in the picture. Please try again."};
}

// ---- signing in ----

static std::vector<Rec> everythingOf(Service& s, Account& me, std::vector<Rec>& later) {
    World& w = s.w;
    std::vector<Rec> first{accountRec(w, me, me.uid, true)};
    // Collects each account once, though somebody may be a friend, a member of several servers and
    // a chat partner at the same time.
    std::set<Id> people{me.uid};
    for (auto& [uid, state] : me.friends) {
        people.insert(uid);
        first.push_back(friendRec(uid, state));
    }
    for (auto& [gid, server] : w.servers) {
        if (!server.members.count(me.uid)) continue;
        first.push_back(serverRec(w, server, me.uid));
        auto ban = server.bans.find(me.uid);
        if (ban != server.bans.end()) continue; // banned, but still a member: sees only the ban screen
        for (auto& [uid, member] : server.members) {
            people.insert(uid);
            (uid == me.uid ? first : later).push_back(memberRec(w, server, uid));
        }
    }
    for (auto& [rid, role] : w.roles)
        if (w.isMember(role.gid, me.uid)) first.push_back(roleRec(role));
    for (auto& [cid, channel] : w.channels) {
        if (!w.sees(channel, me.uid)) continue;
        first.push_back(channelRec(w, channel, me.uid));
        if (Id peer = channel.peer(me.uid)) people.insert(peer);
    }
    for (auto& [uid, v] : w.voice)
        if (w.sees(w.channels[v.cid], me.uid)) first.push_back(voiceRec(v));
    // The viewer's own account is already the first record.
    people.erase(me.uid);
    std::vector<Rec> others;
    for (Id uid : people)
        if (Account* a = w.account(uid)) others.push_back(accountRec(w, *a, me.uid, s.online(uid)));
    // Accounts go in front of the member records, so a client knows a person before a membership
    // refers to them.
    later.insert(later.begin(), others.begin(), others.end());
    return first;
}

// The common end of all ways to sign in. `fresh` creates a new token and sends it; resume passes
// false, as the client already has one.
void signIn(Request& r, Account& a, bool fresh) {
    if (a.suspended) throw Refusal{"This account is suspended."};
    if (fresh) {
        r.from.token = randomText(32);
        r.w.tokens[r.from.token] = a.uid;
    }
    // Must be asked before the uid is set, because from then on this connection itself makes the
    // account online.
    bool came = !r.s.online(a.uid);
    r.from.uid = a.uid;
    Pkt ok = packet("auth_ok");
    ok.s("uid", a.uid)
        .s("name", a.name)
        .s("display", a.display)
        .s("email", a.email)
        .s("totp", a.totp.empty() ? "0" : "1");
    ok.s("status", a.status).s("custom", a.custom).s("bio", a.bio).s("pronouns", a.pronouns).s("banner", a.banner);
    ok.s("created", a.created).s("gorder", joinIds(a.serverOrder));
    if (fresh) ok.s("token", r.from.token);
    r.s.send(r.from, ok);

    // The client decides from "ready" alone what it shows first. Records that don't fit follow in portions.
    std::vector<Rec> later, records = everythingOf(r.s, a, later);
    // "ready" is filled up to 1000 records, but what everythingOf returns first is sent whole even
    // if it is more. With 300 first and 2500 later records, "ready" takes 700 of the later ones,
    // and two "sync" packets carry the remaining 1000 and 800.
    size_t at = 0;
    while (at < later.size() && records.size() < 1000) records.push_back(later[at++]);
    r.s.send(r.from, packet("ready", std::move(records)));
    while (at < later.size()) {
        size_t end = std::min(later.size(), at + 1000);
        r.s.send(r.from, packet("sync", {later.begin() + long(at), later.begin() + long(end)}));
        at = end;
    }
    // Other people see a change only if the account had no connection before.
    if (came) r.s.syncAccount(a.uid, false);
    r.s.say(a.name + " signed in");
}

static void resume(Request& r) {
    auto token = r.w.tokens.find(r.text("token"));
    // A token whose account is gone is refused just like an unknown one.
    Account* a = token == r.w.tokens.end() ? nullptr : r.w.account(token->second);
    if (!a) throw Refusal{"Please sign in again."};
    r.from.token = token->first;
    signIn(r, *a, false);
}

static void login(Request& r) {
    // Comes first, so a wrong password costs a captcha too.
    checkCaptcha(r);
    Account* a = r.w.account(r.text("id"));
    if (!a || a->password != r.text("password")) throw Refusal{"Wrong username or password."};
    if (a->totp.empty()) return signIn(r, *a, true);
    // The password was right, but the connection stays signed out until login2fa redeems the
    // ticket, which holds just the account's uid.
    std::string ticket = randomText(16);
    r.w.tickets[ticket].account.uid = a->uid;
    r.s.send(r.from, packet("need_2fa").s("ticket", ticket));
}

static void login2fa(Request& r) {
    auto ticket = r.w.tickets.find(r.text("ticket"));
    Account* a = ticket == r.w.tickets.end() ? nullptr : r.w.account(ticket->second.account.uid);
    if (!a) throw Refusal{"That took too long. Please sign in again."};
    if (!checkCode(r, *a, r.text("code"))) {
        // The first four wrong codes leave the ticket in place; the fifth removes it, and the
        // password has to be entered again.
        if (++ticket->second.tries < 5) throw Refusal{"That code isn't right."};
        r.w.tickets.erase(ticket);
        throw Refusal{"Too many wrong codes. Please sign in again."};
    }
    // Each ticket signs in once. `a` points to the stored account and not into the ticket, so it
    // stays valid.
    r.w.tickets.erase(ticket);
    signIn(r, *a, true);
}

// ---- registration ----

static std::string wrongName(World& w, const std::string& name) {
    bool letters =
        std::all_of(name.begin(), name.end(), [](unsigned char c) { return isalnum(c) || c == '_' || c == '.'; });
    if (name.size() < 2 || name.size() > 32) return "Use 2 to 32 characters";
    if (!letters) return "Only letters, digits, _ and .";
    // @everyone and @here would be ambiguous if accounts had these names.
    return w.account(name) || name == "everyone" || name == "here" ? "That name is taken" : "";
}

// This reserves nothing, so registerAccount checks the name again.
static void usernameCheck(Request& r) {
    std::string wrong = wrongName(r.w, r.text("username"));
    r.s.send(r.from, packet("uname")
                         .s("username", r.text("username"))
                         .s("ok", wrong.empty() ? "1" : "0")
                         .s("msg", wrong.empty() ? "Available" : wrong));
}

static void enter(Request& r, Account a) {
    a.uid = r.w.newId();
    a.created = nowS();
    // From here on the stored account must be used and not the copy `a`: joinServer adds the
    // official servers to the stored serverOrder, which signIn then sends. As the joins come
    // before signIn, these servers are already part of "ready".
    Account& added = r.w.accounts[a.uid] = a;
    for (auto& [gid, server] : r.w.servers)
        if (server.official) joinServer(r.s, gid, added.uid);
    signIn(r, added, true);
}

static void registerAccount(Request& r) {
    checkCaptcha(r);
    Account a;
    a.name = r.text("username");
    a.display = a.name;
    a.email = r.text("email");
    a.password = r.text("password");
    std::string wrong = wrongName(r.w, a.name);
    if (!wrong.empty()) throw Refusal{wrong + "."};
    if (a.email.find('@') == std::string::npos) throw Refusal{"That isn't an e-mail address."};
    if (r.w.account(a.email)) throw Refusal{"There is already an account with that e-mail address."};
    if (a.password.size() < 8) throw Refusal{"Use a password of at least 8 characters."};
    if (!r.flag("tos") || !r.flag("age")) throw Refusal{"Please accept the terms first."};
    // Without mail the account is created at once. Otherwise the ticket holds a draft that isn't
    // in w.accounts yet, so its name and address remain free for others.
    if (!r.s.mail) return enter(r, a);
    std::string id = randomText(16);
    Ticket& ticket = r.w.tickets[id];
    ticket.account = a;
    ticket.code = sendCode(r.s, a.email, "to finish the registration");
    r.s.send(r.from, packet("need_verify").s("ticket", id).s("email", a.email));
}

static void verifyEmail(Request& r) {
    auto ticket = r.w.tickets.find(r.text("ticket"));
    // Tickets without a mailed code, such as those made by login, are refused like unknown ones.
    if (ticket == r.w.tickets.end() || ticket->second.code.empty()) throw Refusal{"That took too long. Sign in again."};
    if (ticket->second.code != r.text("code")) throw Refusal{"That code isn't right."};
    // Copied because erasing the ticket destroys the draft.
    Account a = ticket->second.account;
    r.w.tickets.erase(ticket);
    // Checked again, since somebody else may have finished with the same name or address while
    // this code was on its way. The ticket is gone by now, so the registration has to start over.
    if (r.w.account(a.name) || r.w.account(a.email)) throw Refusal{"Somebody was faster. Sign in again."};
    enter(r, a);
}

static void resendCode(Request& r) {
    auto ticket = r.w.tickets.find(r.text("ticket"));
    if (ticket == r.w.tickets.end()) throw Refusal{"That took too long. Sign in again."};
    // The new code replaces the one in the ticket, so the earlier mail no longer works.
    ticket->second.code = sendCode(r.s, ticket->second.account.email, "to finish the registration");
    r.s.send(r.from, packet("code_sent").s("ctx", "verify"));
}

// ---- forgotten password ----

static void resetBegin(Request& r) {
    if (!r.s.mail) throw Refusal{"This server doesn't send e-mails."};
    // w.account finds usernames too, so the address is compared once more before a code is sent.
    std::string address = r.text("email");
    // The same answer whether the account exists or not.
    if (Account* a = r.w.account(address); a && lower(a->email) == lower(address))
        a->mailCode = sendCode(r.s, a->email, "to choose a new password");
    r.s.send(r.from, packet("code_sent").s("ctx", "reset").s("email", address));
}

static void reset(Request& r) {
    Account* a = r.w.account(r.text("email"));
    // Without the test for an empty code, an empty answer would match every account that has no
    // reset under way.
    if (!a || a->mailCode.empty() || a->mailCode != r.text("code")) throw Refusal{"That code isn't right."};
    // Tested after the code but before it is cleared, so after a password that is too short the
    // same code can be used again.
    if (r.text("new").size() < 8) throw Refusal{"Use a password of at least 8 characters."};
    a->password = r.text("new");
    a->mailCode.clear();
    // Every token of the account is removed, so each device needs the new password once its
    // connection is gone.
    std::erase_if(r.w.tokens, [a](auto& token) { return token.second == a->uid; });
    r.say("Your password was changed. You can sign in now.");
}

// Gives crash reports a route, so that answer doesn't call them unknown or reply "ok".
static void nothing(Request&) {}

// Those marked OWN answer with packets such as "auth_ok" or "need_2fa", though their refusals are
// still sent as "error". ping is QUIET but sends its "pong" itself.
void signInRoutes(Routes& routes) {
    routes["ping"] = {ping, QUIET};
    routes["hello"] = {hello, OWN};
    routes["captcha_new"] = {captchaNew, OWN};
    routes["resume"] = {resume, OWN};
    routes["login"] = {login, OWN};
    routes["login2fa"] = {login2fa, OWN};
    routes["username_check"] = {usernameCheck, OWN};
    routes["register"] = {registerAccount, OWN};
    routes["verify_email"] = {verifyEmail, OWN};
    routes["resend_code"] = {resendCode, OWN};
    routes["pw_reset_begin"] = {resetBegin, OWN};
    routes["pw_reset"] = {reset, OK};
    routes["crash_report"] = {nothing, QUIET};
}

} // namespace standin
