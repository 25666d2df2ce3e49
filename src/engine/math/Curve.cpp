/*
 * Reads, evaluates and writes curves over time. The text constructor and the factories fill keys_
 * in order of time, and evaluate depends on that order: it folds the time into the span of the
 * keys, finds the two around it and blends them. In a Value a curve is stored as its text.
 */
#include "engine/math/Curve.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/core/Errors.h"
#include "engine/types/Value.h"

namespace engine {
namespace {

// The whole text must be one finite number. A bare point gets a zero in front: ".18" is read as
// "0.18", "-.5" as "-0.5".
bool readNumber(std::string_view text, float& to) {
  std::string padded(text.starts_with('.') ? "0" : text.starts_with("-.") ? "-0" : "");
  padded += text.substr(text.starts_with("-.") ? 1 : 0);
  auto [end, fault] = std::from_chars(padded.data(), padded.data() + padded.size(), to);
  return fault == std::errc() && end == padded.data() + padded.size() && std::isfinite(to);
}

}  // namespace

Curve::Curve(std::string_view text) {
  auto wrong = [&] { return FormatError(fmt::format("Not a curve: \"{}\"", text)); };
  for (std::size_t at = 0; at < text.size();) {
    std::size_t end = std::min(text.find(' ', at), text.size());
    std::string_view word = text.substr(at, end - at);
    at = end + 1;
    if (word.empty()) continue;
    if (word == "loop" || word == "pingpong") {
      wrap_ = word == "loop" ? Wrap::Loop : Wrap::PingPong;
      continue;
    }
    std::size_t equals = word.find('='), slash = word.find('/');
    Key key;
    if (equals == word.npos || !readNumber(word.substr(0, equals), key.time) ||
        !readNumber(word.substr(equals + 1, slash == word.npos ? slash : slash - equals - 1), key.value))
      throw wrong();
    if (slash != word.npos && !readNumber(word.substr(slash + 1), key.inSlope)) throw wrong();
    key.outSlope = key.inSlope;
    // Equal times are allowed and make a step.
    if (!keys_.empty() && key.time < keys_.back().time) throw wrong();
    keys_.push_back(key);
  }
}

Curve Curve::linear(float time0, float value0, float time1, float value1) {
  // The slope below would divide by zero; only the first value is kept.
  if (time0 == time1) return Curve({{time0, value0, 0, 0}});
  float slope = (value1 - value0) / (time1 - time0);
  return Curve({{time0, value0, slope, slope}, {time1, value1, slope, slope}});
}

Curve Curve::easeInOut() {
  return Curve({{0, 0, 0, 0}, {1, 1, 0, 0}});
}

float Curve::evaluate(float time) const {
  if (keys_.empty()) return 0;
  float start = keys_.front().time, end = keys_.back().time, span = end - start;
  if (wrap_ != Wrap::Hold && span > 0 && (time < start || time > end)) {
    // With keys from 0 to 2, time 3.5 is round 1.75 and part 1.5, which Loop keeps and PingPong
    // mirrors to 0.5. Rounding down keeps part from going negative before the start.
    float round = (time - start) / span, whole = std::floor(round);
    float part = (round - whole) * span;
    bool back = wrap_ == Wrap::PingPong && std::fmod(whole, 2.0f) != 0;
    time = back ? end - part : start + part;
  }
  // Negated so that NaN takes the first value too instead of reaching the search.
  if (!(time > start)) return keys_.front().value;
  if (time >= end) return keys_.back().value;
  auto next =
      std::upper_bound(keys_.begin(), keys_.end(), time, [](float t, const Key& k) { return t < k.time; });
  // The time lies strictly between start and end here, so both neighbours exist and dt is above
  // zero.
  const Key &a = *(next - 1), &b = *next;
  float dt = b.time - a.time, t = (time - a.time) / dt, t2 = t * t, t3 = t2 * t;
  // Slopes are per unit of time while t runs from 0 to 1, hence the factor dt.
  return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * dt * a.outSlope + (3 * t2 - 2 * t3) * b.value +
         (t3 - t2) * dt * b.inSlope;
}

std::string Curve::text() const {
  std::string text;
  for (const Key& k : keys_) {
    text += fmt::format("{}{}={}", text.empty() ? "" : " ", k.time, k.value);
    if (k.outSlope != 0) text += fmt::format("/{}", k.outSlope);
  }
  if (wrap_ != Wrap::Hold) text += wrap_ == Wrap::Loop ? " loop" : " pingpong";
  return text;
}

Value toValue(const Curve& c) {
  return c.text();
}

bool fromValue(const Value& v, Curve& to) {
  if (v.isNumber()) {
    to = Curve({{0, static_cast<float>(v.number()), 0, 0}});
    return true;
  }
  if (!v.asText()) return false;
  try {
    // Assigned only once parsing has succeeded, so bad text leaves `to` as it was.
    to = Curve(*v.asText());
    return true;
  } catch (const FormatError&) {
    return false;
  }
}

}  // namespace engine
