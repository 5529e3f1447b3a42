#include "game/level/preloaded_models.h"

#include <cstdlib>

#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/block_fields.h"
#include "engine/render/scene_draw.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"

c_GAM_plb_db GAM_plb_db;

void c_GAM_plb_db::Add(u32 slot, const char* path) {
  if (!slot || slot >= SLOTS || slots[slot].nod || !BF_FileExist(path)) return;
  s_NOD* nod = BES_Load(path, 0);
  if (!nod) return;
  slots[slot] = {path, nod};
}

void c_GAM_plb_db::Release() {
  for (s_Slot& slot : slots) {
    BES_ReleaseNOD(slot.nod);
    slot = {};
  }
}

void c_GAM_plb_db::Save(const s_SAV_Writer& out) {
  const u32 last = SLOTS - 1;
  out(last);
  for (const s_Slot& slot : slots) out.Text(slot.nod ? slot.name.c_str() : nullptr);
}

void c_GAM_plb_db::Load(const s_SAV_Reader& in) {
  Release();
  if (in.Word() != SLOTS - 1) COM_message("c_GAM_plb_db::Load() failed");
  for (u32 i = 0; i < SLOTS; i++) {
    const std::string name = in.Get<std::string>();
    if (!name.empty()) Add(i, name.c_str());
  }
}
