// Every kind of block needs a row in many tables. This file comes first in its program, because later tests crash when
// the inspector has no field for an operand.
#include "base/text.h"
#include "plugin_program.h"
#include "plugins/canvas/colouring.h"
#include "plugins/canvas/sentences.h"
#include "plugins/canvas/snippets.h"
#include "plugins/maker/inspector/rows.h"
#include "plugins/maker/kinds.h"
#include "plugins/maker/panel.h"
#include "plugins/program/documents.h"
#include "plugins/program/editor/blocks.h"
#include "plugins/program/editor/operands.h"
#include "plugins/program/model/names.h"
#include "plugins/program/text/grammar.h"

namespace {

// Takes each kind of block through the steps of its life and reports every table that lacks a row
// for it. The test gathers the kinds, makes a new block of each and hands it to the checks, which
// all end in `table`. That one reads `kind` for its message, so `kind` must be set before any
// check. `operands` has to run before `inspector` and `service`, because it fills in the block
// that they examine. Failures do not stop the test, so that one run names as many missing rows as
// possible.
struct MakerBlocks : MakerPanel {
    std::string kind; // the kind whose rows are checked

    void table(const char* file, bool hasRow) {
        EXPECT_TRUE(hasRow) << "src/plugins/" << file << " has no row for \"" << kind << "\"";
    }

    void language(const PlStatement& form) {
        const std::string word(form.word), begin = form.secondWord.empty() ? word : word + " each";
        const std::vector<PlSpan> spans = plCodeSpans(W(word));
        // If the word is "stop", this compiles `stopx`, and the error has to suggest `'stop'?`.
        const std::string misspelt = Document::compiled("on join { " + word + "x }").err;
        table("program/model/names.cpp", plIsKeyword(word));
        table("program/text/compile_assignments.cpp", // it never suggests "for"
              word == "for" || misspelt.find("'" + word + "'?") != std::string::npos);
        table("canvas/colouring.cpp", spans.size() == 1 && spans[0].kind == PlSpan::Keyword);
        table("canvas/snippets.cpp", std::ranges::any_of(PL_SNIPS, [&](const PlSnip& snip) {
                  return std::string_view(snip.code).starts_with(begin);
              }));
    }

    // Every piece of the form must be reachable, either through a choice or through a text field
    // with the piece's key. A block without a form has no pieces to compare, so it only needs some
    // field.
    void inspector(const PlNode& block, const PlStatement* form) {
        using enum PlPiece::Type;
        const PlPiece::Type chosen[] = {None, Function, Channel, RoleOp, Role, Condition}; // these have no text field
        const std::vector<PlFld> boxes = plFields(block);
        const auto isReached = [&](const PlPiece& piece) {
            return std::ranges::count(chosen, piece.type) ||
                   std::ranges::count(boxes, std::string_view(piece.key), &PlFld::key);
        };
        const bool complete = form ? std::ranges::all_of(form->pieces, isReached) : !boxes.empty();
        table("program/editor/operands.cpp", complete);
        // Without its operands the block has already failed above, and a form whose first piece is
        // None has nothing to edit. Neither should be reported as a missing inspector form.
        if (!complete || (form && form->pieces[0].type == None)) return;
        table("maker/inspector/forms.cpp", !plFormOf(block).empty());
    }

    // Fills in the operands that a new block lacks, for the tables that are checked afterwards.
    void operands(PlNode& block, const PlStatement* form) {
        bool filled = true;
        // The segments are checked on a copy, before anything is filled in. A note is exempt: its
        // text may start out empty.
        for (const PlSeg& seg : plSegs(block))
            if (PlNode copy = block; seg.field >= 0 && kind != "note") filled &= !plOperandIn(copy, seg.field)->empty();
        for (const PlPiece& piece : form ? std::span(form->pieces) : std::span<const PlPiece>()) {
            if (piece.type == PlPiece::None || piece.type == PlPiece::Condition || piece.optional()) continue;
            std::string& operand = block.args[piece.key];
            // Judged before the next line fills the gap: the missing default is still reported,
            // while the later checks get a usable block.
            filled &= !operand.empty();
            if (operand.empty()) operand = "7"; // valid as a text, a name and a number
        }
        if (form && form->lists) {
            // Must be asked before the body is replaced, since afterwards there is always a child.
            // The single "stop" is what `service` looks for in the JSON and compares after
            // reading.
            filled &= plHasKids(block);
            block.body = {{"stop"}};
        }
        table("program/editor/blocks.cpp", filled);
    }

    void service(const PlNode& block) {
        const std::string json = plCodeJsonOf(g_ped.settings, {{"on", {{"on", "function"}}, {block}}});
        const PlNode read = Document::read(json).handlers.at(0).body.at(0);
        const auto isWritten = [&](const auto& operand) {
            // A role need not appear under its own key, so the writer is not blamed for it here;
            // reading it back still has to give the same value.
            return operand.first == "role" || json.find("\"" + operand.first + "\":") != std::string::npos;
        };
        const auto isRead = [&](const auto& operand) { return gv(read, operand.first) == operand.second; };
        const bool written = std::ranges::all_of(block.args, isWritten) &&
                             (block.body.empty() || json.find("\"stop\"") != std::string::npos);
        table("program/json/writer.cpp", written);
        // Passes when the writer has already failed, because the reader cannot restore what was
        // never written.
        table("program/json/reader.cpp",
              !written || (std::ranges::all_of(block.args, isRead) && read.body == block.body));

        const std::vector<std::string> abilities = standin::checkProgram(json).caps;
        receive("pl_checked", {Rec{{"caps", standin::joined(abilities, ",")}}});
        frame();
        // A program that needs no abilities may leave the list empty; otherwise the panel must no
        // longer say so.
        table("server/cards.cpp", abilities.empty() || !shows("Nothing yet"));
    }
};

} // namespace

TEST_F(MakerBlocks, EveryKindHasARowInEveryTable) {
    open("setting role vip \"VIP\"\nsetting roles colours \"Colours\"\non message {\n}\nfunction helper {\n}");
    g_ped.codeMode = true;
    frame();
    click("Can do");

    // Collects from both tables, so that a kind missing from one is still checked through the
    // other. The set keeps a kind with several statements from being checked repeatedly.
    std::set<std::string> kinds;
    for (const PlKind& known : PL_KINDS)
        if (!known.isEvent()) kinds.insert(known.key);
    for (const PlStatement& form : PL_STATEMENTS) {
        kind = form.kind;
        const bool known = plKindOf({kind});
        table("maker/kinds_table.cpp", known);
        if (!known) kinds.insert(kind);
    }
    for (const std::string& one : kinds) {
        kind = one;
        PlNode block = plNew(kind, "message");
        std::string code;
        plNodeText(block, code, 0);
        table("program/text/grammar.h", !code.empty());
        // The remaining checks are skipped for a block that has no text, so only the grammar is
        // reported.
        if (code.empty()) continue;
        const PlStatement* form = std::ranges::find(PL_STATEMENTS, block.kind, &PlStatement::kind);
        if (form == std::end(PL_STATEMENTS)) form = nullptr; // a statement that begins with a name
        if (form) language(*form);
        operands(block, form);
        inspector(block, form);
        table("canvas/sentences.cpp", !plEventLabel(block).empty());
        service(block);
    }
}
