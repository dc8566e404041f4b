// Asks the desktop's portal, a service that shows file dialogs for programs. Called by dialogs.cpp.
#pragma once
#include <atomic>
#include <optional>
#include <string>
#include <utility>
#include <vector>

struct QvQuestion {
    std::string title, path; // path: the folder that is shown first, and the suggested name of a new file
    bool save, several;
    unsigned long owner; // X11 number of the window to which the dialog belongs, or 0
    // Kinds of files to choose from: a name such as "Images", and patterns separated by blanks. Empty: all files.
    std::vector<std::pair<std::string, std::string>> filters;
};

// False for a minute after the portal did not answer: asking it again could take seconds.
bool qv_portalAnswers();

// Shows the portal's file dialog and returns the chosen paths, one a line: empty if the user cancels, no value if the
// desktop has no such dialog. Waits for the answer while `wanted` is true, so call it on a thread of its own.
std::optional<std::string> qv_askPortal(const QvQuestion& question, const std::atomic<bool>& wanted);
