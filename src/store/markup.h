// The message markup as pure text: a message into blocks, a block into styled runs.
// Called by the rich-text layout, for each message and width once; quotes and mentions; the composer.
// UI thread (mentions and channels are looked up in the records); no drawing. Any text, in linear time.
#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// Style bits of runs and of laid-out pieces.
struct RtFlag {
    enum : uint32_t {
        Bold = 0x1,
        Italic = 0x2,
        Underline = 0x4,
        Strike = 0x8,
        Code = 0x10,
        Spoiler = 0x20,
        Link = 0x40,
        Mention = 0x80,
        H1 = 0x100,
        H2 = 0x200,
        H3 = 0x400,
        CodeBlock = 0x800, // only from the layout
        Emoji = 0x1000,    // only from the layout
        Channel = 0x2000,
        Ones = Code | Link | Mention | Channel, // a run of these is one thing, with a ground or a click of its own
    };
};

struct RtBlock {
    enum : int { Paragraph, Code, Quote, Heading1, Heading2, Heading3, Bullet };
    int kind = Paragraph;
    std::wstring text;                            // without the line's marker; merged lines are joined by a line feed
    std::vector<std::pair<size_t, size_t>> lines; // where each begins, in this text and in the message
    size_t end = 0;                               // in the message
};

struct RtRun {
    std::wstring text;
    uint32_t flags = 0;
    int spoiler = -1; // number of the innermost spoiler
    std::wstring link;
    long long id = 0;        // mentioned user or referenced channel
    size_t from = 0, to = 0; // in the block's text, for those of RtFlag::Ones
};

std::vector<RtBlock> rtBlocks(const std::wstring& text);

// Appends the runs of one block. `counter` numbers the spoilers of a whole message: start it at 0 and hand it on from
// block to block. Code blocks are not parsed.
void rtInline(const std::wstring& text, uint32_t flags, int spoiler, int& counter, std::vector<RtRun>& runs);

// Which characters belong to code or to an address: whoever replaces what was typed leaves them alone.
std::vector<bool> rtVerbatim(const std::wstring& text);
