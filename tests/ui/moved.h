// Checks that the controls of a screen keep their identity when everything lies a pixel elsewhere. A callback that
// captures its position changes it, and takes no click while its list moves. Used by tests that take pictures.
#pragma once
#include <set>
#include <string>

#include "ui/ui.h"

// Returns the controls that changed, or "" if all is well. `frame` paints the main window.
template <class Frame>
std::string lostWhenMoved(Frame&& frame) {
    using Name = std::pair<const void*, size_t>; // of an action
    auto all = [&] {
        frame();
        std::map<Name, RECT> controls;
        for (const Hit& h : g_mainCtx.hits)
            for (const Action* act : {&h.click, &h.second})
                if (*act) controls.insert({{act->line, act->thing}, h.rect});
        return controls;
    };
    auto missing = [](const auto& from, const auto& in) {
        std::map<const void*, RECT> lines;
        for (const auto& [name, place] : from)
            if (!in.contains(name)) lines.insert({name.first, place});
        return lines;
    };
    const float scale = g_dpi;
    const auto before = all();
    g_dpi = scale * 1.004f; // one pixel for every 250
    const auto after = all();
    g_dpi = scale;
    frame();
    std::string lost; // a row that has only left the screen has no successor, and is not counted
    const auto come = missing(after, before);
    for (const auto& [line, r] : missing(before, after))
        if (come.contains(line))
            lost += "the control at " + std::to_string(r.left) + ", " + std::to_string(r.top) + " is another one; ";
    return lost;
}
