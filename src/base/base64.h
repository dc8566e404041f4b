// Base64, for the few packets that contain bytes as text. Any thread.
#pragma once
#include <string>

std::string toBase64(const std::string& data);
std::string fromBase64(const std::string& text); // ignores all characters that are not base64
