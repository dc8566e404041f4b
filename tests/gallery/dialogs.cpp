// Every kind of dialog, in ordinary states and with what makes it large: long names, long texts, refusals.
#include "app/dialogs/dialogs.h"
#include "base/qr.h"
#include "canvas.h"
#include "gallery/pages.h"
#include "messages/view/previews.h"
#include "modals/ad.h"
#include "modals/backdrop.h"
#include "modals/stack.h"
#include "net/session.h"
#include "requests.h"
#include "store/account.h"
#include "ui/ui.h"
#include "voice/calls.h"

namespace {

// The ids under which fillRecords files its records. The cases refer to them, so a new id needs a
// record there, too.
const long long SERVER = 7, LONG_SERVER = 8, ME = 1, IDA = 2, LONG_USER = 3, CHANNEL = 70, CATEGORY = 71, MESSAGE = 900;
const char *const PHOTO = "photo", *const TALL_PHOTO = "tall";
const std::wstring LONG_TEXT =
    L"The harbour office read the whole conversation again and asked everyone who was in it. "
    L"What was written there about other members is not what this place is for, whoever "
    L"began it.\n";

// Returns an empty text if n is zero or negative.
std::wstring times(int n, const std::wstring& text) {
    std::wstring all;
    while (n-- > 0) all += text;
    return all;
}

std::shared_ptr<Gdiplus::Bitmap> picture(const standin::Drawn& drawn) {
    return std::shared_ptr<Gdiplus::Bitmap>(bitmapFromBytes(drawn.data));
}

// Fills in the records that the dialogs need.
void fillRecords() {
    // These four are set before every painting, because cases change some of them: "share-over"
    // leaves the voice channel and "share-not" turns streaming off.
    g_net.state = NET_UP;
    g_net.verifyFp = "1F:8B:08:C3:5D:77:E2:90:4A:BB:06:D1:39:F5:6C:AE:1F:8B:08:C3:5D:77:E2:90:4A:BB:06:D1:39:F5:6C:AE";
    g_voiceCanStream = true;
    g_myVoice = CHANNEL;
    // The rest is filled in only once, which saves drawing and decoding the pictures for each
    // page. ME is added right below and marks that as done.
    if (g_users.count(ME)) return;
    g_me.id = ME;
    g_me.display = "Mira";
    g_users[ME].display = "Mira";
    g_users[IDA].display = "Ida Sørensen";
    g_users[LONG_USER].display = "Maximiliane von der Heydenreich-Lindemann";
    g_guilds[SERVER].name = "Harbour Radio";
    g_guilds[LONG_SERVER].name = "Everyone who ever mended a wooden boat on this coast";
    g_channels[CATEGORY].gid = SERVER;
    g_channels[CATEGORY].kind = CH_CATEGORY;
    g_channels[CATEGORY].name = "Programme";

    Msg msg;
    msg.mid = MESSAGE;
    msg.uid = IDA;
    msg.cid = CHANNEL;
    msg.content = "The new antenna stands, and the first ship has already answered from beyond the lighthouse";
    for (const char* fid : {PHOTO, TALL_PHOTO}) {
        // Compares pointers, not letters. This works because the loop goes through these same two
        // constants.
        bool tall = fid == TALL_PHOTO;
        auto drawn =
            standin::scene(tall ? standin::FOREST : standin::SEA, tall ? 500 : 1600, tall ? 1400 : 900, "a.jpg");
        Att att;
        att.fid = fid;
        att.wname = tall ? L"a-path-through-the-forest-behind-the-old-lighthouse-in-the-first-light-of-march.jpg"
                         : L"harbour.jpg";
        // The size comes from the drawn picture, so that the record and the bitmap agree.
        att.w = drawn.w;
        att.h = drawn.h;
        msg.att.push_back(att);
        // Marks the picture as loaded. The case "image-coming" uses an id that gets no such entry.
        g_dl[fid].state = DL_READY;
        g_dl[fid].image = g_dl[fid].full = picture(drawn);
    }
    g_chan[CHANNEL].msgs = {msg};
}

// One page of the gallery. `set` changes the dialog's state just before it is painted, while
// `texts` and `focus` are applied to the input fields by the second function that pageOf makes.
struct Case {
    const char* name;
    Mo kind;
    std::function<void(ModalState& mo)> set = {};
    std::vector<std::pair<int, const wchar_t*>> texts = {};
    // A field's slot, or -1 to give the focus to the main window.
    int focus = -1;
};

// Marks the question as dangerous, so a case with a harmless one has to take that back after the
// call.
void question(ModalState& mo, const std::wstring& title, const std::wstring& body, const wchar_t* button) {
    mo.title = title;
    mo.body = body;
    mo.button = button;
    mo.danger = true;
}

// Replaces the whole ad, so a case must call this before it sets anything else in g_ad. The two
// pictures are static and are decoded only once.
void ad(int secondsLeft) {
    static const auto shown = picture(standin::scene(standin::SEA, 720, 405, "ad.jpg"));
    static const std::shared_ptr<Gdiplus::Bitmap> check(bitmapFromBytes(standin::captchaPicture("KV7RP")));
    g_ad = {};
    g_ad.title = "Harbour Tea: a warm cup after a cold day";
    g_ad.link = "https://tea.example";
    g_ad.pic = shown;
    g_ad.capPic = check;
    g_ad.openedAt = GetTickCount() - 20000;
    // The ad opened 20 seconds ago, so these cancel out: ad(9) lasts 29 seconds and has 9 left,
    // and ad(0) is just over. Both values are set anew at each painting, so the countdown doesn't
    // depend on when the page is drawn.
    g_ad.secs = 20 + secondsLeft;
    // Removes what "ad-web" has put here.
    g_adWeb = {};
}

void report(ModalState& mo) {
    mo.title = L"Report a message";
    mo.reportSubject = L"Ida Sørensen: The new antenna stands, and the first ship has already answered";
}

// Built once, in the order of the pages. The functions in it run only when their page is painted,
// so their changes to global state don't meet each other here.
const std::vector<Case>& cases() {
    static const std::vector<Case> all = {
        {"add", Mo::AddServer, {}, {{FIELD_DIALOG, L"Mira's server"}}, FIELD_DIALOG},
        {"join",
         Mo::AddServer,
         [](ModalState& mo) {
             mo.tab = TAB_JOIN;
             // Filed under the same code that the field gets below.
             g_invites["fjord7kq"].state = 2;
             g_invites["fjord7kq"].rec = {{"name", "Everyone who ever mended a wooden boat on this coast"},
                                          {"members", "1284"},
                                          {"online", "97"}};
         },
         {{FIELD_DIALOG, L"fjord7kq"}},
         FIELD_DIALOG},
        {"join-refused",
         Mo::AddServer,
         [](ModalState& mo) {
             mo.tab = TAB_JOIN;
             // Refusals are written straight into the state; no request is sent to get one.
             mo.msg = L"That isn't an invite link.";
         },
         {{FIELD_DIALOG, L"?"}}},
        {"channel", Mo::CreateChannel, [](ModalState& mo) { mo.newParent = CATEGORY; }, {}, FIELD_DIALOG},
        {"category", Mo::CreateChannel, [](ModalState& mo) { mo.newKind = CH_CATEGORY; }, {}, FIELD_DIALOG},
        {"invite", Mo::Invite,
         [](ModalState& mo) {
             // Overrides the server that pageOf has chosen, to show a long name.
             mo.target = LONG_SERVER;
             mo.code = "fjord7kq";
         }},
        {"confirm", Mo::Confirm,
         [](ModalState& mo) {
             question(mo, L"Delete this message?", L"It disappears for everyone.", L"Delete");
             // The message that fillRecords puts into CHANNEL.
             mo.msgPreview = MESSAGE;
         }},
        {"confirm-password",
         Mo::Confirm,
         [](ModalState& mo) {
             question(mo, L"Delete your account?", L"Your messages stay, without your name.", L"Delete account");
             mo.reauth = true;
             mo.msg = L"That password isn't right.";
         },
         {{FIELD_DIALOG_PASSWORD, L"Tidal"}},
         FIELD_DIALOG_PASSWORD},
        {"confirm-mail", Mo::Confirm,
         [](ModalState& mo) {
             question(mo, L"Delete Everyone who ever mended a wooden boat on this coast?",
                      L"All its channels and messages are lost. This can't be undone.", L"Delete server");
             // codeState keeps its default here. "confirm-mailed" sets it to 1 and has a code in
             // the field.
             mo.needCode = true;
         }},
        {"confirm-mailed",
         Mo::Confirm,
         [](ModalState& mo) {
             question(mo, L"Delete Harbour Radio?", L"This can't be undone.", L"Delete server");
             mo.needCode = true;
             mo.codeState = 1;
             mo.msg = L"That code isn't right.";
         },
         {{FIELD_DIALOG_CODE, L"482913"}}},
        {"confirm-app", Mo::Confirm,
         [](ModalState& mo) {
             question(mo, L"Delete Harbour Radio?", L"This can't be undone.", L"Delete server");
             mo.needCode = true;
             // Not part of g_mo, so pageOf has to switch it off again after painting.
             g_me.totp = true;
         }},
        {"confirm-three", Mo::Confirm,
         [](ModalState& mo) {
             question(mo, L"Save your plugin?", L"You changed it since you last saved.", L"Save");
             // question() has just set this.
             mo.danger = false;
             mo.altButton = L"Discard changes";
         }},
        {"notice", Mo::Confirm,
         [](ModalState& mo) {
             // LONG_TEXT ends with a line feed, so this makes six paragraphs.
             question(mo, L"A moderator removed your message", times(6, LONG_TEXT), L"OK");
             mo.danger = false;
             mo.okOnly = true;
         }},
        {"totp",
         Mo::TwoFactor,
         [](ModalState& mo) {
             mo.secret = "JBMRJ6EKCWZR0FQOGWITP2VPTILP1DCI";
             // The picture holds the same secret as the text, in the form that authenticator apps
             // read. It has to be encoded after the secret is set.
             qr::encode("otpauth://totp/Quorvel:mira?secret=" + mo.secret + "&issuer=Quorvel", mo.qr);
             mo.msg = L"That code isn't right.";
         },
         {{FIELD_DIALOG_CODE, L"482913"}},
         FIELD_DIALOG_CODE},
        {"codes", Mo::RecoveryCodes,
         [](ModalState& mo) {
             // Each of the five codes goes in twice in a row, which makes ten lines.
             for (const char* code : {"hx4kp-82mna", "w7rqe-k3tzc", "m9dfu-5vxbj", "p2sgh-nq8yw", "c6zke-r4tma"})
                 mo.lines.insert(mo.lines.end(), 2, code);
         }},
        {"server", Mo::VerifyServer},
        {"terms", Mo::Terms},
        {"terms-new", Mo::Terms, [](ModalState& mo) { mo.required = true; }},
        {"status", Mo::Status, [](ModalState& mo) { mo.status = "dnd"; }, {{FIELD_DIALOG, L"On the water until six"}}},
        {"image", Mo::Image, [](ModalState& mo) { mo.fid = PHOTO; }},
        {"image-tall", Mo::Image, [](ModalState& mo) { mo.fid = TALL_PHOTO; }},
        {"image-coming", Mo::Image, [](ModalState& mo) { mo.fid = "not here yet"; }},
        {"share-over", Mo::ShareScreen, [](ModalState&) { g_myVoice = 0; }},
        {"share", Mo::ShareScreen},
        {"share-not", Mo::ShareScreen, [](ModalState&) { g_voiceCanStream = false; }},
        {"ban", Mo::Moderation, [](ModalState& mo) { mo.uid = LONG_USER; }, {}, FIELD_DIALOG},
        {"kick", Mo::Moderation,
         [](ModalState& mo) {
             // The moderation cases share one kind of dialog and differ in this number: "ban"
             // keeps the default, and the others set 1 to 3.
             mo.uid = IDA;
             mo.action = 1;
         }},
        {"mute", Mo::Moderation,
         [](ModalState& mo) {
             mo.uid = IDA;
             mo.action = 2;
             // One hour.
             mo.seconds = 3600;
         }},
        {"appeal", Mo::Moderation, [](ModalState& mo) { mo.action = 3; }},
        {"ad", Mo::Ad, [](ModalState&) { ad(9); }},
        {"ad-claim", Mo::Ad,
         [](ModalState&) {
             ad(0);
             // Has to follow ad(), which would erase it.
             g_ad.msg = L"Those aren't the characters in the picture.";
         }},
        {"ad-web", Mo::Ad,
         [](ModalState&) {
             ad(9);
             // The address is needed twice, here as a narrow string and in g_adWeb as a wide one.
             g_ad.web = "https://tea.example";
             g_adWeb = {L"https://tea.example", true};
         }},
        {"update", Mo::Update,
         [](ModalState&) {
             // The update cases share g_upd and run one after another. Without this, the
             // requiredFrom set here would still be there in "update-required".
             g_upd = {};
             g_upd.url = "https://quorvel.example/get";
             g_upd.notes = L"Voice messages can be sped up. Pictures open at once.";
             g_upd.requiredFrom = 1800000000;
         }},
        {"update-required", Mo::Update,
         [](ModalState& mo) {
             mo.required = true;
             g_upd = {};
             g_upd.url = "https://quorvel.example/get";
             g_upd.notes = times(30, L"- Something small was mended that you never noticed\n");
         }},
        {"update-unknown", Mo::Update,
         [](ModalState& mo) {
             mo.required = true;
             // Leaves the address and the notes empty.
             g_upd = {};
         }},
        {"report",
         Mo::Report,
         [](ModalState& mo) {
             report(mo);
             mo.reportReason = 1;
         },
         {{FIELD_DIALOG_LONG, L"He writes this under every picture."}}},
        {"report-sent", Mo::Report,
         [](ModalState& mo) {
             report(mo);
             mo.reportSent = 1;
             mo.reportId = 4711;
         }},
    };
    return all;
}

// Makes two functions for a case: `paint` sets up the global state and draws the dialog, and
// `after` fills the input fields and places the focus. Both hold a copy of the case, so they don't
// depend on the list it came from.
GalleryPage pageOf(const Case& c) {
    auto paint = [c] {
        backdrop();
        fillRecords();
        // Starts from the defaults, so that nothing of another case shows. The kind and the target
        // are set before `set` runs, which may therefore change them.
        g_mo = {};
        g_mo.kind = c.kind;
        g_mo.opened = ptick() - 10000; // its opening animation is over
        g_mo.target = SERVER;
        if (c.set) c.set(g_mo);
        g_backdrop.shown = true; // there is no screen behind it
        // Otherwise drawScrollbars would still find the areas of a page painted before.
        g_scrollAreas.clear();
        paintModal();
        drawScrollbars(true);
        // Leaves no dialog behind for pages that are painted later. totp is reset by hand, because
        // fillRecords doesn't touch g_me again after its first run.
        g_mo = {};
        g_me.totp = false;
    };
    auto after = [c] {
        // Empties all dialog fields first, as they are shared and keep the text of the previous
        // case. A case that uses another field needs its slot in this list.
        for (int slot : {FIELD_DIALOG, FIELD_DIALOG_PASSWORD, FIELD_DIALOG_CODE, FIELD_AD_CAPTCHA, FIELD_DIALOG_LONG})
            fset(slot, L"");
        for (auto& [slot, text] : c.texts) fset(slot, text);
        // Without a field of its own, a case gives the focus to the main window, which takes it
        // away from the field of an earlier case.
        SetFocus(c.focus < 0 ? g_hwnd : g_f[c.focus].hwnd);
    };
    return {std::string("dialog-") + c.name, paint, after, 870, 472};
}

} // namespace

// Returns the pages in the order of cases(), each with a name such as "dialog-join".
std::vector<GalleryPage> dialogPages() {
    std::vector<GalleryPage> pages;
    for (const Case& c : cases()) pages.push_back(pageOf(c));
    return pages;
}
