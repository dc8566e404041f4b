// What the desktop is asked when somebody chooses a file. For dialogs.cpp and those who show the dialog.
#pragma once
#include <atomic>
#include <optional>
#include <string>

struct QvQuestion {
    std::string title, path; // path: the folder to begin in, and the name that is proposed for a new file
    bool save, several;
    unsigned long over; // the window that it belongs to, or 0
};

// Paths, one a line; empty when the user cancels, no value where the desktop has no such dialog. Waits for the answer
// as long as it is `wanted`, on a thread of its own.
std::optional<std::string> qv_askPortal(const QvQuestion& question, const std::atomic<bool>& wanted);
