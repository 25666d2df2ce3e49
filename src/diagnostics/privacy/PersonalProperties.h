#pragma once

#include <optional>
#include <string>

#include "engine/core/Event.h"

namespace QuellarModules::Privacy {

// What is personal to the player, as it is at this moment; none for what nobody knows.
class IPersonalProperties {
 public:
  using Text = std::optional<std::string>;

  virtual ~IPersonalProperties() = default;
  engine::Event<> AnyValueUpdated;  // perhaps
  virtual Text ProfileName() const = 0;
  virtual Text ProfileCountry() const = 0;
  virtual Text ExternalId() const = 0;
  virtual Text Email() const = 0;
  virtual Text FirstName() const = 0;
  virtual Text LastName() const = 0;
  virtual Text DisplayName() const = 0;
  virtual Text AccountType() const = 0;
  virtual Text AdvertisingId() const = 0;
  virtual Text AdvertisingIdType() const = 0;
  virtual Text DeviceId() const = 0;
  virtual Text IdentifierForVendor() const = 0;
  virtual Text AppSetId() const = 0;
  virtual Text AndroidId() const = 0;
};

}  // namespace QuellarModules::Privacy
