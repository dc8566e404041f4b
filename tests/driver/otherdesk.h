// A second desktop with a screen of 1920 by 1080, for a program that shares it while another one watches.
// Called by tests and benchmarks of screen sharing, from one thread at a time. Ends with this object or process.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

class OtherDesk {
public:
    static constexpr int WIDTH = 1920, HEIGHT = 1080;
    static constexpr int BAND = 240; // along the left edge; doesn't touch a window in the middle

    explicit OtherDesk(int depth = 24); // in bits per pixel
    ~OtherDesk();

    void paintBand(uint32_t rgb);
    void showPage(int scrolled); // covers the screen with lines of text

    struct Monitor {
        std::string name;
        int x, y, width, height;
    };
    void divide(const std::vector<Monitor>& monitors); // replaces the monitors that show the screen
    // Other programs see all that `change` does in one step.
    void atOnce(const std::function<void()>& change);

    // Programs that `make` starts run on this desktop, and so does their Driver.
    template <class Make>
    auto there(Make&& make) {
        struct Back {
            std::string display;
            ~Back() { moveTo(display); }
        } back{moveTo(name)};
        return make();
    }

private:
    static std::string moveTo(const std::string& display); // returns the previous one
    struct Screen;
    std::unique_ptr<Screen> screen;
    std::string name;
};
