// Compiles the weapon definition text: a flat stream of keywords with their arguments, which fill the types of weapons,
// ammunition and missiles.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <utility>

#include "base/types.h"
#include "game/weapons/shot.h"
#include "game/weapons/weapon_type.h"

class c_GM_WeapCompiler {
 public:
  bool Compile(const char* path);  // false: the file could not be read
  void CompileText(std::string definitions);

  std::string GetToken();                           // empty at the end
  int FindKeyword(const std::string& token) const;  // number of the command, -1 = none

  u32 errors = 0;  // reported since the start

 private:
  struct s_Row {
    const char* keyword;
    void (*run)(c_GM_WeapCompiler&);  // null: out of use
  };
  static const s_Row rows[74];

  i32 Int();
  float Real();
  float Angle();                              // degrees in the text
  u32 Index(const char* keyword, u32 limit);  // 0, with an error, from the limit on
  template <class... A>
  void Error(u32 level, const char* format, const A&... args);
  template <class... A>
  void ShowError(const char* format, const A&... args);
  void CheckNumber(const std::string& token);

  void TellRepeated(i32 number);
  void NewWeapon();
  void TellMissingFiles() const;
  void ReadAccuracy(s_GM_BatchAccuracy* out, int values);
  void ReadShock(s_GM_CamShock* out);
  void ReadRecoil(e_GM_Recoil kind);  // both records of a stance, short form
  void ReadLongRecoil(u32 kind);      // one record
  void ReadHud(u32 magazine);
  void ReadLight();

  // What the commands fill. Commands that come before their record was begun fill the spare ones.
  c_tweap& Weapon() { return weapon ? *weapon : *spare_weapon; }
  s_GM_WeapBatch& Batch();
  s_GM_ShotEvent& Shot();
  s_GM_MissileType& Missile() { return missile ? *missile : spare_missile; }

  std::string file;  // for errors
  std::string text;
  size_t position = 0;
  bool wants_keyword = false;
  int line = 1;
  struct {
    std::string word;
    int line = 0, values = 0;  // read so far
  } command;
  std::map<std::pair<std::string, i32>, int>
      numbered;  // lines of the commands that begin or fill something by its number

  enum class e_Target { none, mode, butt_hit, bayonet };
  c_tweap* weapon = nullptr;
  e_Target target = e_Target::none;  // the last mode of the weapon, or one of its two strokes
  bool has_shot = false;             // the last shot event of that
  s_GM_MissileType* missile = nullptr;

  std::unique_ptr<c_tweap> spare_weapon;
  s_GM_WeapBatch spare_batch;
  s_GM_ShotEvent spare_shot;
  s_GM_MissileType spare_missile;
};
extern c_GM_WeapCompiler GM_weapon_compiler;
