/*
 * Decodes and encodes BMP, PNG, JPEG and GIF files and checks their pixels, as well as the limits
 * on memory and time. The local decode calls decodeInto directly, while qv::decodeWithinBudget
 * also reduces pictures and can stop early. Input comes from helpers that build small files, from
 * files with forged sizes and from random damage. Memory is measured in two ways: the largest
 * single allocation through a hook of AddressSanitizer, and the peak of the whole process through
 * /proc.
 */
#include "support.h"

#include <fstream>
#include <random>

#include "drawing.h"
#include "platform/decoding.h"
#include "picturefiles.h"

using namespace Gdiplus;
using std::string;
using namespace std::string_literals;

namespace {

// Only the hook below raises it, and that exists only in builds with AddressSanitizer; elsewhere
// it stays 0. It is atomic because any thread may allocate.
std::atomic<size_t> g_largest{0}; // largest allocation since it was last set to 0

// Writes the highest byte first, as PNG stores its numbers: 60000 becomes 00 00 EA 60.
void putBig(string& s, size_t at, uint32_t v) {
    for (int i = 0; i < 4; i++) s[at + size_t(i)] = char(v >> (24 - 8 * i));
}

// Returns by how many MB the memory of the process rises at most during the work.
template <class Work>
long peakOf(Work work) {
    // Skips word by word to the peak of resident memory, which Linux gives in kB, and returns
    // whole MB.
    auto highest = [] {
        std::ifstream status("/proc/self/status");
        long kb = 0;
        for (string word; status >> word && word != "VmHWM:";) {}
        status >> kb;
        return kb >> 10;
    };
    // The temporary stream closes at the end of this statement, so the reset has happened before
    // the next line reads the peak.
    std::ofstream("/proc/self/clear_refs") << "5"; // resets the peak
    long before = highest();
    work();
    return highest() - before;
}

std::unique_ptr<Bitmap> decode(const string& bytes) { // null if it is unreadable
    auto b = std::make_unique<Bitmap>(1, 1);
    // Starts without any surface, so that a failed decode can be checked for leaving none behind.
    cairo_surface_destroy(std::exchange(b->surface, nullptr));
    if (decodeInto(b.get(), bytes)) return b;
    EXPECT_FALSE(b->surface);
    EXPECT_EQ(b->GetFrameCount(), 1u);
    return nullptr;
}
uint32_t pixel(const Bitmap& b, int x, int y) {
    Color c(0);
    b.GetPixel(x, y, &c);
    return c.GetValue();
}

// Alpha and red change with x and green with y, so swapped channels, rows or columns would show.
// Up to a side of 64 the products fit into a byte.
std::unique_ptr<Bitmap> gradient(int w, int h) {
    auto b = std::make_unique<Bitmap>(w, h);
    for (int y = 0; y < h; y++)
        for (int x = 0; x < w; x++) b->SetPixel(x, y, Color(BYTE(255 - x), BYTE(x * 4), BYTE(y * 4), 90));
    return b;
}

} // namespace

#ifdef __SANITIZE_ADDRESS__
// AddressSanitizer's runtime finds this function by its name and calls it for allocations.
extern "C" void __sanitizer_malloc_hook(const volatile void*, size_t size) {
    if (size > g_largest) g_largest = size;
}
#endif

TEST(Codecs, BmpIsDecodedOrRefused) {
    for (int h : {2, -2})
        for (int bits : {24, 32}) {
            string s = bmp(2, h, bits);
            // The pixels start after 14 + 40 bytes of headers, in the order blue, green, red. A
            // positive height stores the bottom row first, so this pixel is at y = 1 for height 2
            // and at y = 0 for height -2.
            s[54 + 2] = char(200); // red of the first stored pixel
            auto b = decode(s);
            EXPECT_EQ(pixel(*b, 0, h > 0 ? 1 : 0), 0xFFC80000u);
            EXPECT_EQ(pixel(*b, 0, h > 0 ? 0 : 1), 0xFF000000u); // opaque although its fourth byte is 0
            EXPECT_TRUE(b->opaque);
        }
    // The last one lacks a single byte: two rows of 8 bytes after 54 bytes of headers make 70.
    for (const string& bad :
         {bmp(0, 2), bmp(2, 0), bmp(-2, 2), bmp(2, 2, 16), bmp(2, 2, 24, 1), bmp(40000, 1), bmp(2, 2).substr(0, 69)})
        EXPECT_FALSE(decode(bad));
}

TEST(Codecs, PngIsPreserved) {
    auto b = gradient(60, 30);
    auto back = decode(qv::encodePng(*b));
    for (int x = 0; x < 60; x++) ASSERT_EQ(pixel(*back, x, 7), pixel(*b, x, 7));
    // This format has no alpha, so its black must come back opaque rather than transparent.
    Bitmap solid(3, 3, PixelFormat24bppRGB);
    EXPECT_EQ(pixel(*decode(qv::encodePng(solid)), 1, 1), 0xFF000000u);
}

TEST(Codecs, PngWithAPaletteIsDecoded) {
    for (bool interlaced : {false, true}) {
        auto b = decode(stripedPng(11, interlaced));
        // Rows 0 to 4 are red; from row 5 on, odd columns are half transparent blue, for example i
        // = 56, which is column 1 of row 5. A side of 11 leaves incomplete 8 x 8 blocks when the
        // file is interlaced.
        for (int i = 0; i < 11 * 11; i++)
            ASSERT_EQ(pixel(*b, i % 11, i / 11), i / 11 >= 5 && i % 11 % 2 ? 0x800000FFu : 0xFFFF0000u) << i;
    }
}

TEST(Codecs, TransparentPixelsBecomeWhiteInJpeg) {
    Bitmap b(16, 16);
    EXPECT_EQ(pixel(*decode(qv::encodeJpeg(b, 85)), 8, 8), 0xFFFFFFFFu);
    // JPEG has no alpha, so the colour is blended with white: red at alpha 128 leaves 255 - 128 =
    // 127 of green.
    for (int i = 0; i < 256; i++) b.SetPixel(i % 16, i / 16, Color(128, 255, 0, 0));
    Color c(pixel(*decode(qv::encodeJpeg(b, 100)), 8, 8));
    EXPECT_NEAR(c.GetR(), 255, 2);
    EXPECT_NEAR(c.GetG(), 127, 2);
    auto detailed = gradient(60, 60);
    // A quality of 0 gives the same file as 1, and one above 100 is accepted too.
    EXPECT_EQ(qv::encodeJpeg(*detailed, 0), qv::encodeJpeg(*detailed, 1));
    EXPECT_LT(qv::encodeJpeg(*detailed, 1).size(), qv::encodeJpeg(*detailed, 250).size());
}

TEST(Codecs, GifFramesBuildOnEachOther) {
    // A frame is given as x, y, width, height, colour, delay and the way it is disposed of.
    auto still = decode(gif(4, 4, {{0, 0, 4, 4, 0, 5, 0}}));
    EXPECT_TRUE(still->delays.empty());
    EXPECT_EQ(still->SelectActiveFrame(0), Ok);
    EXPECT_EQ(still->SelectActiveFrame(1), InvalidParameter);

    // Red everywhere; a green corner that is reverted; a blue one that is cleared; then nothing new.
    auto b = decode(
        gif(4, 4, {{0, 0, 4, 4, 0, 0, 1}, {0, 0, 2, 2, 1, 5, 3}, {2, 2, 2, 2, 2, 20, 2}, {0, 0, 1, 1, CLEAR, 7, 0}}));
    ASSERT_EQ(b->GetFrameCount(), 4u);
    // The third frame shows red again at the top left because the green corner was reverted. In
    // the fourth, the bottom right is transparent, since the blue corner was cleared and nothing
    // was drawn there.
    struct {
        uint32_t topLeft, bottomRight;
    } frames[] = {{0xFFFF0000, 0xFFFF0000}, {0xFF00FF00, 0xFFFF0000}, {0xFFFF0000, 0xFF0000FF}, {0xFFFF0000, 0}};
    for (UINT i = 0; i < 4; i++) {
        b->SelectActiveFrame(i);
        EXPECT_EQ(pixel(*b, 0, 0), frames[i].topLeft) << i;
        EXPECT_EQ(pixel(*b, 3, 3), frames[i].bottomRight) << i;
    }
    // A delay of 0 becomes 10; the others stay as they are in the file.
    EXPECT_EQ(b->delays, (std::vector<int>{10, 5, 20, 7}));

    auto rows = decode(gif(4, 16, {{0, 0, 4, 16, 0, 0, 0}}, true));
    // The first pass of an interlaced GIF holds every eighth row, here 0 and 8. Rows left in the
    // order of the file would put the colours elsewhere.
    for (int y = 0; y < 16; y++) EXPECT_EQ(pixel(*rows, 0, y), y % 8 ? 0xFF00FF00u : 0xFFFF0000u) << y;
    // Frames beyond the 600th are dropped, and the animation still decodes.
    EXPECT_EQ(decode(gif(2, 2, std::vector<GifFrame>(700, {0, 0, 2, 2, 0, 1, 0})))->GetFrameCount(), 600u);
    // Frames of 36 megapixels from a few bytes: the limit is reached after the third.
    EXPECT_EQ(decode(gifOfMany(5, 2, 2, {0, 0, 6000, 6000, 0, 1, 0}))->GetFrameCount(), 3u);
}

TEST(Codecs, PhotosAreRotatedUpright) {
    constexpr int W = 32, H = 16;
    Bitmap stored(W, H);
    for (int i = 0; i < 64; i++) stored.SetPixel(i % 8, i / 8, Color(255, 255, 255, 255)); // marks the first corner
    const string plain = qv::encodeJpeg(stored, 100);
    const struct {
        int held;
        bool sideways, right, bottom; // where that corner belongs
    } cases[] = {{1, false, false, false}, {2, false, true, false}, {3, false, true, true}, {4, false, false, true},
                 {5, true, false, false},  {6, true, true, false},  {7, true, true, true},  {8, true, false, true}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.held);
        string photo = plain;
        // Goes right after the two bytes that start a JPEG. The literal is split before "Exif"
        // because the hex escape would otherwise swallow the E, and the suffix s keeps the zero
        // bytes inside it.
        photo.insert(2, "\xFF\xE1\0\x22"
                        "Exif\0\0II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0"s +
                            char(c.held) + string(7, '\0'));
        // The reported size stays 32 x 16 as stored, while the bitmap of a sideways photo is 16 x
        // 32. It returns a clone because the picture owns its bitmap and ends with this call.
        const auto upright = [&](const string& file) {
            const qv::Picture p = qv::decodeWithinBudget(file, {});
            EXPECT_EQ(std::pair(p.size.cx, p.size.cy), std::pair(W, H)); // as in the file
            const int w = int(p.bitmap->GetWidth()), h = int(p.bitmap->GetHeight());
            EXPECT_EQ(std::pair(w, h), c.sideways ? std::pair(H, W) : std::pair(W, H));
            EXPECT_GT(pixel(*p.bitmap, c.right ? w - 2 : 1, c.bottom ? h - 2 : 1) & 255, 200u);
            return std::unique_ptr<Bitmap>(p.bitmap->Clone());
        };
        // Encoding must turn the upright picture back and note the same orientation, so that
        // decoding the result passes the same checks again.
        const string again = qv::encodeLikeCamera(*upright(photo), c.held, 100);
        EXPECT_EQ(qv::cameraOrientation(again), c.held);
        upright(again);
        // The inserted segment ends at byte 38, so these cuts fall at every place within it. The
        // result must stay in the range of orientations.
        for (size_t cut = 0; cut < 50; cut++) EXPECT_LE(qv::cameraOrientation(photo.substr(0, cut)), 8);
    }
}

// A few bytes can claim any size. They must fail before memory is allocated for it.
TEST(Codecs, ClaimedSizesAllocateNothing) {
    string png = qv::encodePng(*gradient(8, 8)), jpeg = qv::encodeJpeg(*gradient(8, 8), 85);
    size_t sof = jpeg.find("\xFF\xC0");
    ASSERT_NE(sof, string::npos);
    std::vector<string> claims = {gif(65535, 65535, {{0, 0, 1, 1, 0, 0, 0}}), gif(30000, 3000, {{0, 0, 1, 1, 0, 0, 0}}),
                                  bmp(1, 1)};
    // A BMP header holds the width at byte 18 and the height at 22.
    put(claims[2], 18, 30000);
    put(claims[2], 22, 30000);
    // Not only the area counts: 40000 x 10 is just 400,000 pixels and must still be refused. The
    // pair of -1 sets every bit of both fields.
    for (auto [w, h] : {std::pair{60000, 60000}, {40000, 10}, {10, 40000}, {30000, 3000}, {8000, 8000}, {-1, -1}}) {
        claims.push_back(png);
        putBig(claims.back(), 16, uint32_t(w));
        putBig(claims.back(), 20, uint32_t(h));
        claims.push_back(jpeg);
        // After the marker come two bytes of length and one of precision, then the height at 5 and
        // the width at 7, each with its high byte first.
        for (auto [at, v] : {std::pair{5, h}, {7, w}}) {
            claims.back()[sof + size_t(at)] = char(v >> 8);
            claims.back()[sof + size_t(at) + 1] = char(v);
        }
    }
    // An ordinary picture first: with the hook present it must register an allocation, or the
    // limit below would pass without measuring anything.
    decode(png);
#ifdef __SANITIZE_ADDRESS__
    EXPECT_GT(g_largest, 0u);
#endif
    for (size_t i = 0; i < claims.size(); i++) {
        g_largest = 0;
        EXPECT_FALSE(decode(claims[i])) << i;
        EXPECT_LT(g_largest, 4u << 20) << i;
    }
}

TEST(Codecs, AHugePictureIsNeverFullyInMemory) {
    constexpr int SIDE = 4000; // 61 MB
    for (const PictureFile& kind : PICTURE_FILES) {
        if (!kind.top) continue;
        SCOPED_TRACE(kind.name);
        const string file = kind.make(SIDE);
        qv::Picture p;
        const bool collects = kind.name == std::string_view("progressive JPEG"); // keeps its parts until the last one
        // The whole picture would take 4000 x 4000 x 4 bytes, so staying below 20 MB means that it
        // is reduced while it is being decoded.
        EXPECT_LT(peakOf([&] { p = qv::decodeWithinBudget(file, {.still = 500}); }), collects ? 60 : 20);
        ASSERT_TRUE(p.bitmap);
        EXPECT_EQ(p.size.cx, SIDE);
        EXPECT_EQ(p.bitmap->GetWidth(), 500u);
        // Compares one pixel near each end of the diagonal, channel by channel. The tolerance of 2
        // allows for lossy formats and for scaling.
        for (auto [at, wanted] : {std::pair{0, kind.top}, {490, kind.bottom}})
            for (int shift : {0, 8, 16, 24})
                EXPECT_NEAR(pixel(*p.bitmap, at, at) >> shift & 255, wanted >> shift & 255, 2) << at;
        // With seven eighths of the file missing, no partial picture may be returned.
        EXPECT_FALSE(qv::decodeWithinBudget(file.substr(0, file.size() / 8), {.still = 500}).bitmap);
    }
    EXPECT_EQ(qv::decodeWithinBudget(stripedPng(4200, false), {}).bitmap->GetWidth(), 2100u); // as large as allowed
}

TEST(Codecs, DecodingStopsAtItsTimeLimit) {
    // Counts the processor time of this process, so that other programs keeping the machine busy
    // don't fail the test.
    const auto worked = [] { return double(clock()) / CLOCKS_PER_SEC; };
    std::stop_source ended;
    ended.request_stop();
    for (const PictureFile& kind : PICTURE_FILES) {
        const string file = kind.make(3000);
        // The work can end in two ways, and both must give no picture: its time runs out, or a
        // stop was requested before it began.
        for (const qv::Effort& effort : {qv::Effort({}, 0.001), qv::Effort(ended.get_token())}) {
            const double before = worked();
            EXPECT_FALSE(qv::decodeWithinBudget(file, {.still = 500}, effort).bitmap) << kind.name;
            EXPECT_LT(worked() - before, 0.5) << kind.name;
        }
    }
    // An animation plays with the frames that were decoded by then.
    const string file = gifOfMany(100, 800, 800, {0, 0, 800, 800, 0, 1, 0});
    const double before = worked();
    EXPECT_EQ(qv::decodeWithinBudget(file, {.moving = 100}).bitmap->GetFrameCount(), 100u);
    // Half the time that the whole animation just took, so the limit suits machines of any speed.
    // Some frames must be ready by then, but not all.
    const UINT frames =
        qv::decodeWithinBudget(file, {.moving = 100}, qv::Effort({}, (worked() - before) / 2)).bitmap->GetFrameCount();
    EXPECT_GT(frames, 1u);
    EXPECT_LT(frames, 100u);
}

namespace {

// Returns a damaged copy. Cases 0 and 1 are complete in themselves; the others go on to the loop,
// which overwrites up to eight bytes. The file must be longer than 4 bytes, because `at` takes a
// remainder by what follows the signature.
string damaged(string file, std::mt19937& random) {
    const auto at = [&] { return 4 + random() % (file.size() - 4); };
    switch (random() % 8) {
    case 0: return file.substr(0, random() % file.size());
    case 1: // only the signature is right
        for (size_t i = 4; i < file.size(); i++) file[i] = char(random());
        return file;
    case 2: file.erase(at(), random() % 64); break;
    case 3: file.insert(at(), file.substr(at(), random() % 256)); break;
    }
    // Erasing can leave just the 4 bytes of the signature, hence the check of the size. A quarter
    // of the new bytes are 0xFF or 0, the extremes for lengths and markers.
    for (unsigned n = 1 + random() % 8; n && file.size() > 4; n--)
        file[at()] = random() % 4 ? char(random()) : random() % 2 ? '\xFF' : '\0';
    return file;
}

} // namespace

// QV_DAMAGE=600 runs it for ten minutes with random damage. If it crashes, the file that caused it is ./damaged.
TEST(Codecs, DamagedFilesCauseNoCrash) {
    const char* seconds = getenv("QV_DAMAGE");
    // Without the variable the seed is fixed, so each ordinary run tries the same damage.
    std::mt19937 random(seconds ? std::random_device()() : 7);
    for (const PictureFile& kind : PICTURE_FILES) {
        if (!kind.top) continue;
        const string file = kind.make(40);
        ASSERT_TRUE(decode(file)) << kind.name;
        for (size_t n : {size_t(0), size_t(2), size_t(7), file.size() * 2 / 3})
            EXPECT_FALSE(decode(file.substr(0, n))) << kind.name << " " << n;
        // A damaged file may still be readable, so the result is ignored; what counts is that
        // decode returns.
        for (int i = 0; i < 1000; i++) decode(damaged(file, random));
    }
    // Without the variable the end is now, so the loop below doesn't run.
    const time_t end = time(nullptr) + (seconds ? atoi(seconds) : 0);
    while (time(nullptr) < end) {
        const PictureFile& kind = PICTURE_FILES[random() % std::size(PICTURE_FILES)];
        // Sides are mostly 2 to 101 pixels, which allows many rounds; about one in a hundred picks
        // from a range up to 4001.
        const string file = kind.make(2 + int(random() % (random() % 100 ? 100 : 4000)));
        for (int i = 0; i < 50 && time(nullptr) < end; i++) {
            const string bad = damaged(file, random);
            // The stream is closed before decoding starts, so the file is complete on disk if the
            // process dies. A failed ASSERT also leaves it there, because it returns before the
            // removal.
            std::ofstream("damaged", std::ios::binary) << bad;
            const clock_t before = clock();
            if (random() % 2) decode(bad);
            else qv::decodeWithinBudget(bad, {.still = int(random() % 600), .moving = int(random() % 300)});
            ASSERT_LT(clock() - before, 1.5 * qv::PICTURE_SECONDS * CLOCKS_PER_SEC) << kind.name;
        }
    }
    remove("damaged");
}

TEST(Codecs, AFileIsReadInPieces) {
    const string file = "12345";
    QvDecoding work{nullptr, file};
    char text[9] = {};
    // From position 3 only two of the 8 requested bytes are left. The next read returns 0 for the
    // end.
    work.pos = 3;
    EXPECT_EQ(work.read(text, 8), 2u);
    EXPECT_STREQ(text, "45");
    EXPECT_EQ(work.read(text, 8), 0u);
}

TEST(Gif, AllAnimationsShareOneBudget) {
    // Each frame changes one pixel but is kept whole: 25 x 1000 x 1000 x 4 bytes are 100 MB.
    // Reduced to a width of 100, the animation needs 1 MB.
    const string file = gif(1000, 1000, std::vector<GifFrame>(25, GifFrame{0, 0, 1, 1}));
    std::unique_ptr<Bitmap> reduced = qv::decodeWithinBudget(file, {.moving = 100}).bitmap;
    EXPECT_EQ(reduced->GetWidth(), 100u);
    EXPECT_EQ(reduced->GetFrameCount(), 25u);
    // Measured while the reduced animation is alive, so its bytes are part of both values
    // compared.
    const size_t before = qv::pictureBytes();
    {
        std::vector<std::unique_ptr<Bitmap>> all;
        for (int i = 0; i < 3; i++) all.push_back(qv::decodeWithinBudget(file, {}).bitmap); // 100 MB each
        EXPECT_EQ(all[1]->GetFrameCount(), 25u);
        // The third no longer fits beside the first two, so it becomes a still picture instead of
        // failing.
        EXPECT_EQ(all[2]->GetFrameCount(), 1u);
        EXPECT_LT(qv::pictureBytes(), qv::PICTURE_BUDGET);
    }
    // Destroying the bitmaps must give their bytes back, or later animations would lose their
    // frames too.
    EXPECT_EQ(qv::pictureBytes(), before);
}
