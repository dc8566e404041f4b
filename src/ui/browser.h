// Opens web addresses in the user's browser. Called from links. UI thread only.
#pragma once
#include <string>

void openInBrowser(const std::wstring& address); // only if isWebAddress allows it; shows a notice if it fails
void sayNothingOpened(); // shows that notice; called by the main window if a failure is reported later
