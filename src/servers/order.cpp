/*
 * Moves a server by a number of places, or takes over a whole new order, and passes the result to
 * the service.
 */
#include "servers/order.h"

#include "base/text.h"
#include "modals/actions.h"
#include "net/session.h"
#include "store/order.h"
#include "store/records.h"
#include "ui/ui.h"

void moveGuild(long long gid, int delta) {
    auto order = orderedGuilds();
    auto at = std::find(order.begin(), order.end(), gid);
    if (at == order.end()) return;
    int from = int(at - order.begin()), to = std::clamp(from + delta, 0, int(order.size()) - 1);
    if (from == to) return;
    order.erase(at);
    // Counted after the removal, "to" is the final place: in A, B, C, moving A by 1 gives B, A, C.
    order.insert(order.begin() + to, gid);
    saveGuildOrder(order);
}

void saveGuildOrder(const std::vector<long long>& order) {
    if (!onlineOrToast()) return;
    if (&order != &g_guildOrder) g_guildOrder = order;
    g_net.send(Pkt("guild_order").s("order", idsToCsv(order)));
    repaint();
}
