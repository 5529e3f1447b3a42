// The yard: the test floor with scripts, a door, a pane, a crate, plants and rain.
#pragma once

#include <cstring>
#include <sstream>

#include "engine/core/log.h"
#include "engine/desktop/pictures.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/physics/bodies.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/level/level.h"
#include "game/level/level_script.h"
#include "game/level/physics/doors.h"
#include "game/level/physics/glass.h"
#include "game/net/core/network_game.h"
#include "game/scene/entity_list.h"
#include "tests/drive/played_game.h"

using t_Bytes = std::vector<u8>;

// Base of the scene tests: finds things of the yard by name, sets them moving, and reads or alters
// files as plain bytes. The lookups expect the entity to exist.
class c_Yard : public c_PlayedGame {
 protected:
  static constexpr const char* YARD = "levels\\test\\yard.sco";
  enum { LEVEL_TICKS = 900, CRATE_TICKS, WATCH_TICKS };  // shared variables of its scripts

  // Moves log_read to the end of the log, so that the first call in a test returns only its own
  // events.
  c_Yard() { Events(); }  // those of earlier tests

  static s_NOD* Entity(const char* name) { return BES_GetNodEntity(ED_ent_list.root_nod, name); }
  static s_NOD* Body(const char* entity) { return Entity(entity)->children.at(0); }
  static c_GNT_Door& Door() { return GNT_doors.doors.at(0); }

  static s_Tesmor_obj_state State(s_NOD* nod) {
    s_Tesmor_obj_state state;
    EXPECT_TRUE(COM_Tesmor_GetState(nod, &state));
    return state;
  }
  // Changes place and velocity and keeps the rest of the body's state. The body is woken
  // afterwards, since one at rest is not simulated and would stay where it was put.
  static void Throw(s_NOD* nod, const c_Vector3& from, const c_Vector3& velocity = {}) {
    s_Tesmor_obj_state state = State(nod);
    state.pos = from;
    state.lin_vel = velocity;
    COM_Tesmor_SetState(nod, &state, 1);
    COM_Tesmor_WakeUp(nod);
  }
  static void AskToOpenDoor() { GM_level_script.PostMessage(3, 0, 0, nullptr); }

  // Knocks out the fragment at the pane's upper left corner.
  static void HitPane() {
    // Two events, in this order: the first hands over the pane's body with its present state, the
    // second is a hit on that pane. The exchange moves the body from `fragment` to `pane` and
    // leaves `fragment` null for the hit.
    s_GAM_DSTR_Event event;
    event.fragment = Body("window");
    event.state = State(event.fragment);
    GM_level.destructibles->AddEvent(event);
    event.kind = DSTR_HIT;
    event.pane = std::exchange(event.fragment, nullptr);
    event.point = {-2.45f, 5, 1.7f};
    event.push = {0, 1, 0};
    event.knock_out_radius = 0;
    GM_level.destructibles->AddEvent(event);
  }
  // A letter for each: held, loose or gone.
  static std::string Fragments() {
    const s_GAM_DSTR_Broken* broken = GM_level.destructibles->FindBroken(Body("window"));
    // A pane that nothing has broken yet has no record. Afterwards the text has one letter per
    // fragment in their order, "-Hl" for one gone, one held and one loose.
    if (!broken) return "whole";
    std::string states;
    for (const s_GAM_DSTR_Fragment* fragment : broken->fragments)
      states += !fragment ? '-' : fragment->loose ? 'l' : 'H';
    return states;
  }

  // What the scripts have logged since the last call.
  std::string Events() {
    const std::string log = LOG_F_GetLogText(0) ? LOG_F_GetLogText(0) : "";
    std::string events;
    // Starts where the last call stopped. A line "yard: open" adds "open, "; one without a line
    // end is taken up to the end of the log.
    for (size_t at = log.find("yard: ", log_read); at != std::string::npos; at = log.find("yard: ", at + 1))
      events += log.substr(at + 6, log.find_first_of("\r\n", at) - at - 6) + ", ";
    log_read = log.size();
    return events;
  }
  // Takes the waiting lines out of the log, also those that don't match. Ask once per action, as a
  // second question would not find them again.
  static bool Told(const char* words) {
    for (const std::string& line : desk::TakeLog())
      if (line.find(words) != std::string::npos) return true;
    return false;
  }

  static t_Bytes Read(const std::string& path) {
    t_Bytes bytes;
    EXPECT_TRUE(FS_ReadAll(path.c_str(), &bytes)) << path;
    return bytes;
  }
  static void Write(const std::string& path, const t_Bytes& bytes) {
    COM_CreateDirForFile(path.c_str());
    EXPECT_TRUE(fwriteall_safe(path.c_str(), bytes.data(), bytes.size())) << path;
  }
  static u32 Word(const t_Bytes& bytes, size_t at) {
    u32 word = 0;
    // Asking for the word's last byte makes at() throw if the word reaches past the end; stepping
    // back 3 gives its start. memcpy allows any alignment.
    memcpy(&word, &bytes.at(at + 3) - 3, sizeof word);
    return word;
  }
  // Works on its own copy, so one good file can serve for many damaged ones.
  static t_Bytes WithWord(t_Bytes bytes, size_t at, u32 word) {
    memcpy(&bytes.at(at + 3) - 3, &word, sizeof word);
    return bytes;
  }
  // The size must not exceed that of the bytes; it is not checked.
  static t_Bytes Cut(const t_Bytes& bytes, size_t size) { return {bytes.data(), bytes.data() + size}; }
  // The text may contain zeros, and the result is npos if it does not occur.
  static size_t Find(const t_Bytes& bytes, std::string_view text) {
    return std::string_view(reinterpret_cast<const char*>(bytes.data()), bytes.size()).find(text);
  }

  size_t log_read = 0;
};
