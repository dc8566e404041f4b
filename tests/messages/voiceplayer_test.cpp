// Voice messages: reading any Ogg file, the waveform, and playing from the click to the loudspeaker.
#include "messages/view/voiceplayer.h"

#include <opus/opus.h>

#include "driver/driver.h"
#include "packets/support.h"
#include "platform/internal.h"
#include "platform/played.h"
#include "platform/support.h"
#include "service/canvas.h"
#include "store/prefs.h"
#include "ui/canvas.h"
#include "ui/moving.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/media.h"
#include "voice/oggopus.h"

namespace {

// Builds the smallest file the decoder accepts: a header page, a tags page, then the packets.
// Tests can thus choose packets that an encoder would hardly produce.
std::string oggFile(const std::vector<std::string>& packets) {
    std::string head = "OpusHead\1\1", out;
    // The literal gives 10 bytes: the name, the version 1 and one channel. The rest of the 19 byte
    // header is filled with zeros.
    head.resize(19); // no samples are skipped
    oggPage(out, {head}, 2, 0, 1, 0);
    oggPage(out, {"OpusTags"}, 0, 0, 1, 1);
    // An Ogg page has room for 255 segments, and a short packet takes one, so 100 short packets
    // fit on a page.
    for (size_t at = 0; at < packets.size(); at += 100) {
        auto from = packets.begin() + long(at), to = packets.begin() + long(std::min(at + 100, packets.size()));
        oggPage(out, {from, to}, 0, 0, 1, 2);
    }
    return out;
}

std::vector<short> decoded(const std::string& file) {
    OggOpus sound(file);
    while (!sound.decode(1000)) {}
    // A member of a local object isn't moved by itself on return, so without std::move all samples
    // would be copied.
    return std::move(sound.samples);
}

} // namespace

TEST(OggOpus, EveryPartOfAFileIsDecoded) {
    std::string file = standin::voiceMessage(2, 1);
    std::vector<short> whole = decoded(file);
    // Two seconds at 48000 samples per second.
    EXPECT_NEAR(double(whole.size()), 96000, 960);
    EXPECT_GT(*std::max_element(whole.begin(), whole.end()), 1000);

    size_t before = 0;
    for (size_t cut = 0; cut < file.size(); cut += 97) { // a truncated file plays up to where it ends
        size_t n = decoded(file.substr(0, cut)).size();
        // A longer part of the file may not give less sound. The 1000 samples allow for about one
        // packet of 960, and keeping the maximum stops small losses from adding up.
        EXPECT_GE(n + 1000, before);
        before = std::max(before, n);
    }
    EXPECT_GT(before, 90000u);

    // The seed is fixed, so the same bytes are damaged in each run and a failure can be repeated.
    unsigned seed = 3;
    for (int i = 0; i < 100; i++) {
        std::string damaged = file;
        for (int k = 0; k < 20; k++) {
            seed = seed * 1103515245 + 12345;
            damaged[(seed >> 8) % damaged.size()] = char(seed >> 24);
        }
        // Damaged files may decode to anything, but to no more than 28800000 samples, which is ten
        // minutes.
        EXPECT_LE(decoded(damaged).size(), 28800000u);
    }
}

TEST(OggOpus, AFewBytesCannotClaimHours) {
    const std::string silence = "\xF8\xFF\xFE"; // 20 ms
    // Four packets, of which two are empty: 1920 samples. If the empty ones were filled in as
    // lost, it would be 3840.
    EXPECT_EQ(decoded(oggFile({silence, "", "", silence})).size(), 2 * 960u) << "an empty packet doesn't count as lost";
    // Six empty frames of 20 ms each: 120 ms from two bytes.
    std::string longest = {char(0xFB), 6};
    ASSERT_EQ(opus_packet_get_nb_samples((const unsigned char*)longest.data(), 2, 48000), 5760);
    // 6000 packets of 5760 samples would be 34560000, or twelve minutes. Decoding must stop at the
    // limit of ten.
    EXPECT_EQ(decoded(oggFile(std::vector<std::string>(6000, longest))).size(), 28800000u);
}

// ---- the player ----

struct Player : Store {
    Folder folder;
    // SDL's disk driver writes the sound to a file instead of playing it, so tests can read what
    // was heard. The folder is declared first because its path is needed here.
    Variable driver{"SDL_AUDIODRIVER", "disk"}, played{"SDL_DISKAUDIOFILE", (folder / "out").c_str()};
    const std::string file = standin::voiceMessage(0.5, 0);

    Player() {
        g_clips.clear();
        g_rawWanted.clear();
        g_prefs.vmvol = 1;
    }
    ~Player() override {
        // The order matters: playback is stopped, then the sound threads must have ended, and only
        // then is SDL's audio closed. The variables and the folder are still there, because
        // members are destroyed after this body.
        g_audio.stopPlayback();
        voiceStop();
        EXPECT_TRUE(eventually(soundThreadsEnd));
        SDL_AudioQuit();
    }
    void arrives(const std::string& fid) {
        receive("file_data", {{{"fid", fid}, {"off", "0"}, {"size", std::to_string(file.size())}, {"d", file}}});
    }
    // Decodes as each frame does, until `done` returns true.
    template <class Done>
    static bool frames(Done done) {
        // Gives up after 500 rounds of at least 6 ms, about three seconds. The condition is asked
        // once more at the end, since the last round may have fulfilled it.
        for (int i = 0; i < 500 && !done(); i++) {
            decodeAwaited();
            Sleep(6);
        }
        return done();
    }
    static bool plays(const std::string& fid) {
        // The lock is needed because playback changes these fields on another thread, and both
        // must belong to the same moment.
        std::lock_guard lock(g_audio.m);
        return g_audio.clipPlaying && g_audio.clipId == fid;
    }
};

TEST_F(Player, TheWaveformComesWithTheDownload) {
    // The first request for a clip starts its download and the second must not ask again, because
    // drawing asks in every frame.
    EXPECT_FALSE(clipFor("v"));
    ASSERT_EQ(sent().size(), 1u);
    EXPECT_FALSE(clipFor("v"));
    EXPECT_TRUE(sent().empty());
    arrives("v");
    ASSERT_TRUE(frames([] { return clipFor("v"); }));
    VoiceClip& clip = *clipFor("v");
    EXPECT_TRUE(clip.ok);
    EXPECT_NEAR(clip.ms, 500, 20);
    ASSERT_EQ(clip.bars.size(), 44u);
    // The bars are scaled so that the loudest is 1, and the quietest still keeps a visible height.
    EXPECT_EQ(*std::max_element(clip.bars.begin(), clip.bars.end()), 1);
    EXPECT_GE(*std::min_element(clip.bars.begin(), clip.bars.end()), 0.08f);

    g_rawWanted.insert("bad");
    g_dl["bad"].state = DL_READY;
    // It begins like an Ogg page but isn't one. The clip must exist with ok false, so that the
    // failure counts as a result and the wait ends.
    g_dl["bad"].bytes = "OggSomething else";
    ASSERT_TRUE(frames([] { return clipFor("bad"); }));
    EXPECT_FALSE(clipFor("bad")->ok);
}

TEST_F(Player, PlaysPausesAndSeeks) {
    voicePlay("v", -1); // not loaded yet: it starts when it has arrived
    EXPECT_EQ(sent().size(), 1u);
    arrives("v");
    ASSERT_TRUE(frames([] { return plays("v"); }));
    // The same call on a playing clip pauses it. A position from 0 to 1 seeks instead, and -1
    // names none.
    voicePlay("v", -1);
    EXPECT_FALSE(plays("v"));
    voicePlay("v", 0.5f);
    {
        std::lock_guard lock(g_audio.m);
        // Half of 24000 samples. Playback goes on before the check, so 4000 samples, about 83 ms,
        // are allowed.
        EXPECT_NEAR(double(g_audio.clipPos), 12000, 4000);
    }
    ASSERT_TRUE(frames([] { return !plays("v"); })); // to its end
    EXPECT_EQ(g_audio.clipPos, 0u);
    ASSERT_TRUE(frames([] { return !g_audio.playing; })) << "the output is closed when nothing is left";

    // The second half was played block by block; a busy machine may leave a pause between two blocks.
    ASSERT_TRUE(eventually(soundThreadsEnd)); // the device closes its file last
    std::string heard = asMono(folder.read("out"));
    // Blocks of 480 samples, or 10 ms, are searched one after another, each from where the last
    // was found. Pauses between them are accepted, but a missing or exchanged block is not.
    size_t block = 480, at = 0;
    for (size_t from = g_audio.clipPcm.size() / 2; from + block <= g_audio.clipPcm.size(); from += block) {
        at = heard.find(std::string((const char*)&g_audio.clipPcm[from], 2 * block), at);
        ASSERT_NE(at, std::string::npos) << from;
    }

    // The last click counts: "w" was pressed while "u" was still loading.
    voicePlay("u", -1);
    voicePlay("w", -1);
    arrives("u");
    arrives("w");
    ASSERT_TRUE(frames([] { return plays("w"); }));
    voicePlay("u", 1); // from its end, so it is over immediately
    ASSERT_TRUE(frames([] { return g_audio.clipId == "u" && !plays("u"); }));

    voicePlay("u", 0);
    g_chan[5].msgs = {{.mid = 9, .att = {{.fid = "u"}}}};
    receive("msg_del", {{{"cid", "5"}, {"mid", "9"}}});
    EXPECT_FALSE(plays("u")) << "without its message the sound could not be stopped";
}

TEST_F(Player, WithoutLoudspeakersNothingIsShownAsPlaying) {
    // SDL has no driver of this name, so the output can't be opened.
    driver.set("none");
    voicePlay("v", -1);
    arrives("v");
    // The clip must be there first. Before it is decoded nothing plays anyway, and the wait would
    // end too early.
    ASSERT_TRUE(frames([] { return g_clips.count("v") && !g_audio.playing; }));
    EXPECT_FALSE(plays("v"));
}

TEST_F(Player, IsDrawnInEveryStateAndWidth) {
    Canvas canvas(600, 60);
    for (const char* fid : {"none", "loading", "failed", "v"}) {
        Att att;
        att.fid = fid;
        g_dl["loading"].state = DL_LOADING;
        g_dl["failed"].state = DL_FAILED;
        if (*fid == 'v') {
            voicePlay(fid, 0);
            arrives(fid);
            frames([] { return plays("v"); });
        }
        for (int width : {470, 250, 60, 0}) {
            g_animating = false;
            g_mainCtx.hits.clear();
            beginMotion();
            drawVoiceAtt(att, {0, 0, width, 58});
            endMotion();
        }
        // Of the four names only "failed" begins with an f. The others are loading or playing, and
        // need further frames to move.
        EXPECT_EQ(g_animating, *fid != 'f') << fid << ": a message that can't be loaded must not cause frames";
    }
    g_mainCtx = {};
}

TEST(OggOpus, OtherKindsOfSoundAreNotPlayedAsNoise) {
    const std::string file = standin::voiceMessage(1, 1);
    const size_t head = file.find("OpusHead");
    // Offsets count from the start of "OpusHead". The first change makes the header look like
    // Vorbis, the second claims six channels. Both must give no samples at all.
    for (auto [at, bytes] : {std::pair(0, "\1vorbis"), std::pair(9, "\6")}) // the ninth byte is the number of channels
        EXPECT_TRUE(decoded(std::string(file).replace(head + at, strlen(bytes), bytes)).empty()) << at;
}
