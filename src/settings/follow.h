// An edited copy follows its record wherever I have not touched it: Save must not undo what somebody else has changed.
// Called by the drafts before each frame, with the record as it was in the frame before and as it is now.
// UI thread.
#pragma once
#include <set>
#include <string>

void fillField(int slot, const std::string& stored);
bool fieldDiffers(int slot, const std::string& stored); // from what filling it with that text would give
void fieldSaved(int slot); // the service has taken what stands there, though its record may say it more tidily

template <class Edited, class Stored>
void followValue(Edited& edited, const Stored& was, const Stored& now) {
    if (edited == Edited(was)) edited = Edited(now);
}
void followField(int slot, const std::string& was, const std::string& now);
inline long long mergedBits(long long edited, long long now, long long touched) {
    return (edited & touched) | (now & ~touched);
}

void myRecordCame(bool changed); // the open profile page asks for what that leaves out

// These two also drop a choice of mine that has been deleted.
void followChannel(long long& edited, long long was, long long now);
void followRoles(std::set<long long>& edited, const std::set<long long>& was, const std::set<long long>& now);
