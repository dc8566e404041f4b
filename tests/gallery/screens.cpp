// The main window and the settings, with role colours that are hard to read.
#include "app/dialogs/dialogs.h"
#include "app/packets/dispatcher.h"
#include "app/shell.h"
#include "canvas.h"
#include "gallery/pages.h"
#include "messages/navigation.h"
#include "messages/view/chat.h"
#include "messages/view/found.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "net/session.h"
#include "servers/home.h"
#include "servers/menus.h"
#include "servers/rail.h"
#include "servers/sidebar.h"
#include "settings/settings.h"
#include "store/account.h"
#include "store/caches.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/calls.h"

namespace {

// The ranges must stay apart and in sequence: people take 9000 to 9011 and roles 900 to 911, and
// 899 is the role for everyone. NIKO has to follow IDA directly, because the conversations are
// made by counting up from IDA.
const long long ME = 1, SERVER = 90, FIRST_ROLE = 900, FIRST_PERSON = 9000;
const long long GENERAL = 9100, NEWS = 9101, QUIET = 9102, HIDDEN = 9103, ROOM = 9104, IDA = 9110, NIKO = 9111;
const int COLOURS[] = {0x3d8bff, 0x1fb6d6, 0x8b6cff, 0x34c77b, 0xf08a2c, 0xff5d5d,
                       0xe85da8, 0x16a6b6, 0xf6c544, 0x9aa1ab, 0x5b5fe0, 0x8fc93a};
const char* const NAMES[] = {"Ida",  "Niko", "Änne",  "Tomás", "Юки",  "Ömer",
                             "Wren", "Juno", "Basil", "Cleo",  "Ravi", "Zoë"};

std::string n(long long number) { return std::to_string(number); }

// Messages are 900000 ms, or 15 minutes, apart, and every fourth has reactions. Their text is
// split into several literals because a hex escape takes in all hex digits that follow: written in
// one piece, \x1F and the 1 after it would become one escape.
Rec message(int i, const std::string& text) {
    return {{"mid", n(500 + i)},
            {"cid", n(GENERAL)},
            {"uid", n(FIRST_PERSON + i)},
            {"ts", n(1700000000000 + i * 900000)},
            {"content", text},
            {"rx", i % 4 ? ""
                         : "\U0001F44D\x1F"
                           "1,9001\x1E\U0001F389\x1F"
                           "9002"}};
}

void fillRecords() {
    g_net.state = NET_UP;
    g_scr = Scr::Main;
    g_me.id = ME;
    g_me.status = "online";
    // The pages call this in each frame. The lines above are set every time, since other pages may
    // have changed them, while the records are stored only once.
    if (g_guilds.count(SERVER)) return;
    applyRec({{"k", "u"}, {"uid", n(ME)}, {"name", "mira"}, {"display", "Mira"}, {"status", "online"}});
    applyRec(
        {{"k", "g"}, {"gid", n(SERVER)}, {"name", "Lighthouse"}, {"owner", n(ME)}, {"crown", "1"}, {"boosted", "1"}});
    applyRec(
        {{"k", "r"}, {"rid", "899"}, {"gid", n(SERVER)}, {"name", "everyone"}, {"def", "1"}, {"perms", "3996801"}});
    applyRec({{"k", "m"}, {"gid", n(SERVER)}, {"uid", n(ME)}, {"joined", "1700000000"}});
    // Each person gets a role of their own, so all twelve colours appear as names. The remainders
    // mix the other properties: roles 0, 4 and 8 are hoisted, persons 4 and 9 are offline, and 0,
    // 3 and 6 are idle.
    for (int i = 0; i < 12; i++) {
        const std::string role = n(FIRST_ROLE + i), uid = n(FIRST_PERSON + i), name = NAMES[i];
        applyRec({{"k", "r"},
                  {"rid", role},
                  {"gid", n(SERVER)},
                  {"name", "Watch " + n(i + 1)},
                  {"pos", n(12 - i)},
                  {"color", n(COLOURS[i])},
                  {"hoist", i % 4 ? "" : "1"},
                  {"icon", n(i + 1)},
                  {"tag", i % 3 ? "" : "watch"}});
        applyRec({{"k", "u"},
                  {"uid", uid},
                  {"name", "person" + n(i)},
                  {"display", name},
                  {"status", i % 5 == 4 ? "offline"
                             : i % 3    ? "online"
                                        : "idle"},
                  {"custom", i % 2 ? "" : "at sea"}});
        applyRec({{"k", "m"}, {"gid", n(SERVER)}, {"uid", uid}, {"roles", role}, {"joined", "1700000000"}});
        // Persons 3 and 5 are open requests, one in each direction; the others are friends.
        applyRec({{"k", "f"}, {"uid", uid}, {"state", i == 3 ? "incoming" : i == 5 ? "outgoing" : "friend"}});
    }
    const std::string perms = n(0x7FFFFF);
    // Takes the special fields by value and adds the common ones to that copy.
    auto channel = [&](long long cid, const char* name, const char* type, Rec more) {
        more.insert(
            {{"k", "c"}, {"cid", n(cid)}, {"gid", n(SERVER)}, {"name", name}, {"type", type}, {"perms", perms}});
        applyRec(more);
    };
    channel(GENERAL, "general", "text", {{"pos", "1"}, {"topic", "What the weather says"}});
    // Here last is ahead of ack, unlike in the other channels, which leave both out.
    channel(NEWS, "news", "text", {{"pos", "2"}, {"last", "40"}, {"ack", "30"}});
    channel(QUIET, "quiet", "text", {{"pos", "3"}});
    channel(HIDDEN, "keepers", "text", {{"pos", "4"}, {"priv", "1"}});
    // The limit of 2 is reached by the two people put into the room below.
    channel(ROOM, "Lamp room", "voice", {{"pos", "5"}, {"limit", "2"}});
    applyRec({{"k", "v"}, {"uid", n(FIRST_PERSON)}, {"cid", n(ROOM)}});
    applyRec({{"k", "v"}, {"uid", n(FIRST_PERSON + 1)}, {"cid", n(ROOM)}});
    for (int i = 0; i < 2; i++)
        applyRec({{"k", "c"}, {"cid", n(IDA + i)}, {"type", "dm"}, {"peer", n(FIRST_PERSON + i)}, {"perms", perms}});

    // Starts with one empty record, and parseMsgs is told to begin at 1, so the messages follow
    // it. The number and the empty record belong together.
    std::vector<Rec> page{{}};
    // The mentions refer to records made above: 9001 is Niko and 9103 is the private channel
    // "keepers".
    const char* const texts[] = {"Good morning, <@9001>. The **lamp** is lit, see https://light.example/log",
                                 "`knots = 12` and a quote:\n> calm until noon", "Who has the keys? <#9103>"};
    for (int i = 0; i < 12; i++) page.push_back(message(i, i < 3 ? texts[i] : "On watch until noon."));
    // Both places get the same messages. Marking them as loaded lets the chat be painted without
    // an answer from a server.
    for (long long cid : {GENERAL, IDA}) {
        ChanState& chan = g_chan[cid];
        chan.msgs = parseMsgs(page, 1);
        chan.loaded = true;
    }
}

// Paints the window from left to right: the rail up to 84, the sidebar up to 84 + 272 = 356, and
// the rest for the content. At a width of 940 that leaves 584. A cid of 0 shows the friends
// instead of a chat.
void mainWindow(long long gid, long long cid) {
    fillRecords();
    g_mo = {};
    g_selGuild = gid;
    g_selChan = cid;
    g_showMembers = true;
    // The painters below register their areas again; drawScrollbars at the end then works on those
    // of this frame only.
    g_scrollAreas.clear();
    paintRail(0);
    paintSidebar(px(84), 0);
    const RECT content{px(84 + 272), 0, g_W, g_H};
    if (cid) paintChat(content);
    else paintFriends(content);
    // Comes after the content, so that what was put off lies over it.
    for (auto& late : std::exchange(g_late, {})) late();
    drawScrollbars(true);
    // The selection lasts for one frame, so it does not carry over to other pages.
    g_selGuild = g_selChan = 0;
}

// Paints one page of a settings dialog. The tab is kept in g_settingsTab for the user's settings
// and in g_mo for those of a server, so it has to be set after g_mo has been reset.
void settings(Mo kind, int tab) {
    fillRecords();
    g_mo = {};
    g_mo.kind = kind;
    // Far enough back that the opening animation is over.
    g_mo.opened = ptick() - 10000;
    g_mo.target = SERVER;
    (kind == Mo::Settings ? g_settingsTab : g_mo.tab) = tab;
    g_backdrop.shown = true;
    g_scrollAreas.clear();
    settleDialog();
    paintModal();
    drawScrollbars(true);
    g_mo = {};
}

// The rectangle is the head of the sidebar, from 84 to 356, in screen coordinates. The server is
// named directly, because mainWindow has already cleared the selection by the time this runs.
void openCard() { openServerCard(SERVER, toScreen({px(84), 0, px(356), px(54)})); }

void mainWithNotices() {
    g_mt = {.phase = MAINT_PLANNED, .startsAt = 1800000000};
    // One above the running build, so that an update is on offer whatever its number is.
    g_upd.build = CLIENT_BUILD + 1;
    mainWindow(0, 0);
    // Both are reset after painting, or the notices would show up on the pages that follow.
    g_mt = {};
    g_upd = {};
}

void found() {
    fillRecords();
    static Overlay popup;
    // The time is bold so that it is drawn as a text of its own: the check for rows looks for
    // "8:00" by exact comparison. The messages are parsed once and, like the popup, keep their
    // place between frames.
    static std::vector<Msg> messages = parseMsgs({{}, message(1, "**8:00** coffee"), message(2, "9:00 the *lamp*")}, 1);
    paintFound(&popup, {0, px(20), px(340), px(300)}, messages, {GENERAL, true, navHovered()});
}

} // namespace

std::vector<GalleryPage> screenPages() {
    using Rows = std::vector<std::pair<std::wstring, std::wstring>>;
    std::vector<GalleryPage> pages;
    for (int w : {940, 1400}) {
        const std::string size = w == 940 ? "-small" : "";
        // The first text of a pair must be the row selected by the call beside it, the second an
        // ordinary one. "quiet" is used for that rather than "news", which has its own last and
        // ack.
        pages.push_back(
            {"main-server" + size, [] { mainWindow(SERVER, GENERAL); }, {}, w, 800, Rows{{L"general", L"quiet"}}});
        pages.push_back({"main-conversation" + size, [] { mainWindow(0, IDA); }, {}, w, 800, Rows{{L"Ida", L"Niko"}}});
        pages.push_back(
            {"main-friends" + size, [] { mainWindow(0, 0); }, {}, w, 800, Rows{{L"Friends", L"Message requests"}}});
    }
    // The tab is captured by value, as the function runs long after the loop has ended.
    for (int tab = 0; tab <= PAGE_ABOUT; tab++)
        pages.push_back({"settings-" + n(tab), [tab] { settings(Mo::Settings, tab); }, {}, 940, 640});
    for (int tab : {SERVER_PAGE_OVERVIEW, SERVER_PAGE_ROLES, SERVER_PAGE_MEMBERS, SERVER_PAGE_WELCOME})
        pages.push_back({"server-" + n(tab), [tab] { settings(Mo::ServerSettings, tab); }, {}, 940, 640});
    pages.push_back({"main-card", [] { mainWindow(SERVER, GENERAL); }, openCard, 940, 800});
    pages.push_back({"main-notices", mainWithNotices, {}, 940, 800});
    // The size matches the rectangle in found(). The empty first text says that no row is
    // selected, so just the row under the pointer is compared.
    pages.push_back({"main-found", found, {}, 340, 300, Rows{{L"", L"8:00"}}});
    return pages;
}
