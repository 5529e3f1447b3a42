// What the nodes of a scene bring into a saved game: stages of destruction, bodies, scripts. Each stands there under
// the name by which another run finds its node again.
#pragma once

#include "base/types.h"

struct s_ByteReader;
struct s_ByteWriter;
struct s_NOD;
struct s_SAV_Reader;
struct s_SAV_Writer;

// Saving adds to the block that is being written; loading reads from one.
void GAM_SAV_SaveStages(const s_SAV_Writer& out);
void GAM_SAV_LoadStages(const s_SAV_Reader& in);
void GAM_SAV_SaveBodies(const s_SAV_Writer& out);
void GAM_SAV_LoadBodies(const s_SAV_Reader& in);
void GAM_SAV_SaveGoneBodies(const s_SAV_Writer& out);  // and joints
void GAM_SAV_LoadGoneBodies(const s_SAV_Reader& in);
void GAM_SAV_SaveNodeChanges(const s_SAV_Writer& out);  // what scripts have moved, hidden and switched
void GAM_SAV_LoadNodeChanges(const s_SAV_Reader& in);
void GAM_SAV_SaveGivenScripts(const s_SAV_Writer& out);  // and the nodes whose own one was taken away
void GAM_SAV_LoadGivenScripts(const s_SAV_Reader& in);
void GAM_SAV_NOD_ScriptsSave(const s_SAV_Writer& out, s_NOD*, u32 entity);
void GAM_SAV_EntScriptsLoad(const s_SAV_Reader& in);
void GAM_SAV_SaveScriptFlags(const s_SAV_Writer& out);  // what the scripts of objects asked to be told
void GAM_SAV_LoadScriptFlags(const s_SAV_Reader& in);

void GAM_SaveTesmorObjectStates(s_ByteWriter* out);  // bodies in replays
void GAM_LoadTesmorObjectStates(s_ByteReader* in);
