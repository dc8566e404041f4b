// The packet: the unit of exchange with the service and with the screen-share worker, and its encoding.
// Called by all who build a request or read an answer. Needs only the standard library.
// Any thread; a packet belongs to the thread that holds it.
#pragma once
#include <map>
#include <string>
#include <vector>

// Values are arbitrary bytes. Numbers are sent as decimal text, flags as "1" or "0", text as UTF-8.
// A missing key reads like an empty value.
using Rec = std::map<std::string, std::string>;

struct Pkt {
    std::string type;
    std::vector<Rec> records;

    // Set a field of the first record, and create that record if there is none.
    Pkt& s(const std::string& key, const std::string& value);
    Pkt& s(const std::string& key, const char* value);
    Pkt& s(const std::string& key, int value);
    Pkt& s(const std::string& key, long long value);

    // Read a field of the first record.
    std::string g(const std::string& key) const;
};

// Read a field of any record.
std::string rg(const Rec& record, const char* key);

// Returns the whole frame, including its four length bytes. Silently cuts what exceeds the format: the type and keys
// after 255 bytes, packets after 1000 records, records after 64 fields (in key order). Values are never cut.
std::string encode(const Pkt& packet);

// Reads a frame's body, without the length bytes. If it returns false, `out` may be incomplete.
bool decode(const std::string& body, Pkt& out);
