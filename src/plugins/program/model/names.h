// Names in a plugin: which are allowed, the words that the service fills in, and the names that a document uses.
// Called by the language and by the editor. Names are compared byte for byte. Any thread.
#pragma once
#include <array>

#include "plugins/program/model/document.h"

inline constexpr std::array<const char*, 30> PL_BUILTINS = {
    "user",    "username", "mention", "userid", "channel", "channelid", "server", "serverid", "members", "message",
    "command", "args",     "arg1",    "arg2",   "arg3",    "arg4",      "arg5",   "arg6",     "arg7",    "arg8",
    "arg9",    "emoji",    "random",  "time",   "date",    "weekday",   "hour",   "minute",   "loop",    "timestamp"};

bool plIdentOk(const std::string& name); // 1 to 24 ASCII letters, digits and _, no digit first
// Variables, lists and functions can't have one of these words as their name.
bool plIsBuiltin(const std::string& word); // one of PL_BUILTINS
bool plIsKeyword(const std::string& word); // of the language, such as "if"
// Turns what the user has typed as a name into an allowed one: "my_score" for "my score", "chance_" for "chance".
// Letters of other alphabets become "_". If the text has no others, the result is empty.
std::string plNearestIdent(const std::string& text);

// Convert a built-in word to its fill-in and back: "user" and "{user}", "serverid" and "{server.id}". Otherwise empty.
std::string plBuiltinTemplate(const std::string& word);
std::string plTemplateWord(const std::string& text);

std::string plVarTemplate(const std::string& name); // "{var.NAME}"

// Variables and lists are not declared: they exist because blocks name them. Both functions add to `vars` and `lists`
// in the order of first use, without repeats; plAllVars then takes the lists' names out of the variables.
void plVarsIn(const std::vector<PlNode>& blocks, std::vector<std::string>& vars, std::vector<std::string>& lists);
void plAllVars(const std::vector<PlNode>& handlers, const std::vector<PlNode>& drafts, std::vector<std::string>& vars,
               std::vector<std::string>& lists);

std::vector<std::string> plFunctions(const std::vector<PlNode>& handlers); // in document order, including empty names

// Names for new blocks: the first variable (or "count"), the first list (or "names"), and an unused name for a list.
std::string plFirstVar(const std::vector<PlNode>& handlers, const std::vector<PlNode>& drafts);
std::string plFirstList(const std::vector<PlNode>& handlers, const std::vector<PlNode>& drafts);
std::string plNewListName(const std::vector<PlNode>& handlers, const std::vector<PlNode>& drafts);
