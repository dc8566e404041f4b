/*
 * Fills a World with invented accounts, servers, channels and conversations, which refer to each
 * other by id but are looked up by name while they are built. fillDemo() fixes the order: accounts
 * come first, because servers, roles and talks need them, then the places, then the talks that are
 * written into them. The older history follows, since it is dated back from the first message that
 * a talk left in "general". bringToLife() comes last, so that its message hook isn't in place
 * while the history is being written. Messages go straight into the channels through put().
 */
#include "demo.h"
#include "canvas.h"
#include "net/session.h"
#include "standin.h"

#include <algorithm>
#include <sstream>

const char* const DEMO_NAME = "mira";
const char* const DEMO_PASSWORD = "blue-kettle";
const char* const DEMO_TOKEN = "demo-session-of-mira";

namespace standin {

// An empty text gives no pieces, and a separator at the end adds none: "a,b," gives "a" and "b".
// An empty piece in the middle is kept, so "a,,b" gives three.
static std::vector<std::string> split(const std::string& text, char at) {
    std::vector<std::string> pieces;
    std::istringstream in(text);
    for (std::string piece; std::getline(in, piece, at);) pieces.push_back(piece);
    return pieces;
}

// ---- people ----

static const struct {
    // The order of the rows matters. addPeople() derives the age, banner, badges and plusUntil
    // from the row's index, and addServer() fills servers from the accounts in the order of the
    // map until they have enough members.
    const char *name, *display, *status, *custom, *bio, *pronouns;
    int face; // -1: none, so the client shows initials
} PEOPLE[] = {
    {"mira", "Mira", "online", "fixing the boat house", "Boats, books and very strong tea. I run the Harbour.",
     "she/her", 0},
    {"tovi", "Tovi", "online", "12 knots from the south-west", "Skipper by day, programmer by night.", "he/him", 1},
    {"ines", "Ines", "idle", "soup is on the stove", "Architect. Yes, of soup too.", "she/her", 2},
    {"kaito", "Kaito", "online", "", "Pictures of places without people.", "he/him", 3},
    {"pip", "pip", "dnd", "do not wake the cat", "Greta's assistant.", "they/them", 4},
    {"bruno", "Bruno", "offline", "", "Ropes. Ask me about ropes.", "he/him", 5},
    {"wren", "Wren", "online", "", "", "", 6},
    {"zoe", "Zoë", "online", "🎧", "", "she/her", 7},
    {"omer", "Ömer", "idle", "", "Owner of a boat-shaped hole in the water.", "he/him", 8},
    {"noor", "Noor", "online", "learning knots", "", "she/her", 9},
    {"yuki", "Юки", "online", "shipping", "Compilers and cats.", "", 10},
    {"sanna", "Sanna", "offline", "", "", "", 11},
    {"lukasz", "Łukasz", "dnd", "awake, unfortunately", "", "", -1},
    {"dario", "Dario", "online", "", "", "", -1},
    {"juno", "Juno", "online", "1:50", "Small boats, and I mean small.", "she/her", -1},
    {"ravi", "Ravi Raghunathan-Westergaard", "offline", "", "", "", -1},
    {"elke", "Elke", "online", "", "", "", -1},
    {"tomas", "Tomás", "offline", "", "", "", -1},
    {"milo", "Milo", "idle", "", "", "", -1},
    {"cleo", "Cleo", "online", "bread!", "", "", -1},
    {"freya", "Freya", "offline", "", "", "", -1},
    {"basil", "Basil", "offline", "", "", "", -1},
    {"hedda", "Hedda", "online", "", "", "", -1},
    {"arlo", "Arlo", "offline", "", "", "", -1},
};

static void addPeople(World& w) {
    int number = 0;
    for (auto& p : PEOPLE) {
        Account a;
        a.uid = w.newId();
        a.name = p.name;
        a.display = p.display;
        a.password = DEMO_PASSWORD;
        a.email = a.name + "@example.test";
        a.away = p.status;
        a.custom = p.custom;
        a.bio = p.bio;
        a.pronouns = p.pronouns;
        a.banner = number % 12;
        // Each row is 23 days younger than the one before: mira is 700 days old, arlo at index 23
        // is 171. addServer() lets people join 20 days after this date, which lies in the past
        // only up to index 29.
        a.created = nowS() - 86400 * (700 - 23 * number);
        a.badges = number % 3 == 0 ? 2 : 0;
        if (number % 4 == 1) a.plusUntil = nowS() + 86400 * 20;
        if (p.face >= 0) a.avatar = w.newFile("avatar.png", portrait(p.face));
        w.accounts[a.uid] = a;
        number++;
    }
    Account& mira = *w.account("mira");
    for (const char* name : {"tovi", "ines", "kaito", "zoe", "pip", "bruno", "sanna", "yuki"}) {
        // A friendship is stored in both accounts, so both sides must be written. A request is
        // too, with "outgoing" at the sender and "incoming" at the receiver.
        mira.friends[w.account(name)->uid] = "friend";
        w.account(name)->friends[mira.uid] = "friend";
    }
    auto ask = [](Account& from, Account& to) {
        from.friends[to.uid] = "outgoing";
        to.friends[from.uid] = "incoming";
    };
    ask(*w.account("noor"), mira);
    ask(mira, *w.account("wren"));
    w.tokens[DEMO_TOKEN] = mira.uid;
}

// ---- places ----

struct Place { // a "category" contains the channels after it
    const char *type, *name, *topic;
};

static Server& addServer(Service& s, const char* owner, const char* name, const char* desc, int icon, int members,
                         std::initializer_list<Place> places) {
    World& w = s.w;
    Id gid = newServer(w, w.account(owner)->uid, name), parent = 0;
    // Removes the channels that newServer() made, so that the server has exactly those in
    // `places`.
    std::erase_if(w.channels, [gid](auto& c) { return c.second.gid == gid; });
    Server& server = w.servers[gid];
    server.desc = desc;
    server.created = nowS() - 86400 * 400;
    server.icon = w.newFile("icon.png", emblem(icon));
    for (auto& [uid, a] : w.accounts) {
        // Accounts join until the server has `members` of them. mira gets in even beyond that
        // number, because the demonstration is seen through her account.
        if (int(server.members.size()) >= members && a.name != "mira") continue;
        // Membership has two sides, the server's `members` and the account's `serverOrder`. Code
        // that takes somebody out again must undo both.
        server.members[uid].joined = a.created + 86400 * 20;
        a.serverOrder.push_back(gid);
    }
    for (const Place& place : places) {
        bool category = std::string(place.type) == "category";
        // `parent` is the latest category so far: "general" in Harbour gets the id of "Deck",
        // "rules" that of "Harbour office". Categories, and channels before the first category,
        // get 0.
        Channel& c = newChannel(w, gid, place.type, place.name, category ? 0 : parent);
        c.topic = place.topic;
        if (category) parent = c.cid;
    }
    return server;
}

static Role& addRole(World& w, Server& server, const char* name, Id colour, int icon, Id perms, const char* people) {
    Role& role = newRole(w, server.gid, name);
    role.colour = colour;
    role.icon = icon;
    role.perms = perms;
    role.hoist = true;
    for (const std::string& person : split(people, ' '))
        server.members[w.account(person)->uid].roles.push_back(role.rid);
    return role;
}

// Finds a channel by its exact name; the first match in the server's order counts. If there is
// none, a text channel of that name is created at the top level, so a misspelt name shows up as an
// extra channel and not as an error.
static Channel& place(World& w, Id gid, const std::string& name) {
    for (Channel* c : w.channelsOf(gid))
        if (c->name == name) return *c;
    return newChannel(w, gid, "text", name, 0);
}

static void addPlaces(Service& s) {
    World& w = s.w;
    Server& harbour = addServer(s, "mira", "Harbour", "Boats, tides and the people between them.", 0, 22,
                                {{"category", "Deck", ""},
                                 {"text", "general", "Everything that floats. Be kind, and mind the cat."},
                                 {"text", "photos", "What you saw out there"},
                                 {"text", "tides", "Type /tide"},
                                 {"category", "Harbour office", ""},
                                 {"text", "rules", "Short and friendly"},
                                 {"text", "news", "Only the crew writes here"},
                                 {"category", "Below deck", ""},
                                 {"text", "off-topic", "Anything else"},
                                 {"text", "crew-room", "Plans, money, keys"},
                                 {"voice", "Lounge", ""},
                                 {"voice", "Workshop", ""},
                                 {"voice", "Quiet corner", ""}});
    addRole(w, harbour, "Night watch", 0x8B6CFF, 27, 0, "zoe wren omer");
    Role& crew = addRole(w, harbour, "Crew", 0x1FB6D6, 3, MANAGE_MESSAGES | MUTE_MEMBERS, "ines kaito bruno pip");
    addRole(w, harbour, "Skipper", 0xF6C544, 21, ADMINISTRATOR, "tovi");
    Channel& crewRoom = place(w, harbour.gid, "crew-room");
    crewRoom.isPrivate = true;
    // The role's id is needed here, which is why only this one of the three roles is kept in a
    // variable.
    crewRoom.roles = {crew.rid};
    place(w, harbour.gid, "rules").readOnly = place(w, harbour.gid, "news").readOnly = true;
    place(w, harbour.gid, "off-topic").slow = 5;
    place(w, harbour.gid, "Quiet corner").limit = 4;
    harbour.joinOn = true;
    harbour.joinCid = place(w, harbour.gid, "general").cid;
    harbour.badge = 2;
    w.invites["harbour"] = {harbour.gid, harbour.owner, 0, 17, 0};
    for (const char* name : {"tovi", "kaito", "bruno"}) {
        w.account(name)->plusUntil = nowS() + 86400 * 9;
        w.account(name)->boost = harbour.gid;
    }
    installDemoPlugins(s, harbour);

    Server& shift = addServer(s, "tovi", "Night Shift", "Programs that are written after dark.", 3, 15,
                              {{"text", "general", "Coffee and compilers"},
                               {"text", "help", "Show the log, not a picture of the log"},
                               {"voice", "Night radio", ""}});
    addRole(w, shift, "Maintainer", 0x2FB67C, 18, MANAGE_MESSAGES, "yuki mira");
    Server& soup =
        addServer(s, "ines", "Soup Club", "One pot, many opinions.", 2, 20,
                  {{"text", "general", ""}, {"text", "recipes", "Tested on humans"}, {"voice", "Kitchen", ""}});
    w.invites["soupclub"] = {soup.gid, soup.owner, 0, 4, 0};
    addServer(s, "sanna", "Quorvel", "News about the app, and help from people who use it.", 1, 24,
              {{"text", "announcements", "What is new"}, {"text", "help", ""}})
        .badge = 3;
    Server& plot = addServer(s, "hedda", "Allotment 14", "Tomatoes, mostly.", 4, 9, {{"text", "general", ""}});
    plot.members.erase(w.account("mira")->uid); // mira can join it by its invite
    // The second half of leaving: addServer() entered her in both lists.
    drop(w.account("mira")->serverOrder, plot.gid);
    w.invites["tomatoes"] = {plot.gid, plot.owner, 0, 2, 0};

    for (auto [name, mute] : {std::pair{"zoe", false}, {"kaito", true}, {"wren", false}}) {
        // `client` isn't set, and chat() in demo_life.cpp takes that as the mark of a person it
        // may speak for. It passes over kaito, who is muted, so zoe and wren take turns.
        Voice& v = w.voice[w.account(name)->uid];
        v.uid = w.account(name)->uid;
        v.cid = place(w, harbour.gid, "Lounge").cid;
        // 24 minutes ago, in milliseconds.
        v.joined = nowMs() - 1000 * 60 * 24;
        v.mute = mute;
    }
}

// ---- conversations ----

static Attachment addPicture(World& w, const std::vector<std::string>& what) { // `what`: scene, size, name
    // The index in this list is cast to Scene, so the names must stand in the order of that enum.
    // A name that isn't listed would give 8, one past the last entry.
    static const char* const names[] = {"SEA", "MOUNTAINS", "FOREST", "NIGHT", "DESERT", "CHART", "PLAN", "CAT"};
    int kind = int(std::find(std::begin(names), std::end(names), what[0]) - names);
    // For "SEA,1600x900,harbour.jpg", `kind` is 0, the size is 1600 by 900 and the file is called
    // "harbour.jpg". All three parts are required.
    std::vector<std::string> size = split(what[1], 'x');
    Drawn drawn = scene(Scene(kind), int(toNum(size[0])), int(toNum(size[1])), what[2]);
    File& f = w.files[w.newFile(drawn.name, drawn.data)];
    f.w = drawn.w;
    f.h = drawn.h;
    f.tiny = drawn.tiny;
    return attachmentOf(f);
}

static Attachment addDocument(World& w, const std::string& name, Id size) {
    std::string data;
    // Writes whole lines until there are enough bytes, then cuts to the exact size. For 30 bytes
    // it builds two lines of 27 and keeps the first 30 bytes of those 54.
    for (int line = 1; Id(data.size()) < size; line++)
        data += "line " + std::to_string(line) + ": everything is fine\n";
    File& f = w.files[w.newFile(name, data.substr(0, size_t(size)))];
    // An .mp4 file has the same text inside. Only its name, its dimensions and a still picture
    // make it look like a video in the conversation.
    if (name.find(".mp4") == std::string::npos) return attachmentOf(f);
    f.w = 1280;
    f.h = 720;
    f.tiny = scene(NIGHT, 320, 180, "still.jpg").tiny;
    return attachmentOf(f);
}

static void decorate(World& w, Message& m, const std::string& also, const Ids& before) {
    bool spoiler = false;
    for (const std::string& word : split(also, ' ')) {
        // Both cuts are limited to the length of the word, so a word without "=" is all key with
        // an empty value: "pin" gives "pin" and "". "re=2" gives "re" and "2".
        size_t equals = std::min(word.find('='), word.size());
        std::string key = word.substr(0, equals), value = word.substr(std::min(word.size(), equals + 1));
        if (key == "pin") m.pinned = true;
        else if (key == "edited") m.edited = true;
        else if (key == "spoiler") spoiler = true;
        else if (key == "re") m.reply = before[before.size() - size_t(toNum(value))];
        else if (key == "gif") m.content = gifAddress(size_t(toNum(value)));
        else if (key == "pic") m.files.push_back(addPicture(w, split(value, ',')));
        else if (key == "file") m.files.push_back(addDocument(w, split(value, ',')[0], toNum(split(value, ',')[1])));
        else if (key == "voice")
            m.files.push_back(
                attachmentOf(w.files[w.newFile("voice-message.ogg", voiceMessage(double(toNum(value)), int(m.uid)))]));
        else {
            // A word with any other key is a reaction: the key is the emoji, the value the names.
            // A misspelt keyword ends up here too, and each name must belong to an account.
            Ids people;
            for (const std::string& name : split(value, ',')) people.push_back(w.account(name)->uid);
            m.reactions.emplace_back(key, people);
        }
    }
    // Set after the loop, so that "spoiler" covers all the files of the line wherever it stands
    // among the words.
    for (Attachment& a : m.files) a.spoiler = spoiler;
}

static void replaceAll(std::string& text, const std::string& what, const std::string& with) {
    // Continues behind the inserted text, so a replacement that contains `what` is not replaced
    // again and the loop ends. `what` must not be empty.
    for (size_t at = 0; (at = text.find(what, at)) != std::string::npos; at += with.size())
        text.replace(at, what.size(), with);
}

// Sets `cid` and `mid` itself, whatever the message held before; the caller must have set `ts`,
// from which the id is made. Clients are not told.
Id put(World& w, Channel& c, Message m) {
    m.cid = c.cid;
    Id mid = m.mid = w.newMessageId(m.ts);
    c.messages[mid] = std::move(m);
    return mid;
}

static void addTalk(World& w, const Talk& talk) {
    Id mira = w.account("mira")->uid, gid = 0;
    for (auto& [id, server] : w.servers)
        if (server.name == talk.server) gid = id;
    Channel& c = gid ? place(w, gid, talk.channel) : openDirect(w, w.account(talk.channel)->uid, mira);
    int minutes = talk.ago;
    // Starts at the age of the whole talk and counts down to `ago`. With `ago` 10 and gaps of 0, 5
    // and 3, the sum is 18 and the lines are 18, 13 and 10 minutes old.
    for (const Line& line : talk.lines) minutes += line.gap;
    Ids written;
    for (const Line& line : talk.lines) {
        minutes -= line.gap;
        Message m;
        m.uid = w.account(line.who)->uid;
        // The extra second for each line written keeps lines with a gap of 0 in order.
        m.ts = nowMs() - minutes * 60000LL + Id(written.size()) * 1000;
        m.content = line.text;
        m.everyone = w.perms(c, m.uid) & MENTION_ALL;
        replaceAll(m.content, "{web}", SERVICE_WEB);
        // The texts name channels, as in "<#tides>", because ids are only known once the channels
        // exist. Messages refer to them by id.
        for (Channel* other : w.channelsOf(gid))
            replaceAll(m.content, "<#" + other->name + ">", "<#" + std::to_string(other->cid) + ">");
        decorate(w, m, line.also, written);
        written.push_back(put(w, c, m));
    }
    // Marks the last line that mira has read. Of ten lines with three unread, that is index 6. If
    // `unread` covers the whole talk, no mark is set.
    if (size_t(talk.unread) < written.size())
        w.accounts[mira].acks[c.cid] = written[written.size() - 1 - size_t(talk.unread)];
}

// Adds weeks of short messages before the conversation, so that there are pages to scroll through.
static void addPast(World& w, Channel& c, int count) {
    // The channel must have a message already, because the past is counted back from its first
    // one.
    Id ts = c.messages.begin()->second.ts;
    Ids people;
    for (auto& [uid, member] : w.servers[c.gid].members) people.push_back(uid);
    for (int i = count; i > 0; i--) {
        Message m;
        // The irregular part is at most 12 minutes and the step is 47, so the messages stay in
        // order: the newest lies 48 minutes before the talk, the next 98. Nothing is random, so
        // authors and texts follow the same pattern on each run.
        m.ts = ts - i * 47 * 60000LL - (i * i % 13) * 60000;
        // At most the first eleven members write. The server needs at least one, or the remainder
        // would be a division by zero.
        m.uid = people[size_t(i * 7 + i / 5) % std::min<size_t>(people.size(), 11)];
        m.content = smallTalk()[size_t(count - i) % smallTalk().size()];
        put(w, c, m);
    }
}

void fillDemo(Service& s) {
    addPeople(s.w);
    addPlaces(s);
    for (const Talk& talk : talks()) addTalk(s.w, talk);
    Id mira = s.w.account("mira")->uid;
    // Relies on a talk having opened the conversation between these two. While `request` is set,
    // answer() in demo_life.cpp stays quiet there.
    s.w.directWith(mira, s.w.account("hedda")->uid)->request = mira; // a message request from a stranger
    // Harbour is the first server that addPlaces() creates, and so has the lowest id. Creating
    // another one before it would send the history to the wrong server.
    Server& harbour = s.w.servers.begin()->second;
    Channel& general = place(s.w, harbour.gid, "general");
    addPast(s.w, general, 180);
    addYears(s, harbour, general);
    bringToLife(s);
}

} // namespace standin
