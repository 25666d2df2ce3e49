#include "foundation/json/JsonSerializer.h"

#include "foundation/json/ForgivingJson.h"

#include <fmt/format.h>

#include <algorithm>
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

// The record that a document names, of the declared class or below it.
const ValueType* recordNamed(const std::string& id, const std::type_info& declared) {
  static const auto* ids = [] {
    auto* all = new std::multimap<std::string, const TypeEntry*>;
    for (const TypeEntry* t : engine::types::withAttribute<engine::JsonId>())
      all->emplace(t->attribute<engine::JsonId>()->id, t);
    return all;
  }();
  auto [at, end] = ids->equal_range(id);
  for (; at != end; ++at)
    if (engine::types::isKind(*at->second->info, declared))
      return at->second->record ? &at->second->record() : nullptr;
  return nullptr;
}

const ValueType& recordOf(const std::type_info& runtime, const ValueType* declared) {
  if (declared && *declared->info == runtime) return *declared;
  const TypeEntry* entry = engine::types::find(runtime);
  if (!entry || !entry->record) throw JsonException("No encoder found!");
  return entry->record();
}

// --- writing --------------------------------------------------------------------------------------------

class Writer final : public engine::Fields {
 public:
  Writer(Table& table, const std::type_info& owner) : table_(table), owner_(owner) {}

  void field(std::string_view name, void* value, const ValueType& type,
             NullOmissionOption omission) override {
    Value encoded = EncodeValue(value, type);
    if (isNone(encoded, omission) && omits(type, omission)) return;
    std::size_t before = table_.size();
    table_.set(name, std::move(encoded));
    if (table_.size() == before)
      throw DuplicateSerializableNameException(
          fmt::format("Type: {0} contains duplicate keys for: {1}", engine::typeName(owner_), name));
  }

 private:
  static bool isNone(const Value& v, NullOmissionOption omission) {
    if (omission != NullOmissionOption::AlwaysOmitNull) return v.isNull();
    return v.isNull() || (v.asList() && v.asList()->empty()) || (v.asTable() && v.asTable()->empty());
  }
  static bool omits(const ValueType& type, NullOmissionOption omission) {
    if (omission != NullOmissionOption::DefaultBehavior)
      return omission == NullOmissionOption::AlwaysOmitNull;
    if (type.kind != Kind::Optional) return true;
    Kind inner = type.element().kind;
    return inner != Kind::List && inner != Kind::Map;  // an unset list is written as null
  }
  Table& table_;
  const std::type_info& owner_;
};

Value encodeFields(void* record, const ValueType& type, Table table) {
  if (type.beforeWrite) type.beforeWrite(record);
  Writer writer(table, *type.info);
  type.fields(record, writer);
  return table;
}

// `within`: the record stands in a list or map, where only its id tells the reader its class.
Value encodeOwned(const void* value, const ValueType& type, bool within) {
  const std::type_info* runtime = nullptr;
  void* object = type.get(value, runtime);
  if (!object) return {};
  const std::type_info& declared = *type.declared();
  Table table;
  if (*runtime != declared) {
    const std::string *id = idOf(*runtime), *declaredId = idOf(declared);
    if (const TypeEntry* entry = engine::types::find(*runtime);
        !id && within && !(entry && entry->attribute<JsonOmitValidatingPolymorphism>()))
      throw JsonException(
          "Attempting to serialize a derived class without a JsonType attribute or JsonOmitValidation "
          "attribute! This "
          "will break during deserialization.");
    if ((id ? *id : "") != (declaredId ? *declaredId : "")) table.set("_type_", id ? Value(*id) : Value());
  }
  return encodeFields(object, recordOf(*runtime, type.element ? &type.element() : nullptr), std::move(table));
}

Value encodeElement(const void* value, const ValueType& type) {
  return type.kind == Kind::Owned ? encodeOwned(value, type, true) : EncodeValue(value, type);
}

// --- reading --------------------------------------------------------------------------------------------

[[noreturn]] void cast(const Value& from, const std::type_info& type) {
  std::string text = jsonEncode(from);
  if (text.size() > 40) text = text.substr(0, 40) + "...";
  throw engine::InvalidCastError(fmt::format("{} is no {}", text, engine::typeName(type)));
}

std::string textOf(const Value& v) {
  if (const std::string* text = v.asText()) return *text;
  return v.isNull() ? std::string() : jsonEncode(v);
}

// Halves go to the even neighbour.
template <class T>
T wholeNumber(const Value& from, double least, double beyond) {
  if (!from.isNumber()) cast(from, typeid(T));
  double n = std::nearbyint(from.number());
  if (!(n >= least && n < beyond))
    throw engine::OverflowError(fmt::format("{} is too large or too small", from.number()));
  return static_cast<T>(n);
}

bool parse(std::string_view text, std::int32_t& to) {
  auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), to);
  return fault == std::errc() && end == text.data() + text.size();
}

// How a document is read. A forgiving reading goes on after a fault, and keeps the place for telling it.
struct Reading {
  bool own = false;  // nobody else holds the tree: its texts are moved
  std::vector<std::string>* faults = nullptr;
  std::vector<std::string> place = {};

  void tell(std::string_view what) {
    std::string where;
    for (const std::string& part : place) where += (where.empty() || part[0] == '[' ? "" : ".") + part;
    faults->push_back(fmt::format("{}{}{}", where, where.empty() ? "" : ": ", what));
  }
  template <class F>
  void at(std::string_view part, F read) {
    if (!faults) return read();
    place.emplace_back(part);
    try {
      read();
    } catch (const engine::Error& fault) {
      tell(fault.what());
    }
    place.pop_back();
  }
};

void decodeEnum(void* value, const ValueType& type, const Value& from, Reading& reading) {
  const engine::EnumNames& names = *type.names();
  auto complain = [&](const std::string& what) {
    reading.faults ? reading.tell(what) : engine::logError(what);
  };
  std::int32_t number = 0;
  std::string text = textOf(from);
  type.setEnum(value, 0);
  if (parse(text, number)) {
    if (names.flags || names.find(static_cast<std::int64_t>(number))) return type.setEnum(value, number);
    complain(fmt::format("EnumEncoder: Could not parse enum: {} (int value: {})",
                         engine::typeName(*type.info), number));
  } else if (const std::int64_t* found = names.find(std::string_view(text))) {
    type.setEnum(value, *found);
  } else if (const std::int64_t* unknown = names.find(std::string_view("Unknown"))) {
    engine::logWarning(
        fmt::format("EnumEncoder: Unknown enum received for: {} (object value: {}). Defaulting value to "
                    "'Unknown', since enum has this defined.",
                    engine::typeName(*type.info), text));
    type.setEnum(value, *unknown);
  } else {
    complain(fmt::format("EnumEncoder: Could not parse enum: {} (object value: {})",
                         engine::typeName(*type.info), text));
  }
}

engine::Color decodeColor(std::string text) {
  for (std::string_view drop : {"0x", "#"})
    for (std::size_t at; (at = text.find(drop)) != text.npos;) text.erase(at, drop.size());
  if (text.size() == 6) text += "FF";
  engine::Color color;
  return text.size() >= 8 && engine::fromValue(Value(text.substr(0, 8)), color) ? color
                                                                                : engine::Color{0, 0, 0, 0};
}

// Services leave out a time stamp or an amount by null.
bool standsForZero(const Value& from, const Reading& reading) {
  return from.isNull() && !reading.faults;
}

void decode(void* value, const ValueType& type, const Value& from, Reading& reading);

class Reader final : public engine::Fields {
 public:
  Reader(const Table& table, Reading& reading) : table_(table), reading_(reading) {}
  void field(std::string_view name, void* value, const ValueType& type, NullOmissionOption) override {
    if (reading_.faults) known_.push_back(name);
    if (const Value* found = table_.find(name))
      reading_.at(name, [&] { decode(value, type, *found, reading_); });
  }
  void tellUnknown() {
    if (!reading_.faults) return;
    for (const auto& [key, value] : table_)
      if (key != "_type_" && key != "$type" && std::ranges::find(known_, key) == known_.end())
        reading_.tell(fmt::format("there is no field \"{}\"", key));
  }

 private:
  const Table& table_;
  Reading& reading_;
  std::vector<std::string_view> known_;
};

void decodeFields(void* record, const ValueType& type, const Value& from, Reading& reading) {
  const Table* table = from.asTable();
  if (!table) cast(from, *type.info);
  Reader reader(*table, reading);
  type.fields(record, reader);
  reader.tellUnknown();
  if (type.afterRead) type.afterRead(record);
}

std::shared_ptr<void> decodeRecord(const std::type_info& declared, const ValueType* declaredType,
                                   const Value& from, Reading& reading) {
  const Table* table = from.asTable();
  if (!table) cast(from, declared);
  const ValueType* type = declaredType;
  const Value* named = table->find("$type");
  if (!named) named = table->find("_type_");
  if (named) type = recordNamed(textOf(*named), declared);
  if (!type || !type->make) {
    if (reading.faults)
      reading.tell(named ? fmt::format("there is no record \"{}\"", textOf(*named))
                         : "it lacks its \"_type_\"");
    return nullptr;
  }
  std::shared_ptr<void> made = type->make();
  decodeFields(made.get(), *type, from, reading);
  void* asDeclared = made.get();
  engine::types::isKind(*type->info, declared, &asDeclared);
  return {std::move(made), asDeclared};
}

void decode(void* value, const ValueType& type, const Value& from, Reading& reading) {
  switch (type.kind) {
    case Kind::Bool:
      if (!from.asBool()) cast(from, *type.info);
      *static_cast<bool*>(value) = *from.asBool();
      return;
    case Kind::Int32: {
      auto& to = *static_cast<std::int32_t*>(value);
      if (!from.asText())
        to = wholeNumber<std::int32_t>(from, -0x1p31, 0x1p31);
      else if (!parse(*from.asText(), to))
        reading.faults ? cast(from, *type.info) : void(to = 0);
      return;
    }
    case Kind::UInt32:
      *static_cast<std::uint32_t*>(value) = wholeNumber<std::uint32_t>(from, 0, 0x1p32);
      return;
    case Kind::Int64:
      if (standsForZero(from, reading))
        *static_cast<std::int64_t*>(value) = 0;
      else
        *static_cast<std::int64_t*>(value) =
            from.asInteger() ? *from.asInteger() : wholeNumber<std::int64_t>(from, -0x1p63, 0x1p63);
      return;
    case Kind::Float:
      if (!from.isNumber()) cast(from, *type.info);
      *static_cast<float*>(value) = static_cast<float>(from.number());
      return;
    case Kind::Double:
      if (!from.isNumber() && !standsForZero(from, reading)) cast(from, *type.info);
      *static_cast<double*>(value) = from.number();
      return;
    case Kind::Text:
      if (reading.own && from.asText())
        *static_cast<std::string*>(value) = std::move(*const_cast<Value&>(from).asText());
      else
        *static_cast<std::string*>(value) = textOf(from);
      return;
    case Kind::Enumeration:
      return decodeEnum(value, type, from, reading);
    case Kind::Custom:
      if (*type.info == typeid(engine::Color))
        *static_cast<engine::Color*>(value) = decodeColor(textOf(from));
      else if (!type.fromValue(from, value))
        cast(from, *type.info);
      return;
    case Kind::Free:
      *static_cast<Value*>(value) = from;
      return;
    case Kind::Record:
      if (!from.isNull()) decodeFields(value, type, from, reading);
      return;
    case Kind::List:
      type.clear(value);
      if (from.isNull()) return;
      if (!from.asList()) cast(from, *type.info);
      for (std::size_t i = 0; const Value& e : *from.asList()) {
        void* element = type.add(value, {});
        reading.at(reading.faults ? fmt::format("[{}]", i++) : "", [&, &e = e] {
          if (!e.isNull())
            decode(element, type.element(), e, reading);
          else if (reading.faults)
            reading.tell("null stands for nothing here");
        });
      }
      return;
    case Kind::Map:
      type.clear(value);
      if (from.isNull()) return;
      if (!from.asTable()) cast(from, *type.info);
      for (const auto& [key, e] : *from.asTable())
        reading.at(key,
                   [&, &element = e] { decode(type.add(value, key), type.element(), element, reading); });
      return;
    case Kind::Optional:
      type.clear(value);
      if (!from.isNull()) decode(type.add(value, {}), type.element(), from, reading);
      return;
    case Kind::Owned:
      type.take(value, from.isNull() ? nullptr
                                     : decodeRecord(*type.declared(),
                                                    type.element ? &type.element() : nullptr, from, reading));
      return;
    case Kind::SceneRef:
    case Kind::AssetRef:
      throw JsonException("No encoder found!");
  }
}

}  // namespace

Value EncodeValue(const void* value, const ValueType& type) {
  auto* v = const_cast<void*>(value);
  switch (type.kind) {
    case Kind::Bool:
      return *static_cast<const bool*>(value);
    case Kind::Int32:
      return *static_cast<const std::int32_t*>(value);
    case Kind::UInt32:
      return *static_cast<const std::uint32_t*>(value);
    case Kind::Int64:
      return *static_cast<const std::int64_t*>(value);
    case Kind::Float: {
      float f = *static_cast<const float*>(value);
      return std::isfinite(f) ? f : 0.0f;
    }
    case Kind::Double: {
      double d = *static_cast<const double*>(value);
      return std::isfinite(d) ? d : 0.0;
    }
    case Kind::Text:
      return *static_cast<const std::string*>(value);
    case Kind::Enumeration:
      return static_cast<std::int32_t>(type.getEnum(value));
    case Kind::Custom:
      return type.toValue(value);
    case Kind::Free:
      return *static_cast<const Value*>(value);
    case Kind::Record:
      return encodeFields(v, type, Table());
    case Kind::List: {
      List list;
      type.each(v, [&](std::string_view, void* e) { list.push_back(encodeElement(e, type.element())); });
      return list;
    }
    case Kind::Map: {
      Table table;
      type.each(v, [&](std::string_view key, void* e) { table.set(key, encodeElement(e, type.element())); });
      return table;
    }
    case Kind::Optional: {
      Value encoded;
      type.each(v, [&](std::string_view, void* e) { encoded = EncodeValue(e, type.element()); });
      return encoded;
    }
    case Kind::Owned:
      return encodeOwned(value, type, false);
    case Kind::SceneRef:
    case Kind::AssetRef:
      break;
  }
  throw JsonException("No encoder found!");
}

void DecodeValue(void* value, const ValueType& type, const Value& from) {
  Reading reading;
  decode(value, type, from, reading);
}
void DecodeOwnValue(void* value, const ValueType& type, const Value& from) {
  Reading reading{.own = true};
  decode(value, type, from, reading);
}
void DecodeForgiving(void* value, const ValueType& type, const Value& from,
                     std::vector<std::string>& faults) {
  Reading reading{.faults = &faults};
  reading.at("", [&] { decode(value, type, from, reading); });
}

Value EncodeRecord(void* record, const std::type_info& runtime, const ValueType* declared, bool withId) {
  Table table;
  if (const std::string* id = withId ? idOf(runtime) : nullptr) table.set("_type_", *id);
  return encodeFields(record, recordOf(runtime, declared), std::move(table));
}

std::shared_ptr<void> DecodeRecord(const ValueType& declared, const Value& from) {
  Reading reading;
  return decodeRecord(*declared.info, &declared, from, reading);
}

}  // namespace JsonSerializer
}  // namespace QuellarModules::JSON
