// A drawing surface for cairo, and its file formats. All pictures of the demonstration are drawn by code.
// Called by captcha.cpp, portraits.cpp, scenes.cpp and gifs.cpp. Each canvas belongs to one thread.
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

    void colour(unsigned rgb, double alpha = 1);                       // 0xRRGGBB, for the next shape or text
    void fill(unsigned rgb);                                           // covers the whole canvas
    void slope(double top, double bottom, unsigned from, unsigned to); // paints a gradient between two heights
    void circle(double x, double y, double radius);
    void oval(double x, double y, double width, double height, double turn = 0); // x and y are its centre
    void round(double x, double y, double width, double height, double radius);
    void text(double x, double y, double size, const std::string& text, bool bold = false); // x is the text's centre

    std::string png();
    std::string jpeg(int quality);
    std::string tiny(); // a JPEG of at most 24 pixels in base64, like the preview that clients send with a picture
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

std::string portrait(int kind); // a person's profile picture, a square PNG
std::string emblem(int kind);   // a server's icon, a square PNG

enum Scene { SEA, MOUNTAINS, FOREST, NIGHT, DESERT, CHART, PLAN, CAT };
Drawn scene(Scene what, int w, int h, const std::string& name); // PNG or JPEG, depending on the name's ending

struct Gif {
    std::string title, words, data; // the search looks in `words`
    int w = 0, h = 0;
};
const std::vector<Gif>& gifs(); // a few small animations

// Speech without words: samples at 48 kHz, Opus packets of 20 ms each, and an Ogg file.
std::vector<float> murmur(double seconds, int voice);
std::vector<std::string> voiceFrames(double seconds, int voice, int* skip = nullptr);
std::string voiceMessage(double seconds, int voice);

} // namespace standin
