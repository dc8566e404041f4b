// The main window with services whose records contain less than the stand-in's, or are repeated with each answer.
#include "torture/errand.h"

#include "messages/navigation.h"
#include "modals/actions.h"
#include "settings/settings.h"
#include "store/unread.h"

using Words = std::function<std::vector<Pkt>(const Pkt&)>;

struct RecordVariants : Torture {};

// Records of a channel or of my account may arrive at any time, may lack fields, and may be repeated.
TEST_F(RecordVariants, IncompleteAndRepeatedRecordsAreHandled) {
    // Turns a change to single channel records into a rule for whole packets. The packet is taken
    // by value, so the change works on a copy, and records of other kinds pass as they are.
    const auto ofChannels = [](std::function<void(const std::string& packet, Rec& channel)> change) -> Words {
        return [change](Pkt p) {
            for (Rec& r : p.records)
                if (rg(r, "k") == "c") change(p.type, r);
            return std::vector{p};
        };
    };
    const auto unchanged = ofChannels([](auto&, auto&) {});
    // Lowers "ack" where it exceeds "last": 7 with a "last" of 5 becomes 5. The numbers are
    // compared, not the texts, since "9" would sort above "10".
    const auto ackUpToLast = ofChannels([](auto&, Rec& r) {
        if (toI(rg(r, "ack")) > toI(rg(r, "last"))) r["ack"] = rg(r, "last");
    });
    const auto withoutAck = ofChannels([](const std::string& packet, Rec& r) {
        if (packet == "sync") r.erase("ack");
    });
    const auto alwaysClosed = ofChannels([](const std::string& packet, Rec& r) {
        if (packet == "ready" && rg(r, "type") == "dm") r["hidden"] = "1";
    });
    const auto withoutConversations = [](Pkt p) {
        if (p.type == "sync") std::erase_if(p.records, [](const Rec& r) { return rg(r, "type") == "dm"; });
        return std::vector{p};
    };

    // Set by opens() and read by closes(), isThere() and the cases. It keeps its value from one
    // case to the next, so a case has to call opens() before it uses it.
    long long dm = 0;
    const auto opens = [&] {
        openDm(mate, false);
        settle();
        dm = g_selChan;
    };
    const auto closes = [&] {
        closeDm(dm);
        settle();
    };
    const auto writes = [&](long long where) {
        const long long mid = service.say(where, mate, "@" + name + " are you there?");
        settle();
        return mid;
    };
    // `meanwhile` runs between the drop and settle(), so that what it does falls into the time
    // without a connection.
    const auto comesBack = [&](std::function<void()> meanwhile) {
        service.drop();
        meanwhile();
        settle();
    };
    // Checks the stored flag as well as the friend's name in the left part of the drawn window,
    // because one could be right without the other.
    const auto isThere = [&] {
        goHome();
        frame();
        return !channelOf(dm).hidden && find(friendsName, {0, 0, 340, 900});
    };

    const struct {
        const char* what;
        Words words;
        std::function<void()> act;
        std::function<bool()> good;
    } cases[] = {
        {"my record comes with my profile", unchanged,
         [&] {
             g_settingsTab = PAGE_PROFILE;
             openUserSettings();
             frame();
             settle();
             closeAllModals();
         },
         [&] { return service.heard("profile_get").size() < 5; }},
        {"\"ack\" is never above \"last\"", ackUpToLast,
         [&] {
             // Deleting the message that was just read leaves "ack" above "last", which the rule
             // then lowers. A client that answers each lowered mark with a new "ack" would go on
             // without end; the limit of five shows that.
             const long long mid = writes(cid);
             readUpTo(cid, mid);
             g_net.send(Pkt("msg_delete").s("mid", mid));
             settle();
             g_net.send(Pkt("typing").s("cid", cid));
             settle();
         },
         [&] { return service.heard("ack").size() < 5; }},
        {"a channel's record has no \"ack\"", withoutAck,
         [&] {
             // The service knows that this was read, while the client's own mark is dropped below.
             // A missing "ack" must not be taken for 0.
             readUpTo(cid, writes(cid));
             settle();
             forgetUnread(cid); // it was read before this run
             g_net.send(Pkt("typing").s("cid", cid));
             settle();
         },
         [&] { return !hasUnread(cid); }},
        {"a message brings no record of its conversation", withoutConversations,
         [&] {
             // Opening runs with complete records; the rule applies from the moment when the
             // conversation is closed.
             service.rephrase({});
             opens();
             closes();
             service.rephrase(withoutConversations);
             writes(dm);
         },
         isThere},
        {"\"ready\" says that a conversation with a new message is closed", alwaysClosed,
         [&] {
             opens();
             closes();
             comesBack([&] { service.say(dm, mate, "Hello?"); });
         },
         isThere},
        {"a conversation with unread messages is closed", unchanged,
         [&] {
             // Going home first keeps the message unread. Here it came before the closing, not
             // after it as in the case above, so the conversation must stay closed.
             opens();
             goHome();
             writes(dm);
             closes();
             comesBack([] {});
         },
         [&] { return !isThere(); }},
        {"a closed conversation is opened again", unchanged,
         [&] {
             opens();
             closes();
             opens();
             comesBack([] {});
         },
         [&] { return service.heard("dm_open").size() == 2 && isThere(); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        newAccount();
        service.forget();
        service.rephrase(c.words);
        service.echo(300);
        c.act();
        EXPECT_TRUE(c.good());
        service.echo(0);
        service.rephrase({});
        if (HasFailure()) return picture("records");
    }
}
