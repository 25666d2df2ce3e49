/*
 * Small value types for geometry and colour, with their simple arithmetic inline and the longer
 * algorithms declared for the source file. Vectors feed the rest: quaternions rotate them,
 * matrices place and project them, and rays are built from two. Defaults are neutral, with zero
 * vectors, opaque white, no rotation and the identity matrix, so code can start from one and set
 * only what differs. Each type that has toValue and fromValue here can be stored in a Value.
 */
#pragma once

#include <cmath>
#include <cstdint>

// Space: x right, y up, z away from the viewer. Angles in degrees; +z turns +x towards +y.
namespace engine {

// The name is enough for the declarations below and keeps the header of Value out of this one.
class Value;

inline constexpr float pi = 3.14159265358979f;
inline float radians(float degrees) {
  return degrees * (pi / 180.0f);
}
// `low` must not be above `high`. NaN fails both comparisons and comes back as NaN.
inline float clamp(float v, float low, float high) {
  return v < low ? low : v > high ? high : v;
}
inline float clamp01(float v) {
  return clamp(v, 0, 1);
}
inline float lerp(float a, float b, float t) {
  return a + (b - a) * clamp01(t);
}
// Goes on past the ends: from 0 to 10, t = 1.5 gives 15, where lerp stops at 10.
inline float lerpUnclamped(float a, float b, float t) {
  return a + (b - a) * t;
}
bool aboutEqual(float a, float b);
float perlinNoise(float x, float y);  // in [0, 1]

struct Vec2 {
  float x = 0, y = 0;
  // Every index except 0 gives y.
  float operator[](int i) const { return i ? y : x; }
};
struct Vec3 {
  float x = 0, y = 0, z = 0;
  constexpr Vec3() = default;
  constexpr Vec3(float x, float y, float z = 0) : x(x), y(y), z(z) {}
  // Implicit, so a Vec2 can be passed where a Vec3 is expected and lies at z = 0.
  constexpr Vec3(Vec2 v, float z = 0) : x(v.x), y(v.y), z(z) {}
  constexpr Vec2 xy() const { return {x, y}; }
};
struct Vec4 {
  float x = 0, y = 0, z = 0, w = 0;
};

inline Vec2 operator+(Vec2 a, Vec2 b) {
  return {a.x + b.x, a.y + b.y};
}
inline Vec2 operator-(Vec2 a, Vec2 b) {
  return {a.x - b.x, a.y - b.y};
}
inline Vec2 operator-(Vec2 a) {
  return {-a.x, -a.y};
}
inline Vec2 operator*(Vec2 a, float f) {
  return {a.x * f, a.y * f};
}
inline Vec2 operator*(float f, Vec2 a) {
  return a * f;
}
// Component by component; dot() gives the scalar product.
inline Vec2 operator*(Vec2 a, Vec2 b) {
  return {a.x * b.x, a.y * b.y};
}
inline Vec2 operator/(Vec2 a, float f) {
  return {a.x / f, a.y / f};
}
inline Vec2& operator+=(Vec2& a, Vec2 b) {
  return a = a + b;
}
inline Vec2& operator-=(Vec2& a, Vec2 b) {
  return a = a - b;
}
inline Vec2& operator*=(Vec2& a, float f) {
  return a = a * f;
}
inline Vec3 operator+(Vec3 a, Vec3 b) {
  return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Vec3 operator-(Vec3 a, Vec3 b) {
  return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline Vec3 operator-(Vec3 a) {
  return {-a.x, -a.y, -a.z};
}
inline Vec3 operator*(Vec3 a, float f) {
  return {a.x * f, a.y * f, a.z * f};
}
inline Vec3 operator*(float f, Vec3 a) {
  return a * f;
}
inline Vec3 operator*(Vec3 a, Vec3 b) {
  return {a.x * b.x, a.y * b.y, a.z * b.z};
}
inline Vec3 operator/(Vec3 a, float f) {
  return {a.x / f, a.y / f, a.z / f};
}
inline Vec3& operator+=(Vec3& a, Vec3 b) {
  return a = a + b;
}
inline Vec3& operator-=(Vec3& a, Vec3 b) {
  return a = a - b;
}
inline Vec3& operator*=(Vec3& a, float f) {
  return a = a * f;
}

inline float dot(Vec2 a, Vec2 b) {
  return a.x * b.x + a.y * b.y;
}
inline float dot(Vec3 a, Vec3 b) {
  return a.x * b.x + a.y * b.y + a.z * b.z;
}
// The order matters, since swapping the operands flips the sign: x cross y is +z.
inline Vec3 cross(Vec3 a, Vec3 b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
// Works for types with a dot(), here Vec2 and Vec3.
template <class V>
float length(V v) {
  return std::sqrt(dot(v, v));
}
template <class V>
V normalized(V v) {
  float l = length(v);
  // Vectors too short to have a reliable direction become zero instead of being divided by almost
  // nothing. Quat::look tests for that zero to find unusable input.
  return l > 0.00001f ? v / l : V{};
}
template <class V>
V lerp(V a, V b, float t) {
  return a + (b - a) * clamp01(t);
}
template <class V>
V lerpUnclamped(V a, V b, float t) {
  return a + (b - a) * t;
}
inline float distance(Vec2 a, Vec2 b) {
  return length(a - b);
}
inline float distance(Vec3 a, Vec3 b) {
  return length(a - b);
}
// Vectors are equal when they are about equal.
inline bool operator==(Vec2 a, Vec2 b) {
  // Compares the squared distance, so points closer than about 0.00001 are equal at any magnitude.
  // This does not carry over: a == b and b == c do not imply a == c, which rules it out for
  // hashing or as a sort key.
  return dot(a - b, a - b) < 9.99999944e-11f;
}
inline bool operator==(Vec3 a, Vec3 b) {
  return dot(a - b, a - b) < 9.99999944e-11f;
}

struct Color {
  float r = 1, g = 1, b = 1, a = 1;
  Color withAlpha(float alpha) const { return {r, g, b, alpha}; }
  // Exact, unlike the comparison of vectors.
  friend bool operator==(const Color&, const Color&) = default;
};
// Tints: white leaves the other colour unchanged, and alphas multiply too.
inline Color operator*(Color a, Color b) {
  return {a.r * b.r, a.g * b.g, a.b * b.b, a.a * b.a};
}
// Separate from the template because Color has no + or -.
inline Color lerp(Color a, Color b, float t) {
  t = clamp01(t);
  return {a.r + (b.r - a.r) * t, a.g + (b.g - a.g) * t, a.b + (b.b - a.b) * t, a.a + (b.a - a.a) * t};
}
// 8 bit channels, red lowest: clamped, halves to even.
std::uint32_t toBytes(Color c);

// Minimum corner and size, never normalised.
struct Rect {
  float x = 0, y = 0, width = 0, height = 0;
  Vec2 min() const { return {x, y}; }
  Vec2 max() const { return {x + width, y + height}; }
  Vec2 size() const { return {width, height}; }
  Vec2 center() const { return {x + width / 2, y + height / 2}; }
  // The lower edges belong to the rectangle, the upper ones do not, so a point on the border of
  // two neighbours is in just one. A zero or negative size contains nothing.
  bool contains(Vec2 p) const { return x <= p.x && p.x < x + width && y <= p.y && p.y < y + height; }
};

// Has to keep length 1 to be a pure rotation.
struct Quat {
  float x = 0, y = 0, z = 0, w = 1;
  static Quat axis(float degrees, Vec3 axis);
  static Quat euler(Vec3 degrees);  // about fixed axes: z, then x, then y
  // Valid for any input: a zero `forward` gives no rotation.
  static Quat look(Vec3 forward, Vec3 up = {0, 1, 0});
  Vec3 toEuler() const;
  // Flipping the axis undoes the turn, which is the true inverse only at length 1.
  Quat inverse() const { return {-x, -y, -z, w}; }
};
Quat operator*(Quat a, Quat b);
Vec3 operator*(Quat q, Vec3 v);
Quat slerp(Quat a, Quat b, float t);
Quat slerpUnclamped(Quat a, Quat b, float t);

// Column vectors; m[column][row].
struct Mat4 {
  float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  static Mat4 place(Vec3 move, Quat turn, Vec3 scale);
  static Mat4 orthographic(float left, float right, float bottom, float top, float near, float far);
  static Mat4 perspective(float verticalDegrees, float aspect, float near, float far);
  Mat4 inverse() const;  // a zero scale counts as an inverse of zero
  Vec3 point(Vec3 p) const;
  Vec3 direction(Vec3 d) const;
  Vec3 projected(Vec3 p) const;  // with perspective divide
  // Sixteen floats, column after column, the layout OpenGL expects. Valid only as long as the
  // matrix lives.
  const float* data() const { return &m[0][0]; }
};
Mat4 operator*(const Mat4& a, const Mat4& b);

// `direction` need not have length 1; distances count in multiples of its length, in at() as in
// meetsPlane.
struct Ray {
  Vec3 origin, direction;
  Vec3 at(float distance) const { return origin + direction * distance; }
  // Where it meets a plane, only in front of the origin.
  bool meetsPlane(Vec3 normal, Vec3 pointOnPlane, float& distance) const;
};

// Authored forms: lists of numbers; colours also "#RRGGBB" and "#RRGGBBAA".
Value toValue(const Vec2&);
Value toValue(const Vec3&);
Value toValue(const Vec4&);
Value toValue(const Color&);
Value toValue(const Rect&);
Value toValue(const Quat&);
bool fromValue(const Value&, Vec2&);
bool fromValue(const Value&, Vec3&);
bool fromValue(const Value&, Vec4&);
bool fromValue(const Value&, Color&);
bool fromValue(const Value&, Rect&);
bool fromValue(const Value&, Quat&);  // three numbers: Euler angles

}  // namespace engine
