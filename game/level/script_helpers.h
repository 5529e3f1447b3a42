// Scripts of the level's scripting helpers: places that run logic of their own.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

enum e_GAM_HelperEvent : u32 { HEV_LOADED = 1, HEV_RELEASE = 2, HEV_TICK = 3, HEV_RESTORED = 4, HEV_MESSAGE = 5 };

class c_GAM_ScriptHelper {
 public:
  s_NOD* nod = nullptr;
  u32 script = 0;
  float elapsed = 0;
  float interval = 1;  // seconds; negative = no ticks
  bool begun = false;  // has heard that it is loaded, in this run or before it was saved

  void SendMessage(u32 p1, u32 p2, u32 p3, const c_Vector3* vector);
  void Raise(u32 code, u32 p1 = 0, u32 p2 = 0, u32 p3 = 0, const c_Vector3& vector = {});  // starts its timer anew
};

class c_GAM_ScriptHelpers {
 public:
  void Init(s_NOD* root, bool from_save = false);
  void Tick(float dt);
  void Release();
  c_GAM_ScriptHelper* Find(const char* name);  // null = none
  void Save(const s_SAV_Writer& out);          // save block 35
  void LoadSave(const s_SAV_Reader& in);

 private:
  void Load(s_NOD*, bool from_save);
  std::vector<c_GAM_ScriptHelper> helpers;
};
extern c_GAM_ScriptHelpers GAM_script_helpers;
