#include "people/members.h"

#include <climits>
#include <span>

#include "base/text.h"
#include "messages/call/tiles.h"
#include "messages/navigation.h"
#include "messages/view/chat.h"
#include "people/card.h"
#include "people/presence.h"
#include "people/roles.h"
#include "platform/reading.h"
#include "store/order.h"
#include "store/people.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

const int HEADING = 26, ROW = 48, VOICE_ROW = 30; // heights

struct Group {
    std::wstring heading;
    std::span<const PeopleInOrder::Entry> members;
    bool offline = false;
    long long role = 0;
};

// The members of a server, sorted by group and then by name.
class Members {
public:
    explicit Members(long long gid)
        : gid(gid), list([this] { return makeGroups(); }, [this](long long uid) { return keyOf(uid); }) {}

    const std::vector<Group>& inGroups() {
        const auto& people = list.now();
        const auto before = std::exchange(version, list.version());
        if (before == version) return groups; // nothing has changed
        auto from = people.begin();
        for (size_t i = 0; i < groups.size(); i++) {
            const auto to = std::lower_bound(from, people.end(), PeopleInOrder::Entry(leading(i + 1), LLONG_MIN));
            groups[i].members = {from, to};
            from = to;
        }
        return groups;
    }

    int indexOf(long long uid) { // in all groups together; -1: not a member
        const std::string key = keyOf(uid);
        const auto& people = list.now();
        const auto found = std::ranges::lower_bound(people, PeopleInOrder::Entry(key, uid));
        return key.empty() ? -1 : int(found - people.begin());
    }

private:
    std::vector<long long> makeGroups() {
        groups.clear();
        byRole.clear();
        for (long long rid : guildRoles(gid, false)) { // without the role that everybody has
            if (!roleOf(rid).hoist) continue;
            byRole[rid] = groups.size();
            groups.push_back({W(roleOf(rid).name), {}, false, rid});
        }
        groups.push_back({L"Online"});
        groups.push_back({L"Offline", {}, true});
        std::vector<long long> ids;
        for (const auto& [uid, member] : membersOf(gid)) ids.push_back(uid);
        return ids;
    }

    size_t groupOf(long long uid, const Member& member) const {
        const std::string status = ustatus(uid);
        if (status == "offline" || status == "invisible") return groups.size() - 1;
        size_t group = groups.size() - 2;
        long long best = -1;
        for (long long rid : member.roles) {
            auto hoisted = byRole.find(rid);
            if (hoisted == byRole.end() || roleOf(rid).pos <= best) continue;
            best = roleOf(rid).pos;
            group = hoisted->second;
        }
        return group;
    }

    // Begins the sort keys of a group's members, so that each group is one range of `list`.
    static std::string leading(size_t group) { return {char(group >> 8), char(group & 0xFF)}; }

    std::string keyOf(long long uid) const {
        const auto& members = membersOf(gid);
        const auto member = members.find(uid);
        return member == members.end() ? "" : leading(groupOf(uid, member->second)) + qv::sortKey(wname(uid));
    }

    long long gid;
    std::vector<Group> groups;
    std::map<long long, size_t> byRole;
    PeopleInOrder list;
    unsigned version = 0;
};

Members& listOf(long long gid) {
    constexpr size_t KEPT = 4; // number of servers
    static std::map<long long, Members> all;
    static std::string myName;
    if (std::exchange(myName, g_me.display) != g_me.display) personChanged(g_me.id); // nobody reports changes of g_me
    if (all.size() == KEPT && !all.count(gid)) all.clear();
    return all.try_emplace(gid, gid).first->second;
}

void personHit(RECT row, long long gid, long long uid) {
    hit(
        row, [=](const RECT& r) { openProfileCard(uid, gid, toScreen(r)); }, [=] { memberMenu(gid, uid); });
}

void hidePeople() { g_showMembers = false; }

void paintHeader(int x, int y, int w, int online) {
    txt(L"People", {x + px(4), y, x + w, y + px(28)}, F[FONT_HEADING], C.text);
    RECT zone{x, y - px(6), x + w, y + px(34)};
    if (hovT(zone) > 0.01f || (g_ctx->mouseDown && hovered(zone))) // the button takes the place of the number
        iconButton({x + w - px(30), y, x + w - px(2), y + px(28)}, Ic::X, hidePeople, false, 0, L"Hide people", 15);
    else
        txt(std::to_wstring(online) + L" online", {x, y, x + w - px(4), y + px(28)}, F[FONT_CAPTION], C.textMuted,
            TEXT_RIGHT);
}

// ---- voice rooms ----

void voicePerson(RECT row, long long gid, long long uid) {
    float over = hovT(row);
    if (over > 0.01f) fillR(row, 8 * g_dpi, C.hover, BYTE(over * 255));
    bool shares = uid == g_me.id ? g_streaming : voiceOf(uid).stream;
    voiceAvatar(row.left + px(4), row.top + px(3), px(22), uid, mix(C.raised, C.hover, over));
    txt(wname(uid), {row.left + px(34), row.top, row.right - (shares ? px(48) : px(6)), row.bottom}, F[FONT_LABEL],
        C.text);
    if (shares) badge(row.right - px(42), row.top + px(6), L"LIVE", RED);
    personHit(row, gid, uid);
}

void voiceRoom(RECT card, long long gid, long long cid, const std::vector<long long>& people) {
    const int x = card.left, y = card.top, w = card.right - x;
    fillR(card, 14 * g_dpi, C.raised);
    strokeR(card, 14 * g_dpi, C.border);
    txt(L"In " + isolated(W(channelOf(cid).name)), {x + px(12), y + px(8), card.right - px(12), y + px(28)},
        F[FONT_LABEL], ink(GREEN));
    hit({x, y, x + w, y + px(30)}, [cid] { selectChannel(cid); });
    int ry = y + px(34);
    for (long long uid : people) {
        voicePerson({x + px(8), ry, x + w - px(8), ry + px(28)}, gid, uid);
        ry += px(VOICE_ROW);
    }
}

// ---- members ----

const int MARK = 18, LOW_MARK = 16; // role icons and tags, beside the name and below it

int roleMark(int x, int y, int size, int room, long long gid, long long uid) { // returns its width
    int w = drawRoleIcon(gid, uid, x, y + px(1), px(size), room);
    if (w) tipNow({x, y, x + w, y + px(20)}, W(roleOf(iconRoleOf(gid, uid)).name));
    return w;
}

struct NameLine {
    long long gid, uid;
    bool offline, crown;
    int nameW, markW; // widths of the name and of the role's mark beside it

    NameLine(long long gid, long long uid, bool offline)
        : gid(gid), uid(uid), offline(offline), crown(guildOf(gid).owner == uid && guildOf(gid).crown),
          nameW(textSize(F[FONT_LABEL], wname(uid))), markW(offline ? 0 : roleMarkWidth(gid, uid, px(MARK))) {}

    int room(int width) const { return width - px(6) - (crown ? px(16) : 0); }
    int nameIn(int width) const { return nameWidthBeside(markW, px(MARK), nameW, room(width)); }
    bool fits(int width) const { return markW <= room(width) - nameIn(width); } // the whole mark
    bool hasTag() const { return markW && !roleOf(iconRoleOf(gid, uid)).tag.empty(); }

    void paint(int x, int y, int width) const {
        const int shown = nameIn(width);
        COLORREF colour = nameColor(gid, uid, offline ? C.textMuted : C.textDim);
        if (offline) colour = mix(colour, C.nav, 0.35f);
        txt(wname(uid), {x, y, x + shown + px(2), y + px(20)}, F[FONT_LABEL], colour);
        x += shown + px(6);
        if (markW) x += roleMark(x, y, MARK, room(width) - shown, gid, uid);
        if (!crown) return;
        icon(Ic::Crown, float(x), y + 3 * g_dpi, 13 * g_dpi, ink(GOLD));
        tip({x, y, x + px(16), y + px(20)}, L"Server owner");
    }
};

void memberRow(RECT row, long long gid, long long uid, bool offline) {
    float over = hovT(row);
    if (over > 0.01f) fillR(row, 9 * g_dpi, C.raised, BYTE(over * 255));
    personHit(row, gid, uid);
    const VoiceState& voice = voiceOf(uid);
    avatar(row.left + px(4), row.top + px(4), px(36), uid, wname(uid), offline ? "" : ustatus(uid),
           mix(C.nav, C.raised, over), voice.cid && g_audio.speaking(uid));

    const std::string& custom = userOf(uid).custom;
    const bool status = !offline && !custom.empty();
    int x = row.left + px(50), whole = row.right - px(8) - x, beside = whole - (voice.stream ? px(42) : 0);
    int nameW = beside, statusW = beside, top = row.top + px(status ? 4 : 11), live = row.top + px(13);
    NameLine name(gid, uid, offline);
    bool low = false;
    // If they don't all fit, "LIVE" moves down to the custom status, or else the mark moves below the name. Without a
    // status that line is free: then a tag moves there before it shortens the name.
    if (status && !name.fits(beside) && name.fits(whole)) {
        nameW = whole;
        top = row.top + px(3);
        live = row.top + px(26);
    } else if (!name.fits(beside) || (!status && name.hasTag() && name.nameIn(beside) < name.nameW)) {
        low = true;
        name.markW = 0;
        statusW = whole;
        top = live = row.top + px(4);
    }
    name.paint(x, top, nameW);
    if (voice.stream) badge(row.right - px(44), live, L"LIVE", RED);
    const int markW = low ? roleMark(x, row.top + px(24), LOW_MARK, whole, gid, uid) : 0;
    if (status && statusW - markW >= px(40))
        txt(W(custom), {x + markW, row.top + px(24), x + statusW, row.top + px(40)}, F[FONT_CAPTION], C.textMuted);
}

void groupHeading(int x, int y, int right, const Group& group) {
    const Role& role = roleOf(group.role);
    if (role.icon > 0 && role.icon < ROLE_ICON_COUNT) {
        icon(ROLE_ICONS[role.icon], float(x), y + g_dpi, 16 * g_dpi,
             role.color ? ink(fromRgb(int(role.color))) : C.textMuted);
        x += px(22);
    }
    txt(group.heading, {x, y, right, y + px(20)}, F[FONT_LABEL], C.textMuted);
}

// ---- the list ----

// A voice room with people in it, or a group of members.
struct Section {
    ListRow place; // with the gap below it; the id is minus the room's, or 0
    const Group* group = nullptr;
    std::vector<long long> people; // in the room
};

std::vector<Section> sectionsOf(long long gid, const std::vector<Group>& groups) {
    std::vector<Section> sections;
    for (long long cid : orderedChannels(gid)) {
        if (channelOf(cid).kind != CH_VOICE) continue;
        if (const std::vector<long long> people = roomMembers(cid); !people.empty())
            sections.push_back({{-cid, 0, px(50) + int(people.size()) * px(VOICE_ROW)}, nullptr, people});
    }
    for (const Group& group : groups)
        if (const int count = int(group.members.size()))
            sections.push_back({{0, 0, px(40) + count * px(ROW)}, &group, {}});
    int y = px(56); // below the header
    for (Section& s : sections) s.place.top = std::exchange(y, y + s.place.height);
    return sections;
}

} // namespace

size_t onlineMembers(long long gid) {
    size_t count = 0;
    for (const Group& group : listOf(gid).inGroups())
        if (!group.offline) count += group.members.size();
    return count;
}

void paintMembers(RECT panel, long long gid) {
    Members& list = listOf(gid);
    const std::vector<Section> sections = sectionsOf(gid, list.inGroups());
    const int pitch = px(ROW);
    const ListRow last = sections.empty() ? ListRow() : sections.back().place;

    fillRect(panel, C.nav);
    fillRect({panel.left, panel.top, panel.left + 1, panel.bottom}, C.alt);
    const auto find = [&](long long id) -> ListRow { // returns the place of a member, or of the voice room -id
        int index = id > 0 ? list.indexOf(id) : -1;
        for (const Section& s : sections) {
            if (!s.group && s.place.id == id) return s.place;
            const int count = s.group ? int(s.group->members.size()) : 0;
            if (index >= 0 && index < count) return {id, s.place.top + px(HEADING) + index * pitch, pitch};
            index -= count;
        }
        return {};
    };
    keepRows(SCROLL_MEMBERS, gid, panel.bottom - panel.top, find);
    scrollArea(panel, SCROLL_MEMBERS, last.top + last.height + px(8) - (panel.bottom - panel.top));
    Clip clip(panel);
    size_t regions = g_ctx->hits.size();
    int x = panel.left + px(12), w = panel.right - panel.left - px(24);
    const int top = panel.top - int(lroundf(g_scroll[SCROLL_MEMBERS]));
    paintHeader(x, top + px(16), w, int(onlineMembers(gid)));
    std::vector<ListRow> seen;
    for (const auto& [place, group, people] : sections) {
        int y = top + place.top;
        if (!group) {
            seen.push_back(place);
            voiceRoom({x, y, x + w, y + place.height - px(10)}, gid, -place.id, people);
            continue;
        }
        groupHeading(x + px(8), y, x + w, *group);
        y += px(HEADING);
        const int count = int(group->members.size()), first = std::clamp((int(panel.top) - y) / pitch - 1, 0, count);
        for (int i = first; i < count && y + i * pitch < panel.bottom; i++) {
            RECT row{x, y + i * pitch, x + w, y + i * pitch + pitch - px(4)};
            seen.push_back({group->members[size_t(i)].second, int(row.top) - top, pitch});
            if (row.bottom > panel.top) memberRow(row, gid, group->members[size_t(i)].second, group->offline);
        }
    }
    noteVisibleRows(SCROLL_MEMBERS, std::move(seen));
    clipHits(regions, panel);
}
