#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace engine {

// Room that is not filled with zeros first: for a minute of music that takes longer than to decode its
// beginning.
template <class T>
struct Unfilled : std::allocator<T> {
  void construct(T*) {}
};

// A sound in memory: 16 bit samples, one or two channels.
class SoundClip {
 public:
  struct Samples {
    std::vector<std::int16_t, Unfilled<std::int16_t>> data;  // channels side by side
    int channels = 1, rate = 48000;
    // Frames that may be read: a worker may still be decoding the rest.
    std::atomic<std::size_t> ready = SIZE_MAX;
    std::size_t frames() const { return data.size() / static_cast<std::size_t>(channels); }
  };

  SoundClip(std::string name, std::shared_ptr<const Samples> samples)
      : name_(std::move(name)), samples_(std::move(samples)) {}
  const std::string& name() const { return name_; }
  float length() const { return static_cast<float>(samples_->frames()) / static_cast<float>(samples_->rate); }
  // The mixer keeps them while they sound.
  const std::shared_ptr<const Samples>& samples() const { return samples_; }

  // Throw a FormatError for what is no sound of that kind.
  static std::shared_ptr<const Samples> readWave(const std::string& bytes);
  // The first second is there at once. A worker decodes the rest, much faster than it plays; should that end
  // early, a line in the log names the file.
  static std::shared_ptr<const Samples> readVorbis(const std::string& bytes, const std::string& file);

 private:
  std::string name_;
  std::shared_ptr<const Samples> samples_;
};

}  // namespace engine
