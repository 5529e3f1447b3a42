// One item: its model, its bodies, its script and its data.
#include <algorithm>
#include <cstring>
#include <utility>

#include "base/numbers.h"
#include "base/random.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/physics/bodies.h"
#include "engine/scene/model_file.h"
#include "engine/scene/node_geometry.h"
#include "engine/script/script.h"
#include "game/ai/navigation/level_arrays.h"
#include "game/core/forget.h"
#include "game/core/messages/sending.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/level/object_scripts.h"
#include "game/level/physics/destruction.h"
#include "game/level/physics/physics_objects.h"
#include "game/level/physics/tesmor.h"
#include "game/weapons/items.h"
#include "game/weapons/moving_parts.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_system.h"

namespace {

// Builds an item from a creation record, keeps its data and takes it apart again. Init gets a
// node, gives its parts bodies, registers one of them with the network on a server and attaches
// the script. Items either own a node they loaded or duplicated, or borrow one from the scene,
// marked by ITEM_SCENE, and this decides how they end. Remove only hides a borrowed node, so
// Restore can show it again, while Release frees an owned one with its bodies.
constexpr float GROUND_REACH = 2, GROUND_SLOPE = PI / 3;

bool HasShape(const s_NOD* nod) { return nod->phs && nod->phs->design; }

// Looks through the children from last to first and only then at the node itself. That finds the
// last shape in the order CreatePhysics walks, so both settle on the same part when all bodies can
// be made.
s_NOD* FindLastShape(s_NOD* nod) {
  for (size_t i = nod->children.size(); i-- > 0;)
    if (s_NOD* const found = FindLastShape(nod->children[i])) return found;
  return HasShape(nod) ? nod : nullptr;
}

void HideFlashes(s_NOD* nod) {
  if (COM_TXT_strings_same_len(nod->dev_name, "flash", 5)) nod->flags |= NF_NOT_RENDERED;
  for (s_NOD* const child : nod->children)
    if (!(child->flags & NF_ENTITY)) HideFlashes(child);
}

bool Collides(const s_NOD* part, const c_Matrix& place, u32 group) {
  part->phs->design->com = part->phs->com;  // a design learns it only with its first body
  return COM_Tesmor_TestObjectColliding(part->phs->design, &place, GAM_PHS_GetGroupCollideMask(group), nullptr, 0);
}

bool PutOnGround(s_NOD* part, bool turned, u32 group) {
  c_Matrix place, to_parent;
  const float yaw = turned ? GAM_FRandSym(PI) : GM_PartHeading(part);
  if (!COM_Tesmor_PlaceObjectToGround(part, GROUND_REACH, GROUND_SLOPE, yaw, &place) || Collides(part, place, group))
    return false;
  // The ground search gives a place in the world, but a part's position is relative to its parent.
  place.MulAssign(*GAM_MAT_Inverse(GM_PartMatrix(part->parent), &to_parent));
  BES_POS_FillMoveFromMatrix(part->pos, &place);
  return true;
}

void SetMotion(s_NOD* part, const s_GM_itemcreate& record) {
  s_Tesmor_obj_state state;
  // The state is read first because it is written back whole, and only the momenta and the mode
  // are to change.
  if (!COM_Tesmor_GetState(part, &state)) return;
  COM_Tesmor_ComputeLinearMomentum(part, &record.velocity, &state.lin_mom);
  COM_Tesmor_ComputeAngularMomentum(part, &record.spin, &state.ang_mom);
  state.mode = 2;
  COM_Tesmor_SetState(part, &state, true);
}

void SetForce(s_NOD* part, float factor) {
  s_Tesmor_obj_state state;
  if (!COM_Tesmor_GetState(part, &state)) return;
  // Scaled by mass so that the factor acts as an acceleration: mass 2 and factor 3 give a force of
  // 6, and heavy and light parts move alike.
  const c_Vector3 force{0, 0, part->phs->mass * factor};
  COM_Tesmor_SetExternalForce(part, &force, &state.pos);
}

void DeleteBodies(s_NOD* nod) {
  if (nod->gflags & NG_AI_OBSTACLE) GM_ai_dyn_obstacles.RemoveNod(nod);
  COM_Tesmor_Del(nod);
  for (s_NOD* const child : nod->children) DeleteBodies(child);
}

}  // namespace

// ---- making ----

bool s_GM_item::Init(const s_GM_itemcreate& record) {
  if (record.data.size() > ITEM_DATA || !IsFinite(record.pos) || !IsFinite(record.rotation)) return false;
  type = record.type < ITEM_TYPES ? record.type : 0;
  data = record.data;
  net = record.net;
  const s_GM_itemtype& kind = *GM_items.GetType(type);
  // Clients in multiplayer set no lifetime of their own. The index is 0 for single player and 1
  // for multiplayer.
  if (!(record.flags & ITEM_C_NO_LIFETIME) && !GNT_game.IsMpClient()) life = kind.time[GNT_game.IsMultiplayer()];
  if (!MakeNod(record) || !(body = FindLastShape(nod))) return false;

  // The bodies of a loaded scene are as its saved game left them.
  const bool as_it_is = (flags & ITEM_SCENE && record.flags & ITEM_C_RESTORED) || body->phs->body;
  if (!as_it_is && !CreatePhysics(nod, record)) return false;
  body->gflags |= NG_ITEM_BODY;
  if (kind.ammo) body->gflags |= NG_AUTO_PICKUP;
  if (GNT_game.IsMpServer()) {
    net_object = GNT_tesmor.Add(body, this);
    net_object->item = this;
    body->gflags |= NG_SYNCHRONISED;
    GNT_tesmor.MarkChanged(body);
    // CreateBody may have put the body to sleep before the network object existed, so the sleep is
    // reported here by hand.
    if (COM_Tesmor_IsSleeping(body)) GNT_tesmor.OnSleep(body);
  }
  if (kind.weapon) ShowAsWeapon();
  MakeScript();
  GAM_NOD_UpdateEventFlags(body);
  return true;
}

bool s_GM_item::MakeNod(const s_GM_itemcreate& record) {
  if (record.nod) {
    flags |= ITEM_SCENE;
    nod = record.nod;
    // Kept for Restore, which puts a scene item's data back to this.
    first_data = data;
    return true;
  }
  if (type) {
    s_NOD* const original = GM_items.GetType(type)->model;
    if (original) nod = BES_NOD_Duplicate(original, nullptr, false, 0);
  } else if (!record.model.empty()) {
    model = record.model;
    nod = BES_Load(model.c_str(), 0);
  }
  if (!nod) return false;
  // The record holds no scale, so the model's own is kept.
  if (!(record.flags & ITEM_C_RESTORED)) GM_SetPartPlace(nod, {record.pos, record.rotation, GM_PartPlace(nod).scale});
  return true;
}

// Returns how many bodies were made, and 0 makes Init fail. Each success overwrites body, so it
// ends as the last part that got one, even if a later part was refused.
int s_GM_item::CreatePhysics(s_NOD* part, const s_GM_itemcreate& record) {
  int made = HasShape(part) && CreateBody(part, record);
  if (made) body = part;
  for (s_NOD* const child : part->children) made += CreatePhysics(child, record);
  return made;
}

bool s_GM_item::CreateBody(s_NOD* part, const s_GM_itemcreate& record) {
  s_BES_PHS_init& setup = *part->phs;
  const u32 group = GAM_PHS_GroupFlagsToMask(net.flags & ITEM_NET_GROUP ? net.group : setup.flags);
  const bool grounded = record.flags & (ITEM_C_GROUND | ITEM_C_GROUND_TURNED) &&
                        PutOnGround(part, record.flags & ITEM_C_GROUND_TURNED, group);
  // A grounded part has already passed the same test in PutOnGround.
  if (!grounded && record.flags & ITEM_C_TEST && Collides(part, GM_PartMatrix(part), group)) return false;
  if (net.flags & ITEM_NET_GROUP) setup.flags = net.group;
  // A mass that is negative or not finite leaves the model's own. It is set before SetForce, which
  // multiplies by it.
  if (net.flags & ITEM_NET_MASS && IsFinite(net.mass) && net.mass >= 0) setup.mass = net.mass;

  s_Tesmor_insert insert{part, part, group, 0, GM_AIGA_OnTesmorState, COM_Tesmor_GetFreeSoundID(), TM_PUSHABLE};
  // An item with a force of its own gets that instead of gravity.
  if (!(net.flags & ITEM_NET_FORCE)) insert.mode |= TM_GRAVITY;
  if (record.client_dynamic && GNT_game.IsMpClient()) insert.mode |= TM_CLIENT;
  if (setup.ai_obstacle || GNT_game.IsMpServer()) insert.event_flags = TE_REST | TE_BOUNDS;
  if (!COM_Tesmor_Add(&insert)) return false;
  if (setup.ai_obstacle) {
    GM_ai_dyn_obstacles.AddNod(part);
    part->gflags |= NG_AI_OBSTACLE;
  }
  if (net.flags & ITEM_NET_FORCE) SetForce(part, net.force);
  // A part set on the ground sleeps there and its recorded velocity is ignored. A restored one
  // gets no motion from the record either.
  if (grounded || record.flags & ITEM_C_SLEEPS)
    COM_Tesmor_GoSleep(part);
  else if (!(record.flags & ITEM_C_RESTORED))
    SetMotion(part, record);
  return true;
}

void s_GM_item::ShowAsWeapon() {
  HideFlashes(nod);
  c_tweap* const weapon = GM_weapons.GetTweap(GM_items.GetType(type)->weapon);
  // The bayonet byte is read at a fixed offset, so the data must be exactly one s_GM_item_state
  // long. The flashes are hidden in either case.
  if (!weapon || data.size() != sizeof(s_GM_item_state)) return;
  weapon->Load(false);
  weapon->Script3pv_SetBayonet(nod, data[offsetof(s_GM_item_state, bayonet)]);
}

void s_GM_item::MakeScript() {
  const u32 script = SCR_LoadScript2(GM_items.GetType(type)->script);
  if (!script) return;
  GAM_OBJSCR_AddLink(nod, script, SCR_H(this));
  GM_level.RemoveScriptedObject(nod);  // the item gives it its ticks
  GM_level.ObjScr_Init(nod);
}

// ---- ending ----

bool s_GM_item::Remove(bool announce) {
  if (net_object && announce && GNT_game.IsMpServer())
    GNT_SendToClients(GNT_Others(), SRV_TESMOR_RELEASED, s_MSG_Number{net_object->id});
  if (!(flags & ITEM_SCENE)) return true;
  if (net_object && !GNT_game.IsServer())
    net_object->SetStage(true, &TESMOR_NO_STAGE);
  else
    ED_BES_NOD_ChangeDSTR(body, nullptr, net_object, 0, 0);
  nod->flags |= NF_HIERARCHY_OFF;
  hidden = 1;
  return !net_object;  // the restart of a map brings it back
}

void s_GM_item::Release() {
  queued = true;  // the item's last event can't ask for that again
  // Marks and script go while body and nod still exist, and the script is released before its link
  // is cut.
  if (body && body->gflags & NG_HIT_MARKS) GM_weapons.ReleaseNodMarks(body);
  if (nod) GM_level.ObjScr_Release(nod);
  if (nod) GAM_OBJSCR_DeleteLink(nod);
  GM_Forget(e_GM_Gone::item, this);
  if (c_GNT_TesmorObj* const object = std::exchange(net_object, nullptr)) {
    object->item = nullptr;
    // A scene node belongs to the level, so its network object is only detached and stays in the
    // list.
    if (!(flags & ITEM_SCENE)) {
      object->current = body;  // whatever stage it has reached, the list knows it by this
      GNT_tesmor.Remove(body);
    }
  }
  if (nod && !(flags & ITEM_SCENE)) {
    DeleteBodies(nod);
    BES_ReleaseNOD(nod);
  }
  nod = body = nullptr;
}

void s_GM_item::Restore() {
  hidden = 0;
  data = first_data;
  EnableRender();
  MakeScript();
}

void s_GM_item::EnableRender() { nod->flags &= ~u32{NF_HIERARCHY_OFF}; }

// ---- name and data ----

const char16_t* s_GM_item::GetName() const {
  if (!type) return u"ItemErr2";
  const s_GM_itemtype& kind = *GM_items.GetType(type);
  if (kind.name_text) return WTXT_Get(kind.name_text);
  return kind.name.empty() ? u"ItemErr1" : kind.name.c_str();
}

// Replaces all the data, even with another length, and sends it on. Too long a block changes
// nothing.
void s_GM_item::SetData(const void* bytes, u32 length) {
  if (length > ITEM_DATA) return;
  data.assign(static_cast<const u8*>(bytes), static_cast<const u8*>(bytes) + length);
  SendData(0, length);
}

bool s_GM_item::WriteData(u32 offset, const void* bytes, u32 length) {
  // Added in 64 bits, since offset 0xFFFFFFFF with length 2 would wrap to 1 and pass. The block is
  // never lengthened, and nothing is sent from here.
  if (u64{offset} + length > data.size()) return false;
  std::copy_n(static_cast<const u8*>(bytes), length, data.begin() + offset);
  return true;
}
