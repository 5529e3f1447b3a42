// Recordings (recordings.txt): "sound NAME SECONDS", then its layers, one a line. They become NAME.wav, and NAME.xtl
// for the lips of who speaks in them.
// `data/snd2/recordings.txt` explains the words.
#include <algorithm>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <optional>

#include "base/format.h"
#include "base/random.h"
#include "tools/mkdata/lines.h"
#include "tools/mkdata/speaking.h"

namespace {

// What a line says of its hits, until all of it is known.
struct s_Rhythm {
  // All in seconds but `vary`, which is a share from 0 to 1. A length of 0 means that the line
  // gave none, and PlaceHits then picks one.
  float at = 0, length = 0, every = 0, vary = 0;
  u32 times = 0;
  std::vector<s_Hit> notes;
  std::string text;  // that is spoken
  bool is_steady = true;
};

// Answers a value within the limits even after a failure, so callers can go on without checking.
// An earlier failure is not overwritten by one about the range.
float Between(c_ModelText* t, float low, float high) {
  const float value = t->Number();
  if (!t->Failed() && (value < low || value > high)) t->Fail("a number lies outside of %g to %g", low, high);
  return std::clamp(value, low, high);
}

// With one number only, both ends are the same and nothing glides.
void Range(c_ModelText* t, float low, float high, float* from, float* to) {
  *from = Between(t, low, high);
  *to = t->NumberFollows() ? Between(t, low, high) : *from;
}

// "A2" or "C#4", several at once joined by "+"; "-" is a rest.
void Note(c_ModelText* t, float at, std::vector<s_Hit>* out) {
  const std::string word(t->Word());
  if (word == "-") return;
  // The place in this string is the number of half tones above C: D is 2, F is 5, A is 9. The
  // blanks stand for the black keys.
  constexpr std::string_view NAMES = "C D EF G A B";  // each half a tone above the one before
  // Runs up to and including size(), so that an empty word or a "+" at the end leads to an empty
  // note, which fails below instead of being ignored.
  for (size_t begin = 0; begin <= word.size();) {
    const size_t end = std::min(word.find('+', begin), word.size());
    const std::string note = word.substr(begin, end - begin);
    const bool is_sharp = note.size() == 3 && note[1] == '#';
    // A blank has to be refused here, since the search would find it between the names.
    const size_t name = note.empty() || note[0] == ' ' ? NAMES.npos : NAMES.find(note[0]);
    // A note of the wrong length gets '\0', which lies below '0' and so fails in the next check.
    const char octave = note.size() == (is_sharp ? 3 : 2) ? note.back() : '\0';
    if (name == NAMES.npos || octave < '0' || octave > '8') return t->Fail("\"%s\" is no note", word);
    // "A2" is 9 + 0 - 24 - 9 = -24 steps, two octaves down, which makes 110 Hz. "C#4" is 0 + 1 + 0
    // - 9 = -8, about 277 Hz.
    const int steps = static_cast<int>(name) + is_sharp + (octave - '4') * 12 - 9;  // from A4
    out->push_back({at, 440 * std::pow(2.0f, static_cast<float>(steps) / 12), 1});
    begin = end + 1;
  }
}

struct s_Option {
  const char* word;
  void (*read)(c_ModelText*, s_Layer*, s_Rhythm*);
  // One option with false is enough to make the whole layer struck, whatever else stands on the
  // line.
  bool is_steady = true;  // false: the layer is struck, once or several times
};
constexpr bool STRUCK = false;
template <e_Pass PASS>
void Filter(c_ModelText* t, s_Layer* l, s_Rhythm*) {
  s_Filter& filter = l->filters.emplace_back();
  filter.pass = PASS;
  Range(t, 10, 20000, &filter.from, &filter.to);
}
const s_Option OPTIONS[] = {
    {"low", Filter<e_Pass::low>},
    {"high", Filter<e_Pass::high>},
    {"band", Filter<e_Pass::band>},
    {"narrow",
     [](c_ModelText* t, s_Layer* l, s_Rhythm*) {
       const float narrow = Between(t, 0.3f, 200);
       if (l->filters.empty()) return t->Fail("\"narrow\" stands behind a filter");
       // Goes to the filter read last, so each filter can have its own "narrow" right behind it.
       l->filters.back().narrow = narrow;
     }},
    {"gain", [](c_ModelText* t, s_Layer* l, s_Rhythm*) { l->gain = Between(t, 0, 100); }},
    {"side", [](c_ModelText* t, s_Layer* l, s_Rhythm*) { l->side = Between(t, -1, 1); }},
    {"rise", [](c_ModelText* t, s_Layer* l, s_Rhythm*) { l->rise = Between(t, 0.0001f, 60); }},
    {"wobble",
     [](c_ModelText* t, s_Layer* l, s_Rhythm*) {
       l->wobble = Between(t, 0, 1);
       l->wobbles = Between(t, 0.01f, 1000);
     }},
    {"decay", [](c_ModelText* t, s_Layer* l, s_Rhythm*) { l->decay = Between(t, 0.001f, 60); }, STRUCK},
    {"for", [](c_ModelText* t, s_Layer*, s_Rhythm* r) { r->length = Between(t, 0.001f, 60); }, STRUCK},
    {"at", [](c_ModelText* t, s_Layer*, s_Rhythm* r) { r->at = Between(t, 0, 60); }, STRUCK},
    {"vary", [](c_ModelText* t, s_Layer*, s_Rhythm* r) { r->vary = Between(t, 0, 1); }},
    {"times",
     [](c_ModelText* t, s_Layer*, s_Rhythm* r) {
       r->times = static_cast<u32>(t->Whole(1000));
       r->every = Between(t, 0.001f, 60);
     },
     STRUCK},
    {"tune",
     [](c_ModelText* t, s_Layer*, s_Rhythm* r) {
       const float beat = Between(t, 0.01f, 60);
       // Takes all words left on the line, so other options must stand before it. A rest adds no
       // hit but still takes its beat: "tune 0.5 A2 - C4" strikes at 0 and at 1 second.
       for (float at = 0; t->More() && !t->Failed(); at += beat) Note(t, at, &r->notes);
     },
     STRUCK},
    {"says",
     [](c_ModelText* t, s_Layer*, s_Rhythm* r) {
       while (t->More()) r->text += std::string(t->Word()) + " ";
     },
     STRUCK},
};

// Turns the rhythm into single hits once the whole line is read, because options may come in any
// order. A steady layer gets no hits.
void PlaceHits(const s_Sketch& sketch, const s_Rhythm& rhythm, s_Layer* layer) {
  if (rhythm.is_steady) return;
  // "for" goes before "decay"; with neither, the hit lasts until the recording ends: 2.5 seconds
  // if it starts at 0.5 of 3.
  layer->length = rhythm.length > 0 ? rhythm.length : layer->decay > 0 ? layer->decay : sketch.seconds - rhythm.at;
  // The seed comes from the number of layers already there, so every run gives the same result and
  // layers differ from each other. Putting a layer in front changes how the later ones vary.
  s_CRT_Rand random{static_cast<u32>(sketch.layers.size()) + 1};
  const auto vary = [&] { return rhythm.vary * (static_cast<float>(random.Next()) / 16384 - 1); };
  // Without a tune there is still one hit, with the defaults of s_Hit, for the loop below to
  // repeat.
  const std::vector<s_Hit> notes = rhythm.notes.empty() ? std::vector<s_Hit>(1) : rhythm.notes;
  for (u32 i = 0; i < std::max(rhythm.times, 1u); i++)
    for (s_Hit hit : notes) {
      // The first round keeps its exact time; later ones shift by a share of `every`. With at 0.2,
      // every 0.5 and no vary, the third round starts at 0.2 + 0.5 * 2 = 1.2 seconds. Each note
      // draws its own shift, so the notes of a chord can drift apart.
      hit.at += rhythm.at + rhythm.every * (static_cast<float>(i) + (i ? vary() : 0));
      // Pitch varies half as far as loudness: a vary of 0.2 means up to 10% here and 20% for the
      // gain.
      hit.pitch *= 1 + vary() / 2;
      hit.gain = 1 + vary();
      if (hit.at < sketch.seconds) layer->hits.push_back(hit);
    }
}

void ReadLayer(c_ModelText* t, e_Wave wave, s_Sketch* sketch) {
  s_Layer layer;
  s_Rhythm rhythm;
  layer.wave = wave;
  // Must be asked before any option is read, as the pitch is the only number that stands without a
  // word before it.
  const bool has_pitch = t->NumberFollows();
  layer.from = 1;
  layer.to = 1;
  if (has_pitch) Range(t, 0.1f, 20000, &layer.from, &layer.to);
  while (t->More() && !t->Failed()) {
    const std::string word(t->Word());
    const auto option = std::find_if(std::begin(OPTIONS), std::end(OPTIONS), [&](auto& o) { return word == o.word; });
    if (option == std::end(OPTIONS)) return t->Fail("unknown word \"%s\"", word);
    option->read(t, &layer, &rhythm);
    rhythm.is_steady &= option->is_steady;
  }
  // Noise needs no number, and a tune brings its own pitches; every other wave has to have one.
  if (!has_pitch && wave != e_Wave::noise && rhythm.notes.empty())
    t->Fail("a number is missing: how high, or how many");
  if (wave == e_Wave::metal && rhythm.is_steady) t->Fail("metal dies away: it needs a \"decay\"");
  PlaceHits(*sketch, rhythm, &layer);
  if (rhythm.text.empty()) return sketch->layers.push_back(std::move(layer));
  const std::vector<float> lips = SYN_MoveLips(rhythm.at, layer.length, rhythm.text);
  // Several voices share one track of lips. It grows to the longest of them, filled with zeros,
  // and each step keeps the widest value, so a silent voice does not close the mouth of another.
  sketch->lips.resize(std::max(sketch->lips.size(), lips.size()));
  for (size_t i = 0; i < lips.size(); i++) sketch->lips[i] = std::max(sketch->lips[i], lips[i]);
  // The spoken layers take the place of this one, which only serves as their pattern. Its length
  // is set by now, since "says" makes the layer struck and PlaceHits has run.
  const std::vector<s_Layer> spoken = SYN_Speak(layer, rhythm.at, layer.length, rhythm.text);
  sketch->layers.insert(sketch->layers.end(), spoken.begin(), spoken.end());
}

void ReadLine(c_ModelText* t, s_Sketch* sketch) {
  constexpr std::pair<const char*, e_Wave> WAVES[] = {{"noise", e_Wave::noise},
                                                      {"crackle", e_Wave::crackle},
                                                      {"tone", e_Wave::tone},
                                                      {"saw", e_Wave::saw},
                                                      {"metal", e_Wave::metal}};
  // The first word decides: a wave starts a new layer, anything else is a setting of the whole
  // recording.
  for (const auto& [word, wave] : WAVES)
    if (t->Take(word)) return ReadLayer(t, wave, sketch);
  if (t->Take("press")) {
    sketch->press = Between(t, 0.1f, 100);
  } else if (t->Take("level")) {
    sketch->level = Between(t, 0.01f, 1);
  } else if (t->Take("echo")) {
    sketch->echo = Between(t, 0.001f, 10);
    sketch->back = Between(t, 0, 0.95f);
  } else {
    t->Fail("unknown word \"%s\"", std::string(t->Word()));
  }
}

// What moves the face of whoever says it.
std::string LipsToText(const std::vector<float>& lips) {
  std::string text = FMT_Text("xtl 1\nfps %u\n", SYN_LIPS_RATE);
  // Breaks the line after every SYN_LIPS_RATE values, so that one line holds one second.
  for (size_t i = 0; i < lips.size(); i++) text += FMT_Text("%.2f", lips[i]) + ((i + 1) % SYN_LIPS_RATE ? ' ' : '\n');
  return text + '\n';
}

}  // namespace

bool MAKE_Recordings(c_Making* making) {
  std::optional<s_Sketch> sketch;
  std::string name;
  u32 takes = 1;
  // Hands over the recording read so far. Nothing marks the end of one, so this runs when the next
  // "sound" comes and once more after the last line; before the first "sound" it does nothing.
  const auto finish = [&] {
    if (!sketch) return;
    const std::string lips = making->Folder() + name + ".xtl";
    const bool has_own_lips = std::filesystem::exists(making->root + "/" + lips);  // drawn by hand
    if (!sketch->lips.empty() && !has_own_lips) making->Add(lips, LipsToText(sketch->lips));
    for (; sketch->take < takes; sketch->take++) {
      // The first take has no number and the second is 2: three takes of "step" become step.wav,
      // step2.wav and step3.wav.
      const std::string number = sketch->take ? std::to_string(sketch->take + 1) : "";
      making->Add(making->Folder() + name + number + ".wav", SYN_ToWav(SYN_Render(*sketch), sketch->is_stereo ? 2 : 1));
    }
  };
  const bool read = ReadLines(making, [&](c_ModelText* t) {
    if (!t->Take("sound")) {
      if (!sketch) return t->Fail("a recording starts with \"sound\"");
      return ReadLine(t, &*sketch);
    }
    // Has to come before the sketch, the name and the takes are replaced, for it still needs the
    // old ones.
    finish();
    sketch.emplace();
    name = t->Word();
    // The layers that follow rely on this: PlaceHits measures lengths by it and drops hits that
    // start at or after the end.
    sketch->seconds = Between(t, 0.02f, 60);
    // These words are looked for one after the other, so they count only in the order loop,
    // stereo, takes.
    sketch->is_loop = t->Take("loop");
    sketch->is_stereo = t->Take("stereo");
    takes = t->Take("takes") ? std::max(static_cast<u32>(t->Whole(5)), 1u) : 1;
  });
  // After a failed read the recording begun last is not handed over.
  if (read) finish();
  return read;
}
