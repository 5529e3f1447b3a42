// What a scene file tells dialogs about itself: picture, author, counts. Its record is the file's end.
#include <algorithm>
#include <ctime>
#include <span>

#include "base/format.h"
#include "engine/desktop/pictures.h"
#include "engine/desktop/system.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/node.h"
#include "game/core/host_settings.h"
#include "game/core/level_folder.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/scenes.h"

namespace {

constexpr u32 PICTURE_W = 133, PICTURE_H = 100, LARGEST_PICTURE = 1024;

struct s_Part {  // a text with its zero, somewhere before the record
  u32 length = 0, offset = 0;
};

struct s_InfoRecord {
  u32 magic = SCO_INFO_MAGIC;
  u32 width = PICTURE_W, height = PICTURE_H, picture_size = 0, picture = 0;
  u64 created = 0, written = 0;  // local file times
  s_Part author, note;
  u32 counts[11] = {};
  s_Part description, sub_level;
};

// Reading and saving share this one list, so the two can't drift apart. Its order and widths are
// the file's format, and their sum has to match SCO_INFO_SIZE, since ReadRecord steps back that
// many bytes from the end.
template <class IO, class T>
void Layout(IO& io, T& info) {
  io.Value(info.magic);
  io.Value(info.width);
  io.Value(info.height);
  io.Value(info.picture_size);
  io.Value(info.picture);
  io.Value(info.created);
  io.Value(info.written);
  io.Value(info.author.length);
  io.Value(info.author.offset);
  io.Value(info.note.length);
  io.Value(info.note.offset);
  for (auto& count : info.counts) io.Value(count);
  io.Value(info.description.length);
  io.Value(info.description.offset);
  io.Value(info.sub_level.length);
  io.Value(info.sub_level.offset);
}

// False for files without such a record.
bool ReadRecord(const std::vector<u8>& bytes, s_InfoRecord* info) {
  // Without this, the subtraction below would wrap round for a shorter file.
  if (bytes.size() < SCO_INFO_SIZE) return false;
  s_ByteReader in(bytes);
  in.position = bytes.size() - SCO_INFO_SIZE;
  Layout(in, *info);
  return info->magic == SCO_INFO_MAGIC;
}
bool ReadRecord(const char* path, std::vector<u8>* bytes, s_InfoRecord* info) {
  return FS_ReadAll(path, bytes) && ReadRecord(*bytes, info);
}

// Where a backup names its scene: between the last text and the record, where nobody else looks. Empty elsewhere.
std::span<const u8> FindNameInCopy(const std::vector<u8>& bytes, const s_InfoRecord& info) {
  // With the record at 5000 and a sub-level of 10 bytes at 4990, begin and end meet at 5000 and
  // there is no name. After ED_SCN2_NameCopy has put in 9 bytes, the record stands at 5009 and the
  // gap is the name. size_t keeps the sum from wrapping in 32 bits.
  const size_t begin = size_t{info.sub_level.offset} + info.sub_level.length, end = bytes.size() - SCO_INFO_SIZE;
  // The empty span still points at the record, not to null: ED_SCN2_NameCopy takes its place for
  // inserting from it.
  return begin < end ? std::span(bytes.data() + begin, end - begin) : std::span<const u8>(bytes.data() + end, 0);
}

u64 LocalFileTime() {
  std::timespec now{};
  std::timespec_get(&now, TIME_UTC);
  std::tm local{};
  localtime_r(&now.tv_sec, &local);
  // The zone's offset goes into the seconds, so the stamp reads as wall-clock time: one hour east
  // of UTC adds 3600.
  return FileTimeFromUnix(now.tv_sec + local.tm_gmtoff, static_cast<u32>(now.tv_nsec));
}

u32 CountKind(u32 kind) {
  u32 n = 0;
  for (u32 i = 0; i < ED_ent_list.ent.size(); i++)
    if (const s_NOD* nod = ED_ent_list.GetNod(i)) n += nod->kind == kind;
  return n;
}

u32 FileSize(const char* name) {
  const std::string path = FMT_Text("%s\\%s", GAM_GetLevelSubDir(), name);
  s_BF_File* file = BF_FileOpen(path.c_str());
  const i64 size = file ? BF_FileSize(file) : 0;
  BF_FileClose(file);
  return static_cast<u32>(size);
}

// Slots 4 to 9 are left as they come in, which is zero from a fresh record. Without a driver, so
// is slot 1.
void FillCounts(u32 counts[11]) {
  counts[0] = GAM_ED_GetNumBESes();
  counts[2] = CountKind(NK_WAYPOINT);
  counts[3] = CountKind(NK_EVENT);
  if (I3D_driver) {
    u32 objects = 0, lights = 0;
    I3D_driver->SceneCounts(&objects, &lights);
    counts[1] = objects + lights;
  }
  counts[10] = FileSize("col.oct") + FileSize("wat.oct");
}

std::string Author() {
  char user[256] = {}, computer[256] = {};
  GetUserNameA(user, sizeof user);
  GetComputerNameA(computer, sizeof computer);
  return FMT_Text("%s @ %s", user, computer);
}

}  // namespace

// Has to write last, because readers look for the record at the file's end. Picture, texts and
// record are gathered in memory first, with offsets counted from the start of the whole file.
void ED_SCN2_Save_Info(const char* path, FILE* file) {
  const u32 start = static_cast<u32>(std::max(std::ftell(file), 0L));
  s_ByteWriter out;
  const auto here = [&] { return start + static_cast<u32>(out.bytes.size()); };
  const auto add = [&](const std::string& text) {
    // The offset is taken before the text moves here() on. The length counts the zero: "abc" has
    // 4.
    const s_Part part{static_cast<u32>(text.size()) + 1, here()};
    out.TextZ(text);
    return part;
  };
  s_InfoRecord info;
  info.picture = here();
  if (s_BMP* picture = I3D_driver ? I3D_driver->GrabBitmap(PICTURE_W, PICTURE_H) : nullptr) {
    info.picture_size = static_cast<u32>(picture->pitch * picture->h);
    out.Block(picture->bits, info.picture_size);
    DeleteObject(picture);
  }
  info.author = add(Author());
  info.note = add("Under construction!");
  info.description = add(ED_scene_state.description);
  // Must be the last text: FindNameInCopy takes whatever follows it, up to the record, for a name.
  info.sub_level = add(GAM_sub_level);
  FillCounts(info.counts);
  info.written = info.created = LocalFileTime();
  std::vector<u8> old_bytes;
  s_InfoRecord old;
  // If a record can be read at this path, its creation time carries over, by which FindOriginal
  // matches backups to scenes; otherwise both times are now.
  if (ReadRecord(path, &old_bytes, &old)) info.created = old.created;
  Layout(out, info);
  SCO_Write(out, file);
}

// ---- reading ----

u64 ED_SCN2_ReadCreation(const char* path) {
  std::vector<u8> bytes;
  s_InfoRecord info;
  return ReadRecord(path, &bytes, &info) ? info.created : 0;
}

void ED_SCN2_NameCopy(const std::string& scene, std::vector<u8>* copy) {
  s_InfoRecord info;
  if (!ReadRecord(*copy, &info)) return;
  const std::span<const u8> former = FindNameInCopy(*copy, info);
  // The record moves with the file's end, and its offsets stay right because what they point at
  // lies before the name. No length is stored; the gap's size tells it. The old span is invalid
  // after erase, so the place to insert comes from its result.
  const auto at = copy->erase(copy->begin() + (former.data() - copy->data()),
                              copy->begin() + (former.data() + former.size() - copy->data()));
  copy->insert(at, scene.begin(), scene.end());
}

std::string ED_SCN2_ReadSceneOfCopy(const char* path) {
  std::vector<u8> bytes;
  s_InfoRecord info;
  if (!ReadRecord(path, &bytes, &info)) return "";
  const std::span<const u8> name = FindNameInCopy(bytes, info);
  return std::string(name.begin(), name.end());
}

static void ReadText(const std::vector<u8>& bytes, s_Part part, char* out, u32 size) {
  if (part.offset >= bytes.size()) return;
  // size must be at least 1. A text of length 12 in a field of 8 gives 7 bytes and a zero at
  // out[7]; one that runs past the file is cut at its end.
  const size_t room = std::min<size_t>({part.length, size - 1, bytes.size() - part.offset});
  memcpy(out, bytes.data() + part.offset, room);
  out[room] = 0;
}

static s_BMP* ReadPicture(const std::vector<u8>& bytes, const s_InfoRecord& info) {
  if (!info.width || info.width > LARGEST_PICTURE || !info.height || info.height > LARGEST_PICTURE) return nullptr;
  // Rows are padded to 4 bytes: 133 pixels take 399, so 400.
  const u64 row = (u64{info.width} * 3 + 3) / 4 * 4;
  // In 64 bits neither side can wrap, so a damaged record is refused before the copy below reads
  // past the bytes.
  if (row * info.height > info.picture_size || u64{info.picture} + info.picture_size > bytes.size()) return nullptr;
  s_BMP* picture = CreateBitmap(static_cast<int>(info.width), static_cast<int>(info.height), 24);
  for (u32 y = 0; picture && y < info.height; y++)
    memcpy(picture->bits + size_t{y} * static_cast<u32>(picture->pitch), bytes.data() + info.picture + y * row,
           info.width * 3);
  return picture;
}

bool GAM_SCO_OPEN_ReadInfo(const char* path, s_GAM_SCO_OPEN_info* out) {
  *out = {};
  std::vector<u8> bytes;
  s_InfoRecord info;
  if (!ReadRecord(path, &bytes, &info)) return false;
  // Null for a picture that doesn't fit its record; the rest is still read and the result is still
  // true.
  out->thumbnail = ReadPicture(bytes, info);
  FileTimeToSystemTime(info.created, &out->created);
  FileTimeToSystemTime(info.written, &out->modified);
  ReadText(bytes, info.author, out->author, sizeof out->author);
  ReadText(bytes, info.note, out->note, sizeof out->note);
  std::copy_n(info.counts, std::size(info.counts), out->counts);
  ReadText(bytes, info.description, out->description, sizeof out->description);
  ReadText(bytes, info.sub_level, out->sub_level, sizeof out->sub_level);
  return true;
}
