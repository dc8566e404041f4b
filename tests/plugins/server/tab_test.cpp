// The Plugins tab in the real window, with packets instead of a service.
#include "app/main_window.h"

#include "app/shell.h"
#include "base/text.h"
#include "plugins/plugins.h"
#include "plugins/server/views.h"
#include "settings/settings.h"
#include "store/prefs.h"

namespace {

// One setting of each kind that the form can edit. The order matters: "word" is the fourth, so
// tests reach its input at FIELD_SETTING_VALUE + 3.
const char* const ALL_KINDS = R"([{"key":"where","type":"channel","label":"Where","hint":"A channel for it"},
    {"key":"role","type":"role","label":"Role"},{"key":"paints","type":"roles","label":"Paints"},
    {"key":"word","type":"text","label":"Word"}])";

Rec plugin(int iid, const std::string& name, const Rec& more = {}) {
    Rec record = more;
    // insert() leaves existing keys alone, so what a test passes in "more" wins over these
    // defaults. The pid differs from the iid (1 and 101), so that a request with the wrong one of
    // them is noticed.
    record.insert({{"iid", std::to_string(iid)},
                   {"pid", std::to_string(iid + 100)},
                   {"name", name},
                   {"ver", "1"},
                   {"author", "tovi"},
                   {"by", "moss"},
                   {"at", "1790000000"},
                   {"enabled", "1"},
                   {"caps", "send"}});
    return record;
}

struct PluginsTab : MainWindow {
    // The tab's state is global, so plSignedOut() is called before and after each test.
    void SetUp() override {
        MainWindow::SetUp();
        plSignedOut();
        g_prefs.dev = true;
        resize(1400, 1400);
        g_guilds[7].name = "Harbour";
        // Member 1 isn't the owner but has a role at position 5 with permission 0x2. Which roles
        // the form offers depends on that position.
        g_guilds[7].owner = 2;
        addRole(20, "Admin", 5, 0x2);
        g_members[7][1].roles = {20};
        g_channels[70].gid = 7;
        g_channels[70].name = "general";
        openModal(Mo::ServerSettings);
        g_mo.target = 7;
        g_mo.tab = SERVER_PAGE_PLUGINS;
        // The tab sends its first requests by now. A test that wants to see them must call
        // requests() before serverHas(), which throws them away.
        frame();
    }
    void TearDown() override {
        plSignedOut();
        MainWindow::TearDown();
    }

    static void addRole(long long id, const char* name, int pos, long long perms = 0) {
        Role& role = g_roles[id];
        role.gid = 7;
        role.name = name;
        role.pos = pos;
        role.perms = perms;
    }
    // Paints a frame after the packet. Tests that need the moment between the two call receive()
    // themselves.
    void answer(const char* type, std::vector<Rec> records) {
        receive(type, std::move(records));
        frame();
    }
    // Record 0 of "pl_server" describes the server, and the plugins follow it. Fields given in
    // "info" win over the defaults. The list of sent packets is emptied, so that the next
    // requests() shows only what the test causes.
    void serverHas(std::vector<Rec> plugins, Rec info = {}) {
        info.insert({{"gid", "7"}, {"max", "5"}, {"kb", "1024"}, {"apm", "600"}});
        plugins.insert(plugins.begin(), info);
        answer("pl_server", plugins);
        sent();
    }
    static std::string requests() { // all since the last call: "type key=value ...; ..."
        std::string all;
        for (const Pkt& p : sent()) {
            // Packets of other parts of the program are left out, but are gone from the list as
            // well.
            if (!p.type.starts_with("pl_")) continue;
            all += (all.empty() ? "" : "; ") + p.type;
            for (const Rec& record : p.records)
                for (auto& [key, value] : record) all += " " + key + "=" + value;
        }
        return all;
    }
    void consent() {
        click("I've checked what it can do. I understand it was made by a Quorvel user, not by Quorvel, and I can "
              "turn it off or remove it at any time.");
    }
};

} // namespace

TEST_F(PluginsTab, UpdatesOnlyForItsOwnServerAlsoBelowAQuestion) {
    EXPECT_EQ(requests(), "pl_server gid=7; pl_mine");
    // An answer for server 8 must not fill the page of server 7, which goes on waiting for its
    // own.
    answer("pl_server", {{{"gid", "8"}}, plugin(1, "Stranger")});
    EXPECT_TRUE(shows("Loading…"));
    serverHas({plugin(1, "Dice")}, {{"used", "1"}, {"boosts", "1"}});
    EXPECT_TRUE(find("1 of 5"));
    EXPECT_TRUE(shows("has 1 boost from"));

    click("Clear data");
    // The change on server 8 is ignored. The one on server 7 leads to a new request although a
    // question covers the tab, and the question stays open, so "Clear" still works.
    receive("pl_changed", {{{"gid", "8"}}});
    receive("pl_changed", {{{"gid", "7"}}});
    EXPECT_EQ(requests(), "pl_server gid=7");
    click("Clear");
    EXPECT_EQ(requests(), "pl_cleardata iid=1");

    // With the settings closed, a change isn't requested at once. It must be remembered, though:
    // the first frame after the return asks for the list.
    ModalState settings = std::exchange(g_mo, {}); // the user opens the maker, and returns
    receive("pl_changed", {{{"gid", "7"}}});
    EXPECT_EQ(requests(), "");
    g_mo = settings;
    frame();
    EXPECT_EQ(requests(), "pl_server gid=7");
}

TEST_F(PluginsTab, AClickActsOnThePluginThatWasPaintedThere) {
    serverHas({plugin(1, "Dice"), plugin(2, "Tides")});
    // The action is copied out of the painted frame and run after the list has changed, as when a
    // packet arrives between the painting and the click. It has to carry the plugin itself: an
    // index would now lead to "Other", or past the end.
    const Action remove = g_mainCtx.hits.at(size_t(hitIndexAt(middle(*find("Remove"))))).click;
    receive("pl_server", {{{"gid", "7"}}, plugin(3, "Other")});
    remove.run({});
    frame();
    EXPECT_TRUE(find("Remove Tides?"));
    click("Remove");
    EXPECT_EQ(requests(), "pl_uninstall iid=2");
}

TEST_F(PluginsTab, BannersFollowTheRecord) {
    // A newer version alone shows no banner, since it needs no approval. "newcaps" counts by its
    // presence, even when it is empty. A pause can be ended here, except in the last case, where
    // the text starts with "Note:".
    const struct {
        Rec fields;
        bool update, resume;
    } cases[] = {
        {{{"latest", "4"}}, false, false},
        {{{"newcaps", ""}}, true, false},
        {{{"paused", "Too many messages"}}, false, true},
        {{{"paused", "Note: Removed by Quorvel for spam"}}, false, false},
    };
    for (auto& c : cases) {
        serverHas({plugin(1, "Dice", c.fields)});
        EXPECT_EQ(find("Review update").has_value(), c.update) << c.fields.begin()->second;
        ASSERT_EQ(find("Resume").has_value(), c.resume) << c.fields.begin()->second;
        if (!c.resume) continue;
        click("Resume");
        EXPECT_EQ(requests(), "pl_config iid=1 resume=1");
    }
}

TEST_F(PluginsTab, ARefusalEndsTheLoading) {
    // "ctx" names the request that was refused. The search covers just the top 200 pixels.
    answer("error", {{{"ctx", "pl_server"}, {"msg", "Not for you."}}});
    EXPECT_FALSE(shows("Loading…"));
    EXPECT_TRUE(find("Not for you.", {0, 0, g_W, 200}));
}

TEST_F(PluginsTab, ConsentCountsForOneUpdateOnly) {
    serverHas({plugin(1, "Dice", {{"latest", "2"}, {"newcaps", "send,react"}})});
    click("Review update");
    consent();
    // The same version and abilities arrive again, and only the stored data differs. The tick must
    // survive this, or busy plugins could hardly be approved.
    serverHas({plugin(1, "Dice", {{"latest", "2"}, {"newcaps", "send,react"}, {"data", "9"}})});
    EXPECT_TRUE(g_plv.consent);

    // Version 3 also wants to delete messages, which the user hasn't agreed to. The form shows the
    // new ability and drops the tick, so the button sends nothing.
    serverHas({plugin(1, "Dice", {{"latest", "3"}, {"newcaps", "send,react,delete"}})});
    EXPECT_TRUE(find("Delete messages"));
    click("Approve update");
    EXPECT_EQ(requests(), "");

    serverHas({}); // another administrator has removed it
    EXPECT_FALSE(find("Approve update"));
}

TEST_F(PluginsTab, ListsTheAbilitiesOfAPlugin) {
    // Commands are gathered into one line. A role ability names the setting by its label, or by
    // its key if there is no such setting, as with "gone". Plugin B has an unknown ability and
    // empty ones, which count as none.
    serverHas({plugin(1, "A",
                      {{"caps", "send,cmd:a,Send,role+:paints,role-:role,role+:gone,cmd:b"}, {"settings", ALL_KINDS}}),
               plugin(2, "B", {{"caps", "teleport,,"}})});
    for (const char* line : {"Add the commands /a, /b", "Give people roles from the list you pick for “Paints”",
                             "Take away the role you pick for “Role”", "Give people the role you pick for “gone”",
                             "Nothing yet - it doesn't use any abilities."})
        ASSERT_TRUE(find(line)) << line;
    // The order of the lines is the tab's own: "send" comes first in the record, but is shown
    // below the commands.
    EXPECT_LT(find("Add the commands /a, /b")->top, find("Send messages as the plugin")->top);
}

TEST_F(PluginsTab, ValuesAreShownByName) {
    for (int id = 1; id <= 5; id++) addRole(id, std::string(1, char('a' + id - 1)).c_str(), id);
    // In the first case 99 is no role, which leaves five; four are named and "+1" stands for the
    // fifth. A list without any known role reads "Not set", while a single id that isn't found is
    // called deleted. A value of an unknown type is shown as it is.
    const struct {
        const char *type, *value;
        const wchar_t* name;
    } cases[] = {{"roles", "1,2,99,3,4,5", L"a, b, c, d +1"},
                 {"roles", "99,x", L"Not set"},
                 {"role", "2", L"b"},
                 {"role", "99", L"(a deleted role)"},
                 {"channel", "70", L"#general"},
                 {"channel", "x", L"(a deleted channel)"},
                 {"text", "", L"Not set"},
                 {"new", "70", L"70"}};
    for (auto& c : cases) EXPECT_EQ(plValueName(7, {"k", c.type, "", ""}, c.value), c.name);
}

TEST_F(PluginsTab, NothingIsAddedWithoutConsentAndOnlyHarmlessRolesAreOffered) {
    // Red and Blue can be offered: they have no permissions and stand below position 5. Bouncer
    // has a permission, and "Above me" stands at 9.
    addRole(3, "Red", 1);
    addRole(12, "Blue", 2);
    addRole(13, "Bouncer", 3, 0x20);
    addRole(14, "Above me", 9);
    serverHas({});
    click("Browse plugins");
    EXPECT_TRUE(shows("Loading…"));
    answer("pl_library", {{{"pid", "9"}, {"name", "Paint"}, {"settings", ALL_KINDS}}});
    click("Add to server");
    EXPECT_FALSE(shows("Bouncer") || shows("Above me"));
    click("Red");
    click("Blue");
    RECT label = *find("Where");
    // More than one setting reads "Not set", so the search is limited to 90 pixels from the label
    // "Where".
    click("Not set", {0, label.top, g_W, label.top + 90});
    click("#general");
    sent();
    click("Add plugin");
    EXPECT_EQ(requests(), "");

    consent();
    picture("plugins-form");
    // The text is put into the window without a new frame, and the button's action is from the
    // frame before. So the action must read the input at the moment of the click, not what was
    // last painted.
    SetWindowTextW(g_f[FIELD_SETTING_VALUE + 3].hwnd, L"a \"b\""); // typed since the last frame
    const Action add = g_mainCtx.hits.at(size_t(hitIndexAt(middle(*find("Add plugin"))))).click;
    add.run({});
    // The role was never chosen and goes out as an empty text. The quotes in the word are escaped,
    // since the values are JSON.
    EXPECT_EQ(requests(), R"(pl_install gid=7 pid=9 values={"where":"70","role":"","paints":"12,3","word":"a \"b\""})");

    // A refusal leaves the form open with its contents, so "Back" has to ask before they are lost.
    answer("error", {{{"ctx", "pl_install"}, {"msg", "No room."}}});
    EXPECT_TRUE(toasted("No room."));
    click("Back");
    EXPECT_TRUE(find("Add plugin")) << "the form is filled in";
    picture("plugins-unsaved");
    click("Discard");
    click("Back");
    click("Add to server"); // consent counts for one form only
    click("Add plugin");
    EXPECT_EQ(requests(), "");
}

TEST_F(PluginsTab, UnchangedSettingsFollowAnotherAdministrator) {
    for (int id : {12, 13, 14}) addRole(id, "Paint", id);
    g_channels[71].gid = 7;
    auto has = [this](const char* values, const char* settings = ALL_KINDS) {
        serverHas({plugin(1, "Dice", {{"settings", settings}, {"values", values}})});
    };
    has(R"({"where":"70","role":"12","paints":"12,13","word":"old"})");
    click("Settings");
    g_plv.formValues["role"] = "13";
    g_plv.formValues["paints"] = "12,13,14";
    // Merges both sides against the values that the form was opened with. "where" and "word" are
    // untouched and follow the other administrator. "role" was changed here, so 13 beats 14. Lists
    // are merged by item: the user added 14 and the other one removed 13, so "12,13" becomes
    // "12,14".
    has(R"({"where":"71","role":"14","paints":"12","word":"new"})");
    click("Save settings");
    EXPECT_EQ(requests(), R"(pl_config iid=1 values={"where":"71","role":"13","paints":"12,14","word":"new"})");

    fill(FIELD_SETTING_VALUE + 3, "mine");
    // The settings themselves change too: "where" is no longer one, so its value isn't sent
    // although it arrives. The typed "mine" follows its key from the fourth input to the first,
    // and "more" takes the value from the server.
    has(R"({"where":"71","word":"theirs","more":"1"})",
        R"([{"key":"word","type":"text","label":"Word"},{"key":"more","type":"text","label":"More"}])");
    click("Save settings");
    EXPECT_EQ(requests(), R"(pl_config iid=1 values={"word":"mine","more":"1"})");
}

TEST_F(PluginsTab, TypingContinuesInASettingThatAnUpdateMoves) {
    const std::string word = R"({"key":"word","type":"text","label":"Word"})";
    auto has = [this](const std::string& settings) {
        serverHas({plugin(1, "Dice", {{"settings", "[" + settings + "]"}})});
    };
    has(word);
    click("Settings");
    fill(FIELD_SETTING_VALUE, "Ahoy!");
    // Puts the caret between "Ahoy" and "!". The new setting then pushes "word" from the first
    // input to the second, and text, focus and caret must all go with it: " there" lands before
    // the "!".
    SendMessageW(GetFocus(), EM_SETSEL, 4, 4);
    has(R"({"key":"before","type":"text","label":"Before"},)" + word);
    type(" there");
    click("Save settings");
    EXPECT_EQ(requests(), R"(pl_config iid=1 values={"before":"","word":"Ahoy there!"})");
}

TEST_F(PluginsTab, AnAnswerClosesOnlyTheFormThatWasSent) {
    const Rec word{{"settings", R"([{"key":"word","type":"text","label":"Word"}])"}};
    serverHas({plugin(1, "Dice", word), plugin(2, "Poll", word)});
    auto open = [this](size_t index) {
        plOpenForm(PLFORM_SETTINGS, g_plv.installed[index]);
        frame();
    };
    // The first form is sent and left before its answer comes. The answers carry no iid and look
    // alike, so the tab must know itself that the first one doesn't belong to the form of "Poll",
    // or the typed text would be lost.
    open(0);
    click("Save settings");
    click("Back");
    open(1);
    fill(FIELD_SETTING_VALUE, "typed");
    answer("ok", {{{"ctx", "pl_config"}, {"msg", "Saved"}}});
    EXPECT_TRUE(find("Save settings"));
    click("Save settings");
    answer("ok", {{{"ctx", "pl_config"}, {"msg", "Saved"}}});
    EXPECT_TRUE(find("Browse plugins"));
}

TEST_F(PluginsTab, SettingsWithoutAFieldKeepTheirValues) {
    resize(1400, 1800);
    std::string settings, values, expected;
    // There are 16 inputs, so the settings 16 to 19 get none. Their values must still be sent, or
    // saving would erase them. The values arrive as numbers and go out as text: 3 becomes "3".
    for (int i = 0; i < 20; i++) {
        std::string n = std::to_string(i), gap = i ? "," : "";
        settings += gap + R"({"type":"text","key":"k)" + n + R"(","label":"Label )" + n + "\"}";
        values += gap + "\"k" + n + "\":" + n;
        expected += gap + "\"k" + n + "\":\"" + n + "\"";
    }
    serverHas({plugin(1, "Many", {{"settings", "[" + settings + "]"}, {"values", "{" + values + "}"}})});
    click("Settings");
    EXPECT_TRUE(find("Label 15"));
    EXPECT_FALSE(find("Label 16"));
    click("Save settings");
    EXPECT_EQ(requests(), "pl_config iid=1 values={" + expected + "}");
    answer("ok", {{{"ctx", "pl_config"}, {"msg", "Saved"}}});
    EXPECT_TRUE(find("Browse plugins"));
    EXPECT_TRUE(g_toasts.empty());
}

TEST_F(PluginsTab, TheLibraryOffersPrivatePluginsAndReportsOnlyThoseOfOthers) {
    serverHas({});
    // With g_prefs.dev set, the user's own private plugins are offered next to the library's.
    // "Banned" is removed and "Open" is public, so neither is taken from this list.
    answer("pl_mine", {{{"pid", "1"}, {"name", "Secret"}},
                       {{"pid", "2"}, {"name", "Banned"}, {"removed", "1"}},
                       {{"pid", "3"}, {"name", "Open"}, {"public", "1"}}});
    click("Browse plugins");
    // The library's refusal ends the loading, but doesn't hide the user's own plugins.
    answer("error", {{{"ctx", "pl_library"}, {"msg", "Not now."}}});
    EXPECT_FALSE(shows("Loading…") || find("Banned") || find("Open"));
    EXPECT_TRUE(find("Secret"));
    // Plugin 3 is known from "pl_mine" as the user's own, so it can't be reported.
    answer("pl_library", {{{"pid", "3"}, {"name", "Open"}, {"author", "moss"}}});
    EXPECT_FALSE(find("Report"));
    g_prefs.dev = false;
    answer("pl_library", {{{"pid", "4"}, {"name", "Theirs"}, {"author", "tovi"}}});
    EXPECT_FALSE(find("Secret"));
    EXPECT_TRUE(find("Add to server"));
    // The pid decides whether a plugin counts as added; the iid is a different number.
    serverHas({{{"iid", "1"}, {"pid", "4"}, {"name", "Theirs"}}});
    EXPECT_TRUE(find("Added") && !find("Add to server"));
    sent();
    click("Report");
    click("Scam or misleading");
    EXPECT_EQ(requests(), "pl_report pid=4 reason=Scam or misleading");
}

TEST_F(PluginsTab, StorageIsLinkedAndItsSecretIsCleared) {
    serverHas({});
    EXPECT_FALSE(find("Link my storage")) << "for the owner only";
    serverHas({}, {{"owner", "1"}});
    click("Link my storage");
    fill(FIELD_STORAGE, "store.example");
    fill(FIELD_STORAGE_SECRET, "hush");
    click("Check and link");
    // The second click meets the waiting button and must not send the request again. The request
    // also shows the form's defaults: region "auto" and a limit of 20.
    click("Checking…");
    EXPECT_EQ(requests(),
              "pl_storage_set akey= bucket= gid=7 host=store.example limit_mb=20 prefix= region=auto skey=hush");
    // The error belongs in the form, not in a toast. The secret is kept so that the user can
    // correct the rest and try again; it is cleared after the "ok".
    answer("error", {{{"ctx", "pl_storage_set"}, {"msg", "No bucket."}}});
    EXPECT_TRUE(find("No bucket.") && g_toasts.empty());
    EXPECT_EQ(fstr(FIELD_STORAGE_SECRET), "hush");
    picture("plugins-storage");
    click("Browse plugins");
    EXPECT_TRUE(find("No bucket.")) << "Save would send a form that nobody sees";
    click("Check and link");
    answer("ok", {{{"ctx", "pl_storage_set"}}});
    EXPECT_EQ(fstr(FIELD_STORAGE_SECRET), "");

    serverHas(
        {}, {{"owner", "1"}, {"ext", "1"}, {"exthost", "h"}, {"extbucket", "b"}, {"extregion", "r"}, {"extkey", "k"}});
    EXPECT_TRUE(find("Plugin data is kept in your own storage: h / b  •  region r  •  key k"));
    click("Unlink storage");
    click("Unlink");
    EXPECT_EQ(requests(), "pl_storage_unlink gid=7");
    EXPECT_TRUE(find("Working…"));
}

TEST_F(PluginsTab, AfterALostConnectionOpenPagesAreRequestedAgain) {
    serverHas({}, {{"owner", "1"}});
    click("Link my storage");
    click("Check and link");
    // A request was under way when the connection broke, and its answer will never come. The
    // button has to be usable again, and a click without a connection must say that nothing was
    // sent, instead of waiting.
    g_net.state = NET_DOWN;
    onConnection();
    frame();
    click("Check and link");
    EXPECT_TRUE(toasted("Not sent"));
    EXPECT_TRUE(find("Check and link"));

    g_net.state = NET_UP;
    frame();
    click("Browse plugins");
    sent();
    // Asks again for the server's list and for the open library. The storage form isn't sent a
    // second time.
    resumeRequests();
    EXPECT_EQ(requests(), "pl_server gid=7; pl_library q=");
}

TEST_F(PluginsTab, AcceptsAnyTextOfOtherUsers) {
    // Texts without a place to wrap, a byte that isn't valid UTF-8, and numbers too large for 32
    // bits or, once multiplied, for 64. The settings are JSON of the wrong types, and then 5000
    // open brackets, which would exhaust the stack of a parser without a depth limit.
    std::string word(3000, 'W'), lines;
    for (int i = 0; i < 300; i++) lines += "🦜 \xFF\n";
    for (const std::string& settings :
         {std::string(R"([1,null,[],{"key":{},"type":7},{"type":"roles","label":")") + word + "\"}]",
          std::string(5000, '[')}) {
        serverHas({plugin(1, word,
                          {{"descr", word},
                           {"paused", word},
                           {"icon", "99999999999"},
                           {"at", "9000000000000000000"},
                           {"caps", "cmd:" + word},
                           {"settings", settings},
                           {"values", settings}})},
                  {{"kb", "9000000000000000000"}, {"bytes", "-5"}, {"used", "70"}});
        picture("plugins-long");
        plOpenForm(PLFORM_SETTINGS, g_plv.installed[0]);
        frame();
        click("Save settings");
        EXPECT_TRUE(requests().starts_with("pl_config iid=1 values={"));
        click("Back");
    }
    serverHas({plugin(1, "Dice")});
    click("Activity log");
    // The log of plugin 2 must not appear under plugin 1. This can happen when the user opens
    // another log before the first answer has come.
    answer("pl_logs", {{{"iid", "2"}, {"lines", "of another"}}});
    EXPECT_TRUE(find("Nothing yet."));
    answer("pl_logs", {{{"iid", "1"}, {"lines", "Error: first\n" + word + "\n" + lines}}});
    EXPECT_TRUE(find("Error: first"));
}
