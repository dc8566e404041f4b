// The strip in which people write: field and buttons, and above them what the situation asks for (request, reply or
// edit bar, files, upload, recording). Called by chat page and voice room. UI thread, inside a frame.
#pragma once
#include <string>

#include "platform/platform.h"

// `top` receives the y at which the messages above must end.
void paintComposer(RECT area, long long cid, int& top);

void insertEmoji(const std::string& emoji); // in place of the field's selection
