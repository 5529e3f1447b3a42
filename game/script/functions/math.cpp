#include "game/script/functions/math.h"

#include "game/script/functions/rows.h"

t_SC_Rows SC_MathRows() {
  static const s_SCR_Row rows[] = {
      SCR_ROW("SC_GetLineDist(*c_Vector3,*c_Vector3,*c_Vector3)float", SC_GetLineDist),
      SCR_ROW("SC_GetLineDistXY(*c_Vector3,*c_Vector3,*c_Vector3)float", SC_GetLineDistXY),
      SCR_ROW("SC_IsNear2D(*c_Vector3,*c_Vector3,float)int", SC_IsNear2D),
      SCR_ROW("SC_IsNear3D(*c_Vector3,*c_Vector3,float)int", SC_IsNear3D),
      SCR_ROW("SC_2VectorsDist(*c_Vector3,*c_Vector3)float", SC_2VectorsDist),
      SCR_ROW("SC_VectorLen(*c_Vector3)float", SC_VectorLen),
      SCR_ROW("SC_VectorLen2(*c_Vector3)float", SC_VectorLen2),
      SCR_ROW("SC_VectorNormalize(*c_Vector3)void", SC_VectorNormalize),
      SCR_ROW("SC_GetLineSegLineSegDist2(*c_Vector3,*c_Vector3,*c_Vector3,*c_Vector3)float", SC_GetLineSegLineSegDist2),
      SCR_ROW("SC_VectorNormalize(*c_Vector3)c_Vector3", SC_VectorNormalize),
      SCR_ROW("rand(void)int", SC_rand),
      SCR_ROW("frnd(float)float", SC_frnd),
      SCR_ROW("sqrt(float)float", SC_sqrt),
      SCR_ROW("fmod(float,float)float", SC_fmod),
      SCR_ROW("absr(float)float", SC_absr),
      SCR_ROW("sin(float)float", SC_sin),
      SCR_ROW("cos(float)float", SC_cos),
      SCR_ROW("atan2(float,float)float", SC_atan2),
      SCR_ROW("SC_Math_RotateVector(*c_Vector3,*float,*c_Vector3)void", SC_Math_RotateVector),
      SCR_ROW("SC_Math_EulerToQuaternion(*c_Vector3,[4]float)void", SC_Math_EulerToQuaternion),
      SCR_ROW("SC_GetCameraPos(*c_Vector3)void", SC_GetCameraPos),
      SCR_ROW("SC_BoxOriented_ColPoint(*c_BoxOriented,*c_Vector3)int", SC_BoxOriented_ColPoint),
      SCR_ROW("SC_BoxOriented_ColLine(*c_BoxOriented,*c_Vector3,*c_Vector3)int", SC_BoxOriented_ColLine),
      SCR_ROW("SC_BoxOriented_ColSphere(*c_BoxOriented,*s_sphere)int", SC_BoxOriented_ColSphere),
      SCR_ROW("SC_Area_IsPointInside(*s_SC_Area,*c_Vector3)int", SC_Area_IsPointInside),
      SCR_ROW("SC_SphereIsVisible(*s_sphere)int", SC_SphereIsVisible),
      SCR_ROW("SC_GetVisibility(void)float", SC_GetVisibility),
      SCR_ROW("SC_GetPCZoom(void)float", SC_GetPCZoom),
      SCR_ROW("SC_TestCollisions(*s_SC_TestCollisions)int", SC_TestCollisions),
  };
  return rows;
}
