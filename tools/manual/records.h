// What the page says of the records whose fields don't say it all.
#pragma once

// One remark for one record. Records() in main.cpp looks the record up in the text of
// GAM_SCR_records and inserts the remark as comment lines right above its struct, within the
// page's C block. As it stands in a code block, Markdown isn't applied there, and the backticks
// show as they are.
struct s_RecordRemark {
  // `record` is the bare name, without `struct`, spelled as in GAM_SCR_records, since it is
  // searched for between `struct ` and ` {`. `remark` is plain text without comment signs: it is
  // split at white space and wrapped anew into lines of up to 120 letters, so breaks or double
  // spaces in it are lost. Both are used as C strings and must not be null.
  const char *record, *remark;
};
// When a record is renamed or removed, its entry here has to follow, or making the page ends with
// an error that names the record; a record without an entry is fine and just gets no remark. The
// order of entries doesn't matter, since each is placed by its name; of two for the same record,
// the later one would stand below the first. Neighbouring literals are joined with nothing between
// them, so a remark that goes on in the next line needs a space at the end of one piece or the
// start of the next, as in `comrade` and ` is before`.
constexpr s_RecordRemark RECORD_REMARKS[] = {
    {"s_GAM_ObjScriptEvent", "`nod`: the object. Of the rest each event has what stands behind its name above."},
    {"s_GAM_PlScriptEvent",
     "`player` is 0 until he is made; `script` is the number for SC_PlScr_GetInfo and s_SC_P_Create."},
    {"s_SC_Weapscr_info",
     "`flags` stay as the script leaves them: 1 he can't fire, 2 nor change the fire mode, 8 nor aim, 16 nor reload, "
     "32 nor drop it, 64 he fires only once he aims. At WEAPON_TICK, `input` has what he does with the weapon in his "
     "hand: 0 fire is down, 1 just pressed, 2 and 3 the fire mode's key alike, 4 reloads, 5 the aiming key is held, 6 "
     "was tapped, 8 drops it, 9 whom a soldier of the computer wants to help; `blocked` is 1 while a wall or a comrade"
     " is before the muzzle. `value` at WEAPON_MESSAGE is its `message`. `menu` is the address of a record that "
     "g/weapons/medkit/medkit_weap.c shows: title, entries and which one is marked first; an entry's `value` comes as "
     "`key` with WEAPON_USE."},
    {"s_SC_Area", "What lies in any of its spheres or boxes lies in the area."},
    {"s_SC_TestCollisions", "From `start` along `segment`; `distance`: the part of it up to the hit, 0 to 1."},
    {"s_SC_MissionEnd",
     "`kind` as for SC_MissionEnd. `movie` is played after 2; after 1 `text` is shown, and the camera shows `player` "
     "or looks from `camera_pos`. 3 and 4 show nothing."},
    {"s_SC_MissionSave", "`text`: the number of the text that names the save; `quiet` 1 shows nothing."},
    {"s_SC_light",
     "`radius` is how far it shines, `range` for how many seconds; SC_UpdateLight gives it another time."},
    {"s_SC_Expl_CreateInfo",
     "`damage` in the middle, none from `radius` on. `flags`: 1 hurts friends without a penalty, 2 pushes nothing, 4 "
     "things and 8 people behind walls too, 16 leaves no mark. `particles`: of ini/teff.ini. For a blast to one "
     "side `cone_up` says how far down it points and `cone_side` where to, in radians, and their halves how wide it "
     "is; `player_id`: who has done it (SC_P_GetHandle)."},
    {"s_SC_P_status", "`stance` 0 stands, 1 crouches, 2 lies; angles in radians; `phase` 0 lives, 1 in coma, 2 dead."},
    {"s_SC_P_Create",
     "What stays 0 is as in his `definition`. `kind`: THE_PLAYER ...; `member` 256: the next free number; name by "
     "number (`name_text`) or as it is. `flags`: 2 others walk round him, 4 can be revived, 128 keeps his weapons in "
     "death."},
    {"s_SC_PC_Control",
     "1 allows: 0 moving, 1 getting down and up, 2 looking, 3 fighting, 4 using, 5 getting in, 7 getting out, 8 "
     "changing seats, 9 taking a mounted gun, 10 leaving it, 11 binoculars, 12 shooting."},
    {"s_SC_PC_CmdMenu",
     "`count` lines of your own, each with the number of its `text` and a `value` from 2 on. `medic_range` and "
     "`ammo_range`: how far calls for "
     "help go. `flags`: 1 he can call a medic, 2 ask for ammunition."},
    {"s_SC_P_PC_MainTask",
     "`rate`: how fast he checks a place, 1 as fast as soldiers, 0 not at all; `radius`: only with a comrade that "
     "near, 0 also alone; the place lies within `half_angle` (radians) of the middle of his view."},
    {"s_SC_P_Interaction", "`texts`: numbers of texts, `count` of them."},
    {"s_SC_P_Play3pvAnim",
     "From `start` to `end` in seconds, 0 = all; `speed` 1 as recorded. `flag` 1: it keeps his hands busy."},
    {"s_SC_AI_GroupProps", "`flags`: 1 they tell each other nothing, 2 the player's radar shows them."},
    {"s_SC_P_AI_props",
     "`flags`: 1 blind, 2 deaf, 4 tells others nothing, 8 is told nothing, 16 never fires, 32 can hit friends, 64 "
     "nobody notices him."},
    {"s_SC_AI_FakeDanger", "`name`: the place; `time`: how many seconds somebody has to look there until it is safe."},
    {"s_SC_AI_Peril", "`point` with its `radius`, or an `area`; `time` in seconds, 0 = until it is removed."},
    {"s_SC_AI_MovingPeril",
     "Flies from `start` with `velocity`, its blast reaching `radius`. `path`: gravity, drag, seconds of flight. "
     "Noticed within `reach[0]` metres; with `flags` 1 only ahead, 2 only in sight, else at least looked after within "
     "`reach[1]`. `values[0]`: for how many seconds, a float in place: `*(float *)&p.values[0] = 4`; then what enemies "
     "shout and, if `value` is 1, friends of `side` (SC_P_GenSpch_Play)."},
    {"s_SC_P_Ai_MainTask",
     "`id` is your own number for it, 0 ends the task. He goes to `pos` until he is within `radius` and `height` (0 = "
     "any) and in the `area`, or follows `player` up to `arriveDist`: at once, or in steps of `stepDist` from cover to "
     "cover, each at most `keepNear` from the step's end, waiting `waitMin` and up to `waitRand` seconds between them. "
     "`percent`: how many of his group go at the same time. Known enemies nearer than `battleHoldDist` stop him "
     "between two steps, with `stepDist` 0 never (`#include \"tasks.h\"` stops him at once), and he goes nowhere "
     "nearer to one than `battleMoveDist`; in alarm the same holds for suspected ones with "
     "`alertHoldDist` and `alertMoveDist`. `leashDist`: he goes no further away from the player, 0 = he may."},
    {"s_SC_P_AI_MoveStyle",
     "In peace, danger, alarm and battle; the chances that he runs, crawls or crouches, 0 to 1. `flags` says which of "
     "them count: 1 running, 2 crawling, 4 crouching."},
    {"s_SC_P_AI_StandStyle", "`flags` says what counts: 1 `stance`, 2 `aim`, 4 `lean` (-1 left, 1 right)."},
    {"s_SC_P_AI_ScriptModeProps",
     "`stance` 0 stands, 1 crouches, 2 lies, and the same while he moves; `movePace` 0 as usual, 1 runs, 2 aims."},
    {"s_SC_P_AI_WatchShoot",
     "At `player` or `point` for `time` seconds. `flags`: 1 shoots, else he looks; 2 stands as he does now, 4 aims as "
     "he does now, else `stance` and `aim` count; 8 only when he sees it, 16 not through friends and walls, 32 tests "
     "that carefully."},
    {"s_SC_P_AI_status",
     "`mode` 0 peace, 1 danger, 2 alarm, 3 battle, 10 script mode; then how many enemies of each sort he knows."},
    {"s_SC_SpeechAdd",
     "Who says it (`player`, a voice at `pos`, or as `player` -1 a radio that is heard everywhere), what by number "
     "(`text_id`) or as it is, after `delay` seconds; `delay` then is the end of the line, so that the record serves "
     "for the next one. `notice`: the number for LEVEL_SPEECH_ENDED."},
    {"s_SC_SP_Objective", "`kind`: OBJECTIVE_..., or 2 when it has failed; the text by number or as it is."},
    {"s_SC_ItemCreate",
     "`type`: of ini/items.txt; `data` goes along with it, for its script, 63 bytes at most. `flags`: 2 it rests, 4 it "
     "stays for good, 16 it is put on the ground."},
    {"s_SC_P_RespawnPos", "`heading` in radians, 0 north, 1.57 east."},
    {"s_SC_InitSide", "`groups`: how many it has room for; they are numbered from 0."},
    {"s_SC_Emitor_Create", "`flags` 1: what comes near sounds higher."},
    {"s_SC_FlareInfo", "From `fade_start` to `fade_end` metres away it fades; 0 and 0: never."},
    {"s_SC_P_Ai_Medik",
     "He goes to those whose share of health is below the ratio, within the radius, if the way is no longer than its "
     "limit."},
    {"s_SC_VehicleInit",
     "`script_nod`: the object itself; `root`: its part that drives; `flag`: where its side's flag hangs, or 0; "
     "`icon`: its picture on the map; `horn`: a sound; `shadow`: how far below it one falls, in metres."},
    {"s_SC_Vehicle_Wheel", "`physics_value`, `physics_value2` and `tyre_values` have no effect."},
    {"s_SC_VehicleSeatInit",
     "`kind`: 0 plain, 1 fires what he has in his hands, 2 drives, 3 serves the gun `mwp`. `flags`: 1 his arms are "
     "away, 2 he has no weapon, 4 he sees himself, 8 not for the player, 16 nobody sees him, 32 he turns round and "
     "round, 64 only seen from outside. `dead_rule`, when it is wrecked: 0 he falls out, 1 he stays if `anim6` is "
     "there, 2 he stays unseen. `anim0` getting in, `anim1` out, `anim2` to `anim5` sitting, `anim6` dead: of the "
     "vehicle's `anim_folder`. `overturn`: he dies when its upward axis points lower."},
    {"s_SC_MWP_Create",
     "`flags` 1: it turns round and round. Angles in radians, speeds in radians per second, 0 = any."},
    {"s_SC_ScreenInfo", "`typing_speed` in letters per second and `hold_time` in seconds; 0 = as usual."},
    {"s_SC_SpeechProps",
     "Subtitles are read up to `subtitle_range` metres from the camera, also a film's: 15 unless set. `voice_mode`: 0 "
     "the voice comes from him, 1 from everywhere, 2 from the camera."},
    {"s_SC_MP_Props", "`value[0]` 1: the wounded fall into a coma; `value[1]` 1: a side plays together."},
    {"s_SC_MP_P_PlayStats", "`counter`: killed, died; `value`: points for ranks, rank."},
    {"s_SC_WeapPickupLimits",
     "`value[0]` 1: what one carries slows one down; `value[1]`: how many long weapons one may have otherwise."},
    {"s_SC_MP_RespawnGroupCreate",
     "`id`: your own number for it, to 255. `name`: the group's name in the scene, null = all places. With "
     "`has_center` the map shows it at `center`, or in the middle of its places."},
    {"s_SC_MP_Map_Item",
     "`picture` at `pos`, and `picture_reached` once the objective with the `id` that `objective` names is done."},
    {"s_SC_MP_Map_Objective", "`id`: your own number for it; `status` 1: done; the text by number or as it is."},
    {"s_SC_MP_SideInfo", "`colour` RRGGBB; the name by number or as it is."},
};
