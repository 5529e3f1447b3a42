// Reads a cutscene's list of cameras and actors.
#include "base/bytes.h"
#include "base/numbers.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/files/paths.h"
#include "game/characters/anim/cutscene.h"

namespace {

constexpr u32 CUTSCENE_MAGIC = 0x00444543;  // "CED"
constexpr u32 OLDEST_VERSION = 3;
constexpr size_t NAME_SIZE = 32;
enum e_Chunk : u32 { CHUNK_CAMERAS = 1, CHUNK_ACTORS = 2, CHUNK_SETTINGS = 3 };

// The kind comes from the end of the file name alone, tried in the order written, and a name that
// fits none of the endings gets none.
e_GM_CedActorKind KindOf(const std::string& file) {
  const auto ends_with = [&](std::string_view end) {
    // The size test comes first, as a name shorter than the ending would put the pointer before
    // the start of the string.
    return file.size() >= end.size() && COM_TXT_strings_same(file.c_str() + file.size() - end.size(), end.data());
  };
  using enum e_GM_CedActorKind;
  return ends_with("stg") ? character : ends_with("manm") ? object : ends_with("va") ? vehicle : none;
}

void Read(s_ByteReader* in, s_GM_CedCamera* camera) {
  camera->start_frame = in->I32();
  camera->end_frame = in->I32();
  in->Skip(12);
  camera->track = in->TextZ();
}

void Read(s_ByteReader* in, s_GM_CedActor* actor) {
  actor->flag = in->U32();
  actor->start_frame = in->I32();
  // Twelve floats are passed over, three read and one passed over, which makes up the 16 floats of
  // the matrix.
  in->Skip(12 * sizeof(float));  // of its matrix only the place counts
  actor->place = in->Vec3();
  in->Skip(sizeof(float));
  in->Text(actor->node, NAME_SIZE);
  in->Text(actor->object, NAME_SIZE);
  actor->file = in->TextZ();
  actor->kind = KindOf(actor->file);
  in->failed |= !IsFinite(actor->place);
}

// Takes the rest of a block of `size` bytes, of which the `head` was read already.
s_ByteReader Take(s_ByteReader* in, u32 size, u32 head) {
  // `size` counts the head as well, so a block of 20 bytes with a head of 8 has 12 left. A size
  // below the head has to be refused before the subtraction, which would wrap round to a huge
  // unsigned number.
  if (size < head || size - head > in->Left()) {
    in->failed = true;
    return s_ByteReader(in->data, 0);
  }
  // The part gets a reader of its own and `in` moves behind the whole block at once. A record with
  // more bytes than Read() uses therefore doesn't shift the ones after it.
  const s_ByteReader part(in->data + in->position, size - head);
  in->Skip(part.size);
  return part;
}

template <class T>
void ReadRecords(s_ByteReader* in, std::vector<T>* records) {
  // The count is taken from the file, so the loop also ends at the first failure. Each record
  // opens with its own size, which includes the four bytes of that size.
  for (u32 left = in->U32(); left && !in->failed; left--) {
    s_ByteReader record = Take(in, in->U32(), 4);
    Read(&record, &records->emplace_back());
    // A part's reader keeps its failure to itself, so it has to be handed on for LoadCed() to see
    // it.
    in->failed |= record.failed;
  }
}

}  // namespace

bool c_GM_CedMovie::LoadCed(const char* path) {
  std::vector<u8> bytes;
  if (!FS_ReadAll(path, &bytes)) {
    COM_message("LoadCed(): Can't load file \"%s\"!", path);
    return false;
  }
  s_ByteReader in(bytes);
  const u32 magic = in.U32(), first_chunk = in.U32(), version = in.U32(), chunks = in.U32();
  if (magic != CUTSCENE_MAGIC) {
    COM_message("LoadCed(): \"%s\" is not a cutscene file!", path);
    return false;
  }
  if (version < OLDEST_VERSION) {
    COM_message("LoadCed(): \"%s\" has the old format, save it again with the current cutscene editor!", path);
    return false;
  }
  in.Skip(4);
  time = {in.I32(), in.I32(), in.I32(), in.I32()};

  // `first_chunk` counts from the start of the file, not from the end of the header.
  in.position = 0;
  in.Skip(first_chunk);
  for (u32 i = 0; i < chunks && !in.failed; i++) {
    // Camera and actor chunks are measured by their records, so `size` matters only for the
    // others, whose unknown types are passed over whole.
    const u32 type = in.U32(), size = in.U32();
    if (type == CHUNK_CAMERAS) {
      ReadRecords(&in, &cameras);
    } else if (type == CHUNK_ACTORS) {
      ReadRecords(&in, &actors);
    } else if (s_ByteReader chunk = Take(&in, size, 8); type == CHUNK_SETTINGS) {
      chunk.Skip(4);
      weapon_flag = chunk.U32();
      in.failed |= chunk.failed;
    }
  }
  if (in.failed || time.ticks_per_frame <= 0 || time.fps <= 0) {
    COM_message("Corrupted .ced file!\n%s", path);
    return false;
  }
  return true;
}

bool c_GM_CedMovie::LoadManm(const char* path) {
  if (anim.LoadAny(path)) return true;
  COM_message("LoadManm(): Can't load file \"%s\"!", path);
  return false;
}
