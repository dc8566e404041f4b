/*
 * Starts a desktop as a child process and draws on it with Xlib. The constructor reads the
 * display's name from the child's output and keeps the write end of its input; the destructor
 * closes that end, at which the child finishes. The windows for band and page are made at first
 * use. Methods that draw or divide end with XSync, so the server has handled their requests when
 * they return.
 */
#include "driver/otherdesk.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#include <cairo.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <random>

struct OtherDesk::Screen {
    pid_t keeper = -1;
    int leash = -1; // the desktop ends when this is closed
    Display* display = nullptr;
    Window band = 0, page = 0;
    Pixmap text = 0;

    // Bypasses the window manager, which could otherwise move or frame the window. It is raised
    // over what is already there.
    Window cover(int width) const {
        XSetWindowAttributes bare = {};
        bare.override_redirect = True;
        Window w = XCreateWindow(display, DefaultRootWindow(display), 0, 0, unsigned(width), HEIGHT, 0, CopyFromParent,
                                 InputOutput, CopyFromParent, CWOverrideRedirect, &bare);
        XMapRaised(display, w);
        return w;
    }
    void writePage();
};

OtherDesk::OtherDesk(int depth) : screen(std::make_unique<Screen>()) {
    int in[2], out[2];
    // The child must not inherit the write end of its own input, or `cat` would never see that end
    // close. The copies made by adddup2 stay open in it.
    if (pipe2(in, O_CLOEXEC) || pipe2(out, O_CLOEXEC)) abort();
    posix_spawn_file_actions_t streams;
    posix_spawn_file_actions_init(&streams);
    posix_spawn_file_actions_adddup2(&streams, in[0], 0);
    posix_spawn_file_actions_adddup2(&streams, out[1], 1);
    const std::string size = "QV_SCREEN=1920x1080x" + std::to_string(depth);
    const char* words[] = {"env", size.c_str(), QV_WITH_DISPLAY, "sh", "-c", "echo $DISPLAY; cat", nullptr};
    if (posix_spawnp(&screen->keeper, "env", &streams, nullptr, const_cast<char**>(words), environ)) abort();
    posix_spawn_file_actions_destroy(&streams);
    close(in[0]);
    close(out[1]);
    screen->leash = in[1];
    // If the child ends without printing a name, read returns 0, the name stays empty and the
    // constructor aborts.
    for (char c; read(out[0], &c, 1) == 1 && c != '\n';) name += c;
    close(out[0]);
    if (name.empty() || !(screen->display = XOpenDisplay(name.c_str()))) abort();
}

OtherDesk::~OtherDesk() {
    // Goes first, because by default Xlib ends the whole process when the server disappears under
    // an open connection.
    XCloseDisplay(screen->display);
    close(screen->leash);
    waitpid(screen->keeper, nullptr, 0);
}

std::string OtherDesk::moveTo(const std::string& display) {
    std::string before = getenv("DISPLAY") ? getenv("DISPLAY") : "";
    setenv("DISPLAY", display.c_str(), 1);
    return before;
}

void OtherDesk::paintBand(uint32_t rgb) {
    if (!screen->band) screen->band = screen->cover(BAND);
    // At depth 30 each colour has ten bits, so its eight move to the top of them: 0xFF8040 becomes
    // 0x3FC80100.
    if (DefaultDepth(screen->display, 0) == 30) rgb = (rgb & 0xFF0000) << 6 | (rgb & 0xFF00) << 4 | (rgb & 0xFF) << 2;
    XSetWindowBackground(screen->display, screen->band, rgb);
    XClearWindow(screen->display, screen->band);
    XSync(screen->display, False);
}

void OtherDesk::divide(const std::vector<Monitor>& monitors) {
    Display* display = screen->display;
    const Window root = DefaultRootWindow(display);
    int count = 0;
    XRRMonitorInfo* before = XRRGetMonitors(display, root, True, &count);
    // Deletes what an earlier call has set, but not the monitors that the server makes by itself.
    for (int i = 0; i < count; i++)
        if (!before[i].automatic) XRRDeleteMonitor(display, root, before[i].name);
    XRRFreeMonitors(before);
    XRRScreenResources* all = XRRGetScreenResources(display, root);
    for (const Monitor& m : monitors) {
        XRRMonitorInfo info = {};
        info.name = XInternAtom(display, m.name.c_str(), False);
        std::tie(info.x, info.y, info.width, info.height) = std::tie(m.x, m.y, m.width, m.height);
        info.noutput = &m == &monitors[0]; // takes the output of the server's own monitor, which disappears
        info.outputs = all->outputs;
        XRRSetMonitor(display, root, &info);
    }
    XRRFreeScreenResources(all);
    XSync(display, False);
}

void OtherDesk::atOnce(const std::function<void()>& change) {
    XGrabServer(screen->display);
    change();
    XUngrabServer(screen->display);
    // Also sends the ungrab, which could otherwise wait in Xlib's buffer while all other programs
    // stand still.
    XSync(screen->display, False);
}

// The page is two screens high. Small text from edge to edge is about the hardest picture for an encoder.
void OtherDesk::Screen::writePage() {
    text = XCreatePixmap(display, page, WIDTH, 2 * HEIGHT, unsigned(DefaultDepth(display, 0)));
    cairo_surface_t* paper = cairo_image_surface_create(CAIRO_FORMAT_RGB24, WIDTH, 2 * HEIGHT);
    cairo_t* cr = cairo_create(paper);
    cairo_set_source_rgb(cr, 1, 1, 1);
    cairo_paint(cr);
    cairo_set_font_size(cr, 15);
    const char* words[] = {"harbour ", "the ", "wind ", "turns ", "north, ", "and ", "boats ", "come ", "home. "};
    // Has the default seed, so the page is the same in every run.
    std::minstd_rand chance;
    for (int y = 20; y < 2 * HEIGHT; y += 24) {
        std::string line;
        for (size_t length = 60 + chance() % 170; line.size() < length;) line += words[chance() % std::size(words)];
        // Every fifth line is blue: y is 20, 44, 68, 92, 116, 140, and only 20 and 140 divide by
        // 5.
        cairo_set_source_rgb(cr, 0.1, 0.1, y % 5 ? 0.1 : 0.7);
        cairo_move_to(cr, 40, y);
        cairo_show_text(cr, line.c_str());
    }
    cairo_destroy(cr);
    XImage* image =
        XCreateImage(display, DefaultVisual(display, 0), 24, ZPixmap, 0,
                     reinterpret_cast<char*>(cairo_image_surface_get_data(paper)), WIDTH, 2 * HEIGHT, 32, 0);
    XPutImage(display, text, DefaultGC(display, 0), image, 0, 0, 0, 0, WIDTH, 2 * HEIGHT);
    image->data = nullptr; // belongs to `paper`
    XDestroyImage(image);
    cairo_surface_destroy(paper);
}

void OtherDesk::showPage(int scrolled) {
    if (!screen->page) {
        screen->page = screen->cover(WIDTH);
        screen->writePage();
    }
    // Keeps the copied part inside the pixmap: 1500 becomes 420, which shows rows 420 to 1499 of
    // 2160. `scrolled` must not be negative.
    XCopyArea(screen->display, screen->text, screen->page, DefaultGC(screen->display, 0), 0, scrolled % HEIGHT, WIDTH,
              HEIGHT, 0, 0);
    XSync(screen->display, False);
}
