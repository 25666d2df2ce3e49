#include "cloud/client/LumoCoreSystem.h"

#include <random>

#include "cloud/client/CloudRequestRunner.h"
#include "cloud/client/CloudUrl.h"
#include "foundation/composition/Producer.h"
#include "foundation/random/Random.h"

namespace QuellarModules::QuellarCloud::GameWebServiceRequest {
namespace {

using namespace RequestManagement;

// In the order in which each needs those before it.
struct Client {
  Client(IInstallTime& installTime, ISystemInfo& systemInfo, IInstallId& installId,
         IBuildProperties& buildProperties, IQuellarDateTime& clock, const LumoCoreSetupData& setup)
      : configuration(systemInfo, CloudUrlProviding::CloudUrlProvider(setup.cloudUrl, urlCache).GetCloudUrl(),
                      setup.sharedGameSecret),
        state(std::make_shared<PlayerPrefsSignedString>(QuellarLumoCoreSystemBuilder::DOMAIN,
                                                        QuellarLumoCoreSystemBuilder::PERSISTED_STATE_KEY)),
        sharedSecret(configuration, state, authentication),
        signature(sharedSecret),
        // A source of its own: a request must not shift what the game draws from its seed.
        random(std::int32_t(std::random_device()())),
        signatureHasher(systemInfo),
        partFactory(configuration, state, random, buildProperties, signatureHasher, installId),
        requestBuilder(metaData, signature, partFactory, context),
        queue(priorityQueue),
        nonce(state),
        serverTime(state, clock),
        resultHandler(errorMessages, nonce, serverTime),
        processor({{{RequestPriority::Default, setup.defaultRequestTimeoutInSeconds},
                    {RequestPriority::Interactive, setup.interactiveRequestTimeoutInSeconds}}},
                  webRequests, clock),
        runner(configuration, requestBuilder, queue, resultHandler, responseFiller, authentication, processor,
               installId),
        gate(installId),
        interceptor(runner, gate),
        ownTargeting(installTime, systemInfo),
        injector(interceptor) {
    targeting.RegisterTargetingParametersProvider(&ownTargeting);
  }

  CloudUrlProviding::PersistableCloudUrlCache urlCache;
  CloudRequestConfiguration configuration;
  RequestMetaDataDecoratorRegistry metaData;
  PersistedStateHandler state;
  AuthenticationProviderRepository authentication;
  SharedSecretGenerator sharedSecret;
  RequestSignature signature;
  Random::SeededRandom random;
  ContextDecorator context;
  SignatureHasher signatureHasher;
  RequestBodyPartFactory partFactory;
  RequestBuilder requestBuilder;
  RequestPriorityQueue priorityQueue;
  RequestQueue queue;
  ErrorMessages errorMessages;
  Nonce nonce;
  ServerTime serverTime;
  CloudRequestResultHandler resultHandler;
  ResponseFiller responseFiller;
  CloudWebRequestFactory webRequests;
  CloudRequestProcessor processor;
  CloudRequestRunner runner;
  RequestInterception::DeviceRegistrationRequestGate gate;
  RequestInterception::CloudRequestRunnerInterceptor interceptor;
  TargetingParameters::TargetingParametersHandler targeting;
  TargetingParameters::CloudTargetingParametersProvider ownTargeting;
  DeviceRegistratorPropertyInjector injector;
};

}  // namespace

BUILDER(QuellarLumoCoreSystemBuilder)

QuellarLumoCoreSystem QuellarLumoCoreSystemBuilder::Build(IInstallTime* installTime, ISystemInfo* systemInfo,
                                                          IInstallId* installId,
                                                          IBuildProperties* buildProperties,
                                                          IQuellarDateTime* clock,
                                                          LumoCoreSetupData* setupData) {
  auto c =
      std::make_shared<Client>(*installTime, *systemInfo, *installId, *buildProperties, *clock, *setupData);
  return {c,         &c->context,  &c->resultHandler, &c->authentication, &c->targeting,
          &c->state, &c->metaData, &c->interceptor,   &c->injector};
}

}  // namespace QuellarModules::QuellarCloud::GameWebServiceRequest
