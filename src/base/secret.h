// Files in the data folder that only this user can read.
// Called for the stored sign-in, on the UI thread, and for what is half-written, on the disk's thread.
// They are encrypted ("sealed"), and of no use in another account or on another machine.
#pragma once
#include <optional>
#include <string>

std::optional<std::string> loadSecret(const std::wstring& name); // empty: there is none; no value: it can't be read now
bool saveSecret(const std::wstring& name, const std::string& data); // empty data deletes the file
std::string sealed(const std::string& data);                        // encrypts data as for a file; empty if that fails
