// The program's main(). It is not in the library, so that tests and small programs can have their own.
#include "platform/internal.h"

int main(int argc, char** argv) {
    qv_prepare();
    return runProgram({argv, argv + argc});
}
