// Attachments of messages: the kind of a file, its size on the screen, its tiny preview, what a click does, and saving.
#include "messages/view/attachments.h"

#include "base/text.h"
#include "messages/view/embeds.h"
#include "messages/view/previews.h"
#include "messages/view/richtext.h"
#include "modals/filedialog.h"
#include "packets/support.h"
#include "platform/fulldisk.h"
#include "platform/support.h"
#include "service/canvas.h"
#include "ui/canvas.h"
#include "ui/moving.h"
#include "ui/ui.h"

namespace {

// The id is "f1" for every attachment made here, and the tests use it as the key of g_dl and in
// the packets they receive. A width and height of 0 stand for a size that the sender didn't
// report.
Att attachment(const std::wstring& name, int w = 0, int h = 0, long long size = 1000) {
    Att att;
    att.fid = "f1";
    att.wname = name;
    att.size = size;
    att.preview = true;
    att.w = w;
    att.h = h;
    return att;
}

// Takes six bits at a time. For "Ma" the steps begin at bits 0, 6 and 12 and give the values 19,
// 22 and 4, so the result is "TWE".
std::string lettersOf(const std::string& bytes) { // base64, without padding
    const char* alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string out;
    for (size_t bit = 0; bit < bytes.size() * 8; bit += 6) {
        // Six bits can reach into the next byte, so two bytes are joined to 16 bits. After the
        // last byte, zeros fill the gap.
        unsigned pair = (unsigned char)bytes[bit / 8] << 8;
        if (bit / 8 + 1 < bytes.size()) pair |= (unsigned char)bytes[bit / 8 + 1];
        // The wanted bits begin at bit % 8 from the top of the 16, so 10 minus that moves them to
        // the bottom: by 10 at the start of a byte, by 4 at its bit 6.
        out += alphabet[pair >> (10 - bit % 8) & 63];
    }
    return out;
}

// Returns a reference, so the empty notice has to be static. A test that expects a text then fails
// with a readable difference instead of reading from an empty list.
const Toast& lastToast() {
    static const Toast none;
    return g_toasts.empty() ? none : g_toasts.back();
}

} // namespace

// A picture is scaled down into 440 x 320 and the width on offer, with no side under 40: 4000 x
// 3000 becomes 426 x 320, or 200 x 150 if only 200 are free. Without a usable size it gets 300 x
// 200. A film is 40 higher than its picture: 1920 x 1080 gives 520 x 292, so 332 in all. The
// extreme numbers would overflow if they were multiplied as int.
TEST(Attachments, HaveTheSizeOfTheirKind) {
    const struct {
        Att att;
        int maxWidth, w, h;
    } cases[] = {
        {attachment(L"a.jpg", 4000, 3000), 800, 426, 320},
        {attachment(L"a.jpg", 10, 10), 800, 40, 40},
        {attachment(L"a.jpg", 1, 200), 800, 40, 200},
        {attachment(L"a.jpg"), 800, 300, 200},
        {attachment(L"a.jpg", 4000, 3000), 200, 200, 150},
        {attachment(L"a.jpg", INT_MAX, 1), 800, 440, 40},
        {attachment(L"a.jpg", 1, INT_MAX), 800, 40, 320},
        {attachment(L"a.jpg", -5, INT_MIN), 800, 300, 200},
        {attachment(L"film.mp4"), 600, 480, 310},
        {attachment(L"film.MKV", 1920, 1080), 600, 520, 332},
        {attachment(L"film.mov", INT_MAX, INT_MAX), 600, 420, 460},
        {attachment(L"film.mov", 1, INT_MAX), 600, 300, 460},
        {attachment(L"notes.txt", 4000, 3000), 800, 420, 64},
        {attachment(L"Voice-Message-2.OGG"), 800, 470, 58},
        {attachment(L"voice-message.ogg", 0, 0, 0xA00001), 800, 420, 64}, // too large to be played
        {attachment(L"voice-message.ogg.txt"), 800, 420, 64},
    };
    for (const auto& c : cases) {
        int w = 0, h = 0;
        // w and h are results only; they start at 0 so that a call that leaves them alone is
        // noticed.
        attSize(c.att, c.maxWidth, w, h);
        EXPECT_EQ(std::pair(w, h), std::pair(c.w, c.h)) << U(c.att.wname) << " " << c.att.w << " x " << c.att.h;
    }
    // The last extension decides, in upper or lower case. A name without a dot has no extension,
    // even if it reads "exe".
    EXPECT_TRUE(isRiskyName(L"report.pdf.EXE"));
    EXPECT_FALSE(isRiskyName(L"exe"));
}

TEST(TinyPreview, IsDecodedOnceAndOnlyIfSmall) {
    Att att = attachment(L"a.jpg");
    Dl dl;
    att.th = lettersOf(standin::Canvas(20, 15).jpeg(60));
    // Puts line breaks into the letters, as some encoders do, and the decoder has to skip them.
    // The string grows with each one, so its size is read again in every round.
    for (size_t i = 40; i < att.th.size(); i += 41) att.th.insert(i, "\r\n");
    Gdiplus::Bitmap* tiny = tinyFor(att, dl);
    ASSERT_TRUE(tiny);
    // The picture is returned at three times its size: 20 x 15 becomes 60 x 45.
    EXPECT_EQ(std::pair(tiny->GetWidth(), tiny->GetHeight()), std::pair(60u, 45u));
    // The same pointer means that the result was kept in dl and not decoded again.
    EXPECT_EQ(tinyFor(att, dl), tiny);

    // True if there is no picture and the attempt was noted, so that a bad preview isn't decoded
    // anew in each frame. Each call has its own Dl, or the result of an earlier file would be
    // returned.
    auto refused = [](const std::string& file) {
        Att att = attachment(L"a.jpg");
        att.th = lettersOf(file);
        Dl dl;
        return !tinyFor(att, dl) && dl.tinyTried;
    };
    // 64 is the largest width and height. One pixel more on either side is refused, whatever the
    // format, and 64 x 64 is still accepted.
    EXPECT_TRUE(refused(standin::Canvas(65, 10).jpeg(60)));
    EXPECT_TRUE(refused(standin::Canvas(10, 65).png()));
    EXPECT_FALSE(refused(standin::Canvas(64, 64).png()));
    std::string whole = standin::Canvas(30, 30).jpeg(60);
    // A file that ends early must be refused as a whole, wherever it ends, although a decoder
    // could show its upper part.
    for (size_t cut = 7; cut < whole.size(); cut += 7) EXPECT_TRUE(refused(whole.substr(0, cut))) << cut;
    // A fixed start gives the same damage in every run, so a failure can be repeated.
    unsigned seed = 1;
    for (int i = 0; i < 300; i++) { // damaged at random: any result is right, but the sanitizers must find nothing
        std::string file = whole;
        for (int k = 0; k < 3; k++) {
            // The product may overflow, which is well defined for unsigned numbers. The lowest
            // bits of such a generator vary little, so the place comes from bit 8 upwards and the
            // new byte from the top eight.
            seed = seed * 1103515245 + 12345;
            file[(seed >> 8) % file.size()] = char(seed >> 24);
        }
        refused(file);
    }
}

// ---- in a frame ----

struct AttachmentFrame : Store {
    Canvas canvas{500, 400};
    // These are globals that survive a test, so each test begins without old hits, revealed
    // spoilers or downloads.
    AttachmentFrame() {
        g_mainCtx = {};
        g_revealed.clear();
        g_dl.clear();
    }
    ~AttachmentFrame() override { g_mainCtx = {}; }

    // Runs what the last drawing registered at that point. The hits are then dropped, so a test
    // has to draw again before it clicks again. ASSERT_GE leaves only this function, not the test.
    void click(int x, int y) {
        int i = hitIndexAt({x, y});
        ASSERT_GE(i, 0);
        // A copy, because the action may change the list of hits while it runs.
        auto action = g_mainCtx.hits[size_t(i)].click;
        if (action) action.run(g_mainCtx.hits[size_t(i)].rect);
        g_mainCtx.hits.clear();
    }
    // With the old hits gone, hits[0] is the first area of this attachment; some tests read its
    // rectangle.
    void draw(const Att& att) {
        g_mainCtx.hits.clear();
        drawAtt(att, 0, 0, 480, 77, 0);
    }
};

TEST_F(AttachmentFrame, AFailedPictureIsNotAnimated) {
    // Paints one frame between beginMotion() and endMotion() and tells whether it asked for more
    // frames. The flag is cleared first, so that only this paint can set it.
    auto moves = [](const std::function<void()>& paint) {
        g_animating = false;
        beginMotion();
        paint();
        endMotion();
        return g_animating;
    };
    const Att att = attachment(L"a.jpg", 400, 300);
    Msg gif;
    gif.content = std::string("https://") + GIF_MEDIA_B + "/cat.gif";
    // While a picture may still come, its placeholder moves. After a failure it must stand still,
    // or the window would be repainted for ever.
    for (bool comes : {true, false}) {
        g_dl[att.fid].state = comes ? DL_LOADING : DL_FAILED;
        g_gifs[gif.content] = {};
        g_gifs[gif.content].state = comes ? GIF_NONE : GIF_FAILED;
        EXPECT_EQ(moves([&] { draw(att); }), comes);
        EXPECT_EQ(moves([&] { drawEmbed(gif, 0, 0, 480); }), comes);
    }
    // The fixture doesn't clear the GIFs, so a failed one would stay for later tests.
    g_gifs.clear();
}

TEST_F(AttachmentFrame, TheFirstClickRevealsASpoilerAndTheSecondOpensIt) {
    Att att = attachment(L"a.jpg", 400, 300);
    att.spoiler = true;
    draw(att);
    // The file is requested although it is still covered, so that it can be there when the user
    // reveals it.
    std::vector<Pkt> asked = sent();
    ASSERT_EQ(asked.size(), 1u);
    EXPECT_EQ(asked[0].type, "file_get");

    // One plain colour, so a single pixel tells whether the picture can be seen.
    standin::Canvas picture(400, 300);
    picture.fill(0x00FF00);
    std::string file = picture.png();
    // Starts at 0 and holds as many bytes as the file has, so this one packet completes the
    // download.
    receive("file_data", {{{"fid", "f1"}, {"off", "0"}, {"size", std::to_string(file.size())}, {"d", file}}});
    draw(att);
    EXPECT_NE(canvas.at(100, 30), RGB(0, 255, 0));
    click(200, 100);
    // The first click only uncovers; nothing may open yet.
    EXPECT_EQ(g_mo.kind, Mo::None);
    draw(att);
    EXPECT_EQ(canvas.at(100, 30), RGB(0, 255, 0));
    click(200, 100);
    EXPECT_EQ(g_mo.kind, Mo::Image);
    EXPECT_EQ(g_mo.fid, "f1");
}

// The sender's client reported the size without the photo's rotation. Nothing below may move when the picture loads.
TEST_F(AttachmentFrame, ARotatedPhotoKeepsItsHeightAndProportions) {
    const Att att = attachment(L"a.jpg", 400, 300);
    // The loaded picture is upright although 400 x 300 was reported.
    g_dl[att.fid].image = std::make_shared<Gdiplus::Bitmap>(300, 400);
    g_dl[att.fid].state = DL_READY;
    draw(att);
    int w = 0, h = 0;
    attSize(att, 480, w, h);
    const RECT r = g_mainCtx.hits.at(0).rect;
    EXPECT_EQ(r.bottom - r.top, h);
    // The height stays 300 as reported, and the width follows the real proportions: 300 * 3 / 4 =
    // 225. One pixel is allowed for rounding.
    EXPECT_NEAR(r.right - r.left, h * 3 / 4, 1);
}

// A line of a terminal, or a strip of film: the frame is higher or wider than the picture.
TEST_F(AttachmentFrame, AVeryFlatOrNarrowPictureKeepsItsEnds) {
    // No side of a frame is under 40, so these get frames of 400 x 40 and 40 x 300.
    for (const auto& [w, h] : {std::pair(400, 10), std::pair(10, 300)}) {
        const auto picture = std::make_shared<Gdiplus::Bitmap>(w, h);
        const Gdiplus::SolidBrush ends(argb(255, RGB(0, 255, 0))), middle(argb(255, RGB(255, 0, 0)));
        Gdiplus::Graphics graphics(picture.get());
        graphics.FillRectangle(&ends, 0, 0, w, h);
        // Leaves 20 green pixels at both ends of the long side. If the picture were enlarged to
        // fill the frame, 400 x 10 would become 1600 x 40 and only its columns 150 to 250 would
        // show, which are red.
        graphics.FillRectangle(&middle, w > h ? 20 : 0, w > h ? 0 : 20, w > h ? w - 40 : w, w > h ? h : h - 40);
        const Att att = attachment(L"a.png", w, h);
        g_dl[att.fid].image = picture;
        g_dl[att.fid].state = DL_READY;
        draw(att);
        const RECT r = g_mainCtx.hits.at(0).rect;
        const POINT centre{(r.left + r.right) / 2, (r.top + r.bottom) / 2};
        // Six pixels inside each end, to stay clear of the frame's edge and its round corners.
        for (const POINT end : {w > h ? POINT{r.left + 6, centre.y} : POINT{centre.x, r.top + 6},
                                w > h ? POINT{r.right - 6, centre.y} : POINT{centre.x, r.bottom - 6}})
            EXPECT_EQ(canvas.at(end.x, end.y), RGB(0, 255, 0)) << w;
    }
}

TEST_F(AttachmentFrame, LargePicturesAreNotLoadedAutomatically) {
    // One byte more than 10 MiB.
    draw(attachment(L"a.jpg", 400, 300, 0xA00001));
    EXPECT_TRUE(sent().empty());
}

TEST_F(AttachmentFrame, AnInviteIsLookedUpOnceAndCanBeJoined) {
    Msg msg;
    msg.content = "come! https://" + std::string(SERVICE_WEB) + "/invite/abcd";
    // The height is known before the answer comes, so the messages don't jump when it does.
    EXPECT_EQ(embedHeight(msg, 480), 104);
    drawEmbed(msg, 0, 0, 480);
    // The second frame must not ask again while the first request is still open.
    drawEmbed(msg, 0, 0, 480);
    EXPECT_EQ(sent().size(), 1u);
    Rec info = {{"code", "abcd"}, {"gid", "9"},    {"name", "Harbour"},
                {"members", "1"}, {"online", "1"}, {"badge", "99"}};
    receive("invite_info", {info});
    g_mainCtx.hits.clear();
    drawEmbed(msg, 0, 0, 480);
    // The answer is kept, so drawing it asks for nothing.
    EXPECT_TRUE(sent().empty());
    // The button for joining. It is there only after the answer, so the hits of the earlier frames
    // were cleared before.
    click(380, 60);
    std::vector<Pkt> join = sent();
    ASSERT_EQ(join.size(), 1u);
    EXPECT_EQ(join[0].type + join[0].g("code"), "guild_joinabcd");
    // Kept invites are global; a later test with the same code would otherwise send no request.
    g_invites.clear();
}

TEST(Embeds, OnlyAMessageWithNothingButAGifLinkShowsTheGif) {
    // The same host with a digit before its first dot; numbered hosts count as well.
    const std::string media = GIF_MEDIA_B, numbered = std::string(media).insert(media.find('.'), "3");
    const std::pair<std::string, bool> cases[] = {
        {"https://" + media + "/x/cat.gif", true},
        {" https://" + numbered + "/cat.gif\n", true},
        {"https://" + std::string(GIF_MEDIA_A) + "/cat.gif", true},
        {"https://" + media + "/cat.gif nice", false},
        {"https://" + media + "/cat.png", false},
        {"https://" + media + ".evil.test/cat.gif", false},
        {"https://evil" + media + "/cat.gif", false},
        {"http://" + media + "/cat.gif", false},
        {"https://" + media + "/" + std::string(300, 'a') + ".gif", false},
        {"https://.gif", false},
        {"", false},
    };
    for (const auto& [content, is] : cases) {
        Msg msg;
        msg.content = content;
        EXPECT_EQ(gifOnly(msg), is) << content;
        // A message of another kind shows no embed at all, not even for a link that was accepted
        // above.
        msg.kind = 1;
        EXPECT_EQ(embedHeight(msg, 400), 0);
    }
}

// ---- saving; a small script replaces the desktop's file chooser ----

struct Saving : Store {
    Folder folder;
    // PATH is this folder alone, so the script is found and never a real chooser. It needs the
    // folder's path, so the folder has to be declared first.
    Variable path{"PATH", folder.path.c_str()};
    Att att = attachment(L"a.bin");
    // The notices are global. One that is left open would be counted, or prolonged, by the next
    // test.
    ~Saving() override { closeOverlays(OV_NOTICE); }

    // Makes the next dialog answer with this name. The script works with that short PATH because
    // its shell has an absolute path and printf is built into it.
    void choose(const std::string& name) {
        folder.write("zenity", "#!/bin/sh\nprintf '%s\\n' '" + folder / name + "'\n", 0755);
    }
    // Goes through all steps of saving in their order: ask, choose a name, wait for the disk, then
    // take the results back to this thread.
    void save() const {
        saveAttachment(att);
        openFileDialogs(); // called here, because no message loop runs
        finishDiskWork();
        deliverDiskWork();
    }
    // Puts the file into memory as if it had been downloaded, so saving needs no server.
    void loaded(const std::string& bytes) {
        Dl& dl = g_dl["f1"];
        dl.state = DL_READY;
        dl.bytes = bytes;
    }
    // size is that of the whole file and from is the place of this piece in it.
    void arrives(const std::string& bytes, size_t size, size_t from = 0) {
        receive("file_data",
                {{{"fid", "f1"}, {"off", std::to_string(from)}, {"size", std::to_string(size)}, {"d", bytes}}});
    }
};

TEST_F(Saving, WritesALoadedFile) {
    choose("kept.bin");
    loaded(std::string(100000, 'x'));
    save();
    EXPECT_EQ(folder.read("kept.bin"), std::string(100000, 'x'));
    EXPECT_EQ(lastToast().title, L"Saved");
    {
        // Room for half of the 100000 bytes. The write fails midway, and the file that was saved
        // before must survive it.
        FullDisk disk(50000);
        save();
    }
    EXPECT_EQ(lastToast().text, L"Couldn't write that file.");
    {
        FullDisk disk(0); // all bytes are still buffered, so the error comes only when the file is closed
        loaded("short");
        save();
    }
    EXPECT_EQ(g_toasts.size(), 2u) << "the same notice is only prolonged";
    EXPECT_EQ(folder.read("kept.bin"), std::string(100000, 'x'));
    // The bytes were in memory each time, so the server was never asked.
    EXPECT_TRUE(sent().empty());
}

TEST_F(Saving, DownloadsStraightIntoTheFile) {
    choose("one.bin");
    save();
    EXPECT_EQ(sent().size(), 1u);
    // 12 of 23 bytes. The next piece has 11 and begins at 12, which completes the file.
    arrives("first half, ", 23);
    arrives("second half", 23, 12);
    EXPECT_EQ(folder.read("one.bin"), "first half, second half");
    EXPECT_EQ(lastToast().title, L"Download complete");

    // The same name once more. This download fails, and the finished file of the first must stay
    // as it is.
    save();
    {
        FullDisk disk(1000);
        arrives(std::string(5000, 'x'), 5000);
    }
    EXPECT_EQ(lastToast().text, L"Couldn't write that file.");
    // The failed target is removed from the list, so that no later piece is written to it.
    EXPECT_TRUE(g_dl["f1"].saves.empty());
    EXPECT_EQ(folder.read("one.bin"), "first half, second half");

    choose("missing/three.bin");
    // Takes the earlier requests away, so that the check below sees only new ones.
    sent();
    save();
    EXPECT_EQ(lastToast().text, L"Couldn't create that file.");
    // The folder doesn't exist, so the file can't be created and there is no reason to download
    // anything.
    EXPECT_TRUE(sent().empty());
}

TEST_F(Saving, TwoDownloadsNeverShareAFile) {
    choose("same.bin");
    save();
    Att other = attachment(L"b.bin");
    other.fid = "f2";
    // The first download has not received a byte yet, but its name is already taken, so this one
    // goes to "same (2).bin".
    saveAttachment(other);
    openFileDialogs();
    arrives("whole", 5);
    receive("file_data", {{{"fid", "f2"}, {"off", "0"}, {"size", "5"}, {"d", "other"}}});
    EXPECT_EQ(folder.read("same.bin") + ", " + folder.read("same (2).bin"), "whole, other");
}
