// The settings of the user, of a server and of a channel.
#include "torture/errand.h"

#include "auth/screens.h"
#include "modals/actions.h"
#include "modals/pane.h"
#include "settings/settings.h"

namespace {

const RECT NAVIGATION{0, 0, 272, 900};

struct Settings : Torture {
    void openPage(int page) {
        g_settingsTab = page;
        openUserSettings();
        frame();
    }
    void openTab(const std::string& tab) {
        openServerSettings(gid, SERVER_PAGE_OVERVIEW);
        frame();
        click(tab, NAVIGATION);
        settle();
    }
    void beginTwoFactors() {
        openPage(PAGE_SECURITY);
        click("Set up");
        write(FIELD_DIALOG_PASSWORD, "password");
    }
    void beginEmailChange() {
        openPage(PAGE_ACCOUNT);
        click("Change");
        write(FIELD_NEW_EMAIL, "new-" + name + "@example.test");
        write(FIELD_EMAIL_PASSWORD, "password");
    }
    bool saved() { return !closed() && !find("Discard"); }
};

} // namespace

// ---- the user's settings ----

TEST_F(Settings, ProfileIsSaved) {
    run({[&] {
             openPage(PAGE_PROFILE);
             write(FIELD_DISPLAY_NAME, "Captain");
             write(FIELD_BIO, "Out at sea");
         },
         presses("Save"), [&] { return saved() && g_me.display == "Captain" && g_me.bio == "Out at sea"; }, "profile"});
}

TEST_F(Settings, PasswordIsChanged) {
    run({[&] {
             openPage(PAGE_SECURITY);
             write(FIELD_OLD_PASSWORD, "password");
             write(FIELD_NEW_PASSWORD, "Blue-Kettle-42");
             write(FIELD_NEW_PASSWORD2, "Blue-Kettle-42");
         },
         presses("Change password"),
         [&] { return shows("Password changed") || (inDoubt() && !service.heard("change_password").empty()); },
         "change_password"});
}

TEST_F(Settings, CodeForANewEmailAddressIsSent) {
    run({[&] { beginEmailChange(); }, presses("Send code"), [&] { return shows("Code from the email"); },
         "change_email"});
}

TEST_F(Settings, NewEmailAddressIsConfirmed) {
    run({[&] {
             beginEmailChange();
             submit("Send code");
             write(FIELD_EMAIL_CODE, service.code(g_emailPending));
         },
         presses("Change email"), [&] { return g_me.email.starts_with("new-") && find("Change") && !inDoubt(); },
         "change_email"});
}

TEST_F(Settings, TwoFactorSetUpOpens) {
    run({[&] { beginTwoFactors(); }, presses("Continue"), [&] { return g_mo.kind == Mo::TwoFactor; }, "totp_begin"});
}

TEST_F(Settings, TwoFactorsAreTurnedOn) {
    run({[&] {
             beginTwoFactors();
             submit("Continue");
             write(FIELD_DIALOG_CODE, service.authenticator(me));
         },
         presses("Turn on"),
         [&] { return g_me.totp && (g_mo.kind == Mo::RecoveryCodes || shows("before your recovery codes arrived")); },
         "totp_enable"});
}

TEST_F(Settings, TwoFactorsAreTurnedOff) {
    run({[&] {
             service.offerSecondFactor(me);
             settle();
             fill(FIELD_DIALOG_CODE, service.authenticator(me));
             submit("Turn on");
             openPage(PAGE_SECURITY);
             click("Turn off");
             write(FIELD_DIALOG_PASSWORD, "password");
             write(FIELD_DIALOG_CODE, service.authenticator(me));
         },
         presses("Turn it off"), [&] { return g_mo.kind == Mo::Settings && !g_me.totp; }, "totp_disable"});
}

TEST_F(Settings, AdStarts) {
    run({[&] { openPage(PAGE_PLUS); }, presses("Watch an ad"), [&] { return g_mo.kind == Mo::Ad; }, "ad_start"});
}

TEST_F(Settings, AccountIsDeleted) {
    run({[&] {
             g_net.send(Pkt("action_code").s("what", "delete_server")); // an owner can't delete the account
             settle();
             g_net.send(Pkt("guild_delete").s("gid", gid).s("code", service.code(name + "@example.test")));
             settle();
             openPage(PAGE_ACCOUNT);
             click("Delete account");
             write(FIELD_DIALOG_PASSWORD, "password");
         },
         presses("Delete for good"), [&] { return closed() && shows("Welcome back") && !service.user(name); },
         "account_delete"});
}

// ---- settings of a server and a channel ----

TEST_F(Settings, ServerIsRenamed) {
    run({[&] {
             openTab("Overview");
             write(FIELD_GUILD_NAME, "Haven");
         },
         presses("Save"), [&] { return saved() && guildOf(gid).name == "Haven"; }, "guild_update"});
}

TEST_F(Settings, RoleIsRenamed) {
    long long rid = 0;
    run({[&] {
             rid = service.addRole(gid, "Crew");
             settle();
             openTab("Roles");
             click("Crew", {272, 0, 560, 900});
             write(FIELD_ROLE_NAME, "Bouncer");
         },
         presses("Save"), [&] { return saved() && roleOf(rid).name == "Bouncer"; }, "role_update"});
}

TEST_F(Settings, WelcomeMessageIsSaved) {
    run({[&] {
             openTab("Welcome");
             click("Join messages");
             g_mo.wlJoinCid = cid;
             write(FIELD_JOIN_TEXT, "Ahoy, {user}");
         },
         presses("Save"), [&] { return saved() && guildOf(gid).jmsg == "Ahoy, {user}"; }, "guild_welcome"});
}

TEST_F(Settings, BansAreLoaded) {
    run({[&] { openTab("Overview"); }, [&] { click("Bans", NAVIGATION); }, [&] { return shows("No one is banned."); },
         ""});
}

TEST_F(Settings, InviteIsRevoked) {
    run({[&] {
             g_net.send(Pkt("invite_create").s("gid", gid));
             settle();
             openTab("Invites");
         },
         presses("Revoke"), [&] { return shows("No active invites."); }, "invite_delete"});
}

TEST_F(Settings, ChannelIsChanged) {
    run({[&] {
             openChannelSettings(cid);
             frame();
             write(FIELD_CHANNEL_NAME, "tides");
             write(FIELD_CHANNEL_TOPIC, "High at nine");
         },
         presses("Save"), [&] { return saved() && channelOf(cid).topic == "High at nine"; }, "channel_update"});
}
