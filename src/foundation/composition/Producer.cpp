/*
 * Collects the producers that BUILDER and SERVICE lines register during static initialisation, and
 * hands them out filtered and sorted.
 */
#include "foundation/composition/Producer.h"

#include <algorithm>

#include "engine/types/TypeName.h"
#include "engine/types/Types.h"

namespace QuellarModules::DI {
namespace {

std::vector<std::unique_ptr<Producer>>& registered() {
  // Made on first use, because lines in other source files may register before the statics of this
  // one are ready.
  static auto* all = new std::vector<std::unique_ptr<Producer>>;
  return *all;
}

}  // namespace

std::string Producer::Name() const {
  return std::string(engine::shortTypeName(*type));
}

bool Producer::Offers(const std::type_info& wanted) const {
  return std::any_of(outputs.begin(), outputs.end(),
                     [&](const std::type_info* o) { return engine::types::isKind(*o, wanted); });
}

bool addProducer(Producer producer) {
  // Each producer has its own allocation, so pointers from AllProducers stay good when the vector
  // grows.
  registered().push_back(std::make_unique<Producer>(std::move(producer)));
  return true;
}

std::vector<const Producer*> AllProducers() {
  std::vector<const Producer*> all;
  for (const auto& p : registered())
    if (p->module != "tests") all.push_back(p.get());
  // Registration order between source files is unspecified; sorting removes that dependence.
  // `!composite` is false for builders, and false sorts first.
  std::sort(all.begin(), all.end(), [](const Producer* a, const Producer* b) {
    return std::tuple(!a->composite, a->module, engine::typeName(*a->type)) <
           std::tuple(!b->composite, b->module, engine::typeName(*b->type));
  });
  return all;
}

}  // namespace QuellarModules::DI
