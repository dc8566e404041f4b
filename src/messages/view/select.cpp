#include "messages/view/select.h"

#include "platform/reading.h"
#include "store/messages.h"
#include "store/people.h"
#include "store/screen.h"
#include "ui/drag.h"
#include "ui/ui.h"

bool g_selOn = false;
long long g_selCid = 0;
SelPos g_selA, g_selB;
std::vector<TBox> g_tboxes, g_tboxesPrev;

namespace {

SelPos first() { return std::min(g_selA, g_selB); }
SelPos last() { return std::max(g_selA, g_selB); }

// Returns the boundary between two letters that is nearest to `x`, which is measured from the piece's left edge.
int offsetAt(const RtPiece& p, int x) {
    int n = int(p.text.size());
    if (p.level % 2) x = p.w - x;
    if (x <= 0) return 0;
    if (x >= p.w) return n;
    if (p.flags & RtFlag::Emoji) return x < p.w / 2 ? 0 : n;
    std::vector<qv::Sign> signs = qv::signsOf(p.text);
    std::vector<int> ends;
    for (int i = 1; i <= n; i++)
        if (signs[size_t(i)].letter) ends.push_back(i);
    auto after = std::partition_point(ends.begin(), ends.end(), [&](int end) { return pieceCharX(p, end) < x; });
    if (after == ends.end()) return n;
    int before = after == ends.begin() ? 0 : *std::prev(after);
    return x - pieceCharX(p, before) < pieceCharX(p, *after) - x ? before : *after;
}

int verticalDistance(const RtPiece& p, int y) {
    if (y < p.y) return p.y - y;
    return y < p.y + p.h ? 0 : y - (p.y + p.h) + 1;
}

size_t pieceAt(const std::vector<RtPiece>& pieces, int x, int y) {
    int nearest = INT_MAX;
    for (const RtPiece& p : pieces) nearest = std::min(nearest, verticalDistance(p, y));
    size_t best = 0;
    int distance = INT_MAX; // looks at all pieces of the line: they need not stand in the order of reading
    for (size_t i = 0; i < pieces.size(); i++) {
        const RtPiece& p = pieces[i];
        if (verticalDistance(p, y) > nearest + px(2)) continue;
        int away = x < p.x ? p.x - x : std::max(x - (p.x + p.w) + 1, 0);
        if (away >= distance) continue;
        best = i;
        distance = away;
    }
    return best;
}

// Returns the start or end of a line, for a pointer beside it. There the direction of the paragraph counts.
SelPos besideLine(const std::vector<RtPiece>& pieces, size_t i, bool end) {
    auto sameLine = [&, line = pieces[i]](const RtPiece& p) { return p.y < line.y + line.h && line.y < p.y + p.h; };
    if (end)
        while (i + 1 < pieces.size() && sameLine(pieces[i + 1])) i++;
    else
        while (i && sameLine(pieces[i - 1])) i--;
    return {0, int(i), end ? int(pieces[i].text.size()) : 0};
}

// Returns the nearest position; the caller sets `mid`.
SelPos positionIn(const std::vector<RtPiece>& pieces, int x, int y) {
    size_t i = pieceAt(pieces, x, y);
    const RtPiece& p = pieces[i];
    bool left = x < p.x, right = x >= p.x + p.w;
    if ((left || right) && p.level != p.leftward) return besideLine(pieces, i, right != p.leftward);
    return {0, int(i), offsetAt(p, x - p.x)};
}

} // namespace

SelPos selPosAt(int x, int y) {
    if (g_tboxesPrev.empty()) return {};
    const TBox* box = &g_tboxesPrev.front();
    for (const TBox& b : g_tboxesPrev)
        if (b.r.top <= y) box = &b;
    const auto& pieces = box->layout->pieces;
    if (pieces.empty() || y < box->r.top) return {box->mid, 0, 0};
    if (y >= box->r.bottom) return {box->mid, int(pieces.size()) - 1, int(pieces.back().text.size())};
    SelPos at = positionIn(pieces, x - box->x, y - box->y);
    at.mid = box->mid;
    return at;
}

bool selFollow() {
    const SelPos before = std::exchange(g_selB, g_tboxesPrev.empty() ? g_selB : selPosAt(g_drag.curX, g_drag.curY));
    const bool on = g_selA != g_selB;
    if (on && !g_selOn) SetFocus(g_hwnd); // so that Ctrl+C copies this selection
    g_selOn = on;
    return g_selB != before;
}

void selDrag(int x, int y) {
    if (followPointer(DRAG_TEXT, {x, y})) { // the press
        g_selA = g_selB = selPosAt(x, y);
        g_selOn = false;
        g_selCid = g_selChan;
    } else if (g_drag.active) { // not yet if it may still become a click
        selFollow();
    }
    repaint();
}

// A word may consist of several pieces, if some letters are bold or a wrapped line ends in it.
void selWord(int x, int y) {
    const SelPos at = selPosAt(x, y);
    const auto box = std::ranges::find(g_tboxesPrev, at.mid, &TBox::mid);
    if (box == g_tboxesPrev.end() || box->layout->pieces.empty()) return;
    const std::vector<RtPiece>& pieces = box->layout->pieces;
    size_t first = size_t(at.piece), place = 0;
    while (first && !pieces[first].newLines) first--;
    std::wstring text;
    for (size_t i = first; i < pieces.size() && (i == first || !pieces[i].newLines); i++) {
        if (int(i) == at.piece) place = text.size() + size_t(at.offset);
        text += pieces[i].text;
    }
    const RtPiece& p = pieces[size_t(at.piece)];
    const int read = x - box->x - p.x, edge = pieceCharX(p, at.offset);
    if (place && (p.level % 2 ? p.w - read : read) < edge) place--; // the pointer is on the letter before that position
    auto [from, to] = qv::wordAround(text, place);
    const auto positionOf = [&](size_t i, bool end) {
        size_t piece = first;
        while (i > pieces[piece].text.size() || (!end && i == pieces[piece].text.size()))
            i -= pieces[piece++].text.size();
        return SelPos{at.mid, int(piece), int(i)};
    };
    if (from == to) return;
    g_selA = positionOf(from, false);
    g_selB = positionOf(to, true);
    g_selOn = true;
    SetFocus(g_hwnd); // so that Ctrl+C copies this selection
    repaint();
}

bool selRange(long long mid, int piece, int length, int& from, int& to) {
    SelPos a = first(), b = last();
    auto here = std::make_pair(mid, piece);
    if (here < std::make_pair(a.mid, a.piece) || here > std::make_pair(b.mid, b.piece)) return false;
    from = here == std::make_pair(a.mid, a.piece) ? std::min(a.offset, length) : 0;
    to = here == std::make_pair(b.mid, b.piece) ? std::min(b.offset, length) : length;
    return from < to;
}

static std::wstring selectedOf(const Msg& msg) {
    std::wstring text;
    bool began = false;
    for (size_t i = 0; i < msg.layout->pieces.size(); i++) {
        const RtPiece& p = msg.layout->pieces[i];
        int from, to;
        if (!selRange(msg.mid, int(i), int(p.text.size()), from, to)) continue;
        if (began) text.append(size_t(p.newLines), L'\n'); // a wrapped line ends with a space of its own
        began = true;
        if (p.spoiler >= 0 && !g_revealed.count(spoilerKey(msg.mid, p.spoiler))) continue;
        // Copies the user name, because the display name is not unique: pasted, it may mention another person.
        const std::wstring name = p.flags & RtFlag::Mention && p.id ? usernameOf(p.id) : L"";
        // A mention of several pieces is copied only once.
        const RtPiece* before = i ? &msg.layout->pieces[i - 1] : nullptr;
        const bool goesOn = before && before->flags & RtFlag::Mention && before->id == p.id && text.ends_with(name);
        if (name.empty()) text += p.text.substr(size_t(from), size_t(to - from));
        else if (!goesOn) text += L"@" + name;
        if (p.text == L"\u2022") text += L' ';
    }
    return text;
}

std::wstring selText() {
    if (!g_selOn) return {};
    std::wstring all;
    for (const Msg& msg : chanStateOf(g_selChan).msgs) {
        if (msg.mid < first().mid || msg.mid > last().mid || !msg.layout) continue;
        std::wstring text = selectedOf(msg);
        if (text.empty()) continue;
        if (!all.empty()) all += L'\n';
        all += text;
    }
    return all;
}

bool selCopy() {
    std::wstring text = selText();
    if (text.empty()) return false;
    copyToClipboard(g_hwnd, text);
    toast(L"Copied", L"", C.textMuted, Ic::Copy, 1200);
    return true;
}

void selClear() {
    if (!g_selOn) return;
    g_selOn = false;
    repaint();
}
