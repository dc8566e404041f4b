// Tells the kind of a file by its name. Apart from the rest of attached.h because it needs no composer.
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

// The tables are constexpr because threads may still read them while the program exits.
bool isImageName(const std::wstring& name) {
    static constexpr std::wstring_view images[] = {L"png", L"jpg", L"jpeg", L"gif", L"bmp"};
    return std::ranges::count(images, std::wstring_view(extOf(name))) > 0;
}

bool isVideoName(const std::wstring& name) {
    static constexpr std::wstring_view videos[] = {L"mp4", L"m4v", L"mov", L"wmv", L"avi", L"mkv", L"webm"};
    return std::ranges::count(videos, std::wstring_view(extOf(name))) > 0;
}
