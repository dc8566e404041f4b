// What is told about a person wherever a profile shows: name, handle and status line, and the box beneath them.
// Called by the profile card, the full profile, and the preview on the profile page.
// UI thread; the painters inside a frame.
#pragma once
#include <string>

// From my account, or from record and profile.
struct PersonFacts {
    long long uid = 0, gid = 0; // gid 0: outside any server
    std::wstring display;
    std::string name, custom, bio, pronouns;
    int banner = 0;
    long long created = 0;
};
PersonFacts personFacts(long long uid, long long gid);

std::wstring handleOf(long long uid); // "@pia", which tells namesakes apart; empty when it is not known

void askProfile(long long uid, long long gid);
void needProfile(long long uid, long long gid); // asks once in each connection
bool needName(long long uid); // the profile has it where the service sends no record; false until it is there

void paintPersonHandle(const PersonFacts& p, int x, int y, int w); // user name, pronouns and badges
// Name with crown and role, handle, custom status. Both return the height.
int paintPersonName(const PersonFacts& p, int x, int y, int w);
int personNameHeight(const PersonFacts& p, int w);

// The box with about me, roles and member since; placeholders until the profile is there, or the reason why it does not
// come. Both return the height. What has no room in the given one is left out, from a whole line on.
int paintPersonInfo(const PersonFacts& p, int x, int y, int w, int room = 1 << 20);
int personInfoHeight(const PersonFacts& p, int w, int room = 1 << 20);
