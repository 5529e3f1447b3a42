/*
 * Fills a table of barrier animations from the ini list, and Get looks them up by type. Init
 * empties the table first, so it can be called again. Lines with a wrong type or a missing file
 * are reported and skipped, and the others still load.
 */
#include "game/characters/barrier_types.h"

#include "base/format.h"
#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/ini.h"
#include "engine/files/text_lines.h"
#include "game/characters/anim/database.h"

c_GM_BarAnimTypes GM_BarAnimTypes;

void c_GM_BarAnimTypes::Init() {
  Release();
  // The fields follow the letters of "isiii" in order; change both together.
  struct s_Record {
    i32 type;
    char name[64];
    u32 start, end, restriction;
  };
  void* records;
  u32 count;
  if (!INI_read_file("ini\\baranim.txt", "BARANIM", "isiii", &records, &count)) return;
  for (const s_Record* r = static_cast<s_Record*>(records); count > 0; r++, count--) {
    if (r->type < 0 || r->type >= static_cast<i32>(TYPES)) {
      COM_message("c_GM_BarAnimTypes::Init(): wrong anim id (%d)", r->type);
      continue;
    }
    const std::string file = FMT_Text("g\\anims\\baranims\\%s.stg", r->name);
    if (!BF_FileExist(file.c_str())) {
      LOG_BadFile("ini\\baranim.txt", FMT_Text("wants %s, which is missing", file));
      continue;
    }
    // Lines of one type add up as variants in file order, and each variant owns its stream.
    if (c_ske_stream* const stream = GAM_ANIM_LoadStream(file.c_str()))
      types[r->type].variants.push_back({{stream, GAM_ANM_Release}, r->restriction, r->start, r->end});
  }
  INI_release(records);
}

const s_GM_BarAnimType& c_GM_BarAnimTypes::Get(u32 type) const {
  // Static, so that the reference handed back stays valid.
  static const s_GM_BarAnimType none;
  return type < TYPES ? types[type] : none;
}

void c_GM_BarAnimTypes::Release() {
  for (s_GM_BarAnimType& type : types) type.variants.clear();
}
