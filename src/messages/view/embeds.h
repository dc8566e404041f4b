// What a message shows in place of a link: the GIF of a message that is nothing but its address, or an invite card.
// Called by the message list (height) and its rows (drawing).
// UI thread.
#pragma once

struct Msg;

bool gifOnly(const Msg& msg);

int embedHeight(const Msg& msg, int maxWidth); // 0: no embed
void drawEmbed(const Msg& msg, int x, int y, int width);
