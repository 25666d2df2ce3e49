#include "engine/types/Value.h"

#include <fmt/format.h>

#include <unordered_map>

namespace engine {

Value::Value(Table v) : data_(std::make_shared<Table>(std::move(v))) {}
Value::Value(List v) : data_(std::make_shared<List>(std::move(v))) {}

Table* Value::asTable() const {
  auto* t = std::get_if<std::shared_ptr<Table>>(&data_);
  return t ? t->get() : nullptr;
}
List* Value::asList() const {
  auto* l = std::get_if<std::shared_ptr<List>>(&data_);
  return l ? l->get() : nullptr;
}
std::shared_ptr<Table> Value::sharedTable() const { return isTable() ? std::get<std::shared_ptr<Table>>(data_) : nullptr; }
std::shared_ptr<List> Value::sharedList() const { return isList() ? std::get<std::shared_ptr<List>>(data_) : nullptr; }

double Value::number(double otherwise) const {
  if (auto* d = asDouble()) return *d;
  if (auto* i = asInteger()) return static_cast<double>(*i);
  return otherwise;
}

std::string Value::text(std::string_view otherwise) const { return asText() ? *asText() : std::string(otherwise); }

const Value& Value::operator[](std::string_view key) const {
  static const Value none;
  const Table* table = asTable();
  const Value* found = table ? table->find(key) : nullptr;
  return found ? *found : none;
}

bool operator==(const Value& a, const Value& b) {
  if (a.isNumber() && b.isNumber()) {
    if (a.isInteger() && b.isInteger()) return *a.asInteger() == *b.asInteger();
    return a.number() == b.number();
  }
  if (const Table* t = a.asTable()) {
    const Table* u = b.asTable();
    if (t == u) return true;
    if (!u || t->size() != u->size()) return false;
    for (const auto& [key, value] : *t) {
      const Value* other = u->find(key);
      if (!other || !(value == *other)) return false;
    }
    return true;
  }
  if (const List* l = a.asList()) {
    const List* m = b.asList();
    return m && (l == m || *l == *m);
  }
  return a.data_ == b.data_;
}

struct Table::Index {
  std::unordered_map<std::string_view, std::size_t> places;  // keys point into the map's own copies
  std::vector<std::unique_ptr<std::string>> keys;
  void add(const std::string& key, std::size_t place) {
    keys.push_back(std::make_unique<std::string>(key));
    places.emplace(*keys.back(), place);
  }
};

Table::Table() = default;
Table::Table(std::initializer_list<Entry> entries) {
  for (const Entry& e : entries) set(e.first, e.second);
}
Table::Table(const Table& o) : entries_(o.entries_) {}
Table::Table(Table&&) noexcept = default;
Table& Table::operator=(Table o) noexcept {
  entries_ = std::move(o.entries_);
  index_ = std::move(o.index_);
  return *this;
}
Table::~Table() = default;

namespace {
constexpr std::size_t indexedFrom = 24;
}

Value* Table::find(std::string_view key) {
  if (entries_.size() < indexedFrom) {
    for (Entry& e : entries_)
      if (e.first == key) return &e.second;
    return nullptr;
  }
  if (!index_) {
    index_ = std::make_unique<Index>();
    for (std::size_t i = 0; i < entries_.size(); ++i) index_->add(entries_[i].first, i);
  }
  auto found = index_->places.find(key);
  return found == index_->places.end() ? nullptr : &entries_[found->second].second;
}

Value& Table::set(std::string_view key, Value value) { return take(std::string(key), std::move(value)); }

Value& Table::take(std::string&& key, Value value) {
  if (Value* old = find(key)) return *old = std::move(value);
  if (index_) index_->add(key, entries_.size());
  return entries_.emplace_back(std::move(key), std::move(value)).second;
}

bool Table::erase(std::string_view key) {
  for (auto e = entries_.begin(); e != entries_.end(); ++e)
    if (e->first == key) {
      entries_.erase(e);
      index_.reset();
      return true;
    }
  return false;
}

void Table::clear() {
  entries_.clear();
  index_.reset();
}

}  // namespace engine
