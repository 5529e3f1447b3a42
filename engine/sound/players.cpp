/*
 * Keeps the ten game players and those made by editors, runs their clocks and holds the volume
 * factors they are heard with. COM_SndExt_RenderFramePlayers moves the fades and renders the game
 * players, while an editor player measures its own time in SNDS_Player_RenderFrame.
 * PLT_SND_PlayerGain multiplies a player's fades into one gain. Loops that end sounds raise
 * walking first, lower it afterwards and then call Sweep. Fight clock, listener, ear whistle and
 * script room are shared state of the game players.
 */
#include "engine/sound/players.h"

#include <algorithm>
#include <array>

#include "base/clock.h"
#include "base/numbers.h"
#include "engine/core/game_link.h"
#include "engine/files/block_fields.h"
#include "engine/scene/node.h"
#include "engine/sound/active_sounds.h"
#include "engine/sound/controls.h"
#include "engine/sound/sectors.h"

namespace {

constexpr u32 WHISTLE_SOUND = 1;
constexpr double ALARM_SECONDS = 15, CALM_SECONDS = 60;

// Moves in a straight line. Set takes the speed from the distance still to go, so a fade begun in
// the middle of another gets its full time. From 1 to 0 in 4 seconds the speed is 0.25, and a tick
// of 0.5 seconds takes off 0.125.
struct s_Fade {  // a volume factor on its way
  float value = 1, target = 1, speed = 0;

  void Set(float to, float seconds) {
    // A negative target counts as silence, one that is not finite as full volume.
    target = IsFinite(to) ? std::max(to, 0.0f) : 1;
    speed = seconds > 0 ? std::fabs(target - value) / seconds : 0;
    // Written as a negation so that a NaN time jumps to the target too.
    if (!(seconds > 0)) value = target;
  }
  void Tick(float dt) {
    if (value == target) return;
    const float step = speed * dt;
    // Lands on the target exactly, or the test for equality above would not end the fade.
    value = std::fabs(target - value) <= step ? target : value + (target > value ? step : -step);
  }
};
// Kept apart so that script, game and water can fade the same player without undoing each other.
struct s_Factors {
  s_Fade script, game, water;
};

std::array<std::unique_ptr<c_SNDS_Player>, SND_PLAYERS> g_players;
std::array<s_Factors, SND_PLAYERS> g_factors;
std::vector<c_SNDS_Player*> g_all;
s_SND_Listener g_listener;
double g_time = 0;                   // of the game players
double g_last_shot = -CALM_SECONDS;  // nobody has fought yet

s_SNDS_Environment g_script_room = {};

struct s_Whistle {
  s_SndCtrl* ctrl = nullptr;
  float left = 0, volume = 0;
} g_whistle;

// Leaves out SND_BODY, SND_AMBIENT and SND_MUSIC, which keep their volume in water.
bool IsUnderWater(u32 player) { return player <= 3 || (player >= 6 && player <= 8); }

// Sounds that hang on a node or event end with it.
void OnNodeReleased(s_NOD* nod) {
  for (const auto& player : g_players) {
    if (!player) continue;
    // The loop counts on End leaving the vector's length alone while walking is raised. Sounds
    // added meanwhile lie beyond n and are not looked at.
    player->walking++;
    for (size_t i = 0, n = player->sounds.size(); i < n; i++) {
      s_SND_Active* sound = player->sounds[i].get();
      const uintptr_t kind = sound->info.kind;
      if (!sound->source || (kind != SND_CTRL_VEHICLE && kind != SND_CTRL_PATH)) continue;
      auto* ctrl = static_cast<s_SndCtrl*>(sound->source);
      // A vehicle control keeps the address of its node in src, a path control that of the event's
      // data, so only event nodes can end a path sound.
      const void* used = kind == SND_CTRL_VEHICLE ? static_cast<void*>(nod)
                         : nod->kind == NK_EVENT  ? nod->data
                                                  : nullptr;
      if (!used || ctrl->src != reinterpret_cast<uintptr_t>(used)) continue;
      // Cleared before End, so that nothing called from there finds the released node's address in
      // the control.
      ctrl->src = 0;
      player->End(sound);
    }
    player->walking--;
    player->Sweep();
  }
}

void TickWhistle(float dt) {
  if (!g_whistle.ctrl) return;
  g_whistle.left -= dt;
  if (g_whistle.left <= 0) return COM_SndExt_ClearEarWheeze();
  // Full volume until two seconds are left, then down to nothing: with 1 second left the factor is
  // 0.5.
  g_whistle.ctrl->volume = g_whistle.volume * std::min(g_whistle.left / 2, 1.0f);
}

// Sounds that waited for a long start come too late; only loops and speech still make sense.
void DropLateSounds(c_SNDS_Player* player) {
  player->walking++;
  for (size_t i = 0, n = player->sounds.size(); i < n; i++)
    if (!player->sounds[i]->info.loop && !player->sounds[i]->IsSpeech()) player->End(player->sounds[i].get());
  player->walking--;
  player->Sweep();
}

// Does not free the player, as the call may come from inside its own Render. gone is set first, so
// that SNDS_Player_Destroy returns at once if it is called again while the sounds end.
void Destroy(c_SNDS_Player* player) {
  player->gone = true;
  player->EndAll();
  std::erase(g_all, player);
}

struct s_Saved {
  float script[SND_PLAYERS];
  float hearable;
  s_SNDS_Environment environment;
  s_SNDS_Environment script_room;
};

}  // namespace

const std::vector<c_SNDS_Player*>& PLR_GetAll() { return g_all; }
const s_SND_Listener& PLR_GetListener() { return g_listener; }
// Between 15 and 60 seconds after a shot there is neither fight nor calm: after 30 seconds
// SNDS_Debug_GetPlayerInfo gives 0 for both.
bool PLR_HasFight() { return g_time - g_last_shot < ALARM_SECONDS; }
void PLR_NoteShot() { g_last_shot = g_time; }

// Lets go of the control so that TickWhistle no longer writes a volume into it.
void WHI_Forget(const void* ctrl) {
  if (g_whistle.ctrl == ctrl) g_whistle = {};
}

// Script 0.5, game 0.5 and water 1 give 0.25. A number outside the ten has no fades and gives 1.
float PLT_SND_PlayerGain(u32 player) {
  if (player >= SND_PLAYERS) return 1;
  const s_Factors& f = g_factors[player];
  return f.script.value * f.game.value * f.water.value;
}

c_SNDS_Player* SNDS_Player_Create(const s_SNDS_PlayerInit* init) {
  if (!init || !init->cb) return nullptr;
  auto* player = new c_SNDS_Player;
  player->callback = init->cb;
  // The first frame measures its time from here.
  player->rendered = clk::Now();
  g_all.push_back(player);
  return player;
}

void SNDS_Player_RenderFrame(c_SNDS_Player* player) {
  if (!player || player->number >= 0) return;
  const u64 now = clk::Now();
  const float dt = (now - player->rendered) * 1e-9f;
  player->rendered = now;
  player->Render(dt);
  if (player->gone && !player->walking) delete player;
}

void SNDS_Player_Destroy(c_SNDS_Player* player) {
  if (!player || player->number >= 0 || player->gone) return;
  Destroy(player);
  if (!player->walking) delete player;  // else its own frame does it
}

bool SNDS_Debug_GetPlayerInfo(c_SNDS_Player* player, s_SNDS_DbgPlayer* out) {
  if (!player) player = g_players[SND_WORLD].get();
  if (!player || !out) return false;
  *out = {PLR_HasFight(), g_time - g_last_shot >= CALM_SECONDS};
  return true;
}

void COM_SndExt_CreatePlayers(t_SNDS_Callback callback) {
  BES_AddReleaseListener(OnNodeReleased);
  PLT_SND_Init(nullptr);
  // Players left from an earlier call are ended before new ones take their numbers.
  COM_SndExt_ReleasePlayers();
  for (u32 i = 0; i < SND_PLAYERS; i++) {
    g_players[i] = std::make_unique<c_SNDS_Player>();
    g_players[i]->callback = callback;
    g_players[i]->number = i;
    g_all.push_back(g_players[i].get());
  }
}

void COM_SndExt_ReleasePlayers() {
  for (auto& player : g_players) {
    if (!player) continue;
    Destroy(player.get());
    player.reset();
  }
  if (g_listener.sector) g_listener.sector->Release();
  g_listener = {};
  g_factors = {};
  // Makes it calm at once without turning back g_time.
  g_last_shot = g_time - CALM_SECONDS;
}

c_SNDS_Player* COM_SndExt_GetPlayer(u32 n) { return n < SND_PLAYERS ? g_players[n].get() : nullptr; }

void COM_SndExt_PlayPlayers() {
  for (const auto& player : g_players) {
    if (!player) continue;
    // Only after a stop; sounds held by a pause go on where they were.
    if (player->state == e_PlayerState::stopped) DropLateSounds(player.get());
    player->state = e_PlayerState::playing;
  }
}

// Changes only players that are playing, so muting does not set a paused one going and a stopped
// one stays stopped.
static void SetPlaying(e_PlayerState state) {
  for (const auto& player : g_players)
    if (player && player->state == e_PlayerState::playing) player->state = state;
}
void COM_SndExt_PausePlayers() { SetPlaying(e_PlayerState::paused); }
void COM_SndExt_MutePlayers() { SetPlaying(e_PlayerState::unheard); }

void COM_SndExt_StopPlayers() {
  for (const auto& player : g_players) {
    if (!player) continue;
    player->EndAll();
    player->state = e_PlayerState::stopped;
  }
}

void COM_SndExt_ResetPlayers() {
  COM_SndExt_StopPlayers();
  COM_SndExt_ClearEarWheeze();
  for (s_Factors& f : g_factors) f.script = {};
  g_script_room = {};
  g_last_shot = g_time - CALM_SECONDS;
  COM_GM_Event_ForgetAll();  // they name vehicles and doors of a level that goes
}

void COM_SndExt_RenderFramePlayers(float dt) {
  if (!(dt >= 0) || !IsFinite(dt)) return;
  const bool plays = g_players[SND_WORLD] && g_players[SND_WORLD]->state <= e_PlayerState::unheard;
  if (plays) {
    g_time += dt;
    TickWhistle(dt);
  }
  for (u32 i = 0; i < SND_PLAYERS; i++) {
    c_SNDS_Player* player = g_players[i].get();
    if (!player || player->state == e_PlayerState::stopped) continue;
    // Fades go on during a pause although the sounds stand still; only those of a stopped player
    // wait.
    for (s_Fade* fade : {&g_factors[i].script, &g_factors[i].game, &g_factors[i].water}) fade->Tick(dt);
    if (player->state <= e_PlayerState::unheard) player->Render(dt);
  }
}

// A null position keeps the old one, and direction and up change only as a pair. A null sector,
// however, clears the old one.
void COM_SndExt_SetPlayersListener(const c_Vector3* pos, const c_Vector3* dir, const c_Vector3* up,
                                   c_SNDEXT_SectorPtr* sector) {
  if (pos) g_listener.pos = *pos;
  if (dir && up) {
    g_listener.dir = *dir;
    g_listener.up = *up;
  }
  // Must come before the Release: if old and new are the same sector, the count could otherwise
  // reach zero and delete it.
  if (sector) sector->AddRef();
  if (g_listener.sector) g_listener.sector->Release();
  g_listener.sector = sector;
}

void COM_SndExt_PlayerFade_All(float seconds, float target) {
  for (s_Factors& f : g_factors) f.game.Set(target, seconds);
}

void COM_SndExt_PlayerFade_ZeroAll() { COM_SndExt_PlayerFade_All(0, 0); }

void COM_SndExt_PlayerFade_Set(u32 player, u32 channel, float target, float seconds) {
  if (player >= SND_PLAYERS || channel > 1) return;
  (channel ? g_factors[player].game : g_factors[player].script).Set(target, seconds);
}

void COM_SndExt_PlayerFade_SetInWater(float target, float seconds) {
  for (u32 i = 0; i < SND_PLAYERS; i++)
    if (IsUnderWater(i)) g_factors[i].water.Set(target, seconds);
}

void COM_SndExt_MakeEarWheeze(float seconds, float volume, int setting) {
  if (!setting || !(seconds > 0) || !(volume > 0) || !g_players[SND_BODY]) return;
  COM_SndExt_ClearEarWheeze();
  s_SndCtrl* ctrl = COM_SndCtrl_Create(nullptr, SND_CTRL_EAR_WHISTLE, 0);
  ctrl->volume = volume;
  g_whistle = {ctrl, seconds, volume};
  SNDS_PlaySound(g_players[SND_BODY].get(), WHISTLE_SOUND, ctrl, SND_CTRL_EAR_WHISTLE, &g_whistle,
                 SNDS_OWN_VOLUME | SNDS_PRIO_EAR, nullptr, 0);
}

void COM_SndExt_ClearEarWheeze() {
  c_SNDS_Player* player = g_players[SND_BODY].get();
  // Copied, so that the loop still compares with the right address if WHI_Forget empties g_whistle
  // while a sound ends.
  const void* ctrl = g_whistle.ctrl;
  if (!player || !ctrl) return;
  player->walking++;
  for (size_t i = 0, n = player->sounds.size(); i < n; i++)
    if (player->sounds[i]->source == ctrl) player->End(player->sounds[i].get());
  player->walking--;
  player->Sweep();
  g_whistle = {};
}

void COM_SndExt_SetRoom(const s_SNDS_Environment& room) {
  g_script_room = room;
  SNDS_SetEnvironment(room.a, room.b, room.blend);
}

bool COM_SndExt_GetRoom(s_SNDS_Environment* out) {
  *out = g_script_room;
  return out->a || out->b;
}

static s_Saved GetSaved() {
  s_Saved saved;
  // The target and not the present value: a fade saved halfway is finished after loading.
  for (u32 i = 0; i < SND_PLAYERS; i++) saved.script[i] = g_factors[i].script.target;
  saved.hearable = SNDS_GetHearableRatio();
  SNDS_GetEnvironment(&saved.environment);
  saved.script_room = g_script_room;
  return saved;
}

// Serves writer and reader alike, which keeps the order of the fields the same in both directions.
static void Layout(const auto& io, s_Saved& saved) {
  const auto room = [&](s_SNDS_Environment& r) { io(NAMED(r.a, r.b, r.blend)); };
  io(NAMED(saved.script, saved.hearable));
  io.Record(NAMED(saved.environment), room);
  io.Record(NAMED(saved.script_room), room);
}

void COM_SndExt_Save(const s_SAV_Writer& out) {
  s_Saved saved = GetSaved();
  Layout(out, saved);
}

void COM_SndExt_Load(const s_SAV_Reader& in) {
  // Starts from the present state, and nothing is applied when the read fails.
  s_Saved saved = GetSaved();
  in.Former(sizeof(u32));
  Layout(in, saved);
  if (in.Failed()) return;
  constexpr u32 UNDER_WATER = 22;  // earlier versions saved what the water muffles, once more with each such save
  // If the script itself chose that room, the saved ratio stays.
  if (saved.environment.a == UNDER_WATER && saved.script_room.a != UNDER_WATER) saved.hearable = 1;
  for (u32 i = 0; i < SND_PLAYERS; i++) g_factors[i].script.Set(saved.script[i], 0);
  SNDS_SetHearableRatio(saved.hearable);
  g_script_room = saved.script_room;
  SNDS_SetEnvironment(saved.environment.a, saved.environment.b, saved.environment.blend);
}
