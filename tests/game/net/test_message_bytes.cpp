// Messages mean the same on all machines whose number is the same: their bytes are stored with that number.
#include <fstream>
#include <numeric>
#include <set>

#include "engine/net/wire.h"
#include "tests/game/net/message_samples.h"

namespace {

// The path is relative, so the test finds its file only when it is run from the folder that holds
// tests/.
constexpr const char* STORED = "tests/game/net/message_bytes.txt";

// This is a format text: its single %s takes the names of the messages. Each name brings its own
// blank in front, so none stands before the %s, and a further percent sign in the text would have
// to be doubled.
constexpr const char* RULE = R"(These have other bytes than those that were stored:%s
Machines and recordings with the same GNT_MESSAGES_NUMBER (game/core/messages/messages.h) have to understand each other.
- A message has changed, or is gone: raise the number by one.
- Only its sample has changed, or there is one more: the number stays.
- A message is new, with a number that was free: the number stays if those who do not know it can do without.
)";

// In place of those of a level.
s_Names Names() {
  // Fixed numbers, so that the same code packs the same bytes in each run. They also differ in
  // size: 300 needs more than 8 bits, 70000 more than 16, and the nod's second number below more
  // than 32.
  s_Names names{.ann = 1, .ben = 300, .weapon = RIFLE, .jeep = 70000, .jeep_object = 2, .crate = 3, .gun = 70001};
  names.item = 4;
  names.seat = 1;
  names.door = 2;
  names.ladder = 3;
  names.group = 4;
  names.side = 1;
  names.class_index = 2;
  names.block = 5;
  names.nod = {70002, u64{1} << 40};
  names.crate_state = {.has_nod = 1, .slot = {.frame = 6, .has_pose = 1, .has_vehicle = 1}};
  names.crate_state.slot.pose = {{1, 2, 3}, {0, 1, 0, 0}, 1, {4, 5, 6}, {7, 8, 9}};
  names.crate_state.slot.vehicle = {1, {1, 2, 4, 8, 16}, -0.5f, 2000, true, 4, {1, 2, 3, 4}, 2, true};
  names.crate_stage = 7;
  names.panes = {{{names.nod, {1, 0, 1}}}};
  return names;
}

// The name, a blank and two hex digits for each byte: {1, 255} under the name X gives "X 01ff".
// The name itself must hold no blank, since GetName cuts at the first one.
std::string Line(const char* name, const t_Bytes& bytes) {
  std::string line = std::string(name) + ' ';
  for (const u8 b : bytes) line += FMT_Text("%02x", b);
  return line;
}

// Being sorted, the lines can be compared whatever the order of the samples is, and
// set_symmetric_difference below depends on that order.
typedef std::set<std::string> t_Lines;

t_Lines PackAll() {
  const u8 data[] = {1, 2, 3};
  t_Lines lines = {Line("NET_PKT_HELLO", NET_WritePacket(s_NET_Hello{.nonce = 1})),
                   Line("NET_PKT_COOKIE", NET_WritePacket(s_NET_Cookie{1, 2, 3})),
                   Line("NET_PKT_REQUEST", NET_WritePacket(s_NET_Request{1, 2, 3, {4}, {5, 6}})),
                   Line("NET_PKT_WAIT", NET_WritePacket(s_NET_Wait{1})),
                   Line("NET_PKT_ANSWER", NET_WritePacket(s_NET_Answer{1, {2, 3}, 4, 5, 6})),
                   Line("NET_PKT_CLOSE", NET_WritePacket(s_NET_Close{NET_CLOSE_SHUT_DOWN, 2})),
                   Line("NET_PKT_DATA", NET_WritePacket(s_NET_Data{1, 2, 3, 4, 5, {{NET_ORDERED, 6, data, 3}}}))};
  // Has to be filled before the loop, because both Make and count_bits take their numbers from it.
  known = Names();
  for (const std::span<const s_Sample> samples : {std::span<const s_Sample>(requests), {notices}, {others}})
    for (const s_Sample& sample : samples)  // a new flag may find room in the last byte
      lines.insert(Line(sample.message, Make(sample, known)) + FMT_Text(" %u", sample.count_bits(known)));
  return lines;
}

std::string GetName(const std::string& line) { return line.substr(0, line.find(' ')); }

}  // namespace

TEST(Messages, HaveTheBytesThatWereStoredWithTheirNumber) {
  const t_Lines packed = PackAll();
  t_Lines names, stored;
  for (const std::string& line : packed) names.insert(GetName(line));
// The list of messages expands to one expectation for each of them. These do not end the test, so
// one run names all messages that lack a sample.
#define SRV_MSG(number, name, ...) EXPECT_TRUE(names.contains("SRV_" #name)) << "no sample of SRV_" #name;
#define CLN_MSG(number, name, ...) EXPECT_TRUE(names.contains("CLN_" #name)) << "no sample of CLN_" #name;
#include "game/core/messages/messages.def"
#undef SRV_MSG
#undef CLN_MSG

  // Without the file the number stays 0 and no lines are read, so the test goes on to write a
  // fresh one and fails. std::ws eats the line break behind the number, which would otherwise
  // count as an empty first line.
  std::ifstream file(STORED);
  u32 number = 0;
  file >> number >> std::ws;
  for (std::string line; std::getline(file, line);) stored.insert(line);
  if (number == GNT_MESSAGES_NUMBER && stored == packed) return;

  const std::string fresh = testing::TempDir() + "message_bytes.txt";
  std::ofstream out(fresh);
  out << GNT_MESSAGES_NUMBER << '\n';
  for (const std::string& line : packed) out << line << '\n';
  t_Lines differing, changed;
  // A message whose bytes have changed is in here twice, with its old line and its new one.
  // Collecting the names in a set lists it once.
  std::ranges::set_symmetric_difference(packed, stored, std::inserter(differing, differing.end()));
  for (const std::string& line : differing) changed.insert(' ' + GetName(line));
  const std::string list = std::accumulate(changed.begin(), changed.end(), std::string());
  // The rule is about equal numbers with different bytes. Once the number has been raised, other
  // bytes are expected and only the command for storing them is shown.
  FAIL() << (number == GNT_MESSAGES_NUMBER ? FMT_Text(RULE, list) : "") << "To store the bytes with the number: cp "
         << fresh << ' ' << STORED;
}
