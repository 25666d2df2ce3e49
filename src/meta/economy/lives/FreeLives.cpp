/*
 * Answers two questions from what other modules have registered: which flow has a given id, and
 * which flows could be shown now; availability is asked afresh on each call.
 */
#include "meta/economy/lives/FreeLives.h"

#include <algorithm>

#include "foundation/composition/Producer.h"

namespace QuellarModules::Lives {

SERVICE(FreeLivesFlowRegistry)

bool FreeLivesFlowAvailability::CouldBeShown() const {
  // True when no provider is registered, so a flow without rules is available; the first provider
  // that says no settles it.
  return std::ranges::all_of(freeLivesFlowAvailabilityRegistry_.GetFreeLivesFlowAvailabilityProviders(),
                             [](const IFreeLivesFlowAvailability* rule) { return rule->CouldBeShown(); });
}

IFreeLivesFlow* FreeLivesFlowRegistry::GetFreeLivesFlowByID(const std::string& id) const {
  auto found = std::ranges::find(registry_, id, &IFreeLivesFlow::Id);
  return found == registry_.end() ? nullptr : *found;
}

std::vector<FreeLivesFlowAvailabilityData> FreeLivesFlowRegistry::CouldBeShownAllFlows() const {
  std::vector<FreeLivesFlowAvailabilityData> flows;
  for (const IFreeLivesFlow* flow : registry_)
    flows.push_back(
        {flow->Id(), FreeLivesFlowAvailability(flow->GetFlowAvailabilityRegistry()).CouldBeShown()});
  return flows;
}

}  // namespace QuellarModules::Lives
