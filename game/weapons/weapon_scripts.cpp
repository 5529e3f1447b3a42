// Entries of the scripts that belong to weapons. Each runs with a record of words whose first one says what happens.
#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/render/scene_draw.h"
#include "engine/script/script.h"
#include "game/characters/commands/use_prompt.h"
#include "game/characters/first_person_hands.h"
#include "game/characters/player.h"
#include "game/characters/record/input.h"
#include "game/core/script/sc_records.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/weapon.h"

namespace {

// These numbers go into the first word of the record and are what a script tests, so they cannot
// be renumbered without changing the scripts too.
enum e_FpvEntry : u32 {
  FPV_TICK = 1,
  FPV_INIT = 2,
  FPV_RELEASE = 3,
  FPV_VALIDATE_ANIM = 4,
  FPV_GET_ANIM_TIME = 5,
  FPV_SHOT = 6,
};
enum e_3pvEntry : u32 { V3_INIT = 0, V3_SHOT = 1, V3_RELOAD = 2, V3_SET_BAYONET = 3, V3_TICK = 4, V3_TAKEN = 5 };
// The first two concern a type and are sent by c_tweap; the others concern one weapon and go
// through c_weap::RunWeap. Number 12 is not sent from here.
enum e_WeapEntry : u32 {
  W_INIT_TYPE = 1,
  W_RELEASE_TYPE = 2,
  W_INIT = 3,
  W_RELEASE = 4,
  W_TICK = 5,
  W_CAN_SELECT = 6,
  W_CAN_UNSELECT = 7,
  W_MP_CHANGE = 8,
  W_USE_MENU = 9,
  W_USE_TEXT = 10,
  W_USE_PRESSED = 11,
  W_DEFAULT_SHOOT = 13,
  W_ITEM_TO_DROP = 14,
  W_AMMO_PICKED = 15,
  W_MESSAGE = 16,
};

constexpr float SHOT_SCRIPT_REACH = 14;  // times the video option

// The script's own answer. A run that failed answers 0 as well; what the script wrote before counts all the same.
template <class T>
int Run(u32 script, T* info, const char* name) {
  const int answer = SCR_ExecScript(script, info);
  // An answer of 0 can also be a script's honest "no", so only a text from SCR_GetExecError makes
  // it a failure worth a message.
  if (!answer && *SCR_GetExecError(script)) COM_message("%s: %s", name, SCR_GetExecError(script));
  return answer;
}

// An action that lasts for ever, or no number of seconds, would never give the weapon back.
float ScriptSeconds(float seconds) { return IsFinite(seconds) && seconds > 0 ? seconds : 0; }

u32 PlayerHandle(const c_GM_player* character) { return character ? SCR_H(character->gnt_player) : 0; }

void FillInput(const s_GM_pl_input& input, s_SC_Weapscr_info* out) {
  const u32 keys[] = {input.fire_held, input.fire_pressed, input.fire_mode_held, input.fire_mode_pressed,
                      input.reload,    input.aim_held_raw, input.aim_toggle_raw};
  // Scripts read keys by position, so the order of the array is part of the interface: it fills
  // input[0] to input[6]. The dropped weapon and the use target have the fixed places 8 and 9;
  // place 7 is not written here.
  for (u32 i = 0; i < std::size(keys); i++) out->input[i] = keys[i];
  out->input[8] = input.drop_weapon;
  out->input[9] = SCR_H(input.use_target);
}

}  // namespace

// ---- first person: one script for all weapons of a type ----

void c_tweap::SCR_Init() {
  // A handle of 0 means that the type has no such script; the entries below begin with the same
  // test.
  if (!fpv_script) return;
  s_SC_Fpvscr_info info;
  info.code = FPV_INIT;
  info.nod = SCR_H(fpv_display);
  info.weapon = id;
  Run(fpv_script, &info, "c_tweap::SCR_Init");
}

void c_tweap::SCR_Release() {
  if (!fpv_script) return;
  s_SC_Fpvscr_info info;
  info.code = FPV_RELEASE;
  info.nod = SCR_H(fpv_display);
  info.weapon = id;
  Run(fpv_script, &info, "c_tweap::SCR_Release");
}

// Fills what the first-person entries of one weapon have in common. The caller adds the code and
// whatever its entry needs besides, such as the time or the animation.
void c_weap::FillFpvInfo(s_SC_Fpvscr_info* out) const {
  out->nod = SCR_H(type->fpv_display);
  out->weapon = type->id;
  out->weap = SCR_H(this);
  out->player = PlayerHandle(owner);
  out->batch = batch;
  out->magazine = GetCurBatchMagazineId();
  out->rounds[0] = rounds[0];
  out->rounds[1] = rounds[1];
  out->bayonet = bayonet;
  // Reads the magazine number stored in the record above, so it has to come after it. The reserve
  // is the owner's ammunition for that magazine; a mounted gun has no owner and shows 0.
  out->reserve = owner ? owner->inventory.GetAmmo(type->magazines[out->magazine].ammo) : 0;
  out->script_value = script_value;
}

void c_tweap::SCR_Shot(c_weap* weapon) {
  if (!fpv_script) return;
  s_SC_Fpvscr_info info;
  weapon->FillFpvInfo(&info);
  info.code = FPV_SHOT;
  Run(fpv_script, &info, "c_tweap::SCR_Shot");
}

void c_tweap::SCR_DoTick(float dt, c_weap* weapon, int first_person) {
  if (!fpv_script) return;
  // The state of the hands comes from GM_fpv, not from the weapon: which animation slot plays, how
  // far it is, and its frame rate.
  c_GM_fpv::s_ScriptInfo hands;
  GM_fpv.GetScriptInfo(&hands);
  s_SC_Fpvscr_info info;
  weapon->FillFpvInfo(&info);
  info.code = FPV_TICK;
  info.dt = dt;
  info.anim = hands.slot;
  info.time = hands.time;
  // The float travels bit by bit in an integer word, not as a rounded number: 30.0 arrives as
  // 0x41F00000, and the script has to read it as a float.
  info.anim_value = std::bit_cast<u32>(hands.frame_rate);
  info.hands_value = static_cast<u32>(first_person);
  Run(fpv_script, &info, "c_tweap::SCR_DoTick");
  // script_value makes a round trip: FillFpvInfo put it in, so a script that ignores it changes
  // nothing. anim_set is not put in beforehand, so a script that wants an alternative set has to
  // write it in each tick; GetFpvAnimSlot and GetFpvAnimLength use it from then on.
  weapon->script_value = info.script_value;
  weapon->anim_set = info.anim_set;
}

// Asks the script whether it sets the length of an animation itself. Without a script, or with an
// answer of 0, `length` stays as the caller had it.
bool c_weap::SCR_ValidateAnim(u32 slot, float* length, float frame_rate) {
  if (!type->fpv_script) return false;
  s_SC_Fpvscr_info info;
  FillFpvInfo(&info);
  info.code = FPV_VALIDATE_ANIM;
  info.anim = static_cast<i32>(slot);
  info.anim_value = std::bit_cast<u32>(frame_rate);
  if (!Run(type->fpv_script, &info, "c_weap::SCR_ValidateAnim")) return false;
  *length = ScriptSeconds(info.time);
  return true;
}

bool c_weap::SCR_GetAnimTime(u32 slot, float* time, float frame_rate) {
  if (!type->fpv_script) return false;
  s_SC_Fpvscr_info info;
  FillFpvInfo(&info);
  info.code = FPV_GET_ANIM_TIME;
  info.anim = static_cast<i32>(slot);
  // The caller's time goes in as well, so the script can work from it; the result replaces it only
  // when the answer is not 0.
  info.time = *time;
  info.anim_value = std::bit_cast<u32>(frame_rate);
  if (!Run(type->fpv_script, &info, "c_weap::SCR_GetAnimTime")) return false;
  *time = ScriptSeconds(info.time);
  return true;
}

// ---- third person: an instance for each weapon ----

int c_weap::Run3pv(u32 code, const char* name, float dt) {
  // No script gives the same 0 as a script that answers 0, so callers such as Scr3pv_Reload cannot
  // tell the two apart.
  if (!script_3pv) return 0;
  s_SC_3pvscr_info info;
  info.code = code;
  info.nod = SCR_H(model);
  info.weapon = type->id;
  info.weap = SCR_H(this);
  info.player = PlayerHandle(owner);
  info.batch = batch;
  info.magazine = GetCurBatchMagazineId();
  info.rounds[0] = rounds[0];
  info.rounds[1] = rounds[1];
  info.bayonet = bayonet;
  info.dt = dt;
  // Only the answer comes back. What a third-person script writes into the record is lost with it,
  // unlike in RunWeap, which takes the flags over.
  return Run(script_3pv, &info, name);
}

void c_weap::Scr3pv_Init() { Run3pv(V3_INIT, "c_weap::Scr3pv_Init"); }

void c_weap::Scr3pv_Shot() {
  const float reach = REN_GetVideoOpt()->effect_dist * SHOT_SCRIPT_REACH;
  // Distances are compared as squares, which saves a root: an effect_dist of 2 gives a reach of
  // 28, and the script is skipped beyond 784. A mounted gun has no owner whose position could be
  // measured, so its script runs at any distance.
  if (owner && owner->pos.Dist2(REN_Get_REN_camera()->pos) > reach * reach) return;
  Run3pv(V3_SHOT, "c_weap::Scr3pv_Shot");
}

int c_weap::Scr3pv_Reload() { return Run3pv(V3_RELOAD, "c_weap::Scr3pv_Reload"); }
void c_weap::Scr3pv_SetBayonet() { Run3pv(V3_SET_BAYONET, "c_weap::Scr3pv_SetBayonet"); }
void c_weap::Scr3pv_Tick(float dt) { Run3pv(V3_TICK, "c_weap::Scr3pv_Tick", dt); }
void c_weap::Scr3pv_Taken() {
  // The hands that the local player sees belong to the first-person script, so the third-person
  // one is not told.
  if (!IsInOwnView()) Run3pv(V3_TAKEN, "c_weap::Scr3pv_Taken");
}

// Works on a bare model without a c_weap behind it, so the record names only the node, the type
// and the bayonet; batch and rounds are not filled in.
void c_tweap::Script3pv_SetBayonet(s_NOD* shown, u32 mounted) {
  if (!script_3pv) return;
  s_SC_3pvscr_info info;
  info.code = V3_SET_BAYONET;
  info.nod = SCR_H(shown);
  info.weapon = id;
  info.bayonet = mounted;
  Run(script_3pv, &info, "c_tweap::Script3pv_SetBayonet");
}

// ---- the weapon itself: one script for the type, an instance for each weapon ----

void c_tweap::ScrWeap_InitWeapType() {
  // Entries for a whole type go to weap_script alone. The script of a mounted gun takes its place
  // only for single weapons, in RunWeap.
  if (!weap_script) return;
  s_SC_Weapscr_info info;
  info.code = W_INIT_TYPE;
  info.weapon = id;
  Run(weap_script, &info, "c_tweap::ScrWeap_InitWeapType");
}

void c_tweap::ScrWeap_Release() {
  if (!weap_script) return;
  s_SC_Weapscr_info info;
  info.code = W_RELEASE_TYPE;
  info.weapon = id;
  Run(weap_script, &info, "c_tweap::ScrWeap_Release");
}

void c_tweap::ReleaseScripts() {
  // Both scripts must hear of their end while their handles still exist; after DropScripts these
  // calls would find 0 and do nothing. DropScripts alone deletes the scripts without telling them.
  SCR_Release();
  ScrWeap_Release();
  DropScripts();
}

void c_tweap::DropScripts() {
  // Addresses are listed, not values, so that the loop can clear the members themselves; the
  // entries take a 0 as "no script".
  for (u32* script : {&fpv_script, &script_3pv, &weap_script, &mwp_script}) {
    SCR_DeleteScript(*script);
    *script = 0;
  }
}

bool c_tweap::HasChangedScript() const {
  // One changed script is enough, since a reload replaces all four together.
  const u32 scripts[] = {fpv_script, script_3pv, weap_script, mwp_script};
  return std::ranges::any_of(scripts, SCR_HasChanged);
}

// A mounted gun with a script of its own hears everything there.
bool c_weap::RunWeap(u32 code, s_SC_Weapscr_info* info, const char* name) {
  const u32 script = mwp_script ? mwp_script : weap_script;
  if (!script) return false;
  // For a mounted gun this is whoever is at it, so the script gets a player there although `owner`
  // is null. With nobody at it the handle is 0 and is_local is false.
  const c_GM_player* const user = GetUser();
  info->code = code;
  info->weap = SCR_H(this);
  info->weapon = type->id;
  info->player = PlayerHandle(user);
  info->is_local = user && !user->IsRemote();
  info->flags = flags;
  Run(script, info, name);
  // The script may replace the whole word of e_GM_WeapFlag bits. It was filled with the current
  // flags before the run, so a script that leaves it alone changes nothing.
  flags = info->flags;
  // True says only that there was a script to run; its answer and a failed run do not show here.
  // Callers read results from the record.
  return true;
}

void c_weap::ScrWeap_Init(u32 flag) {
  s_SC_Weapscr_info info;
  info.value = flag;
  RunWeap(W_INIT, &info, "c_weap::ScrWeap_Init");
}

void c_weap::ScrWeap_Release() {
  s_SC_Weapscr_info info;
  RunWeap(W_RELEASE, &info, "c_weap::ScrWeap_Release");
}

void c_weap::ScrWeap_DoTick(float dt, bool in_hand, const s_GM_pl_input* input, bool blocked) {
  s_SC_Weapscr_info info;
  info.dt = dt;
  info.in_hand = in_hand;
  info.blocked = blocked;
  // Without input the key fields keep the values with which the record starts.
  if (input) FillInput(*input, &info);
  RunWeap(W_TICK, &info, "c_weap::ScrWeap_DoTick");
}

bool c_weap::ScrWeap_CanSelect() {
  s_SC_Weapscr_info info;
  // The answer is set to "yes" beforehand, so a weapon without a script, or with one that ignores
  // this entry, can be selected. ScrWeap_CanUnselect does the same.
  info.answer = 1;
  RunWeap(W_CAN_SELECT, &info, "c_weap::ScrWeap_CanSelect");
  return info.answer != 0;
}

bool c_weap::ScrWeap_CanUnselect() {
  s_SC_Weapscr_info info;
  info.answer = 1;
  RunWeap(W_CAN_UNSELECT, &info, "c_weap::ScrWeap_CanUnselect");
  return info.answer != 0;
}

void c_weap::ScrWeap_MpChange(u32 value) {
  s_SC_Weapscr_info info;
  info.change = value;
  RunWeap(W_MP_CHANGE, &info, "c_weap::ScrWeap_MpChange");
}

bool c_weap::ScrWeap_GetInfo_UseMenu(s_GM_pl_prompt* menu) {
  s_SC_Weapscr_info info;
  RunWeap(W_USE_MENU, &info, "c_weap::ScrWeap_GetInfo_UseMenu");
  if (!info.menu) return false;
  // The menu as scripts see it: a title, a list of entries, and texts by their addresses.
  struct s_Menu {
    u32 object, title, count, entries, initial;
  };
  struct s_Entry {
    i32 value;
    u32 disabled, hotkey, text;
  };
  // Addresses in the record belong to the memory of the script that wrote them, so this has to be
  // the same choice that RunWeap made.
  const u32 script = mwp_script ? mwp_script : weap_script;
  const auto* const source = static_cast<const s_Menu*>(SCR_Ptr(script, info.menu, sizeof(s_Menu)));
  // The count comes from the script and is limited before it is multiplied: 3 entries ask SCR_Ptr
  // for 48 bytes. A count equal to PL_PROMPT_ENTRIES is refused too.
  if (!source || source->count >= PL_PROMPT_ENTRIES) return false;
  const auto* const entries =
      static_cast<const s_Entry*>(SCR_Ptr(script, source->entries, source->count * sizeof(s_Entry)));
  if (!entries) return false;
  // Nothing is written to `menu` before all checks have passed, so after a false it still holds
  // what the caller put there.
  menu->object = source->object;
  menu->title = SCR_Text16(script, source->title);
  menu->initial = source->initial;
  menu->entries.clear();
  for (u32 i = 0; i < source->count; i++)
    menu->entries.push_back(
        {entries[i].value, entries[i].disabled != 0, entries[i].hotkey, SCR_Text16(script, entries[i].text)});
  return true;
}

const char16_t* c_weap::ScrWeap_GetInfo_Use() {
  s_SC_Weapscr_info info;
  RunWeap(W_USE_TEXT, &info, "c_weap::ScrWeap_GetInfo_Use");
  // The text is an address as well, looked up in the script that RunWeap ran; 0 means that there
  // is no text.
  return info.text ? SCR_Text16(mwp_script ? mwp_script : weap_script, info.text) : nullptr;
}

u32 c_weap::ScrWeap_UsePressed(u32 key) {
  s_SC_Weapscr_info info;
  info.key = key;
  RunWeap(W_USE_PRESSED, &info, "c_weap::ScrWeap_UsePressed");
  return info.value;
}

void c_weap::ScrWeap_DefaultShoot() {
  s_SC_Weapscr_info info;
  RunWeap(W_DEFAULT_SHOOT, &info, "c_weap::ScrWeap_DefaultShoot");
}

bool c_weap::ScrWeap_GetItemToDrop(u32* item_type) {
  s_SC_Weapscr_info info;
  RunWeap(W_ITEM_TO_DROP, &info, "c_weap::ScrWeap_GetItemToDrop");
  // 0 means that the script names no item, and `item_type` stays unchanged.
  if (!info.value) return false;
  *item_type = info.value;
  return true;
}

void c_weap::ScrWeap_AmmoPickCallback(u32 pickup, u32 value) {
  s_SC_Weapscr_info info;
  // The names cross here: the script finds the pickup in `value` and the value in `data`.
  info.value = pickup;
  info.data = value;
  RunWeap(W_AMMO_PICKED, &info, "c_weap::ScrWeap_AmmoPickCallback");
}

bool c_weap::ScrWeap_Msg(u32 message, void* data, u32 size) {
  s_SC_Weapscr_info info;
  info.value = message;
  // The record has room for a word, not for a pointer, so SCR_Share makes one through which the
  // script reaches the caller's memory. Null data goes in as 0.
  info.data = data ? SCR_Share(data, size, true) : 0;
  // True does not mean that the script understood the message, only that there is one; an answer
  // has to come through the data.
  return RunWeap(W_MESSAGE, &info, "c_weap::ScrWeap_Msg");
}
