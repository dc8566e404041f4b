#include "voice/worker.h"

#include <csignal>

#include "base/text.h"

static Caster g_capture;

// Returns false for "quit". "key": send a frame even if nothing has changed; "rc": the bit rate; "bl": the backlog.
static bool obey(const Pkt& command) {
    if (command.type == "key") g_capture.keyWanted = true;
    if (command.type == "rc") g_capture.kbps = (int)toI(command.g("kbps"));
    if (command.type == "bl") {
        std::string delay = command.g("qd");
        g_capture.backlog = (unsigned long long)toI(command.g("n"));
        g_capture.delayMs = delay.empty() ? -1 : (int)toI(delay);
        g_capture.sharedKbps = (int)toI(command.g("line"));
        g_capture.speech = Speech(toI(command.g("speech")));
    }
    return command.type != "quit";
}

void runWorkerMode(const std::vector<std::string>& args) {
    constexpr UINT PROBED = 3;   // the only result of the encoder test
    if (args.size() < 9) return; // the program, an option and seven numbers
    if (args[1] == "--probe-share") ExitProcess(PROBED);
    if (args[1] != "--share-worker") return;
    // The area's left, top, right and bottom; height of the picture; frames per second; the encoder, always JPEG; and,
    // if started by the client, the mark of the monitor layout.
    int n[8] = {};
    for (size_t i = 0; i < std::min(std::size(n), args.size() - 2); i++) n[i] = atoi(args[i + 2].c_str());

    signal(SIGTERM, SIG_DFL); // start-up turned it into a window message, which nobody reads here
    SetPriorityClass(GetCurrentProcess(), BELOW_NORMAL_PRIORITY_CLASS); // voice is more important
    g_capture.start({n[0], n[1], n[2], n[3]}, n[7], n[4], n[5]);
    HANDLE commands = GetStdHandle(STD_INPUT_HANDLE);
    for (std::string body; pipeRead(commands, body);) {
        Pkt command;
        if (!decode(body, command) || !obey(command)) break;
    }
    // The pipe also closes if the client crashes. Doesn't wait for the capture thread, which may hang in an X11 call.
    ExitProcess(0);
}
