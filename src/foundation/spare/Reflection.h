#pragma once

#include <map>
#include <memory>
#include <optional>

#include "foundation/reflection/AssembliesScanner.h"
#include "foundation/reflection/SchemaAttributes.h"

// Types with a TYPE line and what they say of themselves: the fields they list, the methods and attributes on
// the line. All of it is public and belongs to objects; a module is a part of the program.
namespace QuellarModules::ReflectionUtilities {

enum class BindingFlags : std::int32_t { Instance = 4, Static = 8, Public = 16, NonPublic = 32, All = 60 };

class Type;

class Field {
 public:
  Field(const engine::TypeEntry& owner, std::string name) : owner_(&owner), name_(std::move(name)) {}
  const std::string& Name() const { return name_; }
  // Of an object of that type, as documents write it.
  engine::Value GetValue(void* target) const;
  void SetValue(void* target, const engine::Value& value) const;
  std::vector<const std::any*> Attributes() const;
  bool operator==(const Field&) const = default;

 private:
  const engine::TypeEntry* owner_;
  std::string name_;
};
using Property = Field;

class Method {
 public:
  Method(const engine::TypeEntry& owner, const engine::attributes::Method& method)
      : owner_(&owner), method_(&method) {}
  const std::string& Name() const { return method_->name; }
  ReflectionUtilities::Type Type() const;
  const engine::attributes::Method& MethodInfo() const { return *method_; }
  void Invoke(void* target, const engine::Value& argument = {}) const;
  bool operator==(const Method&) const = default;

 private:
  const engine::TypeEntry* owner_;
  const engine::attributes::Method* method_;
};

class Assembly {
 public:
  explicit Assembly(std::string name) : name_(std::move(name)) {}
  const std::string& Name() const { return name_; }
  std::vector<ReflectionUtilities::Type> Types() const;
  std::vector<const engine::TypeEntry*> RealTypes() const;
  bool operator==(const Assembly&) const = default;

 private:
  std::string name_;
};

class Type {
 public:
  explicit Type(const engine::TypeEntry& entry) : entry_(&entry) {}
  std::string_view Name() const;  // without namespaces
  std::string ToString() const { return entry_->name(); }
  std::vector<Type> ImplementedInterfaces() const;  // and classes above it, as far as they have a TYPE line
  std::vector<ReflectionUtilities::Method> Methods() const;
  std::vector<Field> Fields() const;
  std::vector<Property> Properties() const { return Fields(); }
  ReflectionUtilities::Assembly Assembly() const { return ReflectionUtilities::Assembly(entry_->module); }
  const engine::TypeEntry& RealType() const { return *entry_; }
  const std::vector<std::any>& Attributes() const { return entry_->attributes; }
  template <class T>
  std::vector<const T*> GetAttributes() const {
    std::vector<const T*> found;
    for (const std::any& a : entry_->attributes)
      if (auto* attribute = std::any_cast<T>(&a)) found.push_back(attribute);
    return found;
  }
  // None for a name that it does not have.
  std::optional<ReflectionUtilities::Method> GetMethod(std::string_view name) const;
  std::optional<Field> GetField(std::string_view name) const;
  std::optional<Property> GetProperty(std::string_view name) const { return GetField(name); }
  bool IsEqual(const Type& other) const { return *this == other; }
  bool operator==(const Type&) const = default;

 private:
  const engine::TypeEntry* entry_;
};

// What a query for members asks for.
struct QueryObject {
  ReflectionUtilities::AssemblyFilter AssemblyFilter = ReflectionUtilities::AssemblyFilter::All;
  std::vector<const std::type_info*> HasAttributes;  // of the field, exactly these classes
  ReflectionUtilities::BindingFlags BindingFlags = ReflectionUtilities::BindingFlags::All;
};

class AssembliesScanner {
 public:
  std::vector<Type> GetTypes(const TypeQueryObject& query) const;
  std::vector<Method> GetMethods(const QueryObject& query) const;
  std::vector<Field> GetFields(const QueryObject& query) const;
  std::vector<Property> GetProperties(const QueryObject& query) const { return GetFields(query); }
  std::vector<Assembly> GetAssemblies(AssemblyFilter filter) const;
};

}  // namespace QuellarModules::ReflectionUtilities

namespace QuellarModules::RuntimeTools {

// The short way to the game's own types, without those of its tests.
class AssemblyScanner {
 public:
  std::vector<ReflectionUtilities::Assembly> IterateEngineAssemblies() const;
  std::vector<const engine::TypeEntry*> IterateRuntimeTypes() const;
  std::vector<const engine::TypeEntry*> IterateTypesInAssemblies(
      const std::vector<ReflectionUtilities::Assembly>& modules) const;
  template <class T>
  std::vector<const engine::TypeEntry*> GetTypesDerivedFrom() const {
    return RuntimeTools::GetTypesDerivedFrom<T>();
  }
  template <class Attribute>
  std::vector<ReflectionUtilities::Field> GetFieldsWithAttribute() const {
    return ReflectionUtilities::AssembliesScanner().GetFields(
        {ReflectionUtilities::AssemblyFilter::Runtime, {&typeid(Attribute)}});
  }
};

}  // namespace QuellarModules::RuntimeTools
