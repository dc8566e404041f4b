// Finds emoji by name and names by emoji.
#include <algorithm>
#include <unordered_map>
#include <utility>

#include "base/text.h"
#include "messages/composer/emojis.h"
#include "platform/reading.h"

// Builds the table on the first call and keeps it. Its pointers lead into EMOJIS itself, so
// nothing needs to be freed. If two entries shared a name, the first would win, because emplace()
// doesn't overwrite. The name must match exactly and come without colons.
const EmojiDef* emojiByName(const std::string& name) {
    static const auto byName = [] {
        std::unordered_map<std::string, const EmojiDef*> map;
        for (const EmojiDef& e : EMOJIS) map.emplace(e.name, &e);
        return map;
    }();
    auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

// Removes the character that asks for the coloured form of an emoji. Not every program writes it.
static std::wstring withoutSelectors(std::wstring s) {
    std::erase(s, wchar_t(0xFE0F));
    return s;
}

// Table keys and the argument both lose the selector, so an emoji is found with or without it.
// Null if it has no name.
const char* emojiNameOf(const std::wstring& emoji) {
    static const auto byEmoji = [] {
        std::unordered_map<std::wstring, const char*> map;
        for (const EmojiDef& e : EMOJIS) map.emplace(withoutSelectors(W(e.emoji)), e.name);
        return map;
    }();
    std::wstring key = withoutSelectors(emoji);
    auto found = byEmoji.find(key);
    if (found == byEmoji.end()) {
        for (wchar_t tone = 0x1F3FB; tone <= 0x1F3FF; tone++) { // an emoji has one name for all skin tones
            size_t at = key.find(tone);
            if (at != std::wstring::npos) key.erase(at, 1);
        }
        found = byEmoji.find(key);
    }
    return found == byEmoji.end() ? nullptr : found->second;
}

std::vector<int> emojiMatches(const std::string& query, unsigned long limit) {
    const std::string wanted = U(qv::searched(W(query)));
    std::vector<std::pair<size_t, int>> ranked;
    for (int row = 0; row < EMOJI_COUNT; row++) {
        const std::string name = EMOJIS[row].name;
        size_t at = name.find(wanted);
        if (at == std::string::npos) continue;
        // The lowest key comes first: matches at the start of the name, then at the start of a
        // later word, then inside a word. Within a rank shorter names lead. For "heart", "heart"
        // gets 5, "heart_eyes" 10, "blue_heart" 1010 and "sweetheart" 2010.
        size_t rank = at == 0 ? 0 : name[at - 1] == '_' ? 1 : 2;
        ranked.emplace_back(rank * 1000 + name.size(), row);
    }
    std::sort(ranked.begin(), ranked.end());
    std::vector<int> rows;
    for (const auto& [key, row] : ranked) {
        if (rows.size() >= limit) break;
        rows.push_back(row);
    }
    return rows;
}
