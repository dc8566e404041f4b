// The attachments below a message: pictures, video cards, voice messages and file cards.
// Called by the message list (sizes) and its rows (drawing). UI thread, inside a frame.
#pragma once
#include <string>

#include "platform/platform.h"
#include "ui/action.h"

struct Att;

void attSize(const Att& att, int maxWidth, int& w, int& h);
void drawAtt(const Att& att, int x, int y, int maxWidth, long long mid, int index);

bool isRiskyName(const std::wstring& name); // true for a program or script, which would run when it is opened

void cornerDownload(RECT media, Action action); // the download button in the corner of a hovered picture
