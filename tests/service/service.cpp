/*
 * Runs the service on one thread that polls the listeners, the UDP socket and the clients, and
 * passes each decoded frame to its handler. The loop holds `m` except during poll, so other
 * threads can work only then, and use wake to make it look again. A frame goes through serve,
 * which checks the greeting and applies the rules set by tests, and then, at once or by timer,
 * through answer, which finds the route. The helpers of Request throw a Refusal, which answer
 * turns into an "error" packet.
 */
#include "requests.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <stdexcept>
#include <utility>

namespace standin {

// The steady clock keeps timers right when the system time is changed.
static Id steadyMs() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// ---- starting and stopping ----

Service::Service() {
    int ends[2];
    // Neither end may block: wake must return even if the pipe is full, and the loop that empties
    // it ends when nothing is left to read.
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK)) throw std::runtime_error("no pipe");
    wakeRead = ends[0];
    wakeWrite = ends[1];
    for (auto add : {signInRoutes, accountRoutes, peopleRoutes, serverRoutes, channelRoutes, roleRoutes,
                     moderationRoutes, messageRoutes, fileRoutes, gifRoutes, voiceRoutes, pluginRoutes, adRoutes})
        add(routes);
}

Service::~Service() {
    stop();
    close(wakeRead);
    close(wakeWrite);
}

// Listens on the loopback address only. With port 0 the system picks a free port, and its number
// is written back to `port`.
static int listenOn(int& port) {
    int s = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    int yes = 1;
    setsockopt(s, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(uint16_t(port));
    socklen_t size = sizeof address;
    if (s < 0 || bind(s, (sockaddr*)&address, size) || listen(s, 128) || getsockname(s, (sockaddr*)&address, &size)) {
        // The text is taken before close, which may change errno.
        std::string why = strerror(errno);
        if (s >= 0) close(s);
        throw std::runtime_error("Can't listen on 127.0.0.1:" + std::to_string(port) + ": " + why);
    }
    port = ntohs(address.sin_port);
    return s;
}

void Service::start(int wantedPort, int wantedWebPort) {
    if (thread.joinable()) return;
    port = wantedPort;
    webPort = wantedWebPort;
    listener = listenOn(port);
    // TCP and UDP share one port number. If the system chose it and UDP can't have it, another is
    // tried, up to 20 times; a port that was asked for is not replaced. The new listener opens
    // before the old one closes, so the same number can't come back at once.
    for (int tries = 0; !udp.open(port) && !wantedPort && tries < 20; tries++) { // the same UDP port may be in use
        port = 0;
        close(std::exchange(listener, listenOn(port)));
    }
    // A negative web port turns the web route off: webListener stays -1, which poll ignores.
    if (webPort >= 0) webListener = listenOn(webPort);
    stopping = false;
    thread = std::thread([this] { run(); });
}

void Service::stop() {
    if (!thread.joinable()) return;
    {
        // The lock must be released before join, because run needs it to finish. For the same
        // reason the caller must not hold `m`, and the loop's own thread must not call stop.
        std::lock_guard lock(m);
        stopping = true;
    }
    wake();
    thread.join();
    for (int* descriptor : {&listener, &webListener}) {
        if (*descriptor >= 0) close(*descriptor);
        *descriptor = -1;
    }
    udp.close();
    clients.clear();
    // Voice states with client 0 belong to no connection and survive a restart.
    std::erase_if(w.voice, [](auto& v) { return v.second.client != 0; });
}

void Service::wake() {
    if (write(wakeWrite, "!", 1) < 0) return; // the pipe is full: the loop is about to wake anyway
}

// Actions due at the same millisecond run in the order they were added. This doesn't wake the
// loop, so another thread that adds a timer also has to call wake.
void Service::later(int ms, std::function<void()> action) { timers.emplace(steadyMs() + ms, std::move(action)); }

void Service::run() {
    std::unique_lock lock(m);
    while (!stopping) {
        std::vector<pollfd> polls{
            {wakeRead, POLLIN, 0}, {listener, POLLIN, 0}, {webListener, POLLIN, 0}, {udp.socket, POLLIN, 0}};
        for (Client& c : clients) {
            // A client from which nothing is wanted gets descriptor -1. With the real one, poll
            // would still report a hang-up each time and the loop would spin.
            short wanted = (deaf ? 0 : POLLIN) | (c.wire->pending() && !silent ? POLLOUT : 0);
            polls.push_back({wanted ? c.wire->socket : -1, wanted, 0});
        }
        // Without timers poll waits for an event. A timer due in 3000 ms gives 3000, an overdue
        // one 0, and one due in two minutes 60000, after which the loop looks again.
        int wait = timers.empty() ? -1 : int(std::clamp<Id>(timers.begin()->first - steadyMs(), 0, 60000));
        lock.unlock();
        poll(polls.data(), polls.size(), wait);
        lock.lock();

        char bytes[64];
        while (read(wakeRead, bytes, sizeof bytes) > 0) {}
        if (polls[3].revents) udp.receive();
        size_t i = 4;
        // Entry 4 of polls belongs to the first client, and both advance together. Clients must
        // not be removed between building polls and this loop, or events would go to the wrong
        // one.
        for (auto c = clients.begin(); c != clients.end() && i < polls.size(); i++) {
            std::vector<std::string> bodies;
            bool open = deaf || !polls[i].revents || c->wire->read(bodies);
            // Frames that arrived just before the connection closed are still served, but none
            // after end was called.
            for (const std::string& body : bodies)
                if (!c->ending) serve(*c, body);
            open = (silent || c->wire->flush()) && open;
            if (!open) closed(*c);
            c = open ? std::next(c) : clients.erase(c);
        }
        while (!timers.empty() && timers.begin()->first <= steadyMs()) {
            // Taken out of the map before it runs, as the action may itself add timers.
            auto action = std::move(timers.begin()->second);
            timers.erase(timers.begin());
            action();
        }
        // Send immediately what was written to one client while another one was served.
        for (Client& c : clients)
            if (!silent && c.wire->pending()) c.wire->flush();
        if (polls[1].revents) welcome(listener, false);
        if (polls[2].revents) welcome(webListener, true);
    }
}

void Service::welcome(int from, bool web) {
    int s = accept4(from, nullptr, nullptr, SOCK_CLOEXEC);
    if (s < 0) return;
    Client& c = clients.emplace_back();
    // Numbers aren't reused, so a timer can keep one and find out later whether its client still
    // exists.
    c.no = ++lastClient;
    c.wire = std::make_unique<Wire>(s, identity, web ? &webIdentity : nullptr);
    c.wire->refuseWeb = refuseWeb;
    c.wire->messyWeb = messyWeb;
    changed.notify_all();
}

void Service::end(Client& c) {
    if (c.ending) return;
    c.ending = true;
    c.wire->end();
    int no = c.no;
    later(3000, [this, no] { // for a client that doesn't close its direction
        for (auto it = clients.begin(); it != clients.end(); ++it)
            if (it->no == no) {
                closed(*it);
                clients.erase(it);
                return;
            }
    });
}

void Service::closed(Client& c) {
    Id uid = c.uid;
    // Cleared first, so that online no longer counts this connection. Voice is left only if it was
    // joined from here; the others hear of a change only when the account's last connection is
    // gone.
    c.uid = 0;
    auto v = w.voice.find(uid);
    if (v != w.voice.end() && v->second.client == c.no) leaveVoice(*this, uid);
    if (uid && !online(uid)) syncAccount(uid);
    changed.notify_all();
}

// ---- requests ----

void Service::serve(Client& c, const std::string& body) {
    Pkt p;
    if (!decode(body, p)) {
        say("Client " + std::to_string(c.no) + " sent a frame that does not decode");
        end(c);
        return;
    }
    if (p.type == "probe") return c.wire->put(encode(p));
    // exchange returns the old value while setting the new one. A first "hello" compares true with
    // false and passes; a second compares true with true and ends the connection, as does another
    // type sent first, false with false.
    if ((p.type == "hello") == std::exchange(c.greeted, true)) {
        say("Client " + std::to_string(c.no) + " sent \"" + p.type + "\": \"hello\" comes first, and once");
        return end(c);
    }
    // At 0 this is off. At 3, the third frame from here on ends the connection; probes have
    // returned above and don't count.
    if (cutAtRequest && --cutAtRequest == 0) {
        end(c);
        if (!carryOutLast) return;
    }
    if (remember) {
        heard.push_back({c.no, p});
        if (heard.size() > 200000) heard.pop_front();
        changed.notify_all();
    }
    auto rule = rules.find(p.type);
    if (rule == rules.end()) return answer(c, p);
    if (rule->second.refuse) send(c, packet("error").s("ctx", p.type).s("msg", rule->second.text));
    if (rule->second.refuse || rule->second.ignore) return;
    // Even a delay of 0 goes through the timers. The packet and the client's number are copied,
    // because the client may be gone when the time comes.
    later(rule->second.delay, [this, no = c.no, p] {
        for (Client& still : clients)
            if (still.no == no && !still.ending) answer(still, p);
    });
}

void Service::answer(Client& c, const Pkt& p) {
    auto route = routes.find(p.type);
    Request r{*this, w, c, p, packet("ok").s("ctx", p.type)};
    try {
        if (route != routes.end()) route->second.run(r);
        else say("Unknown request \"" + p.type + "\"");
        // An unknown type is reported through say but still gets "ok".
        if (route == routes.end() || route->second.answer == OK) send(c, r.ok);
    } catch (const Refusal& refusal) {
        if (route->second.answer != QUIET) send(c, packet("error").s("ctx", p.type).s("msg", refusal.text));
    }
    // The counter goes down only when the request named an account, server or channel that exists.
    if (!echoes || !c.uid) return;
    Pkt named = packet("sync", {});
    if (Account* a = w.account(r.num("uid"))) named.records.push_back(accountRec(w, *a, c.uid, online(a->uid)));
    if (Server* s = w.server(r.num("gid"))) named.records.push_back(serverRec(w, *s, c.uid));
    if (Channel* of = w.channel(r.num("cid"))) named.records.push_back(channelRec(w, *of, c.uid));
    if (named.records.empty()) return;
    echoes--;
    send(c, named);
}

// Throws instead of returning null, so handlers can use the result directly; this is also what
// refuses clients that haven't signed in.
Account& Request::me() const {
    Account* a = w.account(from.uid);
    if (!a) throw Refusal{"Please sign in again."};
    return *a;
}

Server& Request::server(Id needed) const {
    Server* s = w.server(num("gid"));
    if (!s || !s->members.count(me().uid)) throw Refusal{"You're not in this server."};
    // Every bit of `needed` must be present; with 0, membership is enough.
    if ((w.serverPerms(s->gid, from.uid) & needed) != needed) throw Refusal{"You don't have permission to do that."};
    return *s;
}

Channel& Request::channel(Id needed) const {
    Channel* c = w.channel(num("cid"));
    Id perms = c ? w.perms(*c, me().uid) : 0;
    // A channel that doesn't exist and one the viewer can't see get the same refusal.
    // Request::message does likewise.
    if (!(perms & VIEW)) throw Refusal{"You no longer have access to that channel."};
    if ((perms & needed) != needed) throw Refusal{"You don't have permission to do that."};
    return *c;
}

Message& Request::message(Id needed) const {
    Message* m = w.message(num("mid"));
    Id perms = m ? w.perms(w.channels[m->cid], me().uid) : 0;
    if (!(perms & VIEW)) throw Refusal{"That message doesn't exist any more."};
    if ((perms & needed) != needed) throw Refusal{"You don't have permission to do that."};
    return *m;
}

} // namespace standin
