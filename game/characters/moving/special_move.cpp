// Moves that scripts, cutscenes and the AI order: an animation that ends at a given place.
#include "engine/skeleton/animation_file.h"
#include "game/ai/agent.h"
#include "game/characters/barrier_types.h"
#include "game/characters/moving/headings.h"
#include "game/characters/player.h"
#include "game/scene/entity_list.h"
#include "game/weapons/mounted_weapon.h"
#include "game/weapons/vehicles/seat.h"

// Carries the character through one animation to a fixed target. A start that is refused changes
// nothing; otherwise the character is settled, spec_move is filled and both bodies are sent ahead
// to the target. The tick counts time up to the length, then settles him there. Apart from this,
// GetLinkAnim turns an animation reference into a stream, or null.
bool c_GM_player::StartSpecialMove(u32 anim_class, u32 number, float heading, const c_Vector3& target, u32 end_stance,
                                   const c_Vector3& offset) {
  c_ske_stream* const stream = anims.GetAnim(anim_class, number);
  if (!stream || end_stance > PL_PRONE) return false;
  const c_ske_stream* const stand =
      anims.GetAnim(anim_class, ANIM_STAND) ? anims.GetAnim(anim_class, ANIM_STAND) : anims.GetAnim(0, ANIM_STAND);
  // The height that belongs to the end stance is taken out, so ending in a crouch does not count
  // as a way downwards.
  const c_Vector3 root = PLT_SKE_RootKey(stream, true) - PLT_SKE_RootKey(stand, false) -
                         (GAM_AnimDB.roots[end_stance] - GAM_AnimDB.roots[PL_STAND]);
  c_Matrix turned;
  GAM_MAT_RotationZ(&turned, heading);
  const c_Vector3 way = GAM_MAT_TransformVector(c_Vector3{root.x, -root.z, root.y} + offset, turned);

  Settle();
  spec_move.active = 1;
  spec_move.anim = number;
  spec_move.stream = stream;
  spec_move.heading = heading;
  spec_move.length = GAM_ANIM_PlayLength(stream);
  spec_move.target = target;
  spec_move.stance = end_stance;
  spec_move.start = pos;
  // With the target 3 m off and an animation that covers 2.5 m, 0.5 m is left here.
  spec_move.way = target - pos - way;
  SetSpecialMovePos();
  return true;
}

// Others meet the character at the end of its way already.
void c_GM_player::SetSpecialMovePos() {
  collision.MoveColBody(spec_move.target, spec_move.stance);
  phys_body.SetMassless(1);
  phys_body.Update(&spec_move.target, spec_move.stance);
}

bool c_GM_player::DoTick_SpecialMove(float dt) {
  if (!spec_move.active) return false;
  spec_move.time += dt;
  if (spec_move.time < spec_move.length) {
    view.pitch = 0;
    SetHeadings(this, spec_move.heading);
    return true;
  }
  // Copied because Settle resets such state. It goes back inactive but with its time and target,
  // by which IsAheadOf knows a late report of this move and does not begin it again.
  s_GM_pl_specmove done = spec_move;
  pos = done.target;
  Settle();
  stance.now = done.stance;
  done.active = 0;
  spec_move = done;  // other machines may still tell of this move
  // Settle updated the bodies before the end stance was set, so both are updated again.
  phys_body.Update(nullptr);
  collision.UpdateColObject();
  if (ai) ai->move.Finish();
  s_GM_pl_animinput standing;
  standing.stance = stance.now;
  anims.DoTick(0.01f, &standing, 1);
  return false;
}

c_ske_stream* c_GM_pl_anims::GetLinkAnim(const s_GM_pl_animref& ref) const {
  switch (ref.kind) {
    case PL_ANIM_DATABASE: {
      u32 anim_class = ref.a;
      return HasAnim(&anim_class, ref.b) ? GetAnim(anim_class, ref.b) : nullptr;
    }
    case PL_ANIM_BARRIER: {
      const s_GM_BarAnimType& type = GM_BarAnimTypes.Get(ref.a);
      return ref.b < type.variants.size() ? type.variants[ref.b].stream.get() : nullptr;
    }
    case PL_ANIM_GUN: {
      // Asking for 0, 1 or 2 takes slot 1, 0 or 2: centre, up, down.
      constexpr u32 ORDER[3] = {1, 0, 2};  // a gun keeps them as up, centre, down
      const c_GM_mwp* const gun = GM_mwps.FindByNod(ED_ent_list.GetSubEntity(ref.b, ref.id));
      return gun && ref.a < 3 ? gun->anims[ORDER[ref.a]] : nullptr;
    }
    case PL_ANIM_SEAT: {
      const s_GM_veh_seat* const seat = owner->link.GetSeat();
      return seat && ref.a < SEAT_ANIMS ? seat->GetLinkAnim(ref.a, GetWeaponAnimClass(), this) : nullptr;
    }
    case PL_ANIM_INDEX:
      // One number holds both: the class times ANIM_NUMBERS, plus the number within the class.
      return GetAnim(ref.a / ANIM_NUMBERS, ref.a % ANIM_NUMBERS);
  }
  return nullptr;
}
