// Who edits the scene hears here what becomes of it. In a game nobody listens.
#pragma once

#include <string>

#include "base/types.h"

struct s_ED_Turn;
struct s_NOD;

class c_ED_SceneWatcher {
 public:
  virtual ~c_ED_SceneWatcher() = default;
  virtual void OnEmptied() {}                           // everything in it is about to go
  virtual void OnOpened() {}                            // it is as its file says, or a new one
  virtual void OnSaving() {}                            // its file is about to be written
  virtual bool IsBegun(const s_NOD*) { return false; }  // what is only begun has no place in a file
  virtual void OnSaved(const char* /*path*/) {}         // its file is as it is
  virtual void OnChanged() {}                           // something that scene files store
  virtual bool HasChanged() { return true; }            // since it was opened or saved
  virtual void OnNumberFreed(u32 /*index*/) {}          // it no longer means that entity
  virtual void OnRemake(bool /*done*/) {}               // an entity is about to be made anew in its slot, or has been
  // A placing command (e_ED_EntCommand) was done on a node of the entity; null: on the whole entity.
  virtual void OnPlaced(u32 /*index*/, s_NOD* /*sub*/, u32 /*command*/, const s_ED_Turn&) {}
  virtual bool ChooseModel(const std::string& /*missing*/, std::string* /*chosen*/) { return false; }
};
extern c_ED_SceneWatcher* ED_scene_watcher;  // never null
