// What users change about their own account: profile, password, address, two-factor sign-in, export, deletion.
#include "requests.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

namespace standin {

// ---- two-factor codes (RFC 6238) ----

static std::string base32(const std::string& text) {
    // Each character adds five bits at the low end, and a byte leaves as soon as eight are
    // waiting. For "MZ", 12 and 25 make 12 << 5 | 25 = 409 with count 10; then count becomes 2 and
    // 409 >> 2 = 102, the letter "f". Bits already used stay above the waiting ones and are cut
    // off by the conversion to char.
    std::string bytes;
    unsigned bits = 0, count = 0;
    for (char c : text) {
        // Letters give 0 to 25 and the digits 2 to 7 give 26 to 31.
        bits = bits << 5 | unsigned(c >= 'A' ? c - 'A' : c - '2' + 26);
        count += 5;
        if (count < 8) continue;
        count -= 8;
        bytes += char(bits >> count);
    }
    return bytes;
}

std::string totpCode(const std::string& secret, Id seconds) {
    std::string key = base32(secret);
    unsigned char counter[8], digest[EVP_MAX_MD_SIZE];
    // The HMAC is taken over the number of the 30-second step as eight bytes, highest first.
    // Second 59 lies in step 1, so its bytes are seven zeros and a 1.
    for (int i = 0; i < 8; i++) counter[i] = (unsigned char)(seconds / 30 >> (56 - 8 * i));
    HMAC(EVP_sha1(), key.data(), int(key.size()), counter, sizeof counter, digest, nullptr);
    // The low four bits of the last of the 20 digest bytes choose an offset from 0 to 15, so the
    // four bytes read from there end at index 18 at the latest. Masking the top bit leaves a
    // 31-bit number.
    const unsigned char* at = digest + (digest[19] & 15);
    unsigned number = (at[0] & 0x7Fu) << 24 | at[1] << 16 | at[2] << 8 | at[3];
    char text[8];
    // Leading zeros belong to the code: 1234 becomes "001234".
    snprintf(text, sizeof text, "%06u", number % 1000000);
    return text;
}

static bool totpRight(const std::string& secret, const std::string& code) {
    // Also accepts the previous and the next step, for clocks that differ a little and codes typed
    // late. An empty secret matches no code, so totpEnable fails while totpNew is unset.
    for (int step : {0, -30, 30})
        if (!secret.empty() && code == totpCode(secret, nowS() + step)) return true;
    return false;
}

bool checkCode(Request& r, Account& a, const std::string& code) {
    // A recovery code works once, because the erase that finds it also removes it. It is tried
    // only if the code from the app didn't match.
    if (!a.totp.empty()) return totpRight(a.totp, code) || a.recovery.erase(code);
    // Without two-factor sign-in the mailed code counts, and if the service has no mail there is
    // nothing to compare. A right code is used up, while a wrong one leaves the stored code valid
    // for another try.
    bool right = !r.s.mail || (!a.mailCode.empty() && a.mailCode == code);
    if (right) a.mailCode.clear();
    return right;
}

static Account& withPassword(Request& r, const char* key = "password") {
    if (r.me().password != r.text(key)) throw Refusal{"That isn't your password."};
    return r.me();
}

// If the account has two-factor sign-in, also requires the current code.
static Account& withPasswordAndCode(Request& r, const char* key = "password") {
    // The password comes first, so a wrong one can't use up a recovery code.
    Account& a = withPassword(r, key);
    if (!a.totp.empty() && !checkCode(r, a, r.text("code"))) throw Refusal{"That two-factor code isn't right."};
    return a;
}

Pkt totpSetup(Account& a) {
    // The new secret waits in totpNew until totpEnable has seen a code made from it. Until then
    // a.totp stays in force, so an abandoned setup locks nobody out. 32 characters of five bits
    // give a key of 20 bytes.
    a.totpNew = randomText(32, "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567");
    return packet("totp_setup")
        .s("secret", a.totpNew)
        .s("uri", "otpauth://totp/Quorvel:" + a.name + "?secret=" + a.totpNew + "&issuer=Quorvel");
}

static void totpBegin(Request& r) {
    Account& a = withPassword(r);
    r.s.send(r.from, totpSetup(a));
    // totpSetup has just stored this secret, so the line must stay after the call above.
    r.s.say("Two-factor secret of " + a.name + ": " + a.totpNew);
}

static void totpEnable(Request& r) {
    Account& a = r.me();
    if (!totpRight(a.totpNew, r.text("code"))) throw Refusal{"That code isn't right. Is the clock of your phone?"};
    a.totp = a.totpNew;
    // Codes from an earlier setup end here. The loop below goes by the size of the container, so a
    // repeated random code can't leave fewer than eight.
    a.recovery.clear();
    Pkt on = packet("totp_on");
    while (a.recovery.size() < 8) a.recovery.insert(randomText(5) + "-" + randomText(5));
    for (const std::string& code : a.recovery) on.records.push_back({{"code", code}});
    r.s.send(r.from, on);
}

static void totpDisable(Request& r) {
    // The recovery codes may stay: checkCode looks at them only while totp is set, and totpEnable
    // replaces them.
    withPasswordAndCode(r).totp.clear();
    r.s.send(r.from, packet("totp_off"));
}

// ---- password, address, confirmations ----

static void changePassword(Request& r) {
    Account& a = withPasswordAndCode(r, "old");
    if (r.text("new").size() < 8) throw Refusal{"Use a password of at least 8 characters."};
    a.password = r.text("new");
    r.say("Password changed");
}

static void changeEmail(Request& r) {
    // One request serves both steps. Without "confirm" it checks the password and mails a code to
    // the new address; with it, the code and the same address must come back before a.email
    // changes.
    if (r.text("confirm").empty()) {
        Account& a = withPasswordAndCode(r);
        std::string address = r.text("email");
        if (address.find('@') == std::string::npos) throw Refusal{"That isn't an e-mail address."};
        if (r.w.account(address)) throw Refusal{"That address belongs to another account."};
        a.newEmail = address;
        a.mailCode = sendCode(r.s, address, "to confirm the new address");
        r.s.send(r.from, packet("code_sent").s("ctx", "change_email").s("email", address));
        return;
    }
    Account& a = r.me();
    if (a.mailCode.empty() || a.mailCode != r.text("confirm") || a.newEmail != r.text("email"))
        throw Refusal{"That code isn't right."};
    a.email = a.newEmail;
    a.mailCode.clear();
    r.s.send(r.from, r.ok.s("email", a.email).s("msg", "E-mail address changed"));
}

static void actionCode(Request& r) {
    Account& a = r.me();
    // The mode mirrors what checkCode will ask for: "totp" if the account has a secret, otherwise
    // "email" if the service has mail, otherwise "none". The mailed code shares mailCode with
    // changeEmail, so the later of the two replaces the earlier.
    bool byMail = a.totp.empty() && r.s.mail;
    if (byMail) a.mailCode = sendCode(r.s, a.email, r.text("what"));
    r.s.send(r.from, packet("action_code").s("mode", byMail ? "email" : a.totp.empty() ? "none" : "totp"));
}

// ---- profile ----

static void profile(Request& r) {
    Account& a = r.me();
    if (r.text("display").empty()) throw Refusal{"Your display name can't be empty."};
    a.display = cut(r.text("display"), 128);
    a.pronouns = cut(r.text("pronouns"), 160);
    a.bio = cut(r.text("bio"), 760);
    a.banner = int(r.num("banner"));
    r.s.syncAccount(a.uid);
    // Answers with the stored values, as cut has left them, rather than with those of the request.
    r.ok.s("display", a.display).s("pronouns", a.pronouns).s("bio", a.bio).s("banner", a.banner).s("msg", "Saved");
}

static void profilePicture(Request& r) {
    Account& a = r.me();
    std::string fid = r.text("fid");
    // An empty id is allowed and takes the picture away. Kind 3 is the banner; other kinds set the
    // avatar.
    if (!fid.empty() && !r.w.files.count(fid)) throw Refusal{"That picture didn't arrive."};
    (r.num("kind") == 3 ? a.bannerFile : a.avatar) = fid;
    r.s.syncAccount(a.uid);
}

static void profileColour(Request& r) {
    r.me().bannerColour = r.num("bcol");
    r.s.syncAccount(r.from.uid);
}

static void badgesHide(Request& r) {
    r.me().hiddenBadges = int(r.num("bh"));
    r.s.syncAccount(r.from.uid);
}

static void dmPolicy(Request& r) {
    r.me().dmPolicy = int(r.num("dmp"));
    r.me().dmAllow = splitIds(r.text("dmallow"));
    r.s.syncAccount(r.from.uid);
}

// ---- signing out and deletion ----

static void signOut(Service& s, Client& c) {
    // Keeps the id, because c.uid is zeroed before the online check and the sync need it.
    Id uid = c.uid;
    leaveVoice(s, uid);
    c.uid = 0;
    if (!s.online(uid)) s.syncAccount(uid);
}

static void logout(Request& r) {
    r.me();
    r.w.tokens.erase(r.from.token);
    signOut(r.s, r.from);
}

static void endSessions(Request& r, const char* farewell) {
    Id uid = r.me().uid;
    // The tokens go before the clients are signed out, and they include those of sessions that
    // aren't connected now. The client that asked gets no farewell here; deleteAccount sends its
    // own.
    std::erase_if(r.w.tokens, [uid](auto& token) { return token.second == uid; });
    for (Client& c : r.s.clients) {
        if (c.uid != uid) continue;
        if (&c != &r.from) r.s.send(c, packet(farewell));
        signOut(r.s, c);
    }
}

static void logoutAll(Request& r) { endSessions(r, "logged_out"); }

static void deleteAccount(Request& r) {
    // A copy of the id, since the account itself is erased below.
    Id uid = withPasswordAndCode(r).uid;
    // Looks at all servers before anything changes, so a refusal leaves memberships and
    // friendships as they were.
    for (auto& [gid, server] : r.w.servers)
        if (server.owner == uid) throw Refusal{"Delete your servers or give them to somebody first."};
    // leaveServer must not erase the current server from the map while this loop stands on it.
    for (auto& [gid, server] : r.w.servers)
        if (server.members.count(uid)) leaveServer(r.s, gid, uid);
    // erase tells whether the user was in that friend list, so only former friends get the
    // removal.
    for (auto& [other, a] : r.w.accounts)
        if (a.friends.erase(uid)) r.s.remove(other, {{"k", "f"}, {"uid", std::to_string(uid)}});
    endSessions(r, "account_deleted");
    // Must follow endSessions, which still needs the account for r.me() and for the sync in
    // signOut.
    r.w.accounts.erase(uid);
    r.s.send(r.from, packet("account_deleted"));
}

static void exportData(Request& r) {
    Account& a = withPassword(r);
    std::string text = "Everything Quorvel keeps about " + a.name + "\n\nDisplay name: " + a.display +
                       "\nE-mail: " + a.email + "\nAbout: " + a.bio + "\n\nServers\n";
    for (auto& [gid, server] : r.w.servers)
        if (server.members.count(a.uid)) text += "- " + server.name + "\n";
    text += "\nMessages\n";
    // Searches all channels without asking for membership, so messages in servers the user has
    // left are exported too.
    for (auto& [cid, channel] : r.w.channels)
        for (auto& [mid, message] : channel.messages)
            if (message.uid == a.uid) text += std::to_string(message.ts) + "  " + message.content + "\n";
    r.s.send(r.from, packet("export_data").s("text", text));
}

static void nothing(Request& r) { r.me(); }

void accountRoutes(Routes& routes) {
    // The second value must fit the handler: those marked OWN send their answer to r.from
    // themselves, those marked OK at most fill r.ok or call r.say, and those marked QUIET do
    // neither.
    routes["totp_begin"] = {totpBegin, OWN};
    routes["totp_enable"] = {totpEnable, OWN};
    routes["totp_disable"] = {totpDisable, OWN};
    routes["change_password"] = {changePassword, OK};
    routes["change_email"] = {changeEmail, OWN};
    routes["action_code"] = {actionCode, OWN};
    routes["profile"] = {profile, OK};
    routes["profile_pic"] = {profilePicture, OK};
    routes["profile_colour"] = {profileColour, OK};
    routes["badges_hide"] = {badgesHide, OK};
    routes["dm_policy"] = {dmPolicy, OK};
    routes["tos_accept"] = {nothing, OK};
    routes["logout"] = {logout, QUIET};
    routes["logout_all"] = {logoutAll, QUIET};
    routes["account_delete"] = {deleteAccount, OWN};
    routes["export_get"] = {exportData, OWN};
}

} // namespace standin
