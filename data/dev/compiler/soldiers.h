// How soldiers come into a mission, and what their minds are told. It has no variables, so a script that includes it
// goes on with its saved games.

enum { PISTOL = 2, RIFLE = 22, KNIFE = 41, GRENADE = 59 };
enum { PISTOL_ROUNDS = 1, RIFLE_ROUNDS = 2, GRENADES = 4 };       // ammunition
enum { WALKED_AROUND = 2, FAINTS = 4, NEVER_BLEEDS_OUT = 0x20 };  // s_SC_P_Create: flags
enum { DECIDES_SPRINT = 1, DECIDES_CROUCH = 4 };                  // s_SC_P_AI_MoveStyle: whose chances count
enum { HOLDS_FIRE = 0x10, IS_NOT_NOTICED = 0x40 };                // s_SC_P_AI_props: flags

// At PERSON_INIT: one of our side (0) or theirs (1) who stands where his script is in the scene. `place` is the
// caller's, as it has to last until SC_P_Create.
void Describe(s_SC_P_Create *who, unsigned long script, int side, s_SC_P_RespawnPos *place) {
  s_SC_Plscr_info info;
  SC_PlScr_GetInfo(script, &info);
  SC_NOD_FillRespawnPos(info.nod, place);
  who->script = script;
  who->side = side;
  who->member = 256;  // the next that is free
  who->definition = side ? "arv" : "sol";
  who->head = side ? "hvm_001" : "hwm_012";
  who->start = place;
}

void Pack(s_SC_P_AmmoRedefine *ammo, unsigned long kind, unsigned long most) {
  ammo->ammo = kind;
  ammo->most = most;
}

// Coming into play gives him a fresh mind: these are for PERSON_RESPAWNED and later.
void SetSight(unsigned long who, float metres) {
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(who, &props);
  props.sightRange = metres;
  SC_P_Ai_SetProps(who, &props);
}

void SetMindFlags(unsigned long who, unsigned long flags, int on) {
  s_SC_P_AI_props props;
  SC_P_Ai_GetProps(who, &props);
  props.flags = on ? props.flags | flags : props.flags & ~flags;
  SC_P_Ai_SetProps(who, &props);
}
