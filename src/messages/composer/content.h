// Converts between what people read and write ("#dev", ":joy:") and what messages contain ("<#12>", the emoji itself).
// Called by sending, editing, drafts and completion. UI thread.
#pragma once
#include <string>

// Replaces the text. Channels are shown by name but remember their id, since several channels may have the same name.
void showContent(const std::wstring& content);
void insertChannel(long long cid); // replaces the selected text

std::string composerContent(); // with the ids of channels that were inserted, not typed

// Also converts names and short codes that were typed, except in code and addresses.
std::string contentToSend(long long gid);
std::string replaceShortCodes(const std::string& text);
