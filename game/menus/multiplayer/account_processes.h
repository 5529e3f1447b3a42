// What the account page does with the presence service: jobs, and processes that are fixed sequences of jobs.
#pragma once
#include <memory>

#include "game/menus/page.h"

class c_OPT_OnLineAccount;

enum e_GS_JobResult : i32 { JOB_DONE, JOB_FAILED, JOB_BAD_EMAIL, JOB_BAD_NICK, JOB_BAD_PASSWORD };

class c_Job {
 public:
  explicit c_Job(c_OPT_OnLineAccount* owner) : page(owner) {}
  virtual ~c_Job() = default;
  virtual bool Tick() = 0;  // true while it runs

  std::u16string GetError() const;

  e_GS_JobResult result = JOB_FAILED;

 protected:
  bool End(i32 cause);  // false, for Tick to give back

  c_OPT_OnLineAccount* page;
  u32 error_text = 0;  // 0: that of the result
};

class c_DisconnectJob : public c_Job {
 public:
  explicit c_DisconnectJob(c_OPT_OnLineAccount* owner);
  bool Tick() override;
};

class c_Process {
 public:
  virtual ~c_Process() = default;
  bool Tick();  // true while it runs

  bool succeeded = false;

 protected:
  explicit c_Process(c_OPT_OnLineAccount* owner) : page(owner) {}
  virtual void OnJobEnded(u32 step) = 0;  // starts the next job or ends
  template <class Job>
  void Start() {
    job = std::make_unique<Job>(page);
  }
  void End(bool success, s_GMENU_Text text);
  bool Failed();  // ends it when the job has failed

  c_OPT_OnLineAccount* page;
  std::unique_ptr<c_Job> job;  // null: it has ended

 private:
  u32 steps = 0;
};

class c_NewAccountProcess : public c_Process {
 public:
  explicit c_NewAccountProcess(c_OPT_OnLineAccount* owner);

 private:
  void OnJobEnded(u32 step) override;
  bool existed = false;
};

class c_EnumAccountAndSignInProcess : public c_Process {
 public:
  explicit c_EnumAccountAndSignInProcess(c_OPT_OnLineAccount* owner);

 private:
  void OnJobEnded(u32 step) override;
};

class c_ChangeProfileProcess : public c_Process {
 public:
  explicit c_ChangeProfileProcess(c_OPT_OnLineAccount* owner);

 private:
  void OnJobEnded(u32 step) override;
};

class c_EnumAccountProcess : public c_Process {
 public:
  explicit c_EnumAccountProcess(c_OPT_OnLineAccount* owner);

 private:
  void OnJobEnded(u32 step) override;
};
