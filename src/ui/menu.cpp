// In every frame a menu places its rows, finds the selected one and draws them.
#include "ui/menu.h"

#include "ui/anim.h"
#include "ui/draw.h"
#include "ui/ink.h"
#include "ui/overlay.h"
#include "ui/text.h"
#include "ui/theme.h"
#include "ui/widgets.h"

namespace {

constexpr int GROUP_SHOWN = 5; // visible rows of a group; the others have to be scrolled to

struct Menu {
    std::vector<MenuItem> items;
    Overlay* popup = nullptr;
    bool tall = false;                     // higher than the screen: it scrolls as a whole, too
    float lastScroll = 0, groupScroll = 0; // of a tall menu: its offset in the last frame, and that of its groups
};
using MenuPtr = std::shared_ptr<Menu>;

struct Row {
    int item = 0;
    RECT rect;
    RECT shown; // the visible part of `rect`
};

struct Group {
    int first = 0, end = 0; // indices of its items
    RECT view;
    int maxScroll = 0;
    float scroll = 0;
};

struct Layout {
    std::vector<Row> rows;
    std::vector<Group> groups;
    int height = 0;
};

bool selectable(const MenuItem& item) { return !item.separator && !item.header; }

int menuWidth(const std::vector<MenuItem>& items) {
    int width = px(236);
    for (const MenuItem& item : items) {
        if (item.separator) continue;
        int around = 2 * px(6) + px(10) + px(30) + px(item.check && !item.group ? 72 : 34); // 72: a switch
        width = std::max(width, textSize(F[FONT_BODY_STRONG], item.label) + around);
    }
    return std::min(width, px(320));
}

// ---- layout ----

float scrollGroup(Menu& m, const Group& g, int pitch) {
    const Overlay* o = m.popup;
    float& scroll = m.tall ? m.groupScroll : m.popup->scroll; // a tall menu needs the latter for itself
    // A key has selected a row of this group: make it visible.
    if (o->ownerId2 && o->sel >= g.first && o->sel < g.end) {
        float top = (float)(o->sel - g.first) * pitch, height = g.view.bottom - g.view.top;
        scroll = std::clamp(scroll, top + pitch - height, top);
    }
    return scroll = std::clamp(scroll, 0.0f, (float)g.maxScroll);
}

// Places the group that begins with item `first` at y. Returns the index after its last item.
int layoutGroup(Menu& m, int first, int y, int width, Layout& out) {
    const std::vector<MenuItem>& items = m.items;
    int pitch = px(34);
    Group g{first, first + 1};
    while (g.end < (int)items.size() && items[g.end].group == items[first].group) g.end++;
    int count = g.end - first, shown = std::min(count, GROUP_SHOWN);
    g.view = {0, y, width - px(m.tall ? 5 : 0), y + shown * pitch}; // leaves room for the menu's own scrollbar
    g.maxScroll = (count - shown) * pitch;
    if (m.popup) g.scroll = scrollGroup(m, g, pitch); // null while openMenu() measures the menu
    int top = y - (int)g.scroll;
    for (int i = first; i < g.end; i++, top += pitch) {
        RECT r{px(6), top, width - px(6), top + px(32)}, seen;
        if (IntersectRect(&seen, &r, &g.view)) out.rows.push_back({i, r, seen});
    }
    out.groups.push_back(g);
    return g.end;
}

// Also limits the scroll offset of a menu that is open.
Layout layoutMenu(Menu& m, int width) {
    const std::vector<MenuItem>& items = m.items;
    Layout out;
    int y = px(6);
    for (int i = 0; i < (int)items.size();) {
        const MenuItem& item = items[i];
        if (item.group) {
            i = layoutGroup(m, i, y, width, out);
            y = out.groups.back().view.bottom;
            continue;
        }
        int pitch = px(item.separator ? 11 : item.header ? 28 : item.slider ? 78 : 37);
        int height = selectable(item) ? px(item.slider ? 76 : 35) : pitch;
        RECT r{px(6), y, width - px(6), y + height};
        out.rows.push_back({i++, r, r});
        y += pitch;
    }
    out.height = y - px(6) + px(12);
    return out;
}

// The wheel has already scrolled the whole menu. A group under the mouse that is not at its end scrolls instead of it.
void wheelOverGroup(Menu& m, int width) {
    Layout layout = layoutMenu(m, width);
    for (Group& g : layout.groups) {
        OffsetRect(&g.view, 0, -(int)m.lastScroll);
        float to = std::clamp(m.groupScroll + m.popup->scroll - m.lastScroll, 0.0f, (float)g.maxScroll);
        if (!PtInRect(&g.view, g_ctx->mouse) || to == m.groupScroll) continue;
        m.groupScroll = to;
        m.popup->scroll = m.lastScroll;
    }
}

void scrollWhole(Overlay* o, Layout& layout, int height) {
    if (o->ownerId2) // a key has selected a row: make it visible
        for (const Row& row : layout.rows)
            if (row.item == o->sel)
                o->scroll =
                    std::min<float>(std::max<float>(o->scroll, row.rect.bottom + px(6) - height), row.rect.top - px(6));
    o->scroll = std::clamp(o->scroll, 0.0f, (float)std::max(layout.height - height, 0));
    for (Row& row : layout.rows)
        for (RECT* r : {&row.rect, &row.shown}) OffsetRect(r, 0, -(int)o->scroll);
    for (Group& g : layout.groups) OffsetRect(&g.view, 0, -(int)o->scroll);
}

// ---- choosing ----

void choose(const MenuPtr& m, int i) {
    MenuItem& item = m->items[i];
    std::function<void()> action = item.action;
    if (item.keepOpen) {
        if (item.check) item.checked = !item.checked;
        if (action) action();
        InvalidateRect(m->popup->hwnd, nullptr, FALSE);
        return;
    }
    destroyOverlay(m->popup);
    if (action) action();
    repaint();
}

void step(Menu& m, int by) {
    int count = (int)m.items.size(), &sel = m.popup->sel;
    if (sel < 0 && by < 0) sel = count;
    for (int tries = 0; tries < count; tries++) {
        sel = (sel + by + count) % count;
        if (selectable(m.items[sel])) break;
    }
    m.popup->ownerId2 = 1; // the next frame scrolls to the row
}

bool menuKey(const MenuPtr& m, unsigned vk) {
    int sel = m->popup->sel;
    switch (vk) {
    case VK_RETURN:
    case VK_SPACE:
        if (sel < 0 || sel >= (int)m->items.size() || !selectable(m->items[sel])) return false;
        choose(m, sel);
        return true;
    case VK_UP: step(*m, -1); return true;
    case VK_DOWN: step(*m, 1); return true;
    }
    return false;
}

// ---- drawing ----

void paintSwitch(const RECT& row, int cy, bool on) {
    COLORREF knob = C.light ? C.textMuted : RGB(0xdc, 0xde, 0xe2); // a light knob would be invisible in the light theme
    int w = px(38), left = row.right - px(46), top = cy - px(11);
    RECT track{left, top, left + w, top + px(22)};
    // For the number see rectKey.
    float v = animTo(rectKey(track) ^ 0xdaa66d2c7ddf743f, on, 160), eased = 1 - powf(1 - v, 4);
    fillR(track, 11 * g_dpi, mix(mix(C.raised, C.border, 0.5f), GREEN, v));
    fillCircle(left + 11 * g_dpi + eased * (w - 22 * g_dpi), cy, 8 * g_dpi, mix(knob, WHITE, v));
}

void paintBox(const RECT& row, int cy, bool on, bool lit) { // `lit`: the row is highlighted
    int size = px(18), left = row.right - px(28), top = cy - px(9);
    RECT box{left, top, left + size, top + size};
    fillR(box, 5 * g_dpi, on ? C.accent : C.nav);
    strokeR(box, 5 * g_dpi, !on ? edge() : lit ? WHITE : C.accent);
    if (on) icon(Ic::Check, left + 2 * g_dpi, top + 2 * g_dpi, 14 * g_dpi, WHITE);
}

// Fades in, but disappears immediately. Rows of a group move when it scrolls, so their key isn't made of their place,
// but of their number, mixed with a constant so that it equals no other key.
float highlight(const MenuItem& item, const Row& row, bool selected) {
    auto key =
        item.group ? ((unsigned long long)row.item << 32 | (row.item + 1)) ^ 0x3a5a1a4d5794a0ad : rectKey(row.rect);
    if (!selected) g_ctx->anim[key] = 0;
    return animTo(key, selected, 100);
}

void paintRow(const MenuPtr& m, const Row& row) {
    const MenuItem& item = m->items[row.item];
    const RECT& r = row.rect;
    int cy = (r.top + r.bottom) / 2, x = r.left + px(10);
    float t = highlight(item, row, row.item == m->popup->sel);
    bool lit = t > 0.5f;
    if (t > 0.01f) fillR(r, 8 * g_dpi, item.danger ? soft(C.panel, RED, 0.2f) : C.accent, (unsigned char)(255 * t));

    if (COLORREF dot = item.dotColour ? item.dotColour : item.dotColour2) {
        fillCircle(x + 7 * g_dpi, cy, 6 * g_dpi, dot);
        x += px(item.dotColour ? 28 : 26);
    } else if (item.icon != Ic::None) {
        icon(item.icon, x, cy - 9 * g_dpi, 18 * g_dpi, item.danger ? ink(RED) : mix(C.textDim, WHITE, t));
        x += px(30);
    }
    const bool isSwitch = item.check && !item.group;
    const bool on = item.get ? item.get() > 0 : item.checked; // `get` is for what the service may refuse
    txt(item.label, {x, r.top, r.right - px(isSwitch ? 58 : 34), r.bottom},
        F[item.group ? FONT_LABEL : FONT_BODY_STRONG], item.danger ? ink(RED) : mix(C.text, WHITE, t));

    if (isSwitch) paintSwitch(r, cy, on);
    else if (item.check) paintBox(r, cy, on, lit);
    else if (on) icon(Ic::Check, r.right - px(28), cy - 9 * g_dpi, 18 * g_dpi, lit ? WHITE : ink(C.accentHover));
    hit(row.shown, about(row.item, [m, i = row.item] { choose(m, i); }));
}

void paintSlider(const MenuItem& item, const RECT& r) {
    float value = item.get ? item.get() : 0;
    RECT title{r.left + px(38), r.top, r.right - px(62), r.top + px(34)};
    icon(item.icon, r.left + px(10), r.top + px(8), 18 * g_dpi, C.text);
    txt(item.label.empty() ? L"Volume" : item.label, title, F[FONT_BODY_STRONG], C.text);
    txt(std::to_wstring(lroundf(200 * value)) + L"%", {r.right - px(60), r.top, r.right - px(8), title.bottom},
        F[FONT_SMALL], C.textDim, TEXT_RIGHT);

    RECT track{r.left + px(10), r.top + px(32), r.right - px(10), r.top + px(54)};
    slider(track, value, [set = item.set](float v) {
        if (set) set(v);
    });
    int top = track.bottom, bottom = top + px(16), middle = (track.left + track.right) / 2;
    txt(L"0%", {track.left, top, middle, bottom}, F[FONT_TINY], C.textMuted);
    txt(L"100%", {middle - px(20), top, middle + px(20), bottom}, F[FONT_TINY], C.textMuted, TEXT_CENTRE);
    txt(L"200%", {middle, top, track.right, bottom}, F[FONT_TINY], C.textMuted, TEXT_RIGHT);
}

void paintThumb(const RECT& view, int maxScroll, float scroll) {
    int height = view.bottom - view.top, thumb = std::max(px(18), height * height / (height + maxScroll));
    float top = view.top + px(2) + (height - px(4) - thumb) * scroll / maxScroll;
    fillRF(view.right - px(5), top, px(3), thumb, 1.5f * g_dpi, C.textMuted);
}

void paintGroupEdges(const Group& g) {
    if (!g.maxScroll) return;
    int left = px(10), right = g.view.right - px(10);
    paintThumb(g.view, g.maxScroll, g.scroll);
    if (g.scroll > 1) hline(left, right, g.view.top, C.alt);
    if (g.scroll < g.maxScroll - 1) hline(left, right, g.view.bottom - 1, C.alt);
}

void paintItem(const MenuPtr& m, const Row& row) {
    const MenuItem& item = m->items[row.item];
    const RECT& r = row.rect;
    if (item.separator)
        fillRect({px(14), r.top + px(5), r.right - px(8), r.top + px(5) + std::max(1, px(1))}, C.border);
    else if (item.header)
        txt(item.label, {px(16), r.top + px(6), r.right - px(2), r.top + px(26)}, F[FONT_LABEL], C.textMuted);
    else if (item.slider) paintSlider(item, r);
    else paintRow(m, row);
}

void paintMenu(const MenuPtr& m, const RECT& client) {
    if (m->tall && m->popup->scroll != m->lastScroll) wheelOverGroup(*m, client.right);
    Layout layout = layoutMenu(*m, client.right);
    if (m->tall) scrollWhole(m->popup, layout, client.bottom);
    m->lastScroll = m->popup->scroll;
    m->popup->ownerId2 = 0; // the row that a key has selected is visible now
    if (mouseSelects(m->popup))
        for (const Row& row : layout.rows)
            if (selectable(m->items[row.item]) && PtInRect(&row.shown, g_ctx->mouse)) m->popup->sel = row.item;
    for (const Row& row : layout.rows) {
        Clip inside(row.shown);
        paintItem(m, row);
    }
    for (const Group& g : layout.groups) paintGroupEdges(g);
    if (m->tall) paintThumb(client, layout.height - client.bottom, m->popup->scroll);
}

} // namespace

void openMenu(std::vector<MenuItem> items, POINT screenPoint) {
    constexpr int MARGIN = 4; // physical pixels to the edges of the screen
    closeOverlays(OV_ANCHORED);
    if (items.empty()) return;
    auto menu = std::make_shared<Menu>();
    menu->items = std::move(items);
    int w = menuWidth(menu->items), h = layoutMenu(*menu, w).height, x = screenPoint.x, y = screenPoint.y;
    RECT work = workArea(screenPoint);
    int room = work.bottom - work.top - 2 * MARGIN;
    menu->tall = h > room;
    h = std::min(h, room);
    if (x + w > work.right) x -= w;
    if (y + h > work.bottom) y -= h;
    x = std::max<int>(x, work.left + MARGIN);
    y = std::max<int>(y, work.top + MARGIN);

    menu->popup = createOverlay(OV_MENU, x, y, w, h, [menu](RECT client) { paintMenu(menu, client); });
    menu->popup->onKey = [menu](unsigned vk) { return menuKey(menu, vk); };
}
