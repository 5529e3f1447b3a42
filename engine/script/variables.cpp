#include "engine/script/variables.h"

#include <algorithm>

#include "engine/script/byte_code.h"

namespace {

constexpr u32 DEEPEST = 64;  // whoever follows types into each other comes to an end

bool IsGood(const s_SCR_Types& types, const s_SCR_Type& type) {
  if (type.size > SCR_MAX_VARIABLES || type.depth > DEEPEST || (type.count && !type.size)) return false;
  u32 end = 0;
  return std::all_of(type.parts.begin(), type.parts.end(), [&](const s_SCR_Part& part) {
    const u32 size = types.all[part.type].size;
    if (!size || part.at < end || part.at > type.size || size > type.size - part.at) return false;
    end = part.at + size;
    return true;
  });
}

}  // namespace

s_SCR_Types::s_SCR_Types() {
  for (const u32 size : {1, 1, 2, 2, 4, 4, 4, 4}) all.push_back({size, 0, 0, 0, {}});
}

u32 s_SCR_Types::Array(u32 of, u32 count) {
  const u64 size = u64{all[of].size} * count;
  all.push_back({size > SCR_MAX_VARIABLES ? ~0u : static_cast<u32>(size), all[of].depth + 1, of, count, {}});
  return static_cast<u32>(all.size() - 1);
}

u32 s_SCR_Types::Record(u32 size, std::vector<s_SCR_Part> parts) {
  u32 depth = 0;
  for (const s_SCR_Part& part : parts) depth = std::max(depth, all[part.type].depth);
  all.push_back({size, depth + 1, 0, 0, std::move(parts)});
  return static_cast<u32>(all.size() - 1);
}

void s_SCR_Types::Write(s_ByteWriter* w, u32 end) const {
  w->U32(end - VALUES);
  for (u32 i = VALUES; i < end; i++) {
    const s_SCR_Type& type = all[i];
    w->U32(type.count);
    if (type.count) {
      w->U32(type.of);
      continue;
    }
    w->U32(type.size);
    w->U32(static_cast<u32>(type.parts.size()));
    for (const s_SCR_Part& part : type.parts) {
      w->TextZ(part.name);
      w->U32(part.type);
      w->U32(part.at);
    }
  }
}

bool s_SCR_Types::Read(s_ByteReader* in) {
  constexpr u32 SMALLEST = 8, SMALLEST_PART = 9;
  for (u32 left = in->Count(SMALLEST); left; left--) {
    const auto known = static_cast<u32>(all.size());
    if (const u32 count = in->U32()) {
      const u32 of = in->U32();
      if (of >= known) return false;
      Array(of, count);
    } else {
      const u32 size = in->U32();
      std::vector<s_SCR_Part> parts(in->Count(SMALLEST_PART));
      for (s_SCR_Part& part : parts) {
        part = {in->TextZ(), in->U32(), in->U32()};
        if (part.type >= known) return false;
      }
      Record(size, std::move(parts));
    }
    if (in->failed || !IsGood(*this, all.back())) return false;
  }
  return !in->failed;
}
