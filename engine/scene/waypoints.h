// Waypoints: numbered places with ways between them. Numbers run from 1 to 3999.
#pragma once

#include "base/types.h"

struct s_NOD;

constexpr u32 WP_MAX = 4000;
constexpr u32 WP_MAX_LINKS = 6;

enum e_WP_Flag : u32 {
  WPF_READ = 4,  // set on every waypoint that came from a scene file
  WPF_CROUCH_ONLY = 0x20000000,
  WPF_PRONE_ONLY = 0x40000000,
  WPF_CIRCLE = 0x80000000,  // has a radius of its own
};

struct c_COM_WP {
  u16 id = 0;
  s_NOD* nod = nullptr;
  u32 flags = 0;
  float radius = 0.5f;  // 0.5 when not a circle
  u16 nlinks = 0;
  u16 link[WP_MAX_LINKS] = {};
  u16 len[WP_MAX_LINKS] = {};  // metres; 10 until recalculated
};

bool WAY_WP_Create(u32 id, s_NOD*);  // true = made; false for a number that is taken or out of range
u32 WAY_WP_FindFree();               // the lowest free number, 0 = none
void WAY_WP_Release(s_NOD*);         // the waypoint of a node that goes; links to it are dropped when lengths are made
c_COM_WP* COM_WP_Get(u32 id);        // null for a free number
int COM_WP_CountNr();
void COM_WpsClear();
u32 COM_WP_GetFlags(u32 id);
void COM_WP_SetFlags(u32 id, u32);
float COM_WP_GetRadius(u32 id);
void COM_WP_SetRadius(u32 id, float);

void COM_WP_RenderWays(u32 id);  // the ways of one waypoint
void COM_WPs_RenderWays();
void COM_WAY_RecalculateLengths();      // also drops links to waypoints that don't exist
bool COM_WPS_Export(const char* path);  // true = written
