// Reads and writes files in the background, because a home folder may be on a slow network drive.
// Called from any thread. One thread does all work in the data folder, in the order of the calls.
#pragma once
#include <functional>
#include <future>

// `work` must own the data that it uses, and returns whether it has succeeded. Nobody has to wait for the result.
std::future<bool> onDisk(std::function<bool()> work);
void onDisk(std::function<bool()> work, std::function<void(bool)> then); // `then` gets the result, on the UI thread
// For saving where the user wants it: a USB stick may take minutes, and our own files must not wait for it.
void onUsersDisk(std::function<bool()> work, std::function<void(bool)> then);
// For reading what the user has chosen: it may be on a phone or another computer that never answers. So each call has a
// thread of its own, for which nothing waits, not even the exit.
void onFarDisk(std::function<bool()> work, std::function<void(bool)> then);
constexpr unsigned NOTICE_DISK = 13; // a notice like those in base/mainwindow.h: some work has ended
void deliverDiskWork();              // called by the main window for NOTICE_DISK: calls `then`

// Called at exit: waits until all is written. Returns false if the disk hangs; then the thread still runs.
bool finishDiskWork();
