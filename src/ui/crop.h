// The dialog in which the user chooses the visible part of a picture.
// Called by profile, server and plugin pages with the content of a picture file. UI thread only.
// The dialog is painted over everything else; g_crop = {} closes it.
#pragma once
#include <functional>
#include <memory>
#include <string>

#include "platform/platform.h"

enum : int { CROP_AVATAR = 0, CROP_ICON = 1, CROP_BANNER = 2 };

struct CropState {
    std::unique_ptr<Gdiplus::Bitmap> image;
    float zoom = 1;                       // 1 to 5
    float centreX = 0.5f, centreY = 0.5f; // of the visible part, as fractions of the picture
    bool open = false;
    bool dragging = false;
    int dragX = 0, dragY = 0;               // where the drag began
    float dragCentreX = 0, dragCentreY = 0; // the centre at that time
    int mode = CROP_AVATAR;
    int outW = 256, outH = 256; // largest size of the result
    float aspect = 1;
    std::wstring title;
    std::wstring hint;
    std::function<void(const std::string&)> done; // gets the result, a PNG or JPEG file
    unsigned opened = 0;                          // tick

    std::unique_ptr<Gdiplus::Bitmap> view; // the visible part in the size of the crop box, also drawn as previews
    Gdiplus::RectF viewPart;               // that part, in pixels of `image`
};
extern CropState g_crop;

void openCropper(const std::string& file, int mode, const std::wstring& title,
                 std::function<void(const std::string&)> done);
void cropClamp(); // limits zoom and centre
void paintCropDialog();
