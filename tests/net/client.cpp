#include "client.h"

Client* Client::current;

// Runs before main, and so before any other call into OpenSSL, as in the client itself.
static const bool prepared = [] {
    initTls();
    setenv("SSL_CERT_FILE", "/dev/null", 1); // reading the system's list takes long
    setenv("SDL_AUDIODRIVER", "dummy", 1);   // no thread that looks for sound devices while processor time is measured
    return true;
}();

Client::Client(int port, int webPort, Net* session) : own(session ? nullptr : new Net), net(session ? *session : *own) {
    net.host = "127.0.0.1";
    net.port = port;
    net.webPort = webPort;
    if (!session) net.filter = [](Pkt& p) { return p.type == "pong"; };
    window.proc = procedure;
    window.live = 1;
    current = this;
    g_hwnd = &window;
    SetTimer(&window, 1, 2, nullptr); // makes until() check again when no message comes
}

Client::~Client() {
    net.stop();
    KillTimer(&window, 1);
    qv_dropMessages(&window);
    g_hwnd = nullptr;
}

LRESULT CALLBACK Client::procedure(HWND, UINT message, WPARAM, LPARAM) {
    current->handle(message);
    return 0;
}

void Client::handle(UINT message) {
    if (message == 0x8001) {
        wakes++;
        for (Pkt& p : net.takeIncoming()) packets.push_back(std::move(p));
    }
    if (message == 0x8002 && net.state == NET_UP && net.connects != greeted) {
        greeted = net.connects;
        net.send(Pkt{"hello", {{{"client", CLIENT_NAME}, {"ver", "44"}, {"os", CLIENT_OS}}}});
    }
    if (message == 0x8003) {
        questions++;
        if (answer >= 0) net.answerFingerprint(answer);
    }
}

bool Client::until(const std::function<bool()>& done, int ms) {
    ULONGLONG deadline = GetTickCount64() + ms;
    while (!done()) {
        if (GetTickCount64() > deadline) return false;
        MSG message;
        if (GetMessageW(&message, nullptr, 0, 0) > 0) DispatchMessageW(&message);
    }
    return true;
}

bool Client::connected(int ms) {
    return until([this] { return net.state == NET_UP && greeted == net.connects; }, ms);
}

bool Client::lost(int ms) {
    int before = net.connects;
    return until([&] { return net.state != NET_UP || net.connects != before; }, ms);
}

int Client::stopped() {
    ULONGLONG began = GetTickCount64();
    net.stop();
    return int(GetTickCount64() - began);
}
