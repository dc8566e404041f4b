// A server with three roles, four people and a few channels, in the real main window. I (1, "Moss") am its owner.
// Used by tests of the server and channel settings. Records change in the way in which the service changes them.
#pragma once
#include "app/main_window.h"
#include "base/text.h"
#include "modals/actions.h"
#include "settings/settings.h"
#include "store/permissions.h"
#include "ui/drag.h"

struct Harbour : MainWindow {
    enum : long long { GID = 7, ME = 1, WREN = 2, OWL = 3, OWLET = 4 };
    enum : long long { EVERYONE = 50, CREW = 51, MATE = 52, CAPTAIN = 53 }; // lowest first
    enum : long long { TIDES = 30, JETTY = 31, DOCKS = 32 };
    static constexpr long long USUAL = 0x3CFC81;

    void SetUp() override {
        MainWindow::SetUp();
        known.clear();
        for (auto [uid, name, display] : {std::tuple{ME, "moss", "Moss"},
                                          {WREN, "wren", "wren"},
                                          {OWL, "n8", "Night Owl"},
                                          {OWLET, "owlet", "Änne"}}) {
            put("u", "uid", uid, {{"name", name}, {"display", display}, {"status", uid == WREN ? "idle" : "offline"}});
            member(uid, "");
        }
        server({{"name", "Harbour"}, {"desc", "Boats ⛵\r\nand tides\n"}, {"owner", n(ME)}});
        role(EVERYONE, {{"name", "everyone"}, {"def", "1"}, {"perms", n(USUAL)}});
        role(CREW, {{"name", "Crew"}, {"pos", "1"}, {"color", n(0x34c77b)}});
        role(MATE, {{"name", "Mate"}, {"pos", "2"}, {"perms", n(Perm::Kick)}});
        role(CAPTAIN, {{"name", "Captain"}, {"pos", "3"}, {"color", n(0xf6c544)}, {"icon", "1"}});
        channel(TIDES, {{"name", "tides"}, {"type", "text"}, {"topic", "High 🌊\nand low"}});
        channel(JETTY, {{"name", "Jetty"}, {"type", "voice"}, {"topic", "unseen"}});
        channel(DOCKS, {{"name", "Docks"}, {"type", "category"}});
    }
    void TearDown() override {
        g_drafts.clear();
        g_drag = {};
        g_closedAnchor = {};
        MainWindow::TearDown();
    }

    static std::string n(long long number) { return std::to_string(number); }

    // ---- the service: changes these fields of a record, and keeps the others ----

    void server(const Rec& fields) { put("g", "gid", GID, fields); }
    void role(long long rid, const Rec& fields) { put("r", "rid", rid, fields); }
    void display(long long uid, const char* name) { put("u", "uid", uid, {{"display", name}}); }
    void channel(long long cid, const Rec& fields) { put("c", "cid", cid, fields); }
    void member(long long uid, const std::string& roles) {
        put("m", "uid", uid, {{"roles", roles}, {"joined", "1700000000"}});
    }
    void remove(const char* kind, const char* key, long long id) { tell("remove", {{{"k", kind}, {key, n(id)}}}); }
    void tell(const char* type, std::vector<Rec> records) {
        receive(type, std::move(records));
        frame();
    }
    void answer(const char* type, const char* request, const char* text = "") {
        tell(type, {{{"ctx", request}, {"msg", text}}});
    }
    // Makes Wren the owner, and me a Mate with these permissions.
    void demote(long long rights) {
        role(MATE, {{"perms", n(rights)}});
        member(ME, n(MATE));
        server({{"owner", n(WREN)}});
    }

    // ---- the user ----

    void open(const char* tab = nullptr) {
        openServerSettings(GID);
        frame();
        if (tab) go(tab);
        sent();
    }
    void go(const char* tab) { click(tab, {0, 70, 272, 1000}); }
    void scrollTo(float offset) {
        g_scrollTo[SCROLL_SETTINGS] = offset;
        frame();
    }
    // Scrolls until the text isn't covered by the heading or the bar with "Save".
    RECT reach(const std::string& text) {
        RECT clear{272, 200, g_W, g_H - 180};
        if (auto r = find(text, clear)) return *r;
        for (int offset = 0; offset < 3000; offset += 300) {
            scrollTo(float(offset));
            if (auto r = find(text, clear)) return *r;
        }
        EXPECT_TRUE(find(text)) << text;
        return find(text).value_or(RECT{});
    }
    // Clicks at the height of a text, `dx` to the right of its left edge.
    void clickBeside(const std::string& text, int dx) {
        std::optional<RECT> r = find(text, {272, 0, g_W, g_H});
        ASSERT_TRUE(r) << text;
        click(POINT{r->left + dx, middle(*r).y});
    }
    bool barShows() { return find("Discard").has_value(); }

protected:
    std::map<std::pair<std::string, long long>, Rec> known;

    void put(const char* kind, const char* key, long long id, const Rec& fields) {
        Rec& record = known[{kind, id}];
        record.insert({{"k", kind}, {key, n(id)}, {"gid", n(GID)}});
        for (const auto& [name, value] : fields) record[name] = value;
        receive("sync", {record});
        if (g_mo.kind != Mo::None) frame();
    }
};
