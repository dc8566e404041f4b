#include "requests.h"
#include "standin.h"

const char* const DEMO_NAME = "mira";
const char* const DEMO_PASSWORD = "blue-kettle";
const char* const DEMO_TOKEN = "demo-session-of-mira";

namespace standin {

void fillDemo(Service& s) {
    World& w = s.w;
    auto person = [&](const char* name, const char* display) {
        Id uid = w.newId();
        Account& a = w.accounts[uid];
        a.uid = uid;
        a.name = name;
        a.display = display;
        a.password = DEMO_PASSWORD;
        a.email = std::string(name) + "@example.test";
        a.away = "online";
        a.created = nowS() - 86400 * 400;
        return uid;
    };
    Id mira = person(DEMO_NAME, "Mira"), tovi = person("tovi", "Tovi");
    w.tokens[DEMO_TOKEN] = mira;
    Id gid = newServer(w, mira, "Harbour");
    w.accounts[mira].serverOrder = {gid};
    joinServer(s, gid, tovi);
    Message m;
    m.cid = w.channelsOf(gid)[0]->cid;
    m.uid = tovi;
    m.content = "Morning all, the **tide** is in.";
    post(s, m);
}

} // namespace standin
