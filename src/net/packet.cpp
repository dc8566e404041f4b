#include "net/packet.h"

#include <algorithm>
#include <cstddef>

static const size_t MAX_NAME = 255; // the length of types and keys has one byte
static const size_t MAX_RECORDS = 1000;
static const size_t MAX_FIELDS = 64;

Pkt& Pkt::s(const std::string& key, const std::string& value) {
    if (records.empty()) records.emplace_back();
    records.front()[key] = value;
    return *this;
}

Pkt& Pkt::s(const std::string& key, const char* value) { return s(key, std::string(value ? value : "")); }
Pkt& Pkt::s(const std::string& key, int value) { return s(key, std::to_string(value)); }
Pkt& Pkt::s(const std::string& key, long long value) { return s(key, std::to_string(value)); }

std::string Pkt::g(const std::string& key) const {
    return records.empty() ? std::string() : rg(records.front(), key.c_str());
}

std::string rg(const Rec& record, const char* key) {
    auto field = record.find(key);
    return field == record.end() ? std::string() : field->second;
}

// ---- writing ----

static void put(std::string& out, size_t number, int bytes) {
    while (bytes--) out += char(number >> (8 * bytes) & 0xFF);
}

static void putName(std::string& out, const std::string& name) {
    size_t size = std::min(name.size(), MAX_NAME);
    put(out, size, 1);
    out.append(name, 0, size);
}

static size_t frameSize(const Pkt& packet) {
    size_t size = 4 + 1 + packet.type.size() + 2; // the numbers are the sizes that encode() passes to put()
    for (const Rec& record : packet.records) {
        size += 2;
        for (const auto& [key, value] : record) size += 1 + key.size() + 4 + value.size();
    }
    return size;
}

std::string encode(const Pkt& packet) {
    std::string out;
    out.reserve(frameSize(packet)); // screen frames and upload chunks are large: allocate only once
    put(out, 0, 4);                 // the length of the body, which is known only at the end
    putName(out, packet.type);
    size_t records = std::min(packet.records.size(), MAX_RECORDS);
    put(out, records, 2);
    for (size_t i = 0; i < records; i++) {
        size_t fields = std::min(packet.records[i].size(), MAX_FIELDS);
        put(out, fields, 2);
        for (auto field = packet.records[i].begin(); fields--; ++field) {
            putName(out, field->first);
            put(out, field->second.size(), 4);
            out += field->second;
        }
    }
    size_t body = out.size() - 4;
    for (int i = 0; i < 4; i++) out[i] = char(body >> (24 - 8 * i) & 0xFF);
    return out;
}

// ---- reading ----

namespace {
// Reads the body piece by piece. `ok` becomes false when it is too short, and stays so.
struct Reader {
    const std::string& body;
    size_t at = 0;
    bool ok = true;

    bool need(size_t bytes) { return ok = ok && bytes <= body.size() - at; }

    size_t number(int bytes) {
        if (!need(bytes)) return 0;
        size_t value = 0;
        while (bytes--) value = value << 8 | (unsigned char)body[at++];
        return value;
    }

    std::string text(size_t bytes) {
        if (!need(bytes)) return {};
        at += bytes;
        return body.substr(at - bytes, bytes);
    }
};
} // namespace

bool decode(const std::string& body, Pkt& out) {
    Reader in{body};
    out.type = in.text(in.number(1));
    out.records.clear();
    size_t records = in.number(2);
    // A record has at least two bytes: don't allocate memory for more records than can follow.
    if (!in.need(records * 2)) return false;
    out.records.resize(records);
    for (Rec& record : out.records) {
        for (size_t fields = in.number(2); in.ok && fields; fields--) {
            std::string key = in.text(in.number(1));
            std::string value = in.text(in.number(4));
            if (in.ok) record[std::move(key)] = std::move(value);
        }
        if (!in.ok) return false;
    }
    return in.ok && in.at == body.size();
}
