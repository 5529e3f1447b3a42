/*
 * Carries option values between the pages, the live tables, the profile's files and the code that
 * lives by them. A page works on a table of its own: it copies the live values in, and storing
 * copies them back, writes the file and, for video, applies them. Key bindings take another path:
 * a list of items is turned into one set of controls and handed over whole.
 */
#include "game/menus/options/applied.h"

#include <algorithm>
#include <cmath>

#include "engine/core/texts.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/scene_draw.h"
#include "game/core/game_flow.h"
#include "game/core/module.h"
#include "game/core/settings/known_settings.h"
#include "game/gui/texts.h"
#include "game/menus/options/stored.h"

namespace {

struct s_Page {
  s_OPT_Table* live;
  const char *definitions, *values;
};
// Indexed by e_OPT_Page, so the rows must keep the order of that enum. The values' paths are
// appended to a profile folder, the definitions' paths are used as they stand.
const s_Page PAGES[] = {{&g_OPT_VideoSettings, "ini\\opt_gfx.ini", "cfg\\gfx.ini"},
                        {&g_OPT_GeneralSettings, "ini\\opt_general.ini", "cfg\\gen.ini"}};

constexpr s_OPT_NameOf<float> GAMMA = "opt.gfx.gamma";

// Each half step of gamma doubles the result: 0 gives 128, 0.5 gives 256 and 1 gives 512.
void ApplyGamma(float gamma) { I3D_driver->SetGamma(static_cast<int>(64 * std::exp2(2 * gamma + 1))); }

float Square(float v) { return v * v; }

// The id tells which member of the item's union is valid. Ids without a case of their own are
// looked up among the actions, and an unknown one changes nothing.
void ApplyItem(const s_OPT_Item& item, s_GAM_Controls* out) {
  switch (item.id) {
    case OPT_ITEM_INVERT:
      out->invert_mouse = item.number;
      // Swaps what is there already, so the mouse directions must be set before. A second such
      // item would swap them back.
      if (item.number) std::swap(out->ctl[CTL_PITCH_MINUS], out->ctl[CTL_PITCH_PLUS]);
      return;
    case OPT_ITEM_MOUSE_LOOK:
      out->mouse_look = item.number;
      return;
    case OPT_ITEM_SENSITIVITY:
      out->mouse_sens = item.amount + 0.1f;
      return;
    case OPT_ITEM_LOOK_FACTOR:
      // The added 0.1 keeps the factor above zero at the lowest amount: 0 gives 0.1 and 1 gives
      // 5.1.
      out->look_factor = item.amount * 5 + 0.1f;
      return;
    default:
      break;
  }
  for (const s_OPT_Action& action : GAM_OPT_GetActions())
    if (action.item == item.id) out->ctl[action.control] = item.control;
}

}  // namespace

void GAM_OPT_LoadPageDefinitions(e_OPT_Page page, s_OPT_Table* table) {
  table->LoadDefinitions(PAGES[page].definitions);
  // Comes after the loading, since the limit is set on a setting found in the table.
  if (page == OPT_PAGE_VIDEO) GAM_OPT_LimitAnisotropy(table);
}

void GAM_OPT_CopyPageValues(e_OPT_Page page, s_OPT_Table* table) { table->CopyFrom(*PAGES[page].live); }

void GAM_OPT_StorePageValues(e_OPT_Page page, s_OPT_Table* table) {
  // The live table comes first because the file is written from it. The new values hold even if
  // the file can't be written.
  PAGES[page].live->CopyFrom(*table);
  const std::string path = GM_flow->GetProfileFolder() + PAGES[page].values;
  PAGES[page].live->SaveValues(path.c_str(), "opt");
  if (page == OPT_PAGE_VIDEO) GAM_OPT_ApplyVideo();
}

// A profile without a file leaves the values of the live table as they were.
void GAM_OPT_LoadProfileValues(const std::string& folder) {
  for (const s_Page& page : PAGES) {
    const std::string path = folder + page.values;
    page.live->changed = true;
    // The next saving replaces the file: a broken one stays beside it, to be mended.
    if (BF_FileExist(path.c_str()) && !page.live->LoadValues(path.c_str(), "opt"))
      COM_CopyFile(path.c_str(), (path + ".broken").c_str());
  }
  GAM_OPT_ApplyVideo();
}

bool GAM_OPT_SaveProfileValues(const std::string& folder) {
  // A failure on one page doesn't keep the other from being written. Tables without settings are
  // skipped and leave their files alone.
  bool written = true;
  for (const s_Page& page : PAGES)
    if (page.live->GetCount()) written &= page.live->SaveValues((folder + page.values).c_str(), "opt");
  return written;
}

s_OPT_ItemState GAM_OPT_GetItemState(e_OPT_Page page, const s_OPT_Table& table, u32 item) {
  s_OPT_ItemState state;
  // An unknown row gets the default state. GAM_OPT_ApplyItemAtOnce relies on that: it then applies
  // nothing and doesn't touch the table.
  if (item >= table.GetCount()) return state;
  const std::string& name = table.GetAt(item)->name;
  if (page == OPT_PAGE_GENERAL) {
    state.special = name == s_OPT_Name("opt.gen.mphudkills").text;
    return state;
  }
  constexpr s_OPT_NameOf<i32> MANAGER = "opt.gfx.texmanager";
  state.applied_at_once = name == GAMMA.text;
  state.special = name == MANAGER.text;
  // The texture manager decides by itself what the settings below it would say.
  const bool below = table.Find(MANAGER.text) && item > table.IndexOf(MANAGER.text);
  // With the manager in row 3 and set to 1, rows 4 and up are disabled, while row 3 itself can
  // still be changed.
  state.enabled = !(below && table.GetFirstValue(MANAGER) == 1);
  return state;
}

void GAM_OPT_ApplyItemAtOnce(e_OPT_Page page, const s_OPT_Table& table, u32 item) {
  if (GAM_OPT_GetItemState(page, table, item).applied_at_once) ApplyGamma(table.GetAt(item)->params[0].value.f);
}

// The renderer looks at pictures from all sides alike.
void GAM_OPT_LimitAnisotropy(s_OPT_Table* table) {
  if (s_OPT_Setting* const setting = table->Find(s_OPT_Name("opt.gfx.anisotrop").text)) setting->LimitChoices(0, 1);
}

void GAM_OPT_ApplyVideo() {
  const float characters = OPT_GetFloat("opt.gfx.characterdetails");
  const float effects = OPT_GetFloat("opt.gfx.effects");
  const float shells = OPT_GetFloat("opt.gfx.flshells");
  s_REN_VideoOpt* const out = REN_GetVideoOpt();
  // Runs from 0.49 at the lowest detail to 1 at the highest.
  out->characters = Square(0.3f * characters + 0.7f);
  out->cam_factor = 1;
  out->fpv_shells = 0.7f * shells + 0.3f;
  out->effect_dist = shells + 0.2f;
  // The slope reaches 1 at 0.8, so the cap joins it without a jump: 0.5 gives 0.775.
  out->effects = effects > 0.8f ? 1 : 0.75f * effects + 0.4f;
  out->mark_dist = 0.8f * effects + 0.2f;
  out->mark_life = 0.5f * effects + 0.5f;
  out->effects_on = effects > 0.3f;
  out->muzzle_lights = OPT_IsOn("opt.gfx.shotlight");
  out->ragdoll = static_cast<u32>(OPT_GetInt("opt.gfx.ragdoll"));
  // A squared distance: 900 at full effects, 0 at none.
  out->blood_dist2 = Square(30 * effects);
  out->blood_cooldown = 5.6f - 5 * effects;

  ApplyGamma(OPT_GetFloat(GAMMA));

  // The host reads this one before the game starts.
  constexpr const char* MANAGER_FILE = "cfg\\tm.dat";
  // Without the setting the file stays as it is. Otherwise it gets the bare four bytes of the
  // number.
  if (!OPT_Find("opt.gfx.texmanager")) return;
  const i32 manager = OPT_GetInt("opt.gfx.texmanager");
  COM_CreateDirForFile(MANAGER_FILE);
  fwriteall_safe(MANAGER_FILE, &manager, sizeof manager);
}

bool GAM_OPT_GetControlSchemes(u32* ids, u32* count) {
  constexpr u32 SCHEMES = 5;
  // Taken before the count is overwritten with the number needed. With too little room the ids
  // stay untouched, and a null `ids` just asks for the number.
  const bool fits = *count >= SCHEMES;
  *count = SCHEMES;
  for (u32 i = 0; fits && ids && i < SCHEMES; i++) ids[i] = i;
  return fits;
}

const char16_t* GAM_OPT_GetControlSchemeName(u32 id) {
  constexpr u32 NAMES[] = {TXT_SCHEME_DEFAULT, TXT_SCHEME_ARROWS, TXT_SCHEME_LEFT_HANDED, TXT_SCHEME_CLASSIC,
                           TXT_SCHEME_CUSTOM};
  return id < std::size(NAMES) ? WTXT_Get(NAMES[id]) : nullptr;
}

void GAM_OPT_ApplyControls(const s_OPT_Item* items, u32 count) {
  s_GAM_Controls controls;
  // The mouse directions aren't among the caller's items. They must stand before the loop, which
  // may swap the two for pitch.
  controls.ctl[CTL_YAW_MINUS] = {INP_DEV_MOUSE, 0, INP_MOUSE_LEFT, 0};
  controls.ctl[CTL_YAW_PLUS] = {INP_DEV_MOUSE, 0, INP_MOUSE_RIGHT, 0};
  controls.ctl[CTL_PITCH_MINUS] = {INP_DEV_MOUSE, 0, INP_MOUSE_AWAY, 0};
  controls.ctl[CTL_PITCH_PLUS] = {INP_DEV_MOUSE, 0, INP_MOUSE_BACK, 0};
  for (u32 i = 0; i < count; i++) ApplyItem(items[i], &controls);
  GAM_set_Controls_Properties(&controls);
}

void GAM_OPT_ApplyStoredControls() {
  s_OPT_Item items[OPT_CONTROLS_ITEMS];
  u32 count = OPT_CONTROLS_ITEMS;
  // The count comes back from the call, so it is cut to the array's size before the items are
  // read.
  if (GAM_OPT_GetControlsSettings(items, &count)) GAM_OPT_ApplyControls(items, std::min(count, OPT_CONTROLS_ITEMS));
}
