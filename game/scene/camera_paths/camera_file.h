// The bytes of ".anm" files. Both versions are read, the second is written.
#pragma once

#include <memory>

#include "game/scene/camera_paths/camera_paths.h"

std::unique_ptr<c_CAM_Anim> CAM_ANM_Read(const std::vector<u8>& file, bool for_editor);  // null = damaged
std::vector<u8> CAM_ANM_Write(const c_CAM_Anim&);
bool CAM_ANM_HasHeader(const std::vector<u8>& file);
// Moves the camera's origin and leaves every other byte, the version and the target as they are. False = no header.
bool CAM_ANM_Shift(std::vector<u8>* file, const c_Vector3& offset);
