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
#include "game/core/settings/settings.h"
#include "game/menus/options/stored.h"

namespace {

struct s_Page {
  s_OPT_Table* live;
  const char *definitions, *values;
};
const s_Page PAGES[] = {{&g_OPT_VideoSettings, "ini\\opt_gfx.ini", "cfg\\gfx.ini"},
                        {&g_OPT_GeneralSettings, "ini\\opt_general.ini", "cfg\\gen.ini"}};

int NoPage(u32 page) { return static_cast<int>(page) - 1; }
bool IsPage(u32 page) { return page < std::size(PAGES); }

void ApplyGamma(float gamma) { I3D_driver->SetGamma(static_cast<int>(64 * std::exp2(2 * gamma + 1))); }

float Square(float v) { return v * v; }

// Where each item of the controls page goes: places in s_GAM_Controls::ctl.
constexpr struct {
  u32 item, control;
} BINDINGS[] = {
    {1, 9},   {2, 10},  {3, 11},  {4, 12},  {5, 4},   {6, 5},   {7, 6},   {8, 7},   {9, 8},   {10, 13},
    {11, 14}, {12, 15}, {13, 16}, {14, 17}, {15, 18}, {16, 22}, {17, 19}, {18, 24}, {19, 23}, {20, 25},
    {21, 26}, {22, 28}, {23, 27}, {25, 37}, {26, 38}, {27, 39}, {28, 40}, {29, 41}, {30, 42}, {31, 20},
    {32, 21}, {37, 29}, {38, 32}, {39, 33}, {42, 35}, {43, 36}, {44, 34}, {47, 30}, {48, 31}, {49, 48},
    {51, 49}, {52, 50}, {53, 52}, {54, 53}, {55, 54}, {56, 55}, {57, 56}, {58, 51}, {59, 57},
};
enum : u32 { ITEM_INVERT = 33, ITEM_MOUSE_LOOK = 34, ITEM_SENSITIVITY = 35, ITEM_LOOK_FACTOR = 36 };

constexpr u8 MOUSE = 2;
constexpr u8 MOUSE_RIGHT = 0, MOUSE_LEFT = 1, MOUSE_BACK = 2, MOUSE_AWAY = 3;

void ApplyItem(const s_OPT_Item& item, s_GAM_Controls* out) {
  switch (item.id) {
    case ITEM_INVERT:
      out->invert_mouse = item.number;
      if (item.number) std::swap(out->ctl[CTL_PITCH_MINUS], out->ctl[CTL_PITCH_PLUS]);
      return;
    case ITEM_MOUSE_LOOK:
      out->mouse_look = item.number;
      return;
    case ITEM_SENSITIVITY:
      out->mouse_sens = item.amount + 0.1f;
      return;
    case ITEM_LOOK_FACTOR:
      out->look_factor = item.amount * 5 + 0.1f;
      return;
    default:
      break;
  }
  for (const auto& binding : BINDINGS)
    if (binding.item == item.id) out->ctl[binding.control] = item.control;
}

}  // namespace

int GAM_OPT_LoadPageDefinitions(u32 page, s_OPT_Table* table) {
  if (!IsPage(page)) return NoPage(page);
  table->LoadDefinitions(PAGES[page].definitions);
  if (page == OPT_PAGE_VIDEO) GAM_OPT_LimitAnisotropy(table);
  return 1;
}

int GAM_OPT_CopyPageValues(u32 page, s_OPT_Table* table) {
  if (!IsPage(page)) return NoPage(page);
  table->CopyFrom(*PAGES[page].live);
  return 1;
}

int GAM_OPT_StorePageValues(u32 page, s_OPT_Table* table) {
  if (!IsPage(page)) return NoPage(page);
  PAGES[page].live->CopyFrom(*table);
  const std::string path = GM_flow->GetProfileFolder() + PAGES[page].values;
  PAGES[page].live->SaveValues(path.c_str(), "opt");
  if (page == OPT_PAGE_VIDEO) GAM_OPT_ApplyVideo(PAGES[page].live);
  return 1;
}

void GAM_OPT_LoadProfileValues(const std::string& folder) {
  for (const s_Page& page : PAGES) {
    const std::string path = folder + page.values;
    page.live->changed = true;
    // The next saving replaces the file: a broken one stays beside it, to be mended.
    if (BF_FileExist(path.c_str()) && !page.live->LoadValues(path.c_str(), "opt"))
      COM_CopyFile(path.c_str(), (path + ".broken").c_str());
  }
  GAM_OPT_ApplyVideo(&g_OPT_VideoSettings);
}

void GAM_OPT_SaveProfileValues(const std::string& folder) {
  for (const s_Page& page : PAGES)
    if (page.live->GetCount()) page.live->SaveValues((folder + page.values).c_str(), "opt");
}

int GAM_OPT_GetItemState(u32 page, s_OPT_Table* table, u32 item, s_OPT_ItemState* out) {
  *out = {};
  if (!IsPage(page)) return NoPage(page);
  if (item >= table->GetCount()) return 0;
  const std::string& name = table->GetAt(item)->name;
  if (page == OPT_PAGE_GENERAL) {
    out->special = name == "opt.gen.mphudkills";
    return 1;
  }
  constexpr const char* MANAGER = "opt.gfx.texmanager";
  out->applied_at_once = name == "opt.gfx.gamma";
  out->special = name == MANAGER;
  // The texture manager decides by itself what the settings below it would say.
  const bool below = table->Find(MANAGER) && item > table->IndexOf(MANAGER);
  out->enabled = !(below && table->GetFirstValue(MANAGER, 0) == 1);
  return 1;
}

int GAM_OPT_ApplyItemAtOnce(u32 page, s_OPT_Table* table, u32 item) {
  if (!IsPage(page)) return NoPage(page);
  if (page != OPT_PAGE_VIDEO || item >= table->GetCount() || table->GetAt(item)->name != "opt.gfx.gamma") return 0;
  ApplyGamma(table->GetAt(item)->params[0].value.f);
  return 1;
}

void GAM_OPT_LimitAnisotropy(s_OPT_Table* table) {
  const int best = I3D_driver->MaxAnisotropy();
  const u32 choices = best <= 1 ? 1 : best <= 3 ? 2 : best < 8 ? 3 : 4;
  if (s_OPT_Setting* const setting = table->Find("opt.gfx.anisotrop")) setting->LimitChoices(0, choices);
}

void GAM_OPT_ApplyVideo(s_OPT_Table* table) {
  const float characters = table->GetFirstValue("opt.gfx.characterdetails", 0.8f);
  const float effects = table->GetFirstValue("opt.gfx.effects", 0.7f);
  const float shells = table->GetFirstValue("opt.gfx.flshells", 0.7f);
  s_REN_VideoOpt* const out = REN_GetVideoOpt();
  out->w0 = 1;
  out->characters = Square(0.3f * characters + 0.7f);
  out->cam_factor = 1;
  out->fpv_shells = 0.7f * shells + 0.3f;
  out->effect_dist = shells + 0.2f;
  out->effects = effects > 0.8f ? 1 : 0.75f * effects + 0.4f;
  out->mark_dist = 0.8f * effects + 0.2f;
  out->mark_life = 0.5f * effects + 0.5f;
  out->effects_on = effects > 0.3f;
  out->muzzle_lights = table->GetFirstValue("opt.gfx.shotlight", 0) != 0;
  out->ragdoll = static_cast<u32>(table->GetFirstValue("opt.gfx.ragdoll", 1));
  out->blood_dist2 = Square(30 * effects);
  out->blood_cooldown = 5.6f - 5 * effects;

  constexpr int LEVELS[] = {1, 2, 4, 8};  // of the choices
  const int choice = table->GetFirstValue("opt.gfx.anisotrop", 0);
  I3D_driver->SetAnisotropy(LEVELS[std::clamp(choice, 0, 3)]);
  ApplyGamma(table->GetFirstValue("opt.gfx.gamma", 0.5f));

  // The host reads this one before the game starts.
  constexpr const char* MANAGER_FILE = "cfg\\tm.dat";
  if (!table->Find("opt.gfx.texmanager")) return;
  const i32 manager = table->GetFirstValue("opt.gfx.texmanager", 0);
  COM_CreateDirForFile(MANAGER_FILE);
  fwriteall_safe(MANAGER_FILE, &manager, sizeof manager);
}

bool GAM_OPT_GetControlSchemes(u32* ids, u32* count) {
  constexpr u32 SCHEMES = 5;
  const bool fits = *count >= SCHEMES;
  *count = SCHEMES;
  for (u32 i = 0; fits && ids && i < SCHEMES; i++) ids[i] = i;
  return fits;
}

const char16_t* GAM_OPT_GetControlSchemeName(u32 id) {
  constexpr u32 NAMES[] = {883, 884, 885, 887, 886};
  return id < std::size(NAMES) ? WTXT_Get(NAMES[id]) : nullptr;
}

void GAM_OPT_ApplyControls(const s_OPT_Item* items, u32 count) {
  s_GAM_Controls controls;
  controls.ctl[CTL_YAW_MINUS] = {MOUSE, 0, MOUSE_LEFT, 0};
  controls.ctl[CTL_YAW_PLUS] = {MOUSE, 0, MOUSE_RIGHT, 0};
  controls.ctl[CTL_PITCH_MINUS] = {MOUSE, 0, MOUSE_AWAY, 0};
  controls.ctl[CTL_PITCH_PLUS] = {MOUSE, 0, MOUSE_BACK, 0};
  for (u32 i = 0; i < count; i++) ApplyItem(items[i], &controls);
  GAM_set_Controls_Properties(&controls);
}

void GAM_OPT_ApplyStoredControls() {
  s_OPT_Item items[OPT_CONTROLS_ITEMS];
  u32 count = OPT_CONTROLS_ITEMS;
  if (GAM_OPT_GetControlsSettings(items, &count)) GAM_OPT_ApplyControls(items, std::min(count, OPT_CONTROLS_ITEMS));
}
