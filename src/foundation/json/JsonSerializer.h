#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/core/Errors.h"
#include "engine/types/Types.h"
#include "foundation/json/MiniJSON.h"

namespace QuellarModules::JSON {

class JsonException : public engine::Error {
  using Error::Error;
  const char* kindName() const override { return "JsonException"; }
};
class DuplicateSerializableNameException : public engine::Error {
  using Error::Error;
  const char* kindName() const override { return "DuplicateSerializableNameException"; }
};

// Keeps a field's JSON raw.
struct MiniJSONValue {
  Value IncomingValue;
};
Value toValue(const MiniJSONValue& v);
bool fromValue(const Value& from, MiniJSONValue& to);

// Turns records into documents and back. A record lists its keys in `fields`; one of a class with a JsonId
// stands under it in "_type_" wherever the declared class does not tell (an older "$type" is still read).
namespace JsonSerializer {

// --- of any type, by its description -------------------------------------------------------------------
Value EncodeValue(const void* value, const engine::ValueType& type);
void DecodeValue(void* value, const engine::ValueType& type, const Value& from);
// A whole record, with its own type id where it has one.
Value EncodeRecord(const void* record, const engine::ValueType& type, const std::type_info& runtimeType);
void ApplyRecord(void* record, const engine::ValueType& type, const Value& from);
std::shared_ptr<void> DecodeRecord(const std::type_info& declared, const engine::ValueType* declaredType, const Value& from);

template <class T>
Value ObjectToHashtable(const T& object) {
  if constexpr (std::is_polymorphic_v<T>) {
    const engine::TypeEntry* entry = engine::types::find(typeid(object));
    return EncodeRecord(dynamic_cast<const void*>(&object), entry && entry->record ? entry->record() : engine::valueType<T>(),
                        typeid(object));
  } else {
    return EncodeRecord(&object, engine::valueType<T>(), typeid(T));
  }
}

template <class T>
std::string Encode(const T& object, bool prettyPrint = false, int indent = 0) {
  if constexpr (engine::detail::kindOf<T>() == engine::Kind::Record)
    return jsonEncode(ObjectToHashtable(object), prettyPrint, indent);
  else
    return jsonEncode(EncodeValue(&object, engine::valueType<T>()), prettyPrint, indent);
}
// None when the text holds no object, or one of a type that is not known.
template <class T>
std::shared_ptr<T> HashtableToObject(const Value& table) {
  if (!table.isTable()) return nullptr;
  if constexpr (std::is_abstract_v<T>) {
    return std::static_pointer_cast<T>(DecodeRecord(typeid(T), nullptr, table));
  } else {
    auto made = DecodeRecord(typeid(T), &engine::valueType<T>(), table);
    if (made) return std::static_pointer_cast<T>(made);
    if (table["$type"].isText() || table["_type_"].isText()) return nullptr;
    auto plain = std::make_shared<T>();  // a class without a TYPE line
    ApplyRecord(plain.get(), engine::valueType<T>(), table);
    return plain;
  }
}
template <class T>
std::shared_ptr<T> Decode(std::string_view text) {
  return HashtableToObject<T>(jsonDecode(text));
}
template <class T>
void ApplyHashtableToObject(T& object, const Value& table) {
  if (table.isTable()) ApplyRecord(&object, engine::valueType<T>(), table);
}

}  // namespace JsonSerializer
}  // namespace QuellarModules::JSON

namespace JsonSerializer = QuellarModules::JSON::JsonSerializer;
