#include "messages/call/tiles.h"

#include <span>

#include "messages/call/streamview.h"
#include "people/card.h"
#include "store/clock.h"
#include "store/prefs.h"
#include "store/records.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/calls.h"
#include "voice/share.h"

namespace {

const int GAP = 12, NARROWEST = 112, NARROWEST_IN_ROW = 100, WIDEST = 400;
const int ROOMY = 150; // tiles of this height have room for a button

bool shares(long long uid) { return uid == g_me.id ? g_streaming : voiceOf(uid).stream; }
bool watchable(long long uid) { return shares(uid) && g_myVoice && voiceOf(uid).cid == g_myVoice; }
bool isRoomy(const RECT& tile) { return tile.bottom - tile.top >= px(ROOMY); }
float radiusOf(const RECT& tile) { return (isRoomy(tile) ? 16 : 12) * g_dpi; }

// Marks a person that I have muted for myself.
void mutedByMeSign(float x, float y, float size) {
    const COLORREF colour = ink(AMBER);
    icon(Ic::Volume1, x, y, size, colour);
    Gdiplus::Pen pen(argb(255, colour), std::max(size / 11, 1.4f));
    g_g->DrawLine(&pen, x + size * 0.14f, y + size * 0.14f, x + size * 0.88f, y + size * 0.88f);
}

// Paints the name at the bottom, with icons if the person is muted, or muted for me. On a picture it gets a background.
void paintName(const RECT& tile, long long uid, long long gid, bool onPicture) {
    const VoiceState& state = voiceOf(uid);
    const bool mine = uid == g_me.id, deaf = mine ? g_prefs.deaf : state.deaf;
    const bool muted = deaf || state.mute || state.smute || memberOf(gid, uid).mu > serviceNow();
    const bool micOff = mine ? microphoneIsOff() : muted, silenced = g_audio.isSilencedByMe(uid);
    std::wstring name = wname(uid);
    HFONT font = F[isRoomy(tile) ? FONT_LABEL : FONT_CAPTION];
    int mark = px(18), marks = mark * (micOff + silenced);
    int w = std::min(textSize(font, name), tile.right - tile.left - px(24) - marks);
    int x = (tile.left + tile.right - w - marks) / 2, y = tile.bottom - px(isRoomy(tile) ? 34 : 27);
    if (onPicture) fillR({x - px(7), y, x + marks + w + px(7), y + px(22)}, 7 * g_dpi, BLACK, 170);
    if (silenced) mutedByMeSign(float(x), y + 4 * g_dpi, 14 * g_dpi);
    if (silenced) tip({x, y, x + mark, y + px(22)}, L"Muted only for you");
    if (micOff) icon(deaf ? Ic::HeadphoneOff : Ic::MicOff, float(x + mark * silenced), y + 4 * g_dpi, 14 * g_dpi, RED);
    x += marks;
    txt(name, {x, y, x + w + px(2), y + px(22)}, font, onPicture ? WHITE : C.text);
}

// Paints the avatar in the middle of the tile, or higher if there is a button below.
void paintFace(const RECT& tile, long long uid, bool speaking, bool offered) {
    int h = tile.bottom - tile.top, below = offered && isRoomy(tile) ? px(46) : 0;
    int size = std::clamp((h - below) * 2 / 5, px(32), px(96));
    int cx = (tile.left + tile.right) / 2, top = tile.top + (h - size - below) / 2 - px(10);
    avatar(cx - size / 2, top, size, uid, wname(uid), "", C.raised, speaking);
    if (!below) return;
    button(
        {cx - px(70), top + size + px(14), cx + px(70), top + size + below}, L"Watch stream", BtnKind::Accent,
        [uid] { watchStream(uid); }, Ic::Eye);
}

void paintTile(const RECT& tile, long long uid, long long gid) {
    bool mine = uid == g_me.id, speaking = g_audio.speaking(uid), staged = uid == stagedStream();
    bool offered = watchable(uid) && !staged, preview = offered && mine;
    Action watch;
    if (offered) watch = [uid] { watchStream(uid); };
    hit(tile, watch, [gid, uid] { memberMenu(gid, uid); });

    float radius = radiusOf(tile);
    if (preview) {
        paintStreamCard(uid, tile, radius);
    } else {
        fillR(tile, radius, C.raised);
        paintFace(tile, uid, speaking, offered);
    }
    if (speaking) strokeR(tile, radius, GREEN, 2 * g_dpi);
    else strokeR(tile, radius, mix(C.border, C.accent, staged ? 1 : offered ? hovT(tile) : 0));
    paintName(tile, uid, gid, preview);
    int inset = px(isRoomy(tile) ? 10 : 5);
    if (shares(uid)) liveBadge(tile.left + inset, tile.top + inset);
    if (offered && (mine || !isRoomy(tile))) tip(tile, mine ? L"Show your stream" : L"Watch stream");
}

// Paints one row of tiles, centred as if it had `places` tiles. Returns the place after the last one.
RECT paintRow(const RECT& area, SIZE tile, int places, std::span<const long long> people, long long gid) {
    int x = (area.left + area.right - places * tile.cx - (places - 1) * px(GAP)) / 2;
    RECT place{x, area.top, x + tile.cx, area.top + tile.cy};
    for (long long uid : people) {
        paintTile(place, uid, gid);
        OffsetRect(&place, tile.cx + px(GAP), 0);
    }
    return place;
}

struct Grid {
    int columns = 1, width = 0; // width of a tile
};

// Chooses the number of columns that gives the largest tiles of 4:3. If these would be too small to read, uses as many
// columns as fit, and the grid scrolls.
Grid gridFor(int count, SIZE area) {
    int gap = px(GAP);
    Grid best;
    for (int rows = 1; rows <= count; rows++) {
        int columns = (count + rows - 1) / rows;
        int width = std::min({(area.cx + gap) / columns - gap, ((area.cy + gap) / rows - gap) * 4 / 3, px(WIDEST)});
        if (width > best.width) best = {columns, width};
    }
    if (best.width >= px(NARROWEST)) return best;
    int columns = std::clamp((area.cx + gap) / (px(NARROWEST) + gap), 1, count);
    return {columns, std::min((area.cx + gap) / columns - gap, px(NARROWEST) * 5 / 4)};
}

} // namespace

void voiceAvatar(int x, int y, int size, long long uid, COLORREF ground) {
    avatar(x, y, size, uid, wname(uid), "", ground, g_audio.speaking(uid));
    if (!g_audio.isSilencedByMe(uid)) return;
    const float mark = std::max(size * 0.55f, 13 * g_dpi), top = y + size - mark * 0.85f;
    const float left = x - mark * 0.15f; // on the left, since the next avatar may cover the right side
    fillCircle(left + mark / 2, top + mark / 2, mark / 2, ground);
    mutedByMeSign(left + mark * 0.12f, top + mark * 0.12f, mark * 0.76f);
}

void paintTileGrid(const RECT& area, const std::vector<long long>& people, long long gid) {
    int count = int(people.size()), h = area.bottom - area.top;
    auto [columns, width] = gridFor(count, {area.right - area.left, h});
    int rows = (count + columns - 1) / columns;
    SIZE tile{width, width * 3 / 4};
    int step = tile.cy + px(GAP), beyond = rows * step - px(GAP) - h;
    RECT view = area;
    InflateRect(&view, px(GAP), px(2)); // room for the ring around a speaker and for the scroll bar
    if (beyond > 0) scrollArea(view, SCROLL_MEMBERS, beyond);

    Clip clip(view);
    size_t firstHit = g_ctx->hits.size();
    int y = area.top - (beyond > 0 ? int(lroundf(g_scroll[SCROLL_MEMBERS])) : beyond / 2); // scrolled or centred
    for (int first = 0; first < count; first += columns, y += step) {
        if (y >= view.bottom || y + tile.cy <= view.top) continue;
        int inRow = std::min(columns, count - first);
        paintRow({area.left, y, area.right, y}, tile, inRow, std::span(people).subspan(first, inRow), gid);
    }
    clipHits(firstHit, view);
}

void paintTileRow(const RECT& area, std::vector<long long> people, long long gid) {
    int count = int(people.size()), span = area.right - area.left + px(GAP), h = area.bottom - area.top;
    int places = std::clamp(span / (px(NARROWEST_IN_ROW) + px(GAP)), 1, count);
    SIZE tile{std::min(span / places - px(GAP), h * 3 / 2), h};
    int shown = places < count ? places - 1 : count; // the last place tells how many others there are
    // People who share their screen come first, so that the user can switch to them.
    if (shown < count) std::stable_partition(people.begin(), people.end(), shares);
    RECT rest = paintRow(area, tile, places, std::span(people).first(shown), gid);
    if (shown == count) return;
    bool speaking = std::any_of(people.begin() + shown, people.end(), [](auto uid) { return g_audio.speaking(uid); });
    fillR(rest, radiusOf(rest), C.raised);
    strokeR(rest, radiusOf(rest), speaking ? GREEN : C.border, speaking ? 2 * g_dpi : 1);
    txt(L"+" + std::to_wstring(count - shown), rest, F[FONT_HEADING], C.textDim, TEXT_CENTRE);
}
