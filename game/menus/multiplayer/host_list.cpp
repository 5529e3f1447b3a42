/*
 * Keeps the rows of a server list in step with a running search. EnumStart empties everything and
 * begins; HeartBeat then drives the enumerator, whose commands add rows for new servers and mark
 * the list as changed. A row keeps only address and port and looks its values up in the shared
 * ServerList, so it never shows stale ones. The page polls TakeChanges to learn when to draw
 * again, and the two derived classes differ only in the enumerator they supply.
 */
#include "game/menus/multiplayer/host_list.h"

#include <algorithm>
#include <utility>

#include "engine/core/messages.h"
#include "game/discovery/enumeration_errors.h"
#include "game/discovery/internet_enumerator.h"
#include "game/discovery/lan_enumerator.h"
#include "game/discovery/online/availability.h"

using namespace ServerEnumeration;

// ---- one server ----

const ServerEnumerationPrivate::Value* c_GMENU_Host::Find(const char* key) const {
  // The pointer leads into the list and is good only until the list changes, so callers use it at
  // once. Null stands for a server that is gone as well as for a missing key.
  const ServerEntry* const entry = list->Find(address, port);
  return entry && entry->keys.HasKey(key) ? &entry->keys.Lookup(key) : nullptr;
}

std::string c_GMENU_Host::GetText(const char* key) const { return HasKey(key) ? Find(key)->AsString() : ""; }

// Servers write their own values: one must not raise a message with every test of a filter.
i32 c_GMENU_Host::GetValue(const char* key, i32 otherwise) const {
  try {
    const auto* const value = Find(key);
    return value ? value->AsInt() : otherwise;
  } catch (const EnumerationException& error) {
    // insert tells whether the key is new to the set, so each bad key is reported once for each
    // row.
    if (bad_keys.insert(key).second) COM_message("%s() error - %s\n", "c_GMENU_Host::GetValue", error.what());
    return otherwise;
  }
}

// ---- the search ----

class c_GMENU_HostListEnumerator::EnumAddedCmd : public EnumeratorCmd {
 public:
  explicit EnumAddedCmd(c_GMENU_HostListEnumerator* told) : owner(told) {}
  void Execute(ServerEntry* entry) override {
    const auto shows = [entry](const c_GMENU_Host& h) { return h.address == entry->address && h.port == entry->port; };
    // The entry is checked first because shows reads it. A server that is already listed gets no
    // second row, but changed is still set, as its values may be new.
    if (entry && std::ranges::none_of(owner->hosts, shows))
      owner->hosts.emplace_back(owner->list.get(), entry->address, entry->port);
    owner->changed = true;
  }

 private:
  c_GMENU_HostListEnumerator* owner;
};

// A server whose port the list does not tell is first heard of when it answers.
class c_GMENU_HostListEnumerator::EnumUpdatedCmd : public EnumAddedCmd {
  using EnumAddedCmd::EnumAddedCmd;
};

// Does the same as the others; its use is to set changed, also when it comes without an entry.
class c_GMENU_HostListEnumerator::EnumCompleteCmd : public EnumAddedCmd {
  using EnumAddedCmd::EnumAddedCmd;
};

c_GMENU_HostListEnumerator::c_GMENU_HostListEnumerator(ServerList* found, Enumerator* search)
    : list(found), enumerator(search) {
  // The commands keep a plain pointer to this object, which can be neither copied nor moved, so
  // the pointer holds as long as the enumerator does.
  enumerator->SetAddedCmd(std::make_unique<EnumAddedCmd>(this));
  enumerator->SetUpdatedCmd(std::make_unique<EnumUpdatedCmd>(this));
  enumerator->SetCompleteCmd(std::make_unique<EnumCompleteCmd>(this));
}

void c_GMENU_HostListEnumerator::EnumStart() {
  // Stopped before the list is emptied, so that the old search no longer works on it. changed is
  // set to have the old rows vanish from view even if nothing is found.
  enumerator->Stop();
  hosts.clear();
  list->Clear();
  changed = true;
  failed = false;
  try {
    enumerator->Enumerate(nullptr);
  } catch (const EnumerationException& error) {
    failed = true;
    COM_message("c_GMENU_HostListEnumerator::EnumStart() error - %s\n", error.what());
  }
}

// An error ends the search: it would be reported again in every tick.
void c_GMENU_HostListEnumerator::HeartBeat() {
  if (!IsSearching()) return;
  try {
    enumerator->HeartBeat();
  } catch (const EnumerationException& error) {
    failed = true;
    enumerator->Stop();
    COM_message("c_GMENU_HostListEnumerator::HeartBeat() error - %s\n", error.what());
  }
  // Removal stands first in the condition so that it runs in each tick. The end of a search also
  // counts as a change; the return at the top keeps it from being signalled again in later ticks.
  if (std::erase_if(hosts, [](const c_GMENU_Host& host) { return !host.Exists(); }) || !IsSearching()) changed = true;
}

bool c_GMENU_HostListEnumerator::TakeChanges() { return std::exchange(changed, false); }

c_GMENU_HostListEnumeratorLAN::c_GMENU_HostListEnumeratorLAN(ServerList* found)
    : c_GMENU_HostListEnumerator(found, new KrenLanEnumerator(found)) {}

static Enumerator* MakeInternetSearch(ServerList* found) {
  constexpr u32 AVAILABILITY_WAIT_MS = 2000;
  GAM_GS_WaitAvailable(AVAILABILITY_WAIT_MS);
  auto* const search = new GridseekInetEnumerator(found);
  // The conditions of the filter panel read several of these keys, such as "dedic" and "uver". A
  // condition on a further key needs that key added here.
  for (const char* const key : {"hostname", "hostport", "gamever", "mapname", "gametype", "numplayers", "maxplayers",
                                "password", "dedic", "uver", "vietnam", "usermapid", "usermapdesc", "extinfo"})
    search->AddRequestedKey(key);
  return search;
}

c_GMENU_HostListEnumeratorGridSeek::c_GMENU_HostListEnumeratorGridSeek(ServerList* found)
    : c_GMENU_HostListEnumerator(found, MakeInternetSearch(found)) {}
