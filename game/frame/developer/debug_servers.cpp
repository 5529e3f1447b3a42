/*
 * Searches the local network for servers and writes each one that has told its host name as a line
 * of a list box. Start begins a search, HeartBeat drives it on, and the updated command hands
 * entries to AddServer. AddServer keeps `places` in step with the lines, so a selected row is also
 * an index into it.
 */
#include "game/frame/developer/debug_servers.h"

#include <algorithm>

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/desktop/controls.h"
#include "engine/net/winsock.h"
#include "game/discovery/enumeration_errors.h"
#include "game/discovery/lan_enumerator.h"

using namespace ServerEnumeration;

c_GM_MP_EnumServers GM_MP_enum_servers;

namespace {

// A server shows once it has told its keys; that it was found, or that the search is over, changes nothing.
class c_GM_MP_ServerUpdatedCmd : public EnumeratorCmd {
 public:
  explicit c_GM_MP_ServerUpdatedCmd(c_GM_MP_EnumServers* list) : owner(list) {}
  void Execute(ServerEntry* server) override { owner->AddServer(server); }

 private:
  c_GM_MP_EnumServers* owner;
};

void Report(const EnumerationException& error) { COM_message("c_GM_MP_EnumServers::Start() error\n%s", error.what()); }

}  // namespace

void c_GM_MP_EnumServers::Start(s_WND* box) {
  // This has to come before the box is taken, because Release sets list_box to null.
  Release();
  list_box = box;
  LST_Clear(list_box);
  enumerator = std::make_unique<KrenLanEnumerator>(&found);
  enumerator->SetUpdatedCmd(std::make_unique<c_GM_MP_ServerUpdatedCmd>(this));
  try {
    enumerator->Enumerate(nullptr);
  } catch (const EnumerationException& error) {
    Report(error);
  }
}

void c_GM_MP_EnumServers::HeartBeat() {
  try {
    if (enumerator) enumerator->HeartBeat();
  } catch (const EnumerationException& error) {
    enumerator->Stop();
    Report(error);
  }
}

// A server answers as often as the call has reached it: through each network, and through the default route.
void c_GM_MP_EnumServers::AddServer(const ServerEntry* server) {
  const s_Place place{server->address, server->port};
  // An entry without a host name is dropped without being remembered, so a later update that
  // brings the name can still list it.
  if (!server->keys.HasKey("hostname") || std::ranges::count(places, place)) return;
  const auto value = [&](const char* key) { return server->keys.HasKey(key) ? server->GetString(key) : ""; };
  const std::string line = FMT_Text("v%s %s:%d  %s %s-%s %s/%s/%s", value("gamever"), ws::inet_ntoa(server->address),
                                    server->port, value("hostname"), value("mapname"), value("gametype"),
                                    value("numplayers"), value("maxplayers"), value("maxclients"));
  LST_Insert(list_box, LST_Count(list_box), line.c_str());
  places.push_back(place);
}

void c_GM_MP_EnumServers::Release() {
  // The enumerator was given a pointer to `found`, so it goes before that list is emptied.
  enumerator.reset();
  places.clear();
  found.Clear();
  list_box = nullptr;
}
