// The frame of the user settings: the list of pages, leaving a page, and sending requests for the pages.
#include "settings/user/pages.h"

#include "base/text.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "settings/settings.h"
#include "settings/shortcuts.h"
#include "store/records.h"
#include "ui/focus.h"
#include "ui/ui.h"
#include "ui/writing.h"

namespace {

// Draws the settings from a table of pages and carries their requests. g_settingsTab is the index
// into that table, for the navigation as well as for the page painted beside it. Changing the page
// runs the same cleanup as closing the settings, so recordings, passwords and unsaved edits don't
// outlive their page. Forms send through formSend(), which holds back further forms while
// g_mo.loading is set; requests that need the password again go through askAndSend().
struct Page {
    const wchar_t* name;
    Ic icon;
    void (*paint)(PageColumn&);
    bool needsService;
    const wchar_t* description;
};

// In the order of SettingsPage.
const Page PAGES[] = {
    {L"Account", Ic::User, accountPage, true, L"How you sign in, and where you stay signed in."},
    {L"Profile", Ic::Pencil, profilePage, true, L"What people see when they click your name."},
    {L"Security", Ic::Shield, securityPage, true, L"Keep everyone else out of your account."},
    {L"Privacy & data", Ic::Lock, privacyPage, true, L"Who can reach you, and what Quorvel keeps about you."},
    {L"Appearance", Ic::Palette, appearancePage, false, L"How Quorvel looks on this computer."},
    {L"Voice & video", Ic::Mic, voicePage, false, L"Your microphone, your speakers and the screen you share."},
    {L"Sounds", Ic::Volume2, soundsPage, false, L"What Quorvel plays, and how loud."},
    {L"Notifications", Ic::Bell, notificationsPage, false, L"What may interrupt you, and how."},
    {L"Keybinds", Ic::Keyboard, keybindsPage, false, L"Click a shortcut, then press the keys you want."},
    {L"Game Mode", Ic::Gamepad2, gameModePage, false, L"One switch that keeps Quorvel out of your way."},
    {L"Quor+", Ic::Gem, plusPage, true, L"Extras that cost two ads instead of money."},
    {L"Advanced", Ic::Wrench, advancedPage, false, L"How Quorvel behaves, and tools for developers."},
    {L"About", Ic::Info, aboutPage, false, L"This version of Quorvel, and the small print."},
};

void forgetSecrets() {
    // Empties each password field and hides its text again, so that the next password typed there
    // doesn't start out readable.
    for (int slot : {FIELD_EMAIL_PASSWORD, FIELD_OLD_PASSWORD, FIELD_NEW_PASSWORD, FIELD_NEW_PASSWORD2}) {
        fset(slot, L"");
        revealPassword(slot, false);
    }
    clearFields({FIELD_ACCOUNT_CODE, FIELD_EMAIL_CODE});
    g_revealPrivate = false;
}

// The settings close, or show another page: also drops unsaved changes and passwords.
void leavePage(ModalState& settings) {
    // Being covered ends only the key recording and the microphone test. Leaving does that too,
    // and then also drops what was typed.
    settingsCovered();
    forgetSecrets();
    leaveAccountPage();
    leaveProfilePage(settings);
}

} // namespace

void settleUserSettings() {
    // Hooks the cleanup into the modal state: covered keeps the typed text, gone discards it.
    g_mo.covered = settingsCovered;
    g_mo.gone = leavePage;
    if (g_settingsTab == PAGE_PROFILE) followProfile();
    followEdits();
}

void paintUserSettings(RECT r) {
    std::vector<std::pair<const wchar_t*, Ic>> entries;
    for (const Page& page : PAGES) entries.emplace_back(page.name, page.icon);
    settingsNav(r, settingsNavWidth(r), entries, g_settingsTab, showPage, (L"@" + W(g_me.name)).c_str(), L"Settings");

    const Page& page = PAGES[g_settingsTab];
    // The reference stays valid however late the painter runs, because PAGES is never destroyed
    // before the program ends.
    paintSettingsPage(r, page.name, page.description, [&page](PageColumn& col) {
        if (page.needsService) offlineNote(col);
        page.paint(col);
    });
}

// ---- leaving ----

void settingsCovered() {
    endKeyRecording();
    stopMicrophoneTest();
}

void showPage(int page) {
    // A click on the current page ends here, before draftsBlock() is asked and before anything
    // typed is lost.
    if (page == g_settingsTab || draftsBlock()) return;
    // Cleans up while g_settingsTab still names the old page.
    leavePage(g_mo);
    // A form on the old page may still wait for its answer; without this, formMaySend() would
    // refuse the forms of the new page.
    g_mo.loading = false;
    g_settingsTab = page;
    turnPage();
}

// ---- requests ----

bool connected() { return g_net.answers(); }

// Gives an empty Action while there is no connection, so callers can pass on the result without a
// check of their own.
Action whileConnected(Action action) { return connected() ? std::move(action) : Action(); }

void sendChange(const Pkt& p) {
    // Removes the message about the previous attempt, which would otherwise seem to belong to this
    // one.
    g_settingsMsg.clear();
    g_net.send(p);
    repaint();
}

void sendChange(const Stored& stored, const Pkt& changed) {
    g_settingsMsg.clear();
    sendWhole(stored, changed);
    repaint();
}

bool formMaySend() { return connected() && !g_mo.loading; }

void formSend(const Pkt& p) {
    sendChange(p);
    // From here on formMaySend() is false, so a second click can't send the form twice.
    g_mo.loading = true;
}

// Null means that no code field is shown, so callers must test the result before they use it as a
// label.
const wchar_t* codeLabel() {
    if (g_me.totp) return L"Two-factor code";
    return g_mo.needCode ? L"Two-factor code, if you use one" : nullptr; // after a refusal: g_me.totp may be outdated
}

void formRefuse(const wchar_t* problem, int slot) {
    g_settingsMsg = problem;
    g_settingsMsgBad = true;
    // Moves the focus to the field that has the problem; nothing has been sent, so the form can be
    // submitted again at once.
    tabInto(slot);
    repaint();
}

void askAndSend(const wchar_t* title, const wchar_t* text, const wchar_t* button, bool danger, bool withCode,
                const char* request) {
    g_settingsMsg.clear();
    // The lambda runs when the user confirms, long after this call. It keeps only the pointer to
    // the request's name, so pass a string literal.
    confirmBox(title, text, button, danger, true, [request, withCode] {
        Pkt p(request);
        p.s("password", fstr(FIELD_DIALOG_PASSWORD));
        if (withCode) p.s("code", codeIn(FIELD_DIALOG_CODE));
        g_net.send(p);
        if (p.type == "totp_disable") expectOutcome([] { return !g_me.totp; }); // the others don't show in records
    });
    // A code is needed only if the request takes one and two-factor is on: "totp_begin" passes
    // false for withCode and so asks for the password alone.
    g_mo.needCode = withCode && g_me.totp;
}
