/*
 * Recognises invite links and GIF addresses by their hosts, and flattens markup into one line.
 * inviteFind() does the search, and inviteCodeIn() keeps only the code. plainPreview() asks
 * isGif() first, then has the markup split into blocks and runs and joins their texts;
 * messageLine() uses the result and falls back to the number of files if it is empty.
 */
#include "store/plain.h"

#include <algorithm>

#include "base/text.h"
#include "net/session.h"
#include "platform/reading.h"
#include "store/markup.h"

// ---- invite links ----

static const size_t CODE_MIN = 4, CODE_MAX = 32;

// Written out instead of isalnum(), which depends on the locale and is undefined for negative
// values, such as bytes of UTF-8 letters where char is signed.
static bool isCodeChar(char c) { return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

static size_t codeLength(const std::string& text, size_t pos) {
    size_t n = 0;
    while (n < CODE_MAX && pos + n < text.size() && isCodeChar(text[pos + n])) n++;
    return n;
}

bool inviteFind(const std::string& text, size_t& pos, size_t& len, std::string& code) {
    // Only for finding the address in any case. The code is cut from `text`, so that its capitals
    // survive; byte positions must be the same in both.
    std::string low = lowerAscii(text);
    for (const char* path : {"/invite/", "/i/"}) {
        std::string form = SERVICE_WEB + std::string(path);
        size_t start = low.find(form);
        if (start == std::string::npos) continue;
        size_t end = start + form.size();
        size_t n = codeLength(text, end);
        if (n < CODE_MIN) continue;
        code = text.substr(end, n);
        end += n;
        if (end < text.size() && text[end] == '/') end++;
        auto takeBefore = [&](const std::string& s) {
            bool there = start >= s.size() && low.compare(start - s.size(), s.size(), s) == 0;
            if (there) start -= s.size();
            return there;
        };
        takeBefore("www.");
        if (!takeBefore("https://")) takeBefore("http://");
        pos = start;
        len = end - start;
        return true;
    }
    // "/invite CODE" counts, too, but only as the whole text: people also write about this command.
    const std::string typed = "/invite ", alone = trim(text);
    const size_t n = alone.starts_with(typed) ? codeLength(alone, typed.size()) : 0;
    // "/invite abcd" passes with 8 + 4 = 12 bytes, but "/invite abcd now" has 16 and is refused. A
    // code of 33 characters fails, too, as codeLength() stops at 32.
    if (n < CODE_MIN || typed.size() + n != alone.size()) return false;
    code = alone.substr(typed.size());
    pos = 0;
    len = text.size();
    return true;
}

std::string inviteCodeIn(const std::string& text) {
    size_t pos = 0, len = 0;
    std::string code;
    inviteFind(text, pos, len, code);
    return code;
}

// ---- GIFs ----

// The second provider also has numbered hosts, with one more character at the end of the first label.
static bool isGifHost(const std::string& host) {
    const std::string media = GIF_MEDIA_B;
    size_t label = media.find('.');
    // Length, beginning and end together leave room for just one extra character before the first
    // dot: m.example allows m3.example, but not m34.example.
    bool numbered = host.size() == media.size() + 1 && host.starts_with(media.substr(0, label)) &&
                    host.ends_with(media.substr(label));
    return numbered || host == media || host == GIF_MEDIA_A || host == GIF_IMAGES_B;
}

bool isGif(const std::string& text) {
    const std::string scheme = "https://";
    const size_t LONGEST = 300;
    std::string url = trim(text);
    if (!url.starts_with(scheme) || url.size() > LONGEST || url.find_first_of(" \n") != std::string::npos) return false;
    size_t slash = url.find('/', scheme.size());
    if (slash == std::string::npos || !url.ends_with(".gif")) return false;
    return isGifHost(url.substr(scheme.size(), slash - scheme.size()));
}

// ---- markup as one plain line ----

std::string plainPreview(const std::string& text) {
    if (isGif(text)) return "GIF";
    // As in the channel, a name or a link doesn't decide in which direction the text is read.
    const wchar_t ISOLATE = 0x2068, END = 0x2069, LEFT_TO_RIGHT = 0x200E, RIGHT_TO_LEFT = 0x200F;
    const auto apart = [=](const std::wstring& piece) { return ISOLATE + piece + END; };
    std::wstring line;
    // No spoiler has the number -1, so the first one is written. Runs numbered -1, 0, 0, -1 give
    // text, one "[spoiler]", text.
    int spoilers = 0, lastSpoiler = -1;
    for (const RtBlock& block : rtBlocks(W(text))) {
        std::vector<RtRun> runs;
        if (block.kind == RtBlock::Code) runs.push_back({block.text});
        else rtInline(block.text, 0, -1, spoilers, runs);
        for (const RtRun& run : runs) {
            if (run.spoiler < 0) line += run.flags & RtFlag::Objects ? apart(run.text) : run.text;
            else if (run.spoiler != lastSpoiler) line += apart(L"[spoiler]");
            lastSpoiler = run.spoiler;
        }
        line += L' ';
    }
    std::ranges::replace(line, L'\n', L' ');
    std::wstring plain = line;
    std::erase_if(plain, [=](wchar_t c) { return c == ISOLATE || c == END; });
    if (qv::readsPlainly(plain)) return trim(U(plain));
    const wchar_t direction = qv::signsOf(line)[0].leftward ? RIGHT_TO_LEFT : LEFT_TO_RIGHT;
    const std::string words = trim(U(line));
    // A direction mark alone would make the result non-empty, and messageLine() would no longer
    // mention the files.
    return words.empty() ? "" : U({direction}) + words;
}

std::wstring messageLine(const std::string& content, std::optional<size_t> files) {
    const std::wstring words = W(plainPreview(content));
    // `files == 0` is false if the number is unknown, so only a known 0 gives an empty line.
    if (!words.empty() || files == 0) return words;
    return !files ? L"Sent an attachment" : L"Sent " + std::to_wstring(*files) + (files == 1 ? L" file" : L" files");
}
