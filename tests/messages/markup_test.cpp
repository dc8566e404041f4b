// Markup, channel references, previews and emoji names: tables of cases, and texts made to take long.
#include <chrono>

#include "base/text.h"
#include "messages/composer/content.h"
#include "packets/support.h"
#include "store/chanrefs.h"
#include "store/markup.h"
#include "store/plain.h"

// A server with the text channels dev (12) and dev-chat (13), the voice room Lounge (14) and a category (15); two users
// besides me.
struct Texts : Store {
    // The entries go in after Store::SetUp(), so each test starts with the base fixture ready and
    // these ids present. The expected strings in the tables below use the same ids and names, so a
    // change here has to be made there too.
    void SetUp() override {
        Store::SetUp();
        // Every channel gets gid 7, the number the tests pass to chanNamesToTokens. The kind
        // matters as much as the name: dev and Lounge can be referenced, while the category Rooms
        // shows as "#----" when parsed from <#15>, and a typed "#Rooms" stays text.
        auto channel = [](long long id, const char* name, int kind) {
            g_channels[id].gid = 7;
            g_channels[id].name = name;
            g_channels[id].kind = kind;
        };
        channel(12, "dev", CH_TEXT);
        channel(13, "dev-chat", CH_TEXT);
        channel(14, "Lounge", CH_VOICE);
        channel(15, "Rooms", CH_CATEGORY);
        g_me.name = "mira";
        g_me.display = "Mira";
        // User 1 has the same names as g_me, and a mention of mira is expected to carry id 1.
        g_users[1].name = "mira";
        g_users[1].display = "Mira";
        // The name and the display name differ on purpose. "@tovi.k." has to match the name
        // without regard to case, keep the inner dot, leave the final dot outside and show
        // "@Tovi".
        g_users[2].name = "Tovi.K";
        g_users[2].display = "Tovi";
    }
};

// Describes a parsed message: blocks as "kind:", runs in brackets with the letters of their style.
static std::string parsed(const std::wstring& text) {
    // The position in this string is the bit number, so the order must follow RtFlag: bit 0 gives
    // b, bit 5 gives |, bit 13 gives #. The loop below reads 14 entries, so a new flag needs a
    // letter here and a higher limit there.
    static const char LETTERS[] = "biusc|L@123..#"; // by bit of RtFlag
    // Indexed directly by block.kind, so the order must match the kinds of RtBlock. A plain block
    // has the empty prefix.
    static const char* KINDS[] = {"", "code:", "quote:", "h1:", "h2:", "h3:", "bullet:"};
    std::string out;
    // Lives outside the loop because spoilers are numbered through the whole message. In "||a||
    // ||**b**||\n> ||c||" the quote's spoiler gets 2, not 0.
    int spoilers = 0;
    for (const RtBlock& block : rtBlocks(text)) {
        if (!out.empty()) out += " / ";
        out += KINDS[block.kind];
        // Code text is written as it is and never reaches rtInline, which is why "int *a*;" keeps
        // its stars in the expected result.
        if (block.kind == RtBlock::Code) {
            out += U(block.text);
            continue;
        }
        std::vector<RtRun> runs;
        rtInline(block.text, 0, -1, spoilers, runs);
        for (const RtRun& run : runs) {
            // Runs without style get no brackets, so two plain runs in a row look like one.
            // Boundaries between styled runs do show, as in "[b a ][bi b]".
            if (!run.flags) {
                out += U(run.text);
                continue;
            }
            // Bits are read from low to high, so the letters have a fixed order whichever mark was
            // outside: bold and italic together are always "bi". A spoiler number follows the
            // letters directly, then "=id", a space and the text, as in "[b|1 b]" or "[@=2
            // @Tovi]".
            out += '[';
            for (int bit = 0; bit < 14; bit++)
                if (run.flags >> bit & 1) out += LETTERS[bit];
            // Zero is the number of the first spoiler, so only a negative value means that the run
            // is in none.
            if (run.spoiler >= 0) out += std::to_string(run.spoiler);
            // An id of 0 is left out. That is how "[# #----]" shows an unknown channel and "[@
            // @everyone]" a mention that belongs to no single user.
            if (run.id) out += "=" + std::to_string(run.id);
            out += ' ' + U(run.text) + ']';
        }
    }
    return out;
}

// Compares the whole description, so a wrong boundary, style, id or spoiler number fails a case.
// Many cases expect the text back unchanged: marks without a partner, signs inside words, products
// such as 3*4*5, and faces. When a rule in the parser is loosened for one script or sign, these
// are the cases likely to break.
TEST_F(Texts, MarkupBecomesBlocksAndStyledRuns) {
    const struct {
        const wchar_t* text;
        const char* result;
    } CASES[] = {
        // Pairs and italics
        {L"a **b** c", "a [b b] c"},
        {L"h**ello world**", "h[b ello world]"},
        {L"**open", "**open"},
        {L"****", "[i **]"},
        // Lines, and signs in words
        {L"*****\nf***** Name: ______\n***", "*****\nf***** Name: ______\n***"},
        {L"Name: ___, __/__/____ und ____", "Name: ___, __/__/____ und ____"},
        {L"s***! f**k, f***ing sh*t. ab_c__d e__f", "s***! f**k, f***ing sh*t. ab_c__d e__f"},
        {L"*args, **kwargs", "*args, **kwargs"},
        {L"** and +* and ?*", "** and +* and ?*"},
        {L"5 €*, 10 €** (50%)*, 60%*", "5 €*, 10 €** (50%)*, 60%*"},
        {L"어제 *Star Wars*를 봤어요", "어제 [i Star Wars]를 봤어요"},
        {L"char** a, int** b, x**2 + y**2", "char** a, int** b, x**2 + y**2"},
        {L"un**glaub**lich ב**בית הספר** 이것은**매우 중요**합니다",
         "un[b glaub]lich ב[b בית הספר] 이것은[b 매우 중요]합니다"},
        {L"*a **b** c* **a *b*** *a **b***", "[i a ][bi b][i  c] [b a ][bi b] [i a ][bi b]"},
        {L"***both*** **a***b*", "[bi both] [b a][i b]"},
        {L"3*4*5, 5*3 und 4*2, 2**3 und 3**2", "3*4*5, 5*3 und 4*2, 2**3 und 3**2"},
        {L"__u__ ~~s~~ _i_ *i*", "[u u] [s s] [i i] [i i]"},
        {L"a_b_c", "a_b_c"},
        {L"_a_b", "_a_b"},
        {L"*a*b", "[i a]b"},
        {L"* a*", "bullet:a*"},
        {L"x * a* *b *", "x * a* *b *"},
        {L"**a __b__ c**", "[b a ][bu b][b  c]"},
        // Friendly signs, file names and faces
        {L"네~~ 감사합니다~~ はい~~またね~~ 네~~~~감사~~~~", "네~~ 감사합니다~~ はい~~またね~~ 네~~~~감사~~~~"},
        {L"A款~~199~~149，B款~~299~~249 *♪ ♪ la* *^^ so*", "A款~~199~~149，B款~~299~~249 [i ♪ ♪ la] [i ^^ so]"},
        {L"~~old~~ new (https://x.y/a)です", "[s old] new ([L https://x.y/a])です"},
        {L"wrong~~right~~ ~~틀림~~ ~~.env~~", "wrong[s right] [s 틀림] [s .env]"},
        {L"~~ $50 ~~ ~~ “Äh” ~~ ~~ 반가워 ~~ ~~ ~~", "[s  $50 ] [s  “Äh” ] ~~ 반가워 ~~ ~~ ~~"},
        {L"議事録_2024_最終版.xlsx หน้า_รายงาน_ใหม่ फ़ाइल_नाम_१", "議事録_2024_最終版.xlsx หน้า_รายงาน_ใหม่ फ़ाइल_नाम_१"},
        {L"ㅠ_ㅠ ㅠ__ㅠ ^_^ ・_・ >_< m(_ _)m", "ㅠ_ㅠ ㅠ__ㅠ ^_^ ・_・ >_< m(_ _)m"},
        {L"^__^ ^__^ ・_・ ・_・ >_< >_< m(__)m m(__)m", "^__^ ^__^ ・_・ ・_・ >_< >_< m(__)m m(__)m"},
        {L"네*^^*! 또*^^* (*´ω｀*) (*≧▽≦) (*_*)", "네*^^*! 또*^^* (*´ω｀*) (*≧▽≦) (*_*)"},
        {L"-*- -*- (*ﾟ▽ﾟ*) (*˘︶˘*) o(*￣▽￣*)o (*･ω･) (*･ω･)", "-*- -*- (*ﾟ▽ﾟ*) (*˘︶˘*) o(*￣▽￣*)o (*･ω･) (*･ω･)"},
        {L"김*수, 이*영", "김*수, 이*영"},
        {L"Leser*innen und Autor*innen, *alle* da", "Leser*innen und Autor*innen, [i alle] da"},
        {L"김** 님, 이** 님 王**，李**", "김** 님, 이** 님 王**，李**"},
        {L"김*수(010-****-1234) *문의: 010-****-1234", "김*수(010-****-1234) *문의: 010-****-1234"},
        {L"홍*동 님은 *정말* 좋아요 这是*非常**重要**的*事",
         "홍*동 님은 [i 정말] 좋아요 这是[i 非常][bi 重要][i 的]事"},
        {L"*Pflichtfeld. Mitarbeiter*innen bitte ausfüllen", "*Pflichtfeld. Mitarbeiter*innen bitte ausfüllen"},
        {L"*inkl. MwSt.\nJede*r", "*inkl. MwSt.\nJede*r"},
        {L"Jede*r und *alle Leser*innen hier*", "Jede*r und [i alle Leser*innen hier]"},
        {L"(´・ω・`) (´・ω・`) `a` (`・ω・´) ( ´∀`) `(´)`", "(´・ω・`) (´・ω・`) [c a] (`・ω・´) ( ´∀`) [c (´)]"},
        {L"*^ this* *“a b”* *❤️❤️* นี่*ใหม่*ครับ",
         "[i ^ this] [i “a b”] [i ❤️❤️] นี่[i ใหม่]ครับ"},
        {L"이건 *정말 중요*해요", "이건 [i 정말 중요]해요"},
        {L"これは**重要**です (*重要*) (_note_) *_both_* **_a_**",
         "これは[b 重要]です ([i 重要]) ([i note]) [i both] [bi a]"},
        // Code, escapes
        {L"`**x**` ``", "[c **x**] ``"},
        {L"\\*a\\* \\b \\<#12>", "*a* \\b <#12>"},
        {L"\u00AF\\\\\\_(x)_/\u00AF", "\u00AF\\_(x)_/\u00AF"},
        {L"\u00AF\\_(\u30C4)_/\u00AF", "\u00AF\\_(\u30C4)_/\u00AF"},
        {L"\\\\srv\\a C:\\Users\\_tmp_\\ \\\\*a*", "\\\\srv\\a C:\\Users\\_tmp_\\ \\[i a]"},
        // Spoilers, numbered through the whole message
        {L"||a|| ||**b**||\n> ||c||", "[|0 a] [b|1 b] / quote:[|2 c]"},
        {L"||||", "||||"},
        {L"||a||b||", "[|0 a]b||"},
        // Links
        {L"(https://x.y).", "([L https://x.y])."},
        {L"(https://x.y/B_(S)) https://x.y/(a)b).", "([L https://x.y/B_(S)]) [L https://x.y/(a)b])."},
        {L"\u201Ehttps://x.y/a\u201C [https://x.y/a] \u201Chttps://x.y/a\u2026\u201D http://[::1]",
         "\u201E[L https://x.y/a]\u201C [[L https://x.y/a]] \u201C[L https://x.y/a]\u2026\u201D [L http://[::1]]"},
        {L"**http://a.b/c_d_e**", "[bL http://a.b/c_d_e]"},
        {L"seehttps://x.y<", "see[L https://x.y]<"},
        {L"HTTP://x.y", "HTTP://x.y"},
        {L"看https://x.y/a，好 https://x.y/a很好 https://x.y/很好。好",
         "看[L https://x.y/a]，好 [L https://x.y/a]很好 [L https://x.y/很好]。好"},
        {L"https://x.y/a؟ https://x.y/a، https://x.y/a입니다 https://x.y/K리그_제2부 https://x.y/a\u00A0!",
         "[L https://x.y/a]؟ [L https://x.y/a]، [L https://x.y/a]입니다 [L https://x.y/K리그_제2부] [L "
         "https://x.y/a]\u00A0!"},
        {L"https://x.y/a،وشكراً «https://x.y/a»ו https://x.y/aได้เลย",
         "[L https://x.y/a]،وشكراً «[L https://x.y/a]»ו [L https://x.y/a]ได้เลย"},
        {L"\u2068https://x.y/a\u2069 https://x.y/a\u200E", "\u2068[L https://x.y/a]\u2069 [L https://x.y/a]\u200E"},
        // Channels and users
        {L"see <#12>.", "see [#=12 #dev]."},
        {L"<#14> <#15> <#99>", "[#=14 #Lounge] [# #----] [# #----]"},
        {L"@tovi.k. @MIRA", "[@=2 @Tovi]. [@=1 @Mira]"},
        {L"a@mira (@mira) \u4F60@mira", "a@mira ([@=1 @Mira]) \u4F60[@=1 @Mira]"},
        {L"hey...@mira @tovi.k/@mira x.y/@mira", "hey...[@=1 @Mira] [@=2 @Tovi]/[@=1 @Mira] x.y/@mira"},
        {L"ל-@mira a-@mira", "ל-[@=1 @Mira] a-@mira"},
        {L"@everyone @here @Here @nobody", "[@ @everyone] [@ @here] @Here @nobody"},
        // Blocks
        {L"", ""},
        {L"# a\n## b\n### c\n#### d\n#e", "h1:a / h2:b / h3:c / #### d\n#e"},
        {L"- a\n* b\n-c", "bullet:a / bullet:b / -c"},
        {L"> a\n> b\nc\n\nd", "quote:a\nb / c\n\nd"},
        {L"```cpp\nint *a*;\n```", "code:int *a*;"},
        {L"```c++17\nint a;\n```", "code:int a;"},
        {L"```two words\nb```c\nd", "code:two words\nb / c\nd"},
        {L"```ls\na.txt\n```", "code:ls\na.txt"},
        {L"```x``` y\n``````", "code:x / y / code:"},
        {L"```open\n**b**", "```open\n[b b]"},
    };
    // All cases share this one line, so the source text is added to the failure message to tell
    // which one failed. EXPECT lets the remaining cases run.
    for (const auto& c : CASES) EXPECT_EQ(parsed(c.text), c.result) << U(c.text);
}

// Results are thrown away; only the time and the return from each call matter. Most pieces open
// something that is never properly closed. If every opener searched to the end of the text, 100000
// stars would cost about 10000000000 steps.
TEST_F(Texts, HostileTextsTakeLinearTimeAndNoDeepRecursion) {
    std::wstring many[] = {L"*",   L"_",     L"~",     L"|",     L"`",    L">",       L"[",
                           L"]",   L"\"",    L"\\",    L"@",     L"#",    L"<#",      L"<#1",
                           L"*a ", L" *a",   L"_a ",   L"**a ",  L"||a ", L"*a_b",    L"**a__b~~c||d",
                           L"> ",  L"> a\n", L"```\n", L"```a ", L"`a``", L"http://", L"http://)",
                           L"@a ", L":",     L"/i/",   L"*a**",  L"**a*", L"é~~a",    L"^_",
                           L"(*^", L"é*é ",  L"é*é",   L"é**",   L"(´`",  L" *é*é",   L"é*é *"};
    for (const std::wstring& piece : many) {
        std::wstring text;
        while (text.size() < 100000) text += piece;
        // Started after the text is built, so the limit covers the four calls together with their
        // conversions by U. A steady clock cannot jump when the system time is changed.
        auto start = std::chrono::steady_clock::now();
        parsed(text);
        plainPreview(U(text));
        inviteCodeIn(U(text));
        // Server 7 has channels, so there are names to compare at each "#".
        chanNamesToTokens(7, text);
        std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
        // Quadratic time would be minutes here; linear time is far less even on a slow machine.
        EXPECT_LT(took.count(), 2) << U(piece);
    }
    // The piece has 3 characters, so 600000 characters hold 200000 openers.
    std::wstring nested;
    while (nested.size() < 600000) nested += L" *a";
    // Adds 200000 closing stars, one for each opener. A parser that called itself for every level
    // would need 200000 nested calls and could run out of stack. There is no expectation because
    // returning at all is the test.
    parsed(nested + std::wstring(nested.size() / 3, L'*'));
}

TEST_F(Texts, ChannelReferencesSurviveAnEdit) {
    EXPECT_EQ(chanTokensToNames(L"see <#12>."), L"see #dev.");
    // Copying dev makes 16 and 17 text channels of server 7 too, so only their names have to
    // change.
    g_channels[16] = g_channels[17] = g_channels[12];
    g_channels[16].name = "عام";
    g_channels[17].name = "कर";
    // A name counts only if it stands alone. "#devs" continues as another word, and so does dev
    // followed by the combining accent U+0301, while Japanese, Korean or Thai text may touch the
    // name directly. The case of letters must match, unlike in user mentions. Without the rule for
    // longer names, "#dev-chat" would become "<#12>-chat".
    const struct {
        const wchar_t* typed;
        const wchar_t* sent;
    } CASES[] = {
        {L"see #dev.", L"see <#12>."},
        {L"#dev-chat", L"<#13>"}, // the longer name wins
        {L"(#dev) #dev", L"(<#12>) <#12>"},
        {L"#devs x#dev #DEV", L"#devs x#dev #DEV"},
        {L"#Lounge #Rooms #----", L"<#14> #Rooms #----"},
        {L"今日は#devで話そう #dev、 #dev에서", L"今日は<#12>で話そう <#12>、 <#12>에서"},
        {L"هل رأيت #عام؟ ב-#dev #dev। ที่#devครับ", L"هل رأيت <#16>؟ ב-<#12> <#12>। ที่<#12>ครับ"},
        {L"#عامر #कर्म #dev\u0301 #devé", L"#عامر #कर्म #dev\u0301 #devé"}, // other words begin like these names
        {L"C#dev a/#dev é#dev a-#dev https://x.y/#dev", L"C#dev a/#dev é#dev a-#dev https://x.y/#dev"},
    };
    for (const auto& c : CASES) EXPECT_EQ(chanNamesToTokens(7, c.typed), c.sent) << U(c.typed);
    g_channels[11] = g_channels[14]; // a voice room with the name of a text channel
    g_channels[11].name = "dev";
    // Two channels are now called dev. The text channel must win although the voice room has the
    // lower id, so picking the first by id would wrongly give <#11>.
    EXPECT_EQ(chanNamesToTokens(7, L"#dev"), L"<#12>");
    // The channels set up here belong to server 7, so with 0 no name matches and the text comes
    // back unchanged.
    EXPECT_EQ(chanNamesToTokens(0, L"#dev"), L"#dev");

    // A value no token here can give, used to see that failed calls leave id alone. It is shared
    // by the whole loop and checked once afterwards.
    long long id = -1;
    // No digits, no closing bracket, a number of 21 digits that does not fit in 64 bits, a lone
    // bracket, and an empty text where position 0 is already the end. Each must return 0.
    for (const wchar_t* none : {L"<#>", L"<#12", L"<#123456789012345678901>", L"<", L""})
        EXPECT_EQ(chanTokenAt(none, 0, id), 0u) << U(none);
    EXPECT_EQ(id, -1);
    // The result is the length of the token, not its end: "<#0>" starts at 1 and has 4 characters,
    // while the end would be 5. Zero is accepted as an id, so callers must judge success by the
    // returned length.
    EXPECT_EQ(chanTokenAt(L"a<#0>", 1, id), 4u);
    EXPECT_EQ(id, 0);
}

// A code directly after a Latin letter or digit stays text, as in "a:joy:" or "10:100:20", but one
// may follow another code or Chinese text. Code spans, even across a line break, and code blocks
// are left alone, and replacing resumes right after the closing fence.
TEST_F(Texts, OnlySeparateShortCodesBecomeEmoji) {
    // A null pointer in sent means that the typed text must come back unchanged.
    const struct {
        const char *typed, *sent;
    } CASES[] = {
        {":joy: (:joy:) :nope:fire: :x :100:", "😂 (😂) :nope:fire: :x 💯"},
        {":joy::fire: 了解:joy: **:joy:**", "😂🔥 了解😂 **😂**"},
        {"root:x:0:0 std::map::iterator at 10:100:20 a:joy: :joy:b", nullptr},
        {"https://a.example/:key: `:x:` `a\n:x:`", nullptr},
        {"> # :x:\n> `:x:`\n```\n:x: :joy:\n``` :x:\n:x:", "> # ❌\n> `:x:`\n```\n:x: :joy:\n``` ❌\n❌"},
    };
    for (const auto& c : CASES) EXPECT_EQ(replaceShortCodes(c.typed), c.sent ? c.sent : c.typed);
}

TEST_F(Texts, FindsInvites) {
    // Forty letters are more than a code may have: the link and the code are expected to stop
    // after 32.
    const std::string web = SERVICE_WEB, many(40, 'a');
    // An empty code means that no invite may be found. Three characters are too few and four are
    // enough. A link's scheme and path may be in capitals, but the bare command may not, and it is
    // not recognised in the middle of a sentence. A slash after the code belongs to the link, a
    // query does not.
    const struct {
        std::string text, link, code;
    } CASES[] = {
        {"join https://www." + web + "/invite/Ab3dE9/ now", "https://www." + web + "/invite/Ab3dE9/", "Ab3dE9"},
        {"http://" + web + "/i/Ab3dE9?x", "http://" + web + "/i/Ab3dE9", "Ab3dE9"},
        {"HTTPS://" + web + "/INVITE/abcd", "HTTPS://" + web + "/INVITE/abcd", "abcd"},
        {web + "/i/" + many, web + "/i/" + many.substr(0, 32), many.substr(0, 32)},
        {"/invite good1", "/invite good1", "good1"},
        {"The bot knows /invite name", "", ""},
        {web + "/invite/abc", "", ""},
        {"/Invite abcd", "", ""},
    };
    for (const auto& c : CASES) {
        // Fresh zeros for each case. When nothing is found, substr(0, 0) gives the empty link the
        // table expects, so this also checks that a failed search reports no length. For "/invite
        // good1" the range is 0 and 13.
        size_t pos = 0, len = 0;
        std::string code;
        EXPECT_EQ(inviteFind(c.text, pos, len, code), !c.code.empty()) << c.text;
        EXPECT_EQ(c.text.substr(pos, len), c.link);
        EXPECT_EQ(code, c.code);
    }
}

TEST_F(Texts, RemovesMarkupFromPreviews) {
    // Line breaks become spaces, and a quote sign goes only at the start of a line: "> b > c"
    // leaves "b > c". Code loses its fence but keeps its stars. In lines with Hebrew, inserted
    // names stand between U+2068 and U+2069, so their Latin letters don't affect the direction of
    // the text around them. That is why "<#12> שלום" reads from right to left, but "Hi <#12> שלום"
    // from left to right.
    const struct {
        const char* text;
        const char* result;
    } CASES[] = {
        {"||a|| b ||c||", "[spoiler] b [spoiler]"},
        {"a||b", "a||b"},
        {"100 * 2 * 3", "100 * 2 * 3"},
        {"**a** _b_ ~~c~~ `d*`", "a b c d*"},
        {"a\n> b > c\n```\n*d*\n```", "a b > c *d*"},
        {"# t in <#12> and <#99>", "t in #dev and #----"},
        // The mark at the beginning tells in which direction the whole line is read.
        {"<#12> שלום", "\u200F\u2068#dev\u2069 שלום"},
        {"||a|| שלום", "\u200F\u2068[spoiler]\u2069 שלום"},
        {"Hi <#12> שלום", "\u200EHi \u2068#dev\u2069 שלום"},
    };
    for (const auto& c : CASES) EXPECT_EQ(plainPreview(c.text), c.result) << c.text;
    // A message that is nothing but a link to a GIF on this host is shown as a word instead of the
    // address.
    EXPECT_EQ(plainPreview("https://" + std::string(GIF_MEDIA_A) + "/cat.gif"), "GIF");
    EXPECT_EQ(messageLine("**a**"), L"a");
    // A text with only a line break counts as empty, and without a count the line speaks of one
    // attachment.
    EXPECT_EQ(messageLine("\n"), L"Sent an attachment");
    EXPECT_EQ(messageLine("", 2), L"Sent 2 files");
    // An explicit 0 must not fall back to the attachment wording, so the line stays empty.
    EXPECT_EQ(messageLine("", 0), L"") << "a plugin's card has no text";
}
