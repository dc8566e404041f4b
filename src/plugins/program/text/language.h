// The plugin language: text is compiled into a document, and a document printed as text that compiles back.
// Called by the maker's code box and clipboard, its guide and its templates.
// Any thread.
#pragma once
#include "plugins/program/model/document.h"

// Replaces both lists and leaves `err` and `line` alone; or gives the first error with its line (from 1), returns false
// and leaves the lists alone. Handlers and statements carry their line in the operand "__line".
bool plCompile(const std::string& text, std::vector<PlSet>& settings, std::vector<PlNode>& handlers, std::string& err,
               int& line);

struct PlNote {
    std::string text;       // its lines, joined by line feeds
    std::vector<int> lines; // where they are, from 1; without those that say nothing
};

// The notes in a text that compiles for which the document has no place: those at a setting, or behind the last event.
std::vector<PlNote> plHomelessNotes(const std::string& text);

// While one lives, what its thread prints may name these settings, and those of the one around it. "{set.KEY}" of any
// other KEY stays in quotes: bare it would not compile. Without one, every KEY counts as declared.
struct PlDeclared {
    explicit PlDeclared(const std::vector<PlSet>& settings);
    ~PlDeclared();
    PlDeclared(const PlDeclared&) = delete;

    const std::vector<PlSet>& settings;
    const PlDeclared* const outer;
};

// Lines end with a line feed. Printing never fails, but an unfinished block ("call ?") does not compile.
std::string plToText(const std::vector<PlSet>& settings, const std::vector<PlNode>& handlers);

// Append whole lines, indented by four blanks a level. Handlers, stacks and unknown kinds print as nothing.
void plListText(const std::vector<PlNode>& blocks, std::string& out, int level);
void plNodeText(const PlNode& block, std::string& out, int level);

std::string plCondText(const PlCond& cond, int level = 0); // level 1: inside an "or"; 2: inside an "and" or a "not"
std::string plQuote(const std::string& text);              // always a quoted text
