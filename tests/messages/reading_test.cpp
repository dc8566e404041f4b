// Compares messages in every script with pango's own layout of the same text as one paragraph: each letter must have
// the same position, though bold words, links and emoji are separate pieces. Selecting a letter must copy it.
#include "base/text.h"
#include "messages/view/richtext.h"
#include "messages/view/select.h"
#include "packets/support.h"
#include "platform/internal.h"

namespace {

// Lays out each sample paragraph twice, once as a single pango layout and once as the chat's rich
// text pieces, and compares the two letter by letter. The samples are lists of parts, from which
// one type builds both the plain text for pango and the markup for the chat. The fixture installs
// the rich text as a shown message, so that points can be turned into selection positions. The
// test then walks through letters and pieces together, checks line and x, and drags over each
// letter that is wide enough to see that exactly this letter is copied.
struct Part {
    const char *text, *mark = ""; // "**" for bold, ":" for one emoji
};

struct Paragraph {
    const char* what;
    int width;
    std::vector<Part> parts;
};

const int WIDE = 2000;
// Some bold parts begin inside a word, so letters that join have to keep their shape and place
// across the edge of a piece. The narrow widths force line breaks.
const Paragraph PARAGRAPHS[] = {
    {"bold in English before Hebrew", WIDE, {{"She said "}, {"hello", "**"}, {" שלום means peace"}}},
    {"an emoji between Hebrew words", WIDE, {{"שלום "}, {"😀", ":"}, {" עולם"}}},
    {"a bold English word, numbers and brackets in Hebrew",
     WIDE,
     {{"הספינה ("}, {"Orion", "**"}, {") יוצאת ב-12:30 מרציף 4, "}, {"בערב", "**"}, {"."}}},
    {"a link in Hebrew", WIDE, {{"ראו https://example.org/a/b?c=1 ואז "}, {"חזרו", "**"}, {"!"}}},
    {"Arabic with numbers", WIDE, {{"الاجتماع "}, {"الساعة", "**"}, {" ٣:٣٠ في Room 12، شكرا"}}},
    {"a part of an Arabic word in bold",
     WIDE,
     {{"و"}, {"الكتاب", "**"}, {" وال"}, {"سماء", "**"}, {" ب"}, {"س", "**"}, {"م"}}},
    {"vowels in Arabic", WIDE, {{"بِسْمِ ٱللَّهِ ٱلرَّحْمَٰنِ"}}},
    {"Persian with joints and non-joiners",
     WIDE,
     {{"می‌خواهم "}, {"کتاب‌ها", "**"}, {" را بخوانم "}, {"😀", ":"}, {" ok?"}}},
    {"Thai", WIDE, {{"วันนี้"}, {"ที่ท่าเรือ", "**"}, {"มีน้ำขึ้นสูง"}}},
    {"Hindi", WIDE, {{"नमस्ते "}, {"क्षत्रिय", "**"}, {" हिन्दी में लिखिए"}}},
    {"Khmer", WIDE, {{"ខ្ញុំចង់ទៅ"}, {"ផ្សារ", "**"}, {"ថ្ងៃនេះ"}}},
    {"Hebrew over several lines",
     230,
     {{"הספינה יוצאת מחר בבוקר מן הנמל "},
      {"הישן", "**"},
      {" עם Captain Mira ועם עוד שלושה אנשים, "},
      {"😀", ":"},
      {" ואז חוזרת בערב."}}},
    {"English with Hebrew over several lines",
     230,
     {{"The ship is called "}, {"הרוח הצפונית", "**"}, {" and leaves for חיפה הרחוקה מכאן tomorrow at nine"}}},
    {"Arabic over several lines",
     250,
     {{"تغادر السفينة الميناء القديم غدا صباحا مع القبطان "}, {"أحمد", "**"}, {" وثلاثة آخرين ثم تعود في المساء"}}},
    {"Thai over several lines",
     230,
     {{"เรือจะออกจากท่าเรือเก่าพรุ่งนี้เช้าพร้อมกับกัปตัน"}, {"และลูกเรือ", "**"}, {"อีกสามคนแล้วจะกลับมาในตอนเย็นก่อนที่น้ำจะลง"}}},
    {"Khmer over several lines", 230, {{"កប៉ាល់នឹងចាកចេញពីកំពង់ផែចាស់នៅព្រឹកស្អែកជាមួយកាពីទែននិងមនុស្សបីនាក់ទៀត"}}},
    {"Hindi over several lines",
     230,
     {{"जहाज़ कल सुबह पुराने बंदरगाह से "}, {"कप्तान", "**"}, {" और तीन अन्य लोगों के साथ रवाना होगा"}}},
    {"Japanese over several lines",
     230,
     {{"船は明日の朝、古い港を"}, {"出発", "**"}, {"します。「船長」と三人が乗って、夕方に戻ります。"}}},
};

// The paragraph as one layout, as an ordinary text view shows it.
struct Whole {
    // Positions count characters of text, while pango wants bytes of UTF-8; offsets turns the
    // first into the second.
    std::wstring text, markup;
    std::string bytes;
    std::vector<int> offsets;
    PangoLayout* layout = pango_layout_new(qv_fontContext());

    explicit Whole(const Paragraph& paragraph) {
        PangoAttrList* attrs = pango_attr_list_new();
        // The range ends where bytes ends at the moment of the call, so a part must be appended
        // before it is styled. "She said " takes 9 bytes and "hello" 5, which makes the bold range
        // 9 to 14.
        auto style = [&](PangoAttribute* a, size_t from) {
            a->start_index = guint(from);
            a->end_index = guint(bytes.size());
            pango_attr_list_insert(attrs, a);
        };
        style(pango_attr_insert_hyphens_new(FALSE), 0);
        for (const Part& part : paragraph.parts) {
            const size_t from = bytes.size();
            const std::string mark = part.mark;
            bytes += part.text;
            markup += W(mark == "**" ? mark + part.text + mark : part.text);
            if (mark == "**") style(pango_attr_weight_new(PANGO_WEIGHT_BOLD), from);
            // Reserves a box for the emoji in place of its glyph: 24 pixels wide, reaching 16
            // above the baseline and 6 below it.
            PangoRectangle place{0, -16 * PANGO_SCALE, 24 * PANGO_SCALE, 22 * PANGO_SCALE};
            if (mark == ":") style(pango_attr_shape_new(&place, &place), from);
        }
        text = W(bytes);
        offsets = qv::byteOffsets(text.data(), text.size());
        // Both layouts must use the same font, or no x could be compared.
        pango_layout_set_font_description(layout, static_cast<qv::Font*>(rtFont(0))->desc);
        pango_layout_set_attributes(layout, attrs);
        // The layout holds its own reference to the list, so this drops only ours.
        pango_attr_list_unref(attrs);
        pango_layout_set_width(layout, paragraph.width * PANGO_SCALE);
        pango_layout_set_wrap(layout, PANGO_WRAP_WORD_CHAR);
        pango_layout_set_text(layout, bytes.data(), int(bytes.size()));
    }
    ~Whole() { g_object_unref(layout); }
    // A copy would release the same layout twice.
    Whole(const Whole&) = delete;

    std::vector<size_t> letters() const { // the position where each letter begins, and the end of the text
        std::vector<size_t> all;
        int count = 0;
        // Pango owns this array and gives one entry per character plus one for the end. The index
        // is used on text as it is, so a wchar_t must hold a whole character. Vowel signs are no
        // cursor positions: a letter with one sign at 0 is followed by the next letter at 2.
        const PangoLogAttr* attrs = pango_layout_get_log_attrs_readonly(layout, &count);
        for (int i = 0; i < count; i++)
            if (attrs[i].is_cursor_position) all.push_back(size_t(i));
        return all;
    }
    std::pair<int, int> placeOf(size_t letter) const { // line, and x where the letter begins
        int line = 0, x = 0;
        PangoRectangle r;
        // Only the line is taken from this call. The x comes from the next one, which gives the
        // leading edge: the right side of a letter that reads from right to left.
        pango_layout_index_to_line_x(layout, offsets[letter], false, &line, &x);
        pango_layout_index_to_pos(layout, offsets[letter], &r);
        return {line, PANGO_PIXELS(r.x)};
    }
};

struct Reading : Store {
    static constexpr long long CID = 10, MID = 7;
    // The text box puts the paragraph at 0, 0, so piece coordinates serve directly as mouse
    // points. The returned reference is valid until the next show() replaces the messages.
    Msg& show(const std::wstring& markup, int width) {
        g_selChan = g_selCid = CID;
        Msg m;
        m.mid = MID;
        m.layout = rtLayout(markup, width, false);
        g_tboxesPrev = {{MID, m.layout, 0, 0, {0, 0, width, m.layout->height}}};
        g_chan[CID].msgs = {m};
        return g_chan[CID].msgs[0];
    }
    // Acts as a drag from one point to the other. If both fall on the same position, nothing is
    // selected.
    std::string marked(POINT from, POINT to) {
        g_selA = selPosAt(from.x, from.y);
        g_selB = selPosAt(to.x, to.y);
        g_selOn = g_selA != g_selB;
        return U(selText());
    }
    void TearDown() override {
        selClear();
        g_tboxesPrev.clear();
        rtFontsReset();
        Store::TearDown();
    }
};

} // namespace

TEST_F(Reading, EachLetterHasThePositionOfTheWholeParagraph) {
    for (const Paragraph& paragraph : PARAGRAPHS) {
        SCOPED_TRACE(paragraph.what);
        Whole whole(paragraph);
        const std::vector<RtPiece>& pieces = show(whole.markup, paragraph.width).layout->pieces;
        const std::vector<size_t> letters = whole.letters();
        size_t i = 0, begin = 0; // the current piece, and its first character in the text
        int line = 0;
        // The last entry is the end of the text and only closes the letter before it.
        for (size_t k = 0; k + 1 < letters.size(); k++) {
            const size_t at = letters[k], end = letters[k + 1];
            // Steps to the piece that holds this letter; the pieces must follow the text in order
            // and without gaps. If the first piece is "She said ", the letter at 9 moves on to the
            // second, with begin at 9. A piece that starts at or below the bottom of the one
            // before opens a new line.
            while (i < pieces.size() && at >= begin + pieces[i].text.size()) {
                begin += pieces[i++].text.size();
                if (i < pieces.size() && pieces[i].y >= pieces[i - 1].y + pieces[i - 1].h) line++;
            }
            ASSERT_LT(i, pieces.size());
            // Spaces are not compared, but they have already passed the loop above, so piece and
            // line stay right.
            if (iswspace(wint_t(whole.text[at]))) continue;
            const RtPiece& p = pieces[i];
            const std::string letter = U(whole.text.substr(at, end - at));
            const int a = pieceCharX(p, int(at - begin)), b = pieceCharX(p, int(end - begin));
            // Odd levels run from right to left, so n is measured from the right edge: with p.x
            // 100, p.w 60 and n 10 the result is 150, not 110.
            auto x = [&](int n) { return p.x + (p.level % 2 ? p.w - n : n); };
            const auto [itsLine, itsX] = whole.placeOf(at);
            EXPECT_EQ(line, itsLine) << letter << " at " << at;
            EXPECT_NEAR(x(a), itsX, 6) << letter << " at " << at; // each piece is rounded to whole pixels
            if (b - a < 3) continue;                              // too thin to be hit
            const int y = p.y + p.h / 2;
            // Presses a quarter into the letter and releases a quarter before its end, so the two
            // points must settle on its two edges. For a letter from 10 to 22 these are 13 and 19.
            EXPECT_EQ(marked({x(a + (b - a) / 4), y}, {x(b - (b - a) / 4), y}), letter) << "at " << at;
        }
        // A drag from above the paragraph to far below it must copy everything, emoji included and
        // without bold marks.
        EXPECT_EQ(marked({0, -1}, {0, WIDE}), whole.bytes);
    }
}
