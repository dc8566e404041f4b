// The clipboard: its text, for text fields, and copied files and pictures, for the composer. UI thread.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "platform/types.h"

// Notifications of a text field to its parent when pasting fails.
enum : UINT {
    EN_MAXTEXT = 0x501,  // the text was too long, and its end was left out
    EN_NOTPASTED = 0x502 // the program from which the text was copied did not answer
};

void qv_copy(std::string text);
// Returns an empty text if none was copied, and no value if the program from which it was copied did not answer. That
// program has `patience` milliseconds for each part of the text.
std::optional<std::string> qv_clipboardText(ULONGLONG patience = 3000);
unsigned long qv_clipboardOwner(); // X11 number of a window; 0 if nobody has copied anything, or there is no X server

// Starts a program and gives it the text as its standard input. True if it exits with status 0 within a second, as
// programs do that go on in the background. Defined in process.cpp.
bool qv_runWithInput(const std::vector<std::string>& args, const std::string& input);

void qv_handOverClipboard(); // call before the last window closes: another program then keeps what was copied here

namespace qv {

struct Copied {
    std::vector<std::wstring> files; // paths, from a file manager; it often offers them as text, too
    bool picture = false;            // a picture, and no text
    bool elsewhere = false;          // only files that are not on this computer, such as a phone's
};
// What other programs have copied. Waits up to a second for a busy program. To get the picture call clipboardPng() on a
// thread of its own: the other program may have to encode it first.
Copied copiedByOthers();

} // namespace qv
