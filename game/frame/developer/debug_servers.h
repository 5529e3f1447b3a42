// The servers of the local network as lines of a list box, for the developers' start dialog.
#pragma once

#include <vector>

#include "game/discovery/enumerator.h"

struct s_WND;

class c_GM_MP_EnumServers {
 public:
  struct s_Place {
    u32 address = 0;  // network order
    u16 port = 0;
    bool operator==(const s_Place&) const = default;
  };

  void Start(s_WND* box);
  void HeartBeat();
  void AddServer(const ServerEnumeration::ServerEntry* server);
  void Release();

  std::vector<s_Place> places;  // one for each line

 private:
  s_WND* list_box = nullptr;
  ServerEnumeration::ServerList found;
  std::unique_ptr<ServerEnumeration::Enumerator> enumerator;
};

extern c_GM_MP_EnumServers GM_MP_enum_servers;
