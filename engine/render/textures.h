// The renderer's texture table: finding picture files, their pixels, and what the raster needs of them.
#pragma once

#include <array>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/files/foreign_room.h"
#include "engine/files/of_files.h"
#include "engine/render/i3d_driver.h"
#include "engine/render/shapes.h"

struct s_SoftTexture {
  std::string name;  // as the caller gave it, lower case with backslashes, without extension; empty = free place
  std::string file;  // game path it came from; empty for render textures
  u32 references = 0;
  u32 w = 1, h = 1;
  u32 largest_side = 1024;  // of what the scene shows
  std::vector<u32> pixels;
  bool has_alpha = false, has_soft_alpha = false;
  std::unique_ptr<s_TexLevels> scene;   // ever smaller copies, made when first drawn
  std::unique_ptr<s_TexLevels> screen;  // the exact pixels on a canvas with sides that are powers of two
  const s_TexLevels* scene_ready = nullptr;
  c_FS_ForeignRoom room{};  // taken by a user map's picture, whose pixels are read once more where they are wanted
};

bool TEX_IsPicture(const std::string& file);  // by its extension, in small letters

class c_TextureTable {
 public:
  // A second load of a name shares the entry; 0 when there is no such picture. What is not seen yet is read later.
  I3D_TEX Load(const char* name, bool seen);
  I3D_TEX Create(u32 w, u32 h);  // empty, to be written by the caller
  void Release(I3D_TEX);
  void Changed(I3D_TEX);
  s_SoftTexture* Get(I3D_TEX);  // null for 0 and free places
  u32 Count() const { return static_cast<u32>(table.size()); }

  // These read the file when that has not been done yet.
  bool HasPixels(s_SoftTexture*);
  const s_TexLevels& SceneLevels(s_SoftTexture*);  // by any thread; afterwards the texture knows its alpha
  const s_TexLevels& ScreenLevel(s_SoftTexture*);
  std::vector<I3D_TEX> TakeFresh() { return std::exchange(fresh, {}); }  // loaded to be seen since the last call
  void DropOld() { old.clear(); }  // what was replaced is kept until then: it may still be painted

  // The file for a path or bare name with or without extension: as given, then in the level's folders, then below "g".
  std::string FindFile(const char* name);
  void SetFolder(int slot, const char* folder);  // 0 level, 1 its sub-level
  void ForgetNames();
  void LoadNames(const char* file);  // a list of paths, one a line, found by their bare names
  void ForgetPixels();               // files are read anew when next drawn

 private:
  using t_Index = std::unordered_map<std::string, std::string>;  // bare name to path
  I3D_TEX Add(s_SoftTexture);
  void ReadPixels(s_SoftTexture*);
  void ForgetLevels(s_SoftTexture*);
  void AddFolder(t_Index*, const std::string& folder);

  std::deque<s_SoftTexture> table = std::deque<s_SoftTexture>(1);  // place 0 stays free
  FS_OfFiles<std::unordered_map<std::string, I3D_TEX>> by_name;
  std::vector<I3D_TEX> free_places;
  FS_OfFiles<std::unordered_set<std::string>> broken;  // files that were told to be unreadable: not tried again
  std::string folder[2];
  t_Index level_index, game_index, listed;
  bool level_indexed = false, game_indexed = false;
  std::vector<std::unique_ptr<s_TexLevels>> old;
  std::vector<I3D_TEX> fresh;
  std::mutex reading;
  std::array<std::mutex, 16> making;  // each for every sixteenth texture
};
