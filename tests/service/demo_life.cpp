/*
 * Makes invented people react: they answer messages and speak in a voice channel. bringToLife()
 * connects both parts to the service: a hook for each message, and a timer that chat() sets again
 * on every run. Whatever happens later goes through Service::later(), with ids that are looked up
 * again when the time comes, since the channel may be deleted meanwhile. The position in the
 * speech is kept in one Chatter, which the timer's callback keeps alive.
 */
#include "canvas.h"
#include "demo.h"

namespace standin {

static const char* const ANSWERS[] = {"Ha, I was just thinking the same.",
                                      "Yes! Give me five minutes.",
                                      "Tell me more?",
                                      "Sounds good to me 👍",
                                      "I'll ask around and come back to you.",
                                      "That made my day, thank you ❤️"};

// A person who gets a message or is mentioned types for a while, and answers.
static void answer(Service& s, const Message& m) {
    Channel& c = s.w.channels[m.cid];
    // In a direct conversation the other person answers. In a server it is a member mentioned as
    // "@name", and 0 stands for nobody, which ends the function below.
    Id who = c.gid ? 0 : c.peer(m.uid);
    size_t length = 0; // of the longest name that matches: "@omer" doesn't mention "o"
    if (c.gid)
        for (auto& [uid, member] : s.w.servers[c.gid].members) {
            Account* a = s.w.account(uid);
            if (!a || a->name.size() <= length || lower(m.content).find("@" + a->name) == std::string::npos) continue;
            who = uid;
            length = a->name.size();
        }
    Account* a = s.w.account(who);
    // No answer comes from somebody who is away as "offline", is really connected, or wrote the
    // message, nor in a conversation that is still a request.
    if (!a || a->away == "offline" || s.online(who) || who == m.uid || c.request) return;
    auto type = [&s, cid = m.cid, who] {
        if (Channel* c = s.w.channel(cid)) s.toChannel(*c, packet("typing").s("cid", cid).s("uid", who));
    };
    auto write = [&s, cid = m.cid, who, to = m.mid] {
        if (!s.w.channel(cid)) return;
        Message reply;
        reply.cid = cid;
        reply.uid = who;
        // In a server the answer quotes the message, in a direct conversation it doesn't.
        reply.reply = s.w.channels[cid].gid ? to : 0;
        reply.content = ANSWERS[size_t(to / 1000 + who) % std::size(ANSWERS)];
        post(s, reply);
    };
    s.later(900, type);
    s.later(3200, write);
}

// The people in a voice channel take turns, as long as somebody can hear them.
struct Chatter {
    // One set of frames for even turns and one for odd, each made when first needed and then used
    // again.
    std::vector<std::string> frames[2];
    Id next = 0; // when the next frame is due, in milliseconds
    unsigned sequence = 0;
    size_t turn = 0, at = 0;
};

static void speak(Service& s, Chatter& chatter, Id room, Id speaker) {
    Pkt p = packet("va").s("u", speaker).s("c", "o").s("q", std::to_string(chatter.sequence++));
    p.s("d", chatter.frames[chatter.turn % 2][chatter.at++]);
    for (Client& c : s.clients) {
        auto v = s.w.voice.find(c.uid);
        // The client number must match too, so that only the client that joined the voice channel
        // gets the sound, not others of the same account.
        if (v != s.w.voice.end() && v->second.client == c.no && v->second.cid == room) s.send(c, p);
    }
}

static void chat(Service& s, const std::shared_ptr<Chatter>& chatter) {
    Id room = 0;
    Ids speakers;
    for (auto& [uid, v] : s.w.voice)
        if (v.client) room = v.cid;
    for (auto& [uid, v] : s.w.voice)
        if (!v.client && !v.mute && !v.serverMute && v.cid == room) speakers.push_back(uid);
    // Set before the return below, or the first silence would end the loop for good. It looks
    // every 20 ms, the length of a frame, while people speak, and every 500 ms otherwise.
    s.later(speakers.empty() ? 500 : 20, [&s, chatter] { chat(s, chatter); });
    if (speakers.empty()) return;
    Chatter& c = *chatter;
    auto& frames = c.frames[c.turn % 2];
    if (frames.empty()) frames = voiceFrames(4, int(c.turn));
    if (nowMs() - c.next > 200) c.next = nowMs(); // after a pause the next frame is due now
    // Catches up when the timer is late: if `next` is 60 ms behind, four frames go out at once.
    // The limit of 200 ms above stops a long pause from being made up in the same way.
    for (; c.next <= nowMs() && c.at < frames.size(); c.next += 20)
        speak(s, c, room, speakers[c.turn % speakers.size()]);
    if (c.at < frames.size()) return;
    c.at = 0;
    c.turn++;
}

void bringToLife(Service& s) {
    s.onMessage = [&s](const Message& m) { answer(s, m); };
    chat(s, std::make_shared<Chatter>());
}

} // namespace standin
