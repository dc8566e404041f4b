// Imitates what the X server reports of input before SDL turns it into events, and what the window manager and the
// client tell each other. Used by tests of the keyboard and of windows.
#pragma once
#include <SDL.h>

#include <string>

enum class XModifier { Control, Alt, AltGr };

// `types`: the X name of the character that the key types, such as "slash".
void tellPress(SDL_Window* window, const char* types, XModifier modifier);
void tellKey(SDL_Window* window, const char* types, bool down, unsigned at); // `at`: in the server's clock
// `layout`: its place in the user's list, from 0.
void tellKey(SDL_Window* window, int code, int layout, bool down, unsigned at);
void tellButton(bool down, unsigned at, int number = 1); // as SDL 3 receives it
void tellReleaseElsewhere(int number);                   // of a button, in another window
void tellFinger(bool down, unsigned at);
// A small turn of the wheel, or of two fingers on a touchpad, at this position of the window.
void tellStep(SDL_Window* window, double notchesRight, double notchesDown, int x, int y, unsigned at);

void nameWindowManager(SDL_Window* any, const std::string& name);
bool isUrgent(SDL_Window* window);
void openWorkspace(SDL_Window* any, int number);         // replaces the one on the screen
void loseMonitors(SDL_Window* any);                      // the server reports that there are none
void setResources(SDL_Window* any, const char* lines);   // where desktops store their scale
void setMonitor(SDL_Window* any, int width, int height); // replaces the real monitor, which returns with 0, 0
