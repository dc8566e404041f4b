// The process's entry: prepares what the client expects to find, then hands over to wWinMain.
#include <clocale>
#include <csignal>

#include "platform/internal.h"

int main(int argc, char** argv) {
    // Characters only: numbers in files keep their decimal point whatever the user's language is.
    setlocale(LC_CTYPE, "C.UTF-8");
    signal(SIGPIPE, SIG_IGN);
    g_uiThread = std::this_thread::get_id();
    qv_readArguments(argc, argv);
    qv_platformInit();
    return wWinMain(reinterpret_cast<HINSTANCE>(1), nullptr, qv_cmdline().data(), SW_SHOWNORMAL);
}
