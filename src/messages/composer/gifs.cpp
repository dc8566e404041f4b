// Loads the GIFs for the picker and the message list through the service.
#include "messages/composer/gifpanel.h"
#include "net/session.h"
#include "store/caches.h"
#include "ui/nextframe.h"

Gdiplus::Bitmap* gifFor(const std::string& url) {
    const uint32_t ANSWER_MS = 20000; // request again if there is no answer after this time
    GifImg& gif = g_gifs[url];
    const uint32_t now = GetTickCount(), upTo = g_net.answeredUpTo(); // what was asked after `upTo` may still come
    gif.usedAt = now;
    if (gif.state == GIF_READY) return gif.pic.get();
    if (gif.state == GIF_FAILED) return nullptr;
    if (gif.state != GIF_ASKED || int(upTo - gif.askedAt) > int(ANSWER_MS)) {
        gif.state = GIF_ASKED;
        gif.askedAt = now;
        g_net.send(Pkt("gif_get").s("url", url));
    }
    frameIn(gif.askedAt + ANSWER_MS + 1 - upTo);
    return nullptr;
}
