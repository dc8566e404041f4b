// What kind of file a name stands for, and reduced copies of pictures: the part of attached.h that needs no composer.
#include "messages/composer/attached.h"

std::wstring lowerW(std::wstring text) {
    for (wchar_t& c : text)
        if (c >= L'A' && c <= L'Z') c += L'a' - L'A';
    return text;
}

std::wstring extOf(const std::wstring& name) {
    size_t dot = name.rfind(L'.');
    return dot == std::wstring::npos ? L"" : lowerW(name.substr(dot + 1));
}

bool isImageName(const std::wstring& name) {
    static const std::set<std::wstring> images = {L"png", L"jpg", L"jpeg", L"gif", L"bmp"};
    return images.count(extOf(name)) > 0;
}

bool isVideoName(const std::wstring& name) {
    static const std::set<std::wstring> videos = {L"mp4", L"m4v", L"mov", L"wmv", L"avi", L"mkv", L"webm"};
    return videos.count(extOf(name)) > 0;
}
