// A plugin as plain data: its settings, its events and functions with their trees of blocks, and loose stacks.
// Called by whoever edits, draws, writes or reads a plugin. The JSON form and the language are two encodings of it.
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
// cooldown                                        a: seconds; b: "server" for one that everybody shares
struct PlCond {
    std::string op = "contains";
    std::string a, b, c;
    std::vector<PlCond> kids;
    bool operator==(const PlCond&) const = default;
};

// A handler (kind "on"), a loose stack ("stack") or a block. Every operand is text and may hold fill-ins: "{var.x}".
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
// To replace a node or a condition by one of its own children, take the child out into a local first.
struct PlNode {
    std::string kind;
    std::map<std::string, std::string> args;
    std::vector<PlNode> body;     // of a handler, a stack, a loop; the then-blocks of "if"
    std::vector<PlNode> elseBody; // of "if"
    PlCond cond;                  // of "if" and "while"
    bool operator==(const PlNode&) const = default;
};

std::string gv(const PlNode& node, const std::string& key); // the operand; empty when there is none

const PlSet* plSettingOf(const std::vector<PlSet>& settings, const std::string& key); // null when there is none

// A path is a top index and then pairs of branch (0: body, else: elseBody) and index; a branch at its end is ignored.
// Top indexes count the handlers from 0 and the loose stacks from PL_DRAFT_TOP. Null when the path leads nowhere.
constexpr int PL_DRAFT_TOP = 10000;
PlNode* plNodeAt(std::vector<PlNode>& handlers, std::vector<PlNode>& drafts, const std::vector<int>& path);
