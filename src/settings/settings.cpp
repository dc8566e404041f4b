/*
 * Holds the report lists and their request tick, and masks e-mail addresses for display.
 */
#include "settings/settings.h"

uint32_t g_myRepAsked = 0;
std::vector<Rec> g_myReports, g_myNotices;

std::wstring maskEmail(const std::wstring& address) {
    size_t at = address.find(L'@');
    // The length `at > 0` is 1 or 0, so an address starting with @ shows no letter.
    return at == std::wstring::npos ? L"***" : address.substr(0, at > 0) + L"***" + address.substr(at);
}
