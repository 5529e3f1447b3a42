/*
 * Takes a player from his info to a character, through his lives and to his deletion. Init
 * completes the info and the names, InitGMplayer builds the character, Respawn and Derespawn open
 * and close a life with it. A life in multiplayer has a sender if the player is steered here,
 * otherwise a remote state, and DoTick picks its path by the same test. Scripts called on the way
 * may respawn or remove the same player, so state and life are checked again after such calls.
 */
#include "game/players/player.h"

#include <algorithm>
#include <utility>

#include "base/codepage.h"
#include "engine/core/messages.h"
#include "engine/core/text_helpers.h"
#include "engine/core/texts.h"
#include "engine/core/utf8.h"
#include "game/ai/agent.h"
#include "game/characters/player.h"
#include "game/characters/player_script.h"
#include "game/characters/record/creation.h"
#include "game/characters/record/one_life.h"
#include "game/core/forget.h"
#include "game/core/retire.h"
#include "game/core/running_game.h"
#include "game/level/level.h"
#include "game/net/core/network_game.h"
#include "game/net/rules/respawn_groups.h"
#include "game/players/who_plays.h"
#include "game/weapons/weapon.h"

// Defined here because the header only declares the types behind sender and remote, and unique_ptr
// needs them complete to destroy them.
c_GNT_player::c_GNT_player() = default;
c_GNT_player::~c_GNT_player() = default;

// ---- names ----

// The two forms of the name, each from the other, or both from the table of texts.
static void CompleteNames(s_GNT_PlayerInfo* info) {
  constexpr u32 MOST = 64;
  char narrow[MOST];
  // Names that were given win over the table of texts. The table has to come first: after the two
  // lines below, neither form would be empty any more, and a narrow name would hide the wide text.
  if (info->name_text && info->name.empty()) info->name = UNI_UniToAnsi(WTXT_Get(info->name_text), narrow, MOST);
  if (info->name_text && info->wide_name.empty()) info->wide_name = WTXT_Get(info->name_text);
  if (info->name.empty()) info->name = UNI_UniToAnsi(info->wide_name.c_str(), narrow, MOST);
  if (info->wide_name.empty()) info->wide_name = TXT_FromUtf8(info->name);  // scripts name people, too
}

// Another's number at the end of a name would make people throw that one out.
static bool EndsLikeNumbered(const std::u16string& name) {
  // "Bob (12)" counts, "Bob (x)" does not. The size is tested first, so that a lone ")" has no
  // character looked up in front of it.
  return name.size() > 1 && name.ends_with(u')') && name[name.size() - 2] >= u'0' && name[name.size() - 2] <= u'9';
}

// When several players have one name, all but the first are shown with their id, by which commands name them.
static bool NeedsNumber(const c_GNT_player& player) {
  // If players 3 and 7 are both called Ann, 7 is shown as "Ann (7)" and 3 stays plain. Players
  // still without an id are passed over.
  const auto is_earlier = [&](const c_GNT_player* other) {
    return other->id && other->id < player.id && other->IsHuman() && other->info.wide_name == player.info.wide_name;
  };
  return EndsLikeNumbered(player.info.wide_name) || std::ranges::any_of(GNT_players->players, is_earlier);
}

void c_GNT_player::SetRank(u32 new_rank) {
  constexpr u32 FIRST_RANK_TEXT = 2450;
  // One place of the array is kept for the final zero, which leaves 63 characters for title, name
  // and number together.
  constexpr size_t ROOM = std::size(decltype(shown_wide_name){}) - 1, LONGEST_TITLE = 24;
  rank = new_rank;
  const bool is_user = GNT_game.IsMultiplayer() && IsHuman();
  std::u16string title = is_user ? u"*" : u"", number;
  if (rank >= 1 && rank <= GNT_ONLINE_RANKS)
    title = std::u16string(WTXT_Get(FIRST_RANK_TEXT + rank)).substr(0, LONGEST_TITLE) + u" ";
  if (is_user && NeedsNumber(*this)) number = TXT_WidenText(FMT_Text(" (%d)", id));
  // Only the name gives way when room is short, so the number stays readable. A title of 10 with
  // its space and " (12)" leave 63 - 10 - 5 = 48 characters. The title has at most 25, so the
  // subtraction cannot fall below zero.
  const std::u16string name = info.wide_name.substr(0, ROOM - title.size() - number.size());
  FMT_16(shown_wide_name, std::size(shown_wide_name), u"%s%s%s", title, name, number);
  UNI_UniToAnsi(shown_wide_name, shown_name, std::size(shown_name));
}

// ---- life ----

bool c_GNT_player::Init(const s_GNT_PlayerInfo& source) {
  info = source;
  info.FillDefaults();
  if (info.member == GNT_MEMBER_ANY) info.member = GM_level.NewUniqueId();
  CompleteNames(&info);
  if (info.script) info.script->player = this;
  state = GNT_PL_CREATED;
  respawn_group = wanted_respawn_group = GM_MP_resp_groups.GetDefaultForSide(info.side);
  // Makes the shown names, and therefore has to follow CompleteNames.
  SetRank(0);
  return true;
}

bool c_GNT_player::InitGMplayer() {
  ReleaseCharacter();
  if (info.side == GNT_SIDE_NONE) return true;
  if (info.control < e_GM_pl_control::local_human || info.control > e_GM_pl_control::remote_ai) {
    COM_message("c_GNT_player::InitGMplayer() undef type %d", info.control);
    return false;
  }
  if (GNT_game.IsMpClient()) info.ReplaceLostLooks();
  const std::string path = FMT_Text("ini\\players\\%s.ini", info.definition);
  s_GM_pl_init record;
  record.player = this;
  record.client = GNT_game.IsMpServer() ? GNT_main.server->FindClientOfPlayer(id) : nullptr;
  record.control = info.control;
  // The record only borrows the text, so path must live until Init has returned.
  record.path = path.c_str();
  character = new c_GM_player;
  if (character->Init(&record)) return true;
  delete character;
  character = nullptr;
  return false;
}

void c_GNT_player::ForgetCharacter(c_GM_player* gone) {
  GM_Forget(e_GM_Gone::character, gone);
  GNT_players->ForEachGMPlayer([&](c_GM_player* other) { other->ForgetCharacter(gone); });
}

void c_GNT_player::ReleaseCharacter() {
  if (!character) return;
  ForgetCharacter(character);
  if (GNT_players->local_character == character) GNT_players->local_character = nullptr;
  // The member is cleared before the character is ended, so code reached from there finds a player
  // without one and cannot release it twice.
  c_GM_player* const gone = std::exchange(character, nullptr);
  gone->ReleaseAlive(false, false);
  GM_Retire(gone, [](void* object) {
    auto* const released = static_cast<c_GM_player*>(object);
    ForgetCharacter(released);  // once more: what he had begun has gone on until now, and others have heard of it
    released->gnt_player = nullptr;
    released->Release();  // sounds may still hold it
  });
}

void c_GNT_player::Respawn(const s_GM_MP_RespPoint& point, bool exact) {
  if (IsInPlay()) Derespawn();
  if (IsInPlay() || GM_IsRetired(this)) return;  // his script has answered with another place, or taken him away
  if (!character) return;                        // spectators stay outside
  state = GNT_PL_IN_PLAY;
  s_GM_pl_spawn request;
  request.place = {point.position, point.yaw, point.flags};
  request.exact = exact;
  if (!character->Respawn(&request)) return;
  // The script may end this life or start another in its answer. GoesOn then fails, and this outer
  // call must not set up a sender or remote state over what the inner one has made.
  const c_GM_pl_life begun(character);
  if (info.script) info.script->_Call_PlRespawned();
  if (!GNT_game.IsMultiplayer() || !begun.GoesOn()) return;
  if (IsLocal()) {
    sender = std::make_unique<s_GNT_LocalStatusSender>(this);
  } else {
    remote = std::make_unique<s_GNT_RemoteState>();
    // The first state may overtake the respawn and be lost; those after it tell only what has changed.
    remote->later.position = character->pos;
    remote->later.yaw = character->view.yaw;
    remote->later.stance = character->stance.now;
    // The time of the last state of the former life goes along, so that late arrivals from that
    // life can be told from new ones.
    remote->life.Respawn(last_remote_time);
  }
}

void c_GNT_player::Derespawn() {
  if (!IsInPlay()) return;
  // Must be saved before remote is retired; -1 means that the former life received no state.
  last_remote_time = remote && remote->received ? remote->later.time : -1;
  GM_Retire(&sender);
  GM_Retire(&remote);
  // Set before the script is called at the end, so that a Derespawn from there returns at once and
  // a Respawn begins from a closed life.
  state = GNT_PL_CREATED;
  if (!character) return;
  character->ReleaseAlive(false, false);
  ForgetCharacter(character);
  if (info.script) info.script->_Call_PlDerespawned();
}

void c_GNT_player::Delete() {
  // Fails when the player is already retired, which makes a second Delete harmless. Coming first,
  // it also makes Respawn refuse if the script answers the derespawn below with a new place.
  if (!GM_Retire(this)) return;
  Derespawn();
  ReleaseCharacter();
  GM_Forget(e_GM_Gone::player, this);
  // The script is detached last because Derespawn still calls it. By the time it hears of the
  // deletion, neither side points to the other.
  if (c_GM_PL_script* const script = std::exchange(info.script, nullptr)) {
    script->player = nullptr;
    script->OnPlayerDeleted();
  }
}

// ---- each frame ----

void c_GNT_player::DoTick(float dt, u32 flags) {
  if (!IsInPlay() || !character) return;
  if (IsLocal())
    TickLocal(dt, flags);
  else
    TickRemote(dt, flags);
  s_GM_pl_ai_scriptmove::DeliverAnswers(this);
  if (!IsInPlay() || !character) return;  // scripts may end it in its own tick
  // The skeleton comes after the tick and the scripts' answers, so it takes in what both have
  // changed this frame.
  character->UpdateSkeleton();
  character->walkers.UpdateSpoWalker(false);
  character->walkers.TickVisibilityWeight(dt);
}

void c_GNT_player::TickLocal(float dt, u32 flags) {
  if (sender) sender->Tick(dt);
  const c_GM_pl_life life(character);
  // Pending health may end the life, hence the check before the phase is asked.
  character->SetHealthPending();
  if (!life.GoesOn()) return;
  if (character->GetPhase() == e_GM_pl_phase::alive) return character->DoTick(dt, flags);
  TickFallen(dt, flags);
}

void c_GNT_player::TickRemote(float dt, u32 flags) {
  if (remote) remote->life.Tick(dt);
  if (character->GetPhase() == e_GM_pl_phase::alive) {
    if (!remote) {  // a figure in a game for one player: scripts place and animate it, and no other machine tells of it
      character->SetHealthPending();
      // Built anew each frame from where the figure stands now, so the state to follow never
      // differs from its own position.
      s_GNT_RemoteState untold;
      untold.later.stance = character->stance.now;
      untold.later.position = character->pos;  // else his legs would walk
      return character->DoTick_Remote(&untold, dt);
    }
    // Stops at the length of the step: with length 0.1, an elapsed 0.09 and a dt of 0.02 give 0.1,
    // not 0.11. Without newer states it stays there.
    remote->elapsed = std::min(remote->elapsed + dt, remote->length);
    return character->DoTick_Remote(remote.get(), dt);
  }
  if (remote && character->GetPhase() == e_GM_pl_phase::coma) character->FollowOwnerInComa(*remote, dt);
  TickFallen(dt, flags);
}

// In coma he may wake up, which is a new life.
void c_GNT_player::TickFallen(float dt, u32 flags) {
  const c_GM_pl_life life(character);
  if (character->GetPhase() == e_GM_pl_phase::coma) character->DoTick_Coma(dt);
  // A coma that goes on gets both ticks, a dead character only this one, and one who has just
  // woken gets none until the next frame.
  if (life.GoesOn()) character->DoTick_Dead(dt, flags);
}

void c_GNT_player::WriteInfo(s_GNT_BitStream* stream) const { info.Write(stream, local_id); }

// ---- changes of what it is ----

void c_GNT_player::ChangeSideGroupMember(u32 side, u32 group, u32 member) {
  const bool in_group = character && (character->pl_flags & PL_IN_AI_GROUP), goes_over = character && side != info.side;
  // Has to leave while info still names the old side and group, and is added again below once the
  // new ones are in place.
  if (in_group) GM_level.AIGroup_RemovePlayer(this);
  if (goes_over && character->ai) character->ai->situation.Forget(~0u);
  info.side = side;
  info.group = group;
  info.member = member == GNT_MEMBER_ANY ? GM_level.NewUniqueId() : member;
  if (in_group) GM_level.AIGroup_AddPlayer(this);
  if (!goes_over) return;
  GNT_players->ForEachGMPlayer([this](c_GM_player* other) {  // his new friends would go on shooting at him
    // Runs after info.side has changed, so the question is who is his enemy now. Those who still
    // are keep what they know of him.
    if (!other->ai || other->IsEnemy(character)) return;
    other->ai->situation.ForgetPlayer(character);
    other->ai->battle.ForgetPlayer(character);
  });
}

u32 c_GNT_player::GetSelectedWeapon() const {
  if (!IsInPlay() || !character) return info.preferred_weapon;
  const c_weap* const weapon = character->GetCurWeapon();
  return weapon ? weapon->type->id : 0;
}

bool c_GNT_player::SelectWeapon(u32 type, bool at_once) {
  // Kept even when the call returns false, so a choice made before he is in play is what
  // GetSelectedWeapon reports until then.
  info.preferred_weapon = type;
  if (!IsInPlay() || !character || !character->inventory.SelectWeaponOfType(type, at_once)) return false;
  // Only an immediate change is told from here, and only by the machine that steers him or by the
  // server; other clients change just their own picture of him.
  if (at_once && (IsLocal() || GNT_game.IsServer())) character->inventory.TellWeapon(type);
  return true;
}
