// Files in the data folder that only this user can read.
// Called by the stored sign-in, on the UI thread, and for what is half-written, on the disk's.
// What lies on disk is sealed; it is of no use in another account or on another machine.
#pragma once
#include <optional>
#include <string>

std::optional<std::string> loadSecret(const std::wstring& name);    // empty for none; no value: it can't be read now
bool saveSecret(const std::wstring& name, const std::string& data); // empty data deletes the file
std::string sealed(const std::string& data);                        // as it lies on disk; empty when that fails
