// The tabs that show lists: members, invites, bans and the audit log.
#include <ctime>

#include "settings/server/harbour.h"

// Drives the list tabs through the Harbour fixture: a test opens a tab, hands over records as the
// service would, clicks or types by visible text, then compares what is drawn and what was
// requested. A list reply starts with a head record, which may hold fields such as more or before,
// and the rows follow it, so {{}} is an empty list. heard() gives the requests since it was last
// read, so earlier ones must be read or dropped before the next check.
struct Lists : Harbour {
    // Gives a moment as text, reckoned at the call. Drawing happens a little later, so expected
    // texts need some slack: in(5400) is an hour and a half, far from the edges of "in 1 hours".
    static std::string in(long long seconds) { return n(time(nullptr) + seconds); }

    // Returns those of the four people who are listed, from top to bottom.
    std::string listed() {
        // The map sorts by the top edge, so the order comes from the screen and not from the names
        // below. A name that isn't found is left out.
        std::map<int, std::string> rows;
        for (const char* name : {"Moss", "wren", "Night Owl", "Änne"})
            if (auto r = find(name)) rows[r->top] = name;
        std::string all;
        for (const auto& [top, name] : rows) all += (all.empty() ? "" : ", ") + name;
        return all;
    }
    void removeChip(const char* name) {
        // value() throws when the name isn't on the screen, so a missing chip can't turn into a
        // click somewhere else.
        RECT label = find(name).value();
        click(POINT{label.left + textSize(F[FONT_CAPTION], W(name)) + 12, middle(label).y});
    }
    static std::vector<Rec> entries(Rec head, int newest, int oldest) {
        std::vector<Rec> records{head};
        for (int id = newest; id >= oldest; id--)
            records.push_back({{"id", n(id)}, {"action", "kick"}, {"aname", "wren"}, {"tname", "no. " + n(id)}});
        return records;
    }
};

TEST_F(Lists, MembersAreFilteredByNameAndRole) {
    member(WREN, n(CREW));
    open("Members");
    EXPECT_TRUE(find("4 people in Harbour"));
    EXPECT_EQ(listed(), "Moss, Night Owl, wren, Änne");
    // Case doesn't matter, and a match need not be in the name that is shown: Änne stays for
    // "oWl".
    fill(FIELD_SETTINGS_SEARCH, "oWl");
    EXPECT_EQ(listed(), "Night Owl, Änne");
    for (const char* typed : {"änn", "ann", " ann "}) {
        fill(FIELD_SETTINGS_SEARCH, typed);
        EXPECT_EQ(listed(), "Änne");
    }
    fill(FIELD_SETTINGS_SEARCH, "");

    click("All roles");
    click("Crew");
    EXPECT_EQ(listed(), "wren");
    member(OWL, n(CREW));
    EXPECT_EQ(listed(), "Night Owl, wren");
    role(CREW, {{"gid", "8"}}); // like a filter that was chosen in another server
    EXPECT_EQ(listed(), "Moss, Night Owl, wren, Änne");
    remove("r", "rid", CREW);
    EXPECT_EQ(listed(), "Moss, Night Owl, wren, Änne");

    // The filter is expected to show the role again now. Rows of members can show the same name,
    // so the click is limited to the top 150 pixels.
    role(CREW, {{"gid", n(GID)}});
    click("Crew", {0, 0, g_W, 150});
    click("All roles");
    EXPECT_EQ(listed(), "Moss, Night Owl, wren, Änne");
}

TEST_F(Lists, BansTheRightOneOfMembersWithEqualNames) {
    display(OWL, "wren");
    open("Members");
    fill(FIELD_SETTINGS_SEARCH, "wren");
    EXPECT_TRUE(shows("@wren") && shows("@n8"));
    fill(FIELD_SETTINGS_SEARCH, "@n8");
    clickBeside("wren", 670); // More
    click("Ban wren");
    EXPECT_TRUE(find("@n8"));
    key(VK_RETURN);
    answer("ok", "ban");
    EXPECT_EQ(g_mo.kind, Mo::ServerSettings);
    EXPECT_EQ(fstr(FIELD_SETTINGS_SEARCH), "@n8");

    go("Bans");
    tell("bans", {{}, {{"uid", n(WREN)}, {"name", "wren"}}, {{"uid", n(OWL)}, {"name", "wren"}}});
    fill(FIELD_SETTINGS_SEARCH, "n8");
    EXPECT_TRUE(shows("@n8") && !shows("@wren"));
}

TEST_F(Lists, QuickRoleChangesAddUpAndStopAtMyRank) {
    member(OWL, "53,51");
    open("Members");
    clickBeside("wren", 260); // Add role
    click("Mate");
    clickBeside("Mate", textSize(F[FONT_CAPTION], L"Mate") + 45); // it shows immediately, and the button is behind it
    click("Crew");
    // Each request carries the whole set of roles. The second one holds 51 and 52 although no new
    // record has come back, so it must build on the first change.
    EXPECT_EQ(heard(), "member_roles gid=7 rids=52 uid=2\nmember_roles gid=7 rids=51,52 uid=2");

    demote(Perm::ManageRoles);
    // After the demotion Captain is above my rank and Mate is equal to it, so these two clicks
    // send nothing. Only Crew goes, which leaves 52.
    removeChip("Captain");
    removeChip("Mate");
    removeChip("Crew");
    EXPECT_EQ(heard(), "member_roles gid=7 rids=52 uid=2");

    clickBeside("Änne", 260);
    // The menu is already open when the right is lost, so the right has to be checked again at the
    // click.
    demote(Perm::Kick);
    click("Crew");
    EXPECT_EQ(heard(), "");
}

TEST_F(Lists, OnlyVisibleMembersArePainted) {
    std::vector<Rec> crowd;
    for (int uid = 1000; uid < 3000; uid++) {
        crowd.push_back({{"k", "u"}, {"uid", n(uid)}, {"name", "p" + n(uid)}, {"avatar", "a" + n(uid)}});
        crowd.push_back({{"k", "m"}, {"uid", n(uid)}, {"gid", n(GID)}});
    }
    receive("sync", crowd);
    open("Members");
    // At 58 pixels a row this passes 1000 rows, which brings p2000 into view.
    scrollTo(58 * 1000);
    EXPECT_TRUE(find("p2000"));
    EXPECT_FALSE(find("p1000") || find("p2999"));
    // a1000 was requested when the top of the list was drawn. The names below all have four
    // digits, so comparing them as text is the same as comparing their numbers.
    EXPECT_TRUE(g_dl.count("a1000"));
    EXPECT_TRUE(
        std::ranges::none_of(g_dl, [](const auto& file) { return file.first > "a1020" && file.first < "a1990"; }));
    EXPECT_LT(g_mainCtx.hits.size(), 100u);

    const int row = find("p2000")->top;
    tell("remove", {{{"k", "m"}, {"gid", n(GID)}, {"uid", "1500"}}});
    EXPECT_EQ(find("p2000")->top, row) << "people who leave above must not move visible rows";
    // This is far past the end, so the position must be limited to the last rows.
    scrollTo(1e6f);
    const int last = find("p2999")->top;
    member(1500, "");
    EXPECT_EQ(find("p2999")->top, last);
    frame();
    EXPECT_EQ(find("p2999")->top, last);
    scrollTo(3);
    // The search leaves p2900 to p2999. When it is cleared, 1900 others come back above them, and
    // keeping the visible rows in place would carry the view far down.
    fill(FIELD_SETTINGS_SEARCH, "p29");
    fill(FIELD_SETTINGS_SEARCH, "");
    EXPECT_TRUE(find("p1000")) << "after a search the list must start at the top";
}

TEST_F(Lists, ListsStayOnTheirTabAndReloadAfterALostConnection) {
    open();
    go("Bans");
    go("Invites");
    EXPECT_EQ(heard(), "bans_get gid=7\ninvites_get gid=7");
    // This reply is for the tab that was left. It must neither fill the rows nor end the wait for
    // the invites.
    tell("bans", {{}, {{"uid", "9"}, {"name", "sparrow"}}});
    EXPECT_TRUE(g_mo.loading && g_mo.rows.empty());
    // Only the list of the open tab is asked for again, as nobody is waiting for the bans now.
    resumeRequests();
    EXPECT_EQ(heard(), "invites_get gid=7");

    go("Bans");
    tell("invites", {{}, {{"code", "abc"}}});
    tell("audit", entries({}, 3, 1));
    EXPECT_FALSE(find("Unban"));
    tell("bans", {{}});
    EXPECT_TRUE(find("No one is banned."));
    go("Members");
    sent();
    resumeRequests();
    EXPECT_EQ(heard(), "");
}

TEST_F(Lists, RefusedListIsNotShownAsEmpty) {
    open();
    for (auto [tab, list, empty] : {std::tuple{"Invites", "invites", "No active invites."},
                                    {"Bans", "bans", "No one is banned."},
                                    {"Audit log", "audit", "Nothing has changed yet."}}) {
        go(tab);
        // The request is named after the list, such as bans_get. After an error nobody knows
        // whether the list is empty, so that text has to wait for a reply without rows.
        answer("error", (list + std::string("_get")).c_str(), "Not for you.");
        EXPECT_TRUE(shows("Not for you."));
        EXPECT_FALSE(shows(empty)) << tab;
        tell(list, {{}});
        EXPECT_TRUE(shows(empty)) << tab;
    }
}

TEST_F(Lists, LongAppealIsShownWholeAndLongReasonInATooltip) {
    std::string plea;
    for (int i = 0; i < 40; i++) plea += "I am very sorry. ";
    open("Bans");
    // The appeal of finch is 300 line breaks and nothing else. It must not stretch the row, so
    // crow has to start less than 200 pixels further down.
    tell("bans", {{},
                  {{"uid", "9"}, {"name", "sparrow"}, {"reason", plea}, {"ast", "1"}, {"appeal", plea}},
                  {{"uid", "10"}, {"name", "finch"}, {"ast", "1"}, {"appeal", std::string(300, '\n')}},
                  {{"uid", "11"}, {"name", "crow"}}});
    RECT text = find(plea).value();
    EXPECT_GT(text.bottom - text.top, 4 * lineHeight(F[FONT_SMALL]));
    EXPECT_LT(text.bottom, find("finch")->top);
    EXPECT_LT(find("crow")->top - find("finch")->top, 200);

    move(middle(find(plea + ", forever").value()));
    showTooltip();
    ASSERT_EQ(g_overlays.size(), 1u);
    EXPECT_LT(g_overlays[0]->w, g_W);
    EXPECT_GT(g_overlays[0]->h, 4 * lineHeight(F[FONT_LABEL]));
    picture("server_long_appeal");
}

TEST_F(Lists, InvitesShowTheirUsesAndEndAndCanBeRevoked) {
    open("Invites");
    // Very distant ends count as never. A minute short of 48 hours is still given in hours and
    // rounded down, as 47. An end in the past gives the smallest value, 1 min.
    const std::pair<std::string, const char*> ends[] = {{"", "never"},
                                                        {in(11 * 365 * 86400LL), "never"},
                                                        {in(2 * 86400 + 600), "in 2 days"},
                                                        {in(5400), "in 1 hours"},
                                                        {in(48 * 3600 - 60), "in 47 hours"},
                                                        {in(-100), "in 1 min"}};
    for (const auto& [expires, text] : ends) {
        tell("invites", {{}, {{"code", "abc"}, {"creator", "2"}, {"uses", "3"}, {"max", "10"}, {"expires", expires}}});
        EXPECT_TRUE(find(text)) << text;
    }
    EXPECT_TRUE(find("3 / 10") && find("by wren") && find("quorvel.example/invite/abc"));
    clickBeside("Revoke", -24);
    EXPECT_TRUE(toasted("Invite link copied"));
    click("Revoke");
    answer("ok", "invite_delete");
    click("Create invite");
    EXPECT_EQ(heard(), "invite_delete code=abc\ninvites_get gid=7\ninvite_create gid=7");
}

TEST_F(Lists, BansShowTheirEndAndReloadAfterADecision) {
    open("Bans");
    // Without exp a ban is forever, and 9000 seconds, two and a half hours, are rounded down to 2
    // h. The last row is the most crowded, and its ats is the largest signed 64-bit number, so
    // adding to it would overflow.
    tell("bans", {{},
                  {{"uid", "9"}, {"name", "nightowl"}},
                  {{"uid", "10"}, {"name", "sparrow"}, {"reason", "Spam"}, {"by", "wren"}, {"exp", in(-5)}},
                  {{"uid", "11"},
                   {"name", std::string(90, 'W')},
                   {"exp", in(9000)},
                   {"keep", "1"},
                   {"ast", "1"},
                   {"ats", "9223372036854775807"},
                   {"appeal", "Sorry"}}});
    EXPECT_TRUE(find("No reason given, forever") && find("Spam, by wren, ended") && shows(", ends in 2 h"));
    EXPECT_LE(find(std::string(90, 'W'))->right, find("Kept in the server")->left);
    EXPECT_LT(find("Kept in the server")->right, find("Unban")->left - 20);
    heard(); // may include requests for profiles
    click("Turn down");
    answer("ok", "appeal_deny");
    EXPECT_EQ(heard(), "appeal_deny gid=7 uid=11\nbans_get gid=7");

    // No new list has come since the reload was requested, so this works on the old rows. The
    // search leaves nightowl and a single Unban button.
    fill(FIELD_SETTINGS_SEARCH, "OWL");
    click("Unban");
    answer("ok", "unban");
    EXPECT_EQ(heard(), "unban gid=7 uid=9\nbans_get gid=7");
}

TEST_F(Lists, AuditLogHasSentencesAndReloadsAfterUndo) {
    open("Audit log");
    // Entry 1 has can like entry 4, but rev marks it as undone already. An action without a
    // sentence of its own, such as polished, is used as the verb itself.
    tell("audit", {{},
                   {{"id", "4"}, {"action", "channel_update"}, {"aname", "wren"}, {"tname", "tides"}, {"can", "1"}},
                   {{"id", "3"}, {"action", "role_create"}, {"aname", "wren"}, {"tname", "Crew"}},
                   {{"id", "2"}, {"action", "polished"}, {"aname", "wren"}, {"tname", "brass"}},
                   {{"id", "1"}, {"action", "category_delete"}, {"tname", "Docks"}, {"can", "1"}, {"rev", "1"}}});
    for (const char* text : {"wren changed channel #tides", "wren created a role", "wren polished brass",
                             " deleted category Docks", "Undone"})
        EXPECT_TRUE(find(text)) << text;
    EXPECT_FALSE(find("Load older"));
    click("Undo");
    answer("ok", "audit_revert");
    EXPECT_EQ(heard(), "audit_revert gid=7 id=4\naudit_get gid=7");
}

// Between the two clicks the next row moves under the pointer.
TEST_F(Lists, DoubleClickActsOnOneRow) {
    open("Bans");
    auto banned = [this](int first) {
        std::vector<Rec> all{{}};
        for (int uid = first; uid <= 9; uid++) all.push_back({{"uid", n(uid)}, {"name", "no. " + n(uid)}});
        tell("bans", all);
    };
    banned(6);
    sent(); // requests for profiles
    // Looking only above no. 7 gives the button of no. 6. The spot is kept, because after the
    // first click no. 7 is there and the second click must not reach it.
    POINT first = middle(*find("Unban", {0, 0, g_W, find("no. 7")->top}));
    doubleClick(first, [&] { banned(7); });
    EXPECT_EQ(heard(), "unban gid=7 uid=6");
    click(first);
    EXPECT_EQ(heard(), "unban gid=7 uid=7");

    go("Welcome");
    doubleClick(middle(*find("Join messages")), [] {});
    EXPECT_FALSE(g_mo.wlJoinOn) << "two clicks switch it on and off again";
}

TEST_F(Lists, OlderPageRequestedTwiceIsListedOnce) {
    open("Audit log");
    tell("audit", entries({{"more", "1"}}, 6, 4));
    click("Load older");
    click("Load older");
    EXPECT_EQ(heard(), "audit_get before=4 gid=7\naudit_get before=4 gid=7");
    for (int i = 0; i < 2; i++) tell("audit", entries({{"before", "4"}}, 3, 1));
    // These are 3 + 3 rows. The second reply is again for entries before 4, when the list already
    // reaches down to 1, so its rows must not be added.
    EXPECT_EQ(g_mo.rows.size(), 6u);
    EXPECT_FALSE(find("Load older"));
}

TEST_F(Lists, UndoKeepsOlderEntriesAndTheScrollPosition) {
    open("Audit log");
    auto page = [](Rec head, int newest, int oldest) {
        std::vector<Rec> all = entries(std::move(head), newest, oldest);
        for (Rec& entry : all) entry["can"] = "1";
        return all;
    };
    tell("audit", page({{"more", "1"}}, 60, 31));
    scrollTo(3000);
    click("Load older");
    tell("audit", page({{"before", "31"}}, 30, 1));
    scrollTo(3000);
    const RECT row = find("wren kicked no. 8").value();
    click("Undo", {0, row.top - 10, g_W, row.bottom + 30});
    answer("ok", "audit_revert");
    // The reply ends at 32, so no. 8 isn't in it. Rows 31 to 1 have to stay below the new page,
    // which makes 30 + 31 = 61, and no. 8 must show as undone without a record that says so. The
    // scroll position has to make up for the new row on top.
    tell("audit", page({{"more", "1"}}, 61, 32)); // undoing adds an entry, too
    EXPECT_EQ(find("wren kicked no. 8").value().top, row.top);
    EXPECT_TRUE(find("Undone", {0, row.top - 10, g_W, row.bottom + 30}));
    EXPECT_EQ(g_mo.rows.size(), 61u);
    EXPECT_EQ(heard(), "audit_get before=31 gid=7\naudit_revert gid=7 id=8\naudit_get gid=7");
}
