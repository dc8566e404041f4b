// The condition of an If or a While, as up to six comparisons under one "and" or "or".
#include "base/text.h"
#include "plugins/canvas/state.h"
#include "plugins/maker/box.h"
#include "plugins/maker/inspector/rows.h"
#include "plugins/program/editor/changes.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/editor/settings.h"
#include "plugins/program/text/language.h"
#include "plugins/server/cards.h"
#include "ui/ui.h"

namespace {

// What the operator compares: one to three operands, an amount or a role.
enum class Takes { One, Two, Three, Amount, Role };

// One row of the operator menu. The op is the text stored in PlCond::op, and takes decides which
// fields paintPart shows and which slots plConditionRow reports.
struct Operator {
    const char* op;
    const wchar_t* label;
    Takes takes;
    const wchar_t* hint = nullptr;

    // True when slot a holds the value under test. For an amount or a role, slot a holds the
    // number or the role itself, so its content can't be carried over between the two groups.
    bool hasSubject() const { return takes != Takes::Amount && takes != Takes::Role; }
};

// The order here is the order in the menu. The first row doubles as the fallback of operatorOf.
const Operator OPERATORS[] = {
    {"equals", L"is  (=)", Takes::Two},
    {"ne", L"is not  (≠)", Takes::Two},
    {"contains", L"contains", Takes::Two},
    {"starts", L"starts with", Takes::Two},
    {"ends", L"ends with", Takes::Two},
    {"gt", L"is more than  (>)", Takes::Two},
    {"lt", L"is less than  (<)", Takes::Two},
    {"ge", L"is at least  (≥)", Takes::Two},
    {"le", L"is at most  (≤)", Takes::Two},
    {"between", L"is between", Takes::Three, L"Numbers; both ends count (5 is between 1 and 5)."},
    {"empty", L"is empty", Takes::One},
    {"isnum", L"is a number", Takes::One},
    {"oneof", L"is one of  (a, b, c / a list)", Takes::Two,
     L"A list with commas, like: red, green, blue - or a list variable, like {var.names}"},
    {"hasrole", L"the person has a role", Takes::Role},
    {"chance", L"random chance", Takes::Amount},
    {"cooldown", L"cooldown is over", Takes::Amount,
     L"True when this event wasn't used in the last seconds - and then the cooldown starts. Put what should happen "
     L"inside, and a \"please wait\" reply under Otherwise."},
};

// An operator that isn't in the table shows as the first row, "is (=)". The result is always an
// element of OPERATORS, which offerOperators needs to work out its index.
const Operator& operatorOf(const PlCond& leaf) {
    auto found = std::ranges::find(OPERATORS, leaf.op, &Operator::op);
    return found == std::end(OPERATORS) ? OPERATORS[0] : *found;
}

// ---- edits ----

PlCond freshLeaf() { return {.a = "{message}"}; }

PlCond wrappedIn(const char* op, PlCond kid) { return {.op = op, .kids = {std::move(kid)}}; }

// Needs at least one kid. The kid is moved out first because it lives inside cond.kids, which the
// assignment replaces.
void replaceByKid(PlCond& cond) {
    PlCond kid = std::move(cond.kids[0]);
    cond = std::move(kid);
}

// One comparison of the selected block, with its "not", for a callback that runs later.
struct PartRef {
    // Counts from 0 in the order of plCondParts; the title shows it plus one.
    int row;
    PlBlockRef block = {};

    // Searches afresh on each call, since the tree may have changed between painting and the
    // click. Null when the block is gone, its condition is no longer simple or the row no longer
    // exists. Don't keep the pointer across an edit.
    PlCond* find() const {
        PlNode* node = block.find();
        if (!node || !plCondSimple(node->cond)) return nullptr;
        std::vector<PlCond*> parts = plCondParts(node->cond);
        return row < int(parts.size()) ? parts[size_t(row)] : nullptr;
    }
    void edit(const std::function<void(PlCond&)>& change) const {
        if (PlCond* part = find()) block.edit([&](PlNode&) { change(*part); });
    }
};

// Takes an existing "not" off instead of adding a second one, so two clicks give back the same
// comparison.
void toggleNot(PlCond& part) {
    if (part.op == "not") replaceByKid(part);
    else part = wrappedIn("not", part);
}

// Works on the list that holds the part, so it can't go through PartRef::edit, which hands out
// only the part itself.
void removePart(const PartRef& part) {
    clickOnce();
    PlNode* node = part.block.find();
    // A successful find() also proves that node isn't null. A lone comparison stays, as it is the
    // condition itself and not a kid in a list.
    if (!part.find() || plCondParts(node->cond).size() < 2) return;
    std::vector<PlCond>& kids = node->cond.kids;
    kids.erase(kids.begin() + part.row);
    // An "and" or "or" around one comparison is dissolved: removing row 0 from and(x, y) leaves
    // plain y.
    if (kids.size() == 1) replaceByKid(node->cond);
    plChanged();
}

void addPart(PlNode& block) {
    PlCond& cond = block.cond;
    // A lone comparison, with its "not" if it has one, becomes the first kid of a new "and": x
    // turns into and(x, new). An existing "or" stays an "or".
    if (cond.op != "and" && cond.op != "or") cond = wrappedIn("and", cond);
    cond.kids.push_back(freshLeaf());
    g_ped.focusField = plCondSlotA(int(cond.kids.size()) - 1);
}

// The starting value of slot a after a change of meaning. For a role it tries "role" first and
// falls back to "roles" when that gives nothing.
std::string firstOperandFor(const std::string& op) {
    if (op == "chance") return "50";
    if (op == "cooldown") return "30";
    if (op != "hasrole") return freshLeaf().a;
    std::string role = plFirstSet("role");
    return role.empty() ? plFirstSet("roles") : role;
}

// Going from "contains" to "starts with" keeps both operands. Going from "contains" to "random
// chance" sets a to 50 and empties b. The old operator is needed for this test, so leaf.op is
// written only afterwards.
void setOperator(PlCond& leaf, const Operator& to) {
    if (!operatorOf(leaf).hasSubject() || !to.hasSubject()) { // the operands mean something else then
        leaf.a = firstOperandFor(to.op);
        leaf.b.clear();
    }
    leaf.op = to.op;
    // Only an empty upper end gets an example. "Is more than 5" turned into "is between" keeps the
    // 5 and becomes 5 to 10.
    if (to.takes != Takes::Three || !leaf.c.empty()) return;
    if (leaf.b.empty()) leaf.b = "1"; // an example: between 1 and 10
    leaf.c = "10";
}

// current must be an element of OPERATORS and not a copy, because its distance from the start of
// the table gives the selected row.
void offerOperators(RECT box, const PartRef& part, const Operator& current) {
    std::vector<DdItem> rows;
    for (const Operator& o : OPERATORS) {
        // The action runs after this function has returned, so it holds a copy of the reference
        // and a pointer into the constant table. Going through plCondLeaf leaves a "not" around
        // the comparison in place.
        auto choose = [part, to = &o] { part.edit([&](PlCond& cond) { setOperator(plCondLeaf(cond), *to); }); };
        rows.push_back({.label = o.label, .action = choose});
    }
    openDropdown(std::move(rows), box, std::max<int>(box.right - box.left, px(230)), true, int(&current - OPERATORS));
}

// ---- one comparison ----

RECT cutLeft(RECT& r, int width, int gap) {
    // Shrinks r itself, so repeated calls lay out pieces from left to right and r ends up as what
    // remains.
    RECT piece{r.left, r.top, r.left + width, r.bottom};
    r.left = piece.right + gap;
    return piece;
}

void paintTitle(PlPage& page, const PartRef& ref, bool negated, bool several) {
    const RECT line = page.row(24, 6);
    txt(several ? L"Condition " + std::to_wstring(ref.row + 1) : L"Condition", line, F[FONT_LABEL], C.textDim);
    // Leaves room for the remove button, which is there only when there are several conditions.
    const int right = line.right - (several ? px(34) : 0);
    const RECT turn{right - px(52), line.top, right, line.bottom};
    chip(turn, L"not", negated, about(ref.row, [ref] { ref.edit(toggleNot); }));
    tip(turn, L"Turn this condition around");
    if (several)
        iconButton({line.right - px(28), line.top - px(2), line.right, line.bottom + px(2)}, Ic::X,
                   about(ref.row, [ref] { removePart(ref); }), false, C.textMuted, L"Remove this condition", 18);
}

// Returns the place for what follows the operator: beside it, or on a row of its own if there is too little room.
RECT paintOperator(PlPage& page, const PartRef& ref, const Operator& o) {
    RECT line = page.row(34, 6);
    const int wanted = std::max(textSize(F[FONT_BODY], o.label) + px(46), o.takes == Takes::Two ? px(126) : 0);
    const int following = o.takes == Takes::Three ? px(134) : px(90);
    // With one operand nothing follows, and a role picker gets a full row. The others share the
    // row only if both fit: 126 for the box plus 90 for the field needs a page at least 216 wide.
    const bool alone = o.takes == Takes::One || o.takes == Takes::Role || wanted + following > page.w;
    const RECT box = alone ? line : cutLeft(line, wanted, px(6));
    selectBox(box, o.label, about(ref.row, [ref, current = &o](const RECT& r) { offerOperators(r, ref, *current); }));
    // If the box stands alone and something follows, a second row is claimed. Otherwise line is
    // what cutLeft left over, or, for one operand, a value that paintPart ignores.
    return alone && o.takes != Takes::One ? page.row(34, 6) : line;
}

// The word takes 34 and the fields share the rest: a width of 234 gives 100, 34 and 100.
void paintRange(RECT r, int row) {
    const int word = px(34);
    plField(plCondSlotB(row), cutLeft(r, (r.right - r.left - word) / 2, 0));
    txt(L"and", cutLeft(r, word, 0), F[FONT_CAPTION], C.textMuted, TEXT_CENTRE);
    plField(plCondSlotC(row), r);
}

void paintAmount(RECT r, int row, const wchar_t* unit) {
    plField(plCondSlotA(row), cutLeft(r, r.right - r.left - textSize(F[FONT_SMALL], unit) - px(10), px(4)));
    txt(unit, r, F[FONT_SMALL], C.textMuted, TEXT_CENTRE);
}

void paintRole(RECT r, const PartRef& ref, const PlCond& leaf) {
    // The target is looked up again and must still be "hasrole". Otherwise a role could land in
    // slot a of a comparison that has since got another operator.
    plPickSetting(r, std::to_string(ref.row), leaf.a, {.type = "role", .withLists = true}, [ref] {
        PlCond* part = ref.find();
        return part && plCondLeaf(*part).op == "hasrole" ? &plCondLeaf(*part).a : nullptr;
    });
}

// A cooldown keeps its scope in slot b: "server" means everyone, anything else each person. That
// is why setOperator empties b when a cooldown is chosen or left.
void paintSharing(PlPage& page, const PartRef& ref, const PlCond& leaf) {
    segmented(page.row(32, 6), {L"For each person", L"For everyone"}, leaf.b == "server",
              [ref](int shared) { ref.edit([&](PlCond& part) { plCondLeaf(part).b = shared ? "server" : ""; }); });
}

void paintPart(PlPage& page, const PlCond& part, int row, bool several) {
    const PartRef ref{row};
    const PlCond& leaf = plCondLeaf(part);
    const Operator& o = operatorOf(leaf);
    // The frame is drawn at the end, once the height of the rows and the hint is known, so its top
    // is remembered here.
    const int top = page.y;
    page.y += px(8);
    paintTitle(page, ref, part.op == "not", several);
    if (o.hasSubject()) plField(plCondSlotA(row), page.row(34, 6));
    const RECT rest = paintOperator(page, ref, o);
    switch (o.takes) {
    case Takes::One: break;
    case Takes::Two: plField(plCondSlotB(row), rest); break;
    case Takes::Three: paintRange(rest, row); break;
    case Takes::Amount: paintAmount(rest, row, leaf.op == "chance" ? L"%" : L"sec"); break;
    case Takes::Role: paintRole(rest, ref, leaf); break;
    }
    if (leaf.op == "cooldown") paintSharing(page, ref, leaf);
    if (o.hint) page.y = plExplain(page.x, page.y, page.w, o.hint) - px(4);
    strokeR({page.x - px(8), top, page.x + page.w + px(8), page.y + px(2)}, 10 * g_dpi, mix(C.alt, C.border, 0.6f));
    page.y += px(10);
}

// ---- the whole ----

void paintParts(PlPage& page, const PlCond& cond) {
    const PlBlockRef block;
    const std::vector<const PlCond*> parts = plCondParts(cond);
    const int count = int(parts.size());
    // The switch overwrites the operator at the root. With a single comparison that would be the
    // comparison's own operator, so it is offered only from two on.
    if (count > 1)
        segmented(page.row(34, 10), {L"All are true (and)", L"Any is true (or)"}, cond.op == "or",
                  [block](int any) { block.edit([&](PlNode& node) { node.cond.op = any ? "or" : "and"; }); });
    for (int row = 0; row < count; row++) paintPart(page, *parts[size_t(row)], row, count > 1);
    if (count < PL_COND_ROWS)
        button(page.row(32, 10), count < 2 ? L"Add a second condition (and / or)" : L"Add another condition",
               BtnKind::Subtle, about(count, [block] { block.edit(addPart); }), Ic::Plus);
    else page.y += px(4);
}

// Shows a condition that doesn't fit the rows as text that can't be edited here. The button
// discards the whole tree for one fresh comparison.
void paintAsCode(PlPage& page, const PlCond& cond) {
    const std::wstring code = W(plCondText(cond));
    const int margin = px(10), height = measureTextH(code, F[FONT_MONO], page.w - 2 * margin);
    RECT card{page.x, page.y, page.x + page.w, page.y + height + 2 * margin};
    // Must come before card is narrowed to the text area below, as the next row starts under the
    // outer edge.
    page.y = card.bottom + px(8);
    fillR(card, 9 * g_dpi, C.nav);
    card = {card.left + margin, card.top + margin, card.right - margin, card.bottom};
    txt(code, card, F[FONT_MONO], C.text, DT_WORDBREAK);
    page.explain(L"This condition is more detailed than the block view shows - change it in Code mode, or start over "
                 L"with a simple one.");
    button(page.row(34, 12), L"Replace with a simple condition", BtnKind::Neutral,
           about("simple", [block = PlBlockRef()] { block.edit([](PlNode& node) { node.cond = freshLeaf(); }); }));
}

void plCondEditor(PlPage& page, const PlNode& block) {
    (plCondSimple(block.cond) ? paintParts : paintAsCode)(page, block.cond);
}

} // namespace

// Lists the text fields that paintPart will show, in the same order, so a change to its fields
// must be repeated here. A condition shown as code has none.
PlRow plConditionRow(const PlNode& block) {
    PlRow editor{plCondEditor};
    if (!plCondSimple(block.cond)) return editor;
    int row = 0;
    for (const PlCond* part : plCondParts(block.cond)) {
        const Takes takes = operatorOf(plCondLeaf(*part)).takes;
        // "Is between" gives a, b and c, while "random chance" gives only a. A role is picked
        // rather than typed, and the scope of a cooldown in b is a switch, so neither is listed.
        if (takes != Takes::Role) editor.boxes.push_back(plCondSlotA(row));
        if (takes == Takes::Two || takes == Takes::Three) editor.boxes.push_back(plCondSlotB(row));
        if (takes == Takes::Three) editor.boxes.push_back(plCondSlotC(row));
        row++;
    }
    return editor;
}
