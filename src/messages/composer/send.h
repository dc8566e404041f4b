// Sending and editing: what Enter does with the text in the composer.
// Called by the composer's field and button, reply and edit actions, and whatever sends a ready text.
// UI thread. A message appears when the service sends it back, never before.
#pragma once
#include <string>

struct Channel;
struct Msg;

// Ids of messages; 0: none. Never both. g_editing below 0: the id of a Text whose message isn't there yet.
extern long long g_replyTo;
extern long long g_editing;
// The page with my last message here is on its way: what is typed meanwhile belongs to its edit.
extern bool g_editsLast;
extern std::string g_editBegan; // what the message said then; empty: nobody knows

void startReply(long long mid); // keeps the text in the field
void startEdit(long long mid, std::string content);
void editLastOwn();                   // the newest ordinary message of mine here
void editedMeanwhile(const Msg& msg); // on another device
void cancelReplyOrEdit();

bool isSlow(const Channel& c); // for me

void sendComposer();
// Past the composer, as it stands. A GIF is the answer that was begun there.
void sendMessageText(long long cid, const std::string& text, bool gif = false);
