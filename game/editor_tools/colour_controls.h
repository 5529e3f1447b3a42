// Colours on the editor's pages: a swatch with three edits of 0 to 255, and the colour dialog.
#pragma once

#include "game/editor/view/modes.h"

// True = the user chose another colour.
bool ED_ChooseColor(s_WND* owner, u32* bgr);
bool ED_ChooseColourFloat(s_WND* owner, c_Vector3* colour);
bool ED_PROPTAB_ChooseColorTriple(s_WND* page, int red, int green, int blue);  // from the edits, and typed into them

// These serve the swatches of the properties and water pages, which know their edits; other ids are passed over.
void ED_PaintColourSwatch(s_WND* page, int swatch);
s_ED_PickControls ED_GetSwatchControls(s_WND* page, int swatch);

bool ED_IsShiftDown();  // a click on a swatch then takes the colour from the view
