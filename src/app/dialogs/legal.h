// The terms of service and the privacy policy. Called by the terms dialog's text field, and when the service's greeting
// brings the operator's name. UI thread only.
#pragma once
#include <string>

extern std::wstring g_lxa; // the paragraph on ads inside the client; the service may replace it
extern std::wstring g_lxw; // the paragraph on ads that open in the browser; likewise

std::wstring legalText(const std::wstring& operatorName); // without a name it says "the person who runs Quorvel"
