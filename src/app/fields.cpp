// The edit controls behind the text fields: created once, then moved to where each frame places them.
#include "ui/fields.h"

#include "app/dialogs/legal.h"
#include "app/shell.h"
#include "ui/draw.h"
#include "ui/text.h"
#include "voice/share.h"

// ---- creation ----

namespace {

// LINES has no ES_AUTOHSCROLL, so long text wraps at the edge instead of scrolling sideways.
// ES_WANTRETURN lets Enter break the line inside a dialog.
constexpr DWORD LINE = ES_AUTOHSCROLL, SECRET = LINE | ES_PASSWORD, DIGITS = LINE | ES_NUMBER,
                LINES = ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN,
                READING = ES_MULTILINE | ES_AUTOVSCROLL | ES_READONLY | WS_VSCROLL;

// Describes the slots from first to last, both included. A row that leaves out the later values
// gets one line, 256 characters and no cue.
struct FieldRow {
    int first, last;
    DWORD style = LINE;
    int limit = 256; // characters
    const wchar_t* cue = nullptr;
};

// Slots that are not listed hold one line without a cue.
constexpr FieldRow FIELD_ROWS[] = {
    {FIELD_LOGIN_PASSWORD, FIELD_LOGIN_PASSWORD, SECRET},
    {FIELD_REG_PHONE, FIELD_REG_PHONE, DIGITS, 14, L"777 123 456"},
    {FIELD_REG_PASSWORD, FIELD_REG_PASSWORD2, SECRET},
    {FIELD_LOGIN_CODE, FIELD_LOGIN_CODE, LINE, 12, L"123456"},
    {FIELD_COMPOSER, FIELD_COMPOSER, LINES, 4000, L"Message"},
    {FIELD_ADD_FRIEND, FIELD_ADD_FRIEND, LINE, 256, L"Enter a username"},
    {FIELD_DIALOG_PASSWORD, FIELD_DIALOG_PASSWORD, SECRET},
    {FIELD_DISPLAY_NAME, FIELD_DISPLAY_NAME, LINE, 32},
    {FIELD_EMAIL_PASSWORD, FIELD_NEW_PASSWORD2, SECRET},
    {FIELD_PRONOUNS, FIELD_PRONOUNS, LINE, 40},
    {FIELD_BIO, FIELD_BIO, LINES, 190},
    {FIELD_GUILD_TEXT, FIELD_GUILD_TEXT, LINES, 300},
    {FIELD_ROLE_NAME, FIELD_CHANNEL_NAME, LINE, 32},
    {FIELD_CHANNEL_TOPIC, FIELD_CHANNEL_TOPIC, LINES, 1024},
    {FIELD_TERMS, FIELD_TERMS, READING, 100000},
    {FIELD_VERIFY_CODE, FIELD_VERIFY_CODE, DIGITS, 6, L"6-digit code"},
    {FIELD_FORGOT_EMAIL, FIELD_FORGOT_EMAIL, LINE, 256, L"name@example.com"},
    {FIELD_FORGOT_CODE, FIELD_FORGOT_CODE, DIGITS, 6, L"6-digit code"},
    {FIELD_FORGOT_PASSWORD, FIELD_FORGOT_PASSWORD2, SECRET},
    {FIELD_EMAIL_CODE, FIELD_EMAIL_CODE, DIGITS, 6, L"6-digit code"},
    {FIELD_CAPTCHA, FIELD_AD_CAPTCHA, LINE, 8, L"Characters in the picture"},
    {FIELD_JOIN_TEXT, FIELD_JOIN_TEXT, LINE, 256, L"Welcome {user} to {server}! You're member #{count}."},
    {FIELD_LEAVE_TEXT, FIELD_LEAVE_TEXT, LINE, 256, L"{user} left the server."},
    {FIELD_SETTINGS_SEARCH, FIELD_SETTINGS_SEARCH, LINE, 256, L"Search settings"},
    {FIELD_PLUGIN_NAME, FIELD_PLUGIN_NAME, LINE, 32},
    {FIELD_PLUGIN_TEXT, FIELD_PLUGIN_TEXT, LINES, 300},
    {FIELD_OPERAND, FIELD_OPERAND_LONG - 1, LINE, 2000},
    {FIELD_OPERAND_LONG, FIELD_OPERAND_LONG, LINES, 2000},
    {FIELD_LIBRARY_SEARCH, FIELD_LIBRARY_SEARCH, LINE, 256, L"Search plugins"},
    {FIELD_PALETTE_SEARCH, FIELD_PALETTE_SEARCH, LINE, 60, L"Search blocks  (Ctrl+F)"},
    {FIELD_GUIDE_SEARCH, FIELD_GUIDE_SEARCH, LINE, 60, L"Search the guide"},
    {FIELD_TEST_TEXT, FIELD_TEST_TEXT, LINE, 1000, L"Try: hello world"},
    {FIELD_CODE_FIND, FIELD_CODE_FIND, LINE, 60, L"Find  (Ctrl+F)"},
    {FIELD_SETTING_LABEL, FIELD_SETTING_HINT - 1, LINE, 60, L"Label - what admins see"},
    {FIELD_SETTING_HINT, FIELD_CONDITION - 1, LINE, 200, L"Hint (optional) - explains what to pick"},
    {FIELD_CONDITION, FIELD_VARIABLE_NAME - 1, LINE, 2000},
    {FIELD_VARIABLE_NAME, FIELD_VARIABLE_NAME, LINE, 24, L"Name (letters, numbers, _)"},
    {FIELD_SETTING_VALUE, FIELD_STORAGE - 1, LINE, 500},
    {FIELD_STORAGE, FIELD_STORAGE_SECRET - 1, LINE, 128},
    {FIELD_STORAGE_SECRET, FIELD_STORAGE_SECRET, SECRET, 128},
    {FIELD_STORAGE_LAST, FIELD_STORAGE_LAST, LINE, 128},
    {FIELD_MESSAGE_SEARCH, FIELD_MESSAGE_SEARCH, LINE, 200},
    {FIELD_ROLE_TAG, FIELD_ROLE_TAG, LINE, 12, L"For example Owner"},
    {FIELD_DIALOG_LONG, FIELD_DIALOG_LONG, LINES, 1000},
};

FieldRow rowOf(int slot) {
    // The first row that contains the slot wins, so ranges must not overlap. That is why some end
    // at the next slot minus 1.
    for (const FieldRow& row : FIELD_ROWS)
        if (slot >= row.first && slot <= row.last) return row;
    return {slot, slot};
}

} // namespace

// Must run once before the other functions here, which use the window handles. The controls start
// without WS_VISIBLE and with a dummy size, and stay hidden until applyFields() places them.
void createFields(HWND main) {
    for (int slot = 0; slot < FIELD_COUNT; slot++) {
        FieldRow row = rowOf(slot);
        EditSlot& f = g_f[slot];
        // The control id carries the slot: EditProc() subtracts FIELD_ID from it to find its entry
        // in g_f.
        f.hwnd = CreateWindowExW(0, L"EDIT", L"", WS_CHILD | row.style, 0, 0, 10, 10, main,
                                 (HMENU)(uintptr_t)(FIELD_ID + slot), nullptr, nullptr);
        // Both flags come from the style, so the key handling agrees with the control: enterKey(),
        // for example, leaves Enter to a field with several lines.
        f.multiline = row.style & ES_MULTILINE;
        f.password = row.style & ES_PASSWORD;
        auto before = (WNDPROC)SetWindowLongPtrW(f.hwnd, GWLP_WNDPROC, (LONG_PTR)EditProc);
        // All controls are of the same class and so share one original procedure; the first one is
        // kept. It must be set before the next message is sent, since EditProc() passes on to it
        // whatever it doesn't handle itself.
        if (!g_editBase) g_editBase = before;
        SendMessageW(f.hwnd, EM_SETLIMITTEXT, row.limit, 0);
        if (row.cue) SendMessageW(f.hwnd, EM_SETCUEBANNER, FALSE, (LPARAM)row.cue);
    }
    // After the loop, because the text needs an existing control.
    fset(FIELD_TERMS, legalText(L""));
}

// Can be called again when the fonts change. A control doesn't own its font, so an old one must
// not be deleted before the new one has been set here.
void setFieldFonts() {
    for (int slot = 0; slot < FIELD_COUNT; slot++)
        SendMessageW(g_f[slot].hwnd, WM_SETFONT, (WPARAM)fieldFont(slot), TRUE);
}

// ---- after each frame ----

void applyFields(HWND main) {
    // Brings the real controls in line with what the frame has asked for through placed and
    // editRect. The focus is moved only after the loop, when every control has its final state.
    bool focusLost = false;
    for (EditSlot& f : g_f) {
        const RECT& r = f.editRect;
        // A control that is shown at the same place is left alone, which spares a window call for
        // each field in each frame.
        if (f.placed && (!f.shown || !EqualRect(&r, &f.curRect))) {
            // The null handle means HWND_TOP, so a control that appears or moves also comes above
            // its siblings. SWP_NOACTIVATE keeps this from activating it.
            SetWindowPos(f.hwnd, nullptr, r.left, r.top, r.right - r.left, r.bottom - r.top,
                         SWP_SHOWWINDOW | SWP_NOACTIVATE);
            f.curRect = r;
            f.shown = true;
        } else if (f.shown && !f.placed) {
            // Asked before hiding, as hiding a window may itself change the focus.
            bool focused = GetFocus() == f.hwnd;
            // Remembers the field only if no other one is already waiting for the keyboard. The
            // slot is the distance of f from the start of g_f, so the loop variable must stay a
            // reference.
            if (focused && (g_fieldCover.alpha || g_streamFs) && g_focusField < 0)
                g_focusField = int(&f - g_f); // until the call's panel or the full-screen share closes
            focusLost |= focused;
            ShowWindow(f.hwnd, SW_HIDE);
            f.shown = false;
        }
    }
    // Without this, keys could still go to a control that nobody sees.
    if (focusLost) SetFocus(main); // its window procedure handles keys without a text field
}
