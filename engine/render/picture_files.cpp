/*
 * Encodes pixels as whole png, bmp or jpg files in memory, and PIC_Save picks one by extension and
 * writes it to disk. For png, rows become differences between neighbours, Deflate packs them
 * through c_BitWriter, and PutChunk adds length and checksum. For jpg, each 8 by 8 block goes
 * plane by plane through Plane and ToFrequencies into c_JpgWriter, which rounds and codes it. The
 * two bit writers fill bytes from opposite ends. Each appends to its caller's byte list, so it
 * must be flushed before the caller adds bytes after its data.
 */
#include "engine/render/picture_files.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>

#include "base/bytes.h"
#include "engine/files/folders.h"
#include "engine/files/safe_file.h"

namespace {

// --- png: rows with a filter byte, packed with fixed codes ---

class c_BitWriter {  // lowest bit first
 public:
  explicit c_BitWriter(std::vector<u8>* to) : out(to) {}
  void Put(u32 value, u32 bits) {
    // Fewer than 8 bits are left over between calls, so 32 more always fit. The value is not
    // masked: bits above `bits` would damage what follows.
    held |= u64{value} << count;
    for (count += bits; count >= 8; count -= 8, held >>= 8) out->push_back(static_cast<u8>(held));
  }
  // The code 0000001 of 7 bits is turned into 1000000, so that Put, which starts at the lowest
  // bit, sends its highest bit first.
  void PutCode(u32 code, u32 bits) {  // codes go highest bit first
    u32 turned = 0;
    for (u32 i = 0; i < bits; i++) turned |= (code >> i & 1) << (bits - 1 - i);
    Put(turned, bits);
  }
  void Flush() {
    if (count) Put(0, 8 - count);
  }

 private:
  std::vector<u8>* out;
  u64 held = 0;
  u32 count = 0;
};

// The fixed codes of deflate, which need no table in the output. Byte 200 becomes 0x190 + 56 =
// 0x1C8 in 9 bits.
void PutSymbol(c_BitWriter* to, u32 s) {
  if (s < 144) return to->PutCode(0x30 + s, 8);
  if (s < 256) return to->PutCode(0x190 + s - 144, 9);
  if (s < 280) return to->PutCode(s - 256, 7);
  to->PutCode(0xC0 + s - 280, 8);
}

struct s_Step {  // from `first` on, `extra` bits tell the value apart
  u32 first, extra;
};

// Searches down from the last step, so `value` must not be below the first one or the index would
// run under zero. Length 20 finds the step that starts at 19, number 12: symbol 257 + 12 = 269,
// then 1 in two extra bits. Distances send the step number as five plain bits instead.
void PutStepped(c_BitWriter* to, const s_Step* steps, u32 n, u32 value, u32 base, bool distance) {
  u32 i = n - 1;
  while (steps[i].first > value) i--;
  if (distance)
    to->PutCode(i, 5);
  else
    PutSymbol(to, base + i);
  to->Put(value - steps[i].first, steps[i].extra);
}

// 258 would also fit the step from 227 with its five extra bits, but it has an entry of its own,
// which the search from the end meets first.
constexpr s_Step LENGTHS[] = {{3, 0},   {4, 0},   {5, 0},   {6, 0},   {7, 0},  {8, 0},  {9, 0},  {10, 0},
                              {11, 1},  {13, 1},  {15, 1},  {17, 1},  {19, 2}, {23, 2}, {27, 2}, {31, 2},
                              {35, 3},  {43, 3},  {51, 3},  {59, 3},  {67, 4}, {83, 4}, {99, 4}, {115, 4},
                              {131, 5}, {163, 5}, {195, 5}, {227, 5}, {258, 0}};
constexpr s_Step DISTANCES[] = {{1, 0},     {2, 0},     {3, 0},     {4, 0},      {5, 1},      {7, 1},
                                {9, 2},     {13, 2},    {17, 3},    {25, 3},     {33, 4},     {49, 4},
                                {65, 5},    {97, 5},    {129, 6},   {193, 6},    {257, 7},    {385, 7},
                                {513, 8},   {769, 8},   {1025, 9},  {1537, 9},   {2049, 10},  {3073, 10},
                                {4097, 11}, {6145, 11}, {8193, 12}, {12289, 12}, {16385, 13}, {24577, 13}};

// One block of repeats and single bytes; the last place where three bytes began is the only one tried.
std::vector<u8> Deflate(const std::vector<u8>& in) {
  // The two bytes of the zlib header; the matching checksum is added after the packed data.
  std::vector<u8> out = {0x78, 0x01};
  c_BitWriter bits(&out);
  bits.Put(3, 3);  // last block, fixed codes
  // One slot for each hash of three bytes, ~0u while no place has been seen.
  std::vector<u32> last(1 << 15, ~0u);
  for (size_t at = 0; at < in.size();) {
    size_t length = 0;
    u32 from = ~0u;
    if (at + 3 <= in.size()) {
      const u32 key = in[at] * 0x9E5Fu ^ in[at + 1] * 0x3D7u ^ in[at + 2] * 0x1F1Fu;
      std::swap(from, last[key & 0x7FFF]);
      // The new place replaces the old one whether or not the old one turns out to be of use.
      last[key & 0x7FFF] = static_cast<u32>(at);
      // Different bytes can share a slot, so the bytes themselves are compared. The farthest
      // distance the steps can express is 24577 + 8191 = 32768. A repeat may run into the bytes it
      // is producing: a long row of equal bytes becomes one byte and then repeats at distance 1.
      if (from != ~0u && at - from <= 32768)
        while (length < 258 && at + length < in.size() && in[from + length] == in[at + length]) length++;
    }
    if (length < 3) {
      PutSymbol(&bits, in[at++]);
      continue;
    }
    PutStepped(&bits, LENGTHS, std::size(LENGTHS), static_cast<u32>(length), 257, false);
    PutStepped(&bits, DISTANCES, std::size(DISTANCES), static_cast<u32>(at - from), 0, true);
    // Places inside the repeat are stepped over and never enter `last`.
    at += length;
  }
  // Symbol 256 ends the block. The flush must follow, because the checksum starts on a whole byte.
  PutSymbol(&bits, 256);
  bits.Flush();
  // Adler-32 over the bytes before packing, stored highest byte first.
  u32 a = 1, b = 0;
  for (u8 byte : in) {
    a = (a + byte) % 65521;
    b = (b + a) % 65521;
  }
  for (u32 part : {b >> 8, b, a >> 8, a}) out.push_back(static_cast<u8>(part));
  return out;
}

u32 Crc(const u8* data, size_t size) {
  static const std::array<u32, 256> table = [] {
    std::array<u32, 256> t{};
    for (u32 i = 0; i < 256; i++) {
      u32 c = i;
      // The shift binds tighter than ^, here and in the loop below: c is moved first and then
      // mixed.
      for (int k = 0; k < 8; k++) c = c & 1 ? 0xEDB88320 ^ c >> 1 : c >> 1;
      t[i] = c;
    }
    return t;
  }();
  u32 c = ~0u;
  for (size_t i = 0; i < size; i++) c = table[(c ^ data[i]) & 255] ^ c >> 8;
  return ~c;
}

void PutBig(std::vector<u8>* out, u32 v) {
  for (int shift = 24; shift >= 0; shift -= 8) out->push_back(static_cast<u8>(v >> shift));
}

void PutChunk(std::vector<u8>* out, const char name[5], const std::vector<u8>& data) {
  PutBig(out, static_cast<u32>(data.size()));
  // Taken after the length is written, because the checksum covers the name and the data but not
  // the length.
  const size_t start = out->size();
  out->insert(out->end(), name, name + 4);
  out->insert(out->end(), data.begin(), data.end());
  PutBig(out, Crc(out->data() + start, out->size() - start));
}

// --- jpg: baseline, three full-size planes ---

constexpr u8 ZIGZAG[64] = {0,  1,  8,  16, 9,  2,  3,  10, 17, 24, 32, 25, 18, 11, 4,  5,  12, 19, 26, 33, 40, 48,
                           41, 34, 27, 20, 13, 6,  7,  14, 21, 28, 35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23,
                           30, 37, 44, 51, 58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63};
// Divisors in row order, used as they stand at quality 50. They grow towards the high frequencies,
// which therefore lose the most detail. All three planes share them.
constexpr u8 STEPS[64] = {16, 11, 10, 16, 24,  40,  51,  61,  12, 12, 14, 19, 26,  58,  60,  55,
                          14, 13, 16, 24, 40,  57,  69,  56,  14, 17, 22, 29, 51,  87,  80,  62,
                          18, 22, 37, 56, 68,  109, 103, 77,  24, 35, 55, 64, 81,  104, 113, 92,
                          49, 64, 78, 87, 103, 121, 120, 101, 72, 92, 95, 98, 112, 100, 103, 99};

// `value` lists the values from the shortest code to the longest, and `count` says how many there
// are of each length, so the counts must add up to the size of `value`. `code` and `bits` are
// looked up by value.
struct s_Codes {
  u8 count[16] = {};  // codes of 1 to 16 bits
  std::vector<u8> value;
  u16 code[256] = {};
  u8 bits[256] = {};

  // Codes count upwards and gain a zero bit with each length. One code of 2 bits, one of 3 and two
  // of 4 give 00, 010, 0110 and 0111. A decoder rebuilds the same codes from the counts and values
  // alone.
  void Number() {
    u32 next = 0, at = 0;
    for (u32 length = 1; length <= 16; length++, next <<= 1)
      for (u32 i = 0; i < count[length - 1]; i++, at++) {
        code[value[at]] = static_cast<u16>(next++);
        bits[value[at]] = static_cast<u8>(length);
      }
  }
};

// Every size of a first value: four bits each. Every run and size of the others: eight or nine bits, the shortest for
// the most usual ones.
s_Codes FirstCodes() {
  s_Codes c;
  // Sizes 0 to 11 are needed: first values lie within 1023 of zero, so two of them can differ by
  // 2046, which takes 11 bits.
  for (u8 i = 0; i < 12; i++) c.value.push_back(i);
  c.count[3] = 12;
  c.Number();
  return c;
}
s_Codes OtherCodes() {
  // The high four bits are the run of zeros before a value, the low four its size in bits. The
  // eleven entries match the counts of 2 to 6 bits set below.
  static constexpr u8 USUAL[] = {0x01, 0x02, 0x00, 0x03, 0x11, 0x04, 0x21, 0x12, 0x05, 0x31, 0x41};
  s_Codes c;
  c.value.assign(std::begin(USUAL), std::end(USUAL));
  for (u32 run = 0; run < 16; run++)
    for (u32 size = 0; size <= 10; size++) {
      const u8 v = static_cast<u8>(run << 4 | size);
      // Size 0 has a meaning only with run 0, the end of a block, and run 15, sixteen zeros.
      if ((size == 0 && run != 0 && run != 15) || std::find(c.value.begin(), c.value.end(), v) != c.value.end())
        continue;
      c.value.push_back(v);
    }
  c.count[1] = 1;
  c.count[2] = 1;
  c.count[3] = 2;
  c.count[4] = 3;
  c.count[5] = 4;
  // 162 values less the 11 above leave 151 codes of 9 bits. They run from 336 to 486, so they fit
  // below 512 and none is all ones.
  c.count[8] = static_cast<u8>(c.value.size() - 11);
  c.Number();
  return c;
}

class c_JpgWriter {
 public:
  explicit c_JpgWriter(std::vector<u8>* to) : out(to) {}

  void Put(u32 value, u32 bits) {
    // The mask lets PutValue pass negative numbers. Bits already sent stay in `held`, but the cast
    // to a byte cuts them off.
    held = held << bits | (value & ((1u << bits) - 1));
    for (count += bits; count >= 8; count -= 8) {
      const u8 byte = static_cast<u8>(held >> (count - 8));
      out->push_back(byte);
      if (byte == 0xFF) out->push_back(0);  // keeps markers apart from data
    }
  }
  void Flush() {
    // Fills the last byte with ones; the mask in Put takes as many as are missing.
    if (count) Put(0x7F, 8 - count);
  }
  void PutBlock(const float block[64], const u8* steps, int* last) {
    int v[64];
    // The limit of 1023 keeps every size within ten bits, the largest that OtherCodes has codes
    // for.
    for (int i = 0; i < 64; i++)
      v[i] = std::clamp(static_cast<int>(std::lround(block[ZIGZAG[i]] / steps[ZIGZAG[i]])), -1023, 1023);
    PutValue(first, 0, v[0] - *last);
    *last = v[0];
    u32 run = 0;
    for (int i = 1; i < 64; i++) {
      if (!v[i]) {
        run++;
        continue;
      }
      // Long runs are sent only once a value follows. Twenty zeros and then a 3 give one 0xF0 for
      // sixteen zeros and then 0x42: run 4, size 2.
      for (; run > 15; run -= 16) Put(others.code[0xF0], others.bits[0xF0]);
      PutValue(others, run << 4, v[i]);
      run = 0;
    }
    // One code covers all zeros up to the end of the block; it is left out when the last value is
    // not zero.
    if (run) Put(others.code[0], others.bits[0]);
  }

  // PIC_EncodeJpg writes these same tables into the header, so that the decoder reads the codes
  // used here.
  const s_Codes first = FirstCodes(), others = OtherCodes();

 private:
  void PutValue(const s_Codes& codes, u32 run, int v) {
    u32 size = 0;
    while (std::abs(v) >> size) size++;
    Put(codes.code[run | size], codes.bits[run | size]);
    // The top bit tells the sign: in two bits 3 is sent as 11, and -3 as the low bits of -4, which
    // are 00.
    if (size) Put(static_cast<u32>(v < 0 ? v - 1 : v), size);
  }
  std::vector<u8>* out;
  u64 held = 0;
  u32 count = 0;
};

// A cosine transform done along the rows and then down the columns. A flat block of value c ends
// up as 8c in the first place and about zero elsewhere.
void ToFrequencies(float block[64]) {
  static const std::array<float, 64> wave = [] {
    std::array<float, 64> w{};
    for (int k = 0; k < 8; k++)
      for (int n = 0; n < 8; n++)
        w[size_t(k * 8 + n)] = std::cos((2 * static_cast<float>(n) + 1) * static_cast<float>(k) * 3.14159265f / 16) *
                               (k ? 0.5f : 0.35355339f);
    return w;
  }();
  float rows[64];
  for (int y = 0; y < 8; y++)
    for (int k = 0; k < 8; k++) {
      float sum = 0;
      for (int n = 0; n < 8; n++) sum += block[y * 8 + n] * wave[size_t(k * 8 + n)];
      rows[y * 8 + k] = sum;
    }
  for (int x = 0; x < 8; x++)
    for (int k = 0; k < 8; k++) {
      float sum = 0;
      for (int n = 0; n < 8; n++) sum += rows[n * 8 + x] * wave[size_t(k * 8 + n)];
      block[k * 8 + x] = sum;
    }
}

// Brightness, blueness, redness around 0.
float Plane(u32 argb, int plane) {
  static constexpr float MIX[3][3] = {
      {0.299f, 0.587f, 0.114f}, {-0.168736f, -0.331264f, 0.5f}, {0.5f, -0.418688f, -0.081312f}};
  const float* m = MIX[plane];
  const float v = m[0] * static_cast<float>(argb >> 16 & 255) + m[1] * static_cast<float>(argb >> 8 & 255) +
                  m[2] * static_cast<float>(argb & 255);
  // Only brightness needs the shift. The weights of the other two planes add up to 0, so any grey
  // already gives about 0 there.
  return plane ? v : v - 128;
}

void PutMarker(std::vector<u8>* out, u8 marker, const std::vector<u8>& data) {
  // The length counts its own two bytes but not the marker. It has 16 bits, so the data may take
  // at most 65533 bytes.
  const size_t size = data.size() + 2;
  for (size_t byte : {size_t{0xFF}, size_t{marker}, size >> 8, size}) out->push_back(static_cast<u8>(byte));
  out->insert(out->end(), data.begin(), data.end());
}

void PutCodes(std::vector<u8>* out, u8 id, const s_Codes& codes) {
  std::vector<u8> data = {id};
  data.insert(data.end(), codes.count, codes.count + 16);
  data.insert(data.end(), codes.value.begin(), codes.value.end());
  PutMarker(out, 0xC4, data);
}

bool HasExtension(const std::string& path, const char* extension) {
  const size_t n = strlen(extension);
  return path.size() >= n && std::equal(path.end() - static_cast<iptr>(n), path.end(), extension,
                                        [](char a, char b) { return (a | 0x20) == (b | 0x20); });
}

}  // namespace

std::vector<u8> PIC_EncodePng(const u32* pixels, u32 w, u32 h) {
  std::vector<u8> rows;
  rows.reserve(size_t{h} * (w * 3 + 1));
  for (u32 y = 0; y < h; y++) {
    rows.push_back(1);  // each byte less the one of the pixel before
    u32 before = 0;
    for (u32 x = 0; x < w; x++) {
      const u32 p = pixels[size_t{y} * w + x];
      // The cast keeps the difference modulo 256: red 10 after red 250 is stored as 16, and the
      // reader's addition wraps back to 10. Areas of one colour become zeros, which pack well.
      for (int shift = 16; shift >= 0; shift -= 8) rows.push_back(static_cast<u8>((p >> shift) - (before >> shift)));
      before = p;
    }
  }
  std::vector<u8> out = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};
  std::vector<u8> head;
  PutBig(&head, w);
  PutBig(&head, h);
  head.insert(head.end(), {8, 2, 0, 0, 0});  // 8 bits, red green blue
  PutChunk(&out, "IHDR", head);
  PutChunk(&out, "IDAT", Deflate(rows));
  PutChunk(&out, "IEND", {});
  return out;
}

std::vector<u8> PIC_EncodeBmp(const u32* pixels, u32 w, u32 h) {
  // Rows are padded to a multiple of four bytes: 5 pixels take 15 bytes and one of padding.
  const u32 pitch = (w * 3 + 3) & ~3u;
  s_ByteWriter out;
  out.Block("BM", 2);
  out.U32(54 + pitch * h);
  out.U32(0);
  out.U32(54);
  out.U32(40);
  out.U32(w);
  out.U32(h);
  out.U16(1);
  out.U16(24);
  for (u32 v : {0u, pitch * h, 2835u, 2835u, 0u, 0u}) out.U32(v);
  // A positive height in the header means that the bottom row comes first.
  for (u32 y = h; y-- > 0;) {
    // The low three bytes of a pixel lie in memory as blue, green, red, the order that bmp wants.
    // This relies on a little-endian machine.
    for (u32 x = 0; x < w; x++) out.Block(&pixels[size_t{y} * w + x], 3);
    out.bytes.resize(out.bytes.size() + pitch - w * 3);
  }
  return std::move(out.bytes);
}

std::vector<u8> PIC_EncodeJpg(const u32* pixels, u32 w, u32 h, u32 quality) {
  quality = std::clamp(quality, 1u, 100u);
  // A percentage for the divisors. Quality 90 gives 20, which turns a step of 16 into 3; quality
  // 100 gives 0, and the clamp then makes every step 1.
  const u32 scale = quality < 50 ? 5000 / quality : 200 - quality * 2;
  u8 steps[64];
  for (int i = 0; i < 64; i++) steps[i] = static_cast<u8>(std::clamp((STEPS[i] * scale + 50) / 100, 1u, 255u));

  std::vector<u8> out = {0xFF, 0xD8};
  std::vector<u8> table = {0};
  // The file holds the steps in zigzag order, while `steps` itself stays in row order for
  // PutBlock.
  for (u8 place : ZIGZAG) table.push_back(steps[place]);
  PutMarker(&out, 0xDB, table);
  const auto high = [](u32 v) { return static_cast<u8>(v >> 8); };
  const auto low = [](u32 v) { return static_cast<u8>(v); };
  PutMarker(&out, 0xC0, {8, high(h), low(h), high(w), low(w), 3, 1, 0x11, 0, 2, 0x11, 0, 3, 0x11, 0});
  // Made early for its code tables. It appends to the same list as the markers, so no bits may go
  // through it before the last header marker is out.
  c_JpgWriter bits(&out);
  PutCodes(&out, 0x00, bits.first);
  PutCodes(&out, 0x10, bits.others);
  PutMarker(&out, 0xDA, {3, 1, 0, 2, 0, 3, 0, 0, 63, 0});

  // Each plane has its own previous first value, as the planes take turns within the scan.
  int last[3] = {};
  for (u32 by = 0; by < h; by += 8)
    for (u32 bx = 0; bx < w; bx += 8)
      for (int plane = 0; plane < 3; plane++) {
        float block[64];
        for (u32 i = 0; i < 64; i++) {
          // Blocks that reach over the right or lower edge repeat the last column or row: at width
          // 10 the second block reads columns 8, 9, 9 and so on.
          const u32 x = std::min(bx + i % 8, w - 1), y = std::min(by + i / 8, h - 1);
          block[i] = Plane(pixels[size_t{y} * w + x], plane);
        }
        ToFrequencies(block);
        bits.PutBlock(block, steps, &last[plane]);
      }
  bits.Flush();
  out.insert(out.end(), {0xFF, 0xD9});
  return out;
}

bool PIC_Save(const char* path, const u32* pixels, u32 w, u32 h) {
  if (!path || !*path || !w || !h) return false;
  const std::string name = path;
  const std::vector<u8> data = HasExtension(name, ".jpg")   ? PIC_EncodeJpg(pixels, w, h, 90)
                               : HasExtension(name, ".png") ? PIC_EncodePng(pixels, w, h)
                                                            : PIC_EncodeBmp(pixels, w, h);
  COM_CreateDirForFile(path);
  FILE* file = fopen_safe(path, "wb");
  if (!file) return false;
  const bool written = fwrite_safe(data.data(), static_cast<u32>(data.size()), file);
  // Closing comes first so that the file is closed after a failed write too. A failed close also
  // counts as not written.
  return fclose_safe(file) && written;
}
