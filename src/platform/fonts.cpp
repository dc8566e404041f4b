// The fonts: the configuration of fontconfig, the names by which the client asks for fonts, and the font objects.
#include "platform/internal.h"

#include <cmath>
#include <fontconfig/fontconfig.h>
#include <hb.h>
#include <strings.h>

namespace {

// Fonts of other desktops, and what Debian has in their place. Without "calt=0", Inter and its variants show "->" as an
// arrow, and the x in "0x1F" as a multiplication sign.
const char* const kAliases = R"(<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd"><fontconfig>
<alias binding="same"><family>Helvetica Neue</family>
 <prefer><family>Inter</family><family>Noto Sans</family><family>Liberation Sans</family></prefer></alias>
<alias binding="same"><family>Menlo</family><prefer><family>DejaVu Sans Mono</family></prefer></alias>
<alias binding="same"><family>Apple Color Emoji</family><prefer><family>Noto Color Emoji</family></prefer></alias>
<match target="font"><test name="family" compare="contains"><string>Inter</string></test>
 <edit name="fontfeatures" mode="append"><string>calt=0</string></edit></match>
</fontconfig>)";

// Call this before the first font map exists, or pango would load the desktop's fonts a second time.
void configureFonts() {
    static const bool done = [] {
        FcConfig* config = FcInitLoadConfig();
        if (!config) return false;
        FcConfigParseAndLoadFromMemory(config, reinterpret_cast<const FcChar8*>(kAliases), FcFalse);
        FcConfigBuildFonts(config);
        std::string own = qv::exeDir() + "/fonts";
        FcConfigAppFontAddDir(config, reinterpret_cast<const FcChar8*>(own.c_str()));
        FcConfigSetCurrent(config);
        FcConfigDestroy(config); // fontconfig keeps a reference
        return true;
    }();
    (void)done;
}

// Returns the installed family with this name, or else the first one that begins with it ("Figtree Medium"), or "".
std::string registeredFamily(const std::string& name) {
    if (name.empty()) return "";
    PangoFontFamily** families = nullptr;
    int count = 0;
    pango_font_map_list_families(pango_context_get_font_map(qv_fontContext()), &families, &count);
    std::string found;
    for (int i = 0; i < count; i++) {
        std::string family = pango_font_family_get_name(families[i]);
        if (strcasecmp(family.c_str(), name.c_str()) == 0) {
            found = family;
            break;
        }
        if (found.empty() && strncasecmp(family.c_str(), (name + " ").c_str(), name.size() + 1) == 0) found = family;
    }
    g_free(families);
    return found;
}

// Turns the client's name for a font into names that fontconfig knows, perhaps through kAliases.
std::string familyFor(const std::wstring& face) {
    if (face == L"Figtree" || face == L"Bricolage Grotesque") {
        std::string family = registeredFamily(qv::utf8(face));
        if (!family.empty()) return family + ", " + familyFor(L"Segoe UI");
    }
    if (face == L"Segoe UI" || face.starts_with(L"Segoe UI Variable")) return "Helvetica Neue";
    if (face == L"Segoe UI Emoji") return "Apple Color Emoji";
    if (face == L"Consolas") return "Menlo";
    return qv::utf8(face);
}

} // namespace

PangoContext* qv_fontContext() {
    struct Context {
        PangoContext* context;
        Context() {
            configureFonts();
            context = pango_font_map_create_context(pango_cairo_font_map_get_default());
            pango_cairo_context_set_resolution(context, 96);
            cairo_font_options_t* options = cairo_font_options_create();
            cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
            cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_SLIGHT);
            cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
            pango_cairo_context_set_font_options(context, options);
            cairo_font_options_destroy(options);
            pango_context_set_round_glyph_positions(context, FALSE); // glyphs.cpp places them more exactly
        }
        ~Context() { g_object_unref(context); }
    };
    return qv_perThread<Context>().context;
}

namespace qv {

static std::atomic<uint32_t> g_fontNumber{0};
Font::Font() : QvGdi(font), number(++g_fontNumber) {}
Font::~Font() { pango_font_description_free(desc); }

bool hasFont(const wchar_t* face) { return !registeredFamily(utf8(face)).empty(); }

Font* defaultFont() {
    static Font* const f = [] {
        HFONT made = CreateFontW(-15, 400, L"Segoe UI");
        made->stock = 1;
        return static_cast<Font*>(made);
    }();
    return f;
}

// Done at the first use: the first frame needs four of the client's twenty fonts. Pango would lay out a sample text.
Font* measured(Font* f) {
    if (f->height) return f;
    PangoContext* context = qv_fontContext();
    PangoFont* font = pango_font_map_load_font(pango_context_get_font_map(context), context, f->desc);
    hb_font_t* shapes = font ? pango_font_get_hb_font(font) : hb_font_get_empty();
    hb_font_extents_t extents = {};
    hb_font_get_h_extents(shapes, &extents);
    f->ascent = int(std::ceil(extents.ascender / double(PANGO_SCALE)));
    f->descent = int(std::ceil(-extents.descender / double(PANGO_SCALE)));
    f->height = f->ascent + f->descent;
    if (font) g_object_unref(font);
    return f;
}

} // namespace qv

HFONT CreateFontW(int height, int weight, const wchar_t* face, bool italic, bool underline) {
    auto* f = new qv::Font;
    f->face = face;
    // A negative height is that of the letters, a positive one that of a line.
    f->pixelSize = height < 0 ? -height : height > 0 ? int(std::lround(0.8 * height)) : 12;
    f->weight = weight ? weight : 400;
    f->italic = italic;
    f->underline = underline;
    f->desc = pango_font_description_from_string(familyFor(f->face).c_str());
    pango_font_description_set_absolute_size(f->desc, double(f->pixelSize) * PANGO_SCALE);
    pango_font_description_set_weight(f->desc, PangoWeight(std::clamp(f->weight, 100, 1000)));
    if (f->italic) pango_font_description_set_style(f->desc, PANGO_STYLE_ITALIC);
    return f;
}
