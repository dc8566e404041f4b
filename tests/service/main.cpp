// The service as a program, for trying the client by hand. Prints how to sign in, then each code and captcha.
#include "standin.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>

// Turns the command line into StandinOptions, starts the service and then sleeps until SIGINT or
// SIGTERM arrives. It returns 0 after such a signal, 1 when an exception ends the run and 2 for
// arguments it can't use.
static const char* const USAGE =
    "quorvel-standin [--port 47555] [--web-port PORT] [--folder FOLDER] [--demo] [--no-captcha] [--no-udp]\n"
    "  --folder keeps the certificate between runs\n"
    "  --demo   fills it with people and conversations\n";

int main(int count, char** words) {
    StandinOptions options;
    options.port = 47555;
    // Flushing after each line makes codes appear at once even when the output goes to a pipe or a
    // file.
    options.print = [](const std::string& line) {
        puts(line.c_str());
        fflush(stdout);
    };
    for (int i = 1; i < count; i++) {
        std::string word = words[i];
        // Null for the last word, so an option that lacks its value falls through to the usage
        // text.
        const char* value = i + 1 < count ? words[i + 1] : nullptr;
        if (word == "--demo") options.demo = true;
        else if (word == "--no-captcha") options.captchas = false;
        else if (word == "--no-udp") options.udp = false;
        else if (word == "--port" && value) options.port = atoi(words[++i]);
        else if (word == "--web-port" && value) options.webPort = atoi(words[++i]);
        else if (word == "--folder" && value) options.folder = words[++i];
        else return fputs(USAGE, stderr), 2;
    }
    sigset_t ends;
    sigemptyset(&ends);
    sigaddset(&ends, SIGINT);
    sigaddset(&ends, SIGTERM);
    sigprocmask(SIG_BLOCK, &ends, nullptr); // before the service's thread starts, because it inherits the mask
    try {
        // The service lives until the end of this block, so it is taken down only after sigwait
        // returns.
        Standin service(options);
        options.print("Quorvel stand-in service on " + service.address());
        options.print("Fingerprint " + service.fingerprint());
        if (options.demo) options.print(std::string("Sign in as ") + DEMO_NAME + ", password " + DEMO_PASSWORD);
        int signal = 0;
        sigwait(&ends, &signal);
    } catch (const std::exception& wrong) {
        fprintf(stderr, "%s\n", wrong.what());
        return 1;
    }
    return 0;
}
