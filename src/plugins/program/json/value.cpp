/*
 * Parses JSON by recursive descent and escapes strings for writing it. The Reader keeps a view of
 * the text still to be read, and its methods consume from the front: value() looks at the first
 * character and hands over to string(), array(), object() or scalar(), which may call value()
 * again. A failure is passed up as false, leaving a half-filled tree that pjRead() discards.
 */
#include "plugins/program/json/value.h"

#include <charconv>

#include "plugins/program/model/numbers.h"

const PJ& PJ::operator[](std::string_view key) const {
    // One shared null value for all failed look-ups. Other results refer into the tree and last
    // only as long as it does.
    static const PJ nil;
    for (auto& [name, value] : members)
        if (name == key) return value;
    return nil;
}

std::string PJ::str() const {
    if (kind == Number) return plNumText(number, 10);
    // False gives the same empty text as a missing member.
    if (kind == Boolean) return number ? "1" : "";
    return text;
}

namespace {

void appendUtf8(std::string& out, unsigned code) {
    static constexpr unsigned LEAD[] = {0, 0xC0, 0xE0, 0xF0};
    // The number of bytes after the first. For 0xE9 it is 1: the first byte is 0xC0 | 3 = 0xC3,
    // the second 0x80 | 0x29 = 0xA9.
    int more = (code >= 0x80) + (code >= 0x800) + (code >= 0x10000);
    out += char(LEAD[more] | code >> 6 * more);
    while (more--) out += char(0x80 | (code >> 6 * more & 0x3F));
}

struct Reader {
    std::string_view rest;

    bool take(std::string_view text) {
        if (!rest.starts_with(text)) return false;
        rest.remove_prefix(text.size());
        return true;
    }

    std::string_view takeBytes(size_t count) {
        // substr() limits the count to what is left, so npos from a failed search means the whole
        // rest.
        std::string_view taken = rest.substr(0, count);
        rest.remove_prefix(taken.size());
        return taken;
    }

    std::string_view takeRunOf(std::string_view bytes) { return takeBytes(rest.find_first_not_of(bytes)); }
    void skipSpace() { takeRunOf(" \t\n\r"); }

    bool takeSign(std::string_view sign) {
        skipSpace();
        return take(sign);
    }

    // Takes four bytes, even if they are not all hexadecimal digits; the digits before the first other byte count.
    unsigned takeHex() {
        std::string_view digits = takeBytes(4);
        unsigned value = 0;
        std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
        return value;
    }

    // An emoji is written as two escapes, each with one half of its code.
    unsigned takeCodePoint() {
        unsigned code = takeHex();
        // Six bytes are the length of a complete second escape.
        bool paired = (code & 0xFC00) == 0xD800 && rest.size() >= 6 && take("\\u"); // a first half: the other follows
        return paired ? 0x10000 + (code - 0xD800) * 1024 + takeHex() - 0xDC00 : code;
    }

    bool string(std::string& out) {
        for (;;) {
            // The opening quote is already taken. If no quote or backslash follows, this takes
            // everything, and the missing end is noticed two lines below.
            out += takeBytes(rest.find_first_of("\"\\"));
            if (take("\"")) return true;
            if (!take("\\") || rest.empty()) return false;
            switch (char escaped = takeBytes(1)[0]) {
            case 'b': out += '\b'; break;
            case 'f': out += '\f'; break;
            case 'n': out += '\n'; break;
            case 'r': out += '\r'; break;
            case 't': out += '\t'; break;
            case 'u': appendUtf8(out, takeCodePoint()); break;
            // Covers the quote, the backslash and the slash, which stand for themselves.
            default: out += escaped;
            }
        }
    }

    bool array(PJ& out, int levelsLeft) {
        if (takeSign("]")) return true;
        // After a comma another value must follow, so "[1,]" is refused.
        do {
            if (!value(out.items.emplace_back(), levelsLeft)) return false;
        } while (takeSign(","));
        // Needs no skipSpace(): the failed search for a comma has already skipped it.
        return take("]");
    }

    bool object(PJ& out, int levelsLeft) {
        if (takeSign("}")) return true;
        do {
            auto& [key, member] = out.members.emplace_back();
            if (!takeSign("\"") || !string(key) || !takeSign(":") || !value(member, levelsLeft)) return false;
        } while (takeSign(","));
        return take("}");
    }

    bool scalar(PJ& out) {
        if (take("null")) return true;
        if (bool yes = take("true"); yes || take("false")) {
            out.kind = PJ::Boolean;
            out.number = yes;
            return true;
        }
        std::string_view digits = takeRunOf("0123456789+-.eE");
        out.kind = PJ::Number;
        out.number = plNumValue(std::string(digits));
        // An empty run means that no value begins here, such as at an unknown word.
        return !digits.empty();
    }

    bool value(PJ& out, int levelsLeft) {
        // With a limit of 1, "[1]" is read, as its element has 0 levels left; in "[[1]]" the
        // number would have -1.
        if (levelsLeft < 0) return false;
        // takeSign() must come first, because it skips the space for the other attempts.
        out.kind = takeSign("\"") ? PJ::String : take("[") ? PJ::Array : take("{") ? PJ::Object : PJ::Null;
        switch (out.kind) {
        case PJ::String: return string(out.text);
        case PJ::Array: return array(out, levelsLeft - 1);
        case PJ::Object: return object(out, levelsLeft - 1);
        default: return scalar(out);
        }
    }
};

} // namespace

bool pjRead(const std::string& text, PJ& out, int maxDepth) {
    PJ value; // the text may be a part of `out`
    bool ok = Reader{text}.value(value, maxDepth);
    out = ok ? std::move(value) : PJ();
    return ok;
}

std::string pjStr(const std::string& text) {
    static constexpr char HEX[] = "0123456789abcdef";
    std::string out = "\"";
    for (char c : text) {
        if (c == '"' || c == '\\') out += {'\\', c};
        else if (c == '\n') out += "\\n";
        else if ((unsigned char)c < 0x20) out += {'\\', 'u', '0', '0', HEX[c >> 4], HEX[c & 15]};
        else out += c;
    }
    return out += '"';
}
