// gallery [FOLDER [WORD...]]: pictures of all widgets, start screens and dialogs in the three themes, at scale 1
// and 1.5; or of the pages whose names hold one of the words.
#include <filesystem>

#include "gallery/pages.h"
#include "messages/notices.h"
#include "platform/internal.h"
#include "store/prefs.h"
#include "ui/moved.h"
#include "ui/stage.h"

static bool g_failed = false;

static void photograph(Stage& stage, const GalleryPage& page, const std::string& png) {
    g_W = px(page.w);
    g_H = px(page.h);
    SetWindowPos(g_hwnd, nullptr, 0, 0, g_W, g_H, SWP_NOZORDER | SWP_NOACTIVATE);
    g_mainCtx = {}; // animations begin at their targets
    stage.frame(page.paint);
    if (page.after) page.after(); // focus, and what else needs the controls in place
    for (int i = 0; i < 2; i++) { // cards take the height of their content a frame later
        g_mainCtx = {};
        stage.frame(page.paint);
    }
    const bool first = g_dpi == 1 && !g_prefs.theme; // the others have the same controls
    if (std::string lost = first ? lostWhenMoved([&] { stage.frame(page.paint); }) : ""; !lost.empty()) {
        fprintf(stderr, "%s: %s\n", png.c_str(), lost.c_str());
        g_failed = true;
    }
    stage.live(g_overlays.empty() ? 0 : 400); // notices slide in
    stage.save(png);
    g_desk.clear();
    closeOverlays(~0);
}

int main(int argc, char** argv) {
    qv_prepare(argc, argv);
    std::filesystem::path folder = argc > 1 ? argv[1] : QV_SHOTS;
    std::filesystem::create_directories(folder);
    std::vector<GalleryPage> pages = galleryPages();
    for (auto more : {startPages, dialogPages})
        for (GalleryPage& page : more()) pages.push_back(page);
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
                std::string name = page.name + "-" + theme + (scale > 1 ? "-150" : "") + ".png";
                photograph(stage, page, (folder / name).string());
            }
        }
    }
    return g_failed;
}
