/*
 * Paints the dialogs for adding a server, creating a channel and inviting people, and carries out
 * what their buttons and the Enter key ask for. Each dialog function draws downwards by moving
 * col.y, and takes its state from the shared g_mo and the text from FIELD_DIALOG. Creating follows
 * one path: check dialogMaySend(), validate the text, send the request, then hand expectOutcome()
 * a search for the new record, and a callback that closes the dialog and selects what was made.
 * Joining only sends the code, while a preview asks about the typed invite.
 */
#include "app/dialogs/dialogs.h"
#include "base/text.h"
#include "messages/navigation.h"
#include "modals/invitelink.h"
#include "modals/pieces.h"
#include "modals/stack.h"
#include "modals/unanswered.h"
#include "people/badges.h"
#include "store/caches.h"
#include "store/plain.h"
#include "ui/focus.h"
#include "ui/ui.h"
#include "ui/writing.h"

namespace {

// Returns a function that finds a fitting record which has come since this call, and returns its id, or 0.
template <class Records, class Fits>
auto newcomerIn(const Records& records, Fits fits) {
    // Only the ids that exist now are kept, so the search can later tell a new record from one
    // that merely fits.
    std::set<long long> known;
    for (const auto& [id, record] : records) known.insert(id);
    // The container is captured by reference, as later records must be seen, so it has to outlive
    // the returned function. The ids are copied, so each copy of the function keeps the same
    // starting point.
    return [&records, known, fits] {
        for (const auto& [id, record] : records)
            if (!known.count(id) && fits(record)) return id;
        return 0LL;
    };
}

// ---- add a server ----

void createServer() {
    if (!dialogMaySend()) return;
    std::string name = trim(fstr(FIELD_DIALOG));
    if (name.empty()) return dialogRefuse(L"Give your server a name.");
    dialogSend(Pkt("guild_create").s("name", name));
    auto made = newcomerIn(g_guilds, [](const Guild& g) { return g.owner == g_me.id; });
    expectOutcome(made, [made] {
        closeModal();
        selectGuild(made());
    });
}

// Returns the code of the typed invite, which may be a link or only the code; empty if it is neither.
std::string typedCode() {
    std::string text = codeIn(FIELD_DIALOG), code = inviteCodeIn(text);
    if (code.empty()) code = inviteCode(text);
    if (!code.empty()) return code;
    // A bare code has 4 to 32 ASCII letters or digits: "abc1" passes, but "abc" is too short and
    // "ab-cd" has a sign. The unsigned char matters, because isalnum() must not get a negative
    // value.
    bool plain = text.size() >= 4 && text.size() <= 32 &&
                 std::all_of(text.begin(), text.end(), [](unsigned char c) { return c < 128 && isalnum(c); });
    return plain ? text : "";
}

// Reads the field again instead of using the preview, so joining doesn't have to wait for the
// pause in typing or for the answer about the invite.
void joinServer() {
    if (!dialogMaySend()) return;
    std::string code = typedCode();
    if (code.empty()) {
        tabInto(FIELD_DIALOG);
        return dialogRefuse(L"That isn't an invite link.");
    }
    dialogSend(Pkt("guild_join").s("code", code));
}

void showPage(int page) { // TAB_JOIN, or 0 for creating a server
    // Choosing the page that is already open must not replace the typed text with the suggestion.
    if (g_mo.tab == page) return;
    g_mo.tab = page;
    g_mo.msg.clear();
    g_mo.loading = false; // the answer that the other page waits for doesn't matter here
    // Otherwise the callback of createServer() could still close the dialog while the user is on
    // the join page.
    if (!outcomeUnknown()) forgetOutcome();
    suggestText(page ? L"" : wname(g_me.id) + L"'s server");
    g_focusField = FIELD_DIALOG;
}

// Waits for a pause in typing, so that the service isn't asked about each unfinished code.
void askAboutTyped(const std::string& code) {
    const unsigned PAUSE_MS = 400;
    // These outlive the frame and the dialog: typing the same code again after clearing the field
    // starts no new pause.
    static std::string typed;
    static unsigned typedAt = 0;
    unsigned now = GetTickCount();
    if (typed != code) {
        g_mo.msg.clear(); // it was about the previous code
        typed = code;
        typedAt = now;
    }
    // Another frame is needed to notice that the pause is over, even if no key comes. Unsigned
    // subtraction survives the wrap of the tick count: from 0xFFFFFF00 to 100 gives 356 ms, still
    // within the pause. After it, askAboutInvite() is called in every frame.
    if (now - typedAt < PAUSE_MS) g_animating = true;
    else askAboutInvite(code);
}

void invitePreview(DialogColumn& col, const std::string& code) {
    if (code.empty()) return;
    askAboutTyped(code);
    const InvInfo& info = inviteOf(code);
    RECT r{col.x, col.y, col.x + col.w, col.y + px(72)};
    fillR(r, 14 * g_dpi, C.nav);
    strokeR(r, 14 * g_dpi, C.alt);
    RECT text{r.left + px(74), r.top + px(14), r.right - px(14), r.top + px(36)};
    // Moved before the early returns, so that a card takes 72 + 16 units whether it shows the
    // placeholder, the refusal or the server. The rows below don't jump when the answer comes.
    col.y = r.bottom + px(16);
    if (info.state != 2) { // not answered yet
        shimmerBlock({r.left + px(14), r.top + px(14), r.left + px(58), r.top + px(58)}, 12 * g_dpi);
        shimmerBlock({text.left, text.top + px(4), text.left + px(160), text.top + px(18)}, 6 * g_dpi);
        return;
    }
    if (rg(info.rec, "bad") == "1") {
        const std::string& why = rg(info.rec, "why");
        txt(why.empty() ? L"This invite doesn't work any more." : W(why), r, F[FONT_SMALL], C.textMuted, TEXT_CENTRE);
        return;
    }
    Guild shown;
    shown.name = rg(info.rec, "name");
    shown.icon = rg(info.rec, "icon");
    drawGuildIcon(shown, r.left + px(14), r.top + px(14), px(44), 12 * g_dpi);
    txt(W(shown.name), text, F[FONT_BODY_STRONG], C.text);
    // The second line starts where the first ends: 14 to 36 becomes 36 to 58, and 58 is also the
    // lower edge of the icon (14 + 44).
    OffsetRect(&text, 0, px(22));
    bool joined = g_guilds.count(toI(rg(info.rec, "gid")));
    const std::string& members = rg(info.rec, "members");
    txt(W(rg(info.rec, "online")) + L" online, " + W(members) + (members == "1" ? L" member" : L" members") +
            (joined ? L". You're already in it." : L""),
        text, F[FONT_CAPTION], C.textMuted);
}

} // namespace

void addServerDialog(DialogColumn& col) {
    bool join = g_mo.tab == TAB_JOIN;
    dialogTitle(col, join ? L"Join a server" : L"Add a server");
    // The flag doubles as the index of the selected segment: 0 for creating, 1 for joining.
    segmented({col.x, col.y, col.x + col.w, col.y + px(40)}, {L"Create", L"Join with an invite"}, join, showPage);
    col.y += px(58);
    if (join) {
        dialogField(col, L"Invite link", FIELD_DIALOG, joinServer);
        invitePreview(col, typedCode());
    } else {
        dialogText(col, L"A place for your people, with channels for everything you talk about.");
        dialogField(col, L"Server name", FIELD_DIALOG, createServer);
    }
    dialogError(col);
    dialogButtons(col, {join ? L"Join" : L"Create", join ? joinServer : createServer, BtnKind::Accent, dialogMaySend()},
                  {L"Cancel", closeModal, BtnKind::Subtle});
}

// ---- create a channel ----

// For comparing the typed name with the record's, as the service may change capitals, blanks and signs.
static std::string lettersOf(const std::string& name) {
    // "My Channel!" and "my-channel" both become "mychannel". Bytes from 128 up are dropped too,
    // so in UTF-8 "Café 2" becomes "caf2".
    std::string letters = lowerAscii(name);
    std::erase_if(letters, [](unsigned char c) { return c >= 128 || !isalnum(c); });
    return letters;
}

static void createChannel() {
    if (!dialogMaySend()) return;
    std::string name = trim(fstr(FIELD_DIALOG));
    if (name.empty())
        return dialogRefuse(g_mo.newKind == CH_CATEGORY ? L"Give the category a name." : L"Give the channel a name.");
    const char* type = g_mo.newKind == CH_CATEGORY ? "category" : g_mo.newKind == CH_VOICE ? "voice" : "text";
    dialogSend(Pkt("channel_create").s("gid", g_mo.target).s("name", name).s("type", type).s("parent", g_mo.newParent));
    // Server, kind and name are copied, because g_mo may describe another dialog by the time the
    // record comes. All three must match, as other people may create channels meanwhile.
    auto made = newcomerIn(g_channels, [gid = g_mo.target, kind = g_mo.newKind, name](const Channel& c) {
        return c.gid == gid && c.kind == kind && lettersOf(c.name) == lettersOf(name);
    });
    expectOutcome(made, [made] {
        closeModal();
        // A new voice channel or category only closes the dialog, and the selected channel stays.
        if (channelOf(made()).kind == CH_TEXT) selectChannel(made());
    });
}

void createChannelDialog(DialogColumn& col) {
    bool category = g_mo.newKind == CH_CATEGORY;
    dialogTitle(col, category ? L"Create category" : L"Create channel");
    // Only text and voice can be exchanged here. A dialog opened for a category stays one, and has
    // no parent to pick.
    if (!category)
        dialogChoices(col, {L"Text", L"Voice"}, g_mo.newKind == CH_VOICE,
                      [](int i) { g_mo.newKind = i ? CH_VOICE : CH_TEXT; });
    dialogField(col, category ? L"Category name" : L"Channel name", FIELD_DIALOG, createChannel);
    if (!category) {
        txt(L"Category", {col.x, col.y, col.x + col.w, col.y + px(18)}, F[FONT_LABEL], C.textDim);
        col.y += px(24);
        categoryPicker({col.x, col.y, col.x + col.w, col.y + px(42)}, g_mo.target, g_mo.newParent);
        col.y += px(58);
    }
    dialogError(col);
    dialogButtons(col, {L"Create", createChannel, BtnKind::Accent, dialogMaySend()},
                  {L"Cancel", closeModal, BtnKind::Subtle});
}

// ---- invite people ----

void inviteDialog(DialogColumn& col) {
    // The code is copied into the action, which runs on a later click and must not depend on g_mo
    // then. The box and the button share this action.
    const Action copy = about(g_mo.code, [code = g_mo.code] { copyInviteLink(code); });
    dialogTitle(col, L"Invite people to " + isolated(W(guildOf(g_mo.target).name)));
    dialogText(col, L"Anyone with this link can join the server.");
    RECT box{col.x, col.y, col.x + col.w, col.y + px(46)};
    fillR(box, 12 * g_dpi, C.nav);
    strokeR(box, 12 * g_dpi, C.border);
    txt(W(inviteLink(g_mo.code)), {box.left + px(14), box.top, box.right - px(14), box.bottom}, F[FONT_BODY], C.text);
    hit(box, copy);
    tip(box, L"Copy");
    col.y = box.bottom + px(18);
    dialogButtons(col, {L"Copy link", copy}, {L"Done", closeModal, BtnKind::Subtle});
}
