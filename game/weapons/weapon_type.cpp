/*
 * Holds what all weapons of one type share: choosing sounds, animations and AI fire entries from
 * its data, and loading and releasing its files. Preload is the way in; it raises the loaded
 * level, and the loaders below it fill only what is still empty, so going from third person to
 * first person adds to what is there. Files of the weapon's own folder go before those of the
 * default folder. Scripts may later add their own animations and a replacement first-person set.
 * Release frees everything and resets the levels, after which Preload can load the type again.
 */
#include "game/weapons/weapon_type.h"

#include "base/format.h"
#include "base/random.h"
#include "engine/core/texts.h"
#include "engine/files/archive.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/skeleton/animation_file.h"
#include "engine/skeleton/attachments.h"
#include "engine/sound/sectors.h"
#include "engine/sound/sounds.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/first_person_hands.h"
#include "game/core/script/load.h"
#include "game/weapons/items.h"

namespace {

constexpr u32 DISPLAY_OBJECT = 1024;       // renderer flags of copies that are drawn
constexpr float NEAR_SOUND2 = 50 * 50.0f;  // metres from the camera

// The position in this table is the slot number, so the order must not change: GetAnimTime counts
// on the first "drop" being slot 40. Three slots name the same drop file, and each loads and
// releases its own stream.
const char* const FPV_NAMES[WEAP_FPV_NAMED] = {"stativ",
                                               "run",
                                               "sprint",
                                               "stativ_aim",
                                               "walk_aim",
                                               "stativ_prone",
                                               "run_prone",
                                               "run_prone_back",
                                               "run_prone_left",
                                               "run_prone_right",
                                               "sprint_prone",
                                               "stativ_wall",
                                               "shoot",
                                               "shoot_aim",
                                               "shoot_run",
                                               "shoot_sprint",
                                               "take",
                                               "take_prone",
                                               "take_wall",
                                               "hide",
                                               "hide_prone",
                                               "hide_wall",
                                               "reload",
                                               "reload_prone",
                                               "reload_wall",
                                               "bayonet_take",
                                               "bayonet_take_prone",
                                               "bayonet_take_wall",
                                               "bayonet_hide",
                                               "bayonet_hide_prone",
                                               "bayonet_hide_wall",
                                               "bayonet_stab",
                                               "grenade",
                                               "hit",
                                               "mode1",
                                               "mode1_prone",
                                               "mode1_wall",
                                               "mode2",
                                               "mode2_prone",
                                               "mode2_wall",
                                               "drop",
                                               "drop",
                                               "drop"};

// The position is the slot number here too. The four standing and crouching shoot animations must
// stay next to each other, aimed before not aimed, because the shot animation code steps through
// them by adding to the first.
const char* const NAMES_3PV[WEAP_3PV_NAMED] = {"0_reload",
                                               "1_reload",
                                               "2_reload",
                                               "0_aim_shoot",
                                               "0_noaim_shoot",
                                               "1_aim_shoot",
                                               "1_noaim_shoot",
                                               "2_aim_shoot",
                                               "0_bayonet",
                                               "1_bayonet",
                                               "0_bayonet_tipout",
                                               "0_bayonet_tipback",
                                               "1_bayonet_tipout",
                                               "1_bayonet_tipback",
                                               "2_bayonet_tipout",
                                               "2_bayonet_tipback",
                                               "0_drop",
                                               "1_drop",
                                               "2_drop",
                                               "0_hit",
                                               "1_hit",
                                               "2_hit"};

s_NOD* LoadModel(const std::string& file) { return BES_Load(file.c_str(), 0); }

// Clears the pointer as well, so that a second release does nothing and the loaders see the slot
// as empty.
void ReleaseModel(s_NOD** model) {
  if (!*model) return;
  BES_ReleaseNOD(*model);
  *model = nullptr;
}

// Loads an animation together with the events that happen during it.
c_ske_stream* LoadBodyAnim(const std::string& file) {
  // Streams loaded this way have events attached and are given back with GAM_ANM_Release, not with
  // ReleaseStream.
  return SKE_LoadAnimData(file.c_str(), GAM_ANM_LoadEvents(file.c_str()));
}

void ReleaseStream(c_ske_stream** stream) {
  if (*stream) ISKE_ReleaseAnimData(*stream);
  *stream = nullptr;
}

}  // namespace

// ---- numbers ----

u32 s_GM_WeapSounds::Choose(const c_Vector3& at) const {
  // Without variants the answer is known, and the sector lookup is saved.
  if (!near && !far) return normal;
  c_SNDEXT_SectorPtr* const sector = SNDEXT_CreateSectorPtrStatic(&at);
  const bool anywhere = !sector->GetSector();
  const bool inside = sector->IsInside();
  // Both answers are taken before this, as the sector pointer may not be used after its release.
  sector->Release();
  u32 chosen = near;
  if (!anywhere) {
    // Squared distances are compared: a shot 30 from the camera gives 900, below 2500, and is
    // near; one at 60 gives 3600 and is far. Inside a sector the normal sound plays at any
    // distance.
    const bool is_near = at.Dist2(REN_Get_REN_camera()->pos) < NEAR_SOUND2;
    chosen = inside ? normal : is_near ? near : far;
  }
  // A variant that is not set falls back to the normal sound, so a type may define only one of the
  // two.
  return chosen ? chosen : normal;
}

float GAM_WEAP_DrawKick(const s_GM_RecoilForce::s_Axis& axis) {
  // With 70 percent, the values 0 to 69 choose the positive side; 0 never does and 100 always
  // does. The share then scales the range: a base of 1, a range of 0.5 and a share of 0.4 give
  // 1.2.
  const bool positive = crt_rand() % 100 < axis.percent;
  const float share = GAM_FRand();
  return positive ? axis.positive + share * axis.positive_range : axis.negative + share * axis.negative_range;
}

// ---- questions ----

const char16_t* c_tweap::GetUserName() const { return WTXT_Get(name_text); }
const char16_t* c_tweap::GetDescription() const { return WTXT_Get(description_text); }

// Returns the name without extension, while file receives the full name last tried. If neither
// file exists, the error icon is returned and file holds the .tga name.
std::string c_tweap::GetHudIconName(std::string* file) const {
  const std::string name = FMT_Text("g\\hud\\weapons\\%s", model);
  for (const char* extension : {".dds", ".tga"}) {
    const std::string tried = name + extension;
    if (file) *file = tried;
    if (BF_FileExist(tried.c_str())) return name;
  }
  return "g\\hud\\weapons\\error";
}

c_ske_stream* c_tweap::GetFpvStream(u32 slot, u32 set) const {
  if (slot >= WEAP_FPV_SLOTS) return nullptr;
  // A replacement set may have gaps: an empty slot in it falls through to the normal animation.
  // User animations lie beyond the set's slots and come from the normal table.
  if (set == 1 && fpv_sets[0] && slot < WEAP_FPV_SET_SLOTS && (*fpv_sets[0])[slot]) return (*fpv_sets[0])[slot];
  return fpv_anims[slot];
}

float c_tweap::GetFpvLength(u32 slot, u32 set) const {
  const c_ske_stream* const stream = GetFpvStream(slot, set);
  return stream ? PLT_SKE_Duration(stream) : 0;
}

float c_tweap::GetAnimTime(u32 set) const {
  constexpr u32 DROP = 40;
  // Without a drop animation a short fixed time is used in place of the zero that GetFpvLength
  // would give.
  return GetFpvStream(DROP, set) ? GetFpvLength(DROP, set) : 0.1f;
}

// The first match in batch order wins. The result points into the batches, so it holds only as
// long as they are not changed.
const s_GM_ShotEvent* c_tweap::FindShotEvent(u32 missile, bool has_sound) const {
  for (const s_GM_WeapBatch& batch : batches)
    for (const s_GM_ShotEvent& shot : batch.shots)
      if (shot.missile == missile && (shot.sounds.normal != 0) == has_sound) return &shot;
  return nullptr;
}

const s_GM_AiUse* c_tweap::PickFireEntry(u32 kind, float distance) const {
  const s_GM_AiUse* found[8];
  u32 count = 0;
  for (const s_GM_WeapBatch& batch : batches) {
    for (const s_GM_AiUse& use : batch.ai_use) {
      // Kind 1 includes the near end and not the far one: with 10 to 30, a distance of 10 fits and
      // 30 does not. Entries with both ends zero or both negative are markers for the other kinds,
      // and no distance from zero up can match them as a range.
      const bool fits = kind == 1   ? use.near <= distance && distance < use.far
                        : kind == 2 ? use.near == 0 && use.far == 0
                        : kind == 3 ? use.near < 0 && use.far < 0
                                    : false;
      if (fits && count < std::size(found)) found[count++] = &use;
    }
  }
  // Only the first eight fitting entries take part in the draw. The cast keeps the remainder from
  // being negative.
  return count ? found[static_cast<u32>(crt_rand()) % count] : nullptr;
}

// Compares addresses, not contents, so the entry must come from this very type, for example from
// PickFireEntry. GetBatchEntry turns the two numbers back into the pointer.
bool c_tweap::FindBatchEntry(const s_GM_AiUse* entry, u32* batch, u32* index) const {
  for (u32 b = 0; b < batches.size(); b++)
    for (u32 i = 0; i < batches[b].ai_use.size(); i++)
      if (&batches[b].ai_use[i] == entry) {
        *batch = b;
        *index = i;
        return true;
      }
  return false;
}

const s_GM_AiUse* c_tweap::GetBatchEntry(u32 batch, u32 index) const {
  const s_GM_WeapBatch* const found = GetBatch(batch);
  return found && index < found->ai_use.size() ? &found->ai_use[index] : nullptr;
}

// ---- loading ----

std::string c_tweap::File(const char* format) const { return "g\\weapons\\" + FMT_Text(format, model, model); }

// The model fills both places of the format, folder and file: a model "abc" with "%s\\%s_fpv"
// gives g\weapons\abc\abc_fpv. A script that is not there is no error.
u32 c_tweap::LoadScript(const char* format, const char* label) const {
  return GAM_SCR_LoadIfThere(File(format).c_str(), FMT_Text(label, id).c_str());
}

void c_tweap::Preload(bool first_person, bool mounted) {
  // The carried and the mounted use have separate levels, as they load different scripts and one
  // must not count as the other.
  u32& reached = mounted ? mounted_level : level;
  const u32 wanted = first_person ? FIRST_PERSON : THIRD_PERSON;
  if (reached >= wanted) return;
  // Set before the loading starts, so a nested request for the same level returns at once.
  reached = wanted;
  if (mounted) {
    LoadMountedScript();
  } else {
    Load(first_person);
    GM_items.GetType(GM_items.FindTypeByWeap(id))->Preload();
    if (magazines[0].ammo) GM_items.GetType(GM_items.FindTypeByAmmo(magazines[0].ammo, id))->Preload();
    if (first_person) LoadHudIcon();
  }
  PreloadSounds();
}

// What is there already stays.
void c_tweap::Load(bool first_person) {
  if (first_person) LoadFirstPerson();
  // Slot 0 stands for the whole table. If its file is missing the search runs again on a later
  // call, which does no harm since filled slots are skipped.
  if (!anims_3pv[0]) Load3pvAnims();
  const std::string file = File("%s\\%s_3pv.bes"), equipment = File("%s\\%s_3pv.eqp");
  // Model and equipment are loaded only as a pair; if either file is missing, neither is loaded.
  if (!model_3pv && BF_FileExist(file.c_str()) && BF_FileExist(equipment.c_str())) {
    model_3pv = LoadModel(file);
    equipment_3pv = EQP_LoadFile(equipment.c_str());
  }
  const std::string cartridge_file = File("%s\\%s_crt.bes");
  if (!cartridge && BF_FileExist(cartridge_file.c_str())) cartridge = LoadModel(cartridge_file);
  if (!script_3pv) script_3pv = LoadScript("%s\\%s_script_3pv", "WEAP_3pv: %d");
  if (!weap_script) {
    weap_script = LoadScript("%s\\%s_weap", "WEAP: %d");
    if (weap_script) ScrWeap_InitWeapType();
  }
}

void c_tweap::LoadFirstPerson() {
  const std::string file = File("%s\\%s_fpv.bes"), equipment = File("%s\\%s_fpv.eqp");
  if (!fpv_model && BF_FileExist(file.c_str()) && BF_FileExist(equipment.c_str())) {
    fpv_model = LoadModel(file);
    fpv_equipment[0] = EQP_LoadFile(equipment.c_str());
    // Further equipment files are numbered from 1 and each is optional, so a gap leaves a null
    // entry and does not end the search.
    for (u32 i = 1; i < WEAP_FPV_EQUIPMENT; i++) {
      const std::string other = File("%s\\%s_fpv_") + std::to_string(i) + ".eqp";
      if (BF_FileExist(other.c_str())) fpv_equipment[i] = EQP_LoadFile(other.c_str());
    }
    if (fpv_model) {
      // The drawn node is a duplicate, so the display flags go on the copy and the loaded model
      // keeps its own.
      fpv_display = BES_NOD_Duplicate(fpv_model, nullptr, false, 0);
      BES_NOD_SetI3DobjFlags(fpv_display, DISPLAY_OBJECT);
    }
  }
  if (!fpv_script) {
    fpv_script = LoadScript("%s\\%s_fpv", "WEAP_fpv: %d");
    SCR_Init();
  }
  if (!fpv_anims[0]) LoadFpvAnims();
}

c_ske_stream* c_tweap::LoadFpvStream(u32 slot, const char* suffix) const {
  const std::string own = FMT_Text("g\\weapons\\%s\\fpvanim\\%s%s.stg", model, FPV_NAMES[slot], suffix);
  if (BF_FileExist(own.c_str())) return SKE_LoadAnimData(own.c_str());
  // A replacement set does not borrow from the default folder: null here lets GetFpvStream fall
  // back to the weapon's normal animation, which fits better than a general one. The suffix must
  // not be null.
  if (*suffix) return nullptr;
  const std::string usual = FMT_Text("g\\weapons\\!default\\fpvanim\\%s.stg", FPV_NAMES[slot]);
  return BF_FileExist(usual.c_str()) ? SKE_LoadAnimData(usual.c_str()) : nullptr;
}

void c_tweap::LoadFpvAnims() {
  for (u32 slot = 0; slot < WEAP_FPV_NAMED; slot++)
    if (!fpv_anims[slot]) fpv_anims[slot] = LoadFpvStream(slot, "");
}

void c_tweap::Load3pvAnims() {
  for (u32 slot = 0; slot < WEAP_3PV_NAMED; slot++) {
    if (anims_3pv[slot]) continue;
    // The first folder that has the file wins. If neither has it, the slot stays null, and users
    // of the table must test for that.
    for (const std::string& folder : {model, std::string("!default")}) {
      const std::string file = FMT_Text("g\\weapons\\%s\\3pvanim\\%s.stg", folder, NAMES_3PV[slot]);
      if (!BF_FileExist(file.c_str())) continue;
      anims_3pv[slot] = LoadBodyAnim(file);
      break;
    }
  }
}

void c_tweap::LoadMountedScript() {
  if (mwp_script) return;
  mwp_script = LoadScript("%s\\%s_weap_mwp", "WEAP MWP: %d");
  if (weap_script) ScrWeap_InitWeapType();
}

void c_tweap::LoadHudIcon() {
  // Without a render driver the icon stays 0.
  if (!hud_icon && I3D_driver) hud_icon = I3D_driver->LoadTexture(GetHudIconName().c_str());
}

void c_tweap::PreloadSounds() const {
  const auto preload = [](const s_GM_WeapSounds& sounds) {
    // Zero means that no sound is set.
    for (const u32 sound : {sounds.normal, sounds.near, sounds.far})
      if (sound) SNDS_PreloadSound(sound);
  };
  for (const s_GM_WeapBatch& batch : batches) {
    preload(batch.sounds);
    for (const s_GM_ShotEvent& shot : batch.shots) preload(shot.sounds);
  }
}

void c_tweap::SetUserFpvAnim(u32 number, const char* normal, const char* prone, const char* wall) {
  constexpr u32 FIRST = WEAP_FPV_SET_SLOTS, ANIMATIONS = (WEAP_FPV_SLOTS - FIRST) / 3;
  if (number < 1 || number > ANIMATIONS) return;
  // User animations follow the slots of a set in groups of three, for normal, prone and wall.
  // Numbers start at 1, so number 2 begins three slots after FIRST.
  c_ske_stream** const slots = &fpv_anims[FIRST + (number - 1) * 3];
  // A group is set only once: if even one of its slots is filled, the call is ignored, so no
  // loaded stream is overwritten and lost.
  if (slots[0] || slots[1] || slots[2]) return;
  const char* const files[] = {normal, prone, wall};
  for (u32 i = 0; i < 3; i++)
    if (files[i] && *files[i]) slots[i] = SKE_LoadAnimData(files[i]);
}

void c_tweap::InitFpvSet(u32 number, const char* suffix) {
  if (number != 1 && number != 2) return;
  auto& set = fpv_sets[number - 1];
  if (set) {
    // The first-person hands must let go of their animations before the streams are freed, or they
    // could go on playing released data.
    GM_fpv.ForgetAnimations();
    for (c_ske_stream*& stream : *set) ReleaseStream(&stream);
  }
  // The new array starts with null in every slot, so slots without a name fall back to the normal
  // animation.
  set = std::make_unique<std::array<c_ske_stream*, WEAP_FPV_SET_SLOTS>>();
  for (u32 slot = 0; slot < WEAP_FPV_NAMED; slot++) (*set)[slot] = LoadFpvStream(slot, suffix ? suffix : "");
}

void c_tweap::SetUser3pvAnim(u32 number, const char* file) {
  // As with the first-person ones, a filled slot is kept. These streams are loaded without events,
  // so ReleaseAnims frees them with ReleaseStream.
  if (number < WEAP_3PV_USER && !user_3pv[number] && file && *file) user_3pv[number] = SKE_LoadAnimData(file);
}

// ---- the end ----

void c_tweap::Release() {
  ReleaseScripts();
  ReleaseAnims();
  ReleaseModels();
  if (hud_icon) I3D_driver->ReleaseTexture(hud_icon);
  hud_icon = 0;
  // Without this reset Preload would take the type for loaded and return early, leaving it with
  // null models and animations.
  level = mounted_level = NOTHING;
}

void c_tweap::ReleaseAnims() {
  for (c_ske_stream*& stream : fpv_anims) ReleaseStream(&stream);
  for (auto& set : fpv_sets) {
    if (set)
      for (c_ske_stream*& stream : *set) ReleaseStream(&stream);
    set.reset();
  }
  for (c_ske_stream*& stream : anims_3pv) {
    // Matches LoadBodyAnim, which loaded these streams with their events; the plain release is for
    // the other tables.
    if (stream) GAM_ANM_Release(stream);
    stream = nullptr;
  }
  for (c_ske_stream*& stream : user_3pv) ReleaseStream(&stream);
}

void c_tweap::ReleaseModels() {
  // The duplicate goes before the model it was made from.
  if (fpv_display) BES_ReleaseNOD(fpv_display);
  fpv_display = nullptr;
  for (s_NOD** released : {&fpv_model, &model_3pv, &cartridge}) ReleaseModel(released);
  for (s_EQP_File*& equipment : fpv_equipment) {
    if (equipment) EQP_Release(equipment);
    equipment = nullptr;
  }
  if (equipment_3pv) EQP_Release(equipment_3pv);
  equipment_3pv = nullptr;
}
