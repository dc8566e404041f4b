#include "voice/worker.h"

#include "base/text.h"
#include "store/prefs.h"
#include "voice/share.h"

// False: the client says "quit".
static bool obey(const Pkt& command) {
    if (command.type == "quit") return false;
    if (command.type == "jpeg") g_capture.jpegOnly = true;
    if (command.type == "key") g_capture.keyWanted = true;
    if (command.type == "rc") {
        g_capture.kbps = (int)toI(command.g("kbps"));
        g_capture.kbpsAt = GetTickCount();
    }
    if (command.type == "bl") {
        std::string delay = command.g("qd");
        g_workerBacklog = (unsigned long long)toI(command.g("n"));
        g_workerQd = delay.empty() ? -1 : (int)toI(delay);
    }
    return true;
}

void runWorkerMode(const std::vector<std::wstring>& args) {
    constexpr UINT PROBED = 3;
    if (args.size() < 9) return;
    if (args[1] == L"--probe-share") ExitProcess(PROBED);
    if (args[1] != L"--share-worker") return;
    // left, top, right and bottom of the area; height of the picture; frames in a second; encoder
    int n[7];
    for (int i = 0; i < 7; i++) n[i] = _wtoi(args[i + 2].c_str());

    g_shareWorker = true;
    g_workerOut = GetStdHandle(STD_OUTPUT_HANDLE);
    g_prefs.share = std::clamp(n[6], 0, 2);
    g_capture.start({n[0], n[1], n[2], n[3]}, n[4], n[5]);
    HANDLE commands = GetStdHandle(STD_INPUT_HANDLE);
    for (std::string body; pipeRead(commands, body);) {
        Pkt command;
        if (!decode(body, command) || !obey(command)) break;
    }
    g_capture.stop();
    ExitProcess(0);
}
