// Scene events: sounds and effects that a level plays by itself or on an impulse.
#pragma once

struct s_BES_Event;
struct s_NOD;

void COM_EVENTS_Tree_Build();
void COM_EVENTS_Tree_Release();
void COM_EVLIST_DoTick(float dt);
s_BES_Event* COM_EVLIST_Find(const char* node_name);  // also outside a running game
void COM_EVENT_Enable(s_BES_Event*, bool on);         // whether it comes by itself; on: at once

struct s_COM_EventRun {
  s_BES_Event* event = nullptr;
  float wait = 0;        // seconds to the next time by itself
  bool started = false;  // has had its first impulse
  bool off = false;      // no longer comes by itself
};
s_COM_EventRun* COM_EVLIST_GetRun(const s_BES_Event*);  // null = not listed; good until the next event is made or ends

void COM_EVENT_RenderRads(s_NOD*);  // how far the event's sound reaches

// Every event record of the process is in the list from its making to its end.
void COM_EVLIST_Add(s_BES_Event*);
void COM_EVLIST_Remove(s_BES_Event*);
