#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

class Value;

// A value over time: cubic Hermite between keys. Outside its keys the end value holds, or the curve repeats.
// Written "0=0/6 .18=1": time=value/slope, slope 0 when left out, "loop" or "pingpong" at the end.
class Curve {
 public:
  struct Key {
    float time = 0, value = 0, inSlope = 0, outSlope = 0;
    friend bool operator==(const Key&, const Key&) = default;
  };
  enum class Wrap : std::uint8_t { Hold, Loop, PingPong };

  Curve() = default;
  explicit Curve(std::vector<Key> keys, Wrap wrap = Wrap::Hold) : keys_(std::move(keys)), wrap_(wrap) {}
  // Throws a FormatError that shows the text.
  explicit Curve(std::string_view text);
  static Curve linear(float time0, float value0, float time1, float value1);
  static Curve easeInOut();  // 0 to 1 in one second, flat ends

  float evaluate(float time) const;  // 0 without keys
  // Time of the last key, 0 without keys.
  float duration() const { return keys_.empty() ? 0 : keys_.back().time; }
  const std::vector<Key>& keys() const { return keys_; }
  Wrap wrap() const { return wrap_; }
  bool empty() const { return keys_.empty(); }
  std::string text() const;
  friend bool operator==(const Curve&, const Curve&) = default;

 private:
  std::vector<Key> keys_;
  Wrap wrap_ = Wrap::Hold;
};

Value toValue(const Curve&);
bool fromValue(const Value&, Curve&);

}  // namespace engine
