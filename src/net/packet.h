// The packet: the one unit of exchange with the service and with the screen-share worker, and its form on the wire.
// Called by whoever builds a request or reads an answer. Needs nothing but the standard library.
// Any thread; a packet belongs to the thread that holds it.
#pragma once
#include <map>
#include <string>
#include <vector>

// Values are arbitrary bytes. Numbers travel as decimal text, flags as "1" or "0", text as UTF-8.
// A missing key and an empty value read the same.
using Rec = std::map<std::string, std::string>;

struct Pkt {
    std::string type;
    std::vector<Rec> records;

    // Set a field of the first record, which is created when there is none.
    Pkt& s(const std::string& key, const std::string& value);
    Pkt& s(const std::string& key, const char* value);
    Pkt& s(const std::string& key, int value);
    Pkt& s(const std::string& key, long long value);

    // Read a field of the first record.
    std::string g(const std::string& key) const;
};

// Read a field of any record.
std::string rg(const Rec& record, const char* key);

// The whole frame, its four length bytes included. What exceeds the format is cut without notice: the type and keys
// after 255 bytes, packets after 1000 records, records after 64 fields (in key order). Values are never cut.
std::string encode(const Pkt& packet);

// Reads a frame's body, without the length bytes. After false `out` may be half filled: drop it.
bool decode(const std::string& body, Pkt& out);
