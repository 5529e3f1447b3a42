// The camera paths of the open scene, as the camera editor makes them. The scene's file holds them; a game plays those
// that were saved as ".anm" files.
#pragma once

#include <memory>

#include "engine/scene/node.h"
#include "game/scene/camera_paths/camera_paths.h"

struct s_ByteReader;
struct s_ByteWriter;

struct s_CAM_Line {
  std::unique_ptr<c_CAM_Anim> anim;
  std::unique_ptr<s_NOD, void (*)(s_NOD*)> object{nullptr, BES_ReleaseNOD};  // rides on the camera
  bool hide_object = false;

  bool ShowsObject() const { return object && !hide_object; }
};
extern std::vector<s_CAM_Line> CAM_lines;  // in the order of the editor's list

void CAM_WriteLines(s_ByteWriter* out);
void CAM_ReadLines(s_ByteReader& in);
