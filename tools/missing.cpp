// For builds with QV_PARTIAL only: a call to a function that nobody has written yet does nothing and returns 0, so that
// the rest of the program can be tried. Linked without it, such a call is a jump to address 0.
#include <signal.h>
#include <ucontext.h>

static struct sigaction before;

static void onFault(int signal, siginfo_t* info, void* context) {
    greg_t* r = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
    if (r[REG_RIP] == 0) { // back to the caller
        r[REG_RIP] = *reinterpret_cast<greg_t*>(r[REG_RSP]);
        r[REG_RSP] += 8;
        r[REG_RAX] = 0;
        return;
    }
    if (before.sa_flags & SA_SIGINFO) before.sa_sigaction(signal, info, context);
    else sigaction(signal, &before, nullptr);
}

__attribute__((constructor)) static void catchMissing() {
    struct sigaction action = {};
    action.sa_sigaction = onFault;
    action.sa_flags = SA_SIGINFO | SA_NODEFER | SA_ONSTACK;
    sigaction(SIGSEGV, &action, &before);
}
