// A recipe is a table:
//   length  seconds; with "tempo" (beats a minute) beats, as are then all of "at", "length" and "step"
//   loop    what rings beyond the end sounds on at the beginning
//   peak    loudest sample, 0.9        room  share of reverb        echo  [seconds, share]
//   layers  a list of tables, played together:
//     at, length   when it begins, how long a note is held       gain  loudness
//     notes        "C4 E4:5 G4+B4 . -": one each "step"; ":5" at half loudness, "+" a chord, "." a rest,
//                  "-" holds on, "|" only helps the eye; text or a list of texts, played "repeat" times
//     pitch        in place of notes: Hz, as a number or curve
//     wave         sine, triangle, saw, square, noise
//     partials     overtones of a struck body: [[ratio, gain, share of the decay], ...]
//     attack, decay, release   seconds; a sound with a release is held, one without rings out
//     volume       curve over the note's seconds                 bend  curve in semitones
//     vibrato      [Hz, semitones]     flutter  [Hz, depth]       detune  semitones between two voices
//     band, width  curve of Hz and octaves: only this band passes
//     low          curve of Hz: only what is lower passes
// Curves are texts as everywhere: "0=300 .3=900".
#include "bake/Synth.h"

#include <fmt/format.h>
#include <vorbis/vorbisenc.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <sstream>
#include <stdexcept>
#include <tuple>

#include "bake/Output.h"
#include "engine/math/Curve.h"
#include "engine/types/JsonText.h"

namespace bake {
using engine::Curve;
using engine::List;
using engine::Value;
namespace {

constexpr int rate = 48000;
constexpr double tau = 2 * std::numbers::pi;
using Samples = std::vector<double>;

struct Partial {
  double ratio = 1, gain = 1, decay = 1;
};

struct Note {
  double at = 0, length = 0, gain = 1;
  std::optional<double> pitch;  // none: the layer's curve
};

struct Layer {
  std::vector<Note> notes;
  std::string wave;
  std::vector<Partial> partials;
  double attack, decay, release, gain, detune, width;
  double vibratoRate, vibratoDepth, flutterRate, flutterDepth;
  Curve pitch, volume, bend, band, low;
};

// Two integrators in a ring: low and band outputs that stay steady while the frequency moves.
class Filter {
 public:
  void tune(double hertz, double damping) {
    f_ = std::tan(std::numbers::pi * std::clamp(hertz, 10.0, rate * 0.45) / rate);
    damping_ = damping;
  }
  void step(double in) {
    double high = (in - (damping_ + f_) * first_ - second_) / (1 + f_ * (damping_ + f_));
    band = f_ * high + first_;
    first_ = band + f_ * high;
    low = f_ * band + second_;
    second_ = low + f_ * band;
  }
  double band = 0, low = 0;

 private:
  double f_ = 0, damping_ = 1, first_ = 0, second_ = 0;
};

class Reader {
 public:
  explicit Reader(std::string where) : where_(std::move(where)) {}

  Layer layer(const Value& v, double beat, double end) const {
    checkKeys(v, where_, {"at",      "length",   "gain",   "notes", "step",    "repeat", "pitch",
                          "wave",    "partials", "attack", "decay", "release", "volume", "bend",
                          "vibrato", "flutter",  "detune", "band",  "width",   "low"});
    Layer l;
    l.wave = v["wave"].text("sine");
    if (l.wave != "sine" && l.wave != "triangle" && l.wave != "saw" && l.wave != "square" &&
        l.wave != "noise")
      fail("unknown wave", l.wave);
    for (auto& p : list(v["partials"])) {
      auto& three = list(p);
      if (three.size() != 3) fail("a partial is", "[ratio, gain, share of the decay]");
      l.partials.push_back({three[0].number(), three[1].number(), three[2].number()});
    }
    if (l.partials.empty()) l.partials.push_back({});
    l.attack = v["attack"].number(0.003);
    l.decay = v["decay"].number();
    l.release = v["release"].number();
    l.gain = v["gain"].number(1);
    l.detune = v["detune"].number();
    l.width = v["width"].number(1);
    std::tie(l.vibratoRate, l.vibratoDepth) = pair(v["vibrato"]);
    std::tie(l.flutterRate, l.flutterDepth) = pair(v["flutter"]);
    l.pitch = curve(v["pitch"]);
    l.volume = curve(v["volume"]);
    l.bend = curve(v["bend"]);
    l.band = curve(v["band"]);
    l.low = curve(v["low"]);
    double at = v["at"].number() * beat;
    double length = v["length"].isNull() ? end - at : v["length"].number() * beat;
    if (v["notes"].isNull())
      l.notes.push_back({at, length, 1, {}});
    else
      for (int i = 0; i < v["repeat"].number(1); i++)
        read(l.notes, v["notes"], v["step"].number(1) * beat, at);
    return l;
  }
  std::pair<double, double> pair(const Value& v) const {
    if (v.isNull()) return {};
    if (list(v).size() != 2) fail("must be two numbers:", engine::writeJson(v));
    return {list(v)[0].number(), list(v)[1].number()};
  }
  [[noreturn]] void fail(std::string_view what, std::string_view which) const {
    throw std::runtime_error(fmt::format("{}: {} {}", where_, what, which));
  }

 private:
  const List& list(const Value& v) const {
    static const List none;
    if (v.isNull()) return none;
    if (!v.isList()) fail("not a list:", engine::writeJson(v));
    return *v.asList();
  }
  Curve curve(const Value& v) const {
    try {
      return v.isNumber() ? Curve({{0, static_cast<float>(v.number()), 0, 0}}) : Curve(v.text());
    } catch (const std::exception& error) {
      fail("", error.what());
    }
  }
  double hertz(const std::string& name) const {
    static const std::string letters = "C D EF G A B";
    auto letter = name.empty() ? std::string::npos : letters.find(name[0]);
    std::size_t i = 1;
    int key = static_cast<int>(letter);
    if (letter == std::string::npos || name[0] == ' ') fail("no note:", name);
    if (i < name.size() && name[i] == '#') {
      key++;
      i++;
    }
    if (i < name.size() && name[i] == 'b') {
      key--;
      i++;
    }
    if (i + 1 != name.size() || name[i] < '0' || name[i] > '9') fail("no note:", name);
    return 440 * std::pow(2, (key + 12 * (name[i] - '0' - 4) - 9) / 12.0);
  }
  // Appends the notes of a text, `at` moving on with them.
  void read(std::vector<Note>& notes, const Value& from, double step, double& at) const {
    if (from.isList()) {
      for (auto& part : *from.asList()) read(notes, part, step, at);
      return;
    }
    std::istringstream words(from.text());
    std::size_t chord = 0;  // notes that a "-" makes longer
    for (std::string word; words >> word;) {
      if (word == "|") continue;
      if (word == "-") {
        for (std::size_t i = notes.size() - chord; i < notes.size(); i++) notes[i].length += step;
      } else if (word == ".") {
        chord = 0;
      } else {
        double gain = 1;
        if (auto colon = word.find(':'); colon != std::string::npos) {
          gain = std::atof(word.c_str() + colon + 1) / 10;
          word.resize(colon);
        }
        std::istringstream parts(word);
        chord = 0;
        for (std::string part; std::getline(parts, part, '+'); chord++)
          notes.push_back({at, step, gain, part == "x" ? std::nullopt : std::optional(hertz(part))});
      }
      at += step;
    }
  }

  std::string where_;
};

double waveAt(const std::string& wave, double turns) {
  double t = turns - std::floor(turns);
  switch (wave[1]) {
    case 'i':
      return std::sin(tau * t);
    case 'r':
      return 1 - 4 * std::abs(t - 0.5);
    case 'a':
      return 1 - 2 * t;
    default:
      return t < 0.5 ? 0.7 : -0.7;
  }
}

void play(const Layer& l, const Note& note, Samples& to, bool loop) {
  double rings = l.release > 0 ? note.length + l.release : l.decay > 0 ? 8 * l.decay : note.length;
  if (!l.volume.empty()) rings = std::min<double>(rings, l.volume.duration());
  std::size_t first = static_cast<std::size_t>(std::lround(note.at * rate)),
              count = static_cast<std::size_t>(rings * rate);
  std::uint32_t noise = 0x9E3779B9u ^ static_cast<std::uint32_t>(first * 2654435761u);
  Filter band, steeper, low;
  std::vector<double> turns(l.partials.size()), beside(l.partials.size());
  double apart = std::pow(2, l.detune / 12), end = 0.002;
  for (std::size_t i = 0; i < count; i++) {
    double t = static_cast<double>(i) / rate;
    auto time = static_cast<float>(t);
    double pitch = note.pitch ? *note.pitch : l.pitch.evaluate(time);
    double bend = l.bend.evaluate(time) + l.vibratoDepth * std::sin(tau * l.vibratoRate * t);
    if (bend != 0) pitch *= std::pow(2, bend / 12);
    double sample = 0;
    if (l.wave == "noise") {
      noise = noise * 1664525u + 1013904223u;
      sample = static_cast<double>(noise >> 8) / (1 << 23) - 1;
      if (l.decay > 0) sample *= std::exp(-t / l.decay);
    } else {
      for (std::size_t p = 0; p < l.partials.size(); p++) {
        const Partial& partial = l.partials[p];
        turns[p] += pitch * partial.ratio / rate;
        beside[p] += pitch * apart * partial.ratio / rate;
        if (pitch * partial.ratio > rate * 0.45) continue;
        double tone = waveAt(l.wave, turns[p]);
        if (l.detune != 0) tone = (tone + waveAt(l.wave, beside[p] + 0.37)) / 2;
        sample += partial.gain * tone * (l.decay > 0 ? std::exp(-t / (l.decay * partial.decay)) : 1);
      }
    }
    if (!l.band.empty()) {
      if (i % 16 == 0) {
        double damping = std::pow(2, l.width / 2) - std::pow(2, -l.width / 2);
        band.tune(l.band.evaluate(time), damping);
        steeper.tune(l.band.evaluate(time), damping);
      }
      band.step(sample);
      steeper.step(band.band);
      sample = steeper.band;
    }
    if (!l.low.empty()) {
      if (i % 16 == 0) low.tune(l.low.evaluate(time), 1.4);
      low.step(sample);
      sample = low.low;
    }
    if (!l.volume.empty()) sample *= l.volume.evaluate(time);
    if (l.flutterDepth > 0) sample *= 1 - l.flutterDepth * (0.5 + 0.5 * std::sin(tau * l.flutterRate * t));
    if (t < l.attack) sample *= 0.5 - 0.5 * std::cos(std::numbers::pi * t / l.attack);
    if (l.release > 0 && t > note.length) sample *= std::pow(1 - (t - note.length) / l.release, 2);
    sample *= std::min(1.0, (rings - t) / end) * l.gain * note.gain;
    std::size_t at = first + i;
    if (at >= to.size() && !loop) break;
    to[at % to.size()] += sample;
  }
}

// A feedback delay; going twice through the samples lets a loop's end ring into its beginning.
void comb(const Samples& in, Samples& out, int delay, double feedback, double damping, bool loop) {
  Samples line(delay);
  double soft = 0;
  std::size_t at = 0;
  for (int round = loop ? 0 : 1; round < 2; round++)
    for (std::size_t i = 0; i < in.size(); i++, at = (at + 1) % delay) {
      double heard = line[at];
      soft = heard * (1 - damping) + soft * damping;
      line[at] = in[i] + soft * feedback;
      if (round == 1) out[i] += heard;
    }
}

void finish(Samples& sound, double room, std::pair<double, double> echo, double peak, bool loop) {
  if (echo.first > 0) {
    Samples wet(sound.size());
    comb(sound, wet, static_cast<int>(echo.first * rate), echo.second, 0.3, loop);
    for (std::size_t i = 0; i < sound.size(); i++) sound[i] += echo.second * wet[i];
  }
  if (room > 0) {
    Samples wet(sound.size());
    for (int delay : {1427, 1637, 1811, 1993, 2179, 2311}) comb(sound, wet, delay, 0.8, 0.35, loop);
    for (std::size_t i = 0; i < sound.size(); i++) sound[i] += room * wet[i] / 6;
  }
  double loudest = 1e-9, middle = 0;
  for (double s : sound) middle += s / static_cast<double>(sound.size());
  for (double& s : sound) loudest = std::max(loudest, std::abs(s -= middle));
  std::size_t fade = loop ? 0 : std::min<std::size_t>(rate / 25, sound.size() / 6);
  for (std::size_t i = 0; i < sound.size(); i++) {
    sound[i] *= peak / loudest;
    if (sound.size() - i <= fade)
      sound[i] *= static_cast<double>(sound.size() - 1 - i) / static_cast<double>(fade);
  }
  if (fade) sound[0] = 0;
}

// A stream's number is otherwise drawn by chance: the same sound shall give the same file.
std::string vorbisFile(const Samples& sound) {
  vorbis_info info;
  vorbis_info_init(&info);
  vorbis_encode_init_vbr(&info, 1, rate, 0.5f);
  vorbis_comment comment;
  vorbis_comment_init(&comment);
  vorbis_dsp_state encoder;
  vorbis_analysis_init(&encoder, &info);
  vorbis_block block;
  vorbis_block_init(&encoder, &block);
  ogg_stream_state stream;
  ogg_stream_init(&stream, 1);

  std::string bytes;
  auto add = [&](const ogg_page& page) {
    bytes.append(reinterpret_cast<char*>(page.header), static_cast<std::size_t>(page.header_len));
    bytes.append(reinterpret_cast<char*>(page.body), static_cast<std::size_t>(page.body_len));
  };
  ogg_page page;
  ogg_packet head[3], packet;
  vorbis_analysis_headerout(&encoder, &comment, &head[0], &head[1], &head[2]);
  for (ogg_packet& part : head) ogg_stream_packetin(&stream, &part);
  while (ogg_stream_flush(&stream, &page)) add(page);
  for (std::size_t at = 0, count = 1; count > 0; at += count) {
    count = std::min<std::size_t>(1024, sound.size() - at);
    std::copy_n(sound.data() + at, count, vorbis_analysis_buffer(&encoder, 1024)[0]);
    vorbis_analysis_wrote(&encoder, static_cast<int>(count));  // none: the end
    while (vorbis_analysis_blockout(&encoder, &block) == 1) {
      vorbis_analysis(&block, nullptr);
      vorbis_bitrate_addblock(&block);
      while (vorbis_bitrate_flushpacket(&encoder, &packet)) {
        ogg_stream_packetin(&stream, &packet);
        while (ogg_stream_pageout(&stream, &page)) add(page);
      }
    }
  }
  ogg_stream_clear(&stream);
  vorbis_block_clear(&block);
  vorbis_dsp_clear(&encoder);
  vorbis_comment_clear(&comment);
  vorbis_info_clear(&info);
  return bytes;
}

}  // namespace

std::string synthesise(const std::string& recipe, const std::filesystem::path& file) {
  Value v = engine::readJson(recipe, file.string());
  Reader reader(file.string());
  checkKeys(v, file.string(), {"length", "tempo", "loop", "peak", "room", "echo", "layers"});
  double beat = v["tempo"].isNull() ? 1 : 60 / v["tempo"].number(), length = v["length"].number() * beat;
  if (!(length > 0 && length < 600)) reader.fail("the length must be", "between 0 and 600 seconds");
  if (!v["layers"].isList()) reader.fail("has no", "layers");
  bool loop = v["loop"].truth();
  std::vector<Layer> layers;
  for (auto& layer : *v["layers"].asList()) layers.push_back(reader.layer(layer, beat, length));
  Samples sound(static_cast<std::size_t>(length * rate));
  std::vector<Samples> parts(layers.size(), Samples(sound.size()));
  parallel(layers.size(), [&](std::size_t i) {
    for (auto& note : layers[i].notes) play(layers[i], note, parts[i], loop);
  });
  for (auto& part : parts)
    for (std::size_t i = 0; i < sound.size(); i++) sound[i] += part[i];
  finish(sound, v["room"].number(), reader.pair(v["echo"]), v["peak"].number(0.9), loop);
  return vorbisFile(sound);
}

}  // namespace bake
