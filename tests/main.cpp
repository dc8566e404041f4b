// Every test program starts as the client does: this thread is the interface thread, and windows can be made when there
// is a screen.
#include <gtest/gtest.h>

#include "platform/internal.h"

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    qv_prepare();
    return RUN_ALL_TESTS();
}
