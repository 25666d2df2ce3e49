/*
 * Counts the members of an aggregate at compile time by trying ever longer brace initialisations,
 * then binds that many names to the object and ties them into a tuple. The tuple holds references,
 * so a write through it changes the struct itself, and it must not outlive that struct.
 */
#pragma once

#include <cstddef>
#include <memory>
#include <tuple>
#include <type_traits>
#include <utility>

// The members of a plain struct as a tuple of references, found by the compiler.
namespace QuellarModules::DI::members {

// Stands in for a member of whatever type. The conversion needs no body, because it is used only
// inside a requires expression, which is never evaluated.
struct Anything {
  template <class T>
  operator T() const;
};

// True when S can be brace-initialised from as many values as there are indices; the comma
// expression just turns each index into one Anything.
template <class S, std::size_t... I>
constexpr bool takes(std::index_sequence<I...>) {
  return requires { S{(static_cast<void>(I), Anything{})...}; };
}
// Adds one initialiser at a time until S refuses. A struct of two pointers takes one and two but
// not three, so the recursion stops with N = 2.
template <class S, std::size_t N = 0>
constexpr std::size_t count() {
  if constexpr (takes<S>(std::make_index_sequence<N + 1>()))
    return count<S, N + 1>();
  else
    return N;
}

// Each list extends the one before it, so DI_M3 expands to m1, m2, m3.
#define DI_M1 m1
#define DI_M2 DI_M1, m2
#define DI_M3 DI_M2, m3
#define DI_M4 DI_M3, m4
#define DI_M5 DI_M4, m5
#define DI_M6 DI_M5, m6
#define DI_M7 DI_M6, m7
#define DI_M8 DI_M7, m8
#define DI_M9 DI_M8, m9
#define DI_M10 DI_M9, m10
#define DI_M11 DI_M10, m11
#define DI_M12 DI_M11, m12
#define DI_M13 DI_M12, m13
#define DI_M14 DI_M13, m14
#define DI_M15 DI_M14, m15
#define DI_M16 DI_M15, m16
#define DI_M17 DI_M16, m17
#define DI_M18 DI_M17, m18
#define DI_M19 DI_M18, m19
#define DI_M20 DI_M19, m20
#define DI_M21 DI_M20, m21
#define DI_M22 DI_M21, m22
#define DI_M23 DI_M22, m23
#define DI_M24 DI_M23, m24
#define DI_CASE(n, ...)                 \
  else if constexpr (count<S>() == n) { \
    auto& [__VA_ARGS__] = system;       \
    return std::tie(__VA_ARGS__);       \
  }

template <class S>
auto of(S& system) {
  static_assert(std::is_aggregate_v<S> && !std::is_polymorphic_v<S>,
                "a system is a plain struct without base classes");
  static_assert(count<S>() <= 24, "more members than this file knows: add a line to both lists");
  // A structured binding needs at least one name, so the empty struct is handled apart. This `if`
  // also opens the chain that each DI_CASE continues with `else`.
  if constexpr (count<S>() == 0) return std::tie();
  DI_CASE(1, DI_M1)
  DI_CASE(2, DI_M2)
  DI_CASE(3, DI_M3)
  DI_CASE(4, DI_M4)
  DI_CASE(5, DI_M5)
  DI_CASE(6, DI_M6)
  DI_CASE(7, DI_M7)
  DI_CASE(8, DI_M8)
  DI_CASE(9, DI_M9)
  DI_CASE(10, DI_M10)
  DI_CASE(11, DI_M11)
  DI_CASE(12, DI_M12)
  DI_CASE(13, DI_M13)
  DI_CASE(14, DI_M14)
  DI_CASE(15, DI_M15)
  DI_CASE(16, DI_M16)
  DI_CASE(17, DI_M17)
  DI_CASE(18, DI_M18)
  DI_CASE(19, DI_M19)
  DI_CASE(20, DI_M20)
  DI_CASE(21, DI_M21)
  DI_CASE(22, DI_M22)
  DI_CASE(23, DI_M23)
  DI_CASE(24, DI_M24)
}

#undef DI_CASE
#undef DI_M1
#undef DI_M2
#undef DI_M3
#undef DI_M4
#undef DI_M5
#undef DI_M6
#undef DI_M7
#undef DI_M8
#undef DI_M9
#undef DI_M10
#undef DI_M11
#undef DI_M12
#undef DI_M13
#undef DI_M14
#undef DI_M15
#undef DI_M16
#undef DI_M17
#undef DI_M18
#undef DI_M19
#undef DI_M20
#undef DI_M21
#undef DI_M22
#undef DI_M23
#undef DI_M24

}  // namespace QuellarModules::DI::members
