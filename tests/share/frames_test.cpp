// Frames of shared screens at the viewer: others may send anything, and only what is shown is decoded.
#include <gtest/gtest.h>

#include <random>

#include "platform/capture.h"
#include "share/pair.h"
#include "store/records.h"
#include "ui/canvas.h"
#include "voice/share.h"

namespace {

const uint32_t GREENISH = 0x20C020, GREYISH = 0x808080; // equal as RGB and as COLORREF
const long long ME = 1, INES = 2;

std::string frameOf(uint32_t colour, int width = 320, int height = 180) {
    std::vector<uint32_t> all(size_t(width * height), colour);
    return encodeFrame({reinterpret_cast<uint8_t*>(all.data()), width, height}, 70);
}

struct Frames : testing::Test {
    Canvas canvas{200, 200, 0};
    Frames() { g_me.id = ME; }
    ~Frames() {
        stopScreenDecoder();
        dropStreams();
    }
    static void arrives(long long uid, std::string data, const char* codec = "jpeg") {
        // The announced size is impossible, yet the tests expect correct pictures: the size has to
        // come from the data itself.
        queueScreenFrame({.uid = uid, .data = std::move(data), .w = 1 << 30, .h = -5, .codec = codec});
    }
    bool draw(long long uid) { return drawStream(uid, {0, 0, 200, 200}); }
    // Decoding finishes some time after a frame arrives, so each try draws again. A check that
    // expects true returns as soon as the colour is there; one that expects false waits for the
    // whole patience, and therefore passes a short one.
    bool shows(long long uid, uint32_t colour, int patienceMs = 60000) {
        return eventually([&] { return draw(uid) && alike(canvas.at(100, 100), colour); }, patienceMs);
    }
};

} // namespace

TEST(DecodeFrame, FitsEveryShapeIntoTheBox) {
    // The tighter side of the box decides, and the other side is rounded but is at least 1: 1080 *
    // 1700 / 1920 = 956.25 gives 956, 562.5 gives 563, and 8192 x 1 still gets a height of 1.
    // Small frames are enlarged: 1 x 1 fills 30 x 30.
    const struct {
        SIZE frame, box, wanted;
    } cases[] = {{{1920, 1080}, {1920, 1200}, {1920, 1080}}, {{1920, 1080}, {1700, 1700}, {1700, 956}},
                 {{1920, 1080}, {1000, 1000}, {1000, 563}},  {{1920, 1080}, {130, 88}, {130, 73}},
                 {{90, 160}, {800, 800}, {450, 800}},        {{8192, 1}, {300, 300}, {300, 1}},
                 {{1, 8192}, {300, 300}, {1, 300}},          {{1, 1}, {40, 30}, {30, 30}}};
    for (auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.frame.cx << " into " << c.box.cx);
        auto picture = decodeFrame(frameOf(0x3060F0, c.frame.cx, c.frame.cy), c.box);
        ASSERT_TRUE(picture);
        EXPECT_EQ(int(picture->GetWidth()), c.wanted.cx);
        EXPECT_EQ(int(picture->GetHeight()), c.wanted.cy);
        Gdiplus::Color corner;
        picture->GetPixel(c.wanted.cx - 1, c.wanted.cy - 1, &corner);
        EXPECT_TRUE(alike(corner.GetValue(), 0x3060F0));
        EXPECT_EQ(corner.GetA(), 255);
    }
}

TEST(DecodeFrame, RefusesLargeAndBrokenFramesAndSurvivesRandomBytes) {
    std::string good = frameOf(GREENISH), progressive = good;
    // FF C0 starts the frame header of a baseline JPEG and FF C2 that of a progressive one, so
    // this frame is refused for its marker alone.
    progressive[good.find("\xFF\xC0") + 1] = '\xC2';
    for (auto& bad : {std::string(), good.substr(0, good.size() - 200), progressive, frameOf(0, 8193, 8)})
        EXPECT_FALSE(decodeFrame(bad, {100, 100}));
    // The default seed gives the same bytes in each run, so a failure can be repeated.
    std::mt19937 chance;
    for (int i = 0; i < 1500; i++) {
        std::string bytes = good;
        for (int k = 0; k < 3; k++) bytes[chance() % 700] = char(chance());
        auto picture = decodeFrame(bytes, {100, 100});
        ASSERT_TRUE(!picture || std::max(picture->GetWidth(), picture->GetHeight()) == 100);
    }
}

TEST_F(Frames, OnlyTheWatchedScreenIsDecodedAndOldFramesNeverReturn) {
    expectFrames(INES);
    for (long long uid = 100; uid < 1100; uid++) arrives(uid, frameOf(GREYISH, 16, 9));
    arrives(INES, frameOf(GREENISH));
    arrives(INES, frameOf(GREYISH), "h264");
    EXPECT_TRUE(shows(INES, GREENISH));
    // 320 x 180 becomes about 200 x 113 in the middle of the box, roughly rows 44 to 156, so row
    // 20 stays empty.
    EXPECT_EQ(canvas.at(100, 20), 0u) << "it keeps its shape";
    EXPECT_FALSE(shows(1099, GREYISH, 50));

    arrives(INES, "no picture");
    EXPECT_FALSE(eventually([&] { return !draw(INES); }, 50)) << "the last good one stays";
    // The order matters: the frame comes after the decoder was dropped and before frames are
    // expected again, so it must not appear in the new session.
    dropDecoder(INES);
    arrives(INES, frameOf(GREENISH)); // was still pending
    expectFrames(INES);
    EXPECT_FALSE(shows(INES, GREENISH, 50));
}

TEST_F(Frames, MyPreviewIsDecodedOnlyWhileItIsShown) {
    auto decodesWithin = [](int ms) { return eventually([] { return g_framePosted.exchange(false); }, ms); };
    g_framePosted = false;
    expectFrames(ME);
    arrives(ME, frameOf(GREENISH));
    EXPECT_FALSE(decodesWithin(100));
    // Nothing is decoded yet, so this draw fails, but it marks the preview as shown and thereby
    // starts the decoding that the next line waits for.
    EXPECT_FALSE(draw(ME));
    EXPECT_TRUE(decodesWithin(60000)) << "the frame that came while it was hidden";
    arrives(ME, frameOf(GREYISH));
    EXPECT_FALSE(decodesWithin(400));
    EXPECT_TRUE(shows(ME, GREYISH));
}
