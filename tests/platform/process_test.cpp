// Pipes, child processes, and programs of the desktop whose output is read.
#include "support.h"

#include <csignal>
#include <fcntl.h>
#include <sys/resource.h>

#include "platform/internal.h"

using std::string;

namespace {
struct Processes : testing::Test {
    Folder folder;
    int started = 0;

    // A write to a pipe without readers then returns an error instead of killing the test.
    Processes() { signal(SIGPIPE, SIG_IGN); } // as in the client
    HANDLE start(const string& script, HANDLE input = nullptr, HANDLE output = nullptr,
                 const std::vector<string>& more = {}) {
        // Numbered, so that a script doesn't overwrite one that is still running. The space also
        // checks that the path isn't split.
        const string name = "run " + std::to_string(started++);
        folder.write(name, "#!/bin/sh\n" + script + "\n", 0755);
        std::vector<string> args{folder / name};
        args.insert(args.end(), more.begin(), more.end());
        return qv::startProgram(args, input, output);
    }
};

string readToEnd(HANDLE h) {
    string out;
    char buffer[100];
    // ReadFile fails at the end of the data, which comes only when no write handle is left.
    // Callers must close their own first, or this waits forever.
    for (DWORD n; ReadFile(h, buffer, sizeof buffer, &n, nullptr);) out.append(buffer, n);
    return out;
}
} // namespace

TEST_F(Processes, ArgumentsArriveUnchanged) {
    HANDLE read, write;
    CreatePipe(&read, &write, nullptr, 0);
    // printf repeats its format for each argument, so the brackets show where one ends, and an
    // empty one appears as [].
    HANDLE child =
        start("printf '[%s]' \"$@\"", nullptr, write, {"--worker", "", "c d", "a\"b", "e\\f", "$HOME;ls", "\u00E9"});
    CloseHandle(write);
    EXPECT_EQ(readToEnd(read), "[--worker][][c d][a\"b][e\\f][$HOME;ls][\u00E9]");
    EXPECT_EQ(WaitForSingleObject(child, 5000), WAIT_OBJECT_0);
    CloseHandle(child);
    CloseHandle(read);
    EXPECT_FALSE(qv::startProgram({"/no/such"}, nullptr, nullptr));
}

TEST_F(Processes, AChildCommunicatesThroughItsPipes) {
    HANDLE childIn, toChild, fromChild, childOut;
    CreatePipe(&childIn, &toChild, nullptr, 0);
    CreatePipe(&fromChild, &childOut, nullptr, 0);
    HANDLE child = start("cat; exit 3", childIn, childOut);
    // Another program that starts meanwhile and keeps running must not keep the pipes open.
    HANDLE other = start("exec sleep 30");
    CloseHandle(childIn);
    // If this stayed open, the last ReadFile below would wait for more data instead of failing
    // after the child's end.
    CloseHandle(childOut);
    DWORD n = 0, code = 0;
    EXPECT_TRUE(WriteFile(toChild, "ping", 4, &n, nullptr));
    char buffer[4];
    EXPECT_TRUE(ReadFile(fromChild, buffer, 4, &n, nullptr));
    EXPECT_EQ(string(buffer, n), "ping");
    GetExitCodeProcess(child, &code);
    EXPECT_EQ(code, DWORD(STILL_ACTIVE));
    EXPECT_EQ(WaitForSingleObject(child, 20), WAIT_TIMEOUT);

    CloseHandle(toChild); // the child ends with its input
    EXPECT_EQ(WaitForSingleObject(child, 5000), WAIT_OBJECT_0);
    GetExitCodeProcess(child, &code);
    EXPECT_EQ(code, 3u);
    EXPECT_FALSE(ReadFile(fromChild, buffer, 4, &n, nullptr));

    EXPECT_TRUE(TerminateProcess(other, 0));
    EXPECT_EQ(WaitForSingleObject(other, 5000), WAIT_OBJECT_0);
    GetExitCodeProcess(other, &code);
    // A terminated process reports 1, although 0 was passed to TerminateProcess.
    EXPECT_EQ(code, 1u);
    EXPECT_TRUE(TerminateProcess(other, 0)); // already reaped: its process id may belong to another program
    for (HANDLE h : {child, other, fromChild}) CloseHandle(h);
}

TEST_F(Processes, WritingToAClosedPipeFails) {
    HANDLE read, write;
    CreatePipe(&read, &write, nullptr, 0);
    CloseHandle(read);
    DWORD n;
    EXPECT_FALSE(WriteFile(write, "x", 1, &n, nullptr));
    CloseHandle(write);
    HANDLE standard = GetStdHandle(STD_OUTPUT_HANDLE);
    // Closing the standard handle succeeds but must leave its descriptor open: fcntl would return
    // -1 if descriptor 1 were gone.
    EXPECT_TRUE(CloseHandle(standard));
    EXPECT_GE(fcntl(1, F_GETFD), 0);
}

TEST_F(Processes, BrokenPipeEndsAChildAsUsual) {
    HANDLE read, write;
    CreatePipe(&read, &write, nullptr, 0);
    // Programs inherit an ignored SIGPIPE, and this process ignores it. With `exec` the child is
    // `yes` itself, so the wait is for it and not for a shell.
    HANDLE child = start("exec yes", nullptr, write);
    CloseHandle(write);
    CloseHandle(read);
    EXPECT_EQ(WaitForSingleObject(child, 5000), WAIT_OBJECT_0);
    CloseHandle(child);
}

TEST_F(Processes, OnlyASuccessfulProgramReturnsItsOutput) {
    const auto always = [](size_t) { return true; };
    int fd = -1;
    // More than a Linux pipe holds by default (64 KiB), so the output must be read while the
    // program is still running.
    int pid = qv_spawnReading({"sh", "-c", "head -c 200000 /dev/zero"}, &fd);
    EXPECT_EQ(qv_readAll(pid, fd, always), string(200000, '\0'));
    pid = qv_spawnReading({"sh", "-c", "echo no; exit 1"}, &fd);
    EXPECT_EQ(qv_readAll(pid, fd, always), "");
    EXPECT_EQ(qv_spawnReading({"qv-no-such-program"}, &fd), -1);
    // printenv prints nothing and fails if the variable isn't set.
    pid = qv_spawnReading({"printenv", "PULSE_LATENCY_MSEC"}, &fd);
    EXPECT_EQ(qv_readAll(pid, fd, always), "")
        << "the variable is only for the client's own sound: " << getenv("PULSE_LATENCY_MSEC");
    const ULONGLONG start = GetTickCount64();
    pid = qv_spawnReading({"sleep", "30"}, &fd);
    // Reading is given up once this returns false, after about 100 ms and long before `sleep`
    // would end.
    EXPECT_EQ(qv_readAll(pid, fd, [&](size_t) { return GetTickCount64() - start < 100; }), "");
    EXPECT_LT(GetTickCount64() - start, 5000u);
}

TEST_F(Processes, PriorityIsLoweredOnce) {
    // In a thread of its own, because the priority can't be raised again.
    std::thread([] {
        SetPriorityClass(GetCurrentProcess(), BELOW_NORMAL_PRIORITY_CLASS);
        const int lowered = getpriority(PRIO_PROCESS, 0);
        EXPECT_GE(lowered, 5);
        // Asking again must not lower the priority further, and asking for the normal one must not
        // raise it: the value stays as it was after the first call.
        SetPriorityClass(GetCurrentProcess(), BELOW_NORMAL_PRIORITY_CLASS);
        SetPriorityClass(GetCurrentProcess(), NORMAL_PRIORITY_CLASS);
        EXPECT_EQ(getpriority(PRIO_PROCESS, 0), lowered);
    }).join();
}
