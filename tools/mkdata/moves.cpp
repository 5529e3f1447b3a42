// Animations of people (.moves): poses by where hands and feet are, and movements that go from pose to pose.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <numeric>

#include "base/bytes.h"
#include "base/format.h"
#include "engine/skeleton/bones.h"
#include "engine/skeleton/quaternion.h"
#include "tools/mkdata/lines.h"

namespace {

constexpr u32 FPS = 20;
enum e_Side { RIGHT, LEFT };

// Feet are given in model space. The places and turns of hands are taken against the chest, so
// arms follow when the trunk leans.
struct s_Limb {
  c_Vector3 end;     // of the wrist or ankle
  c_Vector3 turn;    // of hand or foot, degrees; 0 = as in the rest pose
  c_Vector3 middle;  // where elbow or knee points
};
struct s_Arms {
  s_Limb hand[2]{{{0.23f, 0.03f, 0.87f}, {}, {0.3f, -1, -0.3f}}, {{-0.23f, 0.03f, 0.87f}, {}, {-0.3f, -1, -0.3f}}};
  float curl[2] = {20, 20};  // of the fingers, degrees
  float holding = 0;         // 1: the left hand is on what the right hand holds, at `hold` from its wrist
  c_Vector3 hold;            // right, along and above the barrel
};
enum e_Class { RIFLES, ONE_HAND, PISTOLS, CLASSES };  // of weapons: "a", "b" and "c"
struct s_Pose {                                       // numbers only, since whole poses are blended
  c_Vector3 root{0, 0, 0.96f};
  c_Vector3 bone[SKE_MAX_BONES];  // degrees, against the parent
  s_Limb foot[2]{{{0.1f, -0.02f, 0.09f}, {}, {0, 1, 0}}, {{-0.1f, -0.02f, 0.09f}, {}, {0, 1, 0}}};
  s_Arms arms[CLASSES];
};
// At blends poses as plain rows of floats. The assertion catches padding and members that cannot
// be copied as bytes, but not a four-byte whole number, which would be blended as if it were a
// float. New fields have to be made of floats.
constexpr u32 NUMBERS = sizeof(s_Pose) / sizeof(float);
static_assert(std::is_trivially_copyable_v<s_Pose> && sizeof(s_Pose) == NUMBERS * sizeof(float));

struct s_Moment {
  float time;
  s_Pose pose;
};
struct s_Step {  // a foot comes down, or something else is heard
  u32 bone;
  float time;
  u32 event;  // of the surface, in ini\colmat.ini
  u32 sound;  // in snd2\core.txt
};
struct s_Move {
  std::vector<std::string> names;
  float seconds = 1;
  bool loop = false;
  std::string only;  // lines for the file: what it moves, if not the whole body
  // In rising order of time, which ReadMoment checks and At relies on to find the two neighbours
  // of a time.
  std::vector<s_Moment> moments;
  std::vector<s_Step> steps;
};

c_Vector3 Turned(const c_Vector3& v, const s_Quat& turn) {
  c_Matrix m;
  QUAT_ToMatrix(turn, &m);
  return GAM_MAT_TransformVector(v, m);
}
s_Quat Degrees(const c_Vector3& v) { return QUAT_FromEuler(v * DEGREE); }

c_Vector3 ToEuler(const s_Quat& turn) {
  c_Matrix m;
  QUAT_ToMatrix(turn, &m);
  // The clamp is there because rounding can push the element just past 1, where asin gives no
  // number.
  return c_Vector3{std::atan2(-m.m[1][2], m.m[2][2]), std::asin(std::clamp(m.m[0][2], -1.0f, 1.0f)),
                   std::atan2(-m.m[0][1], m.m[0][0])} *
         (180 / PI);
}

// Turns the axes x and y to `hinge` and `along`.
s_Quat Frame(const c_Vector3& along, c_Vector3 hinge) {
  // Takes away the part of the hinge that lies along the limb, so that the axes are at right
  // angles. `along` must have length 1, and the hinge must not be parallel to it, or nothing is
  // left to normalize.
  hinge -= along * hinge.Dot(along);
  hinge.Normalize();
  c_Matrix axes;
  GAM_MAT_FromAxes(hinge, along, hinge.Cross(along), &axes);
  return QUAT_FromMatrix(axes);
}

// Puts a person into a pose: the trunk by its angles, arms and legs so that their ends are where they should be.
class c_Body {
 public:
  // The order matters. All bones stand by their angles first, which gives hips and chest their
  // places. The right arm comes before the left, whose hand may lie on what the right one holds.
  // Fingers come last, because settling a hand stands them up again without their curl.
  c_Body(const s_Pose& pose, e_Class weapon) : pose_(pose), arms_(pose.arms[weapon]) {
    for (size_t i = 0; i < bones_.size(); i++) Stand(i, Degrees(pose.bone[i]));
    for (const e_Side side : {RIGHT, LEFT}) {
      s_Limb leg = pose.foot[side];
      Bend(side == LEFT ? SKE_L_THIGH : SKE_R_THIGH, leg.end, leg.middle, 1);
      // After Bend, which stands the foot by its pose angle again. This turn is in model space, so
      // the sole keeps it however the shin is tilted.
      Settle(side == LEFT ? SKE_L_FOOT : SKE_R_FOOT, Degrees(leg.turn));
    }
    const s_Quat right = Arm(RIGHT, HandPlace(RIGHT), Degrees(arms_.hand[RIGHT].turn) * turn_[CHEST]);
    HoldWithLeft(right);
    for (const e_Side side : {RIGHT, LEFT}) Curl(side);
  }
  s_Quat Local(u32 bone) const {
    const i32 parent = bones_[bone].parent;
    // The reverse of Stand, which multiplies the bone's own turn by that of its parent.
    return parent < 0 ? turn_[bone] : turn_[bone] * QUAT_Inverse(turn_[parent]);
  }

 private:
  static constexpr u32 CHEST = 2;

  // Needs the parent's turn and joint to be up to date, so callers go through the bones in rising
  // order. A bone's own turn does not move its joint, only the joints of the bones below it.
  void Stand(u32 i, const s_Quat& local) {
    const i32 parent = bones_[i].parent;
    turn_[i] = parent < 0 ? local : local * turn_[parent];
    joint_[i] = parent < 0 ? pose_.root : joint_[parent] + Turned(bones_[i].offset, turn_[parent]);
  }
  // Gives a bone its turn in model space and carries the bones below along. They fall back to
  // their pose angles, so what was set on them before is lost: settle from the trunk outwards.
  void Settle(u32 bone, const s_Quat& turn) {
    turn_[bone] = turn;
    for (size_t i = bone + 1; i < bones_.size(); i++)
      if (Below(i, bone)) Stand(i, Degrees(pose_.bone[i]));
  }
  // Relies on parents having lower numbers than their children: the climb ends at `top` or has
  // gone past it.
  bool Below(i32 bone, u32 top) const {
    while (bone > static_cast<i32>(top)) bone = bones_[bone].parent;
    return bone == static_cast<i32>(top);
  }
  // Hands are told where they would be if the chest stood upright in its rest place.
  c_Vector3 HandPlace(e_Side side) const {
    return joint_[CHEST] + Turned(arms_.hand[side].end - bones_[CHEST].rest, turn_[CHEST]);
  }

  // Upper and lower part of a limb; `side` says to which side of the hinge the middle joint points.
  void Bend(u32 upper, const c_Vector3& end, const c_Vector3& middle, float side) {
    const c_Vector3 rest_upper = bones_[upper + 1].offset, rest_lower = bones_[upper + 2].offset;
    const float a = rest_upper.Length(), b = rest_lower.Length();
    c_Vector3 way = end - joint_[upper];
    // A place out of reach is not an error: the limb stretches towards it and ends short. With two
    // parts of 0.4 the distance is kept between 0.01 and 0.799, so the limb is never quite
    // straight and the triangle below can be built. It is measured before `way` is normalized.
    const float far = std::clamp(way.Length(), std::fabs(a - b) + 0.01f, a + b - 0.001f);
    way.Normalize();
    c_Vector3 out = middle - way * middle.Dot(way);
    out.Normalize();
    // The law of cosines gives the angle at the upper joint. With a, b and far all 0.4 it is 0.16
    // / 0.32 = 0.5, or 60 degrees, so the middle joint lies 0.2 along the way and about 0.35 out
    // to the side.
    const float cosine = (a * a + far * far - b * b) / (2 * a * far);
    const c_Vector3 along = way * cosine + out * std::sqrt(std::max(0.0f, 1 - cosine * cosine));
    const c_Vector3 hinge = way.Cross(out) * side;
    c_Vector3 then = way * far - along * a;
    then.Normalize();
    // The upper part goes first, since settling it moves the joint from which the lower part
    // starts.
    Lay(upper, rest_upper, along, hinge);
    Lay(upper + 1, rest_lower, then, hinge);
  }
  void Lay(u32 bone, c_Vector3 rest, const c_Vector3& along, const c_Vector3& hinge) {
    rest.Normalize();
    // Undoes the frame of the rest pose, where the hinge is the x axis, and then applies the
    // wanted one. Sharing one hinge keeps both parts of the limb bending in the same plane.
    Settle(bone, QUAT_Inverse(Frame(rest, {1, 0, 0})) * Frame(along, hinge));
  }
  s_Quat Arm(e_Side side, const c_Vector3& wrist, const s_Quat& hand) {
    const u32 upper = side == LEFT ? SKE_L_UPPERARM : SKE_R_UPPERARM;
    // Elbows fold the other way than knees, hence -1 where the legs have 1. The direction of the
    // elbow is turned with the chest, like the place of the hand.
    Bend(upper, wrist, Turned(arms_.hand[side].middle, turn_[CHEST]), -1);
    Settle(upper + 2, hand);
    return hand;
  }
  // The left hand holds from below, palm up, fingers around the fore-end.
  void HoldWithLeft(const s_Quat& right) {
    const c_Vector3 free = HandPlace(LEFT);
    // From right, along, above to the axes of the hand, where the barrel runs along -z: a hold of
    // 0 0.3 0.05 becomes (0, 0.05, -0.3). The right hand must have been placed by now.
    const c_Vector3 held = joint_[SKE_R_HAND] + Turned({arms_.hold.x, arms_.hold.z, -arms_.hold.y}, right);
    c_Vector3 fingers{0.55f, 0.25f, -0.8f};
    fingers.Normalize();
    c_Vector3 palm{0.2f, 1, 0};
    palm -= fingers * palm.Dot(fingers);
    palm.Normalize();
    c_Matrix axes;
    GAM_MAT_FromAxes(palm, (-fingers).Cross(palm), -fingers, &axes);
    const s_Quat alone = Degrees(arms_.hand[LEFT].turn) * turn_[CHEST];
    // At 0 the hand is where its own line puts it, at 1 it is on the weapon. Between a pose that
    // holds and one that does not, `holding` is blended like other numbers and the hand glides
    // over.
    Arm(LEFT, free + (held - free) * arms_.holding, QUAT_Blend(alone, QUAT_FromMatrix(axes) * right, arms_.holding));
  }
  void Curl(e_Side side) {
    const u32 first = (side == LEFT ? SKE_L_HAND : SKE_R_HAND) + 1;
    const float angle = arms_.curl[side] * (side == LEFT ? 1 : -1);
    // The eight bones behind the hand are fingers, the first two the thumb: at a curl of 20
    // degrees those bend by 8 each. Rising order, so that a bone stands on a parent that is
    // already bent.
    for (u32 i = first; i < first + 8; i++) {
      const float part = i < first + 2 ? 0.4f : 1;  // the thumb less
      Stand(i, QUAT_FromEuler({0, angle * part * PI / 180, 0}));
    }
  }

  const std::vector<s_SKE_Bone>& bones_ = SKE_GetHuman()->bone;
  const s_Pose& pose_;
  const s_Arms& arms_;
  s_Quat turn_[SKE_MAX_BONES];  // in model space
  c_Vector3 joint_[SKE_MAX_BONES];
};

// A smooth way through the poses; without a loop it starts and ends at rest.
s_Pose At(const s_Move& move, float time) {
  const std::vector<s_Moment>& m = move.moments;
  const i32 count = static_cast<i32>(m.size());
  if (count == 1) return m[0].pose;
  i32 k = 0;
  while (k + 1 < count && m[k + 1].time <= time) k++;
  // Past its last pose a movement without a loop stays there; with one it goes on towards the
  // first.
  if (!move.loop && k == count - 1) return m[k].pose;
  // Indices may run past either end, and the time goes on with them. In a loop of 1 second with
  // poses at 0, 0.3 and 0.6, index 3 is at 1 and index -1 at -0.4.
  const auto when = [&](i32 i) { return m[(i + count) % count].time + (i < 0 ? -1 : i / count) * move.seconds; };
  // The change per second at a pose, taken from its two neighbours, so that the curve passes
  // through without a kink.
  const auto slope = [&](i32 i, u32 n) {
    if (!move.loop && (i == 0 || i == count - 1)) return 0.0f;
    const auto value = [&](i32 j) { return reinterpret_cast<const float*>(&m[(j + count) % count].pose)[n]; };
    return (value(i + 1) - value(i - 1)) / (when(i + 1) - when(i - 1));
  };
  const float length = when(k + 1) - when(k), t = (time - when(k)) / length;
  s_Pose pose;
  for (u32 n = 0; n < NUMBERS; n++) {
    const float from = reinterpret_cast<const float*>(&m[k].pose)[n];
    const float to = reinterpret_cast<const float*>(&m[(k + 1) % count].pose)[n];
    // Slopes are per second, but t runs from 0 to 1, hence the factor `length`. The cubic gives
    // `from` at t = 0 and `to` at t = 1. With both slopes 0, going from 0 to 10 is at 1.5625 when
    // t is 0.25, a soft start.
    const float a = slope(k, n) * length, b = slope(k + 1, n) * length, change = to - from;
    reinterpret_cast<float*>(&pose)[n] = from + t * (a + t * (3 * change - 2 * a - b + t * (a + b - 2 * change)));
  }
  return pose;
}

// Write compares these texts to see whether a bone moves, so "-0" has to become "0", or a bone at
// rest would be written with keys.
std::string Short(float degrees) {
  std::string text = FMT_Text("%.1f", degrees);
  if (text.ends_with(".0")) text.resize(text.size() - 2);
  return text == "-0" ? "0" : text;
}

// One key for each frame; a bone that holds still needs one, and none in its rest pose.
std::string Write(const s_Move& move, e_Class weapon) {
  const std::vector<s_SKE_Bone>& bones = SKE_GetHuman()->bone;
  // One second makes 21 frames, from 0 to 1 inclusive, or 20 in a loop, where frame 20 would be
  // frame 0 again. A very short loop may round to 0 and still gets one frame.
  const u32 frames = std::max(1u, static_cast<u32>(std::lround(move.seconds * FPS)) + !move.loop);
  std::string file = FMT_Text("stg 1\nfps %d\nframes %d\n", FPS, frames) + move.only;
  std::vector<std::string> keys[SKE_MAX_BONES];
  for (u32 frame = 0; frame < frames; frame++) {
    const s_Pose pose = At(move, static_cast<float>(frame) / FPS);
    const c_Body body(pose, weapon);
    // Height goes second and y last with its sign turned: a root of (0.1, 0.2, 0.96) is written as
    // 0.1 0.96 -0.2.
    file += FMT_Text("root %d %.3f %.3f %.3f\n", frame, pose.root.x, pose.root.z, -pose.root.y);
    for (size_t i = 0; i < bones.size(); i++) {
      const c_Vector3 angles = ToEuler(body.Local(i));
      keys[i].push_back(Short(angles.x) + " " + Short(angles.y) + " " + Short(angles.z));
    }
  }
  for (size_t i = 0; i < bones.size(); i++) {
    // Still means that the rounded texts are all alike, so a movement too small for one decimal
    // costs no keys.
    const bool still = std::count(keys[i].begin(), keys[i].end(), keys[i][0]) == static_cast<i32>(frames);
    if (still && keys[i][0] == "0 0 0") continue;
    for (u32 frame = 0; frame < (still ? 1 : frames); frame++)
      file += FMT_Text("bone %s %d %s\n", bones[i].name, frame, keys[i][frame]);
  }
  return file;
}

// The events of an animation, and a sum by which the editor knows that they belong to it.
std::vector<u8> WriteSteps(const s_Move& move, const std::string& animation) {
  constexpr u32 VERSION = 1;
  s_ByteWriter out;
  out.U32(VERSION);
  out.U32(static_cast<u32>(move.steps.size()));
  for (const s_Step& step : move.steps) {
    out.U32(step.bone);
    out.F32(step.time);
    out.U32(step.event);
    out.U32(step.sound);
  }
  // Adds up the characters of the .stg text, so `animation` must be exactly what is written beside
  // these steps.
  out.U32(std::accumulate(animation.begin(), animation.end(), 0u));
  return std::move(out.bytes);
}

// Where the movements go once more for weapons of another class.
struct s_Variant {
  e_Class weapon;
  std::vector<std::string> folders;  // none: the class is the first letter of the names
  std::vector<std::string> but;      // names that are made elsewhere
};

class c_Reader {
 public:
  std::vector<s_Move> moves;
  std::vector<s_Variant> variants;

  void Statement(c_ModelText* text) {
    text_ = text;
    std::string word(text->Word());
    if (word == "class") return ReadVariant();
    // Decided anew for each line: a "b" or "c" in front makes that line speak of the arms of that
    // class, and without one it is about rifles.
    weapon_ = word == "b" ? ONE_HAND : word == "c" ? PISTOLS : RIFLES;
    if (weapon_ != RIFLES) word = text_->Word();
    if (word == "pose") return BeginPose();
    if (word == "move") return BeginMove();
    if (word == "also" && !moves.empty() && !pose_) return ReadOtherName();
    if (word == "only" && !moves.empty() && !pose_) return ReadOnly();
    if (word == "at" && !moves.empty() && !pose_) return ReadMoment();
    if (word == "steps" && !moves.empty() && !pose_) return ReadSteps();
    if (word == "sound" && !moves.empty() && !pose_) return ReadSound();
    // pose_ tells what is open: BeginPose sets it and BeginMove clears it. The words above need a
    // movement, those below a pose. Whatever is no known word is taken for a bone at the end.
    if (!pose_) return text_->Fail("\"%s\" has no place here", word);
    if (word == "root") return ReadRoot();
    if (word == "hand") return ReadLimb(Arms().hand, "elbow");
    if (word == "foot") return ReadLimb(pose_->foot, "knee");
    if (word == "curl") return ReadCurl();
    if (word == "hold") return ReadHold();
    if (word == "by") return MoveHand();
    if (word == "free") return FreeHand();
    if (word == "legs") return TakeLegs(Find());
    if (word == "swap") return SwapSteps();
    if (word == "shift") return Shift(text_->Vector());
    const int bone = SKE_FindBone(*SKE_GetHuman(), word.c_str());
    if (bone < 0) return text_->Fail("\"%s\" is no bone", word);
    pose_->bone[bone] = text_->Vector();
  }

 private:
  s_Arms& Arms() { return pose_->arms[weapon_]; }
  void ReadOtherName() { moves.back().names.emplace_back(text_->Word()); }
  void ReadRoot() { pose_->root = text_->Vector(); }
  void ReadHold() {
    Arms().holding = 1;
    Arms().hold = text_->Vector();
  }
  void FreeHand() { Arms().holding = 0; }
  // "class b [FOLDER ...] [but NAME ...]"
  void ReadVariant() {
    const std::string letter(text_->Word());
    s_Variant variant{letter == "b" ? ONE_HAND : PISTOLS, {}, {}};
    if (letter != "b" && letter != "c") text_->Fail("the other classes are b and c");
    std::vector<std::string>* words = &variant.folders;
    while (text_->More()) {
      if (text_->Take("but"))
        words = &variant.but;
      else
        words->emplace_back(text_->Word());
    }
    variants.push_back(std::move(variant));
  }
  void BeginPose() {
    const std::string name(text_->Word());
    // Copied before the new entry is made, so a pose can be like an earlier one of the same name.
    // Pointers into the map stay good while it grows, which pose_ needs.
    const s_Pose like = text_->Take("like") ? Find() : s_Pose();
    pose_ = &poses_[name];
    *pose_ = like;
  }
  s_Pose Find() {
    const std::string name(text_->Word());
    const auto found = poses_.find(name);
    if (found != poses_.end()) return found->second;
    text_->Fail("there is no pose \"%s\"", name);
    return {};
  }
  void BeginMove() {
    pose_ = nullptr;
    s_Move move;
    move.names.emplace_back(text_->Word());
    move.seconds = text_->Number();
    move.loop = text_->Take("loop");
    if (!(move.seconds >= 0 && move.seconds <= 60)) text_->Fail("a movement lasts up to 60 seconds");
    moves.push_back(std::move(move));
  }
  void ReadOnly() {
    const std::string bone(text_->Word());
    if (SKE_FindBone(*SKE_GetHuman(), bone.c_str()) < 0) text_->Fail("\"%s\" is no bone", bone);
    moves.back().only += "only " + bone + "\n";
  }
  void ReadMoment() {
    s_Move& move = moves.back();
    const float time = text_->Number();
    if (!move.moments.empty() && time <= move.moments.back().time) text_->Fail("times go up");
    // In a loop the end is the beginning again, so a pose at that very time would stand on top of
    // the first.
    if (time < 0 || time > move.seconds || (move.loop && time == move.seconds))
      text_->Fail("the movement lasts %g seconds", move.seconds);
    // The moment gets a copy of the pose as it is now. Lines that change the pose later do not
    // reach movements already read.
    move.moments.push_back({time, Find()});
    s_Arms* const arms = move.moments.back().pose.arms;
    // Arms of b and c that the pose may have are overwritten here, in the copy that belongs to the
    // moment.
    if (!arms[RIFLES].holding) std::fill_n(arms + 1, CLASSES - 1, arms[RIFLES]);  // no weapon matters
  }
  void ReadSteps() {
    const u32 event = static_cast<u32>(text_->Whole(255));
    // One time for each foot, the right one first.
    for (const u32 foot : {SKE_R_FOOT, SKE_L_FOOT}) moves.back().steps.push_back({foot, text_->Number(), event, 0});
  }
  void ReadSound() {
    const u32 sound = static_cast<u32>(text_->Whole(0x7FFFFFFF));
    while (text_->More() && !text_->Failed()) moves.back().steps.push_back({SKE_R_HAND, text_->Number(), 0, sound});
  }
  e_Side Side() {
    if (text_->Take("left")) return LEFT;
    if (!text_->Take("right")) text_->Fail("left or right?");
    return RIGHT;
  }
  void ReadLimb(s_Limb* limbs, const char* middle) {
    // The parts are optional but come in this order. What is left out stays as it was, from "like"
    // or the defaults.
    s_Limb& limb = limbs[Side()];
    if (text_->NumberFollows()) limb.end = text_->Vector();
    if (text_->Take("turn")) limb.turn = text_->Vector();
    if (text_->Take(middle)) limb.middle = text_->Vector();
  }
  void MoveHand() {  // whatever it holds
    const e_Side side = Side();
    const c_Vector3 way = text_->Vector(), turn = text_->Take("turn") ? text_->Vector() : c_Vector3();
    // Applies to the arms of all classes, unlike "hand". A left hand with `holding` at 1 stays on
    // the weapon nevertheless, since its own place no longer counts.
    for (s_Arms& arms : pose_->arms) {
      arms.hand[side].end += way;
      arms.hand[side].turn += turn;
    }
  }
  void ReadCurl() {
    const e_Side side = Side();
    Arms().curl[side] = text_->Number();
  }
  void TakeLegs(const s_Pose& from) {
    // Root, bone 0 and feet go together: feet are in model space, and under the hips of another
    // pose the legs would bend differently.
    pose_->root = from.root;
    pose_->bone[0] = from.bone[0];
    std::copy_n(from.foot, 2, pose_->foot);
  }
  static void Mirror(s_Limb* limb) {
    limb->end.x = -limb->end.x;
    limb->middle.x = -limb->middle.x;
    limb->turn.y = -limb->turn.y;
    limb->turn.z = -limb->turn.z;
  }
  // The other half of a step: legs change sides, and free arms with them; hips and trunk turn the other way.
  void SwapSteps() {
    // A right foot at (0.1, 0.3, 0.09) becomes a left one at (-0.1, 0.3, 0.09), and the other way
    // round: swapped first, then mirrored at x = 0.
    std::swap(pose_->foot[RIGHT], pose_->foot[LEFT]);
    for (s_Limb& foot : pose_->foot) Mirror(&foot);
    // Class b alone has its arms swapped; those of rifles and pistols stay as they are.
    std::swap(pose_->arms[ONE_HAND].hand[RIGHT], pose_->arms[ONE_HAND].hand[LEFT]);
    for (s_Limb& hand : pose_->arms[ONE_HAND].hand) Mirror(&hand);
    pose_->root.x = -pose_->root.x;
    for (u32 i = 0; i < 6; i++) {
      pose_->bone[i].y = -pose_->bone[i].y;
      pose_->bone[i].z = -pose_->bone[i].z;
    }
  }
  void Shift(const c_Vector3& by) {
    // Hands need no shift, because their places are worked out from the chest, which moves with
    // the root.
    pose_->root += by;
    for (s_Limb& foot : pose_->foot) foot.end += by;
  }

  c_ModelText* text_ = nullptr;
  std::map<std::string, s_Pose> poses_;
  s_Pose* pose_ = nullptr;
  e_Class weapon_ = RIFLES;  // whose arms the line is about
};

void AddFile(c_Making* making, const s_Move& move, const std::string& path, const std::string& file) {
  making->Add(path + ".stg", file);
  if (!move.steps.empty()) making->Add(path + ".sto", WriteSteps(move, file));
}

void AddVariant(c_Making* making, const s_Move& move, const s_Variant& variant) {
  // Without a hold in any moment the arms of the classes are alike, and a file by first letter
  // would repeat the usual one. Named folders get their files all the same.
  const bool armed = std::ranges::any_of(move.moments, [](const s_Moment& m) { return m.pose.arms[RIFLES].holding; });
  if (!armed && variant.folders.empty()) return;  // the game takes the usual one
  const std::string file = Write(move, variant.weapon);
  for (const std::string& name : move.names) {
    if (std::ranges::find(variant.but, name) != variant.but.end()) continue;
    for (const std::string& folder : variant.folders) AddFile(making, move, folder + "/" + name, file);
    // The first letter is the class: "a_run" is written once more as "b_run" or "c_run" in the
    // same folder. Names that begin otherwise get no such file.
    if (variant.folders.empty() && name[0] == 'a')
      AddFile(making, move, making->Folder() + (variant.weapon == ONE_HAND ? 'b' : 'c') + name.substr(1), file);
  }
}

}  // namespace

bool MAKE_Moves(c_Making* making) {
  c_Reader reader;
  // The whole source is read before anything is written, so a "class" line counts for movements
  // above it as well.
  if (!ReadLines(making, [&](c_ModelText* text) { reader.Statement(text); })) return false;
  for (const s_Move& move : reader.moves) {
    if (move.moments.empty()) return making->Fail(move.names[0] + " has no pose");
    const std::string file = Write(move, RIFLES);
    for (const std::string& name : move.names) AddFile(making, move, making->Folder() + name, file);
    for (const s_Variant& variant : reader.variants) AddVariant(making, move, variant);
  }
  return true;
}
