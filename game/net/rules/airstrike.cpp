/*
 * Reads the kinds of airstrikes for two sides from a file, tells whether a player may call one,
 * and runs those that were called. A call goes from Request to the server, where Start adds a run
 * and tells the others, whose OnStart adds the same run with the server's time. ServerTick then
 * counts down, drops the bombs and ends the run; ClientTick only counts down and plays sounds,
 * while bombs, corrections and the end come as messages. Both work on the list of runs, in which a
 * player has at most one, and UpdateHud shows it on radar and screen.
 */
#include "game/net/rules/airstrike.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/random.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/ini.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/characters/anim/manm.h"
#include "game/characters/hud/hud.h"
#include "game/characters/player.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/level/physics/line_collide.h"
#include "game/net/core/dispatch.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/server_settings.h"
#include "game/players/who_plays.h"
#include "game/weapons/vehicles/seat.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

// ---- kinds ----

namespace {

// Keys of one group of the file.
class c_Group {
 public:
  c_Group(const s_COM_IFB* ini, const std::string& name) : file(ini), group(name) {}
  std::string GetText(const char* key, int n) {
    char text[256] = {};
    Require(key, n);
    COM_IFB_GetGroupKeyNthParam(file, group.c_str(), key, n, text, sizeof text);
    return text;
  }
  float GetFloat(const char* key, int n) { return Get<float>(key, n); }
  u32 GetNumber(const char* key, int n) { return Get<u32>(key, n); }
  int Count(const char* key) const { return COM_IFB_GetGroupKeyNumParams(file, group.c_str(), key); }
  // Once false it stays so, and ReadKind then rejects the group.
  bool complete = true;  // nothing that was asked for is missing

 private:
  void Require(const char* key, int n) {
    // The exchange comes second, so it clears the flag only when a value is missing, and only the
    // first gap of a group is complained about. With three values behind a key, asking for n = 3
    // fails, as 3 < 3 is false.
    if (n < Count(key) || !std::exchange(complete, false)) return;
    COM_IFB_Complain(file, group.c_str(), key, FMT_Text("%s lacks a value, [%s] is left out", key, group));
  }
  template <class T>
  T Get(const char* key, int n) {
    T value = 0;
    Require(key, n);
    COM_IFB_GetNumber(file, group.c_str(), key, n, &value);
    return value;
  }

  const s_COM_IFB* file;
  std::string group;
};

// Fills a kind from its group and returns whether it can be used. Missing values do not stop the
// reading; they are gathered in g->complete and judged at the end.
bool ReadKind(c_Group* g, s_GM_MP_AirstrikeKind* kind) {
  constexpr u32 FIRST_ICON = 100;
  constexpr int MOST_LINES = 8;
  constexpr float LEAST_RANGE = 0.01f;
  kind->radio_weapon = g->GetNumber("radio_weap", 0);
  const std::string title = g->GetText("usertitle", 0);
  i32 text = 0;
  FMT_ReadInt(title.c_str(), &text);
  // A title that reads as a number other than 0 names a text of the game; otherwise it is the
  // title itself, in UTF-8.
  kind->title = text ? std::u16string(WTXT_Get(static_cast<u32>(text))) : TXT_FromUtf8(title);
  kind->drop_time = g->GetFloat("drop_time", 0);
  for (int i = 0; i < 3; i++) kind->explosion[i] = g->GetFloat("expl", i);
  kind->explosion_value = g->GetNumber("expl", 3);
  kind->bombs = g->GetNumber("expl_place", 0);
  kind->spread = g->GetFloat("expl_place", 1);
  kind->interval = g->GetFloat("expl_place", 2);
  // The file gives the shortest and the longest pause between bombs, but the kind keeps the
  // shortest and the difference: 0.5 and 2 become 0.5 and 1.5.
  kind->interval_range = g->GetFloat("expl_place", 3) - kind->interval;
  // Written as a negation so that it also catches a NaN, besides equal or swapped limits.
  if (!(kind->interval_range > 0)) kind->interval_range = LEAST_RANGE;
  kind->explosion_sound = g->GetNumber("expl_snd", 0);
  kind->fall_sound = g->GetNumber("expl_snd", 1);
  kind->fall_height = g->GetFloat("expl_snd", 2);
  // Asking for the count first makes this key optional; GetNumber alone would mark the group as
  // incomplete.
  if (g->Count("expl_byweap")) kind->weapon = g->GetNumber("expl_byweap", 0);
  kind->approach_sound = g->GetNumber("globalsnd", 0);
  kind->approach_time = g->GetFloat("globalsnd", 1);
  kind->approach_height = g->GetFloat("globalsnd", 2);
  // Start takes the 100 off again to name the icon on the map: 2 in the file is 102 here and
  // mapico_airstrike2.tga there.
  kind->hud_icon = g->GetNumber("hud_icon", 0) + FIRST_ICON;
  for (int i = 0; i < std::min(g->Count("dialog"), MOST_LINES); i++) kind->dialog.push_back(g->GetNumber("dialog", i));
  // A missing dialog does not clear the complete flag, because the loop above then asks for
  // nothing. Hence the separate test for at least one line, the first of them not 0.
  return g->complete && !kind->dialog.empty() && kind->dialog[0];
}

}  // namespace

// The old kinds go first, so a file that cannot be opened leaves both sides without airstrikes.
void c_GM_MP_Airstrike::LoadKinds(const char* path) {
  ReleaseKinds();
  s_COM_IFB ini;
  if (!COM_IFB_Init(&ini, path)) return COM_IFB_ShowError(&ini, path);
  for (u32 side = 0; side < 2; side++)
    for (u32 type = 0; type < AIRSTRIKE_KINDS; type++) {
      const std::string name = FMT_Text("side_%d_type_%d", side, type);
      c_Group group(&ini, name);
      s_GM_MP_AirstrikeKind kind;
      // A group left out moves the later ones up: without side_0_type_1, side_0_type_2 gets index
      // 1. Messages carry this index, so server and clients need the same groups in the same
      // order.
      if (COM_IFB_GroupExists(&ini, name.c_str()) && ReadKind(&group, &kind)) kinds[side].push_back(kind);
    }
  COM_IFB_Release(&ini);
}

// Runs keep just the side and the index of their kind, so none may be ticked or shown once its
// kind is gone.
void c_GM_MP_Airstrike::ReleaseKinds() {
  for (auto& side : kinds) side.clear();
}

void c_GM_MP_Airstrike::LoadModels() {
  ReleaseModels();
  s_NOD* const loaded = BES_Load("g\\hud\\teamcmd\\icon_airstrike.bes", 0);
  // The model kept is a copy, so the loaded one can be released right away; without the file it
  // stays null.
  hud_model = loaded ? BES_NOD_Duplicate(loaded, nullptr, false, 0) : nullptr;
  BES_ReleaseNOD(loaded);
  hud_animation[0] = new c_MANM_Animation("g\\hud\\teamcmd\\icon_airstrike.manm");
  hud_animation[1] = new c_MANM_Animation("g\\hud\\teamcmd\\icon_airstrike_select.manm");
}

void c_GM_MP_Airstrike::ReleaseModels() {
  // The exchange leaves null behind, so a second call does not release the same model twice.
  BES_ReleaseNOD(std::exchange(hud_model, nullptr));
  for (c_MANM_Animation*& animation : hud_animation) delete std::exchange(animation, nullptr);
}

// ---- calling one ----

static u32 GetWeaponInHand(const c_GM_player* character) {
  // 0 stands for no character as well as for empty hands, and callers take it as having no radio.
  const c_weap* const weapon = character ? character->GetCurWeapon() : nullptr;
  return weapon ? weapon->type->id : 0;
}

static bool IsFree(const c_GM_player* caller) {
  if (caller->GetPhase() != e_GM_pl_phase::alive || caller->pl_flags & PL_HELD) return false;
  if (caller->link.type == PL_LINK_GUN) return false;
  const s_GM_veh_seat* const seat = caller->link.GetSeat();
  // On foot the caller is free; in a vehicle only on a seat that is neither plain, nor the
  // driver's, nor a gunner's.
  return !seat || (seat->kind != SEAT_PLAIN && seat->kind != SEAT_DRIVER && seat->kind != SEAT_GUN);
}

// Gives two answers: present says that the weapon in hand is a radio for some kind of this side,
// enabled that a strike can be called now. While the caller's own strike is under way, seconds
// holds the time until its bombs, or 0 once they fall.
bool c_GM_MP_Airstrike::CanCall(const c_GM_player* caller, s_GM_MP_AirstrikeCall* out) const {
  *out = {};
  const u32 radio = GetWeaponInHand(caller);
  // There are kinds for sides 0 and 1 only, so this test must come before the indexing.
  if (!radio || caller->GetSide() > 1) return false;
  const auto& side = kinds[caller->GetSide()];
  if (std::none_of(side.begin(), side.end(), [radio](const auto& k) { return k.radio_weapon == radio; })) return false;
  out->present = true;
  const u32 player = caller->GetNetID();
  const auto run = std::find_if(runs.begin(), runs.end(), [player](const auto& r) { return r.player == player; });
  out->enabled = IsFree(caller) && run == runs.end();
  // Rounded up, so that 12.3 shows as 13 and the last moment as 1 rather than 0.
  if (run != runs.end() && run->time_left > 0) out->seconds = static_cast<u32>(std::ceil(run->time_left));
  return out->enabled;
}

// Lists the kinds that the radio in hand can call. The titles point into the kinds, so the menu
// must not outlive them.
bool c_GM_MP_Airstrike::FillMenu(const c_GM_player* caller, std::vector<std::pair<u32, const char16_t*>>* out) const {
  out->clear();
  const u32 radio = GetWeaponInHand(caller);
  if (!radio || caller->GetSide() > 1) return false;
  const auto& side = kinds[caller->GetSide()];
  // The index within the whole side is kept, not the place in the menu: if kinds 0 and 2 fit the
  // radio, the entries carry 0 and 2, as GetKind expects.
  for (u32 i = 0; i < side.size(); i++)
    if (side[i].radio_weapon == radio) out->push_back({i, side[i].title.c_str()});
  return true;
}

// The caller must exist here, unlike in CanCall and FillMenu; an index out of range gives null.
const s_GM_MP_AirstrikeKind* c_GM_MP_Airstrike::GetKind(const c_GM_player* caller, u32 index) const {
  const u32 side = caller->GetSide();
  return side <= 1 && index < kinds[side].size() ? &kinds[side][index] : nullptr;
}

// Adds no run itself: that happens in Start.
void c_GM_MP_Airstrike::Request(u32 player, u32 side, u32 kind, const c_Vector3& target) {
  if (GNT_main.client) GNT_main.client->Send(CLN_AIRSTRIKE, s_MSG_Airstrike{player, side, kind, target});
}

// ---- running ones ----

static float GetDropTimeFactor() {
  const s_GM_MP_Mutator* const mutator = GNT_game.IsMpServer() ? GNT_main.FindMutator("airstriketime") : nullptr;
  // The mutator's value is a percentage, so 150 makes the wait half as long again. Clients need
  // not know it, as they are sent the resulting time.
  return mutator ? static_cast<float>(mutator->settings.GetFirstValue<i32>("airstriketime.mult")) * 0.01f : 1;
}

// Serves both ends. With a client it is a call that the server takes up: the time comes from the
// kind and the others are told. With null it repeats a run that the server announced, and time is
// used as it is.
void c_GM_MP_Airstrike::Start(u32 player, u32 side, u32 kind, const c_Vector3& target, const s_GNT_SrvClient* client,
                              float time) {
  if (side > 1 || kind >= kinds[side].size()) return GNT_DropMessage();
  if (FindRun(player) || runs.size() >= AIRSTRIKE_RUNS) return;
  if (client && !client->local) {
    // The player is a number in the message, so the one-run rule of FindRun is also kept for the
    // sender: as long as the strike it called last goes on, a remote client gets no other,
    // whatever player it names.
    u32& last = GNT_main.server->GetDeeds(*client).airstrike;
    if (FindRun(last)) return;
    last = player;
  }
  const s_GM_MP_AirstrikeKind& k = kinds[side][kind];
  s_GM_MP_AirstrikeRun run;
  run.player = player;
  run.side = side;
  run.kind = kind;
  run.target = target;
  run.bombs_left = k.bombs;
  run.map_icon = FMT_Text("g\\mp\\icons\\map\\mapico_airstrike%d.tga", k.hud_icon - 100);
  // A drop time of 20 with a factor of 0.5 gives 10 seconds on the server; a client takes the time
  // from the message.
  run.time_left = client ? k.drop_time * GetDropTimeFactor() : time;
  runs.push_back(run);
  if (client)
    GNT_main.server->Send(GNT_main.server->Others(), SRV_AIRSTRIKE,
                          s_MSG_AirstrikeStart{{player, side, kind, target}, run.time_left});
}

// The pointer leads into the vector, so it holds only until a run is added or removed.
s_GM_MP_AirstrikeRun* c_GM_MP_Airstrike::FindRun(u32 player) {
  for (s_GM_MP_AirstrikeRun& run : runs)
    if (run.player == player) return &run;
  return nullptr;
}

void c_GM_MP_Airstrike::RemoveMark(s_GM_MP_AirstrikeRun* run) {
  if (run->mark) GM_hud.radar.ItemRemove(run->mark);
  run->mark = 0;
}

void c_GM_MP_Airstrike::RemoveRun(u32 player) {
  s_GM_MP_AirstrikeRun* const run = FindRun(player);
  if (!run) return;
  // The radar's item goes first, as its number is lost with the run.
  RemoveMark(run);
  runs.erase(runs.begin() + (run - runs.data()));
}

void c_GM_MP_Airstrike::ClearActive() {
  // Marks and icon are taken down while their numbers are still at hand, before BeginAnew.
  for (s_GM_MP_AirstrikeRun& run : runs) RemoveMark(&run);
  if (hud_icon) GM_hud.InfoIcon_Remove(hud_icon);
  BeginAnew();
}

// Tells one client of the runs under way, with the time they have left now rather than their full
// time. Impacts already on their way are not sent.
void c_GM_MP_Airstrike::SendAll(u32 client) const {
  for (const s_GM_MP_AirstrikeRun& r : runs)
    GNT_main.server->Send(s_GNT_To::Client(client), SRV_AIRSTRIKE,
                          s_MSG_AirstrikeStart{{r.player, r.side, r.kind, r.target}, r.time_left});
}

void c_GM_MP_Airstrike::PlaySound(u32 sound, const c_Vector3& position, float height) const {
  if (!sound) return;
  const c_Vector3 at = position + c_Vector3(0, 0, height);
  SNDS_PlaySound(nullptr, sound, COM_SndCtrl_Create(&at, SND_CTRL_POS, 0), SND_CTRL_POS, nullptr,
                 SNDS_PLACED | SNDS_PRIO_BLAST, nullptr, 0);
}

void c_GM_MP_Airstrike::AddImpact(s_GM_MP_AirstrikeRun* run, const c_Vector3& position, float delay) {
  // A bomb beyond the limit is dropped altogether: no impact, no message, no sound.
  if (run->impacts.size() >= AIRSTRIKE_IMPACTS) return;
  run->impacts.push_back({delay, position});
  // On a client, which comes here from OnBomb, there is no server and the impact is just noted and
  // heard.
  if (GNT_main.server)
    GNT_main.server->Send(GNT_main.server->Others(), SRV_AIRSTRIKEBOMB,
                          s_MSG_AirstrikeBomb{run->player, position, delay});
  PlaySound(KindOf(*run).fall_sound, position, KindOf(*run).fall_height);
}

// The bomb falls somewhere around the target, where a line from above meets the ground.
void c_GM_MP_Airstrike::DropBomb(s_GM_MP_AirstrikeRun* run) {
  constexpr u32 FLAGS = 29;
  constexpr float FROM_HEIGHT = 30;
  const s_GM_MP_AirstrikeKind& kind = KindOf(*run);
  // The fall sound starts at once and the explosion waits for its end: 2400 ms give a delay of 2.4
  // s, and without a sound it is 0.1 s.
  const u32 milliseconds = kind.fall_sound ? SNDS_GetSoundLength(kind.fall_sound) : 0;
  const float y = GAM_FRandSym(kind.spread), x = GAM_FRandSym(kind.spread);
  const c_Vector3 start = run->target + c_Vector3(x, y, FROM_HEIGHT);
  // From 30 above the target the line goes 50 down, so it finds ground up to 20 below the target.
  // A hit at factor 0.6 lies 30 down, level with the target.
  const c_Vector3 way(0.01f, 0.01f, -50);
  s_COM_COL_info_col hits[16];
  s_GAM_COL_LineCollide query;
  query.flags = FLAGS;
  query.start = &start;
  query.segment = &way;
  query.capacity = std::size(hits);
  query.results = hits;
  // With nothing below, this bomb has no impact, though ServerTick still counts it as dropped.
  if (!GAM_COL_GetLineCollide(&query)) return;
  const float lift = hits[0].kind == GAM_COL_HIT_WATER ? -0.05f : 0.2f;
  AddImpact(run, start + way * hits[0].factor + c_Vector3(0, 0, lift),
            milliseconds ? static_cast<float>(milliseconds) * 0.001f : 0.1f);
}

// The first three values of the file's expl are radius, damage and impulse, the fourth selects the
// particles.
void c_GM_MP_Airstrike::Explode(const s_GM_MP_AirstrikeRun& run, const s_GM_MP_AirstrikeImpact& impact) {
  const s_GM_MP_AirstrikeKind& kind = KindOf(run);
  s_GM_explosion explosion;
  explosion.flags = EXPL_MARKED;
  explosion.player = run.player;
  explosion.center = impact.position;
  explosion.radius = kind.explosion[0];
  explosion.damage = kind.explosion[1];
  explosion.impulse = kind.explosion[2];
  explosion.budget = 10;
  explosion.weapon = kind.weapon;
  explosion.particles = kind.explosion_value;
  explosion.sound = kind.explosion_sound;
  explosion.ComputeDirs();
  GM_weapons.AddEffect(explosion);
}

void c_GM_MP_Airstrike::TickImpacts(s_GM_MP_AirstrikeRun* run, float dt) {
  // The predicate also counts the delays down, which works because erase_if calls it exactly once
  // for each impact.
  std::erase_if(run->impacts, [&](s_GM_MP_AirstrikeImpact& impact) {
    impact.delay -= dt;
    if (impact.delay > 0) return false;
    // Clients just forget the impact; the explosion is set off by the server.
    if (GNT_main.server) Explode(*run, impact);
    return true;
  });
}

// The approach is heard once, though the server may correct the time.
void c_GM_MP_Airstrike::HearApproach(s_GM_MP_AirstrikeRun* run) const {
  const s_GM_MP_AirstrikeKind& kind = KindOf(*run);
  // The time is compared first, so the flag is set only when the approach is due. From then on a
  // correction back above approach_time does not play it again.
  if (run->time_left > kind.approach_time || std::exchange(run->approaches, true)) return;
  PlaySound(kind.approach_sound, run->target, kind.approach_height);
}

void c_GM_MP_Airstrike::ServerTick(float dt) {
  constexpr float UPDATE_INTERVAL = 5;
  c_GNT_srvmain& server = *GNT_main.server;
  // The index moves on at the end of the body, because removing a run brings the next one to the
  // same place.
  for (size_t i = 0; i < runs.size();) {
    s_GM_MP_AirstrikeRun& run = runs[i];
    const s_GM_MP_AirstrikeKind& kind = KindOf(run);
    if (run.time_left > 0) {
      run.time_left -= dt;
      HearApproach(&run);
    } else if (run.bombs_left) {
      run.bomb_timer -= dt;
      if (run.bomb_timer <= 0) {
        run.bomb_timer = kind.interval + GAM_FRand() * kind.interval_range;
        DropBomb(&run);
        // Counted even when DropBomb found no ground, so the run does come to its end.
        run.bombs_left--;
      }
    } else if (run.impacts.empty()) {
      server.Send(server.Others(), SRV_AIRSTRIKE_END, s_MSG_AirstrikeEnd{run.player});
      RemoveRun(run.player);
      // After RemoveRun the reference no longer means this run, so the rest of the body must be
      // skipped.
      continue;
    }
    TickImpacts(&run, dt);
    i++;
  }
  timer_update -= dt;
  if (timer_update >= 0) return;
  timer_update = UPDATE_INTERVAL;
  // Sent about every five seconds for the runs in the list; a time just below 0 is sent as 0.
  for (const s_GM_MP_AirstrikeRun& run : runs)
    server.Send(server.Others(), SRV_AIRSTRIKETIMERUPDATE,
                s_MSG_AirstrikeTimer{run.player, std::max(run.time_left, 0.f)});
}

void c_GM_MP_Airstrike::ClientTick(float dt) {
  for (s_GM_MP_AirstrikeRun& run : runs) {
    // Goes on below 0, as a client does not drop bombs by itself but waits for OnBomb and OnEnd.
    run.time_left -= dt;
    HearApproach(&run);
    TickImpacts(&run, dt);
  }
}

// ---- messages of the server ----

void c_GM_MP_Airstrike::OnStart(const s_MSG_AirstrikeStart& m) {
  const s_MSG_Airstrike& s = m.strike;
  GNT_CheckPlayer(s.player);  // the bombs also fall when he has left
  // A machine that is itself the server already has the run, so this handler and those below leave
  // its list alone.
  if (!GNT_main.server) Start(s.player, s.side, s.kind, s.target, nullptr, m.time_left);
}
void c_GM_MP_Airstrike::OnBomb(const s_MSG_AirstrikeBomb& m) {
  s_GM_MP_AirstrikeRun* const run = GNT_main.server ? nullptr : GNT_Named(FindRun(m.player));
  if (run) AddImpact(run, m.position, m.delay);
}
void c_GM_MP_Airstrike::OnEnd(const s_MSG_AirstrikeEnd& m) {
  if (!GNT_main.server && GNT_Named(FindRun(m.player))) RemoveRun(m.player);
}
void c_GM_MP_Airstrike::OnTimer(const s_MSG_AirstrikeTimer& m) {
  constexpr float TOLERANCE = 1;
  s_GM_MP_AirstrikeRun* const run = GNT_main.server ? nullptr : GNT_Named(FindRun(m.player));
  // A clock that is off by up to a second is left alone, so the countdown does not jump: 12.4
  // against 11.9 stays, against 10 it becomes 10.
  if (run && std::fabs(run->time_left - m.time_left) > TOLERANCE) run->time_left = m.time_left;
}

// ---- what the player sees of them ----

bool c_GM_MP_Airstrike::IsShown(const s_GM_MP_AirstrikeRun& run, u32 side) {
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  // In a team game the whole side sees the strike, otherwise only the player who called it.
  return run.side == side && (GNT_game.mp_props.team_game || (own && own->id == run.player));
}

void c_GM_MP_Airstrike::UpdateHud() {
  constexpr float NEARBY = 10;
  constexpr u32 ICON = 1, WHITE = 0xFFFFFFFF, NO_SIDE = 255, ENEMY = 2;
  const c_GNT_player* const own = GNT_players->GetLocalNetPlayer();
  // Without a player of one's own the side is 255, which no run has, as Start admits only 0 and 1.
  const u32 side = own ? own->info.side : NO_SIDE;
  const s_GM_MP_AirstrikeRun* next = nullptr;
  for (s_GM_MP_AirstrikeRun& run : runs) {
    // 0 is a plain mark, 1 a pulsing one and 2 none. With 12 seconds left it is 0, with 8 it is 1,
    // and it stays 1 while the bombs fall.
    const u32 now = !IsShown(run, side) ? ENEMY : run.time_left < NEARBY;
    // The mark is replaced only when its state changes. A hidden run has no mark and passes here
    // each time, which does no harm, as RemoveMark then has nothing to remove.
    if (!run.mark || run.mark_state != now) {
      RemoveMark(&run);
      run.mark_state = now;
      if (now != ENEMY)
        run.mark = GM_hud.radar.ItemAdd(run.target, ICON, -1, RADAR_ALWAYS | (now ? u32{RADAR_PULSING} : 0));
    }
    // Among the strikes shown, the one with the least time left gets the icon, but not once its
    // bombs fall.
    if (now != ENEMY && run.time_left > 0 && run.time_left < NEARBY && (!next || run.time_left < next->time_left))
      next = &run;
  }
  // Taken down and added anew on each call, because the seconds on it change.
  if (hud_icon) GM_hud.InfoIcon_Remove(hud_icon);
  hud_icon = next ? KindOf(*next).hud_icon : 0;
  if (!next) return;
  // Adding 1 before cutting off the fraction shows 9.2 as 10 and 0.4 as 1, so 0 is not shown.
  const i32 seconds = static_cast<i32>(next->time_left + 1);
  GM_hud.InfoIcon_Add(hud_icon, WHITE, 0, &seconds);
}
