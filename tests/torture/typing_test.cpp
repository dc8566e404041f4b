// A user fills in forms, keeps typing while the answers are pending, and is interrupted.
// QUOR_TYPING_MINUTES=20 types for that long, each time with another seed; QUOR_TYPING_START=7 begins with seed 7.
#include "app/roof.h"
#include "auth/screens.h"
#include "messages/call/ring.h"
#include "messages/composer/bar.h"
#include "messages/composer/emojipanel.h"
#include "messages/composer/send.h"
#include "messages/navigation.h"
#include "modals/actions.h"
#include "net/caller.h"
#include "servers/home.h"
#include "settings/settings.h"
#include "store/account.h"
#include "store/messages.h"
#include "torture/typist.h"
#include "ui/press.h"

namespace {

struct Typing : Typist {
    int written = 0;
    bool disturbed = false; // others have done something since the user has begun to type

    Typing() { firstSize = {940, 640}; }

    void lookAt(int slot) { // and clicks there
        const MSG click{g_f[FIELD_COMPOSER].hwnd, WM_LBUTTONDOWN, 0, 0, GetTickCount()};
        noteMessage(click);
        look();
        if (slot >= 0 && g_f[slot].shown) SetFocus(g_f[slot].hwnd);
    }

    // ---- where the user types ----

    struct Form {
        const char* name;
        int slot;
        std::set<std::string> requests; // the requests that may contain what is typed there
        std::function<void()> open;
    };
    void signedOutAt(Scr screen) {
        g_net.send(Pkt("logout"));
        signedOut(L"");
        goScreen(screen);
        settle();
        frame();
        if (g_f[FIELD_CAPTCHA].shown) fill(FIELD_CAPTCHA, "seen");
    }
    void signIn() {
        signedOutAt(Scr::SignIn);
        fill(FIELD_LOGIN, name);
        fill(FIELD_LOGIN_PASSWORD, "password");
    }
    void fillRegistration() {
        signedOutAt(Scr::Register);
        fill(FIELD_REG_EMAIL, "new-" + name + "@example.test");
        fill(FIELD_REG_NAME, "new_" + name);
        for (int slot : {FIELD_REG_PASSWORD, FIELD_REG_PASSWORD2}) fill(slot, "Blue-Kettle-42");
        g_regAge = g_regTos = true;
    }
    void askForCode() {
        g_forgotStage = 0;
        signedOutAt(Scr::ResetPassword);
        fill(FIELD_FORGOT_EMAIL, name + "@example.test");
    }
    void edit() {
        service.say(moor, me, "The boat leaves at nine");
        selectChannel(moor);
        settle();
        editLastOwn();
    }
    void fromTheChannel(const std::function<void()>& ask) {
        selectChannel(moor);
        frame();
        ask();
    }
    const std::vector<Form> forms{
        {"sign in", FIELD_LOGIN_PASSWORD, {"login"}, [this] { signIn(); }},
        {"register", FIELD_REG_PASSWORD2, {"register"}, [this] { fillRegistration(); }},
        {"ask for a code", FIELD_FORGOT_EMAIL, {"pw_reset_begin"}, [this] { askForCode(); }},
        {"create a server", FIELD_DIALOG, {"guild_create"}, [] { openModal(Mo::AddServer); }},
        {"create a channel", FIELD_DIALOG, {"channel_create"}, [this] { openCreateChannel(gid, CH_TEXT, 0); }},
        {"ban", FIELD_DIALOG, {"ban"}, [this] { openModeration(gid, mate, ModAction::Ban); }},
        {"add a friend", FIELD_ADD_FRIEND, {"friend_add"}, [] { goHome(), g_friendTab = FriendPage::Add; }},
        {"search an emoji",
         -1,
         {"nothing"},
         [] {
             openEmojiPanel({300, 300, 301, 301}, insertEmoji, L"Emoji");
         }},
        {"write", FIELD_COMPOSER, {"msg_send"}, [this] { selectChannel(moor); }},
        {"edit", FIELD_COMPOSER, {"msg_edit"}, [this] { edit(); }},
        {"open a conversation",
         FIELD_COMPOSER,
         {"msg_send"},
         [this] { fromTheChannel([this] { openDm(stranger, false); }); }},
        {"join a server",
         FIELD_COMPOSER,
         {"msg_send"},
         [this] { fromTheChannel([this] { g_net.send(Pkt("guild_join").s("code", invite)); }); }},
    };

    // ---- what others do meanwhile ----

    long long other = 0, moor = 0, stranger = 0; // a friend's server with its channel, and a user without a chat
    std::string invite;                          // to a third server
    std::optional<Caller> caller;                // the friend, while calling

    void elsewhere(const char* type, const Rec& fields) { // the service may refuse it
        Caller friends(service);
        ::signIn(friends, service, mate);
        friends.send(pkt(type, fields));
        friends.send(pkt("probe"));
        for (std::string answer = "?"; !answer.empty() && answer != "probe";) answer = friends.next().type;
    }
    void interrupt() {
        disturbed = true;
        switch (roll(4)) {
        case 0:
            elsewhere("kick", {{"gid", std::to_string(other)}, {"uid", std::to_string(me)}});
            story += "  thrown out\n";
            return;
        case 1:
            elsewhere("channel_delete", {{"cid", std::to_string(moor)}});
            story += "  the channel is gone\n";
            return;
        case 2:
            if (const auto& said = chanStateOf(moor).msgs; !said.empty())
                elsewhere("msg_delete", {{"cid", std::to_string(moor)}, {"mid", std::to_string(said.back().mid)}});
            story += "  a message is gone\n";
            return;
        case 3:
            caller.emplace(service);
            ::signIn(*caller, service, mate);
            caller->ask(pkt("voice_join", {{"cid", std::to_string(service.openDm(me, mate))}}), "voice_ok");
            story += "  it rings\n";
        }
    }

    // ---- a run ----

    void beginLife() {
        caller.reset();
        lateness = 0;
        pending.clear();
        newAccount();
        stranger = service.addUser("ines" + name);
        service.join(gid, stranger);
        other = service.addServer("Moor", mate);
        moor = service.channel("general", other);
        service.join(other, me);
        service.befriend(me, mate);
        const long long third = service.addServer("Quay", mate);
        Caller friends(service);
        ::signIn(friends, service, mate);
        invite = friends.ask(pkt("invite_create", {{"gid", std::to_string(third)}}), "invite").g("code");
        settle();
        frame();
    }

    wchar_t beginHere(const Form& form, const KeyTarget& there) {
        if (keyTarget() == there) return begin(form.requests); // the form is still open
        const bool composer = GetFocus() == g_f[FIELD_COMPOSER].hwnd && g_mo.kind == Mo::None;
        return begin({composer ? g_editing ? "msg_edit" : "msg_send" : "nothing"});
    }

    void typeOn(wchar_t c, int count) {
        for (int i = 0; i < count; i++) {
            letter(c);
            if (roll(20) == 0) interrupt();
            pass(40 + roll(250));
        }
    }

    // A user who has seen the result types there immediately, and none of it may be lost.
    void writeHere(wchar_t c) {
        const KeyTarget here = keyTarget();
        for (int i = 0; i < 3; i++) {
            letter(c);
            pass(60);
        }
        if (here == keyTarget() && writings[c].requests.contains("msg_send")) {
            EXPECT_EQ(std::ranges::count(ftext(FIELD_COMPOSER), c), 3) << "typed letters are lost";
            written++;
        }
        enter();
    }

    void fillIn(const Form& form) {
        story += std::string(form.name) + "\n";
        disturbed = false;
        form.open();
        lookAt(form.slot);
        const KeyTarget there = keyTarget();
        wchar_t c = begin(form.requests);
        lateness = roll(3) ? roll(2000) : 0;
        typeOn(c, roll(3));
        const KeyTarget before = keyTarget();
        enter();
        if (keyTarget() != before) c = beginHere(form, there); // the form has been handled already
        const int more = roll(2) * roll(12);
        typeOn(c, more);
        waitForAll();
        if (more || disturbed) pass(2100); // the user looks what has become of it
        if (caller || g_mo.kind != Mo::None) lookAt(-1);
        writeHere(beginHere(form, there));

        waitForAll();
        lateness = 0;
        if (caller) closeRing();
        caller.reset();
        closeOverlays(OV_ANCHORED);
        closeAllModals();
        fset(FIELD_COMPOSER, L"");
    }

    void play(unsigned start) {
        SCOPED_TRACE("QUOR_TYPING_START=" + std::to_string(start));
        dice.seed(start);
        story.clear();
        beginLife();
        for (int i = 0; i < 5 && !HasFailure(); i++) {
            const Form& form = forms[size_t(roll(int(forms.size())))];
            const bool outside = form.slot < FIELD_COMPOSER || form.slot == FIELD_FORGOT_EMAIL;
            if (outside || (g_scr == Scr::Main && g_channels.count(moor))) fillIn(form);
        }
        if (HasFailure()) ADD_FAILURE() << story;
    }
};

} // namespace

TEST_F(Typing, TypedTextGoesWhereItWasBegunOrNowhere) {
    const char *minutes = getenv("QUOR_TYPING_MINUTES"), *start = getenv("QUOR_TYPING_START");
    const double until = preciseMs() + (minutes ? atof(minutes) * 60000 : 12000);
    unsigned life = start ? unsigned(atol(start)) : minutes ? std::random_device()() : 1;
    do play(life++);
    while (preciseMs() < until && !HasFailure());
    EXPECT_GT(written, 0);
}
