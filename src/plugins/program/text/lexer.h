// Plugin text as tokens, with the comment lines that stand between them.
// Called by the compiler; the printer, for what it must keep out of a string or put into one.
// Any thread.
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
    int line = 0;     // where it begins, from 1
};

// Comments, by the index of the token that they stand above. One behind a statement counts as standing above it, one
// behind a "{" as the first thing in it.
using PlNotes = std::map<size_t, PlNote>;

constexpr const char* PL_NEVER_ENDS = "This text never ends - add the closing \".";

struct PlLex {
    std::vector<PlTok> toks; // the last one is End, unless there is an error
    std::string err;
    int errLine = 0;
    int openLine = 0; // of the first text that seems to lack its closing quote; 0: none
    PlNotes notes;
};

PlLex plLex(std::string_view text);

// Word processors turn " into “ and ”, so each of the three opens and closes a string. 0 when none begins the text.
size_t plQuoteLength(std::string_view text);

size_t plNumberLength(std::string_view text); // of the number token that begins the text; 0 when none does
