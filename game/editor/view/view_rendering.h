// What the editor draws over the scene.
#pragma once

#include "base/math.h"
#include "base/types.h"

class c_ED_entity;
struct s_NOD;

struct s_ED_RubberBand {  // pixels of the view
  bool active = false;
  i32 x0 = 0, y0 = 0, x1 = 0, y1 = 0;
  bool IsRectangle() const;  // a smaller drag is a click
};
extern s_ED_RubberBand ED_rubber_band;
void ED_RUBBERBAND_Draw(u32 argb);

extern bool ED_view_is_plain;  // as a game shows it, while a picture is taken
void ED_DrawPlainView();

struct s_ED_LodPreview {  // written by the properties page
  bool on = false;
  i32 stage = 0;
  bool second_switch = false;
};
extern s_ED_LodPreview ED_lod_preview;
void ED_PROPTAB_ApplyLodPreview(bool apply);  // false: the first selected object chooses its level by distance again

u32 ED_HiddenKinds();  // e_REN_Hide: what the designer has switched off
void ED_ENT_DrawSelected(const c_ED_entity&, s_NOD* sub);
void ED_ENT_DrawBox(const c_ED_entity&, s_NOD* sub, u32 argb);
void ED_DrawLine(c_Vector3 from, c_Vector3 to, u32 argb);
void ED_DrawArrow(c_Vector3 position, c_Vector3 direction);
