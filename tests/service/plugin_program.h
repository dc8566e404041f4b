// A plugin's program, in the JSON form that clients send: its check, and an interpreter that changes no server.
// Called by the requests about plugins and by the events of a server. Any thread.
#pragma once
#include "plugins/program/json/value.h"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace standin {

using Texts = std::vector<std::string>;
using TextMap = std::map<std::string, std::string>;

struct Problem {
    std::string text; // empty if there is no problem
    std::string at;   // path of the block, "3/0/2"
};

struct Program {
    PJ document;
    Problem problem; // the first one found; a program with a problem is neither saved nor run
    Texts caps;      // capabilities: what the program can do

    const std::vector<PJ>& handlers() const { return document["handlers"].items; }
    const PJ& setting(const std::string& key) const;                   // null if there is none
    int handler(const std::string& on, const std::string& name) const; // index of a command or function, or -1
    std::string settingsJson() const;
};

Program checkProgram(const std::string& code);

// ---- running ----

struct Occasion {
    int handler = 0;
    TextMap fills;               // "user", "arg1", ...: see fillsOf
    TextMap values;              // of the settings; for channels and roles their ids
    TextMap roleNames;           // by role id
    std::set<std::string> roles; // roles of the person who caused the event
    bool test = false; // in the maker's Test panel: settings give their labels, `hasRoles` answers for all roles
    bool hasRoles = false;
};

struct Memory { // kept between runs
    TextMap data;
    std::map<std::string, long long> cooldowns; // when each one ends
};

struct Act {
    enum Kind { SEND, REPLY, REACT, DELETE_MESSAGE, GIVE, TAKE } kind;
    std::string target; // id of a channel (empty: the event's channel) or of a role
    std::string text;
    int after = 0; // in seconds. A run never sleeps: only its acts are delayed, saved values change immediately
};

struct Step {
    std::string kind, text, at; // as shown in the maker's Test panel
};

struct Outcome {
    Problem problem;
    std::vector<Act> acts;
    std::vector<Step> steps;
    int count = 0; // number of blocks that ran
    TextMap vars;
};

Outcome runProgram(const Program& program, const Occasion& occasion, Memory& memory);

// Returns the fill-ins for the time and for the event's text, which is a command's arguments, a message or an emoji.
TextMap fillsOf(const PJ& handler, const std::string& text);

// ---- values: all are texts; a text that is not a number counts as 0 ----

const size_t LONGEST_TEXT = 4000; // in bytes; longer texts are cut

bool isNumber(const std::string& text);
double numberOf(const std::string& text);
std::string textOf(double number);
int compare(const std::string& a, const std::string& b); // compares numbers by value, and texts without regard to case
Texts itemsOf(const std::string& text, const std::string& separator = ","); // trimmed; leaves out empty ones
std::string joined(const Texts& items, const std::string& separator);
long long randomBetween(long long low, long long high);

// These return false if the operator is unknown.
bool doMath(const std::string& op, const std::string& a, const std::string& b, std::string& out);
bool doText(const std::string& op, const std::string& a, const std::string& b, const std::string& c, std::string& out);
bool doList(const std::string& op, Texts& list, const std::string& a, const std::string& b, std::string& out);

std::string jsonOf(const TextMap& object);
TextMap mapOf(const std::string& json);

} // namespace standin
