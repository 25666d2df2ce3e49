#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/types/Value.h"

// Small state that survives restarts. Names are stored as digests; a signed text that was changed from
// outside reads as it was in the store's version before, or as its default. Changes reach the disk late in a
// frame, at most once in ten seconds, and on pause.
namespace QuellarPlayerPrefs {

const std::string& HashName(std::string_view name);

bool GetBool(std::string_view name, bool defaultValue = false);
void SetBool(std::string_view name, bool value);
std::int32_t GetInt(std::string_view name, std::int32_t defaultValue = 0);
void SetInt(std::string_view name, std::int32_t value);
float GetFloat(std::string_view name, float defaultValue = 0);
void SetFloat(std::string_view name, float value);
std::string GetString(std::string_view name, std::string_view defaultValue = {});
void SetString(std::string_view name, std::string_view value);
std::string GetSignedString(std::string_view name, std::string_view defaultValue);
void SetSignedString(std::string_view name, std::string_view value);
inline std::string GetSecuredString(std::string_view name, std::string_view defaultValue) {
  return GetSignedString(name, defaultValue);
}
inline void SetSecuredString(std::string_view name, std::string_view value) {
  SetSignedString(name, value);
}
bool HasKey(std::string_view name);
void DeleteKey(std::string_view name);
// All that is stored, for reports that leave the phone: without the secret it is signed with.
engine::Value ExportAll();

// Asks for a write to disk; writes nothing itself.
void Save();
// Once at start-up. While `pauseSave` answers true, writes wait.
void Configure(std::function<bool()> pauseSave = nullptr, std::int32_t minimumSecondsBetweenSaves = 10);

}  // namespace QuellarPlayerPrefs

namespace QuellarPrefsExtensions {

// 64 hexadecimal digits over the value followed by the salt.
std::string QuellarPlayerPrefsHash(std::string_view value, std::string_view salt);
// What this installation signs with: the build's secret, or a random one of its own where the build has none.
std::string GetGameSecret();

}  // namespace QuellarPrefsExtensions
