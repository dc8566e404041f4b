// Files that are written while the window goes on: a home folder may lie at the other end of a slow network.
// Whoever keeps something in the data folder comes in, on the UI thread.
// One thread does all of it, in the order in which it was handed over: what was deleted last stays deleted.
#pragma once
#include <functional>
#include <future>

// The result may be asked for later, or never. The work must own what it reads, and may take its time.
std::future<bool> onDisk(std::function<bool()> work);

// Before the program ends; at once when nothing waits. False: the disk hangs, and that thread still runs.
bool finishDiskWork();
