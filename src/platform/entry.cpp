// The process's entry. It is no part of the library, so that tests and small programs bring their own.
#include "platform/internal.h"

int main(int argc, char** argv) {
    qv_prepare();
    return runProgram({argv, argv + argc});
}
