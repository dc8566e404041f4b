// The composer: the text field with its buttons, and above it the bars for a request, a reply or edit, files, an upload
// or a recording.
// Called by the chat page and the voice room. UI thread, inside a frame.
#pragma once
#include <string>

#include "platform/platform.h"

// `top` receives the lower end of the messages above.
void paintComposer(RECT area, long long cid, int& top);

void insertEmoji(const std::string& emoji); // replaces the selected text
