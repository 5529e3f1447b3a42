// What somebody cries out when he is hit.
#pragma once

class c_GM_player;

void GAM_CryOut(c_GM_player* victim, float damage);  // after he has lost that much of his health
