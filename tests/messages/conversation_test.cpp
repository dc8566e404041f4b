// Two users at two clients: what one of them does arrives at the other once, even if a connection is lost meanwhile.
#include "driver/person.h"

namespace {

// Sets an environment variable for the programs that are started while this object exists.
class Given {
public:
    // The old value is copied in the initializer list, before setenv runs, because the pointer
    // from getenv need not survive that change.
    Given(const char* name, const std::string& value) : name(name), before(getenv(name) ? getenv(name) : "") {
        setenv(name, value.c_str(), 1);
    }
    ~Given() { setenv(name, before.c_str(), 1); }
    // A copy would restore the old value a second time, possibly while the first object still
    // needs the new one.
    Given(const Given&) = delete;

private:
    // Only the pointer is kept, so the name must outlive the object; string literals do.
    const char* name;
    std::string before;
};

std::string contentOf(const std::string& path) {
    std::stringstream out;
    // A missing or empty file puts nothing into the stream and yields "", so callers can poll a
    // path before the file exists.
    out << std::ifstream(path, std::ios::binary).rdbuf();
    return out.str();
}
// The temporary stream is closed at the end of the statement, so a program started next finds the
// whole content.
void put(const std::string& path, const std::string& content) { std::ofstream(path, std::ios::binary) << content; }

// The seed is fixed, so a size always gives the same bytes. The low bits of such a generator
// repeat quickly, so each byte is taken from bits 16 to 23.
std::string noise(size_t size) {
    std::string out(size, 0);
    unsigned seed = 7;
    for (char& c : out) c = char((seed = seed * 1103515245 + 12345) >> 16);
    return out;
}

const int PATIENCE = 120000; // ms, for many megabytes on a busy machine

struct Conversation : testing::Test {
    // Members are initialized in this order: the service must exist before the ids it hands out,
    // and mira before the server she is passed to.
    Standin service;
    PersonsHome miras, tovis;
    Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi");
    Standin::Id gid = service.addServer("Harbour", mira), cid = service.channel("general", gid);
    std::string before = getenv("PATH") ? getenv("PATH") : "";

    Conversation() {
        service.join(gid, tovi);
        for (auto [home, uid] : {std::pair(&miras, mira), std::pair(&tovis, tovi)}) {
            home->knows(service);
            home->signIn(service, uid);
            // By default the chooser answers with whatever the file "chosen" holds at that moment,
            // so tests pick files by writing it.
            chooser(*home, "exec cat '" + home->path + "/chosen'");
        }
    }
    static void chooser(const PersonsHome& home, const std::string& script) { // replaces the desktop's file chooser
        std::string path = home.path + "/zenity";
        put(path, "#!/bin/sh\n" + script + "\n");
        chmod(path.c_str(), 0755);
    }

    // Starts a client, and waits until its composer has the keyboard: the window of the next client will take it.
    std::unique_ptr<Person> comesIn(const PersonsHome& home) const {
        // The home comes first in PATH, so the client finds its own zenity before an installed
        // one. The old PATH returns when this function ends.
        Given path("PATH", home.path + ":" + before);
        auto person = std::make_unique<Person>(home, std::vector<std::string>{"--server", service.address()});
        // ASSERT_TRUE would not compile here, since it returns without a value.
        EXPECT_TRUE(eventually([&] { return composer(*person).focused; }, PATIENCE)) << person->allTexts();
        return person;
    }

    // ---- the composer: the lowest field ----

    static Seen composer(const Person& person) {
        // Without a field in view the default Seen is returned, which callers recognise by its
        // conversion to bool.
        Seen lowest;
        for (const Seen& seen : person.look())
            if (seen.field && seen.top >= lowest.top) lowest = seen;
        return lowest;
    }
    // A failed ASSERT in this helper ends only the helper; the calling test goes on.
    static void goTo(Person& person) {
        ASSERT_TRUE(eventually([&] { return bool(composer(person)); })) << person.allTexts();
        Seen box = composer(person);
        person.clickAt(box.x(), box.y());
        ASSERT_TRUE(eventually([&] { return composer(person).focused; }));
    }
    static void write(Person& person, const std::string& text) {
        goTo(person);
        person.hand.press("ctrl+a"); // replaces a text that is being edited
        person.hand.type(text);
        // Return must wait for the whole text, or a part of it could be sent.
        ASSERT_TRUE(eventually([&] { return composer(person).text == text; })) << person.allTexts();
        person.hand.press("Return");
        ASSERT_TRUE(eventually([&] { return composer(person).text.empty(); })) << person.allTexts();
    }
    static void attach(Person& person, const PersonsHome& home, const std::string& paths) {
        // The paths, one per line, must be written before the click, because the click starts the
        // script that reads them.
        put(home.path + "/chosen", paths);
        Seen box = composer(person);
        person.clickAt(box.left - 33, box.y());
    }
    static long count(const Person& person, const std::string& text) {
        std::vector<Seen> all = person.look();
        // Fields are left out, so a text still standing in the composer does not count as posted.
        return std::count_if(all.begin(), all.end(), [&](const Seen& s) { return !s.field && s.text == text; });
    }

    // Saves a file of the message with this text, and returns its content.
    static std::string saved(Person& person, const PersonsHome& home, const std::string& text, const std::string& name,
                             size_t size) {
        std::string path = home.path + "/saved " + name;
        put(home.path + "/chosen", path);
        person.choose(text, "Save " + name);
        std::error_code none; // the file may not exist yet
        // For a missing file file_size returns the largest possible number, which passes the size
        // test, so the error must be checked too. A timeout is not reported here: the caller's
        // comparison sees the incomplete content.
        eventually([&] { return std::filesystem::file_size(path, none) >= size && !none; }, PATIENCE);
        return contentOf(path);
    }
};

} // namespace

TEST_F(Conversation, HasRepliesEditsReactionsAndDeletions) {
    auto first = comesIn(miras), second = comesIn(tovis);
    Person &a = *first, &b = *second;
    const std::string nine = "The boat leaves at nine", ten = "The boat leaves at ten", why = "Are you sure";
    write(a, nine);
    ASSERT_TRUE(b.sees(nine));

    b.choose(nine, "Reply");
    ASSERT_TRUE(b.sees("Replying to mira"));
    write(b, why);
    ASSERT_TRUE(a.sees(why));
    // Both expectations can hold only if each call takes the next msg_send: first the plain
    // message, then the reply.
    EXPECT_EQ(service.waitFor("msg_send").packet.g("reply"), "");
    EXPECT_NE(service.waitFor("msg_send").packet.g("reply"), "");

    goTo(a);
    // Up in the empty composer brings back the last own message; write then replaces its text and
    // sends the edit.
    a.hand.press("Up");
    ASSERT_TRUE(eventually([&] { return composer(a).text == nine; })) << a.allTexts();
    write(a, ten);
    EXPECT_TRUE(b.sees(ten));

    a.choose(why, "Add reaction");
    Seen search;
    ASSERT_TRUE(eventually([&] { return bool(search = a.find("Find a reaction")); }));
    a.clickAt(search.left - 16, search.top + 136); // the first emoji of the second row
    // The counter beside the reaction is a text of its own, "1", which count compares as a whole.
    EXPECT_TRUE(eventually([&] { return count(b, "1") == 1; })) << b.allTexts();

    b.choose(why, "Delete message");
    ASSERT_TRUE(b.sees("Delete message?"));
    b.press("Delete");
    EXPECT_TRUE(a.seesNoMore(why)) << b.allTexts();
    EXPECT_TRUE(a.find(ten));
}

TEST_F(Conversation, TransfersFilesPicturesAndVoiceMessages) {
    const std::string big = noise(25 << 20);
    put(miras.path + "/one.bin", "1");
    put(miras.path + "/big.bin", big);
    put(miras.path + "/sound", big);
    // SDL's disk driver records from a file instead of a microphone. The variables must be set
    // before the clients start, since they inherit them then.
    Given driver("SDL_AUDIODRIVER", "disk"), heard("SDL_DISKAUDIOFILEIN", miras.path + "/sound");
    Given played("SDL_DISKAUDIOFILE", "/dev/null");
    auto first = comesIn(miras), second = comesIn(tovis);
    Person &a = *first, &b = *second;

    goTo(a);
    attach(a, miras, miras.path + "/one.bin\n" + miras.path + "/big.bin\n");
    ASSERT_TRUE(a.sees("big.bin")) << a.allTexts();
    write(a, "Two files");
    ASSERT_TRUE(b.sees("Two files", PATIENCE));
    EXPECT_EQ(saved(b, tovis, "Two files", "one.bin", 1), "1");
    // EXPECT_EQ would print both contents on failure, here 25 << 20 = 26214400 bytes each.
    EXPECT_TRUE(saved(b, tovis, "Two files", "big.bin", big.size()) == big);

    ASSERT_TRUE(a.hand.save(miras.path + "/picture.png"));
    // xclip stays in the background to serve the clipboard; the redirection keeps it from holding
    // the test's output open.
    const std::string copy = "xclip -selection clipboard -t image/png '" + miras.path + "/picture.png' >/dev/null 2>&1";
    ASSERT_EQ(system(copy.c_str()), 0);
    goTo(a);
    a.hand.press("ctrl+v");
    ASSERT_TRUE(a.sees("screenshot-")) << a.allTexts();
    write(a, "My window");
    ASSERT_TRUE(b.sees("My window", PATIENCE));
    const std::string picture = contentOf(miras.path + "/picture.png");
    EXPECT_TRUE(saved(b, tovis, "My window", "screenshot-", picture.size()) == picture);

    goTo(a);
    a.hand.type("Listen");
    ASSERT_TRUE(eventually([&] { return composer(a).text == "Listen"; }));
    Seen box = composer(a);
    a.clickAt(box.right + 105, box.y());
    ASSERT_TRUE(a.sees("0:02")) << a.allTexts();
    a.clickAt(box.right + 143, box.y());
    // "0:0" fits any length below ten seconds, as the recording may run on past 0:02 before the
    // click.
    ASSERT_TRUE(b.sees("0:0", PATIENCE)) << a.allTexts();
    const std::string voice = saved(b, tovis, "0:0", "voice-message.ogg", 2000);
    EXPECT_EQ(composer(a).text, "Listen") << "the voice message is sent without the typed text";
    // Every Ogg page begins with these four bytes.
    EXPECT_EQ(voice.substr(0, 4), "OggS");
    EXPECT_GT(voice.size(), 2000u); // more than its header
}

TEST_F(Conversation, ContinuesWhileAFileIsChosen) {
    const std::string started = miras.path + "/started";
    // The shell writes its process id, and exec keeps that id for sleep, so the file names the
    // process to look for at the end.
    chooser(miras, "echo $$ >'" + started + "'\nexec sleep 600");
    auto first = comesIn(miras), second = comesIn(tovis);
    Person &a = *first, &b = *second;
    goTo(a);
    attach(a, miras, "");
    ASSERT_TRUE(eventually([&] { return !contentOf(started).empty(); }));
    a.hand.type("Wait"); // keys wait until the dialog shows, which never happens here
    write(b, "Which file?");
    EXPECT_TRUE(a.sees("Which file?"));
    EXPECT_EQ(composer(a).text, "Wait");
    a.client.stop();
    EXPECT_GE(a.client.status(), 0);
    // Signal 0 is not delivered; kill only reports whether the process exists.
    EXPECT_NE(kill(std::stoi(contentOf(started)), 0), 0) << "the dialog is still there";
}

// The connection is lost before the service has read a message, after that but before it answers, and after each of its
// answers during an upload. What did not arrive must be sent again automatically.
TEST_F(Conversation, NothingIsLostOrPostedTwiceWhenTheConnectionIsLost) {
    auto first = comesIn(miras);
    Person& a = *first;

    auto settles = [&](const std::string& text) {
        auto arrived = [&] {
            Seen box = composer(a);
            // A text standing in the composer is sent with Return. The false makes the next round
            // look at the window afresh.
            if (box.text == text) {
                a.hand.press("Return");
                eventually([&] { return composer(a).text.empty(); }, 1000);
                return false;
            }
            // A message posted twice gives a count of 2 and never passes, so the wait runs out and
            // the test fails.
            return box && box.text.empty() && count(a, text) == 1 && !a.find("Uploading") && !a.find("Sending");
        };
        EXPECT_TRUE(eventually(arrived, 60000)) << text << " does not show exactly once in:\n" << a.allTexts();
    };

    service.ignore("msg_send");
    write(a, "unheard");
    service.waitFor("msg_send");
    // The service behaves again before the drop, so that it handles what the client sends after
    // reconnecting.
    service.behave();
    service.drop();
    settles("unheard");

    service.forget();
    service.silence(true);
    write(a, "unanswered");
    service.waitFor("msg_send");
    // Here the drop comes first: ending the silence earlier could let the answer through.
    service.drop();
    service.silence(false);
    settles("unanswered");

    // Each round has its own text and file name, so earlier rounds cannot satisfy its checks.
    for (int frames = 1; frames <= 5; frames++) {
        const std::string text = "file " + std::to_string(frames);
        const std::string name =
            "log" + std::to_string(frames) + ".txt"; // keys count only once this name shows above the composer
        put(miras.path + "/" + name, noise(300000)); // two chunks
        goTo(a);
        attach(a, miras, miras.path + "/" + name + "\n");
        ASSERT_TRUE(eventually([&] { return bool(composer(a)) && a.find(name); }));
        service.dropAfter(frames);
        // Return is not pressed here: settles finds the text in the composer and sends it.
        a.hand.type(text);
        ASSERT_TRUE(eventually([&] { return composer(a).text == text; }, PATIENCE)) << a.allTexts();
        settles(text);
    }
}
