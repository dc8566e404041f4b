// Text fields: 128 real edit controls, each with a slot number, which are placed again in every frame.
// Painters call field(); fstr and fset read and write the texts. UI thread only.
// A field that is under a dialog, or partly scrolled out of view, is only painted: its control would cover the frame.
#pragma once
#include <functional>
#include <initializer_list>
#include <map>
#include <string>
#include <vector>

#include "platform/platform.h"

constexpr int FIELD_COUNT = 128;
constexpr int FIELD_ID = 100; // control id of slot 0, the others follow

// The slots. The kind, length limit and hint of each are set when the window is created.
enum : int {
    FIELD_LOGIN = 0,
    FIELD_LOGIN_PASSWORD = 1,
    FIELD_REG_EMAIL = 2,
    FIELD_REG_NAME = 3,
    FIELD_REG_PHONE = 4,
    FIELD_REG_PASSWORD = 5,
    FIELD_REG_PASSWORD2 = 6,
    FIELD_LOGIN_CODE = 7,
    FIELD_COMPOSER = 8,
    FIELD_ADD_FRIEND = 9,
    FIELD_DIALOG = 10, // the text of most dialogs
    FIELD_DIALOG_PASSWORD = 11,
    FIELD_DIALOG_CODE = 12,
    FIELD_DISPLAY_NAME = 13,
    FIELD_NEW_EMAIL = 14,
    FIELD_EMAIL_PASSWORD = 15,
    FIELD_OLD_PASSWORD = 16,
    FIELD_NEW_PASSWORD = 17,
    FIELD_NEW_PASSWORD2 = 18,
    FIELD_ACCOUNT_CODE = 19,
    FIELD_PRONOUNS = 20,
    FIELD_BIO = 21,
    FIELD_GUILD_NAME = 22,
    FIELD_GUILD_TEXT = 23,
    FIELD_ROLE_NAME = 24,
    FIELD_CHANNEL_NAME = 25,
    FIELD_CHANNEL_TOPIC = 26,
    FIELD_TERMS = 27, // read-only
    FIELD_VERIFY_CODE = 28,
    FIELD_FORGOT_EMAIL = 29,
    FIELD_FORGOT_CODE = 30,
    FIELD_FORGOT_PASSWORD = 31,
    FIELD_FORGOT_PASSWORD2 = 32,
    FIELD_EMAIL_CODE = 33,
    FIELD_CAPTCHA = 34,
    FIELD_AD_CAPTCHA = 35,
    FIELD_JOIN_TEXT = 36,
    FIELD_LEAVE_TEXT = 37,
    FIELD_SETTINGS_SEARCH = 38,
    FIELD_PLUGIN_NAME = 39,
    FIELD_PLUGIN_TEXT = 40,
    FIELD_OPERAND = 41,      // four lines of the block inspector
    FIELD_OPERAND_LONG = 45, // and its box of several lines
    FIELD_LIBRARY_SEARCH = 46,
    FIELD_PALETTE_SEARCH = 47,
    FIELD_GUIDE_SEARCH = 48,
    FIELD_TEST_TEXT = 49,
    FIELD_CODE_FIND = 50,
    FIELD_SETTING_LABEL = 51, // one for each of a plugin's 16 settings
    FIELD_SETTING_HINT = 67,  // also 16
    FIELD_CONDITION = 83,     // two for each of six comparisons
    FIELD_CONDITION_TO = 95,  // and the upper bound of each
    FIELD_VARIABLE_NAME = 101,
    FIELD_SETTING_VALUE = 102, // 16, in the form of a plugin that is installed
    FIELD_STORAGE = 118,       // five lines of the form for linked storage
    FIELD_STORAGE_SECRET = 123,
    FIELD_STORAGE_LAST = 124,
    FIELD_MESSAGE_SEARCH = 125,
    FIELD_ROLE_TAG = 126,
    FIELD_DIALOG_LONG = 127,
};
inline bool isMakerField(int slot) { return slot >= FIELD_PLUGIN_NAME && slot <= FIELD_VARIABLE_NAME; } // plugin maker

struct EditSlot {
    HWND hwnd = nullptr;
    bool placed = false; // in this frame
    bool shown = false;  // the control is visible
    bool multiline = false;
    bool password = false;
    bool revealed = false; // the user has made the password readable
    RECT editRect{};       // where this frame places it
    RECT curRect{};        // where it is on the screen
    std::function<void()> onEnter;
    COLORREF lastBg = 0; // the background in its last frame; 0 before the first one
};
extern EditSlot g_f[FIELD_COUNT];

extern std::vector<int> g_tab;  // slots placed in this frame, in the order of the Tab key
extern unsigned g_lettersTyped; // counts what the user has typed or added, see writing.h
extern int g_focusField;        // gets the focus as soon as it is shown; -1: none
extern bool g_fieldsHidden;     // a dialog covers the layer that is being painted
extern RECT g_fieldClip;        // the visible part of the scrolled panel that is being painted; empty: everything

// The texts of a dialog on hold, by slot, while it is painted. Otherwise null: the texts are in the controls.
extern const std::map<int, std::wstring>* g_heldTexts;

// The panel of a ringing call over the darkened window. Fields under it are only painted, the others are darkened, too.
struct FieldCover {
    RECT panel{};
    COLORREF shade = 0;
    unsigned char alpha = 0;
};
extern FieldCover g_fieldCover;

// `padRight`: pixels that stay free for a button at the right end. `padLeft`: pixels from the left edge to the text, if
// it needs more room than usual, as for an icon. `bg` 0: the usual background, which shows the focus.
void field(int slot, RECT r, std::function<void()> onEnter = {}, COLORREF bg = 0, int padRight = 0, int padLeft = 0);
void eyeButton(RECT r, std::initializer_list<int> slots); // shows and hides the passwords of these slots
void revealPassword(int slot, bool reveal);

HFONT fieldFont(int slot);

std::string fstr(int slot);   // as UTF-8, lines end with LF
std::wstring ftext(int slot); // as in the control: lines end with CR LF
void fset(int slot, const std::wstring& text);
bool typedInto(int slot); // holds something, and not only what fset() has filled in

inline void clearFields(std::initializer_list<int> slots) {
    for (int slot : slots) fset(slot, L"");
}
