// Splits plugin text into tokens and the comments between them.
// Called by the compiler, and by the printer to see what is a number and what must be escaped in a string. Any thread.
#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "plugins/program/text/language.h"

struct PlTok {
    enum Kind { End, Word, String, Number, Operator };
    Kind kind = End;
    std::string text; // of a string: without its quotes and escapes
    int line = 0;     // number of the line on which it begins, from 1
};

// Comments, by the index of the token below them. A comment that follows a statement on its line counts as if it stood
// above the statement, one that follows a "{" as the first line inside the braces.
using PlNotes = std::map<size_t, PlNote>;

constexpr const char* PL_NEVER_ENDS = "This text never ends - add the closing \".";

struct PlLex {
    std::vector<PlTok> toks; // the last one is End, unless there is an error
    std::string err;
    int errLine = 0;
    int unclosedLine = 0; // line of the first string that seems to lack its closing quote; 0: none
    PlNotes notes;
};

PlLex plLex(std::string_view text);

// Returns the length of the quotation mark at the beginning of the text, or 0. Word processors turn " into “ and ”, so
// each of the three begins and ends a string.
size_t plQuoteLength(std::string_view text);

size_t plNumberLength(std::string_view text); // of the number at the beginning of the text, or 0
