#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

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

// On a TYPE line: records of this class may stand in a list or map of a base class without an id of their
// own.
struct JsonOmitValidatingPolymorphism {};

// Turns records into documents and back. A record lists its keys in `fields`, and may have a PreSerialize()
// and a PostDeserialize(). One of a class with a JsonId stands under it in "_type_" wherever the declared
// class does not tell (an older "$type" is still read).
namespace JsonSerializer {

// --- of any type, by its description -------------------------------------------------------------------
Value EncodeValue(const void* value, const engine::ValueType& type);
void DecodeValue(void* value, const engine::ValueType& type, const Value& from);
// `record` is the most derived object; `declared` describes the class it is known as, null if that is no
// record.
Value EncodeRecord(void* record, const std::type_info& runtime, const engine::ValueType* declared,
                   bool withId);
// A new record of the declared class or the one that the document names; none when that is not known.
std::shared_ptr<void> DecodeRecord(const engine::ValueType& declared, const Value& from);
// The same for a tree that nobody else holds: its texts are moved, not copied.
void DecodeOwnValue(void* value, const engine::ValueType& type, const Value& from);

namespace detail {
template <class T>
constexpr bool isRecord = engine::detail::kindOf<T>() == engine::Kind::Record;
template <class T>
Value encode(const T& object, bool withId) {
  const engine::ValueType& type = engine::valueType<T>();
  if constexpr (engine::detail::OwnedOf<T>::value) {  // as for the record itself
    const std::type_info* runtime = nullptr;
    if (void* record = withId ? type.get(&object, runtime) : nullptr)
      return EncodeRecord(record, *runtime, type.element ? &type.element() : nullptr, true);
  }
  if constexpr (!isRecord<T>)
    return EncodeValue(&object, type);
  else if constexpr (std::is_polymorphic_v<T>)
    return EncodeRecord(const_cast<void*>(dynamic_cast<const void*>(&object)), typeid(object), &type, withId);
  else
    return EncodeRecord(const_cast<T*>(&object), typeid(T), &type, withId);
}
template <class T>
std::shared_ptr<T> decode(const Value& from, void (*into)(void*, const engine::ValueType&, const Value&)) {
  std::shared_ptr<T> object;
  if constexpr (isRecord<T>) {
    if (from.isTable()) into(&object, engine::valueType<std::shared_ptr<T>>(), from);
  } else if (!from.isNull()) {
    object = std::make_shared<T>();
    into(object.get(), engine::valueType<T>(), from);
  }
  return object;
}
}  // namespace detail

// The record alone, without an id of its own.
template <class T>
Value ObjectToHashtable(const T& object) {
  return detail::encode(object, false);
}
template <class T>
std::string Encode(const T& object, bool prettyPrint = false, int indent = 0) {
  return jsonEncode(detail::encode(object, true), prettyPrint, indent);
}
// None for null, for a record whose document is no table and for one of an unknown type. A member of the
// wrong kind throws.
template <class T>
std::shared_ptr<T> HashtableToObject(const Value& from) {
  return detail::decode<T>(from, DecodeValue);
}
template <class T>
std::shared_ptr<T> Decode(std::string_view text) {
  return detail::decode<T>(jsonDecode(text), DecodeOwnValue);
}
// Keys that the table lacks leave the object as it is.
template <class T>
void ApplyHashtableToObject(T& object, const Value& table) {
  if (!table.isNull()) DecodeValue(&object, engine::valueType<T>(), table);
}
template <class T>
Value GenericListToArrayList(const std::vector<T>& list) {
  return EncodeValue(&list, engine::valueType<std::vector<T>>());
}
template <class T>
std::vector<T> ArrayListToGenericList(const Value& list) {
  std::vector<T> typed;
  DecodeValue(&typed, engine::valueType<std::vector<T>>(), list);
  return typed;
}

}  // namespace JsonSerializer

// Keeps a field's JSON raw: one record or a list of them.
struct MiniJSONValue {
  Value IncomingValue;

  template <class T>
  std::vector<std::shared_ptr<T>> GetValues() const {
    if (IncomingValue.isList())
      return JsonSerializer::ArrayListToGenericList<std::shared_ptr<T>>(IncomingValue);
    std::shared_ptr<T> one = JsonSerializer::HashtableToObject<T>(IncomingValue);
    return one ? std::vector{one} : std::vector<std::shared_ptr<T>>();
  }
};
Value toValue(const MiniJSONValue& v);
bool fromValue(const Value& from, MiniJSONValue& to);

}  // namespace QuellarModules::JSON

namespace JsonSerializer = QuellarModules::JSON::JsonSerializer;
