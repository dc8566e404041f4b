// The clipboard's texts, for text fields and for the end of the client, and what others have copied besides, for
// whoever attaches it. Interface thread.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

// What a text field tells its parent when pasting did not go as it should.
enum : UINT {
    EN_MAXTEXT = 0x501,  // a part of the text had no room
    EN_NOTPASTED = 0x502 // the program that has the copied text did not give it
};

void qv_copy(std::string text);
// Empty when there is none, no value when the program that has it did not answer. It has so long for each part, in ms.
std::optional<std::string> qv_clipboardText(ULONGLONG patience = 3000);
unsigned long qv_clipboardOwner(); // a window's number; 0: nobody, or no X server

// Hands a program of the desktop a text as its input. True when it ended well within a second, which those do that go
// on in the background. In process.cpp.
bool qv_giveTo(const std::vector<std::string>& args, const std::string& input);

void qv_leaveClipboard(); // before the last window goes: what was copied here stays with a program of the desktop

namespace qv {

struct Copied {
    std::vector<std::wstring> files; // paths, from a file manager, which often gives them as a text, too
    bool picture = false;            // and no text
    bool elsewhere = false;          // only what is no file on this computer, such as a phone's
};
// After a second at most, when the other program is busy. The picture is fetched with clipboardPng(), on a thread of
// its own: that program may first have to encode it.
Copied copiedByOthers();

} // namespace qv
