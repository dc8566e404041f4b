// The pages of the gallery: each paints one group of widgets, or one screen in one state.
#pragma once
#include <functional>
#include <string>
#include <vector>

struct GalleryPage {
    std::string name;
    std::function<void()> paint;
    std::function<void()> after; // runs once the controls stand where the page put them
    int w = 1000, h = 640;       // at scale 1
    // Of each of its lists the selected row, if it has one, and another.
    std::vector<std::pair<std::wstring, std::wstring>> rows = {};
};
const std::vector<GalleryPage>& galleryPages(); // widgets
std::vector<GalleryPage> startPages();          // the start screens, in a usual and in the smallest window
std::vector<GalleryPage> dialogPages();         // the dialogs, in the smallest window
std::vector<GalleryPage> screenPages();         // the main window and the settings

// popups.cpp: something to lie over, and what opens them on it
void backdrop();
void backdropWithTip();
void openMenus();
void openLists();
void openNotices();
void openDeskNotices();
