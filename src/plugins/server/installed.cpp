// The first view of the Plugins tab: limits and usage, and a card for each plugin that the server has.
#include "base/text.h"
#include "modals/actions.h"
#include "modals/pane.h"
#include "modals/stack.h"
#include "plugins/plugins.h"
#include "plugins/server/cards.h"
#include "plugins/server/views.h"
#include "store/prefs.h"

// ---- limits and usage ----

static long long infoNumber(const char* key) { return toI(rg(g_plv.info, key)); }

// The callers hand over a rectangle 78 high. Caption and value end at 50, which leaves the strip
// from 58 to 64 free for tileBar(). A new text size or offset here has to keep clear of that
// strip.
static void tile(const RECT& r, const std::wstring& caption, const std::wstring& value) {
    fillR(r, 12 * g_dpi, C.nav);
    strokeR(r, 12 * g_dpi, C.alt);
    int left = r.left + px(14), right = r.right - px(14);
    txt(caption, {left, r.top + px(10), right, r.top + px(28)}, F[FONT_CAPTION], C.textMuted);
    txt(value, {left, r.top + px(28), right, r.top + px(50)}, F[FONT_BODY_STRONG], C.text);
}

// The empty track is painted even when there is nothing to fill. The early return also keeps a
// limit of zero out of the division below.
static void tileBar(const RECT& tile, long long used, long long limit) {
    RECT bar{tile.left + px(14), tile.top + px(58), tile.right - px(14), tile.top + px(64)};
    fillR(bar, 3 * g_dpi, C.raised);
    if (used <= 0 || limit <= 0) return;
    // Usage can be above the limit: 12 of 10 gives 1.2, which is cut to 1.0 so that the bar stays
    // inside its track.
    double share = std::min(1.0, (double)used / limit);
    bar.right = bar.left + std::max(px(6), (int)((bar.right - bar.left) * share)); // room for its round ends
    // Exactly nine tenths still has the normal colour: 9 of 10 is not above 0.9, 10 of 10 is.
    fillR(bar, 3 * g_dpi, share > 0.9 ? AMBER : C.accent);
}

// Three tiles share the width with two gaps of 12. The division drops the remainder, so up to two
// pixels stay free on the right. place() reads c.y when it is called, so all tiles must be drawn
// before c.skip() moves the column.
static void usageTiles(PlColumn& c) {
    int w = (c.width - 2 * px(12)) / 3;
    auto place = [&](int i) { return RECT{c.x + i * (w + px(12)), c.y, c.x + i * (w + px(12)) + w, c.y + px(78)}; };

    long long used = infoNumber("used"), most = infoNumber("max");
    tile(place(0), L"Plugins", std::to_wstring(used) + L" of " + std::to_wstring(most));
    tileBar(place(0), used, most);

    // The limit comes in KB and the usage in bytes, so 512 becomes 524288. Clamping before the
    // multiplication keeps a huge number from overflowing, and a negative one becomes 0, for which
    // tileBar() draws only the track.
    long long bytes = infoNumber("bytes"), room = std::clamp(infoNumber("kb"), 0LL, LLONG_MAX / 1024) * 1024;
    tile(place(1), rg(g_plv.info, "ext") == "1" ? L"Storage (linked)" : L"Storage",
         fmtSize(bytes) + L" of " + fmtSize(room));
    tileBar(place(1), bytes, room);

    tile(place(2), L"Actions", std::to_wstring(infoNumber("apm")) + L" a minute");
    c.skip(92);
}

// The opening stops in the middle of a sentence, and the shared ending completes it. With 0 boosts
// it reads "Each boost from a Quor+ member adds...", with 1 it first says "This server has 1 boost
// from Quor+ members." The amounts are only text here, so they have to be kept in step with the
// service by hand.
static std::wstring boostNote(long long boosts) {
    std::wstring opening = !boosts ? L"Each boost from a Quor+ member"
                                   : L"This server has " + std::to_wstring(boosts) +
                                         (boosts == 1 ? L" boost" : L" boosts") + L" from Quor+ members. Each boost";
    return opening + L" adds 2 plugins, 512 KB of storage and 300 actions a minute (up to 10 boosts). Only visible "
                     L"actions count - sending, deleting, reacting and changing roles.";
}

// ---- what the buttons do ----
// They only send requests. The records change when the service has sent them again.

static void browse() {
    // Both checks come before any change, so a refusal sends nothing and leaves the view and the
    // focus as they were.
    if (draftsBlock() || !onlineOrToast()) return;
    plAskLibrary();
    plShowView(PLV_LIBRARY);
    g_focusField = FIELD_LIBRARY_SEARCH;
}

static void switchPlugin(long long iid, bool on) { plRequest(Pkt("pl_config").s("iid", iid).s("enabled", on ? 1 : 0)); }
static void resume(long long iid) { plRequest(Pkt("pl_config").s("iid", iid).s("resume", 1)); }

// The packet is built when the question opens and kept in the closure, so the answer concerns that
// plugin even if the list is replaced meanwhile. If plRequest() returns false, the question stays
// open and can be confirmed again.
static std::function<void()> whenConfirmed(const char* type, long long iid) {
    return [request = Pkt(type).s("iid", iid)] {
        if (plRequest(request)) closeModal();
    };
}

static void askRemove(long long iid, const std::wstring& name) {
    confirmBox(L"Remove " + isolated(name) + L"?",
               L"It stops working on this server and the data it saved here is deleted.", L"Remove", true, false,
               whenConfirmed("pl_uninstall", iid));
}

static void askClearData(long long iid) {
    confirmBox(L"Clear its saved data?",
               L"Everything this plugin saved on this server is deleted (counters, saved values).", L"Clear", true,
               false, whenConfirmed("pl_cleardata", iid));
}

static void openLog(long long iid, const std::wstring& name) {
    if (draftsBlock() || !onlineOrToast()) return;
    // onLogs() accepts only lines whose iid equals logIid, so a late answer for a plugin opened
    // earlier is dropped. Clearing the lines keeps the previous log from showing under the new
    // name.
    g_plv.logIid = iid;
    g_plv.logName = name;
    g_plv.logLines.clear();
    plAskLog();
    plShowView(PLV_LOG);
}

// ---- one plugin ----

static void banner(const RECT& r, COLORREF colour, float tint) {
    fillR(r, 10 * g_dpi, soft(C.panel, colour, tint));
    strokeR(r, 10 * g_dpi, colour, 1, 120);
}

static void pausedBanner(PlColumn& c, long long iid, const std::string& reason) {
    // The words in the reason decide whether there is a Resume button. The search is for this
    // exact spelling, so a change of the service's text changes the result.
    bool mayResume = reason.find("Removed by Quorvel") == reason.npos;
    std::wstring text = L"Paused: " + W(reason);
    // With the button, 160 is the left margin of 14, a gap of 24 and the 122 from the button's
    // left edge to the border. Without it, 28 is two margins. The height is measured with the same
    // font and width that the text is drawn with, or long reasons would be cut off.
    int room = c.width - px(mayResume ? 160 : 28), h = textHeight(text, F[FONT_SMALL], room);
    RECT r{c.x, c.y, c.right(), c.y + std::max(px(46), h + px(20))};
    banner(r, AMBER, 0.12f);
    int top = (r.top + r.bottom - h) / 2;
    txt(text, {c.x + px(14), top, c.x + px(14) + room, top + h}, F[FONT_SMALL], C.text, DT_WORDBREAK);
    top = (r.top + r.bottom - px(34)) / 2;
    if (mayResume)
        button(
            {r.right - px(122), top, r.right - px(10), top + px(34)}, L"Resume", BtnKind::Neutral,
            [iid] { resume(iid); }, Ic::Play);
    c.y = r.bottom + px(10);
}

// The button keeps a copy of the record, because onServer() replaces the whole list. Once a new
// list has this plugin without "newcaps", followForm() closes the update form.
static void updateBanner(PlColumn& c, const Rec& plugin) {
    RECT r{c.x, c.y, c.right(), c.y + px(46)};
    banner(r, C.accent, 0.1f);
    textOrTip(L"Version " + W(rg(plugin, "latest")) + L" is waiting for approval: it can do more than before.",
              {r.left + px(14), r.top, r.right - px(156), r.bottom}, F[FONT_SMALL], C.text);
    button({r.right - px(150), r.top + px(6), r.right - px(10), r.top + px(40)}, L"Review update", BtnKind::Accent,
           about(rg(plugin, "iid"), [plugin] { plOpenForm(PLFORM_UPDATE, plugin); }));
    c.skip(56);
}

static void head(PlColumn& c, const Rec& plugin) {
    plCard(c.x, c.y, c.width - px(70), plugin, W(rg(plugin, "name")),
           W("Version " + rg(plugin, "ver") + "  •  by " + rg(plugin, "author") + "  •  added by " + rg(plugin, "by")) +
               L" " + fmtDate(toI(rg(plugin, "at"))));
    // A paused plugin gets no toggle. Its way back is the Resume button in pausedBanner().
    if (rg(plugin, "paused").empty()) {
        bool on = rg(plugin, "enabled") == "1";
        RECT r{c.right() - px(56), c.y, c.right(), c.y + px(44)};
        // The click asks for the opposite of the state that was painted. Until a new list is
        // painted, a second click asks for the same state again instead of undoing the first.
        toggle(r, on, [iid = toI(rg(plugin, "iid")), on] { switchPlugin(iid, !on); });
        tip(r, on ? L"On - click to turn it off" : L"Off - click to turn it on");
    }
    c.skip(54);
}

// The order is that of the settings, not of the saved values. A setting without a saved value gets
// an empty string from the map, and plValueName() has to turn that into something to show.
static std::wstring settingsSummary(const std::vector<PlSet>& settings, const std::string& valuesJson) {
    std::map<std::string, std::string> values = plValsFrom(valuesJson);
    std::wstring summary;
    for (const PlSet& set : settings)
        summary += (summary.empty() ? L"" : L"   •   ") +
                   isolated(W(set.label) + L": " + plValueName(g_plv.gid, set, values[set.key]));
    return summary;
}

static void buttons(PlColumn& c, const Rec& plugin, bool hasSettings) {
    if (hasSettings)
        button(c.box(0, 120, 34), L"Settings", BtnKind::Neutral,
               about(rg(plugin, "iid"), [plugin] { plOpenForm(PLFORM_SETTINGS, plugin); }), Ic::SlidersHorizontal);
    // Each button starts 8 after the one before it: Settings at 0, Remove at 128 and Report at
    // 246. Without settings, Remove moves to 0 and Report to 118.
    int left = hasSettings ? 128 : 0;
    button(c.box(left, 110, 34), L"Remove", BtnKind::Danger,
           about(rg(plugin, "iid"),
                 [iid = toI(rg(plugin, "iid")), name = W(rg(plugin, "name"))] { askRemove(iid, name); }),
           Ic::Trash2);
    // A report names the plugin itself by its pid, while Settings and Remove concern this server's
    // installation, the iid.
    auto report = [pid = toI(rg(plugin, "pid"))](const RECT& r) { plReportMenu(pid, r); };
    button(c.box(left + 118, 100, 34), L"Report", BtnKind::Subtle, report, Ic::Flag);
    c.skip(44);
}

static void developerRows(PlColumn& c, const Rec& plugin) {
    long long iid = toI(rg(plugin, "iid"));
    c.line(L"Install ID " + std::to_wstring(iid) + L"  •  plugin ID " + std::to_wstring(toI(rg(plugin, "pid"))) +
               L"  •  saved data " + fmtSize(toI(rg(plugin, "data"))) + L"  •  status " + W(rg(plugin, "status")),
           FONT_CAPTION, C.textMuted, 18, 26);
    button(c.box(0, 130, 32), L"Activity log", BtnKind::Subtle,
           about(iid, [iid, name = W(rg(plugin, "name"))] { openLog(iid, name); }), Ic::Activity);
    button(
        c.box(138, 130, 32), L"Clear data", BtnKind::Subtle, [iid] { askClearData(iid); }, Ic::Trash2);
    c.skip(42);
}

static void pluginCard(PlColumn& page, const Rec& plugin) {
    // Everything in the card is drawn through c, and each step moves c.y down. endCard() gets c at
    // the end because the height depends on which parts were shown.
    PlColumn c = page.card(16);
    head(c, plugin);
    if (std::string text = rg(plugin, "descr"); !text.empty()) c.paragraph(W(text), FONT_SMALL, C.textDim, 10);
    if (std::string reason = rg(plugin, "paused"); !reason.empty()) pausedBanner(c, toI(rg(plugin, "iid")), reason);
    if (plugin.count("newcaps")) updateBanner(c, plugin); // the key alone means that an update is waiting

    std::vector<PlSet> settings = plSetsFrom(rg(plugin, "settings"));
    c.y = plDrawCaps(c.x, c.y, c.width, rg(plugin, "caps"), settings, C.textMuted) + px(4);
    if (!settings.empty()) c.paragraph(settingsSummary(settings, rg(plugin, "values")), FONT_CAPTION, C.textMuted, 12);
    buttons(c, plugin, !settings.empty());
    if (g_prefs.dev) developerRows(c, plugin);
    page.endCard(c, 6, 14);
}

// ---- the view ----

void plInstalledView(PlColumn& c) {
    // A refusal is shown here only until the first list has arrived. After that the list stays on
    // screen, even if a later request is refused.
    if (!g_plv.loaded) return g_plv.refusal.empty() ? c.loading() : c.note(g_plv.refusal);
    usageTiles(c);
    c.note(boostNote(infoNumber("boosts")));
    button(c.box(0, 190, 40), L"Browse plugins", BtnKind::Accent, browse, Ic::Search);
    if (g_prefs.dev) button(c.box(202, 170, 40), L"Plugin maker", BtnKind::Neutral, openPluginMaker, Ic::CodeXml);
    c.skip(58);
    plStorageSection(c);
    if (g_plv.installed.empty())
        c.paragraph(L"No plugins yet. Plugins add commands and automatic actions - like welcome messages, reaction "
                    L"roles or a word filter. They're made by Quorvel users.",
                    FONT_SMALL, C.textDim);
    for (const Rec& plugin : g_plv.installed) pluginCard(c, plugin);
    c.note(PL_NEVER_NOTE);
}
