/*
 * Checks how emoji are found in wide strings, how their pictures are named, how a pack of pictures
 * is read, and where text with emoji lands when it is drawn. The pack tests build their bytes with
 * packOf and pass them through read, which copies the outcome into a map that can be compared as a
 * whole. The layout tests draw with txt on a Canvas and look for pixels that differ in colour from
 * the text or the ground, so they depend on the emoji being drawn in colour.
 */
#include "ui/text.h"

#include <gtest/gtest.h>

#include "ui/canvas.h"
#include "ui/draw.h"
#include "ui/theme.h"

// Lengths count wchar_t units, and 0 means that no emoji begins at that position. A code point is
// one unit here, so thumbs up has length 1, but 2 when it is given as two surrogates. The family
// has three people and two joiners, which makes 5. Of three flag letters the first two form a
// pair, and the third, asked for at position 2, stands alone with length 1.
TEST(Emoji, SequencesEndWhereTheNextCharacterBegins) {
    const struct {
        const char* what;
        std::wstring text;
        size_t at, length;
    } cases[] = {
        {"a letter", L"a", 0, 0},
        {"thumbs up", L"\U0001F44D", 0, 1},
        {"with a skin tone", L"\U0001F44D\U0001F3FD!", 0, 2},
        {"as surrogates", {(wchar_t)0xD83D, (wchar_t)0xDC4D, L'!'}, 0, 2},
        {"a digit", L"1", 0, 0},
        {"a keycap", L"1\uFE0F\u20E3", 0, 3},
        {"a keycap without the selector", L"#\u20E3", 0, 2},
        {"a letter unless told otherwise", L"\u00A9", 0, 0},
        {"told otherwise", L"\u00A9\uFE0F", 0, 2},
        {"an arrow", L"\u2194", 0, 0},
        {"the sun", L"\u2600", 0, 1},
        {"no emoji: a sharp", L"\u266F", 0, 0},
        {"a boxed letter", L"\U0001F137", 0, 0},
        {"a star", L"\u2B50", 0, 1},
        {"a hexagon", L"\u2B22", 0, 0},
        {"a flag", L"\U0001F1E9\U0001F1EA\U0001F1EB", 0, 2},
        {"half a flag", L"\U0001F1E9\U0001F1EA\U0001F1EB", 2, 1},
        {"a family", L"\U0001F468\u200D\U0001F469\u200D\U0001F467 x", 0, 5},
        {"an eye in a bubble", L"\U0001F441\uFE0F\u200D\U0001F5E8\uFE0F", 0, 5},
        {"a joiner with nothing to join", L"\U0001F44D\u200D", 0, 1},
        {"a joiner before a letter", L"\U0001F44D\u200Da", 0, 1},
        {"a flag of tags", L"\U0001F3F4\U000E0067\U000E0062\U000E007F.", 0, 4},
        {"past the end", L"", 0, 0},
    };
    for (const auto& c : cases) EXPECT_EQ(emojiLen(c.text, c.at), c.length) << c.what;
}

// The names are hexadecimal code points joined by hyphens. The selector FE0F is dropped after a
// single character, but stays in a sequence with a joiner.
TEST(Emoji, PackEntriesAreNamedByCodePoints) {
    EXPECT_EQ(emojiName(L"\U0001F44D"), "1f44d");
    EXPECT_EQ(emojiName(L"\U0001F1E9\U0001F1EA"), "1f1e9-1f1ea");
    EXPECT_EQ(emojiName(L"\u2764\uFE0F"), "2764");
    EXPECT_EQ(emojiName(L"\U0001F441\uFE0F\u200D\U0001F5E8\uFE0F"), "1f441-fe0f-200d-1f5e8-fe0f");
}

// Builds a pack: the magic, the number of entries, one table row per entry with name, offset and
// size, then all pictures. Offsets count from the first picture, not from the start of the pack.
// With 64-byte names a row has 72 bytes.
static std::string packOf(const char* magic, size_t nameSize,
                          std::vector<std::pair<std::string, std::string>> entries) {
    // Lowest byte first, whatever the machine's byte order: 258 becomes 2, 1, 0, 0.
    auto number = [](unsigned n) { return std::string{(char)n, (char)(n >> 8), (char)(n >> 16), (char)(n >> 24)}; };
    std::string table = magic + number((unsigned)entries.size()), pictures;
    for (auto& [name, picture] : entries) {
        std::string field = name;
        // Fills a short name with zeros and would cut a longer one.
        field.resize(nameSize);
        table += field + number((unsigned)pictures.size()) + number((unsigned)picture.size());
        pictures += picture;
    }
    return table + pictures;
}

static std::map<std::string, std::string> read(const std::string& pack) {
    // Exactly as long as the pack, so that the sanitizer notices the first byte read past its end.
    std::vector<unsigned char> bytes(pack.begin(), pack.end());
    std::map<std::string, std::string> found;
    for (auto& [name, entry] : readEmojiPack(bytes.data(), bytes.size()))
        found[name] = std::string(entry.data, entry.data + entry.size);
    return found;
}

TEST(Emoji, PackIsReadInBothVersionsAndAnyLength) {
    std::string full(32, 'f'); // a name that fills its field has no zero at the end
    using Entries = std::map<std::string, std::string>;
    EXPECT_EQ(read(packOf("QEMJ", 32, {{full, "one"}, {"b", "two"}})), (Entries{{full, "one"}, {"b", "two"}}));
    // The name "a" occurs twice, and the later entry must win.
    std::string pack = packOf("QEM2", 64, {{"a", "one"}, {"a", "later"}, {"c", "three"}});
    EXPECT_EQ(read(pack), (Entries{{"a", "later"}, {"c", "three"}}));
    // Only the entry whose picture reaches beyond the end is dropped; those before it stay usable.
    EXPECT_EQ(read(pack.substr(0, pack.size() - 1)), (Entries{{"a", "later"}})) << "cut off: the last picture is lost";
    EXPECT_EQ(read(packOf("QEM3", 64, {{"a", "one"}})), Entries{});
    // The results don't matter in this loop and the next: no length and no damaged byte may lead
    // to a read outside the buffer.
    for (size_t n = 0; n < pack.size(); n++) read(pack.substr(0, n));
    // Starts behind the magic, since a pack with an unknown magic yields nothing, as QEM3 shows
    // above.
    for (size_t i = 4; i < pack.size(); i++) { // sizes and offsets of every kind, up to those that overflow
        std::string broken = pack;
        broken[i] = '\xFF';
        read(broken);
    }
}

// A long word and a short one around an emoji. Only the emoji is coloured, so its position can be measured.
TEST(Emoji, WordsAroundAnEmojiStandInReadingOrder) {
    HFONT font = CreateFontW(-20, 400, L"Segoe UI");
    const std::wstring hebrew = L"\u05E9\u05DC\u05D5\u05DD \u05DC\u05DB\u05D5\u05DC\u05DB\u05DD",
                       face = L" \U0001F600 ";
    // The second text is what should stand to the left of the emoji on the screen. A line that
    // begins with Hebrew runs from right to left, so there the short word that follows the emoji
    // is the one on its left.
    const struct {
        std::wstring text, leftOfIt;
    } cases[] = {
        {hebrew + face + L"\u05D0", L"\u05D0 "},
        {hebrew + face + L"(a)!", L"!(a) "},
        {L"a" + face + hebrew, L"a "},
        {L"a " + hebrew + face + L"\u05D0 b", L"a \u05D0 "},
    };
    for (const auto& c : cases) {
        Canvas canvas(500, 30);
        txt(c.text, {0, 0, 500, 30}, font, 0);
        int x = 0;
        // White, black and the greys between them have equal red and blue, so the first column
        // where they differ is the emoji's left edge. The words on its two sides differ so much in
        // width that a wrong order misses by far more than 4 pixels.
        auto grey = [&] { return GetRValue(canvas.at(x, 15)) == GetBValue(canvas.at(x, 15)); };
        while (x < 499 && grey()) x++;
        EXPECT_NEAR(x, textSize(font, c.leftOfIt), 4) << qv::utf8(c.text);
    }
    DeleteObject(font);
}

TEST(Emoji, ALineWithoutLettersBeginsLikeTheOneBefore) {
    HFONT font = CreateFontW(-20, 400, L"Segoe UI");
    const int line = lineHeight(font);
    // The emoji has no direction of its own, so the second line must take the one of the first: to
    // the right after Hebrew, to the left after "hello".
    for (const auto& [first, atRight] : {std::pair(L"שלום", true), std::pair(L"hello", false)}) {
        Canvas canvas(300, 3 * line);
        txt(first + std::wstring(L"\n\U0001F600"), {0, 0, 300, 3 * line}, font, 0, DT_WORDBREAK);
        // Both halves of the second line are checked, so an emoji that isn't drawn at all fails
        // too.
        EXPECT_EQ(canvas.others({0, line, 150, 2 * line}, 0xFFFFFF) == 0, atRight);
        EXPECT_EQ(canvas.others({150, line, 300, 2 * line}, 0xFFFFFF) == 0, !atRight);
    }
    DeleteObject(font);
}
