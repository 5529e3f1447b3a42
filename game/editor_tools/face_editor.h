// The face-expression editor: named sets of ten weights, shown on the animation editor's character.
#pragma once

void ED_XICHT_Open();  // or brings it to the front
bool ED_XICHT_HasUnsaved();
bool ED_XICHT_OfferToSave();  // false: the sets must stay
