// The animation editor: ties sounds and surface effects to moments of character animations, shown on a preview.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/desktop/windows.h"
#include "engine/scene/node.h"
#include "engine/skeleton/pose.h"
#include "game/characters/anim/animation_events.h"
#include "game/characters/anim/events.h"
#include "game/characters/camera/camera.h"

struct c_COM_ColMat;
class c_tweap;

// Controls that more than the window's procedure touch.
enum : int {
  ANIMED_ID_TIME = 1052,
  ANIMED_ID_SPEED = 1053,
  ANIMED_ID_SLIDER = 1092,
  ANIMED_ID_ANIMS = 1124,
  ANIMED_ID_INFO = 1125,
  ANIMED_ID_EVENTS = 1126,
  ANIMED_ID_PATH = 1433,
};
constexpr int ANIMED_SLIDER_STEPS = 1000;
constexpr float ANIMED_NEAR_TIME = 0.05f;  // events this close to the time are "under" it

struct s_ED_AnimEdAnim {
  std::string path, text;
  std::unique_ptr<c_ske_stream, void (*)(c_ske_stream*)> stream{nullptr, GAM_ANM_Release};
  float length = 0, last_frame_time = 0;  // seconds
  bool changed = false;                   // the events differ from their file
  c_ED_ANM_stg table;
  i32 selected_event = 0;

  s_ED_AnmEvent* SelectedEvent() {
    return static_cast<size_t>(selected_event) < table.events.size() ? &table.events[selected_event] : nullptr;
  }
};

struct s_ED_AnimEdModel {
  std::unique_ptr<s_NOD, void (*)(s_NOD*)> nod{nullptr, BES_ReleaseNOD};
  std::unique_ptr<c_ISKE, void (*)(c_ISKE*)> iske{nullptr, ISKE_Release};
  std::string name;  // of its file, without folder and extension
};

enum class e_ED_PlayMode { stopped, forward, backward };

struct s_ED_AnimEdState {
  s_WND* window = nullptr;
  std::vector<std::unique_ptr<s_ED_AnimEdAnim>> anims;  // sorted by text, as in the list
  s_ED_AnimEdAnim* selected = nullptr;
  std::vector<u8> sto_copy;  // its events file as it was when it was chosen; empty = none
  s_ED_AnimEdAnim default_anim;
  bool wrote_events = false;  // since it was opened

  e_ED_PlayMode play_mode = e_ED_PlayMode::stopped;
  float time = 0, speed = 1;
  bool loop = true;
  float shown_time = -1, shown_speed = -1, slider_time = -1;
  bool fills_fields = false;        // their rounded texts are not read back
  bool time_changed = false;        // the next tick selects the event under the time
  bool event_follows_time = false;  // the selected event moves with the time

  const c_COM_ColMat* material = nullptr;
  u32 weapon_id = 0;
  i32 forced_lod = -1;
  s_ED_AnimEdModel body, head;
  c_Vector3 place;                // where he stands
  c_GM_player* wearer = nullptr;  // owned; a character that only carries the equipment
  std::string equipment[2];       // ini files for the body and for the head
  s_NOD* weapon = nullptr;        // owned
  const c_tweap* weapon_type = nullptr;
  s_GAM_FreeCamera view_before;
};
extern s_ED_AnimEdState ED_animed;

// --- animations ---
s_ED_AnimEdAnim* ED_ANIMED_AddAnim(const std::string& path);  // the listed one, if any; null = refused
void ED_ANIMED_AddChosenAnims();
void ED_ANIMED_AddAllAnims();
void ED_ANIMED_ChooseAnim(s_ED_AnimEdAnim*);  // saves the one before
void ED_ANIMED_RemoveAnim();
void ED_ANIMED_RemoveAllAnims();
void ED_ANIMED_SaveEvents();
void ED_ANIMED_RevertEvents();
void ED_ANIMED_RestoreShippedEvents();
float ED_ANIMED_LastFrameTime();  // 1 without a selected animation

// --- events ---
void ED_ANIMED_FillEventList();
void ED_ANIMED_AddEvent();
void ED_ANIMED_EditEvent();
void ED_ANIMED_DeleteEvent();
void ED_ANIMED_ChooseEvent();

// --- the preview character ---
void ED_ANIMED_LoadBody(const std::string& file);  // its settings are in the ini file of that name
void ED_ANIMED_LoadHead(const std::string& file);
void ED_ANIMED_CreatePreviewCharacter();  // anew
void ED_ANIMED_ReleasePreviewCharacter();
void ED_ANIMED_AttachWeapon(c_ISKE* body);
void ED_ANIMED_LookAtPreview();
void ED_ANIMED_TestLips();

// --- playback ---
void ED_ANIMED_SetTime(float time);
void ED_ANIMED_Advance(float step);
