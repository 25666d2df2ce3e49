/*
 * Converts item ids and amounts to and from text and engine values. Reading reports failure
 * through its result and leaves the target untouched.
 */
#include "meta/economy/items/GameItems.h"

#include <cmath>

#include "engine/storage/Codecs.h"

std::string GameItemIdSerializer::Serialize(const GameItemId& id) {
  return id.Domain().empty() ? id.Item() : id.Domain() + DELIMITER + id.Item();
}

GameItemId GameItemIdSerializer::Deserialize(std::string_view text) {
  // Splits at the last delimiter, so a domain may contain one but an item may not, or it wouldn't
  // survive the round trip. Text without a delimiter is an item with an empty domain.
  std::size_t dot = text.rfind(DELIMITER);
  if (dot == text.npos) return {"", std::string(text)};
  return {std::string(text.substr(0, dot)), std::string(text.substr(dot + 1))};
}

std::string GameItemId::SerializedId() const {
  return GameItemIdSerializer::Serialize(*this);
}

engine::Value toValue(const GameItemId& id) {
  return engine::Table{{"id", id.SerializedId()}};
}
bool fromValue(const engine::Value& from, GameItemId& id) {
  // Accepts both a table with an "id" and the bare text, the form in which amounts store it.
  const engine::Value& text = from.isTable() ? from["id"] : from;
  if (!text.isText()) return false;
  id = GameItemIdSerializer::Deserialize(*text.asText());
  return true;
}

engine::Value toValue(const GameItemAmount& amount) {
  return engine::Table{{"id", amount.Id.SerializedId()},
                       {"amount", engine::Value(std::int64_t{amount.Amount})}};
}
bool fromValue(const engine::Value& from, GameItemAmount& amount) {
  // Filled on the side, so a bad amount doesn't leave a half-read result. A missing amount keeps
  // its default.
  GameItemAmount read;
  if (!from.isTable() || !fromValue(from["id"], read.Id)) return false;
  if (const engine::Value& count = from["amount"]; !count.isNull()) {
    // The range is checked before the cast, which is undefined for values that don't fit. Then 2.5
    // fails, because it casts to 2.
    if (!count.isNumber() || std::abs(count.number()) > 2147483647 ||
        count.number() != static_cast<std::int32_t>(count.number()))
      return false;
    read.Amount = static_cast<std::int32_t>(count.number());
  }
  amount = read;
  return true;
}

// Every default-made id is a fresh random one, so events can be grouped by package.
GameItemsPackageId::GameItemsPackageId() : id_(engine::codecs::randomGuid()) {}
