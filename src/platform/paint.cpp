// Decides when windows are painted, and shows finished frames on the screen.
// A top-level window has one picture. Its children paint on it after the window itself.
#include <sys/mman.h>

#include "platform/edit_internal.h"

namespace {

// Memory for the pixels of one large picture. It is not on the heap, where a small block that stays could keep all of
// it in use. In large pages if possible: getting a frame's memory in small pages takes longer than painting the frame.
struct Sheet {
    static constexpr size_t PAGE = 2 << 20;
    explicit Sheet(size_t size) : size(size) { madvise(pixels(), size, MADV_HUGEPAGE); }
    ~Sheet() {
        if (block != MAP_FAILED) munmap(block, size + PAGE);
    }
    uint8_t* pixels() const { return reinterpret_cast<uint8_t*>((uintptr_t(block) + PAGE - 1) / PAGE * PAGE); }

    size_t size;
    void* block = mmap(nullptr, size + PAGE, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
};

// Released memory is kept for the next pictures, the newest first: a shared screen needs thirty a second. Any thread.
std::mutex g_sparesMx;
auto& g_spares = *new std::deque<std::unique_ptr<Sheet>>; // never destroyed: threads may still return memory at exit

std::unique_ptr<Sheet> takeSheet(size_t size) {
    std::unique_lock lock(g_sparesMx);
    auto fits = std::ranges::find_if(g_spares, [=](auto& s) { return s->size >= size && s->size - size <= size / 8; });
    if (fits == g_spares.end()) return std::make_unique<Sheet>(size);
    std::unique_ptr<Sheet> sheet = std::move(*fits);
    g_spares.erase(fits);
    lock.unlock();
    memset(sheet->pixels(), 0, size);
    return sheet;
}

void giveBack(void* sheet) {
    constexpr size_t MOST = 32 << 20;
    std::lock_guard lock(g_sparesMx);
    g_spares.emplace_front(static_cast<Sheet*>(sheet));
    size_t bytes = 0;
    for (const auto& spare : g_spares) bytes += spare->size;
    for (; bytes > MOST; g_spares.pop_back()) bytes -= g_spares.back()->size;
}

} // namespace

void qv_dropSpareSheets() {
    std::lock_guard lock(g_sparesMx);
    g_spares.clear();
}

cairo_surface_t* qv_newFrame(int w, int h) {
    constexpr size_t LARGE = 512 << 10;
    const size_t size = size_t(w) * 4 * size_t(h);
    std::unique_ptr<Sheet> sheet = size < LARGE ? nullptr : takeSheet(size);
    if (!sheet || sheet->block == MAP_FAILED) return cairo_image_surface_create(CAIRO_FORMAT_ARGB32, w, h);
    static const cairo_user_data_key_t owner = {};
    cairo_surface_t* frame = cairo_image_surface_create_for_data(sheet->pixels(), CAIRO_FORMAT_ARGB32, w, h, w * 4);
    if (cairo_surface_set_user_data(frame, &owner, sheet.get(), giveBack) == CAIRO_STATUS_SUCCESS) sheet.release();
    return frame;
}

static int widthOf(const QvWnd* w) { return std::max(1, w->rect.right - w->rect.left); }
static int heightOf(const QvWnd* w) { return std::max(1, w->rect.bottom - w->rect.top); }

void qv_releaseSurfaces(QvWnd* top) {
    if (top->surface) cairo_surface_destroy(std::exchange(top->surface, nullptr));
    top->uncovered = 1;
}

static void ensureSurface(QvWnd* top) {
    int width = widthOf(top), height = heightOf(top);
    if (top->surface && cairo_image_surface_get_width(top->surface) == width &&
        cairo_image_surface_get_height(top->surface) == height)
        return;
    qv_releaseSurfaces(top);
    top->surface = qv_newFrame(width, height);
    top->needPaint = 1;
}

static RECT g_part; // the part of the top-level window that is being painted

static RECT wholeOf(const QvWnd* top) { return {0, 0, widthOf(top), heightOf(top)}; }

// --- Device contexts --------------------------------------------------------------------------------------------

static HDC makeDC(QvWnd* w) {
    QvWnd* top = qv_top(w);
    ensureSurface(top);
    bool own = w == top && qvs().painting == top; // it is being painted, perhaps only a part
    QvDC* dc = new QvDC;
    dc->wnd = w;
    dc->font = qv::defaultFont();

    POINT origin;
    RECT clip = own ? g_part : RECT{0, 0, w->rect.right - w->rect.left, w->rect.bottom - w->rect.top};
    for (QvWnd* p = w; p != top; p = p->parent) {
        OffsetRect(&clip, p->rect.left, p->rect.top);
        origin = {origin.x + p->rect.left, origin.y + p->rect.top};
        RECT parent{0, 0, p->parent->rect.right - p->parent->rect.left, p->parent->rect.bottom - p->parent->rect.top};
        IntersectRect(&clip, &clip, &parent);
    }
    dc->bind(top->surface, origin.x, origin.y, clip);
    return dc;
}

static void freeDC(HDC dc) {
    if (dc->cr) cairo_destroy(dc->cr);
    delete dc;
}

HDC BeginPaint(HWND w, PAINTSTRUCT* ps) {
    *ps = {};
    ps->hdc = makeDC(w);
    if (qvs().painting == w) ps->rcPaint = g_part;
    else GetClientRect(w, &ps->rcPaint);
    return ps->hdc;
}

BOOL EndPaint(HWND, const PAINTSTRUCT* ps) {
    if (ps && ps->hdc) freeDC(ps->hdc);
    return TRUE;
}

HDC GetDC(HWND w) {
    if (!w) return qv_screenDC();
    if (!qv_alive(w)) return nullptr;
    qvs().needPresent.insert(qv_top(w));
    return makeDC(w);
}

int ReleaseDC(HWND w, HDC dc) {
    if (w && dc && dc != qv_screenDC()) freeDC(dc);
    return TRUE;
}

// --- Asking for a painting --------------------------------------------------------------------------------------

static RECT placeOf(QvWnd* child) { // its place in the top-level window
    RECT r = child->rect;
    for (QvWnd* p = child->parent; p && p->parent; p = p->parent) OffsetRect(&r, p->rect.left, p->rect.top);
    return r;
}

enum : uint8_t { ALL = 1, PART = 2 }; // values of needPaint and needCompose

static RECT around(const RECT& a, const RECT& b) {
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

static void markStale(QvWnd* top, const RECT& r) {
    if (top->needCompose == ALL) return;
    top->stale = top->needCompose ? around(top->stale, r) : r;
    top->needCompose = PART;
}

// The part of each window that has to be painted, if not all of it. Any thread.
static std::mutex g_changedMx;
static std::map<QvWnd*, RECT> g_changed;

static void markPart(QvWnd* top, const RECT& r) {
    std::lock_guard lock(g_changedMx);
    uint8_t before = 0;
    if (top->needPaint.compare_exchange_strong(before, PART)) g_changed[top] = r;
    else if (before == PART) g_changed[top] = around(g_changed[top], r);
}

void qv_childMoved(QvWnd* top) {
    const RECT all = wholeOf(top); // while all of it is painted, its children follow anyway
    if (qvs().painting != top || !EqualRect(&g_part, &all)) top->needPaint = ALL;
}

// Returns the part that has to be painted. After this, it counts as painted.
static RECT takeChanged(QvWnd* top) {
    std::lock_guard lock(g_changedMx);
    RECT part = wholeOf(top);
    if (top->needPaint.exchange(0) == PART) IntersectRect(&part, &part, &g_changed[top]);
    return part;
}

BOOL InvalidateRect(HWND w, const RECT* part, BOOL) {
    if (w) {
        if (!qv_alive(w)) return FALSE;
        // A caret blinks twice a second, all day long: that must not paint whole frames. But `stale` has no lock.
        if (w->parent && std::this_thread::get_id() == g_uiThread) markStale(qv_top(w), placeOf(w));
        else if (part && !w->parent) markPart(w, *part);
        else qv_top(w)->needPaint = ALL;
    } else {
        std::lock_guard lock(qvs().winsMx);
        for (QvWnd* other : qvs().wins)
            if (!other->parent) other->needPaint = ALL;
    }
    if (std::this_thread::get_id() != g_uiThread) qv_wake();
    return TRUE;
}

BOOL RedrawWindow(HWND w, const RECT* r, HRGN, UINT flags) {
    InvalidateRect(w, r, FALSE);
    if (!qv_alive(w)) return TRUE;
    if (flags & RDW_ALLCHILDREN) qv_top(w)->needPaint = ALL;
    if (flags & RDW_UPDATENOW) qv_paintNow(qv_top(w));
    return TRUE;
}

BOOL UpdateWindow(HWND w) {
    if (qv_alive(w)) qv_paintNow(qv_top(w));
    return TRUE;
}

// --- Presenting -------------------------------------------------------------------------------------------------

// True if the screen has the format of a frame. One with alpha has not: a frame's fourth byte may be anything.
static bool sameLayout(const SDL_PixelFormat* f) {
    return f->BytesPerPixel == 4 && f->Rmask == 0xFF0000 && f->Gmask == 0xFF00 && f->Bmask == 0xFF && !f->Amask;
}

// Shows this part of the frame. The screen may be at another computer: unchanged rows above and below are not sent.
static void present(QvWnd* top, RECT part) {
    cairo_surface_t* frame = top->surface;
    if (!top->sdlWindow || !top->visible || !frame) return;
    SDL_Surface* screen = SDL_GetWindowSurface(top->sdlWindow);
    if (!screen) return;
    cairo_surface_flush(frame);
    const uint8_t* from = cairo_image_surface_get_data(frame);
    const int stride = cairo_image_surface_get_stride(frame);
    const RECT all = {0, 0, cairo_image_surface_get_width(frame), cairo_image_surface_get_height(frame)};
    const RECT shown = {0, 0, screen->w, screen->h};
    if (!EqualRect(&all, &shown)) part = all; // SDL may have made a new picture for the screen
    IntersectRect(&part, &part, &all);
    if (!from || !IntersectRect(&part, &part, &shown) || SDL_LockSurface(screen) != 0) return;

    const int width = part.right - part.left, height = part.bottom - part.top;
    uint8_t* to = static_cast<uint8_t*>(screen->pixels) + size_t(part.top) * screen->pitch +
                  size_t(part.left) * screen->format->BytesPerPixel;
    from += size_t(part.top) * stride + size_t(part.left) * 4;
    SDL_Rect changed = {part.left, part.top, width, height};
    if (sameLayout(screen->format)) {
        int first = height, end = 0;
        for (int y = 0; y < height; y++, to += screen->pitch, from += stride) {
            if (!memcmp(to, from, size_t(width) * 4)) continue;
            memcpy(to, from, size_t(width) * 4);
            first = std::min(first, y);
            end = y + 1;
        }
        if (!top->uncovered) {
            changed.y += first;
            changed.h = end - first;
        }
    } else {
        SDL_ConvertPixels(width, height, SDL_PIXELFORMAT_RGB888, from, stride, screen->format->format, to,
                          screen->pitch);
    }
    SDL_UnlockSurface(screen);
    if (EqualRect(&part, &all)) top->uncovered = 0;
    if (changed.h > 0) SDL_UpdateWindowSurfaceRects(top->sdlWindow, &changed, 1);
}

void qv_present(QvWnd* top) { present(top, wholeOf(top)); }

// --- Painting ---------------------------------------------------------------------------------------------------

static void paintChildren(QvWnd* w, const RECT& part) {
    for (QvWnd* child : std::vector(w->children)) { // a copy, because painting may change the list
        RECT place, common;
        if (!qv_alive(child) || !child->visible || !child->redraw) continue;
        place = placeOf(child);
        if (!IntersectRect(&common, &place, &part)) continue;
        child->proc(child, WM_PAINT, 0, 0);
        if (qv_alive(child)) paintChildren(child, part);
    }
}

// Paints the children that need it onto the frame, and shows what has changed on the screen.
static void showChildren(QvWnd* top) {
    QvState& s = qvs();
    RECT part = wholeOf(top);
    const bool drawn = s.needPresent.count(top); // through GetDC since the last frame, anywhere in the window
    if (uint8_t what = std::exchange(top->needCompose, 0)) {
        if (what == PART) IntersectRect(&part, &part, &top->stale);
        paintChildren(top, part);
        if (!qv_alive(top)) return;
    }
    present(top, drawn ? wholeOf(top) : part);
    s.needPresent.erase(top);
}

// True if the user has typed without scrolling the text field. One that scrolls may become taller in the next frame.
static bool typedInPlace(const QvWnd* top) {
    QvWnd* field = qvs().focus;
    if (top->uncovered || top->needCompose != PART || !qv_alive(field) || qv_top(field) != top) return false;
    if (!field->edit || !field->edit->revealCaret) return false; // the caret has not moved since the last frame
    const LONG before = field->edit->scroll.y;
    return editScroll(field).y == before;
}

void qv_paintNow(QvWnd* top) {
    QvState& s = qvs();
    if (!qv_alive(top) || !top->visible || !qv_isMapped(top)) return;
    ensureSurface(top);
    if (top->redraw && top->needPaint && typedInPlace(top)) showChildren(top); // shows the letter before the frame
    if (!qv_alive(top)) return;
    if (top->redraw && top->needPaint) {
        const RECT part = takeChanged(top), all = wholeOf(top);
        QvWnd* outer = std::exchange(s.painting, top);
        const RECT outerPart = std::exchange(g_part, part);
        top->proc(top, WM_ERASEBKGND, 0, 0);
        if (qv_alive(top)) top->proc(top, WM_PAINT, 0, 0);
        s.painting = outer;
        g_part = outerPart;
        if (!qv_alive(top) || !top->surface) return;
        if (EqualRect(&part, &all)) top->needCompose = ALL;
        else markStale(top, part);
    }
    showChildren(top);
}
