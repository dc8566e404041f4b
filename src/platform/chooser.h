// What the desktop is asked when somebody chooses a file. For dialogs.cpp and those who show the dialog.
#pragma once
#include <atomic>
#include <optional>
#include <string>
#include <utility>
#include <vector>

struct QvQuestion {
    std::string title, path; // path: the folder to begin in, and the name that is proposed for a new file
    bool save, several;
    unsigned long over; // the window that it belongs to, or 0
    // Which files are offered: names such as "Images", each with its patterns, divided by blanks. None: all files.
    std::vector<std::pair<std::string, std::string>> filters;
};

// False for a minute after the desktop was asked in vain, which may have taken its time.
bool qv_portalAnswers();

// Returns paths, one a line; empty when the user cancels, no value where the desktop has no such dialog. Waits for the
// answer as long as it is `wanted`, so call it on a thread of its own.
std::optional<std::string> qv_askPortal(const QvQuestion& question, const std::atomic<bool>& wanted);
