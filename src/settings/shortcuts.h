// Recording a shortcut or the key for push to talk: a page sets g_bindRec or g_capturePtt, and the next key is
// recorded. Called by the settings pages and the window procedures. UI thread.
#pragma once

extern int g_bindRec;         // the shortcut that is being recorded, 0 to 3; -1 for none
extern bool g_capturePtt;     // the key for push to talk is being recorded
extern bool g_bindOk[4];      // the shortcut also works while another program is in front, or has no keys
bool shortcutTypes(int slot); // its key types something, alone or with Shift: as a shortcut it no longer does
bool capturePttKey(int vk);   // called with each key; true while recording: then it must have no other effect
void endKeyRecording();       // cancels
