// What a control does when it is clicked, and which control that is. Painters make a new one in every frame, from a
// lambda; the window compares it with the one that was pressed. UI thread only.
#pragma once
#include <cstring>
#include <functional>
#include <string_view>
#include <type_traits>
#include <utility>

// Two are alike when the same line of code made them for the same things: the ids that a lambda captures count. What it
// captures beside plain values (a text, another function) can't be compared: `about` names the thing then.
class Action {
public:
    Action() = default;
    Action(std::nullptr_t) {}

    template <class F, class = std::enable_if_t<std::is_invocable_v<F&>>>
    Action(F call) {
        if constexpr (std::is_pointer_v<F> || std::is_same_v<F, std::function<void()>>)
            if (!call) return;
        if constexpr (std::is_pointer_v<F>) {
            line = reinterpret_cast<const void*>(call);
            exact = true;
        } else if constexpr (std::is_same_v<F, std::function<void()>>) {
            line = &call.target_type();
        } else {
            line = &mark<F>;
        }
        if constexpr (std::is_trivially_copyable_v<F> && !std::is_pointer_v<F>) {
            __builtin_clear_padding(&call);
            char bytes[sizeof call];
            std::memcpy(bytes, static_cast<const void*>(&call), sizeof call);
            thing = std::hash<std::string_view>()({bytes, sizeof bytes});
            exact = true;
        }
        run = std::move(call);
    }

    explicit operator bool() const { return bool(run); }
    // No call operator: a std::function would take an empty one for something that it can call.
    operator std::function<void()>() const { return run; }

    std::function<void()> run;
    const void* line = nullptr; // one for each line of code that makes actions
    size_t thing = 0;           // what it is for
    bool exact = false;         // `thing` tells

private:
    template <class F>
    static inline char mark = 0;
};

// For a row that is known by a text.
template <class F>
Action about(std::string_view thing, F call) {
    Action result(std::move(call));
    result.thing = std::hash<std::string_view>()(thing);
    result.exact = true;
    return result;
}
