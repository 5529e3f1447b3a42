// What the scene's tests share: models from texts.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <memory>
#include <string>

#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"

struct s_Release {
  void operator()(s_NOD* nod) const { BES_ReleaseNOD(nod); }
};
using t_Node = std::unique_ptr<s_NOD, s_Release>;

inline t_Node Model(const std::string& text, const char* name = "g\\test.bes") {
  s_BES_memory_buffer buffer;
  strcpy(buffer.name, name);
  buffer.bytes.assign(text.begin(), text.end());
  buffer.size = static_cast<u32>(text.size());
  return t_Node(BES_Load_from_memory_buffer(&buffer));
}

// An entity of that model, as the scene makes it.
inline t_Node Place(s_NOD* model, u32 entity, c_Vector3 at = {}) {
  t_Node nod(BES_NOD_Duplicate(model, nullptr, 0, entity));
  nod->flags |= NF_ENTITY;
  nod->pos->SetPos(at);
  return nod;
}
