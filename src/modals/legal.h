// The service's terms and privacy policy, as the client shows them.
// Called by the terms field and the greeting, which brings the operator's name. UI thread only.
// The two notes on ads may be replaced by the service.
#pragma once
#include <string>

extern std::wstring g_lxa; // on ads inside the client
extern std::wstring g_lxw; // on ads that open in the browser

std::wstring legalText(const std::wstring& operatorName); // an empty name gives a neutral wording
