// Plugins: the library, what is installed on a server, and slash commands.
#include "service.h"

namespace standin {

bool runCommand(Request&, Channel&, const std::string&) { return false; }

void pluginRoutes(Routes&) {}
void extraRoutes(Routes&) {}

} // namespace standin
