// The composer: the text field with its buttons, and the bars above it (request, reply or edit, files, upload,
// recording). Called by the chat page and the voice room. UI thread, inside a frame.
#pragma once
#include <string>

#include "platform/platform.h"

// `top` receives the lower end of the messages above.
void paintComposer(RECT area, long long cid, int& top);

void insertEmoji(const std::string& emoji); // replaces the selected text
