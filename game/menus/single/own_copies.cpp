/*
 * Finds the levels for which the player's own file hides one of the game's, and lets him choose
 * before the start. One answer moves his copies aside; the other stores a number made from the
 * game's file, so that the question returns when that file changes. GMENU_ReadChosenCopy later
 * recognises the first answer by the moved copy.
 */
#include "game/menus/single/own_copies.h"

#include "base/hash.h"
#include "engine/core/messages.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "game/core/settings/profile_store.h"

namespace {

constexpr const char* KEPT =
    "own_copies";  // in the profile's store: the game's own level that was refused, by its scene

// Tells the game's own level from what it was and will be; 0: there is none.
i32 NumberOfShipped(const std::string& scene) {
  std::vector<u8> bytes;
  // For this folder the game's files now win, so FS_OWN below means that the game has no such
  // scene. The usual order must be back before returning, since IsUndecided relies on it.
  FS_ReadShippedFirst(scene.substr(0, scene.rfind('\\')).c_str());
  if (FS_Find(scene.c_str()) != FS_OWN) FS_ReadAll(scene.c_str(), &bytes);
  FS_ReadShippedFirst(nullptr);
  // Setting the lowest bit keeps 0 free for "none": a hash of 16 becomes 17.
  return bytes.empty() ? 0 : static_cast<i32>(SipHash(bytes.data(), bytes.size(), {}) | 1);
}

bool IsUndecided(const s_GM_CampaignLevel& level) {
  if (FS_Find(level.file.c_str()) != FS_OWN) return false;
  const i32 shipped = NumberOfShipped(level.file);
  // If 71 was stored and the game's file now gives 93, the player is asked again.
  return shipped && GMENU_SaveDir_ReadInt(KEPT, level.file.c_str()) != shipped;
}

std::string NameAside(const std::string& scene) { return scene.substr(0, scene.rfind('.')) + "_mine"; }

// Beside the other one the editor goes on with it.
void PutAside(const std::string& scene) {
  const std::string name = NameAside(scene);
  std::string copy = name + ".sco";
  // Takes the first free name: a_mine.sco, then a_mine2.sco, a_mine3.sco.
  for (int number = 2; FS_FileExists(copy.c_str()); number++) copy = FMT_Text("%s%d.sco", name, number);
  std::vector<u8> bytes;
  FS_SetWritable(scene.c_str());
  const bool kept = FS_ReadAll(scene.c_str(), &bytes) && fwriteall_safe(copy.c_str(), bytes.data(), bytes.size());
  // The original goes only after its copy is written completely. If that fails it stays in place,
  // and the level is still undecided at the next start.
  if (!kept || !FS_Delete(scene.c_str())) COM_message("Cannot rename %s to %s", scene, copy);
}

}  // namespace

void GMENU_ReadChosenCopy(const std::string& scene) {
  const bool is_mine_aside = FS_Find(scene.c_str()) != FS_OWN && FS_FileExists((NameAside(scene) + ".sco").c_str());
  if (is_mine_aside) FS_ReadShippedFirst(scene.substr(0, scene.rfind('\\')).c_str());
}

void GMENU_StartAfterOwnCopies(c_GMENU_Page* page, const std::vector<s_GM_CampaignLevel>& levels,
                               std::function<void()> start) {
  std::vector<std::string> scenes;
  std::u16string names;
  for (const s_GM_CampaignLevel& level : levels) {
    if (!IsUndecided(level)) continue;
    scenes.push_back(level.file);
    names += (names.empty() ? u"" : u", ") + std::u16string(WTXT_Get(level.name_text));
  }
  if (scenes.empty()) return start();
  // One answer covers all the scenes listed. The callbacks hold copies of `scenes` and `start`, so
  // they don't depend on this call's variables.
  page->Ask(
      TXT_OWN_LEVELS, GMENU_Format(TXT_OWN_COPIES_QUESTION, names),
      [=] {
        for (const std::string& scene : scenes) PutAside(scene);
        start();
      },
      [=] {
        for (const std::string& scene : scenes) GMENU_SaveDir_WriteInt(KEPT, scene.c_str(), NumberOfShipped(scene));
        start();
      });
}
