#include "engine/audio/SoundClip.h"

#include <fmt/format.h>
#define OV_EXCLUDE_STATIC_CALLBACKS
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cstring>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/core/Workers.h"
#include "engine/resources/Loaders.h"

namespace engine {
namespace {

std::uint32_t number(const std::string& bytes, std::size_t at, int size) {
  std::uint32_t n = 0;
  for (int i = size - 1; i >= 0; --i)
    n = n << 8 | static_cast<std::uint8_t>(bytes[at + static_cast<std::size_t>(i)]);
  return n;
}

void check(int channels, int rate, std::size_t frames) {
  if (channels < 1 || channels > 2) throw FormatError(fmt::format("a sound of {} channels", channels));
  if (rate < 4000 || rate > 192000) throw FormatError(fmt::format("a sound of {} samples a second", rate));
  if (frames == 0) throw FormatError("an empty sound");
  if (frames > 600 * static_cast<std::size_t>(rate)) throw FormatError("a sound of more than ten minutes");
}

// Each page of an Ogg file has a number and a digest, and the last one tells how long the sound is. None when
// the file is damaged.
std::size_t framesOf(const std::string& bytes) {
  ogg_sync_state pages;
  ogg_sync_init(&pages);
  auto left = static_cast<long>(bytes.size());
  std::copy(bytes.begin(), bytes.end(), ogg_sync_buffer(&pages, left));
  ogg_sync_wrote(&pages, left);
  ogg_page page;
  ogg_int64_t frames = 0;
  for (long number = 0, size; (size = ogg_sync_pageseek(&pages, &page)) > 0; ++number) {
    if (ogg_page_pageno(&page) != number) break;
    left -= size;
    frames = ogg_page_eos(&page) ? ogg_page_granulepos(&page) : 0;
  }
  ogg_sync_clear(&pages);
  return left == 0 && frames > 0 ? static_cast<std::size_t>(frames) : 0;
}

// Decodes a file bit by bit.
class Vorbis {
 public:
  explicit Vorbis(const std::string& bytes) : frames(framesOf(bytes)) {
    const auto size = static_cast<long>(bytes.size());
    if (!frames || ov_open_callbacks(nullptr, &stream_, bytes.data(), size, {}) != 0)
      throw FormatError("no whole Vorbis sound");
  }
  ~Vorbis() { ov_clear(&stream_); }
  Vorbis(const Vorbis&) = delete;

  const std::size_t frames;
  const vorbis_info& info() { return *ov_info(&stream_, -1); }
  // Goes on up to that frame. False when the file holds less than it says.
  bool decode(SoundClip::Samples& to, std::size_t end) {
    const auto channels = static_cast<std::size_t>(to.channels);
    std::size_t at = to.ready;
    while (at < end) {
      const long size = ov_read(&stream_, reinterpret_cast<char*>(to.data.data() + at * channels),
                                static_cast<int>((end - at) * channels * 2), 0, 2, 1, nullptr);
      if (size <= 0) return false;
      at += static_cast<std::size_t>(size) / 2 / channels;
      to.ready.store(at, std::memory_order_release);
    }
    return true;
  }

 private:
  OggVorbis_File stream_;
};

template <class Read>
resources::Loaded load(const std::string& file, const std::string& path, Read read) {
  try {
    return resources::loaded(std::make_shared<SoundClip>(resources::nameOf(path), read()));
  } catch (const FormatError& error) {
    throw FormatError(fmt::format("{}: {}", file, error.what()));
  }
}
resources::Loaded loadWave(const std::string& bytes, const std::string& file, const std::string& path) {
  return load(file, path, [&] { return SoundClip::readWave(bytes); });
}
resources::Loaded loadVorbis(const std::string& bytes, const std::string& file, const std::string& path) {
  return load(file, path, [&] { return SoundClip::readVorbis(bytes, file); });
}
ASSET_LOADER(wave, ".wav", SoundClip, loadWave)
ASSET_LOADER(vorbis, ".ogg", SoundClip, loadVorbis)

}  // namespace

std::shared_ptr<const SoundClip::Samples> SoundClip::readWave(const std::string& bytes) {
  if (bytes.size() < 12 || bytes.compare(0, 4, "RIFF") != 0 || bytes.compare(8, 4, "WAVE") != 0)
    throw FormatError("no wave file");
  auto s = std::make_shared<Samples>();
  bool known = false;
  for (std::size_t at = 12; at + 8 <= bytes.size();) {
    std::size_t size = number(bytes, at + 4, 4), left = bytes.size() - at - 8;
    if (size > left) throw FormatError("the wave file is cut short");
    std::string_view name(bytes.data() + at, 4);
    at += 8;
    if (name == "fmt " && size >= 16) {
      if (number(bytes, at, 2) != 1 || number(bytes, at + 14, 2) != 16)
        throw FormatError("only 16 bit waves are known");
      s->channels = static_cast<int>(number(bytes, at + 2, 2));
      s->rate = static_cast<int>(number(bytes, at + 4, 4));
      known = true;
    } else if (name == "data") {
      if (!known || s->channels < 1) throw FormatError("the wave file has no format");
      s->data.resize(size / 2 / static_cast<std::size_t>(s->channels) *
                     static_cast<std::size_t>(s->channels));
      if (!s->data.empty()) std::memcpy(s->data.data(), bytes.data() + at, s->data.size() * 2);
      check(s->channels, s->rate, s->frames());
      return s;
    }
    at += size + size % 2;
  }
  throw FormatError("the wave file has no samples");
}

std::shared_ptr<const SoundClip::Samples> SoundClip::readVorbis(const std::string& bytes,
                                                                const std::string& file) {
  auto vorbis = std::make_shared<Vorbis>(bytes);
  auto s = std::make_shared<Samples>();
  s->channels = vorbis->info().channels;
  s->rate = static_cast<int>(vorbis->info().rate);
  check(s->channels, s->rate, vorbis->frames);
  s->data.resize(vorbis->frames * static_cast<std::size_t>(s->channels));
  s->ready = 0;
  const std::size_t first = std::min(vorbis->frames, static_cast<std::size_t>(s->rate));
  if (!vorbis->decode(*s, first)) throw FormatError("the sound ends early");
  if (first < vorbis->frames)
    workers::run([vorbis, s, file] {
      if (!vorbis->decode(*s, vorbis->frames))
        App::current().post([file] { logError(resources::asAuthored(file) + ": the sound ends early"); });
    });
  return s;
}

}  // namespace engine
