#pragma once

#include <memory>

#include "cloud/client/RequestBuilder.h"
#include "cloud/client/RequestInterception.h"
#include "cloud/client/ResponseHandling.h"
#include "cloud/client/TargetingParameters.h"
#include "foundation/boot/SetupData.h"

namespace QuellarModules::QuellarCloud::GameWebServiceRequest {

// The client of the game web service, as other modules see it.
struct QuellarLumoCoreSystem {
  std::shared_ptr<void> parts;  // owns the rest
  RequestManagement::IContextDecorator* contextDecorator;
  RequestManagement::ICloudResponseEvents* cloudResponseEvents;
  RequestManagement::IAuthenticationProviderRepository* authenticationProviderRepository;
  TargetingParameters::ITargetingParametersHandler* targetingParametersHandler;
  RequestManagement::IServerInformation* serverInformation;
  RequestManagement::IRequestMetaDataDecoratorRegistry* requestMetaDataDecoratorRegistry;
  RequestManagement::ICloudRequestRunner* cloudRequestRunner;
  IDeviceRegistratorPropertyInjector* deviceRegistratorPropertyInjector;
};

struct QuellarLumoCoreSystemBuilder {
  static constexpr const char *DOMAIN = "QuellarCloud", *PERSISTED_STATE_KEY = "PersistedStateKey";
  static QuellarLumoCoreSystem Build(IInstallTime* installTime, ISystemInfo* systemInfo,
                                     IInstallId* installId, IBuildProperties* buildProperties,
                                     IQuellarDateTime* clock, LumoCoreSetupData* setupData);
};

}  // namespace QuellarModules::QuellarCloud::GameWebServiceRequest
