// Pipes, child processes, and the calls about the process itself.
#include <fcntl.h>
#include <malloc.h>
#include <poll.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "platform/clipboard.h"
#include "platform/internal.h"

namespace {
struct QvProcess {
    uint32_t tag = tagProcess;
    std::mutex mx; // guards the rest: one thread may wait while another kills the child
    pid_t pid = 0;
    int code = -1;
    bool exited = false;
};

QvProcess* processOf(HANDLE h) { return qv_tag(h) == tagProcess ? static_cast<QvProcess*>(h) : nullptr; }

// Starts programs so that they don't inherit our ignored SIGPIPE and the thread's blocked signals.
class Spawner {
public:
    Spawner() {
        posix_spawn_file_actions_init(&actions);
        posix_spawnattr_init(&attributes);
        sigset_t pipe, none;
        sigemptyset(&none);
        sigemptyset(&pipe);
        sigaddset(&pipe, SIGPIPE);
        posix_spawnattr_setsigdefault(&attributes, &pipe);
        posix_spawnattr_setsigmask(&attributes, &none);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
    }
    ~Spawner() {
        posix_spawn_file_actions_destroy(&actions);
        posix_spawnattr_destroy(&attributes);
    }
    void redirect(int from, int to) { posix_spawn_file_actions_adddup2(&actions, from, to); }
    // Returns the process id, or -1.
    pid_t start(decltype(posix_spawn)* how, const std::vector<std::string>& args,
                const std::vector<std::string>& variables = {}) {
        std::vector<char*> list, environment;
        for (const std::string& own : variables) environment.push_back(const_cast<char*>(own.c_str()));
        for (char** inherited = environ; *inherited; inherited++) {
            if (*inherited == qv_soundQueue) continue;
            const std::string_view name(*inherited, strcspn(*inherited, "=") + 1);
            if (std::ranges::none_of(variables, [=](const std::string& own) { return own.starts_with(name); }))
                environment.push_back(*inherited);
        }
        environment.push_back(nullptr);
        for (const std::string& arg : args) list.push_back(const_cast<char*>(arg.c_str()));
        list.push_back(nullptr);
        pid_t pid = -1;
        return how(&pid, list[0], &actions, &attributes, list.data(), environment.data()) == 0 ? pid : -1;
    }

private:
    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};
} // namespace

// --- Programs of the desktop ------------------------------------------------------------------------------------

int qv_spawn(const std::vector<std::string>& args, const std::vector<std::string>& variables) {
    return Spawner().start(posix_spawnp, args, variables);
}

int qv_spawnReading(const std::vector<std::string>& args, int* readFd, const std::vector<std::string>& variables) {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC)) return -1;
    Spawner spawner;
    spawner.redirect(ends[1], 1);
    const pid_t pid = spawner.start(posix_spawnp, args, variables);
    close(ends[1]);
    if (pid < 0) close(ends[0]);
    else *readFd = ends[0];
    return pid;
}

bool qv_runWithInput(const std::vector<std::string>& args, const std::string& input) {
    // The input is in a memory file, so that writing it never waits for the program.
    const int given = memfd_create("input", MFD_CLOEXEC), nowhere = open("/dev/null", O_WRONLY | O_CLOEXEC);
    const bool whole =
        write(given, input.data(), input.size()) == ssize_t(input.size()) && lseek(given, 0, SEEK_SET) == 0;
    Spawner spawner;
    spawner.redirect(given, 0);
    for (int output : {1, 2}) spawner.redirect(nowhere, output); // else a program that runs on keeps ours open
    const pid_t pid = whole ? spawner.start(posix_spawnp, args) : -1;
    close(given);
    close(nowhere);
    int status = -1;
    for (int i = 0; i < 100 && pid > 0 && waitpid(pid, &status, WNOHANG) == 0; i++) Sleep(10);
    return status == 0;
}

std::string qv_readAll(int pid, int readFd, const std::function<bool(size_t)>& goOn) {
    std::string out;
    std::vector<char> buffer(65536);
    bool stopped = false;
    for (pollfd p = {readFd, POLLIN, 0};;) {
        if (poll(&p, 1, 30) > 0) {
            const ssize_t n = read(readFd, buffer.data(), buffer.size());
            if (n <= 0) break;
            out.append(buffer.data(), size_t(n));
        }
        if (!goOn(out.size())) {
            stopped = true;
            kill(pid, SIGKILL);
            break;
        }
    }
    close(readFd);
    int status = 0;
    while (waitpid(pid, &status, 0) < 0 && errno == EINTR) {}
    return !stopped && WIFEXITED(status) && WEXITSTATUS(status) == 0 ? out : "";
}

// --- Pipes ------------------------------------------------------------------------------------------------------

BOOL CreatePipe(HANDLE* readEnd, HANDLE* writeEnd, SECURITY_ATTRIBUTES*, DWORD) {
    // Programs don't inherit the pipe by chance: a browser that is started meanwhile would keep it open for as long as
    // it runs. startProgram passes on the ends that a program is meant to have.
    int ends[2];
    if (pipe2(ends, O_CLOEXEC)) return FALSE;
    *readEnd = new QvFile{tagPipe, ends[0]};
    *writeEnd = new QvFile{tagPipe, ends[1]};
    return TRUE;
}

HANDLE GetStdHandle(DWORD which) {
    static QvFile in = {tagPipe, 0, true}, out = {tagPipe, 1, true};
    return which == STD_INPUT_HANDLE ? &in : &out;
}

// --- Child processes --------------------------------------------------------------------------------------------

HANDLE qv::startProgram(const std::vector<std::string>& args, HANDLE input, HANDLE output) {
    Spawner spawner;
    if (const QvFile* f = qv_file(input)) spawner.redirect(f->fd, 0);
    if (const QvFile* f = qv_file(output)) spawner.redirect(f->fd, 1);
    const pid_t pid = spawner.start(posix_spawn, args); // args[0] is a path
    if (pid < 0) return nullptr;
    QvProcess* process = new QvProcess;
    process->pid = pid;
    return process;
}

bool qv_processEnded(HANDLE h) {
    QvProcess* p = static_cast<QvProcess*>(h);
    std::lock_guard lock(p->mx);
    if (p->exited) return true;
    int status = 0;
    const pid_t got = waitpid(p->pid, &status, WNOHANG);
    if (got == p->pid) p->code = WIFEXITED(status) ? WEXITSTATUS(status) : 1;
    // A child that the system doesn't know has ended, too, and its id may be another process's by now.
    p->exited = got == p->pid || (got < 0 && errno != EINTR);
    return p->exited;
}

BOOL GetExitCodeProcess(HANDLE h, DWORD* code) {
    const QvProcess* p = processOf(h);
    if (!p) return FALSE;
    *code = qv_processEnded(h) ? DWORD(p->code) : DWORD(STILL_ACTIVE);
    return TRUE;
}

BOOL TerminateProcess(HANDLE h, UINT) {
    QvProcess* p = processOf(h);
    if (!p) return FALSE;
    std::lock_guard lock(p->mx);
    if (!p->exited) kill(p->pid, SIGKILL);
    return TRUE;
}

BOOL qv_closeProcess(HANDLE h) {
    QvProcess* p = processOf(h);
    delete p;
    return p != nullptr;
}

// --- This process -----------------------------------------------------------------------------------------------

HANDLE GetCurrentProcess() { return INVALID_HANDLE_VALUE; }

BOOL SetPriorityClass(HANDLE, DWORD priority) {
    constexpr int belowNormal = 5; // niceness
    if (priority == BELOW_NORMAL_PRIORITY_CLASS && getpriority(PRIO_PROCESS, 0) < belowNormal)
        setpriority(PRIO_PROCESS, 0, belowNormal);
    return TRUE;
}

void ExitProcess(UINT code) { _exit(int(code)); }

BOOL SetProcessWorkingSetSize(HANDLE, size_t, size_t) {
    qv_dropSpareSheets();
    malloc_trim(0); // also returns free pages in the middle of the heap
    return TRUE;
}
