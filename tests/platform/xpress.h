// What the X server says of a key press before the desktop library makes an event of it. For tests of the keyboard.
#pragma once
#include <SDL.h>

enum class XModifier { Control, Alt, AltGr };

// `types`: the X name of what the key types, as "slash".
void tellPress(SDL_Window* window, const char* types, XModifier modifier);
void tellKey(SDL_Window* window, const char* types, bool down, unsigned at); // by the server's clock
