// A slip in a definition or a damaged file is told with its place, and the game goes on.
#include "engine/core/log.h"
#include "engine/render/i3d_driver.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node.h"
#include "engine/scene/search.h"
#include "game/frame/level_start.h"
#include "game/level/inserted_objects.h"
#include "game/scene/entity_list.h"
#include "tests/game/frame/game_files.h"

namespace {

// Puts slips into copies of the game's definitions, scenes and models in the write folder, starts
// a level on them and looks in the log for what should be told. Change makes a slip and answers
// its line, which goes into the expected message. The slips have to be written before the level
// that reads them is started. The second test also looks into the scene for what stands in for the
// lost things, then loads another level with a slip of its own.
class Slips : public c_GameWithFiles {
 protected:
  // The sample's file with the first `from` replaced. Answers the line of that.
  long Change(const std::string& path, const std::string& from, const std::string& to) {
    // Goes by the place of the running program, not by the working directory: the game's files lie
    // in run, beside the program's folder.
    const auto game = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../run";
    std::ostringstream bytes;
    // A copy that is already in the write folder goes first, so the slips in one file add up: the
    // first test makes three in items.txt.
    bytes << std::ifstream(Has(path) ? std::filesystem::path(written) / path : game / path, std::ios::binary).rdbuf();
    std::string text = bytes.str();
    const size_t at = text.find(from);
    // 0 tells that the text wasn't found and nothing was written, so callers can ASSERT the
    // answer.
    if (at == text.npos) return 0;
    Put(path, text.replace(at, from.size(), to));
    return 1 + std::count(text.begin(), text.begin() + static_cast<long>(at), '\n');
  }
};

TEST_F(Slips, AreToldWithFileAndLine) {
  const struct {
    const char *file, *from, *to, *told;
  } cases[] = {
      {"ini/items.txt", "weap = ", "weap = O", "ini\\items.txt, line %d: weap: \"O"},
      {"ini/weapons.txt", "`m_fly ", "`m_fly far", "ini\\weapons.txt: number expected, not 'far"},
      {"ini/weapons.txt", "`w_slot 1", "`w_slot 9", "ini\\weapons.txt, line %d"},
      {"ini/colmat.ini", "missile = ", "misile = ", "ini\\colmat.ini, line %d: unknown key"},
      {"ini/geff.txt", "GEFF = ", "GEFF = x", "ini\\geff.txt, line %d: GEFF: \"x"},
      {"ini/sectorloop.ini", "[none]", "[none", "ini\\sectorloop.ini, line %d: \"]\" is missing"},
      {"ini/opt_general.ini", "= checkbox", "= chekbox", "ini\\opt_general.ini, line %d: unknown kind"},
      {"ini/mp/general/airstrike.ini",
       "expl_snd = ", "expl_snd = 1\nrest = ", "airstrike.ini, line %d: expl_snd lacks"},
      {"ini/mp/maps/ford.ini", "[MpMap]", "[MpMap]\n[MpMap]", "ford.ini, line %d: a map needs"},
      {"ini/players/default_pc.ini", "TotalHP", "TotalHQ", "players\\default_PC.ini'"},
      {"ini/items.txt", "[9]", "[3]", "ini\\items.txt, line %d: [3] stands in line"},
      {"ini/items.txt", "items\\pistol", "items\\pistl",
       "ini\\items.txt, line %d: wants g\\items\\pistl.bes, which is missing"},
      {"ini/weapons.txt", "`m_new 3 ", "`m_new 2 ", "ini\\weapons.txt: line %d: `m_new 2 stands in line"},
      {"ini/colmat.ini", "[BD]", "[GR]", "ini\\colmat.ini, line %d: [GR] stands in line"},
      {"ini/sectorsound.ini", "ID = 2", "ID = 1", "ini\\sectorsound.ini, line %d: another group has the number 1"},
      {"ini/txt/texts.txt", "12001 ", "12000 ", "texts.txt, line %d: text 12000 stands in line"},
      {"ini/txt/texts.txt", "12002 ", "21002 ", "texts.txt, line %d: texts have the numbers 1 to 19999"},
      {"snd2/core.txt", "473 ", "472 ", "snd2\\core.txt, line %d: sound 472 stands in line"},
      {"ini/players/default_pc.ini", "= cup_sol01", "= cup_sol1",
       "default_PC.ini, line %d: wants g\\characters\\cup_sol1\\"},
      {"ini/players/default_pc.ini", "= va", "= vx", "default_PC.ini, line %d: wants snd2\\genspeech\\vx\\"},
      {"g/characters/_ini/heads.ini", "= hvm_001", "= hvm_01",
       "heads.ini, line %d: wants g\\characters\\_heads\\hvm_01\\"},
      {"g/hud/teamcmd/icon_move.manm", "MANM", "MAXM", "icon_move.manm: no key-frame animation"},
  };
  // These two messages come from whole files put here: a sound file of a few bytes, and a map that
  // takes the name Lakeside a second time.
  std::vector<std::string> expected = {"snd.dat: damaged", "The map is left out: lakeside.ini has the same name"};
  Put("ini/mp/maps/shore.ini", "[MpMap]\nsco = levels\\ford\\ford.sco\nname = Lakeside\n");
  Put("levels/test/data/test/snd/snd.dat", "\xFF\xFF\xFF\xFF and no more");
  // A told text without %d leaves the line unused.
  for (const auto& c : cases) expected.push_back(FMT_Text(c.told, Change(c.file, c.from, c.to)));
  // The counterpart, a change that is allowed. The ASSERT makes sure that it took place, else the
  // check for drops.ini at the end would prove nothing.
  ASSERT_TRUE(Change("ini/drops.ini", "\nrnd_rotate = 1", "\nrnd_rotate = 1 ; a remark is no slip"));

  ASSERT_TRUE(StartLevel());
  const std::string log = LOG_F_GetLogText(0);
  for (const std::string& text : expected) EXPECT_TRUE(Holds(log, text)) << text;
  EXPECT_FALSE(Holds(log, "drops.ini"));
}

// The scene names a model that is not there, a model has a slip and another a texture that nobody painted.
TEST_F(Slips, AndWhatIsMissingLeaveTheRestOfTheLevelInPlace) {
  ASSERT_TRUE(Change("levels/test/test.sco", "g\\sky\\day", "g\\sky\\dya"));
  ASSERT_TRUE(Change("g/objects/crate.bes", "\nend", "\nbos 1\nend"));
  // The line is kept for the message about the texture; of the message about the crate just the
  // beginning is compared.
  const long line = Change("levels/test/floor.bes", "tiles", "tilse");
  ASSERT_TRUE(StartLevel());
  const std::string log = LOG_F_GetLogText(0);
  EXPECT_TRUE(Holds(log, "levels\\test\\test.sco: the model g\\sky\\dya.bes is not there")) << log;
  EXPECT_TRUE(Holds(log, "levels\\test\\test.sco: the model g\\objects\\crate.bes is damaged"));
  EXPECT_TRUE(Holds(log, "g\\objects\\crate.bes("));
  EXPECT_TRUE(Holds(log, FMT_Text("floor.bes(%d): there is no texture g\\textures\\tilse", line)));
  // The damaged crate keeps its node in the scene, with a single child called missing in place of
  // its own parts.
  const s_NOD* const crate = BES_GetNodEntity(ED_ent_list.root_nod, "crate");
  ASSERT_TRUE(crate && crate->children.size() == 1);
  EXPECT_STREQ(crate->children[0]->dev_name, "missing");
  const s_BES_Model& floor = *BES_GetNodEntity(ED_ent_list.root_nod, "floor")->model_root->model;
  EXPECT_EQ(floor.materials[1]->tex[0], I3D_driver->LoadTexture(I3D_MISSING_PICTURE));

  ASSERT_TRUE(Change("levels/range/range.sco", "trainee", "trianee"));
  // The log copied above ends before this second level, so it has to be fetched again for the next
  // check.
  ASSERT_TRUE(ED_SCN_Init("levels\\range\\range.sco", 1, 0));
  EXPECT_TRUE(Holds(LOG_F_GetLogText(0), "range.sco: nobody comes to "));
  EXPECT_FALSE(GAM_inserted_objects.All().empty()) << "nothing marks the place";
}

}  // namespace
