// What stands in the composer, and what is sent of it. People read and write "#dev" and ":joy:"; messages have "<#12>"
// and the emoji itself. Called by sending, editing, drafts, the completion. UI thread.
#pragma once
#include <string>

// Replaces the text. Channels show by their names, and are still the same ones afterwards: several may have one name.
void showContent(const std::wstring& content);
void insertChannel(long long cid); // in place of the selection

std::string composerContent(); // with the channels that were picked or stood there

// Names and short codes that were typed by hand, too. Not in code and addresses.
std::string contentToSend(long long gid);
std::string replaceShortCodes(const std::string& text);
