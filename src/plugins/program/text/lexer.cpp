/*
 * Cuts the text from front to back into tokens, and collects the comments separately under the
 * index of a token. plLex() repeats Lexer::step() until the text is used up or an error is set;
 * each step removes one blank, line feed, comment or token from the front. The length functions
 * only measure what stands at the beginning of a text and return 0 if it is something else, so
 * step() can try them in turn. Line numbers and the index of the line's first token are kept along
 * the way, because errors and comments depend on them.
 */
#include "plugins/program/text/lexer.h"

static bool isDigit(char c) { return c >= '0' && c <= '9'; }
static bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }

// The curly marks take three bytes each in UTF-8.
size_t plQuoteLength(std::string_view text) {
    return text.starts_with('"') ? 1 : text.starts_with("“") || text.starts_with("”") ? 3 : 0;
}

// Takes any mixture of digits and dots, so "1.2.3" is one token of 5 bytes. A leading dot counts
// only before a digit: ".5" has length 2, "." has 0. A minus sign is not part of the number.
size_t plNumberLength(std::string_view text) {
    size_t length = text.starts_with('.');
    if (length == text.size() || !isDigit(text[length])) return 0;
    while (length < text.size() && (isDigit(text[length]) || text[length] == '.')) length++;
    return length;
}

static size_t wordLength(std::string_view text) {
    size_t length = 0;
    while (length < text.size() && (isLetter(text[length]) || (length && isDigit(text[length])))) length++;
    return length;
}

// Returns the length of the blank at the beginning of the text, or 0. Web pages contain non-breaking spaces, and
// Japanese input methods type wide ones.
static size_t blankLength(std::string_view text) {
    if (text.starts_with("\u00A0")) return 2;
    return text.starts_with("\u3000") ? 3 : text.starts_with(' ') || text.starts_with('\t') || text.starts_with('\r');
}

// Returns the length of a command's name that has letters of other alphabets, or 0 for any other text.
static size_t foreignNameLength(std::string_view text) {
    // Counts bytes: "über" gives 5. "ping" gives 0, because it is an ordinary word and
    // wordLength() handles it.
    size_t length = 0;
    bool foreign = false;
    for (; length < text.size(); length++) {
        const std::string_view rest = text.substr(length);
        const bool ascii = (unsigned char)rest[0] < 0x80;
        // Testing at every byte is correct, because the blanks and quotes begin with bytes that
        // can't occur in the middle of a UTF-8 character.
        if (ascii ? !isLetter(rest[0]) && !isDigit(rest[0]) && rest[0] != '-'
                  : blankLength(rest) || plQuoteLength(rest))
            break;
        foreign |= !ascii;
    }
    return foreign ? length : 0;
}

static size_t operatorLength(std::string_view text) {
    static constexpr std::string_view PAIRS[] = {"==", "!=", ">=", "<=", "+=", "-=", "*=", "/=", "&&", "||"};
    static constexpr std::string_view SINGLES = "{}(),=<>+-*/%.!";
    // Pairs go first, otherwise ">=" would become ">" and "=".
    for (std::string_view pair : PAIRS)
        if (text.starts_with(pair)) return 2;
    return SINGLES.find(text[0]) != SINGLES.npos;
}

static std::string unexpectedMessage(char byte) {
    if (byte == '\xE2') return "Unexpected character."; // punctuation: a dash, an ellipsis, a curly apostrophe
    if ((unsigned char)byte >= 0x80) return "Emoji and other symbols go inside quotes, like react \"👍\".";
    return std::string("Unexpected character '") + byte + "'.";
}

namespace {

struct Lexer {
    std::string_view rest;
    PlLex out;
    int line = 1;
    size_t lineStart = 0; // index of the first token on the current line

    // Counts lines, which take() does not do. Whatever may contain a line feed must therefore be
    // read with this function.
    char takeByte() {
        char byte = rest[0];
        rest.remove_prefix(1);
        line += byte == '\n';
        return byte;
    }

    // The count may be npos, which takes the whole rest.
    std::string_view take(size_t count) {
        std::string_view taken = rest.substr(0, count);
        rest.remove_prefix(taken.size());
        return taken;
    }

    void add(PlTok token) { out.toks.push_back(std::move(token)); }

    void fail(std::string message, int at) {
        out.err = std::move(message);
        out.errLine = at;
    }

    // Stops before the line feed, which newLine() has to see.
    void comment(size_t markerLength) {
        take(markerLength);
        take(rest.find_first_not_of(" \t"));
        std::string_view text = take(rest.find('\n'));
        text = text.substr(0, text.find_last_not_of(" \t\r") + 1);
        const size_t next = out.toks.size();
        const bool behind = next > lineStart,
                   opens = behind && out.toks.back().kind == PlTok::Operator && out.toks.back().text == "{";
        if (behind && text.empty()) return; // only above a statement, an empty "#" is a note
        // Behind 'send "a"' the note goes to the index of "send", the first token on the line.
        // Behind a "{" or on a line of its own, it goes to the index that the next token will get.
        PlNote& note = out.notes[behind && !opens ? lineStart : next];
        // Comments on successive lines have the same next token, so they grow into one note.
        if (!note.text.empty()) note.text += '\n';
        note.text += text;
        if (!text.empty()) note.lines.push_back(line);
    }

    void string() {
        PlTok token{PlTok::String, "", line};
        take(plQuoteLength(rest));
        while (!plQuoteLength(rest)) {
            // The error names the line of the opening quote, as the end of the text may be far
            // below.
            if (rest.empty()) return fail(PL_NEVER_ENDS, token.line);
            char byte = takeByte();
            if (byte == '\\' && !rest.empty()) {
                // Takes the byte without testing for a quote. After the first byte of an escaped
                // curly quote, the other two no longer look like a quote either, so the loop adds
                // them as text.
                byte = takeByte();
                byte = byte == 'n' ? '\n' : byte == 't' ? '\t' : byte;
            }
            token.text += byte;
        }
        take(plQuoteLength(rest));
        // If a closing quote is missing, the next string's opening quote ends this one, and a word follows it.
        const bool wordFollows = !rest.empty() && rest.find_first_of(" \t\r\n),}") != 0;
        if (!out.unclosedLine && line > token.line && wordFollows) out.unclosedLine = token.line;
        add(std::move(token));
    }

    // Only people use a command's name, so it may have any letters. All other names are ASCII.
    bool atCommandName() const {
        const size_t count = out.toks.size();
        auto is = [&](size_t back, std::string_view word) {
            return out.toks[count - back].kind == PlTok::Word && out.toks[count - back].text == word;
        };
        return count >= 2 && is(2, "on") && is(1, "command");
    }

    // Returns false without adding anything if the length is 0, so that step() can try the next
    // kind.
    bool plain(PlTok::Kind kind, size_t length) {
        if (length) add({kind, std::string(take(length)), line});
        return length;
    }

    // Line feeds inside a string don't come here, so a comment behind a multi-line string still
    // belongs to the statement that began above.
    void newLine() {
        takeByte();
        lineStart = out.toks.size();
    }

    // The order matters: "//" is tested before the operator "/", and numbers before operators, so
    // that ".5" isn't split at its dot. Every path consumes something or sets an error, so the
    // loop in plLex() ends.
    void step() {
        char next = rest[0];
        if (const size_t blank = blankLength(rest)) take(blank);
        else if (next == '\n') newLine();
        else if (next == '#') comment(1);
        else if (rest.starts_with("//")) comment(2);
        else if (plQuoteLength(rest)) string();
        else if (!plain(PlTok::Word, atCommandName() ? foreignNameLength(rest) : 0) &&
                 !plain(PlTok::Word, wordLength(rest)) && !plain(PlTok::Number, plNumberLength(rest)) &&
                 !plain(PlTok::Operator, operatorLength(rest)))
            fail(unexpectedMessage(next), line);
    }
};

} // namespace

PlLex plLex(std::string_view text) {
    Lexer lexer{text};
    while (!lexer.rest.empty() && lexer.out.err.empty()) lexer.step();
    // The parser relies on this last token: looking ahead stops there.
    if (lexer.out.err.empty()) lexer.add({PlTok::End, "", lexer.line});
    return std::move(lexer.out);
}
