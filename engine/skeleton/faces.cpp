/*
 * Blends a face's expression weights over time, plays mouth movement from lip files and works out
 * how far the eyes' picture must shift to look at a point. StartTo records where a blend begins
 * and ends, and XIC_DoTick moves the weights along it before it advances the lips. The eye
 * functions read the head's matrices, so their answers are as fresh as the last pose.
 */
#include "engine/skeleton/faces.h"

#include <algorithm>

#include "base/format.h"
#include "base/numbers.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/skeleton/face_sets.h"

struct s_MSHDEF_XData {
  std::vector<u8> bytes;
};

namespace {

constexpr float EYE_RANGE[2] = {0.1f, 0.06f};  // greatest shift of the eye's picture to each side
constexpr float EYE_SCALE = 0.12f;

// Begins at the weights as they stand, so a new expression in the middle of a blend goes on
// without a jump. With length 0 the target is copied here, because XIC_DoTick leaves such a face
// alone.
void StartTo(c_xic_interface* face, const float* weights, float seconds) {
  std::copy(std::begin(face->weight), std::end(face->weight), face->from);
  std::copy_n(weights, std::size(face->target), face->target);
  face->time = 0;
  // Zero, negative, infinite and NaN times all mean an immediate change.
  face->length = seconds > 0 && IsFinite(seconds) ? seconds : 0;
  if (face->length == 0) std::copy(std::begin(face->target), std::end(face->target), face->weight);
}

void StopLips(c_xic_interface* face) {
  face->lips.reset();
  face->lip_time = face->mouth = 0;
}

void TickLips(c_xic_interface* face, float dt) {
  if (!face->lips) return;
  face->lip_time += dt;
  const std::vector<float>& lips = *face->lips;
  // Position counted in samples: at 10 a second, 0.25 s gives 2.5, halfway between samples 2 and
  // 3.
  const float at = face->lip_time * face->lip_rate;
  // Written as a negation so that NaN also stops the lips before it is cast to an index.
  if (!(at < static_cast<float>(lips.size()))) return StopLips(face);
  const size_t i = static_cast<size_t>(at);
  // Behind the last sample the mouth closes towards 0.
  const float next = i + 1 < lips.size() ? lips[i + 1] : 0;
  face->mouth = lips[i] + (next - lips[i]) * (at - i);
}

// False = no such file; a broken one is reported.
bool ReadLips(const char* path, c_xic_interface* face) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) return false;
  c_TextLines line(std::move(bytes));
  auto lips = std::make_shared<std::vector<float>>();
  // Samples a second when the file has no fps line. Such a line may stand anywhere, and the last
  // one counts for the whole file.
  float rate = 10;
  bool good = line.Next() && line.Is(0, "xtl") && line.Is(1, "1");
  while (good && line.Next()) {
    if (line.Is(0, "fps")) {
      good = line.Number(1, &rate) && rate > 0;
      continue;
    }
    for (size_t i = 0; good && i < line.Count(); i++) {
      float open = 0;
      good = line.Number(i, &open);
      lips->push_back(std::clamp(open, 0.0f, 1.0f));
    }
  }
  if (!good) {
    LOG_BadFile(path, FMT_Text("bad lip file in line %d", line.Line()));
    return false;
  }
  face->lips = std::move(lips);
  face->lip_rate = rate;
  return true;
}

struct s_Head {
  c_Vector3 eyes, right, front, up;
};
// The eyes are taken to lie halfway between the head's joint and its end. Rows 0 and 1 are negated
// because SKE_StoreBone stores them reversed.
bool GetHead(const c_ISKE* iske, s_Head* out) {
  if (!iske || !iske->IsValid() || iske->skelet->bone_count <= SKE_HEAD_NUB) return false;
  const c_Matrix& head = iske->skelet->world[SKE_HEAD];
  out->eyes = (head.Row(3) + iske->skelet->world[SKE_HEAD_NUB].Row(3)) * 0.5f;
  out->right = -head.Row(0);
  out->front = -head.Row(1);
  out->up = head.Row(2);
  return true;
}

}  // namespace

const char* COM_XICHT_GetXicht(const c_xic_interface* face) { return face ? face->name : ""; }

// An unknown set leaves both the name and the running blend as they were.
bool COM_XICHT_SetXicht(c_xic_interface* face, const char* name, float seconds) {
  const s_FACE_Set* set = face && name ? FACE_FindSet(name) : nullptr;
  if (!set) return false;
  StartTo(face, set->weights.data(), seconds);
  FMT_8(face->name, sizeof face->name, "%s", set->name);
  return true;
}

void COM_XICHT_SetEyes(c_xic_interface* face, float left, float right) {
  if (!face) return;
  face->lid[0] = left > 0 ? std::min(left, 1.0f) : 0;
  face->lid[1] = right > 0 ? std::min(right, 1.0f) : 0;
}

void XIC_DoTick(c_xic_interface* face, float dt) {
  if (!face || !(dt > 0)) return;
  if (face->length > 0) {
    // Held at length so that the last step has t = 1 and the comparison that ends the blend is
    // exact.
    face->time = std::min(face->time + dt, face->length);
    const float t = face->time / face->length;
    for (size_t i = 0; i < std::size(face->weight); i++)
      face->weight[i] = face->from[i] + (face->target[i] - face->from[i]) * t;
    if (face->time == face->length) face->length = 0;
  }
  TickLips(face, dt);
}

// Weights beyond count become 0 and surplus ones are ignored. The face keeps its name, so
// ISKE_ReloadXichter will bring the named expression back.
void XIC_SetWeights(c_xic_interface* face, const float* weights, u32 count) {
  if (!face || !weights) return;
  decltype(face->target) all = {};
  std::copy_n(weights, std::min<size_t>(count, std::size(all)), all);
  StartTo(face, all, 0);
}

// Id 12 reads snd2\speech\12.xtl. A negative id goes on as a null file, which stops the lips and
// answers false.
bool ISKE_LoadXTL(c_ISKE* iske, int text_id) {
  if (text_id < 0) return ISKE_LoadXTL(iske, static_cast<const char*>(nullptr));
  return ISKE_LoadXTL(iske, FMT_Text("snd2\\speech\\%d.xtl", text_id).c_str());
}

bool ISKE_LoadXTL(c_ISKE* iske, const char* file) {
  if (!iske || !iske->xic) return false;
  // The old lips stop before the new file is read, so a missing or broken one leaves the mouth
  // closed.
  StopLips(iske->xic);
  return file && ReadLips(file, iske->xic);
}

void ISKE_ReloadXichter(c_ISKE* body, const char* head) {
  // The sets belong to all faces, so they are read again even without a body.
  FACE_LoadSets();
  if (!body) return;
  body->head = head ? head : "";
  // The face holds a copy of the weights; looking its name up again brings in the new numbers. If
  // the name is gone, the old weights stay.
  if (body->xic && body->xic->name[0]) COM_XICHT_SetXicht(body->xic, std::string(body->xic->name).c_str(), 0);
}

void COM_MSHDEF_GetEyeTexShiftRanges(float lower[2], float upper[2]) {
  for (int i = 0; i < 2; i++) {
    lower[i] = -EYE_RANGE[i];
    upper[i] = EYE_RANGE[i];
  }
}

void COM_MSHDEF_SetEyeTexShift(c_ISKE* iske, const float shift[2]) {
  if (!iske) return;
  for (int i = 0; i < 2; i++) {
    const float wanted = shift && IsFinite(shift[i]) ? shift[i] : 0;
    iske->eye_shift[i] = std::clamp(wanted, -EYE_RANGE[i], EYE_RANGE[i]);
  }
}

bool COM_MSHDEF_GetEyeTexShift(c_ISKE* iske, const c_Vector3* world, float shift[2]) {
  s_Head head;
  if (!world || !shift || !GetHead(iske, &head)) return false;
  const c_Vector3 to = *world - head.eyes;
  const float ahead = to.Dot(head.front);
  // Accepts points up to about 78 degrees off the front, where the cosine is 0.2. A point right at
  // the eyes fails too, as 0 > 0 is false, so the divisions below never meet a zero.
  if (!(ahead > 0.2f * to.Length())) return false;
  // The shift grows with the slope of the gaze: 1 ahead and 0.5 to the right gives 0.12 * 0.5 =
  // 0.06. Nothing is clamped here; COM_MSHDEF_SetEyeTexShift cuts the 0.12 of a 45 degree look
  // down to 0.1.
  shift[0] = EYE_SCALE * to.Dot(head.right) / ahead;
  shift[1] = EYE_SCALE * to.Dot(head.up) / ahead;
  return true;
}

bool COM_MSHDEF_GetEyeWorldPos(c_ISKE* iske, c_Vector3* out) {
  s_Head head;
  if (!out || !GetHead(iske, &head)) return false;
  *out = head.eyes;
  return true;
}

// The caller owns the result and gives it back through COM_MSHDEF_XDataRelease.
s_MSHDEF_XData* COM_MSHDEF_XLoadData(const char* xdt) {
  s_MSHDEF_XData data;
  return xdt && FS_ReadAll(xdt, &data.bytes) ? new s_MSHDEF_XData(std::move(data)) : nullptr;
}

void COM_MSHDEF_XDataRelease(s_MSHDEF_XData* data) { delete data; }
