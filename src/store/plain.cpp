#include "store/plain.h"

#include "base/text.h"
#include "net/session.h"
#include "store/chanrefs.h"

// ---- invite links ----

static const size_t CODE_MIN = 4, CODE_MAX = 32;

static bool isCodeChar(char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

static size_t codeLength(const std::string& text, size_t pos) {
    size_t n = 0;
    while (n < CODE_MAX && pos + n < text.size() && isCodeChar(text[pos + n])) n++;
    return n;
}

bool inviteFind(const std::string& text, size_t& pos, size_t& len, std::string& code) {
    std::string low = lowerAscii(text);
    for (const char* path : {"/invite/", "/i/"}) {
        std::string form = SERVICE_WEB + std::string(path);
        size_t start = low.find(form);
        if (start == std::string::npos) continue;
        size_t end = start + form.size();
        size_t n = codeLength(text, end);
        if (n < CODE_MIN) continue;
        code = text.substr(end, n);
        end += n;
        if (end < text.size() && text[end] == '/') end++;
        auto takeBefore = [&](const std::string& s) {
            bool there = start >= s.size() && low.compare(start - s.size(), s.size(), s) == 0;
            if (there) start -= s.size();
            return there;
        };
        takeBefore("www.");
        if (!takeBefore("https://")) takeBefore("http://");
        pos = start;
        len = end - start;
        return true;
    }
    const std::string typed = "/invite ";
    size_t start = text.find(typed);
    if (start == std::string::npos) return false;
    size_t n = codeLength(text, start + typed.size());
    if (n < CODE_MIN) return false;
    code = text.substr(start + typed.size(), n);
    pos = start;
    len = typed.size() + n;
    return true;
}

std::string inviteCodeIn(const std::string& text) {
    size_t pos = 0, len = 0;
    std::string code;
    inviteFind(text, pos, len, code);
    return code;
}

// ---- one plain line ----

static std::string coverSpoilers(const std::string& text) {
    std::string out;
    size_t from = 0;
    for (;;) {
        size_t open = text.find("||", from);
        if (open == std::string::npos) return out + text.substr(from);
        out += text.substr(from, open - from);
        size_t close = text.find("||", open + 2);
        if (close == std::string::npos) return out + text.substr(open + 2);
        out += "[spoiler]";
        from = close + 2;
    }
}

std::string plainPreview(const std::string& text) {
    std::string t = coverSpoilers(text.find("<#") == std::string::npos ? text : U(chanTokensToNames(W(text))));
    std::string out;
    for (size_t i = 0; i < t.size(); i++) {
        char c = t[i];
        char next = i + 1 < t.size() ? t[i + 1] : 0;
        bool lineStart = i == 0 || t[i - 1] == '\n';
        if ((c == '*' || c == '_' || c == '~') && next == c) i++;
        else if (c == '>' && lineStart && next == ' ') i++;
        else if (c == '\n') out += ' ';
        else if (c != '*' && c != '`') out += c;
    }
    return trim(out);
}
