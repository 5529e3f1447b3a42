// What lasts for a while and comes back with a saved game: smoke and fire, flares, lights. Scripts keep their numbers.
#pragma once

struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

void COM_PtcExt_Save(const s_SAV_Writer& out);
// In place of all that last now; `find` reads a node of the scene.
void COM_PtcExt_Load(const s_SAV_Reader& in, s_NOD* (*find)(const s_SAV_Reader& in));
void COM_FLRs_Save(const s_SAV_Writer& out);
void COM_FLRs_Load(const s_SAV_Reader& in);
void COM_ExLights_Save(const s_SAV_Writer& out);
void COM_ExLights_Load(const s_SAV_Reader& in);

// For a level that begins anew: what they have made, and all particles that fly.
void COM_PtcExt_ForgetEndedScripts();
void COM_FLRs_ForgetEndedScripts();
void COM_ExLights_ForgetEndedScripts();
