#include "store/chanrefs.h"

#include <algorithm>
#include <cwchar>
#include <cwctype>
#include <utility>

#include "base/text.h"
#include "store/letters.h"
#include "store/records.h"

size_t chanTokenAt(const std::wstring& text, size_t pos, long long& id) {
    if (text.compare(pos, 2, L"<#") != 0) return 0;
    std::string digits;
    size_t at = pos + 2;
    while (at < text.size() && digits.size() < 20 && text[at] >= L'0' && text[at] <= L'9') digits += char(text[at++]);
    if (digits.empty() || at >= text.size() || text[at] != L'>') return 0;
    id = toI(digits);
    return at + 1 - pos;
}

static bool hasLink(const Channel& c) { return c.kind == CH_TEXT || c.kind == CH_VOICE; }

bool chanCanLink(long long id) {
    auto found = g_channels.find(id);
    return found != g_channels.end() && hasLink(found->second);
}

std::wstring chanLinkText(long long id) { return chanCanLink(id) ? L"#" + W(channelOf(id).name) : L"#----"; }

std::wstring chanTokensToNames(const std::wstring& text) {
    std::wstring out;
    for (size_t i = 0; i < text.size();) {
        long long id = 0;
        if (size_t len = chanTokenAt(text, i, id)) {
            out += chanLinkText(id);
            i += len;
        } else {
            out += text[i++];
        }
    }
    return out;
}

// True for letters of Thai, Burmese, Khmer, Chinese, Japanese and Korean, whose sentences go on after a name without a
// space.
static bool needsNoSpace(wchar_t c) { return (c >= 0xE00 && c < 0x10A0) || (c >= 0x1780 && c < 0x1800) || c >= 0x2E80; }

bool nameJoins(const std::wstring& text, size_t at) {
    const size_t end = at - (at > 1 && text[at - 1] == L'-');
    const wchar_t before = end ? text[end - 1] : 0;
    return before >= 0x590 && (before < 0x1E00 || before >= 0x2000); // 0x1E00: Vietnamese and Greek, which have spaces
}

bool chanNameEnds(const std::wstring& text, size_t at) {
    if (at == text.size() || isBlank(text[at]) || std::wcschr(L".,!?;:)'\"", text[at])) return true;
    const wchar_t c = text[at];
    const bool accent = c < 0x2000 && !wcwidth(c); // or a vowel or tone: belongs to the last letter
    return c > 0x7F && !accent && (needsNoSpace(c) || !iswalnum(wint_t(c)));
}

std::wstring chanNamesToTokens(long long gid, const std::wstring& text, const std::vector<bool>& verbatim) {
    if (!gid || text.find(L'#') == std::wstring::npos) return text;

    std::vector<std::pair<std::wstring, long long>> names; // if two have the same name, the text channel is first
    for (int kind : {CH_TEXT, CH_VOICE})
        for (const auto& [id, c] : g_channels)
            if (c.gid == gid && c.kind == kind && !c.name.empty()) names.emplace_back(W(c.name), id);
    // Longer names first: if there are "dev" and "dev-chat", "#dev-chat" means the latter.
    std::stable_sort(names.begin(), names.end(),
                     [](const auto& a, const auto& b) { return a.first.size() > b.first.size(); });

    std::wstring out;
    for (size_t i = 0; i < text.size();) {
        const bool code = i < verbatim.size() && verbatim[i];
        // Within a word or an address, "#" doesn't begin a channel's name.
        const bool begins = !i || isBlank(text[i - 1]) || text[i - 1] == L'(' || nameJoins(text, i);
        if (text[i] == L'#' && !code && begins) {
            auto named = std::find_if(names.begin(), names.end(), [&](const auto& n) {
                return text.compare(i + 1, n.first.size(), n.first) == 0 && chanNameEnds(text, i + 1 + n.first.size());
            });
            if (named != names.end()) {
                out += L"<#" + std::to_wstring(named->second) + L">";
                i += 1 + named->first.size();
                continue;
            }
        }
        out += text[i++];
    }
    return out;
}
