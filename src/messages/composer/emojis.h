// The emoji table, and finding an emoji by its name or a name by its emoji.
// Called by pickers, completion, sending, message texts, and the tool that packs the pictures.
// Any thread; constant data without drawing.
#pragma once
#include <string>
#include <vector>

struct EmojiDef {
    const char* name;  // short code: "thumbs up" is "thumbsup"
    const char* emoji; // UTF-8; some end with U+FE0F
    long long cat;     // 0 to 7; the rows are grouped by it
};
constexpr int EMOJI_COUNT = 374;
extern const EmojiDef EMOJIS[EMOJI_COUNT];

const EmojiDef* emojiByName(const std::string& name); // exact; null for none

// The name of an emoji as it stands in a text: without regard to U+FE0F, a skin tone dropped if need be. Null for none.
const char* emojiNameOf(const std::wstring& emoji);

// Rows whose name holds the query, best first: at the start, after "_", elsewhere; shorter names first.
std::vector<int> emojiMatches(const std::string& query, unsigned long limit);
