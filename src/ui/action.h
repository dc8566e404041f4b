// What a control does when it is clicked, and which control that is. Painters make a new one in every frame, from a
// lambda; the window compares it with the one that was pressed. UI thread only.
// Where the control lies is told when the action runs, to a lambda that takes a `const RECT&`: one that captured its
// place would be another one as soon as its list moves by a pixel.
#pragma once
#include <cstring>
#include <functional>
#include <string_view>
#include <type_traits>
#include <utility>

#include "platform/types.h"

// Two are alike when the same line of code made them for the same things: the ids that a lambda captures count. What
// captures anything else (a text, another function) can't be compared, and takes the name of its thing: see `about`.
class Action {
    template <class F>
    static constexpr bool comparable = (std::is_invocable_v<F&> ||
                                        std::is_invocable_v<F&, const RECT&>)&&std::is_trivially_copyable_v<F>;

public:
    Action() = default;
    Action(std::nullptr_t) {}

    template <class F, class = std::enable_if_t<comparable<F>>>
    Action(F call) {
        if constexpr (std::is_pointer_v<F>) {
            if (!call) return;
            line = reinterpret_cast<const void*>(call);
        } else {
            line = &mark<F>;
            __builtin_clear_padding(&call);
            char bytes[sizeof call];
            std::memcpy(bytes, static_cast<const void*>(&call), sizeof call);
            thing = std::hash<std::string_view>()({bytes, sizeof bytes});
        }
        run = told(std::move(call));
    }

    explicit operator bool() const { return bool(run); }
    // No call operator: a std::function would take an empty one for something that it can call.

    std::function<void(const RECT&)> run;
    const void* line = nullptr; // one for each line of code that makes actions
    size_t thing = 0;           // what it is for
    unsigned owner = 0;         // the dialog in which it stands: they share their functions

private:
    template <class F>
    static inline char mark = 0;
    template <class F>
    static std::function<void(const RECT&)> told(F call) {
        if constexpr (std::is_invocable_v<F&, const RECT&>) return call;
        else return [call = std::move(call)](const RECT&) mutable { call(); };
    }
    template <class Thing, class F>
    friend Action about(const Thing& thing, F call);
};

// For what a text or a number tells from its neighbours of the same kind: a row's index, a file's id.
template <class Thing, class F>
Action about(const Thing& thing, F call) {
    Action result;
    result.line = &Action::mark<F>;
    if constexpr (std::is_convertible_v<const Thing&, std::string_view>)
        result.thing = std::hash<std::string_view>()(thing);
    else if constexpr (requires { thing.data(); }) // another text, or a path
        result.thing = std::hash<std::string_view>()(
            {reinterpret_cast<const char*>(thing.data()), thing.size() * sizeof *thing.data()});
    else result.thing = std::hash<Thing>()(thing);
    result.run = Action::told(std::move(call));
    return result;
}
