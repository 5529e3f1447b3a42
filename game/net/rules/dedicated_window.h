// The window of a server that nobody plays on: console, counts, running map.
#pragma once

#include <string>

#include "base/types.h"

struct s_WND;

class c_GAM_DedicatedWindow {
 public:
  void Open();
  void Close();
  void Tick(float dt);
  void SetCpuLoad(float percent) { cpu = percent < 100 ? percent : 100; }
  s_WND* GetHandle() const { return window; }

  bool started_from_menu = false;

 private:
  static iptr DialogProc(s_WND* dialog, u32 message, uptr w, iptr l);
  static iptr EditProc(s_WND* edit, u32 message, uptr w, iptr l);
  void Init(s_WND* dialog);
  void OnMessage(u32 message, uptr w);
  void OnCommand(u32 id);
  void FillOutput();
  void AppendOutput();
  bool AddNewLines();  // true: there were some
  void Execute();
  void StepHistory(bool back);
  void MoveSelection(int lines);
  void Suggest();
  void TakeSuggestion();
  void SetLine(const char* text);
  void RefreshTexts();
  void SetText(u32 index, const std::string& text);
  std::string GetRates();
  std::string GetCounts() const;
  std::string GetMapText() const;
  s_WND* GetItem(int id) const;

  s_WND* window = nullptr;
  float refresh = 0;  // seconds until the texts are brought up to date
  std::string shown[3];
  u32 dots = 0;
  float cpu = 0;
  u32 next_line = 0;  // of the console's history
};
extern c_GAM_DedicatedWindow GAM_dedicated_window;
