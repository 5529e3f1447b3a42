// An object that runs scripts or callbacks from its own operations may be asked to go away by one of them. It then
// waits until the last of its operations has returned.
#pragma once

struct s_GM_InUse {
  int depth = 0;
  bool gone = false;
};

// Guards one operation of `object`, a class with a member `in_use` and an operation `Release`, which starts with
//   if (in_use.depth) { in_use.gone = true; return; }
template <class T>
class c_GM_Using {
 public:
  explicit c_GM_Using(T* used) : object(used) { object->in_use.depth++; }
  ~c_GM_Using() {
    if (--object->in_use.depth == 0 && object->in_use.gone) object->Release();
  }
  c_GM_Using(const c_GM_Using&) = delete;
  c_GM_Using& operator=(const c_GM_Using&) = delete;
  // The release is ordered: the operation should end soon and start nothing new.
  bool IsGone() const { return object->in_use.gone; }

 private:
  T* object;
};
