/*
 * Makes a user map and tries it out as a server would. The entries are written to a folder below
 * /tmp, their scripts are compiled there, and all is packed; then the archive is put into the
 * game's list of maps and mounted, and its files and its level are checked. A fault that is
 * returned stops the work, while what only some players would miss is printed and lets the map
 * pass. The order matters, since `FS_Init` is called twice and decides which files the later calls
 * find.
 */
#include "tools/pack/user_map.h"

#include <stdlib.h>

#include <algorithm>
#include <filesystem>
#include <set>

#include "base/codepage.h"
#include "base/format.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "engine/files/archive.h"
#include "engine/files/folders.h"
#include "engine/files/paths.h"
#include "engine/files/safe_file.h"
#include "engine/render/soft_driver.h"
#include "engine/render/textures.h"
#include "engine/scene/node.h"
#include "engine/script/api.h"
#include "engine/sound/sound_tables.h"
#include "game/ai/navigation/builder.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/core/module.h"
#include "game/frame/node_hook.h"
#include "game/net/rules/maps.h"
#include "game/net/rules/mode_script.h"
#include "game/scene/entity_list.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/scenes.h"
#include "game/script/api.h"

namespace fs = std::filesystem;

// Gives names one form for comparing, so that G/A.bes and g\a.bes are equal.
static std::string Small(const std::string& path) {
  std::string small = TXT_Lower(path);
  std::ranges::replace(small, '/', '\\');
  return small;
}

// Its versions, and without what was measured on the author's machine.
static void CompleteMap(std::vector<s_BF_PackEntry>* entries) {
  std::erase_if(*entries, [](const s_BF_PackEntry& entry) { return Small(entry.name).ends_with("\\fpstester.dat"); });
  constexpr u8 FORMAT = 1;
  // Low byte first: a version of 1234 would be stored as 210, 4, 0, 0.
  entries->push_back({"gev.dat", {GAM_NET_VERSION & 255, GAM_NET_VERSION >> 8, 0, 0}});
  entries->push_back({"ver.dat", {FORMAT, 0, 0, 0}});
}

// Each script gets its program, whatever its author has compiled before. Answers the compiler's errors.
static std::string CompileScripts(std::vector<s_BF_PackEntry>* entries) {
  std::vector<std::string> sources;
  for (const s_BF_PackEntry& entry : *entries) {
    const std::string name = Small(entry.name);
    if (name.ends_with(".c")) sources.push_back(name);
    COM_CreateDirForFile(name.c_str());
    if (!fwriteall_safe(name.c_str(), entry.data.data(), entry.data.size())) return "there is no room in /tmp";
  }
  GAM_SCR_DeclareApi();
  std::string errors;
  for (const std::string& source : SCR_LeaveOutParts(SCR_GetApi().include_folder, sources)) {
    // Cuts only the c: "main.c" becomes "main." and then "main.scr".
    s_BF_PackEntry program = {source.substr(0, source.size() - 1) + "scr", {}};
    const char* const wrong = SCR_CompileFile(SCR_GetApi().include_folder, source.c_str(), &program.data);
    // Goes on after an error, so that the author gets the errors of all scripts at once.
    if (wrong) errors += std::string("\n") + wrong;
    if (const char* const warnings = SCR_ReturnWarnings()) fputs(TXT_AsUtf8(warnings).c_str(), stderr);
    // A program that the author packed himself goes first, or the list would have two of that
    // name.
    std::erase_if(*entries, [&](const s_BF_PackEntry& entry) { return Small(entry.name) == program.name; });
    entries->push_back(std::move(program));
  }
  return errors;
}

// The last line of the game's own log of its maps, in an author's words.
static std::string GetRefusal() {
  constexpr std::pair<const char*, const char*> WORDS[] = {
      {"[A]", "the folder has no usermap.ini, or one that is longer than 64 KB"},
      {"[C]", "usermap.ini gives the map no number: usermapid = 17"},
      {"[D]", "usermap.ini lacks [MpMap] with sco and name, or a name in it is no file of the game"}};
  std::vector<u8> bytes;
  FS_ReadAll(MP_MAPS_LOG, &bytes);
  std::string text(bytes.begin(), bytes.end());
  if (text.ends_with('\n')) text.pop_back();
  // With a single line `rfind` finds nothing, and npos + 1 is 0: the whole text is the line.
  const std::string line = text.substr(text.rfind('\n') + 1);
  for (const auto& [mark, meaning] : WORDS)
    if (line.find(mark) != line.npos) return meaning;
  return line;
}

// The game's own picture or recording wins under any extension.
static std::string FindWhatIsRead(const std::string& file) {
  // Answers which file the game takes for this name; the caller asks whether that one is shipped.
  // General speech loses folder and extension for the look-up: snd2\genspeech\a\b.wav is asked for
  // as a\b.
  constexpr std::string_view SPEECH = "snd2\\genspeech\\";
  u32 text = 0;
  if (FS_Find(file.c_str()) == FS_SHIPPED) return file;
  if (TEX_IsPicture(file)) return c_TextureTable().FindFile(file.c_str());
  if (file.starts_with(SPEECH))
    return TAB_FindGenSpeech(file.substr(SPEECH.size(), file.rfind('.') - SPEECH.size()).c_str());
  return sscanf(file.c_str(), "snd2\\speech\\%u.", &text) == 1 ? TAB_FindVoiceOver(text) : file;
}

// What a level is made of: its author may have some models only on his own machine.
static void TellLostModels(const std::string& level) {
  std::vector<u8> scene;
  if (!FS_ReadAll(level.c_str(), &scene) || scene.size() < SCO_HEADER_SIZE) return;
  s_ByteReader in(scene);
  s_SCO_Header header;
  Layout(in, header);
  if (!(header.flags & SCO_PATHS_ROOTED)) return;
  in.position = SCO_HEADER_SIZE;
  for (const std::string& model : ED_SCN2_Load_ModelNames(in))
    if (!in.failed && model != ED_EMPTY_BES && !BF_FileExist(model.c_str()))
      printf("missing, players see a marked box in its place: %s\n", TXT_AsUtf8(model).c_str());
}

// What its scripts show: the build makes films of texts, which may lie only on their author's machine.
static std::set<std::string> FindFilms(const std::vector<s_BF_PackEntry>& entries) {
  std::set<std::string> films;
  for (const s_BF_PackEntry& entry : entries) {
    if (!Small(entry.name).ends_with(".scr")) continue;
    const std::string_view program(reinterpret_cast<const char*>(entry.data.data()), entry.data.size());
    // The lengths are given because the closing zero belongs to the search and a plain literal
    // would lose it: only texts that end in .ced or .manm count.
    for (const std::string_view ending : {std::string_view(".ced\0", 5), std::string_view(".manm\0", 6)})
      for (size_t at = program.find(ending); at != program.npos; at = program.find(ending, at + 1)) {
        // The text begins behind the zero before it, or at 0 if there is none. In
        // "\0films\a.ced\0" the ending is found at 8, `begin` is 1, and 8 + 5 - 1 - 1 gives the 11
        // letters of films\a.ced.
        const size_t begin = program.rfind('\0', at) + 1;
        films.insert(Small(TXT_NarrowUtf8(program.substr(begin, at + ending.size() - 1 - begin))));
      }
  }
  return films;
}

// Answers why the game would not start it.
static std::string CheckLevel(const std::string& level) {
  c_SoftDriver driver(1, 1);  // takes the models' pictures
  I3D_driver = &driver;
  COM_Register_ED_UD_function(GAM_UDNOD_Callback);
  s_AIA_Flaw flaw;
  if (!ED_SCN_OpenLevel(level.c_str())) return level + " is damaged";
  // This is told but lets the map pass; only the two returns refuse it.
  if (!ED_RESPAWN_HasPoints(nullptr))
    printf("nobody can enter, it has no respawn points: %s\n", TXT_AsUtf8(level).c_str());
  return GM_AIGA_Init(&flaw) ? "" : flaw.text;
}

// The archive must be mounted as a server would.
static std::string CheckFiles(const s_GM_MP_Map& map, const std::vector<s_BF_PackEntry>& entries) {
  if (map.modes.empty()) return "usermap.ini names no game mode";
  std::set<std::string> packed;
  for (const s_BF_PackEntry& entry : entries) packed.insert(Small(entry.name));
  std::vector<std::string> wanted = {map.level};
  for (const s_GM_MP_MapMode& mode : map.modes) {
    if (const std::string flaw = c_GM_MP_ModeScript::FindFlaw(mode.script); !flaw.empty()) return TXT_AsUtf8(flaw);
    wanted.push_back(mode.script + ".scr");
  }
  if (!map.picture.empty()) wanted.push_back(map.picture);
  // Runs before the films join the list: a missing level, script or picture refuses the map, a
  // missing film is only told.
  for (const std::string& file : wanted)
    if (!BF_FileExist(file.c_str()))
      return "usermap.ini names what is neither in the folder nor in the game: " + TXT_AsUtf8(file);
  for (const std::string& film : FindFilms(entries)) {
    if (BF_FileExist(film.c_str()))
      wanted.push_back(film);
    else
      printf("missing, players don't see this film: %s\n", TXT_AsUtf8(film).c_str());
  }
  for (const std::string& file : wanted)
    if (!packed.contains(Small(file)))
      printf("not packed, each player's game has to have it: %s\n", TXT_AsUtf8(file).c_str());
  for (const s_BF_PackEntry& entry : entries) {
    std::vector<u8> own;
    const std::string file = Small(entry.name);
    if (file == TXT_FILE) continue;  // its texts come to the game's
    const bool is_program = file.ends_with(".scr") && packed.contains(file.substr(0, file.size() - 3) + "c");
    const std::string read = FindWhatIsRead(file);
    // The bytes are compared too: a copy that equals the game's own changes nothing and is not
    // told.
    if (!is_program && FS_Find(read.c_str()) == FS_SHIPPED && FS_ReadAll(read.c_str(), &own) && own != entry.data)
      printf("never read, since the game has its own: %s\n", TXT_AsUtf8(file).c_str());
  }
  TellLostModels(map.level);
  return CheckLevel(map.level);
}

std::string PackMap(std::vector<s_BF_PackEntry>* entries, std::vector<u8>* archive) {
  constexpr const char* PATH = "maps\\map.jt2m";
  std::error_code error;
  const fs::path game = fs::read_symlink("/proc/self/exe", error).parent_path() / "../run";
  char written[] = "/tmp/pack_XXXXXX";
  if (!mkdtemp(written)) return "there is no room in /tmp";
  // The loose files get a folder of their own, so that once `written` is the game's folder they
  // are not found at their paths and the checks see the archive.
  const fs::path sources = fs::path(written) / "sources";
  fs::create_directory(sources);
  fs::create_directory(fs::path(written) / "maps");
  std::string fault = "the game's files are missing: " + game.lexically_normal().string();
  if (FS_Init(game.c_str(), sources.c_str())) fault = CompileScripts(entries);
  CompleteMap(entries);
  // Each step needs the one before: nothing is packed after an error, and the second `FS_Init`
  // turns from the sources to the folder that has maps in it.
  if (fault.empty() && BF_Pack(*entries, archive, &fault) && FS_Init(game.c_str(), written)) {
    c_GM_MP_MapList list;
    list.Build("ini\\mp\\maps\\*.ini", "");
    // The game's maps come first, so the count before is the index of the new one: after 12 maps
    // it is `Get(12)`. A count that does not grow means that the map was refused.
    const u32 own = list.GetCount();
    if (fwriteall_safe(PATH, archive->data(), archive->size())) list.AddUserMap(PATH);
    fault = list.GetCount() > own ? "" : GetRefusal();
    if (list.GetCount() > own && BF_LoadBF(PATH, BF_MOUNT_USER_MAP) == BF_DONE)
      fault = CheckFiles(*list.Get(own), *entries);
  }
  // The error code keeps a failed clean-up from throwing, so `fault` still gets back.
  fs::remove_all(written, error);
  return fault;
}
