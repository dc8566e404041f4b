// Files that are written while the window goes on: a home folder may lie at the other end of a slow network.
// Called by whoever writes a file, from any thread.
// One thread does all of ours, in the order in which it was handed over: what was deleted last stays deleted.
#pragma once
#include <functional>
#include <future>

// The result may be asked for later, or never. The work must own what it reads, and may take its time.
std::future<bool> onDisk(std::function<bool()> work);
void onDisk(std::function<bool()> work, std::function<void(bool)> then); // `then` hears the result, on the UI thread
// Where the user has chosen to save something: a stick may take minutes, and nothing of ours waits for it.
void onUsersDisk(std::function<bool()> work, std::function<void(bool)> then);
// What the user has chosen may lie on a phone or another computer, which may never answer: each has a thread of its
// own, for which nothing waits, not even the end.
void onFarDisk(std::function<bool()> work, std::function<void(bool)> then);
constexpr unsigned NOTICE_DISK = 13; // of WM_QV_NOTICE, as those in base/mainwindow.h: somebody can hear now
void endDiskWork();

// Before the program ends; at once when nothing waits. False: the disk hangs, and that thread still runs.
bool finishDiskWork();
