/*
 * Draws pseudo-random numbers, texts, names and portraits from one generator that the functions
 * here share. RandomInteger and RandomFloat ask it directly, and the others draw through
 * RandomInteger, if they draw at all, so a draw shifts what later calls return. A repeatable run
 * therefore needs SetMainSeed first and then the same calls in the same order. Names come from a
 * fixed list, portraits from the list last given to SetPortraitList.
 */
#include "foundation/spare/RandomHelper.h"

#include <cstdlib>

#include "engine/core/Environment.h"
#include "foundation/random/Random.h"

namespace RandomHelper {
namespace {

using QuellarModules::Random::SubtractiveGenerator;

constexpr std::string_view names =
    "Sarah Jacob Jennifer Keith Emma Noah Olivia Liam Ava Mason Sophia Ethan Isabella Logan Mia Lucas "
    "Amelia Jackson Harper Aiden Evelyn Oliver Abigail Elijah Emily James Elizabeth Benjamin Sofia "
    "William Avery Alexander Ella Michael Scarlett Daniel Grace Henry Chloe Sebastian Victoria Matthew "
    "Riley Samuel Aria David Lily Joseph Aubrey Carter Zoey Owen Penelope Wyatt Lillian John Addison Jack "
    "Layla Luke Natalie Jayden Camila Dylan Hannah Grayson Brooklyn Levi Zoe Isaac Nora Gabriel Leah "
    "Julian Savannah Mateo Audrey Anthony Claire Jaxon Eleanor Lincoln Skylar Joshua Ellie Christopher "
    "Samantha Andrew Stella Theodore Paisley Caleb Violet Ryan Mila Asher Allison Nathan Alexa Thomas "
    "Anna Leo Hazel Isaiah Aaliyah Charles Ariana Josiah Lucy Hudson Caroline Christian Sadie Hunter "
    "Genesis Connor Kennedy Eli Kinsley Ezra Allie Aaron Maya Landon Adeline Adrian Madelyn Jonathan "
    "Quinn Nolan Naomi Jeremiah Elena Easton Ruby Elias Alice Colton Eva Cameron Serenity Carson Autumn "
    "Robert Cora Angel Julia Maverick Piper Nicholas Sophie Dominic Ivy Jaxson Athena Greyson Clara Adam "
    "Vivian Ian Reagan Austin Emilia Santiago Madeline Jordan Peyton Cooper Rylee Brayden Lydia Roman "
    "Delilah Evan Gianna Ezekiel Isabelle Xavier Melody Jose Jade Jace Maria Jameson Lauren Leonardo "
    "Aurora Bryson Nadia Axel Margaret Everett Rose Kayden Iris Miles Mary Sawyer Jasmine";

std::vector<std::string_view> namePool() {
  std::vector<std::string_view> pool;
  // The last name has no space behind it: find gives npos, substr takes the rest, and the loop
  // stops.
  for (std::size_t from = 0, end = 0; end != names.npos; from = end + 1) {
    end = names.find(' ', from);
    pool.push_back(names.substr(from, end - from));
  }
  return pool;
}

SubtractiveGenerator& generator() {
  // Built once, at the first draw or seeding; the remainder makes the clock value fit an int32.
  static SubtractiveGenerator rand(
      static_cast<std::int32_t>(engine::environment().utc().ticks / 10000 % 2147483647));
  return rand;
}

// Borrowed pointers: nothing here deletes a sprite, so each must outlive its place in the list.
std::vector<engine::Sprite*> portraitPool;

// The pool must not be empty, as its size is the divisor.
template <class T>
T pick(const std::vector<T>& pool, std::int32_t seed) {
  if (seed == -1) seed = RandomInteger(0, 1000);
  // The remainder is taken before abs, so even the lowest int32 gives a valid index: seed -7 with
  // 5 entries leaves -2 and picks entry 2.
  return pool[static_cast<std::size_t>(std::abs(seed % static_cast<std::int32_t>(pool.size())))];
}

}  // namespace

void SetMainSeed(std::int32_t seed) {
  generator() = SubtractiveGenerator(seed);
}
void SetPortraitList(std::vector<engine::Sprite*> portraits) {
  portraitPool = std::move(portraits);
}

std::string RandomString(std::int32_t minLength, std::int32_t maxLength, std::string_view characterPool) {
  std::string text;
  // The upper bound is left out in both draws: the default 5 and 10 give 5 to 9 characters, and an
  // index stays below the pool's size.
  for (std::int32_t left = RandomInteger(minLength, maxLength); left > 0; --left)
    text += characterPool.at(
        static_cast<std::size_t>(RandomInteger(0, static_cast<std::int32_t>(characterPool.size()))));
  return text;
}

std::string RandomName(std::int32_t seed) {
  static const std::vector<std::string_view> pool = namePool();
  return std::string(pick(pool, seed));
}

engine::Sprite* RandomPortrait(std::int32_t seed) {
  if (!portraitPool.empty()) return pick(portraitPool, seed);
  engine::logWarning("A list of portraits hasn't been provided to the RandomHelper");
  return nullptr;
}

std::int32_t RandomInteger(std::int32_t min, std::int32_t max) {
  return generator().Range(min, max);
}

// A count of zero or less gives an empty list and draws nothing.
std::vector<std::int32_t> RandomIntegerList(std::int32_t count, std::int32_t min, std::int32_t max) {
  std::vector<std::int32_t> list;
  while (static_cast<std::int32_t>(list.size()) < count) list.push_back(RandomInteger(min, max));
  return list;
}

float RandomFloat() {
  return static_cast<float>(generator().Sample());
}

}  // namespace RandomHelper
