// gallery [FOLDER [PAGE...]]: pictures of all widgets in the three themes, at scale 1 and 1.5.
#include <filesystem>

#include "app/notices.h"
#include "app/prefs.h"
#include "gallery/pages.h"
#include "platform/internal.h"
#include "ui/stage.h"

constexpr int WIDTH = 1000, HEIGHT = 640; // at scale 1

int main(int argc, char** argv) {
    qv_prepare(argc, argv);
    std::filesystem::path folder = argc > 1 ? argv[1] : QV_SHOTS;
    std::filesystem::create_directories(folder);
    for (float scale : {1.0f, 1.5f}) {
        g_dpi = scale;
        Stage stage(px(WIDTH), px(HEIGHT));
        for (const char* theme : {"dark", "midnight", "light"}) {
            g_prefs.theme = theme[0] == 'd' ? 0 : theme[0] == 'm' ? 1 : 2;
            applyTheme();
            themeChanged();
            for (const GalleryPage& page : galleryPages()) {
                auto wanted = [&](const char* name) { return std::string(name) == page.name; };
                if (argc > 2 && std::none_of(argv + 2, argv + argc, wanted)) continue;
                g_mainCtx = {}; // animations begin at their targets
                stage.frame(page.paint);
                if (page.after) { // focus, and what else needs the controls in place
                    page.after();
                    g_mainCtx = {};
                    stage.frame(page.paint);
                    stage.live(g_overlays.empty() ? 0 : 400); // notices slide in
                }
                std::string name =
                    std::string("widgets-") + page.name + "-" + theme + (scale > 1 ? "-150" : "") + ".png";
                stage.save((folder / name).string());
                g_desk.clear();
                closeOverlays(~0);
            }
        }
    }
}
