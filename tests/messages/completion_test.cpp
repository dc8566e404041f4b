// Help while writing: names, channels, emoji and commands are completed, words are formatted.
#include "messages/composer.h"

#include <random>

#include "messages/composer/format.h"
#include "people/card.h"
#include "people/presence.h"
#include "platform/reading.h"
#include "store/people.h"

// In a large server not all members are examined. Still the result must equal that of a search through all of them.
TEST_F(Composer, CompletionOffersTheBestOfManyMembers) {
    // A fixed seed, so that every run examines the same members.
    std::mt19937 random(5);
    // Makes 1 to most letters from a very small set, so that equal names, equal beginnings and
    // matches inside a name are frequent.
    auto word = [&random](const std::wstring& letters, size_t most) {
        std::wstring out(1 + random() % most, L' ');
        for (wchar_t& c : out) c = letters[random() % letters.size()];
        return U(out);
    };
    for (long long uid = 10; uid < 800; uid++) {
        g_members[7][uid] = {};
        g_users[uid] = {.name = word(L"abAB", 5), .display = word(L"aAb\u00F6\u00D6 ", 3)};
        // About one in nine is online, so offline members are needed too to fill the list for
        // rarer words.
        g_users[uid].status = random() % 9 ? "offline" : "idle";
        personChanged(uid);
    }
    for (const wchar_t* query : {L"", L"a", L"B", L"ab", L"bab", L"\u00F6", L"bO", L"\u00D6\u00F6", L"aaaa"}) {
        const std::wstring wanted = qv::searched(query);
        std::vector<std::tuple<int, std::wstring, long long>> all;
        // The slow search that gives the right answer. The name's beginning scores 0, the display
        // name's 1, a place inside either 2, and being offline adds 3. A whole name beats all of
        // these, even offline. No match gives 9, so below 6 means found.
        for (const auto& [uid, member] : membersOf(7)) {
            const std::wstring name = qv::searched(W(userOf(uid).name)), display = qv::searched(wname(uid));
            // A single letter is not searched inside names. The bar between the two keeps a match
            // from running from the end of one into the start of the other.
            const bool inside = wanted.size() > 1 && (name + L"|" + display).find(wanted) != name.npos;
            int score = name.starts_with(wanted) ? 0 : display.starts_with(wanted) ? 1 : inside ? 2 : 9;
            if (ustatus(uid) == "offline") score += 3;
            if (name == wanted || display == wanted) score = name == wanted ? -2 : -1;
            if (score < 6) all.emplace_back(score, display, uid);
        }
        // Equal scores are ordered by display name and then by id, so the result is unique even
        // with equal names.
        std::ranges::sort(all);
        all.resize(std::min<size_t>(all.size(), 8));
        std::vector<long long> offered, best;
        for (const auto& [score, order, uid] : all) best.push_back(uid);

        fset(FIELD_COMPOSER, L"@" + std::wstring(query));
        SetFocus(control());
        // Beyond the end of the text, which puts the caret behind the last letter.
        SendMessageW(control(), EM_SETSEL, 100, 100);
        acCompute();
        // The list also has rows that are not members, and those are not compared.
        for (const AcItem& item : g_ac.rows)
            if (item.kind == AcItem::Member) offered.push_back(item.id);
        EXPECT_EQ(offered, best) << U(query);
    }
    fset(FIELD_COMPOSER, L"");
}

TEST_F(Composer, EnterCompletesAWordBeforeItSends) {
    type("@al");
    key(VK_RETURN); // without a frame in between
    EXPECT_EQ(text(), "@alba ");
    EXPECT_TRUE(sent("msg_send").empty());
    key(VK_RETURN);
    ASSERT_EQ(sent("msg_send").size(), 1u);

    type("@");
    frame();
    EXPECT_EQ(chosen(), "alba");
    // From the first row, up goes round to the last.
    key(VK_UP);
    EXPECT_EQ(chosen(), "@here");
    key(VK_DOWN);
    EXPECT_EQ(chosen(), "alba");
    for (int i = 0; i < 3; i++) key(VK_DOWN); // past the heading
    // A heading can't be chosen, so the third step lands on the row below it.
    EXPECT_EQ(chosen(), "@everyone");
    key(VK_TAB);
    EXPECT_EQ(text(), "@everyone ");
}

TEST_F(Composer, ANameTypedInFullIsNotReplaced) {
    // The user whose name is typed in full is offline, while many others that begin with "sam" are
    // online and could crowd him out of the list.
    g_users[20].name = g_users[20].display = "sam";
    g_users[20].status = "offline";
    g_users[21].name = "ira";
    g_users[21].display = "Samira";
    for (long long uid = 21; uid < 40; uid++) {
        if (uid > 21) g_users[uid].name = g_users[uid].display = "sam" + std::to_string(uid);
        g_users[uid].status = "online";
    }
    g_users[22].name = "sam.b";
    g_users[23].name = "kaito";
    g_users[24].name = "teapot";
    for (long long uid = 20; uid < 40; uid++) {
        g_members[7][uid] = {};
        personChanged(uid);
    }
    g_users[40].name = "kai"; // not a member of this server
    g_friends[40] = "friend";
    // Known to the client, but neither a member here nor a friend, so typing this name in full
    // doesn't protect it from completion.
    g_users[41].name = "tea";
    personChanged(40);
    personChanged(41);
    const char* const names[] = {"dev-news", "team-1", "news-2", "news"};
    // The last four get the other names, so "news" is channel 10 + 15 = 25. It stands behind 15
    // channels that contain the same word, and a short list could miss it.
    for (int i = 0; i < 16; i++) {
        g_channels[10 + i] = g_channels[5];
        g_channels[10 + i].pos = i;
        g_channels[10 + i].name = i < 12 ? "old-news-" + std::to_string(i) : names[i - 12];
    }
    // "clearall" comes first, so "/clear" is kept only if the whole name is recognised and not
    // because it heads the list.
    for (const char* name : {"clearall", "clear", "warn"}) g_plCmds[7].push_back({{"name", name}});
    // Marks the commands as already requested, so that typing a slash sends nothing.
    g_plCmdsReq.insert(7);

    // A row tells what is typed, how far the caret then goes back, which key is pressed, what
    // stays in the composer and what is sent. An empty "sent" means that nothing may be posted.
    const struct {
        const char* typed;
        int caretBack, key;
        const char *stays, *sent;
    } CASES[] = {
        {"/warn @sam", 0, VK_RETURN, "", "/warn @sam"},
        {"thanks @sam.", 0, VK_RETURN, "", "thanks @sam."},
        {"thanks @kai", 0, VK_RETURN, "", "thanks @kai"},
        {"@tea", 0, VK_RETURN, "@teapot ", ""}, // a user who is neither member nor friend doesn't count
        {"/clear", 0, VK_RETURN, "", "/clear"},
        {"read #news", 0, VK_RETURN, "", "read <#25>"},
        {"we are #1", 0, VK_RETURN, "", "we are #1"},
        {":OO", 0, VK_RETURN, "", ":OO"},
        {"@s", 0, VK_RETURN, "", "@s"},
        {"thanks @alba for it", 9, VK_RETURN, "", "thanks @alba for it"}, // the caret is inside the name
        {"@alba", 0, VK_TAB, "@alba ", ""},
        {"@SAM", 0, VK_TAB, "@sam ", ""},
        {"@alba said so", 8, VK_TAB, "@alba said so", ""}, // there is a space already
        {"@Samira", 0, VK_RETURN, "@ira ", ""},
        {"@s", 0, VK_TAB, "@sam.b ", ""},
        {"#te", 0, VK_RETURN, "#team-1 ", ""},
        {"/cl", 0, VK_RETURN, "/clearall ", ""},
        {":fox", 0, VK_RETURN, "\U0001F98A ", ""},
        {"＠alba", 0, VK_RETURN, "@alba ", ""}, // means nothing with the wide sign
        {"@ąlba", 0, VK_RETURN, "@alba ", ""},
        {"@İra", 0, VK_RETURN, "@ira ", ""}, // "i" in lower case, but not in ASCII
        {"#NEWS", 0, VK_RETURN, "#news ", ""},
        {"@mira", 0, VK_RETURN, "", "@mira"}, // only inside a name
        {"@２２", 0, VK_RETURN, "", "@２２"}, // a time
        {"moss@alba", 0, VK_RETURN, "", "moss@alba"},
        {"メールはmoss@alb", 0, VK_RETURN, "", "メールはmoss@alb"},
    };
    for (const auto& c : CASES) {
        SCOPED_TRACE(std::string(c.typed) + (c.key == VK_TAB ? " and Tab" : " and Enter"));
        type(c.typed);
        for (int i = 0; i < c.caretBack; i++) key(VK_LEFT);
        frame();
        key(c.key);
        const std::vector<Pkt> packets = sent("msg_send");
        EXPECT_EQ(packets.empty() ? "" : packets[0].g("content"), c.sent);
        EXPECT_EQ(text(), c.stays);
        // The server confirms each posted message, with 100 plus the row as its id so that no two
        // are equal.
        if (*c.sent)
            receive("msg",
                    {{{"cid", "5"}, {"mid", std::to_string(100 + (&c - CASES))}, {"uid", "1"}, {"content", c.sent}}});
        fset(FIELD_COMPOSER, L"");
    }
    type("@sam");
    // "@sam" alone would be left as it is, but here the user has chosen another row himself.
    key(VK_DOWN); // a row chosen with the arrow keys counts
    key(VK_RETURN);
    EXPECT_EQ(text(), "@sam.b ");
    fset(FIELD_COMPOSER, L"");
}

TEST_F(Composer, CompletesNamesOfEveryScriptBeforeOtherText) {
    // The first entry names its type so that the compiler can find the type of the list; the
    // others follow it.
    for (auto [uid, display] :
         {std::pair(10, "Иван Петров"), {11, "प्रिया"}, {12, "เพื่อน"}, {13, "김민수"}, {14, "王小明"}}) {
        g_users[uid].name = "user" + std::to_string(uid);
        g_users[uid].display = display;
        g_members[7][uid] = {};
        personChanged(uid);
    }
    for (auto [cid, name] : {std::pair(8, "Öffentlich"), {9, "雑談"}, {10, "ışık"}, {11, "çağrı"}}) {
        g_channels[cid] = g_channels[5];
        g_channels[cid].name = name;
    }
    // Covers words inside a display name, letters typed without their accents, wide signs that
    // become the plain ones, and signs that follow text without a space.
    for (auto [typed, inserted] : {std::pair("@alb", "@alba "),
                                   {"@alba", "@alba "},
                                   {"@петров", "@user10 "},
                                   {"@प्रि", "@user11 "},
                                   {"@เพื่", "@user12 "},
                                   {"@민수", "@user13 "},
                                   {"@김", "@user13 "},
                                   {"@明", "@user14 "},
                                   {"#雑", "#雑談 "},
                                   {"#ışı", "#ışık "},
                                   {"#cagri", "#çağrı "},
                                   {"#öff", "#Öffentlich "},
                                   {"#off", "#Öffentlich "},
                                   {"今日は@alb", "今日は@alba "},
                                   {"今日は＠alb", "今日は@alba "},
                                   {"見て＃öff", "見て#Öffentlich "},
                                   {"ל-@alb", "ל-@alba "},
                                   {":fox", "\U0001F98A "}}) {
        fset(FIELD_COMPOSER, L"can you look?");
        // The caret goes to the front, so the completion is inserted before text that has no space
        // of its own.
        SendMessageW(control(), EM_SETSEL, 0, 0);
        type(typed);
        frame();
        key(VK_RETURN); // instead of posting "@albacan"
        EXPECT_EQ(text(), std::string(inserted) + "can you look?");
    }
    fset(FIELD_COMPOSER, L"");
}

// Members come online or go offline between the choice and the key, or between the press and the release.
TEST_F(Composer, AChosenCompletionStaysChosenWhenTheListChanges) {
    for (long long uid = 10; uid < 30; uid++) {
        g_users[uid].name = g_users[uid].display = "al" + std::to_string(uid);
        // al10 to al21 are online. For "@al1" that leaves ten matches for eight rows, so the list
        // ends with al17 and each change of status can move it.
        g_users[uid].status = uid < 22 ? "online" : "offline";
        g_members[7][uid] = {};
        personChanged(uid);
    }
    // Does what a change of presence does in the client, including the frame in which the list is
    // drawn again.
    auto turns = [&](long long uid, const char* status) {
        g_users[uid].status = status;
        personChanged(uid);
        noteMessage({});
        frame();
    };
    // The first, a middle and the last row. The first is al10, which itself goes offline below and
    // has to stay chosen.
    for (const int down : {0, 2, 7}) {
        type("@al1");
        frame();
        for (int i = 0; i < down; i++) key(VK_DOWN);
        const std::string wanted = chosen();
        EXPECT_EQ(wanted, "al1" + std::to_string(down));
        turns(10, "offline");
        turns(18, "offline");
        EXPECT_EQ(chosen(), wanted);
        turns(10, "online"); // which pushes the last row out of the list
        turns(18, "online");
        EXPECT_EQ(chosen(), wanted);
        key(VK_TAB);
        EXPECT_EQ(text(), "@" + wanted + " ");
        fset(FIELD_COMPOSER, L"");
    }
    type("@al1");
    frame();
    key(VK_DOWN);
    type("9"); // another query
    frame();
    // The old choice belonged to the old query, so the list begins at its best row again.
    EXPECT_EQ(chosen(), "al19");

    const auto placeInTheList = [&] {
        fset(FIELD_COMPOSER, L"");
        type("@al1");
        frame();
        // After a second the row counts as seen; a press on a row that has just changed is
        // ignored.
        passTime(1000);
        return middle(*find("al12"));
    };
    const POINT at = placeInTheList();
    press(at);
    // al11 leaves its place, so al12 moves up between press and release. The row that was pressed
    // counts, not the one now under the pointer.
    turns(11, "offline");
    release(at);
    EXPECT_EQ(text(), "@al12 ");
    const POINT seen = placeInTheList();
    // al12 moves up again and another name is now where it was. No time has passed since, so a
    // press there must miss.
    turns(10, "offline");
    EXPECT_TRUE(missesPress(g_mainCtx, g_mainCtx.hits.at(size_t(hitIndexAt(g_mainCtx, seen)))))
        << "the user has not seen the new row yet";
    fset(FIELD_COMPOSER, L"");
}

// Two channels may have the same name: the link keeps the channel that was chosen, or that it had before.
TEST_F(Composer, AChannelLinkKeepsItsChannel) {
    g_channels[9] = g_channels[5];
    // Behind the original in the list, so one step down chooses channel 9.
    g_channels[9].pos = 99;
    // Completes "#de" with the row that many steps below the first.
    auto pick = [&](int down) {
        type("#de");
        frame();
        for (int i = 0; i < down; i++) key(VK_DOWN);
        key(VK_TAB);
    };
    // Sends the composer's text and returns what was posted. It gives an empty text unless there
    // was exactly one message.
    auto posted = [&] {
        key(VK_RETURN);
        const std::vector<Pkt> packets = sent("msg_send");
        return packets.size() == 1 ? packets[0].g("content") : "";
    };
    pick(1);
    // The text looks the same after undo and redo, but the link must still know that it means
    // channel 9 and not 5.
    MainWindow::key('Z', CTRL);
    MainWindow::key('Y', CTRL);
    EXPECT_EQ(text(), "#dev ");
    EXPECT_EQ(posted(), "<#9>");

    type("see ");
    pick(1);
    type("and ");
    pick(0);
    // A name that was typed and not chosen means the first channel of that name, and between
    // backquotes it stays plain text.
    type("or #dev, `#dev`");
    selectChannel(6); // becomes a draft
    selectChannel(5);
    EXPECT_EQ(text(), "see #dev and #dev or #dev, `#dev`");
    EXPECT_EQ(posted(), "see <#9> and <#5> or <#5>, `#dev`");

    Msg mine;
    mine.mid = 50;
    mine.uid = 1;
    // There is no channel 77, so that link can't be shown as a name and must come back unchanged.
    mine.content = "in <#9> and <#77>";
    g_chan[5].msgs.push_back(mine);
    startEdit(mine.mid, mine.content);
    type("!");
    key(VK_RETURN);
    const std::vector<Pkt> edits = sent("msg_edit");
    ASSERT_EQ(edits.size(), 1u);
    EXPECT_EQ(edits[0].g("content"), "in <#9> and <#77>!");

    mine.mid = 51;
    // The links touch letters and a foreign question mark without spaces, and still have to be
    // recognised on the way back.
    mine.content = "今日は<#9>で話そう، <#9>؟";
    g_chan[5].msgs.push_back(mine);
    startEdit(mine.mid, mine.content);
    EXPECT_EQ(text(), "今日は#devで話そう، #dev؟");
    type("!");
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_edit").at(0).g("content"), "今日は<#9>で話そう، <#9>؟!");
}

TEST_F(Composer, ADeletedAccountIsReportedWithoutANotice) {
    const char* const why = "This account doesn't exist any more.";
    // The server's refusal of a profile request. The reply has no user id, so it belongs to the
    // profile that was asked for last.
    const auto refuse = [&] {
        receive("error", {{{"ctx", "profile_get"}, {"msg", why}}});
        frame();
    };
    g_channels[8].kind = CH_DM;
    g_channels[8].peer = 99; // there is no record of that user
    // Counts as loaded, so that the composer is ready without an answer from the server.
    g_chan[8].loaded = true;
    selectChannel(8);
    frame();
    type("@");
    frame();
    // Nothing is known about the other person, so only the user himself can be offered.
    EXPECT_EQ(chosen(), g_me.display);
    type("x");
    frame();
    EXPECT_EQ(chosen(), "");

    refuse();
    EXPECT_TRUE(shows(why)) << "in place of the composer";
    EXPECT_FALSE(g_f[FIELD_COMPOSER].shown);
    for (const char* text : {"@", "Call", "View full profile"}) EXPECT_FALSE(find(text)) << text;
    selectChannel(5);
    openProfileCard(99, 0, {100, 100, 120, 120});
    refuse();
    EXPECT_TRUE(shows(why)) << "in the card";
    EXPECT_TRUE(g_toasts.empty());
}

TEST_F(Composer, TheMouseSelectsInTheListOnlyAfterItHasMoved) {
    type("@");
    frame();
    // Only finds the place of the row. If it were not drawn, the empty rectangle would lead to a
    // failed check and not to a crash.
    const POINT everyone = middle(find("@everyone").value_or(RECT{}));
    fset(FIELD_COMPOSER, L"");
    move(everyone);
    type("@");
    frame();
    EXPECT_EQ(chosen(), "alba") << "the pointer only rests there";
    key(VK_DOWN);
    frame();
    EXPECT_EQ(chosen(), "alma");
    move({everyone.x, everyone.y + 1});
    EXPECT_EQ(chosen(), "alma") << "a movement of one pixel doesn't count";
    // Counted from the place where the pointer rested; this is far enough to be meant, and still
    // on the same row.
    move({everyone.x, everyone.y + 9});
    EXPECT_EQ(chosen(), "@everyone");
    type("al");
    frame();
    EXPECT_EQ(chosen(), "alba") << "the list under the pointer has changed";
}

TEST_F(Composer, EscapeClosesTheListForThisWordOnly) {
    Msg mine;
    mine.mid = 9;
    mine.uid = 1;
    mine.content = "@";
    g_chan[5].msgs.push_back(mine);
    // In an empty composer this edits one's own last message. Its text ends with "@", so the list
    // opens at once.
    key(VK_UP);
    frame();
    EXPECT_EQ(chosen(), "alba");
    key(VK_ESCAPE);
    // Still the same word, so the list stays closed. Escape has closed only the list, and the edit
    // goes on.
    type("a");
    frame();
    EXPECT_EQ(chosen(), "");
    EXPECT_EQ(g_editing, 9);
    type(" @");
    EXPECT_EQ(chosen(), "alba");
    // The first Escape closes the new list and the second one ends the edit.
    key(VK_ESCAPE);
    key(VK_ESCAPE);
    EXPECT_EQ(g_editing, 0);
    EXPECT_EQ(text(), "");

    type("@a");
    key(VK_ESCAPE);
    key(VK_RETURN);
    ASSERT_EQ(sent("msg_send").size(), 1u);
    // Sending has to forget which word was closed, or the list would stay shut here.
    type("@"); // the next message begins at the same position
    EXPECT_EQ(chosen(), "alba");
}

TEST_F(Composer, ASlashRequestsTheServersCommandsOnce) {
    type("/x");
    // Leaves "/", which looks for commands a second time while the first request is still open.
    key(VK_BACK);
    EXPECT_EQ(sent("pl_cmds").size(), 1u);
    receive("pl_cmds",
            {{{"gid", "7"}}, {{"name", "tides"}, {"desc", "High and low water"}, {"plugin", "Harbour master"}}});
    // The rows appear with the answer; the user doesn't have to type again.
    EXPECT_EQ(chosen(), "/tides");
    key(VK_TAB);
    EXPECT_EQ(text(), "/tides ");
    key(VK_RETURN);
    receive("error", {{{"ctx", "command"}, {"msg", "The harbour master sleeps."}}});
    // A command that the server refuses is given back to the user and not lost.
    EXPECT_EQ(resumed(), "/tides");
    receive("pl_cmds_changed", {{{"gid", "7"}}});
    fset(FIELD_COMPOSER, L"");
    type("/");
    EXPECT_EQ(chosen(), "");
    // The old commands are dropped after a change and requested again only when a slash needs
    // them. Until the answer comes, nothing is offered.
    EXPECT_EQ(sent("pl_cmds").size(), 1u);
}

TEST_F(Composer, FormatsCombineAndAreRemovedOneByOne) {
    type("a word");
    SendMessageW(control(), EM_SETSEL, 2, 6);
    // The word stays selected after each call, so the next one works on it. In "***word***" the
    // two marks are told apart, and removing the bold one leaves "*word*".
    for (auto [marker, now] : {std::pair(L"**", "a **word**"), std::pair(L"*", "a ***word***"),
                               std::pair(L"**", "a *word*"), std::pair(L"*", "a word")}) {
        composerWrap(marker, marker, false);
        EXPECT_EQ(text(), now);
    }
    fset(FIELD_COMPOSER, L"x\n  # y\nz");
    // Begins within the second line, behind its leading spaces. A selection over several lines
    // becomes a block of whole lines, so the marks go before those spaces.
    SendMessageW(control(), EM_SETSEL, 5, -1);
    // The first call adds the block and the second removes it, with the text exactly as before.
    for (const char* now : {"x\n```\n  # y\nz\n```", "x\n  # y\nz"}) {
        composerWrap(L"`", L"`", false);
        EXPECT_EQ(text(), now);
    }
    composerWrap(L"`", L"`", false);
    SendMessageW(control(), EM_SETSEL, 0, -1);
    SendMessageW(control(), EM_SETSEL, 3, -1); // the block with its marks
    composerWrap(L"`", L"`", false);
    EXPECT_EQ(text(), "x\n  # y\nz");
    fset(FIELD_COMPOSER, L"a word ");
    // Includes the spaces on both sides of the word. The marks have to touch the word to have an
    // effect, so the spaces stay outside.
    SendMessageW(control(), EM_SETSEL, 1, 7);
    composerWrap(L"~~", L"~~", false);
    EXPECT_EQ(text(), "a ~~word~~ ");
}
