// The Overview tab: icon, name and description, a few counts, the owner's crown, and deleting the server.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/filedialog.h"
#include "modals/follow.h"
#include "modals/requests.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "net/session.h"
#include "people/badges.h"
#include "people/members.h"
#include "people/roles.h"
#include "settings/server/tabs.h"
#include "store/caches.h"
#include "store/permissions.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "ui/writing.h"

namespace {

// Paints the Overview tab from top to bottom: each row function draws at col.y and moves it down
// for the next one. Server data comes from the guild record, while the name and description sit in
// two text fields that count as a draft until saveTexts sends them. Icon and crown changes go out
// at once through sendWhole, which gets a function that rebuilds the stored state along with the
// packet that holds the change. fillOverview has to run before followOverview, because it
// remembers the texts that the latter passes on as the previous ones.
const wchar_t* const DELETE_WARNING =
    L"This permanently deletes the server, its channels, files and all messages for everyone.";

// ---- the icon ----

Pkt storedOverview(long long gid) {
    // Read anew on each call, so the function handed to sendWhole yields the record as it is then,
    // not as it was when the change was made.
    const Guild& g = guildOf(gid);
    return Pkt("guild_update").s("gid", gid).s("name", g.name).s("desc", g.desc).s("icon", g.icon);
}

// Sends the saved name and description with the icon. What the user has typed is sent by Save.
void sendIcon(long long gid, const std::string& fid) {
    // This can run long after the click, when the upload is done, so the right is checked here and
    // not only in iconRow.
    if (!iMay(gid, Perm::ManageServer) || !onlineOrToast()) return;
    g_settingsMsg.clear();
    // Starts from latest() so that a name or description that is still on its way isn't taken back
    // by the icon change. An empty fid removes the icon.
    sendWhole([gid] { return storedOverview(gid); }, latest(storedOverview(gid)).s("icon", fid));
}

// Each step hands its result to the next: the picked file, the cropped PNG, the id of the upload,
// then sendIcon. The callbacks hold gid by value because they can run after this function has
// returned.
void chooseIcon(long long gid) {
    auto upload = [gid](const std::string& png) {
        smallUpload(png, "icon.png", UP_GUILD_ICON, [gid](const std::string& fid) { sendIcon(gid, fid); });
    };
    chooseImage([upload](const std::string& file) { openCropper(file, CROP_ICON, L"Server icon", upload); });
}

void iconRow(PageColumn& col, long long gid) {
    const Guild& g = guildOf(gid);
    drawGuildIcon(g, col.x, col.y, px(72), 20 * g_dpi, F[FONT_TITLE], C.accent, WHITE);
    if (iMay(gid, Perm::ManageServer)) {
        // Centres the buttons beside the icon: 72 - 38 leaves 17 above and below, so they run from
        // 17 to 55.
        int top = col.y + px(17), bottom = col.y + px(55);
        button(
            {col.x + px(88), top, col.x + px(228), bottom}, L"Upload icon", BtnKind::Accent, [gid] { chooseIcon(gid); },
            Ic::Upload);
        if (!g.icon.empty())
            button({col.x + px(240), top, col.x + px(336), bottom}, L"Remove", BtnKind::Neutral,
                   [gid] { sendIcon(gid, ""); });
    }
    col.y += px(92);
}

// ---- name and description ----

std::string g_nameSeen, g_descSeen; // of the record, when the fields were last adapted to it

// Compares with the current record, not with g_nameSeen and g_descSeen, so a draft that equals
// what someone else has just saved no longer counts as edited.
bool textsEdited(long long gid) {
    const Guild& g = guildOf(gid);
    return fieldDiffers(FIELD_GUILD_NAME, g.name) || fieldDiffers(FIELD_GUILD_TEXT, g.desc);
}

void saveTexts(long long gid) {
    // The right may have been withdrawn since the draft was registered.
    if (!iMay(gid, Perm::ManageServer)) return refuseToSave(rightNeeded(Perm::ManageServer));
    if (trim(fstr(FIELD_GUILD_NAME)).empty()) return refuseToSave(L"Give your server a name.");
    if (!onlineOrToast()) return;
    g_settingsMsg.clear();
    sendWhole([gid] { return storedOverview(gid); }, // without "icon", the picture stays
              Pkt("guild_update").s("gid", gid).s("name", fstr(FIELD_GUILD_NAME)).s("desc", fstr(FIELD_GUILD_TEXT)));
    repaint();
}

// One line, like the name beside it, or more if the text is longer. The dot makes an empty last line count.
int descriptionHeight(int width) {
    // The height is rounded to whole lines, the first of which is already part of px(40). With a
    // line height of 20, three lines of text give (60 + 10) / 20 - 1 = 2, so 40 is added. The
    // clamp stops the growth at five lines.
    int line = lineHeight(F[FONT_BODY]),
        text = textHeight(ftext(FIELD_GUILD_TEXT) + L".", F[FONT_BODY], width - px(28));
    // In whole lines of the control: with less, the wheel would move the text, not the page.
    return px(40) + std::clamp((text + line / 2) / line - 1, 0, 4) * line;
}

void textsRow(PageColumn& col, long long gid) {
    // Two equal columns with a gap of 16: a width of 720 gives 352 each, and the second one starts
    // at 368.
    int half = (col.w - px(16)) / 2, second = col.x + half + px(16), height = descriptionHeight(half);
    fieldLabel(col.x, col.y, half, L"Server name");
    fieldLabel(second, col.y, half, L"Description");
    col.y += px(26);
    auto save = [gid] { saveTexts(gid); };
    field(FIELD_GUILD_NAME, {col.x, col.y, col.x + half, col.y + px(40)}, save);
    field(FIELD_GUILD_TEXT, {second, col.y, second + half, col.y + height});
    // The description is never lower than the 40 of the name field, so its height decides where
    // the next row begins.
    col.y += height + px(18);
    // Without the right, no draft is registered here. Discarding fills both fields from the record
    // again.
    if (iMay(gid, Perm::ManageServer))
        draft(
            OVERVIEW_DRAFT, [gid] { return textsEdited(gid); }, save, [gid] { fillOverview(gid); });
}

// ---- at a glance ----

void counts(PageColumn& col, long long gid) {
    // g_channels also holds direct messages and categories, and neither counts as a channel here.
    size_t channels = std::ranges::count_if(g_channels, [gid](const auto& entry) {
        const Channel& c = entry.second;
        return c.gid == gid && c.kind != CH_DM && c.kind != CH_CATEGORY;
    });
    const std::pair<size_t, std::wstring> cards[] = {{membersOf(gid).size(), L"members"},
                                                     {onlineMembers(gid), L"online now"},
                                                     {channels, L"channels"},
                                                     {guildRoles(gid, false).size(), L"roles"}};
    pageHeading(col, L"At a glance");
    // Four cards and three gaps of 12: a width of 720 gives (720 - 36) / 4 = 171 for each card.
    int w = (col.w - px(36)) / 4, x = col.x, y = col.y;
    for (auto [number, label] : cards) {
        fillR({x, y, x + w, y + px(68)}, 13 * g_dpi, cardColour());
        txt(std::to_wstring(number), {x + px(14), y + px(12), x + w - px(6), y + px(40)}, F[FONT_TITLE], C.text);
        // Turns "1 members" into "1 member", while "online now" has no final s and stays. The
        // label is a copy, so the array keeps its text.
        if (number == 1 && label.ends_with(L's')) label.pop_back();
        txt(label, {x + px(14), y + px(40), x + w - px(6), y + px(58)}, F[FONT_CAPTION], C.textMuted);
        x += w + px(12);
    }
    col.y += px(86);
}

// ---- the crown ----

Pkt storedCrown(long long gid) { return Pkt("guild_crown").s("gid", gid).s("show", guildOf(gid).crown ? 1 : 0); }
bool showsCrown(long long gid) { return latest(storedCrown(gid)).g("show") == "1"; } // also while my change is pending

void switchCrown(long long gid) {
    if (!myRoleOwner(gid) || !onlineOrToast()) return;
    // Flips what is shown, not what is stored. If 1 is stored and a first click has sent 0, a
    // second click before the answer sends 1 again.
    sendWhole([gid] { return storedCrown(gid); }, storedCrown(gid).s("show", showsCrown(gid) ? 0 : 1));
}

void crownRow(PageColumn& col, long long gid) {
    switchCard(
        col, L"Show the owner crown",
        L"The crown next to your name in the member list and chat. Turn it off if your role icon already says it.",
        showsCrown(gid), [gid] { switchCrown(gid); });
    col.y += px(18);
}

// ---- for developers ----

void developerRow(PageColumn& col, long long gid) {
    pageHeading(col, L"Developer details");
    std::wstring id = L"ID " + std::to_wstring(gid);
    RECT pill{col.x, col.y, col.x + textSize(F[FONT_MONO], id) + px(24), col.y + px(34)};
    fillR(pill, 8 * g_dpi, C.nav);
    txt(id, pill, F[FONT_MONO], C.textDim, TEXT_CENTRE);
    button(
        {pill.right + px(10), pill.top, pill.right + px(170), pill.bottom}, L"Copy server ID", BtnKind::Neutral,
        [gid] { copyId(gid); }, Ic::Copy);
    wchar_t facts[200], top[60] = L"";
    // For the owner, top stays empty and the line below leaves this part out.
    if (!myRoleOwner(gid)) swprintf(top, std::size(top), L", your top role position %lld", topPosOf(gid, g_me.id));
    // The text from fmtDate is a temporary that lives until the end of this statement, long enough
    // for swprintf to copy it.
    swprintf(facts, std::size(facts), L"Owner ID %lld, created %ls%ls, permissions 0x%llX", guildOf(gid).owner,
             fmtDate(guildOf(gid).created).c_str(), top, permsOf(gid, g_me.id));
    textOrTip(facts, {pill.right + px(182), pill.top, col.right(), pill.bottom}, F[FONT_CAPTION], C.textMuted);
    col.y += px(56);
}

// ---- deleting the server ----

// Deleting needs two permissions: DeleteServer is the only one that an administrator doesn't have automatically.
bool mayDelete(long long gid) {
    if (myRoleOwner(gid)) return true;
    // Has to come before the loop, which counts the default role for everyone and would give its
    // rights to someone who isn't a member.
    if (!membersOf(gid).count(g_me.id)) return false;
    const long long BOTH = Perm::Administrator | Perm::DeleteServer;
    long long bits = 0;
    // Collects the bits of the default role and of my own roles, so the two permissions may come
    // from different roles. One of them alone doesn't pass the comparison with BOTH.
    for (long long rid : guildRoles(gid, true))
        if (roleOf(rid).def || std::ranges::count(memberOf(gid, g_me.id).roles, rid)) bits |= roleOf(rid).perms;
    return (bits & BOTH) == BOTH;
}

void dangerZone(PageColumn& col, long long gid) {
    int left = col.x + px(16), right = col.right() - px(160), y = col.y;
    // The height beyond the first line, which px(64) already covers: two lines of 16 give 32 - 16
    // = 16. The box grows by that, and the button moves down by half of it, 8, to stay centred.
    int more = textHeight(DELETE_WARNING, F[FONT_SMALL], right - left) - lineHeight(F[FONT_SMALL]); // if it wraps
    RECT box = col.row(px(64) + more);
    fillR(box, 13 * g_dpi, soft(C.panel, RED, 0.08f));
    strokeR(box, 13 * g_dpi, RED, 1, 90);
    txt(L"Delete server", {left, y + px(13), right, y + px(33)}, F[FONT_BODY_STRONG], ink(RED));
    txt(DELETE_WARNING, {left, y + px(33), right, box.bottom}, F[FONT_SMALL], C.textDim, DT_WORDBREAK);
    y += more / 2;
    button(
        {col.right() - px(146), y + px(14), col.right() - px(14), y + px(50)}, L"Delete server", BtnKind::Danger,
        [gid] { askDeleteServer(gid); }, Ic::Trash2);
    col.y = box.bottom + px(18);
}

} // namespace

void askDeleteServer(long long gid) {
    confirmBox(L"Delete " + isolated(W(guildOf(gid).name)) + L"?", DELETE_WARNING, L"Delete server", true, false,
               [gid] {
                   // The right may be gone by the time the dialog is confirmed. Then it closes and
                   // nothing is sent.
                   if (!mayDelete(gid)) return closeModal();
                   g_net.send(Pkt("guild_delete").s("gid", gid).s("code", codeIn(FIELD_DIALOG_CODE)));
                   // The deletion counts as done once the guild is gone from g_guilds.
                   expectOutcome([gid] { return !g_guilds.count(gid); });
               });
    // Set after confirmBox because they belong to the dialog it has just opened, where the user
    // enters the code that the callback reads.
    g_mo.needCode = true;
    g_mo.codeAction = "delete_server";
}

void overviewTab(PageColumn& col, long long gid) {
    // col is a reference, so the caller's column is narrowed too.
    col.w = std::min(col.w, px(720));
    iconRow(col, gid);
    textsRow(col, gid);
    counts(col, gid);
    if (myRoleOwner(gid)) crownRow(col, gid);
    if (g_prefs.dev) developerRow(col, gid);
    if (mayDelete(gid)) dangerZone(col, gid);
}

void fillOverview(long long gid) {
    // The field and the remembered text are set together. If they differed, followOverview would
    // start from a wrong previous text.
    fillField(FIELD_GUILD_NAME, g_nameSeen = guildOf(gid).name);
    fillField(FIELD_GUILD_TEXT, g_descSeen = guildOf(gid).desc);
}

void followOverview(long long gid) {
    const Guild& g = guildOf(gid);
    // std::exchange returns the old text and stores the new one, so followField gets both and the
    // next call starts from this record.
    followField(FIELD_GUILD_NAME, std::exchange(g_nameSeen, g.name), g.name);
    followField(FIELD_GUILD_TEXT, std::exchange(g_descSeen, g.desc), g.desc);
}
