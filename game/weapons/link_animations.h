// The animations that guns and seats keep for those who use them.
#pragma once

#include <string>

struct c_ske_stream;

c_ske_stream* GM_LoadLinkAnim(const std::string& folder, const std::string& name);  // null: there is no such file
// Characters that still show it or fade it out take their next pose at once.
void GM_ReleaseLinkAnim(c_ske_stream** stream);
