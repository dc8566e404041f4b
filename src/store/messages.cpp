#include "store/messages.h"

#include "base/base64.h"
#include "base/text.h"
#include "platform/pictures.h"
#include "store/markup.h"
#include "store/plain.h"

std::map<long long, ChanState> g_chan;

static bool flag(const Rec& rec, const char* key) { return rg(rec, key) == "1"; }

// ---- computed once for each message, so that painters need not do it ----

// Returns the text without its first invite link, which is shown as a card below the message.
static std::wstring shownText(const std::string& content) {
    size_t at = 0, length = 0;
    std::string code;
    if (!inviteFind(content, at, length, code)) return W(content);
    return W(trim(content.substr(0, at) + content.substr(at + length)));
}

// True if the message answers me, or if its text shows a mention of me. "@Everyone" counts, too.
static bool mentionsMe(const Msg& m) {
    if (m.uid == g_me.id) return false;
    if (m.reply && m.ru == g_me.id) return true;
    if (m.content.find('@') == std::string::npos) return false;
    std::vector<RtRun> runs;
    int spoilers = 0;
    for (const RtBlock& block : rtBlocks(W(lowerAscii(m.content))))
        if (block.kind != RtBlock::Code) rtInline(block.text, 0, -1, spoilers, runs);
    const bool here = g_me.status != "offline" && g_me.status != "invisible"; // "@here" includes me
    return std::ranges::any_of(runs, [&](const RtRun& run) {
        if (!(run.flags & RtFlag::Mention)) return false;
        return run.id ? run.id == g_me.id : m.ev && (here || run.text == L"@everyone");
    });
}

// ---- lists inside a field: 0x1E ends a record, 0x1F separates its fields ----

static std::vector<Att> attachments(const std::string& text) {
    std::vector<Att> result;
    for (const std::string& record : splitOn(text, '\x1E')) {
        std::vector<std::string> f = splitOn(record, '\x1F');
        if (f.size() < 7) continue;
        Att a;
        a.fid = f[0];
        a.name = f[1];
        a.wname = withMarksShown(W(a.name));
        a.size = toI(f[2]);
        a.preview = f[3] == "1";
        a.w = (int)toI(f[4]);
        a.h = (int)toI(f[5]);
        a.spoiler = f[6] == "1";
        if (f.size() > 7) a.th = f[7];
        // The size is that of the stored picture, but it is shown upright.
        if (qv::cameraOrientation(fromBase64(a.th)) >= qv::SIDEWAYS) std::swap(a.w, a.h);
        result.push_back(std::move(a));
    }
    return result;
}

static std::vector<Reaction> reactions(const std::string& text) {
    std::vector<Reaction> result;
    for (const std::string& record : splitOn(text, '\x1E')) {
        std::vector<std::string> f = splitOn(record, '\x1F');
        if (f.size() < 2) continue;
        std::vector<long long> users = csvToIds(f[1]);
        if (!users.empty()) result.push_back({f[0], std::move(users)});
    }
    return result;
}

// ---- messages ----

Msg makeMsg(const Rec& rec) {
    Msg m;
    m.seenTick = GetTickCount();
    m.mid = toI(rg(rec, "mid"));
    m.uid = toI(rg(rec, "uid"));
    m.ts = toI(rg(rec, "ts"));
    m.cid = toI(rg(rec, "cid"));
    m.content = rg(rec, "content");
    m.text = shownText(m.content);
    m.edited = flag(rec, "edited");
    m.ev = flag(rec, "ev");
    m.pin = flag(rec, "pin");

    m.kind = (int)toI(rg(rec, "kind"));
    m.su = toI(rg(rec, "su"));
    if (m.kind && !m.su && !flag(rec, "sys")) std::swap(m.su, m.uid); // without "sys", X is the author of "X joined"

    m.pli = toI(rg(rec, "pli"));
    if (m.pli) {
        m.pl = rg(rec, "pl");
        m.plic = (int)toI(rg(rec, "plic"));
        m.plimg = rg(rec, "plimg");
        m.via = rg(rec, "via");
    }

    m.reply = toI(rg(rec, "reply"));
    m.ru = toI(rg(rec, "ru"));
    if (m.reply) m.replyText = messageLine(rg(rec, "rc")); // the answered text
    m.rd = flag(rec, "rd");
    m.ra = flag(rec, "ra");
    m.mentionsMe = mentionsMe(m);
    m.att = attachments(rg(rec, "att"));
    m.rx = reactions(rg(rec, "rx"));
    return m;
}

std::vector<Msg> parseMsgs(const std::vector<Rec>& records, size_t first) {
    std::vector<Msg> result;
    for (size_t i = first; i < records.size(); i++)
        if (records[i].count("mid")) result.push_back(makeMsg(records[i]));
    return result;
}
