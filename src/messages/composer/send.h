// Sends and edits messages: what Enter does with the text in the composer. The message list shows only what the service
// has sent back. Called by the composer, the actions to reply and edit, and all that sends a ready text. UI thread.
#pragma once
#include <string>

struct Channel;
struct Msg;

// Ids of messages, or 0; at most one of them is set. g_editing below 0: a Text::id, because the text isn't posted yet.
extern long long g_replyTo;
extern long long g_editing;
// The user wants to edit the last message, which isn't loaded yet. What is typed meanwhile will be added to it.
extern bool g_editsLast;
extern std::string g_editBegan; // what the message said when the edit began; empty: unknown

void startReply(long long mid); // keeps the text in the composer
void startEdit(long long mid, std::string content);
void editLastOwn();                   // my last message in this channel, even if it isn't posted yet
void editedMeanwhile(const Msg& msg); // called for each changed message; an edit without changes shows its new words
void cancelReplyOrEdit();

bool isSlow(const Channel& c); // slow mode applies to me

void sendComposer();
// Sends this text, whatever is in the composer. A GIF becomes the reply that was begun there.
void sendMessageText(long long cid, const std::string& text, bool gif = false);
