// Writes Opus packets into an Ogg file. Called by the recorder of voice messages. Any thread.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

// Appends one page with these packets. They must fit into 255 lacing values: about 255 short packets.
void oggPage(std::string& out, const std::vector<std::string>& packets, uint8_t headerType, int64_t granule,
             uint32_t serial, uint32_t sequence);
std::string oggOpus(const std::vector<std::string>& frames); // a complete file from frames of sound::Encoder
