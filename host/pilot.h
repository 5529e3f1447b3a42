// Steps that play as a person does: they look at the game and answer with keys and mouse, so a recorded game still
// comes to its end when somebody stands a metre further left.
#pragma once

#include <string>
#include <vector>

#include "base/math.h"
#include "engine/desktop/steps.h"

class c_GM_player;

class c_Pilot {
 public:
  std::vector<desk::s_VERB> Verbs();
  bool PulledTrigger() const { return pulled; }  // in this frame
  void EndFrame();

 private:
  using t_Goal = desk::e_STEP (c_Pilot::*)(c_GM_player*, const desk::s_STEP&, std::string*);
  desk::e_STEP Pursue(t_Goal goal, const desk::s_STEP& step, std::string* error);

  desk::e_STEP Hold(c_GM_player* me, const desk::s_STEP& step, std::string* error);
  desk::e_STEP Face(c_GM_player* me, const desk::s_STEP& step, std::string* error);
  desk::e_STEP Walk(c_GM_player* me, const desk::s_STEP& step, std::string* error);
  desk::e_STEP Use(c_GM_player* me, const desk::s_STEP& step, std::string* error);
  desk::e_STEP Drive(c_GM_player* me, const desk::s_STEP& step, std::string* error);
  desk::e_STEP Brake(c_GM_player* me, const desk::s_STEP& step, std::string* error);
  desk::e_STEP Fight(c_GM_player* me, const desk::s_STEP& step, std::string* error);

  float TurnTo(c_GM_player* me, const c_Vector3& point);  // answers the angle that is left
  void Approach(c_GM_player* me, const c_Vector3& goal, bool run);
  void GetUnstuck(c_GM_player* me);
  void TapUse();
  void Shoot(c_GM_player* me, const c_Vector3& point);
  void Want(u32 control) { wanted |= u64{1} << control; }
  void PressWanted();

  u64 wanted = 0, down = 0;             // a bit for each control
  bool pulled = false, turned = false;  // in this frame
  struct {
    u64 began = 0, ticked = 0;  // game clock; 0: no step is under way
    float time = 0, dt = 0;
    float next_shot = 0, next_use = 0;
    c_Vector3 passed;  // where he was at `passed_at`
    float passed_at = 0, sidestep_until = 0;
    u32 sidesteps = 0;
    bool used = false;
  } goal;
};

// "X,Y,Z", or a character or a thing of the scene by its name, "NAME+Z" that much higher.
bool FindPlace(const std::string& word, c_Vector3* out);
