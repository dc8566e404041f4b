#include "store/people.h"

#include <algorithm>
#include <climits>
#include <cwchar>

#include "base/text.h"
#include "store/caches.h"
#include "store/records.h"

// ---- reported changes ----

static std::vector<long long> g_changed;
static size_t g_forgotten = 1; // older reports, no longer in g_changed; at least 1, so that new lists ask for all()

void personChanged(long long uid) {
    constexpr size_t MANY = 5000; // with more changes, rebuilding the lists is as quick
    if (g_changed.size() == MANY) peopleChanged();
    g_changed.push_back(uid);
}

void peopleChanged() {
    g_forgotten += g_changed.size() + 1; // 1 more, so that up-to-date lists ask for all(), too
    g_changed.clear();
}

// ---- lists ----

void PeopleInOrder::move(std::vector<long long> people) {
    std::ranges::sort(people);
    people.erase(std::unique(people.begin(), people.end()), people.end());
    std::erase_if(entries, [&](const Entry& e) { return std::ranges::binary_search(people, e.second); });
    const auto stay = ptrdiff_t(entries.size());
    if (!stay) entries.reserve(people.size());
    for (long long uid : people)
        if (std::string key = keyOf(uid); !key.empty()) entries.emplace_back(std::move(key), uid);
    std::sort(entries.begin() + stay, entries.end());
    std::inplace_merge(entries.begin(), entries.begin() + stay, entries.end());
}

const std::vector<PeopleInOrder::Entry>& PeopleInOrder::now() {
    const size_t reported = g_forgotten + g_changed.size();
    if (applied == reported) return entries;
    if (applied < g_forgotten) entries.clear();
    move(applied < g_forgotten ? all()
                               : std::vector(g_changed.begin() + ptrdiff_t(applied - g_forgotten), g_changed.end()));
    applied = reported;
    changes++;
    return entries;
}

// ---- by name ----

std::vector<long long> everybody() {
    std::vector<long long> ids;
    for (const auto& [uid, user] : g_users) ids.push_back(uid);
    return ids;
}

bool accountExists(long long uid) { return uid == g_me.id || g_users.count(uid) || profileOf(uid).refusal.empty(); }

long long userNamed(const std::string& name) {
    static PeopleInOrder byName(everybody, [](long long uid) { return lowerAscii(userOf(uid).name); });
    const auto& all = byName.now();
    const auto found = std::ranges::lower_bound(all, PeopleInOrder::Entry(name, LLONG_MIN));
    return found != all.end() && found->first == name ? found->second : 0;
}

std::wstring usernameOf(long long uid) {
    const std::string& name = uid == g_me.id ? g_me.name : userOf(uid).name;
    return W(name.empty() ? profileOf(uid).name : name);
}

// Returns the display name, or the username if nothing of that can be seen.
static std::wstring shownName(const std::string& display, const std::string& username) {
    // Letters without ink: those of Korean and Braille, and the soft hyphen.
    constexpr std::wstring_view FILLERS = L"\u00AD\u115F\u1160\u2800\u3164\uFFA0";
    const auto hidden = [&](wchar_t c) { return isInvisible(c) || !wcwidth(c) || FILLERS.find(c) != FILLERS.npos; };
    const std::wstring name = W(display);
    return std::ranges::all_of(name, hidden) ? W(username) : name;
}

std::wstring wname(long long uid) {
    if (uid == 0) return L"Quorvel";
    if (uid == g_me.id) return shownName(g_me.display, g_me.name);
    auto user = g_users.find(uid);
    if (user == g_users.end()) {
        const Profile& p = profileOf(uid);
        return p.loaded ? shownName(p.display, p.name) : L"Deleted User";
    }
    return shownName(user->second.display, user->second.name);
}
