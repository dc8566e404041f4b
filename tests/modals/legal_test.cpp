/*
 * Checks the legal text for what the client relies on, by counting substrings and reading its
 * section numbers back.
 */
#include "app/dialogs/legal.h"

#include <gtest/gtest.h>

static int count(const std::wstring& text, const std::wstring& part) {
    int n = 0;
    // An empty part would never move the position forward.
    for (size_t at = 0; (at = text.find(part, at)) != std::wstring::npos; at += part.size()) n++;
    return n;
}

// Operators replace the text. This is what the client requires of it.
TEST(LegalText, NamesTheOperatorAndTheAdsAndNumbersItsSections) {
    std::wstring named = legalText(L"Ada Example Ltd"), unnamed = legalText(L"");
    EXPECT_EQ(count(named, L"Ada Example Ltd"), 2);
    EXPECT_EQ(count(unnamed, L"the person who runs Quorvel (contact details below)"), 2);
    EXPECT_EQ(count(named, g_lxa), 1);
    EXPECT_EQ(count(named, g_lxw), 1);
    EXPECT_EQ(count(named, L"{{") + count(named, L"}}"), 0);
    // Equal counts mean that each line feed follows a carriage return.
    EXPECT_EQ(count(named, L"\n"), count(named, L"\r\n"));

    std::vector<int> sections;
    // Only a number right after a line break counts as a section's.
    for (size_t at = 0; (at = named.find(L'\n', at)) != std::wstring::npos; at++)
        if (iswdigit(named[at + 1])) sections.push_back((int)wcstol(&named[at + 1], nullptr, 10));
    std::vector<int> expected;
    // Two numberings follow each other, 1 to 20 and then 1 to 14.
    for (int last : {20, 14})
        for (int i = 1; i <= last; i++) expected.push_back(i);
    EXPECT_EQ(sections, expected);
}
