// The Roles tab: selection, rank, order, and which role's values Save sends.
#include "people/roles.h"

#include "settings/server/harbour.h"
#include "ui/drag.h"

// Tests the role editor beside the list of roles: a role is picked in the list, its values are
// changed in the editor, and Save sends all of them in one role_update. The same names can stand
// in the list and elsewhere on the page, so select() and rowOf() look only inside LIST. The
// buttons for moving and deleting are found by their distance to the left of Save, so they can be
// used only while Save is shown.
struct Roles : Harbour {
    static constexpr RECT LIST{272, 0, 580, 1000};
    void select(const char* name) {
        scrollTo(0);
        click(name, LIST);
    }
    POINT rowOf(const char* name) { return middle(find(name, LIST).value()); }
    void flip(const char* permission) { click(middle(reach(permission))); }
    void tool(int leftOfSave) { clickBeside("Save", -leftOfSave); }
    enum { DELETE_ROLE = 40, MOVE_DOWN = 76, MOVE_UP = 112 };
};

TEST_F(Roles, EditedRoleStaysSelectedAndUnchangedUntilSaved) {
    server({{"boosted", "1"}});
    open("Roles");
    EXPECT_TRUE(find("Edit role: Captain"));
    select("Crew");
    fill(FIELD_ROLE_NAME, "Deckhands");
    fill(FIELD_ROLE_TAG, "deck");
    EXPECT_TRUE(find("4 / 12"));
    RECT colours = *find("Colour"), icons = *find("Icon");
    click(POINT{colours.left + 16 + 40, colours.top + 44});
    // Icons are 36 pixels apart, so two steps from the first one, number 0, give icon=2 in the
    // request.
    click(POINT{icons.left + 15 + 2 * 36, icons.top + 41});
    flip("Show members separately");
    flip("Ban members");
    select("Mate");
    EXPECT_TRUE(g_unsavedBlink);
    EXPECT_TRUE(find("Edit role: Crew"));
    click("Save");
    EXPECT_EQ(heard(), "role_update color=" + n(0x3d8bff) + " hoist=1 icon=2 name=Deckhands perms=64 rid=51 tag=deck");
    // Save only sends. The record changes when the service reports it, so Discard goes back to
    // "Crew" here.
    EXPECT_EQ(roleOf(CREW).name, "Crew");
    click("Discard");
    EXPECT_EQ(fstr(FIELD_ROLE_NAME), "Crew");
    EXPECT_FALSE(barShows());

    select("Members");
    flip("Create invites");
    click("Save");
    // The role listed as Members is called everyone in its record. Create invites is the bit 0x80,
    // and switching it off takes exactly that from the usual rights.
    EXPECT_EQ(heard(), "role_update color=0 hoist=0 icon=0 name=everyone perms=" + n(USUAL - 0x80) + " rid=50 tag=");
}

// If the account is large, the roles come after "ready".
TEST_F(Roles, EditsOutliveALostConnection) {
    open("Roles");
    select("Crew");
    fill(FIELD_ROLE_NAME, "Deckhands");
    std::vector<Rec> first, later;
    // Holds the roles back, so that the edited role can be unknown for a while after "ready". That
    // must not drop the typed name as a deletion would.
    for (const auto& [key, record] : known) (key.first == "r" ? later : first).push_back(record);
    tell("ready", first);
    tell("sync", later);
    EXPECT_EQ(fstr(FIELD_ROLE_NAME), "Deckhands");
    EXPECT_TRUE(barShows());
}

TEST_F(Roles, ValuesOfOneRoleAreNeverSavedToAnother) {
    demote(Perm::ManageRoles);
    open("Roles");
    select("Crew");
    select("Captain"); // above my own rank
    fill(FIELD_ROLE_NAME, "Landlubber");
    EXPECT_FALSE(barShows());
    key(VK_RETURN);
    EXPECT_EQ(heard(), "");

    select("Crew");
    fill(FIELD_ROLE_NAME, "Deckhands");
    // The typed name belongs to Crew alone. It goes with the role, and Captain must open with its
    // own name.
    remove("r", "rid", CREW);
    EXPECT_FALSE(barShows());
    select("Captain");
    EXPECT_EQ(fstr(FIELD_ROLE_NAME), "Captain");
}

TEST_F(Roles, OnlyLowerRolesAndOwnPermissionsCanBeChanged) {
    demote(Perm::ManageRoles | Perm::Kick);
    open("Roles");
    for (auto [name, editable] : {std::pair{"Captain", false}, {"Mate", false}, {"Members", true}, {"Crew", true}}) {
        select(name);
        EXPECT_EQ(find("Save").has_value(), editable) << name;
    }
    ASSERT_EQ(g_roleSlots.size(), 1u);
    // Only Crew can be dragged. Members can be edited, but its place is fixed.
    EXPECT_EQ(g_roleSlots[0].id, CREW);

    RECT icons = *find("Icon");
    click(POINT{icons.left + 15 + 36, icons.top + 41}); // a server without a boost can't have this one
    EXPECT_EQ(g_mo.roleIcon, 0);
    flip("Ban members");
    flip("Kick members");
    EXPECT_EQ(g_mo.rolePerms, Perm::Kick);
    demote(Perm::Administrator);
    flip("Delete server");
    flip("Ban members");
    EXPECT_EQ(g_mo.rolePerms, Perm::Kick | Perm::Ban);
    server({{"owner", n(ME)}});
    flip("Delete server");
    EXPECT_TRUE(g_mo.rolePerms & Perm::DeleteServer);

    demote(Perm::Kick); // the changes wait until I have the permission again
    sent();
    click("Save");
    EXPECT_EQ(heard(), "");
    EXPECT_EQ(g_mo.rolePerms, Perm::Kick | Perm::Ban | Perm::DeleteServer);
    click("Discard");
    EXPECT_FALSE(barShows());
    EXPECT_EQ(g_mo.rolePerms, 0u);
}

TEST_F(Roles, RemovingYourOwnPermissionsNeedsConfirmation) {
    role(CREW, {{"perms", n(Perm::Kick | Perm::Ban)}});
    demote(Perm::ManageRoles);
    member(ME, "52,51");
    open("Roles");
    select("Crew");
    flip("Kick members");
    click("Save");
    EXPECT_EQ(heard(), "");
    EXPECT_TRUE(shows("You would lose: Kick members."));
    click("Cancel");
    EXPECT_TRUE(barShows());
    click("Save");
    click("Remove them");
    EXPECT_EQ(heard(), "role_update color=" + n(0x34c77b) + " hoist=0 icon=0 name=Crew perms=64 rid=51 tag=");
    click("Discard");
    flip("Mute members"); // nobody loses this one
    EXPECT_FALSE(barShows()) << "nobody can give a permission that they lack";

    changeRole(GID, ME, CREW, false);
    frame();
    EXPECT_TRUE(shows("Kick members, Ban members."));
    click("Remove them");
    changeRole(GID, WREN, CREW, false);
    EXPECT_EQ(heard(), "member_roles gid=7 rids=52 uid=1\nmember_roles gid=7 rids= uid=2");
}

TEST_F(Roles, DeletedRoleIsNoLongerSelected) {
    open("Roles");
    select("Crew");
    tell("remove", {{{"k", "r"}, {"rid", n(CREW)}}});
    frame();
    EXPECT_TRUE(shows("This role has been deleted. Choose another one."));
    EXPECT_FALSE(find("Save"));
}

TEST_F(Roles, NewRoleIsSelectedUnlessAnotherIsEdited) {
    open("Roles");
    select("Crew");
    click("New role");
    EXPECT_EQ(heard(), "role_create gid=7");
    tell("ok", {{{"ctx", "role_create"}, {"rid", "60"}}});
    // The ok names role 60 before its record is here, so the selection waits for the record. Role
    // 61 comes in the other order, and there the typed "Cook" keeps role 60 selected.
    EXPECT_TRUE(find("Edit role: Crew"));
    role(60, {{"name", "Fresh"}});
    EXPECT_TRUE(find("Edit role: Fresh"));

    type("Cook"); // the field already has the focus
    role(61, {{"name", "Fresher"}});
    tell("ok", {{{"ctx", "role_create"}, {"rid", "61"}}});
    EXPECT_EQ(g_mo.roleSel, 60);
    EXPECT_EQ(fstr(FIELD_ROLE_NAME), "Cook");
}

TEST_F(Roles, ButtonsAndDraggingMoveRolesAndRefusedOrderGoesBack) {
    open("Roles");
    select("Mate");
    tool(MOVE_UP);
    tool(MOVE_DOWN);
    EXPECT_EQ(heard(), "role_move dir=1 rid=52\nrole_move dir=-1 rid=52");

    POINT aboveAll{rowOf("Captain").x, rowOf("Captain").y - 15};
    drag(rowOf("Members"), aboveAll);
    EXPECT_EQ(heard(), "");
    drag(rowOf("Crew"), aboveAll);
    // The ids go from the top of the list downwards. The list shows the new order before the
    // answer, so a refusal has to restore the old one.
    EXPECT_EQ(heard(), "role_order gid=7 rids=51,53,52");
    EXPECT_LT(rowOf("Crew").y, rowOf("Captain").y);
    answer("error", "role_order", "No.");
    EXPECT_EQ(guildRoles(GID, false), (std::vector<long long>{CAPTAIN, MATE, CREW}));

    press(rowOf("Crew"));
    move(aboveAll);
    // The right is lost while the mouse button is down, so it has to be checked again on release.
    demote(Perm::Kick);
    release(aboveAll);
    EXPECT_EQ(heard(), "");
}

TEST_F(Roles, DeletingNeedsConfirmationAndAnExistingRole) {
    open("Roles");
    tool(DELETE_ROLE);
    ASSERT_TRUE(find("Delete Captain?"));
    click("Delete role");
    EXPECT_EQ(heard(), "role_delete rid=53");
    remove("r", "rid", CAPTAIN);

    select("Mate");
    tool(DELETE_ROLE);
    ASSERT_TRUE(find("Delete Mate?"));
    // The question is still open when the role disappears, and confirming it must not send a
    // request for a role that is gone.
    remove("r", "rid", MATE);
    click("Delete role");
    EXPECT_EQ(heard(), "");
}

TEST_F(Roles, EditorStaysBesideALongList) {
    for (int i = 0; i < 60; i++) role(100 + i, {{"name", "Watch " + n(i)}, {"pos", n(10 + i)}});
    open("Roles");
    scrollTo(400);
    EXPECT_FALSE(find("Crew", LIST));
    POINT over{400, 300};
    ClientToScreen(g_hwnd, &over);
    // The wheel message carries screen coordinates, and -120 is one notch down. At x = 400 the
    // pointer is over the list, which scrolls by itself while the page stays where it is.
    for (int i = 0; i < 60; i++) SendMessageW(g_hwnd, WM_MOUSEWHEEL, WPARAM(-120) << 16, MAKELPARAM(over.x, over.y));
    frame();
    EXPECT_EQ(g_scroll[SCROLL_SETTINGS], 400);
    click("Crew", LIST);
    for (const char* text : {"Edit role: Crew", "Save"}) {
        std::optional<RECT> r = find(text);
        EXPECT_TRUE(r && r->top >= 0 && r->bottom < 100) << text;
    }
}
