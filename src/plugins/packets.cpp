// What the service tells about plugins: the commands that a server's plugins offer to people who write there.
#include "base/text.h"
#include "messages/composer/complete.h"
#include "plugins/plugins.h"
#include "ui/window.h"

static void onCommands(const Pkt& p) {
    std::vector<Rec>& commands = g_plCmds[toI(p.g("gid"))];
    commands.clear();
    for (const Rec& rec : p.records)
        if (!rg(rec, "name").empty()) commands.push_back(rec);
    acCompute();
    repaint();
}

static void onCommandsChanged(long long gid) { // the next "/" asks again
    g_plCmds.erase(gid);
    g_plCmdsReq.erase(gid);
}

bool plOnPacket(Pkt& p) {
    if (p.type == "pl_cmds") onCommands(p);
    else if (p.type == "pl_cmds_changed") onCommandsChanged(toI(p.g("gid")));
    else return false;
    return true;
}

// A command that ran shows what it did by itself.
bool plOnResult(const std::string& ctx, bool ok, const std::wstring&) { return ctx == "command" && ok; }
