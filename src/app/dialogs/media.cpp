/*
 * Paints the image viewer and the dialogs for sharing a screen, watching a reward ad and updating.
 * Each painter reads shared state such as g_mo, g_share, g_ad or g_upd, draws from it and
 * registers click handlers; a handler changes that state or starts an action, and the next paint
 * shows the result. The dialogs stack their parts in a DialogColumn by moving col.y down, and one
 * frame may call them more than once, first far outside the window to measure the height. The
 * viewer gets the whole window and no card.
 */
#include "app/dialogs/dialogs.h"
#include "base/text.h"
#include "messages/view/previews.h"
#include "messages/view/strip.h"
#include "modals/ad.h"
#include "modals/pane.h"
#include "modals/pieces.h"
#include "modals/stack.h"
#include "net/session.h"
#include "platform/capture.h"
#include "store/account.h"
#include "store/prefs.h"
#include "ui/browser.h"
#include "ui/ui.h"
#include "ui/writing.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

// ---- image viewer ----

// The cache keeps pictures of at most 1024 pixels a side, so the viewer downloads a larger one again: once each time
// that it opens, and once more if a save of the same file has taken the place of that download.
static void fetchFullSize(const Att& att) {
    static unsigned askedFor = 0; // ModalState::opened of the viewer that has asked
    // A new opening passes, because askedFor still holds an earlier stamp. After a request, the
    // code goes on only while g_lightboxRefetch still names this file, which is what allows the
    // second download after a save.
    if (askedFor == g_mo.opened && g_lightboxRefetch != att.fid) return; // that download has ended
    auto found = g_dl.find(att.fid);
    if (found == g_dl.end()) return;
    const Dl& dl = found->second;
    if (dl.state != DL_READY || !dl.image || dl.full || !dl.saves.empty() || g_net.state != NET_UP) return;
    // Compares the longer sides: an original of 4000 x 3000 loaded as 1024 x 768 is fetched again,
    // while one of 800 x 600 loaded at that size stops here.
    if (std::max(att.w, att.h) <= int(std::max(dl.image->GetWidth(), dl.image->GetHeight()))) return; // not larger
    askedFor = g_mo.opened;
    g_lightboxRefetch = att.fid;
    startDownload(att.fid);
}

// Shows the best picture at hand: the full one, else the smaller copy, else what imageFor returns,
// else a placeholder. The order of the hit regions matters, since a later one lies above an
// earlier one: first the window, which closes the viewer, then the picture, then the buttons.
void imageViewer(RECT window) {
    blendRect(window, RGB(5, 6, 8), 215);
    hit(window, tryCloseModal);
    Att att = findAtt(g_mo.fid);
    fetchFullSize(att);
    const Dl& dl = dlOf(g_mo.fid);
    Gdiplus::Bitmap* picture = dl.full ? dl.full.get() : dl.image ? dl.image.get() : imageFor(g_mo.fid, true);

    int w = picture ? int(picture->GetWidth()) : px(480), h = picture ? int(picture->GetHeight()) : px(320);
    // This also keeps the picture from changing its size on the screen when the full version
    // replaces the copy.
    if (att.w > 0 && att.h > 0) { // the original's size, even if only a smaller copy is loaded
        w = att.w;
        h = att.h;
    }
    if (standsOtherwise(att, picture)) std::swap(w, h);
    float mostW = std::min(window.right * 0.9f, float(window.right - 2 * px(64))); // leaves room for the close button
    // The limit of 1 keeps small pictures from being enlarged. With px(n) = n and a window of 1280
    // x 720, the room is 1152 x 590, so 4000 x 3000 gets min(0.288, 0.197) and becomes about 786 x
    // 590.
    float scale = std::min({1.0f, mostW / w, (window.bottom - px(130)) / float(h)});
    w = std::max(1, int(w * scale));
    h = std::max(1, int(h * scale));
    // Centred in the part above the bottom bar. The tallest picture, window.bottom - px(130),
    // keeps about px(35) free above and below it.
    int x = (window.right - w) / 2, y = (window.bottom - px(60) - h) / 2;
    RECT r{x, y, x + w, y + h};
    hit(r); // a click on the picture doesn't close the viewer
    if (picture) {
        animFrame(picture);
        g_g->DrawImage(picture, Gdiplus::RectF(float(x), float(y), float(w), float(h)));
    } else {
        drawMissing(r, 12 * g_dpi, dl.state != DL_FAILED);
    }

    closeRound(window);
    if (att.fid.empty()) return; // its message was deleted, or isn't loaded
    int top = window.bottom - px(58), buttonW = px(132), end = window.right / 2 + px(260);
    textOrTip(att.wname, {window.right / 2 - px(260), top, end - buttonW - px(16), top + px(40)}, F[FONT_LABEL], WHITE);
    // The handler holds its own copy of att, because the click comes after this function has
    // returned.
    button({end - buttonW, top, end, top + px(40)}, L"Download", BtnKind::Neutral,
           about(att.fid, [att] { saveAttachment(att); }), Ic::Download);
}

// ---- share a screen ----

namespace {

// ShareChoice stores positions in these arrays, and shareDialog builds its labels in the same
// order. indexOf falls back to position 1, so each array needs at least two entries.
const int HEIGHTS[] = {480, 720, 1080}, RATES[] = {5, 10, 15, 30, 60};

// Keeps the choices between paints. A different `opened` stamp tells shareDialog that these belong
// to an earlier dialog and have to be set from the preferences again.
struct ShareChoice {
    unsigned opened = 0;                  // ModalState::opened of its dialog
    int screen = 0, height = 1, rate = 1; // indices; screen -1: none is chosen
    int layout = 0;                       // MonitorLayout::order in which `screen` was chosen
} g_share;

template <size_t N>
int indexOf(const int (&values)[N], int wanted) {
    auto at = std::find(std::begin(values), std::end(values), wanted);
    return at == std::end(values) ? 1 : int(at - std::begin(values)); // 1: 720p, 10 fps
}

void choiceLabel(DialogColumn& col, const wchar_t* text) {
    txt(text, {col.x, col.y, col.x + col.w, col.y + px(18)}, F[FONT_LABEL], C.textDim);
    col.y += px(24);
}

// Relies on the button being disabled while no screen is chosen, as it doesn't test for -1 itself.
// If the layout has changed, the dialog stays open, and the repaint clears the choice, so that an
// old number can't start a stream of another monitor.
void goLive() {
    ShareChoice s = g_share;
    if (monitorLayout().order != s.layout) return repaint(); // the screens have changed: the user has to choose again
    closeModal();
    startStream(s.screen, HEIGHTS[s.height], RATES[s.rate]);
}

} // namespace

void shareDialog(DialogColumn& col) {
    const MonitorLayout layout = monitorLayout();
    if (g_share.opened != g_mo.opened)
        g_share = {g_mo.opened, 0, indexOf(HEIGHTS, g_prefs.res), indexOf(RATES, g_prefs.fps), layout.order};
    // Just after the reset above both orders are equal, so this clears the choice only if the
    // monitors change while the dialog is open.
    if (std::exchange(g_share.layout, layout.order) != layout.order) g_share.screen = -1; // the numbers may differ
    dialogTitle(col, L"Share your screen");
    // The call may end while the dialog is open.
    if (!g_myVoice || !desktopAllowsSharing()) {
        dialogText(col, g_myVoice ? NEEDS_X11 : L"You're no longer in a call.");
        return dialogButtons(col, {L"Close", closeModal, BtnKind::Neutral});
    }
    std::vector<std::wstring> screens, heights, rates;
    // Labels count from 1 but g_share.screen from 0: "Screen 1" is index 0.
    for (size_t i = 1; i <= layout.monitors.size(); i++) screens.push_back(L"Screen " + std::to_wstring(i));
    for (int h : HEIGHTS) heights.push_back(std::to_wstring(h) + L"p");
    for (int r : RATES) rates.push_back(std::to_wstring(r) + L" fps");
    if (!screens.empty()) {
        choiceLabel(col, L"Screen");
        dialogChoices(col, screens, g_share.screen, [](int i) { g_share.screen = i; });
    }
    choiceLabel(col, L"Quality");
    dialogChoices(col, heights, g_share.height, [](int i) { g_share.height = i; });
    choiceLabel(col, L"Smoothness");
    dialogChoices(col, rates, g_share.rate, [](int i) { g_share.rate = i; });
    if (!g_voiceCanStream) dialogText(col, L"You need the Video permission in this channel.");
    else if (screens.empty()) dialogText(col, L"There is no screen to share.");
    bool able = g_audio.forVoice && g_voiceCanStream && !screens.empty() && g_share.screen >= 0;
    dialogButtons(col, {L"Go live", goLive, BtnKind::Accent, able}, {L"Cancel", closeModal, BtnKind::Subtle});
}

// ---- reward ad ----

static void claimReward() {
    // The text field calls this too, not just the button, so being disabled there isn't enough:
    // without this test a second call could send the same claim again.
    if (g_ad.claiming || g_net.state != NET_UP) return;
    std::string answer = codeIn(FIELD_AD_CAPTCHA);
    if (answer.empty()) {
        g_ad.msg = L"Type the characters in the picture.";
        g_focusField = FIELD_AD_CAPTCHA;
        return repaint();
    }
    g_ad.msg.clear();
    g_net.send(Pkt("ad_finish").s("token", g_ad.token).s("cap_id", g_ad.capId).s("cap", answer));
    g_ad.claiming = true;
}

static void openAdLink() {
    // The link comes with the ad, so anything but a web address is ignored. adDialog makes the
    // same test before it lets the picture take clicks.
    if (isWebAddress(g_ad.link)) openInBrowser(W(g_ad.link));
}

// Has two stages: until the waiting time is over it shows a countdown and a disabled button, then
// the captcha with its field. The ad itself, a browser page or a picture, stays above both.
void adDialog(DialogColumn& col) {
    dialogTitle(col, g_ad.title.empty() ? L"A short break" : W(g_ad.title));
    if (!g_ad.web.empty() && g_adWeb.opened) {
        dialogText(col, L"The ad is open in your browser.");
        button({col.x, col.y, col.x + px(140), col.y + px(38)}, L"Open again", BtnKind::Neutral,
               about(g_adWeb.url, [url = g_adWeb.url] { adWebStart(url); }));
        col.y += px(54);
    } else if (g_ad.pic) {
        int w = int(g_ad.pic->GetWidth()), h = int(g_ad.pic->GetHeight());
        int most = std::clamp(g_H - px(430), px(120), px(300)); // leaves room for the parts below
        // Fits the column's width first, then limits the height. With col.w = 404 and most = 270,
        // a picture of 1200 x 600 becomes 404 x 202, and one of 600 x 1200 becomes 135 x 270. The
        // wide type keeps the product from overflowing, and std::max prevents a division by zero.
        int ph = std::min(int((long long)col.w * h / std::max(w, 1)), most), pw = ph * w / std::max(h, 1);
        int x = col.x + (col.w - pw) / 2;
        RECT r{x, col.y, x + pw, col.y + ph};
        g_g->DrawImage(g_ad.pic.get(), Gdiplus::RectF(float(x), float(col.y), float(pw), float(ph)));
        if (isWebAddress(g_ad.link)) hit(r, openAdLink);
        col.y += ph + px(16);
    }
    // Elapsed time is rounded down to whole seconds: with secs = 30, after 12.9 seconds 18 are
    // left, and the field appears only after the full 30.
    int left = g_ad.secs - int((GetTickCount() - g_ad.openedAt) / 1000);
    if (left > 0) {
        g_animating = true; // to count down the seconds
        dialogText(col,
                   L"You can claim your reward in " + std::to_wstring(left) + (left == 1 ? L" second." : L" seconds."));
        return dialogButtons(col, {L"Claim", {}, BtnKind::Accent, false}, {L"Cancel", tryCloseModal, BtnKind::Subtle});
    }
    if (g_ad.capPic) {
        int w = px(220), h = int(w * g_ad.capPic->GetHeight() / std::max(1u, g_ad.capPic->GetWidth()));
        g_g->DrawImage(g_ad.capPic.get(), Gdiplus::RectF(float(col.x), float(col.y), float(w), float(h)));
        col.y += h + px(14);
    }
    dialogField(col, L"Characters in the picture", FIELD_AD_CAPTCHA, claimReward);
    dialogError(col, g_ad.msg);
    dialogButtons(col, {L"Claim", claimReward, BtnKind::Accent, !g_ad.claiming && g_net.answers()},
                  {L"Cancel", tryCloseModal, BtnKind::Subtle});
}

// ---- update ----

void updateDialog(DialogColumn& col) {
    bool known = !g_upd.url.empty(); // the service may refuse an old client without offering an update
    dialogTitle(col, g_mo.required ? L"Update required" : L"Update available");
    if (known) dialogText(col, g_upd.notes.empty() ? L"A new version of Quorvel is ready." : g_upd.notes);
    else dialogText(col, L"This version of Quorvel is too old to connect. Please install the latest one.");
    if (!g_mo.required && g_upd.requiredFrom)
        dialogText(col, L"It becomes required on " + fmtDate(g_upd.requiredFrom) + L".");
    DialogButton later{L"Later",
                       [] {
                           g_upd.dismissed = true;
                           closeModal();
                       },
                       BtnKind::Subtle};
    // A required update can't be put off, so the button that would dismiss it is blanked.
    if (g_mo.required) later = {};
    dialogError(col);
    if (known) dialogButtons(col, {L"Download update", startUpdate}, later);
    else dialogButtons(col, {L"Close", closeModal});
}
