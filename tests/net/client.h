// The client without its user interface, for tests of the connection: a session, and a main window that sends "hello"
// on each new connection, keeps incoming packets and answers the question about the fingerprint.
// One at a time. The window runs on the test's thread, and only during until().
#pragma once
#include <functional>

#include "net/session.h"
#include "platform/internal.h"
#include "platform/support.h"
#include "standin.h"
#include "ui/window.h"

inline const int CLOSED_PORT = 1; // connections are refused immediately

// A new home folder: no known fingerprint, no remembered route.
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
    bool until(const std::function<bool()>& done, int ms = 5000); // runs the window until `done` returns true
    bool connected(int ms = 5000);                                // "hello" was sent on the current connection
    bool lost(int ms = 5000);
    int stopped(); // ends the session; returns the time that it took in ms

private:
    std::unique_ptr<Net> own;

public:
    Net& net;
    std::vector<Pkt> packets; // those that the dispatcher would get
    int wakes = 0;            // number of messages that announced packets
    int questions = 0;        // number of questions about the fingerprint
    int answer = -1;          // the answer to them: 1 trusts, 0 refuses, -1 waits
    int greeted = 0;          // the last connection on which "hello" was sent

private:
    static LRESULT CALLBACK procedure(HWND, UINT message, WPARAM, LPARAM);
    void handle(UINT message);
    QvWnd window;
    static Client* current;
};
