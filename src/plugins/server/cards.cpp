/*
 * Paints plugin pictures, card heads and chips, and turns a plugin's capability list into
 * sentences for the user. plDrawCaps splits the comma-separated tokens through abilitiesOf, which
 * looks up plain ones in a table and builds the wording for roles and commands, then measures and
 * paints each sentence with its icon. Role sentences take their labels from the settings, so the
 * caller must pass the settings that belong to the same capability list. Nothing is kept between
 * calls: callers give the position, and plDrawCaps returns where the next content can start.
 */
#include "plugins/server/cards.h"

#include "base/text.h"
#include "messages/view/rows.h"
#include "modals/pane.h"
#include "ui/ink.h"
#include "ui/ui.h"

void plDrawPic(int x, int y, int size, int iconIndex, const std::string& img, float radius) {
    // Until imageFor returns a picture, the code below paints the icon in its place.
    if (Gdiplus::Bitmap* picture = imageFor(img)) return drawImageShape(picture, x, y, size, radius);
    float half = size * 0.5f;
    COLORREF ground = soft(C.panel, C.accent, 0.28f);
    fillR({x, y, x + size, y + size}, radius < 0 ? half : radius, ground);
    // The index is clamped to the table, so an out-of-range value shows the first or last icon.
    // The icon is half as large as the picture and starts a quarter in from each side.
    icon(PL_ICONS[std::clamp(iconIndex, 0, PL_ICON_COUNT - 1)], x + half / 2, y + half / 2, half,
         ink(C.accentHover, ground));
}

void plCard(int x, int y, int width, const Rec& plugin, const std::wstring& name, const std::wstring& subtitle) {
    // Clamped as a long long before the cast, because a huge number in the record could wrap to
    // some other index as an int.
    int iconIndex = (int)std::clamp<long long>(toI(rg(plugin, "icon")), 0, PL_ICON_COUNT - 1);
    bool near = y > -g_H && y < 2 * g_H; // pictures far out of view are not downloaded
    plDrawPic(x, y, px(44), iconIndex, near ? rg(plugin, "img") : "", 12 * g_dpi);
    textOrTip(name, {x + px(56), y, x + width, y + px(24)}, F[FONT_BODY_STRONG], C.text);
    textOrTip(subtitle, {x + px(56), y + px(24), x + width, y + px(42)}, F[FONT_CAPTION], C.textMuted);
}

void chip(RECT r, const std::wstring& label, bool selected, Action onClick) {
    // `h` is the strength of the hover effect: it fades in the background and moves the label from
    // the dim colour to the normal one. The radius of half the height gives round ends.
    float h = hovT(r), radius = (r.bottom - r.top) * 0.5f;
    if (selected) fillR(r, radius, soft(C.panel, C.accent, 0.13f));
    else if (h > 0.01f) fillR(r, radius, C.raised, (unsigned char)(255 * h));
    strokeR(r, radius, selected ? C.accent : C.border);
    COLORREF colour = !selected ? mix(C.textDim, C.text, h) : C.light ? ink(C.accent) : C.text;
    txt(label, {r.left + px(4), r.top, r.right - px(4), r.bottom}, F[FONT_LABEL], colour, TEXT_LEFT | DT_CENTER);
    // Without an action the chip is just painted and takes no clicks.
    if (onClick) hit(r, std::move(onClick));
}

// ---- what a plugin can do ----

namespace {

struct Ability {
    Ic icon;
    std::wstring sentence;
};

// Tokens that stand alone, without a ":" and an argument. The key must equal the whole token.
const std::map<std::string, Ability> PLAIN_ABILITIES = {
    {"send", {Ic::SendHorizontal, L"Send messages as the plugin"}},
    {"read",
     {Ic::Eye, L"Read new messages in channels everyone can see, only while it handles them (it can't look back "
               L"through history)"}},
    {"delete", {Ic::Trash2, L"Delete messages"}},
    {"react", {Ic::Smile, L"Add reactions to messages"}},
    {"store", {Ic::Folder, L"Save its own data on this server (counts against the server's plugin storage)"}},
    {"timer", {Ic::Clock, L"Do things on a timer (every few minutes or hours), even when nobody is talking"}},
    {"members", {Ic::Users, L"See when people join or leave the server"}},
    {"reactions", {Ic::Heart, L"See which reactions people add"}},
};

Ability roleAbility(bool gives, const std::string& key, const std::vector<PlSet>& settings) {
    auto set = std::ranges::find(settings, key, &PlSet::key);
    // A key without a setting still gets a sentence: the key itself takes the place of the label,
    // with the wording for a single role.
    bool known = set != settings.end();
    const wchar_t* opening = known && set->type == "roles" ? (gives ? L"Give people roles from the list you pick for “"
                                                                    : L"Take away roles from the list you pick for “")
                                                           : (gives ? L"Give people the role you pick for “"
                                                                    : L"Take away the role you pick for “");
    return {Ic::Tag, opening + isolated(W(known ? set->label : key)) + L"”"};
}

std::vector<Ability> abilitiesOf(const std::string& caps, const std::vector<PlSet>& settings) {
    std::vector<Ability> all;
    std::wstring commands;
    int commandCount = 0;
    for (const std::string& token : splitOn(caps, ',')) {
        // For "cmd:roll" this gives "roll". Without a colon, find returns npos, and npos + 1 wraps
        // to 0, so the argument is the whole token.
        std::string argument = token.substr(token.find(':') + 1);
        if (auto plain = PLAIN_ABILITIES.find(token); plain != PLAIN_ABILITIES.end()) all.push_back(plain->second);
        else if (token.starts_with("role+:")) all.push_back(roleAbility(true, argument, settings));
        else if (token.starts_with("role-:")) all.push_back(roleAbility(false, argument, settings));
        else if (token.starts_with("cmd:")) commands += (commandCount++ ? L", /" : L" /") + isolated(W(argument));
    }
    // Commands are collected into one sentence and put first, wherever they stood:
    // "cmd:a,send,cmd:b" gives "Add the commands /a, /b", then the sentence about sending.
    if (commandCount)
        all.insert(all.begin(),
                   {Ic::CodeXml, (commandCount == 1 ? L"Add the command" : L"Add the commands") + commands});
    return all;
}

} // namespace

int plDrawCaps(int x, int y, int width, const std::string& caps, const std::vector<PlSet>& settings,
               COLORREF iconColour) {
    std::vector<Ability> abilities = abilitiesOf(caps, settings);
    if (abilities.empty()) {
        txt(L"Nothing yet - it doesn't use any abilities.", {x, y, x + width, y + px(20)}, F[FONT_SMALL], C.textMuted);
        return y + px(26);
    }
    int left = x + px(28), room = width - px(30);
    for (const Ability& ability : abilities) {
        // Long sentences wrap, so the row takes the measured height, but at least 20 to leave
        // space for the icon.
        int h = std::max(px(20), textHeight(ability.sentence, F[FONT_SMALL], room));
        icon(ability.icon, x, y + px(1), 17 * g_dpi, ink(iconColour ? iconColour : C.accentHover));
        txt(ability.sentence, {left, y, left + room, y + h + px(2)}, F[FONT_SMALL], C.text, DT_WORDBREAK);
        y += h + px(8);
    }
    return y;
}
