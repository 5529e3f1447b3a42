// Models (.bes): what the game reads stays as it is; richer shapes become vertices and faces.
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <set>

#include "engine/scene/model_reader.h"
#include "tools/mkdata/lines.h"
#include "tools/mkdata/shapes.h"

namespace {

// Words, and the line of which file they come from.
struct t_Line : std::vector<std::string> {
  using vector::vector;
  // Null until Keep puts the line into a node and stamps it with the file and line of the
  // statement being read. Lines copied by "again" and "mirrored" already have a stamp and hold on
  // to it, so a complaint about a copy leads to the shape it came from.
  const std::string* file = nullptr;
  u32 number = 0;
};

// Rounds to four decimals and strips the rest: 1.5 is printed as "1.5000" and becomes "1.5", 2
// goes over "2." to "2". A tiny negative such as -0.00001 would end as "-0" and becomes "0".
std::string Number(float v) {
  char text[32];
  snprintf(text, sizeof text, "%.4f", static_cast<double>(v));
  std::string s = text;
  s.erase(s.find_last_not_of('0') + 1);
  if (s.ends_with('.')) s.pop_back();
  return s == "-0" ? "0" : s;
}

// What is known of one open node. Shapes write "v" lines between those of the source, so the
// source's corner numbers and the written ones drift apart; `numbers` leads from the first to the
// second. A node inside another inherits nothing: it begins without tile, material or rings.
struct s_Node {
  std::vector<t_Line> lines;
  std::vector<u32> numbers;            // of the source's own "v" lines, as they are written out
  std::vector<s_ShapeVertex> corners;  // the same
  std::vector<bool> mapped;            // they came with texture places
  u32 written = 0;                     // "v" lines so far
  i32 material = -1;
  float tile = 0;  // metres that a picture covers; 0: every face shows the whole picture
  std::vector<s_Ring> rings;
  std::vector<std::vector<c_Vector3>> rows;
  s_Ground ground;
  size_t last = 0;  // where the lines of the last shape begin
  u32 last_written = 0;
};

// Turns statements into lines of words, node by node, and joins them in open_.front(), which
// stands for the file itself. Read comes first, then Written, then Check with that same text,
// since Check finds the source of a fault by counting output lines.
class c_ModelSource {
 public:
  explicit c_ModelSource(c_Making* making) : making_(*making) { open_.emplace_back(); }

  bool Read(const std::string& text) {
    c_ModelText lines(text);
    // A part is read by this same method while nodes may be open around it, so the depth is
    // compared with that at its own start. A part has to leave the nesting as deep as it found it.
    const size_t depth = open_.size();
    while (lines.NextStatement()) {
      text_ = &lines;
      t_Line line;
      while (lines.More()) line.emplace_back(lines.Word());
      Statement(line);
    }
    if (lines.Failed()) return Fail(*file_, lines.Line(), lines.Error());
    return open_.size() == depth || Fail(*file_, 0, "a node has no end");
  }

  // Reads the result as the game will, so that nobody finds out only there.
  bool Check(const std::string& written) {
    c_ModelReader reader(making_.path.c_str(), written, false);
    if (s_NOD* const model = reader.Read()) {
      BES_ReleaseNOD(model);
      return true;
    }
    const std::vector<t_Line>& lines = open_.front().lines;
    if (!reader.Line() || reader.Line() > lines.size()) return making_.Fail(reader.Error());
    const t_Line& line = lines[reader.Line() - 1];
    return Fail(*line.file, line.number, reader.Error());
  }

  std::string Written() const {
    std::string out;
    for (const t_Line& line : open_.front().lines) {
      for (size_t i = 0; i < line.size(); i++) {
        const bool quoted = line[i].empty() || line[i].find_first_of(" \t;") != std::string::npos;
        out += (i ? " " : "") + (quoted ? '"' + line[i] + '"' : line[i]);
      }
      out += '\n';
    }
    return out;
  }

 private:
  // The file may be a part that others have, too.
  bool Fail(const std::string& file, u32 line, const std::string& why) {
    if (file == making_.path) return making_.Fail(why, line);
    // c_Making puts its own path in front, so a fault in a part names both files: "men/guard.bes:
    // men/head.bes(12): ...". It keeps the first error, so the "in ..." that Part adds on the way
    // out does not replace this one.
    return making_.Fail(file + (line ? "(" + std::to_string(line) + ")" : "") + ": " + why);
  }
  s_Node& Top() { return open_.back(); }
  void Copy(const t_Line& line) { Keep(&Top(), line); }
  void Keep(s_Node* node, const t_Line& line) {
    node->lines.push_back(line);
    if (line.file) return;
    node->lines.back().file = file_;
    node->lines.back().number = text_->Line();
  }

  // A missing word gives `otherwise`, so optional numbers at the end of a statement need no check
  // by the caller.
  float At(const t_Line& line, size_t i, float otherwise = 0) {
    float v = otherwise;
    if (i < line.size() && !FMT_ReadFloat(line[i].c_str(), &v)) text_->Fail("\"%s\" is no number", line[i]);
    return v;
  }
  c_Vector3 VectorAt(const t_Line& line, size_t i) { return {At(line, i), At(line, i + 1), At(line, i + 2)}; }

  // ---- statements ----

  void Statement(const t_Line& line) {
    const std::string& word = line[0];
    if (word == "node") return Begin(line);
    if (word == "part") return Part(line);
    // An open node's lines reach the front one at its "end", so a material named inside a node
    // still lands above that node.
    if (word == "material") return Keep(&open_.front(), line);  // they stand before all nodes
    if (word == "end") return End(line);
    if (word == "mirrored") return Mirrored(line);
    if (open_.size() == 1) return Copy(line);
    if (word == "again") return Again(line);
    if (word == "ring") return Top().rings.push_back({VectorAt(line, 1), At(line, 4), At(line, 5, At(line, 4))});
    if (word == "row") return Row(line);
    if (word == "tile") return Tile(line);
    if (word == "along" || word == "patch" || word == "bed" || word == "rough") return Ground(line);
    if (word == "use") return Use(line);

    // Marks where a shape begins, for "again". Loose "v" and "f" lines do not move the mark, so
    // they are repeated together with the shape they follow. "again" itself returns before this
    // point, so a second one repeats the first one's copies too: a box with "again 2 1 0 0" and
    // "again 1 0 2 0" becomes six.
    if (word != "f" && word != "v") {
      Top().last = Top().lines.size();
      Top().last_written = Top().written;
    }
    if (word == "skin") return Skin(line);
    if (word == "sheet") return Sheet(line);
    if (word == "ground") return Land(line);
    if (word == "v") return Vertex(line);
    if (word == "f") return Face(line);
    if (word == "box" && Top().tile > 0) return Box(line);
    if (word == "plane" && Top().tile > 0 && line.size() > 2) return Plane(line);  // else the reader tells
    if (word == "card") return Card(line);
    if (word == "hoop") return Hoop(line);
    Copy(line);
  }

  void Begin(const t_Line& line) {
    // The "node" line goes into the new node, so that last_node_ later runs from "node" to "end"
    // and can be repeated as a whole.
    open_.emplace_back();
    Copy(line);
  }

  void End(const t_Line& line) {
    if (open_.size() < 2) return text_->Fail("there is nothing to end");
    Copy(line);
    if (!Top().rings.empty()) text_->Fail("rings without a \"skin\" line");
    if (!Top().rows.empty()) text_->Fail("rows without a \"sheet\" line");
    last_node_ = std::move(Top().lines);
    open_.pop_back();
    Top().lines.insert(Top().lines.end(), last_node_.begin(), last_node_.end());
  }

  // "part FILE": the lines of another file, beside the one that says so.
  void Part(const t_Line& line) {
    const std::string path = making_.root + "/" + folder_ + (line.size() > 1 ? line[1] : "");
    std::ifstream file(path, std::ios::binary);
    if (!file) return text_->Fail("there is no %s", path);
    const std::string text{std::istreambuf_iterator<char>(file), {}};
    // Reading the part changes text_, folder_ and file_. They are put back afterwards, or later
    // lines of the outer file would be stamped with the part's name and look for files in its
    // folder.
    c_ModelText* const outer = text_;
    const std::string folder = folder_;
    const std::string* const file_outside = file_;
    file_ = &*files_.insert(path.substr(making_.root.size() + 1)).first;
    // Keeps the slash at the end: with root "src" and path "src/men/head.bes" it starts at 4 and
    // takes 7 - 3 = 4 characters, "men/".
    folder_ = path.substr(making_.root.size() + 1, path.rfind('/') - making_.root.size());
    if (!Read(text)) outer->Fail("in %s", path);
    text_ = outer;
    folder_ = folder;
    file_ = file_outside;
  }

  void Use(const t_Line& line) {
    Top().material = static_cast<i32>(At(line, 1));
    Copy(line);
  }

  // ---- shapes ----

  void Write(const s_Shape& shape) {
    s_Node& node = Top();
    // A shape numbers its corners from 0, the file counts the "v" lines of the node: with 8
    // written before, a face 0 1 2 3 becomes "f 8 9 10 11".
    const u32 first = node.written;
    for (const s_ShapeVertex& v : shape.vertices)
      Copy({"v", Number(v.at.x), Number(v.at.y), Number(v.at.z), Number(v.u), Number(v.v)});
    node.written += static_cast<u32>(shape.vertices.size());
    std::vector<i32> materials;
    for (const s_ShapeFace& face : shape.faces)
      if (std::find(materials.begin(), materials.end(), face.material) == materials.end())
        materials.push_back(face.material);
    for (const i32 material : materials) {
      if (material >= 0) Copy({"use", std::to_string(material)});
      for (const s_ShapeFace& face : shape.faces) {
        if (face.material != material) continue;
        t_Line line = {"f"};
        for (u32 i = 0; i < face.corners; i++) line.push_back(std::to_string(first + face.corner[i]));
        Copy(line);
      }
      // Puts the node's own material back, if a "use" line has set one, so that what follows does
      // not take on the material of the shape.
      if (material >= 0 && node.material >= 0) Copy({"use", std::to_string(node.material)});
    }
  }

  float Tile() { return Top().tile > 0 ? Top().tile : 1; }

  void Box(const t_Line& line) {
    s_Shape shape;
    SHAPE_Box(&shape, VectorAt(line, 1), VectorAt(line, 4), Tile());
    Write(shape);
  }

  void Plane(const t_Line& line) {
    // "plane 2 4 0 0 1" gives the corners (-1, -2, 1), (1, -2, 1), (1, 2, 1) and (-1, 2, 1),
    // counterclockwise as seen from above.
    const c_Vector3 middle = VectorAt(line, 3), x(At(line, 1) / 2, 0, 0), y(0, At(line, 2) / 2, 0);
    s_Shape shape;
    SHAPE_Flat(&shape, {middle - x - y, middle + x - y, middle + x + y, middle - x + y}, Tile());
    Write(shape);
  }

  void Skin(const t_Line& line) {  // "skin [SIDES]"
    const u32 sides = static_cast<u32>(std::clamp(At(line, 1, 8), 3.0f, 64.0f));
    if (Top().rings.size() < 2) return text_->Fail("a skin goes over two rings or more");
    s_Shape shape;
    SHAPE_Skin(&shape, Top().rings, sides, Tile());
    // Emptied so that the next skin starts with its own rings and "end" finds none left over.
    Top().rings.clear();
    Write(shape);
  }

  void Row(const t_Line& line) {  // "row X Y Z X Y Z ..."
    std::vector<c_Vector3>& row = Top().rows.emplace_back();
    for (size_t i = 1; i + 2 < line.size(); i += 3) row.push_back(VectorAt(line, i));
    // The word "row" and three numbers for each corner leave a remainder of 1: two corners make 7
    // words. The first row is compared with itself and sets the length for those up to the next
    // sheet.
    if (line.size() % 3 != 1 || row.size() < 2 || row.size() != Top().rows[0].size())
      text_->Fail("a row has two corners or more, X Y Z each, and as many as the one above");
  }

  void Sheet(const t_Line&) {
    if (Top().rows.size() < 2) return text_->Fail("a sheet goes over two rows or more");
    s_Shape shape;
    SHAPE_Sheet(&shape, Top().rows, Tile());
    Top().rows.clear();
    Write(shape);
  }

  void Hoop(const t_Line& line) {  // "hoop RADIUS THICKNESS [X Y Z]"
    s_Shape shape;
    SHAPE_Hoop(&shape, At(line, 1), At(line, 2), VectorAt(line, 3), Tile());
    Write(shape);
  }

  // "card WIDTH HEIGHT X Y Z [TURN [LEAN]]": a standing picture that is seen from both sides; X Y Z is its foot.
  void Card(const t_Line& line) {
    const float w = At(line, 1) / 2, h = At(line, 2), turn = At(line, 6) * DEGREE, lean = At(line, 7) * DEGREE;
    // "card 2 3 0 0 0" stands on the line from (-1, 0, 0) to (1, 0, 0) and reaches up to z = 3.
    // TURN swings it around its foot; LEAN tips the top over, towards +y if there is no turn.
    const c_Vector3 foot = VectorAt(line, 3), side(std::cos(turn) * w, std::sin(turn) * w, 0);
    const c_Vector3 up =
        c_Vector3(-std::sin(turn) * std::sin(lean), std::cos(turn) * std::sin(lean), std::cos(lean)) * h;
    s_Shape shape;
    for (const bool back : {false, true}) {
      const u32 a = shape.Add(foot - side, 0, 1);
      shape.Add(foot + side, 1, 1);
      shape.Add(foot + side + up, 1, 0);
      shape.Add(foot - side + up, 0, 0);
      if (back)
        shape.Face(a + 3, a + 2, a + 1, a);
      else
        shape.Face(a, a + 1, a + 2, a + 3);
    }
    Write(shape);
  }

  void Vertex(const t_Line& line) {
    s_Node& node = Top();
    // Entered in the source's own count. Vertices that Write makes are not entered, so the source
    // numbers its corners as if the shapes between them had none.
    node.corners.push_back({VectorAt(line, 1), At(line, 4), At(line, 5)});
    node.mapped.push_back(line.size() > 4);
    node.numbers.push_back(node.written++);
    Copy(line);
  }

  // A face of plain corners is flat when "tile" is on, and its picture lies on it in metres.
  void Face(const t_Line& line) {
    s_Node& node = Top();
    std::vector<c_Vector3> corners;
    t_Line out = {"f"};
    // One corner with a texture place is enough to keep the face as written, with its numbers
    // translated. A flat face gets vertices of its own instead of sharing those of the "v" lines.
    bool flat = node.tile > 0;
    for (size_t i = 1; i < line.size(); i++) {
      const size_t number = static_cast<size_t>(At(line, i));
      if (number >= node.corners.size()) return text_->Fail("there is no corner %s", line[i]);
      corners.push_back(node.corners[number].at);
      out.push_back(std::to_string(node.numbers[number]));
      flat = flat && !node.mapped[number];
    }
    if (corners.size() != 3 && corners.size() != 4) return text_->Fail("a face has three or four corners");
    if (!flat) return Copy(out);
    s_Shape shape;
    SHAPE_Flat(&shape, corners, node.tile);
    Write(shape);
  }

  void Tile(const t_Line& line) { Top().tile = At(line, 1); }

  void Ground(const t_Line& line) {
    s_Ground& ground = Top().ground;
    if (line[0] == "rough") {
      ground.rough = At(line, 1);
    } else if (line[0] == "bed") {
      ground.low_material = static_cast<i32>(At(line, 1));
    } else if (line[0] == "patch") {
      ground.patches.push_back({static_cast<i32>(At(line, 1)), At(line, 2), At(line, 3), At(line, 4), At(line, 5)});
    } else {
      Along(line);
    }
  }

  void Along(const t_Line& line) {
    if (line.size() < 4 || (line[1] != "x" && line[1] != "y")) return text_->Fail("along x or y: place and height ...");
    // Index 0 is for x, 1 for y. "along x 0 1 10 3" puts height 1 at place 0 and height 3 at place
    // 10.
    for (size_t i = 2; i + 1 < line.size(); i += 2) Top().ground.along[line[1] == "y"][At(line, i)] = At(line, i + 1);
  }

  void Land(const t_Line& line) {  // "ground X0 Y0 X1 Y1 STEP"
    const float step = At(line, 5);
    // Put this way round so that a step that is not a number fails as well; a missing one reads as
    // 0 and fails, too.
    if (!(step >= 0.5f)) return text_->Fail("the ground's squares are at least half a metre wide");
    s_Shape shape;
    Top().ground.tile = Tile();
    SHAPE_Ground(&shape, Top().ground, At(line, 1), At(line, 2), At(line, 3), At(line, 4), step);
    Write(shape);
  }

  // ---- copies ----

  static void Shift(std::string* number, float by) {
    float v = 0;
    FMT_ReadFloat(number->c_str(), &v);
    *number = Number(v + by);
  }

  // Where in a line of geometry its place stands.
  static size_t PlaceIn(const t_Line& line) {
    // The index of X, which stands behind the sizes. 0 is the statement's own word and so can mean
    // that there is no place.
    return line[0] == "v" ? 1 : line[0] == "box" ? 4 : line[0] == "plane" ? 3 : line[0] == "ball" ? 2 : 0;
  }

  // "again COUNT DX DY DZ": the shape above once more, each time further on.
  void Again(const t_Line& line) {
    s_Node& node = Top();
    // A copy, because the loop appends to the list that this is taken from.
    const std::vector<t_Line> shape(node.lines.begin() + static_cast<iptr>(node.last), node.lines.end());
    const u32 count = static_cast<u32>(At(line, 1)), corners = node.written - node.last_written;
    const c_Vector3 step = VectorAt(line, 2);
    for (u32 n = 1; n <= count; n++) {
      for (t_Line copy : shape) {
        // With four corners in the shape, "f 0 1 2 3" becomes "f 4 5 6 7" in the first copy and "f
        // 8 9 10 11" in the second.
        if (copy[0] == "f")
          for (size_t i = 1; i < copy.size(); i++)
            copy[i] = std::to_string(atoi(copy[i].c_str()) + static_cast<int>(n * corners));
        if (const size_t place = PlaceIn(copy)) {
          // The place may be left out: "box 1 1 1" has 4 words and is filled up to 7 with zeros,
          // so that there is something to shift.
          copy.resize(std::max(copy.size(), place + 3), "0");
          for (int axis = 0; axis < 3; axis++)
            Shift(&copy[place + static_cast<size_t>(axis)], step[axis] * static_cast<float>(n));
        }
        Copy(copy);
      }
      node.written += corners;
    }
  }

  static void Negate(std::string* number) {
    *number = number->starts_with('-') ? number->substr(1) : *number == "0" ? "0" : '-' + *number;
  }

  // "mirrored": the node above once more on the other side; names that begin with R begin with L.
  void Mirrored(const t_Line&) {
    if (last_node_.empty()) return text_->Fail("there is no node above");
    const std::vector<t_Line> source = last_node_;
    for (t_Line line : source) {
      if (line[0] == "node") {
        if (line[2].starts_with('R')) line[2][0] = 'L';
        // The mirror is the plane x = 0: a place changes its sign in x, while a rotation keeps its
        // x angle and changes those of y and z.
        for (size_t i = 3; i + 3 < line.size(); i++) {
          if (line[i] == "at") Negate(&line[i + 1]);
          if (line[i] == "rot") {
            Negate(&line[i + 2]);
            Negate(&line[i + 3]);
          }
        }
      }
      // Mirrored corners run the other way round; reversing them keeps the face turned to the same
      // side of the surface.
      if (line[0] == "f") std::reverse(line.begin() + 1, line.end());
      if (const size_t place = PlaceIn(line); place && place < line.size()) Negate(&line[place]);
      Copy(line);
    }
  }

  c_Making& making_;
  c_ModelText* text_ = nullptr;
  // The order of these members counts, since each of the next three is initialised from one above
  // it. files_ is a set because its strings stay in place while others are added, and the lines
  // hold pointers to them.
  std::string folder_ = making_.Folder();  // of the file that is read
  std::set<std::string> files_ = {making_.path};
  const std::string* file_ = &*files_.begin();
  std::vector<s_Node> open_;  // the file itself, then the nodes inside of each other
  std::vector<t_Line> last_node_;
};

}  // namespace

bool MAKE_Model(c_Making* making) {
  c_ModelSource source(making);
  if (!source.Read(making->text)) return false;
  const std::string written = source.Written();
  // The text is handed over after the reader has accepted it, so a model that fails leaves no file
  // behind.
  if (!source.Check(written)) return false;
  making->Add(making->path, written);
  return true;
}
