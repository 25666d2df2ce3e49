/*
 * Fills C++ objects in place from a tree of JSON values, steered by the ValueType of each target.
 * read() first tries readAlike(), which takes values of the kind the type asks for and recurses
 * through records, lists, maps and owned objects; where that returns false, the subclass's
 * readOther() gets the value. On the way down readAt() and readList() keep place_ at the spot
 * being read, so that a fault can be told with its place. goesOn_ decides whether a fault ends the
 * reading or is told and costs just the value it hit.
 */
#include "engine/types/RecordReader.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "engine/core/Errors.h"
#include "engine/types/JsonText.h"
#include "engine/types/TypeName.h"

namespace engine {
namespace {

// False for a value that is no number, which leaves it to readOther(); a number out of range
// throws instead.
template <class T>
bool readNumber(void* value, const Value& from) {
  if (!from.isNumber()) return false;
  auto& to = *static_cast<T*>(value);
  if constexpr (std::is_floating_point_v<T>) {
    to = static_cast<T>(from.number());
  } else if (std::is_same_v<T, std::int64_t> && from.asInteger()) {
    // Copied as an integer, since a double would round whole numbers beyond 2^53.
    to = static_cast<T>(*from.asInteger());
  } else {
    using Limits = std::numeric_limits<T>;
    // So 2.5 reads as 2 and 3.5 as 4.
    const double n = std::nearbyint(from.number());  // halves go to the even neighbour
    // The upper bound is exclusive: max + 1 is a power of two, which a double holds exactly, while
    // the 64-bit max itself is rounded up to 2^63. Written as a negation so that NaN is refused
    // too.
    if (!(n >= static_cast<double>(Limits::min()) && n < static_cast<double>(Limits::max()) + 1))
      throw OverflowError(fmt::format("{} is too large or too small", from.number()));
    to = static_cast<T>(n);
  }
  return true;
}

// A member by its name or number, or a list of flags.
bool findMember(const EnumNames& names, const Value& from, std::int64_t& to) {
  if (const std::string* name = from.asText()) {
    const std::int64_t* found = names.find(*name);
    if (found) to = *found;
    return found;
  }
  // Flags are joined by OR: members worth 1 and 4 give 5, an empty list gives 0. One unknown flag
  // fails the whole list.
  if (const List* flags = names.flags ? from.asList() : nullptr) {
    to = 0;
    for (const Value& flag : *flags) {
      std::int64_t one = 0;
      if (!findMember(names, flag, one)) return false;
      to |= one;
    }
    return true;
  }
  const double n = from.number();
  // Whole numbers that fit either a signed or an unsigned 32-bit integer.
  if (!from.isNumber() || n != std::nearbyint(n) || n < -0x1p31 || n >= 0x1p32) return false;
  to = static_cast<std::int64_t>(n);
  // A combination of flags need not have a name of its own, a plain member must.
  return names.flags || names.find(to);
}

bool contains(const std::vector<std::string_view>& keys, std::string_view key) {
  return std::ranges::find(keys, key) != keys.end();
}

}  // namespace

// Handed to a record's `fields` function, which calls field() once per field. A table is searched
// by name; a list is used up in the order of those calls, so reordering the fields changes what
// lists mean.
class RecordReader::FieldReader final : public Fields {
 public:
  FieldReader(RecordReader& reader, const Value& from)
      : reader_(reader), table_(from.asTable()), list_(from.asList()) {}

  void field(std::string_view name, void* value, const ValueType& type, NullOmissionOption) override {
    const Value* found = nullptr;
    if (table_)
      found = table_->find(name);
    else if (list_ && next_ < list_->size())
      found = &(*list_)[next_++];
    // Noted even when the table lacks it; tellUnknown() compares the table's keys with these names
    // afterwards.
    if (reader_.goesOn_) known_.push_back(name);
    // A field without a value keeps what the record already held.
    if (found) reader_.readAt({name}, value, type, *found);
  }
  void tellUnknown(const std::vector<std::string_view>& ignored) const {
    if (!table_) return;
    for (const auto& [key, value] : *table_)
      if (!contains(known_, key) && !contains(ignored, key) && !contains(reader_.classKeys_, key))
        reader_.tellUnknown(fmt::format("there is no field \"{}\"", key));
  }

 private:
  RecordReader& reader_;
  const Table* table_;
  const List* list_;
  std::size_t next_ = 0;
  std::vector<std::string_view> known_;
};

void RecordReader::refuse(const Value& from, const std::type_info& type) {
  std::string text = writeJson(from);
  // The text is plain ASCII with escapes, so the cut can't split a UTF-8 character.
  if (text.size() > 40) text = text.substr(0, 40) + "...";
  throw InvalidCastError(fmt::format("{} is no {}", text, typeName(type)));
}

// An element is told from a field by the null data() of its name, not by emptiness: a map may have
// the key "".
std::string RecordReader::place() const {
  std::string text;
  for (const Part& part : place_)
    if (part.name.data())
      text.append(text.empty() ? "" : ".").append(part.name);
    else
      text += fmt::format("[{}]", part.index);
  return text;
}

// When going on, the fault is caught at the innermost read(), before readAt() takes its part off,
// so tell() sees the exact place and the neighbours are still read. Otherwise the Error passes
// through and place_ stays at the fault.
void RecordReader::read(void* value, const ValueType& type, const Value& from) {
  auto all = [&] {
    if (!readAlike(value, type, from)) readOther(value, type, from);
  };
  if (!goesOn_) return all();
  try {
    all();
  } catch (const Error& fault) {
    tell(fault.what());
  }
}

void RecordReader::readAt(Part part, void* value, const ValueType& type, const Value& from) {
  place_.push_back(part);
  read(value, type, from);
  place_.pop_back();
}

// Works on a record that exists already; `afterRead` is left to the callers.
void RecordReader::readFields(void* record, void (*fields)(void*, Fields&), const Value& from,
                              const std::vector<std::string_view>& ignored) {
  FieldReader reader(*this, from);
  fields(record, reader);
  if (goesOn_) reader.tellUnknown(ignored);
}

// Throws for anything but a table. A class name in the table goes before the declared record,
// which counts only when no class key is present.
std::shared_ptr<void> RecordReader::readNew(const std::type_info& declared, const ValueType* record,
                                            const Value& from) {
  if (!from.isTable()) refuse(from, declared);
  const Value* name = nullptr;
  for (std::string_view key : classKeys_)
    if (!name) name = from.asTable()->find(key);
  if (name) record = recordNamed(name->text(), declared);
  if (!record || !record->make) {
    if (goesOn_)
      tell(name ? fmt::format("there is no record \"{}\"", name->text())
                : fmt::format("it lacks its \"{}\"", classKeys_.back()));
    return nullptr;
  }
  std::shared_ptr<void> made = record->make();
  readFields(made.get(), record->fields, from);
  if (record->afterRead) record->afterRead(made.get());
  // The base may lie at another address than the whole object, so the pointer is moved to it. The
  // result shares ownership with `made` and still destroys the whole object.
  void* asDeclared = made.get();
  types::isKind(*record->info, declared, &asDeclared);
  return {std::move(made), asDeclared};
}

// Replaces the old content. All elements are added first and filled afterwards, with `next`
// pairing them with the list by the order in which each() visits them.
void RecordReader::readList(void* value, const ValueType& type, const List& list) {
  const ValueType& elements = type.element();
  type.clear(value);
  for (std::size_t i = 0; i < list.size(); ++i) type.add(value, {});
  std::size_t next = 0;  // only now do the elements keep their places, which references need
  auto readNext = [&](std::string_view, void* element) {
    place_.push_back({{}, next});
    const Value& from = list[next++];
    // A null element stays as add() made it, whatever its type, so that those behind it keep their
    // index.
    if (!from.isNull())
      read(element, elements, from);
    else if (goesOn_)
      tell("null stands for nothing here");
    place_.pop_back();
  };
  type.each(value, std::ref(readNext));
}

// True once the value is dealt with, false when its kind doesn't fit the type. Faults deeper
// inside are handled by the nested read() calls and don't turn the result false.
bool RecordReader::readAlike(void* value, const ValueType& type, const Value& from) {
  switch (type.kind) {
    case Kind::Bool:
      if (!from.isBool()) return false;
      *static_cast<bool*>(value) = from.truth();
      return true;
    case Kind::Int32:
      return readNumber<std::int32_t>(value, from);
    case Kind::UInt32:
      return readNumber<std::uint32_t>(value, from);
    case Kind::Int64:
      return readNumber<std::int64_t>(value, from);
    case Kind::Float:
      return readNumber<float>(value, from);
    case Kind::Double:
      return readNumber<double>(value, from);
    case Kind::Text: {
      if (!from.isText()) return false;
      auto& to = *static_cast<std::string*>(value);
      // The non-const asText() first makes a copy if other values share the text, so the move
      // empties this value alone.
      if (ownsTree_)
        to = std::move(*const_cast<Value&>(from).asText());
      else
        to = *from.asText();
      return true;
    }
    case Kind::Enumeration: {
      std::int64_t member = 0;
      // Found in a local first: a list of flags that fails halfway leaves the target untouched.
      if (!findMember(*type.names(), from, member)) return false;
      type.setEnum(value, member);
      return true;
    }
    case Kind::Custom:
      return type.fromValue(from, value);
    case Kind::Free:
      *static_cast<Value*>(value) = from;
      return true;
    case Kind::Record:
      if (!from.isTable()) return false;
      readFields(value, type.fields, from);
      if (type.afterRead) type.afterRead(value);
      return true;
    case Kind::List:
      if (!from.isList()) return false;
      readList(value, type, *from.asList());
      return true;
    case Kind::Map:
      if (!from.isTable()) return false;
      // A map is replaced as a whole, unlike a record, whose unnamed fields keep their values.
      type.clear(value);
      for (const auto& [key, element] : *from.asTable())
        readAt({key}, type.add(value, key), type.element(), element);
      return true;
    case Kind::Optional:
      type.clear(value);
      // Null leaves it empty. The place stays the same, as the content has no name of its own.
      if (!from.isNull()) read(type.add(value, {}), type.element(), from);
      return true;
    case Kind::Owned:
      // Without an element type the declared class has no description, and the table has to name a
      // class.
      type.take(value, from.isNull()
                           ? nullptr
                           : readNew(*type.declared(), type.element ? &type.element() : nullptr, from));
      return true;
    case Kind::SceneRef:
    case Kind::AssetRef:
      // Null is accepted and leaves the reference as it was; anything else is for readOther().
      return from.isNull();
  }
  return false;
}

}  // namespace engine
