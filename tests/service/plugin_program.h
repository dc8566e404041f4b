// A plugin's program, in the JSON form that clients send: the check, and an interpreter that changes nothing itself.
// Called by the requests about plugins, and the events of a server. Knows no server and no connection.
// Any thread.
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
    std::string text; // empty: none
    std::string at;   // the block's path, "3/0/2"
};

struct Program {
    PJ document;
    Problem problem; // the first that the check found; such a program is neither saved nor run
    Texts caps;      // what it can do

    const std::vector<PJ>& handlers() const { return document["handlers"].items; }
    const PJ& setting(const std::string& key) const;                   // null when there is none
    int handler(const std::string& on, const std::string& name) const; // a command or function; -1 none
    std::string settingsJson() const;
};

Program checkProgram(const std::string& code);

// ---- running ----

struct Occasion {
    int handler = 0;
    TextMap fills;               // "user", "arg1", ...: see fillsOf
    TextMap values;              // of the settings; ids for channels and roles
    TextMap roleNames;           // by id
    std::set<std::string> roles; // that the person has
    bool test = false;           // settings stand for their labels, and `hasRoles` answers for the person
    bool hasRoles = false;
};

struct Memory { // what outlives a run
    TextMap data;
    std::map<std::string, long long> cooldowns; // until when
};

struct Act {
    enum Kind { SEND, REPLY, REACT, DELETE_MESSAGE, GIVE, TAKE } kind;
    std::string target; // id of the channel (empty: the event's) or of the role
    std::string text;
    int after = 0; // seconds. A run never sleeps: only its acts are late, saved values change at once
};

struct Step {
    std::string kind, text, at; // as the maker's Test panel shows it
};

struct Outcome {
    Problem problem;
    std::vector<Act> acts;
    std::vector<Step> steps;
    int count = 0; // blocks that ran
    TextMap vars;
};

Outcome runProgram(const Program& program, const Occasion& occasion, Memory& memory);

// The fill-ins of the clock and of the event's text: the words after a command, the message or the emoji.
TextMap fillsOf(const PJ& handler, const std::string& text);

// ---- values: everything is a text; what is no number counts as 0 ----

const size_t LONGEST_TEXT = 4000; // bytes; the rest is cut off

bool isNumber(const std::string& text);
double numberOf(const std::string& text);
std::string textOf(double number);
int compare(const std::string& a, const std::string& b);                    // numbers as numbers, texts without case
Texts itemsOf(const std::string& text, const std::string& separator = ","); // trimmed, without empty ones
std::string joined(const Texts& items, const std::string& separator);
long long randomBetween(long long low, long long high);

// False for an operator that is not known.
bool doMath(const std::string& op, const std::string& a, const std::string& b, std::string& out);
bool doText(const std::string& op, const std::string& a, const std::string& b, const std::string& c, std::string& out);
bool doList(const std::string& op, Texts& list, const std::string& a, const std::string& b, std::string& out);

std::string jsonOf(const TextMap& object);
TextMap mapOf(const std::string& json);

} // namespace standin
