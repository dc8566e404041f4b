// Two real clients in a call. Each hums a note into its microphone, and the test listens to the other's loudspeakers.
#include <random>

#include "driver/person.h"
#include "messages/navigation.h"
#include "platform/audio.h"
#include "platform/support.h"
#include "share/pair.h"
#include "voice/hearing.h"

namespace {

class Caller {
public:
    Caller(Standin& service, Standin::Id uid, int note, const std::string& settings = "",
           const char* speakers = nullptr)
        : note(note) {
        home.knows(service);
        home.signIn(service, uid);
        home.write("settings.ini", "notify=0\nsounds=0\n" + settings);
        home.write("microphone", hum(note, 180));
        // A child process inherits the environment as it is when it starts, so these are set just
        // before the client is launched. Each caller thus gets files of its own.
        Variable driver("SDL_AUDIODRIVER", "disk"), in("SDL_DISKAUDIOFILEIN", home.file("microphone").c_str());
        Variable out("SDL_DISKAUDIOFILE", speakers ? speakers : home.file("speakers").c_str());
        person.emplace(home, std::vector<std::string>{"--server", service.address()});
    }
    Person* operator->() { return &*person; }

    // Only the last 300 ms count, so a note from earlier in the call cannot satisfy this. A hum
    // has a strength of about 8000; half of that is enough.
    bool hears(const Caller& other) const {
        return eventually([&] { return noteIn(played(), other.note) > 4000; });
    }
    // The samples must equal 300 ms of zeros exactly. A file that is still empty or shorter than
    // that does not count as silence.
    bool hearsNothing() const {
        return eventually([&] { return played() == sound::Samples(300 * sound::MS); });
    }
    // Looks for the device file among the process's open descriptors. One may be closed between
    // listing and reading it; the error code then yields an empty name instead of an exception.
    bool hasOpen(const char* device) const {
        std::error_code gone;
        for (auto& file : std::filesystem::directory_iterator("/proc/" + std::to_string(person->client.pid) + "/fd"))
            if (std::filesystem::read_symlink(file, gone).filename() == device) return true;
        return false;
    }

    // Needs a conversation whose last message is "Got a minute?". The click lands 25 pixels below
    // the heading and is repeated until that message shows, since the list may not have arrived
    // yet.
    void opensFirstConversation() {
        ASSERT_TRUE(eventually([&] {
            if (Seen heading = person->find("Direct messages")) person->clickAt(heading.x(), heading.bottom + 25);
            return person->sees("Got a minute?", 3000);
        })) << person->allTexts();
    }

    // These buttons have no text.
    void goesLive() {
        ASSERT_TRUE(person->sees(" ms"));
        Pair::goLive(*person);
    }
    void answers() { pressBeside("Incoming call", 50, 45); }
    void hangsUp() { pressBeside("Voice connected", 130, 9); }

private:
    sound::Samples played() const { return lastPlayed(home.file("speakers"), 300); }
    // Clicks at an offset from the text until the text is gone, so it suits only buttons that make
    // their own label disappear. If the text is not there at all, nothing is clicked and this
    // still succeeds: wait for the text first.
    void pressBeside(const std::string& text, int right, int down) {
        ASSERT_TRUE(eventually([&] {
            if (Seen seen = person->find(text)) person->clickAt(seen.x() + right, seen.y() + down);
            return person->seesNoMore(text, 3000);
        })) << person->allTexts();
    }

    const int note;
    // Declared before the person, so that the client is destroyed while its home still exists.
    PersonsHome home;
    std::optional<Person> person;
};

struct Calls : testing::Test {
    Standin service;
    // These initializers use the service, which must therefore stay declared above them.
    Standin::Id mira = service.addUser("mira"), jonas = service.addUser("jonas");

    void meetInARoom() {
        const Standin::Id harbour = service.addServer("Harbour", mira);
        service.addChannel(harbour, "Jetty", "voice");
        service.join(harbour, jonas);
    }
    size_t inSession() const { return service.heard("va").size(); }
    // Any voice packet in the session restarts the count. If one arrives after 30 UDP packets,
    // `from` becomes 30 and the total must exceed 80. At one frame per 20 ms, 51 packets from one
    // speaker take about a second.
    bool talkByUdp() const { // for about a second, with no voice sent through the session
        size_t session = inSession();
        long from = service.udpVoices();
        return eventually([&] {
            if (std::exchange(session, inSession()) != session) from = service.udpVoices();
            return service.udpVoices() > from + 50;
        });
    }
};

} // namespace

TEST_F(Calls, TwoUsersRingAnswerTalkMuteAndHangUp) {
    service.befriend(mira, jonas);
    service.say(service.openDm(mira, jonas), mira, "Got a minute?");
    service.spoilUdp(100);
    Caller caller(service, mira, 400), called(service, jonas, 700);
    ASSERT_TRUE(called->sees("mira"));
    caller.opensFirstConversation();
    caller->press("Call");
    ASSERT_TRUE(called->sees("Incoming call"));
    // Ringing alone must not open the microphone; only answering may.
    EXPECT_FALSE(called.hasOpen("microphone"));
    called.answers();

    // UDP is blocked without any error.
    ASSERT_TRUE(called.hears(caller));
    ASSERT_TRUE(caller.hears(called));
    // So the voices heard above must have come through the session.
    EXPECT_EQ(service.udpVoices(), 0);

    // The call is still running: the clients have to find out by themselves that UDP works now and
    // stop sending voice through the session.
    service.spoilUdp(0);
    ASSERT_TRUE(talkByUdp());
    for (auto [speaker, listener] : {std::pair{&caller, &called}, {&called, &caller}}) {
        (*speaker)->hand.press("ctrl+alt+m");
        ASSERT_TRUE(listener->hearsNothing());
        (*speaker)->hand.press("ctrl+alt+m");
        ASSERT_TRUE(listener->hears(*speaker));
    }

    caller.hangsUp();
    EXPECT_TRUE(called.hearsNothing());
    EXPECT_TRUE(eventually([&] { return !caller.hasOpen("microphone") && !caller.hasOpen("speakers"); }));
    // The other user stays in the call after the caller has left, so only the caller's devices are
    // closed.
    EXPECT_TRUE(called.hasOpen("microphone"));
    for (Caller* each : {&caller, &called}) {
        (*each)->client.stop();
        EXPECT_EQ((*each)->client.status(), 0);
    }
}

TEST_F(Calls, TheCallSurvivesASecondConnectionLossWhileRejoining) {
    meetInARoom();
    Caller alone(service, mira, 400);
    alone->press("Jetty");
    ASSERT_TRUE(talkByUdp());

    // Forgetting comes first, or waitFor could return the join from the start of the test. The new
    // join stays unanswered, so the second loss hits the client in the middle of rejoining.
    service.forget();
    service.ignore("voice_join");
    service.drop();
    ASSERT_EQ(service.waitFor("voice_join").packet.type, "voice_join");
    EXPECT_FALSE(alone.hasOpen("microphone"));
    service.behave();
    service.drop();
    ASSERT_TRUE(talkByUdp());
    EXPECT_EQ(service.udpRepeats(), 0) << "the key is the same, so no counter may repeat";
}

// All threads work at the same time: run this test under the thread sanitizer, whose findings become the exit status.
TEST_F(Calls, ACallWithAShareSurvivesBrokenPacketsAndALostConnection) {
    meetInARoom();
    Caller sharer(service, mira, 400, "res=480\nfps=10\n"), viewer(service, jonas, 700);
    for (Caller* each : {&sharer, &viewer}) (*each)->press("Jetty");
    // An ASSERT ends only the lambda, not the test, so each use is wrapped in
    // ASSERT_NO_FATAL_FAILURE.
    auto sharesAndTalks = [&] {
        sharer.goesLive();
        viewer->press("Watch stream");
        ASSERT_TRUE(viewer->seesNoMore("Watch stream"));
        ASSERT_TRUE(viewer->seesNoMore("Waiting for the stream..."));
        ASSERT_TRUE(viewer.hears(sharer) && sharer.hears(viewer));
    };
    ASSERT_NO_FATAL_FAILURE(sharesAndTalks());

    // The fixed seed gives the same sequence of numbers in each run.
    std::mt19937 dice(7);
    const std::string picture = service.waitFor("sv").packet.g("d");
    for (int i = 0; i < 200; i++) {
        // Keeps the whole picture or its first 1 to 1500 bytes, then overwrites one byte among the
        // first 700. At least one byte remains, so the modulo below never divides by zero.
        std::string spoilt = picture.substr(0, dice() % 2 ? picture.size() : 1 + dice() % 1500);
        spoilt[dice() % std::min<size_t>(spoilt.size(), 700)] = char(dice());
        service.send(Pkt("sv").s("u", mira).s("c", "jpeg").s("d", spoilt).s("w", -1));
        const std::string sound = "\x78" + spoilt.substr(spoilt.size() - std::min<size_t>(spoilt.size(), dice() % 400));
        // Odd rounds speak as Mira, whose real voice arrives at the same time; even rounds use a
        // new id each time, from 0 down to -198. The sequence numbers jump at random.
        service.send(Pkt("va").s("u", i % 2 ? mira : -i).s("c", "o").s("d", sound).s("q", (long long)dice()));
    }
    ASSERT_TRUE(viewer.hears(sharer));

    service.drop();
    sharer->hand.press("Shift_L"); // the notice waits until the user is active in the window
    ASSERT_TRUE(sharer->sees("Screen share stopped"));
    ASSERT_TRUE(sharer->seesNoMore("LIVE") && viewer->seesNoMore("LIVE"));
    ASSERT_TRUE(talkByUdp());
    ASSERT_NO_FATAL_FAILURE(sharesAndTalks());

    for (Caller* each : {&viewer, &sharer}) {
        (*each)->client.stop();
        EXPECT_EQ((*each)->client.status(), 0);
    }
}

// The maintenance screen shows neither call nor share, and has no way to end them.
TEST_F(Calls, MaintenanceEndsTheCallAndTheShare) {
    meetInARoom();
    Caller sharer(service, mira, 400, "res=480\nfps=10\n");
    sharer->press("Jetty");
    sharer.goesLive();
    // A picture has reached the service, so the share is really running when maintenance begins.
    ASSERT_EQ(service.waitFor("sv").packet.type, "sv");

    service.send(Pkt("error").s("ctx", "maint").s("msg", "Quorvel is under maintenance."));
    ASSERT_TRUE(sharer->sees("Try again"));
    EXPECT_EQ(service.waitFor("voice_leave").packet.type, "voice_leave");
    EXPECT_TRUE(eventually([&] { return !sharer.hasOpen("microphone"); }));

    // Clears what was heard before, so that the last check sees only packets sent after
    // maintenance. Waiting for a ping gives the client time in which it could wrongly rejoin or
    // share again.
    service.forget();
    service.send(Pkt("maint").s("st", "on"));
    service.send(Pkt("maint"));
    ASSERT_TRUE(sharer->sees("Jetty"));
    ASSERT_EQ(service.waitFor("ping").packet.type, "ping"); // some seconds later
    EXPECT_FALSE(sharer.hasOpen("microphone"));
    for (const char* type : {"voice_join", "sv"}) EXPECT_TRUE(service.heard(type).empty()) << type;
}

TEST_F(Calls, PushToTalkSendsOnlyWhileTheKeyIsDownAndMissingSpeakersAreReported) {
    meetInARoom();
    Variable driver("SDL_AUDIODRIVER", "disk");
    // Chosen by name: if SDL 2 is a layer over SDL 3, the default device would wait in silence.
    const std::string speakers = "outdev=" + qv::utf8(qv::soundDeviceNames(false).at(0)) + "\n";
    // Each write to /dev/full fails for lack of space, so this client's loudspeakers break while
    // its microphone keeps working.
    Caller speaker(service, mira, 400, "ptt=1\n" + speakers, "/dev/full"), listener(service, jonas, 700);
    listener->press("Jetty");
    speaker->press("Jetty");
    // SDL 3 may report a default device, though there is none, once a microphone is open.
    ASSERT_TRUE(eventually(
        [&] { return speaker->find("No speakers found") || (isLayer() && speaker->find("Speakers disconnected")); }));
    EXPECT_TRUE(listener.hearsNothing());

    speaker->hand.hold("v", true);
    EXPECT_TRUE(listener.hears(speaker));
    speaker->hand.hold("v", false);
    EXPECT_TRUE(listener.hearsNothing());

    speaker->hand.hold("v", true);
    EXPECT_TRUE(listener.hears(speaker));
    {
        // The grab takes the keyboard away while the key is held, and the key is released before
        // the grab ends. The client must stop sending at once and must not resume afterwards.
        KeyboardGrab lockedScreen;
        EXPECT_TRUE(listener.hearsNothing());
        speaker->hand.hold("v", false);
    }
    EXPECT_TRUE(listener.hearsNothing());

    speaker->hand.hold("v", true);
    EXPECT_TRUE(listener.hears(speaker));
    listener->press("Voice connected"); // another window gets the key's release
    EXPECT_TRUE(listener.hearsNothing());
    listener->hand.hold("v", false);
}
