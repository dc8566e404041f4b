// The worker process by itself: what it sends, when it sends nothing, and how it ends.
#include "share/worker.h"

#include "platform/capture.h"
#include "share/pair.h"

static const int QUIET_MS = 400; // a dozen turns of the worker

// Samples a point near the left edge, where the tests expect the painted band. If the picture
// can't be decoded, the colour keeps its default, so the caller's comparison has to notice that.
static uint32_t colourOf(const Pkt& frame) {
    auto picture = decodeFrame(frame.g("d"), {192, 108});
    Gdiplus::Color colour;
    if (picture) picture->GetPixel(5, 50, &colour);
    return colour.GetValue();
}

TEST(Worker, SendsChangesAlsoThoseHeldBackByABacklog) {
    OtherDesk desk;
    desk.paintBand(0xF08010);
    auto worker = desk.there([] { return Worker({0, 0, 1920, 1080}, 720, 30); });
    Pkt first = worker.next();
    EXPECT_EQ(first.g("w") + "x" + first.g("h") + " " + first.g("c") + " " + first.g("k"), "1280x720 jpeg 1");
    EXPECT_TRUE(alike(colourOf(first), 0xF08010));
    // Nothing has been painted since the first frame, so next() must run into its 400 ms limit and
    // return the packet without a type.
    EXPECT_EQ(worker.next(QUIET_MS).type, "");

    worker.tell(Pkt("key"));
    Pkt again = worker.next();
    EXPECT_EQ(again.g("d"), first.g("d"));
    EXPECT_EQ(again.g("n"), "2");

    // Until the worker has read the size of the backlog, it still sends a change.
    worker.tell(Pkt("bl").s("n", 600000));
    // The XOR switches between two colours, 0x10E030 and 0x102030, so each turn paints a real
    // change. The loop ends at the first change that brings no frame, and `colour` is then the one
    // that the worker holds back.
    uint32_t colour = 0x102030;
    ASSERT_TRUE(eventually([&] {
        desk.paintBand(colour ^= 0x00C000);
        return worker.next(QUIET_MS).type.empty();
    }));
    worker.tell(Pkt("bl").s("n", 0));
    EXPECT_TRUE(eventually([&] { return alike(colourOf(worker.next()), colour); })) << "the last change was lost";
    worker.tell(Pkt("quit"));
    EXPECT_EQ(worker.process.status(), 0);
}

TEST(Worker, ReadsAScreenWith10BitsPerColour) {
    OtherDesk desk(30);
    desk.paintBand(0xF08010);
    Worker worker = desk.there([] { return Worker({0, 0, 1920, 1080}, 720, 30); });
    EXPECT_TRUE(alike(colourOf(worker.next()), 0xF08010));
}

TEST(Worker, CropsTheAreaToTheScreenAndNeverEnlarges) {
    // Cropping must leave 200x100, as on a screen of 1600x1000: 1600 - 1400 by 1000 - 900. The
    // limit of 1080 rows must not stretch these 100.
    Worker worker({1400, 900, 3000, 2000}, 1080, 30);
    Pkt frame = worker.next();
    EXPECT_EQ(frame.g("w") + "x" + frame.g("h"), "200x100");
    worker.process.stop(SIGTERM);
    EXPECT_EQ(worker.process.status(), 1000 + SIGTERM);
}

using Monitors = std::vector<OtherDesk::Monitor>;
static const Monitors TWO = {{"left", 0, 0, 960, 1080}, {"right", 960, 0, 960, 1080}};

TEST(Worker, EndsBeforeSendingAnythingIfAMonitorComesOrGoes) {
    // In each case some monitor still covers the area 0, 0, 960, 1080, and in the last one even
    // the sizes and places are the same. So the worker can't go by the rectangle alone.
    const Monitors unplugged = {{"right", 0, 0, 960, 1080}};
    const Monitors joined = {{"left", 0, 0, 960, 1080}, {"right", 960, 0, 480, 1080}, {"third", 1440, 0, 480, 1080}};
    const Monitors replaced = {{"new", 0, 0, 960, 1080}, {"right", 960, 0, 960, 1080}};
    OtherDesk desk;
    for (const Monitors& now : {unplugged, joined, replaced}) {
        desk.divide(TWO);
        desk.paintBand(0xF08010);
        Worker worker = desk.there([] { return Worker({0, 0, 960, 1080}, 720, 30); });
        ASSERT_TRUE(alike(colourOf(worker.next()), 0xF08010));
        desk.atOnce([&] {
            desk.divide(now);
            desk.paintBand(0x10A0A0);
        });
        // When the worker ends, its pipe closes: poll() returns at once, take() reads nothing, and
        // next() gives a packet without a type long before its 60 seconds are over.
        EXPECT_EQ(worker.next().type, "")
            << now.size() << " monitors, the first " << now[0].width << " wide at " << now[0].x;
        EXPECT_EQ(worker.process.status(), 100);
    }
}

// Games change the resolution of their monitor, and with it the place of the others.
TEST(Worker, FollowsItsMonitor) {
    OtherDesk desk;
    desk.divide(TWO);
    desk.paintBand(0xF08010);
    Worker worker = desk.there([] { return Worker({0, 0, 960, 1080}, 720, 30); });
    ASSERT_TRUE(alike(colourOf(worker.next()), 0xF08010));
    // A size is reduced only if it is higher than 720: 960x1080 becomes 640x720, while 640x480 and
    // 800x600 stay. In the second change "left" stands at x = 960, away from the band.
    const struct {
        Monitors monitors;
        const char* size;
        bool showsBand; // along the left edge of the screen
    } changes[] = {
        {{{"left", 0, 0, 640, 480}, {"right", 640, 0, 960, 1080}}, "640x480", true},
        {{{"right", 0, 0, 960, 1080}, {"left", 960, 0, 800, 600}}, "800x600", false},
        {TWO, "640x720", true},
    };
    for (const auto& change : changes) {
        desk.atOnce([&] { desk.divide(change.monitors); });
        const Pkt frame = worker.next();
        EXPECT_EQ(frame.g("w") + "x" + frame.g("h"), change.size);
        EXPECT_EQ(alike(colourOf(frame), 0xF08010), change.showsBand) << change.size;
    }
}

TEST(Worker, ExitsWithTwoWhenThereIsNothingToRead) {
    EXPECT_EQ(Worker({5000, 0, 6000, 500}, 720, 30).process.status(), 2);
    // The worker inherits the environment when it is constructed, so DISPLAY can be put back
    // before its status is read.
    std::string display = getenv("DISPLAY");
    unsetenv("DISPLAY");
    Worker blind({0, 0, 640, 480}, 720, 30);
    setenv("DISPLAY", display.c_str(), 1);
    EXPECT_EQ(blind.process.status(), 2);
}
