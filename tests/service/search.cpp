// The syntax of the message search: words, "quoted words" and filters such as from:tovi or has:image.
#include "requests.h"

#include <ctime>

namespace standin {

// Splits a query into words and walks one channel's messages from the last entry back, keeping
// those that match every word. findMessages lowercases the query, lets an in: word replace the
// channel, and asks matches about each message; matches passes has: to contains and dates to
// dayOf. A word with an unknown filter name is searched as plain text, colon included. The results
// point into the channel's own messages, so they are valid only while those messages stay.
static std::vector<std::string> wordsOf(const std::string& query) {
    std::vector<std::string> words(1);
    bool quoted = false;
    for (char c : query) {
        // The quote itself is dropped, so from:"anna lee" becomes the single word from:anna lee. A
        // quote that is never closed runs to the end of the query.
        if (c == '"') quoted = !quoted;
        else if (c == ' ' && !quoted) words.emplace_back();
        else words.back() += c;
    }
    // Repeated spaces leave empty words, and an empty word would be found in every message.
    std::erase(words, "");
    return words;
}

static bool endsWith(const std::string& text, std::initializer_list<const char*> endings) {
    for (std::string ending : endings)
        if (text.size() >= ending.size() && text.compare(text.size() - ending.size(), ending.size(), ending) == 0)
            return true;
    return false;
}

static bool contains(const Message& m, const std::string& what) {
    bool link = m.content.find("https://") != std::string::npos || m.content.find("http://") != std::string::npos;
    if (what == "link") return link;
    if (what == "gif" && link && endsWith(m.content, {".gif"})) return true;
    for (const Attachment& a : m.files) {
        std::string name = lower(a.name);
        bool voice = name.rfind("voice-message", 0) == 0;
        // For "file" any attachment will do. A name such as voice-message-1.ogg answers has:voice
        // but not has:audio, and a .gif answers both has:gif and has:image.
        if (what == "file" || (what == "voice" && voice) || (what == "gif" && endsWith(name, {".gif"}))) return true;
        if (what == "image" && endsWith(name, {".png", ".jpg", ".jpeg", ".gif", ".bmp", ".webp"})) return true;
        if (what == "video" && endsWith(name, {".mp4", ".webm", ".mov", ".mkv"})) return true;
        if (what == "audio" && !voice && endsWith(name, {".ogg", ".mp3", ".wav", ".flac", ".opus", ".m4a"}))
            return true;
    }
    return false;
}

// Returns the first second of a date such as 2026-11-13, or -1 if it isn't one.
static Id dayOf(const std::string& text) {
    tm date{};
    // strptime returns the first character it didn't use, so 2026-11-13x is refused. The -1 below
    // lets mktime work out daylight saving for that day.
    const char* end = strptime(text.c_str(), "%Y-%m-%d", &date);
    date.tm_isdst = -1;
    return end && !*end ? Id(mktime(&date)) : -1;
}

static bool matches(World& w, const Message& m, const std::string& word) {
    size_t colon = word.find(':');
    // Without a colon both parts stay empty, no filter applies, and the word reaches the text
    // search at the end.
    std::string filter = colon == std::string::npos ? "" : word.substr(0, colon);
    std::string value = colon == std::string::npos ? "" : word.substr(colon + 1);
    if (!value.empty() && value[0] == '@') value.erase(0, 1);
    Id second = m.ts / 1000, day = dayOf(value);
    if (filter == "in") return true; // the caller has already chosen the channel
    if (filter == "from") {
        Account* a = w.account(m.uid);
        return a && (lower(a->name) == value || lower(a->display) == value);
    }
    if (filter == "has") return contains(m, value);
    if (filter == "mentions") return lower(m.content).find("@" + value) != std::string::npos;
    if (filter == "pinned") return m.pinned == (value == "yes");
    if (filter == "before") return day >= 0 && second < day;
    // Counting a day as 86400 seconds, after:2026-11-13 begins with the 14th and before: ends with
    // the 12th; on: is the day between. A day of -1 fails all three.
    if (filter == "after") return day >= 0 && second >= day + 86400;
    if (filter == "on") return day >= 0 && second >= day && second < day + 86400;
    return lower(m.content).find(word) != std::string::npos;
}

std::vector<const Message*> findMessages(World& w, const Channel& asked, Id viewer, const std::string& query,
                                         size_t most, bool& more) {
    std::vector<std::string> words = wordsOf(lower(query));
    const Channel* where = &asked;
    // Only a channel whose history the viewer may read can replace the one asked for, and the last
    // match wins. The rights to `asked` itself are not checked here, so the caller has to do that.
    for (const std::string& word : words)
        if (word.rfind("in:", 0) == 0)
            for (Channel* c : w.channelsOf(asked.gid))
                if (lower(c->name) == word.substr(word[3] == '#' ? 4 : 3) && w.perms(*c, viewer) & HISTORY) where = c;
    std::vector<const Message*> found;
    for (auto it = where->messages.rbegin(); it != where->messages.rend() && !words.empty(); ++it) {
        bool fits = !it->second.kind;
        for (const std::string& word : words) fits = fits && matches(w, it->second, word);
        if (!fits) continue;
        // Set only when a match is found: with `most` at 25, the 26th match turns it true and
        // isn't returned. Without any match it is left untouched, so the caller must initialise
        // it.
        more = found.size() == most;
        if (more) break;
        found.push_back(&it->second);
    }
    return found;
}

} // namespace standin
