#include "messages/composer/format.h"

#include "messages/composer/bar.h"
#include "messages/composer/emojipanel.h"
#include "ui/control.h"
#include "ui/ui.h"

bool g_fmtBubble = false;

static const struct FormatOpt {
    const wchar_t *name, *glyph; // `glyph`: on the button above the selection
    Ic icon;                     // in the context menu
    const wchar_t* marks;        // on both sides of the text, or in front of each line
    bool perLine = false;
} FMT_OPTS[] = {
    {L"Bold", L"B", Ic::Pencil, L"**"},
    {L"Italic", L"I", Ic::Pencil, L"*"},
    {L"Underline", L"U", Ic::Pencil, L"__"},
    {L"Strikethrough", L"S", Ic::Pencil, L"~~"},
    {L"Spoiler", L"||", Ic::EyeOff, L"||"},
    {L"Code", L"</>", Ic::Hash, L"`"},
    {L"Quote", L"\u201C", Ic::MessageSquare, L"> ", true},
};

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
    int w = int(std::size(FMT_OPTS)) * px(BUTTON) + px(8), h = px(40);
    int x = std::clamp(int(field.left) + GET_X_LPARAM(at) - px(20), int(box.left),
                       std::max(int(box.left), int(box.right) - w));
    // Above the whole field, not just above the selected line: the field lies on top of everything that is painted.
    int y = std::max(int(field.top) - px(8) - h, int(area.top) + px(4));
    RECT bubble{x, y, x + w, y + h};
    shadow(bubble, 10 * g_dpi, px(14), 110);
    fillR(bubble, 10 * g_dpi, C.panel);
    strokeR(bubble, 10 * g_dpi, C.border);
    hit(bubble);
    RECT r{x + px(4), y + px(4), x + px(4) + px(BUTTON), y + px(4) + px(32)};
    for (const FormatOpt& f : FMT_OPTS) {
        float over = hovT(r);
        if (over > 0.01f) fillR(r, 7 * g_dpi, C.hover, BYTE(over * 255));
        COLORREF colour = mix(C.textDim, C.text, over);
        txt(f.glyph, r, F[*f.glyph == L'B' ? FONT_BODY_STRONG : FONT_LABEL], colour, TEXT_CENTRE);
        const int under = r.bottom - px(9), middle = (r.top + r.bottom) / 2;
        if (*f.glyph == L'U') fillRect({r.left + px(12), under, r.left + px(22), under + 1}, colour);
        if (*f.glyph == L'S') fillRect({r.left + px(11), middle, r.left + px(23), middle + 1}, colour);
        tip(r, f.name);
        hit(r, [f] { composerWrap(f.marks, f.marks, f.perLine); });
        OffsetRect(&r, px(BUTTON), 0);
    }
}

// ---- the context menu ----

void composerMenu(HWND field, POINT at) {
    size_t from, to;
    selectedRange(from, to);
    std::vector<MenuItem> rows;
    if (from != to) {
        rows.push_back(menuHeader(L"Format"));
        for (const FormatOpt& f : FMT_OPTS)
            rows.push_back(MI(f.name, f.icon, [f] { composerWrap(f.marks, f.marks, f.perLine); }));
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
