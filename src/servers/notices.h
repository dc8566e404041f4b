// The strip of notice cards at the top of the content: maintenance and update.
// Called by chat page and home view. UI thread, inside a frame.
#pragma once

int paintNotices(int x, int y, int w); // the height it took, 0 without a notice

void startUpdate(); // opens the download page in the browser
