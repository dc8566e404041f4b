#include "messages/view/richtext.h"
#include "platform/reading.h"
#include "ui/ui.h"

std::set<long long> g_revealed;
static std::map<uint32_t, HFONT> g_rtFonts; // by style bits

static const uint32_t FONT_BITS = 0xF1F; // the other bits don't change the font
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
    font = CreateFontW(-px(size), flags & (RtFlag::Bold | HEADINGS) ? 700 : 400, face, flags & RtFlag::Italic,
                       flags & RtFlag::Underline);
    return font;
}

void rtFontsReset() {
    for (auto& [style, font] : g_rtFonts) DeleteObject(font);
    g_rtFonts.clear();
}

static HDC measureDC() { // also available outside a frame
    static HDC dc = CreateCompatibleDC(nullptr);
    return dc;
}

std::wstring pieceAlone(const RtPiece& piece) {
    std::wstring text = piece.text;
    const wchar_t JOINER = 0x200D; // gives the letter beside it the form that it has within a word
    if (piece.joined & RtPiece::Before) text.insert(0, 1, JOINER);
    if (piece.joined & RtPiece::After) text += JOINER;
    return qv::directed(text, piece.level);
}

static int widthOf(const RtPiece& piece) {
    return textSize(rtFont(piece.flags), piece.level || piece.joined ? pieceAlone(piece) : piece.text);
}

int pieceCharX(const RtPiece& piece, int n) {
    if (n <= 0) return 0;
    if (n >= int(piece.text.size()) || piece.flags & RtFlag::Emoji) return piece.w;
    HFONT font = rtFont(piece.flags);
    if (qv::readsPlainly(piece.text)) return std::min(textSize(font, piece.text.substr(0, size_t(n))), piece.w);
    std::wstring text = pieceAlone(piece);
    std::vector<int> ends(text.size());
    SelectObject(measureDC(), font);
    GetTextExtentExPointW(measureDC(), text.c_str(), int(text.size()), 0, nullptr, ends.data(), nullptr);
    int x = ends[text.find(piece.text) + size_t(n) - 1]; // pieceAlone() may have put marks in front
    return piece.level % 2 ? piece.w - x : x;
}

namespace {

const qv::Font& face(uint32_t flags) { return *qv::measured(static_cast<qv::Font*>(rtFont(flags))); }

// Returns how many characters from `at` on fit into the width: whole letters, and at least one.
size_t charsThatFit(HFONT font, const std::wstring& text, size_t at, int width) {
    std::wstring rest = text.substr(at, size_t(std::max(width, 0)) + 2); // no glyph is narrower than a pixel
    size_t n = 0;
    if (qv::readsPlainly(rest)) {
        int fit = 0;
        std::vector<int> ends(rest.size());
        SelectObject(measureDC(), font);
        GetTextExtentExPointW(measureDC(), rest.c_str(), int(rest.size()), width, &fit, ends.data(), nullptr);
        n = size_t(std::max(fit, 1));
        // True between a letter and a character that belongs to it, which doesn't add to the width.
        auto torn = [&] { return ends[n - 1] == (n > 1 ? ends[n - 2] : 0); };
        while (n > 1 && n < rest.size() && torn()) n--;
        return n > 1 ? n : size_t(std::max(fit, 1));
    }
    // In other scripts a letter's form depends on the next one, so each beginning of the text has to be measured.
    for (size_t beyond = rest.size() + 1; beyond - n > 1;) {
        size_t middle = (n + beyond) / 2;
        (textSize(font, rest.substr(0, middle)) <= width ? n : beyond) = middle;
    }
    std::vector<qv::Sign> signs = qv::signsOf(rest);
    while (n && !signs[n].letter) n--;
    if (!n)
        while (!signs[++n].letter) {}
    return n;
}

bool isSpace(wchar_t c) { return iswspace(wint_t(c)) != 0; }

// Writes one line after the other. Pieces are first placed from left to right in the order of reading. At the end of
// the line, when all of them are known, they get their height and their order on the screen.
class Writer {
public:
    Writer(int width, bool jumbo) : width(width), emojiSize(px(jumbo ? 44 : 22)), emojiGap(px(jumbo ? 4 : 2)) {}

    std::shared_ptr<RtLayout> write(const std::wstring& text) {
        int spoilers = 0;
        bool first = true;
        for (const RtBlock& block : rtBlocks(text)) {
            bool heading = block.kind >= RtBlock::Heading1 && block.kind <= RtBlock::Heading3;
            if (!std::exchange(first, false)) {
                y += px(heading ? 6 : 2);
                newLines++;
            }
            if (block.kind == RtBlock::Code) codeBlock(block.text);
            else textBlock(block, spoilers);
        }
        out->height = std::max(y, 0);
        return std::move(out);
    }

private:
    RtPiece& add(RtPiece piece) {
        piece.newLines = std::exchange(newLines, 0);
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
            if (start) newLines++;
            if (line.empty()) y += h;
            if (!qv::readsPlainly(line)) signs = qv::signsOf(line, true);
            // The indentation is a piece of its own: within a piece, it would take the font of a Korean or Thai word.
            const bool ascii = std::ranges::all_of(line, [](wchar_t c) { return c <= 0x7F; });
            size_t indentation = ascii ? 0 : std::min(line.find_first_not_of(L" \t"), line.size());
            if (textSize(font, line.substr(0, indentation)) >= inner) indentation = 0;
            for (size_t at = 0; at < line.size();) {
                const size_t first = out->pieces.size(), from = std::max(at, indentation);
                const size_t end =
                    from + charsThatFit(font, line, from, inner - textSize(font, line.substr(at, from - at)));
                for (int x = inset; at < end; x += out->pieces.back().w) {
                    size_t to = at + 1;
                    while (to < end && to != indentation && !levelChanges(to)) to++;
                    RtPiece piece;
                    piece.text = line.substr(at, to - at);
                    piece.x = x;
                    piece.y = y;
                    piece.h = h;
                    piece.flags = RtFlag::CodeBlock;
                    takeSigns(piece, at, to);
                    piece.w = widthOf(piece);
                    add(std::move(piece));
                    at = to;
                }
                arrange(first, inset, width - inset);
                y += h;
            }
            signs.clear();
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
        size_t bullet = out->pieces.size();
        if (block.kind == RtBlock::Bullet) {
            RtPiece dot;
            dot.text = L"\u2022";
            dot.x = px(4);
            dot.flags = base | RtFlag::Bold;
            add(std::move(dot));
        }
        runs.clear();
        rtInline(block.text, base, -1, spoilers, runs);
        readRuns();
        mirrored = !signs.empty() && signs[0].leftward;
        runAt = 0;
        for (run = runs.data(); run != runs.data() + runs.size(); runAt += run++->text.size()) writeRun();
        signs.clear();
        endLine();
        y -= px(3); // no spacing under the last line
        if (mirrored && block.kind == RtBlock::Bullet) {
            RtPiece& dot = out->pieces[bullet];
            dot.x = width - px(4) - widthOf(dot);
        }
        int bar = mirrored ? width - px(3) : 0;
        if (block.kind == RtBlock::Quote) out->bars.push_back({bar, top, bar + px(3), y});
    }

    // ---- lines ----

    void beginLine() {
        x = indent;
        lineStart = out->pieces.size();
        lineH = face(base).height;
        ascent = face(base).ascent;
        descent = lineH - ascent;
    }

    // ---- the order on the line ----

    bool levelChanges(size_t at) const { return !signs.empty() && signs[at].level != signs[at - 1].level; }

    void takeSigns(RtPiece& piece, size_t from, size_t to) const {
        if (signs.empty()) return;
        piece.level = signs[from].level;
        piece.leftward = signs[from].leftward;
        piece.joined = uint8_t((signs[from].joined ? RtPiece::Before : 0) | (signs[to].joined ? RtPiece::After : 0));
    }

    // Puts the pieces of a line into the order on the screen, flush right if the paragraph begins there.
    void arrange(size_t first, int left, int right) {
        auto& all = out->pieces;
        auto plain = [](const RtPiece& p) { return !p.level && !p.leftward; };
        if (all[first].x == left && std::all_of(all.begin() + long(first), all.end(), plain)) return; // in order
        const bool leftward = all[first].leftward;
        if (all.back().level % 2 != leftward) endWithBlanks();
        std::vector<uint8_t> levels;
        int line = 0;
        for (size_t i = first; i < all.size(); i++) {
            levels.push_back(all[i].level);
            line += all[i].w;
        }
        int x = leftward ? right - line : left;
        for (size_t i : qv::shownOrder(levels)) {
            all[first + i].x = x;
            x += all[first + i].w;
        }
    }

    // Spaces at the end of a line follow the direction of the paragraph, not that of the word before them.
    void endWithBlanks() {
        RtPiece& last = out->pieces.back();
        size_t end = last.text.size();
        while (end && isSpace(last.text[end - 1])) end--;
        if (end == last.text.size()) return;
        RtPiece blanks = last;
        blanks.level = last.leftward;
        if (!end) {
            last = std::move(blanks);
            return;
        }
        blanks.text.erase(0, end);
        blanks.w = widthOf(blanks);
        last.text.resize(end);
        last.w = widthOf(last);
        add(std::move(blanks));
    }

    void endLine() {
        measureLast();
        size_t first = lineStart;
        while (first < out->pieces.size() && out->pieces[first].x < indent) first++; // skips a bullet
        if (first < out->pieces.size()) arrange(first, mirrored ? 0 : indent, mirrored ? width - indent : width);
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
    }

    void growLine(int h, int asc) {
        lineH = std::max(lineH, h);
        ascent = std::max(ascent, asc);
        descent = std::max(descent, h - asc);
    }

    // Measures the last piece as a whole: its words were measured one by one, each rounded up to whole pixels.
    void measureLast() {
        if (!std::exchange(grown, false)) return;
        RtPiece& last = out->pieces.back();
        last.w = widthOf(last);
        x = last.x + last.w;
    }

    bool fits(int w) {
        if (x + w > width) measureLast();
        return x + w <= width || x <= indent; // the first word of a line always stays there
    }

    // ---- runs, words, emoji: parts of `run`, from one of its characters to another ----

    // Fills `signs`, unless the text is read plainly from left to right and looks the same everywhere.
    void readRuns() {
        std::wstring whole;
        for (const RtRun& r : runs) whole += r.text;
        if (qv::readsPlainly(whole) && !leftward) {
            if (runs.size() < 2) return;
            signs.resize(whole.size() + 1); // a word may go on in the next run
            for (size_t i = 1; i < whole.size(); i++) signs[i].breaks = isSpace(whole[i - 1]) && !isSpace(whole[i]);
            return;
        }
        const std::wstring before = leftward ? L"\u200F\n" : L""; // a line without letters begins like the last one
        whole = before;
        // The direction of the text between these marks doesn't influence that of the text around them, and vice versa.
        const wchar_t ISOLATE = 0x2068, END = 0x2069;
        for (const RtRun& r : runs) whole += r.flags & RtFlag::Objects ? ISOLATE + r.text + END : r.text;
        const std::vector<qv::Sign> all = qv::signsOf(whole, false, true);
        const qv::Sign* next = all.data() + before.size();
        for (const RtRun& r : runs) {
            const bool isolated = r.flags & RtFlag::Objects, breaks = next->breaks;
            next += isolated;
            signs.insert(signs.end(), next, next + r.text.size());
            if (isolated) signs[signs.size() - r.text.size()].breaks = breaks; // the mark was the place to break
            next += r.text.size() + isolated;
        }
        signs.push_back(*next); // the end, for takeSigns()
        leftward = next->leftward;
    }

    std::wstring textOf(size_t from, size_t to) const { return run->text.substr(from, to - from); }
    int measure(size_t from, size_t to) const { return textSize(rtFont(run->flags), textOf(from, to)); }

    void writeRun() {
        const std::wstring& text = run->text;
        if (text.empty()) return;
        link = -1;
        if (run->flags & RtFlag::Link) {
            link = int(out->links.size());
            out->links.push_back(run->link);
        }
        for (size_t i = 0; i < text.size();) {
            if (text[i] == L'\n') {
                endLine();
                newLines++;
                i++;
                continue;
            }
            bool blank = isSpace(text[i]);
            size_t end = i + 1;
            while (end < text.size() && text[end] != L'\n' && isSpace(text[end]) == blank && !divides(runAt + end))
                end++;
            // Spaces at which a line was wrapped are dropped.
            if (!blank) writeWord(i, end);
            else if (x > indent || newLines) place(i, end, measure(i, end), true);
            i = end;
        }
    }

    bool divides(size_t at) const { return levelChanges(at) || (!signs.empty() && signs[at].breaks); }

    RtPiece newPiece(size_t from, size_t to) const {
        RtPiece piece;
        piece.flags = run->flags;
        piece.spoiler = run->spoiler;
        piece.link = link;
        piece.id = run->id;
        takeSigns(piece, runAt + from, runAt + to);
        return piece;
    }

    // Adds a part of the run to the line. `join`: to the last piece, if both look the same.
    void place(size_t from, size_t to, int w, bool join) {
        const qv::Font& f = face(run->flags);
        growLine(f.height, f.ascent);
        RtPiece piece = newPiece(from, to);
        if (join && out->pieces.size() > lineStart) {
            RtPiece& last = out->pieces.back();
            bool same = last.flags == piece.flags && last.spoiler == piece.spoiler && last.link == link &&
                        last.id == piece.id && last.level == piece.level;
            if (same && !(last.flags & RtFlag::Emoji) && last.x + last.w == x) {
                last.text.append(run->text, from, to - from);
                last.joined = uint8_t((last.joined & RtPiece::Before) | (piece.joined & RtPiece::After));
                last.w += w;
                x += w;
                grown = true;
                return;
            }
        }
        measureLast();
        piece.text = textOf(from, to);
        piece.x = x;
        piece.w = piece.joined ? widthOf(piece) : w;
        x += piece.w;
        add(std::move(piece));
    }

    // Begins a new line if the word doesn't fit. `w`: its width in this run. Some scripts allow a break within a text
    // without spaces, and a word may go on in the next run: then unbroken() measures.
    void beginWord(size_t from, size_t to, int w) {
        const std::wstring& text = run->text;
        const bool begins = signs.empty() || signs[runAt + from].breaks;
        const bool ends = signs.empty() || signs[runAt + to].breaks || (to < text.size() && isSpace(text[to]));
        if (begins && !ends) w = unbroken(from);
        // What goes on in a word stays on this line, and is broken at its end if the whole word is longer than a line.
        if (begins && !fits(w)) endLine();
    }

    // Returns the width of the text from this character to the next place where a line may end, without spaces there.
    int unbroken(size_t from) const {
        int w = 0, blanks = 0;
        size_t at = runAt + from;
        for (const RtRun* r = run; r != runs.data() + runs.size(); r++, from = 0) {
            size_t end = from;
            while (end < r->text.size() && r->text[end] != L'\n' && (!signs[at].breaks || at == runAt + from)) {
                end++;
                at++;
            }
            size_t solid = end;
            while (solid > from && isSpace(r->text[solid - 1])) solid--;
            if (solid > from) w += std::exchange(blanks, 0);
            for (const Part& part : partsOf(*r, from, solid)) w += part.w;
            blanks += textSize(rtFont(r->flags), r->text.substr(solid, end - solid));
            if (end < r->text.size()) break;
        }
        return w;
    }

    void writeWord(size_t from, size_t to) {
        std::wstring word = textOf(from, to);
        if (!(run->flags & RtFlag::Code) && hasEmoji(word)) return writeMixedWord(from, to);
        int w = textSize(rtFont(run->flags), word);
        beginWord(from, to, w);
        writeLong(from, to, w, true);
    }

    // Writes a word, in several lines if it is too wide for one. `w`: its width. `join`: see place().
    void writeLong(size_t from, size_t to, int w, bool join) {
        while (w > width - indent || !fits(w)) {
            const auto lettersIn = [&](int room) { return charsThatFit(rtFont(run->flags), run->text, from, room); };
            const size_t letters = lettersIn(width - x), end = std::min(from + letters, to); // at least one
            const int part = measure(from, end);
            // Behind another part of the word, not even one letter fits.
            if (x > indent && x + part > width && letters == lettersIn(0)) {
                endLine();
                continue;
            }
            if (end == to) break;
            place(from, end, part, false);
            endLine();
            from = end;
            // More letters than the line has pixels don't fit. To measure them again for each line would be slow.
            if (to - from <= size_t(std::max(width, 0)) + 2) w = measure(from, to);
        }
        place(from, to, w, join);
    }

    struct Part {
        size_t from, to;
        bool emoji;
        int w = 0;
    };

    // Separates emoji from the text between them.
    std::vector<Part> partsOf(const RtRun& r, size_t from, size_t to) const {
        std::vector<Part> all;
        for (size_t i = from; i < to;) {
            size_t n = r.flags & RtFlag::Code ? 0 : emojiLen(r.text, i);
            if (n) all.push_back({i, i + n, true, emojiSize + emojiGap});
            else if (all.empty() || all.back().emoji) all.push_back({i, i + 1, false});
            else all.back().to++;
            i = all.back().to;
        }
        for (Part& part : all)
            if (!part.emoji) part.w = textSize(rtFont(r.flags), r.text.substr(part.from, part.to - part.from));
        return all;
    }

    void writeMixedWord(size_t from, size_t to) {
        std::vector<Part> all = partsOf(*run, from, to);
        int total = 0;
        for (const Part& part : all) total += part.w;
        beginWord(from, to, total);
        for (const Part& part : all) {
            if (x > indent && x + (part.emoji ? emojiSize : part.w) > width) endLine();
            if (part.emoji) placeEmoji(part);
            else writeLong(part.from, part.to, part.w, false);
        }
    }

    void placeEmoji(const Part& part) {
        measureLast();
        const qv::Font& f = face(run->flags);
        RtPiece piece = newPiece(part.from, part.to);
        piece.text = textOf(part.from, part.to);
        piece.x = x;
        piece.w = part.w;
        piece.h = emojiSize;
        piece.flags |= RtFlag::Emoji;
        piece.asc = emojiSize / 2 + f.ascent - f.height / 2; // its middle is that of the text
        ascent = std::max(ascent, piece.asc);
        descent = std::max(descent, emojiSize - piece.asc);
        x += piece.w;
        add(std::move(piece));
    }

    std::shared_ptr<RtLayout> out = std::make_shared<RtLayout>();
    int width, emojiSize, emojiGap;
    int y = 0, newLines = 0;
    std::vector<RtRun> runs;     // of the current block
    std::vector<qv::Sign> signs; // of all characters in the runs; empty if none of them needs it
    const RtRun* run = nullptr;  // the current run
    size_t runAt = 0;            // index of its first character in `signs`
    int link = -1;               // of the current run: index into the layout's links
    bool grown = false;          // words were added to the last piece since it was measured
    uint32_t base = 0;           // style of the current block
    bool mirrored = false;       // the block begins at the right, with its bullet or bar
    bool leftward = false;       // the last line of the block before began at the right
    int indent = 0, x = 0, lineH = 0, ascent = 0, descent = 0;
    size_t lineStart = 0;
};

} // namespace

std::shared_ptr<RtLayout> rtLayout(const std::wstring& text, int width, bool jumbo) {
    return Writer(width, jumbo).write(text);
}
