/*
 * Checks that a job stuck on the user's disk, held up by a promise, doesn't delay onDisk() work.
 */
#include "base/diskwork.h"

#include <gtest/gtest.h>

TEST(DiskWork, OwnFilesDontWaitForTheUsersDisk) {
    std::promise<void> written;
    onUsersDisk([&] { return written.get_future().wait(), true; }, [](bool) {});
    EXPECT_EQ(onDisk([] { return true; }).wait_for(std::chrono::seconds(5)), std::future_status::ready);
    written.set_value();
    EXPECT_TRUE(finishDiskWork());
}
