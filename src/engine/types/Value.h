#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace engine {

class Table;
class Value;
using List = std::vector<Value>;

// A free value as JSON knows it. Tables and lists are shared: a copy of a Value refers to the same one.
class Value {
 public:
  Value() = default;
  Value(std::nullptr_t) {}
  Value(bool v) : data_(v) {}
  Value(std::int32_t v) : data_(static_cast<double>(v)) {}
  Value(std::uint32_t v) : data_(static_cast<double>(v)) {}
  Value(std::int64_t v) : data_(v) {}
  Value(float v) : data_(static_cast<double>(v)) {}
  Value(double v) : data_(v) {}
  Value(const char* v) : data_(std::string(v)) {}
  Value(std::string_view v) : data_(std::string(v)) {}
  Value(std::string v) : data_(std::move(v)) {}
  Value(std::shared_ptr<Table> v) {
    if (v) data_ = std::move(v);
  }
  Value(std::shared_ptr<List> v) {
    if (v) data_ = std::move(v);
  }
  Value(Table v);
  Value(List v);

  bool isNull() const { return data_.index() == 0; }
  bool isBool() const { return std::holds_alternative<bool>(data_); }
  bool isInteger() const { return std::holds_alternative<std::int64_t>(data_); }
  bool isDouble() const { return std::holds_alternative<double>(data_); }
  bool isNumber() const { return isInteger() || isDouble(); }
  bool isText() const { return std::holds_alternative<std::string>(data_); }
  bool isTable() const { return std::holds_alternative<std::shared_ptr<Table>>(data_); }
  bool isList() const { return std::holds_alternative<std::shared_ptr<List>>(data_); }

  // Null when the value is of another kind.
  const bool* asBool() const { return std::get_if<bool>(&data_); }
  const std::int64_t* asInteger() const { return std::get_if<std::int64_t>(&data_); }
  const double* asDouble() const { return std::get_if<double>(&data_); }
  const std::string* asText() const { return std::get_if<std::string>(&data_); }
  std::string* asText() { return std::get_if<std::string>(&data_); }
  Table* asTable() const;
  List* asList() const;
  std::shared_ptr<Table> sharedTable() const;
  std::shared_ptr<List> sharedList() const;

  // The number of either kind, `otherwise` for anything else.
  double number(double otherwise = 0) const;
  std::string text(std::string_view otherwise = {}) const;
  bool truth(bool otherwise = false) const { return asBool() ? *asBool() : otherwise; }
  // The member `key` of a table, null for anything else.
  const Value& operator[](std::string_view key) const;

  // Equal content, tables and lists compared deeply.
  friend bool operator==(const Value& a, const Value& b);

 private:
  std::variant<std::monostate, bool, std::int64_t, double, std::string, std::shared_ptr<Table>, std::shared_ptr<List>>
      data_;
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
  std::size_t size() const { return entries_.size(); }
  bool empty() const { return entries_.empty(); }
  auto begin() const { return entries_.begin(); }
  auto end() const { return entries_.end(); }
  auto begin() { return entries_.begin(); }
  auto end() { return entries_.end(); }

 private:
  struct Index;
  std::vector<Entry> entries_;
  std::unique_ptr<Index> index_;  // only for large tables
};

}  // namespace engine
