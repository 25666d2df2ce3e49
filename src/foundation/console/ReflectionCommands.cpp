/*
 * Runs a parameterless method from the console, given its type and method name. The command looks
 * for one matching type, then for one matching method among that type's attributes, builds a new
 * object and calls the method on it. A search that finds nothing or more than one match throws
 * before an object exists.
 */
#include "engine/core/Errors.h"
#include "foundation/console/Console.h"
#include "foundation/logging/Logger.h"
#include "foundation/reflection/AssembliesScanner.h"

namespace QuellarModules::RuntimeConsole {
namespace {

using engine::attributes::Method;
constexpr QuellarLogging::LogCategory category{"Reflection"};

const engine::TypeEntry& GetType(const std::string& nameSpace, const std::string& typeName) {
  const engine::TypeEntry* found = nullptr;
  for (const engine::TypeEntry* type : ReflectionUtilities::GetTypes({})) {
    const std::string& name = type->name();
    // Splits at the last dot: "a.b.C" gives namespace "a.b" and type "C". Without a dot, npos + 1
    // wraps to 0, so the whole name is the type and the namespace is empty.
    std::size_t dot = name.rfind('.');
    std::string in = dot == std::string::npos ? "" : name.substr(0, dot);
    // The word "null" turns the namespace test off, so a type name that occurs in two namespaces
    // then ends in the error below.
    if (name.substr(dot + 1) != typeName || (nameSpace != "null" && in != nameSpace)) continue;
    if (found) throw engine::Error("Found more than one matching type");
    found = type;
  }
  if (!found) throw engine::Error("Found no matching types");
  return *found;
}

const Method& GetMethod(const engine::TypeEntry& type, const std::string& name) {
  const Method* found = nullptr;
  for (const std::any& attribute : type.attributes) {
    // The pointer form of any_cast gives null for an attribute of another type, where the
    // reference form would throw.
    auto* method = std::any_cast<Method>(&attribute);
    if (!method || method->name != name) continue;
    if (found) throw engine::Error("Found ore than one matching method");
    found = method;
  }
  if (!found) throw engine::Error("Found no matching method");
  if (found->parameters > 0) throw engine::Error("Method takes parameters, this is not supported");
  return *found;
}

// On a new object; only methods that the type's line names.
void ExecuteMethod(std::string nameSpace, std::string typeName, std::string methodName) {
  const engine::TypeEntry& type = GetType(nameSpace, typeName);
  const Method& method = GetMethod(type, methodName);
  std::shared_ptr<void> object = engine::types::createShared(type, *method.owner);
  method.call(object.get(), {});
  QuellarLogging::Log::Info(category, [] { return "No result"; });
}
CONSOLE_COMMAND("Reflection.ExecuteMethod",
                "Executes the specified method. Enter \"null\" for namespace if class has none",
                ExecuteMethod)

}  // namespace
}  // namespace QuellarModules::RuntimeConsole
