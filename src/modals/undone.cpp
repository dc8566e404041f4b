#include "modals/undone.h"

#include <deque>
#include <optional>

#include "base/text.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "net/session.h"
#include "plugins/server/state.h"
#include "store/messages.h"
#include "store/records.h"
#include "ui/ui.h"

namespace {

using Told = std::optional<bool>; // nothing: this packet says nothing of it

struct Wish {
    std::wstring what; // "Ines was unbanned"
    std::function<Told(const Pkt& news)> done;
    Pkt question; // its answer tells what "ready" does not

    std::string type, matter; // the last one of a matter is what he wants
    long long account = 0;
    unsigned at = 0;
    bool lost = false;
};
std::deque<Wish> g_wishes;

std::function<Told(const Pkt&)> byRecords(std::function<bool()> shows) {
    return [shows](const Pkt& news) -> Told {
        if (shows()) return true;
        return news.type == "ready" ? Told(false) : Told();
    };
}

// What stands in a list of the server no more, or is no longer `as` it was. The list itself does not name the server.
Wish removalWish(const std::wstring& what, const Pkt& list, const Rec& as) {
    auto done = [=](const Pkt& news) -> Told {
        if (request().type != list.type || request().g("gid") != list.g("gid")) return {};
        return std::ranges::none_of(news.records, [&](const Rec& r) { return std::ranges::includes(r, as); });
    };
    return {what, done, list};
}

Wish pluginWish(const Pkt& p) {
    const std::string iid = p.g("iid");
    const auto plugin = std::ranges::find_if(g_plv.installed, [&](const Rec& r) { return rg(r, "iid") == iid; });
    if (plugin == g_plv.installed.end()) return {};
    Rec as{{"iid", iid}};
    if (p.type == "pl_config") as["enabled"] = rg(*plugin, "enabled");
    const wchar_t* change = p.type != "pl_config"   ? L" was removed"
                            : p.g("enabled") == "1" ? L" was switched on"
                                                    : L" was switched off";
    return removalWish(isolated(W(rg(*plugin, "name"))) + change, Pkt("pl_server").s("gid", g_plv.gid), as);
}

// The question is for the page that ends with the message.
Wish messageWish(const std::wstring& what, const std::string& mid, std::function<bool(const Rec* stored)> as) {
    const auto chan = std::ranges::find_if(
        g_chan, [&](const auto& entry) { return std::ranges::count(entry.second.msgs, toI(mid), &Msg::mid) > 0; });
    if (chan == g_chan.end()) return {};
    const std::string cid = std::to_string(chan->first), before = std::to_string(toI(mid) + 1);
    auto done = [=](const Pkt& news) -> Told {
        if (news.type == "ready" && !g_channels.count(toI(cid))) return true;
        if (news.type == "msg_del" && news.g("mid") == mid) return true;
        if ((news.type != "history" && news.type != "msg_update") || news.g("cid") != cid) return {};
        auto row = std::ranges::find_if(news.records, [&](const Rec& r) { return rg(r, "mid") == mid; });
        if (row != news.records.end()) return as(&*row);
        return news.type == "history" && request().g("before") == before ? Told(as(nullptr)) : Told();
    };
    return {what, done, Pkt("history").s("cid", cid).s("before", before)};
}

const wchar_t* removal(long long uid) {
    return friendOf(uid) == "blocked" ? L" was unblocked" : L" was removed from your list";
}

bool hasAsked(const std::string& username) {
    return std::ranges::any_of(g_friends, [&](const auto& entry) {
        return entry.second != "incoming" && lowerAscii(userOf(entry.first).name) == lowerAscii(username);
    });
}

Wish wishOf(const Pkt& p) {
    const std::string& type = p.type;
    const long long uid = toI(p.g("uid")), gid = toI(p.g("gid")), cid = toI(p.g("cid")), rid = toI(p.g("rid"));
    const bool on = p.g("on") == "1";
    auto who = [uid] { return isolated(wname(uid)); };

    if (type == "msg_delete") return messageWish(L"a message was deleted", p.g("mid"), [](const Rec* r) { return !r; });
    if (type == "pin")
        return messageWish(on ? L"a message was pinned" : L"a message was unpinned", p.g("mid"),
                           [on](const Rec* r) { return !r || (rg(*r, "pin") == "1") == on; });

    if (type == "block") return {who() + L" was blocked", byRecords([=] { return friendOf(uid) == "blocked"; })};
    if (type == "friend_remove") return {who() + removal(uid), byRecords([=] { return friendOf(uid).empty(); })};
    if (type == "friend_accept")
        return {L"you accepted " + who() + L"'s request", byRecords([=] { return friendOf(uid) == "friend"; })};
    if (type == "friend_add")
        return {L"your friend request was sent", byRecords([name = p.g("username")] { return hasAsked(name); })};

    if (type == "dm_policy")
        return {L"your choice of who can DM you was saved", byRecords([p] {
                    return g_me.dmPolicy == toI(p.g("dmp")) && idsToCsv(g_me.dmAllow) == p.g("dmallow");
                })};
    if (type == "member_roles")
        return {L"the roles of " + who() + L" were changed", byRecords([=] {
                    std::vector<long long> now = memberOf(gid, uid).roles, wanted = csvToIds(p.g("rids"));
                    std::ranges::sort(now);
                    std::ranges::sort(wanted);
                    return now == wanted;
                })};
    if (type == "unban")
        return removalWish(who() + L" was unbanned", Pkt("bans_get").s("gid", gid), {{"uid", p.g("uid")}});
    if (const ModalState* server = findModal(Mo::ServerSettings); server && type == "invite_delete")
        return removalWish(L"an invite was revoked", Pkt("invites_get").s("gid", server->target),
                           {{"code", p.g("code")}});
    if (type == "pl_uninstall" || !p.g("enabled").empty()) return pluginWish(p);
    if (type == "member_mute" && p.g("dur") == "0")
        return {who() + L" was unmuted", byRecords([=] { return !memberOf(gid, uid).mu; })};
    if (type == "server_mute")
        return {who() + (on ? L" was muted" : L" was unmuted"),
                byRecords([=] { return !g_voice.count(uid) || voiceOf(uid).smute == on; })};
    if (type == "voice_kick") return {who() + L" was disconnected", byRecords([=] { return !g_voice.count(uid); })};

    auto deleted = L" was deleted";
    if (type == "channel_delete")
        return {isolated(W(channelOf(cid).name)) + deleted, byRecords([=] { return !g_channels.count(cid); })};
    if (type == "role_delete")
        return {isolated(W(roleOf(rid).name)) + deleted, byRecords([=] { return !g_roles.count(rid); })};
    if (type == "guild_leave")
        return {L"you left " + isolated(W(guildOf(gid).name)), byRecords([=] { return !g_guilds.count(gid); })};
    return {};
}

std::string matterOf(const Pkt& sent) {
    const bool friendship = sent.type.starts_with("friend_") || sent.type == "block"; // unblocking removes, too
    std::string matter = friendship ? "friendship" : sent.type;
    for (const char* id : {"gid", "uid", "cid", "mid", "rid", "iid", "username", "code"}) matter += ' ' + sent.g(id);
    return matter;
}

void say(const Wish& wish) {
    toast(L"That didn't go through", L"The connection was lost before " + wish.what + L".", AMBER, Ic::Info, 9000);
}

// On a line that has fallen silent a request may be long under way.
bool isOver(const Wish& wish) {
    constexpr unsigned LONGEST_MS = 90'000;
    return wish.account != g_me.id || (!wish.lost && GetTickCount() - wish.at > LONGEST_MS);
}

} // namespace

void noteWish(const Pkt& sent) {
    const std::string matter = matterOf(sent);
    std::erase_if(g_wishes, [&](const Wish& old) { return old.matter == matter; });
    Wish wish = wishOf(sent);
    if (!wish.done) return;
    wish.type = sent.type;
    wish.matter = matter;
    wish.account = g_me.id;
    wish.at = GetTickCount();
    g_wishes.push_back(std::move(wish));
}

void wishesLostConnection() {
    std::erase_if(g_wishes, isOver);
    for (Wish& wish : g_wishes) wish.lost = true;
}

void wishesHeard(const Pkt& news) {
    if (g_wishes.empty() || (news.type == "ready" && !g_me.id)) return;
    std::erase_if(g_wishes, isOver);
    if (news.type == "ok" || news.type == "error") {
        auto answered =
            std::ranges::find_if(g_wishes, [&](const Wish& wish) { return !wish.lost && wish.type == news.g("ctx"); });
        if (answered != g_wishes.end()) g_wishes.erase(answered);
        if (request().type.empty()) return;
        std::erase_if(g_wishes, [](const Wish& wish) { // nobody will tell, and each connection would ask again
            return wish.question.type == request().type && wish.question.records == request().records;
        });
        return;
    }
    std::vector<Pkt> questions;
    std::erase_if(g_wishes, [&](const Wish& wish) {
        const Told done = wish.done(news);
        if (!done.value_or(true) && wish.lost) say(wish);
        if (!done && news.type == "ready" && wish.lost) questions.push_back(wish.question);
        return done && (*done || wish.lost);
    });
    for (const Pkt& question : questions) g_net.send(question);
}
