// Lists of people in an order, for servers of a hundred thousand: when somebody comes, changes or goes, only he moves.
// app/packets tells who; called by lists of members and searches by name. UI thread only.
#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

// Whoever writes a record says whom it concerns: by name, presence, roles or membership.
void personChanged(long long uid);
void peopleChanged(); // all of them may be

class PeopleInOrder {
public:
    using Entry = std::pair<std::string, long long>; // key and user id: in this order

    // `all` have a chance to be in the list; whose key is empty is not.
    PeopleInOrder(std::function<std::vector<long long>()> all, std::function<std::string(long long uid)> keyOf)
        : all(std::move(all)), keyOf(std::move(keyOf)) {}
    PeopleInOrder(const PeopleInOrder&) = delete;

    const std::vector<Entry>& now(); // valid until the next call
    unsigned version() const { return changes; }

private:
    void move(std::vector<long long> people);

    std::function<std::vector<long long>()> all;
    std::function<std::string(long long)> keyOf;
    std::vector<Entry> entries;
    size_t seen = 0; // of what was told
    unsigned changes = 0;
};

std::vector<long long> everybody(); // whom I know at all, by id
// False once the service has said that there is no such account. Messages, friends and members go on naming it. A
// record of it says nothing: who has left my last server has none either.
bool isKnown(long long uid);

long long userNamed(const std::string& name); // in lower case; 0 for nobody
std::wstring usernameOf(long long uid);       // empty when the service has not told it
std::wstring wname(long long uid);            // the name to show; 0 is the service itself
