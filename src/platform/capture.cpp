// The X server's root window, read through shared memory on a connection of its own.
#include "platform/capture.h"

#include <sys/shm.h>

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XShm.h>
#include <X11/extensions/Xrandr.h>

namespace {

struct Disconnect {
    void operator()(Display* display) const { XCloseDisplay(display); }
};
using ServerLink = std::unique_ptr<Display, Disconnect>;

constexpr unsigned long RED_OF_8 = 0xFF0000, RED_OF_10 = 0x3FF00000; // with 8 or 10 bits a colour

// Returns null if the root window has no picture, as under Xwayland: that refuses a plain request for one, but answers
// a request through shared memory with a black picture.
ServerLink connectToPicture() {
    ServerLink display(XOpenDisplay(nullptr));
    if (!display) return nullptr;
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; }); // by default a refusal ends the program
    XImage* pixel = XGetImage(display.get(), DefaultRootWindow(display.get()), 0, 0, 1, 1, AllPlanes, ZPixmap);
    if (!pixel) return nullptr;
    bool known = pixel->red_mask == RED_OF_8 || pixel->red_mask == RED_OF_10;
    bool usual = pixel->bits_per_pixel == 32 && known && pixel->byte_order == LSBFirst;
    XDestroyImage(pixel);
    return usual ? std::move(display) : nullptr;
}

MonitorLayout layoutOf(Display* display) {
    MonitorLayout layout;
    unsigned mark = 0, order = 0;
    int count = -1; // stays -1 if the server knows no monitors
    XRRMonitorInfo* all = display ? XRRGetMonitors(display, DefaultRootWindow(display), True, &count) : nullptr;
    for (int i = 0; i < count; i++) {
        const XRRMonitorInfo& m = all[i];
        layout.monitors.push_back({m.x, m.y, m.x + m.width, m.y + m.height});
        layout.names.push_back(m.name);
        std::string text;
        for (long n : {long(m.name), long(m.x), long(m.y), long(m.width), long(m.height)})
            text += std::to_string(n) + " ";
        const unsigned monitor = unsigned(std::hash<std::string>()(text));
        mark += monitor; // a sum, so that it doesn't matter which monitor is the primary one
        order = order * 31 + monitor;
    }
    if (all) XRRFreeMonitors(all);
    if (display && count < 0) {
        Screen* screen = DefaultScreenOfDisplay(display);
        layout.monitors.push_back({0, 0, WidthOfScreen(screen), HeightOfScreen(screen)});
    }
    layout.mark = int(mark);
    layout.order = int(order);
    return layout;
}

// Memory for one picture that the server writes into.
class Sheet {
public:
    Sheet(Display* display, int width, int height) : display(display) {
        const int screen = DefaultScreen(display);
        const size_t bytes = size_t(width) * 4 * size_t(height);
        shared = share(bytes);
        if (!shared) own.resize(bytes);
        image =
            XShmCreateImage(display, DefaultVisual(display, screen), unsigned(DefaultDepth(display, screen)), ZPixmap,
                            shared ? segment.shmaddr : own.data(), &segment, unsigned(width), unsigned(height));
    }
    ~Sheet() {
        if (image) XDestroyImage(image);
        if (segment.shmaddr) shmdt(segment.shmaddr);
    }
    Sheet(const Sheet&) = delete;

    bool read(int x, int y) {
        if (!image) return false;
        Window root = DefaultRootWindow(display);
        shared = shared && XShmGetImage(display, root, image, x, y, AllPlanes);
        // Otherwise the picture comes over the connection, which is slower.
        if (!shared && !XGetSubImage(display, root, x, y, unsigned(image->width), unsigned(image->height), AllPlanes,
                                     ZPixmap, image, 0, 0))
            return false;
        if (image->red_mask == RED_OF_10) dropFineShades();
        return true;
    }
    Pixels pixels() const { return {reinterpret_cast<uint8_t*>(image->data), image->width, image->height}; }

private:
    bool share(size_t bytes) {
        segment.shmid = shmget(IPC_PRIVATE, bytes, IPC_CREAT | 0600);
        void* memory = shmat(segment.shmid, nullptr, 0);
        shmctl(segment.shmid, IPC_RMID, nullptr); // freed with its last user, however this process ends
        if (memory == reinterpret_cast<void*>(-1)) return false;
        segment.shmaddr = static_cast<char*>(memory);
        if (!XShmQueryExtension(display) || !XShmAttach(display, &segment)) return false;
        // For a server on another machine, or outside our container, that id may be other memory: ours stays unused.
        XSync(display, False);
        shmid_ds state{};
        return shmctl(segment.shmid, IPC_STAT, &state) == 0 && state.shm_nattch > 1;
    }

    void dropFineShades() { // turns 10 bits a colour into 8
        auto* pixel = reinterpret_cast<uint32_t*>(image->data);
        for (uint32_t* end = pixel + size_t(image->width) * size_t(image->height); pixel < end; pixel++)
            *pixel = (*pixel >> 22 & 255) << 16 | (*pixel >> 12 & 255) << 8 | (*pixel >> 2 & 255);
    }

    Display* display;
    XShmSegmentInfo segment{};
    std::vector<char> own; // where no memory can be shared
    XImage* image = nullptr;
    bool shared = false;
};

ScreenReader::Result compare(const Pixels& now, const Pixels& before) {
    const size_t row = size_t(now.width) * 4;
    int differing = 0;
    for (size_t at = 0; at < now.bytes(); at += row)
        if (memcmp(now.data + at, before.data + at, row) && ++differing > now.height / 10) return ScreenReader::CHANGED;
    return differing ? ScreenReader::TOUCHED : ScreenReader::SAME;
}

} // namespace

bool screenIsReadable() { return connectToPicture() != nullptr; }

MonitorLayout monitorLayout() {
    static Display* const display = XOpenDisplay(nullptr); // the dialog for choosing a monitor asks in every frame
    return layoutOf(display);
}

// Readings go into two sheets in turn, so that each can be compared with the one before.
struct ScreenReader::Server {
    ServerLink display = connectToPicture();
    RECT inside{};
    std::unique_ptr<Sheet> newest, before;

    explicit Server(const RECT& area) {
        if (!display) return;
        Screen* screen = DefaultScreenOfDisplay(display.get());
        RECT root{0, 0, WidthOfScreen(screen), HeightOfScreen(screen)};
        if (!IntersectRect(&inside, &area, &root)) return;
        for (auto* sheet : {&newest, &before})
            *sheet = std::make_unique<Sheet>(display.get(), inside.right - inside.left, inside.bottom - inside.top);
    }
    bool read() {
        newest.swap(before);
        return newest && newest->read(inside.left, inside.top);
    }
};

ScreenReader::ScreenReader(RECT area, int layoutMark) : area(area), layoutMark(layoutMark) {}
ScreenReader::~ScreenReader() = default;

// The layout is asked for after the picture, so that a change between the two is noticed. Then the picture is read
// again, because it may show another monitor.
ScreenReader::Result ScreenReader::read() {
    constexpr int MOST_CHANGES = 10; // in a row
    for (int changes = 0; changes < MOST_CHANGES; changes++) {
        const Result result = readArea();
        if (!server->display) return FAILED;
        MonitorLayout now = layoutOf(server->display.get());
        if (!layoutMark) layoutMark = now.mark;
        const bool same = now.mark == layoutMark;
        if (!same && !follow(now)) return REARRANGED;
        layoutMark = now.mark;
        layout = std::move(now);
        if (same) return result;
        server.reset(); // connects again, because the connection remembers the old size of the screen
    }
    return REARRANGED;
}

// Sets `area` to where the chosen monitor is now, for example because a game has changed its resolution. Returns false
// if a monitor has come or gone, or if it isn't clear which one was chosen: two can show the same.
bool ScreenReader::follow(const MonitorLayout& now) {
    const auto isChosen = [this](const RECT& monitor) { return EqualRect(&monitor, &area); };
    if (std::ranges::count_if(layout.monitors, isChosen) != 1) return false;
    if (layout.names.empty() || !std::ranges::is_permutation(now.names, layout.names)) return false;
    const auto chosen = std::ranges::find_if(layout.monitors, isChosen) - layout.monitors.begin();
    const auto there = std::ranges::find(now.names, layout.names[size_t(chosen)]) - now.names.begin();
    area = now.monitors[size_t(there)];
    return true;
}

ScreenReader::Result ScreenReader::readArea() {
    if (server && server->read()) return compare(picture(), server->before->pixels());
    server = std::make_unique<Server>(area); // the first time, and when the screen has become smaller
    return server->read() ? CHANGED : FAILED;
}

Pixels ScreenReader::picture() const { return server->newest->pixels(); }
