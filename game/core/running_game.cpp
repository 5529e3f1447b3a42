/*
 * Defines the one shared record of the running game, which starts as none: no kind, no roles and
 * client 0.
 */
#include "game/core/running_game.h"

s_GNT_Game GNT_game;
