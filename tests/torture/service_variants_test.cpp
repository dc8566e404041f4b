// The same actions of a user with services that interpret the protocol's open points differently. Whatever they send,
// in any order: nothing may wait forever, and no text, call or sign-in may be lost.
#include "driver/driver.h"
#include "torture/errand.h"

#include "app/roof.h"
#include "auth/screens.h"
#include "messages/composer/drafts.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "settings/signout.h"
#include "store/account.h"
#include "store/messages.h"
#include "store/screen.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

using Words = std::function<std::vector<Pkt>(const Pkt&)>;

// Changes the join time in each record of a user in a voice room. `tell` also gets the packet's type.
Words withJoinTime(std::function<void(const std::string& packet, std::string& jt)> tell) {
    // Uses r["jt"], so a record without a join time gets an empty one that `tell` can fill. Other
    // kinds of records stay as they are.
    return [tell](Pkt p) {
        for (Rec& r : p.records)
            if (rg(r, "k") == "v") tell(p.type, r["jt"]);
        return std::vector{p};
    };
}

// Replaces one field in each "error" except those about "resume". Only the pointers are captured,
// so both arguments must outlive the rule, as literals do.
Words refusing(const char* key, const char* value) {
    return [=](Pkt p) {
        if (p.type == "error" && p.g("ctx") != "resume") p.s(key, value);
        return std::vector{p};
    };
}

// Holds back the packets that fit, until one of that type has been sent.
Words after(const char* type, std::function<bool(const Pkt&)> fits) {
    // The queue belongs to the rule and lasts from packet to packet. With after("ok",
    // brings("dm")), a "sync" followed by an "ok" comes out as "ok", "sync". A packet that fits is
    // held even if it has the awaited type, and held packets stay back as long as no packet of
    // that type comes.
    return [=, held = std::vector<Pkt>()](const Pkt& p) mutable -> std::vector<Pkt> {
        if (fits(p)) {
            held.push_back(p);
            return {};
        }
        std::vector<Pkt> out{p};
        // The exchange empties the queue while its packets go out, so none of them is released a
        // second time by the next packet of this type.
        if (p.type == type)
            for (Pkt& late : std::exchange(held, {})) out.push_back(std::move(late));
        return out;
    };
}

// Changes each message that the service posts, also when it is sent again later.
Words posting(std::function<void(Rec&)> as) {
    // Pages of history get the same change as the first delivery, so a message looks alike
    // whenever it comes. Records without a "mid", such as the one that tells whether there is
    // more, are left alone.
    return [as](Pkt p) {
        if (p.type == "msg" || p.type == "msg_update" || p.type == "history")
            for (Rec& r : p.records)
                if (r.count("mid")) as(r);
        return std::vector{p};
    };
}

// Each search starts at the beginning again, so `to` must not contain `from`, or the loop would
// never end.
Words changing(const char* from, const char* to) {
    return posting([=](Rec& message) {
        std::string& text = message["content"];
        for (size_t at; (at = text.find(from)) != text.npos;) text.replace(at, strlen(from), to);
    });
}

// An empty list swallows the packet. A condition that is false for everything gives the rule that
// changes nothing.
Words without(std::function<bool(const Pkt&)> what) {
    return [what](const Pkt& p) { return what(p) ? std::vector<Pkt>{} : std::vector{p}; };
}

// The methods in the lower part are the steps of a user. They run one after the other on the same
// account, and a step that makes the service refuse something calls behave() again before it ends,
// so that the next one starts with a willing service.
struct ServiceVariants : Torture {
    void SetUp() override {
        Torture::SetUp();
        service.spoilUdp(100);
    }
    // The rule is lifted first, so that leaving the call meets a service that answers normally.
    // The sound threads must have ended before the base class takes down what is left.
    void TearDown() override {
        service.rephrase({});
        leaveVoice();
        g_udpv.stop();
        g_audio.stopPlayback();
        EXPECT_TRUE(eventually(soundThreadsEnd));
        stopScreenDecoder();
        Torture::TearDown();
    }

    void write(const char* words) {
        fill(FIELD_COMPOSER, words);
        key(VK_RETURN);
        settle();
    }
    // Compares whole texts and returns their number, so a doubled message shows as well as a lost
    // one.
    long posted(long long channel, const char* words) {
        return std::ranges::count(chanStateOf(channel).msgs, words, &Msg::content);
    }

    // Signs out directly, without the dialog. The frame draws the sign-in screen before its fields
    // are filled. Afterwards the first channel must be selected, although writesToAFriend() had
    // moved to a conversation.
    void signsIn() {
        g_net.send(Pkt("logout"));
        signedOut(L"");
        settle();
        frame();
        fill(FIELD_LOGIN, name);
        fill(FIELD_LOGIN_PASSWORD, "password");
        fill(FIELD_CAPTCHA, "seen");
        key(VK_RETURN);
        settle();
        EXPECT_EQ(g_scr, Scr::Main);
        EXPECT_EQ(g_selChan, cid);
    }
    void writes() {
        write("Morning all");
        service.say(cid, mate, "Morning");
        settle();
        EXPECT_EQ(posted(cid, "Morning all") + posted(cid, "Morning"), 2);

        // A refused text has left the composer, so the Up key must return it. This has to work
        // even if the refusal names another request or none at all. The service behaves again
        // before the second Return, which must post the text exactly once.
        service.refuse("msg_send", "Slow down.");
        write("The tide is in");
        EXPECT_EQ(fstr(FIELD_COMPOSER), "");
        service.behave();
        key(VK_UP); // brings the refused text back
        key(VK_RETURN);
        settle();
        EXPECT_EQ(posted(cid, "The tide is in"), 1);
        EXPECT_EQ(ftext(FIELD_COMPOSER), L"");
    }
    void writesToAFriend() {
        openDm(mate, false);
        settle();
        EXPECT_EQ(channelOf(g_selChan).peer, mate);
    }
    // The dialog must stop waiting and show some message, also with the variant whose refusals
    // have an empty "msg".
    void isRefusedInADialog() {
        service.refuse("guild_create", "No more servers.");
        openModal(Mo::AddServer);
        frame();
        fill(FIELD_DIALOG, "Moor");
        click("Create", {0, 0, 1400, 900});
        settle();
        EXPECT_FALSE(g_mo.loading);
        EXPECT_NE(g_mo.msg, L"");
        service.behave();
        closeAllModals();
    }
    // Loses the line twice, so that a call which was regained once is tested again. The short
    // pause lets the clock go on, so join times made from milliseconds differ between the rounds.
    void callsThroughALostLine() {
        const long long room = service.channel("Lounge", gid);
        joinVoice(room, true);
        settle();
        for (int i = 0; i < 2; i++) {
            EXPECT_TRUE(insideCall());
            Sleep(30);
            service.drop();
            settle();
        }
        EXPECT_EQ(g_myVoice, room);
        EXPECT_TRUE(insideCall());
        leaveVoice();
        settle();
    }
    // Firing the timer by hand shows that a refused request leaves nothing behind that signs the
    // user out later. In the variant with the early pong, the refusal arrives after that pong.
    void mayNotSignOutEverywhere() {
        service.refuse("logout_all", "Not now.");
        askToSignOutEverywhere();
        frame();
        click("Yes, sign out");
        settle();
        EXPECT_EQ(g_scr, Scr::Main);
        fire(TIMER_SIGN_OUT);
        EXPECT_EQ(g_scr, Scr::Main);
        service.behave();
        closeAllModals();
    }
};

} // namespace

TEST_F(ServiceVariants, NoInterpretationLosesATextACallOrASignIn) {
    // Fits an "error" that names this request, not an "ok": after("pong", isOk("logout_all"))
    // holds back the refusal.
    auto isOk = [](const char* ctx) { return [ctx](const Pkt& p) { return p.type == "error" && p.g("ctx") == ctx; }; };
    auto brings = [](const char* type) {
        return [type](const Pkt& p) {
            return p.type == "sync" &&
                   std::ranges::any_of(p.records, [&](const Rec& r) { return rg(r, "type") == type; });
        };
    };
    const std::pair<const char*, Words> variants[] = {
        {"as the stand-in does", [](const Pkt& p) { return std::vector{p}; }},
        {"only \"ready\" contains a join time, and always a new one",
         withJoinTime([](auto& packet, auto& jt) { jt = packet == "ready" ? std::to_string(nowMs()) : ""; })},
        {"\"ready\" has the join time in seconds", withJoinTime([](auto& packet, auto& jt) {
             // 1'700'000'123'456 becomes 1'700'000'123. Other packets keep the service's own
             // value, so both units occur in one session.
             if (packet == "ready") jt = std::to_string(nowMs() / 1000);
         })},
        {"the join time is the time since joining",
         withJoinTime([](auto&, auto& jt) { jt = std::to_string(nowMs() % 100000 / 10); })},
        {"refusals give no reason", refusing("msg", "")},
        {"refusals name an unknown request", refusing("ctx", "rate")},
        {"refusals name no request", refusing("ctx", "")},
        {"the history is refused",
         [](const Pkt& p) {
             return std::vector{p.type == "history" ? Pkt("error").s("ctx", "history").s("msg", "Not for you.") : p};
         }},
        {"\"history\" always says that there is more",
         [](Pkt p) {
             if (p.type == "history") p.s("more", 1);
             return std::vector{p};
         }},
        {"the record of a conversation comes after the \"ok\"", after("ok", brings("dm"))},
        {"a pong comes before a refusal", after("pong", isOk("logout_all"))},
        {"a sign-in brings no token",
         [](Pkt p) {
             // newAccount() runs before the rule is set, so the account itself is made with a
             // token; signsIn() then has to do without one.
             if (p.type == "auth_ok") p.records[0].erase("token");
             return std::vector{p};
         }},
    };
    // signsIn() comes last because it ends the session that the other steps use. The limit on
    // "history" catches a client that keeps asking when pages are refused or always promise more.
    for (const auto& [what, words] : variants) {
        SCOPED_TRACE(what);
        newAccount();
        service.rephrase(words);
        service.forget();
        writes();
        writesToAFriend();
        isRefusedInADialog();
        callsThroughALostLine();
        mayNotSignOutEverywhere();
        signsIn();
        EXPECT_LT(service.heard("history").size(), 20u);
        service.rephrase({});
        if (HasFailure()) return picture("service-variant");
    }
}

TEST_F(ServiceVariants, FilesArriveCompleteAfterALostConnection) {
    const std::pair<const char*, Words> variants[] = {
        {"as the stand-in does", [](const Pkt& p) { return std::vector{p}; }},
        {"acknowledgements don't say how much has arrived",
         [](Pkt p) {
             if (p.type == "upload_ack") p.records[0].erase("got");
             return std::vector{p};
         }},
    };
    const Folder folder;
    std::string noise(1'500'000, 0);
    // The bytes change along the file, so a missing, doubled or misplaced piece alters the result.
    // For i = 200, 40'000 >> 7 is 312, which is stored as 56 in the low eight bits.
    for (size_t i = 0; i < noise.size(); i++) noise[i] = char(i * i >> 7);
    folder.write("noise.bin", noise);
    for (const auto& [what, words] : variants) {
        SCOPED_TRACE(what);
        newAccount();
        service.rephrase(words);
        service.forget();
        addPendingFile(W(folder / "noise.bin"));
        service.dropAfter(5);
        write("Listen");
        // The difference of the unsigned tick counts stays right when the counter wraps. After 30
        // seconds the loop gives up, and the comparison below fails instead of the test hanging.
        for (DWORD began = GetTickCount(); g_up.active && GetTickCount() - began < 30'000; settle()) uploadPump();
        // The message names the file that counts. Its pieces are joined in the order of arrival,
        // while pieces sent under another id are passed over.
        const std::string fid = service.waitFor("msg_send", 1000).packet.g("files");
        std::string arrived;
        for (const Standin::Heard& piece : service.heard("upload_chunk"))
            if (piece.packet.g("fid") == fid) arrived += piece.packet.g("d");
        // Compared as a plain condition, so that a failure prints the size and not 1.5 MB of
        // bytes.
        EXPECT_TRUE(arrived == noise) << arrived.size();
        service.rephrase({});
    }
}

TEST_F(ServiceVariants, EachTextIsSentOnceHoweverTheServiceChangesIt) {
    const auto isOk = [](const Pkt& p) { return p.type == "ok" && p.g("ctx") == "msg_send"; };
    const auto isMsg = [](const Pkt& p) { return p.type == "msg"; };
    // Puts each id in front of the earlier ones with an "x" before it: "a", "b" becomes "xb",
    // "xa". The field is replaced after the loop, since the loop still reads from it.
    const auto otherFiles = [](Rec& message) {
        std::string &files = message["att"], turned;
        for (const std::string& file : splitOn(files, '\x1E'))
            turned = "x" + file + (turned.empty() ? "" : "\x1E") + turned;
        files = turned;
    };
    const std::pair<const char*, Words> variants[] = {
        {"as the stand-in does", without([](const Pkt&) { return false; })},
        {"no \"ok\" comes", without(isOk)},
        {"\"ok\" comes before the message", after("ok", isMsg)},
        {"no message comes, because a moderator has to approve it", without(isMsg)},
        {"wide blanks are trimmed", changing("\u3000", "")},
        {"hard blanks are trimmed", changing("\u00A0", "")},
        {"letters are composed", changing("e\u0301", "\u00E9")},
        {"characters without a width are dropped", changing("\u200B", "")},
        {"words are masked", changing("heck", "****")},
        {"texts are cut",
         posting([](Rec& message) { message["content"].resize(std::min<size_t>(message["content"].size(), 9)); })},
        {"files have other ids and another order", posting(otherFiles)},
    };
    Folder folder;
    for (const char* file : {"a.txt", "b.txt"}) folder.write(file, file);
    for (const auto& [what, words] : variants) {
        SCOPED_TRACE(what);
        newAccount();
        service.rephrase(words);
        service.forget();
        // Each of the rules that change characters finds something here. Cut to 9 bytes, the third
        // text ends inside its blank without a width, after "what the" and one byte more. The
        // equal texts at the end must count as two messages, not as one sent again.
        const std::vector<const char*> texts = {
            "\u3000see you at six\u3000", "\u00A0Cafe\u0301?", "what the\u200B heck is it", "/tides", "twice", "twice"};
        for (const char* text : texts) {
            fset(FIELD_COMPOSER, W(text));
            key(VK_ESCAPE); // closes the list of commands
            key(VK_RETURN); // the next text doesn't wait for the answer
        }
        for (const char* file : {"a.txt", "b.txt"}) addPendingFile(W(folder / file));
        key(VK_RETURN);
        settle();
        // Makes the waiting texts 31 seconds older per round instead of really waiting. Three
        // rounds give a wrong repetition several chances to show up in the count of "msg_send".
        const auto waitLong = [&] {
            for (int i = 0; i < 3; i++) {
                for (Text& t : g_outbox) t.since -= 31'000;
                g_typedAt -= 60'000;
                fire(TIMER_SECOND);
                settle();
            }
        };
        waitLong();
        // Six texts and one message that has only the two files make seven. Nothing may remain in
        // the outbox either, even if no "ok" or no message ever came.
        EXPECT_EQ(service.heard("msg_send").size(), texts.size() + 1);
        EXPECT_EQ(fstr(FIELD_COMPOSER), "");
        EXPECT_TRUE(g_pending.empty());
        EXPECT_TRUE(g_outbox.empty());
        EXPECT_TRUE(unsentRecords().empty());

        // An edit made before the message arrives is either saved or returned to the user.
        service.forget();
        // The first round sends a new message, and Up opens it for editing. The second round
        // replaces its text and saves it, so one "msg_send" is expected. Up then opens the editor
        // once more, which the Escape below leaves.
        for (const wchar_t* words : {L"\u3000what the heck,\u00A0caf\u200Be\u0301 at six\u3000", L"café at sixteen"}) {
            fset(FIELD_COMPOSER, words);
            key(VK_RETURN);
            key(VK_UP);
        }
        key(VK_ESCAPE);
        waitLong();
        EXPECT_EQ(service.heard("msg_send").size(), 1u);
        const bool cameBack = shows("Not sent: café at sixteen") || shows("Maybe not sent: café at sixteen");
        // If the window shows the edit as not sent, no "msg_edit" may have gone out; otherwise
        // there must be exactly one.
        EXPECT_EQ(service.heard("msg_edit").size(), cameBack ? 0u : 1u);
        service.rephrase({});
        if (HasFailure()) return picture("service-variant");
    }
}
