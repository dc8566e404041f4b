// Checks the stand-in service against the protocol with a minimal client, because the real client is tested with it.
#include "net/caller.h"

#include <openssl/hmac.h>

namespace {

std::string text(long long number) { return std::to_string(number); }

// Returns what an authenticator app shows now (RFC 6238).
std::string totpOf(const std::string& secret) {
    // The secret is Base32: each character carries five bits, and a byte is taken off as soon as
    // eight are waiting. "MZ" gives 12 and 25, so 0110011001; the first eight bits make 0x66 and
    // two stay behind. Padding or lowercase letters would be turned into wrong values.
    std::string key;
    unsigned bits = 0, count = 0;
    for (char c : secret) {
        bits = bits << 5 | unsigned(c >= 'A' ? c - 'A' : c - '2' + 26);
        if ((count += 5) >= 8) key += char(bits >> (count -= 8));
    }
    // HMAC-SHA1 gives 20 bytes. The step count goes in as a big-endian 64-bit number, of which the
    // upper four bytes stay zero.
    unsigned char counter[8] = {}, digest[20];
    unsigned steps = unsigned(time(nullptr) / 30);
    for (int i = 0; i < 4; i++) counter[7 - i] = (unsigned char)(steps >> 8 * i);
    HMAC(EVP_sha1(), key.data(), int(key.size()), counter, 8, digest, nullptr);
    // The low four bits of the last byte choose an offset from 0 to 15, so the four bytes read
    // from there end at index 18 at the latest.
    const unsigned char* at = digest + (digest[19] & 15);
    char code[8];
    // Masking the top bit leaves 31 bits. Leading zeros belong to the code: a remainder of 1234
    // becomes "001234".
    snprintf(code, sizeof code, "%06u", ((at[0] & 0x7Fu) << 24 | at[1] << 16 | at[2] << 8 | at[3]) % 1000000);
    return code;
}

// Returns the record of that kind in which `key` has this value.
Rec find(const Pkt& p, const char* kind, const char* key, const std::string& value) {
    for (const Rec& r : p.records)
        if (rg(r, "k") == kind && rg(r, key) == value) return r;
    // No match gives an empty record, so callers can test for absence with empty().
    return {};
}

} // namespace

TEST(Standin, RegistersWithCaptchaAndMailCode) {
    Standin s;
    Caller c(s);
    ASSERT_TRUE(c.open);
    EXPECT_EQ(c.fingerprint(), s.fingerprint());
    EXPECT_EQ(c.expect("hello_ok").g("mail"), "1");
    // Two pictures are requested so that the id of the first is already outdated when the form
    // below uses it.
    Pkt old = c.ask(pkt("captcha_new"), "captcha"), picture = c.ask(pkt("captcha_new"), "captcha");
    EXPECT_EQ(picture.g("img").substr(1, 3), "PNG");

    Rec form{{"email", "mira@example.test"},
             {"username", "mira"},
             {"password", "Blue-Kettle-42"},
             {"tos", "1"},
             {"age", "1"},
             {"cap_id", old.g("id")},
             {"cap", s.captcha()}};
    EXPECT_EQ(c.ask(pkt("username_check", {{"username", "mira"}}), "uname").g("ok"), "1");
    EXPECT_EQ(c.ask(pkt("register", form), "error").g("ctx"), "register"); // only the newest captcha is valid
    form["cap_id"] = c.ask(pkt("captcha_new"), "captcha").g("id");
    form["cap"] = s.captcha();
    std::string ticket = c.ask(pkt("register", form), "need_verify").g("ticket");
    // A wrong code must not use up the ticket, because the next line sends the same ticket with
    // the right code.
    c.ask(pkt("verify_email", {{"ticket", ticket}, {"code", "x"}}), "error");
    c.send(pkt("verify_email", {{"ticket", ticket}, {"code", s.code("mira@example.test")}}));
    Pkt ok = c.expect("auth_ok");
    EXPECT_EQ(ok.g("name"), "mira");
    c.expect("ready");

    Caller again(s); // the token works for further connections
    again.send(pkt("resume", {{"token", ok.g("token")}}));
    EXPECT_EQ(again.expect("auth_ok").g("uid"), ok.g("uid"));
}

TEST(Standin, SignsInWithPasswordAndTwoFactor) {
    Standin s;
    auto mira = s.addUser("mira", "Blue-Kettle-42");
    Caller c(s);
    signIn(c, s, mira);
    std::string secret = c.ask(pkt("totp_begin", {{"password", "Blue-Kettle-42"}}), "totp_setup").g("secret");
    Pkt on = c.ask(pkt("totp_enable", {{"code", totpOf(secret)}}), "totp_on");
    ASSERT_EQ(on.records.size(), 8u); // one recovery code in every record, including the first

    // Both kinds of second factor get a full login of their own. The authenticator code is
    // normally the one that has just enabled the feature, because the 30-second step is still the
    // same, so it must be accepted twice.
    for (std::string code : {totpOf(secret), on.g("code")}) {
        Caller other(s);
        Rec form{{"id", "MIRA"}, {"password", "wrong"}};
        // The wrong password comes first and on the same connection, so a failed attempt must
        // leave the connection usable for the next one.
        for (const char* password : {"wrong", "Blue-Kettle-42"}) {
            form["cap_id"] = other.ask(pkt("captcha_new"), "captcha").g("id");
            form["cap"] = s.captcha();
            form["password"] = password;
            other.send(pkt("login", form));
            Pkt answer = other.next();
            EXPECT_EQ(answer.type, std::string(password) == "wrong" ? "error" : "need_2fa");
            if (answer.type == "need_2fa")
                other.send(pkt("login2fa", {{"ticket", answer.g("ticket")}, {"code", code}}));
        }
        EXPECT_EQ(other.expect("auth_ok").g("totp"), "1");
    }
}

// An ordinary conversation, packet by packet, seen by a second person.
TEST(Standin, DeliversAConversation) {
    Standin s;
    auto mira = s.addUser("mira"), tovi = s.addUser("tovi");
    auto harbour = s.addServer("Harbour", mira);
    s.join(harbour, tovi);
    std::string general = text(s.channel("general"));
    s.say(s.channel("general"), tovi, "Morning all");
    Caller a(s), b(s);
    Pkt ready = signIn(a, s, mira);
    signIn(b, s, tovi);
    EXPECT_EQ(rg(find(ready, "c", "cid", general), "perms"), "8388607");
    EXPECT_EQ(rg(find(ready, "u", "uid", text(tovi)), "name"), "tovi");
    EXPECT_EQ(rg(find(ready, "m", "uid", text(mira)), "gid"), text(harbour));

    Pkt page = a.ask(pkt("history", {{"cid", general}}), "history");
    // The first record holds the fields of the packet itself, such as "more", and the messages
    // follow from index 1. One message therefore makes two records.
    ASSERT_EQ(page.records.size(), 2u);
    EXPECT_EQ(page.g("more"), "0");
    std::string first = rg(page.records[1], "mid");

    b.send(pkt("typing", {{"cid", general}}));
    EXPECT_EQ(a.expect("typing").g("uid"), text(tovi));
    a.send(
        pkt("msg_send", {{"cid", general}, {"content", "The boat leaves at nine"}, {"nonce", "1"}, {"reply", first}}));
    Pkt message = b.expect("msg");
    EXPECT_EQ(message.g("rc"), "Morning all");
    EXPECT_EQ(message.g("ru"), text(tovi));
    std::string mid = message.g("mid");
    // Ids are compared as numbers because text order would put "10" before "9".
    EXPECT_GT(std::stoll(mid), std::stoll(first));
    EXPECT_EQ(a.expect("msg").g("mid"), mid); // the sender gets the message, too

    a.send(pkt("msg_edit", {{"mid", mid}, {"content", "The boat leaves at ten"}}));
    EXPECT_EQ(b.expect("msg_update").g("edited"), "1");
    b.send(pkt("react", {{"mid", mid}, {"emoji", "👍"}, {"on", "1"}}));
    EXPECT_EQ(b.expect("msg_update").g("rx"), "👍\x1F" + text(tovi));
    b.send(pkt("msg_edit", {{"mid", mid}, {"content", "mine now"}}));
    EXPECT_EQ(b.expect("error").g("ctx"), "msg_edit");
    b.send(pkt("msg_delete", {{"mid", mid}}));
    EXPECT_EQ(b.expect("error").g("ctx"), "msg_delete");
    a.send(pkt("pin", {{"mid", mid}, {"on", "1"}}));
    a.expect("ok");
    EXPECT_EQ(a.ask(pkt("pins_get", {{"cid", general}}), "pins").records.size(), 2u);
    // The queries cover letter case, the author filter, a quoted phrase combined with a filter,
    // and no hit. The phrase contains "ten", so the search must see the edited text. Writing out
    // std::pair once fixes the type for the other braces.
    for (auto [query, hits] :
         {std::pair{"BOAT", 1u}, {"from:tovi", 1u}, {"\"leaves at ten\" pinned:yes", 1u}, {"car", 0u}})
        EXPECT_EQ(a.ask(pkt("msg_search", {{"cid", general}, {"q", query}}), "search").records.size(), hits + 1)
            << query;
    a.send(pkt("msg_delete", {{"mid", first}}));
    EXPECT_EQ(b.expect("msg_del").g("mid"), first);
    EXPECT_EQ(rg(b.ask(pkt("history", {{"cid", general}}), "history").records[1], "rd"), "1");
}

TEST(Standin, StoresAndReturnsFiles) {
    Standin s;
    auto mira = s.addUser("mira");
    s.addServer("Harbour", mira);
    Caller c(s);
    signIn(c, s, mira);
    std::string log(300000, 'x');
    // Multiples of 7 run through all 256 byte values before they repeat, so zero bytes and the
    // separator 0x1F occur in the content and have to survive the transport.
    for (size_t i = 0; i < log.size(); i++) log[i] = char(i * 7);
    Pkt begin = pkt("upload_begin", {{"name", "log.txt"}, {"size", "300000"}, {"kind", "0"}, {"key", "5-0"}});
    std::string fid = c.ask(begin, "upload_ready").g("fid");
    // The 300000 bytes go out as 262144 and 37856. The first part is acknowledged with the bytes
    // received so far; the second reaches the announced size, so upload_done comes instead.
    c.send(pkt("upload_chunk", {{"fid", fid}, {"d", log.substr(0, 262144)}}));
    EXPECT_EQ(c.expect("upload_ack").g("got"), "262144");
    c.send(pkt("upload_chunk", {{"fid", fid}, {"d", log.substr(262144)}}));
    EXPECT_EQ(c.expect("upload_done").g("fid"), fid);
    c.send(pkt("msg_send", {{"cid", text(s.channel("general"))}, {"files", fid}, {"nonce", "1"}}));
    // The literal is cut where a digit follows the separator, because a hexadecimal escape takes
    // in all hex digits after it: "\x1F300000" would be one oversized character. The "l" of
    // "log.txt" is no hex digit and needs no cut.
    EXPECT_EQ(c.expect("msg").g("att"), fid + "\x1Flog.txt\x1F"
                                              "300000\x1F"
                                              "0\x1F"
                                              "0\x1F"
                                              "0\x1F"
                                              "0");

    std::string got;
    // The offset is the number of bytes already received, so the service decides how much comes at
    // once. An empty answer would make the loop endless, so it ends the test.
    while (got.size() < log.size()) {
        Pkt data = c.ask(pkt("file_get", {{"fid", fid}, {"off", text((long long)got.size())}}), "file_data");
        ASSERT_FALSE(data.g("d").empty());
        got += data.g("d");
    }
    EXPECT_EQ(got, log);
    EXPECT_EQ(c.ask(pkt("file_get", {{"fid", "f0"}, {"off", "0"}}), "file_err").g("fid"), "f0");
}

TEST(Standin, ForwardsVoiceOnlyInsideTheChannel) {
    Standin s;
    auto mira = s.addUser("mira"), tovi = s.addUser("tovi"), ines = s.addUser("ines");
    auto harbour = s.addServer("Harbour", mira);
    s.join(harbour, tovi);
    s.join(harbour, ines);
    std::string lounge = text(s.channel("Lounge"));
    Caller a(s), b(s), outside(s), phone(s);
    signIn(a, s, mira);
    signIn(phone, s, mira);
    signIn(b, s, tovi);
    signIn(outside, s, ines);
    a.ask(pkt("voice_join", {{"cid", lounge}, {"mute", "0"}, {"deaf", "0"}}), "voice_ok");
    EXPECT_EQ(phone.expect("vs").g("uid"), text(mira));
    Pkt ok = b.ask(pkt("voice_join", {{"cid", lounge}, {"mute", "1"}, {"deaf", "0"}}), "voice_ok");
    EXPECT_EQ(find(ok, "v", "uid", text(mira))["cid"], lounge);
    EXPECT_EQ(ok.records.size(), 3u); // includes the user's own state
    a.send(pkt("va", {{"d", "sound"}, {"c", "o"}, {"q", "7"}}));
    Pkt sound = b.expect("va");
    EXPECT_EQ(sound.g("u") + sound.g("d") + sound.g("q"), text(mira) + "sound7");
    // Leaving serves as an end mark. It is sent after the sound, so a sound wrongly forwarded to
    // `outside` should show up before the state with "on" equal to "0". An empty type stops the
    // test if that state doesn't come.
    a.send(pkt("voice_leave"));
    for (Pkt p = outside.next(); p.g("on") != "0"; p = outside.next()) {
        ASSERT_FALSE(p.type.empty());
        EXPECT_NE(p.type, "va");
    }
}

TEST(Standin, SlowsAShareDownForAViewerWhoCannotKeepUp) {
    Standin s;
    auto mira = s.addUser("mira"), tovi = s.addUser("tovi");
    s.join(s.addServer("Harbour", mira), tovi);
    Caller sharer(s), viewer(s);
    signIn(sharer, s, mira);
    signIn(viewer, s, tovi);
    for (Caller* c : {&sharer, &viewer}) c->ask(pkt("voice_join", {{"cid", text(s.channel("Lounge"))}}), "voice_ok");
    int full = stoi(sharer.ask(pkt("stream_start", {{"h", "720"}, {"fps", "30"}}), "stream_rate").g("kbps"));
    viewer.send(pkt("stream_watch", {{"uid", text(mira)}, {"on", "1"}}));
    // A new viewer already causes one stream_key. It is read here so that it can't be mistaken for
    // the one that the overload must cause below.
    sharer.expect("stream_key");
    // These packets add up to 24 MiB and pile up on the way to the viewer. The service must then
    // halve the rate, rounded down: 2501 would become 1250.
    for (int i = 0; i < 24; i++) sharer.send(pkt("sv", {{"d", std::string(1 << 20, 'x')}})); // the viewer reads none
    sharer.expect("stream_key");
    EXPECT_EQ(sharer.expect("stream_rate").g("kbps"), text(full / 2));
}

TEST(Standin, EnforcesPermissions) {
    Standin s;
    auto mira = s.addUser("mira"), tovi = s.addUser("tovi");
    auto harbour = s.addServer("Harbour", mira);
    s.join(harbour, tovi);
    auto crew = s.addRole(harbour, "Crew");
    std::string secret = text(s.addChannel(harbour, "crew-room"));
    Caller a(s), b(s);
    signIn(a, s, mira);
    // The channel has to be visible to tovi at first, otherwise the "remove" below would prove
    // nothing.
    EXPECT_FALSE(find(signIn(b, s, tovi), "c", "cid", secret).empty());

    Rec settings{{"cid", secret}, {"name", "crew-room"}, {"priv", "1"}, {"roles", text(crew)}};
    a.ask(pkt("channel_update", settings), "ok");
    EXPECT_EQ(b.expect("remove").g("cid"), secret);
    b.send(pkt("msg_send", {{"cid", secret}, {"content", "let me in"}}));
    EXPECT_EQ(b.expect("error").g("ctx"), "msg_send");
    b.send(pkt("member_roles", {{"gid", text(harbour)}, {"uid", text(tovi)}, {"rids", text(crew)}}));
    EXPECT_EQ(b.expect("error").g("ctx"), "member_roles");
    a.ask(pkt("member_roles", {{"gid", text(harbour)}, {"uid", text(tovi)}, {"rids", text(crew)}}), "ok");
    Pkt record;
    // Other sync packets may come first, so the loop reads on to the one for this channel. It
    // gives up on a packet without a type, and the check below then fails.
    do record = b.expect("sync");
    while (record.g("cid") != secret && !record.type.empty());
    EXPECT_EQ(record.g("perms"), "3996801");

    a.ask(pkt("kick", {{"gid", text(harbour)}, {"uid", text(tovi)}, {"reason", "no shoes"}}), "ok");
    EXPECT_EQ(b.expect("kicked").g("reason"), "no shoes"); // comes before the server is removed
    EXPECT_EQ(b.expect("remove").g("gid"), text(harbour));
}

TEST(Standin, ImitatesFaults) {
    Standin s;
    auto mira = s.addUser("mira");
    {
        Caller c(s);
        signIn(c, s, mira);
        s.refuse("history", "Not today.");
        EXPECT_EQ(c.ask(pkt("history", {{"cid", "1"}}), "error").g("msg"), "Not today.");
        s.behave();
        s.delay("ping", 120);
        c.send(pkt("ping", {{"t", "1"}}));
        c.send(pkt("captcha_new"));
        EXPECT_EQ(c.next().type, "captcha"); // overtakes the delayed answer
        EXPECT_EQ(c.next().g("t"), "1");
        s.behave();
        // Two pings are answered, then the connection ends: the third next() yields a packet
        // without "t", which reads as empty text.
        s.dropAfter(2);
        c.send(pkt("ping", {{"t", "2"}}));
        c.send(pkt("ping", {{"t", "3"}}));
        c.send(pkt("ping", {{"t", "4"}}));
        for (const char* answer : {"2", "3", ""}) EXPECT_EQ(c.next().g("t"), answer);
    }
    ASSERT_TRUE(s.waitForClients(0));
    // Received packets stay available after the client has gone, and each call moves on to the
    // next one of its type. For a type that never came, the result is an empty packet.
    EXPECT_EQ(s.waitFor("ping").packet.g("t"), "1");
    EXPECT_EQ(s.waitFor("ping").packet.g("t"), "2");
    EXPECT_EQ(s.waitFor("nothing", 1).packet.type, "");

    int port = s.port();
    s.stop();
    EXPECT_FALSE(Caller(s).open);
    s.start();
    EXPECT_EQ(s.port(), port);
    Caller c(s);
    signIn(c, s, mira);
    // The length is given because the constructor would otherwise stop at the first zero byte.
    c.sendBytes(std::string("\0\0\0\2xx", 6)); // can't be decoded
    EXPECT_EQ(c.next().type, "");
}

TEST(Standin, DemonstrationHasServersAndHistory) {
    StandinOptions options;
    options.demo = true;
    Standin s(options);
    Caller c(s);
    c.send(pkt("resume", {{"token", DEMO_TOKEN}}));
    Pkt ready = c.expect("ready");
    std::map<std::string, int> kinds;
    for (const Rec& r : ready.records) kinds[rg(r, "k")]++;
    EXPECT_GE(kinds["g"], 4);
    EXPECT_GE(kinds["c"], 20);
    EXPECT_GE(kinds["v"], 3);
    std::string general = text(s.channel("general", s.server("Harbour")));
    Pkt page = c.ask(pkt("history", {{"cid", general}}), "history");
    EXPECT_EQ(page.g("more"), "1");
    long long last = 0;
    // Index 0 holds the packet's own fields. Ids must rise strictly, so a duplicate fails, too.
    for (size_t i = 1; i < page.records.size(); i++) {
        EXPECT_GT(std::stoll(rg(page.records[i], "mid")), last);
        last = std::stoll(rg(page.records[i], "mid"));
    }
    // The newest id must lie below the current time in microseconds; six appended zeros turn
    // 1700000000 seconds into 1700000000000000.
    EXPECT_LT(last, std::stoll(text(time(nullptr)) + "000000"));
}
