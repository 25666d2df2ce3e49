/*
 * Logs one event with everything known about the player whenever a digest of those values differs
 * from the stored one. Boot, return to the foreground and a change of a property all lead to the
 * same Update, which digests the present values, compares, saves and then logs. The digest is kept
 * in signed preferences, so it is still there to compare with after a restart. The builder puts
 * the reporter and its three subscriptions into one object, so that they end together.
 */
#include "diagnostics/analytics/Analytics.h"
#include "diagnostics/analytics/EventDefinitions.h"
#include "diagnostics/privacy/PersonalProperties.h"
#include "engine/types/Types.h"
#include "foundation/composition/Producer.h"
#include "foundation/lifecycle/ApplicationLifeCycle.h"
#include "foundation/prefs/LocalStorage.h"
#include "foundation/runtime/Platform.h"

// Reports the player's personal data when it has changed, and only then. Kept is only a digest of it.
namespace QuellarModules::Privacy {

struct PersonalDataEvent {
  // Update fills this event by position, so the order here, including DeviceId and the three after
  // it, must match the list there. Nearly all have the same type, so a swap would compile and send
  // values under the wrong names.
  QuellarAnalytics::OptionalParam<std::string> ProfileName, FirstName, LastName, DisplayName, Email,
      ProfileCountry, AdvertisingId, AdvertisingIdType, ExternalId, AccountType;
  QuellarAnalytics::RequiredParam<std::string> DeviceId;
  QuellarAnalytics::OptionalParam<std::string> IdentifierForVendor, AppSetId, AndroidId;
  void fields(Fields& f) {
    f("ProfileName", ProfileName), f("FirstName", FirstName), f("LastName", LastName);
    f("DisplayName", DisplayName), f("Email", Email), f("ProfileCountry", ProfileCountry);
    f("AdvertisingId", AdvertisingId), f("AdvertisingIdType", AdvertisingIdType);
    f("ExternalId", ExternalId), f("AccountType", AccountType), f("DeviceId", DeviceId);
    f("IdentifierForVendor", IdentifierForVendor), f("AppSetId", AppSetId), f("AndroidId", AndroidId);
  }
};

using Personal = QuellarAnalytics::PersonalDataAttribute;
TYPE(PersonalDataEvent, QuellarAnalytics::EventAttribute("personalData"),
     QuellarAnalytics::EventDescriptionAttribute{"The data that is considered personal to a player"},
     Personal{"ProfileName"}, Personal{"FirstName"}, Personal{"LastName"}, Personal{"DisplayName"},
     Personal{"Email"}, Personal{"ProfileCountry"}, Personal{"AdvertisingId"}, Personal{"AdvertisingIdType"},
     Personal{"ExternalId"}, Personal{"DeviceId"}, Personal{"IdentifierForVendor"}, Personal{"AppSetId"},
     Personal{"AndroidId"})

namespace {

class PersonalData final {
 public:
  PersonalData(const IPersonalProperties& properties, IAnalytics& analytics)
      : properties_(properties), analytics_(analytics), stored_(storage_.Load()) {}

  // Several triggers can come close together: the first one stores the new digest, and the rest
  // return at the comparison.
  void Update() {
    const std::string current = Encode();
    if (current == stored_) return;
    // Memory and storage change before the event goes out, so an Update that logging itself sets
    // off finds equal digests and stops.
    storage_.Save(stored_ = current);
    const IPersonalProperties& p = properties_;
    analytics_.LogEvent(PersonalDataEvent{
        p.ProfileName(), p.FirstName(), p.LastName(), p.DisplayName(), p.Email(), p.ProfileCountry(),
        p.AdvertisingId(), p.AdvertisingIdType(), p.ExternalId(), p.AccountType(), p.DeviceId(),
        p.IdentifierForVendor(), p.AppSetId(), p.AndroidId()});
  }

 private:
  // The version is for a change of what is reported.
  std::string Encode() const {
    // An unknown value counts as an empty text. The order of the list is part of the digest:
    // changing it makes the stored one differ, and the data is sent once more.
    const IPersonalProperties& p = properties_;
    std::string all;
    for (const auto& value :
         {p.ExternalId(), p.Email(), p.ProfileName(), p.FirstName(), p.LastName(), p.DisplayName(),
          p.ProfileCountry(), p.AccountType(), p.AdvertisingId(), p.AdvertisingIdType(), p.DeviceId(),
          p.IdentifierForVendor(), p.AppSetId(), p.AndroidId()})
      all += value.value_or("");
    // Going from v1 to v2, for example, gives another digest for the same data, so it is reported
    // again once.
    return Md5Utilities::CreateMd5(all + "v1");
  }

  const IPersonalProperties& properties_;
  IAnalytics& analytics_;
  // Must stand before stored_, which the constructor loads from it.
  PlayerPrefsSignedString storage_{"personal-data", "personal-properties"};
  std::string stored_;
};

}  // namespace

struct PersonalDataSystem {
  // Hides the type of the parts; the shared_ptr still remembers how to destroy them.
  std::shared_ptr<void> parts;
};
struct PersonalDataSystemBuilder {
  static PersonalDataSystem Build(IPersonalProperties* properties, IAnalytics* analytics,
                                  Foundation::IApplicationLifeCycleEvents* lifeCycle) {
    struct Parts {
      PersonalData data;
      // Declared after data and so destroyed before it, which ends the subscriptions while the
      // reporter they point to still exists.
      engine::ScopedToken booted, resumed, updated;
    };
    auto parts = std::make_shared<Parts>(PersonalData(*properties, *analytics));
    // Taken from the shared object and not from the temporary it was made of, because the
    // subscriptions keep this address.
    PersonalData* data = &parts->data;
    parts->booted = lifeCycle->BootCompleted.add<&PersonalData::Update>(data);
    parts->resumed = lifeCycle->ApplicationWillEnterForeground.add<&PersonalData::Update>(data);
    parts->updated = properties->AnyValueUpdated.add<&PersonalData::Update>(data);
    return {parts};
  }
};
BUILDER(PersonalDataSystemBuilder)

}  // namespace QuellarModules::Privacy
