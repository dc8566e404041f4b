// A sheet to draw on with cairo, and its file formats. Everything that the demonstration shows is drawn by code.
// Called by captcha.cpp, portraits.cpp, scenes.cpp, gifs.cpp.
// One thread per sheet.
#pragma once
#include <cairo.h>

#include <string>
#include <vector>

namespace standin {

class Canvas {
public:
    Canvas(int w, int h);
    ~Canvas();
    Canvas(const Canvas&) = delete;

    void colour(unsigned rgb, double alpha = 1);                       // 0xRRGGBB, for what is filled or stroked next
    void fill(unsigned rgb);                                           // the whole sheet
    void slope(double top, double bottom, unsigned from, unsigned to); // fills the sheet's width between two heights
    void circle(double x, double y, double radius);
    void oval(double x, double y, double width, double height, double turn = 0); // around its centre
    void round(double x, double y, double width, double height, double radius);
    void text(double x, double y, double size, const std::string& text, bool bold = false); // centred

    std::string png();
    std::string jpeg(int quality);
    std::string tiny();             // a JPEG of at most 24 pixels in base64, as clients send with their pictures
    std::vector<unsigned> pixels(); // 0xRRGGBB

    const int w, h;
    cairo_t* const c;

private:
    cairo_surface_t* surface;
};

struct Drawn {
    std::string name, data, tiny;
    int w = 0, h = 0;
};

std::string portrait(int kind); // a square PNG: the face of somebody
std::string emblem(int kind);   // a square PNG: the icon of a server

enum Scene { SEA, MOUNTAINS, FOREST, NIGHT, DESERT, CHART, PLAN, CAT };
Drawn scene(Scene what, int w, int h, const std::string& name); // PNG or JPEG, as the name says

struct Gif {
    std::string title, words, data; // found by these words
    int w = 0, h = 0;
};
const std::vector<Gif>& gifs(); // a few small animated ones

// Somebody talking: samples at 48 kHz, single Opus frames of 20 ms, and an Ogg file.
std::vector<float> murmur(double seconds, int voice);
std::vector<std::string> voiceFrames(double seconds, int voice, int* skip = nullptr);
std::string voiceMessage(double seconds, int voice);

} // namespace standin
