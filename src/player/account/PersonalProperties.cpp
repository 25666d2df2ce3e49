#include "diagnostics/privacy/PersonalProperties.h"

#include "diagnostics/privacy/TrackingStatus.h"
#include "foundation/composition/Producer.h"
#include "player/account/Account.h"

namespace QuellarModules::PersonalDataProvider {

using AccountModule::ExternalUser;

// Asks account and device each time; keeps nothing.
class PersonalProperties final : public Privacy::IPersonalProperties {
 public:
  PersonalProperties(IAccount& account, const ISystemInfo& systemInfo, AppTracking::ITrackingStatus& tracking)
      : account_(account), systemInfo_(systemInfo) {
    int at = 0;
    for (engine::Event<>* event : {&account.LoggedIn, &account.LoggedOut, &account.ProfileSynced})
      heard_[at++] = event->add([this] { AnyValueUpdated(); });
    heard_[at] = tracking.OnStatusChanged.add([this](TrackingAuthorizationStatus) { AnyValueUpdated(); });
  }

  Text ProfileName() const override { return account_.GetProfile()->Name(); }
  Text ProfileCountry() const override { return account_.GetProfile()->Country(); }
  Text ExternalId() const override { return External(&ExternalUser::Id); }
  Text Email() const override { return External(&ExternalUser::Email); }
  Text FirstName() const override { return External(&ExternalUser::FirstName); }
  Text LastName() const override { return External(&ExternalUser::LastName); }
  Text DisplayName() const override { return External(&ExternalUser::DisplayName); }
  Text AccountType() const override { return External(&ExternalUser::AccountType); }
  Text AdvertisingId() const override { return systemInfo_.GetAdvertisingId(); }
  Text AdvertisingIdType() const override { return systemInfo_.GetAdvertisingIdType(); }
  Text DeviceId() const override { return systemInfo_.GetDeviceId(); }
  Text IdentifierForVendor() const override { return systemInfo_.GetIfv(); }
  Text AppSetId() const override { return systemInfo_.GetAppSetId(); }
  Text AndroidId() const override { return systemInfo_.GetAndroidId(); }

 private:
  Text External(std::string ExternalUser::* value) const {
    const auto user = account_.GetExternalUser();
    return user ? Text((*user).*value) : Text();
  }

  const IAccount& account_;
  const ISystemInfo& systemInfo_;
  engine::ScopedToken heard_[4];
};

struct PersonalPropertiesProviderSystem {
  std::unique_ptr<Privacy::IPersonalProperties> personalProperties;
};
struct PersonalPropertiesProviderSystemBuilder {
  static PersonalPropertiesProviderSystem Build(IAccount* account, ISystemInfo* systemInfo,
                                                AppTracking::ITrackingStatus* tracking) {
    return {std::make_unique<PersonalProperties>(*account, *systemInfo, *tracking)};
  }
};
BUILDER(PersonalPropertiesProviderSystemBuilder)

}  // namespace QuellarModules::PersonalDataProvider
