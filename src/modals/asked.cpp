#include "modals/asked.h"

#include <ranges>

#include "store/records.h"
#include "ui/fields.h"
#include "ui/press.h"

static std::optional<Request> g_answered; // the request whose answer is being handled; empty if the packet answers none

static int pageOf(const ModalState& dialog) { return dialog.kind == Mo::Settings ? g_settingsTab : dialog.tab; }

Origin originFor(const Pkt& request) {
    Origin origin{g_scr, {}, g_selGuild, lastingId(g_selChan), g_lettersTyped, g_presses};
    if (request.type.starts_with("msg_")) return origin; // a dialog may have opened since the text was written
    for (const ModalState& held : g_moStack) origin.dialogs.push_back({held.id, pageOf(held)});
    if (g_mo.kind != Mo::None) origin.dialogs.push_back({g_mo.id, pageOf(g_mo)});
    return origin;
}

Answering::Answering(Pkt& answer, bool textWaits) {
    g_answered = takeAnswered(answer, textWaits);
    const std::string ctx = answer.g("ctx");
    // No request waits for these answers. They have nothing to do with the open dialog, but with the channel.
    if (!g_answered && (isSilent(ctx) || ctx == "command" || ctx.starts_with("msg_")))
        g_answered = Request{.sent = Pkt{ctx, {}}, .origin = {g_scr, {}, g_selGuild, lastingId(g_selChan)}};
}

Answering::~Answering() { g_answered.reset(); }

const Pkt& request() {
    static const Pkt none;
    return g_answered ? g_answered->sent : none;
}

static ModalState* dialogOf(const Origin& origin) {
    for (const Origin::Page& opened : origin.dialogs | std::views::reverse)
        for (ModalState* dialog : openDialogs())
            if (dialog->id == opened.dialog && dialog->kind != Mo::None) return dialog;
    return nullptr;
}

static bool pageStillShows(const Origin& origin) {
    const ModalState* dialog = dialogOf(origin);
    if (!dialog) return false;
    auto same = [dialog](const Origin::Page& o) { return o.dialog == dialog->id && o.page == pageOf(*dialog); };
    return std::ranges::any_of(origin.dialogs, same);
}

ModalState* askingDialog() {
    if (!g_answered) return g_mo.kind == Mo::None ? nullptr : &g_mo;
    return dialogOf(g_answered->origin);
}

void closeAskingDialog(Mo kind) {
    ModalState* dialog = askingDialog();
    if (!dialog || dialog->kind != kind || !pageStillShows()) return;
    if (dialog == &g_mo) closeModal();
    else g_moStack.erase(g_moStack.begin() + (dialog - g_moStack.data()));
}

void runWhenDone() {
    if (g_answered && g_answered->done) g_answered->done();
}

bool senderSignedOut() { return g_answered && g_answered->stage == Request::ABANDONED; }

bool isWithdrawn() { return g_answered && g_answered->withdrawn; }

bool cameLate() { return g_answered && !g_answered->isOpen(); }

bool onSameScreen() { return !g_answered || g_answered->origin.screen == g_scr; }

bool pageStillShows() { return !g_answered || (!isWithdrawn() && pageStillShows(g_answered->origin)); }

bool askedHere() {
    if (!g_answered) return true;
    if (isWithdrawn() || !onSameScreen()) return false;
    if (ModalState* dialog = askingDialog()) return dialog == &g_mo && pageStillShows();
    const Origin& origin = g_answered->origin;
    if (!origin.dialogs.empty()) return false; // the dialog was closed before the answer came
    return g_mo.kind == Mo::None && origin.gid == g_selGuild && origin.cid == lastingId(g_selChan);
}

bool typedSince() { return g_answered && g_answered->origin.typed != g_lettersTyped; }
bool hasGoneOn() { return typedSince() || (g_answered && g_answered->origin.presses != g_presses); }

bool userStillWaits() { return askedHere() && !typedSince(); }
bool awaitedByUser() { return g_answered && g_answered->byHand && userStillWaits(); }

std::function<bool()> placeNow() {
    return [origin = originFor({})] {
        if (origin.screen != g_scr) return false;
        return origin.dialogs.empty() ? origin.cid == lastingId(g_selChan) : pageStillShows(origin);
    };
}
