// The settings of the plugin being edited: finding them, naming them in blocks, adding one.
// Called by new blocks, block sentences, the Details tab, the setting picker, pasting. UI thread only.
// Each setting has a label box and a hint box on the Details tab, which must be kept in step with it.
#pragma once
#include "plugins/program/model/document.h"

std::string plFirstSet(const std::string& type); // the key of the first setting of that type; empty when there is none

extern const std::vector<PlSet>* g_plSetsView; // while an example of the guide is drawn: its settings; else null

// These two look into g_plSetsView when it is set.
std::wstring plSetLabel(const std::string& key); // "(pick a setting)" for an empty key, "(key?)" for an unknown one
bool plSetIsList(const std::string& key);        // it is a role list

// With the type's usual label, and a key ("channel1", "list2") that this plugin has never had: servers keep what they
// chose for a setting under its key, even when the setting is gone.
PlSet plNewSetting(const std::string& type);

// Appends it and fills its boxes. False, silently, when its key is taken or the plugin is full. The caller records the
// change.
bool plAddSetting(const PlSet& setting);

void plTellOfSetting(); // that one was added on the way

void plLoadSettingBoxes(); // after settings were removed or replaced
void plLoadDetailBoxes();  // the same, and name and description
