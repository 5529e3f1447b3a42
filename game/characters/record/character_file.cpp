// The numbers of a character's definition file: how fast it moves, where its eyes are, what it can bear.
#include "engine/core/messages.h"
#include "engine/files/ini.h"
#include "game/characters/player.h"

namespace {

// Reads numbers until one is missing; that one is reported and ends the reading.
struct s_Reader {
  const s_COM_IFB* ini;
  bool failed = false;

  bool Read(const char* group, const std::string& key, float* out, u32 count) {
    const int given = COM_IFB_GetGroupKeyNumParams(ini, group, key.c_str());
    for (int i = 0; i < static_cast<int>(count) && !failed; i++) {
      COM_IFB_GetNumber(ini, group, key.c_str(), i, &out[i]);
      if (i < given) continue;
      COM_message("Error reading '%s'\n[%s] %s", ini->path, group, key);
      failed = true;
    }
    return !failed;
  }
};

constexpr const char* STANCES[] = {"Stand", "Crouch", "Prone"};

void ReadMovement(s_Reader* reader, c_GM_pl_moveprops* out) {
  for (u32 stance = 0; stance < 3; stance++) {
    const std::string name = STANCES[stance];
    float speed[PL_SPEEDS] = {};
    if (!reader->Read("Movement", "Speed" + name, &speed[PL_SPEED_RUN], 4)) return;
    if (!reader->Read("Movement", "Speed" + name + "Aim", &speed[PL_SPEED_AIM], 3)) return;
    if (!reader->Read("Movement", "Accel" + name, &speed[PL_ACCEL_RUN], 2)) return;
    out->SetStanceRecord(stance, speed);
  }
}

// The file gives height, side, roll in degrees; the eye's way is side, roll, height.
void SetLean(const float file[3], float out[3]) {
  out[0] = file[1];
  out[1] = file[2] * DEGREE;
  out[2] = file[0];
}

void ReadView(s_Reader* reader, c_GM_pl_moveprops* out) {
  for (u32 stance = 0; stance < 3; stance++) {
    const std::string name = STANCES[stance];
    float* eye = out->eye[stance];
    float lean[3];
    if (!reader->Read("View", name, eye, 5)) return;
    if (!reader->Read("View", name + "Lean", lean, 3)) return;
    SetLean(lean, &eye[PL_EYE_LEAN]);
    if (!reader->Read("View", name + "LeanAim", lean, 3)) return;
    SetLean(lean, &eye[PL_EYE_AIM_LEAN]);
  }
}
}  // namespace

bool c_GM_player::ReadProperties(const s_COM_IFB* ini) {
  s_Reader reader{ini};
  ReadMovement(&reader, &move_props);
  ReadView(&reader, &move_props);

  // A factor that was not read must not make the character invulnerable.
  float body = 1, head = 1, arm = 1, leg = 1;
  float full = 0;
  reader.Read("Health", "TotalHP", &full, 1);
  reader.Read("Health", "DamageMultHead", &head, 1);
  reader.Read("Health", "DamageMultBody", &body, 1);
  reader.Read("Health", "DamageMultArm", &arm, 1);
  reader.Read("Health", "DamageMultLeg", &leg, 1);
  health.SetFull(full > 0 ? full : 100);
  const float mult[PL_PARTS] = {body, head, arm, arm, leg, leg};
  for (u32 part = 0; part < PL_PARTS; part++) health.SetPartFactor(part, mult[part] >= 0 ? mult[part] : 1);
  return !reader.failed;
}
