#include "game/discovery/online/account.h"

c_OnLineAccount::c_OnLineAccount() = default;
c_OnLineAccount::~c_OnLineAccount() = default;
