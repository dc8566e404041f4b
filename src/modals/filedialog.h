// The desktop's own dialogs for files, to use some here or to save one. The client goes on while such a dialog is open,
// so what its asker saw may be gone by the answer: callbacks hold ids, and copies of what is to be saved.
// Called by every screen. UI thread only. Of several dialogs each waits until the one before it has closed.
#pragma once
#include <functional>
#include <string>

using WithPath = std::function<void(const std::wstring& path)>;  // not called when the user cancels
using WithBytes = std::function<void(const std::string& bytes)>; // of the file; none when it can't be read

// These forget the answer of somebody who has left the dialog's page or the channel meanwhile, and tell him.
void chooseFile(const wchar_t* filter, WithPath then);
void chooseImage(WithBytes then);
void chooseFiles(WithPath withEach);

void choosePlace(const std::wstring& name, WithPath then); // for a new file, with a name to begin with

enum : unsigned { WM_QV_FILES = 0x8009 }; // posted to the main window, which then comes in here
void openFileDialogs();
bool fileDialogOpen();
