// Settings that the service takes only as a whole: the roles of a member, who may write to me, an order. A change holds
// all of the setting, so it must build on the last one sent: the record shows that one only later.
// Called by whoever changes such a setting, and the dispatcher with each packet. UI thread.
#pragma once
#include <functional>
#include <string>

#include "net/packet.h"

// What the records say, as the request that would make them say so. Asked again after every packet: capture ids only.
using Stored = std::function<Pkt()>;

// The last change of the same thing, until its record or refusal comes; `stored` when none is on its way.
Pkt latest(const Pkt& stored);
void sendWhole(Stored stored, const Pkt& changed);

// ---- for the dispatcher ----

void changeAnswered(const std::string& type, bool ok); // the oldest of that type
bool settleChanges();         // after each packet and now and then: a record has come, or never will. True: one is over
void forgetChanges();         // the next "ready" or a sign-out: their answers won't come
void ageChanges(unsigned ms); // as if they had been sent earlier; for tests
