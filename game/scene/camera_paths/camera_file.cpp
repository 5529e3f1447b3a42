/*
 * Converts camera animations to and from bytes. One set of layout templates serves reader and
 * writer, so both keep the same field order. Reading finds the version by the header, fills and
 * checks the animation's fields, then appends the position keys and after them the target keys,
 * each with its tangent if the flags say so. Bad values or a short file reject the whole. Writing
 * uses the newer version with tangents, while shifting patches a few header bytes in place.
 */
#include "game/scene/camera_paths/camera_file.h"

#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/files/paths.h"

namespace {

// What differs between versions. `camera_places` are byte offsets from the start of the file and
// must follow any change to HeaderLayout.
struct s_Version {
  u32 magic, header_size;
  bool has_ease;
  size_t camera_places[2];  // of the positions of `base` and `current`
};
// In V1, magic, size, name, key count and two frames take 4 + 4 + 16 + 4 + 4 + 4 = 36 bytes, and
// the base key's own frame 4 more, which gives 40. That key is 44 bytes long, so the next position
// is at 84. V2 has one more header field and an ease in each key: 44 and 92.
constexpr s_Version V1{0x6D6E4142, 180, false, {40, 84}}, V2{0x325F4142, 200, true, {44, 92}};
constexpr u32 WITH_TANGENTS = 0x10000;  // beside the mode
constexpr size_t NAME_FIELD = 16;

// Values that exist only in the file: the key counts and the mode joined with its flag.
struct s_Contents {
  u32 pos_keys = 0, target_keys = 0, flags = 0;
};

template <class IO>
void Layout(IO& io, s_CAM_PosKey& key, const s_Version& version) {
  io.Value(key.frame);
  io.Value(key.pos);
  io.Value(key.dir);
  io.Value(key.up);
  io.Value(key.fov);
  // Keys from a version without ease keep their default one.
  if (version.has_ease) io.Value(key.ease);
}

template <class IO>
void Layout(IO& io, s_CAM_TargetKey& key, const s_Version& version) {
  io.Value(key.frame);
  io.Value(key.pos);
  if (version.has_ease) io.Value(key.ease);
}

// `version` is a copy because a reader writes into each value it is given; the constants must not
// change.
template <class IO>
void HeaderLayout(IO& io, c_CAM_Anim& anim, s_Contents& contents, s_Version version) {
  // Dropped on reading, written as 1.
  u32 unused = 1;
  io.Value(version.magic);
  io.Value(version.header_size);
  if (version.has_ease) io.Value(unused);
  io.Text(anim.name, NAME_FIELD);
  io.Value(contents.pos_keys);
  io.Value(anim.start_frame);
  io.Value(anim.end_frame);
  Layout(io, anim.base, version);
  Layout(io, anim.current, version);
  io.Value(anim.loop);
  io.Value(anim.fps);
  io.Value(anim.option);
  io.Value(anim.dist_per_frame);
  io.Value(contents.flags);
  io.Value(contents.target_keys);
  Layout(io, anim.target_base, version);
  Layout(io, anim.current_target, version);
}

const s_Version* FindVersion(const std::vector<u8>& file) {
  s_ByteReader in(file);
  const u32 magic = in.U32(), size = in.U32();
  // Magic and header size must both match, and the file must hold the whole header. Later steps
  // rely on that, CAM_ANM_Shift for its fixed offsets too.
  for (const s_Version* version : {&V1, &V2})
    if (magic == version->magic && size == version->header_size && file.size() >= size) return version;
  return nullptr;
}

bool IsSound(const s_CAM_TargetKey& key) { return IsFinite(key.pos) && IsFinite(key.ease); }
bool IsSound(const s_CAM_PosKey& key) {
  return IsFinite(key.pos) && IsFinite(key.dir) && IsFinite(key.up) && IsFinite(key.fov) && IsFinite(key.ease);
}

bool ReadHeader(s_ByteReader& in, const s_Version& version, c_CAM_Anim& anim, s_Contents& contents) {
  HeaderLayout(in, anim, contents, version);
  anim.mode = static_cast<e_CAM_AnimMode>(contents.flags & ~WITH_TANGENTS);
  anim.ref_frame = anim.start_frame;
  // Outside target mode the target fields are cleared before the checks below, so odd values there
  // do not reject the file, and a count of 0 keeps target keys from being read.
  if (anim.mode != CAM_MODE_TARGET) {
    anim.target_base = anim.current_target = {};
    contents.target_keys = 0;
  }
  // Comes before the repairs: NaN is not <= 0 and would slip past them.
  if (!IsFinite(anim.fps) || !IsFinite(anim.dist_per_frame)) return false;
  if (anim.fps <= 0) anim.fps = c_CAM_Anim().fps;
  if (anim.dist_per_frame == 0) anim.dist_per_frame = 1;
  return (anim.mode == CAM_MODE_KEYS || anim.mode == CAM_MODE_TARGET) && CAM_FIRST_FRAME <= anim.start_frame &&
         anim.start_frame <= anim.end_frame && anim.end_frame <= CAM_LAST_FRAME && IsSound(anim.base) &&
         IsSound(anim.current) && IsSound(anim.target_base) && IsSound(anim.current_target);
}

// Both kinds of key share this loop; `add` is the member that appends one to the animation.
template <class t_Key>
bool ReadKeys(s_ByteReader& in, const s_Version& version, u32 count, bool with_tangents, c_CAM_Anim& anim,
              i32 (c_CAM_Anim::*add)(const t_Key&, const c_Vector3*)) {
  // Nothing is reserved by `count`, which comes from the file: a count that is too large ends at
  // the first key that can't be read.
  for (; count; count--) {
    t_Key key;
    Layout(in, key, version);
    const c_Vector3 tangent = with_tangents ? in.Vec3() : c_Vector3();
    if (in.failed || !IsSound(key) || !IsFinite(tangent)) return false;
    (anim.*add)(key, with_tangents ? &tangent : nullptr);
  }
  return true;
}

}  // namespace

// Null covers an unknown header, bad values and missing keys alike. Bytes after the last key are
// ignored.
std::unique_ptr<c_CAM_Anim> CAM_ANM_Read(const std::vector<u8>& file, bool for_editor) {
  const s_Version* const version = FindVersion(file);
  auto anim = std::make_unique<c_CAM_Anim>();
  // Set before any key is added.
  anim->eases_target = for_editor;
  s_ByteReader in(file);
  s_Contents contents;
  if (!version || !ReadHeader(in, *version, *anim, contents)) return nullptr;
  const bool tangents = contents.flags & WITH_TANGENTS;
  // The target keys follow the position keys directly, so the order of these two calls is that of
  // the file.
  if (!ReadKeys(in, *version, contents.pos_keys, tangents, *anim, &c_CAM_Anim::AddPosKey) ||
      !ReadKeys(in, *version, contents.target_keys, tangents, *anim, &c_CAM_Anim::AddTargetKey))
    return nullptr;
  return anim;
}

// The caller owns the result. Null does not tell an unreadable file from a damaged one.
c_CAM_Anim* CAM_ANM_Load(const char* path) {
  std::vector<u8> file;
  return FS_ReadAll(path, &file) ? CAM_ANM_Read(file, false).release() : nullptr;
}

std::vector<u8> CAM_ANM_Write(const c_CAM_Anim& source) {
  // The layouts need changeable fields, and the name and target are adjusted for the file; the
  // source stays as it is.
  c_CAM_Anim anim = source;
  // Leaves one byte of the name field over.
  anim.name = anim.name.substr(0, NAME_FIELD - 1);
  if (anim.mode != CAM_MODE_TARGET) anim.target_base = anim.current_target = {0, {}, 0};
  // The counts come from the paths but index the key lists below, so both must be of equal length.
  s_Contents contents{anim.pos_path.Count(), anim.target_path.Count(), anim.mode | WITH_TANGENTS};
  s_ByteWriter out;
  HeaderLayout(out, anim, contents, V2);
  for (u32 i = 0; i < contents.pos_keys; i++) {
    Layout(out, anim.pos_keys[i], V2);
    out.Vec3(anim.GetPathTangent(i, CAM_SET_CAMERA));
  }
  for (u32 i = 0; i < contents.target_keys; i++) {
    Layout(out, anim.target_keys[i], V2);
    out.Vec3(anim.GetPathTangent(i, CAM_SET_TARGET));
  }
  return std::move(out.bytes);
}

bool CAM_ANM_HasHeader(const std::vector<u8>& file) { return FindVersion(file); }

bool CAM_ANM_Shift(std::vector<u8>* file, const c_Vector3& offset) {
  const s_Version* const version = FindVersion(*file);
  if (!version) return false;
  // Only the two camera positions in the header move, 12 bytes each; the keys stay as they are.
  for (const size_t place : version->camera_places) {
    s_ByteWriter moved;
    moved.Vec3(s_ByteReader(file->data() + place, file->size() - place).Vec3() + offset);
    std::copy(moved.bytes.begin(), moved.bytes.end(), file->begin() + place);
  }
  return true;
}
