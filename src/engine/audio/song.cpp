// Music from patterns. A bar has 16 steps: x a hit, o a soft one, 1 to 9 notes of the running chord, c the whole chord,
// - holds the note, . rests; | and spaces are for the eye. Patterns repeat to fill their section.
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <numbers>
#include <random>
#include <sstream>
#include <stdexcept>

#include "engine/audio/synthesis_parts.h"

namespace engine {

namespace {

constexpr int StepsInBar = 16;

// "f#3" is 54. Sets `rest` to what follows the name, if that is wanted, and then leaves the octave out.
int NoteNumber(const std::string& text, std::string* rest = nullptr) {
  constexpr int scale[] = {9, 11, 0, 2, 4, 5, 7};
  int letter = text.empty() ? -1 : (text[0] | 32) - 'a';
  if (letter < 0 || letter > 6) throw std::runtime_error("\"" + text + "\" is no note");
  int note = scale[letter];
  size_t at = 1;
  if (at < text.size() && text[at] == '#') ++note, ++at;
  if (at < text.size() && text[at] == 'b') --note, ++at;
  if (rest) {
    *rest = text.substr(at);
    return (note + 12) % 12;
  }
  return at < text.size() ? note + 12 * (text[at] - '0' + 1) : note;
}

struct Chord {
  int Root;
  std::vector<int> Tones;  // above the root
};
Chord ParseChord(const std::string& text) {
  // Never destroyed: a worker may still be at a song when the program ends.
  static const auto& kinds = *new std::map<std::string, std::vector<int>>{{"", {0, 4, 7}},
                                                                          {"m", {0, 3, 7}},
                                                                          {"7", {0, 4, 7, 10}},
                                                                          {"m7", {0, 3, 7, 10}},
                                                                          {"maj7", {0, 4, 7, 11}},
                                                                          {"9", {0, 4, 7, 10, 14}},
                                                                          {"m9", {0, 3, 7, 10, 14}},
                                                                          {"maj9", {0, 4, 7, 11, 14}},
                                                                          {"13", {0, 4, 10, 14, 21}},
                                                                          {"6", {0, 4, 7, 9}},
                                                                          {"69", {0, 4, 7, 9, 14}},
                                                                          {"sus", {0, 5, 7, 10}},
                                                                          {"add9", {0, 4, 7, 14}},
                                                                          {"m11", {0, 3, 7, 10, 17}},
                                                                          {"7b9", {0, 4, 7, 10, 13}}};
  std::string kind;
  int root = NoteNumber(text, &kind);
  auto found = kinds.find(kind);
  if (found == kinds.end()) throw std::runtime_error("\"" + text + "\" is no chord");
  return {root, found->second};
}
std::vector<Chord> ParseChords(const JsonValue& line) {  // two a bar; "Em7_A7" shares it
  std::vector<Chord> chords;
  std::istringstream text(RecipeText(line));
  for (std::string bar; text >> bar;) {
    size_t cut = bar.find('_');
    chords.push_back(ParseChord(bar.substr(0, cut)));
    chords.push_back(ParseChord(cut == std::string::npos ? bar : bar.substr(cut + 1)));
  }
  if (chords.empty()) throw std::runtime_error("a line of chords is empty");
  return chords;
}

// The notes that the digits of a pattern stand for.
struct Hand {
  std::vector<int> Tones;
  size_t Size = 0;  // of the chord itself; above lies the same an octave higher
};
Hand BassHand(const Chord& chord, int lowest) {  // root, third, fifth, seventh, octave
  int root = lowest + ((chord.Root - lowest) % 12 + 12) % 12, seventh = 12;
  for (int tone : chord.Tones)
    if (tone > 8 && tone < 12) seventh = tone;
  Hand hand;
  for (int tone : {0, chord.Tones[1], 7, seventh, 12, 12 + chord.Tones[1], 19}) hand.Tones.push_back(root + tone);
  hand.Size = hand.Tones.size();
  return hand;
}
Hand ChordHand(const Chord& chord, int lowest) {
  // The bass plays the root. All chords stay within one octave, so that the hand moves little between them.
  Hand hand;
  for (size_t i = chord.Tones.size() > 3 ? 1 : 0; i < chord.Tones.size(); ++i)
    hand.Tones.push_back(lowest + ((chord.Root + chord.Tones[i] - lowest) % 12 + 12) % 12);
  std::sort(hand.Tones.begin(), hand.Tones.end());
  for (size_t i = 0; i + 1 < hand.Tones.size(); ++i) {
    if (hand.Tones[i + 1] - hand.Tones[i] != 1) continue;
    hand.Tones[i] += 12;  // neighbours would rub
    std::sort(hand.Tones.begin(), hand.Tones.end());
    break;
  }
  hand.Size = hand.Tones.size();
  for (size_t i = 0; i < hand.Size; ++i) hand.Tones.push_back(hand.Tones[i] + 12);
  return hand;
}

// [bars, {"chords": ..., "bass": ...}]
struct Section {
  int Bars;
  const JsonValue& Plays;
  explicit Section(const JsonValue& value) : Bars(int(RecipeNumber(Entry(value, 0)))), Plays(Entry(value, 1)) {}

 private:
  static const JsonValue& Entry(const JsonValue& value, size_t index) {
    if (RecipeList(value).size() != 2) throw std::runtime_error("a section of a song is [bars, who plays what]");
    return value.Items()[index];
  }
};
int SongBars(const JsonValue& song) {
  int bars = 0;
  for (const JsonValue& section : RecipeList(RecipeMember(song, "song"))) bars += Section(section).Bars;
  if (bars < 1 || bars > 1000) throw std::runtime_error("a song has 1 to 1000 bars");
  return bars;
}
double StepSeconds(const JsonValue& song) { return 60 / RecipeNumber(song, "tempo", 100) / 4; }

// One instrument's line through the whole song.
class Player {
 public:
  Player(const JsonValue& song, const JsonValue& sound, size_t count, double length)
      : m_Song(song), m_Name(sound.Key), m_Sound(sound), m_Track(count), m_Length(length) {
    m_Drum = !sound.Find("from");
    m_Bass = sound.Find("bass");
    m_Lowest = m_Drum ? 0 : NoteNumber(RecipeText(sound["from"]));
    m_Random.seed(unsigned(m_Name.size() * 131 + size_t(m_Name[0])));
  }

  Samples Play(std::vector<double>* hits) {
    int bar = 0;
    for (const JsonValue& value : m_Song["song"].Items()) {
      const Section section(value);
      if (const JsonValue* pattern = section.Plays.Find(m_Name)) {
        const JsonValue& line = RecipeMember(m_Song["chords"], RecipeText(RecipeMember(section.Plays, "chords")));
        PlaySection(bar * StepsInBar, section.Bars * StepsInBar, Pattern(RecipeText(*pattern)), ParseChords(line),
                    hits);
      }
      bar += section.Bars;
    }
    return std::move(m_Track);
  }

 private:
  std::string Pattern(const std::string& name) const {
    const JsonValue* line = m_Sound["patterns"].Find(name);
    if (!line) throw std::runtime_error(m_Name + " has no pattern \"" + name + "\"");
    std::string steps;
    for (char c : RecipeText(*line))
      if (c != ' ' && c != '|') steps += c;
    if (steps.empty() || steps.size() % StepsInBar)
      throw std::runtime_error(m_Name + ", pattern \"" + name + "\": no whole number of bars");
    return steps;
  }

  void PlaySection(int first, int count, const std::string& steps, const std::vector<Chord>& chords,
                   std::vector<double>* hits) {
    for (int i = 0; i < count; ++i) {
      char mark = steps[size_t(i) % steps.size()];
      if (mark == '.' || mark == '-') continue;
      int held = 1;
      while (i + held < count && steps[size_t(i + held) % steps.size()] == '-') ++held;

      double swing = i % 2 ? RecipeNumber(m_Song, "swing", 0) : 0;
      double time = (first + i + swing) * StepSeconds(m_Song) + (m_Drum ? 0.0015 : 0.004) * m_Normal(m_Random);
      double level = (mark == 'o' ? -9 : 0) + (i % 4 ? -1.5 : 0) + 0.8 * m_Normal(m_Random);
      level += RecipeNumber(m_Sound, "level", -24);
      if (hits) hits->push_back(time);

      std::vector<int> notes = Notes(mark, chords[size_t(i / 8) % chords.size()]);
      double gain = FromDecibel(level) / std::sqrt(double(notes.size()));
      for (size_t k = 0; k < notes.size(); ++k) Add(Note(notes[k], held), time + 0.006 * double(k), gain);
    }
  }

  std::vector<int> Notes(char mark, const Chord& chord) const {
    if (m_Drum) return {0};
    Hand hand = m_Bass ? BassHand(chord, m_Lowest) : ChordHand(chord, m_Lowest);
    if (mark == 'c') return {hand.Tones.begin(), hand.Tones.begin() + long(hand.Size)};
    if (mark < '1' || mark > '9') throw std::runtime_error(m_Name + ": no step is written " + std::string(1, mark));
    return {hand.Tones[std::min(size_t(mark - '1'), hand.Tones.size() - 1)]};
  }

  const Samples& Note(int note, int held) {
    Samples& samples = m_Notes[{note, held, m_Drum ? int(m_Random() % 3) : 0}];  // a drum has three variants
    if (samples.empty()) {
      SoundSetting setting;
      setting.Note = m_Drum ? 1 : 440 * std::pow(2, (note - 69) / 12.0);
      setting.Held = held * StepSeconds(m_Song) * RecipeNumber(m_Sound, "hold", 0.95);
      setting.Seed = unsigned(m_Notes.size());
      double length = setting.Held + RecipeNumber(m_Sound, "length", 0.3);
      samples = MixParts(m_Sound, size_t(length * setting.Rate), setting);
    }
    return samples;
  }

  void Add(const Samples& note, double time, double gain) {  // what rings on past the end begins the next round
    size_t start = size_t((time + m_Length) * Sound::Rate);
    for (size_t i = 0; i < note.size(); ++i) m_Track[(start + i) % m_Track.size()] += float(gain * note[i]);
  }

  const JsonValue& m_Song;
  std::string m_Name;
  const JsonValue& m_Sound;
  Samples m_Track;
  double m_Length;
  bool m_Drum, m_Bass;
  int m_Lowest;
  std::map<std::array<int, 3>, Samples> m_Notes;
  std::mt19937 m_Random;
  std::normal_distribution<double> m_Normal;
};

// Makes room for the kick drum.
void Duck(Samples& track, const std::vector<double>& kicks, double depth, double length) {
  if (depth <= 0) return;
  const size_t count = size_t(0.22 * Sound::Rate);
  for (double kick : kicks) {
    size_t start = size_t((kick + length) * Sound::Rate);
    for (size_t i = 0; i < count; ++i) {
      double less = (1 - FromDecibel(-depth)) * std::min(1.0, i / 200.0) * (1 - double(i) / double(count));
      track[(start + i) % track.size()] *= float(1 - less);
    }
  }
}

// A slowly moving echo. On the right it is upside down, which makes the sound wide.
double Widening(const Samples& track, size_t i, bool right) {
  size_t count = track.size();
  double turns = std::round(0.35 * double(count) / Sound::Rate) * double(i) / double(count);
  double delay = (0.011 + 0.0035 * std::sin(2 * std::numbers::pi * (turns + (right ? 0.5 : 0)))) * Sound::Rate;
  size_t whole = size_t(delay);
  double near = track[(i + count - whole) % count], far = track[(i + count - whole - 1) % count];
  double echo = near + (far - near) * (delay - double(whole));
  return right ? -echo : echo;
}

}  // namespace

double SongLength(const JsonValue& song) { return SongBars(song) * StepsInBar * StepSeconds(song); }

Sound MakeSong(const JsonValue& song) {
  const double length = SongLength(song);
  const size_t count = size_t(length * Sound::Rate);
  Sound result{{Samples(count), Samples(count)}};
  Samples toRoom(count);
  std::vector<double> kicks;
  const JsonValue& sounds = RecipeMember(song, "sounds");
  if (const JsonValue* kick = sounds.Find("kick")) Player(song, *kick, count, length).Play(&kicks);

  for (const JsonValue& sound : RecipeMembers(sounds)) {
    Samples track = Player(song, sound, count, length).Play(nullptr);
    Duck(track, kicks, RecipeNumber(sound, "duck", 0), length);
    double side = (RecipeNumber(sound, "pan", 0) + 1) * std::numbers::pi / 4;
    double left = std::cos(side) * std::numbers::sqrt2, right = std::sin(side) * std::numbers::sqrt2;
    double wide = RecipeNumber(sound, "wide", 0), send = RecipeNumber(sound, "send", 0);
    for (size_t i = 0; i < count; ++i) {
      double x = track[i];
      result.Channels[0][i] += float(left * (wide ? x + wide * Widening(track, i, false) : x));
      result.Channels[1][i] += float(right * (wide ? x + wide * Widening(track, i, true) : x));
      toRoom[i] += float(send * x);
    }
  }
  Room{RecipeNumber(song, "room", 1.2), 3500, 0.5}.AddTo(result.Channels, toRoom, Sound::Rate, true);

  auto bringTo = [&](double level, auto shape) {
    double gain = FromDecibel(level - Loudness(result.Channels, Sound::Rate));
    for (Samples& samples : result.Channels)
      for (float& sample : samples) sample = float(shape(sample * gain));
  };
  bringTo(-14, [](double x) { return std::tanh(1.1 * x); });  // peaks give way softly
  bringTo(RecipeNumber(song, "level", -20), [](double x) { return x; });
  return result;
}

}  // namespace engine
