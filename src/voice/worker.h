// The program's second life: a copy of itself that captures and encodes the screen for a share.
// Start-up comes in before anything else of the client exists; nothing but packets may reach standard output.
// The main thread reads commands; capture and encoders run on threads of their own.
#pragma once
#include <string>
#include <vector>

// Runs the worker or the encoder probe and ends the process. Returns when the arguments ask for neither.
void runWorkerMode(const std::vector<std::wstring>& args);
