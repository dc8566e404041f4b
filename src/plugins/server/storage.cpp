// Linked storage: the owner's object store for the data of the server's plugins. The service checks and fills it.
#include "base/text.h"
#include "modals/stack.h"
#include "plugins/server/views.h"
#include "ui/ink.h"

namespace {

// One text field of the form. Filling, painting, comparing and sending all loop over the table
// below, so a new row needs no further code there.
struct StorageField {
    int slot;
    const char* key; // in the request
    const wchar_t *label, *hint, *initial;
};

// The order of the rows is the order on screen. `initial` is also what isEdited compares with, so
// an untouched "auto" or "20" is no edit.
const StorageField STORAGE_FIELDS[] = {
    {FIELD_STORAGE, "host", L"Address (endpoint)",
     L"like s3.eu-central-1.amazonaws.com or your-account.r2.cloudflarestorage.com", L""},
    {FIELD_STORAGE + 1, "region", L"Region", L"like eu-central-1 (auto for R2)", L"auto"},
    {FIELD_STORAGE + 2, "bucket", L"Bucket", L"", L""},
    {FIELD_STORAGE + 3, "prefix", L"Folder in the bucket (optional)", L"", L""},
    {FIELD_STORAGE + 4, "akey", L"Access key ID", L"", L""},
    {FIELD_STORAGE_SECRET, "skey", L"Secret access key", L"only stored encrypted; never shown again", L""},
    {FIELD_STORAGE_LAST, "limit_mb", L"Size limit in MB (1-50)", L"", L"20"},
};

std::string info(const char* key) { return rg(g_plv.info, key); }
// storageBusy is set here after sending and is lost when plServerOpen resets g_plv; extbusy comes
// with the service's record.
bool busy() { return g_plv.storageBusy || info("extbusy") == "1"; }

// ---- what the buttons do ----

void openForm() {
    g_plv.storageForm = true;
    for (const StorageField& f : STORAGE_FIELDS) fset(f.slot, f.initial);
}

void linkStorage() {
    // The button is disabled while busy, but draft() is given this function too, so the check is
    // repeated here.
    if (busy()) return;
    Pkt request = Pkt("pl_storage_set").s("gid", g_plv.gid);
    for (const StorageField& f : STORAGE_FIELDS) request.s(f.key, fstr(f.slot));
    g_settingsMsg.clear();
    // False while offline, so the button does not get stuck on "Checking…". The form stays open
    // with its texts.
    g_plv.storageBusy = plRequest(request);
}

void askUnlink() {
    confirmBox(L"Unlink your storage?",
               L"The plugins' data is copied back to Quorvel, if it fits this server's own limit. Your bucket keeps "
               L"its copy - delete it there if you want it gone.",
               L"Unlink", false, false, [gid = g_plv.gid] {
                   // The gid was captured when the dialog opened, as g_plv may be reset before the
                   // click. If nothing could be sent, the dialog stays open for another try.
                   if (!plRequest(Pkt("pl_storage_unlink").s("gid", gid))) return;
                   g_plv.storageBusy = true;
                   closeModal();
               });
}

// ---- the three states of the section ----

void linked(PlColumn& c, bool owner) {
    // With the prefix "data" the text reads host / bucket / data; without one the last slash is
    // left out too.
    std::string folder = info("extprefix").empty() ? "" : " / " + info("extprefix");
    c.paragraph(W("Plugin data is kept in your own storage: " + info("exthost") + " / " + info("extbucket") + folder +
                  "  •  region " + info("extregion") + "  •  key " + info("extkey")),
                FONT_SMALL, C.textDim, 12);
    // Others may see where the data is kept, but only the owner gets the button.
    if (!owner) return;
    button(c.box(0, 200, 36), busy() ? L"Working…" : L"Unlink storage", BtnKind::Neutral, askUnlink, Ic::X, !busy());
    c.skip(48);
}

bool isEdited() {
    // Cancelling leaves every text but the secret in its field. Without the test of storageForm, a
    // bucket typed before cancelling would still count as an edit.
    auto differs = [](const StorageField& f) { return ftext(f.slot) != f.initial; };
    return g_plv.storageForm && std::ranges::any_of(STORAGE_FIELDS, differs);
}

void form(PlColumn& c) {
    draft("plugin-storage", isEdited, linkStorage, plCloseStorageForm);
    for (const StorageField& f : STORAGE_FIELDS) {
        c.line(f.label, FONT_LABEL, C.textDim, 18, 22);
        field(f.slot, {c.x, c.y, c.x + std::min(c.width, px(460)), c.y + px(36)});
        c.skip(40);
        // A row without a hint is shorter: 22 + 40 + 8 = 70, against 88 with the 18 of a hint.
        if (*f.hint) c.line(f.hint, FONT_CAPTION, C.textMuted, 16, 18);
        c.skip(8);
    }
    c.paragraph(L"Use a key that can only read and write this one bucket. Quorvel checks the storage by saving, "
                L"reading and deleting a small test file, then moves the plugins' data there. While linked, the data "
                L"lives in your storage and you're responsible for it (and for any costs). Only public internet "
                L"addresses work.",
                FONT_CAPTION, C.textMuted, 12);
    button(c.box(0, 170, 38), busy() ? L"Checking…" : L"Check and link", BtnKind::Accent, linkStorage, Ic::Check,
           !busy());
    button(c.box(180, 110, 38), L"Cancel", BtnKind::Subtle, plCloseStorageForm);
    c.skip(50);
}

void offer(PlColumn& c) {
    c.paragraph(L"As the owner, you can link storage of your own (any S3-compatible service: Amazon S3, Cloudflare R2, "
                L"Backblaze B2, MinIO...) and give this server's plugins up to 50 MB.",
                FONT_SMALL, C.textDim, 12);
    button(c.box(0, 200, 36), L"Link my storage", BtnKind::Neutral, openForm, Ic::Plus);
    c.skip(48);
}

} // namespace

// Only the secret is wiped at once; openForm overwrites the other fields the next time.
void plCloseStorageForm() {
    g_plv.storageForm = false;
    fset(FIELD_STORAGE_SECRET, L"");
}

void plStorageSection(PlColumn& page) {
    bool isLinked = info("ext") == "1", owner = info("owner") == "1";
    if (!isLinked && !owner) return;
    // The painters below move c.y, while page.y stays at the top of the card until endCard takes
    // the height from c.
    PlColumn c = page.card(14);
    icon(Ic::Folder, c.x, c.y + px(2), 20 * g_dpi, ink(C.accentHover));
    txt(isLinked ? L"Linked storage" : L"Need more storage?", {c.x + px(30), c.y, c.right(), c.y + px(24)},
        F[FONT_BODY_STRONG], C.text);
    c.skip(30);
    // Linked comes first: once the record says so, the form disappears even if storageForm is
    // still set.
    if (isLinked) linked(c, owner);
    else if (g_plv.storageForm) form(c);
    else offer(c);
    page.endCard(c, 4, 16);
}
