// The real client as a process, with a home folder for its user. Called by tests of whole screens, which act on its
// window with the Driver. Two programs with the same home have the same user: the second one hands over to the first.
#pragma once
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "driver/driver.h"
#include "net/session.h"
#include "standin.h"
#include "store/account.h"

class PersonsHome {
public:
    PersonsHome() {
        std::string name = (std::filesystem::temp_directory_path() / "qvhome-XXXXXX").string();
        path = mkdtemp(name.data());
    }
    ~PersonsHome() { std::filesystem::remove_all(path); }
    PersonsHome(const PersonsHome&) = delete;

    std::string file(const std::string& name) const { return path + "/Library/Application Support/Quorvel/" + name; }
    bool has(const std::string& name) const { return std::filesystem::exists(file(name)); }
    std::string read(const std::string& name) const {
        std::stringstream out;
        out << std::ifstream(file(name), std::ios::binary).rdbuf();
        return out.str();
    }
    void write(const std::string& name, const std::string& text) const {
        std::filesystem::create_directories(std::filesystem::path(file(name)).parent_path());
        std::ofstream(file(name), std::ios::binary) << text;
    }
    // As after an earlier run: the client doesn't ask whether to trust the service.
    void knows(const Standin& service) const {
        write("known_server.txt", service.address() + " " + service.fingerprint() + "\n");
    }
    // The next start is signed in and shows the main window. Call this before any client runs in this process.
    void signIn(Standin& service, Standin::Id uid, const std::string& address = "127.0.0.1") const {
        std::string before = getenv("HOME") ? getenv("HOME") : "", host = std::exchange(g_net.host, address);
        setenv("HOME", path.c_str(), 1);
        storeToken(service.token(uid));
        setenv("HOME", before.c_str(), 1);
        g_net.host = host;
    }

    std::string path;
};

class Program {
public:
    Program(const PersonsHome& home, std::vector<std::string> arguments) {
        int in[2], out[2];
        if (pipe2(in, O_CLOEXEC) || pipe2(out, O_CLOEXEC)) abort();
        posix_spawn_file_actions_t streams;
        posix_spawn_file_actions_init(&streams);
        posix_spawn_file_actions_adddup2(&streams, in[0], 0);
        posix_spawn_file_actions_adddup2(&streams, out[1], 1);
        std::vector<std::string> words = {QV_CLIENT}, variables = {"HOME=" + home.path, "XDG_RUNTIME_DIR=" + home.path};
        words.insert(words.end(), arguments.begin(), arguments.end());
        for (char** v = environ; *v; v++)
            if (std::string(*v).rfind("HOME=", 0) && std::string(*v).rfind("XDG_RUNTIME_DIR=", 0))
                variables.push_back(*v);
        posix_spawnattr_t signals; // tests in the background ignore SIGINT, and the client would inherit that
        sigset_t all;
        sigfillset(&all);
        posix_spawnattr_init(&signals);
        posix_spawnattr_setsigdefault(&signals, &all);
        posix_spawnattr_setflags(&signals, POSIX_SPAWN_SETSIGDEF);
        if (posix_spawn(&pid, QV_CLIENT, &streams, &signals, pointers(words).data(), pointers(variables).data())) {
            ADD_FAILURE() << QV_CLIENT << " can't be started";
            pid = -1;
        }
        posix_spawnattr_destroy(&signals);
        posix_spawn_file_actions_destroy(&streams);
        close(in[0]);
        close(out[1]);
        input = in[1];
        output = out[0];
    }
    // Ends a program that the test has not ended. Crashes and reports of sanitizers until then fail the test, too.
    ~Program() {
        if (!ended && pid > 0) {
            if (status(0) < 0 && !stopped) stop();
            const int end = status();
            EXPECT_TRUE(end == 0 || (stopped && end == 1000 + stopped)) << "the client ended with " << end;
            if (end < 0) {
                kill(pid, SIGKILL);
                waitpid(pid, nullptr, 0);
            }
        }
        close(input);
        close(output);
    }
    Program(const Program&) = delete;

    // Returns the exit status, 1000 plus the signal that killed it, or -1 if it still runs after that time.
    int status(int patienceMs = 60000) {
        if (pid < 0) return -1;
        eventually([&] { return ended || (ended = waitpid(pid, &result, WNOHANG) == pid); }, patienceMs);
        return !ended ? -1 : WIFEXITED(result) ? WEXITSTATUS(result) : 1000 + WTERMSIG(result);
    }
    void stop(int signal = SIGTERM) {
        if (pid > 0 && !ended) kill(pid, stopped = signal); // kill(-1) would reach all processes
    }

    int pid = -1;
    int input = -1, output = -1; // its standard streams

private:
    static std::vector<char*> pointers(std::vector<std::string>& texts) {
        std::vector<char*> all;
        for (std::string& text : texts) all.push_back(text.data());
        all.push_back(nullptr);
        return all;
    }
    int result = 0, stopped = 0; // stopped: the signal that stop() has sent
    bool ended = false;
};
