// Reward ads: watching two of them gives Quor+ for a day.
#include "canvas.h"
#include "requests.h"

namespace standin {

static const int SECONDS = 5;

static void start(Request& r) {
    if (r.me().adNext > nowS()) throw Refusal{"The next ad isn't ready yet."};
    // Must come before the packet is built, which reads the captcha and its id from the client.
    newCaptcha(r);
    // The token belongs to the connection, so starting another ad makes the earlier one worthless.
    // The count of watched ads belongs to the account and outlasts the connection.
    r.from.ad = randomText(12);
    r.from.adAt = nowS();
    Pkt p = packet("ad").s("token", r.from.ad).s("title", "Harbour Tea: a warm cup after a cold day");
    p.s("secs", SECONDS).s("house", "1").s("img", scene(SEA, 720, 405, "ad.jpg").data);
    r.s.send(r.from, p.s("cap_id", r.from.captchaId).s("cap", captchaPicture(r.from.captcha)));
}

static void finish(Request& r) {
    Account& me = r.me();
    if (r.from.ad.empty() || r.from.ad != r.text("token")) throw Refusal{"This ad has expired."};
    if (nowS() < r.from.adAt + SECONDS) throw Refusal{"Please watch the ad to its end."};
    // A wrong answer keeps the token and the start time, so the user gets a new picture without
    // watching the ad again.
    if (lower(r.text("cap")) != lower(r.from.captcha) && r.s.captchas) {
        newCaptcha(r);
        r.s.send(r.from, packet("ad_captcha")
                             .s("cap", captchaPicture(r.from.captcha))
                             .s("msg", "Those aren't the characters in the picture."));
        return;
    }
    // Without its token the same ad can't be counted twice.
    r.from.ad.clear();
    // The first ad reports progress 1. The second grants the reward and resets the count, so it
    // reports 0. The next ad is ready after 12 hours, while the reward still runs; earning it
    // again then sets the end to a day from that moment and doesn't add a day to the old end.
    bool granted = ++me.adsWatched == 2;
    if (granted) {
        me.adsWatched = 0;
        me.plusUntil = nowS() + 86400;
        me.adNext = nowS() + 43200;
    }
    r.s.send(r.from,
             packet("ad_done").s("granted", granted ? "1" : "0").s("progress", me.adsWatched).s("next", me.adNext));
    r.s.syncAccount(me.uid);
}

void adRoutes(Routes& routes) {
    routes["ad_start"] = {start, OWN};
    routes["ad_finish"] = {finish, OWN};
}

} // namespace standin
