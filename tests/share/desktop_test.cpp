#include <gtest/gtest.h>

#include "ui/stage.h"
#include "voice/audio.h"
#include "voice/share.h"

// Started as by the shortcut. The answer about the desktop is cached: no other test in this program can share.
TEST(Desktop, NoShareStartsIfTheScreenCannotBeRead) {
    Stage stage(800, 600);
    std::string display = getenv("DISPLAY");
    unsetenv("DISPLAY");
    g_audio.forVoice = true; // in a call
    startStream(0, 720, 30);
    g_audio.forVoice = false;
    setenv("DISPLAY", display.c_str(), 1);
    EXPECT_FALSE(g_streaming);
    ASSERT_EQ(g_toasts.size(), 1u);
    EXPECT_EQ(g_toasts[0].text, NEEDS_X11);
}
