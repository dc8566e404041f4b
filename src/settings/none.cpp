// This build has no settings pages and no full profile: their dialogs stay empty.
#include "settings/settings.h"

void paintUserSettings(RECT) {}
void paintFullProfile(RECT) {}

std::wstring bindLabel(int) { return L""; }
