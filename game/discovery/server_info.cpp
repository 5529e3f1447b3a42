/*
 * Describes the running server as a set of keys and gives it to two listeners, one for the local
 * network and one for the internet. Create makes both with a first set; later FillAll replaces it,
 * on request or when DoTick sees changed settings. The set is built anew each time, so keys that
 * no longer apply disappear.
 */
#include "game/discovery/server_info.h"

#include <algorithm>
#include <utility>

#include "engine/core/log.h"
#include "engine/core/utf8.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/discovery/enumeration_errors.h"
#include "game/discovery/internet_listener.h"
#include "game/discovery/lan_enumerator.h"
#include "game/discovery/lan_listener.h"
#include "game/net/core/join.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/server_settings.h"

using namespace ServerEnumeration;
using ServerEnumerationPrivate::KeyValueDictionary;

static const s_OPT_Table& Settings() { return *g_OPT_MpSettings.Get(0); }

// As names are told, see GM_MP_GetName.
static std::string GetTold(const char16_t* text, size_t longest) {
  // The length is limited after the name is converted, because the limit applies to the text that
  // is sent.
  const std::string told = GM_MP_GetName(TXT_ToUtf8(text));
  return told.substr(0, TXT_FitUtf8(told, longest));
}

static void AddMap(KeyValueDictionary* keys, u32 most_clients) {
  s_GM_MP_Map* const map = GM_MP_running.GetMap();
  const s_GM_MP_MapMode* const mode = GM_MP_running.GetMode();
  // Without a map or a mode the keys for them are simply absent.
  if (!map || !mode) return;
  keys->SetString("mapname", map->name);
  keys->SetString("gametype", mode->name);
  // The smaller limit wins: a mode for 16 and 16 players on a server for 20 clients gives 20.
  keys->SetUnsigned("maxplayers", std::min(mode->limit[0] + mode->limit[1], most_clients));
  if (!map->user_map_id) return;
  keys->SetInt("usermapid", static_cast<i32>(map->user_map_id));
  keys->SetString("usermapdesc", GetTold(map->GetDescription(), 100));
  keys->SetString("usermapauthor", GetTold(map->author.c_str(), 50));
}

static void AddClients(KeyValueDictionary* keys) {
  constexpr u32 MOST_PROFILES = 63;
  const u32 clients = GNT_main.server->CountClients();
  // A dedicated server tells one client less than it counts, so 5 becomes 4. The test for zero
  // keeps the unsigned subtraction from wrapping.
  keys->SetUnsigned("numplayers", clients && GNT_game.dedicated ? clients - 1 : clients);
  u32 profiles = 0;
  // The number in the key grows only for clients with a profile, so the keys run without gaps from
  // pid0 to pid62 at most.
  for (const auto& client : GNT_main.server->clients)
    if (client->profile_id && profiles < MOST_PROFILES) keys->SetInt(FMT_Text("pid%d", profiles++), client->profile_id);
}

static void AddSettings(KeyValueDictionary* keys) {
  char settings[200];
  // If the settings cannot be encoded, the key is left out.
  if (u32 room = sizeof settings; c_GM_MP_ServerSettings::EncodeForQuery(&Settings(), settings, &room))
    keys->SetString("extinfo", settings);
}

// Needs a running server, as AddClients reads its clients unchecked.
static KeyValueDictionary DescribeServer() {
  KeyValueDictionary keys;
  const i32 most_clients = OPT_GetInt("srv.maxclns");
  keys.SetString("hostname", OPT_GetText("srv.name"));
  keys.SetInt("hostport", OPT_GetInt("srv.port"));
  keys.SetUnsigned("gamever", GNT_GAME_VERSION);
  keys.SetUnsigned("uver", GNT_shared_number);
  keys.SetInt("maxclients", most_clients);
  // Tells only that a password is set, not the password itself.
  if (*OPT_GetText("srv.password")) keys.SetUnsigned("password", 1);
  if (GNT_game.dedicated) keys.SetUnsigned("dedic", 1);
  if (OPT_IsOn("srv.vietnammode")) keys.SetUnsigned("vietnam", 1);
  AddSettings(&keys);
  AddMap(&keys, static_cast<u32>(most_clients));
  AddClients(&keys);
  return keys;
}

c_GNT_SrvListeners::c_GNT_SrvListeners() = default;
c_GNT_SrvListeners::~c_GNT_SrvListeners() = default;

void c_GNT_SrvListeners::CreateIfMissing() {
  // Create makes the internet listener last, so its presence shows that Create has run to its end.
  if (!internet) Create();
}

void c_GNT_SrvListeners::Create() {
  const char* const own = OPT_GetText("srv.ip");
  const u32 address = ws::inet_addr(own);
  // An address of 0 or one that cannot be read counts as not bound; the listeners then get 0 and
  // null.
  const bool is_bound = address && address != ws::BAD_ADDRESS;
  const KeyValueDictionary keys = DescribeServer();
  const u16 game_port = static_cast<u16>(OPT_GetInt("srv.port"));
  try {
    lan = std::make_unique<KrenListener>(game_port, LAN_FIRST_PORT, is_bound ? address : 0, keys);
  } catch (const EnumerationException& error) {
    // A failed local listener is only logged, and the internet one is still made. That is why
    // FillServerInfo accepts null.
    LG(LOG_ERROR, "%s", error.what());
  }
  internet = std::make_unique<GridseekListener>(GS_QUERY_PORT, is_bound ? own : nullptr, keys);
}

void c_GNT_SrvListeners::FillAll() {
  FillServerInfo(lan.get());
  FillServerInfo(internet.get());
}

void c_GNT_SrvListeners::FillServerInfo(Listener* listener) {
  if (!listener || !GNT_main.server) return;
  // Built before the lock is taken, so the listener is held up only for the move.
  KeyValueDictionary keys = DescribeServer();
  const Listener::Locked locked(listener);
  listener->dictionary = std::move(keys);
}

void c_GNT_SrvListeners::DoTick() {
  // The flag is cleared only once the internet listener exists; a change made earlier stays noted
  // until then. Clearing it makes one change cause one refill.
  if (internet && std::exchange(g_OPT_MpSettings.Get(0)->changed, false)) FillAll();
}
