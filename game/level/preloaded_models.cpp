/*
 * Holds loaded models in numbered slots until Release frees them; a save keeps their paths, and
 * Load reads the models from disk again.
 */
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
  out.Along(NAMED(slots), [&](const s_Slot& slot) {
    const std::string name = slot.nod ? slot.name : "";
    out(NAMED(name));
  });
}

void c_GAM_plb_db::Load(const s_SAV_Reader& in) {
  // Must come first: Add refuses a slot in use, so old models would stay in place of the saved
  // ones.
  Release();
  in.Former(sizeof(u32));
  in.Along(NAMED(slots), [&](const s_Slot& slot) {
    std::string name;
    in(NAMED(name));
    // The slot's number is its distance from the start of the array.
    if (!name.empty()) Add(static_cast<u32>(&slot - slots), name.c_str());
  });
}
