// What GAM_ED_AIARRAY_Manager is told, with its two arguments.
#pragma once

#include <vector>

#include "base/math.h"
#include "base/types.h"

struct s_AIA_PolyData;

enum e_AIA_command : i32 {
  AIA_COMMAND_SET_DIALOG = 0,  // window of the tab
  AIA_COMMAND_MOUSE = 1,
  AIA_COMMAND_RENDER = 2,         // polygon node or null
  AIA_COMMAND_FINISH = 100,       // with an argument that is not null the tool stays at work
  AIA_COMMAND_CREATE_POLY = 200,  // e_AIA_PolyKind as a number
  AIA_COMMAND_TARGET_MODE = 201,
  AIA_COMMAND_INSERT_MODE = 202,
  AIA_COMMAND_VERTEX_DELETED = 300,   // node
  AIA_COMMAND_POLY_DELETED = 301,     // node
  AIA_COMMAND_POLY_DUPLICATED = 302,  // the copy
  AIA_COMMAND_WELD_SELECTED = 303,
  AIA_COMMAND_SET_WELD_DIST = 304,  // float*, as all distances
  AIA_COMMAND_GET_WELD_DIST = 305,
  AIA_COMMAND_GET_AUTOSELECT = 306,  // u32*
  AIA_COMMAND_SET_AUTOSELECT = 307,  // the value as a number
  AIA_COMMAND_GET_PICK_DIST = 308,
  AIA_COMMAND_SET_PICK_DIST = 309,
  AIA_COMMAND_GET_SNAP_DIST = 310,
  AIA_COMMAND_SET_SNAP_DIST = 311,
  AIA_COMMAND_RAY_TEST = 400,        // s_AIA_RayTest
  AIA_COMMAND_SELECT_NEAR = 401,     // c_Vector3*
  AIA_COMMAND_DRAW_OUTLINE = 500,    // polygon node, the colour as a number
  AIA_COMMAND_GET_POLY_COLOR = 501,  // vertex node, u32 out
  AIA_COMMAND_SELECT_POLYS_OF_VERTICES = 502,
  AIA_COMMAND_SELECT_VERTICES_OF_POLYS = 503,
  AIA_COMMAND_KEEP_VERTICES_OF_SELECTED_POLYS = 504,
  AIA_COMMAND_CANCEL_POLY = 505,  // arguments as for AIA_COMMAND_FINISH
};
enum e_AIA_retval : i32 { AIA_RETVAL_OK = 0, AIA_RETVAL_NO_RIGHTS = -2 };

// The boxes of the tab that stay checked while their tool is at work.
enum e_AIA_ToolBox : int { AIA_BOX_WALKABLE = 1049, AIA_BOX_HOLE = 1050, AIA_BOX_TARGET = 1052, AIA_BOX_INSERT = 1053 };

constexpr float AIA_NO_HIT = 1e20f;
struct s_AIA_RayTest {
  c_Vector3 origin, direction;
  const s_AIA_PolyData* polygon = nullptr;
  float result = AIA_NO_HIT;  // in lengths of `direction`
  c_Vector3 normal{};
};

bool ED_AIARRAY_IsBeingDrawn(u32 vertex);  // of an area that is not closed yet: no step of the journal knows it
bool ED_AIARRAY_IsDrawing();
bool ED_AIARRAY_TakeBackCorner();  // the last one; false: no area is being drawn
// Closed where it is, or given up; the tool stays at work. Gives the corners.
std::vector<c_Vector3> ED_AIARRAY_EndDrawing();
// An area that is only begun is no part of the scene yet: its corners go while that is played, and come back.
std::vector<c_Vector3> ED_AIARRAY_TakeBegun();
void ED_AIARRAY_GoOn(const std::vector<c_Vector3>& corners);

e_AIA_retval GAM_ED_AIARRAY_Manager(e_AIA_command command, void* a, void* b);
