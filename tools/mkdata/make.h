// One kind of source file of the game's data becomes one or more files that the game reads.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/types.h"

struct s_MadeFile {
  std::string path;  // from the root of the game, with slashes
  std::vector<u8> bytes;
  std::string source{};  // else it is a link to this host file
};

// What a source file is made into. A maker that cannot go on says why, with the line if there is one.
class c_Making {
 public:
  c_Making(std::string sources, std::string source_path, std::string source_text)
      : root(std::move(sources)), path(std::move(source_path)), text(std::move(source_text)) {}

  const std::string root;  // host folder of all sources
  const std::string path;  // from the root of the data, with slashes
  const std::string text;
  std::vector<s_MadeFile> made;
  std::string error;

  void Add(const std::string& to, std::vector<u8> bytes) { made.push_back({to, std::move(bytes)}); }
  void Add(const std::string& to, std::string_view bytes) {
    made.push_back({to, std::vector<u8>(bytes.begin(), bytes.end())});
  }
  void AddLink() { made.push_back({path, {}, root + "/" + path}); }  // to the source itself
  std::string Folder() const { return path.substr(0, path.rfind('/') + 1); }
  std::string WithExtension(const char* extension) const { return path.substr(0, path.rfind('.')) + extension; }
  bool Fail(const std::string& why, u32 line = 0) {
    if (error.empty()) AddFault(why, line);
    return false;
  }
  void AddFault(const std::string& why, u32 line) {
    error += (error.empty() ? "" : "\n") + path + (line ? "(" + std::to_string(line) + ")" : "") + ": " + why;
  }
};

bool MAKE_Copy(c_Making*);
bool MAKE_Link(c_Making*);         // what the running editor reads: as it is now, not as it was built
bool MAKE_Texts(c_Making*);        // the same, and a copy for a game that is taken away from its sources
bool MAKE_WindowsText(c_Making*);  // with CR LF at the line ends
bool MAKE_Weapons(c_Making*);      // the same, after a look at the number of values behind each command
bool MAKE_Calibration(c_Making*);  // .calibration: how a level lies on its map
bool MAKE_Faces(c_Making*);        // .faces: sets of face weights
bool MAKE_Model(c_Making*);        // .bes: models
bool MAKE_Keys(c_Making*);         // .keys: key frames of a model, or a cutscene
bool MAKE_Moves(c_Making*);        // .moves: animations of people
bool MAKE_Pictures(c_Making*);     // pictures.txt: textures and icons, described by what is painted
bool MAKE_Recordings(c_Making*);   // recordings.txt: sounds and music, described by their layers
bool MAKE_Lengths(c_Making*);      // lengths.txt: how long recordings would take that the sample does not have
bool MAKE_Scene(c_Making*);        // .scene: a level
bool MAKE_Script(c_Making*);       // .c: scripts, and links to them
bool MAKE_IsScriptUpToDate(const std::string& program);  // with what the game offers to scripts
