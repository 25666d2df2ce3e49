#pragma once

#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "engine/core/SmallBlocks.h"

namespace engine {

class Table;
class Value;
using List = std::vector<Value, SmallBlocks<Value>>;

// A free value as JSON knows it. Tables and lists are shared: a copy of a Value refers to the same one.
class Value {
 public:
  Value() = default;
  Value(std::nullptr_t) {}
  Value(bool v) : kind_(Kind::Bool) { as_.truth = v; }
  Value(std::int32_t v) : Value(static_cast<double>(v)) {}
  Value(std::uint32_t v) : Value(static_cast<double>(v)) {}
  Value(std::int64_t v) : kind_(Kind::Integer) { as_.whole = v; }
  Value(float v) : Value(static_cast<double>(v)) {}
  Value(double v) : kind_(Kind::Double) { as_.number = v; }
  Value(const char* v) : Value(std::string(v)) {}
  Value(std::string_view v) : Value(std::string(v)) {}
  Value(std::string v);
  Value(Table v);
  Value(List v);
  Value(const Value& o) : as_(o.as_), kind_(o.kind_) {
    if (kind_ >= Kind::Text) hold();
  }
  Value(Value&& o) noexcept : as_(o.as_), kind_(std::exchange(o.kind_, Kind::None)) {}
  Value& operator=(const Value& o) { return *this = Value(o); }
  Value& operator=(Value&& o) noexcept {
    Value old(std::move(*this));
    as_ = o.as_;
    kind_ = std::exchange(o.kind_, Kind::None);
    return *this;
  }
  ~Value() {
    if (kind_ >= Kind::Text) drop();
  }

  bool isNull() const { return kind_ == Kind::None; }
  bool isBool() const { return kind_ == Kind::Bool; }
  bool isInteger() const { return kind_ == Kind::Integer; }
  bool isDouble() const { return kind_ == Kind::Double; }
  bool isNumber() const { return isInteger() || isDouble(); }
  bool isText() const { return kind_ == Kind::Text; }
  bool isTable() const { return kind_ == Kind::Table; }
  bool isList() const { return kind_ == Kind::List; }

  // Null when the value is of another kind.
  const bool* asBool() const { return isBool() ? &as_.truth : nullptr; }
  const std::int64_t* asInteger() const { return isInteger() ? &as_.whole : nullptr; }
  const double* asDouble() const { return isDouble() ? &as_.number : nullptr; }
  const std::string* asText() const;
  std::string* asText();  // to change it: copies keep their text
  Table* asTable() const;
  List* asList() const;

  // The number of either kind, `otherwise` for anything else.
  double number(double otherwise = 0) const;
  std::string text(std::string_view otherwise = {}) const;
  bool truth(bool otherwise = false) const { return isBool() ? as_.truth : otherwise; }
  // The member `key` of a table, null for anything else.
  const Value& operator[](std::string_view key) const;

  // Equal content, tables and lists compared deeply.
  friend bool operator==(const Value& a, const Value& b);

 private:
  enum class Kind : std::uint8_t { None, Bool, Integer, Double, Text, Table, List };
  template <class T>
  struct Shared;
  template <class F>
  void withShared(F call) const;
  void hold() const;
  void drop();

  union {
    bool truth;
    std::int64_t whole;
    double number;
    Shared<std::string>* text;
    Shared<Table>* table;
    Shared<List>* list;
  } as_ = {};
  Kind kind_ = Kind::None;
};

// Keys and values in the order in which the keys were first set.
class Table {
 public:
  using Entry = std::pair<std::string, Value>;

  Table();
  Table(std::initializer_list<Entry> entries);
  Table(const Table& o);
  Table(Table&&) noexcept;
  Table& operator=(Table o) noexcept;
  ~Table();

  Value* find(std::string_view key);
  const Value* find(std::string_view key) const { return const_cast<Table*>(this)->find(key); }
  bool has(std::string_view key) const { return find(key) != nullptr; }
  // Replaces the value of a key that is there already.
  Value& set(std::string_view key, Value value);
  Value& take(std::string&& key, Value value);  // the same, without copying the key
  bool erase(std::string_view key);
  void clear();
  void reserve(std::size_t count) { entries_.reserve(count); }
  std::size_t size() const { return entries_.size(); }
  bool empty() const { return entries_.empty(); }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }
  auto begin() { return entries_.begin(); }
  auto end() { return entries_.end(); }

 private:
  struct Index;
  std::vector<Entry, SmallBlocks<Entry>> entries_;
  std::unique_ptr<Index> index_;  // only for large tables
};

}  // namespace engine
