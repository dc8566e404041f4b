// The page "Notifications": how Quorvel notifies the user, and about whose messages.
#include "settings/user/pages.h"

namespace {

Choice choiceFrom(Choice::Among among, std::set<long long> Prefs::*list) {
    return {among, g_prefs.*list, [list](long long id, bool in) {
                if (in) (g_prefs.*list).insert(id);
                else (g_prefs.*list).erase(id);
                prefChanged();
            }};
}

void directMessages(PageColumn& col) {
    std::vector<Row> rows{
        prefRadio(L"From everyone", L"Every conversation that you haven't muted.", &Prefs::dmmode, NOTIFY_ALL),
        prefRadio(L"Only from these people", L"Pick the friends you don't want to miss.", &Prefs::dmmode,
                  NOTIFY_LISTED),
        prefRadio(L"From nobody", L"Conversations still show as unread.", &Prefs::dmmode, NOTIFY_NONE)};
    if (g_prefs.dmmode == NOTIFY_LISTED)
        rows.push_back(choiceRow(col, L"People", L"Only their messages notify you.",
                                 choiceFrom(Choice::FRIENDS, &Prefs::dmpeople)));
    group(col, L"Direct messages", rows);
}

void servers(PageColumn& col) {
    std::vector<Row> rows{
        prefRadio(L"From all servers", L"Servers that you join later are included.", &Prefs::srvmode, NOTIFY_ALL),
        prefRadio(L"Only from these servers", L"Pick the servers you follow closely.", &Prefs::srvmode, NOTIFY_LISTED),
        prefRadio(L"From no server", L"Mentions are still counted on the server's icon.", &Prefs::srvmode,
                  NOTIFY_NONE)};
    if (g_prefs.srvmode == NOTIFY_LISTED)
        rows.push_back(choiceRow(col, L"Chosen servers", L"Only messages in these notify you.",
                                 choiceFrom(Choice::SERVERS, &Prefs::srvlist)));
    if (g_prefs.srvmode != NOTIFY_NONE)
        rows.push_back(prefSwitch(L"Every message", L"Not just those that mention you. Muted channels stay quiet.",
                                  &Prefs::srvevery));
    group(col, L"Servers", rows);
}

} // namespace

void notificationsPage(PageColumn& col) {
    group(col, L"On your desktop",
          {prefSwitch(L"Desktop notifications", L"A small pop-up in the corner of your screen for new messages.",
                      &Prefs::notify),
           prefSwitch(L"Flash the taskbar", L"For messages and calls while you're in another window.", &Prefs::flash)});
    directMessages(col);
    servers(col);
}
