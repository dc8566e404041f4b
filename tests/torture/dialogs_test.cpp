// The chat, and the dialogs that open above it.
#include "torture/errand.h"

#include "modals/actions.h"
#include "people/card.h"
#include "settings/settings.h"

namespace {

struct Dialogs : Torture {
    // Every entry with that name is counted, so a request carried out twice shows: two servers
    // called "Haven" give 2, and a test that asks for 1 fails.
    template <class Records>
    static long named(const Records& records, const std::string& name) {
        return std::ranges::count_if(records, [&](const auto& entry) { return entry.second.name == name; });
    }
    // `submit` settles, so the request for a code has been dealt with before the code is read from
    // the service. It also forgets the texts typed earlier; the code is written after it and must
    // therefore survive a lost connection.
    void askForCode() {
        submit("Email me a code");
        write(FIELD_DIALOG_CODE, service.code(name + "@example.test"));
    }
};

} // namespace

TEST_F(Dialogs, MessageIsPostedOnce) {
    run({[&] { write(FIELD_COMPOSER, "The boat leaves at nine"); },
         [&] {
             SetFocus(g_f[FIELD_COMPOSER].hwnd);
             key(VK_RETURN);
         },
         [&] {
             return fstr(FIELD_COMPOSER).empty() &&
                    std::ranges::count(chanStateOf(cid).msgs, "The boat leaves at nine", &Msg::content) == 1;
         },
         "msg_send"});
}

TEST_F(Dialogs, ProfileIsLoaded) {
    // With no request named, `attempt` never calls this a second time: one opening must be enough,
    // even if the question or its answer is lost.
    run({[] {},
         [&] {
             openFullProfile(mate, gid);
             frame();
         },
         [&] { return g_mo.kind == Mo::Profile && profileOf(mate).loaded; }, ""});
}

TEST_F(Dialogs, ServerIsCreatedOnce) {
    run({[&] {
             openModal(Mo::AddServer);
             frame();
             write(FIELD_DIALOG, "Haven");
         },
         presses("Create"), [&] { return closed() && named(g_guilds, "Haven") == 1; }, "guild_create"});
}

TEST_F(Dialogs, ChannelIsCreatedOnce) {
    run({[&] {
             openCreateChannel(gid, CH_TEXT, 0);
             frame();
             write(FIELD_DIALOG, "tides");
         },
         presses("Create"), [&] { return closed() && named(g_channels, "tides") == 1; }, "channel_create"});
}

TEST_F(Dialogs, MemberIsBanned) {
    run({[&] {
             openModeration(gid, mate, ModAction::Ban);
             frame();
             // If the answer is lost, the dialog may stay open with its message of doubt, but the
             // member must be gone from the list in either case.
             write(FIELD_DIALOG, "Too many puns");
         },
         [&] { click("Ban " + friendsName); }, [&] { return !membersOf(gid).count(mate) && (closed() || inDoubt()); },
         "ban"});
}

TEST_F(Dialogs, ReportIsSent) {
    run({[&] {
             openReport("account", mate, mate, L"Report", L"tovi");
             frame();
             click("Something else");
             // A lost answer leaves no trace of the report on the client, so the service is asked
             // whether it heard one.
             write(FIELD_DIALOG_LONG, "Too many puns");
         },
         presses("Send report"), [&] { return g_mo.reportSent || (inDoubt() && !service.heard("report").empty()); },
         "report"});
}

TEST_F(Dialogs, ServerIsTransferred) {
    run({[&] {
             memberMenu(gid, mate);
             frame();
             click("Transfer ownership");
             askForCode();
         },
         presses("Transfer"), [&] { return closed() && guildOf(gid).owner == mate; }, "transfer"});
}

TEST_F(Dialogs, ServerIsDeleted) {
    run({[&] {
             openServerSettings(gid, 0);
             frame();
             click("Delete server");
             // The settings and the dialog share the label "Delete server": the click above opens
             // the dialog, and `act` presses the button in it.
             askForCode();
         },
         presses("Delete server"), [&] { return closed() && !g_guilds.count(gid); }, "guild_delete"});
}
