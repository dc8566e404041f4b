// Text services without drawing: invite links and GIFs in a text, and markup as one plain line.
// Called by the record store for each message, replies, notifications, search, the join dialog.
// UI thread; UTF-8 in and out.
#pragma once
#include <optional>
#include <string>

// The first invite link: its bytes and its code. The outputs are written only when there is one.
bool inviteFind(const std::string& text, size_t& pos, size_t& len, std::string& code);
std::string inviteCodeIn(const std::string& text); // empty for none

bool isGif(const std::string& text); // it is nothing but the address of one

// As the message is shown, but spoilers become "[spoiler]". Not shortened.
std::string plainPreview(const std::string& text);

// What a message says in one line: without words it has sent files, of which some places know the number.
std::wstring messageLine(const std::string& content, std::optional<size_t> files = {});
