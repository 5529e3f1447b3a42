// Pictures (pictures.txt): "picture NAME WIDTH HEIGHT", then what is painted, one thing after the other.
// They become NAME.tga, unless the name ends in ".bmp".
#include <algorithm>
#include <map>

#include "base/math.h"
#include "tools/mkdata/canvas.h"
#include "tools/mkdata/lines.h"

namespace {

u32 Rgb(c_ModelText* text) {  // RRGGBB
  const std::string word(text->Word());
  char* end = nullptr;
  const u32 rgb = static_cast<u32>(strtoul(word.c_str(), &end, 16));
  if (word.size() != 6 || *end) text->Fail("\"%s\" is no colour: six digits, red, green, blue", word);
  return rgb;
}

// A colour a little lighter or darker, for things that come in numbers.
u32 Varied(s_Canvas* c, u32 rgb, float by) {
  const float f = 1 + (c->Chance() * 2 - 1) * by;
  u32 out = 0;
  for (const u32 shift : {16, 8, 0})
    out |= std::min(static_cast<u32>(static_cast<float>(rgb >> shift & 255) * f), 255u) << shift;
  return out;
}

float Optional(c_ModelText* t, float otherwise) { return t->NumberFollows() ? t->Number() : otherwise; }

struct s_Brush {
  const char* word;
  void (*paint)(s_Canvas*, c_ModelText*);
};
const s_Brush BRUSHES[] = {
    {"fill",  // RRGGBB [alpha]
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       c->Fill(rgb, Optional(t, 1));
     }},
    {"fade",  // TOP BOTTOM colours
     [](s_Canvas* c, c_ModelText* t) {
       const s_Colour top = ToColour(Rgb(t)), low = ToColour(Rgb(t));
       for (u32 y = 0; y < c->h; y++) {
         const float f = static_cast<float>(y) / static_cast<float>(c->h - 1);
         for (u32 x = 0; x < c->w; x++)
           c->At(x, y) = {top.r + (low.r - top.r) * f, top.g + (low.g - top.g) * f, top.b + (low.b - top.b) * f, 1};
       }
     }},
    {"seed", [](s_Canvas* c, c_ModelText* t) { c->random.state = static_cast<u32>(t->Whole(0xFFFFFFFF)); }},
    {"wrap", [](s_Canvas* c, c_ModelText*) { c->wrap = true; }},
    {"grain",  // STRENGTH SIZE [HEIGHT]
     [](s_Canvas* c, c_ModelText* t) {
       const float strength = t->Number(), size = std::max(t->Number(), 1.0f);
       c->Grain(strength, size, std::max(Optional(t, size), 1.0f));
     }},
    {"spots",  // RRGGBB SHARE SIZE [SOFTNESS]
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const float share = t->Number(), size = std::max(t->Number(), 1.0f);
       c->Spots(rgb, std::clamp(share, 0.0f, 1.0f), size, Optional(t, 0.04f));
     }},
    {"hills",  // RRGGBB TOP LOW SIZE
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const float top = t->Number(), low = t->Number();
       c->Hills(rgb, top, low, std::max(t->Number(), 1.0f));
     }},
    {"haze",  // RRGGBB CLEAR THICK: rows
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const float clear = t->Number();
       c->Haze(rgb, clear, t->Number());
     }},
    {"boards",  // COUNT: lying boards, each with a light of its own and a dark gap
     [](s_Canvas* c, c_ModelText* t) {
       const u32 count = std::max(static_cast<u32>(t->Whole(256)), 1u);
       const float high = static_cast<float>(c->h) / static_cast<float>(count), wide = static_cast<float>(c->w);
       for (u32 i = 0; i < count; i++) {
         const float top = high * static_cast<float>(i);
         c->Light(0, top, wide, top + high, 0.8f + 0.35f * c->Chance());
         c->Light(0, top, wide, top + 1.01f, 0.4f);
         c->Light(0, top + 1, wide, top + 2.01f, 1.2f);
       }
     }},
    {"posts",  // COUNT: the same, standing
     [](s_Canvas* c, c_ModelText* t) {
       const u32 count = std::max(static_cast<u32>(t->Whole(256)), 1u);
       const float wide = static_cast<float>(c->w) / static_cast<float>(count), high = static_cast<float>(c->h);
       for (u32 i = 0; i < count; i++) {
         const float left = wide * static_cast<float>(i);
         c->Light(left, 0, left + wide, high, 0.8f + 0.35f * c->Chance());
         c->Light(left, 0, left + 1.01f, high, 0.45f);
       }
     }},
    {"at",  // X Y [SIZE]: there, and so large, stand the shapes that follow
     [](s_Canvas* c, c_ModelText* t) {
       c->place_x = t->Number();
       c->place_y = t->Number();
       c->size = Optional(t, 1);
     }},
    {"frame",  // RRGGBB WIDTH
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const float width = t->Number(), w = static_cast<float>(c->w), h = static_cast<float>(c->h);
       c->Shape(rgb, {0, 0, w, 0, w, width, 0, width});
       c->Shape(rgb, {0, h - width, w, h - width, w, h, 0, h});
       c->Shape(rgb, {0, 0, width, 0, width, h, 0, h});
       c->Shape(rgb, {w - width, 0, w, 0, w, h, w - width, h});
     }},
    {"box",  // RRGGBB X0 Y0 X1 Y1 [alpha]
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const float x0 = t->Number(), y0 = t->Number(), x1 = t->Number(), y1 = t->Number();
       c->Shape(rgb, {x0, y0, x1, y0, x1, y1, x0, y1}, Optional(t, 1));
     }},
    {"shape",  // RRGGBB X Y X Y X Y ...
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       std::vector<float> corners;
       while (t->NumberFollows()) corners.push_back(t->Number());
       if (corners.size() < 6 || corners.size() % 2) return t->Fail("a shape has at least three corners");
       c->Shape(rgb, corners);
     }},
    {"line",  // RRGGBB X0 Y0 X1 Y1 WIDTH
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const float x0 = t->Number(), y0 = t->Number(), x1 = t->Number(), y1 = t->Number();
       c->Line(rgb, x0, y0, x1, y1, t->Number());
     }},
    {"disc",  // RRGGBB X Y RADIUS [SOFTNESS [alpha]]
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const float x = t->Number(), y = t->Number(), radius = t->Number(), soft = Optional(t, 1);
       c->Disc(rgb, x, y, radius, soft, Optional(t, 1));
     }},
    {"hole",  // X Y RADIUS_X RADIUS_Y: one sees through it
     [](s_Canvas* c, c_ModelText* t) {
       const float x = t->Number(), y = t->Number(), radius_x = t->Number();
       c->Hole(x, y, std::max(radius_x, 1.0f), std::max(t->Number(), 1.0f));
     }},
    {"leaf",  // RRGGBB X Y ANGLE LENGTH WIDTH
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const float x = t->Number(), y = t->Number(), angle = t->Number(), length = t->Number();
       c->Leaf(rgb, x, y, angle, length, t->Number());
     }},
    {"leaves",  // RRGGBB COUNT LENGTH WIDTH [X Y RADIUS]: strewn over all of it, or over a disc
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t), count = static_cast<u32>(t->Whole(10000));
       const float length = t->Number(), width = t->Number(), w = static_cast<float>(c->w),
                   h = static_cast<float>(c->h);
       const bool round = t->NumberFollows();
       const float cx = Optional(t, w / 2), cy = Optional(t, h / 2), radius = Optional(t, 0);
       for (u32 i = 0; i < count; i++) {
         const float turn = c->Chance() * 360, away = std::sqrt(c->Chance()) * radius;
         const float x = round ? cx + away * std::sin(turn * DEGREE) : c->Chance() * w;
         const float y = round ? cy - away * std::cos(turn * DEGREE) : c->Chance() * h;
         const float size = 0.7f + 0.6f * c->Chance();
         const float angle = round ? turn + (c->Chance() - 0.5f) * 120 : turn;
         c->Leaf(Varied(c, rgb, 0.3f), x, y, angle, length * size, width * size);
       }
     }},
    {"blades",  // RRGGBB COUNT LENGTH WIDTH [MARGIN]: grass that grows from the lower edge, but for so much at its ends
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t), count = static_cast<u32>(t->Whole(10000));
       const float length = t->Number(), width = t->Number(), margin = Optional(t, 0.12f), w = static_cast<float>(c->w),
                   h = static_cast<float>(c->h);
       for (u32 i = 0; i < count; i++) {
         const float x = w * (margin + (1 - 2 * margin) * c->Chance()),
                     lean = (c->Chance() - 0.5f) * 50 + (x / w - 0.5f) * 30,
                     tall = length * (0.5f + 0.5f * c->Chance());
         c->Leaf(Varied(c, rgb, 0.35f), x, h, lean, tall, width);
       }
     }},
    {"text",  // RRGGBB X Y HEIGHT "text"
     [](s_Canvas* c, c_ModelText* t) {
       const u32 rgb = Rgb(t);
       const u32 x = static_cast<u32>(t->Whole(4096)), y = static_cast<u32>(t->Whole(4096));
       const u32 height = static_cast<u32>(t->Whole(256));
       c->Text(rgb, x, y, height, std::string(t->Word()));
     }},
};

class c_Pictures {
 public:
  void Statement(c_ModelText* text) {
    const std::string word(text->Word());
    if (word == "picture") return Begin(text);
    if (pictures.empty()) return text->Fail("first comes a \"picture\" line");
    if (word == "blot") return Blot(text);
    // All of another picture: "like NAME" begins with what it shows, "shrink NAME" brings it to this size, "mask NAME"
    // is black where it is painted.
    if (word == "like" || word == "shrink" || word == "mask") {
      const s_Canvas* const other = Above(text, word == "shrink");
      if (other && word == "like") Last() = s_Canvas(*other);
      if (other && word == "shrink") Last().Shrink(*other);
      if (other && word == "mask") Last().Mask(*other);
      return;
    }
    for (const s_Brush& brush : BRUSHES)
      if (word == brush.word) return brush.paint(&Last(), text);
    text->Fail("unknown word \"%s\"", word);
  }

  void Write(c_Making* making) const {
    for (const auto& [name, canvas] : pictures) {
      const bool bitmap = name.ends_with(".bmp");
      making->Add(making->Folder() + name + (bitmap ? "" : ".tga"), bitmap ? canvas.ToBmp() : canvas.ToTga());
    }
  }

 private:
  s_Canvas& Last() { return pictures.back().second; }

  void Begin(c_ModelText* text) {
    const std::string name(text->Word());
    const u32 w = static_cast<u32>(text->Whole(2048)), h = static_cast<u32>(text->Whole(2048));
    if (!w || !h) return text->Fail("a picture has a width and a height");
    pictures.emplace_back(name, s_Canvas(w, h));
  }

  const s_Canvas* Above(c_ModelText* text, bool any_size) {
    const std::string name(text->Word());
    for (const auto& [other, canvas] : pictures)
      if (other == name && (any_size || (canvas.w == Last().w && canvas.h == Last().h))) return &canvas;
    text->Fail("there is no picture \"%s\" of this size above", name);
    return nullptr;
  }

  void Blot(c_ModelText* text) {  // "blot NAME X0 Y0 X1 Y1 FRAY": a piece of that one
    const s_Canvas* const other = Above(text, false);
    const float x0 = text->Number(), y0 = text->Number(), x1 = text->Number(), y1 = text->Number();
    const float fray = std::max(text->Number(), 1.0f);
    if (other) Last().Blot(*other, x0, y0, x1, y1, fray);
  }

  std::vector<std::pair<std::string, s_Canvas>> pictures;
};

}  // namespace

bool MAKE_Pictures(c_Making* making) {
  c_Pictures pictures;
  if (!ReadLines(making, [&](c_ModelText* text) { pictures.Statement(text); })) return false;
  pictures.Write(making);
  return true;
}
