// What the page says of the records whose fields don't say it all.
#pragma once

struct s_RecordRemark {
  const char *record, *remark;
};
constexpr s_RecordRemark RECORD_REMARKS[] = {
    {"s_GAM_ObjScriptEvent", "`nod`: the object. Of the rest each event has what stands behind its name above."},
    {"s_GAM_PlScriptEvent",
     "`player` is 0 until he is made; `script` is the number for SC_PlScr_GetInfo and s_SC_P_Create."},
    {"s_SC_Area", "What lies in any of its spheres or boxes lies in the area."},
    {"s_SC_TestCollisions", "From `start` along `segment`; `distance`: the part of it up to the hit, 0 to 1."},
    {"s_SC_MissionEnd",
     "`kind` as for SC_MissionEnd. `movie` is played after 2; after 1 `text` is shown, and the camera shows `player` "
     "or "
     "looks\nfrom `camera_pos`. 3 and 4 show nothing."},
    {"s_SC_MissionSave", "`text`: the number of the text that names the save; `quiet` 1 shows nothing."},
    {"s_SC_light",
     "`radius` is how far it shines, `range` for how many seconds; SC_UpdateLight gives it another time."},
    {"s_SC_Expl_CreateInfo",
     "`damage` in the middle, none from `radius` on. `flags`: 1 hurts friends without a penalty, 2 pushes nothing, 4 "
     "things\nand 8 people behind walls too, 16 leaves no mark. `particles`: of ini/teff.ini.\n"
     "The cone, in radians, is for blasts to one side; `player_id`: who has done it (SC_P_GetHandle)."},
    {"s_SC_P_status", "`stance` 0 stands, 1 crouches, 2 lies; angles in radians; `phase` 0 lives, 1 in coma, 2 dead."},
    {"s_SC_P_Create",
     "What stays 0 is as in his `definition`. `kind`: THE_PLAYER ...; `member` 256: the next free number; name by "
     "number\n"
     "(`name_text`) or as it is. `flags`: 2 others walk round him, 4 can be revived, 128 keeps his weapons in death."},
    {"s_SC_PC_Control",
     "1 allows: 0 moving, 1 getting down and up, 2 looking, 3 fighting, 4 using, 5 getting in, 7 getting out,\n"
     "8 changing seats, 9 taking a mounted gun, 10 leaving it, 12 shooting."},
    {"s_SC_PC_CmdMenu",
     "`count` lines of your own, each with the number of its `text`. `medic_range` and `ammo_range`: how far calls for "
     "help go."},
    {"s_SC_P_PC_MainTask",
     "`rate`: how fast he checks a place, 1 as fast as soldiers, 0 not at all; `radius`: only with a comrade that "
     "near, "
     "0 also\nalone; the place lies within `half_angle` (radians) of the middle of his view."},
    {"s_SC_P_Interaction", "`texts`: numbers of texts, `count` of them."},
    {"s_SC_P_Play3pvAnim",
     "From `start` to `end` in seconds, 0 = all; `speed` 1 as recorded. `flag` 1: it keeps his hands busy."},
    {"s_SC_AI_FakeDanger", "`name`: the place; `time`: how many seconds somebody has to look there until it is safe."},
    {"s_SC_AI_Peril", "`point` with its `radius`, or an `area`; `time` in seconds."},
    {"s_SC_AI_MovingPeril",
     "Flies from `start` with `velocity`, its blast reaching `radius`. `path`: gravity, drag, seconds of flight. "
     "Noticed "
     "within\n`reach[0]` metres; with `flags` 1 only ahead, 2 only in sight, else at least looked after within "
     "`reach[1]`. `values[0]`:\nfor how many seconds, a float in place: `*(float *)&p.values[0] = 4`; then what "
     "enemies "
     "shout and, if `value` is 1,\nfriends of `side` (SC_P_GenSpch_Play)."},
    {"s_SC_P_Ai_MainTask",
     "`id` is your own number for it, 0 ends the task. He goes to `pos`, or follows `player`, until he is within "
     "`radius`:\n"
     "at once, or in steps of `stepDist` from cover to cover, waiting `waitMin` and up to `waitRand` seconds between "
     "them.\n"
     "`percent`: how many of his group go at the same time. Known enemies nearer than `battleHoldDist` stop him."},
    {"s_SC_P_AI_MoveStyle",
     "In peace, danger, alarm and battle; the chances that he runs, crawls or crouches, 0 to 1. `flags` says which of "
     "them\ncount: 1 running, 2 crawling, 4 crouching."},
    {"s_SC_P_AI_StandStyle", "`flags` says what counts: 1 `stance`, 2 `aim`, 4 `lean` (-1 left, 1 right)."},
    {"s_SC_P_AI_ScriptModeProps",
     "`stance` 0 stands, 1 crouches, 2 lies, and the same while he moves; `movePace` 0 as usual, 1 runs, 2 aims."},
    {"s_SC_P_AI_WatchShoot",
     "At `player` or `point` for `time` seconds. `flags`: 1 shoots, else he looks; 2 stands as he does now, 4 aims as "
     "he "
     "does\nnow, else `stance` and `aim` count; 8 only when he sees it, 16 not through friends and walls, 32 tests "
     "that "
     "carefully."},
    {"s_SC_P_AI_status",
     "`mode` 0 peace, 1 danger, 2 alarm, 3 battle, 10 script mode; then how many enemies of each sort he knows."},
    {"s_SC_SpeechAdd",
     "Who says it (`player`, or a voice at `pos`), what by number (`text_id`) or as it is, after `delay` seconds; "
     "`delay` then\n"
     "is the end of the line, so that the record serves for the next one. `notice`: the number for "
     "LEVEL_SPEECH_ENDED."},
    {"s_SC_SP_Objective", "`kind`: OBJECTIVE_...; the text by number or as it is."},
    {"s_SC_ItemCreate", "`type`: of ini/items.txt; `data` goes along with it, for its script."},
    {"s_SC_MP_SideInfo", "`colour` RRGGBB; the name by number or as it is."},
};
