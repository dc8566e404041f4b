// What all profiles of a person have in common: name, handle and status line, and the box below them.
// Called by the profile card, the full profile, and the preview on the profile page.
// UI thread; the painters inside a frame.
#pragma once
#include <string>

// For myself from my account, for others from their record and profile.
struct PersonFacts {
    long long uid = 0, gid = 0;              // gid 0: outside any server
    std::wstring display;                    // the name that is shown
    std::string name, custom, bio, pronouns; // `name`: the unique user name; `custom`: the text of the status
    int banner = 0;
    long long created = 0;
};
PersonFacts personFacts(long long uid, long long gid);

std::wstring handleOf(long long uid); // "@pia"; unlike the name it is unique. Empty if it is not known

void paintPersonHandle(const PersonFacts& p, int x, int y, int w); // user name, pronouns and badges
// Name with crown and role, handle, custom status. Both return the height.
int paintPersonName(const PersonFacts& p, int x, int y, int w);
int personNameHeight(const PersonFacts& p, int w);

// The box with about me, roles and member since; placeholders until the profile has arrived, or the reason why it
// can't. Both return the height. Lines that don't fit into `room` are left out.
int paintPersonInfo(const PersonFacts& p, int x, int y, int w, int room = 1 << 20);
int personInfoHeight(const PersonFacts& p, int w, int room = 1 << 20);
