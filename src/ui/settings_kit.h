// The pieces that settings pages are made of, and the guard of unsaved changes.
// Called by the pages of user, server, channel and plugin settings, each frame. UI thread only.
// An editor registers its draft in every frame; the bar asks all of them. Callbacks run from a copy.
#pragma once
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "ui/action.h"
#include "ui/icons.h"

void segmented(RECT r, const std::vector<std::wstring>& labels, int selected, std::function<void(int)> onSelect);
void selectBox(RECT r, const std::wstring& label, Action onClick); // the closed box of a dropdown
// The column at the left of `area`, with the caption small above the title. `radius`: of the area's corners.
void settingsNav(RECT area, int width, const std::vector<std::pair<const wchar_t*, Ic>>& entries, int& selected,
                 std::function<void(int)> onSelect, const wchar_t* caption, const wchar_t* title = L"Server settings",
                 float radius = 0);

extern std::wstring g_settingsMsg; // status line of the user and server settings; openers empty it
extern bool g_settingsMsgBad;

struct Draft {
    std::function<bool()> dirty;
    std::function<void()> save; // none: it cannot be saved now
    std::function<void()> discard;
};
extern std::map<std::string, Draft> g_drafts;
extern unsigned g_unsavedBlink; // a ptick(): when the bar began to blink; 0 not blinking

void draft(const std::string& key, std::function<bool()> dirty, std::function<void()> save,
           std::function<void()> discard);
bool draftDirty(const std::string& key);
bool anyDraftDirty();
void unsavedBar(RECT area, int x, int w);
int unsavedBarTop(); // in the main window's last frame; its height when that had no bar
void blinkUnsaved(); // a close was refused

// Asked first by whatever would put another dialog in the place of the settings. True: there are unsaved changes, and
// the bar blinks.
bool draftsBlock();
