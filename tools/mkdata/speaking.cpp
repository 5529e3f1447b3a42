/*
 * Turns a text into babble that keeps its rhythm: vowels become syllables, and each syllable
 * becomes up to four layers for the synthesiser, one of noise for its consonant and three filtered
 * copies of the voice. The text is first read letter by letter into syllables whose times count in
 * usual syllables, not in seconds. Both entry points then stretch that reading to the seconds they
 * are given by the same factor, so sound and lips stay together as long as they get the same `at`,
 * `seconds` and text.
 */
#include "tools/mkdata/speaking.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "base/math.h"

namespace {

// The two tones that the mouth's shape lets through best; lips and nose give the third.
struct s_Vowel {
  char letter;
  float low, high;
};
constexpr s_Vowel VOWELS[] = {{'a', 730, 1180}, {'e', 520, 1780}, {'i', 330, 2150},
                              {'o', 540, 880},  {'u', 380, 1050}, {'y', 340, 2000}};
constexpr float THIRD = 2650;

struct s_Consonant {  // that is breath; the others only shape the vowel behind them
  const char* letters;
  float lasts, gain, from, to;
  bool is_burst = false;
};
constexpr s_Consonant CONSONANTS[] = {
    {"sczxj", 0.3f, 0.25f, 5200, 4200}, {"fhv", 0.2f, 0.12f, 1800, 1500}, {"ptkbdgq", 0.2f, 0.3f, 3600, 2000, true}};

struct s_Syllable {
  char first = 0;  // the consonant before it
  const s_Vowel *from = VOWELS, *to = VOWELS;
  float begins = 0, lasts = 1;  // in usual syllables
  float pitch = 1, sunk = 0;    // 1: at the end of its sentence
};

const s_Vowel* FindVowel(char letter) {
  const auto* const found =
      std::find_if(std::begin(VOWELS), std::end(VOWELS), [&](auto& v) { return v.letter == letter; });
  return found == std::end(VOWELS) ? nullptr : found;
}

// `strchr` also finds the zero that ends the list, so without the first test a syllable with no
// consonant would match every list.
bool IsOneOf(char letter, const char* letters) { return letter && strchr(letters, letter); }

class c_Reading {
 public:
  explicit c_Reading(const std::string& text) {
    for (size_t i = 0; i < text.size(); i++) Read(text, i);
    EndSentence(1);
  }
  const std::vector<s_Syllable>& Syllables() const { return syllables; }
  float Length() const { return time; }

 private:
  void Read(const std::string& text, size_t i) {
    const char letter = static_cast<char>(tolower(text[i]));
    const s_Vowel* const vowel = FindVowel(letter);
    const bool ends_word = i + 1 == text.size() || !isalpha(text[i + 1]);
    // A last e is silent when the word has had a vowel and a consonant stands before it: "made" is
    // one syllable, while "the" and "free" keep theirs.
    if (vowel && !(letter == 'e' && ends_word && has_vowel && !after_vowel)) return Open(vowel);
    after_vowel = false;
    if (isalpha(letter)) first = letter;
    if (letter == ' ') has_vowel = false;
    if (IsOneOf(letter, ",:")) pause = 0.7f;
    if (IsOneOf(letter, ".!?")) EndSentence(letter == '?' ? 1.35f : 0.95f);
  }

  void Open(const s_Vowel* vowel) {
    // A vowel right behind another adds no syllable, it only moves where the mouth ends: "boat"
    // glides from o to a.
    if (std::exchange(after_vowel, true)) {
      syllables.back().to = vowel;
      return;
    }
    time += std::exchange(pause, 0.0f);
    syllables.push_back({std::exchange(first, '\0'), vowel, vowel, time, 1, has_vowel ? 0.97f : 1.08f});
    time += 1;
    has_vowel = true;
  }

  void EndSentence(float pitch) {
    // Nothing was spoken since the last mark, as in "..." or when the constructor ends a text that
    // has its full stop already.
    if (sentence == syllables.size()) return;
    syllables.back().pitch *= pitch;
    syllables.back().lasts += 0.4f;
    time += 0.4f;
    pause = 1.5f;
    const float began = syllables[sentence].begins;
    // With the 0.4 added above, three syllables that begin at 0, 1 and 2 end at 3.4 and get 0,
    // 0.29 and 0.59. The divisor is at least 1.4.
    for (; sentence < syllables.size(); sentence++)
      syllables[sentence].sunk = (syllables[sentence].begins - began) / (time - began);
  }

  std::vector<s_Syllable> syllables;
  size_t sentence = 0;  // its first syllable
  float time = 0, pause = 0;
  char first = 0;
  bool has_vowel = false, after_vowel = false;  // the word so far
};

// `from` and `to`: what the mouth lets through at the start and the end.
s_Layer MakePart(s_Layer voice, float at, float length, float gain, float from, float to, float narrow) {
  voice.filters.insert(voice.filters.begin(), {e_Pass::band, from, to, narrow});
  voice.hits = {{at}};
  voice.length = length;
  voice.gain *= gain;
  return voice;
}

void AddConsonant(const s_Consonant& c, s_Layer voice, float at, float until, std::vector<s_Layer>* layers) {
  voice.wave = e_Wave::noise;
  voice.rise = c.is_burst ? 0.001f : 0.03f;
  // A burst sounds for 0.04 seconds around the moment the vowel opens; breath fills the whole time
  // from `at` and runs 0.02 seconds into the vowel.
  const float from = c.is_burst ? until - 0.02f : at;
  layers->push_back(MakePart(voice, from, until + 0.02f - from, c.gain, c.from, c.to, 1.5f));
}

void AddVowel(const s_Syllable& s, s_Layer voice, float at, float length, std::vector<s_Layer>* layers) {
  const float lips = IsOneOf(s.first, "bpmwfv") ? 0.75f : 1.15f;
  voice.from *= std::pow(voice.to / voice.from, s.sunk) * s.pitch;
  voice.to = voice.from * 0.94f;
  voice.rise = 0.03f;
  voice.decay = length * 4;
  layers->push_back(MakePart(voice, at, length, 1, s.from->low * 0.7f, s.to->low, 5));
  layers->push_back(MakePart(voice, at, length, 0.8f, s.from->high * lips, s.to->high, 8));
  layers->push_back(MakePart(voice, at, length, 0.45f, THIRD, THIRD, 9));
}

}  // namespace

std::vector<s_Layer> SYN_Speak(const s_Layer& voice, float at, float seconds, const std::string& text) {
  const c_Reading reading(text);
  const float beat = seconds / std::max(reading.Length(), 1.0f);
  std::vector<s_Layer> layers;
  for (const s_Syllable& s : reading.Syllables()) {
    float opens = at + s.begins * beat;
    // Taken before the consonant moves `opens`, so a consonant shortens its vowel and not the
    // beat: at 0.2 seconds a beat, an s takes 0.06 and leaves 0.132 of 0.192.
    const float ends = opens + s.lasts * beat * 0.96f;
    for (const s_Consonant& c : CONSONANTS) {
      if (!IsOneOf(s.first, c.letters)) continue;
      AddConsonant(c, voice, opens, opens + c.lasts * beat, &layers);
      opens += c.lasts * beat;
    }
    AddVowel(s, voice, opens, ends - opens, &layers);
  }
  return layers;
}

// The wider the mouth, the higher the lower tone of its vowel.
std::vector<float> SYN_MoveLips(float at, float seconds, const std::string& text) {
  constexpr float WIDEST = 730;
  const c_Reading reading(text);
  const float beat = seconds / std::max(reading.Length(), 1.0f);
  std::vector<float> lips(static_cast<size_t>((at + seconds) * SYN_LIPS_RATE));
  for (const s_Syllable& s : reading.Syllables()) {
    const float opens = (at + s.begins * beat) * SYN_LIPS_RATE, lasts = s.lasts * beat * SYN_LIPS_RATE;
    // Starting at the next whole frame keeps `passed` from 0 to below 1, so the sine under the
    // root is not negative.
    for (size_t i = static_cast<size_t>(std::ceil(opens)); i < lips.size() && i < opens + lasts; i++) {
      const float passed = (static_cast<float>(i) - opens) / lasts;
      const float low = s.from->low + (s.to->low - s.from->low) * passed;
      lips[i] = low / WIDEST * std::sqrt(std::sin(PI * passed));
    }
  }
  return lips;
}
