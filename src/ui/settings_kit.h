// Controls of settings pages, and the bar that asks to save or discard changes.
// Called by the pages of user, server, channel and plugin settings, in each frame. UI thread only.
// A page registers its draft in every frame; the bar shows while any of them has unsaved changes.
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
// The list of pages at the left of `area`, below a small caption and the title. `radius`: of the area's corners.
void settingsNav(RECT area, int width, const std::vector<std::pair<const wchar_t*, Ic>>& entries, int& selected,
                 std::function<void(int)> onSelect, const wchar_t* caption, const wchar_t* title = L"Server settings",
                 float radius = 0);

extern std::wstring g_settingsMsg; // status line of the user and server settings; emptied when they open
extern bool g_settingsMsgBad;

struct Draft {
    std::function<bool()> dirty;
    std::function<void()> save; // empty: it can't be saved now
    std::function<void()> discard;
};
extern std::map<std::string, Draft> g_drafts;
extern unsigned g_unsavedBlink; // ptick() at which the bar began to blink; 0: it doesn't

void draft(const std::string& key, std::function<bool()> dirty, std::function<void()> save,
           std::function<void()> discard);
bool draftDirty(const std::string& key);
bool anyDraftDirty();
void unsavedBar(RECT area, int x, int w);
int unsavedBarTop(); // where the bar would begin, or the window's height without settings
void blinkUnsaved(); // warns the user, who has tried to leave unsaved changes

// Called before another page or dialog replaces the one with the drafts. Returns true if there are unsaved changes:
// then the bar blinks, and the page must stay.
bool draftsBlock();
