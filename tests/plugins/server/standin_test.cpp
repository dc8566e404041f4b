// The stand-in service's check and interpreter. The maker shows their results, so they must be right.
#include "net/caller.h"
#include "plugins/maker/templates.h"
#include "plugins/program/json/form.h"
#include "plugins/program/text/language.h"

namespace {

// Code that starts with '{' goes through untouched, even if it is malformed, so that tests can
// send what the compiler would never produce. Other code is compiled; a failure is reported with
// its line, but the test goes on.
std::string json(const std::string& code) {
    if (code.starts_with('{')) return code;
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
    std::string error;
    int line = 0;
    EXPECT_TRUE(plCompile(code, settings, handlers, error, line)) << "line " << line << ": " << error << "\n" << code;
    return plCodeJsonOf(settings, handlers);
}

struct PluginService : testing::Test {
    // Members are initialised in the order of their declaration: gid needs harbour, general is
    // looked up after the server was added, and maker needs the service.
    Standin service;
    Standin::Id mira = service.addUser("mira", "password", "Mira"), harbour = service.addServer("Harbour", mira);
    std::string gid = std::to_string(harbour), general = std::to_string(service.channel("general"));
    Caller maker{service};
    PluginService() { signIn(maker, service, mira); }

    // The event goes out as "h" and picks the handler that runs: in the raffle template, 0 joins
    // and 1 draws the winner.
    Pkt test(const std::string& code, const std::string& text = "", const std::string& data = "{}", int event = 0) {
        return maker.ask(pkt("pl_test", {{"code", json(code)}, {"text", text}, {"data", data}}).s("h", event),
                         "pl_tested");
    }
    static std::string shown(const Pkt& tested) { // the steps that members would see, and warnings
        std::string all;
        for (const Rec& step : tested.records)
            if (std::string kind = rg(step, "kind"); kind == "say" || kind == "act" || kind == "warn")
                all += (all.empty() ? "" : " | ") + rg(step, "text");
        return all;
    }

    // With pid "0" a new plugin is made, and its id is returned. With the id of an earlier call
    // the code becomes that plugin's next version.
    std::string save(const std::string& code, const std::string& pid = "0") {
        return maker.ask(pkt("pl_save", {{"pid", pid}, {"name", "Mine"}, {"code", json(code)}}), "pl_saved").g("pid");
    }
    // The values are a JSON object in text form, with the keys of the settings. Waiting for "ok"
    // makes sure that the plugin is there before a test speaks to it.
    std::string install(const std::string& code, const std::string& values = "{}") {
        std::string pid = save(code);
        maker.ask(pkt("pl_install", {{"gid", gid}, {"pid", pid}, {"values", values}}), "ok");
        return pid;
    }
    // The plugin is taken from the last record, which is enough as long as a test installs one
    // plugin.
    Rec installed() { return maker.ask(pkt("pl_server", {{"gid", gid}}), "pl_server").records.back(); }
    void say(const std::string& text) { maker.send(pkt("msg_send", {{"cid", general}, {"content", text}})); }
    // Plain text comes back to its sender as a "msg", but a command doesn't. So the first "msg"
    // after a command is the plugin's answer.
    std::string answerTo(const std::string& command) {
        say(command);
        return maker.expect("msg").g("content");
    }
};

} // namespace

TEST_F(PluginService, TheCheckReturnsAbilitiesAndThePositionOfAnError) {
    // "at" is a path of indexes that alternates between lists and blocks: "0/0/0/1/1" is handler
    // 0, its list 0, block 0 there, that block's list 1 (the "else"), and block 1 in it. A path
    // with one number means a whole handler. Abilities are returned even when there is an error. A
    // line behind # counts for neither: the second case names a missing setting there, and still
    // has no error and no "send".
    const struct {
        const char *code, *caps, *error, *at;
    } cases[] = {
        {"setting role r \"R\"\nsetting roles all \"A\"\non command a \"\" {\nrole toggle r\nrole clear all\n}\n"
         "on message {\nif chance 5% {\nreact \"x\"\n} else {\nrepeat 2 {\ndelete\nerase \"k\"\nreply \"x\"\n}\n}\n}",
         "cmd:a,role+:r,role-:r,role-:all,read,react,delete,store,send", "", ""},
        {"on join {\n# send {set.nothing}\n}\non reaction {\n}\non every 5 minutes {\n}", "members,reactions,timer", "",
         ""},
        {R"({"handlers":[{"on":"join","do":[{"do":"if","else":[{"do":"note"},{"do":"send","to":{"set":"gone"}}]}]}]})",
         "members,send", "There's no setting called \"gone\".", "0/0/0/1/1"},
        {R"({"handlers":[{"on":"join","do":[{"do":"while","cond":{"is":"not","c":{"a":"{set.word}"}}}]}]})", "members",
         "There's no setting called \"word\".", "0/0/0"},
        {R"({"handlers":[{"on":"leave","do":[{"do":"call","name":"f"}]}]})", "members",
         "There's no function called \"f\".", "0/0/0"},
        {R"({"handlers":[{"on":"command","name":"a"},{"on":"command","name":"a"}]})", "cmd:a",
         "There are two commands called /a.", "1"},
        {"{broken", "", "This plugin can't be read.", ""},
    };
    for (auto& c : cases) {
        SCOPED_TRACE(c.code);
        Pkt checked = maker.ask(pkt("pl_check", {{"code", json(c.code)}}), "pl_checked");
        EXPECT_EQ(checked.g("caps"), c.caps);
        EXPECT_EQ(checked.g("err"), c.error);
        EXPECT_EQ(checked.g("at"), c.at);
        if (!*c.error) continue;
        // The codes with an error start with '{', so they can be sent without json(). Saving must
        // refuse them in the same words as the check.
        maker.send(pkt("pl_save", {{"name", "Wrong"}, {"code", c.code}}));
        EXPECT_EQ(maker.next().g("msg"), c.error);
    }
}

TEST_F(PluginService, ATestDescribesWhatWouldHappen) {
    // Inserted text isn't expanded again: {arg2} becomes "{user}" and stays so, as does the
    // unknown {odd}. "10.0" has to be compared as a number, because as text it would come before
    // "9". 4 * 2.5 gives 10, and a division by zero gives 0. Texts are counted in characters from
    // 1, not in bytes, so sub("größe", 2, 2) is "rö". The random blocks get ranges or choices with
    // one possible result.
    const struct {
        const char *body, *text, *shown;
    } cases[] = {
        {"reply \"{user} {mention} {arg2} {odd} {{args}}\"", "a {user}", "Reply: Mira @mira {user} {odd} {a {user}}"},
        {"if arg1 > 9 and arg1 <= 10 {\nsend \"in\"\nstop\n}\nsend \"out\"", "10.0", "Send: in"},
        {"if args in \"red, GREEN\" {\nsend \"in\"\n} else {\nsend \"out\"\n}", "green", "Send: in"},
        {"n = random 4 to 4\nn *= 2.5\nm = n / 0\nsend \"{var.n} {var.m}\"", "", "Send: 10 0"},
        {"a = reverse(args)\nb = sub(args, 2, 2)\nc = pick(\"x, y | x, y\")\nsend \"{var.a} {var.b} {var.c}\"", "größe",
         "Send: eßörg rö x, y"},
        {"l = split(args, \" \")\nl.sort()\nl.remove(\"last\")\nl.remove(7)\nfor each i in l {\nsend "
         "\"{loop}:{var.i}\"\n}",
         "10 b 9", "Send: 1:9 | Send: 2:10"},
        {"for i = 3 to 1 {\nif i == 1 {\nbreak\n}\nsend \"{var.i}\"\n}\nsend \"go\"", "",
         "Send: 3 | Send: 2 | Send: go"},
    };
    // In the list case, "10 b 9" is sorted to 9, 10, b; "last" removes b, and position 7, which
    // doesn't exist, removes nothing. The last case counts down from 3, and its break leaves the
    // loop but not the handler, so "go" still follows.
    for (auto& c : cases)
        EXPECT_EQ(shown(test("on command t \"\" {\n" + std::string(c.body) + "\n}", c.text)), c.shown) << c.body;

    // A "note" does nothing and gives no warning. The unknown block after it is skipped with one,
    // which is the last step and points at block 1 of the handler.
    Pkt odd = test(R"({"handlers":[{"on":"command","name":"t","do":[{"do":"note"},{"do":"teleport"}]}]})");
    EXPECT_EQ(shown(odd), "The stand-in service doesn't know the block \"teleport\": skipped.");
    EXPECT_EQ(rg(odd.records.back(), "at"), "0/0/1");
}

TEST_F(PluginService, ATestDistinguishesListsFromTexts) {
    // A list is kept as text with U+001E in front, and its items are joined with ", ". Without
    // that mark, both variables would look the same.
    EXPECT_EQ(test("on join {\nl = list(\"a,b\")\nt = \"a, b\"\n}").g("vars"), R"({"l":"\u001ea, b","t":"a, b"})");
}

TEST_F(PluginService, EveryTemplateRuns) {
    // The row is an index into PL_TEMPLATES, so a template put in between shifts those after it.
    // Numbers are stored as text: a count of 41 comes back as "42". A null dataAfter means that
    // the data isn't compared.
    const struct {
        size_t row;
        int event;
        const char *text, *data, *begins, *dataAfter;
    } cases[] = {
        {0, 0, "", "{}", "Reply: Hello @mira! 👋", "{}"},
        {1, 0, "", "{}", "Send to Welcome channel: Welcome to Test server, @mira! You're member #1.", "{}"},
        {2, 0, "a word to REMOVE", "{}", "Delete the message | Send: @mira, please keep it friendly.", "{}"},
        {3, 0, "red", "{}",
         R"(Take away every role of "Colour roles" | Give the role "red" of "Colour roles" | Reply: There's no)", "{}"},
        {4, 0, "", R"({"count":41})", "Reply: Mira counted to 42!", R"({"count":"42"})"},
        {5, 0, "20", "{}", "Reply: 🎲 Mira rolled ", "{}"},
        {6, 1, "", "{}", "Reply: Mira, you have 0 points.", "{}"},
        {7, 0, "", "{}", "Send to Channel for the daily message: The message", "{}"},
        {8, 0, "", "{}", "Reply: Ask me something", "{}"},
        {9, 0, "", "{}", "Reply: 🪙 +100! You now have 100 coins, Mira.", nullptr},
        {10, 0, "", R"({"raffle":"tovi"})", "Reply: Mira joined the raffle - 2 in so far.",
         R"({"raffle":"tovi, mira"})"},
        {10, 0, "", R"({"raffle":"tovi, mira"})", "Reply: You're already in, Mira!", nullptr},
        {10, 1, "", R"({"raffle":"tovi"})", "Reply: 🎉 The winner is tovi, out of 1!", "{}"},
    };
    for (auto& c : cases) {
        Pkt tested = test(PL_TEMPLATES.at(c.row).code, c.text, c.data, c.event);
        // Comparing the beginning is enough, and needed where a dice roll or a random choice
        // follows. Both strlen and substr count bytes, so emoji don't disturb this.
        EXPECT_EQ(shown(tested).substr(0, strlen(c.begins)), c.begins) << tested.g("err");
        EXPECT_TRUE(!c.dataAfter || tested.g("data") == c.dataAfter) << c.row << ": " << tested.g("data");
    }
}

TEST_F(PluginService, EndlessLoopsAreStopped) {
    // Three ways to run on: a function that calls itself, 100 * 100 * 100 empty rounds, and a text
    // that grows a hundredfold per round, from 2 characters to 200, 20000 and so on. In the last
    // one, ending just the inner loop wouldn't do, because the outer one would start it again.
    for (const char* code :
         {"function f {\ncall f\n}\non join {\n}", "on join {\nrepeat 100 {\nrepeat 100 {\nrepeat 100 {\n}\n}\n}\n}",
          "on join {\nx = \"ab\"\nrepeat 100 {\nwhile 1 == 1 {\nx = repeat(x, 100)\n}\n}\n}"}) {
        Pkt tested = test(code);
        EXPECT_NE(tested.g("err"), "") << code;
        EXPECT_TRUE(tested.g("at").starts_with("0/0/")) << code;
    }
}

TEST_F(PluginService, AnInstalledPluginActsAndRemembers) {
    std::string red = std::to_string(service.addRole(harbour, "Red"));
    std::string staff = std::to_string(service.addRole(harbour, "Staff", 0x2));
    install(R"(setting roles colors "Colours"
               setting text word "Word"
               on command color "Pick one" {
                   role add colors named arg1
               }
               on command daily "" {
                   if cooldown 24 hours {
                       add 100 to "coins" into n
                       reply "{var.n}"
                   } else {
                       reply "tomorrow"
                   }
               }
               on message {
                   if message contains set.word {
                       delete
                   }
               })",
            R"({"word":"Kelp","colors":")" + red + "," + staff + "\"}");
    // The commands begin at record 1. "daily" has an empty description, so this one is "color".
    EXPECT_EQ(rg(maker.ask(pkt("pl_cmds", {{"gid", gid}}), "pl_cmds").records.at(1), "desc"), "Pick one");
    EXPECT_EQ(answerTo("/daily"), "100");
    EXPECT_EQ(answerTo("/daily"), "tomorrow");
    // The key "coins" and its value "100" make 5 + 3 = 8 characters. The cooldown isn't counted
    // in.
    EXPECT_EQ(rg(installed(), "data"), "8");

    say("/color staff"); // a role with permissions is never given
    say("/color red");
    // The refused role must not cause a "sync" of its own: if it did, this first one would name
    // Staff.
    EXPECT_EQ(maker.expect("sync").g("roles"), red);

    say("fine");
    say("more kelp");
    // The first "msg" is "fine", which stays. The second is the one with "kelp", found although
    // the setting says "Kelp", and its id must be the deleted one.
    maker.expect("msg");
    std::string mid = maker.expect("msg").g("mid");
    EXPECT_EQ(maker.expect("msg_del").g("mid"), mid);
    std::string log = maker.ask(pkt("pl_logs", {{"iid", rg(installed(), "iid")}}), "pl_logs").g("lines");
    EXPECT_NE(log.find("deleted a message"), log.npos);
    // The log says that a message was deleted, but must not repeat what members wrote.
    EXPECT_EQ(log.find("kelp"), log.npos);
}

TEST_F(PluginService, AVersionWithNewAbilitiesNeedsApprovalAndADeletedPluginStaysInstalled) {
    std::string pid = install("on command v \"\" {\nreply \"one\"\n}");
    // This version needs no new ability, so it is in use at once. It is sent without save() so
    // that pl_cmds_changed can be awaited before pl_saved.
    maker.send(
        pkt("pl_save", {{"pid", pid}, {"name", "Mine"}, {"code", json("on command v \"\" {\nreply \"two\"\n}")}}));
    maker.expect("pl_cmds_changed");
    maker.expect("pl_saved");
    EXPECT_EQ(answerTo("/v"), "two");

    // Storing is new, so the server stays at "two" until pl_update. "newcaps" has the full set of
    // the waiting version, not just the addition, and is gone after the approval.
    save("on command v \"\" {\nsave \"k\" = 1\nreply \"three\"\n}", pid);
    EXPECT_EQ(answerTo("/v"), "two");
    EXPECT_EQ(rg(installed(), "newcaps"), "cmd:v,store,send");
    maker.ask(pkt("pl_update", {{"iid", rg(installed(), "iid")}, {"values", "{}"}}), "pl_changed");
    EXPECT_FALSE(installed().count("newcaps"));

    // Deleting takes the plugin out of its author's list, while the server keeps the version it
    // has.
    maker.ask(pkt("pl_delete", {{"pid", pid}}), "ok");
    EXPECT_TRUE(maker.ask(pkt("pl_mine"), "pl_mine").records.empty());
    EXPECT_EQ(answerTo("/v"), "three");
}

TEST_F(PluginService, AFloodPausesThePluginUntilItIsResumed) {
    install("on command flood \"\" {\nrepeat 100 {\nsend \"{loop}\"\n}\n}");
    say("/flood");
    int messages = 0;
    // The first packet of another type ends the count and is used up by it. Of the 100 messages,
    // 60 get through before the pause.
    for (Pkt p; (p = maker.next()).type == "msg";) messages++;
    EXPECT_EQ(messages, 60);
    EXPECT_EQ(rg(installed(), "status"), "paused");
    maker.ask(pkt("pl_config", {{"iid", rg(installed(), "iid")}, {"resume", "1"}}), "ok");
    EXPECT_EQ(answerTo("/flood"), "1");
}
