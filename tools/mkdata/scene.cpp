// Scenes (.scene): one line for each thing of a level. data/levels/README.md explains them all.
#include "tools/mkdata/scene.h"

#include <algorithm>
#include <filesystem>

#include "base/nearest.h"
#include "base/random.h"
#include "engine/files/folder_cache.h"
#include "game/scene/file/node_chunks.h"
#include "game/scene/file/scene_file.h"
#include "game/scene/node_kinds.h"
#include "game/scene/special_objects.h"
#include "tools/mkdata/lines.h"

namespace {

// RING_WALK has to stay zero: AddRing takes a kind other than zero for a hole when it chooses
// which way the ring is moved.
enum : u32 { RING_WALK, RING_HOLE, RING_GATE };

// The content is written to a buffer of its own first and then joined to the entity's chunks under
// its tag, so `fill` has only the content to write.
template <class F>
void AddChunk(s_SceneEntity* to, u32 tag, F fill) {
  s_ByteWriter chunk;
  fill(chunk);
  SCO_AddChunk(&to->chunks, tag, chunk);
}
void AddWord(s_SceneEntity* to, u32 tag, u32 word) {
  AddChunk(to, tag, [&](s_ByteWriter& out) { out.U32(word); });
}

// Builds the scene in one pass over the text: Read has ReadLines call Statement for the lines, and
// Statement gives each to the method that the table lists for its first word. Entities refer to
// each other by their index in scene_.entities, which only grows, so an index stays right. A
// reference got from Add is not used after the next Add, since the list may have moved by then.
// Rooms and waypoints must be declared above the lines that use them.
class c_SceneReader {
 public:
  explicit c_SceneReader(c_Making* making) : making_(*making) {
    // Two entities exist before the first line is read, so the first one from the text gets index
    // 2.
    scene_.entities.resize(2);
    scene_.entities[1].name = "World";
    scene_.entities[1].kind = NK_SECTOR;
  }

  bool Read() {
    if (!ReadLines(
            &making_, [this](c_ModelText* text) { Statement(text); }, true))
      return false;
    // Waypoints can be written only after the last line, because any later "path" may still give
    // them links.
    AddWaypoints();
    if (scene_.level.empty()) return making_.Fail("there is no \"scene\" line");
    // The name goes in as a copy because the call writes its result into the same string.
    const std::string why = FS_FromHostName(std::string(scene_.level), &scene_.level);
    return why.empty() || making_.Fail(why);
  }
  const s_Scene& Scene() const { return scene_; }

 private:
  using t_Statement = void (c_SceneReader::*)(const std::string& name);
  struct s_Statement {
    const char* word;
    t_Statement read;
    const char* form;  // of what follows the word
  };
  static const s_Statement statements[];
  // A waypoint's data waits here until the text is read; `entity` is the index of the node that
  // gets it as a chunk in AddWaypoints.
  struct s_Way {
    u32 entity = 0;
    s_SCO_Waypoint stored;
  };

  void Statement(c_ModelText* text);

  // The new entity's index is the size of the list before this call, so methods that need the
  // index read the size first.
  s_SceneEntity& Add(const std::string& name, u32 kind) {
    s_SceneEntity& made = scene_.entities.emplace_back();
    made.name = name;
    made.kind = kind;
    return made;
  }

  s_SceneEntity& AddMarker(const std::string& name, const std::string& model) {
    s_SceneEntity& made = Add(name, NK_MODEL);
    made.model = "dev\\editor\\" + model + ".bes";
    // "flags" on the line is joined to this with |=, so a marker stays a special object whatever
    // the text adds.
    made.flags = NF_SPECIAL_OBJECT;
    return made;
  }

  // "at X Y Z", "rotz A", "rot X Y Z", "scale S", "text T", "flags N", in any order; others are the caller's.
  template <class F>
  void Rest(s_SceneEntity* e, F other) {
    // The common words are tried first, so `other` sees only what they left. It has to return true
    // just when it took something; false makes the word an error. A failed line ends the loop even
    // if words are left.
    while (text_->More() && !text_->Failed()) {
      if (text_->Take("at"))
        e->place.position = text_->Vector();
      else if (text_->Take("rotz"))
        e->place.rotation = {0, 0, text_->Number() * DEGREE};
      else if (text_->Take("rot"))
        e->place.rotation = text_->Vector() * DEGREE;
      else if (text_->Take("scale"))
        e->place.scale = c_Vector3(1, 1, 1) * text_->Number();
      else if (text_->Take("text"))
        e->text = text_->Word();
      else if (text_->Take("flags"))
        e->flags |= static_cast<u32>(text_->Whole(0xFFFFFFFF));
      else if (!other())
        text_->Unexpected();
    }
  }
  void Rest(s_SceneEntity* e) {
    Rest(e, [] { return false; });
  }
  // What the game has no letters for is told with the names that lead nowhere.
  static std::string AsFile(const std::string& written) {
    std::string name;
    return FS_FromHostName(written, &name).empty() ? name : written;
  }
  // Uses the level name, so the "scene" line has to stand above the lines that name scripts.
  std::string OwnScripts() const { return making_.Folder() + "data/" + scene_.level + "/scripts/"; }

  // A script of the level's own goes before one of that name for all levels.
  bool IsForAllLevels(const std::string& script) const {
    const auto exists = [&](const std::string& folder) {
      return std::filesystem::exists(making_.root + "/" + folder + script + ".c");
    };
    // A script that is in neither folder counts as the level's own, so the path made from it
    // points to the level's folder.
    return !exists(OwnScripts()) && exists("scripts/");
  }

  // Meant as the `other` of Rest: false leaves both the text and `script` as they were, and a
  // second "script" on the line replaces the first.
  bool TakeScript(std::string* script) {
    if (!text_->Take("script")) return false;
    *script = text_->Word();
    return true;
  }

  // ---- the scene itself ----

  void Level(const std::string& name) { scene_.level = name; }

  // Statement has already taken the first word after the keyword, so X comes as a string and the
  // rest is read from the text. Free gets its X0 in the same way.
  void View(const std::string& x) {
    FMT_ReadFloat(x.c_str(), &scene_.camera.x);
    scene_.camera.y = text_->Number();
    scene_.camera.z = text_->Number();
    // The text counts to the right and upwards, the file the other way round.
    scene_.yaw = -text_->Number() * DEGREE;
    scene_.pitch = -text_->Number() * DEGREE;
  }

  void Sun(const std::string& word) {
    if (word != "from") text_->Fail("the form is: sun from X Y Z colour R G B shade R G B");
    // The line says where the sun stands, the scene stores which way its light goes: "from 0 0 1"
    // becomes 0 0 -1.
    scene_.sun_dir = -text_->Vector();
    // A zero vector has no direction. Written as "not greater", the test turns down a NaN length
    // as well.
    if (!(scene_.sun_dir.Length2() > 0)) text_->Fail("the sun stands nowhere");
    scene_.sun_dir.Normalize();
    // Each is tried once and in this order, so with "shade" written first "colour" would stay
    // unread.
    if (text_->Take("colour")) scene_.sun = text_->Vector();
    if (text_->Take("shade")) scene_.ambient = text_->Vector();
  }

  void Fog(const std::string& colour) {
    scene_.fog = 1;
    scene_.fog_colour = static_cast<u32>(strtoul(colour.c_str(), nullptr, 16));
    scene_.fog_near = text_->Number();
    scene_.fog_far = text_->Number();
    // The view ends where the fog is full, so FAR sets both.
    scene_.view = scene_.fog_far;
  }

  void Water(const std::string& code) {
    // The two characters are packed into one number, the first in the low byte. A code of one
    // letter gets '-' as its second: "A" becomes 0x2D41.
    const u32 second = code.size() > 1 ? static_cast<u8>(code[1]) : '-';
    scene_.waters.push_back(static_cast<u8>(code[0]) | second << 8);
  }

  void Group(const std::string& number) {
    s_SceneGroup group{static_cast<u32>(atoi(number.c_str())), std::string(text_->Word()), 0};
    group.colour = static_cast<u32>(strtoul(std::string(text_->Word()).c_str(), nullptr, 16));
    scene_.groups.push_back(group);
  }

  // ---- things ----

  std::string ModelFile() {
    // "tree" and "tree.bes" give the same file.
    const std::string path = AsFile(std::string(text_->Word()));
    return path.ends_with(".bes") ? path : path + ".bes";
  }

  void Model(const std::string& name) {
    s_SceneEntity& e = Add(name, NK_MODEL);
    e.model = ModelFile();
    Rest(&e, [&] {
      if (text_->Take("indoors")) {
        e.interiors.push_back({std::string(text_->Word()), text_->Vector()});
        return true;
      }
      if (text_->Take("script")) {
        const std::string script(text_->Word());
        // A script for all levels keeps its bare name, one of the level's own gets "CurLev:" in
        // front. It lies in the same field as "text", so of the two the later on the line counts.
        e.text = AsFile(IsForAllLevels(script) ? script : "CurLev:" + script);
        return true;
      }
      if (!text_->Take("item")) return false;
      e.flags |= NF_VARIANT;
      const u32 type = static_cast<u32>(text_->Whole(255));
      AddWord(&e, CH_VARIANT, type);
      return true;
    });
  }

  void Empty(const std::string& name) {  // a node that others are hung below while the game runs
    s_SceneEntity& e = Add(name, NK_MODEL);
    e.model = "emptyBES";
    Rest(&e);
  }

  void Player(const std::string& name) {
    s_SceneEntity& e = Add(name, UDK_PLAYER);
    std::string script;
    Rest(&e, [&] { return TakeScript(&script); });
    script = AsFile(script);
    AddWord(&e, CH_PLAYER, s_GAM_PlayerNod().value);
    // The length comes first and then the characters. The chunk is added even when the line names
    // no script.
    AddChunk(&e, CH_PLAYER_SCRIPT, [&](s_ByteWriter& out) {
      out.U32(static_cast<u32>(script.size()));
      out.Block(script.data(), script.size());
    });
  }

  void Light(const std::string& name) {
    s_SceneEntity& e = Add(name, NK_LIGHT);
    s_lig_light light;
    light.colour = text_->Vector();
    light.radius = text_->Number();
    light.direction = {0, 0, -1};
    Rest(&e);
    AddChunk(&e, CH_LIGHT, [&](s_ByteWriter& out) {
      out.U32(0);  // no spotlight
      LayoutLight(out, light);
    });
    AddWord(&e, CH_LIGHT_SECTORS, 0);
  }

  void Sound(const std::string& name) {
    s_SceneEntity& e = Add(name, NK_EVENT);
    s_BES_Event event;
    event.type = EV_SOUND;
    event.sound = static_cast<i32>(text_->Whole(0x7FFFFFFF));
    Rest(&e, [&] {
      if (!text_->Take("every")) return false;
      event.least_pause = text_->Number();
      event.more_pause = text_->Number();
      return true;
    });
    AddChunk(&e, CH_EVENT, [&](s_ByteWriter& out) { LayoutEvent(out, event); });
  }

  void Area(const std::string& name) {  // a box that scripts ask for
    s_SceneEntity& e = Add(name, NK_SCRIPT_HELPER);
    const c_Vector3 size = text_->Vector();
    // The text gives whole edges, the box is kept as halves: "4 6 2" becomes 2, 3 and 1, with a
    // radius of half the diagonal, about 3.74.
    s_BES_ScrHelper helper{size.Length() / 2, {size.x / 2, size.y / 2, size.z / 2}, SH_BOX, ""};
    // A reference into `helper`, so what Rest reads and what is put together below lands in the
    // chunk without another copy.
    std::string& script = helper.script;
    Rest(&e, [&] { return TakeScript(&script); });
    // A name with a backslash is taken as a path and kept as written. A bare "door" becomes
    // "scripts\door.c" if it is for all levels, or else the path in the level's own folder.
    if (!script.empty() && script.find('\\') == script.npos) {  // as people name them
      script = (IsForAllLevels(script) ? "scripts/" : OwnScripts()) + script + ".c";
      std::replace(script.begin(), script.end(), '/', '\\');
    }
    script = AsFile(script);
    AddChunk(&e, CH_SCRIPT_HELPER, [&](s_ByteWriter& out) { LayoutHelper(out, helper); });
  }

  // "rain NAME SPACING": it falls from the square around its place, as wide as its scale.
  void Rain(const std::string& name) {
    s_SceneEntity& e = AddMarker(name, "rain");
    const float spacing = text_->Number();
    Rest(&e);
    s_ED_SpecialObjData data{.type = ED_SOT_RAIN};
    data.rain = {{10, spacing, 6, 0.1f, 0.02f, 12, 1, 0.6f, 0.006f}, {210, 220, 230, 160}};
    ED_SpecialObj_AddChunk(data, &e.chunks);
  }

  void Dummy(const std::string& name) { Rest(&Add(name, NK_DUMMY)); }
  void North(const std::string& name) { Rest(&Add(name, UDK_NORTHSTAR)); }

  void Respawn(const std::string& name) {
    s_SceneEntity& e = Add(name, UDK_RESPAWN_POINT);
    const u32 group = static_cast<u32>(text_->Whole(0xFFFF));
    Rest(&e);
    AddWord(&e, CH_RESPAWN_POINT, group);
  }

  void Camera(const std::string& name) {  // switched on: spectators begin at the first
    s_SceneEntity& e = Add(name, UDK_SPECTATOR_CAMERA);
    // Only the first letter of the word is kept.
    const s_GAM_CameraNod camera{static_cast<u8>(std::string(text_->Word())[0]), 1};
    Rest(&e);
    AddChunk(&e, CH_CAMERA, [&](s_ByteWriter& out) { LayoutCamera(out, camera); });
  }

  void Helper(const std::string& name) {  // group and key of dev\editor\mp_helpers.ini, counted from 1
    s_SceneEntity& e = Add(name, UDK_MP_HELPER);
    s_GAM_MpHelperNod helper;
    helper.group = static_cast<i32>(text_->Whole(1000));
    helper.key = static_cast<i32>(text_->Whole(1000));
    Rest(&e);
    AddChunk(&e, CH_MP_HELPER, [&](s_ByteWriter& out) { LayoutMpHelper(out, helper); });
  }

  // ---- how rooms sound; the game fills in what the presets say ----

  // "room NAME PRESET [outdoors]": the outdoors is whatever lies in no other.
  void Room(const std::string& name) {
    s_SceneEntity& e = AddMarker(name, "sndsector");
    s_ED_SpecialObjData data{.type = ED_SOT_SOUND_SECTOR};
    data.sector.preset_id = static_cast<i32>(text_->Whole(0xFFFF));
    // Looked for right after the preset and before "at", so the words have to come in that order.
    data.sector.sector_switch = text_->Take("outdoors");
    data.sector.inside = !data.sector.sector_switch;
    // Only a position is read, no turn or scale. AddToRoom relies on this: it makes places
    // relative to the room by subtracting the position alone.
    e.place.position = text_->Take("at") ? text_->Vector() : c_Vector3();
    ED_SpecialObj_AddChunk(data, &e.chunks);
    // The marker was added last, so its index is the size less one. A second room of the same name
    // takes over the lines below it.
    rooms_[name] = static_cast<u32>(scene_.entities.size()) - 1;
  }

  // Takes a place in the level and stores it relative to the room: with the room at 10 0 0, a
  // thing at 12 3 0 is kept at 2 3 0. Without such a room the line fails, but a marker is still
  // added, so callers have something to fill.
  s_SceneEntity& AddToRoom(const std::string& room, const std::string& name, const char* model, s_POS_Transform place) {
    if (const auto found = rooms_.find(room); found == rooms_.end()) {
      text_->Fail("there is no room \"%s\" above", room);
    } else {
      // The index of the marker that AddMarker makes below; nothing else may be added in between.
      scene_.entities[found->second].inside.push_back(static_cast<u32>(scene_.entities.size()));
      place.position -= scene_.entities[found->second].place.position;
    }
    s_SceneEntity& e = AddMarker(name, model);
    e.place = place;
    e.hangs = true;
    return e;
  }

  // Reads the rest of the line into an entity that is thrown away, so only the place is used. The
  // size is set last and wins over a "scale" on the line.
  s_POS_Transform PlaceOfSize(const c_Vector3& scale) {
    s_SceneEntity read;
    Rest(&read);
    read.place.scale = scale;
    return read.place;
  }

  // "opening NAME FROM TO PRESET WIDTH HEIGHT": unturned, it leads northwards. Each of the two rooms gets its half.
  void Opening(const std::string& name) {
    // Words in braces are read from left to right, so FROM comes before TO.
    const std::string rooms[2] = {std::string(text_->Word()), std::string(text_->Word())};
    s_ED_SpecialObjData data{.type = ED_SOT_SOUND_PORTAL};
    data.portal.preset_id = static_cast<i32>(text_->Whole(0xFFFF));
    const float width = text_->Number(), height = text_->Number();
    s_POS_Transform place = PlaceOfSize({width, 1, height});
    for (const std::string& room : rooms) {
      // The turns add up: with "rotz 0" the first room's marker gets half a turn and the second a
      // whole one, so the two stand back to back in one place.
      place.rotation.z += PI;  // a marker's back faces out of its room
      ED_SpecialObj_AddChunk(data, &AddToRoom(room, name + "_" + room, "sndportal", place).chunks);
    }
  }

  // "points ROOM Z X Y X Y ...": a place sounds like the room of the nearest point.
  void Points(const std::string& room) {
    s_POS_Transform place;
    place.position.z = text_->Number();
    while (text_->More() && !text_->Failed()) {
      place.position.x = text_->Number();
      place.position.y = text_->Number();
      // The count runs on over all "points" lines, so two lines for one room do not repeat a name.
      // AddToRoom gets a copy of `place`; otherwise the room's position would be subtracted again
      // for each point.
      s_SceneEntity& point = AddToRoom(room, room + "_point" + std::to_string(++points_), "snddummy", place);
      ED_SpecialObj_AddChunk({.type = ED_SOT_SOUND_DUMMY}, &point.chunks);
    }
  }

  // "bubble NAME ROOM RADIUS": all within belongs to the room, whatever point is nearest.
  void Bubble(const std::string& name) {
    const std::string room(text_->Word());
    const float radius = text_->Number();
    s_SceneEntity& bubble = AddToRoom(room, name, "sndincluder", PlaceOfSize({radius, radius, radius}));
    ED_SpecialObj_AddChunk({.type = ED_SOT_SOUND_INCLUDER}, &bubble.chunks);
  }

  // "muffler NAME ROOM SX SY SZ SHARE": a box that lets this share of the sound between rooms through.
  void Muffler(const std::string& name) {
    const std::string room(text_->Word());
    const c_Vector3 size = text_->Vector();
    // The share has to be read before PlaceOfSize, which takes all that is left of the line.
    const s_ED_SpecialObjData data{.type = ED_SOT_SOUND_OCCLUDER, .occluder_factor = text_->Number()};
    // The edges are halved for the scale: "4 2 3" becomes 2 1 1.5.
    ED_SpecialObj_AddChunk(data, &AddToRoom(room, name, "sndocluder", PlaceOfSize(size * 0.5f)).chunks);
  }

  // ---- waypoints ----

  void Waypoint(const std::string& name) {
    // Taken before Add, while the size is still the index that the new node will get.
    const u32 entity = static_cast<u32>(scene_.entities.size());
    s_SceneEntity& e = Add(name, NK_WAYPOINT);
    s_Way way;
    way.entity = entity;
    Rest(&e, [&] {
      if (text_->Take("circle")) {
        way.stored.flags |= WPF_CIRCLE;
        way.stored.radius = text_->Number();
        return true;
      }
      if (text_->Take("prone")) {
        way.stored.flags |= WPF_PRONE_ONLY;
        return true;
      }
      if (!text_->Take("crouch")) return false;
      way.stored.flags |= WPF_CROUCH_ONLY;
      return true;
    });
    ways_.push_back(way);
  }

  // Answers the place in ways_, not the entity. Of two with one name the first is found. The ends
  // that AddLine makes are in the list too, so "path" can lead on from the sides of a cover called
  // "wall" by "wall_fronta".
  int FindWay(const std::string& name) {
    for (size_t i = 0; i < ways_.size(); i++)
      if (scene_.entities[ways_[i].entity].name == name) return static_cast<int>(i);
    text_->Fail("there is no waypoint \"%s\" above", name);
    return -1;
  }

  void Path(const std::string& first) {  // from one waypoint to the next, both ways
    // An unknown first name fails the line, so the loop does not start and Link never gets -1.
    // "path a b c" joins a with b and b with c, each in both directions.
    for (int from = FindWay(first); text_->More() && !text_->Failed();) {
      const int to = FindWay(std::string(text_->Word()));
      if (to < 0) return;
      Link(from, to);
      Link(to, from);
      from = to;
    }
  }

  void Link(int from, int to) {
    std::vector<u16>& links = ways_[static_cast<size_t>(from)].stored.links;
    // Links hold numbers counted from 1: the waypoint at place 0 of ways_ is 1. AddWaypoints has
    // to give out the same numbers.
    const u16 number = static_cast<u16>(to + 1);
    // Tested before the limit, so a path that names a link again neither adds one nor fails on a
    // full waypoint.
    if (std::find(links.begin(), links.end(), number) != links.end()) return;
    if (links.size() == 6) return text_->Fail("a waypoint has at most 6 links");
    links.push_back(number);
  }

  void AddWaypoints() {
    // The ids follow the order of ways_, which is what Link's numbers stand for; sorting or
    // removing entries would turn the links to other waypoints.
    for (u16 id = 1; s_Way & way : ways_) {
      way.stored.id = id++;
      AddChunk(&scene_.entities[way.entity], CH_WAYPOINT, [&](s_ByteWriter& out) { LayoutWaypoint(out, way.stored); });
    }
  }

  // ---- what soldiers hide behind and look at ----

  s_SceneEntity& AddCorner(const std::string& name) {
    s_SceneEntity& e = AddMarker(name, "corner");
    ED_SpecialObj_AddChunk({.type = ED_SOT_CORNER}, &e.chunks);
    return e;
  }
  void Corner(const std::string& name) { Rest(&AddCorner(name)); }

  void AddLine(const std::string& name, const c_Vector3& from, const c_Vector3& to) {
    const int first = static_cast<int>(ways_.size());
    for (const c_Vector3& end : {from, to}) {
      // The entity's index is noted just before Add makes it; the two steps cannot change places.
      ways_.emplace_back().entity = static_cast<u32>(scene_.entities.size());
      Add(name + (end == from ? "a" : "b"), NK_WAYPOINT).place.position = end;
    }
    Link(first, first + 1);
    Link(first + 1, first);
  }

  // "cover NAME FILE WIDTH DEPTH [corners] [sides]": a model with its hole in the ground and its places to hide.
  void Cover(const std::string& name) {
    // Has to be more than the distance AddRing keeps around holes, 0.34, or the waypoints at the
    // sides would lie within the widened hole.
    constexpr float FROM_WALL = 0.55f;
    s_SceneEntity& e = Add(name, NK_MODEL);
    e.model = ModelFile();
    const float x = text_->Number() / 2, y = text_->Number() / 2;
    bool corners = false, sides = false;
    Rest(&e, [&] {
      const bool has_corners = text_->Take("corners"), has_sides = !has_corners && text_->Take("sides");
      corners |= has_corners;
      sides |= has_sides;
      return has_corners || has_sides;
    });
    // A copy, because the entities added below may move the list that `e` points into.
    const s_POS_Transform place = e.place;
    c_Matrix turn;
    GAM_MAT_RotationZ(&turn, place.rotation.z);
    const auto at = [&](float right, float ahead) {
      return place.position + GAM_MAT_TransformVector({right, ahead, 0}, turn);
    };
    // For a width of 4 and a depth of 2, unturned at 10 0 0, these are (8, -1), (8, 1), (12, 1)
    // and (12, -1).
    const std::vector<c_Vector3> outline{at(-x, -y), at(-x, y), at(x, y), at(x, -y)};  // clockwise, as corners turn
    // The outline goes in by value, so AddRing may reverse its own copy while this one stays
    // clockwise for the corners below.
    EndRing(name + "_hole", RING_HOLE, outline);
    for (u32 i = 0; corners && i < outline.size(); i++) {
      s_POS_Transform& corner = AddCorner(name + "_corner" + std::to_string(i + 1)).place;
      corner.position = outline[i];
      // Each corner is turned a quarter further than the one before: 0, 90, 180 and 270 degrees on
      // top of the model's own turn.
      corner.rotation.z = place.rotation.z + static_cast<float>(i) * 90 * DEGREE;
    }
    if (!sides) return;
    AddLine(name + "_front", at(-x, y + FROM_WALL), at(x, y + FROM_WALL));
    AddLine(name + "_back", at(-x, -y - FROM_WALL), at(x, -y - FROM_WALL));
  }

  // A ball of a marker that is neither turned nor scaled.
  static void PlaceBall(s_SceneEntity* marker, const char* name, const c_Vector3& centre, float radius) {
    s_POS_Transform place;
    // Centres are written as places in the level, while a part is placed relative to its marker.
    place.position = centre - marker->place.position;
    // The scale is the ball's width, so a radius of 3 gives 6.
    place.scale = c_Vector3(2, 2, 2) * radius;
    marker->parts.push_back({name, place});
  }

  // "interest NAME X Y Z RADIUS": idle soldiers within the radius look at it.
  void Interest(const std::string& name) {
    s_SceneEntity& e = AddMarker(name, "interest_point");
    e.place.position = text_->Vector();
    PlaceBall(&e, "Interest_array", e.place.position, text_->Number());
    ED_SpecialObj_AddChunk({.type = ED_SOT_INTEREST_POINT}, &e.chunks);
  }

  // "danger NAME X Y Z from X Y Z RADIUS until X Y Z RADIUS": watched from the first ball, settled in the second.
  void Danger(const std::string& name) {
    constexpr u32 BOTH_ARE_BALLS = ED_danger_areas[0].sphere_flag | ED_danger_areas[1].sphere_flag;
    s_SceneEntity& e = AddMarker(name, "expect_danger");
    e.place.position = text_->Vector();
    for (const auto& [word, ball] :
         {std::pair("from", ED_danger_areas[0].sphere), {"until", ED_danger_areas[1].sphere}}) {
      if (!text_->Take(word)) return text_->Fail("the form is: danger NAME X Y Z from X Y Z R until X Y Z R");
      // Read in a statement of its own: C++ leaves open which argument of a call is evaluated
      // first, and the centre stands before the radius in the text.
      const c_Vector3 centre = text_->Vector();
      PlaceBall(&e, ball, centre, text_->Number());
    }
    ED_SpecialObj_AddChunk({.type = ED_SOT_EXPECT_DANGER, .shape_flags = BOTH_ARE_BALLS}, &e.chunks);
  }

  // ---- where characters can walk ----

  void Walk(const std::string& name) { Ring(name, RING_WALK); }
  void Hole(const std::string& name) { Ring(name, RING_HOLE); }
  void Gate(const std::string& name) { Ring(name, RING_GATE); }  // a hole while a script says so

  // "slope NAME X Y Z ...": walkable, with a height for each corner; stairs, and the way up a ladder.
  void Slope(const std::string& name) {
    std::vector<c_Vector3> points;
    while (text_->More() && !text_->Failed()) points.push_back(text_->Vector());
    EndRing(name, RING_WALK, std::move(points));
  }

  void Ring(const std::string& name, u32 kind) {
    // One height serves for all corners; rings whose corners differ in height come from Slope.
    const float z = text_->Number();
    std::vector<c_Vector3> points;
    while (text_->More() && !text_->Failed()) {
      const float x = text_->Number(), y = text_->Number();
      points.push_back({x, y, z});
    }
    EndRing(name, kind, std::move(points));
  }

  void EndRing(const std::string& name, u32 kind, std::vector<c_Vector3> points) {
    // A line that failed halfway leaves corners that were never written, so no ring is made of
    // them.
    if (text_->Failed()) return;
    if (points.size() < 3) return text_->Fail("a ring has at least three corners");
    AddRing(name, kind, std::move(points));
  }

  // Sums over the edges as seen from above, ignoring z; the sign tells the direction. (0, 0), (2,
  // 0), (2, 2), (0, 2) runs counter-clockwise and gives 4, the same corners backwards give -4.
  static float Area(const std::vector<c_Vector3>& p) {
    float twice = 0;
    for (size_t i = 0, j = p.size() - 1; i < p.size(); j = i++) twice += p[j].x * p[i].y - p[i].x * p[j].y;
    return twice / 2;
  }

  // Two edges cross when the ends of each lie on different sides of the other. Heights play no
  // part, as only the z of the cross product is used.
  static bool Crosses(c_Vector3 a, c_Vector3 b, c_Vector3 c, c_Vector3 d) {
    const auto side = [](c_Vector3 p, c_Vector3 q, c_Vector3 r) { return (q - p).Cross(r - p).z > 0; };
    return side(a, b, c) != side(a, b, d) && side(c, d, a) != side(c, d, b);
  }

  // The ring as it will be when it keeps its distance from walls.
  static std::vector<c_Vector3> Moved(const std::vector<c_Vector3>& p, float inwards) {
    std::vector<c_Vector3> out;
    const size_t n = p.size();
    for (size_t i = 0; i < n; i++) {
      c_Vector3 before = p[i] - p[(i + n - 1) % n], after = p[(i + 1) % n] - p[i];
      // Without the heights the edges are unit vectors in the plane, so a sloping edge is moved by
      // the full distance too.
      before.z = 0;
      after.z = 0;
      before.Normalize();
      after.Normalize();
      // The normals to the left of both edges; they point inwards because AddRing has made the
      // ring counter-clockwise.
      const c_Vector3 a(-before.y, before.x, 0), b(-after.y, after.x, 0);
      const float cosine = 1 + a.Dot(b);
      // Puts the corner where the two moved edges meet. At corner (0, 0) of a square the normals
      // are (1, 0) and (0, 1), the divisor is 1, and 0.34 inwards leads to (0.34, 0.34). The lower
      // bound of 0.2 keeps a very sharp corner from flying far off.
      out.push_back(p[i] + (a + b) * (inwards / std::max(cosine, 0.2f)));
    }
    return out;
  }

  // Such a ring would end the start of the level.
  void CheckRing(const std::vector<c_Vector3>& p) {
    // Edges that share a corner are not compared: `j` starts two further on, and for the first
    // edge the last one is left out as well.
    for (size_t i = 0; i < p.size(); i++)
      for (size_t j = i + 2; j < p.size(); j++)
        if ((i || j + 1 < p.size()) && Crosses(p[i], p[(i + 1) % p.size()], p[j], p[(j + 1) % p.size()]))
          return text_->Fail("the ring crosses itself between corner %u and corner %u, with 0.34 m kept to walls",
                             i + 1, j + 1);
  }

  void AddRing(const std::string& name, u32 kind, std::vector<c_Vector3> points) {
    constexpr float KEPT = 0.34f;
    // Moved needs a counter-clockwise ring to know which side is inside, so the text may list
    // corners either way round.
    if (Area(points) < 0) std::reverse(points.begin(), points.end());
    CheckRing(points);
    // Walkable ground shrinks by the distance and a hole grows by it, so a ring that is fine as
    // drawn may still cross itself after that.
    CheckRing(Moved(points, kind ? -KEPT : KEPT));
    c_Vector3 middle;
    for (const c_Vector3& p : points) middle += p * (1.0f / static_cast<float>(points.size()));
    // The ring gets the next index and its corners those right after it: with 20 entities so far
    // the ring is 20 and the corners start at 21.
    const u32 first = static_cast<u32>(scene_.entities.size()) + 1, poly = first - 1;
    s_SceneEntity& ring = Add(name, UDK_AIA_POLY);
    ring.place.position = middle;
    s_AIA_PolyData data;
    data.kind = kind == RING_WALK ? AIA_WALKABLE : AIA_HOLE;
    data.flags = kind == RING_GATE ? AIA_POLY_BLOCKER : 0u;
    // These indexes are written before the corners exist, so the loop below has to add just the
    // corners, in the same order.
    for (u32 i = 0; i < points.size(); i++) data.vertices.push_back(first + i);
    AddChunk(&ring, CH_AIA_POLY, [&](s_ByteWriter& out) { LayoutPoly(out, data); });
    for (size_t i = 0; i < points.size(); i++) {
      scene_.entities[poly].inside.push_back(first + static_cast<u32>(i));
      s_SceneEntity& vertex = Add(name + "_" + std::to_string(i + 1), UDK_AIA_VERTEX);
      vertex.hangs = true;
      vertex.place.position = points[i] - middle;
      // Each corner names its ring, as the ring names its corners; the two have to agree.
      AddWord(&vertex, CH_AIA_VERTEX, poly);
    }
  }

  // ---- many of one kind ----

  // "seed NUMBER": what is scattered below stays where it is when the lines above change.
  void Seed(const std::string& number) { random_.state = static_cast<u32>(strtoul(number.c_str(), nullptr, 10)); }

  // "free X0 Y0 X1 Y1": nothing is scattered there.
  void Free(const std::string& x0) {
    // X0 Y0 has to be the lower corner, since IsFree looks for places above it and below X1 Y1. It
    // holds only for "scatter" lines further down.
    s_Rectangle r{};
    FMT_ReadFloat(x0.c_str(), &r.x0);
    r.y0 = text_->Number();
    r.x1 = text_->Number();
    r.y1 = text_->Number();
    free_.push_back(r);
  }

  // "scatter NAME MODEL COUNT X0 Y0 X1 Y1 [apart D] [scale LEAST MOST] [solid R] [up Z]"; solid ones are walked around.
  void Scatter(const std::string& name) {
    const std::string model = ModelFile();
    const u32 count = static_cast<u32>(text_->Whole(2000));
    const float x0 = text_->Number(), y0 = text_->Number(), x1 = text_->Number(), y1 = text_->Number();
    float apart = 1, least = 0.8f, most = 1.2f, solid = 0, up = 0;
    while (text_->More() && !text_->Failed()) {
      if (text_->Take("apart")) {
        apart = text_->Number();
      } else if (text_->Take("scale")) {
        least = text_->Number();
        most = text_->Number();
      } else if (text_->Take("solid")) {
        solid = text_->Number();
      } else if (text_->Take("up")) {
        up = text_->Number();
      } else {
        return text_->Unexpected();
      }
    }
    if (text_->Failed()) return;
    // `i` moves on only when a piece found room, `tries` with every attempt. A count of 10 gives
    // up after 300 attempts, so a crowded field ends with fewer pieces instead of running forever.
    for (u32 i = 0, tries = 0; i < count && tries < count * 30; tries++) {
      // The order of the draws matters: y comes before x, and swapping them would move all pieces
      // of an existing level.
      const float y = y0 + Chance() * (y1 - y0), x = x0 + Chance() * (x1 - x0);
      const c_Vector3 at(x, y, up);
      if (!IsFree(at, apart)) continue;
      scattered_.push_back({at, apart});
      const std::string own = name + std::to_string(++i);
      const float scale = least + Chance() * (most - least), turn = Chance() * TWO_PI;
      s_SceneEntity& e = Add(own, NK_MODEL);
      e.model = model;
      e.place.position = at;
      e.place.rotation.z = turn;
      e.place.scale = c_Vector3(1, 1, 1) * scale;
      if (solid > 0) {
        // The hole grows with the piece but does not turn with it: "solid 0.5" at a scale of 1.2
        // gives a square 1.2 wide.
        const float r = solid * scale;
        AddRing(
            own + "_hole", RING_HOLE,
            {at + c_Vector3(-r, -r, 0), at + c_Vector3(r, -r, 0), at + c_Vector3(r, r, 0), at + c_Vector3(-r, r, 0)});
      }
    }
  }

  // "border NAME FILE LENGTH X Y X Y ...": pieces of this length along a line around the level, their fronts inwards.
  void Border(const std::string& name) {
    constexpr float INTO_CORNER = 2.5f;  // so that nobody gets through between the ends of two sides
    const std::string model = ModelFile();
    const float length = text_->Number();
    std::vector<c_Vector3> line;
    while (text_->More() && !text_->Failed()) {
      const float x = text_->Number(), y = text_->Number();
      line.push_back({x, y, 0});
    }
    if (text_->Failed()) return;
    if (line.size() < 3 || !(length > 0)) return text_->Fail("a border has a length and at least three corners");
    // Counter-clockwise, the inside lies to the left of each side, which the turn of the pieces
    // below counts on.
    if (Area(line) < 0) std::reverse(line.begin(), line.end());
    // The line is closed if its last point is back at the first, to within 0.01.
    const bool closed = line.front().DistXY(line.back()) < 0.01f;
    for (size_t i = 1, number = 0; i < line.size(); i++) {
      c_Vector3 ahead = line[i] - line[i - 1];
      ahead.Normalize();
      ahead *= INTO_CORNER;
      // Sides reach past the corners they share. The two loose ends of an open line stay where
      // they were drawn.
      const c_Vector3 from = i == 1 && !closed ? line[i - 1] : line[i - 1] - ahead;
      const c_Vector3 to = i + 1 == line.size() && !closed ? line[i] : line[i] + ahead, way = to - from;
      // A side between two corners that is 20 long becomes 25; with pieces of 8 that rounds to 3.
      // A short side still gets one.
      const float pieces = std::max(1.0f, std::round(way.Length() / length));
      // Starting at a half puts each piece in the middle of its share: 0.5, 1.5 and 2.5 thirds of
      // the way.
      for (float n = 0.5f; n < pieces; n++) {
        s_SceneEntity& e = Add(name + std::to_string(++number), NK_MODEL);
        e.model = model;
        e.place.position = from + way * (n / pieces);
        // A side that runs east turns its pieces by 180 degrees, one that runs north by 90.
        e.place.rotation.z = std::atan2(way.y, -way.x);
        // Stretched along the side to leave no gaps: 3 pieces of 8 on 25 get about 1.04. The
        // height varies between 0.85 and 1.15.
        e.place.scale = {way.Length() / (pieces * length), 1, 0.85f + 0.3f * Chance()};
      }
    }
  }

  // A draw of 16384 gives 0.5. Each call moves the generator on, so a "border" changes what is
  // scattered below it unless a "seed" stands between them.
  float Chance() { return static_cast<float>(random_.Next()) / 32768.0f; }

  bool IsFree(c_Vector3 at, float apart) const {
    for (const s_Rectangle& r : free_)
      if (at.x > r.x0 && at.x < r.x1 && at.y > r.y0 && at.y < r.y1) return false;
    // Earlier "scatter" lines count too. The smaller of the two distances decides: a piece that
    // wants 3 may stand 1 away from one that wants 1.
    return std::none_of(scattered_.begin(), scattered_.end(),
                        [&](const s_Plant& p) { return p.at.DistXY(at) < std::min(apart, p.apart); });
  }

  struct s_Rectangle {
    float x0, y0, x1, y1;
  };
  struct s_Plant {
    c_Vector3 at;
    float apart;
  };

  c_Making& making_;
  // Set by Statement for each line and null before the first, so only methods that run within a
  // statement may use it.
  c_ModelText* text_ = nullptr;
  s_Scene scene_;
  std::vector<s_Way> ways_;           // waypoint 1 first
  std::map<std::string, u32> rooms_;  // their entities
  u32 points_ = 0;
  std::vector<s_Rectangle> free_;
  std::vector<s_Plant> scattered_;
  s_CRT_Rand random_;
};

// A new statement needs a row here and a method. The method is given the first word after the
// keyword and reads the rest from text_; the form is only shown in messages, so keep it in step
// with what the method reads.
const c_SceneReader::s_Statement c_SceneReader::statements[] = {
    {"scene", &c_SceneReader::Level, "NAME"},
    {"view", &c_SceneReader::View, "X Y Z HEADING PITCH"},
    {"sun", &c_SceneReader::Sun, "from X Y Z colour R G B shade R G B"},
    {"fog", &c_SceneReader::Fog, "RRGGBB NEAR FAR"},
    {"water", &c_SceneReader::Water, "CODE"},
    {"group", &c_SceneReader::Group, "NUMBER NAME RRGGBB"},
    {"model", &c_SceneReader::Model, "NAME FILE [at X Y Z] [rotz A] [scale S] [item N] [script SCRIPT]"},
    {"empty", &c_SceneReader::Empty, "NAME at X Y Z"},
    {"player", &c_SceneReader::Player, "NAME [script SCRIPT] at X Y Z"},
    {"corner", &c_SceneReader::Corner, "NAME at X Y Z [rotz A]"},
    {"light", &c_SceneReader::Light, "NAME R G B RADIUS at X Y Z"},
    {"sound", &c_SceneReader::Sound, "NAME NUMBER [every S RANDOM] at X Y Z"},
    {"area", &c_SceneReader::Area, "NAME SX SY SZ [script SCRIPT] at X Y Z"},
    {"dummy", &c_SceneReader::Dummy, "NAME at X Y Z"},
    {"north", &c_SceneReader::North, "NAME at X Y Z"},
    {"respawn", &c_SceneReader::Respawn, "NAME GROUP at X Y Z"},
    {"camera", &c_SceneReader::Camera, "NAME F at X Y Z"},
    {"helper", &c_SceneReader::Helper, "NAME GROUP KEY at X Y Z"},
    {"way", &c_SceneReader::Waypoint, "NAME [circle R] [crouch] [prone] at X Y Z"},
    {"path", &c_SceneReader::Path, "NAME NAME ..."},
    {"walk", &c_SceneReader::Walk, "NAME Z X Y X Y X Y ..."},
    {"hole", &c_SceneReader::Hole, "NAME Z X Y X Y X Y ..."},
    {"scatter", &c_SceneReader::Scatter, "NAME FILE COUNT X0 Y0 X1 Y1 [apart D] [scale LEAST MOST] [solid R] [up Z]"},
    {"seed", &c_SceneReader::Seed, "NUMBER"},
    {"free", &c_SceneReader::Free, "X0 Y0 X1 Y1"},
    {"border", &c_SceneReader::Border, "NAME FILE LENGTH X Y X Y X Y ..."},
    {"slope", &c_SceneReader::Slope, "NAME X Y Z X Y Z X Y Z ..."},
    {"rain", &c_SceneReader::Rain, "NAME SPACING at X Y Z"},
    {"cover", &c_SceneReader::Cover, "NAME FILE WIDTH DEPTH [corners] [sides] at X Y Z"},
    {"interest", &c_SceneReader::Interest, "NAME X Y Z R"},
    {"danger", &c_SceneReader::Danger, "NAME X Y Z from X Y Z R until X Y Z R"},
    {"gate", &c_SceneReader::Gate, "NAME Z X Y X Y X Y ..."},
    {"room", &c_SceneReader::Room, "NAME PRESET [outdoors] at X Y Z"},
    {"opening", &c_SceneReader::Opening, "NAME FROM TO PRESET WIDTH HEIGHT at X Y Z"},
    {"points", &c_SceneReader::Points, "ROOM Z X Y X Y ..."},
    {"bubble", &c_SceneReader::Bubble, "NAME ROOM RADIUS at X Y Z"},
    {"muffler", &c_SceneReader::Muffler, "NAME ROOM SX SY SZ SHARE at X Y Z"},
};

void c_SceneReader::Statement(c_ModelText* text) {
  text_ = text;
  const std::string word(text->Word());
  for (const s_Statement& s : statements) {
    if (word != s.word) continue;
    (this->*s.read)(std::string(text->Word()));
    // Most methods do not check that their words are there; whether any were missing is asked once
    // here, and the message shows the whole form.
    if (text->LacksWords()) {
      text->Forgive();
      text->Fail("something is missing; the form is: %s %s", word, s.form);
    }
    return;
  }
  // Reached only if no row had the word; the nearest one in the table is then offered.
  c_Nearest nearest(word);
  for (const s_Statement& s : statements) nearest.Look(s.word);
  text->Fail("unknown word \"%s\"%s", word, nearest.Question());
}

}  // namespace

// The file is added only once the whole text has been read without an error, so a failed scene
// leaves none behind.
bool MAKE_Scene(c_Making* making) {
  c_SceneReader reader(making);
  if (!reader.Read()) return false;
  making->Add(making->WithExtension(".sco"), SCENE_Write(reader.Scene()));
  return true;
}
