// A plugin's three lists as one value, with its conversions from and to text and JSON.
// Used by the tests and the benchmark of the plugin programs.
// Any thread.
#pragma once
#include "plugins/program/json/form.h"
#include "plugins/program/text/language.h"

struct Document {
    std::vector<PlSet> settings;
    std::vector<PlNode> handlers, drafts;
    std::string err; // of the compiler
    int line = 0;

    static Document compiled(const std::string& text) {
        Document d;
        plCompile(text, d.settings, d.handlers, d.err, d.line);
        return d;
    }

    static Document read(const std::string& json) {
        Document d;
        if (!plFromJson(json, d.settings, d.handlers, d.drafts)) d.err = "no JSON";
        return d;
    }

    std::string text() const { return plToText(settings, handlers); }
    std::string json() const { return plCodeJsonOf(settings, handlers, &drafts); }
};

inline std::string repeated(const std::string& text, int times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}
