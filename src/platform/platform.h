// The platform layer: all that the client asks of the desktop, under the names it is written against.
// Include this one; internal.h is for the layer's own files.
#pragma once
#include "platform/audio.h"
#include "platform/core.h"
#include "platform/edit.h"
#include "platform/gdi.h"
#include "platform/gdiplus.h"
#include "platform/types.h"
#include "platform/window.h"

// The client's entry point, called by main() when SDL is ready; its result is the exit status.
int runProgram(const std::vector<std::string>& args);
