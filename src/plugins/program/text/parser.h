// The compiler's state and its steps, one group for each file that holds them. The forms are the tables of grammar.h.
// Called only by those files; everyone else calls plCompile.
// One parser for each compile: any thread.
#pragma once
#include <set>

#include "plugins/program/model/document.h"
#include "plugins/program/text/grammar.h"
#include "plugins/program/text/lexer.h"

// " Did you mean 'send'?" for the first of the closest candidates; empty when none is close.
std::string plNearest(const std::string& word, std::span<const std::string_view> candidates);

// Every step consumes what it accepts. At the first token that does not fit it records the error and returns false, and
// so does every step around it: nothing is repaired or skipped.
struct PlParser {
    std::vector<PlTok> toks;
    PlNotes notes;
    size_t cur = 0, begins = 0; // the statement, event or setting at hand
    std::string err;
    int errLine = 0;

    std::vector<PlSet> settings;
    std::vector<PlNode> handlers;
    std::map<std::string, std::string> settingTypes; // by key
    std::set<std::string> funcs;
    std::string eventKind;  // of the handler that is being read
    int conditionParts = 0; // of the condition that is being read

    // parser.cpp: tokens and errors
    const PlTok& peek(size_t ahead = 0) const;
    bool at(PlTok::Kind kind) const { return peek().kind == kind; }
    bool is(std::string_view text, size_t ahead = 0) const; // a word or an operator, never a string
    bool accept(std::string_view text);
    bool accept(PlTok::Kind kind, std::string& out);
    bool need(std::string_view text, const char* hint = nullptr);
    bool ident(std::string& out, const char* description);
    std::string what() const; // the current token, as messages show it
    bool fail(const std::string& message);
    bool failAtLast(const std::string& message); // on the line of the token before the current one
    void markLine(PlNode& node) const;

    // parser.cpp: values and names
    bool value(std::string& out);
    bool wordValue(const std::string& word, std::string& out);
    bool pos(std::string& out);
    bool number(std::string& out, const char* complaint);
    int unit(int smallest, int largest); // in seconds; 0 when no such unit follows
    bool varName(std::string& out);
    bool setRef(std::string& out, const std::string& type, const char* description);
    bool emptyParentheses(); // optional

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
    void takeNote(std::vector<PlNode>& list); // the one above the current token, if any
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
