/*
 * Tests the client's cache of downloaded files, its small uploads and the freeing of memory. A
 * download requests one chunk, waits for file_data and then requests the next; here chunk() plays
 * the service and asked() reads the next request from the outgoing packets. Downloads live in
 * g_dl, uploads in g_small and messages in g_chan, all of them global, so some tests clear g_dl
 * between steps. The housekeeping tests set times such as lastUse and seenTick back from now
 * instead of waiting that long, and then check what the cleanup leaves.
 */
#include "packets/support.h"

#include "app/dialogs/dialogs.h"
#include "app/packets/dispatcher.h"
#include "app/roof.h"
#include "app/shell.h"
#include "base/text.h"
#include "messages/view/voiceplayer.h"
#include "platform/fulldisk.h"
#include "platform/pictures.h"
#include "platform/support.h"
#include "store/caches.h"
#include "store/pace.h"
#include "ui/draw.h"
#include "ui/frame.h"
#include "ui/scroll.h"

static std::string picture(int w, int h) {
    Gdiplus::Bitmap bitmap(w, h);
    for (int x = 0; x < std::min(w, h); x++) bitmap.SetPixel(x, x, Gdiplus::Color(255, 200, 10, 10));
    return qv::encodePng(bitmap);
}

struct Downloads : Store {
    // Plays the service's answer for the file "f". The offset says where the data begins in the
    // file, and size is the length of the whole file, not of this chunk.
    static void chunk(const char* off, const std::string& data, const std::string& size) {
        receive("file_data", {{{"fid", "f"}, {"off", off}, {"size", size}, {"d", data}}});
    }
    // Returns the offset that the client requests next, or "-" if it requests nothing.
    static std::string asked() {
        // sent() also empties the list, so each call covers only the time since the previous one.
        // "?" stands for several packets or another type and matches no expected offset.
        auto packets = sent();
        return packets.size() == 1 && packets[0].type == "file_get" ? packets[0].g("off") : packets.empty() ? "-" : "?";
    }
    // A fatal assertion needs a function that returns void, and it leaves only this function, not
    // the test.
    static void saveTo(const std::string& path) { ASSERT_TRUE(startSave("f", W(path))); }
    Folder folder;
};

TEST_F(Downloads, RequestOneChunkAtATime) {
    std::string png = picture(40, 30), size = std::to_string(png.size());
    startDownload("f");
    EXPECT_EQ(asked(), "0");
    chunk("0", png.substr(0, 10), size);
    EXPECT_EQ(asked(), "10");
    chunk("0", png.substr(0, 10), size); // requested twice, because the connection was lost
    EXPECT_EQ(asked(), "-");
    chunk("10", png.substr(10), size);
    EXPECT_EQ(asked(), "-");
    EXPECT_EQ(dlOf("f").state, DL_READY);
    EXPECT_EQ(dlOf("f").image->GetWidth(), 40u);
    EXPECT_EQ(dlOf("f").bytes, png);

    chunk("0", "x", "1"); // not requested
    receive("file_data", {{{"fid", "g"}, {"size", "1"}, {"d", "x"}}});
    EXPECT_EQ(g_dl.size(), 1u);
    EXPECT_EQ(dlOf("f").state, DL_READY);
}

// The picture that is decoded too late is dropped.
TEST_F(Downloads, SaveCanStartWhileThePictureIsDecoded) {
    std::string png = picture(400, 300), size = std::to_string(png.size());
    startDownload("f");
    Pkt last{"file_data", {{{"fid", "f"}, {"off", "0"}, {"size", size}, {"d", png}}}};
    // onPacket() doesn't wait for the decoder, so the download is still loading although all its
    // bytes are here.
    onPacket(last);
    EXPECT_EQ(dlOf("f").state, DL_LOADING);
    sent();
    resumeRequests();
    EXPECT_TRUE(sent().empty()); // all of it has arrived
    saveTo(folder / "f.png");
    // Gives the decoder about 100 ms to finish. Its picture belongs to the download before the
    // save began again at 0, so it must not appear.
    for (int i = 0; i < 100; i++, Sleep(1)) deliverPictures();
    EXPECT_FALSE(dlOf("f").image);
    chunk("0", png, size);
    EXPECT_EQ(folder.read("f.png"), png);
}

static std::string animation(int frames) {
    using namespace std::string_literals;
    std::string gif = "GIF89a\xE8\x03\xE8\x03\x80\0\0\xFF\0\0\0\0\xFF"s; // 1000 by 1000 pixels
    // The s suffix keeps the zero bytes, at the first of which a plain C string would end.
    for (int i = 0; i < frames; i++) gif += "\x2C\0\0\0\0\x01\0\x01\0\0\x02\x02\x44\x01\0"s;
    return gif + ';';
}

TEST_F(Downloads, AnimatedAvatarsAreKeptSmallerThanBanners) {
    const std::string gif = animation(2);
    for (bool large : {false, true}) {
        g_dl.clear();
        imageFor("f", large);
        chunk("0", gif, std::to_string(gif.size()));
        EXPECT_EQ(imageFor("f", large)->GetFrameCount(), 2u);
        EXPECT_EQ(int(imageFor("f", large)->GetWidth()), large ? MOVING_SIDE : ICON_SIDE);
    }
}

TEST_F(Downloads, LargeAnimationKeepsAllFramesInTheViewer) {
    // At four bytes per pixel, 70 full frames of 1000 by 1000 pixels take 280 MB. The viewer must
    // keep them all nevertheless.
    const std::string gif = animation(70);
    const int width = std::exchange(g_W, 1200);
    for (const char* refetch : {"", "f"}) {
        g_lightboxRefetch = refetch;
        startDownload("f");
        chunk("0", gif, std::to_string(gif.size()));
    }
    g_W = width;
    ASSERT_TRUE(dlOf("f").full);
    EXPECT_EQ(dlOf("f").full->GetFrameCount(), 70u);
}

TEST_F(Downloads, InvalidPictureFails) {
    startDownload("f");
    // The four bytes match the announced size, so the transfer succeeds and only the decoding can
    // fail.
    chunk("0", "text", "4");
    EXPECT_EQ(dlOf("f").state, DL_FAILED);
    g_rawWanted.insert("f"); // as for a voice message
    startDownload("f");
    chunk("0", "text", "4");
    EXPECT_EQ(dlOf("f").state, DL_READY);
    g_rawWanted.clear();
}

// A second save starts at 0 again, and a picture that is shown meanwhile stays.
TEST_F(Downloads, SameFileCanBeSavedTwice) {
    g_dl["f"].image = std::make_shared<Gdiplus::Bitmap>(1, 1);
    folder.write("mine", "my own");
    // If the save wrote its data through this link, the file "mine" would be overwritten, which
    // the last check would show.
    std::filesystem::create_symlink("mine", folder / "one.unfinished"); // made by another user of the folder
    // 255 is the longest name that common Unix file systems allow, so no suffix fits behind it for
    // the unfinished file.
    for (const std::string& name : {std::string("one"), std::string(255, 'n')}) {
        saveTo(folder / name);
        chunk("0", "abc", "6");
        chunk("3", "def", "6");
        EXPECT_EQ(folder.read(name), "abcdef");
        EXPECT_EQ(g_toasts.back().title, L"Download complete");
        EXPECT_EQ(dlOf("f").state, DL_READY);
    }
    EXPECT_EQ(folder.read("mine"), "my own");
}

TEST_F(Downloads, EverySaveIsFinishedAndReplacesNothingNewer) {
    saveTo(folder / "one.txt");
    chunk("0", "abc", "6");
    saveTo(folder / "two.txt");
    saveTo(folder / "three.txt");
    // The name was free when the save began. As it is taken now, the save must switch to "one
    // (2).txt".
    folder.write("one.txt", "newer");
    const wchar_t* told[] = {L"Saved under another name", L"Download complete", L"Download complete"};
    chunk("3", "def", "6");
    for (const wchar_t* title : told) {
        ASSERT_FALSE(g_toasts.empty());
        EXPECT_EQ(g_toasts.back().title, title);
        // This is the whole file for the next waiting save, which starts again at 0. After the
        // last title no save is left to take it.
        chunk("0", "abcdef", "6");
    }
    EXPECT_EQ(folder.read("one.txt"), "newer");
    for (const char* name : {"one (2).txt", "two.txt", "three.txt"}) EXPECT_EQ(folder.read(name), "abcdef") << name;
}

// The service answers in order, so a message waits for all pictures that were requested before it.
TEST_F(Downloads, FewPicturesAreRequestedOnASlowConnection) {
    auto askedAtOnce = [] {
        g_dl.clear();
        for (const char* fid : {"a", "b", "c", "d", "e"}) requestPreview(fid);
        return sent().size();
    };
    auto come = [](size_t bytes) { // after 100 ms, or more on a busy computer
        Dl dl;
        dl.askedAt = GetTickCount();
        Sleep(100);
        measureSpeed(dl, bytes);
    };
    // 64 MiB in 100 ms are 640 MiB per second, which allows four requests at once; 33 KiB are 330
    // KiB per second and allow one. A busy computer only lengthens the pause and lowers the speed.
    come(64 << 20);
    EXPECT_EQ(askedAtOnce(), 4u);
    come(33 << 10);
    EXPECT_EQ(askedAtOnce(), 1u);
    come(100); // too small to measure
    EXPECT_EQ(askedAtOnce(), 1u);
}

TEST_F(Downloads, AvatarsDontWaitForPhotosAndHiddenPhotosPause) {
    requestPreview("f");
    EXPECT_EQ(asked(), "0");
    requestPreview("face", true);
    EXPECT_EQ(asked(), "0");
    chunk("0", "abc", "9");
    EXPECT_EQ(asked(), "3");
    g_paintAt = GetTickCount() + 1; // a frame that doesn't show it
    // The chunk that was already requested is still kept, but no other one is asked for until the
    // photo is shown again. It then continues at 6 rather than at 0.
    chunk("3", "def", "9");
    EXPECT_EQ(asked(), "-");
    requestPreview("f");
    EXPECT_EQ(asked(), "6");
    EXPECT_EQ(dlOf("f").bytes, "abcdef");
    g_paintAt = 0;
}

TEST_F(Downloads, EndWithTheSession) {
    // A home of its own keeps what signing out writes away from the other folder, which must be
    // empty in the end.
    Folder homes;
    Variable home{"HOME", homes.path.c_str()};
    saveTo(folder / "mine.txt");
    requestPreview("picture");
    signedOut(L"");
    sent();
    resumeRequests();
    EXPECT_EQ(asked(), "-");
    EXPECT_TRUE(std::filesystem::is_empty(folder.path));
    deliverDiskWork(); // it writes into `homes`
}

TEST_F(Downloads, FailedSaveIsReportedAndKeepsTheOldFile) {
    const std::string big(100000, 'x');
    struct Case {
        const char* what;
        rlim_t disk;
        std::string first, second;
        const wchar_t* told;
    };
    const Case cases[] = {{"full", 10, big, "", L"Couldn't write that file."},
                          {"full at the end", 4, "abc", "def", L"Couldn't write that file."},
                          {"ends early", RLIM_INFINITY, "abc", "", L"That file isn't available any more."}};
    for (const Case& c : cases) {
        g_toasts.clear();
        folder.write("old.txt", "what was there");
        saveTo(folder / "old.txt");
        // Announces three bytes more than the first chunk has, so the file needs the second one:
        // "def" fills it exactly, and an empty chunk leaves it short.
        std::string size = std::to_string(c.first.size() + 3);
        {
            FullDisk disk(c.disk);
            chunk("0", c.first, size);
            chunk(std::to_string(c.first.size()).c_str(), c.second, size);
        }
        std::string left;
        EXPECT_TRUE(readFile(W(folder / "old.txt"), left) && left == "what was there") << c.what;
        // Only old.txt may remain, no partly written file.
        EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1) << c.what;
        ASSERT_EQ(g_toasts.size(), 1u) << c.what;
        EXPECT_EQ(g_toasts[0].text, c.told) << c.what;
        EXPECT_TRUE(dlOf("f").saves.empty());
        EXPECT_EQ(dlOf("f").state, DL_NONE);
    }
    g_toasts.clear();
    saveTo(folder / "gone");
    receive("file_err", {{{"fid", "f"}}});
    EXPECT_EQ(g_toasts.size(), 1u);
}

// ---- small uploads ----

struct Uploads : Store {};

TEST_F(Uploads, SendOneChunkAtATime) {
    std::string data(600000, 'a'), stored;
    // This is the first byte of the second chunk if chunks have their largest size. It makes the
    // data uneven, so a chunk that is repeated or sent in the wrong order changes the result.
    data[262144] = 'b';
    int calls = 0;
    smallUpload(data, "a.png", UP_AVATAR, [&](const std::string& fid) {
        stored = fid;
        calls++;
    });
    smallUpload("x", "b.png", UP_BANNER, {}); // begins in the same millisecond
    auto begun = sent();
    ASSERT_EQ(begun.size(), 2u);
    EXPECT_NE(begun[0].g("key"), begun[1].g("key"));

    std::string arrived;
    // Neither upload has received a fid yet, so this empty one must not match them.
    receive("upload_done", {{{"fid", ""}}}); // belongs to no upload
    receive("upload_ready", {{{"key", begun[0].g("key")}, {"fid", "f1"}}});
    while (arrived.size() < data.size()) {
        auto packets = sent();
        ASSERT_EQ(packets.size(), 1u);
        EXPECT_LE(packets[0].g("d").size(), 262144u);
        arrived += packets[0].g("d");
        receive("upload_ack", {{{"fid", "f1"}}});
    }
    EXPECT_TRUE(sent().empty());
    EXPECT_TRUE(arrived == data);
    receive("upload_done", {{{"fid", "f1"}}});
    receive("upload_done", {{{"fid", "f1"}}});
    EXPECT_EQ(stored, "f1");
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(g_small.size(), 1u);
}

TEST_F(Uploads, StartAgainAfterALostConnection) {
    smallUpload("abc", "a.png", UP_AVATAR, {});
    std::string key = sent()[0].g("key");
    receive("upload_ready", {{{"key", key}, {"fid", "f1"}}});
    sent();
    // The upload starts over with a new key, so that a late answer to the old key can be told from
    // the answer to the new one.
    resumeSmallUploads();
    auto again = sent();
    ASSERT_EQ(again.size(), 1u);
    EXPECT_EQ(again[0].g("size"), "3");
    receive("upload_ready", {{{"key", key}, {"fid", "f1"}}}); // answers the first attempt; its file is no longer needed
    EXPECT_EQ(sent()[0].type, "upload_abort");
    receive("upload_ready", {{{"key", again[0].g("key")}, {"fid", "f2"}}});
    EXPECT_EQ(sent()[0].g("d"), "abc");
    resumeSmallUploads(); // the upload may be the reason why connections are lost, so it isn't tried a third time
    EXPECT_TRUE(g_small.empty() && sent().empty());
}

TEST_F(Uploads, WaitForReady) {
    g_recordsOutdated = true;
    smallUpload("abc", "a.png", UP_AVATAR, {});
    EXPECT_TRUE(sent().empty());
    resumeSmallUploads();
    EXPECT_EQ(sent().size(), 1u);
}

TEST_F(Uploads, PaceStartsAgainWithEachConnection) {
    const size_t first = UploadPace().window();
    // Ten fast answers teach the pace a short round trip. If resumeRequests() kept it, the slow
    // answers below would look like a queue and hold the window down.
    for (int i = 0; i < 10; i++) g_uploadPace.answered(first, 5);
    resumeRequests();
    for (int i = 0; i < 10; i++) g_uploadPace.answered(g_uploadPace.piece(), 900); // a long round trip, but no queue
    EXPECT_GT(g_uploadPace.window(), first);
}

TEST_F(Uploads, PaceAdaptsToALongerRoundTrip) {
    UploadPace pace;
    const size_t first = pace.window();
    for (int i = 0; i < 10; i++) pace.answered(first, 5);
    // The connection is the same here, so the short round trip measured first must be outgrown.
    // The pace gets 100 answers for that instead of ten.
    for (int i = 0; i < 100; i++) pace.answered(pace.piece(), 900);
    EXPECT_GT(pace.window(), first);
}

// ---- housekeeping ----

struct Housekeeping : Downloads {
    void SetUp() override {
        Downloads::SetUp();
        now = GetTickCount();
        g_paintAt = now;
        memoryCleanup(false); // the user is there, also if an earlier test has ended without the user
    }
    Dl& shown(const char* fid, uint32_t ago) { // adds a picture of 2 MB
        Dl& dl = g_dl[fid];
        dl.state = DL_READY;
        dl.image = std::make_shared<Gdiplus::Bitmap>(1024, 512);
        dl.lastUse = now - ago;
        return dl;
    }
    uint32_t now = 0;
};

TEST_F(Housekeeping, OldPicturesShrinkToPlaceholders) {
    // Its lastUse equals g_paintAt, which marks it as part of the newest frame. The others lie 20
    // and 40 seconds back, on either side of the age at which pictures are freed while the user is
    // there.
    shown("on screen", 0);
    shown("of late", 20000);
    shown("old", 40000);
    shown("being saved", 40000).state = DL_LOADING;
    memoryCleanup(false);
    EXPECT_FALSE(dlOf("old").image);
    EXPECT_TRUE(dlOf("old").tiny);
    EXPECT_EQ(dlOf("old").state, DL_NONE); // requested again by the next frame that shows it
    for (const char* kept : {"on screen", "of late", "being saved"}) EXPECT_TRUE(dlOf(kept).image) << kept;
    memoryCleanup(true); // the first call frees nothing: what is visible must be painted first
    EXPECT_TRUE(dlOf("of late").image);
    memoryCleanup(true);
    EXPECT_FALSE(dlOf("of late").image);
    for (const char* kept : {"on screen", "being saved"}) EXPECT_TRUE(dlOf(kept).image) << kept;
}

TEST_F(Housekeeping, AvatarsStayHoweverManyPhotosWereShown) {
    const std::string png = picture(256, 256); // the size to which the client cuts avatars
    imageFor("f");
    chunk("0", png, std::to_string(png.size()));
    // The copies share one bitmap through its shared pointer, so 450 avatars take little memory.
    Dl face = dlOf("f");
    face.lastUse = now - 40000;
    g_dl.clear();
    const auto facesAfterAPause = [] {
        memoryCleanup(true);
        return std::ranges::count_if(g_dl, [](const auto& entry) { return entry.second.image != nullptr; });
    };
    for (int i = 0; i < 450; i++) {
        g_dl["photo" + std::to_string(i)].tiny = face.image;
        g_dl["face" + std::to_string(i)] = face;
        if (i < 300) continue;
        // The first round has 301 avatars and keeps them all. From the 401st on, each round frees
        // one and 400 remain.
        EXPECT_EQ(facesAfterAPause(), std::min(i + 1, 400));
    }
}

TEST_F(Housekeeping, PicturesPaintedSinceTheLastCleanupStay) { // in a popup or under a dialog, missing in newer frames
    memoryCleanup(true);
    Sleep(2);
    shown("photo", 0).lastUse = GetTickCount();
    g_paintAt = GetTickCount() + 1;
    Sleep(2);
    // The newest frame lacks the photo, but it was painted after the last cleanup, so this one
    // spares it. The next cleanup finds no newer painting and frees it.
    memoryCleanup(true);
    EXPECT_TRUE(dlOf("photo").image);
    Sleep(2);
    memoryCleanup(true);
    EXPECT_FALSE(dlOf("photo").image);
}

TEST_F(Housekeeping, OldPicturesKeepOnlyPlaceholdersForSomeTime) {
    shown("photo", 40000).bytes.assign(200000, 'p');
    shown("face", 40000).icon = true;
    memoryCleanup(false);
    // The capacity shows that the memory was given back; clear() alone would empty the bytes and
    // keep it.
    EXPECT_LT(dlOf("photo").bytes.capacity(), 100u);
    EXPECT_TRUE(dlOf("photo").tiny);
    EXPECT_FALSE(dlOf("face").tiny); // the user's initials replace it
    g_dl["photo"].lastUse = now - 600000;
    g_dl["on screen"].lastUse = now;
    memoryCleanup(false);
    EXPECT_FALSE(g_dl.count("photo"));
    EXPECT_TRUE(g_dl.count("on screen"));
}

// On a slow connection a photo continues where it paused. A fast one leaves many of them, but reloads them soon.
TEST_F(Housekeeping, OnlySomeUnfinishedPhotosStay) {
    const size_t MB = 1 << 20;
    for (int i = 0; i < 50; i++) {
        Dl& dl = g_dl["part" + std::to_string(i)];
        dl.bytes.assign(MB, 'p');
        dl.lastUse = now - 40000;
        memoryCleanup(false);
        // From the ninth part on, each cleanup drops one, so 8 MB remain.
        EXPECT_EQ(g_dl.size(), std::min<size_t>(size_t(i) + 1, 8));
    }
    for (auto& [fid, dl] : g_dl) dl.lastUse = now - 300000;
    memoryCleanup(false);
    EXPECT_TRUE(g_dl.empty());
}

TEST_F(Housekeeping, OldMessagesOfTheOpenChannelAreFreed) {
    struct Case {
        int stale, others;
        bool loading;
        size_t left;
    };
    // The first messages, as many as stale says, keep their initial seenTick, and the others were
    // seen just now. Of 59 and 40 the stale ones go. 19 stale ones of 109 and 30 of 60 are left
    // alone, and nothing goes while loading is set.
    for (Case c :
         {Case{59, 40, false, 40}, Case{19, 90, false, 109}, Case{30, 30, false, 60}, Case{59, 40, true, 99}}) {
        ChanState& chan = g_chan[7] = {};
        g_selChan = 7;
        chan.msgs.resize(size_t(c.stale + c.others));
        for (size_t i = size_t(c.stale); i < chan.msgs.size(); i++) chan.msgs[i].seenTick = now;
        chan.loading = c.loading;
        chan.askedAt = now;
        memoryCleanup(false);
        EXPECT_EQ(chan.msgs.size(), c.left);
        EXPECT_EQ(chan.more, c.left < size_t(c.stale + c.others)); // the others can be loaded again
    }
}

TEST_F(Housekeeping, OpenChannelIsShortenedWhileItShowsTheNewestMessages) {
    struct Case {
        int arrived, replyTo;
        size_t left;
    };
    // 79 messages stay, but one more cuts the list to the newest 40. With a reply to message 1000,
    // that message and everything after it must stay, which is 1000 to 2000 and thus 1001.
    for (Case c : {Case{79, 0, 79}, Case{80, 0, 40}, Case{2000, 0, 40}, Case{2000, 1000, 1001}}) {
        ChanState& chan = g_chan[7] = {};
        g_selChan = 7;
        g_replyTo = c.replyTo;
        chan.shownAt = now - 50000; // the window was minimised then, so no frame has shown newer messages
        for (int mid = 1; mid <= c.arrived; mid++) {
            Msg& m = chan.msgs.emplace_back();
            m.mid = mid;
            m.seenTick = mid > 30 && mid <= 50 ? chan.shownAt : now - 40000;
        }
        memoryCleanup(false);
        EXPECT_EQ(chan.msgs.size(), c.left);
        EXPECT_EQ(chan.msgs.back().mid, c.arrived);
    }
}

TEST_F(Housekeeping, RunsAgainWhileTheUserIsAway) {
    // The time is passed in, so no waiting is needed. The first call frees nothing; each later
    // one, 30 seconds apart, cuts the refilled list of 70 to 40.
    for (unsigned at : {now, now + 30000, now + 60000}) {
        g_chan[7].msgs.resize(70);
        memoryHousekeeping(at);
        EXPECT_EQ(g_chan[7].msgs.size(), at == now ? 70u : 40u) << at - now;
    }
}

// Runs in ordinary use, too: the message list of a watched or hidden channel must not grow forever.
TEST_F(Housekeeping, LongListsAreShortenedUnlessTheUserScrolledUp) {
    struct Case {
        bool open;
        float up;
        int loaded;
        size_t left;
    };
    // A hidden list of 81 is cut to 40, while the open one may hold 300 and is cut at 301.
    // Scrolled up by 500, it stays whole, as cutting could take away what is being read.
    for (Case c :
         {Case{false, 0, 81, 40}, Case{true, 0, 300, 300}, Case{true, 0, 301, 40}, Case{true, 500, 301, 301}}) {
        ChanState& chan = g_chan[7] = {};
        g_selChan = c.open ? 7 : 0;
        g_scrollTo[SCROLL_MESSAGES] = c.up;
        for (int mid = 1; mid <= c.loaded; mid++) chan.msgs.emplace_back().mid = mid;
        trimLongLists();
        EXPECT_EQ(chan.msgs.size(), c.left);
        EXPECT_EQ(chan.msgs.back().mid, c.loaded);
    }
    g_scrollTo[SCROLL_MESSAGES] = 0;
}

TEST_F(Housekeeping, HiddenChannelsKeepTheirNewestMessages) {
    ChanState& chan = g_chan[7];
    for (int mid = 1; mid <= 100; mid++) chan.msgs.emplace_back().mid = mid;
    chan.shownAt = now - 29000;
    memoryCleanup(false);
    EXPECT_EQ(chan.msgs.size(), 100u);
    // 30 seconds after the channel was last shown, the oldest 60 go, so the list then begins with
    // message 61. The flag more notes that they can be loaded again.
    chan.shownAt = now - 30000;
    memoryCleanup(false);
    ASSERT_EQ(chan.msgs.size(), 40u);
    EXPECT_EQ(chan.msgs.front().mid, 61);
    EXPECT_TRUE(chan.more);
}
