// Skeleton animations with the events that stand beside them in a file of the same name.
#pragma once

struct c_ske_stream;
class c_ED_ANM_stg;

c_ED_ANM_stg* GAM_ANM_LoadEvents(const char* animation);  // null when there is no such file
void GAM_ANM_Release(c_ske_stream* stream);               // with its events

constexpr char GAM_SYSTEM_ANIMATIONS[] = "g\\anims\\system";  // those of the characters' database
