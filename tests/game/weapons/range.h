// The firing range, with the player at its middle, a rifle in his hands.
#pragma once

#include <cmath>

#include "engine/scene/search.h"
#include "game/characters/player.h"
#include "game/core/module.h"
#include "game/frame/frame.h"
#include "game/frame/save_and_load.h"
#include "game/level/save_format.h"
#include "game/players/objects.h"
#include "game/players/who_plays.h"
#include "game/scene/entity_list.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/weapon.h"
#include "tests/drive/played_game.h"

// Puts the player into a level with a fixed set of keys and gives the tests ways to press them,
// look, move and save. Enter waits until he is in play and has a weapon, and then binds the
// controls, which Key and Hold rely on. LookAt and StandAt set the character's state directly,
// without any key.
enum : u32 { PISTOL = 2, RIFLE = 22, MACHINE_GUN = 37, GRENADE = 59, RIFLE_ROUNDS = 2 };

class c_Range : public c_PlayedGame {
 protected:
  void SetUp() override { Enter("levels\\range\\range.sco"); }
  void Enter(const char* level) {
    ASSERT_TRUE(StartLevel(level));
    ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && Me().GetCurWeapon(); }));
    // Whatever the profile says, each control has a key of its own.
    GAM_controls.mouse_look = 0;
    for (s_INP_UniControl& control : GAM_controls.ctl) control = {};
    for (size_t i = 0; i < std::size(USED); i++)
      GAM_controls.ctl[USED[i]] = {INP_DEV_KEYBOARD, 0, static_cast<u8>(FIRST_KEY + i), 0};
    Seconds(1.5f);
  }

  static c_GM_player& Me() { return *GM_LocalCharacter(); }
  static c_GM_player& Target() {  // the one nearest to the middle, dead or alive
    c_GM_player* nearest = nullptr;
    GNT_players->ForEachGMPlayer([&](c_GM_player* other) {
      if (other != &Me() && (!nearest || other->pos.Length2() < nearest->pos.Length2())) nearest = other;
    });
    return *nearest;
  }
  static s_NOD* Nod(const char* entity, const char* part = nullptr) {
    s_NOD* const root = BES_GetNodEntity(ED_ent_list.root_nod, entity);
    return part ? BES_GetNod(root, part) : root;
  }

  static void Key(e_GAM_CTL control, int down) {
    desk::Key(static_cast<int>(INP_VkFromScan(GAM_controls.ctl[control].code)), down);
  }
  // The two frames after the release let the game see the key up before the next press.
  void Hold(e_GAM_CTL control, float seconds = 0.04f) {
    Key(control, 1);
    Seconds(seconds);
    Key(control, 0);
    Frames(2);
  }
  // Yaw 0 looks along y and a negative pitch looks up: a point that is (0, 3, 4) away from the eye
  // gives yaw 0 and pitch -atan2(4, 3), about -0.93. Because turning moves the eye, the angles are
  // worked out three times, each from its new place.
  void LookAt(const c_Vector3& point) {
    for (int i = 0; i < 3; i++) {  // the eye moves with the head
      c_Vector3 eye;
      Me().GetWorldViewPos(&eye);
      const c_Vector3 way = point - eye;
      Me().view.yaw = std::atan2(way.x, way.y);
      Me().view.pitch = -std::atan2(way.z, std::hypot(way.x, way.y));
      Frames(3);
    }
  }
  void StandAt(const c_Vector3& at, const c_Vector3& facing) {
    Me().SetPos_FromScript(&at, nullptr, nullptr, 0);
    Seconds(0.3f);
    LookAt(facing);
  }
  void SaveAndLoad() {
    ASSERT_TRUE(GAM_SAV_Save("range.k3g", nullptr));
    ASSERT_TRUE(GAM_SAV_LoadFresh("range.k3g"));
    ASSERT_TRUE(Until([] { return GM_CharacterInPlay(GM_LocalPlayer()) && !GAM_IsLevelLoading(); }));
  }

 private:
  static constexpr u8 FIRST_KEY = 0x10;  // Q, and on along its row
  // The place in this list decides the key: CTL_FORWARD gets code 0x10, CTL_FIRE, the fifth, 0x14,
  // and the last of the 15 gets 0x1E. Enter clears all other controls, so one that a test presses
  // has to be listed here.
  static constexpr e_GAM_CTL USED[] = {CTL_FORWARD,   CTL_BACK,   CTL_LEFT,        CTL_RIGHT,          CTL_FIRE,
                                       CTL_FIRE_MODE, CTL_RELOAD, CTL_USE,         CTL_WEAPON_SPECIAL, CTL_AIM,
                                       CTL_JUMP,      CTL_PRONE,  CTL_WEAPON_SLOT, CTL_BAYONET,        CTL_BUTT_STROKE};
};
