// Channel references: "<#12>" in what is stored and sent, "#dev" in what people type and read.
// Called by the markup parser, the plain previews, and the composer on sending and editing.
// UI thread (the names come from the records); no drawing.
#pragma once
#include <string>
#include <vector>

// The length of the token that starts at `pos`, 0 for none; `id` is written only with one.
size_t chanTokenAt(const std::wstring& text, size_t pos, long long& id);

bool chanCanLink(long long id); // a known text or voice channel

// "#" and the name; "#----" when it cannot link.
std::wstring chanLinkText(long long id);

std::wstring chanTokensToNames(const std::wstring& text);
// gid 0: unchanged. So are characters that are marked as verbatim.
std::wstring chanNamesToTokens(long long gid, const std::wstring& text, const std::vector<bool>& verbatim = {});
bool chanNameEnds(const std::wstring& text, size_t at); // or goes on there
