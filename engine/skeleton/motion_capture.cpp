// Turns recorded motion into an animation file: bones by name, one key for each frame.
#include <cstdio>
#include <optional>

#include "base/format.h"
#include "base/numbers.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/files/text_lines.h"
#include "engine/skeleton/animation_file.h"
#include "engine/skeleton/bones.h"
#include "engine/skeleton/quaternion.h"

namespace {

constexpr u32 MOST_CAPTURED = 20000;

// The values index CHANNELS, so both must keep one order. Moves come first: above MOVE_Z is a
// turn, and a move's number is also its axis in WriteFrame.
enum e_Channel : u8 { MOVE_X, MOVE_Y, MOVE_Z, TURN_X, TURN_Y, TURN_Z };
const char* const CHANNELS[] = {"Xposition", "Yposition", "Zposition", "Xrotation", "Yrotation", "Zrotation"};

struct s_Joint {
  int bone = -1;  // -1 = not one of ours
  c_Vector3 offset;
  // In the order of the file, which is also the order of the joint's values in a frame.
  std::vector<u8> channels;
};
struct s_Capture {
  // Joints that are not ours stay in the list, because their values still take up room in each
  // frame.
  std::vector<s_Joint> joints;
  u32 frames = 0;
  float seconds = 0;  // of one frame
  // Frame after frame, and within a frame joint after joint.
  std::vector<float> values;
};

class c_Words {  // the words of the whole file, one after the other
 public:
  explicit c_Words(std::vector<u8> bytes) : lines_(std::move(bytes)) { lines_.Next(); }
  // Line ends do not matter to the callers. At the end of the file it gives an empty word, which
  // fits no keyword and is no number, so the readers stop there.
  const char* Get() {
    while (next_ >= lines_.Count()) {
      if (!lines_.Next()) return "";
      next_ = 0;
    }
    return lines_.Word(next_++);
  }
  // The word is used up even when it differs, so this suits places where just one word is allowed.
  bool Take(const char* word) { return FMT_Text("%s", Get()) == word; }
  std::optional<float> Number() {
    float value = 0;
    return FMT_ReadFloat(Get(), &value) && IsFinite(value) ? std::optional(value) : std::nullopt;
  }
  u32 Line() const { return lines_.Line(); }

 private:
  c_TextLines lines_;
  size_t next_ = 0;
};

bool ReadOffset(c_Words* in, c_Vector3* out) {
  for (int axis = 0; axis < 3; axis++) {
    const auto v = in->Number();
    if (!v) return false;
    (*out)[axis] = *v;
  }
  return true;
}

bool ReadChannels(c_Words* in, std::vector<u8>* out) {
  const auto count = in->Number();
  if (!count || *count < 0 || *count > 6) return false;
  for (int i = 0; i < *count; i++) {
    const std::string name = in->Get();
    u8 channel = 0;
    while (channel < std::size(CHANNELS) && name != CHANNELS[channel]) channel++;
    // An unknown channel cannot be skipped: its values would then be taken for those of the next
    // one.
    if (channel == std::size(CHANNELS)) return false;
    out->push_back(channel);
  }
  return true;
}

// Keeps a flat list and ignores the braces. Nesting is not needed, since names give the bones and
// a joint's turns are relative to its parent.
bool ReadHierarchy(c_Words* in, s_Capture* out) {
  if (!in->Take("HIERARCHY")) return false;
  for (;;) {
    const std::string word = in->Get();
    if (word == "MOTION") return !out->joints.empty();
    if (word == "{" || word == "}") continue;
    // The end of a limb also gets an entry, with bone -1. Without it, its OFFSET would overwrite
    // that of the joint before, which GetScale measures.
    if (word == "ROOT" || word == "JOINT" || word == "End") {
      const char* const name = in->Get();
      out->joints.push_back({word == "End" ? -1 : SKE_FindBone(*SKE_GetHuman(), name), {}, {}});
      continue;
    }
    // Also ends the loop for an empty file section, as neither keyword below matches an empty
    // word.
    if (out->joints.empty()) return false;
    s_Joint& joint = out->joints.back();
    if (word == "OFFSET" ? !ReadOffset(in, &joint.offset) : word != "CHANNELS" || !ReadChannels(in, &joint.channels))
      return false;
  }
}

bool ReadFrames(c_Words* in, s_Capture* out) {
  if (!in->Take("Frames:")) return false;
  const auto frames = in->Number();
  if (!frames || *frames < 1 || *frames > MOST_CAPTURED || !in->Take("Frame") || !in->Take("Time:")) return false;
  const auto seconds = in->Number();
  if (!seconds || *seconds <= 0) return false;
  out->frames = static_cast<u32>(*frames);
  out->seconds = *seconds;
  // Channels of one frame, summed over the joints.
  size_t channels = 0;
  for (const s_Joint& joint : out->joints) channels += joint.channels.size();
  for (size_t i = 0; i < channels * out->frames; i++) {
    const auto value = in->Number();
    if (!value) return false;
    out->values.push_back(*value);
  }
  return true;
}

// Recordings come in any unit: the length of the left leg tells which.
float GetScale(const s_Capture& capture, const s_SKE_Bones& bones) {
  float theirs = 0, ours = 0;
  for (const s_Joint& joint : capture.joints) {
    // The offsets of calf and foot are the lengths of thigh and shin. If theirs add up to 88 and
    // ours to 0.88, the scale is 0.01.
    if (joint.bone != SKE_L_CALF && joint.bone != SKE_L_FOOT) continue;
    theirs += joint.offset.Length();
    ours += bones.bone[joint.bone].offset.Length();
  }
  const float scale = Ratio(ours, theirs, 1);
  // Without a usable leg the recording keeps its own unit.
  return scale > 0 ? scale : 1;
}

// Recorded turns are right-handed about x right, y up, z back; the last channel turns first.
s_Quat GetTurn(const s_Joint& joint, const float* values) {
  s_Quat turn;
  // In a product the left factor acts first, so walking backwards puts the last channel in front.
  // Recorded y is the model's z, and recorded z runs against the model's y, which is why that
  // angle alone keeps its sign. Moves are passed over.
  for (size_t i = joint.channels.size(); i-- > 0;) {
    const float angle = values[i] * DEGREE;
    if (joint.channels[i] == TURN_X) turn = turn * QUAT_FromEuler({-angle, 0, 0});
    if (joint.channels[i] == TURN_Y) turn = turn * QUAT_FromEuler({0, 0, -angle});
    if (joint.channels[i] == TURN_Z) turn = turn * QUAT_FromEuler({0, angle, 0});
  }
  return turn;
}

// Takes a turn apart into x, y and z angles, reading the sine of y from one cell and the other two
// from pairs of cells.
c_Vector3 GetDegrees(const s_Quat& turn) {
  c_Matrix m;
  QUAT_ToMatrix(turn, &m);
  // Rounding can push the cell slightly past 1, where asin gives NaN.
  const float side = std::fmax(-1.0f, std::fmin(1.0f, m.m[0][2]));
  c_Vector3 angles(0, std::asin(side), 0);
  // The limit is reached at about 89.7 degrees. Beyond it the cells used by the other branch are
  // close to 0, and their angles would be noise.
  if (std::fabs(side) > 0.99999f) {  // x and z turn about the same line: x takes it all
    angles.x = std::atan2(m.m[2][1], m.m[1][1]);
  } else {
    angles.x = std::atan2(-m.m[1][2], m.m[2][2]);
    angles.z = std::atan2(-m.m[0][1], m.m[0][0]);
  }
  return angles * (1 / DEGREE);
}

// Writes one frame as text. The values pointer walks along with the joints.
void WriteFrame(const s_Capture& capture, u32 frame, float scale, const float* values, std::string* out) {
  for (const s_Joint& joint : capture.joints) {
    c_Vector3 root;
    bool moves = false, turns = false;
    for (size_t i = 0; i < joint.channels.size(); i++) {
      const u8 channel = joint.channels[i];
      if (channel > MOVE_Z) {
        turns = true;
      } else {
        moves = true;
        root[channel] = values[i] * scale;
      }
    }
    // Moves of joints other than the pelvis are dropped, so the bone lengths stay those of the
    // skeleton that plays the file.
    if (joint.bone == SKE_PELVIS && moves) *out += FMT_Text("root %d %.4f %.4f %.4f\n", frame, root.x, root.y, root.z);
    const c_Vector3 a = GetDegrees(GetTurn(joint, values));
    if (joint.bone >= 0 && turns) *out += FMT_Text("bone %d %d %.2f %.2f %.2f\n", joint.bone, frame, a.x, a.y, a.z);
    // Must also run for joints that wrote nothing, or the following ones would read the wrong
    // values.
    values += joint.channels.size();
  }
}

}  // namespace

bool SKE_BVHtoSTG(const char* bvh, const char* stg, c_ISKE* iske) {
  std::vector<u8> bytes;
  if (!bvh || !stg || !FS_ReadAll(bvh, &bytes)) {
    LOG_BadFile(bvh, "no such recording");
    return false;
  }
  c_Words words(std::move(bytes));
  s_Capture capture;
  if (!ReadHierarchy(&words, &capture) || !ReadFrames(&words, &capture)) {
    LOG_BadFile(bvh, FMT_Text("bad recording in line %d", words.Line()));
    return false;
  }
  // Joints were numbered by the built-in human, so a skeleton with fewer bones could be indexed
  // past its end; the human's own lengths serve then.
  const bool own = iske && iske->skelet && iske->skelet->bones && iske->skelet->bone_count >= SKE_HUMAN_BONES;
  const float scale = GetScale(capture, own ? *iske->skelet->bones : *SKE_GetHuman());
  // The file wants frames a second: a frame time of 0.04 becomes fps 25.0000.
  std::string text = FMT_Text("stg 1\nfps %.4f\nframes %d\n", 1 / capture.seconds, capture.frames);
  // Values of one frame; with 60 of them, frame 2 starts at value 120.
  const size_t channels = capture.values.size() / capture.frames;
  for (u32 f = 0; f < capture.frames; f++) WriteFrame(capture, f, scale, capture.values.data() + f * channels, &text);
  FILE* file = fopen_safe(stg, "wb");
  if (!file) return false;
  fwrite_safe(text.data(), static_cast<u32>(text.size()), file);
  return fclose_safe(file);
}
