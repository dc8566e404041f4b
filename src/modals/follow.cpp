#include "modals/follow.h"

#include "base/text.h"
#include "store/records.h"
#include "ui/fields.h"

static std::map<int, std::string> g_saved; // accepted texts, until the record arrives or the field is filled

void fillField(int slot, const std::string& stored) {
    g_saved.erase(slot);
    fset(slot, W(stored));
}

void fieldSaved(int slot) { g_saved[slot] = fstr(slot); }

bool fieldDiffers(int slot, const std::string& stored) {
    auto saved = g_saved.find(slot);
    if (saved != g_saved.end() && saved->second == fstr(slot)) return false;
    std::wstring filled = W(stored);
    std::erase(filled, L'\r'); // fstr() removes them, too
    return fstr(slot) != U(filled);
}

void followField(int slot, const std::string& was, const std::string& now) {
    if (was == now) return;
    if (!fieldDiffers(slot, was)) fillField(slot, now);
    g_saved.erase(slot); // the record has arrived
}

void followChannel(long long& edited, long long was, long long now) {
    if (edited == was || (edited && !g_channels.count(edited))) edited = now;
}

void followRoles(std::set<long long>& edited, const std::set<long long>& was, const std::set<long long>& now) {
    for (long long rid : now)
        if (!was.count(rid)) edited.insert(rid);
    std::erase_if(edited, [&](long long rid) { return !now.count(rid) && (was.count(rid) || !g_roles.count(rid)); });
}
