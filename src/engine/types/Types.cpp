/*
 * Keeps the registered types and answers questions about names and base classes. add() collects
 * entries in pending(); the first look-up sorts them into one TypeTable, which the later ones
 * share. Whatever is added after that look-up isn't in the table, and its pointers into pending()
 * need that vector to stay unchanged, so registration has to be finished by then.
 */
#include "engine/types/Types.h"

#include <cxxabi.h>

#include <algorithm>
#include <typeindex>
#include <unordered_map>

#include "engine/types/TypeName.h"

namespace engine {

const std::int64_t* EnumNames::find(std::string_view name) const {
  for (const auto& m : members)
    if (m.first == name) return &m.second;
  return nullptr;
}
const std::string* EnumNames::find(std::int64_t value) const {
  for (const auto& m : members)
    if (m.second == value) return &m.first;
  return nullptr;
}

const std::string& TypeEntry::name() const {
  return typeName(*info);
}

const attributes::Method* TypeEntry::method(std::string_view wanted) const {
  for (const std::any& a : attributes)
    if (auto* m = std::any_cast<attributes::Method>(&a); m && m->name == wanted) return m;
  return nullptr;
}

namespace types {
namespace {

// A static inside the function exists as soon as the first add() needs it, even while other files'
// statics are still being set up.
std::vector<TypeEntry>& pending() {
  static std::vector<TypeEntry> entries;
  return entries;
}

struct TypeTable {
  std::vector<const TypeEntry*> ordered;
  std::unordered_map<std::type_index, const TypeEntry*> byType;
  std::unordered_map<std::string_view, const TypeEntry*> byName, byShortName;

  TypeTable() {
    std::vector<TypeEntry>& entries = pending();
    std::vector<const TypeEntry*> sorted;
    for (const TypeEntry& e : entries) sorted.push_back(&e);
    std::sort(sorted.begin(), sorted.end(), [](const TypeEntry* a, const TypeEntry* b) {
      return std::tie(a->module, a->name()) < std::tie(b->module, b->name());
    });
    for (const TypeEntry* entry : sorted) {
      const TypeEntry& e = *entry;
      // A type registered twice counts once, with the entry that sorts first.
      if (!byType.emplace(*e.info, &e).second) continue;
      ordered.push_back(&e);
      byName.emplace(e.name(), &e);
      auto [place, fresh] = byShortName.emplace(shortTypeName(*e.info), &e);
      // The null stays as a mark that the short name is ambiguous, so a third type with it doesn't
      // bring it back; find() returns it as not found.
      if (!fresh) place->second = nullptr;
    }
  }
};

const TypeTable& table() {
  static const TypeTable t;
  return t;
}

}  // namespace

bool add(TypeEntry entry) {
  pending().push_back(std::move(entry));
  return true;
}

const std::vector<const TypeEntry*>& all() {
  return table().ordered;
}

const TypeEntry* find(const std::type_info& type) {
  auto found = table().byType.find(type);
  return found == table().byType.end() ? nullptr : found->second;
}

// A full name wins over an equal short one.
const TypeEntry* find(std::string_view name) {
  const TypeTable& t = table();
  if (auto found = t.byName.find(name); found != t.byName.end()) return found->second;
  auto found = t.byShortName.find(name);
  return found == t.byShortName.end() ? nullptr : found->second;
}

// The type tables of the C++ runtime know every base class; interfaces need no registration.
bool isKind(const std::type_info& type, const std::type_info& base, void** object) {
  if (type == base) return true;
  void* none = nullptr;
  // Null when `base` is no class, which then matches nothing but itself.
  auto* target = dynamic_cast<const abi::__class_type_info*>(&base);
  // Moves `*object` only on success; without an object just the relation is tested.
  return target && type.__do_upcast(target, object ? object : &none);
}

std::vector<const TypeEntry*> derivedFrom(const std::type_info& base) {
  std::vector<const TypeEntry*> found;
  for (const TypeEntry* t : all())
    if (t->create && isKind(*t->info, base)) found.push_back(t);
  return found;
}

// The base is checked before anything is made.
std::shared_ptr<void> createShared(const TypeEntry& type, const std::type_info& base) {
  if (!type.create || !isKind(*type.info, base)) return nullptr;
  void* made = type.create();
  // Owns the object at its original address, which `destroy` needs; the returned pointer shares
  // this ownership but points to the base.
  std::shared_ptr<void> owner(made, type.destroy);
  void* asBase = made;
  isKind(*type.info, base, &asBase);
  return std::shared_ptr<void>(owner, asBase);
}

}  // namespace types
}  // namespace engine
