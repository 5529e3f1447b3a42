// The simple controls: texts, surfaces, buttons, check boxes, sliders.
#pragma once
#include "game/gui/bitmap.h"
#include "game/gui/object.h"

// Wraps at its width; what does not fit ends in an ellipsis.
class c_GUI_StaticText : public c_GUI_BasicObject {
 public:
  using c_GUI_BasicObject::c_GUI_BasicObject;
  void SetAlign(e_GUI_Align new_align) {
    align = new_align;
    DropBackBuffer();
  }

 protected:
  void Paint(const c_GUI_Painter& painter) override;

 private:
  e_GUI_Align align = GUI_LEFT;
};

// A framed surface, with a picture scaled to it when it has one.
class c_GUI_Background : public c_GUI_BasicObject {
 public:
  using c_GUI_BasicObject::c_GUI_BasicObject;
  void SetBitmap(c_GUIB_Bitmap* bitmap);  // takes its own reference; null clears
  void LoadBitmap(const char* file);

 protected:
  void Paint(const c_GUI_Painter& painter) override;

 private:
  t_GUIB_BitmapRef picture;
};

// Base of what the user works with.
class c_GUI_Control : public c_GUI_BasicObject {
 public:
  explicit c_GUI_Control(const s_GUI_CreateInfo& info) : c_GUI_BasicObject(info) {
    SetFlag(GUI_FLAG_TAKES_FOCUS, true);
  }

 protected:
  void Click() const;  // is heard
};

class c_GUI_Button : public c_GUI_Control {
 public:
  using c_GUI_Control::c_GUI_Control;
  void SetAlign(e_GUI_Align new_align) {
    align = new_align;
    DropBackBuffer();
  }
  void SetMarked(bool on) {  // a tab whose page is shown
    marked = on;
    DropBackBuffer();
  }

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  bool OnKey(const s_GUI_Key& key) override;
  void OnMouse(const s_GUI_Mouse& mouse) override;
  virtual void Activate();

 private:
  e_GUI_Align align = GUI_CENTRE;
  bool marked = false;
};

class c_GUI_CheckBox : public c_GUI_Button {
 public:
  enum e_State : u32 { OFF, ON, UNDECIDED };
  using c_GUI_Button::c_GUI_Button;
  void SetState(u32 new_state) {
    state = std::min<u32>(new_state, UNDECIDED);
    DropBackBuffer();
  }
  u32 GetState() const { return state; }

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  void Activate() override;

 private:
  u32 state = OFF;
};

class c_GUI_Slider : public c_GUI_Control {
 public:
  using c_GUI_Control::c_GUI_Control;
  void SetRange(float lowest, float highest, bool whole_numbers = false);
  void SetValue(float new_value);  // held inside the range
  float GetValue() const { return value; }

 protected:
  void Paint(const c_GUI_Painter& painter) override;
  bool OnKey(const s_GUI_Key& key) override;
  void OnMouse(const s_GUI_Mouse& mouse) override;

 private:
  s_GUI_Rect GetTrack() const;
  void Slide(float to);

  float minimum = 0, maximum = 1, value = 0;
  bool whole = false;
};
