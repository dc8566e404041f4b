// Sorted lists of people, quick enough for servers with 100,000 members: a change moves only the people concerned.
// Changes are reported by app/packets. Called by member lists and searches by name. UI thread only.
#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

// Must be called when a record changes somebody's name, presence, roles or membership.
void personChanged(long long uid);
void peopleChanged(); // the same for everybody at once

class PeopleInOrder {
public:
    using Entry = std::pair<std::string, long long>; // sort key and user id

    // `all` returns all people who may be in the list. Those with an empty key are left out.
    PeopleInOrder(std::function<std::vector<long long>()> all, std::function<std::string(long long uid)> keyOf)
        : all(std::move(all)), keyOf(std::move(keyOf)) {}
    PeopleInOrder(const PeopleInOrder&) = delete;

    const std::vector<Entry>& now();             // the up-to-date list, valid until the next call
    unsigned version() const { return changes; } // changes whenever now() has updated the list

private:
    void move(std::vector<long long> people); // to where their keys belong now

    std::function<std::vector<long long>()> all;
    std::function<std::string(long long)> keyOf;
    std::vector<Entry> entries;
    size_t applied = 0; // number of reported changes that are in `entries`
    unsigned changes = 0;
};

std::vector<long long> everybody(); // ids of all users with a record
// False if the service has said that this account doesn't exist. Messages, friends and members may still name it. A
// missing record proves nothing: people with whom I share no server any more have none either.
bool accountExists(long long uid);

long long userNamed(const std::string& name); // `name` in lower case; 0 if nobody has it
std::wstring usernameOf(long long uid);       // empty if the service has not told it
std::wstring wname(long long uid);            // display name; 0 is the service itself
