/*
 * Evaluates values that vary over a particle's life, and converts them and plain ranges to and
 * from their written form. The shortest fitting form is written, and reading recognizes the mode
 * by the kind of value found. A target is changed only when reading succeeds.
 */
#include "engine/particles/ParticleValues.h"

namespace engine {

Value toValue(const Range& r) {
  return r.min == r.max ? Value(r.min) : Value(List{Value(r.min), Value(r.max)});
}

bool fromValue(const Value& from, Range& to) {
  if (from.isNumber()) {
    to = Range(static_cast<float>(from.number()));
    return true;
  }
  const List* list = from.asList();
  if (!list || list->size() != 2 || !(*list)[0].isNumber() || !(*list)[1].isNumber()) return false;
  to = {static_cast<float>((*list)[0].number()), static_cast<float>((*list)[1].number())};
  return true;
}

// Two curves are both evaluated first, then mixed: 2 and 4 at a draw of 0.25 give 2.5, times the
// factor.
float ParticleValue::evaluate(float life, float draw) const {
  switch (mode) {
    case Mode::Constant:
      return constants.min * factor;
    case Mode::TwoConstants:
      return constants.at(draw) * factor;
    case Mode::Curve:
      return curves[0].evaluate(life) * factor;
    case Mode::TwoCurves:
      return Range(curves[0].evaluate(life), curves[1].evaluate(life)).at(draw) * factor;
  }
  return 0;
}

Value toValue(const ParticleValue& v) {
  Value plain;
  if (v.mode <= ParticleValue::Mode::TwoConstants)
    plain = toValue(v.constants);
  else
    plain = v.mode == ParticleValue::Mode::Curve ? toValue(v.curves[0])
                                                 : Value(List{toValue(v.curves[0]), toValue(v.curves[1])});
  return v.factor == 1 ? plain : Value(Table{{"value", plain}, {"factor", v.factor}});
}

bool fromValue(const Value& from, ParticleValue& to) {
  using Mode = ParticleValue::Mode;
  if (from.isTable()) {
    // A table inside a table is refused, so this calls itself once at most. The factor is set
    // last, since reading the plain value resets it to 1.
    if (from["value"].isTable() || !fromValue(from["value"], to)) return false;
    to.factor = static_cast<float>(from["factor"].number(1));
    return true;
  }
  ParticleValue read;
  const List* list = from.asList();
  // Constants are tried first; a list of two curves fails there and falls through to the last
  // branch.
  if (fromValue(from, read.constants)) {
    read.mode = list ? Mode::TwoConstants : Mode::Constant;
  } else if (from.isText()) {
    read.mode = Mode::Curve;
    if (!fromValue(from, read.curves[0])) return false;
  } else {
    read.mode = Mode::TwoCurves;
    if (!list || list->size() != 2 || !fromValue((*list)[0], read.curves[0]) ||
        !fromValue((*list)[1], read.curves[1]))
      return false;
  }
  to = std::move(read);
  return true;
}

}  // namespace engine
