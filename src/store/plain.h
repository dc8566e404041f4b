// Reads texts without drawing them: finds invite links and GIFs, and turns markup into one plain line.
// Called for each message, reply, notification and search result, and by the dialog for joining a server.
// UI thread. All text is UTF-8, except for the line to show.
#pragma once
#include <optional>
#include <string>

// Finds the first invite link: its position and length in bytes, and its code. They are set only if there is one.
bool inviteFind(const std::string& text, size_t& pos, size_t& len, std::string& code);
std::string inviteCodeIn(const std::string& text); // empty if there is none

bool isGif(const std::string& text); // true if the text is nothing but the address of a GIF

// The message as plain text, with "[spoiler]" in place of spoilers. Not shortened. A text with words from right to left
// contains invisible marks that keep their order: it is only for showing.
std::string plainPreview(const std::string& text);

// Describes a message in one line. Without text, the line says that files were sent. `files`: their number, if known.
std::wstring messageLine(const std::string& content, std::optional<size_t> files = {});
