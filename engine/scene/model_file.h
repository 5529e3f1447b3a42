// Model files (".bes"): loading, their information and their cameras.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/math.h"
#include "base/types.h"
#include "engine/files/foreign_room.h"

class c_FaceTree;
class I3D_obj;
struct c_cface;
struct I3D_CameraProp;
struct I3D_mesh;
struct c_ISKE;
struct s_BF_File;
struct s_I3D_Material;
struct s_NOD;

// Flags of BES_Load; other bits change nothing.
enum e_BES_LoadFlag : u32 { BES_LOAD_SKELETON = 0x18 };

struct s_BES_LadderDef {
  float height = 0;  // 0 = no ladder
  bool top_exit = false;
};

struct s_BES_BarrierDef {
  u32 type[2] = {0, 0};
  float width = 0, depth = 0;  // width 0 = no barrier
};

// What a model file says of a node beyond the node's own fields. Shared by all instances.
struct s_BES_NodExtra {
  std::vector<std::pair<std::string, std::string>> props;
  s_BES_LadderDef ladder;
  s_BES_BarrierDef barrier;
  u32 fragments = 0;      // parent of glass fragments: their number n ...
  std::vector<u8> touch;  // ... n x n, 1 where fragment i touches fragment j
  std::vector<u8> held;   // ... n, 1 where the frame holds the fragment
};

// What all instances of one load share.
struct s_BES_Model {
  std::string path;        // as given to BES_Load, without extension: also the name of the model's script
  u32 script = 0;          // compiled script, 0 until BES_Load_Script
  c_ISKE* iske = nullptr;  // the model's skeleton, owned
  std::vector<std::unique_ptr<I3D_mesh>> meshes;
  std::vector<std::unique_ptr<s_I3D_Material>> materials;
  std::vector<u32> textures;      // loaded for the materials, given back with the model
  std::vector<I3D_obj*> objects;  // templates of the renderer objects, owned
  std::vector<std::unique_ptr<s_BES_NodExtra>> extras;
  u32 bytes_each = 0;       // about what one more of it in a scene takes
  c_FS_ForeignRoom room{};  // that a user map's model has taken
  // Search trees over the hit faces of large meshes, made when a line first looks for them.
  std::unordered_map<const std::vector<c_cface>*, std::unique_ptr<c_FaceTree>> trees;

  s_BES_Model();
  ~s_BES_Model();
  s_BES_Model(const s_BES_Model&) = delete;
  s_BES_Model& operator=(const s_BES_Model&) = delete;
};

struct s_BES_Info {
  std::string text1, text2;
  i32 number = 0;
  u32 w = 0, h = 0;
  std::vector<u8> bgr;  // preview, blue first, rows top to bottom
};

struct s_BES_memory_buffer {
  char name[256] = {};
  u32 size = 0;
  std::vector<u8> bytes;
};

// The root of a new model, or null after one logged error. Always reads the file anew; release it with BES_ReleaseNOD,
// duplicates live on.
s_NOD* BES_Load(const char* path, u32 flags);
s_NOD* BES_LoadPlaceholder(const char* path);  // a marked box in place of a model that can't be loaded
s_NOD* BES_Load_from_memory_buffer(const s_BES_memory_buffer*);
bool BES_READ_into_memory_buffer(s_BF_File*, s_BES_memory_buffer*);  // the rest of an open file; true = ok
u32 BES_Load_Script(const char* script_name);                        // "<name>.scr", handle or 0
bool BES_ReadInfo(const char* path, s_BES_Info*);                    // true = ok
bool BES_LoadPreview(const char* path, u8* bgr64x64);  // 12288 bytes, blue first, rows top to bottom; false = none
bool COM_BES_HasSomePHSdata(const char* path);         // true when any node has a physics set-up
c_ISKE* BES_GetFirst_ISKE(s_NOD*);                     // the model's skeleton or null
const char* BES_NOD_GetProp(const s_NOD*, const char* key);  // free property of the model file, null when absent

// Cameras of the last model loaded after BES_CAM_Init.
void BES_CAM_Init();
void BES_CAM_Release();
int BES_CAM_GetNumber();
void BES_CAM_Sort();                                  // by name
bool BES_CAM_SetI3D_cam(int i, I3D_CameraProp* out);  // false = no such camera
const char* BES_CAM_GetName(int i);
