// Things that lie, stand, hang and break: nobody touches them, or a blast does, or a game is saved and loaded.
#include "bench/play/measure.h"

#include <cmath>
#include <random>

#include "base/format.h"
#include "engine/physics/world.h"
#include "engine/scene/node.h"
#include "game/frame/frame.h"
#include "game/frame/save_and_load.h"
#include "game/level/physics/glass.h"
#include "game/script/functions/objects.h"
#include "game/script/functions/world.h"
#include "game/weapons/items.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/shot.h"
#include "game/weapons/weapon_system.h"

// Checks that loose things stay where they belong: left alone, after blasts and shots, on a lift,
// thrown to the ground, or over saving and loading. Places takes a picture of the level by name
// and position, and CountMoved compares it with a later one. Across SaveAndLoad the cases keep
// only names, positions and counts, and look the things themselves up again. The index i seeds the
// game and often picks the level.
static constexpr const char* LEVELS[] = {"things", "bunker", "lakeside", "camp"};

// Leaves out what has no mass, what is held, characters and doors: these stand still or move for
// reasons of their own.
static bool IsLoose(const TesmorBody& body) {
  return body.mass > 0 && !(body.mode & TM_HELD) && body.group != CHARACTER_GROUP && !body.door;
}

// By name, where each one is.
static std::map<std::string, c_Vector3> Places() {
  std::map<std::string, c_Vector3> places;
  for (const auto& body : physics.bodies) {
    if (!IsLoose(*body)) continue;
    const s_NOD* const entity = BES_GetParentEntity(body->nod);
    if (!entity) continue;  // a splinter of glass, which soon is gone
    // Things of the same name get one apostrophe more each, in the order of the bodies. Two
    // pictures therefore match such things only as long as that order stays the same.
    std::string name = FMT_Text("%s/%s", entity->dev_name, body->nod->dev_name);
    while (places.contains(name)) name += "'";
    places[name] = body->pos;
  }
  return places;
}

static void CountMoved(const char* what, const std::map<std::string, c_Vector3>& before, float limit) {
  const std::map<std::string, c_Vector3> now = Places();
  // A thing that is gone counts as moved, and one that is new is not looked at. The test for the
  // name comes first because at() throws without it.
  for (const auto& [name, place] : before) Count(what, !now.contains(name) || now.at(name).Dist(place) > limit);
}

static void Blast(c_Vector3 at) {
  s_SC_Expl_CreateInfo blast{};
  blast.pos = at;
  blast.radius = 8;
  blast.damage = 35;
  blast.impulse = 600;
  blast.weapon = GRENADE;
  blast.particles = 3;
  SC_Explosion_Make(&blast);
}

static void SaveAndLoad(c_Game& game) {
  GAM_SAV_Save("measure.k3g", nullptr);
  GAM_SAV_LoadFresh("measure.k3g");
  // Both conditions are needed, as the character may be there while the level still loads.
  game.Until([] { return GM_LocalCharacter() && !GAM_IsLevelLoading(); }, 30);
}

// Nobody touches them.
static void Rest(u32 i) {
  c_Game game(LEVELS[i], i);
  const auto begin = Places();
  game.Seconds(20);
  CountMoved("things that move though nobody touches them", begin, 0.05f);
}

static void Disorder(u32 i) {
  c_Game game(LEVELS[i % 3], i);
  std::mt19937 random(i);
  Toughen(*GM_LocalCharacter());
  for (int turn = 0; turn < 4; turn++) {
    const auto places = Places();
    // The level must have at least one loose thing, since its number is the divisor. The picture
    // is a local copy, so name and place stay valid while the blast moves the body.
    const auto& [name, place] = *std::next(places.begin(), random() % places.size());
    Blast(place + c_Vector3{float(random() % 100) / 50 - 1, float(random() % 100) / 50 - 1, 0.1f});
    game.Seconds(2);
  }
  game.Seconds(20);  // drums are back
  const auto rest = Places();
  game.Seconds(3);
  CountMoved("things that don't come to rest after blasts", rest, 0.05f);
  for (const auto& body : physics.bodies)
    if (IsLoose(*body))
      Count("things that lie in the ground or in the air after blasts", body->deepest < -0.05f || body->pos.z < -3);
  // What hangs in the air falls once it is woken.
  const auto before = Places();
  for (const auto& body : physics.bodies)
    if (IsLoose(*body) && !body->is_static) Wake(*body);
  game.Seconds(3);
  CountMoved("things that lie in the ground or in the air after blasts", before, 0.06f);
  // A new picture after the waking, so that what fell just now isn't blamed on loading.
  const auto saved = Places();
  SaveAndLoad(game);
  game.Seconds(5);
  CountMoved("things that lie elsewhere after loading", saved, 0.06f);
}

// Up, and halfway down again: there the game is saved and loaded.
static void Lift(u32 i) {
  c_Game game("things", i);
  const auto pull = [](const char* tower) {
    GM_level.UseSceneObject(BES_GetNod(Thing(tower), "lever below"), GM_LocalPlayer());
  };
  // Looks its nodes up by name at each call, which lets it be used after loading too.
  const auto count = [] {
    for (const auto& [tower, load] : {std::pair{"lookout1", "load1"}, {"lookout2", "load2"}}) {
      const c_Vector3 way = GM_PartPos(Thing(load)->children.front()) - GM_PartPos(BES_GetNod(Thing(tower), "lift"));
      // A load must lie 0.3 to 0.7 m above the lift's floor node and within 0.5 m of it sideways.
      Count("loads that a lift loses", way.z < 0.3f || way.z > 0.7f || std::hypot(way.x, way.y) > 0.5f);
    }
  };
  const auto pull_both = [&] {
    pull("lookout1");
    game.Seconds(0.1f * float(i));
    pull("lookout2");
  };
  pull_both();
  game.Seconds(7);
  count();
  pull_both();
  // The first ride had 7 s. This comes 1 to 2.5 s after the second pair of pulls, so the lifts are
  // saved on their way.
  game.Seconds(1 + 0.3f * float(i));
  SaveAndLoad(game);
  game.Seconds(7);
  count();
}

// How many pieces are still in place; whole, it has none.
static int PiecesInPane() {
  // Null means that the pane was never broken; the result is then 0, the same as for one with no
  // pieces left.
  const s_GAM_DSTR_Broken* const pane = GM_level.destructibles->FindBroken(BES_GetNod(Thing("window"), "pane"));
  return pane ? static_cast<int>(std::ranges::count_if(pane->held, [](u8 held) { return held != 0; })) : 0;
}

static void Pane(u32 i) {
  c_Game game("things", i);
  for (u32 shot = 0; shot < 1 + i % 3; shot++) {
    s_GM_ShotRequest request;
    request.missile = 1;
    request.shooter = GM_LocalCharacter();
    request.start = {8, -1, 1.4f};
    // Turns from -0.1 to 0 in x as i goes from 0 to 5, and each further shot goes a little higher,
    // so that they don't all hit one spot.
    request.direction = {0.02f * float(i) - 0.1f, 1, 0.03f * float(shot)};
    request.direction.Normalize();
    GM_weapons.SendShot(request);
    game.Seconds(0.3f);
  }
  game.Seconds(5);
  const int pieces = PiecesInPane();
  SaveAndLoad(game);
  game.Seconds(2);
  // No pieces before saving is a failure as well: otherwise a pane that the shots missed would
  // pass with 0 equal to 0.
  Count("broken panes that loading mends", !pieces || PiecesInPane() != pieces);
}

static void Wreck(u32 i) {
  c_Game game(i % 2 ? "things" : "lakeside", i);
  BurnOut(Vehicle("jeep"));
  game.Seconds(6);
  const c_Vector3 at = GM_PartPos(Vehicle("jeep").root);
  SaveAndLoad(game);
  // The blast, 3 m to the side, has to stir the wreck. One that comes to rest more than 15 cm
  // above its old height has found no ground.
  Blast(at + c_Vector3{3, float(i) - 3, 0.3f});
  game.Seconds(8);
  Count("wrecks that hang in the air after loading", GM_PartPos(Vehicle("jeep").root).z > at.z + 0.15f);
}

static void Dropped(u32 i) {
  const char* const level = LEVELS[i % std::size(LEVELS)];
  c_Game game(level, i);
  std::mt19937 random(i);
  // A random number from -most to most in 2001 steps.
  const auto up_to = [&](float most) { return most * (float(random() % 2001) / 1000 - 1); };
  const c_Vector3 me = GM_LocalCharacter()->pos;
  std::vector<s_NOD*> bodies;
  for (int k = 0; k < 40; k++) {
    s_SC_ItemCreate item{};
    item.type = 1 + random() % 9;
    item.pos = me + c_Vector3{up_to(3), up_to(3), 1.2f};
    // Downward between 0 and 40, never up, with up to 15 to each side.
    item.velocity = {up_to(15), up_to(15), up_to(20) - 20};
    item.spin = {up_to(6), up_to(6), up_to(6)};
    if (s_GM_item* const made = SC_Item_Create(&item)) bodies.push_back(made->body);
    game.Seconds(0.08f);
  }
  game.Seconds(15);
  // Bodies that are gone by now are passed over. The limit is 3 m below where the player began, so
  // it fits levels of any height.
  for (const s_NOD* body : bodies)
    if (BodyOf(body)) Count("dropped things that the ground swallows", BodyOf(body)->pos.z < me.z - 3);
}

int main(int count, char** words) {
  return Measure(count, words,
                 {{"rest", 4, Rest},
                  {"disorder", 12, Disorder},
                  {"lift", 6, Lift},
                  {"pane", 6, Pane},
                  {"wreck", 6, Wreck},
                  {"dropped", 8, Dropped}});
}
