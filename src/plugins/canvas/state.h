// The state of the plugin maker: the one plugin that is open in it, and what the user is doing with it.
// Used by the maker's painters, its edits and keys, and the handlers of the service's answers. UI thread only.
// The plugin stays open when the user leaves the maker: only plReset() closes it.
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
    PL_PANEL_EDIT = 0, // called "Insert" in code mode
    PL_PANEL_TEST = 1,
    PL_PANEL_CODE = 2,      // in block mode: the blocks as text
    PL_PANEL_CAN_DO = 2,    // in code mode
    PL_PANEL_VARIABLES = 3, // only in block mode
};

struct PlPan {
    float x = 0, y = 0;
};

struct PlEd {
    bool open = false; // false: the maker shows its start screen

    // The plugin as the service has it
    long long pid = 0; // 0 if it was never saved
    int version = 0;
    bool published = false;
    int installs = 0;

    // Its details
    std::string name;  // the text of FIELD_PLUGIN_NAME
    std::string descr; // the text of FIELD_PLUGIN_TEXT
    std::string img;   // file id of its picture; empty if it shows the icon
    int icon = 0;      // index into PL_ICONS

    // Its document. In code mode: what the last text without errors compiled to.
    std::vector<PlSet> settings; // labels and hints are the texts of FIELD_SETTING_LABEL + i, FIELD_SETTING_HINT + i
    std::set<std::string> keysGiven; // keys of the settings that were added since it was opened, also of deleted ones
    std::map<std::string, std::string> namesGiven; // names of variables, by what the user typed in other alphabets
    std::vector<PlNode> handlers;                  // events and functions
    std::vector<PlNode> drafts;                    // loose stacks: blocks below no event, which never run

    // Saving
    std::string savedJson, savedMeta; // plJson() and plMeta() as last opened or saved; empty if not saved yet
    std::string sentJson, sentMeta;   // the same of the pending save; copied to the saved ones when it is answered
    std::wstring savedText, sentText; // the same of the code box, whose text may change without changing the document
    std::optional<Pkt> heldSave;      // not sent yet: first the list of my plugins tells if there is a newer version
    Awaited saving;                   // heldSave or a sent save is pending
    int changes = 0;                  // counts the changes of document and details
    int dirtyAt = -1;                 // value of `changes` when plDirty() last compared; -1 makes it compare again
    bool dirty = false;               // the result of that comparison

    // The service's check
    std::string checkedJson;   // the document that was last sent to be checked
    bool checked = false;      // a check was answered since the plugin was opened
    bool checkRefused = false; // the service refused the last check itself; it is sent again
    std::string checkErr;      // the problem that the check found; empty for none
    PlPath errPath;            // the block with the problem that a check or a test found
    int checkErrLine = 0;      // that block's line in the code; 0 for none
    std::string caps;          // what the plugin can do, separated by commas

    // What the user looks at
    int tab = PL_TAB_BUILD;
    int panel = PL_PANEL_EDIT;
    int guideAt = 0;       // the section that the guide shows
    PlPath selPath;        // the selected event, function or block, which always exists; empty for none
    bool selElse = false;  // the "Otherwise" row of the selected If block is selected
    bool changeBy = false; // the selected maths block is edited as "Change a variable by"
    std::set<int> folded;  // indices into handlers
    PlPan pan, panTo;      // how far the canvas is scrolled: as drawn, and where it glides to
    int nameTyped = -1;    // slot of the text field with a name that is still being typed; -1 for none
    int lastField = -1;    // slot of the maker's text field that last had the keyboard; -1 for none
    PlPath lastFieldOf;    // selPath at that time
    int focusField = -1;   // slot of the text field that gets the keyboard when it is placed; -1 for none

    // Code mode
    bool codeMode = false; // edited as text instead of blocks
    std::string codeErr;   // why the text doesn't compile; empty if it does
    int codeErrLine = 0;   // counted from 1

    // History: texts of plState()
    std::vector<std::string> undo; // the oldest first; the last one is the state at the last plSnapshot()
    std::vector<std::string> redo; // the most recent last

    // Test runs
    int testEvent = -1;     // index into handlers; -1: the event of the selected block
    bool testRoles = false; // the answer to every "has the role" in the test
    Awaited testing;
    std::string testData = "{}"; // the plugin's saved data inside tests, a JSON object
    std::string testErr;
    std::vector<std::map<std::string, std::string>> testSteps;
    std::vector<int> testStepHeights;             // heights of the steps' texts; empty if not measured yet
    int testStepCount = -1;                       // -1 if no test has run, or it failed
    std::set<PlPath> testLit;                     // the blocks that the last run went through
    std::map<std::string, std::string> testVars;  // variables after the last successful run
    std::map<std::string, std::string> testFills; // fill-ins, such as "user.name", after that run

    // The name box of the Variables panel
    std::string renameFrom;   // the variable or list that is being renamed; empty for none
    bool nameBox = false;     // open for a new variable or list
    bool nameBoxList = false; // the new one will be a list
};
extern PlEd g_ped;

// Counts the calls of plReset. What takes time, such as a deletion or the upload of a picture, notes the number when it
// begins. If the number has changed at the end, another plugin is open by then.
extern int g_plResets;
extern int g_plDeleteOf; // g_plResets when the last "pl_delete" was sent; -1 for none

extern std::function<void()> g_plAfterSave; // runs after the pending save, for "Save and close"; may be null

void plReset(); // closes the plugin: clears g_ped and g_plAfterSave, and withdraws its requests

constexpr char PL_META_GAP = '\x1F';
constexpr char PL_STATE_GAP = '\x1E'; // never occurs in JSON, so the first one in a state ends the document

std::string plJson();  // the document with its loose stacks, as it is saved, checked and tested
std::string plMeta();  // name, description, icon and picture, with PL_META_GAP between them
std::string plState(); // plJson(), PL_STATE_GAP, plMeta(): one step of the history
