// What the service has told about plugins: those of one server, the library and the user's own.
// Read by the Plugins tab and the maker, written by packets.cpp. UI thread.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "modals/awaited.h"
#include "net/packet.h"
#include "plugins/program/model/document.h"

enum PlView : int { PLV_INSTALLED = 0, PLV_LIBRARY = 1, PLV_FORM = 2, PLV_LOG = 3 };
enum PlFormMode : int { PLFORM_NONE = 0, PLFORM_ADD = 1, PLFORM_SETTINGS = 2, PLFORM_UPDATE = 3 };

// The Plugins tab of one server. Records are kept as the service has sent them.
struct PlServerView {
    long long gid = 0;
    PlView view = PLV_INSTALLED;
    Rec info; // limits, usage and linked storage (see storage.cpp)
    std::vector<Rec> installed;
    bool loaded = false;
    std::wstring refusal;  // the service's reason if a list could not be loaded
    bool outdated = false; // plugins have changed while the settings were closed: requested again when the tab is shown

    std::vector<Rec> library;
    std::vector<int> libHeights; // of its rows when they were last painted; 0: not yet
    Awaited libLoading;

    PlFormMode formMode = PLFORM_NONE;
    Rec formPlugin;
    long long formIid = 0; // id of the installed plugin; 0 when adding one
    std::vector<PlSet> formSets;
    std::map<std::string, std::string> formValues; // by key; a text is in its text field until the form is sent
    bool consent = false;

    long long logIid = 0;
    std::string logLines;
    std::wstring logName;

    bool storageForm = false;
    Awaited storageBusy;
};
extern PlServerView g_plv;

extern std::vector<Rec> g_plMine; // the user's own plugins; requested by plAskMine()
extern bool g_plMineLoaded;
const Rec* plMine(long long pid); // one of these, or null

// Read a record's "settings" and "values". Both are JSON written by other users: invalid text gives an empty result.
std::vector<PlSet> plSetsFrom(const std::string& json);
std::map<std::string, std::string> plValsFrom(const std::string& json);

// ---- requests; their answers fill the state above ----

void plServerOpen(long long gid); // resets the tab for this server and requests its plugins
void plAskServer();
void plAskLibrary(); // with the text in its search box
void plAskLog();
void plAskMine();
