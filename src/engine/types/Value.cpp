/*
 * Implements the JSON-like Value and its Table. Texts, tables and lists live in counted Shared
 * blocks that copies of a Value have in common; hold() and drop() keep the count. A shared text is
 * copied before it is changed, while tables and lists are changed for all their holders. A Table
 * keeps its entries in order and adds an index of keys once it is large.
 */
#include "engine/types/Value.h"

#include <new>
#include <unordered_map>

namespace engine {

// What several values refer to.
template <class T>
struct Value::Shared {
  // Starts at one for the Value that creates it.
  std::atomic<std::int32_t> users = 1;
  T content;
  explicit Shared(T v) : content(std::move(v)) {}
  static void* operator new(std::size_t size) { return takeBlock(size); }
  static void operator delete(void* p, std::size_t size) { giveBlock(p, size); }
};

Value::Value(std::string v) : kind_(Kind::Text) {
  as_.text = new Shared<std::string>(std::move(v));
}
Value::Value(Table v) : kind_(Kind::Table) {
  as_.table = new Shared<Table>(std::move(v));
}
Value::Value(List v) : kind_(Kind::List) {
  as_.list = new Shared<List>(std::move(v));
}

template <class F>
void Value::withShared(F call) const {
  if (kind_ == Kind::Text)
    call(as_.text);
  else if (kind_ == Kind::Table)
    call(as_.table);
  else if (kind_ == Kind::List)
    call(as_.list);
}

void Value::hold() const {
  // Relaxed is enough: whoever copies a value already keeps the block alive.
  withShared([](auto* shared) { shared->users.fetch_add(1, std::memory_order_relaxed); });
}
void Value::drop() {
  withShared([](auto* shared) {
    // A sole user can skip the atomic write, as nobody else is left to raise the count. Acquire
    // makes what former users did to the content visible before it is deleted.
    if (shared->users.load(std::memory_order_acquire) == 1 ||
        shared->users.fetch_sub(1, std::memory_order_acq_rel) == 1)
      delete shared;
  });
}

std::string* Value::asText() {
  if (!isText()) return nullptr;
  // Gives this value a text of its own, so that writing through the pointer doesn't change the
  // others.
  if (as_.text->users.load(std::memory_order_acquire) != 1) *this = Value(as_.text->content);
  return &as_.text->content;
}
const std::string* Value::asText() const {
  return isText() ? &as_.text->content : nullptr;
}
// Const, yet the table can be written to, and a change shows in all values that share it.
Table* Value::asTable() const {
  return isTable() ? &as_.table->content : nullptr;
}
List* Value::asList() const {
  return isList() ? &as_.list->content : nullptr;
}

double Value::number(double otherwise) const {
  return isDouble() ? as_.number : isInteger() ? static_cast<double>(as_.whole) : otherwise;
}

std::string Value::text(std::string_view otherwise) const {
  return isText() ? as_.text->content : std::string(otherwise);
}

// Never fails: a missing key, or a value that is no table, gives one shared default Value.
const Value& Value::operator[](std::string_view key) const {
  static const Value none;
  const Table* table = asTable();
  const Value* found = table ? table->find(key) : nullptr;
  return found ? *found : none;
}

// Integers are compared exactly, mixed numbers as doubles, so 1 equals 1.0. Lists and tables that
// share a block are equal without a look inside.
bool operator==(const Value& a, const Value& b) {
  if (a.isNumber() && b.isNumber())
    return a.isInteger() && b.isInteger() ? a.as_.whole == b.as_.whole : a.number() == b.number();
  if (a.kind_ != b.kind_) return false;
  if (a.isBool()) return a.as_.truth == b.as_.truth;
  if (a.isText()) return a.as_.text->content == b.as_.text->content;
  if (a.isList()) return a.as_.list == b.as_.list || a.as_.list->content == b.as_.list->content;
  if (!a.isTable() || a.as_.table == b.as_.table) return true;
  const Table &t = a.as_.table->content, &u = b.as_.table->content;
  if (t.size() != u.size()) return false;
  // Keys are unique and the sizes match, so finding each key of one in the other is enough; order
  // doesn't matter.
  for (const auto& [key, value] : t) {
    const Value* other = u.find(key);
    if (!other || !(value == *other)) return false;
  }
  return true;
}

namespace {
constexpr std::size_t indexedFrom = 24;
}

// Maps a key to its position in the entries. Each key has its own heap string, so the views stay
// good while `keys` grows.
struct Table::Index {
  std::unordered_map<std::string_view, std::size_t> places;  // keys point into the map's own copies
  std::vector<std::unique_ptr<std::string>> keys;
  void add(const std::string& key, std::size_t place) {
    keys.push_back(std::make_unique<std::string>(key));
    places.emplace(*keys.back(), place);
  }
  // Made when a large table is written to, never when it is read: any number of threads may read one.
  template <class Entries>
  static std::unique_ptr<Index> of(const Entries& entries) {
    if (entries.size() < indexedFrom) return nullptr;
    auto index = std::make_unique<Index>();
    for (std::size_t i = 0; i < entries.size(); ++i) index->add(entries[i].first, i);
    return index;
  }
};

Table::Table() = default;
Table::Table(std::initializer_list<Entry> entries) {
  for (const Entry& e : entries) set(e.first, e.second);
}
// The index is built anew, since its views belong to the other table's keys.
Table::Table(const Table& o) : entries_(o.entries_), index_(Index::of(entries_)) {}
Table::Table(Table&&) noexcept = default;
Table& Table::operator=(Table o) noexcept {
  entries_ = std::move(o.entries_);
  index_ = std::move(o.index_);
  return *this;
}
Table::~Table() = default;

// Without an index, size and first character rule out most keys cheaply; the empty key has no
// first character to compare.
Value* Table::find(std::string_view key) {
  if (!index_) {
    for (Entry& e : entries_)
      if (e.first.size() == key.size() && (key.empty() || e.first[0] == key[0]) && e.first == key)
        return &e.second;
    return nullptr;
  }
  auto found = index_->places.find(key);
  return found == index_->places.end() ? nullptr : &entries_[found->second].second;
}

Value& Table::set(std::string_view key, Value value) {
  return take(std::string(key), std::move(value));
}

// An existing key keeps its position and gets the new value. With 24 entries and no index, the
// index is made here for positions 0 to 23, and a new key then enters it as 24.
Value& Table::take(std::string&& key, Value value) {
  if (!index_) index_ = Index::of(entries_);
  if (Value* old = find(key)) return *old = std::move(value);
  // Before the entry is added, while size() is still its position and `key` hasn't been moved
  // away.
  if (index_) index_->add(key, entries_.size());
  return entries_.emplace_back(std::move(key), std::move(value)).second;
}

bool Table::erase(std::string_view key) {
  for (auto e = entries_.begin(); e != entries_.end(); ++e)
    if (e->first == key) {
      entries_.erase(e);
      // Later entries have moved up by one, so the stored positions are wrong; the next take()
      // builds a new index if the table is still large enough.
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
