/*
 * Passes script calls on to the parts of the game that show and say things: the HUD with its
 * radar, the speech queue, key-frame animations, the script camera and cutscenes. Most functions
 * are thin: they drop null pointers, turn script records into the game's own types and hand them
 * to a shared object such as GM_hud or GM_Speech, which keeps the state. The key-frame functions
 * work on an object that the script creates first, then samples by track and time, and releases at
 * the end. SC_DisplayRows ties each function to the signature by which scripts call it.
 */
#include "game/script/functions/display.h"

#include <algorithm>
#include <vector>

#include "engine/core/breadcrumbs.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/scene/node.h"
#include "engine/scene/node_geometry.h"
#include "engine/script/script.h"
#include "game/characters/anim/cutscene.h"
#include "game/characters/hud/hud.h"
#include "game/characters/speech/speech.h"
#include "game/level/physics/destruction.h"
#include "game/level/script_camera.h"
#include "game/level/script_numbers.h"
#include "game/script/functions/path.h"
#include "game/script/functions/rows.h"

// ---- HUD ----

void SC_SetMovieBorders(int on, int at_once) { GM_hud.SetMovieBorders(on != 0, at_once != 0); }
void SC_FadeTo(int target, float rate) { GM_hud.FadeTo(target != 0, rate); }
void SC_HintSet(const char16_t* text) { GM_hud.SetScriptHint(text); }
void SC_ScreenInfo_Set(const s_SC_ScreenInfo* info) { GM_hud.SetScreenInfo(info); }

// Copies the records one at a time through Get and passes on the number really gathered, so a
// count of 70 arrives as 64. The copy lives only until this function returns.
void SC_SP_SetObjectives(u32 count, t_SCR_Arr<s_SC_SP_Objective> objectives) {
  constexpr u32 MOST = 64;
  std::vector<s_SC_SP_Objective> list;
  // The test for a missing array stands in the loop's condition, so that null still reaches the
  // HUD as a list of 0 objectives.
  for (u32 i = 0; objectives && i < std::min(count, MOST); i++) list.push_back(objectives.Get(i));
  GM_hud.SetObjectives(static_cast<u32>(list.size()), list.data());
}

void SC_HUD_InfoIcon_Add(u32 icon, u32 colour, float seconds) { GM_hud.InfoIcon_Add(icon, colour, seconds, nullptr); }
void SC_HUD_InfoIcon_Remove(u32 icon) { GM_hud.InfoIcon_Remove(icon); }
void SC_HUD_AddStateText(const char16_t* text, float queued, float alone, u32 colour, u32 sound) {
  if (text) GM_hud.AddStateText(text, queued, alone, colour, sound);
}
void SC_HUD_SetLeftTopIcon(u32 slot, u32 icon, const char16_t* text) {
  constexpr u32 BLINKS = 100;  // added to the slot's number
  // Slot 103 becomes slot 3 and blinks, while slot 7 stays 7 and is steady. The cast turns an icon
  // of 0xFFFFFFFF back into the -1 that means none.
  const u32 blinks = slot >= BLINKS;
  GM_hud.SetLeftTopIcon(blinks ? slot - BLINKS : slot, static_cast<i32>(icon), text, blinks);
}

void SC_Radar_SetProps(const s_SC_RadarProp* props) {
  if (props) GM_hud.radar.SetProps(props);
}
void SC_Radar_GetProps(s_SC_RadarProp* out) {
  if (out) GM_hud.radar.GetProps(out);
}
// Null goes through here, unlike in the functions around it, because it is a meaningful value: no
// target.
void SC_Radar_SetTarget(const c_Vector3* pos) { GM_hud.radar.SetTarget(pos); }
u32 SC_Radar_ItemAdd(const c_Vector3* pos, u32 icon, float seconds, u32 flags) {
  // A missing position answers 0, the same as a radar that has no room left.
  return pos ? GM_hud.radar.ItemAdd(*pos, icon, seconds, flags) : 0;
}
void SC_Radar_ItemRemove(u32 id) { GM_hud.radar.ItemRemove(id); }
void SC_Radar_ItemUpdatePos(u32 id, const c_Vector3* pos) {
  if (pos) GM_hud.radar.ItemUpdatePos(id, *pos);
}

// ---- speech ----

static s_GM_speech_author AuthorOf(const s_SC_Speech_Author& record) {
  s_SC_SpeechAdd line;  // begins with the same words
  line.player = record.player;
  line.pos = record.pos;
  s_GM_speech_author author;
  author.Set(line);
  return author;
}

void SC_Speech_BatchBegin(u32 number) { GM_Speech.OpenBatch(number); }
void SC_Speech_BatchEnd() { GM_Speech.CloseBatch(); }
void SC_Speech_Add(s_SC_SpeechAdd* line) {
  if (line) GM_Speech.AddItem(line);
}
void SC_Speech_Remove(const s_SC_Speech_Author* author, int also_playing) {
  if (author) GM_Speech.RemoveAuthor(AuthorOf(*author), also_playing);
}
void SC_Speech_RemoveAll(int also_playing) { GM_Speech.RemoveAll(also_playing, false); }
int SC_Speech_IsTalking(const s_SC_Speech_Author* author) { return author && GM_Speech.FindPlaying(AuthorOf(*author)); }
float SC_Speech_GetTalkTime(const s_SC_Speech_Author* author) {
  return author ? GM_Speech.GetTalkTime(AuthorOf(*author)) : 0;
}
void SC_Speech_GetProps(s_SC_SpeechProps* out) {
  const s_GM_speechprops props = GM_Speech.GetProps();
  // The values are matched by position and not by name, so their order must follow the fields of
  // s_SC_SpeechProps.
  if (out) *out = {props.flags, props.range, props.voice_mode};
}
void SC_Speech_SetProps(const s_SC_SpeechProps* props) {
  if (props) GM_Speech.SetProps({props->flags, props->subtitle_range, props->voice_mode});
}

// ---- key-frame animations; the script owns them ----

c_MANM_Animation* SC_MANM_Create(const char* file) {
  const std::string path = SC_Path(file);
  // Noted before the file is touched, so that the breadcrumb already names it while it is being
  // loaded.
  COM_EXCP_SetTxtProc(CRUMB_FILE, path.c_str());
  // A missing file ends here with null, before an animation object is made or noted.
  if (!FS_FileExists(path.c_str())) return nullptr;
  c_MANM_Animation* const anim = new c_MANM_Animation(path.c_str());
  GAM_SAV_NoteKeyFrames(anim, path);
  return anim;
}
void SC_MANM_Release(c_MANM_Animation* anim) {
  // Must come before the delete, while the pointer still stands for a living object.
  SCR_Drop(anim);
  delete anim;
}
u32 SC_MANM_GetIndex(c_MANM_Animation* anim, const char* name) {
  const int track = anim && name ? anim->FindTrack(name) : -1;
  // An unknown name gives this message and then 0, which is also the number of the first track.
  // The caller cannot tell the two apart by the answer.
  if (track < 0) COM_message("SC_MANM_GetIndex(): obj '%s' not found", name);
  return static_cast<u32>(std::max(track, 0));
}
float SC_MANM_GetLength(c_MANM_Animation* anim, u32 index) { return anim ? anim->GetLength(index) : 0; }

// Samples the track into a matrix and writes it into the node. With `relative` the matrix is taken
// as a place in the world and brought into the parent's space first: with an unturned parent at x
// 10 and a key at x 12, the node gets x 2 and so stands at 12. Without it the matrix is used as it
// is.
static void Place(c_MANM_Animation* anim, u32 index, s_NOD* nod, float time, bool relative) {
  c_Matrix place;
  float fov = 0;
  // The sampling comes last in the chain, so it runs only with good pointers, and when it fails
  // the node stays where it was.
  if (!anim || !nod || !nod->pos || !anim->SetMatrixAtTime(index, time, &place, &fov, MANM_MATRIX_ALL)) return;
  if (relative && nod->parent && nod->parent->pos) {
    c_Matrix inverse;
    GAM_MAT_Inverse(*nod->parent->pos->GetWorldMatrixPtr(), &inverse);
    place.MulAssign(inverse);
  }
  BES_POS_FillMoveFromMatrix(nod->pos, &place);
  // Follows the change of place, so that the node's bodies are moved to where it is now.
  GAM_NOD_MoveBodies(nod);
}
void SC_MANM_Set(c_MANM_Animation* anim, u32 index, s_NOD* nod, float time) { Place(anim, index, nod, time, false); }
void SC_MANM_SetRelative(c_MANM_Animation* anim, u32 index, s_NOD* nod, float time) {
  Place(anim, index, nod, time, true);
}

void SC_MANM_Camera_Set(c_MANM_Animation* anim, u32 index, float time) {
  c_Matrix place;
  float fov = 0;
  // Here the track's field of view is used too, which Place leaves aside. If the sampling fails,
  // the camera keeps its place.
  if (anim && anim->SetMatrixAtTime(index, time, &place, &fov, MANM_MATRIX_ALL))
    GAM_script_camera.SetFromMatrix(place, fov);
}

// ---- cutscenes ----

u32 SC_CedMovie_Play(const char* movie, const char* animation) {
  // Both paths are temporaries that last only until this call returns. The answer is 0 whatever
  // happens, here and in SC_CedMovie_Stop.
  GAM_CED_Play(SC_Path(movie).c_str(), SC_Path(animation).c_str());
  return 0;
}
u32 SC_CedMovie_Stop() {
  GAM_CED_Stop(true);
  return 0;
}

t_SC_Rows SC_DisplayRows() {
  // Each text must agree with the C++ parameters: u32 is written unsignedlong, char16_t is
  // unsignedshort, and nodes and animations are plain numbers to the script, hence unsignedlong as
  // well. The array is static, so the result may go on pointing at it after the call.
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_SetMovieBorders(int,int)void", SC_SetMovieBorders),
      SCR_ROW("SC_MANM_Create(*char)unsignedlong", SC_MANM_Create),
      SCR_ROW("SC_MANM_Release(unsignedlong)void", SC_MANM_Release),
      SCR_ROW("SC_MANM_GetIndex(unsignedlong,*char)unsignedlong", SC_MANM_GetIndex),
      SCR_ROW("SC_MANM_Set(unsignedlong,unsignedlong,unsignedlong,float)void", SC_MANM_Set),
      SCR_ROW("SC_MANM_SetRelative(unsignedlong,unsignedlong,unsignedlong,float)void", SC_MANM_SetRelative),
      SCR_ROW("SC_MANM_GetLength(unsignedlong,unsignedlong)float", SC_MANM_GetLength),
      SCR_ROW("SC_MANM_Camera_Set(unsignedlong,unsignedlong,float)void", SC_MANM_Camera_Set),
      SCR_ROW("SC_CedMovie_Play(*char,*char)unsignedlong", SC_CedMovie_Play),
      SCR_ROW("SC_CedMovie_Stop(void)unsignedlong", SC_CedMovie_Stop),
      SCR_ROW("SC_HUD_InfoIcon_Add(unsignedlong,unsignedlong,float)void", SC_HUD_InfoIcon_Add),
      SCR_ROW("SC_HUD_InfoIcon_Remove(unsignedlong)void", SC_HUD_InfoIcon_Remove),
      SCR_ROW("SC_ScreenInfo_Set(*s_SC_ScreenInfo)void", SC_ScreenInfo_Set),
      SCR_ROW("SC_HintSet(*unsignedshort)void", SC_HintSet),
      SCR_ROW("SC_HUD_AddStateText(*unsignedshort,float,float,unsignedlong,unsignedlong)void", SC_HUD_AddStateText),
      SCR_ROW("SC_HUD_SetLeftTopIcon(unsignedlong,unsignedlong,*unsignedshort)void", SC_HUD_SetLeftTopIcon),
      SCR_ROW("SC_FadeTo(int,float)void", SC_FadeTo),
      SCR_ROW("SC_Speech_BatchBegin(unsignedlong)void", SC_Speech_BatchBegin),
      SCR_ROW("SC_Speech_BatchEnd(void)void", SC_Speech_BatchEnd),
      SCR_ROW("SC_Speech_Add(*s_SC_SpeechAdd)void", SC_Speech_Add),
      SCR_ROW("SC_Speech_Remove(*s_SC_Speech_Author,int)void", SC_Speech_Remove),
      SCR_ROW("SC_Speech_RemoveAll(int)void", SC_Speech_RemoveAll),
      SCR_ROW("SC_Speech_IsTalking(*s_SC_Speech_Author)int", SC_Speech_IsTalking),
      SCR_ROW("SC_Speech_GetTalkTime(*s_SC_Speech_Author)float", SC_Speech_GetTalkTime),
      SCR_ROW("SC_Speech_GetProps(*s_SC_SpeechProps)void", SC_Speech_GetProps),
      SCR_ROW("SC_Speech_SetProps(*s_SC_SpeechProps)void", SC_Speech_SetProps),
      SCR_ROW("SC_SP_SetObjectives(unsignedlong,*s_SC_SP_Objective)void", SC_SP_SetObjectives),
      SCR_ROW("SC_Radar_SetProps(*s_SC_RadarProp)void", SC_Radar_SetProps),
      SCR_ROW("SC_Radar_GetProps(*s_SC_RadarProp)void", SC_Radar_GetProps),
      SCR_ROW("SC_Radar_SetTarget(*c_Vector3)void", SC_Radar_SetTarget),
      SCR_ROW("SC_Radar_ItemAdd(*c_Vector3,unsignedlong,float,unsignedlong)unsignedlong", SC_Radar_ItemAdd),
      SCR_ROW("SC_Radar_ItemRemove(unsignedlong)void", SC_Radar_ItemRemove),
      SCR_ROW("SC_Radar_ItemUpdatePos(unsignedlong,*c_Vector3)void", SC_Radar_ItemUpdatePos),
  };
  return rows;
}
