// A real sound server, which ends with this object. Its devices are modules, which can be loaded and unloaded.
// Used by tests of sound devices, here and in the client.
#pragma once
#include <csignal>
#include <spawn.h>
#include <sys/wait.h>

#include <stdexcept>

#include "platform/audio.h"
#include "platform/support.h"

class SoundServer {
public:
    SoundServer() {
        const std::string door = "module-native-protocol-unix auth-anonymous=1 socket=" + socket;
        const char* words[] = {"pulseaudio",
                               "-n",
                               "--exit-idle-time=-1",
                               "--log-level=0",
                               "--use-pid-file=no",
                               "-L",
                               "module-null-sink sink_name=desk rate=48000 norewinds=1",
                               "-L",
                               door.c_str(),
                               nullptr};
        // An exception fails just this test: without a server, its devices would be null.
        if (posix_spawnp(&pid, words[0], nullptr, nullptr, const_cast<char**>(words), environ))
            throw std::runtime_error("there is no pulseaudio: \"tools/packages test\" installs it");
        for (int i = 0; i < 1000 && !std::filesystem::exists(socket); i++) usleep(10000);
    }
    ~SoundServer() {
        if (pid > 0) { // 0 would mean the whole process group
            kill(pid, SIGKILL);
            waitpid(pid, nullptr, 0);
        }
        qv::soundServerHasRun = false; // otherwise later tests would get no sound from SDL's other drivers
    }
    SoundServer(const SoundServer&) = delete;

    std::string load(const std::string& module) const { // returns its number for unload()
        std::string number;
        FILE* answer = popen(("pactl load-module " + module).c_str(), "r");
        for (int c; answer && (c = fgetc(answer)) > ' ';) number += char(c);
        if (answer) pclose(answer);
        EXPECT_FALSE(number.empty()) << module;
        return number;
    }
    void unload(const std::string& number) const { tell("unload-module " + number); }
    void tell(const std::string& words) const { EXPECT_EQ(system(("pactl " + words).c_str()), 0) << words; }

    void standsStill(bool on) const { kill(pid, on ? SIGSTOP : SIGCONT); }

private:
    Folder folder;
    const std::string socket = folder / "native";
    Variable address{"PULSE_SERVER", ("unix:" + socket).c_str()}, driver{"SDL_AUDIODRIVER", "pulseaudio"};
    pid_t pid = 0;
};
