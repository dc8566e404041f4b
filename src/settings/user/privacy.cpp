// The page "Privacy & data": who may write to me, exporting my data, my reports, and messages from moderators.
#include "settings/user/pages.h"

#include "base/text.h"
#include "net/session.h"
#include "settings/settings.h"
#include "store/records.h"
#include "ui/ui.h"

namespace {

// ---- direct messages ----

enum { DM_EVERYONE = 0, DM_SERVERS = 1, DM_FRIENDS = 2 };

// The page shows the policy that the service has stored, not a change that is still pending.
Pkt storedPolicy() { return Pkt("dm_policy").s("dmp", g_me.dmPolicy).s("dmallow", idsToCsv(g_me.dmAllow)); }

void allow(long long uid, bool allowed) {
    Pkt policy = latest(storedPolicy());
    sendChange(storedPolicy, policy.s("dmallow", withId(policy.g("dmallow"), uid, allowed)));
}

Row policyRow(int policy, const wchar_t* title, const wchar_t* text) {
    return Row(title, text).withRadio(g_me.dmPolicy == policy, whileConnected([policy] {
                                          sendChange(storedPolicy, latest(storedPolicy()).s("dmp", policy));
                                      }));
}

void directMessages(PageColumn& col) {
    std::vector<Row> rows{
        policyRow(DM_EVERYONE, L"Everyone", L"Anyone on Quorvel can start a conversation with you."),
        policyRow(DM_SERVERS, L"Friends and people in my servers", L"Everyone else lands in your message requests."),
        policyRow(DM_FRIENDS, L"Friends only", L"People in your servers have to ask first, too.")};
    if (g_me.dmPolicy != DM_EVERYONE)
        rows.push_back(choiceRow(col, L"Always allowed", L"They can always message you.",
                                 {Choice::ANYONE, g_me.dmAllow, connected() ? allow : nullptr}));
    group(col, L"Who can DM you", rows);
}

// ---- my data ----

// Always sent from a dialog of its own, because the answer closes the open dialog.
void askForExport() {
    askAndSend(L"Export your data?", L"You'll get a text file with everything Quorvel keeps about you.", L"Export",
               false, false, "export_get");
}

// ---- reports and notices ----

void askForReports() {
    const uint32_t FRESH_MS = 30000;
    static int askedOn = 0; // number of the connection. A request of an earlier one is never answered
    bool fresh = g_myRepAsked && GetTickCount() - g_myRepAsked < FRESH_MS && askedOn == g_net.connects;
    if (fresh || !connected()) return;
    askedOn = g_net.connects;
    g_myRepAsked = std::max<uint32_t>(GetTickCount(), 1);
    g_net.send(Pkt("reports_mine"));
}

std::wstring joined(std::initializer_list<std::wstring> pieces, const wchar_t* between) {
    std::wstring all;
    for (const std::wstring& piece : pieces)
        if (!piece.empty()) all += (all.empty() ? L"" : between) + piece;
    return all;
}

std::wstring dateOf(const Rec& rec) {
    const long long LATEST = 100000000000; // in seconds; larger numbers are milliseconds
    long long at = toI(rg(rec, "at"));
    return fmtDate(at > LATEST ? at / 1000 : at);
}

Row reportRow(const Rec& report) {
    std::string state = lowerAscii(rg(report, "st"));
    bool open = state.empty() || state == "open" || state == "0"; // the service may send a word or a number
    std::wstring number = L"Report #" + W(rg(report, "id")), label = W(rg(report, "label"));
    std::wstring facts = joined({label.empty() ? L"" : number, W(rg(report, "reason")), dateOf(report)}, L"  \u2022  ");
    return Row(label.empty() ? number : label, joined({facts, W(rg(report, "text"))}, L"\n"))
        .withIcon(Ic::Flag, open ? AMBER : GREEN)
        .withTag(open ? L"Open" : L"Reviewed", open ? AMBER : GREEN);
}

Row noticeRow(const Rec& notice) {
    std::wstring title = W(rg(notice, "title"));
    return Row(title.empty() ? L"Notice" : title, joined({dateOf(notice), W(rg(notice, "body"))}, L"\n"))
        .withIcon(Ic::Gavel, RED);
}

void list(PageColumn& col, const wchar_t* heading, const std::vector<Rec>& records, Row (*rowOf)(const Rec&),
          const Row& none) {
    std::vector<Row> rows;
    for (const Rec& rec : records) rows.push_back(rowOf(rec));
    group(col, heading, rows.empty() ? std::vector{none} : rows);
}

} // namespace

void privacyPage(PageColumn& col) {
    askForReports();
    directMessages(col);
    group(col, L"Your data",
          {Row(L"A copy of your data", L"Your account and messages in one file.")
               .withButton(L"Export my data", BtnKind::Neutral, askForExport, connected(), Ic::Download)});
    list(col, L"Your reports", g_myReports, reportRow,
         Row(L"No reports", L"Messages, people and servers that you report show up here.")
             .withIcon(Ic::Flag, C.textMuted));
    list(col, L"Moderation notices", g_myNotices, noticeRow,
         Row(L"No notices", L"Messages from Quorvel's moderators show up here.").withIcon(Ic::Gavel, C.textMuted));
}
