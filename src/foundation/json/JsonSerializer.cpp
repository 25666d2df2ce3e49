#include "foundation/json/JsonSerializer.h"

#include <fmt/format.h>

#include <charconv>
#include <cmath>
#include <map>

#include "engine/core/Environment.h"
#include "engine/math/Math.h"
#include "engine/types/TypeName.h"

namespace QuellarModules::JSON {

using engine::Kind;
using engine::NullOmissionOption;
using engine::TypeEntry;
using engine::ValueType;

Value toValue(const MiniJSONValue& v) {
  if (v.IncomingValue.isNull()) throw JsonException("MiniJsonValue data cannot be null");
  if (!v.IncomingValue.isTable() && !v.IncomingValue.isList())
    throw JsonException("MiniJsonValue expects data to be either ArrayList or Hashtable");
  return v.IncomingValue;
}
bool fromValue(const Value& from, MiniJSONValue& to) {
  to.IncomingValue = from;
  return true;
}

namespace JsonSerializer {
namespace {

const std::string* idOf(const std::type_info& type) {
  const TypeEntry* entry = engine::types::find(type);
  const engine::JsonId* id = entry ? entry->attribute<engine::JsonId>() : nullptr;
  return id ? &id->id : nullptr;
}

// The type that a document names, below the declared one.
const TypeEntry* typeOf(const std::string& id, const std::type_info& declared) {
  static const std::multimap<std::string, const TypeEntry*, std::less<>> ids = [] {
    std::multimap<std::string, const TypeEntry*, std::less<>> all;
    for (const TypeEntry* t : engine::types::withAttribute<engine::JsonId>())
      all.emplace(t->attribute<engine::JsonId>()->id, t);
    return all;
  }();
  auto [at, end] = ids.equal_range(id);
  for (; at != end; ++at)
    if (engine::types::isKind(*at->second->info, declared)) return at->second;
  return nullptr;
}

// --- writing --------------------------------------------------------------------------------------------

class Writer final : public engine::Fields {
 public:
  Writer(Table& table, const std::type_info& owner) : table_(table), owner_(owner) {}

  void field(std::string_view name, void* value, const ValueType& type, NullOmissionOption omission) override {
    Value encoded = EncodeValue(value, type);
    bool none = encoded.isNull();
    if (omission == NullOmissionOption::AlwaysOmitNull && encoded.asList()) none = encoded.asList()->empty();
    if (omission == NullOmissionOption::AlwaysOmitNull && encoded.asTable()) none = encoded.asTable()->empty();
    if (none && omits(type, omission)) return;
    if (table_.has(name))
      throw DuplicateSerializableNameException(fmt::format("Type: {0} contains duplicate keys for: {1}", engine::typeName(owner_), name));
    table_.set(name, std::move(encoded));
  }

 private:
  static bool omits(const ValueType& type, NullOmissionOption omission) {
    if (omission != NullOmissionOption::DefaultBehavior) return omission == NullOmissionOption::AlwaysOmitNull;
    if (type.kind != Kind::Optional) return true;
    Kind inner = type.element().kind;
    return inner != Kind::List && inner != Kind::Map;  // an unset list is written as null
  }
  Table& table_;
  const std::type_info& owner_;
};

Value encodeOwned(const void* value, const ValueType& type) {
  const std::type_info* runtime = nullptr;
  void* object = type.get(value, runtime);
  if (!object) return {};
  const std::type_info& declared = *type.declared();
  const TypeEntry* entry = engine::types::find(*runtime);
  if (!entry || !entry->record) throw JsonException("No encoder found!");
  const std::string *id = idOf(*runtime), *declaredId = idOf(declared);
  if (!id && *runtime != declared)
    throw JsonException(
        "Attempting to serialize a derived class without a JsonType attribute or JsonOmitValidation attribute! This "
        "will break during deserialization.");
  auto table = std::make_shared<Table>();
  if ((id ? *id : "") != (declaredId ? *declaredId : "")) table->set("_type_", id ? Value(*id) : Value());
  const ValueType& record = entry->record();
  if (record.beforeWrite) record.beforeWrite(object);
  Writer writer(*table, *runtime);
  record.fields(object, writer);
  return table;
}

// --- reading --------------------------------------------------------------------------------------------

std::string textOf(const Value& v) {
  if (const std::string* text = v.asText()) return *text;
  return v.isNull() ? std::string() : jsonEncode(v);
}

[[noreturn]] void cast(const Value& from, const ValueType& type) {
  throw engine::InvalidCastError(fmt::format("{} is no {}", jsonEncode(from), engine::typeName(*type.info)));
}

double wholeNumber(const Value& from, const ValueType& type, double least, double most) {
  if (!from.isNumber()) cast(from, type);
  double n = std::nearbyint(from.number());
  if (!(n >= least && n <= most)) throw engine::OverflowError(fmt::format("{} is too large or too small", from.number()));
  return n;
}

template <class T>
bool parse(const std::string& text, T& to) {
  auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), to);
  return fault == std::errc() && end == text.data() + text.size() && !text.empty();
}

void decodeEnum(void* value, const ValueType& type, const Value& from) {
  const engine::EnumNames& names = *type.names();
  std::string text = textOf(from);
  std::int32_t number = 0;
  if (parse(text, number)) {
    if (names.flags || names.find(static_cast<std::int64_t>(number))) return type.setEnum(value, number);
    engine::logError(fmt::format("EnumEncoder: Could not parse enum: {} (int value: {})", engine::typeName(*type.info), number));
    return type.setEnum(value, 0);
  }
  if (const std::int64_t* found = names.find(std::string_view(text))) return type.setEnum(value, *found);
  if (const std::int64_t* unknown = names.find(std::string_view("Unknown"))) {
    engine::logWarning(fmt::format(
        "EnumEncoder: Unknown enum received for: {} (object value: {}). Defaulting value to 'Unknown', since enum has this defined.",
        engine::typeName(*type.info), text));
    return type.setEnum(value, *unknown);
  }
  engine::logError(fmt::format("EnumEncoder: Could not parse enum: {} (object value: {})", engine::typeName(*type.info), text));
  type.setEnum(value, 0);
}

engine::Color decodeColor(std::string text) {
  for (const char* drop : {"0x", "#"})
    for (std::size_t at; (at = text.find(drop)) != text.npos;) text.erase(at, std::string_view(drop).size());
  if (text.size() == 6) text += "FF";
  engine::Color color{0, 0, 0, 0};
  if (text.size() < 8 || !engine::fromValue(Value("#" + text.substr(0, 8)), color)) return {0, 0, 0, 0};
  return color;
}

class Reader final : public engine::Fields {
 public:
  explicit Reader(const Table& table) : table_(table) {}
  void field(std::string_view name, void* value, const ValueType& type, NullOmissionOption) override {
    if (const Value* found = table_.find(name)) DecodeValue(value, type, *found);
  }

 private:
  const Table& table_;
};

}  // namespace

Value EncodeValue(const void* value, const ValueType& type) {
  auto* v = const_cast<void*>(value);
  switch (type.kind) {
    case Kind::Bool: return *static_cast<const bool*>(value);
    case Kind::Int32: return *static_cast<const std::int32_t*>(value);
    case Kind::UInt32: return *static_cast<const std::uint32_t*>(value);
    case Kind::Int64: return *static_cast<const std::int64_t*>(value);
    case Kind::Float: {
      float f = *static_cast<const float*>(value);
      return std::isfinite(f) ? f : 0.0f;
    }
    case Kind::Double: {
      double d = *static_cast<const double*>(value);
      return std::isfinite(d) ? d : 0.0;
    }
    case Kind::Text: return *static_cast<const std::string*>(value);
    case Kind::Enumeration: return static_cast<std::int32_t>(type.getEnum(value));
    case Kind::Custom: return type.toValue(value);
    case Kind::Free: return *static_cast<const Value*>(value);
    case Kind::Record: {
      auto table = std::make_shared<Table>();
      if (type.beforeWrite) type.beforeWrite(v);
      Writer writer(*table, *type.info);
      type.fields(v, writer);
      return table;
    }
    case Kind::List: {
      auto list = std::make_shared<List>();
      type.each(v, [&](std::string_view, void* e) { list->push_back(EncodeValue(e, type.element())); });
      return list;
    }
    case Kind::Map: {
      auto table = std::make_shared<Table>();
      type.each(v, [&](std::string_view key, void* e) { table->set(key, EncodeValue(e, type.element())); });
      return table;
    }
    case Kind::Optional: {
      Value encoded;
      type.each(v, [&](std::string_view, void* e) { encoded = EncodeValue(e, type.element()); });
      return encoded;
    }
    case Kind::Owned: return encodeOwned(value, type);
    case Kind::SceneRef:
    case Kind::AssetRef: break;
  }
  throw JsonException("No encoder found!");
}

void DecodeValue(void* value, const ValueType& type, const Value& from) {
  switch (type.kind) {
    case Kind::Bool:
      if (!from.asBool()) cast(from, type);
      *static_cast<bool*>(value) = *from.asBool();
      return;
    case Kind::Int32: {
      auto& to = *static_cast<std::int32_t*>(value);
      if (const std::string* text = from.asText()) {
        if (!parse(*text, to)) to = 0;
      } else {
        to = static_cast<std::int32_t>(wholeNumber(from, type, -2147483648.0, 2147483647.0));
      }
      return;
    }
    case Kind::UInt32: *static_cast<std::uint32_t*>(value) = static_cast<std::uint32_t>(wholeNumber(from, type, 0, 4294967295.0)); return;
    case Kind::Int64:
      if (from.asInteger())
        *static_cast<std::int64_t*>(value) = *from.asInteger();
      else
        *static_cast<std::int64_t*>(value) = static_cast<std::int64_t>(wholeNumber(from, type, -9.2e18, 9.2e18));
      return;
    case Kind::Float:
      if (!from.isNumber()) cast(from, type);
      *static_cast<float*>(value) = static_cast<float>(from.number());
      return;
    case Kind::Double:
      if (!from.isNumber()) cast(from, type);
      *static_cast<double*>(value) = from.number();
      return;
    case Kind::Text: *static_cast<std::string*>(value) = textOf(from); return;
    case Kind::Enumeration: return decodeEnum(value, type, from);
    case Kind::Custom:
      if (*type.info == typeid(engine::Color))
        *static_cast<engine::Color*>(value) = decodeColor(textOf(from));
      else if (!type.fromValue(from, value))
        cast(from, type);
      return;
    case Kind::Free: *static_cast<Value*>(value) = from; return;
    case Kind::Record:
      if (!from.isNull()) ApplyRecord(value, type, from);
      return;
    case Kind::List:
      type.clear(value);
      if (from.isNull()) return;
      if (!from.asList()) cast(from, type);
      for (const Value& e : *from.asList()) {
        void* element = type.add(value, {});
        if (!e.isNull()) DecodeValue(element, type.element(), e);
      }
      return;
    case Kind::Map:
      type.clear(value);
      if (from.isNull()) return;
      if (!from.asTable()) cast(from, type);
      for (const auto& [key, e] : *from.asTable()) DecodeValue(type.add(value, key), type.element(), e);
      return;
    case Kind::Optional:
      type.clear(value);
      if (!from.isNull()) DecodeValue(type.add(value, {}), type.element(), from);
      return;
    case Kind::Owned: type.take(value, from.isNull() ? nullptr : DecodeRecord(*type.declared(), nullptr, from)); return;
    case Kind::SceneRef:
    case Kind::AssetRef: throw JsonException("No encoder found!");
  }
}

Value EncodeRecord(const void* record, const ValueType& type, const std::type_info& runtimeType) {
  auto table = std::make_shared<Table>();
  if (const std::string* id = idOf(runtimeType)) table->set("_type_", *id);
  if (type.beforeWrite) type.beforeWrite(const_cast<void*>(record));
  Writer writer(*table, runtimeType);
  type.fields(const_cast<void*>(record), writer);
  return table;
}

void ApplyRecord(void* record, const ValueType& type, const Value& from) {
  const Table* table = from.asTable();
  if (!table) cast(from, type);
  Reader reader(*table);
  type.fields(record, reader);
  if (type.afterRead) type.afterRead(record);
}

std::shared_ptr<void> DecodeRecord(const std::type_info& declared, const ValueType* declaredType, const Value& from) {
  const Table* table = from.asTable();
  if (!table) throw engine::InvalidCastError(fmt::format("{} is no {}", jsonEncode(from), engine::typeName(declared)));
  const Value* named = table->find("$type");
  if (!named) named = table->find("_type_");
  const TypeEntry* entry = named ? typeOf(textOf(*named), declared) : engine::types::find(declared);
  if (!entry || !entry->record) return nullptr;
  std::shared_ptr<void> made = engine::types::createShared(*entry, *entry->info);
  if (!made) return nullptr;
  ApplyRecord(made.get(), entry->record(), from);
  void* asDeclared = made.get();
  engine::types::isKind(*entry->info, declared, &asDeclared);
  return std::shared_ptr<void>(made, asDeclared);
}

}  // namespace JsonSerializer
}  // namespace QuellarModules::JSON
