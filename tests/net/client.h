// The client without a face, for tests of the connection: a session, and a main window that greets the service on each
// new connection as the shell does, keeps what comes in and answers the question about the fingerprint.
// One at a time; the test's thread plays the window, and only while it is in until().
#pragma once
#include <functional>

#include "net/session.h"
#include "platform/internal.h"
#include "platform/support.h"
#include "standin.h"
#include "ui/window.h"

inline const int CLOSED_PORT = 1; // refused at once

// A home folder of its own: no pin, no remembered route.
struct Home {
    Folder folder;
    Variable home{"HOME", folder.path.c_str()};
    std::string file(const std::string& name) const {
        return folder.path + "/Library/Application Support/Quorvel/" + name;
    }
    std::string read(const std::string& name) const {
        std::stringstream out;
        out << std::ifstream(file(name), std::ios::binary).rdbuf();
        return out.str();
    }
    void write(const std::string& name, const std::string& text) const {
        std::filesystem::create_directories(std::filesystem::path(file(name)).parent_path());
        std::ofstream(file(name), std::ios::binary) << text;
    }
    void pin(const Standin& service, const std::string& host = "127.0.0.1", int port = 0) const {
        write("known_server.txt",
              host + ":" + std::to_string(port ? port : service.port()) + " " + service.fingerprint() + "\n");
    }
};

class Client {
public:
    explicit Client(int port, int webPort = CLOSED_PORT, Net* session = nullptr);
    ~Client();
    Client(const Client&) = delete;

    void start() { net.start(); }
    bool until(const std::function<bool()>& done, int ms = 5000); // runs the window until the answer is yes
    bool connected(int ms = 5000);                                // greeted on a connection that is up
    bool lost(int ms = 5000);
    int stopped(); // ends the session; how many ms that took

private:
    std::unique_ptr<Net> own;

public:
    Net& net;
    std::vector<Pkt> packets; // what the dispatcher would get
    int wakes = 0;            // messages that announced packets
    int questions = 0;        // for the fingerprint
    int answer = -1;          // to those: 1 trusts, 0 refuses, -1 lets them wait
    int greeted = 0;          // the connection that "hello" was sent on last

private:
    static LRESULT CALLBACK procedure(HWND, UINT message, WPARAM, LPARAM);
    void handle(UINT message);
    QvWnd window;
    static Client* current;
};
