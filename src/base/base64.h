// Bytes as letters and back, for the few packets that carry them so. Any thread.
#pragma once
#include <string>

std::string toBase64(const std::string& data);
std::string fromBase64(const std::string& text); // leaves out what is no letter of that alphabet
