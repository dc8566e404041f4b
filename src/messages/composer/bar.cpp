/*
 * Paints the bottom of a conversation anew in each frame and ties its buttons to their actions.
 * paintComposer first decides whether the user may write: if not, a banner or a notice replaces
 * the field. Otherwise bars are stacked upwards from the field; each gets the top of the one below
 * it and returns its own, and the last one decides how much room the messages keep. The state
 * lives in globals such as g_pending, g_up and g_vrec, which clicks change between frames. Actions
 * therefore capture ids or record pointers, not references to what was painted.
 */
#include "messages/composer/bar.h"

#include "base/text.h"
#include "messages/composer/attached.h"
#include "messages/composer/complete.h"
#include "messages/composer/drafts.h"
#include "messages/composer/emojipanel.h"
#include "messages/composer/format.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/recorder.h"
#include "messages/composer/send.h"
#include "messages/composer/upload.h"
#include "messages/navigation.h"
#include "messages/view/menu.h"
#include "modals/filedialog.h"
#include "store/caches.h"
#include "store/clock.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "ui/ink.h"
#include "ui/ui.h"
#include "voice/audio.h"
#include "voice/recorder.h"

// EM_REPLACESEL replaces the selection, or inserts at the caret if nothing is selected. TRUE lets
// the user undo it.
void insertEmoji(const std::string& emoji) {
    std::wstring text = W(emoji);
    SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_REPLACESEL, TRUE, LPARAM(text.c_str()));
    g_focusField = FIELD_COMPOSER;
    repaint();
}

namespace {

const int BELOW = 24; // height of the line under the field, which shows who is typing and slow mode

int margin(const RECT& area) { return px(area.right - area.left < px(520) ? 12 : 24); }

// Anchored to the bottom like the field, but with a fixed height, since it doesn't depend on the
// text in the field.
RECT bannerAt(const RECT& area) {
    int m = margin(area), bottom = area.bottom - px(BELOW);
    return {area.left + m, bottom - px(64), area.right - m, bottom};
}

// Measures from the lower right corner, so the buttons stay at the bottom when the field grows.
// With `fromRight` 156 and `w` 36, the box ends 120 from the right edge.
RECT squareIn(const RECT& box, int fromRight, int fromBottom, int w, int h) {
    int x = box.right - px(float(fromRight)), y = box.bottom - px(float(fromBottom));
    return {x, y, x + px(float(w)), y + px(float(h))};
}

// ---- shown instead of the field; each paint function returns the top of what it painted ----

int paintRequestBanner(const RECT& area, long long cid, long long peer) {
    RECT r = bannerAt(area);
    fillR(r, 13 * g_dpi, soft(C.panel, C.accent, 0.08f));
    strokeR(r, 13 * g_dpi, C.accent, 1, 90);
    icon(Ic::Mail, r.left + 16 * g_dpi, r.top + 22 * g_dpi, 20 * g_dpi, ink(C.accentHover));
    int x = r.left + px(48), end = r.right - px(252);
    txt(isolated(wname(peer)) + L" wants to message you", {x, r.top + px(12), end, r.top + px(32)}, F[FONT_LABEL],
        C.text);
    std::wstring explanation = L"Accept to reply and get notified. Decline hides this chat.";
    // Measured in the font that is used below. The cut leaves "Accept to reply and get notified."
    if (textSize(F[FONT_CAPTION], explanation) > end - x)
        explanation.resize(explanation.find(L'.') + 1); // in a narrow window only the first sentence
    txt(explanation, {x, r.top + px(33), end, r.top + px(51)}, F[FONT_CAPTION], C.textMuted);
    int top = r.top + px(14), bottom = top + px(36);
    button(
        {r.right - px(232), top, r.right - px(128), bottom}, L"Accept", BtnKind::Accent,
        [cid] { answerMessageRequest(cid, true); }, Ic::Check);
    button({r.right - px(120), top, r.right - px(16), bottom}, L"Decline", BtnKind::Subtle,
           [cid] { answerMessageRequest(cid, false); });
    return r.top;
}

// Shows the two largest units and drops the rest: 3725 seconds become "1h 2m", 90061 become "1d
// 1h", and 3599 still show as "59m 59s". Expects a positive number, which paintComposer ensures by
// painting the timeout only while it lasts.
std::wstring remaining(long long s) {
    auto two = [](long long a, const wchar_t* u, long long b, const wchar_t* v) {
        return std::to_wstring(a) + u + L" " + std::to_wstring(b) + v;
    };
    if (s < 3600) return two(s / 60, L"m", s % 60, L"s");
    if (s < 86400) return two(s / 3600, L"h", s % 3600 / 60, L"m");
    return two(s / 86400, L"d", s % 86400 / 3600, L"h");
}

int paintTimeout(const RECT& area, const Member& me, long long now) {
    RECT r = bannerAt(area);
    fillR(r, 13 * g_dpi, soft(C.panel, AMBER, 0.1f));
    strokeR(r, 13 * g_dpi, AMBER, 1, 120);
    icon(Ic::MicOff, r.left + 16 * g_dpi, r.top + 22 * g_dpi, 20 * g_dpi, ink(AMBER));
    int x = r.left + px(48), end = r.right - px(12);
    txt(L"You're muted in this server for " + remaining(me.mu - now) + L" (until " + fmtTime(me.mu * 1000, true) + L")",
        {x, r.top + px(12), end, r.top + px(32)}, F[FONT_LABEL], C.text);
    std::wstring why = W(me.mr);
    // Ends the reason as a sentence, because another one follows: "spam" becomes "spam." The test
    // for an empty text must come first, as back() needs a character.
    if (!why.empty() && !wcschr(L"!.?", why.back())) why += L".";
    why = why.empty() ? L"No reason was given." : L"Reason: " + isolated(why);
    txt(why + L" You can't send messages, react or talk in voice until then.", {x, r.top + px(33), end, r.top + px(53)},
        F[FONT_SMALL], C.textDim);
    return r.top;
}

// Takes the place of the field, in the same box, so the layout doesn't jump when the permission
// comes or goes.
int paintNoPermission(const RECT& box, const Channel& c) {
    fillR(box, 13 * g_dpi, C.nav);
    strokeR(box, 13 * g_dpi, C.alt);
    icon(Ic::Lock, box.left + 16 * g_dpi, (box.top + box.bottom - 18 * g_dpi) / 2, 18 * g_dpi, C.textMuted);
    txt(c.kind == CH_DM ? W(profileOf(c.peer).refusal) // that account doesn't exist any more
        : c.ro          ? L"This is an announcement channel. Only staff can post here."
                        : L"You don't have permission to send messages in this channel.",
        {box.left + px(44), box.top, box.right - px(6), box.bottom}, F[FONT_SMALL], C.textMuted);
    return box.top;
}

// ---- above the field; each paint function returns the top of what it painted ----

// The first two bars end 12 pixels lower than their text, behind the rounded top of what is painted below them.

int paintPendingRequest(const RECT& box, long long peer) {
    RECT r{box.left, box.top - px(30), box.right, box.top + px(12)};
    fillR(r, 13 * g_dpi, C.nav);
    icon(Ic::Info, r.left + 14 * g_dpi, r.top + 7 * g_dpi, 16 * g_dpi, C.textMuted);
    txt(L"Sent as a message request - " + isolated(wname(peer)) + L" sees it once they accept.",
        {r.left + px(38), r.top, r.right - px(12), r.top + px(30)}, F[FONT_CAPTION], C.textMuted);
    return r.top;
}

std::wstring modeText() {
    // Editing is tested first, so it wins if a reply is set as well.
    if (g_editing || g_editsLast) return L"Editing message   Esc to cancel, Enter to save";
    static std::pair<long long, std::wstring> last; // kept, because the message may no longer be loaded
    // The stored name is used only if its id is still the one being replied to. If the message was
    // never found, the bar shows "Replying to" without a name, not the name from an earlier reply.
    if (const Msg* to = findMsg(g_replyTo)) last = {g_replyTo, to->pli ? W(to->pl) : wname(to->uid)};
    return L"Replying to " + (last.first == g_replyTo ? isolated(last.second) : L"");
}

int paintModeBar(const RECT& box, int top) {
    // Starts from `top`, not from the box, because the bar about the message request may lie in
    // between.
    RECT r{box.left, top - px(32), box.right, top + px(12)};
    fillR(r, 13 * g_dpi, soft(C.panel, C.accent, 0.1f));
    txt(modeText(), {r.left + px(14), r.top, r.right - px(46), r.top + px(32)}, F[FONT_CAPTION], ink(C.accentHover));
    int x = r.right - px(36);
    iconButton({x, r.top + px(3), x + px(26), r.top + px(29)}, Ic::X, cancelReplyOrEdit, false, 0, L"Cancel", 14);
    return r.top;
}

// `first`: the draft that a click resumes or discards; 0 if a click does nothing.
int paintWaiting(const RECT& box, int top, const std::wstring& text, long long first) {
    // Ends 42 from the right if there is a discard button, which begins at 36, so that the text
    // and its click area stay clear of it.
    const RECT r{box.left + px(34), top - px(24), box.right - px(first ? 42 : 12), top - px(2)};
    icon(Ic::Clock, box.left + 14 * g_dpi, r.top + 4 * g_dpi, 14 * g_dpi, C.textMuted);
    txt(text, r, F[FONT_CAPTION], first ? mix(C.textMuted, C.text, hovT(r)) : C.textMuted);
    if (!first) return r.top;
    hit(r, [first] {
        resumeInstead(first);
        g_focusField = FIELD_COMPOSER;
    });
    const auto discard = [first] { discardText(first); };
    iconButton({box.right - px(36), r.top, box.right - px(10), r.bottom}, Ic::X, discard, false, 0, L"Discard", 14);
    return r.top;
}

int paintUploadBar(const RECT& box, int top) {
    RECT r{box.left, top - px(70), box.right, top - px(8)};
    fillR(r, 13 * g_dpi, C.nav);
    strokeR(r, 13 * g_dpi, C.alt);
    icon(Ic::Upload, r.left + 16 * g_dpi, r.top + 12 * g_dpi, 18 * g_dpi, ink(C.accentHover));
    size_t count = g_up.text.files.size();
    // In bytes. After a lost connection, the current file begins again.
    long long total = 0, sent = g_recordsOutdated ? 0 : g_up.sent;
    // Files before the current one count in full, and the current one with what has been sent of
    // it. With files of 10, 30 and 60 bytes, index 1 and 15 bytes sent, that is 25 of 100, or 25%.
    for (size_t i = 0; i < count; i++) {
        const long long size = g_up.text.files[i].seen->size;
        total += size;
        if (i < g_up.index) sent += size;
    }
    // The total is 0 while no file has been examined, and dividing by it must be avoided.
    float done = total ? std::min(1.0f, float(sent) / float(total)) : 0;
    // Once all files are through, the index equals the count: the label changes to "Sending", and
    // the min below keeps the numbers at "3 of 3" instead of "4 of 3".
    std::wstring label = g_up.index < count ? L"Uploading " + isolated(g_up.text.files[g_up.index].name) : L"Sending";
    std::wstring numbers = L"  " + std::to_wstring(std::min(g_up.index + 1, count)) + L" of " + std::to_wstring(count) +
                           L"  -  " + std::to_wstring(int(done * 100)) + L"%";
    int x = r.left + px(44), end = r.right - px(56), nw = textSize(F[FONT_LABEL], numbers);
    // The numbers get their full width first, and a long file name has to do with what is left.
    int lw = std::min(textSize(F[FONT_LABEL], label), end - x - nw);
    txt(label, {x, r.top + px(8), x + lw + px(1), r.top + px(30)}, F[FONT_LABEL], C.text);
    txt(numbers, {x + lw, r.top + px(8), end + px(4), r.top + px(30)}, F[FONT_LABEL], C.textDim);
    int y = r.top + px(38);
    fillR({x, y, end, y + px(6)}, 3 * g_dpi, C.raised);
    // Never narrower than it is high, so that the rounded ends keep their shape at the first few
    // percent.
    if (done > 0) fillR({x, y, x + std::max(px(6), int((end - x) * done)), y + px(6)}, 3 * g_dpi, C.accent);
    int bx = r.right - px(44), by = r.top + px(15);
    iconButton({bx, by, bx + px(32), by + px(32)}, Ic::X, uploadCancel, false, 0, L"Cancel upload", 18);
    return r.top;
}

// These take a file's record, not its index: a file that can't be read disappears by itself, and the others move up.
void toggleSpoiler(const SeenFile* file) {
    for (PendingFile& f : g_pending)
        if (f.seen.get() == file) f.spoiler = !f.spoiler;
}
// An examination that is still running holds its own reference to the record, so it can finish
// after the file has been removed.
void removePending(const SeenFile* file) {
    std::erase_if(g_pending, [file](const PendingFile& f) { return f.seen.get() == file; });
}

void paintFilePreview(const RECT& r, const PendingFile& f) {
    Gdiplus::Bitmap* picture = f.seen->preview.get();
    if (isComing(f)) return shimmerBlock(r, 7 * g_dpi);
    fillR(r, 7 * g_dpi, C.nav);
    if (!picture)
        return icon(Ic::File, (r.left + r.right) / 2 - 14 * g_dpi, r.top + 22 * g_dpi, 28 * g_dpi, ink(C.accentHover));
    // Fits the whole picture into the view without enlarging it beyond the scale of the display.
    // At g_dpi 1, a picture of 160 by 80 in a view of 104 by 72 gets scale 0.65 and becomes 104 by
    // 52, with 10 left free above and below.
    float w = float(r.right - r.left), h = float(r.bottom - r.top), pw = float(picture->GetWidth()),
          ph = float(picture->GetHeight()), scale = std::min({w / pw, h / ph, g_dpi});
    Gdiplus::GraphicsPath shape;
    roundPath(shape, float(r.left), float(r.top), w, h, 7 * g_dpi);
    // The clip must be undone by the Restore below, or everything painted later in the frame would
    // be cut to this tile.
    auto state = g_g->Save();
    g_g->SetClip(&shape);
    g_g->DrawImage(picture,
                   Gdiplus::RectF(r.left + (w - pw * scale) / 2, r.top + (h - ph * scale) / 2, pw * scale, ph * scale));
    g_g->Restore(state);
    if (f.spoiler) fillR(r, 7 * g_dpi, C.bg, 210);
}

void paintFileTile(int x, int y, size_t i) {
    const PendingFile& f = g_pending[i];
    RECT tile{x, y, x + px(120), y + px(124)}, view{x + px(8), y + px(8), x + px(112), y + px(80)};
    fillR(tile, 10 * g_dpi, C.raised);
    strokeR(tile, 10 * g_dpi, C.border);
    paintFilePreview(view, f);
    if (f.spoiler) badge(view.left + px(6), view.top + px(6), L"SPOILER", AMBER);
    txt(f.name, {x + px(8), y + px(84), x + px(112), y + px(102)}, F[FONT_CAPTION], C.text);
    // The full name appears as a tip only if it doesn't fit the 104 that the line offers.
    if (textSize(F[FONT_CAPTION], f.name) > px(104)) tip(tile, f.name);
    // The size is 0 until the examination ends; an empty line is shown then, not a size of zero.
    txt(f.seen->size ? fmtSize(f.seen->size) : L"", {x + px(8), y + px(102), x + px(112), y + px(118)}, F[FONT_CAPTION],
        C.textMuted);

    // Rises 6 above the tile, which fits into the 8 that the strip leaves above each row.
    RECT pill{x + px(58), y - px(6), x + px(118), y + px(22)};
    fillR(pill, 8 * g_dpi, C.panel);
    strokeR(pill, 8 * g_dpi, C.border);
    auto half = [&](int dx) {
        return RECT{pill.left + px(float(dx)), pill.top + px(1), pill.left + px(float(dx)) + px(28), pill.top + px(27)};
    };
    // The pointer is only compared, never followed, so the file may have disappeared by the time
    // of the click.
    iconButton(
        half(2), f.spoiler ? Ic::EyeOff : Ic::Eye, [file = f.seen.get()] { toggleSpoiler(file); }, f.spoiler, 0,
        f.spoiler ? L"Remove spoiler" : L"Mark as spoiler", 15);
    iconButton(
        half(30), Ic::Trash2, [file = f.seen.get()] { removePending(file); }, false, ink(RED), L"Remove", 15);
}

int paintFileStrip(const RECT& box, int top) {
    const int COLUMN = px(130), ROW = px(132), MOST = 2; // at most two rows are visible
    const int AREA = SCROLL_FILES;
    // At least one column, even in a very narrow window, because the rows are computed by dividing
    // by this number.
    const int count = int(g_pending.size()), columns = std::max<int>((box.right - box.left - px(20)) / COLUMN, 1);
    // Rounds up: 5 files in 3 columns need (5 + 2) / 3 = 2 rows. The strip grows up to two rows
    // and scrolls from the third on.
    const int rows = (count + columns - 1) / columns, seen = std::min(rows, MOST);
    const RECT r{box.left, top - px(16) - seen * ROW, box.right, top - px(8)};
    fillR(r, 13 * g_dpi, C.nav);
    strokeR(r, 13 * g_dpi, C.alt);
    static int shown = 0; // number of files in the last frame: scrolls to those that were added since
    if (std::exchange(shown, count) < count) g_scroll[AREA] = g_scrollTo[AREA] = float(rows * ROW);
    scrollArea(r, AREA, (rows - seen) * ROW);
    const Clip clip(r);
    // Remembers how many click regions existed before the tiles, so that clipHits cuts only those
    // added by the loop and leaves the rest of the window alone.
    const size_t regions = g_ctx->hits.size();
    const bool blocked = std::exchange(g_hoverBlocked, !hovered(r)); // what is scrolled out of view has no hover
    // The scroll offset is rounded once for all tiles, so the gaps between them stay equal while
    // scrolling.
    for (int i = 0, y = r.top + px(8) - int(lroundf(g_scroll[AREA])); i < count; i++)
        paintFileTile(r.left + px(10) + i % columns * COLUMN, y + i / columns * ROW, size_t(i));
    g_hoverBlocked = blocked;
    clipHits(regions, r);
    return r.top;
}

// ---- the field and its buttons ----

void record(long long cid) {
    // During an upload a click on the microphone does nothing.
    if (uploadRuns()) return;
    startVoiceMessage(cid);
    repaint();
}

// Without permission the button is still painted and its tip tells why, but it gets no click
// region.
void gifButton(RECT r, long long cid, bool allowed) {
    COLORREF colour = mix(C.textMuted, C.text, hovT(r));
    RECT frame{r.left + px(4), r.top + px(8), r.left + px(32), r.top + px(26)};
    strokeR(frame, 5 * g_dpi, colour, 1.6f * g_dpi);
    txt(L"GIF", frame, F[FONT_TAG], colour, TEXT_CENTRE);
    tip(r, allowed ? L"Send a GIF" : L"You can't send GIFs in this channel");
    if (allowed) hit(r, [cid](const RECT& r) { openGifPanel(toScreen(r), cid); });
}

void sendButton(RECT r) {
    // Only affects the look. The click is registered even for an empty field, so sendComposer has
    // to cope with having nothing to send.
    bool hasContent = !ftext(FIELD_COMPOSER).empty() || !g_pending.empty();
    if (hasContent) fillR(r, 12 * g_dpi, mix(C.accent, C.accentHover, hovT(r)));
    icon(Ic::SendHorizontal, r.left + 11 * g_dpi, r.top + 10 * g_dpi, 18 * g_dpi,
         hasContent ? C.onAccent : C.textMuted);
    tip(r, L"Send");
    hit(r, sendComposer);
}

void paintField(const RECT& box, long long cid, bool dm) {
    bool files = canIn(cid, Perm::AttachFiles);
    // The text keeps clear of the buttons: 156 on the right, where the GIF button begins, and 60
    // on the left if there is an attach button, which ends at 46.
    field(FIELD_COMPOSER, box, sendComposer, C.raised, px(156), px(files ? 60 : 16));
    if (files) {
        RECT r{box.left + px(8), box.bottom - px(45), box.left + px(46), box.bottom - px(7)};
        fillR(r, 12 * g_dpi, C.hover);
        iconButton(
            r, Ic::Plus, [] { chooseFiles(addPendingFile); }, false, C.text, L"Attach files", 18);
    }
    gifButton(squareIn(box, 156, 42, 36, 34), cid, dm || canIn(cid, Perm::SendGifs));
    auto openEmojis = [](const RECT& button) { openEmojiPanel(toScreen(button), insertEmoji, L"Emoji"); };
    iconButton(squareIn(box, 118, 42, 34, 34), Ic::Smile, openEmojis, false, 0, L"Emoji", 18);
    // A voice message needs the right to attach files as well as its own. Otherwise the place of
    // the button stays empty and the others don't move.
    if (files && !g_editing && canIn(cid, Perm::SendVoiceMessages))
        iconButton(
            squareIn(box, 82, 42, 34, 34), Ic::Mic, [cid] { record(cid); }, false, 0, L"Record a voice message", 18);
    sendButton(squareIn(box, 48, 45, 40, 38));
}

// ---- recording ----

void paintLevels(int left, int right, int middle) {
    std::deque<float> levels;
    {
        // The lock is held only for the copy, so that slow painting can't hold up whoever adds
        // levels.
        std::lock_guard lock(g_vrec.mutex);
        levels = g_vrec.levels;
    }
    // One bar for every 5 of width, but at least 10, even if the text beside them leaves hardly
    // any room.
    int w = right - left, n = std::max(10, w / std::max(px(5), 1));
    float pitch = float(w) / float(n), barW = std::max(1.0f, pitch * 0.55f);
    for (int i = 0; i < n; i++) {
        // Aligns the newest level with the right edge. With 60 bars and 20 levels, `at` starts at
        // -40, so the first 40 bars have no level and get the minimum height. With more levels
        // than bars, the oldest are left out.
        int at = int(levels.size()) - n + i;
        float level = at < 0 ? 0 : levels[size_t(at)], h = std::max(level * 28, 2.0f) * g_dpi;
        fillRF(left + float(i) * pitch, middle - h / 2, barW, h, g_dpi, mix(C.textMuted, C.text, level));
    }
}

void paintRecording(const RECT& box) {
    const unsigned WARN_MS = 285000; // 15 seconds before the limit
    fillR(box, 13 * g_dpi, C.raised);
    strokeR(box, 13 * g_dpi, soft(C.raised, RED, 0.5f));
    int middle = box.bottom - px(25);
    auto square = [&](int x, int size) { return RECT{x, middle - size / 2, x + size, middle - size / 2 + size}; };
    iconButton(
        square(box.left + px(8), px(34)), Ic::Trash2, [] { finishVoiceMessage(false); }, false, ink(RED), L"Discard",
        18);
    // Swings between 0.1 and 1, so the product with 255 always fits into a BYTE and the dot never
    // vanishes completely.
    float pulse = 0.55f + 0.45f * sinf(float(GetTickCount() % 100000) / 260); // small numbers, for a precise float
    fillCircle(float(box.left + px(58)), float(middle), 5 * g_dpi, RED, BYTE(pulse * 255));
    // Unsigned subtraction stays correct when the tick count wraps around to 0. Before the
    // recorder runs, the clock shows zero.
    unsigned elapsed = g_vrec.running ? GetTickCount() - g_vrec.startTick : 0;
    txt(fmtClock(int(elapsed)), {box.left + px(70), middle - px(12), box.left + px(122), middle + px(12)},
        F[FONT_BODY_STRONG], elapsed > WARN_MS ? ink(AMBER) : C.text);
    int left = box.left + px(128);
    // If both apply, the muted microphone is mentioned, since it spoils the recording itself. The
    // levels then begin after the text.
    if (g_vrec.running && (g_vrec.muted || g_audio.forVoice)) {
        const std::wstring text = g_vrec.muted ? L"Your microphone is muted" : L"Your call can't hear you";
        const int end = left + textSize(F[FONT_SMALL], text);
        txt(text, {left, middle - px(12), end, middle + px(12)}, F[FONT_SMALL], C.textDim);
        left = end + px(12);
    }
    paintLevels(left, box.right - px(60), middle);
    RECT send = square(box.right - px(44), px(34));
    fillCircle((send.left + send.right) / 2.0f, float(middle), 17 * g_dpi, mix(C.accent, WHITE, 0.12f * hovT(send)));
    icon(Ic::SendHorizontal, send.left + 8 * g_dpi, send.top + 8 * g_dpi, 18 * g_dpi, C.onAccent);
    tip(send, L"Send voice message");
    hit(send, [] { finishVoiceMessage(true); });
    // The dot, the clock and the levels change without any input, so frames have to keep coming.
    g_animating = true;
}

// ---- under the field ----

void paintTyping(const RECT& box, const RECT& area, long long cid) {
    std::vector<std::wstring> names;
    auto typing = g_typing.find(cid);
    // The signed difference also works across a wrap of the tick count: with `until` 5 and the
    // count at 0xFFFFFFFB it is 10, so the person is still typing. Expired entries are skipped
    // here, not removed.
    if (typing != g_typing.end())
        for (auto& [uid, until] : typing->second)
            if (int(until - GetTickCount()) > 0 && uid != g_me.id) names.push_back(isolated(wname(uid)));
    if (names.empty()) return;
    // From three people on nobody is named, so the line can't outgrow its half of the width.
    std::wstring text = names.size() == 1   ? names[0] + L" is typing"
                        : names.size() == 2 ? names[0] + L" and " + names[1] + L" are typing"
                                            : L"Several people are typing";
    int y = (box.bottom + area.bottom) / 2;
    typingDots(box.left + px(4), y, C.textDim);
    txt(text, {box.left + px(30), box.bottom, (box.left + box.right) / 2 + px(30), area.bottom}, F[FONT_CAPTION],
        C.textDim);
}

// Shares the line under the field with the typing text, and keeps to the right half.
void paintSlowMode(const RECT& box, const RECT& area, const Channel& c) {
    if (!isSlow(c)) return;
    txt(L"Slowmode is on: one message every " + std::to_wstring(c.slow) + L"s",
        {(box.left + box.right) / 2, box.bottom, box.right, area.bottom}, F[FONT_CAPTION], C.textMuted, TEXT_RIGHT);
}

// The bottom is fixed, so the field grows upwards. With a line height of 20 at normal scale, one
// line gives 50 and is raised to 54, three give 90, and from eight lines on it stays at 190.
RECT fieldBox(const RECT& area) {
    int lines = std::clamp(int(SendMessageW(g_f[FIELD_COMPOSER].hwnd, EM_GETLINECOUNT, 0, 0)), 1, 8);
    int h = std::max(px(54), lines * lineHeight(F[FONT_BODY]) + px(30)), m = margin(area),
        bottom = area.bottom - px(BELOW);
    return {area.left + m, bottom - h, area.right - m, bottom};
}

// The field is about to disappear because the user may not write here for now. Gives the focus back when it returns,
// unless the user has chosen another field since.
void keepFocusForLater() {
    HWND focus = GetFocus(), composer = g_f[FIELD_COMPOSER].hwnd;
    // A negative g_focusField means that no field is waiting for the focus; a request for another
    // field is left as it is. Without any focus, as when another program is in front, nothing
    // changes, so an earlier request for the composer survives.
    if (focus == composer && g_focusField < 0) g_focusField = FIELD_COMPOSER;
    else if (focus && focus != composer && focus != g_hwnd && g_focusField == FIELD_COMPOSER) g_focusField = -1;
}

} // namespace

void paintComposer(RECT area, long long cid, int& top) {
    const Channel c = channelOf(cid);
    bool dm = c.kind == CH_DM;
    // A request must be answered before anything else, so this comes before the check of
    // permissions.
    if (dm && c.req == 1) {
        top = paintRequestBanner(area, cid, c.peer) - px(8);
        return;
    }
    RECT box = fieldBox(area);
    const Member& me = memberOf(c.gid, g_me.id);
    const long long now = serviceNow();
    const bool muted = c.gid && me.mu > now; // then no permission helps
    if (!mayWriteIn(cid)) {
        // Both branches end above the same gap of 8 that the normal case leaves, so the messages
        // keep their distance.
        top = (muted ? paintTimeout(area, me, now) : paintNoPermission(box, c)) - px(8);
        keepFocusForLater();
        return;
    }
    // Order matters from here on: each bar is placed on the one before it, so moving a call moves
    // the bar on the screen.
    int highest = box.top;
    if (dm && c.preq == 1) highest = paintPendingRequest(box, c.peer);
    if (g_replyTo || g_editing || g_editsLast) highest = paintModeBar(box, highest);
    // The progress takes the place of the file strip. An upload for another channel isn't shown
    // here.
    if (g_up.active && g_up.text.cid == cid) highest = paintUploadBar(box, highest);
    else if (!g_pending.empty()) highest = paintFileStrip(box, highest);
    long long first = 0;
    // No text can be resumed during a recording: if it was a reply, the voice message would become one instead.
    if (const std::wstring waits = whatWaits(cid, first); !waits.empty())
        highest = paintWaiting(box, highest, waits, g_vrecActive ? 0 : first);
    top = highest - px(8);

    g_vrecShown = g_vrecActive && !g_fieldsHidden; // not below a dialog
    if (g_vrecActive) paintRecording(box);
    else paintField(box, cid, dm);
    // Painted after the rest, so that the popups lie on top of it. The rectangles are copied,
    // because this function has returned by then, and g_fmtBubble is read only at that time.
    g_late.push_back([box, area] {
        paintCompletion(box);
        if (g_fmtBubble) paintFmtBubble(box, area);
    });
    paintTyping(box, area, cid);
    paintSlowMode(box, area, c);
}
