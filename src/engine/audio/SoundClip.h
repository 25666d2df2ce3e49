#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace engine {

// A sound in memory: 16 bit samples, one or two channels.
class SoundClip {
 public:
  struct Samples {
    std::vector<std::int16_t> data;  // channels side by side
    int channels = 1, rate = 48000;
    std::size_t frames() const { return data.size() / static_cast<std::size_t>(channels); }
  };

  SoundClip(std::string name, Samples samples)
      : name_(std::move(name)), samples_(std::make_shared<const Samples>(std::move(samples))) {}
  const std::string& name() const { return name_; }
  float length() const { return static_cast<float>(samples_->frames()) / static_cast<float>(samples_->rate); }
  // The mixer keeps them while they sound.
  const std::shared_ptr<const Samples>& samples() const { return samples_; }

  // Throws a FormatError for what is no sound of that kind.
  static Samples readWave(const std::string& bytes);
  static Samples readVorbis(const std::string& bytes);

 private:
  std::string name_;
  std::shared_ptr<const Samples> samples_;
};

}  // namespace engine
