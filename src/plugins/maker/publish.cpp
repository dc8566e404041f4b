// The Publish tab: what the plugin can do, publishing it in the library, and deleting it.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/stack.h"
#include "net/session.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/tabs.h"
#include "plugins/server/cards.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// Paints the Publish tab in two parts: library() draws what the plugin can do and the publish
// switch, duties() the advice and the delete box. Both read the open plugin from g_ped, where a
// pid of 0 means that it hasn't been saved, so neither the switch nor the delete box is drawn.
// Publishing and deleting go through a confirmation box and are sent from its callback, while
// unpublishing is sent at once. Nothing here writes g_ped.published or g_ped.pid, so the page
// shows the old state until other code updates them.
void sendPublish(long long pid, bool on) { sendOrToast(Pkt("pl_publish").s("pid", pid).s("on", int(on))); }

// Only turning it on asks first; turning it off returns early. The callback captures a copy of the
// pid, so the answer applies to the plugin that the box named, even if g_ped holds another by
// then.
void togglePublished() {
    const long long pid = g_ped.pid;
    if (g_ped.published) return sendPublish(pid, false);
    confirmBox(L"Publish " + isolated(W(g_ped.name)) + L"?",
               L"Anyone who manages a server will be able to find and add it. By publishing you confirm that your "
               L"plugin follows the Plugin rules in the Terms of Service: it does what its name and description say, "
               L"it doesn't spam, scam, harass or mislead anyone, it doesn't try to collect information about people, "
               L"and you have the right to everything in it (including its picture).\n\n"
               L"Quorvel can remove plugins that break the rules, and you can unpublish it at any time. Servers that "
               L"already added it keep it.",
               L"Publish", false, false, [pid] {
                   closeModal();
                   sendPublish(pid, true);
               });
}

void askDelete() {
    confirmBox(L"Delete " + isolated(W(g_ped.name)) + L"?",
               L"It's removed from the plugin library and from your plugins. This can't be undone.", L"Delete", true,
               false, [pid = g_ped.pid, plugin = g_plResets] {
                   closeModal();
                   if (!onlineOrToast()) return;
                   // Set after the online check, so that an attempt without a connection leaves no
                   // mark of a deletion. The value is g_plResets as it was when the box opened,
                   // not as it is now.
                   g_plDeleteOf = plugin;
                   g_net.send(Pkt("pl_delete").s("pid", pid));
               });
}

void heading(PlPage& page, const wchar_t* text) { txt(text, page.row(18, 8), F[FONT_LABEL], C.textDim); }

void capabilities(PlPage& page) {
    heading(page, L"What it can do");
    // plDrawCaps() returns where the list ends, so the frame can only be drawn after it, around
    // the height just found. Without g_ped.checked it gets an empty string, so that unchecked caps
    // aren't shown.
    int end =
        plDrawCaps(page.x + px(16), page.y + px(14), page.w - px(32), g_ped.checked ? g_ped.caps : "", g_ped.settings) +
        px(4);
    strokeR({page.x, page.y, page.x + page.w, end}, 11 * g_dpi, C.alt);
    page.y = end + px(16);
    page.explain(L"Server admins see this list before adding your plugin - Quorvel works it out from your blocks. If a "
                 L"new version can do more, every server approves it again before it runs.");
    page.y += px(8);
}

void libraryBox(RECT r) {
    fillR(r, 11 * g_dpi, C.nav);
    strokeR(r, 11 * g_dpi, C.alt);
    int left = r.left + px(16), right = r.right - px(74);
    txt(L"Show it in the plugin library", {left, r.top + px(10), right, r.top + px(32)}, F[FONT_BODY_STRONG],
        g_ped.pid ? C.text : C.textMuted);
    // pid is tested first, so an unsaved plugin says "Save it first." whatever g_ped.published
    // holds.
    const wchar_t* state = !g_ped.pid        ? L"Save it first."
                           : g_ped.published ? L"Any server admin can find and add it."
                                             : L"Private: only you can add it (to servers you manage).";
    txt(state, {left, r.top + px(34), right, r.top + px(52)}, F[FONT_CAPTION], C.textMuted);
    // pl_publish names the plugin by its pid, so there is no switch before the first save. The
    // texts end 74 px from the right edge and the switch begins at 70, so they don't touch.
    if (g_ped.pid) toggle({r.right - px(70), r.top, r.right - px(14), r.bottom}, g_ped.published, togglePublished);
}

void library(PlPage& page) {
    capabilities(page);
    heading(page, L"Plugin library");
    libraryBox(page.row(64, 12));
    if (!g_ped.pid) return;
    txt(L"Added to " + std::to_wstring(g_ped.installs) + (g_ped.installs == 1 ? L" server" : L" servers"),
        page.row(20, 12), F[FONT_SMALL], C.textDim);
}

void deleteBox(RECT r) {
    fillR(r, 13 * g_dpi, soft(C.panel, RED, 0.05f));
    strokeR(r, 13 * g_dpi, RED, 1, 90);
    int left = r.left + px(18), right = r.right - px(182);
    txt(L"Delete plugin", {left, r.top + px(12), right, r.top + px(34)}, F[FONT_BODY_STRONG], ink(RED));
    txt(L"It leaves the library and your list. Servers that added it keep the version they have.",
        {left, r.top + px(36), right, r.top + px(72)}, F[FONT_CAPTION], C.textMuted, DT_WORDBREAK);
    // Centred only if r is 76 px high, as duties() makes it: 19 px above, 38 for the button, 19
    // below. The texts end 182 px from the right edge, 32 px before the button.
    button({r.right - px(150), r.top + px(19), r.right - px(18), r.top + px(57)}, L"Delete", BtnKind::Danger, askDelete,
           Ic::Trash2);
}

void duties(PlPage& page) {
    heading(page, L"Testing");
    page.explain(L"Press F5 on the Build tab to try an event without posting anything. To use it, add it to a server "
                 L"you manage: Server settings > Plugins > Browse plugins lists your own plugins too, even private "
                 L"ones. With developer mode on, the Plugins page also shows each plugin's activity log (never with "
                 L"message text) and its saved data size.");
    page.y += px(8);
    heading(page, L"Your responsibilities");
    page.explain(std::wstring(PL_PROMISE) + L" You stay responsible for what your plugin says and does.");
    RECT rules = page.row(38, 20);
    // row() gives the full width of the page; the button takes only the first 230 px of it.
    rules.right = rules.left + px(230);
    button(
        rules, L"Read the Plugin rules", BtnKind::Neutral, [] { openSubModal(Mo::Terms); }, Ic::Scale);
    if (g_ped.pid) deleteBox(page.row(76, 16));
}

} // namespace

void plPaintPublish(RECT body, RECT column) { plTwoParts(body, column, library, duties); }
