// The records as scripts knew them that were compiled before their files told which records they know. Those files go
// on working by this text: it never changes.
#pragma once

// Holds record declarations in C syntax as one raw string, so nothing in it is compiled here and
// its line breaks are part of the text. A record stands before those that use it, as
// s_SC_P_AmmoRedefine does before s_SC_P_Create; c_Vector3, s_sphere and c_BoxOriented are used
// without a declaration, so whoever reads the text must know them already. Order, types and array
// lengths matter as much as names, since each member's place follows from those before it: in
// s_SC_Fpvscr_info dt comes after reserve, while s_SC_3pvscr_info has no reserve and dt follows
// bayonet directly.
constexpr const char* GAM_SCR_first_records = R"(
struct s_GAM_LevelScriptEvent { unsigned long code, p1, p2, p3; float elapsed, interval; c_Vector3 vec; };
struct s_GAM_ObjScriptEvent { unsigned long code, nod, param, owner; float elapsed, interval; unsigned long data, len,
  p3; c_Vector3 vec; unsigned long text; float value; unsigned long hit_kind, hit_extra; c_Vector3 hit_pos, hit_dir;
  unsigned long spare1, hit_missile, hit_missile_value, hit_player; c_Vector3 contact_a, contact_b; float
  contact_value; unsigned long expl_player, expl_value; float expl_a, expl_b, expl_c; unsigned long wheel; float
  control[8], answer[3]; unsigned long vec_count, vec_from, vec_to, state[2]; };
struct s_GAM_ScriptHelperEvent { unsigned long code; c_Vector3 pos; unsigned long value, nod, name; float elapsed,
  interval; unsigned long p1, p2, p3; c_Vector3 vec; };
struct s_GAM_PlScriptEvent { unsigned long code, p1, p2, p3, p4, p5, p6, player, script; float elapsed, interval; };
struct s_SC_Fpvscr_info { unsigned long code, nod, weapon, weap, player, batch, magazine, rounds[2], bayonet, reserve;
  float dt; int anim; unsigned long answer, anim_value, script_value, anim_set, hands_value; };
struct s_SC_3pvscr_info { unsigned long code, nod, weapon, weap, player, batch, magazine, rounds[2], bayonet; float
  dt; };
struct s_SC_Weapscr_info { unsigned long code, weap, weapon, player, is_local, flags, value, data; float dt; unsigned
  long in_hand, input[10], blocked, answer, change, text, menu; };
struct s_GM_MP_ModeEvent { unsigned long code, w1, w2, w3, w4, w5, w6, w7, w8; int w9, w10; float dt; };
struct s_SC_systime { unsigned long hour, minute, second, milliseconds; };
struct s_SC_Area { unsigned long nSpheres; s_sphere *spheres; unsigned long nBoxes; c_BoxOriented *boxes; };
struct s_SC_TestCollisions { unsigned long flags; c_Vector3 start, segment; unsigned long hit; float distance, mass;
  unsigned long nod, material; };
struct s_SC_MissionSave { unsigned long number, text, quiet; };
struct s_SC_MissionEnd { unsigned long kind, player; c_Vector3 camera_pos, camera_dir; char movie[256]; unsigned short
  *text; };
struct s_SC_Plscr_info { char *name; unsigned long nod; };
struct s_SC_light { float colour[3], radius; c_Vector3 pos; float range; unsigned long flags; };
struct s_SC_Expl_CreateInfo { unsigned long flags, player_id; c_Vector3 pos; float radius, damage, impulse,
  penetration; unsigned long weapon, particles, script_value; float cone_up, cone_up_half, cone_side, cone_side_half;
  };
struct s_SC_Emitor_Create { unsigned long flags; int value; c_Vector3 pos; };
struct s_SC_FlareInfo { unsigned long type; c_Vector3 pos; float size; unsigned long argb; float fade_start, fade_end;
  unsigned long spare[4]; };
struct s_SC_InitSide { unsigned long side, groups; };
struct s_SC_NOD_transform { c_Vector3 pos, rot, scale; };
struct s_SC_NodHandle { unsigned long entity, id_low, id_high; };
struct s_SC_P_RespawnPos { c_Vector3 pos; float heading; unsigned long not_standing; };
struct s_SC_TesmorObjState { c_Vector3 pos; float rot[4]; c_Vector3 lin_momentum, ang_momentum; };
struct s_SC_Tesmor_Placement { c_Vector3 pos; float rot[4]; };
struct s_SC_P_ScriptProps { unsigned long value[2]; };
struct s_SC_P_status { c_Vector3 pos; unsigned long stance; float lean, aim, heading, pitch; c_Vector3 velocity; float
  hp, hp_max; unsigned long is_local; float busy; unsigned long under_water, phase; };
struct s_SC_P_AmmoRedefine { unsigned short ammo, most; };
struct s_SC_P_Create { unsigned long script, class_id, kind, flags, side, group, member, name_text; char *name;
  unsigned short *name_wide; unsigned long title_text; char *definition, *equipment, *head, *head_equipment, *voice;
  s_SC_P_RespawnPos *start; unsigned long weapon_count, *weapons, selected_weapon, ammo_count; s_SC_P_AmmoRedefine
  *ammo; float stamina, sprint_cost, speed, health; unsigned long appearance[8]; };
struct s_SC_PC_Control { unsigned long allowed[13]; };
struct s_SC_CmdMenuItem { unsigned long text, value; };
struct s_SC_PC_CmdMenu { unsigned long flags; float medic_range, ammo_range; unsigned long count; s_SC_CmdMenuItem
  items[8]; };
struct s_SC_P_PC_MainTask { float rate, radius, half_angle; };
struct s_SC_P_Interaction { float range; unsigned long count, texts[8]; };
struct s_SC_P_Play3pvAnim { char *file; float start, end, fade_in, fade_out, speed; unsigned long flag, id; float
  lead; };
struct s_SC_AI_GroupProps { unsigned long flags; float shareDist; };
struct s_SC_AI_props { float perceptionRate, battleRate; };
struct s_SC_AI_FakeDanger { unsigned long spare; char *name; float time; };
struct s_SC_AI_Peril { c_Vector3 *point; float radius; s_SC_Area *area; float time; };
struct s_SC_AI_MovingPeril { unsigned long flags, side, value, nod; c_Vector3 start, velocity; float radius, path[3],
  reach[2]; unsigned long values[3]; };
struct s_SC_P_Ai_MainTask { unsigned long id, flags, player; c_Vector3 pos; s_SC_Area *area; float stepDist, radius,
  height, keepNear, arriveDist, arriveHeight, battleMoveDist, battleHoldDist, alertMoveDist, alertHoldDist, percent,
  leashDist, waitMin, waitRand, firstDelay; };
struct s_SC_AI_ViewCone { float distance, angle, sharpness, factor; };
struct s_SC_P_AI_props { unsigned long flags; float sightRange; s_SC_AI_ViewCone viewCone[3]; float sightMult,
  sightMultScript, sightMultPeace, sightMultDanger, sightMultAlert, sightMultBattle, sightMultSuspect,
  sightMultStance[3], speedSightA, speedSightB, speedSightC, sightMultStanceChange, sightMultAiming[3], glimpseDecay,
  memoryTime, suspectTime, suppressionNoFire, suppressionCalm, glimpseHearLevel, hearGain, hearGainRange,
  hearGainHeight, hearRange, hearHeight, watchDelayMin, watchDelayMax, watchTime, checkDelayMin, checkDelayMax,
  glanceLevel, coverSearchMax, coverHeightLimit, coverSearchPerMetre, coverSearchBase, coverWayFactor,
  dangerSearchMax, dangerHeightLimit, dangerSearchBase, dangerSearchGrowth, dangerWayLimit, deadForgetRange,
  deadConfirmRate, deadDecay, aimErrorXY, aimErrorZ, aimBlendMin, aimBlendMax, hitReactRange, hitReactRangeCone;
  unsigned long hitReactNeedsSight; float unsteadyMax, unsteadyFire, turnUnsteady, closeRange, reactionPasses,
  earlyShotDamage, earlyShotScatter, mwpRange, bodySearchRange, besideWayLimit, dangerWatchChance, holdBreakRange,
  holdRangeScale, holdTimeMax, viewConeSpan1Inv, viewConeSpan2Inv, hearRange2, closeRange2; };
struct s_SC_AI_ModeStyle { unsigned long flags; float sprintChance, proneChance, crouchChance; };
struct s_SC_P_AI_MoveStyle { s_SC_AI_ModeStyle mode[4]; };
struct s_SC_P_AI_StandStyle { unsigned long flags; int stance, aim, lean; };
struct s_SC_P_AI_ScriptModeProps { unsigned long stance, aim; int lean, moveStance, movePace; };
struct s_SC_P_AI_WatchShoot { unsigned long flags, player; c_Vector3 point; float time; unsigned long stance, aim; int
  lean; };
struct s_SC_P_AI_status { unsigned long mode, knownCount, suspectCount, alarmCount, glimpseCount, lookPointCount;
  float suppression; };
struct s_SC_P_Ai_Medik { float peaceRadius, peaceWayLimit, peaceRatio, combatRadius, combatWayLimit, combatRatio; };
struct s_SC_MP_Props { unsigned long value[2]; };
struct s_SC_MP_P_PlayStats { unsigned long counter[2], value[2]; };
struct s_SC_WeapPickupLimits { unsigned long value[2]; };
struct s_SC_MP_ResultsMode { unsigned long spare; };
struct s_SC_MP_SideInfo { unsigned long side, name_text; char *name; unsigned long description; char *flag_bitmap,
  *short_name; unsigned long value, colour; char *flag_model; };
struct s_SC_MP_RespawnGroupCreate { unsigned long id; char *name; unsigned long value, has_center; c_Vector3 *center;
  };
struct s_SC_MP_Map_Legend { unsigned long a, b, text_id; char *text; unsigned short *text_wide; };
struct s_SC_MP_Map_Init { char *picture, *calibration; unsigned long legend_count; s_SC_MP_Map_Legend *legend; };
struct s_SC_MP_Map_Item { unsigned long a, b; c_Vector3 pos; char *picture, *picture_reached; unsigned long objective,
  id; };
struct s_SC_MP_Map_Objective { unsigned long a, id, status; char *picture1, *picture2; unsigned long text_id; char
  *text; unsigned short *text_wide; };
struct s_SC_TweapInfo { unsigned long value1, value2; unsigned short *name; unsigned long value3, item, ammo_item[2];
  };
struct s_SC_MwpInfo { c_Vector3 muzzle, direction; unsigned long barrel, root; };
struct s_SC_FlyOffCartridge { unsigned long weapon, nod; c_Vector3 pos; float spin[3]; };
struct s_SC_ItemCreate { unsigned long flags, type; char *model; c_Vector3 pos, rot, velocity, spin; unsigned char
  *data; unsigned long data_size, net_flags, col_group; float mass, force; };
struct s_SC_VehicleInit { unsigned long name_text; unsigned short *name; unsigned long script_nod, root, flag; char
  *anim_folder, *icon; unsigned long horn; float shadow; };
struct s_SC_VehicleSeatInit { unsigned long kind, flags, dead_rule, name_text, mwp; char *view_nod, *exit_nod,
  *aim_nod; float pitch_min, pitch_max, yaw_min, yaw_max; char *anim0, *anim1, *anim2, *anim3, *anim4, *anim5, *anim6,
  *camera_nod; c_Vector3 camera_eye; float overturn; };
struct s_SC_Vehicle_Wheel { unsigned long nod; c_Vector3 pos, suspension; float physics_value, rest_length, radius,
  spring, damping, physics_value2; char *material; float tyre_values[3], torque, torque_back, torque_left,
  torque_right, brake_foot, brake_hand, brake_empty, brake_rolling, steering; };
struct s_SC_Vehicle_EngineSound { unsigned long sound; c_Vector3 pos; float pitch0, rpm0, pitch1, rpm1,
  level_driving[20], level_idle[20]; };
struct s_SC_Vehicle_WheelControl { unsigned long vehicle, scripted_control, scripted_physics, wheel_count;
  s_SC_Vehicle_Wheel *wheels; unsigned long steering_nod; float steering_turn, steering_max, steering_speed,
  steering_return, steering_curve[11], rpm_max, rpm_idle, rpm_fall, rpm_driving, rpm_cutoff, rpm_overrev,
  overrev_brake; s_SC_Vehicle_EngineSound sounds[3]; unsigned long start_sound, stop_sound; float start_rate,
  stop_rate, torque[20], shift_delay; unsigned long gear_count; float final_drive, gears[10], shift_up[10],
  shift_down[10], drag[3]; };
struct s_SC_Vehicle_TrackWheel { unsigned long nod; float radius; };
struct s_SC_Vehicle_TrackSegment { unsigned long nod, wheel1, wheel2; };
struct s_SC_Vehicle_TrackDefinition { unsigned long vehicle, wheel_count; s_SC_Vehicle_TrackWheel *wheels; unsigned
  long segment_count; s_SC_Vehicle_TrackSegment *segments; float scroll; };
struct s_SC_NodeEntry { unsigned long nod; };
struct s_SC_MWP_Create { unsigned long weapon, flags, barrel_count, script_values[2], nod, base, pitch, yaw,
  direction, camera, use, barrel; s_SC_NodeEntry *barrels; unsigned long entry; float use_radius, use_distance,
  use_cosine, yaw_min, yaw_max, pitch_min, pitch_max, sensitivity; unsigned long more_values[2]; float flash_rotation,
  pitch_speed, yaw_speed; char *anim_folder; unsigned long on_vehicle, turn_sound; float heat_per_shot, cooling,
  barrel_length; };
struct s_SC_SpeechProps { unsigned long flags; float subtitle_range; unsigned long voice_mode; };
struct s_SC_Speech_Author { unsigned long player; c_Vector3 pos; };
struct s_SC_SpeechAdd { unsigned long player; c_Vector3 pos; unsigned long text_id; unsigned short *text; unsigned
  long name_text; unsigned short *name; float delay, pause; unsigned long notice; float duration; unsigned long
  to_player; c_Vector3 *to_pos; char *anim; unsigned long flags; };
struct s_SC_TextLine { unsigned short *text; };
struct s_SC_ScreenInfo { unsigned long line_count; s_SC_TextLine *lines; float typing_speed, hold_time; };
struct s_SC_SP_Objective { unsigned long kind, text_id; unsigned short *text; };
struct s_SC_RadarProp { float range; };
)";
