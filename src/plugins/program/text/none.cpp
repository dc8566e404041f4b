// This build has no plugin language: nothing compiles, and nothing is printed.
#include "plugins/program/text/language.h"

bool plCompile(const std::string&, std::vector<PlSet>&, std::vector<PlNode>&, std::string&, int&) { return false; }
std::string plToText(const std::vector<PlSet>&, const std::vector<PlNode>&) { return ""; }
void plListText(const std::vector<PlNode>&, std::string&, int) {}
void plNodeText(const PlNode&, std::string&, int) {}
std::string plCondText(const PlCond&, int) { return ""; }
std::string plValText(const std::string&) { return ""; }
std::string plQuote(const std::string&) { return ""; }
