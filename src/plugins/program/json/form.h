// The JSON form of a plugin: what the service checks, stores and runs, and what the maker keeps as its undo steps.
// Called by the maker, and whoever sends or receives a plugin's "code".
// Any thread.
#pragma once
#include "plugins/program/model/document.h"

// Canonical: equal documents give equal texts, so documents are compared by it. Numbers are brought into the ranges
// that the service accepts, and marks ("__line") are left out.
std::string plCodeJsonOf(const std::vector<PlSet>& settings, const std::vector<PlNode>& handlers,
                         const std::vector<PlNode>* drafts = nullptr);

// Replaces the three lists. What is missing or of the wrong type reads as empty; false, with all three lists empty,
// only for text that is no JSON.
bool plFromJson(const std::string& text, std::vector<PlSet>& settings, std::vector<PlNode>& handlers,
                std::vector<PlNode>& drafts);
