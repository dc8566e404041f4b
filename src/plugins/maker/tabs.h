// What the maker shows below its title bar, except the Build tab and the guide: start screen, Details and Publish.
// Called by the maker's frame, each frame. UI thread only.
// `body` is all that lies below the title bar; `column` is the middle part of it, without the margins.
#pragma once
#include "plugins/maker/page.h"

void plPaintStart(RECT body, RECT column);
void plPaintDetails(RECT body, RECT column);
void plPaintPublish(RECT body, RECT column);

// Paints a page of two parts: side by side if there is room, otherwise one below the other.
void plTwoParts(RECT body, RECT column, void (*first)(PlPage&), void (*second)(PlPage&));

inline constexpr wchar_t PL_PROMISE[] =
    L"Plugins can never read direct messages, see email addresses, phone numbers or passwords, connect to other "
    L"websites, message people privately, hand out roles with staff permissions or act in channels the server keeps "
    L"private. Their makers never see the messages they handle.";
