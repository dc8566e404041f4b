// Draws all emoji with the installed emoji font, and packs the pictures into a file for the client.
// Usage: emojipack OUT.pack [SHEET.png]. The sheet is a picture of all emoji.
//
// The file contains "QEM2", the number of entries, the entries (name in 64 bytes, offset into the data, length) and the
// data. Numbers are little-endian. The name of an entry is its code points in hexadecimal, joined by "-".
#include <pango/pangocairo.h>

#include <cmath>
#include <cstdio>
#include <map>
#include <string>

#include "messages/composer/emojis.h"

static const char FAMILY[] = "Noto Color Emoji";
constexpr int SIZE = 72;

// The client draws these in the colour of the text. Some of them are in EMOJIS, too.
static const char* const SIGNS[] = {"©️", "®️", "™️", "✔️", "✖️", "➕", "➖", "➗", "〰️", "➰"};

// Pango silently takes another font when a family is missing, so the list of installed families is
// searched for the exact name.
static bool haveFont() {
    PangoFontFamily** families = nullptr;
    int count = 0;
    bool found = false;
    pango_font_map_list_families(pango_cairo_font_map_get_default(), &families, &count);
    for (int i = 0; i < count; i++) found |= std::string(pango_font_family_get_name(families[i])) == FAMILY;
    // Only the array is freed; the families belong to the font map.
    g_free(families);
    return found;
}

// Leaves out the presentation selector FE0F unless the emoji contains a joiner: A9 FE0F becomes
// "a9", but 2764 FE0F 200D 1F525 becomes "2764-fe0f-200d-1f525". So a sign has one name, with or
// without the selector.
static std::string entryName(const char* emoji) {
    constexpr gunichar presentation = 0xFE0F, joiner = 0x200D;
    bool joined = g_utf8_strchr(emoji, -1, joiner) != nullptr;
    std::string name;
    for (const char* p = emoji; *p; p = g_utf8_next_char(p)) {
        gunichar c = g_utf8_get_char(p);
        if (c == presentation && !joined) continue;
        char hex[12];
        snprintf(hex, sizeof hex, name.empty() ? "%x" : "-%x", c);
        name += hex;
    }
    return name;
}

// The font's bitmaps have 136 x 128 pixels. They are drawn in that size, and reduced once, with the best filter.
static cairo_surface_t* draw(const char* emoji) {
    constexpr int cell = 136, em = 109;
    cairo_surface_t* large = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, cell, cell);
    cairo_t* cr = cairo_create(large);
    PangoLayout* layout = pango_cairo_create_layout(cr);
    PangoFontDescription* font = pango_font_description_from_string(FAMILY);
    // An absolute size is in device units, so the screen resolution has no influence on it.
    pango_font_description_set_absolute_size(font, em * PANGO_SCALE);
    pango_layout_set_font_description(layout, font);
    pango_layout_set_text(layout, emoji, -1);
    PangoRectangle ink;
    pango_layout_get_pixel_extents(layout, &ink, nullptr);
    // A sequence that the font cannot join falls apart into several glyphs side by side. Two of
    // them are about 272 pixels wide, far above the limit of 138, and are refused.
    bool drawn = pango_layout_get_unknown_glyphs_count(layout) == 0 && ink.width > 0 && ink.width <= cell + 2;
    // Centres the ink, whose rectangle may begin away from the layout's origin. Whole pixels keep
    // the bitmap from being resampled here.
    cairo_move_to(cr, std::round((cell - ink.width) / 2.0) - ink.x, std::round((cell - ink.height) / 2.0) - ink.y);
    pango_cairo_show_layout(cr, layout);
    pango_font_description_free(font);
    g_object_unref(layout);
    cairo_destroy(cr);

    cairo_surface_t* small = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, SIZE, SIZE);
    cr = cairo_create(small);
    // The scale must be set before the source, because cairo fixes the source's position and size
    // with the transformation valid at that moment.
    cairo_scale(cr, double(SIZE) / cell, double(SIZE) / cell);
    cairo_set_source_surface(cr, large, 0, 0);
    // The filter belongs to the source pattern, so it is set after the source.
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_BEST);
    cairo_paint(cr);
    cairo_destroy(cr);
    cairo_surface_destroy(large);
    if (!drawn) {
        cairo_surface_destroy(small);
        return nullptr;
    }
    return small;
}

// Called by cairo for each piece of a PNG; out is the string that collects them.
static cairo_status_t append(void* out, const unsigned char* data, unsigned size) {
    static_cast<std::string*>(out)->append(reinterpret_cast<const char*>(data), size);
    return CAIRO_STATUS_SUCCESS;
}

// Builds the table and the data side by side. Offsets count from the beginning of the data, so
// they are known before the table is complete. An entry takes 64 + 4 + 4 = 72 bytes, and the data
// begin at 8 + 72 * count. The map keeps the entries sorted by name.
static bool write(const char* path, const std::map<std::string, cairo_surface_t*>& pictures) {
    std::string table, data;
    // Appends four bytes, lowest first: 300 becomes 2C 01 00 00.
    auto number = [&table](size_t v) {
        for (int shift = 0; shift < 32; shift += 8) table += char(v >> shift & 0xFF);
    };
    table = "QEM2";
    number(pictures.size());
    for (const auto& [name, picture] : pictures) {
        size_t start = data.size();
        if (cairo_surface_write_to_png_stream(picture, append, &data) != CAIRO_STATUS_SUCCESS) return false;
        std::string field = name;
        // Fills the name up with zeros; a longer one would be cut to 64 bytes.
        field.resize(64, '\0');
        table += field;
        number(start);
        number(data.size() - start);
    }
    FILE* f = fopen(path, "wb");
    if (!f) return false;
    bool written = fwrite(table.data(), 1, table.size(), f) == table.size() &&
                   fwrite(data.data(), 1, data.size(), f) == data.size();
    // Closes the file even after a failed write. Buffered bytes may be written only now, so the
    // result of fclose counts too.
    return fclose(f) == 0 && written;
}

static void writeSheet(const char* path, const std::map<std::string, cairo_surface_t*>& pictures) {
    // Pictures are shown at half size, 36 pixels, with 8 between them.
    constexpr int columns = 24, step = SIZE / 2 + 8;
    int rows = (int(pictures.size()) + columns - 1) / columns, i = 0;
    cairo_surface_t* sheet = cairo_image_surface_create(CAIRO_FORMAT_RGB24, columns * step, rows * step);
    cairo_t* cr = cairo_create(sheet);
    cairo_set_source_rgb(cr, 0.6, 0.62, 0.65);
    cairo_paint(cr);
    cairo_scale(cr, 0.5, 0.5);
    for (const auto& [name, picture] : pictures) {
        // Coordinates are halved by the scale: 2 * step is 44 pixels on the sheet, and the 8 a
        // margin of 4.
        cairo_set_source_surface(cr, picture, 2 * step * (i % columns) + 8, 2 * step * (i / columns) + 8);
        cairo_paint(cr);
        i++;
    }
    cairo_destroy(cr);
    cairo_surface_write_to_png(sheet, path);
    cairo_surface_destroy(sheet);
}

int main(int argc, char** argv) {
    if (argc < 2) {
        fprintf(stderr, "usage: emojipack OUT.pack [SHEET.png]\n");
        return 2;
    }
    if (!haveFont()) {
        fprintf(stderr, "emojipack: the font \"%s\" is missing; tools/packages installs it\n", FAMILY);
        return 1;
    }
    // Owns the pictures until the end of main.
    std::map<std::string, cairo_surface_t*> pictures;
    auto add = [&pictures](const char* emoji) {
        std::string name = entryName(emoji);
        // Some signs are in EMOJIS too. Drawing them again would replace the stored picture
        // without destroying it.
        if (pictures.count(name)) return true;
        cairo_surface_t* picture = draw(emoji);
        if (!picture) fprintf(stderr, "emojipack: the font has no picture for %s (%s)\n", emoji, name.c_str());
        else pictures[name] = picture;
        return picture != nullptr;
    };
    bool complete = true;
    // With &= each emoji is tried even after a failure, so one run reports all that are missing.
    for (const EmojiDef& row : EMOJIS) complete &= add(row.emoji);
    for (const char* sign : SIGNS) complete &= add(sign);
    if (argc > 2) writeSheet(argv[2], pictures);
    // An incomplete set leaves an existing pack untouched, while the sheet above shows what could
    // be drawn.
    if (complete && !write(argv[1], pictures)) {
        fprintf(stderr, "emojipack: %s cannot be written\n", argv[1]);
        complete = false;
    }
    for (auto& [name, picture] : pictures) cairo_surface_destroy(picture);
    return complete ? 0 : 1;
}
