// What photos, GIFs and files cost: memory after scrolling past many photos, processor time while GIFs are out of view
// or a file is uploaded, and memory after minutes of use and then of rest. Run it as:
//   QV_SCREEN=1920x1080x24 tests/with-display build/release/bench/photos
#include <benchmark/benchmark.h>

#include <ctime>

#include "driver/person.h"
#include "platform/pictures.h"

using namespace std::string_literals;

namespace {

void rest(int seconds) { std::this_thread::sleep_for(std::chrono::seconds(seconds)); }

// Adds up the Private_ lines, so pages shared with other processes are left out. stod() skips the
// blanks after the colon and stops before the unit: "Private_Dirty: 2048 kB" adds 2048, which is 2
// MB. If the file cannot be opened, the result is 0.
double ownMB(int pid) {
    std::ifstream file("/proc/" + std::to_string(pid) + "/smaps_rollup");
    double kB = 0;
    for (std::string line; std::getline(file, line);)
        if (line.starts_with("Private_")) kB += std::stod(line.substr(line.find(':') + 1));
    return kB / 1024;
}

double processorSeconds(int pid) { // used by all threads of the process
    clockid_t clock;
    timespec used{};
    // clock_getcpuclockid() returns 0 on success. If it fails, the time stays zero.
    if (!clock_getcpuclockid(pid, &clock)) clock_gettime(clock, &used);
    return double(used.tv_sec) + double(used.tv_nsec) / 1e9;
}

// Can exceed 100 when several threads are busy. Half a second of work within 10 seconds gives 5.
double percentOfACore(int pid, int seconds) {
    const double before = processorSeconds(pid);
    rest(seconds);
    return (processorSeconds(pid) - before) / seconds * 100;
}

// A photo like that of a camera: twelve megapixels, several megabytes.
std::string photo(unsigned seed, int W = 4000, int H = 3000) {
    Gdiplus::Bitmap picture(W, H, Gdiplus::PixelFormat32bppRGB);
    Gdiplus::BitmapData pixels;
    picture.LockBits(nullptr, Gdiplus::ImageLockModeWrite, Gdiplus::PixelFormat32bppRGB, &pixels);
    for (int y = 0; y < H; y++)
        for (int x = 0; x < W; x++) {
            // Unsigned arithmetic wraps around, so a seed gives the same picture on every run, and
            // different seeds give different grain.
            seed = seed * 1664525 + 1013904223;
            // The grain is the top three bits, 0 to 7. The tone rises by one every 16 columns and
            // every 12 rows, with noise of 0 to 6 on top, and starts again at 0 after 255.
            const unsigned grain = seed >> 29, tone = unsigned(x / 16 + y / 12 + int(seed % 7)) & 255;
            // Stride counts bytes, so the row is found through a char pointer before x counts
            // whole pixels. A tone of 20 without grain gives red 20, green 235 and blue 84.
            reinterpret_cast<unsigned*>(static_cast<char*>(pixels.Scan0) + long(y) * pixels.Stride)[x] =
                (tone + grain) % 256 << 16 | (255 - tone) << 8 | (tone ^ 64);
        }
    // The pixels must be handed back before the picture is encoded.
    picture.UnlockBits(&pixels);
    return qv::encodeLikeCamera(picture, qv::UPRIGHT, 88);
}

std::string movingGif() { // a pixel that blinks ten times a second
    // The suffix s keeps the zero bytes; as a plain literal the text would end at the first of
    // them.
    std::string gif = "GIF89a\1\0\1\0\x80\0\0\x20\x60\xA0\xE0\xC0\x40"s;
    for (char pixel : {0x44, 0x4C}) gif += "\x21\xF9\4\0\x0A\0\0\0,\0\0\0\0\1\0\1\0\0\2\2"s + pixel + "\1\0"s;
    return gif + ";";
}

// The order of the members matters. The ids are made by calls to the service, which must exist by
// then, and destruction runs backwards: the driver goes first, then the client, then the home and
// the service.
struct Harbour {
    Standin service;
    PersonsHome home;
    Standin::Id mira = service.addUser("mira"), tovi = service.addUser("tovi"),
                gid = service.addServer("Harbour", mira), cid = service.channel("general", gid);
    std::unique_ptr<Program> client;
    std::unique_ptr<Driver> hand;

    Harbour() {
        // The second user writes the messages, so he must be in the server too.
        service.join(gid, tovi);
        home.knows(service);
        home.signIn(service, mira);
    }
    // Call this after the messages have been added, so that they are there when the client asks
    // for the history. The driver needs the pid of the running client, and the last five seconds
    // let the window settle before anything is measured.
    int startClient() {
        client = std::make_unique<Program>(home, std::vector<std::string>{"--server", service.address()});
        service.waitFor("history");
        hand = std::make_unique<Driver>(client->pid);
        hand->resize(1320, 840);
        rest(5);
        return client->pid;
    }
    // The point lies inside the window of 1320 x 840. Positive notches go up to older messages,
    // negative ones back down.
    void scroll(int notches) { hand->scroll(800, 400, notches); }
};

void scrolledPhotos(benchmark::State& state) {
    Harbour harbour;
    std::vector<std::string> photos;
    // Making a photo is slow, so eight are made and reused. Each message still gets a file of its
    // own, 120 in all.
    for (unsigned i = 0; i < 8; i++) photos.push_back(photo(i));
    for (int i = 0; i < 120; i++)
        harbour.service.say(harbour.cid, harbour.tovi, "Photo " + std::to_string(i),
                            harbour.service.addFile("photo.jpg", photos[size_t(i % 8)], 4000, 3000));
    const int pid = harbour.startClient();
    for (auto _ : state) {
        state.counters["MB at first"] = ownMB(pid);
        for (int i = 0; i < 110; i++) {
            // Of every 55 steps, 45 go up and 10 go back down. The 110 steps make two such cycles,
            // a net way of 2 * (90 - 20) = 140 notches.
            harbour.scroll(i % 55 < 45 ? 2 : -2);
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
        }
        state.counters["MB at the end"] = ownMB(pid);
        // Twelve rounds of five seconds make the minute. The pointer alternates between x = 700
        // and x = 740, so every round really moves it.
        for (int i = 0; i < 12; i++) { // without the pointer's moves, memory would be freed earlier
            harbour.hand->move(700 + i % 2 * 40, 300);
            rest(5);
        }
        state.counters["MB a minute later"] = ownMB(pid);
    }
}
BENCHMARK(scrolledPhotos)->Iterations(1)->Unit(benchmark::kSecond);

// A message with a GIF above two photos. First the GIF is in view, then only the photos, then neither.
void pausesAfterAGif(benchmark::State& state) {
    Harbour harbour;
    const std::string still = photo(1);
    std::string files = harbour.service.addFile("blinks.gif", movingGif(), 400, 300);
    // The ids are joined with commas, so that one message carries all three files.
    for (int i = 0; i < 2; i++) files += "," + harbour.service.addFile("photo.jpg", still, 4000, 3000);
    harbour.service.say(harbour.cid, harbour.tovi, "Look!", files);
    // Thirty later messages push the GIF out of view, and leave room to scroll far away from it.
    for (int i = 0; i < 30; i++) harbour.service.say(harbour.cid, harbour.tovi, "The tide turns.");
    const int pid = harbour.startClient();
    for (auto _ : state)
        for (const auto& [where, notches] : {std::pair{"in sight", 30}, {"above the view", -7}, {"far away", -30}}) {
            // Each scroll starts where the last one ended, so the order of the three cases
            // matters. The rest after it keeps the cost of scrolling out of the result.
            harbour.scroll(notches);
            rest(3);
            state.counters[std::string("% while it is ") + where] = percentOfACore(pid, 10);
        }
}
BENCHMARK(pausesAfterAGif)->Iterations(1)->Unit(benchmark::kSecond);

void upload(benchmark::State& state) {
    Harbour harbour;
    std::ofstream(harbour.home.path + "/film.bin") << std::string(24 << 20, 'f');
    const int pid = harbour.startClient();
    // The doubled backslashes leave \r\n for the shell's printf to turn into the line end of the
    // list.
    const std::string copy = "printf 'file://" + harbour.home.path +
                             "/film.bin\\r\\n' | xclip -selection clipboard -t text/uri-list >/dev/null 2>&1";
    if (system(copy.c_str())) return state.SkipWithError("no clipboard");
    harbour.service.delay("upload_chunk", 1000);
    for (auto _ : state) {
        harbour.hand->press("ctrl+v");
        rest(2);
        harbour.hand->press("Return");
        // Measuring starts once a chunk has arrived, when the upload is surely under way.
        harbour.service.waitFor("upload_chunk");
        state.counters["% of a core"] = percentOfACore(pid, 10);
    }
}
BENCHMARK(upload)->Iterations(1)->Unit(benchmark::kSecond);

// Three minutes of use in sixty channels of twelve servers, with 20,000 people and 500 pictures; then the user is away.
// Measured: 38 MB at first, 231 after use and 65 after the rest. If caches are not emptied while the user is away, the
// client still needs 178 MB after the rest.
void useAndRest(benchmark::State& state) {
    // The 500 pictures are 12 * 5 * 5 = 300 photos in messages and 200 faces. Of the 20,000
    // people, 1,053 are online, so each face is used by five or six of them.
    constexpr int SERVERS = 12, CHANNELS = 5, PHOTOS = 5, FACES = 200, PEOPLE = 20000, FRIENDS = 20,
                  ONLINE = 19; // one person in 19 is online
    Harbour harbour;
    Standin& service = harbour.service;
    std::vector<std::string> photos, faces, letters;
    std::vector<std::pair<std::string, Standin::Id>> people;
    for (unsigned i = 0; i < 12; i++) photos.push_back(photo(i, 1600, 1200));
    for (unsigned i = 0; i < FACES; i++) faces.push_back(service.addFile("face.jpg", photo(i, 256, 256), 256, 256));
    for (int i = 0; i < FRIENDS; i++) people.push_back({"friend" + std::to_string(i), 0});
    // Replaces the zeros with the real ids, which join() and say() below depend on.
    for (auto& [name, uid] : people) uid = service.addUser(name);
    std::vector<Standin::Id> servers;
    const auto nameOf = [](int server, int channel) {
        return "berth-" + std::to_string(server) + "-" + std::to_string(channel);
    };
    for (int s = 0; s < SERVERS; s++) {
        // The initials of the server's name, "QA" for "Quay A", kept so that the loop below can
        // press that server by its label.
        letters.push_back({'Q', char('A' + s)});
        servers.push_back(service.addServer("Quay "s + char('A' + s), harbour.mira));
        for (const auto& [name, uid] : people) service.join(servers.back(), uid);
        for (int c = 0; c < CHANNELS; c++) {
            const Standin::Id cid = service.addChannel(servers.back(), nameOf(s, c));
            // Fifty messages a channel, every tenth with a photo. As 7 and 20 have no common
            // factor, the authors go through all twenty friends before one repeats.
            for (int i = 0; i < 10 * PHOTOS; i++)
                service.say(cid, people[size_t(i * 7 + c) % FRIENDS].second,
                            "Boat " + std::to_string(i * 7919 + s * 131 + c) + " comes in with the tide, bring a rope.",
                            i % 10 ? "" : service.addFile("photo.jpg", photos[size_t(s + i) % 12], 1600, 1200));
        }
    }
    Person mira(harbour.home, {"--server", service.address()});
    service.waitFor("history");
    // Only people whose number is a multiple of ONLINE are online and have a picture: number 38
    // gets face 2, number 39 is offline without one.
    const auto face = [&](int i, const std::string& uid, const std::string& name) {
        return Rec{{"k", "u"},
                   {"uid", uid},
                   {"name", name},
                   {"status", i % ONLINE ? "offline" : "online"},
                   {"avatar", i % ONLINE ? "" : faces[size_t(i / ONLINE) % FACES]}};
    };
    for (int i = 0; i < PEOPLE;) {
        Pkt sync{"sync", {}};
        // The inner loop advances i, so PEOPLE must be a multiple of 500. A packet holds 1,000
        // records, a user and a membership for each person, and 40 packets are sent.
        for (const int end = i + 500; i < end; i++) {
            const std::string uid = std::to_string(1000000 + i);
            sync.records.push_back(face(i, uid, "person" + std::to_string(i)));
            sync.records.push_back({{"k", "m"}, {"gid", std::to_string(servers[size_t(i) % SERVERS])}, {"uid", uid}});
        }
        service.send(sync);
    }
    Pkt sync{"sync", {}};
    // i * ONLINE is a multiple of ONLINE, so every friend is online and has a picture.
    for (int i = 0; i < FRIENDS; i++)
        sync.records.push_back(face(i * ONLINE, std::to_string(people[size_t(i)].second), people[size_t(i)].first));
    service.send(sync);
    mira.hand.resize(1320, 840);
    rest(10);

    const int pid = mira.client.pid;
    // The second after the action is included, because the client may still be working when the
    // call returns.
    const auto costOf = [&](const std::function<void()>& act) { // processor time in ms
        const double before = processorSeconds(pid);
        act();
        rest(1);
        return (processorSeconds(pid) - before) * 1000;
    };
    for (auto _ : state) {
        state.counters["MB at first"] = ownMB(pid);
        const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(3);
        // The clock ends the loop, so the number of rounds depends on how fast the presses go
        // through.
        for (int i = 0; std::chrono::steady_clock::now() < end; i++) {
            mira.press(letters[size_t(i) % SERVERS]);
            // Goes through the servers first and then to their next channel: round 13 opens
            // berth-1-1, and after 60 rounds every channel has been opened. The server is pressed
            // first, because the channel belongs to it.
            mira.press(nameOf(i % SERVERS, i / SERVERS % CHANNELS));
            for (int notch = 0; notch < 12; notch++) {
                mira.hand.scroll(800, 400, 4);
                // Eight steps down and four up leave this list 12 notches further down after each
                // round.
                mira.hand.scroll(1250, 400, notch < 8 ? -3 : 3);
                std::this_thread::sleep_for(std::chrono::milliseconds(100));
            }
            if (i % 10) continue;
            mira.hand.press("ctrl+comma");
            rest(1);
            mira.hand.press("Escape");
        }
        state.counters["MB after use"] = ownMB(pid);
        rest(240);
        state.counters["MB after the rest"] = ownMB(pid);
        state.counters["ms to scroll then"] = costOf([&] { mira.hand.scroll(800, 400, 4); });
        state.counters["ms to another channel"] = costOf([&] { mira.press(nameOf(0, 3)); });
    }
}
BENCHMARK(useAndRest)->Iterations(1)->Unit(benchmark::kSecond);

} // namespace

BENCHMARK_MAIN();
