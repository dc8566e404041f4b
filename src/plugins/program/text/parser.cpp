// What every part of the compiler uses: tokens, errors, values and names.
#include "plugins/program/text/parser.h"

#include <numeric>

#include "base/text.h"
#include "plugins/program/model/names.h"
#include "plugins/program/model/numbers.h"

static constexpr struct {
    std::string_view word;
    int seconds;
} UNITS[] = {{"second", PL_SECOND},  {"seconds", PL_SECOND}, {"sec", PL_SECOND}, {"minute", PL_MINUTE},
             {"minutes", PL_MINUTE}, {"min", PL_MINUTE},     {"hour", PL_HOUR},  {"hours", PL_HOUR},
             {"day", PL_DAY},        {"days", PL_DAY}};

constexpr size_t SHOWN_OF_A_STRING = 20; // bytes

// Returns how many letters have to be added, removed or replaced to turn one word into the other.
static size_t editDistance(std::string_view a, std::string_view b) {
    // row[j] is the distance between the letters of `a` read so far and the first j letters of
    // `b`. At first no letter is read, so it is j. Swapped letters cost two: "sned" and "send"
    // have distance 2.
    std::vector<size_t> row(b.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (char c : a) {
        size_t diagonal = row[0]++;
        // exchange() stores the new distance and returns the old one, which the next column needs
        // as its diagonal.
        for (size_t j = 1; j < row.size(); j++)
            diagonal = std::exchange(row[j], std::min({row[j] + 1, row[j - 1] + 1, diagonal + (c != b[j - 1])}));
    }
    return row.back();
}

// Returns a sentence with a leading space, ready to be appended to an error, or an empty text if
// no candidate is within two changes. Only the word is put in lower case, so a capital letter in a
// candidate counts as a change.
std::string plNearest(const std::string& word, std::span<const std::string_view> candidates) {
    constexpr size_t TOO_FAR = 3;
    if (word.size() < TOO_FAR) return ""; // every short word would be similar
    std::string lower = lowerAscii(word), suggestion;
    size_t closest = TOO_FAR;
    for (std::string_view candidate : candidates) {
        // The distance is at least the difference in length, so nothing within reach is skipped.
        // Written as a sum because a difference of unsigned sizes could wrap around.
        if (word.size() >= candidate.size() + TOO_FAR) continue; // not similar, and slow to compare if it is huge
        size_t distance = editDistance(lower, candidate);
        // With equal distances the earlier candidate stays.
        if (distance >= closest) continue;
        closest = distance;
        suggestion = " Did you mean '" + std::string(candidate) + "'?";
    }
    return suggestion;
}

// Beyond the end this gives the last token, so callers may look ahead freely. The token list must
// not be empty.
const PlTok& PlParser::peek(size_t ahead) const { return toks[std::min(cur + ahead, toks.size() - 1)]; }

// The kind is compared too, so the string "if" in quotes doesn't count as the keyword. End doesn't
// match either, which keeps accept() from moving past it.
bool PlParser::is(std::string_view text, size_t ahead) const {
    const PlTok& token = peek(ahead);
    return (token.kind == PlTok::Word || token.kind == PlTok::Operator) && token.text == text;
}

bool PlParser::accept(std::string_view text) {
    if (!is(text)) return false;
    cur++;
    return true;
}

// Leaves `out` alone if the kind differs, so value() can try several kinds in turn.
bool PlParser::accept(PlTok::Kind kind, std::string& out) {
    if (!at(kind)) return false;
    out = toks[cur++].text;
    return true;
}

bool PlParser::need(std::string_view text, const char* hint) {
    if (accept(text)) return true;
    std::string message = "Expected '" + std::string(text) + "' but found " + what() + ".";
    return fail(hint ? message + " " + hint : message);
}

// Takes any word, even a keyword. Callers check whether the name is allowed.
bool PlParser::ident(std::string& out, const char* description) {
    return accept(PlTok::Word, out) || fail(std::string("Expected ") + description + " but found " + what() + ".");
}

std::string PlParser::what() const {
    const std::string& text = peek().text;
    if (at(PlTok::End)) return "the end";
    if (!at(PlTok::String)) return "'" + text + "'";
    // If the limit falls on the second byte of a two-byte letter, 19 bytes are shown instead of
    // 20. For shorter strings text[shown] is the terminating zero, which ends the loop.
    size_t shown = std::min(text.size(), SHOWN_OF_A_STRING);
    while (shown && (text[shown] & 0xC0) == 0x80) shown--; // don't cut a letter in half
    return '"' + text.substr(0, shown) + '"';
}

// Keeps the first error, so callers further up may fail again without replacing the precise
// message. The result is always false, so that it can be returned directly.
bool PlParser::fail(const std::string& message) {
    if (err.empty()) {
        err = message;
        errLine = (cur > itemStart ? toks[cur - 1] : peek()).line; // a missing token belongs behind the previous one
    }
    return false;
}

// For a token that was consumed and then found wrong. At least one token must have been consumed,
// and parsing can't continue afterwards because the cursor has moved back.
bool PlParser::failBefore(const std::string& message) {
    itemStart = --cur; // makes fail() use the line of this token, not of the one before it
    return fail(message);
}

void PlParser::markLine(PlNode& node) const { node.args["__line"] = std::to_string(peek().line); }

bool PlParser::value(std::string& out) {
    if (std::string word; accept(PlTok::Word, word)) return wordValue(word, out);
    // Tokens don't record blanks, so "- 5" is stored as "-5" too. A minus before a name is not a
    // value.
    if (is("-") && peek(1).kind == PlTok::Number) {
        out = "-" + peek(1).text;
        cur += 2;
        return true;
    }
    // Strings and numbers are both stored as bare text, so "5" in quotes and 5 give the same
    // operand.
    return accept(PlTok::String, out) || accept(PlTok::Number, out) ||
           fail("Expected a value (\"text\", a number or a name) but found " + what() + ".");
}

bool PlParser::wordValue(const std::string& word, std::string& out) {
    // Only "set" with a dot behind it refers to a setting: set.color becomes "{set.color}".
    // Otherwise the word is treated like any other.
    if (word == "set" && accept(".")) {
        std::string key;
        if (!ident(key, "a setting name")) return false;
        if (!settingTypes.contains(key)) return failBefore("There's no setting called '" + key + "'.");
        out = "{set." + key + "}";
    } else if (plIsBuiltin(word)) out = plBuiltinTemplate(word);
    else if (const PlSpelling* truth = plWrittenAs(PL_TRUTH_WORDS, word)) out = truth->stored;
    else if (plIdentOk(word)) out = plVarTemplate(word);
    else return failBefore("'" + word + "' can't be a variable name (letters, numbers and _ only, 24 at most).");
    return true;
}

bool PlParser::pos(std::string& out) {
    // Without the first test, value() would treat the word first as a name. A quoted "first" fails
    // accept() and is stored by value(), with the same result.
    return (plIsPositionWord(peek().text) && accept(PlTok::Word, out)) || value(out);
}

// Stores ".5" as "0.5" and "1.2.3" as "1.2", because plIsNum() accepts neither of the two.
bool PlParser::number(std::string& out, const char* complaint) {
    if (!accept(PlTok::Number, out)) return fail(complaint);
    if (!plIsNum(out)) out = plNumText(plNumValue(out));
    return true;
}

// Both limits are inclusive. accept() is tested last, so a unit outside the range is not consumed
// and the result is 0, as if there were none.
int PlParser::unit(int smallest, int largest) {
    for (auto [word, seconds] : UNITS)
        if (seconds >= smallest && seconds <= largest && accept(word)) return seconds;
    return 0;
}

bool PlParser::varName(std::string& out) {
    if (!ident(out, "a variable name")) return false;
    // The specific complaints come before the general one about letters and length.
    if (plIsBuiltin(out)) return failBefore("'" + out + "' is a built-in word - pick another name for the variable.");
    if (plIsKeyword(out)) return failBefore("'" + out + "' is a keyword - pick another name for the variable.");
    return plIdentOk(out) || failBefore("Variable names: letters, numbers and _ (24 at most).");
}

bool PlParser::setRef(std::string& out, const std::string& type, const char* description) {
    if (!ident(out, description)) return false;
    auto declared = settingTypes.find(out);
    if (declared == settingTypes.end())
        return failBefore("There's no setting called '" + out + "'. Add it at the top: setting " + type + " " + out +
                          " \"Label\"");
    // A role list also serves where a single role is wanted, but not the other way round.
    // roleSetting() and roleName() then check for a list where they need one.
    if (declared->second == type || (type == "role" && declared->second == "roles")) return true;
    // Not failBefore(): the name is already consumed, so fail() uses its line anyway.
    return fail("'" + out + "' is a " + declared->second + " setting, not a " + type + " setting.");
}

// The parentheses may be missing altogether, but after a "(" the ")" must follow at once, so a
// call can't pass arguments.
bool PlParser::emptyParentheses() { return !accept("(") || need(")"); }
