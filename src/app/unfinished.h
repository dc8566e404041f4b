// What the account has begun and not finished outlasts the program, however that ends: half-written messages, those
// that nobody has confirmed, and the plugin in the making. It lies beside the session's token, sealed like it.
// Called by the dispatcher, the timers, the sign-out and the end, on the UI thread, which never waits for the disk.
#pragma once

constexpr unsigned NOTICE_UNFINISHED = 12; // of WM_QV_NOTICE, as those in base/mainwindow.h

void fetchUnfinished();  // with each "ready"
void takeUnfinished();   // NOTICE_UNFINISHED: it has been read
void finishUnfinished(); // the last time, while the text fields are still there
void dropUnfinished();   // signed out: nothing stays on the disk
