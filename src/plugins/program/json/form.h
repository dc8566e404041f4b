// The JSON form of a plugin: what the service checks, stores and runs, and what the maker keeps as its undo steps.
// Called by the maker, and by all that sends or receives a plugin's "code". Any thread.
#pragma once
#include "plugins/program/model/document.h"

// Writes a document as JSON. Equal documents give equal texts, so documents are compared by this text. Numbers are
// moved into the ranges that the service accepts, and marks ("__line") are left out. Null `drafts`: no loose stacks.
std::string plCodeJsonOf(const std::vector<PlSet>& settings, const std::vector<PlNode>& handlers,
                         const std::vector<PlNode>* drafts = nullptr);

// Reads a document and replaces the three lists. Parts that are missing or have the wrong type are read as empty.
// Returns false, with three empty lists, only if the text is not JSON.
bool plFromJson(const std::string& text, std::vector<PlSet>& settings, std::vector<PlNode>& handlers,
                std::vector<PlNode>& drafts);
