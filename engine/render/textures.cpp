#include "engine/render/textures.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "engine/files/archive.h"
#include "engine/files/images.h"
#include "engine/files/paths.h"

namespace {

constexpr const char* k_extensions[] = {".dds", ".tga", ".bmp", ".jpg"};
constexpr u32 k_largest_side = 1024;  // of what the scene shows

std::string Clean(const char* name) {
  std::string s = name ? name : "";
  for (char& c : s) c = c == '/' ? '\\' : c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
  return s;
}

std::string WithoutExtension(std::string s) {
  const size_t dot = s.rfind('.');
  if (dot != std::string::npos && s.find('\\', dot) == std::string::npos) s.resize(dot);
  return s;
}

std::string BareName(const std::string& path) { return path.substr(path.rfind('\\') + 1); }

u32 PowerOfTwo(u32 size, u32 largest) {
  const u32 up = std::bit_ceil(std::max(size, 1u));
  return std::min(up - size > size - up / 2 ? up / 2 : up, largest);  // the nearer one
}

void AddLastColumn(s_TexLevel* level) {
  const u32 w = level->w;
  for (u32 y = level->h; y-- > 0;) {
    u32* from = level->pix.data() + size_t{y} * w;
    u32* to = level->pix.data() + size_t{y} * (w + 1);
    memmove(to, from, w * sizeof *to);
    to[w] = to[0];
  }
}

// The mean of a rectangle of pixels; holes lend no colour to what is beside them.
u32 Mean(const std::vector<u32>& pixels, u32 pitch, u32 x0, u32 x1, u32 y0, u32 y1) {
  u64 sum[4] = {}, weight = 0;
  const u32 n = (x1 - x0) * (y1 - y0);
  for (u32 y = y0; y < y1; y++)
    for (u32 x = x0; x < x1; x++) {
      const u32 p = pixels[size_t{y} * pitch + x];
      const u64 a = (p >> 24) + 1;
      weight += a;
      for (u32 i = 0; i < 3; i++) sum[i] += a * (p >> (i * 8) & 255);
      sum[3] += p >> 24;
    }
  u32 out = static_cast<u32>(sum[3] / n) << 24;
  for (u32 i = 0; i < 3; i++) out |= static_cast<u32>(sum[i] / weight) << (i * 8);
  return out;
}

s_TexLevel Scaled(const std::vector<u32>& pixels, u32 from_w, u32 from_h, u32 w, u32 h) {
  s_TexLevel level{w, h, std::vector<u32>(size_t{w + 1} * h)};
  for (u32 y = 0; y < h; y++)
    for (u32 x = 0; x < w; x++) {
      const u32 x0 = x * from_w / w, y0 = y * from_h / h;
      const u32 x1 = std::max(x0 + 1, (x + 1) * from_w / w), y1 = std::max(y0 + 1, (y + 1) * from_h / h);
      level.pix[size_t{y} * w + x] = Mean(pixels, from_w, x0, x1, y0, y1);
    }
  return level;
}

// Leaves thin out when their holes are averaged in: keep them as dense as near by.
void ThickenAlpha(s_TexLevel* level) {
  for (u32& p : level->pix) p = (p & 0xFFFFFF) | std::min((p >> 24) * 5 / 4, 255u) << 24;
}

}  // namespace

s_SoftTexture* c_TextureTable::Get(I3D_TEX t) {
  return t && t < table.size() && table[t].references ? &table[t] : nullptr;
}

void c_TextureTable::ReadPixels(s_SoftTexture* t) {
  t->scene.clear();
  t->screen.clear();
  u32 w = 0, h = 0;
  std::vector<u32> pixels;
  if (broken.contains(t->file)) return;
  if (!IMG_LoadARGB(t->file.c_str(), &pixels, &w, &h) || !w || !h) {
    broken.insert(t->file);
    return;
  }
  t->w = w, t->h = h;
  t->pixels = std::move(pixels);
  size_t holes = 0, soft = 0;
  for (u32 p : t->pixels) {
    const u32 alpha = p >> 24;
    holes += alpha < 128;
    soft += alpha > 24 && alpha < 232;
  }
  t->has_alpha = holes || soft;
  t->has_soft_alpha = soft * 3 > t->pixels.size();  // glass and smoke, not the edges of leaves
}

int c_TextureTable::HasPixels(s_SoftTexture* t) {
  if (t->pixels.empty()) ReadPixels(t);
  return !t->pixels.empty();
}

I3D_TEX c_TextureTable::Load(const char* name, int seen) {
  const std::string key = WithoutExtension(Clean(name));
  if (key.empty()) return 0;
  if (auto found = by_name.find(key); found != by_name.end()) {
    table[found->second].references++;
    return found->second;
  }
  s_SoftTexture t;
  t.name = key;
  t.file = FindFile(name);
  if (t.file.empty()) return 0;
  if (s_IMG_Info info; !seen && IMG_GetImageInfo(t.file.c_str(), &info))
    t.w = info.w, t.h = info.h;
  else if (!HasPixels(&t))
    return 0;
  t.references = 1;
  I3D_TEX place = static_cast<I3D_TEX>(table.size());
  if (free_places.empty())
    table.push_back(std::move(t));
  else
    place = free_places.back(), free_places.pop_back(), table[place] = std::move(t);
  return by_name[key] = place;
}

I3D_TEX c_TextureTable::Create(u32 w, u32 h) {
  if (!w || !h || w > 4096 || h > 4096) return 0;
  s_SoftTexture t;
  t.references = 1;
  t.w = w, t.h = h;
  t.pixels.resize(size_t{w} * h);
  t.has_alpha = t.has_soft_alpha = 1;
  if (free_places.empty()) return table.push_back(std::move(t)), static_cast<I3D_TEX>(table.size() - 1);
  const I3D_TEX place = free_places.back();
  free_places.pop_back();
  table[place] = std::move(t);
  return place;
}

void c_TextureTable::Release(I3D_TEX t) {
  s_SoftTexture* texture = Get(t);
  if (!texture || --texture->references) return;
  if (!texture->name.empty()) by_name.erase(texture->name);
  *texture = {};
  free_places.push_back(t);
}

void c_TextureTable::Changed(I3D_TEX t) {
  if (s_SoftTexture* texture = Get(t)) texture->scene.clear(), texture->screen.clear();
}

const std::vector<s_TexLevel>& c_TextureTable::SceneLevels(s_SoftTexture* t) {
  if (!t->scene.empty()) return t->scene;
  if (!HasPixels(t)) t->pixels.assign(size_t{t->w} * t->h, 0xFFB0B0B0);
  u32 w = PowerOfTwo(t->w, k_largest_side), h = PowerOfTwo(t->h, k_largest_side);
  t->scene.push_back(Scaled(t->pixels, t->w, t->h, w, h));
  while (w > 1 || h > 1) {
    const s_TexLevel& last = t->scene.back();
    const u32 next_w = std::max(w / 2, 1u), next_h = std::max(h / 2, 1u);
    s_TexLevel level = Scaled(last.pix, w, h, next_w, next_h);
    if (t->has_alpha && !t->has_soft_alpha) ThickenAlpha(&level);
    t->scene.push_back(std::move(level));
    w = next_w, h = next_h;
  }
  for (s_TexLevel& level : t->scene) AddLastColumn(&level);
  return t->scene;
}

const s_TexLevel& c_TextureTable::ScreenLevel(s_SoftTexture* t) {
  if (!t->screen.empty()) return t->screen[0];
  if (!HasPixels(t)) t->pixels.assign(size_t{t->w} * t->h, 0xFFB0B0B0);
  s_TexLevel level;
  level.w = std::bit_ceil(t->w), level.h = std::bit_ceil(t->h);
  level.pix.resize(size_t{level.w + 1} * level.h);
  for (u32 y = 0; y < level.h; y++) {
    const u32* from = t->pixels.data() + size_t{std::min(y, t->h - 1)} * t->w;
    u32* to = level.pix.data() + size_t{y} * (level.w + 1);
    memcpy(to, from, t->w * sizeof *to);
    std::fill(to + t->w, to + level.w + 1, t->w == level.w ? from[0] : from[t->w - 1]);
  }
  t->screen.push_back(std::move(level));
  return t->screen[0];
}

void c_TextureTable::AddFolder(t_Index* index, const std::string& path) {
  if (path.empty()) return;
  s_BF_FindFile find;
  for (const char* file = BF_FindFirstFile((path + "\\*.*").c_str(), 1, &find); file; file = BF_FindNextFile(&find)) {
    const std::string name = Clean(file);
    for (const char* extension : k_extensions)
      if (name.ends_with(extension)) index->emplace(BareName(WithoutExtension(name)), name);
  }
}

std::string c_TextureTable::FindFile(const char* name) {
  const std::string path = WithoutExtension(Clean(name));
  if (path.empty()) return {};
  if (path.find('\\') != std::string::npos)
    for (const char* extension : k_extensions)
      if (BF_FileExist((path + extension).c_str())) return path + extension;
  if (!level_indexed) {
    level_indexed = 1;
    AddFolder(&level_index, folder[1]);
    AddFolder(&level_index, folder[0]);
  }
  if (!game_indexed) game_indexed = 1, AddFolder(&game_index, "g");
  const std::string bare = BareName(path);
  for (const t_Index* index : {&level_index, &listed, &game_index})
    if (auto found = index->find(bare); found != index->end()) return found->second;
  if (path == bare)
    for (const char* extension : k_extensions)
      if (BF_FileExist((path + extension).c_str())) return path + extension;
  return {};
}

void c_TextureTable::SetFolder(int slot, const char* path) {
  folder[slot] = Clean(path);
  level_index.clear();
  level_indexed = 0;
}

void c_TextureTable::ForgetNames() {
  level_index.clear();
  game_index.clear();
  listed.clear();
  level_indexed = game_indexed = 0;
}

void c_TextureTable::LoadNames(const char* file) {
  std::vector<u8> text;
  if (!file || !FS_ReadAll(file, &text)) return;
  std::string line;
  for (size_t i = 0; i <= text.size(); i++) {
    const char c = i < text.size() ? static_cast<char>(text[i]) : '\n';
    if (c != '\n' && c != '\r') {
      line += c;
      continue;
    }
    const std::string path = Clean(line.c_str());
    if (BF_FileExist(path.c_str())) listed.emplace(BareName(WithoutExtension(path)), path);
    line.clear();
  }
}

void c_TextureTable::ForgetPixels() {
  ForgetNames();
  broken.clear();
  for (s_SoftTexture& t : table)
    if (!t.file.empty()) t.pixels.clear(), t.scene.clear(), t.screen.clear();
}
