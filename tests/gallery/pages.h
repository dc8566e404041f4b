// The pages of the gallery: each paints one group of widgets, or one screen in one state.
#pragma once
#include <functional>
#include <string>
#include <vector>

struct GalleryPage {
    std::string name;
    std::function<void()> paint;
    std::function<void()> after; // runs after the text fields have been placed
    int w = 1000, h = 640;       // at scale 1
    // For each list on the page: the text of its selected row (empty if none), and that of another row.
    std::vector<std::pair<std::wstring, std::wstring>> rows = {};
};
const std::vector<GalleryPage>& galleryPages(); // widgets
std::vector<GalleryPage> startPages();          // the start screens, in an ordinary window and in the smallest one
std::vector<GalleryPage> dialogPages();         // the dialogs, in the smallest window
std::vector<GalleryPage> screenPages();         // the main window and the settings

// popups.cpp: a page to lie under popups, and functions that open them
void backdrop();
void backdropWithTip();
void openMenus();
void openLists();
void openNotices();
void openDeskNotices();
