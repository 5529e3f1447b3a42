// Registry values, save-game blocks and pictures: what they give back, and what they make of damaged input.
#include <cstring>

#include "base/bytes.h"
#include "engine/files/block_fields.h"
#include "engine/files/hashes.h"
#include "engine/files/images.h"
#include "engine/files/registry.h"
#include "tests/temporary_game.h"

namespace {

// These add nothing to c_TemporaryGame. A class apiece only gives each subject its own suite name
// in the test report.
class Registry : public c_TemporaryGame {};
class Images : public c_TemporaryGame {};
class Hashes : public c_TemporaryGame {};
class SaveBlocks : public c_TemporaryGame {};

TEST_F(Registry, ValuesOutliveTheProgram) {
  // The text holds tabs, a line break, a backslash before an n and square brackets. The registry
  // file uses tabs, line ends and brackets as its own marks, so such characters must come back as
  // part of the value.
  const std::string text = "tab\t line\n \\n [x] \xE9";
  s_REGKEY* key = REG_Open("Software\\Game\\Audio settings", true);
  EXPECT_TRUE(REG_Set(key, "Text \t=", REG_TEXT, text.c_str(), static_cast<u32>(text.size() + 1)));
  EXPECT_TRUE(REG_Set(key, "Bytes", REG_BINARY, "\0\xFF\x10", 3));
  // A REG_DWORD has four bytes, so a value of two is refused instead of being filled up.
  EXPECT_FALSE(REG_Set(key, "Short", REG_DWORD, "ab", 2));
  REG_Close(key);
  EXPECT_TRUE(COM_REG_SetDword("GRID", 0xFFA0A0A0));
  const i32 rect[4] = {-5, 10, 300, 400};
  COM_WPOS_Set(3, rect, 77);

  FS_Init(Data("").c_str(), Written("").c_str());  // a new run
  u32 number = 0;
  EXPECT_TRUE(COM_REG_GetDword("grid", &number, 1));
  EXPECT_EQ(number, 0xFFA0A0A0);
  // A missing value gives false, yet the default is still written: number goes from 0xFFA0A0A0 to
  // 5.
  EXPECT_FALSE(COM_REG_GetDword("other", &number, 5));
  EXPECT_EQ(number, 5u);
  i32 read[4] = {};
  COM_WPOS_Get(3, read, &number);
  EXPECT_EQ(memcmp(rect, read, sizeof rect), 0);
  EXPECT_EQ(number, 77u);

  // With false a key is only looked up, not created, so one that was never written gives null.
  EXPECT_FALSE(REG_Open("software\\game\\video", false));
  // Key names match whatever their case, and a backslash at the end makes no difference.
  key = REG_Open("software\\GAME\\audio settings\\", false);
  ASSERT_TRUE(key);
  char buffer[64];
  u32 size = 0;
  int kind = 0;
  // Without a buffer the call tells only the size and kind, which lets a caller make room first.
  EXPECT_TRUE(REG_Get(key, "TEXT \t=", nullptr, &size, &kind));
  EXPECT_EQ(size, text.size() + 1);
  EXPECT_EQ(kind, REG_TEXT);
  // The text has 19 characters and its terminator, so 20 bytes are needed and 19 are too few. The
  // failed call must put 20 back into size, because the next one passes size on untouched and
  // succeeds.
  size--;
  EXPECT_FALSE(REG_Get(key, "text \t=", buffer, &size, &kind));
  EXPECT_TRUE(REG_Get(key, "text \t=", buffer, &size, &kind));
  EXPECT_EQ(buffer, text);
  size = sizeof buffer;
  EXPECT_TRUE(REG_Get(key, "bytes", buffer, &size, &kind));
  EXPECT_EQ(std::string(buffer, size), std::string("\0\xFF\x10", 3));
  REG_Close(key);
}

TEST_F(Registry, AnotherProgramsValuesStay) {
  // This first value makes the registry known to the running program before the file is replaced
  // behind its back. The next COM_REG_SetDword must therefore merge with the file as it is now:
  // writing out only what is in memory would lose "theirs".
  COM_REG_SetDword("ours", 1);
  Put(Written("cfg/registry.txt"), "[Software\\Game]\ndword\tours\t1\ndword\ttheirs\t2\n");
  COM_REG_SetDword("ours", 3);
  FS_Init(Data("").c_str(), Written("").c_str());  // a new run
  u32 ours = 0, theirs = 0;
  COM_REG_GetDword("ours", &ours, 0);
  COM_REG_GetDword("theirs", &theirs, 0);
  EXPECT_EQ(ours, 3u);
  EXPECT_EQ(theirs, 2u);
}

TEST_F(Registry, ADamagedLineCostsOnlyItself) {
  // One value stands before any section, one has a number with a letter behind it, and one line is
  // no value at all. The last line is sound but ends in a carriage return as well, which must not
  // spoil the 3.
  Put(Written("cfg/registry.txt"),
      "dword\tlost\t1\n[Software\\Game]\ndword\ta\t12x\nnonsense\nbinary\tb\t1\ndword\tc\t3\r\n");
  u32 number = 0;
  EXPECT_FALSE(COM_REG_GetDword("a", &number, 9));
  EXPECT_FALSE(COM_REG_GetDword("b", &number, 9));
  EXPECT_TRUE(COM_REG_GetDword("c", &number, 9));
  EXPECT_EQ(number, 3u);
}

// The angle starts at 1 and not at 0, so that a field left alone can be told from one that was
// read as zero. The id of s_Cart starts at 7 for the same reason.
struct s_Wheel {
  float angle = 1;
  std::string name;
};
struct s_Cart {
  u32 id = 7;
  std::vector<s_Wheel> wheels;
  std::u16string title;
  float load[2] = {};
  u8 gear = 0;
  bool locked = false;
  i16 slope = 0;
};
// One layout serves both ways: io is a writer with a constant record or a reader with one to fill.
// NAMED passes each name along without the part before the dot, which is why the tests below find
// w.angle as "angle".
void LayoutWheel(const auto& io, auto& w) { io(NAMED(w.angle, w.name)); }
void Layout(const auto& io, auto& c) {
  io(NAMED(c.id));
  io.Each(NAMED(c.wheels), [&](auto& wheel) { LayoutWheel(io, wheel); });
  io(NAMED(c.title, c.load, c.gear, c.locked, c.slope));
}

const s_Cart CART = {3, {{0.5f, "left"}, {0.25f, ""}}, u"wide \x20AC", {4, 5}, 2, true, -3};

std::vector<u8> Save(auto layout) {
  s_ByteWriter written;
  layout(s_SAV_Writer{written});
  return written.bytes;
}

TEST_F(SaveBlocks, RecordsOutliveAChangeOfTheirFields) {
  const std::vector<u8> bytes = Save([](const auto& out) { Layout(out, CART); });
  // Each call starts a new reader at the first byte, so the same record can be read with several
  // layouts. A layout that does not match the record is no failure of the reader.
  const auto read = [&](auto layout) {
    s_ByteReader in(bytes);
    layout(s_SAV_Reader{in});
    EXPECT_FALSE(in.failed);
  };
  s_Cart cart;
  read([&](const auto& in) { Layout(in, cart); });
  EXPECT_EQ(cart.id, 3u);
  ASSERT_EQ(cart.wheels.size(), 2u);
  EXPECT_EQ(cart.wheels[0].name + cart.wheels[1].name, "left");
  EXPECT_EQ(cart.title, CART.title);
  EXPECT_TRUE(cart.load[1] == 5 && cart.gear == 2 && cart.locked);

  // Since then it has other fields, in another order, larger ones and new ones between them.
  u32 gear = 0, more = 5;
  i32 slope = 0;
  // The record holds two numbers for load. They replace the first two here, and 8 and 9 stay.
  float load[4] = {0, 0, 8, 9};
  std::vector<float> angles, widths;
  // Fields are found by name, so their order is free. The gear grows from u8 to u32 and the slope
  // keeps its sign from i16 to i32, while "more" is not in the record and stays 5.
  read([&](const auto& in) {
    in(NAMED(gear, more, slope, load));
    // Given only a name, Each calls back once per saved entry, and the callback makes the room
    // itself. The width is in no entry and keeps its 6.
    in.Each("wheels", [&] {
      in("width", widths.emplace_back(6));
      in("angle", angles.emplace_back());
    });
  });
  EXPECT_TRUE(gear == 2 && more == 5 && slope == -3);
  EXPECT_EQ(std::vector<float>(load, load + 4), (std::vector<float>{4, 5, 8, 9}));
  EXPECT_EQ(angles, (std::vector<float>{0.5f, 0.25f}));
  EXPECT_EQ(widths, (std::vector<float>{6, 6})) << "as in a new one";

  // What has another type now is as in a new one, unless that can hold it.
  bool geared = false;
  u8 locked = 0;
  u32 title = 5;
  std::string id = "new";
  std::vector<u16> wide = {6};
  // A gear of 2 becomes true and a locked of true becomes 1. A string can't go into a number, nor
  // a number into a string, nor floats into a list of u16, so title, id and wide keep what they
  // had.
  read([&](const auto& in) {
    in("gear", geared);
    in(NAMED(locked, title, id));
    in("load", wide);
  });
  EXPECT_TRUE(geared && locked == 1 && title == 5 && id == "new" && wide == std::vector<u16>{6});
}

TEST_F(SaveBlocks, RecordsWithoutNamesLackWhatHasComeSince) {
  // Without names in the data, this text says which fields a record has and in which order. Those
  // it doesn't list (angle, locked, slope) are not read and keep their defaults. The 8 is the size
  // of load in bytes, two floats.
  const c_SAV_NamelessFields held("cart: id wheels title load:8 gear\ncart/wheels: name");
  s_ByteWriter written;
  written.U32(3);
  written.U32(1);  // was it locked? That stands elsewhere now
  written.U32(1);
  // The length counts the terminator: four letters and a zero.
  written.U32(5);
  written.TextZ("left");
  written.U32(0);
  for (const float load : {4, 5}) written.F32(load);
  written.U8(2);
  s_ByteReader in(written.bytes);
  s_SAV_Nameless nameless{&held, "cart", {}, 0};
  const s_SAV_Reader reader{in, &nameless};
  s_Cart cart;
  float load[3] = {0, 0, 6};
  reader(NAMED(cart.id));
  // Nameless fields are read strictly one after the other, so the old flag has to be stepped over
  // just here. Otherwise it would be taken for the number of wheels, and all that follows would be
  // read four bytes too early.
  reader.Former(sizeof(u32));
  reader.Each(NAMED(cart.wheels), [&](s_Wheel& wheel) { LayoutWheel(reader, wheel); });
  reader(NAMED(cart.title, load, cart.gear, cart.locked));
  ASSERT_EQ(cart.wheels.size(), 1u);
  EXPECT_TRUE(cart.wheels[0].name == "left" && cart.wheels[0].angle == 1);
  EXPECT_TRUE(cart.id == 3 && load[1] == 5 && load[2] == 6 && cart.gear == 2 && !cart.locked);
  // Nothing left over shows that the reader kept in step with the data to the last byte.
  EXPECT_TRUE(!in.failed && !in.Left());
}

TEST_F(SaveBlocks, AFalseLengthBreaksTheRecord) {
  const std::vector<u8> good = Save([](const auto& out) { Layout(out, CART); });
  const auto is_whole = [](const std::vector<u8>& bytes) {
    s_ByteReader in(bytes);
    const s_SAV_Reader reader{in};
    s_Cart cart;
    reader.CheckFields();
    Layout(reader, cart);
    return !in.failed;
  };
  EXPECT_TRUE(is_whole(good));
  EXPECT_FALSE(is_whole({good.begin(), good.end() - 1}));
  // A field has four bytes ahead of its length. The id has its length at 4 and its value at 8, so
  // the list begins at 12 with its length at 16. Its first entry has its length at 20, and the
  // field in that begins at 24 with its length at 28.
  for (const size_t length : {4u, 16u, 20u, 28u}) {  // of the first field, the list, its first entry, a field in that
    std::vector<u8> bad = good;
    bad[length]++;
    EXPECT_FALSE(is_whole(bad)) << length;
  }
}

std::string Bytes(const s_ByteWriter& writer) { return {writer.bytes.begin(), writer.bytes.end()}; }

std::string TgaHead(u8 type, u16 w, u16 h, u8 bits, u8 descriptor) {
  s_ByteWriter out;
  // Every element is spelled as u8 because a braced list in a range-for must have a single type.
  for (const u8 byte : {u8{0}, u8{0}, type, u8{0}, u8{0}, u8{0}, u8{0}, u8{0}}) out.U8(byte);
  out.U32(0);
  out.U16(w);
  out.U16(h);
  out.U8(bits);
  out.U8(descriptor);
  return Bytes(out);
}

// Two by two pixels: red, green / blue, white.
std::vector<std::pair<const char*, std::string>> Pictures() {
  // The bytes stand in the order blue, green, red. The lengths are given because a zero byte would
  // otherwise end the text.
  const std::string red("\x00\x00\xFF", 3), green("\x00\xFF\x00", 3), blue("\xFF\x00\x00", 3), white("\xFF\xFF\xFF", 3);
  // Rows of a BMP are filled up to a multiple of four bytes: two pixels take six, so two more
  // follow.
  const std::string pad(2, '\0');
  s_ByteWriter bmp;
  bmp.Block("BM", 2);
  // The whole file: 54 bytes of headers and two rows of eight.
  bmp.U32(70);
  bmp.U32(0);
  bmp.U32(54);
  bmp.U32(40);
  bmp.I32(2);
  bmp.I32(2);
  bmp.U16(1);
  bmp.U16(24);
  for (int i = 0; i < 6; i++) bmp.U32(0);
  s_ByteWriter dds;
  dds.Block("DDS ", 4);
  dds.U32(124);
  dds.U32(0);
  dds.U32(2);
  dds.U32(2);
  dds.U32(0);
  dds.U32(0);
  dds.U32(3);
  for (int i = 0; i < 12; i++) dds.U32(0);
  dds.U32(0x40);
  dds.U32(0);
  dds.U32(24);
  dds.U32(0xFF0000);
  dds.U32(0xFF00);
  dds.U32(0xFF);
  dds.U32(0);
  for (int i = 0; i < 5; i++) dds.U32(0);
  // A descriptor of 0x20 means that the top row comes first; low.tga and a.bmp begin with the
  // bottom one. In runs.tga, 0x02 announces three single pixels, which cross the end of a row, and
  // 0x80 a run of one.
  return {{"top.tga", TgaHead(2, 2, 2, 24, 0x20) + red + green + blue + white},
          {"low.tga", TgaHead(2, 2, 2, 24, 0) + blue + white + red + green},
          {"runs.tga", TgaHead(10, 2, 2, 24, 0x20) + "\x02" + red + green + blue + "\x80" + white},
          {"a.bmp", Bytes(bmp) + blue + white + pad + red + green + pad},
          {"a.dds", Bytes(dds) + red + green + blue + white}};
}

TEST_F(Images, EveryFormatGivesTheSamePicture) {
  for (const auto& [name, bytes] : Pictures()) {
    Put(Data(name), bytes);
    std::vector<u32> pixels;
    u32 w = 0, h = 0;
    ASSERT_TRUE(IMG_LoadARGB(name, &pixels, &w, &h)) << name;
    EXPECT_EQ(pixels, (std::vector<u32>{0xFFFF0000, 0xFF00FF00, 0xFF0000FF, 0xFFFFFFFF})) << name;
    s_IMG_Info info;
    ASSERT_TRUE(IMG_GetImageInfo(name, &info));
    EXPECT_EQ(info.w * 10 + info.h, 22u);
    // The last two bytes of a.bmp are mere padding, and without them all its pixels are still
    // there. So the longest piece tried is three bytes short.
    for (size_t size = 0; size < bytes.size() - 2; size++) {
      Put(Data("cut"), bytes.substr(0, size));
      EXPECT_FALSE(IMG_LoadARGB("cut", &pixels, &w, &h)) << name << size;
    }
  }
  s_IMG image;
  ASSERT_TRUE(IMG_LoadImage("a.bmp", &image));
  EXPECT_EQ(memcmp(image.pix, "\xFF\x00\x00\x00\xFF\x00\x00\x00\xFF", 9), 0);  // red first
  IMG_Free(&image);
}

TEST_F(Images, CompressedBlocks) {
  s_ByteWriter dds;
  dds.Block("DDS ", 4);
  dds.U32(124);
  dds.U32(0);
  dds.U32(1);
  dds.U32(4);
  dds.U32(0);
  dds.U32(0);
  dds.U32(3);
  for (int i = 0; i < 12; i++) dds.U32(0);
  dds.U32(4);
  dds.Block("DXT5", 4);
  for (int i = 0; i < 10; i++) dds.U32(0);
  const u8 alpha[] = {255, 0, 0x88, 0x0E, 0, 0, 0, 0};                 // 255, 0, 6/7, 1/7... of the first four pixels
  const u8 colours[] = {0x00, 0xF8, 0x1F, 0x00, 0b11100100, 0, 0, 0};  // red, blue and the two between
  // The picture is four by one, but a block always covers four by four pixels, so only its first
  // row is used. The third pixel has two thirds red and one third blue, 0xAA0055, and an alpha of
  // 6/7 of 255, rounded down to 0xDA.
  dds.Block(alpha, sizeof alpha);
  dds.Block(colours, sizeof colours);
  Put(Data("a.dds"), Bytes(dds));
  std::vector<u32> pixels;
  u32 w = 0, h = 0;
  ASSERT_TRUE(IMG_LoadARGB("a.dds", &pixels, &w, &h));
  EXPECT_EQ(pixels, (std::vector<u32>{0xFFFF0000, 0x000000FF, 0xDAAA0055, 0x245500AA}));
  s_IMG_Info info;
  IMG_GetImageInfo("a.dds", &info);
  EXPECT_EQ(info.format, 0x10u);
  EXPECT_EQ(info.mips, 3u);
}

TEST_F(Images, OneMaskIsGreyOrAlpha) {
  struct s_Case {
    u32 flags, bits, first_mask, alpha_mask, pixel, colour;
  };
  // Grey alone goes into all three colours and is opaque. With alpha, 0x4080 splits into grey 0x80
  // and alpha 0x40. Alpha alone gives black.
  for (const s_Case& c : {s_Case{0x20000, 8, 0xFF, 0, 0x80, 0xFF808080},
                          {0x20001, 16, 0xFF, 0xFF00, 0x4080, 0x40808080},
                          {2, 8, 0, 0xFF, 0x40, 0x40000000}}) {
    s_ByteWriter format;
    for (const u32 word : {c.flags, 0u, c.bits, c.first_mask, 0u, 0u, c.alpha_mask, 0u, 0u, 0u, 0u, 0u})
      format.U32(word);
    for (int i = 0; i < 4; i++) format.Block(&c.pixel, c.bits / 8);
    // The first 80 bytes of the last picture, a.dds, reach up to its pixel format. The twelve
    // words written here take the place of the rest of the header.
    Put(Data("a.dds"), Pictures().back().second.substr(0, 80) + Bytes(format));
    std::vector<u32> pixels;
    u32 w = 0, h = 0;
    ASSERT_TRUE(IMG_LoadARGB("a.dds", &pixels, &w, &h));
    EXPECT_EQ(pixels, std::vector<u32>(4, c.colour)) << c.flags;
  }
}

TEST_F(Hashes, AreTheSameForWhoeverIsAskedAgainAndAgain) {
  std::string map(700000, 'm');
  // The marks make stretches of equal length differ, so that hashing the wrong part of the file
  // would show.
  for (size_t i = 0; i < map.size(); i += 1000) map[i] = static_cast<char>(i / 1000);
  Put(Data("map"), map);
  c_CRPT_FileHashes hashes;
  // One object answers all lengths in turn, up and down again, with 262144 asked twice and 262145
  // just one byte beyond. Nothing it keeps from one answer may change another.
  for (const u64 length : {5, 262144, 262145, 700000, 262144, 1, 699999}) {
    std::array<u8, 20> known, asked;
    EXPECT_TRUE(CRPT_GetFileHash("map", length, known.data()) && hashes.Get("map", length, asked.data()));
    EXPECT_EQ(known, asked) << length;
  }
  u8 none[20];
  EXPECT_FALSE(hashes.Get("map", map.size() + 1, none));
}

}  // namespace
