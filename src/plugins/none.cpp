// This build has no plugins: their packets and answers are nobody's.
#include "plugins/plugins.h"

bool plOnPacket(Pkt&) { return false; }
bool plOnResult(const std::string&, bool, const std::wstring&) { return false; }
