/*
 * Makes the text for the terms dialog from the raw LEGAL_TEXT. Each call works on a fresh copy, so
 * a new operator's name or ad paragraph shows up the next time that the text is asked for.
 */
#include "app/dialogs/legal.h"

std::wstring g_lxa = L"The ads inside the client are shown by the operator of the service. They are chosen without a "
                     L"profile of you, and nothing that you write is used for them.";
std::wstring g_lxw = L"Some ads open as a page in your browser. What that page stores and learns is up to its "
                     L"own provider, whose privacy policy applies there.";

extern const wchar_t LEGAL_TEXT[]; // legal_text.cpp

static void replaceAll(std::wstring& text, const std::wstring& from, const std::wstring& to) {
    // The search goes on behind the inserted text. Otherwise replacing "\n" by "\r\n" would find
    // the same "\n" again and never end.
    for (size_t at = text.find(from); at != std::wstring::npos; at = text.find(from, at + to.size()))
        text.replace(at, from.size(), to);
}

std::wstring legalText(const std::wstring& operatorName) {
    std::wstring text = LEGAL_TEXT;
    // Has to come before the line ends are converted: in "\r\n " it would still find "\n " and
    // leave a stray "\r" in the middle of the sentence.
    replaceAll(text, L"\n ", L" ");   // a line that continues the one before
    replaceAll(text, L"\n", L"\r\n"); // as text fields need it
    // The line ends are finished by now, so text that is filled in from here on isn't converted. A
    // line break in it must already be "\r\n".
    replaceAll(text, L"{{OPERATOR}}",
               operatorName.empty() ? L"the person who runs Quorvel (contact details below)" : operatorName);
    replaceAll(text, L"{{ADS_APP}}", g_lxa);
    replaceAll(text, L"{{ADS_WEB}}", g_lxw);
    return text;
}
