/*
 * Holds a flag, a list of events and one callback in static variables, through which engine and
 * game reach each other. Events wait in order of arrival until they are fetched by kind or all
 * dropped.
 */
#include "engine/core/game_link.h"

#include <algorithm>
#include <vector>

static bool g_game_mode = false;
static std::vector<s_COM_GM_Event> g_events;
static void (*g_player_reference)(c_GM_player*, bool) = nullptr;

void COM_SetGameMode(bool on) { g_game_mode = on; }
bool COM_GetGameMode() { return g_game_mode; }

void COM_GM_Event_Add(const s_COM_GM_Event& event) { g_events.push_back(event); }

void COM_GM_Event_ForgetAll() { g_events.clear(); }

bool COM_GM_Event_GetAndRemove(e_COM_GM_Event kind, s_COM_GM_Event* out) {
  // Searched from the front, where the oldest stand; the others keep their order.
  const auto found =
      std::find_if(g_events.begin(), g_events.end(), [&](const auto& event) { return event.kind == kind; });
  if (found == g_events.end()) return false;
  *out = *found;
  g_events.erase(found);
  return true;
}

void COM_Register_GAM_PlayerAddRefRelease(void (*callback)(c_GM_player*, bool)) { g_player_reference = callback; }

void COM_PlayerAddRefRelease(c_GM_player* player, bool take) {
  if (player && g_player_reference) g_player_reference(player, take);
}
