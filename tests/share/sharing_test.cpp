// Sharing and watching with real clients and their real workers.
#include "platform/support.h"
#include "share/pair.h"
#include "share/slowline.h"
#include "voice/hearing.h"

namespace {

// The colours differ by far more than alike() tolerates. A new colour for each size proves that
// the measured picture is a fresh frame and not one left over from the size before.
const uint32_t ORANGE = 0xF08010, TEAL = 0x10A0A0, PINK = 0xE020C0;

struct Sharing : testing::Test, Pair {};

// A row of pixels that crosses the large stream as well as a small tile.
int rowOf(const Person& person) { return person.hand.height() / 2 - 90; }

// Returns the width of the display's coloured band in a window: the longest run of that colour, since the sharer's own
// preview contains a small band too.
int widthOf(uint32_t colour, const Person& person) {
    int longest = 0;
    // Every fourth pixel is sampled, so the result is a multiple of 4 and can miss the true width
    // by a few pixels. Comparisons of widths need a margin for that.
    for (int x = 0, run = 0, end = person.hand.width() * 2 / 3; x < end; x += 4) {
        run = alike(person.hand.pixel(x, rowOf(person)), colour) ? run + 4 : 0;
        longest = std::max(longest, run);
    }
    return longest;
}

// Returns the command line of a process, or "" if it has ended.
std::string commandOf(int pid) {
    // The file is also empty for a process that has ended but has not been waited for, so a zombie
    // counts as ended. The arguments are separated by zero bytes, which a std::string can hold and
    // search.
    std::stringstream text;
    text << std::ifstream("/proc/" + std::to_string(pid) + "/cmdline").rdbuf();
    return text.str();
}

// Finds the worker among all processes by its argument and its parent, since other clients may
// have workers too. Retries because the worker may still be starting, and returns 0 if none
// appears.
int workerOf(const Person& person) {
    int found = 0;
    eventually([&] {
        for (auto& entry : std::filesystem::directory_iterator("/proc")) {
            int pid = atoi(entry.path().filename().c_str()), parent = 0;
            // Entries that are no process, such as "self", become 0 here. A process that ends
            // during the search has an empty command line and is skipped as well.
            if (!pid || commandOf(pid).find("--share-worker") == std::string::npos) continue;
            std::string skipped;
            // The fields are pid, name, state and parent. Reading them word by word works only
            // while the name contains no space.
            std::ifstream(entry.path() / "stat") >> skipped >> skipped >> skipped >> parent;
            if (parent == person.client.pid) found = pid;
        }
        return found;
    });
    return found;
}

} // namespace

TEST_F(Sharing, AShareIsWatchedSmallLargeAndFullScreenAndStopped) {
    desk.paintBand(ORANGE);
    auto live = sharer(), viewer = joins(miraHome);
    EXPECT_TRUE(eventually([&] { return widthOf(ORANGE, *live) > 20; })) << "no preview of her own";

    int small = 0, large = 0;
    viewer->press("Watch stream");
    ASSERT_TRUE(eventually([&] { return (small = widthOf(ORANGE, *viewer)) > 60; }));
    viewer->hand.move(viewer->hand.width() / 2, rowOf(*viewer));
    viewer->press("Larger");
    ASSERT_TRUE(viewer->sees("Smaller"));
    desk.paintBand(TEAL);
    ASSERT_TRUE(eventually([&] { return (large = widthOf(TEAL, *viewer)) > small + 4; }));
    pressControl(*viewer, FULL_SCREEN);
    ASSERT_TRUE(viewer->seesNoMore("Open chat"));
    desk.paintBand(PINK);
    // In full screen the stream spans the whole window, so the band has the same share of the
    // window's width as of the sharer's display.
    int share = viewer->hand.width() * OtherDesk::BAND / OtherDesk::WIDTH;
    EXPECT_TRUE(eventually([&] { return std::abs(widthOf(PINK, *viewer) - share) < 8; }));
    EXPECT_GT(share, large);

    viewer->hand.press("F11");
    viewer->hand.move(viewer->hand.width() / 2, rowOf(*viewer));
    viewer->press("Stop watching");
    // Each waitFor() takes the next packet of its type, so these two lines also check that "1" was
    // sent before "0".
    EXPECT_EQ(service.waitFor("stream_watch").packet.g("on"), "1");
    EXPECT_EQ(service.waitFor("stream_watch").packet.g("on"), "0");
    viewer->press("Watch stream");
    ASSERT_TRUE(eventually([&] { return widthOf(PINK, *viewer) > 60; }));

    // The pid has to be found while the share runs. Afterwards the search would return 0, and the
    // check that the process has ended would pass without testing anything.
    int worker = workerOf(*live);
    pressControl(*live, SHARE);
    EXPECT_TRUE(viewer->seesNoMore("LIVE"));
    EXPECT_TRUE(eventually([&] { return widthOf(PINK, *viewer) == 0; }));
    EXPECT_EQ(commandOf(worker), "");
    EXPECT_FALSE(live->find("Screen share stopped")) << "she stopped it herself";
    viewer->client.stop();
    EXPECT_EQ(viewer->client.status(), 0) << "its decoder was running";
}

TEST_F(Sharing, AKilledWorkerIsReportedAndNoneOutlivesItsClient) {
    auto live = sharer();
    ASSERT_EQ(service.waitFor("sv").packet.g("h"), "480");
    int worker = workerOf(*live);
    // To kill(), a pid of 0 means the test's own process group, so the test must end here if no
    // worker was found.
    ASSERT_TRUE(worker);
    // SIGKILL leaves the worker no chance to say goodbye: the client has to notice the death by
    // itself, end the share and stay in the call.
    kill(worker, SIGKILL);
    EXPECT_TRUE(live->sees("Screen share stopped"));
    EXPECT_EQ(service.waitFor("stream_stop").packet.type, "stream_stop");
    EXPECT_TRUE(live->seesNoMore("LIVE"));
    EXPECT_TRUE(service.heard("voice_leave").empty());

    service.forget();
    goLive(*live); // the call has continued
    ASSERT_EQ(service.waitFor("sv").packet.type, "sv");
    worker = workerOf(*live);
    // The killed client cannot clean up, so the worker has to notice by itself that it is alone.
    live->client.stop(SIGKILL);
    EXPECT_TRUE(eventually([&] { return commandOf(worker).empty(); }));
}

TEST_F(Sharing, ChangedMonitorsEndAShareAndTheNextOneUsesThem) {
    desk.divide({{"left", 0, 0, 960, 1080}, {"right", 960, 0, 960, 1080}});
    auto live = sharer();
    // 960 * 480 / 1080 = 426.7, rounded to 427.
    ASSERT_EQ(service.waitFor("sv").packet.g("w"), "427");                                       // 480 high
    desk.atOnce([&] { desk.divide({{"left", 0, 0, 640, 480}, {"right", 960, 0, 960, 1080}}); }); // by a game
    // Frames of the old size may still be queued, so packets are taken until one has the new
    // width.
    EXPECT_TRUE(eventually([&] { return service.waitFor("sv").packet.g("w") == "640"; }));
    // The remaining monitor now has exactly the place and size that the shared one had. Geometry
    // alone would not reveal the change, and the share would silently go on with another screen.
    desk.divide({{"right", 0, 0, 640, 480}});
    EXPECT_TRUE(live->sees("Your monitors have changed. Share again to choose a screen."));
    EXPECT_EQ(service.waitFor("stream_stop").packet.type, "stream_stop");
    ASSERT_TRUE(live->seesNoMore("LIVE"));

    service.forget();
    pressControl(*live, SHARE);
    ASSERT_TRUE(live->sees("Go live"));
    EXPECT_FALSE(live->find("Screen 2"));
    live->press("Go live");
    EXPECT_EQ(service.waitFor("sv").packet.g("w"), "640");
}

TEST_F(Sharing, QuittingIsQuickEvenWhenWorkerAndServiceAreStuck) {
    std::string options = getenv("LSAN_OPTIONS") ? getenv("LSAN_OPTIONS") : "";
    setenv("LSAN_OPTIONS", "leak_check_at_exit=0", 1); // the leak check takes longer than the client's whole exit
    auto live = sharer();
    // The client has inherited the setting at its start, so the test's own environment can be
    // restored already.
    setenv("LSAN_OPTIONS", options.c_str(), 1);
    ASSERT_EQ(service.waitFor("sv").packet.type, "sv");
    int worker = workerOf(*live);
    ASSERT_TRUE(worker);
    service.deafness(true);
    // A stopped process reacts neither to a closed pipe nor to SIGTERM, but SIGKILL ends it even
    // so. The client must not wait for it to finish in an orderly way.
    kill(worker, SIGSTOP);
    auto asked = std::chrono::steady_clock::now();
    live->client.stop();
    EXPECT_TRUE(eventually([&] { return commandOf(worker).empty(); }));
    EXPECT_EQ(live->client.status(), 0);
    EXPECT_LT(std::chrono::steady_clock::now() - asked, std::chrono::seconds(2));
}

TEST_F(Sharing, FramesAreSentOnlyWhenNeededAndWhenTheConnectionHasRoom) {
    auto live = sharer();
    desk.showPage(0); // over the client's window, whose clock changes each second
    ASSERT_EQ(service.waitFor("sv").packet.type, "sv");
    // At 10 frames a second, 400 ms without a frame are four missed turns. A waitFor() that runs
    // out of time returns a packet with an empty type.
    auto rests = [&] { return service.waitFor("sv", 400).packet.type.empty(); };
    for (const Pkt& reason : {Pkt("stream_viewers").s("n", 1), Pkt("stream_key")}) {
        ASSERT_TRUE(eventually(rests));
        service.send(reason);
        EXPECT_EQ(service.waitFor("sv").packet.type, "sv") << reason.type;
    }

    int scrolled = 0;
    auto restsThoughItMoves = [&] {
        desk.showPage(scrolled += 7);
        return rests();
    };
    // At 1 kbps even a frame of 5 KB takes 40 seconds, so the sharer has to pause although the
    // page moves.
    service.send(Pkt("stream_rate").s("kbps", 1));
    EXPECT_TRUE(eventually(restsThoughItMoves));
    service.ignore("sv"); // no acknowledgements from here on
    service.send(Pkt("stream_rate").s("kbps", 50000));
    // This frame proves that the low rate no longer holds the sharer back. The rest that follows
    // can then only come from the missing acknowledgements.
    EXPECT_EQ(service.waitFor("sv").packet.type, "sv");
    EXPECT_TRUE(eventually(restsThoughItMoves));
}

TEST_F(Sharing, ANewConnectionGetsNoFrameBeforeTheSessionIsResumed) {
    auto live = sharer();
    ASSERT_EQ(service.waitFor("sv").packet.type, "sv");
    // Without an answer to "resume" the new connection stays open but the session is not resumed,
    // which is the state to be tested.
    service.ignore("resume");
    service.drop();
    service.forget();
    ASSERT_EQ(service.waitFor("resume").packet.type, "resume");
    EXPECT_TRUE(live->sees("Screen share stopped")); // first, because the notice disappears again
    // 75 waits of 40 ms are three seconds, longer than that hold.
    for (int page = 0; page < 75; page++) {          // a lost frame holds up the next one for two seconds
        desk.showPage(7 * page);
        ASSERT_EQ(service.waitFor("sv", 40).packet.type, "");
    }
}

TEST_F(Sharing, TheShareDialogClosesWithTheCall) {
    auto person = joins(inesHome);
    pressControl(*person, SHARE);
    ASSERT_TRUE(person->sees("Go live"));
    service.send(Pkt("voice_kicked").s("cid", service.channel("Lounge")));
    EXPECT_TRUE(person->seesNoMore("Go live"));
}

TEST(SharingWithoutUdp, FramesShrinkWhileVoiceUsesTheSameConnection) {
    Pair pair("res=720\nfps=10\nsounds=0\n", {.udp = false});
    SlowLine line(pair.service, 2000);
    line.isKnownAt(pair.inesHome);
    pair.inesHome.write("microphone", hum(400, 180));
    // SDL's disk driver reads the microphone from a file. The variables must be set before the
    // client starts, since it inherits them.
    Variable driver("SDL_AUDIODRIVER", "disk"), in("SDL_DISKAUDIOFILEIN", pair.inesHome.file("microphone").c_str());
    Variable out("SDL_DISKAUDIOFILE", "/dev/null");
    auto live = pair.sharer(line.address());
    int scrolled = 0;
    auto frameOfAMovingPage = [&] {
        pair.desk.showPage(scrolled += 7);
        return pair.service.waitFor("sv").packet;
    };
    const size_t LARGE = 40000; // takes 160 ms on this connection
    int large = 0;
    // Adds 1 for each large frame, so fewer than half of the twelve may be large.
    for (int i = 0; i < 12; i++) large += frameOfAMovingPage().g("d").size() > LARGE;
    EXPECT_LT(large, 6); // a busy machine causes pauses, and spoils a measurement now and then

    live->hand.press("ctrl+alt+m");
    EXPECT_TRUE(eventually([&] { return pair.service.waitFor("sv", 100).packet.g("h") == "720"; }))
        << "without voice, a resting page is sent sharp";

    live->hand.press("ctrl+alt+m");
    // The connection stays the same and only its speed changes, so the client has to find out by
    // its own measurements.
    line.kbps = 1000000;
    pair.service.waitFor("voice_state");
    pair.service.waitFor("voice_state");
    // Frames recorded up to here may include large sharp ones from the time without voice, which
    // would satisfy the next check at once.
    pair.service.forget();
    EXPECT_TRUE(eventually([&] { return frameOfAMovingPage().g("d").size() > LARGE; })) << "the connection is fast now";
}

TEST(SharingWithoutUdp, NoVoiceIsSentAfterTheWindowClosesAlsoIfTheWorkerHangs) {
    Pair pair("res=480\nfps=10\nsounds=0\n", {.udp = false});
    pair.inesHome.write("microphone", hum(400, 180));
    Variable driver("SDL_AUDIODRIVER", "disk"), in("SDL_DISKAUDIOFILEIN", pair.inesHome.file("microphone").c_str());
    Variable out("SDL_DISKAUDIOFILE", "/dev/null");
    auto live = pair.sharer();
    ASSERT_EQ(pair.service.waitFor("sv").packet.type, "sv");
    ASSERT_EQ(pair.service.waitFor("va").packet.type, "va");
    kill(workerOf(*live), SIGSTOP);
    live->client.stop();
    EXPECT_TRUE(eventually([&] { return !live->hand.open(); }));
    // Counted once the window is gone but while the client may still be waiting for its stopped
    // worker. Voice that went on during that wait would raise the second count by more than the
    // margin.
    const size_t heard = pair.service.heard("va").size();
    EXPECT_EQ(live->client.status(), 0);
    EXPECT_LT(pair.service.heard("va").size(), heard + 5); // pending ones; status() waits for the exit
}
