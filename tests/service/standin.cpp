/*
 * Lets a test drive an in-memory chat service from its own threads. Apart from starting, stopping
 * and reading the ports, address or certificate, the calls take the service's one mutex before
 * they touch the shared world, the client list, the record of received packets or the fault
 * switches. Calls that go through `with` also wake the service's loop after unlocking, so that
 * queued packets leave at once. `waitFor` and `waitForClients` sleep on the service's condition
 * variable until what they look for is there or the time is up.
 */
#include "standin.h"
#include "requests.h"

#include <sys/socket.h>

#include <chrono>
#include <filesystem>
#include <utility>

using namespace standin;
using Lock = std::unique_lock<std::mutex>;

Standin::Standin(const StandinOptions& options) : s(std::make_unique<Service>()) {
    const std::string web = options.folder + "/web";
    s->identity = loadIdentity(options.folder);
    // Without a "web" folder both routes present the same certificate.
    s->webIdentity = std::filesystem::exists(web) ? loadIdentity(web) : s->identity;
    s->print = options.print;
    s->mail = options.mail;
    s->gifs = options.gifs;
    s->screenAcks = options.screenAcks;
    s->udp.offered = options.udp;
    s->captchas = options.captchas;
    s->remember = !options.demo; // the demonstration runs for days
    fillLibrary(*s);
    startPluginClock(*s);
    if (options.demo) fillDemo(*s);
    // Starting comes last, so the first client already finds the library and the demonstration's
    // data in place.
    s->start(options.port, options.webPort);
}

Standin::~Standin() = default;

// Passes the stored ports, not the options, where 0 would pick a new free port and clients could
// not reconnect.
void Standin::start() { s->start(s->port, s->webPort); }
void Standin::stop() { s->stop(); }

int Standin::port() const { return s->port; }
int Standin::webPort() const { return s->webPort; }
std::string Standin::address() const { return "127.0.0.1:" + std::to_string(s->port); }
std::string Standin::fingerprint() const { return s->identity.fingerprint; }
std::string Standin::certificate() const { return s->identity.pem; }

// ---- add things ----

// Calls `action` under the lock, then wakes the loop to send the resulting packets.
template <class Do>
static auto with(Service& s, Do action) {
    // Declared before the lock and so destroyed after it: the loop is woken when the mutex is
    // already free, also if `action` throws.
    struct Waker {
        Service& s;
        ~Waker() { s.wake(); }
    } waker{s};
    // The mutex is not recursive, so `action` must not call a Standin function that locks. The
    // result is returned by value, which keeps references into the world from leaving the lock.
    Lock lock(s.m);
    return action(s.w);
}

Standin::Id Standin::addUser(const std::string& name, const std::string& password, const std::string& display) {
    return with(*s, [&](World& w) {
        Account a;
        a.uid = w.newId();
        a.name = name;
        a.display = display.empty() ? name : display;
        a.password = password;
        a.email = name + "@example.test";
        a.created = nowS();
        w.accounts[a.uid] = a;
        return a.uid;
    });
}

Standin::Id Standin::addServer(const std::string& name, Id owner) {
    return with(*s, [&](World& w) {
        Id gid = newServer(w, owner, name);
        // The owner may be an id without an account; the server is then still made, but enters
        // nobody's list.
        if (Account* a = w.account(owner)) a->serverOrder.push_back(gid);
        if (s->online(owner)) s->toAccount(owner, wholeServer(*s, gid, owner));
        return gid;
    });
}

Standin::Id Standin::addChannel(Id gid, const std::string& name, const std::string& type, Id parent) {
    return with(*s, [&](World& w) {
        Channel& c = newChannel(w, gid, type, name, parent);
        s->syncChannel(c);
        return c.cid;
    });
}

Standin::Id Standin::addRole(Id gid, const std::string& name, Id perms, Id colour) {
    return with(*s, [&](World& w) {
        Role& role = newRole(w, gid, name);
        role.perms = perms;
        role.colour = colour;
        // The same role record goes to each viewer, so the viewer's id is ignored.
        s->toServer(gid, [&](Id) { return packet("sync", {roleRec(role)}); });
        return role.rid;
    });
}

void Standin::join(Id gid, Id uid) {
    with(*s, [&](World&) { joinServer(*s, gid, uid); });
}

void Standin::befriend(Id a, Id b) {
    with(*s, [&](World& w) {
        // Runs once for each side, because friendship is stored in both accounts. Each side
        // receives the other's account record together with the friend record that refers to it.
        for (auto [uid, other] : {std::pair{a, b}, std::pair{b, a}}) {
            w.accounts[uid].friends[other] = "friend";
            s->toAccount(uid, packet("sync", {accountRec(w, w.accounts[other], uid, s->online(other)),
                                              friendRec(other, "friend")}));
        }
    });
}

Standin::Id Standin::openDm(Id a, Id b) {
    return with(*s, [&](World& w) {
        Channel& c = openDirect(w, a, b);
        s->syncChannel(c);
        return c.cid;
    });
}

Standin::Id Standin::say(Id cid, Id uid, const std::string& text, const std::string& files, Id ts) {
    return with(*s, [&](World& w) {
        Message m;
        m.ts = ts;
        m.cid = cid;
        m.uid = uid;
        m.content = text;
        // The message counts as a mention of everyone only if its writer has that permission in
        // this channel.
        m.everyone = w.perms(w.channels[cid], uid) & MENTION_ALL;
        // `files` holds file ids separated by commas. For "a,b" the first `end` is 1 and `at`
        // becomes 2; then no comma is found and `end` is the size, 3. An empty string adds
        // nothing.
        for (size_t at = 0; at < files.size();) {
            size_t end = std::min(files.find(',', at), files.size());
            m.files.push_back(attachmentOf(w.files[files.substr(at, end - at)]));
            at = end + 1;
        }
        return post(*s, m).mid;
    });
}

std::string Standin::addFile(const std::string& name, const std::string& bytes, int width, int height) {
    return with(*s, [&](World& w) {
        std::string fid = w.newFile(name, bytes);
        w.files[fid].w = width;
        w.files[fid].h = height;
        return fid;
    });
}

// Only stores the token. Nothing has to be sent, so the loop is not woken.
std::string Standin::token(Id uid) {
    Lock lock(s->m);
    std::string token = randomText(32);
    s->w.tokens[token] = uid;
    return token;
}

void Standin::offerSecondFactor(Id uid) {
    with(*s, [&](World& w) { s->toAccount(uid, totpSetup(w.accounts[uid])); });
}

Id Standin::publishPlugin(const std::string& name, const std::string& code) {
    return with(*s, [&](World& w) {
        Plugin& plugin = libraryPlugin(w, name);
        newVersion(*s, plugin, code);
        return plugin.pid;
    });
}

// ---- look things up ----

Standin::Id Standin::user(const std::string& name) const {
    // Ids of 0 mean "not found" here and in the two lookups below.
    Lock lock(s->m);
    Account* a = s->w.account(name);
    return a ? a->uid : 0;
}

Standin::Id Standin::server(const std::string& name) const {
    Lock lock(s->m);
    for (auto& [gid, server] : s->w.servers)
        if (server.name == name) return gid;
    return 0;
}

// With `gid` 0 the channels of all servers match, and direct ones too.
Standin::Id Standin::channel(const std::string& name, Id gid) const {
    Lock lock(s->m);
    for (auto& [cid, c] : s->w.channels)
        if (c.name == name && (!gid || c.gid == gid)) return cid;
    return 0;
}

std::string Standin::code(const std::string& email) const {
    Lock lock(s->m);
    // Looked up in lower case, so the spelling of the argument doesn't matter.
    auto code = s->mailbox.find(lower(email));
    return code == s->mailbox.end() ? "" : code->second;
}

// Keeps the last captcha in the order of the client list; empty if no current connection has one.
std::string Standin::captcha() const {
    Lock lock(s->m);
    std::string newest;
    for (Client& c : s->clients)
        if (!c.captcha.empty()) newest = c.captcha;
    return newest;
}

std::string Standin::authenticator(Id uid) const {
    Lock lock(s->m);
    Account* a = s->w.account(uid);
    return a ? totpCode(a->totpNew, nowS()) : "";
}

// ---- what clients sent ----

Standin::Heard Standin::waitFor(const std::string& type, int ms) {
    // The deadline is fixed once, so wake-ups for other packets don't lengthen the wait.
    auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(ms);
    Lock lock(s->m);
    for (;;) {
        // Looks before it sleeps, so a packet that arrived before the call is found as well.
        // Marking it as taken lets the next call for the same type return the following one.
        for (standin::Heard& heard : s->heard) {
            if (heard.taken || heard.packet.type != type) continue;
            heard.taken = true;
            return {heard.client, heard.packet};
        }
        if (s->changed.wait_until(lock, until) == std::cv_status::timeout) return {};
    }
}

std::vector<Standin::Heard> Standin::heard(const std::string& type) const {
    Lock lock(s->m);
    std::vector<Heard> all;
    for (const standin::Heard& heard : s->heard)
        if (type.empty() || heard.packet.type == type) all.push_back({heard.client, heard.packet});
    return all;
}

void Standin::forget() {
    Lock lock(s->m);
    s->heard.clear();
}

int Standin::clients() const {
    Lock lock(s->m);
    return int(s->clients.size());
}

bool Standin::waitForClients(int count, int ms) {
    Lock lock(s->m);
    // Waits for exactly `count` connections; more than that doesn't satisfy it.
    return s->changed.wait_for(lock, std::chrono::milliseconds(ms), [&] { return int(s->clients.size()) == count; });
}

// ---- faults ----

template <class Do>
static void each(Service& s, int client, Do action) {
    // The action runs under the lock and while the list is being walked, so it must not remove a
    // client from it.
    with(s, [&](World&) {
        for (Client& c : s.clients)
            if (!client || c.no == client) action(c);
    });
}

// Takes the same way as ordinary answers, so `rephrase` and the count of `dropAfter` apply.
// `sendBytes` goes straight to the connection and bypasses both.
void Standin::send(const Pkt& packet, int client) {
    each(*s, client, [&](Client& c) { s->send(c, packet); });
}

void Standin::sendBytes(const std::string& bytes, int client) {
    each(*s, client, [&](Client& c) { c.wire->put(bytes); });
}

void Standin::drop(int client) {
    // Shuts the socket down beneath the TLS layer, but leaves the descriptor open for its owner to
    // close.
    each(*s, client, [](Client& c) { shutdown(c.wire->socket, SHUT_RDWR); });
}

void Standin::hangUp(int client) {
    each(*s, client, [&](Client& c) { s->end(c); });
}

void Standin::dropAfter(long frames) {
    Lock lock(s->m);
    s->cutAfter = frames;
}

void Standin::dropAtRequest(long frames, bool carriedOut) {
    Lock lock(s->m);
    s->cutAtRequest = frames;
    s->carryOutLast = carriedOut;
}

bool Standin::callOffDrop() {
    Lock lock(s->m);
    // Both counters are reset because `+` evaluates both sides; `||` would skip the second if the
    // first was set. With 3 and 0 left the sum is 3, so the result is true.
    return std::exchange(s->cutAfter, 0) + std::exchange(s->cutAtRequest, 0) > 0;
}

void Standin::refuse(const std::string& type, const std::string& text) {
    Lock lock(s->m);
    // Rules are kept for each packet type and add up: a type can be delayed and refused at once,
    // until `behave` clears them.
    s->rules[type].refuse = true;
    s->rules[type].text = text;
}

void Standin::delay(const std::string& type, int ms) {
    Lock lock(s->m);
    s->rules[type].delay = ms;
}

void Standin::ignore(const std::string& type) {
    Lock lock(s->m);
    s->rules[type].ignore = true;
}

void Standin::behave() {
    // Wakes the loop, so that what waited during silence or deafness moves on. Rephrasing, echoes,
    // planned drops and the web route's faults stay as they are.
    with(*s, [&](World&) {
        s->rules.clear();
        s->silent = s->deaf = false;
    });
}

void Standin::rephrase(std::function<std::vector<Pkt>(const Pkt&)> words) {
    // `words` is later called with the lock held, so it must not call back into the Standin.
    Lock lock(s->m);
    s->rephrase = std::move(words);
}

void Standin::echo(int requests) {
    Lock lock(s->m);
    s->echoes = requests;
}

void Standin::silence(bool on) {
    with(*s, [&](World&) { s->silent = on; });
}

void Standin::deafness(bool on) {
    with(*s, [&](World&) { s->deaf = on; });
}

void Standin::refuseWeb(int status) {
    Lock lock(s->m);
    s->refuseWeb = status;
}

void Standin::messyWeb(bool on) {
    Lock lock(s->m);
    s->messyWeb = on;
}

long Standin::pongs() const {
    Lock lock(s->m);
    long count = 0;
    // Adds up the connections in the list now; the pongs of one that has left it no longer count.
    for (const Client& c : s->clients) count += c.wire->pongs();
    return count;
}

long Standin::framesSent() const {
    Lock lock(s->m);
    return s->framesSent;
}

// ---- voice by UDP ----

void Standin::spoilUdp(int lossPercent, int jitterMs) {
    Lock lock(s->m);
    s->udp.lossPercent = lossPercent;
    s->udp.jitterMs = jitterMs;
}

long Standin::udpVoices() const {
    Lock lock(s->m);
    return s->udp.voices;
}

long Standin::udpRepeats() const {
    Lock lock(s->m);
    return s->udp.repeats;
}
