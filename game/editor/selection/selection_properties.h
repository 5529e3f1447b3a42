// One value at a time for the whole selection, as the property pages show and change it. A getter answers the value
// that all entries share, else the one noted beside it. Setters mark the scene as changed, by which the journal
// learns of them. Entries of another kind than a value belongs to are passed over.
#pragma once

#include "game/editor/selection/selection.h"

// ComSel_ChangeObjProp: each switch that is missing is turned off.
enum e_ED_ObjSwitch : u32 {
  OS_LIGHTMAPS = 1,
  OS_SHADOW = 2,
  OS_DYNAMIC = 4,
  OS_SWITCH = 0x10,
  OS_MAP_SHADOW = 0x20,
  OS_ONLY_LIGHTMAPS = 0x40,
  OS_APPLY_SHADOW_MAP = 0x80,
  OS_NO_LIGHTING = 0x100,
  OS_VERTEX_COLOURS = 0x200,
};
// ComSel_SetLightLM: the light flags 0x10, 0x20 and 0x40.
enum e_ED_LightLM : u32 {
  LLM_SET_10 = 1,
  LLM_SET_20 = 2,
  LLM_SET_40 = 4,
  LLM_CLEAR_10 = 8,
  LLM_CLEAR_20 = 0x10,
  LLM_CLEAR_40 = 0x20,
};

class c_ED_SelectionProperties : public c_ED_Selection {
 public:
  // Any node.
  float ComSel_GetClipDist() const;  // -1
  void ComSel_SetClipDist(float);
  void ComSel_SetNodeFlag31(bool on);
  void ComSel_AddToSector(s_NOD* sector);
  void ComSel_RemoveFromSector(s_NOD* sector);
  void ComSel_SumStageCounts(u32* a, u32* b) const;

  // Whole entities.
  u32 ComSel_GetBES_flag(u32 mask) const;                 // 2
  void ComSel_ChangeBesFlags(u32 flags, u32 mask = ~0u);  // only the bits of the mask change
  void ComSel_SetPL_Script(const char*);

  // Objects inside entities.
  float ComSel_GetLMDensity(u32 component) const;  // 0
  u32 ComSel_GetObjLM_CastIntensity() const;       // 0
  float ComSel_GetObj_DirMult() const;             // -0.1
  float ComSel_GetObj_AmbMult() const;             // -0.1
  i32 ComSel_GetObj_ReflType() const;              // -1
  i32 ComSel_GetObj_DBType() const;                // -1
  i32 ComSel_GetObj_ReflID() const;                // -1
  void ComSel_ChangeLMDensity(const float density[3]);
  void ComSel_SetObjLM_CastIntensity(u32);
  void ComSel_SetObj_DirMult(float);
  void ComSel_SetObj_AmbMult(float);
  void ComSel_SetObj_ReflType(i32);
  void ComSel_SetObj_DBType(i32);
  void ComSel_SetObj_ReflID(i32);
  void ComSel_SetObjProp(u32 property, void* value);  // as I3D_obj::Prop takes them
  void ComSel_ChangeObjProp(u32 switches);            // e_ED_ObjSwitch
  void ComSel_SetLodDist(u32 index, float squared_distance);

  // Events.
  i32 ComSel_GetEvent_Sound() const;  // -1, as the next three
  i32 ComSel_GetEvent_Teff() const;
  i32 ComSel_GetEvent_Param() const;
  i32 ComSel_GetEvent_Impulse() const;
  float ComSel_GetEvent_Value1() const;  // -0.1
  float ComSel_GetEvent_Value2() const;  // -0.1
  void ComSel_SetEvent_Sound(i32);
  void ComSel_SetEvent_Teff(i32);
  void ComSel_SetEvent_Param(i32);
  void ComSel_SetEvent_Impulse(u32);
  void ComSel_SetEvent_Value1(float);
  void ComSel_SetEvent_Value2(float);

  // Waypoints.
  u32 ComSel_GetWP_Flags() const;     // 0
  float ComSel_GetWP_Radius() const;  // 0
  void ComSel_SetWP_Flags(u32);
  void ComSel_SetWP_Radius(float);

  // Fauna. Getters: false when the entries differ; `out` is then left alone.
  bool ComSel_GetFaunaTypes(u32* all, u32* some);  // `some` may be null
  bool ComSel_GetFauna_Radius(float* out) const;
  bool ComSel_GetFauna_Count(i32* out) const;
  bool ComSel_GetFauna_Hemisphere(u8* out) const;
  bool ComSel_GetFauna_Colliding(u8* out) const;
  bool ComSel_GetFauna_MaxHeight(float* out) const;
  bool ComSel_GetFauna_PredatorRadius(float* out) const;
  bool ComSel_GetFauna_ShootRadius(float* out) const;
  bool ComSel_GetFauna_AlertRadiusKoef(float* out) const;
  bool ComSel_GetFauna_RespawnTime(float* out) const;
  bool ComSel_GetFauna_AiMakesAlert(u8* out) const;
  void ComSel_AddFaunaTypes(u32 types);
  void ComSel_RemoveFaunaTypes(u32 types);
  void ComSel_SetFauna_Radius(float);
  void ComSel_SetFauna_Count(i32);
  void ComSel_SetFauna_Hemisphere(u8);
  void ComSel_SetFauna_Colliding(u8);
  void ComSel_SetFauna_MaxHeight(float);
  void ComSel_SetFauna_PredatorRadius(float);
  void ComSel_SetFauna_ShootRadius(float);
  void ComSel_SetFauna_AlertRadiusKoef(float);
  void ComSel_SetFauna_RespawnTime(float);
  void ComSel_SetFauna_AiMakesAlert(u8);

  // Lights.
  float ComSel_GetLight_ColorR() const;  // -1, as the next three
  float ComSel_GetLight_ColorG() const;
  float ComSel_GetLight_ColorB() const;
  float ComSel_GetLight_Radius() const;
  float ComSel_GetLight_ConstF() const;    // -1e20
  float ComSel_GetLight_LinearF() const;   // -1e20
  float ComSel_GetLight_CosTheta() const;  // 2
  float ComSel_GetLight_CosPhi() const;    // 2
  i32 ComSel_GetLight_Flag10() const;      // -1, as the next two
  i32 ComSel_GetLight_Flag20() const;
  i32 ComSel_GetLight_Flag40() const;
  float ComSel_GetLightDrvProp1() const;  // these three: the last entry's
  u32 ComSel_GetLightDrvProp2() const;
  float ComSel_GetLightDrvProp3() const;
  void ComSel_SetLight_ColorR(float);
  void ComSel_SetLight_ColorG(float);
  void ComSel_SetLight_ColorB(float);
  void ComSel_SetLight_Radius(float);
  void ComSel_SetLight_ConstF(float);
  void ComSel_SetLight_LinearF(float);
  void ComSel_SetLight_CosTheta(float);
  void ComSel_SetLight_CosPhi(float);
  void ComSel_SetLightFlags(u32);
  void ComSel_ClearLightFlags(u32);
  void ComSel_SetLightLM(u32 changes);  // e_ED_LightLM
  void ComSel_SetLightDrvProp1(float);
  void ComSel_SetLightDrvProp2(u32);
  void ComSel_SetLightDrvProp3(float);

  // Portals. Getters with `out`: 0 in both when the entries differ.
  float ComSel_GetPortal_ClosingDist() const;  // -1, as the next three
  float ComSel_GetPortal_ItemsClosingDist() const;
  float ComSel_GetPortal_StartFadingDist() const;
  float ComSel_GetPortal_Dist4() const;
  bool ComSel_GetPortal_ColorR(u8* out) const;
  bool ComSel_GetPortal_ColorG(u8* out) const;
  bool ComSel_GetPortal_ColorB(u8* out) const;
  bool ComSel_GetPortal_CloseState(u8* out) const;
  bool ComSel_GetPortal_DrawState(u8* out) const;
  void ComSel_SetPortal_ClosingDist(float);
  void ComSel_SetPortal_ItemsClosingDist(float);
  void ComSel_SetPortal_StartFadingDist(float);
  void ComSel_SetPortal_Dist4(float);
  void ComSel_SetPortal_ColorR(u8);
  void ComSel_SetPortal_ColorG(u8);
  void ComSel_SetPortal_ColorB(u8);
  void ComSel_SetPortal_CloseState(u32);
  void ComSel_SetPortal_DrawState(u32);
};
extern c_ED_SelectionProperties ED_selection;
