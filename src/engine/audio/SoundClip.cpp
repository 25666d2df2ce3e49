#include "engine/audio/SoundClip.h"

#include <fmt/format.h>

#include <climits>
#include <cstdlib>
#include <cstring>

#include "engine/core/Errors.h"
#include "engine/resources/Resources.h"

#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wall"
#pragma clang diagnostic ignored "-Wextra"
#define STB_VORBIS_NO_STDIO
#define STB_VORBIS_NO_PUSHDATA_API
#include <stb/stb_vorbis.h>
#undef L
#undef C
#undef R
#pragma clang diagnostic pop

namespace engine {
namespace {

std::uint32_t number(const std::string& bytes, std::size_t at, int size) {
  std::uint32_t n = 0;
  for (int i = size - 1; i >= 0; --i)
    n = n << 8 | static_cast<std::uint8_t>(bytes[at + static_cast<std::size_t>(i)]);
  return n;
}

SoundClip::Samples checked(SoundClip::Samples s) {
  if (s.channels < 1 || s.channels > 2) throw FormatError(fmt::format("a sound of {} channels", s.channels));
  if (s.rate < 4000 || s.rate > 192000)
    throw FormatError(fmt::format("a sound of {} samples a second", s.rate));
  if (s.frames() == 0) throw FormatError("an empty sound");
  return s;
}

template <SoundClip::Samples (*read)(const std::string&)>
resources::Loaded load(const std::string& bytes, const std::string& file, const std::string& path) {
  try {
    return resources::loaded(std::make_shared<SoundClip>(resources::nameOf(path), read(bytes)));
  } catch (const FormatError& error) {
    throw FormatError(fmt::format("{}: {}", file, error.what()));
  }
}
ASSET_LOADER(wave, ".wav", SoundClip, load<SoundClip::readWave>)
ASSET_LOADER(vorbis, ".ogg", SoundClip, load<SoundClip::readVorbis>)

}  // namespace

SoundClip::Samples SoundClip::readWave(const std::string& bytes) {
  if (bytes.size() < 12 || bytes.compare(0, 4, "RIFF") != 0 || bytes.compare(8, 4, "WAVE") != 0)
    throw FormatError("no wave file");
  Samples s;
  bool known = false;
  for (std::size_t at = 12; at + 8 <= bytes.size();) {
    std::size_t size = number(bytes, at + 4, 4), left = bytes.size() - at - 8;
    if (size > left) throw FormatError("the wave file is cut short");
    std::string_view name(bytes.data() + at, 4);
    at += 8;
    if (name == "fmt " && size >= 16) {
      if (number(bytes, at, 2) != 1 || number(bytes, at + 14, 2) != 16)
        throw FormatError("only 16 bit waves are known");
      s.channels = static_cast<int>(number(bytes, at + 2, 2));
      s.rate = static_cast<int>(number(bytes, at + 4, 4));
      known = true;
    } else if (name == "data") {
      if (!known || s.channels < 1) throw FormatError("the wave file has no format");
      s.data.resize(size / 2 / static_cast<std::size_t>(s.channels) * static_cast<std::size_t>(s.channels));
      if (!s.data.empty()) std::memcpy(s.data.data(), bytes.data() + at, s.data.size() * 2);
      return checked(std::move(s));
    }
    at += size + size % 2;
  }
  throw FormatError("the wave file has no samples");
}

SoundClip::Samples SoundClip::readVorbis(const std::string& bytes) {
  if (bytes.size() > INT_MAX) throw FormatError("the sound is too long");
  Samples s;
  short* data = nullptr;
  int frames = stb_vorbis_decode_memory(reinterpret_cast<const unsigned char*>(bytes.data()),
                                        static_cast<int>(bytes.size()), &s.channels, &s.rate, &data);
  if (frames > 0) s.data.assign(data, data + static_cast<std::ptrdiff_t>(frames) * s.channels);
  std::free(data);
  if (frames <= 0) throw FormatError("no Vorbis sound");
  return checked(std::move(s));
}

}  // namespace engine
