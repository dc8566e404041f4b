// The client's reaction to everything the service sends, except what the session's filter took before.
// Called by the main window procedure, with each packet in order of arrival.
// UI thread; a handler stays short and never waits.
#pragma once
#include "net/packet.h"

void onPacket(Pkt& p);

// The `filter` of g_net, on the network thread: takes voice, screen and keep-alive packets, which must not wait.
bool packetFilter(Pkt& p);

// ---- the packet families, one file each ----
// True when the type is one of theirs. Each updates what it owns and repaints; missing fields read as empty or 0.

bool onAccountPacket(Pkt& p); // greeting, sign-in steps, "ready", maintenance, two-factor set-up, forced sign-out
bool onRecordPacket(Pkt& p);  // sync, vs, remove, guild, guild_order, typing
bool onMessagePacket(Pkt& p); // msg, msg_update, msg_del, history, pins, search
bool onVoicePacket(Pkt& p);   // voice_ok, voice_kicked, calls, streams
bool onCachePacket(Pkt& p);   // profiles, invites, GIFs, uploads, downloads
bool onNoticePacket(Pkt& p);  // moderation, reports, lists of the server settings, ads, updates

void onReady(const Pkt& p); // of the first family: all records of the account, after each sign-in and reconnection
bool sendCrashReport();     // what an earlier run left behind; false: nothing was sent

// "ok" and "error": answers to a request, told apart by the request's type in "ctx".
void onReply(Pkt& p);

void historyRefused(long long cid); // of the messages

// ---- what several families share ----

void resetData();                  // forgets all records, and nothing else
void applyRec(const Rec& rec);     // inserts or replaces what one record describes, with all that follows from it
void removeRecord(const Rec& rec); // removes what one record names
// Its record is there: what was begun with that person goes on under this number.
void conversationTold(long long cid);
void forgetChannel(long long cid); // with its messages and marks; who looks at it is the caller's care

// Repaints the open cards and panels, which are windows of their own.
void invalidateCards();

void sessionEnded(const std::wstring& message); // by the service

bool removalWaits(); // its notice does, for the end of a sentence

void readUpdateFields(const Pkt& p); // ignores an offer that is old, incomplete or leads to no https address

void onFileData(Pkt& p);
void onFileErr(const std::string& fid);

// ---- around them ----

// Trims downloads, GIFs, the decoded voice clip and message lists; what the present frame shows stays.
// `aggressive` is for an idle client and spares nothing else.
void memoryCleanup(bool aggressive);
void trimLongLists();          // every second, also while somebody is there
bool onScreen(uint32_t stamp); // painters stamp what they draw with the frame's tick
void makeRoomForPictures();    // before one is decoded: near their budget, those that nobody sees go

// Nobody answers what a lost connection carried, nor what maintenance refuses: forms and dialogs may be used again.
void stopWaiting();
void stopWaitingInVain(); // every second: some answers never come

// Asks again for everything that a lost connection left unanswered. Runs at the end of "ready"; whoever adds a request
// with a waiting state adds it there.
void resumeRequests();
void resumePanels(); // the popups wait for these answers
