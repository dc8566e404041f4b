// Compares docs/protocol.md with the sources. Reports what only one of them has, with the file.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <regex>
#include <sstream>

#include "base/text.h"
#include "modals/asked.h"
#include "modals/requests_table.h"
#include "store/records.h"

namespace {

using Words = std::set<std::string>;

void each(const std::string& text, const std::regex& what, const std::function<void(const std::smatch&)>& use) {
    for (std::sregex_iterator found(text.begin(), text.end(), what), end; found != end; ++found) use(*found);
}

std::string contentOf(const std::filesystem::path& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

// The document writes a packet or record as `type {field field}`. A type may have all fields of its line, because a
// request and its answer share one.
struct Document {
    std::map<std::string, Words> types;
    Words fields, names; // fields of all types; words without fields

    Document() {
        const std::regex type("`(\\w+) \\{"), braces("\\{([\\w ]+)\\}"), name("[`\"](\\w+)[`\"]");
        for (const std::string& line : splitOn(contentOf(QV_SOURCE "/docs/protocol.md"), '\n')) {
            Words here;
            each(line, braces, [&](auto& found) {
                for (const std::string& field : splitOn(found[1], ' ')) here.insert(field);
            });
            each(line, type, [&](auto& found) { types[found[1]].insert(here.begin(), here.end()); });
            each(line, name, [&](auto& found) { names.insert(found[1]); });
            fields.insert(here.begin(), here.end());
        }
    }
};

struct Protocol : testing::Test {
    const Document document;
    std::string file, text; // the source file that is being checked
    std::map<std::string, std::string> readers;

    void expectType(const std::string& type) {
        EXPECT_TRUE(document.types.contains(type)) << "protocol.md lacks the packet \"" << type << "\" of " << file;
    }
    // Without a type, the field may belong to any.
    void expectField(const std::string& type, const std::string& field) {
        const auto found = document.types.find(type);
        const Words& known = found == document.types.end() ? document.fields : found->second;
        EXPECT_TRUE(known.contains(field))
            << "protocol.md lacks the field \"" << field << "\" of \"" << type << "\" in " << file;
    }

    // Checks requests such as Pkt("pin").s("mid", mid), and fields that the same function sets later.
    void checkRequests() {
        static const std::regex step(
            "Pkt(?: \\w+)?[({]([^(){},;]*)|\\.s\\(\"(\\w+)\"|\\{\"(\\w+)\", std::to_string|\\n\\}"),
            quoted("\"(\\w+)\"");
        Words types{""};
        each(text, step, [&](auto& found) {
            if (found[2].matched || found[3].matched) {
                for (const std::string& type : types) expectField(type, found[2].matched ? found[2] : found[3]);
                return;
            }
            const std::string made = found[1];
            types.clear();
            each(made, quoted, [&](auto& type) { types.insert(type[1]); });
            for (const std::string& type : types) expectType(type);
            if (types.empty()) types = {""};
        });
    }

    void checkReader(const std::string& type, const std::string& function) {
        static const std::regex handsOn("\\b(\\w+)\\((?:p|rec)\\b");
        const std::string& body = readers[function];
        checkFields(type, body);
        each(body, handsOn, [&](auto& next) {
            if (next[1] != function && readers.contains(next[1])) checkReader(type, next[1]);
        });
    }
    void checkFields(const std::string& type, const std::string& code) {
        static const std::regex field("\\b(?:g|rg|num|flag|number|count|info|infoNumber)\\((?:[^\"();]*, )?\"(\\w+)\"");
        each(code, field, [&](auto& found) { expectField(type, found[1]); });
    }

    // Checks handlers such as p.type == "pins") onPins(p), and the fields that onPins reads.
    void checkAnswers() {
        static const std::regex head("(\\w+)\\((?:const )?(?:Pkt|Rec)& (?:p|rec)\\b[^;{}]*\\{\\n"),
            compared("\\bp\\.type == \"(\\w+)\""), handled("\"(\\w+)\"(?:\\)[\\s{]*|, )(\\w+)(?:\\((?:p|rec)\\)|\\})");
        readers.clear();
        each(text, head, [&](auto& found) {
            const size_t begin = size_t(found.position() + found.length());
            readers[found[1]] = text.substr(begin, text.find("\n}", begin) - begin);
        });
        each(text, compared, [&](auto& found) { expectType(found[1]); });
        each(text, handled, [&](auto& found) {
            if (readers.contains(found[2])) checkReader(found[1], found[2]);
        });
        if (readers.contains("makeMsg")) checkReader("msg", "makeMsg");
    }
};

} // namespace

TEST_F(Protocol, MatchesItsDocument) {
    const std::regex packetLike("[a-z0-9]+(_[a-z0-9]+)+");
    const Words ofTheDisk{"drafts.cpp", "lifecycle.cpp"}; // files whose records are only written to the disk
    Words all;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(QV_SOURCE "/src")) {
        if (!entry.is_regular_file()) continue;
        file = entry.path().filename();
        text = contentOf(entry.path());
        const std::vector<std::string> pieces = splitOn(text, '"'); // quoted texts, and the code between them
        all.insert(pieces.begin(), pieces.end());
        if (text.find("Rec") == text.npos && text.find("Pkt") == text.npos) continue;
        checkRequests();
        checkAnswers();
        if (!ofTheDisk.contains(file)) checkFields("", text);
        if (text.find("Pkt") == text.npos) continue;
        for (const std::string& word : pieces) // also finds types that are passed to another function
            if (std::regex_match(word, packetLike) && !document.fields.contains(word) && !document.names.contains(word))
                expectType(word);
    }
    for (const auto& [type, fields] : document.types) {
        EXPECT_TRUE(all.contains(type)) << "no source has the packet \"" << type << "\" of protocol.md";
        for (const std::string& field : fields)
            EXPECT_TRUE(all.contains(field)) << "no source has the field \"" << field << "\" of protocol.md";
    }
}

TEST_F(Protocol, AnswersHaveAHandler) {
    Words handled{"ok", "error"};
    const std::regex compared("\\btype == \"(\\w+)\"|case[^\\n]*\"(\\w+)\"|\\{\"(\\w+)\", on\\w+\\}");
    for (const char* folder : {"/src/app/packets", "/src/plugins/server"})
        for (const auto& entry : std::filesystem::recursive_directory_iterator(QV_SOURCE + std::string(folder)))
            each(contentOf(entry.path()), compared, [&](auto& found) {
                handled.insert(found[1].matched ? found[1] : found[2].matched ? found[2] : found[3]);
            });
    for (const RequestRow& row : REQUESTS)
        for (const std::string& answer : splitOn(std::string(row.answers), ' '))
            EXPECT_TRUE(answer.empty() || handled.contains(answer))
                << "nothing handles \"" << answer << "\", the answer to " << row.type;
}

// A request must wait for the answer that the document names, and for no other.
TEST_F(Protocol, DocumentedAnswersEndTheWaiting) {
    const Words others{"va", "sv", "sack", "pl_mine"}; // the document describes their answers differently
    const std::regex request("`(\\w+) \\{([\\w ]*)\\}"), answer("(?:^ |, or )(?:`(\\w+)|(-|ok))");
    // "-" means that nobody waits for an answer.
    const auto endsWith = [&](const Pkt& sent, const std::string& answers) {
        bool named = false, ends = true;
        each(answers, answer, [&](auto& told) {
            named = true;
            forgetRequests();
            noteRequest(sent);
            Awaited waits;
            waits = true;
            if (told[2] == "-" ? waits : told[2] == "ok" && !waits) ends = false;
            Pkt reply{told[1].matched ? told[1] : told[2], sent.records};
            reply.s("ctx", sent.type).s("uid", g_me.id);
            const Answering answering(reply);
            if (waits) ends = false;
        });
        return named && ends;
    };
    const std::string page = contentOf(QV_SOURCE "/docs/protocol.md");
    const size_t begin = page.find("## What the client asks"), end = page.find("\n## ", begin);
    size_t requests = 0;
    g_me = {}; // the user who signs in next has no requests
    for (const std::string& line : splitOn(page.substr(begin, end - begin), '\n')) {
        const std::vector<std::string> cells = splitOn(line, '|'); // the first cell is the text before the table
        if (cells.size() < 4) continue;
        const std::vector<std::string> answers = splitOn(cells[3], ';'); // one for the row, or one for each request
        each(cells[1], request, [&, i = 0u](auto& asked) mutable {
            Pkt sent(asked[1]);
            for (const std::string& field : splitOn(asked[2], ' ')) sent.s(field, 1);
            const bool own = i < answers.size() && endsWith(sent, answers[i]);
            EXPECT_TRUE(own || endsWith(sent, answers[0]) || others.contains(sent.type))
                << sent.type << " is not answered as protocol.md says:" << cells[3];
            i++;
            requests++;
        });
    }
    EXPECT_GT(requests, 100u);
    forgetRequests();
}
