// Scripts may remove, replace and restart whatever is at work, from every event that any of them gets.
#include "base/random.h"
#include "engine/input/input.h"
#include "engine/scene/ladders.h"
#include "engine/scene/node.h"
#include "game/ai/level_ai.h"
#include "game/characters/body/class_preview.h"
#include "game/characters/damage/hit.h"
#include "game/characters/player_script.h"
#include "game/core/module.h"
#include "game/core/script/globals.h"
#include "game/level/inserted_objects.h"
#include "game/net/core/dispatch.h"
#include "game/players/player.h"
#include "game/scene/entity_list.h"
#include "game/script/functions/display.h"
#include "game/script/functions/mission.h"
#include "game/script/functions/multiplayer.h"
#include "game/script/functions/nodes.h"
#include "game/script/functions/objects.h"
#include "game/script/functions/physics.h"
#include "game/script/functions/player_control.h"
#include "game/script/functions/player_weapons.h"
#include "game/script/functions/world.h"
#include "game/weapons/items.h"
#include "tests/game/removal/havoc.h"

namespace {

// ---- what a script may do to others ----

template <class T>
T* AnyOf(const std::vector<T*>& all) {
  // The cast keeps the index from going negative, and the test for an empty list keeps the modulo
  // from dividing by zero, so callers get null when there is nothing to pick.
  return all.empty() ? nullptr : all[static_cast<u32>(crt_rand()) % all.size()];
}
// Two draws out of three pick from all players and the third gives the local one, so he is chosen
// far more often than his share. The result is null when there is nobody, and callers that read
// its fields check first.
c_GNT_player* Anybody() { return crt_rand() % 3 ? AnyOf(GNT_players->players) : GM_LocalPlayer(); }
// Goes through the tree depth first, a node before its children, and appends those that carry a
// script. The list is not cleared here.
void Collect(s_NOD* below, std::vector<s_NOD*>* scripted) {
  if (below->obj_script) scripted->push_back(below);
  for (s_NOD* const child : below->children) Collect(child, scripted);
}
// The list is gathered anew for each draw, because a deed may have removed a node or its script
// since the last one. Null comes out when there is no tree or nothing in it has a script.
s_NOD* AnyObject() {
  std::vector<s_NOD*> scripted;
  if (ED_ent_list.root_nod) Collect(ED_ent_list.root_nod, &scripted);
  return AnyOf(scripted);
}
// The count is asked first, since a modulo by zero would end the test on a level without vehicles.
c_GM_vehicle* AnyVehicle() { return GM_vehicles.Count() ? GM_vehicles.Get(crt_rand() % GM_vehicles.Count()) : nullptr; }
c_GM_mwp* AnyGun() { return GM_mwps.Count() ? GM_mwps.Get(crt_rand() % GM_mwps.Count()) : nullptr; }
// A place near a random character, half a unit above him and a little aside, so that blasts and
// new lives land among people. Without a character the offset is taken from a default vector.
c_Vector3 AnyPlace() {
  const c_GM_player* const somebody = GM_CharacterOf(Anybody());
  return (somebody ? somebody->pos : c_Vector3()) + c_Vector3{GAM_FRandSym(2), GAM_FRandSym(2), 0.5f};
}
// Radius and impulse stay the same whatever the damage. The causer is drawn at random and need not
// be near; without one, player_id keeps the zero from the braces.
void Explode(const c_Vector3& at, float damage) {
  s_SC_Expl_CreateInfo blast{};
  blast.pos = at;
  blast.radius = 4;
  blast.damage = damage;
  blast.impulse = 200;
  if (const c_GNT_player* const causer = Anybody()) blast.player_id = causer->id;
  SC_Explosion_Make(&blast);
}

// Inserts the same model twice, once for each value of the flag, so one call adds two entries to
// GAM_inserted_objects. The name given here is the one that SC_NOD_SetDSTR later gets as the stage
// to switch to.
void Hang(s_NOD* on) {
  for (const int alone : {0, 1}) SC_Scene_InsertBES(on, "g\\objects\\shade.bes", alone, "hung");
}

// A plain function pointer takes only lambdas without captures, so a deed cannot hold on to an
// object from an earlier event. It looks for its victim when it runs.
struct s_Deed {
  const char* name;
  void (*run)();
};
// The key that the player presses in the next frame.
constexpr const char *SAVES = "F5", *LOADS = "F9";
// A deed only notes its wish for a load here, so the load starts from the loop in Play and not
// from inside the event.
const char* pressed = nullptr;
bool plays = false;  // who loses his player while he joins gets no other

// Disarm passes a count of one and the type 2, so the first entry must stay the weapon that it
// leaves in hand.
constexpr u32 WEAPONS[] = {2, 22, 59};
u32 AnyId() {
  const c_GNT_player* const somebody = Anybody();
  return somebody ? somebody->id : 0;
}
u32 AnyGroup() { return static_cast<u32>(crt_rand()) % 4; }
// Height and the other two angles go back as they were read; only the place on the ground and the
// turn about z change.
void Move(s_NOD* object) {
  s_SC_NOD_transform at;
  SC_NOD_GetTransform(object, &at);
  at.pos += c_Vector3{GAM_FRandSym(3), GAM_FRandSym(3), 0};
  at.rot.z += GAM_FRandSym(1);
  SC_NOD_SetTransform(object, &at);
}
// Answer picks from this table by number, so adding or moving an entry makes the same REMOVAL_SEED
// play out differently. The size also sets how many answers a kind of event gets before they
// become rare: 35 entries make 70.
const s_Deed removals[] = {
    {"other weapons", [] { SC_P_SetWeapons(Anybody(), WEAPONS, 3, 22); }},
    {"no weapons", [] { SC_P_SetWeapons(Anybody(), nullptr, 0, 0); }},
    {"the weapon in hand", [] { SC_P_CurWeapon_Release(Anybody()); }},
    {"a player",
     [] {
       if (plays) SC_P_Release(Anybody());
     }},
    {"a character", [] { SC_P_Derespawn(Anybody()); }},
    {"a new life",
     [] {
       const s_SC_P_RespawnPos place{AnyPlace()};
       SC_P_Respawn(Anybody(), &place);
     }},
    {"a life", [] { SC_P_MakeDamage(Anybody(), 1000); }},
    {"a blast", [] { Explode(AnyPlace(), 300); }},
    {"a vehicle",
     [] {
       if (c_GM_vehicle* const v = AnyVehicle()) SC_VEH_Remove(v->script_nod);
     }},
    {"a gun",
     [] {
       if (c_GM_mwp* const gun = AnyGun()) SC_MWP_Remove(gun->nod);
     }},
    {"a placed gun",
     [] {
       if (c_GM_mwp* const gun = AnyGun()) GM_mwps.Remove(gun->id, 1);
     }},
    {"items",
     [] {
       // One sphere of radius 1000 stands for everywhere. The area holds only its address, so the
       // sphere must live until the call returns.
       const s_sphere everywhere{{}, 1000};
       s_SC_Area area{};
       area.nSpheres = 1;
       area.spheres = &everywhere;
       SC_Items_RemoveAll(0, &area);
     }},
    {"a script", [] { SC_SetObjectScript(AnyObject(), nullptr); }},
    {"a body", [] { SC_Tesmor_Delete(AnyObject()); }},
    {"a cutscene", [] { SC_CedMovie_Stop(); }},
    {"speech", [] { SC_Speech_RemoveAll(1); }},
    {"detectors",
     [] {
       SP_PlDet_ReleaseAll();
       SC_LoudShot_ReleaseAll();
     }},
    {"a seat",
     [] {
       // Each call draws its own person, so one may lose a vehicle seat and another a gun.
       SC_P_Vehicle_Unlink(Anybody());
       SC_P_Mwp_Unlink(Anybody());
     }},
    {"another seat",
     [] {
       if (c_GM_vehicle* const v = AnyVehicle()) SC_P_Vehicle_Link(Anybody(), v->script_nod, crt_rand() % 3);
     }},
    {"another place",
     [] {
       const c_Vector3 place = AnyPlace();
       SC_P_SetPos(Anybody(), &place, nullptr, nullptr);
     }},
    {"a moved object", [] { Move(AnyObject()); }},
    {"another side", [] { SC_P_ChangeSideGroupMemberId(Anybody(), crt_rand() % 2, crt_rand() % 3, 256); }},
    {"one more weapon", [] { SC_P_AddWeapon(Anybody(), WEAPONS[crt_rand() % std::size(WEAPONS)]); }},
    {"all groups of a side",
     [] {
       const s_SC_InitSide side{static_cast<u32>(crt_rand() % 2), 4};
       GM_level.InitSide(&side);
     }},
    {"a new life by the mode", [] { SC_MP_RespawnPlayer(AnyId(), AnyGroup()); }},
    {"a new life in a vehicle",
     [] {
       if (c_GM_vehicle* const v = AnyVehicle()) SC_MP_RespawnPlayer_Vehicle(AnyId(), v->script_nod, crt_rand() % 3);
     }},
    {"everybody", [] { SC_MP_DerespawnAllPlayers(); }},
    {"classes", [] { SC_MP_Classes_Init("ini\\mp\\modes\\classes.ini"); }},
    {"the round", [] { SC_MP_RestartRound(); }},
    {"the map", [] { SC_MP_SwitchToNextMap(); }},
    {"the mission", [] { SC_MissionEnd(1 + crt_rand() % 4); }},
    {"one more person",
     [] {
       // The structure below holds only the address of this start, which therefore has to live
       // until SC_P_Create returns.
       const s_SC_P_RespawnPos start{AnyPlace()};
       s_SC_P_Create who{};
       who.kind = static_cast<u32>(e_GM_pl_control::local_ai);
       who.side = crt_rand() % 2;
       who.member = GNT_MEMBER_ANY;
       who.definition = "default_AIUS";
       who.start = &start;
       SC_P_Create(&who);
     }},
    {"all, for a saved game", [] { pressed = LOADS; }},
    {"what a model hangs on",
     [] {
       // There may be no character, no weapon in his hands or no item in the level, so either half
       // of this deed may fall away.
       const c_GM_player* const somebody = GM_CharacterOf(Anybody());
       if (const c_weap* const weapon = somebody ? somebody->GetCurWeapon() : nullptr) Hang(weapon->model);
       if (GM_items.Count()) Hang(GM_items.Get(crt_rand() % GM_items.Count())->nod);
     }},
    {"a stage that was inserted",
     [] {
       // The stage is inserted first, because the switch looks for it by name. The check for null
       // comes before dev_name is read.
       s_NOD* const object = AnyObject();
       Hang(object);
       if (object) SC_NOD_SetDSTR(object, object->dev_name, "hung");
     }},
};

// ---- what makes events come ----

constexpr const char* KEYS[] = {"W", "S",     "A", "D", "R", "F", "E", "G", "Q",
                                "B", "Space", "C", "X", "1", "2", "3", "4", "5"};

// Play drives the random test: it stirs up events, presses the keys for saving and loading and
// runs the frames. Scripts then raise events, which the handler given to Begin passes to Answer,
// and that runs a deed while the code that raised the event is still at work. Such a deed may
// raise further events, so Answer can be entered again before it has returned. The other tests
// give Begin a handler of their own and use neither Stir nor Play.
class Removal : public c_Havoc {
 protected:
  // Does one thing at random that is likely to raise events. Many of them need something that may
  // be missing just then, such as a vehicle or a weapon in hand, and do nothing without it.
  void Stir() {
    // Skips f while there is no local character, which is the case whenever a deed has just taken
    // him away.
    const auto me = [](auto f) {
      if (c_GM_player* const own = GM_LocalCharacter()) f(*own);
    };
    // Built on the helper above, so it needs a character as well; empty hands skip f too.
    const auto weapon = [&](auto f) {
      me([&](c_GM_player& own) {
        if (c_weap* const w = own.GetCurWeapon()) f(*w);
      });
    };
    // The draw gives 0 to 18 and the cases end at 17, so a key from the table is pressed about
    // once in nineteen calls.
    switch (crt_rand() % 19) {
      case 0:
        return me([](c_GM_player& own) { own.inventory.NextWeaponInSlot(crt_rand() % 4); });
      case 1:
        return weapon([](c_weap& w) {
          // With just one round in it, the weapon has something to reload.
          w.rounds[0] = 1;
          w.Reload(1, 1);
        });
      case 2:
        return weapon([](c_weap& w) { w.ToggleBayonet(1); });
      case 3:
        return weapon([](c_weap& w) {
          w.BayonetAttack(1);
          w.ButtStroke(1);
        });
      case 4:
        return weapon([](c_weap& w) { w.SwitchBatch(WKEY_PRESSED); });
      case 5:
        return me([](c_GM_player& own) { own.inventory.DropWeapon(0); });
      case 6:
        return Explode(AnyPlace(), 60);
      case 7:
        return SC_ObjectScriptMessage(AnyObject(), crt_rand() % 400, 1);
      case 8:
        return SC_P_ScriptMessage(Anybody(), crt_rand() % 20, 1);
      case 9:
        // Far less than the 1000 of the deed that takes a life, so that events of being hurt come
        // as well.
        return SC_P_MakeDamage(Anybody(), 30);
      case 10:
        return SC_P_Healing(Anybody(), Anybody(), 0);
      case 11:
        if (c_GM_vehicle* const v = AnyVehicle()) SC_P_Vehicle_Link(GM_LocalPlayer(), v->script_nod, crt_rand() % 3);
        return;
      case 12:
        if (c_GM_mwp* const gun = AnyGun()) SC_P_Mwp_Link(GM_LocalPlayer(), gun->nod);
        return;
      case 13:
        // The deeds keep taking weapons away. Without a new set and ammunition now and then, the
        // weapon cases above would soon find empty hands.
        SC_P_SetWeapons(GM_LocalPlayer(), WEAPONS, 3, 22);
        return SC_P_AddAllAmmo(GM_LocalPlayer(), 1);
      case 14:
        return Do("button 1 0.3");
      case 15:  // something runs him over
        // The blow is only noted on the character and takes effect when his hits are next worked
        // through, so he does not die inside this call.
        if (const c_GNT_player* const somebody = Anybody(); somebody && somebody->character)
          somebody->character->hits->blows.damage = 400;
        return;
      case 16:
        // One draw goes to both flags, so control and physics are scripted together or not at all.
        if (c_GM_vehicle* const v = AnyVehicle()) v->scripted_control = v->scripted_physics = crt_rand() % 2;
        return;
      case 17:
        // With this flag a later deadly hit can leave him in a coma, from which he may be healed;
        // the case named "revived" brings that about step by step.
        if (c_GNT_player* const somebody = Anybody(); somebody && somebody->character)
          somebody->character->pl_flags |= PL_COMA_ALLOWED;
        return;
      default:
        return Do(std::string("key ") + KEYS[crt_rand() % std::size(KEYS)] + " 0.3");
    }
  }

  // Answers the first events of each kind with one removal after the other, later ones now and then.
  void Answer(s_Event event) {
    // A kind of event that was not seen before starts at zero, since the map creates its count
    // here.
    u32& answered = answers[event];
    // An event that a deed raises comes back here while the deed still runs: at depth 1 it may be
    // answered, at depth 2 it may not, which ends the chain. As the waiting time was set before
    // the deed ran, a nested answer also needs a draw of zero, one in ten. From 70 answers on, a
    // kind is answered only about once in 200 times.
    if (depth > 1 || frame < next || (answered >= std::size(removals) * 2 && crt_rand() % 200)) return;
    // A draw of 4 in frame 100 keeps everything unanswered until frame 104. It has to be set
    // before the deed runs, so that nested events already see it.
    next = frame + static_cast<u32>(crt_rand()) % 10;
    const s_Deed& deed = removals[(answered++ * 7 + event.code) % std::size(removals)];
    // Printed before the deed runs, so that after a crash the last line names the deed and the
    // event that it answered.
    if (getenv("REMOVAL_LOG")) fprintf(stderr, "%u.%u: %s\n", event.script, event.code, deed.name);
    depth++;
    deed.run();
    depth--;
  }

  // The member frame goes on from one call to the next while i starts at zero, so a waiting time
  // that was set in one level still holds in the next.
  void Play(u32 frames) {
    const auto key = [](const char* name) {
      return s_INP_UniControl{INP_DEV_KEYBOARD, 0, u8(INP_ScanFromName(name)), 0};
    };
    // Both keys are bound here, so that the names in SAVES and LOADS work whatever the controls
    // were before.
    GAM_controls.ctl[CTL_QUICK_SAVE] = key(SAVES);
    GAM_controls.ctl[CTL_QUICK_LOAD] = key(LOADS);
    plays = true;
    for (u32 i = 0; i < frames; i++, frame++) {
      if (i % 5 == 0) Stir();
      // The very first frame saves too, so that a deed which wishes for a load finds a saved game.
      // Where both fall into one frame, the save replaces the load.
      if (frame % 50 == 0) pressed = SAVES;
      // The exchange empties the wish before the key goes in, so one that an event makes from then
      // on is kept for the next turn of the loop.
      if (pressed) Do(std::string("key ") + std::exchange(pressed, nullptr) + " 0.02");
      Frames(1);
    }
    plays = false;
  }

  // The counts last for the whole test and are not reset from level to level.
  std::map<s_Event, u32> answers;
  // Answers are held back while frame is below next; depth counts the deeds that are running
  // inside one another.
  u32 frame = 0, next = 0, depth = 0;
};

// ---- one after the other, on the range ----

c_GM_player& Me() { return *GM_LocalCharacter(); }
// Takes the first player who is not the local one. If he has no character the result is null, and
// no further player is tried.
c_GM_player* Target() {
  for (const c_GNT_player* const p : GNT_players->players)
    if (p != GM_LocalPlayer()) return p->character;
  return nullptr;
}
// Null as soon as the target has lost his character, even if the player himself is still listed.
c_GNT_player* TargetPlayer() { return Target() ? Target()->gnt_player : nullptr; }
// Leaves him a single weapon of type 2, so the rifle or machine gun that raised the event is taken
// away while its own code may still be running.
void Disarm() { SC_P_SetWeapons(GM_LocalPlayer(), WEAPONS, 1, 2); }
void ReleaseMe() { SC_P_Release(GM_LocalPlayer()); }
void ReleaseTarget() { SC_P_Release(TargetPlayer()); }
// Reads the place from the living character, so it must not be called once he is gone.
void RespawnMe() {
  const s_SC_P_RespawnPos place{Me().pos + c_Vector3{0, 5, 0}};
  SC_P_Respawn(GM_LocalPlayer(), &place);
}
enum : u32 { RIFLE = 22, MACHINE_GUN = 37, MEDKIT = 60 };
// The order matters: ammunition is for what he already carries, and only a weapon that he carries
// can be selected.
void Take(u32 weapon) {
  Me().inventory.AddWeapon(weapon);
  Me().inventory.AddAllAmmo(true);
  Me().inventory.SelectWeaponOfType(weapon, 1);
}
c_GM_player& MeWith(u32 weapon) {
  Take(weapon);
  return Me();
}
// Whoever leaves a ladder takes his weapon back into his hands, of which its script hears.
c_GM_player& Climber(bool enabled = true) {
  // Static, because the character keeps the pointer after this function has returned and later
  // frames still follow it.
  static c_BES_Ladder ladder;
  // A ladder that is switched off makes him let go by himself in a later frame, which is why the
  // last case needs no other cause.
  ladder.enabled = enabled;
  ladder.bottom = Me().pos;
  ladder.step.z = LADDER_RUNG;
  ladder.normal.y = 1;
  ladder.top_rung = 3;
  // The rifle has to be in hand before he is put on the ladder, or there would be nothing to take
  // back.
  Take(RIFLE);
  Me().ladder.ladder = &ladder;
  Me().ladder.phase = PL_LADDER_IDLE;
  return Me();
}
// Dereferences the weapon in hand, so it counts on the selection having taken effect at once.
c_weap& Held(u32 weapon) { return *MeWith(weapon).GetCurWeapon(); }
// The local character is the attacker even where he is the victim, so ReleaseMe in answer to a hit
// takes the attacker away in the middle of it.
void Hurt(c_GM_player& victim, float damage) {
  s_GM_pl_hit hit;
  hit.attacker = &Me();
  hit.damage = damage;
  victim.ApplyDamage(&hit, PL_DAMAGE_WEAPON);
}
void HurtTarget(float damage) { Hurt(*Target(), damage); }
// One listener for each of the values 1 and 2, so that the shot and the blast can share this
// helper.
void ListenEverywhere() {
  const s_sphere everywhere{{}, 100};
  s_SC_Area area{};
  area.nSpheres = 1;
  area.spheres = &everywhere;
  for (u32 value = 1; value < 3; value++) SC_LoudShot_Add(&area, value);
}

// The cause has to bring the event about, at once or within the time that the test waits. The
// answer then runs inside that event.
struct s_Case {
  const char* name;
  s_Event event;
  void (*cause)();
  void (*answer)();
};
// Each case starts on a level that is entered anew, so their order is free. A cause may be empty
// where the frames alone bring the event, as with "his tick".
const s_Case cases[] = {
    {"may the next weapon be taken?", {WEAPON, 6}, [] { MeWith(RIFLE).inventory.NextWeaponInSlot(3); }, Disarm},
    {"which weapons may be taken?",
     {WEAPON, 6},
     [] {
       u32 types[9];
       Me().inventory.ListSelectableWeaponIds(types, std::size(types));
     },
     Disarm},
    {"it fires", {WEAPON, 13}, [] { Held(MACHINE_GUN).Fire(WKEY_PRESSED); }, Disarm},
    {"what is dropped?", {WEAPON, 14}, [] { MeWith(MACHINE_GUN).inventory.DropWeapon(0); }, Disarm},
    {"a new weapon",
     {WEAPON, 3},
     [] {
       // The test has given him this gun before the case begins, so it must go first; otherwise
       // nothing new would come.
       Me().inventory.RemoveWeapon(MACHINE_GUN);
       Take(MACHINE_GUN);
     },
     Disarm},
    {"the end of a weapon", {WEAPON, 4}, [] { Me().inventory.RemoveWeapon(MACHINE_GUN); }, Disarm},
    {"the hands reload",
     {OWN_VIEW, 4},
     [] {
       Take(RIFLE);
       Me().GetCurWeapon()->rounds[0] = 1;
       Me().GetCurWeapon()->Reload(1, 1);
     },
     Disarm},
    {"the hands take the bayonet", {OWN_VIEW, 4}, [] { Held(RIFLE).ToggleBayonet(1); }, Disarm},
    {"the hands stab",
     {OWN_VIEW, 4},
     [] {
       // The bayonet is set directly, which spares the wait until the hands have fixed it.
       Take(RIFLE);
       Me().GetCurWeapon()->bayonet = 1;
       Me().GetCurWeapon()->BayonetAttack(1);
     },
     Disarm},
    {"the hands switch", {OWN_VIEW, 4}, [] { Held(RIFLE).SwitchBatch(WKEY_PRESSED); }, Disarm},
    {"the hands drop", {OWN_VIEW, 4}, [] { MeWith(RIFLE).inventory.ChangeWeapon(nullptr, 0, 1, 0); }, Disarm},
    {"the hands change", {OWN_VIEW, 4}, [] { MeWith(RIFLE).inventory.HolsterWeapon(0, 1); }, Disarm},
    {"the rifle shoots", {OWN_VIEW, 6}, [] { Held(RIFLE).Fire(WKEY_PRESSED); }, ReleaseMe},
    {"others see his weapon", {OTHER_VIEW, 0}, [] { Target()->inventory.AddWeapon(RIFLE); }, ReleaseTarget},
    {"a shot is heard",
     {LEVEL, 4},
     [] {
       // The listeners must be in place before the noise is made.
       ListenEverywhere();
       GM_AI_OnLoudShot(Me().pos, &Me(), 0);
     },
     ReleaseMe},
    {"a blast is heard",
     {LEVEL, 4},
     [] {
       // The blast is nine units away with a radius of 4, so he is out of its reach and only the
       // answer removes him.
       ListenEverywhere();
       Explode(Me().pos + c_Vector3{0, 9, 0}, 5);
     },
     ReleaseMe},
    {"a hit: the attacker", {PERSON, 7}, [] { HurtTarget(10); }, ReleaseMe},
    {"a hit: the victim", {PERSON, 7}, [] { HurtTarget(10); }, ReleaseTarget},
    {"a death: the attacker", {PERSON, 8}, [] { HurtTarget(1000); }, ReleaseMe},
    {"a death: the victim", {PERSON, 8}, [] { HurtTarget(1000); }, ReleaseTarget},
    {"made", {PERSON, 3}, [] { GM_PL_scripts.Restart(); }, ReleaseTarget},
    {"in play", {PERSON, 5}, [] { Target()->gnt_player->Respawn({Target()->pos}, false); }, ReleaseTarget},
    {"out of play", {PERSON, 6}, [] { SC_P_Derespawn(TargetPlayer()); }, ReleaseTarget},
    {"revived",
     {PERSON, 9},
     [] {
       // The flag has to be set before the hit, so that he falls into a coma and does not die. The
       // damage is one more than his health, 101 for 100, and healing him then raises the event.
       Target()->pl_flags |= PL_COMA_ALLOWED;
       HurtTarget(Target()->health.Now() + 1);
       Target()->Heal(true);
     },
     ReleaseTarget},
    {"his tick", {PERSON, 10}, [] {}, ReleaseTarget},
    {"a message", {PERSON, 11}, [] { SC_P_ScriptMessage(TargetPlayer(), 1, 1); }, ReleaseTarget},
    {"the jeep is told",
     {OBJECT, 6},
     [] { SC_ObjectScriptMessage(GM_vehicles.Get(0)->script_nod, 1, 1); },
     [] { SC_VEH_Remove(GM_vehicles.Get(0)->script_nod); }},
    {"a gun's end", {OBJECT, 2}, [] { GM_mwps.Remove(GM_mwps.Get(0)->id, 1); }, [] { SC_MWP_Remove(AnyGun()->nod); }},
    {"run over: a new life", {PERSON, 8}, [] { Me().hits->blows.damage = 1000; }, RespawnMe},
    {"run over: gone", {PERSON, 8}, [] { Me().hits->blows.damage = 1000; }, ReleaseMe},
    {"a new weapon: others", {WEAPON, 3}, [] { Me().inventory.GiveStartWeapons(); }, Disarm},
    {"from a ladder into a seat: the vehicle",
     {OWN_VIEW, 4},
     [] { Climber().link.EnterVehicle(GM_vehicles.Get(0), 0, false); },
     [] { SC_VEH_Remove(GM_vehicles.Get(0)->script_nod); }},
    {"from a ladder into a seat: gone",
     {OWN_VIEW, 4},
     [] { Climber().link.EnterVehicle(GM_vehicles.Get(0), 0, false); },
     ReleaseMe},
    {"from a ladder into a seat: dead",
     {OWN_VIEW, 4},
     [] { Climber().link.EnterVehicle(GM_vehicles.Get(0), 0, false); },
     [] { Hurt(Me(), 1000); }},
    {"from a ladder to a gun: the gun",
     {OWN_VIEW, 4},
     [] { Climber().link.LinkMwp(GM_mwps.Get(0), false); },
     [] { SC_MWP_Remove(GM_mwps.Get(0)->nod); }},
    {"from a ladder to a gun: gone", {OWN_VIEW, 4}, [] { Climber().link.LinkMwp(GM_mwps.Get(0), false); }, ReleaseMe},
    {"down from a ladder: gone", {OWN_VIEW, 4}, [] { Climber(false); }, ReleaseMe},
};

// For each case the cause raises one chosen event, the handler answers it with a removal, and some
// more frames run. The code that raised the event must get through to its end although its person,
// weapon or vehicle has just been taken away.
TEST_F(Removal, OfWhoeverIsAtWorkLeavesHimWholeUntilTheFrameEnds) {
  const s_Case* current = nullptr;
  bool answered = false;
  // Gives the range a level script, to which the events of the shot and the blast can go.
  Write("levels/range/data/range/scripts/level", "int OnEvent(s_GAM_LevelScriptEvent *e) { return 1; }\n");
  Begin([&](s_Event event) {
    if (!current || answered || !(event == current->event)) return;
    // Set before the answer runs, because the answer may raise the same event again.
    answered = true;
    // The handles are taken before the answer, as the pointers may be stale after it. Afterwards a
    // handle must either lead to nobody or to a player who is still in the list.
    const u32 handles[] = {SCR_H(GM_LocalPlayer()), SCR_H(TargetPlayer())};
    current->answer();
    for (const u32 handle : handles)
      if (const c_GNT_player* const left = SCR_P<c_GNT_player>(handle)) {
        EXPECT_TRUE(std::ranges::count(GNT_players->players, left)) << "a handle of somebody who has gone";
      }
  });
  for (const s_Case& c : cases) {
    SCOPED_TRACE(c.name);
    Enter("range");
    ASSERT_TRUE(GM_LocalCharacter() && Target());
    Me().inventory.AddWeapon(MACHINE_GUN);
    answered = false;
    // Set only now, so that events from entering the level and from the added gun are passed over.
    current = &c;
    c.cause();
    EXPECT_TRUE(Until([&] { return answered; }, 2));
    current = nullptr;
    // Gives later frames the chance to stumble over whatever still points to something removed.
    Frames(20);
    // Seat 0 of the first vehicle may be empty, but a dead driver must not be left in it.
    const c_GM_player* const driver = GM_vehicles.Count() ? GM_vehicles.Get(0)->seats[0].occupant : nullptr;
    EXPECT_TRUE(!driver || driver->GetPhase() == e_GM_pl_phase::alive) << "nobody else could take his seat";
  }
}

TEST_F(Removal, OfWhoeverGivesAnOrderLeavesHimWhole) {
  constexpr u32 MAY_FOLLOW = 23;
  bool answered = false;
  Begin([&](s_Event event) {
    // The exchange marks the event as answered before the player is released, so he is released
    // only once. It is not reached for events of another kind.
    if (event == s_Event{PERSON, MAY_FOLLOW} && !std::exchange(answered, true)) ReleaseMe();
  });
  Enter("drill");
  // Two full strokes of the key, with two frames for each state so that both the press and the
  // release are noticed.
  for (const int down : {1, 0, 1, 0}) {
    INP_HostKey(GAM_controls.ctl[CTL_TEAM_COMMAND].code, down);
    Frames(2);
  }
  EXPECT_TRUE(answered);
}

// Whatever is hung on a weapon, an item or the root has to leave the list when its carrier goes,
// be it by release, by loading or by leaving the level.
TEST_F(Removal, OfAThingTakesAlongWhatHangsOnIt) {
  bool hung_last = false;
  Write("witness", "int OnEvent(s_GAM_ObjScriptEvent *e) { return 1; }\n");
  Write("levels/range/data/range/scripts/level", "int OnEvent(s_GAM_LevelScriptEvent *e) { return 1; }\n");
  Begin([&](s_Event event) {
    // These events come while the level is being left, the latest moment at which a script can
    // still hang something up.
    if (event != s_Event{LEVEL, 6} && event != s_Event{PERSON, 2}) return;
    Hang(ED_ent_list.root_nod);
    SC_SetObjectScript(ED_ent_list.root_nod, "witness");
    hung_last = true;
  });
  // A failed assertion in here leaves only the lambda, not the test.
  const auto hang_on_all = [] {
    s_SC_ItemCreate medkit{};
    medkit.type = 6;
    medkit.pos = Me().pos + c_Vector3{0, 3, 1};
    s_GM_item* const item = SC_Item_Create(&medkit);
    ASSERT_TRUE(item);
    Hang(item->nod);
    Hang(Held(RIFLE).model);
    // Two calls of Hang with two insertions each make four. Anything left over from an earlier
    // step would make it more.
    EXPECT_EQ(GAM_inserted_objects.All().size(), 4u);
    // Takes the two entries of the item along, so the two on the rifle are left for the step that
    // follows each call.
    SC_Item_Release(item);
  };
  // Nothing may remain among the visitors of the scene either.
  const auto is_empty = [] { return GAM_inserted_objects.All().empty() && ED_ent_list.visitors.empty(); };
  Enter("range");
  hang_on_all();
  Disarm();
  Frames(2);
  EXPECT_TRUE(is_empty());

  hang_on_all();
  Do("key F5 0.02");
  Seconds(2);
  Do("key F9 0.02");
  Seconds(2);
  ASSERT_TRUE(GM_LocalCharacter());
  EXPECT_TRUE(is_empty()) << "the new weapon's script hangs its lamp on it again";

  hang_on_all();
  Leave();
  EXPECT_TRUE(hung_last);
  EXPECT_TRUE(is_empty());
  // The root outlasts the level, so the script that the handler gave it at the end must have been
  // taken off again.
  EXPECT_FALSE(ED_ent_list.root_nod->obj_script);
  // Entering once more shows that what was hung up last does not disturb the next level.
  Enter("range");
}

TEST_F(Removal, OfAStageThatARoundHasLeftMakesItsObjectWholeAgain) {
  s_NOD* crate = nullptr;
  Write("witness", "int OnEvent(s_GAM_ObjScriptEvent *e) { return 1; }\n");
  Begin([&](s_Event event) {
    // Does nothing until the test has found the crate. An object that is whole has itself as its
    // stage, so the last condition keeps a second event from switching it again.
    if (!crate || event != s_Event{OBJECT, 2} || crate->dstr != crate) return;
    Hang(crate);
    SC_NOD_SetDSTR(crate, crate->dev_name, "hung");
    EXPECT_NE(crate->dstr, crate);
  });
  Serve("ford", "rounds");
  s_NOD* const model = SC_NOD_GetNoMessage_Entity("crate01");
  SC_SetObjectScript(model, "witness");
  // The script sits on the model, while the stage is switched on this part below it. Finding it
  // also arms the handler.
  crate = SC_NOD_GetNoMessage(model, "crate");
  ASSERT_TRUE(crate);
  SC_MP_RestartRound();
  Frames(5);
  EXPECT_EQ(crate->dstr, crate);
  // Disarms the handler before the map changes, as the old node must not be touched after that.
  crate = nullptr;
  SC_MP_SwitchToNextMap();
  Frames(5);
  EXPECT_TRUE(Until([] { return GM_LocalPlayer() && GM_LocalPlayer()->id && !GAM_IsLevelLoading(); }));
}

TEST_F(Removal, OfClassesAndTheirModelsLeavesWhoeverShowsThemWhole) {
  u32 types = 0;
  // The script releases the player who shows the medkit, but only while global 9 is set, so the
  // test decides when it strikes.
  Write("g/weapons/medkit/medkit_script_3pv",
        "int OnEvent(s_SC_3pvscr_info *e) { if (!e->code && SC_ggi(9)) SC_P_Release(e->player); return 0; }\n");
  Begin([&](s_Event event) {
    // The classes are read anew while a weapon type is still being told of its event.
    if (event == s_Event{WEAPON, 1}) types++, SC_MP_Classes_Init("ini\\mp\\modes\\classes.ini");
  });
  Serve("ford", "dm");
  EXPECT_GT(types, 0u);
  SC_sgi(9, 1);
  GAM_PL_ClassPreview_Create(1, 0, nullptr, MEDKIT);
  // The script may have released the player already, and drawing the preview must bear that for
  // several frames.
  for (int i = 0; i < 3; i++) {
    GAM_PL_ClassPreview_Render();
    Frames(1);
  }
  // With the switch off the second preview stays whole and goes through its usual life: made,
  // drawn, released.
  SC_sgi(9, 0);
  GAM_PL_ClassPreview_Create(1, 0, nullptr, MEDKIT);
  GAM_PL_ClassPreview_Render();
  GAM_PL_ClassPreview_Release();
}

// Requests made inside an event have to be put off: a message answered on the spot would call
// itself without end, and a round restarted there would pull the objects from under the running
// script.
TEST_F(Removal, OfARoundAndAnswersToMessagesWaitUntilNoScriptRuns) {
  u32 to_server = 0, to_clients = 0, rounds = 0, maps = 0, ticks = 0;
  Write("visitor", "int OnEvent(s_GAM_PlScriptEvent *e) { e->interval = 0; return 1; }\n");
  Write("witness", "int OnEvent(s_GAM_ObjScriptEvent *e) { return 1; }\n");
  Begin([&](s_Event event) {
    // The handler is called before and after the script's own answer, so the odd counts are the
    // first of each pair and every message leads to just one more.
    if (event == s_Event{MODE, 5} && ++to_server % 2) SC_MP_MsgToSrv(GNT_EVERYBODY, nullptr, 0);
    if (event == s_Event{MODE, 6} && ++to_clients % 2) SC_MP_MsgToCln(GNT_EVERYBODY, nullptr, 0);
    if (event == s_Event{MODE, 18}) rounds++;
    if (event == s_Event{MODE, 17}) maps++, SC_MP_SwitchToNextMap();
    const bool begins_anew = event == s_Event{MODE, 18} || event == s_Event{OBJECT, 2};
    // The third tick starts the round anew. The events of that restart ask for another one, which
    // must not follow, or rounds would never stop counting.
    if (begins_anew || (event == s_Event{PERSON, 10} && ++ticks == 3)) SC_MP_RestartRound();
  });
  Serve("ford", "rounds");
  SC_MP_MsgToSrv(GNT_EVERYBODY, nullptr, 0);
  SC_MP_MsgToCln(GNT_EVERYBODY, nullptr, 0);
  Frames(20);
  // More than five shows that the answers keep coming, and fewer than a hundred that they are
  // spread over the frames.
  EXPECT_TRUE(to_server > 5 && to_server < 100) << to_server;
  EXPECT_TRUE(to_clients > 5 && to_clients < 100) << to_clients;

  SC_SetObjectScript(SC_NOD_GetNoMessage_Entity("crate01"), "witness");
  GM_PL_scripts.Add("visitor", nullptr);
  GM_PL_scripts.ActivateAll();
  Seconds(1);
  EXPECT_EQ(rounds, 2) << "told once, before and after the script's own answer, whoever wishes for it meanwhile";
  SC_MP_SwitchToNextMap();  // it is the only one
  Seconds(1);
  EXPECT_EQ(maps, 2);
}

TEST_F(Removal, OfADeadPlayerByHisNextLifeLeavesThatWhole) {
  static const struct {
    const char* how;
    void (*kill)();
  } deaths[] = {
      {"a shot", [] { Hurt(Me(), 1000); }},
      {"a blast",
       [] {
         Explode(Me().pos + c_Vector3{0.5f, 0, 1}, 1000);
       }},
      {"a crate", [] { Me().hits->blows.damage = 1000; }},
  };
  u32 killed = 0;
  Begin([&](s_Event event) {
    // Only the odd count asks for a new life, so he gets it before the script's own answer to his
    // death.
    if (event == s_Event{MODE, 9} && ++killed % 2) SC_MP_RespawnPlayer(GM_LocalPlayer()->id, 3);
  });
  Serve("ford", "dm");
  for (const auto& death : deaths) {
    SCOPED_TRACE(death.how);
    // Starts at zero for each way to die, so that the first call is odd again.
    killed = 0;
    const u32 before = GM_LocalPlayer()->score.deaths;
    death.kill();
    Frames(5);
    // The checks below dereference the character, so the test stops here if there is none.
    ASSERT_TRUE(GM_CharacterInPlay(GM_LocalPlayer()));
    EXPECT_EQ(killed, 2u) << "told before and after the script's own answer";
    EXPECT_EQ(Me().GetPhase(), e_GM_pl_phase::alive);
    EXPECT_TRUE(Me().IsLocalPlayer() && Me().phys_body.body_in && Me().collision.shape) << "a ghost";
    EXPECT_TRUE(Me().GetCurWeapon() && Me().inventory.count[2]) << "his weapons have fallen with the old life";
    Frames(20);
    // After some more frames the death must have been counted exactly once, new life or not.
    EXPECT_EQ(GM_LocalPlayer()->score.deaths, before + 1);
  }
}

TEST_F(Removal, FromEveryEventOfEveryScript) {
  const char* const longer = getenv("REMOVAL_MINUTES");  // of the machine's time
  // Minutes become nanoseconds: 2 gives 120e9. Without the variable the end is already now, and
  // only the first four rounds run.
  const u64 end = clk::Real() + static_cast<u64>(longer ? atof(longer) * 60e9 : 0);
  Begin([this](s_Event event) { Answer(event); });
  // The same seed gives the same draws, which helps to repeat a run that failed.
  if (const char* const seed = getenv("REMOVAL_SEED")) crt_srand(static_cast<u32>(atoi(seed)));
  for (u32 round = 0; !HasFatalFailure() && (round < 4 || clk::Real() < end); round++) {
    const char* const levels[] = {"lakeside", "drill", "bunker", "", "camp", "range", "training"};
    const char* const level = levels[round % std::size(levels)];
    // The mode changes after each pass through the seven levels: rounds 0 to 6 use the first, 7 to
    // 13 the second, 14 to 20 the third.
    constexpr const char* MODES[] = {"rounds", "flag", "dm"};
    *level ? Enter(level) : Serve("ford", MODES[round / std::size(levels) % std::size(MODES)]);
    // 200 frames stir 40 times and save four times. As 200 is a multiple of 50, each level begins
    // with a save.
    Play(200);
  }
}

}  // namespace
