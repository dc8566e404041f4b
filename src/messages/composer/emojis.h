// The emoji table, and looking up emoji by name or names by emoji.
// Called by the pickers, completion, sending, the message list, and the tool that packs the pictures. Any thread.
#pragma once
#include <string>
#include <vector>

struct EmojiDef {
    const char* name;  // short code, such as "thumbsup"
    const char* emoji; // UTF-8; some end with U+FE0F
    long long cat;     // 0 to 7; the rows are sorted by it
};
constexpr int EMOJI_COUNT = 374;
extern const EmojiDef EMOJIS[EMOJI_COUNT];

const EmojiDef* emojiByName(const std::string& name); // exact match; null if there is none

// Ignores U+FE0F, and a skin tone if necessary. Null if there is none.
const char* emojiNameOf(const std::wstring& emoji);

// Rows whose name contains the query: first names that begin with it, then those with such a word; short ones first.
std::vector<int> emojiMatches(const std::string& query, unsigned long limit);
