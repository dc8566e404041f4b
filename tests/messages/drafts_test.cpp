// Half-written texts are kept: for their channel, their account and the next run.
#include "messages/composer.h"

#include "app/shell.h"
#include "messages/view/menu.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "platform/clipboard.h"
#include "platform/support.h"
#include "store/account.h"
#include "store/screen.h"
#include "ui/writing.h"
#include "voice/recorder.h"

// Plays a user who types, edits, replies and switches channels, with the service's packets faked
// by receive(), and checks which words, files, reply and edit the composer then holds. A text that
// leaves the composer waits in g_outbox until an answer confirms or refuses it, and g_editing
// names the message under edit, 0 for none. The tests share these globals with the program, so
// loops clean up between rounds. sent() takes the packets gathered so far, which is why it is
// called alone just before a step whose packets are counted. Time passes by moving timestamps such
// as g_wroteAt back, not by sleeping.
TEST_F(Composer, KeepsItsTextWhileWritingIsNotAllowedAndGrowsToEightLines) {
    const int line = lineHeight(F[FONT_BODY]);
    for (int lines : {1, 8, 9}) {
        std::wstring text = L"1";
        // Builds one number per line, so nine lines give "1" to "9" and the height is min(9, 8) =
        // 8 lines. This last text stays in the field for the rest of the test.
        for (int i = 2; i <= lines; i++) text += L"\n" + std::to_wstring(i);
        fset(FIELD_COMPOSER, text);
        frame();
        const RECT& r = g_f[FIELD_COMPOSER].curRect;
        EXPECT_EQ(r.bottom - r.top, std::min(lines, 8) * line);
    }
    // The keyboard returns to the composer, unless another field was chosen meanwhile.
    for (int chosen : {FIELD_COMPOSER, FIELD_MESSAGE_SEARCH}) {
        SetFocus(control());
        // Without permissions the field is hidden, which takes the focus from it but must not
        // touch its text.
        g_channels[5].perms = 0;
        frame();
        EXPECT_FALSE(g_f[FIELD_COMPOSER].shown);
        // The other field is chosen while the composer is hidden, so its return two frames later
        // must not steal the focus.
        if (chosen != FIELD_COMPOSER) SetFocus(g_f[chosen].hwnd);
        frame();
        g_channels[5].perms = 0x3CFE01;
        frame();
        EXPECT_TRUE(g_f[FIELD_COMPOSER].shown);
        EXPECT_EQ(GetFocus(), g_f[chosen].hwnd);
    }
    // The nine lines have survived two rounds of hiding and showing.
    EXPECT_EQ(text(), "1\n2\n3\n4\n5\n6\n7\n8\n9");
}

// Users may press a key before the window has painted the channel that they clicked.
TEST_F(Composer, EachChannelHasItsOwnTextFilesAndReply) {
    Folder folder;
    folder.write("notes.txt", "notes");
    startReply(9);
    addPendingFile(W(folder / "notes.txt"));
    type("for dev");
    // No frame runs between the switch and Enter, so the switch itself has to swap text, files and
    // reply. Otherwise Enter would post the words for channel 5 in channel 6.
    selectChannel(6);
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    // One comparison covers three things: an empty text before the bar, and after it the number of
    // files plus the reply id, which is 0 only if both are gone.
    EXPECT_EQ(text() + "|" + std::to_string(g_pending.size() + size_t(g_replyTo)), "|0");
    type("for random");
    goHome();

    g_up.active = true; // an upload in another channel
    selectChannel(5);
    type("!");
    // The "!" lands behind the restored draft, so the text is back before the first key, again
    // without a frame.
    EXPECT_EQ(text(), "for dev!");
    EXPECT_EQ(g_pending.size(), 1u);
    EXPECT_EQ(g_replyTo, 9);
    // The upload is ended before the next Enter, so that it has no part in what channel 6 sends.
    g_up = {};
    selectChannel(6);
    key(VK_RETURN);
    const auto packets = sent("msg_send");
    ASSERT_EQ(packets.size(), 1u);
    // Channel, text and reply are joined: "6", "for random" and nothing, so the reply to 9 stayed
    // behind in channel 5.
    EXPECT_EQ(packets[0].g("cid") + packets[0].g("content") + packets[0].g("reply"), "6for random");

    startReply(8); // a reply without any text yet
    selectChannel(5);
    // Message 8 is deleted while its reply is set aside in channel 6. Coming back must not restore
    // a reply to a message that no longer exists.
    receive("msg_del", {{{"cid", "6"}, {"mid", "8"}}});
    selectChannel(6);
    EXPECT_EQ(g_replyTo, 0);
}

TEST_F(Composer, TheNextRunRestoresTextsAndFiles) {
    Folder folder;
    for (const char* name : {"notes.txt", "gone.txt"}) {
        folder.write(name, "notes");
        addPendingFile(W(folder / name));
    }
    // Marks only notes.txt, the first of the two files, to see that the flag is stored along with
    // the file.
    g_pending[0].spoiler = true;
    type("with notes");
    selectChannel(6);
    type("sent at the very end");
    key(VK_RETURN);
    // The file disappears between the two runs, so the next one finds its name in the stored draft
    // but nothing on the disk.
    std::filesystem::remove(folder / "gone.txt");
    // Here the sent text is the one that the next run finds in channel 6, so it counts as posted
    // and must not come back as a draft.
    nextRun(6, "sent at the very end");
    selectChannel(6);
    EXPECT_EQ(text(), "");
    selectChannel(5);
    EXPECT_EQ(text(), "with notes");
    // Files return through disk work that ends later than the text, so the condition delivers
    // finished work on each try before it counts. One of two files remains.
    ASSERT_TRUE(eventually([] { return deliverDiskWork(), g_pending.size() == 1; }));
    EXPECT_TRUE(g_pending[0].name == L"notes.txt" && g_pending[0].spoiler);
    EXPECT_TRUE(toasted("It's gone, or its name contains a backslash or an unreadable character."));
}

// The program was killed, and meanwhile the user has written on their phone.
TEST_F(Composer, ADraftIsRestoredAlsoIfASimilarMessageWasPosted) {
    type("Bring");
    // "Bring" is only the beginning of the posted message. Equal first words don't prove that the
    // draft was sent, so it has to return.
    nextRun(5, "Bring the boat home");
    selectChannel(5);
    EXPECT_EQ(text(), "Bring");
}

TEST_F(Composer, AnEditOfADeletedMessageIsOffered) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}}});
    editLastOwn();
    type(" and new");
    key(VK_RETURN);
    // The message is removed before the refusal arrives, so the edited words have no message left
    // to return to and are shown in a dialog instead.
    g_chan[5].msgs.clear();
    receive("error", {{{"ctx", "msg_edit"}, {"msg", "This message was deleted."}}});
    // The dialog waits for a pause in the typing, so the last key press is moved into the past.
    g_wroteAt -= SENTENCE_MS;
    frame();
    EXPECT_TRUE(shows("The message was deleted. You had written:")) << textsIn(ANYWHERE);
    EXPECT_EQ(text(), "");
}

TEST_F(Composer, ArrowUpWaitsForMyLastMessage) {
    // The first record describes the page, the second is the user's own message. The same page
    // answers all three waits below.
    const std::vector<Rec> page = {{{"cid", "5"}, {"more", "0"}},
                                   {{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}}};
    g_chan[5].missingFrom = 5; // the user reads far back
    key(VK_UP);
    // The words are typed before the old text is there. Two steps left put the caret before "ew",
    // and "old" is later inserted in front, so "n" completes "old and new" only if the caret moves
    // along.
    type(" and ew");
    for (int vk : {VK_LEFT, VK_LEFT}) key(vk);
    sent();
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty()) << "it is an edit, not a new message";
    // Enter alone sent nothing, because the message to edit is still unknown. The page supplies
    // it, and the edit stays open for more typing.
    receive("history", page);
    type("n");
    EXPECT_EQ(text(), "old and new");
    // Text that the program fills in must not make the next key look like an accident: a letter
    // pressed right after the page arrived still counts as meant.
    MSG letter{control(), WM_KEYDOWN, 'X', 1};
    letter.time = GetTickCount();
    EXPECT_FALSE(isUnmeantKey(letter)) << "the user keeps typing";
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_edit").at(0).g("content"), "old and new");

    g_chan[5].missingFrom = 5;
    key(VK_UP);
    type(" again");
    // The wait belongs to channel 5. Its words leave with the channel and return with it, and
    // Enter still doesn't post them as a new message.
    selectChannel(6);
    EXPECT_EQ(text(), "");
    selectChannel(5);
    type("!");
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    receive("history", page);
    // The page still says "old", but the first edit is on its way. The new words therefore join
    // "old and new", the text that the user last saw.
    EXPECT_EQ(text(), "old and new again!") << "the first edit has no answer yet";
    EXPECT_EQ(g_editing, 10);

    key(VK_ESCAPE);
    g_chan[5].missingFrom = 5;
    key(VK_UP);
    type("never mind");
    // Escape ends the wait as well as the text, so the page that arrives afterwards must neither
    // start an edit nor fill the field.
    key(VK_ESCAPE);
    receive("history", page);
    EXPECT_EQ(text(), "");
    EXPECT_EQ(g_editing, 0);
}

// The user reads far back, so other pages arrive meanwhile, and the newest one may never arrive.
TEST_F(Composer, ArrowUpIgnoresOtherPages) {
    g_chan[5].missingFrom = 5;
    // Two page requests are already on their way before Up is pressed, one for messages before 5
    // and one for the newest.
    for (const char* before : {"5", ""}) g_net.send(Pkt("history").s("cid", 5).s("before", before));
    key(VK_UP);
    // This page answers the request for messages before 5. Message 3 is the user's own, but newer
    // ones may exist, so it must not be taken for the last.
    receive("history", {{{"cid", "5"}, {"more", "1"}}, {{"cid", "5"}, {"mid", "3"}, {"uid", "1"}, {"content", "old"}}});
    EXPECT_EQ(g_editing, 0);
    // The refusal ends the wait. What is typed from here on is a new message, and Enter posts it
    // instead of holding it back.
    receive("error", {{{"ctx", "history"}, {"msg", "Not now."}}});
    type("at three");
    sent();
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_send").size(), 1u);
}

// The user presses Up before the service has answered what was just sent.
TEST_F(Composer, APendingTextCanBeEdited) {
    // Stands for a message of the same account from another device, which arrives unasked among
    // the answers.
    const auto said = [this](const char* mid, const char* words) {
        receive("msg", {{{"cid", "5"}, {"mid", mid}, {"uid", "1"}, {"content", words}}});
    };
    // Changes the last character of the newest text: "at 2" loses its "2" and becomes "at 3". It
    // relies on an empty composer, because Up has to fetch the text.
    const auto edit = [](const char* words) {
        key(VK_UP);
        key(VK_BACK);
        type(words);
        key(VK_RETURN);
    };
    // Signs the same user out and in again, which drops the loaded messages but has to keep both
    // the pending text and the edit of it.
    const auto signInAgain = [&] {
        const std::string may = std::to_string(0x3CFE01);
        g_token = "T";
        receive("logged_out");
        receive("auth_ok", {{{"uid", "1"}, {"name", "moss"}, {"token", "T"}}});
        receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                          {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}}});
        selectChannel(5);
    };
    const struct {
        const char* what;
        std::function<void()> meanwhile;
        // The text that the edit must carry in the end, or null if no edit may be sent because the
        // words are back to "at 2".
        const char* edit;
    } cases[] = {
        {"nothing", [] {}, "at 3"},
        {"the user edits it again", [&] { edit("4"); }, "at 4"},
        {"the user takes the edit back", [&] { edit("2"); }, nullptr},
        {"the phone writes first", [&] { said("45", "Is the boat in?"); }, "at 3"},
        {"the user switches channels", [] { selectChannel(6), selectChannel(5); }, "at 3"},
        {"the user signs out and in", signInAgain, "at 3"},
    };
    // An older message of the user's own is present, so an edit bound to the wrong message would
    // show up under another id.
    said("10", "old");
    // Ids rise by ten for each case: 20, 30, 40, 50. The phone's message 45 in the fourth case
    // thus falls between 40 and the 50 that is expected there.
    for (int number = 10; const auto& c : cases) {
        SCOPED_TRACE(c.what);
        type("at 2");
        key(VK_RETURN);
        edit("3");
        EXPECT_EQ(text(), "");
        c.meanwhile();
        type("Bring tea");
        // The first text has no id yet, so its edit can't be sent. It has to wait until the
        // service names the message.
        EXPECT_TRUE(sent("msg_edit").empty());
        const std::string mid = std::to_string(number += 10);
        const Rec mine{{"cid", "5"}, {"mid", mid}, {"uid", "1"}, {"content", "at 2"}};
        // After signing in again the message comes with a history page rather than by itself. The
        // case is recognized by the type of the lambda in the function object.
        if (c.meanwhile.target_type() == typeid(signInAgain)) receive("history", {{{"cid", "5"}, {"more", "0"}}, mine});
        else receive("msg", {mine});
        const std::vector<Pkt> edits = sent("msg_edit");
        ASSERT_EQ(edits.size(), c.edit ? 1u : 0u);
        // Id and text are compared in one string, such as "20at 3" for the first case.
        if (c.edit) { EXPECT_EQ(edits[0].g("mid") + edits[0].g("content"), mid + c.edit); }
        EXPECT_EQ(text(), "Bring tea") << "this is a new message";
        // "Bring tea" and the unanswered edit are removed, or the next case would begin with them.
        fset(FIELD_COMPOSER, L"");
        g_outbox.clear();
    }
}

TEST_F(Composer, AnUnfinishedEditOfAPendingTextFindsItsMessage) {
    // Leaves an edit open on a text that is still pending: "at 2" is sent, fetched again with Up
    // and extended to "at 20".
    const auto begin = [](const char* words) {
        type(words);
        key(VK_RETURN);
        key(VK_UP);
        type("0");
    };
    begin("at 2");
    // Another message of the same user arrives first. Only the one that reads "at 2" is the
    // pending text, so the edit has to take 21 and not 20.
    receive("msg", {{{"cid", "5"}, {"mid", "20"}, {"uid", "1"}, {"content", "from the telephone"}}});
    receive("msg", {{{"cid", "5"}, {"mid", "21"}, {"uid", "1"}, {"content", "at 2"}}});
    key(VK_RETURN);
    key(VK_UP); // the service hasn't answered
    EXPECT_EQ(text(), "at 20");
    type("!");
    key(VK_RETURN);
    key(VK_UP);
    // This answers the first edit only. It must not reset the field to "at 20", because "at 20!"
    // has already been sent as well.
    receive("msg_update", {{{"cid", "5"}, {"mid", "21"}, {"uid", "1"}, {"content", "at 20"}}});
    EXPECT_EQ(text(), "at 20!") << "the second edit is still pending";
    key(VK_ESCAPE);
    std::string edits;
    for (const Pkt& p : sent("msg_edit")) edits += p.g("mid") + ": " + p.g("content") + "|";
    EXPECT_EQ(edits, "21: at 20|21: at 20!|");
    // Answers the second edit, so nothing of the first half is still pending when the next part
    // begins.
    receive("msg_update", {{{"cid", "5"}, {"mid", "21"}, {"uid", "1"}, {"content", "at 20!"}}});

    begin("at 3");
    // The text was posted, but the program ended during its edit. Up has to find the message again
    // and continue with "at 30" instead of "at 3".
    nextRun(5, "at 3");
    selectChannel(5);
    key(VK_UP);
    EXPECT_EQ(text(), "at 30");
    EXPECT_EQ(g_editing, newestIn(5));
    key(VK_ESCAPE);
    EXPECT_EQ(text(), "") << "no second text returns";
}

TEST_F(Composer, APendingTextEditedToNothingIsNotSent) {
    stopWaiting(); // no connection
    type("oops");
    key(VK_RETURN);
    key(VK_UP);
    // Emptying a text that has not left yet takes it back: Enter then removes it from the outbox
    // instead of saving an empty edit.
    fset(FIELD_COMPOSER, L"");
    key(VK_RETURN);
    // The outbox may work again from here, so an entry that was merely held back would be sent
    // now.
    g_recordsOutdated = false;
    workOutbox();
    EXPECT_TRUE(sent("msg_send").empty());
    EXPECT_TRUE(g_outbox.empty());
    EXPECT_EQ(text(), "");
}

TEST_F(Composer, ATextRefusedWhileItIsEditedStaysInTheComposer) {
    type("at 2");
    key(VK_RETURN);
    key(VK_UP);
    EXPECT_EQ(text(), "at 2");
    type("0");
    // The refusal arrives between two key presses. The open edit turns into an ordinary text
    // without losing its place, so the second "0" makes "at 200".
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    type("0");
    EXPECT_EQ(text(), "at 200");
    sent();
    key(VK_RETURN);
    // There is no message to edit, so the corrected text goes out as a new one.
    EXPECT_EQ(sent("msg_send").at(0).g("content"), "at 200");

    key(VK_UP); // edits it once more, and switches the channel meanwhile
    type("0");
    selectChannel(6);
    // The refusal now arrives while channel 6 is open. The version to keep is the edited "at
    // 2000", not the refused "at 200".
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    selectChannel(5);
    EXPECT_EQ(resumed(), "at 2000");
    sent();
    fset(FIELD_COMPOSER, L"at 200");
    key(VK_RETURN);
    EXPECT_EQ(text(), "") << "the edited text replaces the refused one";

    key(VK_UP);
    type("!");
    // The edit waits for the id of "at 200". After the restart that message is there, so the edit
    // belongs to it and must not appear as a draft of its own.
    key(VK_RETURN);
    nextRun(5, "at 200");
    selectChannel(5);
    EXPECT_EQ(text(), "") << "the edit returns only with its message";
    key(VK_UP);
    EXPECT_EQ(text(), "at 200!");
}

TEST_F(Composer, AnUnsentEditReturnsOnlyWhenItsMessageIsEditedAgain) {
    for (const char* mid : {"10", "11"})
        receive("msg", {{{"cid", "5"}, {"mid", mid}, {"uid", "1"}, {"content", "old"}}});
    for (bool refused : {false, true}) { // false: left unfinished for a reply
        // Edits the older of two messages, so that Up, which takes the newest, leads to another
        // one later.
        startEdit(10, "old");
        type(" and new");
        if (refused) key(VK_RETURN);
        else startReply(9);
        if (refused) receive("error", {{{"ctx", "msg_edit"}, {"msg", "Slow down."}}});
        pause();
        // "yes" has to stand alone. The unsent words for message 10 must not slip in front of it,
        // whether they were refused or left for a reply.
        type("yes");
        EXPECT_EQ(text(), "yes");
        key(VK_RETURN);
        // Removes "yes" from the outbox, as Up would otherwise choose it instead of message 11.
        g_outbox.clear();
        for (int ends : {VK_ESCAPE, VK_RETURN}) {
            key(VK_UP);
            EXPECT_EQ(g_editing, 11);
            type("!");
            key(ends);
            EXPECT_EQ(text(), "") << "after an edit the composer is empty";
        }
        g_outbox.clear();
        selectChannel(6);
        selectChannel(5);
        pause();
        EXPECT_EQ(text(), "") << "as the user left it";
        // The words are not lost: a row names them, while the composer itself stays empty.
        EXPECT_TRUE(shows("Not sent: old and new"));
        // "old" is passed as the text of the message, but the kept words for message 10 take
        // precedence.
        startEdit(10, "old");
        EXPECT_EQ(text(), "old and new");
        key(VK_ESCAPE);
        frame();
        EXPECT_FALSE(shows("Not sent: old and new"));
    }
}

TEST_F(Composer, OfTwoRefusedEditsTheLastOneIsKept) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "at six"}}});
    key(VK_UP);
    type("!!");
    key(VK_RETURN);
    key(VK_UP);
    // Turns the first edit, "at six!!", into "at six!". Both are refused in order, and the later
    // wording has to win over the earlier one.
    key(VK_BACK);
    key(VK_RETURN);
    for (int i = 0; i < 2; i++) receive("error", {{{"ctx", "msg_edit"}, {"msg", "Slow down."}}});
    key(VK_UP);
    EXPECT_EQ(text(), "at six!");
    sent();
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_edit").size(), 1u) << "nobody else has changed it";
}

TEST_F(Composer, ADraftKeepsItsCaretPosition) {
    type("Bring the boat");
    // Four steps left put the caret before "boat". With the caret at the end, the result would be
    // "Bring the boatbig ".
    for (int i = 0; i < 4; i++) key(VK_LEFT);
    selectChannel(6);
    selectChannel(5);
    type("big ");
    EXPECT_EQ(text(), "Bring the big boat");
}

// The user writes immediately after accepting a message request, which the service may still refuse.
TEST_F(Composer, ARefusedAcceptDoesNotInterruptTyping) {
    g_net.sent = noteRequest;
    g_channels[70].kind = CH_DM;
    g_channels[70].peer = 2;
    g_chan[70].loaded = true;
    // The refusal names the accepted request in one round and only "rate" in the other, so the
    // second has to be matched by the requests on their way.
    for (const char* name : {"dm_request", "rate"}) {
        // The request is set to unanswered again, because the click on Accept in the round before
        // has changed it.
        g_channels[70].req = 1;
        selectChannel(70);
        frame();
        click("Accept");
        MainWindow::type("Hel");
        receive("error", {{{"ctx", name}, {"msg", "Not now."}}});
        MainWindow::type("lo");
        EXPECT_EQ(text(), "Hello");
        MainWindow::key(VK_RETURN); // now the user's message is the newest request
        // Enough time passes for a refused text to return to the composer, if the program had
        // taken "Hello" for the refused request.
        g_wroteAt -= SENTENCE_MS;
        fire(TIMER_SECOND);
        pause();
        EXPECT_EQ(text(), "") << "the accept was refused, not the text";
        EXPECT_TRUE(shows("wants to message you"));
        EXPECT_TRUE(toasted("Not now."));
        g_toasts.clear();
        fset(FIELD_COMPOSER, L"");
        forgetRequests();
    }
    // The hook is taken out again so that it does not reach into the tests that follow.
    g_net.sent = {};
}

TEST_F(Composer, AnEditAndTheDraftBeforeItStayWithTheirChannel) {
    const Rec mine{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}};
    auto edit = [] { startEdit(10, findMsg(10)->content); };
    // The frame and the pause give texts that return late the chance to do so, so an empty field
    // after a visit means that nothing waits for it.
    auto visit = [&](long long cid) {
        selectChannel(cid);
        frame();
        pause();
    };
    receive("msg", {mine});
    type("half a draft");
    edit();
    type(" and new");
    // Starting the same edit twice must neither reset the words to "old" nor put them in the place
    // of "half a draft", the text from before the edit.
    edit(); // once more
    visit(6);
    EXPECT_EQ(text(), "");
    visit(5);
    EXPECT_EQ(text(), "old and new");
    EXPECT_EQ(g_editing, 10);

    visit(6);
    const std::string may = std::to_string(0x3CFE01);
    // The list of channels arrives anew while the edit is set aside, and the message itself
    // follows only with the history below.
    receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}},
                      {{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "random"}, {"type", "text"}, {"perms", may}}});
    visit(5);
    EXPECT_EQ(g_editing, 10) << "otherwise the edit would be sent as a new message";
    receive("history", {{{"cid", "5"}, {"more", "0"}}, mine});
    sent();
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_edit").at(0).g("content"), "old and new");
    EXPECT_EQ(text(), "half a draft") << "the draft returns before the next letter";

    edit();
    // Leaves the channel with the edit still equal to the message. Such an edit isn't worth
    // keeping, so the draft takes its place on return.
    visit(6);
    visit(5);
    EXPECT_EQ(g_editing, 0) << "nothing was changed";
    EXPECT_EQ(text(), "half a draft");
    edit();
    type("!");
    key(VK_ESCAPE);
    EXPECT_EQ(text(), "half a draft");
}

TEST_F(Composer, ADoubleClickOnSendOrCancelEndsTheEditAndKeepsTheDraft) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}}});
    type("half a draft");
    startReply(10);
    for (const bool cancels : {true, false}) {
        editLastOwn();
        type(" and new");
        sent();
        frame();
        const auto bar = find("Editing message   Esc to cancel, Enter to save");
        ASSERT_TRUE(bar);
        const RECT field = g_f[FIELD_COMPOSER].curRect;
        // Both rounds click at the same x and differ only in height: the bar cancels, the middle
        // of the field's height saves.
        doubleClick({field.right + px(140), middle(cancels ? *bar : field).y}, [] {});
        // Counts edits and new messages together. A second click that posted the draft would make
        // 1 instead of 0, or 2 instead of 1.
        EXPECT_EQ(sent("msg_edit").size() + sent("msg_send").size(), cancels ? 0u : 1u);
        EXPECT_EQ(text(), "half a draft");
        EXPECT_EQ(g_replyTo, 10);
    }
}

TEST_F(Composer, DraftsReturnOnlyToTheirOwnAccount) {
    const std::string may = std::to_string(0x3CFE01);
    auto signIn = [&](const char* uid) {
        receive("auth_ok", {{{"uid", uid}, {"name", "moss"}, {"token", "T"}}});
        receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                          {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}}});
        selectChannel(5);
        pause();
    };
    type("half a message");
    // The first user leaves three things behind: a text, a text on a card and a running recording
    // in channel 5.
    g_cardTexts[2] = L"for alba";
    g_vrecActive = true;
    g_vrecCid = 5;
    g_vrec.packets = frames(30);
    g_token = "T";
    receive("logged_out");
    EXPECT_EQ(g_scr, Scr::SignIn);

    signIn("2");
    EXPECT_EQ(text(), "");
    EXPECT_TRUE(g_cardTexts.empty());
    type("of the second");
    // Typing, deleting and clearing fill the undo memory of the edit control, which could bring
    // the second user's words back for whoever signs in next.
    key(VK_BACK);
    SendMessageW(control(), EM_SETSEL, 0, -1);
    SendMessageW(control(), WM_CLEAR, 0, 0);
    g_token = "T";
    receive("logged_out");
    EXPECT_FALSE(SendMessageW(control(), EM_CANUNDO, 0, 0));

    signIn("1");
    EXPECT_EQ(text(), "half a message");
    EXPECT_EQ(g_cardTexts[2], L"for alba");
    // The returned text is cleared first, then the recording is expected as a pending file of its
    // own.
    SendMessageW(control(), EM_SETSEL, 0, -1);
    SendMessageW(control(), WM_CLEAR, 0, 0);
    pause();
    EXPECT_EQ(g_pending.size(), 1u) << "the recording returns, too";
}

TEST_F(Composer, ADraftIsNeverMovedToAnotherChannel) {
    const std::string may = std::to_string(0x3CFE01);
    const std::vector<Rec> records{
        {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
        {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}},
        {{"k", "c"}, {"cid", "8"}, {"gid", "7"}, {"name", "Lounge"}, {"type", "voice"}, {"perms", may}}};
    receive("sync", records);
    openChannel(8); // as by a click on a notice
    // Opening the chat of a voice channel must not join its call.
    EXPECT_TRUE(sent("voice_join").empty());
    frame();
    type("only for the lounge");
    // The same list arrives again and still contains channel 8, so neither the selection nor the
    // text may move.
    receive("ready", records);
    EXPECT_EQ(g_selChan, 8);
    EXPECT_EQ(g_voiceChat, 8);
    EXPECT_EQ(text(), "only for the lounge");
    receive("error", {{{"ctx", "voice_join"}, {"msg", "That channel is full."}}});
    EXPECT_EQ(g_selChan, 8);

    // Three ways in which the program leaves channel 8 by itself. Each ends in channel 5, where
    // the text for the lounge must not appear.
    const std::function<void()> waysOut[] = {
        [] {
            receive("remove", {{{"k", "c"}, {"cid", "8"}}});
        },
        [&] {
            receive("guild", {{{"gid", "7"}}, records[0], records[1]});
        },                                                   // the channel was made private
        [&] { g_voiceChat = 0, receive("ready", records); }, // from the chat of its voice room
    };
    for (const auto& leave : waysOut) {
        leave();
        EXPECT_EQ(g_selChan, 5);
        EXPECT_EQ(text(), "");
        // Channel 8 comes back, and its text has to be waiting there.
        receive("sync", records);
        openChannel(8);
        pause();
        EXPECT_EQ(text(), "only for the lounge");
        fset(FIELD_COMPOSER, L""); // typed again, because a restored text would be kept in any case
        frame();
        type("only for the lounge");
    }
}

TEST_F(Composer, ADraftForADeletedChannelIsOffered) {
    // The line break and the length tell the shortened display apart from the copied text: the
    // dialog shows "two lines" on one row, the clipboard gets everything.
    const std::string draft = "two\nlines " + std::string(1500, 'o') + " and the end";
    fset(FIELD_COMPOSER, W(draft));
    receive("remove", {{{"k", "c"}, {"cid", "5"}}});
    frame();
    EXPECT_TRUE(shows("two lines"));
    picture("composer-stranded");
    // Another dialog opens by itself and is closed again. The offer has to survive this and the
    // change of channel.
    openUnasked(Mo::Update);
    closeModal();
    openChannel(6); // as by a click on a notice
    frame();
    click("Copy text");
    EXPECT_EQ(qv_clipboardText(), draft);
    EXPECT_EQ(g_mo.kind, Mo::None); // offered only once
    EXPECT_EQ(g_selChan, 6);
    EXPECT_EQ(text(), "");

    type("on its way");
    key(VK_RETURN);
    g_wroteAt -= 2000; // the dialog waits until the user has stopped typing, too
    openModal(Mo::Status);
    // The server disappears with channel 6 while the text is still unanswered, so the refusal that
    // follows has no channel to return it to.
    receive("remove", {{{"k", "g"}, {"gid", "7"}}});
    receive("error", {{{"ctx", "msg_send"}, {"msg", "No such channel."}}});
    frame();
    EXPECT_EQ(g_mo.kind, Mo::Status); // it waits until this dialog is closed
    MainWindow::key(VK_ESCAPE);
    EXPECT_TRUE(shows("on its way"));
}
