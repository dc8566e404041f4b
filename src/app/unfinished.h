// Keeps the account's unfinished work for the next run, however this one ends: texts that were not sent or not
// confirmed, and the plugin in the maker. It is stored beside the session's token, and encrypted in the same way.
// Called by the dispatcher, the timers, sign-out and shutdown. UI thread, which never waits for the disk.
#pragma once

constexpr unsigned NOTICE_UNFINISHED = 12; // wParam of WM_QV_NOTICE, like those in base/mainwindow.h

void fetchUnfinished();  // starts reading it, after each "ready"
void takeUnfinished();   // called by NOTICE_UNFINISHED: it has been read
void finishUnfinished(); // saves it for the last time, while the text fields still exist
void dropUnfinished();   // deletes it, because the user has signed out
