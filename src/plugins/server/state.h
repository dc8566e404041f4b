// What the service has told about plugins: those of one server, the library and the user's own.
// Read by the Plugins tab and the maker, written by the packets; the roof tells of the connection.
// UI thread.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "modals/awaited.h"
#include "net/packet.h"
#include "plugins/program/model/document.h"

enum PlView : int { PLV_INSTALLED = 0, PLV_LIBRARY = 1, PLV_FORM = 2, PLV_LOG = 3 };
enum PlFormMode : int { PLFORM_NONE = 0, PLFORM_ADD = 1, PLFORM_SETTINGS = 2, PLFORM_UPDATE = 3 };

// The Plugins tab of one server. Records are kept as they came.
struct PlServerView {
    long long gid = 0;
    PlView view = PLV_INSTALLED;
    Rec info; // limits, usage and linked storage
    std::vector<Rec> installed;
    bool loaded = false;
    std::wstring refusal;  // why it did not load
    bool outdated = false; // changed while the settings were closed: asked for when the tab shows again

    std::vector<Rec> library;
    std::vector<int> libHeights; // of its rows when they were last painted; 0: not yet
    Awaited libLoading;

    PlFormMode formMode = PLFORM_NONE;
    Rec formPlugin;
    long long formIid = 0; // 0 when adding
    std::vector<PlSet> formSets;
    std::map<std::string, std::string> formValues; // by key; texts live in their fields until the form is sent
    bool consent = false;

    long long logIid = 0;
    std::string logLines;
    std::wstring logName;

    bool storageForm = false;
    Awaited storageBusy;
};
extern PlServerView g_plv;

extern std::vector<Rec> g_plMine; // the user's own plugins; a "pl_mine" request renews them
extern bool g_plMineLoaded;
const Rec* plMine(long long pid); // of those; null when it is none

// A record's "settings" and "values". Both are JSON from other people: what does not read gives nothing.
std::vector<PlSet> plSetsFrom(const std::string& json);
std::map<std::string, std::string> plValsFrom(const std::string& json);

// ---- requests; their answers fill the state above ----

void plServerOpen(long long gid); // starts the tab afresh for that server
void plAskServer();
void plAskLibrary(); // for what stands in its search box
void plAskLog();
void plAskMine();
