// What the files that answer requests share: the request itself, and functions that they call in each other.
// Included by every file with a function `...Routes`. Runs on the service's thread, under its lock.
#pragma once
#include "service.h"

namespace standin {

// Thrown by a request to be answered with "error"; the user sees the text.
struct Refusal {
    std::string text;
};

struct Request {
    Service& s;
    World& w;
    Client& from;
    const Pkt& p;
    Pkt ok; // the answer, for requests that end in "ok"; add fields or a text

    std::string text(const char* key) const { return p.g(key); }
    Id num(const char* key) const { return toNum(p.g(key)); }
    bool flag(const char* key) const { return p.g(key) == "1"; }
    void say(const std::string& text) { ok.s("msg", text); }

    Account& me() const; // refuses if nobody is signed in
    // These refuse if the thing doesn't exist, or if the user may not use it.
    Server& server(Id needed = 0) const; // the server in "gid"; `needed` are permissions
    Channel& channel(Id needed = 0) const;
    Message& message(Id needed = 0) const;
};

// accounts
void signInRoutes(Routes& routes);
void accountRoutes(Routes& routes);
void peopleRoutes(Routes& routes);
void signIn(Request& r, Account& a, bool fresh); // sends everything that a client needs to show its window
bool checkCode(Request& r, Account& a, const std::string& code); // two-factor, recovery or e-mailed code
std::string totpCode(const std::string& secret, Id seconds);     // what an authenticator app shows at that time
Pkt totpSetup(Account& a);                                       // with a new secret for the account
std::string sendCode(Service& s, const std::string& address, const std::string& why);
std::string randomText(int length, const char* letters = "abcdefghijkmnpqrstuvwxyz23456789");
void newCaptcha(Request& r);
std::string captchaPicture(const std::string& answer); // PNG

// servers
void serverRoutes(Routes& routes);
void channelRoutes(Routes& routes);
void roleRoutes(Routes& routes);
void moderationRoutes(Routes& routes);
Id newServer(World& w, Id owner, const std::string& name); // with a default role and two channels
Channel& newChannel(World& w, Id gid, const std::string& type, const std::string& name, Id parent);
Role& newRole(World& w, Id gid, const std::string& name); // above all other roles
void setMemberRoles(Service& s, Id gid, Id uid, const Ids& roles);
void joinServer(Service& s, Id gid, Id uid);
void leaveServer(Service& s, Id gid, Id uid);
Pkt wholeServer(Service& s, Id gid, Id viewer); // the packet "guild"

// messages and files
void messageRoutes(Routes& routes);
void fileRoutes(Routes& routes);
void gifRoutes(Routes& routes);
Channel& openDirect(World& w, Id me, Id them);
Message& post(Service& s, Message m); // fills in missing id and time, and sends it to all who see the channel
void deleteMessage(Service& s, const Message& m);
void setReaction(Service& s, Message& m, const std::string& emoji, Id who, bool on);
Attachment attachmentOf(const File& file);
std::string gifAddress(size_t number);
std::vector<const Message*> findMessages(World& w, const Channel& asked, Id viewer, const std::string& query,
                                         size_t most,
                                         bool& more); // newest first

// voice, ads
void voiceRoutes(Routes& routes);
void adRoutes(Routes& routes);
void leaveVoice(Service& s, Id uid);
void forwardVoice(Service& s, const Client& from, Pkt va); // for voice that came by UDP, and by TLS

// plugins
struct Happening {
    std::string on; // the event's name in programs: "message", "join", ...
    Id gid = 0, uid = 0, cid = 0, mid = 0;
    std::string text = {}, command = {};
};
void pluginRoutes(Routes& routes);
void fillLibrary(Service& s);
void installDemoPlugins(Service& s, Server& server);
Plugin& libraryPlugin(World& w, const std::string& name); // creates it if no plugin has that name
void newVersion(Service& s, Plugin& plugin, const std::string& code);
Installed& installPlugin(World& w, Plugin& plugin, Id gid, Id by);
void pluginsChanged(Service& s, Id gid);
void addFills(World& w, const Happening& h, TextMap& fills); // the user, server and channel; a test run has no server
bool tellPlugins(Service& s, const Happening& h);            // false if no plugin reacts
bool runCommand(Request& r, Channel& c, const std::string& text); // false if no plugin has this command
void startPluginClock(Service& s);

void fillDemo(Service& s);

} // namespace standin
