// Channel references: "<#12>" in messages as sent and stored, "#dev" in what the user reads and types.
// Called by the markup parser, previews, and the composer.
// UI thread, because the names come from the records. Draws nothing.
#pragma once
#include <string>
#include <vector>

// Returns the length of the reference that starts at `pos`, or 0 if there is none; then `id` is unchanged.
size_t chanTokenAt(const std::wstring& text, size_t pos, long long& id);

bool chanCanLink(long long id); // true for known text and voice channels

// "#" and the channel's name, or "#----" if it can't be linked.
std::wstring chanLinkText(long long id);

std::wstring chanTokensToNames(const std::wstring& text);
// Leaves the text unchanged if gid is 0. Characters marked in `verbatim` are never part of a reference.
std::wstring chanNamesToTokens(long long gid, const std::wstring& text, const std::vector<bool>& verbatim = {});
bool chanNameEnds(const std::wstring& text, size_t at); // true if a channel name may end before `at`

// True if "@" or "#" at `at` may begin a name without a space before it: Thai and Japanese have none, Arabic and Hebrew
// join prefixes to the name, and Hebrew often with a hyphen.
bool nameJoins(const std::wstring& text, size_t at);
