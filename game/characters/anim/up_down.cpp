// How the upper body bends while its owner looks up or down.
#include <algorithm>

#include "engine/files/ini.h"
#include "engine/skeleton/bones.h"
#include "game/characters/anim/database.h"

// Reads how far each bone bends at the lowest and highest look, and adds the fitting share of it
// to a pose's angles. GAM_ANIM_ReadUpDownRecord fills a record from one ini group and hangs it on
// the database entries named there; GAM_ANIM_ApplyUpDown then uses it with the present pitch.
// Angles are scaled by DEGREE as they are read.
static bool ReadDegrees(const s_COM_IFB* ini, const char* group, const char* key, int n, float* out) {
  if (!COM_IFB_GetNumber(ini, group, key, n, out)) return false;
  *out *= DEGREE;
  return true;
}

bool GAM_ANIM_FindBone(const char* name, u32* out) {
  const int bone = SKE_FindBone(*SKE_GetHuman(), name);
  if (bone >= 0) *out = static_cast<u32>(bone);
  return bone >= 0;
}

bool GAM_ANIM_ReadUpDownRecord(const s_COM_IFB* ini, const char* group, s_GAM_AnimUpDown* out) {
  out->name = group;
  out->rows.clear();
  if (!ReadDegrees(ini, group, "limits", 0, &out->limit_down) || !ReadDegrees(ini, group, "limits", 1, &out->limit_up))
    return false;
  const auto found =
      std::find_if(ini->groups.begin(), ini->groups.end(), [&](const auto& g) { return g.name == group; });
  // Keys that name no bone are skipped here. A bone needs all six numbers, three for down and then
  // three for up, or it gets no row.
  for (const s_COM_IFB_Key& key : found->keys) {
    s_GAM_AnimUpDown::s_Row row;
    float angles[6];
    if (!GAM_ANIM_FindBone(key.name.c_str(), &row.bone)) continue;
    int read = 0;
    while (read < 6 && ReadDegrees(ini, group, key.name.c_str(), read, angles + read)) read++;
    if (read < 6) continue;
    row.down = {angles[0], angles[1], angles[2]};
    row.up = {angles[3], angles[4], angles[5]};
    out->rows.push_back(row);
  }
  char text[64];
  u32 anim_class, number;
  // The database keeps the address of the record, so the record must not move or die while entries
  // refer to it.
  for (int n = 0; COM_IFB_GetGroupKeyNthParam(ini, group, "anim", n, text, sizeof text); n++)
    if (GAM_ANIM_ReadName(text, 'a', &anim_class, &number)) GAM_AnimDB.Get(anim_class, number)->up_down = out;
  return true;
}

void GAM_ANIM_ApplyUpDown(const s_GAM_AnimUpDown& record, c_Vector3* angles, float pitch, float weight) {
  const float limit = pitch < 0 ? record.limit_down : record.limit_up;
  // At half the limit the bend has half its weight; beyond the limit it grows no further. A limit
  // of 0 gives the full weight at any pitch.
  if (limit > 0) weight *= std::min(std::fabs(pitch) / limit, 1.0f);
  for (const s_GAM_AnimUpDown::s_Row& row : record.rows) {
    const c_Vector3& bend = pitch < 0 ? row.down : row.up;
    angles[row.bone] += c_Vector3{-bend.x, bend.z, -bend.y} * weight;
  }
}
