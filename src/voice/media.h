// Encoders that others need, too: pictures to JPEG and PNG, Opus packets into Ogg pages.
// Comes in here: pasted and cropped pictures, upload previews, the recorder of voice messages, the share worker.
// Any thread.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "platform/platform.h"

// "image/jpeg" with a quality of 0 to 100, or "image/png". Empty on failure.
std::string encodeImage(Gdiplus::Image* image, const wchar_t* mimeType, unsigned quality);

// Appends one page that holds these packets whole: at most 255 lacing values, so about 255 short packets.
void oggPage(std::string& out, const std::vector<std::string>& packets, uint8_t headerType, int64_t granule,
             uint32_t serial, uint32_t sequence);
