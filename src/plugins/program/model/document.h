// A plugin as plain data: its settings, its events and functions with their blocks, and loose stacks outside any event.
// Used by all code that edits, draws, writes or reads a plugin. The JSON form and the language are two encodings of it.
// Values without shared state: any thread.
#pragma once
#include <map>
#include <string>
#include <vector>

// What an administrator fills in when installing the plugin.
struct PlSet {
    std::string key;  // the name by which blocks refer to it
    std::string type; // "channel", "role", "roles" or "text"
    std::string label;
    std::string hint;
    bool operator==(const PlSet&) const = default;
};

// op                                              operands
// and, or                                         kids, any number
// not                                             the first kid
// contains equals ne gt lt ge le starts ends      a, b
// oneof                                           a is an item of b
// empty, isnum                                    a
// between                                         a lies from b to c
// hasrole                                         a: the key of a role or role-list setting
// chance                                          a: percent
// cooldown                                        a: seconds; b: "server" if everybody shares it
struct PlCond {
    std::string op = "contains";
    std::string a, b, c;
    std::vector<PlCond> kids;
    bool operator==(const PlCond&) const = default;
};

// A handler (event or function, kind "on"), a loose stack ("stack") or a block. Operands may have fill-ins: "{var.x}".
//
// kind      args                             kind      args
// on        on name desc ch emoji minutes    wait      seconds
//           note x y                         note      text
// stack     x y                              var       name value
// send      to text                          math      name op a b
// reply     text                             text      name op a b c
// react     emoji                            list      name op a b into
// role      op role name                     save      key value
// if        els ("1": show an empty else)    load      key name
// repeat    times                            add       key by name
// for       var from to                      erase     key
// foreach   list var                         call      name
// while, delete, break and stop have none. Keys that begin with "__" are marks of the editor and the compiler.
//
// To replace a node or a condition by its own child, first move the child into a local variable: else it is destroyed.
struct PlNode {
    std::string kind;
    std::map<std::string, std::string> args;
    std::vector<PlNode> body;     // of a handler, a stack, a loop; the then-blocks of "if"
    std::vector<PlNode> elseBody; // of "if"
    PlCond cond;                  // of "if" and "while"
    bool operator==(const PlNode&) const = default;
};

std::string gv(const PlNode& node, const std::string& key); // an operand; empty if the node has none

const PlSet* plSettingOf(const std::vector<PlSet>& settings, const std::string& key); // null if there is none

// Returns the node at a path, or null. A path begins with the index of an event or function, or PL_DRAFT_TOP plus that
// of a loose stack. Pairs follow: branch (0: body, else: elseBody) and index. A branch at its end is ignored.
constexpr int PL_DRAFT_TOP = 10000;
PlNode* plNodeAt(std::vector<PlNode>& handlers, std::vector<PlNode>& drafts, const std::vector<int>& path);
