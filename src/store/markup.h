// Parses message markup: splits a message into blocks, and a block into styled runs. Takes linear time for any text.
// Called by the rich-text layout once for each message and width, by previews and mentions, and by the composer.
// UI thread, because mentions and channels are looked up in the records. Draws nothing.
#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// Style bits of runs and laid-out pieces.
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
        CodeBlock = 0x800, // set by the layout, not by the parser
        Emoji = 0x1000,    // set by the layout, not by the parser
        Channel = 0x2000,
        Objects = Code | Link | Mention | Channel, // runs with a background or a click of their own
    };
};

struct RtBlock {
    enum : int { Paragraph, Code, Quote, Heading1, Heading2, Heading3, Bullet };
    int kind = Paragraph;
    std::wstring text;                            // without markers; a paragraph or quote may have many lines
    std::vector<std::pair<size_t, size_t>> lines; // for each line: its start in `text`, and in the message
    size_t end = 0;                               // where the block ends in the message
};

struct RtRun {
    std::wstring text;
    uint32_t flags = 0;
    int spoiler = -1; // number of the innermost spoiler, -1 for none
    std::wstring link;
    long long id = 0;        // mentioned user or referenced channel
    size_t from = 0, to = 0; // range in the block's text, only for runs of RtFlag::Objects
};

std::vector<RtBlock> rtBlocks(const std::wstring& text);

// Appends the runs of one block, which must not be a code block. `spoiler` is the one around the text, -1 for none.
// `counter` numbers the spoilers of a whole message: start it at 0 and pass it on from block to block.
void rtInline(const std::wstring& text, uint32_t flags, int spoiler, int& counter, std::vector<RtRun>& runs);

// Tells for each character, and for the end of the text, if it belongs to code or to an address, where nothing typed
// may be replaced.
std::vector<bool> rtVerbatim(const std::wstring& text);
