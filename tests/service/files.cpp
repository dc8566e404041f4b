// Upload and download of files, in chunks.
#include "requests.h"

#include <algorithm>

namespace standin {

// Takes uploads piece by piece and hands finished files back in slices. An upload opens with
// begin, which checks the announced size and creates the record; chunk then appends pieces until
// the stored bytes equal that size and marks it done. Before that point get refuses the file, and
// after it neither chunk nor abandon changes it. CHUNK limits a piece in both directions.
static const Id CHUNK = 262144;

static bool isPicture(const std::string& name) {
    // Without a dot, rfind gives npos and the + 1 wraps it to 0, so the whole name is compared.
    // "cat.PNG" gives "png".
    std::string ending = lower(name.substr(std::min(name.size(), name.rfind('.') + 1)));
    return ending == "png" || ending == "jpg" || ending == "jpeg" || ending == "gif" || ending == "bmp";
}

Attachment attachmentOf(const File& f) {
    Attachment a;
    a.fid = f.fid;
    a.name = f.name;
    a.size = f.size;
    a.w = f.w;
    a.h = f.h;
    a.tiny = f.tiny;
    a.spoiler = f.spoiler;
    a.preview = isPicture(f.name);
    return a;
}

static void begin(Request& r) {
    // 1 GiB while plusUntil lies ahead, otherwise 25 MiB. A file of exactly the limit passes.
    Id size = r.num("size"), most = r.me().plusUntil > nowS() ? 1LL << 30 : 25LL << 20;
    if (size < 0 || size > most) throw Refusal{"That file is too big."};
    std::string fid = r.w.newFile(cut(r.text("name"), 255), "", r.me().uid);
    File& f = r.w.files[fid];
    // The cast keeps the bytes of UTF-8 letters, which would be negative, and so below 32, where
    // char is signed.
    std::erase_if(f.name, [](char c) { return (unsigned char)c < 32 || c == '/' || c == '\\'; });
    f.done = false;
    f.size = size;
    f.kind = int(r.num("kind"));
    f.spoiler = r.flag("spoiler");
    f.w = int(r.num("w"));
    f.h = int(r.num("h"));
    f.tiny = cut(r.text("th"), 8000);
    r.s.send(r.from, packet("upload_ready").s("key", r.text("key")).s("fid", fid));
}

// Unknown, foreign and finished uploads all get the same refusal. The reference points into the
// files map and dies when the entry is erased.
static File& own(Request& r) {
    auto f = r.w.files.find(r.text("fid"));
    if (f == r.w.files.end() || f->second.owner != r.me().uid || f->second.done)
        throw Refusal{"That upload has ended."};
    return f->second;
}

static void chunk(Request& r) {
    File& f = own(r);
    std::string data = r.text("d");
    // An empty piece is allowed for a file announced with size 0, because that piece is what
    // completes it.
    if (data.empty() && f.size) throw Refusal{"A piece of a file can't be empty."};
    if (Id(data.size()) > CHUNK || Id(f.data.size() + data.size()) > f.size) {
        r.w.files.erase(f.fid);
        throw Refusal{"The file is larger than announced."};
    }
    // Pieces carry no offset, so they must arrive in order. 600000 bytes come as 262144, 262144
    // and 75712.
    f.data += data;
    r.s.send(r.from, packet("upload_ack").s("fid", f.fid).s("got", Id(f.data.size())));
    f.done = Id(f.data.size()) == f.size;
    if (f.done) r.s.send(r.from, packet("upload_done").s("fid", f.fid));
}

static void abandon(Request& r) {
    auto f = r.w.files.find(r.text("fid"));
    if (f != r.w.files.end() && f->second.owner == r.me().uid && !f->second.done) r.w.files.erase(f);
}

static void get(Request& r) {
    auto f = r.w.files.find(r.text("fid"));
    Id from = r.num("off");
    r.me();
    // An offset equal to the size is allowed and gives an empty slice; beyond it substr would
    // throw.
    if (f == r.w.files.end() || !f->second.done || from < 0 || from > f->second.size)
        return r.s.send(r.from, packet("file_err").s("fid", r.text("fid")));
    Pkt p = packet("file_data").s("fid", f->first).s("off", from).s("size", f->second.size);
    r.s.send(r.from, p.s("d", f->second.data.substr(size_t(from), CHUNK)));
}

void fileRoutes(Routes& routes) {
    routes["upload_begin"] = {begin, OWN};
    routes["upload_chunk"] = {chunk, OWN};
    routes["upload_abort"] = {abandon, QUIET};
    routes["file_get"] = {get, OWN};
}

} // namespace standin
