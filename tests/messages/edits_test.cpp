// Edits that were refused or left unfinished are kept, and never mix with the next message.
#include "messages/composer.h"

#include <random>

#include "messages/notices.h"
#include "messages/view/jumps.h"
#include "modals/actions.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "store/account.h"
#include "ui/writing.h"

// A user who writes, edits, replies and switches channels at random, and begins the next message without looking at
// what the composer contains. The service refuses at random, and the user's phone edits the same messages. Each word
// has the letter of the message that it was typed for, and a number: "c17".
struct HastyWriter : Composer {
    // Seeded anew in play(), so a seed that fails gives the same rolls again. The rolls are used
    // through a plain remainder, without library distributions.
    std::mt19937 dice;
    std::deque<Pkt> asked;                     // requests without an answer yet; the service answers in order
    std::map<long long, std::string> messages; // as the service has them; odd ids in channel 5, even ones in 6
    std::map<char, long long> home;            // the message with the words of that letter; 0: a new one
    // In the end each typed word has to be in done or among the stored texts.
    std::set<std::string> typed, done;         // done: posted once, or discarded with Esc
    std::set<char> gone;                       // letters of new messages that were sent and have not returned
    char letter = 0, lastLetter = 0;           // 0: the next word begins a new message, as the user believes
    // Both counters run on over all seeds, so no word and no new id occurs twice. Ids 1 and 2
    // belong to the other user's messages.
    long long words = 0, newest = 2;
    std::string story;

    bool chance(unsigned percent) { return dice() % 100 < percent; }
    // Splits at each character that isn't a digit: "c17d2" gives "c17" and "d2". A character
    // without digits behind it, such as a space or "?", is skipped, so texts need no separators.
    static std::set<std::string> wordsIn(const std::string& text) {
        std::set<std::string> all;
        for (size_t i = 0, end; i < text.size(); i = end) {
            end = std::min(text.find_first_not_of("0123456789", i + 1), text.size());
            if (end > i + 1) all.insert(text.substr(i, end - i));
        }
        return all;
    }

    // Changes the service's copy and tells the program about it. The channel follows from the id:
    // 10 is in channel 6, 11 in channel 5.
    void say(const char* type, long long mid, const std::string& content) {
        story += std::string(" [") + type + " " + content + "]";
        messages[mid] = content;
        receive(type,
                {{{"cid", mid % 2 ? "5" : "6"}, {"mid", std::to_string(mid)}, {"uid", "1"}, {"content", content}}});
    }
    void answer(const Pkt& p) {
        const bool edit = p.type == "msg_edit";
        // Half of the edits and a fifth of the new messages are refused. A refusal changes neither
        // home nor done, so the program has to keep the words.
        if (chance(edit ? 50 : 20)) {
            story += " [refused " + p.g("content") + "]";
            return receive("error", {{{"ctx", p.type}, {"msg", "Slow down."}}});
        }
        // newest stays even and grows by two. After 2 comes 4, which gives id 5 for channel 5 and
        // id 4 for channel 6.
        const long long mid = edit ? toI(p.g("mid")) : (newest += 2) + (p.g("cid") == "5");
        for (const std::string& word : wordsIn(p.g("content"))) {
            // From now on words with this letter may only be sent as an edit of this message,
            // which serve() checks.
            home[word[0]] = mid;
            done.insert(word);
        }
        say(edit ? "msg_update" : "msg", mid, p.g("content"));
    }
    // Gathers what was sent, then answers one request at a time until the dice stop it. With 100
    // percent it goes on until no request is left, including those that an answer sets off.
    void serve(unsigned percent) {
        for (;;) {
            for (Text& t : g_outbox) t.since--; // so that no two texts are sent at the same moment
            for (const Pkt& p : sent()) {
                if (p.type != "msg_send" && p.type != "msg_edit") continue;
                const std::set<std::string> all = wordsIn(p.g("content"));
                for (const std::string& word : all) // 0: a new message with new words
                    EXPECT_EQ(home[word[0]], toI(p.g("mid"))) << "in " << p.g("content") << " after" << story;
                // A letter in gone was posted and not seen again since. One text may hold only
                // such letters or none of them, or else a refused message has been joined with a
                // new one.
                const auto wasSent = [&](const std::string& word) { return gone.contains(word[0]); };
                EXPECT_TRUE(std::ranges::none_of(all, wasSent) || std::ranges::all_of(all, wasSent))
                    << p.g("content") << " joins a refused message and a new one after" << story;
                if (p.type == "msg_send")
                    for (const std::string& word : all) gone.insert(word[0]);
                asked.push_back(p);
            }
            g_net.queuedBytes = 0;
            if (asked.empty() || !chance(percent)) return;
            // The request is copied because removing it from the queue would destroy what a
            // reference points to, and the answer still needs it.
            const Pkt first = asked.front();
            asked.pop_front();
            answer(first);
        }
    }
    // Lets time pass by moving the timestamps back, then does what waits for it: first the outbox,
    // then the draft of the open channel.
    void pass(unsigned ms) {
        g_typedAt -= ms;
        for (Text& t : g_outbox) t.since -= ms;
        workOutbox();
        giveDraftBack(g_selChan); // as each frame does
    }

    // The user reads the composer. The next word continues the text that is there, and its letters
    // no longer count as gone, since the user knows that they have returned.
    void look() {
        letter = text().empty() ? '\0' : text()[0];
        for (const std::string& word : wordsIn(text())) gone.erase(word[0]);
    }
    void press(int vk) {
        story += vk == VK_RETURN ? " ENTER" : " ESC";
        // Escape outside of an edit is skipped, so no plain text is counted as discarded.
        if (vk == VK_ESCAPE && !g_editing) return;
        // The words are noted before the key is pressed, because Escape empties the field.
        if (vk == VK_ESCAPE) done.merge(wordsIn(text()));
        key(vk);
        g_wroteAt -= SENTENCE_MS;
        offerStranded();
        // The callback is copied before the call, so it stays alive even if it closes the dialog
        // that owns it.
        if (g_mo.kind == Mo::Confirm) std::function(g_mo.onConfirm)(); // confirms to replace what the phone has written
        // The user now believes that the composer is empty and doesn't check. If old words had
        // returned unasked, the next word would join them and serve() would notice.
        letter = 0;
    }
    void write() {
        // Each new message takes the next letter. A game has 25 steps and each writes at most one
        // word, so the letters end at "y" at the latest.
        if (!letter) letter = lastLetter = lastLetter ? char(lastLetter + 1) : 'a';
        const std::string word = letter + std::to_string(++words);
        story += " " + word;
        typed.insert(word);
        type(word);
        // In the other 30 percent the text stays open, so later words, refusals and channel
        // switches meet an unfinished text.
        if (chance(70)) press(VK_RETURN);
    }
    void act() {
        const auto some = messages.empty() ? messages.end() : std::next(messages.begin(), dice() % messages.size());
        const bool here = some != messages.end() && some->first % 2 == g_selChan % 2;
        // For steps after which the user looks at the composer. Steps that don't use it leave the
        // user with an outdated belief.
        const auto tell = [&](const char* step) {
            story += step;
            look();
        };
        // Numbers 9 to 11 fall to the default, so a quarter of the steps write.
        switch (dice() % 12) {
        case 0: return press(VK_ESCAPE);
        case 1:
            // Up fetches a message only from an empty composer, so it is left out otherwise.
            if (!text().empty()) return;
            key(VK_UP);
            return tell(" UP");
        case 2:
            if (!here) return;
            startEdit(some->first, some->second);
            return tell(" PENCIL");
        // Gives 1 in channel 5 and 2 in channel 6, the other user's messages from play().
        case 3: startReply(g_selChan - 4); return tell(" REPLY");
        case 4: selectChannel(11 - g_selChan); return tell(" ELSEWHERE");
        // 11 minus the channel switches between 5 and 6.
        case 5:
            // The phone leaves only the first letter and a 0. Typed words count from 1, so "c0"
            // can't be mistaken for one of them, but still has the letter of its message.
            if (here) say("msg_update", some->first, some->second.substr(0, 1) + "0"); // on the phone
            return;
        case 6: return pass(1000);
        case 7: // to reply to its message
            openChannel(11 - g_selChan);
            story += " NOTICE";
            // The user starts a reply without looking, so an unfinished edit must not be waiting
            // in the field of this channel.
            letter = 0;
            return;
        case 8: resumed(); return tell(" CLICK"); // on the row of unsent texts
        default: return write();
        }
    }
    void play(unsigned seed) {
        SCOPED_TRACE(seed);
        dice.seed(seed);
        for (const char* cid : {"5", "6"}) // a message of another user, to reply to
            receive("msg", {{{"cid", cid}, {"mid", *cid == '5' ? "1" : "2"}, {"uid", "2"}, {"content", "?"}}});
        for (int i = 0; i < 25; i++) {
            act();
            serve(40);
        }
        // Everything is answered and 50 seconds pass in five rounds, so what is left over
        // afterwards is truly unsent and no longer on its way.
        for (int i = 0; i < 5; i++) {
            serve(100);
            pass(10'000);
        }

        long long edit = 0;
        // Collects what the user can find: the texts offered in both channels and the one in the
        // composer.
        const auto shown = wordsIn(U(whatWaits(5, edit) + whatWaits(6, edit)) + text());
        std::set<std::string> kept;
        for (const Rec& r : unsentRecords())
            for (const std::string& word : wordsIn(rg(r, "content"))) {
                kept.insert(word);
                // A kept edit also has to be visible somewhere, because otherwise the user
                // wouldn't learn of it. For other texts it is enough here that they are stored.
                EXPECT_TRUE(rg(r, "editing") == "0" || shown.contains(word)) << word << story;
            }
        // No word may vanish: it was posted, discarded with Escape, or is still stored.
        for (const std::string& word : typed) EXPECT_TRUE(done.contains(word) || kept.contains(word)) << word << story;

        g_me.id = 0; // the next run starts without drafts
        unsentSignedOut();
        g_me.id = 1;
        composerFollows();
        forgetRequests();
        for (int cid : {5, 6}) g_chan[cid].msgs.clear();
        messages.clear();
        home.clear();
        typed.clear();
        done.clear();
        gone.clear();
        story.clear();
        letter = lastLetter = 0;
    }
};

TEST_F(HastyWriter, MessagesAndEditsNeverMixAndNoWordIsLost) {
    // Stops at the first seed that fails, so the output holds one story and the seed to replay it.
    for (unsigned seed = 0; seed < 500 && !HasFailure(); seed++) play(seed);
}

// The service refuses the edit while the user is busy with something else.
TEST_F(Composer, ARefusedEditIsOfferedAboveTheComposer) {
    const std::string may = std::to_string(0x3CFE01);
    const Rec mine{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "at six"}};
    // Loads the channel anew after a lost connection or a new sign-in. The message still reads "at
    // six", so the edit has not been applied.
    const auto connect = [&] {
        receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                          {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}}});
        receive("history", {{{"cid", "5"}, {"more", "0"}}, mine});
    };
    const auto refuse = [] { receive("error", {{{"ctx", "msg_edit"}, {"msg", "Slow down."}}}); };
    // The refusal meets the user in four situations, and the same steps below have to work after
    // each of them.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"the user keeps writing", [&] { refuse(); }},
        {"the user is in another channel", [&] { selectChannel(6), refuse(), selectChannel(5); }},
        {"the connection was lost", [&] { g_recordsOutdated = true, connect(), refuse(); }},
        {"the user signs out and in",
         [&] {
             g_token = "T";
             refuse();
             receive("logged_out");
             receive("auth_ok", {{{"uid", "1"}, {"name", "moss"}, {"token", "T"}}});
             connect();
             selectChannel(5);
         }},
    };
    receive("msg", {mine});
    for (const auto& [what, happens] : cases) {
        SCOPED_TRACE(what);
        key(VK_UP);
        type(" sharp");
        key(VK_RETURN);
        happens();
        pause();
        // Even after a pause the refused words stay out of the field, so "Bring tea" begins a text
        // of its own.
        EXPECT_EQ(text(), "");
        type("Bring tea");
        frame();
        // The click puts "Bring tea" aside and opens the edit. Escape discards the edit for good
        // and brings the other text back.
        click("Not sent: at six sharp");
        EXPECT_EQ(text(), "at six sharp");
        key(VK_ESCAPE);
        EXPECT_EQ(text(), "Bring tea");
        frame();
        EXPECT_FALSE(shows("Not sent: at six"));
        fset(FIELD_COMPOSER, L"");
    }
}

// The user is led to a channel with an unfinished edit. What is typed next is a new message, not part of that edit.
TEST_F(Composer, AnUnfinishedEditDoesNotReturnWhenTheChannelOpensByItself) {
    const std::string may = std::to_string(0x3CFE01);
    const Rec server{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}};
    const auto channel = [&](const char* cid) {
        return Rec{{"k", "c"}, {"cid", cid}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}};
    };
    // Each case ends in channel 5 without the user choosing it from the list, so the words left
    // there must not stand ready for typing.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"the other channel was deleted",
         [&] {
             selectChannel(6);
             receive("remove", {{{"k", "c"}, {"cid", "6"}}});
         }},
        {"the other channel was deleted while the connection was lost",
         [&] {
             // Channel 6 is absent from the new list, which has the same effect as its removal.
             selectChannel(6);
             receive("ready", {server, channel("5")});
         }},
        {"a notice leads to a message here", [] { openChannel(5, 10); }},
        {"a search finds something here", [] { selectChannel(6), jumpTo(5, 10); }},
        {"the user writes to the partner from a card",
         [&] {
             // Channel 5 becomes the conversation with user 2, so that openDm() leads to it. The
             // list at the start of each round makes it a text channel again.
             receive("sync", {{{"k", "c"}, {"cid", "5"}, {"gid", "0"}, {"type", "dm"}, {"peer", "2"}}});
             selectChannel(6);
             openDm(2, false);
         }},
    };
    for (const auto& [what, happens] : cases) {
        SCOPED_TRACE(what);
        receive("ready", {server, channel("5"), channel("6")});
        selectChannel(5);
        receive("history", {{{"cid", "5"}, {"more", "0"}}, {{"mid", "10"}, {"uid", "1"}, {"content", "at six"}}});
        startEdit(10, "at six");
        type("!");
        happens();
        EXPECT_EQ(g_selChan, 5);
        EXPECT_EQ(text(), "");
        // The edit was only set aside: it returns when it is asked for. Escape then discards it
        // before the next case.
        EXPECT_TRUE(resumeText(10));
        key(VK_ESCAPE);
    }
}

TEST_F(Composer, ALinkToTheOpenChannelLeavesAnEditAlone) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "at six"}}});
    startEdit(10, "at six");
    type("!");
    // Unlike the notice above, this names no message and the channel is already open, so the edit
    // stays in the field.
    openChannel(5);
    EXPECT_EQ(text(), "at six!");
}

// A user who ends an edit continues immediately with the text that was begun before it.
TEST_F(Composer, ATextRefusedDuringAnEditDoesNotMixWithTheNextOne) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "at six"}}});
    // The text before the edit is empty in one round and "half " in the other. In both it has to
    // return at once when the edit ends, without the refused text in front of it.
    for (const std::string begun : {"", "half "}) {
        for (int ends : {VK_ESCAPE, VK_RETURN}) {
            type("slow two");
            key(VK_RETURN);
            type(begun);
            startEdit(10, "at six");
            type("!");
            // The first message is refused while the field is taken by the edit, so it can't go
            // back there and has to wait.
            receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
            key(ends);
            type("next");
            EXPECT_EQ(text(), begun + "next");
            g_outbox.clear();
            fset(FIELD_COMPOSER, L"");
            // The refused text comes back when it is asked for, now that the field is empty.
            EXPECT_EQ(resumed(), "slow two");
            startEdit(10, "at six");
            key(VK_ESCAPE);
            EXPECT_EQ(text(), "slow two") << "it was in the composer before the edit";
            fset(FIELD_COMPOSER, L"");
            frame();
        }
    }
}

// The connection is lost or the program ends before the service has confirmed exactly these words.
TEST_F(Composer, AnUnconfirmedEditSaysThatItMayHaveBeenPosted) {
    const auto mine = [](const char* mid, const char* words) {
        return Rec{{"cid", "5"}, {"mid", mid}, {"uid", "1"}, {"content", words}};
    };
    // The permissions are the decimal form of the 0x3CFE01 used elsewhere.
    const auto reconnect = [] {
        g_recordsOutdated = true;
        receive("ready",
                {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                 {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", "3997185"}}});
    };
    // Plays a restart within one process. The records are taken first, because signing out as user
    // 0 clears the texts in memory. They are loaded again before the history arrives, which shows
    // what the service has.
    const auto restart = [&](const Rec& shown) {
        const std::vector<Rec> records = unsentRecords();
        g_me.id = 0;
        unsentSignedOut();
        g_me.id = 1;
        composerFollows();
        g_chan[5] = {};
        unsentFromRecords(records);
        receive("history", {{{"cid", "5"}, {"more", "0"}}, shown});
    };
    const struct {
        const char* what;
        std::function<void()> happens;
        // Whether the notice has to admit that the words may have been posted.
        bool perhaps;
    } cases[] = {
        {"changed by the service", [&] { receive("msg_update", {mine("10", "at six.")}), reconnect(); }, true},
        {"offline for two minutes", [&] { g_outbox.back().nonce -= 600'000, reconnect(); }, true},
        {"restarted, and changed by the service", [&] { restart(mine("10", "at six.")); }, true},
        {"restarted, and the message is on an older page", [&] { restart(mine("11", "See you")); }, true},
        {"restarted, and the edit was not posted", [&] { restart(mine("10", "at five")); }, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        // Sets the message back to "at five" for each case.
        receive("history", {{{"cid", "5"}, {"more", "0"}}, mine("10", "at five")});
        startEdit(10, "at five");
        fset(FIELD_COMPOSER, L"at six");
        key(VK_RETURN);
        c.happens();
        EXPECT_TRUE(toasted(std::string("Your message is saved as a draft in #dev.") +
                            (c.perhaps ? " It may have been posted." : "")));
        EXPECT_TRUE(resumeText(10));
        key(VK_ESCAPE);
        g_toasts.clear();
    }
}

TEST_F(Composer, ARefusedEditIsKeptWhenAPhoneEditsTheSameMessage) {
    const auto mine = [](const char* type, const char* words) {
        receive(type, {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", words}}});
    };
    mine("msg", "at six");
    for (bool refused : {false, true}) { // false: it was posted, with changes by the service
        key(VK_UP);
        type("!");
        key(VK_RETURN);
        // "at six?" stands for the service's own version of "at six!", "at seven" for an edit on
        // the phone that arrives just before the refusal.
        mine("msg_update", refused ? "at seven" : "at six?");
        if (refused) receive("error", {{{"ctx", "msg_edit"}, {"msg", "Slow down."}}});
        // Half a minute passes without another answer. Only the refused edit may still be stored
        // then, so the number of records is 0 or 1.
        for (Text& t : g_outbox) t.since -= 30'000;
        workOutbox();
        EXPECT_EQ(unsentRecords().size(), size_t(refused));
    }
    // Brings back the refused words, although the message now reads "at seven".
    key(VK_UP);
    sent();
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_edit").empty()) << "it would undo the edit on the phone";
    // The question waits for a pause in the typing, like the other dialogs.
    g_wroteAt -= SENTENCE_MS;
    frame();
    EXPECT_TRUE(shows("It was edited in the meantime"));
}
