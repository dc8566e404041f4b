// The GIF search: a few small animations, drawn when they are first asked for.
#include "canvas.h"
#include "net/session.h"
#include "requests.h"

#include <gif_lib.h>

#include <cmath>
#include <mutex>

namespace standin {

// ---- file format: a fixed palette of 6 x 7 x 6 colours, endless loop ----

static int nearest(unsigned rgb) {
    // Adding 127 before the division by 255 rounds to the nearest level: 0 to 5 for red and blue,
    // 0 to 6 for green. 0xCC3333 gives the levels 4, 1 and 1, so its index is 4 * 42 + 1 * 6 + 1 =
    // 175. The highest index is 251.
    int red = int(rgb >> 16 & 255) * 5 + 127, green = int(rgb >> 8 & 255) * 6 + 127, blue = int(rgb & 255) * 5 + 127;
    return red / 255 * 42 + green / 255 * 6 + blue / 255;
}

// Each frame must hold w * h pixels, row after row. The delay between frames is stored in a single
// byte here, so hundredths may be at most 255.
static std::string encodeGif(const std::vector<std::vector<unsigned>>& frames, int w, int h, int hundredths) {
    std::string out;
    // The lambda captures nothing, because giflib takes a plain function pointer; it finds the
    // string through UserData instead. Returning the full size reports that everything was
    // written.
    auto write = [](GifFileType* gif, const GifByteType* bytes, int size) {
        static_cast<std::string*>(gif->UserData)->append((const char*)bytes, size_t(size));
        return size;
    };
    int error = 0;
    GifFileType* gif = EGifOpen(&out, write, &error);
    // giflib accepts only colour maps whose size is a power of two, so the 252 colours sit in a
    // map of 256 and the last four stay black.
    GifColorType colours[256] = {};
    // This must stay the inverse of the index in nearest(). Entry 175 becomes red 204, green 42
    // and blue 51.
    for (int i = 0; i < 252; i++)
        colours[i] = {GifByteType(i / 42 * 51), GifByteType(i / 6 % 7 * 255 / 6), GifByteType(i % 6 * 51)};
    ColorMapObject* palette = GifMakeMapObject(256, colours);
    // Selects GIF89a, the version that has the extension blocks used for looping and timing.
    EGifSetGifVersion(gif, true);
    EGifPutScreenDesc(gif, w, h, 8, 0, palette);
    // The 1 marks the loop block, and the two bytes after it are the number of repeats, low byte
    // first, where 0 means without end.
    const unsigned char forEver[] = {1, 0, 0};
    EGifPutExtensionLeader(gif, APPLICATION_EXT_FUNC_CODE);
    EGifPutExtensionBlock(gif, 11, "NETSCAPE2.0");
    EGifPutExtensionBlock(gif, 3, forEver);
    EGifPutExtensionTrailer(gif);
    for (const auto& frame : frames) {
        // The 4 in the flags leaves each frame standing until the next is drawn over it. The delay
        // follows with its low byte first.
        const unsigned char timing[] = {4, (unsigned char)hundredths, 0, 0};
        EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, 4, timing);
        // Without a palette of its own, a frame uses the one from the screen description.
        EGifPutImageDesc(gif, 0, 0, w, h, false, nullptr);
        std::vector<GifPixelType> row(static_cast<size_t>(w));
        for (int y = 0; y < h; y++) {
            for (int x = 0; x < w; x++) row[size_t(x)] = GifPixelType(nearest(frame[size_t(y * w + x)]));
            EGifPutLine(gif, row.data(), w);
        }
    }
    // Closing writes the end of the file, so the string is complete only after this call.
    EGifCloseFile(gif, &error);
    GifFreeMapObject(palette);
    return out;
}

// ---- the animations; t runs from 0 to 1 and starts again ----

static void waves(Canvas& p, double t) {
    p.fill(0xCCE6FF);
    for (int row = 0; row < 3; row++) {
        // The boat is drawn after the back row and before the other two, so the nearer waves cover
        // its hull.
        if (row == 1) {
            cairo_save(p.c);
            cairo_translate(p.c, p.w / 2.0, 112 + 8 * sin(t * 2 * M_PI));
            // The tilt follows the cosine while the height follows the sine, so the boat leans
            // most as it passes the middle height.
            cairo_rotate(p.c, 0.14 * cos(t * 2 * M_PI));
            p.colour(0xCC3333);
            p.oval(0, 0, 96, 34);
            p.colour(0xFFFFFF);
            cairo_move_to(p.c, 0, -84);
            cairo_line_to(p.c, 42, -14);
            cairo_line_to(p.c, 0, -14);
            cairo_fill(p.c);
            cairo_restore(p.c);
        }
        p.colour(row == 0 ? 0x66B2CC : row == 1 ? 0x3380CC : 0x004D99);
        // Circles stand 60 apart and shift by 60 in one round, so the end joins the start. The
        // middle row moves right, the other two left.
        for (int i = -1; i < 6; i++) p.circle(i * 60 + 60 * (row % 2 ? t : 1 - t), 146 + row * 20, 38);
        cairo_rectangle(p.c, 0, 146 + row * 20, p.w, 200);
        cairo_fill(p.c);
    }
}

static void party(Canvas& p, double t) {
    p.fill(0x330066);
    const unsigned colours[] = {0xFFCC00, 0xFF3399, 0x33CCFF, 0x66FF66, 0xFFFFFF};
    for (int i = 0; i < 70; i++) {
        p.colour(colours[i % 5]);
        // The multiples of 67 and 41 scatter the pieces the same way in every frame, without
        // random numbers. Piece 5 on a 280 x 160 canvas starts from x 55 and y 45, before its
        // sway. Each falls one full height per round and wraps at the bottom.
        p.oval(fmod(i * 67.0, p.w) + 8 * sin(t * 2 * M_PI + i), fmod(i * 41.0 + t * p.h, p.h), 11, 6, t * 2 * M_PI + i);
    }
    p.colour(0xFFFFFF);
    p.text(p.w / 2.0, p.h / 2.0, 40 + 6 * sin(t * 4 * M_PI), "Hooray!", true);
}

static void nod(Canvas& p, double t) {
    p.fill(0xFFCC66);
    double y = 100 + 14 * sin(t * 2 * M_PI), x = p.w / 2.0;
    p.colour(0x663300);
    for (int side : {-1, 1}) p.circle(x + side * 44, y - 42, 22);
    p.circle(x, y, 66);
    p.colour(0xFFCC99);
    p.oval(x, y + 24, 70, 50);
    p.colour(0x000000);
    // The eyes close while t is between 0.8 and 0.9, which are frames 13 and 14 of 16.
    for (int side : {-1, 1}) p.oval(x + side * 26, y - 10, 12, t > 0.8 && t < 0.9 ? 2 : 15);
    p.oval(x, y + 12, 22, 14);
    p.text(x, 196, 26, "yes yes yes", true);
}

static void kettle(Canvas& p, double t) {
    p.fill(0xCCFFE6);
    double shake = 2 * sin(t * 12 * M_PI), x = p.w / 2.0 + shake;
    for (int i = 0; i < 5; i++) {
        // The five puffs are a fifth of a round apart. Each fades out as it rises, so its jump
        // back to the spout doesn't show.
        double rise = fmod(t + i / 5.0, 1);
        p.colour(0xFFFFFF, 1 - rise);
        p.circle(x + 74 + 16 * sin(rise * 6), 84 - rise * 80, 8 + rise * 16);
    }
    p.colour(0x3366CC);
    p.round(x - 56, 88, 112, 84, 34);
    p.round(x + 36, 84, 44, 16, 8);
    p.round(x - 14, 70, 28, 22, 8);
    p.colour(0x003366);
    p.text(p.w / 2.0, 198, 24, "tea time", true);
}

static void typing(Canvas& p, double t) {
    p.fill(0x1A1A33);
    p.colour(0x33FF99);
    const std::string line = "it works on my machine";
    // The text is complete from about t = 0.77, and substr cuts the larger counts after that to
    // the length of the line. At t = 0.5 it shows 14 of 22 characters, "it works on my". The
    // cursor is on in even frames and off in odd ones.
    p.text(p.w / 2.0, p.h / 2.0, 20,
           line.substr(0, size_t(t * 1.3 * double(line.size()))) + (fmod(t * 8, 1) < 0.5 ? "_" : " "), true);
}

static void star(Canvas& p, double t) {
    p.fill(0x000033);
    for (int i = 0; i < 40; i++) {
        p.colour(0xFFFFFF, 0.5 + 0.5 * sin(t * 2 * M_PI + i));
        p.circle(fmod(i * 71.0, p.w), fmod(i * 37.0, p.h), 1.6);
    }
    p.colour(0xFFFF99);
    // The head starts left of the canvas and has passed the right edge by the last frame. The
    // seven circles behind it shrink into a tail.
    for (int i = 0; i < 8; i++) p.circle(p.w * (1.2 * t - 0.1) - i * 9, p.h * (0.1 + 0.7 * t) - i * 6, 7 - i * 0.8);
}

const std::vector<Gif>& gifs() {
    static std::once_flag once;
    static std::vector<Gif> all;
    // Drawing happens once, on the first call, and other threads calling meanwhile wait for it.
    // The list isn't changed afterwards, so callers may keep references into it.
    std::call_once(once, [] {
        const struct {
            const char *title, *words;
            void (*draw)(Canvas&, double);
            int w, h;
        } list[] = {{"Boat on the waves", "boat sea sail waves harbour", waves, 240, 210},
                    {"Hooray", "party hooray celebrate confetti yay", party, 280, 160},
                    {"Nodding bear", "yes nod bear agree ok", nod, 220, 220},
                    {"Tea time", "tea kettle coffee break", kettle, 240, 220},
                    {"Works on my machine", "code computer typing works", typing, 300, 120},
                    {"Shooting star", "star night wish space", star, 240, 180}};
        for (auto& g : list) {
            std::vector<std::vector<unsigned>> frames;
            // The last frame is at 15/16, because t = 1 would repeat the first one and make the
            // loop stutter. At 7 hundredths each, a round takes 1.12 seconds.
            for (int i = 0; i < 16; i++) {
                Canvas p(g.w, g.h);
                g.draw(p, i / 16.0);
                frames.push_back(p.pixels());
            }
            all.push_back({g.title, g.words, encodeGif(frames, g.w, g.h, 7), g.w, g.h});
        }
    });
    return all;
}

// ---- requests ----

std::string gifAddress(size_t number) {
    // The number is the position in gifs(), so reordering that list changes which animation an
    // address leads to. The ending also matters, because the check for GIF messages looks for it.
    return std::string("https://") + GIF_MEDIA_B + "/" + std::to_string(number) + "/quorvel.gif";
}

static void search(Request& r) {
    if (!r.s.gifs) throw Refusal{"GIF search isn't set up on this server yet."};
    Pkt p = packet("gifs").s("q", r.text("q"));
    for (size_t i = 0; i < gifs().size(); i++) {
        const Gif& g = gifs()[i];
        // The query must appear as one connected piece, in any case. "Tea time" is found through
        // the title, but "kettle tea" isn't found. An empty query matches every animation.
        if ((g.words + " " + lower(g.title)).find(lower(r.text("q"))) == std::string::npos) continue;
        p.records.push_back({{"prev", gifAddress(i)},
                             {"url", gifAddress(i)},
                             {"title", g.title},
                             {"w", std::to_string(g.w)},
                             {"h", std::to_string(g.h)}});
    }
    r.s.send(r.from, p);
}

static void get(Request& r) {
    Pkt p = packet("gif_data").s("url", r.text("url"));
    // The address is compared as a whole with each known one, so nothing has to be parsed, and
    // anything else is answered with the "bad" mark.
    for (size_t i = 0; i < gifs().size(); i++)
        if (r.text("url") == gifAddress(i)) return r.s.send(r.from, p.s("d", gifs()[i].data));
    r.s.send(r.from, p.s("bad", "1"));
}

void gifRoutes(Routes& routes) {
    routes["gif_search"] = {search, OWN};
    routes["gif_get"] = {get, OWN};
}

} // namespace standin
