// How many helpers, respawn points and spectator cameras of each class a level may hold. Every check is true within
// the limit, and false above it or when the class is unknown.
#pragma once

#include "base/types.h"

struct s_COM_IFB;
struct s_GAM_MpHelperNod;
struct s_WND;

constexpr const char* ED_SPEC_CAMERA_FILE = "dev\\editor\\spec_camera.ini";

bool ED_MPHLP_CountInIni(const s_GAM_MpHelperNod&, const s_COM_IFB&, i32* count, i32* limit);  // both -1 without a row

i32 ED_SPECCAM_GetCode(const s_COM_IFB&, size_t group);                  // -1 = the group has none
bool ED_SPECCAM_CheckCount(i32 code, const s_COM_IFB&, s_WND* caption);  // the window may be null

// Out values and the window may be null.
bool ED_MPHLP_CheckCount(u32 entity, i32* count, i32* limit);
i32 ED_RESPGRP_CountPoints(i32 id);
bool ED_RESPGRP_ShowCount(i32 group, s_WND* text);
bool ED_SPECCAM_CheckEntity(u32 entity);

// Logs why when the file can't be read.
bool ED_OpenIni(s_COM_IFB*, const char* path);
