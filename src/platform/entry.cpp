// The program's main(), which is not in the library: tests and small programs have their own.
#include "platform/internal.h"

int main(int argc, char** argv) {
    qv_prepare();
    return runProgram({argv, argv + argc});
}
