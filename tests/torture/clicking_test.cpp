// A user clicks on a person or a conversation and types at once, while others write, come and go. So the lists move,
// sometimes just before the click: the user needs 0.4 s to notice that and to stop the finger. The text goes to whom it
// was meant for, or nowhere; and if nothing has moved, it isn't lost.
// QUOR_CLICKING_MINUTES=20 clicks for that long, each time with another seed; QUOR_CLICKING_START=7 begins with seed 7.
#include "messages/composer/drafts.h"
#include "messages/navigation.h"
#include "net/caller.h"
#include "torture/typist.h"

namespace {

struct Clicking : Typist {
    struct Friend {
        std::string name;
        long long uid = 0, cid = 0;               // and our conversation
        std::unique_ptr<Caller> online = nullptr; // moves them to another part of the list of people
    };
    std::vector<Friend> friends;
    long long quay = 0, talk = 0; // a server with everybody, and its lively channel
    int sent = 0, lost = 0;

    Clicking() { firstSize = {1320, 900}; }

    void beginLife() {
        friends.clear();
        pending.clear();
        newAccount();
        quay = service.addServer("Quay", mate);
        talk = service.channel("general", quay);
        service.join(quay, me);
        for (const char* first : {"Alba", "Bram", "Cleo", "Dario", "Elke", "Faye", "Goro", "Hana", "Ilja", "Juno"}) {
            const long long uid = service.addUser(first + name, "password", first);
            service.befriend(me, uid);
            service.join(quay, uid);
            friends.push_back({first, uid, service.openDm(me, uid)});
            service.say(friends.back().cid, uid, "Ahoy");
            service.say(talk, uid, "Ahoy, all");
        }
        settle();
        frame();
    }

    // ---- what others do ----

    void comeOrGo(Friend& f) {
        const int before = service.clients();
        if (f.online) {
            f.online.reset();
            eventually([&] { return service.clients() < before; });
        } else {
            f.online = std::make_unique<Caller>(service);
            ::signIn(*f.online, service, f.uid);
        }
    }

    void somethingHappens() {
        Friend& f = friends[size_t(roll(int(friends.size())))];
        const int what = roll(3);
        const char* const ACTS[] = {" writes to me", " writes in the channel", " comes or goes"};
        story += "    " + f.name + ACTS[what] + "\n";
        if (what == 0) service.say(f.cid, f.uid, "Are you there?");
        else if (what == 1) service.say(talk, f.uid, "Who has the key?");
        else comeOrGo(f);
    }

    void wait(int ms) { // something may happen in between
        const int before = roll(ms + 1);
        pass(before);
        if (roll(4) == 0) somethingHappens();
        pass(ms - before);
        frame();
    }

    // ---- what the user does ----

    // The name's place in this part of the window.
    std::optional<RECT> placeOf(const Friend& f, const RECT& part) { return find(f.name, part); }

    // Moves the pointer there and waits for a moment. Returns false if the user notices in time that the name has moved
    // away; otherwise `moved` tells whether it has.
    bool aim(const Friend& f, const RECT& part, POINT p, bool& moved) {
        constexpr int REACTION_MS = 390;
        mouse(WM_MOUSEMOVE, p);
        std::optional<double> movedAt;
        for (int steps = 2 + roll(12); steps > 0; steps--) {
            wait(50);
            const auto place = placeOf(f, part);
            if (!movedAt && (!place || !PtInRect(&*place, p))) movedAt = now;
        }
        moved = movedAt.has_value();
        return !moved || now - *movedAt < REACTION_MS;
    }

    void click(POINT p) {
        story += "  clicks\n";
        mouse(WM_LBUTTONDOWN, p);
        pass(40 + roll(80));
        mouse(WM_LBUTTONUP, p);
    }

    void clickAndType() {
        const RECT parts[] = {{80, 100, 350, g_H - 100}, {g_W - 260, 60, g_W, g_H}, {350, 60, g_W - 270, g_H - 100}};
        const int where = roll(3); // the conversations, the people, or the authors of messages
        if (where == 0) goHome();
        else selectGuild(quay);
        settle();
        closeOverlays(OV_ANCHORED);
        g_cardTexts.clear();
        fset(FIELD_COMPOSER, L"");
        for (int i = 0; i < 2; i++) pass(5000); // the first frame may still show news
        frame();

        const Friend& f = friends[size_t(roll(int(friends.size())))];
        const auto place = placeOf(f, parts[where]);
        if (!place) return;
        story += "aims at " + f.name + " in part " + std::to_string(where) + "\n";
        bool disturbed = false;
        if (!aim(f, parts[where], middle(*place), disturbed)) return;
        const double clickedAt = now;
        click(middle(*place));
        if (roll(5) == 0) {
            pass(40 + roll(200));
            if (now - clickedAt < 400) click(middle(*place)); // else the machine is too slow for a double click
        }
        const wchar_t c = begin({"msg_send"});
        writings[c].channel = lastingId(f.cid);
        for (int i = 3 + roll(6); i > 0; i--) {
            letter(c);
            wait(40 + roll(200));
        }
        enter();
        waitForAll();
        const auto heard = service.heard("msg_send");
        const bool arrived = std::ranges::any_of(
            heard, [c](const Standin::Heard& h) { return W(h.packet.g("content")).find(c) != std::wstring::npos; });
        (arrived ? sent : lost)++;
        EXPECT_TRUE(arrived || disturbed) << "the text is lost";
    }

    void play(unsigned start) {
        SCOPED_TRACE("QUOR_CLICKING_START=" + std::to_string(start));
        dice.seed(start);
        story.clear();
        beginLife();
        for (int i = 0; i < 20 && !HasFailure(); i++) clickAndType();
        if (HasFailure()) ADD_FAILURE() << story;
    }
};

} // namespace

TEST_F(Clicking, TextTypedAfterAClickGoesToWhatWasClickedOrNowhere) {
    const char *minutes = getenv("QUOR_CLICKING_MINUTES"), *start = getenv("QUOR_CLICKING_START");
    const double until = preciseMs() + (minutes ? atof(minutes) * 60000 : 12000);
    unsigned life = start ? unsigned(atol(start)) : minutes ? std::random_device()() : 1;
    do play(life++);
    while (preciseMs() < until && !HasFailure());
    EXPECT_GT(sent, 0);
    if (minutes) printf("%d texts were sent, %d were ignored\n", sent, lost);
}
