// Sent texts, and what the service's answers do to them.
#include "messages/composer.h"

#include "app/shell.h"
#include "messages/view/menu.h"
#include "modals/asked.h"
#include "people/card.h"
#include "store/clock.h"
#include "store/permissions.h"
#include "ui/writing.h"

// The text goes out with the channel's id, but it must come back as it was typed, together with
// its reply.
TEST_F(Composer, RefusedTextIsOfferedAgain) {
    Msg theirs;
    theirs.mid = 9;
    theirs.uid = 2;
    g_chan[5].msgs.push_back(theirs);
    startReply(9);
    type("see #random");
    key(VK_ESCAPE); // closes the list of channels
    key(VK_RETURN);
    auto packets = sent("msg_send");
    ASSERT_EQ(packets.size(), 1u);
    EXPECT_EQ(packets[0].g("content") + " to " + packets[0].g("reply"), "see <#6> to 9");

    // This message of mine has other words and is no answer to the pending text, so the refusal
    // that follows must still find that text.
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"kind", "1"}, {"content", "pinned a message"}}});
    // The next text is already begun when the refusal arrives. The refused one must not replace
    // it, and is offered in a line above the composer.
    type("next");
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    frame();
    EXPECT_EQ(text(), "next");
    fset(FIELD_COMPOSER, L"");
    pause();
    EXPECT_EQ(text(), "") << "the next word would be typed into it";
    click("Not sent: see #random");
    for (int visit = 0; visit < 2; visit++) { // the text stays with its channel
        EXPECT_EQ(text(), "see #random");
        EXPECT_EQ(g_replyTo, 9);
        selectChannel(6);
        frame();
        EXPECT_EQ(text(), "");
        selectChannel(5);
        frame();
    }
}

TEST_F(Composer, SlowModeTellsHowLongToWaitUnlessIMayIgnoreItInThisChannel) {
    const struct {
        int slow;
        bool exempt;
        // The end of the expected toast. For 30 seconds only the unit is compared, because a
        // second may pass during the test. An empty string means that no toast may appear.
        const char* told;
    } cases[] = {{21600, false, "You can send this in 6 h."}, {30, false, " s."}, {21600, true, ""}};
    const long long rights = g_channels[5].perms;
    for (const auto& c : cases) {
        Msg mine;
        mine.mid = 9;
        mine.uid = 1;
        // Message times are in milliseconds, while serviceNow() counts seconds. This message was
        // written just now, so the whole waiting time is still ahead.
        mine.ts = serviceNow() * 1000;
        g_chan[5].msgs = {mine};
        g_channels[5].slow = c.slow;
        g_channels[5].perms = c.exempt ? rights | Perm::ManageMessages : rights;
        g_toasts.clear();
        fset(FIELD_COMPOSER, L"");
        type("hi");
        key(VK_RETURN);
        EXPECT_EQ(sent("msg_send").size(), c.exempt) << c.slow;
        const std::string told = g_toasts.empty() ? "" : U(g_toasts[0].text);
        // Each string ends with an empty one, so the exempt case needs the second condition to
        // prove that nothing was said.
        EXPECT_TRUE(told.ends_with(c.told) && told.empty() == c.exempt) << told;
    }
}

TEST_F(Composer, OnlyARefusedMessageIsOfferedAgain) {
    for (const char* words : {"first", "second"}) {
        type(words);
        key(VK_RETURN);
    }
    // The newest request is a friend request, so this refusal doesn't concern the texts, and both
    // keep waiting.
    sawAnswer("rate", false, Pkt("friend_add").s("username", "alba"));
    EXPECT_EQ(notSent(), "");
    // A refusal with "rate" names no request, so the newest one is passed.
    sawAnswer("rate", false, Pkt("msg_send").s("content", "second"));
    // The service answers in order, so the refusal belongs to the older text, although the request
    // passed above is the newer one.
    EXPECT_EQ(notSent(), "Not sent: first");
}

// Two texts are pending. The service posts each one unchanged or changed, or refuses it, and the phone may write, too.
struct TwoTexts : Composer {
    // TIDIED means that the service posts the text with other words, here with an added "!".
    enum Fate { POSTED, TIDIED, REFUSED };
    struct Case {
        // fates[i] and cids[i] belong to words[i], and the answers come in this order.
        Fate fates[2];
        long long cids[2] = {5, 5};
        std::string ok, refusal; // `ok`: when "ok" comes, relative to a message; `refusal`: ctx of errors
        int phoneAt;             // the answer before which the phone writes; 2: after both, 3: never
        long long phoneIn;
    };
    const std::string words[2] = {"first", "second"};
    std::string seen; // a letter for each message: M for one with my words, O for other words, R for a refusal

    // Plays the arrival of a message of mine. The counter is static, so no id repeats in later
    // cases. A tidied text and one from the phone both count as O, because the program can't tell
    // them apart by their words.
    void posted(long long cid, const std::string& content) {
        static int mid = 100;
        seen += std::ranges::count(words, content) ? 'M' : 'O';
        receive("msg",
                {{{"cid", std::to_string(cid)}, {"mid", std::to_string(++mid)}, {"uid", "1"}, {"content", content}}});
    }
    // Gives the service's answer to text i. A refused text gets only its error, while a posted one
    // may have an "ok" before or after its message. With "never" neither comparison matches, and
    // none is sent.
    void answer(const Case& c, int i) {
        const auto ok = [&](const char* when) {
            if (c.ok == when) receive("ok", {{{"ctx", "msg_send"}}});
        };
        if (c.fates[i] == REFUSED) {
            seen += 'R';
            return receive("error", {{{"ctx", c.refusal}, {"msg", "No."}}});
        }
        ok("before");
        posted(c.cids[i], words[i] + (c.fates[i] == TIDIED ? "!" : ""));
        ok("after");
    }
    // Plays the case to its end, and returns the texts that were given back.
    std::multiset<std::string> play(const Case& c) {
        seen.clear();
        // Both texts are sent before the first answer, so each answer has to be assigned to one of
        // two.
        for (int i : {0, 1}) sendMessageText(c.cids[i], words[i]);
        // There are only two answers. The third round exists so that the phone can also write
        // after both of them.
        for (int i : {0, 1, 2}) {
            if (i == c.phoneAt) posted(c.phoneIn, "from the telephone");
            if (i < 2) answer(c, i);
        }
        // Makes the texts older instead of waiting, first by 2 seconds and then by 30 more. The
        // outbox runs after each step, so that what is decided by time is decided before the
        // result is read.
        for (unsigned ms : {2000, 30'000}) {
            for (Text& t : g_outbox) t.since -= ms;
            workOutbox();
        }
        // A multiset, so that a text that was returned twice is counted twice and fails the test.
        std::multiset<std::string> texts;
        for (const Rec& r : unsentRecords()) texts.insert(rg(r, "content"));
        g_me.id = 0; // the next case starts without drafts
        unsentSignedOut();
        g_me.id = 1;
        composerFollows();
        forgetRequests();
        return texts;
    }
};

TEST_F(TwoTexts, OnlyRefusedTextsAreReturned) {
    // Notes each request that is sent, because a refusal with "rate" doesn't say what it refuses.
    g_net.sent = noteRequest;
    // The factors are the choices below in their order: two fates, the second channel, the "ok",
    // the refusal and the phone. Together they make 756 cases, and a new choice needs its factor
    // here.
    for (int number = 0; number < 3 * 3 * 2 * 3 * 2 * 7; number++) {
        // Takes the case number apart like the digits of a number, with `of` as the base of each
        // digit. For 5 the first fate is 5 % 3 = 2, REFUSED, and leaves 1. The second is 1,
        // TIDIED, and leaves 0, so the remaining choices are all 0.
        auto choose = [rest = number](int of) mutable { return std::exchange(rest, rest / of) % of; };
        Case c;
        for (Fate& fate : c.fates) fate = Fate(choose(3));
        c.cids[1] = 5 + choose(2);
        c.ok = std::array{"never", "before", "after"}[size_t(choose(3))];
        c.refusal = std::array{"msg_send", "rate"}[size_t(choose(2))];
        // Values 0 to 5 are three moments in two channels each, and 6 gives phoneAt 3, never. A
        // channel makes no difference there, so seven values are enough.
        const int phone = choose(7);
        c.phoneAt = phone / 2;
        c.phoneIn = c.cids[phone % 2];
        const std::multiset<std::string> back = play(c);
        SCOPED_TRACE(seen + ", ok " + c.ok + ", " + c.refusal + ", second in " + std::to_string(c.cids[1]));
        // A refusal between two messages with other words is ambiguous: both texts return.
        const size_t refusal = seen.find('R');
        // In "ORO" the refusal stands between two messages with other words, and each of these may
        // be the phone's or a changed text. The first comparison is also false if there is no O at
        // all, since npos is not below the position.
        const bool unclear = refusal != seen.npos && seen.find('O') < refusal && seen.find('O', refusal) != seen.npos;
        for (int i : {0, 1}) {
            const size_t came = back.count(words[i]);
            // A refused text has to return exactly once, even in an unclear case. A posted one may
            // return only if the case is unclear, because a doubtful text is better offered again
            // than lost.
            if (c.fates[i] == REFUSED) {
                EXPECT_EQ(came, 1u) << words[i] << " is lost";
            } else if (!unclear) {
                EXPECT_EQ(came, 0u) << words[i] << " was posted";
            }
        }
    }
    g_net.sent = {};
}

// Each changed text looks like a message from the phone, and the service answers in order.
TEST_F(TwoTexts, ARefusedTextIsReturnedBetweenChangedOnes) {
    const auto refuse = [] { receive("error", {{{"ctx", "msg_send"}, {"msg", "No."}}}); };
    // The answers below follow this order: "a" is posted with other words, "b" is refused, "c" is
    // changed, and "d" is refused.
    for (const char* text : {"a", "b", "c", "d"}) sendMessageText(5, text);
    posted(5, "a!");
    refuse();
    posted(5, "c!");
    refuse();
    for (unsigned ms : {2000, 30'000}) {
        for (Text& t : g_outbox) t.since -= ms;
        workOutbox();
        // A fifth text is sent and changed between the two steps, while the older ones may still
        // be undecided. Its message must not be taken for the answer to one of them.
        if (ms == 2000) {
            sendMessageText(5, "e");
            posted(5, "e!");
        }
    }
    std::set<std::string> back;
    for (const Rec& r : unsentRecords()) back.insert(rg(r, "content"));
    // Only the refused texts are demanded. The others may return as well, since their messages
    // could be from the phone.
    EXPECT_TRUE(back.contains("b") && back.contains("d"));
}

// A refused reaction, for example, must not return a text that was carried out or posted with other words.
TEST_F(Composer, ARefusalWithoutARequestReturnsNoPostedText) {
    g_net.sent = noteRequest;
    // The command is answered by "ok", and the other text by a message with changed words. Neither
    // is still waiting when the reaction is refused.
    for (const char* words : {"/ban otto", "well said"}) {
        sendMessageText(5, words);
        if (*words == '/') receive("ok", {{{"ctx", "command"}}});
        else receive("msg", {{{"cid", "5"}, {"mid", "100"}, {"uid", "1"}, {"content", "**** said"}}});
        for (Text& t : g_outbox) t.since -= 2000;
        // This makes the reaction the newest request, so the refusal with "rate" belongs to it and
        // not to the text.
        g_net.send(Pkt("react").s("mid", 9).s("emoji", "x").s("on", 1));
        receive("error", {{{"ctx", "rate"}, {"msg", "Slow down."}}});
        pause();
        EXPECT_EQ(text(), "") << words;
        forgetRequests();
    }
    g_net.sent = {};
}

TEST_F(Composer, ARefusedTextThatIsSentAgainIsReturnedOnce) {
    int mid = 100;
    const auto posted = [&](const char* words) {
        receive("msg", {{{"cid", "5"}, {"mid", std::to_string(++mid)}, {"uid", "1"}, {"content", words}}});
    };
    sendMessageText(5, "well said");
    posted("**** said");
    sendMessageText(5, "ok");
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slow down."}}});
    // The same words again. Their message settles only this second text, and must neither hide the
    // refused one nor return it twice.
    sendMessageText(5, "ok");
    posted("ok");
    // The steps add up to 30 seconds, and the outbox gets a chance to decide after each.
    for (unsigned ms : {2000, 28'000}) {
        for (Text& t : g_outbox) t.since -= ms;
        workOutbox();
    }
    const std::vector<Rec> back = unsentRecords();
    ASSERT_EQ(back.size(), 1u);
    EXPECT_EQ(rg(back[0], "content"), "ok");
}

// The user keeps typing without looking, immediately or after a pause.
TEST_F(Composer, ARefusedTextDoesNotMixWithTheNextOne) {
    // Without the pause the next text is typed immediately after the refusal. With it, the program
    // has time to react first, and still may not leave "slow two" in front of the new words.
    for (bool pauses : {false, true}) {
        type("slow two");
        key(VK_RETURN);
        receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
        if (pauses) pause();
        else frame();
        type("slow three");
        // Empties the list of packets, so that the first one read below is the one for "slow
        // three".
        sent();
        key(VK_RETURN);
        EXPECT_EQ(sent("msg_send").at(0).g("content"), "slow three");
        receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
        // The up key fetches the refused texts with the newest first. The field is cleared after
        // each, since the next key press is meant for an empty one.
        for (const char* words : {"slow three", "slow two"}) {
            key(VK_UP);
            EXPECT_EQ(text(), words);
            fset(FIELD_COMPOSER, L"");
        }
    }
    g_channels[5].slow = 10;
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"ts", std::to_string(serviceNow() * 1000)}}});
    sent();
    type("four");
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    EXPECT_EQ(text(), "four") << "it would be refused";
    EXPECT_TRUE(toasted("Slowmode is on"));
    // Moves my last message back by 10,000 ms, the whole 10 seconds of the slow mode, so the same
    // text may go out.
    g_chan[5].msgs.back().ts -= 10'000;
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_send").size(), 1u);
}

TEST_F(Composer, PendingTextIsShownAboveTheComposer) {
    g_net.state = NET_DOWN;
    type("I come at six");
    key(VK_RETURN);
    EXPECT_EQ(text(), "");
    frame();
    EXPECT_FALSE(shows("I come at six")) << "most texts are posted immediately";
    // The nonce also serves as the time of writing in milliseconds, so a smaller one makes the
    // text look older. After 2 seconds it is shown as waiting.
    g_outbox.back().nonce -= 2000;
    frame();
    EXPECT_TRUE(shows("Not posted yet: I come at six"));
    picture("composer-waits");
    // The field is in use when the old text is given up, so that text appears above it, and the
    // new one survives the change of channels.
    type("a newer one");
    g_outbox.back().nonce -= 120'000; // the connection is back after two minutes
    g_net.state = NET_UP;
    workOutbox();
    frame();
    EXPECT_TRUE(shows("Not sent: I come at six"));
    selectChannel(6);
    selectChannel(5);
    EXPECT_EQ(text(), "a newer one");
}

// A double click discards one text, and not the next one as well.
TEST_F(Composer, DiscardingRemovesOneUnsentTextWithItsFiles) {
    Folder folder;
    folder.write("notes.txt", "notes");
    addPendingFile(W(folder / "notes.txt"));
    key(VK_RETURN);
    // This draft has to survive everything below, as discarding concerns only the texts that were
    // not sent.
    type("half a message");
    uploadCancel();
    sendMessageText(5, "at six");
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    frame();
    const auto line = find("Not sent: notes.txt  \u00B7  at six");
    ASSERT_TRUE(line) << textsIn(ANYWHERE);
    const POINT discard{g_f[FIELD_COMPOSER].curRect.right + px(147), middle(*line).y};
    // After the first click the next unsent text takes the same line, so the second click lands on
    // its button and must do nothing.
    doubleClick(discard, [] {});
    EXPECT_EQ(notSent(), "Not sent: at six");
    // Starts the program again from what it has saved. The discarded text must not come back with
    // it.
    nextRun(5, "");
    selectChannel(5);
    frame();
    EXPECT_EQ(notSent(), "Not sent: at six");
    click(discard);
    EXPECT_EQ(notSent(), "");
    EXPECT_EQ(text(), "half a message");
    EXPECT_TRUE(g_pending.empty());
}

TEST_F(Composer, ReturnedTextsKeepTheirOrderAfterSwitchingChannels) {
    g_net.state = NET_DOWN;
    for (const char* text : {"alpha", "beta", "gamma"}) {
        type(text);
        key(VK_RETURN);
    }
    // Ten minutes is too old to post without asking, so all three texts return when the connection
    // is back.
    for (Text& t : g_outbox) t.nonce -= 600'000;
    g_net.state = NET_UP;
    workOutbox();
    for (const char* text : {"alpha", "beta", "gamma"}) {
        EXPECT_EQ(resumed(), text);
        selectChannel(6);
        selectChannel(5);
        // The name of the class is needed here, because the loop variable hides the method text().
        EXPECT_EQ(Composer::text(), text);
        fset(FIELD_COMPOSER, L"");
    }
}

// A GIF was chosen and not typed, so its address must not appear in the composer.
TEST_F(Composer, ARefusedGifReplyIsNotPutIntoTheComposer) {
    receive("msg", {{{"cid", "5"}, {"mid", "9"}, {"uid", "2"}, {"content", "How was it?"}}});
    startReply(9);
    // The last argument marks a GIF. Unlike a refused typed text it isn't returned, and only the
    // toast tells what happened. The reply ends with the sending.
    sendMessageText(5, "https://example.org/boat.gif", true);
    EXPECT_EQ(sent("msg_send").at(0).g("reply"), "9");
    EXPECT_EQ(g_replyTo, 0);
    receive("error", {{{"ctx", "msg_send"}, {"msg", "No GIFs here."}}});
    pause();
    EXPECT_EQ(text(), "");
    EXPECT_TRUE(toasted("No GIFs here."));
}

TEST_F(Composer, DeletingTheMessageOfAReplyIsReported) {
    // Tells whether the deletion was reported, and clears the toasts so that an earlier report
    // doesn't count for the next check.
    const auto deleted = [this](const char* mid) {
        receive("msg_del", {{{"cid", "5"}, {"mid", mid}}});
        const bool told = toasted("The message you replied to was deleted.");
        g_toasts.clear();
        return told;
    };
    EXPECT_FALSE(deleted("8"));
    startReply(9);
    type("yes");
    EXPECT_TRUE(deleted("9"));
    // The field still contains "yes", which is now sent as a reply to message 10. The message that
    // comes back names no reply, and that also shows that 10 is gone.
    startReply(10);
    key(VK_RETURN);
    receive("msg", {{{"cid", "5"}, {"mid", "20"}, {"uid", "1"}, {"content", "yes"}}});
    EXPECT_TRUE(toasted("The message you replied to was deleted.")) << "the reply arrived without its message";
}

TEST_F(Composer, AnEditThatChangesNothingIsNotSent) {
    Rec mine{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "at six"}};
    receive("msg", {mine});
    key(VK_UP);
    // The words in the field have not been touched yet, so they follow the correction, and Return
    // then finds nothing to change.
    mine["content"] = "at seven"; // on the phone
    receive("msg_update", {mine});
    EXPECT_EQ(text(), "at seven");
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_edit").empty());
    EXPECT_EQ(g_editing, 0);

    key(VK_UP);
    // Now the edit has words of its own, so the next correction can't simply replace them. The two
    // versions conflict, and the user is asked.
    type(" sharp");
    selectChannel(6);
    mine["content"] = "at eight";
    receive("msg_update", {mine});
    selectChannel(5);
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_edit").empty()) << "it would undo the correction";
    type("Bring tea"); // without looking
    frame();
    EXPECT_EQ(text(), "Bring tea");
    EXPECT_EQ(g_mo.kind, Mo::None);
    // Moves the last key press back far enough that the user no longer counts as writing. Until
    // then no question interrupts the text.
    g_wroteAt -= SENTENCE_MS;
    frame();
    EXPECT_TRUE(shows("at eight"));
    picture("composer-edited-elsewhere");
    // The old edit is sent with its own words, and the text typed meanwhile stays in the field.
    click("Replace");
    EXPECT_EQ(sent("msg_edit").at(0).g("content"), "at seven sharp");
    EXPECT_EQ(text(), "Bring tea");
}

// If the refused edit were resumed with its empty text, the field would look ready for a new
// message, and the next words would overwrite the old one.
TEST_F(Composer, ARefusedEmptyEditDoesNotTakeTheNextMessage) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "at six"}}});
    key(VK_UP);
    fset(FIELD_COMPOSER, L"");
    key(VK_RETURN);
    receive("error", {{{"ctx", "msg_edit"}, {"msg", "An empty message can't be saved."}}});
    pause();
    EXPECT_EQ(g_editing, 0);
}

TEST_F(Composer, EqualTextsAreTreatedAsTwo) {
    type("on my way");
    key(VK_RETURN);
    type("on my way");
    // The program ends while one text is pending and the same words are a draft. Comparing only
    // the words would make one of them disappear.
    nextRun(5, "on my way"); // the first one has no answer yet
    selectChannel(5);
    EXPECT_EQ(text(), "on my way");
    EXPECT_EQ(unsentRecords().size(), 1u);
}

// The connection is lost without notice, and a new one is made.
TEST_F(Composer, LostTextsArePostedInOrderOrReturned) {
    const std::string may = std::to_string(0x3CFE01);
    const Rec harbour{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}};
    const Rec dev{{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}};
    const Rec other{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "random"}, {"type", "text"}, {"perms", may}};
    // In the first round the lost texts are still recent and are posted again. In the second they
    // are ten minutes old and return as drafts.
    for (bool late : {false, true}) {
        for (const char* words : {"I come at six", "Bring the key"}) {
            type(words);
            key(VK_RETURN);
        }
        const std::vector<Pkt> lost = sent("msg_send");
        ASSERT_EQ(lost.size(), 2u);
        EXPECT_NE(lost[0].g("nonce"), lost[1].g("nonce"));
        stopWaiting(); // connected again, but the records haven't arrived
        type("Hurry");
        key(VK_RETURN);
        EXPECT_TRUE(sent("msg_send").empty()) << "it would be posted before the lost texts";
        selectChannel(6);
        receive("ready", {harbour, dev, other});
        if (late) // the computer slept meanwhile
            for (Text& text : g_outbox) text.nonce -= 600'000;
        // One page is for the open channel 6, and the other for channel 5, where the waiting texts
        // must be compared with what was posted.
        EXPECT_EQ(sent("history").size(), 2u);
        selectChannel(5);
        type("See you");
        key(VK_RETURN);
        EXPECT_TRUE(sent("msg_send").empty()) << "the earlier texts must be posted first";
        selectChannel(6);
        // The page contains none of my texts and no older page exists, so they were certainly not
        // posted and may be sent again.
        receive("history", {{{"cid", "5"}, {"more", "0"}},
                            {{"cid", "5"}, {"mid", "90"}, {"uid", "2"}, {"content", "much was said"}}});
        std::string texts;
        for (const Pkt& p : sent("msg_send")) {
            texts += p.g("content") + "|";
            // A repeated text keeps the nonce of its first sending and doesn't get a new one.
            if (p.g("content") == lost[0].g("content")) { EXPECT_EQ(p.g("nonce"), lost[0].g("nonce")); }
        }
        // "See you" was written after the long sleep, so it is posted in both rounds. The recent
        // texts go out before it, in the order in which they were typed.
        EXPECT_EQ(texts, late ? "See you|" : "I come at six|Bring the key|Hurry|See you|");
        EXPECT_EQ(toasted("Your message is saved as a draft in #dev."), late);
        selectChannel(5);
        EXPECT_EQ(resumed(), late ? "I come at six" : "");
        g_outbox.clear();
    }
}

// A text that was lost is sent again later than one that was written after it in another channel.
TEST_F(Composer, ARefusalReturnsTheTextThatWasSentFirst) {
    const std::string may = std::to_string(0x3CFE01);
    sendMessageText(5, "lost");
    // Marks the records as outdated, as after a new connection, so that "ready" replaces them and
    // "lost" waits for the page of its channel.
    g_recordsOutdated = true;
    receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}},
                      {{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "random"}, {"type", "text"}, {"perms", may}}});
    sendMessageText(6, "refused");
    receive("history", {{{"cid", "5"}, {"more", "0"}}});
    g_net.silent = true; // for a moment
    workOutbox();
    g_net.silent = false;
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slow down."}}});
    ASSERT_EQ(g_outbox.size(), 1u);
    // "refused" went out before "lost" was repeated, so the error belongs to it, and "lost" goes
    // on waiting.
    EXPECT_EQ(g_outbox[0].content, "lost");
}

TEST_F(Composer, AReactionDoesNotCountAsTheAnswerToAnEdit) {
    Rec mine{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}};
    receive("msg", {mine});
    editLastOwn();
    type(" and new");
    key(VK_RETURN);
    // The string is in two parts because the 2 would otherwise be read as a digit of the escape
    // before it.
    mine["rx"] = "x\x1F"
                 "2";
    // This update has a new reaction but still the old content, so the edit stays unanswered, and
    // its refusal can return the new words.
    receive("msg_update", {mine});
    receive("error", {{{"ctx", "msg_edit"}, {"msg", "No."}}});
    key(VK_UP);
    EXPECT_EQ(text(), "old and new");
}

// The connection was lost. The last message may be this text, changed by the service, or may have been written on the
// phone; or the text is further up, on an older page.
TEST_F(Composer, TextThatMayHaveBeenPostedIsReturned) {
    const struct {
        // `posted` is my last message on the page, and if it is empty the message is from somebody
        // else. `more` is "1" if older pages exist. `known` says that the text was recognised as
        // posted, which needs the same words.
        const char *sent, *posted, *more;
        bool known;
    } cases[] = {{"see you at eight", "see you at eight", "1", true},
                 {"what the heck is this", "what the **** is this", "0", false},
                 {"train to Ulm at 8", "train to Ulm at 9", "0", false},
                 {"Bring the tent please", "", "1", false},
                 {"/roll 6", "", "0", false}};
    const std::string may = std::to_string(0x3CFE01);
    for (int mid = 100; const auto& c : cases) {
        mid += 10; // others wrote, too
        type(c.sent);
        key(VK_RETURN);
        sent();
        stopWaiting();
        receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                          {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}}});
        const char* author = *c.posted ? "1" : "2";
        receive("history", {{{"cid", "5"}, {"more", c.more}},
                            {{"cid", "5"}, {"mid", std::to_string(++mid)}, {"uid", author}, {"content", c.posted}}});
        // Nothing is sent again in any case: the text is either recognised or doubtful, and a
        // doubtful one goes back to the user instead of appearing twice.
        EXPECT_TRUE(sent("msg_send").empty()) << c.sent;
        EXPECT_TRUE(g_outbox.empty()) << c.sent;
        EXPECT_EQ(resumed(), c.known ? "" : c.sent);
        EXPECT_EQ(toasted("Your message is saved as a draft in #dev. It may have been posted."), !c.known) << c.sent;
        g_toasts.clear();
        fset(FIELD_COMPOSER, L"");
    }
    type("Ok");
    receive("msg", {{{"cid", "5"}, {"mid", "200"}, {"uid", "1"}, {"content", "Ok"}}});
    EXPECT_EQ(text(), "Ok") << "the posted one was sent from another device";
}

TEST_F(Composer, TextTimeoutWaitsWhileAPictureArrivesFirst) {
    type("Bring the tent");
    key(VK_RETURN);
    for (const bool thin : {true, false}) {
        // With the last answered ping as old as the text, the text stays in the outbox. With 0 the
        // same waiting time ends it.
        g_net.answeredPing = thin ? GetTickCount() - 40000 : 0;
        g_outbox.back().since -= 40000;
        workOutbox();
        EXPECT_EQ(g_outbox.size(), thin ? 1u : 0u);
    }
    g_toasts.clear();
    fset(FIELD_COMPOSER, L"");
}

// The phone writes in the same channel, and others react to those messages.
TEST_F(Composer, OnlyTextsSentFromThisDeviceCountAsPosted) {
    const auto told = [this](const char* type, const char* mid, const char* content) {
        receive(type, {{{"cid", "5"}, {"mid", mid}, {"uid", "1"}, {"content", content}}});
    };
    told("msg", "40", "Ok");
    type("Ok");
    key(VK_RETURN);
    // A reaction to the older message repeats its words. It has the same id as before, so it can't
    // be the answer to the text that was just sent.
    told("msg_update", "40", "Ok");
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    told("msg_update", "40", "Ok");
    EXPECT_EQ(resumed(), "Ok") << "it was refused";
    key(VK_RETURN);
    told("msg", "41", "Ok");
    // This text is typed but not sent, so the equal message must be from the phone, and the draft
    // stays.
    type("see you");
    told("msg", "42", "see you");
    EXPECT_EQ(text(), "see you");
    fset(FIELD_COMPOSER, L"/etc/fstab is wrong"); // not a command
    key(VK_RETURN);
    told("msg", "43", "/etc/fstab is wrong");
    EXPECT_FALSE(waitsInOutbox(5));
    fset(FIELD_COMPOSER, L"On my way");
    key(VK_RETURN);
    told("msg", "44", "Wait for me");
    // Other words may be a changed text or a message from the phone. The text keeps waiting,
    // because giving it up could lose it.
    EXPECT_TRUE(waitsInOutbox(5)) << "it may never have arrived";
}

TEST_F(Composer, TextChangedByTheServiceIsNotPostedTwiceAfterALostConnection) {
    const auto mine = [](const char* mid, const char* content) {
        return Rec{{"cid", "5"}, {"mid", mid}, {"uid", "1"}, {"content", content}};
    };
    for (const char* words : {"what the heck", "see you"}) {
        type(words);
        key(VK_RETURN);
    }
    receive("msg", {mine("50", "what the ****")});
    // The second text is answered with its exact words, and answers come in order, so the changed
    // message before it was the first text.
    receive("msg", {mine("51", "see you")});
    sent();
    g_recordsOutdated = true;
    receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"type", "text"}, {"perms", "8388607"}}});
    receive("history", {{{"cid", "5"}}, mine("50", "what the ****"), mine("51", "see you")});
    EXPECT_TRUE(sent("msg_send").empty());
}

// The first connection was lost between "ok" and the message.
TEST_F(Composer, ATextThatIsSentAgainNeedsANewAnswer) {
    sendMessageText(5, "see you");
    receive("ok", {{{"ctx", "msg_send"}}});
    g_recordsOutdated = true;
    receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"type", "text"}, {"perms", "8388607"}}});
    receive("history", {{{"cid", "5"}, {"more", "0"}}});
    // The page doesn't contain the text, so it went out a second time. The "ok" belonged to the
    // first sending and must not count for this one.
    EXPECT_EQ(sent("msg_send").size(), 2u);
    for (Text& t : g_outbox) t.since -= 30'000;
    workOutbox();
    // No answer came within 30 seconds, so nobody knows whether it was posted. "Maybe" separates
    // this from a refusal, and both kinds remain distinct after the restart.
    EXPECT_EQ(notSent(), "Maybe not sent: see you");
    nextRun(5, "");
    selectChannel(5);
    sendMessageText(5, "at six");
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    EXPECT_EQ(notSent(), "Maybe not sent: see you      Not sent: at six");
}

TEST_F(Composer, AfterALostConnectionTheLastOfTwoEditsWins) {
    const std::string may = std::to_string(0x3CFE01);
    Msg mine;
    mine.mid = 40;
    mine.uid = 1;
    mine.content = "at six";
    g_chan[5].msgs = {mine};
    for (const wchar_t* words : {L"at seven", L"at eight"}) {
        startEdit(40, "at six");
        fset(FIELD_COMPOSER, words);
        key(VK_RETURN);
    }
    EXPECT_EQ(sent("msg_edit").size(), 2u);
    g_recordsOutdated = true;
    receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}}});
    // Both edits are repeated in their order. The other way round, the message would end as "at
    // seven".
    const std::vector<Pkt> again = sent("msg_edit");
    ASSERT_EQ(again.size(), 2u);
    EXPECT_EQ(again[1].g("content"), "at eight");
}

// The connection was lost after the text had arrived, and the phone has deleted it.
TEST_F(Composer, ATextDeletedMeanwhileIsNotPostedAgain) {
    const std::string may = std::to_string(0x3CFE01);
    const struct {
        const char *read, *there; // `read`: last message read on the phone; `there`: which of the two texts is left
        size_t posted;
    } cases[] = {{"0", "", 2}, {"42", "", 0}, {"44", "See you", 0}};
    for (const auto& c : cases) {
        for (const char* words : {"the key is 1234", "See you"}) {
            type(words);
            key(VK_RETURN);
        }
        sent();
        Rec dev{{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}};
        // Nothing read: both texts are posted again. With 42 read and an empty page, a message was
        // there and is gone, so it may have been one of them. With 44 the second text is still
        // there and the first isn't. In both latter cases nothing may be repeated.
        dev["ack"] = c.read;
        g_recordsOutdated = true;
        receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}}, dev});
        std::vector<Rec> page{{{"cid", "5"}, {"more", "0"}}};
        if (*c.there) page.push_back({{"cid", "5"}, {"mid", c.read}, {"uid", "1"}, {"content", c.there}});
        receive("history", page);
        EXPECT_EQ(sent("msg_send").size(), c.posted) << c.read << c.there;
        EXPECT_EQ(toasted("Your message is saved as a draft in #dev. It may have been posted."), !c.posted);
        g_me.id = 0; // the next case starts without drafts
        unsentSignedOut();
        g_me.id = 1;
        composerFollows();
    }
}

// New conversations are begun from profile cards. They open immediately, and receive what is typed next.
TEST_F(Composer, TextsOfANewConversationWaitForItsRealId) {
    g_net.sent = noteRequest;
    auto write = [this](long long uid, const std::string& words) {
        static LONG x = 100;
        openProfileCard(uid, 7, {x, 100, ++x, 120}); // at the same place it would count as a second click
        g_overlays.back()->takesText = true;
        SetFocus(g_hwnd);
        frame();
        MainWindow::type(words);
    };
    auto record = [](const char* cid, const char* peer) {
        receive("sync", {{{"k", "c"}, {"cid", cid}, {"type", "dm"}, {"peer", peer}, {"last", "900"}}});
    };
    auto contents = [] {
        std::string all;
        for (const Pkt& p : sent("msg_send")) all += p.g("cid") + p.g("content") + "|";
        return all;
    };
    write(2, "half");
    // The words "half" are not sent when the card closes, and the next card for the same person
    // continues them.
    SendMessageW(g_hwnd, WM_MOUSEWHEEL, MAKEWPARAM(0, 120), MAKELPARAM(5, 5)); // the card closes
    write(2, " a word\n");
    EXPECT_EQ(g_selGuild, 0);
    // The conversation still has a temporary id. These words and the keyboard's target have to
    // move to the real one without interrupting the typing.
    type("and more");
    const KeyTarget writes = keyTarget();
    write(3, "for alma\n");
    EXPECT_EQ(contents(), "");
    record("71", "3"); // the later request is answered first
    record("70", "2");
    // Each text leaves when its own conversation gets an id, so the one for user 3 is first
    // although it was written later.
    EXPECT_EQ(contents(), "71for alma|70half a word|");
    EXPECT_EQ(g_selChan, 71);
    selectChannel(70);
    EXPECT_EQ(text(), "and more");
    frame();
    EXPECT_EQ(keyTarget(), writes);
    // The map is sorted and temporary ids are negative, so 5 as the smallest key proves that they
    // are gone.
    EXPECT_EQ(g_channels.begin()->first, 5); // no channel with the temporary id is left

    g_users[4].name = "odo";
    write(4, "any news?\n");
    EXPECT_EQ(sent("dm_open").size(), 1u);
    receive("error", {{{"ctx", "dm_open"}, {"msg", "Friends only."}}});
    EXPECT_TRUE(toasted("Friends only."));
    EXPECT_EQ(resumed(), "any news?");
    const std::vector<Rec> records = unsentRecords();
    // Return doesn't send the text to the temporary id, but asks for the conversation again.
    key(VK_RETURN);
    EXPECT_EQ(sent("dm_open").size(), 1u);

    g_me.id = 0; // another run, where the service already has that conversation
    unsentSignedOut();
    g_me.id = 1;
    // The temporary id is the negative id of the user. Without this channel the saved text has to
    // find its conversation through the person.
    g_channels.erase(-4);
    record("72", "4");
    unsentFromRecords(records);
    selectChannel(72);
    EXPECT_EQ(text(), "any news?");
    EXPECT_EQ(contents(), "");
    g_net.sent = {};
    forgetRequests();
}

// The service was busy, or the user has no permission to read the history: new messages must show in any case.
TEST_F(Composer, ARefusedFirstPageIsRequestedWhenTheChannelOpensAgain) {
    g_chan[6] = {};
    // The values are the number of equal toasts after each visit: the second refusal doesn't add
    // another. They are long to match the type of the count.
    for (long notices : {1, 1}) {
        selectChannel(6);
        frame();
        EXPECT_EQ(sent("history").size(), 1u);
        receive("error", {{{"ctx", "history"}, {"msg", "Slow down."}}});
        // Even five seconds later the timer doesn't repeat the request. Only opening the channel
        // again does, which is why the loop leaves it at its end.
        g_chan[6].askedAt -= 5000;
        onTimer(TIMER_SECOND);
        EXPECT_TRUE(sent("history").empty());
        EXPECT_TRUE(chanStateOf(6).loaded);
        EXPECT_EQ(std::ranges::count(g_toasts, L"Slow down.", &Toast::text), notices);
        selectChannel(5);
    }
}

TEST_F(Composer, SuccessIsReportedOnlyAfterItsAnswer) {
    g_guilds[7].owner = 1;
    g_members[7][2].lk = true;
    const Rec said{{"cid", "5"}, {"mid", "50"}, {"uid", "2"}, {"ts", "1790000000000"}, {"content", "hello"}};
    Rec done = said;
    done["pin"] = "1";
    receive("msg", {said});
    const struct {
        std::function<void()> ask;
        const char *ctx, *success;
        // What the service sends on success: for pinning it is the changed message itself, and for
        // the other case an "ok".
        std::function<void()> answer;
    } cases[] = {
        {[] { setPinned(50, true); }, "pin", "Message pinned", [&] { receive("msg_update", {done}); }},
        {[this] { memberMenu(7, 2), frame(), click("Unban alba"); }, "unban", "Unbanned alba",
         [] {
             receive("ok", {{{"ctx", "unban"}}});
         }},
    };
    for (const auto& c : cases) {
        // The refusal is tried first, because after a success the message would already be pinned.
        for (bool allowed : {false, true}) {
            g_toasts.clear();
            c.ask();
            EXPECT_TRUE(g_toasts.empty()) << c.success;
            if (allowed) c.answer();
            else receive("error", {{{"ctx", c.ctx}, {"msg", "You may not."}}});
            // One toast in both cases, so a refusal shows neither a success beside it nor the same
            // reason twice.
            EXPECT_EQ(g_toasts.size(), 1u) << c.success;
            EXPECT_EQ(toasted(c.success), allowed);
        }
    }
}

TEST_F(Composer, ARefusedInviteShowsTheReasonInItsCard) {
    receive("msg", {{{"cid", "5"},
                     {"mid", "50"},
                     {"uid", "2"},
                     {"ts", "1790000000000"},
                     {"content", std::string("https://") + SERVICE_WEB + "/invite/tomatoes"}}});
    frame();
    // Drawing the card requests its details. The frame after the refusal draws it again and must
    // not repeat the request.
    EXPECT_EQ(sent("invite_info").size(), 1u);
    receive("error", {{{"ctx", "invite_info"}, {"msg", "Slow down."}}});
    frame();
    EXPECT_TRUE(shows("Slow down."));
    EXPECT_TRUE(g_toasts.empty());
    EXPECT_TRUE(sent("invite_info").empty());
    // Makes the refusal 61 seconds old, after which drawing the card may ask again.
    g_invites["tomatoes"].at -= 61000;
    frame();
    EXPECT_EQ(sent("invite_info").size(), 1u); // refused, but not known to be invalid
}
