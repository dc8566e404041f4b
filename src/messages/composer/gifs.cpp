// The GIFs that the picker and the message list show, fetched through the service.
#include "messages/composer/gifpanel.h"
#include "net/session.h"
#include "store/caches.h"
#include "ui/nextframe.h"

Gdiplus::Bitmap* gifFor(const std::string& url) {
    const uint32_t ANSWER_MS = 20000; // a question without an answer is repeated after this
    GifImg& gif = g_gifs[url];
    uint32_t now = GetTickCount();
    gif.usedAt = now;
    if (gif.state == GIF_READY) return gif.pic.get();
    if (gif.state == GIF_FAILED) return nullptr;
    if (g_net.answersWait()) gif.askedAt = now; // asked for twice it would hold up the line twice
    if (gif.state != GIF_ASKED || now - gif.askedAt > ANSWER_MS) {
        gif.state = GIF_ASKED;
        gif.askedAt = now;
        g_net.send(Pkt("gif_get").s("url", url));
    }
    frameIn(ANSWER_MS + 1 - (now - gif.askedAt));
    return nullptr;
}
