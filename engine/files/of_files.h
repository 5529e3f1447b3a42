// What is read from files and kept lives as long as the files that are mounted: others may lie in the same places. It
// is kept in a value that begins anew then, and is used like the type inside:
//
//   FS_OfFiles<std::unordered_map<std::string, u32>> lengths;
#pragma once

// Every value is known for as long as it exists. Who has more to let go of than a value gives his own way.
void FS_AddToFiles(void* value, void (*begin_anew)(void*));
void FS_TakeFromFiles(void* value);
void FS_EndFiles();  // only the one place where others are mounted calls this

template <class T>
class FS_OfFiles : public T {
 public:
  FS_OfFiles() { FS_AddToFiles(this, Renew); }
  FS_OfFiles(const FS_OfFiles&) = delete;
  FS_OfFiles& operator=(FS_OfFiles&&) = default;
  ~FS_OfFiles() { FS_TakeFromFiles(this); }

 private:
  static void Renew(void* value) { static_cast<T&>(*static_cast<FS_OfFiles*>(value)) = T{}; }
};
