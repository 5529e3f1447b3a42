// What saved games hold that were made before fields had names (engine/files/nameless_fields.h). Nothing comes to it: a
// field that is not in it was added later, or has changed its type or place. Blocks have their numbers.
#pragma once

// A table kept as one raw string. An entry starts at the left edge with a path and a colon,
// followed by field names parted by blanks; an indented line carries on the entry above. Several
// paths in a row, each with its colon, share the names that follow, as "move/direct_params:
// move/way_params:" do. "areas/spheres: center radius" is the simplest form: one path and two
// names. Everything between the delimiters is data, the first line break and the indentation
// included, so a remark written inside would become part of the table.
constexpr const char* SAV_NAMELESS_FIELDS = R"(
16/items: parent_entity parent_id file no_entity entity position rotation scale has_script has_name name
3/messages: p1 p2 p3 vector
10/blockers: id obstacle.points
2/moving_perils: id flags start velocity radius path reach2 life speech_group speech_friendly friendly
groups/move_orders: task timer members
groups/fake_dangers: id deactivated reserved name check_left total_time time_out state pos activation deactivation
groups/perils: id has_point point radius2 has_area area time
fake_dangers/activation: fake_dangers/deactivation: perils/area: shots/area: detectors/area: main_task/area: spheres
  boxes
2/active_objects: nod range text size
37/sleepers: nod flags time
37/breakers: 55/shut: guns/barrels: nod
35/helpers: name elapsed interval script
24/emitters: id pos value flags sound
32: lists entity nod
32/lists: id path track elapsed volume.target
41/particles: bound nod type offset left interval wait size factor node_space layer
41/flares: id init:48
41/lights: id left colour radius const_f linear_f flags position
40/info_icons: id colour time has_value value
40/state_texts: text queued_time alone_time shown colour sound
2236142233/sounds: sound player at priority pos volume bound also_dead
22/items: flags type life model net.flags net.group net.mass net.force data nod hidden body script
13/nodes: entity id stage
52/nodes: entity id
53/nodes: entity id changes sight position rotation scale started wait off
54/nodes: entity id given
18/nodes: entity id elapsed interval script
38/nodes: entity id flags
56/nodes: number nod
56/people: 56/items: number name
17/vehicles: entity script_nod root name_text name anim_folder disabled destroyed scripted_control scripted_physics
  health seats engine steering wheels physics_wheels controls:44 motion animated anim_file anim_time tracks
  shadow_reach horn
44/vehicles: script_nod seats
44/guns: nod use_cosine
vehicles/tracks: drive_wheels segments scroll speed wheels spare
tracks/drive_wheels: nod radius angle
tracks/segments: nod wheel1 wheel2 index1 index2 height rotation scale angle length dy dz
tracks/wheels: nod wheel angle height
character/climbing: phase time length rung pitch heading
character/fallen.flying: pos dir
character/bar_move: active phase time start_heading move_heading saved_yaw saved_pitch free_pitch free_yaw length
  ref_stance end_stance start_pos target end_pos correction type variant
character/link: type timer entity id seat state pitch yaw seat_lock body_shown
anims/sys_anims: anim_class number file
anims/overlays: time speed fade_in fade_out end hold loop name flags event_value lead_time
anims/cur_state: anims/blend_stack: items blend blend_speed
cur_state/items: blend_stack/items: flags phase weight place_pos place_rot ref.kind ref.a ref.b ref.id ref.name
ai/door: active state value timer door push
ai/errand: task stage timer goal seat vehicle tries target side look_dist2 action delay
situation/known: player pos memory stamp dist2 seen dead_confirm
situation/glimpses: player pos level stamp
situation/suspects: kind player pos lifetime promotion age alarm stamp dist2 lifetime_full
situation/reports: player pos delay kind
watch_places/places: kind flags player point delay look_time check_delay pose recheck_timer blocked_count
places/pose: battle/pose: battle/fire_pose: danger/hiding_pose: danger/watch_pose: valid stance aim lean yaw
battle/fire_entry: chosen batch index
ai/shoot_req: kind flags player point aim lean stance recheck visible
ai/main_task: state step_timer hideout approach wait id flags player pos has_area area stepDist radius height keepNear
  arriveDist arriveHeight battleMoveDist battleHoldDist alertMoveDist alertHoldDist percent leash2
ai/watch_shoot: time flags point stance aim lean id
peril/rejected: hideout
move_peril/known: id
move_peril/areas: spheres
areas/spheres: center radius
9/queued: 9/playing: id batch author author_id author.pos text subtitle name_text name delay duration notice
  voice_mode properties range2 animation flags gesture addressee has_say_to say_to
9/notices: id finished
42/playing: played
radar/items: id time pos flags icon
radar/marks: kind time player
27/objectives: kind number text
23/doors: nod state activity latched open rate handle_state handle_amount handle_base line_start line_end
  line_direction line_height sphere portal portal_closed
39/characters: id binoculars.toggle binoculars.up binoculars.time link.gun_turn gnt_player->script_props:8
  ai->stand_style:16 ai->main_task.waitMin ai->main_task.waitRand expression hold_time
25: state end_type quick_saves_left quick_saves_enabled difficulty kind position definition friendly_fire
29: duration is_saved saved now elapsed from to
29/saved: 29/now: 29/from: 29/to: light.colour1 light.dir light.colour2 fog.on fog.switch2 fog.colour fog.start
  fog.end aux1 aux2 aux_colour far_clip lm1 lm2 spare:8
clients/players: id state info heal.seconds heal.ends_coma
client/players: id local_id state info has_character character
6/players: id ai
players/info: control flags side group member name_text name wide_name definition equipment head head_equipment voice
  has_place respawn_point weapons preferred_weapon ammo stamina sprint_cost speed title_text
info/respawn_point: position yaw flags
5/server: next_player_id clients
5/client: players local pending_join next_local_id unique_id
12/detectors: id value player area
11/shots: value area
43/shots: flags
players/character: climbing fallen.flying name control health_factors move_props.speed:108
  move_props.default_speed:108 move_props.eye:132 health pos vel move_dir stance.now stance.wanted stance.change
  stance.time stance.length view.pitch view.yaw gait.body_yaw gait.leg_yaw lying.yaw pl_flags state_flags aim.weight
  aim.toggle aim.lean aim.posture gait.moving gait.sprinting stance.prone_blend gun_block_blend lying.eye
  lying.eye_angles hideout.timer hideout.checked_pos hideout main_task.time main_task.rate main_task.radius
  main_task.cosine gun_block inventory.room:32 weapons inventory recoil.shot_kick recoil.climb link anims
  footing.air_time stun.time stun.length stun.speed_factor stun.slowest recoil.spread has_blocker blocker fake_danger
  lying_body contacts move_lock bar_move view.turn_sway health_request collision.on body_in prone_in gait.keys
  gait.lean equipment*8 busy stamina ladder fallen.twitch_time fallen.twitch_next fallen.twitch_kind view.shake
  view.pain_kick view.flash spec_move lying.normal gait.turn.direction gait.turn.phase gait.turn.hold water.depth
  water.swim_time water.test_time water.blend breath.held interaction.range interaction.count interaction.text:32
  gait.way_blend footing.checked_pos speech.voice_name speech.idle_time speech.mask team_cmd.since_press
  team_cmd.hold_time team_cmd.serial team_cmd.stored_weapon ragdoll fallen_body fallen.normal fallen.wake_time
  walkers.visibility fallen.stand_up_time inventory.held_type inventory.last_type flies fallen.fly_time speech.delay
  speech.delayed_group
character/equipment: present model file
50: kind campaign begun
51/entities: entity name
51: entities
7: 31: globals:16384
8: view_mode free_camera_collides position yaw pitch
16: items
56: nodes people items
24: g_next_emitter emitters
13: 52: 53: 54: 18: 38: nodes
19: guns
vehicles/seats: kind flags dead_rule name_text view exit aim pitch_min pitch_max yaw_min yaw_max anim_names*14 gun
  camera camera_eye overturn pose_plays
seats/anim_names: 20/slots: name
vehicles/engine: rpm_max rpm_idle rpm_fall rpm_driving rpm_cutoff rpm_overrev overrev_brake sounds*3 torque:80
  shift_delay gear_count final_drive gears:40 shift_up:40 shift_down:40 drag:12 start_sound stop_sound start_rate
  stop_rate manual gear rpm rpm_smooth rpm_wheels all_brake drives reverse was_back shift_timer last_gear level
  playing:12 sound_level:12 direction speed
engine/sounds: sound pos pitch0 rpm0 pitch1 rpm1 level_driving:80 level_idle:80
vehicles/steering: nod turn max_angle speed return_speed curve:44 value
vehicles/wheels: pos suspension physics_value rest_length radius torque torque_back torque_left torque_right
  brake_foot brake_hand brake_empty brake_rolling steering first_pos first_rot now_torque now_brake by_track nod
vehicles/physics_wheels: attach rot:16 w7 rest radius damping spring w12 w13 w14 material w16 w17 w18 w19 w20
vehicles/motion: motor brake steer:16 angle speed speed_limit acceleration_limit compression
17: vehicles
10: next_id blockers
11: 43: shots
2: globals:16384 sides*16 id_counter pc_control:52 active_objects moving_peril_id moving_perils command_menu:80
  skip_enabled
2/sides: id hostile_to:64 groups
sides/groups: side index move_orders fake_danger_id fake_dangers peril_id peril_version perils props.flags
  props.shareDist share_timer area_timer stealth_mode speech_timer
21/sight: 21/battle: acc served issued
21: sight battle pace
21/pace: sight battle
22: next_temp_id items
23: doors
20: slots*65
5: roles server client weapons_pickup dedicated local frames time
server/clients: id players
character/health_factors: dealt_factor taken_factor
character/health: full part_factors:24 now kept wounds:24
character/gun_block_blend: blend
character/gun_block: timer hold blocked
character/weapons: type readiness batch wanted_batch rounds:8 reload_left reload_time reload_signal switch_time flash
  sway put_away bayonet thrust_time toggle_time bayonet_signal aim_hold flags put_away_hold script_value ext_data
  weap_script stroke_time mwp_script
weapons/flash: weapon/flash: time length fade jitter rotation views[0].chosen views[1].chosen
weapons/sway: weapon/sway: x y vx vy target_x target_y timer
character/inventory: held.slot held.index next.slot next.index change change_time ammo:256
character/recoil.climb: yaw pitch applied_yaw applied_pitch progress rate
character/anims: sys_anims cur_state blend_stack overlays walk_variant idle overlay_weight anim_flags death_anim
  coma_state coma_time coma_anim death_at_end
anims/walk_variant: variant time word special_time special base
anims/idle: variant word variant_time gesture gesture_timer gesture_time pause
character/blocker: in_array size timer pos corners:48
character/contacts: push_pause
character/move_lock: move_lock
character/health_request: requested
character/busy: time kind
character/stamina: left most load jumps jump_clock jump_height
character/view.shake: kick_time kick_length kick time length next_kick period amplitude
character/view.pain_kick: length time offset now
character/view.flash: time length alpha x y scale_x scale_y
character/spec_move: active anim heading time length target stance way start
4: scripts
6: players
9: next_id next_batch open_batch queued playing props last_gesture notices
9/props: flags range voice_mode
12: timer next_id detectors
55: shut
26: pain phase
27: borders_on borders fade objectives radar
27/fade: shows now rate
27/radar: range target_set target pulse next_id items marks
28: script:40 hearable environment script_room
28/environment: 28/script_room: a b blend
35: helpers
36: far_clip fog_start fog_end
37: sleepers breakers
44: guns vehicles
39: characters
40: script_hint screen_info left_top_icons*8 info_icons state_texts
40/screen_info: lines typing speed hold_time timer line shown
40/left_top_icons: icon text blink phase
41: particles last_flare flares last_light_id lights
3565835811: shock_time
2236142233: sounds
3: elapsed interval messages script
info/ammo: type amount
4/scripts: state name node player_id interval elapsed globals
players/ai: door errand move wish.stance wish.sprint wish.yaw wish.pitch wish.aim wish.lean note situation props:344
  mode last_target.valid last_target.pos last_target.player script_move.callback shoot_req aim_point watch_places
  battle danger peace main_task debug_log script_mode_props:20 watch_shoot move_style:64 peril move_peril
  burst_sound_timer duck_timer climb_timer climb_dir climb duck gunner.repick_timer gunner.aim_timer gunner.aim_pos
  gunner.target ladder_dir errand.medic_timer errand.medic:24 weapon_choice.period_timer weapon_choice.now_timer id
  start_yaw end_yaw rest elapsed length steadiness.value steadiness.last_yaw hide_pose gunner.gun_timer team_cmd
  team_cmd.cover_fire_mark.active team_cmd.cover_fire_mark.point team_cmd.cover_fire_mark.radius gunner.leave_timer
  gunner.move_away
ai/move: direct_state direct_target no_progress_time best_dist2 have_direct_params direct_params direct_callback
  way_state way_target careful stuck_count user_value way_flags start_pos have_way_params way_params way_callback
  check_timer hideout hideout_pos prev_hideout prev_hideout_pos watch blend_left blend_time blend_target blend_start
  pushed
move/direct_params: move/way_params: stance pace arrive_radius2 end_radius2
move/watch: on alert timer status player pos reserved aim mode
ai/situation: pass_count flags pass_elapsed pass_need pass_ticket pass_index class_time:16 suppression resort_timer
  known glimpses suspects reports
ai/aim_point: hold_time distance blend_time blend_len from to
ai/watch_places: places
ai/battle: state move_timer ticket_timer ticket pose shoot_state quick_shot shoot_timer fire_pose shoot_player
  shoot_pos fire_entry fire_phase phase_timer bursts_left target target_pos target_is_suspect speech_timer cover_hold
  glance_delay glance_cooldown
ai/danger: kind step_timer settle_steps hold_timer move_timer search_time searched watched hiding_pose watch_pose
  point sub_kind reserved sub_timer
ai/peace: glance_timer chat_timer peace_time was_moving stand_up_timer search_timer
ai/debug_log: next lines:2560 text_start:64 repeats:64 last_time:64
ai/peril: state stance check_timer version check_pos reject_version reject_pos rejected
ai/move_peril: check_timer known areas
ai/hide_pose: hideout end param phase progress tilt hold_timer
ai/team_cmd: mode type serial target pos hideout timer state
19/guns: on_vehicle placed placed_weapon flags script_values:8 id nod base pitch_nod yaw_nod direction_nod camera_nod
  use_nod barrel switches_barrel barrels entry_nod use_radius use_distance yaw_min yaw_max pitch_min pitch_max
  sensitivity more_values:8 flashes weapon_type pitch_speed yaw_speed flash_rotation pitch yaw death_time anim_folder
  weapon first_pitch_rot first_yaw_rot sound_pitch sound_yaw turn_sound heat heat_per_shot cooling overheated
  barrel_length
guns/flashes: flash time length rotation
guns/weapon: readiness batch wanted_batch rounds:8 reload_left reload_time reload_signal switch_time flash sway
  put_away bayonet thrust_time toggle_time bayonet_signal aim_hold flags put_away_hold script_value ext_data
  weap_script stroke_time mwp_script
42: playing
)";
