// What is drawn of a character. All of it is owned but the weapon.
#pragma once

#include <memory>

#include "base/types.h"

struct c_ISKE;
struct s_GM_pl_shadows;
struct s_I3D_Item;
struct s_NOD;

struct s_GM_pl_model {
  s_NOD* body = nullptr;  // null when its file is missing, like `skel`
  c_ISKE* skel = nullptr;
  s_NOD* head = nullptr;
  c_ISKE* head_skel = nullptr;
  s_NOD* far[2] = {};             // shown from afar: standing, crouching
  s_I3D_Item* hand_item[2] = {};  // right, left; parts of the body that wear the skin of the head
  u32 hand_tex[2] = {};
  i32 hands = 0;  // number of the first-person hands
  u32 icon = 0;
  bool icon_asked = false;  // the icon was looked for already
  std::unique_ptr<s_GM_pl_shadows> shadow;
  s_NOD* weapon = nullptr;  // carried by the skeleton, belongs to its weapon

  // Lip movements: of a text, of a file, none.
  void LoadFaceXtl(int number) const;
  void LoadFaceXtl(const char* file) const;
  void ResetFaceXtl() const;
};
