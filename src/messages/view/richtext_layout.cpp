#include <numeric>

#include "messages/view/richtext.h"
#include "ui/ui.h"

HDC g_measureDC = nullptr;
std::set<long long> g_revealed;
std::map<uint32_t, HFONT> g_rtFonts;

static const uint32_t FONT_BITS = 0xF1F; // runs that differ in other bits only share a font
static const uint32_t HEADINGS = RtFlag::H1 | RtFlag::H2 | RtFlag::H3;
static const uint32_t MONOSPACED = RtFlag::Code | RtFlag::CodeBlock;

HFONT rtFont(uint32_t flags) {
    flags &= FONT_BITS;
    HFONT& font = g_rtFonts[flags];
    if (font) return font;
    float size = flags & RtFlag::H1   ? 22
                 : flags & RtFlag::H2 ? 19
                 : flags & RtFlag::H3 ? 16.5f
                 : flags & MONOSPACED ? 14
                                      : 15;
    bool head = flags & (RtFlag::H1 | RtFlag::H2);
    const wchar_t* face = flags & MONOSPACED ? L"Consolas" : head ? g_headFace.c_str() : g_bodyFace.c_str();
    font = CreateFontW(-px(size), 0, 0, 0, flags & (RtFlag::Bold | HEADINGS) ? 700 : 400, flags & RtFlag::Italic,
                       flags & RtFlag::Underline, flags & RtFlag::Strike, DEFAULT_CHARSET, OUT_TT_PRECIS,
                       CLIP_DEFAULT_PRECIS, CLEARTYPE_QUALITY, 0, face);
    return font;
}

void rtFontsReset() {
    for (auto& [style, font] : g_rtFonts) DeleteObject(font);
    g_rtFonts.clear();
}

HDC measureDC() {
    if (!g_measureDC) g_measureDC = CreateCompatibleDC(nullptr);
    return g_measureDC;
}

int pieceCharX(const RtPiece& piece, int n) {
    if (n <= 0) return 0;
    if (n >= int(piece.text.size()) || piece.flags & RtFlag::Emoji) return piece.w;
    return std::min(textSize(rtFont(piece.flags), piece.text.substr(0, size_t(n))), piece.w);
}

namespace {

const qv::Font& face(uint32_t flags) { return *qv::measured(static_cast<qv::Font*>(rtFont(flags))); }

// 1 for a letter that is read to the right, -1 for one read to the left, 0 for what goes with its surroundings.
int direction(wchar_t c) {
    auto in = [c](wchar_t from, wchar_t to) { return c >= from && c <= to; };
    if (in(0x660, 0x669) || in(0x6F0, 0x6F9) || in(0x610, 0x61A) || in(0x64B, 0x65F) || c == 0x60C) return 0;
    if (in(0x5BE, 0x8FF) || in(0xFB1D, 0xFDFF) || in(0xFE70, 0xFEFE) || in(0x10800, 0x10FFF) || in(0x1E800, 0x1EFFF))
        return -1;
    if (c < 0xC0) return in(L'a', L'z') || in(L'A', L'Z');
    return !(c == 0xD7 || c == 0xF7 || in(0x300, 0x36F) || in(0x2000, 0x2BFF) || in(0x3000, 0x3004) ||
             in(0xFE00, 0xFE0F));
}

int direction(const RtPiece& piece) {
    if (piece.flags & RtFlag::Emoji) return 0;
    for (wchar_t c : piece.text)
        if (int d = direction(c)) return d;
    return 0;
}

bool readLeftward(const std::wstring& text) {
    return std::any_of(text.begin(), text.end(), [](wchar_t c) { return direction(c) < 0; });
}

// The same for text that is read to the left: its letters' places say nothing about the beginning's width.
size_t leftwardCharsThatFit(HFONT font, const std::wstring& text, int width) {
    size_t fit = 0, beyond = text.size() + 1;
    while (beyond - fit > 1) {
        size_t middle = (fit + beyond) / 2;
        (textSize(font, text.substr(0, middle)) <= width ? fit : beyond) = middle;
    }
    return fit;
}

// How many characters from `at` on fit into the width; at least one. A letter keeps its accents, and a line neither
// begins with a closing mark of Japanese or Chinese nor ends with an opening one.
size_t charsThatFit(HFONT font, const std::wstring& text, size_t at, int width) {
    std::wstring rest = text.substr(at, size_t(std::max(width, 0)) + 2); // no glyph is narrower than a pixel
    if (readLeftward(rest)) return std::max<size_t>(leftwardCharsThatFit(font, rest, width), 1);
    int fit = 0;
    std::vector<int> ends(rest.size());
    SelectObject(measureDC(), font);
    GetTextExtentExPointW(measureDC(), rest.c_str(), int(rest.size()), width, &fit, ends.data(), nullptr);
    size_t all = size_t(std::max(fit, 1)), n = all;
    if (all >= rest.size()) return all;
    auto torn = [&] { return ends[n - 1] == (n > 1 ? ends[n - 2] : 0); }; // widths grow only with whole letters
    auto oneOf = [](const wchar_t* marks, wchar_t c) { return c && wcschr(marks, c); };
    while (n > 1 &&
           (torn() || oneOf(L"、。，．・：；？！ー」』）】〉》〕", rest[n]) || oneOf(L"「『（【〈《〔", rest[n - 1])))
        n--;
    return n > 1 ? n : all;
}

bool isSpace(wchar_t c) { return iswspace(wint_t(c)) != 0; }

// One line after the other, from pieces placed left to right. A line's pieces get their height when it ends: only then
// the tallest of them is known.
class Writer {
public:
    Writer(int width, bool jumbo) : width(width), emojiSize(px(jumbo ? 44 : 22)), emojiGap(px(jumbo ? 4 : 2)) {}

    std::shared_ptr<RtLayout> write(const std::wstring& text) {
        int spoilers = 0;
        bool first = true;
        for (const RtBlock& block : rtBlocks(text)) {
            bool heading = block.kind >= RtBlock::Heading1 && block.kind <= RtBlock::Heading3;
            breakHere(2);
            if (!first) y += px(heading ? 6 : 2);
            first = false;
            if (block.kind == RtBlock::Code) codeBlock(block.text);
            else textBlock(block, spoilers);
        }
        out->height = std::max(y, 0);
        return std::move(out);
    }

private:
    // What comes next is separated from what was before. The first piece has nothing before it.
    void breakHere(int kind) { nextBreak = std::max(nextBreak, kind); }

    RtPiece& add(RtPiece piece) {
        piece.brk = uint8_t(out->pieces.empty() ? 0 : nextBreak);
        nextBreak = 0;
        out->pieces.push_back(std::move(piece));
        return out->pieces.back();
    }

    void codeBlock(const std::wstring& code) {
        HFONT font = rtFont(RtFlag::CodeBlock);
        int inset = px(10), h = face(RtFlag::CodeBlock).height, inner = std::max(px(40), width - 2 * inset), top = y;
        y += inset;
        for (size_t start = 0; start <= code.size();) {
            size_t end = std::min(code.find(L'\n', start), code.size());
            std::wstring line = code.substr(start, end - start);
            breakHere(2);
            if (line.empty()) y += h;
            for (size_t at = 0; at < line.size();) {
                size_t n = charsThatFit(font, line, at, inner);
                RtPiece piece;
                piece.text = line.substr(at, n);
                piece.x = inset;
                piece.y = y;
                piece.w = textSize(font, piece.text);
                piece.h = h;
                piece.flags = RtFlag::CodeBlock;
                add(std::move(piece));
                at += n;
                y += h;
            }
            start = end + 1;
        }
        y += inset;
        out->panels.push_back({0, top, width, y});
    }

    void textBlock(const RtBlock& block, int& spoilers) {
        base = block.kind == RtBlock::Heading1   ? uint32_t(RtFlag::H1)
               : block.kind == RtBlock::Heading2 ? RtFlag::H2
               : block.kind == RtBlock::Heading3 ? RtFlag::H3
                                                 : uint32_t(0);
        indent = block.kind == RtBlock::Bullet ? px(18) : block.kind == RtBlock::Quote ? px(14) : 0;
        int top = y;
        beginLine();
        if (block.kind == RtBlock::Bullet) {
            RtPiece dot;
            dot.text = L"\u2022";
            dot.x = px(4);
            dot.flags = base | RtFlag::Bold;
            add(std::move(dot));
        }
        std::vector<RtRun> runs;
        rtInline(block.text, base, -1, spoilers, runs);
        for (const RtRun& run : runs) writeRun(run);
        endLine(1);
        y -= px(3); // no spacing under the last line
        if (block.kind == RtBlock::Quote) out->bars.push_back({0, top, px(3), y});
    }

    // ---- lines ----

    void beginLine() {
        x = indent;
        lineStart = out->pieces.size();
        lineH = face(base).height;
        ascent = face(base).ascent;
        descent = lineH - ascent;
    }

    // Text read to the left goes on at the left of the piece before it, also where a bold word or a link begins.
    void reorder() {
        auto& all = out->pieces;
        size_t start = lineStart;
        while (start < all.size() && all[start].x < indent) start++; // the bullet stays
        if (start == all.size()) return;
        std::vector<int> way;
        for (size_t i = start; i < all.size(); i++) way.push_back(direction(all[i]));
        if (lineStart == 0 || all[lineStart].brk == 2) { // wrapped lines go on in their paragraph's direction
            auto strong = std::find_if(way.begin(), way.end(), [](int d) { return d != 0; });
            leftward = strong != way.end() && *strong < 0;
        }
        if (!leftward && std::find(way.begin(), way.end(), -1) == way.end()) return;
        int own = leftward ? -1 : 1;
        for (size_t i = 0; i < way.size(); i++) {
            all[start + i].rtl = way[i] < 0;
            if (way[i]) continue;
            auto next = std::find_if(way.begin() + long(i), way.end(), [](int d) { return d != 0; });
            int before = i ? way[i - 1] : own, after = next == way.end() ? own : *next;
            way[i] = before == after ? before : own;
        }
        std::vector<size_t> shown(way.size());
        std::iota(shown.begin(), shown.end(), start);
        if (leftward) std::reverse(shown.begin(), shown.end());
        for (size_t i = 0; i < shown.size();) { // what is read against the paragraph keeps its own order
            size_t end = i;
            while (end < shown.size() && way[shown[end] - start] == -own) end++;
            std::reverse(shown.begin() + long(i), shown.begin() + long(end));
            i = std::max(end, i + 1);
        }
        int at = indent;
        for (size_t i : shown) {
            all[i].x = at;
            at += all[i].w;
        }
    }

    void endLine(int kind) {
        settle();
        reorder();
        for (size_t i = lineStart; i < out->pieces.size(); i++) {
            RtPiece& p = out->pieces[i];
            if (p.flags & RtFlag::Emoji) {
                p.y = y + ascent - p.asc;
            } else {
                p.h = face(p.flags).height;
                p.y = y + ascent - face(p.flags).ascent;
            }
        }
        y += std::max(ascent + descent, lineH) + px(3);
        beginLine();
        breakHere(kind);
    }

    void raise(int h, int asc) {
        lineH = std::max(lineH, h);
        ascent = std::max(ascent, asc);
        descent = std::max(descent, h - asc);
    }

    // The words of a piece were measured one by one, each rounded up to whole pixels. Together they are a little
    // shorter.
    void settle() {
        if (!std::exchange(grown, false)) return;
        RtPiece& last = out->pieces.back();
        last.w = textSize(rtFont(last.flags), last.text);
        x = last.x + last.w;
    }

    bool fits(int w) {
        if (x + w > width) settle();
        return x + w <= width || x <= indent;
    }

    // ---- runs, words, emoji ----

    void writeRun(const RtRun& run) {
        if (run.text.empty()) return;
        int link = -1;
        if (run.flags & RtFlag::Link) {
            link = int(out->links.size());
            out->links.push_back(run.link);
        }
        for (size_t i = 0; i < run.text.size();) {
            if (run.text[i] == L'\n') {
                endLine(2);
                i++;
                continue;
            }
            bool blank = isSpace(run.text[i]);
            size_t end = i + 1;
            while (end < run.text.size() && run.text[end] != L'\n' && isSpace(run.text[end]) == blank) end++;
            std::wstring part = run.text.substr(i, end - i);
            if (!blank) writeWord(part, run, link);
            else if (x > indent) place(part, run, link, textSize(rtFont(run.flags), part), true);
            i = end;
        }
    }

    void place(const std::wstring& text, const RtRun& run, int link, int w, bool join) {
        const qv::Font& f = face(run.flags);
        raise(f.height, f.ascent);
        if (join && out->pieces.size() > lineStart) {
            RtPiece& last = out->pieces.back();
            bool same =
                last.flags == run.flags && last.spoiler == run.spoiler && last.link == link && last.id == run.id;
            if (same && !(last.flags & RtFlag::Emoji) && last.x + last.w == x) {
                last.text += text;
                last.w += w;
                x += w;
                grown = true;
                return;
            }
        }
        settle();
        RtPiece piece;
        piece.text = text;
        piece.x = x;
        piece.w = w;
        piece.flags = run.flags;
        piece.spoiler = run.spoiler;
        piece.link = link;
        piece.id = run.id;
        add(std::move(piece));
        x += w;
    }

    void writeWord(std::wstring word, const RtRun& run, int link) {
        if (!(run.flags & RtFlag::Code) && hasEmoji(word)) return writeMixedWord(word, run, link);
        int w = textSize(rtFont(run.flags), word);
        if (!fits(w)) endLine(1);
        writeLong(word, run, link, w, true);
    }

    // A word wider than a line is broken between any two letters.
    void writeLong(const std::wstring& word, const RtRun& run, int link, int w, bool join) {
        HFONT font = rtFont(run.flags);
        size_t at = 0;
        while (w > width - indent) {
            size_t n = charsThatFit(font, word, at, width - x);
            if (at + n >= word.size()) break;
            std::wstring part = word.substr(at, n);
            place(part, run, link, textSize(font, part), false);
            endLine(0);
            at += n;
            // A rest of more letters than the line has pixels need not be measured, and must not be for every line.
            if (word.size() - at <= size_t(std::max(width, 0)) + 2) w = textSize(font, word.substr(at));
        }
        place(word.substr(at), run, link, w, join);
    }

    struct Part {
        std::wstring text;
        bool emoji = false;
        int w = 0;
    };

    void writeMixedWord(const std::wstring& word, const RtRun& run, int link) {
        HFONT font = rtFont(run.flags);
        std::vector<Part> parts;
        for (size_t i = 0; i < word.size();) {
            size_t n = emojiLen(word, i);
            if (n) parts.push_back({word.substr(i, n), true, emojiSize + emojiGap});
            else if (parts.empty() || parts.back().emoji) parts.push_back({word.substr(i, 1)});
            else parts.back().text += word[i];
            i += std::max<size_t>(n, 1);
        }
        int total = 0;
        for (Part& part : parts) {
            if (!part.emoji) part.w = textSize(font, part.text);
            total += part.w;
        }
        if (!fits(total)) endLine(1);
        for (const Part& part : parts) {
            if (x > indent && x + (part.emoji ? emojiSize : part.w) > width) endLine(1);
            if (part.emoji) placeEmoji(part.text, run, link);
            else writeLong(part.text, run, link, part.w, false);
        }
    }

    void placeEmoji(const std::wstring& text, const RtRun& run, int link) {
        settle();
        const qv::Font& f = face(run.flags);
        RtPiece piece;
        piece.text = text;
        piece.x = x;
        piece.w = emojiSize + emojiGap;
        piece.h = emojiSize;
        piece.flags = run.flags | RtFlag::Emoji;
        piece.spoiler = run.spoiler;
        piece.link = link;
        piece.id = run.id;
        piece.asc = emojiSize / 2 + f.ascent - f.height / 2;
        ascent = std::max(ascent, piece.asc);
        descent = std::max(descent, emojiSize - piece.asc);
        x += piece.w;
        add(std::move(piece));
    }

    std::shared_ptr<RtLayout> out = std::make_shared<RtLayout>();
    int width, emojiSize, emojiGap;
    int y = 0, nextBreak = 0;
    bool leftward = false; // the paragraph is read from right to left
    bool grown = false;    // the last piece has got words since it was measured
    uint32_t base = 0;
    int indent = 0, x = 0, lineH = 0, ascent = 0, descent = 0;
    size_t lineStart = 0;
};

} // namespace

std::shared_ptr<RtLayout> rtLayout(const std::wstring& text, int width, bool jumbo) {
    return Writer(width, jumbo).write(text);
}
