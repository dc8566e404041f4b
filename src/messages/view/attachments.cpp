#include "messages/view/attachments.h"

#include "base/text.h"
#include "messages/composer/attached.h"
#include "messages/view/previews.h"
#include "messages/view/richtext.h"
#include "messages/view/voiceplayer.h"
#include "modals/pane.h"
#include "modals/stack.h"
#include "ui/ink.h"
#include "ui/ui.h"

namespace {

const long long UNASKED = 10 << 20; // bytes; larger files are loaded only if the user asks for them
const float ROUND = 13;             // radius of the corners
const int CAPTION = 40;             // height of the line with the name in a video card

enum class Kind { Voice, Video, Picture, File };

bool isVoiceAtt(const Att& att) {
    std::wstring name = lowerW(att.wname);
    return name.starts_with(L"voice-message") && name.ends_with(L".ogg") && att.size <= UNASKED;
}

Kind kindOf(const Att& att) {
    if (isVoiceAtt(att)) return Kind::Voice;
    if (isVideoName(att.wname)) return Kind::Video;
    return att.preview && isImageName(att.wname) ? Kind::Picture : Kind::File;
}

bool isCovered(const Att& att, long long mid, int index) {
    return att.spoiler && !g_revealed.count(attSpoilerKey(mid, index));
}

void reveal(long long mid, int index) {
    g_revealed.insert(attSpoilerKey(mid, index));
    repaint();
}

// ---- sizes ----

// Rounds down to whole pixels, but not because of a rounding error in `scale`.
int scaled(int side, double scale) { return int(side * scale + 1e-6); }

void pictureSize(const Att& att, int maxWidth, int& w, int& h) {
    int widest = std::min(px(440), maxWidth);
    if (att.w <= 0 || att.h <= 0) {
        w = std::min(widest, px(300));
        h = px(200);
        return;
    }
    double scale = std::min({double(px(320)) / att.h, double(widest) / att.w, double(g_dpi)});
    w = std::max(px(40), scaled(att.w, scale));
    h = std::max(px(40), scaled(att.h, scale));
}

void videoSize(const Att& att, int maxWidth, int& w, int& h) {
    int shapeW = att.w, shapeH = att.h;
    if ((shapeW <= 0 || shapeH <= 0) && !att.th.empty()) {
        Gdiplus::Bitmap* tiny = tinyFor(att, g_dl[att.fid]);
        shapeW = tiny ? int(tiny->GetWidth()) : 0;
        shapeH = tiny ? int(tiny->GetHeight()) : 0;
    }
    if (shapeW > 0 && shapeH > 0) {
        double scale = std::min({double(px(420)) / shapeH, double(std::min(px(520), maxWidth)) / shapeW, 1.5 * g_dpi});
        w = scaled(shapeW, scale);
        h = std::max(px(120), scaled(shapeH, scale));
    } else {
        w = std::min(px(480), maxWidth);
        h = w * 9 / 16;
    }
    w = std::max(w, std::min(px(300), maxWidth));
    h += px(CAPTION);
}

// ---- pictures ----

// Draws a loaded picture. It fades in over its blurred preview.
void drawArrived(const Att& att, const RECT& r, Dl& dl) {
    const float FADE = 280; // ms
    float t = 1;
    if (dl.fadeAt && dl.tiny && !g_reducedMotion) t = float(ptick() - dl.fadeAt) / FADE;
    if (t < 1) {
        drawBlurred(dl.tiny.get(), r);
        g_animating = true;
    } else {
        dl.fadeAt = 0;
        t = 1;
    }
    animFrame(dl.image.get());
    drawWhole(dl.image.get(), r, 1 - powf(1 - t, 4));
}

// Draws a picture, or the first frame of an animation, for the cover of a spoiler: so coarse that only colours show.
// The outermost pixels fade out. So the picture is drawn larger than `r`, and the caller's clip cuts them off.
void drawCoarse(Gdiplus::Bitmap* picture, const RECT& r) {
    static std::map<uint32_t, std::unique_ptr<Gdiplus::Bitmap>> kept; // by the picture's number
    int w = r.right - r.left, h = r.bottom - r.top;
    if (kept.size() > 50) kept.clear();
    auto& coarse = kept[picture->number];
    if (!coarse) {
        int smallW = std::max(w / 24, 1), smallH = std::max(h / 24, 1);
        coarse = std::make_unique<Gdiplus::Bitmap>(smallW, smallH);
        Gdiplus::Graphics(coarse.get()).DrawImage(picture, 0, 0, smallW, smallH);
    }
    g_g->DrawImage(coarse.get(), Gdiplus::RectF(r.left - 8.0f, r.top - 8.0f, w + 16.0f, h + 16.0f));
}

void drawProgress(const RECT& r, const Dl& dl) {
    if (dl.size <= 0 || dl.received >= dl.size) return;
    int width = int(double(dl.received) / double(dl.size) * (r.right - r.left));
    fillRect({r.left, r.bottom - px(3), r.right, r.bottom}, BLACK);
    fillRect({r.left, r.bottom - px(3), r.left + width, r.bottom}, C.accent);
}

// `loaded`: the cover lies on the picture from drawCoarse(), and not on the blurred preview.
void drawCover(const RECT& r, bool loaded) {
    blendRect(r, C.bg, loaded ? 120 : 235);
    int x = (r.left + r.right) / 2 - px(46), y = (r.top + r.bottom) / 2 - px(15);
    RECT pill{x, y, x + px(92), y + px(30)};
    fillR(pill, 15 * g_dpi, BLACK, 170);
    txt(L"SPOILER", pill, F[FONT_TAG], WHITE, TEXT_CENTRE);
}

void viewImage(const std::string& fid) {
    openModal(Mo::Image);
    g_mo.fid = fid;
}

// Exchanges width and height, but stays inside the frame that was laid out, so that nothing else moves.
RECT turned(const RECT& frame) {
    const double w = frame.right - frame.left, h = frame.bottom - frame.top, scale = std::min(w / h, h / w);
    return {frame.left, frame.top, frame.left + int(h * scale), frame.top + int(w * scale)};
}

void drawPicture(const Att& att, const RECT& frame, long long mid, int index) {
    Dl& dl = g_dl[att.fid];
    const RECT r = standsOtherwise(att, dl.image.get()) ? turned(frame) : frame;
    dl.lastUse = GetTickCount();
    if (dl.state == DL_NONE && !dl.image && att.size <= UNASKED) requestPreview(att.fid);
    bool covered = isCovered(att, mid, index);
    Gdiplus::Bitmap* tiny = tinyFor(att, dl);
    bool preview = tiny && dl.state != DL_FAILED;
    if (!dl.image && !preview) drawMissing(r, ROUND * g_dpi, dl.state != DL_FAILED && att.size <= UNASKED);
    {
        RoundClip clip(r, ROUND * g_dpi);
        if (dl.image && covered) {
            drawCoarse(dl.image.get(), r);
        } else if (dl.image) {
            drawArrived(att, r, dl);
        } else if (preview) {
            drawBlurred(tiny, r);
            drawProgress(r, dl);
        }
        if (covered) drawCover(r, bool(dl.image));
    }
    strokeR(r, ROUND * g_dpi, C.alt);
    if (covered) {
        hit(r, [mid, index] { reveal(mid, index); });
    } else {
        hit(r, about(att.fid, [fid = att.fid] { viewImage(fid); }));
        cornerDownload(r, about(att.fid, [att] { saveAttachment(att); }));
    }
}

// ---- videos: a card, since they are saved and not played ----

void drawVideo(const Att& att, const RECT& r) {
    const COLORREF DARK = RGB(0x0B, 0x0C, 0x10), LIGHT = RGB(0xD0, 0xD4, 0xDC); // the same in every theme
    RECT poster{r.left, r.top, r.right, r.bottom - px(CAPTION)};
    fillR(r, ROUND * g_dpi, DARK);
    Dl& dl = g_dl[att.fid];
    dl.lastUse = GetTickCount();
    if (Gdiplus::Bitmap* tiny = tinyFor(att, dl)) {
        RoundClip corners(r, ROUND * g_dpi);
        Clip above(poster);
        drawBlurred(tiny, poster);
        blendRect(poster, BLACK, 90);
    }
    strokeR(r, ROUND * g_dpi, C.alt);

    int x = (poster.left + poster.right) / 2 - px(30), y = (poster.top + poster.bottom) / 2 - px(30);
    fillCircle(x + 30 * g_dpi, y + 30 * g_dpi, 30 * g_dpi, BLACK, BYTE(150 + 60 * hovT(poster)));
    icon(Ic::Play, x + 19 * g_dpi, y + 17 * g_dpi, 26 * g_dpi, WHITE);
    if (g_ctx == &g_mainCtx && hovered(poster)) { // like tip(), but at the play icon: above the card it would hide text
        g_tipText = L"Too big to play here - download it";
        g_tipRect = {x, y, x + px(60), y + px(60)};
    }

    textOrTip(isolated(att.wname) + L"  \u2022  " + fmtSize(att.size),
              {r.left + px(14), poster.bottom, r.right - px(46), r.bottom}, F[FONT_CAPTION], LIGHT);
    x = r.right - px(36);
    y = r.bottom - px(CAPTION) / 2 - px(14);
    iconButton({x, y, x + px(28), y + px(28)}, Ic::Download, about(att.fid, [att] { saveAttachment(att); }), false,
               WHITE, L"Download", 16);
}

// ---- anything else: a card ----

std::wstring fileDetails(const Att& att, bool covered) {
    std::wstring text = fmtSize(att.size);
    const Dl& dl = dlOf(att.fid);
    if (!dl.saves.empty() && dl.size > 0) text += L"  " + std::to_wstring(dl.received * 100 / dl.size) + L"%";
    if (!covered && isRiskyName(att.wname)) text += L"  \u2022  Programs can harm your PC";
    return text;
}

void drawFile(const Att& att, const RECT& r, long long mid, int index) {
    bool covered = isCovered(att, mid, index);
    fillR(r, ROUND * g_dpi, mix(C.nav, C.raised, hovT(r)));
    strokeR(r, ROUND * g_dpi, C.border);
    int x = r.left + px(14), y = r.top + px(15);
    COLORREF tile = soft(C.nav, C.accent, 0.15f);
    fillR({x, y, x + px(34), y + px(34)}, 10 * g_dpi, tile);
    icon(Ic::File, x + 8 * g_dpi, y + 8 * g_dpi, 18 * g_dpi, ink(C.accentHover, tile));

    x = r.left + px(60);
    int right = r.right - px(50);
    textOrTip(covered ? L"Spoiler - click to reveal" : att.wname, {x, r.top + px(13), right, r.top + px(33)},
              F[FONT_LABEL], covered ? C.textMuted : ink(C.light ? C.accent : C.accentHover));
    txt(fileDetails(att, covered), {x, r.top + px(34), right, r.top + px(52)}, F[FONT_CAPTION],
        isRiskyName(att.wname) ? ink(AMBER) : C.textMuted);
    if (covered) {
        hit(r, [mid, index] { reveal(mid, index); });
        return;
    }
    const Action save = about(att.fid, [att] { saveAttachment(att); });
    hit(r, save);
    x = r.right - px(46);
    iconButton({x, r.top + px(14), x + px(34), r.top + px(48)}, Ic::Download, save, false, 0, L"Download", 18);
}

} // namespace

void attSize(const Att& att, int maxWidth, int& w, int& h) {
    switch (kindOf(att)) {
    case Kind::Voice:
        w = std::min(px(470), maxWidth);
        h = px(58);
        break;
    case Kind::Video: videoSize(att, maxWidth, w, h); break;
    case Kind::Picture: pictureSize(att, maxWidth, w, h); break;
    case Kind::File:
        w = std::min(px(420), maxWidth);
        h = px(64);
        break;
    }
}

void drawAtt(const Att& att, int x, int y, int maxWidth, long long mid, int index) {
    int w, h;
    attSize(att, maxWidth, w, h);
    RECT r{x, y, x + w, y + h};
    switch (kindOf(att)) {
    case Kind::Voice: drawVoiceAtt(att, r); break;
    case Kind::Video: drawVideo(att, r); break;
    case Kind::Picture: drawPicture(att, r, mid, index); break;
    case Kind::File: drawFile(att, r, mid, index); break;
    }
}

bool isRiskyName(const std::wstring& name) {
    static const std::set<std::wstring> risky = {L"exe", L"bat", L"cmd", L"com", L"scr", L"pif", L"msi",
                                                 L"msp", L"ps1", L"vbs", L"vbe", L"js",  L"jse", L"wsf",
                                                 L"hta", L"jar", L"lnk", L"reg", L"cpl", L"dll", L"sys"};
    return risky.count(extOf(name)) > 0;
}

void cornerDownload(RECT media, Action action) {
    if (!hovered(media)) return;
    int x = media.right - px(40), y = media.top + px(8);
    RECT r{x, y, x + px(32), y + px(32)};
    fillR(r, 9 * g_dpi, BLACK, BYTE(150 + 60 * hovT(r)));
    icon(Ic::Download, x + 7 * g_dpi, y + 7 * g_dpi, 18 * g_dpi, WHITE);
    hit(r, std::move(action));
    tip(r, L"Download");
}
