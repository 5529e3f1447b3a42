/*
 * Keeps track of the one map archive in use and rebuilds the renderer's texture database around
 * it. A switch unloads the old archive if another is wanted or the old one was replaced, then
 * loads the wanted one. The name is remembered between calls in `mounted`.
 */
#include "game/level/physics/level_archive.h"

#include <string>

#include "engine/core/messages.h"
#include "engine/files/archive.h"
#include "engine/files/of_files.h"
#include "engine/files/paths.h"
#include "engine/render/i3d_driver.h"

static std::string mounted;  // empty = none

void GAM_TEXDB_Reload() {
  if (!I3D_driver) return;
  I3D_driver->TexDB_Clear();
  I3D_driver->TexDB_Load("dev\\texdb.dat");
  s_BF_FindFile find;
  for (const char* file = BF_FindFirstFile("dev\\texdb_*.dat", false, &find); file; file = BF_FindNextFile(&find))
    I3D_driver->TexDB_Load(file);
}

bool GAM_SwitchLevelBF(const char* archive) {
  FS_ReadShippedFirst(nullptr);
  const std::string wanted = archive ? archive : "";
  if (wanted != mounted || BF_IsReplaced(mounted.c_str())) {
    const int error = mounted.empty() ? BF_DONE : BF_UnloadBF(mounted.c_str());
    if (error) COM_message("BF_UnloadBF(%s) error %d", mounted, error);
    mounted.clear();
    FS_EndFiles();
  }
  const int error = archive ? BF_LoadBF(archive, BF_MOUNT_USER_MAP) : BF_DONE;
  if (error) COM_message("BF_LoadBF(%s) error %d", archive, error);
  if (!error) mounted = wanted;
  // Runs after a failed load too, since the old archive may already be gone by then.
  GAM_TEXDB_Reload();
  return !error;
}
