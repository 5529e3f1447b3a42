/*
 * Passes the account page on to the base classes of the disconnect job and the four processes. The
 * page is held as a plain pointer and not freed here, whereas a process frees the job it holds
 * through the base's unique_ptr.
 */
#include "game/discovery/online/account_processes.h"

c_DisconnectJob::c_DisconnectJob(c_OPT_OnLineAccount* owner) : c_Job(owner) {}
c_DisconnectJob::~c_DisconnectJob() = default;

c_NewAccountProcess::c_NewAccountProcess(c_OPT_OnLineAccount* owner) : c_Process(owner) {}
c_NewAccountProcess::~c_NewAccountProcess() = default;

c_EnumAccountAndSignInProcess::c_EnumAccountAndSignInProcess(c_OPT_OnLineAccount* owner) : c_Process(owner) {}
c_EnumAccountAndSignInProcess::~c_EnumAccountAndSignInProcess() = default;

c_ChangeProfileProcess::c_ChangeProfileProcess(c_OPT_OnLineAccount* owner) : c_Process(owner) {}
c_ChangeProfileProcess::~c_ChangeProfileProcess() = default;

c_EnumAccountProcess::c_EnumAccountProcess(c_OPT_OnLineAccount* owner) : c_Process(owner) {}
c_EnumAccountProcess::~c_EnumAccountProcess() = default;
