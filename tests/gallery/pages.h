// The pages of the gallery: each paints one group of widgets on 1000 x 640 pixels, times the scale.
#pragma once
#include <functional>
#include <vector>

struct GalleryPage {
    const char* name;
    std::function<void()> paint;
    std::function<void()> after; // runs once the controls stand where the page put them
};
const std::vector<GalleryPage>& galleryPages();

// popups.cpp: something to lie over, and what opens them on it
void backdrop();
void backdropWithTip();
void openMenus();
void openLists();
void openNotices();
void openDeskNotices();
