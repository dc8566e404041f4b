// Files, pictures and voice messages: how they are attached, and how they are sent.
#include "messages/composer.h"

#include <sys/stat.h>

#include "app/shell.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "platform/clipboard.h"
#include "platform/fulldisk.h"
#include "platform/pictures.h"
#include "platform/support.h"
#include "store/clock.h"
#include "store/pace.h"
#include "store/permissions.h"
#include "ui/press.h"
#include "voice/oggopus.h"
#include "voice/recorder.h"

// A run of the program that ends and a sign-out must leave the same trace: a notice, a "Not sent"
// line in the channel, and a file that is attached again when the message is resumed.
TEST_F(Composer, AnInterruptedUploadIsReported) {
    Folder folder;
    folder.write("photo.png", "x");
    for (bool quits : {true, false}) {
        addPendingFile(W(folder / "photo.png"));
        type("\u3000"); // a wide blank is no text, but files need none
        key(VK_RETURN);
        ASSERT_TRUE(g_up.active);
        if (quits) {
            nextRun(5, "");
        } else {
            unsentSignedOut();
            unsentSignedIn();
            workOutbox();
        }
        EXPECT_TRUE(toasted("Your message is saved as a draft in #dev.")) << quits;
        selectChannel(6);
        selectChannel(5);
        EXPECT_EQ(notSent(), "Not sent: photo.png") << quits;
        resumed();
        EXPECT_EQ(g_pending.size(), 1u);
        // Both lists are emptied so that the second round starts with no file, and so that this
        // round's notice can't satisfy its check.
        g_pending.clear();
        g_toasts.clear();
    }
}

TEST_F(Composer, UploadsFilesOneByOneInSmallPieces) {
    Folder folder;
    // 262145 is 256 KiB and one byte, so the file doesn't divide evenly into pieces whose size is
    // a power of two.
    folder.write("first.bin", std::string(262145, 'a'));
    folder.write("second.bin", std::string(3 << 20, 'b'));
    for (const char* name : {"first.bin", "second.bin"}) addPendingFile(W(folder / name));
    key(VK_RETURN);
    auto begun = soon("upload_begin");
    // Two files are attached but only one upload begins. The second has to wait for upload_done of
    // the first.
    ASSERT_EQ(begun.size(), 1u);

    // The key ties an answer to the upload that asked for it. An answer with a foreign key must be
    // aborted under its own fid and must not disturb the running upload.
    receive("upload_ready", {{{"key", "of an older one"}, {"fid", "f0"}}});
    EXPECT_EQ(sent("upload_abort").at(0).g("fid"), "f0");
    receive("upload_ready", {{{"key", begun[0].g("key")}, {"fid", "f1"}}});
    size_t bytes = 0, most = 0;
    // Bytes would never reach the size if pieces stopped coming, so a recorded failure also ends
    // the loop.
    while (bytes < 262145 && !HasFailure())
        for (const Pkt& p : soon("upload_chunk")) {
            bytes += p.g("d").size();
            most = std::max(most, p.g("d").size());
            // "got" is the total so far, not the size of this piece: after two pieces of 65536
            // bytes the second acknowledgement says 131072.
            receive("upload_ack", {{{"fid", "f1"}, {"got", std::to_string(bytes)}}});
        }
    EXPECT_EQ(bytes, 262145u);
    EXPECT_LE(most, 64u << 10) << "later packets wait behind it, and the connection may be slow";
    receive("upload_done", {{{"fid", "f1"}}});
    begun = soon("upload_begin");
    ASSERT_EQ(begun.size(), 1u);

    receive("upload_ready", {{{"key", begun[0].g("key")}, {"fid", "f2"}}});
    bytes = 0;
    // The limit goes from 1048576 over 2097152 to 3145728, the size of the file. Nothing is
    // acknowledged in between, so the client must be willing to have a whole megabyte under way,
    // or the inner loop would never end.
    for (size_t megabyte = 1 << 20; megabyte <= 3 << 20; megabyte += 1 << 20) { // some services acknowledge each MB
        for (; bytes < megabyte; uploadPump(), deliverDiskWork(), Sleep(1))
            for (const Pkt& p : sent("upload_chunk")) bytes += p.g("d").size();
        // The upper bound matters as well. In the first round fewer than 1048576 + 262144 =
        // 1310720 bytes may have been sent without an acknowledgement.
        EXPECT_LT(bytes, megabyte + (256u << 10));
        receive("upload_ack", {{{"fid", "f2"}, {"got", std::to_string(bytes)}}});
    }
    receive("upload_done", {{{"fid", "f2"}}});
    // The message goes out once, after the last file is done, and lists the fids in the order in
    // which the files were attached. Its content field is present although nothing was typed,
    // while the reply field is left out.
    auto packets = sent("msg_send");
    ASSERT_EQ(packets.size(), 1u);
    EXPECT_EQ(packets[0].g("files"), "f1,f2");
    EXPECT_TRUE(packets[0].records[0].count("content"));
    EXPECT_FALSE(packets[0].records[0].count("reply"));
}

// The service may have kept none of it.
TEST_F(Composer, AnInterruptedFileBeginsAgain) {
    Folder folder;
    for (const char* name : {"first.txt", "second.txt"}) {
        folder.write(name, std::string(40'000, 'n'));
        addPendingFile(W(folder / name));
    }
    // Plays the service until a whole file has been sent, and returns the name of that file. Each
    // attempt must send all 40,000 bytes: one that went on after the 16384 acknowledged below
    // would send only 23,616.
    const auto begins = [](const std::string& fid) {
        const std::vector<Pkt> begun = soon("upload_begin");
        EXPECT_EQ(begun.size(), 1u);
        receive("upload_ready", {{{"key", begun[0].g("key")}, {"fid", fid}}});
        size_t bytes = 0;
        for (const Pkt& p : soon("upload_chunk")) bytes += p.g("d").size();
        EXPECT_EQ(bytes, 40'000u);
        return begun[0].g("name");
    };
    key(VK_RETURN);
    EXPECT_EQ(begins("f1"), "first.txt");
    receive("upload_done", {{{"fid", "f1"}}});
    EXPECT_EQ(begins("f2"), "second.txt");
    receive("upload_ack", {{{"fid", "f2"}, {"got", "16384"}}});
    loseConnection();
    frame();
    // The first file is 40,000 of 80,000 bytes, which is 50%. If the acknowledged 16384 bytes of
    // the broken upload still counted, it would be 70%.
    EXPECT_TRUE(find("  2 of 2  -  50%")) << "nothing of the second file counts";
    connect();
    EXPECT_EQ(begins("f3"), "second.txt");
    receive("error", {{{"ctx", "maint"}, {"msg", "Back soon."}}}); // a piece in the middle may have been refused
    connect();
    EXPECT_EQ(begins("f4"), "second.txt");
    // Only f4 is the current upload. The late answers for f2 and f3 must not complete it, and the
    // repeated one for f4 must not send the message a second time.
    for (const char* fid : {"f2", "f3", "f4", "f4"}) receive("upload_done", {{{"fid", fid}}});
    const std::vector<Pkt> messages = sent("msg_send");
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_EQ(messages[0].g("files"), "f1,f4");
}

TEST_F(Composer, AFileWaitsUntilTheRecordsHaveArrived) {
    Folder folder;
    folder.write("notes.txt", "notes");
    // The connection is lost before the file is attached, so the upload is requested while offline
    // and has to start by itself after connect().
    loseConnection();
    addPendingFile(W(folder / "notes.txt"));
    key(VK_RETURN);
    EXPECT_TRUE(sent("upload_begin").empty()) << "the service would refuse it";
    connect();
    EXPECT_EQ(soon("upload_begin").size(), 1u);
}

// By its size, or because a firewall takes it for something else.
TEST_F(Composer, AFileThatBreaksEveryConnectionIsReturned) {
    Folder folder;
    folder.write("big.bin", std::string(300'000, 'x'));
    addPendingFile(W(folder / "big.bin"));
    key(VK_RETURN);
    int losses = 0;
    // Each round answers with a new fid and breaks the connection before any byte is acknowledged.
    // The limit of 9 ends the loop for a client that never gives up, and the count of 6 then
    // fails.
    for (; g_up.active && losses < 9; losses++) {
        const std::string fid = "f" + std::to_string(losses);
        receive("upload_ready", {{{"key", soon("upload_begin").at(0).g("key")}, {"fid", fid}}});
        loseConnection();
        connect();
    }
    EXPECT_EQ(losses, 6);
    EXPECT_TRUE(toasted("The connection broke too often while sending big.bin."));
}

// Enter is pressed without delivering any finished work first. The upload must therefore wait for
// the size of the picture and not begin with empty fields.
TEST_F(Composer, APictureSentBeforeItIsDecodedStillHasItsSize) {
    Folder folder;
    Gdiplus::Bitmap picture(40, 20);
    folder.write("boat.png", qv::encodePng(picture));
    addPendingFile(W(folder / "boat.png"));
    key(VK_RETURN); // the picture is still being decoded
    const std::vector<Pkt> begun = soon("upload_begin");
    ASSERT_EQ(begun.size(), 1u);
    EXPECT_EQ(begun[0].g("w") + " x " + begun[0].g("h"), "40 x 20");
    EXPECT_NE(begun[0].g("th"), "");
}

// Follows a rotation through both directions: the preview is upright at 20 x 40, the upload names
// the stored 40 x 20, and a message that carries these values is read as 20 x 40 again.
TEST_F(Composer, ARotatedPhotoIsSentWithItsStoredSizeAndRotation) {
    Folder folder;
    Gdiplus::Bitmap upright(20, 40);
    folder.write("pier.jpg", qv::encodeLikeCamera(upright, 6, 90));
    addPendingFile(W(folder / "pier.jpg"));
    // The preview exists only after the file has been read and the picture decoded, and each of
    // these results has to be delivered on this thread.
    for (; isComing(g_pending[0]); deliverPictures()) deliverDiskWork();
    EXPECT_EQ(g_pending[0].seen->preview->GetHeight(), 40u);
    key(VK_RETURN);
    const Pkt begun = soon("upload_begin").at(0);
    EXPECT_EQ(begun.g("w") + " x " + begun.g("h"), "40 x 20");
    // The literals are split after each \x1F because a hexadecimal escape takes every hex digit
    // that follows it: "\x1F9" would be one escape, not a separator and a 9.
    const std::string att = "f1\x1Fpier.jpg\x1F"
                            "9\x1F"
                            "1\x1F"
                            "40\x1F"
                            "20\x1F"
                            "0\x1F" +
                            begun.g("th");
    const Msg arrived = makeMsg({{"mid", "9"}, {"att", att}});
    // The size in att is the stored one, 40 x 20, so what swaps the sides has to come from the th
    // value of upload_begin.
    EXPECT_EQ(std::pair(arrived.att.at(0).w, arrived.att.at(0).h), std::pair(20, 40));
}

TEST_F(Composer, AVisibleTileShowsTheWholeNameOfItsFile) {
    Folder folder;
    const auto tip = [&](const std::string& name) { // with the pointer on the preview
        const auto text = find(name);
        // The preview lies above the name, hence 40 pixels up from the text. If the name isn't
        // found, the pointer goes to the corner of the window.
        move(text ? POINT{text->left + 20, text->top - 40} : POINT{});
        return U(g_tipPending);
    };
    const std::string name = "homework of the second week.txt";
    folder.write(name, "x");
    addPendingFile(W(folder / name));
    frame();
    EXPECT_EQ(tip(name), name);
    for (const char* more : {"a", "b", "c", "d", "e", "f", "g", "h"}) {
        folder.write(more, "x");
        addPendingFile(W(folder / more));
    }
    frame();
    // The name must still be found here. Otherwise the pointer would go to the corner, and the
    // empty tip below would prove nothing about a tile that is scrolled away.
    ASSERT_TRUE(find(name));
    EXPECT_EQ(tip(name), "") << "it is scrolled out of view";
}

// The size and the content have to be those at the time of sending, whether the file grew or
// shrank after it was attached.
TEST_F(Composer, AFileEditedBeforeSendingArrivesComplete) {
    Folder folder;
    for (const char* name : {"longer.txt", "shorter.txt"}) {
        folder.write(name, "my notes");
        addPendingFile(W(folder / name));
        while (isComing(g_pending.back())) deliverDiskWork();
    }
    folder.write("longer.txt", "my notes of today");
    folder.write("shorter.txt", "notes");
    key(VK_RETURN);
    // The first file grew from 8 to 17 bytes and the second shrank to 5. The text also serves as
    // the fid, which gives each upload a different one.
    for (const std::string text : {"my notes of today", "notes"}) {
        const Pkt begun = soon("upload_begin").at(0);
        EXPECT_EQ(begun.g("size"), std::to_string(text.size()));
        receive("upload_ready", {{{"key", begun.g("key")}, {"fid", text}}});
        EXPECT_EQ(soon("upload_chunk").at(0).g("d"), text);
        receive("upload_done", {{{"fid", text}}});
    }
}

TEST_F(Composer, AFileSavedDuringItsUploadArrivesComplete) {
    const size_t SIZE = 6 << 20; // more than is sent at a time
    Folder folder;
    std::string fid, arrived;
    // Each call acknowledges the total received so far, so the upload isn't held up. It also ends
    // when g_up.fid changes, because an upload that was given up will never reach the wanted size.
    const auto arrives = [&](size_t most) { // waits for that many bytes, or until the upload is cancelled
        return eventually([&] {
            deliverDiskWork();
            for (const Pkt& p : sent("upload_chunk")) arrived += p.g("d");
            receive("upload_ack", {{{"fid", fid}, {"got", std::to_string(arrived.size())}}});
            return arrived.size() >= most || g_up.fid != fid;
        });
    };
    // Replaces the file in one step. Waits until its time differs, because file times are coarse.
    const auto save = [&](char letter) {
        const auto before = std::filesystem::last_write_time(folder / "novel.txt");
        do folder.write("new", std::string(SIZE, letter));
        while (std::filesystem::last_write_time(folder / "new") == before);
        std::filesystem::rename(folder / "new", folder / "novel.txt");
    };
    folder.write("novel.txt", std::string(SIZE, '0'));
    addPendingFile(W(folder / "novel.txt"));
    key(VK_RETURN);
    // The file holds '0', then '1', then '2'. The first save comes while '0' is being sent, so
    // that upload is dropped and begins again with '1'. The second save comes too late to matter,
    // and '1' arrives in full. The fids are "f" and "ff".
    for (char letter : {'1', '2'}) { // the second time the file has already been read completely
        fid += "f";
        arrived.clear();
        receive("upload_ready", {{{"key", soon("upload_begin").at(0).g("key")}, {"fid", fid}}});
        ASSERT_TRUE(arrives(1 << 20));
        save(letter);
        ASSERT_TRUE(arrives(SIZE));
    }
    // One foreign letter would mean that two versions were mixed. EXPECT_EQ would print both
    // strings on a failure, 6 MiB each.
    EXPECT_TRUE(arrived == std::string(SIZE, '1'));
    // This upload never gets its upload_done, so it is dropped by hand.
    g_up = {};
}

TEST_F(Composer, FilesCannotBeAttachedWithoutPermission) {
    Folder folder;
    folder.write("notes.txt", "x");
    const auto attached = [&] {
        addPendingFile(W(folder / "notes.txt"));
        // Takes the files out while looking, so each attempt starts with an empty list.
        return !std::exchange(g_pending, {}).empty();
    };
    EXPECT_TRUE(attached());
    // One permission is taken at a time and given back afterwards, which shows that either of them
    // alone is enough to refuse a file.
    for (long long taken : {Perm::SendMessages, Perm::AttachFiles}) {
        g_channels[5].perms &= ~taken;
        EXPECT_FALSE(attached());
        g_channels[5].perms |= taken;
    }
    openModal(Mo::Settings); // a picture that is added there may be meant for the profile
    frame();
    EXPECT_FALSE(attached());
    closeAllModals();
    frame();
    EXPECT_TRUE(attached());
    // mu is a time and not a flag: the mute lasts until one minute from now by the clock of the
    // service.
    g_members[7][g_me.id].mu = serviceNow() + 60;
    EXPECT_FALSE(attached());
    EXPECT_TRUE(toasted("You're muted in this server."));
}

TEST_F(Composer, FilesThatCannotBeAttachedAreReported) {
    Folder folder;
    addPendingFile(W(folder.path));
    // That the path is a folder turns out only after the disk work, so the entry may be in the
    // list for a while before it is removed.
    EXPECT_TRUE(eventually([&] { return deliverDiskWork(), g_pending.empty(); }));
    EXPECT_TRUE(toasted("Put " + folder.path.substr(folder.path.rfind('/') + 1) + " in a ZIP file first."));
    addDroppedFiles(nullptr); // a web address, or a file on a phone
    EXPECT_TRUE(toasted("Save it as a file on this computer first."));
}

// The file is a pipe without a writer: opening it blocks forever.
TEST_F(Composer, AFileThatBlocksStopsNothingElse) {
    Folder folder;
    folder.write("film.mp4", "film");
    addPendingFile(W(folder / "film.mp4"));
    // The file is first read as an ordinary one and only then replaced by the pipe, so it is the
    // upload that runs into the blocking open.
    for (; isComing(g_pending[0]); Sleep(1)) deliverDiskWork();
    std::filesystem::remove(folder / "film.mp4");
    ASSERT_EQ(mkfifo((folder / "film.mp4").c_str(), 0600), 0);
    key(VK_RETURN);
    EXPECT_TRUE(finishDiskWork());
    // While the upload hangs, a plain text message must still leave at once instead of queueing
    // behind it.
    type("Wait a moment");
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_send").size(), 1u);
    uploadCancel();
    // Opening the pipe for writing lets the blocked open return. The temporary stream is closed at
    // the end of the statement, so the reader then finds the end of the file.
    std::ofstream(folder / "film.mp4"); // releases the thread that waits
}

TEST_F(Composer, CopiedFilesAndPicturesAreAttached) {
    // Puts the data on the real clipboard through another process, and sends WM_PASTE only when
    // the program can see it there.
    const auto paste = [](const char* form, const std::string& data) {
        ASSERT_TRUE(qv_runWithInput({"xclip", "-selection", "clipboard", "-t", form}, data));
        const bool picture = std::string_view(form) == "image/png";
        while (picture ? !qv::copiedByOthers().picture : qv::copiedByOthers().files.empty()) Sleep(10);
        SendMessageW(control(), WM_PASTE, 0, 0);
    };
    Folder folder;
    folder.write("my notes.txt", "notes");
    // The list is in the form of a file manager: the blank is written as %20 and the line ends
    // with CR and LF. Both must be gone from the name, and the address must not be pasted as text.
    paste("text/uri-list", "file://" + folder.path + "/my%20notes.txt\r\n");
    ASSERT_EQ(g_pending.size(), 1u);
    EXPECT_EQ(g_pending[0].name, L"my notes.txt");
    EXPECT_EQ(text(), "");
    g_pending.clear();

    Gdiplus::Bitmap picture(40, 20);
    const std::string png = qv::encodePng(picture);
    paste("image/png", png);
    EXPECT_EQ(g_pending.size(), 1u);
    key(VK_RETURN); // the picture is still being read
    const std::vector<Pkt> begun = soon("upload_begin");
    EXPECT_EQ(begun[0].g("w") + " x " + begun[0].g("h") + ", " + begun[0].g("size"),
              "40 x 20, " + std::to_string(png.size()));
}

// Tiles at both ends of a list that is too long for the window must have a delete button that can
// be reached.
TEST_F(Composer, AllOfTenFilesCanBeRemoved) {
    Folder folder;
    for (int i = 0; i < 10; i++) {
        folder.write(std::to_string(i) + ".txt", "notes");
        addPendingFile(W(folder / (std::to_string(i) + ".txt")));
    }
    resize(940, 640);
    const auto remove = [&](const char* name) {
        const RECT r = find(name).value();
        // The button is found by its distance from the name below it. If the layout of a tile
        // changes, these two offsets must change too; a click beside the button leaves the count
        // as it was.
        click(POINT{r.left + px(94), r.top - px(76)}); // its delete button
        return g_pending.size();
    };
    EXPECT_EQ(remove("9.txt"), 9u); // the newest ones are in view
    const auto area = std::ranges::find(g_scrollAreas, int(SCROLL_FILES), &ScrollArea::id);
    ASSERT_NE(area, g_scrollAreas.end());
    // There must be something to scroll. If all tiles fitted, the second removal would not test a
    // scrolled list.
    EXPECT_GT(area->max, 0);
    // The position and its target are both set, so that the list isn't still moving when the
    // button is looked up.
    g_scroll[SCROLL_FILES] = g_scrollTo[SCROLL_FILES] = 0;
    frame();
    EXPECT_EQ(remove("0.txt"), 8u);
}

TEST_F(Composer, ACancelledUploadReturnsOnlyToAnEmptyComposer) {
    Folder folder;
    folder.write("notes.txt", "notes");
    addPendingFile(W(folder / "notes.txt"));
    type("my notes");
    key(VK_RETURN);
    type("meanwhile");
    // Emptied so that the next check sees only notices that the cancelling caused.
    g_toasts.clear();
    uploadCancel();
    EXPECT_TRUE(g_toasts.empty()); // cancelling is no failure
    frame();
    EXPECT_EQ(text(), "meanwhile");
    // The composer already holds new text, so neither the old text nor its file may be mixed into
    // it. They wait until resumed() fetches them.
    EXPECT_TRUE(g_pending.empty());
    key(VK_RETURN);
    pause();
    EXPECT_EQ(text(), "") << "the next word would be typed into it";
    EXPECT_EQ(resumed(), "my notes");
    EXPECT_EQ(g_pending.size(), 1u);
    // This time the composer is empty when the upload is cancelled, so the message returns to it
    // directly.
    key(VK_RETURN);
    uploadCancel();
    EXPECT_EQ(text(), "my notes") << "the user sees it come back";
}

TEST_F(Composer, AVoiceMessageLastsAtLeastHalfASecond) {
    g_vrecActive = true;
    // A packet lasts 20 ms, so 24 of them are 480 ms and just too short, while the 25 below are
    // exactly 500 ms.
    g_vrec.packets = frames(24);
    EXPECT_FALSE(finishVoiceMessage(true));
    EXPECT_EQ(g_toasts.back().title, L"Too short");

    g_vrecActive = true;
    g_vrec.packets = frames(25);
    EXPECT_TRUE(finishVoiceMessage(true));
    OggOpus sound(*g_up.text.files.at(0).bytes);
    while (!sound.decode(1000)) {}
    // Half a second at 48000 samples per second is 24000. The tolerance of 960 is one packet.
    EXPECT_NEAR(double(sound.samples.size()), 24000, 960);

    // Emptied so that an upload started by the late notice would show.
    g_up = {};
    onNotice(NOTICE_RECORDER_LIMIT, 0); // this notice was pending when the user pressed the button
    EXPECT_FALSE(g_up.active);
}

TEST_F(Composer, AForgottenRecordingIsNotSent) {
    qvs().keyboardAway = true; // the screen is locked
    g_vrecActive = true;
    g_vrecCid = 5;
    g_vrec.packets = frames(30);
    // The recorder reached its limit while nobody was at the keyboard. The recording must become a
    // draft and not be sent unasked.
    onNotice(NOTICE_RECORDER_LIMIT, 0);
    qvs().keyboardAway = false;
    EXPECT_FALSE(g_up.active);
    EXPECT_TRUE(toasted("Your voice message is saved as a draft in its channel."));
    frame();
    EXPECT_EQ(g_pending.size(), 1u);
}

TEST_F(Composer, ARecordingIsSentAlsoIfTheDiskIsFull) {
    g_vrecActive = true;
    g_vrec.packets = frames(25);
    FullDisk disk(100);
    // With no room on the disk, the recording has to be sent from memory. "OggS" is how every Ogg
    // page begins, so the first piece shows that real content is sent.
    EXPECT_TRUE(finishVoiceMessage(true));
    receive("upload_ready", {{{"key", soon("upload_begin").at(0).g("key")}, {"fid", "f1"}}});
    EXPECT_EQ(soon("upload_chunk").at(0).g("d").substr(0, 4), "OggS");
}

TEST_F(Composer, ARecordingStaysWithItsChannel) {
    // The recording must come back to its channel whether or not its draft could be saved. Only
    // the notice about the disk differs between the rounds.
    for (bool full : {false, true}) {
        g_vrecActive = true;
        g_vrecCid = 5;
        g_vrec.packets = frames(30);
        {
            std::optional<FullDisk> disk;
            if (full) disk.emplace(100);
            selectChannel(6);
            // The disk work has to finish inside this block, because the disk is full only until
            // its end. The result is delivered after that.
            finishDiskWork();
        }
        deliverDiskWork();
        EXPECT_EQ(toasted("It stays in its channel until you close Quorvel. Is the disk full?"), full);
        frame();
        workOutbox();
        EXPECT_FALSE(toasted("Your message is saved as a draft in #dev.")) << "the recording has a notice of its own";
        EXPECT_FALSE(g_vrecActive);
        EXPECT_TRUE(g_pending.empty());
        selectChannel(5);
        frame();
        ASSERT_EQ(g_pending.size(), 1u);
        EXPECT_EQ(g_pending[0].name, L"voice-message.ogg");
        key(VK_RETURN);
        receive("upload_ready", {{{"key", soon("upload_begin").at(0).g("key")}, {"fid", "f1"}}});
        EXPECT_EQ(soon("upload_chunk").at(0).g("d").substr(0, 4), "OggS");
        g_up = {};
    }
}

TEST_F(Composer, AVoiceMessageDoesNotBecomeTheReplyThatWasNotSent) {
    receive("msg", {{{"cid", "5"}, {"mid", "9"}, {"uid", "2"}, {"content", "When?"}}});
    startReply(9);
    type("at six");
    key(VK_RETURN);
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    g_vrecActive = true;
    g_vrecCid = 5;
    g_vrec.packets = frames(30);
    frame();
    passTime(5000);
    // The refused text was a reply to message 9. If this click put it into the composer during the
    // recording, the voice message would be sent as that reply.
    click("Not sent: at six");
    EXPECT_TRUE(finishVoiceMessage(true));
    EXPECT_EQ(g_up.text.replyTo, 0);
    EXPECT_EQ(notSent(), "Not sent: at six");
}

TEST_F(Composer, RecordingStopsWhenItsBarDisappears) {
    g_vrecActive = true;
    g_vrecCid = 5;
    g_vrec.packets = frames(30);
    frame();
    // This is the counterpart to the checks below: an ordinary frame that shows the bar must let
    // the recording go on.
    EXPECT_TRUE(g_vrecActive);
    g_members[7][1].mu = time(nullptr) + 600;
    frame();
    EXPECT_FALSE(g_vrecActive);
    // As soon as the mute is over, the stopped recording is offered as an attached file, so it
    // wasn't lost.
    g_members[7][1].mu = 0;
    frame();
    EXPECT_EQ(g_pending.size(), 1u);

    g_vrecActive = true;
    // There is no frame between this message and the check, so the message itself has to stop the
    // recording.
    SendMessageW(g_hwnd, WM_SIZE, SIZE_MINIMIZED, 0);
    EXPECT_FALSE(g_vrecActive) << "the window is minimised";
    resize(firstSize.cx, firstSize.cy);

    g_vrecActive = true;
    openModal(Mo::Status);
    frame();
    EXPECT_FALSE(g_vrecActive) << "under a dialog";
}

TEST_F(Composer, AFileThatCannotBeReadIsReported) {
    Folder folder;
    // A backslash is an ordinary character in a file name here, but a separator in a Windows path.
    folder.write("a\\b.txt", "notes");
    addPendingFile(W(folder / "a\\b.txt"));
    // Either outcome is accepted, the file attached or one notice. Nothing at all, or both
    // together, is not.
    EXPECT_EQ(g_pending.size() + g_toasts.size(), 1u);
}
