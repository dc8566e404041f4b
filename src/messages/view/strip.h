// The strip of notice cards at the top of the content: maintenance and update.
// Painted by chat page and home view. UI thread.
#pragma once

int paintNotices(int x, int y, int w); // the height it took, 0 without a notice

void warnOfMaintenance(); // called by settle()

void startUpdate(); // opens the download page in the browser
