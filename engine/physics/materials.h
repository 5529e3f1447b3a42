// Surface materials: what a bullet, a step or a fall does on wood, water, flesh. One per two-letter code.
#pragma once

#include "engine/physics/shapes.h"

// Reads "ini\colmat.ini"; without it, or for codes it lacks, the built-in set holds. True = the file was read.
bool COM_ColMat_InitFromIni();
// Materials keep their addresses over Release and InitFromIni, so faces stay valid through a reload.
void COM_ColMat_Release();

c_COM_ColMat* COM_COLMAT_Get(u32 first, u32 second);  // 0..25, 0..26 (0 = one-letter material); null = undefined
// `code`: two characters, low byte first, any case, '-' = no second letter. exact false falls back to the first letter
// alone.
c_COM_ColMat* COM_COLMAT_GetFromName(u32 code, bool exact);
// Null when the material has no entry for the group.
const s_COM_ColMat_MissileGroup* COM_ColMat_Get_MissileGroup(u32 group, const c_COM_ColMat*);
// The surface event `id` of the face that the line from `pos` along `dir` meets first; `to_surface` leads there.
const s_COM_ColMat_CharEvent* COM_ColMat_GetCharEvent(u32 id, const c_Vector3* pos, const c_Vector3* dir,
                                                      c_Vector3* to_surface);

// Physics shapes of a node, for the editor's material report.
struct s_PhsShapes {
  u32 count = 0;
  u16* codes = nullptr;  // material of each shape, null when the shapes have none of their own
};
bool COM_PhsShapes_Init(s_NOD*, s_PhsShapes* out);
void COM_PhsShapes_Release(s_PhsShapes*);
