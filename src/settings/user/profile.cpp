// The page "Profile": my texts, pictures, banner and badges, with a preview of the card that others see.
// Texts and banner colours are sent by "Save", pictures and badges immediately.
#include "settings/user/pages.h"

#include "base/text.h"
#include "modals/actions.h"
#include "modals/filedialog.h"
#include "modals/follow.h"
#include "modals/stack.h"
#include "net/session.h"
#include "people/badges.h"
#include "people/card.h"
#include "people/person.h"
#include "people/presence.h"
#include "settings/settings.h"
#include "store/caches.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// profilePage passes this key to draft() and leaveProfilePage erases it from g_drafts, so both
// have to use the same one.
const char* const DRAFT = "profile";
const int NOT_EDITING = -2; // value of ModalState::savedBannerColor
const int BIO_LIMIT = 190, BIO_H = 104;

// ---- the draft ----

const struct {
    int slot;
    // A pointer to the member lets fill, follow and textsDiffer loop over the same pairs.
    // paintTexts, save and paintPreview name the fields one by one, so a new text must be added
    // there as well.
    std::string Me::*saved;
} TEXTS[] = {{FIELD_DISPLAY_NAME, &Me::display}, {FIELD_PRONOUNS, &Me::pronouns}, {FIELD_BIO, &Me::bio}};

Me g_filledFrom; // my data to which the draft was last adapted
// True if an unchanged record has led to a request for my profile. The service may send such a record with each answer,
// so others don't lead to a request until the profile has changed.
bool g_askedInVain = false;

void fill(ModalState& settings) {
    for (auto [slot, saved] : TEXTS) fset(slot, W(g_me.*saved));
    settings.bannerPreset = g_me.banner;
    // The own colour is edited directly in g_me.bcol, unlike the texts and the preset. The saved
    // value is therefore kept here, and discard and leaveProfilePage put it back.
    settings.savedBannerColor = g_me.bcol;
    g_filledFrom = g_me;
    g_askedInVain = false;
}

// Shows what I change on another device, except for values that I am editing here.
void follow(ModalState& settings) {
    // Each value is compared with what the draft was last adapted to, so g_filledFrom must keep
    // the old data until the last line of this function.
    for (auto [slot, saved] : TEXTS) followField(slot, g_filledFrom.*saved, g_me.*saved);
    followValue(settings.bannerPreset, g_filledFrom.banner, g_me.banner);
    // The flag survives only if these three values are unchanged. A difference in one of them
    // clears it, and the next unchanged record may then lead to a request again.
    g_askedInVain &= std::tie(g_filledFrom.bio, g_filledFrom.pronouns, g_filledFrom.banner) ==
                     std::tie(g_me.bio, g_me.pronouns, g_me.banner);
    g_filledFrom = g_me;
}

// Requests my profile, because "ready" and my record contain only a part of it.
void askForMine() {
    if (connected()) g_net.send(Pkt("profile_get").s("uid", g_me.id).s("gid", 0));
}

// Null if the settings are closed, and also if they are open but the profile hasn't been filled or
// has been left. Callbacks that can run late check this before they touch the draft.
ModalState* editing() {
    ModalState* settings = findModal(Mo::Settings);
    return settings && settings->savedBannerColor != NOT_EDITING ? settings : nullptr;
}

// Covers what the packet "profile" carries: the three texts and the preset. The own colour is left
// out because it has a packet of its own.
bool textsDiffer(const ModalState& settings) {
    return settings.bannerPreset != g_me.banner ||
           std::ranges::any_of(TEXTS, [](auto& text) { return fieldDiffers(text.slot, g_me.*text.saved); });
}

bool dirty() {
    ModalState* settings = editing();
    // For the colour the roles are swapped: g_me holds the edit and the settings hold the saved
    // value.
    return settings && (textsDiffer(*settings) || g_me.bcol != settings->savedBannerColor);
}

void discard() {
    ModalState* settings = editing();
    if (!settings) return;
    // Must come before fill, which copies g_me.bcol to savedBannerColor. In the other order the
    // discarded colour would become the saved one.
    g_me.bcol = settings->savedBannerColor;
    fill(*settings);
}

void save() {
    // A true dirty() also guarantees that editing() isn't null, which the next line relies on.
    if (!dirty() || !onlineOrToast()) return;
    const ModalState& settings = *editing();
    std::string display = trim(fstr(FIELD_DISPLAY_NAME));
    // Refuses before anything is sent, so an empty name holds back a changed colour, too.
    if (display.empty()) return formRefuse(L"Your display name can't be empty.", FIELD_DISPLAY_NAME);
    if (g_me.bcol != settings.savedBannerColor) sendChange(Pkt("profile_colour").s("bcol", g_me.bcol));
    // If only the colour has changed, the texts aren't sent again.
    if (!textsDiffer(settings)) return;
    Pkt p("profile"); // always replaces all four values
    p.s("display", display).s("pronouns", trim(fstr(FIELD_PRONOUNS))).s("bio", trim(fstr(FIELD_BIO)));
    sendChange(p.s("banner", settings.bannerPreset));
}

// ---- texts ----

void paintTexts(RECT r) {
    int w = r.right - r.left, y = r.top;
    formField(r.left, y, w, L"Display name", FIELD_DISPLAY_NAME, save);
    formField(r.left, y += px(FORM_LINE), w, L"Pronouns", FIELD_PRONOUNS, save);
    fieldLabel(r.left, y += px(FORM_LINE), w - px(80), L"About me");
    // Counts UTF-16 units, so an emoji outside the basic plane counts as two. The counter turns
    // red on reaching 190, not only beyond it.
    int length = int(ftext(FIELD_BIO).size());
    txt(std::to_wstring(length) + L" / " + std::to_wstring(BIO_LIMIT), {r.right - px(80), y, r.right, y + px(20)},
        F[FONT_CAPTION], length >= BIO_LIMIT ? ink(RED) : C.textMuted, TEXT_RIGHT);
    // profilePage reserves 2 * 80 + 26 + 104 = 290 unscaled units. Two form lines and the label
    // take 186 of them, which leaves BIO_H for this field.
    field(FIELD_BIO, {r.left, y + px(26), r.right, r.bottom});
}

// ---- pictures ----

void usePicture(int kind, const std::string& fid) { sendChange(Pkt("profile_pic").s("kind", kind).s("fid", fid)); }

// A chain of callbacks: the chosen file goes to the cropper, the cropped bytes to the upload, and
// the resulting file id to usePicture, which sends the change. Each step captures `kind` by value,
// so none depends on the variables of this call.
void choosePicture(int kind) {
    auto upload = [kind](const std::string& bytes) {
        // A PNG file begins with the byte 0x89 and the letters PNG. Everything else is named as a
        // JPEG.
        std::string name =
            std::string(kind == UP_BANNER ? "banner" : "avatar") + (bytes.starts_with("\x89PNG") ? ".png" : ".jpg");
        smallUpload(bytes, name, kind, [kind](const std::string& fid) { usePicture(kind, fid); });
    };
    chooseImage([kind, upload](const std::string& file) {
        if (kind == UP_BANNER) openCropper(file, CROP_BANNER, L"Your banner", upload);
        else openCropper(file, CROP_AVATAR, L"Your profile picture", upload);
    });
}

Row pictureRow(int kind, const wchar_t* title, const wchar_t* text, const wchar_t* change, bool set) {
    // An upload of the same kind disables both buttons, so that a second picture or a removal
    // can't overtake it. The other kind of picture stays available.
    bool uploads = std::ranges::any_of(g_small, [kind](const SmallUpload& up) { return up.kind == kind; });
    bool may = connected() && !uploads;
    return Row(title, text).withBelow(px(36), [=](RECT r) {
        int end = r.left + px(164);
        button(
            {r.left, r.top, end, r.bottom}, uploads ? L"Uploading..." : change, BtnKind::Neutral,
            [kind] { choosePicture(kind); }, Ic::Upload, may);
        if (set)
            button(
                {end + px(8), r.top, end + px(100), r.bottom}, L"Remove", BtnKind::Subtle,
                [kind] { usePicture(kind, ""); }, Ic::None, may);
    });
}

// ---- banner ----

void choosePreset(int preset) {
    g_mo.bannerPreset = preset;
    g_me.bcol = -1; // or my own colour would hide it
}

void paintPresets(RECT r) {
    const int ACROSS = 6;
    // The last swatch of a line needs no gap, so one gap is added before dividing. With a width of
    // 472 and a gap of 8, each step is 480 / 6 = 80, a swatch is 72 wide, and the sixth ends at
    // 400 + 72 = 472. BANNER_COUNT has to be a multiple of ACROSS, or the last line would fall
    // below the rectangle.
    int gap = px(8), w = (r.right - r.left + gap) / ACROSS, h = (r.bottom - r.top + gap) / (BANNER_COUNT / ACROSS);
    for (int i = 0; i < BANNER_COUNT; i++) {
        int x = r.left + i % ACROSS * w, y = r.top + i / ACROSS * h;
        RECT swatch{x, y, x + w - gap, y + h - gap};
        fillR(swatch, 8 * g_dpi, mix(BANNERS[i], WHITE, 0.18f * hovT(swatch)));
        // No preset is ticked while an own colour is set, because that colour takes its place.
        if (i == g_mo.bannerPreset && g_me.bcol < 0)
            icon(Ic::Check, (swatch.left + swatch.right) / 2.0f - 9 * g_dpi,
                 (swatch.top + swatch.bottom) / 2.0f - 9 * g_dpi, 18 * g_dpi, WHITE);
        hit(swatch, [i] { choosePreset(i); });
    }
}

void flipOwnColour() { // begins with the colour that is saved, or else with that of the preset
    // The clamp keeps the index inside BANNERS whatever number is stored as the preset.
    int preset = toRgb(BANNERS[std::clamp(g_mo.bannerPreset, 0, BANNER_COUNT - 1)]);
    // With a saved value of -1, switching on starts from the preset and switching off returns to
    // -1, so the page is no longer dirty on account of the colour.
    g_me.bcol = g_me.bcol >= 0 ? -1 : g_mo.savedBannerColor >= 0 ? g_mo.savedBannerColor : preset;
}

// The settings may close while the user holds the slider.
void mixOwnColour(int rgb) {
    // After leaveProfilePage has restored the saved colour, a late call would otherwise leave an
    // unsaved one in g_me.
    if (editing()) g_me.bcol = rgb;
}

void bannerRows(PageColumn& col) {
    bool picture = !g_me.bimg.empty();
    Row own = Row(L"Mix my own", L"Any colour instead of these twelve.").withSwitch(g_me.bcol >= 0, flipOwnColour);
    if (g_me.bcol >= 0)
        own.withBelow(px(128),
                      [](RECT r) { colourEditor(r.left, r.top, r.right - r.left - px(6), g_me.bcol, mixOwnColour); });
    group(col, L"Banner",
          {pictureRow(UP_BANNER, L"Banner picture", L"A wide picture across the top of your card.", L"Change banner",
                      picture),
           Row(L"Banner colour", picture ? L"Shows once you remove the picture." : L"Shows while there is no picture.")
               .withBelow(px(72), paintPresets),
           own});
}

// ---- badges ----

Pkt storedBadges() { return Pkt("badges_hide").s("bh", g_me.badgesHidden); }

// Starts from the pending change, if there is one, so that quick clicks add up. From 0, flipping
// mask 4 and then mask 1 before the answer gives 5, not 1.
void flipBadge(long long mask) {
    Pkt hidden = latest(storedBadges());
    sendChange(storedBadges, hidden.s("bh", toI(hidden.g("bh")) ^ mask));
}

void badgeRows(PageColumn& col) {
    const long long hidden = toI(latest(storedBadges()).g("bh")); // also while my change is pending
    std::vector<Row> rows;
    for (const BadgeDef& def : USER_BADGES) {
        if (!(g_me.earned & def.mask)) continue;
        bool shown = !(hidden & def.mask);
        Row& row = rows.emplace_back(def.name, shown ? L"Shown on your profile." : L"Hidden from everyone.");
        // The mask is copied because the click comes after this loop has ended.
        row.withSwitch(shown, whileConnected([mask = def.mask] { flipBadge(mask); }));
        row.lead = {px(32), [&def](RECT r) { badgeTile(def, r.left, r.top, r.right - r.left); }};
    }
    if (!rows.empty()) group(col, L"Badges", rows);
}

// ---- the preview ----

void paintPreview(PageColumn col) {
    // Starts from my stored facts and replaces the texts with those in the fields, so the card
    // shows edits before they are saved.
    PersonFacts me = personFacts(g_me.id, 0);
    std::string display = trim(fstr(FIELD_DISPLAY_NAME));
    me.display = W(display.empty() ? me.name : display);
    me.pronouns = trim(fstr(FIELD_PRONOUNS));
    me.bio = trim(fstr(FIELD_BIO));

    pageHeading(col, L"Preview");
    int x = col.x + px(14), w = col.w - px(28), y = col.y + px(120);
    // The 144 units are 120 above the name, 10 between name and info, and 14 at the bottom, equal
    // to the margin at the sides.
    RECT r = col.row(px(144) + personNameHeight(me, w) + personInfoHeight(me, w));
    fillR(r, 12 * g_dpi, C.raised);
    strokeR(r, 12 * g_dpi, C.border);
    drawBanner(me.uid, col.row(px(76)), g_mo.bannerPreset, 12 * g_dpi);
    // The circle has a radius of 39 and the picture one of 34 around the same centre, which leaves
    // a ring of 5 in the colour of the card. It must be painted before the picture.
    fillCircle(x + 34 * g_dpi, col.y + px(42) + 34 * g_dpi, 39 * g_dpi, C.raised);
    avatar(x, col.y + px(42), px(68), me.uid, me.display, ustatus(me.uid), C.raised);
    y += paintPersonName(me, x, y, w) + px(10);
    paintPersonInfo(me, x, y, w);
}

} // namespace

void myRecordArrived(bool changed) {
    // A changed record always leads to a request and leaves the flag alone, since the exchange
    // isn't evaluated then. An unchanged one asks only if the flag was still false, and sets it.
    if (editing() && (changed || !std::exchange(g_askedInVain, true))) askForMine();
}

void leaveProfilePage(ModalState& settings) {
    // Without this check, a second call would copy NOT_EDITING into g_me.bcol as if it were a
    // colour.
    if (settings.savedBannerColor == NOT_EDITING) return;
    g_me.bcol = std::exchange(settings.savedBannerColor, NOT_EDITING);
    g_drafts.erase(DRAFT);
}

void followProfile() {
    // Until this has run, editing() is null and dirty() false. Right after fill, follow finds
    // nothing to merge, because both sides are equal.
    if (g_mo.savedBannerColor == NOT_EDITING) {
        fill(g_mo);
        askForMine();
    }
    follow(g_mo);
}

void profilePage(PageColumn& col) {
    draft(DRAFT, dirty, connected() ? save : nullptr, discard);

    // In a small window the two columns need the margin, too. The preview doesn't scroll, and stays below an error.
    int whole = std::max<int>(col.w, std::min<int>(px(760), paneRect().right - px(28) - col.x));
    int previewW = whole < px(700) ? px(236) : px(300), previewTop = std::max<int>(col.y, paneRect().top + px(4));
    if (g_settingsMsgBad && !g_settingsMsg.empty()) previewTop = std::max<int>(previewTop, paneRect().top + px(52));
    paintPreview({col.x + whole - previewW, previewTop, previewW});

    // Narrowed only now, because `whole` is derived from the original width. Unscaled, 760 leaves
    // 760 - 300 - 20 = 440 for the cards, and 680 leaves 680 - 236 - 20 = 424.
    col.w = whole - previewW - px(20);
    // A row without a title has no head, only the padding above its `below` box.
    group(col, L"About you", {Row().withBelow(2 * px(FORM_LINE) + px(26 + BIO_H), paintTexts)});
    group(col, L"Profile picture",
          {pictureRow(UP_AVATAR, L"Shown next to your messages", L"", L"Change picture", !g_me.avatar.empty())});
    bannerRows(col);
    badgeRows(col);
}
