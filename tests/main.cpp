// Every test program starts like the client: main() runs in the UI thread, and can create windows if there is a screen.
#include <gtest/gtest.h>

#include "platform/internal.h"

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    qv_prepare();
    return RUN_ALL_TESTS();
}
