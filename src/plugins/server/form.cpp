// The form that adds a plugin, changes its settings or approves its update: what it can do, its settings, consent.
#include "base/text.h"
#include "modals/follow.h"
#include "modals/pane.h"
#include "people/roles.h"
#include "plugins/program/json/value.h"
#include "plugins/server/cards.h"
#include "plugins/server/views.h"
#include "store/order.h"
#include "store/permissions.h"
#include "store/records.h"

#include <span>

constexpr int MAX_INPUTS = 16; // further settings are not shown, and are sent as they were
// A role with even one of these permissions can't be picked for a plugin.
constexpr long long STAFF_PERMS =
    Perm::Administrator | Perm::ManageServer | Perm::ManageChannels | Perm::ManageRoles | Perm::Kick | Perm::Ban;

static std::array<std::string, MAX_INPUTS> g_fieldKeys; // for each text field, the key of its setting

// Call this just for settings that assignFields has given a field. For another key the search ends
// at the end of the array, and the result is one past the last text field.
static int slotOf(const PlSet& set) {
    return FIELD_SETTING_VALUE + int(std::ranges::find(g_fieldKeys, set.key) - g_fieldKeys.begin());
}
static int inputCount() { return std::min(MAX_INPUTS, (int)g_plv.formSets.size()); }
// Adding and updating need consent, because both let the plugin do something new; changing
// settings does not.
static bool needsConsent() { return g_plv.formMode != PLFORM_SETTINGS; }
static const std::string& valueOf(const PlSet& set) { return lookUp(g_plv.formValues, set.key); }

// ---- values by name ----

static std::wstring roleListName(long long gid, const std::string& ids) {
    constexpr int NAMED = 4;
    std::wstring names;
    int found = 0;
    // Counts just the roles that exist on this server, but names the first four: six roles give
    // four names and " +2". If none is left, the result is "Not set".
    for (long long id : csvToIds(ids))
        if (roleOf(id).gid == gid && found++ < NAMED) names += (found > 1 ? L", " : L"") + isolated(W(roleOf(id).name));
    if (found > NAMED) names += L" +" + std::to_wstring(found - NAMED);
    return found ? names : L"Not set";
}

// `value` holds ids for roles and channels. A record whose `gid` is not this server means that the
// id no longer leads to anything here, which is shown as deleted.
std::wstring plValueName(long long gid, const PlSet& setting, const std::string& value) {
    if (value.empty()) return L"Not set";
    if (setting.type == "roles") return roleListName(gid, value);
    if (setting.type == "role") {
        const Role& role = roleOf(toI(value));
        return role.gid == gid ? W(role.name) : L"(a deleted role)";
    }
    if (setting.type == "channel") {
        const Channel& channel = channelOf(toI(value));
        return channel.gid == gid ? L"#" + isolated(W(channel.name)) : L"(a deleted channel)";
    }
    return W(value);
}

// ---- opening, following and sending ----

using Values = std::map<std::string, std::string>; // by the settings' keys

// An update is judged by the settings of the new version, so they come from another key of the
// record.
static const char* settingsKey(PlFormMode mode) { return mode == PLFORM_UPDATE ? "newsettings" : "settings"; }

// Gives each setting a text field. It keeps that when an update moves it, so that the user can go on typing.
static void assignFields() {
    const std::span inputs(g_plv.formSets.data(), inputCount());
    // Fields of removed settings must be freed before new ones are placed, or the search for an
    // empty key could fail. If the fields hold a and b and the new settings are b and c, then b
    // stays in the second field and c takes the first.
    for (std::string& key : g_fieldKeys)
        if (!std::ranges::count(inputs, key, &PlSet::key)) key.clear();
    for (const PlSet& set : inputs)
        if (!std::ranges::count(g_fieldKeys, set.key)) *std::ranges::find(g_fieldKeys, "") = set.key;
}

static void openForm(PlFormMode mode, const Rec& plugin, Values values) {
    g_plv.formMode = mode;
    // `plugin` can be g_plv.formPlugin itself, when the draft is discarded, so don't clear that
    // before this line.
    g_plv.formPlugin = plugin;
    g_plv.formIid = toI(rg(plugin, "iid"));
    // Consent was given for what the form showed before, so each opening starts without it.
    g_plv.consent = false;
    g_plv.formSets = plSetsFrom(rg(plugin, settingsKey(mode)));
    g_plv.formValues = std::move(values);
    // Needs the new formSets, and must run before slotOf is used below.
    assignFields();
    // An equal text is not set again: that would move the caret of a user who is typing.
    for (int i = 0; i < inputCount(); i++)
        if (const PlSet& set = g_plv.formSets[i]; fstr(slotOf(set)) != valueOf(set)) fset(slotOf(set), W(valueOf(set)));
}

static void openStored(PlFormMode mode, const Rec& plugin) {
    // Forgets which setting had which field, so that another plugin's form starts from the first
    // one. plFollowForm skips this and calls openForm directly, to keep the fields in place.
    g_fieldKeys = {};
    for (int i = 0; i < MAX_INPUTS; i++)
        fset(FIELD_SETTING_VALUE + i, L""); // so that Ctrl+Z can't bring back texts of another plugin
    openForm(mode, plugin, plValsFrom(rg(plugin, "values")));
    plShowView(PLV_FORM);
}

void plOpenForm(PlFormMode mode, const Rec& plugin) {
    // Does nothing while draftsBlock holds back the change of view, so unsaved edits are not
    // overwritten.
    if (!draftsBlock()) openStored(mode, plugin);
}

static bool isEdited() {
    // The text fields are filled for this form, so comparing them makes sense just while it is
    // shown.
    if (g_plv.view != PLV_FORM) return false;
    const Values stored = plValsFrom(rg(g_plv.formPlugin, "values"));
    for (int i = 0; i < (int)g_plv.formSets.size(); i++) {
        const PlSet& set = g_plv.formSets[i];
        // What is typed reaches formValues only when readTextFields runs, so text settings are
        // compared through their field. Choices, and settings beyond the last field, are compared
        // through formValues.
        const bool typed = set.type == "text" && i < inputCount();
        const std::string& before = lookUp(stored, set.key);
        if (typed ? fieldDiffers(slotOf(set), before) : valueOf(set) != before) return true;
    }
    return false;
}

// Reads the texts only now, because the click may come before the frame that follows the last letter.
static void readTextFields() {
    for (int i = 0; i < inputCount(); i++)
        if (const PlSet& set = g_plv.formSets[i]; set.type == "text") g_plv.formValues[set.key] = fstr(slotOf(set));
}

static void followRoleList(std::string& edited, const std::string& was, const std::string& now) {
    // Compared as sets, so a different order of the same ids is not taken for a change.
    auto roles = [](const std::string& list) {
        std::vector<long long> ids = csvToIds(list);
        return std::set(ids.begin(), ids.end());
    };
    std::set<long long> chosen = roles(edited);
    followRoles(chosen, roles(was), roles(now));
    edited = idsToCsv(chosen);
}

void plFollowForm(const Rec& plugin) {
    // Read from the old record, so this must come before formPlugin is replaced below.
    const Values was = plValsFrom(rg(g_plv.formPlugin, "values"));
    Values now = plValsFrom(rg(plugin, "values"));
    for (int i = 0; i < (int)g_plv.formSets.size(); i++) {
        const PlSet& set = g_plv.formSets[i];
        // Both are references into the maps, so `now` must stay unchanged until the loop is done;
        // merge moves entries out of it later.
        const std::string &before = lookUp(was, set.key), &after = lookUp(now, set.key);
        if (set.type == "roles") followRoleList(g_plv.formValues[set.key], before, after);
        else followValue(g_plv.formValues[set.key], before, after);
        // A text setting lives in two places, formValues and its field, and both have to follow.
        if (set.type == "text" && i < inputCount()) followField(slotOf(set), before, after);
    }
    // An approval names no version and counts for the newest one. So the form shows that, and asks for consent again.
    auto differs = [&](const char* key) { return rg(plugin, key) != rg(g_plv.formPlugin, key); };
    // If neither the settings nor, where consent is needed, the new abilities have changed, just
    // the record is replaced. The user's consent and fields stay as they are.
    if (!differs(settingsKey(g_plv.formMode)) && !(needsConsent() && differs("newcaps"))) {
        g_plv.formPlugin = plugin;
        return;
    }
    // openForm writes the values back into the fields, so without this the text typed since the
    // last read would be lost.
    readTextFields();
    Values values = g_plv.formValues;
    // merge skips keys that are already present, so the user's edits win over the stored values.
    values.merge(now); // adds those of new settings
    openForm(g_plv.formMode, plugin, std::move(values));
}

std::string plFormJson() {
    readTextFields();
    std::string members;
    // Runs over all settings, not just those with an input, so the ones that are not shown are
    // sent with their current values.
    for (const PlSet& set : g_plv.formSets)
        members += (members.empty() ? "" : ",") + pjStr(set.key) + ":" + pjStr(valueOf(set));
    return "{" + members + "}";
}

static void submit() {
    if (g_plv.view != PLV_FORM || (needsConsent() && !g_plv.consent)) return; // the click belongs to an older frame
    // Adding names the server and the plugin, as no installation exists yet. The other two modes
    // name the installation by its "iid".
    Pkt request = g_plv.formMode == PLFORM_ADD
                      ? Pkt("pl_install").s("gid", g_plv.gid).s("pid", toI(rg(g_plv.formPlugin, "pid")))
                      : Pkt(g_plv.formMode == PLFORM_UPDATE ? "pl_update" : "pl_config").s("iid", g_plv.formIid);
    plRequest(request.s("values", plFormJson()));
}

// ---- channels and roles ----

static std::vector<long long> pickableRoles() {
    long long top = topPosOf(g_plv.gid, g_me.id);                // higher than all roles for the owner
    std::vector<long long> roles = guildRoles(g_plv.gid, false); // false: without the default role
    // Drops roles at the user's own highest position too: with a top of 5, a role at 5 goes and
    // one at 4 stays.
    std::erase_if(roles, [top](long long id) { return roleOf(id).perms & STAFF_PERMS || roleOf(id).pos >= top; });
    return roles;
}

static void openChoices(const std::string& key, bool channels, RECT anchor) {
    std::vector<DdItem> rows;
    auto add = [&](const std::wstring& label, const std::string& value, COLORREF colour = 0) {
        // The key and value are captured by copy, because the action runs after this function has
        // returned.
        rows.push_back({.label = label, .colour = colour, .action = [key, value] { g_plv.formValues[key] = value; }});
    };
    add(L"Not set", "");
    if (channels) {
        for (long long id : orderedChannels(g_plv.gid))
            if (channelOf(id).kind == CH_TEXT) add(L"#" + isolated(W(channelOf(id).name)), std::to_string(id));
    } else {
        for (long long id : pickableRoles()) add(W(roleOf(id).name), std::to_string(id), fromRgb(roleOf(id).color));
    }
    // Counts the "Not set" row too, so the search box appears from eight real choices on.
    bool search = rows.size() > 8;
    openDropdown(std::move(rows), anchor, anchor.right - anchor.left, search, -1);
}

static std::set<std::string> chosenRoles(const std::string& key) {
    std::vector<std::string> ids = splitOn(lookUp(g_plv.formValues, key), ',');
    // An empty list, or a stray comma, must not count as a chosen role with an empty id.
    std::erase(ids, "");
    return {ids.begin(), ids.end()};
}

static void toggleRole(const std::string& key, const std::string& id) {
    std::set<std::string> chosen = chosenRoles(key);
    // erase returns how many it removed: 0 means that the role was not chosen, so it is added.
    if (!chosen.erase(id)) chosen.insert(id);
    std::string list;
    for (const std::string& one : chosen) list += (list.empty() ? "" : ",") + one;
    g_plv.formValues[key] = list;
}

static void roleChips(PlColumn& c, const std::string& key) {
    std::vector<long long> roles = pickableRoles();
    if (roles.empty())
        return c.line(L"No roles can be picked (only roles without staff permissions, below your own highest role).",
                      FONT_CAPTION, C.textMuted, 20, 46);
    std::set<std::string> chosen = chosenRoles(key);
    // ChipFlow moves this copy down as the chips wrap to new rows; its y is handed back to the
    // column after the loop.
    PageColumn rows{c.x, c.y, c.width};
    ChipFlow flow(rows, px(30), px(6));
    for (long long role : roles) {
        std::string id = std::to_string(role);
        std::wstring name = W(roleOf(role).name);
        bool on = chosen.count(id);
        // A chosen chip is 18 wider, to make room for the check mark in front of its name.
        RECT r = flow.next(textSize(F[FONT_LABEL], name) + px(on ? 58 : 40));
        chip(r, on ? L"     " + name : name, on, about(key + id, [key, id] { toggleRole(key, id); }));
        if (on) icon(Ic::Check, r.left + px(14), r.top + px(8), 14 * g_dpi, C.text); // on the leading spaces
    }
    c.y = rows.y;
    c.skip(46);
}

// ---- the view ----

static void input(PlColumn& c, const PlSet& set) {
    c.line(W(set.label), FONT_LABEL, C.text, 20, 24);
    if (!set.hint.empty()) {
        c.skip(-2);
        c.paragraph(W(set.hint), FONT_CAPTION, C.textMuted, 6);
    }
    if (set.type == "roles") return roleChips(c, set.key);
    // The field or box is at most 380 wide and 40 high; the skip of 52 at the end leaves a gap of
    // 12 below it.
    RECT r{c.x, c.y, c.x + std::min(c.width, px(380)), c.y + px(40)};
    if (set.type == "text") field(slotOf(set), r);
    else
        selectBox(r, plValueName(g_plv.gid, set, valueOf(set)),
                  about(set.key, [key = set.key, channels = set.type == "channel"](const RECT& r) {
                      openChoices(key, channels, r);
                  }));
    c.skip(52);
}

static void abilities(PlColumn& c, bool update) {
    c.heading(update ? L"The new version will be able to" : L"This plugin will be able to");
    PlColumn list = c.card(14);
    // formSets already holds the new version's settings during an update, so the role sentences
    // find the labels that match "newcaps".
    list.y = plDrawCaps(list.x, list.y, list.width, rg(g_plv.formPlugin, update ? "newcaps" : "caps"), g_plv.formSets);
    c.endCard(list, 4, 14);
    c.note(PL_NEVER_NOTE);
}

static void consentBox(PlColumn& c) {
    const wchar_t* text = L"I've checked what it can do. I understand it was made by a Quorvel user, not by Quorvel, "
                          L"and I can turn it off or remove it at any time.";
    // The height follows the wrapped text, so a narrow window does not cut it off; 28 of the width
    // is kept for the box itself.
    int h = std::max(px(40), textHeight(text, F[FONT_SMALL], c.width - px(28)) + px(4));
    checkbox({c.x, c.y, c.right(), c.y + h}, g_plv.consent, text, [] { g_plv.consent = !g_plv.consent; });
    c.y += h + px(12);
}

void plFormView(PlColumn& c) {
    const bool ready = !needsConsent() || g_plv.consent;
    // Without consent the draft gets no action for saving. Discarding opens the form again from
    // the stored record, which also takes back the consent.
    draft("plugin", isEdited, ready ? submit : nullptr, [] { openStored(g_plv.formMode, g_plv.formPlugin); });
    const Rec& plugin = g_plv.formPlugin;
    bool update = g_plv.formMode == PLFORM_UPDATE;
    plCard(c.x, c.y, c.width, plugin, W(rg(plugin, "name")),
           W("by " + rg(plugin, "author") + (update ? "  •  version " + rg(plugin, "latest") : "")));
    c.skip(60);
    // What the plugin can do comes before the settings and the consent box, so the user passes it
    // on the way to the button.
    if (needsConsent()) abilities(c, update);
    if (inputCount()) {
        c.heading(L"Settings");
        for (int i = 0; i < inputCount(); i++) input(c, g_plv.formSets[i]);
        c.note(L"Only roles without staff permissions and below your own highest role can be picked.");
    }
    if (needsConsent()) {
        consentBox(c);
        // The button is disabled until the box is ticked; submit checks this again for itself.
        button(c.box(0, 200, 42), update ? L"Approve update" : L"Add plugin", BtnKind::Accent, submit, Ic::Plus,
               g_plv.consent);
    } else {
        button(c.box(0, 200, 42), L"Save settings", BtnKind::Accent, submit, Ic::Check);
    }
    c.skip(60);
}
