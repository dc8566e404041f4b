// What a message shows in place of a link: a GIF if the message is nothing but its address, or the card of an invite.
// Called by the message list (height) and its rows (drawing). UI thread.
#pragma once

struct Msg;

bool gifOnly(const Msg& msg);

int embedHeight(const Msg& msg, int maxWidth); // 0: no embed
void drawEmbed(const Msg& msg, int x, int y, int width);
