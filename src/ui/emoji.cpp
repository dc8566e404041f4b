// What counts as an emoji, and the picture for each: from the pack beside the program, else from the system's font.
#include "ui/draw.h"
#include "ui/text.h"
#include "ui/theme.h"

std::map<std::pair<std::wstring, int>, std::unique_ptr<Gdiplus::Bitmap>> g_emojiCache;

// ---- sequences ----

constexpr unsigned JOINER = 0x200D, AS_PICTURE = 0xFE0F, KEYCAP = 0x20E3;

static bool within(unsigned cp, unsigned first, unsigned last) { return cp >= first && cp <= last; }

unsigned cpAt(const std::wstring& s, size_t i, int& len) {
    unsigned cp = (unsigned)s[i];
    bool pair = within(cp, 0xD800, 0xDBFF) && i + 1 < s.size() && within((unsigned)s[i + 1], 0xDC00, 0xDFFF);
    len = pair ? 2 : 1;
    return pair ? 0x10000 + ((cp - 0xD800) << 10) + ((unsigned)s[i + 1] - 0xDC00) : cp;
}

// True for emoji, and for other signs between them.
static bool emojiBase(unsigned cp) {
    static const unsigned ranges[][2] = {
        {0xA9, 0xA9},       {0xAE, 0xAE},       {0x203C, 0x203C},   {0x2049, 0x2049},   {0x2122, 0x2122},
        {0x2194, 0x21AA},   {0x231A, 0x231B},   {0x2328, 0x2328},   {0x23E9, 0x23F3},   {0x23F8, 0x23FA},
        {0x2600, 0x27BF},   {0x2934, 0x2935},   {0x2B05, 0x2B07},   {0x2B1B, 0x2B1C},   {0x2B50, 0x2B50},
        {0x2B55, 0x2B55},   {0x3030, 0x3030},   {0x303D, 0x303D},   {0x3297, 0x3297},   {0x3299, 0x3299},
        {0x1F004, 0x1F004}, {0x1F0CF, 0x1F0CF}, {0x1F170, 0x1F171}, {0x1F17E, 0x1F17F}, {0x1F18E, 0x1F18E},
        {0x1F191, 0x1F19A}, {0x1F1E6, 0x1F6FF}, {0x1F7E0, 0x1F7F0}, {0x1F90C, 0x1F9FF}, {0x1FA70, 0x1FAFF}};
    for (auto& [first, last] : ranges)
        if (cp <= last) return cp >= first;
    return false;
}

// These are shown as letters unless a modifier follows: ↔ and ™, and the ★ and ♪ that many put between words.
static bool textByDefault(unsigned base) {
    static const wchar_t PICTURES[] = // from U+2600 to U+27BF, where most signs are letters
        L"☀☁☂☃☄☎☑☔☕☘☝☠☢☣☦☪☮☯☸☹☺♀♂♈♉♊♋♌♍♎♏♐♑♒♓♟♠♣♥♦♨♻♾♿⚒⚓⚔⚕⚖⚗⚙⚛⚜⚠⚡⚧⚪⚫⚰⚱⚽⚾⛄⛅⛈⛎⛏⛑⛓⛔⛩⛪⛰⛱⛲⛳⛴⛵⛷⛸⛹⛺⛽"
        L"✂✅✈✉✊✋✌✍✏✒✔✖✝✡✨✳✴❄❇❌❎❓❔❕❗❣❤➕➖➗➡➰➿";
    return base <= 0x21AA || within(base, 0x2934, 0x2935) ||
           (within(base, 0x2600, 0x27BF) && !std::wcschr(PICTURES, wchar_t(base)));
}

static bool isModifier(unsigned cp) { // ranges: skin tones; tags, as in the flag of Scotland
    return cp == AS_PICTURE || cp == KEYCAP || within(cp, 0x1F3FB, 0x1F3FF) || within(cp, 0xE0020, 0xE007F);
}

static bool isRegional(unsigned cp) { return within(cp, 0x1F1E6, 0x1F1FF); }

size_t emojiLen(const std::wstring& s, size_t i) {
    if (i >= s.size()) return 0;
    auto is = [&s](size_t at, unsigned cp) { return at < s.size() && (unsigned)s[at] == cp; };
    int len = 0;
    unsigned base = cpAt(s, i, len);
    if (base == '#' || base == '*' || within(base, '0', '9')) {
        size_t cap = is(i + 1, AS_PICTURE) ? i + 2 : i + 1;
        return is(cap, KEYCAP) ? cap + 1 - i : 0;
    }
    if (!emojiBase(base)) return 0;

    size_t end = i + len;
    if (isRegional(base)) { // two of them are a flag
        if (end < s.size() && isRegional(cpAt(s, end, len))) end += len;
        return end - i;
    }
    bool modifierDue = textByDefault(base);
    for (;;) {
        size_t before = end;
        while (end < s.size() && isModifier(cpAt(s, end, len))) end += len;
        if (modifierDue && end == before) return 0;
        modifierDue = false;
        if (!is(end, JOINER) || end + 1 >= s.size() || !emojiBase(cpAt(s, end + 1, len))) return end - i;
        end += 1 + len;
    }
}

bool hasEmoji(const std::wstring& s) {
    for (size_t i = 0; i < s.size(); i++)
        if (emojiLen(s, i)) return true;
    return false;
}

// ---- the pack ----

// The format: magic, number of entries, table of entries (name, offset, length), pictures.
std::map<std::string, EmojiEntry> readEmojiPack(const unsigned char* data, size_t size) {
    std::map<std::string, EmojiEntry> entries;
    if (!data || size < 8) return entries;
    auto number = [data](size_t at) {
        return data[at] | (unsigned)data[at + 1] << 8 | (unsigned)data[at + 2] << 16 | (unsigned)data[at + 3] << 24;
    };
    size_t nameSize = !memcmp(data, "QEM2", 4) ? 64 : !memcmp(data, "QEMJ", 4) ? 32 : 0; // two versions; 0: no pack
    unsigned long long count = number(4), pictures = 8 + count * (nameSize + 8);
    if (!nameSize || pictures > size) return entries;
    for (size_t at = 8; at < pictures; at += nameSize + 8) {
        auto name = reinterpret_cast<const char*>(data + at);
        unsigned long long begin = pictures + number(at + nameSize), length = number(at + nameSize + 4);
        if (begin + length <= size)
            entries[std::string(name, strnlen(name, nameSize))] = {data + begin, (unsigned)length};
    }
    return entries;
}

std::string emojiName(const std::wstring& sequence) {
    bool joined = sequence.find((wchar_t)JOINER) != std::wstring::npos;
    std::string name;
    int len = 0;
    for (size_t i = 0; i < sequence.size(); i += len) {
        unsigned cp = cpAt(sequence, i, len);
        if (cp == AS_PICTURE && !joined) continue; // in the pack only the names of joined sequences contain it
        char hex[12];
        snprintf(hex, sizeof hex, name.empty() ? "%x" : "-%x", cp);
        name += hex;
    }
    return name;
}

// ---- pictures ----

static std::unique_ptr<Gdiplus::Bitmap> artOf(const std::string& name) {
    static const auto& file = *new std::string(qv::installedFile("emoji.pack"));
    static const auto& pack = *new std::map(readEmojiPack((const unsigned char*)file.data(), file.size()));
    auto entry = pack.find(name);
    if (entry == pack.end()) return nullptr;
    return std::unique_ptr<Gdiplus::Bitmap>(bitmapFromBytes({(const char*)entry->second.data, entry->second.size}));
}

static std::unique_ptr<Gdiplus::Bitmap> scaled(Gdiplus::Bitmap* art, int size, bool tinted) {
    auto picture = std::make_unique<Gdiplus::Bitmap>(size, size, Gdiplus::PixelFormat32bppPARGB);
    Gdiplus::Graphics graphics(picture.get());
    const Gdiplus::SolidBrush ink(argb(255, C.text)); // for pictures of which only the shape is used
    graphics.DrawImage(art, {0, 0, float(size), float(size)}, {0, 0, float(art->GetWidth()), float(art->GetHeight())},
                       1, tinted ? &ink : nullptr);
    return picture;
}

Gdiplus::Bitmap* emojiBitmap(const std::wstring& sequence, int size) {
    auto key = std::make_pair(sequence, size);
    auto cached = g_emojiCache.find(key);
    if (cached != g_emojiCache.end()) return cached->second.get();

    // Symbols of a single colour are drawn in the colour of the theme's text.
    static const std::set<std::string> signs = {"a9",   "ae",   "2122", "2714", "2716",
                                                "2795", "2796", "2797", "3030", "27b0"};
    std::string name = emojiName(sequence);
    const std::unique_ptr<Gdiplus::Bitmap> art = artOf(name);
    std::unique_ptr<Gdiplus::Bitmap> picture =
        art ? scaled(art.get(), size, signs.count(name))
            : std::unique_ptr<Gdiplus::Bitmap>(qv::emojiBitmap(sequence, size, C.text));
    return (g_emojiCache[std::move(key)] = std::move(picture)).get();
}
