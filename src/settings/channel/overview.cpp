// The Overview tab of a channel: its name and, depending on its kind, topic, slow mode, category and user limit.
#include "modals/pieces.h"
#include "modals/stack.h"
#include "settings/channel/tabs.h"
#include "ui/ui.h"

namespace {

// Values from 60 up must be whole minutes and those from 3600 up whole hours, because slowName
// drops the remainder: 90 would read "1 minutes".
const int SLOW_OPTS[] = {0, 5, 10, 15, 30, 60, 120, 300, 600, 900, 1800, 3600, 7200, 21600};
const int MOST_USERS = 99;

// Picks the largest unit that fits, so 600 gives "10 minutes" and 7200 "2 hours". The singular
// needs an exact match with 60 or 3600.
std::wstring slowName(int seconds) {
    if (seconds <= 0) return L"Off";
    if (seconds < 60) return std::to_wstring(seconds) + L" seconds";
    if (seconds < 3600) return std::to_wstring(seconds / 60) + (seconds == 60 ? L" minute" : L" minutes");
    return std::to_wstring(seconds / 3600) + (seconds == 3600 ? L" hour" : L" hours");
}

// A choice changes just the draft, and the box shows it when the tab is next painted.
void chooseSlowMode(const RECT& box) {
    std::vector<DdItem> items;
    for (int seconds : SLOW_OPTS)
        items.push_back({.label = slowName(seconds), .action = [seconds] { g_mo.chSlow = seconds; }});
    openDropdown(std::move(items), box, box.right - box.left, false, -1);
}

void textRows(PageColumn& col, long long gid) {
    channelLabel(col, L"Topic");
    field(FIELD_CHANNEL_TOPIC, col.row(px(90)));
    col.y += px(104);

    // Two equal columns with a gap between them: at scale 1, a width of 410 gives 200 each, the
    // second starting 210 from the left.
    int half = (col.w - px(10)) / 2, second = col.x + half + px(10);
    sectionLabel(col.x, col.y, half, L"Slowmode");
    sectionLabel(second, col.y, half, L"Category");
    col.y += px(22);
    RECT box{col.x, col.y, col.x + half, col.y + px(40)};
    selectBox(box, slowName(g_mo.chSlow), chooseSlowMode);
    categoryPicker({second, box.top, second + half, box.bottom}, gid, g_mo.chParent);
    col.y += px(54);
    channelNote(col, L"Slowmode limits how often each member can post. People with Manage messages aren't affected.");
}

// Zero stands for no limit, not for a channel that nobody can join.
std::wstring limitName(int users) {
    return users ? std::to_wstring(users) + (users == 1 ? L" person" : L" people") : L"No limit";
}

void voiceRows(PageColumn& col, long long gid) {
    channelLabel(col, L"Category");
    categoryPicker({col.x, col.y, col.x + col.w / 2, col.y + px(40)}, gid, g_mo.chParent);
    col.y += px(54);

    channelLabel(col, L"User limit");
    // The slider works with fractions from 0 to 1. A limit of 25 becomes about 0.2525, and
    // rounding brings back 25 where cutting off could give 24.
    slider({col.x, col.y, col.right() - px(110), col.y + px(28)}, g_mo.chLimit / float(MOST_USERS),
           [](float value) { g_mo.chLimit = int(lroundf(value * MOST_USERS)); });
    txt(limitName(g_mo.chLimit), {col.right() - px(100), col.y, col.right(), col.y + px(28)}, F[FONT_LABEL], C.text,
        TEXT_RIGHT);
    col.y += px(38);
    channelNote(col, L"How many people can be in this voice channel at once. People with Manage channels can still "
                     L"join when it's full.");
}

} // namespace

// The record decides which rows appear, while the values in them come from the draft. A category
// matches neither kind below, so it has just its name.
void channelOverviewTab(PageColumn& col, const Channel& channel) {
    channelLabel(col, channel.kind == CH_CATEGORY ? L"Category name" : L"Channel name");
    field(FIELD_CHANNEL_NAME, col.row(px(40)), saveChannel);
    col.y += px(54);
    if (channel.kind == CH_TEXT) textRows(col, channel.gid);
    if (channel.kind == CH_VOICE) voiceRows(col, channel.gid);
}
