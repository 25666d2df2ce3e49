/*
 * Computes noise, rotations, matrices and the meeting of a ray with a plane, and converts the math
 * types to and from Value. Rotations are unit quaternions, made from an axis, Euler angles, a
 * direction or a blend of two; Mat4::place turns one into matrix columns by rotating the scaled
 * axes. Products of quaternions and of matrices apply the right operand first. Reading from a
 * Value reports a wrong form by returning false.
 */
#include "engine/math/Math.h"

#include <fmt/format.h>

#include <algorithm>
#include <bit>
#include <cfloat>
#include <charconv>

#include "engine/types/Value.h"

namespace engine {

// The tolerance is a millionth of the larger magnitude, so 1000 and 1000.0005 are equal. The tiny
// floor lets two zeros pass the strict comparison; against zero, only the very smallest floats
// count as equal.
bool aboutEqual(float a, float b) {
  return std::fabs(b - a) < std::max(1e-6f * std::max(std::fabs(a), std::fabs(b)), 8 * FLT_TRUE_MIN);
}

namespace {

// Unsigned so that negative coordinates and overflow wrap in a defined way. The shifts bring high
// bits down, which matters because gradient uses only the lowest three.
std::uint32_t hash(std::int32_t x, std::int32_t y) {
  std::uint32_t h = static_cast<std::uint32_t>(x) * 0x85EBCA6Bu ^ static_cast<std::uint32_t>(y) * 0xC2B2AE35u;
  h ^= h >> 15;
  h *= 0x2C1B3C6Du;
  h ^= h >> 12;
  h *= 0x297A2D39u;
  return h ^ (h >> 15);
}

// The direction depends only on the corner, so cells that share a corner agree there and the noise
// has no jump between them.
float gradient(std::int32_t x, std::int32_t y, float dx, float dy) {
  static constexpr float d = 0.70710678f;
  static constexpr float directions[8][2] = {{1, 0},  {d, d},   {0, 1},  {-d, d},
                                             {-1, 0}, {-d, -d}, {0, -1}, {d, -d}};
  const float* g = directions[hash(x, y) & 7];
  return g[0] * dx + g[1] * dy;
}

}  // namespace

float perlinNoise(float x, float y) {
  float fx = std::floor(x), fy = std::floor(y);
  // Brings the cell number into the range of an int32; casting a huge float directly would be
  // undefined.
  auto ix = static_cast<std::int32_t>(std::fmod(fx, 65536.0f)),
       iy = static_cast<std::int32_t>(std::fmod(fy, 65536.0f));
  float dx = x - fx, dy = y - fy;
  // Flat at 0 and 1, so the slope does not break at cell borders.
  auto fade = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
  float u = fade(dx), v = fade(dy);
  float low = lerpUnclamped(gradient(ix, iy, dx, dy), gradient(ix + 1, iy, dx - 1, dy), u);
  float high = lerpUnclamped(gradient(ix, iy + 1, dx, dy - 1), gradient(ix + 1, iy + 1, dx - 1, dy - 1), u);
  // Unit gradients keep the blend within about 0.707 either way, which the factor turns into 0.5.
  // At whole coordinates all offsets that count are zero and the result is 0.5.
  return clamp01(lerpUnclamped(low, high, v) * 0.70710678f + 0.5f);
}

// A channel of 0.5 is 127.5 and becomes 128, the even neighbour.
std::uint32_t toBytes(Color c) {
  // Added to so large a number, a float keeps no fraction: the last byte is the nearest one.
  auto byte = [](float v) { return std::bit_cast<std::uint32_t>(clamp01(v) * 255 + 0x1.8p23f) & 0xFF; };
  return byte(c.r) | byte(c.g) << 8 | byte(c.b) << 16 | byte(c.a) << 24;
}

Quat operator*(Quat a, Quat b) {
  return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
          a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

// Needs a unit quaternion; any other length would distort the vector. Gives the same as q · v ·
// inverse of q with fewer multiplications.
Vec3 operator*(Quat q, Vec3 v) {
  Vec3 u{q.x, q.y, q.z};
  Vec3 t = 2 * cross(u, v);
  return v + q.w * t + cross(u, t);
}

Quat Quat::axis(float degrees, Vec3 axis) {
  axis = normalized(axis);
  // Half the angle, because the rotation applies the quaternion on both sides: 90 degrees about z
  // is (0, 0, 0.707, 0.707) and takes +x to +y.
  float half = radians(degrees) / 2, s = std::sin(half);
  return {axis.x * s, axis.y * s, axis.z * s, std::cos(half)};
}

Quat Quat::euler(Vec3 d) {
  return axis(d.y, {0, 1, 0}) * axis(d.x, {1, 0, 0}) * axis(d.z, {0, 0, 1});
}

Vec3 Quat::toEuler() const {
  // The rotation's matrix is Ry · Rx · Rz.
  Vec3 forward = *this * Vec3{0, 0, 1}, right = *this * Vec3{1, 0, 0}, up = *this * Vec3{0, 1, 0};
  // Rounding can push the sine slightly past 1, where asin would give NaN.
  float sinX = clamp(-forward.y, -1, 1);
  constexpr float toDegrees = 180 / pi;
  // Negative angles move up a full turn: -90 becomes 270.
  auto positive = [](float a) { return a < 0 ? a + 360 : a; };
  // Looking straight up or down, the turns about y and z share one axis and forward.x and
  // forward.z vanish. The whole turn is then given to y, with z as 0.
  if (std::fabs(sinX) > 0.99999f)
    return {positive(std::asin(sinX) * toDegrees), positive(std::atan2(-right.z, right.x) * toDegrees), 0};
  return {positive(std::asin(sinX) * toDegrees), positive(std::atan2(forward.x, forward.z) * toDegrees),
          positive(std::atan2(right.y, up.y) * toDegrees)};
}

Quat Quat::look(Vec3 forward, Vec3 up) {
  Vec3 f = normalized(forward);
  if (dot(f, f) == 0) return {};
  Vec3 r = normalized(cross(up, f));
  // `up` is zero or parallel to `forward`. Any other axis will do, as long as it is not parallel
  // as well, hence the test on f.y.
  if (dot(r, r) == 0) r = normalized(cross(std::fabs(f.y) < 0.9f ? Vec3{0, 1, 0} : Vec3{0, 0, -1}, f));
  Vec3 u = cross(f, r);
  // r, u and f are the columns of a rotation matrix. Each branch takes the root for a component
  // that is not small, so that the division by s, four times that component, stays accurate.
  // Looking along -z has trace -1 and ends in the u.y branch as (0, 1, 0, 0), a half turn about y.
  float trace = r.x + u.y + f.z;
  if (trace > 0) {
    float s = std::sqrt(trace + 1) * 2;
    return {(u.z - f.y) / s, (f.x - r.z) / s, (r.y - u.x) / s, s / 4};
  }
  if (r.x > u.y && r.x > f.z) {
    float s = std::sqrt(1 + r.x - u.y - f.z) * 2;
    return {s / 4, (u.x + r.y) / s, (f.x + r.z) / s, (u.z - f.y) / s};
  }
  if (u.y > f.z) {
    float s = std::sqrt(1 + u.y - r.x - f.z) * 2;
    return {(u.x + r.y) / s, s / 4, (f.y + u.z) / s, (f.x - r.z) / s};
  }
  float s = std::sqrt(1 + f.z - r.x - u.y) * 2;
  return {(f.x + r.z) / s, (f.y + u.z) / s, s / 4, (r.y - u.x) / s};
}

Quat slerpUnclamped(Quat a, Quat b, float t) {
  float cosine = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
  // A quaternion and its negative are the same rotation; flipping one takes the shorter way round.
  if (cosine < 0) {
    b = {-b.x, -b.y, -b.z, -b.w};
    cosine = -cosine;
  }
  float wa = 1 - t, wb = t;
  // For nearly equal rotations the sine would come close to zero, so the plain linear weights
  // stay. The division by the length below makes up for their shortening.
  if (cosine < 0.9995f) {
    float angle = std::acos(cosine), s = std::sin(angle);
    wa = std::sin((1 - t) * angle) / s;
    wb = std::sin(t * angle) / s;
  }
  Quat q{a.x * wa + b.x * wb, a.y * wa + b.y * wb, a.z * wa + b.z * wb, a.w * wa + b.w * wb};
  float l = std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
  return l > 0 ? Quat{q.x / l, q.y / l, q.z / l, q.w / l} : Quat{};
}
Quat slerp(Quat a, Quat b, float t) {
  return slerpUnclamped(a, b, clamp01(t));
}

// Column c of the result is `a` applied to column c of `b`.
Mat4 operator*(const Mat4& a, const Mat4& b) {
  Mat4 r;
  for (int c = 0; c < 4; ++c)
    for (int i = 0; i < 4; ++i)
      r.m[c][i] =
          a.m[0][i] * b.m[c][0] + a.m[1][i] * b.m[c][1] + a.m[2][i] * b.m[c][2] + a.m[3][i] * b.m[c][3];
  return r;
}

// Scales first, then turns, then moves: the columns are where the three scaled axes and the origin
// end up.
Mat4 Mat4::place(Vec3 move, Quat turn, Vec3 scale) {
  Vec3 x = turn * Vec3{scale.x, 0, 0}, y = turn * Vec3{0, scale.y, 0}, z = turn * Vec3{0, 0, scale.z};
  return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {move.x, move.y, move.z, 1}}};
}

// The view looks along -z: z = -n maps to depth -1 and z = -f to 1. Opposite sides must differ.
Mat4 Mat4::orthographic(float l, float r, float b, float t, float n, float f) {
  Mat4 m;
  m.m[0][0] = 2 / (r - l);
  m.m[1][1] = 2 / (t - b);
  m.m[2][2] = -2 / (f - n);
  m.m[3][0] = -(r + l) / (r - l);
  m.m[3][1] = -(t + b) / (t - b);
  m.m[3][2] = -(f + n) / (f - n);
  return m;
}

Mat4 Mat4::perspective(float degrees, float aspect, float n, float f) {
  float s = 1 / std::tan(radians(degrees) / 2);
  Mat4 m;
  m.m[0][0] = s / aspect;
  m.m[1][1] = s;
  m.m[2][2] = -(f + n) / (f - n);
  // Puts -z into w, so that the divide in projected() shrinks what is farther away.
  m.m[2][3] = -1;
  m.m[3][2] = -2 * f * n / (f - n);
  // A Mat4 starts as the identity, so this 1 has to be cleared.
  m.m[3][3] = 0;
  return m;
}

Mat4 Mat4::inverse() const {
  // Gauss-Jordan with pivoting; a column without a pivot (a zero scale) gives a zero row.
  float a[4][8];
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) {
      // Rows here are rows of the matrix, while m stores columns, hence the swapped indices. The
      // right half starts as the identity and becomes the inverse.
      a[r][c] = m[c][r];
      a[r][c + 4] = r == c;
    }
  bool used[4] = {};
  int rowOf[4] = {-1, -1, -1, -1};
  for (int c = 0; c < 4; ++c) {
    int best = -1;
    // The largest entry among unused rows loses the least precision. Rows are not swapped; rowOf
    // remembers which one solved each column.
    for (int r = 0; r < 4; ++r)
      if (!used[r] && (best < 0 || std::fabs(a[r][c]) > std::fabs(a[best][c]))) best = r;
    if (best < 0 || std::fabs(a[best][c]) < 1e-30f) continue;
    used[best] = true;
    rowOf[c] = best;
    float pivot = a[best][c];
    for (float& v : a[best]) v /= pivot;
    for (int r = 0; r < 4; ++r) {
      float factor = a[r][c];
      if (r == best || factor == 0) continue;
      for (int k = 0; k < 8; ++k) a[r][k] -= factor * a[best][k];
    }
  }
  Mat4 result;
  // A scale of (2, 0, 4) comes out as (0.5, 0, 0.25).
  for (int r = 0; r < 4; ++r)
    for (int c = 0; c < 4; ++c) result.m[c][r] = rowOf[r] < 0 ? 0 : a[rowOf[r]][c + 4];
  return result;
}

// Leaves out the translation in column 3, which point() adds.
Vec3 Mat4::direction(Vec3 d) const {
  return {m[0][0] * d.x + m[1][0] * d.y + m[2][0] * d.z, m[0][1] * d.x + m[1][1] * d.y + m[2][1] * d.z,
          m[0][2] * d.x + m[1][2] * d.y + m[2][2] * d.z};
}
Vec3 Mat4::point(Vec3 p) const {
  return direction(p) + Vec3{m[3][0], m[3][1], m[3][2]};
}
Vec3 Mat4::projected(Vec3 p) const {
  float w = m[0][3] * p.x + m[1][3] * p.y + m[2][3] * p.z + m[3][3];
  // Without a usable w the point is returned undivided.
  return w == 0 ? point(p) : point(p) / w;
}

bool Ray::meetsPlane(Vec3 normal, Vec3 pointOnPlane, float& distance) const {
  float along = dot(direction, normal);
  if (aboutEqual(along, 0)) return false;
  // Counted in lengths of `direction`: from height 5 along (0, -2, 0) the ground is at 2.5. It is
  // written even when the plane lies behind and the result is false.
  distance = dot(pointOnPlane - origin, normal) / along;
  return distance > 0;
}

namespace {

Value listOf(std::initializer_list<float> numbers) {
  List list;
  for (float n : numbers) list.emplace_back(n);
  return list;
}

// Checks every element before writing, so a bad list changes no target. A shorter list leaves the
// remaining targets alone; `targets` must hold `most` pointers.
bool readNumbers(const Value& v, float* const* targets, std::size_t least, std::size_t most) {
  const List* list = v.asList();
  if (!list || list->size() < least || list->size() > most) return false;
  for (const Value& n : *list)
    if (!n.isNumber()) return false;
  for (std::size_t i = 0; i < list->size(); ++i) *targets[i] = static_cast<float>((*list)[i].number());
  return true;
}

}  // namespace

Value toValue(const Vec2& v) {
  return listOf({v.x, v.y});
}
Value toValue(const Vec3& v) {
  return listOf({v.x, v.y, v.z});
}
Value toValue(const Vec4& v) {
  return listOf({v.x, v.y, v.z, v.w});
}
Value toValue(const Rect& v) {
  return listOf({v.x, v.y, v.width, v.height});
}
Value toValue(const Quat& q) {
  return listOf({q.x, q.y, q.z, q.w});
}
Value toValue(const Color& c) {
  std::uint32_t b = toBytes(c);
  // Red is the lowest byte but is written first.
  return fmt::format("{:02X}{:02X}{:02X}{:02X}", b & 255, b >> 8 & 255, b >> 16 & 255, b >> 24);
}

bool fromValue(const Value& v, Vec2& to) {
  float* t[] = {&to.x, &to.y};
  return readNumbers(v, t, 2, 2);
}
bool fromValue(const Value& v, Vec3& to) {
  float* t[] = {&to.x, &to.y, &to.z};
  // Two numbers leave z unread, so an old value must not remain.
  if (v.asList() && v.asList()->size() == 2) to.z = 0;
  return readNumbers(v, t, 2, 3);
}
bool fromValue(const Value& v, Vec4& to) {
  float* t[] = {&to.x, &to.y, &to.z, &to.w};
  return readNumbers(v, t, 4, 4);
}
bool fromValue(const Value& v, Rect& to) {
  float* t[] = {&to.x, &to.y, &to.width, &to.height};
  return readNumbers(v, t, 4, 4);
}
bool fromValue(const Value& v, Quat& to) {
  // Three numbers are Euler angles in degrees; four are taken as they are, without normalising.
  if (v.asList() && v.asList()->size() == 3) {
    Vec3 angles;
    if (!fromValue(v, angles)) return false;
    to = Quat::euler(angles);
    return true;
  }
  float* t[] = {&to.x, &to.y, &to.z, &to.w};
  return readNumbers(v, t, 4, 4);
}
bool fromValue(const Value& v, Color& to) {
  if (const std::string* text = v.asText()) {
    std::string_view digits = *text;
    if (digits.starts_with('#')) digits.remove_prefix(1);
    if (digits.size() != 6 && digits.size() != 8) return false;
    std::uint32_t n = 0;
    auto [end, fault] = std::from_chars(digits.data(), digits.data() + digits.size(), n, 16);
    // from_chars stops at the first character that is no hex digit, so the end must be checked
    // too.
    if (fault != std::errc() || end != digits.data() + digits.size()) return false;
    // Six digits get full alpha: FF8000 becomes FF8000FF.
    if (digits.size() == 6) n = n << 8 | 255;
    to = {(n >> 24) / 255.0f, (n >> 16 & 255) / 255.0f, (n >> 8 & 255) / 255.0f, (n & 255) / 255.0f};
    return true;
  }
  float* t[] = {&to.r, &to.g, &to.b, &to.a};
  if (v.asList() && v.asList()->size() == 3) to.a = 1;
  return readNumbers(v, t, 3, 4);
}

}  // namespace engine
