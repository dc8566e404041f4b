// The whole names of the sound devices. The wave calls cut them, and the outputs of one card often differ only at the
// end. The audio engine comes in, to offer them and to find the chosen one again. Any thread.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace qv {

// By the numbers that the wave calls take, as the sound server has them now. Asking takes up to a tenth of a second.
std::vector<std::wstring> soundDeviceNames(bool capture);

// Of several devices of one name the second is "Name (2)". Where that number begins; npos for a name without one.
size_t soundDeviceNumber(std::wstring_view name);

} // namespace qv
