// The Details tab: what describes the plugin, and the settings that each server fills in.
#include "base/text.h"
#include "messages/view/rows.h"
#include "modals/filedialog.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/tabs.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/limits.h"
#include "plugins/program/editor/settings.h"
#include "plugins/server/cards.h"
#include "store/caches.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

// ---- name and picture ----

void chooseIcon(int index) {
    // An uploaded picture goes before the icon, so choosing an icon has to clear it. "Remove" uses
    // this too: it passes the present index, which changes nothing but the picture.
    g_ped.icon = index;
    g_ped.img.clear();
    plChanged();
}

void uploadPicture() {
    // The steps are written from last to first, as each is handed to the one before: choose a
    // file, crop it, upload it, then store its id here. g_plResets is noted at the click, because
    // the user can open another plugin before the upload ends, and the picture must not land in
    // that one.
    auto uploaded = [plugin = g_plResets](const std::string& fid) {
        if (plugin != g_plResets) return; // another plugin is open now
        g_ped.img = fid;
        plChanged();
        toast(L"Picture uploaded", L"Save the plugin to use it.", GREEN, Ic::Check, 2200);
    };
    auto upload = [uploaded](const std::string& png) { smallUpload(png, "plugin.png", UP_PLUGIN, uploaded); };
    chooseImage([upload](const std::string& file) { openCropper(file, CROP_ICON, L"Plugin picture", upload); });
}

void pictureRow(PlPage& page) {
    const int top = page.y + px(5), left = page.x + px(90);
    plDrawPic(page.x, top, px(72), g_ped.icon, g_ped.img, 16 * g_dpi);
    RECT upload{left, top + px(4), left + px(170), top + px(40)};
    button(upload, L"Upload a picture", BtnKind::Neutral, uploadPicture, Ic::Camera);
    if (!g_ped.img.empty())
        button({upload.right + px(10), upload.top, upload.right + px(120), upload.bottom}, L"Remove", BtnKind::Subtle,
               [] { chooseIcon(g_ped.icon); });
    // The page goes on below the explanation, whose height depends on how often it wraps in the
    // room beside the picture.
    page.y = px(12) + plExplain(left, top + px(46), page.w - px(90),
                                L"A square picture (you choose the part to use). Or use one of the icons below.");
}

void iconCell(RECT r, int index) {
    // With an uploaded picture no icon is marked, although g_ped.icon keeps its index for when the
    // picture is removed.
    bool chosen = index == g_ped.icon && g_ped.img.empty();
    fillR(r, 10 * g_dpi, chosen ? soft(C.panel, C.accent, 0.3f) : mix(C.nav, navHovered(), hovT(r)));
    if (chosen) strokeR(r, 10 * g_dpi, C.accent, 2 * g_dpi);
    icon(PL_ICONS[index], r.left + 10 * g_dpi, r.top + 10 * g_dpi, 18 * g_dpi, chosen ? ink(C.accentHover) : C.textDim);
    hit(r, [index] { chooseIcon(index); });
}

void iconGrid(PlPage& page) {
    // Each cell takes 44 pixels: 38 for itself and 6 for the gap. A page of 500 pixels at 100 %
    // scaling has 11 columns, so icon 13 is in the second row, 88 pixels from the left. At least
    // one column, because the loop divides by this number.
    const int columns = std::max(1, page.w / px(44));
    RECT row{};
    for (int i = 0; i < int(std::size(PL_ICONS)); i++) {
        if (i % columns == 0) row = page.row(38, 6);
        int left = row.left + i % columns * px(44);
        iconCell({left, row.top, left + px(38), row.bottom}, i);
    }
    page.y += px(18);
}

void describe(PlPage& page) {
    page.label(L"Name");
    plField(FIELD_PLUGIN_NAME, page.row(40, 14));
    page.label(L"Description (shown in the plugin library)");
    plField(FIELD_PLUGIN_TEXT, page.row(84, 14));
    page.label(L"Picture");
    pictureRow(page);
    iconGrid(page);
}

// ---- settings ----

const struct SettingType {
    // Compared with the type stored in the setting and passed to plNewSetting(), so it can't be
    // reworded like the name and the note, which are only shown.
    const char* type;
    const wchar_t *name, *note;
    Ic icon;
} TYPES[] = {{"channel", L"Channel", L"one text channel", Ic::Hash},
             {"role", L"Role", L"one role", Ic::Tag},
             {"roles", L"Role list", L"several roles to pick from", Ic::Tag},
             {"text", L"Text", L"words the admin types", Ic::Pencil}};

// An unknown type is shown as the last one, a text.
const SettingType& typeOf(const PlSet& setting) {
    // The search leaves out the last entry, and its end is that entry. So Text must stay last in
    // TYPES.
    return *std::find_if(TYPES, std::end(TYPES) - 1, [&](const SettingType& t) { return setting.type == t.type; });
}

void addSetting(const char* type) {
    if (!plAddSetting(plNewSetting(type))) return;
    // The new setting is the last one, and its boxes go by position: after adding a fourth, this
    // is FIELD_SETTING_LABEL + 3. Its box takes the focus when it is painted.
    g_ped.focusField = FIELD_SETTING_LABEL + int(g_ped.settings.size()) - 1;
    plChanged();
}

void offerSettings(RECT anchor) {
    std::vector<DdItem> rows;
    for (const SettingType& t : TYPES)
        rows.push_back(
            {.label = t.name, .right = t.note, .icon = t.icon, .action = [type = t.type] { addSetting(type); }});
    openDropdown(std::move(rows), anchor, px(340), false, -1);
}

void removeSetting(const std::string& key) {
    auto found =
        std::find_if(g_ped.settings.begin(), g_ped.settings.end(), [&](const PlSet& s) { return s.key == key; });
    // The key may be gone by now, and then there is nothing to remove.
    if (found == g_ped.settings.end()) return;
    g_ped.settings.erase(found);
    // The settings after the removed one move up by one and so get other boxes. If the first is
    // removed, the second now uses the box at FIELD_SETTING_LABEL + 0, which still holds the
    // removed label until it is loaded again.
    plLoadSettingBoxes();
    plChanged();
}

void settingCard(RECT r, int index) {
    PlSet& setting = g_ped.settings[size_t(index)];
    const SettingType& type = typeOf(setting);
    fillR(r, 11 * g_dpi, C.nav);
    strokeR(r, 11 * g_dpi, C.alt);
    icon(type.icon, r.left + 16 * g_dpi, r.top + 33 * g_dpi, 18 * g_dpi, ink(C.accent));
    // A line between the icon at the left and the bin at the right; `top` and `height` are not
    // scaled yet.
    auto line = [&](int top, int height) {
        return RECT{r.left + px(46), r.top + px(top), r.right - px(64), r.top + px(top + height)};
    };
    std::wstring caption = type.name + (L"  •  name: " + W(setting.key));
    // Only a text is used by its name in messages: the key "greeting" gives {set.greeting}.
    if (setting.type == "text") caption += L"  •  use it as {set." + W(setting.key) + L"}";
    txt(caption, line(4, 18), F[FONT_CAPTION], C.textMuted);
    // In code mode the label and hint are plain text without boxes or a bin, because they are
    // changed in the code.
    if (g_ped.codeMode) {
        txt(W(setting.label), line(26, 30), F[FONT_BODY_STRONG], C.text);
        txt(W(setting.hint), line(60, 30), F[FONT_SMALL], C.textMuted);
        return;
    }
    plField(FIELD_SETTING_LABEL + index, line(24, 36), {}, C.panel);
    plField(FIELD_SETTING_HINT + index, line(64, 34), {}, C.panel);
    // The handler keeps a copy of the key, not the index or the reference, because by the time of
    // the click either could stand for another setting.
    iconButton({r.right - px(50), r.top + px(24), r.right - px(14), r.top + px(60)}, Ic::Trash2,
               about(setting.key, [key = setting.key] { removeSetting(key); }), false, ink(RED), L"Remove setting", 18);
}

void settings(PlPage& page) {
    page.label(L"Settings the server picks");
    page.explain(L"Settings are what each server chooses when it adds your plugin: a channel (like the welcome "
                 L"channel), a role, a role list (the roles your plugin may hand out) or some text. The label - and "
                 L"the optional hint under it - is what admins see. Text settings go into messages as {set.name}.");
    if (g_ped.codeMode)
        page.explain(L"You're in Code mode: settings are the \"setting ...\" lines at the top of the code. Switch to "
                     L"Blocks to change them here.",
                     ink(AMBER));
    // Settings beyond the limit get no card.
    const int count = std::min(int(g_ped.settings.size()), PL_MAX_SETTINGS);
    for (int i = 0; i < count; i++) settingCard(page.row(108, 8), i);
    // The button goes away when the limit is reached, and in code mode, where settings are added
    // as lines of code.
    if (count == PL_MAX_SETTINGS || g_ped.codeMode) return;
    RECT add = page.row(38, 18);
    add.right = add.left + px(200);
    button(add, L"Add setting", BtnKind::Neutral, offerSettings, Ic::Plus);
}

} // namespace

void plPaintDetails(RECT body, RECT column) { plTwoParts(body, column, describe, settings); }
