/*
 * Turns model text into node trees and answers short questions about model files without building
 * them. Files, a built-in text and memory buffers end in one loading path that runs a reader, logs
 * its error and passes on the root. The cameras of a load land in a shared list, but only between
 * BES_CAM_Init and BES_CAM_Release, so Init has to come before the load whose cameras are wanted.
 * The information, preview and physics queries scan the statements themselves and make no nodes.
 */
#include "engine/scene/model_file.h"

#include <algorithm>
#include <cstring>

#include "engine/core/log.h"
#include "engine/files/archive.h"
#include "engine/files/images.h"
#include "engine/files/paths.h"
#include "engine/physics/face_tree.h"
#include "engine/scene/model_reader.h"
#include "engine/script/script.h"
#include "engine/skeleton/pose.h"

s_BES_Model::s_BES_Model() = default;

// The templates are raw pointers that the model owns, and the texture handles can only go back
// while a driver exists.
s_BES_Model::~s_BES_Model() {
  for (I3D_obj* obj : objects) delete obj;
  if (iske) ISKE_Release(iske);
  if (I3D_driver)
    for (I3D_TEX texture : textures) I3D_driver->ReleaseTexture(texture);
}

// ---- cameras ----

static std::vector<s_ModelCamera> cameras;
static bool cameras_wanted;

void BES_CAM_Init() {
  cameras.clear();
  cameras_wanted = true;
}

void BES_CAM_Release() {
  cameras.clear();
  cameras_wanted = false;
}

int BES_CAM_GetNumber() { return static_cast<int>(cameras.size()); }

// Equal names keep the order of the file. An index taken before the sort may mean another camera
// after it.
void BES_CAM_Sort() {
  std::stable_sort(cameras.begin(), cameras.end(),
                   [](const s_ModelCamera& a, const s_ModelCamera& b) { return a.name < b.name; });
}

static const s_ModelCamera* GetCamera(int i) {
  return i >= 0 && static_cast<size_t>(i) < cameras.size() ? &cameras[i] : nullptr;
}

bool BES_CAM_SetI3D_cam(int i, I3D_CameraProp* out) {
  const s_ModelCamera* found = GetCamera(i);
  if (!found) return false;
  out->pos = found->camera.pos;
  out->dir = found->camera.dir;
  out->up = found->camera.up;
  out->fov = found->camera.fov;
  return true;
}

// The text belongs to the list and is good until the list next changes.
const char* BES_CAM_GetName(int i) {
  const s_ModelCamera* found = GetCamera(i);
  return found ? found->name.c_str() : "";
}

// ---- loading ----

static s_NOD* Load(const char* path, std::string_view text, u32 flags) {
  // Either bit of 0x18 is enough to ask for the skeleton: 0x08 & 0x18 is 0x08, which becomes true.
  c_ModelReader reader(path, text, flags & BES_LOAD_SKELETON);
  s_NOD* root = reader.Read();
  if (!root) {
    LG(LOG_ERROR, "%s(%u): %s", path, reader.Line(), reader.Error());
    return nullptr;
  }
  // Models that hold none (weapons, items) are loaded all the time; the level's cameras stay.
  if (cameras_wanted && !reader.cameras.empty()) cameras = std::move(reader.cameras);
  return root;
}

static std::string_view Text(const std::vector<u8>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

s_NOD* BES_Load(const char* path, u32 flags) {
  std::vector<u8> bytes;
  return path && FS_ReadAll(path, &bytes) ? Load(path, Text(bytes), flags) : nullptr;
}

// The box is 1 high with its centre at 0.5, so it spans 0 to 1 in z. The property "placeholder"
// tells it from a real model.
s_NOD* BES_LoadPlaceholder(const char* path) {
  return Load(path, "bes 1\nmaterial 1 ?\nnode object missing\nprop placeholder 1\nuse 1\nbox 1 1 1  0 0 0.5\nend\n",
              0);
}

s_NOD* BES_Load_from_memory_buffer(const s_BES_memory_buffer* buffer) {
  return buffer ? Load(buffer->name, Text(buffer->bytes), 0) : nullptr;
}

bool BES_READ_into_memory_buffer(s_BF_File* file, s_BES_memory_buffer* out) {
  if (!file) return false;
  // What is left counts from the present position: 500 bytes, of which 120 are read, leave 380.
  // The caller fills in the name, which BES_Load_from_memory_buffer uses as the path.
  const i64 left = BF_FileSize(file) - BF_FileSeek(file, 0, 1);
  if (left < 0 || left > 0x7FFFFFFF) return false;
  out->size = static_cast<u32>(left);
  out->bytes.resize(out->size);
  return BF_FileRead(file, out->bytes.data(), out->size) == out->size;
}

u32 BES_Load_Script(const char* script_name) {
  if (!script_name || !*script_name) return 0;
  const std::string path = FMT_Text("%s.scr", script_name);
  return SCR_ScriptExists(path.c_str()) ? SCR_LoadScript(path.c_str()) : 0;
}

c_ISKE* BES_GetFirst_ISKE(s_NOD* nod) { return nod && nod->model_root->model ? nod->model_root->model->iske : nullptr; }

const char* BES_NOD_GetProp(const s_NOD* nod, const char* key) {
  // For a repeated key the first value counts; the text lives as long as the model.
  if (!nod || !nod->extra) return nullptr;
  for (const auto& [name, value] : nod->extra->props)
    if (name == key) return value.c_str();
  return nullptr;
}

// ---- what lists of files show ----

constexpr u32 PREVIEW = 64;

static void FillPicture(s_BES_Info* info, u32 rgb) {
  info->w = PREVIEW;
  info->h = PREVIEW;
  info->bgr.clear();
  // The lowest byte goes first: 0x102030 becomes 30 20 10, blue before red.
  for (u32 i = 0; i < PREVIEW * PREVIEW; i++)
    for (u32 shift = 0; shift <= 16; shift += 8) info->bgr.push_back(static_cast<u8>(rgb >> shift));
}

static void LoadPicture(s_BES_Info* info, const char* file) {
  s_IMG image;
  // On failure w and h stay as they were; 0 makes BES_LoadPreview return false.
  if (!IMG_LoadImage(file, &image)) return;
  info->w = image.w;
  info->h = image.h;
  info->bgr.assign(image.pix, image.pix + size_t{image.w} * image.h * 3);
  for (size_t i = 0; i < info->bgr.size(); i += 3) std::swap(info->bgr[i], info->bgr[i + 2]);
  IMG_Free(&image);
}

static void ReadPreview(c_ModelText* text, s_BES_Info* info) {
  const std::string what(text->Word());
  if (!what.starts_with("0x")) return LoadPicture(info, what.c_str());
  FillPicture(info, static_cast<u32>(strtoul(what.c_str(), nullptr, 16)));
}

// Triangles that a line of geometry adds.
static i32 Triangles(std::string_view word, c_ModelText* text) {
  if (word == "f") {
    i32 corners = 0;
    for (; text->More(); text->Word()) corners++;
    return corners - 2;
  }
  // Builds the shape in a throwaway mesh, so the count follows the real geometry: 12 for a box, 2
  // for a plane, 120 for a ball, 0 for other words.
  c_ModelMesh mesh;
  if (word == "box") mesh.Box({1, 1, 1}, {});
  if (word == "plane") mesh.Plane(1, 1, {});
  if (word == "ball") mesh.Ball(1, {});
  return static_cast<i32>(mesh.FaceCount());
}

static bool IsModel(c_ModelText* text) { return text->NextStatement() && text->Take("bes") && text->Take("1"); }

bool BES_ReadInfo(const char* path, s_BES_Info* info) {
  std::vector<u8> bytes;
  if (!path || !FS_ReadAll(path, &bytes)) return false;
  c_ModelText text(Text(bytes));
  // A file that is no model leaves info untouched; an error further on leaves it partly filled.
  if (!IsModel(&text)) return false;
  *info = {};
  bool numbered = false;
  i32 triangles = 0;
  while (text.NextStatement()) {
    const std::string_view word = text.Word();
    if (word == "info") {
      info->text1 = text.Word();
      if (text.More()) info->text2 = text.Word();
      numbered = text.More();
      if (numbered) info->number = static_cast<i32>(text.Whole(0x7FFFFFFF));
    } else if (word == "preview") {
      ReadPreview(&text, info);
    } else {
      triangles += Triangles(word, &text);
    }
  }
  // The number on an info line wins over the count, and that line may come after the geometry, so
  // the choice waits until here.
  if (!numbered) info->number = triangles;
  return !text.Failed();
}

bool BES_LoadPreview(const char* path, u8* bgr64x64) {
  s_BES_Info info;
  if (!BES_ReadInfo(path, &info) || !info.w || !info.h) return false;
  for (u32 y = 0; y < PREVIEW; y++)
    for (u32 x = 0; x < PREVIEW; x++) {
      // Picks one source pixel for each target pixel: x 10 of 64 reads column 20 of a picture 128
      // wide and column 5 of one 32 wide.
      const size_t from = size_t{y * info.h / PREVIEW} * info.w + x * info.w / PREVIEW;
      memcpy(bgr64x64 + (y * PREVIEW + x) * 3, &info.bgr[from * 3], 3);
    }
  return true;
}

bool COM_BES_HasSomePHSdata(const char* path) {
  std::vector<u8> bytes;
  if (!path || !FS_ReadAll(path, &bytes)) return false;
  c_ModelText text(Text(bytes));
  if (!IsModel(&text)) return false;
  while (text.NextStatement())
    if (text.Take("phs")) return true;
  return false;
}
