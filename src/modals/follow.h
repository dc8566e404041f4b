// Keeps a draft up to date: what I have not edited follows the changes of others, so that Save doesn't undo them.
// Called before each frame with the record as it was in the last frame (`was`) and as it is now. UI thread.
#pragma once
#include <set>
#include <string>

void fillField(int slot, const std::string& stored);    // `slot`: a text field, such as FIELD_BIO
bool fieldDiffers(int slot, const std::string& stored); // true if the field has an unsaved change
void fieldSaved(int slot); // the service has accepted the text, but its record may contain a tidied version of it

template <class Edited, class Stored>
void followValue(Edited& edited, const Stored& was, const Stored& now) {
    if (edited == Edited(was)) edited = Edited(now);
}
void followField(int slot, const std::string& was, const std::string& now);
// The bits that are `touched` come from `edited`, all others from `now`.
inline long long mergedBits(long long edited, long long now, long long touched) {
    return (edited & touched) | (now & ~touched);
}

// These two also remove a chosen channel or role that has been deleted.
void followChannel(long long& edited, long long was, long long now);
void followRoles(std::set<long long>& edited, const std::set<long long>& was, const std::set<long long>& now);
