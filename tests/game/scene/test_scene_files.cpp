/*
 * Scene files are written, read back and compared here, and also damaged on purpose to see what
 * loading makes of them. The fixture starts the editor on the yard; its helpers find a node's head
 * in the raw bytes, split the node part into tagged chunks and rebuild it with longer or shorter
 * ones. Most of the work goes through one scratch file, COPY, and the editor's global scene, so a
 * result depends on the saves and opens before it. Failures are judged by the return value, the
 * desk log and what is left of the scene.
 */
#include <fstream>

#include "game/core/level_folder.h"
#include "game/editor/dialogs/new_scene_wizard.h"
#include "game/scene/file/chunk_reader.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/lighting.h"
#include "game/scene/multiplayer_setup.h"
#include "game/scene/nodes.h"
#include "game/scene/scene_watcher.h"
#include "game/scene/scenes.h"
#include "game/scene/water_types.h"
#include "tests/game/scene/yard.h"

class SceneFiles : public c_Yard {
 protected:
  static constexpr const char* COPY = "levels\\test\\copy.sco";
  void SetUp() override { ASSERT_TRUE(Start({"--editor", YARD})); }

  // Zeroes 16 bytes after the first word of the header and 16 bytes at offset 20 of the info block
  // that ends the file. They depend on the moment of saving, so two saves of one scene are equal
  // only without them.
  static t_Bytes WithoutTimes(t_Bytes bytes) {
    std::fill_n(bytes.begin() + 4, 16, 0);
    std::fill_n(bytes.end() - SCO_INFO_SIZE + 20, 16, 0);
    return bytes;
  }
  static u32 Entities() {
    return static_cast<u32>(
        std::ranges::count_if(ED_ent_list.ent, [](const auto& entity) { return entity != nullptr; }));
  }
  static void CreateOneOfEach() {
    for (u32 kind = 0; kind < ENT_AIA_VERTEX; kind++) {
      if (kind == ENT_WORLD_SECTOR) continue;
      const u32 index = ED_ent_list.AllocEntity(0);
      EXPECT_TRUE(ED_ent_list.Get(index)->Create(index, kind, "", 0)) << kind;
    }
  }
  // Where the fields of a node's head begin: kind, children, entities below, entity index ...
  static size_t HeadOf(const t_Bytes& bytes, const std::string& name) {
    // A name is stored behind a byte with its length, so "lamp" is searched for as 4 and its
    // letters, and a longer name that begins the same does not match. The head is the 32 bytes
    // before: kind at 0, entities below at 8, entity index at 12. The name must occur in the
    // bytes.
    return Find(bytes, static_cast<char>(name.size()) + name) - 32;
  }
  struct s_Chunks {  // of the nodes, without their heads
    size_t begin = 0, end = 0;
    std::vector<std::pair<u32, t_Bytes>> list;
  };
  // Walks from the root node's chunk, whose tag and length are the two words before its head, up
  // to CH_END. That tag is only peeked at, so `end` points to it and WithChunks can copy the rest
  // unchanged.
  static s_Chunks ChunksOf(const t_Bytes& bytes) {
    s_Chunks chunks{.begin = HeadOf(bytes, "KS2_Root_Nod") - 2 * sizeof(u32)};
    s_ByteReader in(bytes);
    in.Skip(chunks.begin);
    for (u32 tag; (tag = SCO_PeekTag(in)) != CH_END && !in.failed;) {
      const s_SCO_ChunkReader chunk = SCO_TakeChunk(in);
      chunks.list.push_back({tag, {chunk.data, chunk.data + chunk.size}});
    }
    chunks.end = in.position;
    return chunks;
  }
  // As a game writes them whose chunks end so many bytes later, or earlier; of one tag or of all.
  static t_Bytes WithChunks(const t_Bytes& bytes, i64 longer, u32 only = 0) {
    const s_Chunks chunks = ChunksOf(bytes);
    s_ByteWriter out;
    out.Block(bytes.data(), chunks.begin);
    for (const auto& [tag, fields] : chunks.list) {
      s_ByteWriter changed;
      changed.Block(fields.data(), fields.size());
      // Growing appends bytes of 7, shrinking drops the last ones; a negative `longer` must not
      // exceed the chunk's size. With `only` at 0 the change applies to each chunk.
      if (!only || tag == only) changed.bytes.resize(fields.size() + longer, 7);
      SCO_AddChunk(&out, tag, changed);
    }
    out.Block(bytes.data() + chunks.end, bytes.size() - chunks.end);
    return out.bytes;
  }
};

// Whatever reading loses or alters shows as a differing byte in the second save. The added
// entities bring in kinds that a level itself may lack.
TEST_F(SceneFiles, AreTheSameAfterOpeningAndSavingAgain) {
  for (const char* level : {YARD, "levels\\bunker\\bunker.sco", "levels\\camp\\camp.sco", "levels\\ford\\ford.sco"}) {
    SCOPED_TRACE(level);
    ASSERT_TRUE(ED_SCN_Open(level));
    CreateOneOfEach();
    ED_scene_state.description = "by the river";
    const u32 entities = Entities();
    ASSERT_TRUE(ED_SCN2_Save(COPY, 0));
    const t_Bytes first = Read(COPY);
    // Without an empty scene in between, leftovers of the open one could hide a field that is not
    // read.
    ED_SCN_New(0);
    ASSERT_TRUE(ED_SCN2_Open(COPY));
    EXPECT_EQ(Entities(), entities);
    ASSERT_TRUE(ED_SCN2_Save(COPY, 0));
    const t_Bytes a = WithoutTimes(first), b = WithoutTimes(Read(COPY));
    EXPECT_TRUE(a == b) << "from byte " << std::ranges::mismatch(a, b).in1 - a.begin() << " of " << a.size();
  }
}

// Four surplus bytes in each chunk must be dropped when saving again. A fauna chunk that is 5
// bytes short must get back the values it had, which are those of a newly created entity.
TEST_F(SceneFiles, OfGamesWithMoreOrFewerFieldsAreTheSame) {
  CreateOneOfEach();
  ASSERT_TRUE(ED_SCN2_Save(COPY, 0));
  const t_Bytes saved = Read(COPY);
  constexpr i64 NEW_FIELD = 4, LAST_TWO_OF_FAUNA = 5;
  for (const t_Bytes& other : {WithChunks(saved, NEW_FIELD), WithChunks(saved, -LAST_TWO_OF_FAUNA, CH_FAUNA)}) {
    Write(COPY, other);
    ASSERT_TRUE(ED_SCN2_Open(COPY) && ED_SCN2_Save(COPY, 0));
    EXPECT_EQ(ChunksOf(Read(COPY)).list, ChunksOf(saved).list);
  }
}

TEST_F(SceneFiles, OfTheFirstGamesKeepWhatTheySay) {
  std::ifstream kept("tests/game/scene/kept/one_of_each.sco", std::ios::binary);
  const t_Bytes first{std::istreambuf_iterator<char>(kept), {}};
  Write(COPY, first);
  ASSERT_TRUE(ED_SCN2_Open(COPY) && ED_SCN2_Save(COPY, 0));
  const s_Chunks then = ChunksOf(first), now = ChunksOf(Read(COPY));
  auto same = now.list.begin();
  for (const auto& [tag, fields] : then.list) {
    // The search goes on behind the last match, so the order counts and a repeated tag is compared
    // with its next occurrence. Chunks that the kept file lacks are passed over.
    same = std::ranges::find(same, now.list.end(), tag, &std::pair<u32, t_Bytes>::first);
    ASSERT_NE(same, now.list.end()) << "chunk " << tag;
    // Comparing the common length lets a chunk grow at its end, while one that has become shorter
    // still differs from the kept fields.
    EXPECT_EQ(Cut(same->second, std::min(fields.size(), same->second.size())), fields)
        << "chunk " << tag << ": its new fields have to come at the end";
    ++same;
  }
}

// Renaming a model inside the file makes it missing without touching the model. Saving in that
// state must be repeatable, and renaming it back must give the first file again.
TEST_F(SceneFiles, KeepWhatTheySayOfModelsThatAreMissing) {
  const auto saved_again = [](const t_Bytes& bytes) {
    Write(COPY, bytes);
    EXPECT_TRUE(ED_SCN2_Open(COPY) && ED_SCN2_Save(COPY, 0));
    return WithoutTimes(Read(COPY));
  };
  const auto renamed = [](t_Bytes bytes, std::string_view from, std::string_view to) {
    // Overwrites in place, so both texts need the same length. The loop ends because the new text
    // does not contain the old one: ".bex" has no ".bes".
    for (size_t at; (at = Find(bytes, from)) != std::string_view::npos;) memcpy(&bytes[at], to.data(), to.size());
    return bytes;
  };
  const struct {
    const char *level, *models, *none;
  } cases[] = {{YARD, ".bes", ".bex"},
               {"levels\\camp\\camp.sco", ".bes", ".bex"},
               {"levels\\bunker\\bunker.sco", "bunker\\bunker.bes", "bunker\\bunkex.bes"}};
  for (const auto& [level, models, none] : cases) {
    SCOPED_TRACE(level);
    ASSERT_TRUE(ED_SCN2_Open(level));
    // Marks the nodes that are not entities with 77, a value that the scene file has to carry
    // along while their model can't be loaded.
    ED_NOD_ForTree(ED_ent_list.root_nod, [](s_NOD* nod) { nod->clip2 = nod->flags & NF_ENTITY ? 0 : 77; });
    ASSERT_TRUE(ED_SCN2_Save(COPY, 0));
    // `whole` has already been opened and saved once, so the comparisons below measure the
    // renaming and not the first round trip.
    const t_Bytes whole = saved_again(Read(COPY)), without = saved_again(renamed(whole, models, none));
    EXPECT_TRUE(saved_again(without) == without);
    EXPECT_TRUE(saved_again(renamed(without, none, models)) == whole);
  }
}

// After five saves the file says 5 and backups 1 to 3 say 4, 3 and 2, while 1 has dropped out. The
// failed sixth save must not shift them, hence "5432".
TEST_F(SceneFiles, KeepThreeGenerationsAndLoseNoneToAFailedSave) {
  const auto description = [](const std::string& path) {
    s_GAM_SCO_OPEN_info info;
    EXPECT_TRUE(GAM_SCO_OPEN_ReadInfo(path.c_str(), &info)) << path;
    DeleteObject(info.thumbnail);
    return std::string(info.description);
  };
  for (const char* text : {"1", "2", "3", "4", "5"}) {
    ED_scene_state.description = text;
    ED_scene_watcher->OnChanged();
    ED_SCN_Save(COPY, 0);
  }
  // The file being held open for writing makes the next save fail. It is cancelled before the
  // descriptions are read, and the 5 must still be there.
  FILE* in_the_way = fopen_safe(COPY, "wb");
  ED_scene_state.description = "6";
  ED_SCN_Save(COPY, 0);
  fcancel_safe(in_the_way);
  EXPECT_TRUE(Told("Cannot save scene"));
  std::string kept = description(COPY);
  for (int i = 1; i <= 3; i++) kept += description(FMT_Text("levels\\test\\backup\\yard\\ks2_save_backup%d.sco", i));
  EXPECT_EQ(kept, "5432");
}

// The order of the steps counts: a save after opening is silent, and so is the one after it,
// because the editor's own save is not a foreign one. Once the file holds another time, the next
// save tells of it, and the one after that is silent again.
TEST_F(SceneFiles, ThatAnotherEditorHasSavedAreReplacedOnlyWithAWord) {
  constexpr size_t SAVED = 4;  // its time, in the header
  const struct {
    const char *scene, *unsaved;  // what he goes on with
  } cases[] = {{COPY, nullptr}, {COPY, "levels\\test\\copy_unsaved.sco"}, {"levels\\test\\old.scn", nullptr}};
  for (const auto& [scene, unsaved] : cases) {
    SCOPED_TRACE(unsaved ? unsaved : scene);
    const auto open = [&] {
      // In the second case the contents come from an unsaved copy but go by the scene's name, so
      // the time that matters is still that of the scene's file.
      return unsaved ? ED_SCN_SaveCopy(unsaved) && ED_SCN_OpenAs(unsaved, scene) : ED_SCN_Open(scene);
    };
    const auto tells = [&] {
      ED_scene_watcher->OnChanged();
      // Older lines are thrown away, so that only those of this save are searched.
      desk::TakeLog();
      EXPECT_TRUE(ED_SCN_Save(scene, 0));
      return std::ranges::any_of(desk::TakeLog(),
                                 [](const std::string& line) { return line.find("saved elsewhere") != line.npos; });
    };
    ASSERT_TRUE(ED_SCN_Save(scene, 0) && open());
    EXPECT_FALSE(tells());
    EXPECT_FALSE(tells());
    ASSERT_TRUE(open());
    Write(scene, WithWord(Read(scene), SAVED, 0x000107D0));
    EXPECT_TRUE(tells());
    EXPECT_FALSE(tells());
  }
}

// Such files must be refused before the open scene is given up: the crate is still there and the
// level's folder has not become levels\other. Besides damaged and missing files this covers an
// extension of neither form.
TEST_F(SceneFiles, ThatAreNoneLeaveTheOpenSceneAsItIs) {
  const t_Bytes good = Read(YARD);
  Write("levels\\other\\short.sco", Cut(good, 99));
  Write("levels\\other\\false.sco", WithWord(good, 0, 7));
  for (const char* name : {"short.sco", "false.sco", "missing.sco", "missing.scn", "short.sc"}) {
    EXPECT_FALSE(ED_SCN_Open(FMT_Text("levels\\other\\%s", name).c_str())) << name;
    EXPECT_TRUE(Entity("crate")) << name;
    EXPECT_EQ(GAM_level_dir, "levels\\test") << name;
  }
}

// Here the file is accepted at first and the damage is met while loading, so the scene before is
// gone and only the two basic entities remain. The damaged file itself must not be written to.
TEST_F(SceneFiles, ThatAreDamagedSaySoAndLeaveAnEmptyScene) {
  const t_Bytes good = Read(YARD);
  // Both are offsets of heads. The chunk begins 8 bytes earlier with its tag and length, so a cut
  // at lamp - 8 falls between two chunks and one at lamp + 10 inside the head's third word.
  const size_t lamp = HeadOf(good, "lamp"), root = HeadOf(good, "KS2_Root_Nod");
  const struct {
    const char *what, *message;
    t_Bytes bytes;
  } cases[] = {
      {"too many names", "entity table", WithWord(good, SCO_HEADER_SIZE, 0x7FFFFFFF)},
      {"cut inside a node", "nodes", Cut(good, lamp + 10)},
      {"cut between nodes", "nodes", Cut(good, lamp - 8)},
      {"cut in the settings", "settings", Cut(good, Find(good, std::string("yard\0", 5)) + 70)},
      {"root is a portal", "nodes", WithWord(good, root, NK_PORTAL)},
      {"root is an entity", "nodes", WithWord(good, root + 12, 5000)},
      {"too few children", "nodes", WithWord(good, root + 8, 2)},
      {"unknown chunk without length", "nodes", WithWord(WithWord(good, lamp - 8, 99), lamp - 4, 0)},
  };
  for (const auto& [what, message, bytes] : cases) {
    SCOPED_TRACE(what);
    Write(COPY, bytes);
    EXPECT_FALSE(ED_SCN_Init(COPY, 1, 0));
    EXPECT_TRUE(Told(message));
    EXPECT_FALSE(GAM_IsGameMode());
    EXPECT_EQ(Entities(), 2u);  // world and background
    EXPECT_EQ(Read(COPY), bytes);
  }
}

TEST_F(SceneFiles, ThatAreDamagedTellHowMuchIsLostAndWhereTheBackupIs) {
  constexpr u32 LOST = 3, ROW = 2 * sizeof(u32);
  ASSERT_TRUE(ED_SCN_Save(COPY, 0));
  ED_scene_watcher->OnChanged();
  // This second save moves the first one to backup 1, which the message has to name.
  ASSERT_TRUE(ED_SCN_Save(COPY, 0));
  t_Bytes bytes = Read(COPY);
  size_t rows = SCO_HEADER_SIZE + sizeof(u32);
  // Skips the names, each a length and its text. After one more word come rows of 8 bytes, of
  // which the next line zeroes numbers 4 to 6: 24 bytes, starting 32 bytes into the rows.
  for (u32 names = Word(bytes, SCO_HEADER_SIZE); names; names--) rows += sizeof(u32) + Word(bytes, rows);
  std::fill_n(bytes.begin() + static_cast<i64>(rows + sizeof(u32) + 4 * ROW), LOST * ROW, u8{0});
  Write(COPY, bytes);
  desk::TakeLog();
  EXPECT_TRUE(ED_SCN_Open(COPY));
  const std::vector<std::string> told = desk::TakeLog();
  EXPECT_TRUE(std::ranges::any_of(told, [](const std::string& line) {
    return line.find("3 of its things can't be read") != line.npos &&
           line.find("yard\\ks2_save_backup1.sco") != line.npos;
  })) << testing::PrintToString(told);
}

// Loading breaks off among the nodes, so the planted values can't be overwritten from the file;
// they vanish only if the scene is cleared.
TEST_F(SceneFiles, ThatAreDamagedKeepNothingOfTheSceneBefore) {
  const t_Bytes good = Read(YARD);
  ED_water_types.resize(1);
  ED_respawn_groups.resize(1);
  ED_scene_light.fog.on = 77;
  Write(COPY, Cut(good, HeadOf(good, "lamp") - 8));
  EXPECT_FALSE(ED_SCN_Open(COPY));
  EXPECT_TRUE(ED_water_types.empty() && ED_respawn_groups.empty());
  EXPECT_NE(ED_scene_light.fog.on, 77u);
  EXPECT_EQ(GAM_sub_level, "");
}

TEST_F(SceneFiles, LeaveOutAnEntityThatCannotBeMadeAndKeepThoseBelowIt) {
  const t_Bytes good = Read(YARD);
  const u32 entities = Entities();
  // Find compares letters exactly, so HeadOf can look for this node by a spelling of its own.
  Entity("crate")->dev_name[0] = 'C';
  BES_NOD_SetParent(Entity("lamp"), Entity("crate"));
  const u32 taken = Entity("sky")->entity;
  ASSERT_TRUE(ED_SCN2_Save(COPY, 0));
  const t_Bytes saved = Read(COPY);
  // One index already belongs to the sky, the other is far out of range. Either way the crate
  // alone is lost, and the lamp below it moves up to the root.
  for (const u32 index : {taken, 4000000000u}) {
    Write(COPY, WithWord(saved, HeadOf(saved, "Crate") + 12, index));
    ASSERT_TRUE(ED_SCN_Open(COPY));
    EXPECT_TRUE(Told("deleting entity 'g\\objects\\crate.bes'"));
    EXPECT_EQ(Entities(), entities - 1);
    EXPECT_EQ(Entity("lamp")->parent, ED_ent_list.root_nod);
  }
}

TEST_F(SceneFiles, OfTheOlderFormBringBackTheLevelsSettings) {
  ED_scene_state.bitmap_scale = 2.5f;
  ED_SCN_Save("levels\\test\\old.scn", 0);
  // Set back to 1, so that the 2.5 below can only come from the file.
  ED_scene_state.bitmap_scale = 1;
  // The capitals check that the extension is recognised in either case.
  ASSERT_TRUE(ED_SCN_Open("levels\\test\\old.SCN"));
  EXPECT_EQ(GAM_sub_level, "yard");
  EXPECT_EQ(ED_scene_state.bitmap_scale, 2.5f);
}
