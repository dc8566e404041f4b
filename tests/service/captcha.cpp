// Draws the characters that a person must read to sign in.
#include "canvas.h"
#include "requests.h"
#include "ui/ink.h"

#include <random>

namespace standin {

// The generator is seeded from the answer, so a repeated answer draws its numbers from the same
// sequence again. An empty answer makes `step` infinite, but then the loop that uses it doesn't
// run.
std::string captchaPicture(const std::string& answer) {
    Canvas paper(440, 152); // twice the size that the client shows
    cairo_t* c = paper.c;
    std::mt19937 random(unsigned(std::hash<std::string>{}(answer)));
    auto between = [&](double a, double b) { return std::uniform_real_distribution<double>(a, b)(random); };
    // Packs the colour as 0xRRGGBB. The ranges give dark, bluish tones that stand out from the
    // light background.
    auto ink = [&] {
        return unsigned(between(20, 90)) << 16 | unsigned(between(40, 100)) << 8 | unsigned(between(90, 160));
    };
    auto curve = [&](double width, double alpha) {
        paper.colour(ink(), alpha);
        cairo_set_line_width(c, width);
        cairo_move_to(c, 0, between(0, 152));
        cairo_curve_to(c, 147, between(-150, 300), 293, between(-150, 300), 440, between(0, 152));
        cairo_stroke(c);
    };
    paper.fill(0xEDF2FA);
    for (int i = 0; i < 6; i++) curve(between(4, 14), 0.15);
    // Leaves a margin of 30 on both sides. Five characters get 76 each, with their centres from 68
    // to 372. The loop cuts the answer by bytes, so each character must be a single byte.
    double step = 380.0 / double(answer.size());
    for (size_t i = 0; i < answer.size(); i++) {
        cairo_save(c);
        cairo_translate(c, 30 + step * (double(i) + 0.5), 76 + between(-12, 12));
        cairo_rotate(c, between(-0.3, 0.3));
        paper.colour(ink());
        paper.text(0, 0, between(78, 96), answer.substr(i, 1), true);
        cairo_restore(c);
    }
    // These thinner, stronger lines come after the characters in order to cross them. The broad,
    // faint ones above lie beneath.
    for (int i = 0; i < 3; i++) curve(between(2, 4), 0.5);
    return paper.png();
}

} // namespace standin
