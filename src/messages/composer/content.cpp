#include "messages/composer/content.h"

#include <algorithm>
#include <cwctype>

#include "base/text.h"
#include "messages/composer/emojis.h"
#include "platform/edit_code.h"
#include "store/chanrefs.h"
#include "store/markup.h"
#include "ui/fields.h"

static HWND control() { return g_f[FIELD_COMPOSER].hwnd; }

// ---- channels ----

void showContent(const std::wstring& content) {
    const std::vector<bool> verbatim = rtVerbatim(content);
    std::wstring text;
    std::vector<EditRun> links;
    for (size_t i = 0; i < content.size();) {
        long long id = 0;
        if (const size_t length = verbatim[i] ? 0 : chanTokenAt(content, i, id)) {
            const int start = int(text.size());
            text += chanLinkText(id);
            links.push_back({.start = start, .end = int(text.size()), .thing = id});
            i += length;
        } else {
            if (content[i] == L'\n') text += L'\r'; // lines of the field end with both
            text += content[i++];
        }
    }
    fset(FIELD_COMPOSER, text);
    editSetRuns(control(), std::move(links));
}

void insertChannel(long long cid) {
    const std::wstring link = chanLinkText(cid);
    DWORD start = 0;
    SendMessageW(control(), EM_GETSEL, WPARAM(&start), 0);
    SendMessageW(control(), EM_REPLACESEL, TRUE, LPARAM((link + L" ").c_str()));
    std::vector<EditRun> links = editRuns(control());
    links.push_back({.start = int(start), .end = int(start + link.size()), .thing = cid});
    editSetRuns(control(), std::move(links));
}

std::string composerContent() {
    std::wstring text = ftext(FIELD_COMPOSER);
    const std::vector<bool> verbatim = rtVerbatim(text);
    std::vector<EditRun> links = editRuns(control());
    std::ranges::sort(links, std::greater(), &EditRun::start); // from the end, so that the other positions stay valid
    for (const EditRun& link : links) {
        const size_t start = size_t(link.start), length = size_t(link.end - link.start);
        const bool whole =
            size_t(link.end) <= text.size() && text.compare(start, length, chanLinkText(link.thing)) == 0;
        if (whole && !verbatim[start] && chanNameEnds(text, start + length))
            text.replace(start, length, L"<#" + std::to_wstring(link.thing) + L">");
    }
    std::erase(text, L'\r');
    return U(text);
}

// ---- short codes ----

// Returns the emoji of the short code that begins with the colon at `at`. `end`: position of the second colon.
static const EmojiDef* shortCodeAt(const std::wstring& text, size_t at, size_t& end) {
    const size_t LONGEST = 32;
    end = at < text.size() && text[at] == L':' ? text.find(L':', at + 1) : text.npos;
    return end == text.npos || end - at - 1 > LONGEST ? nullptr : emojiByName(U(text.substr(at + 1, end - at - 1)));
}

// True for characters that a short code must not touch, because times, paths and code contain colons, too. Letters of
// scripts without spaces between words don't occur there.
static bool touches(wchar_t c) { return c == L':' || (c < 0x590 && iswalnum(wint_t(c))); }

std::string replaceShortCodes(const std::string& given) {
    const std::wstring text = W(given);
    const std::vector<bool> verbatim = rtVerbatim(text);
    std::wstring out;
    for (size_t i = 0; i < text.size();) {
        std::wstring emoji; // several may follow each other
        size_t after = i, end = 0;
        while (const EmojiDef* e = verbatim[after] ? nullptr : shortCodeAt(text, after, end)) {
            emoji += W(e->emoji);
            after = end + 1;
        }
        const bool alone = (!i || !touches(text[i - 1])) && (after == text.size() || !touches(text[after]));
        if (emoji.empty() || !alone) {
            out += text[i++];
            continue;
        }
        out += emoji;
        i = after;
    }
    return U(out);
}

std::string contentToSend(long long gid) {
    const std::wstring text = W(replaceShortCodes(trim(composerContent())));
    return U(chanNamesToTokens(gid, text, rtVerbatim(text)));
}
