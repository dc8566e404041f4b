// Where a dropped row ends up, and what is sent to the service.
#include "ui/drag.h"

#include "app/shell.h"
#include "packets/support.h"
#include "store/order.h"

namespace {

struct Drops : Store {
    // Rows of 20 pixels from the top down.
    static std::vector<DragSlot> rows(std::initializer_list<long long> ids) {
        std::vector<DragSlot> out;
        for (long long id : ids) out.push_back({id, (int)out.size() * 20, (int)out.size() * 20 + 20});
        return out;
    }
    // Returns that field of the packet that a drop sends. Earlier drops count as answered.
    static std::string drop(int kind, long long id, int y, const char* field) {
        g_requests.clear();
        finishDrag({.kind = kind, .id = id, .curY = y, .active = true});
        std::vector<Pkt> packets = sent();
        return packets.size() == 1 ? packets[0].g(field) : std::to_string(packets.size()) + " packets";
    }
};

struct ChannelDrops : Drops {
    // Channel 1 is outside of all categories; 10 contains 2 and 3; 20 contains 4.
    void SetUp() override {
        Store::SetUp();
        g_guilds[7].name = "Home";
        auto add = [](long long cid, int kind, long long parent) {
            Channel& c = g_channels[cid];
            c.gid = 7;
            c.kind = kind;
            c.parent = parent;
            c.pos = cid;
        };
        for (long long cid : {1, 2, 3, 4}) add(cid, CH_TEXT, cid == 1 ? 0 : cid == 4 ? 20 : 10);
        for (long long cid : {10, 20}) add(cid, CH_CATEGORY, 0);
        g_sideSlots = rows({1, 10, 2, 3, 20, 4});
    }
    static std::string drop(long long cid, int y) { return Drops::drop(DRAG_SIDEBAR, cid, y, "order"); }
};

} // namespace

TEST_F(ChannelDrops, GoBeforeTheRowBelowAndIntoTheCategoryAbove) {
    const struct {
        long long cid;
        int y;
        const char* order;
    } cases[] = {
        {4, 82, "1:0,10:0,2:10,3:10,4:10,20:0"}, // just above the header of 20
        {4, 45, "1:0,10:0,4:10,2:10,3:10,20:0"},
        {4, 5, "4:0,1:0,10:0,2:10,3:10,20:0"},
        {2, 25, "1:0,2:0,10:0,3:10,20:0,4:20"}, // above the first header: outside of all categories
        {2, 500, "1:0,10:0,3:10,20:0,4:20,2:20"},
        {1, 500, "10:0,2:10,3:10,20:0,4:20,1:20"},
        {20, 25, "1:0,20:0,4:20,10:0,2:10,3:10"}, // categories take their channels along
        {10, 500, "1:0,20:0,4:20,10:0,2:10,3:10"},
        {20, 45, "0 packets"},                   // on a channel of 10: behind category 10, where it already is
        {10, 38, "0 packets"},                   // a click that slipped
        {20, 5, "1:0,20:0,4:20,10:0,2:10,3:10"}, // on a channel outside of all categories
    };
    for (auto& c : cases) EXPECT_EQ(drop(c.cid, c.y), c.order) << c.cid << " at " << c.y;
    EXPECT_EQ(drop(99, 30), "0 packets");
}

// Only its category hides a channel: outside of it, everyone could read what was written there.
TEST_F(ChannelDrops, AskBeforeTheyShowAHiddenChannel) {
    g_roles[50] = {.gid = 7, .def = true};
    g_channels[10].ovr = {{50, {0, 1}}}; // nobody may see it
    EXPECT_EQ(drop(3, 45), "1:0,10:0,3:10,2:10,20:0,4:20") << "it stays in that category";
    EXPECT_EQ(drop(20, 25), "1:0,20:0,4:20,10:0,2:10,3:10") << "a category takes its permissions along";
    EXPECT_EQ(drop(4, 45), "1:0,10:0,4:10,2:10,3:10,20:0") << "now it is hidden";
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_EQ(drop(2, 500), "0 packets");
    ASSERT_EQ(g_mo.kind, Mo::Confirm);
    const std::function<void()> confirm = g_mo.onConfirm; // it closes the question
    confirm();
    EXPECT_EQ(g_mo.kind, Mo::None);
    EXPECT_EQ(sent().at(0).g("order"), "1:0,10:0,3:10,20:0,4:20,2:20");
    g_channels[2].priv = true;
    EXPECT_EQ(drop(2, 5), "2:0,1:0,10:0,3:10,20:0,4:20");
}

TEST_F(Drops, ServersThatWereNotDrawnKeepTheirPlaceAtTheEnd) {
    for (long long gid : {1, 2, 3, 4}) g_guilds[gid];
    g_guildOrder = {3, 1, 2, 4};
    g_guildSlots = rows({3, 1, 2});
    EXPECT_EQ(drop(DRAG_RAIL, 2, 5, "order"), "2,3,1,4");
    g_guildOrder = {3, 1, 2, 4};
    EXPECT_EQ(drop(DRAG_RAIL, 3, 30, "order"), "1,3,2,4"); // exactly on the middle counts as below
    EXPECT_EQ(drop(DRAG_RAIL, 3, 999, "order"), "1,2,3,4");
}

TEST_F(Drops, ADeletedRoleCannotBeDropped) {
    for (long long rid : {5, 6, 7}) g_roles[rid] = {.gid = 9, .pos = 8 - rid};
    g_roleSlots = rows({5, 6, 7});
    EXPECT_EQ(drop(DRAG_ROLE, 7, 5, "rids"), "7,5,6");
    g_roles.erase(7); // deleted by someone else meanwhile
    EXPECT_EQ(drop(DRAG_ROLE, 7, 5, "rids"), "0 packets");
    EXPECT_EQ(g_roles.size(), 2u);
}
