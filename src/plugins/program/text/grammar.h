// The forms of the plugin language, as tables: a statement, a function or a comparison is one row here.
// Used by the compiler and the printer, which therefore can't disagree about a form. Constants: any thread.
#pragma once
#include <span>
#include <string_view>

// ---- Statements that begin with a keyword: the keyword, its pieces and perhaps a list of statements in braces.

struct PlPiece {
    enum Type {
        None,
        Value,    // a text, a number or a name
        Start,    // "=" or "from", and a value
        Variable, // the variable that receives a value
        List,     // a list's name
        Function, // a declared function, and perhaps "()"
        Channel,  // a channel setting
        RoleOp,   // add, remove, toggle or clear
        Role,     // a role or role-list setting
        RoleName, // a value that selects a role from that list by its name
        Emoji,    // a string
        Times,    // a number, and perhaps "times"
        Seconds,  // a number, and perhaps a unit
        Condition
    };
    Type type = None;
    const char* key = "";       // of the operand in PlNode::args
    const char* lead = nullptr; // the word or sign before it
    const char* hint = nullptr; // for the error when `lead` is missing. A lead without a hint makes the piece optional
    const char* blank = "";     // printed for an empty operand; if the piece is optional, its value when it is left out

    constexpr bool optional() const { return lead && !hint; }
};

struct PlStatement {
    enum Lists { NoList, Body, BodyAndElse };
    std::string_view kind, word;
    PlPiece pieces[3] = {};
    Lists lists = NoList;
    std::string_view secondWord = {};
};

// The compiler uses the first row whose words begin the statement, the printer the first row with the block's kind.
// clang-format off
inline constexpr PlStatement PL_STATEMENTS[] = {
    {"send",    "send",   {{PlPiece::Channel, "to", "to", nullptr, "here"},
                           {PlPiece::Value, "text"}}},
    {"reply",   "reply",  {{PlPiece::Value, "text"}}},
    {"react",   "react",  {{PlPiece::Emoji, "emoji"}}},
    {"delete",  "delete"},
    {"role",    "role",   {{.type = PlPiece::RoleOp, .key = "op", .blank = "add"},
                           {.type = PlPiece::Role, .key = "role", .blank = "?"},
                           {PlPiece::RoleName, "name", "named"}}},

    {"if",      "if",     {{PlPiece::Condition}}, PlStatement::BodyAndElse},
    {"while",   "while",  {{PlPiece::Condition}}, PlStatement::Body},
    {"repeat",  "repeat", {{.type = PlPiece::Times, .key = "times", .blank = "3"}}, PlStatement::Body},
    {"foreach", "for",    {{.type = PlPiece::Variable, .key = "var", .blank = "item"},
                           {PlPiece::List, "list", "in", "Write: for each item in names { ... }", "list"}},
                          PlStatement::Body, "each"},
    {"for",     "for",    {{.type = PlPiece::Variable, .key = "var", .blank = "i"},
                           {PlPiece::Start, "from"},
                           {PlPiece::Value, "to", "to", "Write: for i = 1 to 10 { ... }"}}, PlStatement::Body},
    {"wait",    "wait",   {{PlPiece::Seconds, "seconds"}}},
    {"stop",    "stop"},
    {"break",   "break"},
    {"call",    "call",   {{.type = PlPiece::Function, .key = "name", .blank = "?"}}},
    {"call",    "run",    {{PlPiece::Function, "name"}}},

    {"save",    "save",   {{PlPiece::Value, "key"},
                           {PlPiece::Value, "value", "=", "Write: save \"name\" = value"}}},
    {"load",    "load",   {{PlPiece::Variable, "name"},
                           {PlPiece::Value, "key", "from", "Write: load count from \"count\""}}},
    {"add",     "add",    {{PlPiece::Value, "by"},
                           {PlPiece::Value, "key", "to", "Write: add 1 to \"count\" into total"},
                           {PlPiece::Variable, "name", "into"}}},
    {"erase",   "erase",  {{PlPiece::Value, "key"}}},
};
// clang-format on

// ---- Calls: a word and arguments in parentheses, which become the operands a, b and c.

inline constexpr const char* PL_ARGUMENT_KEYS[] = {"a", "b", "c"};

enum class PlArg {
    None,
    Value,
    Position, // a value, or the word first or last
    // The following arguments are optional. Each comment gives the operand's value when the argument is left out.
    Extra,     // none: the operand is not set
    CutAt,     // an empty text
    Separator, // ", "
    Decimals,  // 0, which also replaces an empty text
    Ignored    // 0, like Decimals, but the argument is never printed
};

constexpr bool plOptional(PlArg arg) { return arg >= PlArg::Extra; }
constexpr const char* plWhenLeftOut(PlArg arg) {
    return arg == PlArg::Separator ? ", " : arg >= PlArg::Decimals ? "0" : "";
}

struct PlCall {
    enum Form {
        Function, // x = word(...)
        Change,   // list.word(...)
        Answer    // x = list.word(...)
    };
    Form form;
    std::string_view word, kind, op;
    PlArg args[3] = {};
    const char* commaHint = nullptr;
};

// clang-format off
inline constexpr PlCall PL_CALLS[] = {
    {PlCall::Function, "list",        "list", "new",       {PlArg::Extra}},
    {PlCall::Function, "split",       "list", "split",     {PlArg::Value, PlArg::CutAt}},

    {PlCall::Function, "upper",       "text", "upper",     {PlArg::Value}},
    {PlCall::Function, "lower",       "text", "lower",     {PlArg::Value}},
    {PlCall::Function, "length",      "text", "length",    {PlArg::Value}},
    {PlCall::Function, "trim",        "text", "trim",      {PlArg::Value}},
    {PlCall::Function, "word",        "text", "word",      {PlArg::Value, PlArg::Value}},
    {PlCall::Function, "replace",     "text", "replace",   {PlArg::Value, PlArg::Value, PlArg::Value}},
    {PlCall::Function, "join",        "text", "join",      {PlArg::Value, PlArg::Value}},
    {PlCall::Function, "pick",        "text", "pick",      {PlArg::Value}},
    {PlCall::Function, "sub",         "text", "sub",       {PlArg::Value, PlArg::Value, PlArg::Extra}},
    {PlCall::Function, "count",       "text", "count",     {PlArg::Value}},
    {PlCall::Function, "title",       "text", "title",     {PlArg::Value}},
    {PlCall::Function, "reverse",     "text", "reverse",   {PlArg::Value}},
    {PlCall::Function, "repeat",      "text", "repeat",    {PlArg::Value, PlArg::Value}},
    {PlCall::Function, "find",        "text", "find",      {PlArg::Value, PlArg::Value}},

    {PlCall::Function, "min",         "math", "min",       {PlArg::Value, PlArg::Value}},
    {PlCall::Function, "max",         "math", "max",       {PlArg::Value, PlArg::Value}},
    {PlCall::Function, "round",       "math", "round",     {PlArg::Value, PlArg::Decimals}},
    {PlCall::Function, "abs",         "math", "abs",       {PlArg::Value, PlArg::Ignored}},
    {PlCall::Function, "floor",       "math", "floor",     {PlArg::Value, PlArg::Ignored}},
    {PlCall::Function, "ceil",        "math", "ceil",      {PlArg::Value, PlArg::Ignored}},
    {PlCall::Function, "pow",         "math", "pow",       {PlArg::Value, PlArg::Value}},
    {PlCall::Function, "sqrt",        "math", "sqrt",      {PlArg::Value, PlArg::Ignored}},

    // If two methods are equally similar to a misspelt one, the earlier row is suggested.
    {PlCall::Change,   "add",         "list", "add",       {PlArg::Value}},
    {PlCall::Change,   "insert",      "list", "insert",    {PlArg::Value, PlArg::Position},
                                                           "Write: list.insert(value, position)"},
    {PlCall::Change,   "remove",      "list", "remove",    {PlArg::Position}},
    {PlCall::Change,   "removeValue", "list", "removeval", {PlArg::Value}},
    {PlCall::Change,   "set",         "list", "set",       {PlArg::Position, PlArg::Value},
                                                           "Write: list.set(position, value)"},
    {PlCall::Change,   "clear",       "list", "clear"},
    {PlCall::Change,   "sort",        "list", "sort"},
    {PlCall::Change,   "sortDesc",    "list", "sortdesc"},
    {PlCall::Change,   "shuffle",     "list", "shuffle"},
    {PlCall::Change,   "reverse",     "list", "reverse"},
    {PlCall::Change,   "unique",      "list", "unique"},

    {PlCall::Answer,   "get",         "list", "get",       {PlArg::Position}},
    {PlCall::Answer,   "length",      "list", "length"},
    {PlCall::Answer,   "indexOf",     "list", "index",     {PlArg::Value}},
    {PlCall::Answer,   "join",        "list", "join",      {PlArg::Separator}},
    {PlCall::Answer,   "random",      "list", "random"},
    {PlCall::Answer,   "sum",         "list", "sum"},
};
// clang-format on

// ---- Single words, and what is stored for them.

struct PlSpelling {
    std::string_view written, stored;
};

// Operators between two values. If an operator has several spellings, the first is printed.
inline constexpr PlSpelling PL_COMPARISONS[] = {{"contains", "contains"},
                                                {"==", "equals"},
                                                {"!=", "ne"},
                                                {">=", "ge"},
                                                {"<=", "le"},
                                                {">", "gt"},
                                                {"<", "lt"},
                                                {"startswith", "starts"},
                                                {"endswith", "ends"},
                                                {"equals", "equals"},
                                                {"in", "oneof"}};

inline constexpr PlSpelling PL_TRUTH_WORDS[] = {{"true", "1"}, {"yes", "1"}, {"false", "0"}, {"no", "0"}};

constexpr const PlSpelling* plWrittenAs(std::span<const PlSpelling> table, std::string_view written) {
    for (const PlSpelling& spelling : table)
        if (spelling.written == written) return &spelling;
    return nullptr;
}

constexpr bool plIsPositionWord(std::string_view word) { return word == "first" || word == "last"; }

// Units of time, in seconds.
constexpr int PL_SECOND = 1, PL_MINUTE = 60, PL_HOUR = 3600, PL_DAY = 86400;
