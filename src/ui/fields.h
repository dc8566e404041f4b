// Text fields: 128 real edit controls, addressed by slot number and placed anew in every frame.
// Painters come in with field(); everyone reads and writes the texts with fstr and fset. UI thread only.
// Under a dialog, or partly scrolled away, a field is painted instead of shown; its text stays.
#pragma once
#include <functional>
#include <initializer_list>
#include <string>
#include <vector>

#include "platform/platform.h"

constexpr int FieldCount = 128;

// The slots that screens share by number. Kind, limit and hint of each are set when the window is created.
enum : int {
    FieldLogin = 0,
    FieldLoginPassword = 1,
    FieldRegEmail = 2,
    FieldRegName = 3,
    FieldRegPhone = 4,
    FieldRegPassword = 5,
    FieldRegPassword2 = 6,
    FieldLoginCode = 7,
    FieldComposer = 8,
    FieldAddFriend = 9,
    FieldDialog = 10, // the general text of dialogs
    FieldDialogPassword = 11,
    FieldDialogCode = 12,
    FieldDisplayName = 13,
    FieldNewEmail = 14,
    FieldEmailPassword = 15,
    FieldOldPassword = 16,
    FieldNewPassword = 17,
    FieldNewPassword2 = 18,
    FieldAccountCode = 19,
    FieldPronouns = 20,
    FieldBio = 21,
    FieldGuildName = 22,
    FieldGuildText = 23,
    FieldRoleName = 24,
    FieldChannelName = 25,
    FieldChannelTopic = 26,
    FieldTerms = 27, // read-only
    FieldVerifyCode = 28,
    FieldForgotEmail = 29,
    FieldForgotCode = 30,
    FieldForgotPassword = 31,
    FieldForgotPassword2 = 32,
    FieldEmailCode = 33,
    FieldCaptcha = 34,
    FieldAdCaptcha = 35,
    FieldJoinText = 36,
    FieldLeaveText = 37,
    FieldSettingsSearch = 38,
    FieldMessageSearch = 125,
    FieldRoleTag = 126,
    FieldDialogLong = 127,
};

struct EditSlot {
    HWND hwnd = nullptr;
    bool placed = false; // in this frame
    bool shown = false;
    bool multiline = false;
    bool password = false;
    bool revealed = false;
    RECT editRect{}; // where it goes this frame
    RECT curRect{};  // where it is
    std::function<void()> onEnter;
    COLORREF lastBg = 0;
};
extern EditSlot g_f[FieldCount];

extern std::vector<int> g_tab; // slots placed this frame, in the order in which Tab visits them
extern int g_focusField;       // takes the focus as soon as it shows; -1 none
extern bool g_fieldsHidden;    // a dialog covers the layer being painted
extern RECT g_fieldClip;       // the band in which fields show while a scrolled panel paints; empty: everywhere

// `padRight`: pixels kept free for a button over the right end. Background 0 follows the focus.
void field(int slot, RECT r, std::function<void()> onEnter = {}, COLORREF bg = 0, int padRight = 0);
void eyeButton(RECT r, std::initializer_list<int> slots); // shows and hides the passwords of these slots

std::string fstr(int slot);   // as UTF-8, lines end with LF
std::wstring ftext(int slot); // as the control holds it, lines end with CR LF
void fset(int slot, const std::wstring& text);
