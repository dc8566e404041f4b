#include "messages/composer/complete.h"

#include <optional>

#include "base/text.h"
#include "messages/composer/content.h"
#include "messages/composer/emojipanel.h"
#include "messages/composer/emojis.h"
#include "messages/view/rows.h"
#include "net/session.h"
#include "people/presence.h"
#include "platform/reading.h"
#include "store/chanrefs.h"
#include "store/markup.h"
#include "store/order.h"
#include "store/people.h"
#include "store/permissions.h"
#include "store/records.h"
#include "store/screen.h"
#include "ui/ink.h"
#include "ui/ui.h"

std::map<long long, std::vector<Rec>> g_plCmds;
std::set<long long> g_plCmdsReq;
AcState g_ac;

namespace {

const size_t MOST_MEMBERS = 8, MOST_EMOJI = 8, MOST_CHANNELS = 10, MOST_COMMANDS = 10;

int g_dismissedAt = -1; // start of the word for which the user has pressed Escape, or -1

// True if the text has only letters, digits and characters of `more`. Vowels and tones of many scripts have no width.
bool hasOnly(const std::wstring& text, const wchar_t* more) {
    return std::ranges::all_of(text, [=](wchar_t c) { return iswalnum(wint_t(c)) || !wcwidth(c) || wcschr(more, c); });
}

// A Chinese character or a Korean syllable tells as much as two letters.
bool isSyllable(wchar_t c) {
    return (c >= 0x3400 && c < 0xA000) || (c >= 0xAC00 && c < 0xD7A4) || (c >= 0x20000 && c < 0x40000);
}

std::string searched(const std::wstring& text) { return U(qv::searched(text)); }

AcItem::Fit fitOf(const std::wstring& name, const std::wstring& query) {
    if (name.size() == query.size() && startsWithI(name, query)) return AcItem::Whole;
    return searched(name).starts_with(searched(query)) ? AcItem::Begins : AcItem::Inside;
}

void offerClosest(std::vector<AcItem> rows, size_t most) {
    std::ranges::stable_sort(rows, {}, &AcItem::fit);
    rows.resize(std::min(rows.size(), most));
    g_ac.rows = std::move(rows);
}

// ---- "/" ----

void offerCommands(long long gid, const std::wstring& query, bool typed) {
    if (!hasOnly(query, L"_-")) return;
    const bool again = typed && query.empty() && g_plCmdsReq.erase(-gid);
    if (g_net.state == NET_UP && (g_plCmdsReq.insert(gid).second || again)) g_net.send(Pkt("pl_cmds").s("gid", gid));
    g_ac.title = L"Plugin commands";
    auto commands = g_plCmds.find(gid);
    if (commands == g_plCmds.end()) return;
    std::vector<AcItem> rows;
    for (const Rec& r : commands->second) {
        std::wstring name = W(rg(r, "name")), desc = W(rg(r, "desc")), plugin = W(rg(r, "plugin"));
        if (name.empty() || !startsWithI(name, query)) continue;
        const std::wstring detail = desc.empty() ? plugin : desc + L"  \u2022  " + plugin;
        rows.push_back(
            {AcItem::Command, fitOf(name, query), toI(rg(r, "icon")), L"/" + name, detail, L"/" + name + L" "});
    }
    offerClosest(std::move(rows), MOST_COMMANDS);
}

// ---- "@" ----

struct Candidate {
    int score;
    std::string order; // the display name as it is searched
    long long uid;
    std::wstring display, name;
};

// Returns the text to search: the display name, which also decides the order, a zero, and the user name.
std::string searchedIn(long long uid) {
    const std::wstring name = usernameOf(uid);
    return name.empty() ? "" : searched(wname(uid)) + '\0' + searched(name);
}

PeopleInOrder& peopleByDisplay() {
    auto all = [] {
        std::vector<long long> ids = everybody();
        if (!g_users.count(g_me.id)) ids.push_back(g_me.id);
        return ids;
    };
    static PeopleInOrder people(all, searchedIn);
    return people;
}

// Exact matches come first, then people online. Each score keeps the first few, and all named like the last of these.
class MemberSearch {
public:
    explicit MemberSearch(const std::wstring& query) : query(query), folded(searched(query)) {}

    // `text`: see searchedIn(). `among`: the members of the server; null in a conversation.
    void consider(const std::string& text, long long uid, const std::map<long long, Member>* among) {
        if (text.empty() || text.find(folded) == text.npos) return; // empty for a deleted account
        const std::string_view display(text.c_str()), username = std::string_view(text).substr(display.size() + 1);
        int score = username == folded             ? NAME_IS
                    : display == folded            ? DISPLAY_IS
                    : username.starts_with(folded) ? NAME_BEGINS
                    : display.starts_with(folded)  ? DISPLAY_BEGINS
                                                   : CONTAINS;
        if (enough(score, display) || (among && !among->count(uid))) return;        // before the slower look-ups below
        if (score == CONTAINS && query.size() < 2 && !isSyllable(query[0])) return; // too many names contain a letter
        const std::string status = ustatus(uid);
        if (score > DISPLAY_IS && (status == "offline" || status == "invisible")) score += AWAY;
        if (enough(score, display)) return;
        taken[score].count++;
        taken[score].last = display;
        found.push_back({score, std::string(display), uid, wname(uid), usernameOf(uid)});
    }

    // A whole display name is not a whole match: only the user name works as a mention.
    static AcItem::Fit fit(int score) {
        return score == NAME_IS ? AcItem::Whole : score % AWAY == CONTAINS ? AcItem::Inside : AcItem::Begins;
    }

    std::vector<Candidate> found;

private:
    enum { NAME_IS, DISPLAY_IS, NAME_BEGINS, DISPLAY_BEGINS, CONTAINS, AWAY };
    struct Taken {
        size_t count = 0;
        std::string last;
    };
    bool enough(int score, std::string_view display) const {
        return taken[score].count >= MOST_MEMBERS && taken[score].last != display;
    }

    const std::wstring& query;
    std::string folded;
    Taken taken[2 * AWAY];
};

std::vector<Candidate> findMembers(const Channel& c, const std::wstring& query) {
    MemberSearch search(query);
    if (c.kind == CH_DM)
        for (long long uid : {c.peer, g_me.id}) search.consider(searchedIn(uid), uid, nullptr);
    else
        for (const auto& [text, uid] : peopleByDisplay().now()) search.consider(text, uid, &membersOf(c.gid));
    std::vector<Candidate>& found = search.found;
    size_t shown = std::min(found.size(), MOST_MEMBERS);
    std::partial_sort(found.begin(), found.begin() + long(shown), found.end(),
                      [](const Candidate& a, const Candidate& b) {
                          return std::tie(a.score, a.order, a.uid) < std::tie(b.score, b.order, b.uid);
                      });
    found.erase(found.begin() + long(shown), found.end());
    return std::move(found);
}

void offerMembers(const Channel& c, const std::wstring& query) {
    static std::vector<Candidate> found; // kept, because this is called in every frame
    static std::tuple<long long, long long, std::wstring, std::string, unsigned> foundFor;
    peopleByDisplay().now(); // updates the version, which doesn't count changes of my own status
    std::tuple now{c.gid, c.peer, query, ustatus(g_me.id), peopleByDisplay().version()};
    if (now != foundFor) found = findMembers(c, query);
    foundFor = std::move(now);
    if (!found.empty()) g_ac.rows.push_back({AcItem::Heading, AcItem::None, 0, L"Members"});
    for (const auto& [score, order, uid, display, name] : found)
        g_ac.rows.push_back({AcItem::Member, MemberSearch::fit(score), uid, display, L"@" + name, L"@" + name + L" "});
}

void offerEveryone(long long cid, const std::wstring& query) {
    if (isDm(cid) || !canIn(cid, Perm::MentionEveryone)) return;
    const auto everyone = fitOf(L"everyone", query), here = fitOf(L"here", query);
    if (std::min(everyone, here) > AcItem::Begins) return;
    g_ac.rows.push_back({AcItem::Heading, AcItem::None, 0, L"Notify everyone"});
    if (everyone <= AcItem::Begins)
        g_ac.rows.push_back(
            {AcItem::Everyone, everyone, 0, L"@everyone", L"Notifies everyone in this channel", L"@everyone "});
    if (here <= AcItem::Begins)
        g_ac.rows.push_back({AcItem::Everyone, here, 0, L"@here", L"Notifies everyone who's online", L"@here "});
}

// ---- ":" and "#" ----

void offerEmoji(const std::wstring& query) {
    if (query.size() < 2 || !hasOnly(query, L"_")) return;
    for (int i : emojiMatches(U(query), MOST_EMOJI)) {
        const std::wstring name = W(EMOJIS[i].name) + L":"; // ":joy" is incomplete, so Enter inserts the emoji
        g_ac.rows.push_back({AcItem::Emoji, fitOf(name, query), i, L":" + name, L"", W(EMOJIS[i].emoji) + L" "});
    }
    g_ac.title = L"Emoji matching";
}

void offerChannels(long long gid, const std::wstring& query) {
    std::vector<AcItem> rows;
    const std::string folded = searched(query);
    for (long long cid : orderedChannels(gid)) {
        const Channel& c = channelOf(cid);
        const std::wstring name = W(c.name);
        if ((c.kind != CH_TEXT && c.kind != CH_VOICE) || searched(name).find(folded) == std::string::npos) continue;
        const wchar_t* detail = c.kind == CH_VOICE ? L"Voice channel" : L"";
        rows.push_back({AcItem::Channel, fitOf(name, query), cid, name, detail, L"#" + name + L" "});
    }
    offerClosest(std::move(rows), MOST_CHANNELS);
    g_ac.title = L"Channels";
}

} // namespace

bool startsWithI(const std::wstring& text, const std::wstring& prefix) {
    return text.size() >= prefix.size() && _wcsnicmp(text.c_str(), prefix.c_str(), prefix.size()) == 0;
}

static bool same(const AcItem& a, const AcItem& b) { return a.insert == b.insert && a.id == b.id; }

// Keeps the user's choice until the key that inserts it, even if new data reorders the rows or removes the chosen one.
static void keepChosen(const std::vector<AcItem>& before) {
    const AcItem& chosen = before[size_t(g_ac.sel)];
    auto now = std::ranges::find_if(g_ac.rows, [&](const AcItem& item) { return same(item, chosen); });
    if (now == g_ac.rows.end())
        now = g_ac.rows.insert(g_ac.rows.begin() + std::min(g_ac.sel, int(g_ac.rows.size())), chosen);
    g_ac.sel = int(now - g_ac.rows.begin());
}

static void chooseClosest() {
    g_ac.sel = int(std::ranges::min_element(g_ac.rows, {}, &AcItem::fit) - g_ac.rows.begin());
    g_ac.picked = false;
}

// Returns the caret's position in the composer. No value if the user types elsewhere or has selected something.
static std::optional<size_t> caretIn(const std::wstring& text) {
    HWND control = g_f[FIELD_COMPOSER].hwnd;
    DWORD from = 0, to = 0;
    SendMessageW(control, EM_GETSEL, WPARAM(&from), LPARAM(&to));
    if (GetFocus() != control || from != to || to > text.size()) return {};
    return to;
}

static size_t startOfWord(const std::wstring& text, size_t caret) {
    size_t start = caret;
    while (start > 0 && !iswspace(wint_t(text[start - 1]))) start--;
    // In many scripts a name may follow a word without a space. In e-mail addresses, "@" follows an ASCII character.
    const size_t sign = caret > start ? text.find_last_of(L"@＠#＃", caret - 1) : text.npos;
    const bool joined = sign != text.npos && sign > start && nameJoins(text, sign) && !rtVerbatim(text)[sign];
    return joined ? sign : start;
}

static std::wstring g_afterWord; // the text after the caret when the word was begun: not a part of the word

static bool isInsideWord(const std::wstring& text, size_t caret) {
    const size_t next = text.find_first_not_of(L"_-.", caret);
    return next != text.npos && iswalnum(wint_t(text[next])) && text.substr(caret) != g_afterWord;
}

// Fills the list for a word that begins with `trigger`.
static void offerRows(wchar_t trigger, const std::wstring& query, bool beginsMessage, bool typed) {
    const auto channel = g_channels.find(g_selChan);
    if (channel == g_channels.end()) return;
    const Channel& c = channel->second;
    if (trigger == L'/' && beginsMessage && c.kind != CH_DM) offerCommands(c.gid, query, typed);
    if ((trigger == L'@' || trigger == L'＠') && hasOnly(query, L"_.")) { // Japanese keyboards write the wide signs
        offerMembers(c, query);
        offerEveryone(g_selChan, query);
        g_ac.title = L"Mention";
    }
    if (trigger == L':') offerEmoji(query);
    if ((trigger == L'#' || trigger == L'＃') && c.kind != CH_DM) offerChannels(c.gid, query);
}

void acCompute() {
    const std::vector<AcItem> before = std::exchange(g_ac.rows, {});
    const std::wstring text = ftext(FIELD_COMPOSER), last = std::exchange(g_ac.typed, text);
    const std::optional<size_t> caret = caretIn(text);
    if (!caret) return;
    const size_t end = *caret, start = startOfWord(text, end);
    const bool typed = text != last, justBegun = text.size() > last.size() && start + 1 == end;
    if (justBegun) g_afterWord = text.substr(end);
    if (isInsideWord(text, end)) return;
    if (int(start) != g_dismissedAt || start == end) g_dismissedAt = -1; // another word, or the word was deleted
    if (start == end || g_dismissedAt >= 0) return;
    offerRows(text[start], text.substr(start + 1, end - start - 1), start == 0, typed);
    if (g_ac.rows.empty()) return;

    const bool sameWord = g_ac.start == int(start) && g_ac.end == int(end);
    g_ac.start = int(start);
    g_ac.end = int(end);
    // The pointer must move before it selects one of the new rows.
    if (!std::ranges::equal(g_ac.rows, before, same)) g_ac.pointerAtKey = g_mainCtx.mouse;
    if (typed || !sameWord || before.empty()) chooseClosest();
    else keepChosen(before);
}

void acMove(int step) {
    int n = int(g_ac.rows.size()), at = g_ac.sel;
    g_ac.pointerAtKey = g_mainCtx.mouse;
    for (int i = 0; i < n; i++) {
        at = ((at + step) % n + n) % n;
        if (g_ac.rows[size_t(at)].kind == AcItem::Heading) continue;
        g_ac.sel = at;
        g_ac.picked = true;
        repaint();
        return;
    }
}

static void apply(const AcItem item) { // a copy, because changing the text rebuilds the list
    if (item.kind == AcItem::Emoji) noteEmoji(EMOJIS[item.id].emoji);
    HWND control = g_f[FIELD_COMPOSER].hwnd;
    // Replaces a space after the word, too, because the inserted text ends with one.
    const bool blank = size_t(g_ac.end) < g_ac.typed.size() && g_ac.typed[size_t(g_ac.end)] == L' ';
    SendMessageW(control, EM_SETSEL, WPARAM(g_ac.start), g_ac.end + blank);
    if (item.kind == AcItem::Channel) insertChannel(item.id);
    else SendMessageW(control, EM_REPLACESEL, TRUE, LPARAM(item.insert.c_str()));
    g_ac.rows.clear();
    g_ac.sel = 0;
    repaint();
}

static std::wstring word() { return g_ac.typed.substr(size_t(g_ac.start), size_t(g_ac.end - g_ac.start)); }

// True if the word works as it is: a whole name, perhaps followed by a full stop, also of a friend outside this server.
// With a wide sign or another accent it finds the name, but means nothing in a message.
static bool isComplete() {
    const std::wstring typed = word();
    // In a message, a user name also works in capitals, but not with "İ". The others must be written exactly.
    const auto works = [&](const AcItem& row) {
        const bool exact = row.kind == AcItem::Channel || row.kind == AcItem::Everyone;
        const auto read = [=](const std::wstring& text) { return exact ? U(text) : lowerAscii(U(text)); };
        return row.fit == AcItem::Whole && read(row.insert).starts_with(read(typed));
    };
    std::string name = lowerAscii(U(typed));
    name.resize(name.find_last_not_of('.') + 1);
    const long long uid = name.starts_with('@') ? userNamed(name.substr(1)) : 0;
    return (uid && (friendOf(uid) == "friend" || membersOf(channelOf(g_selChan).gid).count(uid))) ||
           name == "@" + g_me.name || std::ranges::any_of(g_ac.rows, works);
}

// Enter normally sends the message. It inserts a row only if that was chosen with the arrow keys, or completes a name
// that is only partly typed. It doesn't replace a complete name, unless the next word follows without a space.
// User names are ASCII, so "@" with other letters is no mention yet: then they may also stand inside the name.
static bool enterInserts() {
    const bool apart = size_t(g_ac.end) == g_ac.typed.size() || !iswalnum(wint_t(g_ac.typed[size_t(g_ac.end)]));
    if (g_ac.picked || (apart && isComplete())) return g_ac.picked;
    const std::wstring typed = word();
    const auto isLetter = [](wchar_t c) { return iswalpha(wint_t(qv::asciiOf(c))) != 0; }; // not a digit of any script
    const auto letters = std::ranges::count_if(typed, isLetter) + std::ranges::count_if(typed, isSyllable);
    const AcItem& row = g_ac.rows[size_t(g_ac.sel)];
    const bool meansNothing =
        row.kind == AcItem::Member && std::ranges::any_of(typed, [&](wchar_t c) { return c > 0x7F && isLetter(c); });
    return letters >= 2 && (row.fit <= AcItem::Begins || meansNothing);
}

bool acApply(bool byEnter) {
    acCompute(); // the caret may have moved since the last frame
    if (g_ac.rows.empty() || (byEnter && !enterInserts())) return false;
    apply(g_ac.rows[size_t(g_ac.sel)]);
    return true;
}

void acDismiss() {
    g_dismissedAt = g_ac.rows.empty() ? -1 : g_ac.start;
    g_ac.rows.clear();
    repaint();
}

// ---- painting ----

namespace {

const int ROW = 38, HEADING = 26;

int heightOf(const AcItem& item) { return px(item.kind == AcItem::Heading ? HEADING : ROW); }

int topOf(int row) { // relative to the first row
    int y = 0;
    for (int i = 0; i < row; i++) y += heightOf(g_ac.rows[size_t(i)]);
    return y;
}

void paintFigure(const AcItem& item, const RECT& r, COLORREF ground) {
    int middle = (r.top + r.bottom) / 2;
    float cx = r.left + 20 * g_dpi;
    auto disc = [&](COLORREF colour, float tint, Ic glyph, COLORREF sign) {
        COLORREF tinted = soft(C.panel, colour, tint);
        fillCircle(cx, float(middle), 13 * g_dpi, tinted);
        icon(glyph, cx - 8 * g_dpi, middle - 8 * g_dpi, 16 * g_dpi, ink(sign, tinted));
    };
    switch (item.kind) {
    case AcItem::Emoji: drawEmoji(EMOJIS[item.id].emoji, r.left + px(8), middle - px(12), px(24)); break;
    case AcItem::Member:
        avatar(r.left + px(7), middle - px(13), px(26), item.id, item.label, ustatus(item.id), ground);
        break;
    case AcItem::Everyone: disc(AMBER, 0.2f, Ic::Users, AMBER); break;
    case AcItem::Channel:
        icon(item.detail.empty() ? Ic::Hash : Ic::Volume2, r.left + 11 * g_dpi, middle - 9 * g_dpi, 18 * g_dpi,
             C.textDim);
        break;
    case AcItem::Command:
        disc(C.accent, 0.25f, PL_ICONS[std::clamp<long long>(item.id, 0, PL_ICON_COUNT - 1)], C.accentHover);
        break;
    default: break;
    }
}

bool pointerSelects() {
    const POINT& p = g_ac.pointerAtKey;
    const int near = px(8);                                            // typing may shake the mouse
    return !hovered({p.x - near, p.y - near, p.x + near, p.y + near}); // also repaints when the pointer leaves
}

void paintHeading(int i, const RECT& r) {
    int left = r.left + px(8), right = r.right - px(8);
    if (i) hline(left - px(2), right + px(2), r.top + px(4), C.alt);
    txt(g_ac.rows[size_t(i)].label, {left, r.top + px(6), right, r.top + px(24)}, F[FONT_CAPTION], C.textMuted);
}

void paintChoice(int i, const RECT& r) {
    const AcItem& item = g_ac.rows[size_t(i)];
    bool on = g_ac.sel == i;
    COLORREF ground = on ? soft(C.panel, C.accent, 0.16f) : C.panel;
    if (on) fillR(r, 8 * g_dpi, ground);
    paintFigure(item, r, ground);
    int x = r.left + px(42), w = std::min(textSize(F[FONT_LABEL], item.label) + px(4), int(r.right - r.left) - px(60));
    txt(item.label, {x, r.top, x + w, r.bottom}, F[FONT_LABEL], on ? C.text : C.textDim);
    if (!item.detail.empty())
        txt(item.detail, {x + w + px(8), r.top, r.right - px(6), r.bottom}, F[FONT_CAPTION], C.textMuted);
    hit(r, about(item.insert + std::to_wstring(item.id), [item] {
            apply(item);
            g_focusField = FIELD_COMPOSER;
        }));
}

} // namespace

void paintCompletion(RECT box) {
    acCompute();
    if (g_ac.rows.empty()) return;
    int h = px(40), w = std::min(int(box.right - box.left), px(440));
    for (const AcItem& item : g_ac.rows) h += heightOf(item);
    h = std::min(h, std::max(px(120), int(box.top) - px(70)));
    RECT r{box.left, box.top - px(8) - h, box.left + w, box.top - px(8)};
    shadow(r, 12 * g_dpi, px(16), 90);
    fillR(r, 12 * g_dpi, C.panel);
    strokeR(r, 12 * g_dpi, C.border);
    hit(r);
    txt(g_ac.title, {r.left + px(14), r.top + px(8), r.left + px(214), r.top + px(28)}, F[FONT_SECTION], C.textMuted);
    txt(enterInserts() ? L"Tab or Enter to insert" : L"Tab to insert",
        {r.right - px(180), r.top + px(8), r.right - px(14), r.top + px(28)}, F[FONT_CAPTION], C.textMuted, TEXT_RIGHT);

    RECT list{r.left, r.top + px(30), r.right, r.bottom - px(4)};
    int view = list.bottom - list.top - px(2), count = int(g_ac.rows.size());
    g_ac.scroll = std::clamp(g_ac.scroll, std::max(0, topOf(g_ac.sel + 1) - view), topOf(g_ac.sel));
    auto rowAt = [&](int i) {
        int top = list.top + px(2) - g_ac.scroll;
        return RECT{r.left + px(6), top + topOf(i), r.right - px(6), top + topOf(i + 1) - px(2)};
    };
    if (hovered(list) && pointerSelects())
        for (int i = 0; i < count; i++)
            if (hovered(rowAt(i)) && g_ac.rows[size_t(i)].kind != AcItem::Heading && g_ac.sel != i) {
                g_ac.sel = i;
                g_ac.picked = false;
            }

    Clip clip(list);
    size_t regions = g_ctx->hits.size();
    for (int i = 0; i < count; i++)
        (g_ac.rows[size_t(i)].kind == AcItem::Heading ? paintHeading : paintChoice)(i, rowAt(i));
    clipHits(regions, list);
}
