// Handles everything that the service sends, except what the session's filter has handled before.
// Called by the main window procedure with each packet, in order of arrival. UI thread; handlers never wait.
#pragma once
#include "net/packet.h"

void onPacket(Pkt& p);

// The `filter` of g_net, on the network thread: handles voice, screen and keep-alive packets, which must not wait.
bool packetFilter(Pkt& p);

// ---- the packet families, one file each ----
// Each returns true if it knows the type of the packet. Missing fields read as empty or 0.

bool onAccountPacket(Pkt& p); // greeting, sign-in steps, "ready", maintenance, two-factor set-up, forced sign-out
bool onRecordPacket(Pkt& p);  // sync, vs, remove, guild, guild_order, typing
bool onMessagePacket(Pkt& p); // msg, msg_update, msg_del, history, pins, search
bool onVoicePacket(Pkt& p);   // voice_ok, voice_kicked, calls, streams
bool onCachePacket(Pkt& p);   // profiles, invites, GIFs, uploads, downloads
bool onNoticePacket(Pkt& p);  // moderation, reports, lists of the server settings, ads, updates

void onReady(const Pkt& p); // all records of the account, after each sign-in and each lost connection
bool sendCrashReport();     // of an earlier run; false: nothing was sent

// "ok" and "error": answers to requests. "ctx" names the type of the request.
void onReply(Pkt& p);

void historyRefused(long long cid); // the service has refused a page of messages

// ---- what several families share ----

void resetData();                  // forgets all records, and nothing else
void applyRec(const Rec& rec);     // inserts or replaces what `rec` describes; what it leaves out becomes empty
void removeRecord(const Rec& rec); // removes what the record names
// The service has told the id of a conversation. If the user has begun it here, that replaces its provisional id.
void conversationIdTold(long long cid);
void forgetChannel(long long cid); // and its messages and unread marks; the caller selects another one

void invalidateCards();                         // repaints the open cards and panels, which are windows of their own
void sessionEnded(const std::wstring& message); // by the service

bool removalNoticeWaits(); // the notice that I was removed from a server waits until the user has stopped typing

void readUpdateFields(const Pkt& p); // ignores offers that are old or incomplete, or whose address is not https

void onFileData(Pkt& p);
void onFileErr(const std::string& fid);

// ---- memory, and answers that don't come ----

// Frees downloads, GIFs, the decoded voice clip and loaded messages that are not visible. Recently used ones stay,
// unless `aggressive`: the user is away.
void memoryCleanup(bool aggressive);
void trimLongLists();          // every second, also while the user is there
bool onScreen(uint32_t stamp); // painted in the last frame: painters stamp things with its tick
void makeRoomForPictures();    // before decoding one: if memory gets scarce, frees those that are not visible

// The connection was lost, or maintenance refuses everything: no answers will come. Forms and dialogs are usable again.
void stopWaiting();
void stopWaitingInVain(); // every second: gives up answers that are long due

// Called at the end of "ready": requests again what the window still waits for, such as lists and files, and starts
// small uploads again. Each kind of request that loads something needs a line here; what changes something doesn't.
void resumeRequests();
void resumePanels(); // the same for pins, search results and GIFs
