/*
 * Feeds records to makeMsg and packets to receive, then checks the global state they leave: the
 * loaded messages of a channel, its unread numbers, who is typing, the pins and the search
 * results. The first tests look at one parsed message, the later ones at lists that must stay
 * right while pages, new messages, edits and deletions mix. In answers that carry a page, the
 * first record is a header and the messages follow it. The cases take the signed-in user to be uid
 * 1, called moss.
 */
#include "packets/support.h"

#include "app/packets/dispatcher.h"
#include "messages/composer/outbox.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "store/pages.h"
#include "store/prefs.h"

struct Messages : Store {
    // The cid is fixed, so whatever is built here belongs to channel 10. A test that needs another
    // channel writes its record by hand.
    static Rec message(int mid, int uid, const char* content = "hi") {
        return {{"cid", "10"}, {"mid", std::to_string(mid)}, {"uid", std::to_string(uid)}, {"content", content}};
    }

    // Lists the mids in stored order, each followed by a space, so one comparison such as "5 6 7 "
    // catches wrong order, gaps and duplicates. The last mid has its space too.
    static std::string loaded(long long cid) {
        std::string ids;
        for (const Msg& m : chanStateOf(cid).msgs) ids += std::to_string(m.mid) + " ";
        return ids;
    }
};

// ---- one message ----

TEST_F(Messages, RecognisesMentionsOfMe) {
    // A name counts in any case, but only as a whole: "@moss." matches because nothing follows the
    // dot, "@moss.b" doesn't. Code and links don't count. @everyone and @here need ev to be "1",
    // typing them is not enough, and @here also skips a user who is invisible or offline.
    struct Case {
        const char* content;
        const char* ev;
        const char* status;
        bool mentions;
    } cases[] = {
        {"hi @Moss!", "", "online", true},
        {"@moss", "", "online", true},
        {"@mossy and @moss", "", "online", true},
        {"hi @mossy", "", "online", false},
        {"mail @moss.b", "", "online", false},
        {"Thanks @moss.", "", "online", true},
        {"@moss... so", "", "online", true},
        {"@moss_x", "", "online", false},
        {"tovi@moss.example", "", "online", false},
        {"https://quorvel.example/@moss", "", "online", false},
        {"type `@moss` or `@everyone`", "1", "online", false},
        {"```\n@moss\n```", "", "online", false},
        {"> **@moss**, look", "", "online", true},
        {"moss", "", "online", false},
        {"@everyone", "", "online", false},
        {"@Everyone", "1", "invisible", true},
        {"@here", "1", "online", true},
        {"@here", "1", "invisible", false},
        {"@here", "1", "offline", false},
    };
    for (const Case& c : cases) {
        // makeMsg reads the status from g_me, so it has to be set before the message is parsed.
        g_me.status = c.status;
        Rec rec = message(1, 2, c.content);
        rec["ev"] = c.ev;
        EXPECT_EQ(makeMsg(rec).mentionsMe, c.mentions) << c.content << " " << c.status;
        rec["uid"] = "1"; // never in my own messages
        EXPECT_FALSE(makeMsg(rec).mentionsMe) << c.content;
    }
    Rec answer = message(1, 2);
    answer["reply"] = "9";
    // ru is the author of the answered message. An answer to me counts as a mention though its
    // text, "hi", has no @.
    answer["ru"] = "1";
    EXPECT_TRUE(makeMsg(answer).mentionsMe);
    // With an empty name, a bare "@" must not pass for a mention. Answers still count because they
    // go by uid.
    g_me.name.clear();
    EXPECT_TRUE(makeMsg(answer).mentionsMe);
    EXPECT_FALSE(makeMsg(message(1, 2, "@ you")).mentionsMe);
}

TEST_F(Messages, SystemMessagesKeepTheirSubject) {
    Rec joined = message(1, 2);
    // Kind 1 moves the uid to su and leaves uid 0. With sys set as well, uid keeps the 2.
    joined["kind"] = "1";
    EXPECT_EQ(makeMsg(joined).su, 2);
    EXPECT_EQ(makeMsg(joined).uid, 0);
    joined["sys"] = "1";
    EXPECT_EQ(makeMsg(joined).uid, 2);
}

// The text was sent late, after a lost connection or a long upload, and I have opened another channel since.
TEST_F(Messages, TextSentLateDoesNotMarkTheChannelRead) {
    const Rec channel = {{"k", "c"}, {"cid", "10"}, {"type", "dm"}, {"last", "6"}, {"ack", "4"}};
    receive("sync", {{{"k", "c"}, {"cid", "10"}, {"type", "dm"}, {"last", "4"}, {"ack", "4"}}});
    post({.cid = 10, .content = "On my way"});
    receive("msg", {message(5, 2)});
    receive("msg", {message(6, 1, "On my way")});
    EXPECT_EQ(countForMe(10), 1);
    // Last 6 and ack 4 would suggest two unread messages, but 6 is mine, so the number stays 1.
    receive("sync", {channel});
    EXPECT_EQ(countForMe(10), 1) << "my own message is not unread";
    for (const Pkt& p : sent()) EXPECT_NE(p.type, "ack");
    receive("msg", {message(7, 1, "Written on the phone")});
    EXPECT_EQ(countForMe(10), 0);
}

TEST_F(Messages, ParsesAttachmentsAndReactions) {
    Rec rec = message(1, 2);
    // \x1F separates fields and \x1E ends an attachment. The one with two fields is dropped; the
    // last has seven, lacks only the thumbnail and is kept, its size "x" read as 0. The literals
    // are split because a hex escape swallows all hex digits after it: "\x1Fa.png" would start
    // with the escape \x1Fa.
    rec["att"] = "f1\x1F"
                 "a.png\x1F"
                 "900\x1F"
                 "1\x1F"
                 "640\x1F"
                 "480\x1F"
                 "0\x1F"
                 "dGlueQ==\x1E"
                 "too\x1F"
                 "short\x1E"
                 "f2\x1F"
                 "b.txt\x1F"
                 "x\x1F\x1F\x1F\x1F"
                 "1\x1E";
    // Each reaction is followed by its users, separated by commas. One whose only user is 0 and
    // one with no user field are both dropped.
    rec["rx"] = "\xF0\x9F\x91\x8D\x1F"
                "3,4\x1E"
                "nobody\x1F"
                "0\x1E"
                "alone";
    Msg m = makeMsg(rec);
    ASSERT_EQ(m.att.size(), 2u);
    EXPECT_EQ(m.att[0].wname, L"a.png");
    EXPECT_EQ(m.att[0].w * m.att[0].h, 640 * 480);
    EXPECT_TRUE(m.att[0].preview && !m.att[0].spoiler);
    EXPECT_EQ(m.att[0].th, "dGlueQ==");
    EXPECT_TRUE(m.att[1].spoiler && !m.att[1].preview);
    EXPECT_EQ(m.att[1].size, 0);
    ASSERT_EQ(m.rx.size(), 1u);
    EXPECT_EQ(m.rx[0].users, (std::vector<long long>{3, 4}));
}

TEST_F(Messages, InviteIsShownAsACard) {
    // The text becomes empty only if the invite is the whole content, apart from spaces around it.
    // Other texts keep their spaces as typed.
    EXPECT_EQ(makeMsg(message(1, 2, " /invite abcd1234 ")).text, L"");
    EXPECT_EQ(makeMsg(message(1, 2, "come  to /invite abcd1234 now")).text, L"come  to /invite abcd1234 now");
    EXPECT_EQ(makeMsg(message(1, 2, " as typed ")).text, L" as typed ");
}

// ---- lists ----

TEST_F(Messages, OlderPageIsAddedBeforeLoadedMessages) {
    for (int mid = 4; mid <= 9; mid++) receive("msg", {message(mid, 2)});
    std::vector<Rec> page{{{"cid", "10"}, {"more", "1"}}};
    // Mids 4 and 5 are in both the list and the page, so the merge has to replace them, not add
    // them again.
    for (int mid = 1; mid <= 5; mid++) page.push_back(message(mid, 2, "page"));
    g_chan[10].loading = true;
    receive("history", page);
    EXPECT_EQ(loaded(10), "1 2 3 4 5 6 7 8 9 ");
    EXPECT_EQ(chanStateOf(10).msgs[4].content, "page"); // the newer of two versions
    EXPECT_TRUE(chanStateOf(10).loaded && chanStateOf(10).more && !chanStateOf(10).loading);

    // A page with only its header adds nothing, but its "more" still ends the paging.
    receive("history", {{{"cid", "10"}, {"more", "0"}}});
    EXPECT_EQ(loaded(10), "1 2 3 4 5 6 7 8 9 ");
    EXPECT_FALSE(chanStateOf(10).more);
}

TEST_F(Messages, RepeatedMessageIsListedOnce) {
    applyRec({{"k", "c"}, {"cid", "10"}, {"type", "dm"}, {"peer", "2"}});
    // The 6 comes after the 7 and must be sorted in without setting last back; the second 7 must
    // not raise the count to 4.
    for (int mid : {5, 7, 6, 7}) receive("msg", {message(mid, 2)});
    EXPECT_EQ(loaded(10), "5 6 7 ");
    EXPECT_EQ(countForMe(10), 3);
    EXPECT_EQ(channelOf(10).last, 7);
}

TEST_F(Messages, CountsUnreadMessagesAndMentions) {
    // In a server channel countForMe counts mentions only, in a conversation each message. Muting
    // hides the unread state but not a mention, and a stranger's request is unread without a
    // number, even with @moss.
    struct Case {
        const char* what;
        Rec channel;
        bool muted;
        int from;
        const char* content;
        bool unread;
        int mentions;
    } cases[] = {
        {"a server channel", {{"gid", "5"}}, false, 2, "hi", true, 0},
        {"one that mentions me", {{"gid", "5"}}, false, 2, "@moss", true, 1},
        {"muted", {{"gid", "5"}}, true, 2, "hi", false, 0},
        {"muted, but mentions me", {{"gid", "5"}}, true, 2, "@moss", false, 1},
        {"a conversation", {{"type", "dm"}}, false, 2, "hi", true, 1},
        {"a request from a stranger", {{"type", "dm"}, {"req", "1"}}, false, 2, "@moss", true, 0},
        {"my own, from elsewhere", {{"type", "dm"}}, false, 1, "hi", false, 0},
    };
    for (Case& c : cases) {
        SetUp();
        // Clearing first makes the mute depend on this case alone, since all cases share channel
        // 10.
        g_prefs.mchans.clear();
        if (c.muted) g_prefs.mchans.insert(10);
        c.channel["k"] = "c";
        c.channel["cid"] = "10";
        applyRec(c.channel);
        receive("msg", {message(7, c.from, c.content)});
        EXPECT_EQ(hasUnread(10), c.unread) << c.what;
        EXPECT_EQ(countForMe(10), c.mentions) << c.what;
    }
    g_prefs.mchans.clear();
}

TEST_F(Messages, BlockingRemovesTheUnreadNumber) {
    applyRec({{"k", "c"}, {"cid", "10"}, {"type", "dm"}, {"peer", "2"}, {"last", "7"}}); // known from the record only
    // No message is loaded, so the record only proves that something is unread: the number is 1,
    // not 7.
    EXPECT_EQ(countForMe(10), 1);
    // The blocked uid 2 is found through the channel's peer field.
    applyRec({{"k", "f"}, {"uid", "2"}, {"state", "blocked"}});
    EXPECT_EQ(countForMe(10), 0);
}

TEST_F(Messages, EditsAndDeletionsUpdateReplies) {
    receive("msg", {message(7, 2, "@moss")});
    Rec answer = message(8, 3);
    answer["reply"] = "7";
    answer["ru"] = "2";
    // The answer brings its own copy of the quoted text in rc, which the edit below must replace.
    answer["rc"] = "@moss";
    receive("msg", {answer});
    g_typing[10][3] = 1;

    Rec edited = message(7, 2, "nobody");
    edited["edited"] = "1";
    receive("msg_update", {edited});
    EXPECT_EQ(chanStateOf(10).msgs[0].content, "nobody");
    EXPECT_TRUE(chanStateOf(10).msgs[0].mentionsMe); // an edit doesn't remove the mention
    EXPECT_EQ(chanStateOf(10).msgs[1].replyText, L"nobody");

    g_replyTo = 7;
    receive("msg_del", {{{"cid", "10"}, {"mid", "7"}}});
    EXPECT_EQ(loaded(10), "8 ");
    EXPECT_TRUE(chanStateOf(10).msgs[0].rd);
    EXPECT_EQ(chanStateOf(10).msgs[0].ru, 0);
    EXPECT_EQ(g_replyTo, 0);

    // Changing a message that isn't loaded must not insert it, and a deletion in channel 11 must
    // not touch channel 10.
    receive("msg_update", {message(1, 2)});
    receive("msg_del", {{{"cid", "11"}, {"mid", "7"}}});
    EXPECT_EQ(loaded(10), "8 ");
}

TEST_F(Messages, MessagesReceivedDuringReloadingStay) {
    receive("history", {{{"cid", "10"}}, message(1, 2), message(2, 2)});
    // Marks the whole list as due for renewal. The page below lacks 5, which stays because it came
    // during the reload, while 4 was deleted meanwhile and must not return.
    g_chan[10].renewBefore = PRESENT;
    g_chan[10].loading = true;
    receive("msg", {message(4, 2)});
    receive("msg", {message(5, 2)});
    receive("msg_del", {{{"cid", "10"}, {"mid", "4"}}});
    receive("history", {{{"cid", "10"}}, message(1, 2), message(2, 2), message(3, 2)});
    EXPECT_EQ(loaded(10), "1 2 3 5 ");

    g_chan[10].renewBefore = PRESENT; // the newest two were deleted while there was no connection
    receive("history", {{{"cid", "10"}}, message(1, 2), message(2, 2)});
    EXPECT_EQ(loaded(10), "1 2 ");

    const auto page = [](std::vector<Rec> records) { return parseMsgs(records, 0); };
    ChanState& chan = g_chan[10]; // the user has scrolled up before the newest page came, so an older one follows
    renewPage(chan, page({message(2, 2), message(3, 2)}), 0, true, 1);
    // The page held 2 and 3, so only messages before 2 still await renewal. Message 1 stays loaded
    // until the older page confirms it.
    ASSERT_EQ(chan.renewBefore, 2);
    renewPage(chan, page({message(1, 2)}), 2, false, 1);
    EXPECT_EQ(loaded(10), "1 2 3 ");
}

TEST_F(Messages, TypingEndsWithTheMessage) {
    receive("typing", {{{"cid", "10"}, {"uid", "2"}}});
    receive("typing", {{{"cid", "10"}, {"uid", "3"}}});
    // Ends the typing of its author, user 2, and leaves user 3 alone.
    receive("msg", {message(7, 2)});
    EXPECT_EQ(g_typing[10].size(), 1u);
    EXPECT_TRUE(g_typing[10].count(3));
}

TEST_F(Messages, OutdatedAnswersAreIgnored) {
    g_searchCid = 10;
    g_searchQ = "new";
    g_searchLoaded = false;
    // The answer repeats its query. "ne" no longer equals g_searchQ, so it must not pass for the
    // result of "new".
    receive("search", {{{"cid", "10"}, {"q", "ne"}}, message(1, 2)});
    EXPECT_FALSE(g_searchLoaded);
    receive("search", {{{"cid", "10"}, {"q", "new"}, {"more", "1"}}, message(1, 2), message(2, 2)});
    EXPECT_TRUE(g_searchLoaded && g_searchMore);
    EXPECT_EQ(g_searchRes.size(), 2u);

    g_pinsCid = 11;
    g_pinsLoaded = false;
    receive("pins", {{{"cid", "10"}}, message(1, 2)});
    EXPECT_FALSE(g_pinsLoaded);
    // The header's cid is compared with g_pinsCid. The message inside still has cid 10 and mid 1,
    // like the first search result, so one update below reaches both lists.
    receive("pins", {{{"cid", "11"}}, message(1, 2)});
    EXPECT_TRUE(g_pinsLoaded);
    EXPECT_EQ(g_pins.size(), 1u);

    // Pins and search results follow changes of their messages.
    Rec changed = message(1, 2, "without the password");
    changed["pin"] = "1";
    receive("msg_update", {changed});
    EXPECT_EQ(g_pins[0].content + g_searchRes[0].content, "without the passwordwithout the password");
    // Without pin the update takes the message out of the pins, but it remains a search result
    // until it is deleted.
    receive("msg_update", {message(1, 2)});
    EXPECT_TRUE(g_pins.empty());
    receive("msg_del", {{{"cid", "10"}, {"mid", "1"}}});
    EXPECT_EQ(g_searchRes.size(), 1u);
}
