// The page "Game Mode": the switch, and what it changes.
#include "settings/user/pages.h"

#include "people/gamemode.h"
#include "ui/ui.h"

namespace {

void chooseStatus(int status) {
    setGameModeStatus(status);
    prefChanged();
}

void paintStatuses(RECT r) {
    segmented(r, {L"Keep mine", L"Idle", L"Do not disturb", L"Invisible"}, g_prefs.gmstatus, chooseStatus);
}

Row maskRow(int bit, const wchar_t* title, const wchar_t* text) {
    return bitSwitch(title, text, &Prefs::gmmask, bit, gameMaskChanged);
}

} // namespace

void gameModePage(PageColumn& col) {
    bool on = g_prefs.game;
    group(col, L"",
          {Row(on ? L"Game Mode is on" : L"Game Mode is off",
               on ? L"Turn it off to put everything back." : L"Turn it on here or in your status menu before you play.")
               .withIcon(Ic::Gamepad2, on ? GREEN : 0)
               .withSwitch(on, [] { setGameMode(!g_prefs.game); })});
    group(col, L"While it's on",
          {Row(L"Your status", L"It changes back when Game Mode ends.").withBelow(px(40), paintStatuses)});
    group(col, L"What it silences",
          {maskRow(GAME_DIRECT, L"Direct messages", L"No notifications for your conversations."),
           maskRow(GAME_SERVERS, L"Server messages", L"No notifications from servers, not even for mentions."),
           maskRow(GAME_FRIENDS, L"Friend requests", L"They wait in your list of pending requests."),
           maskRow(GAME_SOUNDS, L"Message sounds", L"Messages that still get through arrive silently."),
           maskRow(GAME_RING, L"Ringing", L"Calls still show, but don't ring."),
           maskRow(GAME_FLASH, L"Taskbar flashing", L"Quorvel doesn't ask for your attention.")});
    group(col, L"What it saves",
          {maskRow(GAME_PICTURES, L"Pause animated pictures", L"GIFs and animated avatars stand still."),
           maskRow(GAME_PRIORITY, L"Let your game go first", L"Quorvel runs at low priority until you restart it.")});
}
