// Entities that the designer makes and moves.
#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "game/scene/entity_commands.h"

struct s_ED_SelItem;

extern bool ED_DrawEventRadii;

// Applies one placing command to all, whatever the rights, and the sectors follow. Its vector is `values.turn`.
void ED_ENT_CommandAll(const std::vector<s_ED_SelItem>&, u32 command, const s_ED_Turn& values);
void ED_ENT_RecordCommand(u32 index, const s_NOD* sub, u32 command, const s_ED_Turn&);

// A new entity of that kind (e_ED_CreateEnt), ahead of the camera and selected; its index, 0 = it could not be made.
u32 ED_CreateEntity(u32 kind, u32 index, u32 extra);
u32 ED_OBJ_InsertOfKind(const char* file, u32 kind, u32 index, bool ahead);
void ED_ENT_PlaceAheadOfCamera(u32 index);
std::optional<c_Vector3> ED_ENT_GroundInView(s_NOD* placed);
bool ED_SCN_HasModels(u32 but = 0);    // besides the sky and that entity
void ED_ENT_LeaveFullGroup(u32 copy);  // of multiplayer things: a group takes only so many

// Copies that were made together, each with its original's name. One whose original is named after another's, as
// "guard way" after "guard", is named after that one's copy.
using t_ED_Copies = std::vector<std::pair<std::string, u32>>;
void ED_ENT_NameTogether(const t_ED_Copies&);

void ED_ENT_Create(u32 kind);
u32 ED_OBJ_Insert(const char* file, u32 slot, bool ahead);
