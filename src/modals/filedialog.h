// The desktop's own dialogs for choosing files and for saving one. The client keeps running while one is open, so a
// message or a dialog may be gone when the user has chosen: callbacks must hold ids, and copies of what is to be saved.
// Called by every screen. UI thread only. If several are asked for, they open one after another.
#pragma once
#include <functional>
#include <string>

using WithPath = std::function<void(const std::wstring& path)>;  // not called if the user cancels
using WithBytes = std::function<void(const std::string& bytes)>; // the file's contents; empty if it can't be read

// If the user has left the dialog's page or the channel meanwhile, the chosen file isn't used, and a notice says so.
void chooseFile(const wchar_t* filter, WithPath then); // `filter` is like L"Images\0*.png;*.jpg\0"
void chooseImage(WithBytes then);
void chooseFiles(WithPath withEach); // calls it once for each chosen file

void choosePlace(const std::wstring& name, WithPath then); // where to save a new file; suggests this name

enum : unsigned { WM_QV_FILES = 0x8009 }; // makes the main window call openFileDialogs
void openFileDialogs();
bool fileDialogOpen();
