// Medical kits and ammunition that comrades carry for others.
#include "engine/core/texts.h"
#include "game/ai/agent.h"
#include "game/characters/hud/command_menu.h"
#include "game/characters/hud/notices.h"
#include "game/characters/player.h"
#include "game/characters/speech/generated_speech.h"
#include "game/characters/speech/speech.h"
#include "game/core/running_game.h"
#include "game/core/script/sc_records.h"
#include "game/level/level.h"
#include "game/players/player.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon_system.h"

namespace {
// Lets a character call a comrade who carries medical kits or ammunition. Both calls run through
// the same code, told apart by one constant record each. In multiplayer a request is sent and
// applied as a command menu item. Otherwise the level's switches must allow it; then Ask picks the
// nearest free helper and lets the caller speak, and the calling method gives the helper his
// errand.
struct s_Supply {
  u32 ammo, weapon;
  u32 request;       // bit of the level's switches that allows the call
  u32 line, speech;  // what the caller says
  u32 errand;        // of who brings it
};
constexpr s_Supply MEDICAL{22, 60, 1, 1800, 41, AI_TASK_HEAL}, AMMO{23, 61, 2, 1808, 121, AI_TASK_GIVE_AMMO};

bool Has(const c_GM_player& player, const s_Supply& supply, bool idle_only) {
  // A character without an ai has no errand and never counts as busy.
  if (idle_only && player.ai && player.ai->errand.task) return false;
  // The maximum must be above 1: whoever may carry just one is no supplier, even when he has it.
  return GM_weapons.GetAmmoMax(supply.ammo, player.gnt_player) > 1 && player.inventory.GetAmmo(supply.ammo) &&
         player.inventory.HasWeapon(supply.weapon);
}

void TellNobodyComes() { GM_notices.AddMessage(HUD_LIST_MESSAGES, WTXT_Get(CMDMENU_TEXT_NOBODY), 5, 0xFFFFFFFF); }

// The nearest comrade who can help; the caller asks him.
c_GM_player* Ask(c_GM_player* caller, const s_Supply& supply, float range) {
  c_GM_player* near[64];
  const s_sphere sphere{caller->pos, range};
  const u32 count = GNT_players->GetPlayersInSphere(
      near, std::size(near), GNT_FilterSide(caller->GetSide()) | GNT_F_IN_PLAY | GNT_F_NOT_ENEMIES, &sphere);
  c_GM_player* best = nullptr;
  bool is_coming = false;
  for (u32 i = 0; i < count; i++) {
    c_GM_player* const p = near[i];
    // This looks at busy helpers too, before Has turns them down, so one who is already on his way
    // to the caller is noticed.
    is_coming |= p->ai && p->ai->errand.task == supply.errand && p->ai->errand.target == caller;
    // An equal distance keeps the one found first.
    if (p != caller && p->ai && !p->ai->IsScriptMode() && p->link.type == PL_LINK_NONE && Has(*p, supply, true) &&
        (!best || p->pos.Dist2(caller->pos) < best->pos.Dist2(caller->pos)))
      best = p;
  }
  if (!best || caller->link.type != PL_LINK_NONE) {  // in his seat nobody gets to him
    // The message is left out while somebody is already coming; the answer is null either way.
    if (!is_coming) TellNobodyComes();
    return nullptr;
  }
  s_SC_SpeechAdd line;
  line.player = caller->gnt_player;
  line.text_id = supply.line;
  GM_Speech.AddItem(&line);
  GM_GenSpeech.Play(supply.speech, caller);
  return best;
}

s_SC_PC_CmdMenu GetSwitches() {
  s_SC_PC_CmdMenu switches;
  GM_level.GetCommandMenu(&switches);
  return switches;
}

void SayItem(c_GM_player* player, const s_GM_cmdmenu_item* item) {
  // Without a menu item the request does nothing.
  if (!item) return;
  item->Send(player);
  item->Apply(player);
}
}  // namespace

bool c_GM_player::HasMedicSupplies(bool idle_only) const { return Has(*this, MEDICAL, idle_only); }
bool c_GM_player::HasAmmoSupplies(bool idle_only) const { return Has(*this, AMMO, idle_only); }

void c_GM_player::CallMedic() {
  // Ask returns only characters that have an ai, so it needs no test here.
  if (c_GM_player* const medic = Ask(this, MEDICAL, GetSwitches().medic_range))
    medic->ai->errand.SpecTask_GotoHeal(this);
}

void c_GM_player::AskNearestForAmmo() {
  if (c_GM_player* const carrier = Ask(this, AMMO, GetSwitches().ammo_range))
    carrier->ai->errand.SpecTask_GiveAmmo(this);
}

// The level's switch is tested here and not in CallMedic, which asks the comrades whatever the
// switch says.
void c_GM_player::RequestMedic() {
  if (GNT_game.IsMultiplayer())
    SayItem(this, GM_level.GetCommandMenu1());
  else if (GetSwitches().flags & MEDICAL.request)
    CallMedic();
  else
    TellNobodyComes();
}

// The bits are separate: flags of 2 allow this call but no medic, 3 allows both.
void c_GM_player::CallForAmmo() {
  if (GNT_game.IsMultiplayer())
    SayItem(this, GM_level.GetCommandMenu2());
  else if (GetSwitches().flags & AMMO.request)
    AskNearestForAmmo();
  else
    TellNobodyComes();
}
