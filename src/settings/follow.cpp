/*
 * Carries changes of a stored record into a draft being edited, by comparing the draft with the
 * record's old and new values so that the user's own edits survive.
 */
#include "settings/follow.h"

#include "base/text.h"
#include "store/records.h"
#include "ui/fields.h"

bool fieldDiffers(int slot, const std::string& stored) {
    std::wstring filled = W(stored);
    std::erase(filled, L'\r');
    return fstr(slot) != U(filled);
}

void followField(int slot, const std::string& was, const std::string& now) {
    if (was != now && !fieldDiffers(slot, was)) fset(slot, W(now));
}

void followChannel(long long& edited, long long was, long long now) {
    if (edited == was || (edited && !g_channels.count(edited))) edited = now;
}

void followRoles(std::set<long long>& edited, const std::set<long long>& was, const std::set<long long>& now) {
    for (long long rid : now)
        if (!was.count(rid)) edited.insert(rid);
    // With was {1}, now {} and edited {1, 2}, role 2 stays as the user's own tick, unless it has
    // been deleted.
    std::erase_if(edited, [&](long long rid) { return !now.count(rid) && (was.count(rid) || !g_roles.count(rid)); });
}
