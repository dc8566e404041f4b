// Answers that fill caches or move files: profiles, invites, GIFs, uploads and downloads.
#include "app/packets/dispatcher.h"

#include "base/text.h"
#include "messages/composer/gifpanel.h"
#include "messages/composer/upload.h"
#include "messages/notices.h"
#include "modals/asked.h"
#include "modals/stack.h"
#include "net/session.h"
#include "store/caches.h"
#include "ui/decoder.h"
#include "ui/overlay.h"
#include "ui/theme.h"
#include "ui/toasts.h"

// Puts the service's answers into shared maps, keyed by user id, invite code or GIF address, and
// then has the windows painted again. onCachePacket() chooses the handler by packet type; file
// chunks and upload steps go on to the code that runs those transfers. A GIF takes two steps: its
// packet starts the decoding, and a callback fills the entry later. Popups are windows of their
// own, so repaintPopups() invalidates them one by one.
static void repaintPopups() {
    for (Overlay* popup : g_overlays) InvalidateRect(popup->hwnd, nullptr, FALSE);
}

// ---- profiles and invites ----

static void onProfile(const Pkt& p) {
    Profile& profile = g_profiles[toI(p.g("uid"))];
    profile.loaded = true;
    profile.refusal.clear();
    profile.name = tidyName(p.g("name"));
    profile.display = tidyName(p.g("display"));
    profile.bio = p.g("bio");
    profile.pronouns = p.g("pronouns");
    profile.avatar = p.g("avatar");
    profile.banner = (int)toI(p.g("banner"));
    profile.created = toI(p.g("created"));
    profile.mutual = (int)csvToIds(p.g("mutual")).size();
    // Only my own profile is copied to g_me. count() tells a field that was left out from an empty
    // one, which p.g() can't: both read as empty, and a missing bio would wipe mine.
    if (!p.records.empty() && toI(p.g("uid")) == g_me.id) {
        const Rec& said = p.records.front(); // fields that it leaves out keep their value, because Save sends them all
        if (said.count("bio")) g_me.bio = profile.bio;
        if (said.count("pronouns")) g_me.pronouns = profile.pronouns;
        if (said.count("banner")) g_me.banner = profile.banner;
    }
    notifyFriendRequest(toI(p.g("uid"))); // a request may have waited for this name
    invalidateCards();
    repaint();
}

static void onInviteInfo(const Pkt& p) {
    if (p.records.empty()) return;
    InvInfo& invite = g_invites[p.g("code")];
    invite.rec = p.records.front();
    invite.state = 2; // answered
    invite.at = GetTickCount();
    repaint();
}

static void onInvite(const Pkt& p) {
    // Opens the dialog only if the user asked for the link here and still waits for it; otherwise
    // a toast shows it without getting in the way.
    if (!askedHere() || hasGoneOn())
        return toast(L"Your invite link", W(std::string(SERVICE_WEB) + "/invite/" + p.g("code")), GREEN, Ic::Link,
                     8000);
    openUnasked(Mo::Invite);
    g_mo.code = p.g("code");
    g_mo.target = toI(p.g("gid"));
}

// ---- GIFs ----

static void onGifs(const Pkt& p) {
    if (p.g("q") != g_gifQuery) return; // the user has typed on
    g_gifResults.clear();
    for (const Rec& rec : p.records) {
        // A result without a preview is skipped, so a list of nothing else ends as "No GIFs
        // found".
        if (rg(rec, "prev").empty()) continue;
        g_gifResults.push_back(
            {rg(rec, "prev"), rg(rec, "url"), rg(rec, "title"), (int)toI(rg(rec, "w")), (int)toI(rg(rec, "h"))});
    }
    g_gifLoading = false;
    g_gifErr = g_gifResults.empty() ? L"No GIFs found" : L"";
    repaintPopups();
}

static void onGifData(const Pkt& p) {
    GifImg& gif = g_gifs[p.g("url")];
    // If both flags are set, "bad" wins.
    if (p.g("retry") == "1" || p.g("bad") == "1") {
        gif.state = p.g("bad") == "1" ? GIF_FAILED : GIF_ASKED;
        // 20000 - 18500 leaves about 1.5 s until then.
        gif.askedAt = GetTickCount() - 18500; // gifFor() asks again 20 s after the last request: soon
        repaintPopups();
        repaint();
        return;
    }
    gif.askedAt = GetTickCount(); // so that gifFor() doesn't ask again meanwhile
    makeRoomForPictures();
    const int side = px(MOVING_SIDE);
    // The callback owns a copy of the address and looks the entry up again, because the entry may
    // have been freed meanwhile.
    decodePicture(p.g("d"), side, {side, side}, [url = p.g("url")](Decoded& picture) {
        auto found = g_gifs.find(url);
        if (found == g_gifs.end()) return;
        found->second.data = std::move(picture.bytes);
        found->second.pic = std::move(picture.small ? picture.small : picture.whole);
        // Tests the stored picture, since `picture` has been moved from.
        found->second.state = found->second.pic ? GIF_READY : GIF_FAILED;
        repaintPopups();
        repaint();
    });
}

// What doesn't belong to a small upload belongs to the file that the composer sends.
static void onUpload(const Pkt& p) {
    const std::string key = p.g("key"), fid = p.g("fid"), got = p.g("got");
    if (p.type == "upload_ready" && !smallUploadReady(key, fid)) uploadReady(key, fid);
    // An absent "got" becomes NO_NUMBER, because toI() would make it 0, a valid count.
    if (p.type == "upload_ack" && !smallUploadAck(fid)) uploadAck(fid, got.empty() ? NO_NUMBER : toI(got));
    if (p.type == "upload_done" && !smallUploadDone(fid)) uploadDone(fid);
}

// True means that the type is known, even if the handler dropped the packet, such as GIFs for an
// earlier query.
bool onCachePacket(Pkt& p) {
    if (p.type == "file_data") onFileData(p);
    else if (p.type == "file_err") onFileErr(p.g("fid"));
    else if (p.type == "profile") onProfile(p);
    else if (p.type == "invite_info") onInviteInfo(p);
    else if (p.type == "invite") onInvite(p);
    else if (p.type == "gifs") onGifs(p);
    else if (p.type == "gif_data") onGifData(p);
    else if (p.type.starts_with("upload_")) onUpload(p);
    else return false;
    return true;
}
