// Levels of a campaign that the player has saved in the editor: his copies are played in place of the game's own, also
// of those that an update brings.
#pragma once
#include <functional>

#include "game/menus/page.h"
#include "game/menus/single/campaign.h"

// Starts at once, or when the player has said which ones he wants to play. He is asked again when the game's own have
// changed since.
void GMENU_StartAfterOwnCopies(c_GMENU_Page* page, const std::vector<s_GM_CampaignLevel>& levels,
                               std::function<void()> start);
// Before a level is played: if the player has chosen the game's own, his scripts and other files of it stay out, too.
void GMENU_ReadChosenCopy(const std::string& scene);
