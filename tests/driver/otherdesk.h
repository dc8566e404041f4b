// A second desk with a screen of 1920 by 1080, for one who shares it while another watches.
// Called by tests and benchmarks of screen sharing, from one thread at a time. It ends with this object, or this
// process.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class OtherDesk {
public:
    static constexpr int WIDTH = 1920, HEIGHT = 1080;
    static constexpr int BAND = 240; // along the left edge, clear of a window in the middle

    explicit OtherDesk(int depth = 24); // bits of a pixel
    ~OtherDesk();

    void paintBand(uint32_t rgb);
    void showPage(int scrolled); // covers the screen with lines of text

    struct Monitor {
        std::string name;
        int x, y, width, height;
    };
    void divide(const std::vector<Monitor>& monitors); // the screen, among these instead of those before
    // Nobody sees this desk between two things that `change` does.
    void atOnce(const std::function<void()>& change);

    // Programs that `make` starts, and their Driver, are at this desk.
    template <class Make>
    auto there(Make&& make) {
        struct Back {
            std::string display;
            ~Back() { moveTo(display); }
        } back{moveTo(name)};
        return make();
    }

private:
    static std::string moveTo(const std::string& display); // gives the one before
    struct Screen;
    std::unique_ptr<Screen> screen;
    std::string name;
};
