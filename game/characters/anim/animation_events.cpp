/*
 * Loads the events that lie beside an animation under its name with the extension .sto, and frees
 * a stream together with its events through GM_Retire.
 */
#include "game/characters/anim/animation_events.h"

#include <memory>
#include <string>

#include "engine/core/text_helpers.h"
#include "engine/files/archive.h"
#include "engine/skeleton/animation_file.h"
#include "game/characters/anim/events.h"
#include "game/core/retire.h"

c_ED_ANM_stg* GAM_ANM_LoadEvents(const char* animation) {
  std::string path = animation;
  COM_TXT_CutFilenameExtension(path.data());
  // The cut shortens the text but not the string's own length, so c_str() measures it anew before
  // the extension goes on.
  path = path.c_str() + std::string(".sto");
  if (!BF_FileExist(path.c_str())) return nullptr;
  auto events = std::make_unique<c_ED_ANM_stg>();
  events->LoadEvents(path.c_str());
  return events.release();
}

static void Free(void* gone) {
  auto* const stream = static_cast<c_ske_stream*>(gone);
  if (stream->events) c_ED_ANM_stg::Release(static_cast<c_ED_ANM_stg*>(stream->events), true);
  stream->events = nullptr;
  ISKE_ReleaseAnimData(stream);
}

void GAM_ANM_Release(c_ske_stream* stream) {
  if (stream) GM_Retire(stream, Free);
}
