// The whole names of the sound devices. The wave calls cut them, and the outputs of one card often differ only at the
// end. The audio engine comes in, to offer them and to find the chosen one again. UI thread.
#pragma once
#include <string>
#include <vector>

namespace qv {

std::vector<std::wstring> soundDeviceNames(bool capture); // by the numbers that the wave calls take

} // namespace qv
