/*
 * Builds systems in an order found by trying: a builder runs as soon as all it needs exists, and
 * otherwise goes to the back of the queue. AddSystemBuilders() must come before Boot(). Boot() has
 * argumentsOf() look up each parameter in Configuration and results_, and store() adds what a
 * system provides to results_ for the builders after it. When a full round builds nothing, a
 * BootstrapException tells what was missing.
 */
#include "foundation/spare/AutomaticBootstrapper.h"

#include <fmt/format.h>

#include <algorithm>
#include <deque>

#include "engine/types/TypeName.h"
#include "engine/types/Types.h"

namespace QuellarModules::Bootstrapping {

using engine::typeName;

// Takes down the latest system first, so that each goes before those it was built from.
AutomaticBootstrapper::~AutomaticBootstrapper() {
  while (!systems_.empty()) systems_.pop_back();
}

void AutomaticBootstrapper::AddSystemBuilders(const std::vector<const DI::Producer*>& builders) {
  for (const DI::Producer* builder : builders) {
    // Throws at the first unsuitable builder; those before it in the list stay added.
    if (!builder->composite)
      throw engine::Error("Type " + builder->Name() + " does not implement ISystemBuilder!");
    builders_.push_back(builder);
  }
}

void AutomaticBootstrapper::Boot(const std::function<void(float)>& onProgress) {
  std::deque<const DI::Producer*> queue(builders_.begin(), builders_.end());
  // waiting counts the failures in a row since the last system was built.
  for (std::size_t waiting = 0; !queue.empty();) {
    // With one of four builders left this reports 0.75. A builder that is put back repeats the
    // last value, and 1 isn't reported, as the loop ends with the queue.
    if (onProgress) onProgress(1 - static_cast<float>(queue.size()) / static_cast<float>(builders_.size()));
    const DI::Producer* builder = queue.front();
    std::vector<void*> arguments = argumentsOf(*builder);
    queue.pop_front();
    // A null argument means not available yet, so a single one postpones the builder.
    if (std::count(arguments.begin(), arguments.end(), nullptr) == 0) {
      DI::Construction made = builder->construct(arguments.data());
      order_.push_back(builder);
      systems_.push_back(made.owner);
      // Services and outputs match by position.
      for (std::size_t i = 0; i < made.services.size(); ++i) store(*builder->outputs[i], made.services[i]);
      waiting = 0;
      continue;
    }
    queue.push_back(builder);
    // With three builders queued, the third failure in a row shows that none can go on, since
    // nothing was added between the tries.
    if (++waiting < queue.size()) continue;
    // Each of them was tried in vain.
    std::vector<SystemBuilderInfo> failed;
    for (const DI::Producer* one : queue) {
      failed.push_back({one, {}});
      // Looked up again to learn which places are null; found and needs share their indices.
      std::vector<void*> found = argumentsOf(*one);
      for (std::size_t i = 0; i < found.size(); ++i)
        if (!found[i]) failed.back().missingArguments.push_back(one->needs[i]);
    }
    throw BootstrapException(failed);
  }
}

std::vector<void*> AutomaticBootstrapper::argumentsOf(const DI::Producer& builder) const {
  std::vector<void*> arguments;
  for (auto need = builder.needs.begin(); need != builder.needs.end(); ++need) {
    // Counts earlier needs of the same type, so needs of X, Y, X get the indices 0, 0, 1. That
    // lets Configuration give two parameters of one type different entries.
    auto before =
        std::count_if(builder.needs.begin(), need, [&](const std::type_info* n) { return *n == **need; });
    arguments.push_back(argument(**need, builder, static_cast<std::size_t>(before)));
  }
  return arguments;
}

// For the parameter with `index` others of its type before it.
void* AutomaticBootstrapper::argument(const std::type_info& type, const DI::Producer& builder,
                                      std::size_t index) const {
  // Finds the entry for this builder and type at position index. place drops only on a match,
  // because the comparisons before it cut the condition short.
  auto configured = [&](const std::vector<InjectionConfiguration::Entry>& entries) {
    std::size_t place = index;
    for (const auto& e : entries)
      if (*e.builder == *builder.type && *e.type == type && place-- == 0) return &e;
    return static_cast<const InjectionConfiguration::Entry*>(nullptr);
  };
  // A configured value comes before anything built.
  if (auto* entry = configured(Configuration.values); entry && entry->value.object)
    return as(entry->value, type);
  // A configured implementation is binding: until it is built the answer is null and the builder
  // waits, even if another result would fit.
  if (auto* entry = configured(Configuration.implementations)) {
    if (const Result* found = resultOf(*entry->implementation)) return as(found->instance, type);
    for (const Result& r : results_)
      if (r.instance.object && *r.instance.type == *entry->implementation) return as(r.instance, type);
    return nullptr;
  }
  // Without configuration, a result stored under exactly this type wins over those that merely
  // implement it.
  if (const Result* found = resultOf(type)) return as(found->instance, type);
  void* only = nullptr;
  for (const Result& r : results_) {
    if (!engine::types::isKind(*r.type, type)) continue;
    // Picking one of several would depend on build order, so a second match is an error.
    if (only)
      throw engine::Error(
          fmt::format("Found more than one build result implementing from type {} for usage as parameter "
                      "for a {}. Use InjectionConfiguration to specify the type to use.",
                      typeName(type), typeName(*builder.type)));
    only = as(r.instance, type);
  }
  return only;
}

void* AutomaticBootstrapper::as(const DI::Instance& instance, const std::type_info& type) {
  void* object = instance.object;
  // isKind() is given the address of object and may adjust it, as a base class can lie at another
  // address than the whole object. An instance of the wrong kind gives null.
  return object && engine::types::isKind(*instance.type, type, &object) ? object : nullptr;
}

const AutomaticBootstrapper::Result* AutomaticBootstrapper::resultOf(const std::type_info& type) const {
  auto found =
      std::find_if(results_.begin(), results_.end(), [&](const Result& r) { return *r.type == type; });
  return found == results_.end() ? nullptr : &*found;
}

std::map<std::type_index, DI::Instance> AutomaticBootstrapper::GetBuildResults() const {
  // type_info can't be copied or ordered as a key, so type_index stands in for it.
  std::map<std::type_index, DI::Instance> all;
  for (const Result& result : results_) all.emplace(*result.type, result.instance);
  return all;
}

void AutomaticBootstrapper::store(const std::type_info& type, const DI::Instance& instance) {
  // One result for each type keeps the exact lookup in resultOf() unambiguous.
  if (resultOf(type)) throw engine::Error(typeName(type) + " is already created!");
  results_.push_back({&type, instance});
}

std::string BootstrapException::CreateMessage(const std::vector<SystemBuilderInfo>& waiting) {
  // Tells whether a waiting system would itself have provided the type. Such a type is a
  // consequence and is left out: if A lacks X and B lacks what A makes, the message names X and A.
  auto provided = [&](const std::type_info* type) {
    for (const SystemBuilderInfo& info : waiting)
      for (const std::type_info* output : info.systemBuilder->outputs)
        if (*output == *type) return true;
    return false;
  };
  std::string types, systems;
  for (const SystemBuilderInfo& info : waiting) {
    std::string missing;
    for (const std::type_info* type : info.missingArguments) {
      if (provided(type)) continue;
      types += "\t" + typeName(*type) + "\n";
      missing += "\t\t" + typeName(*type) + "\n";
    }
    // A system that waits just for other waiting systems isn't listed.
    if (!missing.empty())
      systems += "\t" + typeName(*info.systemBuilder->type) + ", missing parameters:\n" + missing;
  }
  return "Failed booting. The following objects was not provided by any booted system, nor provided as "
         "initialization "
         "objects:\n" +
         types + "The following systems failed booting due to these missing objects:\n" + systems;
}

}  // namespace QuellarModules::Bootstrapping
