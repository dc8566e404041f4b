// Packets that open a dialog or a notice: moderation, lists of the server settings, reports, ads, updates.
#include "app/packets/dispatcher.h"

#include <climits>

#include "base/text.h"
#include "messages/notices.h"
#include "messages/view/previews.h"
#include "modals/ad.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "net/session.h"
#include "settings/settings.h"
#include "store/account.h"
#include "store/records.h"
#include "settings/server/answers.h"
#include "ui/ui.h"

// ---- removed, banned, warned ----

static std::wstring banEnd(long long seconds) {
    std::wstring when;
    if (seconds > 0 && seconds < LLONG_MAX / 1000) when = fmtTime(seconds * 1000, true);
    return when.empty() ? L"The ban doesn't end." : L"The ban ends " + when + L".";
}

static void onKicked(const Pkt& p) {
    bool banned = p.g("ban") == "1";
    std::wstring text = p.g("reason").empty() ? L"No reason was given." : L"Reason: " + isolated(W(p.g("reason")));
    if (banned) text += L"\n" + banEnd(toI(p.g("exp")));

    // A question that is open alone may offer a text that the user was writing in that server: it must not be lost.
    const bool offers = g_mo.kind == Mo::Confirm && g_moStack.empty();
    if (offers) openSubModal(Mo::Confirm);
    else openUnasked(Mo::Confirm);
    g_mo.title = (banned ? L"You were banned from " : L"You were removed from ") + isolated(W(p.g("name")));
    g_mo.body = text;
    g_mo.button = L"OK";
    g_mo.onConfirm = closeModal;
    g_mo.okOnly = true;
}

static void onModNotice(const Pkt& p) {
    long long id = toI(p.g("id"));
    std::wstring title = W(p.g("title")), body = W(p.g("body"));
    openSubModal(Mo::Confirm); // over another notice, too: each must be seen
    g_mo.title = title;
    g_mo.body = body;
    g_mo.button = L"OK";
    g_mo.onConfirm = [id] {
        g_net.send(Pkt{"notice_seen", {}}.s("id", id));
        closeModal();
    };
    g_mo.okOnly = true;
    g_myRepAsked = 0; // the settings load their list of reports and notices again
    if (!appActive()) deskToast(title, L"", body.substr(0, 200), 0, 0, 0, false);
}

// Tells the question that is open if it needs a security code, and if the service has e-mailed one.
static void onActionCode(const std::string& mode) {
    if (ModalState* question = askingDialog(); question && question->kind == Mo::Confirm) {
        question->codeState = mode == "none" ? 2 : mode == "email" ? 1 : 0; // 0: needs one, but none was e-mailed
    }
    if (mode == "email") toast(L"Code sent", L"Check your email for a 6-digit code.", GREEN, Ic::Mail, 3500);
    repaint();
}

// ---- my reports and my data ----

static void onReportOk(long long id) {
    g_myRepAsked = 0;
    ModalState* report = askingDialog();
    if (!report || report->kind != Mo::Report) {
        toast(L"Thanks, your report was sent", L"", GREEN, Ic::Check, 2600);
        return;
    }
    report->reportSent = 1;
    report->reportId = id;
    repaint();
}

static void onReportUpdate(const Pkt& p) {
    for (const Rec& rec : p.records)
        toast(L"Your report was reviewed", W(rg(rec, "text")) + L" (" + W(rg(rec, "label")) + L")", C.accent, Ic::Flag,
              8000);
    g_myRepAsked = 0;
    repaint();
}

static void onReportsMine(const Pkt& p) {
    g_myReports.clear();
    g_myNotices.clear();
    for (const Rec& rec : p.records) (rg(rec, "k") == "nt" ? g_myNotices : g_myReports).push_back(rec);
    repaint();
}

// ---- ads that earn Quor+ ----

// Only an ad that the user has just asked for may open a web page, and only while the user waits for it.
static void onAd(const Pkt& p) {
    if (request().type != "ad_start") return;
    if (!askedHere())
        return toast(L"The ad wasn't shown", L"You left before it was ready. Try again in Settings > Quor+.",
                     C.textMuted, Ic::Info, 6000);
    AdState ad;
    ad.token = p.g("token");
    ad.title = p.g("title");
    ad.link = p.g("link");
    ad.secs = (int)std::clamp<long long>(toI(p.g("secs")), 5, INT_MAX);
    ad.house = p.g("house") == "1";
    if (isWebAddress(p.g("web"))) ad.web = p.g("web"); // without an address it runs as an ad with a picture
    ad.pic.reset(bitmapFromBytes(p.g("img")));
    ad.capId = p.g("cap_id");
    ad.capPic.reset(bitmapFromBytes(p.g("cap")));
    ad.openedAt = GetTickCount();

    g_ad = std::move(ad);
    g_adWeb = {};
    adWebStart(W(g_ad.web));
    openUnasked(Mo::Ad);
    g_focusField = FIELD_AD_CAPTCHA; // once the ad has been watched
}

static void onExport(const Pkt& p) {
    if (request().type != "export_get") return; // the service can't open file dialogs by itself
    const bool waits = askedHere();
    closeAskingDialog(Mo::Confirm);
    if (waits) saveBytes(L"quorvel-data-export.txt", p.g("text"), qv::For::us); // only this user can read it
    else
        toast(L"Your export wasn't saved", L"You left before it was ready. Please export your data again.", C.textMuted,
              Ic::Info, 6000);
}

static void onAdCaptcha(const Pkt& p) {
    g_ad.capPic.reset(bitmapFromBytes(p.g("cap")));
    g_ad.msg = W(p.g("msg"));
    fset(FIELD_AD_CAPTCHA, L"");
    if (askedHere()) g_focusField = FIELD_AD_CAPTCHA; // the click on the button took it away
    repaint();
}

static void onAdDone(const Pkt& p) {
    const bool waits = askedHere();
    g_ad = {};
    closeAskingDialog(Mo::Ad);
    if (p.g("granted") == "1")
        toast(L"Quor+ is on for 24 hours", L"Thanks for supporting Quorvel!", VIOLET, Ic::Check, 6000);
    else toast(L"1 of 2 ads watched", L"Watch one more to unlock Quor+ for 24 hours.", C.accent, Ic::Info, 6000);
    g_me.adProgress = (int)toI(p.g("progress"));
    if (!p.g("next").empty()) g_me.adNext = toI(p.g("next"));
    if (waits) backToSettings(PAGE_PLUS);
}

bool onNoticePacket(Pkt& p) {
    if (p.type == "kicked") {
        onKicked(p);
    } else if (p.type == "mod_notice") {
        onModNotice(p);
    } else if (p.type == "audit" || p.type == "bans" || p.type == "invites") {
        onServerList(p);
    } else if (p.type == "action_code") {
        onActionCode(p.g("mode"));
    } else if (p.type == "report_ok") {
        onReportOk(toI(p.g("id")));
    } else if (p.type == "report_update") {
        onReportUpdate(p);
    } else if (p.type == "reports_mine") {
        onReportsMine(p);
    } else if (p.type == "export_data") {
        onExport(p);
    } else if (p.type == "ad") {
        onAd(p);
    } else if (p.type == "ad_captcha") {
        onAdCaptcha(p);
    } else if (p.type == "ad_done") {
        onAdDone(p);
    } else if (p.type == "update") {
        readUpdateFields(p);
        repaint();
    } else {
        return p.type == "upd_data"; // ignores parts of an installer: updates are installed by the user
    }
    return true;
}

void readUpdateFields(const Pkt& p) { // without `uos` an offer is incomplete
    int build = (int)std::min<long long>(toI(p.g("uv")), INT_MAX);
    std::string url = p.g("uurl");
    if (build <= CLIENT_BUILD || p.g("uos").empty() || !url.starts_with("https://") || !isWebAddress(url)) return;
    if (build != g_upd.build) g_upd = {}; // shows the banner again after "Later"
    g_upd.build = build;
    g_upd.url = url;
    g_upd.size = toI(p.g("us"));
    g_upd.hash = p.g("uh");
    g_upd.notes = W(p.g("un"));
    g_upd.requiredFrom = toI(p.g("uf"));
    g_upd.required = p.g("req") == "1";
    if (!g_upd.required) return;
    if (g_mo.kind != Mo::Update) openUnasked(Mo::Update);
    g_mo.required = true;
}
