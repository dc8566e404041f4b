// Writing, in the real main window without a service behind it: completion, refused messages, files, voice messages.
#include "messages/composer/bar.h"

#include <opus/opus.h>

#include <sys/stat.h>

#include <random>

#include "app/main_window.h"
#include "app/shell.h"
#include "base/diskwork.h"
#include "base/text.h"
#include "driver/driver.h"
#include "messages/composer/complete.h"
#include "messages/composer/drafts.h"
#include "messages/composer/format.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/recorder.h"
#include "messages/composer/upload.h"
#include "modals/asked.h"
#include "messages/view/menu.h"
#include "messages/view/pins.h"
#include "messages/view/search.h"
#include "messages/view/voiceplayer.h"
#include "modals/stack.h"
#include "platform/clipboard.h"
#include "platform/fulldisk.h"
#include "platform/pictures.h"
#include "platform/support.h"
#include "servers/actions.h"
#include "servers/cards.h"
#include "servers/menus.h"
#include "servers/permissions.h"
#include "servers/presence.h"
#include "store/account.h"
#include "store/clock.h"
#include "store/pace.h"
#include "store/pages.h"
#include "store/people.h"
#include "store/screen.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/media.h"
#include "voice/oggopus.h"
#include "voice/ring.h"

namespace {

// Tests run against the real main window with channel 5 on screen and no packets left over from
// the start. Input goes to the edit control as window messages, the service speaks through
// receive(), and what the client would send is read with sent() or soon(). Because no paint
// happens unless frame() or pause() is called, a test can put a key before or after the next paint
// on purpose.
struct Composer : MainWindow {
    void SetUp() override {
        firstSize = {1200, 800};
        MainWindow::SetUp();
        g_me.display = g_me.name;
        g_guilds[7].name = "Harbour";
        g_selGuild = 7;
        for (auto [cid, name] : {std::pair(5, "dev"), std::pair(6, "random")}) {
            g_channels[cid].gid = 7;
            g_channels[cid].name = name;
            // Several tests below hand the same mask to the client as decimal text in their
            // "ready" records, so the channel stays writable after the records are replaced. With
            // 0 in its place the composer is hidden.
            g_channels[cid].perms = 0x3CFE01;
            g_chan[cid].loaded = true;
        }
        for (auto [uid, name] : {std::pair(1, "moss"), std::pair(2, "alba"), std::pair(3, "alma")}) {
            g_users[uid].name = g_users[uid].display = name;
            g_users[uid].status = "online";
            g_members[7][uid] = {};
        }
        // The order matters: choosing the channel and painting it may queue requests, and the last
        // call takes them out, so that a test counts what it caused itself.
        selectChannel(5);
        frame();
        sent();
    }
    void TearDown() override {
        g_vrecActive = false;
        g_typedAt = 0;
        g_voiceChat = 0;
        g_pending.clear();
        g_up = {};
        // The job is cleared before this call, so going on finds no upload to continue. It ends
        // the state that uploadLostConnection() began, which would hold back the files of the next
        // test.
        uploadResume();
        g_me.id = 0; // nothing waits for it
        unsentSignedOut();
        g_plCmds.clear();
        g_plCmdsReq.clear();
        MainWindow::TearDown();
    }

    static HWND control() { return g_f[FIELD_COMPOSER].hwnd; }
    static std::string text() { return fstr(FIELD_COMPOSER); }
    // A refused or restored text isn't put into the field while somebody is typing. Moving the
    // time of the last letter back by a minute (60000 ms) ends that wait, and the frame that
    // follows is what brings the text back.
    void pause() {
        g_typedAt -= 60000;
        frame();
    }
    // Straight into the composer, and with no frame afterwards: quicker than the window paints.
    static void type(const std::string& text) {
        // SendMessageW returns after the control has handled the character, so the text can be
        // checked on the next line without running a message loop.
        for (wchar_t c : W(text)) SendMessageW(control(), WM_CHAR, WPARAM(c), 1);
    }
    static void key(int vk) {
        SendMessageW(control(), WM_KEYDOWN, WPARAM(vk), 1);
        // No message loop translates the key here, so the character that Windows would make of
        // Enter or Backspace has to be sent by hand. The arrows, Escape and Tab do their work in
        // these tests with the key message alone.
        if (vk == VK_RETURN || vk == VK_BACK) SendMessageW(control(), WM_CHAR, WPARAM(vk), 1);
        SendMessageW(control(), WM_KEYUP, WPARAM(vk), 1);
    }
    // Taking the packets empties the list, and packets of other types are dropped along with it. A
    // test that needs two types from the same moment must call Store::sent() once and sort them
    // itself.
    static std::vector<Pkt> sent(const std::string& type) {
        std::vector<Pkt> packets = Store::sent();
        std::erase_if(packets, [&](const Pkt& p) { return p.type != type; });
        g_net.queuedBytes = 0; // as if they had left
        return packets;
    }
    using Store::sent;
    // What the disk and the decoder have to tell comes first.
    static std::vector<Pkt> soon(const std::string& type) {
        std::vector<Pkt> packets;
        // Reading files and decoding pictures end on other threads, so their results are handed
        // over before each look. If time runs out, the expectation fails but the test goes on with
        // an empty vector, and a caller's at(0) then throws.
        EXPECT_TRUE(eventually([&] {
            endDiskWork();
            takePictures();
            return !(packets = sent(type)).empty();
        })) << type;
        return packets;
    }
    // It begins with what this one has written down, and finds that text posted.
    static void nextRun(long long cid, const std::string& posted) {
        // The records must be read before the sign-out empties the state. The message goes into
        // the channel before the records are restored, since the restored texts are compared with
        // what is posted there. An empty `posted` still adds a message of mine, with no content.
        // With g_selChan at 0, the test's next selectChannel() is a real change.
        const std::vector<Rec> records = unsentRecords();
        g_me.id = 0;
        unsentSignedOut();
        g_me.id = 1;
        g_selChan = 0;
        Msg mine;
        mine.mid = newestIn(cid) + 1;
        mine.uid = 1;
        mine.content = posted;
        g_chan[cid].msgs.push_back(mine);
        unsentFromRecords(records);
    }
    // Gives the label of the marked row, or an empty text when the list is closed. A mark outside
    // the rows throws in at() instead of reading past the end.
    static std::string chosen() { return g_ac.rows.empty() ? "" : U(g_ac.rows.at(size_t(g_ac.sel)).label); }
};

// Silence, 20 ms each.
std::vector<std::string> frames(int count) {
    OpusEncoder* encoder = opus_encoder_create(48000, 1, OPUS_APPLICATION_VOIP, nullptr);
    std::vector<std::string> out;
    // 960 samples at 48000 per second are 20 ms, so 25 packets make the half second on which the
    // voice message tests turn.
    const short silence[960] = {};
    unsigned char data[1500];
    for (int i = 0; i < count; i++)
        out.emplace_back(reinterpret_cast<char*>(data), size_t(opus_encode(encoder, silence, 960, data, sizeof data)));
    opus_encoder_destroy(encoder);
    return out;
}

} // namespace

// In a large server not everybody is looked at; the offer is the one of a search through all.
TEST_F(Composer, OffersTheBestOfManyMembers) {
    // The fixed seed gives the same members and names in each run, so a failure can be repeated.
    std::mt19937 random(5);
    // Makes a word of 1 to `most` letters out of a small alphabet. So few letters give many equal
    // beginnings and equal display names, which is what puts the order of the offer to the test.
    auto word = [&random](const std::wstring& letters, size_t most) {
        std::wstring out(1 + random() % most, L' ');
        for (wchar_t& c : out) c = letters[random() % letters.size()];
        return U(out);
    };
    for (long long uid = 10; uid < 800; uid++) {
        g_members[7][uid] = {};
        g_users[uid] = {.name = word(L"abAB", 5), .display = word(L"aAb\u00F6\u00D6 ", 3)};
        // The remainder is 0 for about one person in nine, who is idle; the others are offline.
        // Both groups are needed, because being offline costs places in the order.
        g_users[uid].status = random() % 9 ? "offline" : "idle";
        personChanged(uid);
    }
    auto has = [](std::wstring text, std::wstring part) {
        for (std::wstring* s : {&text, &part})
            for (wchar_t& c : *s)
                if (c < 128) c = wchar_t(towlower(wint_t(c)));
        return text.find(part) != text.npos;
    };
    for (const wchar_t* query : {L"", L"a", L"B", L"ab", L"bab", L"\u00F6", L"b\u00D6", L"\u00D6\u00F6", L"aaaa"}) {
        std::vector<std::tuple<int, std::wstring, long long>> all;
        for (const auto& [uid, member] : membersOf(7)) {
            const std::wstring name = W(userOf(uid).name), display = wname(uid);
            // One letter is looked for at the beginning of a name and not within it, since it
            // would be found in too many. "b" doesn't find "ab" here, while "ab" does find "bab".
            const bool inside = wcslen(query) > 1 && (has(name, query) || has(display, query));
            const auto is = [&](const std::wstring& text) {
                return startsWithI(text, query) && text.size() == wcslen(query);
            };
            // A lower score is better: 0 for the name's beginning, 1 for the display name's, 2 for
            // a part within, 9 for no match. Being offline adds 3, so an offline person found
            // within a name has 2 + 3 = 5 and stays below the limit of 6, while 9 drops out.
            int score = startsWithI(name, query) ? 0 : startsWithI(display, query) ? 1 : inside ? 2 : 9;
            if (ustatus(uid) == "offline") score += 3;
            // A name that is written out in full replaces the score, and with it the 3 for being
            // offline: such a person stands first even among people who are online.
            if (is(name) || is(display)) score = is(name) ? -2 : -1;
            std::wstring order = display;
            for (wchar_t& c : order) c = wchar_t(towlower(wint_t(c)));
            if (score < 6) all.emplace_back(score, order, uid);
        }
        // Equal scores are ordered by the display name in small letters and then by the number of
        // the person, so the expected order has no ties. The best eight are kept, as many as the
        // list offers.
        std::ranges::sort(all);
        all.resize(std::min<size_t>(all.size(), 8));
        std::vector<long long> offered, best;
        for (const auto& [score, order, uid] : all) best.push_back(uid);

        fset(FIELD_COMPOSER, L"@" + std::wstring(query));
        SetFocus(control());
        // The position lies beyond the end of the text, so the control puts the caret at the end,
        // right behind the query that acCompute() looks at.
        SendMessageW(control(), EM_SETSEL, 100, 100);
        acCompute();
        // The list also holds rows that aren't members, such as @everyone and @here, and these
        // have no place in the comparison.
        for (const AcItem& item : g_ac.rows)
            if (item.kind == AcItem::Member) offered.push_back(item.id);
        EXPECT_EQ(offered, best) << U(query);
    }
    fset(FIELD_COMPOSER, L"");
}

// The list has to be computed when the key arrives and not when the window paints. Otherwise the
// first Enter would send "@al" instead of completing it.
TEST_F(Composer, CompletesTheWordBeforeItSends) {
    type("@al");
    key(VK_RETURN); // no frame came in between
    EXPECT_EQ(text(), "@alba ");
    EXPECT_TRUE(sent("msg_send").empty());
    key(VK_RETURN);
    ASSERT_EQ(sent("msg_send").size(), 1u);

    type("@");
    frame();
    EXPECT_EQ(chosen(), "alba");
    // From the first row Up goes round to the last one, and Down comes back the same way.
    key(VK_UP);
    EXPECT_EQ(chosen(), "@here");
    key(VK_DOWN);
    EXPECT_EQ(chosen(), "alba");
    // The three steps lead from alba to alma, to moss and then to @everyone, so the heading
    // between people and groups takes no step of its own.
    for (int i = 0; i < 3; i++) key(VK_DOWN); // over the heading
    EXPECT_EQ(chosen(), "@everyone");
    key(VK_TAB);
    EXPECT_EQ(text(), "@everyone ");
}

// Nothing takes the place of a name that was written out.
TEST_F(Composer, ANameThatStandsThereStays) {
    // An offline sam stands among nineteen people who are online and whose display names begin
    // with the same letters. He must still be recognised as the one who is meant, though by status
    // alone they would all come before him.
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
    for (long long uid = 20; uid < 40; uid++) g_members[7][uid] = {}, personChanged(uid);
    // Neither kai nor tea belongs to server 7. A friend's name may stand as written, so "@kai" is
    // sent, while tea is a stranger and "@tea" is completed to the member teapot.
    g_users[40].name = "kai"; // elsewhere
    g_friends[40] = "friend";
    g_users[41].name = "tea";
    personChanged(40);
    personChanged(41);
    const char* const names[] = {"dev-news", "team-1", "news-2", "news"};
    // Twelve channels whose names contain "news" come first, and the four special names follow
    // with the numbers 22 to 25. So "#news" has to become <#25>, the last of them, although more
    // than eight others match and stand before it.
    for (int i = 0; i < 16; i++) {
        g_channels[10 + i] = g_channels[5];
        g_channels[10 + i].pos = i;
        g_channels[10 + i].name = i < 12 ? "old-news-" + std::to_string(i) : names[i - 12];
    }
    for (const char* name : {"clearall", "clear", "warn"}) g_plCmds[7].push_back({{"name", name}});
    // Marks the commands of server 7 as already asked for, so the slash works with the three
    // above.
    g_plCmdsReq.insert(7);

    // `stays` is what the field holds after the key, and `sent` is the content of the posted
    // message. In each row one of the two is empty: the key either completed the word or sent the
    // text.
    const struct {
        const char* typed;
        int caretBack, key;
        const char *stays, *sent;
    } CASES[] = {
        {"/warn @sam", 0, VK_RETURN, "", "/warn @sam"},
        {"thanks @sam.", 0, VK_RETURN, "", "thanks @sam."},
        {"thanks @kai", 0, VK_RETURN, "", "thanks @kai"},
        {"@tea", 0, VK_RETURN, "@teapot ", ""}, // nobody means a stranger
        {"/clear", 0, VK_RETURN, "", "/clear"},
        {"read #news", 0, VK_RETURN, "", "read <#25>"},
        {"we are #1", 0, VK_RETURN, "", "we are #1"},
        {":OO", 0, VK_RETURN, "", ":OO"},
        {"@s", 0, VK_RETURN, "", "@s"},
        {"thanks @alba for it", 9, VK_RETURN, "", "thanks @alba for it"}, // within the name
        {"@alba", 0, VK_TAB, "@alba ", ""},
        {"@SAM", 0, VK_TAB, "@sam ", ""},
        {"@Samira", 0, VK_RETURN, "@ira ", ""},
        {"@s", 0, VK_TAB, "@sam.b ", ""},
        {"#te", 0, VK_RETURN, "#team-1 ", ""},
        {"/cl", 0, VK_RETURN, "/clearall ", ""},
        {":fox", 0, VK_RETURN, "\U0001F98A ", ""},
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
        // A text that was sent waits in the outbox until it comes back as a message. This answer
        // settles it before the next case, and the place in the table gives each message its own
        // rising number.
        if (*c.sent)
            receive("msg",
                    {{{"cid", "5"}, {"mid", std::to_string(100 + (&c - CASES))}, {"uid", "1"}, {"content", c.sent}}});
        fset(FIELD_COMPOSER, L"");
    }
    type("@sam");
    key(VK_DOWN); // chosen by hand, it is meant
    key(VK_RETURN);
    EXPECT_EQ(text(), "@sam.b ");
    fset(FIELD_COMPOSER, L"");
}

// Each word is typed directly in front of other text, so the end of the word must be found at the
// caret and not at the end of the field. The Thai and Hindi beginnings stop in the middle of a
// word, and "петров" is the second word of a display name. What gets inserted is the account name,
// for example @user10.
TEST_F(Composer, CompletesNamesOfEveryScriptInFrontOfAText) {
    for (auto [uid, display] : {std::pair(10, "Иван Петров"), {11, "प्रिया"}, {12, "เพื่อน"}}) {
        g_users[uid].name = "user" + std::to_string(uid);
        g_users[uid].display = display;
        g_members[7][uid] = {};
        personChanged(uid);
    }
    g_channels[8] = g_channels[5];
    g_channels[8].name = "Öffentlich";
    for (auto [typed, inserted] : {std::pair("@alb", "@alba "),
                                   {"@alba", "@alba "},
                                   {"@петров", "@user10 "},
                                   {"@प्", "@user11 "},
                                   {"@เพื่", "@user12 "},
                                   {"#öff", "#Öffentlich "},
                                   {":fox", "\U0001F98A "}}) {
        fset(FIELD_COMPOSER, L"can you look?");
        SendMessageW(control(), EM_SETSEL, 0, 0);
        type(typed);
        frame();
        key(VK_TAB);
        EXPECT_EQ(text(), std::string(inserted) + "can you look?");
    }
    fset(FIELD_COMPOSER, L"");
}

// Somebody comes or goes between the choice and the key, or between the look and the click.
TEST_F(Composer, WhoWasChosenStaysChosen) {
    // al10 to al21 are online and the rest offline, so "@al1" finds ten people, al10 to al19, of
    // whom eight fit into the list.
    for (long long uid = 10; uid < 30; uid++) {
        g_users[uid].name = g_users[uid].display = "al" + std::to_string(uid);
        g_users[uid].status = uid < 22 ? "online" : "offline";
        g_members[7][uid] = {};
        personChanged(uid);
    }
    auto turns = [&](long long uid, const char* status) {
        g_users[uid].status = status;
        personChanged(uid);
        byOthers();
        frame();
    };
    // Row 0 is al10, who goes offline himself; row 2 is in the middle; row 7 is al17, the last one
    // in the list. The choice has to follow the person in all three cases and not the number of
    // the row.
    for (const int down : {0, 2, 7}) {
        type("@al1");
        frame();
        for (int i = 0; i < down; i++) key(VK_DOWN);
        const std::string wanted = chosen();
        EXPECT_EQ(wanted, "al1" + std::to_string(down));
        turns(10, "offline");
        turns(18, "offline");
        EXPECT_EQ(chosen(), wanted);
        turns(10, "online"); // and pushes the last one out
        turns(18, "online");
        EXPECT_EQ(chosen(), wanted);
        key(VK_TAB);
        EXPECT_EQ(text(), "@" + wanted + " ");
        fset(FIELD_COMPOSER, L"");
    }
    type("@al1");
    frame();
    key(VK_DOWN);
    // A further letter asks for something else, so the choice made by hand for "@al1" no longer
    // holds and the first match counts again.
    type("9"); // another question
    frame();
    EXPECT_EQ(chosen(), "al19");

    fset(FIELD_COMPOSER, L"");
    type("@al1");
    frame();
    passTime(1000);
    const POINT at = middle(*find("al12"));
    // al11 goes offline between press and release, which moves al12 up by one row. The click
    // belongs to the person who was there when the button went down.
    press(at);
    turns(11, "offline");
    release(at);
    EXPECT_EQ(text(), "@al12 ");
    fset(FIELD_COMPOSER, L"");
    type("@al1");
    frame();
    passTime(1000);
    const POINT seen = middle(*find("al12"));
    // After al10 has gone, the place where al12 was seen shows somebody else, and no time has
    // passed since. A press there is refused, because the user aimed at the old row.
    turns(10, "offline");
    EXPECT_FALSE(takesPress(g_mainCtx, g_mainCtx.hits.at(size_t(hitIndexAt(g_mainCtx, seen)))))
        << "nobody has seen who lies there now";
    fset(FIELD_COMPOSER, L"");
}

// Two channels may have one name: it is the one that was picked, or stood there.
TEST_F(Composer, ALinkKeepsItsChannel) {
    // The copy has the same name, "dev", and position 99 puts it behind the first one. So pick(0)
    // means channel 5 and pick(1) means channel 9.
    g_channels[9] = g_channels[5];
    g_channels[9].pos = 99;
    auto pick = [&](int down) {
        type("#de");
        frame();
        for (int i = 0; i < down; i++) key(VK_DOWN);
        key(VK_TAB);
    };
    auto posted = [&] {
        key(VK_RETURN);
        const std::vector<Pkt> packets = sent("msg_send");
        return packets.size() == 1 ? packets[0].g("content") : "";
    };
    pick(1);
    // Undo and redo rewrite the text of the field, and the picked "#dev" has to keep pointing to
    // channel 9 through both. The class is named because the fixture has a key() of its own, which
    // hides this one.
    MainWindow::key('Z', CTRL);
    MainWindow::key('Y', CTRL);
    EXPECT_EQ(text(), "#dev ");
    EXPECT_EQ(posted(), "<#9>");

    type("see ");
    pick(1);
    type("and ");
    pick(0);
    // Typed by hand, the name means the first channel of that name, so it becomes <#5>. Between
    // backticks it is code and stays as it is.
    type("or #dev, `#dev`");
    selectChannel(6); // a draft
    selectChannel(5);
    EXPECT_EQ(text(), "see #dev and #dev or #dev, `#dev`");
    EXPECT_EQ(posted(), "see <#9> and <#5> or <#5>, `#dev`");

    Msg mine;
    mine.mid = 50;
    mine.uid = 1;
    // Channel 77 is unknown here and has no name to show. The edit must carry its number through
    // unchanged, next to the known <#9>.
    mine.content = "in <#9> and <#77>";
    g_chan[5].msgs.push_back(mine);
    startEdit(mine);
    type("!");
    key(VK_RETURN);
    const std::vector<Pkt> edits = sent("msg_edit");
    ASSERT_EQ(edits.size(), 1u);
    EXPECT_EQ(edits[0].g("content"), "in <#9> and <#77>!");
}

TEST_F(Composer, WhoHasDeletedHisAccountIsShownQuietly) {
    const char* const why = "This account doesn't exist any more.";
    const auto refuse = [&] { receive("error", {{{"ctx", "profile_get"}, {"msg", why}}}), frame(); };
    g_channels[8].kind = CH_DM;
    // A conversation with somebody about whom nothing is stored. The list after "@" offers just
    // me, and the refused profile is the sole sign that the account is gone.
    g_channels[8].peer = 99; // no record tells who that was
    g_chan[8].loaded = true;
    selectChannel(8);
    frame();
    type("@");
    frame();
    EXPECT_EQ(chosen(), g_me.display);
    type("x");
    frame();
    EXPECT_EQ(chosen(), "");

    refuse();
    EXPECT_TRUE(shows(why)) << "in place of the composer";
    EXPECT_FALSE(g_f[FIELD_COMPOSER].shown);
    for (const char* text : {"@", "Call", "View full profile"}) EXPECT_FALSE(find(text)) << text;
    selectChannel(5);
    // The card asks for the same profile. Its refusal is shown where the question arose, once in
    // place of the composer and once in the card, and in neither case as a notice.
    openProfileCard(99, 0, {100, 100, 120, 120});
    refuse();
    EXPECT_TRUE(shows(why)) << "in the card";
    EXPECT_TRUE(g_toasts.empty());
}

TEST_F(Composer, TheMouseLeadsInTheListOnlyAfterItHasMoved) {
    type("@");
    frame();
    // The place of the row can be read only while the list is open. The pointer is then put there
    // with the list closed, so that the list opens beneath a mouse that rests.
    const POINT everyone = middle(find("@everyone").value_or(RECT{}));
    fset(FIELD_COMPOSER, L"");
    move(everyone);
    type("@");
    frame();
    EXPECT_EQ(chosen(), "alba") << "it only rests there";
    key(VK_DOWN);
    frame();
    EXPECT_EQ(chosen(), "alma");
    // One pixel doesn't count as a movement, and nine do. Without this threshold a trembling mouse
    // would take the choice away from the arrow keys.
    move({everyone.x, everyone.y + 1});
    EXPECT_EQ(chosen(), "alma") << "the table shook";
    move({everyone.x, everyone.y + 9});
    EXPECT_EQ(chosen(), "@everyone");
    type("al");
    frame();
    EXPECT_EQ(chosen(), "alba") << "the rows under it are others now";
}

TEST_F(Composer, EscapeClosesTheListForThisWordOnly) {
    Msg mine;
    mine.mid = 9;
    mine.uid = 1;
    mine.content = "@";
    g_chan[5].msgs.push_back(mine);
    // Up in the empty field begins to edit my last message, whose text is "@", so a list opens
    // within an edit. Escape then has two things it could close, and the list has to go first.
    key(VK_UP);
    frame();
    EXPECT_EQ(chosen(), "alba");
    key(VK_ESCAPE);
    type("a");
    frame();
    EXPECT_EQ(chosen(), "");
    EXPECT_EQ(g_editing, 9);
    // The refusal holds for the word "@a" alone; a new "@" opens the list again. Of the two
    // Escapes that follow, the first closes the list and the second gives up the edit.
    type(" @");
    EXPECT_EQ(chosen(), "alba");
    key(VK_ESCAPE);
    key(VK_ESCAPE);
    EXPECT_EQ(g_editing, 0);
    EXPECT_EQ(text(), "");

    type("@a");
    key(VK_ESCAPE);
    key(VK_RETURN);
    ASSERT_EQ(sent("msg_send").size(), 1u);
    // Escape is remembered for a place in the text. After sending, the new word begins at the same
    // place, position 0, and must not inherit it.
    type("@"); // the next message begins at the same place
    EXPECT_EQ(chosen(), "alba");
}

TEST_F(Composer, ASlashAsksOnceForTheCommandsOfTheServer) {
    // Writing "/x" and taking the letter back leaves a slash twice in the field, and both times
    // the same server is meant. One question is enough.
    type("/x");
    key(VK_BACK);
    EXPECT_EQ(sent("pl_cmds").size(), 1u);
    receive("pl_cmds",
            {{{"gid", "7"}}, {{"name", "tides"}, {"desc", "High and low water"}, {"plugin", "Harbour master"}}});
    EXPECT_EQ(chosen(), "/tides");
    key(VK_TAB);
    EXPECT_EQ(text(), "/tides ");
    key(VK_RETURN);
    receive("error", {{{"ctx", "command"}, {"msg", "The harbour master sleeps."}}});
    pause();
    EXPECT_EQ(text(), "/tides\n");
    // The commands that were stored are dropped by this notice, so the next slash finds an empty
    // list and asks once more.
    receive("pl_cmds_changed", {{{"gid", "7"}}});
    fset(FIELD_COMPOSER, L"");
    type("/");
    EXPECT_EQ(chosen(), "");
    EXPECT_EQ(sent("pl_cmds").size(), 1u);
}

TEST_F(Composer, GivesBackWhatWasRefused) {
    Msg theirs;
    theirs.mid = 9;
    theirs.uid = 2;
    g_chan[5].msgs.push_back(theirs);
    startReply(9);
    type("see #random");
    key(VK_ESCAPE); // the list of channels
    key(VK_RETURN);
    auto packets = sent("msg_send");
    ASSERT_EQ(packets.size(), 1u);
    EXPECT_EQ(packets[0].g("content") + " to " + packets[0].g("reply"), "see <#6> to 9");

    // A message of my own, but of kind 1 and not written by me as text. It mustn't pass for the
    // arrival of "see <#6>", or the refusal two lines below would find nothing to give back.
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"kind", "1"}, {"content", "pinned a message"}}});
    type("next");
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    frame();
    EXPECT_EQ(text(), "next"); // it waits until there is room
    fset(FIELD_COMPOSER, L"");
    // Any key counts as writing, even Shift. giveDraftBack() therefore does nothing although the
    // field is empty, until pause() lets that time run out.
    key(VK_SHIFT);
    giveDraftBack(5);
    EXPECT_EQ(text(), "") << "the next word would be typed into it";
    pause();
    // The text that came back ends with a line break, so whatever is typed next stands on a line
    // of its own. Two visits show that it is kept with its reply in channel 5 and neither lost nor
    // doubled by changing channels.
    for (int visit = 0; visit < 2; visit++) { // it stays with its channel
        EXPECT_EQ(text(), "see #random\n");
        EXPECT_EQ(g_replyTo, 9);
        selectChannel(6);
        frame();
        EXPECT_EQ(text(), "");
        selectChannel(5);
        frame();
    }
}

TEST_F(Composer, TheRefusedTextIsTheOneThatWasAskedAbout) {
    for (const char* words : {"first", "second"}) {
        type(words);
        key(VK_RETURN);
    }
    // "rate" doesn't say what was refused, so the request itself is handed over. The first refusal
    // is about a friend and returns no text; the second is matched by its content and returns
    // "second", though "first" has waited longer.
    sawAnswer("rate", false, Pkt("friend_add").s("username", "alba"));
    sawAnswer("rate", false, Pkt("msg_send").s("content", "second"));
    pause();
    EXPECT_EQ(text(), "second\n");
}

// Whoever writes on at once has not seen it come back.
TEST_F(Composer, ARefusedTextDoesNotGrowIntoTheNext) {
    type("slow two");
    key(VK_RETURN);
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    frame();
    // The refused text was put into the field just before the first letter. The line break behind
    // it keeps the two apart: without it they would read "slow twoslow three".
    type("slow three");
    EXPECT_EQ(text(), "slow two\nslow three");

    fset(FIELD_COMPOSER, L"");
    g_channels[5].slow = 10;
    // Slowmode is counted in seconds and the time of a message in milliseconds. My message is
    // dated now, so with 10 seconds of slowmode Enter is held back in the client. Moving it back
    // by 10,000 ms further down ends that wait exactly.
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"ts", std::to_string(serviceNow() * 1000)}}});
    sent();
    type("four");
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    EXPECT_EQ(text(), "four") << "it would be refused";
    EXPECT_TRUE(toasted("Slowmode is on"));
    g_chan[5].msgs.back().ts -= 10'000;
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_send").size(), 1u);
}

TEST_F(Composer, WhatWaitsIsShown) {
    g_net.state = NET_DOWN;
    type("I come at six");
    key(VK_RETURN);
    EXPECT_EQ(text(), "");
    frame();
    EXPECT_FALSE(shows("I come at six")) << "most are posted at once";
    // The nonce also serves as the time of sending in milliseconds. Two seconds of age are enough
    // for the row above the composer to show the text.
    g_outbox.back().nonce -= 2000;
    frame();
    EXPECT_TRUE(shows("Not posted yet: I come at six"));
    picture("composer-waits");
    type("a newer one");
    // Together with the 2000 ms above, the text is now 122 seconds old, which is past the two
    // minutes in which it would still be sent by itself. It goes back to its author instead.
    g_outbox.back().nonce -= 120'000; // the line is back after two minutes
    g_net.state = NET_UP;
    workOutbox();
    frame();
    EXPECT_TRUE(shows("Not sent: I come at six")) << "behind what he writes";
    // Leaving the channel puts "a newer one" away as a draft. On the way back the older text comes
    // first, and the newer one follows once the field is empty.
    selectChannel(6);
    selectChannel(5);
    EXPECT_EQ(text(), "I come at six\n") << "before what is younger";
    fset(FIELD_COMPOSER, L"");
    pause();
    EXPECT_EQ(text(), "a newer one");
}

TEST_F(Composer, WhatCameBackKeepsItsOrderAlsoAfterALookElsewhere) {
    g_net.state = NET_DOWN;
    for (const char* text : {"alpha", "beta", "gamma"}) {
        type(text);
        key(VK_RETURN);
    }
    // At 121 seconds the three texts are too old to be sent, so they come back one at a time,
    // oldest first. A look at another channel between them mustn't mix up the order.
    for (Text& t : g_outbox) t.nonce -= 121'000;
    g_net.state = NET_UP;
    workOutbox();
    for (const char* text : {"alpha\n", "beta\n", "gamma\n"}) {
        pause();
        selectChannel(6);
        selectChannel(5);
        // The class is named because the loop variable `text` hides the method.
        EXPECT_EQ(Composer::text(), text);
        fset(FIELD_COMPOSER, L"");
    }
}

TEST_F(Composer, AnUploadThatWasCutOffIsTold) {
    Folder folder;
    folder.write("photo.png", "x");
    // The upload ends once with the program and once with a sign-out and sign-in in the same run.
    // Both ways have to leave a notice and bring the file back into its channel.
    for (bool quits : {true, false}) {
        addPendingFile(W(folder / "photo.png"));
        key(VK_RETURN);
        ASSERT_TRUE(g_up.active);
        if (quits) {
            nextRun(5, "");
        } else {
            unsentSignedOut();
            unsentSignedIn();
            workOutbox();
        }
        EXPECT_TRUE(toasted("Your message waits in #dev.")) << quits;
        selectChannel(6);
        selectChannel(5);
        pause();
        EXPECT_EQ(g_pending.size(), 1u);
        g_pending.clear();
        g_toasts.clear();
    }
}

// A GIF was picked and not written: nobody writes on with its address.
TEST_F(Composer, AGifIsAnAnswerAndLeavesNothingBehind) {
    receive("msg", {{{"cid", "5"}, {"mid", "9"}, {"uid", "2"}, {"content", "How was it?"}}});
    startReply(9);
    // The last argument marks the address as picked and not typed. It takes the reply along like a
    // written message, but after a refusal there is a notice and no text in the field.
    sendMessageText(5, "https://example.org/boat.gif", true);
    EXPECT_EQ(sent("msg_send").at(0).g("reply"), "9");
    EXPECT_EQ(g_replyTo, 0);
    receive("error", {{{"ctx", "msg_send"}, {"msg", "No GIFs here."}}});
    pause();
    EXPECT_EQ(text(), "");
    EXPECT_TRUE(toasted("No GIFs here."));
}

TEST_F(Composer, WhoAnswersADeletedMessageIsTold) {
    const auto deleted = [this](const char* mid) {
        receive("msg_del", {{{"cid", "5"}, {"mid", mid}}});
        const bool told = toasted("The message that you answered was deleted.");
        g_toasts.clear();
        return told;
    };
    EXPECT_FALSE(deleted("8"));
    startReply(9);
    type("yes");
    EXPECT_TRUE(deleted("9"));
    startReply(10);
    key(VK_RETURN);
    // The message that arrives has no "reply" although one was sent with it, so the answered
    // message must have gone in between.
    receive("msg", {{{"cid", "5"}, {"mid", "20"}, {"uid", "1"}, {"content", "yes"}}});
    EXPECT_TRUE(toasted("The message that you answered was deleted.")) << "as it arrived";
}

TEST_F(Composer, KeepsItsTextWhileWritingIsNotAllowedAndGrowsToEightLines) {
    const int line = lineHeight(F[FONT_BODY]);
    // Up to eight lines the field grows with its text; the ninth has to be scrolled to, so the
    // height stays at eight lines.
    for (int lines : {1, 8, 9}) {
        std::wstring text = L"1";
        for (int i = 2; i <= lines; i++) text += L"\n" + std::to_wstring(i);
        fset(FIELD_COMPOSER, text);
        frame();
        const RECT& r = g_f[FIELD_COMPOSER].curRect;
        EXPECT_EQ(r.bottom - r.top, std::min(lines, 8) * line);
    }
    // In the first round nothing else takes the keyboard while the composer is hidden, and it gets
    // it back. In the second the search has it meanwhile, and the returning composer must leave it
    // there.
    for (int chosen : {FIELD_COMPOSER, FIELD_MESSAGE_SEARCH}) { // who had the keys before, or took them meanwhile
        SetFocus(control());
        g_channels[5].perms = 0;
        frame();
        EXPECT_FALSE(g_f[FIELD_COMPOSER].shown);
        if (chosen != FIELD_COMPOSER) SetFocus(g_f[chosen].hwnd);
        frame();
        g_channels[5].perms = 0x3CFE01;
        frame();
        EXPECT_TRUE(g_f[FIELD_COMPOSER].shown);
        EXPECT_EQ(GetFocus(), g_f[chosen].hwnd);
    }
    EXPECT_EQ(text(), "1\n2\n3\n4\n5\n6\n7\n8\n9");
}

TEST_F(Composer, UploadsOneFileAfterTheOtherAndNeverTooMuchAtOnce) {
    Folder folder;
    // One byte more than 256 KiB, so with pieces of at most 64 KiB it takes at least five, and the
    // last byte is easily lost by a wrong rounding.
    folder.write("first.bin", std::string(262145, 'a'));
    folder.write("second.bin", std::string(3 << 20, 'b'));
    for (const char* name : {"first.bin", "second.bin"}) addPendingFile(W(folder / name));
    key(VK_RETURN);
    auto begun = soon("upload_begin");
    ASSERT_EQ(begun.size(), 1u);

    // This answer carries a key that belongs to no present upload. The client tells the service to
    // drop f0 and goes on waiting for its own key.
    receive("upload_ready", {{{"key", "of an older one"}, {"fid", "f0"}}});
    EXPECT_EQ(sent("upload_abort").at(0).g("fid"), "f0");
    receive("upload_ready", {{{"key", begun[0].g("key")}, {"fid", "f1"}}});
    size_t bytes = 0, most = 0;
    while (bytes < 262145 && !HasFailure())
        for (const Pkt& p : soon("upload_chunk")) {
            bytes += p.g("d").size();
            most = std::max(most, p.g("d").size());
            receive("upload_ack", {{{"fid", "f1"}, {"got", std::to_string(bytes)}}});
        }
    EXPECT_EQ(bytes, 262145u);
    EXPECT_LE(most, 64u << 10) << "nothing overtakes it, and the line may be slow";
    receive("upload_done", {{{"fid", "f1"}}});
    begun = soon("upload_begin");
    ASSERT_EQ(begun.size(), 1u);

    receive("upload_ready", {{{"key", begun[0].g("key")}, {"fid", "f2"}}});
    bytes = 0;
    // Acknowledged once per megabyte, the upload has to go on that far without hearing anything.
    // It also mustn't run away: fewer than 256 KiB may leave beyond the mark before the answer
    // comes.
    for (size_t megabyte = 1 << 20; megabyte <= 3 << 20; megabyte += 1 << 20) { // a service may answer as rarely
        for (; bytes < megabyte; uploadPump(), endDiskWork(), Sleep(1))
            for (const Pkt& p : sent("upload_chunk")) bytes += p.g("d").size();
        EXPECT_LT(bytes, megabyte + (256u << 10));
        receive("upload_ack", {{{"fid", "f2"}, {"got", std::to_string(bytes)}}});
    }
    receive("upload_done", {{{"fid", "f2"}}});
    auto packets = sent("msg_send");
    ASSERT_EQ(packets.size(), 1u);
    // One message carries both files, their ids joined by a comma in the order in which they were
    // attached. The content is present though nothing was typed, and the reply is left out
    // entirely.
    EXPECT_EQ(packets[0].g("files"), "f1,f2");
    EXPECT_TRUE(packets[0].records[0].count("content"));
    EXPECT_FALSE(packets[0].records[0].count("reply"));
}

// SetUp leaves all pieces sent, the first one acknowledged after the loss, and the client asking
// the service how far it has come. Each test begins with the answer to that question. `files`
// counts the uploads begun, so fid() names the newest one.
struct Interrupted : Composer { // an upload of three pieces is on its way when the connection is lost
    Folder folder;
    int files = 0;
    std::vector<size_t> ends; // of the pieces
    void SetUp() override {
        Composer::SetUp();
        // The pace learned from earlier uploads would change the size of the pieces. Starting
        // afresh gives the same pieces in each test.
        g_uploadPace = {};
        folder.write("notes.txt", std::string(40'000, 'n'));
        addPendingFile(W(folder / "notes.txt"));
        key(VK_RETURN);
        begins();
        uploadLostConnection();
        has(ends[0]);
        EXPECT_TRUE(sent("upload_chunk").empty()) << "it would leave a gap";
        uploadResume();
        EXPECT_EQ(left(), 0u) << "asks";
    }
    std::string fid() const { return "f" + std::to_string(files); }
    // Adds up the bytes of the pieces that come next. It waits until there is at least one, so 0
    // means that an empty piece was sent, which is how the client asks, and not that nothing came.
    static size_t left(std::vector<size_t>* ends = nullptr) {
        size_t bytes = 0;
        const std::vector<Pkt> pieces = soon("upload_chunk");
        for (const Pkt& p : pieces) {
            bytes += p.g("d").size();
            if (ends) ends->push_back(bytes);
        }
        return bytes;
    }
    // Expects an upload from its first byte: a new upload_begin, a new id, and then all 40,000
    // bytes. `ends` is filled anew, since the totals of the former upload say nothing about this
    // one.
    void begins() {
        const std::string key = soon("upload_begin").at(0).g("key");
        files++;
        receive("upload_ready", {{{"key", key}, {"fid", fid()}}});
        ends.clear();
        ASSERT_EQ(left(&ends), 40'000u);
    }
    void has(size_t bytes) { receive("upload_ack", {{{"fid", fid()}, {"got", std::to_string(bytes)}}}); }
    void isPosted() {
        receive("upload_done", {{{"fid", fid()}}});
        const auto messages = sent("msg_send");
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_EQ(messages[0].g("files"), fid());
    }
};

TEST_F(Interrupted, AnUploadGoesOnWhereTheServiceHasIt) {
    // The number still grows from one answer to the next, so pieces of the lost connection are
    // arriving and the client asks again. Once the same number comes twice it is final, and the
    // rest is sent from there: 40,000 less ends[1].
    has(ends[0]);
    has(ends[1]); // the last line had still brought some
    EXPECT_EQ(left(), 0u) << "more may come";
    has(ends[1]);
    EXPECT_EQ(left(), 40'000 - ends[1]);
    has(40'000);
    isPosted();
}

TEST_F(Interrupted, AnUploadThatWasCompleteIsPosted) {
    has(40'000);
    isPosted();
}

TEST_F(Interrupted, AnUploadBeginsAnewWhereNothingIsKeptAndNobodyAsksAgain) {
    const std::function<void()> answers[] = {
        [] {
            receive("error", {{{"ctx", "upload_chunk"}, {"msg", "That upload has ended."}}});
        },
        [&] {
            receive("upload_ack", {{{"fid", fid()}}});
        },
        [] {
            // The third kind of answer is none at all: just over three seconds after the last sign
            // the client stops waiting and starts over.
            g_up.answeredAt -= 3001;
            uploadPump();
        },
    };
    for (const auto& answer : answers) {
        answer();
        begins();
        // The service has just shown that it keeps no parts, so the next loss leads straight to a
        // new upload without the question.
        uploadLostConnection();
        uploadResume();
        begins();
        // Forgets what was learned, so that the next round asks again. The count of falls is
        // cleared too, or the repeated losses of this test would make the client give the file up.
        g_up.parts = UploadJob::UNKNOWN;
        g_up.falls = 0;
        uploadLostConnection();
        uploadResume();
        EXPECT_EQ(left(), 0u) << "asks";
    }
}

TEST_F(Composer, AFileThatIsSentBetweenConnectionAndRecordsWaits) {
    Folder folder;
    folder.write("notes.txt", "notes");
    uploadLostConnection();
    addPendingFile(W(folder / "notes.txt"));
    key(VK_RETURN);
    EXPECT_TRUE(sent("upload_begin").empty()) << "the service would refuse it";
    uploadResume();
    EXPECT_EQ(soon("upload_begin").size(), 1u);
}

TEST_F(Interrupted, AnUploadBeginsAnewWhenTheSumIsWrong) {
    has(ends[1]);
    has(ends[1]);
    // Neither this number nor the one below, ends[2] - 1, is the end of a piece that was sent. The
    // client can't tell which bytes are there, so it begins anew under another id.
    has(ends[1] + 1); // an earlier line has brought more
    begins();
    uploadLostConnection();
    uploadResume();
    has(ends[2] - 1); // a piece is missing
    begins();
    isPosted();
}

TEST_F(Interrupted, AnUploadBeginsAnewAfterMaintenance) { // pieces were refused, and others perhaps not
    receive("error", {{{"ctx", "maint"}, {"msg", "Back soon."}}});
    uploadLostConnection();
    uploadResume();
    begins();
}

// A firewall, or the service itself, hangs up at about the same place. On a train lines go silent anywhere.
TEST_F(Composer, AFileThatEndsEachConnectionIsGivenBack) {
    Folder folder;
    folder.write("big.bin", std::string(300'000, 'x'));
    for (bool hungUp : {true, false}) {
        g_net.hungUp = hungUp;
        g_pending.clear();
        addPendingFile(W(folder / "big.bin"));
        key(VK_RETURN);
        int falls = 0;
        // The limit of nine ends the test even if the file is never given up. `falls` counts the
        // lost connections until then: two where the line was hung up, five where it merely went
        // silent.
        for (; g_up.active && falls < 9; falls++) {
            const std::string fid = "f" + std::to_string(falls);
            receive("upload_ready", {{{"key", soon("upload_begin").at(0).g("key")}, {"fid", fid}}});
            // The totals alternate between 100,000 and 120,000. Connections that end that close
            // together point to the file and not to chance.
            receive("upload_ack", {{{"fid", fid}, {"got", std::to_string(100'000 + falls % 2 * 20'000)}}});
            forgetRequests();
            uploadLostConnection();
            uploadResume();
            if (g_up.asking) receive("error", {{{"ctx", "upload_chunk"}, {"msg", "That upload has ended."}}});
        }
        EXPECT_EQ(falls, hungUp ? 2 : 5);
        EXPECT_TRUE(toasted("The connection is lost whenever big.bin is sent."));
        g_toasts.clear();
    }
}

TEST_F(Composer, APictureThatIsSentAtOnceStillTellsItsSize) {
    Folder folder;
    Gdiplus::Bitmap picture(40, 20);
    folder.write("boat.png", qv::encodePng(picture));
    addPendingFile(W(folder / "boat.png"));
    key(VK_RETURN); // it is still being decoded
    const std::vector<Pkt> begun = soon("upload_begin");
    ASSERT_EQ(begun.size(), 1u);
    // Size and preview are known only after decoding, so upload_begin has to wait for it even when
    // Enter came first.
    EXPECT_EQ(begun[0].g("w") + " x " + begun[0].g("h"), "40 x 20");
    EXPECT_NE(begun[0].g("th"), "");
}

TEST_F(Composer, APhotoIsToldAsItIsStoredAndHowItIsHeld) {
    Folder folder;
    Gdiplus::Bitmap upright(20, 40);
    folder.write("pier.jpg", qv::asStored(upright, 6, 90));
    addPendingFile(W(folder / "pier.jpg"));
    // Waits until the picture has been read and decoded. The preview is already turned upright, 40
    // high, while the service is told the size as stored, 40 x 20.
    for (; isComing(g_pending[0]); takePictures()) endDiskWork();
    EXPECT_EQ(g_pending[0].seen->preview->GetHeight(), 40u);
    key(VK_RETURN);
    const Pkt begun = soon("upload_begin").at(0);
    EXPECT_EQ(begun.g("w") + " x " + begun.g("h"), "40 x 20");
    // The literal is cut after each \x1F that a digit follows, because a hexadecimal escape takes
    // in as many hexadecimal digits as it finds: "\x1F9" would be one character.
    const std::string att = "f1\x1Fpier.jpg\x1F"
                            "9\x1F"
                            "1\x1F"
                            "40\x1F"
                            "20\x1F"
                            "0\x1F" +
                            begun.g("th");
    const Msg arrived = makeMsg({{"mid", "9"}, {"att", att}});
    // The size was sent as 40 x 20 and comes out as 20 x 40. What tells how the photo is held
    // therefore travels in the "th" field.
    EXPECT_EQ(std::pair(arrived.att.at(0).w, arrived.att.at(0).h), std::pair(20, 40));
}

TEST_F(Composer, AFileThatWasEditedMeanwhileArrivesWhole) {
    Folder folder;
    for (const char* name : {"longer.txt", "shorter.txt"}) {
        folder.write(name, "my notes");
        addPendingFile(W(folder / name));
        while (isComing(g_pending.back())) endDiskWork();
    }
    // Both files have been read once, with 8 bytes, before they change to 17 and 5. With the old
    // size the first would arrive cut by 9 bytes and the second would lack 3, so size and content
    // have to be taken again when the message is sent.
    folder.write("longer.txt", "my notes of today");
    folder.write("shorter.txt", "notes");
    key(VK_RETURN);
    for (const std::string text : {"my notes of today", "notes"}) {
        const Pkt begun = soon("upload_begin").at(0);
        EXPECT_EQ(begun.g("size"), std::to_string(text.size()));
        receive("upload_ready", {{{"key", begun.g("key")}, {"fid", text}}});
        EXPECT_EQ(soon("upload_chunk").at(0).g("d"), text);
        receive("upload_done", {{{"fid", text}}});
    }
}

TEST_F(Composer, ADocumentThatIsSavedWhileItUploadsArrivesWhole) {
    const size_t SIZE = 6 << 20; // more than leaves at once
    Folder folder;
    std::string fid, arrived;
    // Reads pieces and acknowledges them until enough has arrived or the upload has another id.
    // The second way out is needed because a changed file makes the client begin anew, and then
    // the rest never comes.
    const auto arrives = [&](size_t most) { // or it is given up
        return eventually([&] {
            endDiskWork();
            for (const Pkt& p : sent("upload_chunk")) arrived += p.g("d");
            receive("upload_ack", {{{"fid", fid}, {"got", std::to_string(arrived.size())}}});
            return arrived.size() >= most || g_up.fid != fid;
        });
    };
    // Old and new have the same size, so the time of the file is what tells them apart. The copy
    // is written again until its time differs, and the rename then swaps it in whole, so no reader
    // sees a half-written file.
    const auto save = [&](char letter) { // at one stroke; the clock of files ticks slowly
        const auto before = std::filesystem::last_write_time(folder / "novel.txt");
        do folder.write("new", std::string(SIZE, letter));
        while (std::filesystem::last_write_time(folder / "new") == before);
        std::filesystem::rename(folder / "new", folder / "novel.txt");
    };
    folder.write("novel.txt", std::string(SIZE, '0'));
    addPendingFile(W(folder / "novel.txt"));
    key(VK_RETURN);
    // The first save comes while the file is still being read, and the upload starts again with
    // the new text, under the id "ff". The second comes when the content is already in memory, and
    // the upload finishes with what it has: '1' throughout, no mixture.
    for (char letter : {'1', '2'}) { // the second time it has been read whole by then
        fid += "f";
        arrived.clear();
        receive("upload_ready", {{{"key", soon("upload_begin").at(0).g("key")}, {"fid", fid}}});
        ASSERT_TRUE(arrives(1 << 20));
        save(letter);
        ASSERT_TRUE(arrives(SIZE));
    }
    // Compared inside EXPECT_TRUE, so that a failure doesn't print twelve megabytes.
    EXPECT_TRUE(arrived == std::string(SIZE, '1'));
    g_up = {};
}

TEST_F(Composer, NoFileWaitsWhereNoneMayBeSent) {
    Folder folder;
    folder.write("notes.txt", "x");
    // Tries to attach the file and empties the list again, so each call answers for itself: true
    // if the file was taken.
    const auto attached = [&] {
        addPendingFile(W(folder / "notes.txt"));
        return !std::exchange(g_pending, {}).empty();
    };
    EXPECT_TRUE(attached());
    for (long long taken : {Perm::SendMessages, Perm::AttachFiles}) {
        g_channels[5].perms &= ~taken;
        EXPECT_FALSE(attached());
        g_channels[5].perms |= taken;
    }
    openModal(Mo::Settings); // where a picture may be meant for the profile
    frame();
    EXPECT_FALSE(attached());
    closeAllModals();
    frame();
    EXPECT_TRUE(attached());
    // The mute is stored as the time at which it ends, here one minute from now. The permissions
    // are untouched, so this is a reason of its own with a notice of its own.
    g_members[7][g_me.id].mu = serviceNow() + 60;
    EXPECT_FALSE(attached());
    EXPECT_TRUE(toasted("You're muted in this server."));
}

TEST_F(Composer, WhatCannotBeAttachedIsTold) {
    Folder folder;
    addPendingFile(W(folder.path));
    // Whether it is a folder is found out on the disk thread. The entry stands in the list for a
    // moment and disappears with the notice.
    EXPECT_TRUE(eventually([&] { return endDiskWork(), g_pending.empty(); }));
    EXPECT_TRUE(toasted("Pack " + folder.path.substr(folder.path.rfind('/') + 1) + " into one file first."));
    addDroppedFiles(nullptr); // an address of the web, or a phone's
    EXPECT_TRUE(toasted("Save it as a file on this computer first."));
}

// Whoever opens this file waits for somebody who never writes.
TEST_F(Composer, NothingWaitsForAFileThatStalls) {
    Folder folder;
    folder.write("film.mp4", "film");
    addPendingFile(W(folder / "film.mp4"));
    for (; isComing(g_pending[0]); Sleep(1)) endDiskWork();
    std::filesystem::remove(folder / "film.mp4");
    // Opening a named pipe for reading blocks until somebody opens it for writing, so the thread
    // that reads the file hangs here. Other disk work still has to finish, and a text sent
    // afterwards must not wait for the upload.
    ASSERT_EQ(mkfifo((folder / "film.mp4").c_str(), 0600), 0);
    key(VK_RETURN);
    EXPECT_TRUE(finishDiskWork());
    type("Wait a moment");
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_send").size(), 1u);
    uploadCancel();
    std::ofstream(folder / "film.mp4"); // lets the thread go
}

TEST_F(Composer, CopiedFilesAndPicturesAreAttached) {
    // xclip takes over the clipboard in its own time. The paste is sent only after the clipboard
    // shows the expected kind of content, or it would still find the former one.
    const auto paste = [](const char* form, const std::string& data) {
        ASSERT_TRUE(qv_giveTo({"xclip", "-selection", "clipboard", "-t", form}, data));
        const bool picture = std::string_view(form) == "image/png";
        while (picture ? !qv::copiedByOthers().picture : qv::copiedByOthers().files.empty()) Sleep(10);
        SendMessageW(control(), WM_PASTE, 0, 0);
    };
    Folder folder;
    folder.write("my notes.txt", "notes");
    // The list of files holds addresses, so the space is written as %20 and has to be turned back
    // into the real name.
    paste("text/uri-list", "file://" + folder.path + "/my%20notes.txt\r\n");
    ASSERT_EQ(g_pending.size(), 1u);
    EXPECT_EQ(g_pending[0].name, L"my notes.txt");
    EXPECT_EQ(text(), "");
    g_pending.clear();

    Gdiplus::Bitmap picture(40, 20);
    const std::string png = qv::encodePng(picture);
    paste("image/png", png);
    EXPECT_EQ(g_pending.size(), 1u);
    key(VK_RETURN); // it is still on its way
    const std::vector<Pkt> begun = soon("upload_begin");
    EXPECT_EQ(begun[0].g("w") + " x " + begun[0].g("h") + ", " + begun[0].g("size"),
              "40 x 20, " + std::to_string(png.size()));
}

TEST_F(Composer, AllOfTenFilesCanBeReached) {
    Folder folder;
    for (int i = 0; i < 10; i++) {
        folder.write(std::to_string(i) + ".txt", "notes");
        addPendingFile(W(folder / (std::to_string(i) + ".txt")));
    }
    resize(940, 640);
    const auto remove = [&](const char* name) {
        const RECT r = find(name).value();
        // The bin has no text to look for, so it is found from the name below it by a fixed
        // distance, scaled with px().
        click(POINT{r.left + px(94), r.top - px(76)}); // its bin
        return g_pending.size();
    };
    EXPECT_EQ(remove("9.txt"), 9u); // the newest ones are in sight
    const auto area = std::ranges::find(g_scrollAreas, int(SCROLL_PANEL), &ScrollArea::id);
    ASSERT_NE(area, g_scrollAreas.end());
    EXPECT_GT(area->max, 0);
    // Position and target are set together. With the old target the list would glide back to the
    // end before the click.
    g_scroll[SCROLL_PANEL] = g_scrollTo[SCROLL_PANEL] = 0;
    frame();
    EXPECT_EQ(remove("0.txt"), 8u);
}

TEST_F(Composer, ACancelledUploadWaitsForAnEmptyField) {
    Folder folder;
    folder.write("notes.txt", "notes");
    addPendingFile(W(folder / "notes.txt"));
    type("my notes");
    key(VK_RETURN);
    type("meanwhile");
    g_toasts.clear();
    // The cancelled message comes back with its text and its file, but the field holds
    // "meanwhile". Both wait until that has been sent, so that neither text is written into the
    // other.
    uploadCancel();
    EXPECT_TRUE(g_toasts.empty()); // it is no failure
    frame();
    EXPECT_EQ(text(), "meanwhile");
    EXPECT_TRUE(g_pending.empty());
    key(VK_RETURN);
    pause();
    EXPECT_EQ(text(), "my notes\n"); // apart from what he may be about to type
    EXPECT_EQ(g_pending.size(), 1u);
}

TEST_F(Composer, AVoiceMessageLastsAtLeastHalfASecond) {
    g_vrecActive = true;
    // 24 packets of 20 ms are 480 ms and too short; 25 packets are 500 ms and just long enough.
    g_vrec.packets = frames(24);
    EXPECT_FALSE(finishVoiceMessage(true));
    EXPECT_EQ(g_toasts.back().title, L"Too short");

    g_vrecActive = true;
    g_vrec.packets = frames(25);
    EXPECT_TRUE(finishVoiceMessage(true));
    OggOpus sound(*g_up.text.files.at(0).bytes);
    while (!sound.decode(1000)) {}
    // Half a second at 48000 samples per second is 24,000; the tolerance of 960 is one packet.
    EXPECT_NEAR(double(sound.samples.size()), 24000, 960);

    g_up = {};
    onNotice(NOTICE_RECORDER_LIMIT, 0); // on its way while I pressed the button
    EXPECT_FALSE(g_up.active);
}

TEST_F(Composer, AForgottenRecordingIsNotSent) {
    // Nobody can be at the keyboard, so reaching the limit doesn't send the recording. It is put
    // with the files of channel 5 for its author to decide.
    qvs().keyboardAway = true; // the screen is locked
    g_vrecActive = true;
    g_vrecCid = 5;
    g_vrec.packets = frames(30);
    onNotice(NOTICE_RECORDER_LIMIT, 0);
    qvs().keyboardAway = false;
    EXPECT_FALSE(g_up.active);
    EXPECT_TRUE(toasted("Your voice message waits in its channel."));
    frame();
    EXPECT_EQ(g_pending.size(), 1u);
}

TEST_F(Composer, ARecordingIsSentThoughTheDiskIsFull) {
    g_vrecActive = true;
    g_vrec.packets = frames(25);
    FullDisk disk(100);
    EXPECT_TRUE(finishVoiceMessage(true));
    receive("upload_ready", {{{"key", soon("upload_begin").at(0).g("key")}, {"fid", "f1"}}});
    // "OggS" begins each page of an Ogg file, so the upload got its content from memory though
    // nothing could be written to the disk.
    EXPECT_EQ(soon("upload_chunk").at(0).g("d").substr(0, 4), "OggS");
}

TEST_F(Composer, ARecordingStaysWithItsChannel) {
    for (bool full : {false, true}) {
        g_vrecActive = true;
        g_vrecCid = 5;
        g_vrec.packets = frames(30);
        {
            // The full disk has to last until the writing was tried, which is why finishDiskWork()
            // stands inside this block. The result is handed over after it, and the notice is
            // expected only in the round with the full disk. In both rounds the recording can be
            // sent from its channel.
            std::optional<FullDisk> disk;
            if (full) disk.emplace(100);
            selectChannel(6);
            finishDiskWork();
        }
        endDiskWork();
        EXPECT_EQ(toasted("It waits in its channel until Quorvel closes. Is the disk full?"), full);
        frame();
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

TEST_F(Composer, AnEditThatChangesNothingIsNotSent) {
    Rec mine{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "at six"}};
    receive("msg", {mine});
    key(VK_UP);
    // The message changes elsewhere while my edit is still untouched, so the field follows to "at
    // seven". Enter then finds no difference and ends the edit without a packet.
    mine["content"] = "at seven"; // on the telephone
    receive("msg_update", {mine});
    EXPECT_EQ(text(), "at seven");
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_edit").empty());
    EXPECT_EQ(g_editing, 0);

    key(VK_UP);
    type(" sharp");
    selectChannel(6);
    // This time the edit holds changes of its own when the message changes elsewhere. Enter shows
    // the other version instead of overwriting it, and the edit is sent after "Replace".
    mine["content"] = "at eight";
    receive("msg_update", {mine});
    selectChannel(5);
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_edit").empty()) << "it would undo the correction";
    frame();
    EXPECT_TRUE(shows("at eight"));
    picture("composer-edited-elsewhere");
    click("Replace");
    EXPECT_EQ(sent("msg_edit").at(0).g("content"), "at seven sharp");
}

TEST_F(Composer, ARefusedEmptyEditDoesNotTakeTheNextMessage) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "at six"}}});
    key(VK_UP);
    fset(FIELD_COMPOSER, L"");
    key(VK_RETURN);
    receive("error", {{{"ctx", "msg_edit"}, {"msg", "An empty message can't be saved."}}});
    // Nothing of the refused empty edit is put back. If message 10 were still being edited, the
    // next text would replace it instead of being posted.
    pause();
    EXPECT_EQ(g_editing, 0);
}

// Quicker than the window paints: a key may follow the click at once.
TEST_F(Composer, EachChannelHasItsOwnTextFilesAndReply) {
    Folder folder;
    folder.write("notes.txt", "notes");
    startReply(9);
    addPendingFile(W(folder / "notes.txt"));
    type("for dev");
    selectChannel(6);
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    EXPECT_EQ(text() + "|" + std::to_string(g_pending.size() + size_t(g_replyTo)), "|0");
    type("for random");
    goHome();

    // An upload in another channel is under way. It must not keep the draft, the file and the
    // reply of channel 5 from coming back at once.
    g_up.active = true; // somewhere else
    selectChannel(5);
    type("!");
    EXPECT_EQ(text(), "for dev!");
    EXPECT_EQ(g_pending.size(), 1u);
    EXPECT_EQ(g_replyTo, 9);
    g_up = {};
    selectChannel(6);
    key(VK_RETURN);
    const auto packets = sent("msg_send");
    ASSERT_EQ(packets.size(), 1u);
    EXPECT_EQ(packets[0].g("cid") + packets[0].g("content") + packets[0].g("reply"), "6for random");

    // A reply without a word is kept as a draft, too. It has to be dropped when its message is
    // deleted while another channel is on screen.
    startReply(8); // nothing is written yet
    selectChannel(5);
    receive("msg_del", {{{"cid", "6"}, {"mid", "8"}}});
    selectChannel(6);
    EXPECT_EQ(g_replyTo, 0);
}

TEST_F(Composer, TheNextRunGoesOnWithAllOfIt) {
    Folder folder;
    for (const char* name : {"notes.txt", "gone.txt"}) {
        folder.write(name, "notes");
        addPendingFile(W(folder / name));
    }
    g_pending[0].spoiler = true;
    type("with notes");
    selectChannel(6);
    type("sent at the very end");
    key(VK_RETURN);
    // The file disappears between the runs. The entry is restored and then removed with a notice
    // when the disk reports it missing, while notes.txt keeps its spoiler mark.
    std::filesystem::remove(folder / "gone.txt");
    nextRun(6, "sent at the very end");
    selectChannel(6);
    EXPECT_EQ(text(), "");
    selectChannel(5);
    EXPECT_EQ(text(), "with notes");
    ASSERT_TRUE(eventually([] { return endDiskWork(), g_pending.size() == 1; }));
    EXPECT_TRUE(g_pending[0].name == L"notes.txt" && g_pending[0].spoiler);
    EXPECT_TRUE(toasted("It is gone, or its name holds a backslash or an unreadable character."));
}

// The program was killed, and his telephone has written meanwhile.
TEST_F(Composer, WhatWasNeverSentStillStandsThere) {
    type("Bring");
    // The draft is the beginning of a message that is posted, but it was never sent. Only a text
    // that was sent may be taken as posted, so it stays.
    nextRun(5, "Bring the boat home");
    selectChannel(5);
    EXPECT_EQ(text(), "Bring");
}

TEST_F(Composer, TheSameWordsTwiceAreTwoTexts) {
    type("on my way");
    key(VK_RETURN);
    type("on my way");
    // One message is found in the channel and two texts have the same words. It settles the one
    // that was sent, and the draft is left, which is the single record counted below.
    nextRun(5, "on my way"); // and nobody has answered the first one
    selectChannel(5);
    EXPECT_EQ(text(), "on my way");
    EXPECT_EQ(unsentRecords().size(), 1u);
}

// The line dies without a word, and another one comes.
TEST_F(Composer, WhatWasLostIsPostedInOrderOrGivenBack) {
    const std::string may = std::to_string(0x3CFE01);
    const Rec harbour{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}};
    const Rec dev{{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}};
    const Rec other{{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "random"}, {"type", "text"}, {"perms", may}};
    for (bool late : {false, true}) {
        for (const char* words : {"I come at six", "Bring the key"}) {
            type(words);
            key(VK_RETURN);
        }
        const std::vector<Pkt> lost = sent("msg_send");
        ASSERT_EQ(lost.size(), 2u);
        EXPECT_NE(lost[0].g("nonce"), lost[1].g("nonce"));
        // From here on the client waits for its records. "Hurry" is held back although a line
        // exists, because the two lost texts haven't been settled and the order would be turned
        // round.
        stopWaiting(); // the next line is there, but not its records
        type("Hurry");
        key(VK_RETURN);
        EXPECT_TRUE(sent("msg_send").empty()) << "it would stand above what was lost";
        selectChannel(6);
        receive("ready", {harbour, dev, other});
        // At 121 seconds the waiting texts are past the two minutes and may not be sent by
        // themselves any more. "See you" is written later and stays young enough.
        if (late) // the lid was closed meanwhile
            for (Text& text : g_outbox) text.nonce -= 121'000;
        EXPECT_EQ(sent("history").size(), 2u);
        selectChannel(5);
        type("See you");
        key(VK_RETURN);
        EXPECT_TRUE(sent("msg_send").empty()) << "before what was written earlier";
        selectChannel(6);
        // The page reaches back to the beginning ("more" is 0) and holds nothing of mine, so the
        // lost texts were not posted. They go out again in their old order and with their old
        // nonce, by which the service can recognise a text it already has.
        receive("history", {{{"cid", "5"}, {"more", "0"}},
                            {{"cid", "5"}, {"mid", "90"}, {"uid", "2"}, {"content", "much was said"}}});
        std::string texts;
        for (const Pkt& p : sent("msg_send")) {
            texts += p.g("content") + "|";
            if (p.g("content") == lost[0].g("content")) { EXPECT_EQ(p.g("nonce"), lost[0].g("nonce")); }
        }
        EXPECT_EQ(texts, late ? "See you|" : "I come at six|Bring the key|Hurry|See you|");
        EXPECT_EQ(toasted("Your message waits in #dev."), late);
        selectChannel(5);
        pause();
        // Of the three texts that were too old, the oldest comes back first; the others follow
        // when the field is free.
        EXPECT_EQ(text(), late ? "I come at six\n" : "");
        g_outbox.clear();
    }
}

TEST_F(Composer, AReactionDoesNotAnswerMyEdit) {
    Rec mine{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}};
    receive("msg", {mine});
    editLastOwn();
    type(" and new");
    key(VK_RETURN);
    // The update brings a reaction while the content is still "old", so it says nothing about the
    // edit. Taken as its answer, it would leave the refusal below with no text to give back.
    mine["rx"] = "x\x1F"
                 "2";
    receive("msg_update", {mine});
    receive("error", {{{"ctx", "msg_edit"}, {"msg", "No."}}});
    pause();
    EXPECT_EQ(text(), "old and new");
    EXPECT_EQ(g_editing, 10);
}

TEST_F(Composer, AnEditWhoseMessageIsGoneStandsApartFromWhatIsTypedNext) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}}});
    editLastOwn();
    type(" and new");
    key(VK_RETURN);
    g_chan[5].msgs.clear();
    receive("error", {{{"ctx", "msg_edit"}, {"msg", "This message was deleted."}}});
    pause();
    // Message 10 can't be edited any more, so the words return as an ordinary text with a line
    // break behind them. Where the message still exists, they return as an edit without one.
    EXPECT_EQ(text(), "old and new\n");
}

TEST_F(Composer, ArrowUpWaitsForMyLastMessage) {
    const std::vector<Rec> page = {{{"cid", "5"}, {"more", "0"}},
                                   {{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}}};
    // The newest messages aren't loaded, so Up has to fetch them before it knows which message is
    // my last. What is typed until then is kept as the continuation of that message.
    g_chan[5].end = 5; // somebody reads far back
    key(VK_UP);
    type(" and ew");
    // The caret goes two letters back, before "ew". When the page arrives, "old" is put in front
    // and the caret keeps its place, so that the "n" completes "old and new".
    for (int vk : {VK_LEFT, VK_LEFT}) key(vk);
    sent();
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty()) << "it is no message of its own";
    receive("history", page);
    type("n");
    EXPECT_EQ(text(), "old and new");
    MSG letter{control(), WM_KEYDOWN, 'X', 1};
    letter.time = GetTickCount();
    EXPECT_FALSE(strayKey(letter)) << "he types on";
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_edit").at(0).g("content"), "old and new");

    g_chan[5].end = 5;
    key(VK_UP);
    type(" again");
    selectChannel(6);
    EXPECT_EQ(text(), "");
    selectChannel(5);
    type("!");
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    receive("history", page);
    EXPECT_EQ(text(), "old again!");
    EXPECT_EQ(g_editing, 10);

    key(VK_ESCAPE);
    g_chan[5].end = 5;
    key(VK_UP);
    type("never mind");
    key(VK_ESCAPE);
    receive("history", page);
    EXPECT_EQ(text(), "");
    EXPECT_EQ(g_editing, 0);

    // Up follows the sending at once, before the message has come back and has a number. The edit
    // waits for that number; alba's message 11 doesn't end the wait, and my message 12 does.
    const auto send = [](const char* words) {
        type(words);
        key(VK_RETURN);
        key(VK_UP);
    };
    send("at two");
    type("!");
    receive("msg", {{{"cid", "5"}, {"mid", "11"}, {"uid", "2"}, {"content", "When?"}}});
    EXPECT_EQ(g_editing, 0) << "the one before it";
    receive("msg", {{{"cid", "5"}, {"mid", "12"}, {"uid", "1"}, {"content", "at two"}}});
    EXPECT_EQ(text(), "at two!");
    EXPECT_EQ(g_editing, 12);
    key(VK_ESCAPE);
    send("at three");
    type("!");
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    pause();
    // The refused message and the "!" meant as its edit come back joined as one new text, because
    // there is no message to which an edit could belong.
    EXPECT_EQ(text(), "at three!\n") << "the rest of it is no message";
    EXPECT_EQ(g_editing, 0);
}

TEST_F(Composer, AnEditAndTheDraftBeforeItWaitForTheirChannel) {
    const Rec mine{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}};
    auto edit = [] { startEdit(*findMsg(10)); };
    auto visit = [&](long long cid) {
        selectChannel(cid);
        frame();
        pause();
    };
    receive("msg", {mine});
    type("half a draft");
    edit();
    type(" and new");
    // Beginning the same edit again must not put the text of the edit in the place of the draft,
    // which would lose "half a draft".
    edit(); // once more
    visit(6);
    EXPECT_EQ(text(), "");
    visit(5);
    EXPECT_EQ(text(), "old and new");
    EXPECT_EQ(g_editing, 10);

    visit(6);
    const std::string may = std::to_string(0x3CFE01);
    receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}},
                      {{"k", "c"}, {"cid", "6"}, {"gid", "7"}, {"name", "random"}, {"type", "text"}, {"perms", may}}});
    visit(5);
    // After new records the messages are gone until the history arrives. The edit is held back
    // that long, because Enter would post it as a message instead of changing number 10.
    EXPECT_EQ(text(), "") << "it would be sent as a new message";
    receive("history", {{{"cid", "5"}, {"more", "0"}}, mine});
    frame();
    EXPECT_EQ(g_editing, 10);
    sent();
    key(VK_RETURN);
    EXPECT_EQ(sent("msg_edit").at(0).g("content"), "old and new");
    EXPECT_EQ(text(), "half a draft") << "before the next letter";

    edit();
    visit(6);
    visit(5);
    EXPECT_EQ(g_editing, 0) << "nothing was changed";
    EXPECT_EQ(text(), "half a draft");
    edit();
    type("!");
    key(VK_ESCAPE);
    EXPECT_EQ(text(), "half a draft");
}

TEST_F(Composer, ADoubleClickOnSendSavesTheEditAndKeepsTheDraft) {
    receive("msg", {{{"cid", "5"}, {"mid", "10"}, {"uid", "1"}, {"content", "old"}}});
    type("half a draft");
    editLastOwn();
    type(" and new");
    sent();
    // The draft is put back into the field as soon as the edit is sent, so the second half of the
    // double click finds a full field under the same button.
    const RECT field = g_f[FIELD_COMPOSER].curRect;
    doubleClick({field.right + px(130), (field.top + field.bottom) / 2}, [] {});
    EXPECT_EQ(sent("msg_edit").size() + sent("msg_send").size(), 1u);
    EXPECT_EQ(text(), "half a draft");
}

// The line died. What stands there may be the text, tidied by the service, or be written on the telephone; or the text
// stands further up.
TEST_F(Composer, WhatMayHaveBeenPostedIsGivenBack) {
    // `known` is true where the page shows my text word for word. An altered or similar text, a
    // page with more before it, and a command leave open whether it arrived. It is then neither
    // sent again nor dropped, but given back with a notice. An empty `posted` stands for a message
    // by somebody else.
    const struct {
        const char *sent, *posted, *more;
        bool known;
    } cases[] = {{"see you at eight", "see you at eight", "1", true},
                 {"what the heck is this", "what the **** is this", "0", false},
                 {"train to Ulm at 8", "train to Ulm at 9", "0", false},
                 {"Bring the tent please", "", "1", false},
                 {"/roll 6", "", "0", false}};
    const std::string may = std::to_string(0x3CFE01);
    // The numbers rise through the cases, 111, 122 and so on, so each page holds something newer
    // than the one before.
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
        EXPECT_TRUE(sent("msg_send").empty()) << c.sent;
        EXPECT_TRUE(g_outbox.empty()) << c.sent;
        pause();
        EXPECT_EQ(text(), c.known ? "" : c.sent + std::string("\n"));
        EXPECT_EQ(toasted("Your message waits in #dev. It may have been posted."), !c.known) << c.sent;
        g_toasts.clear();
        fset(FIELD_COMPOSER, L"");
    }
    type("Ok");
    receive("msg", {{{"cid", "5"}, {"mid", "200"}, {"uid", "1"}, {"content", "Ok"}}});
    EXPECT_EQ(text(), "Ok") << "that one was not sent from here";
}

// His telephone writes in the same channel, and others react to what he wrote there.
TEST_F(Composer, OnlyWhatWasSentFromHereIsTakenAway) {
    const auto told = [this](const char* type, const char* mid, const char* content) {
        receive(type, {{{"cid", "5"}, {"mid", mid}, {"uid", "1"}, {"content", content}}});
    };
    told("msg", "40", "Ok");
    type("Ok");
    key(VK_RETURN);
    // Message 40 has the same words but was there before mine was sent, and an update isn't an
    // arrival. If it settled my text, the refusal on the next line would bring nothing back.
    told("msg_update", "40", "Ok");
    receive("error", {{{"ctx", "msg_send"}, {"msg", "Slowmode is on."}}});
    pause();
    told("msg_update", "40", "Ok");
    EXPECT_EQ(text(), "Ok\n") << "it was refused";
    key(VK_RETURN);
    told("msg", "41", "Ok");
    type("see you");
    told("msg", "42", "see you");
    EXPECT_EQ(text(), "see you");
    // It begins with a slash like a command but is posted as a message, so its arrival has to
    // settle it like any other text.
    fset(FIELD_COMPOSER, L"/etc/fstab is wrong"); // no command
    key(VK_RETURN);
    told("msg", "43", "/etc/fstab is wrong");
    EXPECT_FALSE(waitsInOutbox(5));
    fset(FIELD_COMPOSER, L"On my way");
    key(VK_RETURN);
    told("msg", "44", "Wait for me");
    EXPECT_TRUE(waitsInOutbox(5)) << "it may never have arrived";
}

TEST_F(Composer, WhatTheServiceHasChangedIsNotPostedAgainAfterALostLine) {
    const auto mine = [](const char* mid, const char* content) {
        return Rec{{"cid", "5"}, {"mid", mid}, {"uid", "1"}, {"content", content}};
    };
    for (const char* words : {"what the heck", "see you"}) {
        type(words);
        key(VK_RETURN);
    }
    // The first text comes back altered and the second word for word. Both must count as arrived
    // while the line still holds, so that the new records don't lead to sending either again.
    receive("msg", {mine("50", "what the ****")});
    receive("msg", {mine("51", "see you")});
    sent();
    outboxLostConnection();
    receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"type", "text"}, {"perms", "8388607"}}});
    receive("history", {{{"cid", "5"}}, mine("50", "what the ****"), mine("51", "see you")});
    EXPECT_TRUE(sent("msg_send").empty());
}

TEST_F(Composer, OfTwoEditsTheLastOneStaysAfterALostLine) {
    const std::string may = std::to_string(0x3CFE01);
    Msg mine;
    mine.mid = 40;
    mine.uid = 1;
    mine.content = "at six";
    g_chan[5].msgs = {mine};
    for (const wchar_t* words : {L"at seven", L"at eight"}) {
        startEdit(mine);
        fset(FIELD_COMPOSER, words);
        key(VK_RETURN);
    }
    EXPECT_EQ(sent("msg_edit").size(), 2u);
    // Neither edit was answered, so both are sent again. Their order decides: with "at seven"
    // last, the older wording would remain.
    outboxLostConnection();
    receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                      {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}}});
    const std::vector<Pkt> again = sent("msg_edit");
    ASSERT_EQ(again.size(), 2u);
    EXPECT_EQ(again[1].g("content"), "at eight");
}

// The line died after it had arrived, and his telephone has deleted it.
TEST_F(Composer, WhatWasDeletedMeanwhileIsNotPostedAgain) {
    const std::string may = std::to_string(0x3CFE01);
    const struct {
        const char *read, *there; // up to where, on the telephone; what is still to be seen of the two texts
        size_t posted;
    } cases[] = {{"0", "", 2}, {"42", "", 0}, {"44", "See you", 0}};
    for (const auto& c : cases) {
        for (const char* words : {"the key is 1234", "See you"}) {
            type(words);
            key(VK_RETURN);
        }
        sent();
        Rec dev{{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}};
        dev["ack"] = c.read;
        outboxLostConnection();
        receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}}, dev});
        std::vector<Rec> page{{{"cid", "5"}, {"more", "0"}}};
        if (*c.there) page.push_back({{"cid", "5"}, {"mid", c.read}, {"uid", "1"}, {"content", c.there}});
        receive("history", page);
        EXPECT_EQ(sent("msg_send").size(), c.posted) << c.read << c.there;
        EXPECT_EQ(toasted("Your message waits in #dev. It may have been posted."), !c.posted);
        g_me.id = 0; // nothing waits for the next case
        unsentSignedOut();
        g_me.id = 1;
        composerFollows();
    }
}

// To people without a conversation yet, from their cards: it shows at once, and what is typed next stands there.
TEST_F(Composer, AConversationThatIBeginTakesItsNumberWithAllThatWaitsThere) {
    // The requests are noted while this test runs, so that a refusal can be traced to the
    // conversation it belongs to. The last lines take this back for the tests that follow.
    g_net.sent = noteRequest;
    auto write = [this](long long uid, const std::string& words) {
        static LONG x = 100;
        openProfileCard(uid, 7, {x, 100, ++x, 120}); // at the same place it would be a second click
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
    // The half-written text has to survive the closing of its card and be continued when the card
    // is opened again. The line break at the end of the second part sends it.
    SendMessageW(g_hwnd, WM_MOUSEWHEEL, MAKEWPARAM(0, 120), MAKELPARAM(5, 5)); // the card closes
    write(2, " a word\n");
    EXPECT_EQ(g_selGuild, 0);
    type("and more");
    const Listener writes = listener();
    write(3, "for alma\n");
    EXPECT_EQ(contents(), "");
    // The answers come in the reverse order, so each has to be matched by its peer. The text for
    // alma goes to 71 and the one for alba to 70, and the screen stays with alma.
    record("71", "3"); // the later one is answered first
    record("70", "2");
    EXPECT_EQ(contents(), "71for alma|70half a word|");
    EXPECT_EQ(g_selChan, 71);
    selectChannel(70);
    EXPECT_EQ(text(), "and more");
    frame();
    EXPECT_EQ(listener(), writes);
    // A conversation without a number from the service has a negative one, such as -4 for person
    // 4. The map is ordered, so if 5 comes first, none of those is left.
    EXPECT_EQ(g_channels.begin()->first, 5); // nothing is left of the other number

    g_users[4].name = "odo";
    write(4, "any news?\n");
    EXPECT_EQ(sent("dm_open").size(), 1u);
    receive("error", {{{"ctx", "dm_open"}, {"msg", "Friends only."}}});
    pause();
    EXPECT_TRUE(toasted("Friends only."));
    EXPECT_EQ(text(), "any news?\n");
    const std::vector<Rec> records = unsentRecords();
    key(VK_RETURN);
    EXPECT_EQ(sent("dm_open").size(), 1u);

    g_me.id = 0; // another run, in which the service has that conversation
    unsentSignedOut();
    g_me.id = 1;
    // The records know person 4 and not the number 72. The text has to find the new conversation
    // by its peer, and it waits there without being sent by itself.
    g_channels.erase(-4);
    record("72", "4");
    unsentFromRecords(records);
    selectChannel(72);
    EXPECT_EQ(text(), "any news?\n");
    EXPECT_EQ(contents(), "");
    g_net.sent = {};
    forgetRequests();
}

TEST_F(Composer, WhatTheLastAccountWroteWaitsForItAlone) {
    const std::string may = std::to_string(0x3CFE01);
    auto signIn = [&](const char* uid) {
        receive("auth_ok", {{{"uid", uid}, {"name", "moss"}, {"token", "T"}}});
        receive("ready", {{{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
                          {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}}});
        selectChannel(5);
        pause();
    };
    type("half a message");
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
    // The second account leaves a deleted text in the field's undo. This must be emptied at the
    // sign-out, or Ctrl+Z would show it to whoever signs in next.
    type("of the second");
    key(VK_BACK);
    SendMessageW(control(), EM_SETSEL, 0, -1);
    SendMessageW(control(), WM_CLEAR, 0, 0);
    g_token = "T";
    receive("logged_out");
    EXPECT_FALSE(SendMessageW(control(), EM_CANUNDO, 0, 0));

    signIn("1");
    EXPECT_EQ(text(), "half a message");
    EXPECT_EQ(g_cardTexts[2], L"for alba");
    SendMessageW(control(), EM_SETSEL, 0, -1);
    SendMessageW(control(), WM_CLEAR, 0, 0);
    pause();
    EXPECT_EQ(g_pending.size(), 1u) << "what he was saying";
}

TEST_F(Composer, FormatsAddUpAndGoOneByOne) {
    type("a word");
    // Positions 2 to 6 enclose "word". The selection has to stay on it after each step, since the
    // four calls build on one another. Taking ** off ***word*** must leave one star on each side.
    SendMessageW(control(), EM_SETSEL, 2, 6);
    for (auto [marker, now] : {std::pair(L"**", "a **word**"), std::pair(L"*", "a ***word***"),
                               std::pair(L"**", "a *word*"), std::pair(L"*", "a word")}) {
        composerWrap(marker, marker, false);
        EXPECT_EQ(text(), now);
    }
}

TEST_F(Composer, NothingIsRecordedWithoutItsBar) {
    g_vrecActive = true;
    g_vrecCid = 5;
    g_vrec.packets = frames(30);
    frame();
    EXPECT_TRUE(g_vrecActive);
    g_members[7][1].mu = time(nullptr) + 600;
    frame();
    EXPECT_FALSE(g_vrecActive);
    g_members[7][1].mu = 0;
    frame();
    EXPECT_EQ(g_pending.size(), 1u);

    g_vrecActive = true;
    SendMessageW(g_hwnd, WM_SIZE, SIZE_MINIMIZED, 0);
    EXPECT_FALSE(g_vrecActive) << "out of sight";
    resize(firstSize.cx, firstSize.cy);

    g_vrecActive = true;
    openModal(Mo::Status);
    frame();
    EXPECT_FALSE(g_vrecActive) << "under a dialog";
}

TEST_F(Composer, NoTextIsMovedToAChannelThatIDidNotChoose) {
    const std::string may = std::to_string(0x3CFE01);
    const std::vector<Rec> records{
        {{"k", "g"}, {"gid", "7"}, {"name", "Harbour"}},
        {{"k", "c"}, {"cid", "5"}, {"gid", "7"}, {"name", "dev"}, {"type", "text"}, {"perms", may}},
        {{"k", "c"}, {"cid", "8"}, {"gid", "7"}, {"name", "Lounge"}, {"type", "voice"}, {"perms", may}}};
    receive("sync", records);
    openChannel(8); // as by a click on a notice
    EXPECT_TRUE(sent("voice_join").empty());
    frame();
    type("only for the lounge");
    // The records arrive again and repeat what is known. This mustn't close the chat of the voice
    // channel or move its text to another one.
    receive("ready", records);
    EXPECT_EQ(g_selChan, 8);
    EXPECT_EQ(g_voiceChat, 8);
    EXPECT_EQ(text(), "only for the lounge");
    receive("error", {{{"ctx", "voice_join"}, {"msg", "That channel is full."}}});
    EXPECT_EQ(g_selChan, 8);

    const std::function<void()> waysOut[] = {
        [] {
            receive("remove", {{{"k", "c"}, {"cid", "8"}}});
        },
        [&] {
            receive("guild", {{{"gid", "7"}}, records[0], records[1]});
        },                                                   // it was made private
        [&] { g_voiceChat = 0, receive("ready", records); }, // from its room
    };
    for (const auto& leave : waysOut) {
        leave();
        EXPECT_EQ(g_selChan, 5);
        EXPECT_EQ(text(), "");
        receive("sync", records);
        openChannel(8);
        pause();
        EXPECT_EQ(text(), "only for the lounge");
        fset(FIELD_COMPOSER, L""); // written anew: what was given back would stay in any case
        frame();
        type("only for the lounge");
    }
}

TEST_F(Composer, KeysForACardDoNotReachIt) {
    type("a draft");
    openProfileCard(2, 7, {100, 100, 120, 120});
    receive("profile", {{{"uid", "2"}, {"name", "alba"}}});
    frame();
    click("Message @alba");
    type("psst");
    // Tab must not carry the keyboard from the card to a field behind it.
    SendMessageW(g_hwnd, WM_KEYDOWN, VK_TAB, 1);
    EXPECT_EQ(GetFocus(), g_hwnd);
    key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    EXPECT_EQ(text(), ""); // of the conversation that this began
    selectChannel(5);
    EXPECT_EQ(text(), "a draft");
}

TEST_F(Composer, AFileThatCannotBeReadIsTold) {
    Folder folder;
    folder.write("a\\b.txt", "notes");
    addPendingFile(W(folder / "a\\b.txt"));
    // Either the file is attached or its refusal is told; both at once, or silence, would fail.
    EXPECT_EQ(g_pending.size() + g_toasts.size(), 1u);
}

// The service may have been busy, or the past is not for me: what is new shows in any case.
TEST_F(Composer, ARefusedFirstPageIsAskedForWhenTheChannelIsOpenedAgain) {
    // Without the mark of being loaded, opening the channel asks for its first page.
    g_chan[6] = {};
    for (long notices : {1, 1}) {
        selectChannel(6);
        frame();
        EXPECT_EQ(sent("history").size(), 1u);
        receive("error", {{{"ctx", "history"}, {"msg", "Slow down."}}});
        // Enough time has passed for another try, yet the timer doesn't ask by itself. The next
        // visit does, and the same refusal is then not told a second time: the count stays at 1 in
        // both rounds.
        g_chan[6].askedAt -= 5000;
        onTimer(TIMER_SECOND);
        EXPECT_TRUE(sent("history").empty());
        EXPECT_TRUE(chanStateOf(6).loaded);
        EXPECT_EQ(std::ranges::count(g_toasts, L"Slow down.", &Toast::text), notices);
        selectChannel(5);
    }
}

TEST_F(Composer, AFieldThatACallHidGetsTheKeysBack) {
    openModal(Mo::Status);
    frame();
    ASSERT_EQ(GetFocus(), g_f[FIELD_DIALOG].hwnd);
    // The ringing call lies over the dialog and hides its field, and with it the focus. After the
    // call the keyboard has to return to that field and not to the composer.
    showRing(20, 2);
    frame();
    ASSERT_FALSE(g_f[FIELD_DIALOG].shown);
    closeRing();
    frame();
    EXPECT_EQ(GetFocus(), g_f[FIELD_DIALOG].hwnd);
}

TEST_F(Composer, OneWritesOnAfterAClickOnNothing) {
    type("a");
    click("# dev"); // the heading of the channel
    type("b");
    EXPECT_EQ(ftext(FIELD_COMPOSER), L"ab");
}

TEST_F(Composer, TheSecondHalfOfADoubleClickLeavesTheDialogOpen) {
    POINT plus{42, 0}; // in the rail
    while (!shows("Add a server") && plus.y < g_H) move({plus.x, plus.y += 20});
    // The first click opens the dialog, and the second lands beside it at the same place. A single
    // click there closes it, as the next lines show, so the second half must be told from a new
    // click.
    doubleClick(plus, [] {});
    EXPECT_EQ(g_mo.kind, Mo::AddServer);
    click(plus); // beside the dialog
    EXPECT_EQ(g_mo.kind, Mo::None);

    doubleClick({5, 5}, [] { receive("invite", {{{"code", "abc"}}}); }); // opened by the answer to the first
    EXPECT_EQ(g_mo.kind, Mo::Invite);
}

TEST_F(Composer, WhatWasWrittenForAChannelThatIsGoneIsOffered) {
    // The offer shows the text shortened and with the line break as a space, but copies it whole:
    // more than 1500 letters with the break in it.
    const std::string draft = "two\nlines " + std::string(1500, 'o') + " and the end";
    fset(FIELD_COMPOSER, W(draft));
    receive("remove", {{{"k", "c"}, {"cid", "5"}}});
    frame();
    EXPECT_TRUE(shows("two lines"));
    picture("composer-stranded");
    click("Copy text");
    EXPECT_EQ(qv_clipboardText(), draft);
    EXPECT_EQ(g_mo.kind, Mo::None); // once
    EXPECT_EQ(g_selChan, 6);
    EXPECT_EQ(text(), "");

    type("on its way");
    key(VK_RETURN);
    // The offer waits until the last key is a while ago, so the time is moved back by two seconds.
    // The open dialog is then the one thing left that holds it back.
    g_wroteAt -= 2000; // it waits for that, too
    openModal(Mo::Status);
    receive("remove", {{{"k", "g"}, {"gid", "7"}}});
    receive("error", {{{"ctx", "msg_send"}, {"msg", "No such channel."}}});
    frame();
    EXPECT_EQ(g_mo.kind, Mo::Status); // it waits its turn
    MainWindow::key(VK_ESCAPE);
    EXPECT_TRUE(shows("on its way"));
}

TEST_F(Composer, TakesNoKeysBetweenTheOpeningOfADialogAndItsFirstFrame) {
    type("draft");
    openModal(Mo::Image);
    MainWindow::type("x");
    EXPECT_EQ(text(), "draft");
    MainWindow::key(VK_ESCAPE);
    // The picture dialog has no field, so letters and Enter are lost rather than reaching the
    // composer behind it. The status dialog has one and takes the letters even before it was
    // painted.
    openModal(Mo::Image);
    MainWindow::key(VK_RETURN);
    EXPECT_TRUE(sent("msg_send").empty());
    MainWindow::key(VK_ESCAPE);
    openModal(Mo::Status);
    MainWindow::type("away");
    EXPECT_EQ(fstr(FIELD_DIALOG), "away");
    EXPECT_EQ(text(), "draft");
}

TEST_F(Composer, WhatIsForAConversationClosesWithIt) {
    const std::pair<const char*, std::function<void()>> panels[] = {
        {"GIFs",
         [] {
             openGifPanel({300, 700, 340, 740}, 5);
         }},
        {"search", [] { msgSearch(5); }},
        {"pins",
         [] {
             openPins(5, {700, 20, 740, 60});
         }},
    };
    for (const auto& [name, open] : panels) {
        g_closedAnchor = {};
        open();
        frame();
        ASSERT_EQ(g_overlays.size(), 1u) << name;
        selectChannel(6); // a notice leads there
        EXPECT_TRUE(g_overlays.empty()) << name;
        selectChannel(5);
    }
}

TEST_F(Composer, AfterTheMagnifierOneTypesIntoTheSearch) {
    const RECT box = g_f[FIELD_MESSAGE_SEARCH].editRect;
    // The magnifier lies 16 pixels to the right of the field and not in it, so the click has to
    // pass the keyboard on to the search.
    click(POINT{box.right + 16, (box.top + box.bottom) / 2});
    MainWindow::type("ab");
    EXPECT_EQ(fstr(FIELD_MESSAGE_SEARCH), "ab");
    EXPECT_EQ(text(), "");
}

TEST_F(Composer, SuccessIsSaidWhenItIsOne) {
    g_guilds[7].owner = 1;
    g_members[7][2].lk = true;
    const Rec said{{"cid", "5"}, {"mid", "50"}, {"uid", "2"}, {"ts", "1790000000000"}, {"content", "hello"}};
    Rec done = said;
    done["pin"] = "1";
    receive("msg", {said});
    const struct {
        std::function<void()> ask;
        const char *ctx, *success;
        std::function<void()> answer;
    } cases[] = {
        {[] { setPinned(50, true); }, "pin", "Message pinned", [&] { receive("msg_update", {done}); }},
        {[this] { memberMenu(7, 2), frame(), click("Unban alba"); }, "unban", "Unbanned alba",
         [] {
             receive("ok", {{{"ctx", "unban"}}});
         }},
    };
    for (const auto& c : cases) {
        // The refusal comes first, so the second round also shows that one may ask again after it.
        // Nothing is told before the answer, and then there is exactly one notice.
        for (bool allowed : {false, true}) {
            g_toasts.clear();
            c.ask();
            EXPECT_TRUE(g_toasts.empty()) << c.success;
            allowed ? c.answer() : receive("error", {{{"ctx", c.ctx}, {"msg", "You may not."}}});
            EXPECT_EQ(g_toasts.size(), 1u) << c.success;
            EXPECT_EQ(toasted(c.success), allowed);
        }
    }
}

TEST_F(Composer, ARefusedInviteSaysSoInItsCard) {
    receive("msg", {{{"cid", "5"},
                     {"mid", "50"},
                     {"uid", "2"},
                     {"ts", "1790000000000"},
                     {"content", std::string("https://") + SERVICE_WEB + "/invite/tomatoes"}}});
    frame();
    EXPECT_EQ(sent("invite_info").size(), 1u);
    receive("error", {{{"ctx", "invite_info"}, {"msg", "Slow down."}}});
    frame();
    EXPECT_TRUE(shows("Slow down."));
    EXPECT_TRUE(g_toasts.empty());
    EXPECT_TRUE(sent("invite_info").empty());
    // The refusal is kept for a time so that each frame doesn't ask again. When it is 61 seconds
    // old the question may be repeated.
    g_invites["tomatoes"].at -= 61000;
    frame();
    EXPECT_EQ(sent("invite_info").size(), 1u); // it was only refused
}
