// The state of the compiler and its steps, grouped by the file that contains them. The language's forms: grammar.h.
// Called only by those files; all others call plCompile. Each compilation has its own parser: any thread.
#pragma once
#include <set>

#include "plugins/program/model/document.h"
#include "plugins/program/text/grammar.h"
#include "plugins/program/text/lexer.h"

// Returns " Did you mean 'send'?" with the first of the most similar candidates, or an empty text if none is similar.
std::string plNearest(const std::string& word, std::span<const std::string_view> candidates);

// Each step consumes the tokens that it accepts. At the first token that does not fit it records the error and returns
// false, and so does each step that called it: compiling ends there.
struct PlParser {
    std::vector<PlTok> toks;
    PlNotes notes;
    size_t cur = 0;       // index of the current token
    size_t itemStart = 0; // index of the first token of the current statement, event or setting
    std::string err;
    int errLine = 0;

    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
    std::map<std::string, std::string> settingTypes; // by key
    std::set<std::string> funcs;
    std::string eventKind;  // of the event or function that is being read
    int conditionParts = 0; // parts of the current condition that were read, to limit its length

    // parser.cpp: tokens and errors
    const PlTok& peek(size_t ahead = 0) const;
    bool at(PlTok::Kind kind) const { return peek().kind == kind; }
    bool is(std::string_view text, size_t ahead = 0) const; // true for a word or an operator, never for a string
    bool accept(std::string_view text);
    bool accept(PlTok::Kind kind, std::string& out);
    bool need(std::string_view text, const char* hint = nullptr);
    bool ident(std::string& out, const char* description);
    std::string what() const; // the current token, as error messages show it
    bool fail(const std::string& message);
    bool failBefore(const std::string& message); // reports the error on the line of the previous token
    void markLine(PlNode& node) const;

    // parser.cpp: values and names
    bool value(std::string& out);
    bool wordValue(const std::string& word, std::string& out);
    bool pos(std::string& out);
    bool number(std::string& out, const char* complaint);
    int unit(int smallest, int largest); // returns the unit's seconds; 0 if no unit in this range follows
    bool varName(std::string& out);
    bool setRef(std::string& out, const std::string& type, const char* description);
    bool emptyParentheses(); // accepts "()", which may be missing

    // compile_program.cpp
    bool program();
    bool eachAtTopLevel(std::string_view word, bool (PlParser::*step)());
    bool settingDecl();
    bool functionDecl();
    bool item();
    bool event(PlNode& handler);
    bool commandPart(std::string& out);
    bool commandHeader(PlNode& handler);
    bool timerHeader(PlNode& handler);
    bool function(PlNode& handler);

    // compile_statements.cpp
    void takeNote(std::vector<PlNode>& list); // adds the comment above the current token, if there is one
    bool block(std::vector<PlNode>& list, int depth);
    bool stmt(PlNode& node, int depth);
    bool keywordStmt(const PlStatement& form, PlNode& node, int depth);
    bool elsePart(PlNode& node, int depth);
    bool piece(const PlPiece& form, PlNode& node);
    bool listName(std::string& out);
    bool functionName(std::string& out);
    bool roleOp(std::string& out);
    bool roleSetting(PlNode& node);
    bool roleName(PlNode& node);
    bool times(std::string& out);
    bool waitSeconds(std::string& out);

    // compile_assignments.cpp
    bool nameStmt(PlNode& node);
    bool assignment(PlNode& node);
    bool listMethod(PlNode& node, const std::string& list, const std::string& target);
    bool arguments(const PlCall& call, PlNode& node);

    // compile_conditions.cpp
    bool condition(PlCond& cond);
    bool chain(PlCond& cond, const char* op, std::string_view sign, bool (PlParser::*operand)(PlCond&));
    bool orC(PlCond& cond);
    bool andC(PlCond& cond);
    bool notC(PlCond& cond);
    bool hasRole(PlCond& cond);
    bool chance(PlCond& cond);
    bool cooldown(PlCond& cond);
    bool comparison(PlCond& cond);
    bool isTest(PlCond& cond);
};
