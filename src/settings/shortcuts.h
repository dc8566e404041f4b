// Recording a shortcut or the key for push to talk.
// Called by the settings pages and the window procedures. UI thread only.
// A page sets g_bindRec or g_capturePtt; the next key ends the recording.
#pragma once

extern int g_bindRec; // 0 to 3, -1 none
extern bool g_capturePtt;
extern bool g_bindOk[4];      // registered with the system
bool shortcutTypes(int slot); // it is a key that writes something, alone or with Shift, and is lost for that
bool capturePttKey(int vk);   // true: the key was recorded, nobody else gets it
void endKeyRecording();       // without a key
