// Drawing and measuring text. Texts without emoji go to the platform as they are; the others are laid out here,
// because their emoji are pictures.
#include "ui/text.h"

#include "platform/reading.h"
#include "ui/draw.h"

HFONT F[FONT_COUNT] = {};
std::wstring g_bodyFace = L"Segoe UI", g_headFace = L"Segoe UI";
std::function<void(const std::wstring& text, const RECT& r)> g_textTap;

namespace {

class UseFont { // selects a font while it exists
public:
    UseFont(HDC dc, HFONT font) : dc(dc), before(SelectObject(dc, font)) {}
    ~UseFont() { SelectObject(dc, before); }
    UseFont(const UseFont&) = delete;
    UseFont& operator=(const UseFont&) = delete;

private:
    HDC dc;
    HGDIOBJ before;
};

// Length of the emoji picture at i. Keycaps (below 0xA9) stay letters: texts have too many digits to check each.
size_t pictureLen(const std::wstring& s, size_t i) { return (unsigned)s[i] > 0xA8 ? emojiLen(s, i) : 0; }

bool hasPicture(const std::wstring& s) {
    for (size_t i = 0; i < s.size(); i++)
        if (pictureLen(s, i)) return true;
    return false;
}

int plainWidth(HFONT font, const std::wstring& text) {
    HDC dc = GetDC(nullptr);
    UseFont use(dc, font);
    SIZE size{};
    GetTextExtentPoint32W(dc, text.c_str(), (int)text.size(), &size);
    return size.cx;
}

// ---- texts with emoji ----

struct Run {
    std::wstring text;
    bool emoji = false;
    int width = 0;
};

using Signs = std::vector<qv::Sign>;
Signs signsOf(const std::wstring& text) { return qv::readsPlainly(text) ? Signs(text.size() + 1) : qv::signsOf(text); }

struct EmojiText {
    HFONT font;
    int lineHeight, emojiSize;

    explicit EmojiText(HFONT font)
        : font(font), lineHeight(::lineHeight(font)), emojiSize(std::max(8, (int)(0.92f * lineHeight))) {}

    std::vector<Run> runs(const std::wstring& text) const { // emoji, and texts of one direction; from left to right
        const Signs signs = signsOf(text);
        std::vector<Run> all;
        std::vector<uint8_t> levels;
        auto add = [&](size_t from, size_t to, bool emoji) {
            if (from == to) return;
            levels.push_back(signs[from].level);
            Run run{text.substr(from, to - from), emoji};
            if (!emoji) run.text = qv::directed(run.text, levels.back());
            run.width = std::max(plainWidth(font, run.text), emoji ? emojiSize : 0);
            all.push_back(std::move(run));
        };
        size_t plain = 0;
        for (size_t i = 0; i < text.size();) {
            size_t n = pictureLen(text, i);
            if (n || signs[i].level != signs[plain].level) {
                add(plain, i, false);
                plain = i;
            }
            if (n) {
                add(i, i + n, true);
                plain = i + n;
            }
            i += std::max<size_t>(n, 1);
        }
        add(plain, text.size(), false);
        std::vector<Run> shown;
        for (size_t i : qv::shownOrder(levels)) shown.push_back(std::move(all[i]));
        return shown;
    }

    int width(const std::wstring& text) const {
        int sum = 0;
        for (const Run& run : runs(text)) sum += run.width;
        return sum;
    }

    // Returns how many characters fit, in whole letters and emoji. Doubles a guess until it is too much, and searches
    // between the last two: trying every length would take seconds for a long text.
    size_t fitting(const std::wstring& text, int room) const {
        const Signs signs = signsOf(text);
        std::vector<size_t> ends{0};
        for (int len = 0; ends.back() < text.size();) {
            size_t at = ends.back(), n = pictureLen(text, at);
            cpAt(text, at, len);
            at += n ? n : len;
            while (!signs[at].letter) at++;
            ends.push_back(at);
        }
        auto fits = [&](size_t n) { return width(text.substr(0, ends[n])) <= room; };
        size_t good = 0, bad = 16;
        while (bad < ends.size() && fits(bad)) good = std::exchange(bad, bad * 2);
        bad = std::min(bad, ends.size());
        while (bad - good > 1) {
            size_t middle = (good + bad) / 2;
            (fits(middle) ? good : bad) = middle;
        }
        return ends[good];
    }

    std::wstring cut(const std::wstring& text, int room) const {
        const std::wstring dots = L"...";
        return text.substr(0, fitting(text, room - plainWidth(font, dots))) + dots;
    }

    // `leftward`: the direction of the paragraph before, which one without letters keeps. Becomes that of this one.
    void wrap(const std::wstring& paragraph, int room, bool& leftward, std::vector<std::wstring>& lines) const {
        const Signs signs = signsOf(paragraph);
        std::wstring line, directionMark; // gives a line the direction of its paragraph
        const bool plain = !leftward && qv::readsPlainly(paragraph);
        leftward = leftward ? qv::signsOf(L"\u200F\n" + paragraph, false, true).back().leftward : signs[0].leftward;
        if (!plain) directionMark = leftward ? L'\u200F' : L'\u200E';
        auto endLine = [&] {
            lines.push_back(directionMark + line.substr(0, line.find_last_not_of(L' ') + 1));
            line.clear();
        };
        for (size_t i = 0; i < paragraph.size();) {
            size_t blank = i;
            while (blank < paragraph.size() && paragraph[blank] != L' ' && (blank == i || !signs[blank].breaks))
                blank++;
            std::wstring word = paragraph.substr(i, blank - i);
            if (!line.empty() && width(line + word) > room) endLine();
            while (line.empty() && width(word) > room) { // too long even for a line of its own
                size_t n = fitting(word, room);
                if (!n) break;
                line = word.substr(0, n);
                endLine();
                word.erase(0, n);
            }
            line += word;
            i = blank;
            if (i < paragraph.size() && paragraph[i] == L' ') line += paragraph[i++];
        }
        endLine();
    }

    // Stops when there are more than `enough` lines, because the text of a field may be very long.
    std::vector<std::wstring> lines(const std::wstring& text, int room, unsigned flags, size_t enough) const {
        std::vector<std::wstring> all;
        if (flags & DT_SINGLELINE) {
            all.push_back(text);
            for (wchar_t& c : all[0])
                if (c == L'\r' || c == L'\n') c = L' ';
            return all;
        }
        bool leftward = false;
        for (size_t begin = 0; begin <= text.size() && all.size() <= enough;) {
            size_t end = std::min(text.find(L'\n', begin), text.size());
            std::wstring paragraph = text.substr(begin, end - begin);
            if (!paragraph.empty() && paragraph.back() == L'\r') paragraph.pop_back();
            if (flags & DT_WORDBREAK) wrap(paragraph, room, leftward, all);
            else all.push_back(paragraph);
            begin = end + 1;
        }
        return all;
    }

    void drawLine(const std::wstring& line, int x, int y) const {
        for (const Run& run : runs(line)) {
            Gdiplus::Bitmap* picture = run.emoji ? emojiBitmap(run.text, emojiSize) : nullptr;
            if (picture) g_g->DrawImage(picture, x + (run.width - emojiSize) / 2, y + (lineHeight - emojiSize) / 2);
            else TextOutW(g_dc, x, y, run.text.c_str(), (int)run.text.size());
            x += run.width;
        }
    }

    void draw(const std::wstring& text, const RECT& r, unsigned flags) const {
        int room = std::max(1, r.right - r.left), height = r.bottom - r.top;
        size_t visible = std::max(1, height / lineHeight); // lines; with DT_BOTTOM the last ones
        std::vector<std::wstring> all = lines(text, room, flags, flags & DT_BOTTOM ? text.size() : visible);
        if (flags & (DT_END_ELLIPSIS | DT_WORD_ELLIPSIS)) {
            bool more = flags & DT_WORDBREAK && all.size() > visible;
            if (more) all.resize(visible);
            if (more || width(all.back()) > room) all.back() = cut(all.back(), room);
        }
        int y = r.top;
        if (flags & DT_SINGLELINE && flags & DT_VCENTER) y = (int)lround(r.top + (height - lineHeight) * 0.5);
        else if (flags & DT_BOTTOM) y = r.bottom - lineHeight * (int)all.size();

        Clip clip(r);
        for (const std::wstring& line : all) {
            if (y >= r.bottom) break;
            int x = r.left; // `leftward`: read from right to left, so it begins at the right edge
            if (flags & DT_CENTER) x += (room - width(line)) / 2;
            else if (flags & DT_RIGHT || (flags & DT_WORDBREAK && signsOf(line)[0].leftward)) x = r.right - width(line);
            drawLine(line, x, y);
            y += lineHeight;
        }
    }
};

// Returns the part of the rectangle that the text covers.
RECT placeOf(const std::wstring& text, RECT r, HFONT font, unsigned flags) {
    if (flags & DT_WORDBREAK) {
        r.bottom = std::min(r.bottom, r.top + textHeight(text, font, r.right - r.left));
        return r;
    }
    int room = r.right - r.left, width = std::min(textSize(font, text), room);
    if (flags & DT_CENTER) r.left += (room - width) / 2;
    else if (flags & DT_RIGHT) r.left = r.right - width;
    r.right = r.left + width;
    return r;
}

// Removes characters that only set the direction of the text, or join it to another one.
std::wstring asRead(std::wstring text) {
    std::erase_if(text, [](wchar_t c) {
        return c == 0x200E || c == 0x200F || (c >= 0x202A && c <= 0x202E) || (c >= 0x2066 && c <= 0x2069);
    });
    const wchar_t JOINER = 0x200D;
    if (text.starts_with(JOINER)) text.erase(0, 1);
    if (text.ends_with(JOINER)) text.pop_back();
    return text;
}

int wrappedHeight(const std::wstring& text, HFONT font, int width) {
    if (hasPicture(text)) {
        EmojiText layout(font);
        return layout.lineHeight * (int)layout.lines(text, width, DT_WORDBREAK, text.size()).size();
    }
    HDC dc = GetDC(nullptr);
    UseFont use(dc, font);
    RECT r{0, 0, width, 0};
    DrawTextW(dc, text.c_str(), (int)text.size(), &r, DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
    return r.bottom;
}

} // namespace

void txt(const std::wstring& text, RECT r, HFONT font, COLORREF colour, unsigned flags) {
    UseFont use(g_dc, font);
    SetTextColor(g_dc, colour);
    if (g_textTap) g_textTap(asRead(text), placeOf(text, r, font, flags));
    SetBkMode(g_dc, TRANSPARENT);
    // With DT_EDITCONTROL each line is exactly as high as the font, as in a text field, and breaks only at blanks. That
    // can take more lines than measureTextH() says: it is for a box of a given height.
    if (hasPicture(text) || flags & DT_EDITCONTROL) {
        EmojiText(font).draw(text, r, flags);
        return;
    }
    // Without an ellipsis a paragraph may extend beyond its rectangle, as tall letters do.
    if (flags & DT_WORDBREAK && !(flags & DT_END_ELLIPSIS)) flags |= DT_NOCLIP;
    DrawTextW(g_dc, text.c_str(), (int)text.size(), &r, flags | DT_NOPREFIX);
}

int textSize(HFONT font, const std::wstring& text) {
    return hasPicture(text) ? EmojiText(font).width(text) : plainWidth(font, text);
}

int lineHeight(HFONT font) { return qv::measured(font ? static_cast<qv::Font*>(font) : qv::defaultFont())->height; }

int textHeight(const std::wstring& text, HFONT font, int width) {
    return wrappedHeight(text, font, std::max(width, 10));
}

int measureTextH(const std::wstring& text, HFONT font, int width) {
    return text.empty() ? 0 : wrappedHeight(text, font, width);
}

std::wstring initials(const std::wstring& name) {
    std::wstring out;
    int letters = 0;
    for (size_t i = 0; i < name.size() && letters < 2; i++) {
        if (name[i] == L' ' || (i && name[i - 1] != L' ')) continue;
        if (!qv::readsPlainly(out)) out += L'\u200C'; // keeps the two letters of an Arabic name apart
        out += qv::letterAt(name, i);
        letters++;
    }
    if (out.empty()) return L"?";
    CharUpperBuffW(out.data(), (DWORD)out.size());
    return out;
}
