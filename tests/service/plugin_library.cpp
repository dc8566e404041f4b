// The plugins that the library has from the start, and those installed on the demonstration's first server.
#include "requests.h"

namespace standin {

namespace {

// One plugin of the starting stock. fillLibrary copies the plain fields and hands the program to
// newVersion.
struct Shelved {
    const char *name, *descr;
    int icon, installs;
    // JSON in a raw string, so a \n inside it reaches the JSON reader as an escape and not as a
    // line break. In Dice Box, "/roll 20" replaces the default of 6 sides by 20, because 20 lies
    // between 2 and 1000000; a bare "/roll" leaves {arg1} without a number, the condition fails,
    // and 6 stays.
    const char* code;
};

// clang-format off
const Shelved SHELF[] = {
    {"Dice Box", "Rolls dice and decides what nobody wants to decide.", 12, 1204, R"({"handlers":[
        {"on":"command","name":"roll","desc":"Roll a die: /roll 20","do":[
            {"do":"var","name":"sides","value":"6"},
            {"do":"if","cond":{"is":"between","a":"{arg1}","b":"2","c":"1000000"},
             "then":[{"do":"math","name":"sides","op":"floor","a":"{arg1}"}]},
            {"do":"math","name":"n","op":"rand","a":"1","b":"{var.sides}"},
            {"do":"reply","text":"🎲 **{var.n}** of {var.sides}"}]},
        {"on":"command","name":"choose","desc":"Pick one: /choose tea, coffee","do":[
            {"do":"text","name":"one","op":"pick","a":"{args}"},
            {"do":"reply","text":"I say: {var.one}"}]}]})"},
    {"Tide Table", "When the water comes, and when it goes.", 26, 171, R"({"handlers":[
        {"on":"command","name":"tide","desc":"The next high tide","do":[
            {"do":"reply","text":"🌊 High water at **18:42**, 3.1 m\nLow water at **00:55**, 0.4 m"}]}]})"},
    {"Welcome Wagon", "Greets newcomers and gives them a role.", 14, 311, R"({"settings":[
        {"key":"where","type":"channel","label":"Where to greet","hint":"A channel that new people can see"},
        {"key":"role","type":"role","label":"Role for newcomers"},
        {"key":"words","type":"text","label":"Greeting","hint":"Follows \"Welcome\" and the name"}],"handlers":[
        {"on":"join","do":[
            {"do":"send","to":{"set":"where"},"text":"Welcome, {user}! {set.words}"},
            {"do":"role","op":"add","role":{"set":"role"}}]}]})"},
    {"Paint Pot", "People pick a role for themselves with /paint.", 19, 86, R"({"settings":[
        {"key":"paints","type":"roles","label":"Roles to pick from","hint":"Everybody can have one of them"}],"handlers":[
        {"on":"command","name":"paint","desc":"Pick a role by its name","do":[
            {"do":"role","op":"clear","roles":{"set":"paints"}},
            {"do":"role","op":"add","roles":{"set":"paints"},"name":"{args}"},
            {"do":"if","cond":{"is":"hasrole","role":{"set":"paints"}},
             "then":[{"do":"reply","text":"Done, {user}. Mind the wet paint."}],
             "else":[{"do":"reply","text":"There is no such paint."}]}]}]})"},
    {"Parrot", "Repeats every message that has its favourite word.", 25, 9, R"({"settings":[
        {"key":"word","type":"text","label":"Favourite word"}],"handlers":[
        {"on":"message","do":[
            {"do":"if","cond":{"is":"contains","a":"{message}","b":"{set.word}"},
             "then":[{"do":"send","to":"here","text":"🦜 {message}"}]}]}]})"},
    {"Ship's Biscuits", "Keeps count of the biscuits that everybody has had.", 13, 42, R"({"handlers":[
        {"on":"command","name":"biscuit","desc":"Have one","do":[
            {"do":"add","key":"eaten-{user.id}","by":"1","name":"n"},
            {"do":"reply","text":"🍪 Number {var.n} for {user}."}]}]})"},
};

// A later version of Ship's Biscuits. The command and its storage key "eaten-{user.id}" are the
// same as on the shelf, so both versions count under one key. New are the channel setting and the
// message handler, which add the capabilities "read" and "react" to "cmd:biscuit", "store" and
// "send". The word is found in any case, so "Biscuits" gets a reaction as well.
const char* const BISCUITS_THAT_LISTEN = R"({"settings":[
    {"key":"galley","type":"channel","label":"Galley","hint":"Where talk of biscuits gets one"}],"handlers":[
    {"on":"command","name":"biscuit","desc":"Have one","do":[
        {"do":"add","key":"eaten-{user.id}","by":"1","name":"n"},
        {"do":"reply","text":"🍪 Number {var.n} for {user}."}]},
    {"on":"message","ch":{"set":"galley"},"do":[
        {"do":"if","cond":{"is":"contains","a":"{message}","b":"biscuit"},"then":[{"do":"react","emoji":"🍪"}]}]}]})";
// clang-format on

} // namespace

// Finds a plugin by its exact name, or adds a public one with nothing but id and name. A misspelt
// name therefore gives a new plugin without a program and no error.
Plugin& libraryPlugin(World& w, const std::string& name) {
    for (auto& [pid, plugin] : w.plugins)
        if (plugin.name == name) return plugin;
    Id pid = w.newId();
    Plugin& plugin = w.plugins[pid];
    plugin.pid = pid;
    plugin.name = name;
    plugin.isPublic = true;
    return plugin;
}

// Plugins are found by name, so a repeated call makes no second entry, but it does set the fields
// again and pass the program to newVersion once more.
void fillLibrary(Service& s) {
    for (const Shelved& shelved : SHELF) {
        Plugin& plugin = libraryPlugin(s.w, shelved.name);
        plugin.descr = shelved.descr;
        plugin.icon = shelved.icon;
        plugin.installs = shelved.installs;
        newVersion(s, plugin, shelved.code);
    }
}

// Needs fillLibrary to have run before: otherwise libraryPlugin would make plugins that have no
// program to install.
void installDemoPlugins(Service& s, Server& server) {
    auto install = [&](const char* name) -> Installed& {
        Installed& it = installPlugin(s.w, libraryPlugin(s.w, name), server.gid, server.owner);
        // Moves the installation back by 1036800 seconds, which is twelve days.
        it.at -= 86400 * 12;
        return it;
    };
    install("Dice Box");
    install("Tide Table");
    install("Ship's Biscuits");
    // Comes after the install above, so that the server starts from the shelf's version, which has
    // no settings and doesn't read messages.
    newVersion(s, libraryPlugin(s.w, "Ship's Biscuits"), BISCUITS_THAT_LISTEN);
    Installed& parrot = install("Parrot");
    // The program refers to this value as {set.word}. Unset, it would be empty, and "contains" is
    // never true for an empty text.
    parrot.values["word"] = "cracker";
    // The same sentence that maySend leaves when the limit is passed, so the demonstration has a
    // paused plugin without sending anything.
    parrot.paused = "It sent more than 60 messages in a minute.";
    // The lines have the form that note() gives them: the time, two blanks, then the text. The
    // last one quotes `paused`, which must be set by then.
    parrot.log = {"09:14  sent a message in #general", "09:14  sent a message in #off-topic",
                  "09:14  PAUSED: " + parrot.paused};
}

} // namespace standin
