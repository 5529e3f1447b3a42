/*
 * Carries out the account page's online requests step by step without blocking. A job issues its
 * request in its constructor, and its Tick then polls for the outcome. The process ticks its
 * current job and, when that ends, OnJobEnded gets the step's number and either starts the next
 * job or ends the process. Jobs take their input from the page's snapshot and leave found and
 * selected profiles on the page.
 */
#include "game/menus/multiplayer/account_processes.h"

#include "engine/online/service_hosts.h"
#include "game/menus/multiplayer/account_page.h"

namespace {

enum e_Text : u32 {
  TEXT_FAILED = 1310,
  TEXT_BAD_PASSWORD = 1311,
  TEXT_BAD_EMAIL = 1312,
  TEXT_BAD_NICK = 1313,
  TEXT_DONE = 1314,
  TEXT_CREATING = 1320,
  TEXT_BUSY = 1321,
  TEXT_SEARCHING = 1322,
  TEXT_SIGNING_IN = 1323,
  TEXT_SIGNING_OUT = 1324,
  TEXT_PROFILES_FOUND = 1325,
  TEXT_NO_PROFILE = 1326,
  TEXT_EXISTS = 1327,
  TEXT_NOW_SIGNED_IN = 1328,
  TEXT_SIGNED_IN_TO_OLD = 1329,
  TEXT_PROFILE_CHANGED = 1330,
};

e_GS_JobResult GS_JobResultFromCause(i32 cause) {
  switch (cause) {
    case GS_CAUSE_NONE:
      return JOB_DONE;
    // Both causes become one result, which c_NewAccountProcess takes to mean that the profile
    // exists.
    case GS_CAUSE_NICK:
    case GS_CAUSE_PROFILE:
      return JOB_BAD_NICK;
    case GS_CAUSE_EMAIL:
      return JOB_BAD_EMAIL;
    case GS_CAUSE_PASSWORD:
      return JOB_BAD_PASSWORD;
    default:
      return JOB_FAILED;
  }
}

class c_ConnectJob : public c_Job {
 public:
  explicit c_ConnectJob(c_OPT_OnLineAccount* owner) : c_Job(owner) {
    const s_OnLineTexts& entered = page->GetEntered();
    page->GetAccount().Connect(entered.email.c_str(), entered.password.c_str(), entered.nick.c_str());
    page->SetStatus(TEXT_SIGNING_IN);
  }

  bool Tick() override {
    c_OnLineAccount& account = page->GetAccount();
    account.HeartBeat();
    if (account.GetState() == c_OnLineAccount::CONNECTING) return true;
    // Any state but these two is a failure, and the account's cause tells which.
    if (account.GetState() != c_OnLineAccount::CONNECTED) return End(account.GetCause());
    SelectEnteredProfile();
    return End(GS_CAUSE_NONE);
  }

 private:
  void SelectEnteredProfile() {
    const auto& profiles = page->GetProfiles();
    const auto is_entered = [this](const auto& row) { return row.second.nick == page->GetEntered().nick; };
    const auto found = std::ranges::find_if(profiles, is_entered);
    // If the nick is not listed nothing is selected, and the page then stores nothing although the
    // sign-in succeeded.
    if (found != profiles.end()) page->SelectProfile(found->first);
  }
};

class c_EnumerationJob : public c_Job {
 public:
  explicit c_EnumerationJob(c_OPT_OnLineAccount* owner)
      : c_Job(owner), status(page->GetAccount().StartProfileSearch(page->GetEntered().email.c_str())) {
    page->SetStatus(TEXT_SEARCHING);
  }

  bool Tick() override {
    c_OnLineAccount& account = page->GetAccount();
    account.HeartBeat();
    // A state other than zero means that the search is still running; after that, a code other
    // than zero is the cause of its failure.
    if (status->state) return true;
    if (status->code) return End(status->code);
    for (const s_OnLineProfile& profile : account.found_profiles) page->AddProfile(profile);
    if (!account.found_profiles.empty()) return End(GS_CAUSE_NONE);
    // An empty answer counts as a wrong email, so that processes can recognise it by the result,
    // but it has a text of its own.
    error_text = TEXT_NO_PROFILE;
    return End(GS_CAUSE_EMAIL);
  }

 private:
  const s_OnLineAccountStatus* status;
};

class c_NewAccountJob : public c_Job {
 public:
  explicit c_NewAccountJob(c_OPT_OnLineAccount* owner) : c_Job(owner) {
    const s_OnLineTexts& entered = page->GetEntered();
    status = page->GetAccount().StartNewUser(entered.email.c_str(), entered.password.c_str(), entered.nick.c_str());
    // Null means that the request was not started. The first Tick then ends the job with its
    // initial result, JOB_FAILED.
    if (status)
      page->SetStatus(TEXT_CREATING);
    else
      error_text = TEXT_BUSY;
  }

  bool Tick() override {
    if (!status) return false;
    page->GetAccount().HeartBeat();
    // End is reached only when the state is zero, and its false ends the job.
    return status->state || End(status->code);
  }

 private:
  const s_OnLineAccountStatus* status;
};

}  // namespace

bool c_Job::End(i32 cause) {
  result = GS_JobResultFromCause(cause);
  return false;
}

std::u16string c_Job::GetError() const {
  // Indexed by e_GS_JobResult, so the order must match: JOB_BAD_NICK is 3 and finds TEXT_BAD_NICK.
  constexpr u32 RESULT_TEXTS[] = {TEXT_DONE, TEXT_FAILED, TEXT_BAD_EMAIL, TEXT_BAD_NICK, TEXT_BAD_PASSWORD};
  // For a general failure the missing service host comes first, then the job's own text, then the
  // reason that the account gives, and last the standard text.
  if (result == JOB_FAILED && !*GSU_ServiceHost(GS_SVC_PRESENCE, 0)) return WTXT_Get(TXT_NO_ONLINE_SERVICE);
  const std::string& reason = page->GetAccount().GetReason();
  if (result == JOB_FAILED && !error_text && !reason.empty()) return GUI_Wide(reason);
  return WTXT_Get(error_text ? error_text : RESULT_TEXTS[result]);
}

c_DisconnectJob::c_DisconnectJob(c_OPT_OnLineAccount* owner) : c_Job(owner) {
  // Without a connection there is nothing to sign out of, and the status stays as it is.
  if (page->GetAccount().GetState() != c_OnLineAccount::CONNECTED) return;
  page->GetAccount().Disconnect();
  page->SetStatus(TEXT_SIGNING_OUT);
}

bool c_DisconnectJob::Tick() { return End(GS_CAUSE_NONE); }  // signing out needs no answer

bool c_Process::Tick() {
  // The first job to end is step 0. OnJobEnded may replace the job here because its Tick has
  // already returned; the new one is ticked on the next call.
  if (job && !job->Tick()) OnJobEnded(steps++);
  return job != nullptr;
}

void c_Process::End(bool success, s_GMENU_Text text) {
  page->SetStatus(text);
  succeeded = success;
  // The empty pointer is what makes Tick return false.
  job.reset();
}

bool c_Process::Failed() {
  if (job->result != JOB_DONE) End(false, job->GetError());
  // End has cleared the job if it failed, so true tells the caller to leave at once.
  return !job;
}

c_NewAccountProcess::c_NewAccountProcess(c_OPT_OnLineAccount* owner) : c_Process(owner) { Start<c_DisconnectJob>(); }

void c_NewAccountProcess::OnJobEnded(u32 step) {
  // The steps are sign out, create, search and connect. Signing out cannot fail, so its result is
  // not checked.
  if (step == 0) return Start<c_NewAccountJob>();
  if (step == 1) {
    if (job->result == JOB_BAD_EMAIL) return End(false, TEXT_NO_PROFILE);
    // An existing profile is no failure here: the process goes on and signs in to it with the
    // entered password.
    existed = job->result == JOB_BAD_NICK;
    if (!existed && Failed()) return;
    Start<c_EnumerationJob>();
    // Set after the start, because the search job's constructor writes its own status.
    if (existed) page->SetStatus(TEXT_EXISTS);
    return;
  }
  if (Failed()) return;
  // The search has filled the list by now, so the connect job can select the profile there.
  if (step == 2) return Start<c_ConnectJob>();
  End(true, existed ? TEXT_SIGNED_IN_TO_OLD : TEXT_NOW_SIGNED_IN);
}

c_EnumAccountAndSignInProcess::c_EnumAccountAndSignInProcess(c_OPT_OnLineAccount* owner) : c_Process(owner) {
  Start<c_DisconnectJob>();
}

void c_EnumAccountAndSignInProcess::OnJobEnded(u32 step) {
  if (step == 0) return Start<c_EnumerationJob>();
  // Covers the search and the connection, steps 1 and 2.
  if (Failed()) return;
  if (step == 1) return Start<c_ConnectJob>();
  End(true, TEXT_NOW_SIGNED_IN);
}

c_ChangeProfileProcess::c_ChangeProfileProcess(c_OPT_OnLineAccount* owner) : c_Process(owner) {
  Start<c_DisconnectJob>();
}

void c_ChangeProfileProcess::OnJobEnded(u32 step) {
  // Needs no search, since the page keeps the list from which the profile was picked.
  if (step == 0) return Start<c_ConnectJob>();
  if (!Failed()) End(true, TEXT_PROFILE_CHANGED);
}

c_EnumAccountProcess::c_EnumAccountProcess(c_OPT_OnLineAccount* owner) : c_Process(owner) { Start<c_EnumerationJob>(); }

void c_EnumAccountProcess::OnJobEnded(u32) {
  if (job->result == JOB_BAD_EMAIL) return End(false, TEXT_NO_PROFILE);
  // Succeeds without selecting a profile, so the page lists what was found and stores nothing.
  if (!Failed()) End(true, TEXT_PROFILES_FOUND);
}
