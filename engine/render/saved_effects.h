// What lasts for a while and comes back with a saved game: smoke and fire, flares, lights. Scripts keep their numbers.
#pragma once

struct s_NOD;
struct s_SAV_Reader;

void COM_PtcExt_Save();
// In place of all that last now; `find` reads a node of the scene.
void COM_PtcExt_Load(const s_SAV_Reader& in, s_NOD* (*find)(const s_SAV_Reader& in));
void COM_FLRs_Save();
void COM_FLRs_Load(const s_SAV_Reader& in);
void COM_ExLights_Save();
void COM_ExLights_Load(const s_SAV_Reader& in);
