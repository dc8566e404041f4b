#include "platform/reading.h"

#include <fribidi.h>
#include <langinfo.h>

#include <algorithm>
#include <cwctype>
#include <numeric>

#include "platform/internal.h"

bool qv::readsPlainly(const std::wstring& text) {
    return std::all_of(text.begin(), text.end(), [](wchar_t c) {
        auto in = [c](wchar_t from, wchar_t to) { return c >= from && c <= to; };
        if (c < 0x590) return true; // Latin, Greek, Cyrillic, Armenian
        if (in(0x200E, 0x200F) || in(0x202A, 0x202E) || in(0x2066, 0x2069)) return false; // they turn letters around
        return in(0x1E00, 0x2BFF) || in(0xFE00, 0xFE0F) || in(0x1F000, 0x1FFFF) ||        // accents, marks, emoji
               in(0xAC00, 0xD7A3) || in(0x1100, 0x11FF) || in(0x3130, 0x318F);            // Korean has blanks
    });
}

static void readParagraph(const wchar_t* text, size_t count, bool code, qv::Sign* out) {
    std::wstring whole(text, count);
    for (wchar_t& c : whole) // each is to stay one character
        if (uint32_t(c) > 0x10FFFF || (c >= 0xD800 && c < 0xE000) || !c) c = 0xFFFD;
    const std::string bytes = qv::utf8(whole);
    PangoDirection direction = code ? PANGO_DIRECTION_LTR : PANGO_DIRECTION_WEAK_LTR;
    guint8* levels = pango_log2vis_get_embedding_levels(bytes.data(), int(bytes.size()), &direction);
    std::vector<PangoLogAttr> attrs(count + 1);
    pango_get_log_attrs(bytes.data(), int(bytes.size()), -1, pango_language_get_default(), attrs.data(),
                        int(attrs.size()));
    bool goesOn = false; // the letter before reaches out to the next one
    for (size_t i = 0; i <= count; i++) {
        const FriBidiJoiningType joins = i < count ? fribidi_get_joining_type(FriBidiChar(whole[i])) : 0;
        out[i] = {.level = i < count ? levels[i] : uint8_t(0),
                  .leftward = direction == PANGO_DIRECTION_RTL,
                  .letter = attrs[i].is_cursor_position != 0,
                  .breaks = attrs[i].is_line_break != 0,
                  .joined = goesOn && FRIBIDI_JOINS_RIGHT(joins)};
        if (!FRIBIDI_IS_JOIN_SKIPPED(joins)) goesOn = FRIBIDI_JOINS_LEFT(joins);
    }
    g_free(levels);
}

std::vector<qv::Sign> qv::signsOf(const std::wstring& text, bool code) {
    std::vector<Sign> all(text.size() + 1);
    for (size_t from = 0; from <= text.size();) {
        const size_t end = std::min(text.find(L'\n', from), text.size());
        readParagraph(text.data() + from, end - from, code, all.data() + from);
        from = end + 1;
    }
    return all;
}

std::string qv::sortKey(std::wstring name) {
    static const locale_t language = [] {
        const auto order = [](const char* of) { return newlocale(LC_COLLATE_MASK | LC_CTYPE_MASK, of, nullptr); };
        const locale_t own = order("");
        return own && !strcmp(nl_langinfo_l(CODESET, own), "UTF-8") ? own : order("C.UTF-8");
    }();
    for (wchar_t& c : name) c = wchar_t(towlower(wint_t(c))); // C.UTF-8 would have all capitals first
    const std::string text = qv::utf8(name);
    std::string key(4 * text.size() + 16, 0);
    const size_t length = strxfrm_l(key.data(), text.c_str(), key.size(), language);
    if (length >= key.size()) {
        key.resize(length + 1);
        strxfrm_l(key.data(), text.c_str(), key.size(), language);
    }
    key.resize(length);
    return key;
}

std::vector<size_t> qv::shownOrder(const std::vector<uint8_t>& levels) {
    std::vector<size_t> shown(levels.size());
    std::iota(shown.begin(), shown.end(), 0);
    for (int level = levels.empty() ? 0 : *std::max_element(levels.begin(), levels.end()); level > 0; level--) {
        auto deep = [&](size_t i) { return levels[i] >= level; };
        for (auto from = shown.begin(); (from = std::find_if(from, shown.end(), deep)) != shown.end();) {
            const auto to = std::find_if_not(from, shown.end(), deep);
            std::reverse(from, to);
            from = to;
        }
    }
    return shown;
}

std::wstring qv::directed(const std::wstring& text, uint8_t level) {
    return level ? (level % 2 ? L'\u202E' : L'\u202D') + text : text;
}
