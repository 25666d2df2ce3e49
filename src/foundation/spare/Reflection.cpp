/*
 * Answers questions about registered types from the engine's list of type entries, whose
 * attributes hold the methods and the marks on fields. Type, Field and Method are light handles
 * that point to entries, an Assembly holds only a module's name, and the lists are walked anew for
 * each question. Field names and values are reached by letting an object list its fields to a
 * Visitor. The scanners at the end put these questions to many entries and filter by module,
 * binding flags or field attributes.
 */
#include "foundation/spare/Reflection.h"

#include <algorithm>

#include "engine/core/Errors.h"
#include "engine/types/TypeName.h"
#include "foundation/json/JsonSerializer.h"

namespace QuellarModules::ReflectionUtilities {
namespace {

// Calls `visit` with each field that the object lists.
class Visitor final : public engine::Fields {
 public:
  using Visit = std::function<void(std::string_view name, void* value, const engine::ValueType& type)>;
  explicit Visitor(Visit visit) : visit_(std::move(visit)) {}
  void field(std::string_view name, void* value, const engine::ValueType& type,
             engine::NullOmissionOption) override {
    visit_(name, value, type);
  }

 private:
  Visit visit_;
};
void Each(const engine::TypeEntry& type, void* object, Visitor::Visit visit) {
  Visitor visitor(std::move(visit));
  if (type.record) type.record().fields(object, visitor);
}
void At(const engine::TypeEntry& type, void* target, const std::string& field,
        const std::function<void(void*, const engine::ValueType&)>& use) {
  bool found = false;
  Each(type, target, [&](std::string_view name, void* value, const engine::ValueType& kind) {
    // The exchange lets only the first field of that name through; a second one is passed over,
    // though the listing runs to its end.
    if (name == field && !std::exchange(found, true)) use(value, kind);
  });
  if (!found) throw engine::ArgumentError(type.name() + " has no field " + field);
}

}  // namespace

engine::Value Field::GetValue(void* target) const {
  engine::Value found;
  At(*owner_, target, name_,
     [&](void* value, const auto& type) { found = JsonSerializer::EncodeValue(value, type); });
  return found;
}
// Decodes straight into the object's own field, so the target changes in place. It must really be
// of the owner's type, as a void pointer can't be checked here.
void Field::SetValue(void* target, const engine::Value& to) const {
  At(*owner_, target, name_,
     [&](void* value, const auto& type) { JsonSerializer::DecodeValue(value, type, to); });
}

// The pointers lead into the owner's entry and hold only while its attribute list stays as it is.
std::vector<const std::any*> Field::Attributes() const {
  std::vector<const std::any*> found;
  for (const std::any& a : owner_->attributes)
    if (auto* one = std::any_cast<engine::attributes::OfField>(&a); one && one->field == name_)
      found.push_back(&one->attribute);
  return found;
}

Type Method::Type() const {
  return ReflectionUtilities::Type(*owner_);
}
void Method::Invoke(void* target, const engine::Value& argument) const {
  // isKind gets the address of the pointer and so can adjust it; the call has to come afterwards
  // and use the same variable.
  if (!engine::types::isKind(*owner_->info, *method_->owner, &target))
    throw engine::InvalidCastError(owner_->name() + " is no " + engine::typeName(*method_->owner));
  method_->call(target, argument);
}

std::vector<const engine::TypeEntry*> Assembly::RealTypes() const {
  std::vector<const engine::TypeEntry*> found;
  for (const engine::TypeEntry* type : engine::types::all())
    if (type->module == name_) found.push_back(type);
  return found;
}
std::vector<Type> Assembly::Types() const {
  std::vector<Type> found;
  for (const engine::TypeEntry* type : RealTypes()) found.emplace_back(*type);
  return found;
}

std::string_view Type::Name() const {
  return engine::shortTypeName(*entry_->info);
}
std::vector<Type> Type::ImplementedInterfaces() const {
  std::vector<Type> found;
  // The type's own entry is left out, whatever isKind says of it.
  for (const engine::TypeEntry* base : engine::types::all())
    if (base != entry_ && engine::types::isKind(*entry_->info, *base->info)) found.emplace_back(*base);
  return found;
}
std::vector<Method> Type::Methods() const {
  std::vector<Method> found;
  for (const auto* method : GetAttributes<engine::attributes::Method>()) found.emplace_back(*entry_, *method);
  return found;
}
// A type without a plain constructor can't be asked.
std::vector<Field> Type::Fields() const {
  std::vector<Field> found;
  // Fields are known only from an object that lists them, so a throwaway one is made below;
  // entries with makeComponent are turned away along with those that have no create.
  if (!entry_->create || entry_->makeComponent) return found;
  const std::shared_ptr<void> example(entry_->create(), entry_->destroy);
  Each(*entry_, example.get(),
       [&](std::string_view name, void*, const auto&) { found.emplace_back(*entry_, std::string(name)); });
  return found;
}
// Returns a copy, because the lists that GetMethod and GetField pass in are temporaries; of equal
// names the first wins.
template <class Member>
static std::optional<Member> Named(const std::vector<Member>& members, std::string_view name) {
  auto found = std::ranges::find(members, name, &Member::Name);
  return found == members.end() ? std::nullopt : std::optional(*found);
}
std::optional<Method> Type::GetMethod(std::string_view name) const {
  return Named(Methods(), name);
}
std::optional<Field> Type::GetField(std::string_view name) const {
  return Named(Fields(), name);
}

std::vector<Type> AssembliesScanner::GetTypes(const TypeQueryObject& query) const {
  std::vector<Type> found;
  for (const engine::TypeEntry* type : ReflectionUtilities::GetTypes(query)) found.emplace_back(*type);
  return found;
}
// Members are public and belong to objects: a query for others finds none.
template <class Member>
static std::vector<Member> MembersOf(const QueryObject& query, std::vector<Member> (Type::*of)() const) {
  std::vector<Member> found;
  const auto wanted = static_cast<std::int32_t>(query.BindingFlags);
  // Both flags are needed: All is 60 and holds 4 and 16, while Public with NonPublic is 48, lacks
  // 4 and finds nothing.
  for (BindingFlags flag : {BindingFlags::Instance, BindingFlags::Public})
    if (!(wanted & static_cast<std::int32_t>(flag))) return found;
  for (const engine::TypeEntry* type : engine::types::all())
    if (MatchesMultiFilter(type->module, query.AssemblyFilter))
      for (Member& member : (Type(*type).*of)()) found.push_back(std::move(member));
  return found;
}
std::vector<Method> AssembliesScanner::GetMethods(const QueryObject& query) const {
  // Attributes are a condition on fields alone, so a query that names some matches no method.
  return query.HasAttributes.empty() ? MembersOf(query, &Type::Methods) : std::vector<Method>();
}
std::vector<Field> AssembliesScanner::GetFields(const QueryObject& query) const {
  std::vector<Field> found = MembersOf(query, &Type::Fields);
  std::erase_if(found, [&](const Field& field) {
    const auto attributes = field.Attributes();
    // Each wanted class must be there as exactly that type; an empty list of wishes keeps all
    // fields.
    return !std::ranges::all_of(query.HasAttributes, [&](const std::type_info* wanted) {
      return std::ranges::any_of(attributes, [&](const std::any* a) { return a->type() == *wanted; });
    });
  });
  return found;
}
std::vector<Assembly> AssembliesScanner::GetAssemblies(AssemblyFilter filter) const {
  std::vector<Assembly> found;
  // Only the module added last is compared, so a module comes out once only if its types stand
  // together in all().
  for (const engine::TypeEntry* type : engine::types::all())
    if (MatchesMultiFilter(type->module, filter) && (found.empty() || found.back().Name() != type->module))
      found.emplace_back(type->module);
  return found;
}

}  // namespace QuellarModules::ReflectionUtilities

namespace QuellarModules::RuntimeTools {

using namespace ReflectionUtilities;

std::vector<Assembly> AssemblyScanner::IterateEngineAssemblies() const {
  return AssembliesScanner().GetAssemblies(AssemblyFilter::Runtime);
}
std::vector<const engine::TypeEntry*> AssemblyScanner::IterateRuntimeTypes() const {
  return IterateTypesInAssemblies(IterateEngineAssemblies());
}
// Follows the order of the modules given; one given twice contributes its types twice.
std::vector<const engine::TypeEntry*> AssemblyScanner::IterateTypesInAssemblies(
    const std::vector<Assembly>& modules) const {
  std::vector<const engine::TypeEntry*> found;
  for (const Assembly& module : modules)
    for (const engine::TypeEntry* type : module.RealTypes()) found.push_back(type);
  return found;
}

}  // namespace QuellarModules::RuntimeTools
