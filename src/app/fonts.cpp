// Fonts and brushes of the window.
#include "app/shell.h"
#include "ui/text.h"
#include "ui/window.h"

// Rebuilds the fonts in F from a table of faces, sizes and weights, and creates brushes on demand,
// one for each colour.
std::map<COLORREF, std::unique_ptr<QvGdi>> g_brushes;

// Can run again: it deletes the fonts that F holds, so a handle copied from F earlier must not be
// used afterwards.
void makeFonts() {
    const std::wstring mono = L"Consolas", emoji = L"Segoe UI Emoji";
    const struct {
        const std::wstring& face;
        float size; // at scale 1
        int weight;
    } rows[] = {{g_bodyFace, 15, 400},    {g_bodyFace, 15, 600}, {g_bodyFace, 15, 700}, {g_bodyFace, 13, 500},
                {g_bodyFace, 13.5f, 600}, {g_bodyFace, 12, 500}, {g_bodyFace, 11, 800}, {g_bodyFace, 12, 700},
                {g_bodyFace, 14, 600},    {g_headFace, 30, 700}, {g_headFace, 21, 700}, {g_headFace, 16.5f, 600},
                {g_headFace, 25, 800},    {mono, 15, 400},       {g_headFace, 26, 700}, {emoji, 20, 400},
                {emoji, 14.5f, 400},      {g_bodyFace, 11, 600}, {g_headFace, 18, 700}, {g_bodyFace, 11.5f, 700}};
    // Compares only the counts: two swapped rows would still compile and give the wrong fonts.
    static_assert(std::size(rows) == std::size(F)); // in the order of the FONT_ constants
    for (size_t i = 0; i < std::size(F); i++) {
        if (F[i]) DeleteObject(F[i]);
        F[i] = CreateFontW(-px(rows[i].size), rows[i].weight, rows[i].face.c_str());
    }
}

// The map keeps ownership, so callers must not delete the brush.
HBRUSH brushFor(COLORREF colour) {
    // A new colour gets an empty entry here, filled through the reference.
    std::unique_ptr<QvGdi>& brush = g_brushes[colour];
    if (!brush) brush.reset(CreateSolidBrush(colour));
    return brush.get();
}
