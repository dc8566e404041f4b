/*
 * Turns a request into a wish, which can tell from later packets whether the request was carried
 * out, and settles these wishes as packets come in. wishOf() picks the test by the type of the
 * request: byRecords() looks at the stored records, while messageWish() and removalWish() mostly
 * need a page or list from the service. The wishes live in g_requests, where settleWishes() runs
 * their tests. After a lost connection, "ready" decides what it can; for the rest the wish's
 * question is sent, and its answer settles the wish in a later call.
 */
#include "modals/undone.h"

#include "base/text.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/messages.h"
#include "store/records.h"
#include "ui/ui.h"

namespace {

using Told = std::optional<bool>; // whether the wish was carried out; no value if the packet doesn't say

// True counts at any packet, but false only at "ready": before that, the records may simply not
// show the change yet.
std::function<Told(const Pkt&)> byRecords(std::function<bool()> shows) {
    return [shows](const Pkt& news) -> Told {
        if (shows()) return true;
        return news.type == "ready" ? Told(false) : Told();
    };
}

// A wish that deletes or changes a message. "ready" brings no messages, so the wish's question asks for the page that
// ends with this one. `as` tells whether the stored message is as wished; it gets null if the message is gone.
Wish messageWish(const std::wstring& what, const std::string& mid, std::function<bool(const Rec* stored)> as) {
    // Only the message's id is given, so its channel is looked up among the loaded messages. If it
    // isn't found, the wish stays empty and the user isn't told.
    const auto chan = std::ranges::find_if(
        g_chan, [&](const auto& entry) { return std::ranges::count(entry.second.msgs, toI(mid), &Msg::mid) > 0; });
    if (chan == g_chan.end()) return {};
    // The page ends just below `before`, so that is one more than the id: for message 41 the
    // question says 42.
    const std::string cid = std::to_string(chan->first), before = std::to_string(toI(mid) + 1);
    auto done = [=](const Pkt& news) -> Told {
        // If the channel is gone, so is the message, and neither a deletion nor a pin has anything
        // left to do.
        if (news.type == "ready" && !g_channels.count(toI(cid))) return true;
        if (news.type == "msg_del" && news.g("mid") == mid) return true;
        if ((news.type != "history" && news.type != "msg_update") || news.g("cid") != cid) return {};
        auto row = std::ranges::find_if(news.records, [&](const Rec& r) { return rg(r, "mid") == mid; });
        if (row != news.records.end()) return as(&*row);
        // A page without the message proves that it is gone only if it was asked for with this
        // `before`. Another page of the channel may just cover other messages.
        return news.type == "history" && request().g("before") == before ? Told(as(nullptr)) : Told();
    };
    return {what, done, Pkt("history").s("cid", cid).s("before", before)};
}

// friend_add carries a name instead of an id, so this compares names, ignoring the case of ASCII
// letters. Somebody who is already a friend counts too.
bool iHaveAsked(const std::string& username) { // "incoming": that user has asked me
    return std::ranges::any_of(g_friends, [&](const auto& entry) {
        return entry.second != "incoming" && lowerAscii(userOf(entry.first).name) == lowerAscii(username);
    });
}

void say(const Wish& wish) {
    toast(L"That didn't go through", L"The connection was lost before " + wish.what + L".", AMBER, Ic::Info, 9000);
}

} // namespace

// `list` serves twice: it is the question to send, and its type and gid show which answers count.
// So the test has no value at "ready", and settleWishes() sends the question. An entry matches if
// it has all fields of `as` with the same values: {uid: 7} matches {name: Ines, uid: 7}.
// std::ranges::includes needs both sides sorted, which maps are.
Wish removalWish(const std::wstring& what, const Pkt& list, const Rec& as) {
    auto done = [=](const Pkt& news) -> Told {
        if (request().type != list.type || request().g("gid") != list.g("gid")) return {};
        return std::ranges::none_of(news.records, [&](const Rec& r) { return std::ranges::includes(r, as); });
    };
    return {what, done, list};
}

static std::wstring who(const Pkt& sent) { return isolated(wname(toI(sent.g("uid")))); }

// ---- the wish behind a request: each of these returns an empty one if the request is about something else ----

static Wish aboutMessage(const Pkt& p) {
    const std::string mid = p.g("mid");
    const bool on = p.g("on") == "1";
    if (p.type == "msg_delete") return messageWish(L"a message was deleted", mid, [](const Rec* r) { return !r; });
    if (p.type == "pin")
        return messageWish(on ? L"a message was pinned" : L"a message was unpinned", mid,
                           [on](const Rec* r) { return !r || (rg(*r, "pin") == "1") == on; }); // or deleted since
    return {};
}

static Wish aboutContact(const Pkt& p) {
    const long long uid = toI(p.g("uid"));
    if (p.type == "block") return {who(p) + L" was blocked", byRecords([=] { return friendOf(uid) == "blocked"; })};
    // Both cases send the same request, so the text depends on the state before it: wishOf() must
    // run before the answer changes the records.
    if (p.type == "friend_remove")
        return {who(p) + (friendOf(uid) == "blocked" ? L" was unblocked" : L" was removed from your list"),
                byRecords([=] { return friendOf(uid).empty(); })};
    if (p.type == "friend_accept")
        return {L"you accepted " + who(p) + L"'s request", byRecords([=] { return friendOf(uid) == "friend"; })};
    if (p.type == "friend_add")
        return {L"your friend request was sent", byRecords([name = p.g("username")] { return iHaveAsked(name); })};
    if (p.type == "dm_policy")
        return {L"your choice of who can DM you was saved", byRecords([p] {
                    return g_me.dmPolicy == toI(p.g("dmp")) && idsToCsv(g_me.dmAllow) == p.g("dmallow");
                })};
    return {};
}

static Wish aboutMember(const Pkt& p) {
    const long long uid = toI(p.g("uid")), gid = toI(p.g("gid"));
    const bool on = p.g("on") == "1";
    if (p.type == "member_roles")
        return {L"the roles of " + who(p) + L" were changed", byRecords([=] {
                    // Sorted copies, because the order of roles doesn't matter: 3,1 equals 1,3.
                    std::vector<long long> now = memberOf(gid, uid).roles, wanted = csvToIds(p.g("rids"));
                    std::ranges::sort(now);
                    std::ranges::sort(wanted);
                    return now == wanted;
                })};
    if (p.type == "unban")
        return removalWish(who(p) + L" was unbanned", Pkt("bans_get").s("gid", gid), {{"uid", p.g("uid")}});
    // Only lifting a mute is followed here; a mute with a duration gets an empty wish.
    if (p.type == "member_mute" && p.g("dur") == "0")
        return {who(p) + L" was unmuted", byRecords([=] { return !memberOf(gid, uid).mu; })};
    // Somebody who has left voice counts as done, since nobody is there to mute.
    if (p.type == "server_mute")
        return {who(p) + (on ? L" was muted" : L" was unmuted"),
                byRecords([=] { return !g_voice.count(uid) || voiceOf(uid).smute == on; })};
    if (p.type == "voice_kick") return {who(p) + L" was disconnected", byRecords([=] { return !g_voice.count(uid); })};
    return {};
}

static Wish aboutServer(const Pkt& p) {
    const long long gid = toI(p.g("gid")), cid = toI(p.g("cid")), rid = toI(p.g("rid"));
    // The server's id comes from the open settings dialog, so without that dialog there is no
    // wish.
    if (const ModalState* server = findModal(Mo::ServerSettings); server && p.type == "invite_delete")
        return removalWish(L"an invite was revoked", Pkt("invites_get").s("gid", server->target),
                           {{"code", p.g("code")}});
    // The names are read now, because the record is gone after the deletion.
    if (p.type == "channel_delete")
        return {isolated(W(channelOf(cid).name)) + L" was deleted", byRecords([=] { return !g_channels.count(cid); })};
    if (p.type == "role_delete")
        return {isolated(W(roleOf(rid).name)) + L" was deleted", byRecords([=] { return !g_roles.count(rid); })};
    if (p.type == "guild_leave")
        return {L"you left " + isolated(W(guildOf(gid).name)), byRecords([=] { return !g_guilds.count(gid); })};
    return {};
}

Wish wishOf(const Pkt& sent) {
    for (const auto find : {aboutMessage, aboutContact, aboutMember, aboutServer})
        if (Wish wish = find(sent); wish.done) return wish;
    return {};
}

void settleWishes(const Pkt& news) {
    if (news.type == "ready" && !g_me.id) return; // the user has signed out since
    const Pkt& asked = request();
    std::vector<Pkt> questions; // sent after the loop, because sending adds to g_requests
    for (Request& r : g_requests) {
        Wish& wish = r.wish;
        if (!wish.done) continue;
        if (news.type == "ok" || news.type == "error") {
            // The wish's question was refused: forget the wish, or each new connection would ask again.
            if (!asked.type.empty() && wish.question.type == asked.type && wish.question.records == asked.records)
                wish = {};
        } else {
            const bool lost = r.stage == Request::LOST;
            // False for a request that isn't lost keeps the wish, as when a list of bans arrives
            // while the unban is still under way. With no value the wish stays too, so after
            // another loss the next "ready" asks again.
            const Told carriedOut = wish.done(news);
            if (!carriedOut.value_or(true) && lost) say(wish);
            // Wishes from byRecords() don't get here, as they have a value at each "ready".
            if (!carriedOut && news.type == "ready" && lost) questions.push_back(wish.question);
            if (carriedOut && (*carriedOut || lost)) wish = {}; // unless lost, false only means "not yet"
        }
    }
    for (const Pkt& question : questions) g_net.send(question);
}
