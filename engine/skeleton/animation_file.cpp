/*
 * Turns text files into animation keys and samples them at a moment in time. GetKeys looks for
 * keys that are still in use, else ReadFile gathers a draft line by line and Bake gives each frame
 * its value. Each stream has its own header, which ISKE_ReleaseAnimData deletes, but shares the
 * keys with other streams of the same path. Bone names and numbers in a file are those of the
 * built-in human.
 */
#include "engine/skeleton/animation_file.h"

#include <algorithm>
#include <unordered_map>

#include "base/format.h"
#include "base/numbers.h"
#include "engine/core/text_helpers.h"
#include "engine/files/of_files.h"
#include "engine/files/paths.h"
#include "engine/files/text_lines.h"
#include "engine/skeleton/animation_keys.h"
#include "engine/skeleton/bones.h"
#include "engine/skeleton/face_sets.h"
#include "engine/skeleton/quaternion.h"

namespace {

constexpr u32 MAX_FRAMES = 20000;
constexpr float WITHOUT_DATA = 0.1f;  // seconds that a missing animation lasts

// Weak, so the table keeps no keys alive: they go with their last stream, and the next load reads
// the file again. Clearing it takes nothing from streams that still exist.
FS_OfFiles<std::unordered_map<std::string, std::weak_ptr<const s_SKE_Keys>>> g_loaded;  // by lower-case game path

struct s_Key {
  u32 frame;
  c_Vector3 value;
};

struct s_Draft {  // what the file says, before every frame gets its value
  u32 frames = 1;
  float rate = 30.0f;
  std::vector<s_Key> root;
  std::vector<s_Key> bone[SKE_MAX_BONES];
  u64 moved = 0;  // from `only` lines
};

// The bone and everything that hangs from it.
u64 GetBranch(const s_SKE_Bones& bones, int top) {
  u64 branch = 1ull << top;
  // One pass is enough because a parent has a lower number than its children, so its bit is
  // already decided.
  for (size_t i = top + 1; i < bones.bone.size(); i++)
    if (branch >> bones.bone[i].parent & 1) branch |= 1ull << i;
  return branch;
}

// Frame and three numbers; with `single` one number alone is the x angle.
bool ReadKey(const c_TextLines& line, size_t first, bool single, std::vector<s_Key>* out) {
  s_Key key{};
  if (!line.Number(first, MAX_FRAMES, &key.frame) || !line.Number(first + 1, &key.value.x)) return false;
  if (single && line.Count() == first + 2) {
    out->push_back(key);
    return true;
  }
  if (!line.Number(first + 2, &key.value.y) || !line.Number(first + 3, &key.value.z)) return false;
  out->push_back(key);
  return true;
}

bool ReadStatement(const c_TextLines& line, s_Draft* out) {
  if (line.Is(0, "fps")) return line.Number(1, &out->rate) && out->rate > 0;
  if (line.Is(0, "frames")) return line.Number(1, MAX_FRAMES, &out->frames) && out->frames > 0;
  if (line.Is(0, "root")) return ReadKey(line, 1, false, &out->root);
  const s_SKE_Bones& human = *SKE_GetHuman();
  // An unknown bone makes the statement bad, and with it the whole file. The statements without a
  // bone must therefore be tried above.
  const int bone = SKE_FindBone(human, line.Word(1));
  if (bone < 0) return false;
  if (line.Is(0, "bone")) return ReadKey(line, 2, true, &out->bone[bone]);
  if (!line.Is(0, "only")) return false;
  out->moved |= GetBranch(human, bone);
  return true;
}

// Keys are linear in between, the first and the last one hold.
c_Vector3 GetValue(const std::vector<s_Key>& keys, u32 frame) {
  // The first key behind `frame`; the one before it has been reached. With 0 at frame 0 and 20 at
  // frame 10, frame 5 gets t = 0.5 and the value 10. The keys must be sorted and not empty, else
  // there is nothing to return.
  const auto next =
      std::upper_bound(keys.begin(), keys.end(), frame, [](u32 f, const s_Key& k) { return f < k.frame; });
  if (next == keys.begin()) return next->value;
  const s_Key& before = *(next - 1);
  if (next == keys.end() || next->frame == before.frame) return before.value;
  const float t = static_cast<float>(frame - before.frame) / (next->frame - before.frame);
  return before.value + (next->value - before.value) * t;
}

void SortKeys(std::vector<s_Key>* keys) {
  // Stable, so that two keys of one frame stay in file order: the value runs towards the first and
  // jumps to the second on that frame.
  std::stable_sort(keys->begin(), keys->end(), [](const s_Key& a, const s_Key& b) { return a.frame < b.frame; });
}

std::shared_ptr<const s_SKE_Keys> Bake(s_Draft* draft) {
  auto keys = std::make_shared<s_SKE_Keys>();
  keys->frames = draft->frames;
  keys->rate = draft->rate;
  // Without `only` lines the default stays, all bits set, by which SKE_IsPartial knows a full
  // animation.
  if (draft->moved) keys->bones = draft->moved;
  if (draft->root.empty()) {
    const c_Vector3 rest = SKE_GetHuman()->bone[0].rest;
    // The reverse of SKE_FromFileAxes, since baked root keys are in file axes: the pelvis at (0,
    // 0, 0.96) becomes (0, 0.96, 0) and is turned back when sampled.
    draft->root.push_back({0, {rest.x, rest.z, -rest.y}});
  }
  SortKeys(&draft->root);
  size_t turns = 0;
  for (const std::vector<s_Key>& bone : draft->bone) turns += bone.size() > 1 ? keys->frames : bone.size();
  keys->root.reserve(keys->frames);
  keys->turns.reserve(turns);
  for (u32 f = 0; f < keys->frames; f++) keys->root.push_back(GetValue(draft->root, f));
  for (u32 bone = 0; bone < SKE_MAX_BONES; bone++) {
    if (draft->bone[bone].empty()) continue;
    SortKeys(&draft->bone[bone]);
    const u32 frames = draft->bone[bone].size() == 1 ? 1 : keys->frames;
    // `first` is the size before this bone's turns are added, so the track must be pushed ahead of
    // them. A bone with a single key stores one turn for all frames.
    keys->tracks.push_back({bone, static_cast<u32>(keys->turns.size()), frames});
    for (u32 f = 0; f < frames; f++) keys->turns.push_back(QUAT_FromEuler(GetValue(draft->bone[bone], f) * DEGREE));
  }
  return keys;
}

std::shared_ptr<const s_SKE_Keys> ReadFile(const char* path) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) {
    LOG_BadFile(path, "no such animation");
    return nullptr;
  }
  c_TextLines line(std::move(bytes));
  s_Draft draft;
  bool good = line.Next() && line.Is(0, "stg") && line.Is(1, "1");
  while (good && line.Next()) good = ReadStatement(line, &draft);
  if (!good) {
    LOG_BadFile(path, FMT_Text("bad animation in line %d", line.Line()));
    return nullptr;
  }
  return Bake(&draft);
}

std::shared_ptr<const s_SKE_Keys> GetKeys(const char* path) {
  std::string name;
  if (!path || !FS_Normalize(path, FS_READ, &name)) {
    LOG_BadFile(path, "no such animation");
    return nullptr;
  }
  COM_TXT_ConvertToSmallCaseString(name.data());
  // Locking gives a share of its own, so the keys cannot vanish between the test and the use. An
  // expired entry, or one left by a failed load, gives null and leads to another attempt.
  if (auto known = g_loaded[name].lock()) return known;
  auto keys = ReadFile(path);
  g_loaded[name] = keys;
  return keys;
}

}  // namespace

float c_ske_stream::GetDuration() const {
  return data ? Ratio(static_cast<float>(data->frame_count - 1), data->frame_rate, WITHOUT_DATA) : WITHOUT_DATA;
}

float PLT_SKE_Duration(const c_ske_stream* stream) { return stream ? stream->GetDuration() : WITHOUT_DATA; }

void SKE_Init() { FACE_LoadSets(); }

void SKE_Release() { g_loaded.clear(); }

c_ske_stream* SKE_LoadAnimData(const char* path, void* events) {
  auto keys = GetKeys(path);
  if (!keys) return nullptr;
  // Points into the shared keys. It stays good because the header takes over this share and the
  // vector itself doesn't move.
  const c_Vector3* root = keys->root.data();
  const u32 frames = keys->frames;
  const float rate = keys->rate;
  return new c_ske_stream{new s_ske_animdata{frames, rate, rate, root, std::move(keys)}, events};
}

void ISKE_ReleaseAnimData(c_ske_stream* stream) {
  if (!stream) return;
  delete stream->data;
  delete stream;
}

// As baked from the file: in file axes and without the scale that SKE_Sample applies.
c_Vector3 PLT_SKE_RootKey(const c_ske_stream* stream, bool last) {
  if (!stream || !stream->data || !stream->data->root) return {};
  return stream->data->root[last ? stream->data->frame_count - 1 : 0];
}

bool SKE_IsPartial(const c_ske_stream* stream) {
  return stream && stream->data && stream->data->keys && stream->data->keys->bones != ~0ull;
}

void SKE_Sample(const c_ske_stream* stream, float time, const c_Vector3& rest_root, float scale, s_SKE_Pose* out) {
  // Set before anything can return, so that a stream without keys and bones without a track still
  // leave a defined pose.
  for (s_Quat& q : out->turn) q = {};
  out->root = rest_root;
  if (!stream || !stream->data || !stream->data->keys) return;
  const s_SKE_Keys& keys = *stream->data->keys;
  const float at = time * stream->data->frame_rate;
  u32 from = 0, to = 0;
  float t = 0;
  if (at >= static_cast<float>(keys.frames)) {
    from = to = keys.frames - 1;
  } else if (at > 0) {  // also false for what is no number
    // With 30 frames at 30 per second, 0.99 s gives 29.7: 0.7 of the way from frame 29 back to
    // frame 0. From 1 s on the last frame holds, so a caller that wants a cycle wraps the time
    // itself.
    from = std::min(static_cast<u32>(at), keys.frames - 1);
    to = from + 1 < keys.frames ? from + 1 : 0;
    t = at - from;
  }
  out->root = SKE_FromFileAxes(keys.root[from] + (keys.root[to] - keys.root[from]) * t) * scale;
  for (const s_SKE_Track& track : keys.tracks) {
    const s_Quat* turns = &keys.turns[track.first];
    // A still bone has one turn only; indexing it by frame would read those of the next track.
    out->turn[track.bone] = track.frames == 1 ? turns[0] : QUAT_Blend(turns[from], turns[to], t);
  }
}
