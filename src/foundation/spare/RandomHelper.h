#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine {
struct Sprite;
}

// Made-up names, texts and pictures, for what only has to look alive.
namespace RandomHelper {

inline constexpr std::string_view DefaultCharacterPool =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz1234567890";

void SetMainSeed(std::int32_t seed);  // of everything here; from the clock at the start
void SetPortraitList(std::vector<engine::Sprite*> portraits);

std::string RandomString(std::int32_t minLength = 5, std::int32_t maxLength = 10,
                         std::string_view characterPool = DefaultCharacterPool);
// The same for the same seed; -1 draws one.
std::string RandomName(std::int32_t seed = -1);
engine::Sprite* RandomPortrait(std::int32_t seed = -1);                   // null without portraits
std::int32_t RandomInteger(std::int32_t min = 0, std::int32_t max = 10);  // the upper bound left out
std::vector<std::int32_t> RandomIntegerList(std::int32_t count, std::int32_t min, std::int32_t max);
float RandomFloat();

}  // namespace RandomHelper
