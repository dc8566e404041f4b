/*
 * Turns a node into the sentence shown for it, as a row of words and boxes. plSegs() asks
 * wordingOf() for a wording, splits it at each | and turns every piece into a segment: plain
 * words, an operand's box from operandSeg(), or the segments of a condition. Boxes that belong to
 * an inspector field carry its number. A new kind of block needs an entry in a table here, and a
 * case in ownSeg() if one of its boxes needs a form of its own.
 */
#include "plugins/canvas/sentences.h"

#include "base/text.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/model/names.h"
#include "plugins/program/model/numbers.h"
#include "ui/text.h"
#include "ui/window.h"

using Segs = std::vector<PlSeg>;
using Wordings = std::map<std::string, const char*>; // their signs, such as = and #, are explained above eventWording()

// ---- boxes ----

std::wstring plOneLine(const std::string& text) {
    std::wstring line = W(text);
    std::ranges::replace(line, L'\n', L' ');
    return line;
}

// Doesn't cut one or two letters, because the ellipsis needs room, too.
static std::wstring cutAt(const std::wstring& text, size_t length) {
    // With a length of 32, a text of 34 letters stays whole, while one of 35 becomes 32 letters
    // and the ellipsis.
    return text.size() > length + 2 ? text.substr(0, length) + L"…" : text;
}

// Returns the name in an operand that is only "{var.NAME}" or "{set.NAME}", otherwise an empty text.
static std::string onlyFillIn(const std::string& operand, std::string_view opening) {
    // The first closing brace must also be the last character. "{var.score}" gives "score", but
    // "{var.a}{var.b}" is a mixture and gives an empty text, so it is shown as text.
    if (!operand.starts_with(opening) || operand.find('}') != operand.size() - 1) return "";
    return operand.substr(opening.size(), operand.size() - opening.size() - 1);
}

static PlSeg settingSeg(const std::string& key) { return {plSetLabel(key), PL_SEG_SETTING}; }

// Returns an operand as a number, a name, a setting or a text.
static PlSeg plValSeg(const std::string& operand) {
    // The order matters: the special forms are tried first, and what none of them recognises is
    // shown as text. That text is cut at 46 letters here, and at 32 when plSegText() prepares it
    // for a box.
    if (plIsNum(operand)) return {W(operand), PL_SEG_NUMBER};
    if (std::string word = plTemplateWord(operand); !word.empty()) return {W(word), PL_SEG_NAME};
    if (std::string name = onlyFillIn(operand, "{var."); !name.empty()) return {W(name), PL_SEG_NAME};
    if (std::string key = onlyFillIn(operand, "{set."); !key.empty()) return settingSeg(key);
    return {operand.empty() ? L"(empty)" : cutAt(plOneLine(operand), 46), PL_SEG_TEXT};
}

std::wstring plSegText(const PlSeg& box) { return cutAt(box.text, 32); }

// Boxes are measured with the shortened text of plSegText(), so whatever draws them has to use
// that text too. Words are measured in full, and a note is limited to 340 pixels before scaling.
int plSegW(const PlSeg& seg) {
    if (seg.kind == PL_SEG_WORD) return textSize(F[FONT_LABEL], seg.text);
    if (seg.kind == PL_SEG_NOTE) return std::min(textSize(F[FONT_SMALL], seg.text), px(340));
    return std::max(px(28), px(18) + textSize(F[FONT_SMALL], plSegText(seg)));
}

// Uses the largest unit that gives a whole number. Each unit is 60 times the one before it.
static std::wstring duration(const std::string& operand, const PlRange& range,
                             std::initializer_list<const wchar_t*> units) {
    // A count of 3600 with second, minute and hour becomes 60, then 1, and reads "1 hour". 90
    // stays "90 seconds", since it is no whole number of minutes. The loop stops at the last unit,
    // so 7200 with only second and minute reads "120 minutes".
    double count = plCount(operand, range);
    auto unit = units.begin();
    for (; unit + 1 != units.end() && count >= 60 && std::fmod(count, 60) == 0; ++unit) count /= 60;
    return W(plNumText(count, 10)) + L" " + *unit + (count == 1 ? L"" : L"s");
}

// ---- conditions ----

static const char* wordingOf(const Wordings& table, const std::string& key, const char* otherwise) {
    // A key that is not in the table gets the fallback, so each caller's fallback is also the
    // wording for operations its table leaves out.
    auto found = table.find(key);
    return found == table.end() ? otherwise : found->second;
}

// `row` is that of the comparison in the inspector; -1 if it can't be edited there.
static void plLeafSegs(const PlCond& cond, int row, Segs& out) {
    static const Wordings VERBS = {
        {"empty", "is empty"},
        {"isnum", "is a number"},
        {"between", "is between"},
        {"equals", "is"},
        {"ne", "is not"},
        {"gt", ">"},
        {"lt", "<"},
        {"ge", "≥"},
        {"le", "≤"},
        {"starts", "starts with"},
        {"ends", "ends with"},
        {"oneof", "is one of"},
    };
    auto word = [&](const char* text) { out.push_back({W(text)}); };
    auto box = [&](PlSeg seg, int slot) {
        // With a row of -1 the slot is ignored, and the box can't lead to a field.
        seg.field = row < 0 ? -1 : slot;
        out.push_back(std::move(seg));
    };
    // Here `a` is the key of a setting, not a value. Its box is added directly and so gets no
    // field number.
    if (cond.op == "hasrole") {
        word(plSetIsList(cond.a) ? "they have a role from" : "they have the role");
        out.push_back(settingSeg(cond.a));
    } else if (cond.op == "chance") {
        word("a");
        box({W(plCountText(cond.a, PL_CHANCE_PERCENT)) + L"%", PL_SEG_NUMBER}, plCondSlotA(row));
        word("chance");
    } else if (cond.op == "cooldown") {
        word(cond.b == "server" ? "nobody used it in the last" : "they didn't use it in the last");
        box({duration(cond.a, PL_COOLDOWN_SECONDS, {L"second", L"minute", L"hour"}), PL_SEG_NUMBER}, plCondSlotA(row));
    } else {
        box(plValSeg(cond.a), plCondSlotA(row));
        word(wordingOf(VERBS, cond.op, "contains"));
        // These two operators test a single operand; "between" is the only one that goes on to a
        // third.
        if (cond.op == "empty" || cond.op == "isnum") return;
        box(plValSeg(cond.b), plCondSlotB(row));
        if (cond.op != "between") return;
        word("and");
        box(plValSeg(cond.c), plCondSlotC(row));
    }
}

// Writes nested conditions recursively, with brackets around each inner group but not around the
// whole: an "and" of x with an "or" of y and z reads "x and (y or z)". Nothing in it gets a field
// number, because the leaves are written with row -1.
static void plCondSegsAny(const PlCond& cond, bool outermost, Segs& out) {
    if (cond.op == "and" || cond.op == "or") {
        if (!outermost) out.push_back({L"("});
        for (const PlCond& kid : cond.kids) {
            // Comparing addresses finds the first kid, so the operator stands only between two
            // kids.
            if (&kid != &cond.kids[0]) out.push_back({W(cond.op)});
            plCondSegsAny(kid, false, out);
        }
        if (!outermost) out.push_back({L")"});
    } else if (cond.op == "not") {
        out.push_back({L"not"});
        // A "not" that holds nothing yet is shown as the bare word.
        if (!cond.kids.empty()) plCondSegsAny(cond.kids[0], false, out);
    } else {
        plLeafSegs(cond, -1, out);
    }
}

static void plCondSegsOf(const PlCond& cond, Segs& out) {
    // Conditions that are not simple have no matching rows in the inspector, so they are written
    // without links to fields.
    if (!plCondSimple(cond)) return plCondSegsAny(cond, true, out);
    int row = 0;
    // Each part counts as one row, also when it is negated: the "not" becomes a word in front, and
    // the comparison inside keeps the row's number. The count has to follow the order of
    // plCondParts(), or boxes would point at the fields of another comparison.
    for (const PlCond* part : plCondParts(cond)) {
        if (row > 0) out.push_back({W(cond.op)});
        if (part->op == "not") out.push_back({L"not"});
        plLeafSegs(plCondLeaf(*part), row++, out);
    }
}

// ---- blocks ----

// A wording is a list of segments, separated by |. The first character tells when a segment is the box of an operand:
//   =  a value: see plValSeg()    $  a name    #  a list    '  a text as it is    @  a setting
//   !  a box that is particular to this kind of block: see ownSeg()
// ? is replaced by the condition, and everything else is words.

static std::string eventWording(const PlNode& node) {
    static const Wordings EVENTS = {
        {"command", "When someone uses|!name"},
        {"join", "When someone joins the server"},
        {"every", "Every|!minutes"},
        {"leave", "When someone leaves the server"},
        {"function", "Function|$name"},
    };
    std::string on = gv(node, "on");
    // Without an emoji, the box and the word "with" are left out, so that no empty box appears.
    if (on == "reaction") return gv(node, "emoji").empty() ? "When someone reacts" : "When someone reacts|with|'emoji";
    if (on != "message") return wordingOf(EVENTS, on, "");
    return std::string("When a message is sent in|") +
           (gv(node, "ch").empty() ? "any channel everyone can see" : "@ch");
}

static std::string roleWording(const PlNode& node, const std::string& op) {
    if (op == "clear") return "Remove every role in|@role";
    std::string verb = op == "remove" ? "Take away" : op == "toggle" ? "Switch on / off" : "Give";
    // If the setting is a list of roles, the sentence has to say whether all of them are meant or
    // the one whose name is given.
    if (!plSetIsList(gv(node, "role"))) return verb + " the role|@role";
    return verb + (gv(node, "name").empty() ? " every role in|@role" : " the role named|=name|from|@role");
}

static std::string listWording(const PlNode& node, const std::string& op) {
    static const Wordings OPS = {
        {"new", "Set|#name|to a list of|=a"},
        {"split", "Set|#name|to|=a|split at|=b"},
        {"add", "Add|=a|to|#name"},
        {"insert", "Insert|=a|at|=b|of|#name"},
        {"remove", "Remove item|=a|of|#name"},
        {"removeval", "Remove|=a|from|#name"},
        {"set", "Replace item|=a|of|#name|with|=b"},
        {"clear", "Empty|#name"},
        {"sort", "Sort|#name|A → Z"},
        {"sortdesc", "Sort|#name|Z → A"},
        {"shuffle", "Shuffle|#name"},
        {"reverse", "Turn|#name|around"},
        {"unique", "Remove repeats from|#name"},
        {"get", "Set|$into|to|item|=a|of|#name"},
        {"length", "Set|$into|to|the length of|#name"},
        {"index", "Set|$into|to|the position of|=a|in|#name"},
        {"random", "Set|$into|to|a random item of|#name"},
        {"join", "Set|$into|to|#name|joined with|=a"},
    };
    // An empty operand has a meaning of its own in these two operations, so words replace what
    // would be a box with "(empty)".
    if (op == "new" && gv(node, "a").empty()) return "Set|#name|to a list of|nothing (empty)";
    if (op == "split" && gv(node, "b").empty()) return "Set|#name|to|=a|split at|spaces";
    // The fallback describes adding up the list.
    return wordingOf(OPS, op, "Set|$into|to|the total of|#name");
}

static std::string mathWording(const PlNode& node, const std::string& op) {
    static const Wordings OPS = {
        {"rand", "a random number from|=a|to|=b"},
        {"min", "the smaller of|=a|and|=b"},
        {"max", "the bigger of|=a|and|=b"},
        {"round", "round|=a|to|=b|decimals"},
        {"abs", "the size of|=a|(no minus)"},
        {"floor", "=a|rounded down"},
        {"ceil", "=a|rounded up"},
        {"sqrt", "the square root of|=a"},
        {"pow", "=a|to the power of|=b"},
        {"*", "=a|×|=b"},
        {"/", "=a|÷|=b"},
    };
    // A variable that is its own first operand reads as a change: for `score` with "+" and 5 the
    // sentence is "Change score by 5". With "-" the minus sign is a separate word before the box,
    // so the operand itself stays as it was entered.
    if ((op == "+" || op == "-") && gv(node, "a") == plVarTemplate(gv(node, "name")))
        return op == "+" ? "Change|$name|by|=b" : "Change|$name|by|−|=b";
    // The fallback shows the operator itself through !op, which covers plus and minus on other
    // operands and any operation the table lacks.
    return std::string("Set|$name|to|") + wordingOf(OPS, op, "=a|!op|=b");
}

static std::string textWording(const PlNode& node, const std::string& op) {
    static const Wordings OPS = {
        {"upper", "=a|in CAPITALS"},
        {"lower", "=a|in lowercase"},
        {"length", "the length of|=a"},
        {"trim", "=a|without spaces around it"},
        {"word", "word|=b|of|=a"},
        {"replace", "=a|with|=b|replaced by|=c"},
        {"pick", "a random one of|=a"},
        {"count", "the number of words in|=a"},
        {"title", "=a|With Capital Letters"},
        {"sub", "=a|from letter|=b"},
        {"reverse", "=a|backwards"},
        {"find", "where|=b|is in|=a"},
        {"repeat", "=a|repeated|=b|times"},
    };
    // Here + is no sign of the wording language, so it appears as a word between the two joined
    // texts.
    std::string wording = std::string("Set|$name|to|") + wordingOf(OPS, op, "=a|+|=b");
    // The length is optional, and without it the sentence ends at the starting letter.
    return op == "sub" && !gv(node, "c").empty() ? wording + "|for|=c|letters" : wording;
}

static std::string wordingOf(const PlNode& node) {
    static const Wordings KINDS = {
        {"send", "Send|=text|to|@to"},
        {"reply", "Reply|=text"},
        {"react", "React with|'emoji"},
        {"delete", "Delete the message"},
        {"if", "If|?"},
        {"while", "Repeat while|?"},
        {"break", "Leave the loop"},
        {"for", "Count|$var|from|=from|to|=to"},
        {"foreach", "For each|$var|in|#list"},
        {"call", "Run the function|!name"},
        {"note", "!text"},
        {"repeat", "Repeat|!times|times"},
        {"wait", "Wait|!seconds"},
        {"stop", "Stop here"},
        {"var", "Set|$name|to|=value"},
        {"save", "Save|=value|as|=key"},
        {"load", "Load|=key|into|$name"},
        {"add", "Add|=by|to|=key|→|$name"},
        {"erase", "Erase|=key"},
    };
    const std::string& kind = node.kind;
    // Kinds whose sentence depends on their operands are handled before the table. The checks for
    // "send" and "add" must also come first, because both have a general entry in it. An unknown
    // kind gives an empty wording.
    if (kind == "on") return eventWording(node);
    if (kind == "role") return roleWording(node, gv(node, "op"));
    if (kind == "list") return listWording(node, gv(node, "op"));
    if (kind == "math") return mathWording(node, gv(node, "op"));
    if (kind == "text") return textWording(node, gv(node, "op"));
    if (kind == "send" && (gv(node, "to").empty() || gv(node, "to") == "here")) return "Send|=text|to|this channel";
    if (kind == "add" && gv(node, "name").empty()) return "Add|=by|to|=key";
    return wordingOf(KINDS, kind, "");
}

static PlSeg ownSeg(const std::string& kind, const std::string& key, const std::string& operand) {
    auto orElse = [&](const wchar_t* standIn) { return operand.empty() ? standIn : plOneLine(operand); };
    // Tested before the kind, because "minutes" belongs to a timed event, which is a node of kind
    // "on" as well. Below the command line, an interval of 5 would be shown as "/5".
    if (key == "minutes") return {duration(operand, PL_EVERY_MINUTES, {L"minute", L"hour"}), PL_SEG_NUMBER};
    if (key == "seconds") return {duration(operand, PL_WAIT_SECONDS, {L"second", L"minute"}), PL_SEG_NUMBER};
    if (kind == "on") return {L"/" + W(operand), PL_SEG_NAME}; // a command's name
    if (kind == "call") return {orElse(L"(pick one)"), PL_SEG_NAME};
    if (kind == "note") return {orElse(L"Note - click to write it"), PL_SEG_NOTE};
    if (kind == "repeat") return {W(plCountText(operand, PL_REPEAT_TIMES)), PL_SEG_NUMBER};
    // Of the wordings above, only the !op of a calculation gets here; it is shown as a plain word,
    // not as a box.
    return {W(operand)};
}

// `sign` stands before the key in a wording: the list above eventWording() explains them.
static PlSeg operandSeg(const PlNode& node, char sign, const std::string& key) {
    std::string operand = gv(node, key);
    switch (sign) {
    case '=': return plValSeg(operand);
    case '$': return {W(operand), PL_SEG_NAME};
    case '#': return {W(operand), PL_SEG_LIST};
    case '\'': return {W(operand), PL_SEG_TEXT};
    case '@': return settingSeg(operand);
    default: return ownSeg(node.kind, key, operand);
    }
}

Segs plSegs(const PlNode& node) {
    constexpr std::string_view SIGNS = "=$#'@!";
    std::vector<PlFld> fields = plFields(node);
    Segs segs;
    // For a variable `score` set to 5, "Set|$name|to|=value" gives the word "Set", a name box
    // "score", the word "to" and a number box "5".
    for (const std::string& piece : splitOn(wordingOf(node), '|')) {
        if (piece == "?") {
            // One piece may add many segments here, and these already have their field numbers
            // from the inspector's rows.
            plCondSegsOf(node.cond, segs);
        } else if (SIGNS.find(piece[0]) == SIGNS.npos) {
            // An empty piece also ends up here, since its first character is the terminating zero,
            // which is not among the signs.
            segs.push_back({W(piece)});
        } else {
            std::string key = piece.substr(1);
            // Added before the search, which writes to the last segment. An operand without an
            // inspector field keeps the number it was created with.
            segs.push_back(operandSeg(node, piece[0], key));
            for (const PlFld& field : fields)
                if (key == field.key) segs.back().field = field.fieldNo;
        }
    }
    return segs;
}

std::wstring plEventLabel(const PlNode& node) {
    std::wstring label;
    // Uses the segments' own text, not plSegText(), so a value can be longer here than in its box
    // on the canvas. A command `roll` gives "When someone uses /roll".
    for (const PlSeg& seg : plSegs(node)) label += (label.empty() ? L"" : L" ") + seg.text;
    return label;
}
