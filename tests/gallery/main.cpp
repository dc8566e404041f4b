// gallery [FOLDER [WORD...]]: saves pictures of all widgets, start screens and dialogs in the three themes, at scale 1
// and 1.5; with words only the pages whose names contain one of them.
#include <filesystem>

#include "base/text.h"
#include "gallery/pages.h"
#include "gallery/readable.h"
#include "messages/notices.h"
#include "messages/view/richtext.h"
#include "platform/internal.h"
#include "store/prefs.h"
#include "ui/ink.h"
#include "ui/moved.h"
#include "ui/stage.h"

static bool g_failed = false;

static void expectNothing(const std::string& png, const std::string& fault) {
    if (fault.empty()) return;
    fprintf(stderr, "%s: %s\n", png.c_str(), fault.c_str());
    g_failed = true;
}

static std::vector<Written> read(Stage& stage, const GalleryPage& page) {
    const Reader reader;
    stage.frame(page.paint);
    return reader.all;
}

// Reports list rows that look alike: a selected row, one under the pointer and an ordinary one must differ.
static std::string alike(Stage& stage, const GalleryPage& page, const std::wstring& chosen, const std::wstring& other) {
    constexpr float SEEN = 1.05f;
    auto ground = [&](const std::wstring& text, bool over) -> COLORREF {
        std::vector<Written> all = read(stage, page);
        auto row = std::ranges::find(all, other, &Written::text);
        if (over && row != all.end()) {
            g_mainCtx = {};
            g_mainCtx.mouse = {(row->r.left + row->r.right) / 2, (row->r.top + row->r.bottom) / 2};
            g_mainCtx.mouseInside = true;
            all = read(stage, page);
            g_mainCtx = {};
        }
        row = std::ranges::find(all, text, &Written::text);
        return row == all.end() ? ~0u : row->ground;
    };
    const COLORREF plain = ground(other, false), over = ground(other, true);
    if (plain == ~0u) return "no row \"" + U(other) + "\"";
    std::string faults;
    if (contrast(plain, over) < SEEN) faults += "a row under the mouse looks like the others; ";
    if (chosen.empty()) return faults;
    const COLORREF selected = ground(chosen, false);
    if (selected == ~0u) return "no row \"" + U(chosen) + "\"";
    if (contrast(plain, selected) < SEEN) faults += "the selected row looks like the others; ";
    if (contrast(over, selected) < SEEN) faults += "the selected row looks like the one under the mouse; ";
    return faults;
}

static void photograph(Stage& stage, const GalleryPage& page, const std::string& png) {
    g_W = px(page.w);
    g_H = px(page.h);
    SetWindowPos(g_hwnd, nullptr, 0, 0, g_W, g_H, SWP_NOZORDER | SWP_NOACTIVATE);
    g_mainCtx = {}; // animations start at their targets
    stage.frame(page.paint);
    if (page.after) page.after(); // focus, and whatever else needs the text fields in place
    g_mainCtx = {};
    stage.frame(page.paint); // cards adapt to the height of their content one frame later
    g_mainCtx = {};
    const std::vector<Written> written = read(stage, page);
    const bool first = g_dpi == 1 && !g_prefs.theme; // other themes and scales have the same controls
    if (first) expectNothing(png, lostWhenMoved([&] { stage.frame(page.paint); }));
    if (g_dpi == 1) {
        expectNothing(png, tooWeak(written));
        for (const auto& [chosen, other] : page.rows) {
            expectNothing(png, alike(stage, page, chosen, other));
            stage.frame(page.paint);
        }
    }
    stage.live(g_overlays.empty() ? 0 : 400); // notices slide in
    stage.save(png);
    g_desk.clear();
    closeOverlays(~0);
}

int main(int argc, char** argv) {
    qv_prepare();
    std::filesystem::path folder = argc > 1 ? argv[1] : QV_SHOTS;
    std::filesystem::create_directories(folder);
    std::vector<GalleryPage> pages = galleryPages();
    for (auto more : {startPages, dialogPages})
        for (GalleryPage& page : more()) pages.push_back(page);
    const size_t scaled = pages.size(); // the other pages have only one scale
    for (GalleryPage& page : screenPages()) pages.push_back(page);
    g_prefs.sounds = false;
    for (float scale : {1.0f, 1.5f}) {
        g_dpi = scale;
        Stage stage(px(1000), px(640));
        for (const char* theme : {"dark", "midnight", "light"}) {
            g_prefs.theme = theme[0] == 'd' ? 0 : theme[0] == 'm' ? 1 : 2;
            applyTheme();
            themeChanged();
            for (const GalleryPage& page : pages) {
                auto wanted = [&](const char* word) { return page.name.find(word) != std::string::npos; };
                if (argc > 2 && std::none_of(argv + 2, argv + argc, wanted)) continue;
                if (scale > 1 && size_t(&page - pages.data()) >= scaled) continue;
                std::string name = page.name + "-" + theme + (scale > 1 ? "-150" : "") + ".png";
                photograph(stage, page, (folder / name).string());
            }
        }
        rtFontsReset();
    }
    return g_failed;
}
