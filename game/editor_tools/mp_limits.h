// How many helpers, respawn points and spectator cameras of each class a level may hold. Every check answers 1 within
// the limit, and 0 above it or when the class is unknown.
#pragma once

#include "base/types.h"

struct s_COM_IFB;
struct s_COM_IFB_Key;
struct s_GAM_MpHelperNod;
struct s_WND;

constexpr const char* ED_MP_HELPERS_FILE = "dev\\editor\\mp_helpers.ini";
constexpr const char* ED_SPEC_CAMERA_FILE = "dev\\editor\\spec_camera.ini";

enum e_MPHLP_Value : u32 { MPHLP_MODEL, MPHLP_NAME, MPHLP_LIMIT, MPHLP_VALUES };    // of a row of the helpers' file
const s_COM_IFB_Key* ED_MPHLP_FindRow(const s_COM_IFB&, const s_GAM_MpHelperNod&);  // null = none
int ED_MPHLP_CountInIni(const s_GAM_MpHelperNod&, const s_COM_IFB&, i32* count, i32* limit);  // both -1 without a row

i32 ED_SPECCAM_GetCode(const s_COM_IFB&, size_t group);                 // -1 = the group has none
int ED_SPECCAM_CheckCount(i32 code, const s_COM_IFB&, s_WND* caption);  // the window may be null

// Logs why when the file can't be read.
bool ED_OpenIni(s_COM_IFB*, const char* path);
