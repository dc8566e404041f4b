/*
 * Takes pictures and a packet out and back again, the packet through a real pipe, and compares an
 * Ogg page with its expected bytes. The tests share no state, so each can run alone.
 */
#include <gtest/gtest.h>

#include <thread>

#include "platform/pictures.h"
#include "ui/draw.h"
#include "voice/media.h"
#include "voice/worker.h"

TEST(Pictures, KeepTheirSizeAndColoursWhenEncoded) {
    Gdiplus::Bitmap picture(20, 10);
    Gdiplus::Graphics(&picture).Clear(Gdiplus::Color(200, 40, 90));
    const struct {
        std::string file;
        // PNG is lossless, so its colours must match exactly; JPEG at quality 90 may shift a
        // channel by up to 6.
        int tolerance;
    } cases[] = {{qv::encodePng(picture), 0}, {qv::encodeJpeg(picture, 90), 6}};
    for (auto& c : cases) {
        std::unique_ptr<Gdiplus::Bitmap> back(bitmapFromBytes(c.file));
        ASSERT_TRUE(back);
        EXPECT_EQ(back->GetWidth(), 20u);
        Gdiplus::Color colour;
        back->GetPixel(10, 5, &colour);
        EXPECT_NEAR(colour.GetR(), 200, c.tolerance);
        EXPECT_NEAR(colour.GetB(), 90, c.tolerance);
    }
}

TEST(Ogg, PagesCarryTheirChecksumAndLacing) {
    std::string out = "before";
    // The text already in `out` shows that a page is appended. A packet of 255 bytes needs a
    // closing 0, so the lacing is 255, 0, 2, 0: four values for three packets.
    oggPage(out, {std::string(255, 'a'), "bc", ""}, 4, -1, 0x01020304, 7);
    std::string page = out.substr(6);
    EXPECT_EQ(page.substr(0, 6), std::string("OggS\0\4", 6));
    EXPECT_EQ(page.substr(6, 16), std::string("\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\4\3\2\1\7\0\0\0", 16));
    EXPECT_EQ(page.substr(22, 4), "\x59\x61\x14\x9E"); // computed by long division, bit by bit
    EXPECT_EQ(page.substr(26, 5), std::string("\4\xFF\0\2\0", 5));
    EXPECT_EQ(page.size(), 27u + 4 + 257);
}

TEST(Pipe, PacketsArriveWholeAndAnInvalidLengthEndsReading) {
    HANDLE readEnd, writeEnd;
    ASSERT_TRUE(CreatePipe(&readEnd, &writeEnd, nullptr, 0));
    Pkt sent;
    sent.type = "sv";
    sent.s("d", std::string(300000, 'x')); // more than a pipe holds
    // The write blocks until someone reads, so on one thread it would never return.
    std::thread writer([&] {
        EXPECT_TRUE(pipeWrite(writeEnd, sent));
        DWORD n;
        WriteFile(writeEnd, "\xFF\xFF\xFF\xFFrest", 8, &n, nullptr);
        CloseHandle(writeEnd);
    });
    std::string body;
    Pkt got;
    ASSERT_TRUE(pipeRead(readEnd, body));
    ASSERT_TRUE(decode(body, got));
    EXPECT_EQ(got.type, "sv");
    EXPECT_EQ(got.g("d").size(), 300000u);
    EXPECT_FALSE(pipeRead(readEnd, body)); // a length that no frame has
    writer.join();
    CloseHandle(readEnd);
}
