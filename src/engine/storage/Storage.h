#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/types/Value.h"

// What the player's device keeps between runs: one store of keys and values.
namespace engine::storage {

// `folder`: where it lies; empty: the user's folder for application data. A damaged store is as it was in the
// version before; when both are damaged, an entry loses only itself. A store that can't be read just now is
// an InputOutputError: it must not be written over.
void open(const std::string& folder);
const std::string& persistentFolder();

// An entry of another kind gives the default.
std::int32_t getInt(std::string_view key, std::int32_t otherwise = 0);
float getFloat(std::string_view key, float otherwise = 0);
std::string getText(std::string_view key, std::string_view otherwise = {});
// As the version before had it when the store was opened: for who finds a text damaged that reads well.
std::string textBefore(std::string_view key);
void setInt(std::string_view key, std::int32_t value);
void setFloat(std::string_view key, float value);
void setText(std::string_view key, std::string value);
bool has(std::string_view key);
void erase(std::string_view key);
Value exportAll();

// Writes at once, if anything changed. A program killed at any moment leaves the old file or the new one.
// False when it failed; the next call tries again.
bool saveToDisk();
// The version before is the same then: for what nobody gives the player again, should the file be damaged.
bool saveTwiceToDisk();

// Replaces a file as a whole: temporary file, flush, rename. What it replaces may be kept under another name.
void replaceFile(const std::string& file, std::string_view bytes, const std::string& keepOldAs = {});

}  // namespace engine::storage
