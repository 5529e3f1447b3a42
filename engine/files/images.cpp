/*
 * Turns picture files into 32-bit pixel words and hands them on as words, as packed RGB bytes or
 * as a drawing. Load reads the whole file, Read picks the decoder by the first bytes, and the
 * decoder fills an s_Picture: first the size through SetSize, then the pixels. With only_info it
 * stops after the header, which lets IMG_GetImageInfo and the limit for foreign files work without
 * decoding. Before pixel memory is taken, the bytes left are compared with what the size needs.
 */
#include "engine/files/images.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/bytes.h"
#include "engine/core/log.h"
#include "engine/desktop/pictures.h"
#include "engine/files/archive.h"
#include "engine/files/paths.h"

namespace {

constexpr u32 MAX_SIDE = 16384;

struct s_Picture {
  s_IMG_Info info;
  std::vector<u32> pixels;  // 0xAARRGGBB, rows top down
};

u32 Pack(u32 r, u32 g, u32 b, u32 a) { return a << 24 | r << 16 | g << 8 | b; }
// Repeats the top bits in the low ones, so that 31 becomes 248 | 7 = 255 and 0 stays 0.
u32 Widen5(u32 v) { return v << 3 | v >> 2; }
u32 Widen6(u32 v) { return v << 2 | v >> 4; }

// One colour channel of a pixel word, by its mask, as 8 bits.
struct s_Channel {
  u32 mask = 0;
  u32 shift = 0;
  explicit s_Channel(u32 m) : mask(m), shift(m ? static_cast<u32>(std::countr_zero(m)) : 0) {}
  u32 Get(u32 word, u32 otherwise) const {
    if (!mask) return otherwise;
    // Scales by the largest value the mask can hold, so a full channel becomes 255 at any width:
    // 16 in five bits gives 16 * 255 / 31 = 131.
    return static_cast<u32>(u64{(word & mask) >> shift} * 255 / (mask >> shift));
  }
};

struct s_Masks {
  s_Channel r, g, b, a;
  u32 ToArgb(u32 word) const { return Pack(r.Get(word, 0), g.Get(word, 0), b.Get(word, 0), a.Get(word, 255)); }
};

// Takes 1 to 4 bytes; the ones not read stay zero, so a 24-bit pixel gives a word with an empty
// top byte.
u32 ReadWord(s_ByteReader& in, u32 bytes) {
  u32 word = 0;
  in.Block(&word, bytes);
  return word;
}

s_Masks MasksOf(u32 bits, bool alpha) {
  if (bits == 16) return {s_Channel(0x7C00), s_Channel(0x3E0), s_Channel(0x1F), s_Channel(0)};
  return {s_Channel(0xFF0000), s_Channel(0xFF00), s_Channel(0xFF), s_Channel(alpha ? 0xFF000000 : 0)};
}

// The decoders all pass their size through here. The limit keeps w * h at or below 2^28, so pixel
// indexes fit u32, and ruling out zero lets FlipRows take h - 1.
bool SetSize(s_Picture* picture, u32 w, u32 h) {
  if (w == 0 || h == 0 || w > MAX_SIDE || h > MAX_SIDE) return false;
  picture->info.w = w;
  picture->info.h = h;
  picture->info.mips = 1;
  return true;
}

void FlipRows(s_Picture* picture) {
  const size_t w = picture->info.w;
  for (size_t top = 0, low = picture->info.h - 1; top < low; top++, low--)
    std::swap_ranges(picture->pixels.begin() + static_cast<ptrdiff_t>(top * w),
                     picture->pixels.begin() + static_cast<ptrdiff_t>((top + 1) * w),
                     picture->pixels.begin() + static_cast<ptrdiff_t>(low * w));
}

// ---- tga

struct s_TgaHead {
  u8 id_length = 0, has_palette = 0, type = 0;
  u16 palette_first = 0, palette_count = 0;
  u8 palette_bits = 0;
  u16 x = 0, y = 0, w = 0, h = 0;
  u8 bits = 0, descriptor = 0;
};

s_TgaHead ReadTgaHead(s_ByteReader& in) {
  s_TgaHead head;
  in.Value(head.id_length);
  in.Value(head.has_palette);
  in.Value(head.type);
  in.Value(head.palette_first);
  in.Value(head.palette_count);
  in.Value(head.palette_bits);
  in.Value(head.x);
  in.Value(head.y);
  in.Value(head.w);
  in.Value(head.h);
  in.Value(head.bits);
  in.Value(head.descriptor);
  return head;
}

enum : u8 { TGA_PALETTE = 1, TGA_COLOUR = 2, TGA_GREY = 3, TGA_RUNS = 8 };

// A tga has no signature, so this check must turn away whatever else Read sends to ReadTga. Type
// 10 is 2 with the run bit 8 and passes as colour.
bool IsKnown(const s_TgaHead& head) {
  const int kind = head.type & ~TGA_RUNS;
  if (kind == TGA_COLOUR) return head.bits == 16 || head.bits == 24 || head.bits == 32;
  return (kind == TGA_GREY || (kind == TGA_PALETTE && head.has_palette)) && head.bits == 8;
}

bool ReadTga(s_ByteReader& in, bool only_info, s_Picture* out) {
  const s_TgaHead head = ReadTgaHead(in);
  if (in.failed || !IsKnown(head) || !SetSize(out, head.w, head.h)) return false;
  if (only_info) return true;
  in.Skip(head.id_length);
  std::vector<u32> palette(256, 0xFF000000);
  const u32 entry_bits = head.palette_bits == 15 ? 16 : head.palette_bits;
  if (head.has_palette && entry_bits != 16 && entry_bits != 24 && entry_bits != 32) return false;
  const s_Masks palette_masks = MasksOf(entry_bits, entry_bits == 32);
  for (u32 i = 0; head.has_palette && i < head.palette_count && !in.failed; i++) {
    const u32 colour = palette_masks.ToArgb(ReadWord(in, entry_bits / 8));
    // Entries past 255 are still read, so that the reader arrives at the pixels, but dropped:
    // first 250 and count 10 fill 250 to 255 and pass over four.
    if (head.palette_first + i < palette.size()) palette[head.palette_first + i] = colour;
  }

  const int kind = head.type & ~TGA_RUNS;
  const u32 bytes = head.bits / 8u;
  const s_Masks masks = MasksOf(head.bits, head.bits == 32 && (head.descriptor & 0xF) != 0);
  const auto read_pixel = [&] {
    const u32 word = ReadWord(in, bytes);
    if (kind == TGA_GREY) return Pack(word, word, word, 255);
    return kind == TGA_PALETTE ? palette[word] : masks.ToArgb(word);
  };
  const u64 count = u64{head.w} * head.h;
  // A run packet gives at most 128 pixels and takes more than one byte, so this bound refuses no
  // whole file, yet stops a short one with a huge size before memory is reserved.
  const u64 most_per_byte = head.type & TGA_RUNS ? 128 : 1;
  if (count > in.Left() * most_per_byte) return false;
  out->pixels.reserve(count);
  while (out->pixels.size() < count && !in.failed) {
    const u8 run = head.type & TGA_RUNS ? in.U8() : 0;
    // The low seven bits hold the length less one: 0x83 repeats one pixel 4 times, 0x03 is
    // followed by 4 separate ones. A packet that runs past the last pixel is cut.
    const size_t length = std::min<u64>((run & 0x7F) + 1u, count - out->pixels.size());
    if (run & 0x80)
      out->pixels.insert(out->pixels.end(), length, read_pixel());
    else
      for (size_t i = 0; i < length; i++) out->pixels.push_back(read_pixel());
  }
  if (in.failed) return false;
  // Bit 0x20 marks rows stored top down; without it they start at the bottom.
  if (!(head.descriptor & 0x20)) FlipRows(out);
  return true;
}

// ---- bmp

// Each row is filled up to whole words.
bool ReadBmpRows(s_ByteReader& in, u32 bits, const s_Masks& masks, const u32 palette[256], s_Picture* out) {
  // Three pixels of 24 bits are 72 bits: (72 + 31) / 32 * 4 = 12 bytes, 9 used and 3 filling.
  const u64 row_size = (u64{out->info.w} * bits + 31) / 32 * 4;
  if (in.failed || row_size * out->info.h > in.Left()) return false;
  out->pixels.reserve(u64{out->info.w} * out->info.h);
  for (u32 y = 0; y < out->info.h; y++) {
    const size_t next_row = in.position + row_size;
    for (u32 x = 0; x < out->info.w; x++) {
      const u32 word = ReadWord(in, bits / 8);
      out->pixels.push_back(bits == 8 ? palette[word] : masks.ToArgb(word));
    }
    in.position = next_row;
  }
  return true;
}

bool ReadBmp(s_ByteReader& in, bool only_info, s_Picture* out) {
  in.Skip(10);
  const u32 data_at = in.U32();
  const size_t head_at = in.position;
  const u32 head_size = in.U32();
  const i32 w = in.I32();
  const i32 h = in.I32();
  in.Skip(2);
  const u32 bits = in.U16();
  const u32 compression = in.U32();
  in.Skip(12);
  const u32 colours = in.U32();
  in.Skip(4);
  constexpr u32 PLAIN = 0, BY_MASKS = 3;
  const bool known = bits == 8 || bits == 16 || bits == 24 || bits == 32;
  // INT32_MIN has no positive counterpart, so it is refused before the sign is turned; a height of
  // 0 is left to SetSize.
  if (in.failed || w <= 0 || h == INT32_MIN || !known || (compression != PLAIN && compression != BY_MASKS))
    return false;
  if (!SetSize(out, static_cast<u32>(w), static_cast<u32>(h < 0 ? -h : h))) return false;
  if (only_info) return true;

  s_Masks masks = MasksOf(bits, false);
  // The masks stand right behind the first 40 header bytes, where the reader is now. A header of
  // 56 bytes or more has the alpha mask as well.
  if (compression == BY_MASKS) {
    const u32 r = in.U32(), g = in.U32(), b = in.U32();
    masks = {s_Channel(r), s_Channel(g), s_Channel(b), s_Channel(head_size >= 56 ? in.U32() : 0)};
  }
  u32 palette[256] = {};
  if (bits == 8) {
    in.position = head_at;
    in.Skip(head_size);
    // A count of 0 means the full 256. The fourth byte of an entry is no alpha, hence the forced
    // opacity.
    for (u32 i = 0; i < (colours ? std::min(colours, 256u) : 256u); i++) palette[i] = in.U32() | 0xFF000000;
  }
  in.position = 0;
  in.Skip(data_at);
  if (!ReadBmpRows(in, bits, masks, palette, out)) return false;
  if (h > 0) FlipRows(out);
  return true;
}

// ---- dds

constexpr u32 FourLetters(const char (&text)[5]) {
  return static_cast<u32>(text[0]) | static_cast<u32>(text[1]) << 8 | static_cast<u32>(text[2]) << 16 |
         static_cast<u32>(text[3]) << 24;
}

// Compressed kind 1 to 5, 0 for others.
u32 BlockKind(u32 code) {
  // The first three letters must match and the last be 1 to 5: in "DXT3" the top byte is '3',
  // which gives 3.
  constexpr u32 FIRST = FourLetters("DXT1");
  return code >= FIRST && code <= FourLetters("DXT5") && ((code ^ FIRST) & 0xFFFFFF) == 0 ? (code >> 24) - '0' : 0;
}

// Colours of a 4 x 4 block; three colours and "nothing" when the first end is not the larger one.
void ReadColourBlock(s_ByteReader& in, bool may_be_clear, u32 out[16]) {
  const u32 ends[2] = {in.U16(), in.U16()};
  u32 rgb[4][3];
  for (int end = 0; end < 2; end++) {
    rgb[end][0] = Widen5(ends[end] >> 11);
    rgb[end][1] = Widen6(ends[end] >> 5 & 0x3F);
    rgb[end][2] = Widen5(ends[end] & 0x1F);
  }
  // The order of the raw 16-bit ends selects the mode. Channel ends of 0 and 255 give 85 and 170
  // between them with four colours, but 127 and 0 with three.
  const bool clear = may_be_clear && ends[0] <= ends[1];
  for (int c = 0; c < 3; c++) {
    rgb[2][c] = clear ? (rgb[0][c] + rgb[1][c]) / 2 : (2 * rgb[0][c] + rgb[1][c]) / 3;
    rgb[3][c] = clear ? 0 : (rgb[0][c] + 2 * rgb[1][c]) / 3;
  }
  const u32 chosen = in.U32();
  for (int i = 0; i < 16; i++) {
    const u32 n = chosen >> (2 * i) & 3;
    out[i] = Pack(rgb[n][0], rgb[n][1], rgb[n][2], clear && n == 3 ? 0 : 255);
  }
}

void ReadPlainAlpha(s_ByteReader& in, u32 out[16]) {
  const u64 bits = in.U64();
  // Multiplying by 17 spreads 0 to 15 over 0 to 255: 8 gives 136.
  for (int i = 0; i < 16; i++) out[i] = static_cast<u32>(bits >> (4 * i) & 0xF) * 17;
}

void ReadBlendedAlpha(s_ByteReader& in, u32 out[16]) {
  const u64 block = in.U64();
  const u32 a = block & 0xFF, b = block >> 8 & 0xFF;
  u32 alpha[8] = {a, b, 0, 0, 0, 0, 0, 255};
  // With a > b six values lie between the ends, otherwise four, and entries 6 and 7 stay 0 and
  // 255. For a = 0 and b = 255, alpha[2] is 255 / 5 = 51.
  const u32 steps = a > b ? 7 : 5;
  for (u32 i = 1; i < steps; i++) alpha[i + 1] = ((steps - i) * a + i * b) / steps;
  for (int i = 0; i < 16; i++) out[i] = alpha[block >> (16 + 3 * i) & 7];
}

bool ReadBlocks(s_ByteReader& in, u32 kind, s_Picture* out) {
  const u32 w = out->info.w, h = out->info.h;
  // Sides are rounded up to whole blocks: 5 x 5 takes four, and pixels beyond the edge are read
  // but not stored. Smaller mips behind these blocks are left unread.
  const u64 blocks = u64{(w + 3) / 4} * ((h + 3) / 4);
  if (blocks * (kind == 1 ? 8 : 16) > in.Left()) return false;
  out->pixels.resize(u64{w} * h);
  for (u32 top = 0; top < h; top += 4) {
    for (u32 left = 0; left < w; left += 4) {
      u32 colour[16], alpha[16];
      // The alpha half stands before the colours in the file, so this order must stay. Kinds 2 and
      // 4 are laid out like 3 and 5.
      if (kind == 2 || kind == 3) ReadPlainAlpha(in, alpha);
      if (kind >= 4) ReadBlendedAlpha(in, alpha);
      ReadColourBlock(in, kind == 1, colour);
      for (u32 i = 0; i < 16; i++) {
        const u32 x = left + i % 4, y = top + i / 4;
        if (x < w && y < h) out->pixels[y * w + x] = kind == 1 ? colour[i] : (colour[i] & 0xFFFFFF) | alpha[i] << 24;
      }
    }
  }
  return true;
}

bool ReadDds(s_ByteReader& in, bool only_info, s_Picture* out) {
  in.Skip(12);
  const u32 h = in.U32();
  const u32 w = in.U32();
  in.Skip(8);
  const u32 mips = in.U32();
  in.Skip(11 * 4 + 4);
  const u32 flags = in.U32();
  const u32 kind = BlockKind(in.U32());
  const u32 bits = in.U32();
  const u32 r = in.U32(), g = in.U32(), b = in.U32(), a = in.U32();
  in.Skip(5 * 4);
  constexpr u32 HAS_CODE = 4, HAS_ALPHA = 1 | 2, IS_GREY = 0x20000;  // 2: and no colours
  const bool compressed = flags & HAS_CODE;
  if (in.failed || !SetSize(out, w, h)) return false;
  if (compressed ? kind == 0 : bits != 8 && bits != 16 && bits != 24 && bits != 32) return false;
  out->info.mips = std::max(mips, 1u);
  out->info.format = compressed ? 1u << (kind - 1) : 0;
  if (only_info) return true;
  if (compressed) return ReadBlocks(in, kind, out);
  const u64 count = u64{w} * h;
  if (count * (bits / 8) > in.Left()) return false;
  const bool grey = flags & IS_GREY;
  // A grey picture uses the red mask for all three colours.
  const s_Masks masks = {s_Channel(r), s_Channel(grey ? r : g), s_Channel(grey ? r : b),
                         s_Channel(flags & HAS_ALPHA ? a : 0)};
  out->pixels.reserve(count);
  for (u64 i = 0; i < count; i++) out->pixels.push_back(masks.ToArgb(ReadWord(in, bits / 8)));
  return true;
}

bool Read(const std::vector<u8>& bytes, bool only_info, s_Picture* out) {
  s_ByteReader in(bytes);
  if (bytes.size() > 2 && bytes[0] == 'B' && bytes[1] == 'M') return ReadBmp(in, only_info, out);
  if (bytes.size() > 4 && memcmp(bytes.data(), "DDS ", 4) == 0) return ReadDds(in, only_info, out);
  return ReadTga(in, only_info, out);
}

// Asks the header before anything is decoded. An unreadable header gives false, so that Load goes
// on to its own checks.
bool IsTooLarge(const char* file) {
  s_IMG_Info info;
  return FS_IsForeign(file) && IMG_GetImageInfo(file, &info) && u64{info.w} * info.h > IMG_MOST_FOREIGN_PIXELS;
}

bool Load(const char* file, s_Picture* out) {
  std::vector<u8> bytes;
  if (IsTooLarge(file)) {
    LG(LOG_ERROR, "'%s' is too large for a user map's picture: %u pixels are the most", file, IMG_MOST_FOREIGN_PIXELS);
    return false;
  }
  if (!FS_ReadAll(file, &bytes)) return false;
  if (Read(bytes, false, out)) return true;
  LG(LOG_ERROR, "'%s' is no whole picture", file);
  return false;
}

}  // namespace

bool IMG_LoadARGB(const char* file, std::vector<u32>* out, u32* w, u32* h) {
  s_Picture picture;
  if (!Load(file, &picture)) return false;
  *out = std::move(picture.pixels);
  *w = picture.info.w;
  *h = picture.info.h;
  return true;
}

bool IMG_LoadImage(const char* file, s_IMG* out) {
  s_Picture picture;
  if (!Load(file, &picture)) return false;
  out->w = picture.info.w;
  out->h = picture.info.h;
  out->pix = static_cast<u8*>(malloc(picture.pixels.size() * 3));
  u8* to = out->pix;
  for (const u32 colour : picture.pixels) {
    *to++ = static_cast<u8>(colour >> 16);
    *to++ = static_cast<u8>(colour >> 8);
    *to++ = static_cast<u8>(colour);
  }
  return true;
}

void IMG_Free(s_IMG* image) {
  free(image->pix);
  *image = {};
}

bool IMG_GetImageInfo(const char* file, s_IMG_Info* out) {
  s_BF_File* const opened = BF_FileOpen(file);
  if (!opened) return false;
  // 128 bytes hold the whole dds header with its signature, the longest that a decoder reads
  // before only_info stops it; a bmp needs 54 and a tga 18. A shorter file is cut to what was
  // read.
  std::vector<u8> head(128);
  head.resize(BF_FileRead(opened, head.data(), static_cast<u32>(head.size())));
  BF_FileClose(opened);
  s_Picture picture;
  if (!Read(head, true, &picture)) return false;
  *out = picture.info;
  return true;
}

void COM_DrawImageHDC(s_DC* dc, const char* file, int x, int y) {
  s_Picture picture;
  if (!dc || !Load(file, &picture)) return;
  const u32 w = picture.info.w, h = picture.info.h;
  // Rows are filled up to a multiple of four bytes. Of each word the three low bytes are copied,
  // which lie in memory as blue, green, red on a little-endian machine.
  const size_t pitch = (size_t{w} * 3 + 3) / 4 * 4;
  std::vector<u8> rows(pitch * h);
  for (u32 row = 0; row < h; row++)
    for (u32 column = 0; column < w; column++)
      memcpy(&rows[row * pitch + column * 3], &picture.pixels[row * w + column], 3);
  StretchDIBits(dc, x, y, static_cast<int>(w), static_cast<int>(h), rows.data(), static_cast<int>(w),
                static_cast<int>(h), 1);
}
