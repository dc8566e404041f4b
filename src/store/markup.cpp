#include "store/markup.h"

#include <algorithm>
#include <cwchar>
#include <cwctype>
#include <set>

#include "base/text.h"
#include "store/chanrefs.h"
#include "store/faces.h"
#include "store/letters.h"
#include "store/people.h"
#include "store/records.h"

// ---- blocks ----

static const std::wstring FENCE = L"```";

// True if the word after an opening fence names a language. Otherwise the word is the first line of the code.
static bool isLanguage(const std::wstring& word) {
    // clang-format off
    static const std::set<std::string> NAMES{
        "ada", "arduino", "armasm", "asm", "assembly", "awk", "bash", "bat", "batch", "bibtex", "c", "c#", "c++",
        "c++11", "c++14", "c++17", "c++20", "c++23", "clojure", "cmake", "cmd", "coffeescript", "conf", "console",
        "coq", "cpp", "crystal", "cs", "csharp", "css", "csv", "cuda", "cxx", "d", "dart", "delphi", "diff", "docker",
        "dockerfile", "elisp", "elixir", "elm", "erlang", "f#", "fish", "fortran", "fsharp", "gdscript", "glsl", "go",
        "golang", "gradle", "graphql", "groovy", "h", "haskell", "hcl", "hlsl", "hpp", "hs", "html", "http", "ini",
        "java", "javascript", "js", "json", "json5", "jsonc", "jsonl", "jsx", "julia", "kotlin", "kt", "latex", "lean",
        "less", "lisp", "log", "lua", "makefile", "markdown", "matlab", "md", "mermaid", "mysql", "nasm", "nginx",
        "nim", "nix", "objc", "objective-c", "objectivec", "ocaml", "octave", "opencl", "pascal", "patch", "perl",
        "php", "plain", "plaintext", "postgresql", "powershell", "prolog", "properties", "proto", "ps1", "pwsh", "py",
        "python", "python3", "qml", "r", "racket", "rb", "rs", "rst", "ruby", "rust", "sass", "scala", "scheme", "scss",
        "sh", "shell", "shell-session", "sml", "solidity", "sql", "svelte", "svg", "swift", "systemverilog", "tcl",
        "terminal", "terraform", "tex", "text", "toml", "ts", "tsx", "txt", "typescript", "vb", "vba", "verilog",
        "vhdl", "vim", "vue", "xml", "yaml", "yml", "zig", "zsh",
    };
    // clang-format on
    return NAMES.contains(lowerAscii(U(word)));
}

// Returns the lines between two fences. The word after the opening one doesn't belong to them if it names a language.
static std::wstring codeLines(std::wstring_view block) {
    const size_t end = block.find(L'\n');
    if (end == block.npos) return std::wstring(block);
    if (!end || isLanguage(std::wstring(block.substr(0, end)))) block.remove_prefix(end + 1);
    if (block.ends_with(L'\n')) block.remove_suffix(1);
    return std::wstring(block);
}

std::vector<RtBlock> rtBlocks(const std::wstring& text) {
    static const struct {
        std::wstring marker;
        int kind;
    } MARKERS[] = {{L"> ", RtBlock::Quote},    {L"### ", RtBlock::Heading3}, {L"## ", RtBlock::Heading2},
                   {L"# ", RtBlock::Heading1}, {L"- ", RtBlock::Bullet},     {L"* ", RtBlock::Bullet}};
    std::vector<RtBlock> blocks;
    for (size_t start = 0, next; start <= text.size(); start = next) {
        const std::wstring_view rest = std::wstring_view(text).substr(start);
        const size_t closing = rest.starts_with(FENCE) ? rest.find(FENCE, FENCE.size()) : rest.npos;
        if (closing != rest.npos) {
            const size_t end = start + closing + FENCE.size();
            const std::wstring_view code = rest.substr(FENCE.size(), closing - FENCE.size());
            blocks.push_back({RtBlock::Code, codeLines(code), {{0, start}}, end});
            // What follows the fence and further backticks counts as a new line.
            next = text.find_first_not_of(L" \t\r", text.find_first_not_of(L'`', end));
            if (next < text.size() && text[next] == L'\n') next++;
            continue;
        }
        const std::wstring_view line = rest.substr(0, rest.find(L'\n'));
        next = start + line.size() + 1;
        RtBlock block;
        block.text = line;
        for (const auto& m : MARKERS) {
            if (!line.starts_with(m.marker)) continue;
            block.kind = m.kind;
            block.text.erase(0, m.marker.size());
            break;
        }
        bool merges = block.kind == RtBlock::Paragraph || block.kind == RtBlock::Quote;
        merges = merges && !blocks.empty() && blocks.back().kind == block.kind;
        const size_t marker = line.size() - block.text.size();
        if (merges) blocks.back().text += L'\n' + block.text;
        else blocks.push_back(std::move(block));
        RtBlock& now = blocks.back();
        now.end = start + line.size();
        now.lines.emplace_back(now.text.size() - (now.end - start - marker), start + marker);
    }
    return blocks;
}

// ---- runs ----

namespace {

// The text between two markers is parsed like a text of its own. Such texts are never nested deeply, because the
// nearest partner closes each marker, and long rows of signs are no markup.
class InlineParser {
public:
    InlineParser(const std::wstring& text, uint32_t flags, int spoiler, int& counter, std::vector<RtRun>& runs)
        : t(text), in_{0, text.size(), flags, spoiler}, counter_(counter), runs_(runs) {}

    void parse() {
        while (i < in_.end)
            if (!code() && !escape() && !spoiler() && !friendly() && !drawing() && !pair() && !italic() && !link() &&
                !channel() && !mention())
                plain_ += t[i++];
        flush();
    }

private:
    struct Span {
        size_t begin, end; // the range to parse
        uint32_t flags;
        int spoiler;
    };

    // ---- finding the closing marker ----

    enum Mark { Tick, Bars, Stars, Underscores, Tildes, StarStart, StarEnd, StarEndOfWord, UnderscoreEnd, MarkCount };
    static constexpr wchar_t HEBREW = 0x590; // Hebrew and Arabic join short words to the next one

    // True for the asterisks in 3*4 and 2**8, which are no markup.
    bool multiplies(size_t p) const {
        const size_t first = p - (p > 0 && t[p - 1] == L'*'), after = p + 1 + (p + 1 < t.size() && t[p + 1] == L'*');
        const auto digit = [&](size_t at) { return at < t.size() && t[at] >= L'0' && t[at] <= L'9'; };
        return t[p] == L'*' && digit(first - 1) && digit(after); // 0 - 1 is a huge number, so no digit
    }

    // True for the asterisks in "Leser*in", "f**k" and "김*수".
    bool splitsWord(size_t p) const {
        const size_t after = t.find_first_not_of(t[p], p);
        while (p > 0 && t[p - 1] == t[p]) p--;
        return p > 0 && after < t.size() && isLetter(t[p - 1]) && isLetter(t[after]);
    }
    // True for the asterisk in "Leser*in", but not for the second one in "*Star Wars*를".
    bool endsInWord(size_t p) const {
        const auto letter = [&](size_t at) { return at < t.size() && t[at] < HEBREW && isLetter(t[at]); };
        return letter(p - 1) && letter(p + 1);
    }

    bool isMark(Mark mark, size_t p) const {
        auto twice = [&](wchar_t c) { return t[p] == c && p + 1 < t.size() && t[p + 1] == c; };
        auto closes = [&](wchar_t c) { // never after a blank; of several, only the last one; two are another marker
            const bool two = p > 0 && t[p - 1] == c && (p == 1 || t[p - 2] != c);
            return t[p] == c && p > 0 && !isBlank(t[p - 1]) && !two && (p + 1 == t.size() || t[p + 1] != c);
        };
        switch (mark) {
        case Tick: return t[p] == L'`';
        case Bars: return twice(L'|');
        case Stars: return twice(L'*');
        case Underscores: return twice(L'_');
        case Tildes: return twice(L'~');
        case StarStart: return t[p] == L'*' && p > 0 && isBlank(t[p - 1]) && !twice(L'*');
        case StarEnd: // not in 010-****-1234
            return closes(L'*') && !multiplies(p) && (p < 3 || t.compare(p - 3, 4, L"****") != 0);
        case StarEndOfWord: return isMark(StarEnd, p) && !endsInWord(p);
        default: return closes(L'_');
        }
    }

    // Returns the position of the first such marker at or after `from`, or the text's size if there is none. `from`
    // never decreases, so the text is read only once for each kind of marker, even if many of them have no partner.
    size_t next(Mark mark, size_t from) {
        size_t& at = found_[mark];
        if (at < from) at = from;
        while (at < t.size() && !isMark(mark, at)) at++;
        return at;
    }

    // Returns the end of the text between the doubled marker at `i` and its partner; 0 if one of them is missing.
    size_t enclosed(wchar_t c, Mark mark) {
        if (t[i] != c || i + 1 >= in_.end || t[i + 1] != c || multiplies(i)) return 0;
        size_t end = next(mark, i + 2);
        if (end + 2 > in_.end || end == i + 2) return 0;
        // Of three closing signs, the first one may belong to the text between them: ***x*** or **x *y***
        const bool third = end + 2 < in_.end && t[end + 2] == c;
        return end + (third && std::count(t.begin() + long(i) + 2, t.begin() + long(end), c) % 2);
    }

    // ---- parsing what begins at `i`; these return true if there was something, and move `i` behind it ----

    bool code() {
        if (t[i] != L'`' || isEye(t, i)) return false;
        size_t end = next(Tick, i + 1);
        if (end >= in_.end || end == i + 1) return false;
        run(t.substr(i + 1, end - i - 1), RtFlag::Code, end + 1);
        return true;
    }

    // A backslash before a markup character makes that plain text, and is not shown itself; two are shown as one. But a
    // single one is shown in paths such as C:\Users\_tmp, and as the arm in ¯\_(ツ)_/¯
    bool escape() {
        if (t[i] != L'\\') return false;
        size_t sign = std::min(t.find_first_not_of(L'\\', i), in_.end);
        const size_t slashes = sign - i, after = sign + 1 + (sign + 1 < in_.end && t[sign + 1] == t[sign]);
        const bool escapes = sign < in_.end && t[sign] && std::wcschr(L"*_~|`<>@#-", t[sign]);
        const auto letter = [&](size_t p) { return p < in_.end && iswalnum(wint_t(t[p])); };
        const bool path = i > in_.begin && letter(i - 1) && letter(after), arm = i > in_.begin && t[i - 1] == L'¯';
        plain_.append(!escapes || (slashes == 1 && (path || arm)) ? slashes : slashes / 2, L'\\');
        if (escapes && slashes % 2) plain_ += t[sign++];
        i = sign;
        return true;
    }

    bool spoiler() {
        size_t end = enclosed(L'|', Bars);
        if (end) enter(i + 2, end, end + 2, RtFlag::Spoiler, counter_++);
        return end > 0;
    }

    // Tildes that only sound friendly, as in "네~~ 감사합니다~~", "はい~~またね~~" and "~~ 반가워 ~~".
    bool friendly() {
        if (t.compare(i, 2, L"~~") != 0 || (i > in_.begin && t[i - 1] == L'~')) return false;
        const size_t end = std::min(t.find_first_not_of(L'~', i), in_.end);
        const bool afterLetter = i > in_.begin && t[i - 1] > 0x7F && isLetter(t[i - 1]);
        if (end == in_.end || isBlank(t[end])) {
            const bool afterBlank = i == in_.begin || isBlank(t[i - 1]);
            const size_t word = t.find_first_not_of(L" \t\r\n", end);
            const wchar_t first = word < in_.end ? t[word] : L'~';
            const bool western = first < 0xE00 || (first >= 0x2000 && first < 0x2100); // with quotes and currencies
            if (afterBlank && western && first != L'~') return false;                  // "~~ $50 ~~" is struck out
        } else if (i != unopened_) {
            if (!afterLetter) return false;
            const size_t partner = next(Tildes, end);
            if (partner < in_.end && !isBlank(t[partner - 1])) unopened_ = partner;
        }
        keep(end);
        return true;
    }

    bool drawing() {
        const std::wstring_view span = std::wstring_view(t).substr(in_.begin, in_.end - in_.begin);
        const size_t length = lengthOfDrawing(span, i - in_.begin);
        keep(i + length);
        return length > 0;
    }

    bool hasBlankUntil(size_t end) const { return std::any_of(t.begin() + long(i), t.begin() + long(end), isBlank); }

    // True for the asterisks at `i` in "김*수, 이*영", "Leser*innen sind *wichtig*" and "f**k, f***ing": they are
    // inside a word, and their partner is not inside the same one. Where no blank separates words, as in Chinese, a
    // single asterisk needs a partner inside a word, too, and two are always markup.
    bool isPartOfWord(size_t end) const {
        if (!splitsWord(i) || !hasBlankUntil(end)) return false;
        const bool two = t[i + 1] == t[i], alphabet = t[i - 1] < HEBREW;
        if (two) return alphabet && (isBlank(t[end - 1]) || splitsWord(end)); // not in "h**ello world**"
        return alphabet || splitsWord(end);
    }

    bool pair() {
        static const struct {
            wchar_t c;
            Mark mark;
            uint32_t flag;
        } PAIRS[] = {
            {L'*', Stars, RtFlag::Bold}, {L'_', Underscores, RtFlag::Underline}, {L'~', Tildes, RtFlag::Strike}};
        for (const auto& p : PAIRS) {
            size_t end = enclosed(p.c, p.mark);
            if (!end || (p.c != L'~' && isPartOfWord(end))) continue;
            const bool dateToFillIn = p.c == L'_' && t.find_first_not_of(L" /.:-", i + 2) >= end; // __/__/____
            if (dateToFillIn) keep(i + 2);
            else enter(i + 2, end, end + 2, p.flag, in_.spoiler);
            return true;
        }
        return false;
    }

    bool italic() {
        wchar_t c = t[i];
        if ((c != L'*' && c != L'_') || i + 1 >= in_.end || isBlank(t[i + 1]) || multiplies(i)) return false;
        if (c == L'_' && i > in_.begin && isLetter(t[i - 1])) return false; // as in snake_case and 議事録_最終.xlsx
        if (i + 4 <= in_.end && t.compare(i, 4, L"****") == 0) { // a word of its own, or it would be a drawing
            enter(i + 1, i + 3, i + 4, RtFlag::Italic, in_.spoiler);
            return true;
        }
        size_t last = in_.end - 1;
        size_t end = next(c == L'*' ? StarEnd : UnderscoreEnd, i + 1);
        // The last character may close the span even if the text after the span begins with the same character: not
        // within italics, where each sign could open another level.
        const bool shared = last + 1 < t.size() && t[last + 1] == c && t[last] == c && !isBlank(t[last - 1]);
        if (end > last && shared && !(in_.flags & RtFlag::Italic)) end = last;
        const bool otherMarker = t[i + 1] == c && (t[i + 2] != c || end == i + 2); // ** without a partner, or ***
        if (end > last || end == i + 1 || otherMarker) return false;
        if (c == L'_' && end < last && isLetter(t[end + 1])) return false;
        if (c == L'*' && isPartOfWord(end)) return false;
        // In "홍*동 님은 *정말* 좋아요", the second asterisk begins the italics.
        if (c == L'*' && i > in_.begin && isLetter(t[i - 1]) && next(StarStart, i + 1) < end) return false;
        // In "*Pflichtfeld. Mitarbeiter*innen", the second one belongs to its word.
        if (c == L'*' && endsInWord(end) && hasBlankUntil(end)) end = next(StarEndOfWord, i + 1);
        if (end > last) return false;
        enter(i + 1, end, end + 1, RtFlag::Italic, in_.spoiler);
        return true;
    }

    // True for a Korean ending up to the next sign, as in "example.com/a입니다". In /wiki/K리그, such letters belong to
    // the address.
    bool isKoreanEnding(size_t p) const {
        static const std::set<std::wstring> ENDINGS{
            L"이",   L"가",   L"은",     L"는",     L"을",   L"를",     L"에",     L"의",    L"로",   L"도",
            L"와",   L"과",   L"만",     L"요",     L"에서", L"으로",   L"이야",   L"예요",  L"인데", L"부터",
            L"까지", L"에도", L"입니다", L"이에요", L"라고", L"인데요", L"에서도", L"이라고"};
        const size_t LONGEST = 3;
        size_t end = p;
        while (end < in_.end && end <= p + LONGEST && t[end] >= 0xAC00 && t[end] <= 0xD7A3) end++;
        return ENDINGS.contains(t.substr(p, end - p));
    }

    // Thai, Chinese, Japanese and Korean sentences continue after an address without a space. But after "/" or "=",
    // such letters belong to the address, and so do the later ones in "/제20대_선거". French puts special spaces before
    // "!" and "?".
    bool endsAddress(size_t p, bool foreign) const {
        const auto in = [c = t[p]](wchar_t from, wchar_t to) { return c >= from && c <= to; };
        const bool word = in(0xE00, 0xE7F) || in(0x3040, 0x9FFF) || (in(0xAC00, 0xD7A3) && isKoreanEnding(p));
        return (word && !foreign && (isWord(t[p - 1]) || t[p - 1] == L')')) ||
               std::wcschr(L"\u00A0\u202F\u3000、。，！？；：（）「」『』《》【】،؛؟۔।»", t[p]);
    }

    bool link() {
        if (t[i] != L'h' || (t.compare(i, 8, L"https://") != 0 && t.compare(i, 7, L"http://") != 0)) return false;
        size_t end = i;
        bool foreign = false; // has letters of these scripts
        for (; end < in_.end && !isBlank(t[end]) && !std::wcschr(L"\"<>", t[end]) && !endsAddress(end, foreign); end++)
            foreign |= t[end] >= 0xE00 && isLetter(t[end]);
        // Punctuation after the address doesn't belong to it, except brackets that were opened in the address.
        const auto surplus = [&](wchar_t a, wchar_t b) {
            const auto from = t.begin() + long(i), to = t.begin() + long(end);
            return std::count(from, to, a) - std::count(from, to, b);
        };
        long extraRound = surplus(L')', L'('), extraSquare = surplus(L']', L'[');
        // The last ones are invisible: phones and office programs put them around addresses.
        static const wchar_t* const AFTER =
            L".,;:!?'…“”„‘’«‹›)]\u061C\u200B\u200E\u200F\u202A\u202B\u202C\u2066\u2067\u2068\u2069\uFEFF";
        for (; std::wcschr(AFTER, t[end - 1]); end--) {
            if (t[end - 1] == L')' && extraRound-- <= 0) break;
            if (t[end - 1] == L']' && extraSquare-- <= 0) break;
        }
        std::wstring target = t.substr(i, end - i);
        run(withMarksShown(target), RtFlag::Link, end, 0, target);
        return true;
    }

    bool channel() {
        long long id = 0;
        size_t len = t[i] == L'<' ? chanTokenAt(t, i, id) : 0;
        if (!len) return false;
        run(chanLinkText(id), RtFlag::Channel, i + len, chanCanLink(id) ? id : 0); // 0: a click does nothing
        return true;
    }

    bool mention() {
        // a@b and x.y/@b mention nobody, @a/@b mentions two people.
        const auto joins = [](wchar_t c) { return isWord(c) || (c && std::wcschr(L"_-+/@", c)); };
        const bool another = plain_ == L"/" && !runs_.empty() && runs_.back().flags & RtFlag::Mention;
        if (t[i] != L'@' || (i > in_.begin && joins(t[i - 1]) && !another && !nameJoins(t, i))) return false;
        size_t end = i + 1;
        while (end < in_.end && (isWord(t[end]) || t[end] == L'_' || t[end] == L'.')) end++;
        while (t[end - 1] == L'.') end--;
        if (end == i + 1) return false;
        std::string name = U(t.substr(i + 1, end - i - 1));
        if (long long uid = mentioned(lowerAscii(name))) run(L"@" + wname(uid), RtFlag::Mention, end, uid);
        else if (name == "everyone" || name == "here") run(L"@" + W(name), RtFlag::Mention, end);
        else return false;
        return true;
    }

    static long long mentioned(const std::string& name) {
        return lowerAscii(g_me.name) == name ? g_me.id : userNamed(name);
    }

    // ---- output ----

    void flush() {
        if (!plain_.empty()) runs_.push_back({plain_, in_.flags, in_.spoiler});
        plain_.clear();
    }

    // Shows the characters from `i` up to `end` as they are.
    void keep(size_t end) {
        plain_.append(t, i, end - i);
        i = end;
    }

    // Shows `text` in place of the characters from `i` up to `end`.
    void run(const std::wstring& text, uint32_t flag, size_t end, long long id = 0, const std::wstring& target = L"") {
        flush();
        runs_.push_back({text, in_.flags | flag, in_.spoiler, target, id, i, end});
        i = end;
    }

    void enter(size_t begin, size_t end, size_t after, uint32_t flag, int spoiler) {
        flush();
        const Span outer = in_;
        in_ = {begin, end, in_.flags | flag, spoiler};
        i = begin;
        parse();
        in_ = outer;
        i = after;
    }

    const std::wstring& t;
    size_t i = 0; // position in `t`
    Span in_;
    // Position of a "~~" that opens nothing, because its partner before it didn't.
    size_t unopened_ = std::wstring::npos;
    size_t found_[MarkCount] = {}; // results of next()
    std::wstring plain_;           // characters without markup that are not in a run yet
    int& counter_;                 // of spoilers
    std::vector<RtRun>& runs_;
};

} // namespace

void rtInline(const std::wstring& text, uint32_t flags, int spoiler, int& counter, std::vector<RtRun>& runs) {
    InlineParser(text, flags, spoiler, counter, runs).parse();
}

std::vector<bool> rtVerbatim(const std::wstring& text) {
    std::vector<bool> verbatim(text.size() + 1); // callers also ask about the end of the text
    for (const RtBlock& block : rtBlocks(text)) {
        if (block.kind == RtBlock::Code)
            std::fill(verbatim.begin() + long(block.lines[0].second), verbatim.begin() + long(block.end), true);
        std::vector<RtRun> runs;
        int spoilers = 0;
        if (block.kind != RtBlock::Code) rtInline(block.text, 0, -1, spoilers, runs);
        auto line = block.lines.begin(); // runs know their place in the block, which lacks the lines' markers
        for (const RtRun& run : runs)
            for (size_t i = run.from; i < run.to && run.flags & (RtFlag::Code | RtFlag::Link); i++) {
                while (line + 1 != block.lines.end() && line[1].first <= i) line++;
                verbatim[line->second + i - line->first] = true;
            }
    }
    return verbatim;
}
