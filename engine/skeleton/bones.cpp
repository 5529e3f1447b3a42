/*
 * Makes skeletons, either the built-in human from the tables below or one from a text file, which
 * may begin with the human and change single bones. Bones refer to their parents by number, and a
 * parent's number is lower than the child's. Positions are given in the space of the model;
 * ComputeOffsets makes them relative to the parents once all bones are known. A missing or bad
 * file yields the human, so SKE_LoadBones doesn't return null.
 */
#include "engine/skeleton/bones.h"

#include "base/format.h"
#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"

namespace {

struct s_HumanBone {
  const char* name;
  i32 parent;
  c_Vector3 rest;
};

// Left side and middle; the right side mirrors x.
const s_HumanBone TRUNK[] = {{"Pelvis", -1, {0, 0, 0.96f}},   {"Spine", 0, {0, 0, 1.08f}},
                             {"Spine1", 1, {0, 0, 1.24f}},    {"Neck", 2, {0, 0, 1.44f}},
                             {"Neck1", 3, {0, 0.01f, 1.52f}}, {"Head", 4, {0, 0.02f, 1.6f}}};
// Parents are numbers in the finished skeleton, not in this table. The trunk takes 0 to 5, so the
// left arm is 6 to 17 and the right one 18 to 29.
const s_HumanBone ARM[] = {{"Clavicle", 3, {-0.08f, 0, 1.42f}},    {"UpperArm", 6, {-0.19f, 0, 1.42f}},
                           {"ForeArm", 7, {-0.22f, 0, 1.13f}},     {"Hand", 8, {-0.23f, 0.03f, 0.87f}},
                           {"Finger0", 9, {-0.21f, 0.06f, 0.83f}}, {"Finger01", 10, {-0.21f, 0.08f, 0.8f}},
                           {"Finger1", 9, {-0.23f, 0.06f, 0.78f}}, {"Finger11", 12, {-0.23f, 0.06f, 0.74f}},
                           {"Finger2", 9, {-0.23f, 0.03f, 0.78f}}, {"Finger21", 14, {-0.23f, 0.03f, 0.74f}},
                           {"Finger3", 9, {-0.23f, 0, 0.78f}},     {"Finger31", 16, {-0.23f, 0, 0.74f}}};
// Both arms come first, hence 30 to 33 for the left leg and 34 to 37 for the right.
const s_HumanBone LEG[] = {{"Thigh", 0, {-0.1f, 0, 0.92f}},
                           {"Calf", 30, {-0.1f, 0.01f, 0.5f}},
                           {"Foot", 31, {-0.1f, -0.02f, 0.09f}},
                           {"Toe0", 32, {-0.1f, 0.12f, 0.03f}}};
const s_HumanBone FINGER_TIPS[] = {{"Finger0Nub", 11, {-0.21f, 0.09f, 0.77f}},
                                   {"Finger1Nub", 13, {-0.23f, 0.06f, 0.7f}},
                                   {"Finger2Nub", 15, {-0.23f, 0.03f, 0.7f}},
                                   {"Finger3Nub", 17, {-0.23f, 0, 0.7f}}};
const s_HumanBone TOE_TIP[] = {{"Toe0Nub", 33, {-0.1f, 0.18f, 0.03f}}};

// `shift` = how much higher the numbers of the right limb are; parents in the trunk are shared.
template <size_t N>
void AddLimb(s_SKE_Bones* out, const s_HumanBone (&limb)[N], bool right, i32 shift, i32 first_of_limb) {
  for (const s_HumanBone& b : limb) {
    // The right clavicle keeps parent 3 in the trunk, as 3 is below 6. The right forearm has 7 +
    // 12 = 19, the right upper arm.
    const i32 parent = right && b.parent >= first_of_limb ? b.parent + shift : b.parent;
    const c_Vector3 rest = right ? c_Vector3(-b.rest.x, b.rest.y, b.rest.z) : b.rest;
    out->bone.push_back({std::string(right ? "R" : "L") + b.name, parent, rest, {}});
  }
}

void ComputeOffsets(s_SKE_Bones* bones) {
  // Uses only `rest`, so the order of bones doesn't matter and a second call changes nothing. Head
  // less Neck1 gives (0, 0.01, 0.08).
  for (s_SKE_Bone& b : bones->bone) b.offset = b.parent < 0 ? b.rest : b.rest - bones->bone[b.parent].rest;
}

s_SKE_Bones MakeHuman() {
  s_SKE_Bones human;
  for (const s_HumanBone& b : TRUNK) human.bone.push_back({b.name, b.parent, b.rest, {}});
  // The order of these calls makes the numbers that the tables rely on. The shifts 12 and 4 are
  // the lengths of ARM and LEG; another bone in either moves all numbers behind it.
  AddLimb(&human, ARM, false, 0, 6);
  AddLimb(&human, ARM, true, 12, 6);
  AddLimb(&human, LEG, false, 0, 30);
  AddLimb(&human, LEG, true, 4, 30);
  human.bone.push_back({"HeadNub", SKE_HEAD, {0, 0.02f, 1.78f}, {}});
  // The tips hang from limb bones, so they need the shifts of the limbs: parent 11 becomes 23 on
  // the right.
  AddLimb(&human, FINGER_TIPS, false, 0, 6);
  AddLimb(&human, FINGER_TIPS, true, 12, 6);
  AddLimb(&human, TOE_TIP, false, 0, 30);
  AddLimb(&human, TOE_TIP, true, 4, 30);
  ComputeOffsets(&human);
  return human;
}

// "bone name parent x y z" changes a bone or adds one.
bool ReadBone(const c_TextLines& line, s_SKE_Bones* out) {
  // A number is accepted too, so "bone 5 ..." changes the sixth bone, which keeps its name.
  const int known = SKE_FindBone(*out, line.Word(1));
  const int parent = line.Is(2, "-") ? -1 : SKE_FindBone(*out, line.Word(2));
  const size_t index = known < 0 ? out->bone.size() : known;
  c_Vector3 rest;
  if (!line.Number(3, &rest.x) || !line.Number(4, &rest.y) || !line.Number(5, &rest.z)) return false;
  // A new bone gets the next number. Its parent must already be there, and a changed bone cannot
  // move under a later one; so no circle can arise.
  if (index >= SKE_MAX_BONES || parent >= static_cast<int>(index)) return false;
  // An unknown parent also came back as -1, so it is refused here for every bone but the first.
  if ((parent < 0) != (index == 0)) return false;  // one root, the first bone
  if (known < 0) out->bone.push_back({line.Word(1), parent, rest, {}});
  out->bone[index].parent = parent;
  out->bone[index].rest = rest;
  return true;
}

bool ReadStatement(const c_TextLines& line, s_SKE_Bones* out) {
  // Replaces everything read so far, the scale included, so a file has to say it before its own
  // changes.
  if (line.Is(0, "human")) {
    *out = *SKE_GetHuman();
    return true;
  }
  if (line.Is(0, "scale")) return line.Number(1, &out->scale) && out->scale > 0;
  return line.Is(0, "bone") && ReadBone(line, out);
}

}  // namespace

std::shared_ptr<const s_SKE_Bones> SKE_GetHuman() {
  // Built on the first call and shared by all callers; const, since a change would reach each of
  // them.
  static const auto human = std::make_shared<const s_SKE_Bones>(MakeHuman());
  return human;
}

std::shared_ptr<const s_SKE_Bones> SKE_LoadBones(const char* path) {
  std::vector<u8> bytes;
  if (!path || !FS_ReadAll(path, &bytes)) {
    LOG_BadFile(path, "no such skeleton, the built-in human is used");
    return SKE_GetHuman();
  }
  c_TextLines line(std::move(bytes));
  auto bones = std::make_shared<s_SKE_Bones>();
  bool good = line.Next() && line.Is(0, "ske") && line.Is(1, "1");
  while (good && line.Next()) good = ReadStatement(line, bones.get());
  // A file with nothing but its header is refused too, as a skeleton needs its root.
  if (!good || bones->bone.empty()) {
    LOG_BadFile(path, FMT_Text("bad skeleton in line %d, the built-in human is used", line.Line()));
    return SKE_GetHuman();
  }
  ComputeOffsets(bones.get());
  return bones;
}

int SKE_FindBone(const s_SKE_Bones& bones, const char* name_or_number) {
  // Names go first, so a bone whose name is a number is found by that name and not by its
  // position. Of equal names the lowest number counts.
  for (size_t i = 0; i < bones.bone.size(); i++)
    if (COM_TXT_strings_same(bones.bone[i].name.c_str(), name_or_number)) return static_cast<int>(i);
  i32 number = -1;
  const bool known =
      FMT_ReadInt(name_or_number, &number) && number >= 0 && number < static_cast<i32>(bones.bone.size());
  return known ? number : -1;
}
