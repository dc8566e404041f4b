// Web addresses in the user's browser. Called by whoever has one to follow. The UI thread.
#pragma once
#include <string>

void openInBrowser(const std::wstring& address); // only what isWebAddress allows; says when nothing opens
void sayNothingOpened();                         // the main window has heard so later
