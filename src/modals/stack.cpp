#include "modals/ad.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "plugins/plugins.h"
#include "servers/invitelink.h"
#include "servers/navigation.h"
#include "settings/settings.h"
#include "store/screen.h"
#include "ui/ui.h"

namespace {

const unsigned ASK_AGAIN_MS = 4000; // a second wish to close within this time discards what was not saved

void begin(Mo kind) {
    static unsigned lastId = 0;
    forgetOutcome();
    g_mo = {};
    g_mo.kind = kind;
    g_mo.id = ++lastId;
    g_mo.opened = ptick();
    g_mo.unasked = !qv_byUser();
    g_scroll[SCROLL_DIALOG] = g_scrollTo[SCROLL_DIALOG] = 0;
    startAnim();
    repaint();
}

void hold() {
    closeOverlays(OV_ANCHORED);
    if (g_mo.kind == Mo::Settings) settingsCovered();
    g_moStack.push_back(g_mo);
}

// The open dialog is about to end, and those on hold with it.
void dropAll() {
    if (ModalState* settings = findModal(Mo::Settings)) settingsGone(*settings);
    g_moStack.clear();
    g_drafts.clear();
}

// The dialog is painted once more, fading, over the frames that follow.
void keepClosingPicture() {
    if (g_reducedMotion || !g_backDC || g_mo.kind == Mo::None || !IsWindowVisible(g_hwnd)) return;
    if (!g_snapDC) g_snapDC = CreateCompatibleDC(nullptr);
    if (!g_snapBmp || g_snapW != g_backW || g_snapH != g_backH) {
        HBITMAP bitmap = CreateCompatibleBitmap(nullptr, g_backW, g_backH);
        SelectObject(g_snapDC, bitmap);
        DeleteObject(g_snapBmp);
        g_snapBmp = bitmap;
        g_snapW = g_backW;
        g_snapH = g_backH;
    }
    BitBlt(g_snapDC, 0, 0, g_snapW, g_snapH, g_backDC, 0, 0, SRCCOPY);
    g_snapAt = std::max(1u, unsigned(GetTickCount()));
    startAnim();
}

void returnToHeld() {
    g_mo = std::move(g_moStack.back());
    g_moStack.pop_back();
    g_mo.opened = ptick() - 1000; // it has long finished its entrance
    g_mo.loading = false;
    clearFields({FIELD_DIALOG_PASSWORD, FIELD_DIALOG_CODE});
    SetFocus(g_hwnd);
    g_focusField = -1;
    repaint();
}

void closeSettings() {
    if (!anyDraftDirty()) return closeModal();
    if (!g_unsavedBlink || ptick() - g_unsavedBlink >= ASK_AGAIN_MS) return blinkUnsaved();
    auto drafts = std::exchange(g_drafts, {});
    for (auto& [key, draft] : drafts)
        if (draft.discard) draft.discard();
    closeModal();
}

int firstField(Mo kind) {
    bool asksText = kind == Mo::AddServer || kind == Mo::CreateChannel || kind == Mo::Status;
    return asksText ? FIELD_DIALOG : kind == Mo::TwoFactor ? FIELD_DIALOG_CODE : -1;
}

// These may lie over another dialog, which comes back afterwards.
bool opensAbove(Mo kind) {
    switch (kind) {
    case Mo::Confirm:
    case Mo::Terms:
    case Mo::VerifyServer:
    case Mo::Invite:
    case Mo::TwoFactor:
    case Mo::RecoveryCodes:
    case Mo::Ad:
    case Mo::Update: return true;
    default: return false;
    }
}

} // namespace

bool holdsWork() {
    bool toAnswer = (g_mo.kind == Mo::Terms && g_mo.variant == 2) || findModal(Mo::VerifyServer);
    return toAnswer || findModal(Mo::PluginMaker) || findModal(Mo::RecoveryCodes) || anyDraftDirty();
}

bool coversScreen() { return findModal(Mo::Settings) || findModal(Mo::ServerSettings) || findModal(Mo::PluginMaker); }

void openModal(Mo kind) {
    closeOverlays(OV_ANCHORED);
    dropAll();
    begin(kind);
    g_unsavedBlink = 0;
    clearFields({FIELD_DIALOG, FIELD_DIALOG_PASSWORD, FIELD_DIALOG_CODE});
    SendMessageW(g_f[FIELD_DIALOG].hwnd, EM_SETLIMITTEXT, kind == Mo::Status ? 60 : 256, 0);
    g_focusField = firstField(kind);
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
    g_focusField = firstField(kind);
    g_scroll[SCROLL_PANEL] = g_scrollTo[SCROLL_PANEL] = 0;
}

void openUnasked(Mo kind) { holdsWork() ? openSubModal(kind) : openModal(kind); }

void confirmBox(const std::wstring& title, const std::wstring& text, const std::wstring& button, bool danger,
                bool reauth, std::function<void()> onConfirm) {
    // The texts may live in the dialog that is about to be put away.
    std::wstring t = title, q = text, b = button;
    if (g_mo.kind != Mo::None && g_mo.kind != Mo::Confirm) {
        hold();
        begin(Mo::Confirm);
        clearFields({FIELD_DIALOG_PASSWORD, FIELD_DIALOG_CODE});
        g_focusField = -1;
    } else {
        openModal(Mo::Confirm);
    }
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
    keepClosingPicture();
    if (opensAbove(g_mo.kind) && !g_moStack.empty()) return returnToHeld();

    if (g_mo.kind != Mo::None) closeOverlays(OV_ANCHORED); // a list that it had opened
    dropAll();
    g_mo = {};
    clearFields({FIELD_DIALOG, FIELD_DIALOG_PASSWORD, FIELD_DIALOG_CODE});
    SetFocus(g_hwnd);
    g_focusField = g_scr == Scr::Main && g_selChan ? FIELD_COMPOSER : -1;
    sawChannel();
    repaint();
    if (!g_pendingInvite.empty()) g_late.push_back(tryPendingInvite); // it waited until no dialog was open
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

void tryCloseModal() {
    if (g_mo.unasked && Unasked::isNew(g_mo.opened)) return; // Esc was meant for something else
    switch (g_mo.kind) {
    case Mo::VerifyServer: return; // only its two buttons answer
    case Mo::Terms:
        if (g_mo.variant != 2) closeModal();
        return;
    case Mo::Settings:
    case Mo::ServerSettings:
    case Mo::ChannelSettings: return closeSettings();
    case Mo::TwoFactor:
    case Mo::RecoveryCodes: closeModal(); return backToSettings(PAGE_SECURITY);
    case Mo::Ad: closeModal(); return backToSettings(PAGE_PLUS);
    case Mo::PluginMaker: return plAskDiscard([] { plBackTarget(); });
    default: closeModal();
    }
}
