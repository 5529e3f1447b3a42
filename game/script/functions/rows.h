// The game's script functions, one table for each family. Each row is the text under which scripts import the function.
#pragma once

#include <span>

#include "engine/script/binding.h"

using t_SC_Rows = std::span<const s_SCR_Row>;

t_SC_Rows SC_GlobalRows();
t_SC_Rows SC_GeneralRows();
t_SC_Rows SC_MathRows();
t_SC_Rows SC_MissionRows();
t_SC_Rows SC_WorldRows();
t_SC_Rows SC_NodeRows();
t_SC_Rows SC_SoundRows();
t_SC_Rows SC_PlayerRows();
t_SC_Rows SC_PlayerWeaponRows();
t_SC_Rows SC_PlayerControlRows();
t_SC_Rows SC_AiRows();
t_SC_Rows SC_MultiplayerRows();
t_SC_Rows SC_PhysicsRows();
t_SC_Rows SC_WeaponRows();
t_SC_Rows SC_ObjectRows();
t_SC_Rows SC_DisplayRows();
