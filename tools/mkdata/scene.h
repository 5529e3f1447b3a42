// Entities of a scene as its source lists them, ready to be written.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "engine/scene/node.h"

struct s_ScenePart {  // a node of a model that stands elsewhere than in the model's file
  std::string name;
  s_POS_Transform place;
};

struct s_SceneInterior {  // a sector of a model into which the sun does not shine
  std::string name;
  c_Vector3 ambient;
};

struct s_SceneEntity {
  std::string name, model, text;  // model: path of a model file, empty for the kinds that are built in
  u32 kind = NK_MODEL;
  u32 flags = 0;
  s_POS_Transform place;
  s_ByteWriter chunks;  // what follows the placement
  std::vector<s_ScenePart> parts;
  std::vector<s_SceneInterior> interiors;
  std::vector<u32> inside;  // numbers of the entities that hang below this one
  bool placed = true;
  bool hangs = false;  // below another entity
};

struct s_SceneGroup {  // of respawn points
  u32 number;
  std::string name;
  u32 colour;
};

struct s_Scene {
  std::string level;  // name of its data folder
  u32 detail = 2;
  c_Vector3 camera{0, -10, 3};
  float yaw = 0, pitch = 0;
  c_Vector3 ambient{0.5f, 0.5f, 0.5f}, sun{0.8f, 0.8f, 0.8f}, sun_dir{0.5f, 0.5f, -0.7f};
  u32 fog = 0, fog_colour = 0;
  float fog_near = 1000, fog_far = 2000, view = 1000;
  std::vector<s_SceneEntity> entities;  // number 0 is none, 1 the world
  std::vector<s_SceneGroup> groups;
  std::vector<u32> waters;  // collision materials
};

std::vector<u8> SCENE_Write(const s_Scene&);
