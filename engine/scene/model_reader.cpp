/*
 * Reads the text of a model line by line and builds a tree of nodes from it. Read checks the
 * header and passes each further line to Statement, which calls the method for its first word.
 * Open nodes lie on the stack open_; many of their lines only gather data in its top entry, and
 * the end line turns this into meshes, templates and bodies. What needs the whole tree waits for
 * FinishTree. Errors are noted in text_, and the reader owns the tree until Read hands it over.
 */
#include "engine/scene/model_reader.h"

#include <algorithm>
#include <cfloat>

#include "base/hash.h"
#include "base/nearest.h"
#include "engine/core/log.h"
#include "engine/files/paths.h"
#include "engine/physics/materials.h"
#include "engine/scene/kind_data.h"
#include "engine/scene/node_geometry.h"
#include "engine/scene/node_internal.h"
#include "engine/skeleton/pose.h"

constexpr size_t DEEPEST = 200;
constexpr u64 BYTES_OF_FACE = 150, BYTES_OF_NODE = 1000;  // with all that a level makes of them
constexpr float DUMMY_SIZE = 1, DUMMY_RADIUS = 0.5f;

struct s_Kind {
  std::string_view word;
  u32 kind, flags;
};
constexpr s_Kind KINDS[] = {
    {"object", NK_OBJECT, 0},
    {"col", NK_COLLISION, 0},
    {"dummy", NK_DUMMY, 0},
    {"light", NK_LIGHT, 0},
    {"event", NK_EVENT, 0},
    {"walkcol", NK_WALK_COLLISION, 0},
    {"missilecol", NK_MISSILE_COLLISION, 0},
    {"sector", NK_SECTOR, 0},
    {"portal", NK_PORTAL, 0},
    {"occluder", NK_OCCLUDER, 0},
    {"lodnode", NK_LOD, 0},
    {"constraint", NK_CONSTRAINT, 0},
    {"stage", NK_OBJECT, NF_STAGE | NF_STAGE_SLEEPS},
    {"lod", NK_OBJECT, NF_LOD_MEMBER},
};

struct s_FlagName {
  std::string_view word;
  u32 flag;
};
constexpr s_FlagName FLAG_NAMES[] = {
    {"background", NF_BACKGROUND},    {"billboard", NF_BILLBOARD}, {"billboardz", NF_BILLBOARD_Z},
    {"nodist", NF_NO_DISTANCE_LIMIT}, {"hidden", NF_NOT_RENDERED},
};

// Searched from the top for each line that is not a node line; v and f stand first. The last
// column tells whether the word belongs inside of a node. The word node may stand in both places,
// so Statement handles it before the table.
const c_ModelReader::s_Statement c_ModelReader::statements[] = {
    {"v", &c_ModelReader::Vertex, true},
    {"f", &c_ModelReader::Face, true},
    {"info", &c_ModelReader::Skip, false},
    {"preview", &c_ModelReader::Skip, false},
    {"camera", &c_ModelReader::Camera, false},
    {"skeleton", &c_ModelReader::Skeleton, false},
    {"material", &c_ModelReader::Material, false},
    {"end", &c_ModelReader::End, true},
    {"use", &c_ModelReader::Use, true},
    {"mat", &c_ModelReader::Surface, true},
    {"box", &c_ModelReader::Box, true},
    {"plane", &c_ModelReader::Plane, true},
    {"ball", &c_ModelReader::Ball, true},
    {"flags", &c_ModelReader::Flags, true},
    {"oflags", &c_ModelReader::ObjectFlags, true},
    {"clip", &c_ModelReader::Clip, true},
    {"script", &c_ModelReader::Script, true},
    {"radius", &c_ModelReader::Radius, true},
    {"light", &c_ModelReader::Light, true},
    {"prop", &c_ModelReader::Prop, true},
    {"lods", &c_ModelReader::Lods, true},
    {"nocol", &c_ModelReader::NoCollision, true},
    {"ladder", &c_ModelReader::Ladder, true},
    {"barrier", &c_ModelReader::Barrier, true},
    {"phs", &c_ModelReader::Body, true},
    {"shape", &c_ModelReader::Shape, true},
    {"door", &c_ModelReader::Door, true},
    {"glass", &c_ModelReader::Glass, true},
    {"link", &c_ModelReader::Link, true},
    {"held", &c_ModelReader::Held, true},
};

c_COM_ColMat* MODEL_FindSurface(std::string_view code) {
  // The first letter is the low byte, and a missing second one counts as '-': C and C- both give
  // 0x2D43. The code must not be empty. An unknown one ends at the default material.
  const u32 letters = static_cast<u8>(code[0]) | (code.size() > 1 ? static_cast<u8>(code[1]) : '-') << 8;
  c_COM_ColMat* found = COM_COLMAT_GetFromName(letters, false);
  return found ? found : COM_COLMAT_GetFromName(COLMAT_DEFAULT, false);
}

static std::string FileName(std::string path) {
  const size_t folder = path.find_last_of("\\/");
  if (folder != path.npos) path.erase(0, folder + 1);
  const size_t dot = path.rfind('.');
  return dot == path.npos ? path : path.substr(0, dot);
}

static std::string WithoutModelExtension(std::string path) {
  const size_t dot = path.rfind('.'), folder = path.find_last_of("\\/");
  // A dot in a folder's name is no extension: user.1/box stays whole, maps/box.bes becomes
  // maps/box.
  return dot == path.npos || (folder != path.npos && dot < folder) ? path : path.substr(0, dot);
}

// Makes the root by hand, as it has no line in the file. Its id 1 goes into ids_ so that no other
// node gets it, and the first material is the look a node has before its first use line.
c_ModelReader::c_ModelReader(const char* path, std::string_view text, bool skeleton)
    : text_(text), skeleton_(skeleton), foreign_(FS_IsForeign(path)), default_surface_(MODEL_FindSurface("C-")) {
  root_ = new s_NOD;
  root_->model = std::make_shared<s_BES_Model>();
  model_ = root_->model.get();
  model_->path = WithoutModelExtension(path);
  model_->materials.push_back(std::make_unique<s_I3D_Material>());  // what has no other: items always have one
  root_->id = 1;
  ids_.insert(root_->id);
  NOD_SetName(root_, FileName(path).c_str());
  root_->pos = new c_POS;
  root_->pos->Init(nullptr, 0);
}

// Gives back the unfinished tree after an error; after a success Read has already handed root_
// over and left null.
c_ModelReader::~c_ModelReader() { BES_ReleaseNOD(root_); }

s_NOD* c_ModelReader::Read() {
  if (!text_.NextStatement() || !Has("bes") || !Has("1"))
    text_.Fail("this is no model: the first line must be \"bes 1\"");
  while (text_.NextStatement()) Statement();
  if (!open_.empty()) text_.Fail("node \"%s\" has no end", Nod()->dev_name);
  if (!text_.Failed()) FinishTree(root_, false);
  return text_.Failed() ? nullptr : std::exchange(root_, nullptr);
}

void c_ModelReader::Statement() {
  const std::string_view word = text_.Word();
  if (word == "node") return Node();
  for (const s_Statement& s : statements) {
    if (word != s.word) continue;
    if (s.in_node != !open_.empty())
      return text_.Fail(s.in_node ? "\"%s\" belongs into a node" : "\"%s\" belongs outside of nodes", s.word);
    (this->*s.read)();
    // Each method takes just the words it knows, so leftovers are found here.
    if (text_.More()) text_.Fail("\"%s\" is one word too many", std::string(text_.Word()));
    if (!open_.empty()) {
      // Pays only for faces added since the last line: a second box brings the count from 12 to
      // 24, which costs 12 * 150 = 1800 bytes. After an end line Top is the parent, with nothing
      // new to pay.
      const u32 faces = Top().mesh.FaceCount();
      TakeRoom(u64{faces - std::exchange(Top().faces_paid, faces)} * BYTES_OF_FACE);
    }
    return;
  }
  c_Nearest nearest(word);
  for (const s_Statement& s : statements) nearest.Look(s.word);
  text_.Fail("unknown word \"%s\"%s", std::string(word), nearest.Question());
}

// A short line can stand for a hundred faces.
void c_ModelReader::TakeRoom(u64 bytes) {
  // Stops at the largest u32 instead of wrapping round. Only the models of user maps draw on the
  // room below.
  model_->bytes_each += static_cast<u32>(std::min<u64>(bytes, UINT32_MAX - model_->bytes_each));
  if (foreign_ && bytes && !model_->room.Take(bytes)) text_.Fail("the user map's models are too large");
}

bool c_ModelReader::Has(std::string_view word) { return text_.Take(word); }

c_Vector3 c_ModelReader::CentreIfGiven() { return text_.More() ? text_.Vector() : c_Vector3(); }

// Made at the first line that needs it, so extra stays null for a node without such lines. The
// model owns it; the node only points to it.
s_BES_NodExtra& c_ModelReader::Extra() {
  if (!Nod()->extra) {
    model_->extras.push_back(std::make_unique<s_BES_NodExtra>());
    Nod()->extra = model_->extras.back().get();
  }
  return *const_cast<s_BES_NodExtra*>(Nod()->extra);  // ours until the model is complete
}

// ---- statements of the file ----

void c_ModelReader::Skip() {  // what only lists of files show
  while (text_.More()) text_.Word();
}

void c_ModelReader::Camera() {
  s_ModelCamera& made = cameras.emplace_back();
  made.name = text_.Word();
  made.camera.pos = text_.Vector();
  made.camera.dir = text_.Vector();
  if (!(made.camera.dir.Length2() > 0)) return text_.Fail("the camera looks nowhere");
  made.camera.dir.Normalize();
  made.camera.fov = text_.Number() * DEGREE;
}

void c_ModelReader::Skeleton() {
  const std::string path(text_.Word());
  if (model_->iske) return text_.Fail("a model has one skeleton");
  // Without the load flag the line is still read, but nothing is loaded.
  if (skeleton_ && !text_.Failed()) model_->iske = PLT_SKE_LoadForModel(path.c_str());
}

void c_ModelReader::Material() {
  const u64 number = text_.Whole(0xFFFFFFFF);
  const std::string texture(text_.Word());
  s_Surface made{nullptr, default_surface_};
  if (text_.More()) made.surface = MODEL_FindSurface(text_.Word());
  if (text_.Failed()) return;
  model_->materials.push_back(std::make_unique<s_I3D_Material>());
  made.look = model_->materials.back().get();
  if (I3D_driver && !texture.empty()) {
    // A reference into the list, so that the picture put in place of a missing texture is also
    // given back with the model.
    u32& loaded = model_->textures.emplace_back(I3D_driver->LoadTexture(texture.c_str()));
    if (!loaded) {
      LG(LOG_ERROR, "%s.bes(%u): there is no texture %s", model_->path, text_.Line(), texture);
      loaded = I3D_driver->LoadTexture(I3D_MISSING_PICTURE);
    }
    made.look->tex[0] = loaded;
  }
  if (!surfaces_.emplace(number, made).second) text_.Fail("there are two materials %u", number);
}

// ---- nodes ----

static const s_Kind* FindKind(std::string_view word) {
  for (const s_Kind& kind : KINDS)
    if (kind.word == word) return &kind;
  return nullptr;
}

void c_ModelReader::Node() {
  s_Kind kind{"", 0, 0};
  // A kind comes as a word or as a number. Numbers must lie from 1 to NK_CONSTRAINT or from
  // NK_USER up.
  if (text_.NumberFollows()) {
    kind.kind = static_cast<u32>(text_.Whole(0xFFFF));
    if (!kind.kind || (kind.kind > NK_CONSTRAINT && kind.kind < NK_USER)) text_.Fail("there is no such kind of node");
  } else {
    const std::string_view word = text_.Word();
    if (const s_Kind* known = FindKind(word)) {
      kind = *known;
    } else {
      c_Nearest nearest(word);
      for (const s_Kind& each : KINDS) nearest.Look(each.word);
      text_.Fail("there is no kind of node \"%s\"%s", std::string(word), nearest.Question());
    }
  }
  const std::string name(text_.Word());
  if (open_.size() >= DEEPEST) text_.Fail("nodes lie too deep in each other");
  // No node exists yet, so an error up to here leaves nothing to release.
  if (text_.Failed()) return;

  TakeRoom(BYTES_OF_NODE);
  auto* nod = new s_NOD;
  nod->kind = kind.kind;
  nod->flags = kind.flags;
  nod->model_root = root_;
  NOD_SetName(nod, name.c_str());
  // Hung into the tree first: from here on the destructor reaches the node after an error. This
  // also makes the placement and sets the parent, which ReadPlace uses.
  HangBelow(nod);
  ReadPlace(nod, name);
  if (nod->kind == NK_DUMMY) nod->radius = DUMMY_RADIUS;
  if (!text_.Failed()) NOD_CreateData(nod, 0);

  // Opened only now, because HangBelow takes Nod() for the parent.
  open_.emplace_back();
  Top().nod = nod;
  Top().mesh.look = model_->materials.front().get();
  Top().mesh.surface = default_surface_;
}

void c_ModelReader::HangBelow(s_NOD* nod) {
  const bool lod = nod->flags & NF_LOD_MEMBER;
  s_NOD* parent = open_.empty() ? root_ : Nod();
  nod->pos = new c_POS;
  // A level of detail is placed relative to its object here, even if it hangs below another level;
  // LinkPlacement converts that at the end.
  nod->pos->Init(parent->pos, 0);
  if (nod->flags & (NF_STAGE | NF_LOD_MEMBER) && parent->kind != NK_OBJECT)
    text_.Fail("stages and levels of detail belong into an object");
  if (nod->kind == NK_OBJECT && !lod && parent->flags & (NF_STAGE | NF_LOD_MEMBER))
    text_.Fail("objects inside of a stage or a level of detail would never be shown");
  if (nod->flags & NF_STAGE) nod->dstr_owner = parent;
  if (!lod || open_.empty()) {
    nod->parent = parent;
    parent->children.push_back(nod);
    return;
  }
  // Each level hangs as the first child below the one before.
  s_NOD* before = Top().last_lod ? Top().last_lod : parent;
  // Levels A, B and C of an object make a chain: A is the first child of the object, B of A and C
  // of B.
  nod->parent = before;
  before->children.insert(before->children.begin(), nod);
  Top().last_lod = nod;
  Top().lod_count++;
}

void c_ModelReader::ReadPlace(s_NOD* nod, const std::string& name) {
  bool has_id = false;
  while (text_.More() && !text_.Failed()) {
    if (Has("id")) {
      has_id = true;
      nod->id = text_.Whole(~u64{0});
      // An id of 0 may repeat: it is not entered in ids_, and since it was given, GiveId is not
      // called either.
      if (nod->id && !ids_.insert(nod->id).second) text_.Fail("two nodes have this id");
    } else if (Has("at")) {
      nod->pos->SetPos(text_.Vector());
    } else if (Has("rot")) {
      nod->pos->SetRot(text_.Vector() * DEGREE);
    } else if (Has("scale")) {
      const c_Vector3 s = text_.Vector();
      nod->pos->SetScale(s.x, s.y, s.z);
    } else {
      text_.Unexpected();
    }
  }
  if (!has_id && nod->kind != NK_CONSTRAINT) GiveId(nod, name);  // constraints are named by whoever loads the model
}

// Names repeat; then the whole path decides, and for equal neighbours their order.
void c_ModelReader::GiveId(s_NOD* nod, const std::string& name) {
  // The first node of a name gets the hash of the name alone, so ids depend on the order in the
  // file. If the second and third box both lie below hall, they become hall\box and hall\box#2.
  // The root is left out, so the file's name has no influence.
  nod->id = COM_HashString(name.c_str());
  if (ids_.insert(nod->id).second) return;
  std::string path = name;
  for (const s_NOD* above = nod->parent; above && above != root_; above = above->parent)
    path = above->dev_name + ("\\" + path);
  for (u32 copy = 1;; copy++) {
    nod->id = COM_HashString((copy == 1 ? path : FMT_Text("%s#%u", path, copy)).c_str());
    if (ids_.insert(nod->id).second) return;
  }
}

// The order matters: FinishObject needs the mesh that FinishMesh makes, and FinishBody needs its
// hit faces too. They work on the top of open_, so the node is popped last, also after an error.
void c_ModelReader::End() {
  FinishMesh();
  if (!text_.Failed()) FinishObject();
  if (!text_.Failed()) FinishBody();
  if (!text_.Failed()) FinishFragments();
  open_.pop_back();
}

// ---- lines of a node ----

void c_ModelReader::Use() {
  const auto it = surfaces_.find(text_.Whole(0xFFFFFFFF));
  if (text_.Failed()) return;
  if (it == surfaces_.end()) return text_.Fail("there is no such material");
  // Sets both parts, so a mat line that shall change the surface has to come after the use line.
  Top().mesh.look = it->second.look;
  Top().mesh.surface = it->second.surface;
}

void c_ModelReader::Surface() {
  const std::string_view code = text_.Word();
  if (code.empty() || code.size() > 2) return text_.Fail("a collision material has two letters");
  Top().mesh.surface = MODEL_FindSurface(code);
}

void c_ModelReader::Box() {
  const c_Vector3 size = text_.Vector();
  Top().mesh.Box(size, CentreIfGiven());
}

void c_ModelReader::Plane() {
  // Read into locals first, because a call may evaluate its arguments in any order, and the words
  // must be taken in theirs.
  const float width = text_.Number(), depth = text_.Number();
  Top().mesh.Plane(width, depth, CentreIfGiven());
}

void c_ModelReader::Ball() {
  const float radius = text_.Number();
  Top().mesh.Ball(radius, CentreIfGiven());
}

void c_ModelReader::Vertex() {
  s_ModelVertex v;
  v.pos = text_.Vector();
  if (text_.More()) {
    v.u = text_.Number();
    v.v = text_.Number();
  }
  Top().mesh.Vertex(v);
}

void c_ModelReader::Face() {
  // The fourth corner is taken only when a word is left; a fifth is reported by Statement.
  u64 corner[4];
  u32 count = 0;
  while (count < 4 && (count < 3 || text_.More())) corner[count++] = text_.Whole(0xFFFFFFFF);
  if (!text_.Failed() && !Top().mesh.Face(corner, count)) text_.Fail("a corner of the face has no \"v\" line");
}

void c_ModelReader::Flags() {
  while (text_.More() && !text_.Failed()) {
    const auto name =
        std::find_if(std::begin(FLAG_NAMES), std::end(FLAG_NAMES), [this](const s_FlagName& n) { return Has(n.word); });
    const u32 flags = name != std::end(FLAG_NAMES) ? name->flag : static_cast<u32>(text_.Whole(0xFFFFFFFF));
    Nod()->flags |= flags & ~NF_ENTITY;  // the scene decides what is the root of an entity
  }
}

void c_ModelReader::ObjectFlags() { Top().object_flags |= static_cast<u32>(text_.Whole(0xFFFFFFFF)); }

void c_ModelReader::Clip() {
  const float distance = text_.Number();
  // Kept squared: 50 becomes 2500.
  Nod()->clip2 = distance * distance;
}

void c_ModelReader::Script() { Nod()->text = text_.Word(); }

void c_ModelReader::Radius() { Nod()->radius = text_.Number(); }

void c_ModelReader::Light() {
  if (Nod()->kind != NK_LIGHT) return text_.Fail("this node is no light");
  auto* light = static_cast<s_lig_light*>(Nod()->data);
  light->colour = text_.Vector();
  light->radius = text_.Number();
}

void c_ModelReader::Prop() {
  std::string key(text_.Word()), value(text_.Word());
  Extra().props.emplace_back(std::move(key), std::move(value));
}

void c_ModelReader::Lods() {
  if (Nod()->kind != NK_OBJECT && Nod()->kind != NK_LOD) return text_.Fail("this node has no levels of detail");
  // inf is kept as 0, which FinishObject turns into the largest float for an object. At least one
  // value is needed.
  do Top().lods.push_back(Has("inf") ? 0 : text_.Number());
  while (text_.More() && !text_.Failed());
}

// Only keeps the object out of the level's collision; its hit faces are made all the same.
void c_ModelReader::NoCollision() { Top().collides = false; }

void c_ModelReader::Ladder() {
  s_BES_LadderDef& ladder = Extra().ladder;
  ladder.height = text_.Number();
  ladder.top_exit = Has("topexit");
  // 0 stands for no ladder, so it can't be given as a height; a barrier's width is treated alike.
  if (!(ladder.height > 0)) text_.Fail("a ladder needs a height");
}

void c_ModelReader::Barrier() {
  s_BES_BarrierDef& barrier = Extra().barrier;
  for (u32& type : barrier.type) type = static_cast<u32>(text_.Whole(0xFFFFFFFF));
  barrier.width = text_.Number();
  barrier.depth = text_.Number();
  if (!(barrier.width > 0)) text_.Fail("a barrier needs a width");
}

// ---- what is made of them ----

static u32 HitSets(u32 kind) {
  if (kind == NK_WALK_COLLISION) return CFACE_WALK;
  if (kind == NK_MISSILE_COLLISION) return CFACE_MISSILE;
  return CFACE_WALK | CFACE_MISSILE;
}

void c_ModelReader::FinishMesh() {
  s_NOD* nod = Nod();
  if (!Top().mesh.Empty()) {
    model_->meshes.push_back(Top().mesh.MakeMesh(nod->dev_name));
    nod->mesh = model_->meshes.back().get();
    nod->cfaces = Top().mesh.MakeHitFaces(HitSets(nod->kind));
    // A sphere around the node's origin that holds the mesh: a centre 3 away and a radius of 2
    // need 5. A larger value from a radius line stays.
    nod->radius = std::max(nod->radius, nod->mesh->centre.Length() + nod->mesh->radius);
  } else if (nod->kind == NK_LIGHT) {
    BES_NOD_LIG_Fill_nod_cface(nod);
  } else if (nod->kind == NK_DUMMY || nod->kind == NK_EVENT) {
    BES_NOD_DUM_Fill_nod_cface(nod, DUMMY_SIZE);
  }
}

void c_ModelReader::FinishObject() {
  const s_Open& top = Top();
  s_NOD* nod = top.nod;
  // An object counts itself as the first level: two lod nodes in it need three distances. A
  // lodnode has one level for each child.
  const size_t levels = nod->kind == NK_LOD ? nod->children.size() : top.lod_count + 1;
  if ((!top.lods.empty() || top.lod_count) && top.lods.size() != levels)
    return text_.Fail("\"%s\" has %u distances for %u levels of detail", nod->dev_name, top.lods.size(), levels);
  if (nod->kind == NK_LOD) {
    std::vector<float>& distances = static_cast<s_BES_LodNod*>(nod->data)->dist;
    distances = top.lods;
    distances.resize(levels);  // without a line each has no limit, until the editor gives it one
  }
  if (nod->kind != NK_OBJECT || nod->dev_name[0] == '&') return;
  // Level collision is for plain objects with a mesh. FinishTree takes it back when a node above
  // turns out to move.
  if (!(nod->flags & (NF_STAGE | NF_LOD_MEMBER)) && !nod->phs && top.collides && nod->mesh)
    nod->flags |= NF_LEVEL_COLLISION;

  auto* tpl = new I3D_obj;
  model_->objects.push_back(tpl);
  tpl->mesh = nod->mesh;
  tpl->flags = top.object_flags;
  if (nod->phs) tpl->flags |= I3D_OBJ_DYNAMIC;
  if (nod->flags & NF_LOD_MEMBER) tpl->kind = I3D_OBJ_MEMBER;
  if (!top.lods.empty()) {
    tpl->kind = I3D_OBJ_GROUPED;
    tpl->lod = I3D_CreateLod(static_cast<u32>(top.lods.size()));
    for (size_t i = 0; i < top.lods.size(); i++)
      tpl->lod->dist2[i] = top.lods[i] > 0 ? top.lods[i] * top.lods[i] : FLT_MAX;
  }
  nod->obj_tpl = tpl;
}

// Placements follow the tree. A lower level of detail is written in the frame of its object but hangs below the level
// before it.
static void LinkPlacement(s_NOD* nod) {
  if (nod->pos->parent == nod->parent->pos) return;
  // The place in the world is copied before the parent changes, then brought into the frame of the
  // new parent, so the node stays where it was. The new parent must be linked already; FinishTree
  // sees to that by going from the top down.
  const c_Matrix place = *nod->pos->GetWorldMatrixPtr();
  c_Matrix back, local;
  GAM_MAT_Inverse(*nod->parent->pos->GetWorldMatrixPtr(), &back);
  place.Mul(back, &local);
  nod->pos->SetParent(nod->parent->pos);
  BES_POS_FillMoveFromMatrix(nod->pos, &local);
}

// Now that all nodes are there: levels of detail, collision faces, constraints, and what is shown.
void c_ModelReader::FinishTree(s_NOD* nod, bool moves) {
  if (nod->parent) LinkPlacement(nod);
  // moves is handed down by value, so a body with mass marks itself and what is below it, but not
  // its neighbours.
  moves |= nod->phs && nod->phs->mass > 0;
  if (moves) nod->flags &= ~NF_LEVEL_COLLISION;  // the faces would stay behind as an invisible wall
  if (nod->kind == NK_CONSTRAINT) FinishConstraint(nod);
  // A stage starts without an object, and so does a level whose parent has none, which carries on
  // down the chain.
  const bool sleeps = nod->flags & NF_STAGE || (nod->flags & NF_LOD_MEMBER && !nod->parent->obj);
  if (!sleeps) nod->obj = BES_CreateI3DObject_Instance(nod->obj_tpl, nod);
  for (s_NOD* child : nod->children) FinishTree(child, moves);
  // Comes last because the levels are children and get their objects in the loop above.
  NOD_LinkLods(nod);
}
