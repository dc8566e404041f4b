#include "modals/stack.h"

#include "modals/ad.h"
#include "modals/backdrop.h"
#include "modals/invitelink.h"
#include "modals/pane.h"
#include "store/screen.h"
#include "ui/ui.h"

ModalState g_mo;
std::vector<ModalState> g_moStack;
int g_settingsTab = 0;

namespace {

const unsigned ASK_AGAIN_MS = 4000; // trying to close a dialog again within this time discards what wasn't saved

// All dialogs share these text fields. Their texts are kept in ModalState::texts while the dialog is on hold.
const int SHARED_FIELDS[] = {FIELD_DIALOG, FIELD_DIALOG_PASSWORD, FIELD_DIALOG_CODE, FIELD_DIALOG_LONG,
                             FIELD_AD_CAPTCHA};

// Fields of the settings that are sent and then emptied. Those that edit a record are in g_drafts instead.
const int FORM_FIELDS[] = {FIELD_NEW_EMAIL,    FIELD_EMAIL_PASSWORD, FIELD_EMAIL_CODE,  FIELD_OLD_PASSWORD,
                           FIELD_NEW_PASSWORD, FIELD_NEW_PASSWORD2,  FIELD_ACCOUNT_CODE};

bool typedOrChosen() { return !g_mo.reportSent && (g_mo.touched || std::ranges::any_of(SHARED_FIELDS, typedInto)); }

// Drafts and forms belong to the lowest dialog. Their functions look for it in g_mo: false while others are above it.
bool holdsDraft() { return g_moStack.empty() && anyDraftDirty(); }
bool holdsForm() { return g_moStack.empty() && std::ranges::any_of(FORM_FIELDS, typedInto); }
bool holdsInput() { return holdsDraft() || holdsForm() || typedOrChosen(); }

// True if closing the open dialog would lose something, or leave a question without its answer.
bool openHoldsWork() {
    if (g_mo.kind == Mo::None) return false;
    bool existsOnlyHere = g_mo.okOnly || g_mo.kind == Mo::PluginMaker || g_mo.kind == Mo::RecoveryCodes;
    return g_mo.mustAnswer() || existsOnlyHere || holdsInput();
}

int firstField(Mo kind) {
    bool asksText = kind == Mo::AddServer || kind == Mo::CreateChannel || kind == Mo::Status;
    return asksText ? FIELD_DIALOG : kind == Mo::TwoFactor ? FIELD_DIALOG_CODE : -1;
}

void begin(Mo kind) {
    static unsigned lastId = 0;
    g_mo = {};
    g_mo.kind = kind;
    g_mo.id = ++lastId;
    g_mo.opened = ptick();
    g_scroll[SCROLL_DIALOG] = g_scrollTo[SCROLL_DIALOG] = 0;
    for (int slot : SHARED_FIELDS) fset(slot, L"");
    g_focusField = firstField(kind);
    startAnim();
    repaint();
}

HWND typingIn(const ModalState& dialog) { return dialog.focus < 0 ? nullptr : g_f[dialog.focus].hwnd; }

void hold() {
    closeOverlays(OV_ANCHORED);
    if (g_mo.covered) g_mo.covered();
    g_mo.touched = typedOrChosen();
    g_mo.work = openHoldsWork();
    g_mo.focus = g_focusField; // will get the focus, if no field has it yet
    for (int slot = 0; slot < FIELD_COUNT; slot++)
        if (GetFocus() == g_f[slot].hwnd) g_mo.focus = slot;
    if (HWND field = typingIn(g_mo)) SendMessageW(field, EM_GETSEL, WPARAM(&g_mo.selFrom), LPARAM(&g_mo.selTo));
    for (int slot : SHARED_FIELDS) g_mo.texts[slot] = ftext(slot);
    g_moStack.push_back(g_mo);
}

// Called when the open dialog is about to be closed together with those on hold.
void dropAll() {
    for (ModalState* dialog : openDialogs())
        if (dialog->gone) dialog->gone(*dialog);
    g_moStack.clear();
    g_drafts.clear();
}

void returnToHeld() {
    g_mo = std::move(g_moStack.back());
    g_moStack.pop_back();
    g_mo.opened = ptick() - 1000; // so that it doesn't slide in again
    for (const auto& [slot, text] : g_mo.texts) fset(slot, text);
    g_mo.texts.clear();
    if (HWND field = typingIn(g_mo)) SendMessageW(field, EM_SETSEL, g_mo.selFrom, LPARAM(g_mo.selTo));
    SetFocus(g_hwnd);
    g_focusField = g_mo.focus;
    repaint();
}

bool triesAgain() {
    static std::pair<unsigned, unsigned> firstTry; // ModalState::id, and ptick() of the first try
    if (firstTry.first == g_mo.id && ptick() - firstTry.second < ASK_AGAIN_MS) return true;
    firstTry = {g_mo.id, ptick()};
    return false;
}

// Discards unsaved changes only at the second try. The first one lets their bar blink, as turning the page does.
void closeSettings() {
    if (!anyDraftDirty()) return closeModal();
    if (!triesAgain() || !g_unsavedBlink) return blinkUnsaved(); // Save or Discard since the first try resets the blink
    auto drafts = std::exchange(g_drafts, {});
    for (auto& [key, draft] : drafts)
        if (draft.discard) draft.discard();
    closeModal();
}

// Asks first, because users press Esc by habit or for something else.
bool escapesAgain() {
    if (triesAgain()) return true;
    toast(L"Press Esc again to close this", L"What you've entered will be lost.", AMBER, Ic::Info, ASK_AGAIN_MS,
          [dialog = g_mo.id] { return g_mo.id == dialog; });
    return false;
}

void leaveRecoveryCodes() {
    closeModal();
    backToSettings(PAGE_SECURITY);
}

void askToLeaveRecoveryCodes() {
    confirmBox(L"Close without saving the codes?",
               L"They won't be shown again. Without them, you can't sign in if you lose your authenticator app.",
               L"Close", true, false, [] {
                   closeModal(); // the question
                   leaveRecoveryCodes();
               });
}

} // namespace

std::vector<ModalState*> openDialogs() {
    std::vector<ModalState*> all{&g_mo};
    for (ModalState& held : g_moStack) all.push_back(&held);
    return all;
}

bool holdsWork() { return g_crop.open || openHoldsWork() || std::ranges::any_of(g_moStack, &ModalState::work); }

void openModal(Mo kind) {
    closeOverlays(OV_ANCHORED);
    dropAll();
    begin(kind);
    g_unsavedBlink = 0;
    SendMessageW(g_f[FIELD_DIALOG].hwnd, EM_SETLIMITTEXT, kind == Mo::Status ? 60 : 256, 0); // letters
    if (kind == Mo::Settings) {
        fset(FIELD_SETTINGS_SEARCH, L"");
        g_settingsMsg.clear();
    }
    for (int area : {SCROLL_SETTINGS, SCROLL_PANEL}) g_scroll[area] = g_scrollTo[area] = 0;
}

void openSubModal(Mo kind) {
    if (g_mo.kind == Mo::None) return openModal(kind);
    hold();
    begin(kind);
}

void openUnasked(Mo kind) {
    if (holdsWork()) openSubModal(kind);
    else openModal(kind);
}

void confirmBox(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                bool reauth, std::function<void()> onConfirm) {
    // Copies, because the texts may belong to the dialog that is put on hold here.
    std::wstring t = title, q = text, b = button;
    bool again = g_mo.kind == Mo::Confirm && !g_mo.okOnly && g_mo.title == t; // the same question: ask it only once
    if (again) begin(Mo::Confirm);
    else openSubModal(Mo::Confirm);
    g_mo.title = t;
    g_mo.body = q;
    g_mo.button = b;
    g_mo.danger = danger;
    g_mo.reauth = reauth;
    g_mo.onConfirm = std::move(onConfirm);
    if (reauth) g_focusField = FIELD_DIALOG_PASSWORD;
}

void closeModal() {
    g_revealPrivate = false;
    if (g_mo.kind == Mo::Ad) g_adWeb = {};
    keepClosing();
    if (!g_moStack.empty()) return returnToHeld();

    if (g_mo.kind != Mo::None) closeOverlays(OV_ANCHORED); // for example its drop-down list
    dropAll();
    g_mo = {};
    for (int slot : SHARED_FIELDS) fset(slot, L"");
    SetFocus(g_hwnd);
    g_focusField = g_scr == Scr::Main && g_selChan ? FIELD_COMPOSER : -1;
    repaint();
    g_inviteDue = true; // it has waited until no dialog is open
}

void closeHeld() {
    if (g_moStack.size() == 1) dropAll();
    else g_moStack.pop_back();
}

void closeAllModals() {
    dropAll();
    closeModal();
}

void backToSettings(int page) {
    if (holdsWork()) return;
    g_settingsTab = page;
    openModal(Mo::Settings);
}

void escapeModal() {
    if (g_mo.kind == Mo::RecoveryCodes) return; // they are shown only once, and Esc may be a habit
    if (holdsDraft() || !holdsInput() || escapesAgain()) tryCloseModal(); // for a draft, tryCloseModal asks
}

void clickBesideModal() {
    if (g_mo.kind != Mo::RecoveryCodes && !holdsInput()) tryCloseModal();
}

void tryCloseModal() {
    if (g_mo.mustAnswer()) return;
    if (const auto leave = g_mo.leave) return leave();
    switch (g_mo.kind) {
    case Mo::Settings:
    case Mo::ServerSettings:
    case Mo::ChannelSettings: return closeSettings();
    case Mo::RecoveryCodes: return g_mo.kept ? leaveRecoveryCodes() : askToLeaveRecoveryCodes();
    case Mo::TwoFactor: closeModal(); return backToSettings(PAGE_SECURITY);
    case Mo::Ad: closeModal(); return backToSettings(PAGE_PLUS);
    default: closeModal();
    }
}
