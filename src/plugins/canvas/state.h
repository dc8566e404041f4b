// All that the plugin maker knows about the one plugin being edited, and about the work in progress on it.
// Called by the maker's painters, edits and keys, and the answers of the service. UI thread only.
// Leaving the maker keeps the state: only plReset() lets go of a plugin.
#pragma once
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "modals/awaited.h"
#include "net/packet.h"
#include "plugins/canvas/paths.h"

// PlEd::tab
enum : int { PL_TAB_BUILD, PL_TAB_DETAILS, PL_TAB_PUBLISH, PL_TAB_GUIDE };

// PlEd::panel, the side panel of the Build tab
enum : int {
    PL_PANEL_EDIT = 0, // "Insert" in code mode
    PL_PANEL_TEST = 1,
    PL_PANEL_CODE = 2,      // with blocks: their text
    PL_PANEL_CAN_DO = 2,    // in code mode
    PL_PANEL_VARIABLES = 3, // with blocks only
};

struct PlPan {
    float x = 0, y = 0;
};

struct PlEd {
    bool open = false; // false: the maker shows its start screen

    // The plugin in the service
    long long pid = 0; // 0: never saved
    int version = 0;
    bool published = false;
    int installs = 0;

    // Its details
    std::string name;  // mirrors FIELD_PLUGIN_NAME
    std::string descr; // mirrors FIELD_PLUGIN_TEXT
    std::string img;   // file id of its picture; empty: the icon shows
    int icon = 0;      // in PL_ICONS

    // Its document. While the code box holds an error, these are the last text that compiled.
    std::vector<PlSet> settings;     // labels and hints mirror FIELD_SETTING_LABEL + i and FIELD_SETTING_HINT + i
    std::set<std::string> keysGiven; // to settings since it was opened; some may be gone
    std::vector<PlNode> handlers;    // events and functions
    std::vector<PlNode> drafts;      // loose stacks

    // Saving
    std::string savedJson, savedMeta; // as last opened or saved; empty for a new plugin
    std::string sentJson, sentMeta;   // what the save in flight carries: its answer makes them the saved copies
    std::wstring savedText, sentText; // the same of the code box: more may change in it than the document shows
    std::optional<Pkt> heldSave;      // waits for the list of my plugins: it tells whether there is a newer version
    Awaited saving;                   // of this very plugin: a reset clears it, so a late answer finds it false
    int changes = 0;                  // counts the changes of document and details
    int dirtyAt = -1;                 // `changes` when plDirty() last compared; -1 makes it compare again
    bool dirty = false;               // what it found

    // The service's check
    std::string checkedJson;   // last sent to be checked
    bool checked = false;      // an answer has come since the plugin was opened
    bool checkRefused = false; // the last one was not even read, and is tried again
    std::string checkErr;      // empty: no problem
    PlPath errPath;            // the block that the check's or a test's error points at
    int checkErrLine = 0;      // that block's line in the code; 0 none
    std::string caps;          // what the plugin can do, as a comma list

    // What the author looks at
    int tab = PL_TAB_BUILD;
    int panel = PL_PANEL_EDIT;
    int guideAt = 0;       // the section that the guide shows
    PlPath selPath;        // empty, or a node that exists
    bool selElse = false;  // the "Otherwise" row of that If is meant
    bool changeBy = false; // the selected maths block is edited as "Change a variable by": chosen when it is loaded
    std::set<int> folded;  // indices into handlers
    PlPan pan, panTo;      // the canvas's offset as drawn, and where it glides to
    int nameTyped = -1;    // the box in which a name was typed that has not been left yet; -1 none
    int lastField = -1;    // the maker's box that had the keyboard last; -1 none
    PlPath lastFieldOf;    // the selection then
    int focusField = -1;   // takes the keyboard when it is next placed; -1 none

    // Code mode
    bool codeMode = false;
    std::string codeErr; // empty: the box's text compiles
    int codeErrLine = 0; // from 1

    // History, of plState() texts
    std::vector<std::string> undo; // oldest first; the last one is the present as of the last snapshot
    std::vector<std::string> redo; // most recent last

    // Test runs
    int testEvent = -1;     // index into handlers; -1: the selection's
    bool testRoles = false; // what "has the role" answers
    Awaited testing;
    std::string testData = "{}"; // the plugin's saved data inside tests, a JSON object
    std::string testErr;
    std::vector<std::map<std::string, std::string>> testSteps;
    std::vector<int> testStepHeights;             // of their texts, kept by the Test panel; empty: to be measured
    int testStepCount = -1;                       // -1: not run, or failed
    std::set<PlPath> testLit;                     // the blocks that the last run went through
    std::map<std::string, std::string> testVars;  // after the last good run
    std::map<std::string, std::string> testFills; // the same

    // The name box of the Variables panel
    std::string renameFrom;   // the variable or list being renamed; empty none
    bool nameBox = false;     // open for a new one
    bool nameBoxList = false; // which will be a list
};
extern PlEd g_ped;

// Counts the resets. What is answered late (a save, a deletion, an uploaded picture) notes the count when it asks,
// and touches g_ped only while it still is the same.
extern int g_plResets;
extern int g_plDeleteOf; // g_plResets when the last "pl_delete" went out

extern std::function<void()> g_plAfterSave; // waits for the save in flight ("Save and close"); empty: nothing

void plReset(); // a fresh, closed g_ped; withdraws its requests, counts the reset and drops g_plAfterSave

constexpr char PL_META_GAP = '\x1F';
constexpr char PL_STATE_GAP = '\x1E'; // JSON escapes it, so the first one in a state ends the document

std::string plJson();  // the document, loose stacks included, as it is saved, checked and tested
std::string plMeta();  // name, description, icon and picture, with PL_META_GAP between them
std::string plState(); // plJson(), PL_STATE_GAP, plMeta(): one step of the history
