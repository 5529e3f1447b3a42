/*
 * Holds the one HUD object and drives it through program, level and frame. Init loads the textures
 * once, and LevelReset clears what belongs to a level but keeps them. In each frame DoTick moves
 * timers, fades and flashes, and Render reads the results and draws from back to front, so the
 * order of its calls decides what covers what. Some drawing steps leave results for later ones,
 * such as whether the squad was drawn and where the score panel ended. Saving and loading share
 * the same field layouts.
 */
#include "game/characters/hud/hud.h"

#include <algorithm>
#include <utility>

#include "engine/files/block_fields.h"
#include "engine/sound/controls.h"
#include "engine/sound/sounds.h"
#include "game/characters/hud/lines.h"
#include "game/characters/hud/quads.h"
#include "game/characters/hud/save.h"
#include "game/characters/hud/spectator.h"
#include "game/characters/player.h"
#include "game/core/forget.h"
#include "game/core/game_flow.h"
#include "game/core/module.h"
#include "game/core/play_rules.h"
#include "game/core/running_game.h"
#include "game/core/settings/known_settings.h"
#include "game/core/view_modes.h"
#include "game/level/script_camera.h"
#include "game/net/core/network_game.h"
#include "game/net/events/replay.h"
#include "game/net/rules/chat_line.h"
#include "game/net/rules/voting.h"
#include "game/players/who_plays.h"

c_GM_hud GM_hud;
c_GM_hud_notices& GM_notices = GM_hud;

namespace {
constexpr float FADE_PER_SECOND = 1.5f, DEAD_FADE_PER_SECOND = 0.4f;

// The watched vehicle is kept as a bare pointer, so it has to go when the vehicle does; otherwise
// the next frame would use a dead object.
void ForgetWatched(e_GM_Gone kind, const void* object) {
  if (kind == e_GM_Gone::vehicle && GM_hud.watched.vehicle == object) GM_hud.watched = {};
}

c_GM_hud_msglist MakeList(u32 capacity, bool left, bool down, u32 placement) {
  c_GM_hud_msglist list;
  list.capacity = capacity;
  list.left_aligned = left;
  list.grows_down = down;
  list.placement = placement;
  return list;
}
}  // namespace

// The sum is scaled first and capped afterwards. With base 170 and flash_alpha 250, a full flash
// gives 420, capped to 255, and a flash of 0.2 gives 220; at rest 170 remains.
float c_GM_hud::s_Value::Steady(float by) const { return std::min(255.0f, (flash_alpha * flash + base) * by); }
// Without a flash this is 0. With 170 and 250 it stays at 255 until the flash falls below about
// 0.61, then it fades.
float c_GM_hud::s_Value::FlashOnly(float by) const { return std::min(255.0f, (base + flash_alpha) * flash * by); }

// The reset forgets texture handles without giving them back, so Release must come before a second
// Init.
void c_GM_hud::Init() {
  *this = {};
  static constexpr const char* FILES[HUD_TEXTURES] = {
      "g\\hud\\hud_01", "g\\hud\\vysec",      "g\\hud\\hud_menu",   "g\\hud\\hud_mission_end",
      "g\\hud\\hud_02", "g\\hud\\hud_mp_ico", "g\\hud\\binoculars", "g\\hud\\weapon_hot"};
  for (u32 i = 0; i < HUD_TEXTURES; i++) textures[i] = I3D_driver->LoadTexture(FILES[i]);
  // The main texture counts as 512 by 512 without asking the driver; the three below are measured,
  // and the rest keep size 0.
  texture_width[HUD_TEX_MAIN] = texture_height[HUD_TEX_MAIN] = 512;
  for (const u32 i : {HUD_TEX_ICONS_2, HUD_TEX_MP_ICONS, HUD_TEX_GUN_HEAT}) {
    u32 width, height;
    I3D_driver->TextureSize(textures[i], &width, &height);
    texture_width[i] = static_cast<float>(width);
    texture_height[i] = static_cast<float>(height);
  }
  MakeLists();
  squad_texture = I3D_driver->LoadTexture("g\\hud\\hud_command");
  GM_OnForget(ForgetWatched);
}

void c_GM_hud::ReleasePlayerListPanel() {
  if (score_panel.release) score_panel.release(false);
}

// The textures and the panel's callback must be used before the final reset, which wipes the
// handles and the function pointer.
void c_GM_hud::Release() {
  if (score_panel.release) score_panel.release(true);
  if (squad_texture) I3D_driver->ReleaseTexture(squad_texture);
  for (const I3D_TEX texture : textures)
    if (texture) I3D_driver->ReleaseTexture(texture);
  *this = {};
}

void c_GM_hud::LevelReset() {
  // Copying only the base part carries the textures and the score panel over the reset. The lists
  // are not in it, so their capacities and directions have to be set again.
  const s_GM_hud_of_program loaded = *this;
  *this = {};
  static_cast<s_GM_hud_of_program&>(*this) = loaded;
  MakeLists();
}

// Only the shape of the lists is set here; PlaceLists gives them their positions in each drawn
// frame.
void c_GM_hud::MakeLists() {
  lists[HUD_LIST_KILLS] = MakeList(10, false, true, 0);
  lists[HUD_LIST_PICKUPS] = MakeList(6, false, false, 0);
  lists[HUD_LIST_MESSAGES] = MakeList(6, true, true, c_GM_hud_msglist::BELOW_ICONS | c_GM_hud_msglist::BELOW_SQUAD);
}

// Without at_once only the target changes, and TickFades moves the borders there in at most two
// thirds of a second.
void c_GM_hud::SetMovieBorders(bool on, bool at_once) {
  borders_on = on;
  if (at_once) borders = on ? 1.0f : 0.0f;
}

// ---- each frame: what changes ----

void c_GM_hud::TickFades(float dt) {
  if (GNT_game.IsMultiplayer()) {
    const c_GNT_player* own = GNT_players->GetLocalNetPlayer();
    const bool dead = own && own->character && own->character->GetPhase() == e_GM_pl_phase::dead;
    // The picture takes 2.5 seconds to turn black, and the fade drops to 0 at once when the player
    // is no longer dead.
    dead_fade = dead && GNT_HasMutator("blackdead") ? std::min(dead_fade + DEAD_FADE_PER_SECOND * dt, 1.0f) : 0;
  }
  borders = std::clamp(borders + (borders_on ? FADE_PER_SECOND : -FADE_PER_SECOND) * dt, 0.0f, 1.0f);
  fade.Tick(dt);
}

// Only the uppermost menu takes input; those below it close.
void c_GM_hud::TickMenus(float dt) {
  bool found = false;
  for (u32 slot = HUD_MENUS; slot-- > 0;) {
    if (!menus[slot].IsOpen()) continue;
    if (found)
      menus[slot].Close();
    else
      menus[slot].Tick(dt);
    found = true;
  }
}

void c_GM_hud::TickWatched(float dt) {
  if (!(watched.time > 0)) return;
  watched.time -= dt;
  // Reaching 0 ends the watching: the targets are dropped here once, and later ticks return at the
  // top.
  if (watched.time <= 0) {
    watched.player = 0;
    watched.vehicle = nullptr;
  }
}

void c_GM_hud::TickValues(float dt, const c_GM_player* player) {
  // The order must match e_GM_hud_value, because the index also picks the flash settings in
  // values.
  const float now[HUD_VALUES] = {
      player->health.Now(),
      player->stamina.Left(),
      static_cast<float>(player->stance.now),
      player->gnt_player ? static_cast<float>(player->gnt_player->score.rank_points) : 0,
      static_cast<float>(GetMagazineRounds(player)),
      static_cast<float>(GetReserveAmmo(player)),
  };
  for (u32 i = 0; i < HUD_VALUES; i++) {
    s_Value& value = values[i];
    // A further change during a flash starts it anew. As last begins at 0, a value that is not 0
    // flashes on its first tick.
    if (value.last != now[i]) {
      value.last = now[i];
      value.flash = 1;
    }
    // Decay sets the length: 1 lasts one second, 2.5 for the magazine 0.4 seconds and 0.7 for the
    // reserve about 1.4.
    value.flash = std::max(value.flash - dt * value.decay, 0.0f);
  }
}

// Most timers run on without a character; the use hint and the flashing values need one. Some
// pauses simply run on below 0.
void c_GM_hud::DoTick(float dt) {
  TickFades(dt);
  screen_info.Tick(dt);
  for (c_GM_hud_msglist& list : lists) list.Tick(dt);
  hit_marks.Tick(dt);
  radar.Tick(dt);
  squad.Tick(dt);
  TickStateTexts(dt);
  double_click -= dt;
  TickMenus(dt);
  TickTeamKill(dt);
  InfoIcons_Tick(dt);
  LeftTopIcons_Tick(dt);
  objectives_pause -= dt;
  TickWatched(dt);
  if (action_hint.shown) action_hint.time -= dt;
  TickWeaponList(dt);
  c_GM_player* player = GNT_players->local_character;
  if (!player) return use_hint.text.clear();
  TickUseHint(dt, player);
  TickValues(dt, player);
}

// ---- each frame: what is drawn ----

c_GM_hud::s_Switches c_GM_hud::GetSwitches(const c_GM_player* player) const {
  s_Switches switches;
  const bool multi = GNT_game.IsMultiplayer();
  // In multiplayer the server's setting decides. Alone, realistic difficulty always reduces the
  // HUD, and otherwise the player's option does.
  switches.reduced =
      multi ? OPT_IsOn("srv.vietnammode") : GM_rules.difficulty == GM_REALISTIC || !OPT_IsOn("opt.gen.sphud");
  const c_GNT_player* own = GNT_players->GetLocalNetPlayer();
  // An open chat line blocks the key, so that typing does not bring up the score panel.
  switches.score_key =
      multi && !GM_MP_chat_line.IsOpen() && own && own->id && INP_UC_GetStatus(&GAM_controls.ctl[CTL_HUD_PANEL]) != 0;
  switches.no_panels = borders > 0 || !player || !GM_IsLocal(player->control);
  return switches;
}

// True: the objectives fill the corner where others would stand.
bool c_GM_hud::DrawLists(c_GM_player* player, const s_Switches& switches) {
  if (!player) return false;
  for (const c_GM_hud_menu& menu : menus)
    if (menu.IsOpen() && menu.delay <= 0) menu.Draw(opacity);
  InfoIcons_Render();
  squad_drawn = squad.Render(player, opacity, switches.reduced);
  // DrawObjectives comes last in the chain because it draws: it must not run when the squad
  // already fills the corner or the key is up.
  return !squad_drawn && !GNT_game.IsMultiplayer() && INP_UC_GetStatus(&GAM_controls.ctl[CTL_HUD_PANEL]) != 0 &&
         DrawObjectives();
}

void c_GM_hud::DrawOwnElements(c_GM_player* player, const s_Switches& switches) {
  DrawUseHint();
  if (GAM_options.GetViewMode() == GAM_VIEW_FIRST_PERSON) DrawCrosshair(player, switches.reduced);
  DrawHealthPanel(player, switches);
  if (!switches.no_panels) DrawAmmoPanel(player, switches.reduced);
  // The weapon list takes the radar's place. Holding the score key lifts the reduction of the
  // radar.
  if (IsWeaponListOpen())
    DrawWeaponList();
  else
    radar.Draw(opacity, switches.reduced && !switches.score_key);
  DrawVehicleCrew(player);
}

void c_GM_hud::DrawPlayerElements(c_GM_player* player, const s_Switches& switches) {
  if (player) DrawOwnElements(player, switches);
  DrawWatchedTarget();
  // This also sets squad_drawn, which the left-top icons below and the message list in Render
  // depend on.
  const bool objectives_drawn = DrawLists(player, switches);
  if (player) DrawActionHint();  // where the panels leave room
  // Under black the vote would be covered, so Render draws it later instead.
  if (!IsBlack()) GM_MP_voting.Draw();
  if (!objectives_drawn) {
    DrawStateText();
    if (!squad_drawn) LeftTopIcons_Render();
    DrawScriptHint();
  }
  if (player) hit_marks.Render(textures[HUD_TEX_HIT_MARK], opacity);  // no text hides where a shot came from
  if (GM_flow->CanSwitchSpectatorTarget()) DrawSpectatorKeys();
}

bool c_GM_hud::IsBlack() const { return (dead_fade > 0 && !IsRoundEndShown()) || fade.now > 0 || IsBlindSpectator(); }

// The window changes its size while they are shown.
void c_GM_hud::PlaceLists() {
  constexpr float MARGIN = 10;
  const float right = GetWidth() - MARGIN, height = GetHeight();
  lists[HUD_LIST_KILLS].x = lists[HUD_LIST_PICKUPS].x = right;
  // Kills start at a quarter of the height, 150 of 600, and grow down; pickups start 110 above the
  // lower edge and grow up.
  lists[HUD_LIST_KILLS].y = height * 0.25f;
  lists[HUD_LIST_PICKUPS].y = height - 110;
  lists[HUD_LIST_MESSAGES].x = MARGIN;
  lists[HUD_LIST_MESSAGES].y = 15;
}

void c_GM_hud::Render(c_GM_player* player) {
  // Places kept free in the last frame are given up before this frame's elements claim theirs.
  GAM_HUD_FreePlaces();
  CheckWeaponList(player);
  squad_drawn = false;
  // The flag is taken before the early return. When it is set, the player's elements, the lists
  // and the replay are left out of this frame, while borders, black and chat still appear.
  const bool camera_changed = GAM_TakeHudChangedFlag();
  if (GNT_game.IsMultiplayer() && GM_hud_spectator.hide_hud && IsSpectating() && !IsRoundEndShown())
    return GM_MP_chat_line.Draw();

  const s_Switches switches = GetSwitches(player);
  // The score panel is drawn near the end, so its lower edge comes from the frame before.
  GAM_HUD_KeepFree({0, 0, GetWidth(), score_panel.bottom});
  const bool is_over = GNT_main.client && GNT_main.client->results.on;  // also when nobody has won
  // The switches were worked out with the real player; from here on the steps treat him as absent.
  if (borders > 0 || is_over) player = nullptr;
  if (!camera_changed) {
    if (player && player->binoculars.up && player->GetPhase() == e_GM_pl_phase::alive) DrawBinoculars();
    DrawPlayerElements(player, switches);
  }
  screen_info.Draw(DrawMovieBorders());
  if (!camera_changed) {
    PlaceLists();
    for (const c_GM_hud_msglist& list : lists) {
      const bool answers_keys = &list == &lists[HUD_LIST_MESSAGES];  // also when the mission is over
      list.Draw(answers_keys ? 1 : opacity, LeftTopIcons_Bottom(), squad_drawn ? 85.0f : 0.0f);
    }
    c_GNET_replay* replay = GNT_main.client ? GNT_main.client->replay.get() : nullptr;
    if (replay) replay->Draw();
    if (!replay || !replay->IsPlaying()) GM_hud_spectator.Render();
  }
  // A round end that is drawn takes the place of both the death fade and the respawn prompt.
  if (!DrawRoundEnd()) {
    if (dead_fade > 0) GAM_HUD_DrawBlack(dead_fade);
    DrawRespawnPrompt();
  }
  if (fade.now > 0) GAM_HUD_DrawBlack(fade.now);
  // Another opacity holds for one frame only; whoever wants it must set it again before each
  // Render.
  opacity = 1;
  GM_flow->RenderMissionEnd();
  DrawBlindSpectator();
  if (IsBlack()) {  // who sees nothing votes and talks nevertheless
    // The panels' places no longer count under black, so the vote is laid out afresh.
    GAM_HUD_FreePlaces();
    GM_MP_voting.Draw();
  }
  GM_MP_chat_line.Draw();
  // DrawLists draws no menus without a player, so this prompt is drawn here, for instance when the
  // round is over.
  if (!player && menus[HUD_MENU_TEAMKILL].IsOpen() && menus[HUD_MENU_TEAMKILL].delay <= 0)
    menus[HUD_MENU_TEAMKILL].Draw(opacity);
  // Without the key the edge returns to 0, and the next frame keeps no room for the panel.
  score_panel.bottom = switches.score_key ? score_panel.draw() : 0;
  DrawSavingIcon();
}

// ---- saved games ----

static void LayoutPanels(const auto& io, auto& hud) {
  // One layout serves writer and reader, so a field added here is both saved and loaded.
  io(NAMED(hud.borders_on, hud.borders));
  io.Record(NAMED(hud.fade), [&](auto& f) { io(NAMED(f.shows, f.now, f.rate)); });
  io.Each(NAMED(hud.objectives), [&](auto& row) { io(NAMED(row.kind, row.number, row.text)); });
}

void c_GM_hud::Save(const s_SAV_Writer& out) const {
  LayoutPanels(out, *this);
  out.Record(NAMED(radar), [&](const c_GM_hud_radar& r) { r.Save(out); });
}

// Values go straight into the running HUD, so after false some fields may already be changed.
bool c_GM_hud::Load(const s_SAV_Reader& in) {
  objectives.clear();
  LayoutPanels(in, *this);
  in.Record(NAMED(radar), [&](c_GM_hud_radar& r) { r.Load(in); });
  return !in.Failed();
}

static void LayoutLeftTopIcon(const auto& io, auto& icon) { io(NAMED(icon.icon, icon.text, icon.blink, icon.phase)); }
static void LayoutInfoIcon(const auto& io, auto& icon) {
  io(NAMED(icon.id, icon.colour, icon.time, icon.has_value, icon.value));
}
static void LayoutStateText(const auto& io, auto& s) {
  io(NAMED(s.text, s.queued_time, s.alone_time, s.shown, s.colour, s.sound));
}
static void LayoutTexts(const auto& io, auto& hud) {
  io(NAMED(hud.script_hint));
  io.Record(NAMED(hud.screen_info),
            [&](auto& s) { io(NAMED(s.lines, s.typing, s.speed, s.hold_time, s.timer, s.line, s.shown)); });
  io.Along(NAMED(hud.left_top_icons), [&](auto& icon) { LayoutLeftTopIcon(io, icon); });
  io.Each(
      NAMED(hud.info_icons), [&](auto& icon) { LayoutInfoIcon(io, icon); }, c_GM_hud::INFO_ICONS);
  io.Each(
      NAMED(hud.state_texts), [&](auto& text) { LayoutStateText(io, text); }, c_GM_hud::STATE_TEXTS);
}

// The const view lets the shared layout read the HUD but not change it.
void GM_HUD_SaveTexts(const s_SAV_Writer& out) { LayoutTexts(out, std::as_const(GM_hud)); }

void GM_HUD_LoadTexts(const s_SAV_Reader& in) {
  LayoutTexts(in, GM_hud);
  auto& written = GM_hud.screen_info;
  // While text is being typed, line must name an existing entry: with 3 lines, 0 to 2. A saved
  // game that breaks this loses the whole screen text instead of reading past the end.
  if (written.typing && written.line >= written.lines.size()) written = {};
}
