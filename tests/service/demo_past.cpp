// What years of use leave behind: deleted accounts, unusual names, and references to things that no longer exist. They
// are where they would be after years, far up in the messages and far down in the lists.
#include "demo.h"
#include "standin.h"

#include <algorithm>

namespace standin {

// In seconds, like `created` and `joined`. Message times are in milliseconds and need it times
// 1000.
static const Id YEAR = 365 * 86400LL;

static const struct {
    const char *name, *display;
} OLD_HANDS[] = {
    {"o", "O"},
    {"fennec", "🦊"},
    {"theodora", "Maximiliane Theodora von Hohenfels-Langenscheid zu Bredenbek"}, // 60 letters
    {"noga", "נֹגַה בַּת־יָם"},
};
// Deleted accounts that are still named in friends' lists, a server, conversations and messages.
static const char* const DELETED[] = {"henk", "alma", "vera"};

static Account& addOldHand(World& w, const std::string& name, const std::string& display) {
    Account& a = w.accounts[w.newId()];
    // Reads the new id back as the highest key, which works because new ids are higher than all
    // earlier ones.
    a.uid = w.accounts.rbegin()->first;
    a.name = name;
    a.display = display;
    a.password = DEMO_PASSWORD;
    a.email = name + "@example.test";
    a.created = nowS() - 4 * YEAR;
    return a;
}

static void enter(World& w, Server& server, const std::string& name) {
    Account& a = *w.account(name);
    // Writes both sides of the membership, as addServer() does in demo.cpp.
    server.members[a.uid].joined = nowS() - 3 * YEAR;
    a.serverOrder.push_back(server.gid);
}

// A server whose owner and most channels were deleted. What remains still names them.
static void addOldPier(Service& s) {
    World& w = s.w;
    Id mira = w.account("mira")->uid, alma = w.account("alma")->uid, henk = w.account("henk")->uid;
    Server& pier = w.servers[newServer(w, alma, "Old Pier")];
    // Takes two ids without creating anything under them. They look like those of a deleted role
    // and channel, and no later object should get them.
    Id gid = pier.gid, goneRole = w.newId(), goneChannel = w.newId();
    pier.desc = "Closed for the winter. Of 2023.";
    pier.created = nowS() - 3 * YEAR;
    pier.members[alma].joined = pier.created;
    for (const char* name : {"mira", "bruno", "omer", "henk", "o", "fennec", "theodora", "noga"}) enter(w, pier, name);
    Role& keeper = newRole(w, gid, "Keeper");
    keeper.perms = DEFAULT_PERMS | (STAFF_PERMS & ~ADMINISTRATOR) | MANAGE_MESSAGES | VIEW_AUDIT | MUTE_MEMBERS;
    pier.members[mira].roles = {goneRole, keeper.rid};
    pier.members[henk].roles = {goneRole};
    pier.members[henk].mutedBy = alma;
    pier.newRoles = {goneRole};
    pier.joinCid = pier.leaveCid = goneChannel;

    // The parent is a category that doesn't exist, and the only role that may enter is gone too,
    // so clients must cope with both.
    Channel& winter = newChannel(w, gid, "text", "winter-2023", goneChannel);
    winter.isPrivate = true;
    winter.roles = {goneRole};
    winter.overrides[goneRole] = {SEND, REACT};
    newChannel(w, gid, "category", "Regatta", 0); // contains no channels

    // Unlike addServer(), this keeps the channels that newServer() made, and the first of them
    // gets the message.
    Channel& general = *w.channelsOf(gid)[0];
    Message last;
    last.uid = alma;
    last.ts = nowMs() - 2 * YEAR * 1000;
    last.content = "That's it for this year. The key is with @henk, the rest is in <#" + std::to_string(goneChannel) +
                   ">. Lights off!";
    last.reactions = {{"🌙", {henk, mira}}, {"👋", {alma}}};
    put(w, general, last);
    w.accounts[mira].acks[general.cid] = general.messages.rbegin()->first + 1; // the newest message was deleted

    Ban& ban = pier.bans[w.account("vera")->uid];
    ban.reason = "Sold the pier, twice";
    ban.appealText = "I can explain";
    ban.by = alma;
    ban.at = ban.appealAt = nowS() - 2 * YEAR;
    ban.appeal = 1;
    w.invites["oldpier"] = {gid, alma, 0, 3, 0};
    s.log(gid, alma, "ban", "vera", ban.reason);
    s.log(gid, henk, "channel_delete", "regatta-2022", "");
    // Comes after both calls of log(), so that their entries are moved into the past as well.
    for (AuditEntry& entry : pier.audit) entry.at = nowS() - 2 * YEAR;
}

// Adds a conversation from an evening long ago, a few pages up.
static void addOldEvening(World& w, Server& harbour, Channel& general) {
    // Takes the time of the message in the middle: with 200 messages, that at index 100. The
    // channel must not be empty, so this has to run after the talks and addPast().
    Id ts = std::next(general.messages.begin(), long(general.messages.size() / 2))->second.ts;
    Id henk = w.account("henk")->uid, goneRole = w.newId(), goneChannel = w.newId();
    for (const char* name : {"henk", "o", "fennec", "theodora", "noga"}) enter(w, harbour, name);
    harbour.members[henk].roles = {goneRole};
    static const struct {
        const char *who, *text;
        int to = 0; // replies to the message that many before; -1 to a deleted one
    } EVENING[] = {
        {"henk", "Last one out turns off the lamp on the slip, please. I can see it from my bed."},
        {"theodora", "That was not me. I have witnesses.", 1},
        {"o", "k"},
        {"fennec", "🦊🌙"},
        {"noga", "לילה טוב לכולם! The boat is safe, the knots are Henk's."},
        {"alma", "Then it will be there tomorrow, and the day after, and nobody will ever get it loose.", -1},
        {"henk", "Everything is written down in <#GONE>, @alma. Good night!", 1},
        {"vera", "Selling a pier, hardly used."},
    };
    Ids written;
    for (auto& line : EVENING) {
        Message m;
        m.uid = w.account(line.who)->uid;
        // 20 seconds apart, so the eight lines take less than three minutes, while the messages of
        // addPast() are at least 35 minutes apart.
        m.ts = ts += 20000;
        m.content = line.text;
        if (size_t at = m.content.find("GONE"); at != std::string::npos)
            m.content.replace(at, 4, std::to_string(goneChannel));
        // 1 picks the line just before. For -1 an id is made for a moment before this message but
        // nothing is stored under it, so the reply points to a message that doesn't exist. 0 means
        // no reply.
        if (line.to) m.reply = line.to > 0 ? written[written.size() - size_t(line.to)] : w.newMessageId(ts - 1);
        // Only the first line is pinned and gets reactions.
        if (written.empty()) {
            m.pinned = true;
            m.reactions = {{"💡", {henk, w.account("alma")->uid, w.account("noga")->uid, w.account("theodora")->uid}}};
        }
        written.push_back(put(w, general, m));
    }
}

static void addOldConversation(World& w, const char* name, std::initializer_list<const char*> lines) {
    Id mira = w.account("mira")->uid, them = w.account(name)->uid;
    w.accounts[mira].friends[them] = w.accounts[them].friends[mira] = "friend";
    Channel& c = openDirect(w, them, mira);
    bool theirs = true;
    Id ts = nowMs() - YEAR * 1000;
    for (const char* line : lines) {
        Message m;
        m.uid = theirs ? them : mira;
        m.ts = ts += 60000;
        m.content = line;
        // The mark moves along with each message, so the whole conversation ends up as read. The
        // other person has the first word, and then the two alternate.
        w.accounts[mira].acks[c.cid] = put(w, c, m);
        theirs = !theirs;
    }
}

void addYears(Service& s, Server& harbour, Channel& general) {
    World& w = s.w;
    for (auto& p : OLD_HANDS) addOldHand(w, p.name, p.display);
    // The accounts that will be deleted are created like the others, because the functions below
    // look up their ids by name.
    for (const char* name : DELETED) addOldHand(w, name, name);
    addOldEvening(w, harbour, general);
    addOldConversation(w, "henk", {"I'm moving inland. No more salt in the coffee.", "We'll keep your hook free."});
    addOldConversation(w, "noga", {"שלום! Is the slip free on Sunday?", "All day!"});
    addOldPier(s);
    Account& mira = *w.account("mira");
    Server& kites = w.servers[newServer(w, mira.uid, "Kites")]; // a server without channels
    // Removes the channels that newServer() made and creates none in their place.
    std::erase_if(w.channels, [&](auto& c) { return c.second.gid == kites.gid; });
    mira.serverOrder.push_back(kites.gid);
    mira.friends[w.account("vera")->uid] = "blocked";
    // Must stay last. Only the accounts go; their ids remain in friends' lists, members, bans,
    // reactions and messages, which is what clients are meant to meet here.
    for (const char* name : DELETED) w.accounts.erase(w.account(name)->uid);
}

} // namespace standin
