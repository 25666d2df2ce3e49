/*
 * Turns C++ values into JSON values and back, guided by the ValueType that describes each one.
 * EncodeValue chooses by kind and calls itself for nested values, while encodeFields hands a
 * record to a Writer that receives its fields one at a time. Reading goes through a
 * DocumentReader, which adds to its base class the conversions for values that don't fit their
 * type. Both directions know the key _type_, which carries the id of an object's class. A reader
 * ends at the first fault unless it is given a list to collect faults in.
 */
#include "foundation/json/JsonSerializer.h"

#include "foundation/json/ForgivingJson.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <optional>

#include "engine/core/Environment.h"
#include "engine/math/Math.h"
#include "engine/types/RecordReader.h"
#include "engine/types/TypeName.h"

namespace QuellarModules::JSON {

using engine::Kind;
using engine::NullOmissionOption;
using engine::TypeEntry;
using engine::ValueType;

// Writing takes only a table or a list, while fromValue below stores whatever it is given and
// reports success.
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

// Null for a type that isn't registered as well as for one without an id. The text belongs to the
// registered attribute, not to the caller.
const std::string* idOf(const std::type_info& type) {
  const TypeEntry* entry = engine::types::find(type);
  const engine::JsonId* id = entry ? entry->attribute<engine::JsonId>() : nullptr;
  return id ? &id->id : nullptr;
}

// An object of exactly the declared class is described by the declaration itself and needs no
// registration; a derived one must be registered with a record.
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
    // Both must agree. By default an unset optional int is left out, an unset optional list is
    // written as null and an empty list as []; AlwaysOmitNull drops all three.
    if (isNone(encoded, omission) && omits(type, omission)) return;
    std::size_t before = table_.size();
    table_.set(name, std::move(encoded));
    // Setting a name that is already there doesn't make the table grow, which betrays a second
    // field of that name. A _type_ written beforehand counts too.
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
  // Comes first, as it may change the fields that are about to be written.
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
    // In a list or map the lack of an id is an error unless the class opts out; elsewhere the
    // object is written without complaint.
    if (const TypeEntry* entry = engine::types::find(*runtime);
        !id && within && !(entry && entry->attribute<JsonOmitValidatingPolymorphism>()))
      throw JsonException(
          "Attempting to serialize a derived class without a JsonType attribute or JsonOmitValidation "
          "attribute! This "
          "will break during deserialization.");
    // Written only where the ids differ: a declared class with id a and an object with id b give
    // _type_ b. An object without an id under a declared class that has one gets null.
    if ((id ? *id : "") != (declaredId ? *declaredId : "")) table.set("_type_", id ? Value(*id) : Value());
  }
  return encodeFields(object, recordOf(*runtime, type.element ? &type.element() : nullptr), std::move(table));
}

Value encodeElement(const void* value, const ValueType& type) {
  return type.kind == Kind::Owned ? encodeOwned(value, type, true) : EncodeValue(value, type);
}

// --- reading --------------------------------------------------------------------------------------------

std::string textOf(const Value& v) {
  if (const std::string* text = v.asText()) return *text;
  return v.isNull() ? std::string() : jsonEncode(v);
}

// The whole text must be a 32-bit number: 12 passes, but 12a, +12, a leading space and 3000000000
// give nothing.
std::optional<std::int32_t> parse(std::string_view text) {
  std::int32_t number = 0;
  auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (fault != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return number;
}

// The text #FF8000 becomes FF8000FF. Digits past the eighth are cut off, and a text that is too
// short or no colour gives zero in all four channels.
engine::Color decodeColor(std::string text) {
  for (std::string_view drop : {"0x", "#"})
    for (std::size_t at; (at = text.find(drop)) != text.npos;) text.erase(at, drop.size());
  if (text.size() == 6) text += "FF";
  engine::Color color;
  return text.size() >= 8 && engine::fromValue(Value(text.substr(0, 8)), color) ? color
                                                                                : engine::Color{0, 0, 0, 0};
}

// Takes a number in a text, any value as a text, and null for nothing.
class DocumentReader final : public engine::RecordReader {
 public:
  // Without `faults` the first fault is thrown.
  explicit DocumentReader(std::vector<std::string>* faults = nullptr, bool ownsTree = false)
      : RecordReader(faults ? AtFault::TellAndGoOn : AtFault::End, {"$type", "_type_"}), faults_(faults) {
    ownsTree_ = ownsTree;
  }

 private:
  const ValueType* recordNamed(const std::string& id, const std::type_info& declared) override {
    // Built at the first call and kept for good, so a type registered later isn't found. Several
    // classes may share an id; the first that is of the declared kind is taken.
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
  // In a reader that ends at the first fault faults_ is null, so readMember asks goesOn() before
  // it calls this.
  void tell(std::string_view fault) override {
    const std::string where = place();
    faults_->push_back(fmt::format("{}{}{}", where, where.empty() ? "" : ": ", fault));
  }

  // A case that returns has dealt with the value; one that breaks goes on to refuse at the end.
  void readOther(void* value, const ValueType& type, const Value& from) override {
    switch (type.kind) {
      case Kind::Int32:
        if (!from.isText()) break;
        // The text 12 is read as 12. Text that is no number becomes 0 in a reader that ends at
        // faults, but is refused in a forgiving one.
        if (const auto number = parse(*from.asText()); number || !goesOn())
          return read(value, type, number.value_or(0));
        break;
      case Kind::Int64:
      case Kind::Double:  // services leave out a time stamp or an amount by null
        if (from.isNull() && !goesOn()) return read(value, type, 0);
        break;
      case Kind::Text:
        return read(value, type, textOf(from));
      case Kind::Enumeration:
        return readMember(value, type, textOf(from));
      case Kind::Custom:
        if (*type.info != typeid(engine::Color)) break;
        *static_cast<engine::Color*>(value) = decodeColor(textOf(from));
        return;
      case Kind::Record:
        // Null leaves a record as it stands, whereas it empties a list or map.
        if (from.isNull()) return;
        break;
      case Kind::List:
      case Kind::Map:
        if (from.isNull()) return type.clear(value);
        break;
      case Kind::SceneRef:
      case Kind::AssetRef:
        throw JsonException("No encoder found!");
      default:
        break;
    }
    refuse(from, *type.info);
  }

  void readMember(void* value, const ValueType& type, const std::string& text) {
    const engine::EnumNames& names = *type.names();
    const auto number = parse(text);
    // Flags take any number, since a combination need not have a name of its own; other enums take
    // only a number that has one.
    if (number && (names.flags || names.find(std::int64_t{*number}))) return type.setEnum(value, *number);
    // Only text can fall back to Unknown. A number without a name goes on to 0 and an error, even
    // where the enum has an Unknown.
    if (const std::int64_t* unknown = number ? nullptr : names.find("Unknown")) {
      engine::logWarning(
          fmt::format("EnumEncoder: Unknown enum received for: {} (object value: {}). Defaulting value to "
                      "'Unknown', since enum has this defined.",
                      engine::typeName(*type.info), text));
      return type.setEnum(value, *unknown);
    }
    type.setEnum(value, 0);
    const std::string fault = fmt::format("EnumEncoder: Could not parse enum: {} ({} value: {})",
                                          engine::typeName(*type.info), number ? "int" : "object", text);
    goesOn() ? tell(fault) : engine::logError(fault);
  }

  std::vector<std::string>* faults_;
};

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
      // JSON has no notation for NaN or infinity, so either becomes 0.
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
      // An unset optional has nothing to visit, which leaves the result null.
      type.each(v, [&](std::string_view, void* e) { encoded = EncodeValue(e, type.element()); });
      return encoded;
    }
    case Kind::Owned:
      return encodeOwned(value, type, false);
    case Kind::SceneRef:
    case Kind::AssetRef:
      break;
  }
  // Reached by scene and asset references, which can't be written to a document.
  throw JsonException("No encoder found!");
}

void DecodeValue(void* value, const ValueType& type, const Value& from) {
  DocumentReader().read(value, type, from);
}
void DecodeOwnValue(void* value, const ValueType& type, const Value& from) {
  DocumentReader(nullptr, true).read(value, type, from);
}
void DecodeForgiving(void* value, const ValueType& type, const Value& from,
                     std::vector<std::string>& faults) {
  DocumentReader(&faults).read(value, type, from);
}

// Unlike encodeOwned, this writes the id even when the object is of the declared class. A class
// without an id gets no _type_.
Value EncodeRecord(void* record, const std::type_info& runtime, const ValueType* declared, bool withId) {
  Table table;
  if (const std::string* id = withId ? idOf(runtime) : nullptr) table.set("_type_", *id);
  return encodeFields(record, recordOf(runtime, declared), std::move(table));
}

std::shared_ptr<void> DecodeRecord(const ValueType& declared, const Value& from) {
  return DocumentReader().readNew(*declared.info, &declared, from);
}

}  // namespace JsonSerializer
}  // namespace QuellarModules::JSON
