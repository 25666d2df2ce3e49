/*
 * Lets flows that give lives be registered, found by id and asked whether they could be shown.
 * Each flow exposes its own registry of availability providers. FreeLivesFlowAvailability joins
 * their answers into one, and FreeLivesFlowRegistry puts that answer beside the flow's id. Both
 * registries hold bare pointers and delete nothing, so whoever registers an object must keep it
 * alive for as long as the registry may be asked.
 */
#pragma once

#include <string>
#include <vector>

#include "foundation/fibers/Step.h"

// Other modules may give lives for free: the views about lives list what is registered here.
namespace QuellarModules::Lives {

class IFreeLivesAnalyticsReporter {
 public:
  virtual ~IFreeLivesAnalyticsReporter() = default;
  virtual void LogLivesViewWithFreeLivesShown(bool wasPopupManuallyExecuted) = 0;
  virtual void LogLivesViewWithFreeLivesClicked(bool wasPopupManuallyExecuted) = 0;
};

class IFreeLivesFlowAvailability {
 public:
  virtual ~IFreeLivesFlowAvailability() = default;
  virtual bool CouldBeShown() const = 0;
};
class IFreeLivesFlowAvailabilityRegistry {
 public:
  virtual ~IFreeLivesFlowAvailabilityRegistry() = default;
  virtual void RegisterFreeLivesFlowAvailabilityProvider(IFreeLivesFlowAvailability* provider) = 0;
  virtual const std::vector<IFreeLivesFlowAvailability*>& GetFreeLivesFlowAvailabilityProviders() const = 0;
};
class FreeLivesFlowAvailabilityRegistry final : public IFreeLivesFlowAvailabilityRegistry {
 public:
  void RegisterFreeLivesFlowAvailabilityProvider(IFreeLivesFlowAvailability* provider) override {
    // Null must not be added: the pointer is dereferenced when availability is asked.
    providers_.push_back(provider);
  }
  const std::vector<IFreeLivesFlowAvailability*>& GetFreeLivesFlowAvailabilityProviders() const override {
    return providers_;
  }

 private:
  std::vector<IFreeLivesFlowAvailability*> providers_;
};
// All of them must agree.
class FreeLivesFlowAvailability final : public IFreeLivesFlowAvailability {
 public:
  // Only a reference is kept, so the registry must outlive this object; providers registered later
  // still count.
  explicit FreeLivesFlowAvailability(const IFreeLivesFlowAvailabilityRegistry& registry)
      : freeLivesFlowAvailabilityRegistry_(registry) {}
  bool CouldBeShown() const override;

 private:
  const IFreeLivesFlowAvailabilityRegistry& freeLivesFlowAvailabilityRegistry_;
};

class IFreeLivesFlow {
 public:
  virtual ~IFreeLivesFlow() = default;
  virtual std::string Id() const = 0;
  virtual Step Run(EnumeratorResult<bool> dismiss) = 0;  // true: the view about lives is to close
  virtual const IFreeLivesFlowAvailabilityRegistry& GetFlowAvailabilityRegistry() const = 0;
  virtual IFreeLivesAnalyticsReporter& GetAnalyticsReporter() = 0;
};
class IFreeLivesFlowRegistry {
 public:
  virtual ~IFreeLivesFlowRegistry() = default;
  virtual void RegisterFreeLivesFlow(IFreeLivesFlow* flow) = 0;
  virtual const std::vector<IFreeLivesFlow*>& GetAllFreeLivesFlows() const = 0;
  virtual IFreeLivesFlow* GetFreeLivesFlowByID(const std::string& id) const = 0;  // null for none
};
struct FreeLivesFlowAvailabilityData {
  std::string id;
  bool shouldShowFreeLives = false;
};
class IAllFreeLivesFlowAvailability {
 public:
  virtual ~IAllFreeLivesFlowAvailability() = default;
  virtual std::vector<FreeLivesFlowAvailabilityData> CouldBeShownAllFlows() const = 0;
};
class FreeLivesFlowRegistry final : public IFreeLivesFlowRegistry, public IAllFreeLivesFlowAvailability {
 public:
  // Ids are not compared here: of two flows with the same id, GetFreeLivesFlowByID finds the one
  // registered first, while CouldBeShownAllFlows lists both.
  void RegisterFreeLivesFlow(IFreeLivesFlow* flow) override { registry_.push_back(flow); }
  // This is the list itself, not a copy: registering a flow while somebody iterates over it can
  // invalidate their iterators.
  const std::vector<IFreeLivesFlow*>& GetAllFreeLivesFlows() const override { return registry_; }
  IFreeLivesFlow* GetFreeLivesFlowByID(const std::string& id) const override;
  std::vector<FreeLivesFlowAvailabilityData> CouldBeShownAllFlows() const override;

 private:
  std::vector<IFreeLivesFlow*> registry_;
};

}  // namespace QuellarModules::Lives
