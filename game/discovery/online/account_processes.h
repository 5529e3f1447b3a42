// What the account page does with the presence service: jobs, and processes that are fixed sequences of jobs.
#pragma once
#include <memory>

#include "base/types.h"

class c_OPT_OnLineAccount;

class c_Job {
 public:
  explicit c_Job(c_OPT_OnLineAccount* owner) : page(owner) {}
  virtual ~c_Job() = default;
  virtual bool Tick() = 0;  // true while it runs

  i32 result = 1;  // 0 success, 1 failure, 2 bad e-mail or no profile, 3 nick or profile, 4 bad password

 protected:
  c_OPT_OnLineAccount* page;
};

class c_DisconnectJob : public c_Job {
 public:
  explicit c_DisconnectJob(c_OPT_OnLineAccount* owner);
  ~c_DisconnectJob() override;
  bool Tick() override;
};

class c_Process {
 public:
  explicit c_Process(c_OPT_OnLineAccount* owner) : page(owner) {}
  virtual ~c_Process() = default;
  virtual bool Tick() = 0;  // true while it runs

  i32 result = 0;  // 1 success

 protected:
  c_OPT_OnLineAccount* page;
  std::unique_ptr<c_Job> job;
};

class c_NewAccountProcess : public c_Process {
 public:
  explicit c_NewAccountProcess(c_OPT_OnLineAccount* owner);
  ~c_NewAccountProcess() override;
  bool Tick() override;
};

class c_EnumAccountAndSignInProcess : public c_Process {
 public:
  explicit c_EnumAccountAndSignInProcess(c_OPT_OnLineAccount* owner);
  ~c_EnumAccountAndSignInProcess() override;
  bool Tick() override;
};

class c_ChangeProfileProcess : public c_Process {
 public:
  explicit c_ChangeProfileProcess(c_OPT_OnLineAccount* owner);
  ~c_ChangeProfileProcess() override;
  bool Tick() override;
};

class c_EnumAccountProcess : public c_Process {
 public:
  explicit c_EnumAccountProcess(c_OPT_OnLineAccount* owner);
  ~c_EnumAccountProcess() override;
  bool Tick() override;
};
