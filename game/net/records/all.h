// The records of all messages, for those who go through the whole table.
#pragma once

#include "game/core/messages/records.h"
#include "game/level/messages.h"
#include "game/net/core/replication.h"
#include "game/net/records/rules.h"
#include "game/net/records/system.h"
#include "game/players/messages.h"
#include "game/weapons/explosion.h"
#include "game/weapons/shot.h"
