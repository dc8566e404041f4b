// Text with emoji: fonts, drawing, measuring, and the rules of emoji sequences.
// Called by every painter; the message view and the composer use the emoji rules too. UI thread only.
// A wchar_t has 32 bits here; the functions also accept surrogate pairs.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>

#include "platform/platform.h"

// The interface fonts, made by makeFonts() at the window's scale; sizes in pixels at scale 1.
enum : int {
    FONT_BODY,        // 15
    FONT_BODY_STRONG, // 15 semibold
    FONT_BODY_BOLD,   // 15 bold
    FONT_SMALL,       // 13 medium
    FONT_LABEL,       // 13.5 semibold
    FONT_CAPTION,     // 12 medium
    FONT_TAG,         // 11 heavy
    FONT_SECTION,     // 12 bold
    FONT_BUTTON,      // 14 semibold
    FONT_HERO,        // heading 30 bold
    FONT_TITLE,       // heading 21 bold
    FONT_HEADING,     // heading 16.5 semibold
    FONT_BRAND,       // heading 25 heavy
    FONT_MONO,        // monospaced 15
    FONT_DISPLAY,     // heading 26 bold
    FONT_EMOJI,       // 20
    FONT_EMOJI_SMALL, // 14.5
    FONT_TINY,        // 11 semibold
    FONT_NAME,        // heading 18 bold
    FONT_CHIP,        // 11.5 bold
    FONT_COUNT
};
extern HFONT F[FONT_COUNT];
extern std::wstring g_bodyFace, g_headFace;

// The usual flags: one line, vertically centred. Only TEXT_LEFT ends a text that is too long with an ellipsis.
constexpr unsigned TEXT_LEFT = DT_VCENTER | DT_SINGLELINE | DT_END_ELLIPSIS;
constexpr unsigned TEXT_CENTRE = DT_VCENTER | DT_SINGLELINE | DT_CENTER;
constexpr unsigned TEXT_RIGHT = DT_VCENTER | DT_SINGLELINE | DT_RIGHT;

void txt(const std::wstring& text, RECT r, HFONT font, COLORREF colour, unsigned flags = TEXT_LEFT);

// Measuring is also possible outside a frame.
int textSize(HFONT font, const std::wstring& text); // width of one line
int lineHeight(HFONT font);
int textHeight(const std::wstring& text, HFONT font, int width);   // wrapped; at least one line
int measureTextH(const std::wstring& text, HFONT font, int width); // wrapped; 0 for an empty text
std::wstring initials(const std::wstring& name);                   // up to two letters in upper case, or "?"

size_t emojiLen(const std::wstring& s, size_t i); // length of the emoji that starts at i, 0 if there is none
bool hasEmoji(const std::wstring& s);
unsigned cpAt(const std::wstring& s, size_t i, int& len); // the code point at i; `len`: 2 for a surrogate pair, else 1
Gdiplus::Bitmap* emojiBitmap(const std::wstring& sequence, int size); // owned by the cache; may be null

struct EmojiEntry {
    const unsigned char* data = nullptr; // inside the loaded pack
    unsigned size = 0;
};
extern std::map<std::pair<std::wstring, int>, std::unique_ptr<Gdiplus::Bitmap>> g_emojiCache; // by sequence and size
// Returns the entries by name; of a damaged pack those that are complete.
std::map<std::string, EmojiEntry> readEmojiPack(const unsigned char* data, size_t size);
std::string emojiName(const std::wstring& sequence); // the name of its entry, such as "1f44d" or "1f1e9-1f1ea"

// Set by tests: called for every text that is drawn, with its rectangle in client coordinates of the current window.
extern std::function<void(const std::wstring& text, const RECT& r)> g_textTap;
