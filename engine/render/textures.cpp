/*
 * Holds textures in a table whose index is the handle, shared by name and counted by references.
 * Load finds the file through indexes of the level's and the game's folders and reads either the
 * header or the pixels at once. From the pixels two forms are made at first use: a chain of
 * shrinking levels for the scene and one unscaled level for the screen. Whatever changes pixels
 * must call ForgetLevels, so that both forms are made anew.
 */
#include "engine/render/textures.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>

#include "engine/core/log.h"
#include "engine/files/archive.h"
#include "engine/files/images.h"
#include "engine/files/paths.h"

namespace {

constexpr const char* EXTENSIONS[] = {".dds", ".tga", ".bmp", ".jpg"};

// One spelling for comparing names: "Walls/Brick.TGA" becomes "walls\brick.tga". Only A to Z are
// lowered; null gives an empty name.
std::string Clean(const char* name) {
  std::string s = name ? name : "";
  for (char& c : s) c = c == '/' ? '\\' : c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
  return s;
}

std::string WithoutExtension(std::string s) {
  const size_t dot = s.rfind('.');
  // A dot before the last backslash belongs to a folder, so "v1.2\wall" stays whole.
  if (dot != std::string::npos && s.find('\\', dot) == std::string::npos) s.resize(dot);
  return s;
}

std::string FindPicture(const std::string& path) {
  std::vector<std::string> files;
  for (const char* extension : EXTENSIONS) files.push_back(path + extension);
  return FS_FindFirst(files);
}

// Without a backslash rfind gives npos, and npos + 1 is 0: the whole name.
std::string BareName(const std::string& path) { return path.substr(path.rfind('\\') + 1); }

u32 PowerOfTwo(u32 size, u32 largest) {
  const u32 up = std::bit_ceil(std::max(size, 1u));
  // 300 lies 44 above 256 and 212 below 512, so it becomes 256; 400 becomes 512. Halfway, as with
  // 384, the larger one wins. `largest` must itself be a power of two.
  return std::min(up - size > size - up / 2 ? up / 2 : up, largest);  // the nearer one
}

// The mean of a rectangle of pixels; holes lend no colour to what is beside them.
u32 Mean(const std::vector<u32>& pixels, u32 pitch, u32 x0, u32 x1, u32 y0, u32 y1) {
  u64 sum[4] = {}, weight = 0;
  const u32 n = (x1 - x0) * (y1 - y0);
  for (u32 y = y0; y < y1; y++)
    for (u32 x = x0; x < x1; x++) {
      const u32 p = pixels[size_t{y} * pitch + x];
      // The 1 keeps the weight above zero when all pixels are clear. An opaque red of 255 beside a
      // clear black gives red 65280 / 257 = 254, not 127, while alpha is the plain mean, 127.
      const u64 a = (p >> 24) + 1;
      weight += a;
      for (u32 i = 0; i < 3; i++) sum[i] += a * (p >> (i * 8) & 255);
      sum[3] += p >> 24;
    }
  u32 out = static_cast<u32>(sum[3] / n) << 24;
  for (u32 i = 0; i < 3; i++) out |= static_cast<u32>(sum[i] / weight) << (i * 8);
  return out;
}

struct s_Size {
  u32 w, h;
  std::vector<u32> pix;
};

// Adds two channels in one go: each has eight free bits above it, and four times 255 is 1020,
// which needs two of them. The last mask removes bits that the shift moved into the lower
// channel's gap.
u32 MeanOfFour(u32 a, u32 b, u32 c, u32 d) {
  constexpr u32 EVEN = 0xFF00FF;
  const u32 even = (a & EVEN) + (b & EVEN) + (c & EVEN) + (d & EVEN);
  const u32 odd = (a >> 8 & EVEN) + (b >> 8 & EVEN) + (c >> 8 & EVEN) + (d >> 8 & EVEN);
  return (even >> 2 & EVEN) | (odd >> 2 & EVEN) << 8;
}

s_Size Scaled(const std::vector<u32>& pixels, u32 from_w, u32 from_h, u32 w, u32 h) {
  if (w == from_w && h == from_h) return {w, h, pixels};
  s_Size size{w, h, std::vector<u32>(size_t{w} * h)};
  const bool halves = w * 2 == from_w && h * 2 == from_h;
  for (u32 y = 0; y < h; y++)
    for (u32 x = 0; x < w; x++) {
      if (halves) {
        const u32* p = &pixels[size_t{y} * 2 * from_w + size_t{x} * 2];
        const u32 a = p[0], b = p[1], c = p[from_w], d = p[from_w + 1];
        // The xor is below 1 << 24 only when the four alphas are equal. The weights then cancel
        // out, and the quick way gives just what Mean would.
        if (((a ^ b) | (a ^ c) | (a ^ d)) < 1u << 24) {  // equally dense
          size.pix[size_t{y} * w + x] = MeanOfFour(a, b, c, d);
          continue;
        }
      }
      const u32 x0 = x * from_w / w, y0 = y * from_h / h;
      // At least one pixel each way, also when enlarging; Mean would divide by zero on an empty
      // area. From 300 to 256, column 5 takes the source columns 5 and 6.
      const u32 x1 = std::max(x0 + 1, (x + 1) * from_w / w), y1 = std::max(y0 + 1, (y + 1) * from_h / h);
      size.pix[size_t{y} * w + x] = Mean(pixels, from_w, x0, x1, y0, y1);
    }
  return size;
}

// Leaves thin out when their holes are averaged in: keep them as dense as near by.
void ThickenAlpha(s_Size* size) {
  // Alpha 100 becomes 125, and from 204 on it is 255. The colour stays.
  for (u32& p : size->pix) p = (p & 0xFFFFFF) | std::min((p >> 24) * 5 / 4, 255u) << 24;
}

void AddLevel(const s_Size& size, s_TexLevels* out) {
  out->start[out->count++] = static_cast<u32>(out->pix.size());
  // One row and one column more than the size, repeating the first ones, so that blending across
  // the edge finds its neighbour without wrapping. A row is therefore w + 1 pixels long.
  for (u32 y = 0; y <= size.h; y++) {
    const auto row = size.pix.begin() + static_cast<iptr>(y % size.h * size.w);
    out->pix.insert(out->pix.end(), row, row + size.w);
    out->pix.push_back(*row);
  }
}

// Appends, so the pixels must be empty, as they are when HasPixels reads.
void PaintSquares(s_SoftTexture* t) {
  constexpr u32 SIDE = 64, SQUARE = 16;
  t->w = SIDE;
  t->h = SIDE;
  for (u32 y = 0; y < SIDE; y++)
    for (u32 x = 0; x < SIDE; x++) t->pixels.push_back((x / SQUARE + y / SQUARE) % 2 ? 0xFFFF00FF : 0xFF202020);
}

}  // namespace

// Null for 0, for handles beyond the table and for released places.
s_SoftTexture* c_TextureTable::Get(I3D_TEX t) {
  return t && t < table.size() && table[t].references ? &table[t] : nullptr;
}

// What a user map's picture will take as long as it is there. After 24 of the largest the others are less sharp, so
// that all are seen and something is left for the map's other things.
static bool TakeRoom(s_SoftTexture* t) {
  constexpr u32 SMALLEST_SIDE = 128;
  constexpr u64 STEP = 8 << 20;
  s_IMG_Info info;
  // A header that cannot be read passes here; ReadPixels then fails on the file itself and notes
  // it as broken.
  if (t->room.IsTaken() || !FS_IsForeign(t->file.c_str()) || !IMG_GetImageInfo(t->file.c_str(), &info)) return true;
  // What must stay free beside the picture: 48 MiB at its largest side, 8 MiB less for each
  // halving. Thus the sharpest size is the first to be refused as room runs out.
  u64 left = 6 * STEP;
  for (u32 side = t->largest_side; side >= SMALLEST_SIDE; side /= 2, left -= STEP) {
    // Four bytes a pixel, and a third more for the smaller levels: 1024 by 1024 takes about 5.3
    // MiB.
    const u64 bytes = u64{PowerOfTwo(info.w, side)} * PowerOfTwo(info.h, side) * 4 * 4 / 3;
    // `rest` lives for this statement only; it tests whether the reserve would fit too. The
    // picture's own room is taken below.
    if (c_FS_ForeignRoom rest; !rest.Take(bytes + left)) continue;
    if (!t->room.Take(bytes)) continue;
    t->largest_side = side;
    return true;
  }
  LG(LOG_ERROR, "'%s' is not shown: this map has too many or too large pictures", t->file);
  return false;
}

void c_TextureTable::ReadPixels(s_SoftTexture* t) {
  if (t->name == I3D_MISSING_PICTURE) return PaintSquares(t);
  u32 w = 0, h = 0;
  std::vector<u32> pixels;
  // Asks `broken` first, so that a file known to be bad takes no room.
  const bool may_read = !broken.contains(t->file) && TakeRoom(t);
  if (!may_read || !IMG_LoadARGB(t->file.c_str(), &pixels, &w, &h) || !w || !h) {
    t->w = t->h = 1;  // whatever its header says: it may be filled with grey
    t->room.Give();
    // Not read again until ForgetPixels. A lack of room is not noted, so such a picture gets
    // another try.
    if (may_read) broken.insert(t->file);
    return;
  }
  t->w = w;
  t->h = h;
  t->pixels = std::move(pixels);
  size_t holes = 0, soft = 0;
  for (u32 p : t->pixels) {
    const u32 alpha = p >> 24;
    holes += alpha < 128;
    soft += alpha > 24 && alpha < 232;
  }
  t->has_alpha = holes || soft;
  // More than a third of the pixels must be half clear: of 4096 pixels 1366 are enough, 1365 are
  // not.
  t->has_soft_alpha = soft * 3 > t->pixels.size();  // glass and smoke, not the edges of leaves
}

bool c_TextureTable::HasPixels(s_SoftTexture* t) {
  if (t->pixels.empty()) {
    // Guards what textures share while reading, such as `broken`. It does not keep two threads off
    // the same texture; SceneLevels does that with its own lock, taken before this one.
    const std::lock_guard lock(reading);
    ReadPixels(t);
  }
  return !t->pixels.empty();
}

void c_TextureTable::ForgetLevels(s_SoftTexture* t) {
  // Moved to `old` instead of freed, so references handed out by SceneLevels and ScreenLevel stay
  // valid while they are kept there.
  for (auto* levels : {&t->scene, &t->screen})
    if (*levels) old.push_back(std::move(*levels));
  t->scene_ready = nullptr;
}

// Fills released places first, so a handle can come to mean another texture after its release.
// Place 0 must be occupied beforehand, as 0 means no texture.
I3D_TEX c_TextureTable::Add(s_SoftTexture t) {
  if (free_places.empty()) {
    table.push_back(std::move(t));
    return static_cast<I3D_TEX>(table.size() - 1);
  }
  const I3D_TEX place = free_places.back();
  free_places.pop_back();
  table[place] = std::move(t);
  return place;
}

I3D_TEX c_TextureTable::Load(const char* name, bool seen) {
  // The key has no extension: "wall.tga" and "wall.bmp" are one texture, and the first one loaded
  // stays.
  const std::string key = WithoutExtension(Clean(name));
  if (key.empty()) return 0;
  if (auto found = by_name.find(key); found != by_name.end()) {
    table[found->second].references++;
    return found->second;
  }
  s_SoftTexture t;
  t.name = key;
  t.file = FindFile(name);
  if (t.file.empty() && key != I3D_MISSING_PICTURE) return 0;
  // Unless it is seen at once, the header's size will do and the pixels wait for their first use.
  // If the header cannot be read, the whole picture is tried.
  if (s_IMG_Info info; !seen && IMG_GetImageInfo(t.file.c_str(), &info)) {
    t.w = info.w;
    t.h = info.h;
  } else if (!HasPixels(&t)) {
    return 0;
  }
  // The room was reckoned for the levels alone, so they are made now, which frees the full-size
  // pixels. Moving the texture into the table leaves the levels where they are in memory, so
  // scene_ready stays right.
  if (t.room.IsTaken()) SceneLevels(&t);
  t.references = 1;
  const I3D_TEX place = Add(std::move(t));
  if (seen) fresh.push_back(place);
  by_name[key] = place;
  return place;
}

I3D_TEX c_TextureTable::Create(u32 w, u32 h) {
  if (!w || !h || w > 4096 || h > 4096) return 0;
  s_SoftTexture t;
  t.references = 1;
  t.w = w;
  t.h = h;
  // Starts as zeros, that is, clear black. What will be painted is unknown, so it counts as
  // see-through.
  t.pixels.resize(size_t{w} * h);
  t.has_alpha = true;
  t.has_soft_alpha = true;
  return Add(std::move(t));
}

void c_TextureTable::Release(I3D_TEX t) {
  s_SoftTexture* texture = Get(t);
  if (!texture || --texture->references) return;
  // The name may be missing or lead to another place; only this texture's own entry goes.
  if (const auto found = by_name.find(texture->name); found != by_name.end() && found->second == t)
    by_name.erase(found);
  // Before the reset, which would otherwise destroy levels that may still be referred to.
  ForgetLevels(texture);
  *texture = {};
  free_places.push_back(t);
}

void c_TextureTable::Changed(I3D_TEX t) {
  if (s_SoftTexture* texture = Get(t)) ForgetLevels(texture);
}

const s_TexLevels& c_TextureTable::SceneLevels(s_SoftTexture* t) {
  const std::atomic_ref ready(t->scene_ready);
  // The usual way, without a lock. The acquire pairs with the release below: who sees the pointer
  // also sees the finished levels.
  if (const s_TexLevels* made = ready.load(std::memory_order_acquire)) return *made;
  // A fixed set of locks shared out by address. Two textures may meet at one lock, which costs
  // waiting but no correctness.
  const std::lock_guard lock(making[reinterpret_cast<uptr>(t) / sizeof *t % making.size()]);
  // Another thread may have made them while this one waited.
  if (t->scene_ready) return *t->scene_ready;
  // A failed read has set the size to 1 by 1, so this is a single grey pixel. It also keeps the
  // file from being tried again.
  if (!HasPixels(t)) t->pixels.assign(size_t{t->w} * t->h, 0xFFB0B0B0);
  auto levels = std::make_unique<s_TexLevels>();
  levels->w = PowerOfTwo(t->w, t->largest_side);
  levels->h = PowerOfTwo(t->h, t->largest_side);
  levels->pix.reserve(size_t{levels->w + 1} * (levels->h + 1) * 3 / 2);
  s_Size size = Scaled(t->pixels, t->w, t->h, levels->w, levels->h);
  AddLevel(size, levels.get());
  // The shorter side stays at 1 while the longer one goes on halving: 8x2, 4x1, 2x1, 1x1.
  while ((size.w > 1 || size.h > 1) && levels->count < TEX_LEVELS) {
    size = Scaled(size.pix, size.w, size.h, std::max(size.w / 2, 1u), std::max(size.h / 2, 1u));
    // Each level is made from the thickened one before, so the gain carries on down the chain.
    if (t->has_alpha && !t->has_soft_alpha) ThickenAlpha(&size);
    AddLevel(size, levels.get());
  }
  t->scene = std::move(levels);
  // All of them together would take much more than what is shown. Braces alone would keep the memory.
  if (t->room.IsTaken()) t->pixels = std::vector<u32>();
  // Has to come last: from here on other threads use the levels without the lock.
  ready.store(t->scene.get(), std::memory_order_release);
  return *t->scene;
}

// Keeps the pixels unscaled and pads to powers of two: 300x200 lies in the corner of 512x256, with
// its last column and row repeated so that no foreign colour blends in at the edge. Takes no lock,
// unlike SceneLevels, so two threads must not ask for the same texture.
const s_TexLevels& c_TextureTable::ScreenLevel(s_SoftTexture* t) {
  if (t->screen) return *t->screen;
  if (!HasPixels(t)) t->pixels.assign(size_t{t->w} * t->h, 0xFFB0B0B0);
  auto level = std::make_unique<s_TexLevels>();
  level->w = std::bit_ceil(t->w);
  level->h = std::bit_ceil(t->h);
  level->count = 1;
  level->pix.resize(size_t{level->w + 1} * (level->h + 1));
  for (u32 y = 0; y <= level->h; y++) {
    const u32* from = t->pixels.data() + size_t{std::min(y % level->h, t->h - 1)} * t->w;
    u32* to = level->pix.data() + size_t{y} * (level->w + 1);
    memcpy(to, from, t->w * sizeof *to);
    std::fill(to + t->w, to + level->w + 1, t->w == level->w ? from[0] : from[t->w - 1]);
  }
  t->screen = std::move(level);
  return *t->screen;
}

// Compares exactly, so the name has to be in lower case, as Clean leaves it.
bool TEX_IsPicture(const std::string& file) {
  return std::ranges::any_of(EXTENSIONS, [&](const char* extension) { return file.ends_with(extension); });
}

void c_TextureTable::AddFolder(t_Index* index, const std::string& path) {
  if (path.empty()) return;
  s_BF_FindFile find;
  std::vector<std::string> foreign;  // count only where the game has none of that name
  for (const char* file = BF_FindFirstFile((path + "\\*.*").c_str(), true, &find); file;
       file = BF_FindNextFile(&find)) {
    const std::string name = Clean(file);
    if (!TEX_IsPicture(name)) continue;
    if (FS_IsForeign(file))
      foreign.push_back(name);
    else
      index->emplace(BareName(WithoutExtension(name)), name);
  }
  // emplace keeps an entry that is there, so coming second is what lets the game's own files win.
  for (const std::string& name : foreign) index->emplace(BareName(WithoutExtension(name)), name);
}

// Tries the path as given, then the bare name in the level's folders, the listed names and the
// game's folder. A path whose folder is wrong can thus still find its picture by its last part.
// The indexes are built at the first search that needs them.
std::string c_TextureTable::FindFile(const char* name) {
  const std::string path = WithoutExtension(Clean(name));
  if (path.empty()) return {};
  if (path.find('\\') != std::string::npos)
    if (const std::string file = FindPicture(path); !file.empty()) return file;
  if (!level_indexed) {
    level_indexed = true;
    // Slot 1 goes first and so wins over slot 0 where both have a name.
    AddFolder(&level_index, folder[1]);
    AddFolder(&level_index, folder[0]);
  }
  if (!game_indexed) {
    game_indexed = true;
    AddFolder(&game_index, "g");
  }
  const std::string bare = BareName(path);
  for (const t_Index* index : {&level_index, &listed, &game_index})
    if (auto found = index->find(bare); found != index->end()) return found->second;
  return path == bare ? FindPicture(path) : "";
}

void c_TextureTable::SetFolder(int slot, const char* path) {
  // Both slots share one index, so changing either has it built anew.
  folder[slot] = Clean(path);
  level_index.clear();
  level_indexed = false;
}

void c_TextureTable::ForgetNames() {
  level_index.clear();
  game_index.clear();
  // The two indexes come back by themselves at the next search; the listed names need another
  // LoadNames.
  listed.clear();
  level_indexed = false;
  game_indexed = false;
}

void c_TextureTable::LoadNames(const char* file) {
  std::vector<u8> text;
  if (!file || !FS_ReadAll(file, &text)) return;
  std::string line;
  // One step past the end stands for a line break, so a last line without one counts too.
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

// Textures keep their handles, references and any room they took; TakeRoom sees that and does not
// count them twice. Files noted as broken get another try.
void c_TextureTable::ForgetPixels() {
  ForgetNames();
  broken.clear();
  for (s_SoftTexture& t : table)
    if (!t.file.empty()) {
      t.pixels.clear();
      ForgetLevels(&t);
    }
}
