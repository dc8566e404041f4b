// What the X server says of a key press before the desktop library makes an event of it, and what it tells the window
// manager and us of each other. For tests of the keyboard and of windows.
#pragma once
#include <SDL.h>

#include <string>

enum class XModifier { Control, Alt, AltGr };

// `types`: the X name of what the key types, as "slash".
void tellPress(SDL_Window* window, const char* types, XModifier modifier);
void tellKey(SDL_Window* window, const char* types, bool down, unsigned at); // by the server's clock
void tellButton(bool down, unsigned at); // as the desktop library's successor hears of it
void tellFinger(bool down, unsigned at);
// A small turn of the wheel, or of two fingers on a touchpad, at this place of the window.
void tellStep(SDL_Window* window, double notchesRight, double notchesDown, int x, int y, unsigned at);

void nameWindowManager(SDL_Window* any, const std::string& name);
bool isUrgent(SDL_Window* window);
void openWorkspace(SDL_Window* any, int number);         // in place of the one that shows
void loseMonitors(SDL_Window* any);                      // the server says so
void setResources(SDL_Window* any, const char* lines);   // where desktops write how large they want things
void setMonitor(SDL_Window* any, int width, int height); // in place of the screen's own, which comes back with 0, 0
