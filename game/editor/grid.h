// The editor's grid.
#pragma once

void ED_GRID_Init();  // with the stored settings; sets the check marks of its menu
void ED_GRID_Release();
