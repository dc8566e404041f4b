#include "messages/composer/format.h"

#include "messages/composer/bar.h"
#include "messages/composer/emojipanel.h"
#include "ui/control.h"
#include "ui/ui.h"

bool g_fmtBubble = false;

struct FormatOpt {
    const wchar_t* glyph = L""; // shown on the button
    const wchar_t* before = L"";
    const wchar_t* after = L"";
    bool perLine = false;
};
static constexpr int FMT_COUNT = 7;
static const FormatOpt FMT_OPTS[FMT_COUNT] = {
    {L"B", L"**", L"**"},  {L"I", L"*", L"*"},   {L"U", L"__", L"__"},          {L"S", L"~~", L"~~"},
    {L"||", L"||", L"||"}, {L"</>", L"`", L"`"}, {L"\u201C", L"> ", L"", true},
};
static const wchar_t* const FMT_NAMES[FMT_COUNT] = {L"Bold",    L"Italic", L"Underline", L"Strikethrough",
                                                    L"Spoiler", L"Code",   L"Quote"};

static HWND control() { return g_f[FIELD_COMPOSER].hwnd; }

static void replaceRange(size_t from, size_t to, const std::wstring& text) {
    SendMessageW(control(), EM_SETSEL, from, LPARAM(to));
    SendMessageW(control(), EM_REPLACESEL, TRUE, LPARAM(text.c_str()));
}

static void selectedRange(size_t& from, size_t& to) {
    DWORD a = 0, b = 0;
    SendMessageW(control(), EM_GETSEL, WPARAM(&a), LPARAM(&b));
    from = std::min(a, b);
    to = std::max(a, b);
}

void composerWrap(std::wstring before, std::wstring after, bool perLine) {
    std::wstring text = ftext(FIELD_COMPOSER);
    size_t from, to;
    selectedRange(from, to);
    to = std::min(to, text.size());
    from = std::min(from, to);
    // Blanks around the chosen words stay outside: " word" in "~~" would not be struck out.
    if (const size_t first = text.find_first_not_of(L" \r\n", from); !perLine && first < to) {
        from = first;
        to = text.find_last_not_of(L" \r\n", to - 1) + 1;
    }
    // Several lines of code need a block: in single backticks, "# " and "- " at the start of a line are still markup.
    if (before == L"`" && text.find(L'\n', from) < to) {
        before = L"```\r\n";
        after = L"\r\n```";
        from = text.rfind(L'\n', from) + 1; // whole lines, with their indentation
        to = std::min(text.find(L'\r', to), text.size());
        const bool hasRoom = to - from >= before.size() + after.size();
        if (hasRoom && text.compare(from, before.size(), before) == 0 && text.substr(0, to).ends_with(after)) {
            from += before.size(); // the selection includes the marks of the block
            to -= after.size();
        }
    }
    std::wstring chosen = text.substr(from, to - from);
    if (perLine) {
        std::wstring out = before;
        for (wchar_t c : chosen) {
            out += c;
            if (c == L'\n') out += before;
        }
        replaceRange(from, to, out);
    } else {
        // A selection that has this markup already loses it.
        size_t stars = 0; // an even number of stars means bold, not italic
        while (stars < from && text[from - 1 - stars] == L'*') stars++;
        bool wrapped = from >= before.size() && text.compare(from - before.size(), before.size(), before) == 0 &&
                       text.compare(to, after.size(), after) == 0 && (before != L"*" || stars % 2);
        size_t start = wrapped ? from - before.size() : from + before.size();
        if (wrapped) replaceRange(start, to + after.size(), chosen);
        else replaceRange(from, to, before + chosen + after);
        SendMessageW(control(), EM_SETSEL, start, LPARAM(start + chosen.size()));
    }
    g_focusField = FIELD_COMPOSER;
    repaint();
}

// ---- the toolbar above the selection ----

void paintFmtBubble(RECT box, RECT area) {
    const int BUTTON = 34;
    size_t from, to;
    selectedRange(from, to);
    if (from == to || !g_f[FIELD_COMPOSER].placed) {
        g_fmtBubble = false;
        return;
    }
    LRESULT at = SendMessageW(control(), EM_POSFROMCHAR, from, 0);
    const RECT& field = g_f[FIELD_COMPOSER].editRect;
    int w = FMT_COUNT * px(BUTTON) + px(8), h = px(40);
    int x = std::clamp(int(field.left) + GET_X_LPARAM(at) - px(20), int(box.left),
                       std::max(int(box.left), int(box.right) - w));
    // Above the whole field, not just above the selected line: the field lies on top of everything that is painted.
    int y = std::max(int(field.top) - px(8) - h, int(area.top) + px(4));
    RECT bubble{x, y, x + w, y + h};
    shadow(bubble, 10 * g_dpi, px(14), 110);
    fillR(bubble, 10 * g_dpi, C.panel);
    strokeR(bubble, 10 * g_dpi, C.border);
    hit(bubble);
    for (int i = 0; i < FMT_COUNT; i++) {
        int bx = x + px(4) + i * px(BUTTON), by = y + px(4);
        RECT r{bx, by, bx + px(BUTTON), by + px(32)};
        float over = hovT(r);
        if (over > 0.01f) fillR(r, 7 * g_dpi, C.hover, BYTE(over * 255));
        COLORREF colour = mix(C.textDim, C.text, over);
        txt(FMT_OPTS[i].glyph, r, F[i ? FONT_LABEL : FONT_BODY_STRONG], colour, TEXT_CENTRE);
        // Underlines the "U", and strikes the "S" through.
        if (i == 2) fillRect({bx + px(12), r.bottom - px(9), bx + px(22), r.bottom - px(9) + 1}, colour);
        if (i == 3) fillRect({bx + px(11), (r.top + r.bottom) / 2, bx + px(23), (r.top + r.bottom) / 2 + 1}, colour);
        tip(r, FMT_NAMES[i]);
        hit(r, [i] { composerWrap(FMT_OPTS[i].before, FMT_OPTS[i].after, FMT_OPTS[i].perLine); });
    }
}

// ---- the context menu ----

void composerMenu(HWND field, POINT at) {
    const Ic glyphs[FMT_COUNT] = {Ic::Pencil, Ic::Pencil, Ic::Pencil,       Ic::Pencil,
                                  Ic::EyeOff, Ic::Hash,   Ic::MessageSquare};
    size_t from, to;
    selectedRange(from, to);
    std::vector<MenuItem> rows;
    if (from != to) {
        rows.push_back(menuHeader(L"Format"));
        for (int i = 0; i < FMT_COUNT; i++)
            rows.push_back(MI(FMT_NAMES[i], glyphs[i],
                              [i] { composerWrap(FMT_OPTS[i].before, FMT_OPTS[i].after, FMT_OPTS[i].perLine); }));
        rows.push_back(menuSeparator());
    }
    std::ranges::move(editRows(field, false), std::back_inserter(rows));
    rows.push_back(MI(L"Insert emoji", Ic::Smile, [] {
        POINT p;
        GetCursorPos(&p);
        openEmojiPanel({p.x, p.y, p.x + 1, p.y + 1}, insertEmoji, L"Emoji");
    }));
    openMenu(std::move(rows), at);
}
