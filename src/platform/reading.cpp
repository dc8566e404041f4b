#include "platform/reading.h"

#include <fribidi.h>
#include <langinfo.h>

#include <algorithm>
#include <cwctype>
#include <numeric>

#include "platform/edit_internal.h"

bool qv::readsPlainly(const std::wstring& text) {
    return std::all_of(text.begin(), text.end(), [](wchar_t c) {
        auto in = [c](wchar_t from, wchar_t to) { return c >= from && c <= to; };
        if (c < 0x590) return true; // Latin, Greek, Cyrillic, Armenian
        if (in(0x200E, 0x200F) || in(0x202A, 0x202E) || in(0x2066, 0x2069)) return false; // they change the direction
        return in(0x1E00, 0x2BFF) || in(0xFE00, 0xFE0F) || in(0x1F000, 0x1FFFF) ||        // accents, marks, emoji
               in(0xAC00, 0xD7A3) || in(0x1100, 0x11FF) || in(0x3130, 0x318F); // Korean has blanks between words
    });
}

static std::string bytesOf(std::wstring& text) {
    for (wchar_t& c : text) // replaces invalid characters, which pango would count differently
        if (uint32_t(c) > 0x10FFFF || (c >= 0xD800 && c < 0xE000) || !c) c = 0xFFFD;
    return qv::utf8(text);
}

static std::vector<PangoLogAttr> attrsOf(const std::string& bytes, size_t count) {
    std::vector<PangoLogAttr> attrs(count + 1);
    pango_get_log_attrs(bytes.data(), int(bytes.size()), -1, pango_language_get_default(), attrs.data(),
                        int(attrs.size()));
    return attrs;
}

static bool isKorean(wchar_t c) { return c >= 0xAC00 && c < 0xD7A4; }

static void readParagraph(const wchar_t* text, size_t count, PangoDirection direction, qv::Sign* out) {
    std::wstring whole(text, count);
    const std::string bytes = bytesOf(whole), line = bytes + '\n'; // the line feed gets the level of the paragraph
    guint8* levels = pango_log2vis_get_embedding_levels(line.data(), int(line.size()), &direction);
    const std::vector<PangoLogAttr> attrs = attrsOf(bytes, count);
    bool goesOn = false; // the letter before is joined to the next one
    for (size_t i = 0; i <= count; i++) {
        // Korean words stay whole, unlike Chinese and Japanese ones: there are blanks between them.
        const bool inWord = i && i < count && isKorean(whole[i - 1]) && isKorean(whole[i]);
        const FriBidiJoiningType joins = i < count ? fribidi_get_joining_type(FriBidiChar(whole[i])) : 0;
        out[i] = {.level = i < count ? levels[i] : uint8_t(0),
                  .leftward = levels[count] % 2 != 0,
                  .letter = attrs[i].is_cursor_position != 0,
                  .breaks = attrs[i].is_line_break && !inWord,
                  .joined = goesOn && FRIBIDI_JOINS_RIGHT(joins)};
        if (!FRIBIDI_IS_JOIN_SKIPPED(joins)) goesOn = FRIBIDI_JOINS_LEFT(joins);
    }
    g_free(levels);
}

std::vector<qv::Sign> qv::signsOf(const std::wstring& text, bool code, bool together) {
    std::vector<Sign> all(text.size() + 1);
    PangoDirection direction = code ? PANGO_DIRECTION_LTR : PANGO_DIRECTION_WEAK_LTR; // WEAK: the text decides
    for (size_t from = 0; from <= text.size();) {
        const size_t end = std::min(text.find(L'\n', from), text.size());
        readParagraph(text.data() + from, end - from, direction, all.data() + from);
        if (together) direction = all[from].leftward ? PANGO_DIRECTION_WEAK_RTL : PANGO_DIRECTION_WEAK_LTR;
        from = end + 1;
    }
    return all;
}

// ---- words ----

// An emoji is a word of its own. After a sign, 0xFE0F makes it an emoji, and 0x20E3 draws a key around it.
static bool isEmoji(const std::wstring& text, int at) {
    const auto followedBy = [&](wchar_t c) { return at + 1 < int(text.size()) && text[size_t(at) + 1] == c; };
    return at < int(text.size()) && (g_unichar_type(gunichar(text[size_t(at)])) == G_UNICODE_OTHER_SYMBOL ||
                                     followedBy(0xFE0F) || followedBy(0x20E3));
}

// Pango knows words in all scripts, but divides names such as file_name, and marks only the end of some in Japanese.
EditWord qv_wordAt(const std::wstring& text, const PangoLogAttr* attrs, int at) {
    const int last = int(text.size());
    const auto joins = [&](int i) { return i >= 0 && i < last && text[size_t(i)] == L'_'; };
    const bool letter = at < last && g_unichar_isalnum(gunichar(text[size_t(at)]));
    const bool start = attrs[at].is_word_start, end = attrs[at].is_word_end;
    // Where a word ends and a letter follows, the next word begins, even if pango doesn't mark it.
    EditWord word = {(start || end) && letter && !joins(at - 1), end && !joins(at)};
    if (joins(at)) word.begins = !joins(at - 1) && !end;  // "_" begins a word, unless it continues one
    if (joins(at - 1)) word.ends = !joins(at) && !letter; // after "_" the word ends, unless a letter follows
    if (!attrs[at].is_cursor_position) return word;
    int before = at - 1;
    while (before > 0 && !attrs[before].is_cursor_position) before--;
    word.begins |= isEmoji(text, at);
    word.ends |= before >= 0 && isEmoji(text, before);
    return word;
}

std::pair<size_t, size_t> qv::wordAround(const std::wstring& paragraph, size_t at) {
    std::wstring text = paragraph;
    const std::string bytes = bytesOf(text);
    const std::vector<PangoLogAttr> attrs = attrsOf(bytes, text.size());
    const int last = int(text.size()), place = std::min(int(at), last);
    const auto step = [&](int i, int by) {
        do i += by;
        while (i > 0 && i < last && !attrs[size_t(i)].is_cursor_position);
        return std::clamp(i, 0, last);
    };
    const auto word = [&](int i) { return qv_wordAt(text, attrs.data(), i); };
    int from = place, to = step(place, 1);
    while (from > 0 && !word(from).begins && !word(from).ends) from = step(from, -1);
    if (place == last || !word(from).begins) return {size_t(place), size_t(to)}; // between words: one sign
    while (to < last && !word(to).ends) to = step(to, 1);
    return {size_t(from), size_t(to)};
}

std::wstring qv::letterAt(const std::wstring& text, size_t at) {
    const auto alone = [&](size_t i) { return i >= text.size() || uint32_t(text[i]) < 0x300; }; // 0x300: first accent
    if (alone(at) && alone(at + 1)) return text.substr(at, 1);
    // In Hindi and most related scripts this sign joins two consonants. In Tamil it doesn't.
    const auto joins = [](wchar_t c) { return c >= 0x900 && c < 0xD80 && c % 0x80 == 0x4D && c != 0xBCD; };
    const std::vector<Sign> signs = signsOf(text);
    size_t end = at + 1;
    while (end < text.size() && text[end] != L' ' && (!signs[end].letter || joins(text[end - 1]))) end++;
    return text.substr(at, end - at);
}

// ---- searching and sorting ----

// Accents, the vowel signs of Hebrew and Arabic, the line that makes Arabic words longer, and invisible marks.
static bool isLeftOut(wchar_t c) {
    const auto in = [c](wchar_t from, wchar_t to) { return c >= from && c <= to; };
    return in(0x300, 0x36F) || (in(0x591, 0x5C7) && c != 0x5BE) || in(0x64B, 0x65F) || c == 0x670 || c == 0x640 ||
           in(0x200B, 0x200F) || in(0x2066, 0x2069);
}

std::wstring qv::searched(std::wstring text) {
    if (std::ranges::all_of(text, [](wchar_t c) { return uint32_t(c) < 0x80; })) { // quick for most user names
        for (wchar_t& c : text) c += c >= L'A' && c <= L'Z' ? L'a' - L'A' : 0; // in Turkish, towlower() makes an ı of I
        return text;
    }
    // Letters that people type for another one, each followed by that one. The last four pairs are Arabic and Persian.
    static const std::wstring_view PAIRS =
        L"\u0131i\u0111d\u0142l\u00F8oςσ\u0649\u064A\u06CC\u064A\u06A9\u0643\u0629\u0647";
    // The consonants that end a Korean syllable, from U+11A8 on, as those that begin one: while somebody types the next
    // syllable, its first letter is still the end of this one.
    static const wchar_t* const ENDS[] = {
        L"\u1100",       L"\u1101",       L"\u1100\u1109", L"\u1102",       L"\u1102\u110C", L"\u1102\u1112",
        L"\u1103",       L"\u1105",       L"\u1105\u1100", L"\u1105\u1106", L"\u1105\u1107", L"\u1105\u1109",
        L"\u1105\u1110", L"\u1105\u1111", L"\u1105\u1112", L"\u1106",       L"\u1107",       L"\u1107\u1109",
        L"\u1109",       L"\u110A",       L"\u110B",       L"\u110C",       L"\u110E",       L"\u110F",
        L"\u1110",       L"\u1111",       L"\u1112"};
    std::wstring letters;
    // Puts accents behind their letters, divides Korean syllables, and replaces the wide letters of Japanese keyboards.
    char* apart = g_utf8_normalize(bytesOf(text).c_str(), -1, G_NORMALIZE_NFKD);
    for (const wchar_t c : qv::wide(apart)) {
        if (isLeftOut(c)) continue;
        if (c >= 0x11A8 && c < 0x11A8 + wchar_t(std::size(ENDS))) {
            letters += ENDS[c - 0x11A8];
            continue;
        }
        letters += wchar_t(towlower(wint_t(c)));
        for (size_t i = 0; i < PAIRS.size(); i += 2)
            if (letters.back() == PAIRS[i]) letters.back() = PAIRS[i + 1];
    }
    g_free(apart);
    return letters;
}

static std::string keyOf(const std::string& text, locale_t language) {
    std::string key(4 * text.size() + 16, 0);
    const size_t length = strxfrm_l(key.data(), text.c_str(), key.size(), language);
    if (length >= key.size()) {
        key.resize(length + 1);
        strxfrm_l(key.data(), text.c_str(), key.size(), language);
    }
    key.resize(length);
    return key;
}

locale_t qv::userLanguage() {
    static const locale_t language = [] {
        const auto order = [](const char* of) { return newlocale(LC_COLLATE_MASK | LC_CTYPE_MASK, of, nullptr); };
        const locale_t own = order("");
        return own && !strcmp(nl_langinfo_l(CODESET, own), "UTF-8") ? own : order("C.UTF-8");
    }();
    return language;
}

std::string qv::sortKey(std::wstring name) {
    const locale_t language = userLanguage();
    for (wchar_t& c : name) c = wchar_t(towlower_l(wint_t(c), language)); // C.UTF-8 would put all capital letters first
    const std::string text = qv::utf8(name);
    // The order of a language may leave out other scripts: the English one has no Korean, the Japanese one no Arabic.
    // The key of such a letter has only small numbers. These names come last, in the order of their alphabet.
    const bool foreign = !name.empty() && name[0] >= 0x370 && iswalnum(wint_t(name[0])) &&
                         uint8_t(keyOf(qv::utf8(name.substr(0, 1)), language)[0]) < ' ';
    return foreign ? '\xFF' + text : keyOf(text, language);
}

wchar_t qv::asciiOf(wchar_t c) {
    const int digit = g_unichar_digit_value(gunichar(c));
    if (digit >= 0) return wchar_t(L'0' + digit);
    const bool blank = c == 0x3000 || c == 0xA0; // of Japanese keyboards, and of web pages
    return blank ? L' ' : c > 0xFF00 && c < 0xFF5F ? wchar_t(c - 0xFEE0) : c;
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
    return level ? (level % 2 ? L'\u202E' : L'\u202D') + text : text; // marks that force the direction
}
