// The plugin language: compiles text into a document, and prints a document as text that compiles back.
// Called by the maker's code box and clipboard, its guide and its templates. Any thread.
#pragma once
#include "plugins/program/model/document.h"

// Compiles a text. On success it replaces both lists and leaves `err` and `line` unchanged. Otherwise it returns false
// with the first error and its line (from 1), and leaves the lists unchanged. Events, functions and statements get the
// number of their line as operand "__line".
bool plCompile(const std::string& text, std::vector<PlSet>& settings, std::vector<PlNode>& handlers, std::string& err,
               int& line);

// A comment in the text.
struct PlNote {
    std::string text;       // its lines, joined by line feeds
    std::vector<int> lines; // their numbers, from 1, without empty lines
};

// Returns the notes that a text loses when it is compiled, because the document has no place for them: those above a
// setting or an "else if", and below the last event. Returns none if the text does not compile.
std::vector<PlNote> plLostNotes(const std::string& text);

// While such an object exists, its thread prints "{set.KEY}" as set.KEY only if KEY is one of these settings, or one of
// the `outer` object's. Otherwise it stays in quotes: set.KEY wouldn't compile. Without such an object, any key counts.
struct PlDeclared {
    explicit PlDeclared(const std::vector<PlSet>& settings);
    ~PlDeclared();
    PlDeclared(const PlDeclared&) = delete;

    const std::vector<PlSet>& settings;
    const PlDeclared* const outer;
};

// Prints a document. Lines end with a line feed. This never fails, but unfinished blocks ("call ?") don't compile.
std::string plToText(const std::vector<PlSet>& settings, const std::vector<PlNode>& handlers);

// Append whole lines, indented by four spaces a level. Events, functions, stacks and unknown kinds are not printed.
void plListText(const std::vector<PlNode>& blocks, std::string& out, int level);
void plNodeText(const PlNode& block, std::string& out, int level);

std::string plCondText(const PlCond& cond, int level = 0); // level 1: inside an "or"; 2: inside an "and" or a "not"
std::string plQuote(const std::string& text);              // the text in quotes, escaped
