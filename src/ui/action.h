// What a control does when it is clicked, and which control it is. Painters make an action from a lambda in every
// frame; the window compares it with the one that was pressed, to see whether it is still the same control. UI thread
// only. A lambda that needs the control's place takes a `const RECT&`, and gets it when the action runs. It must not
// capture the place: it would count as another control as soon as its list has moved by a pixel.
#pragma once
#include <cstring>
#include <functional>
#include <string_view>
#include <type_traits>
#include <utility>

#include "platform/types.h"

// Two actions are equal if the same line of code has made them, and the lambda has captured the same ids. A lambda that
// captures anything else (a text, another function) can't be compared, and doesn't compile: use `about` for it.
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
        run = withPlace(std::move(call));
    }

    explicit operator bool() const { return bool(run); }
    // No call operator: a std::function made from an empty action would not be empty.

    std::function<void(const RECT&)> run;
    const void* line = nullptr; // address that identifies the lambda, and so the line of code
    size_t thing = 0;           // hash of what the lambda has captured, or of what `about` has named
    unsigned owner = 0;         // id of the dialog that contains it, because dialogs share code

private:
    template <class F>
    static inline char mark = 0;
    template <class F>
    static std::function<void(const RECT&)> withPlace(F call) {
        if constexpr (std::is_invocable_v<F&, const RECT&>) return call;
        else return [call = std::move(call)](const RECT&) mutable { call(); };
    }
    template <class Thing, class F>
    friend Action about(const Thing& thing, F call);
};

// An action for `thing`, which tells the control from others that the same line makes: a row's index, a file's id.
template <class Thing, class F>
Action about(const Thing& thing, F call) {
    Action result;
    result.line = &Action::mark<F>;
    if constexpr (std::is_convertible_v<const Thing&, std::string_view>)
        result.thing = std::hash<std::string_view>()(thing);
    else if constexpr (requires { thing.data(); }) // another kind of text, or a path
        result.thing = std::hash<std::string_view>()(
            {reinterpret_cast<const char*>(thing.data()), thing.size() * sizeof *thing.data()});
    else result.thing = std::hash<Thing>()(thing);
    result.run = Action::withPlace(std::move(call));
    return result;
}
